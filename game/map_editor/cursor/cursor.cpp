/*
 * Builds the parts of the map editor's cursor, and keeps track of where it is, what it shows and
 * which parts are visible. SetTarget compares the new target and place with those drawn last and
 * sets dirty flags, which tell what has to be rebuilt. The shadow and the arrow are trees below
 * the box's mobil, so they move with it and enter the scene with it, but have visibility flags of
 * their own. Hide and Show save and restore the visibility of the parts as a set.
 */
#include "game/map_editor/cursor/cursor.h"

#include "game/map_editor/selection/outlines.h"
#include "game/scene/game_scene.h"
#include "hms/item.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/geometry/visuals/visual_lines.h"
#include "plug/shading/shader_apply.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameCtnCursor) = {
    .ClassId = 0x030AE000,
    .Factory = MwNew<CGameCtnCursor>,
    .Members = {
        FIELD_AS(Coord, Place.Coord),
        FIELD_AS(Subdiv, Place.Subdiv, SET(SetSubdiv)),
        FIELD(SubdivFactors, SET(SetSubdivFactors)),
        VALUE(ECardinalDir, Dir, GET(GetDir), SET(SetDir)),
        NODE(CursorBox, CGameOutlineBox, .Access = kRead),
        NODE(CursorBoxShadow, CPlugTree, .Access = kRead),
        NODE(BlockMobil, CSceneMobil, .Access = kRead),
        NODE(BlockHelperMobil, CSceneMobil, .Access = kRead),
        NODE(PickerMobil, CSceneMobil, .Access = kRead),
        NODE(PickerHelperMobil, CSceneMobil, .Access = kRead),
        NODE(DirectionalArrow, CPlugTree, .Access = kRead),
        FIELD(CanPlaceColor),
        FIELD(CanJoinColor),
        FIELD(CannotPlaceNorJoinColor),
        FIELD(NothingToDoColor),
    },
};
// clang-format on

namespace {

constexpr GmColor kEraseColor{ 0.17f, 0.17f, 0.17f }, kLookColor{ 0.17f, 0, 0.15f }, kCopyColor{ 0.17f, 0.17f, 0 };
constexpr GmColor kPickColor{ 0, 0.17f, 0.15f }, kBlockEditorColor{ 0.5f, 0.17f, 0.5f };
constexpr GmVec4 kGreen{ 0.05f, 0.17f, 0.05f, 1 };

// Makes a mobil that cannot be pointed at.
CMwNodRef<CSceneMobil> NewPreview()
{
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    mobil->SetTree(new CPlugTree);
    mobil->Item->SetSolidNotPickable();
    mobil->Item->SetShadowTexCast(0, true);
    mobil->Item->SetCastShadowGroups(1);
    return mobil;
}

// Additive blending adds the colour to what is behind it, so a dark colour gives a faint glow and
// black would be invisible.
CMwNodRef<CPlugShaderApply> NewGlow(const GmColor& color)
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColorMode(CPlugShaderGeneric::CopyGlobal, color);
    shader->SetBlend(kBlendAdditive);
    shader->Colors.EmissiveRGB = color;
    shader->Colors.Lighting.UseEmissive = true;
    return shader;
}

// Makes an arrow that points along z, from one edge of a cell to the other.
CMwNodRef<CPlugTree> NewArrow(float size)
{
    // `half` and `wide` are negative, so that the front of the arrow faces up.
    const float half = -0.1f * size, head = 0.8f * size, wide = -0.2f * size;
    // With a size of 32, the shaft is 6.4 wide and ends at z = 25.6, where a head 12.8 wide
    // begins. The tip is at z = 32.
    const CMwNodRef<CPlugVisualIndexedTriangles> visual = new CPlugVisualIndexedTriangles;
    visual->AddPolygon({ { -half, 0, 0 }, { half, 0, 0 }, { half, 0, head }, { -half, 0, head } }, kGreen);
    visual->AddPolygon({ { -wide, 0, head }, { wide, 0, head }, { 0, 0, size } }, kGreen);
    visual->ComputeBBox();
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetVisual(visual.Get(), NewGlow({ kGreen.x, kGreen.y, kGreen.z }).Get());
    return tree;
}

void ShowTree(CPlugTree* tree, bool isShown)
{
    if (!tree) return;
    tree->Flags.IsVisible = isShown;
    if (isShown) tree->PruneVisibilityFlags();
    tree->UpdateBBox();
}

} // namespace

