/*
 * Keeps the shaders of a material as entries sorted by the device level they need, each with a day
 * and a night variant, and loads a shader from its file when it is first needed. GetShader picks
 * the entry for the current device and Load picks the variant. A material may instead copy its
 * entries from a base material, and its CPlugMaterialCustom then takes part in loading them. The
 * chunks read several older layouts. OnArchiveRead has to follow them, because it sets the owner
 * of the custom part and fetches the base's entries.
 */
#include "plug/shading/material.h"

#include "core/bits.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/shading/material_custom.h"
#include "plug/shading/material_fx.h"
#include "plug/shading/shader_apply.h"
#include "plug/shading/shader_pass.h"
#include "system/fid.h"

#include <algorithm>

namespace {

// Skips lists that are no longer used.
void SkipOldRecords(CClassicArchive& archive, u32 wordCount, bool hasFid)
{
    // A record is a name, `wordCount` words of four bytes and perhaps a file. Nothing is kept, but
    // each part must be read to bring the archive to the data that follows.
    std::vector<CMwId> names;
    archive.DoCount(&names, 4 + 4 * wordCount);
    for (CMwId& name : names) {
        CMwNodRef<CSystemFid> fid;
        name.Archive(archive);
        archive.SkipData(4 * wordCount);
        if (hasFid) archive.DoFid(&fid);
    }
}

} // namespace

// clang-format off
MW_CLASS_TABLE(CPlugMaterial) = {
    .ClassId = 0x09079000,
    .Factory = MwNew<CPlugMaterial>,
    .Chunks = {
        {0x000, kReadOnly, [](Self& material, CClassicArchive& archive) { material.ArchiveEntries(archive, kNodes); }},
        {0x001, kSaved, [](Self& material, CClassicArchive& archive) { archive.DoNodRef(&material.MaterialFx); }},
        {0x002, kReadOnly, [](Self& material, CClassicArchive& archive) {
            material.ArchiveFlags(archive);
            // Unlike chunk 0x00A, this one drops whatever the file holds in Inherited.
            material.Flags.Inherited = 0;
            material.Flags.IsFromMaterial = true;
        }},
        {0x003, kReadOnly, [](Self& material, CClassicArchive& archive) { material.ArchiveEntries(archive, kFiles); }},
        {0x004, kReadOnly, [](Self& material, CClassicArchive& archive) { material.ArchiveEntries(archive, kEither); }},
        {0x005, kReadOnly, [](Self&, CClassicArchive& archive) { SkipOldRecords(archive, 1, true); }},
        {0x006, kReadOnly, [](Self&, CClassicArchive& archive) {
            SkipOldRecords(archive, 5, false);
            SkipOldRecords(archive, 5, false);
        }},
        {0x007, kSaved, [](Self& material, CClassicArchive& archive) { archive.DoNodRef(&material.m_Custom); }},
        {0x008, kReadOnly, [](Self& material, CClassicArchive& archive) {
            material.ArchiveBaseOrEntries(archive, kEither, false);
        }},
        {0x009, kReadOnly, [](Self& material, CClassicArchive& archive) {
            material.ArchiveBaseOrEntries(archive, kVariants, false);
        }},
        {0x00A, kReadOnly, [](Self& material, CClassicArchive& archive) {
            material.ArchiveFlags(archive);
            material.Flags.IsFromMaterial = true;
        }},
        {0x00B, kSavedExceptR, [](Self&, CClassicArchive& archive) {
            // When writing, this stores an empty reference. When reading, the object is released
            // at the end of the call.
            CMwNodRef<CMwNod> dropped;
            archive.DoNodRef(&dropped);
        }},
        {0x00C, kReadOnly, [](Self& material, CClassicArchive& archive) {
            material.ArchiveBaseOrEntries(archive, kVariants, true);
        }},
        {0x00D, kSaved, [](Self& material, CClassicArchive& archive) {
            material.ArchiveBaseOrEntries(archive, kQuality, true);
        }},
        {0x00E, kSaved, [](Self& material, CClassicArchive& archive) { material.ArchiveFlags(archive); }},
        {0x00F, kSaved, [](Self& material, CClassicArchive& archive) { DoBits(archive, &material.State); }},
        {0x010, kSaved, [](Self& material, CClassicArchive& archive) { archive.DoReal(&material.m_StoredReal); }},
        {0x011, kSaved, [](Self& material, CClassicArchive& archive) {
            archive.DoCount(&material.SkipSamplerIds, 4);
            if (!archive.IsWriting && material.SkipSamplerIds.size() > kMaxMaterialNames)
                archive.ThrowCorrupted("A shader has too many samplers");
            for (CMwId& name : material.SkipSamplerIds) name.Archive(archive);
        }},
    },
};
// clang-format on

