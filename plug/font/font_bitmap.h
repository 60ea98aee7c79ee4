#pragma once

#include "plug/font/font.h"

#include <map>

// A font whose characters are parts of a texture.
class CPlugFontBitmap : public CPlugFont {
    MW_CLASS(CPlugFontBitmap, CPlugFont)

    float GetAscentRatio() const override { return FontHeight ? float(FontAscent) / float(FontHeight) : 0.5f; }

    u32 FontHeight = 0, FontAscent = 0; // in texels
    // The box around the capital letters, in heights of the font. If the box is not known, it is empty.
    GmVec2 BBoxCapitalMin{ 1, 1 }, BBoxCapitalMax{ -1, -1 };
    CMwNodRef<CPlugShader> Shader; // draws letters from the font's texture
    std::map<char16_t, SGlyph> Glyphs;
    std::map<std::pair<char16_t, char16_t>, float> Kernings;

private:
    std::optional<SGlyph> FindGlyph(char16_t character) const override;
    float GetKerning(char16_t first, char16_t second) const override;
    CPlugShader* GetShader() const override;
};
