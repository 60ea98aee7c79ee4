/*
 * Reads, writes and applies the list of files and folders that a skin may replace. The present
 * format of chunk 0x004 and of the header goes through ArchiveSkin, while ReadOldEntries serves
 * the read-only chunks. The four Customizable lists are parallel: an index means the same entry in
 * each, so AddEntry and ClearEntries change them together. Applying looks up every default in a
 * CPlugSkinSource, gathers what it finds in a CSystemFidParameters and keeps that in effect with a
 * CPush on m_Applied until Unapply pops it.
 */
#include "plug/skin/game_skin.h"

#include "core/chunk_rows.h"
#include "core/class_registry.h"
#include "core/log.h"
#include "core/text/i18n.h"
#include "plug/engine.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_gen.h"
#include "system/engine.h"
#include "system/packs/pack_desc.h"
#include "system/paths.h"

constexpr u32 kOwnClassIds = 0; // tells ReadOldEntries that each entry has a class id of its own

// clang-format off
MW_CLASS_TABLE(CPlugGameSkin) = {
    .ClassId = 0x090F4000,
    .Factory = MwNew<CPlugGameSkin>,
    .Members = {
        FIELD(DirName),
        FIELD(DirNameAlt),
        FIELD(PainterTextureName),
        FIELD(PainterSceneId),
        FIELD(CustomizableFids, .Access = kRead),
        FIELD(CustomizableNames, .Access = kRead),
        FIELD(CustomizableClassIds, .Access = kRead),
        FIELD(CustomizableMipMaps, .Access = kRead),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ClearEntries(); it.ReadOldEntries(archive, ClassIdOf<CPlugFileImg>))},
        {0x001, kReadOnly, RUNS(it.ReadOldEntries(archive, ClassIdOf<CPlugFileSnd>))},
        {0x002, kReadOnly, [](Self& skin, CClassicArchive& archive) {
            // Chunk 0x002 starts the lists afresh, as 0x000 does. Chunk 0x001 does not clear them,
            // so its sounds follow the images that 0x000 has read.
            DoFields(archive, skin.DirName);
            skin.ClearEntries();
            skin.ReadOldEntries(archive, kOwnClassIds);
        }},
        {0x003, kSaved, STORES(it.PainterTextureName, it.PainterSceneId)},
        {0x004, kSaved, RUNS(it.ArchiveSkin(archive, kReferences))},
    },
    .HeaderChunks = {
        {0x000, kSaved, RUNS(it.ArchiveSkin(archive, kPaths))},
    },
};
// clang-format on

namespace {

// Reads or writes the path of a file or folder, as seen from the data folder. A file or folder that lies elsewhere is
// neither written nor found.
void DoPath(CClassicArchive& archive, CMwNodRef<CMwNod>& fileOrFolder)
{
    CSystemFids* const data = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetDataFolder() : nullptr;
    const auto* const file = dynamic_cast<const CSystemFid*>(fileOrFolder.Get());
    const auto* const folder = dynamic_cast<const CSystemFids*>(fileOrFolder.Get());
    CFastStringInt path;
    const bool isBelow = data && (file ? file->GetMaster().GetRelativePath(*data, &path)
                                       : folder && folder->GetDirNameRelativeTo(*data, &path));
    if (!isBelow) path.clear();
    archive.DoStringInt(&path);
    // The string has been consumed by now even if it is of no use, so the next field is read from
    // the right place. A path that leads out of the data folder leaves the entry null.
    if (archive.IsWriting || !data || path.empty() || !LeadsDown(path)) return;
    if (IsFolderPath(path))
        fileOrFolder = &data->GetOrCreateFolderByPath(path);
    else
        fileOrFolder = data->GetOrCreateFidByPath(path);
}

// Stores a flag and then either a file reference or, for a folder, its path. A null entry counts
// as a file, so it is stored as a null reference.
void DoReference(CClassicArchive& archive, CMwNodRef<CMwNod>& fileOrFolder)
{
    CMwNodRef<CSystemFid> file = dynamic_cast<CSystemFid*>(fileOrFolder.Get());
    bool isFile = file || !fileOrFolder;
    archive.DoBool(&isFile);
    if (!isFile) return DoPath(archive, fileOrFolder);
    archive.DoFid(&file);
    fileOrFolder = file.Get();
}

} // namespace

void CPlugGameSkin::AddEntry(CMwNod* fileOrFolder, CFastString name, u32 classId, bool needsMipMaps)
{
    // The entry stays when a name leads out of the skin, but without a default it has no effect in
    // ApplyToFolderObject. The check must come before the next line, which moves the name away.
    CustomizableFids.push_back(CPlugSkinSource::AreNamesInside(name) ? fileOrFolder : nullptr);
    CustomizableNames.push_back(std::move(name));
    CustomizableClassIds.push_back(classId);
    CustomizableMipMaps.push_back(needsMipMaps);
}

void CPlugGameSkin::ClearEntries()
{
    CustomizableFids.clear();
    CustomizableNames.clear();
    CustomizableClassIds.clear();
    CustomizableMipMaps.clear();
}

