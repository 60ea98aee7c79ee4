/*
 * Lets the user shape a triangle block with the pointer and with controls bound to its members.
 * While triangles are being made, OnInputEvent turns events into corners and vertices through
 * Create. In the other modes events go to the gizmos, whose callbacks OnSelectionChanged and
 * OnMove then change the block. A change works directly on the block: RecordUndo copies the whole
 * shape first, and OnShapeChanged afterwards marks the map as modified and rebuilds the selectable
 * points. Init must come before SetBlock, which makes the gizmos, and input is ignored until
 * SetCurrentKey has given an existing key.
 */
#include "game/media_tracker/triangles_editor.h"

#include "control/editors/color_chooser2.h"
#include "control/lookup.h"
#include "core/gm/gm_real.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/cameras/game_camera.h"
#include "game/cameras/user_input.h"
#include "game/editors/gizmos/drawing.h"
#include "game/media_tracker/editor.h"
#include "hms/view/viewport.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "scene/helpers/helper_drawer.h"
#include "scene/pocs/camera.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockEditorTriangles) = {
    .ClassId = 0x0304A000,
    .Factory = MwNew<CGameCtnMediaBlockEditorTriangles>,
    .Members = {
        ACTION(ModeMoveVertexs),
        ACTION(ModeCreateTriangles),
        ACTION(ModeDeleteVertexs),
        VALUE(GmVec3, VertPos, GET(GetVertPos), SET(SetVertPos)),
        VALUE(GmColor, VertRGB, GET(GetVertRGB), SET(SetVertRGB)),
        VALUE(float, VertAlpha, .Min = 0, .Max = 1, GET(GetVertAlpha), SET(SetVertAlpha)),
        FIELD(Frame, .Access = kRead),
    },
};

static constexpr struct { const char *Control, *Member; } kTriangleControls[] = {
    { "EntryPosX", "VertPos.x" }, { "EntryPosY", "VertPos.y" }, { "EntryPosZ", "VertPos.z" }, { "SliderOpacity", "VertAlpha" },
    { "ButtonMoveVertexs", "ModeMoveVertexs" }, { "ButtonCreateTriangles", "ModeCreateTriangles" },
    { "ButtonDeleteVertexs", "ModeDeleteVertexs" },
};
// clang-format on

// how far a vertex may be from the pointer to be hit, in the view, whose edges are at -1 and 1
constexpr float kPickRadius = 0.01f;

// The controls and the listener of the colour chooser refer to this object, so they are released
// before it goes.
CGameCtnMediaBlockEditorTriangles::~CGameCtnMediaBlockEditorTriangles() { BindUi(nullptr); }

void CGameCtnMediaBlockEditorTriangles::Init(CGameCtnZizuzUzeveda& editor) { m_Editor = &editor; }

// Moves the bindings from the present frame to `frame`, or only removes them if it is null. If the
// frame is the same as before, it is just bound again.
void CGameCtnMediaBlockEditorTriangles::BindUi(CControlContainer* frame)
{
    // Looks for the chooser in `Frame`, so the call that removes the listener must come before
    // `Frame` is assigned below, and the call that sets the new one after it.
    const auto setListener = [this](CControlColorChooser::CListener listener) {
        auto* const chooser = FindNamed<CControlColorChooser2>(Frame.Get(), "ColorChooser");
        if (!chooser) return;
        chooser->SetHueSliderColor({ 0.17f, 0.898f, 0.898f });
        chooser->Listener = listener;
    };
    if (Frame && Frame.Get() != frame) {
        for (const auto& [control, member] : kTriangleControls)
            BindControlMember(FindControlByName(Frame.Get(), control), nullptr, {});
        setListener({});
    }
    Frame = frame;
    for (const auto& [control, member] : kTriangleControls)
        BindControlMember(FindControlByName(frame, control), this, member);
    if (frame) setListener(MwBind<&CGameCtnMediaBlockEditorTriangles::OnColorChosen, GmColor, bool>(*this));
}

