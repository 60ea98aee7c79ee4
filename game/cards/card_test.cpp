/*
 * Tests cards: what they show of an object, their frames for focus and selection, their callbacks,
 * and the layouts in which files store them. Two small card classes tie named child controls to
 * members through tables. A scene test builds a card from a list of child names, gives it an
 * object with SetDisplayedNod or BindMember, runs Frame and then reads the controls. The file
 * tests load bytes written out by hand or compare saved bytes. Controls are found by name, so the
 * names in the lists have to match those in the tables.
 */
#include "game/cards/card.h"

#include "control/button.h"
#include "control/lists/list_card.h"
#include "control/quad.h"
#include "core/text/i18n.h"
#include "plug/file/bitmap.h"
#include "tests/allocations.h"
#include "tests/cards.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/members.h"
#include "tests/test_classes.h"
#include "tests/tiny_picture.h"

#include <random>

namespace {

// Two kinds of cards, written as the game writes its own. CTextsCard has an action for its object.
class CTextsCard : public CGameCardOf<CTestTexts> {
    MW_CLASS(CTextsCard, CGameControlCard)

    CTextsCard();
    void OnRemove() { Removed = GetDisplayed(); }

    CMwNodLink<CTestTexts> Removed;
};

// A card that builds a text from its object.
class CFamilyCard : public CGameCardOf<CTestFamily> {
    MW_CLASS(CFamilyCard, CGameControlCard)

    CFamilyCard();
    void BindActions(CMwNod* nod) override
    {
        CGameControlCard::BindActions(nod);
        // GetDisplayed() can be null, which gives "Nobody" and hides the label. An age of 90 gives
        // "Aged 90" and shows it, because 90 > 80.
        StrAge = GetDisplayed() ? u"Aged " + Widen(std::to_string(GetDisplayed()->Age)) : u"Nobody";
        SetControlVisible(FindControlByName(this, "LabelOld"), GetDisplayed() && GetDisplayed()->Age > 80);
    }
    CTestFamily* GetBest() const { return GetDisplayed() ? GetDisplayed()->Best.Get() : nullptr; }

    CFastStringInt StrAge;
};

} // namespace
// These stand outside the unnamed namespace, because a template can only be specialised in a
// namespace that encloses it, and before the class tables, which use them.
template <> inline constexpr u32 ClassIdOf<CTextsCard> = 0x03FF1000;
template <> inline constexpr u32 ClassIdOf<CFamilyCard> = 0x03FF2000;

MW_CLASS_TABLE(CTextsCard) = {
    .ClassId = ClassIdOf<CTextsCard>,
    .Factory = MwNew<CTextsCard>,
    .Members = {
        VALUE(CFastStringInt, StrTitle, .Access = kRead, GET(GetOf<&CTestTexts::Title>)),
        VALUE(s32, Count, .Access = kRead, GET(GetOf<&CTestTexts::Count>)),
    },
};
// The first string names a child control, the second the card's member that it shows. A child can
// have an action or a fixed visibility instead.
static constexpr SGameCardChild kTextsChilds[] = {
    { "EntryTitle", "StrTitle" },
    { "EntryCount", "Count" },
    { .Name = "ButtonRemove", .Action = SGameCardChild::Runs(&CTextsCard::OnRemove) },
    { .Name = "LabelHint", .Visibility = SGameCardChild::Hidden },
};
CTextsCard::CTextsCard() : CGameCardOf(kTextsChilds) {}

MW_CLASS_TABLE(CFamilyCard) = {
    .ClassId = ClassIdOf<CFamilyCard>,
    .Factory = MwNew<CFamilyCard>,
    .Members = {
        FIELD(StrAge, .Access = kRead),
        VALUE(CTestFamily*, Best, .Access = kRead, GET(GetBest)),
    },
};
// LabelOld is not listed, because BindActions sets its visibility. No test here adds a CardBest,
// so the tests of this class also run with a listed child missing.
static constexpr SGameCardChild kFamilyChilds[] = {
    { "EntryAge", "StrAge" },
    { "CardBest", "Best" },
};
CFamilyCard::CFamilyCard() : CGameCardOf(kFamilyChilds) {}

