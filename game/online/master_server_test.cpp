#include "core/commands/cmd_buffer_core.h"
#include "core/text/encode.h"
#include "core/text/i18n.h"
#include "game/current_game.h"
#include "game/online/ctn_master_server.h"
#include "game/online/ctn_server_info.h"
#include "game/online/ladder_rankings.h"
#include "game/online/master_server_session.h"
#include "game/online/online_message.h"
#include "game/online/remote_buffer_pool.h"
#include "game/players/buddy.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/game_stats.h"
#include "game/scores/league_manager.h"
#include "game/skin_ref.h"
#include "net/http/client.h"
#include "net/master/account_rules.h"
#include "platform/web.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/master_server_stand_in.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

using FStrings = std::vector<std::string>;

class GameMasterServer : public testing::Test {
protected:
    GameMasterServer()
    {
        Core->IsEnabled = true;
        CClassicI18n::s_Instance.SetDictionary({}, "en_US");
        CNetMasterServer::s_FirstRequestPort = Server.Web.Port;
        CurrentGame().Profile = Profile.Get();
        Profile->Init();
        MakeClient();
    }
    ~GameMasterServer() override
    {
        // These settings are static or belong to the current game, so they would outlast the test.
        // The next one would then ask a port where nobody listens, or use a profile that is gone.
        CNetMasterServer::s_FirstRequestPort = 80;
        CClassicI18n::s_Instance.SetDictionary({}, "xx");
        CurrentGame().Profile = nullptr;
    }

    void MakeClient()
    {
        Client = std::make_unique<CGameCtnMasterServer>();
        Client->ServerNonSecurePort = Client->ServerSecurePort = Server.Web.Port;
        Client->AddServer("127.0.0.1", "/online_game");
        Client->SetCredentials("bob", "secret", "", "");
    }
    // The transfers go first, so that an answer that has just come in can be handled in the same
    // frame.
    void Frame()
    {
        PerformWebTransfers(1);
        Core->Frame();
    }
    // Resumes the routine before each frame, so a routine that need not wait ends without any
    // frame. The limit of 5000 frames turns a routine that hangs into a failed test. The routine
    // belongs to this function and is destroyed on return, which also cancels a request that is
    // still on its way.
    void Run(CMwRoutine routine)
    {
        for (int i = 0; i < 5000; ++i) {
            if (!routine.Resume()) return;
            Frame();
        }
        ADD_FAILURE() << "it takes too long";
    }
    SGameMasterResult Ask(CMwNodRef<CGameMasterServerRequest> request, bool isCostCheck = false)
    {
        SGameMasterResult end;
        // The lambda captures nothing and gets its values as parameters, because a coroutine keeps
        // copies of its parameters but not of the captures of its lambda. `result` refers to
        // `end`, which outlives the call of Run. If Run gives up, `end` still has Error 0, but the
        // test has failed by then.
        Run([](auto asked, bool check, SGameMasterResult& result) -> CMwRoutine {
            result = co_await AskMasterServer(asked, check);
        }(request, isCostCheck, end));
        return end;
    }
    // The answer stays in the request, where the caller reads it after the call.
    template <class T> SGameMasterResult Ask(const CMwNodRef<CGameMasterServerRequestFor<T>>& request)
    {
        return Ask(CMwNodRef<CGameMasterServerRequest>(request.Get()));
    }
    // Returns the text of the last error. It is also empty if the search was cancelled or if no
    // server is known, so tests that need to know look at IsEnabled as well.
    CFastStringInt Enable(std::function<bool()> isCancelled = {})
    {
        CFastStringInt error;
        Run([](CGameMasterServer& client, auto cancelled, CFastStringInt& text) -> CMwRoutine {
            text = co_await client.GetMSConnectionAndGameParams(1000, 500, cancelled);
        }(*Client, isCancelled, error));
        return error;
    }
    void LogIn()
    {
        EXPECT_EQ(Enable(), u"");
        EXPECT_TRUE(Ask(Client->RequestOpenSession()));
        EXPECT_TRUE(Ask(Client->Connect("old session")));
        EXPECT_TRUE(Client->IsConnected);
    }
    CGamePlayerProfileChunk_AccountSettings& Account() { return *Profile->AccountSettings; }

    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    CInstallation Files;
    CStandInMasterServer Server;
    const CMwNodRef<CGamePlayerProfile> Profile{ new CGamePlayerProfile };
    std::unique_ptr<CGameCtnMasterServer> Client;
};

// Returns the text after the first opening tag of the element, up to the next `<`. The 2 stands
// for the angle brackets: in `<p>2</p>`, "p" is found at 0, the text begins at 0 + 1 + 2 = 3 and
// ends at 4. The element must be present, have no attributes and hold only text.
std::string TextOf(const std::string& xml, const std::string& element)
{
    const size_t begin = xml.find('<' + element + '>') + element.size() + 2;
    return xml.substr(begin, xml.find('<', begin) - begin);
}

} // namespace

TEST_F(GameMasterServer, ChecksLogins)
{
    Enable();
    // Drops the request that Enable has sent, so that number 0 below is CheckLogin.
    Server.Web.TakeRequests();
    const struct {
        const char* Answer;
        bool Exists, IsValid;
    } cases[] = { { "<c><e>1</e></c>", true, false },
                  { "<c><e>1</e><v>1</v></c>", true, true },
                  { "<c/>", false, false } };
    for (const auto& [answer, exists, isValid] : cases) {
        Server.Answers["CheckLogin"] = answer;
        const auto request = Client->CheckLogin("ann");
        EXPECT_TRUE(Ask(request));
        EXPECT_EQ(request->Answer.Exists, exists);
        EXPECT_EQ(request->Answer.IsValid, isValid);
        const std::string sent = Server.Web.TakeRequests().at(0);
        // The body begins 4 characters after the start of the blank line that ends the headers.
        // Its exact length is checked, so anything added to or left out of the request shows here.
        EXPECT_EQ(sent.size() - sent.find("\r\n\r\n") - 4, 406u);
    }
    EXPECT_FALSE(Client->CheckLogin(""));
}

