#pragma once

#include "core/text/text.h"

class CGameCtnApp;
class CGameCtnChallengeInfo;

// The file of the player's last drive on the map of that name.
CFastStringInt GetDefaultReplayName(const CGameCtnApp& app, std::u16string_view mapName);

bool IsChallengeInCampaigns(const CGameCtnApp& app, const CGameCtnChallengeInfo* map); // those of the title
