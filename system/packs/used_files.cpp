#include "system/packs/used_files.h"

#include "core/archive_fields.h"
#include "core/text/encode.h"
#include "platform/text.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/packs/author_files.h"
#include "system/packs/pack_manager.h"
#include "system/packs/sharing.h"

#include <algorithm>
#include <unordered_map>

namespace {

constexpr std::u16string_view kFolderOfNotes = u"FileContents\\";

struct SNoted {
    SSha256 Checksum = {};
    CFastStringInt Name;
    CFastString Url;
    SSha256 Own = {}; // checksum of the user's own file with this name; zeros if there was none

    void Archive(CClassicArchive& archive) { DoFields(archive, Checksum, Name, Url, Own); }
};

// What a file was made with, as the cache stores it. A note of a later version begins with kMark plus its version. A
// note of the first version, the only one so far, begins with the length of a path, which is always smaller than kMark.
struct SNote {
    static constexpr u32 kNewest = 0;
    u32 Version = kNewest;
    CFastStringInt Place; // path of a file of the user; while that file is there, the cache keeps what it needs
    std::vector<SNoted> Contents;
    u64 FileSize = 0; // 0 if the note lacks it, because an older program has written it

    void Archive(CClassicArchive& archive)
    {
        constexpr u32 kMark = 0xFFFFFF00;
        u32 start = kMark + Version;
        if (!archive.IsWriting || Version != 0) DoFields(archive, start);
        if (!archive.IsWriting) Version = start > kMark ? start - kMark : 0;
        if (Version > kNewest) return;
        if (!archive.IsWriting && Version == 0) archive.Buffer->SetPosition(0);
        DoFields(archive, Place);
        DoList(archive, Contents, 2 * sizeof(SSha256));
        if (archive.IsWriting || archive.Buffer->GetPosition() < archive.Buffer->GetSize()) DoFields(archive, FileSize);
    }
};

SNote Read(const CSystemFid* file)
{
    const std::unique_ptr<CClassicBuffer> bytes = file ? file->OpenForReading() : nullptr;
    if (!bytes) return {};
    SNote note;
    CClassicArchive archive(*bytes, CClassicArchive::Reads);
    try {
        note.Archive(archive);
    } catch (const CClassicBufferException&) {
        return {};
    }
    return note;
}

std::vector<u8> Write(SNote note)
{
    CClassicBufferMemory bytes;
    CClassicArchive archive(bytes, CClassicArchive::Writes);
    note.Version = note.kNewest;
    note.Archive(archive);
    return std::move(bytes.Bytes);
}

CFastStringInt GetPathOfNote(const SSha256& digest)
{
    return CFastStringInt(kFolderOfNotes) +
           Widen(BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() })) + u".bin";
}

// Tells whether the noted file is still there, and no other one was saved over it since.
bool IsThere(const SNote& note, const CSystemFid& stored)
{
    const CSystemFid* const file = CSystemEngine::s_Instance->GetFidByPath(note.Place);
    u64 written = 0, noted = 0;
    return file && GetFileLastWriteTime(file->GetFullFileName(), &written) &&
           GetFileLastWriteTime(stored.GetFullFileName(), &noted) && written <= noted;
}

} // namespace

static void AddIfHere(CSystemPackManager::FContents& contents, CSystemPackDesc* content)
{
    if (content && content->GetFid() && content->GetFid()->Exists()) contents.emplace_back(content);
}

void CSystemPackManager::WriteInCache(const CFastStringInt& path, std::span<const u8> bytes)
{
    CSystemFid* const file = m_CacheFolder->GetOrCreateFidByPath(path);
    if (file && file->WriteContent(bytes)) AddToCacheSize(*file);
}

CSystemPackDesc* CSystemPackManager::FindOwn(std::u16string_view name)
{
    CSystemFid* const own =
        m_StdFolders->CanBeNamedByOthers(name) ? m_StdFolders->FindFid(SSystemStdFolders::kRoots, name) : nullptr;
    return own && !own->HasBytesElsewhere() && own->Exists() ? &GetPackDescForFid(*own) : nullptr;
}

void CSystemPackManager::NoteFilesUsedBy(const CSystemFid& file, const FContents& contents)
{
    const SSha256 digest = m_CacheFolder && !contents.empty() ? ComputeFidChecksum(file) : SSha256();
    if (digest == SSha256()) return;
    const CFastStringInt path = GetPathOfNote(digest);
    SNote note;
    // If the game saves by itself, the path from an earlier note on the same bytes stays. The user may have saved a
    // file with these bytes there, and the cache must keep what that file needs.
    note.Place =
        CUsedFilesRecorder::IsSaveByUser() ? file.GetFullFileName(true) : Read(m_CacheFolder->GetFidByPath(path)).Place;
    note.FileSize = file.GetSize();
    for (const auto& content : contents) {
        // FindOwn must be called before the checksum of `content` is read. FindOwn may return `content` itself, and
        // then updates the checksum if the file was replaced.
        CSystemPackDesc* const own = FindOwn(content->Name);
        const SNoted& noted =
            note.Contents.emplace_back(SNoted{ content->GetOrComputeChecksum(), content->Name, content->Url,
                                               own ? own->GetOrComputeChecksum() : SSha256() });
        // If the content is the user's own file, the cache gets a copy. The user may go on changing that file, but
        // `file` must go on showing what it was saved with.
        if (noted.Own == noted.Checksum && content->GetFid() && !FindCacheFile(noted.Checksum, noted.Name))
            if (const std::unique_ptr<CClassicBuffer> bytes = content->GetFid()->OpenForReading())
                WriteInCache(MakeCacheFileName(noted.Name, noted.Checksum), bytes->ReadRest());
    }
    WriteInCache(path, Write(std::move(note)));
}

