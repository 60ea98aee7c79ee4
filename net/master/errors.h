#pragma once

#include "core/text/text.h"

class CNetHttpResult;

// The game's own error codes. Most other codes are HTTP status codes, error numbers of web connections, or error
// numbers that the master server answers.
enum ENetMasterError : s32 {
    kNetBadReply = -1,
    kNetServerError = -2,
    kNetNotConnected = -3,
    kNetNoInternet = -4,
    kNetCancelled = -5,
    kNetInvalidUrl = -8,
};

s32 GetHttpResultError(const CNetHttpResult& result); // returns 0 if the request is done, or else the error
CFastStringInt GetNetMasterErrorText(s32 code);       // the player is shown this text
// Returns whether the error `code` means that the master server refuses a login: the player's own, or one that the
// request names.
bool IsLoginRefused(s32 code);
