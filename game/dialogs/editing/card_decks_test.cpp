/*
 * Drives the deck dialogs through their buttons, as a player would, and checks the decks of the
 * map and what the callback receives. The fixture builds a small map, the menu frames and the card
 * inventories by hand. Its helpers then pick cards, read which ones are marked and answer the
 * question for a name. Most checks rely on the order in which the fixture adds decks and cards,
 * since the tests pick by index.
 */
#include "game/cards/kinds/inventory.h"
#include "game/dialogs/editing/card_decks.h"
#include "game/dialogs/editing/map_editor_dialogs.h"
#include "game/dialogs/editing/pack_choices.h"
#include "game/map/catalog/card_events.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/resources.h"
#include "tests/cards.h"
#include "tests/game_menus.h"

#include <cstring>

namespace {

// A map with the decks "Deck" and "Wolves", whose environment has two event cards.
struct CardDecks : testing::Test, SGameMenus {
    CardDecks()
    {
        Map->OnCreate();
        // "Gone" is the name of no event card below. It is there to show that the editor drops
        // cards which the environment lacks.
        Map->Decks = { { CMwId("Deck"), {} }, { CMwId("Wolves"), { Ident("Gone"), Ident("Wolf") } } };
        Map->Collection = new CGameCtnCollection;
        // The order sets the indexes in FrameAvailableCardEvents: Wolf is 0 and Herb is 1.
        for (const char* name : { "Wolf", "Herb" }) {
            const CMwNodRef<CGameCardEventInfo> card = Events.emplace_back(new CGameCardEventInfo);
            card->Ident = Ident(name);
            const CMwNodRef<CGameCtnArticle> article = new CGameCtnArticle;
            article->Ident = card->Ident;
            article->CollectorFid =
                &CSystemEngine::s_Instance->GetDataFolder()->AddFid(Widen(name) + u".CardEventInfo.Kvz");
            // Ties the card made above to its file entry, so the article can lead to it without
            // the test writing a file.
            article->CollectorFid->AttachNod(*card);
            Map->Collection->ArticleCardEventInfoList.push_back(article);
        }
        Game->Game.Map = Map.Get();
        const CMwNodRef<CGameControlCardManager> manager = new CGameControlCardManager;
        const CMwNodRef<CGameControlDataType> type = new CGameControlDataType;
        type->Name = "Item0";
        // Pick looks for this button on each card, so the two names must agree.
        type->CardTemplate = NewCard({ "ButtonSelection" }).Get();
        manager->DataTypes.push_back(type);
        // Each line of the text is a frame, followed by its controls. The tests find them by these
        // names.
        Menus->Dialogs = NewMenu(R"(
            FrameDialogSelectCardEventsDeck: Button ButtonAdd, Button ButtonEdit, Button ButtonRename, Button ButtonRemove, Button ButtonOk
            FrameDialogEditorSetSquareCardEvents: Button ButtonAddToSquare, Button ButtonRemoveFromSquare, Button ButtonOk, Entry EntryId)");
        Game->BasicDialogs->Dialogs = NewMenu(R"(FrameMessage: Button ButtonOk, Label LabelMessage
            FrameAskYesNo: Button ButtonYes, Button ButtonNo, Label LabelMessage
            FrameAskString: Button ButtonOk, Button ButtonCancel, Entry Entry, Label LabelMessage)");
        // The frames above have no inventories, so these are added here, each with its own grid. A
        // new inventory needs the frame it belongs to and the name by which the tests pick from
        // it.
        const std::pair<const char*, const char*> inventories[] = {
            { "FrameDialogSelectCardEventsDeck", "FrameDecks" },
            { "FrameDialogEditorSetSquareCardEvents", "FrameAvailableCardEvents" },
            { "FrameDialogEditorSetSquareCardEvents", "FrameCurrentCardEvents" },
        };
        for (const auto& [frame, name] : inventories) {
            const auto inventory = CreateControl<CGameControlFrameInventory>();
            inventory->Id = CMwId(name);
            const auto grid = CreateControl<CGameControlGridCard>();
            grid->Id = CMwId("GridItems");
            grid->SetCardManager(manager.Get());
            inventory->AddControl(*grid);
            Menus->FindDialog(frame)->AddControl(*inventory);
        }
    }
    static SGameCtnIdentifier Ident(const char* name) { return { CMwId(name), CMwId("Moon"), CMwId("Ann") }; }
    // A failing ASSERT_TRUE leaves only this function. The test that called it goes on, with the
    // failure recorded.
    void Pick(const char* inventory, u32 index)
    {
        Frame();
        auto* const grid = static_cast<CGameControlFrameInventory*>(Find(Menus->Dialogs, inventory))->GetGrid();
        CControlBase* const button = FindControlByName(grid->GetCard(index), "ButtonSelection");
        ASSERT_TRUE(button);
        ASSERT_TRUE(FocusControl(*button));
        button->OnAction();
    }
    // Gives the indexes of the marked cards as digits in rising order, so cards 0 and 2 give "02"
    // and no marked card gives "". One digit per card is enough for up to ten cards.
    std::string GetMarked(const char* inventory) const
    {
        const auto* const grid = static_cast<CGameControlFrameInventory*>(Find(Menus->Dialogs, inventory))->GetGrid();
        std::string marked;
        for (u32 i = 0; i < grid->GetItemCount(); ++i)
            if (grid->GetCard(i)->IsCardSelected()) marked += char('0' + i);
        return marked;
    }
    // Presses the button that asks for a name, then writes the member directly in place of typing
    // in the entry, and confirms. The write comes after the first press, when the question has
    // already been asked.
    void Name(const char* button, const char* name)
    {
        Press(Menus->Dialogs, button);
        WriteMember(*Menus, "DialogSelectCardEventsDeck_DeckName", CFastString(name));
        Press(Game->BasicDialogs->Dialogs, "ButtonOk");
    }

