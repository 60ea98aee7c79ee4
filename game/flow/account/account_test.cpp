#include "game/flow/account/account.h"

#include "game/application/content/media.h"
#include "game/application/content/remove_skin.h"
#include "game/cards/kinds/buddy.h"
#include "game/cards/kinds/league.h"
#include "game/dialogs/player/check_request.h"
#include "game/dialogs/player/groups.h"
#include "game/flow/account/friends.h"
#include "game/flow/main_loop.h"
#include "game/map/catalog/article.h"
#include "game/menu_pages/main_page.h"
#include "game/menus/dialog_answers.h"
#include "game/online/ctn_server_info.h"
#include "game/players/buddy.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/scores/league_manager.h"
#include "game/user_folders.h"
#include "system/crypto/rsa_key.h"
#include "tests/online_menus.h"
#include "tests/web_game.h"

#include <cstdio>

namespace {

// Answers the password and sign-in dialogs from its fields, so that a test can set the player's
// reply before it runs a flow. The flow still sees coroutines, as with the real dialogs.
class CAccountApp : public CGameCtnApp {
public:
    CMwRoutineOf<std::optional<SPasswordChange>> DialogChangePassword() override { return Give(Change); }
    CMwRoutineOf<SLogin> DialogConnect(SLogin known, bool, bool) override
    {
        // Known records what the flow offers the player, for later checks. An offer whose Answer
        // is already Connect passes through unchanged. Otherwise the reply is Login, and a default
        // Login counts as a refusal to sign in.
        Known = known;
        return Give(known.Answer == SLogin::Connect ? known : Login);
    }
    // The count is raised before it is converted to bool, so the first save already gives true.
    bool SaveCurrentProfile() override { return ++SaveCount; }
    // The answer is taken by value, so the coroutine owns its copy and a temporary passed by the
    // caller may end before the first resume.
    template <class T> static CMwRoutineOf<T> Give(T answer) { co_return answer; }

    SLogin Login, Known;
    // Stays without a value until a test sets it, which stands for a player who gave no password
    // change.
    std::optional<SPasswordChange> Change;
    u32 SaveCount = 0;
};

struct Account : CWebGame {
    Account()
    {
        Player->Game.MakeCurrent();
        Player->BasicDialogs = Dialogs;
        Profile->Init();
        Player->Game.Profile = Profile.Get();
        Player->Game.MasterServer = Client.get();
        Settings.SetNickName(u"Ann");
        // The client and the game each keep a flag for the connection. Both are set here, so a
        // test can send requests without a sign-in first.
        Client->IsConnected = Player->Game.IsConnectedToMasterServer = true;
    }
    // Connects with a reply that carries the given features, each as a name and a value. The
    // request and messages of this step are dropped afterwards, so the test counts only what
    // follows.
    void Offer(const char* features)
    {
        Server.Answers["Connect"] = std::string("<c><l>bob</l><s>S1</s><nv>") + features + "</nv></c>";
        Run(AskMasterServer(Client->Connect("")));
        Server.TakeRequests();
        Messages.clear();
    }

    const CMwNodRef<CAccountApp> Player = new CAccountApp;
    const CMwNodRef<CGamePlayerProfile> Profile = new CGamePlayerProfile;
    // A reference into Profile, so it must be declared after it: members are initialized in the
    // order of their declaration.
    CGamePlayerProfileChunk_AccountSettings& Settings = Profile->EnsureAccountSettings();
};

// Switches buddies on with a limit of 3, which the buddy test reaches exactly and then exceeds by
// one.
constexpr const char* kBuddies = "<i><n>Buddies</n><v>1</v></i><i><n>BuddiesMaxCount</n><v>3</v></i>";

} // namespace

TEST_F(Account, CreatesAndKeepsAValidRsaKey)
{
    // The size of the key is limited: 1024 is used as it stands, but a wish for 4096 gives a key
    // of 2048 bits.
    const struct {
        u32 Wanted, Bits;
    } sizes[] = { { 1024, 1024 }, { 4096, 2048 } };
    for (const auto& [wanted, bits] : sizes) {
        g_OnlineSettings.AccountKeySize = wanted;
        // Text that is no key must count as a missing one. If EnsureAccountRsaKey tested only for
        // an empty text, "damaged" would stay, and openssl could not read it.
        Settings.SetPrivateAccountKey("damaged");
        EnsureAccountRsaKey(Settings);
        const CFastString key = Settings.GetPrivateAccountKey();
        Files.Disk.Write("key", key);
        // The stored key is base64 text without line breaks around a DER structure. An independent
        // program reads it here, so an error shared by the game's own writer and reader would
        // still be found.
        const std::string command = "openssl base64 -d -A -in " + (Files.Disk.Host / "key").string() +
                                    " | openssl rsa -inform DER -text -noout";
        FILE* const openssl = popen(command.c_str(), "r");
        // The buffer is made large first and then cut to the number of bytes that fread returned.
        std::string text(10000, '\0');
        text.resize(fread(text.data(), 1, text.size(), openssl));
        pclose(openssl);
        EXPECT_NE(text.find("(" + std::to_string(bits) + " bit"), text.npos) << text;
        EXPECT_NE(text.find("publicExponent: 65537"), text.npos);
        // With a valid key present the call must change nothing, as a new key would no longer
        // match what servers know of this player.
        EnsureAccountRsaKey(Settings);
        EXPECT_EQ(Settings.GetPrivateAccountKey(), key);
    }
    // The setting is global and would otherwise stay at 4096 for the tests that run after this
    // one.
    g_OnlineSettings.AccountKeySize = 1024;
}

