// The players of a game, and who watches whom.
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/hud/ui_config.h"
#include "game/playground/interface.h"
#include "game/playground/playground.h"
#include "game/playground/terminals.h"
#include "input/device.h"
#include "input/port.h"

#include <algorithm>

static CGamePlayer* FindPlayer(const CGamePlayground& playground, auto isIt)
{
    const auto found = std::ranges::find_if(playground.Players, isIt);
    return found == playground.Players.end() ? nullptr : found->Get();
}

CGamePlayer* CGamePlayground::FindPlayerById(u32 mobilIdBase) const
{
    return FindPlayer(*this, [&](const auto& player) { return player->GetMobilIdBase() == mobilIdBase; });
}

CGamePlayer* CGamePlayground::FindPlayerByNumber(u32 number) const
{
    return FindPlayer(*this, [&](const auto& player) { return player->GetPlayerIndex() == number; });
}

CGamePlayer* CGamePlayground::FindPlayerByLogin(const CFastString& login) const
{
    return FindPlayer(*this,
                      [&](const auto& player) { return player->GetUser() && player->GetUser()->GetLogin() == login; });
}

CGamePlayerInfo* CGamePlayground::GetLocalPlayerInfo() const { return App ? App->Game.LocalPlayer.Get() : nullptr; }

// Returns the state of `input` for a player of a shared screen, whose own device gives `value`. A device that nobody
// has chosen is for a player with nothing to drive with. If there is none, it is for the first player, unless this one
// has chosen a pad. It stays with the player who drives with it.
static u32 AddSpareDevices(CGameFlow::SSplitScreen& game, const CInputPort& port, u32 seat, const SInputDesc* input,
                           u32 value)
{
    const u32 count = u32(game.Devices.size());
    game.SpareDevices.resize(count);
    const auto find = [&](CMwId id) {
        const CInputDevice* const device = port.FindDeviceByInstanceId(id).Device;
        return device && device->IsPluggedIn() ? device : nullptr;
    };
    const auto hasNone = [&](u32 player) {
        return !find(game.Devices[player].Device) && !find(game.SpareDevices[player]);
    };
    bool isNeeded = false;
    for (u32 i = 0; i < count; ++i) isNeeded |= hasNone(i);
    const CInputDevice* const own = find(game.Devices[seat].Device);
    const bool hasKeyboard = own && own->GetKind() == EInputDeviceKind::Keyboard;
    if (value != 0) {
        // The player has gone back to the own device. A key may be hit by accident, so keys only free the spare device
        // of the first player, and only while nobody needs one.
        if (!hasKeyboard || (seat == 0 && !isNeeded)) game.SpareDevices[seat] = {};
        return value;
    }
    const bool mayTake = isNeeded ? hasNone(seat) : seat == 0 && hasKeyboard;
    for (u32 i = 0; i < port.ConnectedDevices.size() && value == 0; ++i) {
        const CMwId spare = port.ConnectedDevices[i]->InstanceId;
        const bool isTaken = std::ranges::count(game.SpareDevices, spare) != 0;
        if (isTaken ? spare != game.SpareDevices[seat] : !mayTake) continue;
        value = port.GetInputState(InputOfPlayer(count + i, input)).Value;
        if (value != 0) game.SpareDevices[seat] = spare;
    }
    return value;
}

SInputValue CGamePlayground::GetInputState(const CGamePlayer& player, const SInputDesc* input) const
{
    const CInputPort* const port = App ? App->InputPort.Get() : nullptr;
    const CGamePlayerInfo* const user = player.GetUser();
    if (!port || IsOccupied() || (user && user->PlayerType == CGameNetPlayerInfo::EPlayerType::Net)) return { input };
    for (const auto& screen : GameTerminals)
        if (screen->ControlledPlayer.Get() == &player && screen->IsFlyingFreeCamera()) return { input };
    const auto& sharing = App->Flow->SplitScreen.Players;
    const auto found = std::ranges::find(sharing, user, [](const auto& each) { return each.User.Get(); });
    const u32 seat = found == sharing.end() ? 0 : u32(found - sharing.begin());
    const bool waits = user && user->ForcedSpectator; // the player waits for the others before the round
    if (waits || GetUIValues(seat).ForceSpectator) return { input };
    const u32 value = port->GetInputState(InputOfPlayer(seat, input)).Value;
    CGameFlow::SSplitScreen& game = App->Flow->SplitScreen;
    const bool isSharing = found != sharing.end() && seat < game.Devices.size();
    return { input, isSharing ? AddSpareDevices(game, *port, seat, input, value) : value };
}

CMwNodRef<CGameTerminal> CGamePlayground::NewGameTerminal() { return new CGameTerminal; }

const SGameUIValues& CGamePlayground::GetUIValues(size_t seat) const
{
    static const SGameUIValues s_None;
    const CGamePlaygroundInterface* const interface = GetInterface();
    const CGamePlaygroundUIConfig* const config = interface ? interface->GetUIConfig(seat) : nullptr;
    return config ? config->GetValues() : s_None;
}

const SGameUIValues& CGamePlayground::GetUIValues(const CGameTerminal& terminal) const
{
    const auto found = std::ranges::find(GameTerminals, &terminal, &CMwNodRef<CGameTerminal>::Get);
    return GetUIValues(found == GameTerminals.end() ? 0 : size_t(found - GameTerminals.begin()));
}

