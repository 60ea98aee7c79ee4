/*
 * Tests what menus and their frames keep in files, which frame is shown, where Back and the arrow
 * keys lead, and what the background and the overlay hold. The fixture builds small menus from a
 * text that names frames and controls. The tests act on them through SetIsVisible, Back, input
 * events or changes of the frame list, then compare the state. What is left to a later program
 * frame, such as the end of an effect, needs a call of Frame() before the check. The last test
 * compares random steps with a simple model of the history.
 */
#include "control/button.h"
#include "control/label.h"
#include "control/lookup.h"
#include "control/style/effect_master.h"
#include "control/style/style_sheet.h"
#include "core/commands/clock.h"
#include "core/commands/cmd_block.h"
#include "input/desc.h"
#include "plug/file/bitmap.h"
#include "scene/objects/location.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/menus.h"
#include "tests/recording_viewport.h"

#include <random>

namespace {

// A menu without frames, as its constructor makes it.
constexpr const char* kNewMenu = R"(
    03 90 00 03  00 00 00 00  FF FF FF FF  FF FF FF FF      // no frames, no main frame, no music
    07 90 00 03  FF FF FF FF                                // no styles
    08 90 00 03  0A D7 A3 3C  0A D7 A3 3C                   // grid step 0.02
    09 90 00 03  00 00 00 00  01 00 00 00                   // a view without perspective
        00 00 00 00  00 00 00 00  00 00 00 00  00 00 80 3F  00 00 80 3F  00 00 80 3F
        02 00 00 00                                         // MenuOrder: among the menus
    0B 90 00 03  FF FF FF FF  FF FF FF FF  00 00 F0 41  00 00 80 3F  00 80 BB 44
    0C 90 00 03  00 00 00 00  FF FF FF FF  FF FF FF FF  FF FF FF FF  FF FF FF FF
    01 DE CA FA)";

struct Menus : ControlScene {
    // Makes a menu with three rows of three buttons, numbered from left to right and from top to bottom.
    CMwNodRef<CGameMenu> NewGrid()
    {
        const CMwNodRef<CGameMenu> menu = NewMenu("Grid:");
        CGameMenuFrame& frame = *menu->GetFrames()[0];
        for (int i = 0; i < 9; ++i) {
            const char name[] = { char('1' + i), 0 };
            // x grows to the left, so column 0 is at 0.5 and column 2 at -0.5. Button 5 has i = 4,
            // which is row 1 and column 1, and lies at (0, 0).
            Add<CControlButton>(frame, name, { 0.5f - 0.5f * float(i % 3), 0.5f - 0.5f * float(i / 3), 0 },
                                { 0.1f, 0.1f });
        }
        return menu;
    }
    static void Press(CGameMenu& menu, const SInputDesc* input) { menu.OnInputEvent({ input, 1 }); }
    static CGameMenuFrame& FrameOf(CGameMenu& menu, const char* name) { return *menu.FindFrame(CMwId(name)); }
};

} // namespace

TEST_F(Menus, SaveWhatTheyLoad)
{
    const std::vector<u8> stored = Hex(kNewMenu);
    EXPECT_EQ(stored.size(), 128u);
    CGameMenu menu;
    // The first comparison fixes what a new menu writes. The one after Load shows that reading
    // these bytes changes nothing that is saved.
    EXPECT_EQ(ToHex(Save(menu)), ToHex(stored));
    ASSERT_TRUE(Load(menu, stored));
    EXPECT_EQ(ToHex(Save(menu)), ToHex(stored));

    CGameMenuFrame frame;
    const std::vector<u8> saved = Save(frame);
    EXPECT_EQ(saved.size(), 236u);
    // Chunk 0x006 stores AutoBackButtonId. A new frame has the default CardBack there, so the
    // chunk must be in the file even though nobody has set the member.
    EXPECT_NE(ToHex(saved).find(ToHex(Hex("06 B0 00 03  00 00 00 40  08 00 00 00  43 61 72 64 42 61 63 6B"))),
              std::string::npos);
    ASSERT_TRUE(Load(frame, saved));
    EXPECT_EQ(ToHex(Save(frame)), ToHex(saved));
}