// Undo steps are copies of one block's shape, so they are dropped when another block comes, and no
// key is selected until SetCurrentKey is called. The same block again keeps its steps, gizmos and
// key.
void CGameCtnMediaBlockEditorTriangles::SetBlock(CGameCtnMediaBlock* block)
{
    if (block == m_Block.Nod()) return;
    m_Undo.clear(), m_Redo.clear();
    m_Gizmos = nullptr;
    m_Key = -1;
    // The cast is not checked: the caller must pass a triangle block or null. Is2D reads m_Block,
    // so this must precede the making of the gizmos.
    m_Block = static_cast<CGameCtnMediaBlockTriangles*>(block);
    if (!block || !m_Editor || !m_Editor->App) return;
    const CGameCamera* const camera = m_Editor->GameCamera.Get();
    m_Gizmos = new CGameControlEdit({ .Viewport = m_Editor->App->Viewport,
                                      .InputPort = m_Editor->App->InputPort,
                                      .Is2D = Is2D(),
                                      .Camera = camera ? camera->SceneCamera.Get() : nullptr });
    m_Gizmos->SelectFirst = true;
    m_Gizmos->Selection.OnSelectionChanged = { *this, &CGameCtnMediaBlockEditorTriangles::OnSelectionChanged };
    m_Gizmos->Move.OnDrag = { *this, &CGameCtnMediaBlockEditorTriangles::OnMove };
    for (const char* const name : { "LabelOpacity", "SliderOpacity" })
        SetControlVisible(FindControlByName(Frame.Get(), name), Is2D());
    // m_Key is still -1 here, so this makes the mode buttons read-only and disables the gizmos.
    // SetCurrentKey calls SetMode again once there is a key.
    SetMode(EMode::CreateTriangles);
}

void CGameCtnMediaBlockEditorTriangles::SetCurrentKey(s32 key)
{
    // SetMode would drop the selection and the unfinished triangle, so for the same key only the
    // selectable points are rebuilt.
    if (key == m_Key) return UpdateSelectables();
    m_Key = key;
    SetMode(m_Mode);
}

// Also called with the present mode, by SetCurrentKey and RestoreShape, to drop what may not fit
// another key or shape: the selection, the corners and the line. Vertices already added for an
// unfinished triangle stay in the block, and m_LineAxis keeps its value.
void CGameCtnMediaBlockEditorTriangles::SetMode(EMode mode)
{
    m_Mode = mode;
    m_LastSlider = ESlider::None;
    m_Corners.clear();
    m_LineOrigin.reset();
    for (const auto& [name, ofMode] : { std::pair("ButtonMoveVertexs", EMode::MoveVertices),
                                        { "ButtonCreateTriangles", EMode::CreateTriangles },
                                        { "ButtonDeleteVertexs", EMode::DeleteVertices } })
        SetControlReadOnly(FindControlByName(Frame.Get(), name), !HasKey() || ofMode == mode);
    if (!m_Gizmos) return;
    m_Gizmos->SetEnabled(HasKey() && mode != EMode::CreateTriangles);
    m_Gizmos->Selection.Selected.clear();
    UpdateSelectables();
}

// Changing vertices and triangles, and undoing the changes.

void CGameCtnMediaBlockEditorTriangles::OnShapeChanged()
{
    m_Block->OnKeysChanged();
    if (m_Editor) m_Editor->MarkMapAsModified();
    UpdateSelectables();
}

// A new change makes the undone ones unreachable, so they are dropped. The reset of m_LastSlider
// makes the next change by a slider a step of its own.
void CGameCtnMediaBlockEditorTriangles::RecordUndo()
{
    m_Undo.push_back(CopyShape());
    m_Redo.clear();
    m_LastSlider = ESlider::None;
}

u32 CGameCtnMediaBlockEditorTriangles::AddVertex(const GmVec3& position)
{
    RecordUndo();
    // Every key gets the vertex at the same position, even if only one key is selected. Each key
    // must have as many positions as the block has colours, because one index is used for both.
    for (SMediaShapeKey& key : m_Block->Keys.Keys) key.Positions.push_back(position);
    m_Block->VertexColors.push_back({ 0.5f, 0.5f, 0.5f, 1 });
    OnShapeChanged();
    return u32(m_Block->VertexColors.size()) - 1;
}

