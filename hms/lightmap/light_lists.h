#pragma once

#include "plug/file/file_img.h"

// Which lights reach each texel of the atlas. A computation adds a few lights at a time and keeps the strongest; what
// shaders read are lists of their numbers, each stored once.
class CHmsLightLists {
public:
    static constexpr u32 kMaxPerTexel = 8;
    static constexpr u32 kPageSize = 256; // lists lie in the rows of square pages

    CHmsLightLists(u32 width, u32 height, u32 perTexel = kMaxPerTexel);

    // An image with the strengths of up to four lights as its red, green, blue and alpha.
    void AddLights(const CPlugFileImg& strengths, u32 firstLight, u32 count);

    // A texel's list begins in that column and row of its page. The last two lights are in descending order, or the
    // same one twice: there it ends. A texel without light has (255, 255) and page 0, which is no list.
    struct SResult {
        CMwNodRef<CPlugFileImg> Strengths; // the eight of each texel as two colours, one behind the other
        CMwNodRef<CPlugFileImg> Places;    // two bytes for each texel,
        CMwNodRef<CPlugFileImg> Pages;     // and one; a single texel when there is but one page
        std::vector<u16> Lists;
        u32 PageCount = 0; // a power of two
    };
    SResult Build() const;

private:
    struct STexel {
        std::array<u8, kMaxPerTexel> Strengths{}; // descending; 0: none
        std::array<u16, kMaxPerTexel> Lights{};
    };

    u32 m_Width, m_Height, m_PerTexel;
    std::vector<STexel> m_Texels;
};
