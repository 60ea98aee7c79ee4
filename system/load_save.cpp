// Loads objects from files, saves them, and copies them.
#include "core/class_registry.h"
#include "core/known_version.h"
#include "core/log.h"
#include "platform/files.h"
#include "platform/read_errors.h"
#include "system/archive_nod.h"
#include "system/corrupted_files.h"
#include "system/engine.h"
#include "system/file_fallback.h"
#include "system/loaded_files.h"
#include "system/packs/copied_contents.h"
#include "system/packs/used_files.h"
#include "system/paths.h"
#include "system/redirects.h"
#include "system/text_form.h"

#include <algorithm>
#include <optional>

// Used as a stack: the outermost load comes first, and SLoadingFile adds and removes its own file.
// The pointers own nothing; LoadNodFromFid holds the file for that time.
static std::vector<CSystemFid*> s_LoadingFiles;
static std::vector<CMwNodRef<CSystemFid>> s_LoadedFiles; // the files that were loaded since the outermost load began
// files whose unfinished objects are already in use by other files
static std::vector<const CSystemFid*> s_FilesInRings;
constexpr size_t kMaxLoadingFiles = 1024; // the most loads within each other; each takes its share of the stack

namespace {

// A file that is being loaded. If the load fails, the file gives up its half-read object. In a ring of files that refer
// to each other, other files may still hold this object. The files that were loaded meanwhile then give up their
// objects as well, and are read again.
struct SLoadingFile {
    explicit SLoadingFile(CSystemFid& fid) : Fid(fid), Note(MarkFileCorruptedOnCrash(fid))
    {
        WatchUserFile(fid);
        s_LoadingFiles.push_back(&fid);
    }
    // Runs on every way out of a load, also through an exception. `IsLoaded` starts as false, so a
    // path that does not set it counts as a failure.
    ~SLoadingFile()
    {
        s_LoadingFiles.pop_back();
        const bool isInRing = std::erase(s_FilesInRings, &Fid) != 0;
        if (IsLoaded)
            s_LoadedFiles.emplace_back(&Fid);
        else {
            Fid.UnlinkNod();
            // The list just grows during the outermost load, so `LoadedBefore` stays a valid
            // start. If it held 3 files when this load began and holds 5 now, files 3 and 4 were
            // finished meanwhile and may hold the failed object.
            for (size_t i = LoadedBefore; isInRing && i < s_LoadedFiles.size(); ++i) s_LoadedFiles[i]->UnlinkNod();
        }
        if (s_LoadingFiles.empty()) s_LoadedFiles.clear();
    }
    SLoadingFile(const SLoadingFile&) = delete;

    CSystemFid& Fid;
    bool IsLoaded = false;
    const size_t LoadedBefore = s_LoadedFiles.size();
    const CCrashNote Note;
};

} // namespace

// Notes a failure in the log, because most callers do not show its reason.
static SResult LogFailure(const char* what, const CSystemFid& fid, SResult failure)
{
    Log(what + HostPath(fid.GetMaster().GetFullFileName()) + " : " + ToUtf8(failure.Why));
    return failure;
}

std::span<CSystemFid* const> CSystemArchiveNod::GetLoadingFiles() { return s_LoadingFiles; }

// Compares the masters, as one file can have more than one fid, depending on the load parameters.
// So the result may be another fid than the one asked for.
CSystemFid* CSystemArchiveNod::FindLoading(const CSystemFid& fid)
{
    const auto found =
        std::ranges::find(s_LoadingFiles, &fid.GetMaster(), [](auto* file) { return &file->GetMaster(); });
    return found == s_LoadingFiles.end() ? nullptr : *found;
}

// Loads a file that is not a resource file: a text form, or a file of the object's own kind.
SMwNodResult<CMwNod> CSystemArchiveNod::LoadNonResourceFile(CSystemFid& fid)
{
    const SResult failure{ u"The file is missing, damaged or of an unknown kind" };
    CSystemFid& master = fid.GetMaster();
    const bool isText = IsTextFormName(master.FileName);
    CMwNodRef<CMwNod> nod;
    if (isText)
        nod = LoadFromXml(master);
    else if (const u32 classId = master.GetContentClassId(); classId != 0xFFFFFFFF)
        nod = CreateNodByClassId(classId);
    if (!nod) return failure;
    fid.AttachNod(*nod);
    if (isText)
        nod->OnArchiveRead();
    else if (!nod->LoadFromFid(fid)) {
        const auto* const failed = dynamic_cast<CSystemFileWithFallback*>(nod.Get());
        if (!failed) return failure;
        // The fallback takes the place of the failed object in the fid, and from here on the load
        // counts as a success.
        nod = failed->CreateFallback();
        fid.AttachNod(*nod);
    }
    CLoadDependencies dependencies;
    dependencies.Collect(*nod, fid);
    dependencies.Finish(*nod, fid);
    return nod;
}

