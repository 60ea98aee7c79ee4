/*
 * Moves and draws a point in the space of an edited object and keeps an orbital camera aimed at
 * it. Input events become steps in `Move`, which looks up the next place and hands it to
 * `PlaceOnPoint`; `SetPosition` then snaps it, holds it on a bound edge and aims the camera.
 * `FollowCamera` goes the other way, and `m_LastCameraTarget` lets it tell the user's camera moves
 * from the cursor's own. `Start` has to come first, as it makes the visuals that `Rebuild` fills.
 */
#include "game/asset_editors/modeller/edit_pos3d.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/gm/gm_by_axis.h"
#include "core/gm/gm_distance.h"
#include "game/cameras/editor_camera.h"
#include "game/map/cells.h"
#include "input/held_inputs.h"
#include "plug/geometry/tree_visual_plane.h"
#include "plug/shading/shader_apply.h"
#include "scene/objects/toy.h"
#include "scene/scene.h"

#include <bit>

// clang-format off
// tools see the colour without its alpha
#define COLOUR(name) ROW(name, EMwParam::Color, .Offset = offsetof(Self, name))

MW_CLASS_TABLE(CGameEditPos3D) = {
    .ClassId = 0x030EF000,
    .Factory = MwNew<CGameEditPos3D>,
    .Members = {
        FIELD(CursorAutoSnap),
        FIELD(CursorStepSize),
        FIELD(CursorOffset),
        FIELD(GridDisplayType),
        COLOUR(ColorGridPlane),
        FIELD_AS(AlphaGridPlane, ColorGridPlane.w, SET(SetAlphaGridPlane)),
        COLOUR(ColorGridLines),
        FIELD_AS(AlphaGroundLines, ColorGroundLines.w, SET(SetAlphaGroundLines)),
        COLOUR(ColorGroundPlane),
        FIELD_AS(AlphaGroundPlane, ColorGroundPlane.w, SET(SetAlphaGroundPlane)),
        COLOUR(ColorGroundLines),
        COLOUR(ColorAxisX),
        COLOUR(ColorAxisY),
        COLOUR(ColorAxisZ),
        COLOUR(ColorGradationX),
        COLOUR(ColorGradationY),
        COLOUR(ColorGradationZ),
        FIELD(ShowAxisGradations),
        COLOUR(CursorColorBase),
        COLOUR(CursorColorMove),
        COLOUR(CursorColorRotate),
        COLOUR(CursorColorDraw),
        COLOUR(CursorColorSplit),
        COLOUR(CursorColorMerge),
        COLOUR(CursorColorUVMapping),
        FIELD(GradationLength),
        FIELD(Pos3D),
        ACTION(Show),
        ACTION(Hide),
        NODE(VisualCursorAxes, CPlugVisualLines),
        NODE(VisualCursorGrid, CPlugTree),
        NODE(VisualCursor, CPlugTree),
        NODE(VisualGround, CPlugTree),
        NODE(ToyCursor, CSceneToy),
        NODE(ToyPlane, CSceneToy),
    },
};
// clang-format on

namespace {

struct SCursorLevel {
    float Step;
    u32 GridCount; // cells on each side of the cursor
};
// Ordered from coarse to fine, as `ChangeStep` walks it by index. The start value 5 of
// `m_FinenessLevel` must name the row whose step equals the start value of `CursorStepSize`, 1.
constexpr SCursorLevel kCursorLevels[] = { { 32, 1 }, { 16, 2 },   { 8, 2 },     { 4, 3 },      { 2, 4 },
                                           { 1, 4 },  { 0.5f, 6 }, { 0.1f, 10 }, { 0.05f, 10 }, { 0.01f, 10 } };

// `GetWay` decodes these values: half of the value is the axis, and an odd value means the
// negative direction. So kCursorLower = 3 gives -y.
enum ECursorWay : u32 { kCursorLeft, kCursorRight, kCursorRaise, kCursorLower, kCursorForward, kCursorBack };
struct SCursorKey {
    SInputName Key;
    ECursorWay Way;
};
// The position in this table is the key's bit in `m_HeldKeys`. Of several held keys, `Update`
// repeats the one that comes first here.
constexpr SCursorKey kCursorKeys[] = {
    { "_Up", kCursorForward },  { "_Down", kCursorBack },   { "_Left", kCursorLeft },
    { "_Right", kCursorRight }, { "_Prior", kCursorRaise }, { "_Next", kCursorLower }
};
constexpr u32 kCursorRepeatDelayMs = 230;

u32 GetFrameTime() { return CMwCmdBufferCore::s_Instance ? CMwCmdBufferCore::s_Instance->GetComputerTime() : 0; }

} // namespace

