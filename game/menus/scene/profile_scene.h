#pragma once

#include "game/menus/scene/menu_scene.h"
#include "system/fid_parameters.h"

class CGameCtnObjectInfo;

// A vehicle, looked at from before it: for the profile, and for whoever paints one.
class CGameCtnMenuProfileScene : public CGameMenuScene {
public:
    using CGameMenuScene::CGameMenuScene;
    ~CGameCtnMenuProfileScene() override;
    void LoadScene(CSystemFid* file) override;
    void UnloadScene() override;

    // Of the scenes that the painter has, that of this name; without a name the first one.
    void ShowProfile(std::u16string_view name, CControlContainer* card);
    void SetRemapping(CGameCtnPainterSetting* setting); // of the files that are loaded from now on

    struct SStand {
        GmVec3 ShowPoint; // of the vehicle, which stands in the middle
        float CenterHeight = 0;
        float CameraDistance = 0; // 0: as its size asks for
        float CameraPitch = 0;
    };
    static SStand GetStand(const CGameCtnObjectInfo& vehicle);
    void SetVehicle(CSceneMobil* vehicle, const SStand& stand);
    CSceneMobil* GetVehicle() const { return m_Vehicle.Get(); }
    const GmVec3& GetTarget() const { return m_Target; } // that the camera looks at

private:
    CMwNodRef<CSceneMobil> m_Vehicle;
    GmVec3 m_Target;
    CMwNodRef<CGameCtnPainterSetting> m_Setting;
    std::unique_ptr<CSystemFidParameters::CPush> m_Remapping;
};
