#pragma once

#include "core/text/text.h"

#include <optional>

class CGameNetwork;

// What a remote call asks for, in words for the players who vote on it.
struct SRemoteCallText {
    CFastString Method;
    std::vector<CFastString> Parameters;
    CFastString Shown;       // the parameters as text, in which maps are named and not numbered
    bool NamesNoMap = false; // the call names a map by a number that no map has
};
std::optional<SRemoteCallText> DescribeRemoteCall(const CGameNetwork& session, const CFastString& request);
