/*
 * Shows the two dialogs about a replay and turns the pressed button into an action for the game
 * flow. Each CGameFlow routine finds its frame, binds the buttons to the answers in the part table
 * and lets Ask show the dialog. Both dialogs answer with the same EAction values, so "play
 * against" in one and "play" in the other both give kRace.
 */
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/menus_part.h"
#include "game/replays/replay_record.h"

// The dialogs that ask what the player wants to do with a chosen replay.
class CReplayDialogs : public CGameMenusPart {
    MW_PART(CReplayDialogs, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    using EAction = CGameFlow::EReplayAction;

    // Binds nothing itself, so the buttons must be set up before the call. It is a plain function
    // that returns the routine of WaitForAnswer, so the dialog is shown at once and not when the
    // routine is first awaited.
    CMwRoutineOf<u32> Ask(CGameMenuFrame* frame)
    {
        // A dialog that ends without an answer counts as Back.
        return WaitForAnswer(&Menus, Menus.ShowDialog(frame, { .AnswerIfNone = EAction::kBack }));
    }
    void SetUpViewReplay(CGameMenuFrame* frame, const CGameCtnReplayRecord& replay);

private:
    // A member and not a local variable, because "EntryReplayTime" is bound to it by name and the
    // dialog outlasts SetUpViewReplay.
    u32 DialogViewReplay_ReplayTime = 0;
};

// clang-format off
MW_PART_TABLE(CReplayDialogs, MenusPart<CReplayDialogs>) = { 0x16E, {
    ANSWER_AND_CLOSE(DialogReplayLoaded_OnPlayAgainst, EAction::kRace),
    ANSWER_AND_CLOSE(DialogReplayLoaded_OnWatch, EAction::kWatch),
    ANSWER_AND_CLOSE(DialogReplayLoaded_OnCancel, EAction::kBack),
    ANSWER(DialogViewReplay_OnView, EAction::kWatch),
    ANSWER(DialogViewReplay_OnEdit, EAction::kEdit),
    ANSWER(DialogViewReplay_OnSimpleEdit, EAction::kSimpleEdit),
    ANSWER(DialogViewReplay_OnValidate, EAction::kValidate),
    ANSWER(DialogViewReplay_OnPlay, EAction::kRace),
    ANSWER(DialogViewReplay_OnBench, EAction::kWatchAsBench),
    ANSWER(DialogViewReplay_OnShootVideo, EAction::kVideo),
    ANSWER(DialogViewReplay_OnBack, EAction::kBack),
    ANSWER(DialogViewReplay_OnExportToValidate, EAction::kExport),
    ANSWER(DialogViewReplay_OnExportChallengeAndReplay, 62), // no code handles 62, so the player returns to the menus
    FIELD(DialogViewReplay_ReplayTime, .Access = kRead),
} };
// clang-format on

// Sets up the dialog for `replay`. A replay that holds only the inputs of a race can only be validated.
void CReplayDialogs::SetUpViewReplay(CGameMenuFrame* frame, const CGameCtnReplayRecord& replay)
{
    // True for exactly one ghost with a duration. The size is tested first, so Ghosts[0] is not
    // read from an empty list.
    const bool isRace = replay.Ghosts.size() == 1 && replay.Ghosts[0]->Events.Duration != 0;
    // Shared by the buttons that need a replay that can be shown. A race with only inputs leaves
    // Validate enabled and View disabled; an ordinary replay with two ghosts does the reverse.
    // Export needs both conditions to be met.
    const SControlAvailability seen{ .IsDisabled = replay.IsValidationReplay() };
    DialogViewReplay_ReplayTime = seen.IsDisabled ? replay.GetBestTimeAndRespawns().Time : replay.GetDuration();
    BindMenuControls(
        Menus, frame,
        { { "ButtonValidate", "DialogViewReplay_OnValidate", { .IsDisabled = !isRace } },
          { "ButtonView", "DialogViewReplay_OnView", seen },
          { "ButtonEdit", "DialogViewReplay_OnEdit", seen },
          { "ButtonSimpleEdit", "DialogViewReplay_OnSimpleEdit", seen },
          { "ButtonExportToValidate",
            "DialogViewReplay_OnExportToValidate",
            { .IsDisabled = !isRace || seen.IsDisabled } },
          { "ButtonPlay", "DialogViewReplay_OnPlay", seen },
          { "ButtonBench", "DialogViewReplay_OnBench", seen },
          { "ButtonShootVideo", "DialogViewReplay_OnShootVideo", seen },
          { "ButtonExportChallengeAndReplay", "DialogViewReplay_OnExportChallengeAndReplay", { .IsHidden = true } },
          { "ButtonBack", "DialogViewReplay_OnBack" },
          { "EntryReplayTime", "DialogViewReplay_ReplayTime", { .IsHidden = !isRace, .IsDisabled = true } } });
    // The title goes together with the time entry, which is also hidden when there is no single
    // race.
    SetControlVisible(FindControlByName(frame, "LabelTitle"), isRace);
}

CMwRoutineOf<u32> CGameFlow::DialogViewReplay()
{
    auto& dialogs = App.Menus->Part<CReplayDialogs>();
    CGameMenuFrame* const frame = App.Menus->FindDialog("FrameDialogViewReplay2");
    // The buttons depend on the replay, so they are set up anew each time, before Ask shows the
    // frame.
    if (App.CurrentReplay) dialogs.SetUpViewReplay(frame, *App.CurrentReplay);
    return dialogs.Ask(frame);
}

CMwRoutineOf<u32> CGameFlow::DialogReplayLoaded()
{
    CGameMenuFrame* const frame = App.Menus->FindDialog("FrameDialogReplayLoaded");
    BindMenuControls(*App.Menus, frame,
                     { { "ButtonPlayAgainst", "DialogReplayLoaded_OnPlayAgainst" },
                       { "ButtonWatch", "DialogReplayLoaded_OnWatch" },
                       { "ButtonCancel", "DialogReplayLoaded_OnCancel" } });
    return App.Menus->Part<CReplayDialogs>().Ask(frame);
}
