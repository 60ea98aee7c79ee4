/*
 * Keeps a list of leagues with two indexes over it, and saves the list for as long as it is fresh.
 * `Leagues` holds the references while the indexes hold plain pointers, so whatever drops a league
 * from the list must rebuild them. An update runs from BeginUpdate through calls of AddLeague to
 * EndUpdate. Received leagues join the list at once, and those that were not received stay
 * findable until EndUpdate drops them.
 */
#include "game/scores/league_manager.h"

#include "core/chunk_rows.h"
#include "core/known_version.h"

#include <algorithm>

MW_CLASS_TABLE(CGameLeagueManager) = {
    .ClassId = 0x03049000,
    .Factory = MwNew<CGameLeagueManager>,
    .Members = {
        FIELD(CacheDuration),
        NODE(Leagues, CGameLeague, .Access = kRead),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveCache(archive))},
    },
};

// Puts a character 0 between `path` and `name`, because no text contains one. A name from a file may contain a '|'.
static CFastStringInt MakeKey(const CFastStringInt& path, const CFastStringInt& name) { return path + u'\0' + name; }

CFastStringInt CGameLeagueManager::MakeKeyOf(const CGameLeague& league) const
{
    // With a '|' as separator, path "A" with name "B|C" and path "A|B" with name "C" would share
    // the key "A|B|C".
    const CFastStringInt key = MakeKey(league.Path, league.Name);
    return HoldsGroups ? MakeKey(key, Widen(league.Login)) : key;
}

bool CGameLeagueManager::IsCacheExpired() const
{
    SPackedDateTime now, end = LastUpdate;
    SetPackedTimeLocalNow(now);
    // The cache counts as expired if no update is known, or if the clock was set back since the last one.
    if (IsPackedTimeZero(LastUpdate) || ComparePackedTimes(now, LastUpdate) < 0) return true;
    // `end` starts as the last update and is moved on by the duration. If that addition fails, the
    // cache counts as expired, as it does at the exact moment of `end`.
    return !PackedTimeAddMilliseconds(end, CacheDuration) || ComparePackedTimes(end, now) <= 0;
}

void CGameLeagueManager::ArchiveCache(CClassicArchive& archive)
{
    u8 version = 0;
    // An expired cache is written as a bare false, with no date or list after it. When reading,
    // the stored flag replaces this value.
    bool isValid = archive.IsWriting && !IsCacheExpired();
    DoFields(archive, version, CacheDuration, isValid);
    RequireKnownVersion(archive, version, 0, 0, "The zones were saved by a newer program");
    if (isValid) {
        DoFields(archive, LastUpdate);
        archive.DoNodList(&Leagues);
    } else if (!archive.IsWriting) {
        // Without a date, IsCacheExpired returns true for the empty list.
        ClearUpdateTime();
        Leagues.clear();
    }
    if (!archive.IsWriting) BuildIndex();
}

void CGameLeagueManager::OnArchiveRead() { BuildIndex(); }

void CGameLeagueManager::BuildIndex()
{
    m_ByKey.clear();
    m_ByLogin.clear();
    // Null entries have to go first, since the loop below dereferences each one. If two leagues
    // share a key, the index keeps the first. The login index stays empty until a search needs it.
    std::erase(Leagues, CMwNodRef<CGameLeague>());
    for (const auto& league : Leagues) m_ByKey.try_emplace(MakeKeyOf(*league), league.Get());
}

// A known league keeps its object and only takes over the new values, so pointers to it stay
// valid. Its key cannot change, because both leagues have the same one. The login index is emptied
// as logins may be new or different.
CGameLeague& CGameLeagueManager::AddOrUpdateLeague(CMwNodRef<CGameLeague> league)
{
    // `clear` takes time even if m_ByLogin is empty, because it goes through all buckets
    if (!m_ByLogin.empty()) m_ByLogin.clear();
    const auto [known, isNew] = m_ByKey.try_emplace(MakeKeyOf(*league), league.Get());
    if (isNew)
        Leagues.push_back(std::move(league));
    else
        known->second->CopyFrom(*league);
    return *known->second;
}

