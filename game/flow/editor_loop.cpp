// While a map is edited: what its editor cannot do alone.
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/local_game.h"
#include "game/application/maps/default_ghosts.h"
#include "game/application/maps/light_maps.h"
#include "game/application/maps/load.h"
#include "game/application/maps/save.h"
#include "game/application/maps/translated.h"
#include "game/application/menu_sounds.h"
#include "game/application/switcher.h"
#include "game/dialogs/editing/choose_pack.h"
#include "game/dialogs/editing/editor_menus.h"
#include "game/dialogs/editing/imports.h"
#include "game/dialogs/editing/map_editor_dialogs.h"
#include "game/dialogs/editing/shadow_quality.h"
#include "game/flow/downloads/install.h"
#include "game/flow/local_play.h"
#include "game/flow/main_loop.h"
#include "game/flow/quick_save.h"
#include "game/map/document/challenge.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/editor_common.h"
#include "game/menu_pages/editing/map_type_dialog.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/editing/map_dialogs.h"
#include "game/menus/menu_answers.h"
#include "game/user_folders.h"
#include "system/archive_nod.h"
#include "system/paths.h"

#include <algorithm>
#include <tuple>

namespace {

// How a task ends. The loop in GameState_LocalLoopEditor runs the editor again after GoOn, and
// turns Play into kStateLocalPlaying and Leave into kStateLocalEnd.
enum class EEdit { GoOn, Play, Leave };
using FEdit = CMwRoutineOf<EEdit>;

FEdit TestMap(CGameCtnApp&) { co_return EEdit::Play; }

// Whoever drives it to the finish shows that others can.
FEdit ValidateMap(CGameCtnApp& app)
{
    using enum CGameEditorModule::EMapEditor;
    constexpr u32 kValidation = 3;
    const auto* const editor = dynamic_cast<CGameCtnEditorCommon*>(app.Editor.Nod());
    // The drive begins if the editor was left with the validation parameter and is of the kind
    // Free or Simple. In other cases, also when another editor runs, the user is back in the
    // editor.
    const bool isDriven = editor && editor->ExitParameter == kValidation &&
                          (editor->GetMapEditor() == Free || editor->GetMapEditor() == Simple);
    co_return isDriven ? EEdit::Play : EEdit::GoOn;
}

FEdit QuitEditor(CGameCtnApp& app)
{
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    // The question is asked just for a modified map. Without a map, or with an unmodified one, the
    // user leaves at once.
    if (map && map->IsModified &&
        !co_await AskYesNo(app.BasicDialogs,
                           { Translated(u"The map has been modified.\nDo you really want to quit?") }))
        co_return EEdit::GoOn;
    // Comes after the question, so that the ghosts are still there if the user stays.
    DeleteInternalDefaultGhosts();
    co_return EEdit::Leave;
}

FEdit SaveMap(CGameCtnApp& app)
{
    co_await SaveEditorChallenge(app, true);
    co_return EEdit::GoOn;
}
FEdit SaveMapAgain(CGameCtnApp& app)
{
    co_await SaveInOwnFile(app);
    co_return EEdit::GoOn;
}
FEdit SaveSimpleMap(CGameCtnApp& app)
{
    // This is a plain function and no coroutine, so the flag is set before the routine of SaveMap
    // exists, and the save finds it in the map.
    if (app.GetChallenge()) app.GetChallenge()->CreatedWithEditorSimple = app.IsEditorSimple;
    return SaveMap(app);
}

FEdit SaveSolution(CGameCtnApp& app)
{
    // The last argument says that the player has asked for this save. Such a save replaces even a
    // quicker run that was saved before.
    co_await QuickSavePlayerBestGhost(app, false, true);
    co_return EEdit::GoOn;
}

FEdit ComputeShadows(CGameCtnApp& app)
{
    co_await HmsLightMapComputeCurrent(app, { .AcceptsSmallCache = false, .ChecksSolids = true });
    co_return EEdit::GoOn;
}

FEdit EditTools(CGameCtnApp& app)
{
    co_await WaitForAnswer(app.Menus, app.Menus->Part<CEditorMenus>().DialogEditorEraseAll_Show());
    co_return EEdit::GoOn;
}

// In a dialog that does it by itself.
CMwRoutine ChangeMap(CGameCtnApp& app, CGameCtnMenus::CAnswer answer)
{
    // Taken before the wait, so that the mark below goes to the map for which the dialog was
    // opened, even if the application has another one by then.
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    co_await WaitForAnswer(app.Menus, answer);
    // The answer itself is not looked at, so the map counts as modified however the dialog was
    // closed. QuitEditor will then ask before it leaves.
    if (map) map->IsModified = true;
}

FEdit ChooseMapType(CGameCtnApp& app)
{
    // The dialog opens while the argument is evaluated. ChangeMap gets just the answer to wait
    // for.
    co_await ChangeMap(app, app.Menus->Part<CMapTypeDialog>().DialogSetChallengeType());
    co_return EEdit::GoOn;
}

CMwRoutine EditComments(CGameCtnApp& app)
{
    constexpr u32 kMaxLength = 100;
    // There must be a map: ShowAdditionalMenu makes sure of it before it calls this.
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    const auto answer = app.BasicDialogs->DoAskString(
        { .Message = Translated(u"Map comments:"), .Text = map->Comments, .MaxLength = kMaxLength });
    if (co_await WaitForAnswer(app.BasicDialogs, answer) != EDialogAnswer::Yes) co_return;
    // The dialogs hand over the typed text in String. It is read right after the answer, before
    // another question can use the same dialogs.
    map->Comments = app.BasicDialogs->String;
    map->IsModified = true;
}

CMwRoutine ChooseMusic(CGameCtnApp& app)
{
    // Empty if the user gave up, and then the music stays as it is. Otherwise an index into the
    // list, where an index past its end stands for the default.
    const std::optional<u32> chosen =
        co_await CPackDialog::DialogChoosePackDesc(app.Menus, { .Packs = app.MusicFids.Get(),
                                                                .Title = Translated(u"Select music"),
                                                                .HasDefault = true,
                                                                .AddLabel = Translated(u"Add your own music"),
                                                                .Import = [&app] { return ImportMusicFile(app); } });
    // Looked up after the wait, because a plain pointer from before it might no longer be valid.
    auto* const editor = dynamic_cast<CGameCtnEditorCommon*>(app.Editor.Nod());
    const auto& musics = app.MusicFids.Get(); // there may be a new one
    // With three musics, 0 to 2 choose one of them, and 3 or more passes null.
    if (chosen && editor) editor->SetMapMusicPackDesc(*chosen < musics.size() ? musics[*chosen].Get() : nullptr);
}

CMwRoutine LockMap(CGameCtnApp& app)
{
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    const std::optional<CFastStringInt> password = co_await app.DialogAskPassword();
    // No password means that the user gave up, and nothing changes. An empty password is an answer
    // too: it unlocks the map below.
    if (!password) co_return;
    // Set before the last question, since both of its answers write HashedPassword.
    map->IsModified = true;
    if (password->empty()) {
        map->HashedPassword = {};
        co_return co_await Tell(app, u"Map unlocked.");
    }
    const CFastStringInt question =
        FormatArgs(Translated(u"Do you really want to lock the map\nusing password '%1'?"), { *password });
    const bool isLocked =
        co_await AskYesNo(app.BasicDialogs, { .Message = question, .Yes = u"Lock", .No = Translated(u"Unlock") });
    // The map keeps a check value of the UTF-8 text and not the password itself. The answer
    // "Unlock" does not bring back a former password: it clears it, as an empty password does.
    map->HashedPassword = isLocked ? MakeCheckValue(ToUtf8(*password)) : SMd5();
}

// As long as it takes until it is in a file, or the player has given up.
FEdit SaveMacroblock(CGameCtnApp& app)
{
    constexpr std::string_view kEnding = ".Macroblock.Kvz";
    const CMwNodRef<CGameCtnEditorCommon> editor = dynamic_cast<CGameCtnEditorCommon*>(app.Editor.Nod());
    const CMwNodRef<CGameCtnMacroBlockInfo> block = editor ? editor->MacroBlockInfoToSave.Get() : nullptr;
    const CMwNodRef<CGameDialogs> dialogs = app.BasicDialogs;
    // Covers both a missing editor and an editor with nothing to save. Below this line, both
    // references are set.
    if (!block) co_return EEdit::GoOn;
    // The first proposal: the block's own name, in a folder named after its collection. Both
    // variables live outside the loop, so when the dialog comes again it shows what the user
    // entered last.
    CFastStringInt name = block->Name, folder = Widen(GetCollectionName(block->Ident.Collection)) + u"\\";
    // Each `continue` below passes through NextFrame, so the dialog is opened again in a later
    // frame.
    for (;; co_await NextFrame()) {
        const auto answer =
            dialogs->DoDialogSave({ .Kind = kBlocksFolder, .ClassId = ClassIdOf<CGameCtnMacroBlockInfo> },
                                  { .Message = Translated(u"Save macroblock"), .Name = name, .Path = folder });
        if (co_await WaitForAnswer(dialogs, answer) != EDialogAnswer::Yes) break;
        name = PathSanitize(dialogs->GetChosenName(), 0);
        folder = PathCanonical(dialogs->GetPath(), true);
        // The user may have typed the ending, which is added again below. "Loop.Macroblock.Kvz"
        // has 19 characters and the ending 15, so "Loop" remains. A name that is nothing but the
        // ending becomes empty and is refused by the next test.
        if (StringIntEndsWithNoCase(name, kEnding)) name.resize(name.size() - kEnding.size());
        if (name.empty()) {
            co_await Tell(app, u"You must choose a name for your macroblock.");
            continue;
        }
        const CFastStringInt path = folder + name + Widen(kEnding);
        const CMwNodRef<CSystemFid> file = UserFolders().FindFid(kBlocksFolder, path, true);
        // Without a file, or if the user does not want to overwrite one, the dialog comes again
        // with the same name.
        if (!file || !co_await MayOverwrite(dialogs, file, name)) continue;
        // The block has to bear its new identity before it is written, because that identity goes
        // into the file. The old values are kept in case the write fails.
        const auto former = std::tuple(block->Ident, block->Name, block->PageName);
        // The identity consists of the path with its ending, the former collection and the login
        // of the current user as author.
        block->Ident = { CMwId(ToUtf8(path)), block->Ident.Collection, CMwId(GetAuthorIdentity(app).Login) };
        block->Name = name;
        block->PageName = ToUtf8(folder);
        // The page name has forward slashes, "Blocks/Loops/" for the folder "Blocks\Loops\", while
        // the identity above keeps the path as it is.
        std::ranges::replace(block->PageName, '\\', '/');
        if (!CSystemArchiveNod::SaveNodToFid(*file, *block)) {
            // Puts back identity, name and page together, so that a failed save leaves the block
            // as it was. The user can then choose another place.
            std::tie(block->Ident, block->Name, block->PageName) = former;
            continue;
        }
        // Follows the successful write, since it works on the file.
        InstallMacroblockFile(app, *file);
        break;
    }
    // Reached after a save and also when the user gives up, so the request is settled in both
    // cases.
    editor->MacroBlockInfoToSave = {};
    co_return EEdit::GoOn;
}

// It comes again after each choice.
FEdit ShowAdditionalMenu(CGameCtnApp& app)
{
    for (;; co_await NextFrame()) {
        const u32 answer =
            co_await WaitForAnswer(app.Menus, app.Menus->Part<CEditorMenus>().DialogEditorAdditionalMenu_Show());
        // Looked up anew after each wait. The choices below use the map without a further test.
        if (!app.GetChallenge()) co_return EEdit::Leave;
        // The objectives are offered for race map types. With another type, that answer matches no
        // branch and ends in the last one, which closes the menu.
        if (answer == CEditorMenus::kComments)
            co_await EditComments(app);
        else if (answer == CEditorMenus::kMapType)
            co_await ChooseMapType(app);
        else if (answer == CEditorMenus::kObjectives && app.GetChallenge()->IsRaceMapType())
            co_await ChangeMap(app, app.Menus->Part<CMapDialogs>().DialogCreateObjectives());
        else if (answer == CEditorMenus::kDifficulty)
            co_await ChangeMap(app, app.Menus->Part<CMapDialogs>().DialogSetDifficulty());
        else if (answer == CEditorMenus::kMusic)
            co_await ChooseMusic(app);
        else if (answer == CEditorMenus::kPassword)
            co_await LockMap(app);
        else if (answer == CEditorMenus::kShadows) {
            // The dialog part still holds what the user has set, so quality and bounces are read
            // from it. ComputeShadows passes neither of them.
            const auto& choice = app.Menus->Part<CShadowQualityDialog>();
            co_await HmsLightMapComputeCurrent(
                app, { .Quality = choice.GetQuality(), .KeepsBounces = choice.KeepsBounces() });
        } else
            co_return EEdit::GoOn;
    }
}

// Whatever is not listed goes straight back to the editor.
constexpr struct SEditorTask {
    // Each status should stand in the table once, because the search takes the first match.
    EEditorStatus Status;
    FEdit (*Run)(CGameCtnApp&);
} kEditorTasks[] = {
    { EEditorStatus::Test, TestMap },
    { EEditorStatus::TestWithParameter, ValidateMap },
    { EEditorStatus::Save, SaveMap },
    { EEditorStatus(6), SaveMapAgain },
    { EEditorStatus::SavePuzzle, SaveSolution },
    { EEditorStatus::EditTools, EditTools },
    { EEditorStatus::Quit, QuitEditor },
    { EEditorStatus(13), SaveSimpleMap },
    { EEditorStatus::ComputeShadows, ComputeShadows },
    { EEditorStatus::AdditionalTools, ShowAdditionalMenu },
    { EEditorStatus(25), SaveMacroblock },
    { EEditorStatus::ChooseMapType, ChooseMapType },
};

} // namespace

