/*
 * Shows puffs and lulls as quads on the water, and passes the updates of their cells on to
 * FuncPuffLull. The constructor builds one object with four tiles, which share the same two
 * visuals. SetScene() puts this object into a scene and gets that scene's weather manager. When a
 * view is rendered, DrawForView() decides whether anything shows, writes the quads once and moves
 * the tiles to the water in view.
 */
#include "motion/wind/manager_meteo_puff_lull.h"

#include "core/class_registry.h"
#include "core/gm/gm_plane.h"
#include "hms/item.h"
#include "motion/weather/manager_weathers.h"
#include "plug/geometry/tree_view_dep.h"
#include "plug/geometry/visuals/visual_quads.h"
#include "plug/shading/shader_apply.h"

// clang-format off
MW_CLASS_TABLE(CMotionManagerMeteoPuffLull) = {
    .ClassId = 0x08057000,
    .Factory = MwNew<CMotionManagerMeteoPuffLull>,
    .Members = {
        NODE(FuncPuffLull, CFuncPuffLull, .Access = kRead),
        FIELD(IsVisible, .Access = kRead),
    },
};
// clang-format on

namespace {

constexpr float kPatchHeight = -10; // the height at which puffs and lulls are drawn

// Finds the point at kPatchHeight that is seen in the middle of the view, or at the middle of its lower edge, whichever
// is nearer. Returns false if neither place shows such a point.
bool FindPatchesInView(const SPlugTreeView& view, GmVec3* point)
{
    constexpr float kFarthest = 1e8f;
    const GmPlane plane{ { 0, 1, 0 }, -kPatchHeight };
    float nearest = kFarthest;
    for (const float slope : { view.Frustum.YMin, 0.f }) {
        GmVec3 dir{ 0, slope, 1 };
        dir.Normalize();
        dir.MultMat3(view.Camera);
        float distance;
        // A point behind the camera does not count, nor one beyond kFarthest, where an almost
        // level view can put it. `point` is left unset if both rays fail.
        if (!plane.IntersectRay(view.Camera.Transl, dir, &distance) || distance <= 0 || distance >= nearest) continue;
        nearest = distance;
        *point = view.Camera.Transl + dir * distance;
    }
    return nearest < kFarthest;
}

void DrawPatches(std::span<const SPuffLullCell> cells, float opacity, CPlugVisualQuads& visual)
{
    // This makes room for two quads of four vertices per cell, so `Display` must not hold more
    // than two entries.
    visual.SetVertexCount(u32(cells.size()) * 8);
    u32 vertex = 0;
    for (const SPuffLullCell& cell : cells)
        for (const auto& [fade, pos, width] : cell.Display) {
            const float strength = fade * opacity;
            visual.WriteQuad({ pos.x, kPatchHeight, pos.y }, width, width, { strength, strength, strength, 1 }, vertex);
            vertex += 4;
        }
}

} // namespace

CMotionManagerMeteoPuffLull::CMotionManagerMeteoPuffLull()
    : m_Puffs(new CPlugVisualQuads), m_Lulls(new CPlugVisualQuads), m_Tiles(new CPlugTreeViewDep)
{
    for (u32 i = 0; i < 4; ++i) m_Tiles->AddChild(new CPlugTree);
    for (const auto& visual : { m_Puffs, m_Lulls }) {
        visual->SetIsGeometryStatic(false);
        visual->SetUseVertexColor(true);
        const CMwNodRef<CPlugShaderApply> shader = MakePuffLullShader(visual == m_Puffs);
        for (const auto& tile : m_Tiles->GetChilds()) tile->AddVisualChild(visual.Get())->Shader = shader.Get();
    }
    // This has to follow the loops above, so that the hierarchy is complete. Quads and tile
    // locations are only set in DrawForView(), so bounds from before it say nothing about the
    // present view.
    for (CPlugTree* tree : m_Tiles->GetHierarchy()) tree->Flags.TestBBoxVisibility = false;
    m_Tiles->SetRenderCallback([this](CPlugTreeViewDep&, SPlugTreeView& view) { DrawForView(view); });

    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(m_Tiles.Get());
    m_Mobil.SetNod(CreateNodByClassId(ClassIdOf<CSceneMobil>));
    m_Mobil.Nod()->SetIdName("PuffLull");
    dynamic_cast<SMotionSceneObject&>(*m_Mobil.Nod()).GetItem()->SetSolid(solid.Get());
}

