#pragma once

#include "core/nod_link.h"

#include <map>

class CGameScene;
class CVehicleAcoustics;

// What one screen shows. A game scene gets the views of the screens in each frame, and decides by them who is hidden
// and what is heard.
struct SScreenView {
    static constexpr u8 kNobody = 0xFF;

    u8 FirstPersonPlayerId = kNobody;     // the player through whose eyes the camera looks
    u32 FollowedMobilId = 0xFFFFFFFF;     // the mobil that the camera follows, and whose sounds are preferred
    const CSceneCamera* Camera = nullptr; // the camera for which the view counts; null: all cameras
    u32 FirstPersonMobilId = 0xFFFFFFFF;  // the mobil out of which the camera looks
};

// Returns the view of the screen that `camera` serves, or null if there is none.
const SScreenView* FindViewOfCamera(std::span<const SScreenView> entries, const CSceneCamera& camera);

// How the surroundings of vehicles sound. Each camera hears the room of the vehicle that it follows.
class CGameEnvironmentManager : public CMwNod {
    MW_CLASS(CGameEnvironmentManager, CMwNod)

    CGameEnvironmentManager();
    ~CGameEnvironmentManager() override;

    void Update(CGameScene& scene, std::span<const SScreenView> entries); // called each frame
    void ForgetHeardVehicles();                                           // forgets how vehicles have sounded until now

    // How it sounds inside a vehicle of this map. Null: as outside.
    CMwNodRef<CPlugAudioEnvironment> RoomInVehicle;

private:
    const CMwNodRef<CGameCtnDecorationAudio> m_UsualAudio; // for decorations without sound settings of their own
    // the vehicles that are heard, by the ids of their mobils
    std::map<u32, std::unique_ptr<CVehicleAcoustics>> m_Heard;
};
