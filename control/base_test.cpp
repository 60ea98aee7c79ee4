/*
 * Tests how controls are stored, placed, drawn, clipped, nested and copied. The ControlFiles tests
 * save an object to bytes or write the bytes by hand, load them and look at the result. The
 * ControlLayouts and ControlContainers tests put their controls under the Root frame of the
 * ControlScene fixture and advance the engine with Frame(). The calls between two expectations
 * matter there: some results need a Frame(), some just a Draw() of a surrounding frame, and others
 * hold at once.
 */
#include "control/lookup.h"
#include "control/style/effect_master.h"
#include "control/style/style_sheet.h"
#include "core/class_registry.h"
#include "core/log.h"
#include "plug/geometry/solid.h"
#include "tests/controls.h"
#include "tests/fixtures.h"

// The saved size of new controls and styles is fixed here, so that their stored form does not change by accident.
TEST(ControlFiles, NewControlsKeepTheirStoredForm)
{
    const struct {
        u32 ClassId;
        size_t Size;
    } cases[] = { { ClassIdOf<CControlFrame>, 152 },
                  { ClassIdOf<CControlStyle>, 604 },
                  { ClassIdOf<CControlStyleSheet>, 188 },
                  { ClassIdOf<CControlEffectMaster>, 56 } };
    for (const auto& [classId, size] : cases) {
        // The second object of the same class loads what the first has saved. If it then saves the
        // same bytes, reading and writing agree on the form.
        const CMwNodRef<CMwNod> nod = CreateNodByClassId(classId), loaded = CreateNodByClassId(classId);
        SCOPED_TRACE(nod->GetClassInfo().Name);
        const std::vector<u8> file = Save(*nod);
        EXPECT_EQ(file.size(), size);
        ASSERT_TRUE(Load(*loaded, file));
        EXPECT_EQ(ToHex(Save(*loaded)), ToHex(file));
    }
    // A size would not reveal values that change places, so the end of a frame's form is also
    // compared byte by byte.
    const std::string frame = ToHex(Save(*CMwNodRef<CMwNod>(new CControlFrame)));
    EXPECT_TRUE(frame.ends_with(ToHex(Hex("05 20 00 07 00 00 00 00 00 00 00 00 FF FF FF FF 00 00 00 00 00 00 00 00"
                                          "06 20 00 07 00 00 00 00 00 00 00 00 01 DE CA FA"))))
        << frame;
}

// In old files, a flag could switch off the binding of a control to a member. What was read from such a file must still
// be saved in a form that can be loaded.
TEST(ControlFiles, MemberBindingsOfOldFilesCanBeSavedAgain)
{
    // The flags of a control without a member, then of one with a member.
    for (const char* flags : { "00 00 00 00", "80 00 00 00" }) {
        const CMwNodRef<CTestControl> old = new CTestControl, loaded = new CTestControl;
        // Looks at the first character of the hex text, not at a bit: '8' marks the case with a
        // member.
        const bool isBound = flags[0] == '8';
        // The member text is part of the file only in the bound case: a length of 3, then the
        // characters of "a.b".
        const std::string stack = isBound ? "00 00 00 00  03 00 00 00 61 2E 62 " : "";
        ASSERT_TRUE(Load(*old, std::string("09 10 00 07 ") + flags + " FF FF FF FF  FF FF FF FF " + stack +
                                   "FF FF FF FF  FF FF FF FF  FF FF FF FF  01 DE CA FA"));
        EXPECT_EQ(old->IsStackNeeded, isBound);
        EXPECT_TRUE(old->IsReadOnly) << "bit 1 is clear";
        ASSERT_TRUE(Load(*loaded, Save(*old)));
        // No owner exists here, so the text alone has to survive the second saving and loading.
        EXPECT_EQ(loaded->GetStackText(), isBound ? "a.b" : "");
    }
}

