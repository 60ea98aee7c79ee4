/*
 * Turns a list of objects into cards, one page at a time: each cell gets a card of the type its
 * object needs, bound to that object's entry in NodsToDisplay. Changes to the list go through
 * UpdateFromDatas, which counts the pages before the cards are filled by UpdateOnlyCards. For a
 * remote list, ShowRemotePage replaces NodsToDisplay with a single page, so places in it start at
 * 0 while the selection still counts over all pages. Calls to cards and callbacks may change the
 * grid, so methods hold references, work on copies, or look a card up again.
 */
#include "game/cards/grid_card.h"

#include "control/lookup.h"
#include "core/chunk_rows.h"
#include "game/online/remote_buffer.h"

#include <algorithm>

// clang-format off
#define ORDER(name) FIELD(name, SET(SetFillOrder<&Self::name>))

// Writing one of the three ORDER members runs SetFillOrder, which lays the cards out anew. Chunks
// 0x000 to 0x003 are only read, and saving uses 0x004 and 0x005. Chunk 0x000 reads its list into a
// local buffer and drops it.
MW_CLASS_TABLE(CGameControlGridCard) = {
    .ClassId = 0x030BA000,
    .Factory = MwNew<CGameControlGridCard>,
    .Members = {
        NODE(CardManager, CGameControlCardManager),
        ORDER(PushByColumns),
        ORDER(LeftToRight),
        ORDER(UpToDown),
        FIELD(CacheAtCreation),
        FIELD(UseCustomSelection),
        FIELD(FillWithDefault),
        FIELD(DefaultCardName),
        NODE(NodsToDisplay, CMwNod, .Access = kReadWrite | kAdd | kRemove),
        NODE(NodCards, CGameControlCard, .Access = kRead),
        ACTION(UpdateFromDatas),
        ACTION(UpdateOnlyCards),
        ACTION(PrecacheAll),
        ACTION(CleanCaches),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(CFastBuffer<CMwNodRef<CMwNod>> nods; archive.DoNodList(&nods))},
        {0x001, kReadOnly, STORES(it.CardManager)},
        {0x002, kReadOnly, STORES(it.CardManager, it.FillWithDefault, it.DefaultCardName, u32())},
        {0x003, kReadOnly, STORES(it.CardManager, it.FillWithDefault, it.DefaultCardName, u32(), it.PushByColumns)},
        {0x004, kSaved, STORES(it.CardManager, it.FillWithDefault, it.DefaultCardName, u32(0xFFFFFFFF), it.PushByColumns,
                               it.CacheAtCreation)},
        {0x005, kSaved, STORES(it.LeftToRight, it.UpToDown)},
    },
};
// clang-format on

// The objects that the cards show.

void CGameControlGridCard::ClearForNewData(u32 dataMode, CGameControlCardManager* manager)
{
    // Sets DataMode directly and leaves PageCount and the cards as they were, so the caller has to
    // finish with UpdateFromDatas, as both Setup methods do. Clearing PendingPage stops the grid
    // from waiting for a page of the former list.
    ForgetRemotePageCount();
    DataMode = dataMode;
    PendingPage = kUnknown;
    PopNodsToDisplay(kUnknown, false);
    ClearLocalData();
    CardManager = manager;
}

void CGameControlGridCard::Setup(u32 dataMode, CGameControlCardManager* manager)
{
    ClearForNewData(dataMode, manager);
    UpdateFromDatas();
}

void CGameControlGridCard::SetDataMode(u32 mode)
{
    // Unlike Setup, this keeps the CardManager. The objects are removed before the base class
    // takes the new mode.
    ForgetRemotePageCount();
    PopNodsToDisplay(kUnknown, false);
    ClearLocalData();
    CGameControlGrid::SetDataMode(mode);
}

void CGameControlGridCard::AddNodToDisplay(CMwNod* nod, bool update)
{
    NodsToDisplay.emplace_back(nod);
    if (update) UpdateFromDatas();
}

CMwNod* CGameControlGridCard::GetNodToDisplay(u32 index) const
{
    // An index counts shown objects, and GetPlace turns it into a place without a range check, so
    // the index is tested first. If ShowOnly was given {4, 7}, index 1 means place 7 and index 2
    // gives null. The second test is needed because ShowOnly accepts places past the end of
    // NodsToDisplay.
    const u32 place = index < GetItemCount() ? GetPlace(index) : kNoPlace;
    return place < NodsToDisplay.size() ? NodsToDisplay[place].Get() : nullptr;
}

