/*
 * Changes whether a player plays, watches or referees, and which team he is on. On the player's
 * machine, SwitchSeat gets a password if one is needed, sends a request and waits until OnAnswer
 * stores the reply in the session's SeatRequest; only then does it change the local wish. On the
 * server, OnSeatRequest and OnRefereeRequest check a request, update the player's info and the
 * role kept with his connection, and always send an answer. Teams are kept in each player's
 * PlaygroundTeamRequested, which SetTeam changes and AssignTeam and BalanceTeams read to even out
 * the sides.
 */
#include "game/session/rounds/seats.h"

#include "core/archive_fields.h"
#include "game/application/translated.h"
#include "game/online/master_server.h"
#include "game/players/player_info.h"
#include "game/session/admission.h"
#include "game/session/ctn_network.h"
#include "game/session/game_server.h"
#include "game/session/play/chat.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/rounds/dialogs.h"
#include "game/session/sending.h"
#include "game/session/wait.h"

#include <algorithm>

// Changes the wish of a player on this machine. It asks no server, so SwitchSeat calls it only
// once the server has agreed.
void SetWishSpectator(CGameCtnNetwork& session, CGameNetPlayerInfo& player, bool watches)
{
    // The wish of a Net player comes from his own machine, so it is not changed here. An unchanged
    // wish must not mark anything as changed.
    if (player.PlayerType == CGameNetPlayerInfo::EPlayerType::Net || player.WishSpectator == watches) return;
    player.WishSpectator = watches;
    // A place is gained by playing but not lost by watching, so a player who only watches for a
    // while can return without a password.
    player.HasPlayerPlace |= !watches;
    // Starting to play ends the referee role, but starting to watch does not grant it.
    player.IsReferee &= watches; // referees only watch
    player.MarkChanged();
    session.LocalPlayer->MarkChanged();
}

// What the server does when a player asks for another role.

using ESeatRefusal = CGameCtnNetForm::ESeatRefusal;

// Returns null if this machine runs no server or the player has no connection to it, so callers
// must test the result.
static SNetServerConnectionRef FindConnection(const CGameCtnNetwork& session, const CGameNetPlayerInfo& player)
{
    return session.Server ? session.Server->FindPlayer(player.GetPlayerId()) : nullptr;
}

// Without a connection this gives a default address, which the guest and password checks then
// receive.
static SSockAddr GetAddress(const CGameCtnNetwork& session, const CGameNetPlayerInfo& player)
{
    const SNetServerConnectionRef client = FindConnection(session, player);
    return client ? client->TcpAddress : SSockAddr();
}

// Does nothing for a player without a connection, since the role is stored in the connection's
// info.
static void SetRole(const CGameCtnNetwork& session, const CGameNetPlayerInfo& player, EGameRole role)
{
    if (const SNetServerConnectionRef client = FindConnection(session, player)) InfoOf(*client).Role = role;
}

// Lets a player play from now on, or returns why not.
static ESeatRefusal GivePlayerPlace(CGameCtnNetwork& session, CGamePlayerInfo& player, const SMd5& proof)
{
    // The order of the checks decides which refusal the player sees. The ladder limit comes before
    // the test for a place, so even a player who holds a place is refused if his score is below
    // the minimum.
    const CGameCtnNetServerInfo& server = session.GetCtnServerInfo();
    const bool countsPoints = server.LadderMode == CGameCtnNetServerInfo::ELadderMode::Forced;
    if (!session.IsHosting) return ESeatRefusal::NotNow;
    if (countsPoints && player.Ladder.LadderScore < server.LadderServerLimitMin) return ESeatRefusal::TooFewPoints;
    // Whoever kept his place while watching gets it back without a password, a count of places or
    // a new team.
    if (player.HasPlayerPlace) return ESeatRefusal::None;
    const SSockAddr address = GetAddress(session, player);
    // Guests skip both the count of places and the password. A player for whom only `takesNoPlace`
    // holds may join a full server, but still has to give the password.
    if (!IsGuestOfServer(session, player.GetLogin(), address)) {
        const bool takesNoPlace = TakesNoPlaceAsGuest(session, player.GetLogin(), EGameRole::Player);
        if (!takesNoPlace && server.Places.Players >= server.Places.MaxPlayers) return ESeatRefusal::NoPlayerPlace;
        const CNetPasswordThrottle::EResult result = TryServerPassword(address, proof, { server.GetPlayerPassword() });
        // An attempt made too soon is not reported as a wrong password, because the password may
        // well be right.
        if (result == CNetPasswordThrottle::TooEarly) return ESeatRefusal::NotNow;
        if (result == CNetPasswordThrottle::Wrong) return ESeatRefusal::WrongPassword;
    }
    player.HasPlayerPlace = true;
    player.WishSpectator = false; // set here already, because the player's machine reports it only later
    SetRole(session, player, EGameRole::Player);
    // Chooses the team anew, because the one that the player got on joining may be the larger one by now.
    AssignTeam(session, player.GetPlayerId());
    session.UpdatePlayerCounts();
    if (session.MasterServer) session.MasterServer->RequestLiveUpdate();
    return ESeatRefusal::None;
}

