#include "game/drovalink/elements/label.h"

#include "control/button.h"
#include "control/label.h"
#include "control/lookup.h"
#include "game/cards/card_generic.h"
#include "game/drovalink/page.h"

MW_CLASS_TABLE(CGameDrovalinkLabel) = {
    .ClassId = 0x030FB000,
    .MemberTags = kForScripts,
    .Members = {
        METHOD(SetText, "newText"),
        VALUE(CFastStringInt, Value, .Access = kReadWrite, GET(GetValue), SET(SetText)),
        VALUE(u32, ValueLineCount, .Access = kRead, GET(GetValueLineCount)),
    },
};

// Texts that begin with one of these two marks are translated even if the page does not ask for it.
static bool HasTranslationMark(const CFastStringInt& text)
{
    return text.starts_with(u'\x91') || text.starts_with(u'\x92');
}

// With `isTyped`, the text of `control` counts as typed by somebody, and is not translated. The text of a card lies in
// the card's own data, so this data is marked, too.
static void SetTyped(CControlBase& control, bool isTyped)
{
    control.NoTextTranslation = isTyped;
    if (auto* const card = NodAs<CGameControlCardGeneric>(&control)) card->GetOwnData().NoTextTranslation = isTyped;
}

// Removes the blanks at the beginning of lines, and empty lines.
static void FilterPageText(CFastStringInt& text)
{
    CFastStringInt filtered;
    bool isAtStart = true, hasBreak = false;
    for (const char16_t c : text) {
        const bool isBreak = c == u'\r' || c == u'\n', isBlank = c == u' ' || c == u'\t';
        if (isBreak) hasBreak = !filtered.empty();
        isAtStart |= isBreak;
        if (isBreak || (isBlank && isAtStart)) continue;
        if (std::exchange(hasBreak, false)) filtered += u'\n';
        isAtStart = false;
        filtered += c;
    }
    text = std::move(filtered);
}

CGameDrovalinkLabel::CGameDrovalinkLabel(CGameDrovalinkPage& page, const TiXmlElement& node,
                                         const SDrovalinkFormat& format, CGameDrovalinkFrame* parent, bool isOldTable)
    : CGameDrovalinkControl(page, &node, parent)
{
    const EElementKind kind = isOldTable ? kOldText : kElement;
    CFastStringInt text = FromUtf8(ReadAttributeOrText(node, "text", "textid"));
    const bool isCard = MakeCard(node, isOldTable);
    if (!isCard) {
        Control = CreateControl(IsActive(node, kind) ? ClassIdOf<CControlButton> : ClassIdOf<CControlLabel>);
        u32 lineCount = 0;
        if (ReadPageNatural(node, "maxline", &lineCount)) static_cast<CControlText&>(*Control).MaxLine = s32(lineCount);
    }
    if (!isOldTable) SetTyped(*Control, !HasTranslationMark(text) && !XmlReadAttributeBool(&node, "translate", false));
    BindActivation(node, kind);
    if (isCard) {
        if (ReserveLines(text)) Control->SetText(text);
        return;
    }
    SDrovalinkFormat own = format;
    ReadPageFormat(node, page, &own, isOldTable);
    Control->SetStyle(own.Style.Get());
    if (own.TextFilter) FilterPageText(text);
    Control->SetText(text);
    if (!isOldTable) LayOutText(static_cast<CControlText&>(*Control), node);
    if (!ReserveLines(text)) Control->SetText({});
}

// Copies the card of the page's style sheet that the style names. Returns false if there is none, or if the page has
// too many controls.
bool CGameDrovalinkLabel::MakeCard(const TiXmlElement& node, bool isOldTable)
{
    auto* const found = NodAs<CGameControlCardGeneric>(Page().FindInStyleSheet(ReadPageText(node, "style")));
    if (!found || !Page().ReserveControls(CountControlsBelow(*found))) return false;
    const CMwNodRef<CSceneMobil> copy = found->Duplicate();
    auto* const card = NodAs<CGameControlCardGeneric>(copy.Get());
    if (!card) return false;
    Control = card;
    card->Id = {}; // otherwise the frame would make a new id for each copy of the card
    card->SetUseOwnData(true);
    if (isOldTable) return true;
    for (u32 i = 0; i < card->GetChilds().size(); ++i) {
        GmIso4 place = card->GetChildPlace(i);
        place.Transl.z *= 0.1f;
        card->SetChildPlace(i, place);
    }
    card->UseTableLayout = false;
    AlignPageCard(*card, ReadPageAlignment(node));
    return true;
}

u32 CountControlsBelow(const CControlBase& control)
{
    std::vector<CControlBase*> below;
    if (control.IsContainer())
        static_cast<const CControlContainer&>(control).CollectDescendantsOfClass(ClassIdOf<CControlBase>, below);
    return u32(below.size());
}

void AlignPageCard(CControlBase& control, SPageAlignment alignment)
{
    auto& card = static_cast<CControlFrame&>(control);
    const CControlBase* const button = FindControlByName(&card, "ButtonSelection");
    if (!button || button->Box.IsEmpty()) return;
    const GmVec2 offset = CControlBase::GetAlignmentOffset(button->GetSize(), alignment.Horizontal, alignment.Vertical);
    for (u32 i = 0; i < card.GetChilds().size(); ++i) {
        GmIso4 place = card.GetChildPlace(i);
        place.Transl += { offset.x, offset.y, 0 };
        card.SetChildPlace(i, place);
    }
}

// Functions for scripts.

void CGameDrovalinkLabel::SetText(const CFastStringInt& newText)
{
    if (!GetPage() || !ReserveLines(newText) || !GetPage()->TakeText(GetValue().size(), newText.size()) ||
        !Control->SetText(newText))
        return;
    if (HasTranslationMark(newText)) SetTyped(*Control, false);
    Control->Draw();
}

CFastStringInt CGameDrovalinkLabel::GetValue() const
{
    if (const auto* const text = NodAs<CControlText>(Control.Get())) return text->GetText();
    return static_cast<CGameControlCardGeneric&>(*Control).GetOwnData().StrInt1;
}

u32 CGameDrovalinkLabel::GetValueLineCount() const
{
    auto* const text = NodAs<CControlText>(Control.Get());
    return text ? text->GetLineCount() : 0;
}
