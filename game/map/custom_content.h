#pragma once

#include "game/current_game.h"
#include "system/packs/pack_desc.h"

// Skins and music that come from players, not from an address: whoever plays here may refuse them.
inline bool IsCustomContentRefused(const CSystemPackDesc& content)
{
    return CurrentGame().RefusesCustomData && content.Url.empty();
}

// The same by the file, where that may have come in an archive of the game.
inline bool IsRestrictedContent(const CSystemFid& file)
{
    return CurrentGame().RefusesCustomData && !file.IsInContainer();
}
