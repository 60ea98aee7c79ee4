/*
 * Keeps a short ranking of the strongest lights for each texel and packs the rankings into tables
 * for shaders. AddLights inserts up to four lights at a time into the rankings, which stay sorted
 * by falling strength. Build then turns each ranking into a list sorted by number, lets
 * CListTexture find or store it, and writes down its place. Build changes no member, so more
 * lights can be added afterwards.
 */
#include "hms/lightmap/light_lists.h"

#include <algorithm>
#include <bit>
#include <string_view>
#include <unordered_map>

namespace {

// Stores lists one behind the other. Equal lists are stored only once.
class CListTexture {
public:
    // The number of a page has to fit into the single byte of SPlace::Page.
    static constexpr u32 kSize = CHmsLightLists::kEntriesPerPageSide, kMaxPages = 256;

    struct SPlace {
        u8 x = 255, Row = 255, Page = 0;
    };
    SPlace FindOrAdd(std::u16string_view list)
    {
        if (const auto known = m_Places.find(std::u16string(list)); known != m_Places.end()) return known->second;
        // A list never runs across the end of a row. With 3 numbers at column 254, 254 + 3 > 256,
        // so the list begins in the next row.
        if (m_At % kSize + list.size() > kSize) m_At = (m_At / kSize + 1) * kSize;
        // Once the pages are full, a new list gets the default place, which stands for a texel
        // without light. Lists that are already stored are still found.
        if (m_At + list.size() > kMaxPages * kSize * kSize) return {};
        const SPlace place = { u8(m_At % kSize), u8(m_At / kSize % kSize), u8(m_At / (kSize * kSize)) };
        // Fills the entries that were skipped at the end of a row with zeros.
        Entries.resize(m_At);
        Entries.insert(Entries.end(), list.begin(), list.end());
        m_At = Entries.size();
        m_Places.emplace(list, place);
        return place;
    }

    std::vector<u16> Entries;

private:
    size_t m_At = 0;
    std::unordered_map<std::u16string, SPlace> m_Places;
};

CMwNodRef<CPlugFileImg> NewImage(u32 width, u32 height, u32 nbComp, std::vector<u8> pixels)
{
    const CMwNodRef<CPlugFileImg> image = new CPlugFileImg;
    image->SetPixels({ EPlugImgFormat::Bgra, nbComp, width, height }, std::move(pixels));
    return image;
}

} // namespace

CHmsLightLists::CHmsLightLists(u32 width, u32 height, u32 perTexel)
    : m_Width(width), m_Height(height), m_PerTexel(std::min(perTexel, kMaxPerTexel)), m_Texels(size_t(width) * height)
{
}

// Each light may be added only once for a texel, because a number that occurs twice could end the
// list early.
void CHmsLightLists::AddLights(const CPlugFileImg& strengths, u32 firstLight, u32 count)
{
    constexpr u32 kShifts[] = { 16, 8, 0, 24 };
    const u32 width = std::min(m_Width, strengths.Layout().Width),
              height = std::min(m_Height, strengths.Layout().Height);
    for (u32 y = 0; y < height; ++y)
        for (u32 x = 0; x < width; ++x) {
            const u32 argb = strengths.GetPixel(x, y);
            if (argb == 0) continue;
            STexel& texel = m_Texels[size_t(y) * m_Width + x];
            for (u32 i = 0; i < std::min(count, 4u); ++i) {
                const u8 strength = u8(argb >> kShifts[i]);
                // Finds the first weaker entry. Among equal strengths the earlier light stays in
                // front, and a strength of 0 finds no place at all. With 200, 150, 100, 50 in the
                // list, 120 goes to place 2, and 50 drops out.
                u32 place = 0;
                while (place < m_PerTexel && texel.Strengths[place] >= strength) ++place;
                if (place == m_PerTexel) continue;
                for (u32 k = m_PerTexel - 1; k > place; --k) {
                    texel.Strengths[k] = texel.Strengths[k - 1];
                    texel.Lights[k] = texel.Lights[k - 1];
                }
                texel.Strengths[place] = strength;
                texel.Lights[place] = u16(firstLight + i);
            }
        }
}

CHmsLightLists::SPacked CHmsLightLists::Build() const
{
    std::vector<u8> places(m_Texels.size() * 2, 255), pages(m_Texels.size());
    CListTexture texture;
    for (size_t i = 0; i < m_Texels.size(); ++i) {
        const STexel& texel = m_Texels[i];
        if (texel.Strengths[0] == 0) continue;
        std::u16string list;
        for (u32 k = 0; k < m_PerTexel && texel.Strengths[k] != 0; ++k) list.push_back(texel.Lights[k]);
        // Texels with the same lights share a list even if the order of strengths differs.
        std::ranges::sort(list);
        // Marks the end of the list: 10, 11, 12, 20 becomes 10, 11, 20, 12. As each list has at
        // least two numbers, none can begin in column 255, which keeps the place (255, 255) free
        // for texels without light.
        if (list.size() == 1)
            list.push_back(list[0]);
        else
            std::swap(list[list.size() - 2], list.back());
        const CListTexture::SPlace place = texture.FindOrAdd(list);
        places[2 * i] = place.x;
        places[2 * i + 1] = place.Row;
        pages[i] = place.Page;
    }

    std::vector<u8> strengths(m_Texels.size() * kMaxPerTexel);
    for (size_t i = 0; i < m_Texels.size(); ++i)
        for (u32 k = 0; k < kMaxPerTexel; ++k) {
            constexpr u32 kRedToAlpha[] = { 2, 1, 0, 3 };
            // Strength 5, for example, goes to the second layer (5 / 4 = 1) as green (5 % 4 = 1),
            // which is byte 1 of the texel.
            strengths[(k / 4 * m_Texels.size() + i) * 4 + kRedToAlpha[k % 4]] = m_Texels[i].Strengths[k];
        }

    SPacked result;
    result.Strengths = new CPlugFileImg;
    result.Strengths->SetPixels({ EPlugImgFormat::Bgra, 4, m_Width, m_Height, 2, 1, SPlugImgLayout::Volume },
                                std::move(strengths));
    result.Lists = std::move(texture.Entries);
    constexpr size_t kPage = kEntriesPerPageSide * kEntriesPerPageSide;
    // Rounds up to whole pages, then to a power of two: 131,073 numbers need 3 pages and get 4.
    // Without lists there is still one page, filled with zeros.
    result.PageCount = u32(std::bit_ceil(std::max((result.Lists.size() + kPage - 1) / kPage, size_t(1))));
    result.Lists.resize(result.PageCount * kPage);
    result.Places = NewImage(m_Width, m_Height, 2, std::move(places));
    result.PageNumbers =
        result.PageCount == 1 ? NewImage(1, 1, 1, { 0 }) : NewImage(m_Width, m_Height, 1, std::move(pages));
    return result;
}
