/*
 * Lets the script text of a clip change the shield size in the lighting state of the scene's zone.
 * Run compiles the text and executes it with this object as context, so that an assignment in the
 * script ends in the setter of the class table. The value lives in the zone and outlasts the run
 * until Reset.
 */
#include "game/clips/config_script.h"

#include "core/gm/gm_real.h"
#include "game/scene/game_scene.h"
#include "hms/zone.h"
#include "scene/scene3d.h"
#include "script/engine.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaClipConfigScriptContext) = {
    .ClassId = 0x03173000,
    .MemberTags = kForScripts,
    .Members = {
        VALUE(float, BoShieldSizeScale, .Access = kReadWrite, GET(GetBoShieldSizeScale), SET(SetBoShieldSizeScale)),
    },
};
// clang-format on

SScriptCompilationParams GetClipScriptSettings(u32 contextClassId)
{
    return { .ContextClassId = contextClassId,
             .DebuggerVisible = true,
             .OpensDebuggerOnRunError = false,
             .KeepSource = true,
             .EngineLibraries = { "MathLib", "TextLib" } };
}

// Returns null if the context, its scene or the zone is missing. The getter then gives the
// default, and the setter does nothing.
static SHmsLightingState* FindSettings(const CGameCtnMediaContext* context)
{
    CHmsZone* const zone = context && context->GameScene ? context->GameScene->GetZone() : nullptr;
    return zone ? &zone->LightingState : nullptr;
}

float CGameCtnMediaClipConfigScriptContext::GetBoShieldSizeScale() const
{
    const SHmsLightingState* const settings = FindSettings(m_Context);
    return settings ? settings->BoShieldSizeScale : SHmsLightingState().BoShieldSizeScale;
}

void CGameCtnMediaClipConfigScriptContext::SetBoShieldSizeScale(float scale)
{
    SHmsLightingState* const settings = FindSettings(m_Context);
    if (settings && IsRealValid(scale)) settings->BoShieldSizeScale = scale;
}

void CGameCtnMediaClipConfigScriptContext::Reset() { SetBoShieldSizeScale(SHmsLightingState().BoShieldSizeScale); }

void CGameCtnMediaClipConfigScriptContext::Run(std::string_view text)
{
    CScriptEngine* const engine = CScriptEngine::Get();
    if (text.empty() || !engine) return;
    SScriptCompilationLog log;
    CScript* const script = engine->CompileScript(text, GetClipScriptSettings(GetClassId()), &log);
    if (!script) return;
    // Comes after compiling, so a faulty text leaves the settings alone, and before executing, so
    // nothing remains from an earlier script.
    Reset();
    engine->ExecuteContext(*engine->CreateContext(*script, this), 0);
    engine->DestroyScript(script);
}
