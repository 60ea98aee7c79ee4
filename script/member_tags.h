#pragma once

#include "core/members/member_tags.h"

// Bits of a member's tags that only scripts use.

// Marks a list that the next call fills anew. So a script does not keep its objects by their place in the list, but by
// the path on which their owner finds them.
inline constexpr u32 kOfLastCall = 0x10;
// Marks an action that does nothing if its object is gone. Any other call to such an object stops the script.
inline constexpr u32 kAllowedWhenGone = 0x20;
