#include "game/flow/editing/next_editor.h"

#include "core/class_registry.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/switcher.h"
#include "game/dialogs/editing/map_editor_dialogs.h"
#include "game/map_editor/editor_common.h"

#include <algorithm>

using FEditor = CMwNodRef<CGameEditorModule>;

// With all tools, or with few. Kinds of games may have their own.
static FEditor MakeMapEditor(CGameCtnApp& app)
{
    using enum CGameEditorModule::EMapEditor;
    const bool isSimple = app.IsEditorSimple;
    FEditor editor = app.CreateEditorModule(u32(isSimple ? Simple : Free));
    if (!editor)
        editor.SetNod(CreateNodByClassId(isSimple ? ClassIdOf<CGameCtnEditorSimple> : ClassIdOf<CGameCtnEditorFree>));
    return editor;
}

// Whoever brings an editor adds the status that asks for it.
static constexpr struct SNextEditor {
    EEditorStatus Status; // of the editor before
    FEditor (*Make)(CGameCtnApp&);
} kNextEditors[] = {
    { EEditorStatus::LeaveCutScene, MakeMapEditor },
    { EEditorStatus::LeaveSolid, MakeMapEditor },
};

static void EnterEditor(CGameCtnApp& app)
{
    auto* const editor = dynamic_cast<CGameCtnEditorCommon*>(app.Editor.Nod());
    if (editor && app.Menus) editor->Dialogs = &app.Menus->Part<CMapEditorDialogs>();
    app.Switcher->SwitchModule(CGameSwitcher::EMode::Editor);
}

void OpenMapEditor(CGameCtnApp& app)
{
    if (!app.Editor) app.Switcher->SetEditor(MakeMapEditor(app));
    EnterEditor(app);
}

void OpenNextEditor(CGameCtnApp& app, EEditorStatus status)
{
    const SNextEditor* const next = std::ranges::find(kNextEditors, status, &SNextEditor::Status);
    const FEditor editor = next == std::end(kNextEditors) ? nullptr : next->Make(app);
    if (!editor) return;
    app.Switcher->SetEditor(editor);
    EnterEditor(app);
}
