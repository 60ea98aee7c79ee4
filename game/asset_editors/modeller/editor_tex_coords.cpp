/*
 * Runs a panel in which the user drags texture coordinates over their texture. Init builds a flat
 * overlay scene and a gizmo control, SetBitmap and SetUvs supply what is shown, and Update redraws
 * it from the coordinates, which are reached through pointers. Map converts between m_TcRect, the
 * visible part of the texture, and m_VisualRect, its place in the panel. The gizmos know a point
 * by its index in m_Points and its position in the panel, so UpdateSelectables must follow a
 * change of the view or of a coordinate. Input passes through OnInputEvent to the gizmos, which
 * answer through OnSelectionChanged and OnMove.
 */
#include "game/asset_editors/modeller/editor_tex_coords.h"

#include "game/editors/gizmos/drawing.h"
#include "hms/view/viewport.h"
#include "input/clicks.h"
#include "input/held_inputs.h"
#include "input/port.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_quads.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/shader_apply.h"
#include "scene/helpers/helper_drawer.h"
#include "scene/objects/mobil.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

// clang-format off
MW_CLASS_TABLE(CGameEditorTexCoords) = {
    .ClassId = 0x030E0000,
    .Factory = MwNew<CGameEditorTexCoords>,
    .Members = {
        NODE(Overlay, CScene2d),
        FIELD(ColorSelected),
        FIELD(ColorSelectable),
        FIELD(Alpha),
        FIELD(DrawTcRectMargin),
        FIELD(DrawTcRectMinSize),
        ACTION(UpdateSelectables),
        FIELD_AS(DrawTcRectMin, m_TcRect.Min, SET(SetTcRectEnd<&SRect::Min>)),
        FIELD_AS(DrawTcRectMax, m_TcRect.Max, SET(SetTcRectEnd<&SRect::Max>)),
        FIELD_AS(DrawVisualRectMin, m_VisualRect.Min, SET(SetVisualRectEnd<&SRect::Min>)),
        FIELD_AS(DrawVisualRectMax, m_VisualRect.Max, SET(SetVisualRectEnd<&SRect::Max>)),
        ACTION(ResetView),
        ACTION(CenterViewOnSelection),
        FIELD(SnapToGrid),
        FIELD(GridPixelStep),
    },
};
// clang-format on

constexpr u32 kUvPanelPriority = 5;
// In pixels, unlike m_PointShape.Radius, which is in units of the panel.
constexpr float kUvPointSize = 5;
// The corners of the panel, in the order in which CPlugVisualQuads has the vertices of a quad.
constexpr std::array<GmVec2, 4> kPanelCorners = { { { 1, -1 }, { -1, -1 }, { 1, 1 }, { -1, 1 } } };

static CMwNodRef<CPlugShaderApply> NewPanelShader(const GmVec4& colour)
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColorMode(CPlugShaderApply::CopyGlobal, { colour.x, colour.y, colour.z }, colour.w);
    return shader;
}

CGameEditorTexCoords::CGameEditorTexCoords() { m_PointShape.Radius = 0.01f; }

CGameEditorTexCoords::~CGameEditorTexCoords()
{
    // The gizmos and the drawer were built on the zone and the scene of Overlay, so they go first.
    // Overlay is null here if Init never ran.
    m_Gizmos = nullptr;
    m_Drawer = nullptr;
    if (CHmsViewport* const viewport = Overlay ? GetVisionViewport(0) : nullptr)
        viewport->RemoveOverlayZone(*Overlay->GetZone());
}

// The tree holds the visual, the mobil the tree and Overlay the mobil, so the returned pointer is
// good only as long as Overlay keeps that mobil. A larger depth lies further back: the grey panel
// is at 0.5, the texture before it at 0.4.
template <class T> T* CGameEditorTexCoords::AddVisual(CPlugShader* shader, float depth)
{
    T* const visual = new T;
    visual->SetIsGeometryStatic(false);
    visual->SetUseVertexColor(true);
    CPlugTree* const tree = new CPlugTree;
    tree->Flags.TestBBoxVisibility = false;
    tree->SetVisual(visual, shader);
    tree->SetLocation({ {}, { 0, 0, depth } });
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    mobil->SetTree(tree);
    Overlay->AddObject(*mobil);
    return visual;
}

