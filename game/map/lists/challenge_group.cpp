/*
 * Keeps a group's maps in two lists: the entries, which files hold, and the infos of those maps
 * that were found. LoadMaps rebuilds the second from the first; adding and removing change both.
 * An entry without a map stays in its list, so the same index may mean different maps in the two,
 * and code has to search each list on its own. Searches by map use the found maps, whereas marks
 * are read from the entries and work before loading.
 */
#include "game/map/lists/challenge_group.h"

#include "core/chunk_rows.h"
#include "core/text/i18n.h"
#include "game/map/lists/map_info_cache.h"
#include "system/engine.h"

#include <algorithm>
#include <unordered_set>

// clang-format off
MW_CLASS_TABLE(CGameCtnChallengeGroup) = {
    .ClassId = 0x0308F000,
    .Factory = MwNew<CGameCtnChallengeGroup>,
    .Members = {
        VALUE(CFastStringInt, Name, GET(GetNameForUi), SET(SetName)),
        FIELD(Medal, .Access = kRead),
        FIELD(Unlocked),
        METHOD(CleanChallenges, "Count"),
        METHOD(EmptyChallenges),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadFileEntries(archive))},
        {0x001, kReadOnly, RUNS(DoFields(archive, std::array<u32, 3>()); it.ArchiveEntries(archive, ELayout::Idents))},
        {0x002, kSaved, STORES(it.Name)},
        {0x003, kReadOnly, STORES(std::array<u32, 3>())},
        {0x004, kReadOnly, RUNS(CFastBuffer<CMwNodRef<CSystemFid>> unused; archive.DoCount(&unused, sizeof(u32));
                                for (auto& file : unused) archive.DoFid(&file))},
        {0x005, kReadOnly, STORES(OldNod())},
        {0x006, kReadOnly, RUNS(if (!ReadField<bool>(archive)) it.ArchiveEntries(archive, ELayout::Idents))},
        {0x007, kReadOnly, STORES(std::array<u32, 6>())},
        {0x008, kReadOnly, RUNS(CMwNodRef<CSystemFid> unused; archive.DoFid(&unused))},
        {0x009, kReadOnly, STORES(CMwId())},
        {0x00A, kReadOnly, RUNS(it.ArchiveEntries(archive, ELayout::Marks))},
        {0x00B, kSaved, VERSIONED(0, it.ArchiveEntries(archive, ELayout::FileNames))},
    },
};
// clang-format on

CGameCtnChallengeGroup::CGameCtnChallengeGroup() : Name(CClassicI18n::s_Instance.Translate(u"|Map|Unnamed")) {}

// The layouts differ in what follows the identifier: nothing for Idents, the mark for Marks, and
// the file name and then the mark for FileNames. The order of the fields is the order in the file.
// Only FileNames is used by a saved chunk.
void CGameCtnChallengeGroup::ArchiveEntries(CClassicArchive& archive, ELayout layout)
{
    archive.DoCount(&MapEntries, 3 * sizeof(u32));
    for (SGameCtnChallengeGroupEntry& entry : MapEntries) {
        DoFields(archive, entry.Ident);
        if (layout == ELayout::FileNames) DoFields(archive, entry.FileName);
        if (layout != ELayout::Idents) DoFields(archive, entry.IsMarked);
    }
}

void CGameCtnChallengeGroup::ReadFileEntries(CClassicArchive& archive)
{
    DoFields(archive, std::array<u32, 3>());
    archive.DoCount(&MapEntries, sizeof(u32));
    for (SGameCtnChallengeGroupEntry& entry : MapEntries) {
        CMwNodRef<CSystemFid> file;
        archive.DoFid(&file);
        // The entry stays, with an unassigned identifier, so the group still has the number of
        // maps that the file gives.
        if (!file) continue;
        // A temporary info serves only to get the identifier from the map's header. The entry's
        // FileName stays empty, so LoadMaps later looks for the map by uid.
        const CMwNodRef<CGameCtnChallengeInfo> info(new CGameCtnChallengeInfo);
        info->ReadFromFid(*file);
        entry.Ident = info->MapIdent;
    }
}

