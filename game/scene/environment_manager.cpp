#include "game/scene/environment_manager.h"

MW_CLASS_TABLE(CGameEnvironmentManager) = {
    .ClassId = 0x030E6000,
};

void CGameEnvironmentManager::ResetObjectsEnvironment(std::span<SGameSceneEntry* const> entries)
{
    for (SGameSceneEntry* entry : entries)
        if (entry) ResetVehicleAcoustics(*entry);
}
