#pragma once

#include "game/application/ctn_app.h"
#include "game/drovalink/browser.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"

// Shows a dialog that can be answered several times. The destructor closes it.
//   for (;; dialog.AskAgain()) { while (dialog.GetAnswer() == CDialogLayer::kNoAnswer) co_await NextFrame(); ...
class CRepeatedDialog {
public:
    CRepeatedDialog(CGameCtnMenus& menus, CGameMenuFrame* frame)
        : m_Menus(&menus), m_Frame(frame), m_Answer(menus.ShowDialog(frame))
    {
    }
    CRepeatedDialog(const CRepeatedDialog&) = delete;
    ~CRepeatedDialog() { m_Menus->CloseDialog(m_Answer); }

    u32 GetAnswer() const { return *m_Answer; }
    // Shows the dialog for another answer. If it was closed meanwhile, the answer is kCancel.
    void AskAgain()
    {
        const CMwNodRef<CGameMenu>& menu = m_Menus->Dialogs;
        const bool isOpen = m_Frame && menu && menu->IsDisplayed && menu->GetCurrentFrame() == m_Frame.Get();
        m_Answer = isOpen ? m_Menus->ShowDialog(m_Frame.Get()) : std::make_shared<u32>(CDialogLayer::kCancel);
    }

private:
    const CMwNodRef<CGameCtnMenus> m_Menus;
    const CMwNodRef<CGameMenuFrame> m_Frame;
    CGameCtnMenus::CAnswer m_Answer;
};

// The constructor disables the in-game browser. The destructor enables the browser again, if the program allows that.
class CBrowserBlocker {
public:
    explicit CBrowserBlocker(const CGameCtnApp* app)
        : m_Browser(app && app->SystemOverlay ? app->SystemOverlay->GetDrovalinkBrowser().Get() : nullptr)
    {
        if (m_Browser) m_Browser->UpdateEnabled(false);
    }
    CBrowserBlocker(const CBrowserBlocker&) = delete;
    ~CBrowserBlocker()
    {
        if (m_Browser) m_Browser->UpdateEnabled();
    }

private:
    const CMwNodLink<CGameDrovalinkBrowser> m_Browser;
};
