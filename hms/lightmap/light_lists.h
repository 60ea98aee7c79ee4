#pragma once

#include "plug/file/file_img.h"

// Records which lights reach each texel of the atlas. A computation adds a few lights at a time, and each texel keeps
// the strongest ones. Shaders read lists of the lights' numbers. Equal lists are stored once.
class CHmsLightLists {
public:
    static constexpr u32 kMaxPerTexel = 8;
    static constexpr u32 kEntriesPerPageSide = 256;

    CHmsLightLists(u32 width, u32 height, u32 perTexel = kMaxPerTexel);

    // `strengths` is an image that holds the strengths of up to four lights as red, green, blue and alpha.
    void AddLights(const CPlugFileImg& strengths, u32 firstLight, u32 count);

    // The list of a texel begins in the column and the row that `Places` holds for it, on the page that `PageNumbers`
    // holds. The numbers of the lights ascend, but for the last one: the list ends at the first number that is not
    // higher than the one before. A list of a single light holds its number twice. A texel without light has the place
    // (255, 255) and page 0, where no list begins.
    struct SPacked {
        CMwNodRef<CPlugFileImg> Strengths;   // eight for each texel, the greatest first: four in each of two layers
        CMwNodRef<CPlugFileImg> Places;      // two bytes for each texel: the column and the row where its list begins
        CMwNodRef<CPlugFileImg> PageNumbers; // one byte for each texel; a single texel if there is only one page
        std::vector<u16> Lists;
        u32 PageCount = 0; // always a power of two
    };
    SPacked Build() const;

private:
    struct STexel {
        std::array<u8, kMaxPerTexel> Strengths{}; // the strengths of `Lights`, the greatest first; 0: no light
        std::array<u16, kMaxPerTexel> Lights{};
    };

    u32 m_Width, m_Height, m_PerTexel;
    std::vector<STexel> m_Texels;
};
