/*
 * These tests run servers and players inside one process and check who is let in, with which error
 * text, and what happens to the record and place of a player who comes back. The first two call
 * CheckJoinRequest directly; most of the others join over a connection and then read IsInGame or
 * ErrorText. Machines go on when a test calls Frame, so a machine that is left out of a loop falls
 * silent, and several tests use that on purpose. g_PasswordThrottle is shared by the whole
 * process, so tests that try passwords reset it before their first attempt.
 */
#include "core/log.h"
#include "game/online/master_server.h"
#include "game/session/admission.h"
#include "game/session/server_lists.h"
#include "game/session/tuning.h"
#include "system/packs/pack_desc.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/master_server_stand_in.h"
#include "tests/net_players.h"

#include <gtest/gtest.h>
#include <thread>

#include <list>

namespace {

// One combination of server settings and facts about the player. The test fills it by position, so
// the order of these fields must match the order of the values there.
struct SAdmissionCase {
    EGameRole Role;
    bool HasPlayerPassword, HasSpectatorPassword, HasRefereePassword;
    const char* Typed;
    bool IsGuest, IsLoginBanned, IsAddressBanned, IsBlackListed, ArePlayersFull, AreSpectatorsFull;
};

// Returns why the server has to refuse the player: the first reason that applies, or an empty text.
CFastString Decide(const SAdmissionCase& c)
{
    // A string_view makes the comparisons below compare the text; with `const char*` they would
    // compare pointers.
    const std::string_view typed = c.Typed;
    // Places are checked before passwords, so on a full server a wrong password is answered with
    // the lack of places. Referees share the places of the spectators.
    if (!c.IsGuest && c.Role == EGameRole::Player && c.ArePlayersFull) return "There are too many players.";
    if (!c.IsGuest && c.Role != EGameRole::Player && c.AreSpectatorsFull) return "There are too many spectators.";
    if (c.Role == EGameRole::Player && c.HasPlayerPassword && typed != "player" && !c.IsGuest)
        return "Incorrect password.";
    // The players' password also opens a spectator's place, but only while the server has one. If
    // just the spectators' password is set, "player" is a wrong password like any other.
    if (c.Role == EGameRole::Spectator && c.HasSpectatorPassword && typed != "spectator" &&
        (!c.HasPlayerPassword || typed != "player") && !c.IsGuest)
        return "Incorrect password.";
    // For the other roles, a password that is not set means that everybody may come in. For
    // referees it means that nobody may, not even guests.
    if (c.Role == EGameRole::Referee) {
        if (!c.HasRefereePassword) return "Referees are not accepted on this server.";
        if (typed != "referee" && !c.IsGuest) return "Incorrect password.";
    }
    // A ban of the address is the only one of the three that also hits guests. It comes first, so
    // it is the reason given if the login is banned as well.
    if (c.IsAddressBanned) return "Your IP was banned from this server.";
    if (c.IsLoginBanned && !c.IsGuest) return "You were banned from this server.";
    if (c.IsBlackListed && !c.IsGuest) return "You were blacklisted from this server.";
    return "";
}

} // namespace

