#include "game/dialogs/zone_rankings.h"

#include "control/text/ordinal.h"
#include "core/text/format.h"
#include "game/application/maps/translated.h"
#include "game/current_game.h"
#include "game/scores/league_manager.h"
#include "game/scores/player_scores.h"
#include "game/scores/scores.h"
#include "plug/file/file_img.h"

std::vector<CMwNodRef<CControlListItem>> BuildZoneRankingRows(const CGamePlayerOfficialScores& player,
                                                              const CGameChallengeScores& map, u32 score)
{
    std::vector<CMwNodRef<CControlListItem>> rows;
    for (const auto& [zone, stored] : player.GetZones()) {
        if (stored->GetRank() == 0 || stored->GetRank() == kNoScore) continue;
        CControlListItem& row = *rows.emplace_back(new CControlListItem);
        const CGameLeagueManager* const zones = CurrentGame().Zones.Get();
        const CGameLeague* const league = zones ? zones->FindLeagueByZonePath(zone) : nullptr;
        row.StrInt1 = league ? league->Name : SplitZonePath(zone).Name;
        row.StrInt2 = FormatArgs(Translated(u"%1 Players"), { Widen(Grouped(stored->Count)) });
        row.StrInt3 = FormatOrdinal(stored->GetRank());
        u32 sameScores = 0;
        if (!map.PlaceRecord(zone, score, &row.Nat1, &sameScores)) row.Nat1 = stored->Count;
        row.Nat2 = stored->GetRank();
        if (league) row.Nod1 = league->GetLogoImage();
    }
    return rows;
}
