#pragma once

#include "core/nod_link.h"

#include <string_view>

class CSystemFid;
class SSystemStdFolders;

// Content is told by its checksum: of two files with one name neither takes the place of the other. Only what somebody
// names in a file of his own follows what he does to it. While this lasts such a file is read, which means what lies
// there now: in the same pack, or else on the disk.
class CAuthorFiles {
public:
    explicit CAuthorFiles(CSystemFid* file); // null: it is somebody else's
    CAuthorFiles(const CAuthorFiles&) = delete;
    ~CAuthorFiles();

    static CSystemFid* Find(const SSystemStdFolders& folders, std::u16string_view name);

private:
    const CMwNodRef<CSystemFid> m_File;
    const CAuthorFiles* const m_Former;
    static const CAuthorFiles* s_Current;
};