// A reference to a new object, as it stands in a file. The file holds no chunks of the object.
#define NEW_NOD(number, classId) number, classId, 0xFACADE01

TEST_F(Menus, ReadTheChunksOfOlderFiles)
{
    constexpr u32 kFrame = ClassIdOf<CGameMenuFrame>, kScript = ClassIdOf<CMwCmdBlockMain>;
    const struct {
        u32 Chunk;
        std::vector<SWord> Words;
        const char* Members;
    } cases[] = {
        { 0x000,
          { 2, NEW_NOD(1, kFrame), NEW_NOD(2, kFrame), 2, 1, -1 },
          "Frames[1].NavigationDepth=0 MainFrame.NavigationDepth=0" },
        { 0x001, { 1, NEW_NOD(1, kFrame), -1, 1, -1, 7 }, "Frames[0].NavigationDepth=0" },
        { 0x002, { NEW_NOD(1, ClassIdOf<CControlStyleSheet>) }, "StyleSheet.ColorsAlpha[7]=1" },
        { 0x003,
          { 2, -1, NEW_NOD(1, kFrame), -1, NEW_NOD(2, kFrame), 1, -1 },
          "Frames[1].NavigationDepth=0 MainFrame.NavigationDepth=0" },
        { 0x004, { -1, 40.f }, "BackgroundCameraFov=40" },
        { 0x005, { 1, 1.f, 2.f, 3.f, 4.f, 5.f, 6.f }, "FrustumCenter.y=2 FurstrumHfDiag.z=6" },
        { 0x006, { -1, 1.f, 2.f, 3.f, 1 }, "" },
        { 0x00A, { -1, -1, 50.f }, "BackgroundCameraFov=50" },
    };
    // NavigationDepth is 0 in a new frame anyway, so the paths with it check that a frame was read
    // into that place, not that a number was stored. For the chunk with an empty text, what counts
    // is that loading succeeds.
    for (const auto& [chunk, words, members] : cases) {
        SCOPED_TRACE(chunk);
        CGameMenu menu;
        ASSERT_TRUE(Load(menu, MakeStoredObject(menu.GetClassId() | chunk, words)));
        ExpectMembers(menu, members);
        // Frames from chunk 0x001 are listed in the menu but do not get their Menu link.
        // SetIsVisible returns early for such a frame, so it would stay hidden.
        for (const auto& frame : menu.GetFrames()) EXPECT_EQ(frame->Menu.Get(), chunk == 0x001 ? nullptr : &menu);
    }

    // Each of the last three rows has one script, in the first place for scripts. That place
    // belongs to a different member in each chunk: OnHideScript in 0x002, OnShowScript in 0x003
    // and OnBeforeShowScript in 0x004. A wrong order in the chunk table would therefore set the
    // wrong flag. The zeros at the end fill the four old reals.
    const struct {
        u32 Chunk;
        std::vector<SWord> Words;
        bool HasBeforeShow, HasShow, HasHide;
    } frames[] = {
        { 0x000, { -1, -1, 0, 0, 0, 0 }, false, false, false },
        { 0x001, { -1, -1, -1, 0, 0, 0, 0 }, false, false, false },
        { 0x002, { -1, -1, -1, NEW_NOD(1, kScript), 0, 0, 0, 0 }, false, false, true },
        { 0x003, { -1, -1, -1, NEW_NOD(1, kScript), -1, 0, 0, 0, 0 }, false, true, false },
        { 0x004, { -1, -1, -1, NEW_NOD(1, kScript), -1, -1, 0, 0, 0, 0 }, true, false, false },
    };
    for (const auto& [chunk, words, hasBeforeShow, hasShow, hasHide] : frames) {
        SCOPED_TRACE(chunk);
        CGameMenuFrame frame;
        // The chunk number takes the low bits of the class id: 0x0300B000 with 0x004 gives
        // 0x0300B004.
        ASSERT_TRUE(Load(frame, MakeStoredObject(kFrame | chunk, words)));
        EXPECT_EQ(bool(frame.OnBeforeShowScript), hasBeforeShow);
        EXPECT_EQ(bool(frame.OnShowScript), hasShow);
        EXPECT_EQ(bool(frame.OnHideScript), hasHide);
    }
}

