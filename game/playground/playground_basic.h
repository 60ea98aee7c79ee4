#pragma once

#include "game/playground/playground.h"

class CMwCmdFastCall;
class CPlaygroundFrames;
class SInputActionMap;

// The playground as the application makes it: it runs by itself in the engine's frames, shows its interface, has the
// player's keys and records what he does. Escape asks for the menu, or to quit. A kind of game says how its players are
// made (NewPlayer), how they move, and when somebody has won.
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
    CGamePlayerCameraSet* GetCameraSet() const override; // of the first screen
    bool OnInputEvent(const SInputValue& event) override;
    bool IsPlayedByMouse() const override;
    void OnInputSettingsChanged() override;
    void RequestQuit() override { IsQuitRequested = true; }
    bool TakeQuitRequest() override { return std::exchange(IsQuitRequested, false); }
    void OnMenuAction() override;

    // Each frame, by what they press.
    virtual void MovePlayers() {}

    // The main loop looks at them. The menu is asked for only in a game on this machine that no editor has started.
    bool IsQuitRequested = false, IsMenuRequested = false;

protected:
    virtual void AddCameras(CGameTerminal& screen); // of who plays there, or watches
    void ApplyPause() override;
    virtual SInputActionMap* CreateActionMap(CInputPort& port); // its name is "Playground"

private:
    void DestroyActionMaps();
    bool TakeKeys();
    void ProcessInputs();
    void ChooseCamera(const SInputDesc* own, const SInputValue& event); // own: of the player who does it

    CMwNodRef<CGamePlaygroundInterface> m_Interface;
    SInputActionMap *m_ActionMap = nullptr, *m_TypingMap = nullptr;
    const CMwNodRef<CMwCmdFastCall> m_UpdateCommand, m_InputCommand;
    std::unique_ptr<CPlaygroundFrames> m_Frames; // from Begin to End
};
