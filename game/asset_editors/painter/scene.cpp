/*
 * Builds the scene around the painted model and moves it in each frame. The constructor loads the
 * surroundings and sets up both cameras. `Load` then creates the article with its skin, turns its
 * model into a plain solid and places this in the scene as `Mobil`. `Update` moves the scene and
 * passes the view of `Orbit` on to the player's camera. BuildSolidOf leaves m_Model and m_Kind
 * behind, on which the shader constants and the cleanup in the destructor depend.
 */
#include "game/asset_editors/painter/scene.h"

#include "game/application/ctn_app.h"
#include "game/cameras/game_camera.h"
#include "game/cameras/orbital_camera.h"
#include "game/map/catalog/article.h"
#include "game/map/object_info.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/painter_setting.h"
#include "game/menus/scene/profile_scene.h"
#include "game/mobils/skinned_mobils.h"
#include "game/mobils/skins.h"
#include "game/scene/game_scene.h"
#include "hms/mgr_vis_dyna.h"
#include "hms/view/camera_rect.h"
#include "hms/view/paint_device.h"
#include "hms/view/viewport.h"
#include "hms/zone.h"
#include "plug/character/char_vis_model.h"
#include "plug/character/skinned_player_model.h"
#include "plug/file/bitmap.h"
#include "plug/skin/game_skin.h"
#include "scene/characters/toy_character.h"
#include "scene/objects/location.h"
#include "scene/objects/solid_mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "scene/vehicles/vehicle.h"
#include "scene/vehicles/visuals/vehicle_vis_model_handle.h"
#include "system/archive_nod.h"

static SMenuSceneContext GetContext(CGameCtnApp& app)
{
    // The callback keeps a link to the menus and tests it, because they may be gone by the time it
    // is called.
    return { .Viewport = app.Viewport,
             .HideBackground = [menus = CMwNodLink<CGameCtnMenus>(app.Menus.Get())](bool isHidden) {
                 if (menus && menus->Background) menus->Background->SetEnabled(!isHidden);
             } };
}

CPaintScene::CPaintScene(CGameCtnApp& app, CHmsPaintDevice& device, CGameCtnPainterSetting& setting,
                         const CGameCtnArticle& article)
    : Mobil(new CSceneMobil), Orbit(setting.Camera), m_App(app), m_Device(device),
      m_Surroundings(std::make_unique<CGameCtnMenuProfileScene>(GetContext(app))), m_Scene(new CGameScene),
      m_Camera(new CGameCamera), m_IconCamera(new CSceneCamera), m_GameMobil(new CGameMobil)
{
    // The remapping is set before LoadScene, so that it is in place while the scene loads.
    m_Surroundings->SetRemapping(&setting);
    m_Surroundings->LoadScene(setting.FindSceneFid(Widen(article.GameSkin->PainterSceneId)));
    m_Scene->Setup(m_Surroundings->GetScene(), m_Camera.Get(), app.Viewport);
    // CPaintIcon draws only objects that are marked as reflected. The surroundings are not, so that the icon shows the
    // model alone.
    for (const CMwNodRef<CSceneMobil>& mobil : m_Surroundings->GetScene()->Mobils) mobil->Item->SetReflected(false);
    SetUpCameras(setting.CameraBottomClipGeometry, setting.CameraBottomIn_m1p1);
}

CPaintScene::~CPaintScene()
{
    // `Load` gave the device a plain pointer to m_Constants. The device must drop it before the
    // member is destroyed.
    if (m_Constants) m_Device.SetModelConstants(*Mobil->Item, nullptr);
    Orbit->SetIsActive(false);
    Orbit->GameScene = nullptr;
    m_Scene->RemoveGameMobil(*m_GameMobil);
    // Undoes the AddModel of BuildSolidOf. This needs the zone of the scene, so it comes before
    // ClearSetup.
    if (m_Model) m_Scene->GetZone()->GetMgrVisDyna().ReleaseModel(*m_Model);
    m_Camera->SceneCamera->SetViewport(nullptr);
    for (CSceneCamera* const camera : { m_Camera->SceneCamera.Get(), m_IconCamera.Get() }) camera->RemoveFromScene();
    m_Scene->ClearSetup();
}

