#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/forward.h"

namespace treadline {

class EntityAuthoringBehavior;

/// When it is destroyed, the drawing falls over, away from the player, and crushes what stands there. `lies` is how
/// many degrees it turns until it lies on the ground. It sounds as `data-sound` in the picture says, else like wood.
void LetTopple(EntityAuthoringBehavior& scenery, engine::Object& drawing, std::string_view picture, float height,
               float lies);

/// Turns a body until it lies flat when it comes to rest on one of its ends.
void LetLieFlat(engine::Body& wreck);

/// When it is destroyed, the drawing breaks apart and lies there as rubble. It burns as `data-tinder` in the picture
/// says: fuel and shells go up with a bang, stone doesn't burn.
void LetCollapse(EntityAuthoringBehavior& scenery, engine::Object& drawing, std::string_view picture);
/// Whether a picture is of fuel or shells.
bool GoesUp(std::string_view picture);
/// Assets by key.
std::vector<std::string> NeedsOfRuin(std::string_view picture);

}  // namespace treadline
