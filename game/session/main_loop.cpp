#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/application/ctn_app.h"
#include "game/application/menu_sounds.h"
#include "game/application/translated.h"
#include "game/image_overlay.h"
#include "game/online/master_server.h"
#include "game/online/server_info.h"
#include "game/players/net_player_info.h"
#include "game/session/browser.h"
#include "game/session/file_transfer.h"
#include "game/session/game_client.h"
#include "game/session/game_server.h"
#include "game/session/listener.h"
#include "game/session/network.h"
#include "game/session/play/chat.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/rounds/dialogs.h"
#include "game/session/sending.h"
#include "game/session/server_lists.h"
#include "game/session/server_log.h"
#include "game/session/tools/votes.h"
#include "game/session/tuning.h"
#include "game/session/visit.h"
#include "game/session/wait.h"
#include "hms/view/viewport.h"
#include "net/socket/address.h"

#include <functional>

namespace {

using ENext = CGameNetwork::ENext;

u32 Now() { return CMwCmdBufferCore::s_Instance->Timer.NowMs; }

CShownDialog ShowWait(const CFastStringInt& text)
{
    const CMwNodRef<CGameDialogs> dialogs = GetDialogs();
    return CShownDialog(*dialogs, dialogs->DoWaitMessage({ .Message = text, .Abort = u"Cancel" }));
}

// Does what is due at the end of a round, of a game or of the session, even if the main loop is destroyed earlier.
template <class T> class CEnding {
public:
    using FStart = std::function<CMwRoutineOf<T>()>;
    CEnding(FStart start, bool isDue) : m_Start(std::move(start)), m_IsDue(isDue) {}
    CEnding(const CEnding&) = delete;
    ~CEnding()
    {
        constexpr int kMaxFrames = 1000;
        if (!m_IsDue) return;
        try {
            CMwRoutineOf<T> routine = m_Start();
            for (int i = 0; i < kMaxFrames && routine.Resume(); ++i) {
            }
        } catch (const std::exception& error) {
            Log(CFastString("[Net] An error occurred while a game was being ended: ") + error.what());
        } catch (const CClassicBufferException& error) {
            Log("[Net] An error occurred while a game was being ended: " + ToUtf8(error.Text));
        }
    }
    void SetDue(bool isDue) { m_IsDue = isDue; }
    CMwRoutineOf<T> Start() const { return m_Start(); }

private:
    const FStart m_Start;
    bool m_IsDue;
};

void ReturnToMenus(CGameNetwork& session)
{
    SetGameState(session, kNetMenus, true);
    Log("[GameCtnApp] network menu.");
    session.IsRoundRunning = session.HasGameSetUpBegun = false;
    CMwCmdBufferCore::s_Instance->SetSimulationTimeFactor(1);
    if (session.IsServer) {
        DisconnectAllPlayers(session);
        SetIsServer(session, false);
    } else
        LeaveServer(session);
    session.Visit = nullptr;
    ClearChatHistory(session);
    session.IsInNetworkGame = session.FileTransfer->WaitForDownload = false;
    if (g_PlayerIds.GetRangeSize() != 0) {
        SetIsServer(session, true);
        SetIsServer(session, false);
    }
}

// Leaves the game when the main loop has ended, so that the other players do not wait for this one.
CMwRoutine LeaveGame(CGameNetwork& session)
{
    if (session.IsInNetworkGame && session.FileTransfer) ReturnToMenus(session);
    if (session.Client) EnableNetwork(session, true, EPorts::Any);
    co_return;
}

CMwRoutine Host(CGameNetwork& session)
{
    static bool s_IsWarned = false;
    session.ServerInfo->CallVoteEnabled = session.VoteRules.TimeOut != 0;
    OpenServerLog(session);
    SetHosting(session, true);
    session.IsInNetworkGame = true;
    session.LocalPlayer->WishSpectator = CurrentGame().IsDedicatedServer;
    session.LocalPlayer->HasPlayerPlace = !CurrentGame().IsDedicatedServer;
    session.LocalPlayer->IsReferee = false; // the player may have been a referee on the last server
    EnterSession(session, *session.LocalPlayer, CurrentGame().Profile.Get());
    if (s_IsWarned || !SockAddrIsPrivate(session.Server->Info->LocalTcp) || !IsPlayingOnInternet(session)) co_return;
    co_await ShowMessageAndWait(
        session, u" - Warning! - \nYou seem to be on a private network.\nUnless you have configured your "
                 u"NAT,\nother players on internet will not be\nable to join in...");
    s_IsWarned = true;
}

CMwRoutine Join(CGameNetwork& session, CGameNetwork::SMenuChoice choice)
{
    const CShownDialog wait = ShowWait(u"Joining server...");
    const auto isCancelled = [&] { return wait.IsWaitCancelled(); };
    session.IsInNetworkGame = session.FileTransfer->WaitForDownload = true;
    EnterSession(session, *session.LocalPlayer, CurrentGame().Profile.Get());
    session.Visit = std::make_unique<CGameVisit>(session, *choice.Server);
    const auto ask = [&] {
        session.ErrorText.clear();
        session.IsConnectionGone = false;
        session.Browser->JoinServer(*choice.Server, choice.Role, choice.Password);
    };
    ask();
    ApplyNetRates(session);
    const auto isThere = [&] { return IsInGame(session) && IsServerStateIn(session, kNetAnyGame); };
    // Whether this program has stood still for so long that the server may have ended the connection. If the connection
    // is gone after that, the program asks once more to join.
    bool hasStoodStill = false;
    for (u32 last = Now(); !isThere() && !isCancelled(); co_await NextFrame()) {
        hasStoodStill |= Now() - std::exchange(last, Now()) >= g_NetSettings.HandshakeTimeout;
        if (!session.IsConnectionGone) continue;
        if (!std::exchange(hasStoodStill, false) && !session.Visit->TakeSubstituteLogin()) break;
        ask();
    }
    if (isCancelled())
        LeaveServer(session);
    else if (session.IsConnectionGone && session.ErrorText.empty())
        session.ErrorText = u"Could not connect.";
    if (!IsInGame(session)) co_return;
    if (!session.IsServer) {
        session.ServerInfo->CopyFromServerInfo(*choice.Server->ServerInfo);
        session.Visit->TellWherePlayerIs();
    }
    session.OnJoinedServer(*session.ServerInfo);
}

// Shows a message if datagrams have never got through. Nobody is told if they did, because they may only be lost for a
// while, for example if the server is busy. Does not wait until the player closes the message, because the race begins
// meanwhile.
void TellOfMissingUdp(const CGameNetwork& session, std::optional<CShownDialog>* message)
{
    const CNetConnection* const server = session.Client->GetMainConnection();
    if (!server || server->UdpOk || server->LatestUDPActivity != 0) return;
    const CMwNodRef<CGameDialogs> dialogs = GetDialogs();
    const CFastStringInt text =
        Translated(u"Could not establish UDP connection:\nFalling back to TCP only.\nTo improve "
                   u"your online experience,\ntry configuring your firewall!");
    message->emplace(*dialogs, dialogs->DoMessage(text, u"OK"));
}

// Waits up to half a minute for the list. The download goes on after that, because the list also counts if it comes
// later.
CMwRoutine FetchBlackList(CGameNetwork& session)
{
    constexpr u32 kLongest = 30000;
    Log("Getting remote blacklist...");
    const CShownDialog wait = ShowWait(u"Get remote blacklist...");
    CMwNodRef<CNetMasterServerDownload> running;
    const auto take = [link = CMwNodLink<CGameNetwork>(&session)](const CNetMasterServerDownload& ended) {
        const bool isRead =
            link && ended.ErrorCode == 0 && link->Lists->Black.AddFromXml(ended.Data) != CGameLoginFile::Damaged;
        Log(isRead ? "...OK" : "...Failed");
    };
    const CMwNodRef<CGameMasterServer> server = session.MasterServer.Get();
    if (!server || !server->StartGet(&running, session.Settings.BlackListUrl, {}, take)) co_return Log("...Failed");
    for (const u32 start = Now(); !running->Finished && Now() - start < kLongest; co_await NextFrame())
        if (wait.IsWaitCancelled()) co_return server->CancelDownload(*running);
}

// The host begins the next round, and the other players wait until it has done so. Returns when this player is part of
// the round, or when the host has begun another one. Returns false if the game is over, or if the player has given up
// waiting.
CMwRoutineOf<bool> StartRound(CGameNetwork& session)
{
    CGameNetPlayerInfo& local = *session.LocalPlayer;
    const auto number = [&] { return session.ServerInfo->ChallengeSequenceNumber; };
    if (session.IsHosting) {
        ++session.ServerInfo->ChallengeSequenceNumber;
        session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::State);
        SendServerInfo(session);
    } else if (!co_await WaitForServer(session, [&] { return number() > local.ChallengeSequenceNumber; }))
        co_return false;
    local.ChallengeSequenceNumber = number();
    SetGameState(session, kNetRoundStart, !session.IsHosting);
    MemberOf(session, local).IsPending = true;
    const auto isReady = [&] {
        return MemberOf(session, local).Sync == SGameNetMember::Synchronised ||
               number() > local.ChallengeSequenceNumber;
    };
    if (!co_await WaitForServer(session, isReady)) co_return false;
    session.Client->TimeSync.Threshold = g_GameNetTuning.ClockThreshold;
    session.Client->TimeSync.UnusedSmoothing = g_GameNetTuning.UnusedClockSmoothing;
    session.Client->TimeSync.Lookahead = g_GameNetTuning.ClockCatchUpTime;
    co_return true;
}

