/*
 * Builds the short and the detailed text about how many vertices a block shows. CountVertices
 * walks the tree of each object, SStats gathers the results for one variant, and GetStatsText
 * joins ground and air and stores both texts in the model.
 */
#include "core/text/format.h"
#include "game/map/blocks/block_info.h"
#include "plug/geometry/tree_visual_mip.h"
#include "plug/geometry/visuals/visual.h"
#include "scene/objects/mobil.h"

#include <algorithm>

namespace {

struct SDetail {
    u32 Near = 0, Far = 0; // how many vertices a tree has when it is seen from near, and from afar
};

SDetail CountVertices(const CPlugTree& tree)
{
    SDetail detail;
    if (tree.Visual) detail.Near = detail.Far = tree.Visual->GetVertexCount();
    for (const auto& child : tree.GetChilds()) {
        const SDetail below = CountVertices(*child);
        detail.Near += below.Near;
        detail.Far += below.Far;
    }
    // A tree with levels shows one of them at a time, so the first counts for near and the last
    // for far. Levels of 5000 and 1000 vertices add 5000 to Near and 1000 to Far.
    const auto* const mip = NodAs<CPlugTreeVisualMip>(&tree);
    if (!mip || mip->GetLevels().empty()) return detail;
    const auto& levels = mip->GetLevels();
    detail.Near += CountVertices(*levels.front()).Near;
    detail.Far += CountVertices(*levels.back()).Far;
    return detail;
}

// Statistics of all objects that may show a variant.
struct SStats {
    explicit SStats(const CGameCtnBlockInfoVariant& variant)
    {
        u64 nearSum = 0, farSum = 0;
        for (const auto& slot : variant.MobilSlots)
            for (const auto& entry : slot) {
                const CPlugTree* const tree = entry->Mobil ? entry->Mobil->GetTree() : nullptr;
                const SDetail detail = tree ? CountVertices(*tree) : SDetail();
                Min = Min ? std::min(Min, detail.Far) : detail.Far;
                Max = std::max(Max, detail.Far);
                ++Count;
                CountWithLevels += detail.Near != detail.Far;
                nearSum += detail.Near;
                farSum += detail.Far;
            }
        // Adding half of the divisor rounds to the nearest percent. The sums 8000 near and 4000
        // far give 808000 / 16000, which is 50.
        if (nearSum) Percent = u32((200 * farSum + nearSum) / (2 * nearSum));
        std::unordered_set<u64> columns;
        // The key packs x into the upper and z into the lower 32 bits, so cells on top of each
        // other count as one column.
        for (const auto& unit : variant.BlockUnitInfos) columns.insert(u64(unit->Offset.x) << 32 | unit->Offset.z);
        // At least 1, because GetStatsText divides by it.
        Columns = std::max(u32(columns.size()), 1u);
    }

    CFastString GetText(const char* label) const
    {
        if (Max == 0) return {};
        CFastString text = Format("%s: %uxz", label, Columns);
        text += Min < Max ? Format(" %u-%uv", Min, Max) : Format(" %uv", Max);
        text += Format(" %u%%lod", Percent);
        // The share of objects whose count changes with distance is left out when it is none or
        // all of them.
        if (CountWithLevels && CountWithLevels != Count) text += Format("(%u%%ld)", 100 * CountWithLevels / Count);
        return text;
    }

    u32 Min = 0, Max = 0; // the fewest and the most vertices that an object shows from afar
    u32 Percent = 0;      // how many vertices objects show from afar, in percent of those from near
    u32 Count = 0, CountWithLevels = 0;
    u32 Columns = 1;
};

} // namespace

const CFastString& CGameCtnBlockInfo::GetStatsText()
{
    if (!m_StatsText.empty()) return m_StatsText;
    const SStats ground(*VariantBaseGround), air(*VariantBaseAir);
    const u32 perColumn = std::max(ground.Max / ground.Columns, air.Max / air.Columns);
    m_StatsText = perColumn ? Grouped(perColumn) + "vu" : "??";
    m_DetailedStatsText = perColumn ? Widen(ground.GetText("   Ground") + air.GetText("   Air")) : CFastStringInt();
    return m_StatsText;
}
