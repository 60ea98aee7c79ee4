/*
 * Fills two cards, one for an event and one for a piece of news, from the online object each of
 * them displays. The member tables read the object's fields or call small getters, and the child
 * tables bind those members to named controls. Both cards can show a button for a Drova code,
 * whose label is written separately after the base class has updated the card. Presses go to
 * callbacks, which get the displayed object.
 */
#include "game/cards/kinds/online_event.h"

#include "control/lookup.h"
#include "core/chunk_rows.h"
#include "core/text/format.h"
#include "plug/file/file_img.h"
#include "system/packs/data.h"

// clang-format off
MW_CLASS_TABLE(CGameControlCardNetOnlineEvent) = {
    .ClassId = 0x030DB000,
    .Factory = MwNew<CGameControlCardNetOnlineEvent>,
    .Members = {
        ROW(Id, EMwParam::Natural, .FixedId = 0x01001001, .Access = kRead, GET(GetOf<&CGameNetOnlineEvent::Id>)),
        SHOWS_BY(StrStartDate, GetDateOf<&CGameNetOnlineEvent::StartDate>),
        SHOWS_BY(StrEndDate, GetDateOf<&CGameNetOnlineEvent::EndDate>),
        SHOWS(StrSenderName, CGameNetOnlineEvent::SenderName),
        SHOWS(StrTitle, CGameNetOnlineEvent::Title),
        SHOWS(StrContent, CGameNetOnlineEvent::Content),
        ACTION(OnUseDrovaCode),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(OldNods<2>())},
        {0x001, kReadOnly, STORES(OldNod())},
        {0x002, kSaved},
    },
};

// The second string of each row has to match a member name in the class table above, so a member
// can only be renamed in both places.
constexpr SGameCardChild CGameControlCardNetOnlineEvent::kChilds[] = {
    { "EntryId", "Id" },
    { "EntryStartDate", "StrStartDate" },
    { "EntryEndDate", "StrEndDate" },
    { "EntrySenderName", "StrSenderName" },
    { "EntryTitle", "StrTitle" },
    { "EntryContent", "StrContent" },
    { .Name = "ButtonDrovaCode", .CardMember = "OnUseDrovaCode", .IsShown = SChild::If(&Self::HasDrovaCode) },
};

MW_CLASS_TABLE(CGameControlCardNetOnlineNews) = {
    .ClassId = 0x030C0000,
    .Factory = MwNew<CGameControlCardNetOnlineNews>,
    .Members = {
        SHOWS_BY(StrRepliesTotalCount, GetReplyCount),
        SHOWS_BY(StrStartDate, GetDateOf<&CGameNetOnlineNews::StartDate>),
        SHOWS_BY(StrIconUrl, GetUrlOf<&CGameNetOnlineNews::Icon>),
        SHOWS(StrUrlToReply, CGameNetOnlineNews::ReplyAddress),
        SHOWS(StrPath, CGameNetOnlineNews::Path),
        SHOWS(StrTitle, CGameNetOnlineNews::Title),
        SHOWS(StrContent, CGameNetOnlineNews::Content),
        SHOWS_BY(Icon, GetIcon),
        ACTION(OnViewReplies),
        ACTION(OnEditReply),
        ACTION(OnUseDrovaCode),
    },
};

// ButtonEditReply has two separate conditions. It is hidden if the news takes no replies, and it
// is visible but locked until EarliestReplyTime is reached.
constexpr SGameCardChild CGameControlCardNetOnlineNews::kChilds[] = {
    { "EntryIconUrl", "StrIconUrl" },
    { "ButtonIcon", "Icon" },
    { "EntryPath", "StrPath" },
    { "EntryStartDate", "StrStartDate" },
    { "EntryTitle", "StrTitle" },
    { "EntryContent", "StrContent" },
    { "EntryRepliesTotalCount", "StrRepliesTotalCount" },
    { "EntryUrlToReply", "StrUrlToReply" },
    { "ButtonViewReplies", "OnViewReplies" },
    { .Name = "ButtonEditReply", .CardMember = "OnEditReply", .IsShown = SChild::If(&Self::AllowsReplies),
      .IsReadOnly = SChild::If(&Self::IsReplyTooEarly) },
    { .Name = "ButtonDrovaCode", .CardMember = "OnUseDrovaCode", .IsShown = SChild::If(&Self::HasDrovaCode) },
};
// clang-format on

CGameControlCardNetOnlineEvent::CGameControlCardNetOnlineEvent() : CGameCardOf(kChilds) {}
CGameControlCardNetOnlineNews::CGameControlCardNetOnlineNews() : CGameCardOf(kChilds) {}

// Returns the text that came with the code or, if that is empty, the code itself, so the button
// has a label in both cases. The code is converted from UTF-8 because the label is a wide string.
// News is accepted here as an event, so both cards share this.
static CFastStringInt GetDrovaCodeLabel(const CGameNetOnlineEvent& event)
{
    return event.DrovaCodeText.empty() ? FromUtf8(event.DrovaCode) : event.DrovaCodeText;
}

void CGameControlCardNetOnlineEvent::UpdateFromDisplayedNod()
{
    CGameControlCard::UpdateFromDisplayedNod();
    // The label comes after the base update, so it is the last text written to the button. The
    // dereference relies on HasDrovaCode being false while no event is shown.
    if (HasDrovaCode()) SetControlText(GetListedChild("ButtonDrovaCode"), GetDrovaCodeLabel(*GetDisplayed()));
}

void CGameControlCardNetOnlineNews::UpdateFromDisplayedNod()
{
    CGameControlCard::UpdateFromDisplayedNod();
    if (HasDrovaCode()) SetControlText(GetListedChild("ButtonDrovaCode"), GetDrovaCodeLabel(*GetDisplayed()));
}

// Puts the number in brackets, so 12 replies give "(12)".
CFastString CGameControlCardNetOnlineNews::GetReplyCount() const
{
    return Format("(%u)", GetOf<&CGameNetOnlineNews::ReplyCount>());
}

// Asks the news for its image at each call and keeps no reference in the card. An empty card has
// no icon.
CPlugFileImg* CGameControlCardNetOnlineNews::GetIcon() const
{
    return GetDisplayed() ? GetDisplayed()->GetIconImage() : nullptr;
}
