/*
 * Runs the summary that follows a race as a routine and checks which dialogs and texts it brings
 * up, and for how long. The fixture builds a small reward dialog with the control names that the
 * tests look up. Each test then starts the routine with a changed or unchanged copy of one base
 * run, and drives it either by time, with `Watch`, or from dialog to dialog, with `RunUntilDialog`
 * and `Reply`. Nothing happens between two calls that resume the routine, so a test can inspect
 * the controls in a fixed state.
 */
#include "control/quad.h"
#include "game/application/flow.h"
#include "game/application/online_scores.h"
#include "game/local_game.h"
#include "game/map/document/challenge_parameters.h"
#include "game/profile/chunks/game_scores.h"
#include "game/scores/scores.h"
#include "tests/online_menus.h"

#include <set>

namespace {

struct RaceSummary : testing::Test, SOnlineMenus {
    RaceSummary()
    {
        Menus->Dialogs = NewMenu("FrameDialogReward: Frame FrameMedalReward, Frame FrameSkillPointsReward, "
                                 "Quad QuadMedalPrev, Quad QuadMedalNext, Frame FrameRanking, Label LabelScore, "
                                 "Label LabelScoreInc, Label LabelRankInc");
        // Both parts get controls with the same two names. A test that means one certain button
        // must therefore search inside its part, not in the whole dialog.
        for (const char* part : { "FrameMedalReward", "FrameSkillPointsReward" })
            for (const auto& [classId, name] : { std::pair(ClassIdOf<CControlButton>, "ButtonOk"),
                                                 std::pair(ClassIdOf<CControlLabel>, "LabelReward") }) {
                const CMwNodRef<CControlBase> control = CreateControl(classId);
                control->Id = CMwId(name);
                FindNamed<CControlContainer>(Frame(), part)->AddControl(*control);
            }
        const CMwNodRef<CGameControlCardGeneric> ranking = NewCard({ "ButtonSelection" });
        ranking->Id = CMwId("CardRanking");
        Frame()->AddControl(*ranking);
        Game->LocalGame.Kind = kLocalMap;
        Profile->BindTitle("T");
        // Starts without any ranking curves. `RankInWorld` adds the one for the world in the tests
        // that need it.
        Game->Scores->CampaignsScoresManager = new CGameCampaignsScoresManager;
    }
    CGameMenuFrame* Frame() const { return Menus->FindDialog("FrameDialogReward"); }
    CFastString GetIcon(const char* quad) const { return FindNamed<CControlQuad>(Frame(), quad)->IconId.GetText(); }
    CFastStringInt GetText(const char* label) const { return TextOf(*Frame(), label); }
    // Runs `summary` for `ms`, or until it ends. Returns all texts that `label` has shown.
    std::set<CFastStringInt> Watch(CMwRoutine& summary, u32 ms, const char* label)
    {
        std::set<CFastStringInt> texts;
        // Each pass counts as 10 ms, so 100 ms are at most 10 passes. The text is read after the
        // routine has run, so a text that was there before the first pass is not collected unless
        // it is still shown then.
        for (u32 time = 0; time < ms && summary.Resume(); time += 10) {
            texts.insert(GetText(label));
            // The qualified name is needed because `Frame()` of this struct returns the dialog.
            SGameMenus::Frame();
        }
        return texts;
    }
    // Gives the player the rank 6 in the world. By the ranking curve of the world, 0 points are worth the rank 12, and
    // 10 points the rank 8.
    void RankInWorld()
    {
        Profile->GameScores->SoloRecord = new CGamePlayerOfficialScores;
        Profile->GameScores->SoloRecord->EnsureZone(u"World").SetRank(6);
        Game->Scores->CampaignsScoresManager->General->List.Get(u"World").Curves = { { 0,
                                                                                       { { { 0, 12 }, { 10, 8 } } } } };
    }

    // A first finish: there is no former medal, record or number of skill points. Tests copy this
    // run and change the fields that they are about.
    static constexpr CGameCtnApp::SRaceSummary kBronze = { .FormerMedal = EMedal::None,
                                                           .Medal = EMedal::Bronze,
                                                           .FormerRecord = kNoScore,
                                                           .Record = 50000,
                                                           .FormerSkillPoints = kNoScore,
                                                           .SkillPoints = kNoScore,
                                                           .IsNetworkGame = false,
                                                           .ShowsSkillPoints = false,
                                                           .ShowsCustomServerRankings = false };
};

} // namespace

