// How one file gives several shaders: what a shader takes from the parameters of its load, and the variants of it that
// are loaded.
#include "core/class_registry.h"
#include "curve/func.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/shader.h"
#include "plug/shading/shader_pass.h"
#include "system/archive_nod.h"

#include <algorithm>
#include <bit>

namespace {

using SParam_Id = CSystemFidParameters::SParam_Id;

// Goes through nested lists depth first. A name that occurs in several functions is collected
// several times, which costs MergeFuncShader only a removal that finds nothing.
void CollectLayerNames(CFuncShader& func, std::vector<CFastString>& names)
{
    if (const CFastString* name = func.GetLayerName()) names.push_back(*name);
    if (const auto* funcs = func.GetFuncs())
        for (const CMwNodRef<CFuncShader>& part : *funcs)
            if (part) CollectLayerNames(*part, names);
}

// Copies lists of functions that come from files of their own, because other shaders share them and must not see them
// change.
void Unshare(CMwNodRef<CFuncShader>& func)
{
    // A single function may stay shared, because only lists are changed in place.
    if (!func || !func->GetFuncs()) return;
    // The list is copied before its parts are visited. In the other order, the copies of nested
    // lists would be put into the shared list.
    if (func->Fid) func = CloneNodViaArchive(*func);
    if (func)
        for (CMwNodRef<CFuncShader>& part : *func->GetFuncs()) Unshare(part);
}

CSystemFidParameters ParametersOf(const CPlugShader& shader)
{
    return shader.Fid ? shader.Fid->Parameters : CSystemFidParameters();
}

// A missing sampler or bitmap gives a parameter with a null file, so callers need not check first.
SPlugParamBitmap BitmapParam(std::string_view name, const CPlugBitmapApply* sampler)
{
    return { CMwId(name), sampler && sampler->Bitmap ? sampler->Bitmap->Fid : nullptr };
}

} // namespace

// Applies the parameters of the load to the shader, then gathers the files that it depends on. The
// flag changes go first, so that FillValue has the last word on the sort position and index.
void CPlugShader::CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                                      std::vector<SFidDependency>& files)
{
    CPlugParameterReader parameters(source, used);
    ApplyFlagChanges(parameters.Read<SPlugParamShaderFlags>());
    RenderFlags2.ComputeFillValue = parameters.ReadShaderNumberOrZero("FillValue") != 0;
    if (RenderFlags2.ComputeFillValue) SetSort({ .Position = BeforeTrans, .Index = 63, .IsCustom = false });
    // The number holds the bits of a float: 0x3F800000 stands for 1.0. Zero counts as not given,
    // so this parameter cannot set a distance of 0.0.
    if (const s32 bits = parameters.ReadShaderNumberOrZero("VisibleMaxDist"))
        VisibleMaxDistAtFov90 = std::bit_cast<float>(bits);
    if (const s32 bits = parameters.ReadShaderNumberOrZero("VisibleMinScreenHeight"))
        VisibleMinScreenHeight01 = std::bit_cast<float>(bits);
    // Null entries and files that fail to load are passed over, and the rest are still merged.
    for (const CMwNodRef<CSystemFid>& fid : parameters.Read<SPlugParamFuncShaders>())
        if (const auto func = fid ? LoadNodRefFromFid<CFuncShader>(*fid) : nullptr) MergeFuncShader(*func);

    for (const auto& pass : Passes)
        for (const CPlugShaderPass::SStage& stage : pass->Stages) {
            CSystemFid* const fid = stage.Program ? stage.Program->Fid : nullptr;
            if (!fid) continue;
            files.push_back({ fid });
            RecordSkipIdsFromProgramParams<SPlugParamSkipProgramSampler>(fid->Parameters, stage.SkippedSamplers, used);
        }
    if (Fid) files.push_back({ Fid, true });
}

void CPlugShader::ApplyFlagChanges(const SPlugShaderFlagChanges& changes)
{
    // An empty set must leave here, or the two flags that are assigned without a condition below
    // would be cleared.
    if (!changes.IsSet()) return;
    using enum SPlugShaderFlagChanges::EOverride;
    const auto flags = std::bit_cast<SRenderFlags>(changes.RenderFlags);
    const auto flags2 = std::bit_cast<SRenderFlags2>(changes.RenderFlags2);
    if (changes.Has(kVIds)) {
        // With flags 0x0005, mask 0x0003 and value 0x0006, 0x0004 is kept and 0x0002 is taken,
        // which gives 0x0006.
        const u16 kept = std::bit_cast<u16>(VIdFlags) & ~changes.VIdMask;
        VIdFlags = std::bit_cast<SVIdFlags>(u16(kept | (changes.VIdValue & changes.VIdMask)));
    }
    // For this flag and the next, the override bit is itself the new value: a set of changes
    // without the bit turns the flag off.
    RenderFlags2.ShadowDepthBiasExtra = changes.Has(kShadowDepthBiasExtra);
    Tech3Flags.IsInsideTunnel = changes.Has(kIsInsideTunnel);
    if (changes.Has(kSortIndex)) RenderFlags.SortIndex = flags.SortIndex;
    if (changes.Has(kIsDoubleSided)) RenderFlags.IsDoubleSided = flags.IsDoubleSided;
    if (changes.Has(kIsFogEyeZEnable)) RenderFlags.IsFogEyeZEnable = flags.IsFogEyeZEnable;
    if (changes.Has(kShadowRecvGrps)) RenderFlags2.ShadowRecvGrps = flags2.ShadowRecvGrps;
    if (changes.Has(kUnnamed)) RenderFlags.Unnamed = flags.Unnamed;
    if (changes.Has(kTransTreeMip)) RenderFlags.TransTreeMip = flags.TransTreeMip;
    if (changes.Has(kAlpha01SoftEdges)) RenderFlags.Alpha01SoftEdges = flags.Alpha01SoftEdges;
    if (changes.Has(kShadowCasterDisable)) RenderFlags2.ShadowCasterDisable = flags2.ShadowCasterDisable;
}

