#pragma once

#include "core/archive.h"
#include "system/fids.h"
#include "system/load_dependencies.h"

#include <unordered_map>

inline constexpr u32 kMaxNodeCount = CFileBudget::kMaxObjects; // in one file

// How an object is saved. Other files that it refers to are named unless it takes their objects in.
enum ESystemSave : u32 {
    kSaveAsText = 1,
    kSaveCompressed = 2,
    kSaveEmbedded = 4,
    kSaveForReading = 8, // letter R: without what only editors need. Alone: text and compressed as the file id says
};

// A copy with copies of all that the object holds, but for those that both are to share; other files are referred to
// as the object does. What is copied for a file takes from its budget.
template <class T>
CMwNodRef<T> CloneNodViaArchive(T& nod, std::span<CMwNod* const> shared = {}, CFileBudget* budget = nullptr);

// An object with all that it holds, as a resource file has it. Every object stands where it is first met; from then
// on it is named by its place in the file's table of nodes.
class CSystemArchiveNod : public CClassicArchive {
public:
    // What is loaded already is not read again. Null, and a line in the log, when the file does not give its object.
    static CMwNodRef<CMwNod> LoadNodFromFid(CSystemFid& fid);
    static CMwNodRef<CMwNod> LoadNodFromPath(std::u16string_view path, CSystemFids* folder = nullptr);

    // A failed save leaves the old file. If changed: a file that holds the same bytes already is not touched. The owner
    // of an object that nobody needs any more may lend his reference: it is let go before the file is compressed.
    static bool SaveNodToFid(CSystemFid& fid, CMwNod& nod, u32 options = kSaveForReading, bool ifChanged = false,
                             CMwNodRef<CMwNod>* lastOwner = nullptr);
    static bool SaveNodToFile(std::u16string_view path, CMwNod& nod, CSystemFids* folder = nullptr,
                              u32 options = kSaveForReading, bool ifChanged = false);

    // Both work from the buffer's position on. Files that the object refers to are named as seen from the folder.
    static bool SaveNodToBuffer(CClassicBuffer& buffer, CMwNod& nod, u32 options = kSaveForReading,
                                CSystemFids* folder = nullptr);
    static CMwNodRef<CMwNod> LoadNodFromBuffer(CClassicBuffer& buffer, CSystemFids* folder = nullptr);

    // The files that a file needs, itself first; the full names of those that are not there go into the other list.
    static std::vector<CMwNodRef<CSystemFid>> CollectFileDependencies(CSystemFid& fid,
                                                                      std::vector<CFastStringInt>* missing);
    static bool ReadHeaderOnly(CClassicBuffer& buffer, u32* classId, SSystemHeaderChunks* chunks);
    static std::span<CSystemFid* const> GetLoadingFiles(); // outermost first

    // Files whose objects are of these classes may refer to each other in a ring: the last gets the first unfinished.
    // The classes hold such references by links, which keep nothing alive.
    static inline std::vector<u32> RingClasses = { ClassIdOf<CGameCtnBlockInfo> };

    CSystemArchiveNod(CClassicBuffer& buffer, EDirection direction, ELetter letter = R);
    ~CSystemArchiveNod() override;

    void DoRoot(CMwNod& root);
    void DoNodPtr(CMwNod** nod, u32 expectedClass) override;
    void DoFid(CMwNodRef<CSystemFid>* fid) override;
    void DoFids(CMwNodRef<CSystemFids>* folder) override; // named as seen from the data folder

    // For a class that names its holder: written as none, and dropped when read.
    static void SkipHolder(CClassicArchive& archive);
    std::shared_ptr<void> MobilTable; // of DoMobilPtr

private:
    template <class T>
    friend CMwNodRef<T> CloneNodViaArchive(T& nod, std::span<CMwNod* const> shared, CFileBudget* budget);

    struct SNode {
        CMwNod* Nod = nullptr;
        bool IsFid = false;  // the file itself is meant, not the object in it
        bool IsOpen = false; // its chunks are still being read or written
    };
    // Another file, in the order of first use.
    struct SReference {
        CMwNodRef<CSystemFid> Fid; // null when there is no such file
        u32 Node;
        bool IsFid;
        CFastStringInt Path = {}; // of a file that is not there, in full
    };

    static CSystemFid* FindLoading(const CSystemFid& fid); // null when the file is not being loaded
    static CMwNodRef<CMwNod> LoadOtherFile(CSystemFid& fid);
    static CMwNodRef<CMwNod> Clone(CMwNod& nod, std::span<CMwNod* const> shared, CFileBudget* budget);
    struct SBody {
        std::shared_ptr<const void> Owner;
        std::span<const u8> Bytes;
    };
    bool Compose(CMwNod& root, u32 options, CClassicBufferMemory& head, SBody& body,
                 CMwNodRef<CMwNod>* lastOwner = nullptr);
    CMwNodRef<CMwNod> ReadFile(std::unique_ptr<CClassicBuffer> file = nullptr); // lets go of it when it has all
    void DoHeader();
    void WriteReferences();
    void ReadReferences();
    void LoadReferences();
    [[noreturn]] void ThrowMissing(std::string_view what) const;

    bool WritePlace(CMwNod* nod, u32* index);
    u32 ReadPlace();
    void WriteNod(CMwNod* nod);
    CMwNod* ReadNod(u32 index, u32 expectedClass);
    void DoChunks(u32 index);

    std::unique_ptr<CClassicBufferMemory> m_Body;
    CSystemFids* m_Folder = nullptr; // the file's
    CSystemFid* m_Fid = nullptr;     // of the object being loaded
    bool m_Embeds = false;

    u16 m_Version;
    u32 m_ClassId = 0;
    bool m_IsCompressed = false;
    SSystemHeaderChunks m_HeaderChunks;

    u32 m_NodeCount = kMaxNodeCount;
    std::vector<SNode> m_Nodes;
    std::unordered_map<const CMwNod*, u32> m_Places; // while writing
    std::vector<CMwNodRef<CMwNod>> m_Read;           // held until the last one that names them was read
    std::vector<SReference> m_References;
    std::vector<CFastStringInt> m_Folders; // that the object refers to, below the data folder
    u32 m_Depth = 0;

    CLoadDependencies m_Dependencies;
};

template <class T> CMwNodRef<T> CloneNodViaArchive(T& nod, std::span<CMwNod* const> shared, CFileBudget* budget)
{
    return static_cast<T*>(CSystemArchiveNod::Clone(nod, shared, budget).Get());
}

// Null as well when the file holds an object of another class.
template <class T> CMwNodRef<T> LoadNodRefFromFid(CSystemFid& fid)
{
    const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromFid(fid);
    return nod && nod->IsKindOf(ClassIdOf<T>) ? static_cast<T*>(nod.Get()) : nullptr;
}
