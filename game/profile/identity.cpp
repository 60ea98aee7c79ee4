/*
 * Decides whose account and scores count while several players share the machine: those of the
 * signed-in profile, or of the current one if nobody has signed in. Account, scores and zones are
 * looked up through GetSignedInOrCurrentProfile at each call, so they follow a sign-in or a change
 * of the current profile.
 */
#include "game/profile/identity.h"

#include "game/current_game.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/profile.h"
#include "game/scores/league_manager.h"
#include "game/scores/player_scores.h"

#include <algorithm>

static CMwNodLink<CGamePlayerProfile> s_SignedIn;

void SetSignedInProfile(CGamePlayerProfile* profile) { s_SignedIn = profile; }
CGamePlayerProfile* GetSignedInOrCurrentProfile()
{
    return s_SignedIn ? s_SignedIn.Get() : CurrentGame().Profile.Get();
}

// Also true when nobody is signed in, since both sides are then the current profile.
bool IsSignedInPlayersTurn() { return GetSignedInOrCurrentProfile() == CurrentGame().Profile.Get(); }

CGamePlayerProfileChunk_AccountSettings* GetSignedInOrCurrentAccount()
{
    CGamePlayerProfile* const profile = GetSignedInOrCurrentProfile();
    return profile ? &profile->EnsureAccountSettings() : nullptr;
}

CGamePlayerProfileChunk_GameScores* GetSignedInOrCurrentScores()
{
    const CGamePlayerProfile* const profile = GetSignedInOrCurrentProfile();
    return profile ? profile->GameScores.Get() : nullptr;
}

static std::vector<CFastStringInt> WithOutermostZones(std::vector<CFastStringInt> zones)
{
    // Adds the roots that the player's own path has not brought in: with World and World|Europe
    // given, a root World is skipped.
    if (const CGameLeagueManager* const known = CurrentGame().WorldZones.Get())
        for (const CMwNodRef<CGameLeague>& root : known->FindLeaguesWithPath({}))
            if (std::ranges::find(zones, root->Name) == zones.end()) zones.push_back(root->Name);
    return zones;
}

std::vector<CFastStringInt> GetZonesForScores()
{
    const auto* const account = GetSignedInOrCurrentAccount();
    return WithOutermostZones(account ? ZonePathPrefixes(account->OnlinePath) : std::vector<CFastStringInt>());
}

void RefreshPlayerScoresIdentity(CGamePlayerOfficialScores& record)
{
    // Without a profile the record keeps its login and name, but still gets the outermost zones.
    if (const auto* const account = GetSignedInOrCurrentAccount()) {
        record.Login = account->OnlineLogin;
        record.NickName = account->NickName;
    }
    for (const CFastStringInt& zone : GetZonesForScores()) record.EnsureZone(zone);
}