void CGameControlGridCard::ShowOnly(std::optional<std::vector<u32>> places)
{
    m_ShownPlaces = std::move(places);
    UpdateFromDatas();
}

void CGameControlGridCard::PopNodsToDisplay(u32 count, bool update)
{
    m_ShownPlaces.reset();
    // The count is capped at the size, so 5 objects minus 2 leaves 3, and kUnknown leaves none
    // instead of wrapping around.
    NodsToDisplay.resize(NodsToDisplay.size() - std::min<size_t>(count, NodsToDisplay.size()));
    if (update) UpdateFromDatas();
}

void CGameControlGridCard::SetLocalData(CMwNod* nodOnEveryPage)
{
    auto* const card = NodAs<CGameControlCard>(BaseLocalData.Get());
    if (!card) return;
    card->SetDisplayedNod(nodOnEveryPage);
    HaveLocalData = nodOnEveryPage;
    UpdateLocalData();
}

void CGameControlGridCard::UpdateFromDatas()
{
    // The page count comes first because SetCurrentPage limits the page by it. Remote items only
    // get their cards refreshed, since a forced SetCurrentPage would ask the server for the page
    // again.
    UpdatePageCount();
    if (DataMode == kLocalItems)
        SetCurrentPage(CurrentPage, true);
    else
        UpdateOnlyCards();
}

void CGameControlGridCard::OnCurrentPageChanged()
{
    const auto held = Hold(this);
    UpdateOnlyCards();
    CGameControlGrid::OnCurrentPageChanged();
}

// Pages from the master server.

bool CGameControlGridCard::OnRemoteRangeReady(u32 first, u32 last)
{
    const auto held = Hold(this);
    // Held by a reference of its own, since showing the page runs other code while `list` is still
    // being read.
    const CMwNodRef<CGameRemoteBuffer> list = m_RemoteBuffer.Get();
    if (list && IsRangeShownOrAwaited(first, last))
        ShowRemotePage(*list, IsRangeOnPage(PendingPage, first, last) ? PendingPage : CurrentPage);
    return CGameControlGrid::OnRemoteRangeReady(first, last);
}

void CGameControlGridCard::ShowRemotePage(const CGameRemoteBuffer& list, u32 page)
{
    ForcedPageCount = list.TotalCount != kUnknown ? CountPages(list.TotalCount) : kUnknown;
    m_HoldsOnePage = true;
    UpdatePageCount();
    // With 25 items at 10 per page there are 3 pages. If page 5 was awaited, page 2 is requested
    // instead and nothing is shown yet. When page 2 comes, items 20 to 29 are asked of the list.
    const u32 lastPage = ClampPage(page, PageCount);
    if (page == PendingPage && page != lastPage) return RequestPage(lastPage); // the list ends before `page`
    CGameRemoteBuffer::FItems items;
    list.GetItems(GetFirstItemOf(page), GetFirstItemOf(page + 1) - 1, &items);
    NodsToDisplay.assign(items.begin(), items.end());
    SetLocalData(list.LocalData.Get());
    // SetLocalData returns early if BaseLocalData is not a card, so the flag is set here for that
    // case too.
    HaveLocalData = bool(list.LocalData);
    if (page == PendingPage) {
        // Both members are up to date before OnCurrentPageChanged, so code that it calls sees the
        // new page and no pending one. New items for the page already shown take the other branch,
        // which does not report a page change.
        CurrentPage = page;
        PendingPage = kUnknown;
        OnCurrentPageChanged();
    } else {
        UpdateOnlyCards();
        Draw();
    }
}

void CGameControlGridCard::ForgetRemotePageCount()
{
    // A ForcedPageCount that did not come from a remote list is kept.
    if (std::exchange(m_HoldsOnePage, false)) ForcedPageCount = kUnknown;
}

// The cards.

void CGameControlGridCard::UpdateOnlyCards()
{
    if (!CardManager) return;
    const auto held = Hold(this);
    const CMwNodRef<CGameControlCardManager> manager = CardManager;
    const u32 cellCount = GetItemsPerPage(), first = GetPageStartInNods();
    NodCards.resize(cellCount);
    m_CellCardTypes.resize(cellCount);
    const CMwNodRef<CGameControlDataType> defaultType =
        FillWithDefault ? manager->FindDataTypeByName(DefaultCardName) : nullptr;
    // For 25 local items at 10 per page, page 2 starts at item 20: cells 0 to 4 show items 20 to
    // 24, and cells 5 to 9 get the default card or are emptied.
    for (u32 cell = 0; cell < cellCount; ++cell) {
        const u32 item = first + cell;
        const bool hasItem = item < GetItemCount();
        ShowInCell(cell, hasItem ? manager->FindDataTypeForNod(GetNodToDisplay(item)) : defaultType.Get(),
                   hasItem ? item : kNoPlace);
    }
}

