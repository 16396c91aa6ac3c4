#pragma once

#include "components/prelude.h"
#include "engine/task.h"
#include "messages/analytics.h"

namespace treadline {

/// Begins the player's progress with the save of this device or with the copy in the cloud, whichever has come further.
/// Whatever goes wrong, there is a player afterwards.
Task<> FetchAndMergeSaveFromCloud(Universe universe, CloudSignInStateEnum signIn);

}  // namespace treadline
