/*
 * Tests how an editor runs, hears keys, records and plays back its inputs, and handles notices,
 * sound, scene and view. The fixture keeps one open editor: its constructor opens it, its
 * destructor closes it, and a test that needs another mode closes it and opens a new one. An open
 * editor hears no keys until its routine has been started; then Type sends keys and runs the
 * frames that deliver them. Recordings pass from one editor to the next through files, so the
 * recording editor is closed before a playback is opened.
 */
#include "game/editors/editor.h"

#include "game/application/switcher.h"
#include "game/cards/card.h"
#include "game/resources.h"
#include "hms/item.h"
#include "hms/visual_id.h"
#include "input/keys.h"
#include "plug/sound/audio_balance.h"
#include "scene/helpers/helper_drawer.h"
#include "scene/scene2d.h"
#include "system/file_operations.h"
#include "tests/application.h"
#include "tests/game_stage.h"
#include "tests/menus.h"
#include "tests/video_viewport.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace {

// Records the keys that it gets. A test can give keys something to do.
class CSmallEditor : public CGameCtnEditor {
public:
    bool OnInputEvent(const SInputValue& event) override
    {
        // The key is in the upper 16 bits of the value. An event that has 0 there names no key and
        // is left to others.
        const u32 key = event.Value >> 16;
        if (event.Input != Input("_TextChar") || key == 0) return false;
        Heard += kKeyNames[key];
        // Asks contains first, because operator[] would add an empty function, and calling that
        // throws.
        if (OnKey.contains(key)) OnKey[key]();
        return true;
    }
    // Suspends and resumes share one counter, so that a test can see that a call of SetStatus
    // caused neither.
    void Suspend() override { ++CallCount, CGameCtnEditor::Suspend(); }
    void Resume() override { ++CallCount, CGameCtnEditor::Resume(); }
    void DrawHelpers(const SEditorHelperDrawContext& context) override
    {
        Overlay16By9 = &context.Overlay16By9;
        // Adds up the time that the editor is told has passed, which the playback test uses as its
        // clock.
        Seconds += context.StepSeconds;
    }

    std::string Heard;
    std::map<u32, std::function<void()>> OnKey;
    u32 CallCount = 0;
    float Seconds = 0;
    const SSceneHelperDrawSet* Overlay16By9 = nullptr;
};

struct SmallEditor : testing::Test, SRunningGame<> {
    SmallEditor() { Open(); }
    ~SmallEditor() override { Close(); }

    void Open(EInputsReplayMode mode = EInputsReplayMode::Off)
    {
        Editor = new CSmallEditor;
        // Set before InitEditor and Activate, as the tests expect the effects of a playback, such
        // as hidden outline boxes, as soon as Open returns.
        Editor->InputsReplay.Mode = mode;
        Editor->InitEditor(*Game);
        Editor->Activate();
    }
    void Close()
    {
        // The routine goes before the editor that it runs in. Close may be called twice, by a test
        // and then by the destructor; the second call finds no editor and returns.
        Run = {};
        if (!Editor) return;
        Editor->Deactivate();
        Editor->UninitEditor();
        Editor = {};
    }
    void Start()
    {
        Run = Editor->RunEditor();
        Run.Resume();
        Frames(3); // in its first frame, the editor ignores all keys
        Editor->Heard.clear();
    }
    // Runs no frame between the keys of one call. A test that wants frames between them calls Type
    // once for each key.
    void Type(std::initializer_list<SDL_Scancode> keys)
    {
        for (const SDL_Scancode key : keys) {
            Key(key, true);
            Key(key, false);
        }
        Frames(3);
    }

    CMwNodRef<CSmallEditor> Editor;
    CMwRoutineOf<EEditorStatus> Run;
};

std::vector<std::string> FindFiles(const std::filesystem::path& folder, std::string_view part)
{
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        if (entry.path().filename().string().find(part) != std::string::npos)
            names.push_back(entry.path().filename().string());
    // A directory_iterator gives no fixed order, and the tests compare whole lists.
    std::ranges::sort(names);
    return names;
}

} // namespace