u32 CGameControlGridCard::GetPageStartInNods() const { return m_HoldsOnePage ? 0 : CurrentPage * GetItemsPerPage(); }

// Shows an item in a cell, on a card of `type`. If `item` is kNoPlace, the card shows no object. Without a type the
// cell is emptied.
void CGameControlGridCard::ShowInCell(u32 cell, CGameControlDataType* type, u32 item)
{
    const CMwNodRef<CGameControlDataType> heldType = type;
    if (!type) return HideCardInCell(cell);
    if (!GetCard(cell) || m_CellCardTypes[cell] != heldType) {
        const CMwNodRef<CGameControlCard> card = GetCardOfType(*type, cell);
        // if no card of `type` can be made, the cell stays as it is, or is emptied if it has no object to show
        if (!card) return item == kNoPlace ? HideCardInCell(cell) : void();
        // Must run before PlaceCard, because it finds the former card through NodCards, where
        // PlaceCard puts the new one.
        HideCardInCell(cell);
        PlaceCard(cell, *card, *type);
    }
    // Read again because placing the card may have run code that changed the cells.
    const CMwNodRef<CGameControlCard> card = GetCard(cell);
    if (!card) return;
    if (item == kNoPlace) {
        card->BindMember(nullptr, "");
        card->SetDisplayedNod(nullptr);
    } else {
        // The path names the place in NodsToDisplay, not the item: with {4, 7} shown, item 1 is
        // bound to NodsToDisplay[7]. A card that stays in its cell is bound anew too, since the
        // item differs after a page turn.
        card->BindMember(this, "NodsToDisplay[" + std::to_string(GetPlace(item)) + ']');
        card->UpdateFromBoundValue();
    }
    // With custom selection and no callback, picking a card would have no effect, so it is
    // disabled.
    card->SetSelectionEnabled(!UseCustomSelection || m_SelectCallback);
    SetControlVisible(card.Get(), true);
}

void CGameControlGridCard::HideCardInCell(u32 cell)
{
    const CMwNodRef<CGameControlCard> card = GetCard(cell);
    if (!card) return;
    card->BindMember(nullptr, "");
    card->SetDisplayedNod(nullptr);
    SetControlVisible(card.Get(), false);
}

void CGameControlGridCard::PlaceCard(u32 cell, CGameControlCard& card, CGameControlDataType& type)
{
    if (cell >= NodCards.size()) return; // code that was told of the new card may have changed the grid
    const CMwNodRef<CGameControlCard> former = std::exchange(NodCards[cell], &card);
    m_CellCardTypes[cell] = &type;
    // A cached card stays a hidden child of the grid. When its type returns to this cell, it only
    // needs its square set, while a new card has to be added.
    if (former && !IsCached(*former)) RemoveControl(*former);
    const GmVec3 square = GetColumnAndRow(cell);
    if (card.GetParent() == this)
        SetChildSquare(FindIndex(&card), u32(square.x), u32(square.y));
    else
        AddControl(card, square);
}

GmVec3 CGameControlGridCard::GetColumnAndRow(u32 cell) const
{
    const u32 length = PushByColumns ? MaxPerColumn : MaxPerRow;
    // With 2 rows and 3 columns, cell 4 is at column 1, row 1. With PushByColumns it is at column
    // 2, row 0, and without LeftToRight that column becomes 3 - 1 - 2 = 0.
    const u32 along = cell % length, across = cell / length;
    const u32 column = PushByColumns ? across : along, row = PushByColumns ? along : across;
    return { float(LeftToRight ? column : MaxPerRow - 1 - column), float(UpToDown ? row : MaxPerColumn - 1 - row), 0 };
}

template <auto Order> void CGameControlGridCard::SetFillOrder(bool isOn)
{
    this->*Order = isOn;
    // A card gets its square only in PlaceCard, which is skipped for a card that stays in its
    // cell. Removing the cards makes each of them go through it again.
    RemoveCards();
    UpdateOnlyCards();
}

