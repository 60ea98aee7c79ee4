#pragma once

#include "control/frame.h"

class CControlText;

// The big table of scores: how it is laid out, what its columns show, and which page is seen. Whoever knows the scores
// fills it.
class CGamePlaygroundControlScores : public CControlFrame {
    MW_CLASS(CGamePlaygroundControlScores, CControlFrame)

    struct SCell {
        CMwNodLink<CControlBase> Area; // takes the focus,
        CMwNodLink<CControlText> Text; // which is seen here
    };
    using FRows = std::vector<std::vector<SCell>>;
    void SetTable(CControlBase* table, FRows rows, u32 pageCount); // in place of the former one
    u32 GetPage() const { return Page; }

    void PrevPage() { SetPage(Page - 1); }
    void NextPage() { SetPage(Page + 1); }

    void UpdateHover() override;
    void Clean() override;

private:
    void SetPage(u32 page);
    void UpdatePageButtons();

    u32 ListLineCount = 8, ListColumnCount = 2;
    CMwNodRef<CControlBase> CardModelPlayer;
    float PlayerScale = 1;
    float HorizontalMargin = 0.1f, VerticalMargin = 0.1f, CenterMargin = 0;
    bool m_HasOtherMargin = false; // kept for files
    bool IsCentered = true;
    u32 Page = 0, PageCount = 1;
    bool LabelHelpEnabled = false, LabelMessageEnabled = false, HidePureSpectators = false;
    bool Rank = true, Avatar = true, IsLocalPlayer = true, IsSpectator = true, Score = true, ScoreInc = true,
         LapScore = true, LadderRank = true, LadderPointsGain = true, CupModeResult = true, NotPlaying = false;

    CMwNodRef<CControlBase> m_Table;
    FRows m_Rows;
};
