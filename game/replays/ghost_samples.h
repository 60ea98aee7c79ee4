#pragma once

#include "core/gm/gm.h"

#include <optional>

inline constexpr s64 kNsPerMs = 1000000;

class CClassicArchive;

// What a ghost has recorded: the states of one object, one after the other. Times are in milliseconds.
struct SGhostSamples {
    static constexpr u32 kNone = 0xFFFFFFFF;
    static constexpr u32 kMaxBytes = 4392000; // in bytes: the limit for `Data`; GetMaxCount limits the samples
    // in bytes: the limit for the uncompressed block in a ghost's file, which holds `Data`, and 4 + 4 bytes for the
    // offset and the time of each sample
    static constexpr u32 kMaxUncompressedBytes = 9 * kMaxBytes + 64;

    void Clear();
    // only with a fixed period: the new sample is one `Period` later than the last one
    bool Add(std::span<const u8> state);
    bool Add(std::span<const u8> state, u32 time); // from now on each sample has its own time
    bool RepeatLast();
    bool IsFull() const { return !HasRoomFor(200); } // no sample of a car needs more bytes

    u32 GetCount() const { return u32(Offsets.size()); }
    std::span<const u8> Get(u32 index) const;
    // A repeated sample shares the state of the one before.
    bool IsRepeated(u32 index) const { return index > 0 && Offsets[index] == Offsets[index - 1]; }
    u32 GetTime(u32 index) const; // returns 0 beyond the last sample
    u32 GetStartTime() const { return Offsets.empty() ? kNone : GetTime(0); }
    u32 GetLastTime() const { return Offsets.empty() ? kNone : GetTime(GetCount() - 1); }
    u32 GetDuration() const;
    GmVec3 GetPosition(u32 index) const; // zero if the sample does not tell it

    // The two samples between which a moment lies. Outside the recording, both are the nearest sample.
    struct SPlace {
        u32 First, Second;
        bool IsOutside;
        float Factor; // where the moment lies: 0 at `First`, 1 at `Second`
    };
    std::optional<SPlace> Locate(s64 timeNs) const;

    enum EForm { kWithoutFirstTime, kCurrent };
    void Archive(CClassicArchive& archive, u32 version);
    void ReadOldest(CClassicArchive& archive);
    enum EOldForm { kOffsets, kWithFormat, kWithTimes };
    void ReadOld(CClassicArchive& archive, EOldForm form);

    u32 ClassId = 0, Format = 0; // the class of the object, and the format of its states
    u32 Period = 0;              // in ms: the time between two samples, unless each has its own time
    bool IsFixedPeriod = true;
    u32 Reserved = 0;
    std::vector<u8> Data;
    std::vector<u32> Offsets;
    std::vector<u32> Times{ 0 }; // in ms: the time of each sample, or with a fixed period only that of the first one

private:
    u32 GetMaxCount() const;
    bool HasRoomFor(size_t size) const;
    bool HasValidTimes() const;
    void GiveOwnTimes();
    void ArchiveOffsets(CClassicArchive& archive);
    void ArchiveTimes(CClassicArchive& archive, u32 version);
    void Check(const CClassicArchive& archive);
};
