/*
 * Keeps how much a player has played each map and derives totals, averages, maxima and the names
 * of the leading maps from those records. New play waits in m_StatsToAdd until
 * MergeAddedStatsAndRefresh moves it into the map records, both as Played and as Unsent, and
 * recomputes the derived figures. MarkSent clears or reduces Unsent after an upload, and
 * TakeUnsentStatsFrom rescues it before an online copy replaces the records. Sums stop at the
 * largest u32 and differences at zero, so no counter wraps around.
 */
#include "game/profile/chunks/game_stats.h"

#include "core/chunk_rows.h"

// The fewest bytes a stored record takes. Played alone needs 68, for 15 times and 2 counts of 4
// bytes each, which leaves 20 for the map, the name and the flag. Unsent is not included, because
// a record may be stored without it.
constexpr u32 kSmallestRecord = 88;

MW_CLASS_TABLE(CGamePlayerProfileChunk_ChallengesStats) = {
    .ClassId = 0x03148000,
    .Factory = MwNew<CGamePlayerProfileChunk_ChallengesStats>,
    .Members = {
        VALUE(u32, ChallengesStatsCount, .Access = kRead, GET(GetCount)),
    },
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, it.ArchiveRecords(archive))},
    },
};

// clang-format off
// The rows of one kind of figure: totals, averages and maxima alike.
#define SUM(name, field) FIELD_AS(name, field, .Access = kRead)
// Makes 16 read-only rows from one series: Play and the 15 separate times. `kind` becomes the
// start of each name, so PLAY_TIMES(Max, m_MaxOfOneMap) yields MaxTimeInSolo, read from
// m_MaxOfOneMap.Times.InSolo.
#define PLAY_TIMES(kind, series) \
    SUM(kind##TimePlay, series.Play), \
    SUM(kind##TimeInSolo, series.Times.InSolo), \
    SUM(kind##TimeInSoloRace, series.Times.InSoloRace), \
    SUM(kind##TimeInSoloPuzzle, series.Times.InSoloPuzzle), \
    SUM(kind##TimeInSoloPlatform, series.Times.InSoloPlatform), \
    SUM(kind##TimeInSoloScript, series.Times.InSoloScript), \
    SUM(kind##TimeInSplitScreen, series.Times.InSplitScreen), \
    SUM(kind##TimeInHotSeat, series.Times.InHotSeat), \
    SUM(kind##TimeInNetwork, series.Times.InNetwork), \
    SUM(kind##TimeInNetworkTimeAttack, series.Times.InNetworkTimeAttack), \
    SUM(kind##TimeInNetworkRounds, series.Times.InNetworkRounds), \
    SUM(kind##TimeInNetworkLaps, series.Times.InNetworkLaps), \
    SUM(kind##TimeInNetworkStunts, series.Times.InNetworkStunts), \
    SUM(kind##TimeInNetworkCup, series.Times.InNetworkCup), \
    SUM(kind##TimeInNetworkScript, series.Times.InNetworkScript), \
    SUM(kind##TimeInEditChallenge, series.Times.InEditChallenge)
// clang-format on

MW_CLASS_TABLE(CGamePlayerProfileChunk_GameStats) = {
    .ClassId = 0x03147000,
    .Factory = MwNew<CGamePlayerProfileChunk_GameStats>,
    .Members = {
        PLAY_TIMES(Total, m_Total),
        FIELD(TotalTimeInEditReplay, .Access = kRead),
        FIELD(TotalTimeInEditSkin, .Access = kRead),
        FIELD(TotalTimeInDrovaLink, .Access = kRead),
        SUM(TotalNbReset, m_Total.Resets),
        SUM(TotalNbFinish, m_Total.Finishes),
        FIELD(TotalNbChallenges, .Access = kRead),
        PLAY_TIMES(Average, m_AveragePerMap),
        SUM(AverageNbReset, m_AveragePerMap.Resets),
        SUM(AverageNbFinish, m_AveragePerMap.Finishes),
        PLAY_TIMES(Max, m_MaxOfOneMap),
        SUM(MaxNbReset, m_MaxOfOneMap.Resets),
        SUM(MaxNbFinish, m_MaxOfOneMap.Finishes),
        FIELD(MostPlayed, .Access = kRead),
        FIELD(MostRaced, .Access = kRead),
        FIELD(MostEdited, .Access = kRead),
        FIELD(MostNetted, .Access = kRead),
        VALUE(CFastBuffer<CMwNodRef<CGamePlayerProfileChunk_ChallengesStats>>, ChallengesStatsChunks, .Access = kRead,
              GET(ListChunks)),
    },
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, {
            DoFields(archive, it.TotalTimeInEditReplay, it.TotalTimeInEditSkin, it.TotalTimeInDrovaLink,
                     it.TotalNbChallenges);
            if (it.IsArchivingOnlineForm()) return; // the copy for the master server ends here: the rest concerns this machine alone
            archive.DoCount(&it.m_StatsToAdd, kSmallestRecord);
            for (SGamePlayerMapStats& each : it.m_StatsToAdd) each.Archive(archive, false);
        })},
    },
};

namespace {

// Lets the loops below add, subtract, store and compare all times without naming them. The order
// is also the stored order, because SGamePlayTimes::Archive walks this table, so rows must not be
// rearranged.
constexpr u32 SGamePlayTimes::*kTimes[] = {
    &SGamePlayTimes::InSolo,          &SGamePlayTimes::InSoloRace,      &SGamePlayTimes::InSoloPuzzle,
    &SGamePlayTimes::InSoloPlatform,  &SGamePlayTimes::InSoloScript,    &SGamePlayTimes::InSplitScreen,
    &SGamePlayTimes::InHotSeat,       &SGamePlayTimes::InNetwork,       &SGamePlayTimes::InNetworkTimeAttack,
    &SGamePlayTimes::InNetworkRounds, &SGamePlayTimes::InNetworkLaps,   &SGamePlayTimes::InNetworkStunts,
    &SGamePlayTimes::InNetworkCup,    &SGamePlayTimes::InNetworkScript, &SGamePlayTimes::InEditChallenge,
};
// Stops the build if a time is added to the struct but not to the table: 15 members of 4 bytes
// make 60. A row listed twice in place of another would go unnoticed.
static_assert(sizeof(SGamePlayTimes) == sizeof(u32) * std::size(kTimes));

// Takes u64 so that the addition cannot wrap before it is capped: 0xFFFFFFF0 + 0x20 gives
// 0xFFFFFFFF, where u32 arithmetic would give 0x10.
u32 Sum(u64 a, u64 b) { return u32(std::min<u64>(a + b, 0xFFFFFFFF)); }

} // namespace

// Adds the four broad times only. With InSolo 100, InSoloRace 60 and InNetwork 50 the result is
// 150, as the finer times are left out.
u32 SGamePlayTimes::GetPlay() const { return Sum(Sum(InSolo, InSplitScreen), Sum(InHotSeat, InNetwork)); }

void SGamePlayTimes::Add(const SGamePlayTimes& other)
{
    for (u32 SGamePlayTimes::*time : kTimes) this->*time = Sum(this->*time, other.*time);
}

void SGamePlayTimes::Archive(CClassicArchive& archive)
{
    for (u32 SGamePlayTimes::*time : kTimes) archive.DoNat32(&(this->*time));
}

void SGamePlayCounts::Add(const SGamePlayCounts& other)
{
    Times.Add(other.Times);
    Resets = Sum(Resets, other.Resets);
    Finishes = Sum(Finishes, other.Finishes);
}

void SGamePlayCounts::Subtract(const SGamePlayCounts& other)
{
    // Each figure stops at zero on its own: 5 minus 8 leaves 0. A subtraction therefore does not
    // always undo an addition, and the order of the two matters to callers.
    const auto subtract = [](u32& value, u32 part) { value -= std::min(value, part); };
    for (u32 SGamePlayTimes::*time : kTimes) subtract(Times.*time, other.Times.*time);
    subtract(Resets, other.Resets);
    subtract(Finishes, other.Finishes);
}

void SGamePlayCounts::Archive(CClassicArchive& archive) { DoFields(archive, Times, Resets, Finishes); }

void SGamePlayerMapStats::Archive(CClassicArchive& archive, bool isOnlineForm)
{
    // Counts only when writing, since reading replaces it with the stored flag. The online form
    // always stores false and so never contains Unsent.
    bool hasUnsent = !isOnlineForm && Unsent != SGamePlayCounts();
    DoFields(archive, Map, Name, Played, hasUnsent);
    // A record read without an unsent part must not keep the one it held before.
    if (!archive.IsWriting) Unsent = {};
    if (hasUnsent) DoFields(archive, Unsent);
}

void CGamePlayerProfileChunk_ChallengesStats::ArchiveRecords(CClassicArchive& archive)
{
    archive.DoCount(&Records, kSmallestRecord);
    for (SGamePlayerMapStats& record : Records) record.Archive(archive, IsArchivingOnlineForm());
}

bool CGamePlayerProfileChunk_ChallengesStats::Merge(const CGamePlayerProfileChunk& saved,
                                                    const CGamePlayerProfileChunk& former)
{
    CMapRecords<CGamePlayerProfileChunk_ChallengesStats> maps;
    // The temporary index works on the records of this chunk, so what `count` changes through it
    // is changed here.
    maps.Bind({ this });
    const auto count = [&maps](const CGamePlayerProfileChunk& chunk,
                               void (SGamePlayCounts::*change)(const SGamePlayCounts&)) {
        for (const SRecord& other : static_cast<const CGamePlayerProfileChunk_ChallengesStats&>(chunk).Records) {
            SRecord* const own = maps.Get(other.Map);
            if (!own) continue;
            if (own->Name.empty()) own->Name = other.Name;
            (own->Played.*change)(other.Played);
            (own->Unsent.*change)(other.Unsent);
        }
    };
    // Adding must come first, because Subtract stops at zero. Suppose an upload has cleared Unsent
    // here while `saved` and `former` both hold 10: 0 + 10 - 10 gives 0, but subtracting first
    // would end at 10 and send the same play again. For Played, 120 here, 130 saved and 100 former
    // give 150.
    count(saved, &SGamePlayCounts::Add);
    count(former, &SGamePlayCounts::Subtract); // `former` was counted twice: `saved` and this object contain it
    return true;
}

void CGamePlayerProfileChunk_ChallengesStats::MarkSent()
{
    for (SGamePlayerMapStats& record : Records) record.Unsent = {};
}

void CGamePlayerProfileChunk_ChallengesStats::MarkSent(const CGamePlayerProfileChunk_ChallengesStats& former)
{
    CMapRecords<CGamePlayerProfileChunk_ChallengesStats> maps;
    maps.Bind({ this });
    for (const SRecord& sent : former.Records)
        if (SRecord* const own = maps.Find(sent.Map.Id)) {
            // Computed afresh from Played, whatever Unsent held: with 150 played now and 120
            // uploaded, 30 remain. Maps that `former` lacks are not visited and keep their Unsent.
            own->Unsent = own->Played;
            own->Unsent.Subtract(sent.Played);
        }
}

void CGamePlayerProfileChunk_GameStats::Add(const SGamePlayerMapStats& played) { m_StatsToAdd.push_back(played); }

void CGamePlayerProfileChunk_GameStats::TakeUnsentStatsFrom(CGamePlayerProfileChunk_ChallengesStats& maps)
{
    for (SGamePlayerMapStats& record : maps.Records) {
        if (record.Unsent == SGamePlayCounts()) continue;
        // Played includes Unsent, so the part that is handed over must leave both. With Played 150
        // and Unsent 30, 120 stay here and 30 wait in m_StatsToAdd, to be counted once by the next
        // refresh.
        record.Played.Subtract(record.Unsent);
        Add({ record.Map, record.Name, std::exchange(record.Unsent, {}) });
    }
}

void CGamePlayerProfileChunk_GameStats::MergeAddedStatsAndRefresh()
{
    std::erase_if(m_StatsToAdd, [this](const SGamePlayerMapStats& pending) {
        SGamePlayerMapStats* const record = Maps.Get(pending.Map);
        // Without a record to add to, play on a map that has an id stays pending for a later
        // refresh. An entry whose map has no id is dropped.
        if (!record) return !pending.Map.Id.IsAssigned();
        if (!pending.Name.empty()) record->Name = pending.Name;
        record->Played.Add(pending.Played);
        // Play that has just been added is also unknown to the master server.
        record->Unsent.Add(pending.Played);
        return true;
    });

    // The figures are rebuilt from nothing, so repeated refreshes do not count a record twice.
    m_Total = m_AveragePerMap = m_MaxOfOneMap = {};
    u32 count = 0;
    u32 mostPlayed = 0, mostRaced = 0, mostEdited = 0, mostNetted = 0;
    for (CFastStringInt* name : { &MostPlayed, &MostRaced, &MostEdited, &MostNetted }) name->clear();
    const auto note = [](u32 time, u32* most, const CFastStringInt& name, CFastStringInt* mostName) {
        // Only a longer time takes the lead, so the first map wins a tie, and a time of 0 never
        // names a map.
        if (time <= *most) return;
        *most = time;
        *mostName = name;
    };
    Maps.ForEach([&](const SGamePlayerMapStats& record) {
        ++count;
        const SGamePlayTimes& times = record.Played.Times;
        m_Total.Add(record.Played);
        // Play belongs to SStatsOverMaps and not to the counts that Add handles, so it needs a sum
        // of its own.
        m_Total.Play = Sum(m_Total.Play, times.GetPlay());
        for (u32 SGamePlayTimes::*time : kTimes)
            m_MaxOfOneMap.Times.*time = std::max(m_MaxOfOneMap.Times.*time, times.*time);
        m_MaxOfOneMap.Play = std::max(m_MaxOfOneMap.Play, times.GetPlay());
        m_MaxOfOneMap.Resets = std::max(m_MaxOfOneMap.Resets, record.Played.Resets);
        m_MaxOfOneMap.Finishes = std::max(m_MaxOfOneMap.Finishes, record.Played.Finishes);
        note(times.GetPlay(), &mostPlayed, record.Name, &MostPlayed);
        note(times.InSoloRace, &mostRaced, record.Name, &MostRaced);
        note(times.InEditChallenge, &mostEdited, record.Name, &MostEdited);
        note(times.InNetwork, &mostNetted, record.Name, &MostNetted);
    });
    // With no records the figures stay at zero, and the divisions by `count` are not reached.
    if (count == 0) return;
    // Averages cover the maps that have a record, not TotalNbChallenges, and drop the remainder:
    // 100 seconds over 3 maps give 33.
    for (u32 SGamePlayTimes::*time : kTimes) m_AveragePerMap.Times.*time = m_Total.Times.*time / count;
    m_AveragePerMap.Play = m_Total.Play / count;
    m_AveragePerMap.Resets = m_Total.Resets / count;
    m_AveragePerMap.Finishes = m_Total.Finishes / count;
}
