#pragma once

#include "core/text/text.h"

#include <optional>

class CGameNetwork;

// The method and the parameters of a remote call on which players vote, as texts.
struct SRemoteCallText {
    CFastString Method;
    std::vector<CFastString> Parameters;
    CFastString ParametersWithMapNames; // all parameters in one text
    bool IsMapUnknown = false;          // the call names a map by a number that no map has
};
std::optional<SRemoteCallText> DescribeRemoteCall(const CGameNetwork& session, const CFastString& request);