// Looks for the object in this order: a load in progress, an object already in memory for the
// current parameters, then the file itself.
SMwNodResult<CMwNod> CSystemArchiveNod::LoadNodFromFid(CSystemFid& fid)
{
    const auto fail = [&fid](const char16_t* why) { return LogFailure("Cannot load file ", fid, { why }); };
    std::optional<CSystemFidParameters::CPush> ofClass;
    // Stays in force until this method returns, so it also covers the search for a loaded object
    // and the files loaded from within.
    if (!CSystemFidParameters::GetCurrent().IsDefault()) ofClass.emplace(fid.GetMaster().GetContentClassId());
    // Must come before GetNod, which could hand out a half-read object. Such an object is returned
    // just if its class is in ClassesAllowedInRings; `nod` is null while the file has not made its
    // object yet.
    if (const CSystemFid* const loading = FindLoading(fid)) {
        CMwNod* const nod = loading->Nod;
        if (nod && std::ranges::any_of(ClassesAllowedInRings, [nod](u32 id) { return nod->IsKindOf(id); })) {
            // If that file fails later, its SLoadingFile finds this note and also unlinks the
            // files that may have taken its unfinished object.
            s_FilesInRings.push_back(loading);
            return nod;
        }
        return fail(u"The file needs itself");
    }
    if (CMwNod* loaded = fid.GetNod(CSystemFidParameters::GetCurrent())) return loaded;
    if (s_LoadingFiles.size() >= kMaxLoadingFiles) return fail(u"Too many files need each other");
    // `fid` may already hold an object that was read under other parameters, so the new one can go
    // to another fid of the same file. Declared before `loading`, this reference is released after
    // it.
    const CMwNodRef<CSystemFid> target(&fid.GetOrCreateUnusedFid());
    SLoadingFile loading(*target);
    const u32 readErrorCount = GetThreadReadErrorCount();
    try {
        if (!IsKvzFileName(target->GetMaster().FileName)) {
            SMwNodResult<CMwNod> nod = LoadNonResourceFile(*target);
            loading.IsLoaded = bool(nod);
            return nod;
        }
        std::unique_ptr<CClassicBuffer> file = target->OpenForReading();
        if (!file) return SResult{ u"The file is missing or cannot be read" };
        CSystemArchiveNod archive(*file, Reads);
        archive.m_LoadingFid = target.Get();
        archive.m_Folder = target->Folder;
        const CMwNodRef<CMwNod> nod = archive.ReadFile(std::move(file));
        // SaveNodToFid reads these two back to save the file in the form it had.
        target->Text = archive.IsText;
        target->Compressed = archive.m_IsCompressed;
        // Makes SaveNodToFid refuse this object later, because saving would drop what was not
        // read.
        if (archive.HoldsMoreThanRead) target->MarkIncomplete(*nod);
        loading.IsLoaded = true;
        UnmarkFileCorrupted(target->GetMaster());
        return nod;
    } catch (const CClassicBufferException& exception) {
        // If one file of a pack takes too much memory, the other files may still be good. So the pack is not marked as
        // damaged.
        const bool isTooMuch = exception.Code == CClassicBufferException::kOverBudget;
        // A failing disk says nothing about the file, so this check comes first and leaves no mark
        // of damage. The count was taken before the first read.
        if (GetThreadReadErrorCount() != readErrorCount) return fail(u"The disk could not be read");
        if (isTooMuch && target->HasBytesElsewhere()) return fail(u"The file takes too much memory");
        // Other exceptions with a code bring their own text and do not mark the file. Code 0
        // counts as damage, and so does excessive memory in a file that is not part of a pack.
        if (exception.Code != 0 && !isTooMuch) return SResult{ exception.Text };
        MarkFileCorrupted(target->GetMaster(), "Exception raised while loading.");
        return SResult{ u"The file is damaged" };
    }
}

CMwNodRef<CMwNod> CSystemArchiveNod::LoadNodFromPath(std::u16string_view path, CSystemFids* folder)
{
    CSystemFid* const fid = folder ? folder->GetFidByPath(path) : CSystemEngine::s_Instance->GetFidByPath(path);
    return fid ? LoadNodFromFid(*fid) : CMwNodRef<CMwNod>();
}

SMwNodResult<CMwNod> CSystemArchiveNod::LoadNodFromBuffer(CClassicBuffer& buffer, CSystemFids* folder)
try {
    CSystemArchiveNod archive(buffer, Reads);
    archive.m_Folder = folder;
    return archive.ReadFile();
} catch (const CClassicBufferException& exception) {
    return SResult{ exception.Code == kNewerVersionCode ? exception.Text : u"The file is damaged" };
}

