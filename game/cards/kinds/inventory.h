#pragma once

#include "control/lists/list_item.h"
#include "control/tool_tip_manager.h"
#include "core/buffer.h"
#include "game/cards/card_generic.h"
#include "game/cards/grid_card.h"

class CGameCtnCollector;

// An event on a card, as the editor offers it.
struct SGameCardEventRow {
    CFastStringInt Name, Text, FurtherText;
    CFastString Key; // of its kind
    u32 Level = 0, RedCount = 0, GreenCount = 0, BlueCount = 0;
    CMwNodRef<CPlugBitmap> Icon = {};
};

// Holds things in a grid, "GridItems", and on free cards beside it. Whoever fills it is told what the user picks.
class CGameControlFrameInventory : public CControlFrame {
    MW_CLASS(CGameControlFrameInventory, CControlFrame)

    void InitItems(); // once the controls are there, and again when there are others
    void Reset();     // holds nothing

    void
    SetFreeCardCollectors(std::span<const CMwNodRef<CGameCtnCollector>> collectors); // no more than there are cards
    void SetGridCardEvents(std::span<const SGameCardEventRow> events);
    void SetGridTexts(std::span<const CFastStringInt> texts);
    void SetGridSelectionCallback(const CMwNodCall<>& call);
    void SetGridUseCustomSelection(bool usesCustom);

    CGameControlGridCard* GetGrid() const { return GridCards.Get(); }
    u32 GetFreeCardIndex() const { return m_FreeCardIndex; } // for those below, while they are called; else kNoPlace
    CMwNodCall<> FreeCardPicked, FreeCardFocusGained, FreeCardFocusLost;
    CMwNodCall<> GridFocusGained, GridFocusLost; // from the next InitItems on

private:
    using FRows = std::vector<CMwNodRef<CControlListItem>>;
    void FindFreeCards(CControlContainer& container);
    void ShowOnFreeCards(FRows rows);
    void ShowInGrid(const FRows& rows);
    void CallOwner(u32 card, const CMwNodCall<>& call);
    void OnCardPicked();
    void OnCardFocusGained(CGameControlCard* card);
    void OnCardFocusLost(CGameControlCard* card);
    u32 FindFreeCard(const CGameControlCard* card) const;

    CMwNodLink<CGameControlGridCard> GridCards;
    CFastBuffer<CMwNodRef<CGameControlCardGeneric>> FreeCards;
    FRows m_FreeRows;
    CMwNodCall<> m_GridSelection;
    u32 m_FreeCardIndex = kNoPlace;
};

// Several inventories that are emptied together.
class CGameControlFrameInventoryManager : public CControlFrame {
    MW_CLASS(CGameControlFrameInventoryManager, CControlFrame)

    void Reset();

    std::vector<CMwNodLink<CGameControlFrameInventory>> Inventories;

private:
    CMwNodRef<CControlToolTipManager> ToolTipManager{ new CControlToolTipManager };
};
