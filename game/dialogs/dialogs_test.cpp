/*
 * Tests several dialogs by building small menus from a text, pressing their buttons and reading
 * the answers and labels. The fixture supplies a running game with menus, and the tests put in
 * just the frames and controls that they need. Some tests call the methods that show a dialog,
 * others resume a whole routine and let it finish after the presses. The helpers for byte sizes,
 * league lists, titles and zone rankings are checked here too, by their results alone.
 */
#include "audio/sound.h"
#include "control/label.h"
#include "control/panels/credit.h"
#include "core/class_ids.h"
#include "game/application/menu_sounds.h"
#include "game/dialogs/byte_size.h"
#include "game/dialogs/card_grid_dialog.h"
#include "game/dialogs/card_leagues.h"
#include "game/dialogs/confirmations.h"
#include "game/dialogs/remote_browser.h"
#include "game/dialogs/zone_rankings.h"
#include "game/map/catalog/chapter.h"
#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/online/master_server.h"
#include "game/resources.h"
#include "game/scores/league_manager.h"
#include "game/scores/player_scores.h"
#include "game/scores/zone_scores.h"
#include "plug/sound/file_ogg_vorbis.h"
#include "plug/sound/sound_multi.h"
#include "system/engine.h"
#include "tests/cards.h"
#include "tests/game_menus.h"

namespace {

struct Dialogs : testing::Test, SGameMenus {
    CFastStringInt GetText(const CMwNodRef<CGameMenu>& menu, const char* control)
    {
        return TextOf(*menu->GetCurrentFrame(), control);
    }
    // A disabled button is one that is read-only.
    bool IsEnabled(const CMwNodRef<CGameMenu>& menu, const char* control) { return !Find(menu, control)->IsReadOnly; }
};

} // namespace

// The code that waits for a dialog learns which button was pressed.
TEST_F(Dialogs, ReportThePressedButton)
{
    auto& confirmations = Menus->Part<CConfirmations>();
    const auto showGrid = [&] {
        Menus->Part<CCardGridDialog>().SetUpDialogCardGrid({ .Title = u"Cards", .Ok = u"OK", .Cancel = u"Cancel" });
        return Menus->ShowDialog(Menus->FindDialog("FrameDialogCardGrid"));
    };
    const auto askCache = [&] { return confirmations.ShowDialogAskIncreaseCacheSize(1, 2, 3); };
    const auto askRecord = [&] { return confirmations.ShowDialogConfirmOfficialRecord(); };
    const auto askRequest = [&] { return confirmations.ShowDialogConfirmRequest({ .IsAllowed = true }); };
    // The codes are written as plain numbers, so that a changed enum value makes the test fail
    // instead of changing both sides.
    const struct {
        std::function<CGameCtnMenus::CAnswer()> Show;
        const char *Frame, *Button;
        u32 Code;
        bool IsOfSystem = false;
    } cases[] = {
        { showGrid, "FrameDialogCardGrid", "ButtonOk", 1 },
        { showGrid, "FrameDialogCardGrid", "ButtonCancel", 2 },
        { askCache, "FrameDialogAskIncreaseCacheSize", "ButtonYes", 1 },
        { askCache, "FrameDialogAskIncreaseCacheSize", "ButtonNo", 2 },
        { askRecord, "DialogConfirmOfficialRecord", "ButtonOk", 27, true },
        { askRecord, "DialogConfirmOfficialRecord", "ButtonCancel", 30, true },
        { askRequest, "FrameDialogConfirmRequest", "ButtonOk", 27, true },
        { askRequest, "FrameDialogConfirmRequest", "ButtonCancel", 30, true },
    };
    for (const auto& [show, frame, button, code, isOfSystem] : cases) {
        SCOPED_TRACE(std::string(frame) + ' ' + button);
        // A reference to the member of the menus, so that the assignments below replace the menu
        // that the dialog is looked up in.
        CMwNodRef<CGameMenu>& menu = isOfSystem ? Menus->SystemDialogs : Menus->Dialogs;
        // With no frame to show, the answer must be there at once. Code that waits for it would
        // otherwise wait for a button that does not exist.
        menu = NewMenu("");
        EXPECT_NE(*show(), 0u) << "the screen lacks it";
        // The frame has a single button and no labels, so the methods also have to cope with
        // controls that are missing.
        menu = NewMenu(std::string(frame) + ": Button " + button);
        const auto answer = show();
        // 0 means that nothing has been pressed yet.
        EXPECT_EQ(*answer, 0u);
        EXPECT_EQ(GetShown(menu), frame);
        Press(menu, button);
        EXPECT_EQ(*answer, code);
        // A press stores the code but leaves the dialog open, so the test closes it as the waiting
        // code would.
        Menus->CloseDialog(answer);
        EXPECT_EQ(GetShown(menu), "");
    }
}

