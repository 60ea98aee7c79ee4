#pragma once

#include "game/playground/playground.h"

class CMwCmdFastCall;
class CPlaygroundSceneLoop;
class SInputActionMap;

// The playground as the application makes it: it runs by itself in the engine's frames, shows its interface, has the
// player's keys and records what the players do. Escape asks for the menu, or to quit. Derived classes say how players
// are made (NewPlayer) and how they move (MovePlayers).
class CGamePlaygroundBasic : public CGamePlayground {
    MW_CLASS(CGamePlaygroundBasic, CGamePlayground)

    CGamePlaygroundBasic();
    ~CGamePlaygroundBasic() override;

    void SetContext(CGameCtnApp& app) override;
    void Begin(const SStart& start) override;
    void End() override;
    void Clear() override;
    void Update() override;

    CGamePlaygroundInterface* GetInterface() const override;
    CGamePlayerCameraSet* GetCameraSet() const override; // the cameras of the first terminal
    bool OnInputEvent(const SInputValue& event) override;
    bool IsPlayedByMouse() const override;
    void OnInputSettingsChanged() override;
    void RequestQuit() override { IsQuitRequested = true; }
    bool TakeQuitRequest() override { return std::exchange(IsQuitRequested, false); }
    void OnMenuAction() override;

    // Called in each frame: moves the players as their keys say.
    virtual void MovePlayers() {}

    // The code that runs the game reads these requests, and opens a menu or ends the game. IsMenuRequested is only set
    // in a game on this machine that no editor has started.
    bool IsQuitRequested = false, IsMenuRequested = false;

protected:
    virtual void AddCameras(CGameTerminal& screen); // gives the user of this screen the cameras to choose from
    void ApplyPause() override;
    virtual SInputActionMap* CreateActionMap(CInputPort& port); // creates the action map "Playground"

private:
    void DestroyActionMaps();
    void LetArrowKeysFly();
    bool UpdateActionMap();
    void ProcessInputs();
    // `playerInput` tells which player has caused the event, because `event.Input` is the same for all players.
    void MoveOrSwitchCamera(const SInputDesc* playerInput, const SInputValue& event);

    CMwNodRef<CGamePlaygroundInterface> m_Interface;
    SInputActionMap *m_ActionMap = nullptr, *m_TypingMap = nullptr;
    const CMwNodRef<CMwCmdFastCall> m_UpdateCommand, m_InputCommand;
    std::unique_ptr<CPlaygroundSceneLoop> m_SceneLoop; // exists from Begin to End
};
