#pragma once

#include "control/frame.h"

#include <functional>
#include <set>

// A long list of controls, of which a page is shown at a time.
class CControlListCard : public CControlFrame {
    MW_CLASS(CControlListCard, CControlFrame)

    // Cards are created when they are first shown or asked for, so that a long list is filled in no time.
    using FMakeCard = std::function<CMwNodRef<CControlBase>(u32 index)>; // may return null: the place stays empty
    void SetListCards(u32 count, FMakeCard makeCard);
    void AddListCard(CControlBase& card); // appends a card that the caller has created
    void ClearListCards();
    u32 GetListCardCount() const { return u32(ListCards.size()); }
    CControlBase* GetListCard(u32 index); // null past the end

    void Draw() override;
    void MoveControl(u32, u32) override {} // does nothing: cards keep the order of the list

    u32 GetPageSize() const;
    u32 GetPageCount() const;
    u32 GetCurrentPage() const { return CurrentPage; }
    void SetCurrentPage(s64 page, bool force = false);
    void ShowCard(u32 index);
    void OnNextPage() { SetCurrentPage(s64(CurrentPage) + 1); }
    void OnPrevPage() { SetCurrentPage(s64(CurrentPage) - 1); }
    void OnFastNextPage() { SetCurrentPage(s64(CurrentPage) + FastPageStep); }
    void OnFastPrevPage() { SetCurrentPage(s64(CurrentPage) - FastPageStep); }
    void OnFirstPage() { SetCurrentPage(0); }
    void OnLastPage() { SetCurrentPage(GetPageCount()); }

    // Selects a card. Unless `AllowMultipleSelection` is set, also turns to its page and deselects all other cards.
    void SelectCard(u32 index);
    bool ToggleCardSelection(u32 index);
    bool IsCardSelected(u32 index) const;
    void DeselectAllCards();
    // GetFocusedCardIndex and GetSelectedCardIndex return an index in the whole list, or kNoPlace. GetSelectedCardIndex
    // finds the first selected card of the current page, and none on other pages.
    u32 GetFocusedCardIndex() const { return ToCardIndex(GetFocusedIndex()); }
    u32 GetSelectedCardIndex() const { return ToCardIndex(GetFirstSelectedIndex()); }

    u32 NbLinesPerPage = 1, NbColumnsPerPage = 5;
    u32 FastPageStep = 10;
    bool Transpose = false;    // true: the cards fill the page row by row; false: column by column
    GmVec2 GridSize{ -1, -1 }; // size of a card's place; if not positive, that of the first of `CardsModels`
    CFastBuffer<CMwNodRef<CControlBase>> CardsModels;
    bool AllowMultipleSelection = false;
    std::function<void()> OnPageChanged;

private:
    void SetCardSelected(u32 index, bool isSelected);
    GmVec3 GetCardPosition(u32 slot) const;
    u32 ToCardIndex(u32 child) const { return child == kNoPlace ? kNoPlace : child + CurrentPage * GetPageSize(); }
    void SetPageMember(u32 page) { SetCurrentPage(page); }
    void SetLinesPerPage(u32 count) { NbLinesPerPage = count, MarkLayoutDirty(); }
    void SetColumnsPerPage(u32 count) { NbColumnsPerPage = count, MarkLayoutDirty(); }

    u32 CurrentPage = 0; // stays when the list is filled again, unless the list has become too short for this page
    CFastBuffer<CMwNodRef<CControlBase>> ListCards; // null: not made yet
    FMakeCard m_MakeCard;
    // The selected cards among those that are not created yet. A created card has IsSelected.
    std::set<u32> m_SelectedUnmade;
};
