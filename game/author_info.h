#pragma once

#include "core/text/text.h"

// The player who has made a file, such as a map or a replay.
struct SGameCtnAuthorInfo {
    void Archive(CClassicArchive& archive);
    bool operator==(const SGameCtnAuthorInfo&) const = default;

    CFastString Login;
    CFastStringInt NickName, ZonePath;
    CFastString ExtraInfo;
};
