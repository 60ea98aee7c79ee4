/*
 * Drives an entry in a small scene as a player would and checks what reaches the members of a
 * CPlayer. Most tests bind the entry to a member, run a frame so that it shows the value, send
 * letters through the root control, end the edit with Unfocus or a key, and then compare the
 * member. The fixture owns both the player and the entry, so they outlive a removal from the
 * scene. The last test needs no scene and checks saving and loading.
 */
#include "control/entry.h"

#include "control/lookup.h"
#include "control/text/text_edition.h"
#include "core/class_registry.h"
#include "input/engine.h"
#include "input/keys.h"
#include "tests/allocations.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

namespace {

// Has the members that a menu lets the player edit.
struct CPlayer : CMwNod {
    MW_CLASS(CPlayer, CMwNod)

    u32 BestTime = 83456, Count = 4294967295;
    s32 Delta = 0;
    float Share = 0.123456f;
    // The last letter is the single byte E9, which is not valid UTF-8 by itself, so a needless
    // conversion and write could change the text.
    CFastString Login = "Zo\xE9";
    CFastStringInt Name = u"Zo\u00E9";
    GmVec3 Place{ 1, 2.5f, 3 };
    // A kind of member that an entry does not accept, so binding to it has to fail.
    bool IsReady = false;
    // Grows with each call of the setter, so a test can also see a write that leaves `Count` at
    // the same value.
    u32 SetCount = 0;
    void SetCountMember(const u32& count) { Count = count, ++SetCount; }
    CFastStringInt Draft;
    bool RemovesEntry = false;
    void KeepDraft(CControlEntry* entry)
    {
        // The edition must still exist while OnEditionEnds runs; otherwise this would read through
        // null.
        Draft = entry->GetEdition()->GetText();
        // Takes the entry out of the scene in the middle of its own loss of focus.
        if (RemovesEntry) entry->GetParent()->RemoveControl(*entry);
    }
};

struct ControlEntries : ControlScene {
    ControlEntries()
    {
        Root->AddControl(*Entry);
        Entry->SetSize({ 1, 0.1f });
        Frame(), Frame();
    }
    void SetFont() // each letter is a square of 0.1
    {
        Entry->MakeStyleUnique();
        CControlStyle& style = Entry->GetStyleOrDefault();
        style.Font = NewFont().Get();
        style.FontHeight = 0.1f;
        style.FontRatioXY = 1;
        Entry->AlignHorizontal = EAlignHorizontal::Left;
        Entry->AlignVertical = EAlignVertical::Top;
    }
    // Replaces the whole text: everything is selected first, so the first letter overwrites it.
    // The letters go through the root one by one and reach the entry because it has the focus.
    void Type(std::u16string_view text)
    {
        // A failure here only leaves this helper; the calling test goes on.
        ASSERT_TRUE(FocusControl(*Entry));
        Entry->GetEdition()->SelectAll();
        for (char16_t c : text) Root->OnInputEvent({ Input("_TextChar"), c });
    }

    const CMwNodRef<CPlayer> Player = new CPlayer;
    const CMwNodRef<CControlEntry> Entry = CreateControl<CControlEntry>();
};

} // namespace

// clang-format off
MW_CLASS_TABLE(CPlayer) = {
    .ClassId = 0x07FF4000,
    .Members = {
        FIELD(BestTime),
        FIELD(Count, SET(SetCountMember)),
        FIELD(Delta),
        FIELD(Share),
        FIELD(Login),
        FIELD(Name),
        FIELD(Place),
        FIELD(IsReady),
    },
};
// clang-format on