void CGameEditorTexCoords::Init(CInputPort* port, CPlugBitmap* pointBitmap)
{
    Overlay = new CScene2d;
    Overlay->OnCreate();
    Overlay->SetOverlayRect({ 0.35f, 0.15f }, { 0.95f, 0.95f });
    if (CHmsViewport* const viewport = GetVisionViewport(0))
        viewport->AddOverlayZone(*Overlay->GetZone(), kUvPanelPriority);

    const CPlugVisualQuads::SQuad panel{ {}, { 1, 0, 0 }, { 0, 1, 0 } };
    AddVisual<CPlugVisualQuads>(NewPanelShader({ 0.5f, 0.5f, 0.5f, 1 }).Get(), 0.5f)->AddQuad(panel, { 1, 1, 1, 1 });
    m_Texture = AddVisual<CPlugVisualQuads>(NewPanelShader({ 1, 1, 1, 1 }).Get(), 0.4f);
    // AddVisual returns only the visual, so its tree is taken from the mobil added last. No other
    // AddVisual may come between these two lines.
    m_TextureTree = Overlay->Mobils.back()->GetTree();
    m_Texture->AddTexCoordLayer();
    m_Texture->AddQuad(panel, { 1, 1, 1, 1 });

    const auto lineShader = NewPanelShader({ 1, 1, 1, 1 }), pointShader = NewPanelShader({ 1, 1, 1, 1 });
    // DrawPoints and DrawTexture give these visuals their colours by vertex, with an alpha below 1
    // by default, so the global colour is replaced and blending is needed.
    for (const auto& shader : { lineShader, pointShader }) {
        shader->SetVertexColor(CPlugShaderApply::CopyVertex);
        shader->SetBlend(kBlendAlpha);
    }
    if (pointBitmap) pointShader->AddBitmapApply(pointBitmap, {}, 0);
    m_UnitSquare = AddVisual<CPlugVisualIndexedLines>(lineShader.Get(), 0.3f);
    m_Sprites = AddVisual<CPlugVisualSprite>(pointShader.Get(), 0);
    m_Sprites->GetSpriteParam().SetRenderMode(CPlugSpriteParam::RotatedQuad, true);
    m_Lines = AddVisual<CPlugVisualIndexedLines>(lineShader.Get(), 0);

    m_Drawer = std::make_unique<CSceneHelperDrawer>(*Overlay);
    m_Gizmos = new CGameControlEdit({ .InputPort = port, .Is2D = true, .Overlay = Overlay->GetZone() });
    m_Gizmos->SelectFirst = true;
    m_Gizmos->Selection.OnSelectionChanged = { *this, &CGameEditorTexCoords::OnSelectionChanged };
    m_Gizmos->Move.OnDrag = { *this, &CGameEditorTexCoords::OnMove };
    m_Gizmos->SetEnabled(true);
    // Fills the visuals once, so that the panel is complete before the first regular frame.
    Update();
}

void CGameEditorTexCoords::SetBitmap(CPlugBitmap* bitmap)
{
    // m_TextureTree is null until Init has made Overlay.
    if (m_Bitmap.Nod() == bitmap || !Overlay) return;
    m_Bitmap = bitmap;
    // A new shader for each bitmap, because AddBitmapApply on the old one would add to the bitmap
    // it already has.
    const auto shader = NewPanelShader({ 1, 1, 1, 1 });
    if (bitmap) shader->AddBitmapApply(bitmap, {}, 0);
    m_TextureTree->Shader = shader.Get();
}

// The pointers are kept and written through during drags, so the coordinates must stay where they
// are until the next call. The indices in `triangles` refer to `points`.
void CGameEditorTexCoords::SetUvs(std::vector<GmVec2*> points, std::span<const CTriangle> triangles)
{
    if (!Overlay) return;
    // This has to precede the change of m_Points, because OnMove finds the dragged points by their
    // old indices.
    m_Gizmos->SetEnabled(false); // ends a drag of the points that were shown before
    m_Points = std::move(points);
    m_Lines->SetVertexCount(u32(m_Points.size()));
    m_Lines->GetIndices().clear();
    for (const auto& [a, b, c] : triangles)
        for (const u16 index : { a, b, b, c, c, a }) m_Lines->GetIndices().push_back(index);
    m_Lines->MarkIndexationChanged();
    m_Sprites->SetVertexCount(u32(m_Points.size()));
    m_Gizmos->SetEnabled(true);
    m_Gizmos->Selection.ClearSelection();
    UpdateSelectables();
}

// Choosing which part of the texture is shown.

bool CGameEditorTexCoords::SRect::IsUsable() const
{
    // A NaN fails both comparisons, and a rectangle whose Min lies beyond its Max has a negative
    // extent and fails too. The test of Dot also rejects a Min so far out that its square
    // overflows.
    const auto isUsable = [](float extent) { return extent >= 0.0001f && extent <= 10000; };
    return isUsable(GetSize().x) && isUsable(GetSize().y) && std::isfinite(Dot(Min, Min));
}

