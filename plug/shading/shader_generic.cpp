/*
 * Works out where a shader's vertex colours come from and keeps the lighting terms that express
 * it. The mode is not stored: it is inferred from the switches and colours in Colors, and the
 * setters write combinations that are meant to read back as the wanted mode. Two bits stand
 * outside this inference, IsCustom and IsDisabled. The needs for normals, vertex colours and
 * "PreLightV" are derived from the same switches, so a change to one of them affects the mode, the
 * vertex format and the parameters that are read.
 */
#include "plug/shading/shader_generic.h"

#include "core/bits.h"
#include "plug/geometry/visuals/vertex_format.h"
#include "plug/shading/shader_pass.h"

// The tolerance is absolute and alpha is not compared, so a colour of 0.000005 in each channel
// counts as black.
static bool IsNearly(const GmColor& color, float value)
{
    const auto isNearly = [value](float x) { return std::fabs(x - value) < 1e-5f; };
    return isNearly(color.r) && isNearly(color.g) && isNearly(color.b);
}

// A CV switch counts only while its term is on. SetVertexColorLighting relies on this, as it sets
// the CV switches even for terms that it turns off.
static bool UsesVertexColors(const CPlugShaderGeneric::SLighting& use)
{
    return (use.UseAmbient && use.UseAmbientCV) || (use.UseDiffuse && use.UseDiffuseCV) ||
           (use.UseEmissive && use.UseEmissiveCV);
}

// clang-format off
#define LIGHTING(name) BITS(name, Colors.Lighting)
// Assigns the field and marks the shader as changed. As `name` and `field` are separate, GlobalRGB
// and GlobalAlpha can be second names for EmissiveRGB and DiffuseAlpha: setting one changes the
// other.
#define COLOR_AS(name, field, ...) FIELD_AS(name, Colors.field __VA_OPT__(,) __VA_ARGS__, \
    .Set = {[](CMwNod& nod, const void* value) { \
        Self& shader = static_cast<Self&>(nod); \
        shader.Colors.field = *static_cast<const decltype(shader.Colors.field)*>(value); \
        shader.MarkChanged(); \
    }, ParamKind<decltype(SColors::field)>})
#define COLOR(name, ...) COLOR_AS(name, name __VA_OPT__(,) __VA_ARGS__)

MW_CLASS_TABLE(CPlugShaderGeneric) = {
    .ClassId = 0x09004000,
    .Members = {
        VALUE(EVertexColor, VertexColor,
              .Values = {"Custom", "CopyGlobal", "CopyVertex", "LightGlobal", "LightVertex", "Disabled"},
              GET(GetVertexColor), SET(SetVertexColor)),
        COLOR_AS(GlobalRGB, EmissiveRGB),
        COLOR_AS(GlobalAlpha, DiffuseAlpha, .Min = 0, .Max = 1),
        LIGHTING(UseAmbient),
        LIGHTING(UseAmbientCV),
        COLOR(AmbientRGB),
        LIGHTING(UseDiffuse),
        LIGHTING(UseDiffuseCV),
        COLOR(DiffuseRGB),
        COLOR(DiffuseAlpha, .Min = 0, .Max = 1),
        LIGHTING(UseSpecular),
        COLOR(SpecularRGB),
        COLOR(SpecularExp, .Min = 0.5, .Max = 90),
        LIGHTING(UseEmissive),
        LIGHTING(UseEmissiveCV),
        COLOR(EmissiveRGB),
        LIGHTING(NormalizeNs),
        LIGHTING(OnlyInfiniteLights),
        COLOR(WireRGB),
        COLOR(WireAlpha, .Min = 0, .Max = 1),
        LIGHTING(DblSidedLighting),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            shader.ReadOldColors(archive);
            shader.Colors.Lighting.OnlyInfiniteLights = false;
        }},
        {0x001, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            shader.ReadOldColors(archive);
            shader.Colors.Lighting.OnlyInfiniteLights = false;
        }},
        {0x002, kReadOnly, [](Self& shader, CClassicArchive& archive) { shader.ReadOldColors(archive); }},
        {0x003, kSaved, [](Self& shader, CClassicArchive& archive) {
            // The struct is stored as one block of raw bytes, so its size and field order are part
            // of the file format. Unused bits are cleared afterwards to keep stray values of a
            // file out of the shader.
            archive.DoData(&shader.Colors, sizeof shader.Colors);
            shader.Colors.Lighting.Unused = 0;
        }},
    },
};
// clang-format on

