#pragma once

#include "control/base.h"

class CControlTextEdition;

// What a script has logged: the user scrolls and copies it, and sees its end whenever there is more.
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

    void SetHistory(const CFastStringInt& text);

private:
    void DrawIfChanged();

    CFastStringInt HistoryText;
    std::unique_ptr<CControlTextEdition> m_Edition;
};