// From no medal to bronze is a single step, so the icons must be the same after 100 ms and after
// 2000 ms more. The button appears in between, and pressing it ends the routine at the next
// resume.
TEST_F(RaceSummary, ShowsTheWonMedalBeforeTheOkButton)
{
    CMwRoutine summary = Game->DialogEndRaceSummary(kBronze);
    Watch(summary, 100, "LabelScore");
    EXPECT_EQ(GetText("LabelReward"), u"You won 1 medal!");
    EXPECT_EQ(GetIcon("QuadMedalPrev") + ' ' + GetIcon("QuadMedalNext"), "MedalSlot MedalBronze");
    CControlBase* const button = FindControlByName(FindControlByName(Frame(), "FrameMedalReward"), "ButtonOk");
    EXPECT_FALSE(button->GetIsVisible());
    Watch(summary, 2000, "LabelScore");
    EXPECT_EQ(GetIcon("QuadMedalPrev") + ' ' + GetIcon("QuadMedalNext"), "MedalSlot MedalBronze") << "one step";
    EXPECT_TRUE(button->GetIsVisible());
    button->OnAction();
    EXPECT_FALSE(summary.Resume());
    EXPECT_EQ(GetShown(Menus->Dialogs), "");
}

// Nobody presses a button here. Without skill points, the dialog is still open after 3600 ms and
// gone by 3800 ms. With them, these times are 9900 ms and 10100 ms.
TEST_F(RaceSummary, ClosesByItselfWhileTheRaceGoesOn)
{
    for (const bool showsSkillPoints : { false, true }) {
        auto run = kBronze;
        run.IsNetworkGame = true;
        run.ShowsSkillPoints = showsSkillPoints;
        CMwRoutine summary = Game->DialogEndRaceSummary(run);
        Watch(summary, showsSkillPoints ? 9900 : 3600, "LabelScore");
        EXPECT_EQ(GetShown(Menus->Dialogs), "FrameDialogReward");
        Watch(summary, 200, "LabelScore");
        EXPECT_EQ(GetShown(Menus->Dialogs), "");
    }
}

TEST_F(RaceSummary, CountsSkillPointsUpAndShowsTheRankGain)
{
    RankInWorld();
    // With 10 points before and after, the label stays at 10. From 10 to 12, it shows 11 and 12,
    // and the starting value is in no watched frame.
    const struct {
        u32 Points;
        std::set<CFastStringInt> Shown;
    } cases[] = { { 10, { u"10" } }, { 12, { u"11", u"12" } } };
    for (const auto& [points, shown] : cases) {
        auto run = kBronze;
        run.ShowsSkillPoints = true;
        run.FormerSkillPoints = 10;
        run.SkillPoints = points;
        CMwRoutine summary = Game->DialogEndRaceSummary(run);
        EXPECT_EQ(Watch(summary, 6000, "LabelScore"), shown);
        // The 10 former points are worth the rank 8, and the player now has the rank 6, so the
        // gain is 2 in both cases.
        EXPECT_EQ(GetText("LabelRankInc"), u"+2");
        EXPECT_EQ(FindNamed<CGameControlCardGeneric>(Frame(), "CardRanking")->GetDisplayed()->StrInt3, u"6th");
    }
}

TEST_F(RaceSummary, BeatenOpponentIsReportedBeforeTheMedal)
{
    Game->LocalGame.Kind = kLocalScoreRequest;
    // The run's record of 50000 beats 60000, since the lower score wins.
    Game->Flow->OpponentResult = { u"Ben", 60000 };
    CMwRoutine summary = Game->DialogEndRaceSummary(kBronze);
    EXPECT_EQ(RunUntilDialog(summary), "You beat the score of Ben!");
    Reply("ButtonOk");
    EXPECT_EQ(RunUntilDialog(summary), "FrameDialogReward");
}

TEST_F(RaceSummary, ShowsOnlyAMessageForARecordWithoutAMedal)
{
    auto run = kBronze;
    run.Medal = EMedal::Finished;
    CMwRoutine summary = Game->DialogEndRaceSummary(run);
    EXPECT_EQ(RunUntilDialog(summary), "You set a new personal record!");
    Reply("ButtonOk");
    EXPECT_EQ(RunUntilDialog(summary), "");
    // The same score as before is no new record, so no dialog comes up at all.
    run.FormerRecord = run.Record;
    summary = Game->DialogEndRaceSummary(run);
    EXPECT_EQ(RunUntilDialog(summary), "");
    summary = Game->DialogEndRaceSummary(kBronze);
    RunUntilDialog(summary);
    // Destroying the routine in the middle of the dialog must close the dialog too.
    summary = {};
    EXPECT_EQ(GetShown(Menus->Dialogs), "") << "it was destroyed";
}
