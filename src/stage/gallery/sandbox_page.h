#pragma once

#include <functional>

#include "engine/scene.h"

namespace treadline {

/// The interface of the sandbox: buttons, a slider and a strip of cards, and a label that goes with the tank. One
/// button wakes the performance, another leads to the trials and back.
void BuildSandboxPage(engine::Scene& scene, engine::Object& tank, engine::Object& ball, engine::Object& performance,
                      std::function<void()> switchTrials);

}  // namespace treadline