void CGameCtnMediaBlockEditorTriangles::AddCorner(u32 vertex, bool isNew)
{
    // A vertex counts once, so that a triangle has three different corners. Corners 0, 0 and 2 are
    // still only two, and 3 then completes { 0, 2, 3 }.
    if (std::ranges::find(m_Corners, vertex, &SCorner::Vertex) != m_Corners.end()) return;
    m_Corners.push_back({ vertex, isNew });
    if (m_Corners.size() < 3) return;
    // For a new vertex, AddVertex has already called RecordUndo, so that undo removes the vertex and the triangle
    // together.
    if (!isNew) RecordUndo();
    m_Block->Triangles.push_back({ m_Corners[0].Vertex, m_Corners[1].Vertex, m_Corners[2].Vertex });
    m_Corners.clear();
    OnShapeChanged();
}

void CGameCtnMediaBlockEditorTriangles::DeleteVertices(std::vector<u32> vertices)
{
    // The highest index goes first, so that the remaining ones still mean the same vertices. For {
    // 1, 3 }, deleting 1 first would turn vertex 3 into 2. The list must not name a vertex twice,
    // because the second time its index would mean the next vertex.
    std::ranges::sort(vertices, std::greater());
    RecordUndo();
    for (const u32 vertex : vertices) {
        if (vertex >= m_Block->VertexColors.size()) continue;
        std::erase_if(m_Block->Triangles, [vertex](const GmNat3& triangle) {
            return triangle.x == vertex || triangle.y == vertex || triangle.z == vertex;
        });
        // Corners above the deleted vertex move down by one, as the comparison counts as 1 if
        // true. Without vertex 1, { 0, 2, 3 } becomes { 0, 1, 2 }. No corner can equal `vertex`
        // here, since those triangles are already erased.
        for (GmNat3& triangle : m_Block->Triangles)
            for (u32* const corner : { &triangle.x, &triangle.y, &triangle.z }) *corner -= *corner > vertex;
        for (SMediaShapeKey& key : m_Block->Keys.Keys) key.Positions.erase(key.Positions.begin() + vertex);
        m_Block->VertexColors.erase(m_Block->VertexColors.begin() + vertex);
    }
    m_Corners.clear();
    m_Gizmos->Selection.Selected.clear();
    OnShapeChanged();
}

// Takes the last shape of `from` and puts the present one on `to`, so that undo and redo reverse
// each other. Nothing happens while the gizmos are busy.
void CGameCtnMediaBlockEditorTriangles::RestoreShape(std::vector<SShape>& from, std::vector<SShape>& to)
{
    if (from.empty() || IsBusy()) return;
    to.push_back(CopyShape());
    SShape shape = std::move(from.back());
    from.pop_back();
    // If the block still has as many keys as `shape`, these keys keep their present times, because the time line may
    // have moved them since `shape` was stored.
    const auto& keys = m_Block->Keys.Keys;
    // If the number of keys differs, the loop does not run and the stored times come back with the
    // keys.
    for (u32 i = 0; keys.size() == shape.Keys.size() && i < keys.size(); ++i) shape.Keys[i].Time = keys[i].Time;
    m_Block->Keys.Keys = std::move(shape.Keys);
    m_Block->VertexColors = std::move(shape.Colors);
    m_Block->Triangles = std::move(shape.Triangles);
    // The selection and the corners are indices into the old shape. They are cleared before
    // anything uses them with the restored vertices, of which there may be fewer.
    SetMode(m_Mode);
    OnShapeChanged();
    if (!m_Editor) return;
    const auto [clip, track, block, key] = m_Editor->GetSelection();
    m_Editor->Select(track, block, key); // selects no key if none has this index any more
}

// Selecting and moving vertices.

void CGameCtnMediaBlockEditorTriangles::UpdateSelectables()
{
    if (!m_Gizmos) return;
    auto& selectables = m_Gizmos->Selection.Selectables;
    // The number stored with each point is the index of its vertex, because size() is read before
    // the point is added. Without a key the list stays empty, which also empties the selection
    // below.
    selectables.clear();
    if (HasKey())
        for (const GmVec3& position : GetPositions())
            selectables.push_back({ { &m_PointShape, { {}, position } }, u32(selectables.size()) });
    auto& selected = m_Gizmos->Selection.Selected;
    std::erase_if(selected, [&](u32 vertex) { return vertex >= selectables.size(); });
    for (const char* const name : { "FrameColor", "FramePos" })
        SetControlVisible(FindControlByName(Frame.Get(), name), !selected.empty());
    if (selected.empty()) return;
    GmVec3 sum;
    for (const u32 vertex : selected) sum += GetPositions()[vertex];
    m_Gizmos->Move.SetLocation({ {}, sum / float(selected.size()) });
}

