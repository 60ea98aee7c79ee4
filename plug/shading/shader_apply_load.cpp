// Loading fits a shader's samplers to those that its programs declare.
#include "core/text/format.h"
#include "plug/geometry/visuals/vertex_format.h"
#include "plug/shading/device_level.h"
#include "plug/shading/shader_apply.h"
#include "plug/shading/shader_pass.h"

#include <algorithm>

namespace {

CMwId ShadowSamplerName(u32 index) { return CMwId(Format("KvzShadow%u", index)); }

// Names are gathered pass by pass in declaration order, so a position in the result is the place
// in BitmapApply that ReconcileSamplers and AddAndNameSamplers give to that sampler. Passes
// without a pixel program and declarations without a name take up no position.
std::vector<CMwId> GetDeclaredSamplers(const CPlugShader& shader)
{
    std::vector<CMwId> names;
    for (const auto& pass : shader.Passes)
        if (const CPlugFileGPU* program = pass->GetPixelProgram())
            for (const auto& declaration : program->Compiled.SamplerDecls)
                if (declaration.Name.IsAssigned()) names.push_back(declaration.Name);
    return names;
}

// An unnamed sampler matches nothing, as the name pointer is tested before it is followed.
bool IsNamed(const CPlugBitmapApply& sampler, std::initializer_list<std::string_view> names)
{
    return sampler.Name.GetName() && std::ranges::count(names, *sampler.Name.GetName());
}

bool HasImage(const CPlugBitmapApply& sampler) { return sampler.Bitmap && sampler.Bitmap->Image; }

// The order of BitmapApply decides, not the order of `names`: the first sampler that has both an
// image and one of the names wins.
CPlugBitmapApply* FindImageSampler(const CPlugShader& shader, std::initializer_list<std::string_view> names)
{
    for (const auto& sampler : shader.BitmapApply)
        if (HasImage(*sampler) && IsNamed(*sampler, names)) return sampler.Get();
    return nullptr;
}

// Below device level 3 the answer is false whatever the programs contain, so shadow and projector
// samplers are not set up there.
bool BothProgramsDependOn(const CPlugShaderPass& pass, std::string_view param)
{
    return SPlugDeviceLevel::GetCurrent().Major >= 3 && pass.DependsOnParam(pass.kVertex, param) &&
           pass.DependsOnParam(pass.kPixel, param);
}

} // namespace

// The order matters. Null references go first because the later loops follow each pointer without
// a test. ResolvePasses must come before the programs are asked for, and DeriveFromSamplers has to
// see the list as ReconcileSamplers leaves it. Shaders without a vertex program, or with pixel
// programs below version 2.0, keep the samplers of the file as they are.
void CPlugShaderApply::OnArchiveRead()
{
    std::erase(BitmapApply, nullptr);
    std::erase(m_Parked, nullptr);
    ResolvePasses();
    const CPlugFileGPU* pixels = GetPixelProgram();
    if (GetVertexProgram() && pixels && pixels->Compiled.VersionIdMin >= SGpuCompiledProgram::kVersion2_0)
        ReconcileSamplers();
    CPlugShaderGeneric::OnArchiveRead();
    DeriveFromSamplers();
    DeferredFlags.OldBits = 0;
}

void CPlugShaderApply::ResolvePasses()
{
    std::vector<CMwId> skipped;
    // Skipped samplers are passed on only for a shader with a single pass. With more passes the
    // list stays empty.
    for (const auto& sampler : BitmapApply)
        if (sampler->IsSkipped && Passes.size() == 1) skipped.push_back(sampler->Name);
    for (u32 i = 0; i < Passes.size(); ++i) {
        Passes[i]->SetOwner(*this, i);
        Passes[i]->ResolvePrograms(skipped);
    }
    // A second pass with additive blending that samples no textures has nothing to add, so it is taken out.
    const CPlugFileGPU* second = Passes.size() == 2 ? Passes[1]->GetPixelProgram() : nullptr;
    if (second && second->Compiled.SamplerDecls.empty() && Passes[1]->GetBlend() == kBlendAdditive) {
        m_SkippedPass = Passes[1];
        Passes.pop_back();
    }
}

