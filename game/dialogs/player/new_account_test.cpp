#include "game/dialogs/player/new_account.h"

#include "control/entry.h"
#include "game/cards/kinds/league.h"
#include "game/dialogs/player/check_login.h"
#include "game/dialogs/player/choose_league.h"
#include "game/profile/chunks/account_settings.h"
#include "game/scores/league.h"
#include "net/master/account_rules.h"
#include "system/machine/shell.h"
#include "tests/online_menus.h"

namespace {

struct NewAccount : testing::Test, SOnlineMenus {
    NewAccount()
    {
        Menus->Dialogs = NewMenu(R"(
            FrameDialogOnlineAccount: Button ButtonOk, Entry EntryLogin, Entry EntryPass, Entry EntryPassConfirm
            FrameDialogOnlineAccountPersonnal: Button ButtonOk, Entry EntryEMail, Entry EntryEMailConfirm
            FrameDialogOnlineAccountInfo: Button ButtonOk, Button ButtonCopy, Label LabelPasswordData
            FrameDialogChooseSubscriptionLeague: Button ButtonCancel, Entry EntryCurrentPath)");
        // The card type is named before the grid that shows such cards, and the chooser's frame
        // must exist before the grid is put into it.
        AddCardType("League", ClassIdOf<CGameControlCardLeague>, { "ButtonSelection" });
        Zones = &AddGrid(Menus->FindDialog("FrameDialogChooseSubscriptionLeague"), "GridCards");
        ZoneCard = NewCard<CGameControlCardLeague>({ "ButtonSelection" });
        // The page looks for its zone card by this name, both to bind the zone and to set the
        // callback for a press. The menu text above has no such card, so it is added by hand.
        ZoneCard->Id = CMwId("CardLeague");
        Menus->FindDialog("FrameDialogOnlineAccountPersonnal")->AddControl(*ZoneCard);
    }
    // Writes the bound member directly, past the entry and its length limit. Tests about limits
    // have to use `TypeByHand`.
    void Type(const char* member, const std::string& text) { WriteMember(*Menus, member, CFastString(text)); }
    void TypeAccount(const std::string& login, const std::string& password, const std::string& confirmation)
    {
        Type("OnlineAccount_Login", login);
        Type("OnlineAccount_Pass", password);
        Type("OnlineAccount_PassConfirm", confirmation);
    }
    void TypeByHand(const char* entryName, std::string_view text)
    {
        // Works only while the page with this entry is shown. A failed assertion in here ends the
        // helper and not the test that called it.
        auto* const entry = FindNamed<CControlEntry>(Menus->Dialogs->GetCurrentFrame(), entryName);
        ASSERT_TRUE(entry) << entryName;
        Frame();
        ASSERT_TRUE(FocusControl(*entry));
        // Sends one event for each byte, so the text has to be plain ASCII.
        for (const char letter : text) entry->OnInputEvent({ ::Input("_TextChar"), u32(letter) });
        // The Return at the end finishes the typing.
        entry->OnInputEvent({ ::Input("_Return"), 1 });
    }
    static std::string Zone(const std::string& path, const std::string& name)
    {
        // The path names the zones above, joined by '|', and does not contain the zone itself:
        // France has the path "World|Europe".
        return "<i><p>" + path + "</p><n>" + name + "</n></i>";
    }

    const std::string World = Zone("", "World"), Europe = Zone("World", "Europe"),
                      France = Zone("World|Europe", "France");
    CGameControlGridCard* Zones;
    CMwNodRef<CGameControlCardLeague> ZoneCard;
};

} // namespace

