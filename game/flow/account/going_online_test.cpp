#include "core/scoped_value.h"
#include "core/text/encode.h"
#include "game/application/profiles/profiles.h"
#include "game/flow/account/account.h"
#include "game/flow/account/online_profile.h"
#include "game/menus/ctn_menus_drova_sphere.h"
#include "game/menus/system_overlay.h"
#include "game/players/buddy.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/held_objects.h"
#include "game/scores/league_manager.h"
#include "game/session/web/web_resources.h"
#include "input/bindings_config.h"
#include "tests/application.h"
#include "tests/fixtures.h"
#include "tests/members.h"
#include "tests/online_game.h"
#include "tests/scenes.h"

#include <set>

namespace {

// Offers a chunk on the server, as if another computer had uploaded it. Returns its entry for a list of chunks.
std::string PutOnline(CStandInMasterServer& server, CGamePlayerProfileChunk& chunk, u32 timeStamp)
{
    // SaveToBuffer fills the buffer that is read below, so the flag has to be set before it runs.
    chunk.IsOnlineSave = true;
    EXPECT_TRUE(chunk.SaveToBuffer());
    const std::string bytes(chunk.Buffer.begin(), chunk.Buffer.end());
    // Eight bytes precede the data: four zeros, then the size with its lowest byte first. For 300
    // bytes of data, these last four are 44, 1, 0 and 0.
    std::string frame(8, '\0');
    for (size_t i = 0; i < 4; ++i) frame[4 + i] = char(bytes.size() >> 8 * i);
    // The count of files makes the path new as long as no file is removed: the first chunk is at
    // /chunk0, the next one at /chunk1.
    const std::string path = "/chunk" + std::to_string(server.Files.size());
    server.Files[path] = frame + bytes;
    // The digest covers the data alone, without the eight bytes before it. The entry holds it as
    // hexadecimal digits, and callers put the entry between <k> and </k> of an online profile.
    const SSha256 digest = ComputeSha256(bytes);
    return "<i><c>" + std::to_string(chunk.GetClassId()) + "</c><n>" + chunk.ChunkName + "</n><h>" +
           BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() }) + "</h><t>" +
           std::to_string(timeStamp) + "</t><u>" + server.Web.GetUrl() + path + "</u></i>";
}

using GoesOnline = COnlineGame;

} // namespace

TEST_F(GoesOnline, SendsSignInRequestsInOrder)
{
    Settings.IsQueueRequired = true;
    LogIn();
    // The settings can tell whether a password is the right one, although GetPassword returns
    // nothing further down. Both have to hold at the same time.
    EXPECT_TRUE(Settings.MatchesPassword("secret"));
    Run(App->Flow->GetOnlineProfileFromInternet());
    Run(App->Flow->GetInfosOnConnection());
    Run(DisconnectFromInternet(*App));
    EXPECT_EQ(Server.TakeRequestNames(),
              (std::vector<std::string>{ "GetConnectionAndGameParams", "GetWaitingParams", "OpenSession", "Connect",
                                         "GetLeagues", "GetOnlineProfile", "ConfirmBuddiesAndGroups", "Disconnect" }));
    EXPECT_EQ(TakeMessages(), std::vector<std::string>());
    EXPECT_EQ(Settings.OnlineLogin, "bob");
    EXPECT_EQ(Settings.GetLastSessionId(), "S1");
    EXPECT_EQ(Settings.GetPassword(), "") << "it is not to be remembered";
    EXPECT_EQ(Config->NetworkLastUsedMSAddress, "127.0.0.1");
}

// Builds the bars by hand, because no menu files are loaded here: FrameToolBar has to be inside
// FrameSystemOverlay, and both are given the Ids of the real bars. The bars are in place before
// the application starts. A test that calls this ends with Shutdown.
static void StartWithToolBar(CGameCtnApp& app, CGamePlayerProfile& profile)
{
    const auto bars = CreateControl<CControlFrame>();
    bars->Id = CMwId("FrameSystemOverlay");
    const auto toolBar = CreateControl<CControlFrame>();
    toolBar->Id = CMwId("FrameToolBar");
    bars->AddControl(*toolBar);
    app.SystemOverlay->Overlay = NewScene<CScene2d>();
    app.SystemOverlay->Overlay->AddObject(*bars);
    app.Start();
    SetCurrentProfile(app, &profile);
}

// The master server gives each letter only once, with any answer.
TEST_F(GoesOnline, TellsOfALetterThatCameWhileThePlayerLeft)
{
    StartWithToolBar(*App, *Profile);
    // Signs in, lets the overlay update itself once, and reads its flag. Since each call is a new
    // sign-in, the player has to be signed out before the second one.
    const auto isToolBarShown = [&] {
        LogIn("<c><l>bob</l><s>S1</s><nv><i><n>Messenger</n><v>1</v></i></nv></c>");
        App->SystemOverlay->Update(Core->GetComputerTime());
        return Member<bool>(*App->SystemOverlay, "ToolBarIsActive");
    };
    EXPECT_FALSE(isToolBarShown());
    // The letter comes with the answer to the sign-out itself, when the player does not look at
    // the overlay any more. It has to be kept until the next sign-in, which then shows the bar.
    Server.Answers["Disconnect"] = "<c><mail><i><f>joe</f><s>See you</s></i></mail></c>";
    Run(DisconnectFromInternet(*App));
    EXPECT_TRUE(isToolBarShown());
    App->Shutdown();
}

// The overlay's script can write to friends in the player's name. The address of the script is taken only from the
// answer to "Connect", and not from the first answer, which comes over a connection that is not encrypted.
TEST_F(GoesOnline, LoadsTheOverlayScriptOnlyFromTheConnectAnswer)
{
    StartWithToolBar(*App, *Profile);
    // Plugins are counted after an update of the overlay, because a new or lost link has no effect
    // on them before.
    const auto countPlugins = [&] {
        App->SystemOverlay->Update(Core->GetComputerTime());
        return Member<CFastBuffer<CMwNodRef<CMwNod>>>(*App->SystemOverlay, "Plugins").size();
    };
    // Both answers get the very same entry, so that the answer it comes with is the one difference
    // between the two counts.
    const std::string named = "<nv><i><n>Vuzavazor</n><v>1</v><t>" + GetUrl("/plugin") + "</t></i></nv>";
    Server.Answers["GetConnectionAndGameParams"] = "<c>" + named + "</c>";
    Run(App->Flow->ConnectToInternet({}));
    EXPECT_EQ(countPlugins(), 0u);
    LogIn(("<c><l>bob</l><s>S1</s>" + named + "</c>").c_str());
    EXPECT_TRUE(Client->IsConnected && Client->FindLinkEntry("Vuzavazor"));
    EXPECT_EQ(countPlugins(), 1u);
    // Signing out takes the plugin away, and a sign-in whose answer does not name it must not
    // bring it back from the former session.
    Run(DisconnectFromInternet(*App));
    EXPECT_EQ(countPlugins(), 0u);
    LogIn();
    EXPECT_EQ(countPlugins(), 0u);
    App->Shutdown();
}

TEST_F(GoesOnline, NextAttemptUsesAnotherServerIfTheLastOneIsGone)
{
    // The default server is static and thus shared with the other tests, so it is set by a scoped
    // value for the length of this test.
    const CScopedValue address(CNetMasterServer::s_DefaultAddress, CFastString("127.0.0.1")),
        path(CNetMasterServer::s_DefaultPath, CFastString("/online_game"));
    Settings.SetAccount("bob");
    Settings.IsQueueRequired = false;
    Settings.LastUsedMSAddress = "127.0.0.2";
    Settings.LastUsedMSPath = "/online_game";
    // The first attempt goes to the remembered server, where nobody answers, and fails. The
    // failure makes the second attempt go to the default server, which is then remembered instead.
    LogIn();
    EXPECT_FALSE(Client->IsConnected);
    LogIn();
    EXPECT_TRUE(Client->IsConnected);
    EXPECT_EQ(Settings.LastUsedMSAddress, "127.0.0.1");

    // The next time, the search at the start already finds out that the last one is gone.
    Run(DisconnectFromInternet(*App));
    Settings.LastUsedMSAddress = "127.0.0.2";
    // With both servers in the list, the dead one can be found out before the sign-in, so that a
    // single attempt is enough this time.
    Client->Servers = { { "127.0.0.1", "/online_game" }, { "127.0.0.2", "/online_game" } };
    LogIn();
    EXPECT_TRUE(Client->IsConnected);
}

