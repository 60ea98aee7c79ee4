/*
 * Describes how a weather is edited, stored and read in all its file forms. Saved chunks each hold
 * one group of fields, while the read-only ones accept older layouts through the ReadOld helpers,
 * which also fill fields those layouts lack. OnArchiveRead then brings the result into a usable
 * state: colours within range, clouds present, cloud images set. The sea's values are either read
 * from chunks or taken from the shader of MaterialSea0.
 */
#include "function/weather.h"

#include "core/archive.h"
#include "core/gm/gm_real.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"
#include "plug/shading/shader_pass.h"

// clang-format off
MW_CLASS_TABLE(CFuncWeather) = {
    .ClassId = 0x05034000,
    .Factory = MwNew<CFuncWeather>,
    .Members = {
        NODE(FuncClouds, CFuncClouds),
        NODE(MaterialSky_Night, CPlugMaterial),
        NODE(MaterialSky_SunRise, CPlugMaterial),
        NODE(MaterialSky_Day, CPlugMaterial),
        NODE(MaterialSky_SunFall, CPlugMaterial),
        NODE(MaterialSea0, CPlugMaterial),
        NODE(MaterialSea1, CPlugMaterial),
        NODE(ImageLightAmb, CPlugFileImg),
        NODE(ImageLightDirSun, CPlugFileImg),
        NODE(ImageLightDirMoon, CPlugFileImg),
        NODE(ImageLightDirDblSided, CPlugFileImg),
        NODE(BitmapFlareSun, CPlugBitmap),
        FIELD(FlareAngularSizeSun),
        NODE(BitmapFlareMoon, CPlugBitmap),
        FIELD(FlareAngularSizeMoon),
        NODE(BitmapSkyGradV, CPlugBitmap),
        NODE(ImageFogColor, CPlugFileImg),
        NODE(ImageSeaColor, CPlugFileImg),
        NODE(BitmapRainFid, CPlugBitmap),
        NODE(SceneFxFid, CMwNod),
        FIELD(CameraFarZ),
        VALUE(bool, FogByVertex, GET(GetFogByVertex), SET(SetFogByVertex)),
        FIELD_AS(FogRGB, Fog.Color),
        VALUE(EGxFogFormula, FogFormula, GET(GetFogFormula), SET(SetFogFormula)),
        VALUE(EGxFogSpace, FogSpace, GET(GetFogSpace), SET(SetFogSpace)),
        FIELD_AS(FogLinearStart, Fog.Start),
        FIELD_AS(FogLinearEnd, Fog.End),
        FIELD_AS(FogExpDensity, Fog.Density),
        FIELD_AS(DayFogColor, DayFog.Color),
        FIELD_AS(DayFogStart, DayFog.Start),
        FIELD_AS(DayFogEnd, DayFog.End),
        FIELD_AS(DayFogDensity, DayFog.Density),
        NODE(FogBlender, GxFogBlender),
        ACTION(SeaTwkResetToShaderDefaults),
        FIELD(LDirSpecIntens),
        FIELD(LDirSpecPower),
        FIELD(SeaTwkReflecIntensNight, .Min = 0, .Max = 1),
        FIELD(SeaTwkReflecIntensDay, .Min = 0, .Max = 1),
        FIELD(SeaTwkReflecIntensMidNight, .Min = 0, .Max = 1),
        FIELD(SeaTwkReflecIntensMidDay, .Min = 0, .Max = 1),
        FIELD(SeaTwkReflecIntensTMNight, .Min = 0, .Max = 1),
        FIELD(SeaTwkReflecIntensTMDay, .Min = 0, .Max = 1),
        FIELD(SeaTwkReflecIntensTMmidNight, .Min = 0, .Max = 1),
        FIELD(SeaTwkReflecIntensTMmidDay, .Min = 0, .Max = 1),
        FIELD(SeaTwkWaterColor_Night),
        FIELD(SeaTwkWaterColor_Day),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& weather, CClassicArchive& archive) {
            // The sea's material is stored once here, after the four skies. It must be read before
            // the next call, which copies it to MaterialSea1.
            weather.ReadOldSkyMaterials(archive, false);
            weather.ReadOldLightImagesAndFog(archive);
        }},
        {0x001, kReadOnly, [](Self& weather, CClassicArchive& archive) {
            weather.ReadOldSkyMaterials(archive, false);
            weather.ReadOldLightImagesAndFog(archive);
            // The sole difference from the form before is this flag at the end.
            weather.SkipOldFlag(archive);
        }},
        {0x002, kReadOnly, [](Self& weather, CClassicArchive& archive) {
            // From this form on, the sea's material is repeated after each sky.
            weather.ReadOldSkyMaterials(archive);
            weather.ReadOldLightImagesAndFog(archive);
            weather.SkipOldFlag(archive);
        }},
        {0x003, kReadOnly, [](Self& weather, CClassicArchive& archive) {
            weather.ReadOldSkyMaterials(archive);
            weather.ReadOldLightImagesAndFog(archive);
            weather.SkipOldFlag(archive);
            // The earlier forms do not store this distance and leave it at its default.
            archive.DoReal(&weather.CameraFarZ);
        }},
        {0x004, kReadOnly, [](Self& weather, CClassicArchive& archive) {
            weather.ReadOldWeatherWithTwoFogs(archive);
            // This form has no sea values, so they come from the shader. The material has to be
            // read first.
            weather.SeaTwkResetToShaderDefaults();
        }},
        {0x005, kReadOnly, [](Self& weather, CClassicArchive& archive) { weather.ReadOldWeatherWithTwoFogs(archive); }},
        {0x006, kReadOnly, [](Self& weather, CClassicArchive& archive) { weather.ArchiveSea(archive); }},
        {0x007, kSaved},
        {0x008, kReadOnly, [](Self& weather, CClassicArchive& archive) {
            weather.ReadOldWeatherWithTwoFogs(archive);
            // The forms with two fogs grow only at their end, which lets them share one reader for
            // the common start.
            weather.BitmapRainFid.Archive(archive);
        }},
        {0x009, kReadOnly, [](Self& weather, CClassicArchive& archive) {
            weather.ReadOldWeatherWithTwoFogs(archive);
            weather.BitmapRainFid.Archive(archive);
            weather.SceneFxFid.Archive(archive);
        }},
        {0x00A, kReadOnly, [](Self& weather, CClassicArchive& archive) { weather.ReadOldFogsFirst(archive); }},
        {0x00B, kSaved, [](Self& weather, CClassicArchive& archive) {
            // The array fixes the order in the file. ReadOldFogsFirst reads no materials, so
            // weathers in those forms depend on this chunk for skies and sea.
            for (auto* material : {&weather.MaterialSky_Night, &weather.MaterialSky_SunRise, &weather.MaterialSky_Day,
                                   &weather.MaterialSky_SunFall, &weather.MaterialSea0, &weather.MaterialSea1})
                material->Archive(archive);
        }},
        {0x00C, kReadOnly, [](Self& weather, CClassicArchive& archive) {
            weather.ReadOldFogsFirst(archive);
            // The moon's image was added after everything ReadOldFogsFirst reads, so it has to
            // stay last.
            weather.ImageLightDirMoon.Archive(archive);
        }},
        {0x00D, kSaved, [](Self& weather, CClassicArchive& archive) {
            weather.ArchiveSea(archive);
            // The first pair of intensities is already in ArchiveSea. These six follow it as night
            // and day pairs, and their order is part of the format.
            for (float* intensity : {&weather.SeaTwkReflecIntensMidNight, &weather.SeaTwkReflecIntensMidDay,
                                     &weather.SeaTwkReflecIntensTMNight, &weather.SeaTwkReflecIntensTMDay,
                                     &weather.SeaTwkReflecIntensTMmidNight, &weather.SeaTwkReflecIntensTMmidDay})
                archive.DoReal(intensity);
        }},
        {0x00E, kSaved, [](Self& weather, CClassicArchive& archive) {
            // Starts like ReadOldFogsFirst, but the moon's image and the flares come before the
            // unknown values, and the old flag is gone. The two layouts therefore cannot share a
            // reader.
            weather.Fog.Archive(archive);
            weather.DayFog.Archive(archive);
            weather.Id.Archive(archive);
            weather.ArchiveLightImages(archive);
            weather.ImageLightDirMoon.Archive(archive);
            weather.BitmapFlareSun.Archive(archive);
            weather.BitmapFlareMoon.Archive(archive);
            archive.DoReal(&weather.FlareAngularSizeSun);
            archive.DoReal(&weather.FlareAngularSizeMoon);
            weather.ArchiveUnknownValues(archive);
            archive.DoReal(&weather.CameraFarZ);
            weather.BitmapRainFid.Archive(archive);
            weather.SceneFxFid.Archive(archive);
        }},
        {0x00F, kSaved, [](Self& weather, CClassicArchive& archive) { weather.ImageLightDirDblSided.Archive(archive); }},
        {0x010, kReadOnly, [](Self& weather, CClassicArchive& archive) { weather.ReadOldClouds(archive, kHeight); }},
        {0x011, kSaved, [](Self& weather, CClassicArchive& archive) { weather.BitmapSkyGradV.Archive(archive); }},
        {0x012, kReadOnly, [](Self& weather, CClassicArchive& archive) { weather.ReadOldClouds(archive, kImages); }},
        {0x013, kSaved, [](Self& weather, CClassicArchive& archive) { weather.ImageFogColor.Archive(archive); }},
        {0x014, kSaved, [](Self& weather, CClassicArchive& archive) { weather.ImageSeaColor.Archive(archive); }},
        {0x015, kReadOnly, [](Self& weather, CClassicArchive& archive) {
            // The fullest of the three old cloud forms. All of them build a new CFuncClouds, while
            // the saved form stores a reference to the clouds.
            weather.ReadOldClouds(archive, kLighting);
        }},
        {0x016, kSaved, [](Self& weather, CClassicArchive& archive) { archive.DoNodRef(&weather.FuncClouds); }},
        {0x017, kSaved, [](Self& weather, CClassicArchive& archive) { archive.DoNodRef(&weather.FogBlender); }},
    },
};
// clang-format on

