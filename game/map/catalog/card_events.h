#pragma once

#include "game/map/collector.h"

// An event card, as a catalogue lists it. Authors of maps choose decks of such cards for cells of blocks.
class CGameCardEventInfo : public CGameCtnCollector {
    MW_CLASS(CGameCardEventInfo, CGameCtnCollector)

    CGameCardEventInfo() { KeepIconFid = true; }
    CPlugBitmap* GetIconBitmap(); // null without an icon

    CFastString EventId;

private:
    CMwNodRef<CPlugBitmap> IconBitmap;
};

class CGameCardEventListInfo : public CGameCtnCollector {
    MW_CLASS(CGameCardEventListInfo, CGameCtnCollector)
};
