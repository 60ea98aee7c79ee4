#pragma once

#include "core/nod.h"
#include "game/identifier.h"

class CGameCtnApp;
class CGameCtnChallenge;
class CGameCtnChallengeInfo;

// The file of the player's last drive on the map of that name.
CFastStringInt GetDefaultReplayName(const CGameCtnApp& app, std::u16string_view mapName);

// Among those of the title. The map may have other files than the campaign's.
CMwNodRef<CGameCtnCampaign> FindCampaignWithMap(const CGameCtnApp& app, const SGameCtnIdentifier& map);
bool IsChallengeInCampaigns(const CGameCtnApp& app, const CGameCtnChallengeInfo* map);
