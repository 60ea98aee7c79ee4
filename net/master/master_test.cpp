/*
 * Drives a CNetMasterServer against scripted web servers on this machine and checks what it sends,
 * what it makes of the answers and when it calls back. The fixture points Master at Web, whose
 * answers come from the function in Serve; a test typically sets Serve, starts a transfer and
 * calls WaitUntil, which runs web transfers and frames of Core in turn. Serve runs on another
 * thread than the test, so the flags that hold back its answers are atomic. Tests that change
 * shared settings such as s_PartSize put them back.
 */
#include "core/commands/cmd_buffer_core.h"
#include "core/text/encode.h"
#include "core/text/i18n.h"
#include "net/master/host.h"
#include "net/master/server.h"
#include "platform/web.h"
#include "system/config/config.h"
#include "system/crypto/blowfish_key.h"
#include "system/file_operations.h"
#include "system/packs/pack_manager.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/web_server.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

std::string Answer(const std::string& body, const std::string& headers = {}, const std::string& status = "200 OK")
{
    return WebAnswer(status, body, headers);
}

std::string BodyOf(const std::string& request) { return request.substr(request.find("\r\n\r\n") + 4); }
std::string PathOf(const std::string& request)
{
    const size_t path = request.find(' ') + 1;
    return request.substr(path, request.find(' ', path) - path);
}

// InsertEndChild stores a copy of the node, so the text has to be in the title before the title
// goes into the request; added later, it would be missing there.
SNetMasterSubRequest SubRequest(const char* name, std::vector<CFastString> attachments = {})
{
    SNetMasterSubRequest request{ name, std::make_unique<TiXmlElement>("request"), std::move(attachments) };
    TiXmlElement title("name");
    title.InsertEndChild(TiXmlText(name));
    request.Element->InsertEndChild(title);
    request.Element->InsertEndChild(TiXmlElement("params"));
    return request;
}

std::vector<SNetMasterSubRequest> SubRequests(const char* name, std::vector<CFastString> attachments = {})
{
    std::vector<SNetMasterSubRequest> requests;
    requests.push_back(SubRequest(name, std::move(attachments)));
    return requests;
}

// Records what the base class reports in place of acting on it. Value() of an element is its name,
// so an answer to Ping with an empty element c is recorded as "Ping:c".
struct STestMaster : CNetMasterServer {
    void OnRequestFinished(CNetMasterServerRequest& request) override { ErrorCodes.push_back(request.ErrorCode); }
    void HandleContent(CNetMasterServerRequest&, const CFastString& name, const TiXmlElement& answer) override
    {
        Contents.push_back(name + ":" + answer.Value());
    }

    std::vector<s32> ErrorCodes; // those of the finished requests
    std::vector<std::string> Contents;
};

class MasterServer : public testing::Test {
protected:
    MasterServer()
    {
        Core->IsEnabled = true;
        // The dictionary is empty, so texts stay as they are in the source, which the expected
        // error messages rely on.
        CClassicI18n::s_Instance.SetDictionary({}, "en_US");
        Master.ServerAddr = "127.0.0.1";
        Master.ServerNonSecurePort = Web.Port;
        Master.SetCredentials("bob", "secret", "", "");
    }
    ~MasterServer() override { CClassicI18n::s_Instance.SetDictionary({}, "xx"); }

    // Gives up after 5000 rounds, so that a transfer that hangs makes the test fail and does not
    // block the run. The condition is asked once more after the loop, so it must stay true once it
    // is.
    void WaitUntil(const std::function<bool()>& isDone)
    {
        for (int i = 0; i < 5000 && !isDone(); ++i) {
            PerformWebTransfers(1);
            Core->Frame();
        }
        EXPECT_TRUE(isDone()) << "it takes too long";
    }

    // The order of the members matters: Master goes first and Core last when the fixture is
    // destroyed, and Serve outlives Web, whose function calls it. Because Web looks Serve up at
    // each request, a test can replace it after the server has started.
    CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    std::function<std::string(const std::string&)> Serve = [](const std::string&) { return Answer(""); };
    CScriptedWebServer Web{ [this](const std::string& request) { return Serve(request); } };
    STestMaster Master;
};

} // namespace

TEST_F(MasterServer, SendsRequestsInTheExpectedXmlForm)
{
    Serve = [](auto&) { return Answer("<r><r><n>Ping</n><c/></r></r>"); };
    const auto request = Master.SendRequestList("Ping", SubRequests("Ping"));
    ASSERT_TRUE(request);
    WaitUntil([&] { return request->IsFinished(); });
    const std::vector<std::string> sent = Web.TakeRequests();
    ASSERT_EQ(sent.size(), 1u);
    EXPECT_TRUE(sent[0].starts_with("POST /online_game/request.php HTTP/1.1\r\n")) << sent[0];
    EXPECT_EQ(BodyOf(sent[0]),
              R"(<?xml version="1.0" encoding="utf-8" ?><root><game><name>DrovaSphere</name><version>3.3.0</version>)"
              "<build>2012-12-20-xx_xx</build><distro></distro><lang>en_US</lang><title></title><network></network>"
              "<titlenetwork></titlenetwork><dedicated>0</dedicated></game><author><login>bob</login><session>1"
              "</session></author><request><name>Ping</name><params /><check>0</check></request></root>");
    EXPECT_EQ(Master.Contents, std::vector<std::string>{ "Ping:c" });
    EXPECT_EQ(Master.ErrorCodes, std::vector{ 0 });
}

