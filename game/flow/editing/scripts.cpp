// Scripts that the user of the map editor writes: plug-ins, and what a type of maps asks of a map.
#include "game/application/content/scripts.h"
#include "game/application/ctn_app.h"
#include "game/application/script_editor.h"
#include "game/flow/editing/tasks.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/editor_common.h"
#include "system/archive_nod.h"

// None of them runs meanwhile.
static FEdit Edit(CGameCtnApp& app, CMwNodRef<CPlugFileTextScript> script, u32 contextClassId, CFastStringInt name = {})
{
    // Held by reference, because the routine waits below while the script is edited and still
    // needs the editor afterwards.
    const CMwNodRef<CGameCtnEditorCommon> editor = GetMapEditor(app);
    // A null script ends the task here, before the plug-ins are unloaded.
    if (!editor || !script) co_return EEdit::GoOn;
    editor->UnloadPlugins();
    co_await EditScript(app, { .Script = script,
                               .Params = { .ContextClassId = contextClassId,
                                           .RequireContextRequired = true,
                                           .KeepSource = true,
                                           .EngineLibraries = { "MathLib", "TextLib", "MapUnits" },
                                           .FindText = FindScriptText },
                               .Name = name });
    // Has to follow the wait, as it makes up for UnloadPlugins above.
    editor->ReloadPlugins();
    co_return EEdit::GoOn;
}

FEdit CreatePlugin(CGameCtnApp& app)
{
    const CMwNodRef<CPlugFileTextScript> script = new CPlugFileTextScript;
    // The first line names the class that is passed below as the context, since Edit sets
    // RequireContextRequired. The loop yields on each pass, for without that it would hold on to
    // control.
    script->Text = "#RequireContext CGameCtnEditorPluginScriptHandler\n\nwhile(True)\n{\n\tyield;\n}";
    return Edit(app, script, ClassIdOf<CGameCtnEditorPluginScriptHandler>,
                GetScriptSearchFolders(app, u"EditorPlugins").OfTitle);
}

FEdit EditPlugin(CGameCtnApp& app)
{
    const CGameCtnEditorCommon* const editor = GetMapEditor(app);
    // Without a map editor or a chosen plug-in this is null. Edit then gets a null script and the
    // editor goes on.
    CSystemFid* const file = editor ? editor->PluginToEdit.Get() : nullptr;
    return Edit(app, file ? LoadNodRefFromFid<CPlugFileTextScript>(*file) : nullptr,
                ClassIdOf<CGameCtnEditorPluginScriptHandler>);
}

FEdit EditMapType(CGameCtnApp& app)
{
    // Needs a current map, whose parameters name the script.
    return Edit(app, LoadScriptFile(app, u"MapTypes", app.GetChallenge()->ChallengeParameters->MapType),
                ClassIdOf<CGameCtnEditorMapTypeScriptHandler>);
}
