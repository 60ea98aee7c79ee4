/*
 * Loads and saves lights through tables of chunks, and computes the diffuse colour that they give.
 * Older chunks read former layouts into the same fields, and some of them then correct what their
 * layout lacks or means differently. An inversed light has no flag: the sign of Intensity marks
 * it, so code that writes Intensity also decides this. DoBits reads the flags as one word, so
 * corrections of single bits have to come after it.
 */
#include "gx/light.h"

#include "core/archive.h"
#include "core/bits.h"

// clang-format off
MW_CLASS_TABLE(GxLight) = {
    .ClassId = 0x04001000,
    .Factory = MwNew<GxLight>,
    .Members = {
        FIELD(Color),
        FIELD(Intensity, .Min = 0, .Max = 1),
        FIELD(DiffuseIntensity, .Min = 0, .Max = 1),
        FIELD(SpecularIntens),
        FIELD(SpecularPower),
        FIELD(ShadowIntensity, .Min = 0, .Max = 1),
        FIELD(ShadowRGB),
        BITS(DoLighting, Flags),
        BITS(LightMapOnly, Flags),
        VALUE(bool, IsInversed, GET(IsInversed), SET(SetInversed)),
        BITS(IsShadowGen, Flags),
        BITS(DoSpecular, Flags),
        BITS(HasLensFlare, Flags),
        FIELD(FlareIntensity, .Min = 0, .Max = 1),
        BITS(HasSprite, Flags),
        BITS(IgnoreLocalScale, Flags),
        BITS(EnableGroup0, Flags),
        BITS(EnableGroup1, Flags),
        BITS(EnableGroup2, Flags),
        BITS(EnableGroup3, Flags),
        NODE(PlugLight, CPlugLight, .Access = kRead),
    },
    .Chunks = {
        {0x000, kReadOnly},
        {0x001, kReadOnly, [](Self& light, CClassicArchive& archive) {
            // The locals are needed because a bit-field has no address to pass to the archive.
            // `unused` takes a number that no field keeps, so that the reads after it start at the
            // right place.
            float unused = 0;
            bool doLighting = false, isShadowGen = false;
            light.ReadSignedColor(archive);
            archive.DoReal(&unused);
            archive.DoBool(&doLighting);
            archive.DoBool(&isShadowGen);
            light.Flags.DoLighting = doLighting;
            light.Flags.IsShadowGen = isShadowGen;
            // This layout stores no such bit, so the light gets the default.
            light.Flags.DoSpecular = true;
            light.ResetOldFlags();
        }},
        {0x002, kReadOnly, [](Self& light, CClassicArchive& archive) {
            light.ReadSignedColor(archive);
            DoBits(archive, &light.Flags);
            // Replaces the sign that ReadSignedColor took from the colour. It has to run after
            // DoBits, which reads the bit, and before ResetOldFlags, which clears it.
            light.SetInversed(light.Flags.LightMapOnly); // in this chunk, the bit marks lights that take light away
            light.ResetOldFlags();
        }},
        {0x003, kReadOnly, [](Self& light, CClassicArchive& archive) {
            // Same layout as chunk 0x004, but there the flags stay as the file has them.
            light.ReadOld(archive, kColor);
            light.ResetOldFlags();
        }},
        {0x004, kReadOnly, [](Self& light, CClassicArchive& archive) { light.ReadOld(archive, kColor); }},
        {0x005, kReadOnly, [](Self& light, CClassicArchive& archive) { light.ReadOld(archive, kShadow); }},
        {0x006, kReadOnly, [](Self& light, CClassicArchive& archive) { light.ReadOld(archive, kFlare); }},
        {0x007, kReadOnly, [](Self& light, CClassicArchive& archive) {
            // Same layout as chunk 0x008. Only the groups are reset here; LightMapOnly keeps the
            // value from the file.
            light.ReadOld(archive, kShadowColor);
            light.ResetGroups();
        }},
        {0x008, kReadOnly, [](Self& light, CClassicArchive& archive) { light.ReadOld(archive, kShadowColor); }},
        {0x009, kSaved, [](Self& light, CClassicArchive& archive) {
            // The order of these calls is the layout of the chunk. A field that moves or joins
            // here would make existing files load wrongly.
            light.Color.Archive(archive);
            DoBits(archive, &light.Flags);
            archive.DoReal(&light.Intensity);
            archive.DoReal(&light.DiffuseIntensity);
            archive.DoReal(&light.SpecularIntens);
            archive.DoReal(&light.SpecularPower);
            archive.DoReal(&light.ShadowIntensity);
            archive.DoReal(&light.FlareIntensity);
            light.ShadowRGB.Archive(archive);
        }},
    },
};

