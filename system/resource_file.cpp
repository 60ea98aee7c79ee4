// The sections of a resource file: header, references to other files, body.
#include "core/budgeted_buffer.h"
#include "core/class_registry.h"
#include "core/compress.h"
#include "core/log.h"
#include "platform/files.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/paths.h"

#include <algorithm>
#include <cstring>

constexpr u16 kVersion = 6;
constexpr u32 kMaxFolderDepth = 128;
enum EReferenceKind : u32 { kDiskFile = 1, kMediaFile = 5 };

namespace {

// Holds the body of a file that is being saved. Some bodies have a hundred megabytes.
class CBodyBuffer : public CClassicBuffer {
public:
    u32 Read(void*, u32) override { return 0; }
    u32 Write(const void* data, u32 size) override
    {
        if (size == 0 || size > 0xFFFFFFFF - m_Size) return 0;
        if (m_Size + size > m_RoomSize) Grow(m_Size + size);
        std::memcpy(&m_Room[m_Size], data, size);
        m_Size += size;
        return size;
    }
    SResult Close() override { return {}; }
    u32 GetPosition() const override { return m_Size; }
    u32 GetSize() const override { return m_Size; }
    std::span<const u8> Bytes() const { return { m_Room.get(), m_Size }; }

private:
    void Grow(size_t size)
    {
        constexpr size_t kSizes[] = { 64 << 10, 4 << 20, 256 << 20, 1 << 30, 0xFFFFFFFF };
        // takes more than is needed: memory costs next to nothing until it is used
        m_RoomSize = *std::ranges::lower_bound(kSizes, size);
        auto room = std::make_unique_for_overwrite<u8[]>(m_RoomSize);
        std::copy_n(m_Room.get(), m_Size, room.get());
        m_Room = std::move(room);
    }

    std::unique_ptr<u8[]> m_Room;
    size_t m_RoomSize = 0;
    u32 m_Size = 0;
};

} // namespace

// Reads or writes one of two letters. Returns true for the first.
static bool DoLetter(CClassicArchive& archive, bool isFirst, char first, char second)
{
    char letter = isFirst ? first : second;
    archive.DoData(&letter, 1);
    if (letter != first && letter != second) archive.ThrowCorrupted("The header has an unknown letter");
    return letter == first;
}

void CSystemArchiveNod::DoHeader()
{
    char magic[] = { 'K', 'V', 'Z' };
    DoData(magic, sizeof magic);
    if (std::string_view(magic, sizeof magic) != "KVZ") {
        const CFastStringInt* name = Buffer->GetFileName();
        Log("Wrong .Kvz format : " + (name ? HostPath(*name) : "<fid not fidfile>"));
        throw CClassicBufferException{ 2, u"The file is damaged" };
    }
    DoData(&m_Version, sizeof m_Version);
    if (m_Version > kVersion) ThrowUnreadable("The file was saved by a newer program");
    if (m_Version < 3) ThrowUnreadable("The file has an unknown version");
    IsText = DoLetter(*this, IsText, 'T', 'B');
    DoLetter(*this, false, 'C', 'U'); // in old files, this letter was about the references; it has no meaning now
    m_IsCompressed = DoLetter(*this, m_IsCompressed, 'C', 'U');
    ChunkAudience = m_Version >= 4 && DoLetter(*this, ChunkAudience == R, 'R', 'E') ? R : E;
    DoNat32Hex(&m_ClassId);
    if (m_Version >= 6) m_HeaderChunks.Archive(*this);
    DoNat32(&m_NodeCount);
    if (m_NodeCount > kMaxNodeCount) ThrowCorrupted("Too many objects", CClassicBufferException::kOverBudget);
}

