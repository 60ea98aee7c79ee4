/*
 * Runs a map editor inside an application and feeds it input as a user would. SMapEditorStage puts
 * events into its port, and frames of the core let the editor handle them. CTestMapEditor turns
 * the resulting edit events into words in a log, which tests compare with what they expect. An
 * editor must be opened before input is told to it, and Close takes it down in the reverse order.
 */
#pragma once

#include "core/commands/cmd_buffer_core.h"
#include "core/members/member_path.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/map_start.h"
#include "game/cameras/editor_camera.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/input.h"
#include "game/map_editor/parts.h"
#include "input/engine.h"
#include "tests/camera_user.h"
#include "tests/map_environment.h"

#include <functional>
#include <gtest/gtest.h>
#include <map>

// A map editor that leaves the map as it is when its user places, removes or undoes something, and only notes this in
// `Log`. Functions such as PlaceBlock and Sweep still change the map.
class CTestMapEditor : public CGameCtnEditorCommon {
public:
    explicit CTestMapEditor(EMapEditor kind = EMapEditor::Free, u8 features = kOffZoneFeature)
        : CGameCtnEditorCommon(kind, features)
    {
    }

    void HandleEditEvent(SGameCtnEditEvent& event) override
    {
        // The words follow the order of these calls, not the order in which things happened: an
        // event that both moves the cursor and places gives "move,place,".
        Note("move", event.MovesCursor), Note("raise", event.RaisesCursor), Note("lower", event.LowersCursor);
        Note("turn", event.TurnsByQuarter), Note("fine turn", event.TurnsSlightly);
        Note("place", event.Places), Note("delete", event.Deletes), Note("pivot", event.TakesNextPivot);
        Last = event;
        if (!Cursor) return;
        // The cursor does follow the event, so that the next event starts from the new place.
        // Without a cursor, the event is just noted and kept in `Last`.
        GetCursor()->Place = event.CursorTo;
        LastCursorCoord = event.CursorTo.Coord;
    }
    void AutoSave() override { Note("save"); }
    void UndoRedo(bool isUndo) override { Note(isUndo ? "undo" : "redo"); }

    std::string TakeLog() { return std::exchange(Log, {}); }

    std::string Log;
    SGameCtnEditEvent Last;
    // Functions that make parts of the editor in place of the usual ones, by the class id of the part.
    std::map<u32, std::function<CMwNodRef<CMwNod>()>> Parts;

protected:
    CMwNodRef<CMwNod> CreatePart(u32 classId) const override
    {
        const auto part = Parts.find(classId);
        return part == Parts.end() ? CGameCtnEditorCommon::CreatePart(classId) : part->second();
    }

private:
    void Note(const char* what, bool isAsked = true)
    {
        if (isAsked) (Log += what) += ',';
    }
};

// The editor of a map, as the application lets it run. The test is its user.
struct SMapEditorStage {
    class CPort : public CInputPortNull {
    public:
        void Tell(const SInputValue& value) { EventStore.AddEvent(value, GetEventTime()); }
    };

    explicit SMapEditorStage(const GmNat3& size = { 8, 16, 8 }, u32 baseHeight = 1)
    {
        // With a fixed step, time depends on the number of frames and not on the speed of the
        // machine.
        Core->SetFixedStep(true, 10);
        Port->Init(nullptr);
        Engines.RegisterEngine(std::make_unique<CInputEngine>()).Port = Port.Get();
        Port->Mouse = Mouse.Get();
        App->InputPort = Port.Get();
        App->Start();
        CurrentGame().Catalog = Environment.Catalog.Get();
        Environment.SetSize(size);
        // SetSize has just put BaseHeight to 1, so the argument must be written after it.
        Environment.Decoration->DecoSize->BaseHeight = baseHeight;
        Map = Environment.NewMap();
        SetCurrentChallengeForEditor(*App, *Map);
        Open(new CTestMapEditor);
    }
    ~SMapEditorStage()
    {
        // The editor goes first, while its application and its map are still there.
        Close();
        App->SetChallenge(nullptr);
        App->Shutdown();
    }

    // Replaces the editor that is open, if there is one. The default setup comes from the new
    // editor itself, and is asked for after InitEditor.
    void Open(CMwNodRef<CTestMapEditor> editor, std::optional<SGameCtnEditorSetup> setup = {})
    {
        Close();
        Editor = editor;
        Editor->InitEditor(*App);
        Editor->StartEditing(setup ? *setup : Editor->GetDefaultSetup());
        Editor->Activate();
        Start();
    }
    void Close()
    {
        // The suspended routine belongs to the editor and still refers to it, so it is dropped
        // before the editor. Closing twice does no harm, because the second call finds no editor
        // and returns.
        EditorRun = {};
        if (!Editor) return;
        Editor->Deactivate();
        Editor->UninitEditor();
        Editor = {};
    }
    void Start()
    {
        EditorRun = Editor->RunEditor();
        // Resume brings the routine to its first wait. What the editor notes during the two frames
        // after that is thrown away, so that tests see just what they cause themselves.
        EditorRun.Resume();
        Frames(2);
        Editor->TakeLog();
    }
    void Frame() { Core->Frame(); }
    void Frames(u32 count)
    {
        while (count--) Core->Frame();
    }
    // The event is merely stored in the port, with the port's current time. A test that uses Tell
    // has to run frames itself, while Do runs two.
    void Tell(const SInputDesc* input, bool isPressed = true) { Port->Tell({ input, isPressed }); }
    void Tell(EMapAction action, bool isPressed = true) { Tell(GetInput(action), isPressed); }
    std::string Do(std::initializer_list<SInputValue> events)
    {
        // Drops earlier entries, so that the returned log covers these events alone. All of them
        // are stored before the first frame runs.
        Editor->TakeLog();
        for (const SInputValue& event : events) Port->Tell(event);
        Frames(2);
        return Editor->TakeLog();
    }
    void Click(const char* button) // runs a command of the editor, such as "ButtonUndoOnClick", as its buttons do
    {
        SMwMemberPath path;
        // The path is resolved on the editor object, so a wrong name fails here and not in the
        // call below.
        EXPECT_EQ(path.SetFromText(*Editor, button), 0u) << button;
        EXPECT_EQ(Editor->ParamSetByPath(path, nullptr), kParamDone) << button;
    }
    GmNat3 GetCell() const { return Editor->GetCursor()->Place.Coord; }

    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    CMwEngineMain Engines;
    SMapEnvironment Environment;
    const CMwNodRef<CPort> Port = new CPort;
    // The mouse is made with *Port, so `Port` must stay declared above it.
    const CMwNodRef<CInputDeviceMouse> Mouse = new SCameraUserStage::CMouse(*Port);
    const CMwNodRef<CGameCtnApp> App = new CGameCtnApp;
    CMwNodRef<CGameCtnChallenge> Map;
    CMwNodRef<CTestMapEditor> Editor;
    CMwRoutineOf<EEditorStatus> EditorRun;
};
