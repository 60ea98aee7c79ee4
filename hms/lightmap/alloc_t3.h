#pragma once

#include "core/commands/routine.h"
#include "hms/lightmap/mapping.h"
#include "hms/lightmap/quality.h"
#include "hms/lightmap/time_slice.h"

// A receiver that asks for a rectangle of an atlas.
struct SHmsLightMapBlock : SHmsLightMapReceiver {
    u8 Density = 255;  // its share of the atlas's texels per metre, in 255ths
    u64 WriteTime = 0; // of its solid
};

// Packs blocks of different sizes into one atlas and tells their constants where they lie. The order in which the
// blocks are given does not matter.
class CHmsLightMapAllocT3 {
public:
    enum class EMode : u32 {
        FixedAtlas,    // the surfaces, as fine as they fit into MapSize
        WantedDensity, // their second coordinates, in an atlas that is sized for WantedTexelByMeter
        FixedBlocks,   // sprites: the solids that have them tell their size, and the atlas grows until all fit
    };
    struct SRequest {
        EMode Mode = EMode::FixedAtlas;
        EHmsLightMapQuality Quality = EHmsLightMapQuality::Default; // how long the density is searched
        u32 MapSize = 2048;
        float WantedTexelByMeter = 8;
    };

    // Constants are written only at the very end: they, the slice and the allocator must live as long as the routine.
    CMwRoutine AllocateBlocks(std::vector<SHmsLightMapBlock> blocks, SRequest request, SHmsYieldOnTimeOut& slice);
    bool AllocateBlocksSync(std::vector<SHmsLightMapBlock> blocks, const SRequest& request); // answers IsAllocated

    // Of the last allocation.
    bool IsAllocated = false; // not when even the smallest rectangles find no room; no block is changed then
    SHmsAtlasSize Size{ 2048, 2048 };
    float TotalLmSurfaceMeter = 0;
    float WantedTexelByMeter = 0, TexelByMeter = 0;
    u64 TimeWriteMostRecentSolid = 0;

private:
    CMwRoutine AllocateWithScale(std::span<const SHmsLightMapBlock> blocks, class CFastRadixSort& sorter,
                                 SRequest request, SHmsYieldOnTimeOut& slice);
    void AllocateFixedBlocks(std::span<const SHmsLightMapBlock> blocks, CFastRadixSort& sorter);
};