TEST_F(MasterServer, AttachmentsFollowTheXmlOfRequestsAndAnswers)
{
    // The million bytes surely include ';' and NUL, so the end of this attachment can be found by
    // its stated length alone. The fixed seed makes each run the same.
    std::string random(1000000, '\0');
    std::minstd_rand generator(1);
    std::ranges::generate(random, [&] { return char(generator() >> 8); });
    // An answer gives the number of attachments, then the length and bytes of each. An empty one
    // counts but is dropped: 2 announced, of 0 and 3 bytes, leave "abc". The last ';' may be
    // missing. A length beyond the end of the text, a length that is no number or a missing second
    // attachment fails the request, and then even an attachment that was complete is not kept.
    const struct {
        std::string Attachments;
        bool IsWhole;
        std::vector<CFastString> Read;
    } cases[] = {
        { "", true, {} },
        { ";2;3;abc;4;wxyz;", true, { "abc", "wxyz" } },
        { ";2;0;;3;abc", true, { "abc" } },
        { ";1;1000000;" + random + ';', true, { random } },
        { ";1;4000000000;abc;", false, {} },
        { ";1;99999999999999;abc;", false, {} },
        { ";2;3;abc;", false, {} },
        { ";1;x;abc;", false, {} },
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.Attachments.substr(0, 20));
        Serve = [&](auto&) { return Answer("<r><r><n>Put</n><c/></r></r>" + each.Attachments); };
        const auto request = Master.SendRequestList("Put", SubRequests("Put", { "abc", "" }));
        WaitUntil([&] { return request->IsFinished(); });
        // Behind the name Put come 2 attachments: 3 bytes "abc", then 0 bytes. Unlike in answers
        // that are read, the empty one keeps its place.
        EXPECT_TRUE(BodyOf(Web.TakeRequests().at(0)).ends_with("</root>;2;Put;2;3;abc;0;;"));
        EXPECT_EQ(request->ErrorCode, each.IsWhole ? 0 : -1);
        EXPECT_TRUE(request->Attachments == each.Read);
        // The same answer comes a second time, so attachments left from the first sending would
        // make the list twice as long.
        ASSERT_TRUE(Master.ResendRequest(*request));
        WaitUntil([&] { return request->IsFinished(); });
        EXPECT_TRUE(request->Attachments == each.Read) << "those of the last answer alone";
        Web.TakeRequests();
    }
}

// Requests that stay on this machine need no encryption. 0.0.0.0 leads to this machine, too, but counts as another one.
TEST_F(MasterServer, SecureRoutesSendNoPlainTextToOtherMachines)
{
    for (const char* server : { "127.0.0.1", "0.0.0.0" }) {
        SCOPED_TRACE(server);
        // The route has the same name as the request list sent below. Its address and port lead to
        // Web in both cases, so a request sent in plain text would show up there.
        SNetMasterServerRoute& route = Master.AddRoute(server);
        route.Addr = server;
        route.Port = Web.Port;
        route.Secure = true;
        const auto request = Master.SendRequestList(server, SubRequests("Ping"));
        ASSERT_TRUE(request);
        const bool isThisMachine = server[0] == '1';
        // For the other machine nothing should arrive, which no condition can announce; a hundred
        // rounds give a wrong request time to show itself.
        for (int i = 0; i < (isThisMachine ? 5000 : 100) && !request->IsFinished(); ++i) PerformWebTransfers(1);
        EXPECT_EQ(Web.TakeRequests().size(), isThisMachine ? 1u : 0u);
        request->Cancel();
    }
}

TEST_F(MasterServer, SignsRequestsOfRoutesWithAnAuthMode)
{
    const SMd5 secret = { 1, 2, 3 };
    Master.RequestCipher = std::make_unique<CBlowfishKey>(secret);
    Master.AddRoute("Signed").AuthMode = SNetMasterServerRoute::Requests;
    const std::string requestsXml = "<request><name>Signed</name><params /><check>0</check></request>";
    for (const bool isLong : { false, true }) {
        Master.s_UsesSha256 = isLong;
        const auto request = Master.SendRequestList("Signed", SubRequests("Signed"));
        WaitUntil([&] { return request->IsFinished(); });
        const std::string body = BodyOf(Web.TakeRequests().at(0));
        const size_t value = body.find("<auth><value>") + 13;
        const std::string digits = body.substr(value, body.find('<', value) - value);
        // 336 digits stand for 168 bytes and 208 for 104, which is 8 more than the plain text of
        // 160 or 96 checked below: one more Blowfish block.
        EXPECT_EQ(digits.size(), isLong ? 336u : 208u);
        CFastString plain;
        ASSERT_TRUE(Master.RequestCipher->DecryptString(digits, &plain));
        // The plain text has 8 characters that are not checked here, 8 of salt, the digest in hex,
        // 8 + size zeros and 8 digits that tell the digest, 1 for MD5 and 2 for SHA-256. With MD5
        // that is 16 + 32 + 40 + 8 = 96. The digest covers the salt and the request elements,
        // without the game and author elements of the envelope.
        const std::string salted = plain.substr(8, 8) + requestsXml;
        const size_t size = isLong ? 64 : 32;
        ASSERT_EQ(plain.size(), 32 + 2 * size);
        const auto toText = [](const auto& digest) {
            return BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() });
        };
        EXPECT_EQ(plain.substr(16, size), isLong ? toText(ComputeSha256(salted)) : toText(ComputeMd5(salted)));
        EXPECT_EQ(plain.substr(16 + size, 8 + size), std::string(8 + size, '0'));
        EXPECT_EQ(plain.substr(24 + 2 * size), isLong ? "00000002" : "00000001");
    }
    Master.s_UsesSha256 = false;
}

