#include "game/scene/environment_manager.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "game/scene/vehicle_acoustics.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/listener.h"
#include "scene/scene3d.h"
#include "scene/scene_phy.h"
#include "scene/vehicles/vehicle.h"

MW_CLASS_TABLE(CGameEnvironmentManager) = {
    .ClassId = 0x030E6000,
};

CGameEnvironmentManager::CGameEnvironmentManager() : m_UsualAudio(new CGameCtnDecorationAudio)
{
    m_UsualAudio->ReverbMinBlockDist = 0.2f;
    m_UsualAudio->ReverbMaxBlockDist = 5;
}
CGameEnvironmentManager::~CGameEnvironmentManager() = default;

void CGameEnvironmentManager::Reset() { m_Heard.clear(); }

static CSceneMobil* FindHeardVehicle(const CGameScene& scene, u32 id)
{
    CSceneMobil* const mobil = scene.FindSceneMobil(id);
    return mobil && mobil->IsKindOf(ClassIdOf<CSceneVehicle>) ? mobil : nullptr;
}

// The others are far away, or near: nobody hears their rooms.
void CGameEnvironmentManager::Update(CGameScene& scene, std::span<const SGameSceneEntry> entries)
{
    const CGameCtnChallenge* const map = scene.Stage ? &scene.Stage->GetMap() : nullptr;
    const CHmsCollZone* const zone = scene.GetMgrCollision();
    if (!map || !map->Grid || !map->Decoration || !zone) return Reset();
    const CGameCtnDecorationAudio& audio = map->Decoration->DecoAudio ? *map->Decoration->DecoAudio : *m_UsualAudio;

    const u32 followed = entries.empty() ? SGameSceneEntry().FollowedMobilId : entries[0].FollowedMobilId;
    if (FindHeardVehicle(scene, followed) && !m_Heard.contains(followed))
        m_Heard[followed] = std::make_unique<CVehicleAcoustics>(m_Heard.empty() ? std::make_shared<CAirSounds>()
                                                                                : m_Heard.begin()->second->AirSounds);
    const float seconds = CMwCmdBufferCore::s_Instance->ScaledTimer.ScaledStepSeconds();
    CAirSounds::SHeard air;
    for (auto heard = m_Heard.begin(); heard != m_Heard.end();) {
        auto& [id, acoustics] = *heard;
        CSceneMobil* const vehicle = FindHeardVehicle(scene, id);
        if (vehicle)
            acoustics->Update({ *map->Grid, *zone, audio }, vehicle->GetLocation(), vehicle->GetVisVelocity(),
                              id == followed, seconds);
        if (vehicle) air += acoustics->GetAir();
        heard = vehicle && (id == followed || acoustics->IsHeard()) ? std::next(heard) : m_Heard.erase(heard);
    }

    if (!m_Heard.empty()) m_Heard.begin()->second->AirSounds->Update(audio, air);

    const auto near = m_Heard.find(followed);
    for (const CMwNodRef<CSceneCamera>& camera : scene.GetScene()->Cameras)
        if (camera->Listener)
            camera->Listener->GetHmsListener().AudioEnvironment =
                near == m_Heard.end() ? nullptr : near->second->GetRoom();
}
