/*
 * Tests the main loop from the start of the program to the menus and back, with a scripted game in
 * place of a player. A test passes `Open` the results that the menus shall report, whether the
 * game is a server, and a function that prepares profiles, command line and dialogs. Then frames
 * pass, and the test compares the log of states and the counters of the menus, the profile chooser
 * and the sign-in with what it expects. Loops that answer dialogs stop after 300 frames, so a
 * start that hangs fails instead of running forever.
 */
#include "control/label.h"
#include "control/lookup.h"
#include "game/application/profiles/profiles.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/campaign.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "tests/menus.h"
#include "tests/scripted_game.h"

#include <gtest/gtest.h>

namespace {

struct MainLoop : testing::Test, SScriptedGame {};

} // namespace

TEST_F(MainLoop, DoesWhatTheMenusWant)
{
    const struct {
        // A plain number, so that a value without an enumerator, such as 99, can be tried too.
        u32 Result;
        const char* States; // the states after the main menu
    } cases[] = {
        { 3, " 11 2" }, // WatchReplays: without a chosen replay, the main menu comes back
        { 4, " 16 2" },      { 6, " 13 2" },      { 7, " 14 2" }, { 8, " 15 2" },
        { 9, " 4" },         { 1, " 5 5 12 2" }, // 1 is PlayMap: no map was chosen
        { 2, " 2" },                             // MakeMap: no environment was chosen
        { 17, " 5 5 12 2" }, { 41, " 5 5 12 2" }, { 12, " 2" },   { 29, " 2" },
        { 32, " 2" },        { 33, " 256" }, // 33 is PlayInLan, 256 is kNetMenus: the player looks for a server
        { 39, " 256" },      { 45, " 2" },        { 56, " 2" },   { 99, " 2" }, // 99 is no EMenuResult
    };
    for (const auto& [result, states] : cases) {
        SCOPED_TRACE(result);
        Open({ EMenuResult(result) });
        Play();
        EXPECT_EQ(Flow->States, CFastString("0 1 2") + states);
        // Only result 9 quits the game, so the count must be 1 there and 0 in the other cases.
        EXPECT_EQ(Game->TerminateCount, result == 9);
        // A log that ends in the main menu means a second visit to the menus. The space in " 2"
        // keeps states such as 12 from matching. After " 4" or " 256" the game stays where it is.
        EXPECT_EQ(Menus->VisitCount, Flow->States.ends_with(" 2") ? 2u : 1u);
    }
}

TEST_F(MainLoop, EachPlayerOfThisMachineTakesOneSeat)
{
    Open({ EMenuResult::SeatAtScreen, EMenuResult::SeatAtScreen }, false, [&] {
        // Ann is the only profile, so both results ask for a seat for the same player.
        SavePlayerProfile(*CreatePlayerProfile(*Game, u"Ann"));
        Game->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk");
    });
    Play();
    // The first seat is granted and leads back to the menus. The second result opens the message,
    // which nobody closes, so there is no third visit.
    EXPECT_EQ(Menus->VisitCount, 2u);
    ASSERT_TRUE(Game->BasicDialogs->IsDialogShown());
    const auto* const message =
        FindNamed<CControlLabel>(Game->BasicDialogs->Dialogs->GetCurrentFrame(), "LabelMessage");
    EXPECT_EQ(message->GetText(), u"Player already selected!");
}

// A link names a map of a campaign. The map is played as part of that campaign.
TEST_F(MainLoop, ALinkToACampaignMapSelectsItsCampaign)
{
    const CMwNodRef<CGameCtnCampaign> campaign = new CGameCtnCampaign;
    const CMwNodRef<CGameCtnChallengeInfo> map = new CGameCtnChallengeInfo;
    // The same name as the last text of the link below, by which the map is found.
    map->MapIdent.Id = CMwId("Oasis");
    map->Unlocked = true;
    campaign->AddChallengeGroup();
    campaign->GetGroup(0)->AddChallenge(*map, false);
    Open({ EMenuResult::TryCampaignMap }, false, [&] {
        Flow->OnStarted = [&] {
            // The first campaign is empty, so the search has to go on to the second one.
            Game->OfficialCampaigns = { new CGameCtnCampaign, campaign };
            Game->RunningAction = { .Kind = SGamePendingAction::TryCampaignMap, .Texts = { "", "ann", "Oasis" } };
        };
    });
    Play();
    EXPECT_EQ(Flow->States, "0 1 2 15 5 5 12 2") << "its file is not here";
    // The campaign is selected even though the map could not be played.
    EXPECT_EQ(Game->CurrentCampaign.Get(), campaign.Get());
}

