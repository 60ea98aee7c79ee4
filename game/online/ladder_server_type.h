#pragma once

#include "core/class_info.h"

// Who plays on a server, as the master server has found.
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
