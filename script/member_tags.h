#pragma once

#include "core/members/member_tags.h"

// Bits of a member's tags that only scripts use.

// Marks a list with the results of the latest call of a method, which the next call replaces. If a script keeps an
// object of this list, it stores the path on which the owner of the list finds the object, not its place in the list.
inline constexpr u32 kRefilledByEachCall = 0x10;
// Marks an action that scripts may call for an object that is gone: the call then does nothing. Any other call to such
// an object stops the script.
inline constexpr u32 kIgnoredWhenGone = 0x20;
