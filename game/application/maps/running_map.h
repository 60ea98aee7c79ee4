#pragma once

#include "core/class_ids.h"
#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnApp;

// The map that is played or edited, from its start to its end: CGameCtnApp::SetChallenge makes it and lets it go. For
// as long it is the current one, and has its grid, its models and the variables that scripts keep for it with the
// player. Its scene goes before it.
class CRunningMap {
public:
    CRunningMap(CGameCtnApp& app, CGameCtnChallenge& map);
    CRunningMap(const CRunningMap&) = delete;
    ~CRunningMap();

    const CMwNodRef<CGameCtnChallenge> Map;

private:
    void BindVariables();
    void ReleaseVariables();

    CGameCtnApp& m_App;
    CMwNodRef<CScriptTraitsPersistent> m_PlayerVariables;
    CFastString m_Id; // under which the player has them
};
