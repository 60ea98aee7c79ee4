#include "game/replays/ghost_samples.h"

#include "core/archive_fields.h"
#include "core/class_registry.h"
#include "game/replays/ghost_frame.h"
#include "scene/characters/toy_character.h"
#include "scene/vehicles/visuals/car_samples.h"

#include <algorithm>

void SGhostSamples::Clear()
{
    Data.clear();
    Offsets.clear();
    Times.assign(IsFixedPeriod, 0);
}

// A file of few bytes must not claim the memory for millions of samples.
u32 SGhostSamples::GetMaxCount() const
{
    constexpr size_t kMaxRepeated = 36000; // repeated samples need no data; 36,000 samples last an hour at 10 a second
    return u32(std::min<size_t>(kMaxBytes, Data.size() + kMaxRepeated));
}

bool SGhostSamples::HasRoomFor(size_t size) const
{
    return Data.size() + size < kMaxBytes && Offsets.size() < GetMaxCount();
}

bool SGhostSamples::Add(std::span<const u8> state)
{
    if (!HasRoomFor(state.size())) return false;
    Offsets.push_back(u32(Data.size()));
    Data.insert(Data.end(), state.begin(), state.end());
    return true;
}

bool SGhostSamples::Add(std::span<const u8> state, u32 time)
{
    GiveOwnTimes();
    if (!Times.empty() && s32(time) < s32(Times.back())) return false; // samples must come in the order of their times
    if (!Add(state)) return false;
    Times.push_back(time);
    return true;
}

void SGhostSamples::GiveOwnTimes()
{
    if (!IsFixedPeriod) return;
    std::vector<u32> times(Offsets.size());
    for (u32 i = 0; i < times.size(); ++i) times[i] = GetTime(i);
    Times = std::move(times);
    IsFixedPeriod = false;
}

// Adds a sample that shares the state of the last one. Returns false if there is none yet, or no room for another.
bool SGhostSamples::RepeatLast()
{
    if (Offsets.empty() || !HasRoomFor(0)) return false;
    Offsets.push_back(Offsets.back());
    if (!IsFixedPeriod) Times.push_back(Times.back());
    return true;
}

std::span<const u8> SGhostSamples::Get(u32 index) const
{
    const auto next = std::upper_bound(Offsets.begin() + index, Offsets.end(), Offsets[index]);
    const u32 end = next == Offsets.end() ? u32(Data.size()) : *next;
    return std::span(Data).subspan(Offsets[index], end - Offsets[index]);
}

u32 SGhostSamples::GetTime(u32 index) const
{
    if (index >= Offsets.size()) return 0;
    return IsFixedPeriod ? Times[0] + index * Period : Times[index];
}

u32 SGhostSamples::GetDuration() const
{
    if (IsFixedPeriod) return GetCount() * Period + Times[0];
    return Times.empty() ? 0 : Times.back() - Times.front();
}

// Returns where the recorded character was at the time of a sample.
static GmVec3 GetCharacterPosition(const SGhostSamples& samples, u32 index)
{
    SGameGhostRecordFormat format;
    format.Major = samples.Format >> 16, format.Minor = samples.Format & 0xFFFF;
    SGameGhostFrame frame;
    frame.ReadSample(samples, index, format);
    return frame.Characters.empty() ? GmVec3() : frame.Characters[0].Pos;
}

GmVec3 SGhostSamples::GetPosition(u32 index) const
{
    if (index < Offsets.size() && ClassId == ClassIdOf<CSceneToyCharacter>) return GetCharacterPosition(*this, index);
    if (index >= Offsets.size() || !IsClassIdKindOf(ClassId, ClassIdOf<CSceneMobil>)) return {};
    const std::span<const u8> state = Get(index);
    CClassicBufferMemory buffer({ state.begin(), state.end() });
    SCarSample sample;
    return ReadCarSample(buffer, Format, {}, &sample) && sample.Place ? sample.Place->Position : GmVec3();
}

std::optional<SGhostSamples::SPlace> SGhostSamples::Locate(s64 timeNs) const
{
    const u32 count = GetCount();
    if (count == 0 || (IsFixedPeriod && Period == 0)) return {};
    const auto timeOf = [this](u32 index) { return s32(GetTime(index)) * kNsPerMs; };
    if (timeNs < timeOf(0)) return SPlace{ 0, 0, true, 0 };
    const s64 now = timeNs / kNsPerMs;
    const s64 next = IsFixedPeriod ? (now - s32(Times[0])) / Period + 1
                                   : std::ranges::upper_bound(Times, now, {}, [](u32 time) { return s64(s32(time)); }) -
                                         Times.begin();
    if (next >= count) return SPlace{ count - 1, count - 1, true, 0 };
    const u32 second = std::max(u32(next), 1u), first = second - 1;
    const s64 span = timeOf(second) - timeOf(first), since = timeNs - timeOf(first);
    return SPlace{ first, second, false, span > 0 && since > 0 ? float(double(since) / double(span)) : 0 };
}