TEST(GameAdmission, ChecksPlacesPasswordsAndBansInOrder)
{
    CNetMachine<> host("host");
    host.Host();
    auto& server = static_cast<CGameCtnNetServerInfo&>(*host->ServerInfo);
    // With a limit of 1, the flags below can serve as counts: 0 players leave a place free, and 1
    // player fills the server.
    server.Places.MaxPlayers = server.Places.MaxSpectators = 1;
    const CMwNodRef<CNetClientInfo> client(new CNetClientInfo);
    client->HostName = "PC";
    client->Remote = { 0x0A000001, 5000 };
    SGameRequestData request;
    request.Login = "Ada";
    for (const char* typed : { "", "player", "spectator", "referee" }) {
        request.PasswordProof = MakeCheckValue(typed);
        // The low nine bits are the flags, and the bits above them choose one of three roles,
        // which makes 3 * 512 = 1536 combinations for each password. For example, 520 = 512 + 8
        // gives 1 + 1 = role 2 with only bit 3 set, a guest.
        for (u32 bits = 0; bits < 3 << 9; ++bits) {
            const auto bit = [bits](u32 place) { return bool(bits >> place & 1); };
            const SAdmissionCase c = { EGameRole(1 + (bits >> 9)),
                                       bit(0),
                                       bit(1),
                                       bit(2),
                                       typed,
                                       bit(3),
                                       bit(4),
                                       bit(5),
                                       bit(6),
                                       bit(7),
                                       bit(8) };
            request.Role = c.Role;
            // One host serves all combinations, so each round sets every password, count and list
            // anew. Anything left over from the round before would change the result.
            host.Do([&] {
                server.SetPlayerPassword(c.HasPlayerPassword ? "player" : "");
                server.SetSpectatorPassword(c.HasSpectatorPassword ? "spectator" : "");
                server.SetRefereePassword(c.HasRefereePassword ? "referee" : "");
                server.Places.Players = c.ArePlayersFull;
                server.Places.Spectators = c.AreSpectatorsFull;
                SGameServerLists& lists = *host->Lists;
                lists.Guests.Clear();
                lists.Black.Clear();
                lists.Banned.clear();
                // The lists spell the login in other ways than the request, which says "Ada". So
                // the test also fails if upper and lower case make a difference.
                if (c.IsGuest) lists.Guests.Add("ada");
                if (c.IsBlackListed) lists.Black.Add("ADA");
                // This ban shares the login and the host name with the client but has another
                // address, while the ban below shares the address but has another login. So each
                // flag tests one kind of ban alone.
                if (c.IsLoginBanned) lists.Banned.push_back({ { 0x0A000002 }, "PC", "aDa" });
                if (c.IsAddressBanned) lists.Banned.push_back({ { 0x0A000001, 1 }, "pc", "bob" });
                const CLogCapture quiet;
                g_PasswordThrottle = {}; // forgets wrong passwords, because each would cost a second
                // A failed ASSERT leaves only this lambda, so the loops go on with the next
                // combination. The printed bits and password tell which one has failed.
                ASSERT_EQ(host->CheckJoinRequest(*client, request), Decide(c)) << bits << ' ' << typed;
            });
        }
    }
}

// After a wrong password, the address that it came from must wait, also with other passwords. Meanwhile, players from
// other addresses are let in.
TEST(GameAdmission, WrongPasswordMakesItsAddressWait)
{
    const CLogCapture log;
    CNetMachine<> host("host");
    host.Host();
    host->ServerInfo->SetPlayerPassword("player");
    host->ServerInfo->SetRefereePassword("referee");
    // Asks the server directly, without a connection. The login is "eve" for each caller, so only
    // the address tells the attempts apart.
    const auto join = [&](u32 ip, const char* typed, EGameRole role = EGameRole::Player) {
        const CMwNodRef<CNetClientInfo> client(new CNetClientInfo);
        client->Remote = { ip, 5000 };
        SGameRequestData request;
        request.Login = "eve";
        request.Role = role;
        request.PasswordProof = MakeCheckValue(typed);
        return host.Do([&] { return host->CheckJoinRequest(*client, request); });
    };
    constexpr u32 kEve = 0x0A000001, kAda = 0x0A000002;
    g_PasswordThrottle = {};
    // An empty attempt is refused but starts no wait. Otherwise "flower" below would be told to
    // wait, and would not be logged as a wrong password.
    EXPECT_EQ(join(kEve, ""), "Incorrect password.");
    EXPECT_EQ(log.Text, "") << "the player has not guessed";
    EXPECT_EQ(join(kEve, "flower"), "Incorrect password.");
    EXPECT_NE(log.Text.find("Wrong password for this server from 10.0.0.1\n"), CFastString::npos) << log.Text;
    // During the wait even the right password is turned away, and with another text, so the answer
    // does not tell whether this guess was right.
    EXPECT_EQ(join(kEve, "player"), "Wait a moment and try again.");
    // The wait belongs to the address and not to a role, so trying as a referee does not get
    // around it.
    EXPECT_EQ(join(kEve, "referee", EGameRole::Referee), "Wait a moment and try again.");
    EXPECT_EQ(join(kAda, "player"), "");
    // Half a second on the host's clock does not yet end the wait.
    host.Frame(500);
    EXPECT_NE(join(kEve, "player"), "");
    // Sleeps in real time as well as running frames, until the wait is over. Attempts made
    // meanwhile must not prolong it without end. The limit of 1000 rounds, at least 10 s of sleep,
    // makes a wait that does not end fail the test instead of hanging it.
    for (int i = 0; i < 1000 && join(kEve, "player") != ""; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        host.Frame();
    }
    // The loop has stopped after a success, so this is a second one: a right password starts no
    // new wait.
    EXPECT_EQ(join(kEve, "player"), "");
}