// Reads the fields in the order in which SwitchSeat writes them: first the wish, then the check
// value. A wish to watch is granted to any known player without further checks, and he keeps his
// place.
void OnSeatRequest(CGameCtnNetwork& session, CClassicArchive& archive, u8 id)
{
    bool wantsToWatch = false;
    SMd5 proof = {};
    DoFields(archive, wantsToWatch, proof);
    auto* const player = static_cast<CGamePlayerInfo*>(FindPlayerInfoById(session, id));
    const ESeatRefusal refusal =
        player && !wantsToWatch ? GivePlayerPlace(session, *player, proof) : ESeatRefusal::None;
    // An unknown id also has the refusal None, so the first byte must test `player` too. Such an
    // answer carries 0 and 0, which the asking side shows as an unknown error.
    CGameCtnNetForm answer(CGameCtnNetForm::SeatAnswer);
    answer.Payload.Write(u8(player && refusal == ESeatRefusal::None), u8(refusal));
    SendGameForm(session, answer, id, true);
}

// Keeps the player's info and the role of his connection in step. A referee who steps down becomes
// a player if he holds a place, otherwise a spectator.
void SetRefereeRole(CGameCtnNetwork& session, CGameNetPlayerInfo& player, bool isReferee)
{
    SetPlayerReferee(session, player, isReferee);
    if (isReferee || player.HasPlayerPlace)
        SetRole(session, player, isReferee ? EGameRole::Referee : EGameRole::Player);
    else
        SetRole(session, player, EGameRole::Spectator);
}

// An empty referee password means that nobody can become referee by request, so it is refused
// before any attempt is counted as right or wrong.
static CGameCtnNetForm::ERefereeRefusal CheckReferee(const CGameCtnNetwork& session, const CGameNetPlayerInfo& player,
                                                     const SMd5& proof)
{
    using enum CGameCtnNetForm::ERefereeRefusal;
    const CFastString& password = session.ServerInfo->GetRefereePassword();
    if (!session.IsHosting || !session.ServerInfo->AcceptsReferees() || password.empty()) return NotNow;
    if (player.IsReferee) return AlreadyOne;
    const CNetPasswordThrottle::EResult result = TryServerPassword(GetAddress(session, player), proof, { password });
    // Every result other than Right and Wrong, such as an attempt made too early, becomes NotNow.
    return result == CNetPasswordThrottle::Right   ? None
           : result == CNetPasswordThrottle::Wrong ? WrongPassword
                                                   : NotNow;
}

// As with seats, an unknown id gives the refusal None, but is still answered as not accepted.
void OnRefereeRequest(CGameCtnNetwork& session, CClassicArchive& archive, u8 id)
{
    using ERefusal = CGameCtnNetForm::ERefereeRefusal;
    SMd5 proof = {};
    DoFields(archive, proof);
    CGameNetPlayerInfo* const player = FindPlayerInfoById(session, id);
    const ERefusal refusal = player ? CheckReferee(session, *player, proof) : ERefusal::None;
    const bool isAccepted = player && refusal == ERefusal::None;
    if (isAccepted) SetRefereeRole(session, *player, true);
    CGameCtnNetForm answer(CGameCtnNetForm::RefereeAnswer);
    answer.Payload.Write(u8(isAccepted), u8(refusal));
    SendGameForm(session, answer, id, true);
}

