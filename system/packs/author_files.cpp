#include "system/packs/author_files.h"

#include "platform/text.h"
#include "system/packs/pack_manager.h"
#include "system/packs/sharing.h"

#include <algorithm>

CSystemPackDesc* CAuthorFiles::Find(const SSystemStdFolders& folders, std::u16string_view name, EUse use)
{
    const CAuthorFiles* const files = s_Current;
    if (!files) return nullptr;
    if (use == BeforeChecksums)
        return files->m_AreTold     ? files->FindTold(name)
               : files->m_IsByOwner ? files->FindHere(folders, name, use)
                                    : nullptr;
    if (files->m_AreTold) return nullptr;
    CSystemPackDesc* const told = files->FindTold(name);
    return told ? told : files->FindHere(folders, name, use);
}

CSystemPackDesc* CAuthorFiles::FindTold(std::u16string_view name) const
{
    const auto found = std::ranges::find_if(
        m_Contents, [&](const auto& content) { return content->Url.empty() && EqualsNoCase(content->Name, name); });
    return found == m_Contents.end() ? nullptr : found->Get();
}

static bool AreTogether(CSystemFid& a, CSystemFid& b)
{
    if (!a.IsInContainer() || !b.IsInContainer()) return a.IsInContainer() == b.IsInContainer();
    return &a.GetFidOnDisk() == &b.GetFidOnDisk();
}

CSystemPackDesc* CAuthorFiles::FindHere(const SSystemStdFolders& folders, std::u16string_view name, EUse use) const
{
    CSystemFid* const file = folders.IsSharedName(name) ? folders.FindFid(folders.kRoots, name) : nullptr;
    if (!file || !file->Exists() || GetSharing(*file) != ESharing::ByName) return nullptr;
    // A map on the disk may have been made with an older version of a title, which now brings another file.
    const bool mayBeElsewhere = !m_File || (use == AfterChecksums && !m_File->IsInContainer());
    if (!mayBeElsewhere && !AreTogether(*m_File, *file)) return nullptr;
    CSystemPackDesc& content = CSystemPackManager::s_Instance->GetPackDescForFid(*file);
    return content.Url.empty() ? &content : nullptr; // what came by a link is another's
}
