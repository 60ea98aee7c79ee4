/*
 * Tests the panels inside a running control scene: credits, graph, dockable panel, form, overlay
 * and media player. Most tests add a control to `Root`, run frames and then compare positions,
 * pixels, visibility or the sounds of an audio port with values worked out by hand. Where time
 * matters, `FrameOf` fixes the length of the frame, so that movement can be calculated exactly.
 * State that a class does not expose is read by its member name.
 */
#include "audio/engine.h"
#include "control/label.h"
#include "control/panels/credit.h"
#include "control/panels/display_graph.h"
#include "control/panels/media_player.h"
#include "control/panels/overlay.h"
#include "control/panels/ui_dockable.h"
#include "hms/view/vision_engine.h"
#include "input/desc.h"
#include "plug/file/file_gen.h"
#include "plug/file/file_text.h"
#include "plug/file/file_video.h"
#include "plug/sound/file_snd.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "tests/controls.h"
#include "tests/fixtures.h"
#include "tests/members.h"
#include "tests/recording_viewport.h"

namespace {

struct Panels : ControlScene {
    template <class T> static void Set(CMwNod& nod, const char* member, const T& value)
    {
        SMwMemberPath path;
        ASSERT_EQ(path.SetFromText(nod, member), 0);
        ASSERT_EQ(nod.ParamSetByPath(path, &value), kParamDone);
    }
    void FrameOf(u32 ms) { Core->SetFixedStep(true, ms), Frame(); }
};

// A node with a single number that the graph can look up by the member name "Speed".
struct CSpeed : CMwNod {
    MW_CLASS(CSpeed, CMwNod)
    float Speed = 0;
};

} // namespace

MW_CLASS_TABLE(CSpeed) = { .ClassId = 0x07FF6000, .Members = { FIELD(Speed) } };

TEST_F(Panels, CreditsMoveUpUntilTheLastLineHasLeft)
{
    const CMwNodRef<CPlugFileText> file = new CPlugFileText;
    file->Text = "<credits><Block><title>Art</title><text "
                 "halign='Right'>A</text></Block><block><text>B</text></block></credits>";
    const auto credits = CreateControl<CControlCredit>();
    const CMwNodRef<CControlStyle> style = new CControlStyle;
    style->Font = NewFont().Get();
    style->FontHeight = 0.5f;
    WriteMember(*credits, "StyleText", style.Nod());
    ASSERT_TRUE(credits->LoadFromText(*file));
    // Broken text must be refused without harm to what was loaded before: the three lines checked
    // below still come from the first text.
    file->Text = "<block><text>";
    EXPECT_FALSE(credits->LoadFromText(*file));
    Root->AddControl(*credits);
    Frame(), Frame();
    ASSERT_EQ(credits->GetChilds().size(), 1u);
    auto& column = static_cast<CControlFrame&>(*credits->GetChilds()[0]);
    ASSERT_EQ(column.GetChilds().size(), 3u);
    EXPECT_EQ(column.GetChilds()[1]->AlignHorizontal, EAlignHorizontal::Right);
    // Neighbouring lines are one font height, 0.5, apart.
    EXPECT_FLOAT_EQ(column.GetChildPlace(1).Transl.y - column.GetChildPlace(2).Transl.y, 0.5f);
    // Replaces all lines of the credits by a single control, which reaches from 0.5 to 4.5 below the column's origin.
    column.RemoveAllControls();
    const auto tall = CreateControl<CTestControl>();
    tall->Box = { { 0, -2.5f, 0 }, { 1, 2, 0 } };
    column.AddControl(*tall);
    credits->Speed = 0.5f;
    Frame();
    credits->Start();
    // Measured relative to the credits, so that only the scrolling of the column counts.
    const auto getY = [&] { return column.GetLocation().Transl.y - credits->GetLocation().Transl.y; };
    const float start = getY();
    // A frame of 100 ms at speed 0.5 moves the column by 0.05. After 53 frames that is 2.65, and
    // the tolerance of 0.03 is less than one step. After 105 frames it is 5.25.
    for (u32 i = 0; i < 105; ++i) {
        if (i == 53) EXPECT_NEAR(getY() - start, 2.65f, 0.03f);
        FrameOf(100);
    }
    // One more frame must add nothing, because the credits have stopped at their end.
    FrameOf(100);
    EXPECT_NEAR(getY() - start, 5.25f, 1e-4);
    EXPECT_TRUE(credits->IsFinished);
    credits->Rewind();
    // Credits that do not move must not count as finished.
    credits->Speed = 0;
    credits->Start();
    FrameOf(100), FrameOf(100);
    EXPECT_FALSE(credits->IsFinished);
}