// Teams

void SetTeam(CGameCtnNetwork& session, u8 player, u32 team)
{
    // Set here already, because the player's machine reports it only later, and the choice for the next newcomer
    // depends on it.
    auto* const info = static_cast<CGamePlayerInfo*>(FindPlayerInfoById(session, player));
    if (info) info->PlaygroundTeamRequested = team;
    if (!session.IsHosting) return; // all players are at this machine
    CGameCtnNetForm form(CGameCtnNetForm::PlayerSetting);
    form.Payload.Write(u16(CGameCtnNetForm::kTeam), team);
    SendGameForm(session, form, player, true);
}

static u32 GetTeam(const CGameNetPlayerInfo& player)
{
    return static_cast<const CGamePlayerInfo&>(player).PlaygroundTeamRequested;
}

// Lists the players who do not want to watch. PlayingPlayers cannot replace this list: while a map is loaded, and in
// its first moments, no player has reported to be playing.
static std::vector<CMwNodRef<CGameNetPlayerInfo>> ListTeamPlayers(const CGameCtnNetwork& session)
{
    // Works on a copy, because the removal below must not touch the session's own list.
    std::vector players(session.PlayerInfos.begin(), session.PlayerInfos.end());
    std::erase_if(players, [](const auto& each) { return !each->IsPerson() || each->WishSpectator; });
    return players;
}

// A player whose login is in FormerTeams returns to that team, even if it is the larger one.
// Others join the smaller team, and team 1 if both are equal: with 3 against 2 players the
// newcomer gets team 2, with 2 against 2 he gets team 1.
void AssignTeam(CGameCtnNetwork& session, u8 player)
{
    auto* const info = static_cast<CGamePlayerInfo*>(FindPlayerInfoById(session, player));
    const auto former = info ? session.FormerTeams.find(info->GetLogin()) : session.FormerTeams.end();
    // Leaves out the player himself, because the team he requested earlier would otherwise count
    // against his own choice.
    const auto count = [&](u32 team) {
        return std::ranges::count_if(ListTeamPlayers(session),
                                     [&](const auto& each) { return each.Get() != info && GetTeam(*each) == team; });
    };
    SetTeam(session, player, former != session.FormerTeams.end() ? former->second : count(2) < count(1) ? 2 : 1);
}

void BalanceTeams(CGameCtnNetwork& session)
{
    SendChatMessage(session, { .Text = u"Notice: Balancing teams.", .Style = SGameChatLine::OfServer });
    std::vector<CMwNodRef<CGameNetPlayerInfo>> players = ListTeamPlayers(session);
    // The sort is stable, so players of equal rank, and all those without one, keep their order in
    // the list.
    std::ranges::stable_sort(players, {}, [](const auto& each) { // players without a rank come first
        const u32 rank = static_cast<const CGamePlayerInfo&>(*each).Ladder.LadderRank;
        return rank == 0 ? -1 : s32(rank);
    });
    // Deals the sorted players out as 1, 2, 2, 1, 1, 2, 2, 1 and so on, so that neither team
    // always gets the better of two neighbours. For example, i = 2 gives 3 / 2 = 1, thus team 2,
    // and i = 3 gives 4 / 2 % 2 = 0, thus team 1. Players already on the right team are sent
    // nothing.
    for (size_t i = 0; i < players.size(); ++i)
        if (const u32 team = u32((i + 1) / 2 % 2 + 1); GetTeam(*players[i]) != team)
            SetTeam(session, players[i]->GetPlayerId(), team);
}

// Asking the server for a seat, on the player's machine

void SGameSeatRequest::OnAnswer(CClassicArchive& archive)
{
    u8 isAccepted = 0, refusal = 0;
    DoFields(archive, isAccepted, refusal);
    // An answer that comes after SwitchSeat has given up is dropped, so it cannot be taken for the
    // answer to a later request.
    if (IsWaiting) Answer = { isAccepted == 1, refusal };
}

// in ms: the longest wait for the server, and for the player's answer to each dialog
static constexpr u32 kSeatPatience = 60000;

