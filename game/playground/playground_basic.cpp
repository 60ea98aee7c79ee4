#include "game/playground/playground_basic.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/input_routing.h"
#include "game/application/player_cameras.h"
#include "game/application/profiles/input_bindings.h"
#include "game/cameras/character_cameras.h"
#include "game/cameras/free_camera.h"
#include "game/cameras/player_camera_set.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/system_overlay.h"
#include "game/play_actions.h"
#include "game/players/player_inputs.h"
#include "game/players/terminal.h"
#include "game/playground/frames.h"
#include "game/playground/interface.h"
#include "game/playground/pads.h"
#include "game/replays/replay_record.h"
#include "input/bindings_config.h"
#include "input/device.h"
#include "input/keys.h"
#include "input/port.h"
#include "system/config/config.h"

#include <algorithm>

MW_CLASS_TABLE(CGamePlaygroundBasic) = {
    .ClassId = 0x0313E000,
    .Factory = MwNew<CGamePlaygroundBasic>,
};

CGamePlaygroundBasic::CGamePlaygroundBasic()
    : m_UpdateCommand(new CMwCmdFastCall(MwBind<&CGamePlaygroundBasic::Update>(*this))),
      m_InputCommand(new CMwCmdFastCall(MwBind<&CGamePlaygroundBasic::ProcessInputs>(*this)))
{
    for (const auto& command : { m_InputCommand, m_UpdateCommand }) command->SelectBuffer(kMomentUpdate);
}

CGamePlaygroundBasic::~CGamePlaygroundBasic()
{
    m_UpdateCommand->Stop();
    m_InputCommand->Stop();
}

void CGamePlaygroundBasic::SetContext(CGameCtnApp& app)
{
    CGamePlayground::SetContext(app);
    m_Interface = new CGamePlaygroundInterface(*this);
    OnInputSettingsChanged();
}

// Players at this machine may have a device each. Replaces the inputs of each device in `map` by those of its player,
// so that an event tells who has caused it. GetInputState tells whose car is moved by a device that nobody has chosen.
// The other keys of such a device work for everybody, so that players with pads can use those of the keyboard.
static void TellPlayersApart(const CGameCtnApp& app, const CInputPort& port, SInputActionMap& map)
{
    const CGameFlow::SSplitScreen& game = app.Flow->SplitScreen;
    if (game.Players.empty()) return;
    const auto bindings = GetInputBindingsConfig(app, app.GetPlayBindingSet());
    for (u32 i = 0; i < map.Bindings.size(); ++i)
        for (auto& [input, object] : map.Bindings[i]) {
            const CInputDevice& device = *port.ConnectedDevices[i];
            SPlayerDevice used{ device.InstanceId };
            const SInputDesc* const action =
                bindings ? bindings->FindActionForObject(used.Device, object, &used.Part) : nullptr;
            auto user = std::ranges::find(game.Devices, used);
            // A player who does not share the keyboard has all of its keys.
            if (user == game.Devices.end()) user = std::ranges::find(game.Devices, used.Device, &SPlayerDevice::Device);
            const bool moves = action && !IsCommonPlayAction(action) && device.GetKind() != EInputDeviceKind::Mouse;
            // Devices that nobody has chosen are told apart, too, because different players may take them.
            const u32 spare = user == game.Devices.end() ? i : 0;
            if (user != game.Devices.end() || moves)
                input = InputOfPlayer(u32(user - game.Devices.begin()) + spare, input);
        }
}

// Lets pads end a typed line with the buttons that they use in menus.
static void AddAnswersOfPads(const CInputPort& port, SInputActionMap& map)
{
    for (u32 i = 0; port.MenuInputsMap && i < port.ConnectedDevices.size(); ++i) {
        const CInputDevice& device = *port.ConnectedDevices[i];
        for (u32 object = 0; device.GetKind() == EInputDeviceKind::Pad && object < device.GetObjectCount(); ++object) {
            const SInputDesc* const answer = port.MenuInputsMap->FindInput(i, object);
            if (answer == Input("_Return") || answer == Input("_Escape")) map.Add(answer, i, object);
        }
    }
}

bool CGamePlaygroundBasic::IsPlayedByMouse() const { return !IsPlayedWithVehicles(*this); }

void CGamePlaygroundBasic::OnInputSettingsChanged()
{
    DestroyActionMaps();
    ApplyPadSettings(*App);
    CInputPort* const port = App->InputPort.Get();
    if (!port) return;
    m_ActionMap = CreateActionMap(*port);
    m_ActionMap->KeyboardExclusive = App->Config && App->Config->InputsCaptureKeyboard;
    m_ActionMap->PointerAutoHide = true;
    m_ActionMap->WritesText = false;
    TellPlayersApart(*App, *port, *m_ActionMap);
    m_TypingMap = port->CreateActionMap(CInputPort::EActionMapKind::Text, "PlaygroundTyping");
    AddAnswersOfPads(*port, *m_TypingMap);
    LetArrowKeysFly();
}