CSystemPackManager::FContents CSystemPackManager::FindFilesUsedBy(const CSystemFid& file, bool isByUser)
{
    FContents contents;
    CSystemFids* const notes = m_CacheFolder ? m_CacheFolder->GetFolderByPath(kFolderOfNotes) : nullptr;
    if (!notes || file.HasBytesElsewhere()) return contents;
    CSystemFid* const stored = m_CacheFolder->GetFidByPath(GetPathOfNote(ComputeFidChecksum(file)));
    SNote note = Read(stored);
    for (const SNoted& noted : note.Contents) {
        CSystemPackDesc* const own = isByUser && noted.Own != SSha256() ? FindOwn(noted.Name) : nullptr;
        const bool isAtWork = own && own->GetOrComputeChecksum() != noted.Own;
        AddIfHere(contents, isAtWork ? own : FindByContent(noted.Checksum, noted.Name, noted.Url));
    }
    // If the file at `note.Place` is gone, or another one was saved over it, the cache keeps the contents for `file`
    // from now on.
    if (!note.Contents.empty() && !IsThere(note, *stored)) {
        note.Place = file.GetFullFileName(true);
        note.FileSize = file.GetSize();
        (void)stored->WriteContent(Write(std::move(note)));
    }
    return contents;
}

std::unordered_set<const CSystemFid*> CSystemPackManager::CollectNeededByFiles()
{
    std::unordered_set<const CSystemFid*> needed;
    CSystemFids* const notes = m_CacheFolder->GetFolderByPath(kFolderOfNotes);
    if (!notes) return needed;
    // A noted file may have been renamed or restored from a backup. To find it again, only files of its size are read.
    std::unordered_multimap<u64, const CSystemFid*> files;
    CSystemFids& user = *CSystemEngine::s_Instance->GetUserFolder();
    user.Browse(true);
    for (const CSystemFid* const file : user.CollectFids()) files.emplace(file->GetSize(), file);
    for (const CSystemFid* const stored : notes->CollectFids()) {
        const SNote note = Read(stored);
        const auto [first, last] = files.equal_range(note.FileSize);
        const auto isNoted = [&](const auto& file) {
            return GetPathOfNote(ComputeFidChecksum(*file.second)).ends_with(stored->FileName);
        };
        if (!IsThere(note, *stored) && (note.Place.empty() || std::none_of(first, last, isNoted))) continue;
        for (const SNoted& noted : note.Contents)
            if (const CSystemFid* const content = FindCacheFile(noted.Checksum, noted.Name)) needed.insert(content);
    }
    return needed;
}

// Deletes a note if none of the files that it names is in the cache. Files that lie elsewhere are found without a note.
// Adds the FileSize that notes by older programs lack, so that their files can still be found after they were renamed.
void CSystemPackManager::TidyNotes()
{
    CSystemFids* const notes = m_CacheFolder->GetFolderByPath(kFolderOfNotes);
    if (!notes) return;
    for (CSystemFid* const stored : notes->CollectFids()) {
        SNote note = Read(stored);
        if (note.Version > note.kNewest) continue;
        const auto isInCache = [&](const SNoted& noted) { return FindCacheFile(noted.Checksum, noted.Name); };
        if (std::ranges::none_of(note.Contents, isInCache))
            stored->DeleteOnDisk(false);
        else if (note.FileSize == 0 && IsThere(note, *stored)) {
            note.FileSize = CSystemEngine::s_Instance->GetFidByPath(note.Place)->GetSize();
            (void)stored->WriteContent(Write(std::move(note)));
        }
    }
}

void CUsedFilesRecorder::Add(CSystemPackDesc& content)
{
    if (s_Current && std::ranges::find(s_Current->m_Contents, &content, &CMwNodRef<CSystemPackDesc>::Get) ==
                         s_Current->m_Contents.end())
        s_Current->m_Contents.emplace_back(&content);
}

void CUsedFilesRecorder::NoteOrRecallContents(const CClassicArchive& archive, FContents& contents)
{
    if (!archive.IsWriting)
        contents = CAuthorFiles::GetFilesUsedByFileBeingRead();
    else
        for (const auto& content : contents) Add(*content);
}

// Makes no notes for files that are never shared, such as settings and profiles. These are written all the time, and
// what they need from the cache is fetched again.
void CUsedFilesRecorder::NoteFor(CSystemFid& file) const
{
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    if (packs && !m_Contents.empty() && GetSharing(file) != ESharing::Never) packs->NoteFilesUsedBy(file, m_Contents);
}
