#pragma once

#include "game/online/downloaded_data.h"
#include "game/online/master_server.h"
#include "game/scores/zone_scores.h"
#include "game/session/downloads/downloads.h"

// The scores of zones, which come from the master server in files.

constexpr u32 kMedalScores = 1, kSkillScores = 2, kLadderScores = 4;
SGameScoreRequest GetSoloRequest(); // returns the request for all solo scores that the master server has

// Returns the contents of the files that an answer of the master server has named. Downloads the files that are missing
// here, and leaves out those that do not come.
CMwRoutineOf<std::vector<CFastString>> FetchFiles(CMwNodRef<CGameDownloads> downloads,
                                                  std::vector<SDownloadedData> files);

// FetchNewZoneScores asks the master server for the scores of those `Zones` whose scores are missing or old here. It
// returns true if new ones have come.
struct SZoneScoresUpdate {
    const char* Request;
    CGameZoneScoresList::EFile Kind;
    SGameScoreRequest What;
    std::vector<CFastStringInt> Zones;
    CFastString Campaign = {};
    bool* HasCampaignEnded = nullptr; // if set, receives whether the campaign has ended
};
CMwRoutineOf<bool> FetchNewZoneScores(CMwNodRef<CGameDownloads> downloads, CMwNodRef<CMwNod> owner,
                                      CGameZoneScoresList& list, SZoneScoresUpdate update);
