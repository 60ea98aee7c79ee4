/*
 * Ties a file's bytes, its entry in the tree and the object loaded from it together. Reads go to
 * the disk unless a loader is set, in which case the loader supplies the bytes and the write
 * functions refuse. A master file id owns the loader, the cached header and the list of incomplete
 * objects, and its aliases reach these through GetMaster. Changing the loader therefore drops the
 * header and detaches the objects of the master and its aliases. Links between a file id and its
 * object are plain pointers, so both ends are set and cleared together.
 */
#include "system/fid.h"

#include "core/budgeted_buffer.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/file.h"
#include "system/file_kinds.h"
#include "system/file_operations.h"
#include "system/paths.h"
#include "system/text_form.h"

#include <algorithm>

MW_CLASS_TABLE(CSystemFid) = {
    .ClassId = 0x0B008000,
    .Factory = MwNew<CSystemFid>,
    .Members = {
        NODE(Nod, CMwNod),
        FIELD(Text),
        FIELD(Compressed),
    },
};

MW_CLASS_TABLE(CSystemFidFile) = {
    .ClassId = 0x0B00A000,
    .Factory = MwNew<CSystemFidFile>,
    .Members = {
        VALUE(u32, ByteSize, .Access = kRead, GET(GetSizeInKiB)),
        VALUE(u32, ByteSizeEd, .Access = kRead, GET(GetSizeInKiB)),
        VALUE(bool, IsReadOnly, .Access = kRead, GET(GetIsReadOnly)),
        FIELD(FileName, SET(SetFileName)),
        VALUE(CFastStringInt, FullFileName, .Access = kRead, GET(GetFullName)),
        VALUE(CFastStringInt, ShortFileName, .Access = kRead, GET(GetFileNameWithoutExtension)),
        METHOD(CopyToFileRelative, "Copied", "Path"),
    },
};

MW_CLASS_TABLE(CSystemFidMemory) = {
    .ClassId = 0x0B00E000,
    .Factory = MwNew<CSystemFidMemory>,
};

// A header that was read. It is read again if the file's size or time has changed since.
struct CSystemFid::SHeader {
    u64 Size, Time;
    // Stays at this value if the file cannot be opened.
    u32 ClassId = 0xFFFFFFFF;
    SSystemHeaderChunks Chunks = {};
};

CSystemFid::CSystemFid(CFastStringInt fileName) : FileName(std::move(fileName)) {}

CSystemFid::~CSystemFid()
{
    UnlinkNod();
    // `Aliases` holds plain pointers, so an alias must take itself out. `Master` is a counted
    // reference that is released only after this body, so the master still exists here.
    if (Master) std::erase(Master->Aliases, this);
}

void CSystemFid::SetFileName(CFastStringInt name)
{
    FileName = PathCanonical(name);
    if (Folder) Folder->Sort();
}

CFastStringInt CSystemFid::GetFullFileName(bool withDriveName) const
{
    // The two parts are joined without a separator, so the folder's name has to end with one.
    // Without a folder, the result is the bare file name.
    return Folder ? Folder->GetFullDirName(withDriveName) + FileName : FileName;
}

bool CSystemFid::GetRelativePath(const CSystemFids& root, CFastStringInt* path) const
{
    if (!Folder || !Folder->GetDirNameRelativeTo(root, path)) return false;
    *path += FileName;
    return true;
}

bool CSystemFid::IsHeld() const
{
    // The folder holds one reference and each alias holds one through `Master`. With two aliases,
    // a count of 3 means that nobody else holds the file, and 4 that somebody does.
    return GetRefCount() > 1 + Aliases.size() || std::ranges::any_of(Aliases, &CSystemFid::IsHeld);
}

void CSystemFid::SetLoader(std::unique_ptr<CSystemLoader> loader)
{
    // Call this on the master, because GetLoader reads no other loader.
    m_Loader = std::move(loader);
    // GetHeader sees the same default status for any file with a loader, so it could not notice
    // the change by itself.
    m_Header = nullptr;
    UnlinkNod();
    for (CSystemFid* alias : Aliases) alias->UnlinkNod();
}

void CSystemFid::CoverLoader(std::unique_ptr<CSystemLoader> loader)
{
    // Must come before SetLoader, which would destroy the present loader. If there was none, null
    // is stored, and removing `loader` leads back to the disk.
    loader->Covered = std::move(m_Loader);
    SetLoader(std::move(loader));
}

void CSystemFid::RemoveLoader(const CSystemLoader* loader)
{
    // `loader` is only compared, never dereferenced. Removing the one in use changes the bytes, so
    // this goes through SetLoader, which also detaches the objects.
    if (m_Loader && m_Loader.get() == loader) return SetLoader(std::move(m_Loader->Covered));
    // A loader further down is cut out of the chain and the objects stay, because the bytes in use
    // are the same. If A covers B and B covers C, removing B leaves A covering C.
    for (CSystemLoader* each = m_Loader.get(); each; each = each->Covered.get())
        if (each->Covered && each->Covered.get() == loader) each->Covered = std::move(each->Covered->Covered);
}