// An impatient player only wants to try again. No other server may get the password.
TEST_F(GoesOnline, CancelDoesNotLeadToAnotherServer)
{
    // The server of the account is /of_bob, and /new is the one of the settings. If a cancelled
    // attempt counted as a failure of /of_bob, the next one would take the password to /new.
    const CScopedValue address(CNetMasterServer::s_DefaultAddress, CFastString("127.0.0.1")),
        path(CNetMasterServer::s_DefaultPath, CFastString("/new"));
    Settings.SetAccount("bob");
    Settings.LastUsedMSAddress = "127.0.0.1";
    Settings.LastUsedMSPath = "/of_bob";
    Server.Answers["OpenSession"] = "<e><v>20</v></e>";
    Run(App->Flow->ConnectToInternet({}));
    for (const s32 error : { 0, 20 }) { // before the answer, and in the pause after it
        auto signingIn = App->Flow->IdentifyOnInternet();
        // The condition also drives the sign-in: each check resumes the routine and then looks at
        // the error. It stops while the routine still waits, with error 0 before the answer and
        // with 20 after it.
        FramesUntil([&] { return signingIn.Resume() && Client->LastError == error; });
        // The routine is handed over half done, and Run continues it from where it waits, pressing
        // the button that cancels.
        Run(std::move(signingIn), { "ButtonAbort", "ButtonOk" });
        EXPECT_FALSE(Client->HasFailed("127.0.0.1", "/of_bob")) << error;
    }
}

// The program knows several master servers: those of other players at this computer, too. Each path is a server here,
// and each of them refuses the login, so that the player tries again and again.
TEST_F(GoesOnline, PasswordsOnlyGoToTheServerOfTheAccountOrTheSettings)
{
    const CScopedValue address(CNetMasterServer::s_DefaultAddress, CFastString()),
        path(CNetMasterServer::s_DefaultPath, CFastString());
    constexpr const char* kNone = nullptr;
    // Own is the path that the account has used last, OfSettings the default one, and null means
    // that there is none. Asked lists the paths that got the password in three attempts, with a
    // space after each. In the first case, the attempts of ann change between /ann and /new. In
    // the fifth, hall is a stranger to the remembered account, so /ann never gets that password.
    const struct {
        const char *Own, *OfSettings, *Login, *Asked;
    } cases[] = {
        { "/ann", "/new", "ann", "/ann /new /ann " },  { "", "/new", "ann", " /new  " }, // most servers have no path
        { "/ann", kNone, "ann", "/ann /ann /ann " },   { kNone, "/new", "eve", "/new /new /new " },
        { "/ann", "/new", "hall", "/new /new /new " }, { kNone, kNone, "eve", "/bob /bob /bob " },
    };
    for (const auto& [own, ofSettings, login, asked] : cases) {
        SCOPED_TRACE(asked);
        CNetMasterServer::s_DefaultAddress = ofSettings ? "127.0.0.1" : "";
        CNetMasterServer::s_DefaultPath = ofSettings ? ofSettings : "";
        // The list is the same in each case and also holds /bob, the server of somebody else. It
        // may get a password just in the last case, where neither the account nor the settings
        // name a server.
        Client->Servers = { { "127.0.0.1", "/new" }, { "127.0.0.1", "/ann" }, { "127.0.0.1", "/bob" } };
        Client->IsEnabled = false;
        Client->SetCredentials(login, "secret", "", "");
        // The cases share one client and one profile, so what the former case has left there is
        // replaced before the next one begins.
        Settings.Logins->Own.clear();
        Settings.SetAccount(own ? "ann" : "");
        Settings.SetLastSessionId("S-of-ann");
        Settings.LastUsedMSAddress = own ? "127.0.0.1" : "";
        Settings.LastUsedMSPath = own ? own : "";
        Settings.IsQueueRequired = true;
        Server.Web.TakeRequests();
        // Three refusals in a row show where the player is led after a failure, and where after
        // that.
        for (int i = 0; i < 3; ++i) LogIn("<e><v>13</v><m>Unknown player</m></e>");
        std::string paths;
        for (const std::string& request : Server.Web.TakeRequests()) {
            // The path begins after the 5 characters of "POST ". From "POST /ann/request.php" this
            // takes "/ann", and from "POST /request.php" an empty string.
            const std::string server = request.substr(5, request.find("/request.php") - 5);
            // Requests without the password are left out, which makes one path per attempt. In the
            // second case, an empty path, /new and an empty path give " /new  ", with one space
            // for each.
            if (request.find("secret") != request.npos) paths += server + ' ';
            // The session of ann is a secret between her and her own server. If the account has no
            // server, no request at all may contain it.
            EXPECT_TRUE(request.find("S-of-ann") == request.npos || (own && server == own)) << server;
        }
        EXPECT_EQ(paths, asked);
    }
}

// After the queue, the master server sends the player on to another of its ports, where nobody answers.
TEST_F(GoesOnline, NextAttemptBeginsAtTheUsualPort)
{
    const CScopedValue address(CNetMasterServer::s_DefaultAddress, CFastString("127.0.0.1")),
        path(CNetMasterServer::s_DefaultPath, CFastString("/online_game"));
    // The queue is what makes the program ask for GetWaitingParams, whose answer can name another
    // place to go on.
    Settings.IsQueueRequired = true;
    Server.Answers["GetWaitingParams"] = "<c><a>127.0.0.1</a><s>1</s></c>";
    LogIn();
    EXPECT_FALSE(Client->IsConnected);
    // The second attempt no longer gets a new port from the queue. It can therefore succeed only
    // if the port of the first attempt was forgotten.
    Server.Answers.erase("GetWaitingParams");
    LogIn();
    EXPECT_TRUE(Client->IsConnected);
}

// The same login is refused with two error numbers. After 13 the login counts as not validated,
// after 14 it still does, and in both cases the player reads the text of the server.
TEST_F(GoesOnline, OnlySomeErrorsInvalidateTheLogin)
{
    for (const auto& [error, isValid] : { std::pair("13", false), { "14", true } }) {
        // The account is set again in each round, because the first one ends with a login that is
        // not valid, and the second one expects it to be valid.
        Settings.SetAccount("bob");
        Client->IsEnabled = false;
        LogIn((std::string("<e><v>") + error + "</v><m>Why</m></e>").c_str());
        EXPECT_EQ(Settings.LoginValidated, isValid) << error;
        EXPECT_EQ(Settings.GetLogin(), "bob") << "who stays offline is himself";
        EXPECT_EQ(TakeMessages(), std::vector<std::string>{ "Could not connect: \nWhy" });
        EXPECT_EQ(Session->LastErrorText, u"Why");
    }
}

TEST_F(GoesOnline, ShowsAnErrorOnlyIfTheConnectionWasNotCancelled)
{
    Server.Mischief["GetConnectionAndGameParams"] = CStandInMasterServer::Silence;
    // The server never answers, so the callback that reports a cancellation is the one way out.
    // The result is false and no message appears, unlike with the failed request below.
    EXPECT_FALSE(Run(App->Flow->ConnectToInternet([] { return true; })));
    EXPECT_EQ(TakeMessages(), std::vector<std::string>());
    Server.Mischief["GetConnectionAndGameParams"] = CStandInMasterServer::Status500;
    EXPECT_TRUE(Run(App->Flow->ConnectToInternet({}))) << "the player may try again";
    EXPECT_FALSE(Client->IsEnabled);
    EXPECT_EQ(TakeMessages().size(), 1u);
    EXPECT_FALSE(Session->LastErrorText.empty());
}

