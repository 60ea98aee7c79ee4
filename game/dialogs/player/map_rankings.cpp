/*
 * Shows the ranking of a map, with the player's own score placed among the listed ones.
 * SetupRankingsGrid stores the question and the frame, fills the zones and then the rows;
 * DialogChallengeRankings does the same within a dialog of its own. RankingsGrid_Fill picks the
 * scores for the selected zone, has BuildRankingRows cut them to the visible room, and hands the
 * rows to a grid or a list, whichever the frame has. m_Question and m_Frame connect all these
 * steps, so they must be set first, and Clean resets the question at the end.
 */
#include "game/dialogs/player/map_rankings.h"

#include "control/lists/list_card.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/cards/card.h"
#include "game/current_game.h"
#include "game/dialogs/card_grid_dialog.h"
#include "game/dialogs/card_leagues.h"
#include "game/dialogs/player/zone_grid.h"
#include "game/map/lists/challenge_info.h"
#include "game/menus/in_game/in_game_answers.h"
#include "game/menus/list_rows.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/online/official_record.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "game/profile/profile.h"
#include "game/scores/known_scores.h"
#include "game/scores/league.h"
#include "game/scores/scores.h"
#include "system/fids.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CMapRankings, MenusPart<CMapRankings>) = { 0x378, {
    ACTION(DialogChallengeRankings_OnOk),
} };
// clang-format on

// The rows of a ranking.

using FRows = std::vector<CMwNodRef<CControlListItem>>;

// Expects the players in ranking order, since ties are found only by comparing neighbours.
static FRows MakeRows(std::span<const SRankedPlayer> players, std::string_view ownLogin, bool isByTime)
{
    FRows rows;
    u32 rank = 0;
    for (size_t i = 0; i < players.size(); ++i) {
        // Equal scores share a rank, and the next rank skips ahead: 50, 50, 60 become 1, 1, 3.
        if (i == 0 || players[i].Score != players[i - 1].Score) rank = u32(i) + 1;
        const bool isOwn = !ownLogin.empty() && players[i].Login == ownLogin;
        CControlListItem& row = *rows.emplace_back(new CControlListItem);
        // A given RankText replaces the counted rank even if it is empty. An empty one leaves the
        // rank blank.
        const CFastStringInt text = players[i].RankText.value_or(Widen(Grouped(rank)));
        // The codes colour the player's own rank and end the colour after it.
        row.StrInt1 = isOwn ? u"$08f" + text + u"$z" : text;
        row.StrInt2 = players[i].Name;
        // Names of players are not texts to translate.
        row.NoTextTranslation = true;
        row.StrInt3 = Widen(FormatScoreValue(players[i].Score, isByTime));
        // FetchReplayOfRow reads the login from here to know whose replay to fetch.
        row.Str2 = players[i].Login;
        row.IsSelected = isOwn;
    }
    return rows;
}

// Keeps at most `room` rows, and makes sure that the player's score is one of them. `best` has to
// be sorted with the best first. Example by time, with room 3 and best 50, 60, 70, 80: an own 55
// gives 50, 55, 60, while an own 75 gives 50, 60, 75, the last with rank 4.
FRows BuildRankingRows(std::span<const CMwNodRef<CGameHighScore>> best, const SRankedPlayer& own, bool isByTime,
                       size_t room)
{
    std::vector<SRankedPlayer> players;
    for (const auto& score : best.first(std::min(best.size(), room)))
        players.push_back({ score->Login, score->GetName(), score->Time });
    const bool isListed = std::ranges::find(players, own.Login, &SRankedPlayer::Login) != players.end();
    // A player who is already among the visible rows is not added twice. The test of `room` keeps
    // pop_back below from running on an empty list.
    if (own.Score != kNoScore && !isListed && room != 0) {
        // The comparison is strict, so on a tie the player comes after those who have the same
        // score.
        const auto isBetter = [isByTime](u32 score, u32 other) { return isByTime ? score < other : score > other; };
        const auto beaten =
            std::ranges::find_if(players, [&](const auto& other) { return isBetter(own.Score, other.Score); });
        // Noted before the list changes, because removing or inserting makes `beaten` invalid.
        const bool isLast = beaten == players.end();
        // The player beats none of the visible ones, so the last of them gives way.
        if (isLast && players.size() == room) players.pop_back();
        SRankedPlayer& row = *players.insert(isLast ? players.end() : beaten, own);
        // `best` may hold better players for whom the list has no room.
        const auto better =
            std::ranges::count_if(best, [&](const auto& each) { return isBetter(each->Time, own.Score); });
        // MakeRows would count the last row by its position, which is too low a number if better
        // players were cut off. For 75 above, 50, 60 and 70 are better, hence rank 4 and not 3. A
        // place that FindOwn has supplied is kept.
        if (isLast && !row.RankText) row.RankText = Widen(Grouped(u32(better) + 1));
        // After an insertion further up, the list can be one row too long, and the worst row drops
        // out.
        if (players.size() > room) players.pop_back();
    }
    return MakeRows(players, own.Login, isByTime);
}

