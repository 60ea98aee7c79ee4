#pragma once

#include "game/current_game.h"
#include "system/packs/pack_desc.h"

// Returns true if this game refuses custom content, and `content` has no `Url` and therefore counts as custom.
inline bool IsCustomContentRefused(const CSystemPackDesc& content)
{
    return CurrentGame().RefusesCustomData && content.Url.empty();
}

// Returns true if this game refuses custom content, and `file` counts as such, because it lies in no archive. Files
// inside an archive are allowed, because the archive may have come with the game.
inline bool IsRestrictedContent(const CSystemFid& file)
{
    return CurrentGame().RefusesCustomData && !file.HasBytesElsewhere();
}
