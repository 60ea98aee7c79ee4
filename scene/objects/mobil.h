#pragma once

#include "core/buffer.h"
#include "scene/objects/object.h"

class CClassicBufferMemory;
class CFileBudget;
struct SScenePickInfo;

// An object with a shape: an item of the scene graph, whose solid it shows. Other objects are attached to it by links.
// The lights and motions that its solid asks for exist while the mobil is in a scene.
class CSceneMobil : public CSceneObject {
    MW_CLASS(CSceneMobil, CSceneObject)

    CSceneMobil();
    ~CSceneMobil() override;
    void OnCreate() override;

    CPlugSolid* GetSolid() const;
    CPlugTree* GetTree() const;
    // Null gives the mobil an invisible solid. A solid that belongs to another item is refused.
    virtual void SetSolid(CPlugSolid* solid);
    void SetTree(CPlugTree* tree);
    void AddTree(CPlugTree* tree);
    CPlugTree& FindOrCreateTree(CMwId name);

    virtual bool GetIsVisible() const;
    virtual void SetIsVisible(bool isVisible);
    virtual bool IsAnimated() const;

    // Attaches `object` to this mobil by `link`, and detaches it from any other mobil. If `link` is null, the object
    // keeps the link that it has to this mobil, or gets a new one. Returns null if `object` is this mobil or carries
    // it.
    CSceneObjectLink* AttachLinkedObject(CSceneObject& object, CSceneObjectLink* link = nullptr);
    void RemoveLink(u32 index);
    void RemoveLink(CSceneObjectLink& link);
    u32 FindLinkByObjectId(CMwId id) const; // kNoPlace if no link has this object
    const CFastBuffer<CMwNodRef<CSceneObjectLink>>& GetLinks() const { return Links; }

    // Returns a copy that looks alike. The copy shares what CollectReferencedNods lists, such as the model of the
    // solid. Returns null for mobils that cannot be copied. A copy that is made for a file counts against the file's
    // `budget`.
    virtual CMwNodRef<CSceneMobil> Duplicate(CFileBudget* budget = nullptr);
    virtual void CollectReferencedNods(std::vector<CMwNod*>& sharedWithCopies) const;
    virtual void ClearModel() { Model = nullptr; }
    CSceneMobil* GetModel() const { return Model.Get(); }

    // Reads or writes what has changed since the mobil was copied from its model. A class that has a state of its own
    // adds it, with a version of its own.
    virtual void ArchiveState(CClassicArchive& archive);
    virtual u32 GetStateVersion(u32 /*classId*/) const { return 0; } // 0: the class has no state
    virtual bool ArchiveClassState(CClassicArchive&, u32 /*classId*/, u32 /*version*/) { return false; }

    // What moves a mobil that is driven, such as a car.
    enum class EControl : u32 {
        None,
        Physics,      // the physics of the scene moves it
        Extrapolated, // moved by what another player sends
        Recorded,     // the recording of a ghost moves it
    };
    virtual void SetControlKind(EControl) {}
    virtual EControl GetControlKind() const { return EControl::None; }
    virtual bool HasPhysics() const { return false; }
    virtual void ResetState(bool /*isFull*/) {}
    virtual void SetPhysicsFrozen(bool) {}
    virtual void SetNoEngine(bool) {}
    virtual float GetFrontSpeedKmh() const { return 0; }
    virtual GmVec3 GetVisVelocity() const { return {}; }
    // Where the mobil looks from; its own location if it has no eyes.
    virtual GmIso4 GetEyeLocation() const { return GetLocation(); }
    // The inputs of a vehicle. They are not clamped.
    virtual float GetInputSteer() const { return 0; }
    virtual void SetInputSteer(float) {}
    virtual void SetInputGas(float) {}
    virtual void SetInputBrake(float) {}
    virtual void RequestHorn() {}

    // What a recording or another player's machine tells of a driven mobil at one moment. Each kind of mobil has its
    // own format. Times are in milliseconds.
    struct SSample {
        CClassicBufferMemory& Buffer;
        u32 Time;
    };
    virtual u32 GetStateTime() const { return 0; }
    virtual bool WriteState(CClassicBufferMemory&, u32* /*time*/, u32 /*format*/) { return false; }
    // Shows the state between two samples at `nowNs`. Without `next`, it shows the first sample. Returns false, and
    // changes nothing, if that is not possible, for example because a sample is damaged.
    virtual bool ReadState(const SSample&, const SSample* /*next*/, u64 /*nowNs*/, u32 /*version*/) { return false; }
    // Reads a sample, and moves its buffer to the end of the sample. Returns false if that is not possible. A car that
    // no physics moves keeps the sample, to extrapolate from it.
    virtual bool ConsumeSample(const SSample&, u32 /*format*/) { return false; }
    // Returns whether a simulated car has moved since the last WriteState. Means nothing for other mobils.
    virtual bool HasMovedSinceState() const { return true; }

    // Called when the pointer comes to the mobil, in each further frame that it stays, and when it leaves.
    virtual void OnPickEnter(const SScenePickInfo&) {}
    virtual void OnPickMove(const SScenePickInfo&) {}
    virtual void OnPickLeave(const SScenePickInfo&) {}

    virtual bool IsItemSaved() const { return true; }

    void RebuildSolidObjects(); // makes the motions and lights anew that the solid asks for
    void AddMotionSolid(CMotion* motion);

    CSceneSector* GetSector() const override;
    SSceneLocation GetSceneLocation() const override; // without a solid: the place that the mobil was last given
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
    // Controls override this, because they save their item only if `HasSolid` is set.
    virtual void ArchiveItem(CClassicArchive& archive);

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
    u32 GetShadowTextureCount() const;
    void SetShadowTextureCount(u32 castShadowCount);
    bool GetSelfShadow() const;
    void SetSelfShadow(bool isOn);

    void AddLinkedObjectToScene(CSceneObjectLink& link);
    void BuildSolidObjects();
    void RemoveAutoLinks();
    void BuildSolidMotions();
    void BuildSolidLights();
    CPlugSolid& GetOrCreateSolid();
    void ArchiveLinks(CClassicArchive& archive, bool ofModelMobil);

    CMwNodRef<CSceneMobil> Model; // the mobil from which this one was copied
    CMwNodRef<CMotion> MotionSolid;
    CFastBuffer<CMwNodRef<CSceneObjectLink>> Links;
    // The place that the mobil was last given. This place counts while the mobil has no solid, because the item joins a
    // zone only with a solid.
    SSceneLocation m_PlaceWithoutSolid;
};
