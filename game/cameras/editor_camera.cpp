/*
 * Moves an editor camera on an orbit around `TargetedPosition`, given by a distance and two angles
 * in radians. Input and setters change these values, and `UpdateLocation` folds and clamps the
 * angles and turns them into `m_Desc.Location`, so a change is not seen before it runs. Mouse
 * drags and the wheel act at once in `OnInputEvent`. Quarter turns, auto pans and scrolling at the
 * border only set a goal or a start time, and `Update` moves them on frame by frame.
 */
#include "game/cameras/editor_camera.h"

#include "core/gm/gm_real.h"
#include "game/cameras/user_input.h"
#include "input/clicks.h"

// clang-format off
MW_CLASS_TABLE(CGameControlCameraEditorOrbital) = {
    .ClassId = 0x03125000,
    .Factory = MwNew<CGameControlCameraEditorOrbital>,
    .Members = {
        FIELD(CurrentVAngle),
        FIELD(CurrentHAngle),
        FIELD(CameraToTargetDistance),
        FIELD(TargetedPosition),
        FIELD_AS(MinDistance, m_Limits.MinDistance),
        FIELD_AS(MaxDistance, m_Limits.MaxDistance),
        FIELD_AS(MinVAngle, m_Limits.MinVAngle),
        FIELD_AS(MaxVAngle, m_Limits.MaxVAngle),
        FIELD(DestinationHAngle),
        FIELD(ParamTurnCameraDistance_X),
        FIELD(ParamTurnCameraDistance_Y),
        FIELD(ParamScrollHoldTime),
        FIELD(ParamScrollRepeatTime),
        FIELD(ParamScrollAreaStart),
        FIELD(ParamScrollAreaMax),
        FIELD(ParamScrollLowerLimitStart),
        FIELD(ParamScrollLowerLimitEnd),
        FIELD(ParamScrollSpeed0),
        FIELD(ParamScrollSpeed1),
        FIELD(ParamPanDistance),
        FIELD(ParamPanMinimum),
        FIELD(ParamRotationSpeed),
        FIELD(ParamAutopanTime),
        FIELD(ParamZoomPower),
        FIELD(ParamZoomClosePower),
        FIELD(ParamZoomDistanceClose),
        FIELD(ParamCameraBaseRaiseTime),
    },
};
// clang-format on

constexpr float kQuarter = kPi / 2, kMaxHAngle = 3 * kQuarter, kSameAngle = 1e-5f;

auto CGameControlCameraEditorOrbital::GetLimitsAroundObject(float maxDistance, float defaultDistance) -> SLimits
{
    // This is 95% of a quarter turn, or 85.5 degrees, so with these limits the eye doesn't get
    // right above or below the object.
    constexpr float kMaxVAngle = 1.4922565f;
    return { .MinDistance = 1,
             .MaxDistance = maxDistance,
             .DefaultDistance = defaultDistance,
             .MinVAngle = -kMaxVAngle,
             .MaxVAngle = kMaxVAngle,
             .DefaultHAngle = 1.0210177f };
}

void CGameControlCameraEditorOrbital::SetLimits(const SLimits& limits)
{
    m_Limits = limits;
    // A distance of -1 means that the camera has no place yet. Later calls change the limits but
    // keep the view; the next `ZoomStep` clamps the distance, and the next `UpdateLocation` the
    // angle.
    if (CameraToTargetDistance != -1) return;
    CurrentHAngle = limits.DefaultHAngle;
    CurrentVAngle = limits.DefaultVAngle;
    CameraToTargetDistance = limits.DefaultDistance;
    UpdateLocation();
}

void CGameControlCameraEditorOrbital::SetTopViewMode()
{
    m_IsTopView = true;
    Fov = 10, NearZ = 1, FarZ = 100000000;
    CurrentHAngle = 5.4977875f, CurrentVAngle = 1.1780972f;
    UpdateLocation();
}

void CGameControlCameraEditorOrbital::SetPerspectiveMode()
{
    m_IsTopView = false;
    Fov = 60, NearZ = 1, FarZ = 100000000;
    CurrentHAngle = 0, CurrentVAngle = 0.70685834f;
    CameraToTargetDistance = 250;
    UpdateLocation();
}

void CGameControlCameraEditorOrbital::StepViewHeight(float way)
{
    // The top view has its eye at sin(`CurrentVAngle`) * distance above the target, so a longer
    // distance raises it. Otherwise a step is 9 degrees, between 9 and 90, and `UpdateLocation`
    // also applies `m_Limits`.
    if (m_IsTopView)
        CameraToTargetDistance += way * 20;
    else
        CurrentVAngle = ClampReal(CurrentVAngle + way * 0.15707964f, kPi / 20, kPi / 2);
    UpdateLocation();
}