// Eve invites twice, as a buddy and to a group, and Ann once to a group. These three invitations
// become two questions, one for each player, and the answers go out in a single request.
TEST_F(GoesOnline, AsksOnceForEachInvitingPlayer)
{
    LogIn(
        "<c><l>bob</l><bi><i><l>eve</l></i></bi><gi><i><l>eve</l><n>Club</n></i><i><l>ann</l><n>Team</n></i></gi></c>");
    Server.TakeRequests();
    Run(App->Flow->GetInfosOnConnection(), { "ButtonYes" });
    const auto messages = TakeMessages();
    ASSERT_EQ(messages.size(), 2u);
    EXPECT_EQ(
        messages[0],
        "$<eve$> has invited you to be his buddy and to join the group '$<Club$>'.\nDo you accept his invitation?");
    EXPECT_EQ(messages[1], "$<ann$> has invited you to join the group '$<Team$>'.\nDo you accept his invitation?");
    const auto asked = Server.TakeRequests();
    ASSERT_EQ(asked.size(), 1u);
    // The 1 stands after the login and the group that were accepted, as the player has pressed
    // ButtonYes.
    EXPECT_NE(asked[0].Body.find("<l>eve</l><n>Club</n><a>1</a>"), std::string::npos) << asked[0].Body;
    // An accepted invitation makes Eve a buddy here at once, and one who no longer waits for a
    // confirmation.
    ASSERT_TRUE(Settings.FindBuddy("eve"));
    EXPECT_FALSE(Settings.FindBuddy("eve")->WaitingConfirmation);
}

TEST_F(GoesOnline, SendsNicknameOnlyIfAChangeIsLeftAndConfirmed)
{
    Profile->NoSave = false;
    const struct {
        const char *ChangesLeft, *Button;
        const char* Question; // a part of the question that the player is asked; null: no question
        bool IsSent;
    } cases[] = {
        { "-1", "ButtonYes", nullptr, false }, { "0", "ButtonYes", nullptr, false },
        { "1", "ButtonYes", "LAST", true },    { "2", "ButtonYes", "$<$0f02$>", true },
        { "1", "ButtonNo", "LAST", false },
    };
    // Without a change left, whether the server says -1 or 0, nobody is asked and the name is not
    // sent. With 1 the question must warn of the last change, and with 2 it must show the number.
    // A refusal keeps the name from being sent, too.
    for (const auto& [changesLeft, button, question, isSent] : cases) {
        SCOPED_TRACE(std::string(changesLeft) + button);
        Run(DisconnectFromInternet(*App));
        // Each case has its own name, such as New1ButtonYes and New1ButtonNo, so that a name left
        // from a former case cannot be taken for the current one.
        const std::string name = std::string("New") + changesLeft + button;
        // The player is signed out at this point, so the name stays in the profile as a change
        // that is still to be sent.
        Run(CommitMenuProfileRemoteData(*App, { .NickName = Widen(name), .HaveAccountPartsChanged = true }),
            { "ButtonYes" });
        LogIn();
        TakeMessages();
        Server.Answers["GetOnlineProfile"] =
            std::string("<c><nn>Old</nn><up>20100101000000</up><rc>") + changesLeft + "</rc></c>";
        Server.TakeRequests();
        Run(App->Flow->GetOnlineProfileFromInternet(), { button, "ButtonOk" });
        const auto messages = TakeMessages();
        ASSERT_EQ(messages.size(), question ? 1u : 0u);
        if (question) EXPECT_NE(messages[0].find(question), std::string::npos) << messages[0];
        const auto asked = Server.TakeRequests();
        // An update goes out in each case, even without the name. This is why the name is looked
        // for in the text of the request, and not told from whether there is one.
        ASSERT_EQ(asked.back().Name, "UpdateOnlineProfile");
        EXPECT_EQ(asked.back().Body.find("<nn>" + name + "</nn>") != std::string::npos, isSent) << asked.back().Body;
        EXPECT_EQ(asked.back().Body.find("<nn>") != std::string::npos, isSent)
            << "the player already has what it has told";
        // A name that was not sent must give way to the one of the account. Otherwise the player
        // would see a name here that nobody else sees.
        EXPECT_EQ(Settings.NickName, isSent ? Widen(name) : u"Old");
    }
}

// An offline change is not sent again once the master server has taken it. The request with the change also holds the
// new date of the account.
TEST_F(GoesOnline, OfflineChangesAreSentOnce)
{
    Profile->NoSave = false;
    LogIn();
    Settings.SetNickName(u"Bob");
    Settings.ReceiveNews = true;
    Settings.MarkUnsent(true, true);
    // Fetches the online profile and returns the text of the update that follows, or an empty
    // string if the last request was another one.
    const auto logIn = [&](const std::string& online) {
        Server.TakeRequests();
        Server.Answers["GetOnlineProfile"] = "<c>" + online + "</c>";
        Run(App->Flow->GetOnlineProfileFromInternet());
        // The last request is copied, because the list it comes from is gone at the end of this
        // line. A reference would point to nothing.
        const auto asked = Server.TakeRequests().back();
        return asked.Name == "UpdateOnlineProfile" ? asked.Body : "";
    };
    // The first update is refused, so both changes must stay marked as unsent. The server still
    // says <rn>0</rn> then, and this must not overwrite the player's own choice.
    Server.Answers["UpdateOnlineProfile"] = "<e><v>20</v></e>";
    EXPECT_NE(logIn("<rc>-1</rc><rn>0</rn>"), "");
    EXPECT_TRUE(Settings.ReceiveNews) << "it is still to be sent";
    Server.Answers.erase("UpdateOnlineProfile");
    // This time the server takes the update, so the changes have to go out again, complete, and
    // for the last time.
    const std::string sent = logIn("<rc>-1</rc><rn>0</rn>");
    EXPECT_NE(sent.find("<nn>Bob</nn>"), sent.npos) << "the player has no other name there: " << sent;
    EXPECT_NE(sent.find("<rn>1</rn>"), sent.npos) << sent;
    const size_t date = sent.find("<up>");
    ASSERT_NE(date, sent.npos);
    // The 23 characters are the whole date element: 4 for <up>, 14 digits and 5 for </up>. The
    // account thus shows the very date that the update gave it, and the player has nothing left to
    // send.
    EXPECT_EQ(logIn("<nn>Robert</nn><rn>1</rn>" + sent.substr(date, 23)), "");
    EXPECT_EQ(Settings.NickName, u"Robert") << "the player's name elsewhere";
}

// The player has left the account on another computer, which has then uploaded its account settings. The player stays
// signed in here. Newer data that the master server itself has, such as the nickname, replaces the uploaded data.
TEST_F(GoesOnline, MasterServerDataOverridesUploadedSettings)
{
    Profile->NoSave = false;
    Server.Answers["GetConnectionAndGameParams"] = "<c><nv><i><n>OnlineProfileChunks</n><v>1</v></i></nv></c>";
    // These settings play the part of the uploaded copy. Name, Quenzars and buddies are chosen to
    // differ from what the server says below, so that each check tells which of the two was taken.
    const CMwNodRef<CGamePlayerProfileChunk_AccountSettings> former(new CGamePlayerProfileChunk_AccountSettings);
    former->SetNickName(u"Former");
    former->OnlineQuenzars = 900;
    former->FindOrAddBuddy("removed");
    // This result is in the uploaded copy alone. It is what the count of wins at the end comes
    // from.
    former->LadderResults.push_back({ {}, 7, 1, 0, 0 });
    const CMwNodRef<CGamePlayerInfo> player = new CGamePlayerInfo;
    // The wins are shown by the local player and not by the settings, so the game needs one to
    // receive them.
    App->Game.LocalPlayer = player.Get();
    LogIn("<c><l>bob</l><s>S1</s><nv><i><n>OnlineProfileChunks</n><v>1</v></i></nv></c>");
    ApplyCurrentProfile(*App); // as the game does between signing in and asking for the online profile
    Settings.IsSynchronizedFromMS = false;
    Server.Answers["GetOnlineProfile"] =
        "<c><nn>Now</nn><rc>2</rc><money>7</money><b><i><l>eve</l></i></b><up>20200101000000</up><k>" +
        PutOnline(Server, *former, 9) + "</k></c>";
    Run(App->Flow->GetOnlineProfileFromInternet());
    // The time stamp is that of the uploaded chunk. It proves that the chunk was really loaded,
    // without which the checks below would say nothing about who wins.
    EXPECT_EQ(Settings.TimeStamp, 9u);
    // The copy was uploaded without a login, and loading it must not sign the player out of the
    // profile here.
    EXPECT_EQ(Settings.OnlineLogin, "bob") << "the player has left the account there, not here";
    EXPECT_TRUE(Settings.LoginValidated);
    EXPECT_EQ(Settings.NickName, u"Now");
    EXPECT_EQ(Settings.OnlineQuenzars, 7u);
    EXPECT_EQ(Settings.OnlineRemainingNickNamesChangesCount, 2);
    ASSERT_EQ(Settings.GetBuddies().size(), 1u);
    EXPECT_EQ(Settings.GetBuddies()[0]->Login, "eve");
    EXPECT_EQ(player->Ladder.LadderWins, 1u) << "only this copy knows the matches";
}

