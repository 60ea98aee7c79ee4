/*
 * Checks the dialog sequence that creates an online account against a test master server and small
 * menus. The fixture makes the server refuse the account at first. A test starts the routine,
 * fills the typed fields once the login page is shown, then steps on: Next runs the routine up to
 * the next dialog, and Answer presses the button given for it.
 */
#include "game/application/flow.h"
#include "game/application/profiles/profiles.h"
#include "game/dialogs/player/account_fields.h"
#include "game/profile/chunks/account_settings.h"
#include "game/scores/league.h"
#include "tests/online_menus.h"

#include <algorithm>

namespace {

struct Registration : testing::Test, SOnlineMenus {
    Registration()
    {
        MwAddRef(&Client); // Without this reference, the last CMwNodRef to the member would destroy it.
        Menus->Dialogs = NewMenu(R"(
            FrameDialogOnlineAccount: Button ButtonOk, Button ButtonCancel
            FrameDialogOnlineAccountPersonnal: Button ButtonOk, Button ButtonCancel
            FrameDialogOnlineAccountInfo: Button ButtonOk)");
        Server.Answers["CheckLogin"] = "<c/>";
        // The refusal's text, "Full", is quoted in kRetry, so the two must change together. A test
        // that wants an account replaces this answer.
        Server.Answers["Subscribe"] = "<e><v>3</v><m>Full</m></e>";
    }
    // Passes over the waiting message, which has no button to press. The result is empty once the
    // routine has ended without another dialog.
    std::string Next(CMwRoutineOf<bool>& registering)
    {
        std::string shown;
        do shown = RunUntilDialog(registering);
        while (shown == "Creating the account...");
        return shown;
    }
    // Each of `answers` names the page or message that must be shown next, and the button that the player presses
    // there.
    void Answer(CMwRoutineOf<bool>& registering, std::initializer_list<std::pair<const char*, const char*>> answers)
    {
        for (const auto& [shown, button] : answers) {
            // A failed ASSERT leaves only this method, so the calling test still goes on.
            ASSERT_EQ(Next(registering), shown);
            // Pages are told from messages by their name: "FrameDialogOnlineAccount" is pressed in
            // the menus, while kRetry is answered as a message.
            const bool isPage = std::string_view(shown).starts_with("Frame");
            isPage ? Press(Menus->Dialogs, button) : Reply(button);
        }
    }
    void Fill()
    {
        const CMwNodRef<CGameLeague> zone(new CGameLeague);
        zone->Name = u"World";
        WriteMember(*Menus, "DialogOnlineAccount_SubscriptionLeague", zone.Nod());
        Typed.OnlineAccount_Login = "eve";
        Typed.OnlineAccount_Pass = Typed.OnlineAccount_PassConfirm = "secret";
        Typed.OnlineAccount_EMail = Typed.OnlineAccount_EMailConfirm = "a@b.fr";
    }

    CAccountFields& Typed = Menus->Part<CAccountFields>();
    static constexpr const char *kLogin = "FrameDialogOnlineAccount", *kPerson = "FrameDialogOnlineAccountPersonnal",
                                *kRetry = "Account creation failed. Error:\nFull\nRetry?";
};

} // namespace

TEST_F(Registration, KeepsWhatWasTypedUntilThereIsAnAccount)
{
    Profile->EnsureAccountSettings().SetAccount("ann");
    Profile->AccountSettings->FindOrAddBuddy("joe");
    // The profile has had an account before, so the checks at the end can show that its buddy
    // "joe" is not carried over.
    RemoveAccountFromProfile(*Profile);
    auto registering = Game->Flow->RegisterAccount();
    ASSERT_EQ(RunUntilDialog(registering), kLogin);
    Fill();
    Answer(registering, { { kLogin, "ButtonOk" },
                          { kPerson, "ButtonCancel" },
                          { kLogin, "ButtonOk" },
                          { kPerson, "ButtonOk" },
                          { kRetry, "ButtonYes" } });
    ASSERT_EQ(RunUntilDialog(registering), kLogin);
    EXPECT_EQ(Typed.OnlineAccount_Pass, "secret");
    // The server gives another login than the typed "eve", and the profile must take the server's.
    Server.Answers["Subscribe"] = "<c><l>eve.2</l></c>";
    Answer(registering,
           { { kLogin, "ButtonOk" }, { kPerson, "ButtonOk" }, { "FrameDialogOnlineAccountInfo", "ButtonOk" } });
    EXPECT_EQ(Next(registering), "");
    // The sum is empty only if both fields are.
    EXPECT_EQ(Typed.OnlineAccount_Pass + Typed.OnlineAccount_PassConfirm, "");
    const auto& account = Profile->EnsureAccountSettings();
    EXPECT_EQ(account.OnlineLogin, "eve.2");
    EXPECT_EQ(account.LastUsedMSAddress, "127.0.0.1") << "no other server knows the new account";
    EXPECT_TRUE(account.GetBuddies().empty()) << "they are friends of the former account";
    EXPECT_TRUE(account.LoginValidated && account.MatchesPassword("secret"));
}

TEST_F(Registration, ForgetsPasswordsWhenItIsGivenUp)
{
    for (const bool isAborted : { true, false }) {
        auto registering = Game->Flow->RegisterAccount();
        ASSERT_EQ(RunUntilDialog(registering), kLogin);
        Fill();
        // Assigning an empty routine destroys the suspended one, so the passwords must also go
        // when it never reaches its end.
        if (isAborted)
            registering = {};
        else {
            Press(Menus->Dialogs, "ButtonCancel");
            EXPECT_FALSE(ResultOf(std::move(registering)));
        }
        EXPECT_EQ(Typed.OnlineAccount_Pass + Typed.OnlineAccount_PassConfirm, "");
    }
}
