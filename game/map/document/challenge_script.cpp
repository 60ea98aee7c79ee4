#include "game/map/document/challenge_script.h"

#include "game/map/document/challenge.h"
#include "script/script.h"

MW_CLASS_TABLE(CGameCtnChallengeScript) = {
    .ClassId = 0x03162000,
    .MemberTags = kForScripts,
    .Members = {
        NODE(Map, CGameCtnChallenge, .Access = kRead),
        METHOD(StartClip, "IsStarted", "Name"),
    },
};

CGameCtnChallengeScript::CGameCtnChallengeScript() = default;
CGameCtnChallengeScript::~CGameCtnChallengeScript() = default;

void CGameCtnChallengeScript::Init(CGameCtnChallenge& map)
{
    Map = &map;
    Compile();
}

void CGameCtnChallengeScript::Compile()
{
    m_Script.reset();
    if (!Map || Map->ChallengeScript.empty()) return;
    SScriptCompilationLog errors;
    m_Script = CompileScript(Map->ChallengeScript, { .ContextClassId = ClassInfo.ClassId }, &errors);
}

void CGameCtnChallengeScript::Release()
{
    m_Script.reset();
    Map = nullptr;
}