CSceneCamera& CPaintScene::GetCamera() const { return *m_Camera->SceneCamera; }

// Sets up the cameras of the player and of the icon. The player's view is fitted into the screen above `controlsTop`,
// because the controls lie below. With `drawsOnlyAboveControls`, the player's camera draws nothing below `controlsTop`.
void CPaintScene::SetUpCameras(bool drawsOnlyAboveControls, float controlsTop)
{
    CScene3d& scene = *m_Surroundings->GetScene();
    CSceneCamera& camera = GetCamera();
    scene.AddObject(camera);
    camera.SetViewport(m_App.Viewport.Get());
    camera.SetIsActive(true);
    CHmsCamera& view = camera.GetHmsCamera();
    view.StereoScreenDist = 2;
    view.FovRectEnable = !drawsOnlyAboveControls;
    // The rectangle is in screen coordinates from -1 to 1. With `controlsTop` = -0.5 it is 1.5 of
    // 2 units high, so the view gets the upper three quarters of the screen.
    const GmRect rect{ -1, controlsTop, 1, 1 };
    drawsOnlyAboveControls ? SetDrawRect(view, rect) : SetFovRect(view, rect);

    SHmsCameraDesc desc;
    const auto isCamera = [](const auto& place) { return place->IsKindOf(ClassIdOf<CSceneLocationCamera>); };
    const auto place = std::ranges::find_if(scene.Locations, isCamera);
    // The first camera placed in the surroundings decides from where the icon is seen. Without
    // one, the default description is used. The field of view is replaced in both cases.
    if (place != scene.Locations.end()) desc = static_cast<const CSceneLocationCamera&>(**place).GetCameraDesc();
    desc.Fov = 50;
    scene.AddObject(*m_IconCamera);
    m_IconCamera->SetFromCameraDesc(desc, {}, true);
}

// Returns the model of `wearer` as a tree of nodes, because the painter needs it in this form. Returns null if there is
// no model.
CMwNodRef<CPlugSolid> CPaintScene::BuildSolidOf(CSceneMobil& wearer)
{
    // Vehicles and characters only set m_Model here, and the code after the branches builds their
    // solid. Any other wearer must be a CSceneMobilSolid, because the cast is not checked.
    if (const auto* const vehicle = NodAs<CSceneVehicle>(&wearer)) {
        const auto& handle = vehicle->VehicleVisModelhandle;
        if (handle) m_Model = handle->GetModel()->InstanceQuality.Solid;
    } else if (const auto* const character = NodAs<CSceneToyCharacter>(&wearer)) {
        const auto& handle = character->CharVisModelHandle;
        const CPlugSkinnedPlayerModel* const body = handle ? handle->Model->SkinnedPlayerModel.Get() : nullptr;
        if (body) m_Model = body->Evolutions[0].Model;
        // Other models keep the hues at -1, which means unknown.
        if (body) EnergyAndTeamHue = { body->Hues.Energy, body->Hues.Team };
    } else if (const auto& handle = static_cast<CSceneMobilSolid&>(wearer).Handle) {
        const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
        // The tree is copied, so that the painter's solid does not share it with the wearer. This
        // branch leaves m_Model null, and the destructor then has no model to release.
        solid->SetTree(handle->GetSolid().GetTree()->DeepCopy().Get());
        return solid;
    }
    if (!m_Model) return {};
    CHmsMgrVisDyna& visuals = m_Scene->GetZone()->GetMgrVisDyna();
    // AddModel returns the index of the model's row. The row tells the kind of the model, which
    // later selects the shader constants, and holds the prepared form from which the solid is
    // built.
    const SHmsDynaModel& row = visuals.GetModels()[visuals.AddModel(*m_Model)];
    m_Kind = row.Kind;
    return CHmsMgrVisDyna::BuildSolidFromModel(*row.Prepared);
}

