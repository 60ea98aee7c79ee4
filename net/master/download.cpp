#include "net/master/download.h"

#include "core/commands/cmd_buffer_core.h"
#include "net/master/errors.h"
#include "system/fid.h"
#include "system/file_operations.h"

#include <algorithm>

static u32 GetClockTime() { return CMwCmdBufferCore::s_Instance->Timer.GetClockTimeMs(); }

u64 GetLastChangeTimeOrNow(const CNetHttpResult& result)
{
    u64 time = 0;
    if (PackedTimeToFileTime(result.LastModified, &time)) return time;
    SPackedDateTime now;
    SetPackedTimeUtcNow(now);
    PackedTimeToFileTime(now, &time);
    return time;
}

bool IsWebPage(std::string_view content)
{
    content.remove_prefix(std::min(content.find_first_not_of(" \t\r\n"), content.size()));
    return std::ranges::any_of(std::initializer_list<std::string_view>{ "<!doctype html", "<html" },
                               [&](auto start) { return EqualsNoCase(content.substr(0, start.size()), start); });
}

CNetMasterServerDownload::CNetMasterServerDownload(const SNetDownloadOptions& options, FCallback callback)
    : Options(options), RangeStart(options.RangeStart), m_Callback(std::move(callback))
{
    Priority = options.Priority;
    AllowRedirect = options.AllowRedirect;
    RefuseText = options.RefuseText;
    Restrictions = options.Restrictions;
}

void CNetMasterServerDownload::GetProgress(u32* received, u32* total) const
{
    *received = RangeStart;
    *total = ExpectedSize;
    if (!IsRunning()) return;
    *received = std::max(RangeStart, HttpResult->RangeStart + u32(HttpResult->Body.size()));
    if (*total == 0 && HttpResult->ExpectedSize != 0) *total = HttpResult->RangeStart + HttpResult->ExpectedSize;
}

u32 CNetMasterServerDownload::GetTransferTime() const
{
    return m_EarlierTime + (IsRunning() ? GetClockTime() - m_StartTime : 0);
}

bool CNetMasterServerDownload::TakeLocalFile(const CSystemFid& file)
{
    const std::unique_ptr<CClassicBuffer> stream = file.OpenForReading();
    if (!stream) return false;
    Data.resize(stream->GetSize());
    if (!stream->ReadAll(Data.data(), u32(Data.size()))) {
        Data.clear();
        return false;
    }
    RangeStart = ExpectedSize = u32(Data.size());
    GetFileLastWriteTime(file.GetFullFileName(), &LastModified);
    return true;
}

CNetHttpResult* CNetMasterServerDownload::Send(CNetHttpClient& client)
{
    m_StartTime = GetClockTime();
    CNetHttpResult* const result = IsPost ? client.RequestPost(Path, PostBody)
                                          : client.RequestGet(Path, false, AllowRedirect, RefuseText, RangeStart);
    if (!result) return nullptr;
    result->MaxSize = Options.MaxSize;
    if (Options.HandOverParts) result->OnPart = [this](CNetHttpResult& running) { HandOver(running); };
    return result;
}

// Gives the owner the part that has come so far, and removes this part from the running `result`, as if only the rest
// had been requested.
void CNetMasterServerDownload::HandOver(CNetHttpResult& result)
{
    const u32 size = u32(result.Body.size());
    // If the part does not fit, the download fails: Stop() calls TakeResultAndCheckFinished(), which tries to add the
    // part again and sets the ErrorCode.
    if (!TryToAddPart(result)) return result.Stop();
    result.Body.clear();
    result.RangeStart += size;
    result.ExpectedSize -= std::min(result.ExpectedSize, size);
    RunCallback();
}

void CNetMasterServerDownload::RunCallback()
{
    if (m_Callback) m_Callback(*this);
}

bool CNetMasterServerDownload::TakeResultAndCheckFinished(CNetHttpResult& result)
{
    using enum CNetHttpResult::EStatus;
    constexpr u32 kLaterRange = 2, kBeyondTheEnd = 416;
    m_EarlierTime += GetClockTime() - m_StartTime;
    if (!result.OtherHostUrl.empty()) OtherHostUrl = result.OtherHostUrl;
    ErrorCode = 0;
    if (result.Status == Cancelled) {
        ErrorCode = kNetCancelled;
        return true;
    }
    if (result.Status != Done && result.Status != Stopped) {
        const bool isOtherFile =
            result.HttpError == kLaterRange || (RangeStart != 0 && result.HttpError == kBeyondTheEnd);
        ErrorCode = isOtherFile ? kNetBadReply : GetHttpResultError(result);
        if (isOtherFile || !Options.StopOnError) return true;
        // Drops the beginning of a compressed answer, because the rest could not be joined to it.
        if (!result.ContentEncoding.empty()) result.Body.clear();
    }
    if (!TryToAddPart(result)) {
        ErrorCode = kNetBadReply;
        return true;
    }
    // A download that was stopped when all had come is complete too.
    if (result.Status != Done && (result.Status != Stopped || RangeStart == 0 || RangeStart != ExpectedSize))
        return false;
    ExpectedSize = RangeStart;
    if (LastModified == 0) LastModified = GetLastChangeTimeOrNow(result);
    return true;
}

// Adds a part to the file. Returns false if the part does not fit, for example because the file has changed on the
// server: parts of two versions must never be joined.
bool CNetMasterServerDownload::TryToAddPart(CNetHttpResult& result)
{
    // bytes that are there already; a server that cannot send a part of a file sends them again
    const size_t known = RangeStart - result.RangeStart;
    const u32 whole = result.ExpectedSize != 0 ? result.RangeStart + result.ExpectedSize : 0;
    u64 modified = 0;
    PackedTimeToFileTime(result.LastModified, &modified);
    if (result.Status == CNetHttpResult::EStatus::Done && result.Body.size() < known) return false;
    if (m_HasAddedPart && modified != 0 && LastModified != 0 && modified != LastModified) return false;
    if (m_HasAddedPart && whole != 0 && ExpectedSize != 0 && whole != ExpectedSize) return false;
    if (result.Body.size() <= known) return true;
    if (whole != 0) ExpectedSize = whole;
    if (modified != 0) LastModified = modified;
    m_HasAddedPart = true;
    result.Body.erase(0, known);
    RangeStart += u32(result.Body.size());
    if (Data.empty())
        Data = std::move(result.Body);
    else
        Data += result.Body;
    return true;
}