// Adds no members or chunks to GxLight; it is the common base of the directional and the point
// lights.
MW_CLASS_TABLE(GxLightNotAmbient) = {.ClassId = 0x04006000, .Factory = MwNew<GxLightNotAmbient>};

MW_CLASS_TABLE(GxLightAmbient) = {
    .ClassId = 0x04005000,
    .Factory = MwNew<GxLightAmbient>,
    .Members = {FIELD(ShadeMinY), FIELD(ShadeMaxY)},
    .Chunks = {
        {0x000, kSaved, [](Self& light, CClassicArchive& archive) {
            archive.DoReal(&light.ShadeMinY);
            archive.DoReal(&light.ShadeMaxY);
        }},
    },
};

MW_CLASS_TABLE(GxLightDirectional) = {
    .ClassId = 0x04007000,
    .Factory = MwNew<GxLightDirectional>,
    .Members = {
        FIELD(DblSidedRGB),
        FIELD(ReverseRGB),
        FIELD(ReverseIntens, .Min = 0, .Max = 1),
        FIELD(EmittAngularSize),
        FIELD(FlareAngularSize),
        FIELD(FlareIntensPower, .Min = 0, .Max = 1),
        FIELD(UseBoundaryHint),
        FIELD(BoundaryHintPos),
        FIELD(DazzleAngleMax),
        FIELD(DazzleIntensity, .Min = 0, .Max = 1),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self&, CClassicArchive& archive) { GmVec3().Archive(archive); }},
        {0x001, kReadOnly, [](Self& light, CClassicArchive& archive) { light.ArchiveBoundaryHint(archive); }},
        {0x002, kSaved, [](Self& light, CClassicArchive& archive) {
            // Begins with the layout of chunk 0x001 and adds the two dazzle values.
            light.ArchiveBoundaryHint(archive);
            archive.DoReal(&light.DazzleAngleMax);
            archive.DoReal(&light.DazzleIntensity);
        }},
        {0x003, kSaved, [](Self& light, CClassicArchive& archive) { light.DblSidedRGB.Archive(archive); }},
        {0x004, kSaved, [](Self& light, CClassicArchive& archive) {
            light.ReverseRGB.Archive(archive);
            archive.DoReal(&light.ReverseIntens);
        }},
        {0x005, kSaved, [](Self& light, CClassicArchive& archive) {
            archive.DoReal(&light.EmittAngularSize);
            archive.DoReal(&light.FlareAngularSize);
        }},
    },
};

MW_CLASS_TABLE(GxLightPoint) = {
    .ClassId = 0x04003000,
    .Factory = MwNew<GxLightPoint>,
    .Members = {FIELD(FlareSize), FIELD(FlareBiasZ)},
    .Chunks = {
        {0x000, kReadOnly, [](Self&, CClassicArchive& archive) { GmVec3().Archive(archive); }},
        {0x001, kReadOnly, [](Self& light, CClassicArchive& archive) { archive.DoReal(&light.FlareSize); }},
        {0x002, kReadOnly, [](Self& light, CClassicArchive& archive) {
            // FlareIntensity and HasLensFlare belong to GxLight, so this chunk overwrites what the
            // chunks of the base class may have set.
            bool hasFlare = false;
            archive.DoBool(&hasFlare);
            archive.DoReal(&light.FlareSize);
            archive.DoReal(&light.FlareIntensity);
            light.Flags.HasLensFlare = hasFlare;
        }},
        {0x003, kReadOnly, [](Self& light, CClassicArchive& archive) { archive.DoReal(&light.FlareSize); }},
        {0x004, kSaved, [](Self& light, CClassicArchive& archive) {
            archive.DoReal(&light.FlareSize);
            archive.DoReal(&light.FlareBiasZ);
        }},
    },
};
// clang-format on

