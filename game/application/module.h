#pragma once

#include "core/camera_keys.h"
#include "game/nod.h"

class CGameCtnApp;
class CGamePlayerCameraSet;

// The base classes of editors and playgrounds, between which CGameSwitcher switches. Only one of the two runs at a
// time, but the application may keep the other one. CGameSwitcher calls UninitEditor before it releases an editor, and
// Clear before it releases a playground.

// The base of CGameCtnEditor.
class CGameEditorModule : public CMwNod {
public:
    virtual void InitEditor(CGameCtnApp& app) = 0;
    virtual void Activate() = 0;
    virtual void Suspend() = 0;
    virtual void Resume() = 0;
    virtual void Deactivate() = 0; // may also be called without Activate before it
    virtual void UninitEditor() = 0;

    virtual bool ShowsSceneFx() const { return false; }
    // Where the user begins to drive in an editor, such as for a test, and the camera of the editor.
    struct SDriveStart {
        GmIso4 Location;
        SCameraDesc Camera;
    };
    virtual bool GetDriveStart(SDriveStart*) const { return false; }

    enum class EMapEditor : u32 { None, Common, Free, Puzzle, Simple };
    virtual EMapEditor GetMapEditor() const { return EMapEditor::None; }
    virtual void OnValidationChanged() {} // called when the map may have got or lost its validation
    // Called by SaveEditorChallenge when it has saved the map. Takes the picture of the map, and saves that as well.
    virtual void OnMapSaved() {}
};

// The base of CGamePlayground.
class CGamePlaygroundModule : public CGameNod {
public:
    struct SStart {
        GmIso4 Location;
        SCameraDesc Camera;
        bool IsCameraOfEditor = false;
    };

    virtual void SetContext(CGameCtnApp& app) = 0;
    virtual void Begin(const SStart& start) = 0;
    virtual void Pause() = 0;
    virtual void Resume() = 0;
    virtual void End() = 0;
    virtual void Clear() = 0;
    virtual void RequestQuit() {} // asks the playground to end the game

    virtual CGamePlayerCameraSet* GetCameraSet() const { return nullptr; }

    // The player's input and interface settings, which can change during the game.
    virtual bool IsPlayedByMouse() const { return true; } // true: menus offer mouse settings; false: gamepad settings
    virtual void OnInputSettingsChanged() {}
    virtual void OnInterfaceSettingsChanged() {}
};
