#pragma once

#include "core/text/text.h"

class CGameCtnNetwork;

// The vote as the local player sees it: the question and, for a player who can vote, the counts of Yes and No.
CFastStringInt FormatVoteLine(const CGameCtnNetwork& session);

// Runs what players have voted for, or what the host has decided alone: "RestartMap", "NextMap", "AutoTeamBalance",
// "JumpToMapIndex" or "SetNextMapIndex"; some have an older name, too. Returns false for any other name, and if there
// is no such map.
bool RunRoundCommand(CGameCtnNetwork& session, const CFastString& name, const std::vector<CFastString>& parameters);
