/*
 * Turns the text of a GPU program into a set of defines and has the renderer compile it.
 * ReadFromBuffer scans the text for names of the engine and of tweaks; CollectDependencies then
 * matches the names found against the device's quality and the load parameters, and fills Defines.
 * The scan must therefore come first. Subclasses supply the table of engine defines and set their
 * values.
 */
#include "plug/shading/gpu/file_gpu.h"

#include "core/text/format.h"
#include "plug/geometry/visuals/vertex_format.h"
#include "plug/renderer.h"
#include "plug/shading/device_level.h"
#include "plug/shading/load_parameters.h"

#include <algorithm>
#include <unordered_set>

// clang-format off
MW_CLASS_TABLE(CPlugFileGPU) = {
    .ClassId = 0x09040000,
    .Members = {
        FIELD_AS(VersionIdMin, Compiled.VersionIdMin),
        FIELD_AS(OpCountArith, Compiled.OpCountArith),
        FIELD_AS(OpCountTexLd, Compiled.OpCountTexLd),
        FIELD(IsGeneratedFromFixedPipe),
    },
};
MW_CLASS_TABLE(CPlugFileGPUV) = {.ClassId = 0x09075000};
MW_CLASS_TABLE(CPlugFileGPUP) = {.ClassId = 0x09076000};
// clang-format on

namespace {

constexpr std::string_view kEnginePrefix = "DKvz", kTweakPrefix = "DTwk";
constexpr std::string_view kSkipMap = "SkipMap_", kQualityLess = "QualityLess_", kNatural = "Natural_";

// The most names in SkipMaps, and in Naturals. The two lists are limited, because each load searches its parameters for
// every name.
constexpr size_t kMaxTweaks = 256;

// Keeps the first of equal names, in their order. The cut to kMaxTweaks comes last, so that
// repeats do not use up places.
void RemoveRepeated(CFastArray<CFastString>& names)
{
    std::unordered_set<CFastString> known;
    std::erase_if(names, [&](const CFastString& name) { return !known.insert(name).second; });
    if (names.size() > kMaxTweaks) names.resize(kMaxTweaks);
}

} // namespace

bool CPlugFileGPU::ReadFromBuffer(CClassicBuffer& buffer)
{
    if (!CPlugFileText::ReadFromBuffer(buffer)) return false;
    IsGeneratedFromFixedPipe = false;
    CollectEngineDefines();
    CollectTweakDefines();
    if (m_IsCompiled) Compile(); // the text that was compiled has just been replaced
    return true;
}

CMwNodRef<CMwNod> CPlugFileGPU::CreateFallback() const
{
    const CMwNodRef<CPlugFileGPU> program = static_cast<CPlugFileGPU*>(GetClassInfo().Factory());
    // There is no text to scan here, but a vertex program still gets its QualityLess_Low variant
    // from this call.
    program->CollectTweakDefines();
    return program.Get();
}

// The words are views into Text and hold only until it changes. A word counts only if a separator
// follows it, so one that ends the text is left out. A prefix with a separator right behind it
// gives an empty word.
std::vector<std::string_view> CPlugFileGPU::FindWordsAfter(std::string_view prefix) const
{
    const std::string_view text = Text;
    std::vector<std::string_view> words;
    for (size_t at = text.find(prefix); at != text.npos; at = text.find(prefix, at)) {
        const size_t start = at + prefix.size();
        at = text.find_first_of(" \t\r\n(){}[],;:!?.=<>+-*/", start);
        if (at != text.npos) words.push_back(text.substr(start, at - start));
    }
    return words;
}

bool CPlugFileGPU::IsEngineDefine(std::string_view name) const
{
    constexpr std::string_view kReserved[] = { "DKvzVersion", "DKvzEditor", "DKvzDeveloperBuild",
                                               "DKvzDbgLightMapTweak" };
    return std::ranges::count(GetEngineDefines(), name, &SEngineDefine::Name) || std::ranges::count(kReserved, name);
}

