#pragma once

#include <string>
#include <string_view>

namespace treadline {

/// A page outside the game, as content/links/NAME.txt has it. Empty when there is none.
std::string LinkTo(std::string_view name);

/// Lets the page of the store stand for a store: a player with a version too old is led there.
void ProvideStoreLink();

}  // namespace treadline
