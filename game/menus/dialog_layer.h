#pragma once

#include "core/nod_link.h"

#include <memory>

class SGameMenuContext;

// The dialogs that are open in one menu. The last one is visible. Each call of `Show` returns an answer of its own,
// which stays kNoAnswer until the player answers. If the dialog cannot be shown, or is closed or replaced before, the
// answer becomes `SAnswerRules::AnswerIfNone`.
class CDialogLayer {
public:
    using CAnswer = std::shared_ptr<const u32>;
    enum ECode : u32 { kNoAnswer, kOk, kCancel, kRemove = 22, kAdd }; // what the buttons of many dialogs answer
    struct SAnswerRules {
        u32 AnswerIfNone = kCancel;
    };

    // With `stacksDialogs`, a new dialog covers the former one, which is shown again when the new one closes. Without
    // it, a new dialog replaces the former one.
    CDialogLayer(const CMwNodRef<CGameMenu>& menu, const CMwNodRef<CGameDialogs>& menuContextSource,
                 bool stacksDialogs);
    CDialogLayer(const CDialogLayer&) = delete;
    ~CDialogLayer();

    CAnswer Show(CGameMenuFrame* frame, const SAnswerRules& answerRules);
    // Shows another frame for the visible dialog. The answer stays the same, so code that waits for it goes on waiting.
    CAnswer SwitchFrame(CGameMenuFrame* frame);
    void Answer(u32 code); // answers the visible dialog, which stays open
    void Close();
    bool Close(const CAnswer& answer); // returns false if the dialog of this answer is not open
    CGameMenuFrame* GetFrame() const;  // null: no dialog is visible

private:
    struct SOpen {
        CMwNodRef<CGameMenuFrame> Frame;
        std::shared_ptr<u32> Answer;
        SAnswerRules AnswerRules;
    };
    SGameMenuContext* GetContext() const;
    void ShowFrame(CGameMenuFrame& frame);
    void Remove(size_t index);
    void RemoveAll();

    const CMwNodRef<CGameMenu>& m_Menu;
    const CMwNodRef<CGameDialogs>& m_MenuContextSource; // the object whose MenuContext shows and hides the menu
    const bool m_StacksDialogs;
    std::vector<SOpen> m_Open;
    CMwNodLink<CGameMenu> m_MenuWatchedForClosing; // the menu whose OnClosed calls this object
};
