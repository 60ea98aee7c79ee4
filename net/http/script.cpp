/*
 * Lets scripts make web requests within limits on their rate, memory and reach. Create checks the
 * URL, the free slots, the memory and the connection, then ties a client and its pending result to
 * a new request. From then on Update moves the request forward, called in each frame and also by
 * the result when it finishes. It counts the bytes that have come, and on completion it sets the
 * status code and may hand over the body. Requests stay in the manager's list until Destroy
 * removes them.
 */
#include "net/http/script.h"

#include "core/commands/clock.h"
#include "core/members/member_path.h"
#include "core/scoped_value.h"
#include "net/socket/address.h"
#include "system/paths.h"

#include <algorithm>

MW_CLASS_TABLE(CNetScriptHttpRequest) = {
    .ClassId = 0x12032000,
    .MemberTags = kForScripts,
    .Members = {
        FIELD(Result, .Access = kRead),
        FIELD(StatusCode, .Access = kRead),
        FIELD(IsCompleted, .Access = kRead),
    },
};

MW_CLASS_TABLE(CNetScriptHttpManager) = {
    .ClassId = 0x12031000,
    .MemberTags = kForScripts,
    .Members = {
        METHOD(CreateGet, "Request", "Url"),
        METHOD(CreatePost, "Request", "Url", "Resource"),
        METHOD(Destroy, "Request"),
        METHOD(IsValidUrl, "Result", "Url"),
        NODE(Requests, CNetScriptHttpRequest, .Access = kRead),
        VALUE(u32, SlotsAvailable, .Access = kRead, GET(GetSlotsAvailable)),
    },
};

CNetScriptHttpRequest::~CNetScriptHttpRequest()
{
    // The callback holds a plain `this`, and the result can outlive this request if something else
    // still refers to it.
    if (PendingHttpResult) PendingHttpResult->OnFinished = {};
}

// Makes `result` the answer that this request waits for. A compressed answer grows when it ends, because it is then
// unpacked, and many answers can end in one frame. So each answer is counted against the memory limit of scripts as
// soon as it ends.
void CNetScriptHttpRequest::SetPendingHttpResult(CNetHttpResult* result)
{
    PendingHttpResult = result;
    if (result) result->OnFinished = [this](CNetHttpResult&) { Update(); };
}

void CNetScriptHttpRequest::Update()
{
    constexpr u32 kDone = 200, kBrokenOff = 12030, kTooLong = 12152;
    if (IsCompleted) return;
    // Only growth since the last call is counted: with 500 bytes in Body and 300 counted, `more`
    // is 200. The min keeps the unsigned difference at 0 if Body has become smaller than the
    // count.
    const u64 size = PendingHttpResult ? PendingHttpResult->Body.size() : 0,
              more = size - std::min(size, m_CountedBytes);
    // Update also runs outside the script that made the request, so the check uses the reserve
    // stored when the request was created, not the present one.
    const CScopedValue reserved(SScriptMemoryCounter::s_Reserved, m_LeftToModes);
    const bool hasRoom = SScriptMemoryCounter::HasRoomFor(more);
    if (hasRoom) {
        m_Memory.Take(more);
        m_CountedBytes += more;
        if (PendingHttpResult && !PendingHttpResult->IsFinished()) return;
    }
    // Set before Cancel below, so that an Update called while the result is ending returns at
    // once. A request without a pending result also gets here and completes with kBrokenOff.
    IsCompleted = true;
    StatusCode = kBrokenOff;
    const CMwNodRef<CNetHttpResult> result = std::exchange(PendingHttpResult, {});
    if (!result) return;
    result->OnFinished = {};
    // The answer is given up as soon as it no longer fits. Result stays empty and StatusCode stays
    // kBrokenOff, whatever the result's own error is.
    if (!hasRoom) {
        result->Cancel();
        result->Body = {};
        return;
    }
    const bool isWhole = result->Status == CNetHttpResult::EStatus::Done;
    // Done gives 200, and an error such as 404 is passed on. A result that was stopped with
    // HttpError 0 keeps 12030, so a completed request never shows 0.
    if (isWhole || result->HttpError != 0) StatusCode = isWhole ? kDone : result->HttpError;
    // Even a failed answer hands over what has come, except when it was too long. The body is
    // moved, so that its bytes, counted once, are not held twice.
    if (StatusCode != kTooLong) Result = std::move(result->Body);
}

