#pragma once

#include "core/gm/gm_2d.h"
#include "core/nod_link.h"
#include "hms/view/camera_desc.h"

#include <functional>

// What the scene needs from the application that shows it. Without a viewport the scene exists, but is not drawn.
struct SMenuSceneContext {
    CMwNodLink<CHmsViewport> Viewport = {};
    // Hides the background of the menus while the scene takes its place.
    std::function<void(bool isHidden)> HideBackground = {};
};

// A live scene in a page of the menus or of an editor.
class CGameMenuScene : public CMwNod {
public:
    explicit CGameMenuScene(SMenuSceneContext context);
    ~CGameMenuScene() override;

    // Loads the scene of `file`. Without a file, or if the file gives no scene, creates a scene with two lights.
    virtual void LoadScene(CSystemFid* file);
    virtual void UnloadScene();
    void SetupCamera(const GmRect& rect);
    // Shows the scene in the rectangle of the card's control "QuadOverlay", and a copy of the card's control "QuadBg"
    // in an overlay below the menus. Hides the two controls themselves.
    void ShowInCard(CSystemFid* file, CControlContainer* card);
    void AddOverlayControl(CControlBase& control, const GmIso4& location);

    CScene3d* GetScene() const;
    CSceneCamera* GetCamera() const;

    // The views that the scene offers: one for each CSceneLocationCamera in it, up to kMaxViews, or a default one if
    // there is none.
    struct SView {
        SHmsCameraDesc Desc = {};
        GmRect FovRect = { -1, -1, 1, 1 };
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
    bool m_IsSceneLoaded = false;
};

GmIso4 GetControlAbsoluteLocation(CControlBase& control);
// Returns the part of the screen that the control covers, as cameras need it: from -1 to 1 in both directions.
GmRect GetScreenRect(CControlBase& control);
