#pragma once

#include "system/packs/pack_desc.h"

#include <vector>

class CClassicArchive;

// Notes what a file was made with. Maps name blocks and items without checksums, and their files have no place for
// these. So the note is stored under the checksum of the written file. Then the file keeps its note when it is copied,
// when the map gets a new id, and when the user visits the map's host again. An object of this class has to live while
// the file is written.
class CMadeWith {
public:
    using FContents = std::vector<CMwNodRef<CSystemPackDesc>>;

    CMadeWith() = default;
    CMadeWith(const CMadeWith&) = delete;
    ~CMadeWith() { s_Current = m_Former; }

    // Reading gets the contents that the map's file was made with. Writing adds `contents` to the note.
    static void Archive(const CClassicArchive& archive, FContents& contents);
    static void Add(CSystemPackDesc& content); // does nothing unless a file is being written
    void NoteFor(CSystemFid& file) const;

    // While an object of this class lives, the game itself saves files, round after round, and not the user. The cache
    // need not keep what these files were made with, because it would soon be full for good.
    class CUnasked {
    public:
        CUnasked() = default;
        CUnasked(const CUnasked&) = delete;
        ~CUnasked() { s_IsAsked = m_WasAsked; }

    private:
        const bool m_WasAsked = std::exchange(s_IsAsked, false);
    };
    static bool IsAsked() { return s_IsAsked; }

private:
    static inline bool s_IsAsked = true;
    FContents m_Contents;
    static inline CMadeWith* s_Current = nullptr;
    CMadeWith* const m_Former = std::exchange(s_Current, this);
};
