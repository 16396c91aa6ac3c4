#include "stage/things/recoil.h"

namespace treadline {

using namespace engine;

Animator& AddRecoil(const TankRig& rig, float distance, float seconds) {
  constexpr float JumpSeconds = 0.05f;
  const auto clip = std::make_shared<AnimationClip>();
  clip->name = "shot";
  clip->seconds = seconds;
  const auto move = [](Object& barrel, float back) { barrel.SetLocalPosition({-back, 0, 0}); };
  clip->Track("turret/gun/barrel", move, {{0, 0}, {JumpSeconds, distance}, {seconds, 0}});
  Animator& animator = rig.model.Owner().Add<Animator>();
  animator.AddState("Idle", nullptr);
  animator.AddState("shot", clip);
  animator.OnTrigger({}, NameId("shot"), "shot");
  animator.OnEnd("shot", "Idle");
  return animator;
}

}  // namespace treadline
