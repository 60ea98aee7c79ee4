/*
 * Lists the fields of CFuncDayTime as members and spreads them over chunks that each hold one
 * group of values. Edits of the cloud scales and of the fog count pass through setters that bring
 * them into range. Chunks write to the fields directly, so the fog chunk has to check its count
 * itself. FogMatters has a fixed length, and only its first FogMatterCount entries are stored.
 */
#include "function/day_time.h"

#include "core/archive.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CFuncDayTime) = {
    .ClassId = 0x05045000,
    .Factory = MwNew<CFuncDayTime>,
    .Members = {
        FIELD(HdrSunPower),
        FIELD(HdrSunAtmoUseRgb),
        FIELD(HdrSunAtmo1Power),
        FIELD(HdrSunAtmo1Scale),
        FIELD(HdrSunAtmo1RgbLinear),
        FIELD(HdrSunAtmo2Power),
        FIELD(HdrSunAtmo2Scale),
        FIELD(HdrSunAtmo2RgbLinear),
        FIELD(SunThroughCloudIntens),
        FIELD(CloudsX2minRgbLinear),
        FIELD(CloudsX2minRgbScale, SET(SetCloudsX2minRgbScale)),
        FIELD(CloudsX2maxRgbLinear),
        FIELD(CloudsX2maxRgbScale, SET(SetCloudsX2maxRgbScale)),
        FIELD(CloudsVortex_RgbMinLinear),
        FIELD(CloudsVortex_RgbMaxLinear),
        FIELD(FxSmSelfIllumScaleGamePlay),
        FIELD(FogMatterCount, SET(SetFogMatterCount)),
        FIELD_AS(FogMatterId0, FogMatters[0].Id),
        FIELD_AS(FogMatterDensity0, FogMatters[0].Density),
        FIELD_AS(FogMatterColorLinear0, FogMatters[0].ColorLinear),
        FIELD_AS(FogMatterId1, FogMatters[1].Id),
        FIELD_AS(FogMatterDensity1, FogMatters[1].Density),
        FIELD_AS(FogMatterColorLinear1, FogMatters[1].ColorLinear),
        FIELD_AS(FogMatterId2, FogMatters[2].Id),
        FIELD_AS(FogMatterDensity2, FogMatters[2].Density),
        FIELD_AS(FogMatterColorLinear2, FogMatters[2].ColorLinear),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& day, CClassicArchive& archive) {
            archive.DoReal(&day.HdrSunPower);
            archive.DoReal(&day.HdrSunAtmo1Power);
            archive.DoReal(&day.HdrSunAtmo1Scale);
            archive.DoReal(&day.HdrSunAtmo2Power);
            archive.DoReal(&day.HdrSunAtmo2Scale);
        }},
        {0x001, kSaved, [](Self& day, CClassicArchive& archive) {
            archive.DoBool(&day.HdrSunAtmoUseRgb);
            day.HdrSunAtmo1RgbLinear.Archive(archive);
            day.HdrSunAtmo2RgbLinear.Archive(archive);
        }},
        {0x002, kSaved, [](Self& day, CClassicArchive& archive) { archive.DoReal(&day.SunThroughCloudIntens); }},
        {0x003, kReadOnly, [](Self& day, CClassicArchive& archive) {
            // This chunk holds the same two colours as the start of chunk 0x004 but no scales, so
            // a file with only this one leaves the scales at their default of 1.
            day.CloudsX2minRgbLinear.Archive(archive);
            day.CloudsX2maxRgbLinear.Archive(archive);
        }},
        {0x004, kSaved, [](Self& day, CClassicArchive& archive) {
            day.CloudsX2minRgbLinear.Archive(archive);
            day.CloudsX2maxRgbLinear.Archive(archive);
            archive.DoReal(&day.CloudsX2minRgbScale);
            archive.DoReal(&day.CloudsX2maxRgbScale);
        }},
        {0x005, kSaved, [](Self& day, CClassicArchive& archive) {
            u32 version = 0;
            // If the version is not accepted, the value is not read and the field keeps what it
            // had.
            if (CheckChunkVersion(archive, &version)) archive.DoReal(&day.FxSmSelfIllumScaleGamePlay);
        }},
        {0x006, kSaved, [](Self& day, CClassicArchive& archive) {
            archive.DoNat32(&day.FogMatterCount);
            // The check has to stand before the loop: the array has 3 entries, so a count of 4
            // would lead past its end.
            if (day.FogMatterCount > kMaxFogMatters) archive.ThrowCorrupted("Too many fog matters");
            for (u32 i = 0; i < day.FogMatterCount; ++i) {
                // The Id is archived separately because SFuncFogMatter adds it to SFogMatter,
                // whose inherited Archive knows nothing of it.
                day.FogMatters[i].Id.Archive(archive);
                day.FogMatters[i].Archive(archive);
            }
        }},
        {0x007, kSaved, [](Self& day, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            day.CloudsVortex_RgbMinLinear.Archive(archive);
            day.CloudsVortex_RgbMaxLinear.Archive(archive);
        }},
    },
};
// clang-format on

void CFuncDayTime::SetCloudsX2minRgbScale(float scale) { CloudsX2minRgbScale = std::max(0.f, scale); }
// As 0 is the first argument, a NaN becomes 0 too: std::max returns its first argument when the
// comparison is false.
void CFuncDayTime::SetCloudsX2maxRgbScale(float scale) { CloudsX2maxRgbScale = std::max(0.f, scale); }
// A count of 5 becomes 3. Lowering the count does not clear the entries behind it, so raising it
// again brings their values back.
void CFuncDayTime::SetFogMatterCount(u32 count) { FogMatterCount = std::min(count, kMaxFogMatters); }
