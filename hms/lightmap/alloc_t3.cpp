#include "hms/lightmap/alloc_t3.h"

#include "core/gm/gm_real.h"
#include "core/gm/gm_rect_pack_tree.h"
#include "core/radix_sort.h"
#include "plug/geometry/pre_light.h"

#include <algorithm>
#include <bit>
#include <cfloat>

namespace {

using SBlocks = std::span<const SHmsLightMapBlock>;
using SPlaces = std::vector<SRectPackTree<u32>::SRect>; // one rectangle for each block

constexpr u32 kBorder = 1; // in texels, around each surface, so that filtering takes no light from its neighbours
constexpr u32 kSmallestSide = 2 * kBorder + 2;
constexpr u32 kLargestSide = 0x8000; // stored places have 16 bits

u32 WholeTexels(float texels) { return u32(std::nearbyint(ClampReal(texels - 0.5f, 0, 2 * kLargestSide))); }

std::vector<u32> LargestFirst(const CFastRadixSort& sorter) { return { sorter.Ranks.rbegin(), sorter.Ranks.rend() }; }

// Sorts the blocks by z, then y, then x, then area. This order decides between blocks of equal size.
CFastRadixSort SortByPosition(SBlocks blocks)
{
    CFastRadixSort sorter;
    std::vector<float> keys(blocks.size());
    std::ranges::transform(blocks, keys.begin(), &SHmsLightMapBlock::GetArea);
    sorter.SortReals(keys);
    for (u32 axis = 0; axis < 3; ++axis) {
        std::ranges::transform(blocks, keys.begin(), [axis](const auto& block) { return block.Position[axis]; });
        sorter.SortReals(keys);
    }
    return sorter;
}

// Returns the size of a block's rectangle in the light map, measured in metres of the scene, and smaller for a lower
// density. Returns 0 if the block has no valid area.
GmVec2 GetExtent(const SHmsLightMapBlock& block, EHmsLightMapSet set)
{
    if (!block.PreLight) return {};
    const GmVec2 extent = block.GetSolidUvRect(set).GetSize() * (block.PreLight->UnitsPerUv * block.Density / 255);
    return extent.x > 0 && extent.y > 0 && IsRealValid(extent.x * extent.y) ? extent : GmVec2();
}

bool HasRoomFor(size_t blockCount, SHmsAtlasSize atlas)
{
    return std::max(atlas.Width, atlas.Height) <= kLargestSide &&
           blockCount <= u64(atlas.Width / kSmallestSide) * (atlas.Height / kSmallestSide);
}

// Returns the size of an atlas that is square, or twice as high as wide. Its number of texels is a power of two, and
// larger than `texelCount` only if `blockCount` blocks of the smallest size would not fit otherwise.
SHmsAtlasSize GetAtlasFor(float texelCount, size_t blockCount)
{
    const u32 side = std::clamp(WholeTexels(std::sqrt(texelCount)), 1u, kLargestSide);
    u32 power = u32(std::bit_width(side * side)) - 1;
    const auto atlas = [&]() -> SHmsAtlasSize { return { 1u << power / 2, 1u << (power + 1) / 2 }; };
    while (!HasRoomFor(blockCount, atlas()) && atlas().Width < kLargestSide) ++power;
    return atlas();
}

u32 GetAttemptLimit(EHmsLightMapQuality quality)
{
    constexpr u32 kLimits[] = { 1, 3, 6, 8, 10 };
    return kLimits[u32(quality <= EHmsLightMapQuality::Ultra ? quality : EHmsLightMapQuality::Default)];
}

// Returns the side of a block, an even number of texels. `withOwed` is the side that would also make up for the texels
// that the blocks before have lost by rounding. Rounds up only if the result does not exceed `withOwed`.
u32 GetSide(float wanted, float withOwed)
{
    u32 side = WholeTexels(wanted);
    const u32 most = WholeTexels(withOwed);
    if (side < most) ++side;
    if (side % 2 != 0) side = side < most ? side + 1 : side - 1;
    return std::max(side, kSmallestSide);
}

// The surfaces of the blocks. AllocateWithScale tries to pack them at one density after another.
struct SSurfaces {
    SSurfaces(SBlocks blocks, EHmsLightMapSet set, CFastRadixSort& sorter)
    {
        std::vector<float> areas;
        for (const SHmsLightMapBlock& block : blocks) {
            const GmVec2 extent = Extents.emplace_back(GetExtent(block, set));
            areas.push_back(extent.x * extent.y);
        }
        sorter.SortReals(areas);
        for (u32 i : sorter.Ranks) TotalArea += areas[i];
        Order = LargestFirst(sorter);
    }

