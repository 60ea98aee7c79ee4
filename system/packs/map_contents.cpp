#include "core/archive_fields.h"
#include "core/text/encode.h"
#include "platform/text.h"
#include "system/packs/pack_manager.h"

// Ids of maps are texts of others: no names of files.
static CFastStringInt GetPathOfList(std::string_view uid)
{
    const SSha256 digest = ComputeSha256(uid);
    return u"MapContents\\" + Widen(BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() })) +
           u".bin";
}

void CSystemPackManager::KeepContentsOfMap(std::string_view uid, const FContents& contents)
{
    if (!m_CacheFolder || uid.empty() || contents.empty()) return;
    CClassicBufferMemory list;
    CClassicArchive archive(list, CClassicArchive::Writes);
    DoFields(archive, u32(contents.size()));
    for (CMwNodRef<CSystemPackDesc> content : contents) ArchivePackDescRef(archive, &content, false);
    CSystemFid* const file = m_CacheFolder->GetOrCreateFidByPath(GetPathOfList(uid));
    if (file && file->WriteContent(list.Bytes)) NoteCacheFile(*file);
}

CSystemPackManager::FContents CSystemPackManager::FindContentsOfMap(std::string_view uid) const
{
    CSystemFid* const file = m_CacheFolder ? m_CacheFolder->GetFidByPath(GetPathOfList(uid)) : nullptr;
    const std::unique_ptr<CClassicBuffer> list = file ? file->OpenForReading() : nullptr;
    FContents contents;
    if (!list) return contents;
    CClassicArchive archive(*list, CClassicArchive::Reads);
    try {
        u32 count = 0;
        DoFields(archive, count);
        while (count--) {
            CMwNodRef<CSystemPackDesc> content;
            ArchivePackDescRef(archive, &content, false);
            if (content && content->GetFid() && content->GetFid()->Exists()) contents.push_back(content);
        }
    } catch (const CClassicBufferException&) {
    }
    return contents;
}
