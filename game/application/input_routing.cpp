#include "game/application/input_routing.h"

#include "control/entry.h"
#include "control/lookup.h"
#include "core/commands/clock.h"
#include "game/application/app.h"
#include "game/menus/load_progress.h"
#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"
#include "game/menus/menu_input.h"
#include "game/menus/system_overlay.h"
#include "input/device.h"
#include "input/keys.h"
#include "input/port.h"
#include "scene/engine.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/picker_manager.h"

void CGameInputRouting::Start()
{
    CInputPort* const port = m_App.InputPort.Get();
    if (m_IsStarted || !port) return;
    m_IsStarted = true;
    m_MenuActionMap = port->CurrentActionMap ? port->CurrentActionMap : port->MenuInputsMap;
    m_WasPolling = port->PollingEnabled;
    port->SetPollingEnabled(true); // without this, no pad rumbles
    ChangeRouting(false);
}

void CGameInputRouting::Stop()
{
    CInputPort* const port = m_App.InputPort.Get();
    if (!std::exchange(m_IsStarted, false) || !port) return;
    if (IsRouting()) port->SetActionMap(nullptr, EInputsMode::NotTimed);
    port->SetPollingEnabled(m_WasPolling);
    m_MenuActionMap = nullptr;
}

void CGameInputRouting::SetHasMenus(bool hasMenus)
{
    const bool wasRouting = IsRouting();
    m_HasMenus = hasMenus;
    ChangeRouting(wasRouting);
}

void CGameInputRouting::ChangeRouting(bool wasRouting)
{
    CInputPort* const port = m_App.InputPort.Get();
    if (!m_IsStarted || !port || wasRouting == IsRouting()) return;
    SInputActionMap* const menus = port->IsActionMapAlive(m_MenuActionMap) ? m_MenuActionMap : port->MenuInputsMap;
    port->SetActionMap(wasRouting ? nullptr : menus, EInputsMode::NotTimed);
}

// The events of a frame.

static bool IsPress(const SInputValue& event)
{
    return event.Input == Input("_TextChar") || (event.Input->Kind == EInputValueKind::Button && event.Value != 0);
}

void CGameInputRouting::Update()
{
    const CMwNodRef<CInputPort> port = m_App.InputPort.Get();
    if (!port || m_App.Game.IsDedicatedServer) return;
    if (port->IsHotPlugPending()) SyncDevices();
    if (CScenePickerManager* const picker = CSceneEngine::FindPickerManager(); picker && m_IsPicking)
        picker->ProcessHover();
    SInputEventIterator events = port->NextFrameEvents();
    if (!IsRouting() || port->GetInputsMode() == EInputsMode::Config) return;
    m_AxisX = port->GetFormerState(Input("_MenuXAxis")).BitsAsReal();
    m_AxisY = port->GetFormerState(Input("_MenuYAxis")).BitsAsReal();
    const u32 seenScreens = SGameMenuInputWatcher::s_ScreensShownSoFar;
    for (SInputEvent event; events.Next(&event) && IsRouting();) {
        const SInputValue input = ToMenuInput(event);
        FollowMouse(input);
        // After a long frame, several presses arrive at once. If one of them brings up a page or a dialog, the next
        // ones are no answer to it, because the player has not seen it yet. Only letters reach it, for its text field.
        const bool isUnseen = SGameMenuInputWatcher::s_ScreensShownSoFar != seenScreens;
        const bool isLetter = input.Input == Input("_TextChar") && input.Value < 0x10000; // higher values are keys
        if (!IsDoubleClickOnNewPage(input) && (!isUnseen || isLetter || !IsPress(input))) RouteToMenus(input);
    }
}

void CGameInputRouting::SyncDevices() const
{
    if (m_App.InputPort && m_App.InputPort->SyncDeviceActionMaps() && OnNewDevices) OnNewDevices();
}

void CGameInputRouting::RouteToMenus(const SInputValue& event)
{
    // An event may close the top menu. The next event then goes to the menu below.
    const CMwNodRef<CGameMenu> menu = m_App.GetTopMenu();
    const bool isMenuFirst = m_App.IsMenuInputFirst();
    if ((isMenuFirst && menu && m_App.FilterInputEvent(event, *menu)) || DispatchInputEvent(event)) return;
    const CMwNodRef<CGameMenu> top = isMenuFirst ? nullptr : m_App.GetTopMenu();
    if (top) m_App.FilterInputEvent(event, *top);
}

