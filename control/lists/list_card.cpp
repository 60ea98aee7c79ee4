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
        FIELD(CurrentPage, SET(SetPageByHand)),
        VALUE(u32, PageCount, .Access = kRead, GET(GetPageCount)),
        ACTION(OnNextPage),
        ACTION(OnPrevPage),
        ACTION(OnFastPrevPage),
        ACTION(OnFastNextPage),
        ACTION(OnFirstPage),
        ACTION(OnLastPage),
        NODE(CardsModels, CControlBase, .Access = kReadWrite | kAdd | kRemove | kNeverNull, .ElementName = "CardModel"),
        NODE(ListCards, CControlBase, .Access = kRead, .ElementName = "Card"),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(archive.DoNodList(&it.CardsModels);
                                DoFields(archive, it.NbLinesPerPage, it.NbColumnsPerPage, it.Transpose))},
        {0x001, kSaved, STORES(it.AllowMultipleSelection)},
        {0x002, kSaved, [](Self& list, CClassicArchive& archive) {
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNodList(&list.CardsModels);
            DoFields(archive, list.NbLinesPerPage, list.NbColumnsPerPage, list.FastPageStep, list.Transpose);
            if (version >= 1) DoFields(archive, list.GridSize);
        }},
    },
};
// clang-format on

// The cards.

void CControlListCard::AddListCard(CControlBase& card)
{
    card.IsNotArchived = true;
    ListCards.emplace_back(&card);
    MarkLayoutDirty();
}

void CControlListCard::ClearListCards()
{
    const auto held = Hold(this);
    Unfocus(this);
    ListCards.clear();
    RemoveAllControls();
}

void CControlListCard::Clean()
{
    ClearListCards();
    CControlFrame::Clean();
}

// Pages.

u32 CControlListCard::GetPageSize() const
{
    constexpr u32 kMost = 0xFFFF;
    return std::clamp(NbLinesPerPage, 1u, kMost) * std::clamp(NbColumnsPerPage, 1u, kMost);
}

u32 CControlListCard::GetPageCount() const { return u32((ListCards.size() + GetPageSize() - 1) / GetPageSize()); }

void CControlListCard::SetCurrentPage(s64 page, bool force)
{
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

// The present page, as children in the order of the list.
void CControlListCard::Draw()
{
    const auto held = Hold(this);
    CurrentPage = std::min(CurrentPage, std::max(GetPageCount(), 1u) - 1);
    const size_t first = size_t(CurrentPage) * GetPageSize();
    const size_t end = std::min(ListCards.size(), first + GetPageSize());
    const std::vector<CMwNodRef<CControlBase>> page(ListCards.begin() + first, ListCards.begin() + end);
    std::unordered_set<const CControlBase*> isShown;
    for (const CMwNodRef<CControlBase>& card : page) isShown.insert(card.Get());
    const auto children = Childs;
    for (const CMwNodRef<CControlBase>& child : children)
        if (!isShown.contains(child.Get())) RemoveControl(*child);
    for (u32 i = 0; i < page.size(); ++i) {
        if (page[i]->GetParent() != this && AddControl(*page[i]) == kNoPlace) continue;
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
    else if (!CardsModels.empty() && CardsModels[0]) // its file may be missing
        size = CardsModels[0]->GetSize();
    const u32 length = std::max(Transpose ? NbColumnsPerPage : NbLinesPerPage, 1u);
    const float along = -float(slot % length), across = -float(slot / length);
    return Transpose ? GmVec3{ along * size.x, across * size.y, -0.01f }
                     : GmVec3{ across * size.x, along * size.y, -0.01f };
}

// The selection.

void CControlListCard::SelectCard(u32 index)
{
    const auto held = Hold(this);
    if (!AllowMultipleSelection) {
        ShowCard(index);
        DeselectAllCards();
    }
    if (const CMwNodRef<CControlBase> card = GetListCard(index)) {
        card->SetSelected(true);
        card->Draw();
    }
}

bool CControlListCard::ToggleCardSelection(u32 index)
{
    const CMwNodRef<CControlBase> card = AllowMultipleSelection ? GetListCard(index) : nullptr;
    if (!card) return false;
    card->SetSelected(!card->IsSelected);
    card->Draw();
    return card->IsSelected;
}

void CControlListCard::DeselectAllCards()
{
    const auto cards = ListCards;
    for (const CMwNodRef<CControlBase>& card : cards) {
        if (!card->IsSelected) continue;
        card->SetSelected(false);
        card->Draw();
    }
}
