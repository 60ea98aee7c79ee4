/*
 * Lets the player manage the card decks of the running map in two dialogs: a list of decks, and an
 * editor for the cards of one deck. The list adds, renames and removes decks in the map directly
 * and marks the map as modified. The editor works on its own copy of the cards and hands the
 * result to a callback when the player presses OK. Both dialogs share the callback, and
 * `m_ReturnsToList` decides whether OK leads back to the list or closes the dialog. An Open method
 * has to run first, since it sets that state.
 */
#include "game/dialogs/editing/card_decks.h"

#include "control/lookup.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/cards/kinds/inventory.h"
#include "game/map/catalog/card_events.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "plug/file/bitmap.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CCardDecks, MenusPart<CCardDecks>) = { 0x274, {
    FIELD(DialogSelectCardEventsDeck_DeckName),
    ACTION(DialogSelectCardEventsDeck_OnDeckSelected),
    ACTION(DialogSelectCardEventsDeck_OnAdd),
    ACTION(DialogSelectCardEventsDeck_OnAddCheckName),
    ACTION(DialogSelectCardEventsDeck_OnRemove),
    ACTION(DialogSelectCardEventsDeck_OnRemoveYes),
    ACTION(DialogSelectCardEventsDeck_OnRename),
    ACTION(DialogSelectCardEventsDeck_OnRenameCheckName),
    ACTION(DialogSelectCardEventsDeck_OnEdit),
    ANSWER_AND_CLOSE(DialogSelectCardEventsDeck_OnOk, CDialogLayer::kCancel),
    FIELD(DialogEditCardEventsDeck_DeckIdName),
    ACTION(DialogEditCardEventsDeck_OnAdd),
    ACTION(DialogEditCardEventsDeck_OnRemove),
    ACTION(DialogEditCardEventsDeck_OnOk),
    ACTION(DialogEditCardEventsDeck_OnAvailableCardEventSelect),
    ACTION(DialogEditCardEventsDeck_OnCurrentCardEventSelect),
} };
// clang-format on

constexpr const char *kDecks = "FrameDecks", *kAvailable = "FrameAvailableCardEvents",
                     *kCurrent = "FrameCurrentCardEvents", *kPreview = "FrameCardPreview";
constexpr const char *kListFrame = "FrameDialogSelectCardEventsDeck",
                     *kDeckFrame = "FrameDialogEditorSetSquareCardEvents";

// Points into the running map and is null without one. The methods fetch it again each time
// instead of keeping it, because the map may be gone by the next action.
static std::vector<SGameCtnDeck>* GetDecks()
{
    CGameCtnChallenge* const map = CurrentGame().Map.Get();
    return map ? &map->Decks : nullptr;
}

void CCardDecks::Clean()
{
    // The inventories are emptied along with the card lists, so that neither keeps cards in use
    // after the dialog. The callback goes too, as it may refer to things of the code that opened
    // the dialog.
    for (const char* name : { kDecks, kAvailable, kCurrent, kPreview })
        if (CGameControlFrameInventory* const inventory = FindInventory(name)) inventory->Reset();
    m_StoreEditedDeck = {};
    m_Available.clear();
    m_DeckCards.clear();
}

CGameControlFrameInventory* CCardDecks::FindInventory(const char* name) const
{
    // Compares pointers, not characters. Pass the constants above, since an equal string from
    // elsewhere could lead to the wrong frame.
    return FindNamed<CGameControlFrameInventory>(Menus.FindDialog(name == kDecks ? kListFrame : kDeckFrame), name);
}

// Makes the editor ask whether the player really wants to quit. Leaves IsCourseModified as it is, because decks do not
// change how the map is driven.
static void MarkMapAsModified() { CurrentGame().Map->IsModified = true; }

u32 CCardDecks::GetSelectedIndex(const char* name) const
{
    const CGameControlFrameInventory* const inventory = FindInventory(name);
    const CGameControlGridCard* const grid = inventory ? inventory->GetGrid() : nullptr;
    // Without a grid the result is kNoPlace. Callers check the index against the size of their
    // list, so this counts as no selection.
    return grid ? grid->GetSelectedIndex() : kNoPlace;
}

// The list of decks.