TEST_F(SmallEditor, ReceivesKeysOnlyWhileItRuns)
{
    EXPECT_EQ(u32(Editor->GetStatus()), 33u);
    Type({ SDL_SCANCODE_UP });
    EXPECT_TRUE(Editor->Heard.empty());
    Start();
    EXPECT_EQ(u32(Editor->GetStatus()), 0u);
    Type({ SDL_SCANCODE_UP });
    EXPECT_EQ(Editor->Heard, "UP");

    const u32 calls = Editor->CallCount;
    Editor->SetStatus(EEditorStatus::Running);
    EXPECT_EQ(Editor->CallCount, calls);
    Editor->SetStatus(EEditorStatus::Test);
    // Resume returns false once the routine has ended, and true while it goes on.
    EXPECT_FALSE(Run.Resume());
    Editor->Heard.clear();
    Type({ SDL_SCANCODE_UP });
    EXPECT_TRUE(Editor->Heard.empty());
}

// A run can start after the former one was broken off in the middle.
TEST_F(SmallEditor, CanRunAgainAfterAnAbortedRun)
{
    Start();
    // Destroys the routine while no status has ended the run, so the next run can't rely on an
    // orderly end of this one.
    Run = {};
    Editor->Deactivate();
    Editor->Activate();
    Start();
    Type({ SDL_SCANCODE_UP });
    EXPECT_EQ(Editor->Heard, "UP");
}

TEST_F(SmallEditor, GetsNoKeysWhileAMenuIsOpen)
{
    Start();
    const CMwNodRef<CGameMenu> menu = NewMenu("FrameA: Button ButtonOk");
    // The menu opens while the editor handles C, so D and E, typed in the same call, must already
    // miss the editor.
    Editor->OnKey[SInputKey("C")] = [&] { Game->ShowMenu(menu.Get(), false); };
    Type({ SDL_SCANCODE_A, SDL_SCANCODE_B, SDL_SCANCODE_C, SDL_SCANCODE_D, SDL_SCANCODE_E });
    EXPECT_EQ(Editor->Heard, "ABC");

    Editor->Heard.clear();
    // The key is still down when the menu is hidden, and the editor must not hear a press that was
    // meant for the menu.
    Key(SDL_SCANCODE_RETURN, true); // presses the focused button
    Frame();
    Game->HideMenu(menu.Get(), false);
    Frames(3);
    EXPECT_EQ(Editor->Heard, "");
    Type({ SDL_SCANCODE_UP });
    EXPECT_EQ(Editor->Heard, "UP");
}

TEST_F(SmallEditor, ItsRecordedInputsComeBackInTheirOrder)
{
    const std::filesystem::path user = Disk.Host / "user";
    const CMwNodRef<CSystemFid> map =
        CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(u"Maps\\Track.Map.Kvz");
    std::string heard;
    // The second round meets the files of the first: the user folder then holds two recordings,
    // one of them a .bak, but the folder of the map still holds one.
    for (int i = 0; i < 2; ++i) {
        Close();
        Open(EInputsReplayMode::Record);
        Editor->MapFid = map.Get();
        Start();
        for (const SDL_Scancode key : { SDL_SCANCODE_UP, SDL_SCANCODE_LEFT, SDL_SCANCODE_UP, SDL_SCANCODE_DOWN })
            Type({ key });
        heard = Editor->Heard;
        Editor->SetStatus(EEditorStatus::Quit);
        Close();
        EXPECT_EQ(FindFiles(user, "Editor").size(), size_t(i + 1));
    }
    EXPECT_EQ(heard, "UPLEFTUPDOWN");
    EXPECT_EQ(FindFiles(user, "Editor"),
              (std::vector<std::string>{ "Editor.InputsReplay.Kvz", "Editor01.InputsReplay.Kvz.bak" }));
    EXPECT_EQ(FindFiles(user / "Maps", "Track"), std::vector<std::string>{ "Track.InputsReplay.Kvz" });

    Open(EInputsReplayMode::Playback);
    EXPECT_TRUE(CGameCtnEditor::s_AreOutlineBoxesHidden);
    // Start is not used here, because it would clear the keys that the playback delivers in the
    // first three frames.
    Run = Editor->RunEditor();
    Run.Resume();
    Frames(30);
    EXPECT_EQ(Editor->Heard, heard);
    // Neither of these two ends the run, so Resume still returns true. With the playback over, the
    // next Quit does end it.
    Editor->SetStatus(EEditorStatus::Test);
    Editor->SetStatus(EEditorStatus::Quit);
    EXPECT_TRUE(Run.Resume());
    EXPECT_FALSE(CGameCtnEditor::s_AreOutlineBoxesHidden);
    EXPECT_FALSE(Input->IsPlayingBack());
    Editor->SetStatus(EEditorStatus::Quit);
    EXPECT_FALSE(Run.Resume());
    Close();
    // The flag is static and outlives the editor, so closing a playback whose routine was never
    // started must reset it, too.
    Open(EInputsReplayMode::Playback);
    Close();
    EXPECT_FALSE(CGameCtnEditor::s_AreOutlineBoxesHidden);
}

