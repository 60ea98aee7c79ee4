#pragma once

#include "control/base.h"

class CScene3d;
class CSceneCamera;

// Shows a 3D scene within the rectangle of the control.
class CControlOverlay : public CControlBase {
    MW_CLASS(CControlOverlay, CControlBase)

    CControlOverlay();
    ~CControlOverlay() override;
    void OnCreate() override;
    void Draw() override;
    void Clean() override;
    void OnRemovedFromScene() override;
    void OnLocationChanged() override { PlaceWindow(); }

    CScene3d* GetShownScene() const { return m_ShownScene.Get(); }
    void SetShownScene(CScene3d* scene);

private:
    void PlaceWindow();
    void RemoveCamera();

    CMwNodRef<CScene3d> m_ShownScene;
    CMwNodRef<CSceneCamera> Camera; // exists from the first `Draw` until `Clean`
};
