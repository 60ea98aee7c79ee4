#include "core/gm/gm_rect_packer.h"

#include <algorithm>
#include <optional>

namespace {

// An area that is cut into ever smaller free parts.
class CPackingArea {
public:
    CPackingArea(GmVec2 size, float margin) : m_Free{ { {}, size } }, m_Margin(margin) {}

    // The lower left corner of the rectangle in the first part that has room for it.
    std::optional<GmVec2> Insert(GmVec2 size)
    {
        for (auto part = m_Free.begin(); part != m_Free.end(); ++part) {
            const auto [corner, room] = *part;
            const GmVec2 margin{ corner.x > 0 ? m_Margin : 0, corner.y > 0 ? m_Margin : 0 };
            const GmVec2 taken = size + margin, left = room - taken;
            if (left.x < 0 || left.y < 0) continue;

            // The larger rest is cut off first, and so comes last.
            SPart right{ { corner.x + taken.x, corner.y }, { left.x, taken.y } };
            SPart above{ { corner.x, corner.y + taken.y }, { taken.x, left.y } };
            const bool isRightLarger = left.x > left.y;
            if (isRightLarger)
                right.Size.y = room.y;
            else
                above.Size.x = room.x;
            part = m_Free.erase(part);
            for (const SPart& rest : { isRightLarger ? right : above, isRightLarger ? above : right })
                if (rest.Size.x > 0 && rest.Size.y > 0) part = m_Free.insert(part, rest);
            return corner + margin;
        }
        return {};
    }

private:
    struct SPart {
        GmVec2 Corner, Size;
    };
    std::vector<SPart> m_Free;
    const float m_Margin;
};

} // namespace

std::vector<GmIso3> GmRectPacker::Pack() const
{
    const auto areaOf = [this](size_t i) { return Rects[i].GetSize().x * Rects[i].GetSize().y; };
    std::vector<size_t> order;
    float total = 0;
    for (size_t i = 0; i < Rects.size(); ++i) {
        const GmVec2 size = Rects[i].GetSize();
        if (size.x < 0 || size.y < 0 || !std::isfinite(areaOf(i))) continue;
        order.push_back(i);
        total += areaOf(i);
    }
    std::vector<GmIso3> placements(Rects.size());
    if (total == 0) return placements;
    std::ranges::stable_sort(order, {}, areaOf);
    std::ranges::reverse(order);

    const GmRect& largest = Rects[order[0]];
    const auto packInto = [&](GmVec2 size) {
        CPackingArea area(size, Margin);
        return std::ranges::all_of(order, [&](size_t i) {
            const std::optional<GmVec2> corner = area.Insert(Rects[i].GetSize());
            if (corner)
                placements[i].Transl =
                    *corner - GmVec2{ Rects[i].XMin, Rects[i].YMin } + GmVec2{ largest.XMin, largest.YMin };
            return corner.has_value();
        });
    };
    // In the shape of the largest, and at first with no room to spare.
    const float tightest = std::sqrt(total / areaOf(order[0]));
    float growth = 1;
    for (u32 failures = 1; !packInto(largest.GetSize() * (growth * tightest)); ++failures)
        growth *= failures < 10 ? 1.01f : 1.02f;
    return placements;
}