TEST_F(Panels, AGraphGetsAColumnEachPeriod)
{
    const auto graph = CControlDisplayGraph::CreateGraph(1, 0.4f, 300, 300);
    // The asked size of 300 by 300 is not taken over as it is. The counts below rely on 256
    // columns and 64 rows.
    EXPECT_EQ(graph->GetHeightInPixels(), 64u);
    EXPECT_EQ(graph->GetWidthInPixels(), 256u);
    const auto other = CControlDisplayGraph::CreateGraph(1, 0.4f, 300, 300);
    CMwNodRef<CSpeed> car = new CSpeed;
    car->Speed = 5;
    for (const auto& each : { graph, other }) {
        each->Period = 16;
        // The background must differ from the white points, because `count` looks for white
        // pixels.
        each->BgColor = {};
        // The speed of 5 is the middle of the range from 0 to 10, so its points lie in row 31 of
        // the 64.
        EXPECT_EQ(each->AddAutoVal(car.Get(), "Speed", CControlDisplayGraph::kPoint, { 1, 1, 1 }, 0, 10), kParamDone);
    }
    EXPECT_EQ(graph->AddAutoVal(nullptr, "Speed", 0, {}, 0, 1), kParamFailed);
    // Counts the white pixels of one row. With a constant value this is the number of columns
    // drawn so far.
    const auto count = [](const CControlDisplayGraph& shown, u32 row) {
        u32 found = 0;
        for (u32 column = 0; column < 256; ++column) found += shown.GetImage()->GetPixel(row, column) == 0xFFFFFFFF;
        return found;
    };
    // Both graphs run for 300 ms: one in twelve frames, the other in a single frame. They must draw equally many
    // columns.
    Root->AddControl(*graph);
    // Frames of no length bring the graph into the scene without using up any of its period.
    FrameOf(0), FrameOf(0);
    const u32 before = count(*graph, 31);
    for (u32 i = 0; i < 12; ++i) FrameOf(25);
    const u32 after = count(*graph, 31);
    // 300 ms hold 18.75 periods of 16 ms, so 18 or 19 new columns are right.
    EXPECT_NEAR(after - before, 300 / 16., 1);
    Root->AddControl(*other);
    FrameOf(0), FrameOf(0);
    const u32 otherBefore = count(*other, 31);
    FrameOf(300);
    EXPECT_NEAR(count(*other, 31) - otherBefore, after - before, 1);
    // An hour holds 225000 periods, far more than the graph has columns. Each column must end up
    // with a point.
    FrameOf(3'600'000);
    EXPECT_EQ(count(*other, 31), 256u);
    car = nullptr;
    // The first step takes the 32-bit clock past its end. The second lasts 4096 ms, one period for
    // each of the 256 columns, so the whole picture is drawn anew without the car.
    FrameOf(0xFFFFF000), FrameOf(16 * 256);
    EXPECT_EQ(count(*other, 0), 256u) << "nothing is there any more, and the clock has gone round";
}

TEST_F(Panels, DockableOpensGraduallyAndSwitchesScreens)
{
    const auto dockable = CreateControl<CControlUiDockable>();
    Root->AddControl(*dockable);
    FrameOf(100), FrameOf(100);
    dockable->CreateTranslate({}, { 0, 10, 0 });
    dockable->Open();
    // Each frame of 0.1 s closes 0.3 of the remaining gap: 0.3, then 0.3 + 0.21 = 0.51, then 0.51
    // + 0.147 = 0.657. The tree moves along by the same share of 10.
    for (float ratio : { 0.3f, 0.51f, 0.657f }) {
        FrameOf(100);
        EXPECT_NEAR(dockable->GetOpenRatio(), ratio, 1e-5);
        EXPECT_NEAR(dockable->GetTree()->Location.Transl.y, 10 * ratio, 1e-4);
    }
    dockable->Close();
    FrameOf(100);
    EXPECT_LT(dockable->GetOpenRatio(), 0.657f);

    const CMwNodRef<CControlForm> screens[] = { CreateControl<CControlForm>(), CreateControl<CControlForm>(),
                                                CreateControl<CControlForm>() };
    for (const auto& screen : screens) dockable->AddScreen(*screen);
    const auto getShown = [&] {
        std::string shown;
        for (const auto& screen : screens) shown += screen->GetIsVisible() ? 'x' : '-';
        return shown;
    };
    // The current screen is still 0. Going back wraps to the last one, 2, and then reaches 1.
    dockable->PrevScreen();
    dockable->PrevScreen();
    EXPECT_EQ(getShown(), "-x-");
    // Goes from 1 to 2 and then wraps to 0.
    dockable->NextScreen(), dockable->NextScreen();
    EXPECT_EQ(getShown(), "x--");
    dockable->RemoveControl(*screens[0]);
    // Index 0 now means `screens[1]`. The removed form is no longer switched, so it keeps its
    // visibility and two marks appear.
    dockable->SetCurScreen(0);
    EXPECT_EQ(getShown(), "xx-");
}

