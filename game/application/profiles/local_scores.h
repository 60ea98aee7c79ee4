#pragma once

#include "core/nod.h"

class CGameCtnApp;
class CGameCtnChallengeInfo;

// What the players of this machine have reached on the maps that the game lists.
void UpdateChallengeInfoLocalScores(const CGameCtnApp& app, CGameCtnChallengeInfo& map); // and in its other files
void RefreshChallengeInfos(const CGameCtnApp& app);
// What follows from the medals of maps: the sums of their campaigns, and the player's rank by them. Of all campaigns, or
// only of those that a map belongs to.
void CountMedals(const CGameCtnApp& app, const CGameCtnChallengeInfo* map = nullptr);

// The entry of a file that has just come; null for what is no map.
CGameCtnChallengeInfo* GetChallengeInfoForFile(const CGameCtnApp& app, CSystemFid& file);

CGameCtnCampaign* FindCampaign(const CGameCtnApp& app, CMwId campaign, bool ofUserToo);
// Menus and scores go by those of the game, unless the title has one of its own.
void OfferCampaigns(CGameCtnApp& app, CGameCtnCampaign* ofTitle);
void RefreshCampaigns(const CGameCtnApp& app); // with the maps that are there now
