/*
 * Defines toys that display something, of which only the one for progress has a behaviour of its
 * own. SetProgress finds a part of the model by its id and lets a function change the shader of
 * that part. The function comes from a file or from the member table, through SetFuncShader in
 * both cases.
 */
#include "core/chunk_rows.h"
#include "core/gm/gm_real.h"
#include "curve/func.h"
#include "plug/geometry/solid.h"
#include "scene/objects/toy.h"

// Shows a progress, from 0 to 1, by the shading of a part of its model.
class CSceneToyDisplayProgress : public CSceneToy {
    MW_CLASS(CSceneToyDisplayProgress, CSceneToy)

    void SetProgress(float progress);
    void SetFuncShader(CFuncShader* func);

private:
    float Progress = 0;
    CMwId ProgressTreeId;
    CMwNodRef<CFuncShader> ProgressFuncShader;
    // Belongs to ProgressFuncShader and the shader it was applied to, and is handed to each
    // ApplyAt.
    CFuncStateRef m_FuncState;
};

// clang-format off
MW_CLASS_TABLE(CSceneToyDisplayProgress) = {
    .ClassId = 0x0A04F000,
    .Factory = MwNew<CSceneToyDisplayProgress>,
    .Members = {
        FIELD(Progress, SET(SetProgress)),
        NODE(ProgressFuncShader, CFuncShader, SET(SetFuncShader)),
        FIELD(ProgressTreeId),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& it, CClassicArchive& archive) {
            // A local reference is read first, so that a loaded function passes through
            // SetFuncShader. Progress itself is not stored.
            CMwNodRef<CFuncShader> func = it.ProgressFuncShader;
            DoFields(archive, it.ProgressTreeId, func);
            if (!archive.IsWriting) it.SetFuncShader(func.Get());
        }},
    },
};
// clang-format on

void CSceneToyDisplayProgress::SetFuncShader(CFuncShader* func)
{
    // The state was made for the former function and must not reach the new one. The new function
    // shows only at the next SetProgress.
    m_FuncState = nullptr;
    ProgressFuncShader = func;
}

void CSceneToyDisplayProgress::SetProgress(float progress)
{
    // The value is kept even if nothing can show it yet: 1.5 is stored as 1 with or without a
    // model.
    Progress = ClampReal(progress, 0, 1);
    // Searched anew each time, because both the model and the id may have changed since the last
    // call.
    CPlugTree* const tree = GetTree() ? GetTree()->FindById(ProgressTreeId) : nullptr;
    CPlugShader* const shader = tree ? tree->GetShader() : nullptr;
    if (ProgressFuncShader && shader) ProgressFuncShader->ApplyAt(Progress, *shader, m_FuncState);
}

// The two classes below exist because files name them. They show no more than their models.
class CSceneToyDisplayHistogram : public CSceneToy {
    MW_CLASS(CSceneToyDisplayHistogram, CSceneToy)
};
MW_CLASS_TABLE(CSceneToyDisplayHistogram) = { .ClassId = 0x0A050000, .Factory = MwNew<CSceneToyDisplayHistogram> };

class CSceneToyDisplayGraph : public CSceneToy {
    MW_CLASS(CSceneToyDisplayGraph, CSceneToy)
};
MW_CLASS_TABLE(CSceneToyDisplayGraph) = { .ClassId = 0x0A051000, .Factory = MwNew<CSceneToyDisplayGraph> };
