#pragma once

#include "core/text/text.h"
#include "system/crypto/digest.h"

class CGameMasterAnswer;
class CSystemFid;

// A file that an answer names, to be fetched by whoever needs it. It lies in the cache under its checksum: no name from
// outside becomes a path, and what does not fit its checksum is not there.
struct SDownloadedData {
    bool IsPresent() const;
    CFastString Read() const; // empty when it is not there

    CFastString Url;
    SSha256 Checksum = {};
    CSystemFid* File = nullptr;
};

// Those that the answer lists. The ending tells what they hold.
std::vector<SDownloadedData> ReadDownloadedData(const CGameMasterAnswer& answer, std::u16string_view ending);
