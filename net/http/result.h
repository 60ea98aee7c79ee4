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
    // The owner of a request can end it. If a request is Stopped, the part of the answer that has come stays valid,
    // unless the answer is packed.
    enum class EStatus : u32 { Connecting, Request, Downloading, Done, Error, Stopped, Cancelled };

    CNetHttpResult();
    ~CNetHttpResult() override;

    bool IsFinished() const { return !m_ClientUntilFinished; }
    void Cancel() { End(EStatus::Cancelled); }
    void Stop() { End(EStatus::Stopped); }

    std::function<void(CNetHttpResult&)> OnFinished;
    // Called when a large part has come, which the callback may take out of Body. Not called for packed answers.
    std::function<void(CNetHttpResult&)> OnPart;

    CFastString Server, Path;
    EKind Kind = EKind::Download;
    EStatus Status = EStatus::Error;
    // The number of an error in the connection or in the answer. 0 does not mean success: an answer can also break off,
    // or be ended by its owner. Only Status tells whether the request has succeeded.
    u32 HttpError = 0;
    CFastString Body;
    // The request fails if RangeStart and the size of Body together exceed this limit, because an answer might never
    // end. The limit also holds for the unpacked size of a compressed answer.
    u32 MaxSize = 0x10000000;
    u32 RangeStart = 0; // where in the file `Body` begins
    u32 ExpectedSize = 0;
    bool AcceptsRanges = false;
    CFastString OtherHostUrl; // where the answer came from, if a redirect led to another host; otherwise empty
    CFastString ContentType, ContentEncoding;
    SPackedDateTime LastModified;

private:
    friend CNetHttpClient;
    void End(EStatus status);
    u32 GetCurrentSize() const { return u32(Body.size()); }
    bool IsEncoded() const;

    u32 HttpStatus = 60; // not the server's status code: 60 until the answer begins, then 100
    bool m_AllowRedirect = true, m_RefuseText = false;
    u32 m_LastActivity = 0;
    CNetHttpClient* m_ClientUntilFinished = nullptr;
    std::unique_ptr<CWebTransfer> m_Transfer;
};
