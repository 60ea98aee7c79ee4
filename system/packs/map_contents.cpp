/*
 * Remembers in the cache folder which shared files a map or another file was made with. The list
 * for a map is stored under the hash of the map's id, the note for a file under the checksum of
 * its bytes. CMadeWith gathers contents, and NoteFor passes them to KeepContentsOfFile.
 * FindContentsOfMap and FindContentsOfFile turn the entries back into descriptions and leave out
 * what is not here. CollectNeededByFiles names the cache files that notes still need, and
 * ForgetContentsWithoutFiles deletes records that have nothing left in the cache.
 */
#include "system/packs/map_contents.h"

#include "core/archive_fields.h"
#include "core/text/encode.h"
#include "platform/text.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/packs/author_files.h"
#include "system/packs/pack_manager.h"
#include "system/packs/sharing.h"

#include <algorithm>

namespace {

constexpr const char16_t *kFolderOfLists = u"MapContents\\", *kFolderOfNotes = u"FileContents\\";

// Lists begin with their version. The first has none, as former programs read it: it begins with a count, or with the
// length of a path, which are smaller.
struct SVersioned {
    // While this is 0, no mark is written. Once it is raised, new records begin with kMark +
    // Version.
    static constexpr u32 kNewest = 0;
    u32 Version = kNewest;

    bool IsOfNewerProgram() const { return Version > kNewest; }
    void ArchiveVersion(CClassicArchive& archive)
    {
        constexpr u32 kMark = 0xFFFFFF00;
        u32 start = kMark + Version;
        if (!archive.IsWriting || Version != 0) DoFields(archive, start);
        if (archive.IsWriting) return;
        // 0xFFFFFF02 gives version 2. Without a mark, the four bytes belong to the record itself,
        // so the position goes back for Archive to read them again. The record must therefore
        // begin at the start of its buffer.
        Version = start > kMark ? start - kMark : 0;
        if (Version == 0) archive.Buffer->SetPosition(0);
    }
};

struct SListed {
    SSha256 Checksum = {};
    CFastStringInt Name;
    CFastString Url;

    void Archive(CClassicArchive& archive) { DoFields(archive, Checksum, Name, Url); }
};

// What a host has told of a map.
struct SToldList : SVersioned {
    std::vector<SListed> Contents;

    void Archive(CClassicArchive& archive) { DoList(archive, Contents, sizeof(SSha256)); }
};

// What a file was made with.
struct SNoted : SListed {
    SSha256 Own = {}; // of the file that the user had under this name; zeros: none

    void Archive(CClassicArchive& archive)
    {
        SListed::Archive(archive);
        DoFields(archive, Own);
    }
};
struct SNote : SVersioned {
    CFastStringInt Place; // of a file of the user: as long as it is there, the cache keeps what it needs
    std::vector<SNoted> Contents;

    void Archive(CClassicArchive& archive)
    {
        DoFields(archive, Place);
        DoList(archive, Contents, 2 * sizeof(SSha256));
    }
};

// A missing file or a CClassicBufferException gives an empty record, not a half-read one. A record
// of a newer program comes back with only its Version, by which ForgetContentsWithoutFiles tells
// it from an empty one.
template <class T> T Read(const CSystemFid* file)
{
    const std::unique_ptr<CClassicBuffer> bytes = file ? file->OpenForReading() : nullptr;
    if (!bytes) return {};
    T record;
    CClassicArchive archive(*bytes, CClassicArchive::Reads);
    try {
        record.ArchiveVersion(archive);
        if (!record.IsOfNewerProgram()) record.Archive(archive);
    } catch (const CClassicBufferException&) {
        return {};
    }
    return record;
}

template <class T> std::vector<u8> Write(T record)
{
    CClassicBufferMemory bytes;
    CClassicArchive archive(bytes, CClassicArchive::Writes);
    // A record that was read in an older form is written in the newest one, so its old Version
    // must not stay.
    record.Version = record.kNewest;
    record.ArchiveVersion(archive);
    record.Archive(archive);
    return std::move(bytes.Bytes);
}

CFastStringInt GetPath(const char16_t* folder, const SSha256& digest)
{
    return folder + Widen(BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() })) + u".bin";
}