void CGameControlCameraEditorOrbital::SetTargetedPosition(const GmVec3& position)
{
    // Only x and z have limits, and `SetTargetedPositionAndUpdate` goes past them. The caller has
    // to run `UpdateLocation`, as `MoveTarget` does.
    TargetedPosition = { ClampReal(position.x, m_Limits.TargetMinX, m_Limits.TargetMaxX), position.y,
                         ClampReal(position.z, m_Limits.TargetMinZ, m_Limits.TargetMaxZ) };
}

void CGameControlCameraEditorOrbital::SetTargetedPositionAndUpdate(const GmVec3& position)
{
    TargetedPosition = position;
    UpdateLocation();
}

SCameraOrbitalKey CGameControlCameraEditorOrbital::GetOrbitKey() const
{
    return { CameraToTargetDistance, CurrentHAngle, CurrentVAngle, TargetedPosition };
}

void CGameControlCameraEditorOrbital::SetFromOrbitKey(const SCameraOrbitalKey& key)
{
    CameraToTargetDistance = key.Distance;
    // With the destination at the new angle, a turn under way ends in the next `Update`; a drag
    // under way goes on from the new angles.
    CurrentHAngle = m_RotateStartHAngle = DestinationHAngle = key.Yaw;
    CurrentVAngle = m_RotateStartVAngle = key.Pitch;
    TargetedPosition = key.Target;
    ExtraBackDistance = 0;
    UpdateLocation();
}

// Brings `CurrentHAngle` below three quarters of a turn, because three quarters to one side are one quarter to the
// other. `DestinationHAngle` changes by the same angle, so that a turn of the camera goes on as before.
void CGameControlCameraEditorOrbital::FoldHAngle()
{
    // NaN or infinity can't be folded and would spoil the location in each later frame, so both
    // angles start again at 0.
    if (!std::isfinite(CurrentHAngle)) CurrentHAngle = DestinationHAngle = 0;
    const float size = std::fabs(CurrentHAngle);
    if (size < kMaxHAngle - kSameAngle) return;
    // An angle of -5 has the size 5, which becomes 5 - 6.283 = -1.283; with the sign put back it
    // is 1.283, the same direction as -5.
    float folded = WrapRealToRange(size, -kQuarter, kMaxHAngle);
    if (std::fabs(folded + kQuarter) < kSameAngle || kMaxHAngle - folded < kSameAngle) folded = -kQuarter;
    folded = std::copysign(1.f, CurrentHAngle) * folded;
    DestinationHAngle += folded - CurrentHAngle;
    CurrentHAngle = folded;
}

void CGameControlCameraEditorOrbital::UpdateLocation()
{
    FoldHAngle();
    CurrentVAngle = ClampReal(CurrentVAngle, m_Limits.MinVAngle, m_Limits.MaxVAngle);
    GmVec3 eye = TargetedPosition;
    eye.y += std::sin(CurrentVAngle) * CameraToTargetDistance;
    if (!m_IsTopView) {
        // `ExtraBackDistance` moves the eye back on the level, without raising it.
        const float back = ExtraBackDistance + std::cos(CurrentVAngle) * CameraToTargetDistance;
        eye.x -= std::sin(CurrentHAngle) * back;
        eye.z -= std::cos(CurrentHAngle) * back;
    }
    m_Desc.Location = { GmMat3().RotateX(CurrentVAngle).RotateY(CurrentHAngle), eye };
}

void CGameControlCameraEditorOrbital::StartAutoPan(const GmVec3& destination)
{
    m_PanDestination = destination;
    m_IsAutoPanning = true;
    // `ParamAutopanTime` works as a rate: with 2, a way of 30 m is covered at 60 m/s, and a longer
    // way also takes half a second.
    m_AutoPanSpeed = Length(TargetedPosition - destination) * ParamAutopanTime;
}

void CGameControlCameraEditorOrbital::Turn(int way)
{
    FoldHAngle();
    const float quarters = CurrentHAngle / kQuarter, same = kSameAngle / kQuarter;
    // Goes to the next multiple of a quarter, counted from where the camera is now: from 0.3, a
    // positive way leads to 1.571, another to 0. `same` helps an angle just short of a quarter,
    // which would otherwise turn by almost nothing.
    DestinationHAngle = kQuarter * (way > 0 ? std::floor(quarters + same) + 1 : std::ceil(quarters - same) - 1);
    m_IsTurning = true;
}

