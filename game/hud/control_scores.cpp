/*
 * Lays out a grid of copies of a model card and fills it with one page of the sorted players.
 * SetPlayers drives it all: it makes the cells if there are none, sorts and splits the players,
 * sets the page count, and then passes a row from MakeRow to each cell or hides the cell. Turning
 * a page changes only Page and the buttons, so the cards follow at the next SetPlayers. Cells are
 * stored column by column, and the layout and the split into teams both rely on this.
 */
#include "game/hud/control_scores.h"

#include "control/lookup.h"
#include "core/chunk_rows.h"
#include "core/text/format.h"
#include "game/scores/high_score.h"
#include "plug/file/bitmap.h"

#include <algorithm>

// clang-format off
#define OLD_CHUNK_0 STORES(it.ListLineCount, it.ListColumnCount, it.CardModelPlayer)
#define CHUNK_1 STORES(it.ListLineCount, it.ListColumnCount, it.HorizontalMargin, it.VerticalMargin, it.CenterMargin, \
    it.m_UnusedMarginFlag, it.LabelHelpEnabled, it.LabelMessageEnabled, it.CardModelPlayer)
#define CHUNK_2 STORES(it.IsCentered)

// The same three layouts are listed under two sets of ids. The second set and chunk 0x000 are only
// read, so files are written with 0x001 and 0x002.
MW_CLASS_TABLE(CGamePlaygroundControlScores) = {
    .ClassId = 0x030F3000,
    .Factory = MwNew<CGamePlaygroundControlScores>,
    .Members = {
        FIELD(ListLineCount),
        FIELD(ListColumnCount),
        NODE(CardModelPlayer, CControlBase),
        FIELD(PlayerScale),
        FIELD(HorizontalMargin),
        FIELD(VerticalMargin),
        FIELD(CenterMargin),
        FIELD(IsCentered),
        FIELD(Page, .Access = kRead),
        FIELD(PageCount, .Access = kRead),
        ACTION(PrevPage),
        ACTION(NextPage),
        FIELD(LabelHelpEnabled),
        FIELD(LabelMessageEnabled),
        FIELD(HidePureSpectators),
        FIELD(Rank),
        FIELD(Avatar),
        FIELD(IsLocalPlayer),
        FIELD(IsSpectator),
        FIELD(Score),
        FIELD(ScoreInc),
        FIELD(LapScore),
        FIELD(LadderRank),
        FIELD(LadderPointsGain),
        FIELD(CupModeResult),
        FIELD(NotPlaying),
    },
    .Chunks = {
        {0x000, kReadOnly, OLD_CHUNK_0},
        {0x001, kSaved, CHUNK_1},
        {0x002, kSaved, CHUNK_2},
        {0x240D4000, kReadOnly, OLD_CHUNK_0},
        {0x240D4001, kReadOnly, CHUNK_1},
        {0x240D4002, kReadOnly, CHUNK_2},
    },
};
// clang-format on

// The cells.

u32 CGamePlaygroundControlScores::GetLineCount() const { return std::min(ListLineCount, 50u); }
// The limits apply where the counts are used, not to the stored members. There are at most 50 * 10
// = 500 cells.
u32 CGamePlaygroundControlScores::GetColumnCount() const { return std::min(ListColumnCount, 10u); }

