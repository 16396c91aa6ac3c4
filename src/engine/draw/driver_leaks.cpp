#include "engine/draw/driver_leaks.h"

#ifdef __SANITIZE_ADDRESS__

#include <sanitizer/lsan_interface.h>

#include <cstdlib>

extern "C" const char* __lsan_default_suppressions() { return "leak:libgallium\n"; }

void engine::SpareDriverFromLeakSearch() {
  // What is registered last comes first at the end: before the driver ends its threads, over which the search breaks
  // down. Its usual turn is after them; once it has been made, it isn't made again.
  [[maybe_unused]] static const int registered = std::atexit(__lsan_do_leak_check);
}

#else

void engine::SpareDriverFromLeakSearch() {}

#endif
