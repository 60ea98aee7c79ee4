#pragma once

#include "system/packs/pack_desc.h"

#include <vector>

class CClassicArchive;

// Maps name blocks and items without checksums, and their files have no place for these. What a map was made with is
// noted when a file with it is written, by the checksum of that file: then neither a copy, nor a new id, nor a later
// visit to its host parts them. While this lives a file is written.
class CMadeWith {
public:
    using FContents = std::vector<CMwNodRef<CSystemPackDesc>>;

    CMadeWith() = default;
    CMadeWith(const CMadeWith&) = delete;
    ~CMadeWith() { s_Current = m_Former; }

    static void Archive(const CClassicArchive& archive, FContents& contents); // of a map, as a part of its file
    static void Add(CSystemPackDesc& content);                                // if a file is written
    void NoteFor(CSystemFid& file) const;

    // While this lives the game saves by itself, round after round. The cache need not keep what such a file was made
    // with: it would be full for good.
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