bool CGameControlGridCard::TryToSetPageSize(u32 rows, u32 columns)
{
    if (!CGameControlGrid::TryToSetPageSize(rows, columns)) return false;
    // RemoveCards has to come before CleanCaches: it finds the hidden cards through the caches,
    // and without them those cards would remain children of the grid.
    RemoveCards();
    CleanCaches();
    UpdateFromDatas();
    // a page of another size has other items, so it is requested again
    if (DataMode == kRemoteItems) SetCurrentPage(CurrentPage, true);
    return true;
}

CMwNodRef<CGameControlCard> CGameControlGridCard::MakeCard(CGameControlDataType& type)
{
    // Returns null without a CardManager, or if the control that was made is not a card.
    const CMwNodRef<CControlBase> made = CardManager ? CardManager->CreateCardFromDataType(type) : nullptr;
    const CMwNodRef<CGameControlCard> card = NodAs<CGameControlCard>(made.Get());
    if (!card) return nullptr;
    card->IsNotArchived = true;
    card->SetSelectionCallback({ *this, &CGameControlGridCard::OnCardSelected });
    card->SetFocusGainedCommand({ *this, &CGameControlGridCard::OnCardFocusGained });
    card->SetFocusLostCommand({ *this, &CGameControlGridCard::OnCardFocusLost });
    return card;
}

// Returns the cached card of `type` for this cell, or makes one.
CMwNodRef<CGameControlCard> CGameControlGridCard::GetCardOfType(CGameControlDataType& type, u32 cell)
{
    const auto isOfType = [&](const SCache& cache) { return cache.Type.Get() == &type; };
    // With CacheAtCreation off, a type is still cached once it has an entry in m_Caches, which
    // PrecacheDataType gives it.
    if (!CacheAtCreation && std::ranges::none_of(m_Caches, isOfType)) return MakeCard(type);
    if (const CMwNodRef<CGameControlCard> cached = GetCached(type, cell)) return cached;
    // The code that is told of the new card may change the grid, so the cache is looked up again afterwards.
    const CMwNodRef<CGameControlCard> made = MakeCard(type);
    return GetCached(type, cell) = made;
}

CMwNodRef<CGameControlCard>& CGameControlGridCard::GetCached(CGameControlDataType& type, u32 cell)
{
    // Adds an entry for the type and empty slots up to `cell` if they are missing, so the result
    // may be a null card. The reference is valid only until m_Caches or this list of cards grows.
    auto cache = std::ranges::find(m_Caches, &type, [](const SCache& each) { return each.Type.Get(); });
    if (cache == m_Caches.end()) cache = m_Caches.insert(cache, { &type, {} });
    if (cell >= cache->Cards.size()) cache->Cards.resize(cell + 1);
    return cache->Cards[cell];
}

void CGameControlGridCard::PrecacheDataType(CGameControlDataType& type)
{
    if (!CardManager) return;
    // Called only to create the cache entry. Without it, and with CacheAtCreation off,
    // GetCardOfType would make cards that nothing keeps.
    GetCached(type, 0);
    for (u32 cell = 0; cell < GetItemsPerPage(); ++cell)
        if (!GetCardOfType(type, cell)) return;
}

bool CGameControlGridCard::IsCached(const CGameControlCard& card) const
{
    const auto holds = [&](const SCache& cache) {
        return std::ranges::find(cache.Cards, &card, &CMwNodRef<CGameControlCard>::Get) != cache.Cards.end();
    };
    return std::ranges::any_of(m_Caches, holds);
}

void CGameControlGridCard::PrecacheAll()
{
    const CMwNodRef<CGameControlCardManager> manager = CardManager;
    // The size is read on each round, as making cards may run code that changes DataTypes.
    for (u32 i = 0; manager && i < manager->DataTypes.size(); ++i)
        if (const CMwNodRef<CGameControlDataType> type = manager->DataTypes[i]) PrecacheDataType(*type);
}

void CGameControlGridCard::RemoveCards()
{
    // NodCards is emptied first, so code that runs during the removal finds no half-removed cells.
    // The caches are walked as well, because they hold hidden cards that are in no cell. A card
    // found in both is removed once, as its parent is no longer the grid the second time. Cached
    // cards stay in m_Caches for later use.
    const auto cards = std::exchange(NodCards, {});
    m_CellCardTypes.clear();
    const auto remove = [this](const CMwNodRef<CGameControlCard>& card) {
        if (!card || card->GetParent() != this) return;
        card->BindMember(nullptr, "");
        card->SetDisplayedNod(nullptr);
        RemoveControl(*card);
    };
    std::ranges::for_each(cards, remove);
    for (const SCache& cache : std::vector(m_Caches)) std::ranges::for_each(cache.Cards, remove);
}

