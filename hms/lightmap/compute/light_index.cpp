// Computes the light indexes: which lamps reach each texel of the atlas, and the place, colour and reach of each lamp.
// From these, shaders compute the light of the lamps anew for each pixel.
#include "core/gm/gm_real.h"
#include "gx/light_spot.h"
#include "hms/lightmap/alloc.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/compute/computation.h"
#include "hms/lightmap/light_lists.h"
#include "hms/packer/zone_vpacker.h"
#include "hms/zone.h"
#include "plug/file/bitmap.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr u32 kListUsage = 18, kMaxLights = 65535, kMaxPerRow = 256;

// Copies the texels byte by byte into a new image. T must be a plain type, and the texels must
// match the layout in size and order. The bitmap is marked as changed last, after its image and
// usage are set.
template <class T> void Show(CPlugBitmap& bitmap, SPlugImgLayout layout, const std::vector<T>& texels, u32 usage)
{
    std::vector<u8> pixels(texels.size() * sizeof(T));
    std::memcpy(pixels.data(), texels.data(), pixels.size());
    const CMwNodRef<CPlugFileImg> image = new CPlugFileImg;
    image->SetPixels(layout, std::move(pixels));
    bitmap.SetImage(image);
    bitmap.Flags.IsImageFromFile = false;
    bitmap.Usage = usage;
    bitmap.SetChanged();
}

} // namespace

// Fills the maps with neutral values for a zone without lamps: all bytes 255 in map 1, zeros in
// the others. Map 0 stays untouched. Nothing happens unless maps 1 to 3 exist, while the maps
// after them are optional.
void CHmsLightMap::PrepareLightIndexMaps()
{
    if (!LightIndexMaps[1] || !LightIndexMaps[2] || !LightIndexMaps[3]) return;
    for (u32 i = 1; i < LightIndexMaps.size(); ++i) {
        if (!LightIndexMaps[i]) continue;
        SPlugImgLayout layout{ EPlugImgFormat::Bgra, i == 2 ? 1u : 2u, 1, 1 };
        // An existing image keeps its size and format; the tiny layout above serves maps that have
        // none.
        if (LightIndexMaps[i]->Image && LightIndexMaps[i]->Image->Layout().IsValid())
            layout = LightIndexMaps[i]->Image->Layout();
        // Set before ByteCount is asked for, so that the bytes cover the one level that is stored.
        layout.MipCount = 1;
        Show(*LightIndexMaps[i], layout, std::vector<u8>(layout.ByteCount(), i == 1 ? 255 : 0),
             i == 3 ? kListUsage : LightIndexMaps[i]->Usage);
    }
}

// Renders each lamp alone into map 0, which serves as a scratch target here, and packs the
// strengths of four lamps at a time into the channels of one image. The lists built from these
// replace the contents of map 0 at the end.
CMwRoutine CHmsLightMapComputation::ComputeLightIndex()
{
    CHmsLightMapParam& param = m_Map.Param;
    CHmsZone& zone = *m_Map.ZoneVPacker->GetZone();
    if (!m_Map.AreLightIndexMapsComplete() ||
        (zone.CorpusLights[GxLight::Spot].empty() && zone.CorpusLights[GxLight::Ball].empty())) {
        m_Map.PrepareLightIndexMaps();
        co_return;
    }
    // The lamps are rendered without bump images and sprites, as just their strength per texel
    // matters. All three settings return to their former values at every exit.
    const CScopedValue isBump(param.IsBump, false);
    const CScopedValue sprites(param.AllocT3Sprite, std::unique_ptr<CHmsLightMapAllocT3>());
    const CScopedValue pass(m_Pass, u32(kPassWeightsOnly));
    SetStep(u"Light indexes");
    m_TileSize = { param.Alloc->Width, param.Alloc->Height };
    m_Constants.TileSize = m_TileSize;
    m_Targets = { m_Map.LightIndexMaps[0] };
    SetUpTarget(m_Targets[0], m_TileSize);
    SetUpTarget(m_ResolvedTarget, m_TileSize);
    SetUpShadows(2048);
    BitmapRef weights;
    SetUpTarget(weights, m_TileSize);
    CHmsLightLists lists(m_TileSize.Width, m_TileSize.Height);
    co_await YieldWhenDue();

    GmBoxAligned receivers;
    SLightDirect direct = m_Map.PrepareLights(&receivers, ERadius::kIndex);
    // Spots come first, then balls. The position in this vector is the lamp's number in both the
    // lists and the parameter maps, so the two must use the same order.
    std::vector<SLight> lights = direct.Spots;
    lights.insert(lights.end(), direct.Balls.begin(), direct.Balls.end());
    lights.resize(std::min(lights.size(), size_t(kMaxLights)));
    if (lights.empty()) {
        m_Map.PrepareLightIndexMaps();
        co_return;
    }
    for (u32 i = 0; i < lights.size(); ++i) {
        m_Drawn.erase(m_Targets[0].Get());
        const bool isSpot = i < direct.Spots.size();
        if (isSpot)
            co_await RenderLightSpotMulti(lights[i], receivers, ERadius::kIndex);
        else
            co_await RenderLightBallMulti(lights[i], receivers, ERadius::kIndex);
        // A lamp that reaches no block draws nothing. Without this, the target would still show
        // the lamp before it.
        ClearUnlessDrawn(*m_Targets[0]);
        m_Drawn.erase(weights.Get());
        // The first lamp of a group writes all four channels, which also wipes the former group;
        // the others write one channel each, with masks 2, 4 and 8.
        DrawImage(*weights, m_Targets[0], EHmsImageProgram::LightWeights, i % 4 == 0 ? 0xF : 1 << i % 4);
        // Read back after the fourth lamp of a group or the very last one. With 6 lamps, i = 3
        // adds 4 lamps from number 0, and i = 5 adds 2 from number 4.
        if (i % 4 != 3 && i + 1 != lights.size()) continue;
        if (const ImageRef strengths = ReadBack(*weights)) lists.AddLights(*strengths, i / 4 * 4, i % 4 + 1);
        co_await YieldWhenDue();
    }
    WriteLightLists(lists);
    WriteLightParameters(lights);
}

