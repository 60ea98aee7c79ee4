/*
 * Runs the cut scene editor inside a real game program, with a screen and dialogs built in code.
 * The constructor starts the game and loads the map; `Open` then creates an editor and starts its
 * routine, which moves on by one step with each `Frame`. Tests act through `Do`, which writes
 * commands to the editor, and through `Answer`, which presses a button of the current dialog.
 * `Close` ends the editor and may be called at any time, since `Open` and the destructor call it
 * too.
 */
#pragma once

#include "control/editors/time_line.h"
#include "control/frame.h"
#include "control/lists/list_card.h"
#include "control/lookup.h"
#include "control/quad.h"
#include "control/values/enum.h"
#include "game/application/maps/map_start.h"
#include "game/application/media_context.h"
#include "game/cards/card.h"
#include "game/clips/tracker_context.h"
#include "game/media_tracker/editor.h"
#include "game/menus/load_progress.h"
#include "game/replays/race_ghost.h"
#include "game/resources.h"
#include "scene/scene2d.h"
#include "tests/application.h"
#include "tests/members.h"
#include "tests/menus.h"
#include "tests/played_clip.h"
#include "tests/staged_map.h"

// The editor of cut scenes in a running application, which has loaded a map of 8 x 16 x 8 cells. The test is its user.
struct SMediaTrackerStage : SGameProgram {
    SMediaTrackerStage()
    {
        SetDevicesAndConfig(*Game);
        Game->LoadProgress->Overlay = NewScene<CScene2d>();
        Game->GlobalCatalog->Chapters.push_back(Environment.Chapter);
        Game->SetResources(CMwNodRef<CGameResources>(new CGameResources).Get());
        CSystemFid& file = Environment.Files->GetDataFolder()->AddFid(u"Tracker.Scene2d.Kvz");
        // The screen is attached to a file entry, and the resources refer to this entry, so the
        // editor and `Find` work on the same controls.
        file.AttachNod(*Screen);
        Game->Resources->ZizuzUzevedaInterfaceFid.Fid = &file;
        Game->Start();
        Game->BasicDialogs->Dialogs = NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk\n"
                                              "FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo\n"
                                              "FrameDialogSaveAs: Label LabelMessage, Button ButtonSave");
        Frames(20); // the game takes no input until its window has had the focus for 150 ms
        // Loading is a routine too: each `Resume` does one step, and the game needs a frame
        // between the steps. The base class's `Frame` is enough, as no editor is open yet.
        CMwRoutine start = StartChallengeMinimal(*Game, Map, false);
        while (start.Resume()) SGameProgram::Frame();
    }
    ~SMediaTrackerStage()
    {
        // The editor goes first, while its game and map are still there; the map is unloaded
        // before the game shuts down.
        Close();
        Game->UnloadChallenge();
        Game->Shutdown();
    }

    // Opens the editor. `choose` tells the editor's context which cut scenes the user edits. Without `choose`, the user
    // edits `Clip`, which belongs to no map, and can also edit the script of `Clip`.
    void Open(const std::function<void(CGameCtnZizuzUzevedaContext&)>& choose = {})
    {
        // An editor left open by an earlier call is ended first, so a test can open several in
        // turn.
        Close();
        const CMwNodRef<CGameCtnZizuzUzevedaContext> context = CreateZizuzUzevedaContext(*Game);
        // The cast to void gives both branches the same type, since `choose` returns nothing.
        choose ? choose(*context) : void(context->ClipOutsideMap = Clip);
        Editor = new CGameCtnZizuzUzeveda;
        Editor->SetContext(context.Get());
        Editor->InitEditor(*Game);
        Editor->Activate();
        EditorRun = Editor->RunEditor();
        // `RunEditor` only returns the routine; this frame gives it its first step before the test
        // goes on.
        Frame();
    }
    void Close()
    {
        // The routine belongs to a run of this editor, so it is dropped before the editor is taken
        // down. The calls below then undo `Activate` and `InitEditor` in reverse order.
        EditorRun = {};
        if (!Editor) return;
        Editor->Deactivate();
        Editor->UninitEditor();
        Editor = {};
    }
    // Hides the `Frame` of the base class, so that the editor takes its step before the game does.
    // The routine may be empty, as it is during the constructor.
    void Frame()
    {
        EditorRun.Resume();
        SGameProgram::Frame();
    }
    void Frames(u32 count)
    {
        while (count-- > 0) Frame();
    }
    // Writes all commands before a single frame runs, so the editor meets them together. Commands
    // that must act one after another need separate calls.
    void Do(std::initializer_list<const char*> commands)
    {
        for (const char* const command : commands) Set(command);
        Frame();
    }
    void Set(const char* action) { WriteMember(*Editor, action, static_cast<CMwNod*>(nullptr)); }
    void Answer(const char* button)
    {
        CControlBase* const control = FindControlByName(Game->BasicDialogs->Dialogs->GetCurrentFrame(), button);
        // A failed assertion leaves just this function, not the test, but it keeps the null
        // pointer from being used.
        ASSERT_TRUE(control) << button;
        control->OnAction();
        // The click alone runs no frame; these frames let the routine that waits for the dialog go
        // on.
        Frames(3);
    }

    // Adds a block on a new track of `Clip`. `MakeClip` wraps the block in a clip of its own,
    // whose first track is then handed to `Clip`. The returned reference stays valid after the
    // local one is gone, because the track holds the block.
    template <class Block> Block& Add(float start, float end)
    {
        const CMwNodRef<Block> block = new Block;
        block->OnCreate();
        block->SetStart(start);
        block->SetEnd(end);
        Clip->AddTrack(MakeClip(*block)->Tracks[0].Get());
        return *block;
    }
    static CMwNodRef<CGameCtnGhost> NewGhost()
    {
        const CMwNodRef<CGameCtnGhost> ghost = new CGameCtnGhost;
        ghost->Driver.Nickname = u"Ann";
        ghost->EditSamples().Period = 100;
        // A hundred samples of 40 zero bytes, 100 apart, put the last one 99 * 100 = 9900 after
        // the first.
        for (u32 i = 0; i < 100; ++i) ghost->EditSamples().Add(std::vector<u8>(40));
        return ghost;
    }

    // Builds the tree of controls under the names by which they are looked up. It is static
    // because it fills the member `Screen` before the constructor's body runs.
    static CMwNodRef<CScene2d> MakeScreen()
    {
        const auto screen = NewScene<CScene2d>();
        const auto root = CreateControl<CControlFrame>();
        root->Id = CMwId("InterfaceRoot");
        const auto add = [](CControlContainer& container, const char* id, CMwNodRef<CControlBase> control) {
            control->Id = CMwId(id);
            container.AddControl(*control);
            return control;
        };
        const auto addFrame = [&](const char* id) -> CControlContainer& {
            // The frame outlives its local reference because `root` now holds it.
            return static_cast<CControlContainer&>(*add(*root, id, CreateControl<CControlFrame>().Get()));
        };
        const auto view = CreateControl<CGameControlCard>();
        const auto area = CreateControl<CControlQuad>();
        area->SetSize({ 1, 1 });
        view->AddControl(*area);
        add(*root, "QuadDrawRect", view.Get());
        add(addFrame("FrameTimeLine"), "TimeLine2", CreateControl<CControlTimeLine2>().Get());
        CControlContainer& textFrame = addFrame("FrameBlockText");
        const auto key = add(textFrame, "FrameKey", CreateControl<CControlFrame>().Get());
        add(static_cast<CControlContainer&>(*key), "EntryRot", CreateControl(ClassIdOf<CControlEntry>));
        add(addFrame("FrameBlockCamFxTracking"), "EntryMinDist", CreateControl(ClassIdOf<CControlEntry>));
        CControlContainer& colors = addFrame("FrameBlockFxColors");
        for (const char* const name : { "FrameBlockFxColorsNearZ", "FrameBlockFxColorsFarZ" })
            add(colors, name, CreateControl<CControlFrame>().Get());
        add(colors, "EnumZMode", CreateControl(ClassIdOf<CControlEnum>));
        const CMwNodRef<CControlListCard> clips = CreateControl<CControlListCard>();
        const CMwNodRef<CControlFrame> row = CreateControl<CControlFrame>();
        add(*row, "EntryName", CreateControl(ClassIdOf<CControlEntry>));
        // The row is a model for the cards of a list and not a control on the screen itself. The
        // list of tracks below uses the same row.
        clips->CardsModels.emplace_back(row.Get());
        CControlContainer& clipList = addFrame("FrameClipList");
        add(clipList, "ListCardClip", clips.Get());
        add(clipList, "ButtonTriggerMode", CreateControl(ClassIdOf<CControlButton>));
        add(addFrame("FrameClipGroupInfo"), "ButtonPreviewClipGroup", CreateControl(ClassIdOf<CControlButton>));
        add(addFrame("FrameTrackListButtons"), "ButtonRecordGhost", CreateControl(ClassIdOf<CControlButton>));
        const CMwNodRef<CControlListCard> tracks = CreateControl<CControlListCard>();
        tracks->CardsModels.emplace_back(row.Get());
        add(addFrame("FrameTrackList"), "ListCardTrack", tracks.Get());
        add(addFrame("FrameClipInfo"), "EnumClipTriggerCond", CreateControl(ClassIdOf<CControlEnum>));
        add(addFrame("FrameGeneral"), "ButtonComputeShadows", CreateControl(ClassIdOf<CControlButton>));
        CControlContainer& editing = addFrame("FrameEditing");
        for (const char* const name : { "ButtonInsertKey", "ButtonRemoveKey" })
            add(editing, name, CreateControl(ClassIdOf<CControlButton>));
        screen->AddObject(*root);
        return screen;
    }
    // Searches the editor's own screen; the buttons of dialogs are in another tree, which `Answer`
    // searches.
    CControlBase* Find(const char* control) const
    {
        return FindControlByName(static_cast<CControlBase*>(Screen->GetInterfaceRoot()), control);
    }

    // Members are made in this order, and `Map` is made by `Environment`, so `Environment` must
    // stay before it. `Editor` and `EditorRun` come last and are therefore destroyed before the
    // game.
    SStagedEnvironment Environment;
    const CMwNodRef<CScene2d> Screen = MakeScreen();
    const CMwNodRef<CGameCtnApp> Game = new CGameCtnApp;
    const CMwNodRef<CGameCtnChallenge> Map = Environment.NewMap();
    const CMwNodRef<CGameCtnMediaClip> Clip = new CGameCtnMediaClip;
    CMwNodRef<CGameCtnZizuzUzeveda> Editor;
    CMwRoutineOf<EEditorStatus> EditorRun;
};