// The player signs in with another account. The online data of this account must not be overwritten with the data of
// the first one.
TEST_F(GoesOnline, DoesNotOverwriteTheDataOfAnotherAccount)
{
    // A text that begins with "<" becomes the content of the online profile. Any other text makes
    // the server refuse with error 8, and so can say why in plain words.
    const auto logIn = [&](const std::string& login, const std::string& profile) {
        LogIn(("<c><l>" + login + "</l><s>S1</s><nv><i><n>OnlineProfileChunks</n><v>1</v></i></nv></c>").c_str());
        Server.Answers["GetOnlineProfile"] = profile[0] == '<' ? "<c>" + profile + "</c>" : "<e><v>8</v></e>";
        Run(App->Flow->GetOnlineProfileFromInternet());
    };
    Profile->NoSave = false;
    auto& settings = *Profile->Get<CGamePlayerProfileChunk_GameSettings>();
    settings.ServerName = u"Bob's";
    // The server confirms the game settings with the time stamp 9. The check after the sign-out
    // finds this number, which shows that Bob's settings were uploaded.
    Server.Answers["UpdateOnlineProfile"] =
        "<c><k><i><c>" + std::to_string(settings.GetClassId()) + "</c><t>9</t></i></k></c>";
    logIn("bob", "<nn>Bob</nn><rc>1</rc><up>20200101000000</up>");
    // From here on, the profile is filled with things that belong to Bob's account: matches,
    // money, a group, a friend, and official times.
    Settings.LadderResults.resize(5);
    Settings.OnlineQuenzars = 500;
    Settings.DefaultGroupLogin = "friends_of_bob";
    Settings.FindOrAddBuddy("joe");
    ParsePackedTimeDigits(Settings.LastBuddiesUpdate, "20200101000000");
    auto& scores = *Profile->Get<CGamePlayerProfileChunk_GameScores>();
    scores.SoloRecord = new CGamePlayerOfficialScores;
    scores.SoloRecord->Value.Current = 12000;
    scores.SoloRecord->Fetch.Kinds = 1;
    auto& maps = *Profile->Get<CGamePlayerProfileChunk_ChallengesScores>("0");
    maps.Records = { { .BestTime = 5000, .OfficialBestRecord = 5000 } };
    // The account leaves the profile first, while its session is still open. The sign-out that
    // follows belongs to Bob nevertheless.
    RemoveAccountFromProfile(*Profile);
    Run(DisconnectFromInternet(*App));
    EXPECT_EQ(settings.TimeStamp, 9u);
    const CMwNodRef<CGamePlayerProfileChunk_GameSettings> other(new CGamePlayerProfileChunk_GameSettings);
    other->ServerName = u"Eve's";
    // A failed attempt comes first, because the change of account must not be forgotten with it.
    // The next sign-in still has to treat the local data as that of somebody else.
    logIn("eve", "refused, for she has just signed in elsewhere");
    EXPECT_FALSE(Client->IsConnected);
    FramesUntil([&] { return Press("ButtonOk"); });
    TakeMessages();
    // Eve's chunk has the time stamp 5, which is lower than the 9 of Bob's. It must be loaded all
    // the same, since the time stamps of two accounts cannot be compared.
    logIn("eve", "<nn>Eve</nn><rc>1</rc><up>20190101000000</up><k>" + PutOnline(Server, *other, 5) + "</k>");
    EXPECT_EQ(Profile->Get<CGamePlayerProfileChunk_GameSettings>()->ServerName, u"Eve's");
    EXPECT_EQ(Settings.NickName, u"Eve");
    EXPECT_TRUE(Settings.LadderResults.empty()) << "Eve has not won the matches of Bob";
    EXPECT_EQ(Settings.OnlineQuenzars, 0u);
    EXPECT_EQ(Settings.DefaultGroupLogin, "");
    EXPECT_TRUE(Settings.GetBuddies().empty());
    // A date left from Bob's list would make Eve's look up to date, although it was never fetched.
    EXPECT_TRUE(IsPackedTimeZero(Settings.LastBuddiesUpdate)) << "her list of friends is another one";
    EXPECT_FALSE(scores.SoloRecord->HasScore());
    EXPECT_EQ(scores.SoloRecord->Fetch.Kinds, 0u) << "her scores are still to be fetched";
    // The best time stays, as it was driven in this profile. The official time goes back to none,
    // because it was stored for Bob's account.
    EXPECT_EQ(maps.Records.at(0).BestTime, 5000u);
    EXPECT_EQ(maps.Records.at(0).OfficialBestRecord, kNoScore) << "the master server has no time of hers";
    EXPECT_EQ(TakeMessages(), std::vector<std::string>()) << "the player has changed nothing";
}

// Two players use the program in turn. Mail, friends and Quenzars of the player who has signed in go into that player's
// profile, even while the other player plays.
TEST_F(GoesOnline, StoresMailInTheProfileOfTheSignedInPlayer)
{
    LogIn();
    const CMwNodRef<CGamePlayerProfile> guest = new CGamePlayerProfile;
    guest->Init();
    // Just the current profile of the game changes. The client stays signed in for the player of
    // the fixture, whose settings have to receive the buddy, the letter and the money of the one
    // answer.
    App->Game.Profile = guest.Get();
    Server.Answers["GetBuddies"] =
        "<c><b><i><l>eve</l></i></b><mail><i><f>eve</f><s>Hi</s></i></mail><money>9</money></c>";
    Run(AskMasterServer(Client->GetBuddies()));
    EXPECT_TRUE(guest->EnsureAccountSettings().InboxMessages.empty());
    EXPECT_TRUE(guest->EnsureAccountSettings().GetBuddies().empty());
    EXPECT_EQ(Settings.InboxMessages.size(), 1u);
    EXPECT_TRUE(Settings.FindBuddy("eve"));
    EXPECT_EQ(Settings.OnlineQuenzars, 9u);
}

// AbortAtEachWait gets functions that make a routine, and not routines, because an aborted one
// cannot be run again. The invitation in the sign-in answer makes GetInfosOnConnection reach a
// question as well.
TEST_F(GoesOnline, LeavesNoDialogOrDownloadWhenAborted)
{
    LogIn("<c><l>bob</l><bi><i><l>eve</l></i></bi></c>");
    AbortAtEachWait([&] { return App->Flow->GetInfosOnConnection(); });
    AbortAtEachWait([&] { return App->Flow->GetOnlineProfileFromInternet(); });
    AbortAtEachWait([&] { return GetTitleInfosFromInternet(*App); });
}

