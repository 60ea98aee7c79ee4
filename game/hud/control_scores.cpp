#include "game/hud/control_scores.h"

#include "control/lookup.h"
#include "control/text.h"
#include "core/chunk_rows.h"

// clang-format off
#define OLD_CHUNK_0 STORES(it.ListLineCount, it.ListColumnCount, it.CardModelPlayer)
#define CHUNK_1 STORES(it.ListLineCount, it.ListColumnCount, it.HorizontalMargin, it.VerticalMargin, it.CenterMargin, \
    it.m_HasOtherMargin, it.LabelHelpEnabled, it.LabelMessageEnabled, it.CardModelPlayer)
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

void CGamePlaygroundControlScores::SetTable(CControlBase* table, FRows rows, u32 pageCount)
{
    const CMwNodRef<CControlBase> former = std::exchange(m_Table, table);
    if (former && former != m_Table) RemoveControl(*former);
    if (table && table->GetParent() != this) AddControl(*table);
    m_Rows = std::move(rows);
    PageCount = std::max(pageCount, 1u);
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

void CGamePlaygroundControlScores::UpdateHover()
{
    CControlFrame::UpdateHover();
    if (!m_Table || !m_Table->GetIsVisible()) return;
    for (const auto& row : m_Rows)
        for (const SCell& cell : row) {
            const bool isFocused = cell.Area && cell.Area->HasFocus();
            if (!cell.Text || cell.Text->IsVisualFocusForced == isFocused) continue;
            cell.Text->IsVisualFocusForced = isFocused;
            cell.Text->Draw();
        }
}

void CGamePlaygroundControlScores::Clean()
{
    SetTable(nullptr, {}, 1);
    CControlFrame::Clean();
}