TEST_F(Account, SignsInWithTheTypedOrRememberedLogin)
{
    using SLogin = CGameCtnApp::SLogin;
    // Kept through the whole test like a caller's variable. Whether it is empty or filled tells
    // the flow if this is a first attempt or a repeated one.
    SLogin tried;
    EXPECT_FALSE(Run(ConnectToInternetAccount(*Player, false, true, tried)));
    Player->Login = { .Answer = SLogin::Connect, .Login = "ann", .Password = "secret" };
    // The remembered login is only a proposal for the dialog: Known shows "former", but the client
    // gets "ann", which was typed.
    Settings.OnlineLogin = "former";
    EXPECT_TRUE(Run(ConnectToInternetAccount(*Player, true, true, tried)));
    EXPECT_EQ(Player->Known.Login, "former");
    EXPECT_EQ(Client->Login, "ann");
    // The player now cancels, while `tried` still holds "ann" and "secret" from the call before.
    // These must be offered again in preference to the remembered "former".
    Player->Login = {};
    EXPECT_FALSE(Run(ConnectToInternetAccount(*Player, true, true, tried)));
    EXPECT_EQ(Player->Known.Login + Player->Known.Password, "annsecret") << "as the player has typed it";
    tried = {};
    // The test has not called EnsureAccountRsaKey itself, so the key must have come from the
    // earlier steps.
    EXPECT_FALSE(Settings.GetPrivateAccountKey().empty());
    Settings.SetPassword("known");
    // A remembered password fills in the dialog but does not replace it. As Login is still empty,
    // the call gives false until AutoConnect is set as well.
    Settings.RememberOnlinePassword = true;
    EXPECT_FALSE(Run(ConnectToInternetAccount(*Player, true, true, tried))) << "the player was asked";
    EXPECT_EQ(Player->Known.Password, "known");
    Settings.AutoConnect = true;
    EXPECT_TRUE(Run(ConnectToInternetAccount(*Player, true, true, tried))) << "at once";
    EXPECT_EQ(Client->Login, "former");
    // `tried` was filled by the successful call above, and passing it again means that this
    // sign-in failed. The player must then be asked in spite of AutoConnect, or the same refused
    // password would be sent over and over.
    EXPECT_FALSE(Run(ConnectToInternetAccount(*Player, true, true, tried))) << "the password was refused before";
    tried = {};
    // A login from the command line replaces the remembered "former", whose password "known" must
    // not go with it. The joined text is therefore just "hall", with an empty password.
    Player->CommandLine.Options = { { "/login", u"hall" } };
    EXPECT_FALSE(Run(ConnectToInternetAccount(*Player, true, true, tried)));
    EXPECT_EQ(Player->Known.Login + Player->Known.Password, "hall") << "the password belongs to the other account";
}

TEST_F(Account, PasswordChangeReportsAllFaults)
{
    Settings.SetPassword("former");
    // Each change lists the current password, the new one and its confirmation. The accented
    // letter takes two bytes, and its literal is split because the digits after it would otherwise
    // be read as part of the hexadecimal escape. With "1234" its length is within 5 to 10, so only
    // the invalid character is reported. The last case breaks four rules at once, which also fixes
    // the order of the faults.
    const struct {
        CGameCtnApp::SPasswordChange Change;
        std::string Faults;
    } cases[] = {
        { { "former", "newer", "newer" }, "" },
        { { "", "newer", "newer" }, "- Current password not given\n" },
        { { "wrong", "newer", "newer" }, "- Bad current password\n" },
        { { "former",
            "\xC3\xA9"
            "1234",
            "\xC3\xA9"
            "1234" },
          "- Your password must contain only valid characters.\n" },
        { { "former", "1234", "1234" }, "- Your password must contain between 5 to 10 characters.\n" },
        { { "former", "12345678901", "12345678901" }, "- Your password must contain between 5 to 10 characters.\n" },
        { { "former", "newer", "other" }, "- Password doesn't match confirmation\n" },
        { { "wrong", "\xC3\xA9", "" },
          "- Bad current password\n- Your password must contain only valid characters.\n- Your password must contain "
          "between 5 to 10 characters.\n- Password doesn't match confirmation\n" },
    };
    for (const auto& [change, faults] : cases) {
        Messages.clear();
        Player->Change = change;
        // Any fault gives an empty result, which callers cannot tell from a cancelled dialog. The
        // player learns the reason from the message.
        EXPECT_EQ(Run(ChangeOnlineAccountPassword(*Player)), faults.empty() ? change.New : "");
        // The faults are gathered into a single message, so the player can correct them together.
        // A valid change shows no message.
        EXPECT_EQ(Messages, faults.empty() ? std::vector<std::string>()
                                           : std::vector<std::string>{ "Cannot change password:\n" + faults });
    }
}

