#pragma once

#include "scene/effects/fx.h"

// A node in a scene's chain of effects. The first node makes the final picture, and each node changes the picture of
// its input.
class CSceneFxNod : public CMwNod {
    MW_CLASS(CSceneFxNod, CMwNod)

    ~CSceneFxNod() override;

    CSceneFx* GetFx() const { return Fx.Get(); }
    void SetFx(CSceneFx* fx); // keeps the old effect if `fx` is null
    CSceneFxNod* GetInput() const { return NodInput.Get(); }
    bool SetInput(CSceneFxNod* input); // returns false if the chain would lead back to this node

    // Switches the effect for the present scene. If the chain of this node leaves the scene and comes back later, the
    // effect is as it was. Effects that are always active stay on wherever they can be. Returns false if the effect
    // cannot be switched on. A true result does not mean that it is active: the scene may show no effects at present.
    bool SetIsActive(bool isWanted);
    // To be called when the answer of IsWanted may have changed. Switches the effect as SetIsActive does, and returns
    // the same.
    bool Update();
    // Switches the effect without asking IsWanted. Returns false if it cannot be active.
    bool ApplyIsActive(bool isActive);
    bool GetIsActive() const { return IsActive; }
    bool IsAnyActive() const; // whether the effect of this node, or of one further down the chain, is active
    // Another node that does this one's work, and is switched in its place.
    void SetStandIn(CSceneFxNod* node) { m_StandIn = node; }

    // AttachToCamera, Refresh, DetachChain and FindNodOfClass work on this node and all nodes further down the chain.
    void AttachToCamera(CHmsCamera& camera); // if the chain was in another scene, it leaves that one
    void Refresh();
    void DetachChain();
    bool IsAttached() const { return m_Viewport && m_Scene; }
    bool IsAttachedTo(const CHmsViewport* viewport) const { return IsAttached() && m_Viewport.Get() == viewport; }
    bool IsPartOfScene(const CMwNod* scene) const { return m_Scene.Nod() == scene; }
    CSceneFxNod* FindNodOfClass(u32 classId);

    void Render(CHmsTextureTarget& target);
    // Renders the picture that the effect changes: that of the next active node, or the scene's own. If `out` is null,
    // the picture is drawn to the screen.
    void RenderInputTo(CHmsTextureTarget& target, CPlugBitmap* out, const SHmsDrawParams* params = nullptr);
    void RenderInput(CHmsTextureTarget& target, const SHmsDrawParams* params = nullptr); // draws into GetInputBitmap
    CPlugBitmap* GetInputBitmap(const CHmsTextureTarget& target) const;
    // The usual parameters for drawing the scene, with the viewport's clear colour.
    SHmsDrawParams GetDrawParams() const;
    void PassInputOn(CHmsTextureTarget& target) { RenderInputTo(target, target.CurrentEffectDestination); }

private:
    bool IsWanted() const;
    bool SwitchAsWanted(bool isWanted);
    bool CanActivate();
    bool HasSceneVisVolumes() const;
    void AttachChain(CHmsCamera& camera);
    void Detach();
    void SetViewport(CHmsViewport* viewport);
    void WriteIsActive(bool isActive) { ApplyIsActive(isActive); }
    void ArchiveInput(CClassicArchive& archive);
    void ReadOldInputs(CClassicArchive& archive);
    void SetStoredInput(CSceneFxNod* input, const CClassicArchive& archive);

    bool IsActive = false;
    CMwNodRef<CSceneFx> Fx;
    CMwNodRef<CSceneFxNod> NodInput;
    CMwNodLink<CSceneFxNod> m_Output; // the last node that took this one as its `NodInput`
    CMwNodLink<CSceneFxNod> m_StandIn;
    CMwNodLink<CHmsViewport> m_Viewport;
    CMwNodLink<CScene3d> m_Scene; // the scene that attached the chain last, or null
    std::vector<CMwNodLink<CScene3d>> m_WantedIn;
};
