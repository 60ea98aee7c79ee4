#pragma once

#include "core/nod.h"
#include "core/text/text.h"
#include "system/packed_date_time.h"

#include <functional>

class CNetHttpClient;
class CWebTransfer;

// A request to a web server, then its answer.
class CNetHttpResult : public CMwNod {
    MW_CLASS(CNetHttpResult, CMwNod)

    enum class EKind : u32 { Download, Upload, Head };
    // The owner may end a request: stopped, what came so far stays valid.
    enum class EStatus : u32 { Connecting, Request, Downloading, Done, Error, Stopped, Cancelled };

    CNetHttpResult();
    ~CNetHttpResult() override;

    bool IsFinished() const { return !m_Client; }
    void Cancel() { End(EStatus::Cancelled); }
    void Stop() { End(EStatus::Stopped); }

    std::function<void(CNetHttpResult&)> OnFinished;
    std::function<void(CNetHttpResult&)> OnPart; // a part has come, and may be taken; not of packed answers

    CFastString Server, Path;
    EKind Kind = EKind::Download;
    EStatus Status = EStatus::Error;
    u32 HttpError = 0; // of the connection or of the server; 0: none
    CFastString Body;
    u32 MaxSize = 0x10000000; // up to the end of the body, also unpacked: an answer may never end
    u32 RangeStart = 0;       // where the body begins
    u32 ExpectedSize = 0;
    bool AcceptsRanges = false;
    bool IsFromOtherHost = false; // the server led there
    CFastString ContentType, ContentEncoding;
    SPackedDateTime LastModified;

private:
    friend CNetHttpClient;
    void End(EStatus status);
    u32 GetCurrentSize() const { return u32(Body.size()); }
    bool IsEncoded() const;

    u32 HttpStatus = 60; // 100 once the answer has begun
    bool m_AllowRedirect = true, m_RefuseText = false;
    u32 m_LastActivity = 0;
    CNetHttpClient* m_Client = nullptr;
    std::unique_ptr<CWebTransfer> m_Transfer;
};