// Returns the user of a screen. Without a ControlledPlayer, the user only watches: then returns the local player if
// there is a single screen, or else null.
CGamePlayerInfo* CGamePlayground::GetUserOf(const CGameTerminal& terminal) const
{
    if (terminal.ControlledPlayer) return terminal.ControlledPlayer->GetUser();
    return GameTerminals.size() == 1 ? GetLocalPlayerInfo() : nullptr;
}

bool CGamePlayground::IsSpectating(const CGameTerminal& terminal) const
{
    const CGamePlayerInfo* const user = GetUserOf(terminal);
    return (user && (user->WishSpectator || user->ForcedSpectator)) || GetUIValues(terminal).ForceSpectator;
}

bool CGamePlayground::AreAllTerminalsSpectating() const
{
    return std::ranges::all_of(GameTerminals, [this](const auto& terminal) { return IsSpectating(*terminal); });
}

u32 CGamePlayground::GetWatchedPlayerNumber() const { return GetUIValues(0).SpectatorAutoTarget >> 20; }

// Targets: the players whom spectators watch.

bool CGamePlayground::IsTargetValid(u32 mobilIdBase) const
{
    const CGamePlayer* const player = mobilIdBase == kNoMobilIdBase ? nullptr : FindPlayerById(mobilIdBase);
    return player && player->IsParticipating();
}

CGamePlayground::STarget CGamePlayground::ComputeSpectatorTarget(const CGameTerminal* terminal) const
{
    constexpr u32 kFollow = u32(ESpectatorCameraType::Follow), kFree = u32(ESpectatorCameraType::Free);
    if (!terminal) return { kFree };
    const SGameUIValues& ui = GetUIValues(*terminal);
    u32 camera = ui.SpectatorForceCameraType;
    if (camera == SGameUIValues::kNoCameraType)
        camera = u32(terminal->SpectatorCameraType) <= kFree ? u32(terminal->SpectatorCameraType) : 0;
    else if (camera == kFollow || camera > kFree)
        camera = STarget::kForcedFollow;
    if (camera == kFree) return { kFree };

    u32 wanted = ui.SpectatorForcedTarget;
    const u32 clan = wanted == SGameUIValues::kFirstClan ? 1 : wanted == SGameUIValues::kSecondClan ? 2 : 0;
    const auto isValid = [&](u32 id) {
        const CGamePlayer* const player = IsTargetValid(id) ? FindPlayerById(id) : nullptr;
        return player && (clan == 0 || (player->GetUser() && player->GetUser()->PlaygroundTeamRequested == clan));
    };
    if (clan != 0)
        wanted = terminal->SpectatorTargetId;
    else if (wanted == SGameUIValues::kNobody && terminal->SpectatorCameraTarget == ESpectatorCameraTarget::Manual) {
        const CGamePlayer* const named = FindPlayerByLogin(terminal->SpectatorTargetLogin);
        wanted = terminal->SpectatorTargetLogin.empty() ? terminal->SpectatorTargetId
                 : named                                ? named->GetMobilIdBase()
                                                        : kNoMobilIdBase;
    }
    if (!isValid(wanted)) wanted = ui.SpectatorAutoTarget;
    if (isValid(wanted)) return { camera, FindPlayerById(wanted) };
    // If nobody was chosen who can be watched, the screen shows the first other player, or else its own player.
    const auto getRank = [&](const CGamePlayer* player) {
        return std::pair(player == terminal->ControlledPlayer.Get(), player->GetMobilIdBase());
    };
    CGamePlayer* first = nullptr;
    for (const auto& player : Players)
        if (isValid(player->GetMobilIdBase()) && (!first || getRank(player.Get()) < getRank(first)))
            first = player.Get();
    return { camera, first };
}

// Returns whom a screen shows: its own player, even while that player waits for the others, or else the player whom the
// screen's user watches.
CGamePlayground::STarget CGamePlayground::GetTarget(const CGameTerminal& terminal) const
{
    const bool plays = terminal.ControlledPlayer && !GetUIValues(terminal).ForceSpectator;
    return plays ? STarget{ STarget::kNotSpectating, terminal.ControlledPlayer.Get() }
                 : ComputeSpectatorTarget(&terminal);
}

void CGamePlayground::SetFirstTerminalTarget(CGamePlayer* player, std::optional<ESpectatorCameraType> camera)
{
    using enum ESpectatorCameraTarget;
    SSpectatorChoice& choice = g_LastSpectatorChoice;
    if (camera) choice.Camera = *camera;
    choice.TargetMode = player ? Manual : Auto;
    if (player && player->GetUser()) choice.Login = player->GetUser()->GetLogin();
    if (GameTerminals.empty()) return;
    CGameTerminal& first = *GameTerminals[0];
    if (camera && GameTerminals.size() == 1) first.SpectatorCameraType = *camera;
    first.SpectatorCameraTarget = choice.TargetMode;
    if (!player) return;
    first.SpectatorTargetLogin = choice.Login;
    first.SpectatorTargetId = player->GetMobilIdBase();
}

// Tells the other machines whom the first screen watches.
void CGamePlayground::UpdateSpectatedPlayer()
{
    const CGameTerminal* const first = GameTerminals.empty() ? nullptr : GameTerminals[0].Get();
    CGamePlayerInfo* const user = first ? GetUserOf(*first) : nullptr;
    if (!user) return;
    const CGamePlayer* const target = IsSpectating(*first) ? ComputeSpectatorTarget(first).ShownPlayer : nullptr;
    const u8 number = target ? u8(target->GetPlayerIndex()) : SNetPlayerIdPool::kNone;
    if (std::exchange(user->SpectatorTargetId, number) == number) return;
    if (CGamePlayerInfo* const local = GetLocalPlayerInfo()) local->MarkChanged();
}
