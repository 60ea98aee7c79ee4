// Creates and destroys the scene of the current map, from its decoration's file to the camera in it.
#include "audio/port.h"
#include "audio/sound.h"
#include "core/log.h"
#include "game/application/advertising.h"
#include "game/application/ctn_app.h"
#include "game/cameras/game_camera.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map/object_info.h"
#include "game/mobils/skinned_mobils.h"
#include "game/online/advertising/advertising.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/profile.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "game/scene/stage/scene_grids.h"
#include "game/scene/stage/shadows.h"
#include "game/scene/stage/vis_models.h"
#include "game/scene/stage/zone_setup.h"
#include "hms/ambient_occ.h"
#include "hms/item.h"
#include "hms/lightmap/light_map.h"
#include "hms/mgr_vis_dyna.h"
#include "hms/mgr_vis_dyna_decal_2d.h"
#include "hms/view/viewport.h"
#include "hms/zone.h"
#include "plug/physics/gm_surf_mesh.h"
#include "scene/config.h"
#include "scene/effects/fx_nod.h"
#include "scene/effects/view/stereoscopy.h"
#include "scene/objects/mobil.h"
#include "scene/particles/mgr_particle.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/listener.h"
#include "scene/scene3d.h"
#include "scene/scene_phy.h"
#include "scene/vehicles/visuals/vehicle_vis.h"

// Needs a viewport, so CreateChallengeScene leaves it out without one. DestroyChallengeScene takes
// the occlusion and the vision back.
static void SetUpView(CHmsViewport& viewport, const CScene3d& scene, const CGameCtnChallenge& map,
                      const CHmsLightMap* lightMap, u32 shadowMode)
{
    const CGameCtnDecorationMood& mood = *map.Decoration->DecoMood;
    // Light maps contain ambient occlusion. So the viewport only computes it if there is no light map, or if the light
    // map is made for HDR (level 3).
    viewport.HmsAmbientOcc = nullptr;
    // Without a light map the mood's own occlusion is used, or one with default values if the mood
    // has none. With a light map of a level other than 3 the pointer stays null.
    if (!lightMap)
        viewport.HmsAmbientOcc = mood.HmsAmbientOcc ? mood.HmsAmbientOcc : new CHmsAmbientOcc;
    else if (lightMap->GetLevel() == 3) {
        // A new object rather than the mood's, because the two values set here would otherwise
        // change the mood for later maps.
        viewport.HmsAmbientOcc = new CHmsAmbientOcc;
        viewport.HmsAmbientOcc->AoValue0 = 0.1f;
        viewport.HmsAmbientOcc->AoValue1 = 0.5f;
    }
    if (scene.SceneConfig) scene.SceneConfig->ApplyVision(viewport);
    SetupMapShadows(viewport, map, lightMap, SMapShadows::EMode(shadowMode));
}

// Adds a camera above a corner of the map, which looks at the middle of the ground. The listener moves with the camera.
static CMwNodRef<CGameCamera> AddCamera(CScene3d& scene, const CGameCtnChallenge& map, CHmsViewport* viewport,
                                        CAudioPort* port)
{
    constexpr float kNear = 0.2f, kFar = 50000;
    const CMwNodRef<CGameCamera> camera = new CGameCamera;
    CSceneCamera& view = *camera->SceneCamera;
    // Viewport and port may each be null. The camera is made all the same, since CGameScene::Setup
    // is given one in any case.
    if (viewport) view.SetViewport(viewport);
    const CMwNodRef<CSceneListener> listener = new CSceneListener;
    // RemoveCamera has to take the listener out of the port again.
    if (port) port->AddHmsListener(&listener->GetHmsListener());
    view.Listener = listener;

    const SCellGeometry& cells = map.Grid->GetCellGeometry();
    // Turns cells into lengths: 10 cells with a SquareSize of 32 are 320 wide. Heights use
    // SquareHeight instead.
    const GmVec3 size = { float(map.Size.x) * cells.SquareSize, float(map.Size.y) * cells.SquareHeight,
                          float(map.Size.z) * cells.SquareSize };
    GmIso4 start;
    // For a size of 320, 80, 320 and a floor at 8, the camera stands at 0, 88, 0 and looks at 160,
    // 8, 160.
    start.SetLookAt({ 0, size.y + cells.GridFloorY, 0 }, { size.x / 2, cells.GridFloorY, size.z / 2 });
    scene.AddObject(view, { start });
    view.SetIsActive(true);
    view.GetHmsCamera().SetNearZ(kNear);
    view.GetHmsCamera().SetFarZ(kFar);
    return camera;
}

