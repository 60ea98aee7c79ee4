#pragma once

#include "core/archive.h"
#include "system/fids.h"
#include "system/load_dependencies.h"

#include <unordered_map>

inline constexpr u32 kMaxNodeCount = CFileBudget::kMaxObjects; // the most objects in one file

// How an object is saved. Objects from other files are only named by their file. With kSaveEmbedded, most are saved
// within the new file.
enum ESystemSave : u32 {
    kSaveAsText = 1,
    kSaveCompressed = 2,
    kSaveEmbedded = 4,
    // Leaves out the chunks that only editors need. If no other option is given, SaveNodToFid and SaveNodToFile save as
    // text or compressed if `Text` or `Compressed` of the file id is set.
    kSaveWithoutEditorData = 8,
};

// Returns a copy of an object and of all objects that it holds. The objects in `shared` are not copied, and neither are
// objects from other files: the copy refers to them, or to what the load parameters put in their place. If the copy is
// made for a file that is being read, `budget` is the budget of that file.
template <class T>
CMwNodRef<T> CloneNodViaArchive(T& nod, std::span<CMwNod* const> shared = {}, CFileBudget* budget = nullptr);

// Reads and writes an object with all that it holds, in the form of a resource file. Each object is stored where it is
// first met. After that, it is named by its number.
class CSystemArchiveNod : public CClassicArchive {
public:
    // LoadNodFromFid and LoadNodFromPath return the object of a file, or null if the file does not give one. An object
    // that is already loaded with the same load parameters is not read again.
    static SMwNodResult<CMwNod> LoadNodFromFid(CSystemFid& fid);
    static CMwNodRef<CMwNod> LoadNodFromPath(std::u16string_view path, CSystemFids* folder = nullptr);

    // A failed save is logged. It leaves the old file as it was, unless the user may write to this file, but not
    // replace it: see CHostFile::Replaces. With `ifChanged`, a resource file that already holds the same bytes is not
    // written. A caller that needs the object no more can pass its last reference as `referenceToRelease`. For a
    // resource file, this reference is released before the file is compressed, to free the memory.
    [[nodiscard]] static SResult SaveNodToFid(CSystemFid& fid, CMwNod& nod, u32 options = kSaveWithoutEditorData,
                                              bool ifChanged = false, CMwNodRef<CMwNod>* referenceToRelease = nullptr);
    [[nodiscard]] static SResult SaveNodToFile(std::u16string_view path, CMwNod& nod, CSystemFids* folder = nullptr,
                                               u32 options = kSaveWithoutEditorData, bool ifChanged = false);

    // SaveNodToBuffer and LoadNodFromBuffer begin at the buffer's position. Files that the object refers to are named
    // relative to `folder`. Without a folder, an object that refers to files on the disk cannot be saved.
    static bool SaveNodToBuffer(CClassicBuffer& buffer, CMwNod& nod, u32 options = kSaveWithoutEditorData,
                                CSystemFids* folder = nullptr);
    static SMwNodResult<CMwNod> LoadNodFromBuffer(CClassicBuffer& buffer, CSystemFids* folder = nullptr);

    // Returns a file and all files that it refers to, directly or through others. Only the references in resource files
    // count. The file itself comes first. The full names of those that are not found go into `missing`.
    static std::vector<CMwNodRef<CSystemFid>> CollectFileDependencies(CSystemFid& fid,
                                                                      std::vector<CFastStringInt>* missing);
    static bool ReadHeaderOnly(CClassicBuffer& buffer, u32* classId, SSystemHeaderChunks* chunks);
    // Returns the files that are being loaded now, the outermost first. Each file is needed by the one before it.
    static std::span<CSystemFid* const> GetLoadingFiles();

    // Files whose objects are of these classes may refer to each other in a ring. The last file then gets the object of
    // the first file before this object is complete. The objects may keep each other alive: see
    // CGameCtnBlockInfo::ReleaseUnusedCycles.
    static inline std::vector<u32> ClassesAllowedInRings = { ClassIdOf<CGameCtnBlockInfo> };

    CSystemArchiveNod(CClassicBuffer& buffer, EDirection direction, EChunkAudience chunkAudience = R);
    ~CSystemArchiveNod() override;

