#pragma once

#include "core/camera_keys.h"
#include "game/nod.h"

class CGameCtnApp;
class CGamePlayerCameraSet;

// What the application lets run, one at a time, as its switcher sees it. It stays in the application while another one
// runs; only the last call of each takes it apart.

// CGameCtnEditor is one.
class CGameEditorModule : public CMwNod {
public:
    virtual void InitEditor(CGameCtnApp& app) = 0;
    virtual void Activate() = 0;
    virtual void Suspend() = 0;
    virtual void Resume() = 0;
    virtual void Deactivate() = 0; // also before it was active
    virtual void UninitEditor() = 0;

    virtual bool ShowsSceneFx() const { return false; }
    // Of an editor of maps: where a test drive begins, and how the camera looks at it.
    struct SView {
        GmIso4 Location;
        SCameraDesc Camera;
    };
    virtual bool GetView(SView*) const { return false; }

    enum class EMapEditor : u32 { None, Common, Free, Puzzle, Simple };
    virtual EMapEditor GetMapEditor() const { return EMapEditor::None; }
    virtual void OnValidationChanged() {} // whether somebody has driven the map
    virtual void OnMapSaved() {}          // by its user: takes the picture of the map, and saves that as well
};

// CGamePlayground is one.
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
    virtual void RequestQuit() {} // as its player does

    virtual CGamePlayerCameraSet* GetCameraSet() const { return nullptr; }

    // The player's settings, which menus change while he plays.
    virtual bool IsPlayedByMouse() const { return true; } // else by a pad
    virtual void OnInputSettingsChanged() {}
    virtual void OnInterfaceSettingsChanged() {}
};
