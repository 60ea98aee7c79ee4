/*
 * Puts one vehicle or character into a menu scene and brings it up to date in each frame. Show
 * creates the model and records its place and camera settings, which AimCameraAtModel and Pose use
 * afterwards. Update then runs a fixed sequence: camera, turntable, pose and events go in before
 * the simulation, and the drawings for artists are collected after it and flushed at the end.
 * Settings is shared by these steps and by the owner of the preview, and Pose also corrects or
 * resets some of its values.
 */
#include "game/asset_editors/skins/skin_preview.h"

#include "core/text/format.h"
#include "game/map/object_info.h"
#include "game/mobils/skinned_mobils.h"
#include "game/mobils/skins.h"
#include "game/scene/game_scene.h"
#include "gx/light_frustum.h"
#include "hms/solid_vis_cst.h"
#include "hms/view/viewport.h"
#include "input/engine.h"
#include "input/keys.h"
#include "input/port.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/light.h"
#include "plug/physics/gm_surf_compound.h"
#include "plug/vehicle/vehicle_vis_model.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/toy_character.h"
#include "scene/helpers/surface_drawing.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "scene/vehicles/vehicle.h"
#include "system/packs/pack_desc.h"

CSkinPreview::CSkinPreview(CGameSkinnedMobils& mobilFactory, const SMenuSceneContext& context, CControlContainer* card)
    : m_MobilFactory(mobilFactory), m_Scene(context), m_OwnGameScene(new CGameScene)
{
    m_Scene.ShowProfile({}, card);
    m_Scene.SetupCamera({ -1, -0.75f, 0.46f, 1 }); // leaves room for the cards beside the preview and below it
    // The mobil factory creates models in a CGameScene, so this one is wrapped around the 3D scene
    // of the menu. Models made through it thus appear in the preview.
    m_OwnGameScene->Setup(GetScene(), {}, context.Viewport);
    m_Camera->SetLimits({ .MinDistance = 0.1f, .MaxDistance = 50 });
    m_Camera->Fov = 40;
    m_Camera->SetIsActive(true);
    // One drawer works inside the 3D scene, for joints, shapes and lights. The other draws flat
    // text over the picture.
    m_InScene = std::make_unique<CSceneHelperDrawer>(*GetScene());
    constexpr u32 kOverMenus = 10;
    m_OverPicture = std::make_unique<CSceneHelperDrawer>(kOverMenus, GmVec2{ 1, 1 });
    m_OverPicture->LoadConsoleFont();
}

CSkinPreview::~CSkinPreview()
{
    // Has to happen here, while the scene that holds the model still exists. Members are destroyed
    // only after this body.
    Clear();
    // The flag is static, so it would outlast the preview and go on affecting vehicles elsewhere.
    CPlugVehicleVisModel::s_WantsExactQuality = false;
}

CSceneVehicle* CSkinPreview::GetVehicle() const
{
    // The scene keeps characters in its vehicle slot too, so the type has to be tested.
    CSceneMobil* const mobil = m_Scene.GetVehicle();
    return NodAs<CSceneVehicle>(mobil);
}

CSceneToyCharacter* CSkinPreview::GetCharacter() const
{
    CSceneMobil* const mobil = m_Scene.GetVehicle();
    return NodAs<CSceneToyCharacter>(mobil);
}

void CSkinPreview::RemoveMobil()
{
    // The reference keeps the object alive after the scene lets go of it, until the factory has
    // unregistered it.
    const CMwNodRef<CSceneMobil> former = m_Scene.GetVehicle();
    m_Scene.SetVehicle(nullptr, {});
    if (former) m_MobilFactory.UnregisterSkinnedMobil(*former);
}

void CSkinPreview::Clear()
{
    // The object must go first, or its own look would still count as used. Show calls only
    // RemoveMobil, so looks stay cached while the user browses through skins.
    RemoveMobil();
    m_MobilFactory.Looks.RemoveUnused();
}

void CSkinPreview::Show(CGameCtnObjectInfo& info, CSystemPackDesc* skin)
{
    RemoveMobil();
    // The quality is read when the model is created, so a change of `Settings.Quality` needs
    // another Show to reach it here.
    SGameMobilSkinDesc desc = { .Identifier = info.Ident,
                                .Usage = kMobilInPreview,
                                .DetailLevel = Settings.Quality,
                                .IgnoresDetailSetting = true };
    if (skin) desc.SkinPacks.push_back(skin);
    const CMwNodRef<CSceneMobil> mobil = m_MobilFactory.CreateVehicleFromMobilDesc(desc, *m_OwnGameScene);
    m_CameraSettings = CGameCtnMenuProfileScene::GetCameraSettings(info);
    m_Scene.SetVehicle(mobil.Get(), m_CameraSettings);
    // Pose applies the turntable's whole angle to this fixed place in each frame, so the rotations
    // do not add up. If no model could be created, the former place stays, and nothing is there to
    // pose.
    if (mobil) m_Place = mobil->GetLocation();
}

