#pragma once

#include "game/application/server_request.h"
#include "game/menus/in_game/map_list_dialog.h"
#include "game/session/messages/call_vote_form.h"

class CGameCtnNetwork;

// What a player wants to know of the server that he plays on. One question of each kind waits at a time, and each for
// ten seconds.
struct SGameServerAnswers {
    std::optional<std::vector<CGameNetFormCallVote::SMap>> Maps;
    std::optional<CScriptSettings> Settings;
    bool WaitsForMaps = false, WaitsForSettings = false;
};
CMwRoutineOf<std::optional<std::vector<SServerMap>>> GetMapList(CMwNodRef<CGameCtnNetwork> session);
CMwRoutineOf<SGameServerScriptSettings> AskForScriptSettings(CMwNodRef<CGameCtnNetwork> session);

void TakeQuestionOrAnswer(CGameCtnNetwork& session, CGameNetFormCallVote& form);
