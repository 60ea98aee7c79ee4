/*
 * Stores the changes that a material makes to the shaders it takes over, and loads those shaders
 * with them. The chunks fill the public fields, GetParameters turns most of these into load
 * parameters, and LoadShader makes the parameters current while the shader's file is loaded.
 * SetBitmap and SetGpuFx change a field and then have the owner drop its loaded shaders, so that
 * the next use loads them with the new values. Both refuse to work before SetOwner has given an
 * owner.
 */
#include "plug/shading/material_custom.h"

#include "core/archive.h"
#include "core/log.h"
#include "core/text/format.h"
#include "plug/file/file_img.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "system/archive_nod.h"

#include <algorithm>
#include <bit>

// Reads or writes a list of limited length. The limit is there because the elements of most lists can become parameters
// of the shaders' files, and adding very many parameters would be slow.
template <class List> static void DoShortList(CClassicArchive& archive, List* list, u32 minElementSize)
{
    archive.DoCount(list, minElementSize);
    // Checked right after the count and before the callers read any element: 1000 elements pass,
    // 1001 are refused.
    if (!archive.IsWriting && list->size() > kMaxMaterialNames)
        archive.ThrowCorrupted("A shader has too many names for its programs");
}

// clang-format off
MW_CLASS_TABLE(CPlugMaterialCustom) = {
    .ClassId = 0x0903A000,
    .Factory = MwNew<CPlugMaterialCustom>,
    .Chunks = {
        {0x000, kReadOnly, [](Self& custom, CClassicArchive& archive) { custom.ArchiveBitmaps(archive); }},
        {0x001, kReadOnly, [](Self&, CClassicArchive& archive) {
            for (int list = 0; list < 2; ++list) { // skips two lists of unused values
                std::vector<CMwId> names;
                // An element takes at least 24 bytes: 4 for the name and the 20 that are skipped
                // below. The names are thrown away and never become parameters, so the limit of
                // DoShortList is not needed.
                archive.DoCount(&names, 24);
                for (CMwId& name : names) {
                    name.Archive(archive);
                    archive.SkipData(20);
                }
            }
        }},
        {0x002, kReadOnly, [](Self& custom, CClassicArchive& archive) {
            CMwNodRef<CMwNod> func;
            archive.DoNodRef(&func);
            // This form names a single object, of which only the file is kept. The list is cleared
            // first, so it ends up empty if there is no object or the object has no file.
            custom.FuncShaderFids.clear();
            if (func && func->Fid) custom.FuncShaderFids.push_back(func->Fid);
        }},
        {0x003, kReadOnly, [](Self& custom, CClassicArchive& archive) { custom.ArchiveBitmaps(archive, true); }},
        {0x004, kSaved, [](Self& custom, CClassicArchive& archive) {
            DoShortList(archive, &custom.FuncShaderFids, 4);
            for (auto& fid : custom.FuncShaderFids) archive.DoFid(&fid);
        }},
        {0x005, kReadOnly, [](Self& custom, CClassicArchive& archive) {
            // Override has to be read before ArchiveVIds, which looks at its lowest bit to know
            // whether more data follows. The same holds for the other chunks with flags.
            archive.DoNat32(&custom.ShaderFlags.Override);
            custom.ArchiveVIds(archive, false);
        }},
        {0x006, kSaved, [](Self& custom, CClassicArchive& archive) { custom.ArchiveBitmaps(archive); }},
        {0x007, kReadOnly, [](Self& custom, CClassicArchive& archive) { custom.ArchiveGpuFxs(archive, kVector); }},
        {0x008, kReadOnly, [](Self& custom, CClassicArchive& archive) { custom.ArchiveGpuFxs(archive, kOneElement); }},
        {0x009, kReadOnly | kSkippable, [](Self& custom, CClassicArchive& archive) {
            archive.DoNat32(&custom.ShaderFlags.Override);
            archive.DoNat32(&custom.ShaderFlags.RenderFlags);
            archive.DoNat32(&custom.ShaderFlags.RenderFlags2);
            custom.ArchiveVIds(archive, false);
        }},
        {0x00A, kSaved, [](Self& custom, CClassicArchive& archive) { custom.ArchiveGpuFxs(archive, kElements); }},
        {0x00B, kReadOnly, [](Self& custom, CClassicArchive& archive) {
            archive.DoNat32(&custom.ShaderFlags.Override);
            archive.DoNat32(&custom.ShaderFlags.RenderFlags);
            archive.DoNat32(&custom.ShaderFlags.RenderFlags2);
            custom.ArchiveVIds(archive, true);
        }},
        {0x00C, kSaved, [](Self& custom, CClassicArchive& archive) {
            DoShortList(archive, &custom.SkipSamplers, 8);
            for (SBitmapSkip& sampler : custom.SkipSamplers) {
                sampler.Name.Archive(archive);
                archive.DoBool(&sampler.Skip);
            }
        }},
        {0x00D, kSaved, [](Self& custom, CClassicArchive& archive) {
            archive.DoNat32(&custom.ShaderFlags.Override);
            archive.DoNat32(&custom.ShaderFlags.Override2);
            archive.DoNat32(&custom.ShaderFlags.RenderFlags);
            archive.DoNat32(&custom.ShaderFlags.RenderFlags2);
            custom.ArchiveVIds(archive, true);
        }},
        {0x00E, kReadOnly | kSkippable, [](Self& custom, CClassicArchive& archive) {
            archive.DoReal(&custom.VisibleMaxDist);
        }},
        {0x00F, kSaved | kSkippable, [](Self& custom, CClassicArchive& archive) {
            u32 version = 0;
            // If the version is not accepted, both limits keep the values they had, which is -1 in
            // a new object.
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoReal(&custom.VisibleMaxDist);
            archive.DoReal(&custom.VisibleMinScreenHeight);
        }},
        {0x010, kSaved, [](Self& custom, CClassicArchive& archive) {
            archive.DoNodRef(&custom.ShadowOpacityBitmap);
        }},
    },
};
// clang-format on