namespace {

// The order matters: the index is 1 for focus plus 2 for selection, and WorkWhenControlsAreMissing
// computes it in this way.
constexpr const char* kStateFrames[] = { "FrameNotFocused", "FrameFocused", "FrameSelectedNotFocused",
                                         "FrameSelectedFocused" };

struct Cards : CardScene {
    static CFastString ShownFrames(CControlBase& card)
    {
        // The names of all visible frames are joined, so a comparison with one name also fails if
        // a second frame is visible.
        CFastString names;
        for (const char* name : kStateFrames)
            if (CControlBase* frame = FindControlByName(&card, name); frame && frame->GetIsVisible()) names += name;
        return names;
    }
};

} // namespace

TEST_F(Cards, ShowTheirObject)
{
    const auto texts = AddCard<CTextsCard>({ "EntryTitle", "EntryCount", "ButtonRemove", "LabelHint" });
    const auto family = AddCard<CFamilyCard>({ "EntryAge", "LabelOld" });
    const CMwNodRef<CTestTexts> book = new CTestTexts;
    const CMwNodRef<CTestFamily> grandma = new CTestFamily;
    book->Title = u"Rock";
    book->Count = 12;
    grandma->Age = 90;
    texts->SetDisplayedNod(book.Get());
    family->SetDisplayedNod(grandma.Get());
    Frame();
    EXPECT_EQ(TextOf(*texts, "EntryTitle"), u"Rock");
    EXPECT_EQ(TextOf(*texts, "EntryCount"), u"12");
    EXPECT_EQ(TextOf(*family, "EntryAge"), u"Aged 90");
    EXPECT_TRUE(FindControlByName(family.Get(), "LabelOld")->GetIsVisible());
    EXPECT_FALSE(FindControlByName(texts.Get(), "LabelHint")->GetIsVisible());
    Click(*texts, "ButtonRemove");
    EXPECT_EQ(texts->Removed.Get(), book.Get());

    texts->SetDisplayedNod(grandma.Get()); // ignored: this card shows books, and no persons
    EXPECT_EQ(texts->GetDisplayed(), book.Get());
    book->Title = u"Paper";
    texts->DisconnectChilds();
    texts->SetDisplayedNod(nullptr);
    family->SetDisplayedNod(nullptr);
    Frame();
    EXPECT_EQ(Member<CFastStringInt>(*texts, "StrTitle"), u"");
    EXPECT_EQ(TextOf(*texts, "EntryCount"), u"0");
    EXPECT_EQ(TextOf(*family, "EntryAge"), u"Nobody");
    EXPECT_FALSE(FindControlByName(family.Get(), "LabelOld")->GetIsVisible());
}

TEST_F(Cards, NoticeThatTheirObjectIsGone)
{
    const auto card = AddCard<CFamilyCard>({ "EntryAge" });
    CMwNodRef<CTestFamily> shown = new CTestFamily;
    card->SetDisplayedNod(shown.Get());
    // This drops the last reference, so the object goes away while it is shown. The card must not
    // keep it alive.
    shown = nullptr;
    Frame(), Frame();
    EXPECT_EQ(card->GetDisplayed(), nullptr);
    EXPECT_EQ(TextOf(*card, "EntryAge"), u"Nobody");

    // The tooltip is copied from the row to the card, so it could outlive the row.
    const auto generic = AddCard({ "EntryNat1" });
    CMwNodRef<CControlListItem> row = new CControlListItem;
    row->ToolTip = u"What it is";
    generic->SetDisplayedNod(row.Get());
    row = nullptr;
    Frame(), Frame();
    EXPECT_EQ(generic->ToolTip, u"");
}

TEST_F(Cards, FollowTheMemberThatTheyAreBoundTo)
{
    const CMwNodRef<CTestFamily> parent = new CTestFamily;
    parent->Children.emplace_back(new CTestFamily);
    const auto card = AddCard<CFamilyCard>({ "EntryAge" });
    EXPECT_TRUE(BindControlMember(card.Get(), parent.Get(), "Children[0]"));
    EXPECT_EQ(card->GetDisplayed(), parent->Children[0].Get()) << "at once";
    // The binding follows the path and not the object found first, so a replaced child is picked
    // up in the next frame.
    parent->Children[0] = new CTestFamily;
    Frame();
    EXPECT_EQ(card->GetDisplayed(), parent->Children[0].Get());
    EXPECT_FALSE(card->BindMember(parent.Get(), "Age")) << "no object";
    EXPECT_FALSE(AddCard<CGameControlCard>({})->BindMember(parent.Get(), "Best")) << "no kind of card";
}

