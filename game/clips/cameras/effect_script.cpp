/*
 * Runs a script once per Apply and hands the offset and angles it computes to the clip's context.
 * Installing compiles the text, switching on creates a run of it, and Apply copies the time and
 * the blended key values into members that the script reads, executes the script, and only then
 * reads the members it wrote. Switching off ends the run but keeps the compiled script, so the
 * block can be switched on again without compiling. Without a script engine or a compiled script
 * there is no run, and Apply does nothing.
 */
#include "game/clips/cameras/effect_script.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_finite.h"
#include "game/clips/block_context.h"
#include "game/clips/config_script.h"
#include "script/engine.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockCameraEffectScript) = {
    .ClassId = 0x03161000,
    .Factory = MwNew<CGameCtnMediaBlockCameraEffectScript>,
    .MemberTags = kForScripts,
    .Members = {
        FIELD(Now),
        FIELD(A),
        FIELD(B),
        FIELD(C),
        FIELD(OffsetPos),
        FIELD(OffsetRot),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveScriptAndKeys(archive))},
    },
};
// clang-format on

static constexpr std::string_view kNewText =
    "#RequireContext CGameCtnMediaBlockCameraEffectScript\n"
    "#Include \"MathLib\" as MathLib\n"
    "// each frame, the script may update\n"
    "// - OffsetPos[0], OffsetPos[1], OffsetPos[2] (in meters)\n"
    "// - OffsetRot[0], OffsetRot[1], OffsetRot[2] (pitch, yaw, rolll in radians)\n"
    "\n"
    "while(True) {\n"
    "//\tOffsetPos[1] = MathLib::Sin(1.*Now*6);\n"
    "//\tOffsetRot[0] = MathLib::Sin(1.*Now*2);\n"
    "\tyield;\n"
    "}";

void SMediaScriptKey::SetInterpolated(const SMediaScriptKey& a, const SMediaScriptKey& b, float t)
{
    BlendMembers<&SMediaScriptKey::A, &SMediaScriptKey::B, &SMediaScriptKey::C>(*this, a, b, t);
}

CGameCtnMediaBlockCameraEffectScript::CGameCtnMediaBlockCameraEffectScript() = default;
CGameCtnMediaBlockCameraEffectScript::~CGameCtnMediaBlockCameraEffectScript()
{
    CGameCtnMediaBlockCameraEffectScript::OnUninstall();
}

void CGameCtnMediaBlockCameraEffectScript::OnCreate()
{
    ScriptText = kNewText;
    Keys.Keys = { { 0 }, { 1 } };
}

void CGameCtnMediaBlockCameraEffectScript::ArchiveScriptAndKeys(CClassicArchive& archive)
{
    u32 version = 1;
    if (!CheckChunkVersion(archive, &version)) return;
    DoFields(archive, ScriptText);
    if (version >= 1) return ArchiveKeys(archive);
    Keys.Keys.resize(2);
    // Version 0 holds just two times, so A, B and C of both keys become 0. From version 1 on, the
    // whole key list is in the chunk.
    for (SMediaScriptKey& key : Keys.Keys) key = { ReadField<float>(archive) };
    CheckTimesAreFinite(archive);
}

void CGameCtnMediaBlockCameraEffectScript::OnInstall()
{
    CScriptEngine* const engine = CScriptEngine::Get();
    SScriptCompilationLog log;
    if (engine) m_Script = engine->CompileScript(ScriptText, GetClipScriptSettings(GetClassId()), &log);
}

void CGameCtnMediaBlockCameraEffectScript::OnUninstall()
{
    if (CScriptEngine* const engine = CScriptEngine::Get(); engine && m_Script) engine->DestroyScript(m_Script);
    // Cleared so that a second call, such as the one from the destructor after a normal uninstall,
    // destroys nothing twice.
    m_Script = nullptr;
    m_Run = nullptr;
}

void CGameCtnMediaBlockCameraEffectScript::OnSwitchOn()
{
    OffsetPos = OffsetRot = {};
    // No time is less than minus infinity, so the first Apply does not mistake itself for a jump
    // back and restart the script.
    Now = -std::numeric_limits<float>::infinity();
    if (!m_Script) return;
    m_Run = CScriptEngine::Get()->CreateContext(*m_Script, this);
    m_Run->Name = u"CameraEffect";
}

void CGameCtnMediaBlockCameraEffectScript::OnSwitchOff()
{
    if (m_Run) CScriptEngine::Get()->DestroyContext(m_Run);
    m_Run = nullptr;
}

void CGameCtnMediaBlockCameraEffectScript::Apply(const SMediaBlockTime& time)
{
    if (!m_Run || !GetContext()) return;
    // If the clip has gone back, the script starts anew, because it may have ended already, or sleep until a later
    // time.
    if (time.Time < Now) {
        OnSwitchOff();
        OnSwitchOn();
    }
    const SMediaScriptKey key = GetKeyAt(time.Time);
    Now = time.Time;
    A = key.A, B = key.B, C = key.C;
    // Passes whole milliseconds: 1.5 s becomes 1500. The clamp has to come before the cast,
    // because converting a negative float, or one too large for a u32, is undefined; 4e9 is a
    // little below that limit.
    CScriptEngine::Get()->ExecuteContext(*m_Run, u32(ClampReal(Now * 1000, 0, 4e9f)));
    // A script can compute NaN or infinity. One such component drops its whole vector for this
    // frame, while the other vector still counts.
    GetContext()->CameraOffset = AreFinite(OffsetPos) ? OffsetPos : GmVec3();
    GetContext()->CameraAngles = AreFinite(OffsetRot) ? OffsetRot : GmVec3();
}
