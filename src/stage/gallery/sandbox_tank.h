#pragma once

#include <string>
#include <vector>

namespace treadline {

/// Templates of the tank that drives through the sandbox, and of one without a driver for the trials.
constexpr const char *SandboxTank = "sandbox tank", *SandboxPrototype = "sandbox prototype";
void RegisterSandboxTanks();
std::vector<std::string> NeedsOfSandboxTank();

}  // namespace treadline
