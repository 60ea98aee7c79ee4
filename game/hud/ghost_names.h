#pragma once

#include "game/hud/hud3d.h"

class CGameCamera;
class CGameCtnGhost;
class CGameScene;
class CMwCmdFastCall;

// The labels in the scene of a running game. Over each ghost there stands who drove it.
class CGhostNames : public CGameHud3d {
public:
    CGhostNames(CGameScene& game, CGameCamera& camera, CPlugFont* font);
    ~CGhostNames() override;

private:
    void Show();

    const CMwNodLink<CGameScene> m_Game;
    const CMwNodLink<CGameCamera> m_Camera;
    const CMwNodRef<CMwCmdFastCall> m_ShowCommand;
    struct SName {
        CMwNodRef<CGameCtnGhost> Ghost;
        SHud3dMarker* Label;
    };
    std::vector<SName> m_Names;
};
