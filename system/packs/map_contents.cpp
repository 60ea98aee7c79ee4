#include "system/packs/map_contents.h"

#include "core/archive_fields.h"
#include "core/text/encode.h"
#include "platform/text.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

namespace {

constexpr const char16_t* kFolderOfLists = u"MapContents\\";

struct SListed {
    SSha256 Checksum = {};
    CFastStringInt Name;
    CFastString Url;

    void Archive(CClassicArchive& archive) { DoFields(archive, Checksum, Name, Url); }
};

std::vector<SListed> ReadList(const CSystemFid& file)
{
    std::vector<SListed> contents;
    const std::unique_ptr<CClassicBuffer> bytes = file.OpenForReading();
    if (!bytes) return contents;
    CClassicArchive archive(*bytes, CClassicArchive::Reads);
    try {
        DoList(archive, contents, sizeof(SSha256));
    } catch (const CClassicBufferException&) {
        contents.clear();
    }
    return contents;
}

} // namespace

// Ids of maps are texts of others: no names of files.
static CFastStringInt GetPathOfList(std::string_view uid)
{
    const SSha256 digest = ComputeSha256(uid);
    return kFolderOfLists + Widen(BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() })) +
           u".bin";
}

void CSystemPackManager::KeepContentsOfMap(std::string_view uid, const FContents& contents)
{
    if (!m_CacheFolder || uid.empty() || contents.empty()) return;
    std::vector<SListed> listed;
    for (const auto& content : contents) listed.push_back({ content->TakeChecksum(), content->Name, content->Url });
    CClassicBufferMemory list;
    CClassicArchive archive(list, CClassicArchive::Writes);
    DoList(archive, listed);
    CSystemFid* const file = m_CacheFolder->GetOrCreateFidByPath(GetPathOfList(uid));
    if (file && file->WriteContent(list.Bytes)) NoteCacheFile(*file);
}

CSystemPackManager::FContents CSystemPackManager::FindContentsOfMap(std::string_view uid) const
{
    const CSystemFid* const file = m_CacheFolder ? m_CacheFolder->GetFidByPath(GetPathOfList(uid)) : nullptr;
    FContents contents;
    if (!file) return contents;
    for (const auto& [checksum, name, url] : ReadList(*file)) {
        CSystemPackDesc* const content = s_Instance->GetMeantPackDesc(checksum, name, url);
        if (content && content->GetFid() && content->GetFid()->Exists()) contents.emplace_back(content);
    }
    return contents;
}

// Their files may have been trimmed. What lies elsewhere is found without a list.
void ForgetMapsWithoutContents(const CSystemPackManager& packs, CSystemFids& cache)
{
    CSystemFids* const folder = cache.GetFolderByPath(kFolderOfLists);
    if (!folder) return;
    const auto isInCache = [&](const SListed& listed) {
        const CSystemPackDesc* const content = packs.FindPackDescByChecksum(listed.Checksum, listed.Name);
        return content && content->GetFid() && packs.IsInCacheFolder(*content);
    };
    for (CSystemFid* const list : folder->CollectFids())
        if (std::ranges::none_of(ReadList(*list), isInCache)) list->DeleteOnDisk(false);
}
