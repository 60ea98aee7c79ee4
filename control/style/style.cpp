/*
 * Defines the data of a control style, how it is stored, and how text colors and fonts are worked
 * out from it. Loading runs through the chunk table, where older layouts are converted by the
 * `ReadOld` methods into the same members that newer chunks fill. `GetTextLook` combines these
 * members with a style sheet without changing them, and `BakeStyleSheet` writes the result back,
 * so that the style no longer needs the sheet.
 */
#include "control/style/style.h"

#include "control/style/effect_master.h"
#include "control/style/style_sheet.h"
#include "core/chunk_rows.h"
#include "core/commands/cmd_block.h"
#include "plug/engine.h"
#include "plug/font/font.h"
#include "plug/geometry/solid.h"
#include "plug/resource.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"
#include "plug/sound/sound.h"
#include "system/engine.h"
#include "system/fid.h"
#include "system/media_files.h"

// clang-format off
#define UNIT .Min = 0, .Max = 1
// Makes the five members of one set of text colors. The palette choice goes through a setter,
// while the others are written directly.
#define TEXT_COLORS(name) \
    FIELD_AS(name##ColorFromPalette, name.ColorFromPalette, SET(Set##name##Palette)), \
    FIELD_AS(name##Color, name.Color), \
    FIELD_AS(name##ColorAlpha, name.ColorAlpha, UNIT), \
    FIELD_AS(name##ForceEmbossed, name.ForceEmbossed), \
    FIELD_AS(name##CharAttributes, name.CharAttributes)

// These lists give the order of fields within chunks, and several chunks share them. Changing one
// changes the layout of each chunk that uses it: `ENUM_ICONS` is part of 0x00D and 0x010, `QUAD`
// of 0x014, 0x015 and 0x017.
#define FONT it.Font, it.FontHeight, it.FontRatioXY
#define ENUM_ICONS it.EnumSound, it.EnumListShader, it.EnumMaxElemCount, it.EnumIconWidth, it.EnumIconHeight
#define QUAD_GRADIENT it.QuadGradientColor0, it.QuadGradientColor0Alpha, it.QuadGradientColor1, it.QuadGradientColor1Alpha
#define QUAD it.QuadIsLines, it.QuadIsFill, it.QuadZ, it.QuadZLines, QUAD_GRADIENT
#define FOCUS_AREA_SIZES it.FocusAreaMinWidth, it.FocusAreaMinHeight, it.FocusAreaXMargin, it.FocusAreaYMargin

// The order of fields in a chunk is its layout in the file, so it has to stay as it is. Old
// layouts remain as `kReadOnly` chunks. Where chunks hold the same member, the one read last
// decides its value.
MW_CLASS_TABLE(CControlStyle) = {
    .ClassId = 0x07017000,
    .Factory = MwNew<CControlStyle>,
    .Members = {
        NODE(Font, CPlugFont),
        FIELD(FontHeight),
        FIELD(FontRatioXY),
        TEXT_COLORS(Label),
        TEXT_COLORS(Editable),
        TEXT_COLORS(Grayed),
        FIELD(FitTextSize),
        FIELD(Skew, .Min = -1, .Max = 1),
        NODE(DefaultShader, CPlugShader),
        NODE(FocusGainedScript, CMwCmdBlock),
        NODE(FocusLostScript, CMwCmdBlock),
        NODE(FocusSound, CPlugSound),
        NODE(ActionSound, CPlugSound),
        NODE(ActionBackSound, CPlugSound),
        NODE(ButtonDefaultIcons, CFuncEnum, SET(SetButtonDefaultIcons)),
        FIELD(ButtonDefaultIconId),
        FIELD(ButtonIconWidth),
        FIELD(ButtonIconHeight),
        NODE(EnumSound, CPlugSound),
        NODE(EnumListShader, CPlugShader),
        FIELD(EnumMaxElemCount),
        FIELD(EnumIconWidth),
        FIELD(EnumIconHeight),
        FIELD(EnumForceDisplayType),
        NODE(EnumForceIcons, CFuncEnum),
        FIELD(QuadZ),
        FIELD(QuadIsLines),
        FIELD(QuadIsFill),
        FIELD(QuadZLines),
        FIELD(QuadGradientColor0),
        FIELD(QuadGradientColor0Alpha, UNIT),
        FIELD(QuadGradientColor1),
        FIELD(QuadGradientColor1Alpha, UNIT),
        FIELD(LineGradientColor0),
        FIELD(LineGradientColor0Alpha, UNIT),
        FIELD(LineGradientColor1),
        FIELD(LineGradientColor1Alpha, UNIT),
        FIELD(QuadLinesColor),
        FIELD(QuadLinesColorAlpha, UNIT),
        FIELD(Quad_UvTopLeft),
        FIELD(Quad_UvBottomRight),
        FIELD(SliderBarWidth),
        FIELD(SliderBarHeight),
        FIELD(SliderCursorWidth),
        FIELD(SliderCursorHeight),
        NODE(SliderBarIcons, CFuncEnum),
        NODE(SliderCursorIcons, CFuncEnum),
        NODE(SliderSound, CPlugSound),
        FIELD(FocusAreaEnable),
        NODE(FocusAreaMaterial, CPlugMaterial),
        NODE(FocusAreaMaterialReadOnly, CPlugMaterial),
        NODE(FocusAreaMaterialSelected, CPlugMaterial),
        NODE(FocusAreaMaterialFocused, CPlugMaterial),
        FIELD(FocusAreaMinWidth),
        FIELD(FocusAreaMinHeight),
        FIELD(FocusAreaXMargin),
        FIELD(FocusAreaYMargin),
        FIELD(FocusAreaZOffset),
        NODE(FocusAreaSolid, CPlugSolid),
        NODE(EffectMaster, CControlEffectMaster),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.FocusGainedScript, it.FocusLostScript, it.FocusSound, OldNods<2>())},
        {0x001, kReadOnly, RUNS(it.ReadOldColors(archive, 0x001))},
        {0x002, kReadOnly, STORES(it.ActionSound)},
        {0x003, kReadOnly, RUNS(it.ReadOldIcons(archive))},
        {0x004, kSaved, STORES(OldNod())},
        {0x005, kReadOnly, RUNS(
            DoFields(archive, it.EnumSound, OldNod(), it.EnumListShader, it.EnumMaxElemCount, it.EnumIconWidth, OldReals<2>());
            it.EnumIconHeight = it.EnumIconWidth)},
        {0x006, kReadOnly, RUNS(it.ReadOldSlider(archive); DoUnusedNods(archive, 4))},
        {0x007, kReadOnly, RUNS(it.ReadOldFocusArea(archive, 2))},
        {0x008, kReadOnly, RUNS(it.ReadOldColors(archive, 0x008))},
        {0x009, kSaved, STORES(it.DefaultShader)},
        {0x00A, kReadOnly, RUNS(it.ReadOldFocusArea(archive, 2); DoFields(archive, it.FocusAreaSolid))},
        {0x00B, kSaved, STORES(it.FitTextSize, u32(3), u32(3))},
        {0x00C, kSaved, STORES(it.Id)},
        {0x00D, kSaved, STORES(ENUM_ICONS)},
        {0x00E, kReadOnly, RUNS(
            DoFields(archive, it.ActionSound, it.ButtonIconWidth, it.ButtonIconHeight, it.ButtonDefaultIcons);
            it.SetButtonDefaultIcons(it.ButtonDefaultIcons.Get()))},
        {0x00F, kReadOnly, RUNS(it.ReadOldFocusArea(archive, 3); DoFields(archive, it.FocusAreaSolid))},
        {0x010, kSaved, STORES(ENUM_ICONS, it.EnumForceDisplayType, it.EnumForceIcons)},
        {0x011, kReadOnly, RUNS(it.ReadOldSlider(archive); DoUnusedNods(archive, 3); DoFields(archive, OldReals<8>()))},
        {0x012, kReadOnly, STORES(it.QuadIsLines, it.QuadZ, it.QuadZLines, QUAD_GRADIENT)},
        {0x013, kReadOnly, STORES(it.Label.CharAttributes, it.Grayed.CharAttributes, it.Editable.CharAttributes)},
        {0x014, kSaved, STORES(QUAD, it.QuadLinesColor, it.QuadLinesColorAlpha)},
        {0x015, kSaved, STORES(QUAD, it.Quad_UvTopLeft, it.Quad_UvBottomRight)},
        {0x016, kSaved, STORES(it.EffectMaster)},
        {0x017, kSaved, [](Self& it, CClassicArchive& archive) {
            DoFields(archive, QUAD, it.Quad_UvTopLeft, it.Quad_UvBottomRight, it.Skew);
            // The steps below fill in values after reading; writing must leave the style
            // unchanged.
            if (archive.IsWriting) return;
            // A file may have this chunk but no 0x018, which holds the colors of the lines. The
            // lines then look like the quad. If 0x018 is read afterwards, it replaces these
            // values.
            it.LineGradientColor0 = it.QuadGradientColor0;
            it.LineGradientColor0Alpha = it.QuadGradientColor0Alpha;
            it.LineGradientColor1 = it.QuadGradientColor1;
            it.LineGradientColor1Alpha = it.QuadGradientColor1Alpha;
        }},
        {0x018, kSaved, STORES(it.LineGradientColor0, it.LineGradientColor0Alpha, it.LineGradientColor1, it.LineGradientColor1Alpha)},
        {0x019, kReadOnly, RUNS(it.ReadOldColors(archive, 0x019))},
        {0x01A, kReadOnly, RUNS(it.ReadOldFocusArea(archive, 4); DoFields(archive, it.FocusAreaSolid, it.FocusAreaZOffset))},
        {0x01B, kSaved, STORES(FONT, it.Label, it.Editable, it.Grayed)},
        {0x01C, kSaved, STORES(it.SliderBarWidth, it.SliderBarHeight, it.SliderCursorWidth, it.SliderCursorHeight,
            it.SliderSound, it.SliderBarIcons, it.SliderCursorIcons)},
        {0x01D, kSaved, STORES(it.FocusAreaEnable, it.FocusAreaMaterial, it.FocusAreaMaterialReadOnly,
            it.FocusAreaMaterialSelected, it.FocusAreaMaterialFocused, FOCUS_AREA_SIZES, it.FocusAreaSolid, it.FocusAreaZOffset)},
        {0x01E, kReadOnly, STORES(it.ButtonDefaultIconId)},
        {0x01F, kSaved, VERSIONED(0, {
            DoFields(archive, it.ActionSound, it.ActionBackSound, it.ButtonIconWidth, it.ButtonIconHeight,
                it.ButtonDefaultIconId, it.ButtonDefaultIcons);
            it.SetButtonDefaultIcons(it.ButtonDefaultIcons.Get());
        })},
    },
};
// clang-format on

CControlStyle::CControlStyle() = default;
CControlStyle::~CControlStyle() = default;

// Sets the values of a new style that the constructor leaves out. Without a system engine there is
// no default font to load, and `Font` stays as it was.
void CControlStyle::OnCreate()
{
    if (CSystemEngine::s_Instance) Font = CPlugEngine::LoadDefaultFont();
    SetButtonDefaultIcons(new CFuncEnum);
    FontHeight = 0.1f;
    FontRatioXY = 1;
}

// Gives the list itself the count of icon states, so a list used elsewhere changes there too. Null
// removes the icons. Reading a chunk puts a list into the member directly, which is why the chunks
// with icons call this afterwards with the member's own value.
void CControlStyle::SetButtonDefaultIcons(CFuncEnum* icons)
{
    ButtonDefaultIcons = icons;
    if (icons) icons->SetWantedCount(kIconStateCount);
}

// Tries the style named by the resource, or the built-in one if none is named. If the result is
// missing or isn't a control style, or if there is no system engine, a style made in code takes
// its place.
CMwNodRef<CControlStyle> LoadDefaultControlStyle()
{
    constexpr u32 kBuiltIn = kMediaNumberMark + 32;
    // The default style usually comes from a file. Without such a file, all callers share this one, which is created
    // below.
    static CMwNodLink<CControlStyle> s_Style;
    // While the style made below exists, it is returned at once, and no file is tried again.
    if (s_Style) return s_Style.Get();
    CMwNodRef<CMwNod> loaded;
    if (CSystemEngine::s_Instance) {
        CPlugResource* const resource = CPlugEngine::GetResource();
        const bool isNamed = resource && resource->DefaultControlStyle;
        // A named style that fails to load leads to the style made in code, not to the built-in
        // file.
        loaded = isNamed ? resource->DefaultControlStyle.GetOrLoad() : LoadMediaNod(kBuiltIn);
    }
    if (auto* const style = NodAs<CControlStyle>(loaded.Get())) return style;
    const CMwNodRef<CControlStyle> style = new CControlStyle;
    style->OnCreate();
    s_Style = style.Get();
    return style;
}

// Colours.

const SControlTextColors& CControlStyle::GetColors(ETextMode mode) const
{
    // Each mode other than these two uses the label's colors.
    return mode == ETextMode::Editable ? Editable : mode == ETextMode::GrayedOut ? Grayed : Label;
}

// Replaces color and alpha together or not at all. With 5 colors but 4 alphas in the sheet, index
// 4 changes neither. Without a sheet, the colors also stay as they are.
static void TakeFromPalette(SControlTextColors& colors, const CControlStyleSheet* sheet)
{
    const u32 index = u32(colors.ColorFromPalette);
    if (!sheet || index >= sheet->Colors.size() || index >= sheet->ColorsAlpha.size()) return;
    colors.Color = sheet->Colors[index];
    colors.ColorAlpha = sheet->ColorsAlpha[index];
}

// The choice is stored even if no sheet is set, so a later call of `GetTextLook` with a sheet can
// still follow it.
void CControlStyle::SetColorFromPalette(SControlTextColors& colors, EPaletteColor color)
{
    colors.ColorFromPalette = color;
    TakeFromPalette(colors, PaletteSheet.Get());
}

SControlTextLook CControlStyle::GetTextLook(ETextMode mode) const { return GetTextLook(mode, PaletteSheet.Get()); }

SControlTextLook CControlStyle::GetTextLook(ETextMode mode, const CControlStyleSheet* sheet) const
{
    // The look starts as a copy of the style's own values, so the sheet's colors go into the copy
    // and the style keeps its own.
    SControlTextLook look{ GetColors(mode), Font.Get(), FontHeight, FontRatioXY };
    TakeFromPalette(look, sheet);
    // A font with a file entry that has a resource index does not count as the style's own, and
    // neither does a missing font. In both cases the master style of the sheet provides the font.
    const bool hasOwnFont = Font && !(Font->Fid && Font->Fid->ResourceIndex != kNoResourceIndex);
    const CControlStyle* const master = sheet && !hasOwnFont ? sheet->MasterStyle.Get() : nullptr;
    if (!master) return look;
    look.Font = master->Font.Get();
    // With the master's font, the style's height and ratio act as factors: a height of 0.5 with a
    // master height of 0.1 gives 0.05.
    look.Height *= master->FontHeight;
    look.RatioXY *= master->FontRatioXY;
    return look;
}

// Makes the style independent of a sheet by storing the looks that the sheet gives it. Null means
// the style's current sheet.
void CControlStyle::BakeStyleSheet(const CControlStyleSheet* sheet)
{
    if (!sheet) sheet = PaletteSheet.Get();
    // All three looks have to be ready before a member changes, because they are computed from
    // these members. If the height were stored in between, the master's factor would count twice:
    // 0.5 would become 0.05 and then 0.005.
    const SControlTextLook looks[] = { GetTextLook(ETextMode::Normal, sheet), GetTextLook(ETextMode::Editable, sheet),
                                       GetTextLook(ETextMode::GrayedOut, sheet) };
    PaletteSheet = nullptr;
    SControlTextColors* const colors[] = { &Label, &Editable, &Grayed };
    for (u32 i = 0; i < 3; ++i) {
        *colors[i] = looks[i];
        // The color is now fixed, so it must no longer refer to a place in a palette.
        colors[i]->ColorFromPalette = EPaletteColor::Custom;
    }
    // The font, height and ratio don't depend on the mode, so the first look stands for all three.
    Font = looks[0].Font;
    FontHeight = looks[0].Height;
    FontRatioXY = looks[0].RatioXY;
}

// Copies the style values and then bakes this style's sheet into the copy. The clone shows the
// same text colors and font without a sheet, and later changes of the palette don't reach it.
CMwNodRef<CControlStyle> CControlStyle::Clone() const
{
    const CMwNodRef<CControlStyle> copy = new CControlStyle;
    static_cast<SControlStyleValues&>(*copy) = *this;
    copy->BakeStyleSheet(PaletteSheet.Get());
    return copy;
}

// Carries over the embossing and the character attributes, while the colors of the other two sets
// and their palette choices stay.
void CControlStyle::CopyLabelTextAttributes()
{
    for (SControlTextColors* colors : { &Editable, &Grayed }) {
        colors->ForceEmbossed = Label.ForceEmbossed;
        colors->CharAttributes = Label.CharAttributes;
    }
}

void SControlTextColors::Archive(CClassicArchive& archive)
{
    // This is the version that gets written. When reading, the next line replaces it with the
    // file's version, on which the steps below depend.
    u32 version = 3;
    DoFields(archive, version, ColorFromPalette, Color, ColorAlpha, CharAttributes);
    // Older versions lack this field, so it keeps the value it had before.
    if (version >= 3) DoFields(archive, ForceEmbossed);
    // In version 1, the value 6 stood for a custom color. Later versions keep 6 as it was read.
    if (version == 1 && u32(ColorFromPalette) == 6) ColorFromPalette = EPaletteColor::Custom;
}

// Reading old files.

void CControlStyle::ReadOldColors(CClassicArchive& archive, u32 chunk)
{
    // Three layouts are read here. Chunk 0x001 has colors for labels and editable text, 0x008 adds
    // grayed text between them, and 0x019 also has palette choices and character attributes. Each
    // read has to follow the order in the file, even for values that are not used.
    const auto readColor = [&](SControlTextColors& colors) { DoFields(archive, colors.Color, colors.ColorAlpha); };
    // In these layouts, each set of colors after the first comes with its own font, height and
    // ratio. The style has one font for all modes, so these are read and dropped.
    const auto skipFont = [&] { DoFields(archive, OldNod(), OldReals<2>()); };
    const auto readPaletteColor = [&](SControlTextColors& colors) {
        DoFields(archive, colors.ColorFromPalette);
        readColor(colors);
        DoFields(archive, colors.CharAttributes);
    };
    if (chunk == 0x019) DoFields(archive, u32());
    DoFields(archive, Font, FontHeight, FontRatioXY);
    if (chunk == 0x019) {
        readPaletteColor(Label);
        for (SControlTextColors* colors : { &Editable, &Grayed }) {
            // Both further sets start with a number of their own, just like the chunk itself,
            // followed by the font and then the colors.
            DoFields(archive, u32());
            skipFont();
            readPaletteColor(*colors);
        }
        return;
    }
    readColor(Label);
    // Belongs to the set that comes next: grayed text in 0x008, editable text in 0x001.
    skipFont();
    if (chunk == 0x008) {
        readColor(Grayed);
        skipFont();
    } else {
        // Chunk 0x001 has no grayed colors, so grayed text looks like the label.
        Grayed.Color = Label.Color;
        Grayed.ColorAlpha = Label.ColorAlpha;
    }
    readColor(Editable);
}

void CControlStyle::ReadOldIcons(CClassicArchive& archive)
{
    // The chunk has one size, which serves as both width and height.
    DoFields(archive, ButtonIconWidth, OldNod());
    ButtonIconHeight = ButtonIconWidth;
    // The new list gets its count of icons before the loop writes to the first four. Further
    // states keep what the new list holds.
    SetButtonDefaultIcons(new CFuncEnum);
    for (u32 i = 0; i < 4; ++i) DoFields(archive, ButtonDefaultIcons->Values[i]);
}

void CControlStyle::ReadOldSlider(CClassicArchive& archive)
{
    DoFields(archive, SliderBarWidth, SliderBarHeight, SliderSound);
    // The chunk has no cursor size, so it is derived from the bar: a bar height of 0.04 gives a
    // cursor 0.02 wide and 0.04 high.
    SliderCursorWidth = SliderBarHeight / 2;
    SliderCursorHeight = SliderBarHeight;
}

// Reads the part that four old chunks have in common. They differ in `shaderCount`, which is 2, 3
// or 4 and must not exceed the four materials. What follows in a chunk, such as the solid, is read
// by the caller.
void CControlStyle::ReadOldFocusArea(CClassicArchive& archive, u32 shaderCount)
{
    // The order matches the shaders in the file: a chunk with two has the general and the
    // read-only one, a third is for selection, and a fourth for focus.
    CMwNodRef<CPlugMaterial>* const materials[] = { &FocusAreaMaterial, &FocusAreaMaterialReadOnly,
                                                    &FocusAreaMaterialSelected, &FocusAreaMaterialFocused };
    DoFields(archive, FocusAreaEnable);
    for (u32 i = 0; i < shaderCount; ++i) {
        CMwNodRef<CPlugShader> shader;
        DoFields(archive, shader);
        // The chunks hold shaders where the style now has materials, so each shader is wrapped in
        // a new material. A missing shader leaves the material as it was.
        if (shader) *materials[i] = new CPlugMaterial(shader.Get());
    }
    DoFields(archive, FocusAreaMinWidth, FocusAreaMinHeight, FocusAreaXMargin, FocusAreaYMargin);
}
