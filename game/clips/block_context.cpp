#include "game/clips/block_context.h"

#include "game/scene/game_mobil.h"
#include "scene/objects/mobil.h"

bool SMediaBlockContext::GetEntryLocation(u32 ghostIndex, GmIso4* location) const
{
    const CGameMobil* const entry = FindEntry.Function ? FindEntry(ghostIndex) : nullptr;
    if (!entry || !entry->SceneMobil) return false;
    *location = entry->SceneMobil->GetLocation();
    return true;
}
