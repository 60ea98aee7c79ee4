/*
 * Feeds links to an application's link handler and compares what the handler then asks of the
 * application with an expected text. CSentApp overrides the application's callbacks so that they
 * write their arguments into Calls. The tests step the handler by hand: a link is handed over, and
 * a later Update carries it out, provided that StartCmdLineUrlProcessing or Start was called
 * before. The second test looks at the waiting link itself, in the member CmdLineUrlMptp.
 */
#include "game/application/links.h"

#include "control/label.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "tests/fixtures.h"
#include "tests/members.h"

#include <gtest/gtest.h>

namespace {

// An application that notes what links ask of it.
class CSentApp : public CGameCtnApp {
public:
    bool ProcessLink(const SUrlLinkInfo& link) override { return Note("open " + ToUtf8(link.Url)), true; }
    void OnLinkJoinServer(const SGameServerRequest& to) override
    {
        // The role is written as a number: in the cases below, join links give 1, spectate links 2
        // and referee links 3.
        Note(Format("join %s '%s' lan %d mode %u ", to.Server.c_str(), to.Password.c_str(), to.IsLan, u32(to.Role)) +
             to.Title.GetText() + (to.SkipsRoleQuestion ? " quick" : ""));
    }
    void OnLinkAddBuddy(const CFastString& login) override { Note("buddy " + login); }
    void OnLinkInviteBuddy(const CFastString& login) override { Note("invite " + login); }
    void OnLinkMailTo(const CFastString& login) override { Note("mail " + login); }
    void OnLinkAddFavourite(const CFastString& server) override { Note("favourite " + server); }
    void OnLinkScore(const CFastString& text, CMwId id) override { Note("score " + text + ' ' + id.GetText()); }
    void OnLinkOpponent(const CFastString& text, CMwId id) override { Note("opponent " + text + ' ' + id.GetText()); }

    // Nothing separates two notes, so a call that was not expected shows up as a longer text.
    void Note(const CFastString& text) { Calls += text; }
    CFastString Calls;
};

} // namespace

TEST(Links, RunTheCommandsThatTheyName)
{
    const struct {
        const char *Link, *Calls;
    } cases[] = {
        { "DROVASPHERE://#join=10.0.0.5:pw:2350@Rolf", "join 10.0.0.5:2350 'pw' lan 1 mode 1 Rolf" },
        { "drovasphere://#join=10.0.0.5::0", "join 10.0.0.5 '' lan 0 mode 1 Unassigned" },
        { "#spectate=ann::yes", "join ann '' lan 1 mode 2 Unassigned" },
        { "#qjoin=ann:pw@#7", "join ann 'pw' lan 0 mode 1 #7 quick" },
        { "#qspectate=ann", "join ann '' lan 0 mode 2 Unassigned quick" },
        { "#joinasreferee=ann::no", "join ann '' lan 0 mode 3 Unassigned" },
        { "drovasphere://#join=x", "" },
        { "drovasphere:///#addbuddy=bob", "buddy bob" },
        { "#INVITEBUDDY=mum@home.org", "invite mum@home.org" },
        { "#mailto=bob", "mail bob" },
        { "#addfavourite=a", "favourite a" },
        { "#addfavorite=a", "favourite a" },
        { "#score=", "" },
        { "#score=7@bob", "score 7 bob" },
        { "#opponent=", "opponent  Unassigned" },
        { "#unknown=1", "" },
        { "http://drovasphere/#addbuddy=bob", "" },
        { "drovasphere://", "" },
        { "drovasphere:///", "" },
    };
    for (const auto& [link, calls] : cases) {
        // Each case gets its own application, so Calls starts empty.
        const CMwNodRef<CSentApp> app = new CSentApp;
        app->LinkHandler->StartCmdLineUrlProcessing();
        // The result is true even for links that then do nothing, such as "#unknown=1".
        EXPECT_TRUE(app->LinkHandler->SetCmdLineUrl(link));
        app->LinkHandler->Update();
        EXPECT_EQ(app->Calls, calls) << link;
    }
}

TEST(Links, FromOutsideWaitUntilTheProgramHasStarted)
{
    const CMwNodRef<CSentApp> app = new CSentApp;
    WriteMember(*app, "CmdLineUrlMptp", CFastString("drovasphere://pages/news"));
    // The link that waits already is not replaced: the check after Update still finds the first
    // one, with http as its scheme.
    EXPECT_FALSE(app->LinkHandler->SetCmdLineUrl("#addbuddy=bob"));
    app->LinkHandler->Update();
    EXPECT_EQ(Member<CFastString>(*app, "CmdLineUrlMptp"), "http://pages/news") << "the program has not started yet";
    app->LinkHandler->StartCmdLineUrlProcessing();
    app->LinkHandler->Update();
    // Once processing has started, Update takes the waiting link out of the member.
    EXPECT_EQ(Member<CFastString>(*app, "CmdLineUrlMptp"), "");
    EXPECT_TRUE(app->LinkHandler->SetCmdLineUrl("drovasphere://:file://x"));
    EXPECT_EQ(Member<CFastString>(*app, "CmdLineUrlMptp"), "file://x");
}

TEST(Links, AreFollowedAfterTheirLabelIsDeleted)
{
    const CMwNodRef<CSentApp> app = new CSentApp;
    app->LinkHandler->Start();
    for (const char16_t* url : { u"maps", u"skins" }) {
        CMwNodRef<CControlLabel> text = new CControlLabel;
        CControlUrlLinks::s_UrlLinkOpenHook({ url, CGameLinkHandler::Action, text.Get() });
        // Gives up the test's reference to the label before Update, so the handler must follow the
        // link without it.
        text = nullptr;
        app->LinkHandler->Update();
    }
    EXPECT_EQ(app->Calls, "open mapsopen skins");
    app->LinkHandler->StartCmdLineUrlProcessing();
    app->LinkHandler->OpenLink(u"DrovaSphere://#addbuddy=bob", CGameLinkHandler::Address);
    app->LinkHandler->Update();
    // Calls still begins with the notes of the two links above, hence the look at its end only.
    EXPECT_TRUE(app->Calls.ends_with("buddy bob"));
}
