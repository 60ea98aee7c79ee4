#pragma once

#include "game/application/server_request.h"
#include "game/menus/in_game/map_list_dialog.h"
#include "game/session/messages/call_vote_form.h"

class CGameCtnNetwork;

// What the local player has asked the server, and the server's answers. There is room for one question of each kind,
// which waits for up to ten seconds.
struct SGameServerAnswers {
    std::optional<std::vector<CGameNetFormCallVote::SMapInServerList>> Maps;
    std::optional<CScriptSettings> Settings;
    bool WaitsForMaps = false, WaitsForSettings = false;
};
CMwRoutineOf<std::optional<std::vector<SServerMap>>> GetMapList(CMwNodRef<CGameCtnNetwork> session);
CMwRoutineOf<SGameServerScriptSettings> AskForScriptSettings(CMwNodRef<CGameCtnNetwork> session);

void OnServerQuestionForm(CGameCtnNetwork& session, CGameNetFormCallVote& form);
