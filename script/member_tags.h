#pragma once

#include "core/members/member_tags.h"

// Bits of a member's tags that only scripts use.

// Marks a list that holds what the latest call of a method has found. The next call fills the list anew, so a script
// does not keep the objects in it by their place in the list, but by the path on which their owner finds them.
inline constexpr u32 kRefilledByEachCall = 0x10;
// Marks an action that scripts may call for an object that is gone: the call then does nothing. Any other call to such
// an object stops the script.
inline constexpr u32 kIgnoredWhenGone = 0x20;
