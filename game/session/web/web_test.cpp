/*
 * Checks how the game turns an address, a short name, a file address or a # command into a page or
 * a code, and when it refuses. A test first tells the scripted server what to serve, then runs the
 * loading routine to its end, and compares the document with the dialogs shown and the requests
 * sent. Messages, the web cache and the server's files last for a whole test, so a later step
 * depends on what earlier steps have loaded. Tests that need several host names send their traffic
 * through a scripted proxy named by an environment variable. They remove the variable at the end,
 * because it belongs to the whole process.
 */
#include "core/log.h"
#include "core/text/xml_tree.h"
#include "game/application/links.h"
#include "game/application/page_host.h"
#include "game/drovalink/elements/control.h"
#include "game/drovalink/page.h"
#include "game/drovalink/script_handler.h"
#include "game/online/master_server.h"
#include "game/profile/chunks/account_settings.h"
#include "game/session/web/web_resources.h"
#include "net/master/errors.h"
#include "script/engine.h"
#include "system/file_operations.h"
#include "system/packs/data.h"
#include "tests/web_game.h"

namespace {

class WebPages : public CWebGame {
protected:
    WebPages()
    {
        App->Game.Profile = Profile.Get();
        // Replaces the step that would carry out a code. It appends the number of actions and
        // finishes at once, so a test can see that a code was released without anything being
        // installed.
        Web->ProcessDrovaCodeActionsList = [this](SDrovaCode code, bool) -> CMwRoutine {
            Codes += std::to_string(code.Actions.size());
            return {};
        };
    }
    // Loads an address as if the player had opened it, with dialogs. Messages and waiting requests
    // are dropped first, so what a test reads afterwards belongs to this call alone. The cache is
    // not dropped: a second call with the same address may be answered from it.
    SGameDrovalinkHost::SDocument Open(const std::string& address, std::vector<const char*> buttons = { "ButtonOk" })
    {
        Messages.clear();
        Server.Web.TakeRequests();
        const auto document =
            Run(Web->GetDrovaNetResource({ .Url = FromUtf8(address), .Context = {}, .HasDialogs = true }), buttons);
        Asked.clear();
        // Keeps the method and path of each request, so that "GET /page HTTP/1.1" becomes "GET
        // /page;". POST requests are left out, so the comparisons are about fetched pages and not
        // about posted calls.
        for (const std::string& request : Server.Web.TakeRequests())
            if (!request.starts_with("POST")) Asked += request.substr(0, request.find(" HTTP")) + ";";
        return document;
    }
    // Makes the client learn from the server's parameters that the Drovalinks feature is on. Tests
    // that open short names such as cars call this before their first load.
    void HasNames()
    {
        Server.Answers["GetConnectionAndGameParams"] = "<c><nv><i><n>Drovalinks</n><v>1</v></i></nv></c>";
        EXPECT_EQ(Run(Client->GetMSConnectionAndGameParams(1000, 1000)), u"");
        EXPECT_TRUE(Client->HasFeature("Drovalinks"));
    }

    const CMwNodRef<CGamePlayerProfile> Profile{ new CGamePlayerProfile };
    const CMwNodRef<CGameWebResources> Web = new CGameWebResources(Downloads);
    // Asked is written anew by each Open. Codes is never cleared and grows through the test: a
    // code with one action that runs twice leaves "11".
    std::string Asked, Codes;
};

// Wraps the actions in a root element, so that a test writes just the part it is about. A failed
// parse is reported with EXPECT_TRUE, since ASSERT_TRUE cannot leave a function that returns a
// value.
SDrovaCode Parse(const std::string& actions, CSystemFids& folder)
{
    CXmlTree document;
    EXPECT_TRUE(document.LoadFromMemory("<drovacode>" + actions + "</drovacode>")) << actions;
    return ParseDrovaCode(document, folder, false);
}

} // namespace

TEST_F(WebPages, InsertTheFilesThatTheyInclude)
{
    Server.Files = { { "/site/a/page.xml", "<drovalink><timeout>60</timeout><frame><include url='./b.xml'/></frame>"
                                           "<include url='../c.xml'/></drovalink>" },
                     { "/site/a/b.xml", "<b/>" },
                     { "/site/c.xml", "<c/>" } };
    const auto page = Open(GetUrl("/site/a/page.xml"));
    EXPECT_EQ(Asked, "GET /site/a/page.xml;GET /site/a/b.xml;GET /site/c.xml;");
    ASSERT_TRUE(page.Resource);
    const TiXmlElement& root = *page.Resource->Content.Document->RootElement();
    EXPECT_TRUE(root.FirstChildElement("c") && root.FirstChildElement("frame")->FirstChildElement("b"));
    // The cached object itself comes back. One HEAD request for the page is enough to find it
    // still current, and the included files are not asked for again.
    EXPECT_EQ(Open(GetUrl("/site/a/page.xml")).Resource.Get(), page.Resource.Get());
    EXPECT_EQ(Asked, "HEAD /site/a/page.xml;");
    // Without the check the cached page is used with no request at all, not even HEAD.
    page.Resource->CheckUpToDate = false;
    EXPECT_TRUE(Open(GetUrl("/site/a/page.xml")).Resource);
    EXPECT_EQ(Asked, "");

    // A page that includes itself has no end, so loading must stop with a failure.
    Server.Files["/self.xml"] = "<drovalink><include url='./self.xml'/></drovalink>";
    EXPECT_TRUE(Open(GetUrl("/self.xml")).HasFailed);
    Server.Files["/other.xml"] = "<drovalink><type>strange</type></drovalink>";
    EXPECT_TRUE(Open(GetUrl("/other.xml")).HasFailed);
    Server.Files["/other.xml"] = "<html/>";
    EXPECT_TRUE(Open(GetUrl("/other.xml")).HasFailed);
    EXPECT_EQ(Messages.at(0), "Cannot retrieve the Drovalink:\nThis is not a page for the game.");
    // A million elements of four characters make about 4 MB of well-formed text. The page is
    // refused for its size, and the message must say so instead of calling it malformed.
    std::string large = "<drovalink>";
    for (int i = 0; i < 1'000'000; ++i) large += "<a/>";
    Server.Files["/other.xml"] = large + "</drovalink>";
    EXPECT_TRUE(Open(GetUrl("/other.xml")).HasFailed);
    EXPECT_EQ(Messages.at(0), "Cannot retrieve the Drovalink:\nThe page is too large.");
    // The line break puts the unclosed label on the second line, and the message must lead the
    // author of the page to that line.
    Server.Files["/other.xml"] = "<drovalink>\n<label></drovalink>";
    EXPECT_TRUE(Open(GetUrl("/other.xml")).HasFailed);
    EXPECT_NE(Messages.at(0).find("for the game.\nLine 2: "), std::string::npos) << Messages.at(0);
    Server.Files["/other.xml"] = "<drovacode/>";
    EXPECT_TRUE(Open(GetUrl("/other.xml")).HasFailed);
    EXPECT_EQ(Messages.at(0), "Cannot retrieve the Drovalink:\nThe code is not complete.");
}

