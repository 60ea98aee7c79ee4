/*
 * Asks for login and password, for the details needed to get a new password, or for the way a
 * player without an account wants to start. The coroutines return what was entered or chosen and
 * leave the requests to their callers. The entries write into the Temp members of a menu part; a
 * coroutine fills these before it shows its frame and reads them back after the answer. Input is
 * checked when the button is pressed, so a faulty entry brings a message and the dialog stays
 * open. Signing in can also end without a dialog, if the given login is faultless or nobody can be
 * asked.
 */
#include "core/commands/clock.h"
#include "core/log.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/dialogs/player/account_faults.h"
#include "game/dialogs/player/account_fields.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/online/master_server.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "net/master/account_rules.h"

#include <optional>

using SLogin = CGameCtnApp::SLogin;

namespace {

// Dialogs in which the player signs in, or asks for a new password.
class CConnectDialogs : public CGameMenusPart {
    MW_PART(CConnectDialogs, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    static constexpr u32 kForgotPassword = 117;
    CGameMenuFrame* SetUpConnect(bool isLoginFixed, bool canCancel);
    CGameMenuFrame* SetUpMailAccount(bool isLoginFixed);
    void Tell(const CFastStringInt& message) { Menus.BasicDialogs->DoMessage(message, u"OK"); }

    // Bound to the entries by name. Both dialogs use TempLogin, so each coroutine sets it anew
    // before its frame is shown.
    CFastString TempLogin, TempPassword, TempEMail;

private:
    void DialogConnect_OnConnect();
    void DialogMailAccount_OnOk();

    // Empty until the first request, which therefore does not have to wait.
    std::optional<u32> m_LastMailTime; // when the player last asked for a new password by mail, in ms
};

// clang-format off
MW_PART_TABLE(CConnectDialogs, MenusPart<CConnectDialogs>) = { 0x320, {
    FIELD(TempLogin),
    FIELD(TempPassword),
    FIELD(TempEMail),
    ACTION(DialogConnect_OnConnect),
    ANSWER_AND_CLOSE(DialogConnect_OnForgotPassword, kForgotPassword),
    ANSWER_AND_CLOSE(DialogConnect_OnCancel, CDialogLayer::kCancel),
    ACTION(DialogMailAccount_OnOk),
    ANSWER_AND_CLOSE(DialogMailAccount_OnCancel, CDialogLayer::kCancel),
} };
// clang-format on

// Returns the first fault of login and password, or an empty text if there is none.
CFastStringInt FindConnectFault(const CFastString& login, const CFastString& password)
{
    CAccountFaults faults = FindLoginFaults(login);
    // The password is looked at only if the login has no fault, so the player is told about one
    // thing at a time, the login first.
    if (faults.empty()) faults = FindPasswordFaults(password);
    return faults.empty() ? CFastStringInt() : faults[0];
}

// Signing in.

CGameMenuFrame* CConnectDialogs::SetUpConnect(bool isLoginFixed, bool canCancel)
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogConnect");
    BindMenuControls(Menus, frame,
                     { { "ButtonRememberPassword", "DialogConnect_RememberOnlinePassword" },
                       { "ButtonForgotPassword", "DialogConnect_OnForgotPassword" },
                       { "ButtonConnect", "DialogConnect_OnConnect" },
                       { "ButtonCancel", "DialogConnect_OnCancel", { .IsDisabled = !canCancel } },
                       { "EntryLogin", "TempLogin", { .IsDisabled = isLoginFixed } },
                       { "EntryPassword", "TempPassword" } });
    // Bound to the account itself and not to a Temp member, so DialogConnect has nothing to copy
    // back for it.
    BindControlMember(FindControlByName(frame, "CheckRememberPassword"), GetSignedInOrCurrentAccount(),
                      "RememberOnlinePassword");
    LimitEntry(frame, "EntryLogin", AccountFieldLimits.LoginMaxLength);
    LimitEntry(frame, "EntryPassword", AccountFieldLimits.PasswordMaxLength);
    return frame;
}

// The dialog closes with kOk only if login and password pass the same check that DialogConnect
// applies to a login it was given.
void CConnectDialogs::DialogConnect_OnConnect()
{
    const CFastStringInt fault = FindConnectFault(TempLogin, TempPassword);
    fault.empty() ? Menus.AnswerAndClose(CDialogLayer::kOk) : Tell(fault);
}

// A new password by mail.

CGameMenuFrame* CConnectDialogs::SetUpMailAccount(bool isLoginFixed)
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogMailAccount");
    BindMenuControls(Menus, frame,
                     { { "ButtonOk", "DialogMailAccount_OnOk" },
                       { "ButtonCancel", "DialogMailAccount_OnCancel" },
                       { "EntryLogin", "TempLogin", { .IsDisabled = isLoginFixed } },
                       { "EntryMail", "TempEMail" } });
    LimitEntry(frame, "EntryLogin", AccountFieldLimits.LoginMaxLength);
    LimitEntry(frame, "EntryMail", AccountFieldLimits.EMailMaxLength);
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    // Stays null without a master server or without such an address; the message is then shown
    // without its link.
    const SGameNamedValue* const help = server ? server->FindNamedUrl("login_help") : nullptr;
    SetControlText(FindControlByName(frame, "LabelMessage"),
                   help ? FormatArgs(Translated(u"To generate a new password, please enter your login and email.\n"
                                                u"If you want more informations click $l[%1]here$l."),
                                     { Widen(help->Text) })
                        : Translated(u"To generate a new password, please enter your login and email."));
    return frame;
}