void CPlugShaderGeneric::ReadOldColors(CClassicArchive& archive)
{
    // The old chunks hold a block of the same size, but DblSidedLighting is set whatever the file
    // says. The callers for chunks 0x000 and 0x001 also clear OnlyInfiniteLights, while 0x002
    // keeps the bit that it read.
    archive.DoData(&Colors, sizeof Colors);
    Colors.Lighting.Unused = 0;
    Colors.Lighting.DblSidedLighting = true;
}

CPlugShaderGeneric::EVertexColor CPlugShaderGeneric::GetVertexColor() const
{
    return Colors.Lighting.IsCustom ? Custom : GetVertexColorMode();
}

CPlugShaderGeneric::EVertexColor CPlugShaderGeneric::GetVertexColorMode() const
{
    const SLighting& use = Colors.Lighting;
    if (use.IsDisabled) return Disabled;

    // A term counts as lit only if it can contribute: it is on, and its colour comes from the
    // vertices or is not black.
    const bool isAmbientLit = use.UseAmbient && (use.UseAmbientCV || !IsNearly(Colors.AmbientRGB, 0));
    const bool isDiffuseLit = use.UseDiffuse && (use.UseDiffuseCV || !IsNearly(Colors.DiffuseRGB, 0));
    const bool isSpecularLit = use.UseSpecular && !IsNearly(Colors.SpecularRGB, 0) && Colors.SpecularExp > 0.01f;
    const bool isWhiteByItself = use.UseEmissive && !use.UseEmissiveCV && IsNearly(Colors.EmissiveRGB, 1);
    // Emission of plain white already gives full brightness, so light cannot alter the result and
    // the colour is in effect copied.
    if (isWhiteByItself || !(isAmbientLit || isDiffuseLit || isSpecularLit)) {
        if (use.UseEmissive) return use.UseEmissiveCV ? CopyVertex : CopyGlobal;
        return use.UseDiffuse ? CopyGlobal : CopyVertex;
    }

    if (!UsesVertexColors(use)) return LightGlobal;
    // Vertex colours mixed with a constant term fit none of the named modes. Ambient from the
    // vertices together with specular, for instance, gives Custom, whereas ambient and diffuse
    // both from the vertices give LightVertex.
    const bool hasConstantTerm = (use.UseAmbient && !use.UseAmbientCV) || (use.UseDiffuse && !use.UseDiffuseCV) ||
                                 use.UseSpecular || (use.UseEmissive && !use.UseEmissiveCV);
    return hasConstantTerm ? Custom : LightVertex;
}

// Custom changes only the bit and leaves the terms as they are. The other modes take their colour
// and alpha from the fields that are also known as GlobalRGB and GlobalAlpha.
void CPlugShaderGeneric::SetVertexColor(EVertexColor mode)
{
    if (mode == GetVertexColor()) return;
    Colors.Lighting.IsCustom = mode == Custom;
    if (mode != Custom) SetVertexColorMode(mode, Colors.EmissiveRGB, Colors.DiffuseAlpha);
}

void CPlugShaderGeneric::SetVertexColorMode(EVertexColor mode, const GmColor& color, float alpha)
{
    switch (mode) {
    case CopyVertex:
        return SetVertexColorLighting(false, false);
    case LightVertex:
        return SetVertexColorLighting(true, true);
    case LightGlobal:
        return SetGlobalColor(color, alpha, true, true);
    case Disabled:
        Colors.Lighting.IsDisabled = true;
        return MarkChanged();
    // CopyGlobal and Custom both end here and give an unlit global colour. IsCustom is not
    // touched, as SetVertexColor looks after it.
    default:
        return SetGlobalColor(color, alpha, false, false);
    }
}

