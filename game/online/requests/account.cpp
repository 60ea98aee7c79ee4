/*
 * Builds the requests for signing up, checking a login, and reading or changing zones and groups.
 * Each method returns a request with its name and parameters; where the answer matters, a function
 * goes with it that reads the answer later. Those functions reach the master server object through
 * `answer.Server`, so its state changes when an answer is read, not when the request is made.
 */
#include "game/current_game.h"
#include "game/online/master_server.h"
#include "game/player_name.h"
#include "game/scores/league_manager.h"
#include "net/master/account_rules.h"

// Requests about the player's account and groups, and about the zones of the world.

CGameMasterServer::FRequestFor<CGameMasterServer::SLoginCheck> CGameMasterServer::CheckLogin(const CFastString& login)
{
    // There is nothing to check, so the caller gets an empty reference and must test for it.
    if (login.empty()) return {};
    return new CGameMasterServerRequestFor<SLoginCheck>("CheckLogin", { { "l", login } },
                                                        [](const CGameMasterAnswer& answer, SLoginCheck& check) {
                                                            check = { answer.Flag("e"), answer.Flag("v") };
                                                        });
}

CGameMasterServer::FRequest CGameMasterServer::Subscribe()
{
    return new CGameMasterServerRequest("Subscribe",
                                        { { "l", GetLogin() },
                                          { "pw", Pass },
                                          { "m", SubscribeEMail },
                                          { "z", SubscribePath },
                                          { "rn", AcceptsNews },
                                          { "pk", AccountKey.Export(CRsaKey::PublicKey) } },
                                        [](const CGameMasterAnswer& answer) {
                                            // The answer may carry a login other than the one
                                            // sent, and that one is then used from here on. If
                                            // nothing remains after normalizing, the present login
                                            // stays.
                                            const CFastString changed = NormalizeLogin(answer.Text("l"), false);
                                            if (!changed.empty()) answer.Server.SetLogin(changed);
                                        });
}

CGameMasterServer::FRequest CGameMasterServer::MailAccount(const CFastString& login, const CFastString& eMail)
{
    return new CGameMasterServerRequest("MailAccount", { { "l", login }, { "m", eMail } });
}

static void ReadZones(const CGameMasterAnswer& answer, CGameLeagueManager& zones)
{
    // All zones are added between the two calls, so the manager can treat them as one update.
    zones.BeginUpdate();
    for (const TiXmlElement* const zone : answer.List("z")) zones.AddLeagueFromXml(*zone);
    zones.EndUpdate();
}

CGameMasterServer::FRequest CGameMasterServer::GetLeagues()
{
    return new CGameMasterServerRequest("GetLeagues", {}, [](const CGameMasterAnswer& answer) {
        // An empty list is no answer, because there always are some zones.
        if (!answer.List("z").empty()) ReadZones(answer, *answer.Server.LeaguesManager);
    });
}

CGameMasterServer::FRequest CGameMasterServer::GetSubscribedGroups()
{
    return new CGameMasterServerRequest("GetSubscribedGroups", {}, [](const CGameMasterAnswer& answer) {
        CGameLeagueManager& groups = *answer.Server.SubscribedGroupsManager;
        // Unlike GetLeagues, this also reads an empty list, since a player may belong to no group.
        ReadZones(answer, groups);
        // The mark is set after reading and on all entries. That is right only because groups have
        // a manager separate from that of the zones.
        for (const auto& group : groups.GetLeagues()) group->IsGroup = true;
    });
}

CGameMasterServer::FRequest CGameMasterServer::MoveFromLeague(const CFastStringInt& path)
{
    // "cp" is the zone that the player leaves, read now, before the answer replaces it.
    return new CGameMasterServerRequest("MoveFromLeague", { { "cp", PlayerZonePath }, { "np", path }, { "cm", 1 } },
                                        [path](const CGameMasterAnswer& answer) {
                                            // `path` is captured as a copy, because the caller's
                                            // text may be gone when the answer comes. Both places
                                            // that hold the zone have to change together.
                                            answer.Server.PlayerZonePath = answer.Server.OnlineProfile.Zone = path;
                                            // InitialLadderZonePath and InitialBrowseZonePath belong to the player's
                                            // former zone: the master server has told them at the sign-in.
                                            answer.Server.InitialLadderZonePath.clear();
                                            answer.Server.InitialBrowseZonePath.clear();
                                        });
}