// m_Lift has to be declared before m_ShadowExtraLift, which is computed from it. With cells 8 high
// and no offset, both are 0.25, so the shadow lies 0.5 above the ground.
CGameCtnCursor::CGameCtnCursor(float heightOffset)
    : CursorBox(new CGameOutlineBox), BlockMobil(NewPreview()), BlockHelperMobil(NewPreview()),
      m_Lift(g_CellGeometry.SquareHeight / 32), m_ShadowExtraLift(m_Lift + heightOffset)
{
    BlockMobil->Item->SetReflected(true);
    CursorBox->Create(0);
    CursorBox->Color = { kPickColor.r, kPickColor.g, kPickColor.b, 1 };

    const GmColor& refused = CannotPlaceNorJoinColor;
    // The shadow's lines are grey: with the default colour, the largest channel is 0.17, which
    // gives 0.85. The value is read once, so a later change of CannotPlaceNorJoinColor does not
    // reach them.
    const float light = 5 * std::max({ refused.r, refused.g, refused.b });
    const CMwNodRef<CPlugShaderApply> lines = NewGlow({ light, light, light });
    lines->SetSort({ .Position = CPlugShader::BeforeTrans, .Index = 0, .ZWrite = false });
    lines->SetShadowRecvGroups(0);
    lines->RenderFlags.ProjectorReceiver = false;
    CursorBoxShadow = new CPlugTree;
    CursorBoxShadow->AddVisualChild(new CPlugVisualLines)->Shader = lines.Get();
    CursorBoxShadow->Flags.IsVisible = false;
    DirectionalArrow = NewArrow(g_CellGeometry.SquareSize);
    for (const auto& tree : { CursorBoxShadow, DirectionalArrow }) GetBoxMobil().GetTree()->AddChild(tree.Get());
}

// In a destructor, this virtual call runs the function of this class, not an override of a derived
// class.
CGameCtnCursor::~CGameCtnCursor() { EnterScene(nullptr); }

void CGameCtnCursor::EnterScene(CGameScene* scene)
{
    CScene3d* const scene3d = scene ? scene->GetScene() : nullptr;
    for (CSceneMobil* mobil : { BlockMobil.Get(), BlockHelperMobil.Get(), &GetBoxMobil() }) {
        // A mobil that is already in a scene stays there. To change scenes, call this with null
        // first.
        if (mobil->Scene && !scene3d) mobil->RemoveFromScene();
        if (!mobil->Scene && scene3d) scene3d->AddObject(*mobil, { GetLocation() });
    }
    // Only leaving the scene releases the picker mobils and clears PickedName.
    if (scene3d) return;
    for (auto* mobil : { &PickerMobil, &PickerHelperMobil }) {
        if (*mobil && (*mobil)->Scene) (*mobil)->RemoveFromScene();
        *mobil = {};
    }
    PickedName = {};
}

// The place of the cursor.

void CGameCtnCursor::SetSubdivFactors(GmNat3 factors)
{
    constexpr u32 kMax = 64;
    // A factor has to be at least 1, because SetSubdiv subtracts 1 from it and 0 would wrap. { 0,
    // 4, 100 } becomes { 1, 4, 64 }.
    for (u32 GmNat3::*axis : kCellAxes) SubdivFactors.*axis = std::clamp(factors.*axis, 1u, kMax);
    // Smaller factors can leave the present part out of range: with a factor of 4, part 7 becomes
    // 3.
    SetSubdiv(Place.Subdiv);
}

void CGameCtnCursor::SetSubdiv(GmNat3 part)
{
    for (u32 GmNat3::*axis : kCellAxes) Place.Subdiv.*axis = std::min(part.*axis, SubdivFactors.*axis - 1);
}

GmIso4 CGameCtnCursor::GetLocation(const GmInt3& offset, u32 dir) const
{
    // A negative offset works through unsigned wrap-around: 5 + u32(-1) is 4. The result must not
    // be below 0, or it becomes a huge coordinate.
    const GmNat3 cell{ Place.Coord.x + u32(offset.x), Place.Coord.y + u32(offset.y), Place.Coord.z + u32(offset.z) };
    return g_CellGeometry.BlockLocation(cell, dir == kNoDir ? Place.Yaw.Dir : dir, m_BoxSize);
}

SGameCtnSubCell CGameCtnCursor::GetStepTarget(u32 dir, u32 cameraTurns) const
{
    SGameCtnSubCell target{ Place.Coord, Place.Subdiv };
    // Steps a copy, so the cursor itself stays. Direction 3 with a camera turned by 2 gives (3 +
    // 2) % 4 = 1.
    target.StepSubUnit((dir + cameraTurns) % 4, SubdivFactors);
    return target;
}

GmInt3 CGameCtnCursor::GetRotatedOffset(const GmInt3& offset, u32 dir)
{
    const auto [x, y, z] = offset;
    // The entries are 0 to 3 quarter turns about the vertical axis, so y stays. { 1, 0, 0 }
    // becomes { 0, 0, 1 } after one turn and { -1, 0, 0 } after two.
    const GmInt3 turned[] = { { x, y, z }, { -z, y, x }, { -x, y, -z }, { z, y, -x } };
    return turned[dir % 4];
}

