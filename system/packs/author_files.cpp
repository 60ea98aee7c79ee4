#include "system/packs/author_files.h"

#include "platform/text.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

CSystemPackDesc* CAuthorFiles::Find(const SSystemStdFolders& folders, std::u16string_view name, EUse use)
{
    if (!s_Current || s_Current->m_Use != use) return nullptr;
    if (!s_Current->m_AreTold) return s_Current->FindOnDisk(folders, name);
    const auto& told = s_Current->m_Contents;
    const auto found = std::ranges::find_if(
        told, [&](const auto& content) { return content->Url.empty() && EqualsNoCase(content->Name, name); });
    return found == told.end() ? nullptr : found->Get();
}

CSystemPackDesc* CAuthorFiles::FindOnDisk(const SSystemStdFolders& folders, std::u16string_view name) const
{
    CSystemFid* const file = folders.IsSharedName(name) ? folders.FindFid(folders.kRoots, name) : nullptr;
    if (!file || !file->Exists()) return nullptr;
    if (m_File && file->IsInContainer() != m_File->IsInContainer()) return nullptr;
    if (m_File && file->IsInContainer() && &file->GetFidOnDisk() != &m_File->GetFidOnDisk()) return nullptr;
    CSystemPackDesc& content = CSystemPackManager::s_Instance->GetPackDescForFid(*file);
    return content.Url.empty() ? &content : nullptr; // what came by a link is another's
}