// Checks the entries before the pause, so a press with faulty input brings its message at once and
// does not start the waiting time.
void CConnectDialogs::DialogMailAccount_OnOk()
{
    constexpr u32 kPause = 5000; // in ms: how long the player must wait before asking for another mail
    if (const CAccountFaults faults = FindLoginFaults(TempLogin); !faults.empty()) return Tell(faults[0]);
    if (TempEMail.empty()) return Tell(Translated(u"Your email must be defined."));
    const u32 now = MwGetTime(EMwClock::Computer);
    // A press that comes too early is ignored without a message: after a request at 8000, one at
    // 12000 is dropped and one at 13000 goes through. The unsigned difference stays right when the
    // clock wraps: from 0xFFFFFF00 to 0x100 it is 512.
    if (m_LastMailTime && now - *m_LastMailTime < kPause) return;
    m_LastMailTime = now;
    Menus.AnswerAndClose(CDialogLayer::kOk);
}

} // namespace

CMwRoutineOf<SLogin> CGameCtnApp::DialogConnect(SLogin known, bool isLoginFixed, bool canCancel)
{
    // Connect as the incoming answer means that the caller wants to sign in with the given data.
    // If these have no fault, they go back unchanged and no dialog is shown.
    const bool connectsAtOnce = known.Answer == SLogin::Connect;
    const CFastStringInt fault = connectsAtOnce ? FindConnectFault(known.Login, known.Password) : u"";
    if (connectsAtOnce && fault.empty()) co_return known;
    // From here on the result is a cancellation unless the player's answer replaces it, which also
    // covers the early return below.
    known.Answer = SLogin::Cancel;
    const CMwNodRef<CGameCtnMenus> menus = Menus;
    // Nobody can be asked on a dedicated server or without menus, so the fault goes to the log
    // instead of a message.
    if (!menus || Game.IsDedicatedServer) {
        if (!fault.empty()) Log(ToUtf8(fault));
        co_return known;
    }
    auto& dialogs = menus->Part<CConnectDialogs>();
    // Declared before the password is put into the part and in scope until the coroutine ends. The
    // result gets its copy from TempPassword before that.
    const CPasswordWiper password(dialogs.TempPassword);
    dialogs.TempLogin = known.Login;
    dialogs.TempPassword = known.Password;
    const auto shown = menus->ShowDialog(dialogs.SetUpConnect(isLoginFixed, canCancel));
    // Explains why signing in at once was not possible, but only while the dialog still waits for
    // an answer.
    if (!fault.empty() && *shown == CDialogLayer::kNoAnswer) dialogs.Tell(fault);
    const u32 answer = co_await WaitForAnswer(menus, shown);
    if (answer == CDialogLayer::kOk) known.Answer = SLogin::Connect;
    if (answer == CConnectDialogs::kForgotPassword) known.Answer = SLogin::ForgotPassword;
    // Handed back whatever the answer was, so that the login typed here is at hand when the player
    // asks for a new password.
    known.Login = dialogs.TempLogin;
    known.Password = dialogs.TempPassword;
    co_return known;
}

