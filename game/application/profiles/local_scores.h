#pragma once

#include "core/nod.h"

class CGameCtnApp;
class CGameCtnChallengeInfo;

// UpdateChallengeInfoLocalScores and RefreshChallengeInfos write the results of this machine's players into the list of
// maps: into the entries of all files that hold `map`, or into all entries.
void UpdateChallengeInfoLocalScores(const CGameCtnApp& app, CGameCtnChallengeInfo& map);
void RefreshChallengeInfos(const CGameCtnApp& app);
// Updates what follows from the medals of maps: the sums of the campaigns, and the player's ranks by them. With `map`,
// only updates the campaigns that contain this map.
void UpdateCampaignMedals(const CGameCtnApp& app, const CGameCtnChallengeInfo* map = nullptr);

// Returns the entry of a file in the list of maps, and adds it if it is new. Returns null if the file is no map.
CGameCtnChallengeInfo* GetChallengeInfoForFile(const CGameCtnApp& app, CSystemFid& file);

CGameCtnCampaign* FindCampaign(const CGameCtnApp& app, CMwId campaign, bool ofUserToo);
// Sets the campaigns that menus and scores use: those of the game, or instead `titleCampaign` if the title has one.
void SelectOfficialCampaigns(CGameCtnApp& app, CGameCtnCampaign* titleCampaign);
void RefreshCampaigns(const CGameCtnApp& app); // reads the maps of all campaigns again