// A frame may be a copy of a model. The file then holds the model and the state of the copy.
TEST_F(Menus, FramesAndTheirCopiesSurviveSaving)
{
    const CMwNodRef<CGameMenu> menu = NewMenu("A: Label LabelMessage\n B: Button ButtonOk");
    const CMwNodRef<CSceneMobil> copy = FrameOf(*menu, "B").Duplicate();
    ASSERT_TRUE(copy);
    menu->AddFrame(static_cast<CGameMenuFrame*>(copy.Get()));
    // The id is changed after the copy was made, so the model still has another one. It can come
    // back from the file only through the state of the copy, which ArchiveState writes.
    menu->GetFrames()[2]->AutoBackButtonId = CMwId("Back");
    menu->SetMainFrame(menu->GetFrames()[1].Get());
    const CMwNodRef<CGameMenu> loaded = LoadFile<CGameMenu>(SaveFile(*menu));
    ASSERT_TRUE(loaded);
    ASSERT_EQ(loaded->GetFrames().size(), 3u);
    EXPECT_EQ(loaded->GetMainFrame(), loaded->GetFrames()[1].Get());
    EXPECT_TRUE(FindControlByName(loaded->FindFrame(CMwId("A")), "LabelMessage"));
    EXPECT_TRUE(FindControlByName(loaded->GetFrames()[2].Get(), "ButtonOk"));
    EXPECT_EQ(loaded->GetFrames()[2]->AutoBackButtonId, CMwId("Back"));
    // SetIsVisible does nothing for a frame without a menu, so this also shows that loading has
    // linked the copy to its menu.
    loaded->GetFrames()[2]->SetIsVisible(true);
    EXPECT_TRUE(loaded->GetFrames()[2]->IsInScene);
}

TEST_F(Menus, BackPressesOnlyAVisibleBackButton)
{
    const CMwNodRef<CGameMenu> menu = NewMenu("A: Button CardBack");
    CGameMenuFrame& frame = FrameOf(*menu, "A");
    frame.SetIsVisible(true);
    CControlBase& button = *frame.FindControlById(CMwId("CardBack"));
    BindControlMember(&button, menu.Get(), "Back"); // the action presses the button again
    // The press runs Back from within Back. The outer call still has to return, and to report that
    // a button was pressed.
    EXPECT_TRUE(menu->Back());
    button.SetIsVisible(false);
    EXPECT_FALSE(menu->Back());
}