CMotionManagerMeteoPuffLull::~CMotionManagerMeteoPuffLull()
{
    SetScene(nullptr);
    // The callback holds `this`, and the solid can keep the tree alive for longer than this
    // object.
    m_Tiles->SetRenderCallback(nullptr);
}

void CMotionManagerMeteoPuffLull::SetScene(SMotionScene* scene)
{
    // CMotionManagerMeteo calls this at each display update, so an unchanged scene must not have
    // its object taken out and added again.
    if (scene == m_Scene.Get()) return;
    if (m_Scene) {
        m_Scene->RemoveManagerObject(*m_Mobil.Nod());
        if (m_Weathers) m_Scene->ReleaseMotionManager(ClassIdOf<CMotionManagerWeathers>);
        m_Weathers = nullptr;
    }
    m_Scene = scene;
    if (!scene) return;
    m_Weathers.SetNod(scene->GetMotionManager(ClassIdOf<CMotionManagerWeathers>));
    scene->AddManagerObject(*m_Mobil.Nod());
}

void CMotionManagerMeteoPuffLull::UpdateWind(u32 timeMs, float windAngle)
{
    if (FuncPuffLull) FuncPuffLull->UpdateCells(timeMs, CFuncPuffLull::kWind, windAngle);
}

void CMotionManagerMeteoPuffLull::UpdateDisplay(u32 timeMs, float windAngle)
{
    if (FuncPuffLull) FuncPuffLull->UpdateCells(timeMs, CFuncPuffLull::kDisplay, windAngle);
}

// Draws the puffs and lulls on the tiles, and lays the tiles around the water that the view shows.
void CMotionManagerMeteoPuffLull::DrawForView(SPlugTreeView& view)
{
    constexpr float kNightEnd = 0.25f, kMaxEyeHeight = 1000;
    const float time = m_Weathers ? m_Weathers->GetTimeRemapped() : 0;
    GmVec3 middle;
    view.IsShown = FuncPuffLull && IsVisible && time >= kNightEnd && view.Camera.Transl.y <= kMaxEyeHeight &&
                   FindPatchesInView(view, &middle);
    if (!view.IsShown) return;

    // The patches fade in from 0.25 to 0.35 and out from 0.9 to 1: at 0.3 and at 0.95, the factor
    // is 0.5. Both formulas are clamped to 1 around 0.5, so nothing jumps there.
    const float daylight = ClampReal((time < 0.5f ? time - kNightEnd : 1 - time) / 0.1f, 0, 1);
    DrawPatches(FuncPuffLull->Puffs, daylight * FuncPuffLull->BlendPuff, *m_Puffs);
    DrawPatches(FuncPuffLull->Lulls, daylight * FuncPuffLull->BlendLull, *m_Lulls);

    const float size = FuncPuffLull->TileSizeInWorld;
    // The tiles move in whole steps, so the pattern stays in place while the camera moves. With a
    // size of 100 and middle.x at 230, 1.3 rounds to 1, and the tiles are placed at 100 and 200.
    const float x = std::nearbyint(middle.x / size - 1), z = std::nearbyint(middle.z / size - 1);
    u32 i = 0;
    for (const auto& tile : m_Tiles->GetChilds()) {
        const u32 column = i % 2, row = i++ / 2;
        tile->SetLocation({ {}, { (x + float(column)) * size, 0, (z + float(row)) * size } });
    }
}
