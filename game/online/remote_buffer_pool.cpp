/*
 * Keeps one shared buffer for each distinct list of a kind, and settles how long its pages stay
 * fresh and how many items a page holds. The pool has its DataInfo turn the request parameters
 * into a key, and looks up the buffer under that key. On a miss, GetBuffer creates the buffer with
 * the duration and page size that the same parameters select. The pool reads both values only at
 * that moment, so later changes to DataInfo do not reach buffers that it already holds.
 */
#include "game/online/remote_buffer_pool.h"

MW_CLASS_TABLE(CGameRemoteBufferDataInfo) = {
    .ClassId = 0x0302C000,
    .Members = {
        FIELD(Default_CacheDuration),
        FIELD(Default_PerPageCount),
    },
};
MW_CLASS_TABLE(CGameRemoteBufferDataInfoSearchs) = {
    .ClassId = 0x030CE000,
    .Members = {
        FIELD(RefreshLeaguesDuration),
        FIELD(RefreshServersDuration),
        FIELD(RefreshServersSuggestedDuration),
        FIELD(RefreshServersFavouritesDuration),
        FIELD(RefreshPlayersDuration),
        FIELD(LeaguesPerPageCount),
        FIELD(ServersPerPageCount),
        FIELD(ServersSuggestedPerPageCount),
        FIELD(ServersFavouritesPerPageCount),
        FIELD(PlayersPerPageCount),
    },
};
MW_CLASS_TABLE(CGameRemoteBufferDataInfoFinds) = {
    .ClassId = 0x030CC000,
    .Members = {
        FIELD(RefreshPlayerDuration),
        FIELD(RefreshServerDuration),
        FIELD(CountPlayerPerPage),
        FIELD(CountServerPerPage),
    },
};
MW_CLASS_TABLE(CGameRemoteBufferDataInfoRankings) = {
    .ClassId = 0x030CD000,
    .Members = {
        FIELD(RefreshLeagueRankingDuration),
        FIELD(RefreshPlayerRankingDuration),
        FIELD(RefreshTeamRankingDuration),
        FIELD(RefreshSkillRankingDuration),
        FIELD(RefreshAchievementRankingDuration),
        FIELD(CountLeagueRankingPerPage),
        FIELD(CountPlayerRankingPerPage),
        FIELD(CountTeamRankingPerPage),
        FIELD(CountSkillRankingPerPage),
        FIELD(CountAchievementRankingPerPage),
    },
};
MW_CLASS_TABLE(CGameRemoteBufferPool) = {
    .ClassId = 0x0302B000,
    .Members = {
        NODE(DataInfo, CGameRemoteBufferDataInfo, .Access = kRead),
        VALUE(u32, BuffersCount, .Access = kRead, GET(GetBuffersCount)),
    },
};

// Takes the order from the names, not from `params`, so the order in which parameters were set
// makes no difference. A missing parameter still leaves its separator once the key has begun: a
// server search without "x" gives "t=2&f=&w=All&&y=0&z=0". The key stays empty only if none of the
// names is present.
CFastString CGameRemoteBufferDataInfo::GetKey(FParams params) const
{
    CFastString key;
    const auto append = [&](const FNames& names) {
        for (const char* const name : names) {
            if (!key.empty()) key += '&';
            params.AppendToKey(name, &key);
        }
    };
    append(KeyNames);
    append(GetFurtherKeyNames(params));
    return key;
}

CGameRemoteBufferDataInfoSearchs::CGameRemoteBufferDataInfoSearchs(FGameGetRemotePage getPage)
    : CGameRemoteBufferDataInfo("Searchs", getPage, { "t", "f", "w", "x", "y", "z" })
{
    // Used when "t" is none of 1, 2 and 6. The page size for such searches stays at the 100 of the
    // base class.
    Default_CacheDuration = 30000;
}

// Returns one of the given values: the one for what the search looks for, such as leagues, servers or players.
static u32 ChooseSearch(const CGameMasterServerRequestParams& params, u32 leagues, u32 suggested, u32 favourites,
                        u32 servers, u32 players, u32 others)
{
    // A missing or unreadable "t" counts as 0 and so ends at `others`.
    switch (params.GetInteger("t", 0)) {
    case 1:
        return leagues;
    case 2:
        // "z" wins over "y": a search with both set to 1 gets the value for suggested servers.
        return params.GetBool("z") ? suggested : params.GetBool("y") ? favourites : servers;
    case 6:
        return players;
    }
    return others;
}

u32 CGameRemoteBufferDataInfoSearchs::GetCacheDuration(FParams params) const
{
    return ChooseSearch(params, RefreshLeaguesDuration, RefreshServersSuggestedDuration,
                        RefreshServersFavouritesDuration, RefreshServersDuration, RefreshPlayersDuration,
                        Default_CacheDuration);
}