CPlugMaterial::CPlugMaterial() = default;
CPlugMaterialCustom* CPlugMaterial::GetCustom() const { return m_Custom.Get(); }
CPlugMaterial::CPlugMaterial(CPlugShader* shader) { AddShader(shader); }
// The custom part may outlive the material through another reference, so it must not keep this
// material as its owner.
CPlugMaterial::~CPlugMaterial() { SetCustom(nullptr); }

void CPlugMaterial::ArchiveFlags(CClassicArchive& archive)
{
    constexpr u32 kNotCollidable = 28; // the surface id that a 3 in Flags.OldBits stands for, as older files have it
    DoBits(archive, &Flags);
    if (Flags.OldBits == 3) Flags.SurfaceId = kNotCollidable;
    // Cleared once converted, so that the old value is not saved again and cannot overwrite a
    // surface id that is set later.
    Flags.OldBits = 0;
}

void CPlugMaterial::ArchiveBaseOrEntries(CClassicArchive& archive, EEntryForm form, bool hasUvLayers)
{
    archive.DoNodRef(&m_Base);
    // With a base, neither entries nor UV layers are in the file. OnArchiveRead gets the entries
    // from the base.
    if (m_Base) return;
    ArchiveEntries(archive, form);
    if (hasUvLayers) archive.DoArray(&m_UvLayers);
}

// The forms are compared by their order, each later one adding to the layout: kEither adds the
// flag that tells files from nodes, kVariants the day and night files, and kQuality the quality
// byte. A new form must keep this order.
void CPlugMaterial::ArchiveEntries(CClassicArchive& archive, EEntryForm form)
{
    archive.DoCount(&m_Entries, 8);
    for (SEntry& entry : m_Entries) {
        u16 major = u16(entry.Level.Major), wideMinor = 0;
        u8 minor = u8(entry.Level.Minor), quality = u8(entry.Level.Quality);
        archive.DoNat16(&major);
        if (form < kQuality) {
            archive.DoNat16(&wideMinor);
            // Older forms store the minor level in 16 bits, of which only the low byte is kept:
            // 0x0104 becomes 4.
            minor = u8(wideMinor);
        } else {
            archive.DoNat8(&minor);
            archive.DoNat8(&quality);
        }
        entry.Level = { major, minor, quality };

        // When writing, this is the variant in use. When reading, it is filled from the archive
        // below.
        SVariant current = m_UsesNightVariants && entry.Day.Fid && entry.Night.Fid ? entry.Night : entry.Day;
        bool isFile = form == kFiles || current.Fid;
        if (form >= kEither) archive.DoBool(&isFile);
        if (isFile)
            archive.DoFid(&current.Fid);
        else
            archive.DoNodRef(&current.Shader);
        // Both variants get the same file at first. Load takes equal files to mean that there is
        // no night variant, which is right for forms that end here.
        if (!archive.IsWriting) entry = { entry.Level, current, { current.Fid, nullptr } };
        if (form < kVariants) continue;
        archive.DoFid(&entry.Day.Fid);
        archive.DoFid(&entry.Night.Fid);
        if (!entry.Day.Fid) entry.Day.Fid = current.Fid;
    }
}

