#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "core/pace.h"
#include "net/http/client.h"
#include "script/machine/value.h"

// A web request of a script, which looks at it until it is completed.
class CNetScriptHttpRequest : public CMwNod {
    MW_CLASS(CNetScriptHttpRequest, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }
    void Update();
    ~CNetScriptHttpRequest() override;
    void Await(CNetHttpResult* result);          // null when it could not be asked for
    void Hold(u64 size) { m_Memory.Take(size); } // of the script's memory, for what is sent

    CMwId Id; // by which scripts find it
    CFastString Result;
    u32 StatusCode = 0; // 200 for a whole answer
    bool IsCompleted = false;
    std::unique_ptr<CNetHttpClient> Client;
    CMwNodRef<CNetHttpResult> HttpResult;

private:
    CScriptMemoryShare m_Memory;
    u64 m_Held = 0; // for what has arrived
};

// Makes the web requests of a page's scripts. Their author is a stranger: he gets what anybody could get.
class CNetScriptHttpManager : public CMwNod {
    MW_CLASS(CNetScriptHttpManager, CMwNod)

    bool IsValidUrl(const CFastString& url) const;
    EMwParamResult CreateGet(CNetScriptHttpRequest*& request, const CFastString& url);
    EMwParamResult CreatePost(CNetScriptHttpRequest*& request, const CFastString& url, const CFastString& resource);
    void Destroy(CNetScriptHttpRequest* request);
    void Update(); // each frame

    std::shared_ptr<CPace> Pace;      // of all that its author creates; null: nothing
    CFastString PageHost;             // whose cookies go along
    bool ReachesPrivateHosts = false; // the page comes from this machine or its networks
    bool ReachesThisMachine = false;  // and none beside it: its player hosts the game that the page belongs to
    bool Reaches(const CFastString& privateHost) const;

private:
    EMwParamResult Create(CNetScriptHttpRequest*& request, const CFastString& url, const CFastString* resource);
    u32 GetSlotsAvailable() const; // how many can be created at once

    CFastBuffer<CMwNodRef<CNetScriptHttpRequest>> Requests;
    u32 m_NextId = 0;
};
