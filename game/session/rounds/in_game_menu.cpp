/*
 * Shows the menu over a running game and carries out what the player chooses in it. RunInGameMenu
 * shows the pages and waits, and ProcessInGameAnswer looks up the answer in a table of handlers. A
 * handler is a routine that may ask further questions, and its result tells the caller what is
 * still to be done, or None if nothing is. A host can change the game directly, while guests of a
 * server call a vote for the same change. The handlers hold a counted reference to the session,
 * because it has to outlast their waits.
 */
#include "game/session/rounds/in_game_menu.h"

#include "game/application/content/script_settings.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/replays.h"
#include "game/application/translated.h"
#include "game/local_game.h"
#include "game/map/document/challenge.h"
#include "game/menus/in_game/change_team_dialog.h"
#include "game/menus/in_game/in_game_answers.h"
#include "game/menus/in_game/vote_dialog.h"
#include "game/menus/menu_answers.h"
#include "game/players/player_info.h"
#include "game/players/team_profile.h"
#include "game/replays/replay_record.h"
#include "game/session/ctn_network.h"
#include "game/session/players.h"
#include "game/session/rounds/dialogs.h"
#include "game/session/rounds/in_game_dialogs.h"
#include "game/session/rounds/map_file.h"
#include "game/session/rounds/map_list.h"
#include "game/session/rounds/questions.h"
#include "game/session/rounds/screen_interfaces.h"
#include "game/session/rounds/seats.h"
#include "game/session/tools/kept_settings.h"
#include "game/session/tools/mode_settings.h"
#include "game/session/tools/votes.h"
#include "game/session/visit.h"

#include <algorithm>