TEST_F(Dialogs, AskWhetherToIncreaseTheCache)
{
    using enum CGameCtnApp::ELargerCache;
    const auto ask = [&](std::vector<const char*> buttons) {
        Menus->Dialogs = NewMenu("FrameDialogAskIncreaseCacheSize: Button ButtonYes, Button ButtonNo, Button "
                                 "ButtonNeverAsk, Label EntryNewCacheSize");
        auto question = Game->DialogAskIncreaseCacheSize(52428800, 1001, 10000000001);
        // Runs the routine up to the point where it waits for the player. The dialog is open from
        // here on and can be read and pressed.
        EXPECT_TRUE(question.Resume());
        EXPECT_EQ(GetText(Menus->Dialogs, "EntryNewCacheSize"), u"10.0GB");
        for (const char* button : buttons) Press(Menus->Dialogs, button);
        auto answer = No;
        const auto wait = [](auto question, auto* answer) -> CMwRoutine { *answer = co_await std::move(question); };
        // The presses have already stored an answer, so one more Resume() has to bring the
        // question to its end.
        EXPECT_FALSE(wait(std::move(question), &answer).Resume());
        return answer;
    };
    EXPECT_EQ(ask({ "ButtonYes" }), Yes);
    EXPECT_EQ(ask({ "ButtonNo" }), No);
    // The first button only sets the flag. The answer comes from "ButtonNo", which finds the flag
    // set and sends kNeverAsk.
    EXPECT_EQ(ask({ "ButtonNeverAsk", "ButtonNo" }), NeverAskAgain);
    // The question before this one left the flag set, so this also shows that a new dialog clears
    // it. From false, two presses lead back to false and the answer is No. From true, they would
    // end at true and give NeverAskAgain.
    EXPECT_EQ(ask({ "ButtonNeverAsk", "ButtonNeverAsk", "ButtonNo" }), No);
}

