/*
 * Registers the three values of a bloom's look for editing and saving, and can set them to a mix
 * of two others.
 */
#include "scene/effects/colour/bloom_data.h"

#include "core/chunk_rows.h"

#include <algorithm>
#include <cmath>

MW_CLASS_TABLE(CSceneFxBloomData) = {
    .ClassId = 0x0A03F000,
    .Factory = MwNew<CSceneFxBloomData>,
    .Members = {
        FIELD(HighInvExponent, .Min = 0, .Max = 1, SET(SetHighInvExponent)),
        FIELD(FakeHdrExponent, .Min = 0, .Max = 1),
        FIELD(FakeHdrMin, .Min = 0, .Max = 1),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.HighInvExponent, it.FakeHdrExponent, it.FakeHdrMin)},
    },
};

// The lower limit is above 0, so passing 0 stores 0.001.
void CSceneFxBloomData::SetHighInvExponent(float value) { HighInvExponent = std::clamp(value, 0.001f, 1.f); }

void CSceneFxBloomData::SetLerp(const CSceneFxBloomData& a, const CSceneFxBloomData& b, float t)
{
    // A t outside 0 to 1 extrapolates, because nothing is clamped here.
    for (float Self::*field : { &Self::HighInvExponent, &Self::FakeHdrExponent, &Self::FakeHdrMin })
        this->*field = std::lerp(a.*field, b.*field, t);
}
