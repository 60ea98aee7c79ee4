#pragma once

#include "core/nod.h"
#include "game/identifier.h"

class CGameCtnApp;
class CGameCtnChallenge;
class CGameCtnChallengeInfo;

// Returns the file name for the player's run on a map of this name, such as "ann_Bay.Replay.kvz".
CFastStringInt GetDefaultReplayName(const CGameCtnApp& app, std::u16string_view mapName);

// FindCampaignWithMap and IsChallengeInCampaigns search OfficialCampaigns and DynamicCampaigns of the application. They
// compare identifiers, because the player may have the same map in another file.
CMwNodRef<CGameCtnCampaign> FindCampaignWithMap(const CGameCtnApp& app, const SGameCtnIdentifier& map);
bool IsChallengeInCampaigns(const CGameCtnApp& app, const CGameCtnChallengeInfo* map);
