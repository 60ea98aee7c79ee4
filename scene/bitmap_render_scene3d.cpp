/*
 * Puts a camera into a 3D scene and gives it to the base class as the view to render. Location and
 * Frustum are only settings: a change to them takes effect at the next CreateCamera. Reading a
 * file ends with that call, and the destructor takes the camera out again, since others may still
 * hold the scene.
 */
#include "scene/bitmap_render_scene3d.h"

#include "core/chunk_rows.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"

// clang-format off
MW_CLASS_TABLE(CPlugBitmapRenderScene3d) = {
    .ClassId = 0x0A01D000,
    .Factory = MwNew<CPlugBitmapRenderScene3d>,
    .Members = {
        NODE(Scene3d, CScene3d, SET(SetScene)),
        FIELD(Location),
        ACTION(CreateCamera),
        ACTION(CreateOverlayCameraSettings),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveScene(archive))},
        {0x001, kSaved, STORES(it.Location, it.CameraId, it.Frustum)},
    },
};
// clang-format on

CPlugBitmapRenderScene3d::~CPlugBitmapRenderScene3d() { RemoveCamera(); }

void CPlugBitmapRenderScene3d::SetScene(CScene3d* scene)
{
    Scene3d = scene;
    m_HasOwnScene = false;
}

void CPlugBitmapRenderScene3d::ArchiveScene(CClassicArchive& archive)
{
    // A scene that CreateCamera made is written as null. After such a file is read, OnArchiveRead
    // makes a new one.
    CMwNodRef<CScene3d> scene = m_HasOwnScene ? nullptr : Scene3d;
    DoFields(archive, scene);
    if (!archive.IsWriting) SetScene(scene.Get());
}

void CPlugBitmapRenderScene3d::OnArchiveRead()
{
    CPlugBitmapRenderCamera::OnArchiveRead();
    CreateCamera();
}

void CPlugBitmapRenderScene3d::CreateOverlayCameraSettings()
{
    Location = {};
    CameraId = {};
    // The box has half sizes 1, 0.75 and 1, which gives a 4:3 view.
    Frustum.SetOrtho({ {}, { 1, 0.75f, 1 } });
}

void CPlugBitmapRenderScene3d::RemoveCamera()
{
    // The camera is removed through itself, because after SetScene, Scene3d may be a different
    // scene from the one that holds it.
    if (m_SceneCamera) m_SceneCamera->RemoveFromScene();
    m_SceneCamera = nullptr;
}

void CPlugBitmapRenderScene3d::CreateCamera()
{
    RemoveCamera();
    if (!Scene3d) {
        Scene3d = new CScene3d;
        Scene3d->NewSector();
        m_HasOwnScene = true;
    }
    m_SceneCamera = new CSceneCamera;
    Scene3d->AddObject(*m_SceneCamera);
    CHmsCamera& camera = m_SceneCamera->GetHmsCamera();
    camera.SetLocationNow(Location);
    camera.Projection = Frustum;
    camera.PickEnable = false;
    m_SceneCamera->Activate();
    Camera = &camera;
    RendererFlags = RendererFlags2 = 0;
}