// Returns whether this is the second press of a double click, and another page or dialog has come up since the first
// press. The player has hardly seen the new page yet, so that the second press is no answer to it.
bool CGameInputRouting::IsDoubleClickOnNewPage(const SInputValue& event)
{
    const SSeen seen = { m_App.GetTopMenu(), SGameMenuInputWatcher::s_ScreensShownSoFar };
    if (event.Value != 0 && event.Input == Input("_MouseButLeft")) m_SeenAtClick = seen;
    return event.Value != 0 && event.Input == Input("_MouseDoubleClick") && m_SeenAtClick && *m_SeenAtClick != seen;
}

// Turns the stick and the hat of a pad into arrow keys, once for each time that they are pushed. Other events stay as
// they are.
SInputValue CGameInputRouting::ToMenuInput(const SInputValue& event)
{
    const auto push = [&event](float* axis, const SInputDesc* below, const SInputDesc* above) -> SInputValue {
        const float former = std::exchange(*axis, event.BitsAsReal());
        if (*axis < -0.5f && former >= -0.5f) return { below, 1 };
        if (*axis > 0.5f && former <= 0.5f) return { above, 1 };
        return event;
    };
    if (event.Input == Input("_MenuXAxis")) return push(&m_AxisX, Input("_Right"), Input("_Left"));
    if (event.Input == Input("_MenuYAxis")) return push(&m_AxisY, Input("_Down"), Input("_Up"));
    if (event.Input != Input("_MenuPov")) return event;
    const float angle = event.BitsAsReal();
    if (265 <= angle && angle <= 275) return { Input("_Left"), 1 };
    if (175 < angle && angle <= 185) return { Input("_Down"), 1 };
    if (85 < angle && angle <= 95) return { Input("_Right"), 1 };
    if (-0.1f <= angle && angle <= 5) return { Input("_Up"), 1 };
    return event;
}

void CGameInputRouting::FollowMouse(const SInputValue& event)
{
    if (event.Input == Input("_MouseX")) SetPointer({ event.BitsAsReal(), m_Pointer.y });
    if (event.Input == Input("_MouseY")) SetPointer({ m_Pointer.x, event.BitsAsReal() });
}

bool CGameInputRouting::DispatchInputEvent(const SInputValue& event)
{
    FollowMouse(event);
    if (m_App.SystemOverlay && m_App.SystemOverlay->OnInputEvent(event)) return true;
    const auto& progress = m_App.LoadProgress;
    if (progress && progress->GetState() == CGameLoadProgress::EState::Loaded && progress->OnInputEvent(event))
        return true;
    return IsPress(event) && EndKeyWaits();
}

// Finding what is under the pointer.

void CGameInputRouting::SetPointer(GmVec2 position)
{
    constexpr double kEdge = 1 - 0.00001;
    m_IsPointerInside = true;
    for (float* each : { &position.x, &position.y }) {
        if (-kEdge <= *each && *each <= kEdge) continue;
        *each = *each < 0 ? -1.f : 1.f;
        m_IsPointerInside = false;
    }
    m_Pointer = position;
}

void CGameInputRouting::StartPicker()
{
    CScenePickerManager* const picker = CSceneEngine::FindPickerManager();
    if (picker && !std::exchange(m_IsPicking, true)) picker->Reset(false);
}

void CGameInputRouting::StopPicker()
{
    if (!std::exchange(m_IsPicking, false)) return;
    CScenePickerManager* const picker = CSceneEngine::FindPickerManager();
    if (!picker) return;
    picker->SetInput({ .Position = m_Pointer, .IsEnabled = false });
    picker->Reset(false);
}

void CGameInputRouting::UpdatePicking()
{
    CScenePickerManager* const picker = CSceneEngine::FindPickerManager();
    if (!m_IsPicking || !picker) return;
    const CInputPort* const port = m_App.InputPort.Get();
    const CInputDeviceMouse* const mouse = port ? port->Mouse : nullptr;
    if (port && port->MustCaptureMouse())
        SetPointer({});
    else if (mouse && mouse->IsInsideWindow)
        SetPointer(mouse->PosInViewport); // needed if the mouse has moved while nothing read the events
    const bool hasMoved = mouse && !(mouse->Delta == GmVec2() && mouse->PosInViewport == mouse->PrevPos);
    picker->SetInput({ .Position = m_Pointer, .HasPointerMoved = hasMoved });
}