void CGameCtnMediaBlockEditorTriangles::OnSelectionChanged()
{
    // A colour set for another selection must not join the undo step of the previous one, even if
    // the same slider sets it.
    m_LastSlider = ESlider::None;
    if (!HasKey()) return;
    // In this mode, selecting a vertex deletes it. The braces make a copy of the selection, which
    // DeleteVertices needs because it clears the selection itself.
    if (m_Mode == EMode::DeleteVertices && !GetSelected().empty())
        return DeleteVertices({ GetSelected().begin(), GetSelected().end() });
    UpdateSelectables();
    auto* const chooser = FindNamed<CControlColorChooser2>(Frame.Get(), "ColorChooser");
    // With several vertices selected the chooser keeps its colour, since GetVertRGB would give
    // black.
    if (chooser && GetSelected().size() == 1) chooser->SetColor(GetVertRGB());
}

// `change` is the whole way since Begin, so each update starts again from m_MoveStart. A vertex at
// y = 0 that is dragged by 5 and then by 7 ends at 7, not 12. Cancel uses a way of zero, which
// puts the vertices back.
void CGameCtnMediaBlockEditorTriangles::OnMove(EGameControlDragPhase phase, const GmVec3& change)
{
    if (!HasKey()) return;
    std::vector<GmVec3>& positions = GetPositions();
    if (phase == EGameControlDragPhase::Begin) {
        RecordUndo();
        m_MoveStart = positions;
        return;
    }
    const GmVec3 way = phase == EGameControlDragPhase::Cancel ? GmVec3() : change;
    for (const u32 vertex : GetSelected())
        if (vertex < m_MoveStart.size() && vertex < positions.size()) positions[vertex] = m_MoveStart[vertex] + way;
    // During the drag only the positions change. The selectable points and the location of the
    // gizmo follow when it ends or is cancelled.
    if (phase != EGameControlDragPhase::Update) OnShapeChanged();
}

// Position and colour of the selected vertices.

GmVec3 CGameCtnMediaBlockEditorTriangles::GetVertPos() const
{
    return HasKey() && GetSelected().size() == 1 ? GetPositions()[GetSelected()[0]] : GmVec3();
}
void CGameCtnMediaBlockEditorTriangles::SetVertPos(const GmVec3& position)
{
    // An unchanged position returns early, so that it leaves no step for undo.
    if (!HasKey() || GetSelected().size() != 1 || GetVertPos() == position) return;
    RecordUndo();
    GetPositions()[GetSelected()[0]] = position;
    OnShapeChanged();
}

// Tries the change on a copy. If no colour differs, no undo step is made, and otherwise RecordUndo
// still finds the old colours in the block.
template <class F> void CGameCtnMediaBlockEditorTriangles::ChangeColors(ESlider slider, F change)
{
    if (!HasKey()) return;
    CFastBuffer<GmVec4> colors = m_Block->VertexColors;
    for (const u32 vertex : GetSelected()) change(colors[vertex]);
    if (colors == m_Block->VertexColors) return;
    // Opacities of 0.8, 0.6 and 0.4 from one drag record only the state before 0.8, because
    // m_LastSlider is already Opacity for the other two. It must be set after RecordUndo, which
    // resets it.
    if (m_LastSlider != slider) RecordUndo();
    m_LastSlider = slider;
    m_Block->VertexColors = std::move(colors);
    OnShapeChanged();
}
GmColor CGameCtnMediaBlockEditorTriangles::GetVertRGB() const
{
    if (!HasKey() || GetSelected().size() != 1) return { 0, 0, 0 };
    const GmVec4& color = m_Block->VertexColors[GetSelected()[0]];
    return { color.x, color.y, color.z };
}
void CGameCtnMediaBlockEditorTriangles::SetVertRGB(const GmColor& color)
{
    ChangeColors(ESlider::Color, [&](GmVec4& own) { own = { color.r, color.g, color.b, own.w }; });
}
void CGameCtnMediaBlockEditorTriangles::OnColorChosen(GmColor color, bool isSameDrag)
{
    // A second drag in the chooser uses the same slider, so only this reset separates its undo
    // step from that of the first.
    if (!isSameDrag) m_LastSlider = ESlider::None;
    SetVertRGB(color);
}
float CGameCtnMediaBlockEditorTriangles::GetVertAlpha() const
{
    // With several vertices selected, the slider shows the opacity of the first, while
    // SetVertAlpha changes them all.
    return HasKey() && !GetSelected().empty() ? m_Block->VertexColors[GetSelected()[0]].w : 1;
}
void CGameCtnMediaBlockEditorTriangles::SetVertAlpha(float alpha)
{
    ChangeColors(ESlider::Opacity, [&](GmVec4& own) { own.w = ClampReal(alpha, 0, 1); });
}