TEST_F(Menus, ShowTheirBackground)
{
    CMwNodRef<CGameMenu> menu = NewMenu("Garage:\n Sky:\n Plain:");
    const CMwNodRef<CScene3d> scene = new CScene3d;
    scene->OnCreate();
    for (const char* name : { "Default", "Garage" }) {
        const CMwNodRef<CSceneLocation> location = new CSceneLocation;
        location->Id = CMwId(name);
        GmIso4 place;
        // The first letter of the name serves as the x coordinate, so the place of the camera
        // tells which location was chosen: 68 for Default and 71 for Garage. Both are whole
        // numbers that a float holds exactly, so they can be compared with ==.
        place.Transl.x = float(name[0]);
        scene->AddObject(*location, { place });
    }
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->SetGeneratedImage({ 1, 1, 1, 1 }, 4, 2);
    menu->BackgroundScene.Nod = scene;
    menu->BackgroundBitmapUnderlay.Nod = bitmap;
    FrameOf(*menu, "Plain").AllowBgCamera = false;
    FrameOf(*menu, "Garage").SetIsVisible(true);
    EXPECT_TRUE(scene->Cameras.empty()) << "nobody would see it";

    CRecordingViewport viewport;
    menu->Viewport = &viewport;
    const struct {
        const char* Frame;
        char Place;
        bool IsActive;
    } cases[] = { { "Sky", 'D', true }, { "Plain", 'D', false }, { "Garage", 'G', true } };
    // Sky and Plain have no location with their name, so the expected place is that of Default.
    // Plain also forbids the camera, which must then be inactive but stay in the scene. Garage
    // comes last to show that the same single camera moves and becomes active again.
    for (const auto& [frame, place, isActive] : cases) {
        FrameOf(*menu, frame).SetIsVisible(true);
        ASSERT_EQ(scene->Cameras.size(), 1u);
        EXPECT_EQ(scene->Cameras[0]->GetLocation().Transl.x, float(place));
        EXPECT_EQ(scene->Cameras[0]->GetIsActive(), isActive);
        EXPECT_NEAR(scene->Cameras[0]->GetHmsCamera().GetFov(), 30, 1e-3f);
    }
    Frame();
    EXPECT_EQ(scene->GetTime(), MwGetTime(EMwClock::Computer)) << "smoke rises there";
    ASSERT_EQ(viewport.GetLayerSet().Underlays.size(), 1u);
    EXPECT_EQ(viewport.GetLayerSet().Cameras.size(), 1u);
    // Closing switches the camera off and takes the underlay away, but leaves the camera in the
    // scene. Showing a frame again has to bring both back without a second camera.
    menu->CloseFrames();
    EXPECT_FALSE(scene->Cameras[0]->GetIsActive());
    EXPECT_TRUE(viewport.GetLayerSet().Underlays.empty());
    FrameOf(*menu, "Garage").SetIsVisible(true);
    EXPECT_TRUE(scene->Cameras[0]->GetIsActive());
    EXPECT_EQ(viewport.GetLayerSet().Underlays.size(), 1u);
    // The menu goes while the scene and the viewport still exist, so the test can see that it
    // takes its cameras out of them.
    menu = nullptr;
    EXPECT_TRUE(scene->Cameras.empty() && viewport.GetLayerSet().Cameras.empty());
}

// The links in the texts of a menu's frame can be clicked each time that the frame is shown.
TEST_F(Menus, LinksCanBeClickedEachTimeAFrameIsShown)
{
    const CMwNodRef<CGameMenu> menu = NewMenu("A: Label Text, UrlLinks Links\n B:");
    auto* const text = FindNamed<CControlLabel>(&FrameOf(*menu, "A"), "Text");
    text->GetControlStyleForEdit().Font = NewFont();
    text->SetText(u"$l[http://x]ab$l");
    const CMwNodRef<CFuncEnum> marks = new CFuncEnum;
    marks->SetWantedCount(1);
    marks->Values[0] = new CPlugBitmap;
    const CMwNodRef<CControlStyle> style = new CControlStyle;
    style->ButtonDefaultIcons = marks;
    FindControlByName(&FrameOf(*menu, "A"), "Links")->SetStyle(style.Get());
    for (int time = 0; time < 2; ++time) {
        FrameOf(*menu, "A").SetIsVisible(true);
        Frame();
        ASSERT_TRUE(text->LinkTree);
        EXPECT_TRUE(text->LinkTree->Flags.IsPickable);
        // A menu shows one frame at a time, so this hides A. The second pass then shows A anew,
        // and its links have to work once more.
        FrameOf(*menu, "B").SetIsVisible(true);
    }
}