TEST_F(GameMasterServer, RequestsCarryTheSessionUntilDisconnect)
{
    // This request and the one after Disconnect are refused before they are sent, so GetLeagues
    // does not occur in `seen` below.
    EXPECT_EQ(Ask(Client->GetLeagues()).Error, kNetNotConnected) << "nobody has told what there is";
    LogIn();
    EXPECT_TRUE(CurrentGame().IsConnectedToMasterServer);
    Ask(Client->GetOnlineProfile(4));
    Client->Title = "Stadium";
    Ask(Client->GetTitlePlayerInfos(4));
    Run(Client->Disconnect());
    EXPECT_EQ(Ask(Client->GetLeagues()).Text, u"Not connected");
    EXPECT_FALSE(CurrentGame().IsConnectedToMasterServer);

    FStrings seen;
    for (const auto& asked : Server.TakeRequests()) seen.push_back(asked.Name + ' ' + asked.Session);
    EXPECT_EQ(seen, (FStrings{ "GetConnectionAndGameParams 1", "OpenSession 1", "Connect 1", "GetOnlineProfile S1",
                               "GetTitlePlayerInfos S1", "Disconnect S1" }));

    // Without any client, the routine still ends with an error instead of waiting for an answer.
    Client = nullptr;
    EXPECT_EQ(Ask(CMwNodRef<CGameMasterServerRequest>(new CGameMasterServerRequest("Any"))).Error, kNetNotConnected);
}

TEST_F(GameMasterServer, IsEnabledOnlyIfAServerAnswers)
{
    // With no server to ask, the search ends at once without an error text, and only
    // KnowsNoMasterServer tells why the client is not enabled.
    Client->Servers.clear();
    EXPECT_EQ(Enable(), u"");
    EXPECT_TRUE(Client->KnowsNoMasterServer);
    EXPECT_FALSE(Client->IsEnabled);

    Client->AddServer("127.0.0.2", "/closed");
    EXPECT_EQ(Enable(), u"Cannot connect to the server (12029)");
    EXPECT_FALSE(Client->KnowsNoMasterServer);

    // The server that does not answer stays in the list, as the second one. The servers are asked
    // in turn, so the one that answers is found first, and the error of the other does not appear.
    Client->Servers.insert(Client->Servers.begin(), { "127.0.0.1", "/open" });
    EXPECT_EQ(Enable(), u"");
    EXPECT_TRUE(Client->IsEnabled);
    EXPECT_EQ(Client->ServerPath, "/open");

    Server.Mischief["GetConnectionAndGameParams"] = CStandInMasterServer::Silence;
    u32 frames = 0;
    // The search asks isCancelled again while it waits, and stops at the third call, the first one
    // that returns true. It returns no error text then. The client was enabled before, so this
    // also shows that a new search takes that back.
    EXPECT_EQ(Enable([&] { return ++frames == 3; }), u"");
    EXPECT_EQ(frames, 3u);
    EXPECT_FALSE(Client->IsEnabled);
}

TEST_F(GameMasterServer, SignsTheLoginWithThePlayersKey)
{
    CRsaKey key;
    ASSERT_TRUE(key.Generate(2048));
    Client->SetCredentials("bob", "secret", "", key.Export(CRsaKey::PrivateKey));
    LogIn();
    // Number 2 is the Connect request, after the two others that LogIn sends.
    const std::string connect = Server.TakeRequests().at(2).Body;
    const CTemporaryFolder folder;
    CFastString bytes;
    ASSERT_TRUE(Base64Decode(TextOf(connect, "pk"), &bytes));
    folder.Write("key", bytes);
    ASSERT_TRUE(Base64Decode(TextOf(connect, "lc"), &bytes));
    // An RSA signature is as long as the modulus: 2048 bits are 256 bytes.
    EXPECT_EQ(bytes.size(), 256u);
    folder.Write("certificate", bytes);
    // The first command turns the bare public key into the PEM form that the second one reads.
    // With -verifyrecover, openssl writes out the signed data itself, so the file `login` must
    // hold the player's login and not a digest of it. The test needs the openssl program.
    const std::string command = "cd " + folder.Host.string() +
                                " && openssl rsa -RSAPublicKey_in -inform DER -in key -pubout -out pem 2> log && "
                                "openssl pkeyutl -verifyrecover -pubin -inkey pem -in certificate -out login";
    EXPECT_EQ(std::system(command.c_str()), 0);
    EXPECT_EQ(folder.Read("login"), "bob");
}

TEST_F(GameMasterServer, KeepsPasswordAndSessionFromOtherServers)
{
    Enable();
    auto& route = Client->AddRoute("Connect");
    // Connect would take the password to this address. The expected error is the client's own
    // kNetNotConnected, and not that of a connection that was tried in vain.
    route.Addr = "192.0.2.1"; // no machine has this address
    EXPECT_EQ(Ask(Client->Connect("")).Error, kNetNotConnected);
    EXPECT_FALSE(Client->IsConnected);
    Client->Routes.pop_back();

    LogIn();
    Server.TakeRequests();
    Client->SetCustomServer("StartCustomOfficialRecord", Server.Web.GetUrl() + "/records");
    Ask(CMwNodRef<CGameMasterServerRequest>(new CGameMasterServerRequest("StartCustomOfficialRecord")));
    // The client is signed in and has the session "S1", but the custom server gets the same "1" as
    // a server gets before sign-in.
    EXPECT_EQ(Server.TakeRequests().at(0).Session, "1");
}

