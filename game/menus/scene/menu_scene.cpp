/*
 * Puts a 3D scene into a menu page: loads or creates it, gives it a camera, and can lay controls
 * in an overlay below the menus. ShowInCard runs the whole sequence. LoadScene must come first,
 * because SetupCamera reads the scene and SetView needs the camera that SetupCamera makes.
 * UnloadScene takes everything out of the viewport again, and also runs before each load and on
 * destruction.
 */
#include "game/menus/scene/menu_scene.h"

#include "control/lookup.h"
#include "game/scene/stage/shadows.h"
#include "hms/view/camera_rect.h"
#include "hms/view/viewport.h"
#include "scene/effects/colour/tone_mapping.h"
#include "scene/objects/location.h"
#include "scene/pocs/camera.h"
#include "scene/pocs/light.h"
#include "scene/scene2d.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"
#include "system/fid_nod_ref.h"

CGameMenuScene::CGameMenuScene(SMenuSceneContext context) : m_Context(std::move(context)) {}
CGameMenuScene::~CGameMenuScene() { CGameMenuScene::UnloadScene(); }

CScene3d* CGameMenuScene::GetScene() const { return m_Scene.Get(); }
CSceneCamera* CGameMenuScene::GetCamera() const { return m_Camera.Get(); }

void CGameMenuScene::LoadScene(CSystemFid* file)
{
    // The qualified call runs only this class's part. The override of a derived class is not
    // called, so what that class holds stays.
    CGameMenuScene::UnloadScene();
    m_IsSceneLoaded = true;
    if (m_Context.HideBackground) m_Context.HideBackground(true);
    // a map may have left its own settings in the viewport's shadow groups
    if (m_Context.Viewport) ConfigureMenuShadowGroups(*m_Context.Viewport);

    m_Scene = FidNodRef<CScene3d>(file).GetOrLoad();
    if (!m_Scene) m_Scene = CreateLitScene();
    if (auto* const mapping = static_cast<CSceneFxToneMapping*>(m_Scene->GetSceneFx(ClassIdOf<CSceneFxToneMapping>)))
        mapping->ResetAdaptation();
    SHmsLightingState& state = m_Scene->GetDefaultZone()->LightingState;
    state.SceneFlagA = state.SceneFlagB = false;
}

CMwNodRef<CScene3d> CGameMenuScene::CreateLitScene()
{
    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->OnCreate();
    const CMwNodRef<CSceneLight> ball = new CSceneLight, sun = new CSceneLight;
    // The ball light stands at (50, 50, 50), about 87 units from the origin, so its radius of 300
    // reaches well past it.
    ball->CreateBall({ 1, 1, 1 });
    ball->SetRadius(300);
    GmIso4 place;
    place.Transl = { 50, 50, 50 };
    scene->AddObject(*ball, { place });
    sun->CreateDirectional({ 1, 1, 1 });
    scene->AddObject(*sun, { GmIso4().SetLookAt({}, { 1, -1, 1 }) });
    return scene;
}

void CGameMenuScene::UnloadScene()
{
    // Clearing the flag first makes a repeated call do nothing, so the background is shown again
    // only once for each load.
    if (!std::exchange(m_IsSceneLoaded, false)) return;
    if (m_Camera) {
        m_Camera->SetViewport(nullptr);
        m_Camera->RemoveFromScene();
    }
    // Has to happen while m_Overlay still exists, since the viewport finds the zone to remove
    // through it.
    if (m_Overlay && m_Context.Viewport) m_Context.Viewport->RemoveOverlayZone(*m_Overlay->GetZone());
    m_Camera = nullptr;
    m_Scene = nullptr;
    m_Overlay = nullptr;
    m_Views.clear();
    if (m_Context.HideBackground) m_Context.HideBackground(false);
}

void CGameMenuScene::SetupCamera(const GmRect& rect)
{
    if (m_Camera) {
        m_Camera->SetViewport(nullptr);
        m_Camera->RemoveFromScene();
    }
    m_Camera = new CSceneCamera;
    SetDrawRect(m_Camera->GetHmsCamera(), rect);

    m_Views.clear();
    for (const auto& location : m_Scene->Locations) {
        const auto* const place = NodAs<CSceneLocationCamera>(location.Get());
        if (!place || m_Views.size() == kMaxViews) continue;
        m_Views.push_back({ place->GetCameraDesc(),
                            { place->FovRectMin.x, place->FovRectMin.y, place->FovRectMax.x, place->FovRectMax.y } });
    }
    // After this block m_Views has at least one entry. SetView below relies on that, and so does
    // GetView, which falls back to entry 0.
    if (m_Views.empty()) {
        SHmsCameraDesc desc = m_Camera->GetCameraDesc(true, true);
        desc.Fov = 30;
        m_Views.push_back({ desc });
    }
    m_Scene->AddObject(*m_Camera);
    m_Camera->SetViewport(m_Context.Viewport.Get());
    m_Camera->SetIsActive(true);
    SetView(m_Views[0]);
}

void CGameMenuScene::SetView(const SView& view) const
{
    m_Camera->SetFromCameraDesc(view.Desc, {}, true);
    CHmsCamera& camera = m_Camera->GetHmsCamera();
    // The rectangle from -1 to 1 in both directions is the whole view, so it needs no restriction.
    camera.FovRectEnable = view.FovRect != SView().FovRect;
    SetFovRect(camera, view.FovRect);
}

void CGameMenuScene::AddOverlayControl(CControlBase& control, const GmIso4& location)
{
    if (!m_Overlay) {
        constexpr u32 kPriority = 1; // draws this overlay below the menus
        m_Overlay = new CScene2d;
        m_Overlay->OnCreate();
        if (m_Context.Viewport) m_Context.Viewport->AddOverlayZone(*m_Overlay->GetZone(), kPriority);
    }
    m_Overlay->AddObject(control, { location });
}

void CGameMenuScene::ShowInCard(CSystemFid* file, CControlContainer* card)
{
    GmRect rect = SView().FovRect;
    if (CControlBase* const quad = FindControlByName(card, "QuadOverlay")) {
        rect = GetScreenRect(*quad);
        quad->SetIsVisible(false);
    }
    LoadScene(file);
    // The overlay is filled only after LoadScene, which would otherwise drop it along with the
    // former scene.
    if (CControlBase* const quad = FindControlByName(card, "QuadBg")) {
        const GmIso4 location = GetControlAbsoluteLocation(*quad);
        quad->SetIsVisible(false);
        if (const CMwNodRef<CControlBase> copy = CloneNodViaArchive(*quad)) {
            // The copy was made from a control that had just been hidden, so it must be shown
            // explicitly.
            copy->SetIsVisible(true);
            AddOverlayControl(*copy, location);
        }
    }
    SetupCamera(rect);
}

GmIso4 GetControlAbsoluteLocation(CControlBase& control)
{
    CControlBase& root = control.GetRoot();
    GmIso4 location;
    if (&root != &control) static_cast<CControlContainer&>(root).GetDescendantRelativeLocation(&location, control);
    return location.MultLeft(root.GetLocation());
}

GmRect GetScreenRect(CControlBase& control)
{
    constexpr float kAspect = 4.0f / 3; // the positions of controls assume a screen of this shape
    const GmVec3 center = GetControlAbsoluteLocation(control).Transl;
    const GmVec2 half = control.GetSize() * 0.5f;
    return { center.x - half.x, (center.y - half.y) * kAspect, center.x + half.x, (center.y + half.y) * kAspect };
}
