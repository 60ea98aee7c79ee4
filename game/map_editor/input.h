#pragma once

#include "game/map_editor/actions.h"
#include "game/map_editor/edit_event.h"
#include "game/map_editor/modes.h"

#include <optional>

class CGameCtnEditorCommon;

// Handles the user's inputs: asks the cursor to move and to place, changes modes and models, turns the camera, and
// leaves the editor.
class CMapEditorInput {
public:
    explicit CMapEditorInput(CGameCtnEditorCommon& editor) : m_Editor(editor) {}

    bool OnEvent(const SInputValue& event); // returns true if the event was meant for the editor
    void RepeatHeldKeys();                  // repeats keys that are held; to be called in each frame
    void ReleaseHeldInputs();               // counts all that is held down as released
    void ReleasePlaceAndDeleteKeys() { IsPlaceKeyHeld = IsDeleteKeyHeld = false; }
    void PassHeldButtonsToCamera(); // when free look begins: tells the camera which mouse buttons are held already
    void EndCameraDrags();
    SGameCtnEditEvent NewEvent() const; // returns an event that leaves the cursor where it is, and asks for nothing yet

    // What counts as held down: the keys that place and delete, and the mouse buttons.
    bool IsPlaceKeyHeld = false, IsDeleteKeyHeld = false;
    bool IsLeftButtonDown = false, IsRightButtonDown = false;

private:
    // Ignored: the input event was not meant for the editor. Over: it was, and HandleEditEvent is not called for it.
    enum class EOutcome { Ignored, Done, Over };
    struct SCall {
        EMapAction Action;
        SInputValue InputEvent;
        SGameCtnEditEvent Event;

        bool IsPressed() const { return InputEvent.Value != 0; }
    };
    struct SActionRow;
    struct SPlaceModeAction;
    static const SActionRow s_ActionRows[];
    static const SPlaceModeAction s_PlaceModeActions[];

    u32 GetTime() const;
    bool IsDown(EMapAction action) const;

    bool IsPartOfShortcut(EMapAction action) const;
    bool HandlePlaceModeAction(SCall& call);
    EOutcome StartTest();
    void StartKeyRepeat(EMapAction key);
    void StopKeyRepeat();
    bool PassToTools(const SInputValue& event);
    bool PassToCameras(const SInputValue& event) const;

    // The mouse.
    EOutcome OnMouseMoveOrButton(SCall& call);
    EOutcome OnLeftPress(SCall& call);
    EOutcome OnRightPress(SCall& call);
    void UpdatePick(SGameCtnEditEvent& event);
    void TakePickedModel(SGameCtnEditEvent& event) const;
    void CentreOnPick() const;

    // Actions.
    EOutcome MoveCursor(SCall& call);
    EOutcome MoveByStick(SCall& call);
    EOutcome ChangeLevelByWheel(SCall& call);
    EOutcome ChangeLevel(SCall& call);
    EOutcome TurnQuarter(SCall& call);
    EOutcome TurnSlightly(SCall& call);
    EOutcome OnPlaceKey(SCall& call);
    EOutcome OnDeleteKey(SCall& call);
    EOutcome TakeNextPivot(SCall& call);
    EOutcome ResetRotation(SCall& call);
    EOutcome EnterTestModeOrStartTest(SCall& call);
    EOutcome TurnCamera(SCall& call);
    EOutcome TiltCamera(SCall& call);
    EOutcome TurnOrTiltCameraByStick(SCall& call);
    EOutcome AskWhetherToSweep(SCall& call);
    EOutcome QuitOrLeaveTestMode(SCall& call);
    EOutcome Validate(SCall& call);
    EOutcome Save(SCall& call);
    EOutcome LoadSolution(SCall& call);
    EOutcome UseInventory(SCall& call);
    EOutcome SwitchEditModeWhileHeld(SCall& call);
    EOutcome UndoOrRedo(SCall& call);
    EOutcome DoNothing(SCall&) { return EOutcome::Done; }
    template <void (*Tool)(CGameCtnEditorCommon&)> EOutcome Use(SCall& call)
    {
        if (call.IsPressed()) Tool(m_Editor);
        return EOutcome::Done;
    }

    // moves the cursor of `event` by one step; `key` is an EMapAction, from CursorUp to CursorLeft
    void Step(SGameCtnEditEvent& event, u32 key);
    void TiltItem(SGameCtnEditEvent& event, u32 key) const;
    bool IsLevelFixed() const;
    void LeaveEditMode(EEditMode mode);

    CGameCtnEditorCommon& m_Editor;
    std::array<bool, 6> m_HeldRepeatingKeys = {}; // which of the repeating keys are held
    std::optional<u32> m_RepeatWaitStart;         // when the wait for the next repeat of a held key began
    bool m_IsRepeating = false;
    std::optional<u32> m_LeftClickTime; // the time of a click that may become a double click
    std::array<float, 4> m_Sticks = {};
    // A held key has begun m_HeldMode. When the key is released, m_FormerMode follows.
    EEditMode m_HeldMode = {}, m_FormerMode = {};
};
