#pragma once

#include "core/nod_link.h"

#include <memory>

class SGameMenuContext;

// The dialogs that are open in one menu; the last one is seen. Each showing has an answer of its own: it stays 0 until
// the player has given one. What nobody can see, and what others close or replace, has a code for that.
class CDialogLayer {
public:
    using CAnswer = std::shared_ptr<const u32>;
    enum ECode : u32 { kNoAnswer, kOk, kCancel }; // what most buttons answer
    struct SShowing {
        u32 Unanswered = kCancel; // the code when it ends by itself
    };

    // One that covers shows the former dialog again when the one above it closes; others hold one dialog only.
    CDialogLayer(const CMwNodRef<CGameMenu>& menu, const CMwNodRef<CGameDialogs>& basicDialogs, bool covers);
    CDialogLayer(const CDialogLayer&) = delete;
    ~CDialogLayer();

    CAnswer Show(CGameMenuFrame* frame, const SShowing& showing);
    // Another screen of the dialog that is seen: whoever waits for its answer waits on.
    CAnswer Continue(CGameMenuFrame* frame);
    void Answer(u32 code); // to the one that is seen. It stays
    void Close();
    bool Close(const CAnswer& answer); // that showing, if it still is one
    CGameMenuFrame* GetFrame() const;  // null: no dialog is seen

private:
    struct SOpen {
        CMwNodRef<CGameMenuFrame> Frame;
        std::shared_ptr<u32> Answer;
        SShowing Showing;
    };
    SGameMenuContext* GetContext() const;
    void ShowFrame(CGameMenuFrame& frame);
    void Remove(size_t index);
    void RemoveAll();

    const CMwNodRef<CGameMenu>& m_Menu;
    const CMwNodRef<CGameDialogs>& m_BasicDialogs; // know how menus are shown
    const bool m_Covers;
    std::vector<SOpen> m_Open;
    CMwNodLink<CGameMenu> m_ToldMenu; // which says when others close it
};