// A file in which the style of a control is an object of another class is refused.
TEST(ControlFiles, RefuseStylesOfAnotherClass)
{
    const CMwNodRef<CTestControl> control = new CTestControl;
    // The two files differ only in the class id of the style. The first 01 DE CA FA closes the
    // style, the second the control.
    const auto withStyle = [](const char* classId) {
        return std::string("10 10 00 07  03 00 00 00 FF FF FF FF  01 00 00 00 ") + classId + "01 DE CA FA  01 DE CA FA";
    };
    // This load has to succeed first. It shows that the bytes are well formed, so the refusal
    // below can only come from the class.
    EXPECT_TRUE(Load(*control, withStyle("00 70 01 07")));
    const CLogCapture quiet;
    EXPECT_FALSE(Load(*control, withStyle("00 C0 00 07"))) << "a layout";
}

// Files hold a solid that code or a tool has set, not the tree into which a control draws.
TEST(ControlFiles, HoldASolidOnlyAfterSetSolid)
{
    const auto control = CreateControl<CControlFrame>();
    // Creating the frame must not count as setting a solid; the flag changes only with the
    // SetSolid() call below.
    EXPECT_FALSE(Member<bool>(*control, "HasSolid"));
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(new CPlugTree);
    control->SetSolid(solid.Get());
    EXPECT_TRUE(Member<bool>(*control, "HasSolid"));
}

// With a size of 10 by 4, Left gives the box x from -10 to 0, HCenter from -5 to 5 and Right from
// 0 to 10. Left therefore puts the origin at the edge with the larger x. Top, VCenter and Bottom
// do the same along y with 4.
TEST(ControlBase, AlignmentPlacesTheBoxRelativeToTheOrigin)
{
    const struct {
        EAlignHorizontal Across;
        EAlignVertical Along;
        GmVec2 Min, Max;
    } cases[] = {
        { EAlignHorizontal::Left, EAlignVertical::Top, { -10, -4 }, { 0, 0 } },
        { EAlignHorizontal::HCenter, EAlignVertical::VCenter, { -5, -2 }, { 5, 2 } },
        { EAlignHorizontal::Right, EAlignVertical::Bottom, { 0, 0 }, { 10, 4 } },
    };
    for (const auto& [across, along, min, max] : cases) {
        const CMwNodRef<CTestControl> control = new CTestControl;
        // BoxMin is -1, -1 before a size is set, while GetSize() reports zero, so the raw member
        // does not tell whether there is a size.
        EXPECT_EQ(Member<GmVec2>(*control, "BoxMin"), (GmVec2{ -1, -1 }));
        EXPECT_EQ(control->GetSize(), (GmVec2{}));
        control->SetWidth(3); // ignored, because the control has no height yet
        EXPECT_TRUE(control->Box.IsEmpty());
        control->AlignHorizontal = across;
        control->AlignVertical = along;
        control->SetSize({ 10, 4 });
        EXPECT_EQ(Member<GmVec2>(*control, "BoxMin"), min);
        EXPECT_EQ(Member<GmVec2>(*control, "BoxMax"), max);
        EXPECT_EQ(control->Box.Min().z, 0);
        EXPECT_EQ(control->Box.Max().z, 0);
    }
}

// Tests of what one frame of the engine draws, and of where it places controls.
using ControlLayouts = ControlScene;

