/*
 * Draws a field of vectors as a grid of arrows made of lines or triangles, with a brush circle and
 * two optional outlines. Setters that change the look of the arrows store the value, then mark the
 * arrows dirty or release their tree; a command that runs in each frame while the control is in a
 * scene builds and fills what is needed. The field has to be set before the visible rectangle,
 * since the window of cell corners is worked out from the field's cells and kept for the drawing.
 */
#include "control/panels/field2.h"

#include "control/container.h"
#include "core/commands/cmd.h"
#include "core/commands/frame_moments.h"
#include "core/gm/gm_field.h"
#include "core/gm/gm_real.h"
#include "hms/item.h"
#include "input/clicks.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_lines.h"
#include "plug/geometry/visuals/visual_triangles.h"
#include "plug/shading/shader_apply.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CControlField2) = {
    .ClassId = 0x07018000,
    .Factory = MwNew<CControlField2>,
    .Members = {
        FIELD(ControlMode, SET(SetControlMode)),
        FIELD(DisplayMode, SET(SetAndRedraw<&Self::DisplayMode>)),
        FIELD(RenderMode, SET(SetAndRedraw<&Self::RenderMode>)),
        FIELD(ArrowRatio, .Min = 0, .Max = 1),
        FIELD(DisplaySize),
        FIELD(IntensityPaintMode),
        FIELD(DirectionPaintMode),
        FIELD(BrushSize, .Min = 0, .Max = 1),
        FIELD(BrushIntensity, .Min = 0, .Max = 1),
        FIELD(BrushDirection, .Min = -kPi, .Max = kPi),
        FIELD(DeltaDebug),
        FIELD(RotationModifSpeed),
        FIELD(ScaleModifSpeed),
        FIELD(IsInterpolate),
        FIELD(IsIntensityInArrowSize, SET(SetAndRedraw<&Self::IsIntensityInArrowSize>)),
        FIELD(ArrowColor, SET(SetAndRedraw<&Self::ArrowColor>)),
        FIELD(ArrowColorMin, SET(SetAndRedraw<&Self::ArrowColorMin>)),
        FIELD(ArrowColorMax, SET(SetAndRedraw<&Self::ArrowColorMax>)),
        FIELD(IsDisplayFieldRect),
        FIELD(IsDisplayDrawRect),
        FIELD(DisplaySkipLevel, SET(SetAndRedraw<&Self::DisplaySkipLevel>)),
        FIELD(IsAutoDisplaySkipLevel),
    },
};
// clang-format on

CControlField2::CControlField2() : m_UpdateCommand(new CMwCmdFastCall(MwBind<&CControlField2::Update>(*this)))
{
    m_UpdateCommand->SelectBuffer(kMomentObjects);
}

// The command is bound to this object, so it must not run after the object is gone.
CControlField2::~CControlField2() { m_UpdateCommand->Stop(); }

void CControlField2::OnAddedToScene()
{
    CControlBase::OnAddedToScene();
    m_UpdateCommand->Start();
}

void CControlField2::OnRemovedFromScene()
{
    m_UpdateCommand->Stop();
    CControlBase::OnRemovedFromScene();
}

void CControlField2::SetField(std::shared_ptr<const GmField2Base> field)
{
    // Releasing the trees removes the old arrows even if the new field is null or empty, when
    // Update returns early. The window is kept, so a field of another size needs a new
    // SetVisibleRect.
    Clean();
    m_Field = std::move(field);
}

void CControlField2::SetDisplaySize(float arrowSize)
{
    DisplaySize = arrowSize;
    MarkDisplayDirty();
}

void CControlField2::SetControlMode(EControlMode mode)
{
    // Setting the same mode again must not move the focus. Without a parent the mode changes, but
    // no focus is asked for.
    if (std::exchange(ControlMode, mode) == mode) return;
    MarkDisplayDirty();
    if (CControlContainer* const parent = GetParent()) {
        if (mode == EControlMode::Edit)
            parent->FocusChild(this);
        else
            parent->UnfocusChild(*this);
    }
}