// Makes position i of BitmapApply hold the sampler that the programs declare at i. With {Diffuse,
// Normal} declared and {Normal, Diffuse} in the file, Normal is parked, Diffuse then matches at 0,
// and the loop after this one restores Normal at 1. Each turn either advances `at`, which cannot
// pass the declared count, or shortens the list, so the loop ends.
void CPlugShaderApply::ReconcileSamplers()
{
    const std::vector<CMwId> declared = GetDeclaredSamplers(*this);
    std::vector<CMwId> parked;
    u32 at = 0;
    while (at < BitmapApply.size()) {
        CMwId& name = BitmapApply[at]->Name;
        const bool isDeclared = at < declared.size();
        // A sampler without a name takes the one declared at its position and so counts as a
        // match.
        if (isDeclared && !name.IsAssigned()) name = declared[at];
        if (isDeclared && (name == declared[at] || RestoreParkedBitmapApply(at, declared[at]))) {
            ++at;
        } else if (isDeclared && declared[at] == ShadowSamplerName(0)) {
            // The programs declare a sampler for shadows at a place where the file has another one. An empty one is
            // added there, which SetUpShadowSamplers sets up if the load asks for shadows.
            CPlugBitmapApply* placeholder = AddBitmapApply({}, CPlugBitmapApply::Modulate, -1);
            placeholder->Name = declared[at];
            placeholder->GenerateUV = CMwId("WorldVertex");
            // The placeholder is last in the list, and the rotation moves it to `at` while the
            // rest shift back by one: {A, B, new} with `at` 0 becomes {new, A, B}. The next turn
            // then compares A with the second declaration.
            std::rotate(BitmapApply.begin() + at++, BitmapApply.end() - 1, BitmapApply.end());
        } else {
            // The name is copied before parking, as `name` refers into the sampler that leaves the
            // list.
            parked.push_back(name);
            ParkBitmapApply(at);
        }
    }
    for (; at < declared.size(); ++at) RestoreParkedBitmapApply(u32(BitmapApply.size()), declared[at]);
    // Functions of a layer are removed only if no program declares its name. A sampler that was
    // parked just to change its place keeps them.
    for (CMwId name : parked)
        if (!std::ranges::count(declared, name)) RemoveLayerFuncs(name);
}

// Both light flags are cleared first, so a value from the file does not outlive the sampler that
// justified it. AlphaToCoverage is only ever switched on here.
void CPlugShaderApply::DeriveFromSamplers()
{
    VIdFlags.VIdLightGenP = LayerFlags.HasLightMask = false;
    for (const auto& sampler : BitmapApply) {
        const CPlugBitmap* bitmap = sampler->Bitmap.Get();
        if (BlendFlags.ShadingSpace == EGxColorSpace::Linear && bitmap && !bitmap->HoldsReals())
            UpdateSrgbToLinear(*sampler);
        if (IsNamed(*sampler, { "PreLightGen", "PreLightGenTx" })) VIdFlags.VIdLightGenP = true;
        if (IsNamed(*sampler, { "ShadowLDir0", "DeferredLightMask" })) LayerFlags.HasLightMask = true;
    }
    const CPlugBitmap* opacity = GetOpacityBitmap();
    if (BlendFlags.SetBlendFromOpacityMap)
        UpdateBlendFromOpacityMap();
    else if (GetBlend() == kBlendAlpha && BlendFlags.BlendOp == EGxBlendOp::Add && opacity &&
             opacity->GetImageNbComp() >= 4 && opacity->Flags.AlphaToCoverage)
        BlendFlags.AlphaToCoverage = true;
}