// The folders are stored as a tree. Its root is the deepest folder that contains the saved file and all files that it
// refers to. The engine's own files do not count: they are stored by their numbers.
void CSystemArchiveNod::WriteReferences()
{
    u32 count = u32(m_References.size());
    DoNat32(&count);
    if (count == 0) return;

    CSystemFids* root = m_Folder;
    for (const SReference& reference : m_References) {
        if (reference.Fid->ResourceIndex != kNoResourceIndex) continue;
        while (root && !(reference.Fid->Folder && root->IsAncestorOrSelfOf(*reference.Fid->Folder)))
            root = root->Parent;
        if (root) continue;
        Log("Cannot save a reference to < " + HostPath(reference.Fid->GetFullFileName()) + " >, on another drive");
        HasWriteFailed = true;
        return;
    }
    // The folders that are to be written. Each gets its number when it is written; before, its number is 0.
    std::unordered_map<const CSystemFids*, u32> numbers;
    const auto mark = [&](const CSystemFids* folder) {
        for (; folder != root && numbers.emplace(folder, 0).second; folder = folder->Parent) {
        }
    };
    u32 level = 0;
    for (const CSystemFids* folder = m_Folder; folder != root; folder = folder->Parent) ++level;
    mark(m_Folder);
    for (const SReference& reference : m_References)
        if (reference.Fid->ResourceIndex == kNoResourceIndex) mark(reference.Fid->Folder);
    DoNat32(&level);
    u32 lastNumber = 0;
    const auto writeFolders = [&](const auto& self, const CSystemFids& parent) -> void {
        u32 folderCount = u32(std::ranges::count_if(parent.Trees, [&](auto& f) { return numbers.contains(f.Get()); }));
        DoNat32(&folderCount);
        for (const auto& folder : parent.Trees) {
            if (!numbers.contains(folder.Get())) continue;
            numbers[folder.Get()] = ++lastNumber;
            DoStringInt(&folder->DirName);
            self(self, *folder);
        }
    };
    writeFolders(writeFolders, *root);

    for (SReference& reference : m_References) {
        CSystemFid& fid = *reference.Fid;
        const bool isMedia = fid.ResourceIndex != kNoResourceIndex;
        u32 kind = isMedia ? kMediaFile : kDiskFile, isFidItself = reference.IsFidItself;
        DoNat32(&kind);
        if (isMedia)
            DoNat32(&fid.ResourceIndex);
        else
            DoStringInt(&fid.FileName);
        DoNat32(&reference.Node);
        DoNat32(&isFidItself);
        if (!isMedia) DoNat32(&numbers[fid.Folder]); // the number of the folder, or 0 for the root of the tree
    }
}

static CFastStringInt ReadName(CClassicArchive& archive)
{
    CFastStringInt name;
    archive.DoStringInt(&name);
    if (!IsSingleName(name) || name.size() > kMaxPath) archive.ThrowCorrupted("A path stands where a name belongs");
    return name;
}

namespace {

// A folder of the file's table. It is looked for once, however many files of it are named.
struct SStoredFolder {
    u32 Parent;
    CFastStringInt Name;
    bool IsResolved = false;
    CFastStringInt Path = {};
    CMwNodRef<CSystemFids> Found[2] = {}; // this folder, as found from each of the two `roots`; null if it is not there
};

void ResolveFolder(std::span<SStoredFolder> folders, u32 index, std::span<CSystemFids* const, 2> roots)
{
    SStoredFolder& folder = folders[index];
    folder.IsResolved = true;
    for (u32 i = index; i != 0; i = folders[i].Parent) folder.Path.insert(0, folders[i].Name + u'\\');
    for (size_t i = 0; i < roots.size(); ++i)
        if (roots[i]) folder.Found[i] = index == 0 ? roots[i] : roots[i]->GetFolderByPath(folder.Path);
}

} // namespace

void CSystemArchiveNod::ReadReferences()
{
    u32 count = 0, level = 0;
    DoNat32(&count);
    if (count == 0) return;
    if (count >= m_NodeCount) ThrowCorrupted("The file names more files than objects");
    DoNat32(&level);

    std::vector<SStoredFolder> folders(1);
    const auto readFolders = [&](const auto& self, u32 parent, u32 depth, size_t pathSize) -> void {
        if (depth > kMaxFolderDepth || pathSize > kMaxPath) ThrowCorrupted("Folders nested too deep");
        u32 folderCount = 0;
        for (DoNat32(&folderCount); folderCount != 0; --folderCount) {
            folders.push_back({ parent, ReadName(*this) });
            self(self, u32(folders.size() - 1), depth + 1, pathSize + folders.back().Name.size() + 1);
        }
    };
    readFolders(readFolders, 0, 0, 0);

    // The stored paths begin `level` folders above the folder of this file. A file that is not there is looked for
    // below the data folder.
    CSystemEngine* const engine = CSystemEngine::s_Instance;
    CSystemFids* const roots[] = { m_Folder ? m_Folder->GetAncestor(level) : nullptr,
                                   engine ? engine->GetDataFolder() : nullptr };
    m_Nodes.resize(m_NodeCount);
    for (; count != 0; --count) {
        SReference& reference = m_References.emplace_back();
        u32 kind = 0, mediaIndex = 0, isFidItself = 0, folder = 0;
        CFastStringInt name;
        DoNat32(&kind);
        kind &= ~2u;
        if (kind == kMediaFile)
            DoNat32(&mediaIndex);
        else if (kind == kDiskFile)
            name = ReadName(*this);
        else
            ThrowCorrupted("The file names a file of an unknown kind");
        DoNat32(&reference.Node);
        if (reference.Node == 0 || reference.Node >= m_NodeCount)
            ThrowCorrupted("The number of an object is too large");
        if (m_Version >= 5) DoNat32(&isFidItself);
        reference.IsFidItself = isFidItself;
        if (kind == kMediaFile) {
            reference.Fid = engine ? engine->GetMediaFid(mediaIndex) : nullptr;
            if (!reference.Fid) ThrowCorrupted("The file names a file with an unknown number");
            continue;
        }
        DoNat32(&folder);
        if (folder >= folders.size()) ThrowCorrupted("The number of a folder is too large");
        SStoredFolder& stored = folders[folder];
        if (!stored.IsResolved) ResolveFolder(folders, folder, roots);
        for (size_t i = 0; i < std::size(roots) && !reference.Fid; ++i)
            if (stored.Found[i]) reference.Fid = stored.Found[i]->GetFidByPath(name);
        if (!reference.Fid)
            reference.Path = (roots[0] ? roots[0]->GetFullDirName() : CFastStringInt()) + stored.Path + name;
    }
}

