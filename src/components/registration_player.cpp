#include "components/app.h"
#include "components/player.h"
#include "components/records.h"
#include "components/registration_lists.h"
#include "components/saving.h"
#include "components/tanks.h"
#include "components/unused.h"

namespace treadline {

/// Registers the types of the player's and the database's records. New ones can be added to any group.
void RegisterPlayerComponents() {
  // Flags of the player's records.
  Register<LastPlayedComponent, AchievementSeenComponent, MedalSeenComponent, RocketLauncherTutorialSeenComponent,
           FireModeAnnouncementSeenComponent, BuddyTutorialSeenComponent, AdFreeComponent, AnalyticsEnabledComponent,
           SerializeComponent, DeserializeComponent, TankComponent, SelectedComponent, ConvertToAssetReferenceComponent,
           LoadingAssetComponent>();
  // Progress and statistics of the player.
  Register<PlayerXpComponent, PlayTimeComponent, PlayerAimModeComponent, LanguageComponent, StarCountComponent,
           AttemptAllTimeComponent, AttemptTodayComponent, DeathCountComponent, LastPlayedCampaignComponent,
           LastPlayedDateComponent, DaysPlayedComponent, SessionNumberComponent, InstallDateComponent,
           InstallVersionComponent, KilledByComponent, HitByComponent>();
  // What the player has earned and seen.
  Register<AchievementCompletedComponent, TutorialCompletedComponent, NotificationSeenComponent,
           PravikGameSeenComponent, RateAppComponent, VictoryTipComponent, DeathTipComponent,
           RewardedWatchCountComponent, AdInterstitialTimeComponent, RequiredCampaignComponent>();
  // The save file: its versions and its source.
  Register<SaveFileComponent, SaveFileOriginComponent, LoadPlayerFromFileSystemComponent, HashComponent,
           SerializedVersionComponent, EditorSerializedVersionComponent, SaveSnapshotGroupComponent>();
  // Tanks and their upgrades.
  Register<TankTypeComponent, UpgradeTypeComponent, LevelComponent, ArmorLevelComponent, DamageLevelComponent,
           EngineLevelComponent, UnlockLevelComponent, FuelCostComponent, AmmoCostComponent>();
  // Camouflages.
  Register<CamouflageIdComponent, CamouflageAddrTextureLocationComponent, CamouflageAddrSpriteLocationComponent,
           CamouflageRefComponent>();
  // Models of tanks that menus show: normal, locked and destroyed.
  Register<UIRenderTemplateLocationComponent, UIRenderTemplateRefComponent, UIRenderLockedTemplateLocationComponent,
           UIRenderLockedTemplateRefComponent, UIRenderDeathTemplateLocationComponent,
           UIRenderDeathTemplateRefComponent>();
  // Database records and their names.
  Register<GUIDComponent, ParentGUIDComponent, DatabaseGUIDComponent, DatabaseEntityComponent, PlayerRecordComponent,
           DisplayNameComponent, DisplayNameKeyComponent, DisplayNameLocalizationComponent>();
  // Assets of records.
  Register<AssetReferenceGUIDComponent, TemplateRefComponent, SpriteAddressComponent, SpriteRefComponent,
           EditorGUIDComponent, EditorParentGUIDComponent, EditorNameComponent>();
  // State of the program.
  Register<SaveResolvedComponent, ForcedPlayerAimModeComponent, DeltaTimeComponent, CurrentSceneComponent,
           PreviousSceneComponent, ApplicationFocusComponent, MediationPlatformComponent, ConsentStateComponent>();
}

}  // namespace treadline
