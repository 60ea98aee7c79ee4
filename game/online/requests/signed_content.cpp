#include "game/online/master_server.h"

#include <algorithm>

// What players show each other counts if the master server has signed it, unless it is on a list of banned content.

CGameMasterServer::FRequestFor<std::vector<SDownloadedData>> CGameMasterServer::GetBannedCryptedChecksumsList()
{
    return new CGameMasterServerRequestFor<std::vector<SDownloadedData>>(
        "GetBannedCryptedChecksumsList", {}, [](const CGameMasterAnswer& answer, std::vector<SDownloadedData>& lists) {
            lists = ReadDownloadedData(answer, u".dat");
        });
}

void CGameMasterServer::PrepareForPlaying(std::span<const SDownloadedData> bannedChecksums)
{
    ClearUsedTokens();
    for (const SDownloadedData& list : bannedChecksums)
        for (const CFastString& token : Split(list.Read(), "\r\n", true))
            if (!token.empty()) AddUsedToken(token);
    IsPreparedForPlaying = std::ranges::all_of(bannedChecksums, &SDownloadedData::IsPresent);
}