struct SRoundOfListener {
    explicit SRoundOfListener(CGameNetwork& session) : Session(session)
    {
        if (Session.EventListener) Session.EventListener->OnBeginRound(Session);
    }
    ~SRoundOfListener()
    {
        // At the end of a round, only the host cancels a vote, and its message tells the other players. If their
        // machines cancelled it themselves, a slow one could cancel the next vote.
        if (Session.IsHosting) CancelCallVote(Session);
        if (Session.EventListener) Session.EventListener->OnEndRound(Session);
        Session.OnRoundEnded();
    }
    CGameNetwork& Session;
};

CMwRoutineOf<ENext> PlayRound(CGameNetwork& session)
{
    SetGameState(session, kNetPlaying, true);
    session.OnRoundStarted();
    session.FileTransfer->WaitForDownload = false;
    if (session.IsHosting) CancelCallVote(session);
    co_await NextFrame();
    const SRoundOfListener listener(session);
    const ENext next = co_await session.MainLoop_PlayRound();
    co_return next;
}

// If the game is over, the reason is kept for the menus, because a message there holds up nobody.
CMwRoutineOf<ENext> EndRound(CGameNetwork& session, CEnding<ENext>& roundEnd, bool mustLeave)
{
    const CFastStringInt reason = std::exchange(session.ErrorText, {});
    const bool isInterrupted = !session.IsHosting && (mustLeave || !IsPlaying(session));
    const ENext next = co_await roundEnd.Start();
    roundEnd.SetDue(false);
    if (isInterrupted && !reason.empty())
        session.ErrorText =
            FormatArgs(Translated(u"The match was interrupted:\n%1\nReturning to menus."), { Translated(reason) });
    else if (mustLeave)
        session.ErrorText = reason;
    co_return next;
}