TEST_F(MainLoop, GoesOnAfterAnError)
{
    Open({ EMenuResult(99), EMenuResult(99) });
    Menus->ThrowsAt = 2;
    Play();
    // There are four visits to the menus: the first returns 99, the second throws, the third
    // returns the other 99, and the fourth waits. The error thus costs one visit, but no result.
    EXPECT_EQ(Flow->States, "0 1 2 2 2 2");
    EXPECT_NE(Lines.Text.find("Back to the main menu after an error: a page is broken\n"), CFastString::npos);
}

// Nobody sits before a server, so it comes to its menus without a question, even if it has no saved profile and no
// network.
TEST_F(MainLoop, AServerComesToItsMenusByItself)
{
    Open({}, true);
    Play();
    EXPECT_EQ(Flow->States, "0 1 2");
    ASSERT_TRUE(Game->Game.Profile);
    // The server made this profile for itself, so it must not be written to the disk.
    EXPECT_TRUE(Game->Game.Profile->NoSave);
    EXPECT_FALSE(Game->BasicDialogs->IsDialogShown());
}

// A server tries again and again to sign in, because after a power cut it can be up before its router.
TEST_F(MainLoop, AServerSignsInOnceTheInternetAnswers)
{
    Open({}, true, [&] {
        const auto ann = CreatePlayerProfile(*Game, u"Ann");
        ann->EnsureAccountSettings().OnlineLogin = "ann";
        ann->EnsureAccountSettings().SetPassword("secret");
        // With a remembered password the server can sign in without asking anybody.
        ann->EnsureAccountSettings().RememberOnlinePassword = true;
        SavePlayerProfile(*ann);
    });
    Play();
    // Each frame now moves the clock on by a large fixed step, so that the pauses between two
    // attempts pass within a few frames.
    Core->SetFixedStep(true, 1000);
    Frames(200);
    // The attempts so far found no internet, so none of them got as far as identifying the
    // account.
    EXPECT_EQ(Flow->IdentifyCount, 0u);
    Flow->Internet = CLoggingFlow::EInternet::Answers;
    Game->Game.MasterServer->IsConnected = true;
    Frames(70);
    // Exactly one: the attempts stop after the first success, although more frames follow.
    EXPECT_EQ(Flow->IdentifyCount, 1u);
    EXPECT_TRUE(Game->Game.Profile->HasOnlineAccount() && Game->Game.Profile->NoSave) << "it belongs to the owner";
    // Signing in runs beside the menus and does not restart them.
    EXPECT_EQ(Menus->VisitCount, 1u);
}

TEST_F(MainLoop, ANewPlayerMayRefuseTheAccountOfTheCommandLine)
{
    Open({}, false, [&] {
        // A login without a password, on a machine without profiles. The start must reach the main
        // menu nevertheless.
        Game->CommandLine.Options = { { "/login", u"bob" } };
        Flow->Internet = CLoggingFlow::EInternet::Answers;
    });
    Play();
    EXPECT_EQ(Flow->States, "0 1 2");
}

TEST_F(MainLoop, ANewProfileIsKeptIfSigningInFails)
{
    Open({}, false, [&] {
        Game->CommandLine.Options = { { "/login", u"bob" }, { "/password", u"secret" } };
        // The fault comes only after the sign-in has begun, which the count of 1 below confirms.
        // By then the new profile exists and must survive.
        Flow->Internet = CLoggingFlow::EInternet::BreaksLater;
    });
    Play();
    EXPECT_EQ(Flow->IdentifyCount, 1u);
    ASSERT_TRUE(Game->Game.Profile);
    EXPECT_FALSE(Game->Game.Profile->NoSave);
}

TEST_F(MainLoop, OpensTheMapThatTheProgramIsStartedWith)
{
    const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
    map->OnCreate();
    CSystemFid& file = *CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(u"Maps\\Mine.Map.Kvz");
    // The file has to exist before the game opens, because the command line refers to it by its
    // full path.
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(file, *map));
    Open({}, false, [&] {
        Menus->Menus = NewMenu("FrameMain:");
        // The path stands among the options as a name without a value. The option before it shows
        // that it need not come first.
        Game->CommandLine.Options = { { "/silent", u"" }, { ToUtf8(file.GetFullFileName()), u"" } };
    });
    Play();
    Frames(5);
    // The map is not started on the spot. It waits as a pending action, the same kind that a
    // downloaded map gets.
    ASSERT_EQ(Game->PendingDrovaCodeActions.size(), 1u);
    EXPECT_EQ(Game->PendingDrovaCodeActions[0].Kind, SGamePendingAction::PlayDownloadedMap);
}