CSystemFid& CSystemFid::GetFidOnDisk()
{
    // A container may itself lie in another one, so this repeats until a file has no loader or its
    // container is unknown.
    CSystemFid* const fidWithBytes = HasBytesElsewhere() ? GetLoader()->GetFidWithBytes() : nullptr;
    return fidWithBytes ? fidWithBytes->GetFidOnDisk() : GetMaster();
}

bool CSystemFid::Exists() const { return HasBytesElsewhere() || FileExists(GetMaster().GetFullFileName()); }

u64 CSystemFid::GetSize() const
{
    return HasBytesElsewhere() ? GetLoader()->GetSize() : GetFileSize64(GetMaster().GetFullFileName());
}

SResult CSystemFid::CanWrite()
{
    if (HasBytesElsewhere() || !Folder) return { u"The file is in an archive" };
    if (SResult folder = Folder->CreateOnDisk(); !folder) return folder;
    const CFastStringInt path = GetMaster().GetFullFileName();
    const CSystemEngine* const engine = CSystemEngine::s_Instance;
    // A read-only file is made writable only under this condition; elsewhere the attribute is
    // respected and the write refused.
    const bool mayChange = AllowWriteAnyDrive || (engine && engine->IsInUserFolders(*this));
    const bool isWritable = !GetReadOnlyAttribute(path) || (mayChange && SetReadOnly(path, false));
    return { isWritable ? u"" : u"The file is read-only" };
}

bool CSystemFid::DeleteOnDisk(bool evenReadOnly)
{
    return !HasBytesElsewhere() && DeleteFileForced(GetMaster().GetFullFileName(), evenReadOnly);
}

std::unique_ptr<CClassicBuffer> CSystemFid::OpenForReading() const
{
    if (!HasBytesElsewhere()) {
        auto file = std::make_unique<CSystemFile>(GetMaster().GetFullFileName(), CSystemFile::Reads);
        return file->IsOpen() ? std::move(file) : nullptr;
    }
    std::unique_ptr<CClassicBuffer> bytes = GetLoader()->Open();
    const std::span<CSystemFid* const> loading = CSystemArchiveNod::GetLoadingFiles();
    // While this file is being loaded, its share of the memory budget is kept with the file id
    // that is loading, which may be an alias. UnlinkNod releases it.
    if (bytes && !loading.empty() && &loading.back()->GetMaster() == &GetMaster())
        loading.back()->m_NodBudgetPart = CBudgetedBuffer::Find(*bytes);
    return bytes;
}

std::unique_ptr<CSystemFile> CSystemFid::OpenForWriting() const
{
    if (HasBytesElsewhere()) return nullptr;
    auto file = std::make_unique<CSystemFile>(GetMaster().GetFullFileName(), CSystemFile::Replaces);
    return file->IsOpen() ? std::move(file) : nullptr;
}

SResult CSystemFid::WriteContent(std::span<const u8> content, std::span<const u8> more)
{
    if (SResult result = CanWrite(); !result) return result;
    CSystemFile file(GetMaster().GetFullFileName(), CSystemFile::Replaces);
    file.WriteAll(content.data(), u32(content.size()));
    file.WriteAll(more.data(), u32(more.size()));
    return file.Close();
}

SResult CSystemFid::WriteContent(std::string_view text)
{
    return WriteContent({ reinterpret_cast<const u8*>(text.data()), text.size() });
}

bool CSystemFid::CopyContentTo(CSystemFid& target) const
{
    if (&target == this) return true;
    const std::unique_ptr<CClassicBuffer> from = OpenForReading();
    // The source is opened first, so an unreadable source leaves the target untouched.
    const std::unique_ptr<CSystemFile> to = from ? target.OpenForWriting() : nullptr;
    if (!to) return false;
    if (!to->CopyFrom(*from)) to->DiscardWrites();
    return bool(to->Close());
}

const CSystemFid::SHeader& CSystemFid::GetHeader()
{
    const SFileStatus status = HasBytesElsewhere() ? SFileStatus() : GetFileStatus(GetMaster().GetFullFileName());
    if (m_Header && m_Header->Size == status.Size && m_Header->Time == status.LastWriteTime) return *m_Header;
    // Stored even if the file then cannot be opened, so it is not tried again until its status or
    // loader changes. The returned reference lasts only until the header is replaced or dropped.
    m_Header = std::make_unique<SHeader>(SHeader{ status.Size, status.LastWriteTime });
    if (const auto file = OpenForReading())
        CSystemArchiveNod::ReadHeaderOnly(*file, &m_Header->ClassId, &m_Header->Chunks);
    return *m_Header;
}

u32 CSystemFid::GetContentClassId()
{
    // A loaded object gives the answer without any reading. Otherwise the file name decides
    // whether the header, the XML or the name itself tells the class.
    if (Nod) return Nod->GetClassId();
    CSystemFid& master = GetMaster();
    if (IsKvzFileName(master.FileName)) return master.GetHeader().ClassId;
    return IsTextFormName(master.FileName) ? ClassIdFromXml(master) : ClassIdFromFileName(master.FileName);
}