bool CControlField2::OnInputEvent(const SInputValue& event)
{
    return AsSingleClick(event).Input == Input("_MouseButLeft") || CControlBase::OnInputEvent(event);
}

static u32 ToCount(float cells, u32 most = 0x7FFFFFFF)
{
    // Compares as doubles because a float cannot hold 0x7FFFFFFF exactly: it would round up to
    // 2^31. Values below 1, and NaN, give 0.
    return cells >= 1 ? u32(std::min(double(cells), double(most))) : 0;
}

// Sets the cells in view: the cells of `rect`, with a margin on each side.
void CControlField2::SetVisibleRect(const GmRect& rect)
{
    if (!m_Field) return;
    const GmVec2 cell = m_Field->GetCellSize();
    const GmRect& all = m_Field->Rect;
    const u32 countX = m_Field->GetCountX(), countY = m_Field->GetCountY();
    // The margin is one cell at the start and up to two at the end, kept inside the field. In a
    // field of 400 cells of size 1 from 0, the range 100 to 179 gives corners 99 to 181.
    const auto first = [](float cells, u32 count) { return std::max(ToCount(cells, count), 1u) - 1; };
    const auto last = [](float cells, u32 count) { return ToCount(cells + 2, count); };
    const SWindow window = { first((rect.XMin - all.XMin) / cell.x, countX),
                             first((rect.YMin - all.YMin) / cell.y, countY),
                             last((rect.XMax - all.XMin) / cell.x, countX),
                             last((rect.YMax - all.YMin) / cell.y, countY) };
    // The skip level is worked out only for a new window, so a level set by hand stays until the
    // window changes.
    if (window == m_Window) return;
    m_Window = window;
    if (IsAutoDisplaySkipLevel) {
        constexpr u32 kMaxArrows = 80; // the most arrows along each axis
        const GmVec2 size = rect.GetSize();
        // A view 400 cells wide gives 400 / 80 + 1 = 6, one of 79 cells gives 1.
        DisplaySkipLevel = std::max(ToCount(size.x / cell.x), ToCount(size.y / cell.y)) / kMaxArrows + 1;
    }
    MarkDisplayDirty();
}

// Runs in each frame while the control is in a scene.
void CControlField2::Update()
{
    if (IsActuallyHidden() || !m_Field || m_Field->GetCountX() == 0 || m_Field->GetCountY() == 0) return;
    const CMwNodRef<CPlugTree> drawTree = GetDrawTree();
    if (!drawTree) return;
    // SetAndRedraw and SetField leave `m_Arrows` null, and the draw tree can be another one than
    // before. Clean then drops the brush and the outlines too, so that they are built again under
    // the same tree.
    if (!m_Arrows || m_Arrows->GetParent() != drawTree) {
        Clean();
        BuildArrows(*drawTree);
    }
    if (std::exchange(m_IsDirty, false)) {
        DrawArrows();
        Item->SetShadowTexCast(0, false);
        Draw();
    }
    UpdateBrush(*drawTree);
    UpdateOutline(m_FieldOutline, *drawTree, IsDisplayFieldRect, m_Field->Rect, { 0, 1, 0, 1 });
    const GmVec2 min = m_Field->GetCellCorner(m_Window.MinX, m_Window.MinY);
    const GmVec2 max = m_Field->GetCellCorner(m_Window.MaxX, m_Window.MaxY);
    UpdateOutline(m_WindowOutline, *drawTree, IsDisplayDrawRect, { min.x, min.y, max.x, max.y }, { 1, 0, 0, 1 });
}

void CControlField2::Clean()
{
    for (CMwNodRef<CPlugTree>* tree : { &m_Arrows, &m_Brush, &m_FieldOutline.Tree, &m_WindowOutline.Tree })
        ReleaseTree(*tree);
    CControlBase::Clean();
}

