/*
 * Tests the questions and the menu answers of a network game against a game without a screen and a
 * master server that gives prepared answers. The fixture provides small menus with just the frames
 * that the dialogs need, and a network with two lines of chat. Most tests run a routine to its end
 * and then compare the messages shown, the requests sent or the files saved. The last one destroys
 * the routines in the middle of their waits instead.
 */
#include "game/session/rounds/in_game_dialogs.h"

#include "core/text/format.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/in_game/in_game_answers.h"
#include "game/players/player_info.h"
#include "game/session/ctn_network.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/rounds/in_game_menu.h"
#include "game/session/rounds/map_file.h"
#include "game/session/rounds/map_list.h"
#include "game/session/rounds/votes.h"
#include "tests/fixtures.h"
#include "tests/web_game.h"

#include <algorithm>
#include <filesystem>

namespace {

struct InGameDialogs : CWebGame {
    InGameDialogs()
    {
        App->Game.MasterServer = Client.get();
        Client->IsConnected = App->Game.IsConnectedToMasterServer = true;
        Dialogs->Dialogs = NewMenu(R"(
            FrameMessage: Label LabelMessage, Button ButtonOk
            FrameAskString: Label LabelMessage, Entry Entry, Button ButtonOk, Button ButtonCancel)");
        // The newest line stands first, as in the chat of a running game. `Network` is declared
        // below, but it already exists here, because members are created before the body of the
        // constructor runs.
        Network->Chat.Lines = { u"Eve: worse", u"Eve: bad" };
    }
    const CMwNodRef<CGameCtnNetwork> Network = new CGameCtnNetwork(nullptr, App.Get());
};

} // namespace

TEST_F(InGameDialogs, AbuseReportIncludesTheChat)
{
    Server.Answers["AbuseAdd"] = "<c/>";
    CMwRoutine report = AskReasonAndSendAbuse(Network.Get(), "eve");
    // Brings the routine to its question by hand, so that the reason can be entered while the
    // dialog is open. Run then takes over the waiting routine.
    report.Resume();
    Dialogs->String = u"She swears";
    Run(std::move(report));
    const auto asked = Server.TakeRequests();
    ASSERT_EQ(asked.size(), 1u);
    // The expected chat has the older line first, although the list holds it last.
    for (const char* part : { "<l>eve</l>", "<t>She swears</t>", "<c>Eve: bad&#x0A;Eve: worse&#x0A;</c>" })
        EXPECT_NE(asked[0].Body.find(part), std::string::npos) << asked[0].Body;
    // The question is the only message, because a report that succeeds is not confirmed to the
    // player.
    EXPECT_EQ(Messages, std::vector<std::string>{ "Report abuse\nReason:" });

    Run(AskReasonAndSendAbuse(Network.Get(), "eve"), { "ButtonCancel" });
    // With steps of 1000 ms, the wait of 60000 ms is over after about sixty frames.
    Core->SetFixedStep(true, 1000);
    Run(AskReasonAndSendAbuse(Network.Get(), "eve"), {}); // nobody answers the question
    EXPECT_FALSE(Dialogs->IsDialogShown());
    // Neither the cancelled question nor the unanswered one may lead to a report.
    EXPECT_TRUE(Server.TakeRequests().empty());
}

TEST_F(InGameDialogs, JumpToMapReportsAMissingMapList)
{
    const auto nothing = []() -> FServerMaps { co_return std::nullopt; };
    EXPECT_EQ(Run(IngameDialog_JumpToMap(Network.Get(), nothing())).Action, CMapListDialog::SChoice::None);
    EXPECT_EQ(Messages, std::vector<std::string>{ "Could not retrieve the map list." });
}

TEST_F(InGameDialogs, NobodyCanVoteWhileThereIsNoVote)
{
    // No vote was opened in this network, so the ballot is not due and the player gets a message
    // instead of the dialog.
    Run(ProcessInGameAnswer(Network, kInGameVote));
    EXPECT_EQ(Messages, std::vector<std::string>{ "You cannot vote." });
}

// A downloaded map never replaces one of the player's maps.
TEST_F(InGameDialogs, DownloadedMapIsSavedOnlyOnce)
{
    Network->InitNetwork(nullptr, 0);
    // Plays a map as if the server had sent it, and then chooses to save it. The author time gives
    // a map other content under the same id.
    const auto play = [&](const char* uid, u32 authorTime = 60000) {
        const CMwNodRef<CGameCtnChallenge> map(new CGameCtnChallenge);
        map->OnCreate();
        map->Identifier = { CMwId::FromUniqueName(uid), CMwId("Vorrit"), CMwId::FromUniqueName("eve") };
        // All maps here share this name, so their files would clash. It also contains a step to
        // the parent folder and a character that file names on Windows cannot have.
        map->MapName = u"..\\Rock?";
        map->SetAuthorResult(authorTime, 0);
        Network->MapFile->Take(ReadMapFile(SaveFile(*map)), map->Identifier.Id);
        Run(ProcessInGameAnswer(Network, kInGameSaveChallenge));
    };
    play("FirstMapOfEve00000000000001");
    play("FirstMapOfEve00000000000001");
    play("SecondMapOfEve0000000000002");
    const CMwNodRef<CSystemFid> first =
        MapInfoCache().FindByUid(CMwId::FromUniqueName("FirstMapOfEve00000000000001"))->GetFid();
    ASSERT_TRUE(first->DeleteOnDisk(true)); // the map stays in the list for a while, although its file is gone
    play("FirstMapOfEve00000000000001");
    play("FirstMapOfEve00000000000001", 50000); // a newer version keeps the id of the map
    Network->GetCtnServerInfo().AllowDownload = false;
    play("ThirdMapOfEve00000000000003");
    const auto isFolder = [](const auto& entry) { return entry->IsFolder() && entry->Name.starts_with(u"Downloaded"); };
    EXPECT_TRUE(std::ranges::any_of(MapInfoCache().GetInfos(), isFolder));
    // One message for each of the six calls. Only the second finds its map already saved: the
    // fourth comes after the file was deleted, and the fifth brings other content.
    EXPECT_EQ(Messages,
              (std::vector<std::string>{ "Map downloaded", "Map already downloaded", "Map downloaded", "Map downloaded",
                                         "Map downloaded", "Download disabled by the server" }));
    std::vector<std::string> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(Files.Disk.Host / "user"))
        if (entry.path().string().ends_with(".Map.Kvz")) files.push_back(entry.path().filename().string());
    std::ranges::sort(files);
    // Two files after the first three calls, one after the deletion, then two more from the fourth
    // and fifth calls. The third map was refused.
    EXPECT_EQ(files.size(), 3u);
    // The cache is not part of the fixture, so its entries could otherwise last into later tests.
    MapInfoCache().ClearCache();
}

