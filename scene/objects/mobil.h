#pragma once

#include "core/buffer.h"
#include "scene/objects/object.h"

class CClassicBufferMemory;
class CFileBudget;
struct SScenePickInfo;

// An object with a shape: an item of the scene graph, whose solid it shows. Other objects hang on it by links, and
// what its solid asks for, lights and motions, lives while the mobil is in a scene.
class CSceneMobil : public CSceneObject {
    MW_CLASS(CSceneMobil, CSceneObject)

    CSceneMobil();
    ~CSceneMobil() override;
    void OnCreate() override;

    CPlugSolid* GetSolid() const;
    CPlugTree* GetTree() const;
    virtual void SetSolid(CPlugSolid* solid); // null: an invisible one; not one that belongs to an item already
    void SetTree(CPlugTree* tree);
    void AddTree(CPlugTree* tree);
    CPlugTree& FindOrCreateTree(CMwId name);

    virtual bool GetIsVisible() const;
    virtual void SetIsVisible(bool isVisible);
    virtual bool IsAnimated() const;

    // An object on this one, and no longer on another. Null for this mobil itself, and for one that carries it.
    CSceneObjectLink* AttachLinkedObject(CSceneObject& object, CSceneObjectLink* link = nullptr);
    void RemoveLink(u32 index);
    void RemoveLink(CSceneObjectLink& link);
    u32 FindLinkByObjectId(CMwId id) const; // kNoPlace
    const CFastBuffer<CMwNodRef<CSceneObjectLink>>& GetLinks() const { return Links; }

    // Another one that looks alike and shares what this one refers to. Null for those that cannot be copied. A copy for
    // a file takes from its budget.
    virtual CMwNodRef<CSceneMobil> Duplicate(CFileBudget* budget = nullptr);
    virtual void CollectReferencedNods(std::vector<CMwNod*>& nods) const; // which a copy shares
    virtual void ClearModel() { Model = nullptr; }
    CSceneMobil* GetModel() const { return Model.Get(); }

    // What has changed since the mobil was copied from its model. Each class adds what it knows, by its own version.
    virtual void ArchiveState(CClassicArchive& archive);
    virtual u32 GetStateVersion(u32 /*classId*/) const { return 0; } // 0: the class has no state
    virtual bool ArchiveClassState(CClassicArchive&, u32 /*classId*/, u32 /*version*/) { return false; }

    // Those that are driven: by whom, and how. Inputs are not limited.
    enum class EControl : u32 {
        None,
        Physics,      // of the scene
        Extrapolated, // from what another player sends
        Recorded,     // by a ghost
    };
    virtual void SetControlKind(EControl) {}
    virtual EControl GetControlKind() const { return EControl::None; }
    virtual bool HasPhysics() const { return false; }
    virtual void ResetState(bool /*isFull*/) {}
    virtual void SetPhysicsFrozen(bool) {}
    virtual void SetNoEngine(bool) {}
    virtual float GetFrontSpeedKmh() const { return 0; }
    virtual GmVec3 GetVisVelocity() const { return {}; }
    virtual GmIso4 GetViewLocation() const { return GetLocation(); } // from where it sees, if it has eyes
    virtual float GetInputSteer() const { return 0; }
    virtual void SetInputSteer(float) {}
    virtual void SetInputGas(float) {}
    virtual void SetInputBrake(float) {}
    virtual void RequestHorn() {}

    // Their states in recordings, whose format each kind has for itself. Times are in milliseconds.
    struct SSample {
        CClassicBufferMemory& Buffer;
        u32 Time;
    };
    virtual u32 GetStateTime() const { return 0; }
    virtual bool WriteState(CClassicBufferMemory&, u32* /*time*/, u32 /*format*/) { return false; }
    // What is shown now, between two samples. Without the second, the first one stays. Damaged ones change nothing.
    virtual bool ReadState(const SSample&, const SSample* /*next*/, u64 /*nowNs*/, u32 /*version*/) { return false; }
    virtual bool ConsumeSample(const SSample&, u32 /*format*/) { return false; } // for whoever extrapolates
    virtual bool HasMovedSinceState() const { return true; }                     // since the last one was written

    // The pointer comes, stays for another frame, and goes.
    virtual void OnPickEnter(const SScenePickInfo&) {}
    virtual void OnPickMove(const SScenePickInfo&) {}
    virtual void OnPickLeave(const SScenePickInfo&) {}

    virtual bool IsItemSaved() const { return true; }

    void RebuildSolidObjects(); // the motions and lights that the solid asks for
    void AddMotionSolid(CMotion* motion);

    CSceneSector* GetSector() const override;
    SSceneLocation GetSceneLocation() const override; // where it was put, while it has no solid
    const GmIso4* GetLocationPtr(const CSceneSector* sector = nullptr) const override;
    using CSceneObject::SetLocation;
    void SetLocation(const GmIso4& location, CSceneSector* sector) override;
    void GetBBox(GmBoxAligned* box) const override;
    void AddToSector(CSceneSector& sector, const GmIso4& location) override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;
    void RemoveFromSector(CSceneSector& sector) override;
    CHmsItem* GetItem() const override;

    const CMwNodRef<CHmsItem> Item;

protected:
    virtual void ArchiveItem(CClassicArchive& archive); // controls save theirs only with a solid

private:
    friend class CScene;
    void Show() { SetIsVisible(true); }
    void Hide() { SetIsVisible(false); }
    CSceneObject* GetNoObject() const { return nullptr; }
    bool GetPlayerType() const { return GetControlKind() != EControl::None; }
    CMwNod* GetSolidModel() const;
    void SetSolidModel(CMwNod* model);
    void RemoveLinkByHand(u32 index);
    void LinkForceUpdateAll();
    u32 GetCastedShadows() const;
    void SetCastedShadows(u32 count);
    bool GetSelfShadow() const;
    void SetSelfShadow(bool isOn);

    void BringLinkedObject(CSceneObjectLink& link);
    void BuildSolidObjects();
    void RemoveAutoLinks();
    void BuildSolidMotions();
    void BuildSolidLights();
    CPlugSolid& GetOrCreateSolid();
    void ArchiveLinks(CClassicArchive& archive, bool ofModel);

    CMwNodRef<CSceneMobil> Model; // which it was copied from
    CMwNodRef<CMotion> MotionSolid;
    CFastBuffer<CMwNodRef<CSceneObjectLink>> Links;
    SSceneLocation m_Added; // where the scene put it: an item joins a zone once it has a solid
};
