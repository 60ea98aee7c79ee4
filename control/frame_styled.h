#pragma once

#include "control/frame.h"

class CControlUrlLinks;

// A frame with a style sheet. If the frame is the root, the controls in it look for their styles in this sheet. If one
// of the controls is a CControlUrlLinks, the links in their texts work.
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

    CMwNodLink<CControlUrlLinks> m_UrlLinksControl;
};