// The connection is enciphered on any port. The address 0.0.0.0 leads to this machine, but the program does not
// recognise that.
TEST_F(GameMasterServer, SendsConnectRequestsThroughTls)
{
    CHostSocket listener, caller;
    SSockAddr address = { 0x7F000001 }, peer;
    listener.Open(CHostSocket::Stream);
    listener.Bind(address);
    listener.Listen(1);
    // Reads back the port on which the socket listens, for the client to connect to.
    listener.GetLocalAddress(&address);
    Enable();
    Client->ServerAddr = "0.0.0.0";
    Client->ServerSecurePort = address.Port;
    const auto request = Client->Connect("");
    // SendRequest is used here and not Ask, because this listener never answers and Ask would wait
    // for the end of the request.
    ASSERT_TRUE(Client->SendRequest(*request));
    u8 bytes[2] = {};
    u32 received = 0;
    for (int i = 0; i < 5000 && received == 0; ++i) {
        Frame();
        // Tries to accept a connection in each frame until there is one, and from then on reads
        // from it.
        caller.IsOpen() ? caller.Receive(bytes, &received) : listener.Accept(&caller, &peer);
    }
    // A TLS connection begins with a handshake record: type 0x16, then the major version 0x03. A
    // plain HTTP request would begin with the letters of its method.
    EXPECT_EQ(bytes[0], 0x16);
    EXPECT_EQ(bytes[1], 0x03);
    request->Cancel();
}

TEST_F(GameMasterServer, AppliesNamedValuesOfServerAnswers)
{
    Server.Answers["GetConnectionAndGameParams"] =
        "<c><nv><i><n>Buddies</n><v>1</v></i><i><n>Groups</n><v>2</v><t>http://a/b</t></i>"
        "<i><n>PasswordMinLength</n><v>200</v></i><i><n>MaxDownloads</n><v>3</v></i>"
        "<i><n>AccountKeySize</n><v>4096</v></i><i><n>HttpTimeout</n><v>1</v></i></nv><m>Hello</m></c>";
    Enable();
    EXPECT_TRUE(Client->HasFeature("Buddies"));
    // The entry exists, as the next lines show, but its value 2 does not switch the feature on,
    // while the 1 of Buddies does.
    EXPECT_FALSE(Client->HasFeature("Groups"));
    EXPECT_EQ(Client->FindNamedUrl("Groups")->Value, 2u);
    EXPECT_EQ(Client->FindOnlineSetting("Groups")->Text, "http://a/b");
    EXPECT_EQ(Client->FindLinkEntry("Groups")->Text, "http://a/b");
    EXPECT_FALSE(Client->FindLinkEntry("Buddies"));
    EXPECT_FALSE(Client->FindNamedUrl("Money"));
    // Values from the server are kept within limits: a PasswordMinLength of 200 becomes 10, an
    // AccountKeySize of 4096 becomes 2048, and an HttpTimeout of 1 becomes 5000 ms. MaxDownloads
    // is within its limits, so the 3 is taken as it is.
    EXPECT_EQ(AccountFieldLimits.PasswordMinLength, 10u) << "never above the longest one";
    EXPECT_EQ(CNetMasterServer::s_MaxDownloads, 3u);
    EXPECT_EQ(g_OnlineSettings.AccountKeySize, 2048u);
    EXPECT_EQ(CNetHttpClient::s_Timeout, 5000u);
    EXPECT_EQ(Client->BeforeSignInMessage, u"Hello");

    // the answer to Connect replaces the values that came with GetConnectionAndGameParams
    Ask(Client->Connect(""));
    EXPECT_FALSE(Client->FindNamedUrl("Buddies"));
    EXPECT_TRUE(Client->HasFeature("OnlineProfileChunks"));
    // Settings that the new answer does not name go back to their usual values, instead of keeping
    // those of the former answer.
    EXPECT_EQ(AccountFieldLimits.PasswordMinLength, 5u);
    EXPECT_EQ(CNetMasterServer::s_MaxDownloads, 10u);
    EXPECT_EQ(CNetHttpClient::s_Timeout, 30000u);
}