// The command line names the account of another player of this machine. The player gets a single message about this,
// and may sign in to another account. A server, where nobody could answer, only logs the message.
TEST_F(MainLoop, WarnsOnceIfTheAccountBelongsToAnotherPlayer)
{
    // Used twice, for a player and for a server. Ann owns the account "ann", while the command
    // line combines Bob's profile with that account.
    const auto prepare = [&] {
        Game->CommandLine.Options = { { "/profile", u"Bob" }, { "/login", u"ann" }, { "/password", u"secret" } };
        Flow->Internet = CLoggingFlow::EInternet::Answers;
        for (const char16_t* const name : { u"Ann", u"Bob" }) {
            const auto player = CreatePlayerProfile(*Game, name);
            // The profile created as "Ann" has the `ProfileName` "ann", in lower case.
            if (player->ProfileName == "ann") player->EnsureAccountSettings().OnlineLogin = "ann";
            SavePlayerProfile(*player);
        }
        Game->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk");
    };
    Open({}, false, prepare);
    u32 messageCount = 0;
    for (int i = 0; i < 300 && Menus->VisitCount == 0; ++i) {
        Frame();
        if (!Game->BasicDialogs->IsDialogShown()) continue;
        ++messageCount;
        // Each message is closed in the frame in which it is seen, so the counter counts messages
        // and not frames.
        FindControlByName(Game->BasicDialogs->Dialogs->GetCurrentFrame(), "ButtonOk")->OnAction();
    }
    EXPECT_EQ(messageCount, 1u);
    EXPECT_EQ(Menus->VisitCount, 1u);
    const CFastString message = "The account 'ann' is already used by the profile 'Ann'.";
    // The player has read the message in a dialog, so it must not be in the log.
    EXPECT_EQ(Lines.Text.find(message), message.npos);
    Open({}, true, prepare);
    Play();
    Core->SetFixedStep(true, 1000);
    Frames(200);
    const size_t at = Lines.Text.find(message);
    // The first and the last place of the text are the same, so it was logged once, however often
    // the server tried to sign in during the 200 frames.
    EXPECT_TRUE(at != message.npos && at == Lines.Text.rfind(message)) << Lines.Text;
}

// The command line names a profile, and the login of another account.
TEST_F(MainLoop, AProfileKeepsItsAccountUnlessThePlayerWantsAnother)
{
    for (const bool isServer : { false, true }) {
        SCOPED_TRACE(isServer);
        Open({}, isServer, [&] {
            Game->CommandLine.Options = { { "/profile", u"Ann" }, { "/login", u"hall" }, { "/password", u"secret" } };
            Flow->Internet = CLoggingFlow::EInternet::Answers;
            LoadPlayerProfiles(*Game);
            // The second round finds the profile that the first one saved. Creating it again would
            // leave two of the same name.
            if (Game->PlayerProfiles.empty())
                CreatePlayerProfile(*Game, u"Ann")->EnsureAccountSettings().OnlineLogin = "ann";
            SavePlayerProfile(*Game->PlayerProfiles[0]);
            Game->BasicDialogs->Dialogs =
                NewMenu("FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo");
        });
        std::string asked;
        for (int i = 0; i < 300 && Menus->VisitCount == 0; ++i) {
            Frame();
            if (!Game->BasicDialogs->IsDialogShown()) continue;
            CGameMenuFrame* const frame = Game->BasicDialogs->Dialogs->GetCurrentFrame();
            asked += ToUtf8(FindNamed<CControlLabel>(frame, "LabelMessage")->GetText()) + '\n';
            FindControlByName(frame, "ButtonNo")->OnAction();
        }
        // Only a player is asked. The check looks at the beginning alone, because other questions
        // may follow the "No".
        EXPECT_EQ(asked.starts_with("Are you sure you want to change your current account?\n"), !isServer) << asked;
        // The player's "No" leaves a profile that can be saved as before. The server asks nobody
        // and uses the other account, but never writes this to the profile.
        EXPECT_EQ(Game->Game.Profile->NoSave, isServer) << "a server leaves the player's profile as it is";
    }
}

TEST_F(MainLoop, CancellingANewProfileLeadsBackToTheChooser)
{
    Open({}, false, [&] {
        for (const char16_t* const name : { u"Ann", u"Bob" }) SavePlayerProfile(*CreatePlayerProfile(*Game, name));
        // The chooser is answered twice with a new profile, which is then cancelled, and the third
        // time with an existing one. That makes three visits and still two profiles.
        Game->ProfilesToAdd = 2;
    });
    Play();
    EXPECT_EQ(Game->ChooserCount, 3u);
    EXPECT_EQ(Game->PlayerProfiles.size(), 2u);
}