TEST_F(MasterServer, FailedRequestsHaveAnErrorCodeAndMessage)
{
    // An answer must name the request and hold content or an error with a usable number; with
    // neither of them, or with "x" or 1 as the number, it is a bad reply. A number such as 5 gets
    // the text of GetNetMasterErrorText unless the answer brings its own, read as UTF-8. An error
    // for a name that was not asked for leaves the request at 0.
    const struct {
        const char* Body;
        s32 Code;
        const char16_t* Text;
    } cases[] = {
        { "no XML", -1, u"Incorrect server reply" },
        { "<a/>", -1, u"Incorrect server reply" },
        { "<r/>", -1, u"Incorrect server reply" },
        { "<r><r><n>Ping</n></r></r>", -1, u"Incorrect server reply" },
        { "<r><r><n>Ping</n><e><v>x</v></e></r></r>", -1, u"Incorrect server reply" },
        { "<r><r><n>Ping</n><e><v>1</v></e></r></r>", -1, u"Incorrect server reply" },
        { "<r><r><n>Ping</n><e><v>5</v></e></r></r>", 5, u"http error 5" },
        { "<r><r><n>Ping</n><e><v>12345</v></e></r></r>", 12345, u"http error 12 345" },
        { "<r><r><n>Ping</n><e><v>5</v><m>D\xC3\xA9sol\xC3\xA9</m></e></r></r>", 5, u"Désolé" },
        { "<r><r><n>Other</n><e><v>5</v></e></r></r>", 0, u"" },
    };
    for (const auto& [body, code, text] : cases) {
        SCOPED_TRACE(body);
        Serve = [&](auto&) { return Answer(body); };
        const auto request = Master.SendRequestList("Ping", SubRequests("Ping"));
        WaitUntil([&] { return request->IsFinished(); });
        EXPECT_EQ(request->ErrorCode, code);
        EXPECT_EQ(request->ErrorMessage, text);
    }

    // A bound socket that does not listen keeps its port from other programs and refuses
    // connections, so the failure is certain. The system picks a free port in Bind, and
    // GetLocalAddress reads which one it is.
    CHostSocket closed;
    SSockAddr address = { 0x7F000001 };
    closed.Open(CHostSocket::Stream);
    closed.Bind(address);
    closed.GetLocalAddress(&address);
    Master.ServerNonSecurePort = address.Port;
    const auto request = Master.SendRequestList("Ping", SubRequests("Ping"));
    WaitUntil([&] { return request->IsFinished(); });
    EXPECT_EQ(request->ErrorMessage, u"Cannot connect to the server (12029)");

    Master.SetServer("", "");
    EXPECT_FALSE(Master.SendRequestList("Ping", SubRequests("Ping"))) << "there is no server to ask";
    EXPECT_EQ(Master.LastError, -4);
}

TEST_F(MasterServer, ResentRequestIgnoresTheAnswerToItsFirstSending)
{
    Serve = [](const std::string& sent) {
        return sent.find("<check>0") != sent.npos ? Answer("", "", "500 Bad") : Answer("<r><r><n>Ping</n><c/></r></r>");
    };
    const auto request = Master.SendRequestList("Ping", SubRequests("Ping"));
    // Kept so that the wait below can cover the first sending too; a test that ended earlier could
    // miss its late failure being reported.
    const CMwNodRef<CNetHttpResult> first = request->HttpResult;
    request->Check = true; // tells the sendings apart, which can arrive in any order
    ASSERT_TRUE(Master.ResendRequest(*request));
    WaitUntil([&] { return first->IsFinished() && request->IsFinished(); });
    EXPECT_EQ(Web.TakeRequests().size(), 2u);
    EXPECT_EQ(Master.Contents.size(), 1u);
    EXPECT_EQ(Master.ErrorCodes, std::vector{ 0 });
}