TEST_F(Account, SendsChangesOfTheProfilePage)
{
    // The profile starts with the nickname "Ann", so this page changes both the name and the
    // password.
    SGameAccountPage page = { .NickName = u"Anna", .NewPassword = "abc", .HaveAccountPartsChanged = true };
    Run(CommitMenuProfileRemoteData(*Player, page));
    auto asked = Server.TakeRequests();
    ASSERT_EQ(asked.size(), 1u);
    // The password "abc" is sent filled up with underscores to five characters, but the profile
    // still matches it as it was typed.
    EXPECT_NE(asked[0].Body.find("<pw>abc__</pw>"), std::string::npos);
    EXPECT_EQ(Settings.NickName, u"Anna");
    EXPECT_TRUE(Settings.MatchesPassword("abc"));
    EXPECT_EQ(Player->SaveCount, 1u);

    // An empty new password means that it stays as it is: the request below has no password
    // element, and "abc" still matches.
    page.NewPassword.clear();
    page.NickName = u"Ann";
    Settings.OnlineRemainingNickNamesChangesCount = 1;
    // Declining the new nickname drops only that part. One request is still sent for the rest of
    // the page.
    Run(CommitMenuProfileRemoteData(*Player, page), { "ButtonNo" });
    EXPECT_EQ(Settings.NickName, u"Anna");
    asked = Server.TakeRequests();
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_EQ(asked[0].Body.find("<pw>"), std::string::npos);
    EXPECT_TRUE(Settings.MatchesPassword("abc"));

    page.NickName = u"$f00 "; // a name without visible letters
    // The player agrees, and yet the old name stays, because nothing visible would be left of the
    // new one.
    Run(CommitMenuProfileRemoteData(*Player, page), { "ButtonYes" });
    EXPECT_EQ(Settings.NickName, u"Anna");

    // An error reply must leave the profile at "Anna", so the nickname may not be stored before
    // the server has accepted it. The server's own text "no" ends the message.
    Server.Answers["UpdateOnlineProfile"] = "<e><v>9</v><m>no</m></e>";
    Messages.clear();
    Run(CommitMenuProfileRemoteData(*Player, { .NickName = u"Eve", .HaveAccountPartsChanged = true }),
        { "ButtonYes", "ButtonOk" });
    EXPECT_EQ(Settings.NickName, u"Anna");
    EXPECT_EQ(Messages.back(), "An error occurred when updating your profile.:\nno");
}

// Before each change of the nickname, the player is told how many changes are left: at first two.
TEST_F(Account, NickNameChangesAreCounted)
{
    Server.Answers["GetOnlineProfile"] = "<c><nn>Ann</nn><rc>2</rc></c>";
    Run(AskMasterServer(Client->GetOnlineProfile(0)));
    // Copies the nickname "Ann" and the two remaining changes from the client into the profile.
    // Later names are compared with this state of the server.
    Client->CopyOnlineProfile(*Profile);
    Settings.SetNickName(u"Annie"); // the player has changed the nickname in the chat
    // The page and the profile both say "Annie" already, so comparing these two would find no
    // change. The flow must notice the difference from the server's "Ann", and go back to that
    // name when the player declines.
    Run(CommitMenuProfileRemoteData(*Player,
                                    { .NickName = u"Annie", .AcceptsNews = true, .HaveAccountPartsChanged = true }),
        { "ButtonNo" });
    EXPECT_EQ(Settings.NickName, u"Ann") << "the player wants no change of it";
    // The declined "Annie" has used up nothing, so the question for "Anna" still shows 2. One
    // change is then left for "Eve", which is called the last, and none for "Zoe", so "Eve"
    // remains.
    for (const auto& [name, question] : { std::pair(u"Anna", "$<$0f02$>"), { u"Eve", "LAST" }, { u"Zoe", "cannot" } }) {
        Messages.clear();
        Run(CommitMenuProfileRemoteData(*Player, { .NickName = name, .HaveAccountPartsChanged = true }),
            { "ButtonYes", "ButtonOk" });
        ASSERT_FALSE(Messages.empty());
        EXPECT_NE(Messages[0].find(question), std::string::npos) << Messages[0];
    }
    EXPECT_EQ(Settings.NickName, u"Eve");
}