TEST_F(GameMasterServer, ChecksSkinSignaturesAndBans)
{
    CRsaKey key, tooSmall;
    ASSERT_TRUE(key.Generate(1024));
    ASSERT_TRUE(tooSmall.Generate(512));
    // Describes a key as the server does: its number, the 10 seconds for which it is valid, and
    // the public key.
    const auto describe = [](const char* id, const CRsaKey& each) {
        return std::string("<i><i>") + id + "</i><t>10</t><k>" + each.Export(CRsaKey::PublicKey) + "</k></i>";
    };
    Server.Answers["Connect"] = "<c><ks>" + describe("7", key) + describe("8", tooSmall) + "</ks></c>";
    LogIn();
    // The 512-bit key came in the same list as the other one, but is too small to be accepted.
    EXPECT_FALSE(Client->FindKey(8));

    const CTemporaryFolder folder;
    CFastString bytes;
    Base64Decode(key.Export(CRsaKey::PrivateKey), &bytes);
    folder.Write("key", bytes);
    // The signed text is the checksum as 64 hexadecimal digits. The digits "77" make the byte
    // 0x77, which `arrives` looks for.
    folder.Write("checksum", std::string(64, '7'));
    const std::string command =
        "cd " + folder.Host.string() + " && openssl pkeyutl -sign -keyform DER -inkey key -in checksum -out signed";
    ASSERT_EQ(std::system(command.c_str()), 0);
    const CFastString token = Base64Encode(folder.Read("signed"));
    // Writes the skin to memory and reads it back, as if it came from another computer. Writer and
    // reader share the buffer, so the position must go back to 0 in between. A skin that is
    // refused while it is read does not have both the name and the checksum afterwards.
    const auto arrives = [](SGameSkinRef skin) {
        CClassicBufferMemory buffer;
        CClassicArchive writer(buffer, CClassicArchive::Writes), reader(buffer, CClassicArchive::Reads);
        SGameSkinRef received;
        skin.Archive(writer);
        buffer.SetPosition(0);
        received.Archive(reader);
        return received.Name == u"one.zip" && received.Checksum[0] == 0x77;
    };
    const auto receive = [&] {
        // No plain checksum is given here, so the 0x77 can only come from the signed one.
        return arrives({ .Name = u"one.zip", .SignedChecksum = token, .SignatureKeyIndex = 7 });
    };
    EXPECT_TRUE(receive());
    // In a local network, players also see skins that nobody has signed.
    for (const bool isOnInternet : { false, true }) {
        Client->IsPlayingOnline = isOnInternet;
        EXPECT_EQ(arrives({ .Name = u"one.zip", .Checksum = { 0x77 } }), !isOnInternet);
    }

    const CFastString list = "AAAA\n" + token + '\n';
    const SSha256 digest = ComputeSha256(list);
    const CFastString checksum = BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() });
    // Only the third entry is left after reading. The first one has an address that is not on the
    // web, and the second has a path with `..` and a checksum that is too short.
    Server.Answers["GetBannedCryptedChecksumsList"] = "<c><d><i><u>file:///etc/passwd</u><h>" + checksum +
                                                      "</h></i><i><u>http://a/../b</u><h>12</h></i>" +
                                                      "<i><u>http://a/b</u><h>" + checksum + "</h></i></d></c>";
    const auto banned = Client->GetBannedCryptedChecksumsList();
    ASSERT_TRUE(Ask(banned));
    ASSERT_EQ(banned->Answer.size(), 1u);
    SDownloadedData& data = banned->Answer[0];
    // IsPresent compares the content with the checksum from the server, so neither a missing file
    // nor one with another content counts.
    EXPECT_FALSE(data.IsPresent());
    ASSERT_TRUE(data.File->WriteContent("AAAA\n"));
    EXPECT_FALSE(data.IsPresent()) << "something else";
    ASSERT_TRUE(data.File->WriteContent(list));
    EXPECT_TRUE(data.IsPresent());
    Client->BanChecksums(banned->Answer);
    EXPECT_FALSE(receive());

    // An empty list lifts the ban, so that the last check below can only fail because of the key's
    // age.
    Client->BanChecksums({});
    // Moves the clock by 9 seconds in one frame, which is within the 10 seconds of the key. The 2
    // seconds below make 11, and the key has ended.
    Core->SetFixedStep(true, 9000);
    Core->Frame();
    EXPECT_TRUE(receive());
    Core->SetFixedStep(true, 2000);
    Core->Frame();
    EXPECT_FALSE(receive()) << "the key has expired";
    Client = nullptr;
    // The function that skins use to recover a signed checksum is static. The client must take it
    // back when it goes, or reading a skin would call a client that no longer exists.
    EXPECT_FALSE(SGameSkinRef::s_RecoverSignedChecksum);
}

TEST_F(GameMasterServer, UploadsOnlyChangedProfileChunks)
{
    LogIn();
    Server.TakeRequests();
    auto& settings = *Profile->Get<CGamePlayerProfileChunk_GameSettings>({}, "Stadium");
    auto& scores = *Profile->Get<CGamePlayerProfileChunk_ChallengesScores>({}, "Stadium");
    scores.Records.push_back({ .BestTime = 700, .IsUnsent = true });
    // Makes each chunk look as if the server had it in this very state, with the time stamp 5.
    // From here on, only what the test changes is due for upload.
    for (const auto& chunk : Profile->GetChunks()) {
        chunk->UpdateChecksum();
        chunk->SetFromMasterServer(chunk->Checksum, 5);
    }
    EXPECT_TRUE(Profile->CollectChunksToUpload("Stadium").Chunks.empty());

    scores.Records[0].BestTime = 600;
    SOnlineProfileChange change;
    // Collects the chunks anew at each call and refers to `change`, so later changes to the scores
    // or the nickname go into the next upload.
    const auto upload = [&] {
        return Client->UpdateOnlineProfile(*Profile, Profile->CollectChunksToUpload("Stadium"), 3, change);
    };
    Server.Answers["UpdateOnlineProfile"] = "<e><v>9</v></e>";
    EXPECT_EQ(Ask(upload()).Error, 9);
    // A refused upload must leave the marks as they are, or the new record would never be sent
    // again.
    EXPECT_TRUE(scores.IsModified && scores.Records[0].IsUnsent);
    Server.TakeRequests();

    const std::string accepted = "<i><c>" + std::to_string(scores.GetClassId()) + "</c><g>Stadium</g><t>6</t></i>";
    Server.Answers["UpdateOnlineProfile"] = "<c><nn>Bob</nn><k>" + accepted + "</k></c>";
    EXPECT_TRUE(Ask(upload()));
    const auto asked = Server.TakeRequests().at(0);
    // The settings have not changed since the loop above, so only the scores are attached.
    ASSERT_EQ(asked.Attachments.size(), 1u);
    // The first 8 bytes of the attachment do not count for the checksum that the request names in
    // `h`.
    const SSha256 digest = ComputeSha256(asked.Attachments[0].substr(8));
    EXPECT_EQ(TextOf(asked.Body, "h"), BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() }));
    EXPECT_FALSE(scores.Records[0].IsUnsent);
    EXPECT_EQ(scores.TimeStamp, 6u);
    EXPECT_TRUE(Profile->CollectChunksToUpload("Stadium").Chunks.empty());
    EXPECT_EQ(Client->OnlineProfile.NickName, u"Bob");
    change.NickName = u"Robert";
    Server.Answers["UpdateOnlineProfile"] = "<c/>";
    // This answer does not mention a nickname, so the one that was sent is kept.
    EXPECT_TRUE(Ask(upload()));
    EXPECT_EQ(Client->OnlineProfile.NickName, u"Robert") << "a name is never lost";
    Server.Answers["UpdateOnlineProfile"] = "<c><nn>Bob</nn><k>" + accepted + "</k></c>";

    scores.Records[0].BestTime = 500;
    // The request already holds the record of 500. What happens from here until the answer comes
    // is not part of it, although the answer accepts the chunk.
    const auto late = upload();
    ASSERT_TRUE(Client->SendRequest(*late));
    scores.Records[0].BestTime = 400;
    ASSERT_TRUE(Profile->RemoveChunk(settings));
    while (late->IsRunning) Frame();
    // The server has 500 but the record is 400 by now, so the chunk must still count as modified.
    EXPECT_TRUE(scores.IsModified);
    const auto next = Profile->CollectChunksToUpload("Stadium");
    EXPECT_EQ(next.Chunks.size(), 1u);
    EXPECT_EQ(next.Removed.size(), 1u) << "it went later";
}