// Makes one manager for the marks, which the stage, the particles and the default zone share. A
// scene without a particle manager gets none.
static void SetUpMovingDecals(CScene3d& scene, const CGameCtnChallenge& map, CMapStage& stage)
{
    auto* const particles = scene.GetManager<CSceneMgrParticle>();
    if (!particles) return;
    stage.CarAndShotMarks = new CHmsMgrVisDynaDecal2d;
    stage.CarAndShotMarks->Configure(GetDynamicDecalGrid(map.Size, map.Grid->GetCellGeometry()));
    // Mobils without a tree or with an empty box are passed over, since there is no box for which
    // rings could be made.
    for (const CMwNodRef<CSceneMobil>& mobil : scene.Mobils)
        if (mobil->Item->Flags.IsVisionStatic && mobil->GetTree() && !mobil->GetTree()->BBox.IsEmpty())
            stage.CarAndShotMarks->EnsureRings(mobil->GetTree()->BBox, mobil->CSceneObject::GetLocation());
    particles->SetDecals2d(stage.CarAndShotMarks.Get());
    scene.GetDefaultZone()->GetMgrVisDyna().Decals2d = stage.CarAndShotMarks.Get();
    particles->DustColor = map.Collection->ParticleSrgb_Dirt;
}

// Null if the decoration has no audio, if its list of sounds is empty, or if the entry itself is.
// The scene is then shown without an ambient sound.
static CAudioSound* GetAmbientSound(const CGameCtnChallenge& map)
{
    const auto* const audio = map.Decoration->DecoAudio.Get();
    return audio && !audio->AudioSounds.empty() ? audio->AudioSounds[kSoundAmbient].Get() : nullptr;
}

// Copies the player's settings to the viewport and to the stereoscopy effect, whose node is found
// below the root in Resources. Returns false, with nothing changed, if there is no such node or no
// viewport. The settings are copied even while the effect is off; isForcedOff only decides whether
// the node is active.
bool CGameCtnApp::ApplyStereoscopySettings(bool isForcedOff)
{
    using enum CSceneFxStereoscopy::EOutput;
    // Up to this height of the viewport, in pixels, the pictures for the two eyes are shown in red and cyan, even if
    // the settings ask for alternate lines.
    constexpr u32 kLowScreen = 767;
    CSceneFxNod* const root = Resources ? Resources->SceneFxNodRoot.GetOrLoad() : nullptr;
    CSceneFxNod* const node = root ? root->FindNodOfClass(ClassIdOf<CSceneFxStereoscopy>) : nullptr;
    if (!node || !Viewport) return false;
    Viewport->Stereo.SetStereoStrength(Stereoscopy.Strength);
    Viewport->Stereo.SetDefaultConvergence(Stereoscopy.ScreenDistance);
    const bool isLow = Viewport->GetSize().y <= kLowScreen;
    // At a height of 720, modes 3 and 4 become 0, while mode 1 stays 1. At 768 they are kept.
    const s32 mode = isLow && (Stereoscopy.Mode == 3 || Stereoscopy.Mode == 4) ? 0 : Stereoscopy.Mode;
    // The place in this table is the value of Stereoscopy.Mode, so the entries must keep their
    // order.
    const struct {
        CSceneFxStereoscopy::EOutput Output;
        CSceneFxStereoscopy::EPictureAspectRatio Split;
    } outputs[] = { { RedCyan, CSceneFxStereoscopy::Screen },
                    { LeftRight, CSceneFxStereoscopy::Split },
                    { LeftRight, CSceneFxStereoscopy::Screen },
                    { LineEvenOdd, CSceneFxStereoscopy::Screen },
                    { LineOddEven, CSceneFxStereoscopy::Screen } };
    auto& effect = static_cast<CSceneFxStereoscopy&>(*node->GetFx());
    // A negative mode becomes a very large number by the cast, so this one comparison rejects it
    // as well as 5 and above. The effect then keeps its former output.
    if (size_t(mode) < std::size(outputs)) effect.SetOutputAndSplit(outputs[mode].Output, outputs[mode].Split);
    effect.SetAnaglyph(CSceneFxStereoscopy::Optimized, Stereoscopy.ColorFactor, 0);
    effect.ExternalControl = Stereoscopy.Option != 0; // whether the effect follows the position of the player's head
    node->SetIsActive(Stereoscopy.IsEnabled && !isForcedOff);
    return true;
}

// Takes over the player's choice whether vehicles may sound their horns as often as they like.
static void SetUpHorns(CGamePlayerProfile* profile)
{
    // The flag is shared by all vehicles. Without a profile it keeps its last value.
    if (profile) SVehicleVis::s_IsHornUnlimited = profile->GetGameSettings().EnableUnlimitedHorns;
}

