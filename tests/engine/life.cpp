#include <gtest/gtest.h>

#include <string>

#include "engine/engine.h"
#include "engine/scene.h"

using namespace engine;

namespace {

/// Writes down every call that it gets.
struct Tracer : Component {
  Tracer(std::string& trace, std::string name) : trace_(trace), name_(std::move(name)) {}
  void Created() override { Write("created"); }
  void Enabled() override { Write("enabled"); }
  void Started() override { Write("started"); }
  void Disabled() override { Write("disabled"); }
  void Destroyed() override { Write("destroyed"); }
  void OnFixedStep() override { Write("fixed"); }
  void OnFrame() override { Write("frame"); }
  void OnLate() override { Write("late"); }
  void BeforeDraw() override { Write("draw"); }

 private:
  void Write(const char* what) { trace_ += name_ + "." + what + " "; }
  std::string& trace_;
  std::string name_;
};

struct LifeTest : testing::Test {
  Engine engine{{.headless = true}};
  Scene& scene = engine.Get<Scenes>().Open("test");
  std::string trace;
  std::string Take() { return std::exchange(trace, {}); }
};

}  // namespace

TEST_F(LifeTest, AComponentIsCreatedStartedCalledAndDestroyedInOrder) {
  Object& object = scene.Create("object");
  object.Add<Tracer>(trace, "a");
  EXPECT_EQ(Take(), "a.created a.enabled ");
  engine.RunFrame(0.02);
  EXPECT_EQ(Take(), "a.started a.frame a.late a.draw ");
  engine.RunFrame(0.02);
  EXPECT_EQ(Take(), "a.fixed a.frame a.late a.draw ");
  const Ref<Object> remembered = object;
  Destroy(object);
  EXPECT_TRUE(remembered);
  engine.RunFrame(0.001);
  EXPECT_EQ(Take(), "a.frame a.late a.draw a.disabled a.destroyed ");
  EXPECT_FALSE(remembered);
}
