/*
 * Draws a ratio as a gauge. The ratio comes from a bound member or from SetRatio, and a change
 * leads to Draw, which has two ways to show it. With an icon and a set of icons, GetUnitSegments
 * or GetBlockSegments lists the segments, and DrawSegments turns them into sprites under
 * m_SegmentTree, which is built anew each time. Otherwise ApplyRatio walks the control's own model
 * and moves borders or applies functions. Nothing here writes to the bound member.
 */
#include "control/values/ui_range.h"

#include "control/style/style.h"
#include "core/chunk_rows.h"
#include "function/tree.h"
#include "plug/geometry/sprite_tree.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "plug/shading/shader.h"
#include "system/archive_nod.h"

#include <algorithm>
#include <cmath>
#include <map>

// clang-format off
MW_CLASS_TABLE(CControlUiRange) = {
    .ClassId = 0x07014000,
    .Factory = MwNew<CControlUiRange>,
    .Members = {
        FIELD(BlockOverlapRatio, .Min = 0, .Max = 1),
        FIELD(BackgroundMargin, .Min = 0, .Max = 1),
        FIELD_AS(DrawBackground, HasGradesBackground),
        FIELD(DrawBlockBackground),
        FIELD(IconId),
        FIELD(CenteredBar, SET(SetCenteredBar)),
        FIELD(Color),
        FIELD(ColorAlpha, .Min = 0, .Max = 1),
        FIELD(Color2),
        FIELD(Color2Alpha, .Min = 0, .Max = 1),
        FIELD(Ratio, .Min = 0, .Max = 1, SET(SetRatio)),
        FIELD(UnitMax, SET(SetUnitMax)),
        FIELD(Unit1, SET(SetUnit1)),
        FIELD(Unit2, SET(SetUnit2)),
        FIELD(GradingRatio, SET(SetGradingRatio)),
        FIELD(Scaling, .Min = 0.1, .Max = 10),
        FIELD(LastGradingIsGhostlike),
        METHOD(CreateTranslate, "Start", "End"),
        METHOD(CreateRotate, "Axis", "AngleMin", "AngleMax"),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.IconId)},
        {0x001, kSaved, STORES(it.CenteredBar)},
        {0x002, kReadOnly, STORES(CMwId(), CMwId())},
        {0x003, kSaved, [](Self& gauge, CClassicArchive& archive) {
            // Each version added one field at the end. A chunk of version 2 sets
            // HasGradesBackground and BlockOverlapRatio, and leaves the other two as they were. A
            // further field needs a higher number here and its own condition below.
            u32 version = 4;
            if (!CheckChunkVersion(archive, &version)) return;
            if (version >= 1) DoFields(archive, gauge.HasGradesBackground);
            if (version >= 2) DoFields(archive, gauge.BlockOverlapRatio);
            if (version >= 3) DoFields(archive, gauge.BackgroundMargin);
            if (version >= 4) DoFields(archive, gauge.DrawBlockBackground);
        }},
    },
};
// clang-format on

// The value that the control shows.

bool CControlUiRange::AcceptsMemberBinding() const
{
    float ratio;
    return GetMemberPath().GetTargetInfo().Type != EMwParam::Bool && GetBoundValueRatio(&ratio);
}

void CControlUiRange::UpdateFromBoundValue()
{
    float ratio;
    if (!GetBoundValueRatio(&ratio)) return;
    // NaN differs even from itself, so it would cause a redraw on every update.
    if (std::isnan(ratio)) ratio = 0;
    if (std::exchange(Ratio, ratio) != ratio) Draw();
}

void CControlUiRange::SetRatio(float ratio)
{
    Ratio = ClampReal(ratio, 0, 1);
    Draw();
}

void CControlUiRange::SetGradingRatio(float blockSize)
{
    // Values down to -0.8 count as 0 and lower ones become kSingleBlock: -0.5 gives 0, -0.9 gives
    // -1. GetBlockSegments draws a single block for both.
    GradingRatio = blockSize > -0.8f ? ClampReal(blockSize, 0, 1) : kSingleBlock;
    Draw();
}

// Replaces the function of the draw tree. It takes effect when ApplyRatio next reaches that tree,
// so it does nothing as long as icons draw the gauge.
void CControlUiRange::SetFunc(CFuncTree& func)
{
    if (CPlugTree* tree = GetDrawTree()) tree->FuncTree = &func;
}

void CControlUiRange::CreateTranslate(const GmVec3& start, const GmVec3& end)
{
    SetFunc(*NewManualTranslate(start, end));
}

void CControlUiRange::CreateRotate(const GmVec3& axis, float angleMin, float angleMax)
{
    SetFunc(*NewManualRotate(axis, angleMin, angleMax));
}

// Drawing.

static GmVec4 WithAlpha(const GmColor& color, float alpha) { return { color.r, color.g, color.b, alpha }; }