CMwRoutineOf<std::optional<CGameCtnApp::SNewPasswordRequest>> CGameCtnApp::DialogMailAccount(SNewPasswordRequest known,
                                                                                             bool isLoginFixed)
{
    const CMwNodRef<CGameCtnMenus> menus = Menus;
    if (!menus) co_return std::nullopt;
    auto& dialogs = menus->Part<CConnectDialogs>();
    dialogs.TempLogin = known.Login;
    // Only the login is carried over from the caller; the mail entry starts empty each time the
    // dialog is opened.
    dialogs.TempEMail.clear();
    const u32 answer = co_await WaitForAnswer(menus, menus->ShowDialog(dialogs.SetUpMailAccount(isLoginFixed)));
    if (answer != CDialogLayer::kOk) co_return std::nullopt;
    // The answer kOk comes from DialogMailAccount_OnOk, so the login has passed its check and the
    // mail address is not empty.
    co_return SNewPasswordRequest{ dialogs.TempLogin, dialogs.TempEMail };
}

// Players without an account.

namespace {

class CRegisterDialogs : public CGameMenusPart {
    MW_PART(CRegisterDialogs, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    // The numbers go on after kForgotPassword, which is 117, so the answers of the two parts stay
    // distinct.
    enum EAnswer : u32 { kCreateNew = 118, kUseExisting, kOffline };
};

// clang-format off
MW_PART_TABLE(CRegisterDialogs, MenusPart<CRegisterDialogs>) = { 0x308, {
    ANSWER_AND_CLOSE(DialogRegisterAccountChoice_CreateNewAccount, kCreateNew),
    ANSWER_AND_CLOSE(DialogRegisterAccountChoice_UseExistingAccount, kUseExisting),
    ANSWER_AND_CLOSE(DialogRegisterAccountChoice_Offline, kOffline),
} };
// clang-format on

} // namespace

CMwRoutineOf<CGameCtnApp::SAccountChoice> CGameCtnApp::DialogRegisterAccountChoice(bool isOfflineAllowed)
{
    const CMwNodRef<CGameCtnMenus> menus = Menus;
    if (!menus) co_return {};
    CGameMenuFrame* const frame = menus->FindDialog("FrameDialogRegisterAccountChoice");
    BindMenuControls(*menus, frame,
                     { { "ButtonCreateNewAccount", "DialogRegisterAccountChoice_CreateNewAccount" },
                       { "ButtonUseExistingAccount", "DialogRegisterAccountChoice_UseExistingAccount" },
                       { "ButtonOffline", "DialogRegisterAccountChoice_Offline", { .IsHidden = !isOfflineAllowed } } });
    using enum CRegisterDialogs::EAnswer;
    const u32 answer = co_await WaitForAnswer(menus, menus->ShowDialog(frame, { .AnswerIfNone = kOffline }));
    // An existing account is reported by leaving both flags false. Staying offline is whatever
    // remains, so it also results when the dialog ends without an answer, even with the offline
    // button hidden.
    co_return { .CreatesNew = answer == kCreateNew, .StaysOffline = answer != kCreateNew && answer != kUseExisting };
}
