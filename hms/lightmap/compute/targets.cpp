// The render targets of a computation: their sizes, and how their light is read back and compressed.
#include "hms/lightmap/alloc.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/cache/cache_images.h"
#include "hms/lightmap/compute/computation.h"
#include "hms/lightmap/image_math.h"
#include "hms/lightmap/mood.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_array.h"
#include "plug/file/block_compression.h"

#include <algorithm>

namespace {

SHmsAtlasSize Times(SHmsAtlasSize size, u32 factor) { return { size.Width * factor, size.Height * factor }; }

// Without a mood, the largest light that can be shown is taken as 1.
SHmsToneMapping GetToneMapping(const CHmsLightMapParam& param)
{
    return { param.CompressMode, param.UseAltLightColor, param.Mood ? param.Mood->MaxHDR : 1 };
}

} // namespace

// Makes the targets ready for a tile of m_TileSize. m_Targets gets a single bitmap for harmonics,
// the bitmaps of DirTargets with bump, or else the light map alone, and ReadBackAndCompress later
// walks the same list. IsAmbientHeavy must be set before the precision is chosen.
void CHmsLightMapComputation::PrepareTile()
{
    constexpr u32 kHeavy = 3072, kUsualShadow = 2048, kFineShadow = 4096;
    CHmsLightMapParam& param = m_Map.Param;
    const bool isAtHarmonics = m_Map.ShCoefCount != 0;
    const u32 ambientCount = m_Map.UsePeeledIndirect()
                                 ? SHmsLightMapSampling::Of(m_Map.Quality).BounceDirectionCounts[0]
                                 : param.GetAmbientSampleCount(m_Map.Quality);
    param.IsAmbientHeavy = ambientCount > kHeavy;
    m_Targets.clear();
    m_TargetImages.clear();
    m_Drawn.clear();
    if (isAtHarmonics)
        m_Targets = { m_Map.PassBitmaps.ShTargets->Bitmaps[0] }; // one target has room for all coefficients
    else if (param.IsBump && m_Map.DirTargets)
        m_Targets.assign(m_Map.DirTargets->Bitmaps.begin(), m_Map.DirTargets->Bitmaps.end());
    else
        m_Targets = { m_Map.LightMap };
    // A 16-bit float has only 11 significant bits, so small shares get lost when they are added to
    // a large sum. With more than 3072 ambient samples, HDR targets therefore ask for 32-bit
    // floats.
    const SPrecision precision{ .IsFloat = param.IsHdr, .Has32BitFloats = param.IsAmbientHeavy };
    for (BitmapRef& target : m_Targets) SetUpTarget(target, m_TileSize, precision);
    SetUpTarget(m_ResolvedTarget, m_TileSize, precision);
    if (param.AllocT3Sprite && m_Map.PassBitmaps.Sprite && !isAtHarmonics)
        SetUpTarget(m_Map.PassBitmaps.Sprite, Times(param.AllocT3Sprite->Size, kSpriteAtlasesPerSide),
                    { .IsFloat = param.IsHdr });
    SetUpShadows(param.IsHdr ? kFineShadow : kUsualShadow);
    m_Constants.TileSize = m_TileSize;
}

void CHmsLightMapComputation::SetUpTarget(BitmapRef& target, SHmsAtlasSize size, SPrecision precision)
{
    if (!target) target = new CPlugBitmap;
    const SPlugImgLayout wanted{ precision.IsFloat ? EPlugImgFormat::Rgba16F : EPlugImgFormat::Bgra, 4, size.Width,
                                 size.Height };
    // ReadBackAndCompress leaves the targets with images in system memory. The next computation
    // must turn them into render targets again, even if size and format still fit.
    if (!target->Image || target->Image->Layout() != wanted || target->Image->IsInSystemMemory()) {
        if (precision.IsFloat)
            target->InitAsFloatRenderTarget(size.Width, size.Height, 4, false);
        else
            target->InitAsRenderTarget(size.Width, size.Height, true, false);
    }
    target->WantedColorDepth =
        precision.IsFloat && !precision.Has32BitFloats ? CPlugBitmap::kColor16b : CPlugBitmap::kColor32b;
    // Light is computed on a single level. CompressTarget sets the filter and the mip maps of the
    // finished light map.
    target->SetWantMipMapping(false);
    target->MipLevelSkipCountMax = 0;
    target->SetTexFilter(0);
    Check(m_Renderer->CreateTarget(*target));
}

