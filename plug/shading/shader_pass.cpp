/*
 * Saves and loads the programs and values of a pass, and keeps the values in step with the
 * programs. Fid, Source, Params and Constants hold what a file stores, and Program is what is in
 * use. OnArchiveRead has to come first, because CollectDependencies goes through the parameters of
 * the loaded Source. ResolvePrograms comes last, because it applies the values that
 * CollectDependencies noted. Program changes through UseProgram, which also moves the watcher, and
 * UpdateStageConstants then arranges the values for the new program.
 */
#include "plug/shading/shader_pass.h"

#include "core/archive_fields.h"
#include "core/bits.h"
#include "plug/shading/bitmap_sampler.h"
#include "plug/shading/material_custom.h"
#include "plug/shading/shader.h"
#include "system/archive_nod.h"

#include <algorithm>

namespace {

// Reads or writes the parameters of a program, each with the place of its values, and then the values.
void DoValues(CClassicArchive& archive, CPlugShaderPass::SStage& stage)
{
    archive.DoCount(&stage.Params, 20);
    for (auto& param : stage.Params) {
        param.Name.Archive(archive);
        archive.DoNat32(&param.ComponentCount);
        archive.DoNat32(&param.ColumnCount);
        archive.DoNat32(&param.ValueCount);
        archive.DoNat32(&param.FirstValue);
    }
    archive.DoArray(&stage.Constants);
    if (archive.IsWriting) return;
    // UpdateStageConstants copies these ranges without a check of its own, so a bad range must
    // stop here. The sum is taken in 64 bits: FirstValue 0xFFFFFFFF with ValueCount 2 would wrap
    // to 1 in 32 bits and pass.
    for (const auto& param : stage.Params)
        if (u64(param.FirstValue) + param.ValueCount > stage.Constants.size())
            archive.ThrowCorrupted("A parameter of a shader's program has no values");
}

} // namespace

template <>
inline constexpr SMwEnum EnumOf<CPlugShaderPass::ECullMode> = { "ECullMode::",
                                                                { "Default", "Inverse Culling", "DblSidedLighting" } };

// clang-format off
MW_CLASS_TABLE(CPlugShaderPass) = {
    .ClassId = 0x09067000,
    .Factory = MwNew<CPlugShaderPass>,
    .Members = {
        BITS_READ(iPass, Flags),
        BITS(BlendSrc, Flags),
        BITS(BlendDst, Flags),
        BITS(CullMode, Flags),
        VALUE(bool, IsValid, .Access = kRead, GET(IsValid)),
        FIELD_AS(VertexShader, Stages[kVertex].Program, .Target = ClassIdOf<CPlugFileGPUV>, SET(SetVertexShader)),
        FIELD_AS(PixelShader, Stages[kPixel].Program, .Target = ClassIdOf<CPlugFileGPUP>, SET(SetPixelShader)),
        NODE(VertexSamplers, CPlugBitmapSampler),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& pass, CClassicArchive& archive) {
            // The programs must be read first, because ReadConstants reads nothing for a stage
            // without a Source.
            pass.ReadPrograms(archive);
            pass.ReadConstants(archive, kVertex);
        }},
        {0x001, kReadOnly, [](Self& pass, CClassicArchive& archive) {
            DoUnusedNods(archive, 1);
            pass.ReadPrograms(archive);
            pass.ReadConstants(archive, kVertex);
        }},
        {0x002, kReadOnly, [](Self& pass, CClassicArchive& archive) {
            pass.ReadBlend(archive, false);
            DoUnusedNods(archive, 1);
            pass.ReadPrograms(archive);
        }},
        {0x003, kReadOnly, [](Self& pass, CClassicArchive& archive) {
            pass.ReadBlend(archive, true);
            DoUnusedNods(archive, 1);
            pass.ReadPrograms(archive);
        }},
        {0x004, kReadOnly, [](Self& pass, CClassicArchive& archive) {
            pass.ReadBlend(archive, true);
            DoUnusedNods(archive, 1);
            pass.ReadPrograms(archive);
            pass.ReadConstants(archive, kPixel);
        }},
        {0x005, kReadOnly, [](Self& pass, CClassicArchive& archive) {
            pass.ReadBlend(archive, true);
            pass.ReadStages(archive);
        }},
        {0x006, kSaved, [](Self& pass, CClassicArchive& archive) { archive.DoUnversionedNodList(&pass.VertexSamplers); }},
        {0x007, kSaved, [](Self& pass, CClassicArchive& archive) {
            DoBits(archive, &pass.Flags);
            // The word in the file covers the whole of SFlags, so these bits could otherwise come
            // in from a file. iPass comes in as well, until SetOwner sets it.
            pass.Flags.Unstored = 0;
        }},
        {0x008, kReadOnly, [](Self& pass, CClassicArchive& archive) { pass.ReadStages(archive); }},
        {0x009, kReadOnly, [](Self& pass, CClassicArchive& archive) {
            CFastBuffer<CMwId> defines;
            archive.DoCount(&defines, 4);
            for (CMwId& define : defines) {
                define.Archive(archive);
                constexpr std::string_view kSkip = "DTwkVSkipMap_";
                const CFastString name = define.GetText();
                // "DTwkVSkipMap_Foam" adds the sampler Foam. Other defines are read, to get past
                // them in the file, and then dropped.
                if (name.starts_with(kSkip)) pass.SkipSamplers.push_back(CMwId(name.substr(kSkip.size())));
            }
            pass.CheckSkipSamplerCount(archive);
            pass.ArchiveStages(archive);
        }},
        {0x00A, kSaved, [](Self& pass, CClassicArchive& archive) {
            archive.DoCount(&pass.SkipSamplers, 4);
            // The count is checked before the names are read, so a file with too many fails early.
            pass.CheckSkipSamplerCount(archive);
            for (CMwId& name : pass.SkipSamplers) name.Archive(archive);
            pass.ArchiveStages(archive);
        }},
    },
};
// clang-format on

