/*
 * Fetches pages of lists from the master server and turns their XML entries into objects. The
 * constructor ties each kind of list to a page method, and that method passes GetPage the name of
 * a request and a function that reads one entry. GetPage sends the request with a callback, and
 * once the answer is there, ReadPage fills the list that asked for it. The reading functions share
 * one signature, so ReadPage works without knowing the class of the items.
 */
#include "game/online/ctn_master_server.h"

#include "game/online/ctn_server_info.h"
#include "game/online/ladder_rankings.h"
#include "game/online/remote_buffer_pool.h"
#include "game/players/buddy.h"
#include "game/scores/league.h"
#include "net/master/account_rules.h"

#include <algorithm>

MW_CLASS_TABLE(CGameCtnMasterServer) = {
    .ClassId = 0x030D1000,
};

namespace {

// Reads an entry of a list. Returns null if the entry lacks something that the list needs, such as a name.
using FReadItem = CMwNodRef<CMwNod> (*)(const TiXmlElement& entry);

template <class T> CMwNodRef<CMwNod> ReadItem(const TiXmlElement& entry)
{
    const CMwNodRef<T> item(new T);
    return item->ReadXml(entry) ? item.Get() : nullptr;
}

CMwNodRef<CMwNod> ReadZone(const TiXmlElement& entry)
{
    const CMwNodRef<CGameLeague> zone(new CGameLeague);
    return zone->ReadFromXml(entry) ? zone.Get() : nullptr;
}

CMwNodRef<CMwNod> ReadBuddy(const TiXmlElement& entry)
{
    const CMwNodRef<CGameBuddy> buddy(new CGameBuddy);
    // The login is set before ReadFromXml and tested after it, so an entry that leaves it empty is
    // dropped by returning null.
    buddy->Login = NormalizeLogin(CXmlShortNameChildFields(entry).Text("l"), false);
    buddy->ReadFromXml(entry);
    return buddy->Login.empty() ? nullptr : buddy.Get();
}

FReadItem ChooseRanking(s32 kind)
{
    constexpr FReadItem kKinds[] = { ReadItem<CGameLadderRankingPlayer>, ReadItem<CGameLadderRankingLeague>,
                                     ReadItem<CGameLadderRanking>, ReadItem<CGameLadderRankingSkill>,
                                     ReadItem<CGameLadderRankingCtnChallengeAchievement> };
    // The cast turns negative kinds into huge numbers, so one comparison catches both ends: -1 and
    // 5 alike fall back to the ranking of players.
    return kKinds[u32(kind) < std::size(kKinds) ? u32(kind) : 0];
}

// Adds the items of a page to the list, but no more than the list has asked for. The total count grows if the page
// reaches beyond it.
void ReadPage(const CGameMasterAnswer& answer, CGameRemoteBuffer& list, u32 page, FReadItem readItem)
{
    CGameRemoteBuffer::FItems items;
    for (const TiXmlElement* const entry : answer.List("i")) {
        // Only entries that were read count towards the limit; a rejected one takes no place on
        // the page.
        if (items.size() == list.PerPageCount) break;
        if (const CMwNodRef<CMwNod> item = readItem(*entry)) items.push_back(item);
    }
    // Computed in 64 bits, because a high page number would overflow 32: page 50000000 with 100
    // items each begins at 5000000000. A page that reaches past kUnknown is ignored, and the list
    // stays as it was.
    const u64 first = u64(page) * list.PerPageCount;
    if (first + list.PerPageCount > CGameRemoteBuffer::kUnknown) return;
    // With 100 items per page, page 2 begins at 200. If it brings 37 items, `end` is 237, and a
    // server total of 230 is raised to 237.
    const u32 end = u32(first + items.size()), total = answer.Number("n");
    // An empty page does not raise the total, because it may lie beyond the end of a list that has become shorter.
    list.TotalCount = items.empty() ? total : std::max(total, end);
    list.SpecificCount = answer.Number("s", CGameRemoteBuffer::kUnknown);
    const TiXmlElement* const local = answer.Content.FirstChildElement("l");
    list.LocalData = local ? readItem(*local) : nullptr;
    list.LastServerUpdate = {};
    list.OnDataReceived(u32(first), end - 1, items);
}

void GetPage(CGameMasterServer& server, SGameRemotePageRequest& page, const char* name, FReadItem readItem)
{
    const u32 index = u32(page.Params.GetInteger("p", 0));
    // The answer may come after the list is gone. The callback therefore holds a link that it
    // tests, and has its own copies of the page index and the reading function.
    const CMwNodRef<CGameMasterServerRequest> request(new CGameMasterServerRequest(
        name, page.Params,
        [list = CMwNodLink<CGameRemoteBuffer>(&page.List), index, readItem](const CGameMasterAnswer& answer) {
            if (list) ReadPage(answer, *list, index, readItem);
        }));
    if (server.SendRequest(*request)) page.Request = request;
}

} // namespace

CGameCtnMasterServer::CGameCtnMasterServer()
{
    // Buddies create the records of their servers through this static hook, so CGameBuddy need not
    // know the class.
    CGameBuddy::s_ReadServer = ReadItem<CGameCtnNetServerInfo>;
    const auto add = [this](CGameRemoteBufferDataInfo* kind, u32 cacheDuration, u32 perPageCount) {
        kind->Default_CacheDuration = cacheDuration;
        kind->Default_PerPageCount = perPageCount;
        Pools.emplace_back(new CGameRemoteBufferPool(kind));
    };
    add(new CGameRemoteBufferDataInfoSearchs({ *this, &CGameCtnMasterServer::GetServerOrZoneSearchPage }), 10000, 100);
    add(new CGameRemoteBufferDataInfoFinds({ *this, &CGameCtnMasterServer::GetFindPage }), 10000, 100);
    add(new CGameRemoteBufferDataInfoRankings({ *this, &CGameCtnMasterServer::GetRankingPage }), 10000, 100);
    // Groups are cached sixty times as long as the other lists, and come in pages of 20 instead of
    // 100.
    add(new CGameRemoteBufferDataInfo("PlayersInGroup", { *this, &CGameCtnMasterServer::GetPlayersInGroupPage },
                                      { "g" }),
        600000, 20);
}

CMwNodRef<CNetMasterHost> CGameCtnMasterServer::CreateHost() const { return new CGameCtnNetServerInfo; }

void CGameCtnMasterServer::GetServerOrZoneSearchPage(SGameRemotePageRequest& page)
{
    // Both searches use the same request name, so "t" alone decides how entries are read: 1 means
    // zones, while another value or none means servers.
    const bool isZones = page.Params.GetInteger("t", 0) == 1;
    GetPage(*this, page, "Search", isZones ? ReadZone : ReadItem<CGameCtnNetServerInfo>);
}

void CGameCtnMasterServer::GetFindPage(SGameRemotePageRequest& page)
{
    GetPage(*this, page, "Find", ReadItem<CGameCtnNetServerInfo>);
}

void CGameCtnMasterServer::GetRankingPage(SGameRemotePageRequest& page)
{
    GetPage(*this, page, "GetRankings", ChooseRanking(page.Params.GetInteger("t", 0)));
}

void CGameCtnMasterServer::GetPlayersInGroupPage(SGameRemotePageRequest& page)
{
    GetPage(*this, page, "GetPlayersInGroup", ReadBuddy);
}
