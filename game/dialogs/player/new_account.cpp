/*
 * Asks the player for the login, password, mail address and zone of a new account, shows finished
 * account data for copying, and asks for a changed password. The routines at the end show a frame
 * and wait for a numeric answer; the handlers of the menus part check the typed texts and give
 * that answer only when they are valid. The texts live in `CAccountFields`, which the entries
 * write by member name, so they survive when a page is shown again. Valid data goes to the master
 * server object before the page closes, so a caller that gets true can go on at once. Check and
 * zone choice are side steps after which the loops show the page again.
 */
#include "game/dialogs/player/new_account.h"

#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/cards/card.h"
#include "game/current_game.h"
#include "game/dialogs/player/account_faults.h"
#include "game/dialogs/player/check_login.h"
#include "game/dialogs/player/choose_league.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/online/master_server.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "game/scores/league.h"
#include "net/master/account_rules.h"
#include "system/machine/shell.h"

namespace {

// There is one such part for the menus, shared by all routines here, so its members keep their
// values between dialogs. Controls reach it through the names in the table below: a renamed member
// must be renamed in the bindings too.
class CNewAccountDialogs : public CGameMenusPart {
    MW_PART(CNewAccountDialogs, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    // These answers come on top of those of `CDialogLayer` and must differ from them, since the
    // page loops take every other answer as the end of the page.
    enum EAnswer : u32 { kChooseZone = 6, kCheckLogin };
    void Restart();
    CGameMenuFrame* SetUpAccount();
    CGameMenuFrame* SetUpPerson();
    CGameMenuFrame* SetUpInfo();

    CAccountFields& Typed = Menus.Part<CAccountFields>();
    // The zone is kept as an object because the card on the page displays it. Its path is worked
    // out only when the player presses OK.
    CMwNodRef<CGameLeague> DialogOnlineAccount_SubscriptionLeague;
    // Filled before the info dialog is set up, because labels and clipboard text are both made
    // from it. The password in it is wiped when that dialog's routine ends.
    SOnlineAccountInfo Info;

private:
    void DialogOnlineAccount_OnOk();
    void DialogOnlineAccount_OnCheckLogin();
    void DialogOnlineAccountPersonnal_OnOk();
    void DialogOnlineAccountPersonnal_OnReceiveNews();
    bool AcceptsNews() const { return Typed.OnlineAccount_AcceptNews; }
    // The written value is ignored: each write flips the setting, just as the action does.
    void ToggleNews(const bool&) { DialogOnlineAccountPersonnal_OnReceiveNews(); }
    void OnZoneCard() { Menus.Answer(kChooseZone); }
    void DialogOnlineAccountInfo_OnCopyToClipboard();
    CFastStringInt GetClipboardText() const;
    template <u32 Index> bool IsProposalChosen() const { return m_Proposal == Index; }
    template <u32 Index> void ChooseProposal(const bool&) { m_Proposal = Index; }

    u32 m_Proposal = 0; // index of the chosen one of three proposed logins; nothing proposes any yet
    void Tell(const CFastStringInt& message) { Menus.BasicDialogs->DoMessage(message, u"OK"); }
    // Returns true if there was something to tell. The handlers then return without an answer, so
    // the page stays open with the typed texts.
    bool TellFaults(const CFastStringInt& faults);
};

// clang-format off
MW_PART_TABLE(CNewAccountDialogs, MenusPart<CNewAccountDialogs>) = { 0x340, {
    NODE(DialogOnlineAccount_SubscriptionLeague, CGameLeague),
    ACTION(DialogOnlineAccount_OnOk),
    ACTION(DialogOnlineAccount_OnCheckLogin),
    ANSWER_AND_CLOSE(DialogOnlineAccount_OnCancel, CDialogLayer::kCancel),
    VALUE(bool, DialogOnlineAccountPersonnal_ReceiveNews, GET(AcceptsNews), SET(ToggleNews)),
    ACTION(DialogOnlineAccountPersonnal_OnReceiveNews),
    ACTION(DialogOnlineAccountPersonnal_OnOk),
    ANSWER_AND_CLOSE(DialogOnlineAccountPersonnal_OnCancel, CDialogLayer::kCancel),
    ACTION(DialogOnlineAccountInfo_OnCopyToClipboard),
    VALUE(CFastStringInt, AccountInfoClipboardText, .Access = kRead, GET(GetClipboardText)),
    VALUE(bool, DialogOnlineAccount_ChooseLogin1, GET(IsProposalChosen<0>), SET(ChooseProposal<0>)),
    VALUE(bool, DialogOnlineAccount_ChooseLogin2, GET(IsProposalChosen<1>), SET(ChooseProposal<1>)),
    VALUE(bool, DialogOnlineAccount_ChooseLogin3, GET(IsProposalChosen<2>), SET(ChooseProposal<2>)),
} };
// clang-format on

bool CNewAccountDialogs::TellFaults(const CFastStringInt& faults)
{
    if (!faults.empty()) Tell(Translated(u"The data is incomplete:\n") + faults);
    return !faults.empty();
}

// Login and password.

void CNewAccountDialogs::Restart()
{
    // The two passwords are not reset here; `CNewAccountPages` holds a wiper for each of them.
    Typed.OnlineAccount_Login = Typed.OnlineAccount_EMail = Typed.OnlineAccount_EMailConfirm = {};
    Typed.OnlineAccount_AcceptNews = g_OnlineSettings.ReceiveNews;
    DialogOnlineAccount_SubscriptionLeague = {};
    if (const CGamePlayerProfile* const profile = CurrentGame().Profile.Get()) {
        const CFastString& known = GetSignedInOrCurrentAccount()->OnlineLogin;
        // Proposes the login that the account already has, or else the profile name. The name may
        // break the rules for logins; that is found out when the player presses OK or checks the
        // login. Without a profile the entry starts empty.
        Typed.OnlineAccount_Login = known.empty() ? profile->ProfileName : known;
    }
}

CGameMenuFrame* CNewAccountDialogs::SetUpAccount()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogOnlineAccount");
    for (const char* label : { "LabelLogin", "LabelPass", "LabelPassConfirm", "LabelEMail" })
        SetControlVisible(FindControlByName(frame, label), true);
    // The names on the right are members of the menus. Those that begin with "OnlineAccount_" are
    // the fields in `Typed`, so the handlers read what the entries wrote without asking the
    // controls.
    BindMenuControls(Menus, frame,
                     { { "ButtonOk", "DialogOnlineAccount_OnOk" },
                       { "ButtonCancel", "DialogOnlineAccount_OnCancel" },
                       { "EntryLogin", "OnlineAccount_Login" },
                       { "EntryPass", "OnlineAccount_Pass" },
                       { "EntryPassConfirm", "OnlineAccount_PassConfirm" },
                       { "ButtonRememberPassword", "DialogOnlineAccount_RememberOnlinePassword" } });
    // Bound to the account settings themselves and not to a typed field, so the OK handler has
    // nothing to copy for it.
    BindControlMember(FindControlByName(frame, "CheckRememberPassword"), GetSignedInOrCurrentAccount(),
                      "RememberOnlinePassword");
    LimitNewAccountEntries(frame);
    return frame;
}

void CNewAccountDialogs::DialogOnlineAccount_OnOk()
{
    CFastString &login = Typed.OnlineAccount_Login, &password = Typed.OnlineAccount_Pass;
    // Gathers the faults of all fields before telling any, so one message names them all. Login "a
    // ", password "Zoé" and confirmation "other" give five lines: two for the login, two for the
    // password and one for the mismatch.
    CFastStringInt faults = ToLines(FindLoginFaults(login)) + ToLines(FindPasswordFaults(password));
    if (password != Typed.OnlineAccount_PassConfirm)
        faults += Translated(u"- Password and confirm password do not match.\n");
    if (TellFaults(faults)) return;
    // Done only after the check, and written back through the reference, so "Eve.2" becomes
    // "eve.2" both for the server and on the page if the player returns to it.
    login = NormalizeLogin(login, true);
    const auto* const settings = GetSignedInOrCurrentAccount();
    // The credentials must be set before the answer below lets the waiting routine go on. Without
    // a server object the page still closes with OK, and without settings the key is empty.
    if (CGameMasterServer* const server = CurrentGame().MasterServer.Get())
        server->SetCredentials(login, password, {}, settings ? settings->GetPrivateAccountKey() : CFastString());
    Menus.AnswerAndClose(CDialogLayer::kOk);
}

void CNewAccountDialogs::DialogOnlineAccount_OnCheckLogin()
{
    CFastString& login = Typed.OnlineAccount_Login;
    // Tells only the first fault and leaves the passwords alone, as the player may want to check a
    // login before typing them.
    if (const CAccountFaults faults = FindLoginFaults(login); !faults.empty()) return Tell(faults[0]);
    login = NormalizeLogin(login, true);
    Menus.AnswerAndClose(kCheckLogin);
}

// Mail address and zone.

CGameMenuFrame* CNewAccountDialogs::SetUpPerson()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogOnlineAccountPersonnal");
    SetControlVisible(FindControlByName(frame, "LabelEMail"), true);
    BindMenuControls(Menus, frame,
                     { { "ButtonOk", "DialogOnlineAccountPersonnal_OnOk" },
                       { "ButtonCancel", "DialogOnlineAccountPersonnal_OnCancel" },
                       { "EntryEMail", "OnlineAccount_EMail" },
                       { "EntryEMailConfirm", "OnlineAccount_EMailConfirm" },
                       { "CheckReceiveNews", "OnlineAccount_AcceptNews" },
                       { "ButtonReceiveNews", "DialogOnlineAccountPersonnal_ReceiveNews" },
                       { "CardLeague", "DialogOnlineAccount_SubscriptionLeague" } });
    // The binding above only makes the card display the zone; this callback makes a press on it
    // answer `kChooseZone`.
    if (auto* const card = FindNamed<CGameControlCard>(frame, "CardLeague"))
        card->SetSelectionCallback({ *this, &CNewAccountDialogs::OnZoneCard });
    // The entry takes more than the limit, so that a long address can be reported by the OK
    // handler instead of being cut silently.
    LimitNewEntry(frame, "EntryEMail", AccountFieldLimits.EMailMaxLength);
    LimitNewEntry(frame, "EntryEMailConfirm", AccountFieldLimits.EMailMaxLength);
    return frame;
}

