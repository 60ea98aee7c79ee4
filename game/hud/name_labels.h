#pragma once

#include "game/hud/hud3d.h"

class CGameAvatar;
class CGameCamera;
class CGamePlayer;
class CGameScene;
class CMwCmdFastCall;

// Labels in the scene of a game or of an editor: the names of the ghosts and of `NamedPlayers`, each above its owner.
class CNameLabels : public CGameHud3d {
public:
    CNameLabels(CGameScene& game, CGameCamera& camera, CPlugFont* font);
    ~CNameLabels() override;

    struct SNamedPlayer {
        CMwNodLink<CGamePlayer> Player;
        GmColor Color; // behind the name
        EHud3dVisibility Visibility;
    };
    std::vector<SNamedPlayer> NamedPlayers; // set by games in each frame
    static inline bool s_AreHidden = false; // the player's choice, which also holds for the next game or replay

private:
    struct SName {
        CMwNodRef<CMwNod> Who;
        SHud3dMarker* Label;
        std::optional<CMwNodRef<CGameAvatar>> Avatar = {}; // empty until the avatar has been looked for
        bool IsThere = false;                              // the ghost or player is there in this frame
    };

    void UpdateLabels();
    // Returns the label of `who`, and adds one if needed. Returns null if `mobil` is not in the scene.
    SName* GetOrAddName(CMwNod& who, CSceneMobil* mobil);

    const CMwNodLink<CGameScene> m_Game;
    const CMwNodLink<CGameCamera> m_Camera;
    const CMwNodRef<CMwCmdFastCall> m_UpdateCommand;
    std::vector<SName> m_Names;
};
