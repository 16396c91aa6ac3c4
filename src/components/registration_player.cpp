#include "components/app.h"
#include "components/player.h"
#include "components/records.h"
#include "components/registration_lists.h"
#include "components/saving.h"
#include "components/tanks.h"

namespace treadline {

void RegisterPlayerComponents() {
  Register<LastPlayedComponent, AchievementSeenComponent, MedalSeenComponent, RocketLauncherTutorialSeenComponent,
           FireModeAnnouncementSeenComponent, BuddyTutorialSeenComponent, AdFreeComponent, AnalyticsEnabledComponent,
           SerializeComponent, DeserializeComponent, TankComponent, SelectedComponent, ConvertToAssetReferenceComponent,
           LoadingAssetComponent>();
  Register<PlayerXpComponent, PlayTimeComponent, PlayerAimModeComponent, LanguageComponent, StarCountComponent,
           AttemptAllTimeComponent, AttemptTodayComponent, DeathCountComponent, LastPlayedCampaignComponent,
           LastPlayedDateComponent, DaysPlayedComponent, SessionNumberComponent, InstallDateComponent,
           InstallVersionComponent, KilledByComponent, HitByComponent, AchievementCompletedComponent,
           TutorialCompletedComponent, NotificationSeenComponent, PravikGameSeenComponent, RateAppComponent,
           VictoryTipComponent, DeathTipComponent, RewardedWatchCountComponent, AdInterstitialTimeComponent,
           RequiredCampaignComponent, SaveFileComponent, SaveFileOriginComponent, LoadPlayerFromFileSystemComponent,
           HashComponent, SerializedVersionComponent, EditorSerializedVersionComponent, SaveSnapshotGroupComponent,
           TankTypeComponent, UpgradeTypeComponent, LevelComponent, ArmorLevelComponent, DamageLevelComponent,
           EngineLevelComponent, UnlockLevelComponent, FuelCostComponent, AmmoCostComponent, CamouflageIdComponent,
           CamouflageAddrTextureLocationComponent, CamouflageAddrSpriteLocationComponent, CamouflageRefComponent,
           UIRenderTemplateLocationComponent, UIRenderTemplateRefComponent, UIRenderLockedTemplateLocationComponent,
           UIRenderLockedTemplateRefComponent, UIRenderDeathTemplateLocationComponent,
           UIRenderDeathTemplateRefComponent, GUIDComponent, ParentGUIDComponent, DatabaseGUIDComponent,
           DatabaseEntityComponent, PlayerRecordComponent, DisplayNameComponent, DisplayNameKeyComponent,
           DisplayNameLocalizationComponent, AssetReferenceGUIDComponent, TemplateRefComponent, SpriteAddressComponent,
           SpriteRefComponent, EditorGUIDComponent, EditorParentGUIDComponent, EditorNameComponent>();
  Register<SaveResolvedComponent>();
  Register<ForcedPlayerAimModeComponent, DeltaTimeComponent, CurrentSceneComponent, PreviousSceneComponent,
           ApplicationFocusComponent, MediationPlatformComponent, ConsentStateComponent>();
}

}  // namespace treadline
