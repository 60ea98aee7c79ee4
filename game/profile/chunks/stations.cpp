/*
 * Keeps the stations of the start page as a list of shared objects, found by linear search on the
 * id or title, and archives them. Saving uses chunk 0x002, while 0x000 and 0x001 let older files
 * be read, the former for the stations and the latter for their layout. A layout is applied to
 * stations that are already in the list, so the stations must be read before it. Places and sizes
 * that come through SLayout are brought into range there, and the counter is capped whenever it is
 * read or raised.
 */
#include "game/profile/chunks/stations.h"

#include "core/chunk_rows.h"

#include <algorithm>

MW_CLASS_TABLE(CGamePlayerProfileChunk_DrovaSphereStations) = {
    .ClassId = 0x03180000,
    .Factory = MwNew<CGamePlayerProfileChunk_DrovaSphereStations>,
    .Members = {
        VALUE(u32, IsFirstLaunch, GET(GetIsFirstLaunchAsNumber), SET(SetIsFirstLaunchAsNumber)),
        FIELD(Bidon, .Access = kRead),
    },
    .Chunks = {
        {0x000, kReadOnly | kSkippable, RUNS(it.ReadOldStations(archive))},
        {0x001, kReadOnly | kSkippable, RUNS(it.ReadOldLayout(archive))},
        {0x002, kSaved | kSkippable, VERSIONED(1, it.ArchiveStations(archive))},
    },
};

namespace {

struct SLayout {
    s32 Order = 0, Offset = 0;
    u32 Size = 0;

    void Archive(CClassicArchive& archive) { DoFields(archive, Order, Offset, Size); }
    void ApplyTo(SGameStationDesc& station) const
    {
        // A value outside its range falls back to a default instead of failing the read: Size 4
        // becomes 1, Order 0 or 100 becomes 1, and Offset -3 becomes 0, while Order -99 and Offset
        // -2 are kept.
        const auto isWithin = [](s32 value, s32 limit) { return value >= -limit && value <= limit; };
        station.Size = Size == 0 || Size > 3 ? 1 : Size;
        station.Order = Order == 0 || !isWithin(Order, 99) ? 1 : Order;
        station.Offset = isWithin(Offset, 2) ? Offset : 0;
    }
};

u32 ReadCount(CClassicArchive& archive, u32 minElementSize)
{
    const u32 count = ReadField<u32>(archive);
    // The count is compared with the bytes left before a loop relies on it. The product needs 64
    // bits: 0x10000000 elements of 16 bytes would wrap to 0 in 32 bits.
    archive.CheckBytesLeft(u64(count) * minElementSize);
    return count;
}

} // namespace

s32 CGamePlayerProfileChunk_DrovaSphereStations::FindStation(s32 stationId) const
{
    const auto found = std::ranges::find(m_Stations, stationId, [](const FStation& each) { return each->StationId; });
    return found == m_Stations.end() ? -1 : s32(found - m_Stations.begin());
}

s32 CGamePlayerProfileChunk_DrovaSphereStations::FindStationByTitle(CMwId titleId) const
{
    const auto found = std::ranges::find(m_Stations, titleId, [](const FStation& each) { return each->TitleId; });
    return found == m_Stations.end() ? -1 : s32(found - m_Stations.begin());
}

SGameStationDesc& CGamePlayerProfileChunk_DrovaSphereStations::GetStation(s32 stationId)
{
    const s32 index = FindStation(stationId);
    if (index != -1) return *m_Stations[size_t(index)];
    // The list holds pointers, so this reference stays valid when the list grows later.
    SGameStationDesc& station = *m_Stations.emplace_back(std::make_shared<SGameStationDesc>());
    station.StationId = stationId;
    return station;
}

void CGamePlayerProfileChunk_DrovaSphereStations::AddStation(s32 stationId, u32 state, CMwId titleId,
                                                             const SSha256& checksum, u32 value)
{
    constexpr s32 kBehindAllOthers = 100005, kWithoutTitle = 9;
    const u32 size = state == 1 ? 3 : 1;
    // A station in state 1 has size 3 and gets 100005 - 3 = 100002; in another state the size is 1
    // and the order 100004. Without a title, 9 is added, giving 100011 or 100013.
    const s32 order = kBehindAllOthers - s32(size) + (titleId.IsAssigned() ? 0 : kWithoutTitle);
    m_Stations.push_back(std::make_shared<SGameStationDesc>(SGameStationDesc{ .StationId = stationId,
                                                                              .State = state,
                                                                              .TitleId = titleId,
                                                                              .TitleChecksum = checksum,
                                                                              .Value = value,
                                                                              .Order = order,
                                                                              .Size = size }));
}

