/*
 * Builds the requests that report a player's totals, page times and medals. Each function puts its
 * rows into a named list of a new request, with one set of short-named parameters per row, and
 * hands the request back to the caller. SendPlayerStats also changes its input, because it clears
 * the unsent marks of the page times it takes.
 */
#include "core/members/member_path.h"
#include "game/online/master_server.h"
#include "game/profile/chunks/game_stats.h"

// Requests that send what the player has done.

// Returns the sums of the player's statistics, which are the members whose names begin with "Total".
static std::vector<SGameNamedValue> ListTotals(CGamePlayerProfileChunk_GameStats& statistics)
{
    std::vector<SGameNamedValue> totals;
    for (const SMwMemberInfo& member : statistics.GetClassInfo().Members) {
        SMwMemberPath path;
        SMwParamValue value;
        // The value is read only after both path calls succeeded. The cast takes it for a u32, so
        // a member whose name begins with "Total" has to be one.
        if (std::string_view(member.Name).starts_with("Total") && path.SetFromText(statistics, member.Name) == 0 &&
            statistics.ParamGetByPath(path, &value) == kParamDone)
            totals.push_back({ member.Name, *static_cast<const u32*>(value.Ptr) });
    }
    return totals;
}

CGameMasterServer::FRequest CGameMasterServer::SendPlayerStats(CGamePlayerProfile& profile,
                                                               std::vector<SGamePageTime>& pageTimes)
{
    // Leaving before the loop keeps the page times marked as unsent for a later call.
    if (!profile.GameStats) return {};
    std::vector<SGamePageTime> changed;
    // Clearing the mark in the caller's list means that a second call sends only pages marked
    // again since.
    for (SGamePageTime& time : pageTimes)
        if (std::exchange(time.IsUnsent, false)) changed.push_back(time);
    const FRequest request(new CGameMasterServerRequest("SendPlayerStats"));
    request->AddList("t", ListTotals(*profile.GameStats), [](const SGameNamedValue& total) {
        return CGameMasterServerRequestParams{ { "n", total.Name }, { "v", total.Value } };
    });
    request->AddList("p", changed, [](const SGamePageTime& time) {
        return CGameMasterServerRequestParams{ { "h", time.SiteHome }, { "s", time.Seconds } };
    });
    return request;
}

CGameMasterServer::FRequest CGameMasterServer::SendMedals(std::span<const SGameMedalCount> medals)
{
    const FRequest request(new CGameMasterServerRequest("SendMedals"));
    request->AddList("m", medals, [](const SGameMedalCount& medal) {
        return CGameMasterServerRequestParams{
            { "c", medal.CampaignId },
            { "k", medal.MapTypeCode },
            { "b", medal.Counts.NbBronzeMedals },
            { "s", medal.Counts.NbSilverMedals },
            { "g", medal.Counts.NbGoldMedals },
            { "a", medal.Counts.NbAuthorMedals },
        };
    });
    return request;
}
