#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/ref_buffer.h"
#include "plug/plug.h"

// The styles of a menu, found by their ids, and the colours that they share.
class CControlStyleSheet : public CPlug {
    MW_CLASS(CControlStyleSheet, CPlug)

    static constexpr u32 kColorCount = 8;

    CControlStyleSheet();
    ~CControlStyleSheet() override;
    void OnCreate() override;

    CMwNod* FindById(CMwId id); // a style or icons, or null; a style then has this sheet as its `PaletteSheet`
    CControlStyle* GetStyleById(CMwId id);
    CMwRefBuffer* GetBuffer() const { return Buffer.Get(); }
    void SetBuffer(CMwRefBuffer* buffer);

    // Styles without a font of their own use the font of the master style. The FontHeight and FontRatioXY of such a
    // style are multiplied by those of the master style.
    CMwNodRef<CControlStyle> MasterStyle;
    CMwNodRef<CControlStyle> PagerIconStyle, PagerTextStyle, PagerTextBackgroundStyle;
    // Switches off styles and icons of the sheet: `FindById` does not find those that have the id of one of these
    // nodes.
    CFastBuffer<CMwNodRef<CMwNod>> Overrides;
    CFastArray<GmColor> Colors;
    CFastArray<float> ColorsAlpha;

private:
    void ReadOldFont(CClassicArchive& archive);
    void ReadOldStyles(CClassicArchive& archive);
    void ReadOldColors(CClassicArchive& archive);
    void ArchiveColors(CClassicArchive& archive);
    void ResizePalette();

    CMwNodRef<CMwRefBuffer> Buffer;
};