CGameEditPos3D::~CGameEditPos3D()
{
    for (const auto* toy : { &ToyCursor, &ToyPlane })
        if (*toy && (*toy)->Scene) (*toy)->RemoveFromScene();
}

void CGameEditPos3D::Start(const SHost& host)
{
    m_Host = host;
    // Takes the present target as known, so that the first `FollowCamera` does not mistake it for
    // a user's move.
    if (host.Camera) m_LastCameraTarget = host.Camera->GetOrbitKey().Target;
    VisualCursorAxes = new CPlugVisualLines;
    VisualCursorAxes->SetUseVertexColor(true);
    VisualCursorGrid = m_GridPlane = new CPlugTreeVisualPlane;
    VisualCursor = new CPlugTree;
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColor(CPlugShaderGeneric::CopyVertex);
    shader->SetBlend(kBlendAlpha);
    VisualCursor->AddVisualChild(VisualCursorAxes.Get())->Shader = shader.Get();
    VisualCursor->AddChild(VisualCursorGrid.Get());
    VisualGround = new CPlugTree;
    VisualGround->AddChild(m_GroundPlane = new CPlugTreeVisualPlane);

    const float half = g_CellGeometry.SquareSize / 2;
    const GmIso4 ground{ {}, { half, 0.005f, half } };
    const auto show = [&](CPlugTree& tree, const GmIso4& place) {
        const CMwNodRef<CSceneToy> toy = new CSceneToy;
        toy->IsSavedWithScene = false;
        toy->SetTree(&tree);
        m_Host.Scene->AddObject(*toy, { place });
        return toy;
    };
    // This toy stands at the object's placement, so `Update` can use `Pos3D` unconverted as the
    // location of the tree inside.
    ToyCursor = show(*VisualCursor, host.Placement);
    ToyPlane = show(*VisualGround, GmIso4().SetMult(ground, host.Placement));
    Rebuild();
}

void CGameEditPos3D::SetGridOrigin(const GmVec3& point)
{
    // The old shift has to go first, because `Snap` would add it in. With a step of 1 and x =
    // 0.25, `Snap` gives 0 and the shift becomes -0.25; then x = 1.1 snaps to 1 + 0.25 = 1.25.
    m_ShiftBeforeSnap = {};
    m_ShiftBeforeSnap = Snap(point) - point;
}

GmVec3 CGameEditPos3D::Snap(const GmVec3& point, bool useGridOrigin) const
{
    GmVec3 snapped;
    for (u32 axis = 0; axis < 3; ++axis) {
        const float step = CursorStepSize[axis], shift = useGridOrigin ? m_ShiftBeforeSnap[axis] : 0;
        // A step of 0 or less leaves the axis unsnapped. By default halves round to even: with
        // step 1, 0.5 becomes 0 and 1.5 becomes 2.
        snapped[axis] = step > 0 ? step * std::nearbyint((point[axis] + shift) / step) - shift : point[axis];
    }
    return snapped;
}

void CGameEditPos3D::SetPosition(const GmVec3& point, bool moveCameraAlsoSideways)
{
    if (m_Host.Camera && m_Host.Camera->IsDragging()) return;
    // The edge comes last because snapping can take the point off it.
    Pos3D = KeepOnEdge(CursorAutoSnap ? Snap(point) : point);
    AimCamera(!moveCameraAlsoSideways);
}

