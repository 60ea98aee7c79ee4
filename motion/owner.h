#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"

// Scenes hold motions, so the folder `scene` may use this one, but not the other way round. The types in this file are
// what motions know of scenes and their objects.

struct SMotionEmission;

// A cloud layer as the weather wants it.
struct SMotionClouds {
    CFuncClouds& Func;
    std::vector<CMwNodRef<CPlugSolid>> Solids; // the models, which the clouds take in turn; never empty
    CPlugFxLightning* Lightning;               // null: this layer has no lightning
    bool WeatherHasSun;                        // true if this weather has a sun that can be seen
};

// What the weather changes in a scene. Without a viewport, the weather only sets how far the cameras see.
class SMotionSky {
public:
    virtual bool HasViewport() const = 0; // whether a renderer shows the scene
    virtual void SetCameraFarZ(float farZ) = 0;
    virtual void SetClearColor(const GmColor& color) = 0;

    // The scene makes its clouds and its rain when they are first wanted. Null removes them.
    virtual void SetClouds(const SMotionClouds* clouds) = 0;
    virtual void SetRain(CPlugBitmap* drop) = 0;
    virtual void SetRainSlant(const GmVec3& slant) = 0;
    // Switches on the scene's own effect of the same class as `effect`, and switches off the effect that was on before.
    virtual void SelectFxOfSameClass(CMwNod* effect) = 0;
    virtual void RefreshFx() = 0; // called after the lights and the fog have been set

protected:
    ~SMotionSky() = default;
};

class SMotionSeas {
public:
    virtual CMwNod* FindSea(CHmsZone* zone) = 0;
    // Sets the y of each point to the height of the sea there.
    virtual void SetHeights(CMwNod& sea, std::span<GmVec3> points) = 0;

protected:
    ~SMotionSeas() = default;
};

// Takes the emitters of falling leaves. `leaves` is the mobil that draws the leaves.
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
    virtual void UpdateEmitter(CMotionEmitterFlock& emitter) = 0; // called by the emitter's UpdateParams()
    virtual void RemoveEmitter(CMotionEmitterFlock& emitter) = 0;

protected:
    ~SMotionFlocks() = default;
};

class SMotionParticles {
public:
    // Returns an emitter that is already active. The caller may write to it, and pass it to DestroyEmitter, even after
    // the scene has removed it.
    virtual std::shared_ptr<SMotionEmission> CreateEmitter(CPlugParticleEmitterModel& model) = 0;
    virtual void DestroyEmitter(SMotionEmission& emitter) = 0;

protected:
    ~SMotionParticles() = default;
};

class SMotionScene {
public:
    virtual CMwNod& GetNod() = 0;

    // Returns null if the scene does without this manager. Otherwise the caller must call ReleaseMotionManager in the
    // end: the scene makes the manager for its first user, and removes it after the last.
    virtual CMotionManager* GetMotionManager(u32 classId) = 0;
    virtual void ReleaseMotionManager(u32 classId) = 0;
    // AddManagedMotion hands the motion to the manager that is a copy of `model`, and RemoveManagedMotion takes it away
    // again. AddManagedMotion returns null if the scene does without this manager.
    virtual CMotionManager* AddManagedMotion(CMotionManager& model, CMotionManaged& motion) = 0;
    virtual void RemoveManagedMotion(CMotionManager& model, CMotionManaged& motion) = 0;

    // The scene puts the objects of managers at its origin, and does not save them. Adding an object twice changes
    // nothing.
    virtual void AddManagerObject(CMwNod& object) = 0;
    virtual void RemoveManagerObject(CMwNod& object) = 0;

    // Each of these functions returns the object that does the work, such as a manager of the scene, or null if the
    // scene has none.
    virtual SMotionSky* GetMotionSky() { return nullptr; }
    virtual SMotionSeas* GetMotionSeas() { return nullptr; }
    virtual SMotionLeaves* GetMotionLeaves() { return nullptr; }
    virtual SMotionFlocks* GetMotionFlocks() { return nullptr; }
    virtual SMotionParticles* GetMotionParticles() { return nullptr; }

protected:
    ~SMotionScene() = default;
};

class SMotionSceneObject {
public:
    virtual CMwNod& GetNod() = 0;
    virtual SMotionScene* GetMotionScene() const = 0; // null while the object is in no scene
    virtual CHmsZone* GetZone() const = 0;
    virtual GmIso4 GetLocation() const = 0; // the identity outside a scene
    virtual void SetLocation(const GmIso4& location) = 0;

    virtual CHmsItem* GetItem() const { return nullptr; } // only mobils have an item
    virtual GxLight* GetLight() const { return nullptr; } // null unless the object is a scene light
    virtual void SetClouds(const SMotionClouds&) {}       // has an effect only on objects that show clouds

    CPlugTree* GetTree() const; // the tree of a mobil's solid, or null
    CPlugTree* FindTree(CMwId name) const;

protected:
    ~SMotionSceneObject() = default;
};

// A link to a scene or to an object of a scene. The link is null once the scene or the object is gone.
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
