/*
 * Decides which camera of a player's set is on screen. A key press goes through OnInputEvent to
 * SelectCameraType, which records the choice for the slot and switches at once, and
 * ShowChosenCamera applies that choice again in each frame. Both ask GetWantedCamIndex, where
 * ForcedCamIndex comes before the choice. SetCameraSet has to come first, because cameras are
 * found by their places in the set.
 */
#include "game/players/terminal.h"

#include "game/cameras/free_camera.h"
#include "game/play_actions.h"
#include "game/players/player_inputs.h"
#include "input/engine.h"
#include "input/keys.h"
#include "scene/pocs/camera.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameTerminal) = {
    .ClassId = 0x03003000,
    .Members = {
        NODE(ControlledPlayer, CGamePlayer, .Access = kRead),
        NODE(CameraSet, CGamePlayerCameraSet, SET(SetCameraSet)),
        NODE(MediaClipPlayer, CGameCtnMediaClipPlayer, .Access = kRead),
        METHOD(GetNextWantedCameraType, "Type"),
        METHOD(GetNextWantedCameraTarget, "Target"),
        FIELD(SpectatorCameraType),
        FIELD(SpectatorCameraTarget),
    },
};
// clang-format on

void CGameTerminal::SetCameraSet(CGamePlayerCameraSet* set)
{
    CameraSet = set;
    SpectatorCamIndex = FreeCamIndex = kNoCam;
    // An empty set must stop here: GetCamCount() - 1 would wrap around, and place 0 would name a
    // camera that does not exist.
    if (!set || set->GetCamCount() == 0) {
        for (SChoice& choice : m_Choices) choice.Index = kNoCam;
        return;
    }
    // Earlier ids win, wherever their cameras stand in the set.
    const auto firstOf = [set](std::initializer_list<CMwId> ids, u32 otherwise) {
        for (const CMwId id : ids)
            if (const u32 index = set->IndexOfCamById(id); index != kNoCam) return index;
        return otherwise;
    };
    // Without a free camera the last one takes its part. A set of first and third person gives 1
    // for both indices.
    FreeCamIndex = firstOf({ kCameraFree }, set->GetCamCount() - 1);
    SpectatorCamIndex = firstOf({ kCameraSpectator, kCameraThirdPerson }, 0);
}

void CGameTerminal::SetWantedCameraType(ESlot slot, u32 type)
{
    // Has to be worked out before the choice is overwritten below.
    const bool isChosenAgain = slot == kPlaying && type == kFreeCamType && m_Choices[slot].Type == type;
    // Choosing the free camera again while playing flips the flag, so repeated presses give true,
    // false, true. Other choices set it to true.
    KeysMoveFreeCam = !isChosenAgain || !KeysMoveFreeCam;
    m_Choices[slot] = { .Type = type };
    if (!CameraSet || type == kNoCamType) return;
    const auto found = std::ranges::find(CameraSet->CamTypes, type);
    // A type's place in CamTypes is also the place of its camera. With { 1, 7, 2 }, type 2 gives
    // index 2, while type 3 keeps kNoCam.
    if (found != CameraSet->CamTypes.end()) m_Choices[slot].Index = u32(found - CameraSet->CamTypes.begin());
}

bool CGameTerminal::SelectCameraType(ESlot slot, u32 type, bool alignFree)
{
    SetWantedCameraType(slot, type);
    // A forced camera is returned here whatever the type, but the choice stays recorded for later.
    const u32 index = GetWantedCamIndex(slot);
    if (!CameraSet || index == kNoCam) return false;
    ShowCamera(index, alignFree);
    return true;
}

void CGameTerminal::ShowCamera(u32 index, bool alignFree)
{
    // CameraSet must not be null here; both callers check it.
    const CGameControlCamera* const former = CameraSet->GetCurrentCam();
    CameraSet->SwitchTo(index);
    const CGameControlCamera* const current = CameraSet->GetCurrentCam();
    // Aligns only on a real switch. ShowChosenCamera comes here in each frame, and aligning every
    // time would undo the player's flight.
    if (alignFree && current != former && current && current->Id == kCameraFree) AlignFreeCamera(-1);
}

