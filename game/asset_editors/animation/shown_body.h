#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"

class CGameCtnApp;
class CSystemFid;

// What shows the animations.
struct SAnimCharacter {
    CMwNodRef<CPlugSolid2Model> Model;
    CMwNodRef<CPlugCharPhyModel> Physics;
    CMwNodRef<CPlugAnimFile> Animations; // that it has in the game
};
// The one that players are, or else the first that there is; empty in a game without any. It may wear a skin.
SAnimCharacter LoadAnimCharacter(const CGameCtnApp& app, CSystemFid* skin);

// A body stands in a scene for as long as it is held.
class CShownBody {
public:
    CShownBody(CGameScene* scene, const CMwNodRef<CPlugSolid2Model>& model, const GmIso4& location);
    CShownBody(const CShownBody&) = delete;
    ~CShownBody();

    u32 GetInstance() const { return m_Instance; } // among the moving models of the zone

private:
    const CMwNodLink<CGameScene> m_Scene;
    const CMwNodRef<CPlugSolid2Model> m_Model;
    u32 m_Instance = 0xFFFFFFFF;
};
