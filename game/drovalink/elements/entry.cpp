/*
 * Builds a text field whose control is bound to Value, so typing and scripts work on the same
 * string. Scripts write through SetValue and take the focus through StartEdition. Both do nothing
 * once the element is unloaded, and both ask the page first.
 */
#include "game/drovalink/elements/entry.h"

#include "control/entry.h"
#include "game/drovalink/page.h"

MW_CLASS_TABLE(CGameDrovalinkEntry) = {
    .ClassId = 0x03017000,
    .MemberTags = kForScripts,
    .Members = {
        FIELD(Value, .Access = kReadWrite, SET(SetValue)),
        ACTION(StartEdition),
    },
};

CGameDrovalinkEntry::CGameDrovalinkEntry(CGameDrovalinkPage& page, const TiXmlElement& node,
                                         const SDrovalinkFormat& format, CGameDrovalinkFrame* parent)
    : CGameDrovalinkControl(page, &node, parent), Value(FromUtf8(ReadPageText(node, "default"))),
      Name(ReadPageText(node, "name"))
{
    const CMwNodRef<CControlEntry> entry = CreateControl<CControlEntry>();
    Control = entry.Get();
    entry->BindMember(this, "Value");
    entry->LosesFocusAfterAction = true;
    entry->UpdateFromBoundValue();
    SDrovalinkFormat own = format;
    ReadPageFormat(node, page, &own);
    entry->SetStyle(own.Style.Get());
    LayOutText(*entry, node);
    if (!ReserveLines(Value)) Value.clear();
    BindSubmitEvent(node);
    page.AddEntry(*this);
}

void CGameDrovalinkEntry::SetValue(const CFastStringInt& value)
{
    // The tests stop at the first refusal, so Value keeps its former text if the page grants no
    // lines or no text.
    if (GetPage() && ReserveLines(value) && GetPage()->TakeText(Value.size(), value.size())) Value = value;
}

void CGameDrovalinkEntry::StartEdition()
{
    if (GetPage() && GetPage()->TakeRightToFocusEntry()) FocusControl(*Control);
}
