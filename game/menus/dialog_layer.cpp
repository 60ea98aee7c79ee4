/*
 * Keeps the open dialogs of a menu in a list whose last entry is the visible one. Show adds an
 * entry and returns its answer, Answer writes a code into the last entry, and Remove, through
 * which all entries leave, gives AnswerIfNone to those still at kNoAnswer. Entries leave when they
 * are closed, replaced or shown anew, when the menu closes, or when this object is destroyed.
 */
#include "game/menus/dialog_layer.h"

#include "game/current_game.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"

#include <algorithm>

static constexpr u32 kWithSound = 1;

CDialogLayer::CDialogLayer(const CMwNodRef<CGameMenu>& menu, const CMwNodRef<CGameDialogs>& menuContextSource,
                           bool stacksDialogs)
    : m_Menu(menu), m_MenuContextSource(menuContextSource), m_StacksDialogs(stacksDialogs)
{
}

CDialogLayer::~CDialogLayer()
{
    RemoveAll();
    // The function captured `this`, so it must not stay in a menu that outlives this object.
    if (m_MenuWatchedForClosing) m_MenuWatchedForClosing->OnClosed = nullptr;
}

SGameMenuContext* CDialogLayer::GetContext() const
{
    return m_MenuContextSource ? m_MenuContextSource->MenuContext : nullptr;
}

void CDialogLayer::Remove(size_t index)
{
    const SOpen dialog = m_Open[index];
    m_Open.erase(m_Open.begin() + index);
    if (*dialog.Answer == kNoAnswer) *dialog.Answer = dialog.AnswerRules.AnswerIfNone;
}

void CDialogLayer::RemoveAll()
{
    while (!m_Open.empty()) Remove(m_Open.size() - 1);
}

CDialogLayer::CAnswer CDialogLayer::Show(CGameMenuFrame* frame, const SAnswerRules& answerRules)
{
    // Returns a finished answer and leaves the dialogs that are open as they are.
    if (!frame || !m_Menu || !GetContext() || CurrentGame().IsDedicatedServer)
        return std::make_shared<u32>(answerRules.AnswerIfNone);
    const auto answer = std::make_shared<u32>(kNoAnswer);
    if (!m_StacksDialogs) RemoveAll();
    // Runs backwards, because Remove shifts the later entries. With the frames A, B, A and `frame`
    // A, it removes 2, checks 1 and removes 0.
    for (size_t i = m_Open.size(); i-- > 0;)
        if (m_Open[i].Frame.Get() == frame) Remove(i);
    m_Open.push_back({ frame, answer, answerRules });
    if (m_MenuWatchedForClosing) m_MenuWatchedForClosing->OnClosed = nullptr; // m_Menu may be another one by now
    m_MenuWatchedForClosing = m_Menu.Get();
    m_Menu->OnClosed = [this] { RemoveAll(); };
    ShowFrame(*frame);
    return answer;
}

CDialogLayer::CAnswer CDialogLayer::SwitchFrame(CGameMenuFrame* frame)
{
    // With a null `frame` the answer is kCancel at once, and the visible dialog stays.
    if (m_Open.empty() || !frame) return Show(frame, {});
    m_Open.back().Frame = frame;
    const CAnswer answer = m_Open.back().Answer;
    ShowFrame(*frame);
    return answer;
}

void CDialogLayer::ShowFrame(CGameMenuFrame& frame)
{
    GetContext()->ShowMenu(*m_Menu, kWithSound);
    frame.SetIsVisible(true);
}

void CDialogLayer::Answer(u32 code)
{
    if (!m_Open.empty()) *m_Open.back().Answer = code;
}

void CDialogLayer::Close()
{
    if (!m_Open.empty()) Close(CAnswer(m_Open.back().Answer));
}

bool CDialogLayer::Close(const CAnswer& answer)
{
    // Compares pointers, not codes, so two dialogs with equal codes stay distinct.
    const auto found = std::ranges::find(m_Open, answer, [](const SOpen& dialog) -> CAnswer { return dialog.Answer; });
    if (found == m_Open.end()) return false;
    const size_t index = found - m_Open.begin();
    // Copied, because Remove destroys the entry that `found` points to.
    const CMwNodRef<CGameMenuFrame> frame = found->Frame;
    const bool isSeen = index + 1 == m_Open.size();
    Remove(index);
    if (!isSeen) return true;
    if (!m_Open.empty()) {
        const CMwNodRef<CGameMenuFrame> former = m_Open.back().Frame;
        frame->SetIsVisible(false);
        former->SetIsVisible(true);
    } else if (m_Menu && m_Menu->IsDisplayed && GetContext())
        GetContext()->HideMenu(*m_Menu, kWithSound);
    return true;
}

CGameMenuFrame* CDialogLayer::GetFrame() const
{
    return m_Menu && m_Menu->IsDisplayed && !m_Open.empty() ? m_Open.back().Frame.Get() : nullptr;
}