void CGameEditPos3D::PlaceOnPoint(const GmVec3& point)
{
    // The grid has to go through the point first, or the snapping in `SetPosition` could pull the
    // cursor away from it.
    SetGridOrigin(point);
    SetPosition(point, true);
}

// Unlike `SetPosition`, this also works during a camera drag and does not snap.
void CGameEditPos3D::PlaceAndGlideCamera(const GmVec3& point)
{
    SetGridOrigin(point);
    Pos3D = KeepOnEdge(point);
    if (m_Host.Camera) m_Host.Camera->StartAutoPan(GmVec3(Pos3D).MultIso4(m_Host.Placement));
}

void CGameEditPos3D::AimCamera(bool onlyHeight)
{
    CGameControlCameraEditorOrbital* const camera = m_Host.Camera.Get();
    if (!camera) return;
    const GmVec3 target = GmVec3(Pos3D).MultIso4(m_Host.Placement);
    if (onlyHeight)
        camera->SetTargetHeight(target.y);
    else if (camera->IsAutoPanning())
        camera->StartAutoPan(target);
    else
        camera->SetTargetedPosition(target);
    // Without this, the next `FollowCamera` would take the camera's new target for a move by the
    // user.
    m_LastCameraTarget = camera->GetOrbitKey().Target;
}

void CGameEditPos3D::FollowCamera()
{
    // A drag leaves `m_LastCameraTarget` as it was, so the first call after it finds the whole
    // difference. With step 1, an unshifted grid and an unmoved object, a target dragged to x =
    // 2.3 puts the cursor, and then the target too, at 2.
    if (!m_Host.Camera || m_Host.Camera->IsDragging()) return;
    const GmVec3 target = m_Host.Camera->GetOrbitKey().Target;
    if (m_Host.Camera->IsAutoPanning() || PointsAreNearlyEqual(target, m_LastCameraTarget))
        m_LastCameraTarget = target;
    else
        SetPosition(GmVec3(target).InverseTransform(m_Host.Placement), true);
}

// While the user drags the camera, returns the point that the camera looks at, or the nearest point on the edge to
// which the cursor is bound. Otherwise returns `Pos3D`, also while the camera still glides to the cursor.
GmVec3 CGameEditPos3D::GetPosition() const
{
    if (!m_Host.Camera || !m_Host.Camera->IsDragging() || m_Host.Camera->IsAutoPanning()) return Pos3D;
    return KeepOnEdge(m_Host.Camera->GetOrbitKey().Target.InverseTransform(m_Host.Placement));
}

void CGameEditPos3D::BindToEdge(const GmVec3& from, const GmVec3& to)
{
    m_Edge = { from, to };
    PlaceAndGlideCamera(from);
}

GmVec3 CGameEditPos3D::KeepOnEdge(const GmVec3& point) const
{
    if (!m_Edge) return point;
    const auto& [from, to] = *m_Edge;
    const GmVec3 way = to - from;
    const float squaredLength = SquaredLength(way);
    // Projects the point onto the edge and stops at its ends. For an edge from (1, 2, 3) to (5, 4,
    // 3), the point (3, 5, 3) has the share 14 / 20 = 0.7 and goes to (3.8, 3.4, 3). An edge
    // without length would divide by 0.
    return squaredLength > 0 ? from + way * std::clamp(Dot(point - from, way) / squaredLength, 0.f, 1.f) : from;
}

bool CGameEditPos3D::OnInputEvent(const SInputValue& event)
{
    if (event.Input == Input("_MouseZ") && event.BitsAsReal() != 0) {
        Move(event.BitsAsReal() > 0 ? kCursorRaise : kCursorLower);
        return true;
    }
    const auto key =
        std::ranges::find(kCursorKeys, event.Input, [](const SCursorKey& each) { return Input(each.Key); });
    // Comes before the test for modifiers, so that a release counts even while Shift is down.
    // Letting go of one cursor key ends the repeat of all of them.
    if (key != std::end(kCursorKeys) && !event.Value) {
        ReleaseKeys();
        return false;
    }
    if (!event.Value || IsInputHeld(Input("_LShift")) || IsInputHeld(Input("_LMenu")) ||
        IsInputHeld(Input("_LControl")))
        return false;
    if (key == std::end(kCursorKeys)) return ChangeStep(event);
    m_HeldKeys |= 1u << (key - kCursorKeys);
    m_PressTime = GetFrameTime();
    Move(key->Way);
    return true;
}

