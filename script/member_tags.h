#pragma once

#include "core/members/member_tags.h"

// Parts of a member's tags, for scripts alone.

// A list that the next call fills anew: a script keeps its objects by the way on which their owner finds them.
inline constexpr u32 kOfLastCall = 0x10;
// An action that does nothing for an object that is gone. Others stop the script there.
inline constexpr u32 kAlsoWhenGone = 0x20;
