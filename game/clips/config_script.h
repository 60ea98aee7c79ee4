#pragma once

#include "game/clips/media_context.h"
#include "script/compilation.h"

// Returns how scripts in clips are compiled and edited.
SScriptCompilationParams GetClipScriptSettings(u32 contextClassId);

// The settings that the ConfigScript of a clip can change before the clip plays.
class CGameCtnMediaClipConfigScriptContext : public CMwNod {
    MW_CLASS(CGameCtnMediaClipConfigScriptContext, CMwNod)

    static constexpr std::string_view kNewText = "//BoShieldSizeScale = 1.;";

    explicit CGameCtnMediaClipConfigScriptContext(const CGameCtnMediaContext* context) : m_Context(context) {}

    void Run(std::string_view text); // does nothing if `text` does not compile
    void Reset();

private:
    float GetBoShieldSizeScale() const;
    void SetBoShieldSizeScale(float scale);

    const CGameCtnMediaContext* const m_Context;
};
