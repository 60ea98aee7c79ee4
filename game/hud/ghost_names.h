#pragma once

#include "game/hud/hud3d.h"

class CGameCamera;
class CGamePlayer;
class CGameScene;
class CMwCmdFastCall;

// The labels in the scene of a running game: over each ghost, and over each who drives there, stands his name.
class CGhostNames : public CGameHud3d {
public:
    CGhostNames(CGameScene& game, CGameCamera& camera, CPlugFont* font);
    ~CGhostNames() override;

    std::vector<CMwNodLink<CGamePlayer>> Drivers; // of whom the owner tells in each frame

private:
    void Show();
    SHud3dMarker* AddName(CMwNod& who, CSceneMobil* mobil); // null: he has one, or is not there

    const CMwNodLink<CGameScene> m_Game;
    const CMwNodLink<CGameCamera> m_Camera;
    const CMwNodRef<CMwCmdFastCall> m_ShowCommand;
    struct SName {
        CMwNodRef<CMwNod> Who;
        SHud3dMarker* Label;
        bool IsThere; // in this frame
    };
    std::vector<SName> m_Names;
};
