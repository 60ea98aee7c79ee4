#pragma once

#include "core/commands/routine.h"
#include "script/setting.h"

class CGameCtnApp;
class CGameCtnNetwork;
class CScript;

// Settings of the script that rules a game, which players and tools may change while it runs.
CScriptSettings CollectModeScriptSettings(const CGameCtnNetwork& session); // returns the present settings
// leaves all other settings as they are
void SetServerScriptSettings(CGameCtnNetwork& session, const CScriptSettings& settingsToChange);
// Asks the players of the server to vote on other settings. Returns why there is no vote; empty: it is open.
CMwRoutineOf<CFastString> CallVoteApplyScriptSettings(CMwNodRef<CGameCtnNetwork> session, CScriptSettings settings);

// What a mode's script says about itself.
struct SModeScriptInfo {
    std::vector<CFastStringInt> MapTypes; // the types of maps on which the mode can be played
    CFastStringInt Description, Version;
    CScriptSettings Settings;
};
SModeScriptInfo DescribeModeScript(const CScript* script); // returns an empty description if `script` is null
// LoadModeScriptInfo compiles the mode `name` without running it. It lists each type of maps twice: as the mode names
// it, and with the folder of the title, as maps may name it. Without a name it does nothing.
struct SModeScriptAnswer {
    SModeScriptInfo Info = {};
    CFastString Error = {};
};
SModeScriptAnswer LoadModeScriptInfo(CGameCtnApp& app, const CFastStringInt& name);
