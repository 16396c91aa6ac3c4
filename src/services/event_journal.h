#pragma once

namespace treadline {

/// Lets the game write its statistics to a text beside the save: what was played, bought and watched, a line for each.
/// Nothing leaves this computer.
void ProvideEventJournal();

}  // namespace treadline
