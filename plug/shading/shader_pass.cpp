#include "plug/shading/shader_pass.h"

#include "core/bits.h"
#include "plug/shading/bitmap_sampler.h"

#include <algorithm>

namespace {

// The values that a program is given, and where each of its parameters finds its own.
void DoValues(CClassicArchive& archive, CPlugShaderPass::SStage& stage)
{
    archive.DoCount(&stage.Params, 20);
    for (auto& param : stage.Params) {
        param.Name.Archive(archive);
        archive.DoNat32(&param.ComponentCount);
        archive.DoNat32(&param.ColumnCount);
        archive.DoNat32(&param.RegisterCount);
        archive.DoNat32(&param.FirstRegister);
    }
    archive.DoArray(&stage.Constants);
    if (archive.IsWriting) return;
    for (const auto& param : stage.Params)
        if (u64(param.FirstRegister) + param.RegisterCount > stage.Constants.size())
            archive.ThrowCorrupted("A program's parameter without values");
}

void DropNod(CClassicArchive& archive)
{
    CMwNodRef<CMwNod> dropped;
    archive.DoNodRef(&dropped);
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
        FIELD_AS(VertexShader, Stages[kVertex].Program, .Target = ClassIdOf<CPlugFileGPUV>),
        FIELD_AS(PixelShader, Stages[kPixel].Program, .Target = ClassIdOf<CPlugFileGPUP>),
        NODE(VertexSamplers, CPlugBitmapSampler),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& pass, CClassicArchive& archive) {
            pass.ReadPrograms(archive);
            if (pass.Stages[kVertex].Program) archive.DoArray(&pass.Stages[kVertex].Constants);
        }},
        {0x001, kReadOnly, [](Self& pass, CClassicArchive& archive) {
            DropNod(archive);
            pass.ReadPrograms(archive);
            if (pass.Stages[kVertex].Program) archive.DoArray(&pass.Stages[kVertex].Constants);
        }},
        {0x002, kReadOnly, [](Self& pass, CClassicArchive& archive) {
            pass.ReadBlend(archive, false);
            DropNod(archive);
            pass.ReadPrograms(archive);
        }},
        {0x003, kReadOnly, [](Self& pass, CClassicArchive& archive) {
            pass.ReadBlend(archive, true);
            DropNod(archive);
            pass.ReadPrograms(archive);
        }},
        {0x004, kReadOnly, [](Self& pass, CClassicArchive& archive) {
            pass.ReadBlend(archive, true);
            DropNod(archive);
            pass.ReadPrograms(archive);
            if (pass.Stages[kPixel].Program) archive.DoArray(&pass.Stages[kPixel].Constants);
        }},
        {0x005, kReadOnly, [](Self& pass, CClassicArchive& archive) {
            pass.ReadBlend(archive, true);
            pass.ReadStages(archive);
        }},
        {0x006, kSaved, [](Self& pass, CClassicArchive& archive) { archive.DoNodRefs(&pass.VertexSamplers); }},
        {0x007, kSaved, [](Self& pass, CClassicArchive& archive) {
            DoBits(archive, &pass.Flags);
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
                if (name.starts_with(kSkip)) pass.SkipSamplers.push_back(CMwId(name.substr(kSkip.size())));
            }
            pass.ArchiveStages(archive);
        }},
        {0x00A, kSaved, [](Self& pass, CClassicArchive& archive) {
            archive.DoCount(&pass.SkipSamplers, 4);
            for (CMwId& name : pass.SkipSamplers) name.Archive(archive);
            pass.ArchiveStages(archive);
        }},
    },
};
// clang-format on

void CPlugShaderPass::ReadBlend(CClassicArchive& archive, bool hasCullMode)
{
    u32 words[3] = {};
    for (u32 i = 0; i < (hasCullMode ? 3 : 2); ++i) archive.DoNat32(&words[i]);
    Flags.BlendSrc = EGxBlendFactor(words[0] & 15);
    Flags.BlendDst = EGxBlendFactor(words[1] & 15);
    Flags.CullMode = ECullMode(words[2] & 3);
}

void CPlugShaderPass::ReadPrograms(CClassicArchive& archive)
{
    for (SStage& stage : Stages) archive.DoNodRef(&stage.Program);
}

void CPlugShaderPass::ReadStages(CClassicArchive& archive)
{
    for (SStage& stage : Stages) {
        archive.DoNodRef(&stage.Program);
        if (stage.Program) DoValues(archive, stage);
    }
}

void CPlugShaderPass::ArchiveStages(CClassicArchive& archive)
{
    for (SStage& stage : Stages) {
        bool hasFid = bool(stage.Fid);
        archive.DoBool(&hasFid);
        if (hasFid)
            archive.DoFid(&stage.Fid);
        else
            archive.DoNodRef(&stage.Program);
        if (hasFid || stage.Program) DoValues(archive, stage);
    }
}

std::span<GmVec4> CPlugShaderPass::FindConstants(std::string_view param)
{
    for (SStage& stage : Stages)
        for (const SParam& known : stage.Params)
            if (known.FirstRegister < stage.Constants.size() && known.Name.GetText() == param)
                return std::span(stage.Constants).subspan(known.FirstRegister);
    return {};
}
