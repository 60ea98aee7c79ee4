#pragma once

#include "core/text/text.h"

#include <optional>

class CGameNetwork;

// What a remote call asks for, in words for those who decide on it.
struct SRemoteCallText {
    CFastString Method;
    std::vector<CFastString> Parameters;
    CFastString Shown;       // the parameters, with the names of maps for their numbers
    bool NamesNoMap = false; // there is none of that number
};
std::optional<SRemoteCallText> DescribeRemoteCall(const CGameNetwork& session, const CFastString& request);
