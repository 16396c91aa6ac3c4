#pragma once

namespace treadline {

/// Makes every component type known, so that none of them has its first time in the middle of a fight.
void RegisterComponents();

}  // namespace treadline