// The lowest device level that can draw the shader, by its pixel programs or, without any, by its textures.
static SPlugDeviceLevel GetShaderRequiredLevel(const CPlugShader& shader)
{
    u32 version = 0;
    for (const auto& pass : shader.Passes)
        if (const CPlugFileGPU* program = pass->GetPixelProgram())
            version = std::max(version, program->Compiled.VersionIdMin);
    // The highest version among the passes decides, since a device must be able to run all of
    // them.
    if (version >= SGpuCompiledProgram::kVersion2_0) return { 3 };
    if (version > 0) return { 2, version & 0xFF };
    // Without a pixel program, the bool itself becomes the major level: 1 if one of the bitmaps
    // meets a condition below, otherwise 0.
    return { std::ranges::any_of(shader.BitmapApply, [](const auto& apply) {
        constexpr u32 kRendered[] = { 3, 15, 22 };
        return apply->AddressFlags & 0x100 || apply->TexArg == 2 || apply->TexOutput == 1 ||
               (apply->Bitmap && std::ranges::count(kRendered, apply->Bitmap->Usage));
    }) };
}

bool CPlugMaterial::AddShader(CPlugShader* shader, u32 minMajor, u32 minQuality)
{
    SPlugDeviceLevel level = GetShaderRequiredLevel(*shader);
    level.Quality = minQuality;
    // A minor level only has meaning within its major level, so raising the major resets it: {2,
    // 4} with a minMajor of 3 becomes {3, 0}.
    if (minMajor > level.Major) level = { minMajor, 0, 0 };
    const CMwNodRef<CSystemFid> fid = shader->Fid ? &shader->Fid->GetMaster() : nullptr;
    const SEntry entry = { level, { fid, shader }, { fid, nullptr } };
    // Keeps m_Entries sorted and free of duplicate levels, which the binary search in
    // GetEntryIndexForDevice relies on. A shader for a level that is already there replaces the
    // old one, and the result is false.
    const auto place = std::ranges::lower_bound(m_Entries, level, {}, &SEntry::Level);
    const bool isNew = place == m_Entries.end() || place->Level != level;
    if (isNew)
        m_Entries.insert(place, entry);
    else
        *place = entry;
    return isNew;
}

s32 CPlugMaterial::GetEntryIndexForDevice() const
{
    SPlugDeviceLevel device = SPlugDeviceLevel::GetCurrent();
    // The minor level counts only for major level 2. Entries of major level 3 get a minor of 0 in
    // OnArchiveRead to match.
    if (device.Major != 2) device.Minor = 0;
    const auto above = std::ranges::upper_bound(m_Entries, device, {}, &SEntry::Level);
    // Takes the last entry that is not above the device. With entries of the major levels 0, 2 and
    // 3 that are otherwise zero, a device of level 2 finds `above` at index 2 and gets entry 1. If
    // all entries are above the device, it gets the lowest one. Only an empty list gives -1.
    return m_Entries.empty() ? -1 : std::max(0, s32(above - m_Entries.begin()) - 1);
}

CPlugShader* CPlugMaterial::Load(SEntry& entry, bool night)
{
    SVariant& variant = night && entry.Night.Fid && entry.Night.Fid != entry.Day.Fid ? entry.Night : entry.Day;
    // IsBroken remembers a failed load, so that a missing or bad file is not tried again on each
    // call.
    if (!variant.Shader && variant.Fid && !variant.IsBroken) {
        // The custom part only changes shaders that come from a base. A material with its own
        // entries loads them unchanged.
        variant.Shader = CPlugMaterialCustom::LoadShader(*variant.Fid, m_Base ? m_Custom.Get() : nullptr);
        variant.IsBroken = !variant.Shader;
    }
    return variant.Shader.Get();
}

CPlugShader* CPlugMaterial::GetShader()
{
    const s32 index = GetEntryIndexForDevice();
    return index < 0 ? nullptr : Load(m_Entries[size_t(index)], m_UsesNightVariants);
}

// Loads both variants of each entry, not just those for this device, so it can be slow. It also
// works out State.NeedsVertexTextures anew.
std::vector<CPlugShader*> CPlugMaterial::GetAllShaders()
{
    std::vector<CPlugShader*> shaders;
    State.NeedsVertexTextures = false;
    for (SEntry& entry : m_Entries)
        for (bool night : { false, true })
            if (CPlugShader* shader = Load(entry, night)) {
                shaders.push_back(shader);
                if (CPlugShader* deferred = shader->GetCustomShader(CPlugShader::kTech3DeferredWrite))
                    shaders.push_back(deferred);
                const CPlugFileGPU* program = shader->GetVertexProgram();
                if (program && !program->Compiled.SamplerDecls.empty()) State.NeedsVertexTextures = true;
            }
    return shaders;
}

