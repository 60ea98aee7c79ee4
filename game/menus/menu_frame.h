#pragma once

#include "control/frame.h"

#include <optional>

class CControlUrlLinks;

// A screen of a menu, which shows and hides it. The arrows move the focus to whatever control lies there.
class CGameMenuFrame : public CControlFrame {
    MW_CLASS(CGameMenuFrame, CControlFrame)

    CGameMenuFrame();
    ~CGameMenuFrame() override;

    // The menu does it: a frame without one stays hidden.
    void SetIsVisible(bool isVisible) override;
    bool GetIsVisible() const override { return m_IsShown; }
    void FindUrlLinks(); // for the menu, before texts are drawn that have some
    void OnShow();       // once it has shown the frame
    void OnHide() { m_IsShown = false; }

    bool OnInputEvent(const SInputValue& event) override;
    bool IsActionHandledByRoot(const CControlBase& control) const override;
    CControlStyleSheet* GetStyleSheet() const override;
    SControlLinksOwner* GetUrlLinks() const override;
    CControlBase* FindNextFocusable(u32 direction) override;
    void OnFocusGone() override;
    void UpdateDirtyLayout() override;
    void PlaceChild(u32 index) override;
    void ArchiveState(CClassicArchive& archive) override;

    CMwId AutoBackButtonId{ "CardBack" };
    CMwNodRef<CPlugSound> UpDownSound, ShowSound;
    CMwNodRef<CMwCmdBlockMain> OnHideScript, OnBeforeShowScript, OnShowScript; // of old files: never run
    CMwNodLink<CGameMenu> Menu;
    CMwNodRef<CScene3d> FrameScene;
    bool AllowBgCamera = true;
    u32 NavigationDepth = 0; // for pages

protected:
    void ArchiveChild(CClassicArchive& archive, u32 index, CMwNodRef<CControlBase>* child) override;

private:
    EMwParamResult RunOnShowScripts();

    bool m_IsShown = false;
    std::optional<GmVec3> m_LostFocus; // where it was
    CMwNodLink<CControlUrlLinks> m_UrlLinks;
};
