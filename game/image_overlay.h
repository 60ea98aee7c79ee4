#pragma once

#include "core/nod_link.h"

class CHmsViewport;
class CScene2d;
class CSceneMobil;

// Fills the scene with a picture, behind all else.
CMwNodRef<CSceneMobil> CreateScene2dImageMobil(CScene2d& scene, CMwNod& image);

// A picture over the whole screen, while a game loads.
class SImageOverlay {
public:
    ~SImageOverlay() { Hide(); }

    void Show(CMwNod* image, CHmsViewport* viewport); // does nothing if an image is shown already
    void Hide();
    bool IsActive() const { return bool(m_Scene); }

private:
    CMwNodRef<CMwNod> m_Image;
    CMwNodRef<CScene2d> m_Scene;
    CMwNodRef<CSceneMobil> m_Mobil;
    CMwNodLink<CHmsViewport> m_Viewport;
};
