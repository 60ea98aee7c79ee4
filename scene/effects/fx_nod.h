#pragma once

#include "scene/effects/fx.h"

// A link of a scene's chain of effects. The first one makes the final picture, and each gets its own from its input.
class CSceneFxNod : public CMwNod {
    MW_CLASS(CSceneFxNod, CMwNod)

    ~CSceneFxNod() override;

    CSceneFx* GetFx() const { return Fx.Get(); }
    void SetFx(CSceneFx* fx); // null changes nothing
    CSceneFxNod* GetInput() const { return NodInput.Get(); }
    bool SetInput(CSceneFxNod* input); // false for a chain that would lead back here

    // What the scene wants is kept, and holds again whenever the chain is back there. Some effects are on wherever they
    // can be. False when it should change and cannot.
    bool SetIsActive(bool isWanted);
    bool Update();                     // after the scene has changed, or what its weather wants
    bool ApplyIsActive(bool isActive); // whatever the effect itself wants
    bool GetIsActive() const { return IsActive; }
    bool IsAnyActive() const; // here or further down
    // Another node that does this one's work, and is switched in its place.
    void SetStandIn(CSceneFxNod* node) { m_StandIn = node; }

    // Whole chains, from this node down.
    void AttachToCamera(CHmsCamera& camera); // which takes them from any other scene
    void Refresh();
    void DetachChain();
    bool IsAttached() const { return m_Viewport && m_Scene; }
    bool IsAttachedTo(const CHmsViewport* viewport) const { return IsAttached() && m_Viewport.Get() == viewport; }
    bool IsIn(const CMwNod* scene) const { return m_Scene.Nod() == scene; }
    CSceneFxNod* FindNodOfClass(u32 classId);

    void Render(CHmsTextureTarget& target);
    // What the effect changes: the picture of the next active node, or the scene's own. Null is the screen.
    void RenderInputTo(CHmsTextureTarget& target, CPlugBitmap* out, const SHmsCopyParams* params = nullptr);
    void RenderInput(CHmsTextureTarget& target, const SHmsCopyParams* params = nullptr); // where the scene is drawn:
    CPlugBitmap* GetInputBitmap(const CHmsTextureTarget& target) const;
    SHmsCopyParams GetCopyParams() const; // the usual ones
    void PassInputOn(CHmsTextureTarget& target) { RenderInputTo(target, target.Destination); }

private:
    bool IsWanted() const;
    bool Switch(bool isWanted);
    bool CanActivate();
    bool HasVisVolumes() const;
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
    CMwNodLink<CSceneFxNod> m_Output; // whose input this node is
    CMwNodLink<CSceneFxNod> m_StandIn;
    CMwNodLink<CHmsViewport> m_Viewport;
    CMwNodLink<CScene3d> m_Scene; // that of the camera
    std::vector<CMwNodLink<CScene3d>> m_WantedIn;
};