// A playback becomes a video until the user presses Escape. The user can then go on in the editor.
TEST_F(SmallEditor, APlaybackBecomesAVideo)
{
    CVideoViewport viewport;
    Game->Viewport = &viewport;
    Close();
    Open(EInputsReplayMode::Record);
    EXPECT_TRUE(viewport.ScreenShotForceRes);
    Start();
    Type({ SDL_SCANCODE_UP });
    Editor->SetStatus(EEditorStatus::Quit);
    Close();
    EXPECT_FALSE(viewport.ScreenShotForceRes);
    EXPECT_TRUE(viewport.Video.FileName.empty());

    Open(EInputsReplayMode::Playback);
    EXPECT_TRUE(viewport.Video.FileName.ends_with(u"ScreenShots\\Editor01.avi"));
    EXPECT_EQ(viewport.Video.Size, SHmsNat2(viewport.ScreenShotWidth, viewport.ScreenShotHeight));
    Run = Editor->RunEditor();
    Run.Resume();
    Frames(30);
    // The frames leave ample time for the one recorded key, yet EndCount is still 0: the video
    // stays open after the last input.
    EXPECT_EQ(viewport.FrameCount, 10u);
    EXPECT_EQ(viewport.EndCount, 0u);
    Type({ SDL_SCANCODE_ESCAPE });
    EXPECT_EQ(viewport.EndCount, 1u);
    EXPECT_EQ(Editor->GetStatus(), EEditorStatus::Running);
    Editor->Deactivate();
    EXPECT_FALSE(viewport.ScreenShotForceRes);
    // Activating the editor again must not begin another video, although it was opened for a
    // playback.
    Editor->Activate();
    Close();
    EXPECT_EQ(viewport.EndCount, 1u) << "no further video";
    // The local viewport dies with this body, before the fixture does, so the game must get the
    // other one back first.
    Game->Viewport = &Viewport;
}

TEST_F(SmallEditor, UsesTheEditorAudioBalanceWhileActive)
{
    // The fixture's editor was opened before these resources were set, so a new one is opened
    // afterwards.
    Close();
    const CMwNodRef<CGameResources> resources = new CGameResources;
    resources->AudioBalance_Editor = new CPlugAudioBalance;
    Game->SetResources(resources.Get());
    Open();
    Frames(2);
    EXPECT_EQ(Game->AudioPort->CurBalance, resources->AudioBalance_Editor);
    Close();
    Frames(2);
    EXPECT_NE(Game->AudioPort->CurBalance, resources->AudioBalance_Editor);
}

TEST_F(SmallEditor, ShowsItsLastTenNoticesForTwoSeconds)
{
    CSceneHelperDrawer drawer(5);
    drawer.SetFont(NewFont().Get());
    for (int i = 0; i < 11; ++i) Editor->Notices.Add(u"Saved", SGameEditorNotices::Green);
    // Takes a new draw set in each call, so the rows of an earlier call are not counted again.
    const auto getRows = [&] {
        const SSceneHelperDrawSet& set = drawer.TakeDrawSet();
        Editor->Notices.Draw(set);
        return set.TextTree->GetChilds();
    };
    const auto rows = getRows();
    ASSERT_EQ(rows.size(), 10u);
    // Row 0 is expected at -0.87 - 0.03 = -0.9, the bottom of the view, and row 9 at -0.87 + 0.27
    // - 0.03 = -0.63.
    for (u32 i = 0; i < 10; ++i) // a text is drawn below its point, therefore - 0.03
        EXPECT_NEAR(rows[i]->Location.Transl.y, -0.87f + 0.03f * float(i) - 0.03f, 1e-6f);
    // The notices must still show after 200 frames and be gone after 201.
    Frames(200);
    EXPECT_EQ(getRows().size(), 10u);
    Frame();
    EXPECT_EQ(getRows().size(), 0u);
}