u32 CGameControlCameraEditorOrbital::GetQuadrant()
{
    FoldHAngle();
    const int quarters = int(std::floor(CurrentHAngle / kQuarter + 0.5f));
    // The quadrants count against the angle: a quarter turn gives 3, minus a quarter gives 1. The
    // cast to unsigned lets the mask wrap negative numbers.
    return u32(-quarters) & 3;
}

void CGameControlCameraEditorOrbital::ZoomStep(float way)
{
    const bool isClose = CameraToTargetDistance < ParamZoomDistanceClose;
    // The step depends on the distance: with a power of 0.5, it is 10 at a distance of 100 and 5
    // at 25.
    const float step = std::pow(CameraToTargetDistance, isClose ? ParamZoomClosePower : ParamZoomPower);
    CameraToTargetDistance = ClampReal(CameraToTargetDistance + way * step, m_Limits.MinDistance, m_Limits.MaxDistance);
    UpdateLocation();
}

void CGameControlCameraEditorOrbital::MoveTarget(const GmVec3& way)
{
    SetTargetedPosition(TargetedPosition + GmVec3(way).MultMat3(GmMat3().RotateY(CurrentHAngle)));
    UpdateLocation();
}

// Returns how far the view moves in a second while the pointer is at `pointer`: to the side and ahead, as the camera is
// turned. Both distances are 0 away from the border.
GmVec2 CGameControlCameraEditorOrbital::GetScrollVelocity(GmVec2 pointer) const
{
    const float x = std::fabs(pointer.x), y = pointer.y, side = std::copysign(1.f, pointer.x);
    const float start = ParamScrollAreaStart, max = ParamScrollAreaMax;
    const bool isAtBottom = y <= ParamScrollLowerLimitEnd;
    if (UseSimpleScroll)
        return { x >= max ? side * ParamScrollSpeed1 : 0, float(int(y >= max) - int(isAtBottom)) * ParamScrollSpeed1 };

    // The speed is 0 at the start of the area and `ParamScrollSpeed0` at `max`, but not capped
    // there: with 0.8 and 0.9, a pointer at 1 gives twice that speed.
    const auto getSpeed = [=, this](float depth) { return ParamScrollSpeed0 * (depth - start) / (max - start); };
    // In the band just above the bottom strip, the pointer has to get as far as `max` before the
    // view scrolls sideways.
    const bool isInBand = !isAtBottom && y <= ParamScrollLowerLimitStart;
    return { x >= (isInBand ? max : start) ? side * getSpeed(x) : 0, isAtBottom   ? -ParamScrollSpeed0
                                                                     : y >= start ? getSpeed(y)
                                                                                  : 0 };
}

bool CGameControlCameraEditorOrbital::IsAtBorder(const SCameraUser& user) const
{
    if (!user.Mouse || !user.Mouse->IsInsideWindow) return false;
    const GmVec2 pointer = user.Mouse->PosInViewport;
    return std::max(std::fabs(pointer.x), std::fabs(pointer.y)) >= ParamScrollAreaStart;
}

void CGameControlCameraEditorOrbital::ScrollAtBorder(const SCameraUser& user, float period)
{
    // `OnPointerMove` starts the wait, so scrolling doesn't begin before the pointer moves at the
    // border.
    if (m_ScrollWaitStart == kNotAtBorder) return;
    if (!IsAtBorder(user)) {
        m_IsScrolling = false;
        m_ScrollWaitStart = kNotAtBorder;
        return;
    }
    const u32 now = user.Port->GetInputTime(), waited = now - m_ScrollWaitStart;
    if (!m_IsScrolling) {
        if (waited < ParamScrollHoldTime) return;
        m_IsScrolling = true;
        // The start is not set to `now`, so that time beyond the hold counts for the first step.
        m_ScrollWaitStart += ParamScrollHoldTime;
    } else if (waited > ParamScrollRepeatTime) {
        // After a slow frame, the map scrolls as far as in all the steps that the frame has missed.
        const float seconds = std::max(period, float(ParamScrollRepeatTime) * 0.001f);
        const GmVec2 pointer = user.Mouse->PosInViewport;
        const GmVec2 way = GetScrollVelocity({ ClampReal(pointer.x, -1, 1), ClampReal(pointer.y, -1, 1) }) * seconds;
        MoveTarget({ way.x, 0, way.y });
        // Leaves at most one repeat time over: with 20 ms, a wait of 30 moves the start by 20 and
        // leaves 10; a wait of 100 moves it by 80 and leaves 20. So a slow frame is not followed
        // by a burst of steps.
        m_ScrollWaitStart += std::max(ParamScrollRepeatTime, waited - ParamScrollRepeatTime);
    }
}