void CHmsLightMapComputation::SetUpShadows(u32 size)
{
    constexpr u32 kUnusedSize = 16, kCubeSize = 1024, kUnusedCubeSize = 8;
    // As long as the targets aren't sized, tiny shadow maps stand in, so that the bitmaps exist
    // but take little memory.
    const u32 side = m_Map.AreTargetsSized ? size : kUnusedSize;
    m_Shadow = m_Map.ShadowMap;
    SetUpTarget(m_Shadow, { side, side });
    if (!m_Map.ShadowMap2) return;
    const u32 edge = m_Map.AreTargetsSized ? kCubeSize : kUnusedCubeSize;
    // SetUpTarget makes flat targets only, so the cube gets its layout here, without pixels.
    const CMwNodRef<CPlugFileImg> cube = new CPlugFileImg;
    cube->SetLayoutAndDropPixels(
        { .Format = EPlugImgFormat::Bgra, .NbComp = 4, .Width = edge, .Height = edge, .Shape = SPlugImgLayout::Cube });
    m_Map.ShadowMap2->SetImage(cube);
    m_Map.ShadowMap2->SetWantMipMapping(false);
    Check(m_Renderer->CreateTarget(*m_Map.ShadowMap2));
}

CMwNodRef<CPlugFileImg> CHmsLightMapComputation::ReadBack(CPlugBitmap& target)
{
    const ImageRef image = new CPlugFileImg;
    // The result is null if the request fails or leaves no pixels in system memory, so callers
    // have to test it.
    return Check(m_Renderer->ReadBack(target, *image)) && image->IsInSystemMemory() ? image : nullptr;
}

// Reads back all targets, then builds the compact form, then compresses. BuildCompactForm needs
// the linear light in m_TargetImages as well as the tone-mapped images in the targets, and
// compression replaces the latter, so it comes last.
void CHmsLightMapComputation::ReadBackAndCompress(bool isWhole)
{
    const CHmsLightMapParam& param = m_Map.Param;
    const bool compresses = isWhole && m_Map.Quality > EHmsLightMapQuality::VeryFast &&
                            m_Map.GetImageKind() != CHmsLightMap::EImageKind::Compact;
    m_TargetImages.clear();
    for (const BitmapRef& target : m_Targets) {
        const ImageRef image = m_TargetImages.emplace_back(ReadBack(*target));
        // The first target that can't be read ends the work, before anything is compressed.
        if (!image) return;
        target->SetImage(HoldsReals(*image) ? ToneMapToRgb8(*image, GetToneMapping(param)) : image);
    }
    // This refers to the same image and doesn't copy it. With HDR and bump, BuildCompactForm then
    // turns it into the scaled sum of the three directions.
    m_LitSceneryImage = m_TargetImages[0];
    if (param.IsHdr && param.IsBump) BuildCompactForm();
    // Empty for the first target and then handed from one to the next, so the order of m_Targets
    // affects the result.
    std::vector<s8> carriedError;
    for (const BitmapRef& target : m_Targets) CompressTarget(*target, compresses, &carriedError);
    // Sprites stay as they are read: they are neither tone-mapped nor compressed.
    if (param.AllocT3Sprite && m_Map.PassBitmaps.Sprite)
        if (const ImageRef sprites = ReadBack(*m_Map.PassBitmaps.Sprite)) {
            m_Map.PassBitmaps.Sprite->SetImage(sprites);
            m_Map.PassBitmaps.Sprite->SetUsage(CPlugBitmap::kFloat);
        }
    m_TargetImages.clear();
}