// Nobody takes the place of another player by using the same login. All players can read all logins, and without
// accounts nobody can prove that a login is theirs.
TEST(GameAdmission, LoginOfAPlayerStaysReservedForHalfADay)
{
    // `again` has the login and the number of `bob`, and below also his transfer key. `eve` shares
    // nothing but the login.
    SNetPlayer<> host("host", 2), bob("bob", 3), eve("bob", 4), again("bob", 3);
    // `again` stands for the program of `bob` after its connection was lost.
    again.Machine->FileTransfer->P2PKey = bob.Machine->FileTransfer->P2PKey;
    host.Machine.Host();
    host.Machine->ServerInfo->SetPlayerPassword("secret");
    host.Machine->Lists->Guests.Add("bob");
    const auto run = [&](int frames) {
        while (frames--)
            for (SNetPlayer<>* const player : { &host, &bob, &eve, &again }) player->Frame();
    };
    // Returns "in" or the error text that the player sees, after 60 frames in which all four
    // machines run.
    const auto join = [&](SNetPlayer<>& player, const char* password, EGameRole role = EGameRole::Player) {
        player.Machine.Join(host.Machine, role, password);
        run(60);
        return player.Do(
            [&] { return IsInGame(*player.Machine) ? CFastString("in") : ToUtf8(player.Machine->ErrorText); });
    };
    g_PasswordThrottle = {};
    EXPECT_EQ(join(bob, ""), "in");
    EXPECT_EQ(join(eve, ""), "Could not connect: \nIncorrect password.") << "she is no guest";
    // The right password does not help either, because Bob is in the game under this login.
    EXPECT_NE(join(eve, "secret"), "in");
    EXPECT_TRUE(bob.Do([&] { return IsInGame(*bob.Machine); }));
    // The host's own player is in the list too, so the host and Bob make two records.
    EXPECT_EQ(host.Machine->PlayerInfos.size(), 2u);

    EXPECT_EQ(join(again, ""), "in") << "the player comes back before the old connection has ended";
    EXPECT_FALSE(bob.Do([&] { return IsInGame(*bob.Machine); }));
    // Holding a reference keeps the record alive. Without it, a new record could be created at the
    // address of the old one, and the comparisons below would pass by chance.
    const CMwNodRef<CGameNetPlayerInfo> known = host.Machine->PlayerInfos[1];
    const u8 id = known->GetPlayerId();
    again.Do([&] { LeaveServer(*again.Machine); });
    run(60);
    // The login stays reserved although its player has left. The refusal names the login and not
    // the password, which was right.
    EXPECT_EQ(join(eve, "secret"), kLoginIsTaken) << "modes count by the player's login";
    EXPECT_EQ(join(again, ""), "in");
    EXPECT_EQ(again.Machine->LocalPlayer->GetPlayerId(), id);
    EXPECT_EQ(host.Machine->PlayerInfos.size(), 2u);
    EXPECT_EQ(host.Machine->PlayerInfos[1], known) << "with all that the mode knows of the player";

    // A login is free again after half a day without its player, because players may get another address each night.
    constexpr u32 kHour = 3600 * 1000;
    // The frames come first, so that a player's leaving reaches the host before the clock jumps.
    // Only the host gets the long step: 20 hours are 72,000,000 ms, which fits into a u32.
    const auto sleep = [&](u32 hours) {
        run(60);
        host.Frame(hours * kHour);
    };
    sleep(20);
    // The half day counts from the end of the player's last game, so 20 hours with the player
    // still connected free nothing.
    EXPECT_NE(join(eve, "secret"), "in") << "the player has played until now";
    again.Do([&] { LeaveServer(*again.Machine); });
    sleep(10);
    // Ten hours after leaving is still less than half a day.
    EXPECT_NE(join(eve, "secret"), "in");
    // Ten and ten hours make 20, more than the 12 needed. If Eve's refused attempt in between had
    // started the count anew, only 10 hours would have passed and she would still be refused
    // below.
    sleep(10);
    host.Machine->GetCtnServerInfo().Places.MaxPlayers = 0; // no place for players, except for those on the guest list
    // The refusal is about the password and not about the lack of places. TakesNoPlaceAsGuest gets
    // only the login, while IsGuestOfServer also gets the address, so Eve needs no place but does
    // need the password.
    EXPECT_EQ(join(eve, ""), "Could not connect: \nIncorrect password.");
    host.Machine->ServerInfo->SetSpectatorPassword("watch");
    // The password for watching must not bind a guest's login to a new address, as Eve could then
    // play without knowing the players' password.
    EXPECT_EQ(join(eve, "watch", EGameRole::Spectator), kLoginIsTaken) << "guests play without a password";
    EXPECT_EQ(join(eve, "secret"), "in");
    // Eve has taken over the record together with the login. From now on the login belongs to her
    // address, so its former player is the one who is refused below.
    EXPECT_EQ(host.Machine->PlayerInfos[1], known);
    EXPECT_EQ(join(again, "secret"), kLoginIsTaken);
}