// The dialog.

struct SListedScores {
    // Only a view: the scores belong to the map or the app, which must outlive it.
    std::span<const CMwNodRef<CGameHighScore>> Scores = {};
    bool AreLocal = false; // true: the scores of this machine, in which the player's login is the name of the profile
};

// Official scores of the zone come first. Without them, the scores of this machine stand in, but
// only for the whole world or when no zone is selected. A smaller zone gets an empty list, since
// local scores say nothing about it.
static SListedScores FindScores(const CGameCtnChallengeInfo& map, const CGameLeague* zone)
{
    const CGameChallengeScores* const records = map.GeneralOfficialScores.Get();
    const auto* const listed = records && zone ? records->FindZone(zone->GetPathAndName()) : nullptr;
    if (listed) return { listed->Scores };
    const bool isWhole = !zone || zone->Path.empty();
    return isWhole ? SListedScores{ map.SoloScores, true } : SListedScores();
}

// Returns the player's place in `zone`, or an empty text if the place is unknown. The master server tells only the
// place in the whole world. For other zones, the place has to follow from the listed scores.
static CFastStringInt FindPlace(const CGameCtnChallengeInfo& map, const CGameLeague& zone)
{
    // The map must have official scores here. FindOwn tests this before it calls.
    const auto place = map.GeneralOfficialScores->PlaceRecord(zone.GetPathAndName(), map.BestTime);
    const auto told = zone.Path.empty() ? KnownScore(map.OfficialSecondRankCount) : std::nullopt;
    if (!place && !told) return {};
    // The place worked out from the listed scores goes before the one that the master server told.
    return Widen(Grouped(place ? place->Place : *told));
}

static SRankedPlayer FindOwn(const CGameCtnChallengeInfo& map, const CGameLeague* zone, bool isLocal)
{
    CGamePlayerProfile* const player = CurrentGame().Profile.Get();
    // Official scores belong to an account, so the player is left out unless signed in and on
    // turn. Local scores need only a profile.
    if (!player || (!isLocal && !IsSignedInPlayersTurn())) return {};
    const CGamePlayerProfileChunk_AccountSettings& account = player->EnsureAccountSettings();
    // The login has to be the name of the profile here, or BuildRankingRows would not recognise
    // the player in the local scores and would add a second row.
    if (isLocal) return { player->ProfileName, account.NickName, map.BestTime };
    const bool isListed = zone && map.GeneralOfficialScores;
    return { account.OnlineLogin, account.NickName, map.BestTime,
             isListed ? std::optional(FindPlace(map, *zone)) : std::nullopt };
}

void CMapRankings::RankingsGrid_Fill()
{
    CControlBase* const frame = m_Frame.Get();
    auto* const grid = FindNamed<CGameControlGridCard>(frame, "GridRankings");
    auto* const list = FindNamed<CControlListCard>(frame, "ListRankings");
    const CGameCtnChallengeInfo* const map = m_Question.Map.Get();
    const CGameLeague* const zone = Menus.Part<CZoneGrid>().ZoneGrid_GetSelected();
    SListedScores listed;
    SRankedPlayer own;
    // The rankings of a custom server come without an own score, so no row is added for the
    // player. With neither these nor a map, the list stays empty.
    if (m_Question.ShowsCustomServerRankings && Menus.App)
        listed.Scores = Menus.App->OfficialRunTerms->Rankings.Scores;
    else if (map) {
        listed = FindScores(*map, zone);
        own = FindOwn(*map, zone, listed.AreLocal);
    }
    const auto scores = listed.Scores;
    // The room is what the control shows at once. If the frame has neither control, it is 0 and no
    // rows are made.
    const size_t room = grid ? grid->GetItemsPerPage() : list ? list->GetPageSize() : 0;
    // Without a map, scores count as times, where lower is better.
    const FRows rows = BuildRankingRows(scores, own, !map || map->IsRaceMapType(), room);
    if (grid) {
        // Without a callback, rows cannot be clicked. The master server only has the replays of its own records.
        const bool haveReplays = !m_Question.ShowsCustomServerRankings && !listed.AreLocal;
        grid->SetSelectCallback(haveReplays ? CMwNodCall<>(*this, &CMapRankings::FetchReplayOfRow) : CMwNodCall<>());
        grid->Setup(CGameControlGrid::kLocalItems,
                    MakeCardManager([](CMwNod*) -> CFastString { return "Ranking"; }).Get(), rows);
    } else if (list) {
        // The callback holds its own copy of `rows`, because the list may ask for cards after this
        // function has returned.
        list->SetListCards(u32(rows.size()), [list, rows](u32 index) {
            // A list without a card model yields null cards rather than reading past the end of an
            // empty array.
            const CMwNodRef<CSceneMobil> row = list->CardsModels.empty() ? nullptr : list->CardsModels[0]->Duplicate();
            const CMwNodRef<CControlBase> card = static_cast<CControlBase*>(row.Get());
            const CControlListItem& values = *rows[index];
            if (card)
                FillRankingRow(*card, { .Rank = values.StrInt1,
                                        .PlayerName = values.StrInt2,
                                        .Score = values.StrInt3,
                                        .IsSelected = values.IsSelected });
            return card;
        });
        list->Draw();
    }
    // The two labels exclude each other. Rankings of a custom server that do have scores show
    // neither.
    SetControlVisible(FindControlByName(frame, "LabelNotAvailable"), scores.empty());
    SetControlVisible(FindControlByName(frame, "LabelInfo"), !scores.empty() && !m_Question.ShowsCustomServerRankings);
}

