/*
 * Holds a list of card controls and shows one page of them at a time as children laid out in a
 * grid. Cards are either handed over ready-made or created by a callback the first time something
 * asks for them, so a long list costs only empty slots until its pages are drawn. Drawing makes
 * the children match the current page, while selection works by list index and also covers cards
 * that do not exist yet.
 */
#include "control/lists/list_card.h"

#include "core/chunk_rows.h"
#include "core/members/member_tags.h"

#include <algorithm>
#include <unordered_set>

// clang-format off
MW_CLASS_TABLE(CControlListCard) = {
    .ClassId = 0x07036000,
    .Factory = MwNew<CControlListCard>,
    .Members = {
        FIELD(NbLinesPerPage, SET(SetLinesPerPage)),
        FIELD(NbColumnsPerPage, SET(SetColumnsPerPage)),
        FIELD(FastPageStep),
        FIELD(GridSize),
        FIELD(Transpose),
        FIELD(AllowMultipleSelection),
        FIELD(CurrentPage, SET(SetPageMember)),
        VALUE(u32, PageCount, .Access = kRead, GET(GetPageCount)),
        ACTION(OnNextPage),
        ACTION(OnPrevPage),
        ACTION(OnFastPrevPage),
        ACTION(OnFastNextPage),
        ACTION(OnFirstPage),
        ACTION(OnLastPage),
        NODE(CardsModels, CControlBase, .Access = kReadWrite | kAdd | kRemove | kRefusesNull, .ElementName = "CardModel"),
        NODE(ListCards, CControlBase, .Access = kRead, .ElementName = "Card"),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(archive.DoNodList(&it.CardsModels);
                                DoFields(archive, it.NbLinesPerPage, it.NbColumnsPerPage, it.Transpose))},
        {0x001, kSaved, STORES(it.AllowMultipleSelection)},
        {0x002, kSaved, [](Self& list, CClassicArchive& archive) {
            // Data of version 0 ends before GridSize, which then keeps its value. The reads must
            // stay in the order in which the fields are stored.
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNodList(&list.CardsModels);
            DoFields(archive, list.NbLinesPerPage, list.NbColumnsPerPage, list.FastPageStep, list.Transpose);
            if (version >= 1) DoFields(archive, list.GridSize);
        }},
    },
};
// clang-format on

// The cards of the list.

void CControlListCard::SetListCards(u32 count, FMakeCard makeCard)
{
    // Must come before the assignment below, because clearing also drops m_MakeCard. The resized
    // list holds null slots, which GetListCard fills on demand.
    ClearListCards();
    ListCards.resize(count);
    m_MakeCard = std::move(makeCard);
    MarkLayoutDirty();
}

void CControlListCard::AddListCard(CControlBase& card)
{
    card.IsNotArchived = true;
    ListCards.emplace_back(&card);
    MarkLayoutDirty();
}

void CControlListCard::ClearListCards()
{
    const auto held = Hold(this);
    UnfocusGone(*this);
    ListCards.clear();
    m_MakeCard = nullptr;
    // These are indexes into the old list; if kept, they would select unrelated cards of the next
    // one.
    m_SelectedUnmade.clear();
    RemoveAllControls();
}

// Returns null only past the end, which Draw uses to detect a last page that is not full. If the
// callback yields nothing, an empty frame takes the slot, so the callback is not asked again for
// that index.
CControlBase* CControlListCard::GetListCard(u32 index)
{
    if (index >= ListCards.size()) return nullptr;
    if (!ListCards[index]) {
        CMwNodRef<CControlBase> card = m_MakeCard(index);
        if (!card) card = CreateControl(ClassIdOf<CControlFrame>);
        card->IsNotArchived = true;
        ListCards[index] = card;
        // Moves a selection made before the card existed onto the card itself, which holds the
        // state from now on.
        if (m_SelectedUnmade.erase(index)) card->SetSelected(true);
    }
    return ListCards[index].Get();
}

// Pages.

u32 CControlListCard::GetPageSize() const
{
    // 0xFFFF * 0xFFFF still fits into 32 bits, and the lower bound of 1 keeps the divisions by the
    // page size valid.
    constexpr u32 kMax = 0xFFFF;
    return std::clamp(NbLinesPerPage, 1u, kMax) * std::clamp(NbColumnsPerPage, 1u, kMax);
}

// Rounds up: 10 cards at 4 per page give 13 / 4 = 3 pages. An empty list has 0 pages.
u32 CControlListCard::GetPageCount() const { return u32((ListCards.size() + GetPageSize() - 1) / GetPageSize()); }

