/*
 * Runs the dialog that adds a friend by login or invites somebody by mail, with an optional
 * invitation to a group. DialogAddOrInviteBuddy resets the shared part, shows the frame and waits,
 * while the button handlers check the typed text and answer only if it is acceptable. Choosing a
 * group is an answer too: it leads to a second dialog, after which the first one is set up and
 * shown again. The network requests start after the final answer.
 */
#include "game/dialogs/player/add_buddy.h"

#include "core/text/format.h"
#include "game/application/account/buddies.h"
#include "game/application/page_host.h"
#include "game/application/translated.h"
#include "game/cards/card.h"
#include "game/dialogs/player/account_fields.h"
#include "game/dialogs/player/group_dialogs.h"
#include "game/dialogs/player/groups.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/profile.h"
#include "game/scores/league.h"
#include "net/master/account_rules.h"

namespace {

class CBuddyDialog : public CGameMenusPart {
    MW_PART(CBuddyDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    // These answers tell the waiting routine which control was used. kMail follows kAdd and is
    // 138.
    enum EAnswer : u32 { kChooseGroup = 6, kAdd = 137, kMail };
    void Restart(bool isByMail);
    CGameMenuFrame* SetUp();

    CFastString DialogAddOrInviteBuddy_Login, DialogAddOrInviteBuddy_EMail;
    CMwNodRef<CGameLeague> DialogAddOrInviteBuddy_SelectedGroup;
    bool InvitesToGroup = false;

private:
    void Tell(const CFastStringInt& message) { Menus.BasicDialogs->DoMessage(message, u"OK"); }
    CGameMenuFrame* GetFrame() const
    {
        return Menus.FindDialog(m_IsByMail ? "FrameDialogMailBuddy" : "FrameDialogAddBuddy");
    }
    bool GetInvitesToGroup() const { return InvitesToGroup; }
    // The value from the check box is ignored and the flag is flipped, so the setter must run once
    // per click.
    void ToggleGroup(const bool&)
    {
        InvitesToGroup = !InvitesToGroup;
        UpdateGroupControls();
    }
    void UpdateGroupControls();
    void UpdateButtons();
    // Ends the current wait without adding anybody. The routine then asks for the group and shows
    // this dialog again.
    void OnGroupCard() { Menus.Answer(kChooseGroup); }
    void DialogAddOrInviteBuddy_OnAdd();
    void DialogAddOrInviteBuddy_OnMail();

    bool m_IsByMail = false;
};

// clang-format off
MW_PART_TABLE(CBuddyDialog, MenusPart<CBuddyDialog>) = { 0x360, {
    FIELD(DialogAddOrInviteBuddy_Login),
    FIELD(DialogAddOrInviteBuddy_EMail),
    NODE(DialogAddOrInviteBuddy_SelectedGroup, CGameLeague),
    VALUE(bool, DialogAddOrInviteBuddy_InviteToJoinAGroup, GET(GetInvitesToGroup), SET(ToggleGroup)),
    ACTION(DialogAddOrInviteBuddy_OnAdd),
    ACTION(DialogAddOrInviteBuddy_OnMail),
    ANSWER(DialogAddOrInviteBuddy_OnCancel, CDialogLayer::kCancel),
} };
// clang-format on

void CBuddyDialog::Restart(bool isByMail)
{
    // The part outlives a single dialog, so everything from the last use is reset. The mode must
    // be set before SetUp, which picks the frame by it.
    m_IsByMail = isByMail;
    DialogAddOrInviteBuddy_Login.clear();
    DialogAddOrInviteBuddy_EMail.clear();
    DialogAddOrInviteBuddy_SelectedGroup = {};
    InvitesToGroup = false;
}

CGameMenuFrame* CBuddyDialog::SetUp()
{
    CGameMenuFrame* const frame = GetFrame();
    // One list serves both frames, the one for a login and the one for an address.
    BindMenuControls(Menus, frame,
                     { { "ButtonAdd", "DialogAddOrInviteBuddy_OnAdd" },
                       { "ButtonSend", "DialogAddOrInviteBuddy_OnMail" },
                       { "ButtonCancel", "DialogAddOrInviteBuddy_OnCancel" },
                       { "EntryLogin", "DialogAddOrInviteBuddy_Login" },
                       { "EntryEMail", "DialogAddOrInviteBuddy_EMail" },
                       { "CheckInviteToJoinAGroup", "DialogAddOrInviteBuddy_InviteToJoinAGroup" },
                       { "CardGroup", "DialogAddOrInviteBuddy_SelectedGroup" } });
    // The login cannot be typed longer than allowed. The address can be, which is why
    // DialogAddOrInviteBuddy_OnMail checks its length.
    LimitEntry(frame, "EntryLogin", AccountFieldLimits.LoginMaxLength);
    LimitNewEntry(frame, "EntryEMail", AccountFieldLimits.EMailMaxLength);
    if (auto* const card = FindNamed<CGameControlCard>(frame, "CardGroup"))
        card->SetSelectionCallback({ *this, &CBuddyDialog::OnGroupCard });
    // Runs at each showing, so a group chosen meanwhile enables "ButtonAdd".
    UpdateGroupControls();
    return frame;
}

void CBuddyDialog::UpdateGroupControls()
{
    for (const char* control : { "LabelSelectGroup", "CardGroup" })
        SetControlVisible(FindControlByName(GetFrame(), control), InvitesToGroup);
    UpdateButtons();
}

// Disables "ButtonAdd" while the player wants to invite the friend to a group, but has chosen none. Only
// DialogAddOrInviteBuddy_OnAdd checks the login, because the typed text is not stored before the entry loses the focus.
void CBuddyDialog::UpdateButtons()
{
    const bool hasGroup = DialogAddOrInviteBuddy_SelectedGroup || !InvitesToGroup;
    SetControlReadOnly(FindControlByName(GetFrame(), "ButtonAdd"), !hasGroup);
}

void CBuddyDialog::DialogAddOrInviteBuddy_OnAdd()
{
    // A reference, so that the normalized login below lands in the field that the routine reads
    // after the answer.
    CFastString& login = DialogAddOrInviteBuddy_Login;
    // Returning without an answer keeps the routine waiting and the dialog in use. The characters
    // come first, so a login with both faults gets just this message.
    if (!IsLoginCharsValid(login))
        return Tell(Translated(u"The login must contain only valid characters: a-z, A-Z, 0-9 or ._- characters."));
    if (!IsLoginLengthValid(login))
        return Tell(FormatArgs(Translated(u"The login must contain between %1 to %2 characters."),
                               { Widen(std::to_string(AccountFieldLimits.LoginMinLength)),
                                 Widen(std::to_string(AccountFieldLimits.LoginMaxLength)) }));
    login = NormalizeLogin(login, true);
    Menus.Answer(kAdd);
}

void CBuddyDialog::DialogAddOrInviteBuddy_OnMail()
{
    const CFastString& address = DialogAddOrInviteBuddy_EMail;
    if (address.size() > AccountFieldLimits.EMailMaxLength || !IsValidEmailAddress(address))
        return Tell(Translated(u"Invalid email address."));
    Menus.Answer(kMail);
}

} // namespace

CMwRoutine DialogAddOrInviteBuddy(CGameCtnApp& app, bool isByMail)
{
    const CMwNodRef<CGameCtnMenus> menus = app.Menus;
    if (!menus) co_return;
    // The reference stays usable across the waits because `menus` keeps the owner of the part
    // alive.
    auto& dialog = menus->Part<CBuddyDialog>();
    dialog.Restart(isByMail);
    u32 answer;
    // Typed texts survive the detour to the group dialog, since Restart is not called again. If no
    // group comes back, the earlier choice is kept.
    while ((answer = co_await WaitForAnswer(menus, menus->ShowDialog(dialog.SetUp()))) == CBuddyDialog::kChooseGroup)
        if (const CMwNodRef<CGameLeague> group = co_await DialogSelectGroup(app, true))
            dialog.DialogAddOrInviteBuddy_SelectedGroup = group;
    if (answer != CBuddyDialog::kAdd && answer != CBuddyDialog::kMail) co_return;

    // Copies what the requests need, because the part is shared and another dialog could reset it
    // during the waits below.
    const CFastString person = isByMail ? dialog.DialogAddOrInviteBuddy_EMail : dialog.DialogAddOrInviteBuddy_Login;
    // A group may still be selected after the player has cleared the check box, so the flag
    // decides.
    const CMwNodRef<CGameLeague> group =
        dialog.InvitesToGroup ? dialog.DialogAddOrInviteBuddy_SelectedGroup.Get() : nullptr;
    // The group invitation depends on this step: if it fails, the routine ends here.
    if (!co_await BuddyDoAndTell(app, person, isByMail ? EBuddyAction::Invite : EBuddyAction::Add)) co_return;
    // Fetched after the wait and used before the next one, so no plain pointer to the profile is
    // kept across a wait.
    CGamePlayerProfile* const profile = app.Game.Profile.Get();
    if (profile) profile->GetGameSettings().UnlockInvitedBuddy = true;
    // A group without a login is skipped.
    if (group && !group->Login.empty()) co_await DoInviteToGroup(app, person, group, isByMail);
}

// The page offers the variant by login, not the one by mail.
CMwRoutine CGamePageHost::AskAndAddBuddy() { return DialogAddOrInviteBuddy(m_App, false); }
