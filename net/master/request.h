#pragma once

#include "core/text/xml_tree.h"
#include "net/http/result.h"

// One question to the master server, with its attachments.
struct SNetMasterSubRequest {
    CFastString Name;
    std::unique_ptr<TiXmlElement> Element; // "request", with its "name" and "params"
    std::vector<CFastString> Attachments;
};

// Questions that are sent to the master server together, and then its answers. A request can be sent again.
class CNetMasterServerRequest : public CMwNod {
    MW_CLASS(CNetMasterServerRequest, CMwNod)

    // Called for each answer, or once if the request has failed. `answer` is an element "c" with the content, or "e"
    // with an error's number "v" and perhaps its text "m".
    using FHandler =
        std::function<void(CNetMasterServerRequest& request, const CFastString& name, const TiXmlElement& answer)>;

    bool IsFinished() const { return HttpResult && HttpResult->IsFinished(); }
    bool HasError() const { return ErrorCode != 0; }
    void Cancel();
    void AddAttachments(std::string_view subRequest, std::span<const CFastString> attachments);

    CFastString Name;
    std::vector<SNetMasterSubRequest> SubRequests;
    bool Check = false; // true: ResendRequest asks the master server only to check the request, not to carry it out
    FHandler Handler;
    CMwNodRef<CNetHttpResult> HttpResult; // the answer to the latest attempt

    std::shared_ptr<const CXmlTree> Response;
    // When the answer was last changed, as the server says, or else when it came. A file time.
    u64 ResponseTime = 0;
    std::vector<CFastString> Attachments;
    s32 ErrorCode = 0;
    CFastStringInt ErrorMessage;
};
