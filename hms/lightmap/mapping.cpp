#include "hms/lightmap/mapping.h"

#include "core/archive_fields.h"
#include "core/compress.h"
#include "core/gm/gm_real.h"
#include "core/radix_sort.h"
#include "plug/geometry/pre_light.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <queue>

namespace {

using SEntry = SHmsLightMapMapping::SEntry;
using SPosition = SHmsLightMapMapping::SPosition;

constexpr u32 kVersionWithAreas = 1, kVersionWithBytes = 2, kVersionSorted = 3;
constexpr int kCompressionLevel = 9;
constexpr u32 kMostEntries = 1 << 20; // what an atlas of 4096 x 4096 has room for; compressed, billions are as small

// The box takes the middle of the 16 bits, so that what has left it by a little still has a position of its own.
struct SQuantiser {
    SQuantiser(const GmVec3& min, const GmVec3& max)
    {
        constexpr float kMargin = 4096, kSteps = 57344;
        for (u32 axis = 0; axis < 3; ++axis) {
            const float extent = max[axis] - min[axis];
            if (extent >= 1e-5f && IsRealValid(extent)) {
                Scale[axis] = kSteps / extent;
                Step[axis] = 1 / Scale[axis];
            }
            Offset[axis] = kMargin - Scale[axis] * min[axis];
        }
    }
    SPosition Quantise(const GmVec3& p) const
    {
        const auto along = [&](u32 axis) {
            return u16(std::nearbyint(ClampReal(p[axis] * Scale[axis] + Offset[axis], 0, 0xFFFF)));
        };
        return { along(0), along(1), along(2) };
    }
    float GetSquaredDistance(const SPosition& a, const SPosition& b) const
    {
        return SquaredLength({ float(a[0] - b[0]) * Step.x, float(a[1] - b[1]) * Step.y, float(a[2] - b[2]) * Step.z });
    }

    GmVec3 Scale, Offset, Step;
};

// Negative when the first sorts before the second, 0 when they are at most a step apart on every axis.
int Compare(const SPosition& a, const SPosition& b)
{
    for (u32 axis : { 2, 1, 0 })
        if (const int difference = a[axis] - b[axis]; std::abs(difference) > 1) return difference;
    return 0;
}

// By z, then y, then x, then area.
template <class T> std::vector<T> Sorted(const std::vector<T>& items)
{
    CFastRadixSort sort;
    std::vector<float> areas;
    for (const T& item : items) areas.push_back(item.Area);
    sort.SortReals(areas);
    for (u32 axis = 0; axis < 3; ++axis) {
        std::vector<u32> keys;
        for (const T& item : items) keys.push_back(item.Position[axis]);
        sort.SortNat32(keys);
    }
    std::vector<T> sorted;
    for (u32 rank : sort.Ranks) sorted.push_back(items[rank]);
    return sorted;
}

struct SPlaced {
    SPosition Position;
    float Area;
    const SHmsLightMapReceiver* Receiver;
};

std::vector<SPlaced> Place(std::span<const SHmsLightMapReceiver> receivers, const SQuantiser& quantiser)
{
    std::vector<SPlaced> placed;
    for (const SHmsLightMapReceiver& receiver : receivers)
        placed.push_back({ quantiser.Quantise(receiver.Position), receiver.GetArea(), &receiver });
    return Sorted(placed);
}

// Entries of which the nearest is taken time and again. They lie halved by position, and so do their halves: the middle
// of each range stands for the range. Of entries as near the first one counts; the last one takes the place of one
// taken.
class CEntryTree {
public:
    CEntryTree(const std::vector<SEntry>& entries, const SQuantiser& quantiser)
        : m_Entries(entries.size()), m_Left(entries.size()), m_Quantiser(quantiser)
    {
        for (u32 i = 0; i < entries.size(); ++i) m_Entries[i] = { entries[i], i };
        Build(0, m_Entries.size());
        for (size_t i = 0; i < m_Entries.size(); ++i) m_Left[m_Entries[i].Place] = i;
    }

    static constexpr size_t kNone = ~size_t(0);
    struct SNearest {
        size_t Index = kNone;
        float Distance = std::numeric_limits<float>::infinity(); // squared
    };
    SNearest FindNearest(const SPosition& position) const
    {
        SNearest nearest;
        Search(0, m_Entries.size(), position, nearest);
        return nearest;
    }

    SEntry Take(size_t index)
    {
        SNode& taken = m_Entries[index];
        m_Left[taken.Place] = m_Left.back();
        m_Entries[m_Left.back()].Place = taken.Place;
        m_Left.pop_back();
        taken.IsTaken = true;
        MeasureFrom(0, m_Entries.size(), index);
        return taken.Entry;
    }
    bool IsEmpty() const { return m_Left.empty(); }

private:
    struct SNode {
        SEntry Entry;
        u32 Place = 0;
        bool IsTaken = false;
        bool IsRangeEmpty = false; // else what is left of it lies between these
        SPosition Min = {}, Max = {};
    };

