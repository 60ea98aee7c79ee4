#pragma once

#include "game/cards/card.h"
#include "game/cards/card_manager.h"
#include "game/cards/grid.h"

#include <optional>

// A paged grid that shows each of its objects as a card. The `CardManager` knows which type of card an object needs. A
// cell keeps its card on the next page if the object there needs the same type.
class CGameControlGridCard : public CGameControlGrid {
    MW_CLASS(CGameControlGridCard, CGameControlGrid)

    // Removes all objects of the grid, and adds `nods` if they are given. After later changes with `update` = false,
    // call UpdateFromDatas to show them.
    void Setup(u32 dataMode, CGameControlCardManager* manager);
    template <class List> void Setup(u32 dataMode, CGameControlCardManager* manager, const List& nods);
    void SetDataMode(u32 mode) override; // also removes all objects
    void SetCardManager(CGameControlCardManager* manager) { CardManager = manager; }
    CGameControlCardManager* GetCardManager() const { return CardManager.Get(); }
    void UpdateFromDatas();
    void UpdateOnlyCards();

    u32 GetItemCount() const override { return u32(m_ShownPlaces ? m_ShownPlaces->size() : NodsToDisplay.size()); }
    CMwNod* GetNodToDisplay(u32 index) const;
    const CFastBuffer<CMwNodRef<CMwNod>>& GetNodsToDisplay() const { return NodsToDisplay; }
    void AddNodToDisplay(CMwNod* nod, bool update);
    template <class List> void AddNodsToDisplay(const List& nods, bool update); // `nods` may be of any class
    template <class List> void AddNodsRangeToDisplay(const List& nods, u32 first, u32 last, bool update);
    void PopNodsToDisplay(u32 count, bool update); // removes the last `count` objects; kUnknown: all of them
    // Shows only the objects at these places of NodsToDisplay. After a call without `places`, or after
    // PopNodsToDisplay, the grid shows all its objects again.
    void ShowOnly(std::optional<std::vector<u32>> places);
    void SetLocalData(CMwNod* nodOnEveryPage); // does nothing unless BaseLocalData is a card
    void ClearLocalData() { SetLocalData(nullptr); }

    CGameControlCard* GetCard(u32 cell) const { return cell < NodCards.size() ? NodCards[cell].Get() : nullptr; }
    void PrecacheDataType(CGameControlDataType& type);
    void PrecacheAll();
    void RemoveCards();
    void CleanCaches();

    // A picked card calls the select callback. Without `UseCustomSelection` the grid also marks that card as selected,
    // and calls the other two callbacks when a card gains or loses the focus.
    void SetSelectCallback(const CMwNodCall<>& call) { m_SelectCallback = call; }
    void SetFocusGainedCallback(const CMwNodCall<>& call) { m_FocusGainedCallback = call; }
    void SetFocusLostCallback(const CMwNodCall<>& call) { m_FocusLostCallback = call; }
    void SetCardsSelectionEnabled(bool isEnabled);
    void SetSelectedIndex(u32 index); // counted over all pages, without what ShowOnly hides; kNoPlace selects none
    u32 GetSelectedIndex() const { return m_SelectedIndex; }
    CGameControlCard* GetFocusedCard() const;
    u32 GetFocusedCardIndex() const; // the cell of the card with the focus, or kNoPlace
    u32 GetFocusedItemIndex() const; // counted over all pages, without objects that ShowOnly hides; or kNoPlace

    bool TryToSetPageSize(u32 rows, u32 columns) override;
    void OnCurrentPageChanged() override;
    void Draw() override;
    void Clean() override;

    bool PushByColumns = false; // cards fill one column after the other, not one row after the other
    bool LeftToRight = true, UpToDown = true;
    bool CacheAtCreation = true; // keeps each created card, so that its cell can use it again
    bool UseCustomSelection = true;
    bool FillWithDefault = false; // cells without an object show a card of type DefaultCardName
    CFastString DefaultCardName = "Empty";

private:
    struct SCache {
        CMwNodRef<CGameControlDataType> Type;
        std::vector<CMwNodRef<CGameControlCard>> Cards; // one for each cell; null where none was needed yet
    };
    bool OnRemoteRangeReady(u32 first, u32 last) override;
    void ShowRemotePage(const CGameRemoteBuffer& list, u32 page);
    void ForgetRemotePageCount();
    void ClearForNewData(u32 dataMode, CGameControlCardManager* manager);
    GmVec3 GetColumnAndRow(u32 cell) const;
    u32 GetPageStartInNods() const; // returns the index by which GetNodToDisplay finds the first object on the page
    u32 GetPlace(u32 item) const { return m_ShownPlaces ? (*m_ShownPlaces)[item] : item; }
    CMwNodRef<CGameControlCard> MakeCard(CGameControlDataType& type);
    CMwNodRef<CGameControlCard>& GetCached(CGameControlDataType& type, u32 cell);
    CMwNodRef<CGameControlCard> GetCardOfType(CGameControlDataType& type, u32 cell);
    bool IsCached(const CGameControlCard& card) const;
    void ShowInCell(u32 cell, CGameControlDataType* type, u32 item);
    void PlaceCard(u32 cell, CGameControlCard& card, CGameControlDataType& type);
    void HideCardInCell(u32 cell);
    void ShowSelection();
    void OnCardSelected();
    void OnCardFocusGained();
    void OnCardFocusLost();
    template <auto Order> void SetFillOrder(bool isOn);

    CMwNodRef<CGameControlCardManager> CardManager;
    CFastBuffer<CMwNodRef<CMwNod>> NodsToDisplay;
    std::optional<std::vector<u32>> m_ShownPlaces;
    CFastBuffer<CMwNodRef<CGameControlCard>> NodCards;
    std::vector<CMwNodRef<CGameControlDataType>> m_CellCardTypes; // the type of each card in NodCards
    std::vector<SCache> m_Caches;
    // true: NodsToDisplay is only one page of the master server's list, and this list has set ForcedPageCount
    bool m_HoldsOnePage = false;
    bool m_MustRemakeCards = false;

    CMwNodCall<> m_SelectCallback, m_FocusGainedCallback, m_FocusLostCallback;
    u32 m_SelectedIndex = kNoPlace;
    // True if no item is selected, and the cards show this already. ShowSelection then changes no card, because other
    // code may have selected some.
    bool m_IsDeselectionDone = true;
};

// Returns the object whose card has the focus, or null if there is none. `grid` may be null.
CMwNod* GetFocusedNod(const CGameControlGridCard* grid);

template <class List> void CGameControlGridCard::Setup(u32 dataMode, CGameControlCardManager* manager, const List& nods)
{
    const List held = nods; // `nods` may be NodsToDisplay itself, which ClearForNewData empties
    ClearForNewData(dataMode, manager);
    AddNodsToDisplay(held, true);
}

template <class List> void CGameControlGridCard::AddNodsToDisplay(const List& nods, bool update)
{
    for (const auto& nod : nods) NodsToDisplay.emplace_back(nod.Get());
    if (update) UpdateFromDatas();
}

template <class List>
void CGameControlGridCard::AddNodsRangeToDisplay(const List& nods, u32 first, u32 last, bool update)
{
    if (last < first || last >= nods.size()) return;
    for (u32 i = first; i <= last; ++i) NodsToDisplay.emplace_back(nods[i].Get());
    if (update) UpdateFromDatas();
}
