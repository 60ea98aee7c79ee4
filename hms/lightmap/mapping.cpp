#include "hms/lightmap/mapping.h"

#include "core/archive_fields.h"
#include "core/compress.h"
#include "core/gm/gm_real.h"
#include "core/radix_sort.h"
#include "plug/geometry/pre_light.h"

#include <algorithm>
#include <cstring>
#include <functional>

namespace {

using SEntry = SHmsLightMapMapping::SEntry;
using SPosition = SHmsLightMapMapping::SPosition;

constexpr u32 kVersionWithAreas = 1, kVersionWithBrightestValues = 2, kVersionSorted = 3;
constexpr int kCompressionLevel = 9;
// The number of entries for which an atlas of 4096 x 4096 has room. Without a limit, a small file could take a gigabyte
// of memory, because files hold the entries compressed.
constexpr u32 kMaxEntries = 1 << 20;

// Puts the box into the middle of the 16-bit range, so that a receiver slightly outside the box still has a position of
// its own.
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

// Compares by z, then y, then x. Values that are at most one step apart count as equal.
int Compare(const SPosition& a, const SPosition& b)
{
    for (u32 axis : { 2, 1, 0 })
        if (const int difference = a[axis] - b[axis]; std::abs(difference) > 1) return difference;
    return 0;
}

// Sorts by z, then y, then x, then area.
template <class T> std::vector<T> Sorted(const std::vector<T>& items)
{
    CFastRadixSort sort;
    std::vector<float> areas;
    for (const T& item : items) areas.push_back(item.ReceiverArea);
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
    float ReceiverArea;
    const SHmsLightMapReceiver* Receiver;
};

std::vector<SPlaced> Place(std::span<const SHmsLightMapReceiver> receivers, const SQuantiser& quantiser)
{
    std::vector<SPlaced> placed;
    for (const SHmsLightMapReceiver& receiver : receivers)
        placed.push_back({ quantiser.Quantise(receiver.Position), receiver.GetArea(), &receiver });
    return Sorted(placed);
}

// Finds the nearest of many points. A point that was taken is not found any more. If several points are equally near,
// finds the first of them. `m_Nodes` is a search tree: the node in the middle of a range divides the others into two
// halves by their position, and also describes the whole range.
class CPointTree {
public:
    template <class T>
    CPointTree(const std::vector<T>& points, const SQuantiser& quantiser)
        : m_Nodes(points.size()), m_Places(points.size()), m_Quantiser(quantiser)
    {
        for (u32 i = 0; i < points.size(); ++i) m_Nodes[i] = { points[i].Position, i };
        Build(0, m_Nodes.size());
        for (size_t i = 0; i < m_Nodes.size(); ++i) m_Places[m_Nodes[i].Index] = i;
    }

    static constexpr u32 kNone = ~0u;
    u32 GetFirst() const { return m_Nodes.empty() ? kNone : m_Nodes[m_Nodes.size() / 2].FirstLeft; }
    u32 FindNearest(const SPosition& position) const
    {
        SNearest nearest = { std::numeric_limits<float>::infinity(), kNone };
        Search(0, m_Nodes.size(), position, nearest);
        return nearest.second;
    }
    void Take(u32 index)
    {
        m_Nodes[m_Places[index]].IsTaken = true;
        MeasureFrom(0, m_Nodes.size(), m_Places[index]);
    }

private:
    using SNearest = std::pair<float, u32>; // squared distance, index

    struct SNode {
        SPosition Position = {};
        u32 Index = 0;
        bool IsTaken = false;
        // the first point of the range that is not taken yet; all such points lie between `Min` and `Max`
        u32 FirstLeft = kNone;
        SPosition Min = {}, Max = {};
    };

