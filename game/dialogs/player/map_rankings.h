#pragma once

#include "control/lists/list_item.h"
#include "game/menus/menus_part.h"

#include <optional>

class CGameHighScore;

// The best players of a map in each zone, and where the player is among them.
class CMapRankings : public CGameMenusPart {
    MW_PART(CMapRankings, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override;
    void OnScoresChanged() override
    {
        if (m_Question.Map || m_Question.IsOfficial) RankingsGrid_Fill();
    }

    struct SQuestion {
        CMwNodRef<CGameCtnChallengeInfo> Map; // null: of none
        CFastStringInt Title = {};
        bool IsOfficial = false; // as the server of the player's choice has them
        const char* OnClose = "Dialog_OnValidate";
    };
    // In the dialog that is open, whose answer its last action gives; else in one of its own.
    CGameCtnMenus::CAnswer DialogChallengeRankings(SQuestion question);
    void SetupRankingsGrid(CControlBase* frame, SQuestion question); // of a page

private:
    void DialogChallengeRankings_OnOk();
    void OnZoneChosen() { RankingsGrid_Fill(); }
    void RankingsGrid_Fill();
    CGameMenuFrame* GetFrame() const { return Menus.FindDialog("FrameDialogChallengeRankings"); }

    SQuestion m_Question;
    CMwNodLink<CControlBase> m_Frame; // that shows them
};

// As many as there is room for. Those with the same score share their place; without a score of his own the player is
// not among them.
struct SRankedPlayer {
    CFastString Login = {};
    CFastStringInt Name = {};
    u32 Score = 0xFFFFFFFF;
    std::optional<CFastStringInt> Rank = {}; // where the list holds only the best
};
std::vector<CMwNodRef<CControlListItem>> BuildRankings(std::span<const CMwNodRef<CGameHighScore>> best,
                                                       const SRankedPlayer& own, bool isByTime, size_t room);