void CGamePlaygroundControlScores::MakeCells()
{
    if (!CardModelPlayer || !CardModelPlayer->IsContainer()) return;
    const CControlBase* const background = FindControlByName(CardModelPlayer.Get(), "QuadBg");
    const GmVec2 card = (background ? background : CardModelPlayer.Get())->GetSize() * PlayerScale;
    const GmVec2 step = { card.x * (1 + HorizontalMargin), card.y * (1 + VerticalMargin) };
    const u32 lineCount = GetLineCount(), columnCount = GetColumnCount();
    // For a card of 0.1 by 0.1, 8 lines, 2 columns, margins of 0.1 and a CenterMargin of 0.5, the
    // step is 0.11 and the middle gap 0.05. Centred, the start is x = (0.22 + 0.05) / 2 = 0.135
    // and y = 0.44. The second column is then at x = 0.135 - 0.11 - 0.05 = -0.025, as columns run
    // towards smaller x.
    const float middle = columnCount > 1 ? card.x * CenterMargin : 0;
    const GmVec2 start =
        IsCentered ? GmVec2{ (step.x * float(columnCount) + middle) / 2, step.y * float(lineCount) / 2 } : GmVec2{};
    for (u32 column = 0; column < columnCount; ++column)
        for (u32 line = 0; line < lineCount; ++line) {
            const CMwNodRef<CSceneMobil> copy = CardModelPlayer->Duplicate();
            auto* const card = NodAs<CControlContainer>(copy.Get());
            if (!card) return;
            CPlayerCell& cell = m_Cells.emplace_back(*card);
            cell.Card->IsNotArchived = true;
            // The gap comes before column `columnCount / 2`, which is also where SetPlayers begins
            // the second team.
            const float left = step.x * float(column) + (column >= columnCount / 2 ? middle : 0);
            GmIso4 place;
            place.SetDiagTrans({ PlayerScale, PlayerScale, 1 }, { start.x - left, start.y - step.y * float(line), 0 });
            SetChildPlace(AddControl(*cell.Card, place.Transl), place);
        }
    // SetPageCount does nothing while the count stays at 1, so the buttons of a table with a
    // single page are hidden here.
    UpdatePageButtons();
}

void CGamePlaygroundControlScores::RemoveCells()
{
    for (const CPlayerCell& cell : std::exchange(m_Cells, {})) RemoveControl(*cell.Card);
}

// The players.

// Returns what the card of a player shows. `rank` is the player's place in the race.
CPlayerCell::SRow CGamePlaygroundControlScores::MakeRow(const SDrovalinkPlayer& player, size_t rank) const
{
    const CGamePlayerInfo& info = *player.Player;
    const bool hasTime = player.RaceTime != kNoScore, watches = info.WishSpectator || info.ForcedSpectator;
    CPlayerCell::SRow row(player);
    if (!Avatar) row.Avatar = {}, row.ShowsAvatar = false;
    // The row comes with the ladder rank in Rank. It moves to a column of its own, and the place
    // in the race takes over.
    const CFastStringInt ladderRank = std::exchange(row.Rank, Rank && hasTime ? Widen(std::to_string(rank)) : u"");
    const float points = info.Ladder.LadderLastPoints;
    // Each column names a label of the card, says whether it is shown, and may give its text.
    // "%+.2f" writes the sign of a gain, too: 2.5 becomes "+2.50".
    row.Columns = {
        { "LabelScore", Score && hasTime, Widen(FormatScoreValue(player.RaceTime, true)) },
        { "LabelLadderRank", LadderRank && !ladderRank.empty(), ladderRank },
        { "LabelLadderPointsGain", LadderPointsGain && points != 0, Widen(Format("%+.2f", points)) },
        { "LabelIsLocalPlayer", IsLocalPlayer && info.PlayerType != CGameNetPlayerInfo::EPlayerType::Net },
        { "LabelIsSpectator", IsSpectator && watches },
        { "LabelNotPlaying", NotPlaying && !watches && !player.Status.IsAlive },
    };
    return row;
}