namespace {

// Answers the dialogs of the start in place of a player, so that the program gets to its menu with
// nobody there. The answers come at once, without a page being shown. Tests choose them through
// the flags below, and those read with std::exchange work for one answer, after which the usual
// answer follows.
class COnlineApp : public CGameCtnApp {
public:
    CMwRoutineOf<SProfileAnswer> DialogCreateProfile(CFastStringInt) override
    {
        co_return { .Kind = SProfileAnswer::Create, .NickName = u"Ann" };
    }
    CMwRoutineOf<SProfileAnswer> DialogChooseProfile(SProfileQuestion) override
    {
        ++Choices;
        // The number of profiles is checked first, so that the flag is not used up as long as
        // there are fewer than two.
        if (PlayerProfiles.size() > 1 && std::exchange(RemovesOne, false))
            co_return { .Kind = SProfileAnswer::Delete, .Profile = PlayerProfiles[0] };
        co_return { .Kind = SProfileAnswer::Add };
    }
    CMwRoutineOf<SAccountChoice> DialogRegisterAccountChoice(bool) override
    {
        // With HasNoAccount, the right side is not evaluated and TriesNewOne keeps its value.
        // Otherwise a new account is chosen once, and the next question gets the answer of a
        // player who has one.
        co_return { .CreatesNew = HasNoAccount || std::exchange(TriesNewOne, false), .StaysOffline = StaysOffline };
    }
    CMwRoutineOf<SLogin> DialogConnect(SLogin known, bool, bool) override
    {
        if (HasNoAccount) co_return {};
        // The first question is answered with a request for a new password, for the login already
        // known or else for "ann". The next one then gets the usual login and password.
        if (std::exchange(Forgets, false))
            co_return { .Answer = SLogin::ForgotPassword, .Login = known.Login.empty() ? "ann" : known.Login };
        co_return { .Answer = SLogin::Connect, .Login = "ann", .Password = "secret" };
    }
    CMwRoutineOf<std::optional<SNewPasswordRequest>> DialogMailAccount(SNewPasswordRequest known, bool) override
    {
        // The tests look for this address in the requests to find out which server was asked for
        // the mail.
        co_return SNewPasswordRequest{ known.Login, "ann@home" };
    }

    bool RemovesOne = false;   // removes one of the known profiles, before the player makes a new one
    bool HasNoAccount = false; // the player makes a new account, but then cancels the sign-in
    bool TriesNewOne = false;  // the player begins to make an account, but then remembers an old one
    bool StaysOffline = false;
    bool Forgets = false; // the player has forgotten the password, and first asks for a new one by mail
    int Choices = 0;      // how often the player was asked to choose a profile
};

struct SOnlineProgram : SGameProgram {
    SOnlineProgram()
    {
        Client->ServerNonSecurePort = Client->ServerSecurePort = Server.Web.Port;
        Client->AddServer("127.0.0.1", "/online_game");
        SetDevicesAndConfig(*Game);
        Game->Game.MasterServer = Client.Get();
        Game->Menus = Menus.Get();
        // The main page has no controls, and the two other menus are empty. Tests that need more
        // pages put in their own menu before they go to the main menu.
        Menus->Menus = NewMenu("FrameMain:");
        Menus->Dialogs = NewMenu("");
        Menus->SystemDialogs = NewMenu("");
        // This page has ButtonOk alone. Tests in which a question is asked replace it with
        // kQuestions.
        Game->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk");
    }
    // The body runs before the members are destroyed, so the game can still use its client and its
    // menus while it shuts down. The port is static and has to be the usual one again for whatever
    // comes next.
    ~SOnlineProgram()
    {
        Game->Shutdown();
        CNetMasterServer::s_FirstRequestPort = 80;
    }

    void GoToMainMenu()
    {
        Game->Start();
        const auto isMainMenuShown = [&] {
            return Menus->Menus->IsDisplayed && Menus->Menus->GetCurrentFrame() == Menus->FindPage("FrameMain");
        };
        // The number of rounds is limited, so that a start that gets stuck fails the test and does
        // not hang.
        for (int i = 0; i < 10000 && !isMainMenuShown(); ++i) {
            PerformWebTransfers(1);
            Frame();
            FillInAccount();
            AnswerMessages();
        }
        const auto* const message =
            FindNamed<CControlLabel>(Game->BasicDialogs->Dialogs->GetCurrentFrame(), "LabelMessage");
        // A failure shows the message on the screen and the number of requests so far. ASSERT_TRUE
        // leaves just this method, and the test that called it goes on.
        ASSERT_TRUE(isMainMenuShown()) << (message ? ToUtf8(message->GetText()) : "")
                                       << Server.TakeRequestNames().size();
    }

    void FillInAccount() // fills in a page of a new account, or cancels the dialog if it has a button for this
    {
        if (!Menus->Dialogs->IsDisplayed) return;
        // Cancelling comes first: a page with ButtonCancel is never filled in, even if it has
        // ButtonOk, too.
        CControlBase* const cancel = FindControlByName(Menus->Dialogs->GetCurrentFrame(), "ButtonCancel");
        if (cancel) return cancel->OnAction();
        CControlBase* const ok = FindControlByName(Menus->Dialogs->GetCurrentFrame(), "ButtonOk");
        if (!ok) return;
        const CMwNodRef<CGameLeague> zone(new CGameLeague);
        zone->Name = u"World";
        WriteMember(*Menus, "DialogOnlineAccount_SubscriptionLeague", zone.Nod());
        // The values are written into the members of the menus and not typed. Login, password and
        // repeated password get the same word, so the two passwords agree. The fields of all pages
        // are set each time, whichever page is shown.
        for (const char* const member : { "OnlineAccount_Login", "OnlineAccount_Pass", "OnlineAccount_PassConfirm" })
            WriteMember(*Menus, member, CFastString("secret"));
        for (const char* const member : { "OnlineAccount_EMail", "OnlineAccount_EMailConfirm" })
            WriteMember(*Menus, member, CFastString("a@b.fr"));
        ok->OnAction();
    }

    void AnswerMessages() // agrees to each message, but does not try again without Internet
    {
        if (!Game->BasicDialogs->IsDialogShown()) return;
        CGameMenuFrame* const frame = Game->BasicDialogs->Dialogs->GetCurrentFrame();
        const auto* const message = FindNamed<CControlLabel>(frame, "LabelMessage");
        // The text is noted before a button is pressed, because pressing may already bring up the
        // next page.
        if (message) Messages.push_back(ToUtf8(message->GetText()));
        const bool isRefused = message && message->GetText() == u"You are not connected to the Internet.";
        for (const char* const name : { isRefused ? "ButtonNo" : "ButtonYes", "ButtonOk" }) {
            CControlBase* const button = FindControlByName(frame, name);
            // The first button that exists and is visible is pressed, and no other. A plain
            // message has no ButtonYes and so gets ButtonOk.
            if (button && button->GetIsVisible()) return button->OnAction();
        }
    }

    void LeaveAccountAndSignInAs(const std::string& login)
    {
        LeaveAccountAndSignInAs(login, "<c><l>" + login + "</l><s>S2</s></c>");
    }
    void LeaveAccountAndSignInAs(const std::string& login, const std::string& welcome)
    {
        // The login has to be gone from the profile right after this action, while the sign-out
        // may still go on in the background. The new sign-in is asked for without waiting.
        Menus->RunAction("MenuProfile_OnDisconnectAccountConfirmed");
        Server.Answers["Connect"] = welcome;
        const auto& account = Game->Game.Profile->EnsureAccountSettings();
        EXPECT_EQ(account.OnlineLogin, "");
        Menus->MenuResult = EMenuResult::PlayOnInternet;
        // A connection alone is not enough, as it may still be the one of the former account. The
        // profile must have the new login as well.
        for (int i = 0; i < 10000 && !(Client->IsConnected && account.OnlineLogin == login); ++i) {
            PerformWebTransfers(1);
            Frame();
            AnswerMessages();
        }
        EXPECT_EQ(account.OnlineLogin, login);
        EXPECT_TRUE(Client->IsConnected);
    }

    // Has to stay before Port, which reads its port number: members are made in the order in which
    // they are declared.
    CStandInMasterServer Server;
    // `Port` is set first, because clients read the port when they are made.
    const u32 Port = CNetMasterServer::s_FirstRequestPort = Server.Web.Port;
    const CMwNodRef<COnlineApp> Game = new COnlineApp;
    const CMwNodRef<CGameCtnMasterServer> Client = new CGameCtnMasterServer;
    const CMwNodRef<CGameCtnMenusDrovaSphere> Menus = new CGameCtnMenusDrovaSphere;
    std::vector<std::string> Messages; // the messages that were answered
};
struct OnlineStart : testing::Test, SOnlineProgram {
    // Leaves one player at this machine, who has last used the account `login` at the server `path`.
    void SavePlayer(const char16_t* name, const char* login, const char* path, bool hasLeftAccount = false)
    {
        const CMwNodRef<CGamePlayerProfile> profile = CreatePlayerProfile(*Game, name);
        profile->AccountSettings->SetAccount(login);
        profile->AccountSettings->LastUsedMSAddress = "127.0.0.1";
        profile->AccountSettings->LastUsedMSPath = path;
        // The account is removed after its server was set, as happens when a player has used it
        // and then left it.
        if (hasLeftAccount) RemoveAccountFromProfile(*profile);
        ASSERT_TRUE(SavePlayerProfile(*profile));
        // With an empty list, the start has to read the profile from its file, as after a real
        // start.
        Game->PlayerProfiles.clear();
        Config->ProfileEnableMulti = false;
    }
};

} // namespace