// A copy of a player's computer cannot join beside the player, nor take the player's place. The copy has the same login
// as the player, and at a school or at home also the same address.
TEST(GameAdmission, CopyOfAComputerCannotTakeAPlayersPlace)
{
    CNetMachine<> host("host"), one("bob"), other("bob");
    host.Host();
    const auto run = [](std::initializer_list<CNetMachine<>*> machines) {
        for (int i = 0; i < 60; ++i)
            for (CNetMachine<>* const each : machines) each->Frame();
    };
    const auto getResult = [](CNetMachine<>& player) {
        return player.Do([&] { return IsInGame(*player) ? CFastString("in") : ToUtf8(player->ErrorText); });
    };
    one.Join(host);
    other.Join(host); // at the same moment, so either of them can be the first
    run({ &host, &one, &other });
    // Picks the roles by the result, since the test must not depend on which request was handled
    // first. If neither got in, the check of `bob` below fails.
    CNetMachine<>& bob = getResult(one) == "in" ? one : other;
    CNetMachine<>& copy = &bob == &one ? other : one;
    EXPECT_EQ(getResult(bob), "in");
    EXPECT_EQ(getResult(copy), kLoginIsTaken);
    bob.Do([&] { SetGameState(*bob, kNetPlaying, true); });
    // `copy` no longer runs here. It gets frames again only after its next Join.
    run({ &host, &bob });
    host.Frame(11000); // the first player's program is busy for 11 s, and sends nothing
    copy.Join(host);
    run({ &host, &copy });
    EXPECT_EQ(getResult(copy), kLoginIsTaken);
    // Bob's program sends again, which ends the first silence. So the next one counts from here
    // and lasts about 16 s, not 11 + 16. Together, the two cases put the limit between 11 s and 16
    // s.
    run({ &host, &bob });
    EXPECT_EQ(getResult(bob), "in");
    EXPECT_EQ(host->PlayerInfos.size(), 2u);
    // Bob has lost the connection, and has started the program again. `copy` now stands for the new program. It has
    // another transfer key, but may take Bob's place, because the old connection has been silent for 16 s.
    host.Frame(16000);
    copy.Join(host);
    // Bob gets no frames from now on, so his old connection stays silent while the new program
    // joins.
    run({ &host, &copy });
    EXPECT_EQ(getResult(copy), "in");
    // Still two records: the new program has replaced Bob and was not added beside him.
    EXPECT_EQ(host->PlayerInfos.size(), 2u);
}