CMwRoutine PlayGame(CGameNetwork& session, CGameNetwork::SMenuChoice choice, CEnding<ENext>& roundEnd)
{
    SImageOverlay loadingImage;
    std::optional<CShownDialog> udpMessage;
    CHmsViewport* const viewport = session.App ? session.App->Viewport.Get() : nullptr;
    if (!session.IsHosting) session.Browser->CancelServerQueries();
    session.HasGameSetUpBegun = true;
    const CGameNetwork::SSetUp setUp = co_await session.MainLoop_SetUp();
    if (setUp.HasFailed || !IsInGame(session)) co_return;
    if (!session.IsHosting) {
        if (!co_await WaitForServer(session, [&] { return IsServerStateIn(session, kNetInRound); })) co_return;
        if (choice.Role == EGameRole::Referee) co_await session.MainLoop_RefereeSetUp(choice.Password);
    } else if (!session.Settings.BlackListUrl.empty())
        co_await FetchBlackList(session);

    SetGameState(session, kNetSetUp, true);
    co_await NextFrame(); // gives Tick the chance to send the new state to the other machines
    bool mayPlay = co_await WaitForServer(session, [&] { return IsPlaying(session); });
    if (mayPlay && session.App) session.App->Sounds->PlayInterfaceSound(kSoundOnStartChallenge);
    for (bool isFirst = true;; isFirst = false) {
        roundEnd.SetDue(true);
        if (mayPlay) mayPlay = co_await StartRound(session);
        if (mayPlay) {
            loadingImage.Show(setUp.LoadingImage.Nod(), viewport);
            const ENext next = co_await session.MainLoop_RoundPrepare(isFirst);
            loadingImage.Hide();
            session.IsRoundRunning = true;
            mayPlay = next == ENext::GoOn;
        }
        if (mayPlay && IsPlaying(session)) {
            if (isFirst && !session.IsHosting) TellOfMissingUdp(session, &udpMessage);
            const ENext next = co_await PlayRound(session);
            mayPlay = next == ENext::GoOn;
        }
        SetGameState(session, kNetRoundEnd, true);
        CMwCmdBufferCore::s_Instance->SetGamePaused(false);
        if (!mayPlay && session.IsServer) DisconnectAllPlayers(session);
        if (!mayPlay && !session.IsServer) LeaveServer(session);
        const ENext next = co_await EndRound(session, roundEnd, !mayPlay);
        if (next == ENext::Leave || !mayPlay || !IsPlaying(session)) co_return;
    }
}