void CSkinPreview::AimCameraAtModel()
{
    SCameraOrbitalKey key = m_Camera->GetOrbitKey();
    key.Target = m_Scene.GetCameraTarget();
    key.Pitch = m_CameraSettings.CameraPitch;
    const GmVec3 way = m_Scene.GetCamera()->GetLocation().Transl - key.Target;
    // A positive distance from the settings wins. Otherwise the present distance is kept, unless
    // it is negative and so not usable: a camera 5 units from the target towards -z has a `way.z`
    // of -5, which gives a distance of 5.
    if (m_CameraSettings.CameraDistance > 0)
        key.Distance = m_CameraSettings.CameraDistance;
    else if (key.Distance < 0)
        key.Distance = -way.z;
    m_Camera->SetFromOrbitKey(key);
}

bool CSkinPreview::OnInputEvent(const SInputValue& event)
{
    // Returns false so that the caller knows the event was not used. The camera cannot be moved
    // while the turntable runs.
    if (Settings.Turntable) return false;
    const CInputPort* const port = CInputEngine::GetPort();
    // The wheel alone moves the target up or down. With the left Alt key held, the wheel goes to
    // the camera like other input.
    if (event.Input != Input("_MouseZ") || (port && port->IsKeyDown(SInputKey("LMENU"))))
        return m_Camera->OnInputEvent(event);
    constexpr float kStep = 0.1f;
    const float wheel = event.BitsAsReal();
    // Only the direction of the wheel counts: values of 1 and 3 both raise the target by 0.1, and
    // values within 0.01 of zero leave it in place.
    const float way = wheel > 0.01f ? kStep : wheel < -0.01f ? -kStep : 0;
    m_Camera->SetTargetHeight(m_Camera->GetOrbitKey().Target.y + way);
    return true;
}

// What happens in each frame.

void CSkinPreview::Update(u32 timeMs, const CFastStringInt& help)
{
    // The first frame has no predecessor and counts as 0 ms. Otherwise a first call at 5000 ms
    // would move everything by five seconds at once.
    const u32 elapsed = m_LastTime ? timeMs - m_LastTime : 0;
    const float period = float(elapsed) / 1000;
    m_LastTime = timeMs;
    SHmsCameraDesc view;
    m_Camera->Update(timeMs, period);
    m_Camera->GetCameraDesc(&view);
    // The orbital camera is separate from the camera of the scene, so its view must be copied over
    // in each frame.
    m_Scene.GetCamera()->SetFromCameraDesc(view, {}, true);
    // The remainder keeps the time within one turn, so the angle stays exact however long the
    // preview runs. When the turntable is switched off, the time stands still and the model keeps
    // its angle.
    if (Settings.Turntable)
        Settings.TurntableTime = (Settings.TurntableTime + elapsed) % SGameSkinChooserPreview::kTurntablePeriod;

    CScene3d& scene = *GetScene();
    scene.BeginFrame(timeMs, period);
    // The pose and the events must be in place before UpdateSim, so that the simulation of this
    // frame already sees them.
    Pose(timeMs, period);
    SendCharacterEvents(timeMs);
    scene.UpdateSim();
    // Comes after the simulation, which could otherwise pose the joints again, and before
    // UpdateVis, so that this frame shows the result.
    if (Settings.RefPose) ResetToReferencePose();
    DrawArtistAids(m_InScene->TakeDrawSet());
    const SSceneHelperDrawSet& set = m_OverPicture->TakeDrawSet();
    GmVec3 place = { 0.9f, -0.47f, 0 }; // the screen's left is +x
    // Draws one line of text for each part between newlines. For "ab\ncd" the parts are 0 to 2 and
    // 3 to 5; then `start` is 6 and the loop ends. The last line has no newline, so `find` returns
    // npos, which is cut to the size. Empty lines draw no letters but still move the place down.
    for (size_t start = 0, end; start < help.size(); start = end + 1, place.y -= 0.03f) {
        end = std::min(help.find(u'\n', start), help.size());
        set.DrawText(std::u16string_view(help).substr(start, end - start), place, { .TextHeight = 0.03f });
    }
    scene.UpdateVis();
    m_InScene->Flush();
    m_OverPicture->Flush();
}

