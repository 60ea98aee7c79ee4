/*
 * Runs one light-map computation as a routine that can pause between its steps. ComputeLighting
 * first tries to apply a stored result and ends there if it can; otherwise it places the
 * receivers, renders the map tile by tile, saves it, and adds the SH and light-index passes if
 * they are wanted. The constructor puts the map into its computing state, and the destructor gives
 * up the allocation unless Success was set. Check counts failed steps in the map's
 * RenderErrorCount, and SaveResult stores nothing while that count is not 0.
 */
#include "hms/lightmap/compute/computation.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/text/i18n.h"
#include "hms/item.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/cache/cache_small.h"
#include "hms/lightmap/cache/cache_small_tuning.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/view/viewport.h"
#include "hms/zone.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_array.h"
#include "plug/geometry/visuals/vertex_stream.h"
#include "plug/shading/load_parameters.h"
#include "system/fid.h"

#include <algorithm>

namespace {

CMwNodRef<GxLight> FindSky(const CHmsZoneVPacker* packer)
{
    CHmsZone* const zone = packer ? packer->GetZone() : nullptr;
    // The first ambient light of the zone is taken as the sky. Without a zone or such a light
    // there is no sky.
    if (!zone || zone->CorpusLights[GxLight::Ambient].empty()) return nullptr;
    return zone->CorpusLights[GxLight::Ambient][0]->Light->GetMainGxLight();
}

// IsOutdated compares two such lists as a whole, so an added, removed or reordered static light
// makes them differ. Without a zone the list is empty.
std::vector<const CHmsCorpusLight*> ListStaticLights(const CHmsZoneVPacker* packer)
{
    std::vector<const CHmsCorpusLight*> lights;
    CHmsZone* const zone = packer ? packer->GetZone() : nullptr;
    for (u32 kind = 0; zone && kind < zone->CorpusLights.GetCategoryCount(); ++kind)
        for (const CHmsCorpusLight* light : zone->CorpusLights[kind])
            if (light->Light->UpdateType == CHmsLight::Static) lights.push_back(light);
    return lights;
}

// Gives a surface the sampler for baked light, if the surface was loaded without one because it was in no light map
// then. If the vertices of the surface held the light instead, that light is removed.
void AddLightMapSampler(CPlugTree& node, const CHmsZoneVPacker& packer)
{
    const CMwId name("PreLightGen");
    const CPlugShader* shader = node.GetShader();
    const auto* const vertexLit = shader ? packer.FindShaderCacheEntry(*shader) : nullptr;
    // A shader with a cache entry is the variant for light held in vertices. The load parameters
    // to look at, and the shader to reload, are those of its source.
    if (vertexLit) shader = vertexLit->Source.Get();
    const auto* skip =
        shader && shader->Fid ? shader->Fid->Parameters.GetParam<SPlugGpuParamSkipSampler>(name.Value) : nullptr;
    // Without this parameter, or with it set to false, the sampler was not skipped and the surface
    // needs no new shader.
    if (!skip || !skip->Value) return;
    CSystemFidParameters parameters;
    parameters.SetParam(SPlugGpuParamSkipSampler(name, false));
    const auto variant = ReloadShaderWithParams(*shader, parameters);
    if (!variant) return;
    node.Shader = variant;
    CPlugVisual* const visual = vertexLit ? node.Visual.Get() : nullptr;
    // The second vertex stream is dropped only if it holds the colour and nothing else; any other
    // arrangement of streams stays as it is.
    if (!visual || visual->VertexStreams.size() != 2 ||
        visual->VertexStreams[1]->GetFormat() != VertexFormatBit(EPlugVertexUsage::Color0))
        return;
    visual->VertexStreams.pop_back();
    visual->MarkStructureChanged();
}

} // namespace

// The scoped values for IsComputing and LodCoarseness last as long as this object. IsComputing has
// to be set before the body runs, because the UpdateTime call there depends on it.
CHmsLightMapComputation::CHmsLightMapComputation(CHmsLightMap& map, CHmsLightMapRenderer* renderer,
                                                 const SRequest& request)
    : m_Map(map), m_Renderer(renderer), m_Request(request), m_SceneryStamp(map.SceneryStamp),
      m_StaticLightsAtStart(ListStaticLights(map.ZoneVPacker)), m_Sky(FindSky(map.ZoneVPacker)),
      m_IsComputing(map.IsComputing, true), m_LodCoarseness(CHmsViewport::s_LodCoarseness, 1)
{
    constexpr u32 kTwoSlicesMs = 600;
    // The longer slice is held in an optional, because there may be no command buffer whose
    // setting could be replaced.
    if (CMwCmdBufferCore::s_Instance)
        m_SliceSetting.emplace(CMwCmdBufferCore::s_Instance->SliceSettingMs, kTwoSlicesMs);
    map.YieldOnTimeOut.Restart();
    // While `map` is being computed, this call ignores its arguments, and sets the zone's clock to ComputeTimeSeconds.
    if (map.ZoneVPacker) map.ZoneVPacker->GetZone()->UpdateTime(0, 0);
}

