/*
 * Joins a CHmsCamera to its scene and passes on what happens to it: places and velocities to the
 * listener, overlays to the viewport, and the camera itself to the scene's effects. Viewport,
 * scene and overlays may come in any order, so what could not be passed on at first is made up for
 * in SetViewport and OnAddedToScene. Overlays and m_Watches run in parallel and must change
 * together, because an index in one is used in the other.
 */
#include "scene/pocs/camera.h"

#include "hms/view/viewport.h"
#include "scene/effects/fx_mgr.h"
#include "scene/pocs/listener.h"
#include "scene/scene2d.h"
#include "scene/scene3d.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CSceneCamera) = {
    .ClassId = 0x0A00A000,
    .Factory = MwNew<CSceneCamera>,
    .Members = {
        NODE(Overlays, CScene2d, .Access = kRead | kAdd | kRemove, ADD(AppendOverlay), SUB(RemoveOverlayAt)),
        VALUE(u32, iPrecalcRender, GET(GetPrecalcRenderIndex), SET(SetPrecalcRenderIndex)),
        VALUE(u32, cPrecalcRender, .Access = kRead, GET(GetPrecalcRenderCount)),
        NODE(Listener, CSceneListener),
    },
};
// clang-format on

CSceneCamera::CSceneCamera() : CScenePoc(new CHmsCamera) { IsSavedWithScene = false; }

CSceneCamera::~CSceneCamera()
{
    while (!Overlays.empty()) RemoveOverlay(*Overlays.back());
}

u32 CSceneCamera::GetPrecalcRenderCount() const
{
    const CHmsZone* const zone = GetHmsCamera().Zone;
    return zone ? u32(zone->PrecalcRenders.size()) : 0;
}

SHmsCameraDesc CSceneCamera::GetCameraDesc(bool withNear, bool withFar) const
{
    return GetHmsCamera().GetCameraDesc(withNear, withFar);
}

void CSceneCamera::SetFromCameraDesc(const SHmsCameraDesc& desc, const GmVec3& velocity, bool atOnce)
{
    SetLocation(desc.Location, nullptr);
    GetHmsCamera().SetFromCameraDesc(desc, atOnce);
    // Must follow SetLocation: for a velocity of 0, the listener estimates one from its latest
    // places, and the new place has to be among them.
    SetVelocity(velocity);
}

void CSceneCamera::ApplySceneSettings()
{
    const auto* const scene = NodAs<CScene3d>(Scene);
    if (!scene) return;
    GetHmsCamera().SetFarZ(scene->CameraFarZ);
    if (CHmsViewport* viewport = GetHmsCamera().Viewport.Get())
        viewport->CameraClearDesc.ClearColor = scene->CameraClearColor;
}

void CSceneCamera::SetViewport(CHmsViewport* viewport)
{
    const CHmsViewport* const former = GetHmsCamera().Viewport.Get();
    // Without this, setting the same viewport again would take everything out and put it back.
    if (viewport == former) return;
    if (former) {
        // The overlays leave before the camera, because the loop reaches the viewport through the
        // camera.
        for (const CScene2d* scene : Overlays) GetHmsCamera().Viewport->RemoveOverlayZone(*scene->GetZone());
        GetHmsCamera().Viewport->RemoveCamera(GetHmsCamera());
    }
    if (!viewport) return;
    viewport->AddCamera(GetHmsCamera());
    // For a scene added while there was no viewport, SortOrder holds the priority that AddOverlay
    // left there.
    for (CScene2d* scene : Overlays) viewport->AddOverlayZone(*scene->GetZone(), scene->GetZone()->SortOrder);
    // The background colour is stored in the viewport, so a new viewport has to be given it again.
    ApplySceneSettings();
    if (GetIsActive()) AddToSceneEffects();
}

void CSceneCamera::AddToSceneEffects()
{
    if (CSceneFxMgr* const effects = Scene ? Scene->GetSceneFxMgr() : nullptr) effects->AddCamera(GetHmsCamera());
}