TEST_F(GameMasterServer, UpdatesZonesAndFriendsFromAnswers)
{
    LogIn();
    Server.Answers["GetLeagues"] = "<c><z><i><n>World</n></i><i><p>World</p><n>Europe</n></i></z></c>";
    Server.Answers.erase("GetLeagues");
    EXPECT_TRUE(Ask(Client->GetLeagues()));
    const auto& zones = Client->LeaguesManager->GetLeagues();
    EXPECT_EQ(zones.size(), 3u);
    ASSERT_TRUE(CurrentGame().WorldZones);
    EXPECT_TRUE(CurrentGame().WorldZones->FindLeagueByZonePath(u"World|Europe|France"));
    // An empty answer, an error and a list of 20000 entries must leave the zones as they were. The
    // check at the top of the loop looks at the result of the round before. The last answer is a
    // proper one, and replaces the three zones with one.
    std::string tooMany = "<c><z>";
    for (int i = 0; i < 20000; ++i) tooMany += "<i><n>World</n></i>";
    for (const std::string& answer : { std::string("<c/>"), std::string("<e><v>5</v></e>"), tooMany + "</z></c>",
                                       std::string("<c><z><i><n>World</n></i></z></c>") }) {
        EXPECT_EQ(zones.size(), 3u);
        Server.Answers["GetLeagues"] = answer;
        Ask(Client->GetLeagues());
    }
    EXPECT_EQ(zones.size(), 1u);

    Account().FindOrAddBuddy("old");
    Server.Answers["GetBuddies"] = "<c><b><i><l>Ann</l><p>World</p><m><i><c>Solo</c><r>3</r></i></m>"
                                   "<s><lo>home</lo><r>1</r></s></i></b><d>20121227100509</d></c>";
    // The order matters here: "old" was a friend before the request was created and is missing
    // from the answer, so he is removed. "new" is added afterwards, so the answer cannot know of
    // him and he must stay.
    const auto request = Client->GetBuddies();
    Account().FindOrAddBuddy("new").IsUsed = true; // like a friend who is added while the answer is on its way
    EXPECT_TRUE(Ask(request));
    EXPECT_FALSE(Account().FindBuddy("old"));
    EXPECT_TRUE(Account().FindBuddy("new")->IsUsed);
    // The server writes the login as "Ann", but it is found as "ann".
    EXPECT_EQ(Account().FindBuddy("ann")->Path, u"World");
    EXPECT_EQ(Account().FindBuddy("ann")->Ladders.size(), 1u);
    const CMwNodRef<CGameCtnNetServerInfo> server =
        NodAs<CGameCtnNetServerInfo>(Account().FindBuddy("ann")->Server.Get());
    ASSERT_TRUE(server) << "where she plays";
    EXPECT_EQ(server->Login, "home");
    Ask(Client->GetBuddies());
    // The date from the first answer goes back to the server with the next request.
    EXPECT_NE(Server.TakeRequests().back().Body.find("<d>20121227100509</d>"), std::string::npos);
}

