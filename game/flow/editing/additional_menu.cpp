// The additional menu of the map editor: the map's type, difficulty, music, password and more.
#include "core/text/format.h"
#include "game/application/content/scripts.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/maps/course.h"
#include "game/application/maps/light_maps.h"
#include "game/application/translated.h"
#include "game/dialogs/editing/choose_pack.h"
#include "game/dialogs/editing/editor_menus.h"
#include "game/dialogs/editing/imports.h"
#include "game/dialogs/editing/shadow_quality.h"
#include "game/flow/editing/tasks.h"
#include "game/flow/main_loop.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/script/map_type_handler.h"
#include "game/menu_pages/editing/map_type_dialog.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/editing/map_dialogs.h"
#include "game/menus/menu_answers.h"
#include "game/user_folders.h"
#include "plug/font/text_state.h"

#include <functional>
#include <tuple>

// The tuple holds copies, so ChangeMap can take one before a dialog and compare it with another
// afterwards. A setting that is missing here does not count as a change there, so a dialog that
// edits a further setting needs an entry in this list.
static auto GetSettings(const CGameCtnChallenge& map)
{
    const CGameCtnChallengeParameters& of = *map.ChallengeParameters;
    return std::tuple(map.Difficulty, map.NbLaps, of.MapType, of.MapStyle, of.GoldTime, of.SilverTime, of.BronzeTime);
}

// Opens a dialog that changes the map by itself. The map is only marked as modified if its settings are other ones
// afterwards, because the user may only have looked.
static CMwRoutine ChangeMap(CGameCtnApp& app, std::function<CGameCtnMenus::CAnswer()> open)
{
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    const auto former = GetSettings(*map);
    co_await WaitForAnswer(app.Menus, open());
    // The |= keeps a flag that was set earlier: a map with unsaved changes stays modified even if
    // this dialog changes nothing.
    map->IsModified |= GetSettings(*map) != former;
}

// Two comparisons enclose one dialog. ChangeMap compares the settings to decide on IsModified,
// while the SMapRules taken here decide whether the editor hears of changed rules. The editor is
// looked up after the wait, and without one only this notice is left out.
FEditorTask ChooseMapType(CGameCtnApp& app)
{
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    const SMapRules former(*map);
    co_await ChangeMap(app, [&] { return app.Menus->Part<CMapTypeDialog>().DialogSetChallengeType(); });
    CGameCtnEditorCommon* const editor = GetMapEditor(app);
    if (editor && SMapRules(*map) != former) editor->MarkChanged(CGameCtnEditorCommon::EChange::Rules);
    co_return EAfterTask::GoOn;
}