void CSystemArchiveNod::LoadReferences()
{
    for (const SReference& reference : m_References) {
        if (!reference.Fid) ThrowUnreadable("File not found : " + HostPath(reference.Path));
        SNode& node = m_Nodes[reference.Node];
        node.IsFidItself = reference.IsFidItself;
        CSystemFid& fid = m_LoadingFid ? m_Dependencies.Redirect(*reference.Fid) : *reference.Fid;
        const bool isOther = &fid != reference.Fid.Get();
        CMwNodRef<CMwNod>& nod = m_Read.emplace_back(reference.IsFidItself ? &fid : nullptr);
        // A replacement that refers to the replaced file gets that file, and not itself.
        if (!nod && !(isOther && FindLoading(fid))) nod = LoadNodFromFid(fid);
        if (!nod && isOther) nod = LoadNodFromFid(*reference.Fid);
        node.Nod = nod.Get();
        if (!node.Nod) ThrowUnreadable("Cannot load " + HostPath(reference.Fid->GetFullFileName()));
        if (reference.IsFidItself)
            m_Dependencies.AddNamed(fid);
        else if (node.Nod->Fid)
            m_Dependencies.AddLoaded(*node.Nod->Fid);
    }
}

// Writes the body first, into memory, because what stands before it in the file is only known then.
bool CSystemArchiveNod::Compose(CMwNod& root, u32 options, CClassicBufferMemory& head, SBody& body,
                                CMwNodRef<CMwNod>* referenceToRelease)
{
    IsText = options & kSaveAsText;
    m_IsCompressed = options & kSaveCompressed;
    m_Embeds = options & kSaveEmbedded;
    ChunkAudience = options & kSaveWithoutEditorData ? R : E;
    const auto plain = std::make_shared<CBodyBuffer>();
    Buffer = plain.get();
    DoRoot(root);
    if (HasWriteFailed || !m_HeaderChunks.Build(root, m_FolderReferences)) return false;

    m_Version = kVersion;
    m_ClassId = root.GetClassId();
    m_NodeCount = u32(m_Nodes.size());
    Buffer = &head;
    DoHeader();
    WriteReferences();
    body = { plain, plain->Bytes() };
    if (referenceToRelease) *referenceToRelease = nullptr;
    if (m_IsCompressed) {
        const auto block = std::make_shared<SLzoBlock>(MakeLzoBlock(plain->Bytes()));
        body = { block, block->Bytes() };
    }
    return !HasWriteFailed && !body.StoredBytes.empty();
}

CMwNodRef<CMwNod> CSystemArchiveNod::ReadFile(std::unique_ptr<CClassicBuffer> fileToRelease)
{
    const std::shared_ptr<CFileBudget> budget =
        CBudgetedBuffer::Find(*Buffer); // the budget is still needed when `fileToRelease` is released
    DoHeader();
    CMwNodRef<CMwNod> root(CreateNodByClassId(m_ClassId));
    if (!root) ThrowUnreadable("Object of a class that is not available");
    if (m_LoadingFid) m_LoadingFid->AttachNod(*root); // if the load fails, SLoadingFile ends this link
    ReadReferences();
    if (m_IsCompressed) {
        m_Body = ReadLzoBlock(*Buffer);
        // ReadLzoBlock has logged why, unless the file ends before the block
        if (!m_Body) throw CClassicBufferException();
        TakeFromBudget(m_Body->GetSize());
    } else if (fileToRelease)
        m_Body = std::make_unique<CClassicBufferMemory>(fileToRelease->ReadRest());
    if (m_Body) Buffer = m_Body.get();
    fileToRelease = nullptr; // releases the file before others are loaded, because these may load further ones
    LoadReferences();
    DoRoot(*root);
    if (m_LoadingFid) m_Dependencies.Finish(*root, *m_LoadingFid);
    return root;
}
