/*
 * Builds campaigns from folders or files, loads their maps and answers questions about them across
 * the groups. A campaign owns an ordered list of groups, and most methods walk it in that order
 * and leave the work inside a group to the group itself. Maps are at hand only once they were
 * added directly, as CreateFromFolder does, or found by LoadMaps, because the chunks save the
 * groups and not the loaded maps. Medal totals are a snapshot that UpdateMedals takes; a later
 * change of a map's medal or lock shows only after another call.
 */
#include "game/map/lists/campaign.h"

#include "core/chunk_rows.h"
#include "core/members/member_tags.h"
#include "core/skip_nod_list.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/map/document/live_nods.h"
#include "game/map/lists/map_info_cache.h"
#include "platform/text.h"
#include "system/fids.h"

#include <algorithm>

// The read-only chunks still have to take in their data, even where they store it in a temporary
// that is dropped, so that reading can go on behind them. Chunks 0x003, 0x004 and 0x00F fill the
// same fields, of which only the last is written. Saving turns a CollectionIdVersion of 0 into 1
// in the object, too. The loops below dereference groups without a check, so ChallengeGroups must
// hold no null.
MW_CLASS_TABLE(CGameCtnCampaign) = {
    .ClassId = 0x03090000,
    .Factory = MwNew<CGameCtnCampaign>,
    .Members = {
        FIELD(CollectionId),
        FIELD(IconId),
        FIELD(Name),
        FIELD(Type, .Values = {"None", "Race", "Puzzle", "Survival", "Platform", "Stunts", "Training"}),
        FIELD(Index),
        FIELD(UnlockType, .Values = {"By Row(Ostrel)", "By Column(Halvory)", "Custom"}),
        FIELD(RequiredPlayersCount, .Values = {"Solo Only", "Multi Only", "Duo Only", "Trio Only", "Quatuor Only", "All"}),
        FIELD(IsInternal),
        FIELD(UnlockedByCampaign),
        FIELD(NbMedals),
        FIELD(NbBronzeMedals),
        FIELD(NbSilverMedals),
        FIELD(NbGoldMedals),
        FIELD(NbAuthorMedals),
        FIELD(Medal, .Access = kRead),
        NODE(ChallengeGroups, CGameCtnChallengeGroup, .Access = kReadWrite | kRefusesNull),
        METHOD(AddChallengeGroup),
        FIELD(ModeScriptName),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(DoNodListWithoutNulls(archive, it.ChallengeGroups))},
        {0x001, kReadOnly, RUNS(DoUnusedNodList(archive))},
        {0x002, kReadOnly, STORES(std::array<u32, 6>())},
        {0x003, kReadOnly, STORES(it.Name, it.Type, it.IsInternal, bool())},
        {0x004, kReadOnly, STORES(it.Name, it.Type, it.IsInternal, bool(), bool())},
        {0x005, kReadOnly, STORES(bool())},
        {0x006, kSaved, STORES(it.CampaignId)},
        {0x007, kReadOnly, STORES(std::array<u32, 3>())},
        {0x008, kReadOnly, STORES(u32())},
        {0x009, kSaved | kSkippable, RUNS(if (archive.IsWriting && it.CollectionIdVersion == 0) it.CollectionIdVersion = 1;
                                          DoFields(archive, it.CollectionIdVersion, it.CollectionId))},
        {0x00A, kSaved | kSkippable, STORES(it.Index)},
        {0x00B, kSaved | kSkippable, STORES(it.UnlockedByCampaign, it.UnlockParam)},
        {0x00C, kSaved | kSkippable, STORES(it.IconId)},
        {0x00D, kSaved, STORES(it.UnlockType)},
        {0x00E, kSaved, STORES(it.RequiredPlayersCount)},
        {0x00F, kSaved | kSkippable, STORES(it.Name, it.Type, it.IsInternal)},
        {0x010, kSaved, VERSIONED(0, DoFields(archive, it.ModeScriptName))},
    },
};

CGameCtnCampaign::CGameCtnCampaign() : Name(CClassicI18n::s_Instance.Translate(u"|Map|Unnamed")) {}