bool CNetScriptHttpManager::IsValidUrl(const CFastString& url) const
{
    const CFastString schemeWithSlashes = UrlSplit(url).SchemeWithSlashes;
    return EqualsNoCase(schemeWithSlashes, "http://") || EqualsNoCase(schemeWithSlashes, "https://") ||
           EqualsNoCase(schemeWithSlashes, "file://");
}

u32 CNetScriptHttpManager::GetSlotsAvailable() const
{
    return RequestLimit ? RequestLimit->GetRemainingCount(MwGetTime(EMwClock::Computer)) : 0;
}

bool CNetScriptHttpManager::Reaches(const CFastString& privateHost) const
{
    return ReachesPrivateHosts || (ReachesThisMachine && IsThisMachine(privateHost));
}

EMwParamResult CNetScriptHttpManager::CreateGet(CNetScriptHttpRequest*& request, const CFastString& url)
{
    return Create(request, url, nullptr);
}

EMwParamResult CNetScriptHttpManager::CreatePost(CNetScriptHttpRequest*& request, const CFastString& url,
                                                 const CFastString& resource)
{
    return Create(request, url, &resource);
}

EMwParamResult CNetScriptHttpManager::Create(CNetScriptHttpRequest*& request, const CFastString& url,
                                             const CFastString* resource)
{
    if (!IsValidUrl(url)) {
        MwMethodErrorText = "Invalid URL";
        return kParamFailed;
    }
    const SHttpUrl parts = ParseHttpUrl(url);
    auto client = std::make_unique<CNetHttpClient>();
    const u64 size = resource ? resource->size() : 0;
    // Connect comes last, so no connection is begun for a request that lacks a slot or memory.
    if (GetSlotsAvailable() == 0 || !SScriptMemoryCounter::HasRoomFor(size) ||
        !client->Connect(parts.Server, parts.Port, {}, parts.IsSecure)) {
        MwMethodErrorText = "Unable to create the request";
        return kParamFailed;
    }
    // RequestLimit cannot be null here, because GetSlotsAvailable would have returned 0. A bad URL
    // or a failed connection has returned earlier and costs no slot.
    RequestLimit->Take(MwGetTime(EMwClock::Computer));
    // An empty HostWithCookies means no host at all. Without the first test it would equal an
    // empty server name.
    const bool isAuthorsHost = !HostWithCookies.empty() && EqualsNoCase(parts.Server, HostWithCookies);
    client->Restrictions = GetUntrustedUrlRestrictions(Reaches(parts.Server), isAuthorsHost);
    const CMwNodRef<CNetScriptHttpRequest> created(new CNetScriptHttpRequest);
    created->Id = CMwId::FromNumber(m_NextId++);
    created->ReserveMemory(size);
    // 16 << 20 is 16,777,216 bytes, a sixteenth of the default MaxSize of a result.
    constexpr u32 kMaxAnswer = 16 << 20;
    created->SetPendingHttpResult(resource ? client->RequestPost(parts.Path, *resource)
                                           : client->RequestGet(parts.Path));
    created->PendingHttpResult->MaxSize = kMaxAnswer;
    created->Client = std::move(client);
    // This reference keeps the request alive after `created` goes out of scope; the caller only
    // gets a plain pointer.
    Requests.push_back(created);
    request = created.Get();
    return kParamDone;
}

// A pointer that is not in the list, such as null or a request removed before, changes nothing.
void CNetScriptHttpManager::Destroy(CNetScriptHttpRequest* request)
{
    std::erase_if(Requests, [&](const CMwNodRef<CNetScriptHttpRequest>& known) {
        if (known.Get() != request) return false;
        known->Client = nullptr; // ends the request, even if a script still holds it
        return true;
    });
}

void CNetScriptHttpManager::Update()
{
    for (const CMwNodRef<CNetScriptHttpRequest>& request : Requests) request->Update();
}