CHmsLightMapComputation::~CHmsLightMapComputation()
{
    // Success stays false whenever ComputeLighting ends early, or if this object goes away while
    // the routine is paused. Receivers may then have places that were not rendered, so the
    // allocation is given up.
    if (!Success) m_Map.ResetAllocation();
    // PrepareReceiverMaterials of the next computation does its work only if it finds this value.
    m_Map.LightingChanged = CHmsLightMap::ELightingChanged::Done;
}

bool CHmsLightMapComputation::IsOutdated() const
{
    return m_SceneryStamp != m_Map.SceneryStamp || m_StaticLightsAtStart != ListStaticLights(m_Map.ZoneVPacker);
}

// Passes the result through, so a caller may stop on failure or go on and just have it counted. A
// failure counts twice: in the map, where it prevents saving, and by its kind in Errors. It needs
// a renderer, which ComputeLighting makes sure of before its first call.
bool CHmsLightMapComputation::Check(bool hasSucceeded)
{
    if (hasSucceeded) return true;
    ++m_Map.YieldOnTimeOut.RenderErrorCount;
    const bool isLost = m_Renderer->GetLastError() == CHmsLightMapRenderer::EError::DeviceLost;
    ++(isLost ? Errors.DeviceLostCount : Errors.OtherErrorCount);
    return false;
}

void CHmsLightMapComputation::SetStep(std::u16string_view text)
{
    if (m_Request.StepText) *m_Request.StepText = CClassicI18n::s_Instance.Translate(text);
}

CMwRoutine CHmsLightMapComputation::ComputeLighting()
{
    if (!m_Map.LightMap || !m_Map.ZoneVPacker || !m_Map.IsRenderReady || m_Map.Receivers.empty()) co_return;
    m_Map.Progress = {};
    PrepareReceiverMaterials();
    // Taken again, because the step before removes corpora and adds them back. Without this, the
    // computation's own changes could make IsOutdated return true.
    m_SceneryStamp = m_Map.SceneryStamp;
    // Comes before the test for a renderer, so a stored result can be applied without one. Only
    // the light index needs to be rendered then.
    if (LoadStored()) {
        if (m_Map.Param.ComputeLightIndex && m_Renderer) co_await ComputeLightIndex();
        Success = true;
        co_return;
    }
    if (!m_Request.AllowCompute || !m_Renderer) {
        ++m_Map.YieldOnTimeOut.RenderErrorCount;
        ++Errors.NoCacheCount;
        co_return;
    }

    m_Map.CacheMode = CHmsLightMap::ECacheMode::Full;
    m_Map.SmallCacheTest = nullptr;
    bool isPlaced = false;
    co_await m_Map.UpdateMapping(nullptr, m_Request.MaxSize, m_Request.StepText, &isPlaced);
    if (!Check(isPlaced)) co_return;
    const CMwNodRef<CHmsLightMapCache> description = new CHmsLightMapCache;
    // Fill copies the rectangles of the receivers, so it has to follow UpdateMapping. Filled
    // before rendering, it describes the inputs that the rendering starts from.
    description->Fill(m_Map.MapKey, m_Map.Param, m_Map.Quality, m_Map.Receivers.CopyListAs<SHmsLightMapReceiver>());
    co_await RenderTiles();
    SaveResult(*description);
    if (m_Map.PassBitmaps.ShTargets && !m_Map.ReceiversFlagged.empty()) co_await ComputeSH();
    if (m_Map.Param.ComputeLightIndex) co_await ComputeLightIndex();
    Success = true;
}

CMwNodRef<CHmsLightMapCache> CHmsLightMapComputation::LoadStored()
{
    CMwNodRef<CHmsLightMapCache> stored;
    // The full cache comes first; the small one is tried only if the request accepts it.
    if (m_Map.IsCacheValid(m_Request.ChecksSolidTimes, m_Map.Quality) && m_Map.LoadCache(m_Request.ChecksSolidTimes))
        stored = m_Map.LoadedCache;
    else if (m_Request.AcceptsSmallCache && m_Map.RestoreFromSmallCache(m_Request.ChecksSolidTimes))
        stored = m_Map.SmallCacheData.lock()->Cache;
    if (!stored || !stored->Mapping.IsUsable()) return nullptr;
    bool isPlaced = false;
    // A single Resume() is enough, because applying a stored mapping never waits for a frame.
    m_Map.UpdateMapping(stored, 0, nullptr, &isPlaced).Resume();
    // If solid times are not checked, the stored result counts even when its mapping could not be
    // placed.
    return isPlaced || !m_Request.ChecksSolidTimes ? stored : nullptr;
}