// Builds in the order in which the parts need each other: physics and light in the decoration's
// scene, then the camera, then the CGameScene that holds both, then the stage with the map's
// objects. If there is no map, no grid or no scene, it stops early, and the former scene is gone
// all the same.
void CGameCtnApp::CreateChallengeScene()
{
    DestroyChallengeScene();
    CGameCtnChallenge* const map = GetChallenge();
    if (!map || !map->Grid) return;
    // The scene belongs to the decoration, not to the map. Whatever is added to it here must
    // therefore be taken out again by DestroyChallengeScene.
    const CMwNodRef<CScene3d> scene = map->Decoration->DecoSize->Scene.GetOrLoad();
    if (!scene) return Log("[Map] The map is not shown, because the scene of its decoration is missing or damaged.");
    constexpr u32 kArvennaVertices = 25000;
    const bool isArvenna = map->Identifier.Collection == GetCollectionId(EGameCollection(6));
    map->VertexCount = isArvenna ? kArvennaVertices : map->Decoration->DecoSize->VertexCount;
    // A dedicated server never loads the light map. The steps below then treat the map like one
    // that has none.
    CHmsLightMap* const lightMap =
        Game.IsDedicatedServer ? nullptr : map->Decoration->DecoMood->HmsLightMap.GetOrLoad();
    SetAdvertisingContext(*this, map);
    RegisterAdvertisingOfScene(*this, *scene);
    SetUpPhysics(*scene, *map);
    SetUpLightAndEffects(*scene, *map, lightMap);
    if (Viewport) SetUpView(*Viewport, *scene, *map, lightMap, GetMapSceneValue2());

    GameCamera = AddCamera(*scene, *map, Viewport.Get(), AudioPort.Get());
    GameScene = new CGameScene;
    GameScene->Setup(scene.Get(), GameCamera.Get(), Viewport);
    // Set before the stage is made, so that the trees of the map's objects are reported too. Those
    // already in the scene were registered above.
    if (Advertising) GameScene->OnTreeAdded = [ads = Advertising](CPlugTree& tree) { ads->RegisterTree(tree); };
    GameScene->EnvironmentManager = new CGameEnvironmentManager;
    GameScene->Stage = std::make_shared<CMapStage>(*GameScene, *map);
    CMapStage& stage = *GameScene->Stage;
    stage.AddAnchoredObjects();
    stage.UpdateChallengeBlockMobils();
    stage.LoadChallengeDecals();
    stage.OffZoneMesh = BuildChallengeOffZone(*GameScene, *map, Resources.Get());
    // Goes through scene.Mobils, so it has to follow the steps by which the stage adds objects and
    // blocks. Mobils that come later get no rings here.
    SetUpMovingDecals(*scene, *map, stage);
    if (!Game.IsDedicatedServer)
        if (const auto vehicle = MobilFactory->GetVehicleOfMap(map)) {
            PreloadVisModels(MobilFactory->Looks, *vehicle); // before somebody drives the vehicle
            // Needs the EnvironmentManager created above.
            GameScene->EnvironmentManager->RoomInVehicle = vehicle->AudioEnvironmentInCar;
        }
    ApplyStereoscopySettings();
    SetUpHorns(Game.Profile.Get());
    if (CAudioSound* const ambient = GetAmbientSound(*map)) {
        // The sound belongs to the decoration and may still have another volume from earlier use.
        ambient->Volume = 1;
        ambient->Play();
    }
}

// Undoes AddCamera. The listener leaves the port while the camera still refers to it, and the
// camera gives up the viewport before it leaves the scene.
static void RemoveCamera(CGameCamera& camera, CAudioPort* port)
{
    CSceneCamera& view = *camera.SceneCamera;
    if (port && view.Listener) port->RemoveHmsListener(&view.Listener->GetHmsListener());
    view.SetViewport(nullptr);
    view.RemoveFromScene();
}

// Does nothing more if there is no scene, so CreateChallengeScene can call it each time.
void CGameCtnApp::DestroyChallengeScene()
{
    // The members are emptied first, so code that runs during the removal finds no scene that is
    // half taken apart. The local references keep the objects alive until the end.
    const CMwNodRef<CGameScene> game = std::exchange(GameScene, {});
    const CMwNodRef<CGameCamera> camera = std::exchange(GameCamera, {});
    const CMwNodRef<CScene3d> scene = game ? game->GetScene() : nullptr;
    if (!scene) return;
    SetAdvertisingContext(*this, nullptr);
    if (game->MarksMobil) game->MarksMobil->RemoveFromScene();
    game->MarksMobil = nullptr;
    // The vertex packer is deleted first, otherwise it would be brought up to date for each block that is removed.
    scene->GetDefaultZone()->DeleteVertexPacker();
    // The stage goes while the scene and its default zone still exist, because its objects are
    // part of them.
    game->Stage = nullptr;
    scene->DeleteManager(ClassIdOf<CSceneDecalsManager>);
    game->EnvironmentManager = nullptr;
    scene->ScenePhy->CreateManager(ClassIdOf<CHmsCollZone>);
    if (camera) RemoveCamera(*camera, AudioPort.Get());
    game->ClearSetup();
    // SetUpView ran only if there was a viewport, so its settings need to be undone only then.
    if (!Viewport) return;
    if (scene->SceneConfig) scene->SceneConfig->UnapplyAll();
    Viewport->HmsAmbientOcc = nullptr;
}
