#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"

// Scenes hold motions, and so lie above them. This is all that motions know of scenes and their objects.

struct SMotionEmission;

// A cloud layer as the weather wants it.
struct SMotionClouds {
    CFuncClouds& Func;
    std::vector<CMwNodRef<CPlugSolid>> Solids; // to choose from, never none
    CPlugFxLightning* Lightning;               // null: none
    bool IsSunSeen;                            // its light comes through them
};

// What the weather changes in a scene. The cameras always follow; the rest is only asked for where there is a viewport.
class SMotionSky {
public:
    virtual bool HasViewport() const = 0; // whether a renderer shows the scene
    virtual void SetCameraFarZ(float farZ) = 0;
    virtual void SetClearColor(const GmColor& color) = 0;

    // Objects that the scene makes when they are first wanted; null: none any more.
    virtual void SetClouds(const SMotionClouds* clouds) = 0;
    virtual void SetRain(CPlugBitmap* drop) = 0;
    virtual void SetRainWind(const GmVec3& wind) = 0;
    // Switches on the effect of this class among those of the scene, and off the one before.
    virtual void SetFx(CMwNod* effect) = 0;
    virtual void RefreshFx() = 0; // after the lights and the fog of each frame

protected:
    ~SMotionSky() = default;
};

class SMotionSeas {
public:
    virtual CMwNod* FindSea(CHmsZone* zone) = 0;
    virtual void SetToHeights(CMwNod& sea, std::span<GmVec3> points) = 0; // their y, by their x and z

protected:
    ~SMotionSeas() = default;
};

// By the mobil that draws them.
class SMotionLeaves {
public:
    virtual void AddEmitter(CMwNod& leaves, CMotionEmitterLeaves& emitter) = 0;
    virtual void RemoveEmitter(CMwNod& leaves, CMotionEmitterLeaves& emitter) = 0;

protected:
    ~SMotionLeaves() = default;
};

class SMotionFlocks {
public:
    virtual void AddEmitter(CMotionEmitterFlock& emitter) = 0;
    virtual void UpdateEmitter(CMotionEmitterFlock& emitter) = 0; // its parameters have changed
    virtual void RemoveEmitter(CMotionEmitterFlock& emitter) = 0;

protected:
    ~SMotionFlocks() = default;
};

class SMotionParticles {
public:
    // At work at once; null: refused. One that its scene has lost may still be written to and given back.
    virtual std::shared_ptr<SMotionEmission> CreateEmitter(CPlugParticleEmitterModel& model) = 0;
    virtual void DestroyEmitter(SMotionEmission& emitter) = 0;

protected:
    ~SMotionParticles() = default;
};

class SMotionScene {
public:
    virtual CMwNod& GetNod() = 0;

    // Managers are made at their first use and leave after their last. Null for those that the scene does without.
    virtual CMotionManager* GetMotionManager(u32 classId) = 0;
    virtual void ReleaseMotionManager(u32 classId) = 0;
    // The manager that is a copy of the model; the scene hands it the motion, and takes it away again.
    virtual CMotionManager* AddManagedMotion(CMotionManager& model, CMotionManaged& motion) = 0;
    virtual void RemoveManagedMotion(CMotionManager& model, CMotionManaged& motion) = 0;

    // Objects at the scene's origin that belong to a manager: the scene marks them as held by another, so that it
    // neither saves nor clears them. Asking twice changes nothing.
    virtual void AddManagerObject(CMwNod& object) = 0;
    virtual void RemoveManagerObject(CMwNod& object) = 0;

    // Null where the scene does without. Whoever does the work implements them: a manager, or the scene itself.
    virtual SMotionSky* GetMotionSky() { return nullptr; }
    virtual SMotionSeas* GetMotionSeas() { return nullptr; }
    virtual SMotionLeaves* GetMotionLeaves() { return nullptr; }
    virtual SMotionFlocks* GetMotionFlocks() { return nullptr; }
    virtual SMotionParticles* GetMotionParticles() { return nullptr; }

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
    virtual void SetClouds(const SMotionClouds&) {}       // of a cloud layer that has a place of its own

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