// Bars and marks all start at 0 and lie over each other, the shorter ones in front. With UnitMax
// 10, Unit1 4, Unit2 8 and Ratio 0.5, the second bar reaches 0.6 on layer 2, the first covers it
// up to 0.4 on layer 3, and marks for 4, 3, 2 and 1 units follow on layers 4 to 7. UnitMax must
// not be 0.
std::vector<CControlUiRange::SSegment> CControlUiRange::GetUnitSegments() const
{
    constexpr u32 kMaxMarks = 1000;
    const GmVec4 color = WithAlpha(Color, ColorAlpha);
    const float first = float(Unit1) / float(UnitMax), second = float(Unit2) / float(UnitMax);
    std::vector<SSegment> segments;
    if (Unit2 > Unit1)
        segments.push_back({ 0, first + (second - first) * Ratio, kPlain, 2, WithAlpha(Color2, Color2Alpha) });
    if (Unit1 == 0) return segments;
    segments.push_back({ 0, first, kPlain, float(segments.size() + 2), color });
    // Above kMaxMarks no marks are drawn at all, rather than the first thousand.
    for (u32 unit = Unit1 <= kMaxMarks ? Unit1 : 0; unit > 0; --unit)
        segments.push_back({ 0, float(unit) / float(UnitMax), kEmpty, float(segments.size() + 2), color });
    return segments;
}

std::vector<CControlUiRange::SSegment> CControlUiRange::GetBlockSegments() const
{
    constexpr u32 kMaxBlocks = 10;
    const bool hasBlocks = GradingRatio > 0 && 1 / GradingRatio < kMaxBlocks + 1;
    // Rounding keeps a block from getting lost when the division comes out just below a whole
    // number. A size of 0.25 gives 4 blocks; 0.05 would give 20, so `hasBlocks` is false and one
    // block fills the gauge.
    const u32 count = hasBlocks ? u32(std::nearbyint(1 / GradingRatio)) : 1;
    const float size = hasBlocks ? GradingRatio : 1;
    const GmVec4 color = WithAlpha(Color, ColorAlpha);
    std::vector<SSegment> segments;
    if (HasGradesBackground) segments.push_back({ 0, 1, kPlain, -1, { 0.75f, 0.75f, 0.75f, 1 } });
    for (u32 i = 0; i < count; ++i) {
        const float low = size * float(i), high = size * float(i + 1);
        const float from = low - BlockOverlapRatio, to = high + BlockOverlapRatio;
        // The tolerance lets a block count as full slightly early: one that ends at 0.75 is full
        // from 0.7425. Layers fall with `i`, so where blocks overlap, the earlier one lies in
        // front.
        if (Ratio >= 0.99f * high) {
            segments.push_back({ from, to, kFull, float(2 * count - i + 1), color, true });
            continue;
        }
        if (DrawBlockBackground) segments.push_back({ from, to, kEmpty, float(count + 1 - i), color, true });
        // The filled share is taken of the widened block. With blocks of 0.25, an overlap of 0.02
        // and Ratio 0.6, the third block runs from 0.48 to 0.77 and is filled by 0.4 of that, up
        // to 0.596.
        if (low <= Ratio)
            segments.push_back({ from, from + (Ratio - low) / (high - low) * (to - from),
                                 LastGradingIsGhostlike ? kGhost : kPartial, float(2 * count - i), color, true });
    }
    return segments;
}

void CControlUiRange::DrawSegments(CPlugTree& drawTree, const CFuncEnum& icons, CMwId icon)
{
    struct SPicture {
        CMwNodRef<CPlugTree> Tree;
        u32 Count = 0;
    };
    std::map<u32, SPicture> pictures; // by the icon's state; one tree draws all segments in this state
    const GmVec2 size = GetSize();
    const auto add = [&](const SSegment& segment, float width, float x) {
        const u32 state = PickIconState(icons, segment.Block);
        SPicture& picture = pictures[state];
        // A higher layer gives a smaller depth, which is nearer. Count gives each segment its own
        // slot in the visual that its state shares.
        const SPlugSprite sprite = { .Size = { width, size.y },
                                     .Position = { x, 0, 0.001f - segment.Layer * 1e-5f },
                                     .Color = segment.Color,
                                     .SlotInVisual = picture.Count++ };
        icons.CreateValueQuad(&picture.Tree, state, sprite, icon);
    };
    for (const SSegment& segment : UnitMax > 0 ? GetUnitSegments() : GetBlockSegments()) {
        // Shrinks widened blocks back into the gauge: with an overlap of 0.1 and no other margin,
        // -0.1 becomes 0.02 and 1.1 becomes 0.98.
        const auto place = [&](float ratio) {
            if (segment.IsInsideMargins)
                for (float margin : { BlockOverlapRatio, BackgroundMargin }) ratio = margin + (1 - 2 * margin) * ratio;
            return ratio * size.x * Scaling;
        };
        const float start = place(segment.From), length = place(segment.To) - start, middle = start + length / 2;
        if (CenteredBar && std::fabs(segment.From) < 1e-5f)
            add(segment, length, size.x / -2);
        else if (CenteredBar) {
            // Two mirrored halves, at equal distances from the centre. At a width of 1, a segment
            // from 0.5 to 0.75 becomes two pieces of 0.125 at -0.8125 and -0.1875, which adjoin a
            // centred bar of 0.5.
            add(segment, length / 2, (size.x + middle) / -2);
            add(segment, length / 2, (size.x - middle) / -2);
        } else if (AlignHorizontal == EAlignHorizontal::Right)
            add(segment, length, middle - size.x);
        else if (AlignHorizontal != EAlignHorizontal::None)
            add(segment, length, -middle);
    }
    m_SegmentTree = new CPlugTree;
    for (auto& [state, picture] : pictures) m_SegmentTree->AddChild(picture.Tree.Get());
    const GmVec2 offset = GetAlignmentOffset(size, AlignHorizontal, AlignVertical);
    m_SegmentTree->SetLocation({ {}, { offset.x, offset.y - size.y / 2, 0 } });
    drawTree.AddChild(m_SegmentTree.Get());
}

