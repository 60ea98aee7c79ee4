/*
 * Describes a web request's result to the class system and ends it: Cancel and Stop both lead to
 * End, which settles the status and body before the client hears of it.
 */
#include "net/http/result.h"

#include "net/http/client.h"
#include "platform/web.h"

MW_CLASS_TABLE(CNetHttpResult) = {
    .ClassId = 0x12013000,
    .Members = {
        FIELD(Server, .Access = kRead),
        FIELD(Path, .Access = kRead),
        FIELD(Kind, .Access = kRead, .Values = {"Download", "Upload"}),
        FIELD(Status, .Access = kRead, .Values = {"Connecting", "Request", "Downloading", "Done", "Error"}),
        FIELD(ExpectedSize, .Access = kRead),
        FIELD(ContentType, .Access = kRead),
        FIELD(ContentEncoding, .Access = kRead),
        VALUE(u32, CurrentSize, .Access = kRead, GET(GetCurrentSize)),
        FIELD(HttpStatus, .Access = kRead),
        FIELD(HttpError, .Access = kRead),
    },
};

// Both are defined here because the header only declares CWebTransfer, and the unique_ptr in
// m_Transfer needs the complete class to delete it.
CNetHttpResult::CNetHttpResult() = default;
CNetHttpResult::~CNetHttpResult() = default;

bool CNetHttpResult::IsEncoded() const { return MatchWildcard(ContentEncoding, "*gzip*", false); }

void CNetHttpResult::End(EStatus status)
{
    Status = status;
    // a stopped download can be continued later, but not if the answer is packed
    if (status == EStatus::Stopped && IsEncoded()) Body.clear();
    // Finish sees the final Status and Body. Without a client, ending again changes only these
    // two.
    if (m_ClientUntilFinished) m_ClientUntilFinished->Finish(*this);
}
