#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"

// Scenes hold motions, and so lie above them. This is all that motions know of scenes and their objects.

struct SMotionEmission;

class SMotionScene {
public:
    virtual CMwNod& GetNod() = 0;

    // Managers are made at their first use and leave after their last. Null for those that the scene does without.
    virtual CMotionManager* GetMotionManager(u32 classId) = 0;
    virtual void ReleaseMotionManager(u32 classId) = 0;
    // The manager that is a copy of the model; the scene hands it the motion, and takes it away again.
    virtual CMotionManager* AddManagedMotion(CMotionManager& model, CMotionManaged& motion) = 0;
    virtual void RemoveManagedMotion(CMotionManager& model, CMotionManaged& motion) = 0;

    // Objects that belong to a manager, not to the scene: they stand at its origin. Asking twice changes nothing.
    virtual void AddManagerObject(CMwNod& object) = 0;
    virtual void RemoveManagerObject(CMwNod& object) = 0;

    virtual bool HasViewport() const = 0; // whether a renderer shows the scene
    virtual void SetCameraFarZ(float farZ) = 0;

    virtual CMwNod* FindSea(CHmsZone* zone) = 0;
    virtual void SetToSeaHeights(CMwNod& sea, std::span<GmVec3> points) = 0; // their y, by their x and z

    virtual void AddLeavesEmitter(CMwNod& leaves, CMotionEmitterLeaves& emitter) = 0;
    virtual void RemoveLeavesEmitter(CMwNod& leaves, CMotionEmitterLeaves& emitter) = 0;

    virtual void AddFlockEmitter(CMotionEmitterFlock& emitter) = 0;
    virtual void UpdateFlockEmitter(CMotionEmitterFlock& emitter) = 0;
    virtual void RemoveFlockEmitter(CMotionEmitterFlock& emitter) = 0;

    virtual SMotionEmission* CreateParticleEmitter(CPlugParticleEmitterModel& model) = 0; // null: no particles here
    virtual void DestroyParticleEmitter(SMotionEmission& emitter) = 0;

protected:
    ~SMotionScene() = default;
};

class SMotionOwner {
public:
    virtual CMwNod& GetNod() = 0;
    virtual SMotionScene* GetMotionScene() const = 0; // null while it is in none
    virtual CHmsZone* GetZone() const = 0;
    virtual GmIso4 GetLocation() const = 0; // the identity outside a scene
    virtual void SetLocation(const GmIso4& location) = 0;

    virtual CHmsItem* GetItem() const { return nullptr; } // mobils have one
    virtual GxLight* GetLight() const { return nullptr; } // of a scene light

    CPlugTree* GetTree() const; // of a mobil's solid
    CPlugTree* FindTree(CMwId name) const;

protected:
    ~SMotionOwner() = default;
};

// To an owner or a scene, for as long as it lives.
template <class T> class CMotionLink {
public:
    CMotionLink(T* target = nullptr) : m_Nod(target ? &target->GetNod() : nullptr), m_Target(target) {}

    T* Get() const { return m_Nod ? m_Target : nullptr; }
    T* operator->() const { return Get(); }
    CMwNod* Nod() const { return m_Nod.Nod(); }
    explicit operator bool() const { return bool(m_Nod); }

private:
    CMwNodLinkBase m_Nod;
    T* m_Target;
};
