#pragma once

#include "core/nod.h"
#include "game/scores/fetch_state.h"
#include "game/scores/high_score.h"
#include "game/scores/ranking_curve.h"

// The players of a zone: how many there are, who is best, and for each kind of points a curve that tells which rank a
// number of points gives.
struct SGameZoneScores {
    struct SCurve {
        u32 MapTypeCode = 0;
        SGameRankingCurve Curve;
        void Archive(CClassicArchive& archive);
    };

    SGameRankingCurve* FindCurve(u32 mapTypeCode);
    void Archive(CClassicArchive& archive);

    CFastStringInt Key;
    SGameFetchState Fetch = {};
    u32 PlayersCount = 0;
    std::vector<SCurve> Curves = {};
    std::vector<CMwNodRef<CGameHighScore>> BestPlayers = {};
};

// The scores of zones, as files of the master server bring them.
class CGameZoneScoresList {
public:
    enum class EFile : u8 { Ladder = 1, General = 5, Campaign = 8 };

    SGameZoneScores* Find(std::u16string_view key);
    SGameZoneScores& Get(const CFastStringInt& key);
    // Reads zones from a file. A zone from the file replaces the known one with the same key. Returns false, and
    // changes nothing, if the file is damaged or of another kind.
    bool ReadFile(EFile kind, std::span<const u8> bytes, const SGameScoreRequest& request,
                  bool* hasCampaignEnded = nullptr);
    void Archive(CClassicArchive& archive);

    std::vector<SGameZoneScores> Zones;
};