namespace {

constexpr u32 kMenuPatience = 60000; // in ms: how long a question or a message waits for the player
using FSession = CMwNodRef<CGameCtnNetwork>;
using FAction = CMwRoutineOf<EInGameAction>;

CMwRoutineOf<bool> AskInGame(const char16_t* question)
{
    const CMwNodRef<CGameDialogs> dialogs = GetDialogs();
    const auto answer = dialogs->DoAskYesNo({ .Message = Translated(question) });
    // Only a clear yes counts. A cancelled question and one that times out both give false.
    co_return co_await WaitForAnswer(dialogs, answer, kMenuPatience) == EDialogAnswer::Yes;
}

// Asks the player who decides about the game. Guests of a server are not asked, because they can only call votes.
CMwRoutineOf<bool> AskUnlessGuest(FSession session, const char16_t* question)
{
    const bool isGuest = session->IsInNetworkGame && !session->IsHosting;
    // For a guest, the left side is already false, so no dialog opens and the caller gets the same
    // result as after a no.
    co_return !isGuest && co_await AskInGame(question);
}

// Takes the text by value, so that the routine has its own copy while it waits.
CMwRoutine TellInGame(CFastStringInt text)
{
    const CMwNodRef<CGameDialogs> dialogs = GetDialogs();
    co_await WaitForAnswer(dialogs, dialogs->DoMessage(text, u"OK"), kMenuPatience);
}

FAction AskRestart(FSession session)
{
    // Players who train alone restart a map dozens of times.
    if (!session->IsInNetworkGame && session->App && !HasSeveralPlayers(session->App->LocalGame.Kind))
        co_return EInGameAction::RestartMap;
    const bool isWanted = co_await AskUnlessGuest(session, u"Really restart?");
    // A declined restart has a result of its own, so the caller can tell it from an answer that
    // needs no action.
    co_return isWanted ? EInGameAction::RestartMap : EInGameAction::RestartDeclined;
}
FAction AskNextMap(FSession session)
{
    const bool isWanted = co_await AskUnlessGuest(session, u"Really go to next race?");
    co_return isWanted ? EInGameAction::NextMap : EInGameAction::NextMapDeclined;
}
FAction AskBalance(FSession session)
{
    const bool isWanted = co_await AskUnlessGuest(session, u"Really balance teams?");
    co_return isWanted ? EInGameAction::BalanceTeams : EInGameAction::None;
}

FAction ChangeSeat(FSession session)
{
    co_await SwitchSeat(session);
    co_return EInGameAction::None;
}

// The choice is a template parameter and not an argument, so that both variants fit the handler
// type of the table.
template <bool IsPrevious> FAction SaveNetworkReplay(FSession session)
{
    auto replay = session->NetPlayground ? session->NetPlayground->GetReplay(IsPrevious) : nullptr;
    // The playground may have no previous replay, or one with nothing in it. The replay that the
    // session kept from the last race then takes its place, if there is one.
    if (IsPrevious && session->LastRaceReplay && (!replay || replay->IsNothingToSave()))
        replay = session->LastRaceReplay;
    if (!replay)
        co_await TellInGame(Translated(u"No replay to save"));
    else if (session->App)
        co_await SaveReplay(*session->App, replay,
                            Translated(IsPrevious ? u"Save previous race replay" : u"Save network replay"));
    co_return EInGameAction::None;
}

STeamsToJoin ListTeams(const CGameCtnNetwork& session)
{
    STeamsToJoin choice;
    // Teams count from 1 and the array from 0, hence the `team - 1` below.
    for (u32 team : { 1, 2 }) {
        const CFastStringInt& name = session.GetCtnServerInfo().GetTeamProfile(team).GetName();
        choice.Teams[team - 1].Name = choice.Teams[team - 1].DisplayName = name;
    }
    for (const auto& player : session.PlayingPlayers) {
        const u32 team = static_cast<const CGamePlayerInfo&>(*player).PlaygroundTeamRequested;
        // Players who have requested neither team are left out of both lists.
        if (team == 1 || team == 2) choice.Teams[team - 1].Players.push_back({ player->Name });
    }
    return choice;
}

FAction ChangeTeam(FSession session)
{
    constexpr u32 kPatience = 15000; // in ms: how long the dialog waits for an answer
    const CMwNodRef<CGameCtnMenus> menus = session->App ? session->App->Menus : nullptr;
    // Without menus there is nobody to ask, so the team stays as it is.
    if (!menus) co_return EInGameAction::None;
    const auto shown = menus->Part<CChangeTeamDialog>().DialogChangeTeam(ListTeams(*session));
    const u32 answer = co_await WaitForAnswer(menus, shown, kPatience);
    // If the time runs out, the answer is neither of these, and the player stays in the team.
    if (answer == kInGameJoinTeam1 || answer == kInGameJoinTeam2) {
        // Gives 1 for the first answer and 2 for the second, which requires that kInGameJoinTeam2
        // directly follows kInGameJoinTeam1.
        static_cast<CGamePlayerInfo&>(*session->LocalPlayer).PlaygroundTeamRequested = answer - kInGameJoinTeam1 + 1;
        session->LocalPlayer->MarkChanged();
    }
    co_return EInGameAction::None;
}

FAction KeepMap(FSession session)
{
    // The refusal is the default, and is replaced only if the server allows downloads.
    CFastStringInt text = Translated(u"Download disabled by the server");
    if (session->GetCtnServerInfo().AllowDownload) {
        const std::optional<SResult> saved = session->MapFile->SaveAmongDownloads();
        // There are three outcomes: no result means that the map was there already, and otherwise
        // the result tells success or failure. The test for no result has to come first, because
        // `*saved` may only be read if there is one.
        text = !saved   ? Translated(u"Map already downloaded")
               : *saved ? Translated(u"Map downloaded")
                        : Translated(u"Could not save the map!", saved->Why);
    }
    co_await TellInGame(std::move(text));
    co_return EInGameAction::None;
}

// The player's answer to a vote. It only counts for the vote that the player was asked about, because the next one asks
// something else.
class CBallot : public CMwNod {
public:
    explicit CBallot(FSession session) : m_Session(std::move(session)), m_Vote(m_Session->CallVote.Id) {}
    // Being open is not enough. If vote 7 ends and vote 8 opens while the dialog is still shown, a
    // ballot for vote 7 is no longer due.
    bool IsDue() const { return m_Session->CallVote.IsOpen && m_Session->CallVote.Id == m_Vote; }
    void Cast(bool isYes)
    {
        if (IsDue()) m_Session->CastVote(isYes);
    }

private:
    // Has to stay above m_Vote: members are set in the order of their declaration, and the
    // constructor reads the id of the vote through this one.
    const FSession m_Session;
    const u16 m_Vote;
};

FAction Vote(FSession session)
{
    const CMwNodRef<CGameCtnMenus> menus = session->App ? session->App->Menus : nullptr;
    // Remembers the vote that is open now, before the first wait. The dialog calls back into this
    // object, so the reference here has to live as long as the dialog.
    const CMwNodRef<CBallot> ballot = new CBallot(session);
    if (!ballot->IsDue()) co_await TellInGame(Translated(u"You cannot vote."));
    // Checks again after the message. A vote that opened meanwhile has another id, so it does not
    // bring up the dialog.
    if (!menus || !ballot->IsDue()) co_return EInGameAction::None;
    // The dialog is resumed by hand, one step per frame, and not awaited. That way, the loop also
    // ends when the vote closes before the player has answered, and the dialog is destroyed with
    // this routine.
    CMwRoutine dialog = CVoteDialog::DialogVote(menus, GetCallVoteQuestion(*session), { *ballot, &CBallot::Cast });
    while (ballot->IsDue() && dialog.Resume()) co_await NextFrame();
    co_return EInGameAction::None;
}

// Calls a vote. If it is refused, the player is told why.
CMwRoutine CallVoteAndTell(FSession session, CFastString command, std::optional<u32> map = {})
{
    CRpcEnv fault;
    // The parameters are always an array: map 2 gives one with the single number 2, and without a
    // map it is empty.
    xmlrpc_value* const parameters =
        map ? xmlrpc_build_value(fault, "(i)", xmlrpc_int32(*map)) : xmlrpc_build_value(fault, "()");
    // An empty text means that the vote was called.
    const CFastString refusal = co_await CallVoteOn(session.Get(), command, CRpcValue(parameters));
    if (!refusal.empty()) co_await TellInGame(FormatCallVoteError(refusal));
}

// The question and the command are plain pointers that are used after a wait, so callers have to
// pass texts that stay, such as literals.
FAction AskToCallVote(FSession session, const char16_t* question, const char* command)
{
    if (co_await AskInGame(question)) co_await CallVoteAndTell(session, command);
    co_return EInGameAction::None;
}
FAction CallVoteRestart(FSession session)
{
    // Not a coroutine itself: it only hands on the routine of AskToCallVote. The two functions
    // below work the same way.
    return AskToCallVote(session, u"Do you really want to CallVote to restart?", "RestartMap");
}
FAction CallVoteNextMap(FSession session)
{
    return AskToCallVote(session, u"Do you really want to CallVote to go to next map?", "NextMap");
}
FAction CallVoteBalanceTeams(FSession session)
{
    return AskToCallVote(session, u"Do you really want to CallVote to balance teams?", "AutoTeamBalance");
}

FAction JumpToMap(FSession session)
{
    // GetMapList gives a routine and not a finished list. The dialog function waits for it.
    const CMapListDialog::SChoice choice = co_await IngameDialog_JumpToMap(session.Get(), GetMapList(session));
    if (choice.Action == CMapListDialog::SChoice::None) co_return EInGameAction::None;
    const bool isOnlyNext = choice.Action == CMapListDialog::SChoice::SetNextMap;
    const char* const command = isOnlyNext ? "SetNextMapIndex" : "JumpToMapIndex";
    // For example, if map 2 is chosen as the next one, a guest calls a vote on SetNextMapIndex
    // with the number 2, and a host runs the same command at once with the text "2".
    if (!session->IsHosting)
        co_await CallVoteAndTell(session, command, choice.Map);
    else if (!session->RunVotableCommand(command,
                                         { std::to_string(choice.Map) })) // the map has left the list meanwhile
        co_await TellInGame(Translated(u"Map not found."));
    co_return EInGameAction::None;
}

FAction EditSettings(FSession session)
{
    if (!session->App) co_return EInGameAction::None;
    const auto settings = co_await EditServerScriptSettings(session->App.Get());
    // No settings and an empty set are treated alike: nothing is changed and no vote is called.
    if (!settings || settings->empty()) co_return EInGameAction::None;
    if (session->IsHosting) {
        // Created before the settings change and destroyed at the end of this block, so it spans
        // the whole change.
        const CServerSettingsKeeper keeper(session.Get());
        SetServerScriptSettings(*session, *settings);
        co_return EInGameAction::None;
    }
    // A guest cannot set anything here, so the same settings are put to the vote.
    const CFastString refusal = co_await CallVoteApplyScriptSettings(session, *settings);
    if (!refusal.empty()) co_await TellInGame(FormatCallVoteError(refusal));
    co_return EInGameAction::None;
}

FAction SwitchFavourite(FSession session)
{
    // Needs a visit, because the server is identified by its login there, and a handler that can
    // store the change.
    if (!session->Visit || !session->ChangeFavourite) co_return EInGameAction::None;
    CGameCtnNetServerInfo& server = session->GetCtnServerInfo();
    // The mark changes only after the change has been reported as done, so a failure leaves it as
    // it was.
    if (co_await session->ChangeFavourite(session->Visit->ServerLogin, !server.IsFavourite))
        server.IsFavourite = !server.IsFavourite;
    co_return EInGameAction::None;
}

// Shows the dialog of the players, and waits until it is closed. The menus themselves handle what is clicked in it.
FAction ShowPlayers(FSession session)
{
    const CMwNodRef<CGameCtnMenus> menus = session->App ? session->App->Menus : nullptr;
    if (!menus || !menus->RunAction("DialogPlayerProfile")) co_return EInGameAction::None;
    // The destructor closes the dialog on every way out, also when the routine is destroyed while
    // it waits for a frame.
    const struct SDialog {
        ~SDialog() { Menus.RunAction("DialogPlayerProfile_OnOk"); }
        CGameCtnMenus& Menus;
    } dialog{ *menus };
    // Waits a frame before the first check, so that the dialog has time to appear.
    do co_await NextFrame();
    while (menus->IsDialogFrameShown("FramePlayerProfile"));
    co_return EInGameAction::None;
}

// Downloads the replay of a record that the player has chosen in the rankings of the map.
FAction FetchReplay(FSession session)
{
    const CGameCtnChallenge* const map = session->App ? session->App->GetChallenge() : nullptr;
    // A map was found, so the application exists as well. The id is read from the map before the
    // wait begins.
    if (map) co_await session->App->Flow->FetchReplay(map->Identifier.Id, session->App->Menus->SelectedName);
    co_return EInGameAction::None;
}

// Gives up a run on this machine. In a networked game, the race goes on. On a shared screen, it would end for all
// players, so they are asked whether to go to the next map.
FAction Retire(FSession session)
{
    // The result is None in a network game, the player's decision about the next map on a shared
    // screen, and Retire for the rest.
    if (session->IsInNetworkGame) co_return EInGameAction::None;
    const bool isShared = session->App && session->App->LocalGame.Kind == kLocalSplitScreen;
    co_return isShared ? co_await AskNextMap(session) : EInGameAction::Retire;
}

// For answers that need no questions: makes a function of the handler type that gives a fixed
// result.
template <EInGameAction Action> FAction Answer(FSession) { co_return Action; }

// Links the answers of the menu to their handlers. The search takes the first match, so an answer
// should stand here once, while a handler may serve several answers, as EditSettings does.
constexpr struct {
    u32 Chosen;
    FAction (*Run)(FSession session);
} kInGameHandlers[] = {
    { kInGameFetchReplay, FetchReplay },
    { kInGameRestart, AskRestart },
    { kInGameNextMap, AskNextMap },
    { kInGameBalanceTeams, AskBalance },
    { kInGameSwitchSeat, ChangeSeat },
    { kInGameSaveReplay, SaveNetworkReplay<false> },
    { kInGameSavePreviousReplay, SaveNetworkReplay<true> },
    { kInGameChangeTeam, ChangeTeam },
    { kInGameQuit, Answer<EInGameAction::Leave> },
    { kInGameSaveChallenge, KeepMap },
    { kInGameRetire, Retire },
    { kInGamePlayerProfile, ShowPlayers },
    { kInGameVote, Vote },
    { kInGameVoteRestart, CallVoteRestart },
    { kInGameVoteNextMap, CallVoteNextMap },
    { kInGameVoteBalanceTeams, CallVoteBalanceTeams },
    { kInGameSwitchFavourite, SwitchFavourite },
    { kInGameScriptSettings, EditSettings },
    { kInGameServerSettings, EditSettings },
    { kInGameMapList, JumpToMap },
    { kInGameBindingsDone, Answer<EInGameAction::BindingsDone> },
};

} // namespace