void SGhostSamples::Archive(CClassicArchive& archive, u32 version)
{
    DoFields(archive, ClassId, IsFixedPeriod, Reserved, Period, Format);
    archive.DoArray(&Data);
    ArchiveOffsets(archive);
    ArchiveTimes(archive, version);
    if (!archive.IsWriting) Check(archive);
}

// Archives the offsets at which the samples begin. If the steps between the offsets are all the same, the file holds
// one step in place of the list.
void SGhostSamples::ArchiveOffsets(CClassicArchive& archive)
{
    constexpr u32 kVaries = kNone;
    u32 count = GetCount();
    DoFields(archive, count);
    if (count > GetMaxCount()) archive.ThrowCorrupted("A ghost has too many samples");
    // Limits the memory for the offsets, because the file may be much smaller: it can hold a single step instead of all
    // offsets.
    if (!archive.IsWriting) archive.TakeFromBudget(u64(count) * sizeof(u32));
    Offsets.resize(count);
    if (count == 0) return;
    DoFields(archive, Offsets[0]);
    if (count == 1) return;

    u32 step = Offsets[1] - Offsets[0];
    if (archive.IsWriting)
        for (u32 i = 2; i < count; ++i)
            if (Offsets[i] - Offsets[i - 1] != step) step = kVaries;
    DoFields(archive, step);
    if (!archive.IsWriting && step == kVaries) archive.CheckBytesLeft(u64(count - 1) * sizeof(u32));
    for (u32 i = 1; i < count; ++i) {
        u32 difference = archive.IsWriting ? Offsets[i] - Offsets[i - 1] : step;
        if (step == kVaries) DoFields(archive, difference);
        const u64 offset = u64(Offsets[i - 1]) + difference;
        if (offset > Data.size()) archive.ThrowCorrupted("A sample of a ghost lies outside of its data");
        Offsets[i] = u32(offset);
    }
}

void SGhostSamples::ArchiveTimes(CClassicArchive& archive, u32 version)
{
    if (version == kWithoutFirstTime) {
        IsFixedPeriod ? Times.assign(1, 0) : archive.DoArray(&Times);
        return;
    }
    if (IsFixedPeriod) {
        Times.resize(1);
        return DoFields(archive, Times[0]);
    }
    archive.DoCount(&Times, sizeof(u32));
    u32 before = 0;
    for (u32& time : Times) {
        u32 difference = time - before;
        DoFields(archive, difference);
        before = time = before + difference;
    }
}

// Returns true if the times are in order, and last a day at most. One damaged time would make the ghost last for weeks.
bool SGhostSamples::HasValidTimes() const
{
    constexpr s64 kLongest = 24 * 3600 * 1000;
    if (Offsets.empty()) return true;
    const s64 first = s32(GetStartTime()),
              duration = IsFixedPeriod ? first + s64(GetCount()) * Period : s32(Times.back()) - first;
    return duration >= 0 && duration <= kLongest &&
           (IsFixedPeriod || std::ranges::is_sorted(Times, {}, [](u32 time) { return s32(time); }));
}

void SGhostSamples::Check(const CClassicArchive& archive)
{
    if (Data.size() > kMaxBytes) archive.ThrowCorrupted("A ghost has too much data");
    if (Offsets.size() > GetMaxCount() || !std::ranges::is_sorted(Offsets) ||
        (!Offsets.empty() && Offsets.back() > Data.size()))
        archive.ThrowCorrupted("A sample of a ghost lies outside of its data");
    if (IsFixedPeriod)
        Times.resize(1);
    else if (Offsets.empty())
        Times.clear(); // older programs kept one time in a ghost without samples
    else if (Times.size() != Offsets.size())
        archive.ThrowCorrupted("The numbers of samples and times of a ghost differ");
    if (!HasValidTimes()) archive.ThrowCorrupted("The times of a ghost's samples are out of order, or too long");
}

void SGhostSamples::ReadOldest(CClassicArchive& archive)
{
    constexpr u32 kUsualPeriod = 100;
    struct SPair {
        u32 Offset, Time;
    };
    std::vector<SPair> pairs;
    archive.DoArray(&Data);
    archive.DoArray(&pairs);
    Offsets.clear();
    for (const SPair& pair : pairs) Offsets.push_back(pair.Offset);
    const size_t last = std::min<size_t>(pairs.size(), 3);
    Period = last < 2 ? kUsualPeriod : pairs[last - 1].Time - pairs[last - 2].Time;
    Check(archive);
}

void SGhostSamples::ReadOld(CClassicArchive& archive, EOldForm form)
{
    archive.DoArray(&Data);
    archive.DoArray(&Offsets);
    if (form == kWithTimes) {
        archive.DoArray(&Times);
        DoFields(archive, IsFixedPeriod);
    }
    DoFields(archive, Period);
    if (form >= kWithFormat) DoFields(archive, Format);
    Check(archive);
}