    // Returns the factor by which `density` (in texels per square metre) must be multiplied so that the largest block
    // fits into the atlas. Returns 1 if the block fits already.
    float GetHighestShare(float density, SHmsAtlasSize atlas) const
    {
        const GmVec2 texels = Extents[Order[0]] * std::sqrt(density);
        const float excess = std::max({ texels.x / float(atlas.Width), texels.y / float(atlas.Height), 1.f });
        return 1 / (excess * excess);
    }

    std::optional<SPlaces> TryPack(float texelByMeter, SHmsAtlasSize atlas) const
    {
        SRectPackTree<u32> tree(atlas.Width, atlas.Height, 0, kSmallestSide - 1);
        SPlaces places(Extents.size());
        float owed = 0;
        for (u32 i : Order) {
            const GmVec2 extent = Extents[i];
            const auto sidesFor = [&](float texelCount) {
                const float area = extent.x * extent.y;
                return area > 0 && texelCount > 0 ? extent * std::sqrt(texelCount / area) : GmVec2();
            };
            const float wanted = (texelByMeter * extent.x) * (texelByMeter * extent.y);
            const GmVec2 sides = sidesFor(wanted), withOwed = sidesFor(wanted + owed);
            const auto place = tree.Add(GetSide(sides.x, withOwed.x), GetSide(sides.y, withOwed.y));
            if (!place) return std::nullopt;
            places[i] = *place;
            owed = owed + wanted - float(place->Width) * float(place->Height);
        }
        return places;
    }

    std::vector<GmVec2> Extents;
    std::vector<u32> Order;
    float TotalArea = 0;
};

std::optional<SPlaces> TryPackFixed(std::span<const SHmsAtlasSize> sizes, std::span<const u32> order, u32 side)
{
    SRectPackTree<u32> tree(side, side);
    SPlaces places(sizes.size());
    for (u32 i : order) {
        const auto place = tree.Add(sizes[i].Width, sizes[i].Height);
        if (!place) return std::nullopt;
        places[i] = *place;
    }
    return places;
}

// Returns the transform onto `place`, from the middle of its first texel to the middle of its last one.
GmScaleOffset2 GetSpriteTransform(const SRectPackTree<u32>::SRect& place, float side)
{
    const auto scale = [side](u32 texels) { return float(texels - 1) / side; };
    const auto offset = [side](u32 start) { return (float(start) + 0.5f) / side; };
    return { { scale(place.Width), scale(place.Height) }, { offset(place.X), offset(place.Y) } };
}

} // namespace

CMwRoutine CHmsLightMapAllocT3::AllocateBlocks(std::vector<SHmsLightMapBlock> blocks, SRequest request,
                                               SHmsYieldOnTimeOut& slice)
{
    *this = { .IsAllocated = blocks.empty(),
              .Size = { request.MapSize, request.MapSize },
              .WantedTexelByMeter = request.WantedTexelByMeter };
    if (blocks.empty()) co_return;
    for (const SHmsLightMapBlock& block : blocks)
        if (block.PreLight) TimeWriteMostRecentSolid = std::max(TimeWriteMostRecentSolid, block.SolidImportTime);

    CFastRadixSort sorter = SortByPosition(blocks);
    if (request.Mode == EMode::FixedBlockSizes)
        AllocateFixedSizeBlocks(blocks, sorter);
    else
        co_await AllocateWithScale(blocks, sorter, request, slice);
}

