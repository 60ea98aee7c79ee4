#pragma once

#include "core/nod_link.h"
#include "system/crypto/sha256.h"
#include "system/file.h"

// A file that is being downloaded. It replaces the old one when it is complete. If it is given up before that, the old
// one stays.
class CGameIncomingFile {
public:
    explicit CGameIncomingFile(CSystemFid& target);
    ~CGameIncomingFile();

    SResult Append(std::string_view bytes);
    SSha256 FinishChecksum() { return m_Checksum.Finish(); } // to be called when all bytes are here
    SResult Install();                                       // leaves the old file in place if it fails
    CSystemFid& GetTarget() const { return *m_Target; }

private:
    const CMwNodRef<CSystemFid> m_Target;
    const SResult m_IsWritable;
    CSystemFile m_File;
    CSha256 m_Checksum;
};
