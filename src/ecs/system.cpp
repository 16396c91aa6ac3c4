#include "ecs/system.h"

#include <algorithm>

namespace ecs {

LoggedSystem::LoggedSystem(World owner) : world(std::move(owner)), name_(SystemNaming::next) {}

LoggedSystem::~LoggedSystem() {
  while (!steps_.empty()) steps_.pop_back();
  while (!kept_.empty()) kept_.pop_back();
}

std::string LoggedSystem::Describe() const { return running_ ? name_ + ", " + std::string(running_->reads) : name_; }

void LoggedSystem::RunSteps() {
  core::FirstFailure failure;
  const Step* failed = nullptr;
  for (const auto& step : steps_) {
    running_ = step.get();
    if (!failure.Try([&] { step->Run(); }) && !failed) failed = running_;
  }
  running_ = failed;
  failure.ThrowIfFailed();
}

SequentialSystem::SequentialSystem(std::vector<std::unique_ptr<ISystem>> systems) : systems_(std::move(systems)) {
  std::erase(systems_, nullptr);
}

SequentialSystem::~SequentialSystem() {
  while (!systems_.empty()) systems_.pop_back();
}

void SequentialSystem::Update() {
  if (!IsEnabled) return;
  for (const auto& system : systems_) {
    try {
      system->Update();
    } catch (const std::exception& error) {
      Log("", system->Describe() + " failed: " + error.what(), LogKind::AlwaysError);
    } catch (...) {
      Log("", system->Describe() + " failed.", LogKind::AlwaysError);
    }
  }
}

namespace {
struct WorldSystem {
  std::weak_ptr<SequentialSystem> Value;
};
}  // namespace

std::shared_ptr<SequentialSystem> World::System() const {
  return Has<WorldSystem>() ? Get<WorldSystem>().Value.lock() : nullptr;
}
void World::SetSystem(const std::shared_ptr<SequentialSystem>& system) { Set(WorldSystem{system}); }

}  // namespace ecs
