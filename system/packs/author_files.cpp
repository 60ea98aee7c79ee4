#include "system/packs/author_files.h"

#include "platform/text.h"
#include "system/archive_nod.h"
#include "system/packs/pack_manager.h"
#include "system/packs/sharing.h"

#include <algorithm>

// Finds a shared file without an address by its name. If there are several, returns the one with the checksum, or else
// the first.
static CSystemPackDesc* FindAmong(const CAuthorFiles::FContents& contents, const SSha256& checksum,
                                  std::u16string_view name)
{
    CSystemPackDesc* found = nullptr;
    for (const auto& content : contents)
        if (content->Url.empty() && EqualsNoCase(content->Name, name) &&
            (!found || content->GetOrComputeChecksum() == checksum))
            found = content.Get();
    return found;
}

static bool AreTogether(CSystemFid& a, CSystemFid& b)
{
    if (!a.HasBytesElsewhere() || !b.HasBytesElsewhere()) return a.HasBytesElsewhere() == b.HasBytesElsewhere();
    return &a.GetFidOnDisk() == &b.GetFidOnDisk();
}

static CSystemPackDesc* FindHere(const SSystemStdFolders& folders, std::u16string_view name, CSystemFid* user,
                                 CAuthorFiles::ESearchStep step)
{
    CSystemFid* const file = folders.CanBeNamedByOthers(name) ? folders.FindFid(folders.kRoots, name) : nullptr;
    if (!file || !file->Exists() || GetSharingIgnoringLinks(*file) != ESharing::ByName) return nullptr;
    // A map on the disk may use a file of a title. If a newer version of the title has changed that file, the checksum
    // in the map does not lead to it any more. In the step AfterChecksums, a name in a file on the disk may therefore
    // also lead to a file in a pack.
    const bool mayBeElsewhere = !user || (step == CAuthorFiles::AfterChecksums && !user->HasBytesElsewhere());
    if (!mayBeElsewhere && !AreTogether(*user, *file)) return nullptr;
    CSystemPackDesc& content = CSystemPackManager::s_Instance->GetPackDescForFid(*file);
    return content.Url.empty() ? &content : nullptr; // the reference has no address, so the file must not have one
}

// Returns the file that is being read, such as a macroblock, a film or a ghost, if it lies in a standard folder other
// than Config. Returns null for what players send to one another, because that is no file.
static CSystemFid* GetSharedFileBeingRead(const SSystemStdFolders& folders)
{
    const auto files = CSystemArchiveNod::GetLoadingFiles();
    CFastStringInt name;
    const bool isShared = !files.empty() && folders.GetFidRelativePath(*files.back(), folders.kRoots, &name) &&
                          folders.CanBeNamedByOthers(name);
    return isShared ? files.back() : nullptr;
}

CSystemPackDesc* CAuthorFiles::Find(const SSystemStdFolders& folders, const SSha256& checksum, std::u16string_view name,
                                    ESearchStep step)
{
    const CAuthorFiles* const files = s_Current;
    if (!files) {
        CSystemFid* const file = step == AfterChecksums ? GetSharedFileBeingRead(folders) : nullptr;
        return file ? FindHere(folders, name, file, step) : nullptr;
    }
    CSystemPackDesc* const known = FindAmong(files->m_Contents, checksum, name);
    if (files->m_AreFromHost) return step == BeforeChecksums ? known : nullptr;
    if (step == BeforeChecksums && files->m_IsFileByOwner)
        return known && known->GetOrComputeChecksum() == checksum ? known
                                                                  : FindHere(folders, name, files->m_File.Get(), step);
    if (step == BeforeChecksums) {
        // The file that has this name now may have changed since the reference was written. So it counts only if it
        // still has the checksum.
        CSystemPackDesc* const here = known ? FindHere(folders, name, files->m_File.Get(), AfterChecksums) : nullptr;
        return here && here->GetOrComputeChecksum() == checksum ? here : known;
    }
    return known ? known : FindHere(folders, name, files->m_File.Get(), step);
}

CAuthorFiles::FContents CAuthorFiles::GetFilesUsedByFileBeingRead()
{
    if (s_Current) return s_Current->m_Contents;
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    const auto files = CSystemArchiveNod::GetLoadingFiles();
    return packs && !files.empty() ? packs->FindFilesUsedBy(*files.back(), false) : FContents();
}
