/*
 * Works out under which name and in which zones the player's scores are filed. The zone list joins
 * the prefixes of the account's own path with the root leagues, and the refresh then gives the
 * record an entry for each zone of that list.
 */
#include "game/flow/scores/identity.h"

#include "game/current_game.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/scores/league_manager.h"
#include "game/scores/player_scores.h"

#include <algorithm>

static const CGamePlayerProfileChunk_AccountSettings* GetOwnAccount()
{
    const CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    return profile ? profile->AccountSettings.Get() : nullptr;
}

std::vector<CFastStringInt> GetPlayerZones()
{
    std::vector<CFastStringInt> zones;
    if (const auto* const account = GetOwnAccount()) zones = ZonePathPrefixes(account->OnlinePath);
    // A root that the own path already contains is skipped. Without a profile, the roots alone
    // make up the list.
    if (const CGameLeagueManager* const known = CurrentGame().Zones.Get())
        for (const CMwNodRef<CGameLeague>& root : known->FindLeaguesWithPath({}))
            if (std::ranges::find(zones, root->Name) == zones.end()) zones.push_back(root->Name);
    return zones;
}

void RefreshPlayerScoresIdentity(CGamePlayerOfficialScores& record)
{
    // Without an account, the record keeps its former login and nickname, but still gets the
    // zones.
    if (const auto* const account = GetOwnAccount()) {
        record.Login = account->OnlineLogin;
        record.NickName = account->NickName;
    }
    for (const CFastStringInt& zone : GetPlayerZones()) record.EnsureZone(zone);
}