// Moves the border between the two parts of a line or an area to `ratio`. Returns false for any other visual.
static bool MoveBorder(CPlugVisual2D& visual, float ratio)
{
    const std::span<SPlugVertex2D> vertices = visual.GetVertexArray();
    const auto between = [&](u32 from, u32 to) {
        return vertices[from].Pos + (vertices[to].Pos - vertices[from].Pos) * ratio;
    };
    // Two lines share the border at vertices 1 and 2, two quads at 2 to 5. The outer vertices
    // never move, so the result depends on `ratio` alone and repeated calls don't add up.
    if (visual.IsKindOf(ClassIdOf<CPlugVisualLines2D>) && vertices.size() == 4)
        vertices[1].Pos = vertices[2].Pos = between(0, 3);
    else if (visual.IsKindOf(ClassIdOf<CPlugVisualQuads2D>) && vertices.size() == 8) {
        vertices[2].Pos = vertices[4].Pos = between(0, 6);
        vertices[3].Pos = vertices[5].Pos = between(1, 7);
    } else
        return false;
    visual.SetIsGeometryStatic(false);
    visual.MarkChanged();
    return true;
}

void CControlUiRange::ApplyRatio(CPlugTree& tree)
{
    CPlugVisual* const visual = tree.Visual.Get();
    // A moved border already shows the ratio, so the tree's functions and children are then
    // skipped.
    if (auto* const border = NodAs<CPlugVisual2D>(visual); border && MoveBorder(*border, Ratio)) return;
    CFuncStateRef none;
    if (tree.FuncTree) tree.FuncTree->Apply(Ratio, tree, none);
    if (visual && visual->FuncVisual) visual->FuncVisual->Apply(Ratio, *visual, none);
    if (CPlugShader* shader = tree.GetShader(); shader && shader->FuncShader) {
        // other controls may use the file's shader, too, so this control gets a copy
        if (shader->Fid) shader = (tree.Shader = CloneNodViaArchive(*shader)).Get();
        // Looked up after the copy is made, so that the state belongs to the shader in use. The
        // entry lasts until Clean, which lets the state carry over from one Draw to the next.
        auto state = std::ranges::find(m_ShaderStates, shader, [](const auto& each) { return each.first.Get(); });
        if (state == m_ShaderStates.end()) state = m_ShaderStates.emplace(state, shader, nullptr);
        shader->IsFuncAppliedByValue = true;
        shader->FuncShader->ApplyAt(Ratio, *shader, state->second);
    }
    for (const CMwNodRef<CPlugTree>& child : tree.GetChilds()) ApplyRatio(*child);
}

void CControlUiRange::Draw()
{
    const CMwNodRef<CPlugTree> drawTree = GetDrawTree();
    const CControlStyle& style = GetStyleOrDefault();
    const CMwId icon = IconId.IsAssigned() ? IconId : style.ButtonDefaultIconId;
    const CFuncEnum* const icons = style.EnumForceIcons ? style.EnumForceIcons.Get() : style.ButtonDefaultIcons.Get();
    // Released before the choice below, so that no old segments remain when the gauge changes from
    // icons to its model.
    ReleaseTree(m_SegmentTree);
    if (drawTree && icon.IsAssigned() && icons)
        DrawSegments(*drawTree, *icons, icon);
    else if (drawTree)
        ApplyRatio(*drawTree);
    CControlBase::Draw();
}

void CControlUiRange::Clean()
{
    ReleaseTree(m_SegmentTree);
    m_ShaderStates.clear();
    CControlBase::Clean();
}
