#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"

#include <optional>

class CGameCtnApp;
struct SGameCameraState;

// The end of a race: the clip that the map has for it plays, all who stand there celebrate once, and a last sound is
// heard.
class CGamePodium : public CMwNod {
    MW_CLASS(CGamePodium, CMwNod)

    explicit CGamePodium(CGameCtnApp* app = nullptr);
    ~CGamePodium() override;
    void SetClip(CGameCtnMediaClip& clip); // a copy of it, for playing one changes it
    void Update(u32 nowMs);                // nothing without a camera that stands in a scene
    bool IsOver() const;                   // all has been shown
    // What its film shows in this frame, after the game has placed its cameras; null: nothing.
    const SGameCameraState* TakeShot();

    CMwNodRef<CSceneCamera> PodiumCamera;
    CFastBuffer<CMwNodRef<CSceneMobil>> Mobils; // that stand there

    static constexpr u32 kCelebration = 3000, kSound = 4000; // ms
    bool HasCelebrated = false, HasSounded = false;

private:
    static void Celebrate(CSceneMobil& mobil, u32 nowMs);
    void UpdateClip(u32 elapsed);

    const CMwNodLink<CGameCtnApp> m_App;
    std::optional<u32> m_Start; // ms
    float m_ClipEnd = 0;        // s
    CMwNodRef<CGameCtnMediaClipPlayer> m_Clip;
};