void CPlugShaderPass::CheckSkipSamplerCount(CClassicArchive& archive) const
{
    if (!archive.IsWriting && SkipSamplers.size() > kMaxMaterialNames)
        archive.ThrowCorrupted("A pass has too many samplers");
}

void CPlugShaderPass::ReadBlend(CClassicArchive& archive, bool hasCullMode)
{
    // Without a cull mode in the file, the third word stays 0, which is Default. The masks below
    // match the widths of the bit fields.
    u32 words[3] = {};
    for (u32 i = 0; i < (hasCullMode ? 3 : 2); ++i) archive.DoNat32(&words[i]);
    Flags.BlendSrc = EGxBlendFactor(words[0] & 15);
    Flags.BlendDst = EGxBlendFactor(words[1] & 15);
    Flags.CullMode = ECullMode(words[2] & 3);
}

// A program that was generated from the fixed pipe is written as null. The local pointer keeps
// Source itself unchanged on writing.
void CPlugShaderPass::ArchiveStageProgram(CClassicArchive& archive, EStage stage)
{
    CMwNod* source = Stages[stage].IsSaved() ? Stages[stage].Source.Nod() : nullptr;
    archive.DoNodPtr(&source, stage == kVertex ? ClassIdOf<CPlugFileGPUV> : ClassIdOf<CPlugFileGPUP>);
    if (!archive.IsWriting) Stages[stage].Source.SetNod(source);
}

void CPlugShaderPass::ReadPrograms(CClassicArchive& archive)
{
    for (EStage stage : { kVertex, kPixel }) ArchiveStageProgram(archive, stage);
}

// Reads the values of a program's parameters from an older file, which does not name the parameters. If there are
// enough values for all parameters that the program has now, they are taken to be in the same order. Otherwise they are
// not used.
void CPlugShaderPass::ReadConstants(CClassicArchive& archive, EStage index)
{
    SStage& stage = Stages[index];
    // Files have no values for a missing program. Reading an array here anyway would use up the
    // data that follows.
    if (!stage.Source) return;
    archive.DoArray(&stage.Constants);
    const SGpuCompiledProgram& compiled = stage.Source->Compiled;
    stage.Params.clear();
    // With 3 values for a program that needs 5, Params stays empty, and UpdateStageConstants then
    // finds nothing to keep and uses the defaults.
    if (stage.Constants.size() >= compiled.ParamValues.size())
        stage.Params.assign(compiled.Params.begin(), compiled.Params.end());
}

void CPlugShaderPass::ReadStages(CClassicArchive& archive)
{
    for (EStage stage : { kVertex, kPixel }) {
        ArchiveStageProgram(archive, stage);
        // Here the values of a stage directly follow its program, whereas ReadPrograms expects
        // both programs in a row.
        if (Stages[stage].Source) DoValues(archive, Stages[stage]);
    }
}

void CPlugShaderPass::ArchiveStages(CClassicArchive& archive)
{
    for (EStage index : { kVertex, kPixel }) {
        SStage& stage = Stages[index];
        // A program with a file is stored as a reference to that file, which works even if the
        // program could not be loaded. A generated program gets false here, then a null program
        // and no values.
        bool hasFid = stage.Fid && stage.IsSaved();
        archive.DoBool(&hasFid);
        if (hasFid)
            archive.DoFid(&stage.Fid);
        else
            ArchiveStageProgram(archive, index);
        // This test must give the same result on reading as it gave on writing, or the rest of the
        // file is read from the wrong place.
        if (hasFid || stage.IsSaved()) DoValues(archive, stage);
    }
}

