#pragma once

#include "input/desc.h"

class CInputPort;
class SInputActionMap;

// What keys, pads and buttons do in the map editor. The names and usual keys of the actions stand in actions.cpp, and
// what the actions do in input.cpp.
enum class EMapAction : u32 {
    CursorUp,
    CursorRight,
    CursorDown,
    CursorLeft,
    CursorMoveH,
    CursorMoveV,
    CursorMoveY,
    CursorRaise,
    CursorLower,
    CursorTurnCW,
    CursorTurnCCW,
    CursorTurnCWSlightly,
    CursorTurnCCWSlightly,
    CursorPlace,
    CursorDelete,
    ChangePivotIndex,
    ResetObjectRotation,
    SwitchToRaceMode,
    CameraTurnCW,
    CameraTurnCCW,
    CameraCenter,
    CameraUp,
    CameraDown,
    CameraTurn,
    CameraRaise,
    BlockSelect,
    Sweep,
    SuperSweep,
    Menu,
    Help,
    SwitchGrid,
    SetChallengeType,
    SetObjectives,
    Validate,
    SaveChallenge,
    LoadChallenge,
    GoToTopLevel,
    BlockViewer,
    BlockAdd,
    BlockSub,
    ChooseBlockText,
    ChooseBlockSkin,
    StepBack,
    ChooseIconX,
    ChooseIcon1,
    ChooseIcon2,
    ChooseIcon3,
    ChooseIcon4,
    ChooseIcon5,
    ChooseIcon6,
    ChooseIcon7,
    ChooseIcon8,
    ChooseIcon9,
    ChooseIcon10,
    PreviousIconDir,
    NextIconDir,
    ModeTerraforming,
    ModeBlocks,
    ModeSkins,
    ModeTest,
    ModeObjects,
    ModePlugins,
    ModeMacroBlocks,
    ModeCards,
    ModeBlockProperties,
    ModeAction,
    ModeDecals,
    ModeTraffic,
    ModeCopyPaste,
    ModeOffZone,
    DecalRotateMode,
    ToggleFreeLook,
    SelectMode,
    UndergroundMode = 74,
    EraserMode,
    SkinMode,
    Undo = 80,
    Redo,
    HideNonEditedBlocks,
    EditMapType,
    DebutTest,
    Count,
};

// The inputs of the actions outlive the editors, because events refer to them by their address.
const SInputDesc* GetInput(EMapAction action);      // null for a number that no action has
EMapAction FindMapAction(const SInputDesc* input);  // returns Count if `input` is none of the map editor's actions
EMapAction FindMapAction(const SInputValue& event); // also finds Undo and Redo by Ctrl+Z and Ctrl+Y
bool HasLetterKey(EMapAction action);

// Binds the editor's actions to their default keys and buttons.
SInputActionMap* CreateMapActionMap(CInputPort& port, bool isSimple);
