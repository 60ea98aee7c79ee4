#include "game/application/maps/map_facts.h"

#include "game/application/ctn_app.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/challenge_info.h"
#include "game/profile/profile.h"
#include "system/archive_nod.h"
#include "system/fids.h"
#include "system/paths.h"

#include <algorithm>

CFastStringInt GetDefaultReplayName(const CGameCtnApp& app, std::u16string_view mapName)
{
    const CFastString player = app.Game.Profile ? app.Game.Profile->ProfileName : CFastString();
    return PathSanitize(Widen(player) + u'_' + CFastStringInt(mapName) + u".Replay.kvz", 0);
}

SMd5 GetBlocksDigest(CGameCtnChallenge& map)
{
    CClassicBufferMemory content;
    CSystemArchiveNod::SaveNodToBuffer(content, map, kSaveForReading, nullptr);
    return map.BlocksDigest;
}

bool IsChallengeInCampaigns(const CGameCtnApp& app, const CGameCtnChallengeInfo* map)
{
    const auto has = [&](const auto& campaign) { return campaign && campaign->FindMapByIdentifier(map->MapIdent); };
    return map && (std::ranges::any_of(app.OfficialCampaigns, has) || std::ranges::any_of(app.DynamicCampaigns, has));
}
