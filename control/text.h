#pragma once

#include "control/base.h"
#include "control/style/style.h"

// Base of controls that show a text. One without a size takes that of its first text.
class CControlText : public CControlBase {
    MW_CLASS(CControlText, CControlBase)

    virtual CFastStringInt GetText() const { return {}; }
    virtual u32 GetLineCount(); // that the whole text needs; 0 when there is none
    GmBoxAligned GetTextBox() const;
    CPlugTree* GetTextTree() const { return TextTree.Get(); }

    void Clean() override;
    void OnAddedToScene() override;
    GmBoxAligned ComputeBox(bool excludeBackground = false) override;
    void SetSize(GmVec2 size) override;
    void ForgetTextSize(); // one without a size takes that of its present text
    std::vector<CPlugTree*> GetVisualTrees() const override { return { TextTree.Get() }; }

    float ClipLength = -1; // above 0: the width of its lines
    ETextMode TextMode = ETextMode::Default;
    s32 MaxLine = -1;              // at once; -1: a text of a single line
    bool IndentsRest = false;      // of lines that wrap
    CMwNodRef<CPlugTree> LinkTree; // highlights of its links, which their owner makes

protected:
    // In the look of the text mode, where the control has none of its own.
    SControlText MakeText(CFastStringInt text, ETextMode usualMode) const;
    CFastStringInt Translate(const CFastStringInt& text) const;
    void ShowText(const SControlText& text, const SControlTextIcon* icon = nullptr);
    void ReleaseTextTrees();
    CPlugTreeGenText* GetGenText() const;

    CMwNodRef<CPlugTree> TextTree;

private:
    void TakeBoxFromText();

    bool m_HasBoxFromText = false;
};