// `Order` lists the button that has the focus before each press, so its tenth character shows the
// way from the last button back to the first. On Down from 7, button 2 is 32 steps across and 64
// back, which gives 384 * 32 - 64 = 12224. Button 5 gives 12256 and button 8 gives 12288, so 2 is
// nearest. Button 1 is 64 back in the same column; its negative key grows by 384 * 384 to 147392.
TEST_F(Menus, TheFocusGoesThroughRowsAndColumns)
{
    const struct {
        const SInputDesc* Input;
        const char* Order;
    } cases[] = {
        { Input("_Down"), "1472583691" },
        { Input("_Right"), "1234567891" },
        { Input("_Up"), "1963852741" },
        { Input("_Left"), "1987654321" },
    };
    for (const auto& [input, order] : cases) {
        SCOPED_TRACE(input->Name);
        // A new menu for each direction, so that the focus starts at button 1 and not where the
        // last direction left it.
        const CMwNodRef<CGameMenu> menu = NewGrid();
        menu->GetFrames()[0]->SetIsVisible(true);
        std::string path;
        for (int i = 0; i < 10; ++i) {
            ASSERT_NE(menu->GetCurrentFocusedControl(), nullptr);
            path += menu->GetCurrentFocusedControl()->GetIdName();
            Press(*menu, input);
        }
        EXPECT_EQ(path, order);
    }
}

TEST_F(Menus, GoBackThroughTheirStackOrByAButton)
{
    const CMwNodRef<CGameMenu> menu = NewMenu("A: Button CardBack\n B: Button CardBack");
    u32 clicks = 0;
    CGameMenuFrame &a = FrameOf(*menu, "A"), &b = FrameOf(*menu, "B");
    SetControlUserCallCommand(
        FindControlByName(&b, "CardBack"), kCommandAction, &clicks,
        [](void* count, u32) { ++*static_cast<u32*>(count); }, 0);
    a.SetIsVisible(true), b.SetIsVisible(true);
    // Without the stack, Back presses the button of B. The callback only counts the press, so B
    // stays the current frame although A was shown before it.
    EXPECT_TRUE(menu->Back());
    EXPECT_EQ(clicks, 1u);
    EXPECT_EQ(menu->GetCurrentFrame(), &b);
    // Without an assigned id the frame has no back button, even though a control named CardBack is
    // still in it. The id stays empty below, so there Back can leave B only by way of the stack.
    b.AutoBackButtonId = {};
    EXPECT_FALSE(menu->Back());

    menu->CloseFrames();
    EXPECT_FALSE(menu->Back());
    menu->EnableFrameStack = true;
    a.SetIsVisible(true), b.SetIsVisible(true);
    a.SetIsVisible(false); // does nothing, because `b` is shown
    EXPECT_TRUE(menu->Back());
    EXPECT_EQ(menu->GetCurrentFrame(), &a);
    EXPECT_TRUE(a.GetIsVisible() && !b.GetIsVisible());
    // A is now the only frame in the stack. It does have a CardBack button, but with the stack
    // enabled Back does not press it, and A stays.
    EXPECT_FALSE(menu->Back());
    EXPECT_TRUE(a.GetIsVisible());
}

TEST_F(Menus, TheBackButtonMayBeACard)
{
    const CMwNodRef<CGameMenu> menu = NewMenu("A: Frame CardBack");
    CGameMenuFrame& frame = *menu->GetFrames()[0];
    const auto card = static_cast<CControlFrame*>(FindControlByName(&frame, "CardBack"));
    const auto inner = Add<CControlFrame>(*card, "Inner");
    const auto near = Add(*inner, "Near");
    const auto innermost = Add<CControlFrame>(*inner, "Innermost");
    const auto far = Add(*innermost, "Far");
    // The search looks at the control, its parent and the parent of that. From Near it goes
    // through Inner and reaches CardBack at the third step. From Far it ends at Inner, one step
    // too early.
    EXPECT_TRUE(frame.IsActionHandledByRoot(*card));
    EXPECT_TRUE(frame.IsActionHandledByRoot(*near));
    EXPECT_FALSE(frame.IsActionHandledByRoot(*far));
}