// The arrows.

static CMwNodRef<CPlugTree> ShowVisual(CPlugTree& drawTree, CPlugVisual& visual)
{
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->Flags.TestBBoxVisibility = false;
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColorMode(CPlugShaderGeneric::CopyVertex, {});
    shader->RenderFlags.ProjectorReceiver = false;
    shader->SetShadowRecvGroups(0);
    visual.SetIsGeometryStatic(false);
    visual.SetUseVertexColor(true);
    tree->SetVisual(&visual, shader.Get());
    drawTree.AddChild(tree.Get());
    return tree;
}

void CControlField2::BuildArrows(CPlugTree& drawTree)
{
    drawTree.Flags.TestBBoxVisibility = false;
    MarkDisplayDirty();
    // The kind of visual is fixed by RenderMode here, so a change of mode needs a new tree, which
    // SetAndRedraw brings about.
    if (RenderMode == ERenderMode::Lines) {
        m_Arrows = ShowVisual(drawTree, *new CPlugVisualLines);
        return;
    }
    m_Arrows = ShowVisual(drawTree, *new CPlugVisualTriangles);
    m_Arrows->Shader->RenderFlags.IsDoubleSided = true;
}

const CPlugVisual3D* CControlField2::GetArrows() const
{
    return m_Arrows ? static_cast<const CPlugVisual3D*>(m_Arrows->Visual.Get()) : nullptr;
}

// Returns the shape of an arrow around the origin: the ends of its lines, or the corners of a triangle. In the display
// mode Scale, which shows no direction, the lines form a square.
std::vector<GmVec2> CControlField2::GetShape() const
{
    const float head = ArrowRatio;
    // With ArrowRatio 0.2 the triangle has its tip at (0.5, 0) and its base from (-0.1, -0.2) to
    // (-0.1, 0.2). The display mode has no effect on this shape.
    if (RenderMode == ERenderMode::Triangles) return { { 0.5f, 0 }, { -0.5f * head, -head }, { -0.5f * head, head } };
    if (DisplayMode == EDisplayMode::Scale) {
        const GmVec2 corners[] = { { -0.5f, -0.5f }, { 0.5f, -0.5f }, { 0.5f, 0.5f }, { -0.5f, 0.5f } };
        return { corners[0], corners[1], corners[1], corners[2], corners[2], corners[3], corners[3], corners[0] };
    }
    const GmVec2 tip{ 0.5f, 0 };
    return { { -0.5f, 0 }, tip, { 0.5f - head, -head }, tip, { 0.5f - head, head }, tip };
}

