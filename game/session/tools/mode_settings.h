#pragma once

#include "core/commands/routine.h"
#include "script/setting.h"

class CGameCtnApp;
class CGameCtnNetwork;
class CScript;

// What players and tools may change about the script that rules a game, while it runs.
CScriptSettings CollectModeScriptSettings(const CGameCtnNetwork& session);               // as they are now
void SetServerScriptSettings(CGameCtnNetwork& session, const CScriptSettings& settings); // that a host has changed
CMwRoutineOf<CFastString> CallVoteApplyScriptSettings(CMwNodRef<CGameCtnNetwork> session,
                                                      CScriptSettings settings); // of his players; empty: it is open

// What a mode says of itself.
struct SModeScriptInfo {
    std::vector<CFastStringInt> MapTypes; // that it can be played on
    CFastStringInt Description, Version;
    CScriptSettings Settings;
};
SModeScriptInfo DescribeModeScript(const CScript* script); // null: nothing
// By its name, without running it: types of maps count in the title, too. Not even compiled without a name.
struct SModeScriptAnswer {
    SModeScriptInfo Info = {};
    CFastString Error = {};
};
SModeScriptAnswer LoadModeScriptInfo(CGameCtnApp& app, const CFastStringInt& name);
