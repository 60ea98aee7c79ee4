#pragma once

#include "game/hud/hud3d.h"

class CGameAvatar;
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
    struct SName {
        CMwNodRef<CMwNod> Who;
        SHud3dMarker* Label;
        std::optional<CMwNodRef<CGameAvatar>> Avatar = {}; // once it has been looked for
        bool IsThere = false;                              // in this frame
    };

    void Show();
    SName* FindName(CMwNod& who, CSceneMobil* mobil); // a new one, if need be; null where he is not there

    const CMwNodLink<CGameScene> m_Game;
    const CMwNodLink<CGameCamera> m_Camera;
    const CMwNodRef<CMwCmdFastCall> m_ShowCommand;
    std::vector<SName> m_Names;
};