TEST_F(Menus, SurviveChangesWhileAFrameHides)
{
    using FChange = void (*)(void* menu, u32);
    const FChange changes[] = {
        [](void* menu, u32) { static_cast<CGameMenu*>(menu)->CloseFrames(); },
        [](void* menu, u32) {
            // Each removal shortens the list, so the first frame is fetched again every time. An
            // iterator over the list would not survive this.
            auto& frames = *static_cast<CGameMenu*>(menu);
            while (!frames.GetFrames().empty()) frames.RemoveFrame(*frames.GetFrames()[0]);
        },
    };
    for (const FChange change : changes)
        for (const bool goesBack : { false, true }) {
            const CMwNodRef<CGameMenu> menu = NewMenu("A:\n B: Button Ok\n C:");
            menu->EnableFrameStack = true;
            FrameOf(*menu, "A").SetIsVisible(true);
            FrameOf(*menu, "B").SetIsVisible(true);
            CControlBase* const button = FindControlByName(&FrameOf(*menu, "B"), "Ok");
            ASSERT_TRUE(button->HasFocus());
            // The button loses the focus while the menu is hiding B. The change thus runs in the
            // middle of Back or of showing C, and takes away frames that the menu is still working
            // with.
            SetControlUserCallCommand(button, kCommandFocusLost, menu.Get(), change, 0);
            goesBack ? void(menu->Back()) : FrameOf(*menu, "C").SetIsVisible(true);
            Frame();
            // Whatever the order of events was, the overlay must agree with the history: empty
            // without a current frame, and otherwise not empty.
            EXPECT_EQ(menu->Overlay->Mobils.empty(), !menu->GetCurrentFrame());
        }

    // Only the frame that was asked for last is shown.
    const CMwNodRef<CGameMenu> menu = NewMenu("A: Button Ok\n B:\n C:");
    CGameMenuFrame &a = FrameOf(*menu, "A"), &c = FrameOf(*menu, "C");
    a.SetIsVisible(true);
    SetControlUserCallCommand(
        FindControlByName(&a, "Ok"), kCommandFocusLost, &c,
        [](void* frame, u32) { static_cast<CGameMenuFrame*>(frame)->SetIsVisible(true); }, 0);
    // Showing B takes the focus from the button in A, whose callback asks for C. That request
    // comes later than the one for B, so C has to win although the call for B returns last.
    FrameOf(*menu, "B").SetIsVisible(true);
    EXPECT_TRUE(c.GetIsVisible() && !FrameOf(*menu, "B").GetIsVisible());
    EXPECT_EQ(menu->GetCurrentFrame(), &c);
}