void CNewAccountDialogs::DialogOnlineAccountPersonnal_OnReceiveNews()
{
    Typed.OnlineAccount_AcceptNews = !Typed.OnlineAccount_AcceptNews;
    // The value was changed here and not by the box itself, so the box has to be told to show it.
    RefreshControl(FindControlByName(Menus.FindDialog("FrameDialogOnlineAccountPersonnal"), "CheckReceiveNews"));
}

void CNewAccountDialogs::DialogOnlineAccountPersonnal_OnOk()
{
    CFastString& address = Typed.OnlineAccount_EMail;
    for (CFastString* text : { &address, &Typed.OnlineAccount_EMailConfirm }) {
        ReplaceNonAscii(*text, '_');
        *text = CFastString(Trim(*text));
    }
    CFastStringInt faults;
    if (address.size() > AccountFieldLimits.EMailMaxLength || !IsValidEmailAddress(address))
        faults = Translated(u"- Invalid email address\n");
    else if (address != Typed.OnlineAccount_EMailConfirm)
        faults = ToLines({ FormatArgs(Translated(u"This email address is not valid: %1"), { Widen(address) }) });
    const CGameLeague* const zone = DialogOnlineAccount_SubscriptionLeague.Get();
    // The path is set even without a zone, so an earlier one cannot remain. For Italy it is
    // "World|Europe|Italy"; an empty path is the fault told below.
    Typed.OnlineAccount_Path = zone ? zone->GetPathAndName() : CFastStringInt();
    if (Typed.OnlineAccount_Path.empty()) faults += Translated(u"- Invalid zone\n");
    if (TellFaults(faults)) return;
    // Only stores the data; nothing is requested from the server here. As on the login page, a
    // missing server object does not keep the page open.
    if (CGameMasterServer* const server = CurrentGame().MasterServer.Get()) {
        server->SubscribeEMail = address;
        server->SubscribePath = Typed.OnlineAccount_Path;
        server->AcceptsNews = Typed.OnlineAccount_AcceptNews;
    }
    if (auto* const settings = GetSignedInOrCurrentAccount()) settings->ReceiveNews = Typed.OnlineAccount_AcceptNews;
    Menus.AnswerAndClose(CDialogLayer::kOk);
}

