#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"
#include "core/text/text.h"

class TiXmlElement;

// How texts and backgrounds look. Frames hand it on to what stands in them.
struct SDrovalinkFormat {
    GmVec4 TextColor{ 1, 1, 1, 1 };
    u32 TextSize = 3;
    bool TextFilter = false;
    GmVec4 BgColor{ 0, 0, 0, 0 }, BgColorFocus{ 0, 0, 0, -1 }; // without a focus colour: alpha below 0
    GmVec2 BgBorder;
    float BgZOffset = 0.001f;
    CMwNodRef<CControlStyle> Style; // never null, and never the sheet's own
};

SDrovalinkFormat MakePageFormat(CGameDrovalinkPage& page); // to begin with

// Old tables know fewer attributes, and the names of buttons as they are.
void ReadPageFormat(const TiXmlElement& element, CGameDrovalinkPage& page, SDrovalinkFormat* format,
                    bool isOldTable = false);

struct SPageStyleNames {
    CFastString Style, Substyle;
};
SPageStyleNames ReadPageStyleNames(const TiXmlElement& element);
// A copy of the style of that name, or else of the one given, with the icon. Null where there is neither.
CMwNodRef<CControlStyle> ResolvePageStyle(const SPageStyleNames& names, CGameDrovalinkPage& page,
                                          CMwNodRef<CControlStyle> style, bool isOldTable = false);

CMwNodRef<CPlugMaterial> MakePlainMaterial(const GmVec4& color);
CMwNodRef<CPlugMaterial> MakeImageMaterial(CSystemData* data, bool isOldTable = false); // null while it is on its way
// The look of a rectangle: no larger than its control, with these materials where they are given.
CMwNodRef<CControlStyle> MakeAreaStyle(const SDrovalinkFormat& format, CPlugMaterial* material, CPlugMaterial* focused);
