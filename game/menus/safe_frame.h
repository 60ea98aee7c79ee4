#pragma once

#include "core/gm/gm_frustum.h"
#include "core/nod_link.h"
#include "curve/color.h"

// The colours of the frame that CGameSafeFrame draws.
class CGameSafeFrameConfig : public CMwNod {
    MW_CLASS(CGameSafeFrameConfig, CMwNod)

    SAlphaColor Color{ { 0.5f, 0.5f, 0.5f }, 0.412f }, LinesColor{ { 0.5f, 0.5f, 0.5f }, 0.5f };

    static CMwNodRef<CGameSafeFrameConfig> s_FrameColors; // no code sets this; while it is null, safe frames are dark
};

// Draws a frame over the picture of a camera. The frame shows what would be seen in a picture of SafeFrameSizeX x
// SafeFrameSizeY pixels. Also changes the camera's view: with `AutoZoom`, all that lies in the frame can be seen.
class CGameSafeFrame : public CMwNod {
    MW_CLASS(CGameSafeFrame, CMwNod)

    CGameSafeFrame();
    ~CGameSafeFrame() override;

    // Update and ApplyToCamera are to be called for each picture, in this order.
    void Update();
    void ApplyToCamera();
    void SetEnabled(bool isEnabled);
    bool IsEnabled() const { return m_IsEnabled; }

    // Rectangles in the plane at distance 1 from the camera. GetSafeWindow returns what the camera shows,
    // GetTargetWindow what a picture of SafeFrameSizeX x SafeFrameSizeY would show.
    GmRect GetSafeWindow() const;
    GmRect GetTargetWindow() const;
    GmRect GetTargetRectInView() const; // the target window, in units in which the safe window reaches from -1 to 1
    GmVec2 GetPixelSize() const;        // the size of `ViewRect` in pixels; at least 1 x 1

    // The size of the picture that the frame stands for, in pixels.
    u32 SafeFrameSizeX = 1920, SafeFrameSizeY = 1080;
    float Zoom = 1;
    GmVec2 Position;
    bool AutoZoom = true;
    CMwNodRef<CSceneCamera> FramedCamera;
    CMwNodLink<CHmsViewport> Viewport;
    GmRect ViewRect{ -1, -1, 1, 1 }; // the part of the screen where the picture is

private:
    float GetOriginalViewHalfHeight() const;
    void Build();

    bool m_IsEnabled = true;
    GmFrustum m_AppliedView{ .YMin = 0, .YMax = 0 }; // the view that ApplyToCamera has set last
    // Half the height of the view that the camera's owner has set, at distance 1 from the camera.
    float m_OriginalViewHalfHeight = 1;
    CMwNodRef<CScene2d> m_Scene;
    CMwNodRef<CPlugTree> m_Tree;
    CMwNodRef<CPlugVisualIndexedTriangles> m_Band;
    CMwNodRef<CPlugVisualIndexedLines> m_Border;
};
