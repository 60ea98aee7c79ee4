#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/nod.h"

struct SGameCameraState;

// An effect that changes what cameras show while it is installed.
class CGameControlCameraEffect : public CMwNod {
    MW_CLASS(CGameControlCameraEffect, CMwNod)

    virtual void Install() { IsInstalled = true; }
    virtual void Uninstall() { IsInstalled = false; }
    virtual void Update(u32 /*timeMs*/, float /*period*/) {}
    virtual void Reset() {}
    virtual void Apply(SGameCameraState* /*state*/) const {}
    bool GetIsInstalled() const { return IsInstalled; }

private:
    bool IsInstalled = false;
};

// Shakes the camera. The shake follows from the time, and not from the frames, so that it is the same at every frame
// rate and in every replay.
class CGameControlCameraEffectShake : public CGameControlCameraEffect {
    MW_CLASS(CGameControlCameraEffectShake, CGameControlCameraEffect)

    void Install() override;
    void Update(u32 timeMs, float period) override;
    void Reset() override;
    void Apply(SGameCameraState* state) const override;

    float Intensity = 1, Speed = 1;

private:
    float Yaw = 0, Pitch = 0, Roll = 0;
    GmVec3 OffsetPos;
};

// Several effects, which are applied one after the other in the order of the list.
class CGameControlCameraEffectGroup : public CGameControlCameraEffect {
    MW_CLASS(CGameControlCameraEffectGroup, CGameControlCameraEffect)

    void Install() override;
    void Uninstall() override;
    void Update(u32 timeMs, float period) override;
    void Reset() override;
    void Apply(SGameCameraState* state) const override;

    // Inserts the effect at `index`, or at the end if the list is shorter. Returns its place.
    virtual u32 AddEffect(CGameControlCameraEffect& effect, u32 index = 0xFFFFFFFF);
    virtual bool RemoveEffectAt(u32 index);
    virtual bool RemoveEffect(const CGameControlCameraEffect& effect);

private:
    template <class F> void ForEach(F call) const;
    void AppendEffect(CGameControlCameraEffect* effect);
    void RemoveEffectByHand(u32 index) { RemoveEffectAt(index); }

    CFastBuffer<CMwNodRef<CGameControlCameraEffect>> Effects;
    mutable bool m_IsVisited = false; // true during a call: ends the recursion if a tool has put the group into itself
};