void CPlugMaterialCustom::ArchiveBitmaps(CClassicArchive& archive, bool hasSecondName)
{
    // 12 is the least size of an element: 4 bytes each for the name, the unused number and the
    // file. A second name only adds to that.
    DoShortList(archive, &Bitmaps, 12);
    for (SBitmap& bitmap : Bitmaps) {
        // The number has no field to go to, but its place in the layout must be kept. It is
        // written as 0.
        u32 unused = 0;
        CMwId unusedName;
        bitmap.Name.Archive(archive);
        if (hasSecondName) unusedName.Archive(archive);
        archive.DoNat32(&unused);
        archive.DoFid(&bitmap.Fid);
    }
}

// The values are in the file only if the lowest bit of Override is set; otherwise nothing is read
// or written, and mask and value stay as they are. Forms without a mask get one with all 16 bits
// set.
void CPlugMaterialCustom::ArchiveVIds(CClassicArchive& archive, bool hasMask)
{
    if (!(ShaderFlags.Override & 1)) return;
    if (hasMask)
        archive.DoNat16(&ShaderFlags.VIdMask);
    else
        ShaderFlags.VIdMask = 0xFFFF;
    archive.DoNat16(&ShaderFlags.VIdValue);
}

// The forms are compared by their order in the enum, each storing more than the one before.
// kVector always has one element of 4 reals, kOneElement adds the number of components, and
// kElements also the number of elements. For example, 2 components and 3 elements in kElements are
// followed by 6 reals.
void CPlugMaterialCustom::ArchiveGpuFxs(CClassicArchive& archive, EGpuFxForm form)
{
    for (CFastArray<SGpuFx>* list : { &GpuFxColors, &GpuFxReals }) {
        // Works on a copy, because entries with IsDefault are left out of the file but must stay
        // in the list when it is written.
        CFastArray<SGpuFx> saved = *list;
        std::erase_if(saved, [](const SGpuFx& fx) { return fx.IsDefault; });
        DoShortList(archive, &saved, 8);
        for (SGpuFx& fx : saved) {
            fx.Name.Archive(archive);
            u32 componentCount = form == kVector ? 4 : fx.Set.ComponentCount;
            u32 count = form == kElements ? u32(fx.Set.Values.size()) : 1;
            if (form >= kOneElement) archive.DoNat32(&componentCount);
            if (form >= kElements) archive.DoNat32(&count);
            if (form >= kOneElement) archive.DoBool(&fx.StoredFlag);
            // Checked before the values are resized, so a corrupted count cannot ask for a huge
            // list. More than 4 components would also make the loop below run past the w of a
            // GmVec4.
            if (!archive.IsWriting && (componentCount < 1 || componentCount > 4 || count < 1 || count > 1023))
                archive.ThrowCorrupted("A parameter of a shader's program has a wrong number of values");
            // Default entries are not written, so whatever comes from a file is a real change.
            fx.IsDefault = false;
            fx.Set.ComponentCount = componentCount;
            fx.Set.Values.resize(count);
            for (GmVec4& value : fx.Set.Values)
                for (u32 i = 0; i < componentCount; ++i) archive.DoReal(&value.x + i);
        }
        if (!archive.IsWriting) *list = saved;
    }
}

