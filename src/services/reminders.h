#pragma once

#include "components/prelude.h"

namespace treadline {

/// Lets every reminder come within a minute, for developers.
void TryAllReminders(const World& appWorld);

}  // namespace treadline
