#pragma once

#include "core/id.h"
#include "core/nod.h"
#include "hms/lightmap/mapping.h"
#include "hms/lightmap/quality.h"

class CHmsLightMapAllocT3;

// What a light map was computed for. Stored light maps are found by this key.
struct SHmsLightMapCacheKey {
    u64 ChallengeJointId = 0; // stands for the map: a hash of its content
    CMwId IdCollection, IdDecoration;
    bool Bump = false;
    u32 BumpMode = 0;

    bool operator==(const SHmsLightMapCacheKey&) const = default;
};

// How one atlas is divided into blocks.
struct SHmsLightMapCacheMap {
    u32 BlockPerMapX = 0, BlockPerMapY = 0;
    u32 UsedBlockCount = 0;
    u32 OutsideBlockCountX = 0, OutsideBlockCountY = 0;
};

// What computed light maps depend on. This object is stored beside the light maps, to tell later whether they are still
// valid.
class CHmsLightMapCache : public CMwNod {
    MW_CLASS(CHmsLightMapCache, CMwNod)

    // Copies the inputs of a computation into this object. Returns its `IsOnlyIndirectDir0`.
    bool Fill(const SHmsLightMapCacheKey& key, const CHmsLightMapParam& param, EHmsLightMapQuality quality,
              std::span<const SHmsLightMapReceiver> blocks);
    // `solidTime` is when the newest solid of the scene was imported; 0 if that does not matter. `error` gets the first
    // difference.
    bool IsValid(const SHmsLightMapCacheKey& key, EHmsLightMapQuality quality, u64 solidTime,
                 const CHmsLightMapParam* param, CFastString* error = nullptr) const;
    bool IsValidIgnoringBump(SHmsLightMapCacheKey key, EHmsLightMapQuality quality, u64 solidTime,
                             const CHmsLightMapParam* param, CFastString* error = nullptr) const;

    SHmsLightMapCacheKey Key;
    u32 Version = 1;
    EHmsLightMapQuality Quality = EHmsLightMapQuality::Default;
    u64 TimeWriteMostRecentSolid = 0;

    // How the blocks were sorted and laid out, and where they lie.
    u32 SortMode = 0, AllocModeT3 = 0;
    s32 AllocMode = 0;
    CFastBuffer<SHmsLightMapCacheMap> Maps;
    // The first value is the area that AllocT3 had to place, in square metres. The list is empty if an older allocator
    // placed the blocks.
    CFastBuffer<float> TotalLmSurfaceMeters;
    u32 MapSize = 2048;
    SHmsLightMapMapping Mapping;

    // Values that are copied from CHmsLightMapParam and its mood.
    bool AmbDirOccAsRedGreen = false, IsOnlyIndirectDir0 = false, IsSpriteLDirInAlpha = false;
    u32 LAmbQ = 32, LDirQ = 25, LPntQ = 25;
    float LAmbOccPower = 2, LDirOccPower = 2;
    float MaxHDR = 0; // 0 without HDR
    u32 BumpNorm = 0, CompressMode = 0;
    // 1: the directions for bump mapping follow an older convention, so IsValid refuses the light map if it has bump
    // mapping.
    u32 BumpDirNotCanFlipU = 1;
};

// What the computed spherical harmonics of light depend on. This object is stored beside them, to tell later whether
// they are still valid.
class CHmsLightMapCacheSH : public CMwNod {
    MW_CLASS(CHmsLightMapCacheSH, CMwNod)

    bool IsValid(const CHmsLightMapAllocT3* allocator, CFastString* error = nullptr) const;

    float WantedTexelByMeter = 16, TotalLmSurfaceMeter = 0;
    u32 TileEdge = 0;
};
