#include "net/master/request.h"

#include <algorithm>

MW_CLASS_TABLE(CNetMasterServerRequest) = {
    .ClassId = 0x12027000,
};

void CNetMasterServerRequest::Cancel()
{
    if (HttpResult && !HttpResult->IsFinished()) HttpResult->Cancel();
}

void CNetMasterServerRequest::AddAttachments(std::string_view subRequest, std::span<const CFastString> attachments)
{
    const auto found = std::ranges::find(SubRequests, subRequest, &SNetMasterSubRequest::Name);
    if (found != SubRequests.end())
        found->Attachments.insert(found->Attachments.end(), attachments.begin(), attachments.end());
}
