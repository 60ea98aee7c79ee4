#pragma once

#include "control/label.h"
#include "control/quad.h"

#include <array>

class CGamePlayerInfo;

// A player's picture and the first three tags that the player shows, in a frame of some screen.
class SPlayerTagIcons {
public:
    void Bind(CControlContainer* frame);
    // Shows the icons of `player`. Unless `force` is set, does nothing if `player` and `avatarIndex` are those of the
    // last call.
    void Show(CGamePlayerInfo* player, u32 avatarIndex, bool force = false);

private:
    struct STag {
        CMwNodLink<CControlLabel> Picture;
        CMwNodLink<CControlQuad> Type;
    };

    CMwNodLink<CControlContainer> m_Frame;
    CMwNodLink<CControlLabel> m_Avatar;
    std::array<STag, 3> m_Tags;
    CMwNodRef<CGamePlayerInfo> m_Player;
    u32 m_Expression = 0;
};
