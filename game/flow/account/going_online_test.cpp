#include "game/application/flow.h"
#include "game/flow/account/online_profile.h"
#include "game/flow/online.h"
#include "game/menus/ctn_menus_drova_sphere.h"
#include "game/players/buddy.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/session/ctn_network.h"
#include "tests/application.h"
#include "tests/web_game.h"

namespace {

struct GoesOnline : CWebGame {
    GoesOnline()
    {
        MwAddRef(Client.get()); // as the session of a game holds it
        Profile->Init();
        Profile->NoSave = true;
        App->Game.Profile = Profile.Get();
        App->Game.MasterServer = Client.get();
        App->Network = Session.Get();
        Session->Downloads = Downloads;
        Client->IsEnabled = false;
    }
    ~GoesOnline() override
    {
        App->Network = nullptr;
        Session->ShutdownNetwork();
    }
    void LogIn(const char* answer = "<c><l>bob</l><s>S1</s></c>")
    {
        Server.Answers["Connect"] = answer;
        Run(App->Flow->ConnectToInternet({}));
        Run(App->Flow->IdentifyOnInternet());
    }
    std::vector<std::string> TakeMessages() { return std::exchange(Messages, {}); }

    const CMwNodRef<CGamePlayerProfile> Profile = new CGamePlayerProfile;
    CGamePlayerProfileChunk_AccountSettings& Settings = Profile->EnsureAccountSettings();
    const CMwNodRef<CGameCtnNetwork> Session = new CGameCtnNetwork(nullptr, App.Get());
};

} // namespace

TEST_F(GoesOnline, StepByStep)
{
    Settings.IsQueueRequired = true;
    LogIn();
    Run(App->Flow->GetOnlineProfileFromInternet());
    Run(App->Flow->GetInfosOnConnection());
    Run(DisconnectFromInternet(*App));
    EXPECT_EQ(Server.TakeNames(),
              (std::vector<std::string>{ "GetConnectionAndGameParams", "GetWaitingParams", "OpenSession", "Connect",
                                         "GetLeagues", "GetOnlineProfile", "ConfirmBuddiesAndGroups", "Disconnect" }));
    EXPECT_EQ(TakeMessages(), std::vector<std::string>());
    EXPECT_EQ(Settings.OnlineLogin, "bob");
    EXPECT_EQ(Settings.GetSessionId(), "S1");
    EXPECT_TRUE(Settings.MatchesPassword("secret"));
    EXPECT_EQ(Config->NetworkLastUsedMSAddress, "127.0.0.1");
}

TEST_F(GoesOnline, ThoughTheServerOfTheLastTimeIsGone)
{
    Settings.IsQueueRequired = false;
    Settings.LastUsedMSAddress = "127.0.0.2";
    Settings.LastUsedMSPath = "/online_game";
    LogIn();
    EXPECT_FALSE(Client->IsConnected);
    LogIn();
    EXPECT_TRUE(Client->IsConnected);
    EXPECT_EQ(Settings.LastUsedMSAddress, "127.0.0.1");
}

TEST_F(GoesOnline, OnlySomeErrorsConcernTheLogin)
{
    for (const auto& [error, isValid] : { std::pair("13", false), { "14", true } }) {
        Settings.LoginValidated = true;
        Client->IsEnabled = false;
        LogIn((std::string("<e><v>") + error + "</v><m>Why</m></e>").c_str());
        EXPECT_EQ(Settings.LoginValidated, isValid) << error;
        EXPECT_EQ(TakeMessages(), std::vector<std::string>{ "Could not connect: \nWhy" });
        EXPECT_EQ(Session->LastErrorText, u"Why");
    }
}

TEST_F(GoesOnline, ServersAreSoughtUntilThePlayerHasEnough)
{
    Server.Mischief["GetConnectionAndGameParams"] = CStandInMasterServer::Silence;
    EXPECT_FALSE(Run(App->Flow->ConnectToInternet([] { return true; })));
    EXPECT_EQ(TakeMessages(), std::vector<std::string>());
    Server.Mischief["GetConnectionAndGameParams"] = CStandInMasterServer::Status500;
    EXPECT_TRUE(Run(App->Flow->ConnectToInternet({}))) << "he may try again";
    EXPECT_FALSE(Client->IsEnabled);
    EXPECT_EQ(TakeMessages().size(), 1u);
    EXPECT_FALSE(Session->LastErrorText.empty());
}

TEST_F(GoesOnline, OneQuestionForEachWhoInvites)
{
    LogIn(
        "<c><l>bob</l><bi><i><l>eve</l></i></bi><gi><i><l>eve</l><n>Club</n></i><i><l>ann</l><n>Team</n></i></gi></c>");
    Server.TakeAsked();
    Run(App->Flow->GetInfosOnConnection(), { "ButtonYes" });
    const auto messages = TakeMessages();
    ASSERT_EQ(messages.size(), 2u);
    EXPECT_EQ(
        messages[0],
        "$<eve$> has invited you to be his buddy and to join the group '$<Club$>'.\nDo you accept his invitation?");
    EXPECT_EQ(messages[1], "$<ann$> has invited you to join the group '$<Team$>'.\nDo you accept his invitation?");
    const auto asked = Server.TakeAsked();
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_NE(asked[0].Body.find("<l>eve</l><n>Club</n><a>1</a>"), std::string::npos) << asked[0].Body;
    ASSERT_TRUE(Settings.FindBuddy("eve"));
    EXPECT_FALSE(Settings.FindBuddy("eve")->WaitingConfirmation);
}

