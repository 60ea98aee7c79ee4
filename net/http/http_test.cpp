/*
 * Tests the web client, the script interface and the port mapping by UPnP against servers on this
 * machine. Most tests use a fixture whose web server passes each request to AnswerByPath, so a
 * test picks the server's behaviour by the path it asks for. The usual course is Connect, a
 * Request function, WaitForRequests, and then a look at the result and at TakeRequests, which
 * gives what the server has received. Tests that read a result after its end hold a CMwNodRef to
 * it, because the client lets go of finished requests.
 */
#include "core/commands/cmd_buffer_core.h"
#include "core/compress.h"
#include "core/members/member_path.h"
#include "core/scoped_value.h"
#include "net/http/client.h"
#include "net/http/script.h"
#include "net/http/upnp.h"
#include "net/socket/address.h"
#include "net/socket/sockets.h"
#include "platform/process.h"
#include "system/async_io.h"
#include "system/config/config.h"
#include "tests/fixtures.h"
#include "tests/router.h"
#include "tests/temporary_folder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <iterator>
#include <sstream>

namespace {

// Packs as gzip, the format that CNetHttpClient::EndBody unpacks.
std::string Zipped(std::string_view text)
{
    const std::vector<u8> bytes = Deflate({ reinterpret_cast<const u8*>(text.data()), text.size() }, -1, EZlib::Gzip);
    return { bytes.begin(), bytes.end() };
}

// Answers as servers do in different cases. The path of the request names the case.
std::string AnswerByPath(const std::string& request)
{
    // In "GET /whole HTTP/1.1" the first blank is at 3 and " HTTP" at 10, so 10 - 3 - 1 = 6
    // characters from position 4 on give "/whole".
    const std::string path = request.substr(request.find(' ') + 1, request.find(" HTTP") - request.find(' ') - 1);
    const bool isRest = request.find("Range: bytes=4-") != request.npos;
    // "/ranges" obeys a range that begins at 4, while "/whole" ignores it and sends all ten bytes.
    if (path == "/ranges" && isRest)
        return WebAnswer("206 Partial Content", "456789", "Content-Range: bytes 4-9/10\r\n");
    if (path == "/ranges" || path == "/whole") return WebAnswer("200 OK", "0123456789");
    // Sends a part even if the request has asked for the whole file.
    if (path == "/part") return WebAnswer("206 Partial Content", "456", "Content-Range: bytes 4-6/10\r\n");
    // Starts far behind byte 4, where the test wants to go on. The four digits also show how the
    // error text groups numbers.
    if (path == "/later") return WebAnswer("206 Partial Content", "6789", "Content-Range: bytes 1600-1603/1604\r\n");
    if (path == "/moved") return WebAnswer("302 Found", "", "Location: /whole\r\n");
    if (path == "/zipped") return WebAnswer("200 OK", Zipped("plain"), "Content-Encoding: gzip\r\n");
    // A million equal characters pack into very few bytes, so only unpacking shows the true size.
    if (path == "/bomb") return WebAnswer("200 OK", Zipped(std::string(1'000'000, '0')), "Content-Encoding: gzip\r\n");
    if (path == "/unzippable") return WebAnswer("200 OK", "plain", "Content-Encoding: gzip\r\n");
    if (path == "/page") return WebAnswer("200 OK", "<p>", "Content-Type: text/html\r\n");
    // Leaves out the last three bytes of a complete answer, so only "0123456" arrives of the ten.
    if (path == "/cut")
        return WebAnswer("200 OK", "0123456789").substr(0, WebAnswer("200 OK", "0123456789").size() - 3);
    if (path == "/dated") return WebAnswer("200 OK", "", "Last-Modified: Thu, 27 Dec 2012 10:05:09 GMT\r\n");
    // Gives no answer at all, which the client reports as 12031.
    if (path == "/silent") return "";
    // This answer does not tell its size.
    if (path == "/endless") return "HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n0123456789";
    // Keeps the connection open and states an empty body, so that a later request can use the same
    // connection.
    if (path == "/open") return "HTTP/1.1 200 OK\r\nConnection: keep-alive\r\nContent-Length: 0\r\n\r\n";
    // Matches only if the client has encoded the blank.
    if (path == "/with%20blank") return WebAnswer("200 OK", "found");
    return WebAnswer("404 Not Found", "nothing here");
}

class NetHttp : public testing::Test {
protected:
    NetHttp() { Core->IsEnabled = true; }