TEST_F(InGameDialogs, VotesAreShownWithTheirKeys)
{
    Network->InitNetwork(nullptr, 0);
    const CMwNodRef<CGamePlayerInfo> ann(new CGamePlayerInfo);
    ann->SetLogin("ann");
    ann->State = kNetPlaying;
    SetLocalPlayer(*Network, ann.Get());
    Network->PlayingPlayers.push_back(ann.Get());
    SetHosting(*Network, true);
    SGameCallVote& vote = Network->CallVote;
    vote = { .IsOpen = true, .CallerName = u"Ann", .Text = u"Restart map", .Yes = 1, .OwnBallot = true };
    // The 12500 ms that are left appear as 12s, so the line rounds down.
    vote.EndTime = Core->Timer.NowMs + 12500;
    EXPECT_EQ(ToUtf8(FormatVoteLine(*Network)), "$0F0$<Ann$> asks: Restart map? $<$0FFYes=1$>, [F2]No=0, {12s}");
    // Without a ballot of their own, the player sees the keys for both choices. Before, the chosen
    // "Yes" had a colour in place of its key.
    vote.OwnBallot.reset();
    vote.EndTime = SGameCallVote::kNoEnd;
    EXPECT_EQ(ToUtf8(FormatVoteLine(*Network)), "$0F0$<Ann$> asks: Restart map? [F1]Yes=1, [F2]No=0");
}

TEST_F(InGameDialogs, VotesLeadToOtherMaps)
{
    Network->InitNetwork(nullptr, 0);
    std::vector<CGameServerMaps::SMap> maps;
    for (int i = 0; i < 3; ++i) maps.push_back({ new CGameCtnChallengeInfo });
    Network->Maps->Set(maps);
    // The rows build on each other, because a command that fails leaves the next map as it was.
    // With three maps, the indexes 0 to 2 are valid, so 3 and -1 are refused and the 1 from the
    // row before remains.
    const struct {
        const char *Command, *Parameter;
        bool IsDone, EndsRound;
        u32 Next;
    } cases[] = { { "SetNextMapIndex", "2", true, false, 2 }, { "JumpToMapIndex", "1", true, true, 1 },
                  { "JumpToMapIndex", "3", false, false, 1 }, { "JumpToMapIndex", "-1", false, false, 1 },
                  { "NextMap", "", true, true, 1 },           { "ChallengeRestart", "", true, true, 0 },
                  { "Kick", "ann", false, false, 0 } };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.Command);
        // Reset for each row, or else a row that ended the round would hide that a later one does
        // not.
        Network->RoundMustEnd = false;
        EXPECT_EQ(Network->RunVotableCommand(each.Command, { each.Parameter }), each.IsDone);
        EXPECT_EQ(Network->RoundMustEnd, each.EndsRound);
        EXPECT_EQ(Network->Maps->GetNextIndex(), each.Next);
    }
}

// A player who is taken out of the game during a question leaves no question behind.
TEST_F(InGameDialogs, CloseWhenTheirRoutineIsDestroyed)
{
    // Adds the frame for yes and no to those of the fixture, because most of these answers ask
    // such a question.
    Dialogs->Dialogs = NewMenu(R"(
        FrameMessage: Label LabelMessage, Button ButtonOk
        FrameAskString: Label LabelMessage, Entry Entry, Button ButtonOk, Button ButtonCancel
        FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo)");
    Network->InitNetwork(nullptr, 0);
    SetLocalPlayer(*Network, CMwNodRef<CGameNetPlayerInfo>(new CGamePlayerInfo));
    for (const u32 answer : { kInGameRestart, kInGameNextMap, kInGameBalanceTeams, kInGameSaveChallenge,
                              kInGameVoteRestart, kInGameVoteNextMap, kInGameVoteBalanceTeams, kInGameMapList }) {
        SCOPED_TRACE(answer);
        AbortAtEachWait([&] {
            // The lambda captures nothing and takes its values as parameters. Parameters are
            // copied into the coroutine, while captures would be gone once the temporary lambda
            // is.
            return [](CMwNodRef<CGameCtnNetwork> network, u32 chosen) -> CMwRoutine {
                co_await ProcessInGameAnswer(network, chosen);
            }(Network, answer);
        });
    }
    AbortAtEachWait([&] { return AskReasonAndSendAbuse(Network.Get(), "eve"); });
}
