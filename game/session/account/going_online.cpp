/*
 * Takes the game online: it picks the master server of the account, waits in that server's queue,
 * and opens a session and connects. The routines run a frame at a time and hold the server by a
 * link, which they check again after a wait because the server may be gone by then. DialogsFor
 * decides once per call whether the player sees anything; a null result makes the helpers work
 * without dialogs, so nothing can be cancelled there. The profile's account settings remember
 * whether a queue is required and whether it has been passed.
 */
#include "game/session/account/going_online.h"

#include "core/commands/clock.h"
#include "core/text/format.h"
#include "game/application/server_wait.h"
#include "game/application/translated.h"
#include "game/current_game.h"
#include "game/profile/chunks/account_settings.h"
#include "game/session/tuning.h"
#include "net/master/errors.h"

#include <optional>

namespace {

using FDialogs = CMwNodRef<CGameDialogs>;
using FMasterServer = CMwNodLink<CGameMasterServer>; // a link, because the game may end meanwhile

FDialogs DialogsFor(bool isSilent)
{
    return isSilent || CurrentGame().IsDedicatedServer ? nullptr : CurrentGame().Dialogs.Get();
}

CMwRoutineOf<SGameMasterResult> Ask(FDialogs dialogs, CGameMasterServer::FRequest request)
{
    return dialogs ? AskBehindMessage(dialogs, request) : AskMasterServer(request);
}

CMwRoutine TellFailure(FDialogs dialogs, CFastStringInt reason)
{
    return ShowMessage(dialogs, FormatArgs(Translated(u"Could not connect: \n%1"), { reason }));
}

CFastStringInt DescribeTime(u32 ms)
{
    CFastStringInt text;
    const auto add = [&text](u32 count, std::u16string_view one, std::u16string_view many) {
        text += Widen(std::to_string(count)) + Translated(count < 2 ? one : many);
    };
    // Rounded up so that 0 seconds is never shown: 500 ms gives 1 second, and 150000 ms gives 151,
    // shown as 2 minutes 31 seconds. Exactly 60 stays in seconds.
    u32 seconds = ms / 1000 + 1;
    if (seconds > 60) {
        add(seconds / 60, u" minute ", u" minutes ");
        seconds %= 60;
    }
    // Full minutes leave no seconds to add, so 119000 ms reads as 2 minutes only.
    if (seconds != 0) add(seconds, u" second", u" seconds");
    return text;
}

CGameDialogs::CAnswer ShowConnecting(CGameDialogs& dialogs, const CFastString& address)
{
    const CFastStringInt message = FormatArgs(Translated(u"Connecting to %1..."), { FromUtf8(address) });
    return dialogs.DoWaitMessage({ .Message = message, .Abort = u"Cancel" });
}

// Sends a request. Unless `dialogs` is null, a dialog tells meanwhile that the game is connecting. If the player
// cancels, the request fails with kNetCancelled.
CMwRoutineOf<SGameMasterResult> AskToConnect(FDialogs dialogs, CFastString address, CGameMasterServer::FRequest request)
{
    if (!dialogs) co_return co_await AskMasterServer(request);
    const CShownDialog shown(*dialogs, ShowConnecting(*dialogs, address));
    auto asking = AskMasterServer(request);
    while (asking.Resume()) {
        // Cancelling does not leave the loop. The request is still run to its end, and its result
        // reports the cancellation.
        if (shown.IsWaitCancelled()) request->Cancel();
        co_await NextFrame();
    }
    co_return co_await std::move(asking);
}

CMwRoutineOf<SGameMasterResult> Connect(FDialogs dialogs, FMasterServer server, CFastString sessionId)
{
    const SGameMasterResult end = co_await AskToConnect(dialogs, server->ServerAddr, server->RequestOpenSession());
    // The second request makes sense only with an open session. The server is checked again
    // because it may have vanished during the first.
    if (!end || !server || server->IsAdmissionRefused) co_return end;
    co_return co_await AskToConnect(dialogs, server->ServerAddr, server->Connect(sessionId));
}

// Waits for a while, because the server is busy. Returns false if the player has cancelled it.
CMwRoutineOf<bool> Pause(FDialogs dialogs, CFastString address)
{
    constexpr u32 kPause = 5000; // ms
    std::optional<CShownDialog> shown;
    if (dialogs) shown.emplace(*dialogs, ShowConnecting(*dialogs, address));
    const auto isCancelled = [&] { return shown && shown->IsWaitCancelled(); };
    // The unsigned subtraction gives the right duration even if the clock wraps around between the
    // two readings.
    for (const u32 start = MwGetTime(EMwClock::Computer); MwGetTime(EMwClock::Computer) - start < kPause;) {
        if (isCancelled()) break;
        co_await NextFrame();
    }
    co_return !isCancelled();
}

} // namespace

