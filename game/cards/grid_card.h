#pragma once

#include "game/cards/card.h"
#include "game/cards/card_manager.h"
#include "game/cards/grid.h"

#include <optional>

// A paged grid that shows each of its objects as a card: the manager knows which one. The cards of a page serve for the
// next page as well, where its objects are of the same types.
class CGameControlGridCard : public CGameControlGrid {
    MW_CLASS(CGameControlGridCard, CGameControlGrid)

    // Starts anew; UpdateFromDatas shows what was changed since.
    void Setup(u32 dataMode, CGameControlCardManager* manager);
    template <class List> void Setup(u32 dataMode, CGameControlCardManager* manager, const List& nods);
    void SetDataMode(u32 mode) override; // without the objects of the former one
    void SetCardManager(CGameControlCardManager* manager) { CardManager = manager; }
    CGameControlCardManager* GetCardManager() const { return CardManager.Get(); }
    void UpdateFromDatas();
    void UpdateOnlyCards();

    u32 GetItemCount() const override { return u32(m_ShownPlaces ? m_ShownPlaces->size() : NodsToDisplay.size()); }
    CMwNod* GetNodToDisplay(u32 index) const;
    const CFastBuffer<CMwNodRef<CMwNod>>& GetNodsToDisplay() const { return NodsToDisplay; }
    void AddNodToDisplay(CMwNod* nod, bool update);
    template <class List> void AddNodsToDisplay(const List& nods, bool update); // of nodes of any class
    template <class List> void AddNodsRangeToDisplay(const List& nods, u32 first, u32 last, bool update);
    void PopNodsToDisplay(u32 count, bool update); // kUnknown: all
    // Of the objects, those at these places, or again all. Until some are popped.
    void ShowOnly(std::optional<std::vector<u32>> places);
    void SetLocalData(CMwNod* nod); // where there is a card for it
    void ClearLocalData() { SetLocalData(nullptr); }

    CGameControlCard* GetCard(u32 cell) const { return cell < NodCards.size() ? NodCards[cell].Get() : nullptr; }
    void PrecacheDataType(CGameControlDataType& type);
    void PrecacheAll();
    void RemoveCards();
    void CleanCaches();

    // Cards are picked one by one, or each pick only calls.
    void SetSelectCallback(const CMwNodCall<>& call) { m_SelectCallback = call; }
    void SetFocusGainedCallback(const CMwNodCall<>& call) { m_FocusGainedCallback = call; }
    void SetFocusLostCallback(const CMwNodCall<>& call) { m_FocusLostCallback = call; }
    void SetCardsSelectionEnabled(bool isEnabled);
    void SetSelectedIndex(u32 index); // of all objects; kNoPlace: none
    u32 GetSelectedIndex() const { return m_SelectedIndex; }
    CGameControlCard* GetFocusedCard() const;
    u32 GetFocusedCardIndex() const; // its cell, or kNoPlace
    u32 GetFocusedItemIndex() const; // among all objects, or kNoPlace

    bool SetPageSize(u32 rows, u32 columns) override;
    void OnCurrentPageChanged() override;
    void Draw() override;
    void Clean() override;

    bool PushByColumns = false; // column by column, not row by row
    bool LeftToRight = true, UpToDown = true;
    bool CacheAtCreation = true; // keeps the cards of each type
    bool UseCustomSelection = true;
    bool FillWithDefault = false; // cells without object
    CFastString DefaultCardName = "Empty";

private:
    struct SCache {
        CMwNodRef<CGameControlDataType> Type;
        std::vector<CMwNodRef<CGameControlCard>> Cards; // by cell; null where none was needed yet
    };
    bool OnRemoteRangeReady(u32 first, u32 last) override;
    void ShowRemotePage(const CGameRemoteBuffer& list, u32 page);
    void ForgetRemotePage();
    void Restart(u32 dataMode, CGameControlCardManager* manager);
    GmVec3 GetSquare(u32 cell) const;
    u32 GetFirstItem() const; // of the page, in the list
    u32 GetPlace(u32 item) const { return m_ShownPlaces ? (*m_ShownPlaces)[item] : item; }
    CMwNodRef<CGameControlCard> MakeCard(CGameControlDataType& type);
    CMwNodRef<CGameControlCard>& GetCached(CGameControlDataType& type, u32 cell);
    CMwNodRef<CGameControlCard> GetCardOfType(CGameControlDataType& type, u32 cell);
    bool IsCached(const CGameControlCard& card) const;
    void ShowInCell(u32 cell, CGameControlDataType* type, u32 item);
    void PlaceCard(u32 cell, CGameControlCard& card, CGameControlDataType& type);
    void EmptyCell(u32 cell);
    void ShowSelection();
    void OnCardSelected();
    void OnCardFocusGained();
    void OnCardFocusLost();
    template <auto Order> void SetOrder(bool isOn);

    CMwNodRef<CGameControlCardManager> CardManager;
    CFastBuffer<CMwNodRef<CMwNod>> NodsToDisplay;
    std::optional<std::vector<u32>> m_ShownPlaces;
    CFastBuffer<CMwNodRef<CGameControlCard>> NodCards;
    std::vector<CMwNodRef<CGameControlDataType>> m_CardTypes; // of those
    std::vector<SCache> m_Caches;
    bool m_HoldsOnePage = false; // of the master server's list, which also said how many there are
    bool m_AreCardsCleaned = false;

    CMwNodCall<> m_SelectCallback, m_FocusGainedCallback, m_FocusLostCallback;
    u32 m_SelectedIndex = kNoPlace;
    bool m_IsSelectionShown = true; // none: whoever selects a card by himself keeps it
};

CMwNod* GetPicked(const CGameControlGridCard* grid); // whose card has the focus; null: nothing, or no grid

template <class List> void CGameControlGridCard::Setup(u32 dataMode, CGameControlCardManager* manager, const List& nods)
{
    const List held = nods; // it may be the list of this grid
    Restart(dataMode, manager);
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
