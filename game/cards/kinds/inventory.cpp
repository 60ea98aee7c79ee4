/*
 * Turns collectors, events or plain texts into list rows and shows them on loose cards or in a
 * grid. InitItems has to run first, because it finds the grid and the loose cards and hooks up
 * their callbacks. The setters build rows and hand them to ShowOnFreeCards or ShowInGrid. In the
 * other direction, a pick or a change of focus on a loose card goes through CallOwner, which makes
 * the card's index readable while the owner's callback runs.
 */
#include "game/cards/kinds/inventory.h"

#include "control/lookup.h"
#include "game/cards/kinds/row_types.h"
#include "game/map/collector.h"
#include "plug/file/bitmap.h"

#include <algorithm>

MW_CLASS_TABLE(CGameControlFrameInventory) = {
    .ClassId = 0x030F1000,
    .Factory = MwNew<CGameControlFrameInventory>,
    .Members = {
        NODE(GridCards, CGameControlGridCard, .Access = kRead),
        NODE(FreeCards, CGameControlCardGeneric, .Access = kRead),
        ACTION(InitItems),
    },
};

MW_CLASS_TABLE(CGameControlFrameInventoryManager) = {
    .ClassId = 0x030F2000,
    .Factory = MwNew<CGameControlFrameInventoryManager>,
    .Members = {
        NODE(ToolTipManager, CControlToolTipManager),
    },
};

void CGameControlFrameInventoryManager::Reset()
{
    // The list is already empty when the first inventory is reset, so code reached from there can
    // change Inventories without disturbing this loop.
    for (const auto& inventory : std::exchange(Inventories, {}))
        if (inventory) inventory->Reset();
    if (ToolTipManager) ToolTipManager->Reset();
}

// Names the card type for a row of the grid: Nat1 = 2 gives "Item2". The card manager needs a data
// type of that name.
static CFastString GetItemType(const CControlListItem* row)
{
    return row ? "Item" + std::to_string(row->Nat1) : "ItemEmpty";
}

void CGameControlFrameInventory::InitItems()
{
    GridCards = FindNamed<CGameControlGridCard>(this, "GridItems");
    if (CGameControlGridCard* const grid = GridCards.Get()) {
        grid->SetDataMode(CGameControlGrid::kLocalItems);
        grid->SetSelectCallback(m_GridSelectCallback);
        grid->SetFocusGainedCallback(GridFocusGained);
        grid->SetFocusLostCallback(GridFocusLost);
        SetRowTypes<GetItemType>(*grid);
    }
    // A second run would otherwise list each card twice, and the indexes would no longer match the
    // order of the collectors.
    FreeCards.clear();
    FindFreeCards(*this);
}

// Adds the generic cards below `container` to FreeCards, except those in a grid of cards.
void CGameControlFrameInventory::FindFreeCards(CControlContainer& container)
{
    if (container.IsKindOf(ClassIdOf<CGameControlGridCard>)) return;
    // The search goes depth first in the order of the childs, and this order fixes the index of
    // each free card. Cards are not searched for further cards inside them.
    for (const CMwNodRef<CControlBase>& child : container.GetChilds())
        if (auto* const card = NodAs<CGameControlCardGeneric>(child.Get())) {
            FreeCards.emplace_back(card);
            // The selection callback is replaced on each run, whereas focus callbacks that a card
            // already has are kept.
            card->SetSelectionCallback({ *this, &Self::OnFreeCardPicked });
            if (!card->FocusGainedCallback) card->FocusGainedCallback = { *this, &Self::OnFreeCardFocusGained };
            if (!card->FocusLostCallback) card->FocusLostCallback = { *this, &Self::OnFreeCardFocusLost };
        } else if (child->IsContainer())
            FindFreeCards(static_cast<CControlContainer&>(*child));
}

void CGameControlFrameInventory::Reset()
{
    ShowOnFreeCards({});
    ShowInGrid({});
    if (GridCards) GridCards->Clean();
}

// The cards outside the grid.

void CGameControlFrameInventory::SetFreeCardCollectors(std::span<const CMwNodRef<CGameCtnCollector>> collectors)
{
    if (collectors.size() > FreeCards.size()) return;
    FRows rows;
    for (const CMwNodRef<CGameCtnCollector>& collector : collectors) {
        const CMwNodRef<CControlListItem>& row = rows.emplace_back(new CControlListItem);
        // A null collector keeps its empty row, so that those after it stay in place: { a, null, b
        // } puts b on the third card.
        if (!collector) continue;
        row->StrInt1 = collector->Name;
        row->StrInt2 = collector->Description;
        row->Nod1 = collector->IconFid.GetOrLoadNod();
    }
    ShowOnFreeCards(std::move(rows));
}

void CGameControlFrameInventory::ShowOnFreeCards(FRows rows)
{
    // Keeps the frame alive and walks a copy of the list, so that the loop holds even if showing a
    // row leads to code that drops the frame or runs InitItems.
    const auto held = Hold(this);
    const auto cards = FreeCards;
    for (size_t i = 0; i < cards.size(); ++i) {
        CControlListItem* const row = i < rows.size() ? rows[i].Get() : nullptr;
        cards[i]->SetDisplayedNod(row);
        SetControlVisible(FindControlByName(cards[i].Get(), "BaseNod1"), row && row->Nod1);
    }
    // The former rows are let go only after the cards have been given their new rows or null.
    m_FreeRows = std::move(rows);
}

