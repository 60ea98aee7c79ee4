/*
 * Registers the event card and the list of cards, so that both can be created by class id and read
 * from files, and makes the icon of a card when it is first asked for.
 */
#include "game/map/catalog/card_events.h"

#include "core/chunk_rows.h"
#include "plug/file/bitmap.h"

// clang-format off
MW_CLASS_TABLE(CGameCardEventInfo) = {
    .ClassId = 0x03107000,
    .Factory = MwNew<CGameCardEventInfo>,
    .Members = {
        FIELD(EventId),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(CFastString(), CFastStringInt(), CFastStringInt(), it.EventId)},
        {0x001, kReadOnly},
        {0x002, kSaved, STORES(it.EventId)},
    },
};

MW_CLASS_TABLE(CGameCardEventListInfo) = {
    .ClassId = 0x03134000,
    .Factory = MwNew<CGameCardEventListInfo>,
    .Chunks = {
        {0x000, kSaved},
    },
};
// clang-format on

CPlugBitmap* CGameCardEventInfo::GetIconBitmap()
{
    // Without an icon the member stays null, and the next call tries again.
    if (!IconBitmap) IconBitmap = CreateIconBitmap();
    return IconBitmap.Get();
}
