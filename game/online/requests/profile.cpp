#include "core/class_registry.h"
#include "game/current_game.h"
#include "game/online/master_server.h"
#include "game/player_name.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/game_stats.h"
#include "game/scores/league_manager.h"
#include "system/crypto/blowfish_key.h"
#include "system/packs/pack_desc.h"

#include <algorithm>

// The player's profile, which lies here and on the master server.

std::vector<SProfileChunkInfo> ReadProfileChunkInfos(const CGameMasterAnswer& answer)
{
    std::vector<SProfileChunkInfo> infos;
    for (const TiXmlElement* const entry : answer.List("k")) {
        const CXmlFields fields(*entry);
        const SProfileChunkInfo info{ fields.Number("c"), fields.Text("n"), fields.Text("g"), fields.Text("h"),
                                      fields.Number("t"), fields.Text("u"), fields.Flag("x") };
        const CMwClassInfo* const kind = GetClassInfoById(info.ClassId);
        const bool canBeFetched = IsWebUrl(info.Url) && ChecksumFromText(info.Checksum) != SSha256();
        if (kind && kind->Factory && kind->IsKindOf(ClassIdOf<CGamePlayerProfileChunk>) &&
            (info.IsDeleted || canBeFetched))
            infos.push_back(info);
    }
    return infos;
}

// Dates travel as the clocks of Greenwich show them, in whole seconds.
static CFastString DateToText(SPackedDateTime local)
{
    PackedTimeLocalToUtc(local);
    return FormatPackedTimeSeparated(local, "");
}

static SPackedDateTime DateFromText(std::string_view text)
{
    SPackedDateTime date;
    if (!ParsePackedTimeDigits(date, text) || !PackedTimeUtcToLocal(date)) return {};
    return date;
}

CGameMasterServer::FRequestFor<CGameMasterServer::FChunkInfos> CGameMasterServer::GetOnlineProfile(u32 pageValue)
{
    return new CGameMasterServerRequestFor<FChunkInfos>("GetOnlineProfile", { { "pv", pageValue } },
                                                        [](const CGameMasterAnswer& answer, FChunkInfos& chunks) {
                                                            chunks = ReadProfileChunkInfos(answer);
                                                            answer.Server.ReadOnlineProfile(answer);
                                                        });
}

void CGameMasterServer::ReadOnlineProfile(const CGameMasterAnswer& answer)
{
    SubscribeNickName = answer.TextInt("nn");
    NormalizePlayerName(SubscribeNickName);
    SubscribeEMail = answer.Text("em");
    if (const CFastStringInt zone = answer.TextInt("z"); !zone.empty()) CurrentPath = zone;
    AcceptsNews = answer.Flag("rn");
    ProfileMessage = answer.TextInt("m");
    IsZoneRequested = answer.Flag("zr");
    ZoneMessage = answer.TextInt("zm");
    m_OnlineProfile = { SubscribeNickName, CurrentPath, s32(answer.Number("rc", 0xFFFFFFFF)), AcceptsNews };

    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    if (!profile) return;
    auto& account = profile->EnsureAccountSettings();
    ReadBuddies(answer, *profile);
    SPackedDateTime lastUpdate = account.LastProfileUpdate;
    lastUpdate.Millisecond = 0;
    HasOfflineChanges = ComparePackedTimes(lastUpdate, DateFromText(answer.Text("up"))) > 0;
    SubscribeNickNameNew = HasOfflineChanges ? account.NickName : SubscribeNickName;
}

void CGameMasterServer::CopyOnlineProfile(CGamePlayerProfile& profile) const
{
    if (!m_OnlineProfile) return;
    auto& account = profile.EnsureAccountSettings();
    if (!m_OnlineProfile->NickName.empty()) account.SetNickName(m_OnlineProfile->NickName);
    account.ReceiveNews = m_OnlineProfile->ReceivesNews;
    account.OnlineRemainingNickNamesChangesCount = m_OnlineProfile->NickNameChanges;
    if (Quenzars) account.OnlineQuenzars = *Quenzars;
    if (CGameLeague* const zone = LeaguesManager->FindLeagueByZonePath(m_OnlineProfile->Zone)) account.SetLeague(zone);
}

CGameMasterServer::FRequestFor<CGameMasterServer::FChunkInfos> CGameMasterServer::GetTitlePlayerInfos(u32 pageValue)
{
    return new CGameMasterServerRequestFor<FChunkInfos>(
        "GetTitlePlayerInfos", { { "pv", pageValue }, { "ti", Title } },
        [](const CGameMasterAnswer& answer, FChunkInfos& chunks) { chunks = ReadProfileChunkInfos(answer); });
}