void CPlugFileGPU::CollectEngineDefines()
{
    EngineDefinesUsed.clear();
    for (std::string_view word : FindWordsAfter(kEnginePrefix)) {
        const CFastString name = CFastString(kEnginePrefix).append(word);
        // A bare "DKvz;" gives an empty word, which has to be turned away here, because substr(1)
        // below would throw on it.
        if (!IsEngineDefine(name)) continue;
        if (!UsesEngineDefine(name)) EngineDefinesUsed.push_back(name);
        // substr(1) skips the letter of the stage, and the last character is the layer:
        // "VGlobalSet_ExtraTexCoordStartAt5" gives 5. If the text has several such names, the last
        // one wins.
        if (word.substr(1).starts_with("GlobalSet_ExtraTexCoordStartAt")) ExtraTexCoordStartAt = word.back() - '0';
    }
}

CFastString CPlugFileGPU::WithStage(std::string_view prefix, std::string_view rest) const
{
    return CFastString(prefix).append(IsPixelProgram() ? "P" : "V").append(rest);
}

void CPlugFileGPU::CollectTweakDefines()
{
    SkipMaps.clear();
    for (std::string_view nameAfterPrefix : FindWordsAfter(WithStage(kTweakPrefix, "")))
        ParseTweakDefine(nameAfterPrefix);
    for (CFastArray<CFastString>* names : { &SkipMaps, &Naturals }) RemoveRepeated(*names);
    // A vertex program has this variant even if its text does not name it. If it does,
    // ParseTweakDefine drops the repeat.
    if (!IsPixelProgram()) ParseTweakDefine("QualityLess_Low");
}

void CPlugFileGPU::ParseTweakDefine(std::string_view nameAfterPrefix)
{
    constexpr std::string_view kQualities[] = { "VeryLow", "Low", "Medium", "High", "VeryHigh" };
    if (nameAfterPrefix.starts_with(kSkipMap)) SkipMaps.emplace_back(nameAfterPrefix.substr(kSkipMap.size()));
    if (nameAfterPrefix.starts_with(kNatural)) Naturals.emplace_back(nameAfterPrefix.substr(kNatural.size()));
    if (!nameAfterPrefix.starts_with(kQualityLess)) return;
    // The index of the quality is the bound: "High" is at 3, so its define is set for the
    // qualities 0 to 2. An unknown name such as "Ultra" gives 5, the size of the table, and is
    // dropped.
    const u32 belowQuality =
        u32(std::ranges::find(kQualities, nameAfterPrefix.substr(kQualityLess.size())) - kQualities);
    if (belowQuality < std::size(kQualities) &&
        !std::ranges::count(QualityVariants, belowQuality, &SQualityVariant::BelowQuality))
        QualityVariants.push_back({ WithStage(kTweakPrefix, nameAfterPrefix), belowQuality });
}

void CPlugFileGPU::CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                                       std::vector<SFidDependency>&)
{
    CPlugParameterReader parameters(source, used);
    for (const auto& [define, belowQuality] : QualityVariants)
        if (SPlugDeviceLevel::GetCurrent().Quality < belowQuality) SetDefine(define, "1");
    for (const CFastString& sampler : SkipMaps) {
        // Read ahead of the condition, so that both kinds of parameter are read for each sampler,
        // whatever either of them gives.
        const bool isSkipped = parameters.Read<SPlugParamSkipProgramSampler>(CMwId(sampler));
        if (parameters.ReadShaderNumberOrZero(sampler) || isSkipped)
            SetDefine(WithStage(kTweakPrefix, kSkipMap) + sampler, "1");
    }
    // The value is written with its sign, so u32(-3) becomes "-3". A value of 0 sets no define.
    for (const CFastString& name : Naturals)
        if (const u32 value = parameters.Read<SPlugGpuParamDefineNatural>(CMwId(name)))
            SetDefine(WithStage(kTweakPrefix, kNatural) + name, std::to_string(s32(value)));
    SetEngineDefinesFrom(parameters);
}

