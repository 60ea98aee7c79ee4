/*
 * Encodes a light map and its bump ratios with a range of codecs and qualities, and shows the
 * decoded result so that loss and size can be compared. Build has to run first: it makes the
 * square source images and empties the encoded variants. SelectDiffuse and SelectBump then move
 * the selection, encode the variant from those sources if its bytes are missing, and decode the
 * bytes into the shown bitmap. The size getters read the same byte arrays, so they give 0 until
 * the selected variant has been encoded.
 */
#include "hms/lightmap/cache/cache_small_tuning.h"

#include "hms/lightmap/cache/cache_images.h"
#include "hms/lightmap/cache/cache_small.h"
#include "plug/file/bitmap.h"
#include "plug/file/image_codecs.h"

#include <algorithm>

MW_CLASS_TABLE(CHmsLightMapCacheSmallTest) = {
    .ClassId = 0x06030000,
    .Members = {
        FIELD(Diffuse),
        FIELD(Bump),
        VALUE(u32, KBytesDiffuse, .Access = kRead, GET(GetKBytesDiffuse)),
        VALUE(u32, KBytesBump, .Access = kRead, GET(GetKBytesBump)),
        VALUE(u32, KBytesTotal, .Access = kRead, GET(GetKBytesTotal)),
    },
};

namespace {

using enum EImageCodec;

struct SVariant {
    EImageCodec Codec;
    u32 Quality; // 0: the variant has no image
    bool Is2k = false, IsNormalised = false;
};
// The variants, in the order of EDiffuse and of EBump.
// clang-format off
constexpr SVariant kDiffuses[CHmsLightMapCacheSmallTest::kDiffuseCount] = {
    { Jpeg, 80 }, { Jpeg, 85 }, { JpegXr, 85 },
    { WebP, 91 }, { .Codec = WebP, .Quality = 91, .IsNormalised = true }, { WebP, 95 }, { WebP, 98 },
    { Jpeg, 90 }, { JpegXr, 90 }, { JpegXr, 100 },
    { .Codec = Jpeg, .Quality = 85, .Is2k = true }, { .Codec = JpegXr, .Quality = 85, .Is2k = true },
};
constexpr SVariant kBumps[CHmsLightMapCacheSmallTest::kBumpCount] = {
    { Jpeg, 0 }, { Jpeg, 40 }, { JpegXr, 40 }, { Jpeg, 65 }, { Jpeg, 80 }, { JpegXr, 80 }, { JpegXr, 100 },
};
// clang-format on

u32 Stepped(u32 index, s32 step, u32 count) { return u32(std::clamp<s64>(s64(index) + step, 0, count - 1)); }
// Rounds up: 1 byte and 1024 bytes both count as 1, 1025 bytes as 2.
u32 ToKBytes(u32 bytes) { return (bytes + 1023) / 1024; }

} // namespace

void CHmsLightMapCacheSmallTest::Build(const CPlugFileImg& image, std::span<const CMwNodRef<CPlugBitmap>> targets,
                                       const CHmsLightMapCache& cache, const SHmsLightMapCacheSmall& small)
{
    m_Mapping = cache.Mapping;
    m_Image1k = CopyAsSquareBgra(image, kSmallLightMapSize);
    m_Image2k = CopyAsSquareBgra(image, 2 * kSmallLightMapSize);
    m_Ratios = m_Image1k ? MakeBumpRatios(targets, *m_Image1k) : nullptr;
    // Bytes encoded from the former image must not be shown for the new one. The selection itself
    // stays as it was.
    m_Diffuses = {};
    m_Bumps = {};

    const CHmsLightMapCache* const stored = small.Cache.Get();
    // The image of a small cache stands in for kOldDiffuse only if it belongs to the same
    // challenge, size and quality. It must also be a JPEG, because SelectDiffuse decodes this slot
    // with the Jpeg codec. Otherwise the slot stays empty and is encoded on first use.
    if (stored && stored->Key.ChallengeJointId == cache.Key.ChallengeJointId && stored->MapSize == cache.MapSize &&
        stored->Quality == cache.Quality && small.DiffuseFormat == SHmsLightMapCacheSmall::kJpeg)
        m_Diffuses[kOldDiffuse] = small.Diffuse;
}

bool CHmsLightMapCacheSmallTest::SelectDiffuse(s32 step, CPlugBitmap& shown)
{
    Diffuse = EDiffuse(Stepped(Diffuse, step, kDiffuseCount));
    NeedsRefresh = true;
    const SVariant& variant = kDiffuses[Diffuse];
    std::vector<u8>& bytes = m_Diffuses[Diffuse];
    if (bytes.empty() && m_Image1k) {
        CMwNodRef<CPlugFileImg> source = variant.Is2k ? m_Image2k : m_Image1k;
        if (variant.IsNormalised) {
            // Works on a copy, because m_Image1k is also the source of the variants that are not
            // normalised.
            source = CopyAsSquareBgra(*source, kSmallLightMapSize);
            NormaliseBlocks(*source, m_Mapping);
        }
        bytes = EncodeImage(variant.Codec, *source, variant.Quality);
    }
    // Decodes even what was encoded just now, so that the shown image has the losses of the codec.
    const CMwNodRef<CPlugFileImg> image = DecodeImage(variant.Codec, bytes);
    if (image && variant.IsNormalised) DenormaliseBlocks(*image, m_Mapping);
    return ShowImage(shown, image);
}

bool CHmsLightMapCacheSmallTest::SelectBump(s32 step, CPlugBitmap& shown, CPlugBitmap& secondIfNoImage)
{
    Bump = EBump(Stepped(Bump, step, kBumpCount));
    NeedsRefresh = true;
    const SVariant& variant = kBumps[Bump];
    std::vector<u8>& bytes = m_Bumps[Bump];
    if (bytes.empty() && m_Ratios && variant.Quality != 0)
        bytes = EncodeImage(variant.Codec, *m_Ratios, variant.Quality);
    if (!bytes.empty()) return ShowImage(shown, DecodeImage(variant.Codec, bytes));

    constexpr float kEvenShare = 1.f / 3;
    for (CPlugBitmap* bitmap : { &shown, &secondIfNoImage })
        bitmap->SetGeneratedImage({ kEvenShare, kEvenShare, kEvenShare, kEvenShare }, 1, 1);
    // True for the variant that has no image by design. For the others, coming here means that
    // there were no ratios or that encoding gave no bytes.
    return variant.Quality == 0;
}

u32 CHmsLightMapCacheSmallTest::GetDiffuseByteCount() const
{
    // `Diffuse` is a public field, so it may hold a value outside the array.
    return Diffuse < kDiffuseCount ? u32(m_Diffuses[Diffuse].size()) : 0;
}

u32 CHmsLightMapCacheSmallTest::GetBumpByteCount() const { return Bump < kBumpCount ? u32(m_Bumps[Bump].size()) : 0; }

u32 CHmsLightMapCacheSmallTest::GetKBytesDiffuse() const { return ToKBytes(GetDiffuseByteCount()); }
u32 CHmsLightMapCacheSmallTest::GetKBytesBump() const { return ToKBytes(GetBumpByteCount()); }
// Rounds the sum once, so the total can be less than the two parts together: 1 byte and 1 byte
// show as 1 and 1, but total 1.
u32 CHmsLightMapCacheSmallTest::GetKBytesTotal() const { return ToKBytes(GetDiffuseByteCount() + GetBumpByteCount()); }