// Without accounts, the server cannot tell whether `other` is its guest "bob" with a new address, or somebody else. So
// `other` must wait until "bob" was away for half a day.
TEST(GameAdmission, GuestLoginStaysBoundToItsAddressForHalfADay)
{
    SNetPlayer<> host("host", 2), bob("bob", 3), other("bob", 4);
    // With 0 places for players, getting in shows that the server has taken the player for its
    // guest.
    host.Machine.Host(0);
    host.Machine->Lists->Guests.Add("bob");
    const auto run = [&] {
        for (int i = 0; i < 60; ++i)
            for (SNetPlayer<>* const each : { &host, &bob, &other }) each->Frame();
    };
    const auto join = [&](SNetPlayer<>& player) {
        player.Machine.Join(host.Machine);
        run();
        return player.Do([&] { return IsInGame(*player.Machine); });
    };
    const auto leave = [&](SNetPlayer<>& player) {
        player.Do([&] { LeaveServer(*player.Machine); });
        run();
    };
    EXPECT_TRUE(join(bob));
    leave(bob);
    EXPECT_FALSE(join(other));
    // 13 hours, just beyond the half day for which the login stays bound to Bob's address.
    host.Frame(13 * 3600 * 1000);
    EXPECT_TRUE(join(other));

    host.Machine->Server->KnownLogins.ForgetAddress("Bob");
    // Forgetting the address frees the login for a new address, but does not throw out a player
    // who is using it.
    EXPECT_FALSE(join(bob)) << "the other one is here";
    leave(other);
    // The first ForgetAddress no longer helps: `other` stayed in the game after it, so the login
    // is bound to the address of `other` again. That is why the call has to be repeated once
    // `other` has left.
    EXPECT_FALSE(join(bob));
    host.Machine->Server->KnownLogins.ForgetAddress("Bob");
    EXPECT_TRUE(join(bob)) << "the server's owner has named the player anew";
}

// One name on the guest list must not let any number of players in as "bob.1", "bob.2" and so on.
// The server has no places for players, so each of the two needs the guest's entry to get in, and
// the second gets it only after the first has left.
TEST(GameAdmission, GuestListEntryAdmitsOneDerivedLoginAtATime)
{
    SNetPlayer<> host("host", 2), first("bob.1", 3), second("bob.2", 4);
    host.Machine.Host(0);
    // Needed for the exception that is tested here: such a login is spared a place only if the
    // role needs a password. The password itself must still be right, so both players send it.
    host.Machine->ServerInfo->SetPlayerPassword("secret");
    host.Machine->Lists->Guests.Add("bob");
    g_PasswordThrottle = {};
    const auto run = [&] {
        for (int i = 0; i < 60; ++i)
            for (SNetPlayer<>* const each : { &host, &first, &second }) each->Frame();
    };
    const auto join = [&](SNetPlayer<>& player) {
        player.Machine.Join(host.Machine, EGameRole::Player, "secret");
        run();
        return player.Do([&] { return IsInGame(*player.Machine); });
    };
    EXPECT_TRUE(join(first));
    EXPECT_FALSE(join(second));
    first.Do([&] { LeaveServer(*first.Machine); });
    run();
    EXPECT_TRUE(join(second));
}

