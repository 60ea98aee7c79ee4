#pragma once

#include "game/current_game.h"
#include "system/packs/pack_desc.h"

// Returns true if this game refuses custom content, and `content` counts as such, because it has no address.
inline bool IsCustomContentRefused(const CSystemPackDesc& content)
{
    return CurrentGame().RefusesCustomData && content.Url.empty();
}

// The same for a file. Files inside an archive are allowed, because the archive may have come with the game.
inline bool IsRestrictedContent(const CSystemFid& file)
{
    return CurrentGame().RefusesCustomData && !file.IsInContainer();
}
