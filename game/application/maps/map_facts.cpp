/*
 * Builds the default name of a replay file, and looks a map up in the campaigns by its identifier.
 */
#include "game/application/maps/map_facts.h"

#include "game/application/ctn_app.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/challenge_info.h"
#include "game/profile/profile.h"
#include "system/fids.h"
#include "system/paths.h"

CFastStringInt GetDefaultReplayName(const CGameCtnApp& app, std::u16string_view mapName)
{
    // Without a profile the player's part is empty, and "Bay" gives "_Bay.Replay.kvz".
    const CFastString player = app.Game.Profile ? app.Game.Profile->ProfileName : CFastString();
    return PathSanitize(Widen(player) + u'_' + CFastStringInt(mapName) + u".Replay.kvz", kPathLong);
}

CMwNodRef<CGameCtnCampaign> FindCampaignWithMap(const CGameCtnApp& app, const SGameCtnIdentifier& map)
{
    // Official campaigns come first, so they win if both lists have the map. Empty entries are
    // skipped.
    for (const auto* const campaigns : { &app.OfficialCampaigns, &app.DynamicCampaigns })
        for (const auto& campaign : *campaigns)
            if (campaign && campaign->FindMapByIdentifier(map)) return campaign;
    return {};
}

bool IsChallengeInCampaigns(const CGameCtnApp& app, const CGameCtnChallengeInfo* map)
{
    return map && FindCampaignWithMap(app, map->MapIdent);
}
