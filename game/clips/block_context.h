#pragma once

#include "core/bound.h"
#include "game/cameras/control_camera.h"
#include "game/clips/media_context.h"

class CGameControlCameraMaster;
class CGameCtnMediaBlock;

// What the blocks of a clip share with its player, through which they reach the scene and the screen.
struct SMediaBlockContext {
    void SetCameraShot(const SGameCameraState& shot); // unless it is no view at all, as files may hold them
    // Players by their ghosts: 0 is the local one, then follow the ghost blocks of the clip.
    bool GetEntryLocation(u32 ghostIndex, GmIso4* location) const;
    CScene3d* GetScene3d() const { return Owner ? Owner->GetScene3d() : nullptr; }
    // An effect of the scene's pictures, and the node that switches it; null where the scene has none.
    CSceneFx* FindFx(u32 classId, CSceneFxNod** nod = nullptr) const;
    template <class Fx> Fx* FindFx(CSceneFxNod** nod = nullptr) const
    {
        return static_cast<Fx*>(FindFx(ClassIdOf<Fx>, nod));
    }

    CMwNodRef<CScene2d> Scene2d;
    CMwNodRef<CGameCtnMediaContext> Owner;

    bool HasCameraShot = false; // in this frame
    SGameCameraState CameraShot;
    const CGameCtnMediaBlock* Applied = nullptr; // now
    const CGameCtnMediaBlock* Camera = nullptr;  // which gave the shot last: another one makes a cut
    bool HasFocus = false;                       // in place of that of the shot
    float DofFocusZ = 0, DofLensSize = 0;
    GmVec3 CameraOffset, CameraAngles; // about x, y and z: what effects add to the shot
    CMwNodRef<CGameControlCameraMaster> CameraMaster;

    float CurrentTime = 0;                                 // of the game that is shown
    float TimeSpeed = 1;                                   // what the blocks make of the speed at which the clip plays
    bool StandsStill() const { return TimeSpeed < 0.01f; } // for good: what slows down to a stop never gets there

    SMwBound<CGameMobil*, u32> FindEntry; // by ghost index; null for none
    CMwNodRef<CGameMobil> LocalPlayerEntry;
    CMwNodRef<CPlugAudioBalance> AudioBalance;
};