TEST_F(GameMasterServer, RequestsListsPageByPage)
{
    LogIn();
    Server.TakeRequests();
    std::string servers;
    for (int i = 0; i < 50; ++i) servers += "<i><lo>s" + std::to_string(i) + "</lo><r>1</r><i>Name</i></i>";
    Server.Answers["Search"] = "<c><n>250</n><s>7</s><i>" + servers + "</i></c>";
    CGameRemoteBufferPool* const pool = Client->GetRemotePool("Searchs");
    ASSERT_TRUE(pool);
    CGameRemoteBuffer& list = *pool->GetBuffer({ { "t", 2 }, { "f", "World" } });
    SGameRemoteBufferReader first, second;
    first.Attach(&list);
    second.Attach(&list);
    EXPECT_TRUE(first.Request(200));
    // Pages have 100 entries, so the positions 200 and 249 are both on page 200 / 100 = 2. The two
    // readers therefore share one request, for "2/100".
    EXPECT_TRUE(second.Request(249));
    for (int i = 0; i < 5000 && list.TotalCount == CGameRemoteBuffer::kUnknown; ++i) Frame();
    EXPECT_TRUE(second.Request(249));
    EXPECT_TRUE(second.WasReadyAtRequest);
    CGameRemoteBuffer::FItems items;
    // The range goes beyond the end of the list. Of the positions 200 to 299, only those up to 249
    // exist, which makes 50 items.
    EXPECT_TRUE(list.GetItems(200, 299, &items));
    EXPECT_EQ(items.size(), 50u);
    EXPECT_EQ(list.TotalCount, 250u);
    EXPECT_EQ(list.SpecificCount, 7u);
    const auto asked = Server.TakeRequests();
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_EQ(TextOf(asked[0].Body, "p") + '/' + TextOf(asked[0].Body, "c"), "2/100");

    // A ranking with "t" = 1 lists zones. The answer also has the player's own entry.
    Server.Answers["GetRankings"] = "<c><l><n>Bob</n><l>9</l></l><i><i><n>France</n><l>4</l></i></i></c>";
    CGameRemoteBuffer& ranking = *Client->GetRemotePool("Rankings")->GetBuffer({ { "t", 1 } });
    ranking.GetRange(0, 0, 9, &items);
    for (int i = 0; i < 5000 && !ranking.GetItems(0, 9, &items); ++i) Frame();
    ASSERT_EQ(items.size(), 1u);
    EXPECT_EQ(static_cast<CGameLadderRankingLeague&>(*items[0]).Level, 4u);
    // The player's own entry goes to LocalData and is not counted. As this answer has no `<n>`,
    // the total is the number of entries, which is 1.
    EXPECT_TRUE(ranking.LocalData);
    EXPECT_EQ(ranking.TotalCount, 1u);

    // The list ends before the page that was asked for.
    Server.Answers["Search"] = "<c><n>100</n></c>";
    CGameRemoteBuffer& shorter = *pool->GetBuffer({ { "t", 2 }, { "f", "Europe" } });
    // Position 200 is beyond the 100 entries that the server tells of. The total must become known
    // even though the answer has no entries, or whoever waits for it would wait forever.
    shorter.GetRange(0, 200, 209, &items);
    for (int i = 0; i < 5000 && shorter.TotalCount == CGameRemoteBuffer::kUnknown; ++i) Frame();
    EXPECT_EQ(shorter.TotalCount, 100u);

    Server.Answers["GetPlayersInGroup"] = "<c><i/></c>";
    CGameRemoteBuffer& members = *Client->GetRemotePool("PlayersInGroup")->GetBuffer({ { "g", "club" } });
    EXPECT_EQ(members.GetRange(0, 0, 9, &items), CGameRemoteBuffer::EStatus::Pending);
    for (int i = 0; i < 5000 && members.TotalCount == CGameRemoteBuffer::kUnknown; ++i) Frame();
    EXPECT_EQ(members.GetRange(0, 0, 9, &items), CGameRemoteBuffer::EStatus::Empty);
    Client->ResetPools();
    // The reader outlives the list it was attached to. After the reset it has none, and must
    // report that instead of using the old one.
    EXPECT_FALSE(first.Request(0));
}

TEST_F(GameMasterServer, RefusesFilesWithUnsafePathsOrAddresses)
{
    const std::string checksum = "<h>" + std::string(64, 'A') + "</h>";
    const auto file = [&](const char* path, const char* url, const std::string& sum) {
        return std::string("<i><p>") + path + "</p><u>" + url + "</u>" + sum + "</i>";
    };
    // Only the first file is accepted. The others have, in turn, an address that is not on the
    // web, a path that leads out of the folder, a place among the settings, a program as file
    // type, and no checksum.
    Server.Answers["Connect"] =
        "<c><cf>" + file("Skins\\a.zip", "http://a/a.zip", checksum) +
        file("Skins\\b.zip", "file:///etc/passwd", checksum) + file("..\\..\\x.zip", "http://a/a.zip", checksum) +
        file("Config\\a.kvz", "http://a/a.zip", checksum) + file("Skins\\a.exe", "http://a/a.zip", checksum) +
        file("Skins\\c.zip", "http://a/a.zip", "") + "</cf></c>";
    LogIn();
    ASSERT_EQ(Client->CustomFiles.size(), 1u);
    EXPECT_EQ(Client->CustomFiles[0].Path, u"Skins\\a.zip");

    const auto chunk = [&](u32 classId, const char* url) {
        return "<i><c>" + std::to_string(classId) + "</c><u>" + url + "</u>" + checksum + "</i>";
    };
    // Two of the four entries are left: the first, and the last, which says that the chunk was
    // deleted and so needs neither address nor checksum. The second has a file address, and the
    // third a class that is not accepted here.
    Server.Answers["GetTitlePlayerInfos"] = "<c><k>" + chunk(0x03146000, "http://a/b") + chunk(0x03146000, "file://a") +
                                            chunk(0x03028000, "http://a/b") + "<i><c>" + std::to_string(0x03147000) +
                                            "</c><x>1</x></i></k></c>";
    const auto infos = Client->GetTitlePlayerInfos(0);
    EXPECT_TRUE(Ask(infos));
    ASSERT_EQ(infos->Answer.size(), 2u);
    EXPECT_TRUE(infos->Answer[1].IsDeleted);
}

