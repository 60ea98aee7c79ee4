#pragma once

#include "core/id.h"
#include "game/online/remote_buffer.h"

#include <unordered_map>

// A kind of list: how its pages are asked for, how long they stay fresh, and what tells two of its lists apart.
class CGameRemoteBufferDataInfo : public CMwNod {
    MW_CLASS(CGameRemoteBufferDataInfo, CMwNod)

    using FNames = std::vector<const char*>;
    using FParams = const CGameMasterServerRequestParams&;

    explicit CGameRemoteBufferDataInfo(const char* name, FGameGetRemotePage getPage = {}, FNames keyNames = {})
        : GetPage(getPage), KeyNames(std::move(keyNames)), m_Name(name)
    {
    }
    CMwId* GetIdPtr() override { return &m_Name; }

    CFastString GetKey(FParams params) const;                                     // empty if `params` describes no list
    virtual u32 GetCacheDuration(FParams) const { return Default_CacheDuration; } // ms
    virtual u32 GetPerPageCount(FParams) const { return Default_PerPageCount; }

    u32 Default_CacheDuration = 10000, Default_PerPageCount = 100;
    FGameGetRemotePage GetPage;
    FNames KeyNames; // the parameters that tell one list from another

protected:
    virtual FNames GetFurtherKeyNames(FParams) const { return {}; }

private:
    CMwId m_Name;
};

// Searches for zones, servers or players: the parameter "t" tells which.
class CGameRemoteBufferDataInfoSearchs : public CGameRemoteBufferDataInfo {
    MW_CLASS(CGameRemoteBufferDataInfoSearchs, CGameRemoteBufferDataInfo)

    explicit CGameRemoteBufferDataInfoSearchs(FGameGetRemotePage getPage = {});
    u32 GetCacheDuration(FParams params) const override;
    u32 GetPerPageCount(FParams params) const override;

private:
    u32 RefreshLeaguesDuration = 30000, RefreshServersDuration = 30000, RefreshServersSuggestedDuration = 30000,
        RefreshServersFavouritesDuration = 30000, RefreshPlayersDuration = 30000;
    u32 LeaguesPerPageCount = 100, ServersPerPageCount = 100, ServersSuggestedPerPageCount = 100,
        ServersFavouritesPerPageCount = 100, PlayersPerPageCount = 100;
};

// Finds players or servers by a name, a login or an address. The parameter "t" says which: "p" or "s".
class CGameRemoteBufferDataInfoFinds : public CGameRemoteBufferDataInfo {
    MW_CLASS(CGameRemoteBufferDataInfoFinds, CGameRemoteBufferDataInfo)

    explicit CGameRemoteBufferDataInfoFinds(FGameGetRemotePage getPage = {});
    u32 GetCacheDuration(FParams params) const override;
    u32 GetPerPageCount(FParams params) const override;

private:
    FNames GetFurtherKeyNames(FParams params) const override;

    u32 RefreshPlayerDuration = 15000, RefreshServerDuration = 15000;
    u32 CountPlayerPerPage = 30, CountServerPerPage = 30;
};

// Five kinds of rankings. The parameter "t" tells which: of players (0), of zones (1), of teams (2), by skill (3), or
// what one player has achieved on maps (4).
class CGameRemoteBufferDataInfoRankings : public CGameRemoteBufferDataInfo {
    MW_CLASS(CGameRemoteBufferDataInfoRankings, CGameRemoteBufferDataInfo)

    explicit CGameRemoteBufferDataInfoRankings(FGameGetRemotePage getPage = {});
    u32 GetCacheDuration(FParams params) const override;
    u32 GetPerPageCount(FParams params) const override;

private:
    u32 RefreshLeagueRankingDuration = 1800000, RefreshPlayerRankingDuration = 1800000,
        RefreshTeamRankingDuration = 1800000, RefreshSkillRankingDuration = 1800000,
        RefreshAchievementRankingDuration = 1800000;
    u32 CountLeagueRankingPerPage = 50, CountPlayerRankingPerPage = 12, CountTeamRankingPerPage = 10,
        CountSkillRankingPerPage = 10, CountAchievementRankingPerPage = 10;
};

// The lists of one kind, which the pool owns. Screens that ask for the same see the same list.
class CGameRemoteBufferPool : public CMwNod {
    MW_CLASS(CGameRemoteBufferPool, CMwNod)

    explicit CGameRemoteBufferPool(CMwNodRef<CGameRemoteBufferDataInfo> dataInfo) : DataInfo(std::move(dataInfo)) {}

    // Returns null if DataInfo makes no key from `params`.
    CGameRemoteBuffer* GetBuffer(const CGameMasterServerRequestParams& params);
    CGameRemoteBuffer* FindBuffer(const CGameMasterServerRequestParams& params) const;
    void DeleteAllBuffers() { std::exchange(m_Buffers, {}).clear(); }
    void ExpireBuffersWhereParamIsTrue(std::string_view param);

    CMwNodRef<CGameRemoteBufferDataInfo> DataInfo;

private:
    u32 GetBuffersCount() const { return u32(m_Buffers.size()); }

    std::unordered_map<CFastString, CMwNodRef<CGameRemoteBuffer>> m_Buffers;
};