// Gives new surfaces their sampler for baked light. Surfaces that were loaded after the last computation may lack it.
void CHmsLightMapComputation::PrepareReceiverMaterials()
{
    using enum CHmsLightMap::ELightingChanged;
    if (m_Map.LightingChanged != Done) return;
    // Keeps the changes made here from being recorded as changes of the lighting. The former
    // value, Done, returns at the end of the scope.
    const CScopedValue untracked(m_Map.LightingChanged, Untracked);
    CHmsZoneVPacker& packer = *m_Map.ZoneVPacker;
    for (const auto& receiver : m_Map.Receivers) {
        if (receiver.IsPlaced || !receiver.Solid->GetTree()) continue;
        // The corpus is out of the packer while its shaders and vertex streams change, and is then
        // taken in again with the new ones.
        packer.RemoveCorpus(*receiver.Corpus);
        for (CPlugTree* node : receiver.Solid->GetTree()->GetHierarchy()) AddLightMapSampler(*node, packer);
        packer.AddCorpus(*receiver.Corpus);
    }
}

// Doubles the number of tiles per side until a tile suits the device. Example without a screen: an
// atlas of 4096 x 4096 with 1024 MB needs 16M * 14 bytes + 24 MB = 248 MB, less than half the
// memory, so one tile will do. With 256 MB a tile of 4096 is too large; two per side need 56 + 24
// = 80 MB, less than 128 MB, and 2 is returned.
u32 CHmsLightMapComputation::GetTilesPerSide(SHmsAtlasSize atlas, const CPlugRenderer::SDevice& device,
                                             u64 screenTexelCount)
{
    constexpr u64 kMuchMemory = 600 << 20, kShadowMemory = 24 << 20;
    constexpr u32 kLargeTile = 4096, kMaxByMemory = 4;
    // No tile fits such a device. RenderTiles counts the 0 as an error and renders nothing.
    if (device.MaxTextureSize == 0) return 0;
    for (u32 tilesPerSide = 1;; tilesPerSide *= 2) {
        const u32 width = atlas.Width / tilesPerSide, height = atlas.Height / tilesPerSide;
        if (std::max(width, height) > device.MaxTextureSize) continue;
        const bool isSmall = std::min(width, height) < kLargeTile || device.VideoMemory >= kMuchMemory;
        const u64 needed = u64(width) * height * (12 + 2) + kShadowMemory + screenTexelCount * 16;
        // From 4 tiles per side on, the estimate of the memory no longer matters; otherwise a
        // device with little memory would get ever smaller tiles.
        if (isSmall && (needed < device.VideoMemory / 2 || tilesPerSide >= kMaxByMemory)) return tilesPerSide;
    }
}

CMwRoutine CHmsLightMapComputation::RenderTiles()
{
    const u32 size = m_Map.Param.MapSize;
    const CHmsViewport* const viewport = m_Renderer->GetViewport();
    const u64 screen = viewport ? u64(viewport->GetSize().x) * viewport->GetSize().y : 0;
    // HDR maps and peeled indirect light are rendered in one piece, whatever the texture limit and
    // the memory of the device.
    const bool isWhole = m_Map.Param.IsHdr || m_Map.UsePeeledIndirect();
    const u32 tilesPerSide = isWhole ? 1 : GetTilesPerSide({ size, size }, CPlugRenderer::Get()->GetDevice(), screen);
    if (!Check(tilesPerSide != 0)) co_return;
    const CScopedValue countX(m_Map.TileCountX, tilesPerSide), countY(m_Map.TileCountY, tilesPerSide);
    // The loops below write to the map's fields directly; these two objects put the former values
    // back, also if the routine is ended early.
    const CScopedValue x(m_Map.TileX, 0u), y(m_Map.TileY, 0u);
    m_TileSize = { size / tilesPerSide, size / tilesPerSide };
    for (m_Map.TileY = 0; m_Map.TileY < tilesPerSide; ++m_Map.TileY)
        for (m_Map.TileX = 0; m_Map.TileX < tilesPerSide; ++m_Map.TileX) {
            PrepareTile();
            co_await YieldWhenDue();
            co_await RenderLighting();
            // A single tile already is the whole map. m_TiledImage then stays null, which tells
            // SaveResult that there is nothing to put together.
            if (tilesPerSide > 1) KeepTile();
        }
}

