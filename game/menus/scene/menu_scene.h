#pragma once

#include "core/gm/gm_2d.h"
#include "core/nod_link.h"
#include "hms/view/camera_desc.h"

#include <functional>

// Of the application that shows the scene. Without a viewport everything is there, and nothing is drawn.
struct SMenuSceneContext {
    CMwNodLink<CHmsViewport> Viewport = {};
    std::function<void(bool isHidden)> HideBackground = {}; // of the menus, which the scene takes the place of
};

// A live scene in a page of the menus or of an editor.
class CGameMenuScene : public CMwNod {
public:
    explicit CGameMenuScene(SMenuSceneContext context);
    ~CGameMenuScene() override;

    // Without a file, or when it gives no scene, there are two lights.
    virtual void LoadScene(CSystemFid* file);
    virtual void UnloadScene();
    void SetupCamera(const GmRect& rect);
    // In the rectangle of the control "QuadOverlay", before a copy of "QuadBg". Both are hidden.
    void ShowInCard(CSystemFid* file, CControlContainer* card);
    void AddOverlayControl(CControlBase& control, const GmIso4& location);

    CScene3d* GetScene() const;
    CSceneCamera* GetCamera() const;

    // Where cameras may stand: the first places that the scene has for them.
    struct SView {
        SHmsCameraDesc Desc = {};
        GmRect Rect = { -1, -1, 1, 1 };
    };
    static constexpr size_t kMaxViews = 8;
    const std::vector<SView>& GetViews() const { return m_Views; }
    const SView& GetView(u32 index) const { return m_Views[index < m_Views.size() ? index : 0]; }
    void SetView(const SView& view) const;

protected:
    const SMenuSceneContext m_Context;

private:
    static CMwNodRef<CScene3d> CreateLitScene();

    CMwNodRef<CScene2d> m_Overlay;
    CMwNodRef<CScene3d> m_Scene;
    CMwNodRef<CSceneCamera> m_Camera;
    std::vector<SView> m_Views;
    bool m_IsInUse = false;
};

GmIso4 GetControlAbsoluteLocation(CControlBase& control);
GmRect GetScreenRect(CControlBase& control); // that it covers, for cameras
