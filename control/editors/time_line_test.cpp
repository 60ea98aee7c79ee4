/*
 * Tests the time line through simulated input, with STracks as the document that it shows and
 * changes. The fixture places the picker's hit point on the control, records button and key states
 * in a null input port, and passes events straight to OnInputEvent. STracks answers the calls of
 * the time line and fails the running test if an index does not exist or keys get out of order, so
 * even a test with few expectations checks these rules. A press acts on what was last drawn, which
 * is why tests draw a frame between changing the tracks and pressing.
 */
#include "control/editors/time_line.h"

#include "input/engine.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

#include <random>

namespace {

// A document whose blocks and keys the time line shows and moves.
struct STracks : CControlTimeLine2::SIo {
    struct SBlock {
        float Start, End;
        std::vector<float> Keys;
    };
    SBlock& At(u32 track, u32 block)
    {
        if (track >= Tracks.size() || block >= Tracks[track].size()) {
            ADD_FAILURE() << "no block " << track << ' ' << block;
            static SBlock none;
            return none = {};
        }
        return Tracks[track][block];
    }
    float& At(u32 track, u32 block, u32 key)
    {
        std::vector<float>& keys = At(track, block).Keys;
        static float none;
        if (key >= keys.size()) ADD_FAILURE() << "no key " << key;
        return key < keys.size() ? keys[key] : none;
    }
    // Follows the convention of SIo that a negative index means nothing of that kind. A key
    // without a block fails, because -1 becomes a huge block index.
    void Check(s32 track, s32 block, s32 key)
    {
        if (track < 0) return;
        EXPECT_LT(u32(track), Tracks.size());
        if (block >= 0) At(u32(track), u32(block));
        if (key >= 0) At(u32(track), u32(block), u32(key));
    }

    u32 GetTrackCount() override { return u32(Tracks.size()); }
    bool IsTrackReadOnly(u32 track) override { return Check(s32(track), -1, -1), track == ReadOnlyTrack; }
    u32 GetBlockCount(u32 track) override { return Check(s32(track), -1, -1), u32(Tracks.at(track).size()); }
    float GetBlockStart(u32 track, u32 block) override { return At(track, block).Start; }
    float GetBlockEnd(u32 track, u32 block) override { return At(track, block).End; }
    void GetBlockColor(u32 track, u32 block, GmColor* color) override { At(track, block), *color = { 1, 0, 0 }; }
    u32 GetKeyCount(u32 track, u32 block) override { return u32(At(track, block).Keys.size()); }
    float GetKeyTime(u32 track, u32 block, u32 key) override { return At(track, block, key); }
    void ChangeTime(float time) override { Times.push_back(time); }
    // Moves the keys with their block, so the time line has to set the start alone.
    void SetBlockStart(u32 track, u32 block, float time) override
    {
        SBlock& moved = At(track, block);
        const float distance = time - moved.Start;
        moved.Start += distance, moved.End += distance;
        for (float& key : moved.Keys) key += distance;
    }
    // The order is checked after each single write, not at the end of a drag. Whoever moves
    // several keys must therefore write them in an order in which none passes another on the way.
    // Equal times are allowed.
    void SetKeyTime(u32 track, u32 block, u32 key, float time) override
    {
        At(track, block, key) = time;
        EXPECT_TRUE(std::ranges::is_sorted(At(track, block).Keys)) << "a key has passed another one";
    }
    void Select(s32 track, s32 block, s32 key) override { Check(track, block, key), ++SelectCount; }
    void PickKey(u32 track, u32 block, u32 key) override { At(track, block, key); }
    void Copy(s32 track, s32 block, s32 key) override { Check(track, block, key); }
    void Paste(s32 track, s32 block, s32 key) override { Check(track, block, key); }