// Returns whether no player at this machine has chosen to drive with the key or button of this input.
static bool IsOfNobody(const CGameCtnApp& app, const SInputDesc* input)
{
    for (u32 player = 0; player < app.Flow->SplitScreen.Devices.size(); ++player)
        if (InputOfPlayer(player, CommonInput(input)) == input) return false;
    return true;
}

// An arrow key moves the free camera even if it is bound to another action, such as one for driving. The arrow keys of
// a keyboard that nobody drives with are for the first player.
void CGamePlaygroundBasic::LetArrowKeysFly()
{
    if (!m_ActionMap) return;
    const u32 keyboard = App->InputPort->FindDeviceByKind(EInputDeviceKind::Keyboard, 0).Index;
    for (u32 player = 0; player < GameTerminals.size(); ++player) {
        auto* const free = GameTerminals[player]->FindFreeCamera();
        if (!free) continue;
        auto& keys = free->Actions;
        for (const auto& [action, arrow] : { std::pair(&keys.Forward, SInputKey("UP")),
                                             { &keys.Backward, SInputKey("DOWN") },
                                             { &keys.Left, SInputKey("LEFT") },
                                             { &keys.Right, SInputKey("RIGHT") } })
            if (const SInputDesc* const input = m_ActionMap->FindInput(keyboard, arrow))
                *action = player == 0 && IsOfNobody(*App, input) ? input : InputOfPlayer(player, CommonInput(input));
    }
}

void CGamePlaygroundBasic::DestroyActionMaps()
{
    CInputPort* const port = App ? App->InputPort.Get() : nullptr;
    for (SInputActionMap** map : { &m_ActionMap, &m_TypingMap })
        if (SInputActionMap* const former = std::exchange(*map, nullptr); former && port)
            port->DestroyActionMap(former);
}

void CGamePlaygroundBasic::Clear()
{
    m_SceneLoop = nullptr;
    m_UpdateCommand->Stop();
    m_InputCommand->Stop();
    if (const auto interface = std::exchange(m_Interface, {})) interface->Clear();
    DestroyActionMaps();
    CGamePlayground::Clear();
}

static void PauseClock(bool isPaused)
{
    if (CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance) core->SetGamePaused(isPaused);
}

void CGamePlaygroundBasic::Begin(const SStart& start)
{
    IsQuitRequested = IsMenuRequested = false;
    CGamePlayground::Begin(start);
    UpdateActionMap();
    // The buttons of pages need the picker, which finds what is under the pointer. An editor may have stopped the
    // picker.
    App->InputRouting->StartPicker();
    m_Interface->Begin();
    m_UpdateCommand->Start();
    for (const auto& screen : GameTerminals)
        if (screen->ControlledPlayer ? bool(screen->ControlledPlayer->Mobil) : IsSpectating(*screen))
            AddCameras(*screen);
    // Until there is somebody to show, the view is that of the map's picture, or that of the editor.
    const CGameTerminal& first = *GameTerminals[0];
    if (first.GameCamera && !GetTarget(first).ShownPlayer && start.Camera.Location != GmIso4())
        first.GameCamera->SetCameraState({ .Desc = start.Camera });
    if (IsOnline() || !Players.empty()) StartNewReplayRecord();
    m_SceneLoop = std::make_unique<CPlaygroundSceneLoop>(*this);
    ApplyPause();
}

// Adds the cameras of a player, and lets the player's own keys move the free one.
void CGamePlaygroundBasic::AddCameras(CGameTerminal& screen)
{
    // On a split screen, the player's eyes are above the car, because the player's own car is drawn then, and would
    // hide the view from the seat.
    constexpr GmVec3 kRoof{ 0, 2, 0 };
    CGamePlayerCameraSet& cameras = *screen.CameraSet;
    AddPlayerCameras(*App, GameTerminals.size() > 1 ? kRoof : CGameControlCameraFirstPerson::kSeat, &cameras);
    auto* const free = static_cast<CGameControlCameraFree*>(cameras.FindCamById(kCameraFree));
    free->UseGlobalClock = true; // so that the player can look around in a pause
    const auto found = std::ranges::find(GameTerminals, &screen, &CMwNodRef<CGameTerminal>::Get);
    const u32 seat = u32(found - GameTerminals.begin());
    auto& keys = free->Actions;
    keys.Up = GetCommonPlayAction("CameraUp");
    keys.Down = GetCommonPlayAction("CameraDown");
    keys.SpeedUp = Input("_NumpadAdd");
    keys.SpeedDown = Input("_NumpadSubstract");
    keys.Drag = Input("_LShift");
    for (const SInputDesc** const key : { &keys.Up, &keys.Down, &keys.SpeedUp, &keys.SpeedDown })
        *key = InputOfPlayer(seat, *key);
    LetArrowKeysFly();
    screen.SetCameraSet(&cameras); // called again, because `cameras` was still empty the first time
    cameras.SwitchTo(0, 0);
    const auto& chosen = App->Flow->ChosenCameraTypes;
    for (const auto slot : { CGameTerminal::kPlaying, CGameTerminal::kWatching })
        if (seat < chosen.size() && chosen[seat][slot] != CGameTerminal::kFreeCamType)
            screen.SetWantedCameraType(slot, chosen[seat][slot]);
}

