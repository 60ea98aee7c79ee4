// The light of the scenery as spherical harmonics. The receivers of this light have an atlas of their own. The target
// holds this atlas nine times, once for each coefficient.
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/compute/computation.h"
#include "hms/lightmap/image_math.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_array.h"

// The direct light and the bounce light are both rendered into m_Targets[0], so the first is read
// back before the second is drawn, and the sum is written back at the end. The routine gives up
// early when there is no target or no atlas for the receivers.
CMwRoutine CHmsLightMapComputation::ComputeSH()
{
    if (m_Request.StepText) *m_Request.StepText = u"LightSH";
    const auto& targets = m_Map.PassBitmaps.ShTargets->Bitmaps;
    if (targets.empty() || !targets[0]) co_return;
    m_Map.LayoutShBlocks(nullptr, m_Map.Param.MapSize);
    if (!m_Map.Param.AllocT3SH || !m_Map.Param.AllocT3SH->IsAllocated) co_return;
    const SHmsAtlasSize atlas = m_Map.Param.AllocT3SH->Size;
    const bool isPeeled = m_Map.UsePeeledIndirect() && m_LitSceneryImage;
    // While this count is not zero, PrepareLights, InitSamples and the peeling code take their
    // branches for harmonics. The question whether to peel is settled before that.
    const CScopedValue coefCount(m_Map.ShCoefCount, kCoefCount);
    // With 3 cells per side, an atlas of 64 x 32 texels gives a tile of 192 x 96.
    m_TileSize = { atlas.Width * kCellsPerSide, atlas.Height * kCellsPerSide };
    m_Constants.ShAtlas = atlas;
    m_Constants.ShCoefCount = kCoefCount;
    m_Constants.ShWindowKind = m_Map.Param.ShWindowKind;
    PrepareTile();
    co_await YieldWhenDue();

    GmBoxAligned receivers;
    const SLightDirect direct = m_Map.PrepareLights(&receivers, ERadius::kDiffuse);
    co_await RenderLightDirect(direct, receivers, ERadius::kDiffuse);
    if (isPeeled) {
        const ImageRef light = ReadBack(*m_Targets[0]);
        co_await YieldWhenDue();
        SetUpPeeling();
        // UsePeeledIndirect has checked that this list is not empty, so index 0 exists.
        MakeBounceDirections(SHmsLightMapSampling::Of(m_Map.Quality).BounceDirectionCounts[0]);
        BitmapRef& source = m_Map.PassBitmaps.BounceSource;
        SetUpTarget(source, { m_LitSceneryImage->Layout().Width, m_LitSceneryImage->Layout().Height },
                    { .IsFloat = true });
        SetUpTarget(m_Map.PassBitmaps.PeeledLighting, atlas, { .IsFloat = true });
        Check(m_Renderer->WriteBack(*source, *m_LitSceneryImage));
        co_await RenderLightIndirectDome(receivers);
        const ImageRef bounces = ReadBack(*m_Targets[0]);
        co_await YieldWhenDue();
        if (light && bounces) AddBounce(*light, *bounces, {});
        // Runs even if the bounces could not be read back, so the direct light then replaces what
        // the dome left in the target.
        if (light) Check(m_Renderer->WriteBack(*m_Targets[0], *light));
    }
    FillGutter(*m_Targets[0]);
    ++m_Map.Progress[SHmsLightMapProgress::Gutters].Done;
    if (const ImageRef image = ReadBack(*m_Targets[0])) m_Targets[0]->SetImage(image);
    m_Map.SaveCache(CHmsLightMap::EResult::Harmonics);
    if (m_Request.Bitmaps) m_Request.Bitmaps->push_back(m_Targets[0]);
    // The pass constants take their sizes and scales for harmonics while this is not zero, so
    // later passes need it cleared.
    m_Constants.ShCoefCount = 0;
    co_await YieldWhenDue();
}