bool CGameCtnChallengeGroup::LoadMaps(bool isInternal)
{
    IsInternal = isInternal;
    // Starts afresh, so that loading again neither doubles maps nor keeps those that can no longer
    // be found.
    Maps.clear();
    for (SGameCtnChallengeGroupEntry& entry : MapEntries) {
        CSystemFid* const fid =
            entry.FileName.empty() ? nullptr : CSystemEngine::s_Instance->GetFidByPath(entry.FileName);
        // The path comes first and the uid is only the fallback, because several files can share a
        // uid.
        CGameCtnChallengeInfo* map = fid ? MapInfoCache().GetOrCreateForFid(*fid) : nullptr;
        if (!map) map = MapInfoCache().FindByUid(entry.Ident.Id); // the file may lie elsewhere by now
        if (!map) continue;
        // Notes the new place, otherwise another map that comes to the old one would take over the entry.
        if (!(fid && fid->Exists()) && !entry.FileName.empty() && map->GetFid())
            entry.FileName = map->GetFid()->GetFullFileName(true);
        map->SetCampaignKind(isInternal);
        entry.Ident = map->MapIdent; // the file may hold another id by now, because the map was saved again
        Maps.push_back(map);
    }
    // With three entries and two maps found this is false. An empty group counts as complete.
    return Maps.size() == MapEntries.size();
}

// The group keeps a counted reference to the map, so the info must be an object on the heap.
// Adding the same map twice gives two entries, as nothing looks for duplicates.
void CGameCtnChallengeGroup::AddChallenge(CGameCtnChallengeInfo& map, bool isMarked)
{
    Maps.push_back(&map);
    MapEntries.push_back({ .Ident = map.MapIdent,
                           .FileName = map.GetFid() ? map.GetFid()->GetFullFileName(true) : CFastStringInt(),
                           .IsMarked = isMarked });
}

bool CGameCtnChallengeGroup::RemoveChallenge(CGameCtnChallengeInfo& map)
{
    const s32 place = FindMap(&map);
    if (place < 0) return false;
    map.Kind = EMapKind::Custom;
    const CFastStringInt file = map.GetFid() ? map.GetFid()->GetFullFileName(true) : CFastStringInt();
    auto entry = std::ranges::find(MapEntries, file, &SGameCtnChallengeGroupEntry::FileName);
    // An empty name would match the first entry without a file name, which may belong to another
    // map; hence the search by uid in that case.
    if (file.empty() || entry == MapEntries.end())
        entry = std::ranges::find(MapEntries, map.MapIdent.Id, [](const auto& each) { return each.Ident.Id; });
    if (entry != MapEntries.end()) MapEntries.erase(entry);
    // Comes last, because it may drop the last reference to the map, whose identifier is still
    // read above. A caller that uses the map afterwards needs a reference of its own.
    Maps.erase(Maps.begin() + place);
    return true;
}

s32 CGameCtnChallengeGroup::FindMap(const CGameCtnChallengeInfo* map) const
{
    // Compares the address of the info, so another info for an equal map is not found.
    const auto found = std::ranges::find(Maps, map, &CMwNodRef<CGameCtnChallengeInfo>::Get);
    return found == Maps.end() ? -1 : s32(found - Maps.begin());
}

// The author is left out of the comparison; uid and collection decide.
static bool IsSameMap(const SGameCtnIdentifier& a, const SGameCtnIdentifier& b)
{
    return a.Id == b.Id && a.Collection == b.Collection;
}

s32 CGameCtnChallengeGroup::FindMapByIdentifier(const SGameCtnIdentifier& map) const
{
    const auto found = std::ranges::find_if(Maps, [&](const auto& each) { return IsSameMap(each->MapIdent, map); });
    return found == Maps.end() ? -1 : s32(found - Maps.begin());
}

bool CGameCtnChallengeGroup::IsMarked(const SGameCtnIdentifier& map) const
{
    return std::ranges::any_of(MapEntries,
                               [&](const auto& entry) { return entry.IsMarked && IsSameMap(entry.Ident, map); });
}

void CGameCtnChallengeGroup::UpdateMedals()
{
    SMedalCounts::operator=({});
    // The lowest medal is found by starting at the top. Gold, author and bronze give bronze, and a
    // group without maps keeps Author.
    Medal = EMedal::Author;
    for (const CMwNodRef<CGameCtnChallengeInfo>& map : Maps) {
        const EMedal medal = map->Unlocked ? map->Medal : EMedal::None;
        CountMedalAndLowerOnes(medal);
        Medal = std::min(Medal, medal);
    }
}

// Only uids are compared, so an entry survives if any found map shares its uid. Load the maps
// first: while `Maps` is empty, this removes all entries.
u32 CGameCtnChallengeGroup::CleanChallenges()
{
    std::unordered_set<u32> uids;
    for (const CMwNodRef<CGameCtnChallengeInfo>& map : Maps) uids.insert(map->MapIdent.Id.Value);
    std::erase_if(MapEntries, [&](const auto& entry) { return !uids.contains(entry.Ident.Id.Value); });
    return u32(MapEntries.size());
}

void CGameCtnChallengeGroup::EmptyChallenges()
{
    MapEntries.clear();
    Maps.clear();
}
