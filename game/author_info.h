#pragma once

#include "core/text/text.h"

// Who made a map or a replay, as its file says.
struct SGameCtnAuthorInfo {
    void Archive(CClassicArchive& archive);
    bool operator==(const SGameCtnAuthorInfo&) const = default;

    CFastString Login;
    CFastStringInt NickName, ZonePath;
    CFastString ExtraInfo;
};