    // Must exist before a test makes a client, because the constructor of CNetHttpClient adds its
    // commands to the global core.
    CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    CScriptedWebServer Web{ AnswerByPath };
};

} // namespace

TEST_F(NetHttp, GetRequestsReportTheirStatusErrorAndBody)
{
    using enum CNetHttpResult::EStatus;
    // The rows with a RangeStart of 4 cover three kinds of servers: one that sends the part, one
    // that sends the whole file, and one that starts too late.
    const struct {
        const char* Path;
        u32 RangeStart;
        bool AllowRedirect, RefuseText;
        CNetHttpResult::EStatus Status;
        u32 Error;
        const char *LastError, *Body;
    } cases[] = {
        { "/whole", 0, true, false, Done, 0, "", "0123456789" },
        { "/ranges", 4, true, false, Done, 0, "", "456789" },
        { "/whole", 4, true, false, Done, 0, "", "0123456789" }, // the server cannot send parts, only the whole file
        { "/part", 0, true, false, Error, 206, "Request unknown Error: 206", "" },
        { "/later", 4, true, false, Error, 2, "Unable to restart download at range: 1 600", "" },
        { "/moved", 0, true, false, Done, 0, "", "0123456789" },
        { "/moved", 0, false, false, Error, 12156, "Redirect not allowed.", "" },
        { "/whole", 0, false, false, Done, 0, "", "0123456789" },
        { "/zipped", 0, true, false, Done, 0, "", "plain" },
        { "/unzippable", 0, true, false, Error, 12175, "Failed in call to Gzip_Decompress", "plain" },
        { "/page", 0, true, true, Error, 12156, "No text allowed.", "" },
        { "/cut", 0, true, false, Error, 0, "", "0123456" },
        { "/silent", 0, true, false, Error, 12031, "Failed in async operation, Error: 12 031", "" },
        { "with blank", 0, true, false, Done, 0, "", "found" },
        { "/none", 0, true, false, Error, 404, "Request unknown Error: 404", "" },
    };
    for (const auto& it : cases) {
        SCOPED_TRACE(it.Path);
        CNetHttpClient client;
        ASSERT_TRUE(client.Connect("127.0.0.1", Web.Port));
        const CMwNodRef<CNetHttpResult> result(
            client.RequestGet(it.Path, true, it.AllowRedirect, it.RefuseText, it.RangeStart));
        // Setting the callback after the request has begun is early enough, because results are
        // reported from Poll and not from RequestGet.
        u32 callbacks = 0;
        result->OnFinished = [&](CNetHttpResult&) { ++callbacks; };
        // Drops the requests of earlier cases, so that the count at the end belongs to this case.
        Web.TakeRequests();
        client.WaitForRequests(10000);
        // OnFinished must run exactly once, for failures as well as for success.
        EXPECT_EQ(callbacks, 1u);
        EXPECT_EQ(result->Status, it.Status);
        EXPECT_EQ(result->HttpError, it.Error);
        EXPECT_EQ(client.LastError, it.LastError);
        EXPECT_EQ(result->Body, it.Body);
        // The file has ten bytes and the body reaches its end, so RangeStart must be 10 less the
        // size of the body: 4 for "456789", and 0 if the whole file came.
        if (it.RangeStart != 0 && it.Status == Done) EXPECT_EQ(result->RangeStart, 10 - result->Body.size());
        if (!it.AllowRedirect) EXPECT_EQ(Web.TakeRequests().size(), 1u) << "the other address was asked";
    }
}