CMwRoutineOf<bool> GoToServerOfAccount(bool isSilent)
{
    const FMasterServer server = CurrentGame().MasterServer;
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    if (!server || !profile) co_return false;
    const CMwNodRef<CGamePlayerProfileChunk_AccountSettings> account(&profile->EnsureAccountSettings());
    // These refer into the account settings, which `account` keeps alive across the wait below.
    const CFastString &address = account->LastUsedMSAddress, &path = account->LastUsedMSPath;
    const CFastString& ofSettings = CNetMasterServer::s_DefaultAddress;
    const bool isKnownThere = !address.empty() && account->IsOwnLogin(server->GetLogin());
    CGameMasterServer::FRequest params;
    // The server last used by this login comes first, unless it has failed and the settings name
    // another one. With neither at hand, `params` stays null and the server is not changed.
    if (isKnownThere && (ofSettings.empty() || !server->HasFailed(address, path)))
        params = server->ChangeServer(address, path);
    else if (!ofSettings.empty())
        params = server->ChangeServer(ofSettings, CNetMasterServer::s_DefaultPath);
    // Compared after ChangeServer, so it tells which server is now in use, and before the wait,
    // during which the server may vanish.
    const bool isFormer = server->ServerAddr == address && server->ServerPath == path;
    account->IsQueueRequired |= !isFormer && !address.empty(); // only the queue of the former server is known
    // Each server has its own limits for passwords, and its own kind of signatures.
    if (params) co_await AskToConnect(DialogsFor(isSilent), server->ServerAddr, params);
    co_return isFormer;
}

CMwRoutineOf<bool> CheckMasterServerWaitingQueue(bool isSilent, bool isRegistration)
{
    const FMasterServer server = CurrentGame().MasterServer;
    if (!server || !(isRegistration ? g_GameNetTuning.HasRegistrationQueue : g_GameNetTuning.HasSignInQueue))
        co_return true;
    const CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    const CMwNodRef<CGamePlayerProfileChunk_AccountSettings> account(profile ? profile->AccountSettings.Get()
                                                                             : nullptr);
    // A passed queue is skipped for signing in only; a registration asks again.
    if (account && !account->IsQueueRequired) co_return true;
    if (account && !isRegistration && account->IsQueuePassed && g_GameNetTuning.SkipsQueueOncePassed) co_return true;

    const FDialogs dialogs = DialogsFor(isSilent);
    const SGameMasterResult end = co_await Ask(dialogs, server->RequestWaitingParams(isRegistration));
    if (!end) {
        if (dialogs) co_await TellFailure(dialogs, end.Text);
        co_return false;
    }
    // A waiting time of 0 means there is no queue, and IsQueuePassed is then left as it was.
    if (server && server->WaitingTime != 0) {
        if (!co_await WaitInMasterServerQueue(isSilent)) co_return false;
        if (account) account->IsQueuePassed = true;
    }
    if (!server) co_return false;
    // Reached only after the waiting is over, so a cancelled or failed attempt does not accept the
    // parameters.
    server->AcceptWaitingParams();
    co_return true;
}

CMwRoutineOf<bool> WaitInMasterServerQueue(bool isSilent)
{
    const FMasterServer server = CurrentGame().MasterServer;
    if (!server) co_return true;
    const FDialogs dialogs = DialogsFor(isSilent);
    // Computed in 64 bits, because a long waiting time in seconds could overflow 32 bits once it
    // is in milliseconds.
    const u64 time = u64(server->WaitingTime) * 1000;
    CFastStringInt message = server->QueueMessage;
    if (message.empty())
        message = Translated(u"Due to the success of DrovaSphere, too many players are trying to connect to the master "
                             u"server.\nYou have been placed in the queue.\nEstimated Wait Time: ");
    std::optional<CShownDialog> shown;
    if (dialogs)
        shown.emplace(*dialogs,
                      dialogs->DoWaitMessage({ .Message = message, .HasProgress = true, .Abort = u"Cancel" }));
    const auto isCancelled = [&shown] { return shown && shown->IsWaitCancelled(); };
    const u32 start = MwGetTime(EMwClock::Computer);
    for (u64 passed = 0; passed < time && !isCancelled(); passed = MwGetTime(EMwClock::Computer) - start) {
        const u64 left = time - passed;
        // The bar runs down from 1 to 0 with the time left: 75 of 150 seconds give 0.5.
        if (shown) shown->SetProgress(float(left) / float(time), DescribeTime(u32(left)));
        co_await NextFrame();
    }
    // Without a dialog this is true as soon as the time has passed.
    co_return !isCancelled();
}

CMwRoutineOf<SGameMasterResult> MainLoop_InternetConnect(bool isSilent, CFastString sessionId)
{
    constexpr s32 kBusy = 20;
    constexpr u32 kSilentAttempts = 3;
    const FMasterServer server = CurrentGame().MasterServer;
    const FDialogs dialogs = DialogsFor(isSilent);
    SGameMasterResult end;
    for (u32 attempt = 1; server; ++attempt) {
        end = co_await Connect(dialogs, server, sessionId);
        // A refusal also ends the loop, since asking again is pointless; it is dealt with below.
        if (end || !server || server->IsAdmissionRefused || server->IsConnected) break;
        if (dialogs && end.Error != kBusy) co_await TellFailure(dialogs, end.Text);
        // Only a busy server is tried again. Without dialogs that ends after three attempts; with
        // them it goes on until the player cancels.
        if (end.Error != kBusy || (!dialogs && attempt == kSilentAttempts)) break;
        if (!co_await Pause(dialogs, server->ServerAddr)) co_return { .Error = kNetCancelled };
    }
    if (!server || !server->IsAdmissionRefused || !dialogs) co_return end;
    if (server->RefusalMessage.empty())
        server->RefusalMessage =
            Translated(u"Due to the success of DrovaSphere, too many players are trying to connect to the master "
                       u"server.\nUnfortunately, you cannot connect to it and you will play offline only.\nWe regret "
                       u"any inconvenience. We will be able to accept more players to play online soon.");
    // Set before the message is shown, so it already holds while the player reads it.
    server->MustStayOffline = true;
    co_await ShowMessage(dialogs, server->RefusalMessage);
    // After a refusal this is still the result of a request that succeeded, so callers have to
    // look at the server to learn whether the game is connected.
    co_return end;
}