void CPlugShader::RemoveLayerFuncs(CMwId layer)
{
    Unshare(FuncShader);
    // Repeats until nothing more is removed, as several functions may drive the layer. A list that
    // has become empty is dropped, so FuncShader is either null or of some use.
    while (CFuncShader::RemoveLayerFuncs(&FuncShader, layer))
        if (FuncShader && FuncShader->GetFuncs() && FuncShader->GetFuncs()->empty()) FuncShader = nullptr;
}

// Removes the functions of the layers that `func` drives. Then adds `func`, if the shader has all these layers.
void CPlugShader::MergeFuncShader(CFuncShader& func)
{
    std::vector<CFastString> layers;
    CollectLayerNames(func, layers);
    // Happens before the check below, so a function that names A and a layer the shader lacks
    // still removes the functions of A, although it is not added itself.
    for (const CFastString& layer : layers) RemoveLayerFuncs(CMwId(layer));
    // A function that names no layer passes this check and is added.
    if (!std::ranges::all_of(layers, [this](const CFastString& layer) { return FindSampler(layer); })) return;
    if (!FuncShader) {
        FuncShader = &func;
        return;
    }
    // A single function has to become a list first. SetFuncShader is relied on to carry the former
    // function over into the new, empty list.
    if (!FuncShader->GetFuncs()) SetFuncShader(static_cast<CFuncShader*>(CreateNodByClassId(ClassIdOf<CFuncShaders>)));
    // Needed even after RemoveLayerFuncs, which has not run if `func` names no layer. The copy may
    // fail, hence the check for null.
    Unshare(FuncShader);
    if (FuncShader) FuncShader->GetFuncs()->push_back(&func);
}

// Answers from the slot if it can, and otherwise tries once to load the variant. The result may be
// null, or this shader itself.
CPlugShader* CPlugShader::GetCustomShader(ECustomPass index)
{
    SCustomPassShader& custom = Customs[index];
    // A shader that was assigned to the slot takes precedence over one that was built here.
    if (custom.Shader || custom.Built) return custom.Shader ? custom.Shader.Get() : custom.Built.Get();
    constexpr u32 kSpriteTech3SH = 3;
    const bool isForLightMaps = index == kLIndxMDiffuse || index == kPeelDepthDiffuse;
    // Returns before the slot is marked as tried, so a shader whose flags change later can still
    // get its variant.
    if (isForLightMaps && !VIdFlags.VIdLightGenP && RenderFlags2.Sprite != kSpriteTech3SH) return nullptr;

    const bool isFile = custom.Fid && Fid;
    // Nothing is stored in the slot, so the shader does not hold a reference to itself.
    if (isFile && &custom.Fid->GetMaster() == &Fid->GetMaster()) return this;
    // Marks the slot before the load. A variant that failed is not tried again on each call, and a
    // call that returns here during the load gets null.
    if (!std::exchange(custom.IsUntried, false)) return nullptr;
    if (isFile)
        custom.Built = LoadCustomShaderFromFid(index);
    else {
        // Also reached if the slot names a file but this shader has none of its own.
        custom.Built = BuildCustomShaderVariant(index);
        if (custom.Built && (index == kDblSideBlackBack || index == kLIndxWithoutInput))
            custom.Built->RenderFlags.IsDoubleSided = true;
    }
    return custom.Built.Get();
}

CMwNodRef<CPlugShader> CPlugShader::LoadVariant(CSystemFid& fid, const CSystemFidParameters& parameters) const
{
    const CSystemFidParameters::CPush push(parameters);
    const CMwNodRef<CPlugShader> variant = LoadNodRefFromFid<CPlugShader>(fid.GetMaster());
    // If the load gives back this very shader, the parameters made no difference. Null is returned
    // then, because a slot with that result would keep its own shader alive.
    return variant.Get() == this ? nullptr : variant;
}