void CControlListCard::SetCurrentPage(s64 page, bool force)
{
    // The signed parameter lets a step back from page 0 arrive as -1 and end at 0.
    const u32 next = u32(std::clamp<s64>(page, 0, std::max(GetPageCount(), 1u) - 1));
    if (std::exchange(CurrentPage, next) == next && !force) return;
    const auto held = Hold(this);
    if (OnPageChanged) OnPageChanged();
    Draw();
}

void CControlListCard::ShowCard(u32 index)
{
    if (index < ListCards.size()) SetCurrentPage(index / GetPageSize());
}

// Makes the cards of the current page the children, in the order of the list.
void CControlListCard::Draw()
{
    const auto held = Hold(this);
    // The list may have shrunk since the last draw. With no cards the page becomes 0 rather than
    // wrapping around below zero.
    CurrentPage = std::min(CurrentPage, std::max(GetPageCount(), 1u) - 1);
    std::vector<CMwNodRef<CControlBase>> page;
    std::unordered_set<const CControlBase*> isShown;
    for (u32 i = 0; i < GetPageSize(); ++i) {
        CControlBase* const card = GetListCard(CurrentPage * GetPageSize() + i);
        if (!card) break;
        page.emplace_back(card);
        isShown.insert(card);
    }
    // A copy, since RemoveControl changes Childs during the loop.
    const auto children = Childs;
    for (const CMwNodRef<CControlBase>& child : children)
        if (!isShown.contains(child.Get())) RemoveControl(*child);
    for (u32 i = 0; i < page.size(); ++i) {
        if (page[i]->GetParent() != this && AddControl(*page[i]) == kNoPlace) continue;
        // The places before i are already in order, so moving this card to i leaves them
        // untouched.
        if (i < Childs.size() && Childs[i] != page[i]) CControlFrame::MoveControl(FindIndex(page[i].Get()), i);
    }
    for (u32 i = 0; i < ChildsRelativeLocations.size(); ++i) ChildsRelativeLocations[i] = { {}, GetCardPosition(i) };
    CControlFrame::Draw();
}

GmVec3 CControlListCard::GetCardPosition(u32 slot) const
{
    GmVec2 size;
    if (GridSize.x > 0 && GridSize.y > 0)
        size = GridSize;
    else if (!CardsModels.empty() && CardsModels[0]) // null if the file of the card model is missing
        size = CardsModels[0]->GetSize();
    const u32 length = std::max(Transpose ? NbColumnsPerPage : NbLinesPerPage, 1u);
    const float along = -float(slot % length), across = -float(slot / length);
    return Transpose ? GmVec3{ along * size.x, across * size.y, -0.01f }
                     : GmVec3{ across * size.x, along * size.y, -0.01f };
}

// The selection.

bool CControlListCard::IsCardSelected(u32 index) const
{
    if (index >= ListCards.size()) return false;
    return ListCards[index] ? ListCards[index]->IsSelected : m_SelectedUnmade.contains(index);
}

// The index must be within the list; callers check it. A card not made yet is only noted by index,
// without creating it.
void CControlListCard::SetCardSelected(u32 index, bool isSelected)
{
    if (const CMwNodRef<CControlBase> card = ListCards[index]) {
        card->SetSelected(isSelected);
        card->Draw();
    } else if (isSelected)
        m_SelectedUnmade.insert(index);
    else
        m_SelectedUnmade.erase(index);
}

void CControlListCard::SelectCard(u32 index)
{
    const auto held = Hold(this);
    if (!AllowMultipleSelection) {
        // Showing the page first draws it, so a valid index normally has its card by the time it
        // is selected. An index past the end just clears the selection.
        ShowCard(index);
        DeselectAllCards();
    }
    if (index < ListCards.size()) SetCardSelected(index, true);
}

// Returns the new state of the card; false also means that the toggle was refused.
bool CControlListCard::ToggleCardSelection(u32 index)
{
    if (!AllowMultipleSelection || index >= ListCards.size()) return false;
    const auto held = Hold(this);
    SetCardSelected(index, !IsCardSelected(index));
    return IsCardSelected(index);
}

void CControlListCard::DeselectAllCards()
{
    const auto held = Hold(this);
    for (u32 i = 0; i < ListCards.size(); ++i)
        if (IsCardSelected(i)) SetCardSelected(i, false);
}
