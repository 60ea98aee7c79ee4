#include "game/session/tools/mode_settings.h"

#include "game/application/content/scripts.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/session/ctn_network.h"
#include "game/session/mode_script/playground_script.h"
#include "game/session/tools/votes.h"
#include "net/remote/script_values.h"
#include "plug/file/file_text_script.h"
#include "script/engine.h"
#include "script/script.h"

#include <algorithm>

static CScriptSettings CopySettings(const CScriptSettings& settings)
{
    CScriptSettings copies;
    for (const auto& setting : settings) copies.push_back(setting->Copy());
    return copies;
}

CScriptSettings CollectModeScriptSettings(const CGameCtnNetwork& session)
{
    const CScript* const script = session.ModeScript ? session.ModeScript->GetCompiledScript() : nullptr;
    return CopySettings(script ? script->Settings : session.GetCtnServerInfo().ScriptSettings);
}

void SetServerScriptSettings(CGameCtnNetwork& session, const CScriptSettings& settingsToChange)
{
    MergeScriptSettings(session.GetCtnServerInfo().ScriptSettings, settingsToChange);
    session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::Settings);
    if (session.ModeScript) session.ModeScript->ApplyServerSettings();
}

CMwRoutineOf<CFastString> CallVoteApplyScriptSettings(CMwNodRef<CGameCtnNetwork> session, CScriptSettings settings)
{
    CRpcEnv fault;
    const CRpcValue values(ScriptSettingsToXmlRpc(fault, settings));
    if (!values) co_return fault.Text();
    co_return co_await CallVoteOn(session.Get(), "SetModeScriptSettings",
                                  CRpcValue(xmlrpc_build_value(fault, "(V)", values.get())));
}

SModeScriptInfo DescribeModeScript(const CScript* script)
{
    SGameModeHeader header = ReadScriptHeader(script);
    SModeScriptInfo info{ {}, std::move(header.Description), std::move(header.Version), {} };
    for (const CFastStringInt& type : Split(header.MapTypes, u",; \t", true))
        if (!type.empty()) info.MapTypes.push_back(type);
    if (script) info.Settings = CopySettings(script->Settings);
    return info;
}

std::vector<CFastStringInt> ListMapTypes(const CGameCtnApp& app, const CScript* script)
{
    const CFastStringInt ofTitle = GetScriptSearchFolders(app, {}).OfTitleInContext;
    std::vector<CFastStringInt> types, names = DescribeModeScript(script).MapTypes;
    // The name of a type may have blanks. Some modes have only blanks between the types, so the single words count,
    // too.
    for (const CFastStringInt& text : Split(ReadScriptHeader(script).MapTypes, u",;", true)) {
        const CFastStringInt name = FromUtf8(Trim(ToUtf8(text)));
        if (!name.empty() && std::ranges::find(names, name) == names.end()) names.push_back(name);
    }
    for (const CFastStringInt& type : names) {
        types.push_back(type);
        types.push_back((ofTitle.empty() ? u"None\\" : ofTitle) + type);
    }
    return types;
}

SModeScriptAnswer LoadModeScriptInfo(CGameCtnApp& app, const CFastStringInt& name)
{
    if (name.empty()) return {};
    // A mode that failed is kept for debugging, with its old text. Its author may have corrected the file.
    if (auto* const session = GetSession(app)) session->FailedModeForDebugging = nullptr;
    const auto file = LoadScriptFile(app, u"Modes", name);
    if (!file) return { .Error = "Could not load script." };
    CScriptEngine& engine = *CScriptEngine::Get();
    SScriptCompilationLog log;
    CScript* const script = engine.CompileScript(file->Text, app.Flow->CreateModeScript()->GetCompileSettings(), &log);
    if (!script) return { .Error = "Script compilation failed: " + log.GetText() };
    SModeScriptAnswer answer{ DescribeModeScript(script) };
    answer.Info.MapTypes = ListMapTypes(app, script);
    engine.DestroyScript(script);
    return answer;
}
