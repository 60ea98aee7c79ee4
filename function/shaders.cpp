/*
 * Makes a list of shader functions act as one, and implements two single functions, one of which
 * only stores values while the other writes bone positions into a shader's passes. The list hands
 * Apply, Update and Restore to its elements in order through ForEach, which pairs each element
 * with the state at the same index. Since lists are functions too, the ways into the list are
 * guarded: AddFunc refuses lists, SetFuncSlot refuses cycles, and OpenLists flattens what a file
 * brought in.
 */
#include "function/shaders.h"

#include "core/archive.h"
#include "curve/keys_trans.h"
#include "plug/shading/shader.h"
#include "plug/shading/shader_pass.h"

#include <algorithm>

// Compares the address of the slot, not the function in it, and goes down through inner lists. The
// recursion ends only as long as no list contains itself.
static bool HoldsSlot(const CMwNod* func, const void* slot)
{
    const auto* const list = dynamic_cast<const CFuncShaders*>(func);
    return list && std::ranges::any_of(list->FuncShaders, [&](const CMwNodRef<CFuncShader>& element) {
               return &element == slot || HoldsSlot(element.Get(), slot);
           });
}

// Refuses a function that would make a list contain itself, at any depth.
static void SetFuncSlot(void* slot, CMwNod* func)
{
    // If list B contains list A, setting a slot of A to B would close a loop: HoldsSlot finds the
    // slot through B and A. Apply would then recurse without end, and the two reference counts
    // would keep each other above zero. A refused slot keeps its old function.
    if (!HoldsSlot(func, slot)) MwSetCounted(slot, func);
}

// When a file is read, OpenLists replaces each list inside a list by its functions. Otherwise a file could hold a chain
// of lists, each of which names the next one twice, and the work would double with each list.
static bool IsList(const CMwNodRef<CFuncShader>& func) { return func && func->IsKindOf(ClassIdOf<CFuncShaders>); }

// Puts the functions of inner lists, which files may contain, in the place of these lists.
static void OpenLists(CFastArray<CMwNodRef<CFuncShader>>& funcs)
{
    // Limits only what is taken from inner lists. Functions that stand directly in the list are
    // kept beyond this number.
    constexpr size_t kMaxFuncs = 1000;
    if (std::ranges::none_of(funcs, IsList)) return;
    CFastArray<CMwNodRef<CFuncShader>> opened;
    for (const CMwNodRef<CFuncShader>& func : funcs) {
        const auto* const list = NodAs<CFuncShaders>(func.Get());
        if (!list) {
            opened.push_back(func);
            continue;
        }
        // Opens one level: a list that is still found inside an inner list is left out. For
        // example, [A, L] with L = [A, B, M] and M a list becomes [A, B].
        for (const CMwNodRef<CFuncShader>& inner : list->FuncShaders)
            if (!IsList(inner) && opened.size() < kMaxFuncs && std::ranges::find(opened, inner) == opened.end())
                opened.push_back(inner);
    }
    // The new array already holds counted references, so the functions outlive the inner lists
    // released here.
    funcs = std::move(opened);
}

// clang-format off
MW_CLASS_TABLE(CFuncShaders) = {
    .ClassId = 0x05014000,
    .Factory = MwNew<CFuncShaders>,
    .Members = {
        ROW(FuncShaders, ParamKind<decltype(FuncShaders)>, .Offset = offsetof(Self, FuncShaders),
            .Array = ArrayOps<decltype(FuncShaders)>, .Slot = {ClassIdOf<CFuncShader>, MwGetCounted, SetFuncSlot},
            .Access = kReadWrite | kAdd | kRemove, .ElementName = "FuncShader", ADD(AddFunc)),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& funcs, CClassicArchive& archive) {
            archive.DoUnversionedNodList(&funcs.FuncShaders);
            if (!archive.IsWriting) OpenLists(funcs.FuncShaders);
        }},
    },
};

MW_CLASS_TABLE(CFuncShaderFxFactor) = {
    .ClassId = 0x05016000,
    .Factory = MwNew<CFuncShaderFxFactor>,
    .Members = {
        FIELD(MapFx),
        FIELD(Type),
        FIELD(Base),
        FIELD(Amplitude),
        FIELD(Offset),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& func, CClassicArchive& archive) {
            // Both chunks begin with the same five values, so a change of order in ArchiveFactor
            // would break both. Only this one has Period after them.
            func.ArchiveFactor(archive);
            archive.DoReal(&func.Period);
        }},
        {0x001, kSaved, [](Self& func, CClassicArchive& archive) { func.ArchiveFactor(archive); }},
    },
};