// Inputs.

u32 CGameCtnMediaBlockEditorTriangles::FindVertex(GmVec2 pointer) const
{
    const auto [origin, direction] = m_Gizmos->View.GetPickRay(pointer);
    u32 nearest = kNothingPicked;
    float best = kPickRadius;
    const std::vector<GmVec3>& positions = GetPositions();
    for (u32 i = 0; i < positions.size(); ++i) {
        // Taking away the part of `way` along the ray leaves the shortest vector from the ray to
        // the vertex, as long as `direction` has length 1.
        const GmVec3 way = positions[i] - origin, beside = way - direction * Dot(way, direction);
        // Dividing by the world size of one screen unit at the vertex gives a distance on the
        // screen, so that far vertices are as easy to hit as near ones.
        const float distance = Length(beside) / m_Gizmos->View.GetWorldSizeForScreenSize(1, positions[i]);
        if (distance < best) best = distance, nearest = i;
    }
    return nearest;
}

std::optional<GmVec3> CGameCtnMediaBlockEditorTriangles::FindScenePoint() const
{
    const CHmsViewport* const viewport = m_Gizmos->View.Viewport.Get();
    if (!viewport || !viewport->Picker->Result.Corpus) return {};
    return viewport->Picker->Result.PickPosZ;
}

std::optional<GmVec3> CGameCtnMediaBlockEditorTriangles::FindNewPoint(GmVec2 pointer) const
{
    if (Is2D()) return GmVec3{ pointer.x, pointer.y, 0 };
    const auto [origin, direction] = m_Gizmos->View.GetPickRay(pointer);
    if (m_Block->EditPlaneEnabled) {
        const GmVec3& normal = m_Block->EditPlaneNormal;
        // The distance to the plane along its normal, divided by how much of it each unit of the
        // ray covers: 6 units away at a dot product of 0.5 gives 12.
        const float way = Dot(m_Block->EditPlaneOrigin - origin, normal) / Dot(direction, normal);
        // The negated test also refuses NaN, which 0 / 0 gives for a ray that lies in the plane.
        // Planes behind the camera and almost parallel ones, with a huge `way`, are refused too.
        if (!(way > 0 && way < 1e6f)) return {};
        return origin + direction * way;
    }
    if (!m_LineOrigin) return {};
    // Find the point on the line through m_LineOrigin, along m_LineAxis, that is nearest to the ray from the camera
    // through the pointer.
    GmVec3 axis;
    (m_LineAxis == 0 ? axis.x : m_LineAxis == 1 ? axis.y : axis.z) = 1;
    // The cosine and the squared sine of the angle between line and ray. If they are nearly
    // parallel, `across` is close to 0 and no point is clearly the nearest.
    const float along = Dot(axis, direction), across = 1 - along * along;
    if (!(across > 1e-6f)) return {};
    const GmVec3 way = origin - *m_LineOrigin;
    // For a line along y through (0, 0, 0) and a ray from (0, 0, -8) along (0, 0.6, 0.8), `along`
    // is 0.6 and `across` 0.64. The result is 0.6 * 6.4 / 0.64 = 6, so the point is (0, 6, 0).
    return *m_LineOrigin + axis * ((Dot(way, axis) - along * Dot(way, direction)) / across);
}

