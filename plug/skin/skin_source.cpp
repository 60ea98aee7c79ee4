#include "plug/skin/skin_source.h"

#include "core/class_registry.h"
#include "system/paths.h"

#include <algorithm>

static std::vector<CFastStringInt> SplitNames(std::string_view names)
{
    std::vector<CFastStringInt> list;
    for (const CFastString& name : Split(names.substr(names.starts_with('*')), ";", true)) list.push_back(Widen(name));
    return list;
}

CSystemFid* CPlugSkinSource::FindFile(std::string_view names, u32 classId) const
{
    if (m_File && (names.starts_with('*') || names == ".") && IsClassIdKindOf(m_File->GetContentClassId(), classId))
        return m_File;
    for (const CFastStringInt& name : SplitNames(names))
        if (CSystemFid* file = m_Folder ? m_Folder->FindFidByNameAndClass(name, classId) : nullptr) return file;
    return nullptr;
}

CSystemFids* CPlugSkinSource::FindFolder(std::string_view name) const
{
    const std::vector<CFastStringInt> names = SplitNames(name);
    return m_Folder && names.size() == 1 ? m_Folder->GetFolderByPath(names[0]) : nullptr;
}

bool CPlugSkinSource::AreNamesInside(std::string_view names)
{
    return names == "." || std::ranges::all_of(SplitNames(names), LeadsDown);
}
