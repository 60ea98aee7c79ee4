/*
 * Converts a volume between two forms: a list of boxes, as files store it, and a grid with a byte
 * for each cell. Rasterize draws the boxes into a grid, and ExtractBoxes turns a grid back into
 * boxes that do not overlap. Both ends of a box belong to it. Rasterize limits memory and time
 * before it draws.
 */
#include "game/map/document/box_volume.h"

#include "core/archive_fields.h"

#include <algorithm>

// Equals 268,435,456, which is also the number of bytes in the largest grid.
constexpr u64 kMaxGridSize = 0x10000000;

// Calls `take` with each row of bytes along z. Returns false as soon as `take` does.
static bool ForEachRow(SGameCtnBoxVolume::SGrid& grid, const SGameCtnBoxVolume::SBox& box, auto take)
{
    const auto& [min, max] = box;
    if (min.y > max.y || min.z > max.z) return true;
    for (u32 x = min.x; x <= max.x; ++x)
        for (u32 y = min.y; y <= max.y; ++y)
            if (!take(&grid.At(x, y, min.z), max.z - min.z + 1)) return false;
    return true;
}

bool SGameCtnBoxVolume::SGrid::IsBoxFull(const SBox& box)
{
    return ForEachRow(*this, box, [](const u8* row, u32 size) { return std::find(row, row + size, 0) == row + size; });
}

void SGameCtnBoxVolume::SGrid::FillBox(const SBox& box, u8 value)
{
    ForEachRow(*this, box, [&](u8* row, u32 size) { return std::fill_n(row, size, value), true; });
}

GmNat3 SGameCtnBoxVolume::SGrid::GrowBox(const GmNat3& start)
{
    SBox box{ start, start };
    for (u32 GmNat3::*axis : { &GmNat3::z, &GmNat3::y, &GmNat3::x })
        while (box.Max.*axis + 1 < Size.*axis) {
            // `next` is a slab one cell thick, right behind the box along this axis and as wide as
            // the box is along the others. Example: if y = 0 is full for z 0 to 2, but y = 1 just
            // for z 0 to 1, the box keeps its three cells along z and does not grow along y.
            SBox next = box;
            next.Min.*axis = next.Max.*axis = box.Max.*axis + 1;
            if (!IsBoxFull(next)) break;
            ++(box.Max.*axis);
        }
    return box.Max;
}

bool SGameCtnBoxVolume::Contains(const SGameCtnSubCell& place) const
{
    const GmNat3 step = place.CellToSubUnits(Steps);
    return std::ranges::any_of(Boxes, [&](const SBox& box) { return IsCellInBox(step, box.Min, box.Max); });
}

void SGameCtnBoxVolume::Scale(const GmNat3& factors)
{
    for (u32 GmNat3::*axis : { &GmNat3::x, &GmNat3::y, &GmNat3::z }) {
        const u32 factor = factors.*axis;
        Steps.*axis *= factor;
        for (SBox& box : Boxes) {
            box.Min.*axis *= factor;
            // The last cell becomes the last of its parts: with a factor of 3, a box from 2 to 2
            // runs from 6 to 2 * 3 + 3 - 1 = 8. Factors must be at least 1.
            box.Max.*axis = box.Max.*axis * factor + factor - 1;
        }
    }
}

SGameCtnBoxVolume::SGrid SGameCtnBoxVolume::Rasterize(const GmNat3& minCell, const GmNat3& maxCell) const
{
    GmNat3 origin, size;
    u64 total = 1;
    for (u32 GmNat3::*axis : { &GmNat3::x, &GmNat3::y, &GmNat3::z }) {
        if (maxCell.*axis < minCell.*axis) return SGrid();
        const u64 end = (u64(maxCell.*axis) + 1) * (Steps.*axis), start = u64(minCell.*axis) * (Steps.*axis);
        total *= end - start;
        // Checked after each axis, so that `total` can't overflow: it is at most 2^28 before it is
        // multiplied by less than 2^32.
        if (end > 0xFFFFFFFF || total > kMaxGridSize) return SGrid();
        origin.*axis = u32(start);
        size.*axis = u32(end - start);
    }
    std::vector<SBox> boxes; // relative to `origin`
    for (SBox box : Boxes) {
        bool isOutside = false;
        for (u32 GmNat3::*axis : { &GmNat3::x, &GmNat3::y, &GmNat3::z }) {
            const u32 first = origin.*axis, last = first + (size.*axis - 1);
            isOutside |= box.Max.*axis < first || box.Min.*axis > last;
            box.Min.*axis = std::max(box.Min.*axis, first) - first;
            box.Max.*axis = std::min(box.Max.*axis, last) - first;
        }
        if (!isOutside) boxes.push_back(box);
    }
    // Limits the time of the loop below, which looks at each box for each x.
    if (u64(boxes.size()) * size.x > kMaxGridSize) return SGrid();

    // Notes only where boxes begin and end, and adds this up afterwards, because the boxes of a stranger's map may
    // cover the whole map many times.
    SGrid grid(size);
    for (u32 x = 0; x < size.x; ++x) {
        std::vector<s32> edges((size_t(size.y) + 1) * (size.z + 1)), depth(size.z);
        const auto edge = [&](u32 y, u32 z) -> s32& { return edges[size_t(y) * (size.z + 1) + z]; };
        for (const auto& [min, max] : boxes) {
            if (x < min.x || x > max.x) continue;
            // Puts +1 where the box begins and -1 behind its ends. The last +1 makes up for the
            // corner that both -1 take away. `edges` is one longer than the grid along y and z,
            // for boxes that reach the end.
            ++edge(min.y, min.z), --edge(min.y, max.z + 1);
            --edge(max.y + 1, min.z), ++edge(max.y + 1, max.z + 1);
        }
        for (u32 y = 0; y < size.y; ++y) {
            s32 change = 0;
            // `change` adds up the marks along z, and `depth` adds up these sums over y, so
            // depth[z] is the number of boxes that cover the cell. Three boxes give a depth of 3
            // and a 1 in the grid.
            for (u32 z = 0; z < size.z; ++z) grid.At(x, y, z) = (depth[z] += change += edge(y, z)) != 0;
        }
    }
    return grid;
}

void SGameCtnBoxVolume::ExtractBoxes(SGrid grid, const GmNat3& steps, const GmNat3& origin)
{
    Steps = steps;
    Boxes.clear();
    const auto fromOrigin = [&](const GmNat3& v) { return GmNat3{ origin.x + v.x, origin.y + v.y, origin.z + v.z }; };
    for (u32 x = 0; x < grid.Size.x; ++x)
        for (u32 y = 0; y < grid.Size.y; ++y)
            for (u32 z = 0; z < grid.Size.z; ++z) {
                if (grid.At(x, y, z) != 1) continue;
                const SBox box{ { x, y, z }, grid.GrowBox({ x, y, z }) };
                Boxes.push_back({ fromOrigin(box.Min), fromOrigin(box.Max) });
                // Clears the cells, so that no later box takes them again. The method therefore
                // works on its own copy of the grid.
                grid.FillBox(box, 0);
            }
}

void SGameCtnBoxVolume::Archive(CClassicArchive& archive)
{
    DoFields(archive, Steps.x, Steps.y, Steps.z);
    // With 0 steps, the size in Rasterize would be 0, and `size - 1` would wrap around there.
    if (!archive.IsWriting && (Steps.x == 0 || Steps.y == 0 || Steps.z == 0))
        archive.ThrowCorrupted("The cells of a volume are divided into 0 parts");
    archive.DoArray(&Boxes);
}
