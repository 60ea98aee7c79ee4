#pragma once

#include "system/packs/pack_desc.h"

#include <span>

class SSystemStdFolders;

// Content is told by its checksum: of two files with one name neither takes the place of the other. Only what somebody
// names in a file of his own follows what he does to it. While this lasts such a file is read.
class CAuthorFiles {
public:
    using FContents = std::span<const CMwNodRef<CSystemPackDesc>>;

    // It means what lies there now: in the same pack, or else on the disk. Null: it is somebody else's.
    explicit CAuthorFiles(CSystemFid* file) : m_File(file) {}
    // As he tells it to those who play with him.
    explicit CAuthorFiles(FContents contents) : m_Contents(contents) {}
    CAuthorFiles(const CAuthorFiles&) = delete;
    ~CAuthorFiles() { s_Current = m_Former; }

    static CSystemPackDesc* Find(const SSystemStdFolders& folders, std::u16string_view name);

private:
    CSystemPackDesc* FindOnDisk(const SSystemStdFolders& folders, std::u16string_view name) const;

    const CMwNodRef<CSystemFid> m_File;
    const FContents m_Contents;
    static inline const CAuthorFiles* s_Current = nullptr;
    const CAuthorFiles* const m_Former = std::exchange(s_Current, this);
};