// The master server has signed who the player is, and the player signs the bytes that the game server sends.
TEST(GameAdmission, VerifiesTheSignedLoginsOfInternetPlayers)
{
    constexpr u32 kNeverExpires = CNetMasterServer::kNeverExpires;
    CRsaKey masterKey;
    ASSERT_TRUE(masterKey.Generate(1024));
    // The test keeps the private key and plays the master server with it. The host gets only the
    // public half, which is enough to check signatures but not to make them.
    const CFastString publicHalf = masterKey.Export(CRsaKey::PublicKey);
    CNetMachine<> host("host", true), client("ada", true);
    const CMwNodRef<CGameMasterServer> ofHost = host->MasterServer, ofClient = client->MasterServer;
    CRsaKey known;
    ASSERT_TRUE(known.Import(publicHalf, CRsaKey::PublicKey));
    ofHost->AddKey(std::move(known), kNeverExpires, 1);
    ofHost->IsConnected = ofHost->IsPlayingOnline = true;
    host.Host();
    ASSERT_TRUE(ofClient->AccountKey.Generate(1024));
    // Makes both links of the chain: the account's private key encrypts the login, and the master
    // key signs the result. A changed login needs both anew, because the second covers the bytes
    // of the first.
    const auto certify = [&](const char* login) {
        ofClient->AccountKey.EncryptString(login, CRsaKey::Private, &ofClient->LoginSignature);
        ofClient->CertificateSignature = SignSha1(masterKey, ofClient->LoginSignature);
    };
    // Returns "in", the error text, or an empty text while the join is still under way.
    const auto run = [&](int frames) {
        while (frames--) {
            host.Frame();
            client.Frame();
        }
        return client.Do([&] { return IsInGame(*client) ? CFastString("in") : ToUtf8(client->ErrorText); });
    };
    const auto join = [&] {
        client.Do([&] { LeaveServer(*client); });
        client.Join(host);
        // Each test of the condition runs one frame, so the body stays empty. It stops at the
        // first result; the 10 frames after it would show a refusal that comes later.
        for (int i = 0; i < 1000 && run(1).empty(); ++i) {
        }
        return run(10);
    };
    // Joins, and stops when the server has sent its challenge.
    const auto beginJoining = [&]() -> SNetServerConnection& {
        // The order of the frames matters: the client runs before the host, and the function
        // returns right after the host's frame. So the client has not yet answered the challenge,
        // and the caller can still interfere.
        client.Do([&] { LeaveServer(*client); });
        // Lets the former connection end first. Otherwise its old challenge could be taken for the
        // new one.
        run(10);
        client.Join(host);
        for (int i = 0; i < 100; ++i) {
            client.Frame();
            host.Frame();
            const auto& all = host->Server->GetClients();
            if (!all.empty() && !InfoOf(*all.back()).Challenge.empty()) return *all.back();
        }
        throw std::runtime_error("no challenge");
    };
    ofHost->Login = "host";
    const CFastString refused = "Could not connect: \nCorrupted login.";
    certify("ada");
    EXPECT_EQ(join(), "in");
    // The signatures are genuine, but they are for "bob", while the player asks to join as "ada".
    certify("bob");
    EXPECT_EQ(join(), refused);
    certify("ada");
    // Turns one bit of the master server's signature. certify must run again before the next case,
    // or this damage would cause the next refusal too.
    ofClient->CertificateSignature[5] ^= 1;
    EXPECT_EQ(join(), refused);
    certify("ada");
    // The host knows its key under the id 1, so it has no key to check this certificate with.
    ofClient->CertificateKeyId = 2;
    EXPECT_EQ(join(), refused);
    ofClient->CertificateKeyId = 1;

    InfoOf(beginJoining()).Challenge[0] ^= 1; // changes the challenge, so that the player's answer no longer fits
    EXPECT_EQ(run(10), refused);

    ofHost->Login = "ann"; // the player expects the server "eve", but the challenge names "ann"
    const CMwNodRef<CGameNetServerInfo> listed = client->CreateServerInfo();
    listed->SetNames("eve", "");
    client.Do([&] {
        LeaveServer(*client);
        listed->SetAddress(host->Server->Info->LocalTcp);
        listed->UpdateServerInfo();
        client->IsInNetworkGame = true;
        client->Browser->JoinServer(*listed, EGameRole::Player, {});
    });
    EXPECT_EQ(run(10), "Could not connect: \nThis server pretends to be another one.");
    // Differs from "ann" only in the capital letter, which must not count.
    listed->SetNames("Ann", "");
    client.Do([&] {
        listed->UpdateServerInfo();
        client->Browser->JoinServer(*listed, EGameRole::Player, {});
    });
    EXPECT_EQ(run(10), "in");

    ofClient->IsConnected = ofClient->IsPlayingOnline = true;
    CGameNetServerInfo* chosen = nullptr;
    client.Do([&] { // the player chooses an address at which the list still shows another server, "desk"
        LeaveServer(*client);
        // The first call adds a record. The second finds it by its address and clears the name
        // "desk". If the name stayed, the join would expect "desk" and be refused, as with "eve"
        // above.
        const auto choose = [&] {
            chosen = client->OnlineServers[client->Browser->AddServerAddress(host->Server->Info->LocalTcp)].Get();
        };
        choose();
        chosen->SetNames("desk", "");
        choose();
        client->Browser->QueryServer(*chosen);
    });
    run(10);
    client.Do([&] { client->Browser->JoinServer(*chosen, EGameRole::Player, {}); });
    EXPECT_EQ(run(10), "in");

    SNetServerConnection& server = beginJoining();
    // Sends a second challenge before the client has answered the first. The client must sign only
    // one of them, or a server could have it sign as many texts as it likes.
    host.Do([&] {
        const auto second = std::make_shared<SGameSignatureChallenge>();
        second->Challenge.resize(SGameSignatureChallenge::kSize, 1);
        CNetFormConnectionAdmin form(ENetAdmin::Challenge);
        form.Challenge = second;
        host->Server->SendForm(server, form);
    });
    host.Frame();
    client.Frame();
    EXPECT_EQ(client->Client->GetMainConnection()->Traffic.FormsOut.Total, 2u) << "the request and one signature";
    EXPECT_EQ(run(10), "in");
}

