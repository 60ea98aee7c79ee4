#include "system/packs/author_files.h"

#include "system/packs/pack_manager.h"

#include <utility>

const CAuthorFiles* CAuthorFiles::s_Current = nullptr;

CAuthorFiles::CAuthorFiles(CSystemFid* file) : m_File(file), m_Former(std::exchange(s_Current, this)) {}

CAuthorFiles::~CAuthorFiles() { s_Current = m_Former; }

static bool CameByLink(const CSystemFid& file) // from somebody else
{
    const CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    const CSystemPackDesc* const desc = packs ? packs->FindByFid(&file) : nullptr;
    return desc && !desc->Url.empty();
}

CSystemFid* CAuthorFiles::Find(const SSystemStdFolders& folders, std::u16string_view name)
{
    CSystemFid* const own = s_Current ? s_Current->m_File.Get() : nullptr;
    CSystemFid* const file = own && folders.IsSharedName(name) ? folders.FindFid(folders.kRoots, name) : nullptr;
    if (!file || !file->Exists() || file->IsInContainer() != own->IsInContainer()) return nullptr;
    const bool isHis = own->IsInContainer() ? &file->GetFidOnDisk() == &own->GetFidOnDisk() : !CameByLink(*file);
    return isHis ? file : nullptr;
}
