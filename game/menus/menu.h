#pragma once

#include "core/buffer.h"
#include "core/gm/gm_frustum.h"
#include "core/nod_link.h"
#include "system/fid_nod_ref.h"

#include <functional>

struct SInputValue;

// A set of screens, which are called frames, with their style, their sounds and a scene in the background. A menu shows
// one frame at a time. With `EnableFrameStack`, Back returns to the frame before; otherwise it presses the frame's own
// back button.
class CGameMenu : public CMwNod {
    MW_CLASS(CGameMenu, CMwNod)

    enum class EMenuOrder : u32 { Menu = 2, GameDialog = 5, SystemDialog = 8, BasicDialog = 11 };

    CGameMenu();
    ~CGameMenu() override;
    void OnCreate() override;
    void OnArchiveRead() override;

    const CFastBuffer<CMwNodRef<CGameMenuFrame>>& GetFrames() const { return Frames; }
    CGameMenuFrame* FindFrame(CMwId id) const;
    void AddFrame(CGameMenuFrame* frame); // takes the frame out of its former menu
    void RemoveFrame(CGameMenuFrame& frame);
    // Returns the index of the frame. For a frame of another menu returns kNoPlace, and nothing changes.
    u32 SetMainFrame(CGameMenuFrame* frame);
    CGameMenuFrame* GetMainFrame() const { return MainFrame; }

    // CGameMenuFrame::SetIsVisible calls PushFrame and PopFrame. Other code shows and hides frames with SetIsVisible.
    void PushFrame(CGameMenuFrame& frame);
    void PopFrame(CGameMenuFrame& frame); // does nothing unless `frame` is the current one
    void CloseFrames();                   // called when the application has hidden the menu
    bool Back();                          // false when there was nothing to go back to
    void RedrawAll();
    // Draws the controls of all frames in the styles of `sheet`. Also needed when the styles in the present sheet have
    // changed.
    void SetStyleSheet(CControlStyleSheet& sheet);

    CGameMenuFrame* GetCurrentFrame() const { return m_FrameHistory.empty() ? nullptr : m_FrameHistory.back(); }
    CControlBase* GetCurrentFocusedControl() const;
    bool OnInputEvent(const SInputValue& event);

    CMwNodRef<CPlugMusic> Music;
    CMwNodRef<CPlugSound> SoundDisplayed, SoundHidden, SoundPageChanged;
    CMwNodRef<CControlStyleSheet> StyleSheet;
    FidNodRef<CPlugBitmap> BackgroundBitmapUnderlay;
    FidNodRef<CScene3d> BackgroundScene;
    float BackgroundCameraFov = 30, BackgroundCameraNearZ = 1, BackgroundCameraFarZ = 1500;
    bool EnableFrameStack = false;
    EMenuOrder MenuOrder = EMenuOrder::Menu; // whether the menu lies above or below other displayed menus
    GmVec2 GridStep{ 0.02f, 0.02f };         // saved for tools: no other code reads it
    CMwNodRef<CScene2d> Overlay;             // holds the frame that is shown, and those that an effect is still hiding

    // How the menu is displayed.
    CMwNodLink<CHmsViewport> Viewport; // without a viewport there is no background
    // If these functions are set, the menu calls them instead of adding a frame to Overlay, or of removing it from
    // there.
    std::function<void(CGameMenuFrame&)> CustomAttachFrame, CustomDetachFrame;
    bool AreEffectsRun = true;
    bool IsDisplayed = false;
    std::function<void()> OnClosed; // called by CloseFrames

private:
    void ShowFrame(CGameMenuFrame& frame);
    void HideFrame(CGameMenuFrame& frame);
    void DetachFrame(CGameMenuFrame& frame);
    void UpdatePendingFrames();

    void ShowBackground(const CGameMenuFrame& frame);
    void HideUnusedBackground();
    void ShowUnderlay();
    void MakeUnderlay();
    void PrepareBackground(CScene3d& scene) const;

    void RemoveFrameAt(u32 index);
    void SetMainFrameMember(CGameMenuFrame* frame) { SetMainFrame(frame); }
    // Always returns null: the style of a control can be read from the control itself.
    CControlStyle* GetCurrentFocusedControlStyle() const { return nullptr; }
    GmVec3 GetFrustumCenter() const { return Frustum.GetBoundingBox().Center; }
    GmVec3 GetFrustumHalfDiag() const { return Frustum.GetBoundingBox().HalfDiag; }
    void SetFrustumCenter(GmVec3 center) { SetFrustum({ center, GetFrustumHalfDiag() }); }
    void SetFrustumHalfDiag(GmVec3 halfDiag) { SetFrustum({ GetFrustumCenter(), halfDiag }); }
    void SetFrustum(const GmBoxAligned& box);

    void ArchiveFrames(CClassicArchive& archive);
    void ReadOldFrames(CClassicArchive& archive, bool belongToMenu);
    void ReadOldStyles(CClassicArchive& archive);
    void SkipOldPlaces(CClassicArchive& archive);

    CFastBuffer<CMwNodRef<CGameMenuFrame>> Frames;
    CGameMenuFrame* MainFrame = nullptr;
    GmFrustum Frustum{ true, -1, -1, -1, 1, 1, 1 };
    std::vector<CGameMenuFrame*> m_FrameHistory;        // the last one is shown
    std::vector<CGameMenuFrame*> m_PendingHiddenFrames; // hidden frames whose effects have not ended yet
    const CMwNodRef<CMwCmdFastCall> m_UpdatePendingCommand;
    CMwNodRef<CSceneCamera> BackgroundCamera;
    CMwNodRef<CScene2d> m_Underlay;
    CMwNodLink<CPlugBitmap> m_UnderlayBitmap;
};
template <>
inline constexpr SMwEnum EnumOf<CGameMenu::EMenuOrder> = {
    "EMenuOrder",
    { "(future use)", "(future use)", "Menu", "(future use)", "(future use)", "GameDialog", "(future use)",
      "(future use)", "SystemDialog", "(future use)", "(future use)", "BasicDialog" },
};