// The cases run from most to least specific. A normal map with an image comes first. Without one,
// a vertex format that lacks either tangent, even if it has the other, gives the diffuse sampler,
// which may be null. With both tangents, the result depends on whether the vertex program loads
// HorizontalTangentVinW.
CPlugShaderApply::SLightMapNormals CPlugShaderApply::GetLightMapNormals() const
{
    if (!VIdFlags.VIdLightGenP || UsesSpriteExpand()) return {};
    if (CPlugBitmapApply* normals = FindImageSampler(*this, { "Normal", "PNormal", "PyNormal", "PxzNormal" }))
        return { true, normals };
    const u32 tangents = VertexFormatBit(EPlugVertexUsage::TangentU) | VertexFormatBit(EPlugVertexUsage::TangentV);
    if ((GetVertexRequirements() & tangents) != tangents)
        return { true, FindImageSampler(*this, { "Diffuse", "PDiffuse", "PxzDiffuse" }) };
    const CPlugFileGPU* program = GetVertexProgram();
    return { program && std::ranges::any_of(program->Compiled.Loads, [](const SGpuCompiledProgram::SLoad& load) {
                 return load.Constant == EGpuConstant::HorizontalTangentVinW;
             }) };
}

bool CPlugShaderApply::HasShadowPrograms() const
{
    return std::ranges::any_of(Passes, [](const auto& pass) { return BothProgramsDependOn(*pass, "Shadow"); });
}

bool CPlugShaderApply::HasProjectorProgram() const
{
    return Passes.size() == 1 && BothProgramsDependOn(*Passes[0], "Projector");
}

// Reading a parameter records it as used, so each read of a program parameter stands behind a test
// that the programs depend on it. AddAndNameSamplers comes last, since the steps before it add and
// park samplers and thereby change which position needs which name.
void CPlugShaderApply::CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                                           std::vector<SFidDependency>& files)
{
    CPlugShaderGeneric::CollectDependencies(source, used, files);
    CPlugParameterReader parameters(source, used);
    const SPlugShaderFlagChanges changes = parameters.Read<SPlugParamShaderFlags>();
    if (changes.Has(changes.kAlphaTest)) SetAlphaTest(Greater, changes.GetAlphaRef());
    if (changes.IsSet()) m_StoredState = changes.GetStoredState();
    if (changes.Has(changes.kAdditiveBlend)) {
        // IsTranslucent and IsAlphaBlended stay as they are, unlike after a call of SetBlend
        BlendFlags.BlendSrc = BlendFlags.BlendDst = EGxBlendFactor::One;
        BlendFlags.BlendOp = EGxBlendOp::Add;
    }

    const CPlugFileGPU* const pixels = GetPixelProgram();
    if (HasShadowPrograms()) SetUpShadowSamplers(u32(parameters.ReadShaderNumberOrZero("Shadow")) & kShadowCountMask);
    // IndexOfSamplerDecl gives a negative number for an undeclared name. As u32 that lies far past
    // the list, so the sampler is added at the end.
    if (const u32 projector = HasProjectorProgram() ? u32(parameters.ReadShaderNumberOrZero("Projector")) : 0)
        SetUpOrAddProjectedSampler(u32(pixels->Compiled.IndexOfSamplerDecl(CMwId("Projector"))), CMwId("Projector"),
                                   projector & kProjectorIsDeferred ? CPlugBitmapSampler::Point
                                                                    : CPlugBitmapSampler::Bilinear);
    if (pixels && pixels->DependsOnParam("Opacity") && parameters.ReadShaderNumberOrZero("Opacity")) {
        ParkUndeclaredSamplers();
        SetBlendFromOpacityMap(false);
    }
    for (const char* param : { "SpecIntens", "LightFromMap" })
        if (HasGpuParam(param) && parameters.ReadShaderNumberOrZero(param)) SetBlendFromOpacityMap(false);
    if (pixels && pixels->DependsOnParam("LightOcc")) {
        // Reading "LightOcc" records that the shader depends on this parameter. The value does not matter.
        parameters.ReadShaderNumberOrZero("LightOcc");
        ParkUndeclaredSamplers();
    }
    AddAndNameSamplers();
}