TEST_F(NewAccount, ReportsAllInvalidFieldsAtOnce)
{
    const CNewAccountPages pages(Menus.Get());
    auto page = pages.DialogOnlineAccount();
    EXPECT_EQ(RunUntilDialog(page), "FrameDialogOnlineAccount");
    // Each text breaks more than one rule. "a " has a space and only 2 characters; the password
    // has a letter outside ASCII and 4 bytes, fewer than 5; and the confirmation is another word.
    TypeAccount("a ", "Zo\xC3\xA9", "other");
    Press(Menus->Dialogs, "ButtonOk");
    EXPECT_EQ(RunUntilDialog(page),
              "The data is incomplete:\n"
              "- Your login must contain only valid characters: a-z, A-Z, 0-9 or ._- characters.\n"
              "- Your login must contain between 3 to 25 characters.\n"
              "- Your password must contain only valid characters.\n"
              "- Your password must contain between 5 to 10 characters.\n"
              "- Password and confirm password do not match.\n");
    Reply("ButtonOk");
    EXPECT_EQ(RunUntilDialog(page), "FrameDialogOnlineAccount");
    // Dot, digit and capital letter are all allowed, but the login reaches the client in small
    // letters.
    TypeAccount("Eve.2", "secret", "secret");
    Press(Menus->Dialogs, "ButtonOk");
    EXPECT_TRUE(ResultOf(std::move(page)));
    EXPECT_EQ(Client.Login, "eve.2");
    EXPECT_EQ(Client.Pass, "secret");

    // Opened from the same `pages` object, whose wipers are still alive, so the password must
    // still be there.
    auto again = pages.DialogOnlineAccount();
    RunUntilDialog(again);
    EXPECT_EQ(Member<CFastString>(*Menus, "OnlineAccount_Pass"), "secret") << "the player may come back";
}

// Asterisks hide the end of a password, so an entry that silently takes no more letters would change it.
TEST_F(NewAccount, TellsWhatIsTooLongInsteadOfCuttingIt)
{
    const CNewAccountPages pages(Menus.Get());
    auto account = pages.DialogOnlineAccount();
    RunUntilDialog(account);
    TypeByHand("EntryLogin", "eve.2");
    // 14 letters where 10 are allowed. Cut to "correcthor", both entries would agree and pass, and
    // the player would get a password that was never typed.
    for (const char* entry : { "EntryPass", "EntryPassConfirm" }) TypeByHand(entry, "correcthorse42");
    Press(Menus->Dialogs, "ButtonOk");
    EXPECT_EQ(RunUntilDialog(account),
              "The data is incomplete:\n- Your password must contain between 5 to 10 characters.\n");
    Reply("ButtonOk");

    auto person = pages.DialogOnlineAccountPersonnal();
    RunUntilDialog(person);
    // The address is well formed and the same in both entries, so its length alone causes the
    // fault. The zone is reported as well because none was chosen.
    for (const char* entry : { "EntryEMail", "EntryEMailConfirm" })
        TypeByHand(entry, "maria.gonzalez-hernandez@student.uni-cityx.com");
    Press(Menus->Dialogs, "ButtonOk");
    EXPECT_EQ(RunUntilDialog(person), "The data is incomplete:\n- Invalid email address\n- Invalid zone\n");
}

TEST_F(NewAccount, RequiresAnEmailAddressAndAZone)
{
    Server.Answers["GetLeagues"] = "<c><z>" + World + Europe + France + Zone("World|Europe", "Italy") + "</z></c>";
    {
        // The block ends the life of the pages before the client is looked at: the handed over
        // data must not depend on them.
        const CNewAccountPages pages(Menus.Get());
        auto page = pages.DialogOnlineAccountPersonnal();
        const std::pair<const char*, const char*> faults[] = {
            { "a@b", "- Invalid email address\n- Invalid zone\n" },
            { "a@b.fr", "- This email address is not valid: a@b.fr\n- Invalid zone\n" },
        };
        for (const auto& [address, fault] : faults) {
            EXPECT_EQ(RunUntilDialog(page), "FrameDialogOnlineAccountPersonnal");
            Type("OnlineAccount_EMail", address);
            Press(Menus->Dialogs, "ButtonOk");
            EXPECT_EQ(RunUntilDialog(page), std::string("The data is incomplete:\n") + fault);
            Reply("ButtonOk");
        }
        ASSERT_TRUE(FocusControl(*FindControlByName(ZoneCard.Get(), "ButtonSelection")));
        FindControlByName(ZoneCard.Get(), "ButtonSelection")->OnAction();
        EXPECT_EQ(RunUntilDialog(page), "FrameDialogChooseSubscriptionLeague");
        // World holds only Europe, so the chooser goes down past both by itself and first asks at
        // the level with two zones, France and Italy.
        EXPECT_EQ(Member<CFastStringInt>(*Menus, "DialogChooseLeague_DisplayableCurrentPath"), u"World / Europe");
        // Card 1 is Italy, the second zone in the answer.
        PressOnCard(*Zones, 1);
        EXPECT_EQ(RunUntilDialog(page), "FrameDialogOnlineAccountPersonnal");
        EXPECT_EQ(Member<CFastString>(*Menus, "OnlineAccount_EMail"), "a@b.fr");
        EXPECT_EQ(ZoneCard->GetDisplayed()->Name, u"Italy");
        // The blank and the line break are trimmed before the comparison, so this confirmation
        // matches.
        Type("OnlineAccount_EMailConfirm", " a@b.fr\n");
        Press(Menus->Dialogs, "ButtonOk");
        EXPECT_TRUE(ResultOf(std::move(page)));
    }
    EXPECT_EQ(Client.SubscribeEMail, "a@b.fr");
    EXPECT_EQ(Client.SubscribePath, u"World|Europe|Italy");
}