// What the cursor shows.

bool CGameCtnCursor::SetTarget(STarget target)
{
    const SGameCtnSubCell at{ Place.Coord, Place.Subdiv };
    const bool isOther = target.Model != m_Target.Model || target.IsGround != m_Target.IsGround ||
                         target.VariantIndex != m_Target.VariantIndex;
    // The flags are only added to here, so work that is still due from an earlier call is not
    // lost. A step to the next cell or a turn marks the box and the shadow, while another model,
    // variant or ground state marks the block and the helper as well.
    m_IsBlockDirty |= isOther;
    const bool isChange = isOther || !(at == m_DrawnAt) || target.Dir != m_Target.Dir;
    m_IsBoxDirty |= isChange;
    m_IsHelperDirty |= m_IsBlockDirty;
    m_IsShadowDirty |= m_IsBoxDirty;
    // Has to come after the comparisons, which need the former target.
    m_Target = std::move(target);
    m_DrawnAt = at;
    return isChange;
}

void CGameCtnCursor::SetCheckColor(const SGameCtnCursorFeedback& feedback)
{
    // The order is the priority: while Multi is set, CanPlace and CanJoin have no effect. If Shown
    // is false, CanPlace is ignored, but CanJoin still counts.
    const GmColor color = feedback.Neutral                      ? kLookColor
                          : feedback.Pick                       ? kPickColor
                          : feedback.Erase                      ? kEraseColor
                          : feedback.Multi                      ? kBlockEditorColor
                          : feedback.CopyPaste                  ? kCopyColor
                          : feedback.Shown && feedback.CanPlace ? CanPlaceColor
                          : feedback.CanJoin                    ? CanJoinColor
                                                                : CannotPlaceNorJoinColor;
    const GmVec4 chosen{ color.r, color.g, color.b, 1 };
    m_IsBoxDirty |= !(chosen == CursorBox->Color);
    CursorBox->Color = chosen;
}

// The parts of the cursor.

CSceneMobil* CGameCtnCursor::GetMobil(u32 part) const
{
    switch (part) {
    case BlockPart:
        return BlockMobil.Get();
    case BlockHelperPart:
        return BlockHelperMobil.Get();
    case BoxPart:
        return &GetBoxMobil();
    case PickerPart:
        return PickerMobil.Get();
    case PickerHelperPart:
        return PickerHelperMobil.Get();
    // The shadow and the arrow end up here, because they have no mobil of their own.
    default:
        return nullptr;
    }
}

CGameCtnCursor::PartFlags CGameCtnCursor::GetVisibleParts() const
{
    PartFlags parts;
    for (u32 part = 0; part < parts.size(); ++part) {
        const CSceneMobil* const mobil = GetMobil(part);
        parts[part] = mobil && mobil->GetIsVisible();
    }
    // The loop has set these two to false for lack of a mobil. The flags tell nothing about
    // whether the box above them is visible.
    parts[ShadowPart] = CursorBoxShadow->Flags.IsVisible;
    parts[ArrowPart] = DirectionalArrow->Flags.IsVisible;
    return parts;
}

void CGameCtnCursor::SetPartsVisible(const PartFlags& parts)
{
    for (u32 part = 0; part < parts.size(); ++part)
        if (CSceneMobil* const mobil = GetMobil(part)) mobil->SetIsVisible(parts[part]);
    ShowTree(CursorBoxShadow.Get(), parts[ShadowPart]);
    ShowTree(DirectionalArrow.Get(), parts[ArrowPart]);
}

bool CGameCtnCursor::IsAnyPartShown() const
{
    const PartFlags parts = GetVisibleParts();
    // The helpers, the shadow and the arrow alone do not count as a shown cursor.
    return parts[BoxPart] || parts[BlockPart] || parts[PickerPart];
}

void CGameCtnCursor::ShowModel(bool isShown)
{
    // While the cursor is hidden, its model must not reappear. The request is not remembered: Show
    // restores what was visible before Hide.
    if (!m_IsShown) return;
    for (CSceneMobil* mobil : { BlockMobil.Get(), BlockHelperMobil.Get() })
        if (mobil->GetIsVisible() != isShown) mobil->SetIsVisible(isShown);
}

void CGameCtnCursor::Show()
{
    // Acts only after Hide. Otherwise it would overwrite the present visibility with an older
    // state.
    if (!std::exchange(m_IsShown, true)) SetPartsVisible(m_PartsBeforeHiding);
}

void CGameCtnCursor::Hide()
{
    // A second Hide has to stop here, or it would save all parts as invisible and Show would bring
    // nothing back.
    if (!std::exchange(m_IsShown, false)) return;
    m_DrawnAt = {}; // makes SetTarget report a change when the cursor comes back
    m_PartsBeforeHiding = GetVisibleParts();
    SetPartsVisible({});
}
