/*
 * Turns the zones in which a player is ranked into list rows with the present and the former rank.
 * The present rank is the stored one, while the former one is worked out from points with the
 * zone's ranking curve.
 */
#include "game/dialogs/zone_rankings.h"

#include "control/text/ordinal.h"
#include "core/text/format.h"
#include "game/application/translated.h"
#include "game/current_game.h"
#include "game/scores/known_scores.h"
#include "game/scores/league_manager.h"
#include "game/scores/player_scores.h"
#include "game/scores/zone_scores.h"
#include "plug/file/file_img.h"

std::vector<CMwNodRef<CControlListItem>> BuildZoneRankingRows(const CGamePlayerOfficialScores& player,
                                                              CGameZoneScoresList& zones, u32 mapTypeCode,
                                                              u32 formerPoints)
{
    std::vector<CMwNodRef<CControlListItem>> rows;
    for (const auto& [zone, stored] : player.GetZones()) {
        const std::optional<u32> place = GetPlaceOf(*stored);
        // A zone without a rank gets no row, so there can be fewer rows than zones.
        if (!place) continue;
        CControlListItem& row = *rows.emplace_back(new CControlListItem);
        const CGameLeagueManager* const leagues = CurrentGame().WorldZones.Get();
        const CGameLeague* const league = leagues ? leagues->FindLeagueByZonePath(zone) : nullptr;
        // For a zone that the game doesn't know, the name comes from the path, and the row has no
        // logo.
        row.StrInt1 = league ? league->Name : SplitZonePath(zone).Name;
        row.StrInt2 = FormatArgs(Translated(u"%1 Players"), { Widen(Grouped(stored->Count)) });
        row.StrInt3 = FormatOrdinal(*place);
        SGameZoneScores* const scores = zones.Find(zone);
        const SGameRankingCurve* const curve = scores ? scores->FindCurve(mapTypeCode) : nullptr;
        const auto formerPlace = KnownScore(curve ? curve->RankForPoints(float(formerPoints)) : kNoScore);
        // Without a curve or a known rank, the player counts as former last: among 100 players,
        // `Nat1` is 100.
        row.Nat1 = formerPlace.value_or(stored->Count);
        row.Nat2 = *place;
        if (league) row.Nod1 = league->GetLogoImage();
    }
    return rows;
}
