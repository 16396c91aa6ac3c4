#include "engine/problem_box.h"

#include <SDL.h>
#include <pthread.h>
#include <sys/prctl.h>

#include <csignal>

namespace engine {

void ShowProblem(const std::string& text) {
  // Nothing is left that a request to end the program could save first.
  for (const int request : {SIGINT, SIGTERM, SIGHUP}) std::signal(request, SIG_DFL);
  // The window belongs to a process of its own, which is to go with this one.
  pthread_atfork(nullptr, nullptr, [] { prctl(PR_SET_PDEATHSIG, SIGTERM); });
  SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, "Treadline", text.c_str(), nullptr);
}

}  // namespace engine