TEST_F(Cards, ShowTheFrameForFocusAndSelection)
{
    const auto card = AddCard<CGameControlCard>(
        { "FrameNotFocused", "FrameFocused", "FrameSelectedNotFocused", "FrameSelectedFocused", "QuadBg" });
    card->SetDisplayedNod(nullptr);
    EXPECT_EQ(ShownFrames(*card), "FrameNotFocused");
    WriteMember(*card, "CardFocused", true);
    EXPECT_EQ(ShownFrames(*card), "FrameFocused");
    WriteMember(*card, "CardSelected", true);
    EXPECT_EQ(ShownFrames(*card), "FrameSelectedFocused");
    const auto* const background = FindNamed<CControlQuad>(card.Get(), "QuadBg");
    EXPECT_TRUE(background->IsVisualFocusForced && background->IsSelected && card->IsVisualFocusForced);
    WriteMember(*card, "CardFocused", false);
    EXPECT_EQ(ShownFrames(*card), "FrameSelectedNotFocused");
    WriteMember(*card, "CardSelected", false);
    EXPECT_EQ(ShownFrames(*card), "FrameNotFocused");
    EXPECT_FALSE(background->IsVisualFocusForced || background->IsSelected || card->IsVisualFocusForced);
}

TEST_F(Cards, WorkWhenControlsAreMissing)
{
    // The four frames come first and in the order of kStateFrames, so that bit `state` of
    // `missing` stands for the frame of that state.
    constexpr const char* kChilds[] = { kStateFrames[0], kStateFrames[1],   kStateFrames[2],
                                        kStateFrames[3], "ButtonSelection", "QuadBg" };
    std::mt19937 random(1);
    const CMwNodRef<CMwNod> nods[] = { new CMwNod, new CMwNod };
    // Each bit of `missing` leaves out one child: six children give 64 combinations, from none
    // missing (0) to all missing (63). Every combination goes through 60 random steps, and the
    // fixed seed makes each run the same.
    for (u32 missing = 0; missing < 1u << std::size(kChilds); ++missing) {
        const auto card = AddCard<CGameControlCard>({});
        for (u32 i = 0; i < std::size(kChilds); ++i)
            if (!(missing >> i & 1)) {
                const CMwNodRef<CControlBase> child = CreateControl(SGameCardChild{ kChilds[i] }.GetControlClass());
                child->Id = CMwId(kChilds[i]);
                card->AddControl(*child);
            }
        card->SetDisplayedNod(nullptr);
        // A small model of what the card should do. The steps change card and model alike, and the
        // checks after each step compare them.
        bool isFocused = false, isSelected = false, isEnabled = true;
        for (u32 step = 0; step < 60; ++step) {
            const bool isOn = random() % 2;
            switch (random() % 6) {
            case 0:
                isOn ? card->OnCardFocusGained() : card->OnCardFocusLost();
                isFocused = isOn;
                break;
            case 1:
                card->SetCardSelected(isOn);
                // A read-only card ignores attempts to select or deselect it.
                isSelected = isEnabled ? isOn : isSelected;
                break;
            case 2:
                SetControlReadOnly(card.Get(), isOn);
                isEnabled = !isOn;
                // Turning read-only on clears the selection, and turning it off does not bring it
                // back.
                isSelected = isSelected && isEnabled;
                break;
            case 3:
                card->SetDisplayedNod(nods[isOn].Get());
                break;
            case 4:
                card->DisconnectChilds();
                card->SetDisplayedNod(nods[isOn].Get());
                // Disconnecting takes the focus away but leaves the selection.
                isFocused = false;
                break;
            default:
                SetControlSelected(card.Get(), isOn);
                isSelected = isEnabled ? isOn : isSelected;
            }
            // Focused and selected gives 1 + 2 = 3, FrameSelectedFocused. If `missing` is 8, bit 3
            // is set, that frame does not exist, and no other may show in its place.
            const u32 state = u32(isFocused) + 2 * u32(isSelected);
            ASSERT_EQ(ShownFrames(*card), missing >> state & 1 ? "" : kStateFrames[state]) << missing << ' ' << step;
            ASSERT_EQ(card->IsSelected, isSelected);
            if (const auto* button = FindNamed<CControlButton>(card.Get(), "ButtonSelection"))
                ASSERT_EQ(button->IsReadOnly, !isEnabled);
        }
        Root->RemoveControl(*card);
    }
}

