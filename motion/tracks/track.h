#pragma once

#include "core/commands/cmd_container.h"
#include "motion/cmd_base.h"
#include "motion/owner.h"

#include <optional>

// Changes one thing of an object in each frame, by the value of its player's time base. Does nothing while something
// that the track needs is missing.
class CMotionTrack : public CMwCmdContainer {
    MW_CLASS(CMotionTrack, CMwCmdContainer)

    virtual void Start() { EnableCommands(); }
    virtual void StopTrack() { DisableCommands(); }
    virtual void SetOwner(SMotionSceneObject* owner) { m_Owner = owner; }
    virtual std::optional<float> GetPeriod() const { return {}; } // in seconds, if the track has one of its own
    virtual void SetPhysics(bool) {}

    CMwNodRef<CMotionCmdBase> TimeBase; // gives the time; set by the CMotionPlayer that has this track

protected:
    float GetNormedValue() const { return TimeBase ? TimeBase->GetNormedValue() : 0; }
    SMotionSceneObject* GetOwner() const { return m_Owner.Get(); }
    SMotionSceneObject* GetOwnerInScene() const
    {
        return m_Owner && m_Owner->GetMotionScene() ? m_Owner.Get() : nullptr;
    }

    // Sets the node that the track changes, without keeping it alive. When that node ends, OnDrivenNodEnds() is called.
    void SetDrivenNod(CMwNod* nod) { m_DrivenNod.SetNod(nod); }
    CMwNod* GetDrivenNod() const { return m_DrivenNod.Nod(); }
    virtual void OnDrivenNodEnds(CMwNod* /*released*/) { StopTrack(); }

private:
    CMwNod* GetOwnerNod() const { return m_Owner.Nod(); }

    CMotionLink<SMotionSceneObject> m_Owner;
    CMwNodWatch<CMwNod> m_DrivenNod{ MwBind<&CMotionTrack::OnDrivenNodEnds, CMwNod*>(*this) };
};