// If an open connection breaks, the web library sends a request again by itself. A purchase would be made twice.
TEST_F(NetHttp, PostsWithoutAnAnswerGoOutOnce)
{
    // Answers with 308, which keeps the method, so the post reaches "/silent" as a post.
    CScriptedWebServer moved([&](const std::string&) {
        return WebAnswer("308 Permanent Redirect", "", "Location: " + Web.GetUrl() + "/silent\r\n");
    });
    // The post goes straight to Web first, and then by way of `moved`. Web may see it just once in
    // both cases.
    for (const u16 port : { Web.Port, moved.Port }) {
        CNetHttpClient page, shop;
        ASSERT_TRUE(page.Connect("127.0.0.1", Web.Port) && shop.Connect("127.0.0.1", port));
        // Leaves a connection to Web open, which the post can then reuse. The server gives no
        // answer on it, and this is when a library would try again.
        page.RequestGet("/open");
        page.WaitForRequests(10000);
        // Drops the request for "/open", so that just the post is counted.
        Web.TakeRequests();
        const CMwNodRef<CNetHttpResult> result(shop.RequestPost("/silent", "500 Quenzars"));
        shop.WaitForRequests(10000);
        EXPECT_EQ(result->HttpError, 12031u);
        EXPECT_EQ(Web.TakeRequests().size(), 1u);
    }
}

// Many sites have moved to https, or to another name. Other redirects follow a post that has arrived.
TEST_F(NetHttp, PostsAreSentAgainIfTheSiteHasMoved)
{
    std::string target;
    // Redirects once: the exchange empties `target`, so the request that follows gets a 200 and
    // the chain ends.
    CScriptedWebServer web([&](const std::string&) {
        if (target.empty()) return WebAnswer("200 OK", "");
        return WebAnswer("301 Moved Permanently", "", "Location: " + std::exchange(target, "") + "\r\n");
    });
    CNetHttpClient client;
    ASSERT_TRUE(client.Connect("127.0.0.1", web.Port));
    // Leads to the same server under another name, so the client takes it for another host.
    const std::string otherHost = "http://localhost:" + std::to_string(web.Port);
    // The post is repeated only if the host changes and the path with its query stays the same.
    // The other rows each break one of these conditions: the second has another path, and the last
    // two stay on the same host, once with a full address and once with the path alone.
    const std::pair<std::string, bool> cases[] = { { otherHost + "/join?id=3", true },
                                                   { otherHost + "/thanks", false },
                                                   { web.GetUrl() + "/join?id=3", false },
                                                   { "/join?id=3", false } };
    for (const auto& [location, isSentAgain] : cases) {
        SCOPED_TRACE(location);
        target = location;
        client.RequestPost("/join?id=3", "name=Ann");
        client.WaitForRequests(10000);
        const std::vector<std::string> requests = web.TakeRequests();
        // The first request is the post itself, the second is what followed the redirect.
        ASSERT_EQ(requests.size(), 2u);
        EXPECT_EQ(requests[1].starts_with("POST") && requests[1].ends_with("name=Ann"), isSentAgain) << requests[1];
    }
}

TEST_F(NetHttp, AnswersLargerThanMaxSizeFail)
{
    // "/endless" states no length, so it can only be refused when its bytes arrive. The header and
    // trailer of gzip alone take 18 bytes, so "/zipped" is over the limit while it is still
    // packed.
    for (const char* path : { "/whole", "/endless", "/zipped" }) {
        SCOPED_TRACE(path);
        CNetHttpClient client;
        ASSERT_TRUE(client.Connect("127.0.0.1", Web.Port));
        const CMwNodRef<CNetHttpResult> result(client.RequestGet(path));
        // Early enough, because the limit is first used when Poll takes the answer.
        result->MaxSize = 4;
        client.WaitForRequests(10000);
        EXPECT_EQ(result->Status, CNetHttpResult::EStatus::Error);
        // Stays empty, because the size is checked before any byte is added to Body.
        EXPECT_EQ(result->Body, "");
    }
}