u32 CPlugMaterial::GetVertexRequirements()
{
    // The union of all needs, so that a visual prepared with it suits whichever entry or variant
    // is drawn.
    u32 format = 0;
    for (const CPlugShader* shader : GetAllShaders()) format |= shader->GetVertexRequirements();
    return format;
}

u32 CPlugMaterial::GetMaxTexCoordCount()
{
    u32 count = 0;
    for (const CPlugShader* shader : GetAllShaders()) count = std::max(count, shader->GetTexCoordCount());
    return count;
}

void CPlugMaterial::SFlags::ApplyToTree(CPlugTree& tree) const
{
    tree.Flags.IsVisible = IsVisible;
    tree.Flags.IsShadowCaster = IsShadowCaster;
}

void CPlugMaterial::SFlags::ApplyToVisual(CPlugVisual& visual, u32 vertexRequirements) const
{
    // The flag only says that the material decides. The value comes from the shaders, so this can
    // also turn vertex colors off.
    if (SetsUseVertexColor) visual.SetUseVertexColor(vertexRequirements & VertexFormatBit(EPlugVertexUsage::Color0));
    if (SetsUseVertexNormal) visual.SetUseVertexNormal(vertexRequirements & VertexFormatBit(EPlugVertexUsage::Normal));
}

void CPlugMaterial::ApplyToVisual(CPlugVisual& visual)
{
    // The check comes first because GetVertexRequirements loads all shaders, which is wasted if
    // neither flag is set.
    if (Flags.SetsUseVertexColor || Flags.SetsUseVertexNormal) Flags.ApplyToVisual(visual, GetVertexRequirements());
}

void CPlugMaterial::ApplyToTree(CPlugTree& tree)
{
    Flags.ApplyToTree(tree);
    if (tree.Visual) ApplyToVisual(*tree.Visual);
    if (MaterialFx) MaterialFx->ApplyToTree(tree);
}

// Takes over the flags of effects that only set flags, and removes these effects. Such effects are from before the
// material had flags itself.
void CPlugMaterial::MoveFlagsFromEffects()
{
    // Returns whether `fx` only set flags and can go, so it also serves as the predicate for the
    // list below. Flags that are not copied here, such as Inherited, keep the material's own
    // value.
    const auto moveFlags = [this](const CMwNodRef<CPlugMaterialFx>& fx) {
        const auto* const setter = NodAs<CPlugMaterialFxFlags>(fx.Get());
        if (!setter) return false;
        const SFlags& flags = setter->FxFlags;
        Flags.SurfaceId = flags.SurfaceId;
        Flags.Unnamed = flags.Unnamed;
        Flags.IsVisible = flags.IsVisible;
        Flags.IsShadowCaster = flags.IsShadowCaster;
        Flags.SetsUseVertexColor = flags.SetsUseVertexColor;
        Flags.SetsUseVertexNormal = flags.SetsUseVertexNormal;
        return true;
    };
    if (moveFlags(MaterialFx)) MaterialFx = {};
    if (auto* const list = NodAs<CPlugMaterialFxs>(MaterialFx.Get())) std::erase_if(list->MaterialFxs, moveFlags);
}

void CPlugMaterial::SetBaseMaterial(CPlugMaterial* base)
{
    // A base that is refused counts as none: the call still removes the present base, the entries
    // and the custom part. Bases are only one level deep.
    if (State.InlineShaders || base == this || (base && base->m_Base)) base = nullptr;
    m_Base = base;
    m_Entries.clear();
    if (!base) {
        SetCustom(nullptr);
        return;
    }
    if (!m_Custom) SetCustom(new CPlugMaterialCustom);
    m_Entries = base->m_Entries;
    // The copied entries may hold shaders that were loaded without this material's custom part.
    // Dropping them makes Load fetch them again with it.
    DropLoadedShaders();
}

