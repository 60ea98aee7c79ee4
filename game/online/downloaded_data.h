#pragma once

#include "core/text/text.h"
#include "system/crypto/digest.h"

class CGameMasterAnswer;
class CSystemFid;

// A file that an answer of the master server names. Code that needs the file fetches it. The file lies in the cache
// under its checksum, so that no name from outside becomes a path. A file that does not fit its checksum counts as
// missing.
struct SDownloadedData {
    bool IsPresent() const;
    CFastString Read() const; // returns an empty text if the file is missing

    CFastString Url;
    SSha256 Checksum = {};
    CSystemFid* File = nullptr;
};

// Returns the files that the answer lists with a web address and a checksum. `endingInCache` is the ending of their
// names in the cache.
std::vector<SDownloadedData> ReadDownloadList(const CGameMasterAnswer& answer, std::u16string_view endingInCache);