void CGameControlCameraEditorOrbital::ResetScroll()
{
    m_IsScrolling = false;
    m_ScrollWaitStart = kNotAtBorder;
    m_PanPointer = m_RotatePointer = { -1, -1 };
}

void CGameControlCameraEditorOrbital::OnPointerMove(const SInputValue& event)
{
    if (event.Input != Input("_MouseX") && event.Input != Input("_MouseY")) return;
    const SCameraUser user;
    if (m_ScrollWaitStart == kNotAtBorder && IsAtBorder(user)) m_ScrollWaitStart = user.Port->GetInputTime();
}

void CGameControlCameraEditorOrbital::PanTo(GmVec2 pointer)
{
    const GmVec2 way = m_PanPointer - pointer;
    // A drag moves the map further when seen from far away: with squares of 32, a distance of 300
    // gives just `ParamPanDistance`. `ParamPanMinimum` keeps close views moving.
    const float speed = std::max(ParamPanMinimum, CameraToTargetDistance / (m_SquareSize * 9.375f) * ParamPanDistance);
    const bool isBelow = m_Desc.Location.Transl.y < TargetedPosition.y;
    m_PanPointer = pointer;
    MoveTarget({ speed * way.x, 0, speed * (isBelow ? -way.y : way.y) });
}

bool CGameControlCameraEditorOrbital::OnInputEvent(const SInputValue& event)
{
    const SCameraUser user;
    const SInputDesc* const input = AsSingleClick(event).Input;
    if (!user.Mouse) return false;
    const GmVec2 pointer = user.Mouse->PosInViewport;
    const bool isInside = std::max(std::fabs(pointer.x), std::fabs(pointer.y)) <= 1.01f;
    const bool isPressed = isInside && event.Value != 0; // letting a button go ends a drag, even outside the view
    // Buttons come before the check of `isInside`, or a release outside the view would leave the
    // drag on.
    if (input == Input("_MouseButLeft")) {
        m_IsPanning = isPressed;
        if (isPressed) m_PanPointer = pointer;
    } else if (event.Input == Input("_MouseButRight")) {
        m_IsRotating = isPressed;
        if (!isPressed) return false;
        m_RotatePointer = pointer;
        m_RotateStartHAngle = CurrentHAngle;
        m_RotateStartVAngle = CurrentVAngle;
    } else if (!isInside) {
        return false;
    } else if (event.Input == Input("_MouseX") || event.Input == Input("_MouseY")) {
        if (m_IsRotating)
            RotateTo(pointer);
        else if (m_IsPanning)
            PanTo(pointer);
    } else if (event.Input == Input("_MouseZ") && std::fabs(event.BitsAsReal()) > 0.01f) {
        ZoomStep(event.BitsAsReal() > 0 ? -1 : 1);
        // Only the wheel uses the event up; clicks and drags return false.
        return true;
    }
    return false;
}

void CGameControlCameraEditorOrbital::RotateTo(GmVec2 pointer)
{
    const GmVec2 way = pointer - m_RotatePointer;
    // Counted from the start of the drag, unlike in `PanTo`: a pointer `ParamTurnCameraDistance_X`
    // further right gives half a turn, however many events it took.
    CurrentHAngle = m_RotateStartHAngle + way.x / ParamTurnCameraDistance_X * kPi;
    CurrentVAngle = m_RotateStartVAngle - way.y / ParamTurnCameraDistance_Y * kQuarter;
    UpdateLocation();
}

void CGameControlCameraEditorOrbital::Update(u32, float period)
{
    if (m_IsTurning) ContinueTurn(period);
    if (m_IsAutoPanning) ContinueAutoPan(period);
    ScrollAtBorder({}, period);
    UpdateLocation();
}

void CGameControlCameraEditorOrbital::ContinueTurn(float period)
{
    const float way = DestinationHAngle - CurrentHAngle, step = ParamRotationSpeed * period;
    // The last step lands on the destination instead of beyond it: with a step of 0.3 and 0.2 to
    // go, the turn ends.
    m_IsTurning = std::fabs(way) > step;
    CurrentHAngle = m_IsTurning ? CurrentHAngle + std::copysign(step, way) : DestinationHAngle;
}

void CGameControlCameraEditorOrbital::ContinueAutoPan(float period)
{
    GmVec3 way = m_PanDestination - TargetedPosition;
    const float step = m_AutoPanSpeed * period;
    // The length is compared first, because `Normalize` makes it 1.
    m_IsAutoPanning = Length(way) > step && way.Normalize();
    TargetedPosition = m_IsAutoPanning ? TargetedPosition + way * step : m_PanDestination;
}