static std::vector<CSystemFid*> CollectMaps(const CSystemFids& folder)
{
    std::vector<CSystemFid*> maps;
    for (const CMwNodRef<CSystemFid>& fid : folder.Leaves)
        if (!fid->Master && IsMapFile(*fid)) maps.push_back(fid.Get());
    // The order ignores case, so "A1" comes before "b2". This order becomes the order of play in
    // the group and thus decides the global indices.
    std::ranges::stable_sort(maps, [](auto* a, auto* b) { return CompareNoCase(a->FileName, b->FileName) < 0; });
    return maps;
}

CMwNodRef<CGameCtnCampaign> CGameCtnCampaign::CreateFromFolder(CSystemFids* folder,
                                                               const CFastStringInt& modeScriptName, CMwId campaignId)
{
    if (!folder) return nullptr;
    folder->Browse(true);
    const CMwNodRef<CGameCtnCampaign> campaign(new CGameCtnCampaign);
    campaign->Type = EType::Stunts;
    campaign->Name = Widen(campaignId.GetText());
    campaign->CampaignId = campaignId;
    campaign->ModeScriptName = modeScriptName;
    campaign->UnlockType = EUnlock::ByColumn;
    for (const CMwNodRef<CSystemFids>& subFolder : folder->Trees) {
        const std::vector<CSystemFid*> maps = CollectMaps(*subFolder);
        // A folder with nothing but a text file makes no group, so the groups may be fewer than
        // the subfolders.
        if (maps.empty()) continue;
        const CMwNodRef<CGameCtnChallengeGroup> group(new CGameCtnChallengeGroup);
        group->Name = subFolder->DirName;
        // The cache may return null for a file, which then gets no entry. AddChallenge leaves the
        // Kind of the maps alone; it changes when LoadMaps runs.
        for (CSystemFid* fid : maps)
            if (CGameCtnChallengeInfo* const map = MapInfoCache().GetOrCreateForFid(*fid))
                group->AddChallenge(*map, false);
        campaign->ChallengeGroups.push_back(group);
    }
    return campaign;
}

bool CGameCtnCampaign::LoadMaps(bool force)
{
    // The result is reset even if the call then loads nothing, so after a skipped load it reads
    // true, whatever the load before it found.
    LastLoadResult = true;
    // MapsLoaded is set before the outcome is known. A load that missed maps is therefore not
    // repeated by a plain call; only `force` looks again.
    if (std::exchange(MapsLoaded, true) && !force) return true;
    // The operator &= does not short-circuit, so the groups after an incomplete one are loaded as
    // well.
    for (const CMwNodRef<CGameCtnChallengeGroup>& group : ChallengeGroups)
        LastLoadResult &= group->LoadMaps(IsInternal);
    return LastLoadResult;
}

void CGameCtnCampaign::AddChallengeGroup()
{
    const CMwNodRef<CGameCtnChallengeGroup> group(new CGameCtnChallengeGroup);
    // The number is taken before the new group is in the list, hence the + 1: with one group
    // present, the next is "Series 2".
    const CFastStringInt number = Widen(Grouped(u32(ChallengeGroups.size()) + 1));
    const std::u16string_view args[] = { number };
    group->Name = FormatArgs(CClassicI18n::s_Instance.Translate(u"Series %1"), args);
    ChallengeGroups.push_back(group);
}

CGameCtnChallengeGroup* CGameCtnCampaign::GetGroup(u32 index) const
{
    // Since the index is unsigned, a -1 cast to u32 is beyond the last group, too. RemoveMap
    // relies on this.
    return index < ChallengeGroups.size() ? ChallengeGroups[index].Get() : nullptr;
}

void CGameCtnCampaign::UpdateMedals()
{
    SMedalCounts::operator=({});
    // Starts at the highest medal and is lowered by each group, so a campaign without groups ends
    // with Author.
    Medal = EMedal::Author;
    for (const CMwNodRef<CGameCtnChallengeGroup>& group : ChallengeGroups) {
        // Has to run before group->Medal is read below. A locked map adds nothing to the counts,
        // but its group treats it as having no medal, which pulls the campaign's Medal down to
        // None.
        group->UpdateMedals();
        for (const CMwNodRef<CGameCtnChallengeInfo>& map : group->Maps)
            if (map->Unlocked) CountMedalAndLowerOnes(map->Medal);
        Medal = std::min(Medal, group->Medal);
    }
}