TEST_F(NetHttp, CallbacksCannotStartRequestsDuringCloseAll)
{
    CNetHttpClient client;
    ASSERT_TRUE(client.Connect("127.0.0.1", Web.Port));
    u32 tries = 0;
    // A std::function instead of `auto`, so that the lambda can pass itself on to the next
    // request. The bound of 5 keeps the test from running forever if requests could still start.
    const std::function<void(CNetHttpResult&)> askAgain = [&](CNetHttpResult&) {
        if (++tries > 5) return;
        if (CNetHttpResult* const next = client.RequestGet("/whole")) next->OnFinished = askAgain;
    };
    client.RequestGet("/whole")->OnFinished = askAgain;
    // Ends the open request and so calls `askAgain`. The client is already disconnected then, so
    // RequestGet returns null and the chain stops after one try.
    client.CloseAll();
    EXPECT_EQ(tries, 1u);
}

// Binds without naming a port, so that the system picks a free one, and then reads it back.
// Nothing listens on that port, so a connection to it fails until a test starts a server there.
static u16 FindUnusedPort()
{
    CHostSocket socket;
    SSockAddr address = { kLoopbackAddress };
    socket.Open(CHostSocket::Stream);
    socket.Bind(address);
    socket.GetLocalAddress(&address);
    return address.Port;
}

TEST_F(NetHttp, ReportsAFailedConnectionToAClosedPort)
{
    CNetHttpClient client;
    ASSERT_TRUE(client.Connect("127.0.0.1", FindUnusedPort()));
    const CMwNodRef<CNetHttpResult> result(client.RequestGet("/"));
    client.WaitForRequests(10000);
    // LastError groups the digits for people to read, while HttpError holds the plain number.
    EXPECT_EQ(client.LastError, "Failed in async operation, Error: 12 029");
    EXPECT_EQ(result->HttpError, 12029u);
}

TEST_F(NetHttp, TimesOutIfAnAnswerStopsHalfway)
{
    // The timeout is static and so applies to all clients. The last line of the test puts the old
    // value back.
    const u32 timeout = std::exchange(CNetHttpClient::s_Timeout, 100);
    CNetTcpUnconnectedServerSocket listener;
    u16 port = 0;
    // The system completes connections to a listening socket before Accept is called, so the
    // client can already connect and send its request during the first wait.
    ASSERT_TRUE(listener.Open(true, &port, { kLoopbackAddress }));
    CNetHttpClient client;
    ASSERT_TRUE(client.Connect("127.0.0.1", port));
    const CMwNodRef<CNetHttpResult> result(client.RequestGet("/"));
    client.WaitForRequests(50);
    CNetTcpConnectedSocket socket;
    SSockAddr peer;
    ASSERT_TRUE(listener.Accept(true, &socket, &peer));
    // Waits twice as long as s_Timeout. No answer has begun yet, so the timeout must not apply.
    client.WaitForRequests(200);
    EXPECT_FALSE(result->IsFinished()) << "it may take its time to begin";
    // States ten bytes but sends five. The connection stays open, so only the timeout can end the
    // request.
    const std::string_view begun = "HTTP/1.1 200 OK\r\nContent-Length: 10\r\n\r\n01234";
    socket.Send({ reinterpret_cast<const u8*>(begun.data()), begun.size() });
    client.WaitForRequests(5000);
    EXPECT_EQ(client.LastError, "Request timeout.");
    EXPECT_EQ(result->HttpError, 12002u);
    // The bytes that came before the timeout stay in Body.
    EXPECT_EQ(result->Body, "01234");
    CNetHttpClient::s_Timeout = timeout;
}

