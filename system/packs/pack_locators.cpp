#include "core/text/xml_tree.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>

CFastString ReadLocatorFile(const CSystemFid& locator)
{
    const std::unique_ptr<CClassicBuffer> file = locator.OpenForReading();
    CFastString url(file ? std::min<u32>(file->GetSize(), 0x10000) : 0, '\0');
    if (!file || !file->ReadAll(url.data(), u32(url.size()))) return {};
    RemoveControlChars(url);
    NormalizeUrlString(url);
    return url;
}

CSystemPackDesc& CSystemPackManager::GetPackDescForLocator(CSystemFid& locator)
{
    for (const auto& desc : PackDescs)
        if (desc->LocatorFid.Get() == &locator) return *desc;
    CFastStringInt name;
    m_StdFolders->GetFidRelativePath(locator, SSystemStdFolders::kRoots, &name);
    PathRemoveLastExtension(name);
    CSystemPackDesc& desc = FindOrCreatePackDesc({}, name, nullptr, nullptr, true);
    desc.Folder = locator.Folder;
    desc.LocatorFid = &locator;
    desc.SetLocator(locator, ReadLocatorFile(locator));
    desc.AutoUpdate = true;
    return desc;
}

bool CSystemPackManager::ReadLocatorList(CClassicBuffer& file, u64 listTime)
{
    CXmlTree document;
    if (!document.LoadFromBuffer(file) || !document.RootElement()) return false;
    if (document.RootElement()->ValueStr() != "locatorlist") return true;
    for (auto* locator = document.RootElement()->FirstChildElement("locator"); locator;
         locator = locator->NextSiblingElement("locator"))
        UpdateLocatorFromList(*locator, listTime);
    return true;
}

void CSystemPackManager::UpdateLocatorFromList(const TiXmlElement& locator, u64 listTime)
{
    CFastStringInt name = XmlReadElementTextInt(locator.FirstChildElement("name"));
    std::ranges::replace(name, u'/', u'\\');
    CFastString url = XmlReadElementText(locator.FirstChildElement("url"));
    NormalizeUrlString(url);
    SPackedDateTime date;
    u64 time = 0;
    if (!m_StdFolders->CanBeNamedByOthers(name) || url.empty() ||
        !ParsePackedTimeDmyHm(date, XmlReadElementText(locator.FirstChildElement("lastupdate"))) ||
        !PackedTimeToFileTime(date, &time))
        return;
    if (listTime != 0) time = std::min(time, listTime);

    CSystemFid* const fid = m_StdFolders->FindFid(SSystemStdFolders::kRoots, name + u".loc", true);
    u64 ownTime = 0;
    if (!fid || (GetFileLastWriteTime(fid->GetFullFileName(), &ownTime) && ownTime >= time)) return;
    const CSystemFid* const content = m_StdFolders->FindFid(SSystemStdFolders::kRoots, name);
    // A file that is here without a locator is the user's own, so it gets none.
    if (ownTime == 0 && content && content->Exists()) return;
    if (!fid->WriteContent(url)) return;

    CSystemPackDesc* desc = FindByName(name);
    if (!desc || IsInCacheFolder(*desc)) {
        desc = &FindOrCreatePackDesc({}, name, nullptr);
        desc->Folder = fid->Folder;
    } else if (desc->GetFid())
        desc->IsValid = !desc->NeedsValidation;
    desc->LocatorFid = fid;
    desc->SetUrl(url);
    desc->AutoUpdate = true;
}

bool CSystemPackManager::LoadLocatorList()
{
    const CSystemFid* const list = CSystemEngine::s_Instance->FindConfigFile(u"locators.txt");
    const std::unique_ptr<CClassicBuffer> file = list ? list->OpenForReading() : nullptr;
    return file && ReadLocatorList(*file);
}