// A new one learns where it begins. After a test drive it is there already.
static void StartEditor(CGameCtnApp& app)
{
    auto* const editor = dynamic_cast<CGameCtnEditorCommon*>(app.Editor.Nod());
    // The mode is None when no module runs yet. In another mode the editor has been started
    // before, and a second start would begin its work anew.
    if (!editor || app.Switcher->GetMode() != CGameSwitcher::EMode::None) return;
    editor->InputsReplay.Mode = EInputsReplayMode(app.Flow->InputsReplayMode);
    if (app.Menus) editor->Dialogs = &app.Menus->Part<CMapEditorDialogs>();
    // Comes last, so that the editor already has its replay mode and, if there are menus, its
    // dialogs when it starts.
    editor->StartEditing(editor->GetDefaultSetup());
}

// Hands the result over through `next`, as a CMwRoutine returns no value. If the task ends early,
// `next` keeps the value GoOn that the caller gave it, and the editor runs again.
static CMwRoutine RunTask(CGameCtnApp& app, const SEditorTask& task, EEdit& next) { next = co_await task.Run(app); }

CMwRoutineOf<EGameState> GameState_LocalLoopEditor(CGameCtnApp& app)
{
    // Must come before SwitchModule, because StartEditor tells a new editor by the mode None.
    if (app.Switcher) StartEditor(app);
    if (app.Switcher) app.Switcher->SwitchModule(CGameSwitcher::EMode::Editor);
    app.Sounds->PlayMenuMusic(CGameMenuSounds::Editor, true);
    for (;; co_await NextFrame()) {
        // Read again on each pass, since a task may have removed or replaced the editor. The
        // reference keeps it alive while RunEditor waits.
        const CMwNodRef<CGameCtnEditor> editor = app.Editor;
        if (!editor) co_return kStateLocalEnd;
        const EEditorStatus status = co_await editor->RunEditor();
        const SEditorTask* const task = std::ranges::find(kEditorTasks, status, &SEditorTask::Status);
        // Goes through NextFrame and then runs the editor again.
        if (task == std::end(kEditorTasks)) continue;
        EEdit next = EEdit::GoOn;
        co_await RunBranch(RunTask(app, *task, next), "Back to the editor"); // the map is still there
        if (next == EEdit::Play) co_return kStateLocalPlaying;
        if (next == EEdit::Leave) co_return kStateLocalEnd;
    }
}
