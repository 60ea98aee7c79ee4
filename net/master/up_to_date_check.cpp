/*
 * Compares the time of a local file with that of its remote counterpart, which comes either from
 * the file system or from the headers of an HTTP HEAD request, so no content is transferred. Both
 * paths fill RemoteTime and UpToDate before the callback reads them.
 */
#include "net/master/up_to_date_check.h"

#include "net/master/errors.h"
#include "system/fid.h"
#include "system/file_operations.h"

MW_CLASS_TABLE(CNetMasterServerUptoDateCheck) = {
    .ClassId = 0x12029000,
};

CNetMasterServerUptoDateCheck::CNetMasterServerUptoDateCheck(u64 localTime, const SNetCheckOptions& options,
                                                             FCallback callback)
    : LocalTime(localTime), m_Callback(std::move(callback))
{
    Priority = options.Priority;
    AllowRedirect = options.AllowRedirect;
    RefuseText = options.RefuseText;
    Restrictions = options.Restrictions;
}

bool CNetMasterServerUptoDateCheck::TakeLocalFile(const CSystemFid& file)
{
    if (!GetFileLastWriteTime(file.GetFullFileName(), &RemoteTime)) return false;
    UpToDate = LocalTime >= RemoteTime;
    return true;
}

CNetHttpResult* CNetMasterServerUptoDateCheck::Send(CNetHttpClient& client)
{
    return client.RequestHead(Path, false, AllowRedirect, RefuseText);
}

bool CNetMasterServerUptoDateCheck::TakeResultAndCheckFinished(CNetHttpResult& result)
{
    ErrorCode = GetHttpResultError(result);
    // A date that cannot be converted counts as up to date. After a failed request UpToDate keeps
    // its value, which is false at first.
    if (ErrorCode == 0) UpToDate = !PackedTimeToFileTime(result.LastModified, &RemoteTime) || LocalTime >= RemoteTime;
    return true;
}

void CNetMasterServerUptoDateCheck::RunCallback()
{
    if (m_Callback) m_Callback(*this);
}