static GmColor Scale(const GmColor& color, float k) { return { color.r * k, color.g * k, color.b * k }; }

// An Intensity of 1 also ends the inversed state. DiffuseIntensity, the specular values and the
// other flags keep their values.
void GxLight::ResetToDefaults()
{
    Intensity = 1;
    Color = { 1, 1, 1 };
    Flags.IsShadowGen = false;
}

// The result is negative for an inversed light: a red of 0.8 with an Intensity of -1 and a
// DiffuseIntensity of 0.5 gives -0.4.
GmColor GxLight::GetDiffuseColor() const { return Scale(Color, Intensity * DiffuseIntensity); }
GmColor GxLight::GetDiffuseColorLinear() const
{
    // Converts before it scales. The sRGB curve is not linear, so scaling first would not make
    // half the intensity give half the light.
    return Scale(GmColor().SetLinearFromSrgb(Color), Intensity * DiffuseIntensity);
}

// If `copyElseClear` is false, the values in `source` play no part. The other flags, such as
// IsShadowGen, stay as they are.
void GxLight::InheritSwitches(bool copyElseClear, const GxLight& source)
{
    Flags.DoLighting = copyElseClear && source.Flags.DoLighting;
    Flags.DoSpecular = copyElseClear && source.Flags.DoSpecular;
    Flags.HasLensFlare = copyElseClear && source.Flags.HasLensFlare;
}

// Keeps a light in at least one group. Group 0 can be off only while one of the other three is on.
void GxLight::OnBitFieldSet()
{
    if (!Flags.EnableGroup1 && !Flags.EnableGroup2 && !Flags.EnableGroup3) Flags.EnableGroup0 = true;
}

// The comparisons rely on the order of EOldForm. For example, kFlare reads the colour, the
// intensity, the flags, ShadowIntensity and FlareIntensity, but leaves ShadowRGB alone.
void GxLight::ReadOld(CClassicArchive& archive, EOldForm form)
{
    Color.Archive(archive);
    archive.DoReal(&Intensity);
    DoBits(archive, &Flags);
    if (form >= kShadow) archive.DoReal(&ShadowIntensity);
    if (form >= kFlare) archive.DoReal(&FlareIntensity);
    if (form >= kShadowColor) ShadowRGB.Archive(archive);
}

// In the oldest files, a light that takes light away has a negative colour.
void GxLight::ReadSignedColor(CClassicArchive& archive)
{
    Color.Archive(archive);
    // Has to come before the signs are removed. Only red is tested: (-0.5, -0.5, -0.5) becomes an
    // Intensity of -1 with a colour of (0.5, 0.5, 0.5).
    SetInversed(Color.r < 0);
    Color = { std::fabs(Color.r), std::fabs(Color.g), std::fabs(Color.b) };
}

// Puts LightMapOnly and the groups back to the defaults of SFlags, whatever the word in the file
// said.
void GxLight::ResetOldFlags()
{
    Flags.LightMapOnly = false;
    ResetGroups();
}

// Leaves the light in group 0 alone, as in a new light.
void GxLight::ResetGroups()
{
    Flags.EnableGroup0 = true;
    Flags.EnableGroup1 = Flags.EnableGroup2 = Flags.EnableGroup3 = false;
}

// Chunks 0x001 and 0x002 both use this layout, so a change here affects both.
void GxLightDirectional::ArchiveBoundaryHint(CClassicArchive& archive)
{
    archive.DoBool(&UseBoundaryHint);
    BoundaryHintPos.Archive(archive);
}