void CGameTerminal::ShowChosenCamera(ESlot slot, bool isFree)
{
    if (!CameraSet || CameraSet->GetCamCount() == 0) return;
    // Reads what the previous frame stored and stores the present state in one step.
    const bool wasWatching = std::exchange(m_IsWatching, slot == kWatching);
    u32 index = GetWantedCamIndex(slot);
    if (m_IsWatching && ForcedCamIndex == kNoCam && (isFree || index == FreeCamIndex || index == kNoCam))
        index = isFree ? FreeCamIndex : SpectatorCamIndex;
    else if (index == kNoCam && wasWatching)
        index = CameraSet->IndexOfCamById(kDefaultCam);
    if (index != kNoCam) ShowCamera(index, true);
    CGameControlCameraFree* const flown = FindFreeCamera();
    if (flown && flown->GetIsActive() && GameCamera) flown->SetDragView(GameCamera->SceneCamera->GetHmsCamera());
}

CGameControlCameraFree* CGameTerminal::FindFreeCamera() const
{
    return NodAs<CGameControlCameraFree>(CameraSet ? CameraSet->FindCamById(kCameraFree) : nullptr);
}

void CGameTerminal::AlignFreeCamera(float distance)
{
    CGameControlCameraFree* const free = FindFreeCamera();
    if (!free || !GameCamera || !GameCamera->SceneCamera) return;
    const SHmsCameraDesc seen = GameCamera->SceneCamera->GetCameraDesc(true, true);
    SCameraFreeKey eye;
    eye.SetFromLocation(seen.Location);
    // A negative distance moves the eye back along the view's Z axis, as the -1 in ShowCamera
    // does.
    eye.Position += seen.Location.GetAxisZ() * distance;
    // Keeps the horizon level even if the former view was tilted.
    eye.Roll = 0;
    free->SetFromCameraKey(
        { eye, { seen.Fov, seen.DofFocusZ, seen.DofLensSize, seen.StereoScreenDist, seen.NearZ, seen.FarZ } });
}

void CGameTerminal::SetFreeCameraIgnoresInputs(bool isIgnoring) const
{
    if (CGameControlCameraFree* const free = FindFreeCamera()) free->IgnoreInputs = isIgnoring;
}

bool CGameTerminal::IsFlyingFreeCamera() const
{
    const CGameControlCamera* const current = CameraSet ? CameraSet->GetCurrentCam() : nullptr;
    // KeysMoveFreeCam is true by default, so it says nothing unless the free camera is the current
    // one.
    return KeysMoveFreeCam && current && current->Id == kCameraFree;
}

bool CGameTerminal::OnInputEvent(ESlot slot, const SInputValue& event)
{
    // The set sees the event first, including releases and keys pressed together with Control.
    if (CameraSet && CameraSet->OnInputEvent(event)) return true;
    const CInputPort* const port = CInputEngine::GetPort();
    const auto isHeld = [port](SInputKey key) { return port && port->IsKeyDown(key); };
    if (event.Value == 0 || isHeld("LCONTROL")) return false;
    const SInputDesc* const action = CommonInput(event.Input);
    if (action == GetCommonPlayAction("Camera free")) {
        // With the left Alt key held, the free camera keeps its own place instead of taking over
        // the present view.
        SelectCameraType(slot, kFreeCamType, !isHeld("LMENU"));
        if (slot == kWatching) SpectatorCameraType = ESpectatorCameraType::Free;
        return true;
    }
    const SInputDesc* const actions[] = { GetCommonPlayAction("Camera 1"), GetCommonPlayAction("Camera 2"),
                                          GetCommonPlayAction("Camera 3") };
    const auto found = std::ranges::find(actions, action);
    if (found == std::end(actions)) return false;
    // Places 0 to 2 become types 1 to 3. The result is not used: the key counts as handled even if
    // the set has no such camera.
    SelectCameraType(slot, u32(found - actions) + 1, true);
    if (slot == kWatching) SpectatorCameraType = ESpectatorCameraType::Follow;
    return true;
}