void CGamePlayerProfileChunk_DrovaSphereStations::AddOrUpdateStation(s32 stationId, u32 state, CMwId titleId,
                                                                     const SSha256& checksum, u32 value)
{
    const s32 index = FindStation(stationId);
    if (index == -1) return AddStation(stationId, state, titleId, checksum, value);
    SGameStationDesc& station = *m_Stations[size_t(index)];
    // Order, Offset and Size stay as they are, so an update does not move the station on the page.
    station.State = state;
    station.TitleId = titleId;
    station.TitleChecksum = checksum;
    station.Value = value;
}

bool CGamePlayerProfileChunk_DrovaSphereStations::RemoveStation(s32 stationId)
{
    const s32 index = FindStation(stationId);
    if (index != -1) m_Stations.erase(m_Stations.begin() + index);
    return index != -1;
}

void CGamePlayerProfileChunk_DrovaSphereStations::IncrementStationsCounter()
{
    m_StationsCounter = std::min(m_StationsCounter + 1, kStationsCounterLimit);
}

void CGamePlayerProfileChunk_DrovaSphereStations::ReadLayout(CClassicArchive& archive)
{
    // 16 bytes: the id and the three numbers of SLayout.
    for (u32 left = ReadCount(archive, 16); left != 0; --left) {
        const s32 index = FindStation(ReadField<s32>(archive));
        // Read even for an unknown id, or the next round would take layout bytes for an id.
        const SLayout layout = ReadField<SLayout>(archive);
        if (index != -1) layout.ApplyTo(*m_Stations[size_t(index)]);
    }
}

bool CGamePlayerProfileChunk_DrovaSphereStations::ArchiveLegacy(CClassicArchive& archive)
{
    if (!archive.IsWriting) return ReadLayout(archive), true;
    u32 count = u32(m_Stations.size());
    archive.DoNat32(&count);
    for (const FStation& each : m_Stations) DoFields(archive, each->StationId, each->Order, each->Offset, each->Size);
    return true;
}

void CGamePlayerProfileChunk_DrovaSphereStations::ReadOldStations(CClassicArchive& archive)
{
    u32 version = 3;
    // Leaving here keeps the present stations, because the list is cleared only afterwards.
    if (!CheckChunkVersion(archive, &version) || version < 2 || IsArchivingOnlineForm()) return;
    m_Stations.clear();
    for (u32 left = ReadCount(archive, 12); left != 0; --left) {
        SGameStationDesc& station = GetStation(ReadField<s32>(archive));
        DoFields(archive, station.State, station.TitleId);
        // Version 3 has no place and size here; chunk 0x001 supplies them.
        if (version >= 3)
            DoFields(archive, station.Value);
        else
            DoFields(archive, station.Order, station.Offset, station.Size);
    }
}

void CGamePlayerProfileChunk_DrovaSphereStations::ReadOldLayout(CClassicArchive& archive)
{
    u32 version = 3;
    if (!CheckChunkVersion(archive, &version)) return;
    ReadLayout(archive);
    if (version >= 2) DoFields(archive, IsFirstLaunch);
    if (version >= 3) m_StationsCounter = std::min(ReadField<u32>(archive), kStationsCounterLimit);
}

void CGamePlayerProfileChunk_DrovaSphereStations::ArchiveStations(CClassicArchive& archive)
{
    if (archive.IsWriting) {
        u32 count = u32(m_Stations.size());
        archive.DoNat32(&count);
        for (const FStation& each : m_Stations) {
            DoFields(archive, each->StationId);
            // The online form is the id and the layout, just what ReadLayout takes back. It has no
            // titles to create stations from, so unknown ids are dropped on reading.
            if (!IsArchivingOnlineForm())
                DoFields(archive, each->State, each->TitleId, each->TitleChecksum, each->Value);
            DoFields(archive, each->Order, each->Offset, each->Size);
        }
    } else if (IsArchivingOnlineForm())
        ReadLayout(archive);
    else {
        m_Stations.clear();
        // At least 4 bytes each for id, state, title and value, 32 for the checksum and 12 for the
        // layout make 60. An id that occurs twice fills the same station again, and the later
        // entry wins.
        for (u32 left = ReadCount(archive, 60); left != 0; --left) {
            SGameStationDesc& station = GetStation(ReadField<s32>(archive));
            DoFields(archive, station.State, station.TitleId, station.TitleChecksum, station.Value);
            ReadField<SLayout>(archive).ApplyTo(station);
        }
    }
    DoFields(archive, IsFirstLaunch, m_StationsCounter);
    m_StationsCounter = std::min(m_StationsCounter, kStationsCounterLimit);
}
