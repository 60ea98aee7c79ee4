#include "game/playground/podium.h"

#include "game/application/ctn_app.h"
#include "game/application/media_context.h"
#include "game/application/menu_sounds.h"
#include "game/clips/clip_player.h"
#include "game/clips/media_context.h"
#include "scene/characters/char_vis_instance.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/toy_character.h"
#include "scene/pocs/camera.h"
#include "scene/scene.h"
#include "system/archive_nod.h"

MW_CLASS_TABLE(CGamePodium) = {
    .ClassId = 0x0313A000,
    .Members = {
        NODE(PodiumCamera, CSceneCamera),
    },
};

CGamePodium::CGamePodium(CGameCtnApp* app) : m_App(app) {}
CGamePodium::~CGamePodium() = default;

void CGamePodium::SetClip(CGameCtnMediaClip& clip)
{
    const CMwNodRef<CGameCtnMediaClip> copy = m_App ? CloneNodViaArchive(clip) : nullptr;
    if (!copy) return;
    m_Clip = new CGameCtnMediaClipPlayer;
    m_Clip->SetMediaContext(CreateMediaContext(*m_App).Get());
    m_Clip->AutoAdvance = false;
    m_Clip->AttachContextToClip(*copy);
    m_Clip->SetClip(copy.Get());
    m_ClipEnd = copy->GetDuration();
}

void CGamePodium::UpdateClip(u32 elapsed)
{
    if (!m_Clip->IsStarted()) {
        m_Clip->Start();
        m_Clip->SetPlaySpeed(1);
    }
    const float time = float(elapsed) / 1000, step = time - m_Clip->GetTime();
    m_Clip->SetTimeFromOutside(time);
    m_Clip->Update(step);
    m_Clip->UpdateGhosts();
}

const SGameCameraState* CGamePodium::TakeShot()
{
    if (!m_Clip || !m_Clip->IsStarted()) return nullptr;
    m_Clip->ApplyRest();
    const SMediaBlockContext& shown = m_Clip->GetBlockContext();
    return shown.HasCameraShot ? &shown.CameraShot : nullptr;
}

void CGamePodium::Update(u32 nowMs)
{
    if (!PodiumCamera || !PodiumCamera->Scene) return;
    if (!m_Start) m_Start = nowMs;
    const u32 elapsed = nowMs - *m_Start;
    if (m_Clip) UpdateClip(elapsed);
    if (elapsed > kCelebration && !std::exchange(HasCelebrated, true))
        for (const auto& mobil : Mobils) Celebrate(*mobil, nowMs);
    constexpr u32 kEndOfRace = 35;
    if (elapsed >= kSound && !std::exchange(HasSounded, true) && m_App) m_App->Sounds->PlayInterfaceSound(kEndOfRace);
}

bool CGamePodium::IsOver() const
{
    if (!PodiumCamera || !PodiumCamera->Scene) return true;
    return HasSounded && (!m_Clip || m_Clip->GetTime() >= m_ClipEnd);
}

// Vehicles hoot.
void CGamePodium::Celebrate(CSceneMobil& mobil, u32 nowMs)
{
    if (!mobil.IsKindOf(ClassIdOf<CSceneToyCharacter>)) return mobil.RequestHorn();
    const SCharVisInstance* const character = static_cast<CSceneToyCharacter&>(mobil).GetCharVis();
    auto* const manager = mobil.Scene ? mobil.Scene->GetManager<CSceneMgrCharVis>() : nullptr;
    constexpr u32 kTaunt = 13;
    if (character && manager) manager->PostEvent({ .Type = kTaunt, .Time = nowMs, .Id = character->State.Id });
}
