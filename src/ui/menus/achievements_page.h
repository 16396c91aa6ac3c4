#pragma once

namespace engine {
class Object;
}

namespace treadline {

class AnswerScreen;

/// Without a platform's game service the game keeps its own: everybody is signed in, and all achievements stand on one
/// page.
void ProvideLocalGameService();

}  // namespace treadline