bool CPlugFileGPU::UsesEngineDefine(std::string_view name) const { return std::ranges::count(EngineDefinesUsed, name); }

bool CPlugFileGPU::DependsOnParam(std::string_view param) const
{
    // Defines without a load parameter hold an empty one, which an empty `param` would match.
    return std::ranges::any_of(GetEngineDefines(), [&](const SEngineDefine& define) {
        return !param.empty() && define.LoadParameter == param && UsesEngineDefine(define.Name);
    });
}

// A parameter that the text does not use is not even read, so loads that differ only in it can
// share one program.
s32 CPlugFileGPU::ReadUsedParamOrZero(CPlugParameterReader& parameters, std::string_view param) const
{
    return DependsOnParam(param) ? parameters.ReadShaderNumberOrZero(param) : 0;
}

// With a nonzero `value` the table must have a define for `param`; ReadUsedParamOrZero gives 0
// where there is none. If several defines have it, the first one is set.
void CPlugFileGPU::SetDefineFromIdParam(std::string_view param, s32 value)
{
    const std::span<const SEngineDefine> defines = GetEngineDefines();
    if (value) SetDefine(std::ranges::find(defines, param, &SEngineDefine::LoadParameter)->Name, std::to_string(value));
}

const CFastString* CPlugFileGPU::FindDefine(std::string_view name) const
{
    const auto found = std::ranges::find(Defines, CMwId(name), &SGpuDefine::Name);
    return found == Defines.end() ? nullptr : &found->Value;
}

void CPlugFileGPU::SetDefine(std::string_view name, CFastString value)
{
    const auto found = std::ranges::find(Defines, CMwId(name), &SGpuDefine::Name);
    if (found == Defines.end())
        Defines.push_back({ CMwId(name), std::move(value) });
    else
        found->Value = std::move(value);
}

// The fallback is stored as well, so a call with 12 and then one with 30 both return 12.
u32 CPlugFileGPU::GetDefineNatural(std::string_view name, u32 fallbackToSet)
{
    const CFastString* text = FindDefine(name);
    u32 value;
    if (text && ParseNatural(*text, &value)) return value;
    SetDefineNatural(name, fallbackToSet);
    return fallbackToSet;
}

bool CPlugFileGPU::Compile()
{
    // Filled apart from Compiled, so that a failure leaves the former program whole.
    SGpuCompiledProgram compiled;
    if (!CPlugRenderer::Get() || !CPlugRenderer::Get()->Compile(*this, &compiled)) return false;
    TakeCompiled(std::move(compiled));
    return true;
}

void CPlugFileGPU::TakeCompiled(SGpuCompiledProgram compiled)
{
    Compiled = std::move(compiled);
    m_IsCompiled = true;
    // Sent last, so that watchers find the new program in place.
    NotifyWatchers({ ClassInfo.ClassId, 0 });
}

bool CPlugFileGPUV::TakesPositions() const
{
    return Compiled.DeclaredUsage & VertexFormatBit(EPlugVertexUsage::Position);
}

u32 CPlugFileGPUV::GetMeshFormatForSpriteExpand() const
{
    constexpr u32 kFirstLayer = 3;
    u32 format = Compiled.DeclaredUsage & ~VertexFormatBit(EPlugVertexUsage::Color0);
    // Moves the layers down by three within `format` itself: layer 0 takes the code of layer 3,
    // and layer 1 that of layer 4. The loop must go upwards, so that layer 3 is read before it is
    // overwritten. Layers with no source three places on get 0.
    for (u32 layer = 0; layer < kMaxTexCoordLayers; ++layer) {
        const u32 from = layer + kFirstLayer;
        format = WithTexCoordCode(format, layer, from < kMaxTexCoordLayers ? GetTexCoordCode(format, from) : 0);
    }
    return format;
}
