#include "stage/sandbox.h"

#include <gtest/gtest.h>

#include <memory>

#include "allocations.h"
#include "engine/engine.h"
#include "engine/scene.h"
#include "paths.h"

using namespace engine;

namespace {

/// The sandbox in an engine of its own.
struct Sandbox {
  Engine engine{{.headless = true, .seed = 7, .shippedDir = DataDir()}};
  Scene* scene = nullptr;

  Sandbox() {
    treadline::RegisterSandbox();
    Detach(Load(), "sandbox");
    engine.RunUntil([&] { return scene != nullptr; }, 10);
  }
  Task<> Load() { scene = (co_await engine.Get<Scenes>().Load("sandbox")).Get(); }
  void Run(int frames) {
    for (int frame = 0; frame < frames; ++frame) engine.RunFrame();
  }
};

}  // namespace

TEST(Sandbox, ATankRollsOverTheHills) {
  Sandbox sandbox;
  ASSERT_TRUE(sandbox.scene);
  const auto find = [&](std::string_view name) -> const Object& {
    for (const Object* root : sandbox.scene->Roots()) {
      if (root->name == name) return *root;
    }
    throw std::runtime_error("no " + std::string(name));
  };
  const Object& tank = find("sandbox tank");
  sandbox.Run(10 * 60);
  EXPECT_GT(tank.Position().x, 10);
  EXPECT_GT(tank.Up().y, 0.7f);
}

TEST(Sandbox, TheSameFramesGoTheSameWay) {
  const auto play = [] {
    Sandbox sandbox;
    sandbox.Run(5000);
    return sandbox.engine.Get<Scenes>().PoseHash();
  };
  EXPECT_EQ(play(), play());
}

TEST(Sandbox, WarmFramesAllocateNothing) {
  Sandbox sandbox;
  sandbox.Run(2000);
  const size_t before = AllocationsSoFar();
  sandbox.Run(600);
  EXPECT_EQ(AllocationsSoFar() - before, 0u);
}
