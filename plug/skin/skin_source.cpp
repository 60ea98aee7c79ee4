/*
 * Finds the skin's own file or folder for an entry in the one place that the source was made from,
 * and decides which names are allowed.
 */
#include "plug/skin/skin_source.h"

#include "system/packs/shown_content.h"
#include "system/paths.h"
#include "system/wanted_file.h"

#include <algorithm>

CSystemFid* CPlugSkinSource::FindFile(std::string_view names, u32 classId) const
{
    // Without a pack manager, shared content gives null further down, since the other two pointers
    // are null then.
    if (m_Content && CSystemPackManager::s_Instance)
        return FindFidToShow(*CSystemPackManager::s_Instance, *m_Content, names, classId);
    const SSystemWantedFile wanted(names, classId);
    if (m_Folder) return wanted.FindByPathAndClass(*m_Folder);
    return m_File && wanted.AcceptsSingleFile(m_File->GetContentClassId()) ? m_File : nullptr;
}

CSystemFids* CPlugSkinSource::FindFolder(std::string_view name) const
{
    if (name.starts_with('*')) name.remove_prefix(1);
    if (name.ends_with('\\')) name.remove_suffix(1);
    // By now "*Noise\" has become "Noise". A list of alternatives with ';' does not name a folder.
    if (name.empty() || name.find(';') != name.npos) return nullptr;
    if (m_Content && CSystemPackManager::s_Instance)
        return CSystemPackManager::s_Instance->ResolveFolderInPack(m_Content, name, nullptr);
    return m_Folder ? m_Folder->GetFolderByPath(Widen(name)) : nullptr;
}

bool CPlugSkinSource::AreNamesInside(std::string_view names)
{
    return names == "." || std::ranges::all_of(SSystemWantedFile(names).Names, LeadsDown);
}
