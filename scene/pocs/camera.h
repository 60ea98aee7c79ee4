#pragma once

#include "core/buffer.h"
#include "hms/view/camera.h"
#include "scene/pocs/poc.h"

// A point of view that a viewport draws. A camera can carry an ear, and show 2D scenes over its picture.
class CSceneCamera : public CScenePoc {
    MW_CLASS(CSceneCamera, CScenePoc)

    CSceneCamera();
    ~CSceneCamera() override;

    CHmsCamera& GetHmsCamera() const { return static_cast<CHmsCamera&>(GetHmsPoc()); }
    SHmsCameraDesc GetCameraDesc(bool withNear, bool withFar) const;
    void SetFromCameraDesc(const SHmsCameraDesc& desc, const GmVec3& velocity, bool atOnce);
    void ApplySceneSettings(); // takes how far the camera sees, and the colour of the background, from its 3D scene

    // Shows a 2D scene over the picture. Scenes of a lower priority lie below. While the camera has no viewport, the 2D
    // scene waits for one.
    void AddOverlay(CScene2d& scene, u32 priority = 18);
    void RemoveOverlay(CScene2d& scene);
    void SetViewport(CHmsViewport* viewport); // the viewport draws the camera and its overlays; null: none does

    void Activate() override;
    void Deactivate() override;
    void SetLocation(const GmIso4& location, CSceneSector* sector) override;
    using CSceneObject::SetLocation;
    void SetVelocity(const GmVec3& velocity) override;
    void AddToSector(CSceneSector& sector, const GmIso4& location) override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;

    CMwNodRef<CSceneListener> Listener;

private:
    void AddToSceneEffects(); // adds the camera to the effects of its scene
    void OnOverlayEnds(CMwNod* released);
    void AppendOverlay(CScene2d* scene);
    void RemoveOverlayAt(u32 index);
    u32 GetPrecalcRenderIndex() const { return GetHmsCamera().iPrecalcRender; }
    void SetPrecalcRenderIndex(u32 index) { GetHmsCamera().iPrecalcRender = CHmsCamera::EPrecalcRender(index); }
    u32 GetPrecalcRenderCount() const;

    CFastArray<CScene2d*> Overlays;               // in the order in which they were added
    std::vector<CMwNodWatch<CScene2d>> m_Watches; // one for each of `Overlays`, in the same order
};