bool CGameEditPos3D::ChangeStep(const SInputValue& event)
{
    // The x step stands for all three, which are set alike below. With a MaxStep of 8 the steps go
    // 1, 2, 4, 8; then 8 < 8 fails and the event is left to other code.
    const float step = CursorStepSize.x;
    if (event.Input == Input("_NumpadMultiply") && m_FinenessLevel > 0 && step < m_Host.MaxStep)
        --m_FinenessLevel;
    else if (event.Input == Input("_NumpadDivide") && m_FinenessLevel + 1 < std::size(kCursorLevels) &&
             step > m_Host.MinStep)
        ++m_FinenessLevel;
    else
        return false;
    const float wanted = kCursorLevels[m_FinenessLevel].Step;
    CursorStepSize = { wanted, wanted, wanted };
    Rebuild();
    return true;
}

// Returns the direction of a key in the space of the edited object. While the grid is horizontal, left, right, forward
// and back follow the view of the camera, however the object is turned.
GmVec3 CGameEditPos3D::GetWay(u32 direction) const
{
    const float sign = direction % 2 ? -1 : 1;
    const u32 axis = direction / 2;
    GmVec3 way;
    way[axis] = sign;
    if (axis == 1 || ActiveAxis != 1 || !m_Host.Camera) return way;
    const float yaw = m_Host.Camera->GetOrbitKey().Yaw;
    // The transpose of a rotation is its inverse, so this turns the view direction into the
    // object's space.
    GmVec3 forward = GmVec3{ std::sin(yaw), 0, std::cos(yaw) }.MultMat3Transposed(m_Host.Placement);
    // Keeps the stronger of x and z, so that a step follows one axis. At yaw 1.6 and with an
    // unturned object, forward is about (1, 0, -0.03) and becomes +x, or -x for kCursorBack.
    forward = std::fabs(forward.x) > std::fabs(forward.z) ? GmVec3{ std::copysign(sign, forward.x * sign), 0, 0 }
                                                          : GmVec3{ 0, 0, std::copysign(sign, forward.z * sign) };
    return axis == 2 ? forward : Cross({ 0, 1, 0 }, forward);
}

void CGameEditPos3D::Move(u32 direction)
{
    const GmVec3 way = GetWay(direction);
    if (const auto position = m_Edge ? FindStepOnEdge(way) : FindStep(way)) PlaceOnPoint(*position);
}

std::optional<GmVec3> CGameEditPos3D::FindStep(const GmVec3& way) const
{
    const GmVec3 position = Pos3D + Scaled(way, CursorStepSize);
    const auto getWayBack = [this](const GmVec3& from) { return Max({}, Min(from, m_Host.Size)) - from; };
    // The way from the new position back into the bounds. A cursor that is outside of the bounds may move if it does
    // not get farther away from them.
    const GmVec3 wayBack = getWayBack(position);
    // Inside the bounds the way back is zero, give or take rounding. With a Size of 8 and the
    // cursor at x = -2, a step up keeps the distance of 2 and is allowed, but one to x = -3 is
    // refused.
    if (PointsAreNearlyEqual(wayBack, {}) || SquaredLength(wayBack) <= SquaredLength(getWayBack(Pos3D)))
        return position;
    return {};
}