void CSkinPreview::Pose(u32 timeMs, float period)
{
    GmIso4 place;
    // Half of the period gives an angle of pi. The rotation comes before `m_Place`, so the model
    // turns about its own axis and not about the origin of the scene.
    place.RotateY(2 * kPi * float(Settings.TurntableTime) / SGameSkinChooserPreview::kTurntablePeriod);
    place.MultLeft(m_Place);
    if (CSceneVehicle* const vehicle = GetVehicle(); vehicle && vehicle->GetVis() && vehicle->PhyModel)
        Settings.PoseVehicle(*vehicle->GetVis(), *vehicle->PhyModel, place, timeMs, period);
    // Lasts for a single frame. It is cleared after the vehicle has been posed, and also when a
    // character or nothing is shown.
    Settings.ExhaustFlame = false;
    CSceneToyCharacter* const character = GetCharacter();
    if (!character || !character->GetCharVis()) return;
    // Writes the place and the angle into the character's state, as games do. SetLocation would restart the animations
    // whenever the turntable turns the character.
    SSceneCharVisState& state = character->GetCharVis()->State;
    state.Pos = place.Transl;
    // The angle of the forward axis on the ground: an axis along +z gives 0, and one along +x
    // gives pi / 2.
    state.Yaw = std::atan2(place.GetAxisZ().x, place.GetAxisZ().z);
    if (Settings.Lod > GetLodCount()) Settings.Lod = 0; // the former model had more levels of detail
    Settings.PoseCharacter(*character->GetCharVis());
}

void CSkinPreview::SendCharacterEvents(u32 timeMs)
{
    // The queue is emptied before the check for a character, so events posted while none is shown
    // are dropped and do not reach a later one.
    const std::vector<u32> events = std::exchange(m_CharacterEvents, {});
    const CSceneToyCharacter* const character = GetCharacter();
    const SCharVisInstance* const shown = character ? character->GetCharVis() : nullptr;
    if (!shown) return;
    // The manager holds the events of all characters in one list, and the id tells whom an event
    // is for.
    for (const u32 type : events)
        GetScene()->GetManager<CSceneMgrCharVis>()->Events.Events.push_back(
            { .Type = type, .Time = timeMs, .Id = shown->State.Id });
}

void CSkinPreview::ResetToReferencePose() const
{
    const CSceneToyCharacter* const character = GetCharacter();
    const SCharVisInstance* const shown = character ? character->GetCharVis() : nullptr;
    if (shown && shown->VisCst) shown->VisCst->Visual.ResetFromModel();
}

// What artists see besides the model: a text about it, its joints, collision shapes, lights and locators.

CPlugSolid2Model* CSkinPreview::GetModel() const
{
    if (const CSceneVehicle* const vehicle = GetVehicle()) {
        // For a vehicle, the counts and drawings cover the solid of its body alone. It may be null
        // while the vehicle has no visual state or no body.
        const SPlugVehicleVisQuality* const body = vehicle->GetVis() ? vehicle->GetVis()->GetModelBody() : nullptr;
        return body ? body->Solid.Get() : nullptr;
    }
    const CSceneToyCharacter* const character = GetCharacter();
    const SCharVisInstance* const shown = character ? character->GetCharVis() : nullptr;
    return shown && shown->VisCst ? shown->VisCst->Visual.Model.Get() : nullptr;
}

// The distances lie between the levels, so two distances mean three levels. A model without
// distances gives 0, and then Pose resets any chosen level to 0, which stands for no fixed level.
u32 CSkinPreview::GetLodCount() const
{
    const CPlugSolid2Model* const model = GetModel();
    return model && !model->LodDistances.empty() ? u32(model->LodDistances.size()) + 1 : 0;
}

static CFastString GetCounts(const CPlugSolid2Model* model, u32 lod)
{
    u32 primitives = 0, vertices = 0, indices = 0;
    // Levels count from 1, and each has one bit in the mask: level 3 tests bit 2, with the value
    // 4, so a part with the mask 6 counts for levels 2 and 3. Level 0 sets all bits and adds up
    // the parts of every level, which can be more than is visible at one time. `lod` must not
    // exceed 32.
    const u32 levels = lod > 0 ? 1u << (lod - 1) : 0xFFFFFFFF;
    if (model)
        for (const CPlugSolid2Model::SShadedGeom& geom : model->ShadedGeoms) {
            if (!geom.Visual || !(geom.LodMask & levels)) continue;
            ++primitives;
            vertices += geom.Visual->GetVertexCount();
            indices += geom.Visual->GetIndexCount();
        }
    return Format("cPrim=%d\r\ncVert=%d\r\ncTri=%d\r\n", primitives, vertices, indices / 3);
}