TEST_F(NetHttp, RefusesASelfSignedCertificate)
{
    const CTemporaryFolder folder;
    // Splits the command at blanks, so no argument may contain one. The program runs in the
    // temporary folder, where the key and the certificate are written and found by their plain
    // names.
    const auto run = [&](const std::string& command) {
        std::istringstream words(command);
        return StartHostProgram({ std::istream_iterator<std::string>(words), {} }, folder.Host.string());
    };
    const s32 maker = run("openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -keyout key -out "
                          "certificate -subj /CN=localhost");
    while (!TakeProgramExitCode(maker)) SleepAlertable(10);
    const u16 port = FindUnusedPort();
    // With "-naccept 1" the server ends after one connection, so that the wait for its exit code
    // at the end of the test can finish.
    const s32 server = run("openssl s_server -quiet -www -naccept 1 -key key -cert certificate -accept 127.0.0.1:" +
                           std::to_string(port));
    CNetHttpClient client;
    ASSERT_TRUE(client.Connect("localhost", port, {}, true));
    // The server needs a moment before it listens. Until then each request fails with 12029 and is
    // repeated after 10 ms. These attempts do not use up the one connection that the server
    // accepts.
    for (int i = 0; i < 500; ++i) {
        const CMwNodRef<CNetHttpResult> result(client.RequestGet("/"));
        client.WaitForRequests(10000);
        if (result->HttpError != 12029) break; // 12029: no connection, because the server has not started yet
        SleepAlertable(10);
    }
    // The certificate is signed with its own key, so no known authority vouches for it. The host
    // name itself matches.
    EXPECT_EQ(client.LastError, "Failed in async operation, Error: 12 045");
    while (!TakeProgramExitCode(server)) SleepAlertable(10);
}

TEST_F(NetHttp, RequestsHaveTheHeadersThatServersExpect)
{
    CSystemConfig config;
    config.NetworkUseProxy = true;
    config.NetworkProxyLogin = "name";
    config.NetworkProxyPassword = "secret";
    // The client copies the proxy settings in its constructor, so the configuration only has to be
    // in place for the next line.
    CSystemConfig::s_Instance = &config;
    CNetHttpClient client;
    CSystemConfig::s_Instance = nullptr;
    ASSERT_TRUE(client.Connect("127.0.0.1", Web.Port, ENetHttpContext::Menu));
    client.SetAcceptLanguage("en_US");
    // Some HTTP libraries announce a larger body with an "Expect" header and wait for consent. The
    // list of unwanted texts below checks that this does not happen.
    client.RequestPost("/whole", CFastString(2000, 'x'));
    client.WaitForRequests(10000);
    const std::vector<std::string> requests = Web.TakeRequests();
    ASSERT_EQ(requests.size(), 1u);
    const std::string& request = requests[0];
    EXPECT_TRUE(request.starts_with("POST /whole HTTP/1.1\r\n"));
    // The user agent is compared in two pieces, because the build date stands between them.
    for (const char* expected :
         { "\r\nUser-Agent: DrovaSphere/3.3.0 (Windows; rv: ", "; context: menu)\r\n", "\r\nAccept: */*\r\n",
           "\r\nAccept-Language: en-US,en\r\n", "\r\nContent-Type: application/binary\r\n", "\r\nPragma: no-cache\r\n",
           "\r\nCache-Control: no-cache\r\n", "\r\nContent-Length: 2000\r\n" })
        EXPECT_NE(request.find(expected), request.npos) << expected << "\nin\n" << request;
    // The login is meant for a proxy and must not reach the web server. Without its first letter,
    // "uthorization" finds the header in both spellings, and also as a part of
    // "Proxy-Authorization".
    for (const char* unwanted : { "Expect", "Accept-Encoding", "uthorization", "name", "secret" })
        EXPECT_EQ(request.find(unwanted), request.npos) << unwanted;
}

