#pragma once

#include "core/commands/routine.h"
#include "net/master/server.h"

#include <functional>
#include <optional>

// Routines that download small documents from the web, or check whether a document there is newer than a local file.
// Destroying the routine stops the request.

struct SGameWebRequest {
    CFastString Url;
    ENetHttpContext Context = {};
    std::optional<CFastString> Post = {};
    std::function<bool()> IsCancelled = [] { return false; }; // asked in each frame
    SWebRestrictions Restrictions = {};
};
struct SGameWebDocument {
    s32 Error = 0;
    CFastString Content;
    u64 Time = 0;             // when the document was last changed, as a file time
    CFastString OtherHostUrl; // where the document came from, if a redirect led to another host; otherwise empty
};
CMwRoutineOf<SGameWebDocument> FetchDocument(CMwNodLink<CNetMasterServer> server, SGameWebRequest request);

struct SGameWebDate {
    s32 Error = 0;
    bool IsUpToDateOrUnknown = true;
    u64 Time = 0;
};
CMwRoutineOf<SGameWebDate> CheckDate(CMwNodLink<CNetMasterServer> server, SGameWebRequest request, u64 localTime);
