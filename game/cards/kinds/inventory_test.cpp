/*
 * Tests the inventory in a small scene with one grid and two free cards. One test follows events
 * and texts into the rows of the grid. The other puts collectors on the free cards, picks a card
 * through its button and resets everything through the manager. CInventoryOwner reads the index
 * inside the callback, because it is gone afterwards.
 */
#include "game/cards/kinds/inventory.h"

#include "game/map/collector.h"
#include "tests/cards.h"

namespace {

// Notes which free card the player picks in an inventory.
struct CInventoryOwner : CMwNod {
    void OnPick() { Picked = Inventory->GetCallingFreeCardIndex(); }

    CGameControlFrameInventory* Inventory = nullptr;
    u32 Picked = kNoPlace;
};

struct Inventories : CardScene {
    Inventories()
    {
        const CMwNodRef<CGameControlCardManager> manager = new CGameControlCardManager;
        manager->DataTypes.emplace_back(new CGameControlDataType);
        // Rows made by the inventory leave Nat1 untouched, and GetItemType then asks for this
        // name.
        manager->DataTypes[0]->Name = "Item0";
        manager->DataTypes[0]->CardTemplate = NewCard({ "EntryStrInt1" }).Get();
        Grid->SetCardManager(manager.Get());
        for (const char* name : { "First", "Second" }) {
            const CMwNodRef<CGameControlCardGeneric> card = NewCard({ "BaseNod1", "ButtonSelection" });
            card->Id = CMwId(name);
            // The cards lie one level below the inventory, so InitItems has to search nested
            // containers to find them.
            Box->AddControl(*card);
            Cards.push_back(card);
        }
        Inventory->InitItems();
    }

    // These members are initialized in this order and before the constructor's body, so the
    // inventory exists when the grid and the box are added to it.
    const CMwNodRef<CGameControlFrameInventory> Inventory = Add<CGameControlFrameInventory>("Inventory");
    const CMwNodRef<CGameControlGridCard> Grid = Add<CGameControlGridCard>(*Inventory, "GridItems");
    const CMwNodRef<CControlFrame> Box = Add<CControlFrame>(*Inventory, "Box");
    std::vector<CMwNodRef<CGameControlCardGeneric>> Cards;
};

} // namespace

TEST_F(Inventories, ShowCardEventsInTheirGrid)
{
    // A kind with a level, a kind that ignores its level, and a kind in the wrong case whose count
    // is far above the limit of 100.
    const struct {
        SGameCardEventRow Event;
        CFastStringInt Kind, Marks;
    } cases[] = {
        { { .Kind = "Herbalism", .Level = 3, .RedMarkCount = 2, .BlueMarkCount = 1 },
          u"Herborisme niv 3",
          u"$f00**$00f*" },
        { { .Kind = "Default", .Level = 3, .GreenMarkCount = 3 }, u"Action de Base", u"$0d0***" },
        { { .Kind = "herbalism", .RedMarkCount = 4'000'000'000 }, u"", u"$f00" + CFastStringInt(100, u'*') },
    };
    std::vector<SGameCardEventRow> events;
    for (const auto& each : cases) events.push_back(each.Event);
    Inventory->SetGridCardEvents(events);
    ASSERT_EQ(Grid->GetItemCount(), std::size(cases));
    for (u32 i = 0; i < std::size(cases); ++i) {
        const auto& row = static_cast<CControlListItem&>(*Grid->GetNodToDisplay(i));
        EXPECT_EQ(row.StrInt4, cases[i].Kind);
        EXPECT_EQ(row.StrInt5, cases[i].Marks);
        EXPECT_TRUE(Grid->GetCard(i)) << "the type is named after the row";
    }
    Inventory->SetGridTexts(std::vector<CFastStringInt>{ u"One" });
    EXPECT_EQ(Grid->GetItemCount(), 1u);
}

TEST_F(Inventories, ShowCollectorsOnFreeCards)
{
    std::vector<CMwNodRef<CGameCtnCollector>> things;
    for (const char16_t* name : { u"Staff", u"Herb", u"Wolf" }) {
        things.emplace_back(new CGameCtnCollector);
        things.back()->Name = name;
    }
    // One collector for each card. They have no icon, so BaseNod1 is hidden.
    Inventory->SetFreeCardCollectors(std::span(things).first(2));
    EXPECT_EQ(Cards[1]->GetDisplayed()->StrInt1, u"Herb");
    EXPECT_FALSE(IsShown(*Cards[1], "BaseNod1"));
    Inventory->SetFreeCardCollectors(things);
    EXPECT_EQ(Cards[1]->GetDisplayed()->StrInt1, u"Herb") << "there is no card for the third";

    const CMwNodRef<CInventoryOwner> owner = new CInventoryOwner;
    owner->Inventory = Inventory.Get();
    Frame();
    Inventory->FreeCardPicked = { *owner, &CInventoryOwner::OnPick };
    CControlBase* const button = FindControlByName(Cards[1].Get(), "ButtonSelection");
    // The inventory recognizes the picked card by its focus, so the button needs it before its
    // action runs.
    ASSERT_TRUE(FocusControl(*button));
    button->OnAction();
    EXPECT_EQ(owner->Picked, 1u);
    EXPECT_EQ(Inventory->GetCallingFreeCardIndex(), kNoPlace);

    const CMwNodRef<CGameControlFrameInventoryManager> manager = new CGameControlFrameInventoryManager;
    manager->Inventories.emplace_back(Inventory.Get());
    manager->Reset();
    EXPECT_FALSE(Cards[1]->GetDisplayed());
}