    void Build(size_t begin, size_t end)
    {
        if (begin == end) return;
        SPosition min = m_Entries[begin].Entry.Position, max = min;
        for (size_t i = begin; i < end; ++i)
            Include(min, max, m_Entries[i].Entry.Position, m_Entries[i].Entry.Position);
        u32 widest = 0;
        const auto widthOf = [&](u32 axis) { return float(max[axis] - min[axis]) * m_Quantiser.Step[axis]; };
        for (u32 axis : { 1, 2 })
            if (widthOf(axis) > widthOf(widest)) widest = axis;
        const size_t middle = (begin + end) / 2;
        const auto at = [&](size_t i) { return m_Entries.begin() + std::ptrdiff_t(i); };
        std::nth_element(at(begin), at(middle), at(end), [widest](const SNode& a, const SNode& b) {
            return a.Entry.Position[widest] < b.Entry.Position[widest];
        });
        Build(begin, middle);
        Build(middle + 1, end);
        Measure(begin, end);
    }

    static void Include(SPosition& min, SPosition& max, const SPosition& otherMin, const SPosition& otherMax)
    {
        for (u32 axis = 0; axis < 3; ++axis) {
            min[axis] = std::min(min[axis], otherMin[axis]);
            max[axis] = std::max(max[axis], otherMax[axis]);
        }
    }

    // After the halves.
    void Measure(size_t begin, size_t end)
    {
        const size_t middle = (begin + end) / 2;
        SNode& range = m_Entries[middle];
        range.Min.fill(0xFFFF);
        range.Max.fill(0);
        range.IsRangeEmpty = range.IsTaken;
        if (!range.IsTaken) range.Min = range.Max = range.Entry.Position;
        for (const auto& [from, to] : { std::pair(begin, middle), { middle + 1, end } }) {
            if (from == to || m_Entries[(from + to) / 2].IsRangeEmpty) continue;
            const SNode& half = m_Entries[(from + to) / 2];
            Include(range.Min, range.Max, half.Min, half.Max);
            range.IsRangeEmpty = false;
        }
    }

    // All ranges that hold the entry, the smallest first.
    void MeasureFrom(size_t begin, size_t end, size_t index)
    {
        const size_t middle = (begin + end) / 2;
        if (index < middle) MeasureFrom(begin, middle, index);
        if (index > middle) MeasureFrom(middle + 1, end, index);
        Measure(begin, end);
    }

    float GetDistanceTo(size_t begin, size_t end, const SPosition& position) const
    {
        const SNode& range = m_Entries[(begin + end) / 2];
        SPosition inside;
        for (u32 axis = 0; axis < 3; ++axis)
            inside[axis] = std::clamp(position[axis], range.Min[axis], range.Max[axis]);
        return m_Quantiser.GetSquaredDistance(position, inside);
    }

    void Search(size_t begin, size_t end, const SPosition& position, SNearest& nearest) const
    {
        if (begin == end) return;
        const size_t middle = (begin + end) / 2;
        const SNode& node = m_Entries[middle];
        if (node.IsRangeEmpty || GetDistanceTo(begin, end, position) > nearest.Distance) return;
        const float distance = m_Quantiser.GetSquaredDistance(position, node.Entry.Position);
        const auto isNearer = [&] {
            if (nearest.Index == kNone) return true; // however far: boxes of files may be as large as numbers get
            return distance < nearest.Distance ||
                   (distance == nearest.Distance && node.Place < m_Entries[nearest.Index].Place);
        };
        if (!node.IsTaken && isNearer()) nearest = { middle, distance };
        const bool isBelowFirst =
            begin != middle &&
            (middle + 1 == end || GetDistanceTo(begin, middle, position) <= GetDistanceTo(middle + 1, end, position));
        if (isBelowFirst) Search(begin, middle, position, nearest);
        Search(middle + 1, end, position, nearest);
        if (!isBelowFirst) Search(begin, middle, position, nearest);
    }

    std::vector<SNode> m_Entries;
    std::vector<size_t> m_Left; // in their places
    const SQuantiser& m_Quantiser;
};

// Pairs them off, always the nearest two next. Entries only ever go, so the distance that a receiver once had is a
// lower bound: it needs to search again only when that bound is the lowest of all.
template <class Assign>
void AssignNearest(const std::vector<SPlaced>& receivers, const std::vector<SEntry>& available,
                   const SQuantiser& quantiser, const Assign& assign)
{
    CEntryTree entries(available, quantiser);
    using SBound = std::pair<float, size_t>;
    std::priority_queue<SBound, std::vector<SBound>, std::greater<>> waiting;
    for (size_t i = 0; i < receivers.size(); ++i) waiting.push({ 0, i });
    while (!waiting.empty() && !entries.IsEmpty()) {
        const auto [bound, index] = waiting.top();
        waiting.pop();
        const auto [nearest, distance] = entries.FindNearest(receivers[index].Position);
        if (distance > bound)
            waiting.push({ distance, index });
        else
            assign(receivers[index], entries.Take(nearest));
    }
}

// A compressed block with some fields of all entries: the first field of each, then the second field of each.
template <class... Field>
void DoColumns(CClassicArchive& archive, std::vector<SEntry>& entries, u32 count, const Field&... fields)
{
    const u64 size = u64(count) * (sizeof(fields(entries[0])) + ...);
    std::vector<u8> block = archive.IsWriting ? std::vector<u8>(size) : ReadCompressedBlock(archive, size);
    if (block.size() != size) archive.ThrowCorrupted("Light-map block of a wrong size");
    entries.resize(count);
    u8* at = block.data();
    const auto copyColumn = [&](const auto& field) {
        for (SEntry& entry : entries) {
            auto& value = field(entry);
            archive.IsWriting ? std::memcpy(at, &value, sizeof value) : std::memcpy(&value, at, sizeof value);
            at += sizeof value;
        }
    };
    (copyColumn(fields), ...);
    if (archive.IsWriting) WriteCompressedBlock(archive, kCompressionLevel, block);
}

} // namespace

