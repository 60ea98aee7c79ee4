/*
 * Tests the skin painter from the outside. The fixture builds a small menu page and a test car,
 * and a test then acts as the player would: it opens a skin, writes named members, runs named
 * actions, sends key events and lets frames pass. The results are read from the surfaces of a
 * simulated graphics device, from the files on the test disk and from the text of message dialogs.
 * Pictures are compared as ARGB pixels whose alpha holds the shininess. Each test must call `Open`
 * before it looks at a picture, because that call finds the surface being painted.
 */
#include "control/values/slider.h"
#include "core/compress.h"
#include "game/application/files.h"
#include "game/menus/menu_controls.h"
#include "game/profile/chunks/game_stats.h"
#include "game/profile/chunks/interface_settings.h"
#include "input/desc.h"
#include "input/engine.h"
#include "plug/container/file_pack.h"
#include "plug/file/file_tga.h"
#include "plug/font/font.h"
#include "plug/skin/skin_source.h"
#include "system/paths.h"
#include "tests/cards.h"
#include "tests/full_disk.h"
#include "tests/members.h"
#include "tests/painted_car.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// Holds the menus, the grid of images and the painter for one test. Tests work through the helpers
// below, so a change in how the painter is bound to its controls or dialogs should mostly need a
// change here.
struct Painter : testing::Test, SPaintedCar {
    Painter()
    {
        Menus->Menus = NewMenu(
            "FramePaintVehicle: Button ButtonUndo, Button ButtonRedo, Slider SliderShininess, Button ButtonDrag");
        Menus->Dialogs = NewMenu("FrameDialogChooseSkin: Button ButtonOk, Button ButtonCancel, Entry EntryName");
        Page = Menus->Menus->GetFrames()[0].Get();
        // Gives the drag button the member name under which the sticker test needs it, since the
        // menu description above states only control names.
        NameMembers(Page, { { "ButtonDrag", "ButtonStickerModeSelected" } });
        const CMwNodRef<CGameControlDataType> type = new CGameControlDataType;
        type->CardTemplate = NewCard({ "ButtonSelection" }).Get();
        const CMwNodRef<CGameControlCardManager> manager = new CGameControlCardManager;
        manager->DataTypes.push_back(type);
        // The cards of the grid need no type of their own: they fall back on the first one, whose
        // template has the `ButtonSelection` that `PickImage` looks for.
        manager->UseFirstAsDefault = true;
        Images->Id = CMwId("GridButtons");
        Images->SetCardManager(manager.Get());
        Page->AddControl(*Images);
        Menus->ShowPageFrame(Page);
        Profile->BindTitle("Painters");
    }
    // Also ends the session of a test that an ASSERT has cut short. Stop must therefore accept a
    // painter that never started or was stopped already, as happens after
    // `FailedStartKeepsColorsAndStatistics`.
    ~Painter() override { Painted->Stop(); }

    bool Open(CSystemPackDesc& skin)
    {
        // Forgets the surfaces of an earlier start, so that the search below cannot find a picture
        // from the previous session.
        Device.Surfaces.clear();
        if (!Painted->Start(*Menus, *Page, *Car, skin)) return false;
        // finds the painted picture: of all pictures on the device, only this one copies the car's own texture
        const auto copiesTexture = [this](const auto& surface) {
            // Both the painted picture and the one that the car shows are rendered from another
            // bitmap. They differ in the source: the painted one copies a texture that has no
            // surface of its own here, while the shown one copies `Target`, which has.
            const auto* const render = dynamic_cast<const CPlugBitmapRenderSolid*>(surface.first->Render.Nod());
            return render && render->Bitmap && !Device.Surfaces.contains(render->Bitmap.Get());
        };
        Target = std::ranges::find_if(Device.Surfaces, copiesTexture)->first;
        return true;
    }
    // Runs the action that the class table lists under this name, just as a button would. An
    // unknown name fails the test and prints the name.
    void Call(const char* action) { EXPECT_TRUE(RunMemberAction(*Painted, action)) << action; }
    void Send(SInputValue event) const { Menus->Menus->OnInputEvent(event); }
    // Reports a key or button twice: to the event store of the input port, where its state can be
    // looked up, and to the menu as an event. A press counts as held until a second call passes
    // false, which is what the brush test relies on.
    void Press(SInputName key, bool isPressed = true) const
    {
        static u32 s_Time = 1 << 20; // starts late, so that the test's events come after those of the input devices
        if (CInputPort* const port = CInputEngine::GetPort())
            port->EventStore.AddEvent({ ::Input(key), isPressed }, ++s_Time);
        Send({ ::Input(key), isPressed });
    }

