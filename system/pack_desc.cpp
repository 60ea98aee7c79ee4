/*
 * Describes one shared file by checksum, name and address, and follows the fid it lies in without
 * holding it. SetFid registers the desc as a dependant of the fid and moves Folder along;
 * OnDependencyReleased drops the pointer when the fid goes. The functions at the end get checksums
 * from text or file content and answer zeros on failure, which the rest of the code reads as not
 * known.
 */
#include "system/pack_desc.h"

#include "core/text/encode.h"
#include "core/text/format.h"
#include "system/file_operations.h"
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
    u64 time = 0;
    if (lastUse)
        LastUse = *lastUse;
    else if (fid && GetFileLastWriteTime(fid->GetFullFileName(), &time))
        PackedTimeFromFileTime(LastUse, time);
}

CSystemPackDesc::~CSystemPackDesc()
{
    if (m_Fid) m_Fid->RemoveDependant(this);
}

void CSystemPackDesc::OnDependencyReleased(CMwNod& released)
{
    // Folder stays as it was here, unlike after SetFid(nullptr), so the desc still tells where the
    // file belongs.
    if (&released == m_Fid) m_Fid = nullptr; // the file went, the content may come back
    CMwNod::OnDependencyReleased(released);
}

void CSystemPackDesc::SetFid(CSystemFid* fid)
{
    if (fid == m_Fid) return;
    if (m_Fid) m_Fid->RemoveDependant(this);
    m_Fid = fid;
    if (m_Fid) m_Fid->AddDependant(this);
    Folder = m_Fid ? m_Fid->Folder : nullptr;
}

void CSystemPackDesc::SetUrl(CFastString url)
{
    const CFastStringInt folder = Folder ? Folder->GetFullDirName(true) : CFastStringInt();
    // A refused address leaves Url untouched. Without a Folder the text is empty, neither test
    // matches and the address is taken.
    if (folder.starts_with(u":data:") || (folder.starts_with(u":user:") && !LocatorFid)) return;
    NormalizeUrlString(url);
    Url = std::move(url);
}

void CSystemPackDesc::ClearLocator()
{
    // If the locator cannot be deleted nothing is cleared, because the file would still tell the
    // old address.
    if (LocatorFid && !LocatorFid->DeleteOnDisk(true)) return;
    LocatorFid = nullptr;
    Url.clear();
    AutoUpdate = false;
}

// Besides the lock, a loaded object or a hold on the fid counts as use; TrimCache and
// RemovePackDesc then leave the desc's file or the desc alone.
bool CSystemPackDesc::IsInUse() const { return IsLocked || (m_Fid && (m_Fid->Nod || m_Fid->IsHeld())); }

CFastString CSystemPackDesc::GetSizeText() const
{
    return Grouped(m_Fid ? u32(GetFileSize64(m_Fid->GetFullFileName())) : 0);
}

CFastString CSystemPackDesc::ChecksumToText(const SSha256& checksum)
{
    return BytesToHex({ reinterpret_cast<const char*>(checksum.data()), checksum.size() }, true);
}

SSha256 ChecksumFromText(std::string_view text)
{
    SSha256 checksum = {};
    if (text.starts_with("0x") || text.starts_with("0X")) text.remove_prefix(2);
    CFastString bytes;
    // Exactly 32 bytes are needed, so 64 hex digits after the optional prefix; 62 digits give
    // zeros, not a partly filled checksum.
    if (ParseHexBytes(text, &bytes) && bytes.size() == checksum.size())
        std::copy(bytes.begin(), bytes.end(), checksum.begin());
    return checksum;
}

SSha256 ComputeFidChecksum(const CSystemFid& fid)
{
    SSha256 checksum = {};
    const std::unique_ptr<CClassicBuffer> file = fid.OpenForReading();
    if (!file || !Sha256OfStream(*file, &checksum)) return {};
    return checksum;
}
