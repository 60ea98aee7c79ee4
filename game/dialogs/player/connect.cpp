#include "control/entry.h"
#include "core/commands/clock.h"
#include "core/log.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/translated.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/menus_part.h"
#include "game/online/master_server.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "net/master/account_rules.h"
#include "system/crypto/blowfish_key.h"

#include <optional>

using SLogin = CGameCtnApp::SLogin;

namespace {

// How the player signs in, asks for another password, and changes it.
class CConnectDialogs : public CGameMenusPart {
    MW_PART(CConnectDialogs, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    static constexpr u32 kForgotPassword = 117;
    CGameMenuFrame* SetUpConnect(bool isLoginFixed, bool canCancel);
    CGameMenuFrame* SetUpMailAccount(bool isLoginFixed);
    CGameMenuFrame* SetUpChangePassword();
    void Tell(const CFastStringInt& message) { Menus.BasicDialogs->DoMessage(message, u"OK"); }

    CFastString TempLogin, TempPassword, TempEMail;
    CFastString OnlineAccount_Pass, OnlineAccount_PassNew, OnlineAccount_PassConfirm;

private:
    CGamePlayerProfileChunk_AccountSettings* GetSettings() const
    {
        CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
        return profile ? &profile->EnsureAccountSettings() : nullptr;
    }
    bool IsPasswordRemembered() const { return GetSettings() && GetSettings()->RememberOnlinePassword; }
    void TogglePasswordRemembered(const bool&) { DialogConnect_OnRememberPassword(); }
    void DialogConnect_OnRememberPassword();
    void DialogConnect_OnConnect();
    void DialogMailAccount_OnOk();

    std::optional<u32> m_LastMailTime; // ms
};

// clang-format off
MW_PART_TABLE(CConnectDialogs, MenusPart<CConnectDialogs>) = { 0x320, {
    FIELD(TempLogin),
    FIELD(TempPassword),
    FIELD(TempEMail),
    FIELD(OnlineAccount_Pass),
    FIELD(OnlineAccount_PassNew),
    FIELD(OnlineAccount_PassConfirm),
    VALUE(bool, DialogConnect_RememberOnlinePassword, GET(IsPasswordRemembered), SET(TogglePasswordRemembered)),
    ACTION(DialogConnect_OnRememberPassword),
    ACTION(DialogConnect_OnConnect),
    ANSWER_AND_CLOSE(DialogConnect_OnForgotPassword, kForgotPassword),
    ANSWER_AND_CLOSE(DialogConnect_OnCancel, CDialogLayer::kCancel),
    ACTION(DialogMailAccount_OnOk),
    ANSWER_AND_CLOSE(DialogMailAccount_OnCancel, CDialogLayer::kCancel),
} };
// clang-format on

// What is wrong with it; empty: nothing.

CFastStringInt TellBounds(std::u16string_view text, u32 least, u32 most)
{
    return FormatArgs(Translated(text), { Widen(std::to_string(least)), Widen(std::to_string(most)) });
}

CFastStringInt FindLoginFault(const CFastString& login)
{
    const SAccountFieldLimits& limits = AccountFieldLimits;
    if (!IsLoginCharsValid(login))
        return Translated(u"Your login must contain only valid characters: a-z, A-Z, 0-9 or ._- characters.");
    if (!IsLoginLengthValid(login))
        return TellBounds(u"Your login must contain between %1 to %2 characters.", limits.LoginMinLength,
                          limits.LoginMaxLength);
    return {};
}

CFastStringInt FindConnectFault(const CFastString& login, const CFastString& password)
{
    const SAccountFieldLimits& limits = AccountFieldLimits;
    if (const CFastStringInt fault = FindLoginFault(login); !fault.empty()) return fault;
    if (!IsAsciiText(password)) return Translated(u"Your password must contain only valid characters.");
    if (!IsPasswordLengthValid(password))
        return TellBounds(u"Your password must contain between %1 to %2 characters.", limits.PasswordMinLength,
                          limits.PasswordMaxLength);
    return {};
}

void LimitEntry(CGameMenuFrame* frame, const char* name, u32 length)
{
    if (auto* const entry = FindNamed<CControlEntry>(frame, name)) entry->MaxLength = length;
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
    BindControlMember(FindControlByName(frame, "CheckRememberPassword"), GetSettings(), "RememberOnlinePassword");
    LimitEntry(frame, "EntryLogin", AccountFieldLimits.LoginMaxLength);
    LimitEntry(frame, "EntryPassword", AccountFieldLimits.PasswordMaxLength);
    return frame;
}

void CConnectDialogs::DialogConnect_OnRememberPassword()
{
    auto* const settings = GetSettings();
    if (!settings) return;
    settings->RememberOnlinePassword = !settings->RememberOnlinePassword;
    RefreshControl(FindControlByName(Menus.FindDialog("FrameDialogConnect"), "CheckRememberPassword"));
}

void CConnectDialogs::DialogConnect_OnConnect()
{
    const CFastStringInt fault = FindConnectFault(TempLogin, TempPassword);
    fault.empty() ? Menus.AnswerAndClose(CDialogLayer::kOk) : Tell(fault);
}

// Another password, by mail.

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
    const SGameNamedValue* const help = server ? server->FindNamedUrl("login_help") : nullptr;
    SetControlText(FindControlByName(frame, "LabelMessage"),
                   help ? FormatArgs(Translated(u"To generate a new password, please enter your login and email.\n"
                                                u"If you want more informations click $l[%1]here$l."),
                                     { Widen(help->Text) })
                        : Translated(u"To generate a new password, please enter your login and email."));
    return frame;
}

void CConnectDialogs::DialogMailAccount_OnOk()
{
    constexpr u32 kPause = 5000; // ms between two requests
    if (const CFastStringInt fault = FindLoginFault(TempLogin); !fault.empty()) return Tell(fault);
    if (TempEMail.empty()) return Tell(Translated(u"Your email must be defined."));
    const u32 now = MwGetTime(EMwClock::Computer);
    if (m_LastMailTime && now - *m_LastMailTime < kPause) return;
    m_LastMailTime = now;
    Menus.AnswerAndClose(CDialogLayer::kOk);
}

// The password that the player has.

CGameMenuFrame* CConnectDialogs::SetUpChangePassword()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogChangePassword");
    BindMenuControls(Menus, frame,
                     { { "ButtonOk", "Dialog_OnValidate" },
                       { "ButtonCancel", "Dialog_OnCancel" },
                       { "EntryPassOld", "OnlineAccount_Pass" },
                       { "EntryPassNew", "OnlineAccount_PassNew" },
                       { "EntryPassNewConfirm", "OnlineAccount_PassConfirm" } });
    for (const char* entry : { "EntryPassOld", "EntryPassNew", "EntryPassNewConfirm" })
        LimitEntry(frame, entry, AccountFieldLimits.PasswordMaxLength);
    return frame;
}

