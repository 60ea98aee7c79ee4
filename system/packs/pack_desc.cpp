#include "system/packs/pack_desc.h"

#include "core/class_registry.h"
#include "core/text/encode.h"
#include "core/text/format.h"
#include "platform/file_times.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/fid_container.h"
#include "system/file_operations.h"
#include "system/packs/pack_manager.h"
#include "system/packs/sharing.h"
#include "system/paths.h"

MW_CLASS_TABLE(CSystemPackDesc) = {
    .ClassId = 0x0B015000,
    .Members = {
        FIELD(Name, .Access = kRead),
        VALUE(CFastString, Checksum, .Access = kRead, GET(GetChecksumText)),
        VALUE(CFastStringInt, FileName, .Access = kRead, GET(GetFileName)),
        VALUE(CFastString, Size, .Access = kRead, GET(GetSizeText)),
        VALUE(CFastStringInt, LocatorFileName, .Access = kRead, GET(GetLocatorFileName)),
        FIELD(Url, .Access = kRead),
        FIELD(AutoUpdate, .Access = kRead),
    },
};

CSystemPackDesc::CSystemPackDesc(const SSha256& checksum, std::u16string_view name, CSystemFid* fid,
                                 const SPackedDateTime* lastUse)
    : Name(PathSanitize(name, kPathSeparators | kPathDrive | kPathQuestion | kPathLong)), Checksum(checksum)
{
    SetFid(fid);
    if (lastUse)
        LastUse = *lastUse;
    else if (u64 time = 0; fid && GetFileLastWriteTime(fid->GetFullFileName(), &time))
        // The server of the file may have given it a date in the future.
        PackedTimeFromFileTime(LastUse, std::min(time, CurrentFileTime()));
}

void CSystemPackDesc::SetFid(CSystemFid* fid)
{
    if (fid == GetFid()) return;
    m_LoadedArchive = nullptr;
    m_Fid.SetNod(fid);
    if (m_Manager) m_Manager->Index(*this);
    Folder = m_Fid ? m_Fid->Folder : nullptr;
    m_FileTime = fid ? GetFileChangeTime(fid->GetFullFileName()) : 0;
}

void CSystemPackDesc::OnFidEnds(CMwNod*)
{
    m_LoadedArchive = nullptr;
    if (m_Manager) m_Manager->Index(*this);
}

void CSystemPackDesc::MarkCacheIndexOutdated()
{
    if (m_Manager) m_Manager->IsChanged = true;
}

void CSystemPackDesc::MarkUsed()
{
    SetPackedTimeUtcNow(LastUse);
    MarkCacheIndexOutdated();
}

void CSystemPackDesc::SetName(CFastStringInt name)
{
    Name = std::move(name);
    if (m_Manager) m_Manager->Index(*this);
}

void CSystemPackDesc::SetChecksum(const SSha256& checksum)
{
    WasReferredToByChecksum &= checksum == Checksum;
    Checksum = checksum;
    if (m_Manager) m_Manager->Index(*this);
    MarkCacheIndexOutdated();
}

const SSha256& CSystemPackDesc::GetOrComputeChecksum()
{
    if (Checksum == kInContainer) RecomputeChecksum();
    return Checksum;
}

bool CSystemPackDesc::HasFileChanged() const
{
    if (!m_Fid || Checksum == kAdImage || Checksum == kInContainer || IsLightMapName(m_Fid->FileName)) return false;
    // The file may come from another archive by now, which only its checksum shows.
    if (m_Fid->HasBytesElsewhere()) return ComputeFidChecksum(*m_Fid) != Checksum;
    const u64 time = GetFileChangeTime(m_Fid->GetFullFileName());
    return time != ~0ull && time != m_FileTime;
}

// Tells whether the loaded object of a file can make way for a new version: a picture or a sound that is seen or heard
// by itself. Pictures of models must stay, because models refer to them by their files. WAV files must stay, because
// they are read while they play.
static bool IsMedium(CSystemFid& fid)
{
    const CMwNod* const nod = fid.Nod;
    return nod && nod->IsKindOf(ClassIdOf<CPlugFile>) && !nod->IsKindOf(ClassIdOf<CPlugFileWav>) &&
           GetSharingIgnoringLinks(fid) == ESharing::ByName;
}

void CSystemPackDesc::RecomputeChecksum()
{
    const SSha256 checksum = m_Fid ? ComputeFidChecksum(*m_Fid) : SSha256();
    if (checksum == SSha256()) return; // the file cannot be read, perhaps only for now
    m_FileTime = GetFileChangeTime(m_Fid->GetFullFileName());
    const bool isNew = Checksum != kInContainer && Checksum != checksum;
    if (isNew && (m_LoadedArchive || IsMedium(*m_Fid))) {
        // Forgets the objects with the old content, so that the next use loads the new one.
        m_LoadedArchive = nullptr;
        m_Fid->UnlinkNod();
    }
    SetChecksum(checksum);
}

bool CSystemPackDesc::CanTakeUrl() const
{
    if (!Folder || (m_Manager && m_Manager->IsInCacheFolder(*this))) return true;
    const CFastStringInt folder = Folder->GetFullDirName(true);
    return !folder.starts_with(u":data:") && (!folder.starts_with(u":user:") || LocatorFid);
}