void CPlugShaderGeneric::SetGlobalColor(const GmColor& color, float alpha, bool isAmbientLit, bool isDiffuseLit)
{
    SLighting& use = Colors.Lighting;
    use.UseAmbient = isAmbientLit;
    // Diffuse stays on even when it is not lit, since alpha is held in DiffuseAlpha.
    use.UseDiffuse = true;
    use.UseAmbientCV = use.UseDiffuseCV = use.IsDisabled = false;
    // `color` may refer to Colors.EmissiveRGB itself, as it does when SetVertexColor calls. That
    // field must not be overwritten before ambient and diffuse are copied from it.
    Colors.AmbientRGB = color;
    Colors.DiffuseRGB = isDiffuseLit ? color : GmColor();
    Colors.DiffuseAlpha = alpha;
    use.UseEmissive = !isAmbientLit && !isDiffuseLit;
    if (use.UseEmissive) {
        use.UseEmissiveCV = false;
        Colors.EmissiveRGB = color;
    }
    MarkChanged();
}

void CPlugShaderGeneric::SetVertexColorLighting(bool isAmbientLit, bool isDiffuseLit)
{
    SLighting& use = Colors.Lighting;
    use.UseAmbientCV = use.UseDiffuseCV = true;
    use.UseAmbient = isAmbientLit;
    use.UseDiffuse = isDiffuseLit;
    use.UseEmissive = use.IsDisabled = false;
    MarkChanged();
}

// In the other modes there is no single colour, and both outputs are left untouched.
bool CPlugShaderGeneric::GetGlobalColor(GmColor* color, float* alpha) const
{
    const EVertexColor mode = GetVertexColorMode();
    if (mode != CopyGlobal && mode != LightGlobal) return false;
    *color = Colors.EmissiveRGB;
    *alpha = Colors.DiffuseAlpha;
    return true;
}

bool CPlugShaderGeneric::SetGlobalAlpha(float alpha)
{
    // If the vertices supply the colour, one alpha for the whole shader cannot be set.
    if (GetVertexRequirements() & VertexFormatBit(EPlugVertexUsage::Color0)) return false;
    if (!Colors.Lighting.UseDiffuse) {
        Colors.Lighting.UseDiffuse = true;
        Colors.Lighting.UseDiffuseCV = false;
        Colors.DiffuseRGB = {};
    }
    Colors.DiffuseAlpha = alpha;
    return true;
}

u32 CPlugShaderGeneric::GetVertexRequirements() const
{
    u32 format = CPlugShader::GetVertexRequirements();
    const SLighting& use = Colors.Lighting;
    // A vertex program that was not generated from the fixed pipeline states its own needs, so the
    // lighting switches add nothing.
    if (use.IsDisabled || (GetVertexProgram() && !GetVertexProgram()->IsGeneratedFromFixedPipe)) return format;
    // Light needs normals only if it has something to scale: a constant black diffuse colour asks
    // for none.
    if (use.UseSpecular || (use.UseDiffuse && (use.UseDiffuseCV || !IsNearly(Colors.DiffuseRGB, 0))))
        format |= VertexFormatBit(EPlugVertexUsage::Normal);
    // With ambient, diffuse and emissive all off, the vertex colour is what gets copied, so it is
    // needed then too. This is the state that CopyVertex sets.
    if (UsesVertexColors(use) || !(use.UseAmbient || use.UseDiffuse || use.UseEmissive))
        format |= VertexFormatBit(EPlugVertexUsage::Color0);
    return format;
}

bool CPlugShaderGeneric::UsesPreLightV() const
{
    if (GetVertexProgram()) return GetVertexProgram()->DependsOnParam("PreLightV");
    const SLighting& use = Colors.Lighting;
    return (use.UseAmbient && !IsNearly(Colors.AmbientRGB, 0)) || (use.UseDiffuse && !IsNearly(Colors.DiffuseRGB, 0));
}

void CPlugShaderGeneric::CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                                             std::vector<SFidDependency>& files)
{
    CPlugShader::CollectDependencies(source, used, files);
    // The parameter is read, and so recorded as used, only if the shader can make use of it.
    if (!UsesPreLightV() || !CPlugParameterReader(source, used).ReadNumberOrZero("PreLightV")) return;
    SLighting& use = Colors.Lighting;
    // With the terms off, GetVertexColorMode no longer finds ambient or diffuse light, and a
    // shader without its own vertex program now requires vertex colours.
    use.UseAmbient = use.UseDiffuse = use.UseEmissive = use.UseEmissiveCV = false;
    Colors.DiffuseRGB = {};
    Colors.DiffuseAlpha = 1;
}
