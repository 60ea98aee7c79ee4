#pragma once

#include "core/archive.h"
#include "system/header_chunks.h"

#include <unordered_map>

enum ESystemSave : u32 {
    kSaveAsText = 1,
    kSaveCompressed = 2,
    kSaveForReading = 8, // letter R: without what only editors need
};

inline constexpr u32 kMaxNodeCount = 50000; // in one file

// An object with all that it holds, as a resource file has it. Every object stands where it is first met; from then
// on it is named by its place in the file's table of nodes.
class CSystemArchiveNod : public CClassicArchive {
public:
    // Both work from the buffer's position on. Loading answers null when the data is damaged.
    static bool SaveNodToBuffer(CClassicBuffer& buffer, CMwNod& nod, u32 options = kSaveForReading);
    static CMwNodRef<CMwNod> LoadNodFromBuffer(CClassicBuffer& buffer);

    CSystemArchiveNod(CClassicBuffer& buffer, EDirection direction, ELetter letter = R);
    ~CSystemArchiveNod() override;

    void DoRoot(CMwNod& root);
    void DoNodPtr(CMwNod** nod, u32 expectedClass) override;

private:
    struct SNode {
        CMwNod* Nod = nullptr;
        bool IsOpen = false; // its chunks are still being read or written
    };

    bool WriteFile(CMwNod& root, u32 options);
    CMwNodRef<CMwNod> ReadFile();
    void DoHeader();
    void DoReferences();
    void WriteNod(CMwNod* nod);
    CMwNod* ReadNod(u32 expectedClass);
    void DoChunks(u32 index);

    std::vector<SNode> m_Nodes;
    std::vector<CMwNodRef<CMwNod>> m_Read;           // held until the last one that names them was read
    std::unordered_map<const CMwNod*, u32> m_Places; // while writing
    u32 m_NodeCount;
    u32 m_Depth = 0;

    u16 m_Version;
    u32 m_ClassId = 0;
    bool m_IsCompressed = false;
    SSystemHeaderChunks m_HeaderChunks;
};
