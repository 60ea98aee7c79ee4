#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"
#include "core/text/text.h"

class TiXmlElement;

// How texts and backgrounds look. Frames hand the format on to the elements in them.
struct SDrovalinkFormat {
    GmVec4 TextColor{ 1, 1, 1, 1 };
    u32 TextSize = 3;
    bool TextFilter = false;
    GmVec4 BgColor{ 0, 0, 0, 0 }, BgColorFocus{ 0, 0, 0, -1 }; // an alpha below 0 means that there is no focus colour
    GmVec2 BgMargin;
    float BgZOffset = 0.001f;
    // The style is never null, and never the style of the sheet itself. Elements share the style with their frame, so
    // code that changes it makes a copy first.
    CMwNodRef<CControlStyle> Style;
};

SDrovalinkFormat MakePageFormat(CGameDrovalinkPage& page); // the format with which the page begins

// Changes `format` as the attributes of `element` say. Elements of old tables know fewer attributes, and name each
// button style as the style sheet does. All other elements name two of the button styles by their former names.
void ReadPageFormat(const TiXmlElement& element, CGameDrovalinkPage& page, SDrovalinkFormat* format,
                    bool isOldTable = false);

struct SPageStyleNames {
    CFastString Style, Substyle;
};
SPageStyleNames ReadPageStyleNames(const TiXmlElement& element);
// Returns a copy of the style that `names` names, or else of `style`, with the icon of the substyle. Returns null if
// there is neither.
CMwNodRef<CControlStyle> ResolvePageStyle(const SPageStyleNames& names, CGameDrovalinkPage& page,
                                          CMwNodRef<CControlStyle> style, bool isOldTable = false);

CMwNodRef<CPlugMaterial> MakePlainMaterial(const GmVec4& color);
CMwNodRef<CPlugMaterial> MakeImageMaterial(CSystemData* data, bool isOldTable = false); // null: the image is not there
// Returns the look of a rectangle that is larger than its control by `BgMargin`, half of it on each side. Without
// `focused`, the rectangle looks the same when it has the focus.
CMwNodRef<CControlStyle> MakeAreaStyle(const SDrovalinkFormat& format, CPlugMaterial* material, CPlugMaterial* focused);
