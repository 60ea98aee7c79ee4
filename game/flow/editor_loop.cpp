// While a map is edited: what its editor cannot do alone.
#include "game/application/ctn_app.h"
#include "game/application/local_game.h"
#include "game/application/maps/default_ghosts.h"
#include "game/application/maps/light_maps.h"
#include "game/application/maps/save.h"
#include "game/application/maps/translated.h"
#include "game/application/menu_sounds.h"
#include "game/application/switcher.h"
#include "game/dialogs/editing/editor_menus.h"
#include "game/dialogs/editing/shadow_quality.h"
#include "game/editors/editor.h"
#include "game/flow/local_play.h"
#include "game/map/document/challenge.h"
#include "game/menu_pages/editing/map_type_dialog.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_answers.h"

#include <algorithm>

namespace {

enum class EEdit { GoOn, Play, Leave };
using FEdit = CMwRoutineOf<EEdit>;

FEdit TestMap(CGameCtnApp&) { co_return EEdit::Play; }

FEdit QuitEditor(CGameCtnApp& app)
{
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    if (map && map->IsModified &&
        !co_await AskYesNo(app.BasicDialogs,
                           { Translated(u"The map has been modified.\nDo you really want to quit?") }))
        co_return EEdit::GoOn;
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
    if (app.GetChallenge()) app.GetChallenge()->CreatedWithEditorSimple = app.IsEditorSimple;
    return SaveMap(app);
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

FEdit ChooseMapType(CGameCtnApp& app)
{
    co_await WaitForAnswer(app.Menus, app.Menus->Part<CMapTypeDialog>().DialogSetChallengeType());
    co_return EEdit::GoOn;
}

CMwRoutine EditComments(CGameCtnApp& app)
{
    constexpr u32 kMaxLength = 100;
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    const auto answer = app.BasicDialogs->DoAskString(
        { .Message = Translated(u"Map comments:"), .Text = map->Comments, .MaxLength = kMaxLength });
    if (co_await WaitForAnswer(app.BasicDialogs, answer) == EDialogAnswer::Yes) map->Comments = app.BasicDialogs->String;
}

// It comes again after each choice.
FEdit ShowAdditionalMenu(CGameCtnApp& app)
{
    for (;; co_await NextFrame()) {
        const u32 answer =
            co_await WaitForAnswer(app.Menus, app.Menus->Part<CEditorMenus>().DialogEditorAdditionalMenu_Show());
        if (!app.GetChallenge()) co_return EEdit::Leave;
        if (answer == CEditorMenus::kComments)
            co_await EditComments(app);
        else if (answer == CEditorMenus::kMapType)
            co_await ChooseMapType(app);
        else if (answer == CEditorMenus::kShadows) {
            const auto& choice = app.Menus->Part<CShadowQualityDialog>();
            co_await HmsLightMapComputeCurrent(app,
                                               { .Quality = choice.GetQuality(), .KeepsBounces = choice.KeepsBounces() });
        } else
            co_return EEdit::GoOn;
    }
}

// Whatever is not listed goes straight back to the editor.
constexpr struct SEditorTask {
    EEditorStatus Status;
    FEdit (*Run)(CGameCtnApp&);
} kEditorTasks[] = {
    { EEditorStatus::Test, TestMap },
    { EEditorStatus::Save, SaveMap },
    { EEditorStatus(6), SaveMapAgain },
    { EEditorStatus::EditTools, EditTools },
    { EEditorStatus::Quit, QuitEditor },
    { EEditorStatus(13), SaveSimpleMap },
    { EEditorStatus::ComputeShadows, ComputeShadows },
    { EEditorStatus::AdditionalTools, ShowAdditionalMenu },
    { EEditorStatus::ChooseMapType, ChooseMapType },
};

} // namespace

CMwRoutineOf<EGameState> GameState_LocalLoopEditor(CGameCtnApp& app, bool)
{
    if (app.Switcher) app.Switcher->SwitchModule(CGameSwitcher::EMode::Editor);
    app.Sounds->PlayMenuMusic(CGameMenuSounds::Editor, true);
    for (;; co_await NextFrame()) {
        const CMwNodRef<CGameCtnEditor> editor = app.Editor;
        if (!editor) co_return kStateLocalEnd;
        const EEditorStatus status = co_await editor->RunEditor();
        const SEditorTask* const task = std::ranges::find(kEditorTasks, status, &SEditorTask::Status);
        if (task == std::end(kEditorTasks)) continue;
        const EEdit next = co_await task->Run(app);
        if (next == EEdit::Play) co_return kStateLocalPlaying;
        if (next == EEdit::Leave) co_return kStateLocalEnd;
    }
}