// The owner is held by a plain pointer, which does not keep it alive. Its base material must
// already be set at this point, because the names to skip are taken over only when the owner
// changes.
void CPlugMaterialCustom::SetOwner(CPlugMaterial* owner)
{
    if (m_Owner == owner) return;
    m_Owner = owner;
    if (!owner || !owner->GetBaseMaterial()) return;
    // A name that is already listed keeps its own Skip, even if that is false. In this way a
    // material can go on using a sampler that its base leaves out.
    for (CMwId name : owner->GetBaseMaterial()->SkipSamplerIds)
        if (!std::ranges::count(SkipSamplers, name, &SBitmapSkip::Name)) SkipSamplers.push_back({ name, true });
}

// The index must be below Bitmaps.size(). Setting the file that is already there succeeds without
// dropping any shaders.
bool CPlugMaterialCustom::SetBitmap(u32 index, CSystemFid& fid, bool checksSize)
{
    SBitmap& bitmap = Bitmaps[index];
    if (!m_Owner) return false;
    if (bitmap.Fid.Get() == &fid) return true;
    // Loaded only to find out whether the file gives an object, and to see its size. The entry
    // itself keeps just the file.
    const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromFid(fid);
    if (!nod) return false;
    const auto* image = NodAs<CPlugFileImg>(nod.Get());
    if (checksSize && image) {
        const u32 width = image->Layout().Width, height = image->Layout().Height;
        // 200 and 512 are taken, 300 is not. Objects other than images are not measured.
        const auto isTaken = [](u32 size) { return size <= 256 || std::has_single_bit(size); };
        if (!isTaken(width) || !isTaken(height)) {
            Log("Invalid texture size (" + Grouped(width) + "x" + Grouped(height) +
                ", instead of power of two) for \"" + ToUtf8(fid.GetFullFileName()) + "\"");
            return false;
        }
    }
    bitmap.Fid = &fid;
    m_Owner->DropLoadedShaders(); // the shaders are not changed in place, because other materials may share them
    return true;
}

// `fx` should be an element of GpuFxColors or GpuFxReals of this object, since GetParameters looks
// for changes only there.
bool CPlugMaterialCustom::SetGpuFx(SGpuFx& fx, const GmVec4& value, u32 element)
{
    const auto hasParam = [&](const CPlugShader* shader) { return !shader->CollectPassGpuParams(fx.Name).empty(); };
    // The element is checked before the shaders are asked for, which spares that work if it is out
    // of range. An owner without shaders also ends here, because none_of is true for an empty
    // list.
    if (!m_Owner || element >= fx.Set.Values.size() || std::ranges::none_of(m_Owner->GetAllShaders(), hasParam))
        return false;
    fx.Set.Values[element] = value;
    // Without this, GetParameters would pass over the entry and the new value would have no
    // effect.
    fx.IsDefault = false;
    m_Owner->DropLoadedShaders();
    return true;
}

