#pragma once

#include "system/async_io.h"
#include "system/crypto/digest.h"
#include "system/fid.h"

class CNetFileTransfer;

// A file that is being fetched, or sent to another player.
class CNetFileTransferNod : public CMwNod {
    MW_CLASS(CNetFileTransferNod, CMwNod)

    CFastStringInt Name;
    SSha256 Checksum = {}; // zeros: not known
    CMwNodRef<CSystemFid> File;
    u32 TotalSize = 0;
    u32 CurrentOffset = 0; // the place in the file of the next bytes to queue for the disk, or to send
    CNetFileTransfer& Manager;

protected:
    explicit CNetFileTransferNod(CNetFileTransfer& manager) : Manager(manager) {}

    CSystemFile m_File; // a download's temporary file, or the file that an upload sends; not always open

private:
    CFastString GetChecksumText() const;
};
