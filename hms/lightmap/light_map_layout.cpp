// Where the receivers of a light map lie in its atlases.
#include "core/text/i18n.h"
#include "hms/lightmap/alloc.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/light_map.h"
#include "hms/lightmap/probe_partition.h"
#include "hms/lightmap/sprite_maps.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/zone.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_gen.h"

#include <cstring>

// Gives the receivers of a light map their rectangles, taken from the mapping of a cache where
// that is usable and otherwise from a fresh allocation that may wait between steps. The same
// routine then lays out the sprite blocks, rebuilds the image of probe positions and last lets the
// vertex packer refresh its texture coordinates, which depend on the new rectangles. The blocks
// for spherical harmonics have an allocator of their own and are laid out by a separate
// synchronous call. Both calls set Param.MapSize, so the later one decides it.
CMwRoutine CHmsLightMap::UpdateMapping(CMwNodRef<CHmsLightMapCache> cache, u32 mapSize, CFastStringInt* stepText,
                                       bool* result)
{
    *result = false;
    if (!LightMap || !ZoneVPacker || !IsRenderReady || Receivers.empty()) co_return;
    if (stepText) *stepText = CClassicI18n::s_Instance.Translate(u"Update mapping");
    // The size in the cache wins even when its mapping is not usable, so a fresh layout then has
    // that size too.
    Param.MapSize = cache ? cache->MapSize : mapSize;

    // Keeps the receivers alive while the layout waits and then writes to them, even if their corpora leave meanwhile.
    const auto receivers = Receivers.CopyListAs<CHmsLightMapReceivers::SReceiver>();
    if (cache && cache->Mapping.IsUsable()) {
        *result = cache->Mapping.Apply(std::vector<SHmsLightMapReceiver>(receivers.begin(), receivers.end()));
    } else {
        if (!Param.AllocT3) Param.AllocT3 = std::make_unique<CHmsLightMapAllocT3>();
        co_await Param.AllocT3->AllocateBlocks({ receivers.begin(), receivers.end() },
                                               { .Quality = Quality, .MapSize = Param.MapSize }, YieldOnTimeOut);
        *result = Param.AllocT3->IsAllocated;
        Param.Alloc->Init(0, Param.MapSize);
    }
    // Receivers count as placed only after a success; a routine that is dropped while it waits
    // never gets this far.
    if (*result)
        for (const auto& receiver : receivers) Receivers.MarkPlaced(*receiver.Corpus);
    PlaceSprites();
    BuildProbeInput();
    // Tested again because the pointer may have been cleared while the routine waited.
    if (ZoneVPacker) ZoneVPacker->UpdateLightMapUVs();
}

void CHmsLightMap::PlaceSprites()
{
    // Cleared first, so that a light map without sprite blocks, or a failed allocation, keeps no
    // old layout.
    Param.AllocT3Sprite = nullptr;
    if (ReceiversSecond.empty()) return;
    auto allocator = std::make_unique<CHmsLightMapAllocT3>();
    if (!allocator->AllocateBlocksSync(ReceiversSecond.CopyListAs<SHmsLightMapBlock>(),
                                       { .Mode = CHmsLightMapAllocT3::EMode::FixedBlockSizes, .Quality = Quality }))
        return;
    Param.AllocT3Sprite = std::move(allocator);
    if (PassBitmaps.SpritePositions && PassBitmaps.SpriteExtents)
        BuildSpritePointMaps(Param.AllocT3Sprite->Size, ReceiversSecond, *PassBitmaps.SpritePositions,
                             *PassBitmaps.SpriteExtents);
}

void CHmsLightMap::LayoutShBlocks(const CHmsLightMapCache* cacheForMapSize, u32 mapSize)
{
    if (!PassBitmaps.ShTargets || !ZoneVPacker || !IsRenderReady) return;
    Param.MapSize = cacheForMapSize ? cacheForMapSize->MapSize : mapSize;
    if (!Param.AllocT3SH) Param.AllocT3SH = std::make_unique<CHmsLightMapAllocT3>();
    Param.AllocT3SH->AllocateBlocksSync(ReceiversFlagged.CopyListAs<SHmsLightMapBlock>(),
                                        { .Mode = CHmsLightMapAllocT3::EMode::WantedDensity,
                                          .Quality = Quality,
                                          .MapSize = Param.MapSize,
                                          .WantedTexelByMeter = Param.WantedTexelByMeter });
    ZoneVPacker->UpdateLightMapUVs();
}

// Writes the position of each probe into a texel of ProbeInput, an image that is nearly square.
void CHmsLightMap::BuildProbeInput()
{
    // The sign of w tells an empty texel from one with a probe, whose w is tiny but positive.
    constexpr GmVec4 kNoProbe = { 0, 0, 0, -1e20f };
    constexpr float kProbeSize = 1e-20f;
    ProbeInput = nullptr;
    if (!UsePeeledIndirect() || !ZoneVPacker || !ZoneVPacker->GetZone()) return;
    const auto& probes = ZoneVPacker->GetZone()->GetLightProbePartition().Probes;
    // Without probes the root below would be taken of -0.5.
    if (probes.empty()) return;
    // Rounds the root of the count up to a whole number: 5 probes give sqrt(4.5) + 0.5 = 2.62, so
    // the width is 3, and as 3 * 2 texels hold them the height is 2. With 7 probes the width is 3
    // again, but 6 texels are too few and the height becomes 3.
    const u32 width = u32(std::nearbyint(std::sqrt(float(probes.size()) - 0.5f) + 0.5f));
    const u32 height = u64(width) * (width - 1) < probes.size() ? width : width - 1;
    std::vector<GmVec4> texels(size_t(width) * height, kNoProbe);
    for (size_t i = 0; i < probes.size(); ++i) {
        const GmVec3& position = probes[i].Position;
        texels[i] = { position.x, position.y, position.z, kProbeSize };
    }
    std::vector<u8> pixels(texels.size() * sizeof(GmVec4));
    std::memcpy(pixels.data(), texels.data(), pixels.size());
    ProbeInput = new CPlugBitmap;
    CPlugFileGen& image = ProbeInput->InitAsGenerated(width, height, EPlugImgFormat::Rgba32F, 4);
    image.SetPixels(SPlugImgLayout(image.Layout()), std::move(pixels));
}