TEST_F(Account, AddsBuddiesOnlyAfterTheServerConfirms)
{
    const auto add = [&](const char* login) { return Run(BuddyDo(*Player, login, EBuddyAction::Add, true)); };
    // The server has not offered the buddy feature yet, so the attempt ends with the client's text
    // for error 137.
    EXPECT_EQ(add("bob").ErrorText, Client->GetErrorText(137));
    Offer(kBuddies);
    Server.Answers["AddBuddy"] = Server.Answers["RemoveBuddy"] = "<c/>";
    for (const char* login : { "bob", "eve", "joe" }) EXPECT_TRUE(add(login).IsDone);
    // Three buddies with a limit of three are not too many, so no warning appears yet.
    Run(BuddyShowWarningsMessages(*Player));
    EXPECT_TRUE(Messages.empty());
    // The fourth buddy exceeds the limit. It is resumed by hand here, because the progress dialog
    // and the messages after it need different treatment. The limit of 10000 frames keeps a
    // hanging flow from blocking the test.
    CMwRoutineOf<bool> adding = BuddyDoAndTell(*Player, "max", EBuddyAction::Add);
    for (u32 i = 0; adding.Resume() && i < 10000; ++i, Frame())
        if (!GetMessage().starts_with("Adding buddy")) Press("ButtonOk"); // in "Adding buddy", the button would cancel
    ASSERT_EQ(Messages.size(), 2u);
    // The limit only leads to a warning. The second message shows that the buddy was added
    // nevertheless.
    EXPECT_TRUE(
        Messages[0].starts_with("WARNING : You have too many buddies.\n\nYou cannot have more than 3 buddies."));
    EXPECT_EQ(Messages[1], "Buddy list successfully updated.");
    // Removing "BOB" takes "bob" out, so logins are compared without regard to case. Four buddies
    // less one leaves three.
    EXPECT_TRUE(Run(BuddyDo(*Player, "BOB", EBuddyAction::Remove, true)).IsDone);
    EXPECT_EQ(Settings.GetBuddies().size(), 3u);

    // The server never replies to this request, so the buddy is not confirmed. It must not appear
    // in the list, not even for a while.
    Server.Mischief["AddBuddy"] = CStandInMasterServer::Silence;
    EXPECT_FALSE(Run(BuddyDo(*Player, "tom", EBuddyAction::Add, false)).IsDone) << "the player has cancelled it";
    EXPECT_FALSE(Settings.FindBuddy("tom"));
    EXPECT_EQ(Settings.GetBuddies().size(), 3u);
}

// One skin has its picture on this machine, the other one has only an address. When a skin is removed, its address file
// must be removed, too, otherwise the skin would be listed again.
TEST_F(Account, RemovingASkinRemovesItsAddressFile)
{
    Packs.SetStdFolders(UserFolders());
    // Own.tga has both a picture and a .loc file with its address, while Far.tga has only the .loc
    // file. The content is the same everywhere, as only the .loc files are read as addresses.
    for (const char* const name : { "Default.tga", "Skins/Own.tga", "Skins/Own.tga.loc", "Skins/Far.tga.loc" })
        Files.Disk.Write("user/" + std::string(name), "http://example.org/a.tga");
    const CMwNodRef<CGameCtnArticle> sign = new CGameCtnArticle;
    sign->AddSkin(Packs.GetPackDescForFid(GetUserFile(u"Default.tga")));
    for (const char16_t* const name : { u"Own.tga", u"Far.tga.loc" }) {
        sign->AddSkin(*GetMediaPackDesc(GetUserFile(CFastStringInt(u"Skins\\") + name)));
        ASSERT_EQ(sign->SkinPackDescs.size(), 2u);
        // The default skin stays at index 0. Each pass adds its skin at index 1 and removes it
        // again, so the list goes from two entries back to one.
        LaunchRemoveSkin(*Player, sign, 1, true);
        // The removal runs as a task over several frames, so it needs some time before the result
        // can be checked.
        for (int i = 0; i < 5; ++i) Frame();
        EXPECT_EQ(sign->SkinPackDescs.size(), 1u);
    }
    for (const char* const name : { "Own.tga", "Own.tga.loc", "Far.tga.loc" })
        EXPECT_FALSE(std::filesystem::exists(Files.Disk.Host / "user/Skins" / name)) << name;
}

TEST_F(Account, GroupsOfTheSameNameAreDifferentGroups)
{
    Offer("<i><n>Groups</n><v>1</v></i>");
    // Both groups are named "Friends" and differ only in their login, which must therefore be the
    // key wherever a group is found, added or removed.
    Server.Answers["GetSubscribedGroups"] =
        "<c><z><i><n>Friends</n><l>school</l></i><i><n>Friends</n><l>work</l></i></z></c>";
    Server.Answers["CreateGroup"] = Server.Answers["UnsubscribeFromGroup"] = "<c><a>1</a></c>";
    const auto list = [&] {
        CFastString logins;
        for (const auto& group : Client->SubscribedGroupsManager->GetLeagues()) logins += group->Login + ' ';
        return logins;
    };
    EXPECT_TRUE(Run(EnsureSubscribedGroups(*Player)));
    EXPECT_EQ(list(), "school work ");
    // Taken before the list is fetched again below. The held reference keeps the object alive even
    // if the manager replaces its own.
    const CMwNodRef<CGameLeague> school = Client->SubscribedGroupsManager->FindLeagueByLogin("school");
    EXPECT_TRUE(Run(DoCreateAGroup(*Player, u"Friends", "club", "pw")));
    EXPECT_EQ(list(), "school work club ");
    // Without this the list would count as fresh and no request would follow. The server's reply
    // still names only school and work, so the new fetch drops "club", and leaving "school" then
    // leaves just "work ".
    Client->SubscribedGroupsManager->ClearUpdateTime();
    EXPECT_TRUE(Run(EnsureSubscribedGroups(*Player)));
    EXPECT_TRUE(Run(DoUnsubscribeFromGroup(*Player, school), { "ButtonYes", "ButtonOk" }));
    EXPECT_EQ(list(), "work ");
}

