#pragma once

namespace engine {

/// A text field is selected: letters are typed and no keys. Only then do input methods and the keyboards of phones
/// belong on the screen.
bool IsTyping();

}  // namespace engine