void CSceneCamera::AddOverlay(CScene2d& scene, u32 priority)
{
    // A scene that is already shown keeps its place: added with 18 and then with 5, it stays at
    // 18.
    if (!scene.GetZone() || std::ranges::count(Overlays, &scene)) return;
    Overlays.push_back(&scene);
    // Overlays holds plain pointers, so the watch has to report the end of a scene before its
    // pointer goes stale.
    m_Watches.emplace_back(MwBind<&CSceneCamera::OnOverlayEnds, CMwNod*>(*this), &scene);
    if (CHmsViewport* viewport = GetHmsCamera().Viewport.Get())
        viewport->AddOverlayZone(*scene.GetZone(), priority);
    else
        scene.GetZone()->SortOrder = priority;
}

void CSceneCamera::RemoveOverlay(CScene2d& scene)
{
    const auto found = std::ranges::find(Overlays, &scene);
    if (found == Overlays.end()) return;
    // The index is taken from `found`, which is invalid once Overlays has been erased from. So the
    // watch goes first.
    m_Watches.erase(m_Watches.begin() + (found - Overlays.begin()));
    Overlays.erase(found);
    if (CHmsViewport* viewport = GetHmsCamera().Viewport.Get()) viewport->RemoveOverlayZone(*scene.GetZone());
}

void CSceneCamera::AppendOverlay(CScene2d* scene)
{
    if (scene) AddOverlay(*scene);
}

void CSceneCamera::RemoveOverlayAt(u32 index)
{
    if (index < Overlays.size()) RemoveOverlay(*Overlays[index]);
}

void CSceneCamera::OnOverlayEnds(CMwNod* released)
{
    // The watch that has ended is the one whose Nod is null. If that is the second of three, the
    // second overlay goes.
    const auto ended = std::ranges::find(m_Watches, nullptr, &CMwNodWatch<CScene2d>::Nod);
    const auto scene = Overlays.begin() + (ended - m_Watches.begin());
    CHmsViewport* const viewport = GetHmsCamera().Viewport.Get();
    // The scene is asked for its zone only if `released` is set; otherwise its pointer is dropped
    // without being followed.
    if (released && viewport) viewport->RemoveOverlayZone(*(*scene)->GetZone());
    Overlays.erase(scene);
    m_Watches.erase(ended);
}

void CSceneCamera::Activate()
{
    CScenePoc::Activate();
    if (Listener) Listener->Activate();
    AddToSceneEffects();
}

void CSceneCamera::Deactivate()
{
    CScenePoc::Deactivate();
    if (Listener) Listener->Deactivate();
}

void CSceneCamera::SetLocation(const GmIso4& location, CSceneSector* sector)
{
    CScenePoc::SetLocation(location, sector);
    // `sector` may be null, as in SetFromCameraDesc, so the listener gets the sector that the
    // camera is in after the base call.
    if (Listener) Listener->SetLocation(location, GetSector());
}

void CSceneCamera::SetVelocity(const GmVec3& velocity)
{
    CScenePoc::SetVelocity(velocity);
    if (Listener) Listener->SetVelocity(velocity);
}

void CSceneCamera::AddToSector(CSceneSector& sector, const GmIso4& location)
{
    CScenePoc::AddToSector(sector, location);
    if (Listener) Listener->AddToSector(sector, location);
}

void CSceneCamera::OnAddedToScene()
{
    ApplySceneSettings();
    CScenePoc::OnAddedToScene();
}

void CSceneCamera::OnRemovedFromScene()
{
    // The effects are reached through Scene, so this comes before the base class handles the
    // removal. Deactivate leaves the camera registered with them.
    if (CSceneFxMgr* const effects = Scene ? Scene->GetSceneFxMgr() : nullptr) effects->RemoveCamera(GetHmsCamera());
    CScenePoc::OnRemovedFromScene();
    if (Listener) Listener->GetHmsListener().PlaceInZone(nullptr, {});
}