// Ids of maps are texts of others: no names of files.
CFastStringInt GetPathOfList(std::string_view uid) { return GetPath(kFolderOfLists, ComputeSha256(uid)); }

// The file, and not another one that was saved over it since.
bool IsThere(const SNote& note, const CSystemFid& stored)
{
    // The note must be at least as new as the file: if something was saved over the file later,
    // its write time is above that of the note. A time that cannot be read counts as not there.
    const CSystemFid* const file = CSystemEngine::s_Instance->GetFidByPath(note.Place);
    u64 written = 0, noted = 0;
    return file && GetFileLastWriteTime(file->GetFullFileName(), &written) &&
           GetFileLastWriteTime(stored.GetFullFileName(), &noted) && written <= noted;
}

SListed Describe(CSystemPackDesc& content) { return { content.TakeChecksum(), content.Name, content.Url }; }

} // namespace

static void AddIfHere(CSystemPackManager::FContents& contents, CSystemPackDesc* content)
{
    if (content && content->GetFid() && content->GetFid()->Exists()) contents.emplace_back(content);
}

void CSystemPackManager::WriteInCache(const CFastStringInt& path, std::span<const u8> bytes)
{
    CSystemFid* const file = m_CacheFolder->GetOrCreateFidByPath(path);
    if (file && file->WriteContent(bytes)) NoteCacheFile(*file);
}

void CSystemPackManager::KeepContentsOfMap(std::string_view uid, const FContents& contents)
{
    if (!m_CacheFolder || uid.empty() || contents.empty()) return;
    SToldList list;
    for (const auto& content : contents) list.Contents.push_back(Describe(*content));
    WriteInCache(GetPathOfList(uid), Write(std::move(list)));
}

CSystemPackManager::FContents CSystemPackManager::FindContentsOfMap(std::string_view uid)
{
    FContents contents;
    if (!m_CacheFolder) return contents;
    // The loop binds to a member of the temporary record, which keeps the whole record alive until
    // the loop ends.
    for (const SListed& listed : Read<SToldList>(m_CacheFolder->GetFidByPath(GetPathOfList(uid))).Contents)
        AddIfHere(contents, FindBytes(listed.Checksum, listed.Name, listed.Url));
    return contents;
}

CSystemPackDesc* CSystemPackManager::FindOwn(std::u16string_view name)
{
    CSystemFid* const own =
        m_StdFolders->IsSharedName(name) ? m_StdFolders->FindFid(SSystemStdFolders::kRoots, name) : nullptr;
    return own && !own->IsInContainer() && own->Exists() ? &GetPackDescForFid(*own) : nullptr;
}

// Call this after `file` has been written: its final bytes give the name of the note, and IsThere
// expects the note to be no older than the file.
void CSystemPackManager::KeepContentsOfFile(const CSystemFid& file, const FContents& contents)
{
    const SSha256 digest = m_CacheFolder && !contents.empty() ? ComputeFidChecksum(file) : SSha256();
    if (digest == SSha256()) return;
    const CFastStringInt path = GetPath(kFolderOfNotes, digest);
    SNote note;
    // If not asked, the Place of an earlier note for the same bytes is kept, or stays empty if
    // there is none. This must be read before the new note replaces the old one.
    note.Place = CMadeWith::IsAsked() ? file.GetFullFileName(true)
                                      : Read<SNote>(m_CacheFolder->GetFidByPath(path)).Place; // he may have a copy
    for (const auto& content : contents) {
        CSystemPackDesc* const own = FindOwn(content->Name); // it may be the content itself, made anew
        // `noted` is valid only until the next emplace_back, which may move the entries.
        const SNoted& noted =
            note.Contents.emplace_back(SNoted{ Describe(*content), own ? own->TakeChecksum() : SSha256() });
        // He may go on working at his own, while the file shows what it showed.
        if (noted.Own == noted.Checksum && content->GetFid() && !FindCacheFile(noted.Checksum, noted.Name))
            if (const std::unique_ptr<CClassicBuffer> bytes = content->GetFid()->OpenForReading())
                WriteInCache(MakeCacheFileName(noted.Name, noted.Checksum), bytes->ReadRest());
    }
    WriteInCache(path, Write(std::move(note)));
}