// An entry shows a value as a text, and reads what is typed in the same form.
TEST_F(ControlEntries, FormatAndParseValues)
{
    using enum EEntryType;
    // `Value` is put into the member and must show as `Text`; `Typed` must then be read as `Read`.
    // Times are mostly in milliseconds: 83450 is 60000 + 23000 + 450, so 1:23.45. SecondsHhMm
    // counts seconds, so 5400 is 1:30. The text "x" is read as 0 and not refused.
    const struct {
        const char* Member;
        EEntryType Type;
        double Value;
        const char16_t *Text, *Typed;
        double Read;
    } cases[] = {
        { "BestTime", Unknown, 83450, u"1:23.45", u"1:02.5", 62500 },
        { "Count", Unknown, 12, u"12", u"1 000", 1000 },
        { "Share", Percent, 0.5, u" 50%", u"75%", 0.75 },
        { "Count", Hexa, 26, u"0x1A", u"0xFF", 255 },
        { "Share", RealFormated, 12.34, u"12.3", u"0.5", 0.5 },
        { "Share", RealFormated, 123.4, u"123", u"-2", -2 },
        { "Share", Real3decimals, 0.5, u"0.500", u"x", 0 },
        { "Count", TimeHhMmSsOrMmSs, 90000, u"1:30", u"2:15", 135000 },
        { "Count", TimeHhMmSsOrMmSs, 3600000, u"1:00:00", u"1:02:03", 3723000 },
        { "Count", SecondsHhMm, 5400, u"1:30", u"2:15", 8100 },
        { "Delta", TimeMmSsCc, -62500, u"-1:02.50", u"-1:02.50", -62500 },
        { "Delta", TimeHhMm, 7200000, u"7200000", u"12", 12 },
        { "Delta", Unknown, -7, u"-7", u"-12", -12 },
    };
    for (const auto& [member, type, value, text, typed, read] : cases) {
        SCOPED_TRACE(member + std::string(" of type ") + std::to_string(u32(type)));
        Entry->Type = type;
        SMwMemberPath path;
        ASSERT_EQ(path.SetFromText(*Player, member), 0);
        const EMwParam kind = path.GetTargetInfo().Type;
        const float real = float(value);
        // Goes through s64, because a negative double must not be converted to an unsigned type
        // directly. -62500 becomes 4294904796, which has the same bits as the s32 -62500 that
        // `Delta` needs.
        const u32 whole = u32(s64(value));
        Player->ParamSetByPath(path, kind == EMwParam::Real ? static_cast<const void*>(&real) : &whole);
        SMwParamValue shown;
        ASSERT_EQ(Player->ParamGetByPath(path, &shown), 0);
        // A copy, because formatting may replace Unknown with the type it has chosen. Parsing has
        // to use that type to read the same form.
        EEntryType form = type;
        EXPECT_EQ(FormatEntryValue(path.GetTargetInfo(), shown.Ptr, &form), text);
        SMwParamValue parsed;
        ASSERT_TRUE(ParseEntryValue(kind, form, typed, &parsed));
        // The pointer has no type, so the member's kind decides how to read it. The whole numbers
        // in the table are below 2^24 and thus exact as floats.
        EXPECT_FLOAT_EQ(kind == EMwParam::Real      ? *static_cast<const float*>(parsed.Ptr)
                        : kind == EMwParam::Integer ? float(*static_cast<const s32*>(parsed.Ptr))
                                                    : float(*static_cast<const u32*>(parsed.Ptr)),
                        float(read));
    }
    SMwParamValue unused;
    // A Vec3 needs three numbers, so two are refused.
    EXPECT_FALSE(ParseEntryValue(EMwParam::Vec3, String, u"1 2", &unused));
}

// Numbers can be typed with a comma, and with the digits of many scripts.
TEST_F(ControlEntries, AcceptCommasAndDigitsOfOtherScripts)
{
    // Besides the comma, U+066B is taken as a decimal separator, and full-width digits, colons,
    // points and percent signs are read too. Times keep hundredths of a second: 43.219 gives
    // 43210, not 43219.
    const struct {
        const char* Member;
        EEntryType Type;
        const char16_t* Typed;
        float Read;
    } cases[] = {
        { "Share", EEntryType::Unknown, u"1,5", 1.5f },
        { "Share", EEntryType::Unknown, u"-0\u066B5", -0.5f },
        { "Share", EEntryType::Unknown, u"۱۲٫۵", 12.5f },
        { "Count", EEntryType::Unknown, u"٤٢", 42 },
        { "Count", EEntryType::Unknown, u"１２", 12 },
        { "BestTime", EEntryType::TimeMmSsCc, u"1:02,5", 62500 },
        { "BestTime", EEntryType::TimeMmSsCc, u"43.219", 43210 },
        { "Share", EEntryType::Percent, u"７５％", 0.75f },
        { "Share", EEntryType::Percent, u"12,5", 0.125f },
        { "BestTime", EEntryType::TimeMmSsCc, u"１：０２．５０", 62500 },
        { "Delta", EEntryType::Unknown, u"−7", -7 },
    };
    for (const auto& [member, type, typed, read] : cases) {
        SCOPED_TRACE(ToUtf8(typed));
        // Set anew for each case, because showing a value may replace Unknown, and that type would
        // then carry over to the next member.
        Entry->Type = type;
        ASSERT_TRUE(Entry->BindMember(Player.Get(), member));
        Frame();
        Type(typed);
        // Writes the text, because ValidateOnLostFocus is true by default.
        Unfocus(Entry.Get());
        // One side is a std::string so that the letters are compared; two plain pointers would be
        // compared by address.
        EXPECT_FLOAT_EQ(member == std::string("Share")   ? Player->Share
                        : member == std::string("Delta") ? float(Player->Delta)
                        : member == std::string("Count") ? float(Player->Count)
                                                         : float(Player->BestTime),
                        read);
    }
}

