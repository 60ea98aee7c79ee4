/*
 * Text can be set directly, while the colour goes through SetColor, so that a control which
 * already exists is drawn again.
 */
#pragma once

#include "core/text/text.h"
#include "game/clips/blocks/screen_block.h"

// Shows a line of text.
class CGameCtnMediaBlockText : public CGameCtnMediaBlockOnScreen {
    MW_CLASS(CGameCtnMediaBlockText, CGameCtnMediaBlock)

    void SetColor(const GmColor& color);
    const GmColor& GetColor() const { return m_Color; }

    CFastStringInt Text;

protected:
    CMwNodRef<CControlBase> CreateControl() override;

private:
    void ReadOldKeys(CClassicArchive& archive);

    GmColor m_Color{ 1, 1, 1 };
};
