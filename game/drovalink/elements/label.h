#pragma once

#include "game/drovalink/elements/control.h"

// A text. If a click on it does something, it is a button. If its style names a card of the page's style sheet, it
// shows that card.
class CGameDrovalinkLabel : public CGameDrovalinkControl {
    MW_CLASS(CGameDrovalinkLabel, CGameDrovalinkControl)

    CGameDrovalinkLabel(CGameDrovalinkPage& page, const TiXmlElement& node, const SDrovalinkFormat& format,
                        CGameDrovalinkFrame* parent, bool isOldTable = false);

    void SetText(const CFastStringInt& newText);
    CFastStringInt GetValue() const;

private:
    bool MakeCard(const TiXmlElement& node, bool isOldTable);
    u32 GetValueLineCount() const;
};

// counts the controls inside `control`, which are copied together with it
u32 CountControlsBelow(const CControlBase& control);
// Aligns a card by its button, because the card has no size of its own.
void AlignPageCard(CControlBase& card, SPageAlignment alignment);
