/*
 * Stores what a light map was computed from, and decides later whether it can still be used. Fill
 * copies the request, the parameters and the allocator results into a CHmsLightMapCache, and the
 * chunk tables read and write it, including older layouts. IsValid then runs a chain of
 * comparisons, from the request to the placement of the blocks, and stops at the first difference,
 * which it reports as text. The cache for spherical harmonics does the same with fewer values.
 * Fill and the comparisons share the constants below, so a change to one of these makes stored
 * light maps with the former value invalid.
 */
#include "hms/lightmap/cache/cache.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_real.h"
#include "core/text/format.h"
#include "hms/lightmap/alloc.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/mood.h"
#include "hms/lightmap/param.h"
#include "system/packed_date_time.h"

#include <algorithm>

namespace {

// The values that Fill writes into a cache. A cache is not valid if its Version or its AllocMode is lower, or if its
// SortMode or its AllocModeT3 is another one.
constexpr u32 kVersion = 5, kSortMode = 1, kAllocModeT3 = 1;
constexpr s32 kAllocMode = 2;

// Legacy chunks are read but no longer saved, so their layout has to stay as it is. New fields
// belong in a current chunk, under a higher version.
constexpr u8 kLegacy = kReadOnly | kSkippable, kCurrent = kSaved | kSkippable;

void DoMaps(CClassicArchive& archive, CFastBuffer<SHmsLightMapCacheMap>& maps, bool withOutsideBlocks)
{
    // Three numbers, 12 bytes, are the least that an entry takes in a file. With the outside
    // blocks it takes 20.
    archive.DoCount(&maps, 3 * sizeof(u32));
    for (SHmsLightMapCacheMap& map : maps) {
        DoFields(archive, map.BlockPerMapX, map.BlockPerMapY, map.UsedBlockCount);
        if (withOutsideBlocks) DoFields(archive, map.OutsideBlockCountX, map.OutsideBlockCountY);
    }
}

// Both ReadOldLayout and DoComputation use this order of fields, so a change here would break old
// and current chunks alike.
void DoLighting(CClassicArchive& archive, CHmsLightMapCache& cache)
{
    DoFields(archive, cache.AmbDirOccAsRedGreen, cache.LAmbQ, cache.LDirQ, cache.LPntQ, cache.LAmbOccPower,
             cache.LDirOccPower);
}

// Each of the chunks that are read here changed the layout a little.
void ReadOldLayout(CClassicArchive& archive, CHmsLightMapCache& cache, u32 chunk)
{
    // Values that are no longer needed are read into temporaries, because the fields after them
    // can only be found by reading past them.
    DoFields(archive, CMwId());
    if (chunk >= 0x005) DoFields(archive, cache.Key.IdDecoration);
    if (std::vector<u64> unused; chunk < 0x002)
        archive.DoArray(&unused);
    else
        DoMaps(archive, cache.Maps, chunk >= 0x007);
    // The oldest chunk ends here, with two of the lighting values. All others hold the full set.
    if (chunk == 0x000) return DoFields(archive, cache.LDirQ, cache.LPntQ);
    DoLighting(archive, cache);
    // The order of these lines is the order in the file and not that of the chunk numbers:
    // AllocModeT3 came with 0x00A, but lies before the number that came with 0x006.
    if (chunk >= 0x003) DoFields(archive, cache.SortMode);
    if (chunk >= 0x004) DoFields(archive, cache.AllocMode);
    if (chunk >= 0x00A) DoFields(archive, cache.AllocModeT3);
    if (chunk >= 0x006) DoFields(archive, u32());
    if (chunk >= 0x008) DoFields(archive, cache.Key.Bump);
    if (chunk >= 0x009) {
        DoFields(archive, cache.MaxHDR);
        // Before 0x00C the mode was not stored. It is then 1 if the light map has a MaxHDR of at
        // least 0.001, and otherwise 0.
        cache.CompressMode = chunk >= 0x00C ? ReadField<u32>(archive) : cache.MaxHDR >= 0.001f;
    }
    if (chunk >= 0x010) DoFields(archive, cache.BumpNorm);
}

void ReadThreeLevelQuality(CClassicArchive& archive, CHmsLightMapCache& cache)
{
    using enum EHmsLightMapQuality;
    const u32 level = ReadField<u32>(archive);
    // Level 0 becomes VeryFast and 2 becomes High. Level 1 and unexpected numbers become Default.
    cache.Quality = level == 0 ? VeryFast : level == 2 ? High : Default;
    DoFields(archive, cache.BumpDirNotCanFlipU);
}

// Reads or writes, depending on the archive. Version 0 has no size of the atlas, version 1 has
// MapSize, and version 2 has the whole mapping in its place.
void DoComputation(CClassicArchive& archive, CHmsLightMapCache& cache, u32 version)
{
    DoMaps(archive, cache.Maps, true);
    DoLighting(archive, cache);
    DoFields(archive, cache.SortMode, cache.AllocMode, cache.AllocModeT3, cache.MaxHDR, cache.CompressMode,
             cache.BumpNorm);
    if (version == 1) DoFields(archive, cache.MapSize);
    if (version < 2) return;
    DoFields(archive, cache.Mapping);
    // Version 2 holds the size just as the width of the atlas, so it is taken back from there. If
    // the width is 0, MapSize keeps the value that it had before reading.
    if (!archive.IsWriting && cache.Mapping.Atlas.Width != 0) cache.MapSize = cache.Mapping.Atlas.Width;
}

void DoKey(CClassicArchive& archive, SHmsLightMapCacheKey& key, u32 version)
{
    DoFields(archive, key.ChallengeJointId, key.IdCollection, key.IdDecoration);
    // Version 0 has another number in this place. It is read and dropped, and BumpMode keeps its
    // value.
    version >= 1 ? DoFields(archive, key.BumpMode) : DoFields(archive, u32());
    DoFields(archive, key.Bump);
}

} // namespace