namespace {

struct CListener : CMwNod {
    void OnSelect() { Log += 's'; }
    void OnGained() { Log += '+'; }
    void OnLost() { Log += '-'; }

    // Static, so that the log can still be read after a listener is gone. It is shared by all
    // listeners, so the test clears it first.
    static inline CFastString Log;
};

} // namespace

TEST_F(Cards, CallTheirOwnerOnSelectionAndFocus)
{
    const auto card = AddCard({ "ButtonSelection" });
    CMwNodRef<CListener> owner = new CListener;
    CListener::Log.clear();
    // The callbacks can be set before the card has looked for its button.
    card->SetSelectionCallback({ *owner, &CListener::OnSelect });
    card->SetFocusGainedCommand({ *owner, &CListener::OnGained });
    card->SetFocusLostCommand({ *owner, &CListener::OnLost });
    card->SetDisplayedNod(nullptr);
    EXPECT_TRUE(FocusControlOrCardContent(card.Get()));
    EXPECT_TRUE(card->IsCardFocused());
    Click(*card, "ButtonSelection");
    Unfocus(card.Get());
    EXPECT_EQ(CListener::Log, "+s-");
    // Neither of the next two clicks may add to the log: the first finds the card read-only, the
    // second finds its owner gone.
    card->SetReadOnly(true);
    Click(*card, "ButtonSelection");
    card->SetReadOnly(false);
    owner = nullptr;
    Click(*card, "ButtonSelection");
    EXPECT_EQ(CListener::Log, "+s-");

    const CMwNodRef<CTestTexts> texts = new CTestTexts;
    owner = new CListener;
    card->SetSelectionCallback({ *owner, &CListener::OnSelect });
    const auto button = CMwNodRef<CControlButton>(FindNamed<CControlButton>(card.Get(), "ButtonSelection"));
    // The member takes the place of the callback: the click switches UseDelays on, and the log
    // stays the same although the owner is alive.
    card->SetSelectionMember(card.Get(), "UseDelays");
    Click(*card, "ButtonSelection");
    EXPECT_TRUE(card->GetUseDelays());
    EXPECT_EQ(CListener::Log, "+s-");
    // Nothing is checked after this. The test passes if card and button can be taken apart in this
    // order while `button` still holds a reference.
    Root->RemoveControl(*card);
    card->RemoveControl(*button);
}

TEST_F(Cards, SupportTheCommonControlFunctions)
{
    const auto card = AddCard({ "EntryStrInt1", "ButtonSelection" });
    SetControlText(card.Get(), u"None of its own");
    card->SetUseOwnData(true);
    SetControlText(card.Get(), u"Own");
    Frame();
    EXPECT_EQ(Member<CFastStringInt>(*card, "StrInt1"), u"Own");
    EXPECT_EQ(TextOf(*card, "EntryStrInt1"), u"Own");

    SetControlSelected(card.Get(), true);
    SetControlReadOnly(card.Get(), true);
    EXPECT_FALSE(card->IsCardSelected());
    EXPECT_TRUE(FindControlByName(card.Get(), "ButtonSelection")->IsReadOnly);

    const CMwNodRef<CControlListItem> owner = new CControlListItem;
    owner->Nod1 = new CControlListItem;
    const auto bound = AddCard({ "ButtonSelection" });
    bound->BindMember(owner.Get(), "Nod1");
    EXPECT_TRUE(FocusControlOrCardContent(bound.Get())) << "though it was never shown";
    EXPECT_TRUE(FindControlByName(bound.Get(), "ButtonSelection")->HasFocus());
}

TEST_F(Cards, ListsSelectOneCardAtATime)
{
    const auto list = Add<CControlListCard>("List");
    list->GridSize = { 1, 1 };
    for (u32 i = 0; i < 5; ++i) list->AddListCard(*NewCard({ "FrameNotFocused" }));
    Frame();
    list->SelectCard(1);
    // Selecting card 3 has to deselect card 1. The cards and the list each answer whether a card
    // is selected, so both are compared.
    list->SelectCard(3);
    for (u32 i = 0; i < 5; ++i) {
        EXPECT_EQ(static_cast<CGameControlCard*>(list->GetListCard(i))->IsCardSelected(), i == 3);
        EXPECT_EQ(list->IsCardSelected(i), i == 3);
    }
    EXPECT_EQ(list->GetSelectedCardIndex(), 3u);
}