void CPlugGameSkin::ReadOldEntries(CClassicArchive& archive, u32 classIdOfAll)
{
    const u32 count = ReadField<u32>(archive);
    // The archive has a third count only with kOwnClassIds. The && keeps it from being read
    // otherwise, which would swallow the start of the first entry.
    if (ReadField<u32>(archive) != count || (classIdOfAll == kOwnClassIds && ReadField<u32>(archive) != count))
        archive.ThrowCorrupted("The lists of a skin have different lengths");
    if (count > 0xFF) archive.ThrowCorrupted("A skin has more than 255 entries");
    for (u32 i = 0; i < count; ++i) {
        CMwNodRef<CSystemFid> file;
        archive.DoFid(&file);
        const CFastString name = ReadField<CFastString>(archive);
        u32 classId = classIdOfAll;
        if (classIdOfAll == kOwnClassIds) archive.DoNat32Hex(&classId);
        AddEntry(file.Get(), name, classId);
    }
}

// Handles each entry in the order class id, names, default, mipmap flag. Defaults are paths in the
// header and before version 3, and references otherwise.
void CPlugGameSkin::ArchiveEntries(CClassicArchive& archive, EForm form, u8 version)
{
    // For 256 entries the cast gives 0, which differs from the real size, so the next line catches
    // any size that a byte cannot hold.
    u8 count = u8(CustomizableNames.size());
    if (archive.IsWriting && count != CustomizableNames.size()) {
        Log("[Archive] A skin has more than 255 entries: not saved.");
        archive.HasWriteFailed = true;
        return;
    }
    archive.DoNat8(&count);
    if (!archive.IsWriting) ClearEntries();
    for (u32 i = 0; i < count; ++i) {
        if (!archive.IsWriting) AddEntry(nullptr, "", 0);
        archive.DoNat32Hex(&CustomizableClassIds[i]);
        archive.DoString(&CustomizableNames[i]);
        (form == kReferences && version >= 3 ? DoReference : DoPath)(archive, CustomizableFids[i]);
        bool hasMipMaps = CustomizableMipMaps[i];
        if (version >= 2) archive.DoBool(&hasMipMaps);
        CustomizableMipMaps[i] = hasMipMaps;
        // While reading, AddEntry saw only a blank name, so the real name has to be checked here.
        if (!CPlugSkinSource::AreNamesInside(CustomizableNames[i])) CustomizableFids[i] = nullptr;
    }
}

// Each version added something: 1 the painter names, 2 the mipmap flags, 3 references, 4
// DirNameAlt. A new field needs a higher kVersion and a test of `version`, or older files would be
// read out of step.
void CPlugGameSkin::ArchiveSkin(CClassicArchive& archive, EForm form)
{
    constexpr u8 kVersion = 4;
    u8 version = kVersion;
    archive.DoNat8(&version);
    // The layout of a newer version is unknown, so nothing after the version byte is read.
    // LoadFromHeader turns HasStoppedInChunk into null.
    if (version > kVersion) {
        archive.HoldsMoreThanRead = archive.HasStoppedInChunk = true;
        return;
    }
    DoFields(archive, DirName);
    if (version >= 1) DoFields(archive, PainterTextureName, PainterSceneId);
    ArchiveEntries(archive, form, version);
    if (version >= 4) DoFields(archive, DirNameAlt);
    if (archive.IsWriting) return;

    // If the only entry of a skin is neither a folder nor "Icon", the skin may consist of a single file of any name. A
    // '*' in front of the entry says so.
    if (CustomizableNames.size() == 1) {
        CFastString& name = CustomizableNames[0];
        if (!name.empty() && !name.ends_with('\\') && name != "Icon" && name[0] != '*') name.insert(0, "*");
    }
    // The data is read to its end first and then dropped. HoldsMoreThanRead records that the
    // object now has less than its file; saving such a skin fails.
    if (CPlugEngine::s_IsDedicatedServer) {
        ClearEntries();
        DirName = DirNameAlt = PainterTextureName = PainterSceneId = "";
        archive.HoldsMoreThanRead = true;
    }
}

void CPlugGameSkin::ArchiveHeader(CMwNodRef<CPlugGameSkin>& holder, CClassicArchive& archive)
{
    if (!holder) holder = new CPlugGameSkin;
    holder->ArchiveSkin(archive, kPaths);
}

CMwNodRef<CPlugGameSkin> CPlugGameSkin::LoadFromHeader(CSystemFid& fid)
try {
    const std::unique_ptr<CClassicBufferMemory> chunk = fid.OpenHeaderChunk(ClassInfo.ClassId);
    if (!chunk) return {};
    CClassicArchive archive(*chunk, CClassicArchive::Reads);
    CMwNodRef<CPlugGameSkin> skin;
    ArchiveHeader(skin, archive);
    return archive.HasStoppedInChunk ? nullptr : skin;
} catch (const CClassicBufferException&) {
    return {};
}