TEST_F(MasterServer, SetCredentialsNormalizesAndSignsTheLogin)
{
    CRsaKey key, other;
    ASSERT_TRUE(key.Generate(1024));
    // The second key gets the public half alone, so a signature that it can decrypt was made with
    // the private half. 1024 bits make a signature of 128 bytes.
    ASSERT_TRUE(other.Import(key.Export(CRsaKey::PublicKey), CRsaKey::PublicKey));
    Master.SetCredentials("  Bob K ", "pass", "", key.Export(CRsaKey::PrivateKey));
    EXPECT_EQ(Master.GetLogin(), "bob_k");
    EXPECT_EQ(Master.LoginSignature.size(), 128u);
    CFastString login;
    ASSERT_TRUE(other.DecryptString(Master.LoginSignature, CRsaKey::Public, &login));
    EXPECT_EQ(login, "bob_k");
    Master.SetCredentials("  Bob K ", "", "", "no key");
    EXPECT_EQ(Master.GetLogin(), "bob k");
    EXPECT_EQ(Master.LoginSignature, "");
    Master.SetPassword("ab");
    EXPECT_EQ(Master.Pass, "ab___");
}

TEST_F(MasterServer, UsedTokensAreRefused)
{
    CRsaKey key, other;
    ASSERT_TRUE(key.Generate(1024));
    ASSERT_TRUE(other.Import(key.Export(CRsaKey::PublicKey), CRsaKey::PublicKey));
    const SSha256 secret = ComputeSha256("secret");
    const auto makeToken = [&](const CFastString& plain) {
        CFastString cipher;
        EXPECT_TRUE(other.EncryptString(plain, CRsaKey::Public, &cipher));
        return Base64Encode(cipher);
    };
    // The 32 bytes make 64 hex digits; with the last argument the text is longer than that, which
    // is why its first 64 characters serve as a damaged token below.
    const CFastString digits = BytesToHex({ reinterpret_cast<const char*>(secret.data()), secret.size() }, true);
    const CFastString token = makeToken(digits);

    // Each frame now advances the time by 100 ms, so that the key, added with a limit 100 ms
    // ahead, holds through the checks and is past its limit two frames later.
    Core->SetFixedStep(true, 100);
    Core->Frame();
    SSha256 value;
    EXPECT_FALSE(Master.DecryptToken(token, 7, &value)) << "there is no key yet";
    Master.AddKey(std::move(key), Core->Timer.NowMs + 100, 7);
    ASSERT_TRUE(Master.DecryptToken(token, 7, &value));
    EXPECT_EQ(value, secret);
    // A cut cipher, too little plain text and an empty token each fail, and the value is set to
    // zeros, so that the secret of the earlier call does not stay in it.
    for (const CFastString& bad : { token.substr(0, 100), makeToken(digits.substr(0, 64)), CFastString() }) {
        EXPECT_FALSE(Master.DecryptToken(bad, 7, &value));
        EXPECT_EQ(value, SSha256());
    }
    EXPECT_FALSE(Master.DecryptToken(token, 8, &value)) << "another key";
    EXPECT_TRUE(Master.AddUsedToken(token));
    EXPECT_FALSE(Master.AddUsedToken(token));
    EXPECT_FALSE(Master.DecryptToken(token, 7, &value)) << "it was used";
    // Two bits of the last digit before '=' mean nothing, so that another digit gives the same token.
    CFastString disguised = token;
    constexpr std::string_view kDigits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    ASSERT_TRUE(token.ends_with('='));
    // 128 bytes are 42 groups of 3 and 2 more; these 16 bits take three digits of 6 bits, so two
    // bits are left over. Flipping the lowest one swaps neighbours such as A and B. A comparison
    // of the tokens as text would miss that this one was used.
    char& digit = disguised[disguised.size() - 2];
    digit = kDigits[kDigits.find(digit) ^ 1];
    EXPECT_FALSE(Master.DecryptToken(disguised, 7, &value)) << "the same token in other letters";
    Master.ClearUsedTokens();
    EXPECT_TRUE(Master.DecryptToken(token, 7, &value));
    Core->Frame();
    Core->Frame();
    EXPECT_FALSE(Master.DecryptToken(token, 7, &value)) << "the key has expired";
}

namespace {

constexpr const char *kMonday = "Last-Modified: Mon, 24 Dec 2012 10:00:00 GMT\r\n",
                     *kTuesday = "Last-Modified: Tue, 25 Dec 2012 10:00:00 GMT\r\n";

std::string Part(const std::string& body, const std::string& range, const std::string& headers = kMonday)
{
    return Answer(body, "Content-Range: bytes " + range + "\r\n" + headers, "206 Partial Content");
}

} // namespace