// The player claims to be new here, but then signs in to the account of a known profile.
TEST_F(OnlineStart, SelectsTheProfileOfTheSignedInAccount)
{
    for (const char16_t* const name : { u"Anna", u"Eve" }) {
        const CMwNodRef<CGamePlayerProfile> profile = CreatePlayerProfile(*Game, name);
        // Anna's profile alone has an account. Both profiles remember a server where nobody
        // answers, which must not become the place to sign in.
        if (name[0] == u'A') profile->AccountSettings->OnlineLogin = "ann";
        profile->AccountSettings->LastUsedMSAddress = "127.0.0.2";
        profile->AccountSettings->LastUsedMSPath = "/gone";
        ASSERT_TRUE(SavePlayerProfile(*profile));
    }
    Game->PlayerProfiles.clear();
    Server.Answers["Connect"] = "<c><l>ann</l><s>S1</s><ch><d>chat</d></ch><mail><i><f>eve</f></i></mail></c>";
    GoToMainMenu();
    // Which profile belongs to the account is known only from the answer to "Connect". The letter,
    // the chat domain and the password, which came with the same sign-in, have to be in this
    // profile, too.
    EXPECT_EQ(Game->Game.Profile->ProfileName, "anna");
    EXPECT_EQ(Client->Servers.back().Address, "127.0.0.1") << "the search begins here, and not at an old server";
    const auto& account = Game->Game.Profile->EnsureAccountSettings();
    EXPECT_EQ(account.InboxMessages.size(), 1u);
    EXPECT_EQ(account.ChatDomain, "chat");
    EXPECT_TRUE(account.MatchesPassword("secret"));
    EXPECT_EQ(account.LastUsedMSAddress, "127.0.0.1") << "the old server must not get this password";
}

TEST_F(OnlineStart, NewPlayerDoesNotReplaceTheLastProfile)
{
    for (const char16_t* const name : { u"Eve", u"Joe" }) SavePlayerProfile(*CreatePlayerProfile(*Game, name));
    Game->PlayerProfiles.clear();
    Game->RemovesOne = true;
    Server.Answers["Connect"] = "<c><l>ann</l><s>S1</s></c>";
    GoToMainMenu();
    // Of Eve and Joe one is removed, and the new player is added, which gives two again. If the
    // new player took over the last profile, there would be one.
    ASSERT_EQ(Game->PlayerProfiles.size(), 2u);
    EXPECT_EQ(Game->Game.Profile->EnsureAccountSettings().OnlineLogin, "ann");
}

// A new player who wants no account only has to tell a name.
TEST_F(OnlineStart, NewPlayerCanStartWithoutAnAccount)
{
    SavePlayerProfile(*CreatePlayerProfile(*Game, u"Eve"));
    Game->PlayerProfiles.clear();
    Game->StaysOffline = true;
    GoToMainMenu();
    EXPECT_EQ(Game->Choices, 1);
    // Eve's profile stays, and the new one is added to it. The single choice shows that the player
    // is not asked again after refusing an account.
    EXPECT_EQ(Game->PlayerProfiles.size(), 2u);
    EXPECT_EQ(Game->Game.Profile->ProfileName, "ann");
}

TEST_F(OnlineStart, KeepsANewAccountWithoutASignIn)
{
    Game->HasNoAccount = true;
    Menus->Dialogs = NewMenu("FrameDialogOnlineAccount: Button ButtonOk\n"
                             "FrameDialogOnlineAccountPersonnal: Button ButtonOk\n"
                             "FrameDialogOnlineAccountInfo: Button ButtonOk");
    Server.Answers["CheckLogin"] = "<c/>";
    // The server returns the login "eve", although the form was filled in with another one. The
    // profile has to keep what the server has returned, even though the player then cancels the
    // sign-in.
    Server.Answers["Subscribe"] = "<c><l>eve</l></c>";
    GoToMainMenu();
    LoadPlayerProfiles(*Game); // loads the profiles anew, as the program does at its next start
    ASSERT_EQ(Game->PlayerProfiles.size(), 1u);
    EXPECT_EQ(Game->PlayerProfiles[0]->EnsureAccountSettings().OnlineLogin, "eve");
}

TEST_F(OnlineStart, AsksAgainAfterTheNewAccountFormIsCancelled)
{
    Game->TriesNewOne = true;
    // The page has no ButtonOk, so FillInAccount can only cancel it. The flag is used up by then,
    // and the second question leads to a usual sign-in.
    Menus->Dialogs = NewMenu("FrameDialogOnlineAccount: Button ButtonCancel");
    GoToMainMenu();
    EXPECT_TRUE(Client->IsConnected);
    EXPECT_EQ(Game->Game.Profile->EnsureAccountSettings().OnlineLogin, "ann");
}

// Each line is a page, with its name before the colon and its controls after it. Which of the two
// is shown tells a question from a plain message.
constexpr const char* kQuestions = "FrameMessage: Label LabelMessage, Button ButtonOk\n"
                                   "FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo";

TEST_F(OnlineStart, PlayerCanSwitchFromADeletedAccount)
{
    Game->BasicDialogs->Dialogs = NewMenu(kQuestions);
    const CMwNodRef<CGamePlayerProfile> profile = CreatePlayerProfile(*Game, u"Ann");
    profile->AccountSettings->OnlineLogin = "ann";
    ASSERT_TRUE(SavePlayerProfile(*profile));
    Game->PlayerProfiles.clear();
    Config->ProfileEnableMulti = false;
    // The refusal must not keep the player from the main menu, where the switch to another account
    // begins.
    Server.Answers["Connect"] = "<e><v>7</v><m>Unknown login</m></e>";
    GoToMainMenu();
    EXPECT_FALSE(Client->IsConnected);
    LeaveAccountAndSignInAs("eve");
}

TEST_F(OnlineStart, PlayerCanSwitchAccounts)
{
    Game->BasicDialogs->Dialogs = NewMenu(kQuestions);
    GoToMainMenu();
    EXPECT_TRUE(Client->IsConnected);
    Server.TakeRequests();
    LeaveAccountAndSignInAs("eve");
    const std::vector<std::string> names = Server.TakeRequestNames();
    // The upload belongs to the sign-out of the first account. None would mean that the new
    // sign-in has stopped it, and two that it was begun again.
    EXPECT_EQ(std::ranges::count(names, "UpdateOnlineProfile"), 1) << "the sign-out that has begun goes on";
}

// Otherwise, the next player at this machine would still use the account, and could spend its money.
TEST_F(OnlineStart, DisconnectingTheAccountSignsOut)
{
    // The client is watched, and not the profile, because the profile loses its login at once,
    // while the session ends with the last request.
    GoToMainMenu();
    Server.TakeRequests();
    Menus->RunAction("MenuProfile_OnDisconnectAccountConfirmed");
    for (int i = 0; i < 1000 && Client->IsConnected; ++i) {
        PerformWebTransfers(1);
        Frame();
    }
    EXPECT_FALSE(Client->IsConnected);
    EXPECT_EQ(Server.TakeRequestNames().back(), "Disconnect");
}