CFastStringInt CSkinPreview::GetText() const
{
    if (!Settings.Debug) return {};
    const SGameSkinChooserPreview& now = Settings;
    if (GetVehicle()) {
        CFastString text = "$<$888" + GetCounts(GetModel(), 0) + "$>";
        const std::pair<bool, const char*> lines[] = {
            { now.Night, "Night" },         { now.Damaged, "Damage" },    { now.Dirty, "Dirt" },
            { now.Open, "Open" },           { now.Detached, "Detached" }, { now.WheelsRotate, "Wheels rotate" },
            { now.Brake, "Brake" },         { now.Refs, "Referentials" }, { now.Visual, "Visual" },
            { now.Collision, "Collision" },
        };
        for (const auto& [isOn, name] : lines)
            if (isOn) text += CFastString(name) + "\r\n";
        return Widen(text);
    }
    if (!GetCharacter()) return {};
    // `Team` must be a valid index into the table of hues, as it is not checked here.
    const GmVec2 hues = SGameSkinChooserPreview::kCharacterTeamHues[now.Team];
    // The energy goes in quarters, so step 2 reads as 0.5. The counts follow the chosen level of
    // detail, whereas those of a vehicle cover all levels.
    CFastString text = "\r\n" + GetCounts(GetModel(), now.Lod) + Format("Evolution : %d\r\n", now.Evolution) +
                       Format("Energy : %3.1f\r\n", double(now.EnergyStep) / 4) +
                       Format("Team : %d (Hue = [%f, %f])\r\n", now.Team, double(hues.x), double(hues.y));
    if (now.Lod > 0) text += Format("Lod: %d/%d \r\n", now.Lod, GetLodCount());
    return Widen(text);
}

void CSkinPreview::DrawArtistAids(const SSceneHelperDrawSet& set) const
{
    const CPlugSolid2Model* const model = GetModel();
    const CSceneVehicle* const vehicle = GetVehicle();
    const CSceneMobil* const shown = m_Scene.GetVehicle();
    // These are the joints of the reference pose, so they do not follow moving parts. They go to
    // the lines that DrawHelpers uses for hidden things, and so show through the body. Each joint
    // is copied, because MultLeft changes the matrix it is called on.
    if (Settings.Refs && vehicle && model && model->Skel)
        for (const GmIso4& joint : model->Skel->RefGlobalJoints)
            set.Lines0->AddAxes(GmIso4(joint).MultLeft(shown->GetLocation()), 0.1f);
    if (Settings.Collision && vehicle && vehicle->PhyModel) {
        vehicle->PhyModel->UpdateCache(); // an artist may have changed the model meanwhile
        // Fetched only after UpdateCache, since the update may replace the surface.
        const GmSurfCompoundInstance* const surface = vehicle->PhyModel->Surface.get();
        const GmSurfCompound* const parts = surface ? surface->GetCompound() : nullptr;
        CSceneSurfaceDrawer drawer;
        drawer.HasPalette = false;
        // `Locations` runs parallel to `Parts`, so one index serves both. Without a surface,
        // `parts` is null and the loop does not start.
        for (size_t i = 0; parts && i < parts->Parts.size(); ++i) {
            const GmIso4 place = GmIso4(surface->Locations[i]).MultLeft(shown->GetLocation());
            drawer.Draw(*set.Triangles1, *parts->Parts[i].Surf, place, { 0, 0, 1, 0.05f });
            CSceneSurfaceDrawer::DrawWire(*set.Lines1, *parts->Parts[i].Surf, place, { 0, 0, 1, 0.5f });
        }
    }
    // DrawHelpers relies on this check: it uses the model, and the object that the model belongs
    // to, without testing for null.
    if (Settings.Helpers && model) DrawHelpers(set);
}

// Draws the frustums of the model's lights, and its locators as small boxes: strong where they are visible, and faint
// where something hides them.
void CSkinPreview::DrawHelpers(const SSceneHelperDrawSet& set) const
{
    const CPlugSolid2Model& model = *GetModel();
    const GmIso4 place = m_Scene.GetVehicle()->GetLocation();
    // Everything is drawn twice, opaque in one set of lines and at a fifth of that strength in the
    // other.
    for (const auto& [lines, alpha] : { std::pair(set.Lines1, 1.f), { set.Lines0, 0.2f } }) {
        for (const CPlugSolid2Model::SLight& light : model.Lights) {
            // Lights that are missing or have no frustum are skipped, as there is no volume to
            // outline.
            const auto* const shines = NodAs<GxLightFrustum>(light.Light ? light.Light->GetLight() : nullptr);
            if (!shines) continue;
            const GmFrustum& view = shines->View;
            // The color tells the two kinds of projection apart: light pink for parallel rays, and
            // a deeper red for rays that spread from a point.
            const GmVec4 color = view.IsOrtho ? GmVec4{ 1, 0.5f, 1, alpha } : GmVec4{ 1, 0, 0.5f, alpha };
            lines->AddFrustum(view, GmIso4(light.Location).MultLeft(place), color);
        }
        for (const CPlugSolid2Model::SLocator& point : model.Locators)
            lines->AddAlignedBox({ {}, { 0.02f, 0.02f, 0.02f } }, GmIso4(point.Location).MultLeft(place),
                                 { 1, 1, 0, alpha });
    }
}