TEST_F(ControlEntries, WriteTheirMemberOnlyAfterAnEditOrReturn)
{
    // An untouched player to compare with. Its values do not survive the way through a text: a
    // time of 83456 has 6 ms more than hundredths can show, so a needless write would change it.
    const CPlayer before;
    for (const char* member : { "BestTime", "Count", "Share", "Login", "Name", "Place" }) {
        ASSERT_TRUE(Entry->BindMember(Player.Get(), member));
        // As a time, 4294967295 ends in 295 ms, of which the text can show only hundredths.
        Entry->Type = member == std::string("Count") ? EEntryType::TimeMmSsCc : EEntryType::Unknown;
        Frame();
        ASSERT_TRUE(FocusControl(*Entry));
        Unfocus(Entry.Get());
    }
    EXPECT_EQ(Player->BestTime, before.BestTime);
    EXPECT_EQ(Player->Count, before.Count);
    EXPECT_EQ(Player->Share, before.Share);
    EXPECT_EQ(Player->Login, before.Login);
    EXPECT_EQ(Player->Name, before.Name);
    // The setter has not run at all, not even with the same value.
    EXPECT_EQ(Player->SetCount, 0u);

    ASSERT_TRUE(Entry->BindMember(Player.Get(), "Count"));
    FocusControl(*Entry);
    // Return writes even without an edit, so that the setter runs. The loss of focus that follows
    // must not write again, which is why the count is exactly 1.
    EXPECT_TRUE(Root->OnInputEvent({ Input("_Return"), 1 }));
    EXPECT_EQ(Player->SetCount, 1u);
    EXPECT_EQ(Player->Count, before.Count);
    EXPECT_FALSE(Entry->HasFocus());
    Entry->Type = EEntryType::Natural;
    Type(u"12");
    // Escape drops the typed 12: the count of writes stays at 1 although the entry loses the
    // focus.
    EXPECT_TRUE(Root->OnInputEvent({ Input("_Escape"), 1 }));
    EXPECT_EQ(Player->SetCount, 1u);
    Type(u"12");
    Unfocus(Entry.Get());
    EXPECT_EQ(Player->Count, 12u);
    // From here on, losing the focus drops the typed 345 and leaves 12, while Return still writes
    // it.
    Entry->ValidateOnLostFocus = false;
    Type(u"345");
    Unfocus(Entry.Get());
    EXPECT_EQ(Player->Count, 12u);
    Type(u"345");
    Root->OnInputEvent({ Input("_Return"), 1 });
    EXPECT_EQ(Player->Count, 345u);
    EXPECT_FALSE(Entry->BindMember(Player.Get(), "IsReady"));
}

TEST_F(ControlEntries, KeepTheirValueIfTheTypedNumberIsTooLarge)
{
    const CPlayer before;
    for (const char* const member : { "Share", "Place", "Place.x" }) {
        ASSERT_TRUE(Entry->BindMember(Player.Get(), member));
        Frame();
        // 39 nines are almost 10^39, more than the largest float of about 3.4 * 10^38. The other
        // two numbers complete the three that `Place` needs, so the text is refused for its size
        // and not for its form.
        Type(CFastStringInt(39, u'9') + u" 2 3");
        Unfocus(Entry.Get());
    }
    EXPECT_EQ(Player->Share, before.Share);
    // Covers both the whole vector and its single component `Place.x`.
    EXPECT_EQ(Player->Place, before.Place);
}

