#pragma once

#include "system/packs/pack_desc.h"

#include <vector>

class SSystemStdFolders;

// The shared files that the author of a file has meant by the references in it. While this object lives, the references
// lead to these files. See the table at CSystemPackManager::ResolvePackDescRef.
class CAuthorFiles {
public:
    using FContents = std::vector<CMwNodRef<CSystemPackDesc>>;
    enum ESearchStep { BeforeChecksums, AfterChecksums };

    // `isFileByOwner`: `file` was made by the player or, in a pack, by the author of the pack. If this author has
    // changed a file that `file` uses, the new version is used. `contents`: the shared files that `file` was made with.
    CAuthorFiles(CSystemFid* file, bool isFileByOwner, FContents contents = {})
        : m_IsFileByOwner(isFileByOwner), m_File(file), m_Contents(std::move(contents))
    {
    }
    // For players in the game of a host: the shared files that the host has named.
    explicit CAuthorFiles(FContents contents) : m_AreFromHost(true), m_Contents(std::move(contents)) {}
    CAuthorFiles(const CAuthorFiles&) = delete;
    ~CAuthorFiles() { s_Current = m_Former; }

    static CSystemPackDesc* Find(const SSystemStdFolders& folders, const SSha256& checksum, std::u16string_view name,
                                 ESearchStep step);
    static FContents GetFilesUsedByFileBeingRead(); // the shared files with which the file that is being read was made

private:
    const bool m_IsFileByOwner = false, m_AreFromHost = false;
    const CMwNodRef<CSystemFid> m_File;
    const FContents m_Contents;
    static inline const CAuthorFiles* s_Current = nullptr;
    const CAuthorFiles* const m_Former = std::exchange(s_Current, this);
};