// As other archives hold it: a word 0, the size, the bytes.
static CFastString FrameOf(const CGamePlayerProfileChunk& chunk)
{
    CFastString bytes(8, '\0');
    const u32 size = u32(chunk.Buffer.size());
    for (size_t i = 0; i < 4; ++i) bytes[4 + i] = char(size >> 8 * i);
    return bytes.append(chunk.Buffer.begin(), chunk.Buffer.end());
}

static void MarkSent(CGamePlayerProfileChunk& chunk)
{
    if (chunk.IsKindOf(ClassIdOf<CGamePlayerProfileChunk_ChallengesStats>))
        static_cast<CGamePlayerProfileChunk_ChallengesStats&>(chunk).MarkSent();
    if (chunk.IsKindOf(ClassIdOf<CGamePlayerProfileChunk_ChallengesScores>))
        for (auto& record : static_cast<CGamePlayerProfileChunk_ChallengesScores&>(chunk).Records)
            record.IsPending = false;
}

// What the player has changed since goes with the next upload.
static void ConfirmChunk(CGamePlayerProfileChunk& chunk, const CFastString& sentChecksum, u32 timeStamp)
{
    chunk.UpdateChecksum();
    const bool hasChanged = !EqualsNoCase(chunk.Checksum, sentChecksum);
    chunk.SetFromMasterServer(sentChecksum, timeStamp);
    chunk.IsModified = hasChanged;
    if (!hasChanged) MarkSent(chunk);
}

CGameMasterServer::FRequest CGameMasterServer::UpdateOnlineProfile(CGamePlayerProfile& profile,
                                                                   const CGamePlayerProfile::SUpload& upload, u32 mode)
{
    CGameMasterServerRequestParams params{ { "nn", SubscribeNickNameNew },
                                           { "em", SubscribeEMail },
                                           { "rn", AcceptsNews },
                                           { "up", DateToText(ProfileUpdateTime) },
                                           { "md", mode } };
    if (!SubscribePassword.empty()) params.Set("pw", SubscribePassword);
    WipeText(SubscribePassword);

    struct SSent {
        CMwNodRef<CGamePlayerProfileChunk> Chunk;
        CFastString Checksum;
    };
    std::vector<SSent> sent;
    for (const auto& chunk : upload.Chunks) sent.push_back({ chunk, chunk->Checksum });
    const auto read = [sent, removed = upload.Removed,
                       profile = CMwNodLink<CGamePlayerProfile>(&profile)](const CGameMasterAnswer& answer) {
        CFastStringInt& nickName = answer.Server.SubscribeNickName;
        nickName = answer.TextInt("nn");
        if (nickName.empty()) nickName = answer.Server.SubscribeNickNameNew; // taken as it was sent
        NormalizePlayerName(nickName);
        if (answer.Server.m_OnlineProfile) answer.Server.m_OnlineProfile->NickName = nickName;
        for (const TiXmlElement* const entry : answer.List("k")) {
            const CXmlFields fields(*entry);
            const auto isIt = [&](const SSent& each) {
                return each.Chunk->IsFor(fields.Number("c"), fields.Text("n"), fields.Text("g"));
            };
            const auto found = std::ranges::find_if(sent, isIt);
            if (found != sent.end()) ConfirmChunk(*found->Chunk, found->Checksum, fields.Number("t"));
        }
        if (profile) profile->ClearRemovedChunks(removed);
    };

    const FRequest request(new CGameMasterServerRequest("UpdateOnlineProfile", params, read));
    request->AddList("k", upload.Chunks, [](const auto& chunk) {
        return CGameMasterServerRequestParams{ { "c", chunk->GetClassId() },
                                               { "n", chunk->ChunkName },
                                               { "g", chunk->GameName },
                                               { "h", chunk->Checksum },
                                               { "t", chunk->TimeStamp } };
    });
    for (const auto& chunk : upload.Chunks) request->Attach(FrameOf(*chunk));
    request->AddList("x", upload.Removed, [](const CGamePlayerProfile::SChunkName& chunk) {
        return CGameMasterServerRequestParams{ { "c", chunk.ClassId },
                                               { "n", chunk.ChunkName },
                                               { "g", chunk.GameName } };
    });
    return request;
}
