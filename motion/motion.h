#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "motion/owner.h"

// What an object of a scene does by itself, such as moving or giving off particles: a player, a managed motion, or a
// list of them. A motion may outlive the object that holds it, and can then get another object.
class CMotion : public CMwNod {
    MW_CLASS(CMotion, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }

    virtual void Play() {}
    virtual void Pause() {}
    virtual void Stop() {}
    virtual bool IsPlaying() const { return false; }
    virtual bool IsPaused() const { return false; }
    virtual bool IsStopped() const { return false; }
    virtual CMotion* FindById(CMwId id) { return id.IsAssigned() && id == Id ? this : nullptr; }
    virtual bool IsArchived() const { return IsSaved; } // returns true if the object that holds the motion saves it

    // The object that holds the motion calls these functions to tell the motion what happens.
    virtual void SetSceneObject(SMotionSceneObject* object); // CMotion ignores another object while its own exists
    SMotionSceneObject* GetSceneObject() const { return m_Object.Get(); }
    virtual void ApplyPlayState() {} // called after loading
    virtual void OnAddedToScene(SMotionScene&) {}
    virtual void RebindScene() {} // called when the object has got another solid
    virtual void OnRemovedFromScene() {}

    CMwId Id;
    bool IsSaved = true;

protected:
    CMotionLink<SMotionSceneObject> m_Object;
};

// Several motions for one object. The list passes on to each of them what it is told.
class CMotions : public CMotion {
    MW_CLASS(CMotions, CMotion)

    static constexpr u32 kRefused = 0xFFFFFFFF;
    // Adds a motion and returns its place in the list. If `nod` is a track, adds a player for the track. Returns
    // kRefused if `nod` is anything else, this list, or a list that contains this one.
    u32 AddMotion(CMwNod* nod);
    void RemoveMotion(u32 index);
    const CFastArray<CMwNodRef<CMotion>>& GetMotions() const { return m_Motions; }

    void Play() override { ForEachMotion(&CMotion::Play); }
    void Pause() override { ForEachMotion(&CMotion::Pause); }
    void Stop() override { ForEachMotion(&CMotion::Stop); }
    bool IsPlaying() const override;
    bool IsPaused() const override;
    bool IsStopped() const override;
    CMotion* FindById(CMwId id) override;
    bool IsArchived() const override;

    void SetSceneObject(SMotionSceneObject* object) override;
    void ApplyPlayState() override { ForEachMotion(&CMotion::ApplyPlayState); }
    void OnAddedToScene(SMotionScene& scene) override;
    void RebindScene() override { ForEachMotion(&CMotion::RebindScene); }
    void OnRemovedFromScene() override { ForEachMotion(&CMotion::OnRemovedFromScene); }

private:
    void ForEachMotion(void (CMotion::*operation)());
    bool IsWithin(const CMotion& outer) const;
    void Append(CMwNod* nod) { AddMotion(nod); }
    void ArchiveMotions(CClassicArchive& archive);

    CFastArray<CMwNodRef<CMotion>> m_Motions;
};