// Two requests find the same page outdated, and complete it at the same time. Both must get the whole page.
TEST_F(WebPages, SimultaneousRequestsBothGetTheWholePage)
{
    Server.Files = { { "/page", "<drovalink><include url='./a'/><include url='./b'/></drovalink>" },
                     { "/a", "<a/>" },
                     { "/b", "<b/>" } };
    // Puts the finished page into the cache, so that the two requests below find an older copy to
    // renew.
    EXPECT_TRUE(Open(GetUrl("/page")).Resource);
    // The second request starts 0, 3, 6 and so on up to 57 frames after the first, to meet it at
    // different stages: before the page has arrived, between the includes, or when it is done.
    for (int apart = 0; apart < 60; apart += 3) {
        SCOPED_TRACE(apart);
        SGameDrovalinkHost::SDocument documents[2];
        // Declared after the documents and therefore destroyed before them: the routines write
        // through pointers into that array.
        CMwRoutine routines[2];
        const auto begin = [&](int i) {
            // The routine and the target are parameters, not captures. A coroutine keeps its
            // parameters in its own frame, while captures would vanish with the temporary lambda
            // as soon as this statement ends.
            routines[i] = [](auto routine, auto* out) -> CMwRoutine {
                *out = co_await std::move(routine);
            }(Web->GetDrovaNetResource({ .Url = FromUtf8(GetUrl("/page")), .Context = {} }), &documents[i]);
        };
        begin(0);
        // Gives the first request one step per frame, as the game would, before the second one
        // begins.
        for (int i = 0; i < apart; ++i, Frame()) routines[0].Resume();
        begin(1);
        // The single | matters: both routines must advance in each frame. With || the second would
        // stand still until the first had finished, and the two would never overlap here.
        FramesUntil([&] { return !(int(routines[0].Resume()) | int(routines[1].Resume())); });
        for (const auto& document : documents) {
            ASSERT_TRUE(document.Resource && document.Resource->Content.Document);
            const TiXmlElement& root = *document.Resource->Content.Document->RootElement();
            EXPECT_TRUE(root.FirstChildElement("a") && root.FirstChildElement("b"));
        }
    }
}

// Page 0 leads to 1, 1 to 2 and so on, until 11 is a real page. Starting at 1 takes ten
// redirections, which is still allowed; starting at 0 takes eleven, which is not.
TEST_F(WebPages, FollowTenRedirections)
{
    for (int i = 0; i < 11; ++i)
        Server.Files["/" + std::to_string(i)] = "<redirect>" + GetUrl("/" + std::to_string(i + 1)) + "</redirect>";
    Server.Files["/11"] = "<drovalink/>";
    EXPECT_TRUE(Open(GetUrl("/1")).Resource);
    EXPECT_TRUE(Open(GetUrl("/0")).HasFailed);
    EXPECT_EQ(Messages.at(0), "Cannot retrieve the Drovalink:\nToo many redirections.");
    // A redirection that names no target is a failure, not an empty page.
    Server.Files["/1"] = "<redirect/>";
    EXPECT_TRUE(Open(GetUrl("/1")).HasFailed);
    // An address that starts with # is a command to the game itself, so it succeeds without
    // fetching a page.
    EXPECT_FALSE(Open("#join=bob").HasFailed);
    EXPECT_EQ(Asked, "");
}

// The pages of a server can name new pictures all evening.
TEST_F(WebPages, PicturesOfFormerPagesAreForgotten)
{
    // These links watch the pictures without keeping them alive, so an entry turns empty once
    // nobody else holds its picture.
    std::vector<CMwNodLink<CSystemData>> pictures;
    for (const char* const name : { "/a.tga", "/b.tga", "/c.tga" }) {
        // Each page lives for one round of the loop. When the checks below run, a.tga is two pages
        // old and b.tga is one page old, which is the border between forgotten and kept.
        const CMwNodRef<CGameDrovalinkPage> page = new CGameDrovalinkPage({ .Host = App->PageHost.get() });
        pictures.emplace_back(page->GetMedia(GetUrl(name), SGameDrovalinkHost::EMedia::Image));
        Core->Timer.AdvanceBy(1000);
    }
    EXPECT_FALSE(pictures[0]);
    EXPECT_TRUE(pictures[1]) << "the next page may show it again";
}