    std::vector<std::vector<SBlock>> Tracks;
    std::vector<float> Times;
    u32 SelectCount = 0, ReadOnlyTrack = kNoPlace;
};

struct TimeLine : ControlScene {
    TimeLine()
    {
        Engines.RegisterEngine(std::make_unique<CInputEngine>()).Port = Port.Get();
        Line->SetIo(&*Io);
        Root->AddControl(*Line);
        Frame(), Frame();
    }
    // Stands in for a real pick: the point is given in the control's own space and turned into
    // world space by the control's location.
    void MovePointer(float time, float y)
    {
        Point(Line.Get());
        CSceneEngine::FindPickerManager()->Picker->Result.PickPosZ =
            GmVec3{ GetX(time), y, 0 }.MultIso4(Line->GetLocation());
    }
    // The inverse of what a user sees: the time becomes an x from 0 down to -1, as the default
    // Width is 1. With TimeMax at 4, time 1 gives -0.25. Reading the members keeps this right
    // after a test has changed the view.
    float GetX(float time)
    {
        const float min = Member<float>(*Line, "TimeMin"), max = Member<float>(*Line, "TimeMax");
        return -(time - min) / (max - min);
    }
    // Changes the state in the port alone; the time line gets no event. The clock goes up so that
    // each event is later than the one before.
    void Hold(SInputName key, bool isHeld) { Port->EventStore.AddEvent({ Input(key), isHeld }, ++m_Clock); }
    void Send(SInputName input, u32 value) { Hold(input, value != 0), Line->OnInputEvent({ Input(input), value }); }
    void Press(float time, float y) { MovePointer(time, y), Send("_MouseButLeft", 1), Frame(); }
    // The value of the event is 0 because the new place comes from MovePointer.
    void Drag(float time, float y = kTrack) { MovePointer(time, y), Send("_MouseX", 0); }
    void Release() { Send("_MouseButLeft", 0); }
    void Click(float time, float y) { Press(time, y), Release(); }
    // Sets a member by its name, which also reaches the private ones. An unknown name fails the
    // test and leaves the line unchanged.
    template <class T> void Set(const char* member, const T& value)
    {
        SMwMemberPath path;
        ASSERT_EQ(path.SetFromText(*Line, member), 0);
        Line->ParamSetByPath(path, &value);
    }
    std::vector<GmVec2> GetTicks() // returns the place and the height of each tick
    {
        Line->Draw();
        std::vector<GmVec2> ticks;
        // Child 3 is the layer of back lines, which holds more than ticks.
        const auto vertices = static_cast<CPlugVisual2D&>(*Line->GetTree()->GetChilds()[3]->Visual).GetVertexArray();
        // Ticks start at the bottom, y = -0.5, and end below the top. This leaves out the track
        // separators, which start higher up, and the line at time 0, which reaches y = 0.
        for (u32 i = 0; i < vertices.size(); i += 2)
            if (vertices[i].Pos.y == -0.5f && vertices[i + 1].Pos.y < 0)
                ticks.push_back({ -vertices[i].Pos.x, vertices[i + 1].Pos.y + 0.5f });
        return ticks;
    }

    // With the default sizes, kTrack is the middle of the first track, and kRuler lies in the
    // ruler, from -0.5 to -0.45. kNowhere is between the ruler and the sixth track, which ends at
    // -0.3, so a press there hits no key or block.
    static constexpr float kTrack = -0.025f, kRuler = -0.49f, kNowhere = -0.4f;
    // Held by pointer so that a test can destroy the document before the time line.
    std::unique_ptr<STracks> Io = std::make_unique<STracks>();
    const CMwNodRef<CInputPortNull> Port = new CInputPortNull;
    const CMwNodRef<CControlTimeLine2> Line = CreateControl<CControlTimeLine2>();

private:
    u32 m_Clock = 0;
};

} // namespace

