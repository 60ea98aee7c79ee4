/*
 * Shows the model of Handle through a CSceneSolidVisInstance that exists from AddToSector until
 * the mobil leaves the scene; without a handle or a manager, nothing is shown.
 */
#include "scene/objects/solid_mobil.h"

#include "hms/item.h"
#include "scene/scene.h"

MW_CLASS_TABLE(CSceneMobilSolid) = { .ClassId = 0x0A10F000 };

void CSceneMobilSolid::AddToSector(CSceneSector&, const GmIso4& location)
{
    // The old instance must go first. Otherwise the new one would be built before the assignment
    // destroys the old one, whose destructor takes the same item out of its zone.
    m_Instance = nullptr;
    auto* const manager = Scene->GetManager<CSceneMgrSolidVis>();
    if (manager && Handle)
        m_Instance = std::make_unique<CSceneSolidVisInstance>(*manager, *Handle, *Item, location, false);
}

void CSceneMobilSolid::OnRemovedFromScene()
{
    m_Instance = nullptr;
    IsInScene = false;
}