// A file is replaced through its master, a folder directly. Entries with a null default, or for
// which the source has nothing, add no parameter and so leave in place what an earlier source has
// set.
void CPlugGameSkin::ApplyToFolderObject(CSystemFidParameters& parameters, CPlugSkinSource source) const
{
    for (size_t i = 0; i < CustomizableFids.size(); ++i) {
        if (auto* const file = dynamic_cast<CSystemFid*>(CustomizableFids[i].Get())) {
            if (CSystemFid* own = source.FindFile(CustomizableNames[i], CustomizableClassIds[i]))
                parameters.SetParam(CSystemFidParameters::SParam_Fid(file->GetMaster(), own));
        } else if (CMwNod* const folder = CustomizableFids[i].Get()) {
            if (CSystemFids* own = source.FindFolder(CustomizableNames[i]))
                parameters.SetParam(CSystemFidParameters::SParam_Fids(*folder, own));
        }
    }
}

void CPlugGameSkin::ApplyToFolders(std::span<const CPlugSkinSource> sources)
{
    CSystemFidParameters parameters;
    for (const CPlugSkinSource& source : sources) ApplyToFolderObject(parameters, source);
    // One push holds the results of all sources, so a single Unapply undoes them together.
    Push(parameters);
}

void CPlugGameSkin::ApplyToFolder(CPlugSkinSource source, const CPlugGameSkin* otherSkin, CPlugSkinSource otherSource)
{
    CSystemFidParameters parameters;
    if (otherSkin) otherSkin->ApplyToFolderObject(parameters, otherSource);
    ApplyToFolderObject(parameters, source);
    Push(parameters);
}

void CPlugGameSkin::Push(const CSystemFidParameters& parameters)
{
    m_Applied.push_back(std::make_unique<CSystemFidParameters::CPush>(parameters));
}

void CPlugGameSkin::Unapply()
{
    if (IsApplied()) m_Applied.pop_back();
}

s32 CPlugGameSkin::FindIconIndex() const
{
    for (u32 i = 0; i < CustomizableNames.size(); ++i)
        if ((EqualsNoCase(CustomizableNames[i], "Icon") || EqualsNoCase(CustomizableNames[i], "*Icon")) &&
            IsClassIdKindOf(CustomizableClassIds[i], ClassIdOf<CPlugFileImg>))
            return s32(i);
    return -1;
}

CMwNodRef<CPlugBitmap> CPlugGameSkin::CreateIconBitmap(CPlugSkinSource source) const
{
    const s32 entry = FindIconIndex();
    CMwNodRef<CPlugFileImg> image;
    // The source is asked only if the entry has a default file. Otherwise the bitmap gets a
    // CPlugFileGen, even if the source holds an icon.
    if (auto* const fallback = entry < 0 ? nullptr : dynamic_cast<CSystemFid*>(CustomizableFids[u32(entry)].Get())) {
        CSystemFid* const own = source.FindFile(CustomizableNames[u32(entry)], ClassIdOf<CPlugFileImg>);
        image = LoadNodRefFromFid<CPlugFileImg>(own ? *own : *fallback);
    }
    if (!image) image = new CPlugFileGen;
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->DisableRepeatAndMips();
    bitmap->SetImage(image);
    return bitmap;
}

// Removes the extensions of a pack, such as ".Skin.Pack.Kvz". Removes only the last extension of any other file,
// because its name may hold a dot: "GT-1.2.zip".
static CFastStringInt StripKind(CFastStringInt path, bool isPack)
{
    if (isPack) path = PathStripExtensions(path, ".Skin.Pack.Kvz");
    // After the pack extensions are gone, "GT-1.2" must keep its dot; another removal would leave
    // "GT-1". A ".pak" still has its extension at this point.
    if (!isPack || StringIntEndsWithNoCase(path, ".pak")) PathRemoveLastExtension(path);
    return path;
}

CFastStringInt CPlugGameSkin::MakeSkinRelativeName(std::u16string_view name) const
{
    if (name.starts_with(u'|')) name = CClassicI18n::s_Instance.Translate(name);
    CFastStringInt rest;
    const auto liesIn = [&](const CFastString& folder) {
        return PathMakeRelative(name, u"Skins\\" + PathCanonical(Widen(folder), true), &rest);
    };
    // An empty DirName accepts what lies anywhere below "Skins\". An empty DirNameAlt must not, or
    // the skins of other objects would get a name too.
    if (!liesIn(DirName) && (DirNameAlt.empty() || !liesIn(DirNameAlt))) return {};
    const bool isPack = StringIntEndsWithNoCase(rest, ".Pack.Kvz") || StringIntEndsWithNoCase(rest, ".pak");
    return StripKind(rest, isPack) + (isPack ? u"*" : u"");
}

CFastStringInt CPlugGameSkin::GetSkinName(const CSystemPackDesc* skin) const
{
    return skin ? MakeSkinRelativeName(u"|SkinName|" + skin->Name) : CFastStringInt();
}
