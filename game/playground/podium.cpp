#include "game/playground/podium.h"

#include "game/application/ctn_app.h"
#include "game/application/menu_sounds.h"
#include "scene/characters/char_vis_instance.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/toy_character.h"
#include "scene/pocs/camera.h"
#include "scene/scene.h"

MW_CLASS_TABLE(CGamePodium) = {
    .ClassId = 0x0313A000,
    .Members = {
        NODE(PodiumCamera, CSceneCamera),
    },
};

CGamePodium::CGamePodium(CGameCtnApp* app) : m_App(app) {}

void CGamePodium::Update(u32 nowMs)
{
    if (!PodiumCamera || !PodiumCamera->Scene) return;
    if (!m_Start) m_Start = nowMs;
    const u32 elapsed = nowMs - *m_Start;
    if (elapsed > kCelebration && !std::exchange(HasCelebrated, true))
        for (const auto& mobil : Mobils) Celebrate(*mobil, nowMs);
    constexpr u32 kEndOfRace = 35;
    if (elapsed >= kSound && !std::exchange(HasSounded, true) && m_App) m_App->Sounds->PlayInterfaceSound(kEndOfRace);
}

// Vehicles hoot.
void CGamePodium::Celebrate(CSceneMobil& mobil, u32 nowMs)
{
    if (!mobil.IsKindOf(ClassIdOf<CSceneToyCharacter>)) return mobil.RequestHorn();
    const SCharVisInstance* const character = static_cast<CSceneToyCharacter&>(mobil).GetCharVis();
    auto* const manager = mobil.Scene ? mobil.Scene->GetManager<CSceneMgrCharVis>() : nullptr;
    constexpr u32 kTaunt = 13;
    if (character && manager)
        manager->Events.Events.push_back({ .Type = kTaunt, .Time = nowMs, .Id = character->State.Id });
}