void CFuncWeather::OnArchiveRead()
{
    // Files may hold colour channels outside the range: 1.5 becomes 1 and -0.2 becomes 0. Both
    // fogs are treated, as an old file's single fog has been copied to DayFog by now.
    for (SGxFogDesc* fog : { &Fog, &DayFog })
        for (float* channel : { &fog->Color.r, &fog->Color.g, &fog->Color.b }) *channel = ClampReal(*channel, 0, 1);
    // A stored reference to the clouds can be null, and the lines below need an object.
    if (!FuncClouds) FuncClouds = new CFuncClouds;
    // Clouds without images of their own take their colours from the light images. This waits
    // until reading has ended because clouds and light images lie in different chunks. Images that
    // the clouds already have are kept.
    if (!FuncClouds->ImageColorMin) FuncClouds->ImageColorMin = ImageLightAmb;
    if (!FuncClouds->ImageColorMax) FuncClouds->ImageColorMax = ImageLightDirSun;
}

void CFuncWeather::ArchiveLightImages(CClassicArchive& archive)
{
    // Old and new chunks both call this, so the order must not change and no image can be added
    // here. The moon's image and the double-sided one are therefore archived by the chunks
    // themselves.
    ImageLightAmb.Archive(archive);
    ImageLightDirSun.Archive(archive);
}