// Plays one game after the other, with the menus in between.
CMwRoutine PlayGames(CGameNetwork& session, CEnding<void>& gameEnd, CEnding<ENext>& roundEnd)
{
    if (session.MasterServer) session.MasterServer->RequestLiveUpdate({ .EvenIfSignedOut = true });
    for (;;) {
        ReturnToMenus(session);
        // The music of the last race may still be playing.
        if (session.App) session.App->Sounds->PlayMenuMusic(CGameMenuSounds::Menus, false);
        co_await NextFrame();
        if (!session.ErrorText.empty()) co_await ShowMessageAndWait(session, std::exchange(session.ErrorText, {}));
        session.IsConnectionGone = false;
        if (session.IsApplicationQuitting) co_return;

        const bool isRemembered = session.PendingJoin.has_value();
        CGameNetwork::SMenuChoice choice;
        if (isRemembered)
            choice = *std::exchange(session.PendingJoin, {});
        else
            choice = co_await session.MainLoop_Menus();
        session.ServerInfo->ChallengeSequenceNumber = 0;
        ResetLocalPlayer(session);
        const bool isAsked = session.App && session.App->ServerRequest.Kind != SGameServerRequest::None;
        // isAsked: the application has a new request for a networked game, for which this loop has to end first
        if (choice.Action == CGameNetwork::EMenuAction::Quit || isAsked) break;
        session.IsGameChosenByTool = choice.IsOfTool;
        if (choice.Server && choice.Server->TitleIdName != GetCurrentTitleId()) {
            session.ErrorText = isRemembered ? u"Wrong title." : u"";
            if (isRemembered) continue;
            session.PendingJoin = choice; // the application changes to the server's title, and then runs MainLoop again
            co_return;
        }
        gameEnd.SetDue(true);
        if (choice.Action == CGameNetwork::EMenuAction::Host)
            co_await Host(session);
        else if (choice.Server)
            co_await Join(session, choice);
        if (IsInGame(session)) {
            co_await PlayGame(session, choice, roundEnd);
            co_await gameEnd.Start();
        }
        gameEnd.SetDue(false);
    }
    session.Browser->CancelServerQueries();
    session.ServerInfo->ClearServerHostName();
    if (session.MasterServer) session.MasterServer->RequestLiveUpdate({ .EvenIfSignedOut = true });
}

} // namespace

CMwRoutineOf<ENext> CGameNetwork::MainLoop_RoundEnd() { co_return ENext::Leave; }

CMwRoutine CGameNetwork::MainLoop_Clean()
{
    ResetLocalPlayer(*this);
    for (auto& [player, member] : Members->All) member.IsPending = false;
    co_return;
}

CMwRoutine CGameNetwork::MainLoop()
{
    const CEnding<void> sessionEnd([this] { return LeaveGame(*this); }, true);
    CEnding<void> gameEnd([this] { return MainLoop_Clean(); }, false);
    CEnding<ENext> roundEnd([this] { return MainLoop_RoundEnd(); }, true);
    if (EnableNetwork(*this, true)) {
        // Since the main loop last ran, the ports may have changed, and the player may have signed in.
        PublishServerAddress(*this);
        co_await PlayGames(*this, gameEnd, roundEnd);
    } else
        co_await ShowMessageAndWait(*this, u"Could not initialize the network.");
    roundEnd.SetDue(false); // the destructor of `roundEnd` ends the round only if this loop is destroyed earlier
}
