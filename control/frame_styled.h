#pragma once

#include "control/frame.h"

class CControlUrlLinks;

// A frame with a style sheet. As the root of a tree it gives all controls in it their looks; the links of their texts
// work where one of them is a CControlUrlLinks.
class CControlFrameStyled : public CControlFrame {
    MW_CLASS(CControlFrameStyled, CControlFrame)

    CControlFrameStyled();
    ~CControlFrameStyled() override;
    CControlStyleSheet* GetStyleSheet() const override;
    SControlLinksOwner* GetUrlLinks() const override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;

    CMwNodRef<CControlStyleSheet> StyleSheet;

private:
    void SetStyleSheet(CControlStyleSheet* sheet);
    void ReadOldStyles(CClassicArchive& archive);

    CMwNodLink<CControlUrlLinks> m_UrlLinks;
};
