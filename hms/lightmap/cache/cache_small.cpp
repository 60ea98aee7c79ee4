/*
 * Keeps light maps as WebP, JPEG and PNG bytes beside a copy of their description, and moves both
 * to and from an archive. SetCache has to run before SetDiffuseWebP, because that setter stores
 * the brightest value of each block in the mapping of the copy, and DecodeDiffuse needs these
 * values to darken the blocks again. Archive reads and writes the current version through the same
 * calls, so their order is the file format. The decoders compare an image with the size stored
 * beside it before they touch a bitmap.
 */
#include "hms/lightmap/cache/cache_small.h"

#include "core/archive_fields.h"
#include "core/compress.h"
#include "core/text/format.h"
#include "hms/lightmap/alloc_t3.h"
#include "hms/lightmap/cache/cache_images.h"
#include "hms/lightmap/param.h"
#include "plug/file/bitmap.h"
#include "plug/file/image_codecs.h"

namespace {

// Each number is the first version that has the feature, so `version < kVersionWithBump` means a
// file without bump data. Archive writes the highest of them.
constexpr u32 kVersionWithSprite = 1, kVersionCompressed = 2, kVersionWithBump = 3, kVersionWithFormat = 4;
constexpr int kCompressionLevel = 9;
// kDiffuseQuality is both what SetDiffuseWebP encodes with and the least that CheckDiffuseFormat
// accepts. If it is raised, caches saved with the former value are refused.
constexpr u32 kDiffuseQuality = 91, kBumpQuality = 40, kLossless = 100;
constexpr SHmsAtlasSize kImageSize{ kSmallLightMapSize, kSmallLightMapSize };

bool Refuse(CFastString* error, CFastString reason)
{
    if (error) *error = std::move(reason);
    return false;
}

SHmsAtlasSize SizeOf(const CPlugFileImg& image) { return { image.Layout().Width, image.Layout().Height }; }

// A null image counts as a failure and empties `bytes`, so no earlier image stays behind under new
// settings. The same happens if EncodeImage returns nothing.
bool Encode(CFastBuffer<u8>& bytes, EImageCodec codec, const CPlugFileImg* image, u32 quality)
{
    const std::vector<u8> encoded = image ? EncodeImage(codec, *image, quality) : std::vector<u8>();
    bytes.assign(encoded.begin(), encoded.end());
    return !bytes.empty();
}

// Returns null for an image of another size than the cache says, because a file may claim anything.
CMwNodRef<CPlugFileImg> DecodeSized(EImageCodec codec, std::span<const u8> bytes, SHmsAtlasSize size)
{
    const CMwNodRef<CPlugFileImg> image = DecodeImage(codec, bytes);
    return image && SizeOf(*image) == size ? image : nullptr;
}

} // namespace

bool SHmsLightMapCacheSmall::IsValid(const SHmsLightMapCacheKey& key, EHmsLightMapQuality quality, u64 solidTime,
                                     const CHmsLightMapParam* param, CFastString* error) const
{
    if (IsEmpty()) return Refuse(error, "empty cache");
    // IsEmpty has to be tested first, because this line dereferences Cache. The bump settings are
    // ignored because SetCache overwrites them in the copied key, so they may differ from those in
    // `key`.
    if (!Cache->IsValidIgnoringBump(key, quality, solidTime, param, error)) return false;
    // SpriteSize is 0 when no sprite image was encoded, so this comparison finds a missing image
    // as well as one of another size.
    if (param && param->AllocT3Sprite && param->AllocT3Sprite->Size != SpriteSize)
        return Refuse(error, "missing or wrong sprite alloc");
    return true;
}

bool SHmsLightMapCacheSmall::CheckDiffuseFormat(CFastString* error) const
{
    const auto refuse = [&](const char* what, u32 wanted, u32 saved) {
        return Refuse(error, Format("%s, we want %u%% (%u%% was saved)", what, wanted, saved));
    };
    if (DiffuseFormat != kNormalisedWebP) return refuse("Diffuse format has changed", kNormalisedWebP, DiffuseFormat);
    if (DiffuseQuality < kDiffuseQuality)
        return refuse("DiffuseWebp quality is not enough", kDiffuseQuality, DiffuseQuality);
    return true;
}

