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
    // The style is never null, and never the object in the page's style sheet. Elements share the style with their
    // frame, so code that changes it makes a copy first.
    CMwNodRef<CControlStyle> Style;
};

SDrovalinkFormat MakePageFormat(CGameDrovalinkPage& page); // the format with which the page begins

// Changes `format` as the attributes of `element` say. `isOldTable` is set for elements in the table of a page of
// version 0, which know fewer attributes. Two button styles have got new names in the style sheet: old tables use the
// new names, and all other elements the former ones.
void ReadPageFormat(const TiXmlElement& element, CGameDrovalinkPage& page, SDrovalinkFormat* format,
                    bool isOldTable = false);

struct SPageStyleNames {
    CFastString Style, Substyle;
};
SPageStyleNames ReadPageStyleNames(const TiXmlElement& element);
// Finds the style `names.Style` in the page's style sheet, or else takes `style`. Returns a copy of it that shows the
// icon `names.Substyle`, or null if there is no style.
CMwNodRef<CControlStyle> ResolvePageStyle(const SPageStyleNames& names, CGameDrovalinkPage& page,
                                          CMwNodRef<CControlStyle> style, bool isOldTable = false);

CMwNodRef<CPlugMaterial> MakePlainMaterial(const GmVec4& color);
// Returns null while `data` has no picture to show, for example because it is not downloaded yet.
CMwNodRef<CPlugMaterial> MakeImageMaterial(CSystemData* data, bool isOldTable = false);
// Returns the look of a rectangle that is larger than its control by `BgMargin`, half of it on each side. Without
// `focused`, the rectangle looks the same when it has the focus.
CMwNodRef<CControlStyle> MakeAreaStyle(const SDrovalinkFormat& format, CPlugMaterial* material, CPlugMaterial* focused);