// The dialog from which the player copies the login and the password.

CGameMenuFrame* CNewAccountDialogs::SetUpInfo()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogOnlineAccountInfo");
    BindMenuControls(
        Menus, frame,
        { { "ButtonOk", "Dialog_OnValidate" }, { "ButtonCopy", "DialogOnlineAccountInfo_OnCopyToClipboard" } });
    SetControlText(FindControlByName(frame, "LabelTitle"), Info.Title);
    SetControlText(FindControlByName(frame, "LabelLoginData"), Widen(Info.Login));
    // One asterisk for each character, so "four" is shown as "****". The real password leaves the
    // dialog only through the clipboard text.
    SetControlText(FindControlByName(frame, "LabelPasswordData"), CFastStringInt(Info.Password.size(), u'*'));
    SetControlVisible(FindControlByName(frame, "LabelInfoEmail"), Info.HasEMail);
    return frame;
}

CFastStringInt CNewAccountDialogs::GetClipboardText() const
{
    return Translated(u"Your Drovasphere account information:\n\n") + Translated(u"Your login:") + u" " +
           Widen(Info.Login) + u"\n" + Translated(u"Your password:") + u" " + Widen(Info.Password) + u"\n";
}

void CNewAccountDialogs::DialogOnlineAccountInfo_OnCopyToClipboard()
{
    SetClipboardText(GetClipboardText());
    Tell(Translated(u"This information has now been copied to the clipboard.\n"
                    u"Press Control+V in any text editor to paste it."));
}

} // namespace

