#pragma once

#include "core/nod_link.h"
#include "script/compilation.h"

class CScript;

// Compiles the script of a map, but does not run it. The script sees this object and the map.
class CGameCtnChallengeScript : public CMwNod {
    MW_CLASS(CGameCtnChallengeScript, CMwNod)

    CGameCtnChallengeScript();
    ~CGameCtnChallengeScript() override;

    void Init(CGameCtnChallenge& map);
    void Compile(); // compiles the map's current text; with errors there is no script
    void Release();
    SScriptCompilationParams GetCompileSettings() const;
    const CScript* GetScript() const { return m_Script; }

private:
    // Does nothing: the script of a map cannot start a clip.
    bool StartClip(const CFastStringInt&) { return false; }

    CMwNodLink<CGameCtnChallenge> Map;
    CScript* m_Script = nullptr; // owned by the script engine
};