void CControlField2::DrawArrows()
{
    const bool isTriangles = RenderMode == ERenderMode::Triangles;
    const bool isTurned = isTriangles || DisplayMode == EDisplayMode::RotationAndScale;
    const std::vector<GmVec2> shape = GetShape();
    const u32 skip = std::max(DisplaySkipLevel, 1u);
    // Counting in whole steps from corner 0 keeps the arrows on the same corners when the window
    // moves. With MinX 0, MaxX 400 and a skip of 6, the columns are 0 to 66, so 67.
    const u32 firstX = m_Window.MinX / skip, columns = m_Window.MaxX / skip - firstX + 1;
    const u32 firstY = m_Window.MinY / skip, rows = m_Window.MaxY / skip - firstY + 1;
    // The arrows are stored row by row, so the limit cuts off the rows with the highest Y. The
    // product is taken in 64 bits so that it cannot overflow.
    const u32 count = u32(std::min<u64>(u64(columns) * rows, isTriangles ? 21000 : 8000));
    auto& visual = static_cast<CPlugVisual3D&>(*m_Arrows->Visual);
    visual.SetVertexCount(count * u32(shape.size()));

    const GmVec2 cell = m_Field->GetCellSize(), unit = cell * (float(skip) * DisplaySize);
    const GmVec3 minHsv = GmVec3().SetHsvFromRgb(ArrowColorMin), maxHsv = GmVec3().SetHsvFromRgb(ArrowColorMax);
    auto vertex = visual.GetVertexArray().begin();
    for (u32 i = 0; i < count; ++i) {
        const GmVec2 place{ m_Field->Rect.XMin + float(firstX + i % columns) * float(skip) * cell.x,
                            m_Field->Rect.YMin + float(firstY + i / columns) * float(skip) * cell.y };
        const auto [length, angle] = IsInterpolate ? m_Field->GetVector(place) : m_Field->GetNearestValue(place);
        GmColor color = ArrowColor;
        if (!IsIntensityInArrowSize) color.SetRgbFromHsv(minHsv + (maxHsv - minHsv) * ClampReal(length, 0, 1));
        // Angle 0 points along -Y and angles grow towards -X: the tip (0.5, 0) goes to (0, -0.5)
        // at angle 0, and to (-0.5, 0) at pi / 2.
        const float scale = IsIntensityInArrowSize ? length : 1, turn = isTurned ? angle + kPi / 2 : 0;
        const float cosine = std::cos(turn) * scale, sine = std::sin(turn) * scale;
        for (const GmVec2 point : shape) {
            const float x = point.x * cosine + point.y * sine, y = point.y * cosine - point.x * sine;
            *vertex++ = { { place.x + x * unit.x, place.y + y * unit.y, 0 }, {}, { color.r, color.g, color.b, 1 } };
        }
    }
    visual.ComputeBBox();
    visual.MarkChanged();
}

// The brush and the outlines.

void CControlField2::UpdateBrush(CPlugTree& drawTree)
{
    if (!m_Brush) {
        m_Brush = ShowVisual(drawTree, *new CPlugVisualIndexedLines);
        m_DrawnBrushSize = -1;
    }
    m_Brush->Flags.IsVisible = ControlMode == EControlMode::Edit;
    // The pointer is brought into the control's own coordinates, and its depth is dropped to keep
    // the circle in the plane of the arrows.
    GmVec3 pointer = GetPointerPosition().InverseTransform(GetLocation());
    m_Brush->SetLocation({ {}, { pointer.x, pointer.y, 0 } });
    // Moving the brush needs only the new location above; the circle itself is made again when its
    // size changes, or when -1 marks a new visual.
    if (std::exchange(m_DrawnBrushSize, BrushSize) == BrushSize) return;
    auto& circle = static_cast<CPlugVisualIndexedLines&>(*m_Brush->Visual);
    circle.SetVertexCount(0);
    circle.GetIndices().clear();
    circle.AddCircle({ 1, 1, 1, 1 }, {}, { 0, 0, -1 }, BrushSize, 30);
    circle.ComputeBBox();
    circle.MarkIndexationChanged();
}

void CControlField2::UpdateOutline(SOutline& outline, CPlugTree& drawTree, bool isShown, const GmRect& rect,
                                   const GmVec4& color)
{
    // Lines are not edited in place: another rectangle gives a new tree. The colour is not
    // compared, so it has to stay the same for each outline.
    if (!isShown || outline.Rect != rect) ReleaseTree(outline.Tree);
    if (!isShown || outline.Tree) return;
    const CMwNodRef<CPlugVisualLines> lines = new CPlugVisualLines;
    outline = { ShowVisual(drawTree, *lines), rect };
    const GmVec3 corners[] = { { rect.XMin, rect.YMin, 0 },
                               { rect.XMax, rect.YMin, 0 },
                               { rect.XMax, rect.YMax, 0 },
                               { rect.XMin, rect.YMax, 0 } };
    for (u32 i = 0; i < 4; ++i) lines->AddLine(corners[i], corners[(i + 1) % 4], color);
    lines->ComputeBBox();
    lines->MarkChanged();
}
