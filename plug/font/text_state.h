#pragma once

#include "core/gm/gm.h"
#include "core/text/text.h"

#include <optional>

// How the next character of a text looks. Codes in the text change it, and it carries over from line to line:
//   $f80        a colour, one hexadecimal digit for red, green and blue
//   $s          embossed, or no longer
//   $< and $>   keep the look, and go back to it; links between them end there
//   $z          the look that the text began with
//   $l $h $p    begin a link, or end it; "[target]" may follow
//   $$          a "$"
// Any other character after a "$", except a line break, is a code too, but changes nothing.
struct SPlugFontTextState {
    struct SLook {
        GmVec4 Color{ 1, 1, 1, 1 };
        bool HasShadow = false;
    };
    struct SLink {
        u32 Kind = 0;                  // 0, 1, 2 for "$l", "$h", "$p"
        CFastStringInt ExplicitTarget; // if empty, the link's own text is the target
        bool HasArea = false;
    };

    void Reset(const GmVec4& color, bool hasShadow = false);
    // Removes the next character from `text` and returns it. Codes before it, such as "$s", change this state. Returns
    // nothing at the end of the text.
    std::optional<char16_t> ReadCharacter(std::u16string_view& text);

    SLook Look;
    std::optional<SLink> Link;

private:
    void ReadCode(std::u16string_view& text);
    void TakeColor(std::u16string_view& text);
    void ReadLink(u32 kind, std::u16string_view& text);

    struct SStyleToRestore {
        SLook Look;
        std::optional<SLink> Link;
        u32 LinkCodeCount;
    };
    SLook m_FirstLook;
    std::vector<SStyleToRestore> m_StylesToRestore;
    u32 m_LinkCodeCount = 0; // how many codes have begun or ended links; "$>" takes back those since its "$<"
};

CFastStringInt StripStyleCodes(std::u16string_view text);
CFastStringInt EscapeStyleCodes(std::u16string_view plain); // doubles each "$", so that it is shown