TEST_F(ControlLayouts, ChangingAControlRedrawsOnlyThatControl)
{
    std::vector<CMwNodRef<CTestControl>> all;
    // Ten frames with 100 leaves each, so the leaf at index i * 100 + k stands at x = i, y = k in
    // its frame.
    for (int i = 0; i < 10; ++i) {
        const auto frame = Add<CControlFrame>("Frame");
        for (int k = 0; k < 100; ++k) all.push_back(Add(*frame, "Leaf", { float(i), float(k), 0 }));
    }
    for (int i = 0; i < 3; ++i) Frame();
    // Counts the draws since the previous call, because it sets each counter back to 0 while
    // adding it up.
    const auto countDraws = [&] {
        u32 count = 0;
        for (const auto& control : all) count += std::exchange(control->DrawCount, 0);
        return count;
    };
    // Shows that the counters work at all; without it, the expectations of 0 below could pass for
    // the wrong reason.
    EXPECT_GT(countDraws(), 0u);
    Frame();
    EXPECT_EQ(countDraws(), 0u);
    const GmBoxAligned before = Root->ComputeBox();
    // Index 555 is leaf 55 of the sixth frame. A width of 200 reaches far beyond the other leaves,
    // whose x positions go from 0 to 9, so the box of Root has to grow.
    all[555]->SetSize({ 200, 1 });
    all[555]->Draw();
    Frame();
    EXPECT_EQ(countDraws(), 1u);
    EXPECT_GT(Root->ComputeBox().HalfDiag.x, before.HalfDiag.x) << "its ancestors know it";
    Frame();
    EXPECT_EQ(countDraws(), 0u);
}

TEST_F(ControlLayouts, LeavingTheSceneDrawsAControlOnlyOnce)
{
    // Builds a chain of 20 frames inside each other with one leaf at its end. If each frame redrew
    // its content on leaving, the leaf would be drawn many times.
    CMwNodRef<CControlFrame> innermost = Root;
    for (int i = 0; i < 20; ++i) innermost = Add<CControlFrame>(*innermost, "Frame");
    const auto leaf = Add(*innermost, "Leaf");
    Frame();
    EXPECT_FALSE(leaf->IsActuallyHidden());
    leaf->DrawCount = 0;
    Root->RemoveAllControls();
    EXPECT_TRUE(leaf->IsActuallyHidden());
    EXPECT_LE(leaf->DrawCount, 1u) << "and not once for each frame around it";
}

// Locations add up along the frames: x is 1 + 0.3 = 1.3. Both positions have z = 0, yet the leaf
// ends at -0.02, because each of the two levels contributes -0.01.
TEST_F(ControlLayouts, ChildrenStandWhereTheFramePutsThem)
{
    const auto inner = Add<CControlFrame>(*Root, "Inner", { 1, 0, 0 });
    const auto leaf = Add(*inner, "Leaf", { 0.3f, 0.2f, 0 });
    Frame();
    EXPECT_TRUE(leaf->GetLocation().Transl.IsNearlyEqual({ 1.3f, 0.2f, -0.02f }));
    // The leaf's box reaches from its location 1 towards smaller x and y, hence 0.3 to 1.3 and
    // -0.8 to 0.2. The frames add nothing of their own, so the box is empty once the leaf is
    // hidden.
    const GmBoxAligned box = Root->ComputeBox();
    EXPECT_TRUE(box.Max().IsNearlyEqual({ 1.3f, 0.2f, -0.02f }) && box.Min().IsNearlyEqual({ 0.3f, -0.8f, -0.02f }));
    leaf->SetIsVisible(false);
    EXPECT_TRUE(Root->ComputeBox().IsEmpty());

    SMwMemberPath place; // moves the frame through its member path, as tools do
    ASSERT_EQ(place.SetFromText(*inner, "Item.Corpus0.Location"), 0);
    // Starts from the present location, so that writing the whole value back changes nothing but
    // x.
    GmIso4 moved = inner->GetLocation();
    moved.Transl.x = 5;
    EXPECT_EQ(inner->ParamSetByPath(place, &moved), 0);
    EXPECT_TRUE(leaf->GetLocation().Transl.IsNearlyEqual({ 5.3f, 0.2f, -0.02f }));
    // Goes back to x = 1, on which the numbers below rely.
    moved.Transl.x = 1;
    inner->ParamSetByPath(place, &moved);

    // A layout aligns the control with an edge only if the frame around it has a box of its own, not one that follows
    // from its content. It can centre the control in either.
    leaf->SetIsVisible(true);
    leaf->Layout = new CControlLayout;
    Frame();
    EXPECT_TRUE(leaf->GetLocation().Transl.IsNearlyEqual({ 1.3f, 0.2f, -0.02f }));
    leaf->Layout->AlignHorizontal = EAlignHorizontal::HCenter;
    // Drawing the surrounding frame applies the changed layout without a Frame(). The leaf's box
    // reaches from -1 to 0 on both axes, so centring shifts it by 0.5: x = 1 + 0.5 and y = 0.5.
    inner->Draw();
    EXPECT_TRUE(leaf->GetLocation().Transl.IsNearlyEqual({ 1.5f, 0.5f, -0.02f }));
    leaf->Layout->AlignHorizontal = EAlignHorizontal::Left;
    inner->IsBoxFromContent = false;
    // The box is given as centre and half extent, so it reaches from -5 to 5. Left puts the leaf's
    // larger x edge at 5, which gives x = 1 + 5 = 6.
    inner->Box = { { 0, 0, 0 }, { 5, 5, 0 } };
    inner->Draw();
    EXPECT_TRUE(leaf->GetLocation().Transl.IsNearlyEqual({ 6, 0.5f, -0.02f }));
}

