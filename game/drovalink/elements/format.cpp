/*
 * Works out how elements look: a format starts from the page's defaults, and each element's
 * attributes then override parts of it. Styles are shared between formats, so the code clones one
 * before changing it. The remaining functions build the materials and the area style that draw
 * backgrounds and images. Tables of version 0 pages take their own branches through isOldTable.
 */
#include "game/drovalink/elements/format.h"

#include "control/style/style.h"
#include "game/drovalink/elements/attributes.h"
#include "game/drovalink/page.h"
#include "game/scores/logo.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_img.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"

static GmColor ColorOf(const GmVec4& color) { return { color.x, color.y, color.z }; }

SDrovalinkFormat MakePageFormat(CGameDrovalinkPage& page)
{
    SDrovalinkFormat format;
    format.TextSize = 1;
    // The default style is the fallback: it is used if the style sheet has no "Drovalink_Body".
    format.Style = ResolvePageStyle({ "Drovalink_Body", "" }, page, LoadDefaultControlStyle());
    return format;
}

// Changes only what the attributes of the element name, so the caller passes in a copy of the
// inherited format and gets the rest back as it was.
void ReadPageFormat(const TiXmlElement& element, CGameDrovalinkPage& page, SDrovalinkFormat* format, bool isOldTable)
{
    // The style is copied only when the element changes it, because most elements share the style of their frame.
    bool isOwn = false;
    // The first call puts a clone in format->Style and later calls return that same clone. Changes
    // must go through here, or they would reach every element that shares the style.
    const auto edit = [&]() -> CControlStyle& {
        if (!std::exchange(isOwn, true)) format->Style = format->Style->Clone();
        return *format->Style;
    };
    if (ReadPageColor(element, "textcolor", &format->TextColor))
        for (SControlTextColors* colors : { &edit().Label, &edit().Editable, &edit().Grayed }) {
            colors->ColorFromPalette = EPaletteColor::Custom;
            colors->Color = ColorOf(format->TextColor);
            colors->ColorAlpha = format->TextColor.w;
        }
    if (ReadPageNatural(element, "textsize", &format->TextSize))
        edit().FontHeight = 0.02f + 0.01f * float(format->TextSize);
    if (const SPageStyleNames names = ReadPageStyleNames(element); !names.Style.empty() || !names.Substyle.empty())
        format->Style = ResolvePageStyle(names, page, format->Style, isOldTable), isOwn = true;
    // Without the attribute the inherited filter stays. In an old table it is a number, where 0 or
    // an unreadable value turns the filter off.
    if (element.Attribute("textfilter")) {
        float number = 0;
        format->TextFilter = isOldTable ? ReadPageReal(element, "textfilter", &number) && number != 0
                                        : XmlReadAttributeBool(&element, "textfilter", format->TextFilter);
    }
    ReadPageColor(element, "bgcolor", &format->BgColor);
    if (!isOldTable) ReadPageColor(element, "bgcolorfocus", &format->BgColorFocus);
    GmVec4 color;
    if (ReadPageColor(element, "focusareacolor1", &color)) {
        edit().FocusAreaMaterial = edit().FocusAreaMaterialReadOnly = MakePlainMaterial(color);
        edit().FocusAreaZOffset = 0.001f;
    }
    if (ReadPageColor(element, "focusareacolor2", &color)) {
        edit().FocusAreaMaterialFocused = MakePlainMaterial(color);
        edit().FocusAreaZOffset = 0.001f;
    }
    // The margins stay in the format and need no clone, as MakeAreaStyle copies them into a style
    // of its own.
    ReadPageReal(element, "bgborderx", &format->BgMargin.x);
    ReadPageReal(element, "bgbordery", &format->BgMargin.y);
}

SPageStyleNames ReadPageStyleNames(const TiXmlElement& element)
{
    return { ReadPageText(element, "style"), ReadPageText(element, "substyle") };
}

// Looks the name up in the style sheet and falls back to the given style if it is not there. The
// result is a clone that the caller may change, or null if there is neither.
CMwNodRef<CControlStyle> ResolvePageStyle(const SPageStyleNames& names, CGameDrovalinkPage& page,
                                          CMwNodRef<CControlStyle> style, bool isOldTable)
{
    constexpr std::pair<const char*, const char*> kRenamed[] = {
        { "UIConstructionSimple_Buttons", "UIConstruction_Buttons" },
        { "UIConstructionExtra_Buttons", "UIConstructionSimple_Buttons" },
    };
    CFastString name = names.Style;
    for (const auto& [former, present] : kRenamed)
        if (!isOldTable && names.Style == former) name = present;
    if (auto* const found = NodAs<CControlStyle>(page.FindInStyleSheet(name))) style = found;
    if (!style) return nullptr;
    const CMwNodRef<CControlStyle> own = style->Clone();
    if (!names.Substyle.empty()) own->ButtonDefaultIconId = page.GetNameId(names.Substyle);
    return own;
}

CMwNodRef<CPlugMaterial> MakePlainMaterial(const GmVec4& color)
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    // The colour is part of the shader, so each colour needs its own material. ColorOf drops w,
    // which is passed separately as the alpha.
    shader->SetVertexColorMode(CPlugShaderGeneric::CopyGlobal, ColorOf(color), color.w);
    shader->SetBlend(kBlendAlpha);
    return new CPlugMaterial(shader.Get());
}

CMwNodRef<CPlugMaterial> MakeImageMaterial(CSystemData* data, bool isOldTable)
{
    CPlugFileImg* const image = GetLogoImage(data);
    // Callers must expect null, which is returned when the data yields no image.
    if (!image) return nullptr;
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->SetImage(image);
    bitmap->DisableRepeatAndMips();
    if (!isOldTable) bitmap->MipLevelSkipCountMax = 1;
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->AddBitmapApply(bitmap, CPlugBitmapApply::Modulate, 0);
    // The image is modulated by the vertex colour, so one material can be tinted or faded by
    // whatever draws it.
    shader->SetVertexColorMode(CPlugShaderGeneric::CopyVertex, {});
    shader->SetShadowRecvGroups(0);
    shader->RenderFlags.ProjectorReceiver = false;
    shader->SetBlend(kBlendAlpha);
    return new CPlugMaterial(shader.Get());
}

CMwNodRef<CControlStyle> MakeAreaStyle(const SDrovalinkFormat& format, CPlugMaterial* material, CPlugMaterial* focused)
{
    const CMwNodRef<CControlStyle> style = new CControlStyle;
    // With both minimums at 0, the style itself imposes no smallest size on the area.
    style->FocusAreaMinWidth = style->FocusAreaMinHeight = 0;
    style->FocusAreaXMargin = format.BgMargin.x;
    style->FocusAreaYMargin = format.BgMargin.y;
    style->FocusAreaZOffset = format.BgZOffset;
    style->FocusAreaMaterial = material;
    style->FocusAreaMaterialFocused = focused;
    return style;
}
