#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "core/rate_limit.h"
#include "net/http/client.h"
#include "script/machine/value.h"

// The web request of a script. The script looks at it until it is completed.
class CNetScriptHttpRequest : public CMwNod {
    MW_CLASS(CNetScriptHttpRequest, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }
    void Update();
    ~CNetScriptHttpRequest() override;
    void SetPendingHttpResult(CNetHttpResult* result);
    // Counts the body of a request as memory that scripts use.
    void ReserveMemory(u64 size) { m_Memory.Take(size); }

    CMwId Id; // scripts find the request by this id
    CFastString Result;
    // 200 if the whole answer has come, otherwise the number of an error, such as 404; 0 until IsCompleted is set
    u32 StatusCode = 0;
    bool IsCompleted = false;
    std::unique_ptr<CNetHttpClient> Client;
    CMwNodRef<CNetHttpResult> PendingHttpResult;

private:
    CScriptMemoryUse m_Memory;
    u64 m_CountedBytes = 0; // bytes of the answer that are counted in m_Memory
    // the memory that the answer must leave to game modes: as much as the script that has asked for it
    const u64 m_LeftToModes = SScriptMemoryCounter::s_Reserved;
};

// Makes web requests for scripts. The author of a script may be anybody, so its requests only reach what anybody could
// reach, unless the members below allow more.
class CNetScriptHttpManager : public CMwNod {
    MW_CLASS(CNetScriptHttpManager, CMwNod)

    bool IsValidUrl(const CFastString& url) const;
    EMwParamResult CreateGet(CNetScriptHttpRequest*& request, const CFastString& url);
    EMwParamResult CreatePost(CNetScriptHttpRequest*& request, const CFastString& url, const CFastString& resource);
    void Destroy(CNetScriptHttpRequest* request);
    void Update(); // called in each frame

    std::shared_ptr<CRateLimit> RequestLimit; // limits the requests; several scripts may share it; null: no requests
    CFastString HostWithCookies;              // requests to this server may use cookies
    bool ReachesPrivateHosts = false;         // scripts may reach this machine and its networks
    // scripts may reach this machine, but not its networks, because their page belongs to a game that this player hosts
    bool ReachesThisMachine = false;
    bool Reaches(const CFastString& privateHost) const;

private:
    EMwParamResult Create(CNetScriptHttpRequest*& request, const CFastString& url, const CFastString* resource);
    u32 GetSlotsAvailable() const; // how many more requests can be created now

    CFastBuffer<CMwNodRef<CNetScriptHttpRequest>> Requests;
    u32 m_NextId = 0;
};
