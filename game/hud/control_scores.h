#pragma once

#include "control/frame.h"
#include "game/drovalink/player_cell.h"

// The usual table of scores, for modes that show no page of their own: a card for each player, as many on a page as
// there are lines and columns. The player with the best time comes first.
class CGamePlaygroundControlScores : public CControlFrame {
    MW_CLASS(CGamePlaygroundControlScores, CControlFrame)

    // Shows these players. With `areInTeams`, the players are first sorted by team: the first team is in the left
    // columns or, if there is only one column, at the top.
    void SetPlayers(std::vector<SDrovalinkPlayer> players, bool areInTeams);
    u32 GetPage() const { return Page; }

    void PrevPage() { SetPage(Page - 1); }
    void NextPage() { SetPage(Page + 1); }

    void UpdateHover() override;
    void Clean() override;

private:
    u32 GetLineCount() const;
    u32 GetColumnCount() const;
    void MakeCells();
    void RemoveCells();
    CPlayerCell::SRow MakeRow(const SDrovalinkPlayer& player, size_t rank) const;
    void SetPageCount(u32 count);
    void SetPage(u32 page);
    void UpdatePageButtons();

    u32 ListLineCount = 8, ListColumnCount = 2;
    CMwNodRef<CControlBase> CardModelPlayer;
    float PlayerScale = 1;
    float HorizontalMargin = 0.1f, VerticalMargin = 0.1f, CenterMargin = 0; // as parts of a card's size
    bool m_UnusedMarginFlag = false;                                        // files hold it
    bool IsCentered = true;
    u32 Page = 0, PageCount = 1;
    bool LabelHelpEnabled = false, LabelMessageEnabled = false, HidePureSpectators = false;
    // Which columns are shown. Each one, but for `Avatar`, is a label of the card, such as "LabelScore". The game
    // has no values for `ScoreInc`, `LapScore` and `CupModeResult`.
    bool Rank = true, Avatar = true, IsLocalPlayer = true, IsSpectator = true, Score = true, ScoreInc = true,
         LapScore = true, LadderRank = true, LadderPointsGain = true, CupModeResult = true, NotPlaying = false;

    std::vector<CPlayerCell> m_Cells; // column by column
};