MW_CLASS_TABLE(CFuncShaderTweakKeysTranss) = {
    .ClassId = 0x05033000,
    .Factory = MwNew<CFuncShaderTweakKeysTranss>,
    .Chunks = {{0x000, kSaved, [](Self& func, CClassicArchive& archive) { archive.DoUnversionedNodList(&func.KeysTranss); }}},
};
// clang-format on

namespace {

struct SShadersState : CFuncState {
    std::vector<CFuncStateRef> Caches; // one state for each function
};

struct STweakState : CFuncState {
    std::vector<u32> Hints;
};

} // namespace

void CFuncShaders::AddFunc(CFuncShader* func)
{
    // Refusing lists whatever they contain means that no search for cycles is needed here.
    if (!func || func->IsKindOf(ClassInfo.ClassId)) return;
    if (std::ranges::find(FuncShaders, func, &CMwNodRef<CFuncShader>::Get) == FuncShaders.end())
        FuncShaders.push_back(func);
}

void CFuncShaders::OnShaderLoaded(CPlugShader& shader)
{
    for (const CMwNodRef<CFuncShader>& func : FuncShaders)
        if (func) func->OnShaderLoaded(shader);
}

CFuncStateRef CFuncShaders::NewCache(CPlugShader&) const { return std::make_unique<SShadersState>(); }

// A null element still takes up a state, so that the indexes of functions and states stay equal.
template <class F> void CFuncShaders::ForEach(CFuncStateRef& cache, F call)
{
    SShadersState& state = GetFuncState<SShadersState>(cache);
    // The list may have changed length since the last call. States that are added here start as
    // null.
    state.Caches.resize(FuncShaders.size());
    for (u32 i = 0; i < FuncShaders.size(); ++i)
        if (FuncShaders[i]) call(*FuncShaders[i], state.Caches[i]);
}

void CFuncShaders::Apply(float x, CPlugShader& shader, CFuncStateRef& cache)
{
    ForEach(cache, [&](CFuncShader& func, CFuncStateRef& own) { func.ApplyAt(x, shader, own); });
}

void CFuncShaders::Update(u32 timeMs, CPlugShader& shader, CFuncStateRef& cache)
{
    ForEach(cache, [&](CFuncShader& func, CFuncStateRef& own) { func.Update(timeMs, shader, own); });
}

void CFuncShaders::Restore(CPlugShader& shader, CFuncStateRef& cache)
{
    ForEach(cache, [&](CFuncShader& func, CFuncStateRef& own) { func.Restore(shader, own); });
}

void CFuncShaderFxFactor::ArchiveFactor(CClassicArchive& archive)
{
    archive.DoUncheckedEnum(&MapFx);
    archive.DoUncheckedEnum(&Type);
    archive.DoReal(&Base);
    archive.DoReal(&Amplitude);
    archive.DoReal(&Offset);
}

void CFuncShaderTweakKeysTranss::Apply(float x, CPlugShader& shader, CFuncStateRef& cache)
{
    STweakState& state = GetFuncState<STweakState>(cache);
    const u32 count = u32(KeysTranss.size());
    state.Hints.resize(count);
    // A GPU program that was compiled for fewer than `count` bones is compiled again for all bones.
    CPlugFileGPUV* const program = shader.GetVertexProgram();
    // The number is only raised. With 30 tracks, a program built for 20 bones is compiled again,
    // and one built for 40 stays as it is. Storing the new number keeps the next call from
    // compiling again.
    if (program && program->GetDefineNatural("DBoneCount", count) < count) {
        program->SetDefineNatural("DBoneCount", count);
        program->Compile();
    }
    for (const CMwNodRef<CPlugShaderPass>& pass : shader.Passes) {
        const std::span<GmVec4> bones = pass ? pass->FindConstantsFrom("BoneTransInVisuals") : std::span<GmVec4>();
        // Also guards the writes to bones[i]. A pass with too little room gets no bones at all
        // rather than some of them, and a null pass gives an empty span.
        if (bones.size() < count) continue;
        for (u32 i = 0; i < count; ++i) {
            GmVec3 at;
            // A bone without a track gets the default position, so the bones after it keep their
            // places.
            if (KeysTranss[i]) at = KeysTranss[i]->Evaluate(x, EFuncTransInterp::Cubic, &state.Hints[i]).Position;
            bones[i] = { at.x, at.y, at.z, 0 };
        }
    }
}