TEST_F(NetHttp, SendsWebLanguageCodesAndPunycodeHostNames)
{
    // The line end in each text makes sure that nothing follows: "jp" gives only "ja", while
    // "pt_BR" gives the language with and without its country.
    const std::pair<const char*, const char*> cases[] = {
        { "jp", "ja\r\n" },
        { "cz", "cs\r\n" },
        { "kr", "ko\r\n" },
        { "pt_BR", "pt-BR,pt\r\n" },
    };
    for (const auto& [code, header] : cases) {
        CNetHttpClient client;
        // Names that end in ".localhost" lead to this machine. The "ü" must arrive in the ASCII
        // form that is checked below.
        ASSERT_TRUE(client.Connect("müller.localhost", Web.Port));
        client.SetAcceptLanguage(code);
        const CMwNodRef<CNetHttpResult> result(client.RequestGet("/whole"));
        client.WaitForRequests(10000);
        EXPECT_EQ(result->Body, "0123456789") << result->HttpError;
        const std::vector<std::string> requests = Web.TakeRequests();
        ASSERT_EQ(requests.size(), 1u);
        EXPECT_NE(requests[0].find(std::string("\r\nAccept-Language: ") + header), std::string::npos) << requests[0];
        EXPECT_NE(requests[0].find("\r\nHost: xn--mller-kva.localhost"), std::string::npos) << requests[0];
    }
}

TEST_F(NetHttp, HeadRequestReadsTheLastModifiedDate)
{
    CNetHttpClient client;
    ASSERT_TRUE(client.Connect("127.0.0.1", Web.Port));
    // Both requests run at the same time on one client. "/whole" comes without a date, which is an
    // error for a HEAD request although the server answers with 200.
    const CMwNodRef<CNetHttpResult> dated(client.RequestHead("/dated")), undated(client.RequestHead("/whole"));
    client.WaitForRequests(10000);
    EXPECT_EQ(dated->Status, CNetHttpResult::EStatus::Done);
    EXPECT_EQ(FormatPackedTimeDmyHm(dated->LastModified), "27/12/2012 10:05");
    EXPECT_EQ(undated->HttpError, 12150u);
}

TEST_F(NetHttp, ScriptsMakeRequests)
{
    CNetScriptHttpManager manager;
    // Gives room for three requests. The ftp address is refused without using one of them, the
    // next three calls succeed, and the fourth fails.
    manager.RequestLimit = std::make_shared<CRateLimit>(3, 0);
    // Needed because the server of the fixture runs on the loopback address.
    manager.ReachesPrivateHosts = true;
    EXPECT_TRUE(manager.IsValidUrl("HTTP://example.com"));
    EXPECT_FALSE(manager.IsValidUrl("ftp://example.com"));
    CNetScriptHttpRequest *whole = nullptr, *cut = nullptr, *missing = nullptr, *none = nullptr;
    EXPECT_EQ(manager.CreateGet(none, "ftp://example.com"), kParamFailed);
    EXPECT_EQ(MwMethodErrorText, "Invalid URL");
    EXPECT_EQ(manager.CreatePost(whole, Web.GetUrl() + "/whole", "data"), kParamDone);
    EXPECT_EQ(manager.CreateGet(cut, Web.GetUrl() + "/cut"), kParamDone);
    EXPECT_EQ(manager.CreateGet(missing, Web.GetUrl() + "/none"), kParamDone);
    EXPECT_EQ(manager.CreateGet(none, Web.GetUrl() + "/whole"), kParamFailed) << "none is given back";
    EXPECT_EQ(MwMethodErrorText, "Unable to create the request");
    for (CNetScriptHttpRequest* request : { whole, cut, missing }) request->Client->WaitForRequests(10000);
    manager.Update();
    EXPECT_TRUE(whole->IsCompleted);
    EXPECT_EQ(whole->StatusCode, 200u);
    EXPECT_EQ(whole->Result, "0123456789");
    // Scripts get 12030 for an answer that is cut short, although the client itself leaves
    // HttpError at 0 in this case.
    EXPECT_EQ(cut->StatusCode, 12030u);
    EXPECT_EQ(missing->StatusCode, 404u);
    SMwMemberPath path; // scripts reach the last request of the list by this path
    ASSERT_TRUE(manager.FindChildPath(*missing, &path));
    manager.Destroy(whole);
    // A second call for the same request must have no effect.
    manager.Destroy(whole);
    // Destroying a request does not give its slot back.
    EXPECT_EQ(Member<u32>(manager, "SlotsAvailable"), 0u);
    // The path was taken while `missing` was the third request. It must still lead there after the
    // first one is gone, so it cannot depend on the position in the list.
    SMwParamValue room;
    ASSERT_EQ(manager.ParamGetByPath(path, &room), kParamDone);
    EXPECT_EQ(room.Ptr, missing);
}