// Moves or turns the plane on which new vertices lie. Returns true if the event was meant for the plane.
bool CGameCtnMediaBlockEditorTriangles::EditPlane(const SInputValue& event)
{
    const bool isPress = event.Value != 0;
    if (SCameraUser().IsDown(Input("_LMenu"))) {
        GmVec3& normal = m_Block->EditPlaneNormal;
        // Each right click passes the normal on to the next axis: (0, 1, 0) becomes (0, 0, 1),
        // then (1, 0, 0), then (0, 1, 0) again.
        if (isPress && event.Input == Input("_MouseButRight")) return normal = { normal.z, normal.x, normal.y }, true;
        if (!isPress || event.Input != Input("_MouseButLeft")) return false;
        if (const auto point = FindScenePoint()) m_Block->EditPlaneOrigin = *point;
        // The click is used up even if nothing is under the pointer, so that it does not go on to
        // create a vertex.
        return true;
    }
    if (event.Input != Input("_MouseZ")) return false;
    const float step = m_Gizmos->View.GetWorldSizeForScreenSize(0.1f, m_Block->EditPlaneOrigin);
    m_Block->EditPlaneOrigin += m_Block->EditPlaneNormal * (event.BitsAsReal() * step);
    return true;
}

// Without a plane, a new vertex takes two clicks: the first sets the origin of the line here, and
// the second is left to Create, which puts the vertex on the line. If the first click meets
// nothing in the scene, Create still gets it and can use a vertex under the pointer.
bool CGameCtnMediaBlockEditorTriangles::ChooseLine(const SInputValue& event)
{
    if (event.Value == 0) return false;
    if (m_LineOrigin) {
        if (event.Input == Input("_Tab")) return m_LineAxis = (m_LineAxis + 1) % 3, true;
        if (event.Input == Input("_MouseButRight")) return m_LineOrigin.reset(), true;
        return false;
    }
    if (event.Input != Input("_MouseButLeft")) return false;
    m_LineOrigin = FindScenePoint();
    return m_LineOrigin.has_value();
}

bool CGameCtnMediaBlockEditorTriangles::Create(const SInputValue& event, GmVec2 pointer)
{
    if (event.Value == 0) return false;
    if (event.Input == Input("_Escape") && !m_Corners.empty()) return m_Corners.clear(), true;
    if (event.Input == Input("_MouseButRight") && !m_Corners.empty()) {
        const SCorner last = m_Corners.back();
        // DeleteVertices clears m_Corners, so the other corners are kept aside and put back. When
        // corners come from clicks, the new vertex has the highest index, so deleting it does not
        // shift theirs. A vertex that existed before is not deleted.
        auto rest = std::move(m_Corners);
        rest.pop_back();
        if (last.IsNew) DeleteVertices({ last.Vertex });
        m_Corners = std::move(rest);
        return true;
    }
    if (event.Input != Input("_MouseButLeft")) return false;
    if (const u32 vertex = FindVertex(pointer); vertex != kNothingPicked) return AddCorner(vertex), true;
    const auto point = FindNewPoint(pointer);
    if (!point) return false;
    AddCorner(AddVertex(*point), true);
    m_LineOrigin.reset();
    return true;
}

bool CGameCtnMediaBlockEditorTriangles::OnInputEvent(const SInputValue& event)
{
    GmVec2 pointer;
    // A drag must go on when the pointer leaves the view, so the pointer is only checked while the
    // gizmos are not busy.
    if (!m_Gizmos || !HasKey() || (!m_Gizmos->IsBusy() && !m_Gizmos->View.IsCursorInView(&pointer))) return false;
    if (m_Mode == EMode::CreateTriangles) {
        if (!Is2D() && (m_Block->EditPlaneEnabled ? EditPlane(event) : ChooseLine(event))) return true;
        return Create(event, pointer);
    }
    if (m_Gizmos->OnInput(event)) return true;
    if (event.Input != Input("_Delete") || event.Value == 0 || GetSelected().empty()) return false;
    DeleteVertices({ GetSelected().begin(), GetSelected().end() });
    return true;
}

// The help text, and what is drawn over the scene.