TEST_F(MasterServer, ResumedDownloadJoinsOnlyPartsOfTheSameFile)
{
    const std::string whole = Answer("0123456789", kMonday), broken = whole.substr(0, whole.size() - 5);
    // RangeStart is 5 when the rest is requested. A whole file begins at 0 again, so its first 5
    // bytes are dropped; a missing date is no objection, another date is. For 7-9/10 the unsigned
    // 5 - 7 wraps to 4294967294, more than the 3 bytes received, so the gap is refused. 5-7/8
    // tells a size of 8 where 10 was known, and "0123" is shorter than the 5 bytes already there.
    // Status 416 to a request from 5 counts as another file, while 404 stays 404.
    const struct {
        std::string Rest;
        s32 Error;
        const char* Data;
    } cases[] = {
        { Part("56789", "5-9/10"), 0, "0123456789" },
        { Part("56789", "5-9/10", ""), 0, "0123456789" },
        { whole, 0, "0123456789" }, // the server ignores the requested range
        { Part("56789", "5-9/10", kTuesday), -1, "01234" },
        { Answer("0123456789", kTuesday), -1, "01234" },
        { Part("789", "7-9/10"), -1, "01234" },
        { Part("567", "5-7/8"), -1, "01234" },
        { Answer("0123", ""), -1, "01234" },
        { Answer("", "", "416 Range Not Satisfiable"), -1, "01234" },
        { Answer("", "", "404 Not Found"), 404, "01234" },
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.Rest);
        // The first request of a case gets the broken answer, which ends after "01234", and the
        // next one gets the rest.
        Serve = [&, first = true](auto&) mutable { return std::exchange(first, false) ? broken : each.Rest; };
        CMwNodRef<CNetMasterServerDownload> download;
        u32 callbacks = 0;
        ASSERT_TRUE(
            Master.StartGet(&download, Web.GetUrl() + "/file", { .StopOnError = true }, [&](auto&) { ++callbacks; }));
        WaitUntil([&] { return download->Stopped; });
        EXPECT_EQ(download->Data, "01234");
        EXPECT_NE(download->ErrorCode, 0);
        u32 received, total;
        download->GetProgress(&received, &total);
        EXPECT_EQ(received, 5u);
        EXPECT_EQ(total, 10u);
        // With StopOnError the broken transfer kept its five bytes and left the download stopped.
        // From here a failure has to end it: a 404 would otherwise only stop it once more, and
        // Finished would not come.
        download->Options.StopOnError = false;
        EXPECT_TRUE(Master.ResumeDownload(*download));
        WaitUntil([&] { return download->Finished; });
        EXPECT_NE(Web.TakeRequests().at(1).find("Range: bytes=5-\r\n"), std::string::npos);
        EXPECT_EQ(download->ErrorCode, each.Error);
        EXPECT_EQ(download->Data, each.Data);
        EXPECT_EQ(callbacks, 2u);
        if (each.Error == 0) EXPECT_EQ(download->LastModified, 130008168000000000u); // Monday, 24 December 2012, 10:00
    }
}

TEST_F(MasterServer, StoppedDownloadsCanBeResumed)
{
    std::string file(8000000, '\0');
    for (size_t i = 0; i < file.size(); ++i) file[i] = char(i * i >> 7);
    Serve = [&](const std::string& request) {
        const size_t range = request.find("Range: bytes=");
        const size_t start = range == request.npos ? 0 : std::stoul(request.substr(range + 13));
        const std::string size = std::to_string(file.size());
        return Part(file.substr(start), std::to_string(start) + "-" + std::to_string(file.size() - 1) + "/" + size);
    };
    // Small parts let several be handed over while the transfer still runs.
    const size_t partSize = std::exchange(CNetHttpClient::s_PartSize, 100000);
    for (const bool handOverParts : { false, true }) {
        SCOPED_TRACE(handOverParts);
        CFastString taken;
        u32 early = 0;
        // The owner may empty Data at each call: RangeStart counts on by itself, so the place
        // where the next request begins does not depend on what is left in Data.
        const auto take = [&](CNetMasterServerDownload& running) {
            if (!handOverParts) return;
            taken += std::exchange(running.Data, {});
            early += running.IsRunning();
        };
        CMwNodRef<CNetMasterServerDownload> download;
        // The first part begins at RangeStart, because the caller has one byte already.
        ASSERT_TRUE(Master.StartGet(&download, Web.GetUrl() + "/file",
                                    { .RangeStart = 1, .HandOverParts = handOverParts }, take));
        u32 received = 0, total = 0;
        for (int stops = 0; stops < 2; ++stops) {
            const u32 before = received;
            // The comma runs GetProgress before each test. Waiting for more than 1000 new bytes
            // makes sure that a sending has added something before it is stopped.
            WaitUntil([&] { return download->GetProgress(&received, &total), received > before + 1000; });
            Master.StopDownload(*download);
            ASSERT_TRUE(download->Stopped);
            EXPECT_FALSE(download->Finished);
            EXPECT_EQ(Master.CountWaitingDownloads(0, 100), 0u);
            EXPECT_TRUE(Master.ResumeDownload(*download));
        }
        WaitUntil([&] { return download->Finished; });
        EXPECT_EQ(early != 0, handOverParts) << "what has come does not wait for the rest";
        EXPECT_EQ(Web.TakeRequests().size(), 3u);
        EXPECT_TRUE((handOverParts ? taken : download->Data) == file.substr(1));
    }
    CNetHttpClient::s_PartSize = partSize;
}

