#pragma once

#include "control/frame.h"

#include <optional>

class CControlUrlLinks;

// A screen of a menu. The arrow keys move the focus to the next control in their direction.
class CGameMenuFrame : public CControlFrame {
    MW_CLASS(CGameMenuFrame, CControlFrame)

    CGameMenuFrame();
    ~CGameMenuFrame() override;

    // The menu shows and hides the frame, so a frame without a menu stays hidden.
    void SetIsVisible(bool isVisible) override;
    bool GetIsVisible() const override { return m_IsShown; }
    void FindUrlLinksControl(); // called by the menu before texts with links are drawn
    void OnShow();              // called by the menu when it has shown the frame
    void OnHide() { m_IsShown = false; }

    bool OnInputEvent(const SInputValue& event) override;
    bool IsActionHandledByRoot(const CControlBase& possibleBackButton) const override;
    CControlStyleSheet* GetStyleSheet() const override;
    SControlLinksOwner* GetUrlLinks() const override;
    CControlBase* FindNextFocusable(u32 direction) override;
    void OnFocusGone() override;
    void UpdateDirtyLayout() override;
    void PlaceChild(u32 index) override;
    void ArchiveState(CClassicArchive& archive) override;

    CMwId AutoBackButtonId{ "CardBack" };
    CMwNodRef<CPlugSound> UpDownSound, ShowSound;
    CMwNodRef<CMwCmdBlockMain> OnHideScript, OnBeforeShowScript, OnShowScript; // read from old files, but never run
    CMwNodLink<CGameMenu> Menu;
    CMwNodRef<CScene3d> FrameScene;
    bool AllowBgCamera = true;
    u32 NavigationDepth = 0; // saved with the frame; no code reads it

protected:
    void ArchiveChild(CClassicArchive& archive, u32 index, CMwNodRef<CControlBase>* child) override;

private:
    EMwParamResult RunOnShowScripts();

    bool m_IsShown = false;
    std::optional<GmVec3> m_LostFocus; // the place of the control that had the focus
    CMwNodLink<CControlUrlLinks> m_UrlLinksControl;
};
