#pragma once

#include "control/frame.h"

#include <functional>
#include <set>

// A long list of controls, of which a page is shown at a time.
class CControlListCard : public CControlFrame {
    MW_CLASS(CControlListCard, CControlFrame)

    // Cards are made when they are first seen or asked for: however long the list, it is filled in no time.
    using FMakeCard = std::function<CMwNodRef<CControlBase>(u32 index)>; // null: its place stays empty
    void SetListCards(u32 count, FMakeCard makeCard);
    void AddListCard(CControlBase& card); // one that is made already
    void ClearListCards();
    u32 GetListCardCount() const { return u32(ListCards.size()); }
    CControlBase* GetListCard(u32 index); // null past the end

    void Draw() override;
    void MoveControl(u32, u32) override {} // the cards have their order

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

    void SelectCard(u32 index); // alone, unless several may be selected
    bool ToggleCardSelection(u32 index);
    bool IsCardSelected(u32 index) const;
    void DeselectAllCards();
    u32 GetFocusedCardIndex() const { return ToCardIndex(GetFocusedIndex()); }        // kNoPlace
    u32 GetSelectedCardIndex() const { return ToCardIndex(GetFirstSelectedIndex()); } // of the page; kNoPlace

    u32 NbLinesPerPage = 1, NbColumnsPerPage = 5;
    u32 FastPageStep = 10;
    bool Transpose = false;    // row by row, not column by column
    GmVec2 GridSize{ -1, -1 }; // of a card's place; else as large as the first model
    CFastBuffer<CMwNodRef<CControlBase>> CardsModels;
    bool AllowMultipleSelection = false;
    std::function<void()> OnPageChanged;

private:
    void SetCardSelected(u32 index, bool isSelected);
    GmVec3 GetCardPosition(u32 slot) const;
    u32 ToCardIndex(u32 child) const { return child == kNoPlace ? kNoPlace : child + CurrentPage * GetPageSize(); }
    void SetPageByHand(u32 page) { SetCurrentPage(page); }
    void SetLinesPerPage(u32 count) { NbLinesPerPage = count, MarkLayoutDirty(); }
    void SetColumnsPerPage(u32 count) { NbColumnsPerPage = count, MarkLayoutDirty(); }

    u32 CurrentPage = 0;                            // a list that is being filled again stays on its page
    CFastBuffer<CMwNodRef<CControlBase>> ListCards; // null: not made yet
    FMakeCard m_MakeCard;
    std::set<u32> m_SelectedUnmade; // a card that is there knows by itself
};