void CGamePlaygroundControlScores::SetPlayers(std::vector<SDrovalinkPlayer> players, bool areInTeams)
{
    if (m_Cells.empty()) MakeCells();
    if (HidePureSpectators) std::erase_if(players, [](const auto& each) { return each.Player->WishSpectator; });
    std::ranges::stable_sort(players, {}, &SDrovalinkPlayer::RaceTime);
    // Taken before the split into teams, so that a rank counts the faster players of both teams.
    std::vector<u32> times; // the fastest first
    for (const SDrovalinkPlayer& player : players) times.push_back(player.RaceTime);
    size_t ofFirstTeam = players.size(), cellsOfFirst = m_Cells.size();
    if (areInTeams) {
        const auto others = std::ranges::stable_partition(
            players, [](const auto& each) { return each.Player->PlaygroundTeamRequested == 1; });
        // With a single column there are no halves: the second team just follows the first in one
        // list.
        if (GetColumnCount() > 1) {
            ofFirstTeam -= others.size();
            cellsOfFirst = std::min(cellsOfFirst, size_t(GetLineCount()) * (GetColumnCount() / 2));
        }
    }
    const std::span<const SDrovalinkPlayer> all(players);
    const std::pair<std::span<const SDrovalinkPlayer>, size_t> halves[] = {
        { all.first(ofFirstTeam), cellsOfFirst }, { all.subspan(ofFirstTeam), m_Cells.size() - cellsOfFirst }
    };
    size_t pageCount = 1, cell = 0;
    // Rounds up, and the fuller half decides: 17 players on 8 cells need 3 pages, 3 players on 8
    // cells need 1, so there are 3. A half without cells is left out, as it would divide by zero.
    for (const auto& [own, count] : halves)
        if (count != 0) pageCount = std::max(pageCount, (own.size() + count - 1) / count);
    // Must come before the cells are filled, since it may lower Page.
    SetPageCount(u32(pageCount));
    for (const auto& [own, count] : halves)
        for (size_t i = Page * count; i < (Page + 1) * count; ++i, ++cell) {
            if (i >= own.size()) {
                m_Cells[cell].Show(nullptr);
                continue;
            }
            // The number of times that are strictly less, so equal times share a rank: with 61500,
            // 62030 and 62030, both of the latter are 2nd.
            const auto fasterCount = std::ranges::lower_bound(times, own[i].RaceTime) - times.begin();
            const CPlayerCell::SRow row = MakeRow(own[i], size_t(fasterCount) + 1);
            m_Cells[cell].Show(&row);
        }
}

// The pages of the table.

void CGamePlaygroundControlScores::SetPageCount(u32 count)
{
    if (std::exchange(PageCount, count) == count) return;
    Page = std::min(Page, PageCount - 1);
    UpdatePageButtons();
}

void CGamePlaygroundControlScores::SetPage(u32 page)
{
    // This also stops PrevPage on the first page, where Page - 1 wraps around to the largest u32.
    if (page >= PageCount) return;
    Page = page;
    UpdatePageButtons();
}

void CGamePlaygroundControlScores::UpdatePageButtons()
{
    const struct {
        CControlBase* Button;
        bool IsLast;
    } buttons[] = { { FindControlByName(this, "ButtonPrevPage"), Page == 0 },
                    { FindControlByName(this, "ButtonNextPage"), Page + 1 == PageCount } };
    for (const auto& [button, isLast] : buttons) {
        SetControlReadOnly(button, isLast);
        SetControlVisibleAndDraw(button, PageCount > 1);
    }
}

// Highlights the name in the cell whose button has the focus.
void CGamePlaygroundControlScores::UpdateHover()
{
    CControlFrame::UpdateHover();
    for (const CPlayerCell& cell : m_Cells) {
        const bool isFocused = cell.Button && cell.Button->HasFocus();
        // The exchange stores the new state and tells whether it changed, so a name is redrawn
        // only when the focus comes or goes.
        if (!cell.Name || std::exchange(cell.Name->IsVisualFocusForced, isFocused) == isFocused) continue;
        cell.Name->Draw();
    }
}

void CGamePlaygroundControlScores::Clean()
{
    RemoveCells();
    // This also takes Page back to 0, so a table that is filled again starts on its first page.
    SetPageCount(1);
    CControlFrame::Clean();
}