// Two places and three players: if the dedicated server counted as a player, Bob would already be
// refused.
TEST(GameAdmission, DedicatedServerTakesNoPlayerPlace)
{
    CNetMachine<> host("host"), players[] = { CNetMachine<>("ada"), CNetMachine<>("bob"), CNetMachine<>("cleo") };
    host.Game.IsDedicatedServer = true;
    host.Host(2, 0);
    for (CNetMachine<>& player : players) {
        player.Join(host);
        for (int i = 0; i < 20; ++i) {
            host.Frame();
            for (CNetMachine<>& each : players) each.Frame();
        }
    }
    // The first element is written as a std::pair because the type of the list is deduced from it;
    // the plain braces after it have no type of their own.
    for (const auto& [player, isIn] : { std::pair(0, true), { 1, true }, { 2, false } })
        EXPECT_EQ(players[player].Do([&] { return IsInGame(*players[player]); }), isIn) << player;
}

// The limit itself is still allowed, and one byte more is refused. The files hold nothing but the
// letter x, so only the size can decide.
TEST(GameAdmission, RefusesMapsAboveTheSizeLimit)
{
    const CInstallation program;
    const CNetMachine<> host("host");
    for (const u32 size : { g_GameNetTuning.MaxMapSize, g_GameNetTuning.MaxMapSize + 1 }) {
        const std::string name = std::to_string(size);
        program.Disk.Write("user/" + name, std::string(size, 'x'));
        CSystemFid* const file = program->GetFidByPath(u":user:\\" + WidenLatin1(name));
        EXPECT_EQ(host->CheckMapSize(file), size > g_GameNetTuning.MaxMapSize ? "Map size exceeds the limit." : "");
    }
}

