#pragma once

#include "core/gm/gm_frustum.h"
#include "core/nod_link.h"
#include "curve/color.h"

// The colours of the safe frame.
class CGameSafeFrameConfig : public CMwNod {
    MW_CLASS(CGameSafeFrameConfig, CMwNod)

    SFuncColor Color{ { 0.5f, 0.5f, 0.5f }, 0.412f }, LinesColor{ { 0.5f, 0.5f, 0.5f }, 0.5f };

    static CMwNodRef<CGameSafeFrameConfig> s_Current; // null: a dark frame
};

// Shows over a camera's picture what a picture of another size would hold, and makes the camera show it all.
class CGameSafeFrame : public CMwNod {
    MW_CLASS(CGameSafeFrame, CMwNod)

    CGameSafeFrame();
    ~CGameSafeFrame() override;

    // For each picture, in this order.
    void Update();
    void ApplyToCamera();
    void SetEnabled(bool isEnabled);
    bool IsEnabled() const { return m_IsEnabled; }

    // At distance 1 from the camera: what is shown, and what the other picture would hold of it.
    GmRect GetSafeWindow() const;
    GmRect GetTargetWindow() const;
    GmRect GetInnerRect() const; // the second within the first, which reaches from -1 to 1
    GmVec2 GetPixelSize() const; // of the picture; at least 1 x 1

    u32 SafeFrameSizeX = 1920, SafeFrameSizeY = 1080; // in pixels
    float Zoom = 1;
    GmVec2 Position;
    bool AutoZoom = true;
    CMwNodRef<CSceneCamera> Camera;
    CMwNodLink<CHmsViewport> Viewport;
    GmRect Rect{ -1, -1, 1, 1 }; // of the screen, where the picture is

private:
    float GetHalfHeight() const;
    void Build();

    bool m_IsEnabled = true;
    GmFrustum m_OwnView{ .YMin = 0, .YMax = 0 }; // that the camera got last,
    float m_HalfHeight = 1;                      // and the one before
    CMwNodRef<CScene2d> m_Scene;
    CMwNodRef<CPlugTree> m_Tree;
    CMwNodRef<CPlugVisualIndexedTriangles> m_Band;
    CMwNodRef<CPlugVisualIndexedLines> m_Border;
};
