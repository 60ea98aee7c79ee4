/*
 * Registers the test control's class, makes a font for tests, and archives the control's state.
 */
#include "tests/controls.h"

#include "core/archive_fields.h"
#include "plug/font/font_bitmap.h"

MW_CLASS_TABLE(CTestControl) = { .ClassId = ClassIdOf<CTestControl>, .Factory = MwNew<CTestControl> };

CMwNodRef<CPlugFont> NewFont()
{
    const CMwNodRef<CPlugFontBitmap> font = new CPlugFontBitmap;
    for (char16_t letter = ' '; letter <= '~'; ++letter) font->Glyphs[letter] = { 1, { 0, 0, 1, 1 }, { 0, 0, 1, 1 } };
    return font.Get();
}

void CTestControl::ArchiveControlState(CClassicArchive& archive, u8* version)
{
    // Writing stops here for state 0 and leaves `version` untouched; reading always goes on.
    if (archive.IsWriting && State == 0) return;
    DoFields(archive, State);
    *version = 1;
}
