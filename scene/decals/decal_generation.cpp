#include "scene/decals/decal_generation.h"

#include "hms/item.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/zone.h"

#include <algorithm>
#include <chrono>

namespace {

// The objects of the scenery. If two of these lists differ, the scenery has changed. The lists keep removed objects
// alive, because a new object at the same address would look like the old one.
using Corpora = std::vector<CMwNodRef<CHmsCorpus>>;

Corpora GetScenery(CHmsZone& zone)
{
    const std::vector<CHmsCorpus*> corpora = zone.GetStaticCorpora();
    return { corpora.begin(), corpora.end() };
}

void PrepareSurfaces(CHmsZone& zone)
{
    if (zone.GetVertexPacker()) zone.GetVertexPacker()->BuildSurfaces();
}

bool CanCarryDecals(const CHmsItem& item)
{
    return item.Flags.IsVisionStatic && !item.Flags.IsBackground && item.Groups.IsVisible && item.GetSolid() &&
           (item.DecalDensity || item.DecalSetMask);
}

// If the generator has found no light for a decal, gives it the light of the nearest surface within kSearchDistance.
void FindLight(CHmsZone& zone, std::span<SDecalDrawItem> decals)
{
    constexpr float kSearchDistance = 0.1f;
    constexpr std::array<u16, 2> kUnset = { 0xFFFF, 0xFFFF };
    if (!zone.GetVertexPacker()) return;
    for (SDecalDrawItem& decal : decals) {
        GmVec2 lightMapUv;
        if (decal.LightMapUv == kUnset &&
            zone.GetVertexPacker()->FindNearestSurface(&lightMapUv, decal.Position, kSearchDistance))
            decal.LightMapUv = PackDecalUv(lightMapUv);
    }
}

} // namespace

CMwRoutine CreateBitmapsDecalsLayer(CMwNodRef<CHmsZone> zone, FDecalGenerator generator, GmVec3 blockSize,
                                    SGeneratedDecals& decals)
{
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::milliseconds kSlice(300);
    Corpora scenery = GetScenery(*zone);
    PrepareSurfaces(*zone);
    Clock::time_point start = Clock::now();
    decals = {};
    for (size_t i = 0; i < scenery.size(); ++i) {
        if (Clock::now() - start >= kSlice) {
            co_await NextFrame();
            start = Clock::now();
            if (Corpora now = GetScenery(*zone); now != scenery) {
                scenery = std::move(now);
                PrepareSurfaces(*zone);
                decals = {};
                i = size_t(-1);
                continue;
            }
        }
        CHmsCorpus& corpus = *scenery[i];
        if (!corpus.Item || !CanCarryDecals(*corpus.Item)) continue;
        const GmScaleOffset2 lightMap =
            corpus.VisCst ? corpus.VisCst->GetLightMapTransform().value_or(GmScaleOffset2()) : GmScaleOffset2();
        const size_t first = decals.Decals3d.size();
        generator({ *corpus.Item->GetSolid(), corpus.Location, lightMap, float(corpus.Item->DecalDensity) / 255,
                    corpus.Item->DecalSetMask, blockSize },
                  decals);
        FindLight(*zone, std::span(decals.Decals3d).subspan(first));
    }
}
