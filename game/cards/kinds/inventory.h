#pragma once

#include "control/lists/list_item.h"
#include "control/tool_tip_manager.h"
#include "core/buffer.h"
#include "game/cards/card_generic.h"
#include "game/cards/grid_card.h"

class CGameCtnCollector;

// An event card, as the editor of decks lists it.
struct SGameCardEventRow {
    CFastStringInt Name, Text, FurtherText;
    CFastString Kind; // its kind, such as "Combat_Staff"
    u32 Level = 0, RedMarkCount = 0, GreenMarkCount = 0, BlueMarkCount = 0;
    CMwNodRef<CPlugBitmap> Icon = {};
};

// Shows things in a grid, "GridItems", and on free cards beside it. When the player picks a thing, a callback tells the
// code that fills the inventory.
class CGameControlFrameInventory : public CControlFrame {
    MW_CLASS(CGameControlFrameInventory, CControlFrame)

    void InitItems(); // finds the grid and the free cards; to be called again when the controls have changed
    void Reset();     // empties the grid and the free cards

    // Does nothing if there are more collectors than free cards.
    void SetFreeCardCollectors(std::span<const CMwNodRef<CGameCtnCollector>> collectors);
    void SetGridCardEvents(std::span<const SGameCardEventRow> events);
    void SetGridTexts(std::span<const CFastStringInt> texts);
    void SetGridSelectionCallback(const CMwNodCall<>& call);
    void SetGridUseCustomSelection(bool usesCustom);

    CGameControlGridCard* GetGrid() const { return GridCards.Get(); }
    // Returns the index of the free card for which FreeCardPicked, FreeCardFocusGained or FreeCardFocusLost is running,
    // otherwise kNoPlace.
    u32 GetCallingFreeCardIndex() const { return m_CallingFreeCardIndex; }
    CMwNodCall<> FreeCardPicked, FreeCardFocusGained, FreeCardFocusLost;
    CMwNodCall<> GridFocusGained, GridFocusLost; // changes only count from the next InitItems on

private:
    using FRows = std::vector<CMwNodRef<CControlListItem>>;
    void FindFreeCards(CControlContainer& container);
    void ShowOnFreeCards(FRows rows);
    void ShowInGrid(const FRows& rows);
    void CallOwner(u32 freeCard, const CMwNodCall<>& call);
    void OnFreeCardPicked();
    void OnFreeCardFocusGained(CGameControlCard* card);
    void OnFreeCardFocusLost(CGameControlCard* card);
    u32 FindFreeCard(const CGameControlCard* card) const;

    CMwNodLink<CGameControlGridCard> GridCards;
    CFastBuffer<CMwNodRef<CGameControlCardGeneric>> FreeCards;
    FRows m_FreeRows;
    CMwNodCall<> m_GridSelectCallback;
    u32 m_CallingFreeCardIndex = kNoPlace;
};

// Several inventories. Reset empties them all, and removes them from the list.
class CGameControlFrameInventoryManager : public CControlFrame {
    MW_CLASS(CGameControlFrameInventoryManager, CControlFrame)

    void Reset();

    std::vector<CMwNodLink<CGameControlFrameInventory>> Inventories;

private:
    CMwNodRef<CControlToolTipManager> ToolTipManager{ new CControlToolTipManager };
};