bool CSystemArchiveNod::SaveNodToBuffer(CClassicBuffer& buffer, CMwNod& nod, u32 options, CSystemFids* folder)
{
    const CMemoryCopyContents none(nullptr);
    CSystemArchiveNod archive(buffer, Writes);
    archive.m_Folder = folder;
    CClassicBufferMemory head;
    SBody body;
    // Head and body are composed in memory first, and are written just if that worked.
    return archive.Compose(nod, options, head, body) && buffer.WriteAll(head.Bytes.data(), head.GetSize()) &&
           buffer.WriteAll(body.StoredBytes.data(), u32(body.StoredBytes.size()));
}

// Compares the sizes first, then the bytes in pieces of 64 KB. A file that is missing or cannot be
// read counts as different, which makes SaveNodToFid write it.
static bool HoldsExactly(CSystemFid& fid, std::span<const u8> head, std::span<const u8> body)
{
    const std::unique_ptr<CClassicBuffer> file = fid.OpenForReading();
    if (!file || file->GetSize() != head.size() + body.size()) return false;
    u8 piece[0x10000];
    for (std::span<const u8> part : { head, body })
        while (!part.empty()) {
            const u32 size = u32(std::min(part.size(), sizeof piece));
            if (!file->ReadAll(piece, size) || !std::equal(piece, piece + size, part.begin())) return false;
            part = part.subspan(size);
        }
    return true;
}

SResult CSystemArchiveNod::SaveNodToFid(CSystemFid& fid, CMwNod& nod, u32 options, bool ifChanged,
                                        CMwNodRef<CMwNod>* referenceToRelease)
{
    const auto fail = [&fid](SResult failure) { return LogFailure("Cannot write file ", fid, std::move(failure)); };
    const CMwNodRef<CSystemFid> held(&fid); // keeps `fid` alive, even if its folder is read again meanwhile
    // The second case is an object loaded under parameters that are not default: it may hold what
    // those put in the place of the file's own content.
    if (fid.HoldsMoreThan(nod) || (fid.Nod == &nod && !fid.Parameters.IsDefault()))
        return fail({ u"Its file holds content that this program could not load, and that would be lost." });
    if (!IsKvzFileName(fid.FileName)) {
        const SResult saved = IsTextFormName(fid.FileName) ? WriteXml(nod, fid) : nod.SaveToFid(fid);
        if (!saved) return fail(saved);
        if (fid.Nod != &nod) fid.AttachNod(nod);
        return {};
    }
    // A picture or a sound is saved as a file of its own kind, unless its class has chunks of its own. As a resource
    // file it would be empty.
    if (nod.IsKindOf(ClassIdOf<CPlugFile>) &&
        nod.GetClassInfo().ChunkIds().size() == CMwNod::ClassInfo.ChunkIds().size())
        return nod.SaveToFid(fid);
    // Keeps the form of the old file. For a text file that is not compressed, the products add
    // kSaveAsText and 0.
    if (options == kSaveWithoutEditorData)
        options |= u32(fid.Text) * kSaveAsText | u32(fid.Compressed) * kSaveCompressed;

    CClassicBufferMemory head;
    SBody body;
    const CUsedFilesRecorder contents;
    // If nobody else holds the object, Compose destroys it when it releases `referenceToRelease`.
    const bool isGone = referenceToRelease && nod.GetRefCount() == 1;
    {
        CSystemArchiveNod archive(head, Writes);
        archive.m_Folder = fid.Folder;
        if (!archive.Compose(nod, options, head, body, referenceToRelease))
            return fail({ u"It is too large, or files cannot hold one of its objects" });
    }
    // If `ifChanged` is set and the bytes are the same, the file is not touched and keeps its
    // write time.
    if (!ifChanged || !HoldsExactly(fid, head.Bytes, body.StoredBytes))
        if (const SResult written = fid.WriteContent(head.Bytes, body.StoredBytes); !written) return fail(written);
    // With `isGone`, `nod` refers to a destroyed object from Compose on, so it must not be
    // attached.
    if (isGone)
        fid.UnlinkNod(); // the object that the file held before no longer belongs to it
    else if (fid.Nod != &nod)
        fid.AttachNod(nod);
    fid.Parameters = CSystemFidParameters(true);
    fid.ForgetIncomplete();
    WatchUserFile(fid);
    contents.NoteFor(fid);
    return {};
}

SResult CSystemArchiveNod::SaveNodToFile(std::u16string_view path, CMwNod& nod, CSystemFids* folder, u32 options,
                                         bool ifChanged)
{
    const CMwNodRef<CSystemFid> fid =
        folder ? folder->GetOrCreateFidByPath(path) : CSystemEngine::s_Instance->CreateFidByPath(path);
    if (!fid) return { u"No file can have this name" };
    SResult saved = SaveNodToFid(*fid, nod, options, ifChanged);
    // The call above may have made an entry just for this save. If it has neither an object nor a
    // file on disk, it is taken out, or the folder would list a file that does not exist.
    if (!saved && !fid->Nod && !fid->Exists()) fid->Folder->RemoveFid(*fid);
    return saved;
}

