#pragma once

#include "control/lists/list_item.h"
#include "game/menus/menus_part.h"

#include <optional>

class CGameHighScore;

// Shows the best players of a map in the zone that the player picks, and the player's own place if it is known.
class CMapRankings : public CGameMenusPart {
    MW_PART(CMapRankings, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override;
    void OnScoresChanged() override
    {
        if (m_Question.Map || m_Question.ShowsCustomServerRankings) RankingsGrid_Fill();
    }

    struct SQuestion {
        CMwNodRef<CGameCtnChallengeInfo> Map; // null if the map is unknown
        CFastStringInt CustomServerRankingsTitle = {};
        bool ShowsCustomServerRankings = false; // false: shows the rankings of zones
        const char* OnClose = "Dialog_OnValidate";
    };
    // Shows the rankings in place of the open dialog or, if none is open, in a dialog of their own. When the player
    // closes the rankings, the action `OnClose` runs. This action has to answer the dialog.
    CGameCtnMenus::CAnswer DialogChallengeRankings(SQuestion question);
    void SetupRankingsGrid(CControlBase* frame, SQuestion question); // shows the rankings on a page

private:
    void DialogChallengeRankings_OnOk();
    void OnZoneChosen() { RankingsGrid_Fill(); }
    void FetchReplayOfRow();
    void RankingsGrid_Fill();
    CGameMenuFrame* GetFrame() const { return Menus.FindDialog("FrameDialogChallengeRankings"); }

    SQuestion m_Question;
    CMwNodLink<CControlBase> m_Frame; // the page or dialog that shows the rankings
};

// A player in a ranking.
struct SRankedPlayer {
    CFastString Login = {};
    CFastStringInt Name = {};
    u32 Score = 0xFFFFFFFF;
    // The player's place as text; empty if it is unknown. Without a value, the row shows the player's place in the
    // list.
    std::optional<CFastStringInt> RankText = {};
};
// Builds the rows of a ranking, at most `room`. Players with the same score share their place. If `own` has a score and
// is missing in the list, it is added, if need be in the last row.
std::vector<CMwNodRef<CControlListItem>> BuildRankingRows(std::span<const CMwNodRef<CGameHighScore>> best,
                                                          const SRankedPlayer& own, bool isByTime, size_t room);
