#pragma once

#include "core/enum_names.h"

namespace core {

/// What this member of an enumeration is called in files and logs; empty when it is none.
template <class E>
requires requires { NamesOf(E()); }
constexpr std::string_view NameOf(E member) { return NamesOf(member).NameOf(static_cast<int32_t>(member)); }

}  // namespace core
