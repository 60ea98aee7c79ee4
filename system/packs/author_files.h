#pragma once

#include "system/packs/pack_desc.h"

#include <vector>

class SSystemStdFolders;

// Content is told by its checksum: of two files with one name neither takes the place of the other. But who has made a
// map goes on working at its songs and signs: to him their names count first, to others where nothing has the bytes any
// more. While this lasts such a map or replay is read.
class CAuthorFiles {
public:
    using FContents = std::vector<CMwNodRef<CSystemPackDesc>>;
    enum EUse { BeforeChecksums, AfterChecksums };

    // Names mean what lies there now. To the author: in the same pack as the file, or else on the disk. To others what
    // a host has told on a former visit comes first.
    CAuthorFiles(CSystemFid* file, bool isByOwner, FContents contents = {})
        : m_IsByOwner(isByOwner), m_File(file), m_Contents(std::move(contents))
    {
    }
    // As its host tells it to those who play with him.
    explicit CAuthorFiles(FContents contents) : m_AreTold(true), m_Contents(std::move(contents)) {}
    CAuthorFiles(const CAuthorFiles&) = delete;
    ~CAuthorFiles() { s_Current = m_Former; }

    static CSystemPackDesc* Find(const SSystemStdFolders& folders, std::u16string_view name, EUse use);

private:
    CSystemPackDesc* FindTold(std::u16string_view name) const;
    CSystemPackDesc* FindHere(const SSystemStdFolders& folders, std::u16string_view name, EUse use) const;

    const bool m_IsByOwner = false, m_AreTold = false;
    const CMwNodRef<CSystemFid> m_File;
    const FContents m_Contents;
    static inline const CAuthorFiles* s_Current = nullptr;
    const CAuthorFiles* const m_Former = std::exchange(s_Current, this);
};
