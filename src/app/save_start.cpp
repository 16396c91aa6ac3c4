#include "app/save_start.h"

#include "app/schedule.h"
#include "data/player/player_world.h"
#include "data/player/save_merge.h"
#include "messages/saving.h"

namespace treadline {

constexpr std::chrono::seconds CloudFetchTimeout{10};

/// Loads the player's progress from the local save or the cloud save, whichever has more of it.
static Task<> LoadBetterSave(Universe universe, CloudSignInStateEnum signIn) {
  const LocalSaveFile::Path path = PlayerWorld::PersistentDataPath();
  const LocalSaveLoadResult local = LocalSaveFile::Load(path);
  const CloudLoadResult cloud = co_await ICloud::LoadProgressFromCloud(
      universe.AppWorld, std::string(ICloud::CloudSaveGameName), CloudFetchTimeout);
  // `Resolve` loads each save into a temporary world, with systems of its own, and then the better one into `universe`.
  const auto createLoadSystems = [&](World& temporaryWorld) {
    Universe temporaryUniverse = universe;
    temporaryUniverse.PlayerWorld = temporaryWorld;
    return BuildSystems(PlayerSchedule(), temporaryUniverse, temporaryWorld);
  };
  const SaveMergeResult result = SaveMerge::Resolve(universe, path, local, cloud, createLoadSystems);
  universe.AppWorld.Publish(SaveLoadAnalyticsEvent{result.Source, result.LocalState, signIn, cloud.Status, cloud.Error,
                                                   result.CloudUploadBlocked, result.LocalProbe, result.CloudProbe});
}

Task<> FetchAndMergeSaveFromCloud(Universe universe, CloudSignInStateEnum signIn) {
  try {
    co_await LoadBetterSave(universe, signIn);
  } catch (...) {
    Engine::LogFailure(nullptr, "Merging the saves");
  }
  World& world = universe.PlayerWorld;
  if (world.Get<PlayerWorldCache>().PlayerEntity.IsAlive()) co_return;
  world.Publish(BlockCloudUploadCommand{});
  CreateLoadSaveGameEntity(world, PlayerWorld::PersistentDataPath());
  world.System()->Update();
}

}  // namespace treadline