// Returns the next place of a cursor that is bound to an edge: about one step further, where the edge crosses the grid.
// Returns nothing if the edge does not reach so far.
std::optional<GmVec3> CGameEditPos3D::FindStepOnEdge(const GmVec3& way) const
{
    const auto& [from, to] = *m_Edge;
    const GmVec3 sizes = Abs(way);
    const u32 axis = GmArgMax({ &sizes.x, 3 });
    const float step = CursorStepSize[axis];
    // Grid lines count from the object's origin here, without `m_ShiftBeforeSnap`. On an edge from
    // (1, 2, 3) to (5, 4, 3), a step of 1 up from the start aims at y = 3, halfway along, which
    // gives (3, 3, 3).
    const float wanted = step * std::nearbyint((Pos3D[axis] + way[axis] * step) / step);
    const auto [low, high] = std::minmax({ from[axis], to[axis] });
    // An edge at right angles to the axis would divide by 0 below. The negated test also refuses
    // the NaN that a step of 0 leads to.
    if (low == high || !(wanted >= low && wanted <= high)) return {};
    return from + (to - from) * ((wanted - from[axis]) / (to[axis] - from[axis]));
}

void CGameEditPos3D::Update()
{
    // After the delay each call moves one step, so the speed follows the frame rate. The test for
    // held keys also keeps the index inside the table, as `countr_zero` of 0 is 32.
    if (m_HeldKeys && GetFrameTime() - m_PressTime > kCursorRepeatDelayMs)
        Move(kCursorKeys[std::countr_zero(m_HeldKeys)].Way);
    if (!VisualCursor || !m_Host.Camera) return;
    VisualCursor->SetLocation({ {}, Pos3D });
    constexpr std::array<std::array<u32, 3>, 3> kStepOrders = { { { 2, 2, 1 }, { 0, 1, 2 }, { 0, 2, 1 } } };
    for (u32 axis = 0; axis < 3; ++axis) {
        const float step = CursorStepSize[kStepOrders[ActiveAxis % 3][axis]];
        CursorOffset[axis] = std::fmod(float(kCursorLevels[m_FinenessLevel].GridCount) * step, step) - step;
    }

    SCameraDesc camera;
    m_Host.Camera->GetDesc(&camera);
    const GmVec3 eye = GmVec3(camera.Location.Transl).InverseTransform(m_Host.Placement);
    const float distance = m_Host.Camera->GetOrbitKey().Distance;
    const bool isCameraBelowCursor = eye[ActiveAxis] < Pos3D[ActiveAxis];
    // The lift that `Rebuild` works into the lines and the grid depends on these two values, so a
    // change of either makes them stale.
    if (isCameraBelowCursor != m_IsCameraBelowCursor || distance != m_CameraDistance) {
        m_IsCameraBelowCursor = isCameraBelowCursor;
        m_CameraDistance = distance;
        Rebuild();
    }
}

GmVec3 CGameEditPos3D::GetGridNormal() const
{
    GmVec3 axis;
    axis[ActiveAxis % 3] = 1;
    return axis;
}

// Switches the whole toy, while `SetCursorVisible` sets a flag on the tree inside it. The cursor
// shows only if both are on.
void CGameEditPos3D::Show()
{
    if (ToyCursor) ToyCursor->SetIsVisible(true);
}

void CGameEditPos3D::Hide()
{
    if (ToyCursor) ToyCursor->SetIsVisible(false);
}

// `Rebuild` skips a hidden cursor, so showing it again also brings in steps and colours that
// changed meanwhile.
void CGameEditPos3D::SetCursorVisible(bool isVisible)
{
    m_IsCursorVisible = isVisible;
    Rebuild();
}

void CGameEditPos3D::SetStateColour(const GmVec4& colour)
{
    ColorGridLines = ColorAxisX = ColorAxisY = ColorAxisZ = colour;
    ColorGradationX = ColorGradationY = ColorGradationZ = colour;
    Rebuild();
}

void CGameEditPos3D::SetAlphaGridPlane(float alpha)
{
    ColorGridPlane.w = alpha;
    Rebuild();
}

void CGameEditPos3D::SetAlphaGroundLines(float alpha)
{
    ColorGroundLines.w = alpha;
    Rebuild();
}

void CGameEditPos3D::SetAlphaGroundPlane(float alpha)
{
    ColorGroundPlane.w = alpha;
    Rebuild();
}

