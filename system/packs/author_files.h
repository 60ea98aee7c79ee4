#pragma once

#include "system/packs/pack_desc.h"

#include <vector>

class SSystemStdFolders;

// The shared files that a file was made with. While this object lives, references in that file lead to them. See the
// table at CSystemPackManager::ResolvePackDescRef.
class CAuthorFiles {
public:
    using FContents = std::vector<CMwNodRef<CSystemPackDesc>>;
    enum EUse { BeforeChecksums, AfterChecksums };

    // `isByOwner`: the files beside `file` count as those of its author. `contents`: what `file` was made with.
    CAuthorFiles(CSystemFid* file, bool isByOwner, FContents contents = {})
        : m_IsByOwner(isByOwner), m_File(file), m_Contents(std::move(contents))
    {
    }
    // For players in the game of a host: the shared files that the host has named.
    explicit CAuthorFiles(FContents contents) : m_AreFromHost(true), m_Contents(std::move(contents)) {}
    CAuthorFiles(const CAuthorFiles&) = delete;
    ~CAuthorFiles() { s_Current = m_Former; }

    static CSystemPackDesc* Find(const SSystemStdFolders& folders, const SSha256& checksum, std::u16string_view name,
                                 EUse use);
    static FContents GetContents(); // the shared files with which the file that is being read was made

private:
    const bool m_IsByOwner = false, m_AreFromHost = false;
    const CMwNodRef<CSystemFid> m_File;
    const FContents m_Contents;
    static inline const CAuthorFiles* s_Current = nullptr;
    const CAuthorFiles* const m_Former = std::exchange(s_Current, this);
};