TEST(CardPictures, AreLoadedFromFiles)
{
    // The using-declaration makes the function public in this struct, so that the test can call
    // it.
    struct CPictureCard : CGameControlCard {
        using CGameControlCard::LoadImageForControl;
    };
    CInstallation files;
    files.Disk.Write("app/GameData/A.tga", TinyPicture());
    const CMwNodRef<CControlQuad> control = CreateControl<CControlQuad>();
    EXPECT_FALSE(CPictureCard::LoadImageForControl(control.Get(), nullptr));
    EXPECT_FALSE(control->GetIsVisible());
    const auto picture =
        CPictureCard::LoadImageForControl(control.Get(), files->GetDataFolder()->GetFidByPath(u"A.tga"));
    EXPECT_TRUE(picture && picture->GetImageNbComp() == 4);
    EXPECT_TRUE(control->GetIsVisible());
}

TEST(CardFiles, ReadOldLayoutsOfCardSettings)
{
    const CMwNodRef<CGameControlCard> card = new CGameControlCard;
    const std::string saved = ToHex(Save(*card));
    EXPECT_EQ(Save(*card).size(), 176u);
    EXPECT_TRUE(saved.ends_with(ToHex(Hex("02 A0 09 03  00 00 00 00  01 00 00 00  01 00 00 00  01 DE CA FA"))))
        << saved;
    // Chunks 00, 01 and 02 hold one, two and three flags: delays, visual states, own data. Flags
    // that a chunk lacks count as true, so 01 with the values 1 and 0 reads as true, false, true.
    const struct {
        const char* File;
        bool UsesDelays, UsesVisualStates, AllowsOwnData;
    } cases[] = {
        { "00 A0 09 03  01 00 00 00  01 DE CA FA", true, true, true },
        { "01 A0 09 03  01 00 00 00  00 00 00 00  01 DE CA FA", true, false, true },
        { "02 A0 09 03  00 00 00 00  00 00 00 00  00 00 00 00  01 DE CA FA", false, false, false },
    };
    for (const auto& [file, usesDelays, usesVisualStates, allowsOwnData] : cases) {
        const CMwNodRef<CGameControlCard> read = new CGameControlCard;
        ASSERT_TRUE(Load(*read, file)) << file;
        EXPECT_EQ(read->GetUseDelays(), usesDelays);
        EXPECT_EQ(read->HasDeadline(CGameControlCard::kNoDeadline), !usesDelays);
        // The flags for visual states and own data are seen by their effects: selecting forces the
        // focus look, and own data can be switched on, only if they are set.
        read->SetCardSelected(true);
        EXPECT_EQ(read->IsVisualFocusForced, usesVisualStates);
        read->SetUseOwnData(true);
        EXPECT_EQ(read->UsesOwnData(), allowsOwnData);
    }
}

// Generic cards.

namespace {

CMwNodRef<CControlListItem> NewRow()
{
    const CMwNodRef<CControlListItem> row = new CControlListItem;
    CFastStringInt* const texts[] = { &row->StrInt1, &row->StrInt2, &row->StrInt3, &row->StrInt4,
                                      &row->StrInt5, &row->StrInt6, &row->StrInt7 };
    for (u32 i = 0; i < std::size(texts); ++i) *texts[i] = CFastStringInt(1, char16_t(u'A' + i));
    row->ToolTip = u"What it is";
    row->Str2 = "two";
    row->Nat6 = 6;
    row->Real3 = 0.5f;
    row->Nod3 = new CMwNod;
    return row;
}

} // namespace

