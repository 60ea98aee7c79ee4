/*
 * Checks the switcher by the calls that it makes. The recording editor and playground append a
 * phrase for each call to one log, which their application owns, and the tests compare the whole
 * text, so that a missing, extra or misplaced call fails. The fixture's Switch empties the log
 * first, so its result covers a single switch. Other tests look at undo steps, sounds, the pause
 * flag and start positions, and the last one uses a plain application without these modules.
 */
#include "game/application/switcher.h"

#include "audio/port.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/undo_stack.h"
#include "game/application/module.h"
#include "game/clips/clip_viewer.h"
#include "game/map/document/challenge.h"
#include "game/resources.h"
#include "tests/application.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>
#include <limits>

namespace {

using enum CGameSwitcher::EMode;

// Log refers to the application's string, so the editor must not be used after that application is
// gone.
class CRecordingEditor : public CGameEditorModule {
public:
    explicit CRecordingEditor(std::string& log) : Log(log) {}
    void InitEditor(CGameCtnApp&) override { Log += "editor made,"; }
    void Activate() override { Log += "editor starts,"; }
    void Suspend() override { Log += "editor pauses,"; }
    void Resume() override { Log += "editor resumes,"; }
    void Deactivate() override { Log += "editor stops,"; }
    void UninitEditor() override { Log += "editor left,"; }
    // Returns true each time, so every drive that begins while this editor exists gets its
    // position and camera from here.
    bool GetDriveStart(SDriveStart* driveStart) const override
    {
        driveStart->Location.Transl = driveStart->Camera.Location.Transl = Position;
        return true;
    }

    EMapEditor GetMapEditor() const override { return Kind; }

    std::string& Log;
    GmVec3 Position{ 1, 2, 3 };
    EMapEditor Kind = EMapEditor::None;
};

// Keeps the values of the latest Begin, so that a test can see what the switcher passed on.
class CRecordingPlayground : public CGamePlaygroundModule {
public:
    explicit CRecordingPlayground(std::string& log) : Log(log) {}
    void SetContext(CGameCtnApp&) override { Log += "game made,"; }
    void Begin(const SStart& start) override
    {
        Log += "game starts,";
        Start = start;
    }
    void Pause() override { Log += "game pauses,"; }
    void Resume() override { Log += "game resumes,"; }
    void End() override { Log += "game stops,"; }
    void Clear() override { Log += "game left,"; }

    std::string& Log;
    SStart Start;
};

// Creates modules that note which functions are called.
class CModularApp : public CGameCtnApp {
public:
    CModularApp() { Switcher = new CGameSwitcher(*this); }
    // The switcher must go while Log still exists: its destructor calls LeaveModules, and the
    // modules then write their last phrases.
    ~CModularApp() override { Switcher = {}; }
    CMwNodRef<CGameEditorModule> CreateEditorModule(u32) override { return new CRecordingEditor(Log); }
    CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() override { return new CRecordingPlayground(Log); }

    std::string Log;
};

struct Switcher : testing::Test {
    std::string Switch(CGameSwitcher::EMode mode)
    {
        App->Log.clear();
        App->Switcher->SwitchModule(mode);
        // Fails if the switcher falls back to another mode, so use Switch just for modes that can
        // be entered.
        EXPECT_EQ(Member<u32>(*App->Switcher, "Mode"), u32(mode));
        return App->Log;
    }

    SGameProgram Program;
    // Declared after Program, so the application is destroyed before it.
    const CMwNodRef<CModularApp> App = new CModularApp;
};

} // namespace

