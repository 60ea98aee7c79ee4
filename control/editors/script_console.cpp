#include "control/editors/script_console.h"

#include "control/editors/script_edition.h"

MW_CLASS_TABLE(CControlScriptConsole) = {
    .ClassId = 0x07035000,
    .Factory = MwNew<CControlScriptConsole>,
    .Members = { FIELD(HistoryText) },
};

CControlScriptConsole::CControlScriptConsole() = default;
CControlScriptConsole::~CControlScriptConsole() = default;

void CControlScriptConsole::SetHistory(const CFastStringInt& text)
{
    HistoryText = text;
    if (!m_Edition) return;
    m_Edition->SetText(text);
    m_Edition->MoveToEnd();
    m_Edition->EnsureCursorVisible();
}

void CControlScriptConsole::Draw()
{
    if (!m_Edition) {
        m_Edition = NewScriptEdition(*this, {});
        m_Edition->SetReadOnly(true); // before SetText, so that no undo steps are kept for the text
        SetHistory(CFastStringInt(HistoryText));
    }
    m_Edition->SetShowCursor(!IsReadOnly);
    if (const CMwNodRef<CPlugTree> drawTree = GetDrawTree()) m_Edition->Draw(*drawTree);
    CControlBase::Draw();
}

void CControlScriptConsole::Clean()
{
    if (m_Edition) m_Edition->ReleaseTrees();
    m_Edition = nullptr;
    CControlBase::Clean();
}

void CControlScriptConsole::SetSize(GmVec2 size)
{
    CControlBase::SetSize(size);
    Clean();
    Draw();
}

void CControlScriptConsole::DrawIfChanged()
{
    if (m_Edition && m_Edition->IsDirty()) Draw();
}

void CControlScriptConsole::UpdateHover()
{
    DrawIfChanged();
    CControlBase::UpdateHover();
}

bool CControlScriptConsole::OnInputEvent(const SInputValue& event)
{
    const GmVec3 pointer = GetPointerPosition().InverseTransform(GetLocation());
    if (!m_Edition || !m_Edition->OnInputEvent(event, CControlTextEdition::SHeld::Now(), pointer))
        return CControlBase::OnInputEvent(event);
    Draw();
    return true;
}