// A control shows the part of the model that has its id, also after that part was replaced.
TEST_F(Panels, AFormFindsThePartsOfItsModel)
{
    const auto form = CreateControl<CControlForm>();
    const auto addPart = [&](float x) {
        const CMwNodRef<CPlugTree> part = new CPlugTree;
        part->Name = CMwId("Lamp");
        part->SetLocation({ {}, { x, 0, 0 } });
        form->GetTree()->AddChild(part.Get());
        return part;
    };
    const auto first = addPart(1);
    const auto lamp = CreateControl<CTestControl>();
    lamp->Id = CMwId("Lamp");
    form->AddControl(*lamp, CControlForm::kInModel);
    Root->AddControl(*form);
    Frame(), Frame();
    EXPECT_EQ(lamp->GetDisplayTree(), first.Get());
    EXPECT_EQ(lamp->GetLocation().Transl.x - form->GetLocation().Transl.x, 1);
    // The variable `first` still holds the deleted part. The form must therefore see that the part
    // has left the model, and not rely on its being destroyed.
    form->GetTree()->DeleteChild(first.Get());
    const auto second = addPart(2);
    EXPECT_EQ(lamp->GetDisplayTree(), second.Get());
    const CMwNodRef<CPlugTree> inner = new CPlugTree;
    inner->Name = CMwId("Lamp_Deco");
    second->AddChild(inner.Get());
    // The part found before is still in the model under its old name, so the form would go on
    // using it. The new search prefers the part inside it, "Lamp_Deco".
    form->ClearCache();
    EXPECT_EQ(lamp->GetDisplayTree(), inner.Get());

    // A press of the mouse button acts on the control under the pointer, even if the form around it has had the focus
    // until then.
    int pressCount = 0;
    lamp->AddUserCallCommand(
        kCommandAction, &pressCount, [](void* user, u32) { ++*static_cast<int*>(user); }, 0);
    form->IsReadOnly = lamp->IsReadOnly = false;
    // Puts the pointer on the form first. The next line then sets the picked tree by hand, with no
    // frame in between, so the press itself has to find the lamp.
    Point(form.Get());
    CSceneEngine::FindPickerManager()->Picker->Result.Tree = inner.Get();
    Root->OnInputEvent({ Input("_MouseButLeft"), 1 });
    EXPECT_EQ(pressCount, 1);
}

TEST_F(Panels, OverlayCameraFollowsTheShownScene)
{
    CRecordingViewport& viewport = *new CRecordingViewport;
    Engines.RegisterEngine(std::make_unique<CVisionEngine>()).Viewports = { &viewport };
    const auto countCameras = [&] { return viewport.GetLayerSet().Cameras.size(); };
    const auto overlay = CreateControl<CControlOverlay>();
    Root->AddControl(*overlay);
    Frame(), Frame();
    // Reads the member anew at each call, because the overlay creates and drops its camera during
    // the test.
    const auto getCamera = [&] { return Member<CMwNodRef<CSceneCamera>>(*overlay, "Camera"); };
    ASSERT_TRUE(getCamera());
    EXPECT_TRUE(getCamera()->GetIsActive());
    const CMwNodRef<CScene3d> other = new CScene3d;
    other->OnCreate();
    overlay->SetShownScene(other.Get());
    EXPECT_EQ(getCamera()->Scene, other.Get());
    overlay->SetIsVisible(false);
    Frame();
    // A hidden overlay keeps its camera in the viewport and merely deactivates it; removal from
    // the scene drops it altogether.
    EXPECT_FALSE(getCamera()->GetIsActive());
    EXPECT_EQ(countCameras(), 1u);
    Root->RemoveControl(*overlay);
    EXPECT_FALSE(getCamera());
    EXPECT_EQ(countCameras(), 0u);
}

