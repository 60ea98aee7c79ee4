#pragma once

#include "core/gm/gm_frustum.h"
#include "core/id.h"
#include "plug/file/bitmap_render.h"

// A picture of a 3D scene, as a camera in that scene sees it.
class CPlugBitmapRenderScene3d : public CPlugBitmapRenderCamera {
    MW_CLASS(CPlugBitmapRenderScene3d, CPlugBitmapRenderCamera)

    CPlugBitmapRenderScene3d() { CreateOverlayCameraSettings(); }
    ~CPlugBitmapRenderScene3d() override;
    void OnArchiveRead() override;

    // Replaces the earlier camera. Also creates the scene if there is none.
    void CreateCamera();
    void CreateOverlayCameraSettings();

    CMwNodRef<CScene3d> Scene3d;
    // Settings of the camera that CreateCamera makes. CameraId has no effect.
    GmIso4 Location;
    CMwId CameraId;
    GmFrustum Frustum;

private:
    void SetScene(CScene3d* scene);
    void ArchiveScene(CClassicArchive& archive);
    void RemoveCamera();

    CMwNodRef<CSceneCamera> m_SceneCamera;
    bool m_HasOwnScene = false; // whether CreateCamera has made the scene, which is then not stored
};
