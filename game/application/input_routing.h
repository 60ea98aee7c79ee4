#pragma once

#include "core/commands/routine.h"
#include "core/gm/gm.h"
#include "input/desc.h"

#include <functional>
#include <memory>
#include <optional>

class CGameApp;
class SInputActionMap;
enum class EInputsMode : u32;

// Collects the events of all input devices, once in each frame of the engine. While the keys of the menus are in force,
// also passes the events on to overlay, loading screen, code that waits for a key, and the top menu. All other code
// gets the same events from CInputPort::GetFrameEvents.
class CGameInputRouting {
public:
    explicit CGameInputRouting(CGameApp& app) : m_App(app) {}
    ~CGameInputRouting();

    void Start(); // called when the application starts
    void Stop();
    void Update();
    void UpdatePicking();
    void SyncDevices() const; // takes new devices into use; Update calls it when one is connected
    std::function<void()> OnNewDevices;

    void SetHasMenus(bool hasMenus); // while there are menus, the player's keys are those of the menus
    bool DispatchInputEvent(const SInputValue& event); // true: something other than the menus used the event

    // The screen reaches from -1 to 1, x to the left and y to the top. At its edges nothing is under the pointer.
    void SetPointer(GmVec2 position);
    GmVec2 GetPointerPosition() const { return m_Pointer; }
    bool IsPointerInside() const { return m_IsPointerInside; }
    void StartPicker();
    void StopPicker();
    bool IsPickerRunning() const { return m_IsPicking; }
    CSceneMobil* GetPointedControl() const;

    static constexpr u32 kNoTimeout = 0xFFFFFFFF;
    // On a server, where nobody presses keys, WaitUntilKeyPressed waits for the timeout, or not at all for kNoTimeout.
    CMwRoutine WaitUntilKeyPressed(u32 timeoutMs);
    std::shared_ptr<void> KeepMenuKeysActive(); // the menus' keys are in force for as long as the result is held
    bool IsRouting() const { return m_HasMenus || !m_KeyUsers.empty(); }

private:
    struct SMenuKeys;

    void ChangeRouting(bool wasRouting);
    bool EndKeyWaits(); // ends the waits for a key; false: nothing was waiting
    void RouteToMenus(const SInputValue& event);
    bool IsDoubleClickOnNewPage(const SInputValue& event);
    SInputValue ToMenuInput(const SInputValue& event);
    void FollowMouse(const SInputValue& event);

    CGameApp& m_App;
    SInputActionMap* m_MenuActionMap = nullptr;
    bool m_IsStarted = false, m_WasPolling = false;
    bool m_HasMenus = false;
    std::vector<SMenuKeys*> m_KeyUsers;
    // The action map that was in force, with its mode, before `KeepMenuKeysActive` or `WaitUntilKeyPressed` put the
    // keys of the menus in force. Both can be restored afterwards.
    struct SKeys {
        SInputActionMap* Map = nullptr;
        EInputsMode Mode = {};
    } m_FormerKeys;
    struct SSeen {
        const CGameMenu* Menu; // the top menu
        u32 ShownPageCount;
        bool operator==(const SSeen&) const = default;
    };
    std::optional<SSeen> m_SeenAtClick;
    float m_AxisX = 0, m_AxisY = 0; // the last position of the gamepad's stick, with which the next event is compared
    GmVec2 m_Pointer;
    bool m_IsPointerInside = true, m_IsPicking = false;
};
