// Finds out from the catalogue what a map needs, what of it is missing, and whether two maps have the same blocks.
#include "game/current_game.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/block.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"

#include <algorithm>
#include <set>
#include <tuple>

// Null stands for three cases alike: there is no catalogue, it has no chapter for the map's
// collection, or that chapter has no collection file.
CGameCtnChapter* CGameCtnChallenge::GetChapter() const
{
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    CGameCtnChapter* const chapter = catalog ? catalog->FindChapterByCollection(Identifier.Collection) : nullptr;
    return chapter && chapter->CollectionFid ? chapter : nullptr;
}

const SGameCtnIdentifier& CGameCtnChallenge::GetEffectiveVehicle() const
{
    // The first source that applies wins: the map's own vehicle, the game's default, the loaded
    // collection, then the chapter's header. A loaded collection ends the search even if its
    // vehicle is unassigned. With no source at all, the map's own unassigned identifier is
    // returned, so callers must test the Id.
    if (VehicleIdentifier.Id.IsAssigned()) return VehicleIdentifier;
    if (CurrentGame().DefaultVehicle.Id.IsAssigned()) return CurrentGame().DefaultVehicle;
    if (Collection) return Collection->VehicleIdent;
    const CGameCtnChapter* const chapter = GetChapter();
    return chapter ? chapter->Header.Vehicle : VehicleIdentifier;
}

std::array<u32, 4> CGameCtnChallenge::GetPackMask() const
{
    if (!Collection) return m_HeaderValues.PackMask;
    const auto& [first, others] = Collection->CollectionPackMask;
    return { first, others[0], others[1], others[2] };
}

namespace {

// Collects the identifiers of blocks or items that the catalogue does not have. Looks each of them up only once.
class CMissingModels {
public:
    void Check(const SGameCtnIdentifier& ident, auto isThere)
    {
        // A second insert of the same three values fails, so a model that is used a thousand times
        // is looked up once and listed at most once, in the order of first use.
        if (!m_Known.insert({ ident.Id.Value, ident.Collection.Value, ident.Author.Value }).second) return;
        const CGameCtnArticle* const article = CurrentGame().Catalog->FindArticle(ident);
        if (!article || !isThere(*article)) Missing.push_back(ident);
    }
    std::vector<SGameCtnIdentifier> Missing;

private:
    std::set<std::array<u32, 3>> m_Known;
};

} // namespace

std::vector<SGameCtnIdentifier> CGameCtnChallenge::CollectMissingModels() const
{
    // CMissingModels uses the catalogue without a null check. A chapter proves that there is a
    // catalogue, so this test must come first.
    if (!GetChapter()) return { { CMwId("<collection>"), {}, {} } };
    // Blocks and items need separate sets of known identifiers, because the same identifier may be
    // fine as a block but not as an item.
    CMissingModels blocks, items;
    for (const auto& block : Blocks)
        blocks.Check(block->Identifier,
                     [](const CGameCtnArticle& article) { return article.IsBlockInfo() || article.IsMacroBlock(); });
    for (const auto& item : AnchoredObjects)
        items.Check(item->Identifier, [](const CGameCtnArticle& article) { return article.IsPlaceableItem(); });
    for (const SGameCtnIdentifier& item : items.Missing)
        if (std::ranges::find(blocks.Missing, item) == blocks.Missing.end()) blocks.Missing.push_back(item);
    return std::move(blocks.Missing);
}

bool CGameCtnChallenge::HasSameLayout(const CGameCtnChallenge& a, const CGameCtnChallenge& b)
{
    const CGameCtnChapter* const chapter = a.GetChapter();
    if (!chapter || chapter != b.GetChapter()) return false;
    struct SLayout {
        std::set<std::array<u32, 6>> Blocks;
        // Repeated blocks count here, although the set merges them: two equal blocks give a Count
        // of 2 but one entry.
        size_t Count = 0;
        // Min starts at the highest u32, so that the first counted block replaces it on each axis.
        GmNat3 Min{ ~0u, ~0u, ~0u }, Max;
    };
    const auto getLayout = [&](const CGameCtnChallenge& map) {
        SLayout layout;
        for (const auto& block : map.Blocks) {
            // Neither the ground nor editable blocks enter the count, the bounds or the set.
            if (block->Identifier.Id == chapter->Header.DefaultZoneBlockId || block->Flags.Editable) continue;
            const auto [x, y, z] = block->Coord;
            ++layout.Count;
            layout.Blocks.insert(
                { x, y, z, block->Dir, block->Identifier.Id.Value, block->Identifier.Collection.Value });
            layout.Min = { std::min(layout.Min.x, x), std::min(layout.Min.y, y), std::min(layout.Min.z, z) };
            layout.Max = { std::max(layout.Max.x, x), std::max(layout.Max.y, y), std::max(layout.Max.z, z) };
        }
        return layout;
    };
    const SLayout first = getLayout(a), second = getLayout(b);
    return first.Count == second.Count && first.Min == second.Min && first.Max == second.Max &&
           std::ranges::includes(first.Blocks, second.Blocks);
}
