/*
 * Fetches the lists of banned checksums and, in BanChecksums, replaces the used tokens with the
 * lines of those lists.
 */
#include "game/online/master_server.h"

#include <algorithm>

// Asks for the lists of content whose signature no longer counts, and reads them.

CGameMasterServer::FRequestFor<std::vector<SDownloadedData>> CGameMasterServer::GetBannedCryptedChecksumsList()
{
    return new CGameMasterServerRequestFor<std::vector<SDownloadedData>>(
        "GetBannedCryptedChecksumsList", {}, [](const CGameMasterAnswer& answer, std::vector<SDownloadedData>& lists) {
            lists = ReadDownloadList(answer, u".dat");
        });
}

void CGameMasterServer::BanChecksums(std::span<const SDownloadedData> checksumLists)
{
    ClearUsedTokens();
    for (const SDownloadedData& list : checksumLists)
        for (const CFastString& token : Split(list.Read(), "\r\n", true))
            if (!token.empty()) AddUsedToken(token);
    // One list that is not present makes this false, even though the tokens of the others were
    // added; an empty span gives true.
    KnowsBannedChecksums = std::ranges::all_of(checksumLists, &SDownloadedData::IsPresent);
}