TEST_F(Switcher, StopsTheFormerModuleAndStartsTheNext)
{
    EXPECT_EQ(Switch(Editor), "editor made,editor starts,");
    // The mode is the same and modules are not kept, so the switch returns early.
    EXPECT_EQ(Switch(Editor), "");
    // There is no "editor left": the editor waits behind the test drive.
    EXPECT_EQ(Switch(Playground), "editor stops,game made,game starts,");
    // The waiting editor is told to stop again, since every real switch does so. The game stops
    // but is not left.
    EXPECT_EQ(Switch(PlaygroundInEditor), "editor stops,game stops,");
    EXPECT_TRUE(App->ClipViewer);
    // No "game made" here: the playground that was spared for the clip starts again.
    EXPECT_EQ(Switch(Playground), "editor stops,game starts,");
    EXPECT_FALSE(App->ClipViewer);
    // Now the playground is destroyed, while the editor that waited is started without being made
    // anew.
    EXPECT_EQ(Switch(Editor), "editor stops,game stops,game left,editor starts,");
    EXPECT_FALSE(App->CurrentPlayground);
    // Replay is not a test drive, so this time the editor is destroyed.
    EXPECT_EQ(Switch(Replay), "editor stops,editor left,");
    EXPECT_EQ(Switch(None), "");
}

TEST_F(Switcher, KeepsEditorAndPlaygroundAfterResetModules)
{
    App->ResetModules();
    EXPECT_EQ(App->Log, "editor made,game made,");
    // The first pass comes from None, the second from Editor. The second gets past the early
    // return because the modules are kept, and restarts the editor.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(Switch(Editor), "editor stops,editor starts,");
    EXPECT_EQ(Switch(Playground), "editor stops,game starts,");
    // In contrast to the test above, "game left" is missing: a kept playground is ended but not
    // destroyed.
    EXPECT_EQ(Switch(Editor), "editor stops,game stops,editor starts,");
    App->Log.clear();
    App->Switcher->LeaveModules();
    // LeaveModules ignores the keeping and removes both. The mode is Editor, yet the playground is
    // still paused and ended before it is cleared.
    EXPECT_EQ(App->Log, "editor stops,editor left,game pauses,game stops,game left,");
    EXPECT_FALSE(App->Editor);
}

TEST_F(Switcher, PuzzlesBeginWithoutStepsToUndo)
{
    using enum CGameEditorModule::EMapEditor;
    const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
    map->OnCreate();
    App->SetChallenge(map.Get());
    const struct {
        CGameEditorModule::EMapEditor Kind;
        // Each row depends on the one before it. Simple follows Free, so the steps stay; Puzzle
        // drops them on entering, and the last Free drops them because it replaces Puzzle.
        bool KeepsSteps;
    } editors[] = { { Free, true }, { Simple, true }, { Puzzle, false }, { Free, false } };
    for (const auto& [kind, keepsSteps] : editors) {
        for (int i = 0; i < 2; ++i) ASSERT_TRUE(App->UndoStack->PushState());
        const CMwNodRef<CRecordingEditor> editor = new CRecordingEditor(App->Log);
        // The kind must be set before SetEditor, which asks for it to decide about the steps.
        editor->Kind = kind;
        App->Switcher->SetEditor(editor.Get());
        EXPECT_EQ(App->UndoStack->CanUndo(), keepsSteps);
    }
    App->SetChallenge(nullptr);
}

TEST_F(Switcher, TestDrivesBeginAndEndWithASound)
{
    struct CPort : CAudioPortNull {
        std::unique_ptr<CAudioVoice> CreateVoice(CAudioSound& sound) override
        {
            // Noted by address, which is why each sound below gets an object of its own.
            Heard.push_back(sound.PlugSound.Get());
            return CAudioPortNull::CreateVoice(sound);
        }
        std::vector<const CPlugSound*> Heard;
    };
    const CMwNodRef<CPort> port = new CPort;
    App->AudioPort = port.Get();
    const CMwNodRef<CGameResources> resources = new CGameResources;
    for (const u32 sound : { kSoundZoomEditorToRace, kSoundZoomRaceToEditor })
        resources->Sounds[sound] = new CPlugSound;
    App->Resources = resources;
    Switch(Editor);
    // Coming from None, the editor opens without a zoom sound.
    EXPECT_TRUE(port->Heard.empty());
    Switch(Playground);
    EXPECT_EQ(port->Heard, std::vector<const CPlugSound*>{ resources->Sounds[kSoundZoomEditorToRace].Get() });
    Switch(Editor);
    ASSERT_EQ(port->Heard.size(), 2u);
    EXPECT_EQ(port->Heard[1], resources->Sounds[kSoundZoomRaceToEditor].Get());
    // Leaving Editor for None destroys the editor, so the next drive is no test drive and the
    // count stays at 2.
    Switch(None);
    Switch(Playground);
    EXPECT_EQ(port->Heard.size(), 2u) << "no editor";
}

