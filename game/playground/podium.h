#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"

#include <optional>

class CGameCtnApp;
struct SGameCameraState;

// The end of a race: the clip that the map has for it plays, all players celebrate once, and a last sound is heard.
class CGamePodium : public CMwNod {
    MW_CLASS(CGamePodium, CMwNod)

    explicit CGamePodium(CGameCtnApp* app = nullptr);
    ~CGamePodium() override;
    // Plays a copy of the clip, because playing changes it. `mobilIdOnFirstScreen` is the mobil that the first screen
    // shows.
    void SetClip(CGameCtnMediaClip& clip, u32 mobilIdOnFirstScreen);
    void Update(u32 nowMs); // does nothing unless the camera is in a scene
    // ApplyClip changes the scene as the clip says, and ChangeView changes the view of a screen. Both functions are
    // called in each frame, before the scene is shown. ChangeView returns false if the clip has no camera now.
    void ApplyClip();
    bool ChangeView(SGameCameraState* view) const;
    bool IsOver() const; // all has been shown

    CMwNodRef<CSceneCamera> PodiumCamera;
    CFastBuffer<CMwNodRef<CSceneMobil>> CelebratingMobils;

    // in ms after the beginning of the podium
    static constexpr u32 kCelebrationStart = 3000, kSoundStart = 4000;
    bool HasCelebrated = false, HasSounded = false;

private:
    static void Celebrate(CSceneMobil& mobil, u32 nowMs);
    void UpdateClip(u32 stepMs);

    const CMwNodLink<CGameCtnApp> m_App;
    std::optional<u32> m_LastTime; // when Update was last called, in ms of the game's clock
    u32 m_Elapsed = 0;             // how long the podium has been shown, in ms
    u32 m_MobilIdOnFirstScreen = 0;
    CMwNodRef<CGameCtnMediaClip> m_Clip;
    CMwNodRef<CGameCtnMediaClipPlayer> m_ClipPlayer;
};