TEST_F(MasterServer, UrgentDownloadsGoFirst)
{
    std::atomic<bool> isHeld = true;
    Serve = [&](const std::string& request) {
        while (isHeld) std::this_thread::yield();
        return Answer("file" + PathOf(request));
    };
    // Two servers with five downloads each let ten run at once; the test after this one shows that
    // a single server cannot take up every place.
    CScriptedWebServer other([this](const std::string& request) { return Serve(request); });
    std::vector<CMwNodRef<CNetMasterServerDownload>> downloads;
    std::vector<std::string> done;
    // The callback insists on Finished, so a download that merely makes room for another must not
    // call it.
    const auto start = [&](u32 priority) {
        const size_t number = downloads.size();
        const std::string url = (number % 2 ? other : Web).GetUrl() + "/" + std::to_string(number);
        EXPECT_TRUE(Master.StartGet(&downloads.emplace_back(), url, { .Priority = priority },
                                    [&](CNetMasterServerDownload& download) {
                                        EXPECT_TRUE(download.Finished);
                                        done.push_back(download.Data);
                                    }));
        return downloads.back().Get();
    };
    for (int i = 0; i < 10; ++i) EXPECT_TRUE(start(5)->IsRunning());
    EXPECT_TRUE(start(5)->IsWaiting());
    EXPECT_EQ(Master.GetWaitingRank(*downloads[10]), 10);
    for (int i = 0; i < 3; ++i) Core->Frame();

    EXPECT_TRUE(start(1)->IsRunning());
    EXPECT_TRUE(downloads[9]->IsWaiting()) << "the last started one makes room";
    EXPECT_FALSE(downloads[9]->Stopped);
    // 4 is more urgent than the 5 of the others, so number 8, now the last started of these, gives
    // up its place.
    Master.SetDownloadPriority(*downloads[10], 4);
    EXPECT_TRUE(downloads[10]->IsRunning());
    EXPECT_TRUE(downloads[8]->IsWaiting());
    // Number 0 now has the largest priority number and loses its place. Numbers 8 and 9 both wait
    // with 5, and the earlier one gets it.
    Master.SetDownloadPriority(*downloads[0], 6);
    EXPECT_TRUE(downloads[0]->IsWaiting());
    EXPECT_TRUE(downloads[8]->IsRunning());
    EXPECT_TRUE(done.empty());

    isHeld = false;
    WaitUntil([&] { return done.size() == downloads.size(); });
    for (size_t i = 0; i < downloads.size(); ++i) EXPECT_EQ(downloads[i]->Data, "file/" + std::to_string(i));
}

TEST_F(MasterServer, SilentServerDoesNotHoldUpDownloadsFromOthers)
{
    CScriptedWebServer silent([](const std::string&) { return std::string(CScriptedWebServer::kSilence); });
    // Twenty pictures could fill the places and not free one, as their server does not answer. The
    // download from Web has a larger priority number and must run nevertheless, while the urgent
    // one, with the default 0, takes a place from a picture.
    std::vector<CMwNodRef<CNetMasterServerDownload>> pictures(20);
    for (auto& picture : pictures) EXPECT_TRUE(Master.StartGet(&picture, silent.GetUrl() + "/", { .Priority = 1 }));
    CMwNodRef<CNetMasterServerDownload> download, urgent;
    EXPECT_TRUE(Master.StartGet(&download, Web.GetUrl() + "/", { .Priority = 2 }));
    EXPECT_TRUE(Master.StartGet(&urgent, silent.GetUrl() + "/", {}));
    EXPECT_TRUE(urgent->IsRunning()) << "one of the pictures makes room";
    WaitUntil([&] { return download->Finished; });
    EXPECT_EQ(download->ErrorCode, 0);
}

TEST_F(MasterServer, RunningPostIsNotInterruptedByAnUrgentDownload)
{
    std::atomic<bool> isHeld = true;
    Serve = [&](auto&) {
        while (isHeld) std::this_thread::yield();
        return Answer("done");
    };
    // With a single place, the urgent download could start at once only if the post were
    // interrupted, and the post would then be sent twice.
    Master.s_MaxDownloads = 1;
    CMwNodRef<CNetMasterServerDownload> post, urgent;
    ASSERT_TRUE(Master.StartPost(&post, Web.GetUrl() + "/post", "body", { .Priority = 5 }));
    for (int i = 0; i < 3; ++i) Core->Frame();
    ASSERT_TRUE(Master.StartGet(&urgent, Web.GetUrl() + "/get", {}));
    EXPECT_TRUE(urgent->IsWaiting());
    isHeld = false;
    WaitUntil([&] { return urgent->Finished; });
    const std::vector<std::string> sent = Web.TakeRequests();
    ASSERT_EQ(sent.size(), 2u);
    EXPECT_TRUE(sent[0].starts_with("POST /post ") && sent[0].ends_with("\r\n\r\nbody")) << sent[0];
    Master.s_MaxDownloads = 10;
}