TEST_F(Switcher, PausesTheModuleThatRuns)
{
    // In mode None the flag is set although there is no module to tell, hence the empty log.
    App->Switcher->Pause();
    EXPECT_TRUE(Member<bool>(*App->Switcher, "IsPaused"));
    EXPECT_EQ(App->Log, "");
    for (const auto& [mode, calls] :
         { std::pair(Editor, "editor pauses,editor resumes,"), { Playground, "game pauses,game resumes," } }) {
        Switch(mode);
        // In the first pass this shows that a switch ends the pause that was set above.
        EXPECT_FALSE(App->Switcher->GetIsPaused());
        // Drops the phrases of the switch itself, so that just the pause and the resume are
        // compared.
        App->Log.clear();
        App->Switcher->Pause();
        App->Switcher->Resume();
        EXPECT_EQ(App->Log, calls);
    }
}

// The second position lies 200000 away, beyond the limit of 100000, and the third has no valid
// length; both are replaced by the point near the map.
TEST_F(Switcher, PlayersStartWhereTheEditorLooks)
{
    constexpr float kNowhere = std::numeric_limits<float>::quiet_NaN();
    const struct {
        GmVec3 Editor, Start;
    } cases[] = {
        { { 5, 6, 7 }, { 5, 6, 7 } },
        { { 0, 0, 200000 }, { -100, 100, -100 } },
        { { 0, kNowhere, 0 }, { -100, 100, -100 } },
    };
    for (const auto& [editor, start] : cases) {
        Switch(Editor);
        // Set after the editor exists and before the drive, as the switcher reads the position
        // when it leaves the editor.
        static_cast<CRecordingEditor*>(App->Editor.Nod())->Position = editor;
        Switch(Playground);
        // This refers into the present playground, which the next switch to the editor destroys.
        const auto& values = static_cast<CRecordingPlayground*>(App->CurrentPlayground.Nod())->Start;
        EXPECT_EQ(values.Location.Transl, start);
        EXPECT_TRUE(values.IsCameraOfEditor);
    }
}

// CGameCtnApp by itself has no editor and no menus: the classes that derive from it add them.
TEST(PlainApplication, HasNoEditorAndNoMenus)
{
    const CMwNodRef<CGameCtnApp> app = new CGameCtnApp;
    app->Switcher = new CGameSwitcher(*app);
    app->Switcher->SwitchModule(Editor);
    // The mode was Editor for a moment, then fell back because this application creates no editor.
    EXPECT_EQ(app->Switcher->GetMode(), None);
    app->Switcher->SwitchModule(Playground);
    EXPECT_EQ(app->Switcher->GetMode(), Playground);
    EXPECT_TRUE(app->CurrentPlayground) << "any game can be played";

    EXPECT_EQ(app->GetMapSceneValue(), 8u);
    EXPECT_EQ(app->GetMapSceneValue2(), 0u);
    EXPECT_TRUE(app->OffersMapsOfAllKinds());
    bool isOffline = false;
    // A single Resume has to be enough: if the dialog waited for a later frame, isOffline would
    // stay false and the check below would fail.
    [](CGameCtnApp& app, bool& isOffline) -> CMwRoutine {
        isOffline = (co_await app.DialogRegisterAccountChoice(true)).StaysOffline;
    }(*app, isOffline)
                                                 .Resume();
    EXPECT_TRUE(isOffline);
}