CSystemPackManager::FContents CSystemPackManager::FindContentsOfFile(const CSystemFid& file, bool isByUser)
{
    FContents contents;
    CSystemFids* const notes = m_CacheFolder ? m_CacheFolder->GetFolderByPath(kFolderOfNotes) : nullptr;
    if (!notes || file.IsInContainer()) return contents;
    // The name depends only on the bytes, so a file that was moved or renamed still finds its
    // note.
    CSystemFid* const stored = m_CacheFolder->GetFidByPath(GetPath(kFolderOfNotes, ComputeFidChecksum(file)));
    SNote note = Read<SNote>(stored);
    for (const SNoted& noted : note.Contents) {
        // Suppose the note has checksum A as the user's own file. If that file now has checksum B,
        // the user has changed it since, and the new version is taken. If it still has A, or
        // `isByUser` is false, FindBytes looks for the noted content.
        CSystemPackDesc* const own = isByUser && noted.Own != SSha256() ? FindOwn(noted.Name) : nullptr;
        const bool isAtWork = own && own->TakeChecksum() != noted.Own;
        AddIfHere(contents, isAtWork ? own : FindBytes(noted.Checksum, noted.Name, noted.Url));
    }
    // Only a note that was read has contents, so the first test also ensures that `stored` is not
    // null. It also keeps a note of a newer program from being overwritten, as that reads as
    // empty.
    if (!note.Contents.empty() && !IsThere(note, *stored)) { // it was moved, or nobody had asked for it before
        note.Place = file.GetFullFileName(true);
        // Writing also renews the time of the note, so IsThere accepts the file at its new place.
        stored->WriteContent(Write(std::move(note)));
    }
    return contents;
}

std::unordered_set<const CSystemFid*> CSystemPackManager::CollectNeededByFiles()
{
    std::unordered_set<const CSystemFid*> needed;
    CSystemFids* const notes = m_CacheFolder->GetFolderByPath(kFolderOfNotes);
    if (!notes) return needed;
    for (const CSystemFid* const stored : notes->CollectFids()) {
        const SNote note = Read<SNote>(stored);
        // A note whose file is gone or was saved over no longer keeps anything in the cache.
        if (!IsThere(note, *stored)) continue;
        for (const SNoted& noted : note.Contents)
            if (const CSystemFid* const content = FindCacheFile(noted.Checksum, noted.Name)) needed.insert(content);
    }
    return needed;
}

// Their files may have been trimmed. What lies elsewhere is found without a list.
void CSystemPackManager::ForgetContentsWithoutFiles()
{
    const auto isInCache = [&](const SListed& listed) { return FindCacheFile(listed.Checksum, listed.Name); };
    const auto forget = [&]<class T>(const char16_t* path, T) {
        CSystemFids* const folder = m_CacheFolder->GetFolderByPath(path);
        if (!folder) return;
        for (CSystemFid* const list : folder->CollectFids()) {
            const T read = Read<T>(list);
            // One content left in the cache is enough to keep the whole record. Empty records are
            // deleted as well, but not those of a newer program, whose contents are unknown here.
            if (!read.IsOfNewerProgram() && std::ranges::none_of(read.Contents, isInCache)) list->DeleteOnDisk(false);
        }
    };
    forget(kFolderOfLists, SToldList());
    forget(kFolderOfNotes, SNote());
}

void CMadeWith::Add(CSystemPackDesc& content)
{
    // Compares the objects, not their checksums, so a description is listed once however often it
    // is used. Without a current CMadeWith, nothing is noted.
    if (s_Current && std::ranges::find(s_Current->m_Contents, &content, &CMwNodRef<CSystemPackDesc>::Get) ==
                         s_Current->m_Contents.end())
        s_Current->m_Contents.emplace_back(&content);
}

// Transfers no bytes; only the direction of the archive matters. In writing, `contents` join the
// current list, so that the note of the new file names them too.
void CMadeWith::Archive(const CClassicArchive& archive, FContents& contents)
{
    if (!archive.IsWriting)
        contents = CAuthorFiles::GetContents();
    else
        for (const auto& content : contents) Add(*content);
}

// Settings and profiles are written all the time. What is in the cache is fetched again.
void CMadeWith::NoteFor(CSystemFid& file) const
{
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    if (packs && !m_Contents.empty() && GetSharing(file) != ESharing::Never)
        packs->KeepContentsOfFile(file, m_Contents);
}