// At any time, the overlay holds the frame that is shown and the frames that are still being hidden.
TEST_F(Menus, OverlayHoldsOnlyShownAndHidingFrames)
{
    // An effect that changes nothing and only takes time. It ends at the first evaluation at which
    // `seconds` has reached Length, so with a length of 0 it ends at once.
    struct CWait : CControlEffect {
        explicit CWait(float length) : Length(length) {}
        bool AcceptsControl(const CControlBase&) const override { return true; }
        std::unique_ptr<SParamEffect> NewParam(CControlBase&) override { return std::make_unique<SParamEffect>(); }
        bool Evaluate(CControlBase&, SParamEffect&, float seconds) override { return seconds >= Length; }
        const float Length;
    };
    // The fixed seed gives the same steps in each run, so a failure can be repeated by the step
    // number that the checks print.
    std::mt19937 random(1);
    for (const bool hasStack : { false, true }) {
        const CMwNodRef<CGameMenu> menu = NewMenu("A: Quad 1, Quad 2\n B: Quad 1\n C:\n D: Quad 1, Quad 2");
        menu->EnableFrameStack = hasStack;
        // These references keep a frame alive while it is out of the menu, so that a later step
        // can add it again.
        std::vector<CMwNodRef<CGameMenuFrame>> all(menu->GetFrames().begin(), menu->GetFrames().end());
        for (const auto& frame : all)
            for (const auto& control : frame->GetChilds()) {
                const CMwNodRef<CControlStyle> style = new CControlStyle;
                style->EffectMaster = new CControlEffectMaster;
                // About half of the controls get a showing effect of 0 to 0.04 seconds, and three
                // quarters a hiding effect of 0 to 0.07. Frame C has no controls, so it covers the
                // case without effects.
                if (random() % 2) style->EffectMaster->ShowingEffect = new CWait(float(random() % 5) * 0.01f);
                if (random() % 4) style->EffectMaster->HidingEffect = new CWait(float(random() % 8) * 0.01f);
                control->SetStyle(style.Get());
            }
        // The model of the menu. `stack` is the expected history and `shown` the visible frame,
        // which may be null while the stack still has frames. `hiding` tells which frames had
        // effects pending just before the latest program frame.
        std::vector<CGameMenuFrame*> stack;
        CGameMenuFrame* shown = nullptr;
        std::map<CGameMenuFrame*, bool> hiding;
        u32 pendingCount = 0;
        for (int step = 0; step < 2000; ++step) {
            CGameMenuFrame& frame = *all[random() % all.size()];
            // Read before the step, because adding or removing the frame changes its link to the
            // menu.
            const bool isListed = bool(frame.Menu);
            switch (random() % 8) {
            case 0:
            case 1:
                frame.SetIsVisible(true);
                if (!isListed) break;
                shown = &frame;
                if (!hasStack) stack.clear();
                // Showing the frame on top again adds nothing, but a frame further down is added a
                // second time: A, B, A is a possible stack.
                if (stack.empty() || stack.back() != &frame) stack.push_back(&frame);
                break;
            case 2:
                frame.SetIsVisible(false);
                if (shown != &frame) break;
                // Hiding a frame does not bring up the one below. With A and B in the stack,
                // hiding B makes A the current frame, but A stays hidden until it is shown or Back
                // leads to it.
                shown = nullptr;
                stack.pop_back();
                break;
            case 3:
                // No frame here has a back button, so without the stack Back has nothing to press
                // and must return false.
                EXPECT_EQ(menu->Back(), hasStack && stack.size() > 1);
                if (!hasStack || stack.size() < 2) break;
                stack.pop_back();
                shown = stack.back();
                break;
            case 4:
                // Only one in 32 steps changes the list, about 62 of 2000, so that the history can
                // grow in between.
                if (random() % 4) break;
                isListed ? menu->RemoveFrame(frame) : menu->AddFrame(&frame);
                // Removes every occurrence, as a frame can be in the stack more than once. From A,
                // B, A the removal of A leaves B, which is current but not shown.
                std::erase(stack, &frame);
                if (shown == &frame) shown = nullptr;
                break;
            default:
                // Noted before the program frame runs, because an effect that ends in it leaves
                // its frame in the scene until the next one begins.
                for (const auto& each : all) hiding[each.Get()] = each->PendingCount > 0;
                Frame();
            }
            ASSERT_EQ(menu->GetCurrentFrame(), stack.empty() ? nullptr : stack.back()) << step;
            for (const auto& each : all) {
                const bool isShown = each.Get() == shown, isHiding = each->PendingCount > 0;
                pendingCount += isHiding;
                ASSERT_EQ(each->GetIsVisible(), isShown) << step;
                // A menu frame whose last effect has ended leaves the scene when the program begins its next frame.
                const bool mayStay = isShown || isHiding || hiding[each.Get()];
                // Checks both directions: a frame in the scene needs a reason to be there, and a
                // frame outside it may be neither shown nor still hiding.
                ASSERT_TRUE(each->IsInScene ? mayStay : !isShown && !isHiding) << step;
            }
        }
        // Guards against a run in which hardly any effect was pending, since the checks above
        // would then prove little.
        EXPECT_GT(pendingCount, 100u);
        menu->CloseFrames();
        // The longest hiding effect lasts 0.07 seconds. These program frames let the effects that
        // are still running end, after which nothing may be left in the overlay.
        for (int i = 0; i < 100; ++i) Frame();
        EXPECT_TRUE(menu->Overlay->Mobils.empty());
    }
}