// The settings file names the server of another player. Ann forgets her password, mistypes the new one, and later types
// the right one.
TEST_F(OnlineStart, AsksTheServerOfTheAccountForANewPassword)
{
    const CScopedValue address(CNetMasterServer::s_DefaultAddress, CFastString("127.0.0.1")),
        path(CNetMasterServer::s_DefaultPath, CFastString("/online_game"));
    Game->BasicDialogs->Dialogs = NewMenu(kQuestions);
    SavePlayer(u"Ann", "ann", "/of_ann");
    Game->Forgets = true;
    Server.Answers["MailAccount"] = "<c/>";
    Server.Answers["OpenSession"] = "<c><k>AAAAAAAAAAAAAAAAAAAAAA==</k></c>";
    // The mistyped password: the first sign-in is refused after OpenSession has already handed out
    // a key. The next attempt must not sign its own OpenSession with that key.
    Server.Answers["Connect"] = "<e><v>8</v><m>Wrong password</m></e>";
    GoToMainMenu();
    Server.Answers["Connect"] = "<c><l>ann</l><s>S1</s></c>";
    Menus->MenuResult = EMenuResult::PlayOnInternet;
    for (int i = 0; i < 10000 && !Client->IsConnected; ++i) {
        PerformWebTransfers(1);
        Frame();
        AnswerMessages();
    }
    EXPECT_TRUE(Client->IsConnected);
    int mails = 0;
    const std::vector<std::string> requests = Server.Web.TakeRequests();
    // The first request to the server of the account must be the one for its parameters. Those of
    // the default server do not count for it.
    const auto first =
        std::ranges::find_if(requests, [](const auto& each) { return each.starts_with("POST /of_ann/"); });
    ASSERT_NE(first, requests.end());
    EXPECT_NE(first->find("GetConnectionAndGameParams"), first->npos) << "it has its own limits for passwords";
    for (const std::string& request : requests) {
        // A found text adds 1 and any other adds 0, so the sum counts the mails that were asked
        // for. More than one would mean that the player gets several new passwords.
        mails += request.find("ann@home") != request.npos;
        if (request.find("<name>OpenSession<") != request.npos)
            EXPECT_EQ(request.find("<auth>"), request.npos) << "signed with the key of the refused sign-in";
        // Neither the mail address nor the password may get to /online_game, although the settings
        // name that server.
        if (request.find("ann@home") != request.npos || request.find("secret") != request.npos)
            EXPECT_TRUE(request.starts_with("POST /of_ann/")) << request;
    }
    EXPECT_EQ(mails, 1);
}

// The player has left an account, and has forgotten the password of another one.
TEST_F(OnlineStart, TheFormerServerIsNotAskedForThePasswordOfAnotherAccount)
{
    const CScopedValue address(CNetMasterServer::s_DefaultAddress, CFastString("127.0.0.1")),
        path(CNetMasterServer::s_DefaultPath, CFastString("/online_game"));
    Game->BasicDialogs->Dialogs = NewMenu(kQuestions);
    // Eve's profile still remembers /of_eve, but without an account. The login in question is
    // another one, so the default server is the right place to ask.
    SavePlayer(u"Eve", "eve", "/of_eve", true);
    Game->Forgets = true;
    Server.Answers["MailAccount"] = "<c/>";
    GoToMainMenu();
    EXPECT_TRUE(Client->IsConnected);
    const std::vector<std::string> requests = Server.Web.TakeRequests();
    const auto mail =
        std::ranges::find_if(requests, [](const auto& each) { return each.find("ann@home") != each.npos; });
    ASSERT_NE(mail, requests.end());
    EXPECT_TRUE(mail->starts_with("POST /online_game/")) << *mail;
}

// The command line names Ann's account. Bob keeps his own one, and has forgotten its password.
TEST_F(OnlineStart, WhoKeepsAnAccountStaysAtItsServer)
{
    const CScopedValue address(CNetMasterServer::s_DefaultAddress, CFastString("127.0.0.1")),
        path(CNetMasterServer::s_DefaultPath, CFastString("/online_game"));
    Game->BasicDialogs->Dialogs = NewMenu(kQuestions);
    SavePlayer(u"Bob", "bob", "/of_bob");
    Server.Answers["MailAccount"] = "<c/>";
    Game->Start();
    std::string mail;
    // The loop ends with the first request that contains the mail address. It does not use
    // GoToMainMenu, since the answer to the question has to be No here.
    for (int i = 0; i < 10000 && mail.empty(); ++i) {
        PerformWebTransfers(1);
        Frame();
        CControlBase* const no = FindControlByName(Game->BasicDialogs->Dialogs->GetCurrentFrame(), "ButtonNo");
        // The flag is set before the button is pressed, because the press may lead straight to the
        // dialog that reads it.
        if (no && Game->BasicDialogs->IsDialogShown()) Game->Forgets = true, no->OnAction();
        for (const std::string& request : Server.Web.TakeRequests())
            if (request.find("ann@home") != request.npos) mail = request;
    }
    EXPECT_TRUE(mail.starts_with("POST /of_bob/")) << mail;
}

// The line is dead, so that the sign-out takes minutes.
TEST_F(OnlineStart, PlayerNeedNotWaitForASlowSignOut)
{
    Game->BasicDialogs->Dialogs =
        NewMenu((std::string(kQuestions) + "\nFrameWaitMessage: Label LabelMessage, Button ButtonAbort").c_str());
    GoToMainMenu();
    ASSERT_TRUE(Client->IsConnected);
    Server.Mischief["Disconnect"] = CStandInMasterServer::Silence;
    Menus->RunAction("MenuProfile_OnDisconnectAccountConfirmed");
    AnswerMessages();
    Menus->MenuResult = EMenuResult::PlayOnInternet;
    bool isCancelled = false;
    const auto isBack = [&] {
        // The main menu is also shown before the wait begins. Therefore, being back counts only
        // after the wait was cancelled.
        return isCancelled && Menus->Menus->IsDisplayed && !Game->BasicDialogs->IsDialogShown();
    };
    for (int i = 0; i < 1000 && !isBack(); ++i) {
        PerformWebTransfers(1);
        Frame();
        // The waiting page is cancelled as soon as it shows up. Other messages on the way are
        // answered as usual.
        CControlBase* const cancel = FindControlByName(Game->BasicDialogs->Dialogs->GetCurrentFrame(), "ButtonAbort");
        if (Game->BasicDialogs->IsDialogShown() && cancel)
            isCancelled = true, cancel->OnAction();
        else
            AnswerMessages();
    }
    EXPECT_TRUE(isBack());
    EXPECT_TRUE(Client->IsConnected) << "signing out goes on";
}

TEST_F(OnlineStart, ShowsThePlayerAsConnected)
{
    Server.Answers["GetOnlineProfile"] = "<c><nn>Annabelle</nn><z>World|Europe|France</z></c>";
    Game->CommandLine.Options.push_back({ "/nickname", u"$fff " }); // does not count, because nobody could see it
    GoToMainMenu();
    const std::vector<std::string> expected{
        "GetConnectionAndGameParams", "OpenSession", "Connect", "GetLeagues", "GetOnlineProfile",
        "ConfirmBuddiesAndGroups"
    };
    std::vector<std::string> names = Server.TakeRequestNames();
    // Other requests may come in between, but the six expected ones have to keep their order. A
    // repeated one among them would fail the test as well.
    std::erase_if(names, [&](const std::string& name) { return std::ranges::find(expected, name) == expected.end(); });
    EXPECT_EQ(names, expected);
    EXPECT_TRUE(Game->Game.IsConnectedToMasterServer);
    EXPECT_EQ(Game->Game.LocalPlayer->GetLogin(), "ann");
    EXPECT_EQ(Game->Game.LocalPlayer->Name, u"Annabelle");
    EXPECT_EQ(Game->Game.LocalPlayer->ZonePath, u"World|Europe|France");
    EXPECT_TRUE(Game->Game.Profile->HasOnlineAccount());
}

// The name of the command line wins over the name of the account, which the server gives as
// Annabelle.
TEST_F(OnlineStart, TakesTheNameOfTheCommandLine)
{
    Server.Answers["GetOnlineProfile"] = "<c><nn>Annabelle</nn></c>";
    Game->CommandLine.Options.push_back({ "/nickname", u"Bea" });
    GoToMainMenu();
    EXPECT_TRUE(Game->Game.IsConnectedToMasterServer);
    EXPECT_EQ(Game->Game.LocalPlayer->Name, u"Bea");
}