// clang-format off
MW_CLASS_TABLE(CHmsLightMapCache) = {
    .ClassId = 0x06022000,
    .Factory = MwNew<CHmsLightMapCache>,
    .Chunks = {
        {0x000, kReadOnly, RUNS(ReadOldLayout(archive, it, 0x000))},
        {0x001, kReadOnly, RUNS(ReadOldLayout(archive, it, 0x001))},
        {0x002, kReadOnly, RUNS(ReadOldLayout(archive, it, 0x002))},
        {0x003, kReadOnly, RUNS(ReadOldLayout(archive, it, 0x003))},
        {0x004, kReadOnly, RUNS(ReadOldLayout(archive, it, 0x004))},
        {0x005, kReadOnly, RUNS(ReadOldLayout(archive, it, 0x005))},
        {0x006, kReadOnly, RUNS(ReadOldLayout(archive, it, 0x006))},
        {0x007, kReadOnly, RUNS(ReadOldLayout(archive, it, 0x007))},
        {0x008, kLegacy, RUNS(ReadOldLayout(archive, it, 0x008))},
        {0x009, kLegacy, RUNS(ReadOldLayout(archive, it, 0x009))},
        {0x00A, kLegacy, RUNS(ReadOldLayout(archive, it, 0x00A))},
        {0x00B, kCurrent, RUNS(DoList(archive, it.TotalLmSurfaceMeters))},
        {0x00C, kLegacy, RUNS(ReadOldLayout(archive, it, 0x00C))},
        {0x00D, kLegacy, STORES(it.Quality)},
        {0x00E, kLegacy, RUNS(ReadThreeLevelQuality(archive, it))},
        {0x00F, kCurrent, STORES(it.Quality, it.BumpDirNotCanFlipU)},
        {0x010, kLegacy, RUNS(ReadOldLayout(archive, it, 0x010))},
        {0x011, kLegacy, STORES(it.IsOnlyIndirectDir0)},
        {0x012, kLegacy, STORES(it.IsSpriteLDirInAlpha)},
        {0x013, kCurrent, STORES(it.IsOnlyIndirectDir0, it.IsSpriteLDirInAlpha, it.TimeWriteMostRecentSolid)},
        {0x014, kCurrent, VERSIONED(2, DoComputation(archive, it, version))},
        {0x015, kCurrent, VERSIONED(1, DoKey(archive, it.Key, version))},
        {0x016, kCurrent, STORES(it.Version)},
    },
};