    const CMwNodRef<CGameCtnChallenge> Map = new CGameCtnChallenge;
    std::vector<CMwNodRef<CGameCardEventInfo>> Events;
};

} // namespace

TEST_F(CardDecks, EachEditedDeckIsStored)
{
    CFastString stored;
    const auto answer =
        Menus->Part<CCardDecks>().DialogSelectCardEventsDeck_Open([&](const CFastString& deck, const auto& cards) {
            stored += deck + ':';
            for (const SGameCtnIdentifier& card : cards) stored += ' ' + card.Id.GetText();
            stored += '\n';
        });
    Press(Menus->Dialogs, "ButtonEdit"); // no deck is selected yet
    EXPECT_EQ(GetShown(Menus->Dialogs), "FrameDialogSelectCardEventsDeck");
    // Wolves comes first, as deck 1, and then the empty Deck. Reaching the second round also
    // proves that ButtonOk in the editor leads back to the list.
    for (const u32 deck : { 1u, 0u }) {
        Pick("FrameDecks", deck);
        Press(Menus->Dialogs, "ButtonEdit");
        EXPECT_TRUE(Find(Menus->Dialogs, "EntryId")->IsReadOnly) << "another name would be that of another deck";
        Pick("FrameAvailableCardEvents", 1);
        Press(Menus->Dialogs, "ButtonAddToSquare");
        Press(Menus->Dialogs, "ButtonOk");
    }
    // Wolves held Gone and Wolf. Gone is dropped and Herb, the available card 1, is added at the
    // end. Deck was empty and gets Herb alone.
    EXPECT_EQ(stored, "Wolves: Wolf Herb\nDeck: Herb\n");
    EXPECT_EQ(*answer, 0u) << "whoever opened the list waits on";
    Press(Menus->Dialogs, "ButtonOk");
    EXPECT_EQ(*answer, 2u);
}

TEST_F(CardDecks, CloseWithTheMapEditorDialogs)
{
    auto& dialogs = Menus->Part<CMapEditorDialogs>();
    dialogs.EditEventCardDecks();
    Pick("FrameDecks", 1);
    Press(Menus->Dialogs, "ButtonEdit");
    EXPECT_EQ(GetShown(Menus->Dialogs), "FrameDialogEditorSetSquareCardEvents");
    // The editor was opened from the list, so closing must not bring the list back.
    dialogs.Close();
    EXPECT_FALSE(Menus->Dialogs->IsDisplayed);
}

