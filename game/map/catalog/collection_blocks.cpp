/*
 * Looks up the models of a collection through its article lists, and makes block models ready for
 * the zones of this collection. BuildArticleLists fills the lists from the catalogue chapter of
 * the collection, and the lookups by ident or index read them, so an index holds until the lists
 * are built anew. PrepareBlockInfos walks from the given models to those they refer to, gives
 * their ground variants zones and heights, and links mirrored models. It finds mirrored models
 * through the block list, which must be filled before. The last methods decide by BlocksShadow
 * which blocks cast shadows.
 */
#include "game/current_game.h"
#include "game/map/blocks/block.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collection.h"
#include "game/map/terrain/genealogy_relations.h"

#include <algorithm>

namespace {

using Articles = CFastBuffer<CMwNodRef<CGameCtnArticle>>;

// The result is empty for a null article, for an article that yields no collector and for a
// collector of another class. Callers thus need to test just the result.
template <class T> CMwNodRef<T> GetCollector(CGameCtnArticle* article, bool onlyIfLoaded = false)
{
    CMwNod* const nod = article ? article->GetCollector(onlyIfLoaded) : nullptr;
    CMwNodRef<T> collector;
    if (nod && nod->IsKindOf(ClassIdOf<T>)) collector.SetNod(nod);
    return collector;
}

// An index past the end gives null instead of a read outside the list. GetCollector accepts that
// null, so the lookups below can chain the two without a test between them.
CGameCtnArticle* GetArticle(const Articles& articles, u32 index)
{
    return index < articles.size() ? articles[index].Get() : nullptr;
}

// Sets AutoTerrainWithFrontiers if the block stands on several columns of ground that differ or are not flat. Such a
// block may bring its own ground along. Returns the number of columns, or 0 if the flag is set.
u32 UpdateAutoTerrainFrontierFlag(CGameCtnBlockInfoVariantGround& variant)
{
    const auto& terrains = variant.AutoTerrains;
    variant.AutoTerrainWithFrontiers = false;
    // With no column or a single one the loop does not run: the flag stays false and the result is
    // 0 or 1. A result of 0 thus means either no columns or a set flag.
    for (size_t i = 1; i < terrains.size(); ++i) {
        const CGameCtnZoneGenealogy* const a = terrains[i - 1]->Genealogy.Get();
        const CGameCtnZoneGenealogy* const b = terrains[i]->Genealogy.Get();
        // A column without a genealogy counts as different, because nothing shows that its ground
        // matches.
        if (a && b && IsSameGenealogy(*a, *b) && a->IsCurrentFlat()) continue;
        variant.AutoTerrainWithFrontiers = true;
        return 0;
    }
    return u32(terrains.size());
}

// Shifts the columns of ground so that the lowest zone lies at height 0. A negative height does not count as low: as a
// u32, it is the highest.
void LowerToGround(CGameCtnBlockInfoVariantGround& variant)
{
    // This start value is also what a height of -1 becomes as a u32. If it is still there after
    // the loop, no column has a height to go by, and nothing is shifted.
    u32 lowest = 0xFFFFFFFF;
    for (const auto& terrain : variant.AutoTerrains)
        if (terrain->Genealogy)
            for (const s32 height : terrain->Genealogy->ZoneHeights) lowest = std::min(lowest, u32(height));
    if (lowest == 0 || lowest == 0xFFFFFFFF) return;
    // The subtraction wraps as a u32 and becomes a negative shift. If the lowest height is 2, the
    // change is -2, and the heights 2 and 5 become 0 and 3.
    const s32 change = s32(0 - lowest);
    for (const auto& terrain : variant.AutoTerrains) {
        CGameCtnZoneGenealogy* const column = terrain->Genealogy.Get();
        if (!column) continue;
        for (s32& height : column->ZoneHeights) height = WrappingSum(height, change);
        // The bottom and the top must move by the same change as the zones, or the column would
        // contradict its own zone heights.
        column->SetHeights(WrappingSum(column->BottomHeight, change), WrappingSum(column->TopHeight, change));
    }
}

} // namespace

CGameCtnArticle* CGameCtnCollection::FindBlockInfoArticle(const SGameCtnIdentifier& ident) const
{
    return GetArticle(ArticleBlockInfoList, m_BlockInfoFinder.FindIgnoringAuthor(ArticleBlockInfoList, ident));
}

CMwNodRef<CGameCtnBlockInfo> CGameCtnCollection::FindBlockInfo(const SGameCtnIdentifier& ident) const
{
    return GetCollector<CGameCtnBlockInfo>(FindBlockInfoArticle(ident));
}

CMwNodRef<CGameCtnMacroBlockInfo> CGameCtnCollection::FindMacroBlockInfo(const SGameCtnIdentifier& ident) const
{
    return GetMacroBlockInfo(m_MacroBlockInfoFinder.FindIgnoringAuthor(ArticleMacroBlockInfoList, ident));
}