TEST_F(ControlLayouts, ClipChildrenAlsoClipsControlsInInnerFrames)
{
    const auto clipping = [&](CControlFrame& in, const char* id, const GmVec3& position) {
        const auto frame = Add<CControlFrame>(in, id, position);
        frame->ClipChildren = true;
        return frame;
    };
    const auto outer = clipping(*Root, "Outer", {}), inner = clipping(*outer, "Inner", { 0.5f, 0, 0 });
    const auto far = clipping(*outer, "Far", { 9, 0, 0 }), empty = clipping(*Root, "Empty", {});
    Add(*outer, "Wide", {}, { 1, 1 });
    const auto leaf = Add(*inner, "Leaf", {}, { 1, 1 });
    const auto farLeaf = Add(*far, "Leaf", {}, { 1, 1 });
    const auto lost = Add(*empty, "Hidden");
    lost->SetIsVisible(false);
    for (int i = 0; i < 3; ++i) Frame();
    // Finds the clip rectangle through the first corpus of the control's item. An index outside
    // the zone's list yields a default rectangle, so that the list is not read beyond its end.
    const auto rectOf = [&](CControlBase& control) {
        const u32 index = static_cast<CHmsCorpus2d*>(control.Item->GetCorpora()[0])->ClipRectIndex;
        const auto& rects = Scene->GetZone()->ClipRects;
        return index < rects.size() ? rects[index] : GmRect{};
    };
    // The leaf stands at x = 0.5 with size 1, so its frame spans -0.5 to 0.5. "Wide" and the far
    // leaf stretch the outer frame from -1 to 9, which therefore cuts nothing off.
    EXPECT_EQ(rectOf(*leaf), (GmRect{ -0.5f, -1, 0.5f, 0 }));
    EXPECT_EQ(rectOf(*farLeaf), (GmRect{ 8, -1, 9, 0 }));
    // The only child is hidden, so the frame has no content to clip to and gets this wide
    // rectangle instead of one without extent.
    EXPECT_EQ(rectOf(*empty), (GmRect{ -2, -2, 2, 2 }));

    // A frame with ClipChildren clips its content to its own box, if it has one.
    const auto window = CreateControl<CControlFrame>();
    window->ClipChildren = true;
    window->Box = { {}, { 0.25f, 0.75f, 0 } };
    Root->AddControl(*window);
    // Takes the outer frame out of Root and puts it, with its content, into the window.
    window->AddControl(*outer);
    for (int i = 0; i < 2; ++i) Frame();
    // The window spans -0.25 to 0.25 and -0.75 to 0.75; its overlap with the former rectangle of
    // the leaf remains. The far leaf begins at x = 8, so it has no overlap and gets a rectangle
    // without extent.
    EXPECT_EQ(rectOf(*leaf), (GmRect{ -0.25f, -0.75f, 0.25f, 0 }));
    EXPECT_EQ(rectOf(*farLeaf), (GmRect{ 2, 2, 2, 2 })) << "scrolled out";
    window->Box.HalfDiag = { 10, 10, 0 };
    window->Draw();
    EXPECT_EQ(rectOf(*farLeaf), (GmRect{ 8, -1, 9, 0 })) << "without being drawn itself";
}

