#pragma once

#include "core/commands/routine.h"
#include "script/setting.h"

class CGameCtnApp;
class CGameCtnNetwork;
class CScript;

// Settings of the script that rules a game, which players and tools may change while it runs.
CScriptSettings CollectModeScriptSettings(const CGameCtnNetwork& session); // returns the present settings
// changes the given settings, and leaves all others as they are
void SetServerScriptSettings(CGameCtnNetwork& session, const CScriptSettings& settingsToChange);
// Asks the players of the server to vote on new settings. Returns why there is no vote, or an empty text if the vote is
// open.
CMwRoutineOf<CFastString> CallVoteApplyScriptSettings(CMwNodRef<CGameCtnNetwork> session, CScriptSettings settings);

// What a mode's script says about itself.
struct SModeScriptInfo {
    std::vector<CFastStringInt> MapTypes; // the types of maps on which the mode can be played
    CFastStringInt Description, Version;
    CScriptSettings Settings;
};
SModeScriptInfo DescribeModeScript(const CScript* script); // returns an empty description if `script` is null
// Lists each type of maps twice: as the mode names the type, and with the folder of the title, as maps may name it.
std::vector<CFastStringInt> ListMapTypes(const CGameCtnApp& app, const CScript* script);
// LoadModeScriptInfo compiles the mode `name` without running it. The types of maps are those of ListMapTypes. If
// `name` is empty, the function does nothing.
struct SModeScriptAnswer {
    SModeScriptInfo Info = {};
    CFastString Error = {};
};
SModeScriptAnswer LoadModeScriptInfo(CGameCtnApp& app, const CFastStringInt& name);
