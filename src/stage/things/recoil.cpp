#include "stage/things/recoil.h"

#include <utility>

namespace treadline {

using namespace engine;

/// The barrel jumps back by `distance` units along its axis and returns slowly.
std::shared_ptr<AnimationClip> RecoilClip(float distance, float seconds) {
  constexpr float JumpSeconds = 0.05f;
  auto clip = std::make_shared<AnimationClip>();
  clip->name = "shot";
  clip->seconds = seconds;
  const auto move = [](Object& barrel, float back) { barrel.SetLocalPosition({-back, 0, 0}); };
  clip->Track("turret/gun/barrel", move, {{0, 0}, {JumpSeconds, distance}, {seconds, 0}});
  return clip;
}

Animator& AddRecoil(const TankRig& rig, std::shared_ptr<AnimationClip> clip) {
  Animator& animator = rig.model.Owner().Add<Animator>();
  animator.AddState("Idle", nullptr);
  animator.AddState("shot", std::move(clip));
  animator.OnTrigger({}, NameId("shot"), "shot");
  animator.OnEnd("shot", "Idle");
  return animator;
}

}  // namespace treadline