std::span<GmVec4> CPlugShaderPass::FindConstantsFrom(std::string_view param, bool own)
{
    for (SStage& stage : Stages) {
        // UpdateStageConstants arranges both buffers alike, so FirstValue fits either one.
        const std::span<GmVec4> values = own && !stage.OwnConstants.empty() ? stage.OwnConstants : stage.Constants;
        for (const SGpuParam& known : stage.Params)
            if (known.FirstValue < values.size() && known.Name.GetText() == param)
                return values.subspan(known.FirstValue);
    }
    return {};
}

CPlugShaderPass::~CPlugShaderPass()
{
    // A program can outlive the pass, so the pass must be taken off its watchers.
    for (EStage stage : { kVertex, kPixel }) UseProgram(stage, nullptr);
}

void CPlugShaderPass::SetOwner(CPlugShader& shader, u32 index)
{
    m_Owner = &shader;
    Flags.iPass = index;
}

void CPlugShaderPass::MarkOwnerChanged()
{
    if (m_Owner) m_Owner->MarkChanged();
}

bool CPlugShaderPass::DependsOnParam(EStage stage, std::string_view param) const
{
    return Stages[stage].Program && Stages[stage].Program->DependsOnParam(param);
}

void CPlugShaderPass::OnArchiveRead()
{
    for (SStage& stage : Stages) {
        // The master file is noted, not the file of a variant, so that the next save refers to it.
        if (stage.Source && stage.Source->Fid) stage.Fid = &stage.Source->Fid->GetMaster();
        // If loading fails, Source becomes null but Fid stays, so the reference and the values can
        // still be saved.
        if (stage.Fid) stage.Source = LoadNodRefFromFid<CPlugFileGPU>(*stage.Fid);
        if (stage.Source) stage.Source->EnsureCompiled();
    }
}

void CPlugShaderPass::CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                                          std::vector<SFidDependency>&)
{
    CPlugParameterReader parameters(source, used);
    for (const SStage& stage : Stages) {
        if (!stage.Source) continue;
        // The names come from Source, so the variant that is used later may lack some of them.
        // ApplyGpuFx passes over those.
        for (const SGpuParam& param : stage.Source->Compiled.Params)
            if (const auto set = parameters.Read<SPlugParamGpuFx>(param.Name); !set.Values.empty())
                m_GpuFxs.push_back({ param.Name, set.Values });
    }
}

CMwNodRef<CPlugFileGPU> CPlugShaderPass::LoadProgram(CSystemFid& fid, std::span<const CMwId> extraSkipNames,
                                                     CSystemFidParameters* skippedSamplers) const
{
    CSystemFidParameters parameters;
    TranslateSkipIdsToSkipSamplers<SPlugParamSkipProgramSampler>(CSystemFidParameters::GetCurrent(), parameters);
    for (std::span<const CMwId> names : { std::span<const CMwId>(SkipSamplers), extraSkipNames })
        for (CMwId name : names) {
            parameters.SetParam(SPlugParamSkipProgramSampler(name, true));
            // Only names from the two lists are reported, not those that were translated from the
            // current parameters.
            if (skippedSamplers) skippedSamplers->SetParam(SPlugParamSkipProgramSampler(name, true));
        }
    // The parameters are current only while this object lives, so it has to last until the program
    // is loaded.
    const CSystemFidParameters::CPush push(parameters);
    return LoadNodRefFromFid<CPlugFileGPU>(fid);
}

void CPlugShaderPass::ResolvePrograms(std::span<const CMwId> extraSkipNames)
{
    for (EStage index : { kVertex, kPixel }) {
        SStage& stage = Stages[index];
        if (!stage.HasProgramOrFile()) continue;
        // A program without a file cannot be loaded as a variant, so it is used as it is and the
        // names to skip have no effect.
        const CMwNodRef<CPlugFileGPU> program =
            stage.Fid ? LoadProgram(*stage.Fid, extraSkipNames, &stage.SkippedSamplers) : stage.Source;
        if (!program || !UseProgram(index, program.Get())) {
            // The values are left alone here, in the order of the saved Params, so they can be
            // saved again unchanged.
            m_HasRefusedProgram = true;
            continue;
        }
        UpdateStageConstants(index);
        // This must follow UpdateStageConstants, which gives Constants the size and order that the
        // program's parameters refer to.
        ApplyGpuFx(stage);
    }
}