// Unlike UpdateMedals, this counts locked maps as well and leaves the campaign's own totals
// untouched.
SMedalCounts CGameCtnCampaign::CountMedalsForMapType(EMapTypeCode type) const
{
    SMedalCounts counts;
    for (const CMwNodRef<CGameCtnChallengeGroup>& group : ChallengeGroups)
        for (const CMwNodRef<CGameCtnChallengeInfo>& map : group->Maps)
            if (map->GetMapTypeCode() == type) counts.CountMedalAndLowerOnes(map->Medal);
    return counts;
}

u32 CGameCtnCampaign::GetMapCount() const
{
    u32 count = 0;
    for (const CMwNodRef<CGameCtnChallengeGroup>& group : ChallengeGroups) count += u32(group->Maps.size());
    return count;
}

// With the maps A1 and b2 in the first group and C in the second, C has place 0 in its group and 2
// before it, so its index is 2. A map in no group gives -1.
s32 CGameCtnCampaign::GetMapGlobalIndex(const CGameCtnChallengeInfo* map) const
{
    s32 before = 0;
    for (const CMwNodRef<CGameCtnChallengeGroup>& group : ChallengeGroups) {
        if (const s32 place = group->FindMap(map); place >= 0) return before + place;
        before += s32(group->Maps.size());
    }
    return -1;
}

CGameCtnChallengeInfo* CGameCtnCampaign::GetMapByGlobalIndex(u32 index) const
{
    for (const CMwNodRef<CGameCtnChallengeGroup>& group : ChallengeGroups) {
        if (index < group->Maps.size()) return group->Maps[index].Get();
        // Cannot wrap around, because the index is at least the group's size here. Index 2 with
        // groups of two and one maps becomes 0 and picks the first map of the second group.
        index -= u32(group->Maps.size());
    }
    return nullptr;
}

s32 CGameCtnCampaign::FindGroupOfMap(const CGameCtnChallengeInfo* map) const
{
    const auto found =
        std::ranges::find_if(ChallengeGroups, [&](const auto& group) { return group->FindMap(map) >= 0; });
    return found == ChallengeGroups.end() ? -1 : s32(found - ChallengeGroups.begin());
}

CGameCtnChallengeInfo* CGameCtnCampaign::FindMapByIdentifier(const SGameCtnIdentifier& map) const
{
    for (const CMwNodRef<CGameCtnChallengeGroup>& group : ChallengeGroups)
        if (const s32 place = group->FindMapByIdentifier(map); place >= 0) return group->Maps[place].Get();
    return nullptr;
}

// The comparison is exact, including case. If several maps share the name, the first in order of
// campaign, group and map wins.
CGameCtnChallengeInfo* CGameCtnCampaign::FindMapByName(std::span<const CMwNodRef<CGameCtnCampaign>> campaigns,
                                                       std::u16string_view name)
{
    for (const CMwNodRef<CGameCtnCampaign>& campaign : campaigns) {
        if (!campaign) continue; // BaseOfficialCampaigns has null for a campaign whose file is gone
        for (const CMwNodRef<CGameCtnChallengeGroup>& group : campaign->ChallengeGroups)
            for (const CMwNodRef<CGameCtnChallengeInfo>& map : group->Maps)
                if (map->Name == name) return map.Get();
    }
    return nullptr;
}

bool CGameCtnCampaign::RemoveMap(CGameCtnChallengeInfo& map)
{
    // For an unknown map, FindGroupOfMap gives -1, GetGroup turns that into null, and the result
    // is false.
    CGameCtnChallengeGroup* const group = GetGroup(u32(FindGroupOfMap(&map)));
    return group && group->RemoveChallenge(map);
}

u32 CampaignTypeToMapTypeCode(CGameCtnCampaign::EType type)
{
    // Indexed by EType, so the order must follow the enum: Race gives 0, Platform gives 1, and
    // None and Stunts share 6. Training has the value 6, just past the six entries, and gets
    // kOther.
    constexpr u32 kCodes[] = { 6, 0, 2, 7, 1, 6 }, kOther = 7;
    return u32(type) < std::size(kCodes) ? kCodes[u32(type)] : kOther;
}