// Linear in x and y separately. `from` must not have an extent of zero, but negative extents work,
// and the exchanged ends of GetPlaceOfTexture rely on that. In the default view, u = 0.5 is 0.55 /
// 1.1 = half of the way from 1 to -1, which is x = 0.
GmVec2 CGameEditorTexCoords::Map(GmVec2 point, const SRect& from, const SRect& to)
{
    const GmVec2 place = point - from.Min, fromSize = from.GetSize(), toSize = to.GetSize();
    return to.Min + GmVec2{ place.x / fromSize.x * toSize.x, place.y / fromSize.y * toSize.y };
}

auto CGameEditorTexCoords::GetPlaceOfTexture() const -> SRect
{
    return { { m_VisualRect.Max.x, m_VisualRect.Min.y }, { m_VisualRect.Min.x, m_VisualRect.Max.y } };
}

GmVec3 CGameEditorTexCoords::ToPanel(GmVec2 uv, float depth) const
{
    const GmVec2 place = Map(uv, m_TcRect, GetPlaceOfTexture());
    return { place.x, place.y, depth };
}

// Changes of the view pass through here. An unusable rectangle is dropped without notice and the
// former view stays, which is what stops the zoom at its limits.
void CGameEditorTexCoords::SetTcRect(const SRect& rect)
{
    if (!rect.IsUsable()) return;
    m_TcRect = rect;
    UpdateSelectables();
}

// The rectangle must be usable after each single end is set. To go from the default view to 2..3,
// set Max first: with Min = 2 and Max = 1.05 the extent is negative and the call has no effect.
template <GmVec2 CGameEditorTexCoords::SRect::*End> void CGameEditorTexCoords::SetTcRectEnd(GmVec2 end)
{
    SRect rect = m_TcRect;
    rect.*End = end;
    SetTcRect(rect);
}

template <GmVec2 CGameEditorTexCoords::SRect::*End> void CGameEditorTexCoords::SetVisualRectEnd(GmVec2 endInPanel)
{
    SRect rect = m_VisualRect;
    rect.*End = endInPanel;
    if (!rect.IsUsable()) return;
    m_VisualRect = rect;
    UpdateSelectables();
}

void CGameEditorTexCoords::ResetView()
{
    const float margin = DrawTcRectMargin;
    SetTcRect({ { -margin, -margin }, { 1 + margin, 1 + margin } });
}

void CGameEditorTexCoords::Frame(std::span<GmVec2* const> points)
{
    if (points.empty()) return;
    SRect rect{ *points[0], *points[0] };
    for (const GmVec2* point : points) {
        rect.Min = { std::min(rect.Min.x, point->x), std::min(rect.Min.y, point->y) };
        rect.Max = { std::max(rect.Max.x, point->x), std::max(rect.Max.y, point->y) };
    }
    // Room for one side, so the missing size is halved. With the default values, a single point
    // gets 0.02 / 2 + 0.05 = 0.06 on each side and a view 0.12 wide. Points 0.5 apart get just the
    // margin and a view 0.6 wide.
    const auto getRoom = [&](float extent) { return std::max(0.f, DrawTcRectMinSize - extent) / 2 + DrawTcRectMargin; };
    const GmVec2 room{ getRoom(rect.GetSize().x), getRoom(rect.GetSize().y) };
    SetTcRect({ rect.Min - room, rect.Max + room });
}

void CGameEditorTexCoords::CenterViewOnSelection()
{
    std::vector<GmVec2*> selected;
    if (m_Gizmos)
        for (const u32 id : m_Gizmos->Selection.Selected) selected.push_back(m_Points[id]);
    // With nothing selected, Frame returns at once and the view stays.
    Frame(selected);
}

// Keeps the centre. A factor below 1 shows less of the texture and so enlarges it: 0.75 turns an
// extent of 1.1 into 0.825.
void CGameEditorTexCoords::ScaleTcRect(float factor)
{
    const GmVec2 centre = (m_TcRect.Min + m_TcRect.Max) * 0.5f, half = m_TcRect.GetSize() * (factor / 2);
    SetTcRect({ centre - half, centre + half });
}