TEST_F(TimeLine, RulerAdaptsItsTicksToTheTimeSpan)
{
    const auto countLong = [](const std::vector<GmVec2>& ticks) {
        return std::ranges::count_if(ticks, [](GmVec2 tick) { return tick.y > 0.04f; });
    };
    // The default view has a tick at each 0.1 from 0 to 1, and those at 0 and 1 are long.
    EXPECT_EQ(GetTicks().size(), 11u);
    EXPECT_EQ(countLong(GetTicks()), 2);
    Io->SnapRate = 30;
    Set("TimeMax", 3600.f);
    const std::vector<GmVec2> hour = GetTicks();
    // An hour at 30 steps per unit has 108000 steps. Widening the step by 100 leaves 1081 ticks,
    // both ends included.
    EXPECT_GT(hour.size(), 400u);
    EXPECT_LT(hour.size(), 4100u);
    EXPECT_NEAR(hour.back().x, 1, 1e-6);
    // A view without any span must not hang or crash the drawing, whichever way the step is
    // chosen.
    for (const u32 rate : { 0, 30 }) {
        Io->SnapRate = rate;
        Set("TimeMin", 20000.f), Set("TimeMax", 20000.f);
        GetTicks();
    }
    // TimeMin is changed first, so it also meets the TimeMax of the previous round: 20000 at
    // first, then the previous wrong number.
    for (const float wrong : { std::nanf(""), -INFINITY, INFINITY, 1e18f, -1e30f }) {
        Set("TimeMin", wrong);
        EXPECT_LT(GetTicks().size(), 4100u);
        Set("TimeMax", wrong);
        GetTicks();
    }
}

TEST_F(TimeLine, APressOnTheRulerSetsTheTime)
{
    // The press is at 0.51. At rate 30 that is step 15.3, which snaps to 15 / 30 = 0.5; at rate 25
    // it is 12.75, which snaps to 13 / 25 = 0.52. Rate 0 keeps 0.51.
    for (const auto& [rate, time] : { std::pair(30u, 0.5f), { 25, 0.52f }, { 0, 0.51f } }) {
        Io->SnapRate = rate;
        Io->Times.clear(), Io->SelectCount = 0;
        Click(0.51f, kRuler);
        ASSERT_EQ(Io->Times.size(), 1u);
        EXPECT_NEAR(Io->Times[0], time, 1e-6);
        EXPECT_NEAR(Member<float>(*Line, "Time"), time, 1e-6);
        EXPECT_EQ(Io->SelectCount, 1u);
        Set("Time", 0.f);
        Frame(); // shows the time line's cursor at 0, so that the next press does not hit the cursor
    }
}

// Squeezed keys return to their old times when the pressed key is dragged back, even if they had met.
TEST_F(TimeLine, SqueezesKeysWithAlt)
{
    // Keys before the pressed one are scaled towards the block's start, and those after it towards
    // its end. In the first case, 0.2 becomes 0.2 * 0.4 / 0.5 = 0.16, and 0.8 becomes 1 - 0.2 *
    // 0.6 / 0.5 = 0.76. In the second, the drag stops at the block's start, where two keys meet.
    const struct {
        std::vector<float> Keys;
        float To;
        std::vector<float> Squeezed;
    } cases[] = {
        { { 0.2f, 0.5f, 0.8f }, 0.4f, { 0.16f, 0.4f, 0.76f } },
        { { 0, 0.5f, 1 }, -0.3f, { 0, 0, 1 } },
        { { 0.2f, 0.5f, 0.8f }, 0.7f, { 0.28f, 0.7f, 0.88f } },
    };
    for (const auto& [keys, to, squeezed] : cases) {
        Io->Tracks = { { { 0, 1, keys } } };
        Frame();
        Press(0.5f, kTrack);
        Hold("_LMenu", true);
        Drag(to);
        for (u32 i = 0; i < 3; ++i) EXPECT_NEAR(Io->Tracks[0][0].Keys[i], squeezed[i], 1e-5);
        // After two keys have met at 0, their current times no longer tell them apart, so this
        // passes only if the times from the press are used.
        Drag(0.5f);
        for (u32 i = 0; i < 3; ++i) EXPECT_NEAR(Io->Tracks[0][0].Keys[i], keys[i], 1e-5);
        Release();
        Hold("_LMenu", false);
    }
}

