#pragma once

#include "system/packs/pack_desc.h"

#include <vector>

class CClassicArchive;

// Copies in memory, and the steps of an undo, name the very contents of their original: a sign that was drawn anew
// meanwhile is on them, too, though nothing has its former checksum any more. While this lives a copy is written or
// read.
class CCopiedContents {
public:
    using FContents = std::vector<CMwNodRef<CSystemPackDesc>>;

    explicit CCopiedContents(FContents* contents) : m_Contents(contents) {} // null: a file within the copy, as others
    CCopiedContents(const CCopiedContents&) = delete;
    ~CCopiedContents() { s_Current = m_Former; }

    static constexpr u8 kMark = 0xFF;                                      // in place of a reference's version
    static bool Write(CClassicArchive& archive, CSystemPackDesc* content); // false: as in a file
    static bool Read(CClassicArchive& archive, CMwNodRef<CSystemPackDesc>* content); // what follows the mark

private:
    FContents* const m_Contents;
    static inline const CCopiedContents* s_Current = nullptr;
    const CCopiedContents* const m_Former = std::exchange(s_Current, this);
};
