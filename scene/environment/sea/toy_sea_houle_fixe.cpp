/*
 * Lays a height texture once over an upright rectangle, without the turning, scrolling and tiling
 * of the base class. The base class's sampling calls both overrides here, so a point outside the
 * rectangle gets height 0 and foam 1.
 */
#include "scene/environment/sea/toy_sea_houle_fixe.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_real.h"

// clang-format off
MW_CLASS_TABLE(CSceneToySeaHouleFixe) = {
    .ClassId = 0x0A10D000,
    .Factory = MwNew<CSceneToySeaHouleFixe>,
    .Members = {
        FIELD(CoefFoam),
        FIELD(ExposantFoam),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.m_Min, it.m_Max, it.m_Size, it.CoefFoam, it.ExposantFoam)},
    },
};
// clang-format on

void CSceneToySeaHouleFixe::SetRect(const GmVec2& min, const GmVec2& max)
{
    m_Min = min;
    m_Max = max;
    m_Size = max - min;
}

bool CSceneToySeaHouleFixe::FindTexels(GmVec2 point, STexels* texels) const
{
    const bool isInside = m_Min.x <= point.x && point.x <= m_Max.x && m_Min.y <= point.y && point.y <= m_Max.y;
    // An empty rectangle is refused before the divisions by its size.
    if (!isInside || !(m_Size.x > 0 && m_Size.y > 0)) return false;
    const auto find = [](float share, u32 count, u32* texel, u32* next, float* between) {
        // `share` is above 1 for some points if a file holds an m_Size that is smaller than m_Max - m_Min.
        const float at = ClampReal(share, 0, 1) * float(count);
        *texel = std::min(u32(at), count - 1);
        *next = std::min(*texel + 1, count - 1);
        *between = std::min(at - float(*texel), 1.f);
    };
    // Nothing wraps: at the far edge with 64 texels, `at` is 64, both texels become 63 and the
    // last texel is used alone.
    find((point.x - m_Min.x) / m_Size.x, Image->Width, &texels->Left, &texels->Right, &texels->X);
    find((point.y - m_Min.y) / m_Size.y, Image->Height, &texels->Bottom, &texels->Top, &texels->Z);
    return true;
}

float CSceneToySeaHouleFixe::GetFoam(float sample) const
{
    // Both branches meet at 1. With the default values, 1.5 gives 0.5 * 0.5 * 5 + 1 = 2.25.
    return sample > 1 ? std::pow(sample - 1, ExposantFoam) * CoefFoam + 1 : sample;
}
