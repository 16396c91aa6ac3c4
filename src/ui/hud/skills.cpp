#include "ui/hud/skills.h"

#include "components/level.h"
#include "ecs/system.h"
#include "messages/combat.h"

namespace treadline {

using ecs::ExecuteSystem;

/// What both buttons have in common: they are drawn when the stock changes, and a tap asks for one use.
template <class ButtonGUI, class Uses, class Use>
class SkillDisplaySystem : public ExecuteSystem {
 public:
  explicit SkillDisplaySystem(World& owner)
      : ExecuteSystem(owner), buttons_(world.GetEntities().With<ButtonGUI>().AsSet()) {
    using Self = SkillDisplaySystem;
    Steps()
        .When(world.GetTrigger<Uses>().WhenAdded().WhenChanged().WhenRemoved(), &Self::DrawAll)
        .EachBuffered(world.GetEntities().With<ButtonGUI>().template WhenAdded<ClickedComponent>(), &Self::OnClick)
        .template Answer<DrawComponent>(&Self::OnDraw);
  }

 protected:
  virtual void Draw(ButtonGUI& button, int uses) = 0;

 private:
  void DrawAll() {
    for (const Entity button : buttons_) SetDraw(button, true);
  }
  void OnClick(Entity button) {
    SetClicked(button, false);
    world.Publish(Use{});
  }
  void OnDraw(ButtonGUI& button) {
    const bool isThere = world.Has<Uses>();
    button.Owner().SetActive(isThere);
    if (isThere) Draw(button, world.Get<Uses>().Value);
  }
  ecs::EntitySet buttons_;
};

class SmokeSkillDisplaySystem final
    : public SkillDisplaySystem<SmokeSkillButtonGUI, SmokeSkillUsesComponent, UseSmokeSkill> {
 public:
  using SkillDisplaySystem::SkillDisplaySystem;

 private:
  void Draw(SmokeSkillButtonGUI& button, int uses) override {
    button.Count.Set(uses);
    button.Refill.Set(uses <= 0);
  }
};
SYSTEM(SmokeSkillDisplaySystem)

class RadioButtonDisplaySystem final : public SkillDisplaySystem<RadioButtonGUI, RadioUsesComponent, UseRadio> {
 public:
  using SkillDisplaySystem::SkillDisplaySystem;

 private:
  void Draw(RadioButtonGUI& button, int uses) override {
    button.Owner().SetActive(uses > 0);
    button.Count.Set(uses);
  }
};
SYSTEM(RadioButtonDisplaySystem)

}  // namespace treadline