TEST_F(Account, ShutdownEndsBuddyAndSkinTasks)
{
    Offer(kBuddies);
    // The request stays without a reply, so the buddy task is surely still waiting, with its
    // dialog open, when the shutdown comes.
    Server.Mischief["AddBuddy"] = CStandInMasterServer::Silence;
    const CMwNodRef<CGameCtnNetServerInfo> player = new CGameCtnNetServerInfo;
    player->Login = "bob";
    StartBuddySwitch(*Player, player);
    StartCheckBuddiesState(*Player);
    for (int i = 0; i < 5; ++i) Frame();
    EXPECT_TRUE(Dialogs->IsDialogShown());

    const CMwNodRef<CGameCtnArticle> car = new CGameCtnArticle;
    for (const char* const name : { "Red", "Green" }) {
        Files.Disk.Write("user/" + std::string(name), name);
        car->AddSkin(Packs.GetPackDescForFid(GetUserFile(Widen(name))));
    }
    LaunchRemoveSkin(*Player, car, 1, true);
    // One frame is enough to take the skin out of the list but not to finish the task. The file is
    // deleted later, and the shutdown must fall between these two steps.
    Frame();
    EXPECT_EQ(car->SkinPackDescs.size(), 1u);
    EXPECT_FALSE(Player->RemoveSkinTask.IsIdle());
    // Must end the waiting coroutines and also close the dialog that one of them has opened.
    Player->Shutdown();
    EXPECT_FALSE(Dialogs->IsDialogShown());
    EXPECT_TRUE(Player->BuddySwitchTask.IsIdle() && Player->UpdateBuddiesTask.IsIdle() &&
                Player->RemoveSkinTask.IsIdle());
    // One more frame shows that nothing left over from the ended tasks goes on to delete the file.
    Frame();
    EXPECT_EQ(Files.Disk.Read("user/Green"), "Green") << "it was not to be deleted yet";
}

TEST_F(Account, AsksBeforePayingForOrLeavingAGroup)
{
    Server.Answers["UnsubscribeFromGroup"] = "<c/>";
    // The reply names a price of 100. As no button is given to Run, the price is not accepted, and
    // the single recorded request is the one marked as a check: the real request must not go out
    // without consent.
    Server.Answers["CreateGroup"] = "<c><a>1</a><c>100</c></c>";
    EXPECT_FALSE(Run(DoCreateAGroup(*Player, u"Rocks", "rocks", "pw"))) << "nobody agrees to the price";
    const auto asked = Server.TakeRequests();
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_NE(asked[0].Body.find("<check>1</check>"), std::string::npos) << asked[0].Body;
    // Without a price there is nothing to agree to, so the group is created at once and becomes
    // the default group.
    Server.Answers["CreateGroup"] = "<c><a>1</a></c>";
    EXPECT_TRUE(Run(DoCreateAGroup(*Player, u"Rocks", "rocks", "pw")));
    EXPECT_EQ(Settings.DefaultGroupLogin, "rocks");
    const CMwNodRef<CGameLeague> group = Client->SubscribedGroupsManager->FindLeagueByLogin("rocks");
    ASSERT_TRUE(group);
    // Declining must leave the group in place, as the next line leaves it successfully. After that
    // the default login is cleared too, or it would name a group the player is no longer in.
    EXPECT_FALSE(Run(DoUnsubscribeFromGroup(*Player, group), { "ButtonNo" }));
    EXPECT_TRUE(Run(DoUnsubscribeFromGroup(*Player, group), { "ButtonYes", "ButtonOk" }));
    EXPECT_EQ(Settings.DefaultGroupLogin, "");
    EXPECT_FALSE(Client->SubscribedGroupsManager->FindLeagueByLogin("rocks"));
}

namespace {

// Uses the real dialogs of the menus instead of prepared answers. The tests resume a flow until a
// dialog appears, press a button in it and go on.
struct SignIn : testing::Test, SOnlineMenus {
    SignIn() { MwAddRef(&Client); } // Client is a member, which no CMwNodRef may destroy
};

} // namespace

TEST_F(SignIn, CancellingThePasswordMailReturnsToTheSignIn)
{
    // Each line of the text names a frame and the controls in it. Only the controls that the test
    // presses are needed.
    Menus->Dialogs = NewMenu(R"(FrameDialogConnect: Button ButtonForgotPassword, Button ButtonConnect
        FrameDialogMailAccount: Button ButtonOk, Button ButtonCancel)");
    CGameCtnApp::SLogin tried;
    auto signIn = ConnectToInternetAccount(*Game, false, true, tried);
    // Done twice to show that the way from the sign-in to the mail dialog and back can be repeated
    // within the same flow.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(RunUntilDialog(signIn), "FrameDialogConnect");
        Press(Menus->Dialogs, "ButtonForgotPassword");
        EXPECT_EQ(RunUntilDialog(signIn), "FrameDialogMailAccount");
        Press(Menus->Dialogs, "ButtonCancel");
    }
    EXPECT_EQ(RunUntilDialog(signIn), "FrameDialogConnect");
    // Writes straight to the members from which the dialog takes the login and the password, as if
    // the player had typed them.
    WriteMember(*Menus, "TempLogin", CFastString("ann"));
    WriteMember(*Menus, "TempPassword", CFastString("secret"));
    Press(Menus->Dialogs, "ButtonConnect");
    EXPECT_TRUE(ResultOf(std::move(signIn)));
    EXPECT_EQ(Client.Login, "ann");
}

