/*
 * Plays a function on a shader and can undo it with the state in m_Cache. That state belongs to
 * one pair of function and shader, so the setters call Restore() before they change either. With a
 * time base, Run() applies the function at its value; otherwise it follows the clock.
 */
#include "motion/tracks/shader.h"

#include "core/chunk_rows.h"
#include "plug/shading/shader.h"

MW_CLASS_TABLE(CMotionShader) = {
    .ClassId = 0x0802B000,
    .Factory = MwNew<CMotionShader>,
    .Chunks = { { 0x000, kSaved, RUNS(it.ArchiveNods(archive)) } },
};

CPlugShader* CMotionShader::GetShader() const { return static_cast<CPlugShader*>(GetDrivenNod()); }
void CMotionShader::SetMaterial(CPlugMaterial* material)
{
    SetMaterialAndShader(material, material ? material->GetShader() : nullptr);
}
void CMotionShader::SetShader(CPlugShader* shader) { SetMaterialAndShader(nullptr, shader); }

void CMotionShader::SetFunction(CFuncShader* function)
{
    // Has to come first, since the cache can only be undone by the function that filled it.
    Restore(GetShader());
    m_Function = function;
}

void CMotionShader::SetMaterialAndShader(CPlugMaterial* material, CPlugShader* shader)
{
    Restore(GetShader());
    m_Material.SetNod(material);
    SetDrivenNod(shader);
}

CMwNodRef<CMotionShader> CMotionShader::Animate(CPlugShader& shader)
{
    if (!shader.FuncShader) return nullptr;
    const CMwNodRef<CMotionShader> motion = new CMotionShader;
    motion->SetShader(&shader);
    motion->Start();
    // Without a time base, this takes over the shader's FuncShader and shows its current state at
    // once.
    motion->Run();
    return motion;
}

void CMotionShader::Run()
{
    // The material may have got another shader since the last run; setting it again restores the
    // old one.
    if (m_Material && m_Material->GetShader() != GetShader()) SetMaterial(m_Material.Get());
    CPlugShader* const shader = GetShader();
    if (!shader) return;
    if (!TimeBase) return FollowClock(*shader);
    if (m_Function) m_Function->ApplyAt(GetNormedValue(), *shader, m_Cache);
}

void CMotionShader::FollowClock(CPlugShader& shader)
{
    if (shader.IsFuncAppliedByValue) return m_Cache.reset(); // so that Restore() does not undo what the gauge shows
    if (m_Function != shader.FuncShader) SetFunction(shader.FuncShader.Get());
    if (m_Function) m_Function->Update(MwGetTime(EMwClock::Game), shader, m_Cache);
}

void CMotionShader::Restore(CPlugShader* shader)
{
    if (m_Cache && m_Function && shader) m_Function->Restore(*shader, m_Cache);
    m_Cache.reset();
}

void CMotionShader::OnDrivenNodEnds(CMwNod* shader)
{
    Restore(static_cast<CPlugShader*>(shader));
    if (m_Material) return; // Run() goes on with the shader that the material gets next
    // The cache is empty by now, so this lets go of the shader without restoring it twice.
    SetMaterial(nullptr);
    StopTrack();
}

void CMotionShader::ArchiveNods(CClassicArchive& archive)
{
    // With a material, no shader is written, because it follows from the material. The local
    // variables leave the members alone while reading, so that the setters can still restore the
    // old shader with the old function.
    CMwNod *material = m_Material.Nod(), *shader = material ? nullptr : GetDrivenNod();
    CMwNodRef<CFuncShader> function = m_Function;
    archive.DoNodPtr(&material, ClassIdOf<CPlugMaterial>);
    archive.DoNodPtr(&shader, ClassIdOf<CPlugShader>);
    archive.DoNodRef(&function);
    if (archive.IsWriting) return;
    material ? SetMaterial(static_cast<CPlugMaterial*>(material)) : SetShader(static_cast<CPlugShader*>(shader));
    SetFunction(function.Get());
}
