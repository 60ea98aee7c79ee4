#include "hms/lightmap/alloc.h"

#include <algorithm>
#include <bit>
#include <cmath>

MW_CLASS_TABLE(CHmsLightMapAlloc) = { .ClassId = 0x06024000, .Factory = MwNew<CHmsLightMapAlloc> };

static void Divide(u32 extent, u32 count, u32 alignment, CFastBuffer<u32>& starts, CFastBuffer<u32>& sizes)
{
    starts.resize(count);
    sizes.resize(count);
    for (u32 i = count, end = extent; i-- > 0; end = starts[i]) {
        const float steps = std::nearbyint(float(i) / float(count) * float(extent) / float(alignment));
        starts[i] = std::min(u32(steps) * alignment, end);
        sizes[i] = end - starts[i];
    }
}

void CHmsLightMapAlloc::Init(u32 blockCount, u32 size, u32 outsideX, u32 outsideY)
{
    Width = Height = size;
    OutsideBlockCount = { outsideX, outsideY };
    UsedBlockCount = Cols = Rows = 0;
    if (blockCount != 0) {
        Cols = u32(std::nearbyint(std::sqrt(float(blockCount)) + 0.5f));
        Rows = Cols - 1;
        while (u64(Cols) * Rows < blockCount) ++Rows;
    }
    Divide(Width, Cols, 1 << GetAlignShift(), CellX, CellW);
    Divide(Height, Rows, 1 << GetAlignShift(), CellY, CellH);
}

// Returns 2 for an atlas of up to 2048 texels along each side, so that its cells start at multiples of 4 texels.
// Returns one more for each further doubling of the atlas.
u32 CHmsLightMapAlloc::GetAlignShift() const
{
    return 1 + u32(std::bit_width(std::max({ Width, Height, 2048u }) / 2048));
}