TEST_F(OnlineStart, OffersNoConnectionWithoutAMasterServer)
{
    Game->BasicDialogs->Dialogs = NewMenu(kQuestions);
    // With no server in the list there is nothing to sign in to, so the program gets to its menu
    // without one.
    Client->Servers.clear();
    GoToMainMenu();
    Menus->MenuResult = EMenuResult::Online;
    // No web transfers are run here, because the message has to appear without any server being
    // asked.
    for (int i = 0; i < 10 && !Game->BasicDialogs->IsDialogShown(); ++i) Frame();
    ASSERT_TRUE(Game->BasicDialogs->IsDialogShown());
    // The menu offers both kinds of pages, so this fails if the player is asked something that has
    // no useful answer.
    EXPECT_EQ(Game->BasicDialogs->Dialogs->GetCurrentFrame()->GetIdName(), "FrameMessage") << "and not a question";
}

namespace {

// A player who has an account signs in from the menus, after another player or as the first one of the day. Describe
// tells what this player then finds, and what the servers were asked.
struct SSecondPlayer : SOnlineProgram {
    // With isFirst, the sign-in of ann is refused, and eve is the first to get in. Otherwise ann
    // signs in, opens a page, joins a group, gets a rank and a new password, so that there is
    // something to leave behind. After this, both cases take the same steps.
    explicit SSecondPlayer(bool isFirst)
    {
        Game->BasicDialogs->Dialogs = NewMenu(kQuestions);
        Game->CommandLine.Options.push_back({ "/nickname", u"First" });
        Config->ProfileEnableMulti = false;
        const CMwNodRef<CGamePlayerProfile> profile = CreatePlayerProfile(*Game, u"Ann");
        profile->AccountSettings->OnlineLogin = "ann";
        EXPECT_TRUE(SavePlayerProfile(*profile));
        Game->PlayerProfiles.clear();
        Server.Answers["Connect"] = isFirst ? "<e><v>7</v><m>Unknown login</m></e>" : GetWelcome("ann");
        Server.Answers["GetSubscribedGroups"] = "<c><z><i><n>Rocks</n></i></z></c>";
        GoToMainMenu();
        if (!isFirst) {
            // The answer of the site sets a cookie. It has to be gone when eve opens the same page
            // below.
            Open("/mine");
            EXPECT_EQ(Client->SubscribedGroupsManager->GetLeagues().size(), 1u);
            Game->Game.LocalPlayer->Ladder.LadderRank = 7;
            Run(CommitMenuProfileRemoteData(*Game, { .NewPassword = "tulips", .HaveAccountPartsChanged = true }));
        }
        Game->Game.Profile->EnsureAccountSettings().SetNickName(u"Changed since");
        // What was asked and shown up to here is dropped, since it differs between the two cases.
        // The description is to cover eve's time alone.
        Server.TakeRequests();
        Site.TakeRequests();
        Messages.clear();
        // Eve is in no group, so a count of 1 in the description would be the group of ann.
        Server.Answers["GetSubscribedGroups"] = "<c/>";
        // A chunk with key bindings is put online for eve. The description says whether it has
        // reached the profile, to show that her own data does arrive.
        const CMwNodRef<CGamePlayerProfileChunk_InputBindingsConfig> keys(
            new CGamePlayerProfileChunk_InputBindingsConfig);
        keys->ChunkName = "PlaygroundCommonBase";
        keys->Config = Game->Game.Profile->GetInputBindings(keys->ChunkName, true);
        Server.Answers["GetOnlineProfile"] = "<c><rc>-1</rc><k>" + PutOnline(Server, *keys, 9) + "</k></c>";
        LeaveAccountAndSignInAs("eve", GetWelcome("eve"));
        // Gives the requests that follow a sign-in the time to be sent and answered before the
        // page is opened.
        Live(200);
        Open("/mine");
    }
    // The greeting and the news contain the login, so that a leftover can be told from eve's own.
    // Ann alone gets a start page, and a request for /start in eve's time would thus come from
    // ann's session.
    std::string GetWelcome(const std::string& login) const
    {
        return "<c><l>" + login + "</l><s>S1</s><m2>Hello, " + login +
               "!</m2><nv><i><n>OnlineProfileChunks</n><v>1</v></i>" +
               "<i><n>Groups</n><v>1</v></i><i><n>TavokLiveFrame</n><t>news of " + login + "</t></i></nv>" +
               (login == "ann" ? "<page><u>" + Site.GetUrl() + "/start</u></page>" : "") + "</c>";
    }
    void Live(u32 frames)
    {
        while (frames-- > 0) {
            PerformWebTransfers(1);
            Frame();
            AnswerMessages();
        }
    }
    // The routine may wait for a web transfer, and those are run by Live, so one frame of the
    // program follows each step.
    template <class T> void Run(T routine)
    {
        while (routine.Resume()) Live(1);
    }
    void Open(const std::string& page)
    {
        Run(GetSession(*Game)->WebResources->GetDrovaNetResource({ .Url = FromUtf8(Site.GetUrl() + page) }));
    }
    // Puts everything that could differ into one text, so that a single comparison covers it and a
    // failure shows the difference. It takes the requests from both servers, so a second call
    // would find none.
    std::string Describe()
    {
        std::string text = "Messages:";
        for (const std::string& message : Messages)
            if (message != "Please wait...") text += "\n  " + message;
        text += "\nAsked:";
        // These requests are left out of the description, as they do not tell one player from
        // another.
        const std::set<std::string> ofNobody{ "GetConnectionAndGameParams", "GetLeagues", "LiveUpdate", "Disconnect" };
        // The set sorts the names and drops repetitions. How often or in which order something was
        // asked thus makes no difference, but a new kind of request does.
        std::set<std::string> asked;
        for (const CStandInMasterServer::SReceivedRequest& each : Server.TakeRequests())
            if (!ofNobody.contains(each.Name))
                asked.insert(each.Name + (each.Body.find("<pw") != each.Body.npos ? " with a password" : ""));
        for (const std::string& each : asked) text += "\n  " + each;
        text += "\nPages:";
        // The search begins after "GET /", so it finds the space behind the path: "GET /mine
        // HTTP/1.1" becomes "GET /mine".
        for (const std::string& request : Site.TakeRequests())
            text += "\n  " + request.substr(0, request.find(' ', 5)) +
                    (request.find("Cookie:") != request.npos ? " with a cookie" : "");
        const CGamePlayerInfo& player = *Game->Game.LocalPlayer;
        const CMwNodRef<CInputBindingsConfig> keys =
            Game->Game.Profile->GetInputBindings("PlaygroundCommonBase", false);
        return text + "\nNews: " + ToUtf8(Member<CFastStringInt>(*Game->SystemOverlay, "TavokLiveSubPageUrl")) +
               "\nPlayer: " + player.GetLogin() + ", " + ToUtf8(player.Name) + ", " +
               std::to_string(player.Ladder.LadderRank) +
               "\nGroups: " + std::to_string(Client->SubscribedGroupsManager->GetLeagues().size()) +
               "\nKeys: " + (keys->GetAction(0) ? "yes" : "no");
    }

    // Every answer sets a cookie, and the site does not look at the request. Whether a cookie was
    // sent is read from the request later on.
    CScriptedWebServer Site{ [](const std::string&) {
        return WebAnswer("200 OK", "<drovalink><timeout>3600</timeout></drovalink>", "Set-Cookie: who=1; path=/\r\n");
    } };
};

} // namespace

TEST(Accounts, SecondAccountGetsNothingOfTheFirst)
{
    // The first program is gone at the end of this line, before the second one is made. They must
    // not live at the same time, because they share the static port.
    const std::string asTheFirst = SSecondPlayer(true).Describe();
    EXPECT_EQ(SSecondPlayer(false).Describe(), asTheFirst);
    // Two descriptions that lack everything would be equal, too. These parts prove that eve really
    // got her greeting, page, news, name and keys.
    for (const char* const own : { "Hello, eve!", "GET /mine", "News: news of eve", "eve, Changed since", "Keys: yes" })
        EXPECT_NE(asTheFirst.find(own), std::string::npos) << own << " is missing in\n" << asTheFirst;
}