TEST_F(Cards, ShowTheValuesOfAListItem)
{
    const auto card =
        AddCard({ "EntryStrInt1", "EntryStrInt2", "EntryStrInt3", "EntryStrInt4", "EntryStrInt5", "EntryStrInt6",
                  "EntryStrInt7", "EntryStr2", "EnumNat6", "BaseNod3", "ButtonSelection" });
    const auto shown = [&] {
        Frame();
        CFastStringInt texts;
        for (char number = '1'; number <= '7'; ++number)
            texts += TextOf(*card, (CFastString("EntryStrInt") + number).c_str());
        return texts;
    };
    const CMwNodRef<CControlListItem> row = NewRow();
    EXPECT_EQ(Member<CFastString>(*card, "Str2"), "");
    card->SetDisplayedNod(row.Get());
    EXPECT_EQ(shown(), u"ABCDEFG");
    EXPECT_EQ(FindControlByName(card.Get(), "ButtonSelection")->ToolTip, u"What it is");
    EXPECT_EQ(Member<CFastString>(*card, "Str2"), "two");
    // The part between the bars and the last character are cut off for showing.
    row->StrInt1 = u"|Where it stands|Play\x01";
    EXPECT_EQ(Member<CFastStringInt>(*card, "StrInt1"), u"Play");
    WriteMember<u32>(*card, "Nat4", 4);
    EXPECT_EQ(row->Nat4, 4u);

    // The own data starts as a copy of the row, with values such as Nat4 = 4, but Nod3 still
    // refers to the same object. From here on, writes no longer reach the row.
    card->SetUseOwnData(true);
    EXPECT_EQ(shown(), u"PlayBCDEFG");
    EXPECT_EQ(card->GetDisplayed(), nullptr);
    EXPECT_EQ(Member<u32>(*card, "Nat4"), 4u);
    EXPECT_EQ(Member<u32>(*card, "Nat6"), 6u);
    EXPECT_EQ(Member<float>(*card, "Real3"), 0.5f);
    EXPECT_EQ(card->GetOwnData().Nod3, row->Nod3);
    WriteMember<u32>(*card, "Nat4", 5);
    EXPECT_EQ(row->Nat4, 4u) << "no longer shown";
    // Switching back finds no row, so the own data starts empty the second time, and the 5 written
    // before is gone.
    card->SetUseOwnData(false);
    card->SetUseOwnData(true);
    EXPECT_EQ(Member<u32>(*card, "Nat4"), 0u) << "there was no row";
}

TEST_F(Cards, AllocateNoMemoryWhileUnchanged)
{
    const CMwNodRef<CControlListItem> owner = new CControlListItem;
    const CMwNodRef<CControlListItem> row = NewRow();
    owner->Nod1 = row.Get();
    // Long enough to need memory of its own, and with a part to cut off, so a text rebuilt in each
    // frame would be counted.
    row->StrInt1 = u"|Where it stands|A text that is too long to be kept in place";
    for (u32 i = 0; i < 500; ++i) {
        const auto card = NewCard({ "EntryStrInt1", "EntryNat1", "ButtonSelection" });
        BindControlMember(card.Get(), owner.Get(), "Nod1");
        Root->AddControl(*card);
    }
    // The first frames may allocate. TextOf also runs before the counter is made, so that its own
    // memory is not counted.
    Frame(), Frame(), Frame();
    EXPECT_TRUE(TextOf(*Root->GetChilds()[499], "EntryStrInt1").starts_with(u"A text"));
    const CAllocations allocations;
    Frame();
    EXPECT_EQ(allocations.GetRequestedBytes(), 0u);
}

TEST(CardFiles, GenericCardsKeepTheirOwnData)
{
    const CMwNodRef<CGameControlCardGeneric> card = new CGameControlCardGeneric;
    const std::string saved = ToHex(Save(*card));
    // 17 bytes more than the plain card: 8 for chunk 00 with one number, and 9 for chunk 06 with
    // its own number, the layout 4 and a flag that is off. No values follow while own data is
    // unused.
    EXPECT_EQ(Save(*card).size(), 193u);
    EXPECT_TRUE(saved.ends_with(ToHex(Hex("00 D0 0B 03  00 00 00 00  06 D0 0B 03  04  00 00 00 00  01 DE CA FA"))))
        << saved;
    card->SetUseOwnData(true);
    card->Type = 7;
    card->GetOwnData().Str7 = "seven";
    card->GetOwnData().StrInt7 = u"Sieben";
    card->GetOwnData().Nat6 = 6;
    card->GetOwnData().Real3 = 0.5f;
    const CMwNodRef<CGameControlCardGeneric> read = new CGameControlCardGeneric;
    ASSERT_TRUE(Load(*read, ToHex(Save(*card))));
    // Equal bytes show that nothing saved is lost in reading, and the check of Str7 that the
    // values were in the file at all.
    EXPECT_EQ(ToHex(Save(*read)), ToHex(Save(*card)));
    EXPECT_EQ(Member<CFastString>(*read, "Str7"), "seven");
}

