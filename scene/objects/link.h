#pragma once

#include "core/commands/cmd.h"
#include "scene/objects/object.h"

struct SHmsCameraDesc;

// Makes an object follow a mobil, or one tree of its solid, while both are in a scene and IsActive2 is set. The mobil
// holds the link.
class CSceneObjectLink : public CMwNod {
    MW_CLASS(CSceneObjectLink, CMwNod)

    CSceneObjectLink();
    ~CSceneObjectLink() override;

    virtual void Update(); // places the object; called once a frame while the mobil or the tree may move
    virtual void GetCameraDesc(SHmsCameraDesc* viewFromObject) const;

    void SetMobil(CSceneMobil* mobil);
    void SetTree(CPlugTree* tree);
    void SetMobilTreeId(CMwId id);
    void SetIsActive2(bool isActive);
    void SetScene(CScene* scene); // `scene`: the scene of the mobil, or null
    bool IsTreeMoving() const;    // whether a function may move the tree, even if the mobil is scenery
    bool GetIsToSave() const { return IsToSave; }
    void SetIsToSave(bool isToSave);

    CMwNodRef<CSceneObject> Object;
    GmIso4 RelativeLocation;
    bool IsFromModel = false;
    // UseOnlyMobilPosition leaves out the rotation of the mobil, UseOnlyMobilTreePosition that of the tree within the
    // mobil.
    bool UseOnlyMobilPosition = false, UseOnlyMobilTreePosition = false;
    bool UseTreeVisibilityForPoc = false; // a hidden tree deactivates the linked camera, light or sound

private:
    CPlugTree* ResolveTree();
    void RefreshCommand();
    bool IsTreeInMobil() const;
    void OnTreeEnds(CMwNod*);
    bool GetIsDynamic() const { return m_UpdateCmd->IsStarted(); }
    void SetObject(CMwNod* object);
    void SetMobilMember(CSceneMobil* mobil);
    void ArchiveObjectAndPlace(CClassicArchive& archive);

    bool IsToSave = true; // the link is saved, and finds its tree again by name
    bool IsActive2 = false;
    CMwNodLink<CSceneMobil> Mobil;
    CMwId MobilTreeId;
    CMwId m_Unused; // has no use, but files hold it
    CMwNodWatch<CPlugTree> m_Tree{ MwBind<&CSceneObjectLink::OnTreeEnds, CMwNod*>(*this) };
    CScene* m_Scene = nullptr;
    const CMwNodRef<CMwCmd> m_UpdateCmd;
};
