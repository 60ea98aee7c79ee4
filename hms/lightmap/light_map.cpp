/*
 * Decides whether baked light can be used and computed, keeps track of the corpora that receive
 * it, and reports on the stored result. The checks build on each other: the player's settings and
 * the device come first, then the renderer's abilities, then the map's key and the sample counts.
 * AddReceiver and RemoveReceiver maintain three lists of receivers, and LightingChanged decides
 * whether a change in the scenery also drops the link to the stored light. The remaining methods
 * read the shown image and describe the size and formats of the cache in use.
 */
#include "hms/lightmap/light_map.h"

#include "core/gm/gm_real.h"
#include "core/text/format.h"
#include "hms/corpus.h"
#include "hms/item.h"
#include "hms/lightmap/alloc.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/cache/cache_small.h"
#include "hms/lightmap/cache/cache_small_tuning.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/solid_hms_data.h"
#include "plug/renderer.h"
#include "plug/shading/device_level.h"
#include "plug/shading/material.h"
#include "system/config/config_display.h"
#include "system/fid.h"
#include "system/fid_parameters.h"

#include <algorithm>

namespace {

constexpr u32 kLevel = 3; // the first generation of devices that computes light maps

bool IsDeviceRecent() { return SPlugDeviceLevel::GetCurrent().Major >= kLevel; }

// Returns for how many blocks of the light map a solid counts: one for each of its tiles, or one in all if it was
// prepared for baked light without being cut into tiles.
u32 CountBlocks(const CPlugSolid& solid) { return std::max(solid.PreLightGenTileCountU, solid.PreLight ? 1u : 0u); }

// Returns whether a model uses the material "Warp", like the ground around a map. Materials have no name but that of
// their file.
bool UsesWarpMaterial(CPlugTree& root)
{
    return std::ranges::any_of(root.GetHierarchy(), [](const CPlugTree* node) {
        return node->Material && node->Material->Fid && node->Material->Fid->GetMaster().FileName.starts_with(u"Warp.");
    });
}

// A value past the end gets the last name. The enum needs at least one name.
template <class Enum> const char* NameOf(Enum value)
{
    const auto& names = EnumOf<Enum>.Values;
    return names.begin()[std::min<size_t>(value, names.size() - 1)];
}

// Rounds up, so 1025 bytes count as 2. The sum is formed in 64 bits because it could overflow 32
// bits near 4 GB.
u32 KBytes(u32 byteCount) { return u32((u64(byteCount) + 1023) / 1024); }

} // namespace

CHmsLightMap::CHmsLightMap() { Param.Alloc = new CHmsLightMapAlloc; }

EHmsLightMapQuality CHmsLightMap::QualityFromConfig()
{
    if (!s_Display) return EHmsLightMapQuality::Default;
    // The setting LightMapQuality begins with "None", which EHmsLightMapQuality lacks, and has no "Ultra".
    const u32 quality = s_Display->LightMapQuality - 1;
    // "None" is 0, and 0 - 1 wraps round to the greatest u32. It fails this comparison and so ends
    // up as VeryFast, like other values out of range.
    return quality <= u32(EHmsLightMapQuality::High) ? EHmsLightMapQuality(quality) : EHmsLightMapQuality::VeryFast;
}

bool CHmsLightMap::IsDisplayLightMapEnabled() { return GetDisplayCaps(true).IsEnabled && IsDeviceRecent(); }

CHmsLightMap::SDisplayCaps CHmsLightMap::GetDisplayCaps(bool isWanted)
{
    constexpr u32 kHighQuality = 3;
    // IsEnabled says nothing about the device. Callers have to check IsDeviceRecent() themselves.
    return { .IsEnabled = isWanted && s_Display && s_Display->LightMapQuality != 0,
             .HasLightIndex = s_Display && s_Display->LightMapLightIndex,
             .IsLowQuality = !IsDeviceRecent() || SPlugDeviceLevel::GetCurrent().Quality < kHighQuality };
}

void CHmsLightMap::ApplyDisplayLoadParameters(CSystemFidParameters& parameters, const SHmsLightMapCacheKey& key)
{
    if (!IsDeviceRecent()) return;
    const auto set = [&](const char* name, bool value) {
        parameters.SetParam(CSystemFidParameters::SParam_Id(CMwId(name), value));
    };
    // A key without a map counts as not wanted, so all baked light is skipped when loading. The
    // parameters name what to leave out, hence the negation of HasLightIndex.
    if (const SDisplayCaps caps = GetDisplayCaps(key.ChallengeJointId != 0); caps.IsEnabled) {
        set("Skip_LightIndex", !caps.HasLightIndex);
        set("Skip_PreLightGenTyTz", caps.IsLowQuality);
    } else {
        set("Skip_PreLightGen", true);
        set("Skip_LightFromMap", true);
    }
}