// Eve asks 50 times to join, and then does not go on. Bob still gets a place.
TEST(GameAdmission, UnfinishedJoinRequestsDoNotFillTheServer)
{
    CNetMachine<> host("host"), bob("bob");
    host->Settings.AreApplied = true;
    host.Host();
    host.Do([] { g_PlayerIds.SetRange(0, 20); }); // 20: the last id on a server for 8 players and 8 spectators
    // A list does not move its elements as it grows, so the machines stay where they are. It also
    // keeps all 50 alive, and their requests open, until the end of the test.
    std::list<CNetMachine<>> requests;
    for (int i = 0; i < 50; ++i) {
        // The first 25 requests share the login "eve", and the rest have logins of their own,
        // "eve25" to "eve49". 50 is more than the ids up to 20, so a server that kept one for each
        // request would have none left for Bob.
        CNetMachine<>& request = requests.emplace_back(i < 25 ? "eve" : "eve" + std::to_string(i));
        request.Join(host);
        // Runs the request only until it has been sent. It gets no more frames after that, so it
        // stays unfinished. The loop also ends if the connection is gone.
        for (int frame = 0; frame < 100 && request->Client->GetMainConnection() &&
                            request->Client->GetMainConnection()->State < CNetConnection::Requested;
             ++frame) {
            request.Frame();
            host.Frame();
        }
        host.Frame();
    }
    bob.Join(host);
    for (int i = 0; i < 50; ++i) {
        host.Frame();
        bob.Frame();
    }
    EXPECT_TRUE(bob.Do([&] { return IsInGame(*bob); })) << ToUtf8(bob->ErrorText);
}

// The host and Bob fill both places, so Eve is refused. `again` gets in nevertheless, because it
// takes over Bob's record and needs no place of its own.
TEST(GameAdmission, ReconnectingPlayerKeepsItsPlace)
{
    SNetPlayer<> host("host", 2), bob("bob", 3), again("bob", 3), eve("eve", 4);
    again.Machine->FileTransfer->P2PKey = bob.Machine->FileTransfer->P2PKey;
    host.Machine.Host(2, 0);
    const auto join = [&](SNetPlayer<>& player) {
        player.Machine.Join(host.Machine);
        for (int i = 0; i < 60; ++i)
            for (SNetPlayer<>* const each : { &host, &again, &eve, &bob }) each->Frame();
        return player.Do([&] { return IsInGame(*player.Machine); });
    };
    EXPECT_TRUE(join(bob));
    EXPECT_FALSE(join(eve));
    EXPECT_TRUE(join(again)) << ToUtf8(again.Machine->ErrorText);
    EXPECT_EQ(host.Machine->PlayerInfos.size(), 2u);
}

TEST(GameAdmission, RaisingThePlayerLimitAddsPlayerIds)
{
    CNetMachine<> host("host"), bob("bob");
    host->Settings.AreApplied = true;
    host.Host(16, 4);
    // Uses up every id that the server has at first. So Bob can only get one that was added when
    // the limit rose to 100.
    host.Do([&] {
        while (g_PlayerIds.TakeId() != SNetPlayerIdPool::kNone) {
        }
        host->GetCtnServerInfo().NextMaxPlayerCount = 100;
        host->GetCtnServerInfo().ApplyNextMaxCounts(); // a server does this before each map
    });
    bob.Join(host);
    for (int i = 0; i < 50; ++i) {
        host.Frame();
        bob.Frame();
    }
    EXPECT_TRUE(bob.Do([&] { return IsInGame(*bob); })) << ToUtf8(bob->ErrorText);
}
