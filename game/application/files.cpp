#include "game/application/files.h"

#include "system/fids.h"
#include "system/packs/pack_manager.h"

bool DeleteFileAndForget(CSystemFid& file)
{
    if (!file.DeleteOnDisk(true)) return false;
    if (CSystemPackManager* const packs = CSystemPackManager::s_Instance) packs->RemovePackDescsOfFid(file);
    return true;
}

bool DeleteFileAndRemoveFid(CSystemFid& file)
{
    const CMwNodRef<CSystemFid> held = &file;
    if (!DeleteFileAndForget(file)) return false;
    if (file.Folder) file.Folder->RemoveFid(file);
    return true;
}