CSceneMobil* CGameInputRouting::GetPointedControl() const
{
    const CScenePickerManager* const picker = CSceneEngine::FindPickerManager();
    return m_IsPicking && picker ? picker->GetHoveredMobil() : nullptr;
}

// Using the menus' keys while no menu is shown.

// Puts the keys of the menus in force as long as it exists. When the last SMenuKeys ends and no menu is shown, the
// former keys are in force again.
struct CGameInputRouting::SMenuKeys {
    SMenuKeys(CGameInputRouting& routing, bool waits) : Routing(&routing), Waits(waits)
    {
        const CInputPort* const port = routing.m_App.InputPort.Get();
        const bool wasRouting = routing.IsRouting();
        if (port && !wasRouting) routing.m_FormerKeys = { port->CurrentActionMap, port->GetInputsMode() };
        routing.m_KeyUsers.push_back(this);
        routing.ChangeRouting(wasRouting);
    }
    SMenuKeys(const SMenuKeys&) = delete;
    ~SMenuKeys()
    {
        if (!Routing) return;
        std::erase(Routing->m_KeyUsers, this);
        if (!Routing->m_KeyUsers.empty()) return;
        const SKeys former = std::exchange(Routing->m_FormerKeys, {});
        if (Routing->m_HasMenus) return;
        Routing->ChangeRouting(true);
        CInputPort* const port = Routing->m_App.InputPort.Get();
        if (port && Routing->m_IsStarted && port->IsActionMapAlive(former.Map))
            port->SetActionMap(former.Map, former.Mode);
    }

    CGameInputRouting* Routing; // null after the application has ended
    const bool Waits;           // true: waits for any key press
    bool IsOver = false;
};

CGameInputRouting::~CGameInputRouting()
{
    for (SMenuKeys* user : m_KeyUsers) user->Routing = nullptr, user->IsOver = true;
}

std::shared_ptr<void> CGameInputRouting::KeepMenuKeysActive() { return std::make_shared<SMenuKeys>(*this, false); }

bool CGameInputRouting::EndKeyWaits()
{
    // Also returns true if a wait has ended earlier in this frame: one press of a key arrives as several events, and
    // the menus must get none of them.
    bool areThereAny = false;
    for (SMenuKeys* user : m_KeyUsers)
        if (user->Waits) areThereAny = user->IsOver = true;
    return areThereAny;
}

CMwRoutine CGameInputRouting::WaitUntilKeyPressed(u32 timeoutMs)
{
    const bool isAnybodyThere = m_App.InputPort && !m_App.Game.IsDedicatedServer;
    if (!isAnybodyThere && timeoutMs == kNoTimeout) co_return;
    co_await NextFrame();
    SMenuKeys wait(*this, true); // `EndKeyWaits` can end this wait, too
    const u32 start = MwGetTime(EMwClock::Computer);
    while (!wait.IsOver && (timeoutMs == kNoTimeout || MwGetTime(EMwClock::Computer) - start < timeoutMs))
        co_await NextFrame();
}

// Passes an event to a menu. The tab key moves the focus, and Escape leads back.
bool CGameApp::FilterInputEvent(const SInputValue& event, CGameMenu& menu)
{
    constexpr u32 kTab = SInputKey("TAB") << 16;
    if (menu.OnInputEvent(event)) return true;
    if (event.Input == Input("_TextChar") && event.Value == kTab) {
        const bool isShifted = InputPort && InputPort->GetInputState(Input("_LShift")).Value != 0;
        const SInputValue arrow = { isShifted ? Input("_Up") : Input("_Down"), 1 };
        // The arrow keys cannot stand for the tab key in a text of several lines, because they move the cursor there.
        const CControlBase* const focused = menu.GetCurrentFocusedControl();
        const bool isWriting = focused && focused->IsKindOf(ClassIdOf<CControlEntry>);
        return isWriting ? FocusNextInDirection(menu.GetCurrentFrame(), isShifted ? 1 : 2) : menu.OnInputEvent(arrow);
    }
    return event.Input == Input("_Escape") && event.Value != 0 && menu.Back();
}
