#pragma once

#include "control/frame_animated.h"
#include "control/label.h"
#include "game/cards/grid_card.h"

// The controls of a menu frame that shows the rankings of a ladder. `Bind` finds them, and empties GridRankings. The
// caller then fills this grid. `nameCardType` tells which type of card a ranking needs.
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