u32 CGameRemoteBufferDataInfoSearchs::GetPerPageCount(FParams params) const
{
    return ChooseSearch(params, LeaguesPerPageCount, ServersSuggestedPerPageCount, ServersFavouritesPerPageCount,
                        ServersPerPageCount, PlayersPerPageCount, Default_PerPageCount);
}

CGameRemoteBufferDataInfoFinds::CGameRemoteBufferDataInfoFinds(FGameGetRemotePage getPage)
    : CGameRemoteBufferDataInfo("Finds", getPage, { "t", "f", "s", "x" })
{
    Default_CacheDuration = 15000;
    Default_PerPageCount = 30;
}

// Compares the whole text, so "P" or "player" gives `others`, as does a missing "t". The null
// check has to come before each comparison.
static u32 ChooseFind(const CGameMasterServerRequestParams& params, u32 players, u32 servers, u32 others)
{
    const CFastString* const kind = params.GetText("t");
    return kind && *kind == "p" ? players : kind && *kind == "s" ? servers : others;
}

u32 CGameRemoteBufferDataInfoFinds::GetCacheDuration(FParams params) const
{
    return ChooseFind(params, RefreshPlayerDuration, RefreshServerDuration, Default_CacheDuration);
}

u32 CGameRemoteBufferDataInfoFinds::GetPerPageCount(FParams params) const
{
    return ChooseFind(params, CountPlayerPerPage, CountServerPerPage, Default_PerPageCount);
}

CGameRemoteBufferDataInfo::FNames CGameRemoteBufferDataInfoFinds::GetFurtherKeyNames(FParams params) const
{
    // The rows must match the numbers passed to ChooseFind below: 0 for other kinds, 1 for "p", 2
    // for "s". With "t" as "s", a parameter "oo" therefore does not change the key.
    const FNames further[] = { {}, { "oo", "ls", "ns" }, { "is", "ps", "ns" } };
    return further[ChooseFind(params, 1, 2, 0)];
}

CGameRemoteBufferDataInfoRankings::CGameRemoteBufferDataInfoRankings(FGameGetRemotePage getPage)
    : CGameRemoteBufferDataInfo("Rankings", getPage, { "t", "st", "f", "b" })
{
    // 1800000 ms are 30 minutes.
    Default_CacheDuration = 1800000;
}

u32 CGameRemoteBufferDataInfoRankings::GetCacheDuration(FParams params) const
{
    // The position is the value of "t": players come first here, although the class declares the
    // league members first.
    const u32 durations[] = { RefreshPlayerRankingDuration, RefreshLeagueRankingDuration, RefreshTeamRankingDuration,
                              RefreshSkillRankingDuration, RefreshAchievementRankingDuration };
    // A missing "t" gives -1, which becomes 4294967295 as u32. One comparison with the table size
    // thus catches missing, negative and too large values.
    const u32 kind = u32(params.GetInteger("t", -1));
    return kind < std::size(durations) ? durations[kind] : Default_CacheDuration;
}

u32 CGameRemoteBufferDataInfoRankings::GetPerPageCount(FParams params) const
{
    // Must keep the same order as the durations above: "t" 0 gives 12 per page, 1 gives 50, and 5
    // falls through to the default of 100.
    const u32 counts[] = { CountPlayerRankingPerPage, CountLeagueRankingPerPage, CountTeamRankingPerPage,
                           CountSkillRankingPerPage, CountAchievementRankingPerPage };
    const u32 kind = u32(params.GetInteger("t", -1));
    return kind < std::size(counts) ? counts[kind] : Default_PerPageCount;
}

CGameRemoteBuffer* CGameRemoteBufferPool::GetBuffer(const CGameMasterServerRequestParams& params)
{
    const CFastString key = DataInfo ? DataInfo->GetKey(params) : CFastString();
    // Without a key, different lists would share one entry, so none is made.
    if (key.empty()) return nullptr;
    // On a miss this inserts an empty reference, which is filled at once below. The map's
    // reference keeps the buffer alive after the plain pointer is returned.
    CMwNodRef<CGameRemoteBuffer>& buffer = m_Buffers[key];
    if (!buffer)
        buffer = new CGameRemoteBuffer(params, DataInfo->GetPage, DataInfo->GetCacheDuration(params),
                                       DataInfo->GetPerPageCount(params));
    return buffer.Get();
}

// Unlike GetBuffer, this adds nothing to the map. An empty key finds nothing, because GetBuffer
// stores no buffer under it.
CGameRemoteBuffer* CGameRemoteBufferPool::FindBuffer(const CGameMasterServerRequestParams& params) const
{
    const auto found = m_Buffers.find(DataInfo ? DataInfo->GetKey(params) : CFastString());
    return found == m_Buffers.end() ? nullptr : found->second.Get();
}

void CGameRemoteBufferPool::ExpireBuffersWhereParamIsTrue(std::string_view param)
{
    // The buffers stay in the map, so users keep the same list. The call must not add or remove
    // buffers of this pool while the loop runs.
    for (const auto& [key, buffer] : m_Buffers) buffer->ExpireIfParamIsTrue(param);
}
