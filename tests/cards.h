/*
 * Builds cards of controls from lists of child names, and sets up scenes in which tests show,
 * click and page through them. A card is put together in `NewCardOfClass`, which `NewCard` calls
 * with the id of the wanted type. `CardGrids` gives its manager a template card for each data type
 * and a callback that reads a row's `Str1` to name the type. `PagedCardGrids` then binds page
 * buttons and a counter to members of the grid. Results come back as short texts or lists of
 * cells, which a test can compare in one line.
 */
#pragma once

#include "control/button.h"
#include "control/entry.h"
#include "control/lookup.h"
#include "game/cards/card_generic.h"
#include "game/cards/grid_card.h"
#include "tests/controls.h"
#include "tests/fixtures.h"
#include "tests/members.h"

// Makes a card with a control for each name in `childs`. The beginning of a name tells the kind of its control:
// "EntryName" is an entry.
template <class Names = std::initializer_list<const char*>>
CMwNodRef<CGameControlCard> NewCardOfClass(u32 cardClass, const Names& childs)
{
    // Pairs a class that a name may call for with the class that is made in its place; other
    // classes are created as they are. No replacement is itself replaced, so the order of the
    // pairs does not matter.
    constexpr std::pair<u32, u32> kMade[] = { { ClassIdOf<CControlBase>, ClassIdOf<CTestControl> },
                                              { ClassIdOf<CControlContainer>, ClassIdOf<CControlFrame> },
                                              { ClassIdOf<CGameControlCard>, ClassIdOf<CGameControlCardGeneric> } };
    // The cast is unchecked, so `cardClass` must be the id of a card class.
    const CMwNodRef<CGameControlCard> card = static_cast<CGameControlCard*>(CreateControl(cardClass).Get());
    card->Id = CMwId("Card");
    for (const auto& name : childs) {
        // `&name[0]` gives the characters of a plain C string and of a string object alike, so
        // `Names` may hold either.
        u32 classId = SGameCardChild{ &name[0] }.GetControlClass();
        for (const auto& [base, made] : kMade)
            if (classId == base) classId = made;
        const CMwNodRef<CControlBase> child = CreateControl(classId);
        child->Id = CMwId(name);
        if (!child->IsContainer()) child->SetSize({ 0.2f, 0.1f });
        card->AddControl(*child);
    }
    return card;
}
template <class T = CGameControlCardGeneric> CMwNodRef<T> NewCard(std::initializer_list<const char*> childs)
{
    return static_cast<T*>(NewCardOfClass(ClassIdOf<T>, childs).Get());
}

inline CFastStringInt TextOf(CControlBase& card, const char* entry)
{
    // A missing entry gives the same empty text as an entry that is empty.
    const auto* const found = FindNamed<CControlText>(&card, entry);
    return found ? found->GetText() : u"";
}

struct CardScene : ControlScene {
    template <class T = CGameControlCardGeneric> CMwNodRef<T> AddCard(std::initializer_list<const char*> childs)
    {
        const CMwNodRef<T> card = NewCard<T>(childs);
        Root->AddControl(*card);
        // Runs a frame with the card already in the scene, before the test gets it.
        Frame();
        return card;
    }
    void Click(CControlBase& card, const char* button)
    {
        // Calls the button's action directly, without moving the pointer or the focus;
        // `CardGrids::Pick` takes the focus first.
        auto* const found = FindNamed<CControlButton>(&card, button);
        ASSERT_TRUE(found);
        found->OnAction();
    }
    static bool IsShown(CControlBase& card, const char* child)
    {
        // False for a hidden child and also for a name that the card does not have.
        const CControlBase* const found = FindControlByName(&card, child);
        return found && found->GetIsVisible();
    }
};

// A grid of cards, and a hundred rows for it. The `Str1` of a row names the kind of card that shows the row.
struct CardGrids : ControlScene {
    CardGrids()
    {
        for (const char* name : { "Text", "Picture", "Empty" }) {
            const CMwNodRef<CGameControlDataType> type = new CGameControlDataType;
            type->Name = name;
            type->CardTemplate = NewCard({ "EntryNat1", "ButtonSelection" }).Get();
            // Replaces the id "Card" that `NewCard` has set, so that cards of different types can
            // be told apart.
            type->CardTemplate->Id = CMwId(name);
            Manager->DataTypes.push_back(type);
        }
        Manager->TypeNameCallback = { *TypeNamer, &CTypeNamer::NameType };
        for (u32 i = 0; i < 100; ++i) {
            Rows.emplace_back(new CControlListItem);
            // The row's number is its index, which is what `Shown` prints.
            Rows[i]->Nat1 = i;
            Rows[i]->Str1 = "Text";
        }
        Grid->SetCardManager(Manager.Get());
    }

