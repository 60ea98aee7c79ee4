#pragma once

#include "core/text/xml_tree.h"
#include "net/http/result.h"

// One question to the master server, and what goes with it beside the text.
struct SNetMasterSubRequest {
    CFastString Name;
    std::unique_ptr<TiXmlElement> Element; // "request", with its "name" and "params"
    std::vector<CFastString> Attachments;
};

// Questions that go to the master server together, then its answers. It can be sent again.
class CNetMasterServerRequest : public CMwNod {
    MW_CLASS(CNetMasterServerRequest, CMwNod)

    // Each answer by itself: "c" with its content, or "e" with an error's number "v" and perhaps its text "m".
    using FHandler =
        std::function<void(CNetMasterServerRequest& request, const CFastString& name, const TiXmlElement& answer)>;

    bool IsFinished() const { return HttpResult && HttpResult->IsFinished(); }
    bool HasError() const { return ErrorCode != 0; }
    void Cancel();
    void AddAttachments(std::string_view subRequest, std::span<const CFastString> attachments);

    CFastString Name;
    std::vector<SNetMasterSubRequest> SubRequests;
    bool Check = false; // for when it is sent again
    FHandler Handler;
    CMwNodRef<CNetHttpResult> HttpResult; // of the last time it was sent

    std::shared_ptr<const CXmlTree> Response;
    u64 ResponseTime = 0; // as files count it
    std::vector<CFastString> Attachments;
    s32 ErrorCode = 0;
    CFastStringInt ErrorMessage;
};
