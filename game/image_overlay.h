#pragma once

#include "core/nod_link.h"

#include <functional>

class CHmsViewport;
class CScene2d;
class CSceneMobil;

// A picture over the whole screen, while a game loads.
class SImageOverlay {
public:
    ~SImageOverlay() { Hide(); }

    void Show(CMwNod* image, CHmsViewport* viewport); // the first one stays until it is hidden
    void Hide();
    bool IsActive() const { return bool(m_Scene); }

    // The application's: a quad with the image, standing in the scene at that depth.
    static inline std::function<CMwNodRef<CSceneMobil>(CMwNod& image, CScene2d& scene, float depth)> s_CreateImageMobil;

private:
    CMwNodRef<CMwNod> m_Image;
    CMwNodRef<CScene2d> m_Scene;
    CMwNodRef<CSceneMobil> m_Mobil;
    CMwNodLink<CHmsViewport> m_Viewport;
};