void CFuncWeather::ArchiveUnknownValues(CClassicArchive& archive)
{
    // The values are kept and written back as they were read, so loading and saving a weather does
    // not lose them.
    for (float& value : m_UnknownValues) archive.DoReal(&value);
}

void CFuncWeather::ArchiveSea(CClassicArchive& archive)
{
    // Shared by a read-only chunk that holds just these fields and by the saved one that adds
    // more. A new sea field belongs in the saved chunk's own list or in a new chunk, since reading
    // it here would shift everything after it in older files.
    archive.DoReal(&SeaTwkReflecIntensNight);
    archive.DoReal(&SeaTwkReflecIntensDay);
    LDirSpecIntens.Archive(archive);
    LDirSpecPower.Archive(archive);
    SeaTwkWaterColor_Night.Archive(archive);
    SeaTwkWaterColor_Day.Archive(archive);
}

void CFuncWeather::ReadOldSkyMaterials(CClassicArchive& archive, bool hasSeaWithEach)
{
    Id.Archive(archive);
    for (auto* sky : { &MaterialSky_Night, &MaterialSky_SunRise, &MaterialSky_Day, &MaterialSky_SunFall }) {
        sky->Archive(archive);
        // Each of the four copies is read into the same member, so the last one counts. With the
        // sea after each sky eight references are read, otherwise five.
        if (hasSeaWithEach) MaterialSea0.Archive(archive);
    }
    if (!hasSeaWithEach) MaterialSea0.Archive(archive);
}

void CFuncWeather::ReadOldLightImagesAndFog(CClassicArchive& archive)
{
    ArchiveLightImages(archive);
    Fog.Archive(archive);
    ArchiveUnknownValues(archive);
    // A file with a single fog uses it by day as well. The copy has to follow Fog.Archive, or
    // DayFog would get the values from before reading.
    DayFog = Fog;
    // Relies on ReadOldSkyMaterials having run, as that is where MaterialSea0 is read.
    MaterialSea1 = MaterialSea0;
}

