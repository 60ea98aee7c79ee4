#pragma once

#include "game/drovalink/elements/control.h"

// A text. One that does something when it is clicked is a button; one whose style is a card of the page's sheet shows
// that card.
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

u32 CountControlsBelow(const CControlBase& control);              // that a copy of it brings along
void AlignPageCard(CControlBase& card, SPageAlignment alignment); // by its button: it has no size of its own