void CGameLeagueManager::AddLeague(CMwNodRef<CGameLeague> league)
{
    CGameLeague& kept = AddOrUpdateLeague(std::move(league));
    // The set makes sure that a league received twice is listed once. Outside an update nothing is
    // recorded.
    if (m_IsUpdating && m_ReceivedLeagueSet.insert(&kept).second) m_ReceivedLeagues.emplace_back(&kept);
}

bool CGameLeagueManager::AddLeagueFromXml(const TiXmlElement& zone)
{
    const CMwNodRef<CGameLeague> league(new CGameLeague);
    if (!league->ReadFromXml(zone)) return false;
    AddLeague(league);
    return true;
}

void CGameLeagueManager::EndUpdate()
{
    // Without a matching BeginUpdate the received list is empty, and assigning it would wipe all
    // leagues.
    if (!std::exchange(m_IsUpdating, false)) return;
    Leagues.assign(m_ReceivedLeagues.begin(), m_ReceivedLeagues.end());
    m_ReceivedLeagues.clear();
    m_ReceivedLeagueSet.clear();
    // The indexes may still point to leagues that the assignment has just released.
    BuildIndex();
    TouchUpdateTime();
}

bool CGameLeagueManager::RemoveLeagueByLogin(const CFastString& login)
{
    // Only the first league with this login is found and removed. The rebuilt index then leads to
    // the next one, if there is any.
    const CMwNodRef<CGameLeague> league(FindLeagueByLogin(login));
    if (!league) return false;
    std::erase(Leagues, league);
    BuildIndex();
    return true;
}

CGameLeague* CGameLeagueManager::FindLeague(const CFastStringInt& path, const CFastStringInt& name) const
{
    const auto found = m_ByKey.find(MakeKey(path, name));
    return found == m_ByKey.end() ? nullptr : found->second;
}

CGameLeague* CGameLeagueManager::FindLeagueByZonePath(std::u16string_view zonePath) const
{
    const auto [parent, name] = SplitZonePath(zonePath);
    return FindLeague(parent, name);
}

CGameLeague* CGameLeagueManager::FindRootLeague() const
{
    const auto found = std::ranges::find_if(Leagues, [](const auto& league) { return league->Path.empty(); });
    return found == Leagues.end() ? nullptr : found->Get();
}

CGameLeague* CGameLeagueManager::FindLeagueByLogin(const CFastString& login) const
{
    // The index is filled by the first search after it was emptied. Where several leagues share a
    // login, try_emplace keeps the first.
    if (m_ByLogin.empty())
        for (const auto& league : Leagues) m_ByLogin.try_emplace(league->Login, league.Get());
    const auto found = m_ByLogin.find(login);
    return found == m_ByLogin.end() ? nullptr : found->second;
}

CGameLeague* CGameLeagueManager::GetSecondLevelLeague(std::u16string_view zonePath) const
{
    const auto prefixes = ZonePathPrefixes(zonePath);
    // For "World|Europe|France", prefixes[1] is "World|Europe". "World" alone has just one prefix
    // and gives null.
    return prefixes.size() < 2 ? nullptr : FindLeagueByZonePath(prefixes[1]);
}

CGameLeagueManager::FLeagues CGameLeagueManager::FindLeaguesWithPath(const CFastStringInt& path) const
{
    FLeagues leagues;
    // Paths must match exactly, so "World" finds Europe but not France, whose path is
    // "World|Europe".
    std::ranges::copy_if(Leagues, std::back_inserter(leagues),
                         [&](const auto& league) { return league->Path == path; });
    return leagues;
}

CGameLeagueManager::FLeagues CGameLeagueManager::GetLeaguesOfZonePath(std::u16string_view zonePath,
                                                                      bool deepestFirst) const
{
    FLeagues leagues;
    // The prefixes run from the root down. Unknown zones are skipped, so a position in the result
    // need not equal the depth of the zone.
    for (const CFastStringInt& prefix : ZonePathPrefixes(zonePath))
        if (CGameLeague* const league = FindLeagueByZonePath(prefix)) leagues.emplace_back(league);
    if (deepestFirst) std::ranges::reverse(leagues);
    return leagues;
}