bool CHmsLightMap::CanUseLevel(u32 level, bool needsExtraCaps)
{
    using Renderer = CPlugRenderer;
    if (!Renderer::Get()) return false;
    // Lower levels need nothing but a renderer, and higher ones are refused. Only level 3 itself
    // depends on the abilities below.
    if (level != kLevel) return level < kLevel;
    const u32 caps = Renderer::Get()->GetDevice().Caps;
    // Either kind of shadow is enough for `needsExtraCaps`.
    return caps & Renderer::kLightMaps &&
           (!needsExtraCaps || caps & (Renderer::kDepthShadows | Renderer::kFilteredShadows));
}

bool CHmsLightMap::CanComputeOnDevice(const CHmsZone* zone) const
{
    // GetLevel() returns 3 only for HDR parameters, so light maps without HDR are never computed.
    return GetLevel() >= kLevel && CanUseLevel(GetLevel(), false) && (ZoneVPacker || zone) &&
           IsDisplayLightMapEnabled();
}

// Without a zone as argument, ZoneVPacker has to be set.
bool CHmsLightMap::IsComputeAllowed() const { return AreTargetsSized && CanComputeOnDevice(nullptr); }

bool CHmsLightMap::IsReadyToCompute(u32 count) const
{
    constexpr u32 kFewestSamples = 12;
    const bool knowsMap =
        MapKey.ChallengeJointId != 0 && MapKey.IdCollection != CMwId() && MapKey.IdDecoration != CMwId();
    // The scarcer kind of sample decides. With LDirQ at 64 and LAmbQ at 8, a computation by day is
    // refused, because 8 < 12. At night LPntQ counts in place of LAmbQ.
    const u32 sampleCount = std::min(Param.LDirQ, Param.IsNight ? Param.LPntQ : Param.LAmbQ);
    return IsComputeAllowed() && CacheProvider && CacheRoot && knowsMap && count >= 1 && sampleCount >= kFewestSamples;
}

bool CHmsLightMap::GetComputeTime(u32* sceneTimeMs) const
{
    // `sceneTimeMs` is left untouched when nothing is being computed. A time of 0 seconds is
    // reported as 1 ms.
    if (IsComputing) *sceneTimeMs = std::max(Param.ComputeTimeSeconds * 1000, 1u);
    return IsComputing;
}

void CHmsLightMap::AddReceiver(CHmsCorpus& corpus)
{
    constexpr u32 kWarpBlockCount = 6 * 10;
    // Counts even while changes are untracked, so this line has to stay in front of the early
    // returns.
    ++SceneryStamp;
    if (LightingChanged == ELightingChanged::Untracked) return;
    if (LightingChanged == ELightingChanged::Done) DropCacheLink();
    CPlugTree* const root = corpus.Item->GetTree();
    if (!root) return;
    CPlugSolid& solid = *corpus.Item->GetSolid();
    // The data belongs to the solid, so corpora that share a solid also share it, and only the
    // first one creates it.
    if (!solid.LightMappedMesh) solid.LightMappedMesh = std::make_unique<CPlugSolid_HmsData>(solid);

    GmBoxAligned box = root->BBox;
    // An empty box is left as it is, and the last line of this method keeps such receivers out of
    // ReceiversFlagged.
    if (!box.IsEmpty()) box.Transform(corpus.Location);
    // Points into the solid, so the solid's PreLight must not be replaced while a list still holds
    // the receiver.
    const SPlugPreLight* const preLight = solid.PreLight ? &*solid.PreLight : nullptr;
    const SHmsLightMapBlock block = { { &corpus.GetVisCst(), preLight, box.Center },
                                      corpus.Item->LightMapDensity,
                                      solid.ImportTime };
    CHmsLightMapReceivers::SReceiver receiver = { block, &corpus, &solid, box };
    const bool lightsSprites = PassBitmaps.Sprite && PassBitmaps.SpritePositions && PassBitmaps.SpriteExtents;
    // The receiver goes into this list before its block count and IsOuterGround are set, so the
    // entry here has the defaults for both.
    if (lightsSprites && preLight && preLight->SpriteBlockWidth != 0 && preLight->SpriteBlockHeight != 0)
        ReceiversSecond.Add(receiver);

    const u32 blockCount = CountBlocks(solid);
    if (blockCount == 0) return;
    // A ground that was cut into several tiles keeps its own count. Only one with a single block
    // is raised to 60.
    receiver.IsOuterGround = blockCount == 1 && UsesWarpMaterial(*root);
    receiver.BlockCount = receiver.IsOuterGround ? kWarpBlockCount : blockCount;
    Receivers.Add(receiver);
    if (PassBitmaps.ShTargets && !box.IsEmpty()) ReceiversFlagged.Add(receiver);
}