CMwNodRef<CPlugShader> CPlugShader::LoadCustomShaderFromFid(ECustomPass index) const
{
    CSystemFidParameters parameters = ParametersOf(*this);
    const auto* flags = parameters.GetParam<SPlugParamShaderFlags>(CMwId().Value);
    // In this pass the changes to the VId flags are withheld and the others are passed on.
    // `changes` is a copy, since SetParam replaces the entry that `flags` points to.
    if (flags && index == kTech3DeferredRead) {
        SPlugShaderFlagChanges changes = flags->Value;
        changes.Override &= ~changes.kVIds;
        changes.VIdMask = 0;
        parameters.SetParam(SPlugParamShaderFlags(CMwId(), changes));
    }
    // Skipped samplers are recorded for each pass, but the parameters apply to the whole load, so
    // they are handed on only if there is a single pass.
    if (Passes.size() == 1)
        for (CMwId name : Passes[0]->SkipSamplers) parameters.SetParam(SPlugGpuParamSkipSampler(name, true));
    return LoadVariant(*Customs[index].Fid, parameters);
}

CMwNodRef<CPlugShader> CPlugShader::BuildCustomShaderVariant(ECustomPass index) const
{
    // A registered light map shader goes before the shader's own files. Without one, the pass is
    // treated like the others below.
    if ((index == kLightFromMap || index == kPeelDepthDiffuse) && s_LightMapShaderFids[index])
        return LoadSharedLightMapShader(index);

    CSystemFidParameters parameters = ParametersOf(*this);
    // This pass has no file of its own: it is the shader of kLIndxMDiffuse, loaded without its
    // input sampler.
    if (index == kLIndxWithoutInput && Customs[kLIndxMDiffuse].Fid) {
        parameters.SetParam(SPlugGpuParamSkipSampler(CMwId("ILightInput"), true));
        return LoadVariant(*Customs[kLIndxMDiffuse].Fid, parameters);
    }

    constexpr std::string_view kParams[] = { "DblSideBlackBack", "Opacity", "SpecIntens", "LightFromMap",
                                             "PlaneDToAlpha" };
    // The names above must stay in the order of the enumerators from kDblSideBlackBack to
    // kPlaneDToAlpha, as the difference of the two is the index: kDblSideBlackBack gives entry 0.
    if (!Fid || index < kDblSideBlackBack || index > kPlaneDToAlpha) return {};
    const std::string_view param = kParams[index - kDblSideBlackBack];
    // Spares a load with a parameter that the programs do not know.
    if (!HasGpuParam(param)) return {};
    parameters.SetParam(SParam_Id(CMwId(param), 1));
    return LoadVariant(*Fid, parameters);
}

// Loads the shader that all surfaces share in the pass `index` for light maps. The parameters of the load say which
// texture layer has this surface's light map, and give the shared shader the bitmaps that it needs. Returns null for a
// surface without a light map, or if UsesSpriteExpand is true.
CMwNodRef<CPlugShader> CPlugShader::LoadSharedLightMapShader(ECustomPass index) const
{
    const CPlugBitmapApply* const plain = FindSampler("PreLightGen");
    const CPlugBitmapApply* const lightMap = plain ? plain : FindSampler("PreLightGenTx");
    if (!lightMap || UsesSpriteExpand()) return {};

    // Starts empty and not from ParametersOf, so the shared shader gets nothing of this surface
    // but what is set here.
    CSystemFidParameters parameters;
    // Layer 0 gives 1, layer 1 gives 3 and layer 2 gives 5. The mask keeps the index within four
    // bits.
    parameters.SetParam(SParam_Id(CMwId("TweakVInputUsage"), (lightMap->TexCoordIndex & 15) * 2 + 1));
    if (plain) parameters.SetParam(BitmapParam("PreLightGen", plain));
    if (index == kPeelDepthDiffuse) {
        // An opaque surface has no use for the opacity sampler, so the variant is loaded without
        // it.
        if (RenderFlags.IsTranslucent)
            parameters.SetParam(BitmapParam("OpacityInAlpha", GetOpacityBitmapApply()));
        else
            parameters.SetParam(SPlugGpuParamSkipSampler(CMwId("OpacityInAlpha"), true));
    }
    return LoadVariant(*s_LightMapShaderFids[index], parameters);
}

CMwNodRef<CPlugShader> CPlugShader::LoadVariantSkippingSamplers(std::span<const CMwId> names, bool requireAll) const
{
    // The variant is read from the shader's file, so a shader made in memory has none.
    if (!Fid) return {};
    CSystemFidParameters parameters = ParametersOf(*this);
    for (CMwId name : names) {
        // With `requireAll`, one unknown name gives up before anything is loaded.
        if (requireAll && !FindSampler(name.GetText())) return {};
        parameters.SetParam(SPlugGpuParamSkipSampler(name, true));
    }
    return LoadVariant(*Fid, parameters);
}
