// Tests what a player owns over several starts of the program, with a master server that often fails.
#include "core/log.h"
#include "game/application/profiles/profiles.h"
#include "game/flow/account/account.h"
#include "game/flow/account/online_profile.h"
#include "game/online/online_message.h"
#include "game/players/buddy.h"
#include "game/playground/playground_basic.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/stations.h"
#include "system/corrupted_files.h"
#include "tests/online_game.h"

namespace {

struct Evenings : COnlineGame {
    Evenings()
    {
        for (const char16_t* const name : { u"Ann", u"Eve" }) {
            CGamePlayerProfile& player = *CreatePlayerProfile(*App, name);
            EXPECT_TRUE(SavePlayerProfile(player));
        }
        Server.Answers["GetOnlineProfile"] =
            "<c><nn>Ann</nn><em>ann@home</em><rn>1</rn><rc>1</rc><up>20200101000000</up>"
            "<b><i><l>joe</l></i><i><l>zoe</l></i></b><money>500</money></c>";
    }
    CGamePlayerProfile& Start(const char* player)
    {
        App->Game.Profile = nullptr;
        App->PlayerProfiles.clear();
        ProcessCorruptedFiles(*CSystemEngine::s_Instance->GetUserFolder());
        LoadPlayerProfiles(*App);
        CGamePlayerProfile* const profile = FindPlayerProfile(*App, player);
        if (!profile) throw std::runtime_error("he is gone");
        SetAndRememberProfile(*App, *profile);
        return *profile;
    }
    // Stands for playing a title: the player begins it and reaches a time.
    void Play(CGamePlayerProfile& profile, const char* title, u32 time)
    {
        Client->Title = title;
        profile.BindTitle(title);
        Run(GetTitleInfosFromInternet(*App));
        const SGamePlayerMapScore score{ .Map = { CMwId("Oasis"), {}, {} }, .BestTime = time };
        profile.MergeScoreRecords({ &score, 1 });
        profile.GameSettings->ServerName = Widen(title) + Widen(std::to_string(time));
    }
    // Starts the program and signs `player` in, whose account has `profile` on the master server. Returns what the game
    // has then sent to the account.
    std::string SignIn(const char* player, const char* profile)
    {
        Start(player);
        Server.Answers["GetOnlineProfile"] = profile;
        LogIn("<c><l>ann</l><s>S1</s><nv><i><n>OnlineProfileChunks</n><v>1</v></i></nv></c>");
        Server.TakeRequests();
        Run(App->Flow->GetOnlineProfileFromInternet(), { "ButtonYes", "ButtonOk" });
        std::string sent;
        for (const CStandInMasterServer::SReceivedRequest& asked : Server.TakeRequests())
            if (asked.Name.starts_with("Update")) sent += asked.Body;
        return sent;
    }
    void Leave()
    {
        App->SaveCurrentProfile();
        Run(DisconnectFromInternet(*App));
        App->SaveCurrentProfile();
    }
    static u32 GetTime(CGamePlayerProfile& profile, const char* title)
    {
        profile.BindTitle(title);
        const SGamePlayerMapScore* const score = profile.GameScores->Maps.Find(CMwId("Oasis"));
        return score ? score->BestTime : 0;
    }
};

} // namespace

TEST_F(Evenings, ProfilesKeepScoresAndSettingsBetweenStarts)
{
    for (u32 start = 0; start < 10; ++start)
        for (const char* const player : { "ann", "eve" }) {
            SCOPED_TRACE(player + std::to_string(start));
            CGamePlayerProfile& profile = Start(player);
            const u32 time = 10000 - 100 * start;
            auto& settings = *profile.Get<CGamePlayerProfileChunk_GameSettings>();
            EXPECT_EQ(settings.EnableChat, start % 2 == 0);
            settings.EnableChat = !settings.EnableChat;
            for (const char* const title : { "T1", "T2" }) {
                EXPECT_EQ(GetTime(profile, title), start == 0 ? 0 : time + 100);
                Play(profile, title, time);
            }
            Leave();
            if (start != 5) continue;
            // The player's file is damaged. It is not read any more, and the player begins anew.
            App->Game.Profile = nullptr;
            App->PlayerProfiles.clear();
            const std::string name = std::string("user/Config/") + player + ".Profile.Kvz";
            const std::string whole = Files.Disk.Read(name);
            Files.Disk.Write(name, whole.substr(0, whole.size() / 2));
            LoadPlayerProfiles(*App);
            EXPECT_FALSE(FindPlayerProfile(*App, player));
            // Disks count time coarsely. The new file must have a later date than the note that the former file is
            // damaged.
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            CGamePlayerProfile& again = *CreatePlayerProfile(*App, Widen(player));
            SetAndRememberProfile(*App, again);
            for (const char* const title : { "T1", "T2" }) Play(again, title, time);
            Leave();
        }
}