void CGameEditPos3D::Rebuild()
{
    if (!VisualCursor) return;
    VisualCursor->Flags.IsVisible = m_IsCursorVisible;
    if (!m_IsCursorVisible) return;
    // The grid is lifted a little towards the camera, so that faces at the same place do not hide it.
    const float lift = std::sqrt(std::max(0.f, m_CameraDistance)) * (m_IsCameraBelowCursor ? -0.005f : 0.005f);
    // At a camera distance of 16 the lift is 4 * 0.005 = 0.02, or -0.02 from below.
    BuildAxes(lift);
    BuildGridPlane(lift);
    VisualCursor->UpdateBBox();

    const float blockSize = g_CellGeometry.SquareSize;
    m_GroundPlane->SetQuadColor(ColorGroundPlane);
    m_GroundPlane->SetQuadShaderColor(ColorGroundPlane);
    m_GroundPlane->SetLineColor(ColorGroundLines);
    m_GroundPlane->SetPlane({ .Plane = CPlugTreeVisualPlane::XZ,
                              .FacesAgainstNormal = false,
                              .Size = { blockSize, blockSize },
                              .Step = { CursorStepSize.x, CursorStepSize.z } });
    VisualGround->UpdateBBox();
}

void CGameEditPos3D::BuildAxes(float lift)
{
    const u32 count = kCursorLevels[m_FinenessLevel].GridCount;
    const std::array axes = { ColorAxisX, ColorAxisY, ColorAxisZ };
    const std::array gradations = { ColorGradationX, ColorGradationY, ColorGradationZ };
    const auto addLine = [&](u32 axis, GmVec3 middle, float halfLength, const GmVec4& colour) {
        GmVec3 half;
        half[axis] = halfLength;
        // A lift would only slide the vertical line along itself.
        if (axis != 1) middle.y += lift;
        VisualCursorAxes->AddLine(middle - half, middle + half, colour);
    };
    VisualCursorAxes->Clear();
    for (u32 axis = 0; axis < 3; ++axis) {
        const float length = CursorStepSize[axis] * float(count);
        addLine(axis, {}, length, axes[axis]);
        for (s32 i = -s32(count); ShowAxisGradations && i <= s32(count); ++i) {
            GmVec3 middle;
            middle[axis] = float(i) * CursorStepSize[axis];
            // Marks are horizontal lines, one for a place on x or z and two for a place on y. The
            // place 0 gets none, because the axes themselves cross there.
            for (const u32 along : { 0u, 2u })
                if (i && along != axis) addLine(along, middle, length * GradationLength, gradations[axis]);
        }
    }
    VisualCursorAxes->MarkChanged();
    VisualCursorAxes->ComputeBBox();
}

void CGameEditPos3D::BuildGridPlane(float lift)
{
    // For each `ActiveAxis`, the two axes along which the grid extends.
    constexpr std::array<std::array<u32, 2>, 3> kSides = { { { 2, 1 }, { 0, 2 }, { 0, 1 } } };
    const auto [u, v] = kSides[ActiveAxis % 3];
    const GmVec2 step{ CursorStepSize[u], CursorStepSize[v] };
    const GmVec2 full = step * (2 * float(kCursorLevels[m_FinenessLevel].GridCount));
    const GmVec2 size = GridDisplayType == EGridDisplay::SmallPlane ? step * 2 : full;
    m_GridPlane->SetQuadColor(ColorGridPlane);
    m_GridPlane->SetQuadShaderColor(ColorGridPlane);
    m_GridPlane->SetLineColor(ColorGridLines);
    // The cast relies on the planes being numbered by their normals x, y, z. Outside of Classic
    // the step equals the size, so the plane is a single cell.
    m_GridPlane->SetPlane({ .Plane = CPlugTreeVisualPlane::EPlane(ActiveAxis % 3),
                            .FacesAgainstNormal = m_IsCameraBelowCursor,
                            .Size = size,
                            .Step = GridDisplayType == EGridDisplay::Classic ? step : size,
                            .QuadOffset = 0 });
    GmVec3 before;
    before[ActiveAxis % 3] = lift;
    m_GridPlane->SetLocation({ {}, before });
}