// If the game is started to make videos, or to compute the light of all maps, it does not ask who plays.
TEST_F(MainLoop, StartsForVideosOrLightMapsAskForNoPlayer)
{
    for (const bool makesVideos : { true, false }) {
        Open({}, false, [&] {
            LoadPlayerProfiles(*Game);
            if (Game->PlayerProfiles.empty()) SavePlayerProfile(*CreatePlayerProfile(*Game, u"Ann"));
            // The list only has to be non-empty for the start to count as one for videos. No such
            // replay is needed.
            if (makesVideos)
                Flow->ReplaysForVideos = u"None";
            else
                Game->CommandLine.Options = { { "/computeallshadows", u"" } };
        });
        Play();
        EXPECT_EQ(Game->ChooserCount, 0u) << makesVideos;
        EXPECT_TRUE(Game->Game.Profile && Game->Game.Profile->ProfileName == "ann") << makesVideos;
    }
}

TEST_F(MainLoop, MayEndAtAnyFrame)
{
    // Frame 0 shuts the game down before it has run at all. The later rounds stop it during the
    // start, in the menus or while a result is carried out, and neither a dialog nor a menu may be
    // left behind.
    for (u32 frames = 0; frames < 40; ++frames) {
        Open({ EMenuResult(99), EMenuResult::RemoveGroup, EMenuResult::WatchReplays });
        Frames(frames);
        Game->Shutdown();
        EXPECT_FALSE(Game->BasicDialogs->IsDialogShown());
        EXPECT_TRUE(Game->ActiveMenus.empty());
    }
}

TEST_F(MainLoop, ChoosesPlayerAndAccountAtTheStart)
{
    using enum CLoggingFlow::EInternet;
    // `Questions` joins the first nine characters of each text that had to be answered. In the
    // first case the player aborts the check of the connection and gets the chooser. An unknown
    // `/profile` leads to the chooser too, while a `/login` that fits Ann's account makes it
    // needless. The server tries its password once and comes to its menus even though it is wrong.
    const struct {
        const char* Name;
        CLoggingFlow::EInternet Internet;
        std::vector<CSystemCommandLine::SOption> Options;
        bool HasAccount, IsServer;
        const char* Questions;
        u32 ChooserCount, IdentifyCount;
    } cases[] = {
        { "he does not wait", Waits, {}, false, false, "Checking ", 1, 0 },
        { "nobody of that name", None, { { "/profile", u"Bob" } }, false, false, "", 1, 0 },
        { "a fault on the way", Breaks, {}, false, false, "", 0, 0 },
        { "without an account", Answers, {}, false, false, "This Prof", 1, 0 },
        { "with one", Answers, { { "/login", u"ann" } }, true, false, "", 0, 0 },
        { "a server with a wrong password", Answers, {}, true, true, "", 0, 1 },
    };
    for (const auto& [name, internet, options, hasAccount, isServer, questions, chooserCount, identifyCount] : cases) {
        SCOPED_TRACE(name);
        Open({}, isServer, [&, &options = options, &internet = internet, &hasAccount = hasAccount] {
            Game->CommandLine.Options = options;
            Flow->Internet = internet;
            LoadPlayerProfiles(*Game);
            // Profiles stay on the disk from one case to the next, so Ann is created only in the
            // first one.
            const auto ann = FindPlayerProfile(*Game, "ann") ? FindPlayerProfile(*Game, "ann")
                                                             : CreatePlayerProfile(*Game, u"Ann").Get();
            auto& account = ann->EnsureAccountSettings();
            // Set in both directions, or an account from an earlier case would remain in the saved
            // profile.
            account.OnlineLogin = hasAccount ? "ann" : "";
            account.SetPassword("secret");
            account.RememberOnlinePassword = isServer;
            SavePlayerProfile(*ann);
            Game->BasicDialogs->Dialogs = NewMenu(R"(
                FrameWaitMessage: Label LabelMessage, UiRange Progress, Button ButtonAbort
                FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo)");
        });
        std::string asked;
        for (int i = 0; i < 300 && Menus->VisitCount == 0; ++i) {
            Frame();
            CGameMenuFrame* const frame = Game->BasicDialogs->Dialogs->GetCurrentFrame();
            if (!Game->BasicDialogs->IsDialogShown() || !frame) continue;
            const CFastStringInt text = FindNamed<CControlLabel>(frame, "LabelMessage")->GetText();
            if (text.starts_with(u"Please wait")) continue;
            // Where the internet does not keep the player waiting, this text goes away by itself,
            // so it is neither answered nor counted.
            if (internet != Waits && text.starts_with(u"Checking")) continue;
            asked += ToUtf8(text.substr(0, 9));
            FindControlByName(frame, internet == Waits ? "ButtonAbort" : "ButtonNo")->OnAction();
        }
        EXPECT_EQ(Menus->VisitCount, 1u);
        // Whichever way the start takes, it ends with Ann as the player.
        EXPECT_TRUE(Game->Game.Profile && Game->Game.Profile->ProfileName == "ann");
        EXPECT_EQ(asked, questions);
        EXPECT_EQ(Game->ChooserCount, chooserCount);
        EXPECT_EQ(Flow->IdentifyCount, identifyCount);
    }
}