TEST_F(MasterServer, ShutdownEndsRunningRequestsWithoutCallbacks)
{
    std::atomic<bool> isHeld = true;
    Serve = [&](auto&) {
        while (isHeld) std::this_thread::yield();
        return Answer("<r><r><n>Ping</n><c/></r></r>");
    };
    u32 callbacks = 0;
    // More than can run at once, so that Shutdown meets waiting downloads as well as running ones.
    std::vector<CMwNodRef<CNetMasterServerDownload>> downloads(30);
    for (auto& download : downloads)
        Master.StartGet(&download, Web.GetUrl() + "/file", {}, [&](auto&) { ++callbacks; });
    CMwNodRef<CNetMasterServerUptoDateCheck> check;
    Master.StartUpToDateCheck(&check, 0, Web.GetUrl() + "/file", {}, [&](auto&) { ++callbacks; });
    const auto request = Master.SendRequestList("Ping", SubRequests("Ping"), [&](auto&...) { ++callbacks; });
    for (int i = 0; i < 3; ++i) Core->Frame();
    Master.Shutdown();
    // The answers held back until now can arrive after Shutdown, and none of them may lead to a
    // callback.
    isHeld = false;
    for (int i = 0; i < 50; ++i) {
        PerformWebTransfers(1);
        Core->Frame();
    }
    EXPECT_EQ(callbacks, 0u);
    // Ten downloads, the check and the request list make twelve.
    EXPECT_LE(Web.TakeRequests().size(), 12u) << "only those that were on their way";
    for (const auto& download : downloads) EXPECT_TRUE(download->Finished);
    EXPECT_TRUE(request->IsFinished());
}

TEST_F(MasterServer, TakesItsKeyAndAddressFromTheSettings)
{
    EXPECT_FALSE(Master.FindKey(0)) << "none is built in";
    CRsaKey key;
    ASSERT_TRUE(key.Generate(1024));
    const CTemporaryFolder folder;
    folder.Write("a.ini", "[DrovaSphere]\nDistro=KYREL\nUserDir=" + folder.Host.string() +
                              "\nMasterServerAddress=club.example\nMasterServerKey=" + key.Export(CRsaKey::PrivateKey) +
                              "\n");
    const std::filesystem::path here = std::filesystem::current_path();
    // The order counts: the settings have to be loaded before the master server is made, since it
    // has its key right after that. The address follows through ApplySystemConfig.
    CSystemEngine engine;
    engine.SetupFileSystem("DrovaSphere", Widen(std::filesystem::relative(folder.Host / "a.ini", here).string()));
    CNetMasterServer master;
    ASSERT_TRUE(master.FindKey(0));
    EXPECT_EQ(master.FindKey(0)->Export(CRsaKey::PublicKey), key.Export(CRsaKey::PublicKey));
    EXPECT_NE(master.BuildEnvelope({}, "1", false, {}).find("<distro>KYREL</distro>"), std::string::npos);
    const CSystemConfig config;
    master.ApplySystemConfig(&config);
    // ApplySystemConfig also sets the static default address; the exchange empties it again, so
    // that it does not reach other tests.
    EXPECT_EQ(std::exchange(CNetMasterServer::s_DefaultAddress, {}), "club.example");
    EXPECT_EQ(master.ServerAddr, "club.example");
}

// The callback of a download may delete the master server while other downloads are running.
TEST_F(MasterServer, CanBeDeletedInADownloadCallback)
{
    auto master = std::make_unique<CNetMasterServer>();
    CMwNodRef<CNetMasterServerDownload> first, second;
    // The callback destroys the server that runs it, so the code behind the call cannot count on
    // the server any more. Both downloads stay usable because the test holds references to them;
    // the second ends as cancelled, without its callback.
    ASSERT_TRUE(master->StartGet(&first, Web.GetUrl() + "/a", {}, [&](auto&) { master = nullptr; }));
    ASSERT_TRUE(master->StartGet(&second, Web.GetUrl() + "/b", {}, [&](auto&) { FAIL(); }));
    WaitUntil([&] { return first->Finished; });
    EXPECT_FALSE(master);
    EXPECT_EQ(second->ErrorCode, -5);
}

