#pragma once

#include "control/frame_animated.h"
#include "control/label.h"
#include "game/cards/grid_card.h"

// The rankings of a ladder in a frame of a menu. The caller names the card of each ranking, and fills the grid.
class CGameControlFrameLadderRanking : public CMwNod {
public:
    using FNameCardType = CMwNodCall<CMwNod*, CFastString*>;

    void Bind(CControlContainer& root, const FNameCardType& nameCardType); // also hides `root`
    void Unbind();

    CMwNodLink<CControlContainer> Root;
    CMwNodLink<CControlLabel> LabelRank, LabelRankInc;
    CMwNodLink<CControlFrameAnimated> FrameAnimatedRankings;
    CMwNodLink<CGameControlGridCard> GridRankings;
};