void CGameControlGridCard::CleanCaches() { m_Caches.clear(); }

void CGameControlGridCard::Clean()
{
    // The old flag counts too: a second Clean before the next Draw finds no cards, but they still
    // have to be remade.
    const bool hadCards = m_MustRemakeCards || !NodCards.empty();
    RemoveCards();
    CleanCaches();
    CGameControlGrid::Clean();
    m_MustRemakeCards = hadCards;
}

// The selection and the focus.

void CGameControlGridCard::SetCardsSelectionEnabled(bool isEnabled)
{
    // Lasts until a cell is next filled, since ShowInCell sets this for its card again.
    const auto cards = NodCards;
    for (const CMwNodRef<CGameControlCard>& card : cards)
        if (card) card->SetSelectionEnabled(isEnabled);
}

void CGameControlGridCard::SetSelectedIndex(u32 index)
{
    m_SelectedIndex = index;
    m_IsDeselectionDone = false;
    ShowSelection();
}

void CGameControlGridCard::ShowSelection()
{
    if (m_IsDeselectionDone) return;
    const auto held = Hold(this);
    const auto cards = NodCards;
    // With item 23 selected and 10 cells, page 2 starts at 20 and marks cell 3, and other pages
    // mark none. For kNoPlace the cards are unmarked once, and then left alone.
    const u32 first = CurrentPage * GetItemsPerPage();
    for (u32 cell = 0; cell < cards.size(); ++cell)
        if (cards[cell]) cards[cell]->SetCardSelected(first + cell == m_SelectedIndex);
    m_IsDeselectionDone = m_SelectedIndex == kNoPlace;
}

CGameControlCard* CGameControlGridCard::GetFocusedCard() const
{
    // The focused index counts the children of the grid, not its cells, and a child that is not a
    // card gives null.
    const u32 child = HasFocus() ? GetFocusedIndex() : kNoPlace;
    CControlBase* const card = child != kNoPlace ? GetChilds()[child].Get() : nullptr;
    return NodAs<CGameControlCard>(card);
}

u32 CGameControlGridCard::GetFocusedCardIndex() const
{
    const CGameControlCard* const card = GetFocusedCard();
    const auto cell = std::ranges::find(NodCards, card, &CMwNodRef<CGameControlCard>::Get);
    // The test of `card` matters: a null card would otherwise match the first empty cell.
    return card && cell != NodCards.end() ? u32(cell - NodCards.begin()) : kNoPlace;
}

u32 CGameControlGridCard::GetFocusedItemIndex() const
{
    const u32 cell = GetFocusedCardIndex();
    return cell != kNoPlace ? cell + CurrentPage * GetItemsPerPage() : kNoPlace;
}

CMwNod* GetFocusedNod(const CGameControlGridCard* grid)
{
    if (!grid) return nullptr;
    // The grid holds only the current page of a remote list.
    const bool isPageAlone = grid->GetDataMode() == CGameControlGrid::kRemoteItems;
    return grid->GetNodToDisplay(isPageAlone ? grid->GetFocusedCardIndex() : grid->GetFocusedItemIndex());
}

void CGameControlGridCard::OnCardSelected()
{
    const auto held = Hold(this);
    if (UseCustomSelection) return m_SelectCallback();
    // The index changes before the callback, so the callback can read the new selection or put the
    // former one back.
    const u32 former = std::exchange(m_SelectedIndex, GetFocusedItemIndex());
    m_IsDeselectionDone = false;
    m_SelectCallback();
    if (m_SelectedIndex != former) ShowSelection();
}

void CGameControlGridCard::OnCardFocusGained()
{
    if (!UseCustomSelection) m_FocusGainedCallback();
}

void CGameControlGridCard::OnCardFocusLost()
{
    if (!UseCustomSelection) m_FocusLostCallback();
}

void CGameControlGridCard::Draw()
{
    const auto held = Hold(this);
    // IsInScene is tested first, so the flag set by Clean stays set until the grid is drawn in a
    // scene.
    if (IsInScene && std::exchange(m_MustRemakeCards, false)) UpdateOnlyCards();
    ShowSelection();
    CGameControlGrid::Draw();
}