    void DoRoot(CMwNod& root);
    void DoNodPtr(CMwNod** nod, u32 expectedClass) override;
    void DoFid(CMwNodRef<CSystemFid>* fid) override;
    void DoFids(CMwNodRef<CSystemFids>* folder) override; // files hold the folder's path below the data folder

    // Archives a reference from an object to the one that holds it. This reference is not used: writes null, and
    // ignores what it reads. Does nothing if the archive is no CSystemArchiveNod.
    static void DoUnusedHolderReference(CClassicArchive& archive);
    std::shared_ptr<void> MobilNumberTable; // the mobils that DoMobilPtr names by their numbers here

private:
    template <class T>
    friend CMwNodRef<T> CloneNodViaArchive(T& nod, std::span<CMwNod* const> shared, CFileBudget* budget);

    struct SNode {
        CMwNod* Nod = nullptr;
        bool IsFidItself = false; // the reference is to the file itself, not to the object in it
        bool IsOpen = false;      // the object's chunks are still being read or written
    };
    // Another file that the object refers to, or one of the objects that Clone gets as `shared`.
    struct SReference {
        CMwNodRef<CSystemFid> Fid; // null if the file was not found, and for `shared` objects
        u32 Node;
        bool IsFidItself;
        CFastStringInt Path = {}; // the full path of the file if it was not found, otherwise empty
    };

    // Returns the file id whose object is being loaded, which is `fid` or another alias of the same file. Returns null
    // if there is none.
    static CSystemFid* FindLoading(const CSystemFid& fid);
    static SMwNodResult<CMwNod> LoadNonResourceFile(CSystemFid& fid);
    static CMwNodRef<CMwNod> Clone(CMwNod& nod, std::span<CMwNod* const> shared, CFileBudget* budget);
    struct SBody {
        std::shared_ptr<const void> Owner;
        std::span<const u8> StoredBytes;
    };
    bool Compose(CMwNod& root, u32 options, CClassicBufferMemory& head, SBody& body,
                 CMwNodRef<CMwNod>* referenceToRelease = nullptr);
    // Reads the object from Buffer. `fileToRelease`, if given, owns this buffer, and is released as soon as all bytes
    // are read.
    CMwNodRef<CMwNod> ReadFile(std::unique_ptr<CClassicBuffer> fileToRelease = nullptr);
    void DoHeader();
    void WriteReferences();
    void ReadReferences();
    void LoadReferences();
    [[noreturn]] void ThrowUnreadable(std::string_view message) const;

    bool WriteNodeNumber(CMwNod* nod, u32* index);
    u32 ReadNodeNumber();
    void WriteNod(CMwNod* nod);
    CMwNod* ReadNod(u32 index, u32 expectedClass);
    void DoChunks(u32 index);

    std::unique_ptr<CClassicBufferMemory> m_Body;
    CSystemFids* m_Folder = nullptr;    // the folder of the file
    CSystemFid* m_LoadingFid = nullptr; // the file of the object that is being loaded
    bool m_Embeds = false;

    u16 m_Version;
    u32 m_ClassId = 0;
    bool m_IsCompressed = false;
    SSystemHeaderChunks m_HeaderChunks;

    u32 m_NodeCount = kMaxNodeCount;
    std::vector<SNode> m_Nodes;
    std::unordered_map<const CMwNod*, u32> m_NodeNumbers; // while writing: the number that each object has in the file
    std::vector<CMwNodRef<CMwNod>> m_Read;                // keeps objects alive while others that name them are read
    std::vector<SReference> m_References;
    // while writing: the paths, below the data folder, of the folders to which the object refers
    std::vector<CFastStringInt> m_FolderReferences;
    u32 m_Depth = 0;

    CLoadDependencies m_Dependencies;
};

template <class T> CMwNodRef<T> CloneNodViaArchive(T& nod, std::span<CMwNod* const> shared, CFileBudget* budget)
{
    return static_cast<T*>(CSystemArchiveNod::Clone(nod, shared, budget).Get());
}

// Also returns null if the file holds an object of another class.
template <class T> SMwNodResult<T> LoadNodRefFromFid(CSystemFid& fid)
{
    const SMwNodResult<CMwNod> nod = CSystemArchiveNod::LoadNodFromFid(fid);
    if (T* const object = NodAs<T>(nod.Get())) return object;
    return SResult{ nod ? u"The file holds something else" : nod.Why };
}