TEST_F(SignIn, AsksThePlayerBeforePaidRequests)
{
    Menus->SystemDialogs = NewMenu("FrameDialogConfirmRequest: Button ButtonOk, Button ButtonCancel, Label LabelTitle, "
                                   "Label LabelMessage");
    Server.Answers["CreateGroup"] = "<c><a>1</a><c>5</c><b>9</b></c>";
    const auto ask = [&] { return CheckRequestAllowed(*Game, Client.CreateGroup(u"Rocks", "rocks", "secret")); };
    for (const bool agrees : { true, false }) {
        auto asking = ask();
        // Resume comes first in the condition, so the flow advances before the dialog is looked
        // for. It also shows that the flow is still waiting while the question is open.
        FramesUntil([&] { return asking.Resume() && GetShown(Menus->SystemDialogs) == "FrameDialogConfirmRequest"; });
        CGameMenuFrame& question = *Menus->SystemDialogs->GetCurrentFrame();
        EXPECT_EQ(TextOf(question, "LabelTitle"), u"Create a group");
        EXPECT_EQ(TextOf(question, "LabelMessage"), u"This operation will cost you 5 Quenzars.");
        Press(Menus->SystemDialogs, agrees ? "ButtonOk" : "ButtonCancel");
        EXPECT_EQ(ResultOf(std::move(asking)), agrees);
    }
    // On a dedicated server there is no player to ask, so a request that costs something is
    // refused. The coroutine must end by itself, since nobody would press a button.
    Game->Game.IsDedicatedServer = true;
    auto asking = ask();
    FramesUntil([&] { return !asking.Resume(); });
    EXPECT_FALSE(ResultOf(std::move(asking)));
}

// A question can appear while the player writes in the chat. The Return key that ends a line of chat must not agree to
// the question.
TEST_F(SignIn, ReturnKeyDeclinesConsentQuestions)
{
    auto asking = AskConsent(Game->BasicDialogs, { .Message = u"Pay 1 000 Quenzars?" });
    // A true result means that the coroutine is not finished: it waits for the answer.
    ASSERT_TRUE(asking.Resume());
    Frames(5);
    Key(SDL_SCANCODE_RETURN, true);
    Frames(5);
    EXPECT_FALSE(Game->BasicDialogs->IsDialogShown());
    EXPECT_FALSE(ResultOf(std::move(asking)));
}

// The pages give results, for which the application opens dialogs.
TEST_F(SignIn, MenuResultsOpenTheirDialogs)
{
    const struct {
        EMenuResult Result;
        const char* Dialog;
        // Adding a buddy returns to the main page. The other cases use this default and end on the
        // profile page.
        EMenuPage Page = EMenuPage::Profile; // the page that is shown afterwards
    } cases[] = { { EMenuResult::AddBuddy, "FrameDialogAddBuddy", EMenuPage::Main },
                  { EMenuResult::AddGroup, "FrameDialogAddGroup" },
                  { EMenuResult::ManageGroup, "FrameDialogManageGroup" },
                  { EMenuResult::ChooseZone, "FrameDialogChooseSubscriptionLeague" },
                  { EMenuResult::ChangePassword, "FrameDialogChangePassword" } };
    std::string frames;
    for (const auto& each : cases) frames += std::string(each.Dialog) + ": Button ButtonCancel\n";
    Menus->Dialogs = NewMenu(frames);
    // The zone dialog needs a list of zones before it can be shown.
    Server.Answers["GetLeagues"] = "<c><z><i><n>World</n></i><i><n>Moon</n></i></z></c>";
    for (const auto& [result, dialog, page] : cases) {
        // Starting from the main page makes the check below meaningful: the profile page must have
        // been set by the flow and cannot be left over from the case before.
        Menus->CurrentPage = EMenuPage::Main;
        Menus->Part<CProfilePage>().Menu_GroupToManage = new CGameLeague;
        auto run = RunMenuResult(*Game, result);
        EXPECT_EQ(RunUntilDialog(run), dialog);
        Press(Menus->Dialogs, "ButtonCancel");
        // An empty name means that the flow has ended without opening a further dialog.
        EXPECT_EQ(RunUntilDialog(run), "");
        EXPECT_EQ(Menus->CurrentPage, page);
    }
}