// A drag ends when the button is up, even if a dialog has got the release of the button.
TEST_F(TimeLine, DragEndsWhenTheMouseButtonIsUp)
{
    Io->Tracks = { { { 0, 1, { 0.2f, 0.5f, 0.8f } } } };
    Frame();
    Press(0.5f, kTrack);
    Drag(0.6f);
    EXPECT_NEAR(Io->Tracks[0][0].Keys[1], 0.6f, 1e-5);
    // Only the port learns that the button is up. The next movement has to notice it and end the
    // drag without moving the key.
    Hold("_MouseButLeft", false);
    Drag(0.7f);
    EXPECT_NEAR(Io->Tracks[0][0].Keys[1], 0.6f, 1e-5);
}

TEST_F(TimeLine, KeysInARangeSetWithAltMoveTogether)
{
    Io->Tracks = { { { 0, 4, { 0.5f, 1, 2, 3.5f } } } };
    Set("TimeMax", 4.f);
    Frame();
    const auto keys = [&] { return Io->Tracks[0][0].Keys; };
    Hold("_LMenu", true);
    // The ends are set from late to early on purpose. The range holds the keys at 1 and 2, but not
    // those at 0.5 and 3.5.
    Click(3, kNowhere), Click(0.9f, kNowhere);
    Hold("_LMenu", false);
    Press(1, kTrack);
    Drag(1.25f), Release();
    // Exact comparison works because the times are multiples of 1/8, which a float holds exactly.
    EXPECT_EQ(keys(), (std::vector<float>{ 0.5f, 1.25f, 2.25f, 3.5f })) << "the range moves as one";
    Frame();
    Press(1.25f, kTrack);
    // The pressed key may go no further than 2.5, where the key one unit after it reaches 3.5. The
    // second drag shows that both keep their distance after they were held back.
    Drag(3), Drag(2.375f), Release(); // 3 is too far: the next key moves along, and would pass the last one
    EXPECT_EQ(keys(), (std::vector<float>{ 0.5f, 2.375f, 3.375f, 3.5f }));
    Frame();
    Press(2.375f, kTrack);
    Drag(1.25f), Release();
    Hold("_LMenu", true);
    // With both ends set, another click with Alt removes the range. The next drag then moves one
    // key and leaves the one at 2.25 alone.
    Click(2, kNowhere);
    Hold("_LMenu", false);
    Press(1.25f, kTrack);
    Drag(1), Release();
    EXPECT_EQ(keys(), (std::vector<float>{ 0.5f, 1, 2.25f, 3.5f })) << "there is no range any more";
}

TEST_F(TimeLine, LeavesReadOnlyTracksAlone)
{
    constexpr float kSecondTrack = kTrack - 0.05f;
    const std::vector<float> keys = { 0.5f, 1, 3.5f };
    Io->Tracks = { { { 0, 4, keys } }, { { 0, 4, keys } } };
    Io->ReadOnlyTrack = 1;
    Set("TimeMax", 4.f);
    Frame();
    // the first drag begins at a key, the second one between keys: neither may change the read-only track
    for (const float pressed : { 1.f, 2.f }) {
        Press(pressed, kSecondTrack);
        Drag(pressed + 0.25f, kSecondTrack), Release();
    }
    // A read-only track still lets the user select: each of the two presses has reported a
    // selection once.
    EXPECT_EQ(Io->SelectCount, 2u);
    Hold("_LMenu", true);
    // The range covers the key at 1 on both tracks, but the drag may move the one on the first
    // track alone.
    Click(0.9f, kNowhere), Click(3, kNowhere);
    Hold("_LMenu", false);
    Press(1, kTrack);
    Drag(1.25f), Release();
    EXPECT_EQ(Io->Tracks[0][0].Keys[1], 1.25f);
    EXPECT_EQ(Io->Tracks[1][0].Keys, keys) << "within the range that has moved";
}

