/*
 * Makes a transfer's name, checksum, file, size and position readable as members of its class, and
 * turns the raw checksum bytes into hex text for that.
 */
#include "net/transfer/transfer_nod.h"

#include "core/text/encode.h"

MW_CLASS_TABLE(CNetFileTransferNod) = {
    .ClassId = 0x1201A000,
    .Members = {
        FIELD(Name, .Access = kRead),
        VALUE(CFastString, Checksum, .Access = kRead, GET(GetChecksumText)),
        NODE(File, CSystemFid, .Access = kRead),
        FIELD(TotalSize, .Access = kRead),
        FIELD(CurrentOffset, .Access = kRead),
    },
};

CFastString CNetFileTransferNod::GetChecksumText() const
{
    return BytesToHex({ reinterpret_cast<const char*>(Checksum.data()), Checksum.size() });
}
