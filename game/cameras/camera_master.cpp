/*
 * Keeps a list of cameras, chooses what is shown, and blends two views while a switch runs. Switch
 * records both sides and makes the destination current at once. In each frame, Update moves the
 * cameras first, then UpdateSwitch blends their new views into m_SwitchDesc, which GetCameraState
 * hands out until EndSwitch. Cameras are named by their index in ManagedCams, and an index beyond
 * the list stands for no camera.
 */
#include "game/cameras/camera_master.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameControlCameraMaster) = {
    .ClassId = 0x03040000,
    .Factory = MwNew<CGameControlCameraMaster>,
    .Members = {
        NODE(ManagedCams, CGameControlCamera, .Access = kReadWrite | kAdd | kRemove),
        VALUE(CGameControlCameraEffectGroup*, GlobalEffects, .Access = kRead, GET(GetGlobalEffects)),
        FIELD(CurrentCam, .Access = kRead),
        FIELD(IsSwitching, .Access = kRead),
        FIELD(DefaultCameraId),
    },
};
// clang-format on

SCameraDesc CGameControlCameraMaster::SViewWithCam::GetDesc() const
{
    // A fixed view is returned as it is. A camera is asked each time, so the blend follows it
    // while it moves.
    SCameraDesc desc = View.Desc;
    if (Cam) Cam->GetDesc(&desc);
    return desc;
}

void CGameControlCameraMaster::Clear()
{
    // Comes before the list is emptied, because CurrentCam would otherwise name whichever camera
    // takes that index next.
    Deactivate();
    FixedDesc = {};
    ManagedCams.clear();
    GlobalEffects->Reset();
}

void CGameControlCameraMaster::Shutdown()
{
    GlobalEffects->Uninstall();
    Clear();
}

bool CGameControlCameraMaster::Switch(const SCamOrFixedView& fromView, const SCamOrFixedView& toView, u32 durationMs)
{
    // Both sides are looked up before anything changes, so that a failed switch leaves all as it
    // was.
    const SViewWithCam from = GetViewWithCam(fromView), to = GetViewWithCam(toView);
    if (from.IsGone() || to.IsGone()) return false;
    // A duration of 0 cuts to the new view and drops a running blend. A camera needs no blend to
    // itself, but two fixed views both have a null Cam, so IsFixed is checked as well.
    if (durationMs == 0)
        EndSwitch();
    else if (from.Cam != to.Cam || toView.IsFixed) {
        m_IsChained = std::exchange(IsSwitching, true);
        if (m_IsChained) {
            // Must be copied before the next step overwrites m_SwitchDesc.
            m_ChainStart = m_SwitchDesc;
            // If the shown view is at x = 5 and the camera at x = 8, the offset is -3. When the
            // camera gets to 10, the start has moved to 7.
            m_ChainOffsetFromCamera = m_ChainStart.Location.Transl - from.GetDesc().Location.Transl;
        } else
            m_SwitchDesc = from.GetDesc();
        m_From = from;
        m_To = to;
        m_Duration = float(durationMs) * 0.001f;
        m_Elapsed = 0;
    }
    // Comes before Show, so that a switch from a camera to itself leaves it active.
    if (from.Cam) from.Cam->SetIsActive(false);
    Show(to);
    return true;
}

void CGameControlCameraMaster::Show(const SViewWithCam& next)
{
    CurrentCam = next.View.IsFixed ? kNoCam : next.View.Cam;
    HasFixedDesc = next.View.IsFixed;
    if (HasFixedDesc) FixedDesc = next.View.Desc;
    if (next.Cam) next.Cam->SetIsActive(true);
}

bool CGameControlCameraMaster::SwitchToCamera(u32 index, u32 durationMs)
{
    // If neither a camera nor a fixed view is shown, there is nothing to blend from, so the
    // duration is ignored and the camera appears at once.
    if (CurrentCam != kNoCam) return Switch(CurrentCam, index, durationMs);
    if (HasFixedDesc) return Switch(FixedDesc, index, durationMs);
    const SViewWithCam next = GetViewWithCam(index);
    if (next.IsGone()) return false;
    Show(next);
    return true;
}

void CGameControlCameraMaster::EndSwitch()
{
    IsSwitching = false;
    // Also lets go of the two cameras, which the switch has held.
    m_From = m_To = {};
}

void CGameControlCameraMaster::Deactivate()
{
    EndSwitch();
    CurrentCam = kNoCam;
    HasFixedDesc = false;
}

