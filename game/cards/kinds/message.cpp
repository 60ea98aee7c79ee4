/*
 * Binds the entries of a card to the fields of the online message it shows, so what is typed goes
 * into that message. The member table supplies the getters and setters, and the child table ties
 * them to controls and says when these are locked. SetEditMode switches between reading and
 * writing, and SetDisplayedNod ends the typing before another message takes the place of the
 * current one.
 */
#include "game/cards/kinds/message.h"

// clang-format off
#define WRITES(type, name, field) VALUE(type, name, \
    GET(GetOf<&CGameNetOnlineMessage::field>), SET(SetOf<&CGameNetOnlineMessage::field>))

MW_CLASS_TABLE(CGameControlCardMessage) = {
    .ClassId = 0x030C2000,
    .Factory = MwNew<CGameControlCardMessage>,
    .Members = {
        WRITES(CFastString, StrSender, SenderLogin),
        WRITES(CFastString, StrReceiver, ReceiverLogin),
        SHOWS_BY(StrSendDate, GetSendDate),
        WRITES(CFastStringInt, StrSubject, Subject),
        WRITES(CFastStringInt, StrMessage, Message),
        VALUE(u32, Donation, GET(GetDonation), SET(SetDonation)),
        ACTION(OnCheckLogin),
    },
};

#define EDITED(name, member) {.Name = name, .CardMember = member, .IsReadOnly = SChild::If(&Self::IsLocked)}
#define FIXED(name, member) {.Name = name, .CardMember = member, .IsReadOnly = SChild::If(&Self::IsAlwaysLocked)}

constexpr SGameCardChild CGameControlCardMessage::kChilds[] = {
    FIXED("EntrySender", "StrSender"),
    EDITED("EntryReceiver", "StrReceiver"),
    FIXED("EntrySendDate", "StrSendDate"),
    EDITED("EntrySubject", "StrSubject"),
    EDITED("EntryMessage", "StrMessage"),
    EDITED("EntryDonation", "Donation"),
    {.Name = "ButtonCheckLogin", .CardMember = "OnCheckLogin", .IsShown = SChild::If(&Self::IsEdited),
     .IsReadOnly = SChild::If(&Self::IsCheckTooEarly)},
};
// clang-format on

CGameControlCardMessage::CGameControlCardMessage() : CGameCardOf(kChilds) {}

CFastString CGameControlCardMessage::GetSendDate() const
{
    if (!GetDisplayed() || IsPackedTimeZero(GetDisplayed()->Date)) return {}; // no date yet: the master server sets it
    SPackedDateTime date = GetDisplayed()->Date;
    u64 time = 0;
    if (PackedTimeToFileTime(date, &time)) PackedTimeFromFileTimeAsLocal(date, time);
    return FormatPackedTimeDmyHm(date);
}

// Ends the typing before another message is shown, because the typed text belongs to the message that was shown so far.
void CGameControlCardMessage::SetDisplayedNod(CMwNod* nod)
{
    const auto held = Hold(this);
    const bool isMessage = !nod || nod->IsKindOf(ClassIdOf<CGameNetOnlineMessage>);
    // The setters write into GetDisplayed(), which the base call below changes, so this has to
    // come first. Null counts as a message here, because it also takes the old one away.
    if (m_IsEdited && isMessage && !IsDisplayed(nod))
        for (const char* name : { "EntryReceiver", "EntrySubject", "EntryMessage", "EntryDonation" })
            Unfocus(GetListedChild(name));
    CGameControlCard::SetDisplayedNod(nod);
}

void CGameControlCardMessage::SetEditMode(bool isEdited)
{
    m_IsEdited = isEdited;
    // The locks of the entries depend on m_IsEdited, so the children are bound again after it
    // changes.
    RebindActions();
}

void CGameControlCardMessage::OnCheckLogin()
{
    constexpr u32 kPause = 3000;
    // A press at 10000 locks the button until 13000, as IsCheckTooEarly compares the clock with
    // this time.
    m_NextCheckTime = GetTime() + kPause;
    CheckLoginCallback();
}

void CGameControlCardMessage::SetDonation(u32 amount)
{
    // The amount is kept even while a message is shown, so GetDonation returns the last one set
    // when the card is empty.
    m_Donation = amount;
    SetOf<&CGameNetOnlineMessage::Donation>(amount);
}