TEST_F(ControlEntries, PadShortTextsForEasierClicks)
{
    ASSERT_TRUE(Entry->BindMember(Player.Get(), "Name"));
    // Changes the member behind the entry's back. The frame has to notice that the bytes differ
    // and format the new value.
    const auto shown = [&](const char16_t* name) {
        Player->Name = name;
        Frame();
        return Entry->String;
    };
    EXPECT_EQ(shown(u""), u"...");
    EXPECT_EQ(shown(u"ab"), u"ab ");
    EXPECT_EQ(shown(u"abcd"), u"abcd");
    // The text set here lasts only until the next frame: it makes the entry forget which value it
    // has shown, so the member's value is shown again.
    SetControlText(Entry.Get(), u"other");
    EXPECT_EQ(shown(u"abcd"), u"abcd") << "the member decides";
    SetControlReadOnly(Entry.Get(), true);
    // A read-only entry is not there to be clicked for typing, so its text gets no padding.
    EXPECT_EQ(shown(u"ab"), u"ab");
    SetControlReadOnly(Entry.Get(), false);
    Entry->IsPassword = true;
    EXPECT_EQ(shown(u"secret"), u"******");
    // Lets the last change settle, so that the next frame measures only an entry whose value stays
    // the same.
    Frame();
    const CAllocations allocations;
    Frame();
    EXPECT_EQ(allocations.GetRequestedBytes(), 0u) << "the value stays";

    // Starts the edit, replaces the text and puts the cursor behind the second letter.
    SetEntryText(Entry.Get(), u"other", 2);
    EXPECT_TRUE(Entry->HasFocus());
    EXPECT_EQ(Entry->GetEdition()->GetCursor(), 2u);
    EXPECT_FALSE(Root->OnInputEvent({ Input("_TextChar"), SInputKey("TAB") << 16 })) << "leads on";
    Unfocus(Entry.Get());
    // The replaced text counts as an edit, so losing the focus wrote it although nobody typed.
    EXPECT_EQ(Player->Name, u"other");
}

// A click sets the cursor to the letter under the pointer, also if the page shows the entry larger or smaller.
TEST_F(ControlEntries, ClickSetsTheCursorToTheClickedLetter)
{
    ASSERT_TRUE(Entry->BindMember(Player.Get(), "Name"));
    SetFont();
    for (const GmVec2 size : { GmVec2{ 1, 0.1f }, { 0, 0 }, { 1, 0.03f } }) // the letters may be larger than the entry
        for (const float scale : { 1.f, 2.f, 0.5f }) {
            SCOPED_TRACE(testing::Message() << size.x << " by " << size.y << " times " << scale);
            // Restores the text that the previous round has changed.
            Player->Name = u"old";
            Entry->SetSize(size);
            GmIso4 place;
            place.SetDiagTrans({ scale, scale, scale }, {});
            Root->SetChildPlace(Root->FindIndex(Entry.Get()), place);
            Frame(), Frame();
            ASSERT_TRUE(FocusControl(*Entry));
            Point(Entry.Get());
            const GmBoxAligned box = Entry->ComputeBox(true);
            // The point is 0.22 right of the left edge, since x grows to the left. With letters
            // 0.1 wide, it lies in the third one, just behind its left side, so the cursor goes to
            // position 2. MultIso4 moves the point into the scene, and the entry has to undo this
            // for each scale.
            CSceneEngine::FindPickerManager()->Picker->Result.PickPosZ =
                GmVec3{ box.Max().x - 0.22f, box.Max().y - 0.05f, 0 }.MultIso4(Entry->GetLocation());
            Root->OnInputEvent({ Input("_MouseButLeft"), 1 });
            ASSERT_TRUE(Entry->GetEdition()) << "it counted as Return";
            Root->OnInputEvent({ Input("_TextChar"), u'N' });
            Unfocus(Entry.Get());
            // With a width of 0 no letter can be hit, so the cursor stays at the end, where the
            // start of the edit has put it.
            EXPECT_EQ(Player->Name, size.x > 0 ? u"olNd" : u"oldN") << "where there is room";
        }
}

