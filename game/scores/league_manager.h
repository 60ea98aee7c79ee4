#pragma once

#include "core/buffer.h"
#include "game/scores/league.h"
#include "system/packed_date_time.h"

#include <unordered_map>
#include <unordered_set>

// The zones, or the groups, that the master server has named. After `CacheDuration` they are out of date. An update
// replaces them by those in the master server's answer, but a zone that was known stays the same object.
class CGameLeagueManager : public CMwNod {
    MW_CLASS(CGameLeagueManager, CMwNod)

    bool IsCacheExpired() const;
    void TouchUpdateTime() { SetPackedTimeLocalNow(LastUpdate); }
    void ClearUpdateTime() { LastUpdate = {}; }
    void ArchiveCache(CClassicArchive& archive);
    void OnArchiveRead() override;

    void BeginUpdate() { m_IsUpdating = true; }
    void AddLeague(CMwNodRef<CGameLeague> league);
    CGameLeague& AddOrUpdateLeague(CMwNodRef<CGameLeague> league); // returns the league in `Leagues`, new or updated
    bool AddLeagueFromXml(const TiXmlElement& zone);
    void EndUpdate();
    bool RemoveLeagueByLogin(const CFastString& login);

    // Functions that return one league return null if there is no such league.
    CGameLeague* FindLeague(const CFastStringInt& path, const CFastStringInt& name) const;
    CGameLeague* FindLeagueByZonePath(std::u16string_view zonePath) const;
    CGameLeague* FindRootLeague() const;
    CGameLeague* FindLeagueByLogin(const CFastString& login) const;
    CGameLeague* GetSecondLevelLeague(std::u16string_view zonePath) const;

    using FLeagues = std::vector<CMwNodRef<CGameLeague>>;
    FLeagues FindLeaguesWithPath(const CFastStringInt& path) const;
    FLeagues GetLeaguesOfZonePath(std::u16string_view zonePath, bool deepestFirst) const;

    const CFastBuffer<CMwNodRef<CGameLeague>>& GetLeagues() const { return Leagues; }

    SPackedDateTime LastUpdate;
    u32 CacheDuration = 300000; // ms
    // Set if the leagues are groups. Several groups may have the same name, so their logins tell them apart, and
    // FindLeague finds none of them.
    bool HoldsGroups = false;

private:
    void BuildIndex();
    CFastStringInt MakeKeyOf(const CGameLeague& league) const;

    CFastBuffer<CMwNodRef<CGameLeague>> Leagues;
    bool m_IsUpdating = false;
    FLeagues m_ReceivedLeagues;
    std::unordered_set<const CGameLeague*> m_ReceivedLeagueSet;
    std::unordered_map<CFastStringInt, CGameLeague*> m_ByKey;
    mutable std::unordered_map<CFastString, CGameLeague*> m_ByLogin; // the first league of each login; filled on demand
};
