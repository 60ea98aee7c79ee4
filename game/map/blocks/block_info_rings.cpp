/*
 * Frees block models that only keep each other alive, which reference counting alone cannot do.
 * CHolders walks from the models through their variants and cells and counts the references it
 * meets. An object with another number of references than that is held from elsewhere, and
 * everything reachable from it stays. ReleaseUnusedCycles then empties the variants that remain,
 * which breaks the rings.
 */
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/macroblock/macro_block_info.h"

#include <unordered_map>

namespace {

// Counts how often block models hold each other, directly or through other objects, such as their variants and the
// cells of these.
class CHolders {
public:
    explicit CHolders(const std::unordered_set<CGameCtnBlockInfo*>& models)
    {
        // Every model gets its entry first, so that IsUsed finds even those that nothing refers
        // to.
        for (CGameCtnBlockInfo* model : models) m_Counts.try_emplace(model);
        for (CGameCtnBlockInfo* model : models) VisitModel(*model);
    }

    // Marks the objects that other code still holds, and all that they refer to.
    void KeepWhatIsUsed()
    {
        std::vector<CMwNod*> used;
        // If a model is held by one cell and one local variable, its reference count is 2 but
        // HeldBy is 1, so it is in use.
        for (auto& [nod, entry] : m_Counts)
            if (nod->GetRefCount() != entry.HeldBy || entry.HeldBy == 0) used.push_back(nod);
        while (!used.empty()) {
            SEntry& entry = m_Counts[used.back()];
            used.pop_back();
            // An object in a ring comes up again, and this test ends the walk.
            if (std::exchange(entry.IsUsed, true)) continue;
            used.insert(used.end(), entry.Holds.begin(), entry.Holds.end());
        }
    }
    bool IsUsed(CMwNod* nod) const { return m_Counts.at(nod).IsUsed; }

private:
    struct SEntry {
        u32 HeldBy = 0;
        bool IsUsed = false, IsVisited = false;
        std::vector<CMwNod*> Holds;
    };

    // Notes that `holder` holds `held`. Returns true if `held` is seen for the first time.
    bool Hold(CMwNod& holder, CMwNod* held)
    {
        if (!held) return false;
        m_Counts[&holder].Holds.push_back(held);
        SEntry& entry = m_Counts[held];
        // Repeated references count each time, as they do in the reference count. A reference that
        // the visits do not follow makes its target look used, so it is kept.
        ++entry.HeldBy;
        return !std::exchange(entry.IsVisited, true);
    }

    void VisitModel(CGameCtnBlockInfo& model)
    {
        const auto visit = [&](const auto& variant) {
            if (Hold(model, variant.Nod())) VisitVariant(*variant);
        };
        visit(model.VariantBaseGround);
        visit(model.VariantBaseAir);
        for (const auto& variant : model.AdditionalVariantsGround) visit(variant);
        for (const auto& variant : model.AdditionalVariantsAir) visit(variant);
        if (Hold(model, model.IconMacroBlockInfo.Nod()))
            Hold(*model.IconMacroBlockInfo, model.IconMacroBlockInfo->GeneratedBlockInfo.Nod());
        if (auto* const road = NodAs<CGameCtnBlockInfoRoad>(&model)) Hold(model, road->Slope.Nod());
    }

    void VisitVariant(CGameCtnBlockInfoVariant& variant)
    {
        for (const auto& unit : variant.BlockUnitInfos)
            if (Hold(variant, unit.Nod())) VisitUnit(*unit);
    }

    void VisitUnit(CGameCtnBlockUnitInfo& unit)
    {
        for (u32 side = 0; side <= kDown; ++side) Hold(unit, unit.GetClip(side).Nod());
        for (const auto& pylon : unit.Pylons) Hold(unit, pylon.Nod());
        Hold(unit, unit.ReplacementBlockInfo.Nod());
        Hold(unit, unit.PillarBlockInfo.Nod());
        // The recursion ends even in a ring, because Hold returns true once per object.
        if (Hold(unit, unit.OriginalBlockUnitInfo.Nod())) VisitUnit(*unit.OriginalBlockUnitInfo);
    }

    std::unordered_map<CMwNod*, SEntry> m_Counts;
};

} // namespace

void CGameCtnBlockInfo::ReleaseUnusedCycles()
{
    CHolders holders(s_All);
    holders.KeepWhatIsUsed();
    // These references must be taken after the counting, or they would look like outside holders.
    // They also keep each model alive until the loop below is done.
    std::vector<CMwNodRef<CGameCtnBlockInfo>> unused;
    for (CGameCtnBlockInfo* model : s_All)
        if (!holders.IsUsed(model)) unused.push_back(model);
    for (const auto& model : unused)
        for (CGameCtnBlockInfoVariant* variant : model->GetVariants())
            if (!holders.IsUsed(variant)) variant->ClearUnits();
}
