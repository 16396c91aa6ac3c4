#include "authoring/system_log.h"

#include <algorithm>

namespace treadline {

/// Systems whose log output can be chosen even while they aren't running. Some names have no system in this program.
constexpr std::string_view KnownSystems =
    "AchievementDisplaySystem AchievementSystem ActiveAmmoCostSystem AdvertSystem AiplaneFightSystem "
    "AirdropSystem AmmoSystem AmplitudeSystem AnalyticsSystem AndroidBackInputSystem AppInputSystem "
    "ApplyPlayerUpgradesSystem AreaLimitObstacleAnimationSystem AreaLimitObstacleSystem ArtillerySystem "
    "AssignDatabaseEntitiesSystem AssignGUIDEditorSystem AssignHashCodeSystem AssignHashToEntitesSystem "
    "AssignParentEditorSystem AssignParentEntitySystem AssignParentGUIDSystem "
    "AssignPlayerRecordParentEntitySystem AssignTemplateNameSystem AttackSystem AudioMixerSystem AudioSetupSystem "
    "AudioSystem AutoAimSystem AutoAttackSystem BuddyCalloutSystem BuddyEnemyCombatAreaSystem "
    "BuddyEnemySpawnerSystem BuddyRepairedSystem BuddyTutorialDisplaySystem BuddyTutorialSystem "
    "BuildPlayerWorldCacheSystem BulletDisplaySystem BulletPurchaseDisplaySystem BunkerSystem "
    "CalculateTargetPositionSystem CalculateTrajectorySystem CameraEdgeSystem CameraShakeSystem CameraSystem "
    "CamouflageDisplaySystem CampaignUnlockNotificationSystem CaterpillarDamageSystem "
    "CaterpillarIndicatorDisplaySystem CaterpillarIndicatorPositionUpdaterSystem "
    "CaterpillarRepairButtonDisplaySystem CaterpillarUpdaterSystem ChangeCamouflageSystem "
    "CheckGUIDConsistencySystem CheckIfSaveRequiredSystem ClearDanglingEntityReferencesSystem "
    "ConstantMoveInputSystem ConstantVelocitySystem ConstDatabaseAccessGeneratorSystem "
    "ConvertAudioRefToReferenceIdSystem ConvertBulletImageToReferenceIdSystem "
    "ConvertCamouflageAssetsToAssetReferenceSystem ConvertCamouflagueToReferenceIdSystem "
    "ConvertPlayerTankToAssetReferenceSystem ConvertReferencesToGUIDSystem ConvertScenesToAssetReferenceSystem "
    "ConvertShopDisplayNameToLocalizationSystem ConvertSpriteToReferenceIdSystem "
    "ConvertTemplateToReferenceIdSystem ConvertToAssetReferenceSystem CreateBuddyTanksSystem "
    "CreateBulletSlotsSystem CreateDatabaseJsonFileSystem CreateLocalizationForDBEntitiesSystem "
    "CreateUITanksFromTemplateSystem CurrencyConversionDisplaySystem CurrencyDisplaySystem DeadSystem "
    "DeathTriggerSystem DeathUIRenderSystem DelayedSaveRequestSystem DeltaTimeTickSystem "
    "DeserializeSaveFileSystem DestroyChildrenSystem DestroyOnDeathSystem DevLevelSystem DevPatternLabelSystem "
    "DoubleRewardButtonSystem DrawTrajectorySystem DropSystem EditorConsistencyCheckSystem EditorInputSystem "
    "EnemySetupSystem EngineSmokeSystem ErrorDisplaySystem ExplosionSystem FirebaseSystem "
    "FireModeAnnouncementDisplaySystem FireModeAnnouncementSystem FiringVisibilitySystem FogSystem FollowSystem "
    "ForceResaveAllEntitiesOnBakeSystem FreeTargetHitsSystem FuelRefillNotificationSystem FuelRefillSystem "
    "GameCameraStateSystem GameInputSystem GameplayLoopSystem GarageLevelDifficultyDisplaySystem "
    "GarageLoginRewardDisplaySystem GaragePlayDisplaySystem GenerateAudioAccessSystem GenerateCampaignTanksSystem "
    "GenerateGUIDAccessSystem GraphicsQualitySystem HarrowhawkSystem HideDestroyedObjectsSystem "
    "HPBarSegmentSystem HPBarSystem InfiniteHPSystem IngameLevelProgressDisplaySystem IngameRepairDisplaySystem "
    "InitializeEnemySystem InitializeHPSystem InitializePlayerComponentSystem InitializeTransformSystem "
    "InjectSceneObjectsSystem InterstitialSystem LevelCompletedUIRenderSystem LifetimeSystem "
    "LoadCamouflageMaterialsSystem LoadCommonAssetsSystem LoadEntitiesEditorSystem LoadingGUISystem "
    "LoadPlayerDataFromFileSystemSystem LocalPushNotificationSystem LoginRewardDisplaySystem LoginRewardSystem "
    "LowLifeSystem LowOnAmmoNotificationSystem LowOnAmmoSystem MarkLevelWonInterstitialSystem MedalDisplaySystem "
    "MonkeyTestSystem MoveWheelsSystem MudSystem NotEnoughFuelNotificationSystem OptionsGUISystem "
    "OutOfAmmoNotificationSystem OutOfAmmoSystem PendingPurchaseHandlerSystem PlayAudioSystem PlayerAimSystem "
    "PlayerAttackObjectSystem PlayerAttackSystem PlayerBulletHitEnemySystem PlayerDamageTakenStatSystem "
    "PlayerDrivingSystem PlayerInputRestrictionSystem PlayerKillsEnemySystem PlayerMoveInputSystem "
    "PlayerProfileSnapshotSystem PositionUpdaterSystem PostProcessingSystem PostProcessTemplateSystem "
    "PreloadAssetDependencySystem PreloadAudioSystem PreviousPositionUpdaterSystem ProcessAmmoPickupCommandSystem "
    "ProcessBulletCollisionSystem ProcessCaterpillarRepairHoldCommandSystem ProcessChangeBulletSystem "
    "ProcessChangeCamouflageMessageSystem ProcessChangeLanguageCommandSystem "
    "ProcessChangePlayerAimModeCommandSystem ProcessDoubleRewardCommandSystem ProcessExplosionCollisionSystem "
    "ProcessFuelPickupCommandSystem ProcessGameplayStatRewardSystem ProcessGameplayStatSystem "
    "ProcessGotoMapCommandSystem ProcessGotoMenuCommandSystem ProcessGotoNextMapCommandSystem "
    "ProcessHealCommandSystem ProcessLevelCompletedCommandSystem ProcessMapEndReachCommandSystem "
    "ProcessPauseCommandSystem ProcessPlayCommandSystem ProcessRadioPickupCommandSystem "
    "ProcessRepairCommandSystem ProcessRestartCommandSystem ProcessResumeCommandSystem ProcessSelectTankSystem "
    "ProcessShowAdForRefillCommandSystem ProcessShowAdForRepairCommandSystem "
    "ProcessShowAdForSmokeSkillCommandSystem ProcessTankCollisionCommandSystem ProcessUnlockAllCamouflageSystem "
    "PublishActiveCampaignSystem PurchaseAllUpgradeSystem PurchaseBulletSystem PurchaseCamouflageSystem "
    "PurchaseCurrencySystem PurchaseLoginRewardSystem PurchaseShopItemSystem PurchaseSuccessfulDisplaySystem "
    "PurchaseTankSystem PurchaseUpgradeSystem RadioButtonDisplaySystem RadioSystem RateAppSystem "
    "ReferencePlayLabelSystem ReferencePlaySystem ReferencePositionValuesSystem RefillForAdDisplaySystem "
    "ReloadUISystem RemoveEntitySystem RepairFeedbackDisplaySystem RepairForAdDisplaySystem ReviveDisplaySystem "
    "ReviveSystem RewardDisplaySystem RewardedVideoAnalyticsSystem RewardedVideoInterstitialCooldownSystem "
    "RewardedVideoResultDisplaySystem RewardedVideoSystem RewardPostProcessSystem RotateBasedOnPositionSystem "
    "RuntimeMaterialSystem RussianWeatherSystem SaveDowngradeAnalyticsSystem SaveEntitiesSystem "
    "SavePlayerDataToCloudSystem SaveWriteFailedAnalyticsSystem SceneObjectPoolSystem SelectCamouflageSystem "
    "SelectCamouflagueSystem SelectedTankChangedSystem SessionTrackingSystem SetEnemyTargetSystem "
    "SetPreviousSceneSystem SetPurchasableStateSystem ShopDisplaySystem ShopItemPostProcessSystem "
    "SmokeExchangeClosedSystem SmokeExchangeNotificationDisplaySystem SmokeExchangeNotificationSystem "
    "SmokeSkillDisplaySystem SmokeSkillSystem SnowHitEffectSystem SoldierSetupSystem SoldierSystem "
    "SpawnPlayerSystem SpawnPlayerTankSystem SpawnPositionAddedSystem SpriteAtlasCacheSystem "
    "StartMissionDisplaySystem StatusBarBehaviourIconSystem StatusBarPositionUpdaterSystem StorySystem "
    "SupplyDropButtonDisplaySystem SupplyDropDisplaySystem SupplyDropSystem SyncBuddyTanksSystem "
    "TankInformationDisplaySystem TankMovingStateSystem TankPresentationDisplaySystem TankPurchaseDisplaySystem "
    "TankRunCostDisplaySystem TankSetupSystem TankTowerTransformSystem TankUpgradeCacheSystem TargetVisibleSystem "
    "TestSystem TextSettingsSystem TipSystem TrackedMessageDisplaySystem TrackLastPlayedCampaignSystem "
    "TutorialSystem UIAttackButtonDisplaySystem UITransitionSystem UnseenSystem UpdatePlayTimeSystem "
    "ValidatePlayerDataSystem VelocityUpdaterSystem VictoryGUISystem VisibilePositionUpdaterSystem "
    "VisibilitySystem WarningDisplaySystem WheelsOnGroundSystem WheelUpdaterSystem";

/// Compares names alphabetically, ignoring case.
static bool ComesBefore(std::string_view a, std::string_view b) {
  const auto lower = [](char letter) { return letter >= 'A' && letter <= 'Z' ? letter + 'a' - 'A' : letter; };
  return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                      [&](char x, char y) { return lower(x) < lower(y); });
}

/// The names of the running and of all known systems, sorted and without duplicates.
std::vector<std::string_view> AvailableSystemsUtility::SystemNames(std::span<const std::string_view> running) {
  std::vector<std::string_view> names(running.begin(), running.end());
  std::string_view rest = KnownSystems;
  while (!rest.empty()) {
    const std::string_view name = rest.substr(0, rest.find(' '));
    names.push_back(name);
    rest.remove_prefix(std::min(rest.size(), name.size() + 1));  // with the space behind the name
  }
  std::sort(names.begin(), names.end(), ComesBefore);
  names.erase(std::unique(names.begin(), names.end()), names.end());
  return names;
}

}  // namespace treadline