    void Build(size_t begin, size_t end)
    {
        if (begin == end) return;
        SPosition min = m_Nodes[begin].Position, max = min;
        for (size_t i = begin; i < end; ++i) Include(min, max, m_Nodes[i].Position, m_Nodes[i].Position);
        u32 widest = 0;
        const auto widthOf = [&](u32 axis) { return float(max[axis] - min[axis]) * m_Quantiser.Step[axis]; };
        for (u32 axis : { 1, 2 })
            if (widthOf(axis) > widthOf(widest)) widest = axis;
        const size_t middle = (begin + end) / 2;
        const auto at = [&](size_t i) { return m_Nodes.begin() + std::ptrdiff_t(i); };
        std::nth_element(at(begin), at(middle), at(end), [widest](const SNode& a, const SNode& b) {
            return std::pair(a.Position[widest], a.Index) < std::pair(b.Position[widest], b.Index);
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

    // Computes the node of a range from the nodes of its two halves, which must be up to date.
    void Measure(size_t begin, size_t end)
    {
        const size_t middle = (begin + end) / 2;
        SNode& range = m_Nodes[middle];
        range.FirstLeft = range.IsTaken ? kNone : range.Index;
        range.Min.fill(0xFFFF);
        range.Max.fill(0);
        if (!range.IsTaken) range.Min = range.Max = range.Position;
        for (const auto& [from, to] : { std::pair(begin, middle), { middle + 1, end } }) {
            if (from == to) continue;
            const SNode& half = m_Nodes[(from + to) / 2];
            range.FirstLeft = std::min(range.FirstLeft, half.FirstLeft);
            Include(range.Min, range.Max, half.Min, half.Max);
        }
    }

    // Measures the ranges of the search tree that contain the node at `place`, the smallest first.
    void MeasureFrom(size_t begin, size_t end, size_t place)
    {
        const size_t middle = (begin + end) / 2;
        if (place < middle) MeasureFrom(begin, middle, place);
        if (place > middle) MeasureFrom(middle + 1, end, place);
        Measure(begin, end);
    }

    // Returns a lower bound for the distance: no point that is left in the range is nearer.
    SNearest GetBound(size_t begin, size_t end, const SPosition& position) const
    {
        if (begin == end) return { std::numeric_limits<float>::infinity(), kNone };
        const SNode& range = m_Nodes[(begin + end) / 2];
        if (range.FirstLeft == kNone) return { std::numeric_limits<float>::infinity(), kNone };
        SPosition inside;
        for (u32 axis = 0; axis < 3; ++axis)
            inside[axis] = std::clamp(position[axis], range.Min[axis], range.Max[axis]);
        return { m_Quantiser.GetSquaredDistance(position, inside), range.FirstLeft };
    }

    void Search(size_t begin, size_t end, const SPosition& position, SNearest& nearest) const
    {
        const size_t middle = (begin + end) / 2;
        if (begin == end) return;
        const SNode& node = m_Nodes[middle];
        if (!node.IsTaken)
            nearest = std::min(nearest, { m_Quantiser.GetSquaredDistance(position, node.Position), node.Index });
        const SNearest below = GetBound(begin, middle, position), above = GetBound(middle + 1, end, position);
        if (below < above && below < nearest) Search(begin, middle, position, nearest);
        if (above < nearest) Search(middle + 1, end, position, nearest);
        if (!(below < above) && below < nearest) Search(begin, middle, position, nearest);
    }

    std::vector<SNode> m_Nodes;
    std::vector<size_t> m_Places; // where the node of each index is in `m_Nodes`
    const SQuantiser& m_Quantiser;
};

// Pairs receivers with entries, as if the nearest pair of all were taken again and again. A receiver and an entry that
// are the nearest of each other can be paired at once, whatever the others do. To find such a pair, a chain leads from
// a receiver to its nearest entry, from there to the nearest receiver, and so on. When a pair has been taken away, the
// rest of the chain is still valid.
template <class Assign>
void AssignNearest(const std::vector<SPlaced>& receivers, const std::vector<SEntry>& available,
                   const SQuantiser& quantiser, const Assign& assign)
{
    CPointTree receiversLeft(receivers, quantiser), entriesLeft(available, quantiser);
    std::vector<u32> chain; // indices of receivers and entries in turn, each the nearest to the one before
    while (receiversLeft.GetFirst() != CPointTree::kNone && entriesLeft.GetFirst() != CPointTree::kNone) {
        if (chain.empty()) chain.push_back(receiversLeft.GetFirst());
        const u32 last = chain.back();
        const bool isReceiver = chain.size() % 2 != 0;
        const u32 nearest = isReceiver ? entriesLeft.FindNearest(receivers[last].Position)
                                       : receiversLeft.FindNearest(available[last].Position);
        if (chain.size() < 2 || chain[chain.size() - 2] != nearest) {
            chain.push_back(nearest);
            continue;
        }
        chain.resize(chain.size() - 2);
        const auto [receiver, entry] = isReceiver ? std::pair(last, nearest) : std::pair(nearest, last);
        receiversLeft.Take(receiver);
        entriesLeft.Take(entry);
        assign(receivers[receiver], available[entry]);
    }
}

// A compressed block with some fields of all entries: the first field of each, then the second field of each.
template <class... Field>
void DoColumns(CClassicArchive& archive, std::vector<SEntry>& entries, u32 count, const Field&... fields)
{
    const u64 size = u64(count) * (sizeof(fields(entries[0])) + ...);
    std::vector<u8> block = archive.IsWriting ? std::vector<u8>(size) : ReadZlibBlock(archive, size);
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
    if (archive.IsWriting) WriteZlibBlock(archive, kCompressionLevel, block);
}

} // namespace

GmRect SHmsLightMapReceiver::GetSolidUvRect(EHmsLightMapSet set) const
{
    if (!PreLight) return { 0, 0, 1, 1 };
    const auto& [min, max] = set == EHmsLightMapSet::First ? PreLight->FirstUvRect : PreLight->SecondUvRect;
    return { min.x, min.y, max.x, max.y };
}

float SHmsLightMapReceiver::GetArea() const
{
    if (!PreLight) return 0;
    const GmVec2 size = PreLight->FirstUvRect.Max - PreLight->FirstUvRect.Min;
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
            for (size_t twin : { i - 1, i }) Entries[twin].ReceiverArea = placed[twin].ReceiverArea;
    }
}

bool SHmsLightMapMapping::Apply(std::span<const SHmsLightMapReceiver> receivers, EHmsLightMapSet set) const
{
    if (receivers.empty()) return false;
    const auto assign = [&](const SPlaced& placed, const SEntry& entry) {
        CHmsSolidVisCst_Static& constants = *placed.Receiver->Constants;
        constants.LightMapRect = { entry.RectPosition[0], entry.RectPosition[1], entry.RectSize[0], entry.RectSize[1] };
        constants.SetLightMapTransformFromRect(Atlas, placed.Receiver->GetSolidUvRect(set), set);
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
            // Until the receiver gets a rectangle, all of it has the light of the last texel of the atlas.
            placed.Receiver->Constants->SetLightMapTransform({ { 0, 0 }, { 1, 1 } }, set);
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
    if (!archive.IsWriting && count > kMaxEntries) archive.ThrowCorrupted("Light map with too many blocks");
    const auto axis = [](u32 i) { return [i](SEntry& entry) -> u16& { return entry.Position[i]; }; };
    if (Version >= kVersionWithAreas) DoColumns(archive, Entries, count, std::mem_fn(&SEntry::ReceiverArea));
    DoColumns(archive, Entries, count, axis(0), axis(1), axis(2));
    DoColumns(archive, Entries, count, std::mem_fn(&SEntry::RectPosition));
    DoColumns(archive, Entries, count, std::mem_fn(&SEntry::RectSize));
    if (Version >= kVersionWithBrightestValues)
        DoZlibBlock(archive, kCompressionLevel, kMaxBlockSize,
                    [&](CClassicArchive& block) { block.DoArray(&BrightestValues); });
}
