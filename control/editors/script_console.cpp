/*
 * Shows a log in a read-only text edition that exists only between Draw and Clean. HistoryText
 * keeps the text meanwhile, so the edition can be thrown away and built again at any time. Input
 * goes to the edition first, and changes that it makes outside of input events are drawn from the
 * regular updates.
 */
#include "control/editors/script_console.h"

#include "control/editors/script_edition.h"

MW_CLASS_TABLE(CControlScriptConsole) = {
    .ClassId = 0x07035000,
    .Factory = MwNew<CControlScriptConsole>,
    .Members = { FIELD(HistoryText) },
};

CControlScriptConsole::CControlScriptConsole() = default;
CControlScriptConsole::~CControlScriptConsole() = default;

void CControlScriptConsole::SetHistory(const CFastStringInt& scriptLog)
{
    HistoryText = scriptLog;
    // Before the first Draw the text is only stored; Draw then calls this method again with it.
    if (!m_HistoryView) return;
    m_HistoryView->SetText(scriptLog);
    m_HistoryView->MoveToEnd();
    m_HistoryView->EnsureCursorVisible();
}

void CControlScriptConsole::Draw()
{
    if (!m_HistoryView) {
        m_HistoryView = NewScriptEdition(*this, {});
        m_HistoryView->SetReadOnly(true); // before SetText, so that no undo steps are kept for the text
        // Passes a copy, because SetHistory assigns its argument to HistoryText and would
        // otherwise get a reference to that same string.
        SetHistory(CFastStringInt(HistoryText));
    }
    m_HistoryView->SetShowCursor(!IsReadOnly);
    if (const CMwNodRef<CPlugTree> drawTree = GetDrawTree()) m_HistoryView->Draw(*drawTree);
    CControlBase::Draw();
}

void CControlScriptConsole::Clean()
{
    if (m_HistoryView) m_HistoryView->ReleaseTrees();
    m_HistoryView = nullptr;
    CControlBase::Clean();
}

void CControlScriptConsole::SetSize(GmVec2 size)
{
    CControlBase::SetSize(size);
    // The edition is fitted to the control when it is made, so a new size needs a new one. This
    // also scrolls back to the end and drops the selection.
    Clean();
    Draw();
}

void CControlScriptConsole::DrawIfChanged()
{
    if (m_HistoryView && m_HistoryView->IsDirty()) Draw();
}

void CControlScriptConsole::UpdateHover()
{
    DrawIfChanged();
    CControlBase::UpdateHover();
}

bool CControlScriptConsole::OnInputEvent(const SInputValue& event)
{
    // The edition expects the pointer in the control's own space.
    const GmVec3 pointer = GetPointerPosition().InverseTransform(GetLocation());
    if (!m_HistoryView || !m_HistoryView->OnInputEvent(event, CControlTextEdition::SHeld::Now(), pointer))
        return CControlBase::OnInputEvent(event);
    Draw();
    return true;
}