void CGameEditorTexCoords::UpdatePan()
{
    GmVec2 pointer;
    const bool isInPanel = m_Gizmos->View.IsCursorInView(&pointer);
    // The pan is driven by the held keys, not by events, so it begins and ends only when Update
    // runs.
    if (!IsInputHeld(Input("_LMenu")) || !IsInputHeld(Input("_MouseButLeft"))) {
        m_Pan.reset();
    } else if (m_Pan) {
        // The pointer is mapped with the view from the start of the pan. With the current view,
        // which this code moves, the result would feed back into itself. A pointer taken from u =
        // 0.5 to 0.6 gives 0.1, and Min.x goes from -0.05 to -0.15.
        const GmVec2 way = Map(pointer, GetPlaceOfTexture(), m_Pan->TcRect) - m_Pan->Start;
        SetTcRect({ m_Pan->TcRect.Min - way, m_Pan->TcRect.Max - way });
    } else if (isInPanel && !m_Gizmos->IsBusy()) {
        m_Pan = { m_TcRect, Map(pointer, GetPlaceOfTexture(), m_TcRect) };
    }
}

// Input.

bool CGameEditorTexCoords::IsPointerOverPanel() const
{
    GmVec2 pointer;
    return m_Gizmos && m_Gizmos->View.IsCursorInView(&pointer);
}

bool CGameEditorTexCoords::OnInputEvent(const SInputValue& input)
{
    // The second press of a double click must count as a press, or a drag begun soon after the
    // last one would not start.
    const SInputValue event = AsSingleClick(input);
    // A pan keeps all events to itself, even the release of the button, which UpdatePan notices by
    // itself.
    if (!m_Gizmos || m_Pan) return m_Pan.has_value();
    // During a drag the view must stay still, so these shortcuts are skipped and the gizmos get
    // the event, wherever the pointer is.
    if (!m_Gizmos->IsBusy()) {
        // Comes before the test of the pointer, so Return works from anywhere. The event is not
        // used up here.
        if (event.Input == Input("_Return") && event.Value)
            IsInputHeld(Input("_LControl")) ? ResetView() : Frame(m_Points);
        if (!IsPointerOverPanel()) return false;
        if (event.Input == Input("_MouseZ") && IsInputHeld(Input("_LMenu"))) {
            const float wheel = event.BitsAsReal();
            // A wheel value within 0.01 of zero keeps the view, but the event still counts as
            // handled.
            ScaleTcRect(wheel > 0.01f ? 0.75f : wheel < -0.01f ? 1.25f : 1);
            return true;
        }
        if (event.Input == Input("_MouseButLeft") && event.Value && IsInputHeld(Input("_LMenu")))
            return true; // the button starts a move of the view, see `UpdatePan`
    }
    // Pointer events over the panel are used up even if the gizmos ignore them, so that they do
    // not also act on what lies behind it.
    return m_Gizmos->OnInput(event) || (IsOfPointer(event.Input) && IsPointerOverPanel());
}

// The id of a selectable is its index in m_Points, because the size is read before the element is
// added. Code that writes coordinates from outside must call this, or the shapes stay at the old
// places.
void CGameEditorTexCoords::UpdateSelectables()
{
    if (!m_Gizmos) return;
    auto& selectables = m_Gizmos->Selection.Selectables;
    selectables.clear();
    for (const GmVec2* point : m_Points)
        selectables.push_back({ { &m_PointShape, { {}, ToPanel(*point, 0) } }, u32(selectables.size()) });
    OnSelectionChanged();
}

// Puts the move gizmo at the mean of the selected points. Also called after a change of the view,
// which shifts the points in the panel. The early return avoids a division by zero.
void CGameEditorTexCoords::OnSelectionChanged()
{
    const auto& selected = m_Gizmos->Selection.Selected;
    if (selected.empty()) return;
    GmVec3 sum;
    for (const u32 id : selected) sum += ToPanel(*m_Points[id], 0);
    m_Gizmos->Move.SetLocation({ {}, sum / float(selected.size()) });
}