TEST_F(TimeLine, DragEndsWhenTheFocusIsLost)
{
    Io->Tracks = { { { 0, 1, { 0.2f, 0.5f, 0.8f } } } };
    // The read-only round comes last, because the control is not made writable again.
    for (const bool isReadOnly : { false, true }) {
        // The focus is taken anew in each round, since the first round gives it up.
        ASSERT_TRUE(FocusControl(*Line));
        Press(0.5f, kTrack);
        ASSERT_TRUE(Line->IsDragging() && Line->PressedOnKey());
        if (isReadOnly)
            Line->SetReadOnly(true);
        else
            Unfocus(Line.Get());
        Drag(0.6f);
        EXPECT_FALSE(Line->IsDragging());
        EXPECT_EQ(Io->Tracks[0][0].Keys[1], 0.5f);
    }
}

// `Io` fails the test when the time line asks it for what is not there, or lets keys pass each other.
TEST_F(TimeLine, SurvivesWhateverHappensToItsDocument)
{
    // The fixed seed repeats the same run, so a failure can be reproduced.
    std::mt19937 random(7);
    const auto unit = [&] { return float(random() % 1000) / 999; };
    // Stops at the first failure, before later steps can bury it in messages.
    for (u32 i = 0; i < 3000 && !HasFailure(); ++i) {
        // A fresh document every 50 steps, because the steps below only take tracks, blocks and
        // keys away.
        if (i % 50 == 0) {
            Io->Tracks = { { { 0, 0.4f, { 0, 0.1f, 0.4f } }, { 0.5f, 1, { 0.6f, 0.7f } } },
                           { { 0.2f, 0.9f, { 0.3f, 0.8f } } } };
            Io->SnapRate = random() % 3 * 12;
        }
        switch (random() % 12) {
        // Cases 0 to 2 shrink the document without telling the time line, so its drawn areas, its
        // selection and a running drag may name elements that are gone.
        case 0:
            if (!Io->Tracks.empty()) Io->Tracks.pop_back();
            break;
        case 1:
            if (!Io->Tracks.empty() && !Io->Tracks[0].empty()) Io->Tracks[0].pop_back();
            break;
        case 2:
            for (auto& track : Io->Tracks)
                for (auto& block : track)
                    if (!block.Keys.empty()) block.Keys.pop_back();
            break;
        case 3:
            Hold(std::array<SInputName, 3>{ "_LMenu", "_LControl", "_LShift" }[random() % 3], random() % 2);
            break;
        case 4:
            Send("_TextChar", random() % 2 ? 0x950000 : 0x960000);
            break;
        case 5:
            // Track 2 and block 2 never exist here, so this also selects what is not there. The
            // key goes from -1, which is none, to 2.
            Line->SetSelection({ s32(random() % 3), s32(random() % 3), s32(random() % 4) - 1 });
            break;
        case 6:
            Frame();
            break;
        case 7:
            Release();
            break;
        case 8:
        case 9:
            // The height goes down to -0.12, past the two tracks that end at -0.1.
            Press(unit(), -unit() * 0.12f);
            break;
        default:
            // Often comes without a press before it, or after the pressed key has been removed.
            Drag(unit());
        }
    }
    Line->SetSelection({ 0, 0, 0 });
    Press(0.1f, kTrack);
    // The time line holds its SIo weakly, so the drag and the frame after this must do without
    // one.
    Io.reset(); // the document is gone before its time line
    Drag(0.2f);
    Frame();
}

TEST_F(TimeLine, KeepsItsStoredForm)
{
    CControlTimeLine2 line;
    // Guards the file format: a field added to or taken from the stored data changes this size.
    EXPECT_EQ(Save(line).size(), 356u);
    const CMwNodRef<CMwNod> read = new CControlTimeLine2;
    // Version 0 of the chunk also holds a KeyWidth, but loading ignores it and sets 0.03.
    std::vector<u8> bytes = Save(line);
    const std::vector<u8> id = { 0x06, 0x20, 0x02, 0x07 };
    const auto chunk = std::ranges::search(bytes, id).begin();
    ASSERT_NE(chunk, bytes.end());
    // The version follows the four bytes of the id, lowest byte first, so this turns version 1
    // into 0.
    chunk[4] = 0;
    ASSERT_TRUE(Load(*read, bytes));
    // A new time line has a KeyWidth of 0.02, so 0.03 must come from loading. The right KeyHeight
    // after it shows that the ignored width was still read past.
    EXPECT_EQ(Member<float>(*read, "KeyWidth"), 0.03f);
    EXPECT_EQ(Member<float>(*read, "KeyHeight"), 0.047f);
}

