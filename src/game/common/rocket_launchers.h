#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "authoring/entity_initializer.h"
#include "authoring/entity_listener.h"
#include "components/widgets.h"
#include "core/enum_names.h"
#include "engine/drawables.h"

namespace treadline {

enum class RocketLauncherTypeEnum : uint8_t { Normal, Fast, Slow, Reload7, Reload6, Reload4, Reload3 };
ENUM_NAMES(RocketLauncherTypeEnum, Normal, Fast, Slow, Reload7, Reload6, Reload4, Reload3)
/// Whether a wall stands where the group wants it by itself or where the level says.
enum class RocketObstacleModeEnum : uint8_t { Automatic, Custom };

/// How launchers of one kind load, in seconds.
struct RocketLauncherTypeSetting {
  RocketLauncherTypeEnum Type = RocketLauncherTypeEnum::Normal;
  float ReloadTime = 1, AnimationSpeed = 1, ReloadAnimationDelay = 1, RandomVariation = 0.1f;
  /// A factor that keeps launchers of a group from moving as one.
  float RollVariation() const;
};

struct RocketLauncherDifficulty {
  std::string Name;
  float DamageFraction = 0.7f;  // of the tank's full hit points, for each rocket
  static const RocketLauncherDifficulty& Default();
  std::string ToString() const;
};

/// Until one stands up after the first one of his group.
struct RocketLauncherActivationDelay {
  std::string Name;
  float MinSeconds = 0, MaxSeconds = 0;
  float Roll() const;
  static const RocketLauncherActivationDelay& Default();
  std::string ToString() const;
};

/// content/settings/launchers.txt
struct RocketLauncherTypeSettings {
  std::vector<RocketLauncherTypeSetting> Types;
  RocketLauncherDifficulty DefaultDifficulty;
  RocketLauncherActivationDelay DefaultActivationDelay;
  static const RocketLauncherTypeSettings& Instance();
  /// None for a kind without a row.
  const RocketLauncherTypeSetting* FindSetting(RocketLauncherTypeEnum type) const;
};
void RegisterRocketLauncherSettings();

class RocketLauncherEnemyBehaviour;

/// Stands above launchers that wake, fight and are counted together.
class RocketLauncherGroupBehaviour final : public Component {
 public:
  static constexpr float ACTIVATION_INSET = 3.09f;
  RocketLauncherTypeEnum Type = RocketLauncherTypeEnum::Normal;
  std::optional<RocketLauncherDifficulty> Difficulty;
  std::optional<RocketLauncherActivationDelay> ActivationDelay;
  Ref<Object> ActivationPosition;  // if there is one, the group wakes when the tank gets there
  float ActivationLag = 0;
  Ref<Object> LeftObstacle, RightObstacle;  // where walls rise while they fight
  RocketObstacleModeEnum LeftObstacleMode = RocketObstacleModeEnum::Automatic,
                         RightObstacleMode = RocketObstacleModeEnum::Automatic;
  std::vector<Entity> AreaObstacles;
  bool AreaObstaclesRaised = false;
  bool IsTutorialGroup = false;  // only the first of them comes

  const std::vector<Ref<RocketLauncherEnemyBehaviour>>& Members();
  RocketLauncherEnemyBehaviour* Leftmost();
  /// The one that wakes without delay.
  RocketLauncherEnemyBehaviour* InstantMember();
  const RocketLauncherTypeSetting* Setting() const { return RocketLauncherTypeSettings::Instance().FindSetting(Type); }
  const RocketLauncherDifficulty& ResolvedDifficulty() const;
  const RocketLauncherActivationDelay& ResolvedActivationDelay() const;
  float RollActivationDelay(const RocketLauncherEnemyBehaviour& member);
  /// They wake when this place comes into view.
  float ActivationX();

 private:
  std::vector<Ref<RocketLauncherEnemyBehaviour>> members_;
  Ref<RocketLauncherEnemyBehaviour> leftmost_, instantMember_;
  bool membersCollected_ = false;
};

/// The launchers of a level that still fight.
class LivingLaunchers {
 public:
  explicit LivingLaunchers(const World& level);
  /// Whether the group has one besides this.
  bool HasOther(const Ref<RocketLauncherGroupBehaviour>& group, Entity launcher) const;

 private:
  ecs::EntitySet launchers_;
};

/// A soldier with a rocket launcher. Only the machine gun of a tank reaches him, once his sign is tapped.
class RocketLauncherEnemyBehaviour final : public Component,
                                           public IEntityListener,
                                           public IUniverseInitializationCompletedListener {
 public:
  bool IsActive = true;  // an inactive one is removed when the level begins
  std::string GUITemplate;
  std::vector<Ref<Particles>> AttackParticles;  // puff with every shot
  Ref<Object> PositionUI, FlipAxis;
  Ref<Object> Crew;    // what leans out from behind the sandbags, as it is placed
  Ref<Object> Steady;  // what keeps its direction meanwhile
  Ref<RocketLauncherGroupBehaviour> Group;
  Ref<IRocketLauncherGUI> GUI;

  void OnLinkEntity(Entity entity) override;
  void OnUniverseInitializationCompleted(Universe& universe) override;
  /// He is drawn looking to the left, and turns round for what is on his right.
  void LookTowards(float x);
  /// Leans out, or back behind the sandbags.
  void SetTilted(bool tilted);

 private:
  static constexpr float TiltDuration = 0.2f;
  Task<> RotateTowardsTilt();
  Quat tiltedRotation_{1, 0, 0, 0};
  bool isTilted_ = false, isTiltRotating_ = false;
  Entity entity_;
};

}  // namespace treadline