void CFuncWeather::ReadOldWeatherWithTwoFogs(CClassicArchive& archive)
{
    ReadOldSkyMaterials(archive);
    // Both fogs are in the file here, so unlike in ReadOldLightImagesAndFog nothing is copied from
    // one to the other.
    Fog.Archive(archive);
    DayFog.Archive(archive);
    ArchiveLightImages(archive);
    ArchiveUnknownValues(archive);
    SkipOldFlag(archive);
    archive.DoReal(&CameraFarZ);
    // These files know one sea material, which serves for both members.
    MaterialSea1 = MaterialSea0;
}

void CFuncWeather::ReadOldFogsFirst(CClassicArchive& archive)
{
    // The fogs come before the name here, whereas the older forms begin with the name.
    Fog.Archive(archive);
    DayFog.Archive(archive);
    Id.Archive(archive);
    ArchiveLightImages(archive);
    ArchiveUnknownValues(archive);
    SkipOldFlag(archive);
    archive.DoReal(&CameraFarZ);
    BitmapRainFid.Archive(archive);
    SceneFxFid.Archive(archive);
}

void CFuncWeather::SkipOldFlag(CClassicArchive& archive)
{
    // The value is not kept, but it must be read so that the archive stands at the field after it.
    bool unused = false;
    archive.DoBool(&unused);
}

void CFuncWeather::ReadOldClouds(CClassicArchive& archive, EOldCloudsForm form)
{
    // Replaces whatever clouds the weather had, so nothing from them mixes with the old data.
    FuncClouds = new CFuncClouds;
    // Has to come before the first use of CloudsParam and Solids below.
    FuncClouds->OnCreate();
    CFuncCloudsParam& param = *FuncClouds->CloudsParam;
    FuncClouds->Solids->ArchiveSolids(archive);
    archive.DoReal(&param.BottomNearZ);
    // The shortest form has one height for near and far. Longer forms overwrite the far one just
    // below.
    param.BottomFarZ = param.BottomNearZ;
    // Relies on the order of EOldCloudsForm: kHeight stops here, kImages goes on with the far
    // height and two images, and kLighting reads one field more. Clouds left without images get
    // the light images in OnArchiveRead.
    if (form < kImages) return;
    archive.DoReal(&param.BottomFarZ);
    FuncClouds->ImageColorMin.Archive(archive);
    FuncClouds->ImageColorMax.Archive(archive);
    if (form >= kLighting) archive.DoUncheckedEnum(&param.Lighting);
}

void CFuncWeather::SeaTwkResetToShaderDefaults()
{
    CPlugMaterial* material = MaterialSea0.GetOrLoad();
    CPlugShader* shader = material ? material->GetShader() : nullptr;
    // Without a material or shader the current values stay as they are. The material may have to
    // be loaded first, so this can cost more than a plain lookup.
    if (!shader) return;
    const auto findValue = [shader](const char* name) -> const GmVec4* {
        // The first pass that has the constant wins, and empty pass slots are skipped. The result
        // points into the pass's own data, so it is read at once and not kept.
        for (const CMwNodRef<CPlugShaderPass>& pass : shader->Passes) {
            if (!pass) continue;
            if (const std::span<GmVec4> values = pass->FindConstantsFrom(name, true); !values.empty())
                return &values[0];
        }
        return nullptr;
    };
    // Pairs each shader constant with the two fields it sets. The shader has one value where the
    // weather has one for night and one for day, so both get the same.
    const struct {
        const char* Name;
        float *Night, *Day;
    } intensities[] = {
        { "ReflecIntens", &SeaTwkReflecIntensNight, &SeaTwkReflecIntensDay },
        { "ReflecIntensMid", &SeaTwkReflecIntensMidNight, &SeaTwkReflecIntensMidDay },
        { "ReflecIntensTM", &SeaTwkReflecIntensTMNight, &SeaTwkReflecIntensTMDay },
        { "ReflecIntensTMmid", &SeaTwkReflecIntensTMmidNight, &SeaTwkReflecIntensTMmidDay },
    };
    // Only the x part of a constant counts: an x of 0.4 sets night and day to 0.4. A constant that
    // no pass has leaves its pair unchanged.
    for (const auto& [name, night, day] : intensities)
        if (const GmVec4* value = findValue(name)) *night = *day = value->x;
    // The fourth component is dropped, as the weather stores the water's colour from three parts.
    if (const GmVec4* color = findValue("RgbWaterColor"))
        SeaTwkWaterColor_Night = SeaTwkWaterColor_Day = { color->x, color->y, color->z };
}
