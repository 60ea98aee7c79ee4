/*
 * Builds the lines that tell a player's rank in several zones and slides them through a strip on a
 * page. The three Fill functions pick an official record of the signed-in or current player, and
 * MakeRankingRows turns it into rows. ZoneRankings_ShowStrip compares these with the rows in the
 * grid and, if they differ, refills the grid and starts the scrolling anew. Missing scores or
 * records give no rows, and the strip is then hidden.
 */
#include "game/menu_pages/online/zone_rankings_strip.h"

#include "control/frame_animated.h"
#include "control/layout.h"
#include "control/lookup.h"
#include "control/text/ordinal.h"
#include "core/text/format.h"
#include "game/application/translated.h"
#include "game/current_game.h"
#include "game/map/lists/campaign.h"
#include "game/menu_pages/page_grids.h"
#include "game/menus/ctn_menus.h"
#include "game/online/master_server.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/identity.h"
#include "game/scores/known_scores.h"
#include "game/scores/league_manager.h"
#include "plug/file/file_img.h"

#include <algorithm>

// The lines of the strip.

using FRankedZones = std::vector<CMwNodRef<CGameLeague>>;

// The master server's zones come first. Without that server the list holds just the zones on the
// path of the account's league, and without such a league just the server's.
static FRankedZones ZoneRankings_CollectZones()
{
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    const CGameLeagueManager* const told = server ? server->LeaguesManager.Get() : nullptr;
    const CGameLeagueManager* const known = CurrentGame().WorldZones.Get();
    const auto* const account = GetSignedInOrCurrentAccount();
    FRankedZones zones = told ? told->FindLeaguesWithPath({}) : FRankedZones();
    if (known && account && account->League) {
        // These come from another manager than the zones above, so equal zones are found by their
        // full path and not by their address. If the server names W and the path gives C, B, W,
        // the result is W, C, B.
        const FRankedZones own = known->GetLeaguesOfZonePath(account->League->GetPathAndName(), true);
        // adds the player's own zones, unless they are in the list already
        for (const CMwNodRef<CGameLeague>& zone : own)
            if (std::ranges::find(zones, zone->GetPathAndName(), &CGameLeague::GetPathAndName) == zones.end())
                zones.push_back(zone);
    }
    return zones;
}

// Makes a line for each zone whose ranking has arrived. The last line repeats the first one, so that the strip can jump
// back to the start unseen.
static FRankingRows MakeRankingRows(const CGamePlayerOfficialScores* record)
{
    if (!record) return {};
    FRankedZones zones = ZoneRankings_CollectZones();
    // Besides hiding rankings that have not come, this guarantees that FindZone gives a score for
    // every zone left, which the loop below relies on.
    std::erase_if(zones, [&](const CMwNodRef<CGameLeague>& zone) {
        const CGameHighScore* const score = record->FindZone(zone->GetPathAndName());
        return !score || !HasRankingCome(*score);
    });
    // Three zones give four rows and so three steps of scrolling. A single zone gives two equal
    // rows.
    if (!zones.empty()) zones.push_back(CMwNodRef(zones.front()));
    FRankingRows rows;
    for (const CMwNodRef<CGameLeague>& zone : zones) {
        const CGameHighScore& score = *record->FindZone(zone->GetPathAndName());
        const std::optional<u32> place = GetPlaceOf(score);
        CControlListItem& row = *rows.emplace_back(new CControlListItem);
        row.StrInt1 = zone->Name;
        // Without a place the number of players is left out, and the line just says that the
        // player is not ranked.
        if (place) row.StrInt2 = FormatArgs(Translated(u"%1 Players"), { Widen(Grouped(score.Count)) });
        row.StrInt3 = place ? FormatOrdinal(*place) : Translated(u"Not ranked");
        row.Nod1 = zone->GetLogoImage();
    }
    return rows;
}

// Medals are kept by campaign, so the record is looked up by the campaign's id and map type. A
// null campaign gives no rows.
FRankingRows ZoneRankings_FillMedalRows(const CGameCtnCampaign* campaign)
{
    const auto* const scores = GetSignedInOrCurrentScores();
    return MakeRankingRows(
        scores && campaign ? scores->FindPlayerScores(campaign->CampaignId, CampaignTypeToMapTypeCode(campaign->Type))
                           : nullptr);
}

FRankingRows ZoneRankings_FillSkillRows()
{
    const auto* const scores = GetSignedInOrCurrentScores();
    return MakeRankingRows(scores ? scores->SoloRecord.Get() : nullptr);
}

FRankingRows ZoneRankings_FillLadderRows()
{
    const auto* const scores = GetSignedInOrCurrentScores();
    return MakeRankingRows(scores ? scores->LadderRecord.Get() : nullptr);
}

// The strip.

static CFastString NameRankingCard(CMwNod* row) { return row ? "CardRankingBig" : "Empty"; }

static CGameControlGridCard* FindStripGrid(CControlBase* frame)
{
    return FindNamed<CGameControlGridCard>(frame, "GridRankings");
}

// Compares the contents, because the Fill functions make new row objects on every call and the
// references would differ even with equal ranks. The cast relies on ZoneRankings_ShowStrip having
// filled the grid with CControlListItem rows.
static bool IsSame(const CMwNodRef<CMwNod>& shown, const CMwNodRef<CControlListItem>& row)
{
    const auto& former = static_cast<const CControlListItem&>(*shown);
    return former.StrInt1 == row->StrInt1 && former.StrInt2 == row->StrInt2 && former.StrInt3 == row->StrInt3 &&
           former.Nod1 == row->Nod1;
}

void ZoneRankings_ShowStrip(const CGameCtnMenus& menus, CControlBase* frame, const FRankingRows& rows)
{
    CGameControlGridCard* const grid = FindStripGrid(frame);
    auto* const scroller = FindNamed<CControlFrameAnimated>(frame, "FrameAnimatedRankings");
    // If the rows are the same as before, nothing is changed, so that the strip goes on sliding.
    if (grid && !rows.empty() && std::ranges::equal(grid->GetNodsToDisplay(), rows, IsSame)) return;
    SetUpPageGrid(grid, NameRankingCard);
    FillPageGrid(grid, rows);
    // New rows start from the first line, wherever the former strip had got to.
    if (scroller) scroller->ResetScroll();
    // Null without rows, which hides the subframe below and ends the method before any scrolling
    // is set up.
    CGameControlCard* const first = grid && !rows.empty() ? grid->GetCard(0) : nullptr;
    SetControlVisible(FindControlByName(frame, "SubFrameRankings"), first);
    CControlBase* const line = FindControlByName(first, "QuadBg");
    if (!line) return;
    const CControlLayout* const layout = grid->MainLayout.Get();
    // One step moves the strip by exactly one line: the card's height and the padding above and
    // below it. A height of 10 with a padding of 1 gives 12. The grid is not null here, since
    // `line` was found inside its first card.
    const float step = line->GetHeight() + 2 * (layout ? layout->PaddingVertical : 0);
    // The number of steps is one less than the number of rows, so the last step ends on the copy
    // of the first line. It cannot wrap below zero, because a first card implies at least one row.
    if (scroller)
        scroller->SetupAutoScroll(menus.RankingScrollDelay, false, u32(rows.size()) - 1, 0, step,
                                  menus.RankingScrollSpeed);
    SetControlVisible(grid, true);
    SetControlVisible(scroller, true);
}

// After this the grid no longer equals any filled rows, so the next ZoneRankings_ShowStrip starts
// the strip from the beginning.
void ZoneRankings_ClearStrip(CControlBase* frame) { EmptyPageGrid(FindStripGrid(frame)); }