CGameCtnMenus::CAnswer CCardDecks::DialogSelectCardEventsDeck_Open(FStoreEditedDeck storeEditedDeck)
{
    m_StoreEditedDeck = std::move(storeEditedDeck);
    // A selection from an earlier visit could point at another deck of another map. Until the
    // player picks a deck, edit, rename and remove have nothing to work on.
    m_SelectedDeck = kNoPlace;
    return Menus.ShowDialog(FillDeckList());
}

// Builds the whole list from the map again. It is called after a rename or a removal and on the
// way back from the editor, so the grid does not have to be patched.
CGameMenuFrame* CCardDecks::FillDeckList()
{
    CGameMenuFrame* const frame = Menus.FindDialog(kListFrame);
    BindMenuControls(Menus, frame,
                     { { "ButtonAdd", "DialogSelectCardEventsDeck_OnAdd" },
                       { "ButtonEdit", "DialogSelectCardEventsDeck_OnEdit" },
                       { "ButtonRemove", "DialogSelectCardEventsDeck_OnRemove" },
                       { "ButtonRename", "DialogSelectCardEventsDeck_OnRename" },
                       { "ButtonOk", "DialogSelectCardEventsDeck_OnOk" } });
    std::vector<CFastStringInt> names;
    if (const auto* const decks = GetDecks())
        for (const SGameCtnDeck& deck : *decks) names.push_back(Widen(deck.Name.GetText()));
    if (CGameControlFrameInventory* const inventory = FindInventory(kDecks)) {
        inventory->InitItems();
        inventory->SetGridUseCustomSelection(false);
        inventory->SetGridSelectionCallback({ *this, &CCardDecks::DialogSelectCardEventsDeck_OnDeckSelected });
        inventory->SetGridTexts(names);
        // New texts are in the grid by now, so the selection can be put back. After a rename the
        // same deck is selected, after a removal none.
        if (inventory->GetGrid()) inventory->GetGrid()->SetSelectedIndex(m_SelectedDeck);
    }
    return frame;
}

// The pointer leads into the vector of decks and is valid until a deck is added or removed.
SGameCtnDeck* CCardDecks::GetSelected() const
{
    auto* const decks = GetDecks();
    return decks && m_SelectedDeck < decks->size() ? &(*decks)[m_SelectedDeck] : nullptr;
}

void CCardDecks::DialogSelectCardEventsDeck_OnDeckSelected() { m_SelectedDeck = GetSelectedIndex(kDecks); }

void CCardDecks::AskName(const char16_t* message, const CMwNodCall<>& onOk)
{
    // Cleared so that the name of an earlier question is not offered again. The dialog finds this
    // field by its name, which is why the table lists it, and `onOk` reads the typed name from
    // there.
    DialogSelectCardEventsDeck_DeckName.clear();
    Menus.BasicDialogs->DoAskString({ .Message = Translated(message),
                                      .Owner = &Menus,
                                      .Member = "DialogSelectCardEventsDeck_DeckName",
                                      .IsAscii = true,
                                      .MaxLength = 20,
                                      .OnOk = onOk });
}

// Returns true if the typed name is not empty and no deck of the map has it. An empty name or a
// missing map is refused without a message, a duplicate with one.
bool CCardDecks::DialogSelectCardEventsDeck_CheckName()
{
    const auto* const decks = GetDecks();
    const CFastString& name = DialogSelectCardEventsDeck_DeckName;
    if (name.empty() || !decks) return false;
    if (std::ranges::none_of(*decks, [&](const auto& deck) { return deck.Name.GetText() == name; })) return true;
    Menus.BasicDialogs->DoMessage(Translated(u"A deck with that name already exists.\nUse 'Edit' to modify it."),
                                  u"OK");
    return false;
}

void CCardDecks::DialogSelectCardEventsDeck_OnAdd()
{
    AskName(u"Enter the name of the new Deck:", { *this, &CCardDecks::DialogSelectCardEventsDeck_OnAddCheckName });
}
void CCardDecks::DialogSelectCardEventsDeck_OnAddCheckName()
{
    // A passed check also proves that a map is running, which the lines below rely on.
    if (!DialogSelectCardEventsDeck_CheckName()) return;
    GetDecks()->push_back({ CMwId(DialogSelectCardEventsDeck_DeckName), {} });
    MarkMapAsModified();
    // The new deck is the last one: with two decks before, its index is 2. It has to be selected
    // before the editor opens, because the editor takes the selected deck.
    m_SelectedDeck = u32(GetDecks()->size() - 1);
    DialogSelectCardEventsDeck_OnEdit();
}

