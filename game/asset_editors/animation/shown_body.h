#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"

class CGameCtnApp;
class CSystemFid;

// The character that shows the animations.
struct SAnimCharacter {
    CMwNodRef<CPlugSolid2Model> Model;
    CMwNodRef<CPlugCharPhyModel> Physics;
    CMwNodRef<CPlugAnimFile> Animations; // the animations that the character has in the game
};
// Loads the character that players use on the map, or else the first one in the catalogue, with `skin` if it is not
// null. Returns an empty one if the game has no characters.
SAnimCharacter LoadDefaultCharacter(const CGameCtnApp& app, CSystemFid* skin);

// A body that stands in a scene as long as this object lives.
class CShownBody {
public:
    CShownBody(CGameScene* scene, const CMwNodRef<CPlugSolid2Model>& model, const GmIso4& location);
    CShownBody(const CShownBody&) = delete;
    ~CShownBody();

    u32 GetInstance() const { return m_Instance; } // the id of the body's instance in CHmsMgrVisDyna

private:
    const CMwNodLink<CGameScene> m_Scene;
    const CMwNodRef<CPlugSolid2Model> m_Model;
    u32 m_Instance = 0xFFFFFFFF;
};