// Files store generic cards in one of five layouts, 0 to 4. From layout 2 on, each has more values than the one before.
TEST(CardFiles, ReadOldLayoutsOfGenericCards)
{
    const std::string text = "01 00 00 00 61 ", wide = "01 00 00 00 62 ", number = "05 00 00 00 ",
                      real = "00 00 80 3F ";
    const auto times = [](const std::string& part, u32 count) {
        std::string all;
        while (count--) all += part;
        return all;
    };
    // The last two pairs put the layout byte at odds with the chunk: the byte decides which values
    // follow, and 9 reads like 4.
    const struct {
        const char* Chunk;
        u32 Layout;
    } cases[] = {
        { "01", 0 }, { "02", 0 }, { "03", 1 }, { "04", 2 }, { "05", 3 }, { "06", 4 }, { "06", 2 }, { "04", 9 }
    };
    for (const auto& [chunk, layout] : cases) {
        SCOPED_TRACE(chunk);
        // Chunks 01 and 02 have no layout byte and are read as layout 0. Numbers of two digits
        // compare as text in the same order.
        const bool hasLayout = std::string(chunk) > "02";
        // Layout 3, for example, has 3 texts, 7 wide texts, 6 numbers and 3 reals. The flag before
        // them switches own data on.
        const std::string data = (hasLayout ? "0" + std::to_string(layout) + " " : "") + "01 00 00 00 " +
                                 times(text, layout > 3 ? 7 : 3) + times(wide, layout > 1 ? 7 : 4) +
                                 times(number, layout > 2 ? 6 : 3) + times(real, 3);
        const CMwNodRef<CGameControlCardGeneric> card = new CGameControlCardGeneric;
        ASSERT_TRUE(Load(*card, chunk + std::string(" D0 0B 03 ") + data + "01 DE CA FA"));
        EXPECT_TRUE(card->UsesOwnData());
        // The last value of each kind is checked, as it is the first to be lost if the counts are
        // wrong. Values that a layout lacks stay empty or 0.
        EXPECT_EQ(card->GetOwnData().Str7, layout > 3 ? "a" : "");
        EXPECT_EQ(card->GetOwnData().StrInt7, layout > 1 ? u"b" : u"");
        EXPECT_EQ(card->GetOwnData().Nat6, layout > 2 ? 5u : 0u);
        EXPECT_EQ(card->GetOwnData().Real3, 1.f);
    }
}

// ArchiveState of a copied card saves the card's own data. For a copied frame, it saves the data of its cards.
TEST_F(Cards, CopiedCardsSaveTheirDataWithTheirState)
{
    const auto model = NewCard({});
    const CMwNodRef<CControlFrame> frame = CreateControl<CControlFrame>();
    frame->AddControl(*NewCard({}));
    const auto change = [](CControlBase& card) {
        static_cast<CGameControlCardGeneric&>(card).SetUseOwnData(true);
        card.SetText(u"Changed");
    };
    const auto copyOf = [](CSceneMobil& mobil) {
        return CMwNodRef<CControlBase>(static_cast<CControlBase*>(mobil.Duplicate().Get()));
    };
    const auto saveAndLoad = [](CControlBase& from, CControlBase& to) {
        CClassicBufferMemory file;
        CClassicArchive writer(file, CClassicArchive::Writes);
        from.ArchiveState(writer);
        CClassicBufferMemory copy;
        // Reading starts in a new buffer at the beginning, as the position of the first is behind
        // the written data.
        copy.Bytes = file.Bytes;
        CClassicArchive reader(copy, CClassicArchive::Reads);
        to.ArchiveState(reader);
        // The reader must use up exactly what was written.
        EXPECT_EQ(copy.GetPosition(), copy.GetSize());
    };
    const auto card = copyOf(*model), otherCard = copyOf(*model);
    change(*card);
    saveAndLoad(*card, *otherCard);
    EXPECT_EQ(Member<CFastStringInt>(*otherCard, "StrInt1"), u"Changed");
    const auto screen = copyOf(*frame), otherScreen = copyOf(*frame);
    // Only the card inside the frame changes, but the state is saved and loaded through the frame.
    change(*static_cast<CControlFrame&>(*screen).GetChilds()[0]);
    saveAndLoad(*screen, *otherScreen);
    EXPECT_EQ(Member<CFastStringInt>(*static_cast<CControlFrame&>(*otherScreen).GetChilds()[0], "StrInt1"), u"Changed");
}