// Returns the password, or no value if the player cancels or does not answer in time.
static CMwRoutineOf<std::optional<CFastString>> AskSeatPassword(CMwNodRef<CGameCtnNetwork> session)
{
    // An empty password, unlike no value, lets the request go on. It is returned where no question
    // is needed: the player holds a place, the server is not private, or there are no dialogs to
    // ask with. A host uses the server's own password.
    const CMwNodRef<CGameDialogs> dialogs = CurrentGame().Dialogs.Get();
    if (session->LocalPlayer->HasPlayerPlace) co_return CFastString();
    if (session->IsHosting) co_return session->ServerInfo->GetPlayerPassword();
    if (!session->ServerInfo->IsPrivate() || !dialogs) co_return CFastString();
    const CGameDialogs::CAnswer answer = AskServerPassword(*dialogs, session->GetCtnServerInfo().ServerName);
    if (co_await WaitForAnswer(dialogs, answer, kSeatPatience) != EDialogAnswer::Yes) co_return std::nullopt;
    co_return ToUtf8(dialogs->String);
}

// Refusals count from 1, so 0 and values beyond the table give the unknown error. `watches` picks
// the column: refusal 2 gives "There are too many players." when it is false.
static const char16_t* GetRefusalText(u8 refusal, bool watches)
{
    constexpr const char16_t* kTexts[][2] = {
        { u"Incorrect password.", u"Incorrect password." },
        { u"There are too many players.", u"There are too many spectators." },
        { u"Already a player.", u"Already a spectator." },
        { u"You are not permitted to switch to player mode.", u"You are not permitted to switch to spectator mode." },
        { u"You do not have enough ladder points to switch to player mode.", u"Unknown error." },
    };
    return refusal >= 1 && refusal <= std::size(kTexts) ? kTexts[refusal - 1][watches] : u"Unknown error.";
}

// Switches the local player to the opposite of his present wish. Nothing changes locally if he
// cancels, is refused or gets no answer.
CMwRoutine SwitchSeat(CMwNodRef<CGameCtnNetwork> session)
{
    constexpr u8 kAlreadyThere = 3;
    const CMwNodRef<CGameDialogs> dialogs = GetDialogs();
    const std::optional<CFastString> password = co_await AskSeatPassword(session);
    if (!password) co_return;

    // Clears any earlier answer when the wait begins, and ends the wait on every way out of the
    // block.
    struct SWaiting {
        explicit SWaiting(SGameSeatRequest& request) : Request(request) { Request = { .IsWaiting = true }; }
        ~SWaiting() { Request.IsWaiting = false; }
        SGameSeatRequest& Request;
    };
    const bool watches = !session->LocalPlayer->WishSpectator;
    SGameSeatRequest::SAnswer answer = { .IsAccepted = false, .Refusal = 0 };
    {
        // Must come before the form is sent, because OnAnswer ignores answers while nobody is
        // waiting.
        const SWaiting waiting(*session->SeatRequest);
        const CShownDialog shown(*dialogs, dialogs->DoMessage(Translated(u"Please wait..."), {}));
        CGameCtnNetForm form(CGameCtnNetForm::SeatRequest);
        form.Payload.Write(watches, MakeCheckValue(*password));
        SendGameFormToServer(*session, form);
        // Also stops when the session is no longer playing, as no answer could be expected then.
        // In that case, or after the longest wait, `answer` stays a refusal with code 0.
        co_await WaitUntil([&] { return session->SeatRequest->Answer || !IsPlaying(*session); }, kSeatPatience);
        if (session->SeatRequest->Answer) answer = *session->SeatRequest->Answer;
    }
    // If the server says that the player is already in the wanted role, only the local wish lags
    // behind, so it is updated as after a success.
    if (answer.IsAccepted || answer.Refusal == kAlreadyThere)
        SetWishSpectator(*session, *session->LocalPlayer, watches);
    else {
        const CFastStringInt text =
            Translated(u"Unable to change.\n") + Translated(GetRefusalText(answer.Refusal, watches));
        co_await WaitForAnswer(dialogs, dialogs->DoMessage(text, u"OK"), kSeatPatience);
    }
}