void CCardDecks::DialogSelectCardEventsDeck_OnRename()
{
    AskName(u"Enter the new name of the Deck:", { *this, &CCardDecks::DialogSelectCardEventsDeck_OnRenameCheckName });
}
void CCardDecks::DialogSelectCardEventsDeck_OnRenameCheckName()
{
    if (!DialogSelectCardEventsDeck_CheckName()) {
        Menus.BasicDialogs->DoMessage(Translated(u"This name is already in use. Choose another one."), u"OK");
        return;
    }
    SGameCtnDeck* const deck = GetSelected();
    if (!deck) return;
    // The deck is changed in place, so it keeps its cards and its position in the list.
    deck->Name = CMwId(DialogSelectCardEventsDeck_DeckName);
    MarkMapAsModified();
    FillDeckList();
}

void CCardDecks::DialogSelectCardEventsDeck_OnRemove()
{
    DoAskConsent(*Menus.BasicDialogs, { .Message = Translated(u"Do you really want to remove this Deck?"),
                                        .OnYes = { *this, &CCardDecks::DialogSelectCardEventsDeck_OnRemoveYes } });
}
void CCardDecks::DialogSelectCardEventsDeck_OnRemoveYes()
{
    if (!GetSelected()) return;
    // Reads the index and clears the selection in one step. Of three decks, removing index 1 moves
    // the last one from 2 to 1, and a kept index would then select that deck unasked.
    GetDecks()->erase(GetDecks()->begin() + std::exchange(m_SelectedDeck, kNoPlace));
    MarkMapAsModified();
    FillDeckList();
}

void CCardDecks::DialogSelectCardEventsDeck_OnEdit()
{
    const SGameCtnDeck* const deck = GetSelected();
    if (!deck) return;
    // Tells the OK button of the editor to come back here. The frame is switched inside of the
    // open dialog, so the code that opened the list keeps waiting for the same answer.
    m_ReturnsToList = true;
    Menus.SwitchDialogFrame(FillCardLists(*deck));
}

// The dialog that edits a deck.

CGameCtnMenus::CAnswer CCardDecks::DialogEditCardEventsDeck_Open(const SGameCtnDeck& deck,
                                                                 FStoreEditedDeck storeEditedDeck)
{
    // This way into the editor has no list behind it, so OK closes the dialog. The deck itself is
    // not kept: its name and cards are copied into members.
    m_StoreEditedDeck = std::move(storeEditedDeck);
    m_ReturnsToList = false;
    return Menus.ShowDialog(FillCardLists(deck));
}

// Replaces the content of an inventory with one row per card, in the same order, so that a
// selected index of the grid is also an index of `cards`.
static void ShowEvents(CGameControlFrameInventory* inventory, const CFastBuffer<CMwNodRef<CGameCardEventInfo>>& cards)
{
    std::vector<SGameCardEventRow> rows;
    for (const CMwNodRef<CGameCardEventInfo>& card : cards)
        rows.push_back(
            { .Name = card->Name, .Text = card->Description, .Kind = card->EventId, .Icon = card->GetIconBitmap() });
    if (inventory) inventory->SetGridCardEvents(rows);
}