CMwRoutine CHmsLightMapComputation::RenderLighting()
{
    GmBoxAligned receivers;
    const SLightDirect direct = m_Map.PrepareLights(&receivers, ERadius::kDiffuse);
    const bool isPeeled = m_Map.UsePeeledIndirect();
    CollectAllBlocks();
    if (isPeeled && m_Map.Param.PeelPrePassFlag) RenderEmittedLight();
    // Peeled indirect light has no dome pass; its bounces follow after the direct light instead.
    if (!isPeeled) co_await RenderLightAmbientDome(receivers);

    SetStep(u"Direct lighting");
    co_await RenderLightDirect(direct, receivers, ERadius::kDiffuse);
    if (isPeeled) co_await RenderLightIndirectBounces(direct, receivers);

    SetStep(u"Fill gutter");
    // Has to come after the last light and before the read-back, so that the stored image has
    // filled gutters.
    FillGutters();
    SetStep(u"Compress & Save");
    co_await YieldWhenDue();
    // With several tiles, compression is left to SaveResult, which does it once for the joined
    // image.
    ReadBackAndCompress(m_Map.TileCountX == 1);
    ++m_Map.Progress[SHmsLightMapProgress::Saving].Done;
    co_await YieldWhenDue();
}

void CHmsLightMapComputation::FillGutters()
{
    for (size_t i = 0; i < m_Targets.size(); ++i) {
        // m_TargetImages may be shorter than m_Targets or have null entries. Where there is an
        // image, it goes into the target first, so that the gutter is drawn from its texels.
        if (i < m_TargetImages.size() && m_TargetImages[i])
            Check(m_Renderer->WriteBack(*m_Targets[i], *m_TargetImages[i]));
        FillGutter(*m_Targets[i]);
        ++m_Map.Progress[SHmsLightMapProgress::Gutters].Done;
    }
    // The next tile must not write the images of this one into its targets.
    m_TargetImages.clear();
}

void CHmsLightMapComputation::FillGutter(CPlugBitmap& target)
{
    constexpr u32 kGutterTexelCount = 8;
    CollectAllBlocks(); // after the last lamp, `m_Blocks` may hold only the blocks near that lamp
    if (m_Map.ShCoefCount != 0) m_Blocks = PlaceForAllCoefs();
    SDraw draw;
    draw.Target = &target;
    draw.Blocks = m_Blocks;
    draw.GutterTexelCount = kGutterTexelCount;
    Check(m_Renderer->Draw(draw));
}

void CHmsLightMapComputation::KeepTile()
{
    const u32 size = m_Map.Param.MapSize;
    const ImageRef tile = m_Map.LightMap->Image;
    if (!tile || !tile->IsInSystemMemory()) return;
    // Made at full size when the first tile arrives, and then shared by the later ones.
    if (!m_TiledImage) {
        m_TiledImage = new CPlugFileImg;
        m_TiledImage->SetPixels({ EPlugImgFormat::Bgra, 4, size, size }, {});
        m_TiledImage->IsTopFirst = tile->IsTopFirst;
    }
    // With a map of 4096 and two tiles per side, m_TileSize is 2048, and the tile with TileX 1 and
    // TileY 0 goes to (2048, 0).
    m_TiledImage->PasteAt(*tile, m_TileSize.Width * m_Map.TileX, m_TileSize.Height * m_Map.TileY);
}

void CHmsLightMapComputation::SaveResult(CHmsLightMapCache& description)
{
    // After any counted error neither the cache nor the bitmaps of the request are written.
    if (m_Map.YieldOnTimeOut.RenderErrorCount != 0) return;
    if (m_TiledImage) {
        m_Map.LightMap->SetImage(m_TiledImage);
        CompressTarget(*m_Map.LightMap, m_Map.Quality > EHmsLightMapQuality::VeryFast, nullptr);
    }
    for (const BitmapRef& target : { m_Shadow, m_Map.ShadowMap2 })
        if (target) m_Renderer->ReleaseTarget(*target);
    if (!m_Map.SaveCache(CHmsLightMap::EResult::LightMap, &description)) m_Map.CopyShownLightToScratchImage();
    if (m_Request.StepText) m_Request.StepText->clear();
    if (m_Request.Bitmaps) {
        *m_Request.Bitmaps = m_Targets;
        // The sprite goes behind the targets, so the places of the targets in the list do not
        // depend on it.
        if (m_Map.Param.AllocT3Sprite && m_Map.PassBitmaps.Sprite)
            m_Request.Bitmaps->push_back(m_Map.PassBitmaps.Sprite);
    }
}
