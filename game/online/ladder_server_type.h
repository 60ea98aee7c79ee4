#pragma once

#include "core/class_info.h"

// The level of the players for whom a server is meant, as the master server tells it.
enum class ELadderServerType : u32;
template <>
inline constexpr SMwEnum EnumOf<ELadderServerType> = {
    "",
    { "", "|ServerLevel|Amateurs place", "|ServerLevel|Serious challengers", "|ServerLevel|Competitive racers",
      "|ServerLevel|Pro racing", "|ServerLevel|Races of champions", "|ServerLevel|Beginners" }
};
constexpr ELadderServerType ToLadderServerType(u32 told)
{
    return ELadderServerType(told < EnumOf<ELadderServerType>.Values.size() ? told : 0);
}