// Gives the bytes as they lie in memory, with a space at the end so that the pieces can be joined.
static std::string Reals(std::vector<float> values)
{
    return ToHex(std::span(reinterpret_cast<const u8*>(values.data()), values.size() * sizeof(float))) + ' ';
}

// In old files, the colours of areas are objects, and those of lines are numbers.
TEST_F(TimeLine, ReadsTheLookOfOldFiles)
{
    // Builds one stored colour object. It has three components and no alpha, which loading has to
    // supply: 0.6 for DeadZoneColor and 1 for the others.
    const auto light = [](const char* index, std::vector<float> color) {
        return std::string(index) + " 00 00 00  00 10 00 04  02 10 00 04 " + Reals(color) + "00 00 00 00  01 DE CA FA ";
    };
    const std::string lines = Reals({ 1, 0, 0, 0.1f, 1, 0, 0, 0.2f }), separation = Reals({ 1, 0, 0, 0.3f });
    const std::string cursorLine = Reals({ 1, 0, 0, 0.4f }), sizes = Reals({ 2, 0.75f, 0.11f, 0.12f, 0.13f, 0.14f });
    // Nearly every number differs, so a value read into the wrong member shows up. The six nines
    // are missing from `look`, because loading drops them. The bare 02 after object 05 refers back
    // to object 02, so the colour 0, 0, 0.2 stands twice in `look`.
    const std::string old = "00 20 02 07 " + sizes + lines + separation + cursorLine + Reals({ 9, 9, 9, 9, 9, 9 }) +
                            light("01", { 1, 1, 1 }) + light("02", { 0, 0, 0.2f }) + light("03", { 0, 0, 0.3f }) +
                            light("04", { 0, 0, 0.4f }) +                                   //
                            "01 20 02 07 " + Reals({ 0.15f }) +                             // height of blocks
                            "02 20 02 07 " + Reals({ 0.16f, 0.17f }) +                      // the size of keys
                            light("05", { 0, 0.5f, 0 }) + "02 00 00 00 " + "FF FF FF FF " + // KeyHighLightColor is null
                            "03 20 02 07 " + Reals({ 0.18f, 0.19f }) +                      // the size of selected keys
                            "04 20 02 07 " + light("06", { 0, 0.6f, 0 }) +                  // DeadZoneColor
                            "05 20 02 07  07 00 00 00  01 DE CA FA";                        // TrackCount
    const std::string look = sizes + "07 00 00 00 " + Reals({ 0.18f, 0.19f, 0.15f, 0.16f, 0.17f }) +
                             Reals({ 0, 0.6f, 0, 0.6f, 0, 0.5f, 0, 1, 0, 0, 0.2f, 1, 1, 1, 1, 1 }) +
                             Reals({ 0, 0, 0.2f, 1, 0, 0, 0.3f, 1, 0, 0, 0.4f, 1 }) + lines + separation + cursorLine +
                             "01 DE CA FA";
    // Cuts off what is saved before the time line's own chunk. Going through Hex and ToHex gives
    // the id the same spacing as the saved text.
    const auto getSaved = [this] {
        const std::string saved = ToHex(Save(*Line));
        return saved.substr(saved.rfind(ToHex(Hex("06 20 02 07"))));
    };
    ASSERT_TRUE(Load(*Line, old));
    // The old chunks come back as a single one of version 1, with the values in a new order.
    EXPECT_EQ(getSaved(), ToHex(Hex("06 20 02 07  01 00 00 00 " + look)));
}