void SHmsLightMapCacheSmall::Archive(CClassicArchive& archive)
{
    // A version that lacks a field leaves it at its default, so nothing of the earlier content may
    // remain.
    if (!archive.IsWriting) *this = {};
    u32 version = kVersionWithFormat;
    if (!CheckChunkVersion(archive, &version)) return;
    // The default is kNormalisedWebP, but files before version 4 do not name their format and have
    // to be decoded as JPEG.
    if (version < kVersionWithFormat) DiffuseFormat = kJpeg;
    // Before version 3 the size was not stored, and DecodeSized refuses an image whose size
    // differs from DiffuseSize.
    if (version < kVersionWithBump) DiffuseSize = kImageSize;
    if (version < kVersionCompressed) return ReadOldUncompressed(archive, version);

    ByteSize = 0;
    // `Cache` describes the images. Without `Cache` the images are of no use, so none are written.
    if (archive.IsWriting && !Cache) return DoFields(archive, u32(0), u32(0));
    archive.DoArray(&Diffuse);
    if (version >= kVersionWithBump) archive.DoArray(&Bump);
    // The zlib block follows only if there is an image. A reader stops here after two zero counts,
    // so a writer must stop too, even if it has a Cache or a Sprite.
    if (Diffuse.empty() && Bump.empty()) return;
    const auto start = archive.Buffer->GetPosition();
    DoZlibBlock(archive, kCompressionLevel, kMaxBlockSize, [&](CClassicArchive& block) { DoZlibPart(block, version); });
    // `start` is taken after both arrays, so the difference is the zlib block alone.
    ByteSize = u32(sizeof version + Diffuse.size() + Bump.size() + (archive.Buffer->GetPosition() - start));
}

// Here the fields stand in the archive without a zlib block. Bump stays empty, so IsValid refuses
// such a cache as empty, although DecodeDiffuse can still decode its JPEG image.
void SHmsLightMapCacheSmall::ReadOldUncompressed(CClassicArchive& archive, u32 version)
{
    constexpr u32 kUsualSizeOfTheRest = 200;
    DoFields(archive, Cache);
    archive.DoArray(&Diffuse);
    DoFields(archive, DiffuseQuality);
    if (version >= kVersionWithSprite) DoSprite(archive);
    ByteSize = u32(Diffuse.size() + Sprite.size()) + kUsualSizeOfTheRest;
}

void SHmsLightMapCacheSmall::DoZlibPart(CClassicArchive& archive, u32 version)
{
    if (!archive.IsWriting) Cache = new CHmsLightMapCache;
    Cache->Archive(archive);
    // If the description has stopped early, the fields after it are not read. Clear also drops
    // Diffuse and Bump, which Archive handled before this block.
    if (archive.HasStoppedInChunk) return Clear();
    DoFields(archive, DiffuseQuality);
    if (version >= kVersionWithBump)
        DoFields(archive, DiffuseSize.Width, DiffuseSize.Height, BumpSize.Width, BumpSize.Height, BumpQuality);
    if (version >= kVersionWithFormat) DoFields(archive, DiffuseFormat);
    DoSprite(archive);
}

void SHmsLightMapCacheSmall::DoSprite(CClassicArchive& archive)
{
    archive.DoArray(&Sprite);
    DoFields(archive, SpriteSize.Width, SpriteSize.Height, SpriteScale);
}

// Leaves the qualities, DiffuseFormat, DiffuseSize, BumpSize and ByteSize as they are. IsEmpty
// goes by Cache and the bytes, and the setters write their own settings again.
void SHmsLightMapCacheSmall::Clear()
{
    Cache = nullptr;
    Diffuse = Bump = Sprite = {};
    SpriteSize = {};
    SpriteScale = 0;
    IsFilled = false;
}