// Copies by writing the object to memory and reading it into a new one. Objects in files and those
// in `shared` are not copied; both sides refer to them by number. Returns null if writing fails or
// the class cannot be created.
CMwNodRef<CMwNod> CSystemArchiveNod::Clone(CMwNod& nod, std::span<CMwNod* const> shared, CFileBudget* budget)
{
    CMemoryCopyContents::FContents contents;
    const CMemoryCopyContents ofOriginal(&contents);
    CClassicBufferMemory body;
    CSystemArchiveNod writer(body, Writes, E);
    // Slot 0 stays empty, so the numbers start at 1.
    writer.m_Nodes.resize(1);
    for (CMwNod* each : shared) {
        const u32 index = u32(writer.m_Nodes.size());
        // A repeated object keeps its first number: A, B, A gives A 1 and B 2, with no third slot.
        if (!writer.m_NodeNumbers.try_emplace(each, index).second) continue;
        writer.m_Nodes.push_back({ each });
        writer.m_References.push_back({ nullptr, index, false });
    }
    writer.DoRoot(nod);
    if (writer.HasWriteFailed) return {};
    body.Close();
    CSystemArchiveNod reader(body, Reads, E);
    CFileBudget unlimited = CFileBudget::Unlimited();
    reader.Budget = budget ? budget : &unlimited;
    reader.TakeFromBudget(body.GetSize());
    // The numbers in `body` are indices into the writer's list, so the reader needs a list of the
    // same size, filled below with existing objects before it reads.
    reader.m_Nodes.resize(writer.m_Nodes.size());
    const bool mayDiffer = !CSystemFidParameters::GetCurrent().IsDefault();
    for (const SReference& reference : writer.m_References) {
        CMwNod* other = writer.m_Nodes[reference.Node].Nod;
        // the load parameters, such as those of a skin, may put another file in the place of this object's file
        if (mayDiffer && !reference.IsFidItself && other->Fid) {
            const CMwNodRef<CMwNod> now = LoadNodFromFidWithRedirects(other->Fid->GetMaster());
            // A replacement of another kind would not fit where the copy expects the object, so
            // the old one is kept. `m_Read` keeps the replacement alive while the reader exists.
            if (now && now->IsKindOf(other->GetClassId())) other = reader.m_Read.emplace_back(now).Get();
        }
        reader.m_Nodes[reference.Node] = { other, reference.IsFidItself };
    }
    const CMwNodRef<CMwNod> copy(CreateNodByClassId(nod.GetClassId()));
    if (copy) reader.DoRoot(*copy);
    return copy;
}

bool CSystemArchiveNod::ReadHeaderOnly(CClassicBuffer& buffer, u32* classId, SSystemHeaderChunks* chunks)
try {
    // Both results are set after DoHeader, so a header that throws leaves them as they were.
    CSystemArchiveNod archive(buffer, Reads);
    archive.DoHeader();
    *classId = archive.m_ClassId;
    *chunks = std::move(archive.m_HeaderChunks);
    return true;
} catch (const CClassicBufferException&) {
    return false;
}

// The list is also the queue: files found are added at its end and visited in turn, so the loop
// uses an index, which stays valid while the vector grows. If a refers to b and b back to a, a is
// already in the list and the loop ends.
std::vector<CMwNodRef<CSystemFid>> CSystemArchiveNod::CollectFileDependencies(CSystemFid& fid,
                                                                              std::vector<CFastStringInt>* missing)
{
    std::vector<CMwNodRef<CSystemFid>> files = { &fid.GetMaster() };
    for (size_t i = 0; i < files.size(); ++i) {
        // Files of other kinds stay in the list but are not searched. The same goes for a file
        // whose header or references are damaged.
        const std::unique_ptr<CClassicBuffer> file =
            IsKvzFileName(files[i]->FileName) ? files[i]->OpenForReading() : nullptr;
        if (!file) continue;
        CSystemArchiveNod archive(*file, Reads);
        archive.m_Folder = files[i]->Folder;
        try {
            archive.DoHeader();
            archive.ReadReferences();
        } catch (const CClassicBufferException&) {
            continue;
        }
        // `missing` is not searched before a path is added, so it can hold the same path more than
        // once.
        for (const SReference& reference : archive.m_References)
            if (!reference.Fid)
                missing->push_back(reference.Path);
            else if (std::ranges::find(files, reference.Fid.Get(), &CMwNodRef<CSystemFid>::Get) == files.end())
                files.push_back(reference.Fid);
    }
    return files;
}