void CGameControlCameraMaster::Update(u32 timeMs, float period)
{
    GlobalEffects->Update(timeMs, period);
    // Both sides of a switch are updated, because the blend reads both. The references hold the
    // cameras, even if an update changes the list.
    const CMwNodRef<CGameControlCamera> current = GetCurrentCam(), former = IsSwitching ? m_From.Cam : nullptr;
    for (const auto& cam : { current, former })
        if (cam && !cam->SkipsNextUpdate) cam->Update(timeMs, period);
    // Neither the player nor a film sees the other cameras now. When one of them is shown again, it begins anew.
    for (const auto& cam : ManagedCams)
        if (cam && !std::exchange(cam->SkipsNextUpdate, false) && cam != current) cam->SetIsActive(false);
}

void CGameControlCameraMaster::UpdateSwitch(float period)
{
    if (!IsSwitching || !StepSwitchAndCheckEnd(period)) return;
    if (period < 0) { // time has run back to the beginning of the switch
        if (m_To.Cam) m_To.Cam->SetIsActive(false);
        // The copy holds the view and its camera during the call, whatever happens to m_From.
        Show(SViewWithCam(m_From));
    }
    EndSwitch();
}

// Moves a switch between two views on by `period`, or back if it is negative. Returns true when the switch has come to
// its end, or back to its beginning.
bool CGameControlCameraMaster::StepSwitchAndCheckEnd(float period)
{
    if (m_From.IsGone() || m_To.IsGone()) return true;
    // Limited at both ends, because the period may be negative. The duration is above 0, since
    // Switch starts no blend for 0 ms: 0.5 of 2 seconds gives t = 0.25.
    m_Elapsed = std::clamp(m_Elapsed + period, 0.f, m_Duration);
    const float t = m_Elapsed / m_Duration;

    SCameraDesc from = m_From.GetDesc();
    // The start of a chained switch is itself a blend. At t = 0 it is the view that was shown when
    // the switch began, so nothing jumps, and it glides to the view of m_From as t grows.
    if (m_IsChained) {
        m_ChainStart.Location.Transl = from.Location.Transl + m_ChainOffsetFromCamera;
        from.SetInterpolated(m_ChainStart, SCameraDesc(from), t);
    }
    m_SwitchDesc.SetInterpolated(from, m_To.GetDesc(), t);
    // At t = 0 the direction matters: a new switch with a period of 0, as in a pause, must not end
    // at once.
    return t >= 1 || (t <= 0 && period < 0);
}

bool CGameControlCameraMaster::GetCameraState(SGameCameraState* state) const
{
    const CGameControlCamera* const cam = GetCurrentCam();
    const bool isShown = IsSwitching || cam || HasFixedDesc;
    if (IsSwitching)
        state->Desc = m_SwitchDesc;
    else if (cam)
        cam->GetCameraState(state);
    else {
        *state = {};
        if (HasFixedDesc) state->Desc = FixedDesc;
    }
    // Also changes a fixed view and a blend, which no camera has worked on here.
    ApplyGlobalEffects(state);
    return isShown;
}

bool CGameControlCameraMaster::OnInputEvent(const SInputValue& event)
{
    // Holds the camera during the call, in case the event removes it from the list.
    const CMwNodRef<CGameControlCamera> cam = GetCurrentCam();
    return cam && cam->OnInputEvent(event);
}

CGameControlCamera* CGameControlCameraMaster::GetCam(u32 index) const
{
    return index < ManagedCams.size() ? ManagedCams[index].Get() : nullptr;
}

u32 CGameControlCameraMaster::IndexOfCamById(CMwId id) const
{
    // The first camera with the id wins. Without a match the result is kNoCam, which GetCam turns
    // into null.
    if (id == kDefaultCam) id = DefaultCameraId;
    const auto found = std::ranges::find_if(ManagedCams, [id](const auto& cam) { return cam && cam->Id == id; });
    return found == ManagedCams.end() ? kNoCam : u32(found - ManagedCams.begin());
}

void CGameControlCameraMaster::ResetAllCams()
{
    for (const CMwNodRef<CGameControlCamera>& cam : ManagedCams)
        if (cam) cam->Reset();
}

void CGameControlCameraMaster::ApplyGlobalEffects(SGameCameraState* state) const { GlobalEffects->Apply(state); }

void CGameControlCameraMaster::RestartGlobalEffects()
{
    // Install alone would not tell the effects that they had stopped. It also resets each shake in
    // the group.
    if (GlobalEffects->GetIsInstalled()) GlobalEffects->Uninstall();
    GlobalEffects->Install();
}