void CGameEditorTexCoords::OnMove(EGameControlDragPhase phase, const GmVec3& change)
{
    const auto& selected = m_Gizmos->Selection.Selected;
    if (phase == EGameControlDragPhase::Begin) {
        // Called before anything is stored or written, so the receiver still sees the coordinates
        // as they were.
        OnDrag(phase);
        m_StartUvs.clear();
        // m_StartUvs[i] belongs to selected[i], so the selection must keep its order until the
        // drag ends.
        for (const u32 id : selected) m_StartUvs.push_back(*m_Points[id]);
        return;
    }
    // `change` counts from the start of the drag, in panel units. The x extent of the place is
    // negative, which turns the direction: in the default view, -0.545 in x becomes -0.545 * 1.1 /
    // -2 = 0.3 in u.
    const GmVec2 tcSize = m_TcRect.GetSize(), visualSize = GetPlaceOfTexture().GetSize();
    const GmVec2 way{ change.x * tcSize.x / visualSize.x, change.y * tcSize.y / visualSize.y };
    // Points snap one by one, so their distances can change. A phase other than Update and Cancel
    // leaves the values of the last step.
    for (size_t i = 0; i < m_StartUvs.size(); ++i)
        if (phase == EGameControlDragPhase::Update)
            *m_Points[selected[i]] = Snap(m_StartUvs[i] + way);
        else if (phase == EGameControlDragPhase::Cancel)
            *m_Points[selected[i]] = m_StartUvs[i];
    if (phase != EGameControlDragPhase::Update) {
        m_StartUvs.clear();
        UpdateSelectables();
    }
    OnDrag(phase);
}

// Returns the middle of the first texel in the grid cell of `uv`, or `uv` itself if there is no grid.
GmVec2 CGameEditorTexCoords::Snap(GmVec2 uv) const
{
    if (!SnapToGrid || !m_Bitmap || !m_Bitmap->Image || GridPixelStep == 0) return uv;
    const SPlugImgLayout& image = m_Bitmap->Image->Layout();
    const auto snap = [&](float place, u32 size) {
        // Whole cells only. For a width of 256 and a step of 4 there are 64: 0.3 gives 64 * 0.3 -
        // 0.5 = 18.7, rounded to 19, and 19 / 64 + 0.5 / 256 = 0.298828125. A step larger than the
        // image gives 0 cells and leaves the place as it is.
        const float count = float(size / GridPixelStep);
        return count > 0 ? std::nearbyint(count * place - 0.5f) / count + 0.5f / float(size) : place;
    };
    return { snap(uv.x, image.Width), snap(uv.y, image.Height) };
}

// Drawing.

void CGameEditorTexCoords::Update()
{
    if (!Overlay) return;
    // Before the drawing, so that this frame already shows the moved view.
    UpdatePan();
    DrawTexture();
    DrawPoints();
    m_Gizmos->Draw(m_Drawer->TakeDrawSet(), {});
    m_Drawer->Flush();
}

void CGameEditorTexCoords::DrawTexture()
{
    m_TextureTree->Flags.IsVisible = bool(m_Bitmap);
    const auto uvs = m_Texture->FindVertexData<GmVec2>(TexCoordUsage(0));
    // The quad stays put and its texture coordinates move, by the inverse of ToPanel. In the
    // default view, the corner at x = 1 gets u = -0.05 and the one at x = -1 gets 1.05.
    for (u32 i = 0; i < kPanelCorners.size(); ++i) uvs[i] = Map(kPanelCorners[i], GetPlaceOfTexture(), m_TcRect);
    m_Texture->MarkChanged();

    const GmVec3 corners[] = { ToPanel({ 0, 0 }, 0), ToPanel({ 0, 1 }, 0), ToPanel({ 1, 1 }, 0), ToPanel({ 1, 0 }, 0) };
    // AddPolygon appends, so without this the outline would grow with every frame.
    m_UnitSquare->SetVertexCount(0);
    m_UnitSquare->GetIndices().clear();
    m_UnitSquare->AddPolygon(corners, { 1, 0, 0, 0.5f });
    m_UnitSquare->MarkChanged();
    m_UnitSquare->MarkIndexationChanged();
}

void CGameEditorTexCoords::DrawPoints()
{
    // Before the other visuals, whose depths are 0.3 and more.
    constexpr float kDepth = -0.5f;
    const auto getColour = [&](const GmColor& colour) { return GmVec4{ colour.r, colour.g, colour.b, Alpha }; };
    std::vector<bool> areSelected(m_Points.size());
    for (const u32 id : m_Gizmos->Selection.Selected) areSelected[id] = true;
    for (u32 i = 0; i < m_Points.size(); ++i) {
        const GmVec3 place = ToPanel(*m_Points[i], kDepth);
        const bool isSelected = areSelected[i];
        // SetUvs gave both visuals one vertex or sprite per point, which keeps `i` in range. Lines
        // keep the colour of selectable points even at a selected one.
        m_Lines->GetVertexArray()[i] = { place, { 1, 0, 0 }, getColour(ColorSelectable) };
        m_Sprites->SetSprite(i, { .Position = place,
                                  .Size = kUvPointSize,
                                  .Color = getColour(isSelected ? ColorSelected : ColorSelectable) });
    }
    m_Lines->MarkChanged();
    m_Sprites->MarkChanged();
}
