#pragma once

#include "curve/func.h"
#include "motion/tracks/track.h"

// Changes a shader over time by a function: a given shader, or the one that a given material has at the time. Calls the
// function's Restore() when the track turns to another shader or is destroyed, but not when the track only stops.
class CMotionShader : public CMotionTrack {
    MW_CLASS(CMotionShader, CMotionTrack)

    CMotionShader() { AddFastCall(MwBind<&CMotionShader::Run>(*this), kMomentTrees); }
    ~CMotionShader() override { SetMaterial(nullptr); }

    void SetMaterial(CPlugMaterial* material);
    void SetShader(CPlugShader* shader); // the track then follows no material
    void SetFunction(CFuncShader* function);
    CPlugShader* GetShader() const;

private:
    void Run();
    void Restore(CPlugShader* shader);
    void SetMaterialAndShader(CPlugMaterial* material, CPlugShader* shader);
    void OnDrivenNodEnds(CMwNod* shader) override;
    void OnMaterialEnds(CMwNod*) { OnDrivenNodEnds(GetDrivenNod()); }
    void ArchiveNods(CClassicArchive& archive);

    CMwNodWatch<CPlugMaterial> m_Material{ MwBind<&CMotionShader::OnMaterialEnds, CMwNod*>(*this) };
    CMwNodRef<CFuncShader> m_Function;
    CFuncStateRef m_Cache;
};
