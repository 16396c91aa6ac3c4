#pragma once

namespace engine {
class Object;
}

namespace treadline {

class AnswerScreen;

/// Without a platform's game service the game keeps its own: the player counts as signed in, and all achievements stand
/// on one page.
void ProvideLocalGameService();

}  // namespace treadline