// The error that compression leaves in a target is added to the next one, so that their sum stays close to the light
// that was computed.
void CHmsLightMapComputation::CompressTarget(CPlugBitmap& target, bool compresses, std::vector<s8>* carriedError)
{
    const u32 mipCount = m_Map.Param.Alloc ? m_Map.Param.Alloc->GetAlignShift() : 1;
    target.SetUsage(CPlugBitmap::kColor);
    target.WantedColorDepth = CPlugBitmap::kColor32b;
    target.SetTexFilter(2);
    target.SetWantMipMapping(compresses || (mipCount > 1 && m_Map.Quality >= EHmsLightMapQuality::Default));
    if (!compresses || !target.Image || target.Image->Layout().Format != EPlugImgFormat::Bgra) return;

    const ImageRef wanted = new CPlugFileImg, compressed = new CPlugFileImg;
    std::vector<u8> pixels = target.Image->Pixels();
    // The sizes differ for the first target, which has no error to take over, and for a target of
    // other dimensions.
    if (carriedError && carriedError->size() == pixels.size())
        for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = u8(std::clamp(pixels[i] + (*carriedError)[i], 0, 255));
    wanted->SetPixels(target.Image->Layout(), std::move(pixels));
    wanted->IsTopFirst = target.Image->IsTopFirst;
    if (!Check(m_Renderer->Compress(*wanted, mipCount, *compressed))) return;
    target.SetImage(compressed);

    CPlugFileImg shown;
    if (!carriedError || !DecodeLevelToBgra(*compressed, 0, shown)) return;
    const u32 nbComp = wanted->Layout().NbComp;
    // Example: the first target wants 100 and shows 97, which carries 3. The next was computed as
    // 50 and so wants 53. If it shows 52, 1 is carried on, and both together show 149 of 150.
    carriedError->assign(wanted->Pixels().size(), 0);
    for (u32 y = 0; y < wanted->Layout().Height; ++y)
        for (u32 x = 0; x < wanted->Layout().Width; ++x)
            for (u32 i = 0; i < nbComp; ++i) {
                // Both images are read through GetPixel, because the decoded one may have another
                // layout. The lowest byte, i = 0, is blue, as in the stored pixels.
                const auto channel = [&](const CPlugFileImg& image) {
                    return int(image.GetPixel(x, y) >> 8 * i & 0xFF);
                };
                (*carriedError)[(size_t(y) * wanted->Layout().Width + x) * nbComp + i] =
                    s8(std::clamp(channel(*wanted) - channel(shown), -128, 127));
            }
}

// Stores the light of all three directions in one image and, where it is needed, the share of each direction in a
// second one.
void CHmsLightMapComputation::BuildCompactForm()
{
    if (m_TargetImages.size() != 3) return;
    const CHmsLightMapParam& param = m_Map.Param;
    CPlugFileImg& sum = *m_TargetImages[0];
    for (size_t i : { 1, 2 }) AddScaled(sum, *m_TargetImages[i], 1);
    // With BumpNorm this gives the mean, otherwise the sum divided by the root of 3. Three
    // directions of 0.6 each become 0.6 or about 1.04.
    ScaleImage(sum, param.BumpNorm ? 0.33333334f : 1 / std::sqrt(3.f));
    m_Map.CompactAvgImage = ToneMapToRgb8(sum, GetToneMapping(param));
    // Cleared first, so that the ratios of an earlier computation don't stay beside a new average.
    m_Map.CompactIntensImage = nullptr;
    const bool hasSmallCache = !m_Map.SmallCacheData.expired() && m_Map.Quality > EHmsLightMapQuality::VeryFast;
    // The ratios are made from the tone-mapped images of all three targets, so this must happen
    // before the targets are replaced below.
    if (m_Map.CompactAvgImage && (hasSmallCache || param.SkipTyTz))
        m_Map.CompactIntensImage = MakeBumpRatios(m_Targets, *m_Map.CompactAvgImage);
    if (!param.SkipTyTz || !m_Map.CompactIntensImage) return;
    // Two images now hold the light of three directions. The third target gives up its image, and
    // taking it off the list keeps CompressTarget from handling it.
    m_Targets[2]->SetGeneratedImage({}, 1, 1);
    m_Targets.resize(2);
    m_Targets[0]->SetImage(m_Map.CompactAvgImage);
    m_Targets[1]->SetImage(m_Map.CompactIntensImage);
}
