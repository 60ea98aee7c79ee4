#pragma once

#include "control/base.h"

class CControlTextEdition;

// Shows what scripts have logged. The user can scroll and copy the text. Whenever the text is set, its end is shown.
class CControlScriptConsole : public CControlBase {
    MW_CLASS(CControlScriptConsole, CControlBase)

    CControlScriptConsole();
    ~CControlScriptConsole() override;
    void Draw() override;
    void Clean() override;
    void SetSize(GmVec2 size) override;
    void UpdateFromBoundValue() override { DrawIfChanged(); }
    void UpdateHover() override;
    bool OnInputEvent(const SInputValue& event) override;

    void SetHistory(const CFastStringInt& scriptLog);

private:
    void DrawIfChanged();

    CFastStringInt HistoryText;
    std::unique_ptr<CControlTextEdition> m_HistoryView;
};