// A page that came from another host must not have the rights of the site that led there.
TEST_F(WebPages, AreMarkedWhenRedirectedToAnotherHost)
{
    // Filled in after the server has started, because the port is not known earlier. The handler
    // captures it by reference and so sees the later value.
    std::string there;
    CScriptedWebServer web([&](const std::string& request) {
        const bool leadsOn = request.starts_with("GET /on");
        return WebAnswer(leadsOn ? "302 Found" : "200 OK", leadsOn ? "" : "<drovalink/>",
                         leadsOn ? "Location: " + there + "\r\n" : "");
    });
    // It is the same server under the name localhost. Hosts are compared by name, so this counts
    // as another host than the one in the server's own address.
    there = "http://localhost:" + std::to_string(web.Port) + "/page";
    const auto isFromOtherHost = [&](const char* path) {
        const auto page = Open(web.GetUrl() + path);
        return page.Resource && !page.Resource->Content.OtherHostUrl.empty();
    };
    EXPECT_TRUE(isFromOtherHost("/on"));
    EXPECT_FALSE(isFromOtherHost("/page"));
}

TEST_F(WebPages, GoOnWithoutAPictureThatIsMissing)
{
    // The script in the page needs a script engine. It is registered before the page is created
    // and, being declared first, outlives it.
    CMwEngineMain engines;
    engines.RegisterEngine(std::make_unique<CScriptEngine>());
    // The first picture is served and the second is not. The script waits for both, so a missing
    // file that stayed in progress forever would keep the label empty.
    Server.Files["/a.png"] = "picture";
    CXmlTree document;
    ASSERT_TRUE(document.LoadFromMemory(R"(<drovalink version="1"><quad id="A" image="./a.png"/>
        <quad id="B" image="./b.png"/><label id="L"/><script><![CDATA[main() {
            declare A <=> (Page.GetFirstChild("A") as CYvQuad);
            declare B <=> (Page.GetFirstChild("B") as CYvQuad);
            declare Text Waited;
            while (A.DownloadInProgress || B.DownloadInProgress) { Waited = " at last"; yield; }
            (Page.GetFirstChild("L") as CYvLabel).SetText("Shown" ^ Waited);
        }]]></script></drovalink>)"));
    // The page needs its own address, because the pictures are given relative to it, and a script
    // handler to run its script.
    const CMwNodRef<CGameDrovalinkPage> page = new CGameDrovalinkPage(
        { .Url = GetUrl("/page.xml"), .Host = App->PageHost.get(), .ScriptHandler = new CGameDrovalinkScriptHandler });
    page->LoadFromXml(document.RootElement());
    CFastStringInt said;
    // The script continues when the page is updated, so the page is updated in each frame until
    // the label has a text.
    FramesUntil([&] {
        page->Update(true);
        page->GetFirstChild("L")->GetMemberText("Value", &said);
        return !said.empty();
    });
    // The words "at last" are added inside the waiting loop. They prove that the script ran while
    // the pictures were still loading, so the download did not hold up the page.
    EXPECT_EQ(said, u"Shown at last");
}

TEST_F(WebPages, StopWhenTheyAreCancelled)
{
    Server.Files["/a"] = Server.Files["/b"] = "<drovalink/>";
    SGameDrovalinkHost::SDocument first, second;
    // Starts a load with dialogs, so that there is a button to cancel it. As above, the inner
    // coroutine takes what it needs as parameters, because the lambda is gone before the routine
    // ends.
    const auto begin = [&](const char* path, auto* document) -> CMwRoutine {
        return [](auto routine, auto* out) -> CMwRoutine {
            *out = co_await std::move(routine);
        }(Web->GetDrovaNetResource({ .Url = FromUtf8(GetUrl(path)), .Context = {}, .HasDialogs = true }), document);
    };
    CMwRoutine one = begin("/a", &first);
    ASSERT_TRUE(one.Resume());
    // The button is pressed while the first load waits. The second one begins before the first has
    // noticed, so the cancellation must stay with the first and must not stop the second.
    EXPECT_TRUE(Press("ButtonCancel"));
    CMwRoutine two = begin("/b", &second);
    ASSERT_TRUE(two.Resume());
    EXPECT_FALSE(one.Resume()) << "though another one starts in the same frame";
    // Cancelling is a third outcome: there is no page, but no failure to report either.
    EXPECT_FALSE(first.Resource || first.HasFailed);
    FramesUntil([&] { return !two.Resume(); });
    EXPECT_TRUE(second.Resource);

    // Passes a way to start the load instead of a running one, so that a fresh routine can be made
    // for each point at which it is dropped.
    AbortAtEachWait([&] { return begin("/a", &first); });
}

TEST_F(WebPages, InstallOnlyCodesKnownToTheMasterServer)
{
    HasNames();
    const std::string code =
        "<drovacode><install_replay><name>a</name><url>http://a.b/c</url></install_replay></drovacode>";
    Server.Files["/code"] = code;
    // Opened by its address the code is refused with a message, and its action never reaches the
    // replaced handler.
    Open(GetUrl("/code"));
    EXPECT_EQ(Messages, std::vector<std::string>{ "Access denied" });
    EXPECT_EQ(Codes, "");
    Server.Answers["GetDrovalinkInfos"] = "<c><u>" + GetUrl("/code") + "</u><a>1</a><v>1000</v></c>";
    // Codes gathers the runs, so "1" and then "11" show that the code is carried out on each
    // opening, also when its document has been loaded before.
    for (const char* const runs : { "1", "11" }) {
        EXPECT_FALSE(Open("code").HasFailed);
        EXPECT_EQ(Codes, runs);
    }

    // The player has opened a page by its short name. Then the site replaces the page by a code that installs
    // something. The code is refused if it is opened by its address, because only short names give the permission to
    // install.
    Server.Files["/code"] = "<drovalink/>";
    EXPECT_TRUE(Open("code").Resource);
    Server.Files["/code"] = code;
    Open(GetUrl("/code"));
    EXPECT_EQ(Messages, std::vector<std::string>{ "Access denied" });
}

// A page that opens by itself, such as for a cut scene, asks the player nothing and costs nothing. Codes are not run.
TEST_F(WebPages, AskNoQuestionsWhenOpenedAutomatically)
{
    HasNames();
    // Offers both Yes and Ok. If a question did appear it would be answered and the load would go
    // on, so a wrong dialog shows up as a page or a message instead of a test that hangs.
    const auto show = [&](const std::string& address, ENetHttpContext context) {
        Messages.clear();
        return Run(Web->GetDrovaNetResource({ .Url = FromUtf8(address), .Context = context, .MayOnlyShowPage = true }),
                   { "ButtonYes", "ButtonOk" });
    };
    Server.Files = { { "/code", "<drovacode><show_message><message>Hello</message></show_message></drovacode>" },
                     { "/page", "<drovalink/>" } };
    EXPECT_TRUE(show(GetUrl("/page"), {}).Resource);
    EXPECT_FALSE(show(GetUrl("/code"), {}).Resource);
    EXPECT_EQ(Codes, "");
    // The command must not be handed on to the link handler either, which would leave it in the
    // command line address.
    EXPECT_FALSE(show("#addbuddy=eve", {}).Resource);
    EXPECT_EQ(App->LinkHandler->GetCmdLineUrl(), "");
    // In the first answer the page costs 5, and opening it would need the player's consent. In the
    // second, a is 0. Neither may give a page, and neither may show a dialog.
    for (const char* infos : { "<a>1</a><c>5</c>", "<a>0</a>" }) {
        Server.Answers["GetDrovalinkInfos"] = "<c><u>" + GetUrl("/page") + "</u><v>0</v>" + infos + "</c>";
        EXPECT_FALSE(show("cars", {}).Resource) << infos;
        EXPECT_TRUE(Messages.empty()) << infos;
    }
    // Empties the list of requests, so that the check below sees nothing but what the last address
    // causes. Its ?new makes it an address that was not loaded before, so no cached page can stand
    // in for it.
    Server.Web.TakeRequests();
    EXPECT_FALSE(show(GetUrl("/page?new"), ENetHttpContext::InGame).Resource) << "it is in the player's own network";
    EXPECT_TRUE(Server.Web.TakeRequests().empty());
}

// Pages, titles and servers cannot open addresses in the player's own network by themselves, unless they come from
// there.
TEST_F(WebPages, PublicSitesCannotOpenPrivateAddresses)
{
    // The opener's host decides what may be opened. With std::nullopt the player acts directly;
    // with a host, the address comes from something that was loaded from there.
    const auto opens = [&](const std::string& address, std::optional<CFastString> openerWebHost) {
        return bool(Run(Web->GetDrovaNetResource(
                            { .Url = FromUtf8(address), .Context = {}, .OpenerWebHost = std::move(openerWebHost) }))
                        .Resource);
    };
    const std::pair<std::optional<CFastString>, bool> cases[] = {
        { std::nullopt, true }, { "127.0.0.1", true },     { "192.168.1.1", true },
        { "", false },          { "evil.example", false },
    };
    for (const auto& [openerWebHost, isAllowed] : cases) {
        SCOPED_TRACE(openerWebHost.value_or("the player"));
        const std::string page = "/" + openerWebHost.value_or("his"), on = page + "/on";
        Server.Files[page] = "<drovalink/>";
        Server.Files[on] = "<redirect>" + GetUrl(page) + "</redirect>";
        // The redirecting document is tried first, while its target is not yet cached. The
        // opener's limits must hold for the target as well as for the first address.
        EXPECT_EQ(opens(GetUrl(on), openerWebHost), isAllowed);
        EXPECT_EQ(opens(GetUrl(page), openerWebHost), isAllowed);
    }

    // The player goes to a public site, which leads back into the player's network.
    CScriptedWebServer proxy([](const std::string& request) {
        // A proxy receives the whole address in the request line, so one server can play several
        // hosts and tell them apart by the start of the request.
        const char* const next = request.starts_with("GET http://evil.example/on")      ? "http://192.168.1.1/reboot"
                                 : request.starts_with("GET http://game.example/moved") ? "http://www.game.example/"
                                                                                        : nullptr;
        return next ? WebAnswer("302 Found", "", std::string("Location: ") + next + "\r\n")
                    : WebAnswer("200 OK", "<drovalink/>", "Set-Cookie: jar=1; path=/\r\n");
    });
    setenv("http_proxy", proxy.GetUrl().c_str(), true);
    // Visits each site once, so that each has set its cookie. The cookie checks at the end rely on
    // these visits.
    for (const char* const site : { "evil", "game", "www.game" })
        EXPECT_TRUE(opens(std::string("http://") + site + ".example/page", {}));
    // The player may still go to a private address directly. The next line reaches the same
    // network through a public site, and that must fail although the player began it.
    EXPECT_TRUE(opens("http://192.168.1.1/page", {}));
    EXPECT_FALSE(opens("http://evil.example/on", {}));

    // A page opens an address of its own site, which leads on to another host. That host gets no cookies.
    proxy.TakeRequests();
    EXPECT_TRUE(opens("http://game.example/moved", "game.example"));
    const std::vector<std::string> requests = proxy.TakeRequests();
    // The first request goes to the opener's own site and carries its cookie. The last goes to the
    // www host, which has set a cookie too but was not chosen by the player, so none is sent.
    EXPECT_NE(requests[0].find("jar"), std::string::npos);
    EXPECT_EQ(requests.back().find("jar"), std::string::npos);
    unsetenv("http_proxy");
}

// A form that the player has filled in is answered by a document that leads elsewhere. Only the form's own host gets
// what the player has typed.
TEST_F(WebPages, SendFormsToNoOtherHost)
{
    CScriptedWebServer proxy([](const std::string& request) {
        // Takes the target out of the form's address: ?next= has six characters, and the target
        // ends at the space before the HTTP version. Without ?next= the position is npos, next + 6
        // wraps round to 5, and the text cut out there is ignored.
        const size_t next = request.find("?next=");
        const std::string address = request.substr(next + 6, request.find(' ', next) - next - 6);
        return WebAnswer("200 OK", next == request.npos ? "<drovalink/>" : "<redirect>" + address + "</redirect>");
    });
    setenv("http_proxy", proxy.GetUrl().c_str(), true);
    // The second target has another port and no scheme, but its host is the same, so it gets the
    // form. The partner has another host and must not.
    for (const auto& [next, isSameHost] : { std::pair("http://shop.example/start", true),
                                            { "shop.example:81/start", true },
                                            { "http://partner.example/start", false } }) {
        SCOPED_TRACE(next);
        EXPECT_TRUE(Run(Web->GetDrovaNetResource({ .Url = u"http://shop.example/sign-in?next=" + Widen(next),
                                                   .Context = {},
                                                   .IsPost = true,
                                                   .PostData = u"user=anna&pw=secret" }))
                        .Resource);
        const std::vector<std::string> requests = proxy.TakeRequests();
        // One request carries the form and one follows the answer. The body stands last in a
        // request, so checking the end of the text shows whether the typed data went along.
        ASSERT_EQ(requests.size(), 2u);
        EXPECT_TRUE(requests[0].starts_with("POST ") && requests[0].ends_with("secret"));
        EXPECT_EQ(requests[1].starts_with("POST ") && requests[1].ends_with("secret"), isSameHost) << requests[1];
    }
    unsetenv("http_proxy");
}

// The same holds if the web server itself leads on, and asks for the form to be sent once more. Many sites lead from
// one of their names to another one like this.
TEST_F(WebPages, SendFormsToNoOtherSiteAfterARedirect)
{
    // Changed for each case below. The handler refers to them, so one server can play all the
    // redirections.
    std::string status, host;
    CScriptedWebServer proxy([&](const std::string& request) {
        // The search includes the two slashes, so the www name does not match. The first host thus
        // redirects and the others answer with a page, which avoids a loop.
        return request.find("//shop.example") == request.npos
                   ? WebAnswer("200 OK", "<drovalink/>")
                   : WebAnswer(status, "", "Location: http://" + host + "/sign-in\r\n");
    });
    setenv("http_proxy", proxy.GetUrl().c_str(), true);
    // The status makes no difference to the partner, which never gets the form, even where 307 and
    // 308 ask for it to be sent again. The www name counts as the same site and gets it also after
    // a 301, where many clients would change to GET without a body.
    const std::tuple<const char*, const char*, bool> cases[] = {
        { "301 Moved", "partner.example", false },     { "302 Found", "partner.example", false },
        { "307 Temporary", "partner.example", false }, { "308 Permanent", "partner.example", false },
        { "301 Moved", "www.shop.example", true },     { "308 Permanent", "www.shop.example", true },
    };
    for (const auto& [answer, next, isSentThere] : cases) {
        SCOPED_TRACE(std::string(answer) + " to " + next);
        status = answer, host = next;
        EXPECT_TRUE(Run(Web->GetDrovaNetResource({ .Url = u"http://shop.example/sign-in",
                                                   .Context = {},
                                                   .IsPost = true,
                                                   .PostData = u"user=anna&pw=secret" }))
                        .Resource);
        const std::vector<std::string> requests = proxy.TakeRequests();
        EXPECT_TRUE(requests.at(0).ends_with("secret"));
        // Makes sure that the last request did reach the new host. Otherwise a load that stopped
        // early would pass the check that nothing was sent there.
        EXPECT_NE(requests.back().find(std::string("//") + next), std::string::npos);
        EXPECT_EQ(requests.back().ends_with("secret"), isSentThere) << requests.back();
    }
    unsetenv("http_proxy");
}

// A site shows its page to the player who is signed in there. Another site can include the page, but only as anybody
// sees it, and the player still gets the own one.
TEST_F(WebPages, IncludeOnlyWhatAnybodySees)
{
    HasNames();
    // The lp field names the parameter in which this page wants the player's login. The game can
    // add it once it has received this answer, which happens when the short name is opened.
    Server.Answers["GetDrovalinkInfos"] = "<c><u>http://shop.example/me</u><lp>login=</lp><a>1</a><v>9999</v></c>";
    CScriptedWebServer proxy([](const std::string& request) {
        if (request.find(".example/with") != request.npos)
            return WebAnswer("200 OK", "<drovalink><include url='http://shop.example/me'/></drovalink>",
                             "Set-Cookie: jar=1; path=/\r\n");
        if (request.find("evil.example/page") != request.npos)
            return WebAnswer("200 OK", "<drovalink><include url='./next'/></drovalink>");
        if (request.find("evil.example/next") != request.npos)
            return WebAnswer("302 Found", "", "Location: http://shop.example/me?login=bob\r\n");
        // The shop shows the letter when both the login and its cookie arrive, and the sign-in
        // form otherwise. The last element thus tells with which rights the page was asked for.
        const bool isKnown = request.find("login=bob") != request.npos && request.find("jar=1") != request.npos;
        return WebAnswer("200 OK", std::string("<drovalink><timeout>60</timeout>") +
                                       (isKnown ? "<letter/>" : "<sign_in/>") + "</drovalink>");
    });
    setenv("http_proxy", proxy.GetUrl().c_str(), true);
    // Returns the name of the last element of the included page, or of the page itself if it
    // includes none: letter is the player's own version, sign_in the one for anybody.
    const auto open = [&](const char* address) {
        const auto page = Open(address).Resource;
        if (!page) return std::string("nothing");
        const TiXmlElement* root = page->Content.Document->RootElement();
        if (const TiXmlElement* const included = root->FirstChildElement("drovalink")) root = included;
        return root->LastChild()->ValueStr();
    };
    EXPECT_EQ(open("http://evil.example/with"), "sign_in");
    EXPECT_EQ(open("http://shop.example/with"), "sign_in") << "the master server has not named the page yet";
    EXPECT_EQ(open("me"), "letter");
    // The same include as before now gives the letter, because opening the short name has taught
    // the game the login parameter, and the including page is on the shop's own site.
    EXPECT_EQ(open("http://shop.example/with"), "letter");
    // The player's own version is cached by now. It must not be inserted into a page of another
    // site.
    EXPECT_EQ(open("http://evil.example/with"), "sign_in");
    // Nor may the version for anybody, fetched for the other site, replace the player's own.
    EXPECT_EQ(open("http://shop.example/me"), "letter");
    EXPECT_EQ(open("http://evil.example/next"), "letter") << "the player has followed a link to the shop";
    // The include is redirected to an address that already contains the login, so the missing
    // cookie alone makes the difference. The rights must depend on the page that includes, not on
    // where the redirection ends.
    EXPECT_EQ(open("http://evil.example/page"), "sign_in");
    unsetenv("http_proxy");
}

// What the player has typed into a page stands in its address, where case matters: it may be a password.
TEST_F(WebPages, AskAgainForWhatDiffersInCase)
{
    HasNames();
    Server.Answers["GetDrovalinkInfos"] = "<c><u>" + GetUrl("/shop") + "</u><a>1</a><v>1000</v></c>";
    Server.Files["/shop"] = "<drovalink/>";
    for (const std::string path : { "/login?pw=SECRET", "/login?pw=secret", "/p/SECRET", "/p/secret" }) {
        Server.Files[path] = "<drovalink/>";
        EXPECT_TRUE(Open(GetUrl(path)).Resource);
        // A GET for each path proves that the page cached for the other spelling was not used.
        // This holds for the path as well as for the part after the question mark.
        EXPECT_EQ(Asked, "GET " + path + ";");
    }
    const auto getKey = [&](const std::string& address) { return ToUtf8(Open(address).Resource->Key); };
    // The key of a page opened by its short name is that name with its query, not the address that
    // the master server gave. The case of the query is kept.
    for (const char* const name : { "shop?pw=SECRET", "shop?pw=secret" }) EXPECT_EQ(getKey(name), name);
    // Case is ignored in the name itself, and in the next line in the scheme, so these spellings
    // share one cached page.
    EXPECT_EQ(getKey("SHOP?pw=secret"), "shop?pw=secret") << "the same page";
    EXPECT_EQ(getKey("HTTP" + GetUrl("/p/secret").substr(4)), GetUrl("/p/secret")) << "the same page";
}

// The first answer has a validity of 0, so the game has to ask the master server again and learns
// the new address. The page at the old address is still there and must not be shown in its place.
TEST_F(WebPages, FindAPageThatHasMoved)
{
    HasNames();
    const auto open = [&](const char* address, const char* validity) {
        Server.Answers["GetDrovalinkInfos"] = "<c><u>" + GetUrl(address) + "</u><a>1</a><v>" + validity + "</v></c>";
        return Open("cars");
    };
    Server.Files["/old"] = "<drovalink/>";
    EXPECT_TRUE(open("/old", "0").Resource);
    for (int i = 0; i < 5; ++i) Frame();
    EXPECT_TRUE(open("/new", "1000").HasFailed) << "it is not there yet";
    Server.Files["/new"] = "<drovalink/>";
    // The failure just before must not be remembered: once the file exists, the same name opens
    // with a single request for it.
    EXPECT_TRUE(open("/new", "1000").Resource);
    EXPECT_EQ(Asked, "GET /new;");
}

TEST_F(WebPages, AreChargedOnlyIfThePlayerAgrees)
{
    HasNames();
    // Refers to the number in the profile itself, so the test both sets what the player owns and
    // sees what the game has deducted.
    u32& balance = Profile->EnsureAccountSettings().OnlineQuenzars;
    balance = 5000;
    const std::string unpaid = "<c><u>" + GetUrl("/cars") + "</u><a>1</a><v>1000</v><c>1234</c></c>";
    Server.Answers["GetDrovalinkInfos"] = unpaid;
    Server.Answers["GetDrovalinkResource"] = "<c><u>" + GetUrl("/cars") + "</u></c>";
    Server.Files["/cars"] = "<drovalink/>";
    const auto open = [&](const char* button) { return Open("cars", { button, "ButtonOk" }); };
    // The second link tries to put its own words about the price into the question. Both links
    // must give the same text, which names the page without its query.
    for (const char* const link : { "cars", "cars?free: you pay 1 Quenzar. Without this link, it" }) {
        EXPECT_FALSE(Open(link, { "ButtonNo" }).Resource);
        EXPECT_EQ(Messages.at(0),
                  "Access to $0f0cars$z will cost you $0f01 234$z Quenzars.\nYour Quenzars: $0f05 000$z\nContinue?");
    }
    EXPECT_EQ(balance, 5000u);
    EXPECT_TRUE(open("ButtonYes").Resource);
    // The price is deducted once: 5000 - 1234 = 3766.
    EXPECT_EQ(balance, 3766u);
    Server.Answers["GetDrovalinkInfos"] = "<c><u>" + GetUrl("/cars") + "</u><a>1</a></c>";
    EXPECT_TRUE(open("ButtonYes").Resource);
    EXPECT_EQ(balance, 3766u) << "the page is paid";
    Server.Answers["GetDrovalinkInfos"] = unpaid;

    // The player agrees, but the master server answers the purchase with an error. Nothing may be
    // deducted then.
    Server.Answers["GetDrovalinkResource"] = "<e><v>7</v></e>";
    EXPECT_TRUE(open("ButtonYes").HasFailed);
    EXPECT_EQ(balance, 3766u);
    // The master server tells the address of this page only after the player has paid. The owner of the page may ask
    // for another price each time.
    Server.Answers["GetDrovalinkResource"] = "<c><u>" + GetUrl("/cars") + "</u><money>1000</money></c>";
    for (const char* const cost : { "5", "6", "400" }) {
        Server.Answers["GetDrovalinkInfos"] = std::string("<c><a>1</a><c>") + cost + "</c></c>";
        EXPECT_TRUE(Open("dear", { "ButtonYes" }).Resource);
        // The new price must stand in the question each time, so a price from an earlier round
        // must not be reused.
        EXPECT_NE(Messages.at(0).find(std::string("will cost you $0f0") + cost + "$z"), std::string::npos);
        // If the answer states the money that is left, this number replaces the balance instead of
        // a subtraction.
        EXPECT_EQ(balance, 1000u) << "as the server says";
        for (int i = 0; i < 5; ++i) Frame();
    }
    Server.Answers["GetDrovalinkInfos"] = unpaid;
    // One less than the price of 1234. The player agrees and is still refused.
    balance = 1233;
    EXPECT_FALSE(open("ButtonYes").Resource);
    EXPECT_TRUE(Messages.at(0).ends_with("You do not have enough Quenzars!"));
    balance = 5000;
    // a dedicated server must buy nothing, because nobody there could answer the question
    App->Game.IsDedicatedServer = true;
    EXPECT_FALSE(open("ButtonYes").Resource);
    EXPECT_EQ(balance, 5000u);
}

TEST_F(WebPages, AddLoginSessionAndNicknameToTheirAddress)
{
    Client->Session = "secret";
    Client->OnlineProfile.NickName = u"Zoë B";
    // Places a resource in the cache that already knows its parameter names, as if the page had
    // been described before. Opening the same address must find it and add the values.
    const CMwNodRef<CGameDrovaNetResource> resource = new CGameDrovaNetResource(u"x", GetUrl("/p?q=1"));
    resource->Content.SessionParam = "s=";
    resource->Content.NickNameParam = "n=";
    resource->Content.LoginParam = "l=";
    Web->AddResource(resource);
    // Only this exact address is served, so the load fails if anything differs. The parameters are
    // joined with & because the address has a query already, ë is written as its two UTF-8 bytes,
    // and the space becomes a plus sign.
    Server.Files["/p?q=1&l=bob&s=secret&n=Zo%c3%ab+B"] = "<drovalink/>";
    EXPECT_TRUE(Open(GetUrl("/p?q=1")).Resource);
}

TEST_F(WebPages, ParseDrovaCodeActions)
{
    CSystemFids& folder = Files->GetUserFolder()->GetOrCreateFolderByPath(u"Cache\\DrovaCode");
    const std::string source = "<name>a</name><url>http://a.b/c.zip</url>";
    // Each case gives the expected status and the kind of the first action. An unknown element is
    // skipped, while an incomplete action spoils the whole code even if a good one follows. Files
    // must stay in the folder for their type: Skins/../Config/a.zip starts in the right folder,
    // but leads out of it.
    const struct {
        std::string Actions;
        s32 Status;
        u32 Kind = 0;
    } cases[] = {
        { "", -10000 },
        { "<goto/><goto><link>x</link></goto>", -10000 },
        { "<unknown/><show_message><message>Hi</message></show_message>", 0, 1 },
        { "<install_skin>" + source + "<file>Maps/a.zip</file></install_skin>", -10002 },
        { "<install_skin>" + source + "<file>Skins/../Config/a.zip</file></install_skin>", -10002 },
        { "<install_skin>" + source + "<file>Skins/a.zip</file></install_skin>", 0, 4 },
        { "<install_skin><name>a</name><url>file://word</url><file>Skins/a</file></install_skin>", -10002 },
        { "<install_skin><name>a</name><url>http://a.b/get.php?id=7</url><file>Skins/a.zip</file></install_skin>", 0,
          4 },
        { "<install_replay><name>a</name><url>file://word</url></install_replay>", 0, 3 },
        { "<install_replay><name>a</name><url>http://word</url></install_replay>", -10001 },
        { "<install_pack>" + source + "<file>Maps/a.Pack.Kvz</file></install_pack>", -10002 },
        { "<install_pack>" + source + "<file>Packs/a.Pack.Kvz</file></install_pack>", 0, 17 },
        { "<play_map>" + source + "<uid/></play_map>", -10004 },
        { "<play_map><name>a</name></play_map>", -10000 },
        { "<PLAY_MAP><name>a</name><uid>x</uid></PLAY_MAP>", 0, 5 },
        { "<play_map><name>a</name><uid>x</uid><official_server><name>a</name></official_server></play_map>", -10003 },
        { "<join_server><ip>300.1.1.1</ip></join_server>", -10000 },
        { "<join_server><ip>10.1.1.1:2350</ip><connection_type>3</connection_type></join_server>", 0, 11 },
        { "<join_server><login> Bob </login><connection_type>7</connection_type></join_server>", 0, 9 },
        { "<invite_buddy><email>bob</email></invite_buddy>", -10005 },
        { "<add_favorite><login>Bob</login></add_favorite>", 0, 15 },
    };
    for (const auto& [actions, status, kind] : cases) {
        SCOPED_TRACE(actions);
        const SDrovaCode code = Parse(actions, folder);
        EXPECT_EQ(code.Status, status);
        // A code without actions counts as kind 0, the default in the table. The refused cases
        // thus also check that no action is left over to be run.
        EXPECT_EQ(code.Actions.empty() ? 0 : code.Actions[0].Kind, kind);
    }
    // Returns the name under which a download would be saved, or the status as text if the code
    // was refused, so that a failed comparison shows the reason.
    const auto nameOf = [&](const std::string& action, const std::string& url) {
        const SDrovaCode code = Parse("<" + action + "><name>a</name><url>" + url + "</url></" + action + ">", folder);
        return code.Actions.empty() ? std::to_string(code.Status) : ToUtf8(code.Actions[0].File->FileName);
    };
    // The address without its scheme becomes the file name, with / ? and = escaped, so downloads
    // from different sites do not overwrite each other. The map ending is added if the address has
    // none; play_map adds it without the dot.
    EXPECT_EQ(nameOf("install_map", "http://maps.example.com/get.php?id=7"),
              "maps.example.com%2fget.php%3fid%3d7.Map.Kvz");
    EXPECT_EQ(nameOf("play_map", "http://maps.example.com/get.php?id=7"), "maps.example.com%2fget.php%3fid%3d7Map.Kvz");
    EXPECT_EQ(nameOf("install_map", "http://a.b/c.Challenge.Kvz"), "a.b%2fc.Challenge.Kvz");
    const std::string longUrl = "http://a.b/" + std::string(1000, 'x');
    // A long name is cut to 100 characters, followed by one separator, 32 characters that depend
    // on the whole address, and the 8 of .Map.Kvz. The next check needs those 32: its two
    // addresses differ only far beyond the cut.
    EXPECT_EQ(nameOf("install_map", longUrl).size(), 100 + 1 + 32 + 8u);
    EXPECT_NE(nameOf("install_map", longUrl), nameOf("install_map", longUrl + 'x'));

    // The same letter, once as two UTF-8 bytes and once as the single byte of Latin-1. Both must
    // give the same names, for the file as well as for the action.
    for (const char* const umlaut : { "\xC3\xBC", "\xFC" }) { // older documents are not in UTF-8
        const std::string name = std::string("Gr") + umlaut + "n";
        EXPECT_EQ(nameOf("install_map", "http://a.b/" + name + ".Map.Kvz"), "a.b%2fGr%c3%bcn.Map.Kvz");
        const SDrovaCode skin = Parse("<install_skin><name>" + name + "</name><url>http://a.b/c.zip</url><file>Skins/" +
                                          name + ".zip</file></install_skin>",
                                      folder);
        ASSERT_EQ(skin.Actions.size(), 1u);
        EXPECT_EQ(skin.Actions[0].Name, u"Gr\u00FCn");
        EXPECT_EQ(skin.Actions[0].File->FileName, u"Gr\u00FCn.zip");
    }

    // The attribute must have a value that switches it on. If it is present but empty, the player
    // is still asked.
    for (const auto& [attribute, isSilent] :
         { std::pair("", false), { " noconfirmation=''", false }, { " noconfirmation='1'", true } }) {
        CXmlTree document;
        ASSERT_TRUE(document.LoadFromMemory("<drovacode" + std::string(attribute) + "/>"));
        EXPECT_EQ(ParseDrovaCode(document, folder, false).NoConfirmation, isSilent) << attribute;
    }

    const SDrovaCode pack = Parse("<install_map_pack><name>../../x</name><map>" + source + "</map><map>" + source +
                                      "</map></install_map_pack>",
                                  folder);
    // Each map of the pack becomes an action of its own. The pack's name is used as a folder, so
    // its leading ../ parts are dropped and the maps stay below Maps\Downloaded.
    ASSERT_EQ(pack.Actions.size(), 2u);
    EXPECT_TRUE(pack.HasSeveralMaps && pack.HasInstallActions);
    EXPECT_EQ(pack.Actions[0].Folder, u"Maps\\Downloaded\\x\\");
}

TEST_F(WebPages, LoadInstalledFilesByFileUrl)
{
    std::filesystem::create_directories(Files.Disk.Host / "zip/resources");
    Files.Disk.Write("zip/page.xml", "<drovalink/>");
    Files.Disk.Write("user/Media/Drovalinks/resources/page.xml", "<drovalink/>");
    Files.Disk.Write("user/Media/Drovalinks/loadscreens/LoadScreen1.xml", "<drovalink/>");
    Files.Disk.Write("user/Media/Drovalinks/resources/a.png", "picture");
    // A file that is no zip must not stop the installation of the good pack beside it.
    Files.Disk.Write("user/PacksCache/Drovalinks_Bad.zip", "no zip");
    // Changes into the folder first, so that the zip holds page.xml without a path. The part of
    // its name after Drovalinks_ becomes the folder in which the game finds the page.
    const std::string zip =
        "cd '" + (Files.Disk.Host / "zip").string() + "' && zip -q ../user/PacksCache/Drovalinks_Cars.zip page.xml";
    ASSERT_EQ(std::system(zip.c_str()), 0);
    CLogCapture log;
    // Installing twice must not add the pack a second time, as the count of one below shows.
    for (int i = 0; i < 2; ++i) Web->InstallDrovalinkResourcePacks(true);
    EXPECT_TRUE(Files->GetUserFolder()->GetFidByPath(u"Media\\Drovalinks\\Cars\\page.xml"));
    EXPECT_EQ(Packs.PackDescs.size(), 1u);
    EXPECT_TRUE(Open("file://Media/Drovalinks/resources/page.xml").Resource);
    // Found at once, without running a routine, and although the address is written in another
    // case than the file.
    EXPECT_TRUE(Web->FindResourceByUrl("file://Media/Drovalinks/loadscreens/loadscreen1.xml")->Content.Document);
    CSystemData picture;
    picture.SetUrl("file://Media/Drovalinks/resources/a.png");
    // A picture that is installed already is read from the disk, so pages need not wait for it.
    EXPECT_FALSE(picture.NeedsDownload());

    // pages from the web can include what lies in packs and in the folders for pages, but no other files of the player
    Files.Disk.Write("user/Media/Drovalinks/Mine/page.xml", "<drovalink/>");
    CScriptedWebServer proxy([](const std::string& request) {
        // Cuts the path out of the proxied request: .example/ has nine characters, and the path
        // ends at the next space. A request for /Cars gets a page that includes page.xml from the
        // Cars folder.
        const size_t folder = request.find(".example/") + 9;
        return WebAnswer("200 OK", "<drovalink><include url='file://Media/Drovalinks/" +
                                       request.substr(folder, request.find(' ', folder) - folder) +
                                       "/page.xml'/></drovalink>");
    });
    setenv("http_proxy", proxy.GetUrl().c_str(), true);
    EXPECT_TRUE(Open("http://shop.example/Cars").Resource);
    EXPECT_TRUE(Open("http://shop.example/resources").Resource);
    // Mine is an ordinary folder of the player, neither from a pack nor one of the folders for
    // pages. The next line tries to reach it by way of an allowed folder and must fail too.
    EXPECT_TRUE(Open("http://evil.example/Mine").HasFailed);
    EXPECT_TRUE(Open("http://evil.example/resources/../Mine").HasFailed);
    unsetenv("http_proxy");
}
