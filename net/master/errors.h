#pragma once

#include "core/text/text.h"

class CNetHttpResult;

// Beside these, errors are HTTP's own, the numbers of web connections, and what the master server answers.
enum ENetMasterError : s32 {
    kNetBadReply = -1,
    kNetServerError = -2,
    kNetNotConnected = -3,
    kNetNoInternet = -4,
    kNetCancelled = -5,
    kNetInvalidUrl = -8,
};

s32 GetNetMasterError(const CNetHttpResult& result); // why it is not done; 0 when it is
CFastStringInt GetNetMasterErrorText(s32 code);      // for the player
bool IsLoginRefused(s32 code);                       // not only this visit, or this request
