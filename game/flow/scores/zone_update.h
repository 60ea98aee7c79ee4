#pragma once

#include "game/online/downloaded_data.h"
#include "game/online/master_server.h"
#include "game/scores/zone_scores.h"
#include "game/session/downloads/downloads.h"

// What scores the master server has, and how they come here: in files.

constexpr u32 kMedalScores = 1, kSkillScores = 2, kLadderScores = 4;
SGameScoreRequest GetSoloRequest(); // for all that it offers

// An answer names files. Those that are not here yet are fetched; one that does not come is left out.
CMwRoutineOf<std::vector<CFastString>> FetchFiles(CMwNodRef<CGameDownloads> downloads,
                                                  std::vector<SDownloadedData> files);

// Zones whose scores are old are asked for. True: there are new ones.
struct SZoneScoresUpdate {
    const char* Request;
    CGameZoneScoresList::EFile Kind;
    SGameScoreRequest What;
    std::vector<CFastStringInt> Zones;
    CFastString Campaign = {};
    bool* IsFixed = nullptr; // it has ended
};
CMwRoutineOf<bool> UpdateZoneScores(CMwNodRef<CGameDownloads> downloads, CMwNodRef<CMwNod> owner,
                                    CGameZoneScoresList& list, SZoneScoresUpdate update);