bool CPlugShaderPass::UseProgram(EStage stage, CPlugFileGPU* program)
{
    // All checks come before the first change, so a refusal leaves the old program in use and
    // watched. Null is accepted and clears the stage's Program.
    if (program && (program->IsPixelProgram() != (stage == kPixel) || !program->EnsureCompiled())) return false;
    CMwNodRef<CPlugFileGPU>& used = Stages[stage].Program;
    // The watcher is removed while the reference still holds the old program. Setting the same
    // program again leaves one watcher, not two.
    if (used) used->RemoveWatcher(this);
    used = program;
    if (used) used->AddWatcher(this);
    return true;
}

void CPlugShaderPass::SetStageProgram(EStage index, CPlugFileGPU* program)
{
    if (!UseProgram(index, program)) {
        m_HasRefusedProgram = true;
        return;
    }
    SStage& stage = Stages[index];
    stage.Source = program;
    stage.Fid = program && program->Fid ? &program->Fid->GetMaster() : nullptr;
    const auto isSame = [](const SGpuParam& a, const SGpuParam& b) {
        return a.HasSameNameAndSize(b) && a.FirstValue == b.FirstValue;
    };
    // One difference in name, size or place drops all values. If Waves moves from register 1 to 0,
    // it gets its default, though UpdateStageConstants alone would have kept its value by name.
    if (!program || !std::ranges::equal(stage.Params, program->Compiled.Params, isSame)) {
        stage.Params.clear();
        stage.Constants.clear();
    }
    if (program) UpdateStageConstants(index);
    MarkOwnerChanged();
}

void CPlugShaderPass::SetVariantOf(EStage stage, CPlugFileGPU* program)
{
    const bool hasVariant = program && program->Fid && !SkipSamplers.empty();
    // The temporary reference keeps the loaded variant alive until SetStageProgram has returned
    // and the stage holds it.
    SetStageProgram(stage, hasVariant ? LoadProgram(program->Fid->GetMaster(), {}).Get() : program);
}

void CPlugShaderPass::OnWatchedNodEvent(const SEvent& event, CMwNod& program)
{
    if (event.Code != ClassIdOf<CPlugFileGPU>) return;
    // UseProgram makes the pass watch just its two programs, so one that is not the vertex program
    // is the pixel program.
    UpdateStageConstants(&program == GetVertexProgram() ? kVertex : kPixel);
    MarkOwnerChanged();
}

// Arranges the values in the order of the program's present parameters. A parameter keeps its values if its name and
// size are the same as before. Otherwise it gets its default values.
void CPlugShaderPass::UpdateStageConstants(EStage index)
{
    if (index == kVertex) SyncVertexSamplers();
    SStage& stage = Stages[index];
    // Program must not be null here. The callers make sure of this.
    const SGpuCompiledProgram& compiled = stage.Program->Compiled;
    const auto arrange = [&](const CFastBuffer<GmVec4>& values) {
        // Starting from the defaults gives the result its new length and fills parameters that
        // have no old values. If Waves was at register 1 and is now at 3, values[1] goes to
        // arranged[3].
        CFastBuffer<GmVec4> arranged = compiled.ParamValues;
        for (const SGpuParam& old : stage.Params)
            if (const SGpuParam* param = compiled.FindParam(old.Name); param && param->HasSameNameAndSize(old))
                std::copy_n(values.begin() + old.FirstValue, old.ValueCount, arranged.begin() + param->FirstValue);
        return arranged;
    };
    stage.Constants = arrange(stage.Constants);
    if (!stage.OwnConstants.empty()) stage.OwnConstants = arrange(stage.OwnConstants);
    // Params is replaced last, because arranging both buffers needs the old places.
    stage.Params.assign(compiled.Params.begin(), compiled.Params.end());
}

void CPlugShaderPass::SyncVertexSamplers()
{
    const auto& declarations = GetVertexProgram()->Compiled.SamplerDecls;
    VertexSamplers.resize(declarations.size());
    for (size_t i = 0; i < declarations.size(); ++i) {
        // Samplers are matched by place, not by name. Those that exist, such as ones read from a
        // file, keep their settings and get only the declared name.
        if (!VertexSamplers[i]) {
            VertexSamplers[i] = new CPlugBitmapSampler;
            VertexSamplers[i]->WantedFiltering = CPlugBitmapSampler::Point;
        }
        VertexSamplers[i]->Name = declarations[i].Name;
    }
}

void CPlugShaderPass::ApplyGpuFx(SStage& stage) const
{
    for (const auto& [name, values] : m_GpuFxs)
        if (const SGpuParam* param = stage.Program->Compiled.FindParam(name))
            std::copy_n(values.begin(), std::min<size_t>(values.size(), param->ValueCount),
                        stage.Constants.begin() + param->FirstValue);
}