TEST_F(NewAccount, ZonesAreChosenLevelByLevel)
{
    // A failed request is told to the player, and the chooser then ends without a zone.
    Server.Answers["GetLeagues"] = "<e><v>-7</v><m>no zones</m></e>";
    auto chooser = DialogChooseLeague(Menus.Get(), true);
    const std::string error = RunUntilDialog(chooser);
    EXPECT_NE(error, "");
    Reply("ButtonOk");
    EXPECT_FALSE(ResultOf(std::move(chooser)));

    Server.Answers["GetLeagues"] = "<c><z>" + World + Europe + France + "</z></c>";
    chooser = DialogChooseLeague(Menus.Get(), true);
    // Each level has a single zone, so France is chosen without any dialog.
    EXPECT_EQ(RunUntilDialog(chooser), "") << "there is only one";
    EXPECT_EQ(ResultOf(std::move(chooser))->Name, u"France");

    Server.Answers["GetLeagues"] =
        "<c><z>" + World + Europe + Zone("World", "Asia") + France + Zone("World|Europe", "Italy") + "</z></c>";
    ASSERT_TRUE(Client.LeaguesManager);
    // Without this the chooser could go on using the list loaded just before, and the new answer
    // would not be asked for.
    WriteMember(*Client.LeaguesManager.Nod(), "CacheDuration", 0u);
    chooser = DialogChooseLeague(Menus.Get(), true);
    EXPECT_EQ(RunUntilDialog(chooser), "FrameDialogChooseSubscriptionLeague");
    // Card 0 is Europe, which has zones of its own, so the chooser shows these instead of ending.
    // "ButtonCancel" on this second level then gives up the whole choice.
    PressOnCard(*Zones, 0);
    Frames(2);
    EXPECT_EQ(TextOf(*Menus->Dialogs->GetCurrentFrame(), "EntryCurrentPath"), u"World / Europe");
    Press(Menus->Dialogs, "ButtonCancel");
    EXPECT_FALSE(ResultOf(std::move(chooser)));

    // The list of regions begins on its first page, whichever page of countries was shown before.
    std::string countries, regions;
    // 30 countries, of which only "25" has regions, again 30. Both lists are long enough for
    // several pages.
    for (int i = 0; i < 30; ++i) {
        countries += Zone("World", std::to_string(i));
        regions += Zone("World|25", std::to_string(i));
    }
    Server.Answers["GetLeagues"] = "<c><z>" + World + countries + regions + "</z></c>";
    chooser = DialogChooseLeague(Menus.Get(), true);
    EXPECT_EQ(RunUntilDialog(chooser), "FrameDialogChooseSubscriptionLeague");
    Zones->SetCurrentPage(2);
    // With ten cards to a page, card 5 on page 2 is country 2 * 10 + 5 = 25, the one that opens a
    // second list. That list must not start on page 2 as well.
    PressOnCard(*Zones, 5);
    EXPECT_EQ(Zones->GetCurrentPage(), 0u);
}

