#pragma once

#include "game/menus/scene/menu_scene.h"
#include "system/fid_parameters.h"

class CGameCtnObjectInfo;

// A scene that shows a vehicle or a character.
class CGameCtnMenuProfileScene : public CGameMenuScene {
public:
    using CGameMenuScene::CGameMenuScene;
    ~CGameCtnMenuProfileScene() override;
    void LoadScene(CSystemFid* file) override;
    void UnloadScene() override;

    // Shows the scene `name` of the skin painter, or the painter's first scene if `name` is empty.
    void ShowProfile(std::u16string_view name, CControlContainer* card);
    // Lets `setting` replace files that are loaded from now on, until the scene is unloaded. If `setting` is null,
    // files are no longer replaced.
    void SetRemapping(CGameCtnPainterSetting* setting);

    struct SCameraSettings {
        GmVec3 GroundPoint; // this point of the vehicle stands in the middle of the scene
        float CenterHeight = 0;
        float CameraDistance = 0; // 0: depends on the size of the vehicle
        float CameraPitch = 0;
    };
    static SCameraSettings GetCameraSettings(const CGameCtnObjectInfo& vehicle);
    void SetVehicle(CSceneMobil* vehicle, const SCameraSettings& cameraSettings);
    CSceneMobil* GetVehicle() const { return m_Vehicle.Get(); }
    const GmVec3& GetCameraTarget() const { return m_CameraTarget; }

private:
    CMwNodRef<CSceneMobil> m_Vehicle;
    GmVec3 m_CameraTarget;
    CMwNodRef<CGameCtnPainterSetting> m_Setting;
    std::unique_ptr<CSystemFidParameters::CPush> m_Remapping;
};
