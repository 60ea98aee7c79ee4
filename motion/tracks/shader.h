#pragma once

#include "curve/func.h"
#include "motion/tracks/track.h"
#include "plug/shading/material.h"

// Changes a shader over time by a function: a given shader, or the one that a given material has at the time. Calls the
// function's Restore() when the track turns to another shader or is destroyed, but not when the track only stops.
// Without a CMotionPlayer, the track lets the FuncShader of the shader follow the game's clock.
class CMotionShader : public CMotionTrack {
    MW_CLASS(CMotionShader, CMotionTrack)

    CMotionShader() { AddFastCall(MwBind<&CMotionShader::Run>(*this), kMomentTrees); }
    ~CMotionShader() override { SetMaterial(nullptr); }

    // For renderers: makes a shader move by its own FuncShader, as long as the result is kept. Returns null if the
    // shader has no such function.
    static CMwNodRef<CMotionShader> Animate(CPlugShader& shader);

    void SetMaterial(CPlugMaterial* material);
    void SetShader(CPlugShader* shader); // the track then follows no material
    void SetFunction(CFuncShader* function);
    CPlugShader* GetShader() const;

private:
    void Run();
    void FollowClock(CPlugShader& shader);
    void Restore(CPlugShader* shader);
    void SetMaterialAndShader(CPlugMaterial* material, CPlugShader* shader);
    void OnDrivenNodEnds(CMwNod* shader) override;
    void OnMaterialEnds(CMwNod*) { OnDrivenNodEnds(GetDrivenNod()); }
    void ArchiveNods(CClassicArchive& archive);

    CMwNodWatch<CPlugMaterial> m_Material{ MwBind<&CMotionShader::OnMaterialEnds, CMwNod*>(*this) };
    CMwNodRef<CFuncShader> m_Function;
    CFuncStateRef m_Cache;
};