    // Puts the pointer on the car where the car shows the place `uv` of its texture.
    void PointAt(GmVec2 uv)
    {
        // The member table hands out untyped constant pointers, hence the two casts. The painter
        // must be open, since the car model comes from it.
        const CSceneMobil& car = *static_cast<CSceneMobil*>(const_cast<void*>(MemberValue(*Painted, "PlayerMobil")));
        CHmsPicker::SPick& pick = Device.Picker->Result;
        pick.IsEnable = true;
        // The middle of the screen, away from the controls. The brush test moves this position
        // down to reach them.
        pick.InputPos = {};
        pick.Corpus = car.Item->GetCorpora()[0];
        pick.Tree = car.GetTree()->GetChilds()[0].Get();
        // Uses `uv` directly as a position in the model, with z = 0, and then moves it into the
        // world with the car's location. This works because the mesh of the test car has equal
        // positions and texture coordinates.
        pick.PickPosZ = GmVec3{ uv.x, uv.y, 0 }.MultIso4(car.GetLocation());
        pick.PickNormalZ = { 0, 0, -1 };
    }
    void PickImage(u32 cell)
    {
        CControlBase* const button = FindControlByName(Images->GetCard(cell), "ButtonSelection");
        // A failed ASSERT leaves only this helper, not the test that called it, so later
        // expectations may fail as well.
        ASSERT_TRUE(button && FocusControl(*button));
        button->OnAction();
        Unfocus(button); // as if the pointer left the button
    }
    // Goes through the whole "save as" dialog. The frames between the steps let the waiting
    // routines open the dialog, take the answer and go on to the next question; without them the
    // name would be written before the dialog has filled in its own proposal.
    void SaveAs(const CFastStringInt& name, bool isDds = false)
    {
        Call("SaveSkinAs");
        Frames(2);
        WriteMember(*Menus, "DialogChooseSkin_Name", name);
        // Written each time, also when false, so that the choice made in an earlier call does not
        // carry over.
        WriteMember(*Menus, "DialogChooseSkin_SaveAsDds", isDds);
        SGameMenus::Press(Menus->Dialogs, "ButtonOk");
        Frames(2);
        // agrees to overwrite another skin, if the painter asks
        SGameMenus::Press(Game->BasicDialogs->Dialogs, "ButtonYes");
        Frames(2);
    }
    // Each name is followed by a space, also the last one, so expected strings end with a space.
    std::string ListFiles() const // the files in the skin
    {
        std::string names;
        for (const CSystemFid* const file : Painted->GetSkin()->GetContainerFolder().Folder->CollectFids())
            names += ToUtf8(file->FileName) + ' ';
        return names;
    }
    // Takes the name without extension, so that `Diffuse` finds the texture whether it was stored
    // as TGA or DDS. It reads from the skin that the painter holds now, which is the new one after
    // "save as".
    CMwNodRef<CPlugFileImg> GetStored(const char* name) const
    {
        return LoadNodRefFromFid<CPlugFileImg>(
            *CPlugSkinSource(Painted->GetSkin()).FindFile(name, ClassIdOf<CPlugFileImg>));
    }
    // Returns the picture as it is painted so far.
    const CPaintingViewport::CPicture& GetPicture() const { return Device.Surfaces.at(Target); }
    // This picture is rendered from `Target` and lags behind it: after an undo, `Target` is right
    // at once, but this one only after the next frame.
    const CPaintingViewport::CPicture& GetShown() const // the picture that the car shows
    {
        return std::ranges::find_if(Device.Surfaces,
                                    [this](const auto& surface) {
                                        const auto* const render =
                                            dynamic_cast<const CPlugBitmapRenderSolid*>(surface.first->Render.Nod());
                                        return render && render->Bitmap.Get() == Target && !render->Solids.empty();
                                    })
            ->second;
    }
    // Lets three frames pass, so that a save that is under way can finish or ask its question, and
    // returns the text of the open message, or an empty text if none is displayed. It does not
    // close the message; a test has to press a button before it can expect another one.
    CFastStringInt GetMessage()
    {
        Frames(3);
        CGameMenuFrame* const frame = Game->BasicDialogs->Dialogs->GetCurrentFrame();
        return frame && Game->BasicDialogs->Dialogs->IsDisplayed ? TextOf(*frame, "LabelMessage") : u"";
    }

    // Not owned: the frame belongs to `Menus->Menus`.
    CGameMenuFrame* Page;
    // Null until `Open` succeeds. It is the key of the painted picture in `Device.Surfaces`, and
    // each new `Open` replaces it.
    const CPlugBitmap* Target = nullptr;
    const CMwNodRef<CGameControlGridCard> Images = CreateControl<CGameControlGridCard>();
    // Declared last, so it is destroyed first, while the grid and the rest of the fixture still
    // exist.
    const CMwNodRef<CGameCtnPainter> Painted = new CGameCtnPainter;
};

} // namespace