    struct CTypeNamer : CMwNod {
        void NameType(CMwNod* row, CFastString* name)
        {
            // Without a row, the name stays as the caller passed it.
            if (row) *name = static_cast<CControlListItem*>(row)->Str1;
        }
    };
    // `count` must not exceed the 100 rows.
    std::vector<CMwNodRef<CControlListItem>> GetFirstRows(u32 count) { return { Rows.begin(), Rows.begin() + count }; }
    CGameControlCardGeneric* Card(u32 cell) { return static_cast<CGameControlCardGeneric*>(Grid->GetCard(cell)); }
    // Returns the numbers of the rows that are seen, cell by cell; "-" for a card without a row, "." for an empty cell.
    CFastString Shown()
    {
        CFastString shown;
        for (u32 cell = 0; cell < Grid->GetItemsPerPage(); ++cell) {
            const CGameControlCardGeneric* const card = Card(cell);
            // A card counts only while the grid is its parent; one that is hidden or detached
            // reads as an empty cell.
            const bool isSeen = card && card->GetIsVisible() && card->GetParent() == Grid.Get();
            // Only a number is followed by a space. Row 0, row 1, a card without a row and an
            // empty cell give "0 1 -.".
            shown += !isSeen ? "." : !card->GetDisplayed() ? "-" : std::to_string(card->GetDisplayed()->Nat1) + ' ';
        }
        return shown;
    }
    void Pick(u32 cell)
    {
        // The cell must hold a card, because the search starts from it.
        CControlBase* const button = FindControlByName(Card(cell), "ButtonSelection");
        ASSERT_TRUE(FocusControl(*button));
        button->OnAction();
    }
    std::vector<u32> SelectedCells()
    {
        // Holds places on the current page, in rising order, not the numbers of rows.
        std::vector<u32> cells;
        for (u32 cell = 0; cell < Grid->GetItemsPerPage(); ++cell)
            if (Card(cell) && Card(cell)->IsCardSelected()) cells.push_back(cell);
        return cells;
    }

    // Members are destroyed in reverse order, so this reference outlasts the manager whose
    // callback uses the object.
    const CMwNodRef<CTypeNamer> TypeNamer = new CTypeNamer;
    const CMwNodRef<CGameControlCardManager> Manager = new CGameControlCardManager;
    std::vector<CMwNodRef<CControlListItem>> Rows;
    const CMwNodRef<CGameControlGridCard> Grid = Add<CGameControlGridCard>("Grid");
};

// A grid of cards with the controls that turn its pages.
struct PagedCardGrids : CardGrids {
    PagedCardGrids()
    {
        // One name serves both as the control's id under `Root` and as the grid's member that
        // `Use` sets.
        for (const char* name : { "ButtonFirstPage", "ButtonFastPreviousPage", "ButtonPreviousPage", "ButtonNextPage",
                                  "ButtonFastNextPage", "ButtonLastPage" })
            Use(name, *Add<CControlButton>(name));
        Use("EntryPageCounter", *Add<CControlEntry>("EntryPageCounter"));
        Frame();
    }
    // Stands apart from the constructor because the ASSERT macros return from the function, which
    // a constructor does not allow.
    void Use(const char* member, CControlBase& control)
    {
        SMwMemberPath path;
        ASSERT_EQ(path.SetFromText(*Grid, member), 0);
        ASSERT_EQ(Grid->ParamSetByPath(path, &control), kParamDone);
    }
    void Press(const char* button) { FindNamed<CControlButton>(Root.Get(), button)->OnAction(); }
    CFastStringInt Counter()
    {
        Frame();
        // Keeps as many characters as `StrPageCounter` has, so a counter of "2/10" keeps the first
        // four and drops what the entry holds after them.
        return TextOf(*Root, "EntryPageCounter").substr(0, Member<CFastString>(*Grid, "StrPageCounter").size());
    }
    // Returns a sign for each button that is visible and can be pressed, such as "<>" for those of the previous and the
    // next page.
    CFastString Buttons()
    {
        constexpr std::pair<const char*, const char*> kSigns[] = {
            { "ButtonFirstPage", "|" }, { "ButtonFastPreviousPage", "<<" }, { "ButtonPreviousPage", "<" },
            { "ButtonNextPage", ">" },  { "ButtonFastNextPage", ">>" },     { "ButtonLastPage", "!" },
        };
        CFastString signs;
        for (const auto& [name, sign] : kSigns)
            if (const CControlBase* button = FindControlByName(Root.Get(), name); button->GetIsVisible())
                signs += button->IsReadOnly ? "" : sign;
        return signs;
    }
};
