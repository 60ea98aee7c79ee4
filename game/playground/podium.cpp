#include "game/playground/podium.h"

#include "game/application/ctn_app.h"
#include "game/application/menu_sounds.h"
#include "scene/characters/char_vis_instance.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/toy_character.h"
#include "scene/pocs/camera.h"
#include "scene/scene.h"
#include "scene/vehicles/vehicle.h"

#include <algorithm>

MW_CLASS_TABLE(CGamePodium) = {
    .ClassId = 0x0313A000,
    .Members = {
        NODE(PodiumCamera, CSceneCamera),
    },
};

CGamePodium::CGamePodium(CGameCtnApp* app) : m_App(app) {}
CGamePodium::~CGamePodium() { Flash(false); }

void CGamePodium::Update(u32 nowMs)
{
    if (!PodiumCamera || !PodiumCamera->Scene) return;
    const s32 step = std::max(s32(nowMs - m_LastTime.value_or(nowMs)), 0); // the clock of a guest may be set back
    m_LastTime = nowMs;
    const u32 elapsed = m_Elapsed += u32(step);
    if (elapsed > kCelebrationStart && !std::exchange(HasCelebrated, true))
        for (const auto& mobil : CelebratingMobils) Celebrate(*mobil, nowMs);
    Flash(elapsed > kCelebrationStart && elapsed < kFlashEnd);
    if (elapsed >= kSoundStart && !std::exchange(HasSounded, true) && m_App)
        m_App->Sounds->PlayInterfaceSound(kSoundEndMatchApplause);
}

bool CGamePodium::IsOver() const { return HasSounded || !PodiumCamera || !PodiumCamera->Scene; }

// Switches the lights of the vehicles on, or back to what is usual at this time of the day. Called in each frame,
// because the records of players at other machines switch the lights, too.
void CGamePodium::Flash(bool isFlashing)
{
    const bool wasFlashing = std::exchange(m_IsFlashing, isFlashing);
    if (!isFlashing && !wasFlashing) return;
    for (const auto& mobil : CelebratingMobils)
        if (SVehicleVis* const vis = CSceneVehicle::FindVis(mobil.Get()))
            vis->PrevState.LightsOn = vis->NextState.LightsOn =
                isFlashing || static_cast<const CSceneVehicle&>(*mobil).VisParams.LightsOn;
}

// Characters taunt, and vehicles sound their horns.
void CGamePodium::Celebrate(CSceneMobil& mobil, u32 nowMs)
{
    auto* const toy = NodAs<CSceneToyCharacter>(&mobil);
    if (!toy) return mobil.RequestHorn();
    const SCharVisInstance* const character = toy->GetCharVis();
    auto* const manager = mobil.Scene ? mobil.Scene->GetManager<CSceneMgrCharVis>() : nullptr;
    constexpr u32 kTaunt = 13;
    if (character && manager) manager->PostEvent({ .Type = kTaunt, .Time = nowMs, .Id = character->State.Id });
}