// Changes that could not be sent stay on the page. They are sent with the next "back", unless the player gives them up.
TEST_F(SignIn, ProfilePageKeepsChangesThatTheServerRefused)
{
    Menus->Menus = NewMenu("FrameMain:\nFrameProfile2: Button CardBack");
    // Clears the former result, carries out the new one and gives the same reply to every dialog
    // on the way. If the flow ends on the profile page, its launch action is run too, as it would
    // be when the page is shown again. That action must not overwrite the unsent changes.
    const auto run = [&](EMenuResult result, const char* reply = "ButtonOk") {
        Menus->MenuResult = EMenuResult::None;
        auto task = RunMenuResult(*Game, result);
        // The loop is this long, because RunUntilDialog returns in each frame while "Updating your profile ..." is
        // shown.
        for (int i = 0; i < 10000 && RunUntilDialog(task) != ""; ++i) Reply(reply);
        if (Menus->CurrentPage == EMenuPage::Profile) Menus->RunAction("MenuProfile_Launch");
    };
    Client.SubscribeEMail = "old@home";
    run(EMenuResult::EditProfile);
    const CMwNodRef<CGameLeague> zone(new CGameLeague);
    zone->Name = u"World";
    Menus->Part<CProfilePage>().OnlineAccount_NewLeague = zone;
    WriteMember(*Menus, "OnlineAccount_EMail", CFastString("new@home"));
    // The first attempt is refused and the player wants to try again, so the page stays. The
    // second one is accepted and leads to the main page, without the e-mail being typed anew.
    const struct {
        const char *Answer, *Reply;
        EMenuPage NextPage;
    } attempts[] = { { "<e><v>20</v></e>", "ButtonYes", EMenuPage::Profile }, { "<c/>", "ButtonOk", EMenuPage::Main } };
    for (const auto& [answer, reply, nextPage] : attempts) {
        Server.Answers["UpdateOnlineProfile"] = answer;
        Press(Menus->Menus, "CardBack");
        EXPECT_EQ(Menus->MenuResult, EMenuResult::SaveProfile);
        Server.TakeRequests();
        Game->PendingDrovaCodeActions.resize(1); // a link has led away from the page
        run(EMenuResult::SaveProfile, reply);
        EXPECT_EQ(Menus->CurrentPage, nextPage);
        // If the player stays on the page, the action that led away is dropped, or it would leave
        // the page after all. If the changes are saved, it is kept for later.
        EXPECT_EQ(Game->PendingDrovaCodeActions.empty(), nextPage == EMenuPage::Profile);
        const auto asked = Server.TakeRequests();
        ASSERT_FALSE(asked.empty());
        EXPECT_NE(asked[0].Body.find("<em>new@home</em>"), std::string::npos) << asked[0].Body;
        // The second character tells an accepted "<c/>" from an error "<e>". The zone is moved
        // with a request of its own, sent after the profile was accepted, so a refused profile
        // moves no zone either.
        EXPECT_EQ(asked.back().Name == "MoveFromLeague", answer[1] == 'c') << "all or nothing";
    }
    EXPECT_EQ(Client.SubscribeEMail, "new@home");

    run(EMenuResult::EditProfile);
    WriteMember(*Menus, "OnlineAccount_EMail", CFastString("newer@home"));
    Server.Answers["UpdateOnlineProfile"] = "<e><v>20</v></e>";
    run(EMenuResult::SaveProfile, "ButtonNo");
    EXPECT_EQ(Menus->CurrentPage, EMenuPage::Main) << "the player has given it up";
    // Opening the page again fills it from the client's data. The abandoned "newer@home" is gone,
    // and the last accepted address is back.
    run(EMenuResult::EditProfile);
    EXPECT_EQ(Member<CFastString>(*Menus, "OnlineAccount_EMail"), "new@home");
}

// The player is asked for another zone as soon as the master server has told that the former one is gone.
TEST_F(SignIn, PlayerWhoseZoneIsGoneChoosesAnother)
{
    Menus->Dialogs = NewMenu("FrameDialogChooseSubscriptionLeague: Button ButtonCancel");
    AddCardType("League", ClassIdOf<CGameControlCardLeague>, { "ButtonSelection" });
    CGameControlGridCard& zones = AddGrid(Menus->FindDialog("FrameDialogChooseSubscriptionLeague"), "GridCards");
    Server.Answers["GetLeagues"] = "<c><z><i><n>World</n></i><i><n>Moon</n></i></z></c>";
    // The profile names the zone Atlantis together with a message about its loss, which is shown
    // before the choice of another zone.
    Server.Answers["GetOnlineProfile"] = "<c><nn>Ann</nn><z>Atlantis</z><zr>1</zr><zm>It has sunk.</zm></c>";
    Server.Answers["MoveFromLeague"] = "<c/>";
    auto signIn = Game->Flow->GetOnlineProfileFromInternet();
    const auto next = [&] {
        std::string shown;
        // Skips the progress dialogs, which may be shown for any number of frames, and gives the
        // next one that matters, or an empty text at the end.
        do shown = RunUntilDialog(signIn);
        while (shown.starts_with("Synchronizing"));
        return shown;
    };
    EXPECT_EQ(next(), "It has sunk.");
    Reply("ButtonOk");
    EXPECT_EQ(next(), "FrameDialogChooseSubscriptionLeague");
    PressOnCard(zones, 1);
    EXPECT_TRUE(next().starts_with("Your zone will be"));
    Reply("ButtonYes");
    EXPECT_EQ(next(), "");
    const CFastStringInt& zone = Profile->EnsureAccountSettings().OnlinePath;
    // Either zone is accepted, as the test does not depend on the order in which the cards are
    // sorted.
    EXPECT_TRUE(zone == u"World" || zone == u"Moon") << ToUtf8(zone);
}

