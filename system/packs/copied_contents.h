#pragma once

#include "system/packs/pack_desc.h"

#include <vector>

class CClassicArchive;

// Makes the references to shared files in a copy in memory, or in a step of undo, lead to the same CSystemPackDesc
// objects as those of the original. Code that writes or reads such a copy keeps an object of this class meanwhile. A
// checksum would not find a file that was changed in between, such as a sign that was drawn anew.
class CMemoryCopyContents {
public:
    using FContents = std::vector<CMwNodRef<CSystemPackDesc>>;

    // With null for `contents`, references are written as in any file. SaveNodToBuffer needs this when it is called
    // while a copy is written.
    explicit CMemoryCopyContents(FContents* contents) : m_Contents(contents) {}
    CMemoryCopyContents(const CMemoryCopyContents&) = delete;
    ~CMemoryCopyContents() { s_Current = m_Former; }

    // The first byte of a reference in a copy. In files, the version of the reference stands there.
    static constexpr u8 kMark = 0xFF;
    // Returns false, and writes nothing, if the caller must write the reference as in a file.
    static bool WriteReference(CClassicArchive& archive, CSystemPackDesc* content);
    // reads what WriteReference put after kMark
    static bool ReadReference(CClassicArchive& archive, CMwNodRef<CSystemPackDesc>* content);

private:
    FContents* const m_Contents;
    static inline const CMemoryCopyContents* s_Current = nullptr;
    const CMemoryCopyContents* const m_Former = std::exchange(s_Current, this);
};
