#pragma once

#include "core/nod_link.h"
#include "core/text/text.h"

class CScript;

// Runs the script of a map, which sees this object and the map.
class CGameCtnChallengeScript : public CMwNod {
    MW_CLASS(CGameCtnChallengeScript, CMwNod)

    CGameCtnChallengeScript();
    ~CGameCtnChallengeScript() override;

    void Init(CGameCtnChallenge& map);
    void Compile(); // the map's text as it is now; one with errors leaves no script
    void Release();
    const CScript* GetScript() const { return m_Script.get(); }

private:
    bool StartClip(const CFastStringInt&) { return false; } // no map's script has ever started one

    CMwNodLink<CGameCtnChallenge> Map;
    std::unique_ptr<CScript> m_Script;
};