CSystemFidParameters CPlugMaterialCustom::GetParameters() const
{
    CSystemFidParameters parameters;
    SPlugShaderFlagChanges flags = ShaderFlags;
    // Cleared in a copy, so that the stored Override is still saved with these bits.
    flags.Override &= ~SPlugShaderFlagChanges::kNone;
    parameters.SetParam(SPlugParamShaderFlags(CMwId(), flags));
    // The parameter holds an integer, so the bits of the float are passed on unchanged, not its
    // rounded value: 1.0 becomes 0x3F800000. Whoever reads it has to cast it back in the same way.
    for (auto [name, value] :
         { std::pair("VisibleMaxDist", VisibleMaxDist), std::pair("VisibleMinScreenHeight", VisibleMinScreenHeight) })
        if (value > 0)
            parameters.SetParam(CSystemFidParameters::SParam_Id(
                CMwId(name), std::bit_cast<s32>(value), GetLoadParameterClasses(SPlugGpuParamSkipSampler::kKind)));
    // An entry with Skip false gives no parameter. Its use is to keep SetOwner from adding the
    // same name with true.
    for (const SBitmapSkip& sampler : SkipSamplers)
        if (sampler.Skip) parameters.SetParam(SPlugGpuParamSkipSampler(sampler.Name, true));
    for (const SBitmap& bitmap : Bitmaps) parameters.SetParam(SPlugParamBitmap(bitmap.Name, bitmap.Fid));
    for (const auto* list : { &GpuFxColors, &GpuFxReals })
        for (const SGpuFx& fx : *list)
            if (!fx.IsDefault) parameters.SetParam(SPlugParamGpuFx(fx.Name, fx.Set));
    if (!FuncShaderFids.empty()) parameters.SetParam(SPlugParamFuncShaders(CMwId(), FuncShaderFids));
    return parameters;
}

// Without `custom` the file is loaded under whatever parameters are current. With it, a new set is
// put together from the current skip names, the parameters of the base material's file and, last,
// the changes of `custom`.
CMwNodRef<CPlugShader> CPlugMaterialCustom::LoadShader(CSystemFid& fid, const CPlugMaterialCustom* custom)
{
    if (!custom) return LoadNodRefFromFid<CPlugShader>(fid);

    CSystemFidParameters parameters;
    // Has to come before the push below, which replaces the current parameters.
    TranslateSkipIdsToSkipSamplers<SPlugGpuParamSkipSampler>(CSystemFidParameters::GetCurrent(), parameters);
    const CPlugMaterial* base = custom->m_Owner ? custom->m_Owner->GetBaseMaterial() : nullptr;
    const u32 shaders[] = { ClassIdOf<CPlugShader> };
    // Without an owner, a base or a file of the base, this part is simply left out.
    if (base && base->Fid) parameters.MergeFrom(base->Fid->Parameters, shaders);
    parameters.MergeFrom(custom->GetParameters());

    CMwNodRef<CPlugShader> shader;
    {
        // The block ends the push as soon as the shader is loaded, so that later loads do not get
        // these parameters.
        const CSystemFidParameters::CPush push(parameters);
        shader = LoadNodRefFromFid<CPlugShader>(fid);
    }
    // This bitmap is not passed as a parameter, because whether it applies depends on the flags of
    // the shader, which are known only after loading.
    if (shader && custom->ShadowOpacityBitmap && shader->RenderFlags.IsTranslucent &&
        shader->RenderFlags.IsAlphaBlended)
        shader->BitmapShadowOpacity = custom->ShadowOpacityBitmap;
    return shader;
}