CGameMenuFrame* CCardDecks::FillCardLists(const SGameCtnDeck& deck)
{
    CGameMenuFrame* const frame = Menus.FindDialog(kDeckFrame);
    // Serves the dialog as text and OnOk as the key of the deck that is stored.
    DialogEditCardEventsDeck_DeckIdName = deck.Name.GetText();
    BindMenuControls(Menus, frame,
                     { { "ButtonAddToSquare", "DialogEditCardEventsDeck_OnAdd" },
                       { "ButtonRemoveFromSquare", "DialogEditCardEventsDeck_OnRemove" },
                       { "ButtonOk", "DialogEditCardEventsDeck_OnOk" },
                       // The name is only shown: decks are renamed in their list.
                       { "EntryId", "DialogEditCardEventsDeck_DeckIdName", { .IsDisabled = true } } });
    m_Available.clear();
    m_DeckCards.clear();
    const CGameCtnChallenge* const map = CurrentGame().Map.Get();
    const CGameCtnCollection* const collection = map ? map->Collection.Get() : nullptr;
    // Entries without a card are left out, because the search below and ShowEvents use the cards
    // without a check for null.
    for (u32 i = 0; collection && i < collection->ArticleCardEventInfoList.size(); ++i)
        if (const CMwNodRef<CGameCardEventInfo> card = collection->GetCardEventInfo(i)) m_Available.push_back(card);
    for (const SGameCtnIdentifier& wanted : deck.EventCards) {
        // Looks up the deck's identifiers among the available cards, so `m_Available` must be
        // complete first. The search runs from the back: if two cards share an identifier, the
        // later one is taken. A card that the collection lacks is dropped and will be missing from
        // the deck that OK stores.
        const auto found = std::find_if(m_Available.rbegin(), m_Available.rend(),
                                        [&](const auto& card) { return card->Ident == wanted; });
        if (found != m_Available.rend()) m_DeckCards.push_back(*found);
    }
    for (const char* name : { kAvailable, kCurrent, kPreview })
        if (CGameControlFrameInventory* const inventory = FindInventory(name)) {
            inventory->InitItems();
            inventory->SetGridUseCustomSelection(name == kPreview);
        }
    if (auto* const inventory = FindInventory(kAvailable))
        inventory->SetGridSelectionCallback(
            { *this, &CCardDecks::DialogEditCardEventsDeck_OnAvailableCardEventSelect });
    if (auto* const inventory = FindInventory(kCurrent))
        inventory->SetGridSelectionCallback({ *this, &CCardDecks::DialogEditCardEventsDeck_OnCurrentCardEventSelect });
    ShowEvents(FindInventory(kAvailable), m_Available);
    ShowEvents(FindInventory(kCurrent), m_DeckCards);
    return frame;
}

void CCardDecks::Preview(const CCards& cards, u32 index)
{
    // With no valid selection the preview keeps the card that it showed last.
    if (index < cards.size()) ShowEvents(FindInventory(kPreview), { cards[index] });
}
void CCardDecks::DialogEditCardEventsDeck_OnAvailableCardEventSelect()
{
    Preview(m_Available, GetSelectedIndex(kAvailable));
}
void CCardDecks::DialogEditCardEventsDeck_OnCurrentCardEventSelect()
{
    Preview(m_DeckCards, GetSelectedIndex(kCurrent));
}

void CCardDecks::DialogEditCardEventsDeck_OnAdd()
{
    const u32 index = GetSelectedIndex(kAvailable);
    if (index >= m_Available.size()) return;
    // The card is appended without a search for duplicates, so a deck may hold the same card
    // several times. This changes the copy in `m_DeckCards`, not the map.
    m_DeckCards.push_back(m_Available[index]);
    ShowEvents(FindInventory(kCurrent), m_DeckCards);
}
void CCardDecks::DialogEditCardEventsDeck_OnRemove()
{
    const u32 index = GetSelectedIndex(kCurrent);
    if (index >= m_DeckCards.size()) return;
    // Removes the one entry at this place. Other copies of the same card stay, and the cards
    // behind it move up by one.
    m_DeckCards.erase(m_DeckCards.begin() + index);
    ShowEvents(FindInventory(kCurrent), m_DeckCards);
}

void CCardDecks::DialogEditCardEventsDeck_OnOk()
{
    std::vector<SGameCtnIdentifier> cards;
    for (const CMwNodRef<CGameCardEventInfo>& card : m_DeckCards) cards.push_back(card->Ident);
    // The cards go to the callback as identifiers, in the order of the grid. Writing them into a
    // deck is left to the callback.
    if (m_StoreEditedDeck) m_StoreEditedDeck(DialogEditCardEventsDeck_DeckIdName, std::move(cards));
    // Returns before Clean(), because the callback is still needed if the player edits another
    // deck from the list.
    if (m_ReturnsToList) return void(Menus.SwitchDialogFrame(FillDeckList()));
    Menus.AnswerAndClose(CDialogLayer::kOk);
    Clean();
}
