#pragma once

#include <memory>
#include <string>

#include "engine/ui.h"

namespace treadline {

/// "+360" with its picture: it rises from this place and fades.
void ShowPurchased(const engine::UiRect& place, const std::string& text, std::shared_ptr<engine::Sprite> picture);

}  // namespace treadline