TEST_F(MasterServer, FileUrlsWorkForDownloadsAndUpToDateChecks)
{
    const CInstallation files;
    files.Disk.Write("user/Maps/a.txt", "content");
    SSystemStdFolders folders;
    constexpr SSystemStdFolders::SDesc kKinds[] = { { u"Maps\\", SSystemStdFolders::kBoth } };
    folders.Register(*files->GetDataFolder(), *files->GetUserFolder(), kKinds);
    const CMwNodRef<CSystemPackManager> packs(new CSystemPackManager);
    packs->SetStdFolders(folders);

    const CSystemFid* const fid = packs->FileUrlToFid("file://Maps/a.txt");
    u64 time = 0;
    ASSERT_TRUE(fid && GetFileLastWriteTime(fid->GetFullFileName(), &time));
    for (const bool exists : { true, false }) {
        CMwNodRef<CNetMasterServerDownload> download;
        u32 callbacks = 0;
        // A local file is read inside StartGet: the callback has run once on return, and the
        // reference is already set when it runs. The scheme may have capital letters. For a
        // missing file StartGet still returns true, and the download reports -8.
        EXPECT_TRUE(Master.StartGet(&download, exists ? "File://Maps/a.txt" : "file://Maps/b.txt", {},
                                    [&](CNetMasterServerDownload& told) {
                                        ++callbacks;
                                        EXPECT_EQ(&told, download.Get());
                                        EXPECT_TRUE(told.Finished);
                                        EXPECT_EQ(told.ErrorCode, exists ? 0 : -8);
                                        EXPECT_EQ(told.Data, exists ? "content" : "");
                                        EXPECT_EQ(told.LastModified, exists ? time : 0);
                                    }));
        EXPECT_EQ(callbacks, 1u);
    }
    // A copy is up to date when its time is not before that of the file, so time + 1 passes and
    // time - 1 does not.
    const struct {
        u64 LocalTime;
        bool IsUpToDate;
    } cases[] = { { time, true }, { time + 1, true }, { time - 1, false }, { 0, false } };
    for (const auto& [localTime, isUpToDate] : cases) {
        CMwNodRef<CNetMasterServerUptoDateCheck> check;
        EXPECT_TRUE(Master.StartUpToDateCheck(&check, localTime, "file://Maps/a.txt", {}));
        EXPECT_EQ(check->UpToDate, isUpToDate);
    }
    CMwNodRef<CNetMasterServerUptoDateCheck> check;
    EXPECT_TRUE(Master.CheckFileUpToDate(&check, fid, "file://Maps/a.txt", {}));
    EXPECT_TRUE(check->UpToDate);
    EXPECT_TRUE(Master.StartUpToDateCheck(&check, time, "file://Maps/b.txt", {}));
    EXPECT_EQ(check->ErrorCode, -8);
    // An unusable URL returns false and clears the reference, which held an object before, so the
    // error is found in LastError. The missing file above returns true and keeps the error in its
    // object.
    for (const char* url : { "", "ftp://a/b", "a" }) {
        EXPECT_FALSE(Master.StartUpToDateCheck(&check, time, url, {}));
        EXPECT_FALSE(check);
        EXPECT_EQ(Master.LastError, -8);
    }
}

TEST_F(MasterServer, UpToDateCheckComparesTheLastModifiedDate)
{
    Serve = [](const std::string& request) {
        return PathOf(request) == "/dated" ? Answer("", kMonday) : Answer("", "", "404 Not Found");
    };
    // File times count steps of 100 ns, so kTime - 1 is the smallest step before the date that the
    // server sends.
    constexpr u64 kTime = 130008168000000000;
    const struct {
        const char* Path;
        u64 LocalTime;
        bool IsUpToDate;
        s32 Error;
    } cases[] = { { "/dated", kTime, true, 0 }, { "/dated", kTime - 1, false, 0 }, { "/none", kTime, false, 404 } };
    for (const auto& [path, localTime, isUpToDate, error] : cases) {
        CMwNodRef<CNetMasterServerUptoDateCheck> check;
        ASSERT_TRUE(Master.StartUpToDateCheck(&check, localTime, Web.GetUrl() + path, {}));
        WaitUntil([&] { return check->Finished; });
        EXPECT_TRUE(Web.TakeRequests().at(0).starts_with("HEAD "));
        EXPECT_EQ(check->UpToDate, isUpToDate);
        EXPECT_EQ(check->ErrorCode, error);
    }
}

TEST(MasterHost, SavesAndLoadsItsNamesAndAddress)
{
    CNetMasterHost host;
    host.SetNames("Server", "Title");
    host.SetAddress({ 0x0A000001, 0 });
    // The kind, the IP and the port with their low bytes first, then each text behind its length
    // in 4 bytes. The port is stored as 0; loading calls UpdateServerInfo, which puts 7000 into
    // ServerInfo.
    const char* const stored = "40  01 00 00 0A 00 00  06 00 00 00 53 65 72 76 65 72  05 00 00 00 54 69 74 6C 65";
    EXPECT_EQ(ToHex(Save(host)), ToHex(Hex(stored)));
    CNetMasterHost read;
    ASSERT_TRUE(Load(read, stored));
    EXPECT_EQ(Member<CFastString>(read, "NetHostName"), "Server");
    EXPECT_EQ(read.ServerInfo->RemoteUdp, (SSockAddr{ 0x0A000001, 7000 }));
    EXPECT_EQ(read.ServerInfo->SessionTitleId, "Title");
}

TEST(MasterUrls, GetUrlFolderRemovesTheFileNameAndQuery)
{
    // The query has to go first, since it may hold a '/' of its own. An address without a '/'
    // behind the host comes back whole. The slash at index 3 in "abc/d" ends a folder, but the one
    // at index 2 in "ab/c" does not.
    const char* const cases[][2] = {
        { "http://a.b/c/d.zip?x=/y", "http://a.b/c/" },
        { "http://a.b", "http://a.b" },
        { "http://a.b/", "http://a.b/" },
        { "abc/d", "abc/" },
        { "ab/c", "ab/c" },
        { "abc", "" },
        { "", "" },
    };
    for (const auto& [url, folder] : cases) EXPECT_EQ(GetUrlFolder(url), folder);
}