using ControlContainers = ControlScene;

TEST_F(ControlContainers, AddMoveAndFindTheirChildren)
{
    const auto first = Add("Quad"), second = Add("Quad"), third = Add("Quad"), nameless = Add("");
    EXPECT_EQ(second->GetIdName(), "Quad_ 1");
    EXPECT_EQ(third->GetIdName(), "Quad_ 2");
    const auto& locations = Member<CFastArray<GmIso4>>(*Root, "ChildsRelativeLocations");
    EXPECT_EQ(locations[0].Transl, (GmVec3{ 0, 0, -0.01f }));

    // Position 9 does not exist, so this call must change nothing. Had it moved the control to the
    // end, the next call would move another one and the index below would be 3.
    Root->MoveControl(0, 9);
    Root->MoveControl(0, 2);
    EXPECT_EQ(Root->FindIndex(first.Get()), 2u);
    // Adding a control that is already a child moves it to the last place: the index is 3 and the
    // count stays 4.
    EXPECT_EQ(Root->AddControl(*first, { 1, 2, 3 }), 3u);
    EXPECT_EQ(Root->GetChilds().size(), 4u);
    EXPECT_EQ(first->GetIdName(), "Quad") << "it keeps its name";

    const auto inner = Add<CControlFrame>("Inner"), below = Add<CControlFrame>(*inner, "Below");
    // A frame must not end up inside itself, neither directly nor through frames further up.
    for (CControlFrame* ring : { inner.Get(), Root.Get() }) EXPECT_EQ(below->AddControl(*ring), kNoPlace);
    below->AddControl(*first);
    EXPECT_EQ(Root->FindIndex(first.Get()), kNoPlace);
    EXPECT_EQ(FindNamed<CTestControl>(Root.Get(), "Quad"), first.Get());
    EXPECT_FALSE(FindNamed<CControlFrame>(Root.Get(), "Quad"));
    // With false as the last argument, the search stays among the direct children and does not
    // reach the control in "Below".
    EXPECT_FALSE(FindControlByName(Root.Get(), "Quad", false));
    EXPECT_EQ(FindControlByName(Root.Get(), "Root"), Root.Get());
}

