#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"

#include <optional>

class CGameCtnApp;

// The end of a race: all players celebrate once, the lights of their vehicles flash, and a last sound is heard. Beside
// this, CPlaygroundFilms plays the clip that the map has for it.
class CGamePodium : public CMwNod {
    MW_CLASS(CGamePodium, CMwNod)

    explicit CGamePodium(CGameCtnApp* app = nullptr);
    ~CGamePodium() override;
    void Update(u32 nowMs); // does nothing unless the camera is in a scene
    bool IsOver() const;

    CMwNodRef<CSceneCamera> PodiumCamera;
    CFastBuffer<CMwNodRef<CSceneMobil>> CelebratingMobils;

    // in ms after the beginning of the podium
    static constexpr u32 kCelebrationStart = 3000, kFlashEnd = 3500, kSoundStart = 4000;
    bool HasCelebrated = false, HasSounded = false;

private:
    static void Celebrate(CSceneMobil& mobil, u32 nowMs);
    void Flash(bool isFlashing);

    const CMwNodLink<CGameCtnApp> m_App;
    std::optional<u32> m_LastTime; // when Update was last called, in ms of the game's clock
    u32 m_Elapsed = 0;             // how long the podium has been shown, in ms
    bool m_IsFlashing = false;
};