void CPlugMaterial::DropLoadedShaders()
{
    for (SEntry& entry : m_Entries)
        for (SVariant* variant : { &entry.Day, &entry.Night })
            if (variant->Fid) *variant = { variant->Fid, nullptr };
}

bool CPlugMaterial::SetCustom(CPlugMaterialCustom* custom)
{
    // A custom part belongs to one material at a time. If another one owns it, nothing changes and
    // the caller has to deal with the false result.
    if (custom && custom->GetOwner() && custom->GetOwner() != this) return false;
    if (custom) custom->SetOwner(this);
    // Must come before the assignment, which may release the last reference to the old custom
    // part.
    if (m_Custom && m_Custom.Get() != custom && m_Custom->GetOwner() == this) m_Custom->SetOwner(nullptr);
    m_Custom = custom;
    return true;
}

void CPlugMaterial::OnArchiveRead()
{
    // The archive has filled m_Custom without setting an owner. If two materials share one custom
    // part, the first to get here keeps it and the other goes without.
    if (!SetCustom(m_Custom.Get())) m_Custom = {};
    if (m_Base) {
        Flags.Inherited = m_Base->Flags.Inherited;
        State.NeedsVertexTextures = m_Base->State.NeedsVertexTextures;
        // A file with a base holds no shaders: SetBaseMaterial takes them from the base. It refuses a base that has a
        // base itself, but this one may have got one since the file was saved. So the base is without its own base
        // during the call.
        const CMwNodRef<CPlugMaterial> base = m_Base;
        const CPlugMaterial* last = base.Get();
        // If A has the base B and B has the base A, the walk from A starts at B and stops at A,
        // whose m_Base is still set, so this is a circle. The limit of 100 ends circles that do
        // not pass through this material.
        for (u32 left = 100; left > 0 && last != this && last->m_Base; --left) last = last->m_Base.Get();
        const bool isCircle(last->m_Base); // the chain of bases leads back to this material, or is too long
        // In a circle the base keeps its own base, so SetBaseMaterial refuses it and this material
        // ends up without a base.
        CMwNodRef<CPlugMaterial> ofBase = isCircle ? nullptr : std::exchange(base->m_Base, {});
        SetBaseMaterial(base.Get());
        if (ofBase) base->m_Base = ofBase;
    }
    MoveFlagsFromEffects();
    for (SEntry& entry : m_Entries)
        if (entry.Level.Major == 3) entry.Level.Minor = 0;
}

void CPlugMaterial::CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                                        std::vector<SFidDependency>& files)
{
    const auto differs = [](const SEntry& entry) { return entry.Day.Fid && entry.Day.Fid != entry.Night.Fid; };
    // The material depends on "IsNight" only if day and night differ in some entry. Otherwise a
    // change of that value need not affect it.
    if (std::ranges::any_of(m_Entries, differs)) {
        const CSystemFidParameters::SParam_Id isNight(CMwId("IsNight"), source.GetIdParamValue(CMwId("IsNight")));
        used.SetParam(isNight);
        m_UsesNightVariants = isNight.Value != 0;
    }
    // Loads the shader for this device, so that the loop below finds its file. This must come
    // after m_UsesNightVariants is set, which decides the variant.
    GetShader();

    const CSystemFidParameters asked = m_Custom ? m_Custom->GetParameters() : CSystemFidParameters();
    for (const SEntry& entry : m_Entries)
        for (const SVariant* variant : { &entry.Day, &entry.Night }) {
            // The file of the loaded shader can differ from the file that the entry names. In that
            // case both are recorded.
            CSystemFid* loaded = variant->Shader ? variant->Shader->Fid : nullptr;
            if (loaded) {
                files.push_back({ loaded });
                RecordSkipIdsFromProgramParams<SPlugGpuParamSkipSampler>(loaded->Parameters, asked, used);
            }
            if (variant->Fid && variant->Fid.Get() != loaded) files.push_back({ variant->Fid, true });
        }
    if (!m_Custom) return;
    for (const auto& bitmap : m_Custom->Bitmaps)
        if (bitmap.Fid) files.push_back({ bitmap.Fid, true });
}
