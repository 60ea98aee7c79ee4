/*
 * Shows a 3D scene through a camera that draws into the control's rectangle. The first `Draw`
 * inside a 2D scene creates the camera, `SetShownScene` moves it to another scene, and `Clean`,
 * removal from the scene or destruction takes it away. `PlaceWindow` follows the control's box and
 * location.
 */
#include "control/panels/overlay.h"

#include "core/chunk_rows.h"
#include "hms/view/camera_rect.h"
#include "hms/view/viewport.h"
#include "hms/zone.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/scene3d.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CControlOverlay) = {
    .ClassId = 0x07013000,
    .Factory = MwNew<CControlOverlay>,
    .Members = {
        VALUE(CScene3d*, Scene, GET(GetShownScene), SET(SetShownScene)),
        NODE(Camera, CSceneCamera, .Access = kRead),
    },
    .Chunks = {
        {0x000, kReadOnly},
        {0x001, kSaved, STORES(it.m_ShownScene, OldReals<2>())},
    },
};
// clang-format on

CControlOverlay::CControlOverlay() { IsStackNeeded = false; }
CControlOverlay::~CControlOverlay() { RemoveCamera(); }

void CControlOverlay::OnCreate()
{
    CControlBase::OnCreate();
    m_ShownScene = new CScene3d;
    m_ShownScene->OnCreate();
}

void CControlOverlay::SetShownScene(CScene3d* scene)
{
    m_ShownScene = scene;
    // The camera leaves the old scene before it enters the new one. With a null scene it is kept,
    // but belongs to none.
    if (Camera) Camera->RemoveFromScene();
    if (Camera && scene) scene->AddObject(*Camera);
    Draw();
}

void CControlOverlay::Draw()
{
    if (!Scene || !Scene->IsKindOf(ClassIdOf<CScene2d>)) return;
    if (HasDesignedSolid()) SetBoxFromVisual(false);
    if (m_ShownScene && !Camera) {
        Camera = new CSceneCamera;
        Camera->GetHmsCamera().SetFov(60);
        Camera->SetViewport(GetVisionViewport(0));
        m_ShownScene->AddObject(*Camera);
    }
    PlaceWindow();
    // The two values are opposites when all is well; equality means that the camera must be
    // switched.
    if (Camera && Camera->GetIsActive() == IsActuallyHidden()) Camera->SetIsActive(!IsActuallyHidden());
    CControlBase::Draw();
}

// Sets the part of the screen in which the camera draws. The screen goes from -1 to 1 on both axes.
void CControlOverlay::PlaceWindow()
{
    const CHmsZone* const zone = GetZone();
    if (!Camera || !zone) return;
    GmBoxAligned box = Box.IsEmpty() ? GmBoxAligned{ {}, { 0.2f, 0.2f, 0 } } : Box;
    box.Transform(GetLocation());
    // Scaling a unit vector gives half the screen's extent in zone units. If `half.x` is 1.6, an
    // edge at 0.8 lands at 0.5.
    GmVec3 half{ 1, 1, 1 };
    zone->ApplyZoneScale(half);
    if (half.x == 0 || half.y == 0) return;
    // A negative scale swaps the edges: 0.2 and 0.6 divided by -1 are sorted to -0.6 and -0.2.
    const auto [xMin, xMax] = std::minmax({ box.Min().x / half.x, box.Max().x / half.x });
    const auto [yMin, yMax] = std::minmax({ box.Min().y / half.y, box.Max().y / half.y });
    SetDrawRect(Camera->GetHmsCamera(), { xMin, yMin, xMax, yMax });
}

void CControlOverlay::RemoveCamera()
{
    if (!Camera) return;
    Camera->SetViewport(nullptr);
    Camera->RemoveFromScene();
    Camera = nullptr;
}

void CControlOverlay::Clean()
{
    RemoveCamera();
    CControlBase::Clean();
}

void CControlOverlay::OnRemovedFromScene()
{
    Clean();
    CControlBase::OnRemovedFromScene();
}