namespace {

// The start folder of the file dialog and the relative name of the chosen script both depend on
// this folder, so they have to use the same constant.
constexpr std::u16string_view kModes = u"Modes";

CMwRoutine EditComments(CGameCtnApp& app)
{
    constexpr u32 kMaxLength = 100;
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    const auto answer = app.BasicDialogs->DoAskString(
        { .Message = Translated(u"Map comments:"), .Text = map->Comments, .MaxLength = kMaxLength });
    if (co_await WaitForAnswer(app.BasicDialogs, answer) != EDialogAnswer::Yes) co_return;
    map->Comments = app.BasicDialogs->String;
    // A confirmed text marks the map even if it equals the former one, because nothing is compared
    // here as it is in ChangeMap.
    map->IsModified = true;
}

CMwRoutine ChooseMusic(CGameCtnApp& app)
{
    const std::optional<u32> chosen =
        co_await CPackDialog::DialogChoosePackDesc(app.Menus, { .Packs = app.MusicFids.Get(),
                                                                .Title = Translated(u"Select music"),
                                                                .HasDefault = true,
                                                                .ImportLabel = Translated(u"Add your own music"),
                                                                .Import = [&app] { return ImportMusicFile(app); } });
    CGameCtnEditorCommon* const editor = GetMapEditor(app);
    // The list of songs is read after the dialog, because the player may have added a song there.
    const auto& musics = app.MusicFids.Get();
    // Without a choice the music stays as it is. A number past the end of the list passes null to
    // the editor: with three songs, 1 sets the second song and 3 sets null.
    if (chosen && editor) editor->SetMapMusicPackDesc(*chosen < musics.size() ? musics[*chosen].Get() : nullptr);
}

// No password at all leaves the map untouched, an empty one clears the stored value at once, and
// any other one is only stored after a question.
CMwRoutine LockMap(CGameCtnApp& app)
{
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    const std::optional<CFastStringInt> password = co_await app.DialogAskPassword();
    if (!password) co_return;
    // This comes before the branches because both of them write HashedPassword.
    map->IsModified = true;
    if (password->empty()) {
        map->HashedPassword = {};
        co_return co_await Tell(app, u"Map unlocked.");
    }
    // A password may contain style codes, which would format the message instead of being shown,
    // so they are escaped for the question only.
    const CFastStringInt question = FormatArgs(Translated(u"Do you really want to lock the map\nusing password '%1'?"),
                                               { EscapeStyleCodes(*password) });
    // No is not a way to cancel here. Its button says Unlock, and the answer replaces a former
    // password with the default value, as an empty password does.
    const bool isLocked =
        co_await AskYesNo(app.BasicDialogs, { .Message = question, .Yes = u"Lock", .No = Translated(u"Unlock") });
    map->HashedPassword = isLocked ? MakeCheckValue(ToUtf8(*password)) : SMd5();
}

// Plays the map in a mode of the player's choice.
FEditorTask PlayWithMode(CGameCtnApp& app)
{
    const CMwNodRef<CGameDialogs> dialogs = app.BasicDialogs;
    if (!app.GetChallenge()->IsValidated()) {
        co_await Tell(app, u"Map must be validated first.");
        co_return EAfterTask::GoOn;
    }
    const auto answer = dialogs->DoDialogOpen({ .Kind = kScriptsFolder, .ClassId = ClassIdOf<CPlugFileTextScript> },
                                              { .Message = Translated(u"Select a rules script"),
                                                .Path = GetScriptSearchFolders(app, kModes).OfTitleInContext });
    if (co_await WaitForAnswer(dialogs, answer) != EDialogAnswer::Yes) co_return EAfterTask::GoOn;
    // The mode is named relative to the Modes folder and without its ending, so Short.Script.txt
    // in that folder becomes Short. A script for which no such name can be made ends the choice
    // without starting a game.
    const auto name = GetScriptRelativeName(app, kModes, dialogs->GetChosenFolder() + dialogs->GetChosenName(), false);
    if (!name) co_return EAfterTask::GoOn;
    // The name of the script and the kind of start are left for the code that acts on Play, so
    // both are set before this routine returns.
    app.Flow->EditorModeScriptName = *name;
    if (CGameCtnEditorCommon* const editor = GetMapEditor(app))
        editor->TestStart = CGameCtnEditorCommon::ETestStart::MapWithMode;
    co_return EAfterTask::Play;
}

} // namespace

// The menu comes again after most choices.
FEditorTask ShowMapSettingsMenu(CGameCtnApp& app)
{
    // The wait is in the loop header, so each branch that does not return shows the menu again one
    // frame later.
    for (;; co_await NextFrame()) {
        const u32 answer =
            co_await WaitForAnswer(app.Menus, app.Menus->Part<CEditorMenus>().DialogEditorAdditionalMenu_Show());
        // The map may be gone once the wait is over, and the branches below use it without a
        // check.
        if (!app.GetChallenge()) co_return EAfterTask::Leave;
        if (answer == CEditorMenus::kComments)
            co_await EditComments(app);
        else if (answer == CEditorMenus::kMapType)
            co_await ChooseMapType(app);
        else if (answer == CEditorMenus::kObjectives && app.GetChallenge()->IsRaceMapType())
            co_await ChangeMap(app, [&] { return app.Menus->Part<CMapDialogs>().DialogCreateObjectives(); });
        else if (answer == CEditorMenus::kDifficulty)
            co_await ChangeMap(app, [&] { return app.Menus->Part<CMapDialogs>().DialogSetDifficulty(); });
        else if (answer == CEditorMenus::kMusic)
            co_await ChooseMusic(app);
        else if (answer == CEditorMenus::kPassword)
            co_await LockMap(app);
        else if (answer == CEditorMenus::kPlay)
            co_return co_await PlayWithMode(app);
        else if (answer == CEditorMenus::kShadows) {
            const auto& choice = app.Menus->Part<CShadowQualityDialog>();
            co_await HmsLightMapComputeCurrent(
                app, { .Quality = choice.GetQuality(), .SavesEachBounce = choice.SavesEachBounce() });
        } else {
            // Answers that no branch above handles end here and close the menu. Objectives arrive
            // here only if the map is not of the race type, since the branch above takes race
            // maps. The snap camera needs an editor whose interface exists.
            const CGameCtnEditorCommon* const editor = GetMapEditor(app);
            if (answer == CEditorMenus::kSnapCamera && editor && editor->EditorInterface)
                editor->GetScreen()->EditSnapCamera();
            // If the type of the map has a script, that script lets the user edit the objectives.
            if (answer == CEditorMenus::kObjectives && editor && editor->EditorMapType)
                editor->EditorMapType->AddEvent(CGameCtnEditorPluginScriptEvent::EditObjectives);
            co_return EAfterTask::GoOn;
        }
    }
}