TEST_F(SmallEditor, HidesTheSceneButForOneObject)
{
    SGameStage stage;
    Editor->GameScene = stage.Game.Get();
    const CMwNodRef<CSceneMobil> hidden = NewMobil(), kept = NewMobil();
    for (const auto& mobil : { hidden, kept }) stage.Scene->AddObject(*mobil);
    const auto isHidden = [](const CSceneMobil& mobil) { return (mobil.Item->VIdFlags & kVIdHideAlways) != 0; };
    hidden->Item->SetVIdFlags(kVIdHideAlways);
    // Hiding twice must not mix up the two kinds of hidden objects: one ShowSceneMobils still
    // brings back the stage's object, but not the one hidden beforehand.
    for (int i = 0; i < 2; ++i) {
        Editor->HideSceneMobils(kept.Get());
        EXPECT_TRUE(isHidden(*stage.Mobil) && isHidden(*hidden) && !isHidden(*kept));
    }
    Editor->ShowSceneMobils();
    EXPECT_TRUE(!isHidden(*stage.Mobil) && isHidden(*hidden) && !isHidden(*kept));
}

TEST_F(SmallEditor, TakesItsViewRectangleFromACard)
{
    const CMwNodRef<CScene2d> overlay = new CScene2d;
    overlay->OnCreate();
    overlay->GetZone()->Frustum = { true, -1.6f, -0.9f, -1, 1.6f, 0.9f, 1 };
    const CMwNodRef<CGameControlCard> card = CreateControl<CGameControlCard>();
    const CMwNodRef<CTestControl> area = CreateControl<CTestControl>();
    area->SetSize({ 3.2f, 1.8f });
    // The area spans the whole frustum, 3.2 wide and 1.8 high, so the edges 1.6 and 0.9 become 1
    // in the view rectangle.
    card->AddControl(*area, { 1.6f, 0.9f, 0 });
    overlay->AddObject(*card);
    Editor->SetViewRectFromCard(card.Get(), *overlay);
    const GmRect& rect = Editor->GetViewRect();
    for (const float edge : { -rect.XMin, -rect.YMin, rect.XMax, rect.YMax }) EXPECT_NEAR(edge, 1, 1e-5f);
}

// Recordings leave out frames without inputs. In a playback, a motion of the editor must still last as long as it did
// for the user.
TEST_F(SmallEditor, PlaybackKeepsTheTimeBetweenInputs)
{
    std::vector<float> times[2];
    for (const bool isPlayback : { false, true }) {
        Close();
        Open(isPlayback ? EInputsReplayMode::Playback : EInputsReplayMode::Record);
        for (const u32 key : { u32(SInputKey("UP")), u32(SInputKey("DOWN")) })
            Editor->OnKey[key] = [&] { times[isPlayback].push_back(Editor->Seconds); };
        Run = Editor->RunEditor();
        Run.Resume();
        Frames(3);
        if (!isPlayback) {
            Type({ SDL_SCANCODE_UP });
            // DOWN follows UP by 203 frames, 3 from Type and 200 here. The playback runs 103
            // frames in all, so its steps must make up for the frames left out.
            Frames(200);
            Type({ SDL_SCANCODE_DOWN });
            Editor->SetStatus(EEditorStatus::Quit);
        } else
            Frames(100);
        // Stops the test if a key is missing, since the comparison below reads both times.
        ASSERT_EQ(times[isPlayback].size(), 2u);
    }
    EXPECT_NEAR(times[0][1] - times[0][0], times[1][1] - times[1][0], 0.01f);
}
