#pragma once

#include "core/commands/routine.h"
#include "net/master/server.h"

#include <functional>

// For routines: small things from the web, and what became of them. Destroying the routine stops the request.

struct SGameWebRequest {
    CFastString Url;
    ENetHttpContext Context = {};
    std::optional<CFastString> Post = {};
    std::function<bool()> IsCancelled = [] { return false; }; // asked in each frame
    SWebLimits Limits = {};
};
struct SGameWebDocument {
    s32 Error = 0;
    CFastString Content;
    u64 Time = 0;                 // when it changed, as files count it
    bool IsFromOtherHost = false; // the server led there
};
CMwRoutineOf<SGameWebDocument> FetchDocument(CMwNodLink<CNetMasterServer> server, SGameWebRequest request);

struct SGameWebDate {
    s32 Error = 0;
    bool IsUpToDate = true; // as long as nobody says otherwise
    u64 Time = 0;
};
CMwRoutineOf<SGameWebDate> CheckDate(CMwNodLink<CNetMasterServer> server, SGameWebRequest request, u64 localTime);