TEST_F(Evenings, BadMasterServerAnswersDoNotDamageTheProfile)
{
    const char* const requests[] = { "GetLeagues",          "GetOnlineProfile", "GetTitlePlayerInfos",
                                     "UpdateOnlineProfile", "GetBuddies",       "Disconnect" };
    const auto evening = [&](u32 time) {
        CGamePlayerProfile& profile = Start("ann");
        LogIn("<c><l>ann</l><s>S1</s><nv><i><n>OnlineProfileChunks</n><v>1</v></i></nv></c>");
        Run(App->Flow->GetOnlineProfileFromInternet());
        Run(AskMasterServer(Client->GetBuddies()));
        profile.EnsureAccountSettings().SetNickName(u"Other"); // the chat command "/nick Other" does the same
        Play(profile, "T1", time);
        Leave();
    };
    u32 time = 9000;
    evening(time);
    const auto expectAsBefore = [&] {
        CGamePlayerProfile& profile = Start("ann");
        const auto& account = profile.EnsureAccountSettings();
        EXPECT_TRUE(account.ReceiveNews);
        EXPECT_EQ(account.OnlineQuenzars, 500u);
        EXPECT_EQ(account.GetBuddies().size(), 2u);
        EXPECT_EQ(account.OnlineRemainingNickNamesChangesCount, 1);
        EXPECT_EQ(GetTime(profile, "T1"), time);
        for (const CStandInMasterServer::SReceivedRequest& asked : Server.TakeRequests()) {
            if (asked.Name != "UpdateOnlineProfile") continue;
            for (const char* const own : { "<nn>Ann</nn>", "<em>ann@home</em>", "<rn>1</rn>" })
                EXPECT_TRUE(asked.Body.find(std::string(own).substr(0, 4)) == std::string::npos ||
                            asked.Body.find(own) != std::string::npos)
                    << asked.Body;
        }
    };
    expectAsBefore();
    const std::map<std::string, std::string> usual = Server.Answers;
    for (const char* const request : requests)
        for (const char* const answer : { "<e><v>20</v><m>busy</m></e>", "<c/>", "closed", "no XML", "twice" }) {
            SCOPED_TRACE(std::string(request) + answer);
            Server.Answers = usual;
            Server.Mischief.clear();
            if (answer[0] == 't') {
                const std::string once = usual.contains(request) ? usual.at(request) : "<c><rc>-1</rc></c>";
                Server.Answers[request] = once + "</r><r><n>" + request + "</n>" + once;
            } else if (answer[0] == '<')
                Server.Answers[request] = answer;
            else
                Server.Mischief[request] =
                    answer[0] == 'c' ? CStandInMasterServer::Closes : CStandInMasterServer::NoXml;
            evening(time -= 10);
            expectAsBefore();
        }
}

// What a player has reached in a title is only sent if the master server has told what it has stored, because that may
// be newer.
TEST_F(Evenings, TitleDataIsSentOnlyIfTheOnlineDataIsKnown)
{
    CGamePlayerProfile& profile = Start("ann");
    LogIn("<c><l>ann</l><s>S1</s><nv><i><n>OnlineProfileChunks</n><v>1</v></i></nv></c>");
    Run(App->Flow->GetOnlineProfileFromInternet());
    constexpr const char* kNoneYet = "<c><rc>-1</rc></c>";
    for (const char* const answer : { "<e><v>20</v></e>", "<c/>", kNoneYet }) {
        Server.Answers["GetTitlePlayerInfos"] = answer;
        Play(profile, "T1", 5000);
        Server.TakeRequests();
        Run(DisconnectFromTitle(*App, "T1", 4));
        bool isSent = false;
        for (const CStandInMasterServer::SReceivedRequest& asked : Server.TakeRequests())
            isSent |= asked.Body.find("<g>T1</g>") != std::string::npos;
        EXPECT_EQ(isSent, answer == kNoneYet) << answer;
    }
}

