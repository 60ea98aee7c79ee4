/*
 * Shows a vehicle in a menu scene and aims the camera at it. ShowProfile picks a scene file from
 * the painter setting, switches on its file replacements and hands the file to the base class.
 * LoadScene then adds the managers, and SetVehicle needs that loaded scene to place a vehicle and
 * the camera. Unloading runs the other way: vehicle, replacements, managers, then the base scene.
 */
#include "game/menus/scene/profile_scene.h"

#include "game/current_game.h"
#include "game/map/object_info.h"
#include "game/menus/painter_setting.h"
#include "game/resources.h"
#include "hms/zone.h"
#include "plug/skin/game_skin.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "scene/vehicles/visuals/mgr_vehicle_vis.h"

// The managers of the scene, in the order in which they are created: a manager may use those before it.
static constexpr u32 kManagers[] = { ClassIdOf<CSceneMgrAnim>, ClassIdOf<CSceneMgrVehicleVis>,
                                     ClassIdOf<CSceneMgrCharVis> };

// The derived members still exist here; once the base destructor runs, a virtual call would no
// longer reach this UnloadScene.
CGameCtnMenuProfileScene::~CGameCtnMenuProfileScene() { CGameCtnMenuProfileScene::UnloadScene(); }

void CGameCtnMenuProfileScene::LoadScene(CSystemFid* file)
{
    // The old vehicle leaves its scene before the base class loads another one.
    SetVehicle(nullptr, {});
    CGameMenuScene::LoadScene(file);
    GetScene()->GetDefaultZone()->GetMgrVisDyna();
    for (const u32 classId : kManagers) GetScene()->CreateManager(classId);
}

void CGameCtnMenuProfileScene::UnloadScene()
{
    SetVehicle(nullptr, {});
    SetRemapping(nullptr);
    // Deletes in reverse order, so that a manager goes before those it may use. Without a loaded
    // scene there is nothing to delete.
    if (CScene3d* const scene = GetScene())
        for (size_t i = std::size(kManagers); i-- > 0;) scene->DeleteManager(kManagers[i]);
    CGameMenuScene::UnloadScene();
}

void CGameCtnMenuProfileScene::ShowProfile(std::u16string_view name, CControlContainer* card)
{
    const CGameResources* const resources = CurrentGame().Resources.Get();
    CGameCtnPainterSetting* const setting = resources ? resources->PainterSetting.Get() : nullptr;
    CSystemFid* file = nullptr;
    if (setting && !name.empty())
        file = setting->FindSceneFid(name);
    else if (setting && !setting->ScenesFids.empty())
        file = setting->ScenesFids[0].Fid.Get();
    // Must come before ShowInCard, because the replacements only affect files that are loaded
    // afterwards.
    SetRemapping(setting);
    ShowInCard(file, card);
}

void CGameCtnMenuProfileScene::SetRemapping(CGameCtnPainterSetting* setting)
{
    // Ends the old replacements before the new ones are pushed. Assigning the new object directly
    // would construct it while the old one is still in force.
    m_Remapping = nullptr;
    m_Setting = setting;
    if (!setting || !setting->Remapping || !setting->RemapFolder) return;
    CSystemFidParameters parameters;
    setting->Remapping->ApplyToFolderObject(parameters, setting->RemapFolder.Get());
    m_Remapping = std::make_unique<CSystemFidParameters::CPush>(parameters);
}

CGameCtnMenuProfileScene::SCameraSettings CGameCtnMenuProfileScene::GetCameraSettings(const CGameCtnObjectInfo& vehicle)
{
    // A radius of 0 makes SetVehicle derive the distance from the vehicle's size.
    return { vehicle.GroundPoint, vehicle.OrbitalCenterHeightFromGround, vehicle.OrbitalRadiusBase,
             vehicle.OrbitalPreviewAngle };
}

void CGameCtnMenuProfileScene::SetVehicle(CSceneMobil* vehicle, const SCameraSettings& cameraSettings)
{
    // Holds the new vehicle while the former one is released, even if both are the same object.
    const CMwNodRef<CSceneMobil> held = vehicle;
    if (m_Vehicle) m_Vehicle->RemoveFromScene();
    m_Vehicle = vehicle;
    // Without a scene the vehicle is only remembered; it is not added later by this class unless
    // SetVehicle is called again.
    if (!vehicle || !GetScene()) return;

    GmBoxAligned box;
    vehicle->GetBBox(&box);
    const GmVec3 size = box.HalfDiag * 2;
    GmIso4 place;
    place.Transl = -cameraSettings.GroundPoint;
    GetScene()->AddObject(*vehicle, { place });
    vehicle->SetLocation(place); // puts the vehicle's visuals there, too

    if (!GetCamera()) return;
    m_CameraTarget = { 0, cameraSettings.CenterHeight, 0 };
    // Length and width count fully, but height hardly matters: a size of 2 x 1 x 4 gives about
    // 8.95.
    const float distance = cameraSettings.CameraDistance > 0
                               ? cameraSettings.CameraDistance
                               : 2 * std::sqrt(size.x * size.x + 0.01f * size.y * size.y + size.z * size.z);
    // The distance is measured along the ground and the pitch is in radians, so a pitch of 0.15 at
    // 8.95 raises the eye by about 1.35 above the target.
    const GmVec3 eye = { m_CameraTarget.x, m_CameraTarget.y + std::tan(cameraSettings.CameraPitch) * distance,
                         -distance };
    GetCamera()->SetLocation(GmIso4().SetLookAt(eye, m_CameraTarget));
}
