#pragma once

namespace treadline {

/// What lies over all scenes when there is something to say.
void RegisterNotices();

}  // namespace treadline
