#pragma once

#include "core/gm/gm_2d.h"
#include "plug/font/text_state.h"
#include "plug/plug.h"

class CUrlLinks;

struct SPlugFontSize {
    float Height = 1;
    float RatioXY = 1; // widens the characters
};

// Turns a line of text into quads. The screen's left is +x: a line begins at x = 0 and ends at minus its width. The
// base line is y = 0.
class CPlugFont : public CPlug {
    MW_CLASS(CPlugFont, CPlug)

    // The place of a character in a line and in the texture. Lengths are in heights of the font.
    struct SGlyph {
        float Advance = 0;
        GmRect Quad;    // measured from the pen, with x in the direction of writing; a blank has no area
        GmRect Texture; // texture coordinates at the quad's edges
    };
    struct SLineOptions {
        SPlugFontSize Size = {};
        float ClipWidth = 0; // if above 0, the part of the line beyond it is cut off
        CUrlLinks* Links = nullptr;
        bool IsDynamic = false; // the geometry will change often
    };

    // Builds the glyphs of a line below `node`, and removes those that an earlier call has built there. Without a node,
    // only measures the line and finds its links. Returns the width of the whole line, even if a part of it is cut off.
    float BuildText(CPlugTree* node, std::u16string_view text, const SLineOptions& line,
                    SPlugFontTextState& state) const;
    // Like BuildText, for a text that has only this line and so needs no state from the line before.
    float BuildTextOnce(CPlugTree* node, std::u16string_view text, const SLineOptions& line, const GmVec4& color,
                        bool hasShadow = false) const;
    float MeasureText(std::u16string_view text, SPlugFontSize size) const;
    static void ClearText(CPlugTree& node);

    virtual float GetAscentRatio() const { return 0.5f; }

protected:
    // empty if the font lacks the character, which is then left out
    virtual std::optional<SGlyph> FindGlyph(char16_t character) const = 0;
    virtual float GetKerning(char16_t /*first*/, char16_t /*second*/) const { return 0; }
    virtual CPlugShader* GetShader() const { return nullptr; }
};