bool CPaintScene::Load(CGameCtnArticle& article, CSystemPackDesc& skin)
{
    const CMwNodRef<CGameCtnObjectInfo> info = m_App.MobilFactory->GetVehicleObjectInfo(article.Ident);
    // The wearer only supplies the model with its skin. What is shown and painted is `Mobil`, and
    // the reference to the wearer ends with this method.
    const CMwNodRef<CSceneMobil> wearer = m_App.MobilFactory->CreateVehicleFromMobilDesc(
        { .Identifier = article.Ident, .SkinPacks = { &skin }, .Usage = kMobilInPainter }, *m_Scene);
    const CMwNodRef<CPlugSolid> solid = wearer ? BuildSolidOf(*wearer) : nullptr;
    // The wearer is not kept, so it must not stay registered with the factory.
    if (wearer) m_App.MobilFactory->UnregisterSkinnedMobil(*wearer);
    article.Purge();
    const CMwNodRef<CPlugFileImg> image = LoadSkinImage(skin, article.GameSkin->PainterTextureName);
    OriginalTexture = image ? image->Bitmap : nullptr;
    // Both pictures must exist, because saving replaces them under the names they have in the
    // skin. ReadSkin likewise returns nothing if one is missing.
    if (!solid || !OriginalTexture || !LoadSkinImage(skin, "Icon")) return false;
    // Allows no mip level to be skipped, so that the texture is there in its full size.
    OriginalTexture->MipLevelSkipCountMax = 0;

    Mobil->SetSolid(solid.Get());
    Mobil->Item->SetReflected(true);
    Mobil->Item->SetShadowTexCast(2, false);
    Mobil->Item->SetRecvShadowGroups(1);
    m_GameMobil->SceneMobil = Mobil;
    GmIso4 place;
    // Puts the model's ground point PainterGroundMargin above the origin. With a ground point at y
    // = -0.4 and a margin of 0.1, the model moves up by 0.5, and the point lies at 0.1.
    place.Transl = GmVec3{ 0, info->PainterGroundMargin, 0 } - info->GroundPoint;
    m_Scene->AddGameMobil(*m_GameMobil, place);
    // Only these two kinds have constants of their own. For other kinds m_Constants stays null,
    // and the device is told nothing.
    if (m_Kind == EHmsVisKind::BoBody)
        m_Constants = std::make_unique<CHmsSolidVisCst_BoBody>();
    else if (m_Kind == EHmsVisKind::SkCar)
        m_Constants = std::make_unique<CHmsSolidVisCst_SkCar>();
    if (m_Constants) m_Device.SetModelConstants(*Mobil->Item, m_Constants.get());
    // The point is in the space of the model, because `Orbit` takes it relative to its target. The
    // mobil is already in the scene here, as `Orbit` finds it by its id.
    LookAt(info->GroundPoint + GmVec3{ 0, info->OrbitalCenterHeightFromGround, 0 });
    return true;
}

CHmsSolidVisCst_BoBody* CPaintScene::GetCharacterConstants() const
{
    // The cast is valid because `Load` creates exactly this type for this kind. Before that, the
    // result is null.
    return m_Kind == EHmsVisKind::BoBody ? static_cast<CHmsSolidVisCst_BoBody*>(m_Constants.get()) : nullptr;
}

void CPaintScene::LookAt(const GmVec3& point)
{
    Orbit->GameScene = m_Scene;
    Orbit->SetTargetGameMobilId(m_GameMobil->GameMobilId);
    Orbit->MouseActions = { .Pan = nullptr }; // no panning, because the left button paints
    Orbit->SetIsActive(true);
    Orbit->SetCanCameraMove(true);
    Orbit->RelativeTargetLocation = {};
    Orbit->RelativeTargetLocation.Transl = point;
}

void CPaintScene::Update(u32 timeMs, float period)
{
    // The order matters: the scene moves first, then `Orbit` follows its target, and only then is
    // the new state copied to the camera. Otherwise the view would lag behind by a frame.
    m_Surroundings->GetScene()->Update(timeMs, period);
    Orbit->Update(timeMs, period);
    SGameCameraState state;
    Orbit->GetCameraState(&state);
    m_Camera->SetCameraState(state);
}

CMwNodRef<CPlugFileImg> LoadSkinImage(CSystemPackDesc& skin, const CFastString& name)
{
    // `name` has no extension. "Icon" finds the picture whether it is stored as TGA or as DDS.
    CSystemFid* const file = CPlugSkinSource(&skin).FindFile(name, ClassIdOf<CPlugFileImg>);
    return file ? LoadNodRefFromFid<CPlugFileImg>(*file) : nullptr;
}
