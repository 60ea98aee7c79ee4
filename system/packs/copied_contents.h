#pragma once

#include "system/packs/pack_desc.h"

#include <vector>

class CClassicArchive;

// Lets copies in memory, and the steps of an undo, refer to the very contents of their original. By its checksum a sign
// that was drawn anew meanwhile would not be found, because nothing has its former checksum any more. While this object
// lives, a copy is written or read.
class CCopiedContents {
public:
    using FContents = std::vector<CMwNodRef<CSystemPackDesc>>;

    // `contents` is null for a file within the copy, which is written as any other file.
    explicit CCopiedContents(FContents* contents) : m_Contents(contents) {}
    CCopiedContents(const CCopiedContents&) = delete;
    ~CCopiedContents() { s_Current = m_Former; }

    static constexpr u8 kMark = 0xFF; // written in place of a reference's version
    // Returns false if the reference is to be written as in a file.
    static bool Write(CClassicArchive& archive, CSystemPackDesc* content);
    static bool Read(CClassicArchive& archive, CMwNodRef<CSystemPackDesc>* content); // reads what follows the mark

private:
    FContents* const m_Contents;
    static inline const CCopiedContents* s_Current = nullptr;
    const CCopiedContents* const m_Former = std::exchange(s_Current, this);
};
