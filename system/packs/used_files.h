#pragma once

#include "system/packs/pack_desc.h"

#include <vector>

class CClassicArchive;

// Notes what a file was made with. Maps name blocks and items without their checksums, and have no place for these.
// When a file with a map is written, the note is therefore stored in the cache, under the checksum of that file, so
// that the note also counts for copies. SaveNodToFid has an object of this class while it writes a resource file.
class CUsedFilesRecorder {
public:
    using FContents = std::vector<CMwNodRef<CSystemPackDesc>>;

    CUsedFilesRecorder() = default;
    CUsedFilesRecorder(const CUsedFilesRecorder&) = delete;
    ~CUsedFilesRecorder() { s_Current = m_Former; }

    // When `archive` reads, fills `contents` with what the file that is being read was made with. When it writes, adds
    // `contents` to the note. Nothing is read from `archive`, or written to it.
    static void NoteOrRecallContents(const CClassicArchive& archive, FContents& contents);
    // notes that the file being written needs `content`; does nothing if no file is being written
    static void Add(CSystemPackDesc& content);
    void NoteFor(CSystemFid& file) const;

    // To be kept while the game saves a file by itself, such as the replay of each round. The cache need not keep what
    // such files were made with: otherwise, it would soon be full for good.
    class CWhileGameSaves {
    public:
        CWhileGameSaves() = default;
        CWhileGameSaves(const CWhileGameSaves&) = delete;
        ~CWhileGameSaves() { s_IsSaveByUser = m_WasSaveByUser; }

    private:
        const bool m_WasSaveByUser = std::exchange(s_IsSaveByUser, false);
    };
    static bool IsSaveByUser() { return s_IsSaveByUser; }

private:
    static inline bool s_IsSaveByUser = true;
    FContents m_Contents;
    static inline CUsedFilesRecorder* s_Current = nullptr;
    CUsedFilesRecorder* const m_Former = std::exchange(s_Current, this);
};