// The account has what the player has changed last, on one of two computers or on the web, even if answers get lost.
TEST_F(Evenings, AccountKeepsTheLatestChangeFromAnyComputer)
{
    struct {
        std::string Name = "Ann", EMail = "ann@home", News = "1", Password, Date = "20200101000000";
        int Changes = 9; // how many times the name can still be changed
    } online;
    const auto take = [&] { // the master server stores the changes even if its answer gets lost
        for (const CStandInMasterServer::SReceivedRequest& asked : Server.TakeRequests()) {
            if (asked.Name != "UpdateOnlineProfile") continue;
            const std::string former = online.Name;
            for (const auto& [key, value] : { std::pair("<nn>", &online.Name),
                                              { "<em>", &online.EMail },
                                              { "<rn>", &online.News },
                                              { "<pw>", &online.Password },
                                              { "<up>", &online.Date } })
                if (const size_t at = asked.Body.find(key); at != asked.Body.npos)
                    *value = asked.Body.substr(at + 4, asked.Body.find('<', at + 4) - at - 4);
            online.Changes -= online.Name != former;
        }
        Server.Answers["GetOnlineProfile"] = "<c><nn>" + online.Name + "</nn><em>" + online.EMail + "</em><rn>" +
                                             online.News + "</rn><up>" + online.Date + "</up><rc>" +
                                             std::to_string(online.Changes) + "</rc></c>";
    };
    const auto begin = [&](const char* computer) -> const CGamePlayerProfileChunk_AccountSettings& {
        CGamePlayerProfile& profile = Start(computer);
        take();
        LogIn("<c><l>ann</l><s>S1</s><nv><i><n>OnlineProfileChunks</n><v>1</v></i></nv></c>");
        Run(App->Flow->GetOnlineProfileFromInternet(), { "ButtonYes", "ButtonOk" });
        take();
        return profile.EnsureAccountSettings();
    };
    const auto leave = [&] {
        Leave();
        take();
    };
    const auto change = [&](const SGameAccountPage& page) {
        for (const bool isLost : { true, false }) {
            Server.Mischief["UpdateOnlineProfile"] = isLost ? CStandInMasterServer::Closes : CStandInMasterServer::None;
            EXPECT_EQ(Run(CommitMenuProfileRemoteData(*App, page), { "ButtonYes" }), !isLost);
            take();
        }
        EXPECT_EQ(Client->Pass, page.NewPassword) << "it signs in again for new keys";
    };
    begin("ann");
    change({ .NickName = u"Anna",
             .NewPassword = "first",
             .EMail = "a@b",
             .AcceptsNews = false,
             .HaveAccountPartsChanged = true });
    leave();
    EXPECT_EQ(begin("eve").NickName, u"Anna");
    change({ .NickName = u"Eva",
             .NewPassword = "second",
             .EMail = "e@b",
             .AcceptsNews = true,
             .HaveAccountPartsChanged = true });
    EXPECT_EQ(online.Changes, 7);
    online.Name = "Web";
    online.EMail = "web@home";
    online.News = "0";
    online.Changes = 6;
    leave();
    for (const char* const computer : { "ann", "eve" }) {
        const auto& account = begin(computer);
        EXPECT_EQ(account.NickName, u"Web");
        EXPECT_EQ(Client->SubscribeEMail, "web@home");
        EXPECT_FALSE(account.ReceiveNews);
        EXPECT_EQ(account.OnlineRemainingNickNamesChangesCount, 6);
        leave();
    }
    EXPECT_EQ(online.Password, "second");

    // The player has changed only the name offline, and has subscribed to the news on the web meanwhile.
    Start("ann");
    EXPECT_TRUE(Run(CommitMenuProfileRemoteData(*App, { .NickName = u"Off", .HaveAccountPartsChanged = true }),
                    { "ButtonYes" }));
    online.News = "1";
    online.Date = "20200101000000";
    for (const auto mischief : { CStandInMasterServer::Closes, CStandInMasterServer::None }) {
        Server.Mischief["UpdateOnlineProfile"] = mischief;
        EXPECT_EQ(begin("ann").NickName, u"Off");
        leave();
        EXPECT_EQ(online.Name + online.News, "Off1");
        EXPECT_EQ(online.Changes, 5);
    }
}

TEST_F(Evenings, ANewAccountGetsTheNameOfItsPlayer)
{
    const std::string sent = SignIn("ann", "<c><rc>3</rc><rn>1</rn></c>");
    EXPECT_NE(sent.find("<nn>Ann</nn>"), sent.npos) << sent;
    EXPECT_EQ(sent.find("<rn>"), sent.npos) << "chosen when the account was made: " << sent;
    EXPECT_EQ(TakeMessages(), std::vector<std::string>()) << "it costs nothing";
    Leave();
    EXPECT_EQ(SignIn("ann", "<c><nn>Ann</nn><rc>3</rc><up>20200101000000</up></c>"), "");
}

