#include "game/session/tools/server_methods.h"

#include "game/application/ctn_app.h"
#include "game/session/ctn_network.h"
#include "game/session/mode_script/playground_script.h"
#include "game/session/mode_script/xml_rpc.h"
#include "game/session/tools/mode_settings.h"
#include "net/remote/script_values.h"
#include "plug/file/file_text_script.h"

namespace {

constexpr const char *kNoMode = "Not in script mode.", *kNoScript = "No current script.";

// The script of the game mode.

xmlrpc_value* GetModeScriptText(CGameCtnNetwork& session, const SToolCall& call)
{
    if (!session.ModeScript) return AnswerTool(call, kNoMode);
    const CPlugFileTextScript* const script = session.ModeScript->GetScript();
    return BuildRpcValue(call, "s", script ? script->Text : CFastString());
}

CFastString SetModeScriptText(CGameCtnNetwork& session, const CFastString& text)
{
    if (!session.ModeScript) return kNoMode;
    if (session.App && session.App->IsModeScriptAvailable())
        return "The script cannot be modified."; // the local game keeps its own mode script
    const CMwNodRef<CPlugFileTextScript> script(new CPlugFileTextScript);
    script->Text = text;
    CFastString errors;
    return session.ModeScript->SetScript(script.Get(), &errors) ? "" : "Script error: " + errors;
}

// Returns why there is no script. Empty if there is one.
CFastString FindMissingScript(const CGameCtnNetwork& session)
{
    if (!session.ModeScript) return kNoMode;
    return session.ModeScript->GetCompiledScript() ? "" : kNoScript;
}

xmlrpc_value* GetModeScriptInfo(CGameCtnNetwork& session, const SToolCall& call)
{
    if (const CFastString missing = FindMissingScript(session); !missing.empty()) return AnswerTool(call, missing);
    const SModeScriptInfo info = DescribeModeScript(session.ModeScript->GetCompiledScript());
    CFastStringInt types;
    for (const CFastStringInt& type : info.MapTypes) types += (types.empty() ? u"" : u",") + type;
    const CRpcValue settings(ScriptSettingsDescToXmlRpc(call, info.Settings));
    if (!settings) return nullptr;
    const CFastString noName; // tools are not told the name of the mode
    return BuildRpcValue(call, "{s:s,s:s,s:s,s:s,s:V}", "Name", noName, "CompatibleMapTypes", types, "Description",
                         info.Description, "Version", info.Version, "ParamDescs", settings.get());
}

xmlrpc_value* GetModeScriptSettings(CGameCtnNetwork& session, const SToolCall& call)
{
    if (const CFastString missing = FindMissingScript(session); !missing.empty()) return AnswerTool(call, missing);
    return ScriptSettingsToXmlRpc(call, CollectModeScriptSettings(session));
}

xmlrpc_value* SetModeScriptSettings(CGameCtnNetwork& session, const SToolCall& call, const SToolStruct& values)
{
    if (const CFastString missing = FindMissingScript(session); !missing.empty()) return AnswerTool(call, missing);
    CScriptSettings settings = CollectModeScriptSettings(session);
    ApplyScriptSettingValues(call, settings, values.Members);
    if (call.Fault->fault_occurred) return nullptr;
    std::erase_if(settings, [&](const auto& setting) {
        return !xmlrpc_struct_has_key_n(call, values.Members, setting->Name.data(), setting->Name.size());
    });
    SetServerScriptSettings(session, settings);
    return AnswerTool(call, {});
}

// Variables and events, by which the script and tools talk to each other

xmlrpc_value* GetVariables(CGameCtnNetwork& session, const SToolCall& call)
{
    return session.ModeScript ? session.ModeScript->GetXmlRpc().GetSettings(call) : AnswerTool(call, kNoMode);
}

xmlrpc_value* SetVariables(CGameCtnNetwork& session, const SToolCall& call, const SToolStruct& values)
{
    if (!session.ModeScript) return AnswerTool(call, kNoMode);
    return session.ModeScript->GetXmlRpc().SetSettings(call, values.Members) ? AnswerTool(call, {}) : nullptr;
}

CFastString TriggerEvent(CGameCtnNetwork& session, const CFastStringInt& name, const CFastStringInt& parameter)
{
    if (!session.ModeScript) return kNoMode;
    return session.ModeScript->GetXmlRpc().PushEvent(name, parameter) ? "" : "Too many events are waiting.";
}

} // namespace

std::span<const SToolMethod> GetModeScriptMethods()
{
    static constexpr SToolMethod kMethods[] = {
        { 140, "GetModeScriptText", "s:", kRpcUser, kAnySession, kRun<GetModeScriptText>,
          "Get the current mode script." },
        { 141, "SetModeScriptText", "b:s", kRpcAdmin, kAnySession, kRun<SetModeScriptText>,
          "Set the mode script and restart. Only available to Admin." },
        { 142, "GetModeScriptInfo", "S:", kRpcUser, kAnySession, kRun<GetModeScriptInfo>,
          "Returns the description of the current mode script, as a structure containing: Name, CompatibleTypes, "
          "Description, Version and the settings available." },
        { 143, "GetModeScriptSettings", "S:", kRpcUser, kAnySession, kRun<GetModeScriptSettings>,
          "Returns the current settings of the mode script." },
        { 144, "SetModeScriptSettings", "b:S", kRpcAdmin, kServersOnly, kRun<SetModeScriptSettings>,
          "Change the settings of the mode script. Only available to Admin." },
        { 145, "GetModeScriptVariables", "S:", kRpcUser, kAnySession, kRun<GetVariables>,
          "Returns the current xml-rpc variables of the mode script." },
        { 146, "SetModeScriptVariables", "b:S", kRpcAdmin, kAnySession, kRun<SetVariables>,
          "Set the xml-rpc variables of the mode script. Only available to Admin." },
        { 147, "TriggerModeScriptEvent", "b:ss", kRpcAdmin, kAnySession, kRun<TriggerEvent>,
          "Send an event to the mode script. Only available to Admin." },
    };
    return kMethods;
}
