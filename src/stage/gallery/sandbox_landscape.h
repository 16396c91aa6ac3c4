#pragma once

#include "engine/scene.h"

namespace treadline {

/// The sandbox lies between -SandboxEnd and SandboxEnd; its camera stands so far away.
constexpr float SandboxEnd = 120, SandboxView = 229;
/// The ground of the sandbox.
float HillAt(float x);
/// Hills with a forest on them.
void BuildSandboxLandscape(engine::Scene& scene);

}  // namespace treadline