// An offline change is sent if the account is as it was when the player was last online, whatever the clock of the
// computer says. The clock may be wrong: its battery can be empty, or the player travels.
TEST_F(Evenings, OfflineChangeIsSentOnlyIfTheAccountIsUnchanged)
{
    constexpr const char *kAccount = "<c><nn>Ann</nn><rn>1</rn><rc>9</rc><up>20990101000000</up></c>",
                         *kSinceThen = "<c><nn>Web</nn><rn>1</rn><rc>9</rc><up>20990101000007</up></c>";
    EXPECT_EQ(SignIn("ann", kAccount), "");
    Leave();
    for (const char* const account : { kAccount, kSinceThen }) {
        Start("ann");
        Run(CommitMenuProfileRemoteData(*App,
                                        { .NickName = u"Off", .AcceptsNews = true, .HaveAccountPartsChanged = true }),
            { "ButtonYes" });
        const std::string sent = SignIn("ann", account);
        const bool isSent = sent.find("<nn>Off</nn>") != sent.npos;
        EXPECT_EQ(isSent, account == kAccount) << sent;
        EXPECT_EQ(App->Game.Profile->EnsureAccountSettings().NickName, isSent ? u"Off" : u"Web");
        if (isSent) EXPECT_GT(sent.substr(sent.find("<up>") + 4, 14), "20990101000000");
        Leave();
        SignIn("ann", kAccount);
        Leave();
    }
}

TEST_F(Evenings, StationChangeIsSentUntilTheServerAcceptsIt)
{
    constexpr const char* kAccount = "<c><nn>Ann</nn><s><i><i>9</i><st>1</st><ti>Oasis</ti></i></s></c>";
    const auto getStation = [&] {
        const auto& stations = *App->Game.Profile->Get<CGamePlayerProfileChunk_DrovaSphereStations>();
        return stations.GetStations()[size_t(stations.FindStation(9))];
    };
    SignIn("ann", kAccount);
    EXPECT_EQ(getStation()->TitleId, CMwId("Oasis"));
    Leave();
    Start("ann");
    getStation()->TitleId = CMwId("Mine");
    EXPECT_TRUE(Run(UpdateDrovaSphereStationInfos(*App, getStation())));
    App->SaveCurrentProfile();
    for (const char* const answer : { "<e><v>20</v></e>", "<c/>" }) {
        Server.Answers["UpdateDrovaSphereStationInfos"] = answer;
        const std::string sent = SignIn("ann", kAccount);
        EXPECT_NE(sent.find("<ti>Mine</ti>"), sent.npos) << sent;
        EXPECT_EQ(getStation()->TitleId, CMwId("Mine"));
        Leave();
    }
    EXPECT_EQ(SignIn("ann", kAccount), "") << "it was taken";
}

// If the answer to a change gets lost, and the player then sets the former values back, these are sent as well, because
// the account may have the change.
TEST_F(Evenings, RevertedChangeIsSentIfTheFirstAnswerWasLost)
{
    SignIn("ann", "<c><nn>Ann</nn><em>ann@home</em><rn>1</rn><up>20200101000000</up></c>");
    Server.Mischief["UpdateOnlineProfile"] = CStandInMasterServer::Closes;
    Run(CommitMenuProfileRemoteData(*App, { .NickName = u"Anna", .EMail = "ann@hom", .HaveAccountPartsChanged = true }),
        { "ButtonYes" });
    Server.Mischief.clear();
    Server.TakeRequests();
    EXPECT_TRUE(Run(CommitMenuProfileRemoteData(
        *App, { .NickName = u"Ann", .EMail = "ann@home", .AcceptsNews = true, .HaveAccountPartsChanged = true })));
    const std::string sent = Server.TakeRequests()[0].Body;
    for (const char* const own : { "<nn>Ann</nn>", "<em>ann@home</em>", "<rn>1</rn>" })
        EXPECT_NE(sent.find(own), sent.npos) << own << sent;
}