bool CSystemPackDesc::SetUrl(CFastString url)
{
    if (!CanTakeUrl()) return false;
    NormalizeUrlString(url);
    MayUrlBeInPrivateNetwork &= url == Url;
    IsUrlForChecksum = false;
    Url = std::move(url);
    return true;
}

// Takes the address from a locator. Returns false if the address is empty, or if the file is one of the game's own:
// these must not be replaced, and locators also come in packs of strangers.
bool CSystemPackDesc::SetLocator(CSystemFid& locator, const CFastString& url)
{
    if (url.empty()) return false;
    LocatorFid = &locator;
    return SetUrl(url);
}

bool CSystemPackDesc::WriteLocator(const CFastString& url)
{
    const CFastStringInt name = m_Fid ? m_Fid->FileName : PathGetFileName(Name);
    CSystemFid* const locator = Folder ? Folder->GetOrCreateFidByPath(name + u".loc") : nullptr;
    if (!locator || !locator->WriteContent(url)) return false;
    LocatorFid = locator;
    return true;
}

void CSystemPackDesc::ClearLocator()
{
    if (LocatorFid && !LocatorFid->DeleteOnDisk(true)) return;
    LocatorFid = nullptr;
    Url.clear();
    AutoUpdate = false;
    IsValid = true; // without an address, there is nobody to ask whether the file is valid
    MarkCacheIndexOutdated();
}

CSystemFidContainer* CSystemPackDesc::GetLoadedArchive() const
{
    return dynamic_cast<CSystemFidContainer*>(m_LoadedArchive.Get());
}

// Renames the folder that holds the files of an archive's former version. Some of these files are still in the tree,
// because objects that were made of them hold them. Under the old name, they would pass for files of the new version,
// and so would all that was made of them.
static void SetFormerContentAside(CSystemFids& place, std::u16string_view name)
{
    CSystemFids* const former = place.GetFolderByPath(CFastStringInt(name) + u'\\', false);
    if (!former) return;
    former->DirName += u'?'; // paths with a question mark find nothing, so nobody finds the folder any more
    place.Sort();
}

CSystemPackDesc::SContent CSystemPackDesc::GetContainerFolder()
{
    if (!m_Fid) return {};
    if (!m_LoadedArchive) {
        const u32 classId = m_Fid->GetContentClassId();
        if (classId == 0xFFFFFFFF || !IsClassIdKindOf(classId, ClassIdOf<CPlugFileFidContainer>))
            return { .SingleFid = GetFid() };
        m_LoadedArchive = CSystemArchiveNod::LoadNodFromFid(*m_Fid);
    }
    CSystemFidContainer* const container = GetLoadedArchive();
    if (!container) {
        WasUnreadable = true;
        return {};
    }
    if (!container->GetRootFolder()) {
        const CFastStringInt path = u"PackDescContents\\" + PathGetFolder(m_Fid->GetFullFileName());
        CSystemFids& place = CSystemEngine::s_Instance->GetSharedFolder()->GetOrCreateFolderByPath(path);
        SetFormerContentAside(place, m_Fid->FileName);
        container->Install(&place, true);
    }
    return { .Folder = container->GetRootFolder() };
}

bool CSystemPackDesc::IsInUse()
{
    if (IsLocked) return true;
    if (!m_Fid) return m_Manager && m_Manager->HasPendingRequest(*this);
    const CSystemFidContainer* const container = GetLoadedArchive();
    const bool isLoaded = container ? container->IsContentInUse() : m_Fid->HasLoadedNod() || m_Fid->IsHeld();
    if (isLoaded) MarkUsed();
    return isLoaded;
}

CFastString CSystemPackDesc::GetSizeText() const { return Grouped(m_Fid ? u32(m_Fid->GetSize()) : 0); }

CFastString CSystemPackDesc::ChecksumToText(const SSha256& checksum)
{
    return BytesToHex({ reinterpret_cast<const char*>(checksum.data()), checksum.size() }, true);
}

SSha256 ChecksumFromText(std::string_view text)
{
    SSha256 checksum = {};
    if (text.starts_with("0x") || text.starts_with("0X")) text.remove_prefix(2);
    CFastString bytes;
    if (ParseHexBytes(text, &bytes) && bytes.size() == checksum.size())
        std::copy(bytes.begin(), bytes.end(), checksum.begin());
    return checksum;
}

SSha256 ComputeFidChecksum(const CSystemFid& fid)
{
    CSystemLoader* const loader = fid.GetLoader();
    if (loader && loader->Checksum != SSha256()) return loader->Checksum;
    SSha256 checksum = {};
    const std::unique_ptr<CClassicBuffer> file = fid.OpenForReading();
    if (!file || !Sha256OfStream(*file, &checksum)) return {};
    if (loader) loader->Checksum = checksum;
    return checksum;
}

SSha256 ComputeNodChecksum(CMwNod& nod)
{
    CClassicBufferMemory file;
    if (!CSystemArchiveNod::SaveNodToBuffer(file, nod)) return {};
    return ComputeSha256({ reinterpret_cast<const char*>(file.Bytes.data()), file.Bytes.size() });
}

bool IsLightMapName(std::u16string_view name) { return StringIntEndsWithNoCase(name, ".LightMap.zip"); }
