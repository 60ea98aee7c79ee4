/*
 * Runs the script editor for the map editor's plug-ins and its map type. Each routine suspends
 * while EditScript runs, then tells PluginManager to pick up the result. Whether a save took place
 * is judged from the script's Fid, since EditScript's own result is not used.
 */
#include "game/map_editor/script/script_editing.h"

#include "game/application/ctn_app.h"
#include "game/application/script_editor.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/script/map_type_handler.h"
#include "game/map_editor/script/plugins.h"
#include "system/fid.h"

// Opens a plug-in that has just been saved, unless ReloadAll has opened it already.
static void OpenNewPlugin(CGameCtnEditorCommon& editor, const CFastStringInt name)
{
    editor.PluginManager->ReloadAll();
    editor.PluginManager->ChooseToEdit(name);
    if (!editor.PluginManager->IsOpen(name)) editor.PluginManager->Toggle(name);
}

CMwRoutine EditNewPlugin(CGameCtnEditorCommon& editor)
{
    // The reference parameter does not keep the editor alive while the coroutine is suspended;
    // this counted reference in its frame does.
    const CMwNodRef<CGameCtnEditorCommon> held = &editor;
    // Needed just for its compile settings; it is never handed to PluginManager.
    const CMwNodRef<CGameCtnEditorPluginScriptHandler> plugin = new CGameCtnEditorPluginScriptHandler;
    const CMwNodRef<CPlugFileTextScript> script = new CPlugFileTextScript;
    script->Text = "#RequireContext CGameCtnEditorPluginScriptHandler\n\nwhile(True)\n{\n\tyield;\n}";
    co_await EditScript(*editor.App, { .Script = script,
                                       .Params = plugin->GetCompileSettings(),
                                       .ProposedName = u"Plugin",
                                       .ProposedFolder = u"EditorPlugins\\" });
    // If there is no file, the user has not saved the plug-in.
    if (script->Fid) OpenNewPlugin(editor, script->Fid->FileName);
}

CMwRoutine EditPlugin(CGameCtnEditorCommon& editor)
{
    const CMwNodRef<CGameCtnEditorCommon> held = &editor;
    const CMwNodRef<CGameCtnEditorPluginScriptHandler> plugin = new CGameCtnEditorPluginScriptHandler;
    const CMwNodRef<CPlugFileTextScript> script = editor.PluginManager->UnloadForEdit();
    if (script) co_await EditScript(*editor.App, { .Script = script, .Params = plugin->GetCompileSettings() });
    // True if the user has saved the script under another name.
    const bool isNew = script && script->Fid && script->Fid != editor.PluginToEdit.Get();
    // A null script, one with no file and one still on the same file all take the second branch,
    // so the plug-in taken out by UnloadForEdit is loaded again even when nothing was edited.
    isNew ? OpenNewPlugin(editor, script->Fid->FileName) : editor.PluginManager->LoadAgainAfterEdit();
}

CMwRoutine EditMapType(CGameCtnEditorCommon& editor)
{
    const CMwNodRef<CGameCtnEditorCommon> held = &editor;
    const CMwNodRef<CGameCtnEditorMapTypeScriptHandler> mapType = editor.EditorMapType;
    if (!mapType || !mapType->GetScript()) co_return;
    co_await EditScript(*editor.App, { .Script = mapType->GetScript(), .Params = mapType->GetCompileSettings() });
    // Runs after EditScript finishes, with no check on whether the script changed.
    editor.PluginManager->StartMapType();
}
