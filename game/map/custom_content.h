#pragma once

#include "game/current_game.h"
#include "system/packs/pack_desc.h"

// Skins and music of other players, which this one may not want to see or hear. What has an address is the title's.
inline bool IsCustomContentRefused(const CSystemPackDesc& content)
{
    return CurrentGame().RefusesCustomData && content.Url.empty();
}
