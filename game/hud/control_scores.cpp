#include "game/hud/control_scores.h"

#include "control/lookup.h"
#include "core/chunk_rows.h"

#include <algorithm>

// clang-format off
#define OLD_CHUNK_0 STORES(it.ListLineCount, it.ListColumnCount, it.CardModelPlayer)
#define CHUNK_1 STORES(it.ListLineCount, it.ListColumnCount, it.HorizontalMargin, it.VerticalMargin, it.CenterMargin, \
    it.m_UnusedMarginFlag, it.LabelHelpEnabled, it.LabelMessageEnabled, it.CardModelPlayer)
#define CHUNK_2 STORES(it.IsCentered)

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
u32 CGamePlaygroundControlScores::GetColumnCount() const { return std::min(ListColumnCount, 10u); }

void CGamePlaygroundControlScores::MakeCells()
{
    if (!CardModelPlayer || !CardModelPlayer->IsContainer()) return;
    const CControlBase* const background = FindControlByName(CardModelPlayer.Get(), "QuadBg");
    const GmVec2 card = (background ? background : CardModelPlayer.Get())->GetSize() * PlayerScale;
    const GmVec2 step = { card.x * (1 + HorizontalMargin), card.y * (1 + VerticalMargin) };
    const u32 lineCount = GetLineCount(), columnCount = GetColumnCount();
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
            const float left = step.x * float(column) + (column >= columnCount / 2 ? middle : 0);
            GmIso4 place;
            place.SetDiagTrans({ PlayerScale, PlayerScale, 1 }, { start.x - left, start.y - step.y * float(line), 0 });
            SetChildPlace(AddControl(*cell.Card, place.Transl), place);
        }
    UpdatePageButtons();
}

void CGamePlaygroundControlScores::RemoveCells()
{
    for (const CPlayerCell& cell : std::exchange(m_Cells, {})) RemoveControl(*cell.Card);
}

// The players.

void CGamePlaygroundControlScores::SetPlayers(std::vector<SDrovalinkPlayer> players, bool areInTeams)
{
    if (m_Cells.empty()) MakeCells();
    if (HidePureSpectators) std::erase_if(players, [](const auto& each) { return each.Player->WishSpectator; });
    size_t ofFirstTeam = players.size(), cellsOfFirst = m_Cells.size();
    if (areInTeams) {
        const auto others = std::ranges::stable_partition(
            players, [](const auto& each) { return each.Player->PlaygroundTeamRequested == 1; });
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
    for (const auto& [own, count] : halves)
        if (count != 0) pageCount = std::max(pageCount, (own.size() + count - 1) / count);
    SetPageCount(u32(pageCount));
    for (const auto& [own, count] : halves)
        for (size_t i = Page * count; i < (Page + 1) * count; ++i, ++cell) {
            const auto row = i < own.size() ? std::optional<CPlayerCell::SRow>(own[i]) : std::nullopt;
            m_Cells[cell].Show(row ? &*row : nullptr);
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
        if (!cell.Name || std::exchange(cell.Name->IsVisualFocusForced, isFocused) == isFocused) continue;
        cell.Name->Draw();
    }
}

void CGamePlaygroundControlScores::Clean()
{
    RemoveCells();
    SetPageCount(1);
    CControlFrame::Clean();
}
