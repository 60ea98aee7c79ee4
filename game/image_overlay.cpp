/*
 * Shows one image over a viewport by placing it as a sprite in a 2D scene of its own, whose zone
 * is added to the viewport as an overlay. Hide undoes what Show set up, and must come before
 * another image can be shown.
 */
#include "game/image_overlay.h"

#include "hms/view/viewport.h"
#include "plug/geometry/sprite_tree.h"
#include "plug/geometry/visuals/visual.h"
#include "scene/objects/mobil.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

CMwNodRef<CSceneMobil> CreateScene2dImageMobil(CScene2d& scene, CMwNod& image)
{
    const GmVec3 halfSize = scene.GetZone()->Frustum.GetBoundingBox().HalfDiag;
    CMwNodRef<CPlugTree> tree;
    // `halfSize` reaches from the centre to the edge, so doubling it makes the sprite span the
    // frustum's whole bounding box.
    BuildSpriteTree(&tree, &image, { .Size = { 2 * halfSize.x, 2 * halfSize.y } });
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    mobil->SetTree(tree.Get());
    scene.AddObject(*mobil, { .Location = { {}, { 0, 0, 0.99f } } });
    return mobil;
}

void SImageOverlay::Show(CMwNod* image, CHmsViewport* viewport)
{
    constexpr u32 kPriority = 10;
    if (!image || m_Image || !viewport) return;
    m_Image = image;
    m_Viewport = viewport;
    m_Scene = new CScene2d;
    m_Scene->SetOverlayRect({ -1, -1 }, { 1, 1 });
    m_Mobil = CreateScene2dImageMobil(*m_Scene, *image);
    const CPlugTree* const tree = m_Mobil ? m_Mobil->GetTree() : nullptr;
    if (tree && tree->Visual) tree->Visual->SetIsGeometryStatic(false);
    if (m_Scene->GetZone()) viewport->AddOverlayZone(*m_Scene->GetZone(), kPriority);
}

void SImageOverlay::Hide()
{
    if (!m_Scene) return;
    // The mobil and the zone are taken out while `m_Scene` still holds the scene they belong to.
    if (m_Mobil) m_Mobil->RemoveFromScene();
    m_Mobil = {};
    if (m_Viewport && m_Scene->GetZone()) m_Viewport->RemoveOverlayZone(*m_Scene->GetZone());
    m_Viewport = {};
    m_Scene = {};
    m_Image = {};
}
