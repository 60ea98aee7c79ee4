/*
 * Shows the dialog for the clips of the map again and again until the user closes it, edits a clip
 * or records a run. Removals need consent and lead back to the dialog, while a recording leaves it
 * by returning Play.
 */
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/flow/editing/next_editor.h"
#include "game/flow/editing/tasks.h"
#include "game/flow/main_loop.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/editor_common.h"
#include "game/menu_pages/editing/cut_scenes_dialog.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_answers.h"

// The pointer to the method lets clips and clip groups share one order of steps: consent, removal,
// flag. A refusal therefore leaves the map unmodified.
static CMwRoutine Remove(CGameCtnApp& app, const char16_t* question, void (CCutScenesDialog::*remove)())
{
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    if (!co_await AskConsent(app.BasicDialogs, { .Message = Translated(question) })) co_return;
    (app.Menus->Part<CCutScenesDialog>().*remove)();
    map->IsModified = true;
}

FEditorTask ShowCutScenesDialog(CGameCtnApp& app)
{
    for (; app.Menus && app.GetChallenge(); co_await NextFrame()) {
        auto& dialog = app.Menus->Part<CCutScenesDialog>();
        const u32 answer = co_await WaitForAnswer(app.Menus, dialog.DialogEditCutScenes());
        if (answer == CCutScenesDialog::kRemoveClip)
            co_await Remove(app, u"Really remove clip?", &CCutScenesDialog::DialogEditCutScenes_RemoveClip);
        else if (answer == CCutScenesDialog::kRemoveClipGroup)
            co_await Remove(app, u"Really remove clip group?", &CCutScenesDialog::DialogEditCutScenes_RemoveClipGroup);
        else if (answer == CCutScenesDialog::kRecordGhost) {
            CGameCtnEditorCommon* const editor = GetMapEditor(app);
            // The continue still passes the wait in the loop header, so a recording that cannot be
            // prepared brings the dialog back in the next frame.
            if (!editor || !co_await app.Flow->PrepareToRecordCutSceneGhost()) continue;
            editor->TestStart = CGameCtnEditorCommon::ETestStart::Map;
            co_return EAfterTask::Play;
        } else {
            if (answer == CCutScenesDialog::kEdit) OpenCutSceneEditor(app);
            break;
        }
    }
    co_return EAfterTask::GoOn;
}
