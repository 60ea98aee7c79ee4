/*
 * Builds the two requests that open a ladder match and report its results. Neither reads its
 * answer or is sent here: the caller gets the request and must send it. The first describes the
 * map in full, the second names it by its id alone.
 */
#include "game/map/document/challenge.h"
#include "game/online/master_server.h"

#include <bit>

CGameMasterServer::FRequest CGameMasterServer::OpenLadderMatch(u32 refereesCount, const CGameCtnChallenge& map)
{
    const SGameCtnIdentifier& identifier = map.Identifier;
    return new CGameMasterServerRequest("NewOpenMatch", { { "rc", refereesCount },
                                                          { "n", map.MapName },
                                                          { "a", identifier.Author.GetText() },
                                                          { "u", identifier.Id.GetText() },
                                                          { "k", identifier.Collection.GetText() } });
}

CGameMasterServer::FRequest CGameMasterServer::AddLadderResults(u32 refereesCount, CMwId map,
                                                                std::span<const SMatchResult> results)
{
    const FRequest request(
        new CGameMasterServerRequest("NewAddResults", { { "u", map.GetText() }, { "rc", refereesCount } }));
    // One entry for each result, in the order of `results`. The points are passed bit for bit as a
    // 32-bit number, not converted, so the receiver has to read the same bits back as the type of
    // Points.
    request->AddList("r", results, [](const SMatchResult& result) {
        return CGameMasterServerRequestParams{ { "l", result.Login },
                                               { "i", u32(result.PlayerId) },
                                               { "k", result.Rank },
                                               { "v", std::bit_cast<u32>(result.Points) },
                                               { "o", result.IsConnected } };
    });
    return request;
}