void CGameCtnMediaBlockEditorTriangles::AppendHelpText(CFastStringInt* text) const
{
    GmVec2 pointer;
    if (!m_Gizmos || !m_Gizmos->View.IsCursorInView(&pointer)) return;
    const bool isPlaneEdited = m_Block->EditPlaneEnabled && SCameraUser().IsDown(Input("_LMenu"));
    // While the plane is edited, a right click turns its normal and cancels no corner, so the hint
    // is left out.
    const char16_t* const cancel = m_Corners.empty() || isPlaneEdited ? u"" : u"$ff0RightClick$fff to cancel, ";
    const char16_t* line = u"$ff0Left click$fff add vertex, ";
    if (m_Mode == EMode::MoveVertices)
        line = u"$ff0LeftClick$fff to select & move, $ff0Shift+LeftClick$fff to add,  $ff0Alt+LeftClick$fff to remove";
    else if (m_Mode == EMode::DeleteVertices)
        line = u"$ff0LeftClick$fff to delete";
    else if (!Is2D() && m_Block->EditPlaneEnabled)
        line = isPlaneEdited ? u"$ff0LeftClick$fff to select base position, $ff0RightClick$fff to change plane normal"
                             : u"$ff0LeftClick$fff to create vertex, $ff0Alt$fff to change draw plane";
    else if (!Is2D())
        line = m_LineOrigin ? u"$ff0LeftClick$fff to create vertex, $ff0Tab$fff to select move axis, "
                            : u"$ff0LeftClick$fff to select base position, ";
    *text += u"$s" + Translated(line);
    if (m_Mode == EMode::CreateTriangles && !Is2D()) *text += Translated(cancel);
}

void CGameCtnMediaBlockEditorTriangles::DrawHelpers(const SEditorHelperDrawContext& context)
{
    const SSceneHelperDrawSet* const visuals = m_Gizmos && Is2D() ? &context.NormalizedOverlay : context.Scene;
    if (!visuals || !HasKey()) return;
    if (m_Mode != EMode::CreateTriangles) return m_Gizmos->Draw(context.NormalizedOverlay, {});
    const std::vector<GmVec3>& positions = GetPositions();
    for (u32 i = 0; i < positions.size(); ++i) {
        const bool isCorner = std::ranges::find(m_Corners, i, &SCorner::Vertex) != m_Corners.end();
        const GmVec4 color = isCorner ? GmVec4{ 0, 1, 0, 1 } : GmVec4{ 1, 0, 0, 1 };
        // In 2D the positions are already in units of the view. In 3D the size is converted at
        // each vertex, so that near and far crosses look equally large.
        const float size = Is2D() ? 0.008f : m_Gizmos->View.GetWorldSizeForScreenSize(0.008f, positions[i]);
        for (const GmVec3 way : { GmVec3{ size, 0, 0 }, GmVec3{ 0, size, 0 }, GmVec3{ 0, 0, size } })
            visuals->Lines0->AddLine(positions[i] - way, positions[i] + way, color, 3);
    }
    if (Is2D()) return;
    if (!m_Block->EditPlaneEnabled) {
        if (!m_LineOrigin) return;
        GmVec3 way;
        (m_LineAxis == 0 ? way.x : m_LineAxis == 1 ? way.y : way.z) = 10;
        return visuals->Lines0->AddLine(*m_LineOrigin - way, *m_LineOrigin + way, { 1, 1, 0, 1 });
    }
    // The plane is shown as a grid, with kCells cells from its middle to each side. The grid has the same size on the
    // screen from any distance.
    constexpr s32 kCells = 5;
    const GmVec3 &origin = m_Block->EditPlaneOrigin, &normal = m_Block->EditPlaneNormal;
    // For the normal (0, 1, 0), `a` is (0, 0, 1) and `b` is (1, 0, 0). Both lie in the plane if
    // the normal is along an axis, which the turning in EditPlane preserves.
    const GmVec3 a = { normal.z, normal.x, normal.y }, b = { normal.y, normal.z, normal.x };
    const float step = m_Gizmos->View.GetWorldSizeForScreenSize(0.1f, origin);
    for (s32 i = -kCells; i <= kCells; ++i)
        for (const auto& [across, along] : { std::pair(a, b), { b, a } }) {
            const GmVec3 middle = origin + across * (float(i) * step), half = along * (kCells * step);
            visuals->Lines0->AddLine(middle - half, middle + half, { 0.5f, 0.5f, 0.5f, 1 });
        }
}