GmRect SHmsLightMapReceiver::GetSolidRect(EHmsLightMapSet set) const
{
    if (!PreLight) return { 0, 0, 1, 1 };
    const auto& [min, max] = set == EHmsLightMapSet::First ? PreLight->Used : PreLight->Reserved;
    return { min.x, min.y, max.x, max.y };
}

float SHmsLightMapReceiver::GetArea() const
{
    if (!PreLight) return 0;
    const GmVec2 size = PreLight->Used.Max - PreLight->Used.Min;
    return PreLight->UnitsPerUv * PreLight->UnitsPerUv * size.y * size.x;
}

void SHmsLightMapMapping::Build(std::span<const SHmsLightMapReceiver> receivers, SHmsAtlasSize atlas)
{
    if (receivers.empty()) return;
    Version = kVersionSorted;
    Atlas = atlas;
    BoxMin = BoxMax = receivers[0].Position;
    for (const SHmsLightMapReceiver& receiver : receivers) {
        BoxMin = Min(BoxMin, receiver.Position);
        BoxMax = Max(BoxMax, receiver.Position);
    }
    const std::vector<SPlaced> placed = Place(receivers, { BoxMin, BoxMax });
    Entries.resize(placed.size());
    for (size_t i = 0; i < placed.size(); ++i) {
        const SHmsAtlasRect& rect = placed[i].Receiver->Constants->LightMapRect;
        Entries[i] = { placed[i].Position, 0, { u16(rect.x), u16(rect.y) }, { u16(rect.Width), u16(rect.Height) } };
        if (i > 0 && Compare(placed[i].Position, placed[i - 1].Position) == 0)
            for (size_t twin : { i - 1, i }) Entries[twin].Area = placed[twin].Area;
    }
}

bool SHmsLightMapMapping::Apply(std::span<const SHmsLightMapReceiver> receivers, EHmsLightMapSet set) const
{
    if (receivers.empty()) return false;
    const auto assign = [&](const SPlaced& placed, const SEntry& entry) {
        CHmsSolidVisCst_Static& constants = *placed.Receiver->Constants;
        constants.LightMapRect = { entry.RectPosition[0], entry.RectPosition[1], entry.RectSize[0], entry.RectSize[1] };
        constants.SetLightMapTransformFromRect(Atlas, placed.Receiver->GetSolidRect(set), set);
    };
    const SQuantiser quantiser(BoxMin, BoxMax);
    const std::vector<SEntry> entries = Version >= kVersionSorted ? Entries : Sorted(Entries);
    std::vector<SPlaced> unmatched;
    std::vector<SEntry> available;
    auto entry = entries.begin();
    for (const SPlaced& placed : Place(receivers, quantiser)) {
        while (entry != entries.end() && Compare(entry->Position, placed.Position) < 0) available.push_back(*entry++);
        if (entry != entries.end() && Compare(entry->Position, placed.Position) == 0) {
            assign(placed, *entry++);
        } else {
            placed.Receiver->Constants->SetLightMapTransform({ { 0, 0 }, { 1, 1 } }, set); // the atlas's last texel
            unmatched.push_back(placed);
        }
    }
    AssignNearest(unmatched, available, quantiser, assign);
    return unmatched.empty();
}

void SHmsLightMapMapping::Archive(CClassicArchive& archive)
{
    if (!archive.IsWriting) *this = {};
    u32 count = u32(Entries.size());
    DoFields(archive, Version, Atlas.Width, Atlas.Height, BoxMin, BoxMax, count);
    if (!archive.IsWriting && count > kMostEntries) archive.ThrowCorrupted("Light map with too many blocks");
    const auto axis = [](u32 i) { return [i](SEntry& entry) -> u16& { return entry.Position[i]; }; };
    if (Version >= kVersionWithAreas) DoColumns(archive, Entries, count, std::mem_fn(&SEntry::Area));
    DoColumns(archive, Entries, count, axis(0), axis(1), axis(2));
    DoColumns(archive, Entries, count, std::mem_fn(&SEntry::RectPosition));
    DoColumns(archive, Entries, count, std::mem_fn(&SEntry::RectSize));
    if (Version >= kVersionWithBytes)
        DoCompressedBlock(archive, kCompressionLevel, kMaxBlockSize,
                          [&](CClassicArchive& block) { block.DoArray(&Bytes); });
}