CNewAccountPages::CNewAccountPages(CMwNodRef<CGameCtnMenus> menus)
    : m_Menus(std::move(menus)), m_Typed(m_Menus->Part<CAccountFields>())
{
    // Once for each object and not for each page, so the player can go back and forth between the
    // pages without losing what was typed. The initializers above rely on `m_Menus` being declared
    // before `m_Typed`, because the parameter has been moved from by then.
    m_Menus->Part<CNewAccountDialogs>().Restart();
}

CMwRoutineOf<bool> CNewAccountPages::DialogOnlineAccount() const
{
    auto& dialogs = m_Menus->Part<CNewAccountDialogs>();
    for (;;) {
        // The frame is set up again in each round, which binds the controls anew after a side
        // step.
        const u32 answer = co_await WaitForAnswer(m_Menus, m_Menus->ShowDialog(dialogs.SetUpAccount()));
        if (answer != CNewAccountDialogs::kCheckLogin) co_return answer == CDialogLayer::kOk;
        // The result is not used: the check only informs the player, and the page comes back
        // either way. The last argument makes it tell success too.
        co_await DoCheckLogin(m_Menus, m_Typed.OnlineAccount_Login, ELoginWanted::Free, true);
    }
}

CMwRoutineOf<bool> CNewAccountPages::DialogOnlineAccountPersonnal() const
{
    auto& dialogs = m_Menus->Part<CNewAccountDialogs>();
    for (;;) {
        const u32 answer = co_await WaitForAnswer(m_Menus, m_Menus->ShowDialog(dialogs.SetUpPerson()));
        if (answer != CNewAccountDialogs::kChooseZone) co_return answer == CDialogLayer::kOk;
        const CMwNodRef<CGameLeague> zone = co_await DialogChooseLeague(m_Menus, true);
        // The chooser gives no zone when the player cancels it or the list cannot be had; the zone
        // chosen before then stays.
        if (zone) dialogs.DialogOnlineAccount_SubscriptionLeague = zone;
    }
}

CMwRoutine ShowDialogOnlineAccountInfo(CMwNodRef<CGameCtnMenus> menus, SOnlineAccountInfo info)
{
    auto& dialogs = menus->Part<CNewAccountDialogs>();
    // Moved into the part because the copy action and the labels read it there while this routine
    // waits.
    dialogs.Info = std::move(info);
    // As a local of the routine, this wipes the password on every way out, also when the routine
    // is destroyed while it still waits for the answer.
    struct CForget {
        CFastString& Password;
        ~CForget() { WipeText(Password); }
    } const forget{ dialogs.Info.Password };
    co_await WaitForAnswer(menus, menus->ShowDialog(dialogs.SetUpInfo()));
}

// Changing the password.

CMwRoutineOf<std::optional<CGameCtnApp::SPasswordChange>> CGameCtnApp::DialogChangePassword()
{
    // Holds the menus for the whole routine, which may wait for many frames.
    const CMwNodRef<CGameCtnMenus> menus = Menus;
    if (!menus) co_return std::nullopt;
    auto& typed = menus->Part<CAccountFields>();
    const CPasswordWiper passwords[] = { CPasswordWiper(typed.OnlineAccount_Pass),
                                         CPasswordWiper(typed.OnlineAccount_PassNew),
                                         CPasswordWiper(typed.OnlineAccount_PassConfirm) };
    CGameMenuFrame* const frame = menus->FindDialog("FrameDialogChangePassword");
    BindMenuControls(*menus, frame,
                     { { "ButtonOk", "Dialog_OnValidate" },
                       { "ButtonCancel", "Dialog_OnCancel" },
                       { "EntryPassOld", "OnlineAccount_Pass" },
                       { "EntryPassNew", "OnlineAccount_PassNew" },
                       { "EntryPassNewConfirm", "OnlineAccount_PassConfirm" } });
    // The old password has the plain limit. The new one may be typed too long, so that it can be
    // refused instead of being cut unnoticed.
    LimitEntry(frame, "EntryPassOld", AccountFieldLimits.PasswordMaxLength);
    for (const char* entry : { "EntryPassNew", "EntryPassNewConfirm" })
        LimitNewEntry(frame, entry, AccountFieldLimits.PasswordMaxLength);
    const u32 answer = co_await WaitForAnswer(menus, menus->ShowDialog(frame));
    if (answer != CDialogLayer::kOk) co_return std::nullopt;
    // The texts are copied into the result before the wipers, which are locals, are destroyed.
    // They are not compared or checked here, so the caller also gets a confirmation that differs.
    co_return SPasswordChange{ typed.OnlineAccount_Pass, typed.OnlineAccount_PassNew, typed.OnlineAccount_PassConfirm };
}
