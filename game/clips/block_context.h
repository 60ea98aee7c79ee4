#pragma once

#include "core/bound.h"
#include "game/cameras/control_camera.h"
#include "game/clips/media_context.h"

class CGameControlCameraMaster;
class CGameCtnMediaBlock;

// A clip player shares this context with its blocks, which reach the scene and the screen through it.
struct SMediaBlockContext {
    // Does nothing if the shot has numbers that are not finite. Files may hold such numbers.
    void SetCameraShot(const SGameCameraState& shot);
    // Players are numbered by their ghosts: 0 is the local player, then follow the ghost blocks of the clip. Returns
    // false if that player is not in the scene.
    bool GetPlayerLocation(u32 ghostIndex, GmIso4* location) const;
    CScene3d* GetScene3d() const { return Owner ? Owner->GetScene3d() : nullptr; }
    // Returns an effect that is applied to the scene's picture, and in `nod` the node that switches this effect on and
    // off. Returns null if the scene has no such effect.
    CSceneFx* FindFx(u32 classId, CSceneFxNod** nod = nullptr) const;
    template <class Fx> Fx* FindFx(CSceneFxNod** nod = nullptr) const
    {
        return static_cast<Fx*>(FindFx(ClassIdOf<Fx>, nod));
    }

    CMwNodRef<CScene2d> Scene2d;
    CMwNodRef<CGameCtnMediaContext> Owner;

    bool HasCameraShot = false; // whether a block has set a shot in this frame
    SGameCameraState CameraShot;
    const CGameCtnMediaBlock* Applied = nullptr; // the block that is being applied
    // the block that set CameraShot; tells effects when the camera changes
    const CGameCtnMediaBlock* CameraShotBlock = nullptr;
    bool HasFocus = false; // true: DofFocusZ and DofLensSize replace those of the shot
    float DofFocusZ = 0, DofLensSize = 0;
    // How far effects move the camera, in metres along the axes of the map, and turn it, in radians about its own axes.
    GmVec3 CameraOffset, CameraAngles;
    CMwNodRef<CGameControlCameraMaster> CameraMaster;

    float CurrentTime = 0; // which moment of the recorded game is shown, in seconds after the clip's GameTimeAtStart
    float TimeSpeed = 1;   // factor for the speed at which the clip plays, set by blocks
    // Returns true if the clip counts as stopped for good. A clip that slows down to a stop never quite gets there,
    // because the clip's own time slows down as well.
    bool HasStoppedForGood() const { return TimeSpeed < 0.01f; }

    // returns the player or ghost with the given index: see GetPlayerLocation
    SMwBoundMethod<CGameMobil*, u32> FindEntry;
    CMwNodRef<CGameMobil> LocalPlayerEntry;
    CMwNodRef<CPlugAudioBalance> AudioBalance;
};