CMwNodRef<CGameCtnBlockInfo> CGameCtnCollection::GetBlockInfo(u32 index) const
{
    return GetCollector<CGameCtnBlockInfo>(GetArticle(ArticleBlockInfoList, index));
}

CMwNodRef<CGameCardEventInfo> CGameCtnCollection::GetCardEventInfo(u32 index) const
{
    return GetCollector<CGameCardEventInfo>(GetArticle(ArticleCardEventInfoList, index));
}

CMwNodRef<CGameCtnMacroBlockInfo> CGameCtnCollection::GetMacroBlockInfo(u32 index, bool onlyIfLoaded) const
{
    return GetCollector<CGameCtnMacroBlockInfo>(GetArticle(ArticleMacroBlockInfoList, index), onlyIfLoaded);
}

// Sorts the articles of the collection's chapter into one list for each kind of collector in the
// table.
void CGameCtnCollection::BuildArticleLists()
{
    const std::pair<u32, Articles*> lists[] = {
        { ClassIdOf<CGameCtnBlockInfo>, &ArticleBlockInfoList },
        { ClassIdOf<CGameCtnObjectInfo>, &ArticleObjectInfoList },
        { ClassIdOf<CGameCardEventInfo>, &ArticleCardEventInfoList },
        { ClassIdOf<CGameCtnMacroBlockInfo>, &ArticleMacroBlockInfoList },
        { ClassIdOf<CGameCtnMacroDecals>, &ArticleMacroDecalsList },
    };
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    const CGameCtnChapter* const chapter = catalog ? catalog->FindChapterByCollection(CollectionId) : nullptr;
    // This test comes before the lists are cleared. If the catalogue or the chapter is missing, or
    // the chapter is empty, the lists and HasTerrainArticles keep what they had.
    if (!chapter || chapter->GetArticles().empty()) return;
    // The lists are made anew, because blocks come and go with maps, titles and downloads.
    for (const auto& entry : lists) entry.second->clear();
    HasTerrainArticles = false;
    for (const auto& article : chapter->GetArticles()) {
        // The first matching row wins, so an article lands in one list at most.
        const auto list =
            std::ranges::find_if(lists, [&](const auto& entry) { return article->IsCollectorOfClass(entry.first); });
        // Articles of other kinds are left out, and they do not count for HasTerrainArticles
        // either.
        if (list == std::end(lists)) continue;
        list->second->push_back(article);
        HasTerrainArticles |= article->IsTerrainBlock() && !article->Desc.IsInternal;
    }
}

// Changes the chapter but does not touch the article lists, which follow at the next
// BuildArticleLists. Returns false if there is no chapter or it lacks the collector.
bool CGameCtnCollection::RemoveCollectorFromChapter(const CGameCtnCollector& collector) const
{
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    CGameCtnChapter* const chapter = catalog ? catalog->FindChapterByCollection(CollectionId) : nullptr;
    const u32 index = chapter ? chapter->IndexOfArticle(collector.Ident) : CGameCtnChapter::kNone;
    if (index == CGameCtnChapter::kNone) return false;
    chapter->RemoveArticleAt(index);
    return true;
}

// Goes by the file of the decoration, so the ident comes from the article in the catalogue. The
// result is empty if the catalogue, the file or the article is missing.
std::optional<SGameCtnIdentifier> CGameCtnCollection::GetDefaultDecorationIdent() const
{
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    const CGameCtnArticle* const article =
        catalog && DefaultDecoration.Fid ? catalog->FindArticleByCollectorFid(*DefaultDecoration.Fid) : nullptr;
    return article ? std::optional(article->Ident) : std::nullopt;
}

// Lets a terrain block need the ground that it shows, and no other.
void CGameCtnCollection::SetAutoTerrainToOwnZone(const CGameCtnBlockInfo& model,
                                                 CGameCtnBlockInfoVariantGround& variant) const
{
    CGameCtnZone* const zone = model.ZoneLink.Get();
    // A frontier stands for itself, while a flat zone is reached by the frontier that leads to it
    // from the void. For another kind of zone, or none, this stays null, and the variant ends up
    // with no auto terrain because the old ones are cleared all the same.
    auto* frontier = NodAs<CGameCtnZoneFrontier>(zone);
    if (zone && zone->IsKindOf(ClassIdOf<CGameCtnZoneFlat>)) frontier = FindVoidFrontier(zone->ZoneId);
    variant.ClearAutoTerrains();
    if (!frontier) return;
    CGameCtnZoneGenealogy column;
    // RebuildGenealogy fills a column in the same order: base height, frontiers, then the current
    // zone.
    column.BaseHeight = 0;
    column.AddZone(*frontier);
    column.SetCurrentZone(zone, CGameCtnZoneGenealogy::kNoIndex, kNorth);
    variant.AutoTerrains.push_back(new CGameCtnAutoTerrain({}, column));
}

