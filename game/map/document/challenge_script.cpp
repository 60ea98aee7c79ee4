/*
 * Keeps one compiled script for the map it was given. `Init` sets the map and compiles its text,
 * and `Release`, which the destructor also calls, clears the map and lets `Compile` do the rest.
 */
#include "game/map/document/challenge_script.h"

#include "game/map/document/challenge.h"
#include "script/engine.h"

MW_CLASS_TABLE(CGameCtnChallengeScript) = {
    .ClassId = 0x03162000,
    .MemberTags = kForScripts,
    .Members = {
        NODE(Map, CGameCtnChallenge, .Access = kRead),
        METHOD(StartClip, "IsStarted", "Name"),
    },
};

CGameCtnChallengeScript::CGameCtnChallengeScript() = default;
CGameCtnChallengeScript::~CGameCtnChallengeScript() { Release(); }

void CGameCtnChallengeScript::Init(CGameCtnChallenge& map)
{
    Map = &map;
    Compile();
}

void CGameCtnChallengeScript::Compile()
{
    CScriptEngine* const engine = CScriptEngine::Get();
    // The old script goes first, so an empty or faulty text leaves no script behind.
    if (engine && m_Script) engine->DestroyScript(m_Script);
    m_Script = nullptr;
    if (!engine || !Map || Map->ChallengeScript.empty()) return;
    SScriptCompilationLog errors;
    m_Script = engine->CompileScript(Map->ChallengeScript, GetCompileSettings(), &errors);
}

void CGameCtnChallengeScript::Release()
{
    // Without a map, `Compile` stops after destroying the old script.
    Map = nullptr;
    Compile();
}

SScriptCompilationParams CGameCtnChallengeScript::GetCompileSettings() const
{
    return { .ContextClassId = GetClassId(),
             .DebuggerVisible = true,
             .KeepSource = true,
             .EngineLibraries = { "MathLib", "TextLib" } };
}
