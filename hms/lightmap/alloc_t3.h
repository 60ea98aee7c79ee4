#pragma once

#include "core/commands/routine.h"
#include "hms/lightmap/mapping.h"
#include "hms/lightmap/quality.h"
#include "hms/lightmap/time_slice.h"

// A corpus that gets baked light, and needs a rectangle of an atlas for it.
struct SHmsLightMapBlock : SHmsLightMapReceiver {
    u8 Density = 255;        // the block gets `Density` / 255 of the atlas's texels per metre
    u64 SolidImportTime = 0; // when the block's solid was imported
};

// Packs blocks of different sizes into one atlas, and writes the place of each into its `Constants`. The order in which
// the blocks are given does not matter.
class CHmsLightMapAllocT3 {
public:
    enum class EMode : u32 {
        FixedAtlas, // packs the surfaces into an atlas of `MapSize`, as finely as they fit
        // packs the surfaces by their second set of coordinates, into an atlas that is sized for `WantedTexelByMeter`
        WantedDensity,
        FixedBlockSizes, // packs sprites, whose size is that of their solid's `PreLight`; the atlas grows until all fit
    };
    struct SRequest {
        EMode Mode = EMode::FixedAtlas;
        EHmsLightMapQuality Quality = EHmsLightMapQuality::Default; // limits the search for the best density
        u32 MapSize = 2048;
        float WantedTexelByMeter = 8;
    };

    // The `Constants` of the blocks are written only at the very end. The `Constants`, `slice` and the allocator must
    // live as long as the routine.
    CMwRoutine AllocateBlocks(std::vector<SHmsLightMapBlock> blocks, SRequest request, SHmsYieldOnTimeOut& slice);
    bool AllocateBlocksSync(std::vector<SHmsLightMapBlock> blocks, const SRequest& request); // returns `IsAllocated`

    // The result of the last allocation.
    bool IsAllocated = false; // false if not all blocks find room; no block is changed then
    SHmsAtlasSize Size{ 2048, 2048 };
    float TotalLmSurfaceMeter = 0;
    float WantedTexelByMeter = 0, TexelByMeter = 0;
    u64 TimeWriteMostRecentSolid = 0;

private:
    CMwRoutine AllocateWithScale(std::span<const SHmsLightMapBlock> blocks, class CFastRadixSort& sorter,
                                 SRequest request, SHmsYieldOnTimeOut& slice);
    void AllocateFixedSizeBlocks(std::span<const SHmsLightMapBlock> blocks, CFastRadixSort& sorter);
};