TEST_F(GoesOnline, NickNamesCostAChange)
{
    Profile->NoSave = false;
    const struct {
        const char *ChangesLeft, *Button;
        const char* Question; // part of it; null: there is none
        const char* Sent;
    } cases[] = {
        { "-1", "ButtonYes", nullptr, "<nn>Old</nn>" }, { "0", "ButtonYes", nullptr, "<nn>Old</nn>" },
        { "1", "ButtonYes", "LAST", "<nn>New</nn>" },   { "2", "ButtonYes", "$<$0f02$>", "<nn>New</nn>" },
        { "1", "ButtonNo", "LAST", "<nn>Old</nn>" },
    };
    LogIn();
    for (const auto& [changesLeft, button, question, sent] : cases) {
        SCOPED_TRACE(std::string(changesLeft) + button);
        Settings.SetNickName(u"New");
        SetPackedTimeLocalNow(Settings.LastProfileUpdate);
        Server.Answers["GetOnlineProfile"] =
            std::string("<c><nn>Old</nn><up>20100101000000</up><rc>") + changesLeft + "</rc></c>";
        Server.TakeAsked();
        Run(App->Flow->GetOnlineProfileFromInternet(), { button, "ButtonOk" });
        const auto messages = TakeMessages();
        ASSERT_EQ(messages.size(), question ? 1u : 0u);
        if (question) EXPECT_NE(messages[0].find(question), std::string::npos) << messages[0];
        const auto asked = Server.TakeAsked();
        ASSERT_EQ(asked.back().Name, "UpdateOnlineProfile");
        EXPECT_NE(asked.back().Body.find(sent), std::string::npos) << asked.back().Body;
        EXPECT_EQ(ToUtf8(Settings.NickName), std::string(sent).substr(4, 3));
    }
}

TEST_F(GoesOnline, LeavesNothingBehind)
{
    LogIn("<c><l>bob</l><bi><i><l>eve</l></i></bi></c>");
    AbortAtEachWait([&] { return App->Flow->GetInfosOnConnection(); });
    AbortAtEachWait([&] { return App->Flow->GetOnlineProfileFromInternet(); });
    AbortAtEachWait([&] { return GetTitleInfosFromInternet(*App); });
}

namespace {

class COnlineApp : public CGameCtnApp {
public:
    CMwRoutineOf<SProfileAnswer> DialogCreateProfile(CFastStringInt) override
    {
        co_return { .Kind = SProfileAnswer::Create, .NickName = u"Ann" };
    }
    CMwRoutineOf<SAccountChoice> DialogRegisterAccountChoice(bool) override { co_return { .IsOffline = false }; }
    CMwRoutineOf<SLogin> DialogConnect(SLogin, bool, bool) override
    {
        co_return { .Answer = SLogin::Connect, .Login = "ann", .Password = "secret" };
    }
};

struct OnlineStart : testing::Test, SGameProgram {
    OnlineStart()
    {
        Client->ServerNonSecurePort = Client->ServerSecurePort = Server.Web.Port;
        Client->AddServer("127.0.0.1", "/online_game");
        Equip(*Game);
        Game->Game.MasterServer = Client.Get();
        Game->Menus = Menus.Get();
        Menus->Menus = NewMenu("FrameMain:");
        Menus->Dialogs = NewMenu("");
        Menus->SystemDialogs = NewMenu("");
        Game->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk");
    }
    ~OnlineStart() override
    {
        Game->Shutdown();
        CNetMasterServer::s_DefaultPort = 80;
    }

    CStandInMasterServer Server;
    const u32 Port = CNetMasterServer::s_DefaultPort = Server.Web.Port; // clients look at it when they are made
    const CMwNodRef<COnlineApp> Game = new COnlineApp;
    const CMwNodRef<CGameCtnMasterServer> Client = new CGameCtnMasterServer;
    const CMwNodRef<CGameCtnMenusDrovaSphere> Menus = new CGameCtnMenusDrovaSphere;
};

} // namespace

TEST_F(OnlineStart, ShowsThePlayerAsConnected)
{
    Game->Start();
    const auto isMainMenuShown = [&] {
        return Menus->Menus->IsDisplayed && Menus->Menus->GetCurrentFrame() == Menus->FindPage("FrameMain");
    };
    for (int i = 0; i < 10000 && !isMainMenuShown(); ++i) {
        PerformWebTransfers(1);
        Frame();
    }
    const auto* const message =
        FindNamed<CControlLabel>(Game->BasicDialogs->Dialogs->GetCurrentFrame(), "LabelMessage");
    ASSERT_TRUE(isMainMenuShown()) << (message ? ToUtf8(message->GetText()) : "") << Server.TakeNames().size();
    const std::vector<std::string> expected{
        "GetConnectionAndGameParams", "OpenSession", "Connect", "GetLeagues", "GetOnlineProfile",
        "ConfirmBuddiesAndGroups"
    };
    std::vector<std::string> names = Server.TakeNames();
    std::erase_if(names, [&](const std::string& name) { return std::ranges::find(expected, name) == expected.end(); });
    EXPECT_EQ(names, expected);
    EXPECT_TRUE(Game->Game.IsConnectedToMasterServer);
    EXPECT_EQ(Game->Game.LocalPlayer->GetLogin(), "ann");
    EXPECT_TRUE(Game->Game.Profile->HasOnlineAccount());
}
