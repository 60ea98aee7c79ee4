#pragma once

#include "control/base.h"
#include "control/style/style.h"

// Base of controls that show a text. A control without a size takes one from its first text.
class CControlText : public CControlBase {
    MW_CLASS(CControlText, CControlBase)

    virtual CFastStringInt GetText() const { return {}; }
    virtual u32 GetLineCount(); // the lines that the whole text needs; always 1 if MaxLine is -1
    GmBoxAligned GetTextBox() const;
    CPlugTree* GetTextTree() const { return TextTree.Get(); }

    void Clean() override;
    void OnAddedToScene() override;
    GmBoxAligned ComputeBox(bool excludeBackground = false) override;
    void SetSize(GmVec2 size) override;
    void ForgetTextSize(); // if the control has taken its size from its text, the text is measured again
    std::vector<CPlugTree*> GetTreesForEffects() const override { return { TextTree.Get() }; }

    float ClipLength = -1; // above 0: the greatest width; a single line is squeezed into it, several wrap
    ETextMode TextMode = ETextMode::Default;
    s32 MaxLine = -1;                 // the most lines that are shown; 0: all, -1: the text has a single line
    bool IndentsWrappedLines = false; // when a line wraps, indents all its rows but the first
    CMwNodRef<CPlugTree> LinkTree;    // the pictures that mark the links in the text; the SControlLinksOwner makes them

protected:
    // Uses `defaultMode` if the control has no text mode of its own.
    SControlText MakeText(CFastStringInt text, ETextMode defaultMode) const;
    CFastStringInt Translate(const CFastStringInt& text) const;
    void ShowText(const SControlText& text, const SControlTextIcon* icon = nullptr);
    void ReleaseTextTrees();
    CPlugTreeGenText* GetGenText() const;

    CMwNodRef<CPlugTree> TextTree;

private:
    void SetBoxFromText();

    bool m_HasBoxFromText = false;
};