TEST_F(CardDecks, NamesMustBeUniqueAndNotEmpty)
{
    Menus->Part<CCardDecks>().DialogSelectCardEventsDeck_Open({});
    const auto names = [&] {
        CFastString all;
        for (const SGameCtnDeck& deck : Map->Decks) all += deck.Name.GetText() + ' ';
        return all;
    };
    // Reading the flag also resets it, so each check tells only of changes since the one before.
    const auto isToBeSaved = [&] { return std::exchange(Map->IsModified, false); };
    // The first name is refused because it is empty, the second because a deck already has it.
    // Neither may change the map or mark it as modified.
    for (const char* name : { "", "Deck" }) Name("ButtonAdd", name);
    EXPECT_EQ(names(), "Deck Wolves ");
    EXPECT_FALSE(isToBeSaved());
    // Removes what the refused names left on the screen, so that the next question starts afresh.
    Game->BasicDialogs->HideDialogs();
    // Differs from "Deck" only in case and is accepted, so names are compared with regard to case.
    Name("ButtonAdd", "deck");
    EXPECT_EQ(names(), "Deck Wolves deck ");
    EXPECT_TRUE(isToBeSaved());
    // A new deck is opened for editing at once. The ButtonOk below closes this editor and returns
    // to the list.
    EXPECT_EQ(GetShown(Menus->Dialogs), "FrameDialogEditorSetSquareCardEvents");
    Press(Menus->Dialogs, "ButtonOk");
    // Deck 1, Wolves, becomes Herbs. Then deck 0, Deck, is removed, which leaves "Herbs deck ".
    Pick("FrameDecks", 1);
    Name("ButtonRename", "Herbs");
    EXPECT_TRUE(isToBeSaved());
    Pick("FrameDecks", 0);
    Press(Menus->Dialogs, "ButtonRemove");
    Press(Game->BasicDialogs->Dialogs, "ButtonYes");
    EXPECT_EQ(names(), "Herbs deck ");
    EXPECT_TRUE(isToBeSaved());
}

TEST_F(CardDecks, ButtonsActOnlyOnSelectedCards)
{
    Menus->Part<CCardDecks>().DialogSelectCardEventsDeck_Open({});
    Pick("FrameDecks", 1);
    EXPECT_EQ(GetMarked("FrameDecks"), "1");
    Press(Menus->Dialogs, "ButtonRemove");
    Frames(2);
    // ButtonRemove only asks, and the Return key must not count as a yes. Deleting takes a press
    // of ButtonYes.
    Key(SDL_SCANCODE_RETURN, true);
    Frames(2);
    EXPECT_EQ(Map->Decks.size(), 2u) << "nobody deletes by accident";
    Press(Menus->Dialogs, "ButtonEdit");
    Pick("FrameCurrentCardEvents", 0);
    Pick("FrameAvailableCardEvents", 1);
    // The first digit is card 0 of the deck and the second is available card 1: a selection in one
    // list leaves that in the other alone.
    EXPECT_EQ(GetMarked("FrameCurrentCardEvents") + GetMarked("FrameAvailableCardEvents"), "01");
    Press(Menus->Dialogs, "ButtonAddToSquare");
    // Adding a card clears the mark in the deck's list, so the ButtonRemoveFromSquare that follows
    // has nothing to remove.
    EXPECT_EQ(GetMarked("FrameCurrentCardEvents"), "");
    Press(Menus->Dialogs, "ButtonRemoveFromSquare");
    const auto* const cards = static_cast<CGameControlFrameInventory*>(Find(Menus->Dialogs, "FrameCurrentCardEvents"));
    // The two are Wolf, which was in the deck, and Herb, which was just added.
    EXPECT_EQ(cards->GetGrid()->GetItemCount(), 2u) << "none was marked";
}

TEST_F(CardDecks, NamesAcceptNoAccentedLetters)
{
    Menus->Part<CCardDecks>().DialogSelectCardEventsDeck_Open({});
    Press(Menus->Dialogs, "ButtonAdd");
    Frames(2);
    // Each letter is sent as its own text event. The fourth is a single accented letter that takes
    // two bytes in UTF-8.
    for (const char* const letter : { "F", "o", "r", "\xC3\xAA", "t" }) {
        SDL_Event text = {};
        text.type = SDL_TEXTINPUT;
        std::strcpy(text.text.text, letter);
        GetSdl()->PushEvent(&text);
    }
    Frames(2);
    Key(SDL_SCANCODE_RETURN, true);
    Frames(2);
    Press(Game->BasicDialogs->Dialogs, "ButtonOk");
    EXPECT_EQ(Map->Decks.back().Name.GetText(), "Fort") << "the other one was refused when it was typed";
}