bool CHmsLightMapAllocT3::AllocateBlocksSync(std::vector<SHmsLightMapBlock> blocks, const SRequest& request)
{
    SHmsYieldOnTimeOut slice{ .IsSafeMode = true };
    AllocateBlocks(std::move(blocks), request, slice).Resume();
    return IsAllocated;
}

CMwRoutine CHmsLightMapAllocT3::AllocateWithScale(SBlocks blocks, CFastRadixSort& sorter, SRequest request,
                                                  SHmsYieldOnTimeOut& slice)
{
    const bool isSizedByDensity = request.Mode == EMode::WantedDensity;
    const EHmsLightMapSet set = isSizedByDensity ? EHmsLightMapSet::Second : EHmsLightMapSet::First;
    const SSurfaces surfaces(blocks, set, sorter);
    TotalLmSurfaceMeter = surfaces.TotalArea;
    if (isSizedByDensity)
        Size = GetAtlasFor(TotalLmSurfaceMeter * (WantedTexelByMeter * WantedTexelByMeter), blocks.size());
    if (!HasRoomFor(blocks.size(), Size)) co_return;

    // The density, in texels per square metre, that would fill the atlas without a gap. The search below tries
    // fractions of this density.
    float gapless = float(Size.Width) * float(Size.Height) / TotalLmSurfaceMeter;
    if (!IsRealValid(gapless)) gapless = 0;
    float low = surfaces.GetHighestShare(gapless, Size), high = low;
    u32 attempts = 0;
    std::optional<SPlaces> best;
    // This loop always ends, because `low` falls to 0 at last. All blocks then have the smallest size, and HasRoomFor
    // has found that there is room for these.
    for (; !best; ++attempts) {
        co_await slice.YieldWhenDue();
        high = low;
        low = high > FLT_MIN ? high * 0.9f : 0;
        best = surfaces.TryPack(std::sqrt(low * gapless), Size);
    }
    for (; attempts < GetAttemptLimit(request.Quality); ++attempts) {
        co_await slice.YieldWhenDue();
        const float middle = (low + high) / 2;
        std::optional<SPlaces> places = surfaces.TryPack(std::sqrt(middle * gapless), Size);
        (places ? low : high) = middle;
        if (places) best = std::move(places);
    }

    TexelByMeter = std::sqrt(low * gapless);
    for (size_t i = 0; i < blocks.size(); ++i) {
        const auto& place = (*best)[i];
        CHmsSolidVisCst_Static& constants = *blocks[i].Constants;
        constants.LightMapRect = { s32(place.X + kBorder), s32(place.Y + kBorder), place.Width - 2 * kBorder,
                                   place.Height - 2 * kBorder };
        constants.SetLightMapTransformFromRect(Size, blocks[i].GetSolidUvRect(set), set);
    }
    IsAllocated = true;
}

void CHmsLightMapAllocT3::AllocateFixedSizeBlocks(SBlocks blocks, CFastRadixSort& sorter)
{
    std::vector<SHmsAtlasSize> sizes(blocks.size());
    std::vector<u32> areas(blocks.size());
    u64 totalArea = 0;
    u32 longest = 0;
    for (size_t i = 0; i < blocks.size(); ++i) {
        if (const SPlugPreLight* light = blocks[i].PreLight)
            sizes[i] = { light->SpriteBlockWidth, light->SpriteBlockHeight };
        totalArea += areas[i] = sizes[i].Width * sizes[i].Height;
        longest = std::max({ longest, sizes[i].Width, sizes[i].Height });
    }
    sorter.SortNat32(areas);
    std::vector<u32> order = LargestFirst(sorter);
    while (!order.empty() && areas[order.back()] == 0) order.pop_back(); // blocks without an area need no place

    const u32 tightest = WholeTexels(std::sqrt(float(totalArea) + 0.5f) * 1.01f) + 1;
    for (u32 side = std::max(tightest, longest); side <= kLargestSide && !IsAllocated; ++side) {
        const std::optional<SPlaces> places = TryPackFixed(sizes, order, side);
        if (!places) continue;
        for (u32 i : order) blocks[i].Constants->SetAllocTransform(GetSpriteTransform((*places)[i], float(side)));
        Size = { side, side };
        IsAllocated = true;
    }
}