TEST_F(GameMasterServer, TellsTheCostOfARequestBeforehand)
{
    LogIn();
    Server.Answers["CreateGroup"] = "<c><a>0</a><c>5</c><b>3</b><t>Club</t><d><i><t>Fee</t><q>5</q></i></d></c>";
    const auto request = Client->CreateGroup(u"Club", "club", "pw");
    // The check itself succeeds even though the answer is that the request is not allowed: 5 is to
    // be paid and only 3 is there. Callers must look at IsAllowed as well.
    EXPECT_TRUE(Ask(request, true));
    EXPECT_FALSE(Client->CostCheckAnswer.IsAllowed);
    EXPECT_EQ(Client->CostCheckAnswer.Cost, 5u);
    EXPECT_EQ(Client->CostCheckAnswer.Balance, 3u);
    EXPECT_EQ(Client->CostCheckAnswer.Details.at(0).Cost, 5u);
    EXPECT_NE(Server.TakeRequests().back().Body.find("<check>1</check>"), std::string::npos);
    Server.Answers["CreateGroup"] = "<e><v>4</v></e>";
    // A check that fails clears the former answer, so that nobody is shown an old price.
    Ask(request, true);
    EXPECT_EQ(Client->CostCheckAnswer.Cost, 0u);
    Server.Answers["CreateGroup"] = "<c/>";
    // The same request object is sent once more, this time to be carried out, so `check` is set
    // anew for each sending.
    EXPECT_TRUE(Ask(request));
    EXPECT_NE(Server.TakeRequests().back().Body.find("<check>0</check>"), std::string::npos);
}

TEST_F(GameMasterServer, FailedRequestEndsOnceWithItsError)
{
    // Derives from CMwNod because the handlers of a request are calls to a nod.
    struct SWaiting : CMwNod {
        void OnEnded(CGameMasterServerRequest&) { ++Calls; }
        u32 Calls = 0;
    } waiting;
    LogIn();
    using enum CStandInMasterServer::EMischief;
    const struct {
        CStandInMasterServer::EMischief Mischief;
        s32 Error;
        const char16_t* Text;
    } cases[] = {
        { Silence, 12002, u"Cannot connect to the server (12002)" },
        { Closes, 12031, u"Cannot connect to the server (12031)" },
        { Status500, 500, u"http error 500" },
        { NoXml, -1, u"Incorrect server reply" },
        { OtherName, -1, u"Incorrect server reply" },
    };
    for (const auto& [mischief, error, text] : cases) {
        SCOPED_TRACE(ToUtf8(text));
        Server.Mischief["GetBuddies"] = mischief;
        const auto request = Client->GetBuddies();
        // Both handlers count in the same place, so the 1 below shows that exactly one of them was
        // called, and only once. It also shows that AskMasterServer does not displace handlers
        // that were set before.
        request->OnFailed = request->OnSucceeded = { waiting, &SWaiting::OnEnded };
        waiting.Calls = 0;
        // Only the silent server makes the client wait until the time is up, so only this case
        // gets a short limit. The others keep the usual one, so that a slow machine does not turn
        // them into timeouts.
        CNetHttpClient::s_Timeout = mischief == Silence ? 200 : 30000;
        const SGameMasterResult end = Ask(request);
        EXPECT_EQ(end.Error, error);
        EXPECT_EQ(end.Text, text);
        EXPECT_EQ(waiting.Calls, 1u);
        CNetHttpClient::s_Timeout = 30000;
        // Only GetBuddies is disturbed, so this shows that the client still works after each kind
        // of failure.
        EXPECT_TRUE(Ask(Client->GetLeagues()));
    }
}

// Stops the way online at each of its requests, first by destroying the routine and then by
// destroying the client. There is nothing to compare: the test passes if neither of them uses
// something that is gone.
TEST_F(GameMasterServer, RoutineAndClientCanEndDuringAnyRequest)
{
    const auto goOnline = [](CGameMasterServer& client) -> CMwRoutine {
        co_await client.GetMSConnectionAndGameParams(1, 1);
        co_await AskMasterServer(client.RequestOpenSession());
        co_await AskMasterServer(client.Connect(""));
        co_await AskMasterServer(client.GetOnlineProfile(0));
        co_await client.Disconnect();
    };
    for (const bool isClientLeaving : { false, true }) {
        for (u32 waits = 1, isOver = 0; !isOver; ++waits) {
            MakeClient();
            CMwRoutine routine = goOnline(*Client);
            for (size_t asked = 0; asked < waits;) {
                if (!routine.Resume()) {
                    isOver = 1;
                    break;
                }
                Frame();
                asked += Server.TakeRequests().size();
            }
            if (isClientLeaving) {
                Client = nullptr;
                if (!isOver) continue; // destroys the routine, whose client is gone already
            }
            routine = {};
            // Gives the client, if it is still there, the chance to handle what is left of the
            // cancelled request.
            Frame();
        }
    }
}

TEST_F(GameMasterServer, TakesMailAndMoneyOnlyFromTrustedAnswers)
{
    LogIn();
    Server.Answers["GetBuddies"] = "<c><mail><i><f>ann</f><s>Hi</s><t>Well driven</t><d>20121227100509</d><q>3</q></i>"
                                   "</mail><money>40</money><dates><so>20121227100509</so></dates></c>";
    EXPECT_TRUE(Ask(Client->GetBuddies()));
    EXPECT_EQ(Member<u32>(*Client, "InboxMessagesCount"), 1u);
    EXPECT_EQ(Account().InboxMessages[0]->Donation, 3u);
    EXPECT_EQ(Client->Quenzars, 40u);
    EXPECT_EQ(Client->SoloScoresTime.Year, 2012u);

    // Answers bring neither mail nor money if they come from a custom server, or could come unencrypted.
    const std::string news = "<c><mail><i><f>eve</f></i></mail><money>9000</money></c>";
    // The first name goes to a custom server, and the second is the request by which servers tell
    // about themselves. The numbers below must stay as the answer to GetBuddies has set them.
    for (const char* const name : { "StartCustomOfficialRecord", "GetConnectionAndGameParams" })
        Server.Answers[name] = news;
    Client->SetCustomServer("StartCustomOfficialRecord", Server.Web.GetUrl() + "/records");
    EXPECT_TRUE(Ask(CMwNodRef<CGameMasterServerRequest>(new CGameMasterServerRequest("StartCustomOfficialRecord"))));
    Enable();
    EXPECT_EQ(Client->Quenzars, 40u);
    EXPECT_EQ(Account().InboxMessages.size(), 1u);
    Run(Client->Disconnect());
    EXPECT_FALSE(Client->Quenzars) << "the next player has another one";
}

