// Marks on the blocks of a map, which editors show.
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "plug/geometry/tree.h"
#include "scene/objects/mobil.h"

void CMapGrid::SetBlockHelpers(bool show, bool showConstruction)
{
    // Skips the walk over all blocks if nothing changes. The flags are stored before the walk,
    // because ApplyBlockHelpers reads them from the map.
    if (show == m_Map.IsBlockHelpers && showConstruction == m_Map.IsConstructionHelpers) return;
    m_Map.IsBlockHelpers = show;
    m_Map.IsConstructionHelpers = showConstruction;
    for (const auto& block : m_Map.Blocks) ApplyBlockHelpers(*block);
    for (const CGameCtnBlock* clip : m_FreeClips.GetAll()) ApplyBlockHelpers(*clip);
}

void CMapGrid::ApplyBlockHelpers(const CGameCtnBlock& block) const
{
    CPlugTree* const tree = block.HelperMobil ? block.HelperMobil->GetTree() : nullptr;
    if (!tree) return;
    const auto show = [tree](const char* name, bool isShown) {
        // Trees without a helper of this name are left alone. A hidden helper must not cast a
        // shadow either.
        if (CPlugTree* const helper = tree->FindById(CMwId(name)))
            helper->Flags.IsVisible = helper->Flags.IsShadowCaster = isShown;
    };
    show("HelperTree", m_Map.IsBlockHelpers);
    show("HelperTreeConstruction", m_Map.IsConstructionHelpers);
    tree->UpdateBBox();
}

void CGameCtnChallenge::SetIsBlockHelpers(bool isShown)
{
    // IsBlockHelpers must not be set here first, or SetBlockHelpers would see no change and return
    // early.
    if (Grid)
        Grid->SetBlockHelpers(isShown, IsConstructionHelpers);
    else
        IsBlockHelpers = isShown;
}
