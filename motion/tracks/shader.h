#pragma once

#include "curve/func.h"
#include "motion/tracks/track.h"

// Runs a function over a shader, or over the one that a material yields at the time, and leaves the shader as it found
// it.
class CMotionShader : public CMotionTrack {
    MW_CLASS(CMotionShader, CMotionTrack)

    CMotionShader() { AddFastCall(MwBind<&CMotionShader::Run>(*this), kMomentTrees); }
    ~CMotionShader() override { SetMaterial(nullptr); }

    void SetMaterial(CPlugMaterial* material);
    void SetShader(CPlugShader* shader); // for a shader that belongs to no material
    void SetFunction(CFuncShader* function);
    CPlugShader* GetShader() const;

private:
    void Run();
    void Restore(CPlugShader* shader);
    void Drive(CPlugMaterial* material, CPlugShader* shader);
    void OnWatchedEnds(CMwNod* shader) override;
    void OnMaterialEnds(CMwNod*) { OnWatchedEnds(GetWatched()); }
    void ArchiveNods(CClassicArchive& archive);

    CMwNodWatch<CPlugMaterial> m_Material{ MwBind<&CMotionShader::OnMaterialEnds, CMwNod*>(*this) };
    CMwNodRef<CFuncShader> m_Function;
    CFuncStateRef m_Cache;
};
