#pragma once

#include "core/text/text.h"

class CGameCtnNetwork;

// The vote as the local player sees it: the question, how many have answered, and how he can.
CFastStringInt FormatVoteLine(const CGameCtnNetwork& session);

// What players vote on, or the host decides by himself: "RestartMap", "NextMap", "AutoTeamBalance", "JumpToMapIndex"
// and "SetNextMapIndex". False: it is none of these, or there is no such map.
bool RunRoundCommand(CGameCtnNetwork& session, const CFastString& name, const std::vector<CFastString>& parameters);