void SHmsLightMapCacheSmall::SetCache(CHmsLightMapCache* cache)
{
    if (!cache) return Clear();
    // The small cache changes the key and the mapping of its description. So it gets a copy, because the description of
    // the full light maps must stay as it is.
    const CMwNodRef<CHmsLightMapCache> copy = new CHmsLightMapCache;
    copy->CopyFromByArchive(*cache);
    // Cache is replaced only once the copy is complete, so `cache` may be the present Cache
    // itself.
    Cache = copy;
    Cache->Key.Bump = true;
    Cache->Key.BumpMode = 1; // BumpMode 1 stands for the compact form
    IsFilled = true;
}

bool SHmsLightMapCacheSmall::SetDiffuseWebP(const CPlugFileImg& image)
{
    IsFilled = true;
    DiffuseFormat = kNormalisedWebP;
    DiffuseQuality = kDiffuseQuality;
    DiffuseSize = kImageSize;
    // Without Cache there is no mapping to hold the brightest values, so the copy is null, and
    // Encode empties Diffuse and fails.
    const CMwNodRef<CPlugFileImg> copy = Cache ? CopyAsSquareBgra(image, kSmallLightMapSize) : nullptr;
    if (copy) NormaliseBlocks(*copy, Cache->Mapping);
    return Encode(Diffuse, EImageCodec::WebP, copy.Get(), DiffuseQuality);
}

bool SHmsLightMapCacheSmall::SetBump(std::span<const CMwNodRef<CPlugBitmap>> targets, const CPlugFileImg& reference)
{
    return SetBumpRatios(MakeBumpRatios(targets, reference).Get());
}

bool SHmsLightMapCacheSmall::SetBumpRatios(const CPlugFileImg* ratios)
{
    IsFilled = true;
    BumpQuality = kBumpQuality;
    BumpSize = kImageSize;
    return Encode(Bump, EImageCodec::Jpeg, ratios, BumpQuality);
}

bool SHmsLightMapCacheSmall::SetSprite(const CPlugFileImg* hdrImage)
{
    const auto [image, scale] = hdrImage ? PackMeanSpriteLight(*hdrImage) : SHmsPackedMeanSpriteLight();
    const bool isEncoded = Encode(Sprite, EImageCodec::Png, image.Get(), kLossless);
    // SpriteSize must be 0 if there is no encoded image, because IsValid tells by this size whether there is one.
    SpriteSize = isEncoded ? SizeOf(*image) : SHmsAtlasSize();
    SpriteScale = scale;
    IsFilled |= isEncoded;
    // A map without sprites is a success that leaves Sprite empty and its size and scale at 0. An
    // image that was given but could not be packed or encoded is a failure.
    return isEncoded || !hdrImage;
}

bool SHmsLightMapCacheSmall::DecodeDiffuse(CPlugBitmap& bitmap) const
{
    if (DiffuseFormat != kNormalisedWebP)
        return ShowImage(bitmap, DecodeSized(EImageCodec::Jpeg, Diffuse, DiffuseSize));
    // The brightest values are in the mapping of Cache, so this format cannot be restored without
    // it. The JPEG images above were not brightened and do without.
    const auto image = Cache ? DecodeSized(EImageCodec::WebP, Diffuse, DiffuseSize) : nullptr;
    if (image) DenormaliseBlocks(*image, Cache->Mapping);
    return ShowImage(bitmap, image);
}

bool SHmsLightMapCacheSmall::DecodeBump(CPlugBitmap& bitmap) const
{
    return ShowImage(bitmap, DecodeSized(EImageCodec::Jpeg, Bump, BumpSize));
}

bool SHmsLightMapCacheSmall::DecodeSprite(CPlugBitmap& bitmap) const
{
    const CMwNodRef<CPlugFileImg> image = DecodeSized(EImageCodec::Png, Sprite, SpriteSize);
    if (!image || !ShowImage(bitmap, UnpackMeanSpriteLight({ image, SpriteScale }))) return false;
    // The usage changes only after the image is in place, so a failed decode leaves the bitmap
    // untouched.
    bitmap.SetUsage(CPlugBitmap::kFloat);
    return true;
}
