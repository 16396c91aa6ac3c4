#include "stage/stage.h"

#include "data/database/database_world.h"
#include "stage/level_scene.h"
#include "stage/sandbox.h"
#include "stage/shell.h"
#include "stage/tank_models.h"
#include "stage/tanks.h"

namespace treadline {

void RegisterStage() {
  DatabaseWorld::Initialize();
  RegisterShell();
  RegisterTanks();
  RegisterTankModels();
  RegisterLevels();
  RegisterSandbox();
}

}  // namespace treadline