void CGamePlaygroundBasic::End()
{
    m_SceneLoop = nullptr;
    CGamePlayground::End();
    m_Interface->End();
    m_UpdateCommand->Stop();
    m_InputCommand->Stop();
    PauseClock(false);
}

CGamePlaygroundInterface* CGamePlaygroundBasic::GetInterface() const { return m_Interface.Get(); }

CGamePlayerCameraSet* CGamePlaygroundBasic::GetCameraSet() const
{
    return GameTerminals.empty() ? nullptr : GameTerminals[0]->CameraSet.Get();
}

void CGamePlaygroundBasic::Update()
{
    CGamePlayground::Update();
    ShakePads(*this);
}

// Pauses the game, or lets it go on. In a network game, the clock never stops.
void CGamePlaygroundBasic::ApplyPause()
{
    if (!IsRunning()) return;
    PauseClock(IsPaused() && !IsOnline());
    if (IsSuspended())
        m_InputCommand->Stop();
    else
        m_InputCommand->Start();
}

// Keys.

// Asks for the menu. In an editor, or in a network game, asks to quit instead: an editor has its own menu, and in a
// network game the session shows the menu.
void CGamePlaygroundBasic::OnMenuAction()
{
    (App->Network && !IsOnline() && !App->Editor ? IsMenuRequested : IsQuitRequested) = true;
}

// Creates the action map for playing: keys that the player has bound give the inputs of their actions, and other keys
// their own inputs, such as "_B".
SInputActionMap* CGamePlaygroundBasic::CreateActionMap(CInputPort& port)
{
    SInputActionMap* const map = port.CreateActionMap(CInputPort::EActionMapKind::Text, "Playground");
    const auto bindings = GetInputBindingsConfig(*App, App->GetPlayBindingSet());
    if (!bindings) return map;
    for (u32 device = 0; device < port.ConnectedDevices.size(); ++device) {
        const CInputDevice& keys = *port.ConnectedDevices[device];
        for (u32 object = 0; object < keys.GetObjectCount(); ++object) {
            u32 param = 0;
            const SInputDesc* const action = bindings->FindActionForObject(keys.InstanceId, object, &param);
            if (!action) continue;
            std::erase_if(map->Bindings[device], [&](const auto& each) { return each.ObjectIndex == object; });
            port.AddBinding(*map, action, device, object);
        }
    }
    return map;
}

// While the player types, all keys write, even those that are bound to actions. A change of the keys' meaning only
// concerns later events, so the key that opens the chat writes nothing, and the key that ends the line does nothing
// else. Returns false while a menu or a web page has the keys.
bool CGamePlaygroundBasic::UpdateActionMap()
{
    CInputPort* const port = App->InputPort.Get();
    if (!port || App->InputRouting->IsRouting()) return false;
    const bool isTyping = m_Interface->IsTyping() || App->SystemOverlay->IsTyping();
    SInputActionMap* const wanted = isTyping ? m_TypingMap : m_ActionMap;
    if (port->CurrentActionMap != wanted) port->SetActionMap(wanted, EInputsMode::NotTimed);
    return true;
}

void CGamePlaygroundBasic::ProcessInputs()
{
    const auto held = Hold(this);
    const CMwNodRef<CInputPort> port = App->InputPort.Get();
    if (!UpdateActionMap()) return;
    SInputEventIterator events = port->GetFrameEvents();
    for (SInputEvent event; App && m_InputCommand->IsStarted() && events.Next(&event);) {
        const SInputDesc* const playerInput = std::exchange(event.Input, CommonInput(event.Input));
        // Any player at this machine may use the keys of the game. Keys for cameras change only the player's own part
        // of the screen.
        if (!App->InputRouting->DispatchInputEvent(event) && !OnInputEvent(event))
            MoveOrSwitchCamera(playerInput, event);
        if (App) UpdateActionMap();
    }
}

// Called with an event that no other code has taken. Passes the event to the screen of the player who caused it, where
// the event can move the camera or switch to another camera.
void CGamePlaygroundBasic::MoveOrSwitchCamera(const SInputDesc* playerInput, const SInputValue& event)
{
    for (u32 player = 0; player < GameTerminals.size(); ++player) {
        const bool isForFirst = player == 0 && IsOfNobody(*App, playerInput);
        if (InputOfPlayer(player, event.Input) != playerInput && !isForFirst) continue;
        const CMwNodRef<CGameTerminal> screen = GameTerminals[player];
        screen->OnInputEvent(GetTarget(*screen).IsForSpectator() ? CGameTerminal::kWatching : CGameTerminal::kPlaying,
                             { playerInput, event.Value });
        return;
    }
}

bool CGamePlaygroundBasic::OnInputEvent(const SInputValue& event)
{
    if (CGamePlayground::OnInputEvent(event)) return true;
    if (event.Input != Input("_Escape") || event.Value == 0) return false;
    OnMenuAction();
    return true;
}
