/*
 * Lets the player edit the event card decks of the map in two linked dialogs, a list of the decks
 * and an editor for the cards of one deck. Pressing ButtonEdit in the list leads to the editor,
 * and ButtonOk there hands the cards to the stored callback. Each button press is a separate call,
 * so the fields at the end carry the selection, the names and the callback from one handler to the
 * next.
 */
#pragma once

#include "game/identifier.h"
#include "game/menus/menus_part.h"

#include <functional>

class CGameControlFrameInventory;
struct SGameCtnDeck;

// Dialogs for the map's decks of event cards, and for the cards of a single deck or cell.
class CCardDecks : public CGameMenusPart {
    MW_PART(CCardDecks, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override;

    // Called with the cards of each deck that was edited.
    using FStoreEditedDeck = std::function<void(const CFastString& deck, std::vector<SGameCtnIdentifier> cards)>;
    // The callback may be empty: decks can still be added, renamed and removed without one.
    CGameCtnMenus::CAnswer DialogSelectCardEventsDeck_Open(FStoreEditedDeck storeEditedDeck);
    // opens only this deck, not the list of decks
    CGameCtnMenus::CAnswer DialogEditCardEventsDeck_Open(const SGameCtnDeck& deck, FStoreEditedDeck storeEditedDeck);

private:
    void DialogSelectCardEventsDeck_OnDeckSelected();
    void DialogSelectCardEventsDeck_OnAdd();
    void DialogSelectCardEventsDeck_OnAddCheckName();
    void DialogSelectCardEventsDeck_OnRemove();
    void DialogSelectCardEventsDeck_OnRemoveYes();
    void DialogSelectCardEventsDeck_OnRename();
    void DialogSelectCardEventsDeck_OnRenameCheckName();
    void DialogSelectCardEventsDeck_OnEdit();
    CGameMenuFrame* FillDeckList();
    bool DialogSelectCardEventsDeck_CheckName();
    void AskName(const char16_t* message, const CMwNodCall<>& onOk);
    SGameCtnDeck* GetSelected() const;

    using CCards = CFastBuffer<CMwNodRef<CGameCardEventInfo>>;
    void DialogEditCardEventsDeck_OnAdd();
    void DialogEditCardEventsDeck_OnRemove();
    void DialogEditCardEventsDeck_OnOk();
    void DialogEditCardEventsDeck_OnAvailableCardEventSelect();
    void DialogEditCardEventsDeck_OnCurrentCardEventSelect();
    CGameMenuFrame* FillCardLists(const SGameCtnDeck& deck);
    void Preview(const CCards& cards, u32 index);
    CGameControlFrameInventory* FindInventory(const char* name) const;
    u32 GetSelectedIndex(const char* inventory) const;

    // The tests write the first of these by its name given as text, so renaming it breaks them.
    CFastString DialogSelectCardEventsDeck_DeckName, DialogEditCardEventsDeck_DeckIdName;
    FStoreEditedDeck m_StoreEditedDeck;
    // 0xFFFFFFFF lies beyond any index and means that no deck is selected.
    u32 m_SelectedDeck = 0xFFFFFFFF;
    CCards m_Available, m_DeckCards;
    bool m_ReturnsToList = false;
};
