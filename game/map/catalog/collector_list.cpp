/*
 * Keeps a list of stocks, each an identifier with a count, and describes how it is exposed and
 * archived. A zero count means the stock is absent: SetCount removes such entries at once, and
 * writing removes them again because the count column can also be changed without SetCount.
 */
#include "game/map/catalog/collector_list.h"

#include "core/buffer_column.h"
#include "core/chunk_rows.h"
#include "core/members/member_tags.h"

#include <algorithm>

static void DoField(CClassicArchive& archive, CGameCtnCollectorList::SStock& stock)
{
    stock.Archive(archive);
    archive.DoNat32(&stock.Count);
}

// clang-format off
MW_CLASS_TABLE(CGameCtnCollectorList) = {
    .ClassId = 0x0301B000,
    .Factory = MwNew<CGameCtnCollectorList>,
    .Members = {
        FIELD(Bob, .Access = kRead),
        COLUMN(BlockStockIds, Stocks, &SStock::Id, .Access = kRead),
        COLUMN(BlockStockNbAvailables, Stocks, &SStock::Count, .Access = kReadWrite | kFixedLength),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(
            if (archive.IsWriting) it.RemoveEmpty();
            DoList(archive, it.Stocks, 4 * sizeof(u32)))},
    },
};
// clang-format on

CGameCtnCollectorList::SStock* CGameCtnCollectorList::Find(const SGameCtnIdentifier& ident)
{
    // The author is not compared, so identifiers that differ only in author share one stock.
    const auto found = std::ranges::find_if(
        Stocks, [&](const SStock& stock) { return stock.Id == ident.Id && stock.Collection == ident.Collection; });
    return found == Stocks.end() ? nullptr : &*found;
}

void CGameCtnCollectorList::SetCount(const SGameCtnIdentifier& ident, s32 count)
{
    SStock* stock = Find(ident);
    if (count > 0) {
        if (!stock) stock = &Add(ident, 0);
        // Caps the count: 1200 is stored as 999.
        stock->Count = u32(std::min(count, 999));
    } else if (stock) {
        // Zero and negative counts both end here, and the entry is then erased.
        stock->Count = 0;
        RemoveEmpty();
    }
}

void CGameCtnCollectorList::RemoveEmpty()
{
    std::erase_if(Stocks, [](const SStock& stock) { return stock.Count == 0; });
}