// Input methods show what they compose where the next letter will stand.
TEST_F(ControlEntries, TellInputMethodsWhereTheCursorIs)
{
    // Stands in for the port of the platform and keeps the middle of the area it is told.
    struct CPort : CInputPort {
        void SetTextPlace(GmVec2 topLeft, GmVec2 bottomRight) override
        {
            const GmVec2 middle = (topLeft + bottomRight) * 0.5f;
            Place = { middle.x, middle.y, 0 };
        }
        GmVec3 Place;
    };
    const CMwNodRef<CPort> port = new CPort;
    // Makes this port the one that the entry finds through CInputEngine.
    Engines.RegisterEngine(std::make_unique<CInputEngine>()).Port = port.Get();
    ASSERT_TRUE(Entry->BindMember(Player.Get(), "Name"));
    SetFont();
    Root->SetChildPlace(Root->FindIndex(Entry.Get()), { {}, { 0, -0.5f, 0 } });
    Type(u"old");
    Frame();
    // The entry has divided the place by the scale of the zone. Multiplying by it again gives
    // units of the scene, in which the letters have a known size.
    ASSERT_TRUE(Entry->GetZone()->ApplyZoneScale(port->Place));
    // Three letters of 0.1 put the cursor 0.3 to the right, which is -0.3 because x grows to the
    // left. The height is 0.025 below the entry's place at -0.5.
    EXPECT_NEAR(port->Place.x, -0.3f, 0.01f);
    EXPECT_NEAR(port->Place.y, -0.525f, 0.01f);
}

// A text that is being typed is not lost when the entry is drawn anew.
TEST_F(ControlEntries, KeepTheTypedTextWhenRedrawn)
{
    ASSERT_TRUE(Entry->BindMember(Player.Get(), "Name"));
    Type(u"ab");
    // Cleaning drops what was drawn but must keep both the text and the cursor, or the next letter
    // would not land behind "ab".
    Entry->Clean();
    Entry->Draw();
    Root->OnInputEvent({ Input("_TextChar"), u'c' });
    Unfocus(Entry.Get());
    EXPECT_EQ(Player->Name, u"abc");
}

// A chat uses `OnEditionEnds` to keep the draft when the player stops typing.
TEST_F(ControlEntries, OnEditionEndsCanReadTheTypedText)
{
    // The entry is bound to no member here, so the handler is the only way for the text to get
    // out.
    Entry->OnEditionEnds = MwBind<&CPlayer::KeepDraft, CControlEntry*>(*Player);
    Type(u"one");
    Unfocus(Entry.Get());
    EXPECT_EQ(Player->Draft, u"one");
    Type(u"two");
    // Return sets the edition's text once more before the focus goes, and the handler must still
    // find what was typed.
    Root->OnInputEvent({ Input("_Return"), 1 });
    EXPECT_EQ(Player->Draft, u"two");
    Player->RemovesEntry = true;
    Type(u"three");
    Unfocus(Entry.Get());
    EXPECT_EQ(Player->Draft, u"three");
    // The edition is discarded even though the handler has removed the entry from its parent.
    EXPECT_FALSE(Entry->GetEdition());
}

TEST(ControlEntryFiles, EntrySettingsLoadFromOldAndNewFiles)
{
    const CMwNodRef<CControlEntry> entry = new CControlEntry, loaded = new CControlEntry;
    // Fixes the size of a saved entry with default settings, so that a change of the format does
    // not go unnoticed.
    EXPECT_EQ(Save(*entry).size(), 176u);
    entry->Type = EEntryType::Hexa;
    entry->IsNewPassword = true;
    ASSERT_TRUE(Load(*loaded, Save(*entry)));
    // Compares everything that is saved, so a setting that is written but not read back shows up
    // as a difference.
    EXPECT_EQ(ToHex(Save(*loaded)), ToHex(Save(*entry)));
    // Chunk 0x008 holds ValidateOnLostFocus, IsPassword, Type, TextMode, MaxLength, ClipLength and MaxLine.
    ASSERT_TRUE(Load(*loaded, "08 90 00 07  00 00 00 00  01 00 00 00  04 00 00 00  02 00 00 00  09 00 00 00"
                              "00 00 00 3F  05 00 00 00  01 DE CA FA"));
    // The numbers are stored with the lowest byte first, so 09 00 00 00 is a MaxLength of 9, and
    // 00 00 00 3F is the float 0.5 for ClipLength. This chunk is only read; saving uses 0x00A and
    // 0x00B instead.
    EXPECT_FALSE(loaded->ValidateOnLostFocus);
    EXPECT_TRUE(loaded->IsPassword);
    EXPECT_EQ(loaded->Type, EEntryType::String);
    EXPECT_EQ(loaded->TextMode, ETextMode::GrayedOut);
    EXPECT_EQ(loaded->MaxLength, 9u);
    EXPECT_EQ(loaded->ClipLength, 0.5f);
    EXPECT_EQ(loaded->MaxLine, 5);
}