// A typed password stays no longer than its dialog.
class CTypedPassword {
public:
    explicit CTypedPassword(CFastString& text) : m_Text(text) { Wipe(); }
    CTypedPassword(const CTypedPassword&) = delete;
    ~CTypedPassword() { Wipe(); }

private:
    void Wipe()
    {
        WipeText(m_Text);
        m_Text.clear();
    }

    CFastString& m_Text;
};

} // namespace

CMwRoutineOf<SLogin> CGameCtnApp::DialogConnect(SLogin known, bool isLoginFixed, bool canCancel)
{
    const bool connectsAtOnce = known.Answer == SLogin::Connect;
    const CFastStringInt fault = connectsAtOnce ? FindConnectFault(known.Login, known.Password) : u"";
    if (connectsAtOnce && fault.empty()) co_return known;
    known.Answer = SLogin::Cancel;
    const CMwNodRef<CGameCtnMenus> menus = Menus;
    if (!menus || Game.IsServer) {
        if (!fault.empty()) Log(ToUtf8(fault));
        co_return known;
    }
    auto& dialogs = menus->Part<CConnectDialogs>();
    const CTypedPassword password(dialogs.TempPassword);
    dialogs.TempLogin = known.Login;
    dialogs.TempPassword = known.Password;
    const auto shown = menus->ShowDialog(dialogs.SetUpConnect(isLoginFixed, canCancel));
    if (!fault.empty() && *shown == CDialogLayer::kNoAnswer) dialogs.Tell(fault);
    const u32 answer = co_await WaitForAnswer(menus, shown);
    if (answer == CDialogLayer::kOk) known.Answer = SLogin::Connect;
    if (answer == CConnectDialogs::kForgotPassword) known.Answer = SLogin::ForgotPassword;
    known.Login = dialogs.TempLogin;
    known.Password = dialogs.TempPassword;
    co_return known;
}

CMwRoutineOf<std::optional<CGameCtnApp::SMailAccount>> CGameCtnApp::DialogMailAccount(SMailAccount known,
                                                                                      bool isLoginFixed)
{
    const CMwNodRef<CGameCtnMenus> menus = Menus;
    if (!menus) co_return std::nullopt;
    auto& dialogs = menus->Part<CConnectDialogs>();
    dialogs.TempLogin = known.Login;
    dialogs.TempEMail.clear();
    const u32 answer = co_await WaitForAnswer(menus, menus->ShowDialog(dialogs.SetUpMailAccount(isLoginFixed)));
    if (answer != CDialogLayer::kOk) co_return std::nullopt;
    co_return SMailAccount{ dialogs.TempLogin, dialogs.TempEMail };
}

CMwRoutineOf<std::optional<CGameCtnApp::SPasswordChange>> CGameCtnApp::DialogChangePassword()
{
    const CMwNodRef<CGameCtnMenus> menus = Menus;
    if (!menus) co_return std::nullopt;
    auto& dialogs = menus->Part<CConnectDialogs>();
    const CTypedPassword typed[] = { CTypedPassword(dialogs.OnlineAccount_Pass),
                                     CTypedPassword(dialogs.OnlineAccount_PassNew),
                                     CTypedPassword(dialogs.OnlineAccount_PassConfirm) };
    const u32 answer = co_await WaitForAnswer(menus, menus->ShowDialog(dialogs.SetUpChangePassword()));
    if (answer != CDialogLayer::kOk) co_return std::nullopt;
    co_return SPasswordChange{ dialogs.OnlineAccount_Pass, dialogs.OnlineAccount_PassNew,
                               dialogs.OnlineAccount_PassConfirm };
}