// The older chunk has no WantedTexelByMeter, so an object read from it keeps the default of 16,
// and IsValid compares against that.
MW_CLASS_TABLE(CHmsLightMapCacheSH) = {
    .ClassId = 0x06028000,
    .Factory = MwNew<CHmsLightMapCacheSH>,
    .Chunks = {
        {0x000, kLegacy, STORES(it.TotalLmSurfaceMeter, it.TileEdge)},
        {0x001, kCurrent, STORES(it.WantedTexelByMeter, it.TotalLmSurfaceMeter, it.TileEdge)},
    },
};
// clang-format on

bool CHmsLightMapCache::Fill(const SHmsLightMapCacheKey& key, const CHmsLightMapParam& param,
                             EHmsLightMapQuality quality, std::span<const SHmsLightMapReceiver> blocks)
{
    Key = key;
    Version = kVersion;
    Quality = quality;

    SortMode = kSortMode;
    AllocMode = kAllocMode;
    AllocModeT3 = kAllocModeT3;
    MapSize = param.MapSize;
    // Drops the entries of an earlier call, which could otherwise remain if there are no blocks
    // now.
    Mapping = {};
    // Files store MapSize only as the width of this atlas. Build sets the atlas only if there are blocks, so it is also
    // set here.
    Mapping.Atlas = { MapSize, MapSize };
    Mapping.Build(blocks, Mapping.Atlas);
    // There is one map even without a grid, then with counts of 0, because CompareRequest refuses
    // any other number of maps.
    Maps.assign(1, {});
    if (const CHmsLightMapAlloc* grid = param.Alloc.Get())
        Maps[0] = { grid->Cols, grid->Rows, grid->UsedBlockCount, grid->OutsideBlockCount[0],
                    grid->OutsideBlockCount[1] };
    // Without AllocT3 the list stays empty. CompareBlocks takes this as a sign that another
    // allocator placed the blocks.
    TotalLmSurfaceMeters.clear();
    if (param.AllocT3) {
        TotalLmSurfaceMeters.push_back(param.AllocT3->TotalLmSurfaceMeter);
        TimeWriteMostRecentSolid = param.AllocT3->TimeWriteMostRecentSolid;
    }

    AmbDirOccAsRedGreen = param.AmbDirOccAsRedGreen;
    IsOnlyIndirectDir0 = param.IsOnlyIndirectDir0();
    IsSpriteLDirInAlpha = param.IsSpriteLDirInAlpha;
    LAmbQ = param.LAmbQ;
    LDirQ = param.LDirQ;
    LPntQ = param.LPntQ;
    // Without a mood, both powers keep the values that they had. CompareParameters does not look
    // at them in that case either.
    if (param.Mood) {
        LAmbOccPower = param.Mood->LAmbOccPower;
        LDirOccPower = param.Mood->LDirOccPower;
    }
    MaxHDR = param.Mood && param.IsHdr ? param.Mood->MaxHDR : 0;
    BumpNorm = param.BumpNorm;
    CompressMode = param.CompressMode;
    // Marks the current convention for bump directions. The default is 1, so a cache read from a
    // file without this field counts as old.
    BumpDirNotCanFlipU = 0;
    return IsOnlyIndirectDir0;
}