u32 CGameControlFrameInventory::FindFreeCard(const CGameControlCard* card) const
{
    const auto found = std::ranges::find(FreeCards, card, &CMwNodRef<CGameControlCardGeneric>::Get);
    return found != FreeCards.end() ? u32(found - FreeCards.begin()) : kNoPlace;
}

// The owner may drop the frame during the call. The hold keeps both `call`, which refers to a
// member of the frame, and the index written afterwards valid.
void CGameControlFrameInventory::CallOwner(u32 freeCard, const CMwNodCall<>& call)
{
    const auto held = Hold(this);
    m_CallingFreeCardIndex = freeCard;
    call();
    m_CallingFreeCardIndex = kNoPlace;
}

// The selection callback does not say which card was picked, so the focus tells: if the second
// card has it, the index is 1. Without focus in the frame or on a card, the owner is still called,
// with kNoPlace.
void CGameControlFrameInventory::OnFreeCardPicked()
{
    const auto picked = std::ranges::find_if(FreeCards, [](const auto& card) { return card->HasFocus(); });
    CallOwner(HasFocus() && picked != FreeCards.end() ? u32(picked - FreeCards.begin()) : kNoPlace, FreeCardPicked);
}

void CGameControlFrameInventory::OnFreeCardFocusGained(CGameControlCard* card)
{
    CallOwner(FindFreeCard(card), FreeCardFocusGained);
}

void CGameControlFrameInventory::OnFreeCardFocusLost(CGameControlCard* card)
{
    CallOwner(FindFreeCard(card), FreeCardFocusLost);
}

// The grid.

void CGameControlFrameInventory::SetGridSelectionCallback(const CMwNodCall<>& call)
{
    // Kept as well, because InitItems passes it to a grid that is found later.
    m_GridSelectCallback = call;
    if (GridCards) GridCards->SetSelectCallback(call);
}

void CGameControlFrameInventory::SetGridUseCustomSelection(bool usesCustom)
{
    if (GridCards) GridCards->UseCustomSelection = usesCustom;
}

void CGameControlFrameInventory::ShowInGrid(const FRows& rows)
{
    const CMwNodRef<CGameControlGridCard> grid = GridCards.Get();
    if (!grid) return;
    grid->PopNodsToDisplay(CGameControlGrid::kUnknown, false);
    // An index into the former rows would mean nothing among the new ones.
    grid->SetSelectedIndex(kNoPlace);
    grid->AddNodsToDisplay(rows, true);
}

// The kind must match exactly, including case, otherwise the label is empty. "Herbalism" at level
// 3 gives "Herborisme niv 3", while "Default" leaves its level out.
static CFastStringInt GetKindLabel(const SGameCardEventRow& event)
{
    static constexpr struct {
        std::string_view Kind;
        std::u16string_view Label;
        bool HasLevel;
    } kKinds[] = {
        { "Combat_Staff", u"Combat: Bâton", true },
        { "Magic_Mystical", u"Magie: Mysticisme", true },
        { "TerrainKnowledge_Forest", u"Terrain: Forêt", true },
        { "Herbalism", u"Herborisme", true },
        { "Default", u"Action de Base", false },
        { "Event", u"Evènement", false },
        { "Monster_Attack", u"Attaque ennemie", false },
    };
    const auto* const kind = std::ranges::find(kKinds, event.Kind, &std::remove_cvref_t<decltype(kKinds[0])>::Kind);
    if (kind == std::end(kKinds)) return {};
    return CFastStringInt(kind->Label) + (kind->HasLevel ? u" niv " + Widen(std::to_string(event.Level)) : u"");
}

// Writes a colour code and then one asterisk per mark, skipping colours without marks: 2 red and 1
// blue give "$f00**$00f*".
static CFastStringInt GetColorMarks(const SGameCardEventRow& event)
{
    constexpr u32 kMax = 100; // each mark is an asterisk; more than 100 of one colour would not fit on the screen
    CFastStringInt marks;
    for (const auto& [color, count] :
         { std::pair(u"$f00", event.RedMarkCount), std::pair(u"$0d0", event.GreenMarkCount),
           std::pair(u"$00f", event.BlueMarkCount) })
        if (count > 0) marks += color + CFastStringInt(std::min(count, kMax), u'*');
    return marks;
}

void CGameControlFrameInventory::SetGridCardEvents(std::span<const SGameCardEventRow> events)
{
    FRows rows;
    for (const SGameCardEventRow& event : events) {
        const CMwNodRef<CControlListItem>& row = rows.emplace_back(new CControlListItem);
        row->StrInt1 = event.Name;
        row->StrInt2 = event.Text;
        row->StrInt3 = event.FurtherText;
        row->StrInt4 = GetKindLabel(event);
        row->StrInt5 = GetColorMarks(event);
        row->Nod1 = row->Nod2 = event.Icon.Get();
    }
    ShowInGrid(rows);
}

void CGameControlFrameInventory::SetGridTexts(std::span<const CFastStringInt> texts)
{
    FRows rows;
    for (const CFastStringInt& text : texts) rows.emplace_back(new CControlListItem)->StrInt1 = text;
    ShowInGrid(rows);
}
