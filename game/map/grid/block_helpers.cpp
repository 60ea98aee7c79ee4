// What editors show on the blocks of a map: where they connect, and how they are built.
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "plug/geometry/tree.h"
#include "scene/objects/mobil.h"

void CMapGrid::SetBlockHelpers(bool show, bool showConstruction)
{
    if (show == m_ShowsHelpers && showConstruction == m_ShowsConstructionHelpers) return;
    m_ShowsHelpers = show;
    m_ShowsConstructionHelpers = showConstruction;
    for (const auto& block : m_Map.Blocks) ApplyBlockHelpers(*block);
    for (const CGameCtnBlock* clip : m_FreeClips.GetAll()) ApplyBlockHelpers(*clip);
}

void CMapGrid::ApplyBlockHelpers(const CGameCtnBlock& block) const
{
    CPlugTree* const tree = block.HelperMobil ? block.HelperMobil->GetTree() : nullptr;
    if (!tree) return;
    const auto show = [tree](const char* name, bool isShown) {
        if (CPlugTree* const helper = tree->FindById(CMwId(name)))
            helper->Flags.IsVisible = helper->Flags.IsShadowCaster = isShown;
    };
    show("HelperTree", m_ShowsHelpers);
    show("HelperTreeConstruction", m_ShowsConstructionHelpers);
    tree->UpdateBBox();
}

bool CGameCtnChallenge::GetIsBlockHelpers() const { return Grid && Grid->AreBlockHelpersShown(); }

void CGameCtnChallenge::SetIsBlockHelpers(bool isShown)
{
    if (Grid) Grid->SetBlockHelpers(isShown, Grid->AreConstructionHelpersShown());
}