void CHmsLightMap::RemoveReceiver(CHmsCorpus& corpus)
{
    ++SceneryStamp;
    if (LightingChanged == ELightingChanged::Untracked) return;
    if (LightingChanged == ELightingChanged::Done) DropCacheLink();
    // AddReceiver picks the lists by the state of the solid and of PassBitmaps at that time, so
    // all three are searched now.
    for (CHmsLightMapReceivers* list : { &ReceiversSecond, &ReceiversFlagged, &Receivers }) list->Remove(corpus);
}

bool CHmsLightMap::CanLight(const CHmsCorpus& corpus) const
{
    const CPlugSolid* const solid = corpus.Item->GetSolid();
    // Uses the same count as AddReceiver, so a solid that would get no blocks is refused here,
    // too.
    return solid && CountBlocks(*solid) != 0;
}

std::optional<u32> CHmsLightMap::SampleImage(GmVec2 uv) const
{
    const CPlugFileImg* const image = ScratchImage.Get();
    if (!image || !image->IsInSystemMemory() || image->Layout().Format != EPlugImgFormat::Bgra) return std::nullopt;
    // A coordinate of 1 would lie one texel too far: with 4 texels, 0.5 gives 2, but 1 gives 4,
    // which is lowered to 3.
    const auto texelAt = [](float at, u32 size) { return std::min(u32(ClampReal(at, 0, 1) * float(size)), size - 1); };
    const u32 height = image->Layout().Height, y = texelAt(uv.y, height);
    // v = 0 is the bottom row. If the image begins with its top row, v = 0 in an image of 4 rows
    // reads row 3.
    return image->GetPixel(texelAt(uv.x, image->Layout().Width), image->IsTopFirst ? height - 1 - y : y);
}

u64 CHmsLightMap::GetMostRecentSolidTime(bool checksSolidTimes) const
{
    // Stays 0 if the times are not to be checked or if there are no receivers.
    u64 time = 0;
    if (checksSolidTimes)
        for (const auto& receiver : Receivers) time = std::max(time, receiver.SolidImportTime);
    return time;
}

void CHmsLightMap::ResetAllocation()
{
    // Param.Alloc is kept and emptied, while the other allocations are dropped, which also makes
    // GetTexelDensity() return 0.
    Param.Alloc->Init(0, 2048);
    Param.AllocT3 = nullptr;
    Param.AllocT3SH = nullptr;
    Param.AllocT3Sprite = nullptr;
}

float CHmsLightMap::GetTexelDensity() const { return Param.AllocT3 ? Param.AllocT3->TexelByMeter : 0; }

CHmsLightMap::SCacheSize CHmsLightMap::GetCacheByteSize() const
{
    if (CacheMode == ECacheMode::Full) return { .Total = ContainerByteSize };
    SCacheSize size;
    if (const auto small = SmallCacheData.lock()) {
        size.Diffuse = u32(small->Diffuse.size());
        size.Bump = u32(small->Bump.size());
        // The small cache only gets its ByteSize when it is saved or loaded.
        size.Other = small->ByteSize - std::min(small->ByteSize, size.Diffuse + size.Bump);
    }
    // The test replaces only the sizes of the images. Other still comes from the small cache.
    if (SmallCacheTest) {
        size.Diffuse = SmallCacheTest->GetDiffuseByteCount();
        size.Bump = SmallCacheTest->GetBumpByteCount();
    }
    size.Total = size.Diffuse + size.Bump + size.Other;
    return size;
}

CHmsLightMap::SCacheTexts CHmsLightMap::DescribeCache() const
{
    const SCacheSize size = GetCacheByteSize();
    SCacheTexts texts = { Format("Lightmap: %016lX", MapKey.ChallengeJointId), "Local_2k",
                          Format("%u KBytes", KBytes(size.Total)) };
    if (CacheMode == ECacheMode::Small) {
        using Test = CHmsLightMapCacheSmallTest;
        texts.Formats =
            Format("Diff_%s   Bump_%s", NameOf(SmallCacheTest ? SmallCacheTest->Diffuse : Test::kOldDiffuse),
                   NameOf(SmallCacheTest ? SmallCacheTest->Bump : Test::kUsualBump));
    }
    // Each part is rounded up by itself, so the parts may exceed the total: three parts of 100
    // bytes read "1 KBytes = 1 + 1 + 1".
    if (size.Bump != 0)
        texts.Size += Format(" = %u + %u + %u", KBytes(size.Diffuse), KBytes(size.Bump), KBytes(size.Other));
    return texts;
}
