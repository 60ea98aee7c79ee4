/*
 * Decides in each frame which vehicles are heard and passes the result to the listeners of the
 * cameras. Views name the followed vehicles, each of which gets a `CVehicleAcoustics` in
 * `m_Heard`. These are updated first; their air is then summed for the shared `CAirSounds`, and
 * their rooms and enclosure go to the listeners and the ambient sound.
 */
#include "game/scene/environment_manager.h"

#include "audio/sound_kinds.h"
#include "core/commands/cmd_buffer_core.h"
#include "game/map/decoration/audio.h"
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

#include <algorithm>
#include <ranges>

MW_CLASS_TABLE(CGameEnvironmentManager) = {
    .ClassId = 0x030E6000,
};

CGameEnvironmentManager::CGameEnvironmentManager() : m_UsualAudio(new CGameCtnDecorationAudio)
{
    m_UsualAudio->ReverbMinBlockDist = 0.2f;
    m_UsualAudio->ReverbMaxBlockDist = 5;
}
// Defined here because the header only declares `CVehicleAcoustics`, and destroying `m_Heard`
// needs the whole class.
CGameEnvironmentManager::~CGameEnvironmentManager() = default;

// The entries share one `CAirSounds`, which is released with the last of them and then stops the
// woosh and the wind.
void CGameEnvironmentManager::ForgetHeardVehicles() { m_Heard.clear(); }

// The first match wins, so a view without a camera hides the views after it. The result points
// into `entries` and is valid only as long as they are.
const SScreenView* FindViewOfCamera(std::span<const SScreenView> entries, const CSceneCamera& camera)
{
    const auto found =
        std::ranges::find_if(entries, [&](const SScreenView& each) { return !each.Camera || each.Camera == &camera; });
    return found == entries.end() ? nullptr : &*found;
}

static CSceneMobil* FindHeardVehicle(const CGameScene& scene, u32 id)
{
    CSceneMobil* const mobil = scene.FindSceneMobil(id);
    return mobil && mobil->IsKindOf(ClassIdOf<CSceneVehicle>) ? mobil : nullptr;
}

// Only vehicles that a camera follows, or has just left, are looked at, because nobody hears the rooms of the others.
void CGameEnvironmentManager::Update(CGameScene& scene, std::span<const SScreenView> entries)
{
    const CGameCtnChallenge* const map = scene.Stage ? &scene.Stage->GetMap() : nullptr;
    const CHmsCollZone* const zone = scene.GetMgrCollision();
    if (!map || !map->Grid || !map->Decoration || !zone) return ForgetHeardVehicles();
    const CGameCtnDecorationAudio& audio = map->Decoration->DecoAudio ? *map->Decoration->DecoAudio : *m_UsualAudio;

    const auto isFollowed = [&](u32 id) {
        return std::ranges::find(entries, id, &SScreenView::FollowedMobilId) != entries.end();
    };
    for (const u32 id : entries | std::views::transform(&SScreenView::FollowedMobilId))
        if (FindHeardVehicle(scene, id) && !m_Heard.contains(id))
            m_Heard[id] = std::make_unique<CVehicleAcoustics>(m_Heard.empty() ? std::make_shared<CAirSounds>()
                                                                              : m_Heard.begin()->second->AirSounds);
    const float seconds = CMwCmdBufferCore::s_Instance->ScaledTimer.ScaledStepSeconds();
    CAirSounds::SHeard air;
    for (auto heard = m_Heard.begin(); heard != m_Heard.end();) {
        auto& [id, acoustics] = *heard;
        CSceneMobil* const vehicle = FindHeardVehicle(scene, id);
        if (vehicle)
            acoustics->Update({ *map->Grid, *zone, audio }, vehicle->GetLocation(), vehicle->GetVisVelocity(),
                              isFollowed(id), seconds);
        if (vehicle) air += acoustics->GetAir();
        // A vehicle that has left the scene is dropped at once. One that is no longer followed
        // stays until it has faded out. `erase` returns the next entry, so the loop goes on from
        // there.
        heard = vehicle && (isFollowed(id) || acoustics->IsHeard()) ? std::next(heard) : m_Heard.erase(heard);
    }

    // Any entry will do, because all of them hold the same `AirSounds`.
    if (!m_Heard.empty()) m_Heard.begin()->second->AirSounds->Update(audio, air);

    float enclosure = 0;
    for (const CMwNodRef<CSceneCamera>& camera : scene.GetScene()->Cameras) {
        if (!camera->Listener) continue;
        const SScreenView* const entry = FindViewOfCamera(entries, *camera);
        const auto near = entry ? m_Heard.find(entry->FollowedMobilId) : m_Heard.end();
        const bool isNear = near != m_Heard.end();
        // The room inside the vehicle counts only if the camera looks out of the same mobil that
        // it follows.
        const bool isInside = isNear && RoomInVehicle && entry->FirstPersonMobilId == entry->FollowedMobilId;
        camera->Listener->GetHmsListener().AudioEnvironment = isInside ? RoomInVehicle.Get()
                                                              : isNear ? near->second->GetRoom()
                                                                       : nullptr;
        // There is one ambient sound for all cameras, so the most enclosed vehicle decides: 0.2
        // and 0.7 give 0.7.
        if (isNear) enclosure = std::max(enclosure, near->second->GetEnclosure());
    }
    const auto& sounds = audio.AudioSounds;
    // The size is checked first because the list may be too short to have this slot. With no
    // vehicle near a listener, the factor returns to 0.
    if (auto* const mood =
            NodAs<CAudioSoundMood>(sounds.size() > kSoundAmbient ? sounds[kSoundAmbient].Get() : nullptr))
        mood->InsideFactor = enclosure;
}