TEST_F(Panels, AMediaPlayerLeavesNoSoundBehind)
{
    const CMwNodRef<CAudioPort> port = new CAudioPortNull;
    Engines.RegisterEngine(std::make_unique<CAudioEngine>()).Port = port.Get();
    const auto makeMedia = [] {
        const CMwNodRef<CPlugFileSndGen> file = new CPlugFileSndGen;
        file->AllocPcm(60000, 1, true, 1000);
        return file;
    };
    // Asks for exactly one sound, so a sound left over from an earlier medium fails the test too.
    const auto isHeard = [&] { return port->Sounds.size() == 1 && port->Sounds[0]->IsPlaying(); };
    CMwNodRef<CControlMediaPlayer> player = CreateControl<CControlMediaPlayer>();
    Root->AddControl(*player);
    Frame(), Frame();
    player->AutoPlay = true;
    // The second round replaces a medium that is playing.
    for (u32 i = 0; i < 2; ++i) {
        player->SetMedia(*makeMedia());
        EXPECT_TRUE(isHeard()) << i;
    }
    Root->RemoveControl(*player);
    EXPECT_TRUE(port->Sounds.empty());
    Root->AddControl(*player);
    Frame(), Frame();
    // The removal has destroyed the sound but not the medium, so this click has to create the
    // sound again.
    player->OnInputEvent({ Input("_MouseButLeft"), 1 });
    EXPECT_TRUE(isHeard());
    Frame();
    EXPECT_TRUE(player->IsPlaying());
    // An empty film has no sound. `AutoPlay` starts it all the same, and the next update has to
    // notice that it is over.
    player->SetMedia(*CMwNodRef<CPlugFileVideo>(new CPlugFileVideo));
    EXPECT_TRUE(port->Sounds.empty());
    Frame(), Frame();
    EXPECT_FALSE(player->IsPlaying()) << "a film has ended at once";
    player->SetMedia(*makeMedia());
    Root->RemoveControl(*player);
    const CMwNodRef<CSystemFid> none = new CSystemFid, song = new CSystemFid(u"Song.wav");
    const auto late = makeMedia();
    song->AttachNod(*late);
    player->OnFidReplaced(*none, *song);
    EXPECT_FALSE(player->IsPlaying()) << "a song that arrives when its page is gone would play for ever";
    // Playing outside the scene leaves the destructor as the last chance to remove the sound.
    player->Play();
    player = nullptr;
    EXPECT_TRUE(port->Sounds.empty());

    // The song that was started last is heard, whichever player was created first.
    CMwNodRef<CControlMediaPlayer> players[2];
    for (auto& each : players) {
        each = CreateControl<CControlMediaPlayer>();
        Root->AddControl(*each);
        Frame(), Frame();
        each->SetMedia(*makeMedia());
    }
    ASSERT_EQ(port->Sounds.size(), 2u);
    // Makes the second player half as loud, so that the measured volume tells which of the two is
    // heard.
    port->Sounds[1]->Volume = 0.5f;
    float loud[2];
    // Player 1 starts first and is heard at half volume. Then player 0 takes over and must be
    // twice as loud; if both were heard, the ratio would differ.
    for (const int started : { 1, 0 }) {
        players[started]->Play();
        port->AdvanceFixedTime(10);
        loud[started] = Member<float>(*port, "CurSoundVolumeRms");
    }
    EXPECT_GT(loud[1], 0);
    EXPECT_FLOAT_EQ(loud[0], 2 * loud[1]);

    // A beep is heard beside the song.
    const auto beep = makeMedia();
    beep->AllocPcm(300, 1, true, 1000);
    // A looping sound goes into the play list whatever its length, and would silence the song.
    players[1]->Looping = false;
    players[1]->SetMedia(*beep);
    players[1]->Play();
    port->AdvanceFixedTime(10);
    // The new sound has full volume again. Two equally loud sounds add up by their squares, which
    // gives the root of 2.
    EXPECT_FLOAT_EQ(Member<float>(*port, "CurSoundVolumeRms"), loud[0] * std::sqrt(2.f));
}
