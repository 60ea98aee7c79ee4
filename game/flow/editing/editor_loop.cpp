// Runs the map editor, and carries out what it asks for: test drives, saving, and other editors.
#include "game/application/ctn_app.h"
#include "game/application/maps/default_ghosts.h"
#include "game/application/maps/light_maps.h"
#include "game/application/maps/save.h"
#include "game/application/menu_sounds.h"
#include "game/application/pending_actions.h"
#include "game/application/switcher.h"
#include "game/application/translated.h"
#include "game/dialogs/editing/editor_menus.h"
#include "game/flow/editing/next_editor.h"
#include "game/flow/editing/tasks.h"
#include "game/flow/local_play.h"
#include "game/flow/main_loop.h"
#include "game/flow/quick_save.h"
#include "game/local_game.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/script/script_editing.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_answers.h"
#include "game/replays/race_ghost.h"

#include <algorithm>

CGameCtnEditorCommon* GetMapEditor(const CGameCtnApp& app)
{
    return dynamic_cast<CGameCtnEditorCommon*>(app.Editor.Nod());
}

namespace {

FEditorTask TestMap(CGameCtnApp&) { co_return EAfterTask::Play; }

// Lets the player drive the map to the finish, which shows that others can finish it, too.
FEditorTask ValidateMap(CGameCtnApp& app)
{
    using enum CGameEditorModule::EMapEditor;
    constexpr u32 kValidation = 3;
    const CGameCtnEditorCommon* const editor = GetMapEditor(app);
    const bool isDriven = editor && editor->ExitParameter == kValidation &&
                          (editor->GetMapEditor() == Free || editor->GetMapEditor() == Simple);
    co_return isDriven ? EAfterTask::Play : EAfterTask::GoOn;
}

FEditorTask QuitEditor(CGameCtnApp& app)
{
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    if (map && map->IsModified &&
        !co_await AskConsent(app.BasicDialogs,
                             { Translated(u"The map has been modified.\nDo you really want to quit?") })) {
        DropPendingActions(app);
        co_return EAfterTask::GoOn;
    }
    DeleteInternalDefaultGhosts();
    co_return EAfterTask::Leave;
}

FEditorTask SaveMap(CGameCtnApp& app)
{
    co_await SaveEditorChallenge(app, true);
    co_return EAfterTask::GoOn;
}
FEditorTask SaveMapAgain(CGameCtnApp& app)
{
    co_await SaveInOwnFile(app);
    co_return EAfterTask::GoOn;
}

// Saves the map under the name and in the folder that a script wants. The user has already allowed the script to do so.
FEditorTask SaveFromScript(CGameCtnApp& app)
{
    const CGameCtnEditorCommon* const editor = GetMapEditor(app);
    if (!editor) co_return EAfterTask::GoOn;
    const SMapSave save{ .Name = editor->ScriptSave.Name, .Folder = editor->ScriptSave.Folder, .IsSilent = true };
    co_await SaveChallenge(app, app.GetChallenge(), save);
    co_return EAfterTask::GoOn;
}

FEditorTask SaveSolution(CGameCtnApp& app)
{
    co_await QuickSavePlayerBestGhost(app, false, true);
    co_return EAfterTask::GoOn;
}

FEditorTask LoadSolution(CGameCtnApp& app)
{
    const CMwNodRef<CGameCtnGhost> run = co_await QuickLoadPlayerBestGhost(app);
    if (run && run->Result.RaceTime != SGameCtnGhostRaceResult::kUnknown)
        app.GetChallenge()->ChallengeParameters->RaceValidateGhost = run;
    co_return EAfterTask::GoOn;
}

FEditorTask ComputeShadows(CGameCtnApp& app)
{
    co_await HmsLightMapComputeCurrent(app, { .AcceptsSmallCache = false, .ChecksSolidTimes = true });
    co_return EAfterTask::GoOn;
}

FEditorTask EditTools(CGameCtnApp& app)
{
    co_await WaitForAnswer(app.Menus, app.Menus->Part<CEditorMenus>().DialogEditorEraseAll_Show());
    co_return EAfterTask::GoOn;
}

template <CMwRoutine (*edit)(CGameCtnEditorCommon&)> FEditorTask EditEditorScript(CGameCtnApp& app)
{
    if (CGameCtnEditorCommon* const editor = GetMapEditor(app)) co_await edit(*editor);
    co_return EAfterTask::GoOn;
}

// The tasks that follow when the editor ends with a status of this table. Any other status that does not open another
// editor leads straight back to the editor.
constexpr struct SStatusTask {
    EEditorStatus Status;
    FEditorTask (*Run)(CGameCtnApp&);
} kStatusTasks[] = {
    { EEditorStatus::Test, TestMap },
    { EEditorStatus::TestWithParameter, ValidateMap },
    { EEditorStatus::Save, SaveMap },
    { EEditorStatus::SaveInOwnFile, SaveMapAgain },
    { EEditorStatus::SaveSolution, SaveSolution },
    { EEditorStatus::LoadSolution, LoadSolution },
    { EEditorStatus::EditTools, EditTools },
    { EEditorStatus::Quit, QuitEditor },
    { EEditorStatus::SaveSimple, SaveMap },
    { EEditorStatus::EditEndRaceReplay, ShowCutScenesDialog },
    { EEditorStatus::ComputeShadows, ComputeShadows },
    { EEditorStatus::AdditionalTools, ShowMapSettingsMenu },
    { EEditorStatus::SaveMacroblock, SaveMacroblock },
    { EEditorStatus::SaveFromScript, SaveFromScript },
    { EEditorStatus::CreatePlugin, EditEditorScript<EditNewPlugin> },
    { EEditorStatus::EditPlugin, EditEditorScript<EditPlugin> },
    { EEditorStatus::EditMapType, EditEditorScript<EditMapType> },
    { EEditorStatus::ChooseMapType, ChooseMapType },
};

CMwRoutine RunTask(CGameCtnApp& app, const SStatusTask& task, EAfterTask& next) { next = co_await task.Run(app); }

} // namespace

CMwRoutineOf<EGameState> GameState_LocalLoopEditor(CGameCtnApp& app)
{
    app.Flow->EditorModeScriptName.clear(); // a mode that the user has chosen only counts for one test drive
    if (app.Switcher) OpenMapEditor(app);
    app.Sounds->PlayMenuMusic(CGameMenuSounds::Editor, true);
    for (;; co_await NextFrame()) {
        const CMwNodRef<CGameCtnEditor> editor = app.Editor;
        if (!editor) co_return kStateLocalEnd;
        // If the player has opened a link meanwhile, for example during a test drive, the editor is told to quit.
        EEditorStatus status = HasPendingWork(app) ? EEditorStatus::Quit : co_await editor->RunEditor();
        if (HasPendingWork(app)) status = EEditorStatus::Quit;
        const SStatusTask* const task = std::ranges::find(kStatusTasks, status, &SStatusTask::Status);
        if (task == std::end(kStatusTasks)) {
            OpenNextEditor(app, status);
            continue;
        }
        EAfterTask next = EAfterTask::GoOn;
        // If the task fails, the editor goes on, so that the map is not lost.
        co_await RunGuarded(RunTask(app, *task, next), "Back to the editor");
        if (next == EAfterTask::Play) co_return kStateLocalPlaying;
        if (next == EAfterTask::Leave) co_return kStateLocalEnd;
    }
}