// Each comparison returns the first difference that it finds, or an empty text.
namespace {

CFastString TextOf(EHmsLightMapQuality quality)
{
    const auto& names = EnumOf<EHmsLightMapQuality>.Values;
    // A number without a name, which a file may contain, is shown as a number instead of being
    // used as an index past the names.
    return u32(quality) < names.size() ? names.begin()[u32(quality)] : FormatNatural(u32(quality));
}

CFastString TextOfFileTime(u64 fileTime)
{
    SPackedDateTime time;
    PackedTimeFromFileTime(time, fileTime);
    return FormatPackedTimeYmdHms(time, false);
}

// Compares what can be checked without the parameters. Where "less than" is used, the cache may be
// newer or better than requested: a light map of High quality also serves a request for Default.
CFastString CompareRequest(const CHmsLightMapCache& cache, const SHmsLightMapCacheKey& key, EHmsLightMapQuality quality,
                           u64 solidTime)
{
    if (cache.Key.ChallengeJointId != key.ChallengeJointId) return "ChallengeJointId has changed";
    if (cache.Key.IdCollection != key.IdCollection) return "IdCollection has changed";
    if (cache.Key.IdDecoration != key.IdDecoration) return "IdDecoration has changed";
    if (cache.Version < kVersion) return Format("Version is not up to date (%u < %u)", cache.Version, kVersion);
    // Both times are unsigned, so a `solidTime` of 0 never makes a cache invalid.
    if (const u64 stored = cache.TimeWriteMostRecentSolid; stored < solidTime)
        return "PlugSolid has changed (" + TextOfFileTime(stored) + " < " + TextOfFileTime(solidTime) + ")";
    if (cache.Key.Bump != key.Bump) return "Bump has changed";
    // Without bump mapping, the mode has no influence and may differ.
    if (key.Bump && cache.Key.BumpMode != key.BumpMode) return "BumpMode has changed";
    if (cache.Quality < quality)
        return "Quality is not enough (" + TextOf(cache.Quality) + " < " + TextOf(quality) + ")";
    if (cache.SortMode != kSortMode) return "SortMode has changed";
    if (cache.AllocMode < kAllocMode) return "AllocMode has changed";
    if (cache.AllocModeT3 != kAllocModeT3) return "Invalid AllocModeT3";
    // Keep this check in this function, which runs first: CompareParameters and CompareGrid read
    // Maps[0] without looking at the size.
    if (cache.Maps.size() != 1) return "MapCount has changed";
    return {};
}

CFastString CompareParameters(const CHmsLightMapCache& cache, const CHmsLightMapParam& param)
{
    constexpr float kPowerTolerance = 0.01f;
    const CHmsLightMapMood* const mood = param.Mood.Get();
    // In modes other than 1, the stored map must have outside blocks along both axes.
    if (param.OutsideBlockMode != 1 && !(cache.Maps[0].OutsideBlockCountX && cache.Maps[0].OutsideBlockCountY))
        return "OutsideBlockCount was not used";
    if (cache.AmbDirOccAsRedGreen != param.AmbDirOccAsRedGreen) return "AmbDirOccAsRedGreen has changed";
    if (cache.IsOnlyIndirectDir0 != param.IsOnlyIndirectDir0()) return "IsOnlyIndirectDir0 has changed";
    if (cache.IsSpriteLDirInAlpha != param.IsSpriteLDirInAlpha) return "IsSpriteLDirInAlpha has changed";
    // Stored sample qualities may be higher than the wanted ones, but not lower.
    if (cache.LDirQ < param.LDirQ) return "LDirQ has changed";
    // The ambient quality and both occlusion powers are compared just in this mode, and the
    // quality of point lights just in the other one. Differences in values that the current mode
    // does not compare do not cost a new computation.
    if (param.AmbDirOccAsRedGreen) {
        if (cache.LAmbQ < param.LAmbQ) return "LAmbQ has changed";
        if (mood && !RealsAreNearlyEqual(cache.LAmbOccPower, mood->LAmbOccPower, kPowerTolerance))
            return "LAmbOccPower has changed";
        if (mood && !RealsAreNearlyEqual(cache.LDirOccPower, mood->LDirOccPower, kPowerTolerance))
            return "LDirOccPower has changed";
    } else if (cache.LPntQ < param.LPntQ) {
        return "LPntQ has changed";
    }
    if (param.IsHdr && mood && !RealsAreNearlyEqual(cache.MaxHDR, mood->MaxHDR)) return "MaxHDR has changed";
    if (param.IsHdr && param.IsBump && cache.BumpNorm != param.BumpNorm) return "Old BumpNorm";
    if (cache.CompressMode != param.CompressMode) return "CompressMode has changed";
    return {};
}

// Values that are 0 in `grid` are not known, and agree with anything.
CFastString CompareGrid(const SHmsLightMapCacheMap& map, const CHmsLightMapAlloc& grid)
{
    const auto [outsideX, outsideY] = grid.OutsideBlockCount;
    // Columns and rows are compared as a pair, and only if both are known. The outside counts
    // below work in the same way.
    if (grid.Cols && grid.Rows && (grid.Cols != map.BlockPerMapX || grid.Rows != map.BlockPerMapY))
        return "BlockPerMap has changed";
    if (outsideX && outsideY && (outsideX != map.OutsideBlockCountX || outsideY != map.OutsideBlockCountY))
        return "OutsideBlockCount has changed";
    if (grid.UsedBlockCount && grid.UsedBlockCount != map.UsedBlockCount) return "UsedBlockCount has changed";
    return {};
}

CFastString CompareSurface(float stored, const CHmsLightMapAllocT3& allocator)
{
    const float surface = allocator.TotalLmSurfaceMeter;
    // A surface of 0 in the allocator agrees with any stored value. Otherwise a small tolerance
    // remains, because the total is a sum of floats.
    return surface == 0 || RealsAreNearlyEqual(stored, surface, 1e-4f) ? "" : "TotalLmSurfaceMeter has changed";
}

CFastString CompareBlocks(const CHmsLightMapCache& cache, const CHmsLightMapAllocT3& allocator)
{
    // File times count in steps of 100 nanoseconds, so a million of them make a tenth of a second.
    constexpr u64 kTenthOfSecond = 1'000'000;
    if (cache.TotalLmSurfaceMeters.empty()) return "Was using old AllocT3";
    // Sorting the two times first keeps the unsigned subtraction from wrapping around. Unlike in
    // CompareRequest, a stored time that is too new also counts as a change.
    const auto [earlier, later] = std::minmax(cache.TimeWriteMostRecentSolid, allocator.TimeWriteMostRecentSolid);
    if (later - earlier > kTenthOfSecond) return "TimeWriteMostRecentSolid has changed";
    return CompareSurface(cache.TotalLmSurfaceMeters[0], allocator);
}

bool IsNoDifference(const CFastString& difference, CFastString* error)
{
    // `error` is left as it was if there is no difference, so a caller cannot tell success from
    // its content.
    if (error && !difference.empty()) *error = difference;
    return difference.empty();
}

} // namespace

