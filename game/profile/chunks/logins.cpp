/*
 * Keeps the list of logins and archives it in two forms: the profile's file also takes the local
 * login, the unsent choices and the dates, while the online form holds the logins alone.
 */
#include "game/profile/chunks/logins.h"

#include "core/chunk_rows.h"

#include <algorithm>

MW_CLASS_TABLE(CGamePlayerProfileChunk_Logins) = {
    .ClassId = 0x031FF000,
    .Factory = MwNew<CGamePlayerProfileChunk_Logins>,
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(2, it.ArchiveLogins(archive, version, it.IsArchivingOnlineForm()))},
    },
};

void CGamePlayerProfileChunk_Logins::Add(const CFastString& login)
{
    if (!login.empty() && std::ranges::find(Own, login) == Own.end()) Own.push_back(login);
}

void CGamePlayerProfileChunk_Logins::ArchiveLogins(CClassicArchive& archive, u32 version, bool isOnlineForm)
{
    if (!isOnlineForm) DoFields(archive, LocalLoginStart, LoginSuffixKey, LocalLoginAtSignIn);
    // Version 1 put two choices before the logins, version 2 station ids and dates behind them;
    // older files lack these.
    if (!isOnlineForm && version >= 1) DoFields(archive, UnsentChoices.NickName, UnsentChoices.ReceiveNews);
    std::vector<CFastString> logins = Own;
    DoList(archive, logins);
    for (const CFastString& login : logins) Add(login); // does not replace `Own`, which may know further logins
    if (isOnlineForm || version < 2) return;
    DoList(archive, UnsentChoices.StationIds);
    DoFields(archive, AccountChangeDate, SentChangeDate);
}