// Leaves the rankings to download the replay of the player whose row was clicked.
void CMapRankings::FetchReplayOfRow()
{
    const CMwNod* const row = GetFocusedNod(FindNamed<CGameControlGridCard>(m_Frame.Get(), "GridRankings"));
    if (!row) return;
    // The login is copied before Clean empties the grid that shows this row.
    Menus.SelectedName = static_cast<const CControlListItem*>(row)->Str2;
    // In the dialog of this class, the answer closes the dialog. If the rankings sit in the frame
    // of another menu, there is no dialog to answer, so the request is left in the menus' members
    // together with the map.
    if (m_Frame.Get() == GetFrame()) {
        Clean();
        return Menus.AnswerAndClose(kInGameFetchReplay);
    }
    Menus.SelectedChallengeInfo = m_Question.Map;
    Menus.MenuResult = EMenuResult::FetchReplay;
}

void CMapRankings::SetupRankingsGrid(CControlBase* frame, SQuestion question)
{
    // Both members are set before anything is filled, as the filling and the callbacks read them.
    m_Question = std::move(question);
    m_Frame = frame;
    if (auto* const card = FindNamed<CGameControlCard>(frame, "CardPlayerRecord"))
        card->SetDisplayedNod(m_Question.Map.Get());
    const auto* const account = GetSignedInOrCurrentAccount();
    // The zones open at the zone of the player's account, or with an empty path if there is no
    // account.
    Menus.Part<CZoneGrid>().ZoneGrid_Fill(frame, { .ZonePath = account ? account->OnlinePath : CFastStringInt() },
                                          { *this, &CMapRankings::OnZoneChosen });
    // Zones do not apply to the rankings of a custom server, so their grid and its pager are
    // hidden.
    for (const char* control : { "GridZones", "PagerGridZones" })
        SetControlVisible(FindControlByName(frame, control), !m_Question.ShowsCustomServerRankings);
    RankingsGrid_Fill();
}

CGameCtnMenus::CAnswer CMapRankings::DialogChallengeRankings(SQuestion question)
{
    CGameMenuFrame* const frame = GetFrame();
    // This moves `question` away, so the lines below have to read m_Question.
    SetupRankingsGrid(frame, std::move(question));
    const CGameCtnChallengeInfo* const map = m_Question.Map.Get();
    BindMenuControls(Menus, frame, { { "ButtonOk", "DialogChallengeRankings_OnOk" } });
    // A custom title is used only for custom rankings, and only if it is not empty.
    const bool hasTitle = m_Question.ShowsCustomServerRankings && !m_Question.CustomServerRankingsTitle.empty();
    SetControlText(FindControlByName(frame, "LabelTitle"),
                   hasTitle ? m_Question.CustomServerRankingsTitle : Translated(u"Map Rankings"));
    SetControlUserText(FindControlByName(frame, "LabelTrackSkillpointsTitle"),
                       m_Question.ShowsCustomServerRankings ? CFastStringInt() : MakeSkillpointsTitle(map));
    const auto answer = Menus.SwitchDialogFrame(frame);
    FocusControlOrCardContent(FindControlByName(frame, "ButtonOk"));
    return answer;
}

void CMapRankings::DialogChallengeRankings_OnOk()
{
    // Taken out first, because Clean resets m_Question and OnClose with it.
    const char* const onClose = m_Question.OnClose;
    Clean();
    Menus.RunAction(onClose);
}

// Empties whichever of the two controls the frame has, and lets go of the map held by the
// question. m_Frame is kept.
void CMapRankings::Clean()
{
    if (auto* const grid = FindNamed<CGameControlGridCard>(m_Frame.Get(), "GridRankings"))
        grid->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
    if (auto* const list = FindNamed<CControlListCard>(m_Frame.Get(), "ListRankings")) list->ClearListCards();
    m_Question = {};
}