// Map 3 becomes a volume with one slice per page of lists; the first three maps take their images
// as the lists built them.
void CHmsLightMapComputation::WriteLightLists(const CHmsLightLists& lists)
{
    const CHmsLightLists::SPacked result = lists.Build();
    auto& maps = m_Map.LightIndexMaps;
    for (const auto& [index, image] :
         { std::pair(0, result.Strengths), { 1, result.Places }, { 2, result.PageNumbers } }) {
        maps[index]->SetImage(image);
        maps[index]->Flags.IsImageFromFile = false;
        maps[index]->SetUsage(CPlugBitmap::kColor);
        maps[index]->SetChanged();
    }
    constexpr u32 kSize = CHmsLightLists::kEntriesPerPageSide;
    Show(*maps[3], { EPlugImgFormat::Bgra, 2, kSize, kSize, result.PageCount, 1, SPlugImgLayout::Volume }, result.Lists,
         kListUsage);
}

void CHmsLightMapComputation::WriteLightParameters(std::span<const SLight> lights)
{
    using SHalves = std::array<u16, 4>;
    // Needs at least one lamp, or the next line divides by zero; the caller returns early without
    // lamps. With 300 lamps the width is 256 and the height (300 + 255) / 256 = 2.
    const u32 count = u32(lights.size()), width = std::min(count, kMaxPerRow);
    const u32 height = (count + width - 1) / width;
    // The last row may be partly unused: 300 lamps leave 212 of 512 texels with these filler
    // values.
    std::vector<GmVec4> positions(size_t(width) * height, { 0, 0, 0, 0.1f });
    const size_t size = positions.size();
    const auto toHalves = [](const GmVec4& v) -> SHalves {
        return { FloatToHalf(v.x), FloatToHalf(v.y), FloatToHalf(v.z), FloatToHalf(v.w) };
    };
    // Three slices of the same size, one after another: colour, attenuation, and the axis of the
    // spot. Lamp i has its values at i, size + i and 2 * size + i.
    std::vector<SHalves> values(3 * size, toHalves({ 1, 0, 0, 0 }));
    std::fill(values.begin() + ptrdiff_t(2 * size), values.end(), SHalves());
    for (u32 i = 0; i < count; ++i) {
        const auto& light = static_cast<const GxLightBall&>(*lights[i].Light);
        const GmIso4& location = lights[i].Location;
        // The lower limit keeps a radius of zero from causing a division by zero.
        const float radius = std::max(CHmsCorpusLight::GetRadius(light, ERadius::kIndex), 1e-5f);
        positions[i] = { location.Transl.x, location.Transl.y, location.Transl.z, 1 / radius };
        const bool isSpot = light.GetLightKind() == GxLight::Spot;
        const auto cone =
            isSpot ? SHmsLightConstants::OfSpot(static_cast<const GxLightSpot&>(light), location, {}, ERadius::kIndex)
                   : SHmsLightConstants();
        const GmColor& color = light.Color;
        const float k = light.Intensity;
        // The fourth value is 0 for a ball, so a spot must never have 0 there. An outer angle of
        // 180 degrees has the cosine 0 and is raised to 1 / 255.
        values[i] =
            toHalves({ color.r * k, color.g * k, color.b * k, isSpot ? std::max(cone.ConeBias, 1 / 255.f) : 0 });
        values[size + i] = toHalves(light.ComputeHyperAttenuation(1, GxLightBall::kIndex));
        // Stored with its sign turned, so the axis points back towards the lamp. A ball keeps the
        // zeros set above.
        if (isSpot) values[2 * size + i] = toHalves({ -cone.Dir.x, -cone.Dir.y, -cone.Dir.z, cone.ConeScale });
    }
    Show(*m_Map.LightIndexMaps[4], { EPlugImgFormat::Rgba32F, 4, width, height }, positions, CPlugBitmap::kFloat);
    Show(*m_Map.LightIndexMaps[5], { EPlugImgFormat::Rgba16F, 4, width, height, 3, 1, SPlugImgLayout::Volume }, values,
         CPlugBitmap::kFloat);
}