// Only the first pass whose pixel program depends on "Shadow" is set up. `first` counts the
// declarations of the passes before it: after a pass with 3 samplers, KvzShadow0 declared at 1 is
// sampler 4 of the shader. The inner loop stops at the first undeclared number, so a count of 4
// with two declared samplers sets up two.
void CPlugShaderApply::SetUpShadowSamplers(u32 count)
{
    constexpr u32 kMaxShadowCount = 7, kMaxIndexCount = 4;
    u32 first = 0;
    for (const auto& pass : Passes) {
        const CPlugFileGPU* program = pass->GetPixelProgram();
        if (!program) continue;
        if (!program->DependsOnParam("Shadow")) {
            first += u32(program->Compiled.SamplerDecls.size());
            continue;
        }
        for (u32 i = 0; i < std::min(count, kMaxShadowCount); ++i) {
            const s32 declared = program->Compiled.IndexOfSamplerDecl(ShadowSamplerName(i));
            if (declared < 0) break;
            const u32 index =
                SetUpOrAddProjectedSampler(first + u32(declared), ShadowSamplerName(i), CPlugBitmapSampler::Bilinear);
            if (i < kMaxIndexCount) ShadowSamplerIndexes.push_back(index);
        }
        return;
    }
}

// Sets up the sampler at `index`. If the list ends before that, adds a sampler called `name`. Returns the sampler's
// index.
u32 CPlugShaderApply::SetUpOrAddProjectedSampler(u32 index, CMwId name, CPlugBitmapSampler::EFiltering filtering)
{
    if (index >= BitmapApply.size()) {
        // The index is pulled back to the real end of the list, so 6 with four samplers becomes 4.
        // Callers must use the returned index, not the one they passed.
        index = u32(BitmapApply.size());
        AddBitmapApply({}, CPlugBitmapApply::Modulate, -1)->Name = name;
    }
    CPlugBitmapApply& sampler = *BitmapApply[index];
    sampler.Flags.UseBitmapDefaults = sampler.Flags.HasFixedLodBias = false;
    sampler.WantedFiltering = filtering;
    sampler.TexAddressU = sampler.TexAddressV = EPlugTexAddress::Clamp;
    sampler.TexAddressW = EPlugTexAddress::Wrap;
    sampler.FixedLodBias = 0;
    sampler.GenerateUV = CMwId("ShadowB1Pw01");
    return index;
}

// Compares lengths only and parks from the end, so the samplers that remain keep their indexes.
// Callers must have checked that there is a pixel program.
void CPlugShaderApply::ParkUndeclaredSamplers()
{
    while (BitmapApply.size() > GetPixelProgram()->Compiled.SamplerDecls.size())
        ParkBitmapApply(u32(BitmapApply.size()) - 1);
}

void CPlugShaderApply::AddAndNameSamplers()
{
    const std::vector<CMwId> declared = GetPixelProgram() ? GetDeclaredSamplers(*this) : std::vector<CMwId>();
    // The flag on the added samplers makes the loop below give them their declared names.
    while (BitmapApply.size() < declared.size())
        AddBitmapApply({}, CPlugBitmapApply::Modulate, 0)->Flags.SynchNameWithShader = true;
    // Samplers without the flag keep their names. Past the declared ones, only the pattern "Layer
    // ?" is filled in, so that sampler 3 becomes "Layer 3".
    for (u32 i = 0; i < BitmapApply.size(); ++i) {
        CPlugBitmapApply& sampler = *BitmapApply[i];
        if (!sampler.Flags.SynchNameWithShader) continue;
        if (i < declared.size())
            sampler.Name = declared[i];
        else if (IsNamed(sampler, { "Layer ?" }))
            sampler.Name = CMwId(Format("Layer %c", '0' + i));
    }
}