TEST_F(NewAccount, LoginsAreCheckedWithTheMasterServer)
{
    // The same answer means different things depending on what is wanted: an existing login is a
    // failure for `Free`, and for `Known` it is fine only if the answer also has the `v` element.
    const struct {
        const char* Answer;
        ELoginWanted Wanted;
        std::string Message;
        bool IsFine;
    } cases[] = {
        { "<c/>", ELoginWanted::Free, "This login is available.", true },
        { "<c><e>1</e></c>", ELoginWanted::Free, "This login is already in use.\nPlease choose another login.", false },
        { "<c><e>1</e><v>1</v></c>", ELoginWanted::Known, "The login $0f0exists$z", true },
        { "<c><e>1</e></c>", ELoginWanted::Known, "The login $f00does not exist$z", false },
        { "<e><v>20</v></e>", ELoginWanted::Free, "An error occurred:\n" + ToUtf8(Client.GetErrorText(20)), false },
    };
    // Every answer is tried with and without telling success. A failure is told in both cases;
    // only a good result may stay silent.
    for (const auto& [answer, wanted, message, isFine] : cases)
        for (const bool tellsSuccess : { true, false }) {
            Server.Answers["CheckLogin"] = answer;
            auto check = DoCheckLogin(Menus.Get(), "eve", wanted, tellsSuccess);
            EXPECT_EQ(RunUntilDialog(check), isFine && !tellsSuccess ? "" : message);
            Reply("ButtonOk");
            EXPECT_EQ(ResultOf(std::move(check)), isFine);
        }

    // These frames give the waiting message a button to abort with, which the silent server makes
    // necessary.
    Game->BasicDialogs->Dialogs = NewMenu("FrameWaitMessage: Button ButtonAbort, Label LabelMessage\n"
                                          "FrameMessage: Button ButtonOk, Label LabelMessage");
    Server.Mischief["CheckLogin"] = CStandInMasterServer::Silence;
    auto check = DoCheckLogin(Menus.Get(), "eve", ELoginWanted::Free, true);
    // Carried on by hand for a few rounds, each with a step of the routine, of the transfers and
    // of the frame, because the request gets no answer and the test wants to see the message shown
    // meanwhile.
    for (int i = 0; i < 5; ++i) check.Resume(), PerformWebTransfers(1), Frame();
    EXPECT_EQ(GetMessage(), "Checking the login eve\nPlease wait ...");
    Reply("ButtonAbort");
    // The player who aborts gets no further message, and the check counts as failed.
    EXPECT_EQ(RunUntilDialog(check), "");
    EXPECT_FALSE(ResultOf(std::move(check)));

    // With the client switched off the check must still end with a message instead of waiting for
    // an answer.
    Client.IsEnabled = false;
    check = DoCheckLogin(Menus.Get(), "eve", ELoginWanted::Free, true);
    EXPECT_EQ(RunUntilDialog(check), "An error occurred:\nUnknown Error");
}

TEST_F(NewAccount, CopiesLoginAndPasswordToTheClipboard)
{
    // The password is shorter than the rules for new accounts allow, which does not matter here:
    // the dialog shows what it is given.
    auto dialog = ShowDialogOnlineAccountInfo(Menus.Get(), { .Title = u"New", .Login = "eve", .Password = "four" });
    EXPECT_EQ(RunUntilDialog(dialog), "FrameDialogOnlineAccountInfo");
    EXPECT_EQ(TextOf(*Menus->Dialogs->GetCurrentFrame(), "LabelPasswordData"), u"****");
    Press(Menus->Dialogs, "ButtonCopy");
    EXPECT_EQ(GetClipboardText(), u"Your Drovasphere account information:\n\nYour login: eve\nYour password: four\n");
    // Goes on to the message that tells about the copy. After it is closed, the info dialog must
    // still be open, since copying gives no answer to it; only its own "ButtonOk" ends the
    // routine.
    RunUntilDialog(dialog);
    Reply("ButtonOk");
    EXPECT_EQ(RunUntilDialog(dialog), "FrameDialogOnlineAccountInfo");
    Press(Menus->Dialogs, "ButtonOk");
    EXPECT_EQ(RunUntilDialog(dialog), "");
}