bool CHmsLightMapCache::IsValid(const SHmsLightMapCacheKey& key, EHmsLightMapQuality quality, u64 solidTime,
                                const CHmsLightMapParam* param, CFastString* error) const
{
    // The order matters: each step runs only if those before it found nothing, and later steps
    // rely on the one map that CompareRequest has checked. Without `param`, only the request and
    // the bump convention count.
    CFastString difference = CompareRequest(*this, key, quality, solidTime);
    if (difference.empty() && param) difference = CompareParameters(*this, *param);
    if (difference.empty() && param && param->Alloc) difference = CompareGrid(Maps[0], *param->Alloc);
    if (difference.empty() && param && param->AllocT3) difference = CompareBlocks(*this, *param->AllocT3);
    // At this point Key.Bump equals the requested value, since CompareRequest has passed.
    if (difference.empty() && Key.Bump && BumpDirNotCanFlipU) difference = "BumpDir != CanFlipU";
    return IsNoDifference(difference, error);
}

bool CHmsLightMapCache::IsValidIgnoringBump(SHmsLightMapCacheKey key, EHmsLightMapQuality quality, u64 solidTime,
                                            const CHmsLightMapParam* param, CFastString* error) const
{
    // `key` is a copy, so the caller's key does not change. With the cache's own values in it,
    // both bump comparisons pass, but the check of the bump convention in IsValid still applies.
    key.Bump = Key.Bump;
    key.BumpMode = Key.BumpMode;
    return IsValid(key, quality, solidTime, param, error);
}

bool CHmsLightMapCacheSH::IsValid(const CHmsLightMapAllocT3* allocator, CFastString* error) const
{
    // Without an allocator there is nothing to compare with, so the harmonics count as valid.
    if (!allocator) return true;
    // Compared exactly, because this is a setting that is stored as it is, and not a computed sum
    // like the surface.
    if (allocator->WantedTexelByMeter != WantedTexelByMeter)
        return IsNoDifference("WantedTexelByMeter has changed", error);
    return IsNoDifference(CompareSurface(TotalLmSurfaceMeter, *allocator), error);
}