std::unique_ptr<CClassicBufferMemory> CSystemFid::OpenHeaderChunk(u32 chunkId)
{
    const SSystemHeaderChunks::SChunk* chunk = GetMaster().GetHeader().Chunks.Find(chunkId);
    if (!chunk) return nullptr;
    // A heavy chunk is not taken from the cached header but read from the file at its offset.
    if (!chunk->IsHeavy) return std::make_unique<CClassicBufferMemory>(chunk->Data);
    const auto file = OpenForReading();
    if (!file) return nullptr;
    file->SetPosition(chunk->FileOffset);
    std::vector<u8> data(chunk->Size);
    return file->ReadAll(data.data(), chunk->Size) ? std::make_unique<CClassicBufferMemory>(std::move(data)) : nullptr;
}

void CSystemFid::AttachNod(CMwNod& nod)
{
    // Lets an object clear the pointer of its file id without the core code knowing this class.
    CMwNod::s_UnlinkFromFid = [](CMwNod& destroyed) { destroyed.Fid->UnlinkNod(); };
    // Both former partners are released first. UnlinkNod also resets `Parameters`, so values set
    // before attaching can be lost; set them afterwards.
    if (nod.Fid) nod.Fid->UnlinkNod();
    if (Nod) UnlinkNod();
    Nod = &nod;
    nod.Fid = this;
}

void CSystemFid::UnlinkNod()
{
    if (CMwNod* nod = std::exchange(Nod, nullptr)) nod->Fid = nullptr;
    m_NodBudgetPart = nullptr;
    // The old parameters are destroyed last, because they may hold the last reference to this file.
    const CSystemFidParameters dropped = std::exchange(Parameters, CSystemFidParameters(true));
}

CMwNod* CSystemFid::GetNod(const CSystemFidParameters& parameters)
{
    const auto gives = [&](CSystemFid& fid) {
        return fid.Nod && fid.Parameters.IsEquivalentTo(parameters, fid.Nod->GetClassId());
    };
    // Each file id is compared with its own parameters, so one file can have several objects, and
    // only a matching one is returned.
    if (gives(GetMaster())) return GetMaster().Nod;
    const auto alias = std::ranges::find_if(GetMaster().Aliases, [&](CSystemFid* fid) { return gives(*fid); });
    return alias == GetMaster().Aliases.end() ? nullptr : (*alias)->Nod;
}

bool CSystemFid::HasLoadedNod() const { return Nod || std::ranges::any_of(Aliases, &CSystemFid::HasLoadedNod); }

void CSystemFid::MarkIncomplete(CMwNod& nod)
{
    if (HoldsMoreThan(nod)) return;
    auto& nods = GetMaster().m_IncompleteNods;
    // Links that have become empty are dropped at each addition, so the list does not keep
    // growing.
    std::erase_if(nods, [](const auto& each) { return !each; });
    nods.emplace_back(&nod);
}

bool CSystemFid::HoldsMoreThan(const CMwNod& nod) const
{
    return std::ranges::any_of(GetMaster().m_IncompleteNods, [&](const auto& each) { return each.Nod() == &nod; });
}

CSystemFid& CSystemFid::GetOrCreateUnusedFid()
{
    CSystemFid& master = GetMaster();
    if (!master.Nod) return master;
    for (CSystemFid* alias : master.Aliases)
        if (!alias->Nod) return *alias;
    // The counter is shared by all files, so alias names do not repeat: "Box.kvz?0", then perhaps
    // "Map.kvz?1". Windows allows no '?' in file names, so none can clash with a file on the disk
    // there.
    static u32 s_Count = 0;
    CSystemFid& alias = master.Folder->AddFid(master.FileName + u'?' + Widen(std::to_string(s_Count++)));
    // The alias keeps its master alive, while the master only points back; the destructor removes
    // that pointer.
    alias.Master = &master;
    master.Aliases.push_back(&alias);
    return alias;
}

bool CSystemFidFile::CopyToFileRelative(const CFastStringInt& path)
{
    CSystemFid* const target = Folder && LeadsDown(path) ? Folder->GetOrCreateFidByPath(path) : nullptr;
    // CanWrite must come first, because it creates the folder and clears the read-only attribute,
    // which OpenForWriting does not do.
    return target && target->CanWrite() && CopyContentTo(*target);
}

// Rounds down: 2560 bytes give 2, and 1023 bytes give 0.
u32 CSystemFidFile::GetSizeInKiB() const { return u32(GetSize() / 1024); }
bool CSystemFidFile::GetIsReadOnly() const { return HasBytesElsewhere() || GetReadOnlyAttribute(GetFullFileName()); }
CFastStringInt CSystemFidFile::GetFileNameWithoutExtension() const { return PathGetFileNameNoExt(FileName); }
