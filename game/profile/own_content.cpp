/*
 * Finds the pack for chosen content, preferring a file that exists on this machine over the stored
 * checksum.
 */
#include "game/profile/own_content.h"

#include "game/user_folders.h"
#include "system/packs/pack_manager.h"

CSystemPackDesc* GetOrCreateOwnPackDesc(const SSha256& checksum, const CFastStringInt& name)
{
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    if (!packs) return nullptr;
    CSystemPackDesc* const known = packs->FindPackDescByChecksum(checksum, name);
    // Outside the cache the file may have changed, so the pack is looked up again by its file.
    if (known && known->GetFid())
        return packs->IsInCacheFolder(*known) ? known : &packs->GetPackDescForFid(*known->GetFid());
    CSystemFid* const own =
        UserFolders().CanBeNamedByOthers(name) ? UserFolders().FindFid(SSystemStdFolders::kRoots, name) : nullptr;
    return own && own->Exists() ? &packs->GetPackDescForFid(*own) : packs->GetOrCreatePackDesc(checksum, name);
}
