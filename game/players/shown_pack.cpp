/*
 * Swaps the shown pack, then asks the pack manager for the new file and clears out the former
 * entry.
 */
#include "game/players/shown_pack.h"

#include "system/packs/pack_manager.h"

void ReplaceShownPack(CMwNodRef<CSystemPackDesc>& shown, CSystemPackDesc* pack, u32 kind)
{
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    const SSha256 former = shown && shown.Get() != pack ? shown->Checksum : SSha256();
    shown = pack;
    if (pack) pack->ContentKind = kind;
    if (!packs) return;
    if (pack && !pack->GetFid()) packs->RequestFid(pack, ".", 0xFFFFFFFF);
    if (former == SSha256()) return;
    // Searched by checksum, because the assignment to `shown` may have released the last reference
    // to the former pack.
    CSystemPackDesc* const left = packs->FindPackDescByChecksum(former);
    if (left && !left->GetFid() && left->Url.empty()) packs->RemovePackDesc(*left);
}