TEST_F(Dialogs, FormatByteSizesWithUnits)
{
    // Units go in steps of 1000, and a value moves on only when it is above the step: 1000 is
    // still in bytes, 1001 is "1.00kB". Above 10 of a unit one decimal is left instead of two. The
    // unit is chosen before rounding, so 999999999 becomes "1000.0MB" and not a number of GB.
    constexpr std::pair<u64, const char16_t*> kCases[] = {
        { 1000, u"1 000Bytes" },       { 1001, u"1.00kB" },        { 10001, u"10.0kB" },
        { 52428800, u"52.4MB" },       { 999999999, u"1000.0MB" }, { 10'000'000'000, u"10.00GB" },
        { 10'000'000'001, u"10.0GB" },
    };
    for (const auto& [bytes, text] : kCases) EXPECT_EQ(FormatByteSize(bytes), text);
}

// If a request costs something, the dialog shows the price and the player's money.
TEST_F(Dialogs, RequestsTellTheirPrice)
{
    Menus->SystemDialogs = NewMenu("FrameDialogConfirmRequest: Button ButtonOk, Label LabelMessage, Label "
                                   "LabelQuestion, Label EntryMoney, Frame FrameMoney");
    // A request is given as permission, cost and money. The cases cover a free request in both
    // forms, money that is just enough, and a price of 1500 against a money of 2.
    const struct {
        CConfirmations::SRequest Request;
        const char16_t *Message, *Money, *Question;
    } cases[] = {
        { { true, 0, 5 }, u"You are allowed to perform this operation.", u"$0f05", u"Proceed?" },
        { { false, 0, 5 }, u"You are not allowed to perform this operation.", u"$0f05", u"$f00Request not permitted" },
        { { true, 1, 1 }, u"This operation will cost you 1 Quenzar.", u"$0f01", u"Proceed?" },
        { { false, 1500, 2 },
          u"This operation will cost you 1 500 Quenzars.",
          u"$f002",
          u"$f00You do not have enough Quenzars!" },
    };
    for (const auto& [request, message, money, question] : cases) {
        const auto answer = Menus->Part<CConfirmations>().ShowDialogConfirmRequest(request);
        EXPECT_EQ(GetText(Menus->SystemDialogs, "LabelMessage"), message);
        EXPECT_EQ(GetText(Menus->SystemDialogs, "EntryMoney"), money);
        EXPECT_EQ(GetText(Menus->SystemDialogs, "LabelQuestion"), question);
        EXPECT_EQ(IsEnabled(Menus->SystemDialogs, "ButtonOk"), request.IsAllowed);
        // The amount is written into "EntryMoney" for a free request too, but the frame
        // "FrameMoney" is hidden then.
        EXPECT_EQ(Find(Menus->SystemDialogs, "FrameMoney")->GetIsVisible(), request.Cost != 0);
    }
}

TEST_F(Dialogs, LeagueCycleStartsWithTheWorld)
{
    auto& leagues = Menus->Part<CCardLeagues>();
    // There is no master server yet, so there are no groups and the list stays empty. It does not
    // even hold the world.
    EXPECT_TRUE(leagues.BuildLeagueCycle().empty());
    const CMwNodRef<CGameMasterServer> server = new CGameMasterServer;
    Game->Game.MasterServer = server.Get();
    server->SubscribedGroupsManager = new CGameLeagueManager;
    const CMwNodRef<CGameLeague> group = new CGameLeague;
    group->Name = u"Friends";
    server->SubscribedGroupsManager->AddLeague(group);
    // The world and the one group make 2 entries. The list is built anew, so the earlier empty
    // result must not stick.
    ASSERT_EQ(leagues.BuildLeagueCycle().size(), 2u);
    EXPECT_EQ(leagues.BuildLeagueCycle()[0]->Name, u"World");
    EXPECT_EQ(leagues.BuildLeagueCycle()[1], group);
    // No map is given and none is running, so the title falls back to a fixed name. Once
    // `Game.Map` is set below, the same call names that map.
    EXPECT_EQ(MakeSkillpointsTitle(nullptr), u"Skillpoints on Unknown Map:");
    const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
    map->MapName = u"Cave";
    Game->Game.Map = map.Get();
    EXPECT_EQ(MakeSkillpointsTitle(nullptr), u"Skillpoints on Cave:");
}

// The credits close when they have ended, or when the player cancels them. Their music ends with them.
TEST_F(Dialogs, CreditsCloseWhenFinishedOrCancelled)
{
    const CMwNodRef<CPlugFileOggVorbis> music = new CPlugFileOggVorbis;
    CSystemFid& file = CSystemEngine::s_Instance->GetDataFolder()->AddFid(u"Credits.ogg");
    // The sound is attached to its fid, so the resources find it without a file on the disk.
    file.AttachNod(*music);
    Game->SetResources(new CGameResources);
    Game->Resources->CreditsMusicFid.Fid = &file;
    // Compares the file and not the sound resource, because each run of the credits wraps the file
    // in a new CPlugMusic.
    const auto hasMusic = [&] {
        const CAudioSound* const sound = Game->Sounds->GetMainMusic().Get();
        const CPlugSound* const resource = sound ? sound->PlugSound.Get() : nullptr;
        return resource && resource->PlugFile.Get() == music.Get();
    };
    Disk.Write("user/Translations/en/Credits_en.txt", "<credits><block title=\"Team\"/></credits>");
    Menus->Dialogs = NewMenu("FrameDialogCredits: Button ButtonCancel");
    const CMwNodRef<CControlCredit> credits = CreateControl<CControlCredit>();
    credits->Id = CMwId("Credits");
    Menus->FindDialog("FrameDialogCredits")->AddControl(*credits);
    // The first round ends the credits by their own flag and so leaves IsFinished set. The second
    // round must start with the flag cleared, or the dialog would close before it is seen. It also
    // shows that the action works again after a finished run.
    for (const bool isCancelled : { false, true }) {
        Menus->RunAction("DialogCredits_NonBlocking");
        Frames(2);
        EXPECT_EQ(GetShown(Menus->Dialogs), "FrameDialogCredits");
        EXPECT_TRUE(hasMusic());
        credits->Stop();
        // Both branches of the conditional have to be void, hence the cast around the assignment.
        isCancelled ? Press(Menus->Dialogs, "ButtonCancel") : void(credits->IsFinished = true);
        Frames(2);
        EXPECT_EQ(GetShown(Menus->Dialogs), "");
        EXPECT_FALSE(hasMusic());
    }
}

TEST_F(Dialogs, ZonesWithoutARankAreLeftOut)
{
    const CMwNodRef<CGamePlayerOfficialScores> player = new CGamePlayerOfficialScores;
    CGameZoneScoresList zones;
    // The curve falls from 2000 at 0 to 1000 at 100. Asked for 50, halfway between them, it gives
    // 2000 - 1000 * 50 / 100 = 1500, which the row of Asia must hold. The 5 passed below is the
    // one that the curve is stored under.
    zones.Get(u"World|Asia").Curves = { { 5, { { { 0, 2000 }, { 100, 1000 } } } } };
    for (const auto& [zone, rank] :
         { std::pair(u"World", 120u), std::pair(u"World|Europe", 0u), std::pair(u"World|Asia", 7u) }) {
        CGameHighScore& score = player->EnsureZone(zone);
        // Rank 0 stands for no rank, so Europe gets no row and two of the three zones remain.
        score.SetRank(rank);
        score.Count = 3400;
    }
    const auto rows = BuildZoneRankingRows(*player, zones, 5, 50);
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[0]->StrInt1 + u' ' + rows[0]->StrInt2 + u' ' + rows[0]->StrInt3, u"World 3 400 Players 120th");
    // The world has no curve to read an earlier rank from, so the number of its players, 3400, is
    // used.
    EXPECT_EQ(rows[0]->Nat1, 3400u) << "nobody knows where the player stood";
    EXPECT_EQ(rows[1]->Nat1, 1500u);
}