// Each of the answers stays within its own limit, but together they exceed the memory that the script may use, because
// it has to leave some to game modes. Answers that find no room any more are broken off.
TEST_F(NetHttp, ArrivingAnswersCountTowardsTheScriptMemoryLimit)
{
    CNetScriptHttpManager manager;
    manager.RequestLimit = std::make_shared<CRateLimit>(10, 0);
    manager.ReachesPrivateHosts = true;
    // The counter is static and may already hold something, so the limit is set four million above
    // the present use.
    const u64 before = SScriptMemoryCounter::s_Used,
              limit = std::exchange(SScriptMemoryCounter::s_Limit, before + 4'000'000);
    std::vector<CMwNodRef<CNetScriptHttpRequest>> requests;
    for (const char* path : { "/endless", "/bomb", "/bomb", "/bomb", "/bomb", "/bomb" }) {
        // In force only while the requests are created. The answers arrive later, but the reserve
        // still counts for them: 4'000'000 - 1'000'000 leaves room for three unpacked bodies of
        // 1'000'000 bytes, and the other two end with 12030.
        const CScopedValue reserved(SScriptMemoryCounter::s_Reserved, u64(1'000'000)); // while the script runs
        CNetScriptHttpRequest* request = nullptr;
        ASSERT_EQ(manager.CreateGet(request, Web.GetUrl() + path), kParamDone);
        requests.emplace_back(request);
    }
    // Starts at 1, so "/endless" is not waited for. The exact total below shows that no byte is
    // counted for it.
    for (size_t i = 1; i < requests.size(); ++i) requests[i]->Client->WaitForRequests(10000);
    EXPECT_EQ(std::ranges::count(requests, 200u, [](const auto& each) { return each->StatusCode; }), 3);
    EXPECT_EQ(std::ranges::count(requests, 12030u, [](const auto& each) { return each->StatusCode; }), 2);
    EXPECT_EQ(SScriptMemoryCounter::s_Used - before, 3'000'000u);
    requests.clear();
    // Put back for the tests that follow, because the limit is static.
    SScriptMemoryCounter::s_Limit = limit;
}

TEST(NetUPnP, AsksTheRouterToForwardThePort)
{
    CScriptedWebServer router(AnswerAsRouter);
    CNetUPnP upnp(router.GetUrl() + "/description.xml");
    ASSERT_TRUE(upnp.Init() && upnp.WaitUntilDone(10000));
    // Drops the requests that Init has made, so that only those of SetPortMapping are checked.
    router.TakeRequests();
    const SSockAddr client = { kLoopbackAddress, 2350 };
    // 2 is not accepted as a protocol, and the call must fail before anything is sent to the
    // router.
    EXPECT_FALSE(upnp.SetPortMapping(2, 2350, client, "x"));
    EXPECT_TRUE(router.TakeRequests().empty());
    EXPECT_TRUE(upnp.SetPortMapping(CNetUPnP::Tcp, 2350, client, "Drova & <Sphere>"));
    // SetPortMapping returns before its work is done, so the requests are read only after this
    // wait.
    ASSERT_TRUE(upnp.WaitUntilDone(10000));
    const std::vector<std::string> requests = router.TakeRequests();
    // An old mapping of the port is deleted first, and then the new one is added.
    ASSERT_EQ(requests.size(), 2u);
    EXPECT_NE(requests[0].find("#DeletePortMapping"), std::string::npos);
    // The description must arrive escaped, because a plain "&" or "<" would break the XML.
    for (const char* expected :
         { "#AddPortMapping", "<NewExternalPort>2350<", "<NewProtocol>TCP<", "<NewInternalClient>127.0.0.1<",
           "<NewPortMappingDescription>Drova &amp; &lt;Sphere&gt;<" })
        EXPECT_NE(requests[1].find(expected), std::string::npos) << expected;
}
