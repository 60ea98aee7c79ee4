/*
 * Finds the controls of a ranking frame by their names and keeps links to them. The grid is
 * emptied at both ends of its use, in Bind before the caller fills it and in Unbind before the
 * link to it is cleared.
 */
#include "game/cards/frame_ladder_ranking.h"

#include "control/lookup.h"

void CGameControlFrameLadderRanking::Bind(CControlContainer& root, const FNameCardType& nameCardType)
{
    Root = &root;
    LabelRank = FindNamed<CControlLabel>(&root, "LabelRank");
    LabelRankInc = FindNamed<CControlLabel>(&root, "LabelRankInc");
    FrameAnimatedRankings = FindNamed<CControlFrameAnimated>(&root, "FrameAnimatedRankings");
    GridRankings = FindNamed<CGameControlGridCard>(&root, "GridRankings");
    if (GridRankings) {
        GridRankings->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
        GridRankings->RemoveCards();
        if (CGameControlCardManager* const manager = GridRankings->GetCardManager())
            manager->TypeNameCallback = nameCardType;
    }
    SetControlVisible(&root, false);
}

void CGameControlFrameLadderRanking::Unbind()
{
    // The reference keeps the grid alive until the three calls are done.
    if (const CMwNodRef<CGameControlGridCard> grid = GridRankings.Get()) {
        grid->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
        grid->RemoveCards();
        grid->CleanCaches();
    }
    GridRankings = nullptr;
    Root = nullptr;
}