TEST_F(ControlContainers, RestoreTheSavedStateOfTheirControls)
{
    // The saved state fits only a frame with matching content, so both sides are built by the same
    // function.
    const auto make = [&] {
        const auto frame = CreateControl<CControlFrame>();
        const auto own = Add<CControlFrame>(*frame, "Own");
        own->AcceptOwnControls = true;
        Add(*frame, "A")->State = 0;
        Add(*Add<CControlFrame>(*frame, ""), "B");
        Add(*Add<CControlFrame>(*frame, "Nested"), "C");
        return frame;
    };
    const auto frame = make(), restored = make();
    FindNamed<CTestControl>(frame.Get(), "A")->State = 7;
    FindNamed<CTestControl>(frame.Get(), "C")->State = 9;
    // "Own" accepts controls of its own, so its content is part of the state: "Made" has to appear
    // in the restored frame and "Former" has to go.
    Add(*FindNamed<CControlFrame>(frame.Get(), "Own"), "Made");
    Add(*FindNamed<CControlFrame>(restored.Get(), "Own"), "Former");

    const auto save = [](CControlFrame& control) {
        CClassicBufferMemory bytes;
        CSystemArchiveNod archive(bytes, CClassicArchive::Writes);
        control.ArchiveState(archive);
        return bytes.Bytes;
    };
    const auto load = [](CControlFrame& control, std::vector<u8> state) {
        CClassicBufferMemory bytes(std::move(state));
        CSystemArchiveNod archive(bytes, CClassicArchive::Reads);
        control.ArchiveState(archive);
    };
    const std::vector<u8> state = save(*frame);
    load(*restored, state);
    EXPECT_EQ(FindNamed<CTestControl>(restored.Get(), "A")->State, 7u);
    EXPECT_EQ(FindNamed<CTestControl>(restored.Get(), "C")->State, 9u);
    EXPECT_TRUE(FindNamed<CTestControl>(restored.Get(), "Made"));
    EXPECT_FALSE(FindNamed<CTestControl>(restored.Get(), "Former"));
    EXPECT_EQ(save(*restored).size(), state.size());

    const CLogCapture quiet;
    // Cuts the state off at each possible length, from 0 to one byte less than the whole. Each
    // load gets a new frame, so that leftovers of a failed one cannot influence the next.
    for (size_t size = 0; size < state.size(); ++size)
        EXPECT_THROW(load(*make(), { state.begin(), state.begin() + long(size) }), CClassicBufferException) << size;
    const auto foreign = CreateControl<CControlFrame>();
    // The name matches, but "A" is a frame here and not a test control, so the state must be
    // refused.
    Add<CControlFrame>(*foreign, "A");
    EXPECT_THROW(load(*foreign, state), CClassicBufferException);
}

// A copy has controls of its own, and shows the same object in the same style.
TEST_F(ControlContainers, CopiesShowTheSameMemberInTheSameStyle)
{
    const auto model = Add<CControlFrame>("Model");
    const auto leaf = Add(*model, "Leaf", { 1, 2, 3 });
    const CMwNodRef<CControlLayout> owner = new CControlLayout;
    ASSERT_TRUE(leaf->BindMember(owner.Get(), "RatioVertical"));
    const CMwNodRef<CSceneMobil> copy = model->Duplicate();
    ASSERT_TRUE(copy);
    auto* const copied = FindNamed<CTestControl>(static_cast<CControlFrame*>(copy.Get()), "Leaf");
    ASSERT_TRUE(copied);
    EXPECT_NE(copied, leaf.Get());
    EXPECT_EQ(copied->GetMemberOwner(), owner.Get());
    EXPECT_EQ(copied->GetStackText(), "RatioVertical");
    EXPECT_EQ(&copied->GetStyleOrDefault(), &leaf->GetStyleOrDefault());
}

TEST_F(ControlContainers, AddControlReportsAnArgumentOfTheWrongClass)
{
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(*Root, "AddControl"), 0);
    // A frame is passed where a style is expected. The arguments below hold the addresses of these
    // variables, so setting `style` to null later changes the call without building the list
    // again.
    CMwNod *control = nullptr, *nod = nullptr, *style = Root.Get();
    CFastString id = "New", label, stack, type = "label";
    GmVec3 position;
    path.MethodArgs = { { EMwParam::Class, &control }, { EMwParam::String, &id },  { EMwParam::Vec3, &position },
                        { EMwParam::String, &label },  { EMwParam::Class, &nod },  { EMwParam::String, &stack },
                        { EMwParam::String, &type },   { EMwParam::Class, &style } };
    EXPECT_EQ(Root->ParamSetByPath(path, nullptr), 8);
    EXPECT_EQ(MwMethodErrorText, "Parameter is not a CControlStyle.");
    style = nullptr;
    // The result 0 means that the call was carried out, not that a control was made: `control`
    // stays null and Root stays empty.
    EXPECT_EQ(Root->ParamSetByPath(path, nullptr), 0);
    EXPECT_FALSE(control);
    EXPECT_TRUE(Root->GetChilds().empty());
}
