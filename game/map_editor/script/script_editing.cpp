#include "game/map_editor/script/script_editing.h"

#include "game/application/ctn_app.h"
#include "game/application/script_editor.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/script/map_type_handler.h"
#include "game/map_editor/script/plugins.h"
#include "system/fid.h"

CMwRoutine CreatePlugin(CGameCtnEditorCommon& editor)
{
    const CMwNodRef<CGameCtnEditorCommon> held = &editor;
    const CMwNodRef<CGameCtnEditorPluginScriptHandler> plugin = new CGameCtnEditorPluginScriptHandler;
    const CMwNodRef<CPlugFileTextScript> script = new CPlugFileTextScript;
    script->Text = "#RequireContext CGameCtnEditorPluginScriptHandler\n\nwhile(True)\n{\n\tyield;\n}";
    co_await EditScript(
        *editor.App,
        { .Script = script, .Params = plugin->GetCompileSettings(), .Name = u"Plugin", .Folder = u"EditorPlugins\\" });
    if (!script->Fid) co_return; // it was not saved
    const CFastStringInt name = script->Fid->FileName;
    editor.Plugins->Reload();
    editor.Plugins->ChooseToEdit(name);
    if (!editor.Plugins->IsOpen(name)) editor.Plugins->Toggle(name); // one of that name may have been open before
}

CMwRoutine EditPlugin(CGameCtnEditorCommon& editor)
{
    const CMwNodRef<CGameCtnEditorCommon> held = &editor;
    const CMwNodRef<CGameCtnEditorPluginScriptHandler> plugin = new CGameCtnEditorPluginScriptHandler;
    const CMwNodRef<CPlugFileTextScript> script = editor.Plugins->BeginEdit();
    if (script) co_await EditScript(*editor.App, { .Script = script, .Params = plugin->GetCompileSettings() });
    editor.Plugins->EndEdit();
}

CMwRoutine EditMapType(CGameCtnEditorCommon& editor)
{
    const CMwNodRef<CGameCtnEditorCommon> held = &editor;
    const CMwNodRef<CGameCtnEditorMapTypeScriptHandler> mapType = editor.EditorMapType;
    if (!mapType || !mapType->GetScript()) co_return;
    co_await EditScript(*editor.App, { .Script = mapType->GetScript(), .Params = mapType->GetCompileSettings() });
    editor.Plugins->StartMapType();
}