// The player goes offline if the master server refuses the session, except during a game with others. A session can be
// refused because the password was changed on the web, or because of a sign-in on another computer.
TEST_F(Evenings, RefusedSessionSignsThePlayerOut)
{
    SignIn("ann", "<c><nn>Ann</nn></c>");
    for (const char* const request : { "CheckLogin", "Find", "GetBuddies" })
        Server.Answers[request] = "<e><v>8</v><m>Wrong password</m></e>";
    Run(AskMasterServer(Client->CheckLogin("eve")));
    Run(AskMasterServer(new CGameMasterServerRequest("Find")));
    EXPECT_TRUE(Client->IsConnected) << "that was about somebody else";
    {
        const CLogCapture lines;
        App->Game.IsDedicatedServer = true;
        Run(AskMasterServer(Client->GetBuddies()));
        App->Game.IsDedicatedServer = false;
        EXPECT_TRUE(Client->IsConnected) << "nobody is there who could sign in again";
        EXPECT_EQ(lines.Text, "The master server refuses the session: Wrong password\n");
    }
    const CMwNodRef<CGamePlaygroundBasic> race = new CGamePlaygroundBasic;
    App->CurrentPlayground.SetNod(race.Get());
    Run(AskMasterServer(Client->GetBuddies()));
    EXPECT_FALSE(Client->IsConnected || App->Game.IsConnectedToMasterServer);
    for (int i = 0; i < 5; ++i) Frame();
    EXPECT_EQ(GetMessage(), "") << "the player needs the keys for the race";
    App->CurrentPlayground = {};
    const char* const told = "You are not connected to an online account.\nWrong password";
    FramesUntil([&] { return GetMessage() == told; });
    Press("ButtonOk");
    Frame();
    EXPECT_EQ(SignIn("ann", "<c><nn>Ann</nn></c>"), "") << "the player comes back";
    EXPECT_TRUE(Client->IsConnected);
}

// A player with two accounts finds the letters of each account again. The profile keeps them, because the master server
// gives each letter only once.
TEST_F(Evenings, ProfileKeepsTheMessagesOfEachAccount)
{
    const auto signIn = [&](const std::string& login, const std::string& mail = {}) {
        Run(DisconnectFromInternet(*App));
        LogIn(("<c><l>" + login + "</l><s>S1</s>" + mail + "</c>").c_str());
        const auto& account = App->Game.Profile->EnsureAccountSettings();
        return std::pair(account.InboxMessages.size(), account.OutboxMessages.size());
    };
    CGamePlayerProfile& profile = Start("ann");
    signIn("ann", "<mail><i><f>joe</f><s>Hi</s></i></mail>");
    profile.EnsureAccountSettings().OutboxMessages.push_back(new CGameNetOnlineMessage);
    RemoveAccountFromProfile(profile);
    // "ann" is still signed in, and gets this letter.
    Server.Answers["GetBuddies"] = "<c><mail><i><f>joe</f></i></mail></c>";
    Run(AskMasterServer(Client->GetBuddies()));
    EXPECT_EQ(signIn("eve", "<mail><i><f>zoe</f></i><i><f>zoe</f></i></mail>"), std::pair(size_t(2), size_t(0)));
    RemoveAccountFromProfile(profile);
    Leave();
    Start("ann");
    EXPECT_EQ(signIn("ann"), std::pair(size_t(2), size_t(1)));
    EXPECT_EQ(signIn("eve", "<mail><i><f>zoe</f></i></mail>"), std::pair(size_t(3), size_t(0)))
        << "the command line can change the account at once";
    EXPECT_EQ(signIn("ann"), std::pair(size_t(2), size_t(1)));
    App->Game.Profile->EnsureAccountSettings().OnlineLogin = "Ann";
    EXPECT_EQ(signIn("ann"), std::pair(size_t(2), size_t(1))) << "that is the same account";
}

// A dedicated server signs in with the account that its owner has used last. It adds the owner's new letters to the
// owner's profile, and nothing else. The owner's own game runs meanwhile, and saves the profile, too.
TEST_F(Evenings, ADedicatedServerLeavesTheProfileOfItsOwnerAlone)
{
    SignIn("ann", "<c><nn>Ann</nn></c>");
    Leave();
    const CMwNodRef<CGamePlayerProfile> inOwnersGame = &Start("ann");
    const CMwNodRef<CGameCtnNetwork> server = new CGameCtnNetwork(Client.get(), App.Get()); // it hears of new letters
    CGamePlayerProfile& owner = Start("ann");
    OpenServerProfile(*App, &owner);
    LogIn("<c><l>ann</l><s>S2</s><mail><i><f>joe</f><s>Hi</s></i></mail></c>");
    Play(owner, "T1", 5000);
    Server.TakeRequests();
    Leave();
    EXPECT_EQ(Server.TakeRequestNames(), std::vector<std::string>{ "Disconnect" });
    inOwnersGame->EnsureAccountSettings().ReceiveNews ^= true;
    ASSERT_TRUE(SavePlayerProfile(*inOwnersGame));
    CGamePlayerProfile& ann = Start("ann");
    EXPECT_EQ(ann.EnsureAccountSettings().GetLastSessionId(), "S1");
    EXPECT_EQ(GetTime(ann, "T1"), 0u);
    LogIn("<c><l>ann</l><s>S3</s></c>");
    EXPECT_EQ(ann.EnsureAccountSettings().InboxMessages.size(), 1u);
}
