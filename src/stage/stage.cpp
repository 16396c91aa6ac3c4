#include "stage/stage.h"

#include "data/database/database_world.h"
#include "data/database/medals.h"
#include "data/database/reference_resolver.h"
#include "data/database/stories.h"
#include "stage/bunkers.h"
#include "stage/cannons.h"
#include "stage/effects.h"
#include "stage/gallery.h"
#include "stage/level_scene.h"
#include "stage/map_scene.h"
#include "stage/menu_scene.h"
#include "stage/notices.h"
#include "stage/planes.h"
#include "stage/props.h"
#include "stage/sandbox.h"
#include "stage/shell.h"
#include "stage/shells.h"
#include "stage/soldiers.h"
#include "stage/strikes.h"
#include "stage/tank_models.h"
#include "stage/tanks.h"
#include "stage/wrecks.h"

namespace treadline {

void RegisterStage() {
  DatabaseWorld::Initialize();
  RegisterStories();
  RegisterMedals();
  RegisterTankPaints();
  RegisterShell();
  RegisterNotices();
  RegisterEffects();
  RegisterShells();
  RegisterStrikes();
  RegisterTanks();
  RegisterWrecks();
  RegisterCannons();
  RegisterBunkers();
  RegisterSoldiers();
  RegisterPlanes();
  RegisterProps();
  RegisterTankModels();
  RegisterLevels();
  RegisterMaps();
  RegisterMenu();
  RegisterSandbox();
  RegisterGallery();
}

}  // namespace treadline