TEST_F(Painter, FailedStartKeepsColorsAndStatistics)
{
    auto& settings = *Profile->InterfaceSettings;
    // A colour unlike the others, so that a failed start or the Stop after it would be noticed if
    // it wrote colours of its own over those of the profile.
    settings.PainterColors[2] = { 0.25f, 0.5f, 0.75f };
    // Seventy seconds pass before the first attempt. If Stop counted time for a painter that did
    // not start, the statistics checked below would not be 0.
    Core->Timer.AdvanceBy(70'000);
    CSystemPackDesc& whole = WriteSkin("Red.zip", Skin(0xFFFF0000));
    Game->Viewport = nullptr;
    EXPECT_FALSE(Open(whole)) << "there is no device";
    Game->Viewport = &Device;
    // Far too little: the undo test below counts seven surfaces before the first undo step.
    Device.Room = 3;
    EXPECT_FALSE(Open(whole)) << "it has no room";
    // Gives the room back, so that the missing icon is the only reason left for the next refusal.
    Device.Room = 1000;
    EXPECT_FALSE(Open(WriteSkin("Bare.zip", ZipOf({ { "Diffuse.tga", Tga(1) } })))) << "it has no icon";
    Painted->Stop();
    EXPECT_EQ(settings.PainterColors[2], (GmVec3{ 0.25f, 0.5f, 0.75f }));
    EXPECT_EQ(Profile->GameStats->TotalTimeInEditSkin, 0u);

    ASSERT_TRUE(Open(whole));
    // 59,900 ms count as 59 seconds: the painter adds whole seconds and drops the rest.
    Core->Timer.AdvanceBy(59'900);
    Painted->Stop();
    EXPECT_EQ(Profile->GameStats->TotalTimeInEditSkin, 59u);
    EXPECT_EQ(settings.PainterColors[2], (GmVec3{ 0.25f, 0.5f, 0.75f }));
}

TEST_F(Painter, FillOrShininessDragIsOneUndoStep)
{
    ASSERT_TRUE(Open(WriteSkin("Red.zip", Skin(0xFFFF0000))));
    EXPECT_FALSE(Painted->IsModified());
    // `auto` makes a copy here. The helper returns a reference to the live picture, which would
    // change along with the painting and make the later comparisons meaningless.
    const auto first = GetPicture();
    EXPECT_EQ(first[0], 0xFFFF0000);

    // Fills the car with a colour that the player has stored, and then drags the shininess.
    Call("OnButtonCustomColor1Clicked");
    // Alpha 0xA6 is 166, which is the initial shininess of 0.65: 0.65 * 255 = 165.75, rounded up.
    EXPECT_EQ(GetPicture()[0], 0xA6FFFFFF);
    const auto white = GetPicture();
    auto& slider = *FindNamed<CControlSlider>(Page, "SliderShininess");
    // The first value comes as a new change and adds an undo step. The flag set after it marks the
    // next two as parts of the same drag, which add none. The last value gives 0.4 * 255 = 102 =
    // 0x66 in alpha, and a single undo leads from there back to 0xA6.
    for (const float shininess : { 0.2f, 0.3f, 0.4f }) {
        WriteMember(*Painted, "Shininess", shininess);
        slider.HasDragChangedValue = true;
    }
    EXPECT_EQ(GetPicture()[0], 0x66FFFFFF);
    Call("Undo");
    EXPECT_EQ(GetPicture(), white);
    // The painted picture is restored within the call to Undo, but the picture on the car is
    // rendered from it only in a frame.
    Frames(1);
    EXPECT_EQ(GetShown(), white);
    Call("Undo");
    EXPECT_EQ(GetPicture(), first);
    EXPECT_TRUE(Find(Menus->Menus, "ButtonUndo")->IsReadOnly);
    EXPECT_FALSE(Find(Menus->Menus, "ButtonRedo")->IsReadOnly);
    EXPECT_TRUE(Painted->IsModified());
}

// The shininess slider fills again with the last colour, unless something else has changed the picture since.
TEST_F(Painter, ShininessSliderDoesNotPaintOverOtherChanges)
{
    Disk.Write("user/Media/Painter/Vehicles/Car/Layers/A/Layer.tga", Tga(0x80FFFFFF));
    Disk.Write("user/Media/Painter/Vehicles/Car/Layers/A/Icon.tga", Tga(~0u));
    ASSERT_TRUE(Open(WriteSkin("Red.zip", Skin(0xFFFF0000))));
    const auto first = GetPicture();
    WriteMember(*Painted, "PaintColor", GmColor{ 0, 1, 0 });
    Call("OnButtonCustomColor1Clicked");
    WriteMember(*Painted, "ButtonLayerModeEnabled", true);
    // In layer mode the choice of an image already applies it, so this is the second change after
    // the fill and ends the painter's memory of the last fill.
    PickImage(0);
    const auto painted = GetPicture();
    WriteMember(*Painted, "ButtonFillModeEnabled", true);
    WriteMember(*Painted, "Shininess", 0.2f);
    EXPECT_EQ(GetPicture(), painted);
    // Two undos take back the layer and the fill, which also shows that the shininess set in
    // between has added no step. The fill is gone now, so moving the slider must not bring it
    // back.
    for (int i = 0; i < 2; ++i) Call("Undo");
    WriteMember(*Painted, "Shininess", 0.3f);
    EXPECT_EQ(GetPicture(), first);
}

TEST_F(Painter, ABrushPaintsWhileItsButtonIsHeld)
{
    // An image is listed only if its folder has both the picture and an icon, so the tests write
    // the two together.
    for (const char* name : { "Brush.tga", "Icon.tga" })
        Disk.Write(std::string("user/Media/Painter/Stencils/Dot/") + name, Tga(~0u));
    ASSERT_TRUE(Open(WriteSkin("Red.zip", Skin(0xFFFF0000))));
    const auto first = GetPicture();
    WriteMember(*Painted, "ButtonBrushModeEnabled", true);
    PointAt({ 0.5f, 0.5f });
    Press("_MouseButLeft");
    EXPECT_EQ(GetPicture(), first) << "no image is chosen yet";
    PickImage(0);
    Frames(2);
    EXPECT_EQ(GetPicture(), first) << "it shows what it would do";

    Press("_MouseButLeft");
    const auto painted = GetPicture();
    EXPECT_NE(painted, first);
    // The button is still down, so the next frame paints again at the same place, now in green.
    // This shows that a stroke uses the current colour and not the one it began with.
    WriteMember(*Painted, "PaintColor", GmColor{ 0, 1, 0 });
    Frames(1);
    EXPECT_EQ(GetPicture()[0], 0xFF00FF00) << "it goes on";
    Press("_MouseButLeft", false);
    WriteMember(*Painted, "PaintColor", GmColor{ 0, 0, 1 });
    Frames(1);
    EXPECT_EQ(GetPicture()[0], 0xFF00FF00);
    // One undo takes back the first touch and what the later frame added: a stroke is one step,
    // however many frames it lasts.
    Call("Undo");
    EXPECT_EQ(GetPicture(), first);

    // Moves the pointer into the lower part of the screen while the pick result still names the
    // car. A click there must go to the interface and not paint the model behind it.
    Device.Picker->Result.InputPos.y = -0.5f;
    Press("_MouseButLeft");
    EXPECT_EQ(GetPicture(), first) << "there are the controls";
}

TEST_F(Painter, StickersArePlacedByClickingOrDragging)
{
    for (const char* name : { "Sticker.tga", "Icon.tga" })
        Disk.Write(std::string("user/Media/Painter/Stickers/Star/") + name, Tga(~0u));
    ASSERT_TRUE(Open(WriteSkin("Red.zip", Skin(0xFFFF0000))));
    const auto first = GetPicture();
    WriteMember(*Painted, "ButtonStickerModeEnabled", true);
    PickImage(0);
    PointAt({ 0.5f, 0.5f });
    Press("_MouseButLeft");
    EXPECT_EQ(GetPicture()[0], 0xFFFFFFFF) << "in its own colours";
    Call("Undo");
    WriteMember(*Painted, "Angle", 1.f);
    // Takes the pointer off the model, as when the player clicks the align button. Aligning must
    // reset the angle from 1 to 0 even then.
    Device.Picker->Result.Corpus = nullptr;
    Call("HasToAlignSticker");
    EXPECT_EQ(Member<float>(*Painted, "Angle"), 0) << "its button stands beside the model";
    PointAt({ 0.5f, 0.5f });

    // Switches from painting with each click to picking up first. The clicks that follow are: left
    // picks the sticker up, right lets go of it, left picks it up again, left paints it. Only the
    // last one changes the picture, so one undo is enough.
    FindControlByName(Page, "ButtonDrag")->OnAction();
    Press("_MouseButLeft");
    Frames(2);
    EXPECT_EQ(GetPicture(), first) << "it is dragged now";
    Press("_MouseButRight");
    Press("_MouseButLeft");
    EXPECT_EQ(GetPicture(), first) << "the right button has let go of it";
    Press("_MouseButLeft");
    EXPECT_EQ(GetPicture()[0], 0xFFFFFFFF);
    Call("Undo");
    EXPECT_EQ(GetPicture(), first);
}

TEST_F(Painter, PaintsTextOnTheModel)
{
    struct CSquares : CPlugFont {
        std::optional<SGlyph> FindGlyph(char16_t) const override
        {
            // Each character is a square of size 1 that moves the pen by 1, so a text of n
            // characters measures n by 1 before it is scaled.
            return SGlyph{ .Advance = 1, .Quad = { 0, 0, 1, 1 } };
        }
    };
    ASSERT_TRUE(Open(WriteSkin("Red.zip", Skin(0xFFFF0000))));
    Game->Resources->InterfaceFont = new CSquares;
    WriteMember(*Painted, "ButtonStickerModeEnabled", true);
    // The text has to be set before the next line, which makes the picture from it.
    WriteMember(*Painted, "TextToCreateBitmap", CFastStringInt(u"nine char"));
    WriteMember(*Painted, "ButtonPaintWithTextEnabled", true);
    auto& picture = *static_cast<CPlugBitmap*>(const_cast<void*>(MemberValue(*Painted, "BitmapText")));
    const auto& drawn = static_cast<CPlugBitmapRenderSolid&>(*picture.Render).Solids;
    ASSERT_EQ(drawn.size(), 1u);
    const GmBoxAligned& box = drawn[0].Solid->GetTree()->BBox;
    EXPECT_NEAR(box.Center.x, 0, 1e-5f);
    // Nine characters are 9 wide and have to fit into a width of 1.8, twice the expected 0.9. The
    // factor is 1.8 / 9 = 0.2, and since it applies to both directions, the height of 1 becomes
    // the 0.2 expected below.
    EXPECT_NEAR(box.HalfDiag.x, 0.9f, 1e-5f) << "a long text gets smaller";
    EXPECT_NEAR(2 * box.HalfDiag.y, 0.2f, 1e-5f);

    WriteMember(*Painted, "PaintColor", GmColor{ 0, 1, 0 });
    PointAt({ 0.5f, 0.5f });
    Press("_MouseButLeft");
    // The text is painted in the chosen colour, unlike the image sticker above, which keeps its
    // own.
    EXPECT_EQ(GetPicture()[0], 0xFF00FF00);
}

TEST_F(Painter, EachClickAddsALayer)
{
    const auto write = [this](const std::string& name, const std::string& layer) {
        Disk.Write("user/Media/Painter/Vehicles/Car/Layers/" + name + "/Layer.tga", layer);
        Disk.Write("user/Media/Painter/Vehicles/Car/Layers/" + name + "/Icon.tga", Tga(~0u));
    };
    std::string opaque(18, '\0');
    // The header of an uncompressed true-colour TGA of 1 by 1 pixels with 24 bits each. It has no
    // alpha channel, and the three letters appended below are its only pixel.
    opaque[2] = 2, opaque[12] = opaque[14] = 1, opaque[16] = 24;
    write("Opaque", opaque + "abc");
    write("PreLight", Tga(0xFF808080));
    write("Stripes", Tga(0x80FFFFFF));
    ASSERT_TRUE(Open(WriteSkin("Red.zip", Skin(0xFFC80000))));
    const auto first = GetPicture();
    WriteMember(*Painted, "ButtonLayerModeEnabled", true);
    // Cells follow the order of the names: Opaque is 0, PreLight is 1 and Stripes is 2. A layer
    // without alpha is refused and leaves the skin unmodified.
    PickImage(0);
    EXPECT_EQ(GetPicture(), first) << "it would cover all";
    EXPECT_FALSE(Painted->IsModified());
    // The layer multiplies the picture by its grey of 128 / 255. Red starts at 0xC8 = 200, so the
    // first click gives 200 * 128 / 255 = 100 and the second 50. Choosing the same image again is
    // therefore a new step, and two undos are needed.
    for (const u32 red : { 100, 50 }) {
        PickImage(1);
        EXPECT_EQ(GetPicture()[0], 0xFF000000 | red << 16) << "light falls on it once more";
    }
    Call("Undo");
    Call("Undo");
    EXPECT_EQ(GetPicture(), first);
    PickImage(2);
    EXPECT_NE(GetPicture(), first);
}

// Takes random steps: fill, layer, brush, undo or redo. Undo and redo must bring back the pictures that the test has
// kept. The graphics device has room for one undo step in the first run, two in the second, and three in the third.
TEST_F(Painter, UndoAndRedoRestoreThePictureAfterRandomSteps)
{
    for (const char* name :
         { "Stencils/Dot/Brush", "Stencils/Dot/Icon", "Vehicles/Car/Layers/A/Layer", "Vehicles/Car/Layers/A/Icon" })
        Disk.Write(std::string("user/Media/Painter/") + name + ".tga", Tga(0x80FFFFFF));
    CSystemPackDesc& skin = WriteSkin("Red.zip", Skin(0xFFFF0000));
    // The fixed seed repeats the same steps in each run of the test, so the step number in a
    // failure can be found again.
    std::mt19937 random(1);
    for (const u32 undos : { 1, 2, 3 }) {
        SCOPED_TRACE(undos);
        constexpr u32 kOtherSurfaces = 7;
        // The painter needs seven surfaces for itself, and each further one holds an undo step. If
        // it comes to use another number of surfaces, the constant has to follow, or the expected
        // depth of undo below is wrong.
        Device.Room = kOtherSurfaces + undos;
        ASSERT_TRUE(Open(skin));
        PointAt({ 0.5f, 0.5f });
        std::vector<CPaintingViewport::CPicture> pictures = { GetPicture() };
        // `now` is the index of the current picture in `pictures`, and `first` is the oldest one
        // that undo can still reach.
        size_t now = 0, first = 0;
        for (u32 step = 0; step < 100; ++step) {
            const u32 kind = random() % 5;
            if (kind < 3) {
                constexpr const char* kModes[] = { "ButtonFillModeEnabled", "ButtonLayerModeEnabled",
                                                   "ButtonBrushModeEnabled" };
                WriteMember(*Painted, kModes[kind], true);
                const auto part = [&] { return float(random() % 256) / 255; };
                WriteMember(*Painted, "PaintColor", GmColor{ part(), part(), part() });
                // Filling needs no image, so only the layer and the brush choose one.
                if (kind != 0) PickImage(0); // in layer mode (1), picking the image already adds the layer
                if (kind != 1) Press("_MouseButLeft"), Frames(1), Press("_MouseButLeft", false);
                // Drops the pictures that redo could have reached, as a new change does in the
                // painter. With four pictures and `now` at 1, `now` becomes 2, pictures 0 and 1
                // stay, and the new one is stored at 2.
                pictures.resize(++now);
                pictures.push_back(GetPicture());
                // With room for two steps, the third change sets `now` to 3 and `first` to 1, so
                // picture 0 is lost. The maximum keeps it lost: after two undos and another
                // change, `now` is 2, but undo still ends at picture 1.
                first = std::max(first, now < undos ? 0 : now - undos);
            } else {
                const bool isUndo = kind == 3;
                // At either end `now` stays, and the painter must likewise ignore the call. Adding
                // `size_t(-1)` wraps around and so subtracts 1.
                if (isUndo ? now > first : now + 1 < pictures.size()) now += isUndo ? size_t(-1) : 1;
                Call(isUndo ? "Undo" : "Redo");
            }
            ASSERT_EQ(GetPicture(), pictures[now]) << step;
        }
        Painted->Stop();
        // The next run opens the same skin and needs fresh materials, as the painter has changed
        // those that it was given.
        SetUpPainterResources();
    }
}

TEST_F(Painter, KeysAndWheelChangeTheTool)
{
    ASSERT_TRUE(Open(WriteSkin("Red.zip", Skin(0xFFFF0000))));
    const auto getScale = [this] { return Member<float>(*Painted, "Scale"); };
    const float first = getScale();
    // Capital and small letters are different keys: only the small one changes the scale, by 0.05
    // / 0.99, or about 0.0505, in the units of this member.
    Send({ ::Input("_TextChar"), 'D' });
    EXPECT_EQ(getScale(), first);
    Send({ ::Input("_TextChar"), 'd' });
    EXPECT_NEAR(first - getScale(), 0.05f / 0.99f, 1e-5f);

    Press("_LShift");
    // So small a wheel movement is ignored. The next one, of 1, turns the tool by exactly 0.3, so
    // the small one has not been added to it either.
    Send(RealInput(::Input("_MouseZ"), 0.05f));
    EXPECT_EQ(Member<float>(*Painted, "Angle"), 0);
    Send(RealInput(::Input("_MouseZ"), 1));
    EXPECT_FLOAT_EQ(Member<float>(*Painted, "Angle"), 0.3f);
    // The setter ignores the value and toggles. Writing true twice therefore goes from false to
    // true and back to false.
    for (const bool value : { true, true }) WriteMember(*Painted, "ButtonInvertXAxisSelected", value);
    EXPECT_FALSE(Member<bool>(*Painted, "ButtonInvertXAxisSelected")) << "each time it is the other way round";
}

TEST_F(Painter, PicksColorsFromTheModel)
{
    ASSERT_TRUE(Open(WriteSkin("Red.zip", Skin(0x80336699))));
    PointAt({ 0.4f, 0.6f });
    for (GmVec2& uv :
         static_cast<CPlugVisual3D&>(*Device.Picker->Result.Tree->Visual).FindVertexData<GmVec2>(TexCoordUsage(0)))
        uv = uv - GmVec2{ 3.2f, 3.2f };
    WriteMember(*Painted, "ButtonColorPickerModeSelected", true);
    Press("_MouseButLeft");
    EXPECT_FALSE(Member<bool>(*Painted, "ButtonColorPickerModeSelected"));
    // Green is 0x66 = 102, and 102 / 255 = 0.4. The alpha of 0x80 = 128 goes to the shininess, so
    // picking takes over both.
    EXPECT_FLOAT_EQ(Member<GmColor>(*Painted, "PaintColor").g, 0.4f);
    EXPECT_FLOAT_EQ(Member<float>(*Painted, "Shininess"), 128 / 255.f);
    // Without reading back from the device no colour can be found, so the picker refuses to turn
    // on instead of waiting for a click.
    Device.ReadsBack = false;
    WriteMember(*Painted, "ButtonColorPickerModeSelected", true);
    EXPECT_FALSE(Member<bool>(*Painted, "ButtonColorPickerModeSelected")) << "there is nothing to pick from";
}

TEST_F(Painter, ListsImagesOfTheGameAndTheUserByName)
{
    const auto write = [this](const std::string& path) {
        for (const char* name : { "Sticker.tga", "Icon.tga" }) Disk.Write(path + name, Tga(~0u));
    };
    write("app/GameData/Media/Painter/Stickers/banner/");
    write("app/GameData/Media/Painter/Stickers/Zebra/");
    write("user/Media/Painter/Stickers/Arrow/");
    write("user/Media/Painter/Stickers/Cat/");
    // This one has no icon and the next one an empty icon file. Neither may appear in the list.
    Disk.Write("user/Media/Painter/Stickers/Bare/Sticker.tga", Tga(~0u));
    Disk.Write("user/Media/Painter/Stickers/Broken/Sticker.tga", Tga(~0u));
    Disk.Write("user/Media/Painter/Stickers/Broken/Icon.tga", "");
    std::string names;
    for (const SPaintItem& item : LoadPaintLibrary(u"Stickers\\", u"Sticker", ClassIdOf<CPlugFileTga>).Items)
        names += ToUtf8(item.Name) + ' ';
    // Both folders are merged and sorted without regard to case. By character codes, "banner"
    // would come last, after "Zebra".
    EXPECT_EQ(names, "Arrow banner Cat Zebra ");
}

// Saving.

TEST_F(Painter, SavesTextureAndIconIntoTheSkin)
{
    ASSERT_TRUE(Open(WriteSkin("Red.zip", Skin(0xFFFF0000))));
    Call("OnButtonCustomColor1Clicked");
    Call("SaveSkin");
    EXPECT_EQ(GetMessage(), u"");
    EXPECT_FALSE(Painted->IsModified());
    EXPECT_EQ(ListFiles(), "Diffuse.tga Icon.tga Readme.txt ");
    EXPECT_EQ(GetStored("Diffuse")->GetPixel(0, 0), 0xA6FFFFFF);
    // The icon is a picture of the model: at this pixel the model covers it with full alpha, while
    // the corner checked next is fully transparent.
    EXPECT_EQ(GetStored("Icon")->GetPixel(0, 64), 0xFF102030) << "the model, on nothing";
    EXPECT_EQ(GetStored("Icon")->GetPixel(0, 0), 0u);
    EXPECT_EQ(GetPicture()[0], 0xA6FFFFFF);
    Call("Undo");
    // The saved state is not the one before the fill, so an undo after saving counts as a change
    // again.
    EXPECT_TRUE(Painted->IsModified());

    // Saving has run the three GPU programs of CPaintGutter, which spreads colours beyond the edges of the car's parts
    // in the texture. The test knows each program by its size and checksum.
    for (const auto& [size, sum] : { std::pair(115u, 0xEA4BD590u), { 118, 0xEB5ECDF3 }, { 126, 0x488D1EC8 } })
        EXPECT_TRUE(std::ranges::any_of(Device.Programs, [&](const std::string& program) {
            return program.size() == size && ComputeCrc32({ reinterpret_cast<const u8*>(program.data()), size }) == sum;
        })) << size;
}

TEST_F(Painter, SavesASkinUnderAnotherName)
{
    CSystemPackDesc& red = WriteSkin("Red.zip", Skin(0xFFFF0000));
    const std::string former = Disk.Read("user/Skins/Vehicles/Car/Red.zip");
    ASSERT_TRUE(Open(red));
    Call("OnButtonCustomColor1Clicked");
    SaveAs(u"a:b");
    EXPECT_EQ(GetMessage(), u"Invalid file name");
    EXPECT_TRUE(Painted->IsModified());
    // Closes the message "Invalid file name". The dialog that asks for the name is still open.
    SGameMenus::Press(Game->BasicDialogs->Dialogs, "ButtonOk");
    // The name already ends with the extension, in capitals, and must not get a second one.
    // Choosing DDS also replaces the TGA texture in the new skin, so that only one `Diffuse`
    // remains.
    SaveAs(u"Blue.ZIP", true);
    EXPECT_EQ(GetMessage(), u"");
    EXPECT_EQ(Painted->GetSkin()->Name, u"Skins\\Vehicles\\Car\\Blue.ZIP");
    EXPECT_EQ(ListFiles(), "Diffuse.dds Icon.tga Readme.txt ");
    EXPECT_EQ(GetStored("Diffuse")->Layout().MipCount, 3u);
    EXPECT_EQ(Car->SkinPackDescs.size(), 2u);
    EXPECT_EQ(Disk.Read("user/Skins/Vehicles/Car/Red.zip"), former);
    // After "save as", plain saving writes to the new skin. The file that was opened first must
    // keep its bytes.
    Call("SaveSkin");
    EXPECT_EQ(GetMessage(), u"");
    EXPECT_EQ(Disk.Read("user/Skins/Vehicles/Car/Red.zip"), former) << "that is the other one";
}

// "Save as" asks before it overwrites another skin, but not if the player keeps the name of the painted one.
TEST_F(Painter, SaveAsAsksBeforeOverwritingAnotherSkin)
{
    const auto getBlue = [&] { return Disk.Read("user/Skins/Vehicles/Car/Blue.zip"); };
    // Opens the dialog and returns the name that it proposes. The dialog stays open, and `accept`
    // then confirms it.
    const auto getOffered = [&] {
        Call("SaveSkinAs");
        Frames(2);
        return ToUtf8(Member<CFastStringInt>(*Menus, "DialogChooseSkin_Name"));
    };
    const auto accept = [&] {
        SGameMenus::Press(Menus->Dialogs, "ButtonOk");
        return GetMessage();
    };
    CSystemPackDesc& red = WriteSkin("Red.zip", Skin(0xFFFF0000));
    WriteSkin("Blue.zip", Skin(0xFF0000FF));
    const std::string blue = getBlue();
    ASSERT_TRUE(Open(red));
    Call("OnButtonCustomColor1Clicked");
    Call("SaveSkin");
    EXPECT_EQ(GetMessage(), u"");
    SaveAs(u"Green");
    EXPECT_EQ(GetMessage(), u"");
    EXPECT_EQ(getOffered(), "Green");
    EXPECT_EQ(accept(), u"") << "that is itself";

    EXPECT_EQ(getOffered(), "Green");
    WriteMember(*Menus, "DialogChooseSkin_SelectIndex", 1u);
    Frames(2);
    EXPECT_EQ(Member<CFastStringInt>(*Menus, "DialogChooseSkin_Name"), u"Blue");
    // After "No" the name dialog is still open, so the second round can press its OK again without
    // a new call to `getOffered`. The file stays as it was until "Yes" is pressed.
    for (const char* const answer : { "ButtonNo", "ButtonYes" }) {
        EXPECT_EQ(accept(), u"The file \"$<Blue.zip$>\" already exists.\nOverwrite it?");
        EXPECT_TRUE(getBlue() == blue);
        SGameMenus::Press(Game->BasicDialogs->Dialogs, answer);
        EXPECT_EQ(GetMessage(), u"");
    }
    EXPECT_FALSE(getBlue() == blue);
    EXPECT_EQ(Painted->GetSkin()->Name, u"Skins\\Vehicles\\Car\\Blue.zip");

    // "Save as" proposes the skin's file name without folder and extension, and then saves to the same file.
    for (const auto& [file, name] : { std::pair("Team/Gold.zip", "Gold"), { "Racer-1.2.zip", "Racer-1.2" } }) {
        SetUpPainterResources();
        ASSERT_TRUE(Open(WriteSkin(file, Skin(0xFFFF0000)))) << file;
        EXPECT_EQ(getOffered(), name);
        EXPECT_EQ(accept(), u"");
        // Turns the slash of the test's path into the separator used in skin names, so that the
        // two can be compared.
        EXPECT_TRUE(Painted->GetSkin()->Name.ends_with(PathSanitize(Widen(file), kPathSeparators)));
    }
    EXPECT_EQ(getOffered(), "Racer-1.2");
    // The chosen skin lies in the folder "Team", and there is no Gold.zip beside it in the folder
    // above. The question appears only if the dialog keeps to the chosen file instead of building
    // a path from the name "Gold".
    WriteMember(*Menus, "DialogChooseSkin_SelectIndex", Car->FindSkinIndexByName(u"Team\\Gold"));
    Frames(2);
    EXPECT_EQ(accept(), u"The file \"$<Gold.zip$>\" already exists.\nOverwrite it?") << "the one that the user sees";
}

TEST_F(Painter, ReloadingShowsWhatAnotherProgramHasSaved)
{
    ASSERT_TRUE(Open(WriteSkin("Red.zip", Skin(0xFFFF0000))));
    const std::string green = Skin(0xFF00FF00);
    // Replaces the file behind the painter's back, after it was read. Saving must notice this and
    // ask, and "No" must leave the other program's version in place.
    Disk.Write("user/Skins/Vehicles/Car/Red.zip", green);
    Call("OnButtonCustomColor1Clicked");
    Call("SaveSkin");
    EXPECT_EQ(GetMessage(), u"Another program has changed the file \"$<Red.zip$>\" meanwhile.\nOverwrite it?");
    SGameMenus::Press(Game->BasicDialogs->Dialogs, "ButtonNo");
    Frames(2);
    EXPECT_TRUE(Disk.Read("user/Skins/Vehicles/Car/Red.zip") == green);
    // Reloading drops the fill and also takes the file's present state as the known one, so the
    // save below needs no question.
    Call("ReloadSkin");
    EXPECT_EQ(GetPicture()[0], 0xFF00FF00);
    Call("OnButtonCustomColor1Clicked");
    Call("SaveSkin");
    EXPECT_EQ(GetMessage(), u"") << "the user has seen it";
}

TEST_F(Painter, SkinInAPackCanOnlyBeSavedAsANewSkin)
{
    // These loose files serve only as the source for the pack that is built below.
    for (const char* name : { "Diffuse.tga", "Icon.tga" }) Disk.Write(std::string("user/") + name, Tga(0xFF00FF00));
    CSystemFids& user = *CSystemEngine::s_Instance->GetUserFolder();
    CPlugFilePack pack;
    CSystemFid& file = *user.GetOrCreateFidByPath(u"Skins\\Vehicles\\Car\\Own.Pack.Kvz");
    ASSERT_TRUE(pack.OpenForWriting(file));
    for (const char16_t* name : { u"Diffuse.tga", u"Icon.tga" })
        ASSERT_TRUE(pack.AddFile(*user.GetFidByPath(name), name));
    ASSERT_TRUE(pack.CloseWriting());
    ASSERT_TRUE(Open(CSystemPackManager::s_Instance->GetPackDescForFid(file)));
    EXPECT_EQ(GetPicture()[0], 0xA6A8A8B3) << "it begins in grey";
    Call("SaveSkin");
    EXPECT_EQ(GetMessage(), u"You cannot save to a pack.");
    SGameMenus::Press(Game->BasicDialogs->Dialogs, "ButtonOk");
    Call("SaveSkinAs");
    Frames(2);
    // Both parts of the double extension ".Pack.Kvz" are cut off for the proposal.
    EXPECT_EQ(Member<CFastStringInt>(*Menus, "DialogChooseSkin_Name"), u"Own");
    // Cancelling must end this attempt completely, or the next "save as" could not open its
    // dialog.
    SGameMenus::Press(Menus->Dialogs, "ButtonCancel");
    Frames(2);
    SaveAs(u"Red");
    EXPECT_EQ(GetMessage(), u"");
    EXPECT_EQ(Painted->GetSkin()->Name, u"Skins\\Vehicles\\Car\\Red.zip");
    // The new skin is a zip file that has the painted texture, the icon and the model pack as
    // separate files.
    EXPECT_EQ(ListFiles(), "Diffuse.tga Icon.tga Model.Pack.Kvz ");
}

TEST_F(Painter, FailedSaveLeavesSkinFilesUnchanged)
{
    CSystemPackDesc& red = WriteSkin("Red.zip", Skin(0xFFFF0000));
    WriteSkin("Blue.zip", Skin(0xFF0000FF));
    WriteSkin("Fixed.zip", Skin(0xFF0000FF));
    // Must come after the file is written, since it takes away the right to write to it.
    std::filesystem::permissions(Disk.Host / "user/Skins/Vehicles/Car/Fixed.zip", std::filesystem::perms::owner_read);
    const auto readAll = [this] {
        return Disk.Read("user/Skins/Vehicles/Car/Red.zip") + Disk.Read("user/Skins/Vehicles/Car/Blue.zip") +
               Disk.Read("user/Skins/Vehicles/Car/Fixed.zip");
    };
    const std::string former = readAll();
    ASSERT_TRUE(Open(red));
    Call("OnButtonCustomColor1Clicked");
    // Checks after each refusal that nothing has moved: the painting is still unsaved, the painter
    // still holds the first skin, and all three files have their former bytes. It closes the
    // message at the end, so that the next call does not read the old one.
    const auto expectRefused = [&](const CFastStringInt& message) {
        EXPECT_EQ(GetMessage(), message);
        EXPECT_TRUE(Painted->IsModified());
        EXPECT_EQ(Painted->GetSkin(), &red);
        EXPECT_EQ(readAll(), former);
        SGameMenus::Press(Game->BasicDialogs->Dialogs, "ButtonOk");
        Frames(1);
    };
    {
        // Files cannot grow beyond a small limit while this object exists. The block ends it
        // before the cases that must fail for other reasons.
        const CFullDisk disk(100);
        Call("SaveSkin");
        expectRefused(u"Could not save file.\nFile too large");
        // Blue.zip exists, so this save first gets the answer "Yes" from the helper. Even an
        // overwrite that the player has agreed to must leave the old file whole if writing fails.
        SaveAs(u"Blue");
        expectRefused(u"Could not save file.\nFile too large");
    }
    Device.ReadsBack = false;
    Call("SaveSkin");
    expectRefused(u"Could not save file.\nThere is no display to take the picture from.");
    Device.ReadsBack = true;
    SaveAs(u"Fixed");
    expectRefused(u"File is read-only");
}

// If the skin's file is removed or damaged while the player paints, the painting can still be saved, with the other
// files of the skin.
TEST_F(Painter, PaintingCanBeSavedAfterItsSkinFileIsLost)
{
    const struct {
        std::string Name;
        std::function<void(CSystemPackDesc& skin, const std::string& path)> Change;
    } changes[] = {
        // as if the player had removed the skin in the game, where RemoveSkin calls this function
        { "Removed", [](auto& skin, auto&) { DeleteFileAndForget(*skin.GetFid()); } },
        { "Deleted", [&](auto&, auto& path) { std::filesystem::remove(Disk.Host / path); } },
        { "Damaged", [&](auto&, auto& path) { Disk.Write(path, "PK"); } },
    };
    for (const auto& [name, change] : changes)
        for (const std::string& other : { std::string(), name + "Too" }) {
            SCOPED_TRACE(name + ", saved as " + other);
            const std::string own = name + (other.empty() ? "" : "Again");
            CSystemPackDesc& skin = WriteSkin(own + ".zip", Skin(0xFFFF0000));
            SetUpPainterResources(); // loads the materials anew, as happens each time the painter opens
            ASSERT_TRUE(Open(skin));
            Call("OnButtonCustomColor1Clicked");
            // Comes after the fill, so the painter has an unsaved change at the moment when its
            // file is lost.
            change(skin, "user/Skins/Vehicles/Car/" + own + ".zip");
            other.empty() ? Call("SaveSkin") : SaveAs(Widen(other));
            EXPECT_EQ(GetMessage(), u"");
            EXPECT_FALSE(Painted->IsModified());
            EXPECT_EQ(ToUtf8(Painted->GetSkin()->Name),
                      "Skins\\Vehicles\\Car\\" + (other.empty() ? own : other) + ".zip");
            // Readme.txt was in the lost file and is not painted, so its presence shows that the
            // painter can still supply the other files of the skin.
            EXPECT_EQ(ListFiles(), "Diffuse.tga Icon.tga Readme.txt ");
            EXPECT_EQ(GetStored("Diffuse")->GetPixel(0, 0), 0xA6FFFFFF);
        }
}