// Works through a list that grows while it is read, so models reached by way of replacements,
// clips and mirrored models are prepared too. The result is the number of ground columns of the
// first model that is not null, taken from its last ground variant.
u32 CGameCtnCollection::PrepareBlockInfos(std::span<const CMwNodRef<CGameCtnBlockInfo>> blockInfos) const
{
    u32 result = 0;
    std::vector<CMwNodRef<CGameCtnBlockInfo>> models;
    // Null is known from the start, so `add` drops missing references without a test of its own.
    // The set also ends cycles, such as two blocks that replace each other.
    std::unordered_set<const CMwNod*> known{ nullptr };
    const auto add = [&](CMwNod* model) {
        if (known.insert(model).second) models.push_back(AsBlockInfoUnchecked(model));
    };
    for (const auto& blockInfo : blockInfos) add(blockInfo.Nod());
    // Counts by index because `add` may move the elements of `models`, which would break
    // iterators. The reference `model` stays good, as it refers to the node and not to the
    // element.
    for (size_t i = 0; i < models.size(); ++i) {
        CGameCtnBlockInfo& model = *models[i];
        const EBlockKind kind = model.GetKind();
        const bool isOwnGround = kind == EBlockKind::Flat || kind == EBlockKind::Frontier;
        for (CGameCtnBlockInfoVariantGround* variant : model.GetVariantsGround()) {
            if (!variant->HasAutoTerrainZones()) {
                if (isOwnGround)
                    SetAutoTerrainToOwnZone(model, *variant);
                else {
                    // Heights first count from the void. Ground behind a frontier that rises by 2
                    // comes out at height 2, and LowerToGround brings it back to 0, where a model
                    // expects its lowest ground.
                    for (const auto& terrain : variant->AutoTerrains)
                        if (terrain->Genealogy) RebuildGenealogy(*terrain->Genealogy, 0, true);
                    LowerToGround(*variant);
                }
                variant->UpdateDerived(kind);
            }
            // Runs also for variants that had their zones already, since the result is needed for
            // them as well.
            const u32 terrainCount = UpdateAutoTerrainFrontierFlag(*variant);
            if (i == 0) result = terrainCount;
        }
        for (const CGameCtnBlockInfoVariant* variant : model.GetVariants())
            for (const auto& unit : variant->BlockUnitInfos) {
                add(unit->ReplacementBlockInfo.Nod());
                for (const auto& clip : unit->Clips) add(clip.Nod());
            }
        if (!model.SymmetricalBlockInfoId.IsAssigned()) continue;
        const CMwNodRef<CGameCtnBlockInfo> mirrored =
            FindBlockInfo({ model.SymmetricalBlockInfoId, model.Ident.Collection, model.Ident.Author });
        model.SymmetricalBlockInfoConnected = mirrored.Get();
        // A mirrored model with a link of its own is not queued. If A and B mirror each other, A
        // links to B and queues it, and B then links back to A.
        if (mirrored && !mirrored->SymmetricalBlockInfoConnected) add(mirrored.Get());
    }
    return result;
}

// A null model gives 0.
u32 CGameCtnCollection::PrepareBlockInfo(CGameCtnBlockInfo* blockInfo) const
{
    return PrepareBlockInfos(std::array{ CMwNodRef(blockInfo) });
}

// True also in the mode that leaves out water. DoesBlockCastShadow then decides for the single
// block.
bool CGameCtnCollection::TerrainBlocksCastShadows() const
{
    return BlocksShadow == EBlocksShadow::AllButWaterOrUnderGnd || BlocksShadow == EBlocksShadow::All;
}

// Just flat zones can count as water here, so a frontier beside water does not.
static bool IsWater(const CGameCtnBlockInfo& model)
{
    const CGameCtnZone* const zone = model.IsTerrain() ? model.ZoneLink.Get() : nullptr;
    return zone && zone->IsKindOf(ClassIdOf<CGameCtnZoneFlat>) && zone->WaterType != EZoneWaterType::None;
}

bool CGameCtnCollection::DoesBlockCastShadow(const CGameCtnBlock& block) const
{
    const CGameCtnBlockInfo* const model = block.BlockInfo.Get();
    switch (BlocksShadow) {
    case EBlocksShadow::None:
        return false;
    case EBlocksShadow::AllButLandscape:
        return !block.IsTerrain();
    case EBlocksShadow::AllButWaterOrUnderGnd:
        // A block without a model counts as neither water nor underground, and so casts a shadow.
        return !(model && (IsWater(*model) || model->VariantBaseAir->IsAllUnderground()));
    default:
        return true;
    }
}