// The player can join members of a group who are not among the player's friends.
TEST_F(SignIn, PlayerCanJoinTheServerOfAGroupMember)
{
    Menus->Dialogs = NewMenu("FrameDialogManageGroup: Button ButtonView\n"
                             "FrameDialogViewPlayersInGroup: Button ButtonOk");
    AddCardType("PlayerInGroup", ClassIdOf<CGameControlCardBuddy>,
                { "ButtonSelection", "ButtonRemove", "ButtonSendMessage" });
    // The cards must also appear if the template from which they are copied has no name.
    Game->Resources->GeneralCardManager->DataTypes.back()->CardTemplate->Id = {};
    CGameControlGridCard& players = AddGrid(Menus->FindDialog("FrameDialogViewPlayersInGroup"), "GridPlayers");
    // One player, bob, who is online on the server "home". He was never added as a buddy.
    Server.Answers["GetPlayersInGroup"] = "<c><n>1</n><i><i><l>bob</l><o>1</o><s><lo>home</lo><r>1</r></s></i></i></c>";
    const CMwNodRef<CGameLeague> group = new CGameLeague;
    group->Login = "club";
    Menus->Part<CProfilePage>().Menu_GroupToManage = group;
    auto run = RunMenuResult(*Game, EMenuResult::ManageGroup);
    EXPECT_EQ(RunUntilDialog(run), "FrameDialogManageGroup");
    Press(Menus->Dialogs, "ButtonView");
    EXPECT_EQ(RunUntilDialog(run), "FrameDialogViewPlayersInGroup");
    // The players arrive with a reply from the server after the dialog has opened, so the card can
    // be pressed only some frames later.
    FramesUntil([&] { return players.GetItemCount() == 1; });
    Frame();
    PressOnCard(players, 0);
    const std::string question = RunUntilDialog(run);
    EXPECT_TRUE(question.starts_with("Are you sure you want to join your buddy")) << question;
    Reply("ButtonYes");
    EXPECT_EQ(RunUntilDialog(run), "");
    // Agreeing only notes the server. The main page starts the joining afterwards, which fills in
    // the request checked below.
    EXPECT_TRUE(Menus->Part<CMainPage>().JoinPendingServer());
    EXPECT_EQ(Game->ServerRequest.Server, "home");
}

TEST_F(SignIn, DialogsAddABuddyAGroupAndAZone)
{
    Menus->Menus = NewMenu("FrameMain:\nFrameProfile2: Frame FrameGroups");
    Menus->Dialogs = NewMenu(R"(FrameDialogAddBuddy: Button ButtonAdd
        FrameDialogAddGroup: Button ButtonOk
        FrameDialogChooseSubscriptionLeague: Button ButtonCancel)");
    for (const char* type : { "Group", "League" })
        AddCardType(type, ClassIdOf<CGameControlCardLeague>, { "ButtonSelection", "ButtonUnsubscribe" });
    CGameControlGridCard& groups = AddGrid(Menus->FindPage("FrameProfile2"), "GridGroups");
    CGameControlGridCard& zones = AddGrid(Menus->FindDialog("FrameDialogChooseSubscriptionLeague"), "GridCards");
    Offer("<i><n>Buddies</n><v>1</v></i><i><n>Groups</n><v>1</v></i>");
    Server.Answers["AddBuddy"] = "<c/>";
    Server.Answers["SubscribeToGroup"] = "<c><a>1</a></c>";
    Server.Answers["GetSubscribedGroups"] = "<c><z><i><n>Rocks</n><l>rocks</l></i></z></c>";
    Server.Answers["GetLeagues"] = "<c><z><i><n>World</n></i><i><n>Moon</n></i></z></c>";
    // Opens the dialog for a menu result, lets the caller fill it in, and confirms up to five
    // messages that follow.
    const auto run = [&](EMenuResult result, const char* dialog, const auto& answer) {
        auto task = RunMenuResult(*Game, result);
        EXPECT_EQ(RunUntilDialog(task), dialog);
        answer();
        for (int i = 0; i < 5 && RunUntilDialog(task) != ""; ++i) Reply("ButtonOk");
    };
    const auto type = [&](const char* member, const char* text) { WriteMember(*Menus, member, CFastString(text)); };

    run(EMenuResult::AddBuddy, "FrameDialogAddBuddy", [&] {
        type("DialogAddOrInviteBuddy_Login", "eve");
        Press(Menus->Dialogs, "ButtonAdd");
    });
    EXPECT_TRUE(Profile->EnsureAccountSettings().FindBuddy("eve"));
    run(EMenuResult::AddGroup, "FrameDialogAddGroup", [&] {
        type("DialogManageGroup_Login", "rocks");
        type("DialogManageGroup_Pass", "secret");
        Press(Menus->Dialogs, "ButtonOk");
    });
    // Runs the page's launch action so that its grid is filled with the new group.
    Menus->RunAction("MenuProfile_Launch");
    EXPECT_EQ(groups.GetItemCount(), 1u);
    // The button on the card does not leave the group at once. It gives a menu result, which the
    // application would handle next.
    PressOnCard(groups, 0, "ButtonUnsubscribe");
    EXPECT_EQ(Menus->MenuResult, EMenuResult::ManageGroup);
    run(EMenuResult::ChooseZone, "FrameDialogChooseSubscriptionLeague", [&] { PressOnCard(zones, 1); });
    // The chosen zone is held by the page as a pending change, to be sent when the profile is
    // saved.
    const CMwNodRef<CGameLeague> zone = Menus->Part<CProfilePage>().OnlineAccount_NewLeague;
    ASSERT_TRUE(zone);
    EXPECT_NE(zone->Name, u"");
}