CMwRoutineOf<EInGameAction> ProcessInGameAnswer(FSession session, u32 answer)
{
    const auto* const handler =
        std::ranges::find(kInGameHandlers, answer, [](const auto& each) { return each.Chosen; });
    // Returns the routine of the handler without starting a coroutine here. An answer that is not
    // in the table gives an empty routine.
    return handler == std::end(kInGameHandlers) ? FAction() : handler->Run(session);
}

CMwRoutineOf<EInGameAction> RunInGameMenu(FSession session)
{
    const CMwNodRef<CGameCtnMenus> menus = session->App ? session->App->Menus : nullptr;
    // Each turn shows one page. The two answers that switch pages only change the name and go
    // round again, and other answers end the loop.
    for (const char* page = "FrameDialogInGameMenu";;) {
        CGameMenuFrame* const frame = menus ? menus->FindDialog(page) : nullptr;
        // Without the page, the player could not choose anything, so the result is to leave the
        // game.
        if (!frame) co_return EInGameAction::Leave;
        // No time limit here, unlike in the questions that follow: the menu stays until the player
        // chooses.
        const u32 answer = co_await WaitForAnswer(menus, menus->ShowDialog(frame));
        if (answer == kInGameAdvanced)
            page = "FrameDialogInGameMenuAdvanced";
        else if (answer == kInGameCancelAdvanced)
            page = "FrameDialogInGameMenu";
        else
            co_return co_await ProcessInGameAnswer(session, answer);
    }
}
