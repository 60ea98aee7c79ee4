/*
 * Marks and counts the uncovered sides of full cells in space, and finds the byte for a point on
 * the ground.
 */
#include "core/gm/gm_byte_grid.h"

u32 GmGridExposedFaces(std::span<u8> masks, std::span<const u8> cells, const GmNat3& count)
{
    const u64 size = u64(count.x) * count.y, strides[] = { u64(count.y) * count.z, count.z, 1 };
    // The shift comes first: once `size` is below 2^32, its product with count.z fits into 64
    // bits.
    if (size >> 32 || size * count.z != cells.size() || masks.size() != cells.size()) return 0;
    const u32 counts[] = { count.x, count.y, count.z };
    u32 faces = 0;
    for (size_t i = 0; i < cells.size(); ++i) {
        if (!cells[i]) continue;
        for (u32 axis = 0; axis < 3; ++axis) {
            // With counts 2, 3, 4 the strides are 12, 4, 1, so index 17 is cell (1, 1, 1).
            const u64 at = i / strides[axis] % counts[axis];
            const bool isLowExposed = at == 0 || !cells[i - strides[axis]];
            const bool isHighExposed = at + 1 == counts[axis] || !cells[i + strides[axis]];
            // Bits are only added, so the caller has to clear the masks beforehand.
            masks[i] |= u8((isLowExposed | isHighExposed << 1) << 2 * axis);
            faces += isLowExposed + isHighExposed;
        }
    }
    return faces;
}

const u8* SByteGrid2d::FindCell(GmVec2 point) const
{
    const float i = (point.x - Origin.x) / CellSize.x, j = (point.y - Origin.y) / CellSize.y;
    // Written as a negation, the test also turns away NaN. The casts below cut towards 0, which
    // puts -0.5 into cell 0.
    if (!(i > -1 && i < float(CountX) && j > -1 && j < float(CountZ))) return nullptr;
    const size_t index = size_t(j) * CountX + size_t(i);
    return index < Cells.size() ? &Cells[index] : nullptr;
}

u8 SByteGrid2d::CellAt(GmVec2 point) const
{
    const u8* cell = FindCell(point);
    return cell ? *cell : Default;
}
