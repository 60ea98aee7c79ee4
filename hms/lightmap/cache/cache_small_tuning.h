#pragma once

#include "core/nod.h"
#include "hms/lightmap/mapping.h"

struct SHmsLightMapCacheSmall;

// Helps developers to choose the codecs of small caches: shows a light map as each codec would leave it, and tells the
// sizes of the encoded images.
class CHmsLightMapCacheSmallTest : public CMwNod {
    MW_CLASS(CHmsLightMapCacheSmallTest, CMwNod)

    enum EDiffuse : u32 { kOldDiffuse = 1, kDiffuseCount = 12 };
    enum EBump : u32 { kUsualBump = 1, kBumpCount = 7 };

    void Build(const CPlugFileImg& image, std::span<const CMwNodRef<CPlugBitmap>> targets,
               const CHmsLightMapCache& cache, const SHmsLightMapCacheSmall& small);
    // SelectDiffuse and SelectBump select and show the variant that lies `step` places after the selected one, or
    // before it if `step` is negative. They go no further than to the first and the last variant. They return false if
    // the variant cannot be shown.
    bool SelectDiffuse(s32 step, CPlugBitmap& shown);
    bool SelectBump(s32 step, CPlugBitmap& shown, CPlugBitmap& secondIfNoImage);

    // The sizes of the selected variants; 0 for one that is not encoded yet.
    u32 GetDiffuseByteCount() const;
    u32 GetBumpByteCount() const;

    EDiffuse Diffuse = kOldDiffuse;
    EBump Bump = kUsualBump;
    bool NeedsRefresh = false; // set by SelectDiffuse and SelectBump; no code here clears it

private:
    u32 GetKBytesDiffuse() const;
    u32 GetKBytesBump() const;
    u32 GetKBytesTotal() const;

    SHmsLightMapMapping m_Mapping;
    CMwNodRef<CPlugFileImg> m_Image1k, m_Image2k, m_Ratios;
    std::array<std::vector<u8>, kDiffuseCount> m_Diffuses; // each variant is encoded on its first use
    std::array<std::vector<u8>, kBumpCount> m_Bumps;
};

template <>
inline constexpr SMwEnum EnumOf<CHmsLightMapCacheSmallTest::EDiffuse> = {
    "",
    { "1k_jpg_q80_", "1k_jpg_q85_", "1k_jxr_q85_", "1k_webp_q91_", "1k_webp_q91_v", "1k_webp_q95_", "1k_webp_q98_",
      "1k_jpg_q90_", "1k_jxr_q90_", "1k_jxr_q100_", "2k_jpg_q85_", "2k_jxr_q85_" }
};
template <>
inline constexpr SMwEnum EnumOf<CHmsLightMapCacheSmallTest::EBump> = {
    "",
    { "Int_1k_jpg_q0", "Int_1k_jpg_q40", "Int_1k_jxr_q40", "Int_1k_jpg_q65", "Int_1k_jpg_q80", "Int_1k_jxr_q80",
      "Int_1k_jxr_q100" }
};