TEST_F(GameMasterServer, UsesTheServerFromTheWaitingParams)
{
    Enable();
    const u32 port = Client->ServerSecurePort;
    Server.Answers["GetWaitingParams"] = "<c><a>localhost</a><p>/other</p><s>4430</s></c>";
    EXPECT_TRUE(Ask(Client->RequestWaitingParams(false)));
    // The answer alone changes nothing that is in use; the offered server is only taken over by
    // this call.
    Client->AcceptWaitingParams();
    EXPECT_EQ(Client->ServerAddr + Client->ServerPath, "localhost/other");
    EXPECT_EQ(Client->ServerSecurePort, 4430u);
    // Starts again with the known servers. The offered port belonged to the other server, so it
    // must not stay in use for this one.
    Enable();
    EXPECT_EQ(Client->ServerSecurePort, port) << "that of the first server again";
    // This is not a mere host name, so the whole offer is dropped, including the port, which would
    // have been valid by itself.
    Server.Answers["GetWaitingParams"] = "<c><a>eve@host/x</a><s>4430</s></c>";
    EXPECT_TRUE(Ask(Client->RequestWaitingParams(false)));
    Client->AcceptWaitingParams();
    EXPECT_EQ(Client->ServerAddr, "127.0.0.1");
    EXPECT_EQ(Client->ServerSecurePort, port);
}

TEST_F(GameMasterServer, LiveUpdateSendsLoginsAndGetsRanks)
{
    struct SSession : CGameMasterServerSession {
        std::vector<CFastString> GetPlayerLogins() const override { return { "ann", "joe" }; }
        void OnPlayerOnlineInfos(const SGamePlayerOnlineInfos& infos) override { Infos.push_back(infos); }
        void OnNewMessages() override {}
        std::vector<SGamePlayerOnlineInfos> Infos;
    } session;
    LogIn();
    Client->GameSession = &session;
    Server.TakeRequests();
    Server.Answers["LiveUpdate"] = "<c><pl><i><l>ann</l><n>Ann</n><r>4</r></i></pl></c>";
    EXPECT_FALSE(Client->RequestLiveUpdate()) << "there is nothing to be seen";
    EXPECT_TRUE(Client->RequestLiveUpdate({ .EvenIfSignedOut = true, .IsImmediate = true }));
    for (int i = 0; i < 5000 && session.Infos.empty(); ++i) Frame();
    ASSERT_EQ(session.Infos.size(), 1u);
    EXPECT_EQ(session.Infos[0].LadderRank, 4u);
    EXPECT_NE(Server.TakeRequests().at(0).Body.find("<pl><i><l>ann</l></i><i><l>joe</l></i></pl>"), std::string::npos);

    // If the master server fails, the update is sent again later.
    Server.Mischief["LiveUpdate"] = CStandInMasterServer::Status500;
    EXPECT_TRUE(Client->RequestLiveUpdate({ .EvenIfSignedOut = true, .IsImmediate = true }));
    // RequestLiveUpdate has returned true because the update was asked for. That the server fails
    // only shows later, in LastError.
    for (int i = 0; i < 5000 && Client->LastError == 0; ++i) Frame();
    EXPECT_EQ(Client->LastError, 500);
    Server.Mischief.clear();
    // Lets a minute pass in a single frame, so that the next update is due. The step then goes
    // back to 10 ms, because steps of a minute could make the request itself run out of time.
    Core->SetFixedStep(true, 60'000);
    Frame();
    Core->SetFixedStep(true, 10);
    for (int i = 0; i < 5000 && session.Infos.size() < 2; ++i) Frame();
    EXPECT_EQ(session.Infos.size(), 2u);
}

// A program that runs for weeks gets new keys before the old ones end.
TEST_F(GameMasterServer, RenewsItsKeysBeforeTheyExpire)
{
    CRsaKey key;
    ASSERT_TRUE(key.Generate(1024));
    // The key is valid for 4000000 seconds, which is a little more than 46 days.
    const std::string answer =
        "<c><s>next</s><ks><i><i>7</i><t>4000000</t><k>" + key.Export(CRsaKey::PublicKey) + "</k></i></ks></c>";
    Server.Answers["Connect"] = answer;
    LogIn();
    Server.TakeRequestNames();
    constexpr u32 kDay = 24 * 3600 * 1000;
    // The step is a u32 in milliseconds, which can hold at most 49 days, so `days` must stay below
    // 50.
    const auto pass = [&](u32 days) {
        Core->SetFixedStep(true, days * kDay);
        Core->Frame();
        Core->SetFixedStep(true, 10);
    };
    pass(30);
    Frame();
    EXPECT_TRUE(Client->FindKey(7));
    EXPECT_TRUE(Server.TakeRequestNames().empty());
    pass(12);
    // Collects the names over several calls, since the two requests can arrive in different
    // frames. It is true only if exactly these two have come, in this order.
    auto hasAsked = [names = FStrings(), this]() mutable {
        for (const std::string& name : Server.TakeRequestNames()) names.push_back(name);
        return names == FStrings{ "OpenSession", "Connect" };
    };
    for (int i = 0; i < 5000 && !hasAsked(); ++i) Frame();
    for (int i = 0; i < 200; ++i) Frame();
    // Makes 30 + 12 + 5 = 47 days, or 4060800 seconds. This is more than the 4000000 of the first
    // key, so the key found now must be the one that came on day 42.
    pass(5);
    EXPECT_TRUE(Client->FindKey(7)) << "the former one has ended by now";
}
