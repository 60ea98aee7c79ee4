/*
 * Checks the stored form of online messages, the parameters that searches send, and the paged
 * lists that several screens share. In the list tests SRecordingSource takes the place of the
 * master server: it notes each page asked for and hands out a request that ends only when the test
 * says so. SScreen registers as a user of a buffer and logs its callbacks as text. A test
 * therefore runs in a fixed order: watch a buffer, ask for a range, deliver items, end the
 * request, then compare the logs.
 */
#include "core/commands/cmd_buffer_core.h"
#include "game/online/master_server_request.h"
#include "game/online/online_message.h"
#include "game/online/remote_buffer_pool.h"
#include "game/online/search_request.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "tests/fixtures.h"
#include "tests/members.h"

#include <gtest/gtest.h>

TEST(OnlineMessage, KeepsItsFileFormat)
{
    // The 32 zero bytes are four empty texts with a length of 4 bytes each, 4 bytes each for
    // donation and flag, and 8 for the date.
    const std::string nothing = "00 80 02 03" + std::string(32 * 2, '0') + "01 DE CA FA";
    CGameNetOnlineMessage message;
    EXPECT_EQ(ToHex(Save(message)), ToHex(Hex(nothing)));
    // Numbers are little-endian, and a text follows its length in bytes. The subject has 5 bytes:
    // a UTF-8 byte order mark of three, which must not show up in the value, and two for the
    // letter. The year is DC 07, which is 0x07DC or 2012.
    ASSERT_TRUE(Load(message, R"(
        00 80 02 03  00 00 00 00  03 00 00 00 62 6F 62     // to nobody, from bob
        05 00 00 00 EF BB BF C3 A9  00 00 00 00            // subject, text
        07 00 00 00  01 00 00 00  DC 07 CC 01 2A 02 03 04  // donation, flag, date
        01 DE CA FA)"));
    EXPECT_EQ(Member<CFastString>(message, "SenderLogin"), "bob");
    EXPECT_EQ(Member<CFastStringInt>(message, "Subject"), u"é");
    EXPECT_EQ(Member<u32>(message, "Donation"), 7u);
    EXPECT_TRUE(message.UnusedFlag);
    EXPECT_EQ(message.Date.Year, 2012u);
}

TEST(OnlineMessage, IsSavedInTheInboxOfTheProfile)
{
    const CMwNodRef<CGamePlayerProfile> profile(new CGamePlayerProfile);
    const CMwNodRef<CGameNetOnlineMessage> message(new CGameNetOnlineMessage);
    message->Message = u"Well driven";
    profile->EnsureAccountSettings().InboxMessages.push_back(message);
    // The message is read into a new profile, so it can only come from the saved bytes.
    const auto read = LoadFile<CGamePlayerProfile>(SaveFile(*profile));
    ASSERT_TRUE(read);
    const auto& inbox = read->EnsureAccountSettings().InboxMessages;
    ASSERT_EQ(inbox.size(), 1u);
    EXPECT_EQ(Member<CFastStringInt>(*inbox[0].Nod(), "Message"), u"Well driven");
}

static std::string ToText(const CGameMasterServerRequestParams& params)
{
    // Keeps the order of the parameters and puts a space after each, which is why the expected
    // texts end with one.
    std::string text;
    for (const auto& [name, value] : params) text += name + '=' + value.Text + ' ';
    return text;
}

TEST(SearchRequests, SendTheirFiltersAsParameters)
{
    CGameMasterServerRequestParams params;
    CGameNetSearchRequest_Servers().FillParams(params);
    // Filters left at their defaults are sent too, and the real number has four decimals.
    EXPECT_EQ(ToText(params), "t=2 p=-1 c=0 f= r=0.0000 z=0 y=0 w=All ");
    CGameNetSearchRequest_Players players;
    players.FilterText = u"Ré";
    players.GameMode = 4;
    players.Nfo = true;
    // Starts afresh, because "z" and "y" of the server search could otherwise remain among the
    // parameters.
    params = {};
    players.FillParams(params);
    EXPECT_EQ(ToText(params), "t=6 p=-1 c=0 f=R\xC3\xA9 r=0.0000 nfo=1 x=4 w=All ");

    params.Set("x", 5); // a known parameter keeps its place
    params.Set("", 1);
    // The slash makes this name unusable, so the parameter must be missing from the text below.
    params.Set("a/b", 1);
    params.Remove("nfo");
    EXPECT_EQ(ToText(params), "t=6 p=-1 c=0 f=R\xC3\xA9 r=0.0000 x=5 w=All ");
}

namespace {

// Notes which pages are requested, and does not answer by itself.
struct SRecordingSource : CMwNod {
    // Both parameters must be present, as their texts are dereferenced unchecked. An entry such as
    // "2/100" means page 2 with 100 items per page. When IsOut is set, the page is noted but gets
    // no request, which makes GetRange return Failed.
    void OnGetPage(SGameRemotePageRequest& page)
    {
        Asked.push_back(*page.Params.GetText("p") + '/' + *page.Params.GetText("c"));
        if (IsOut) return;
        page.Request = new CGameMasterServerRequest;
        Requests.push_back(page.Request);
    }
    void Fail(size_t request)
    {
        // The error has to be set before NotifyEnded, since the callbacks that it runs report it.
        Requests[request]->ErrorCode = 7;
        Requests[request]->ErrorMessage = u"Too late";
        Requests[request]->NotifyEnded();
    }

    bool IsOut = false;
    std::vector<std::string> Asked;
    std::vector<CMwNodRef<CGameMasterServerRequest>> Requests;
};

struct SScreen : CMwNod {
    // Interested only in ranges that contain the item Seen. This answer decides whether OnUpdated
    // follows.
    void OnAskInterest(u32 first, u32 last, bool& isInterested) { isInterested = first <= Seen && Seen <= last; }
    void OnUpdated(u32 first, u32 last)
    {
        Log += "updated " + std::to_string(first) + '-' + std::to_string(last) + ' ';
    }
    void OnCompleted(s32 error, const CFastStringInt& text, bool isMorePending)
    {
        // Error number and text stand together, and "+" marks that more is pending: error 7 gives
        // "completed 7Too late+ ".
        Log += "completed " + std::to_string(error) + ToUtf8(text) + (isMorePending ? "+ " : " ");
        // Leaves from inside the callback, so the buffer has to cope with a user list that changes
        // while it is telling its users.
        if (Buffer && LeavesWhenTold) Buffer->UnregisterUser(User);
        // Comes last, because it can destroy the very buffer that is calling, and Buffer is then
        // no longer usable.
        if (Pool) Pool->DeleteAllBuffers();
    }
    void Watch(CGameRemoteBuffer& buffer)
    {
        Buffer = &buffer;
        User = buffer.RegisterUser(
            { { *this, &SScreen::OnAskInterest }, { *this, &SScreen::OnUpdated }, { *this, &SScreen::OnCompleted } });
    }

    u32 Seen = 0, User = 0;
    bool LeavesWhenTold = false;
    std::string Log;
    // A link does not keep the buffer alive, and turns empty when the buffer is destroyed.
    CMwNodLink<CGameRemoteBuffer> Buffer;
    CGameRemoteBufferPool* Pool = nullptr;
};

class RemoteBuffers : public testing::Test {
protected:
    using enum CGameRemoteBuffer::EStatus;

    RemoteBuffers()
    {
        Core->IsEnabled = true;
        CGameNetSearchRequest_Servers().FillParams(Params);
    }
    static CGameRemoteBuffer::FItems MakeItems(size_t count)
    {
        CGameRemoteBuffer::FItems items(count);
        // Each item is a node of its own, so comparing lists also checks which items came and in
        // what order.
        for (auto& item : items) item = new CMwNod;
        return items;
    }

    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    // Members are built in the order of declaration: Kind needs Source for its callback, and Pool
    // needs Kind.
    SRecordingSource Source;
    const CMwNodRef<CGameRemoteBufferDataInfo> Kind =
        new CGameRemoteBufferDataInfoSearchs({ Source, &SRecordingSource::OnGetPage });
    CGameRemoteBufferPool Pool{ Kind };
    CGameMasterServerRequestParams Params;
    CGameRemoteBuffer::FItems Items;
};

} // namespace

TEST_F(RemoteBuffers, TwoScreensShareAPage)
{
    CGameRemoteBuffer& buffer = *Pool.GetBuffer(Params);
    // "r" is not among the key names of searches, while "y" is. The second change therefore leads
    // to a key that has no buffer yet.
    Params.Set("r", 3.f);
    ASSERT_EQ(Pool.FindBuffer(Params), &buffer) << "the level makes no other list";
    Params.Set("y", true);
    ASSERT_EQ(Pool.FindBuffer(Params), nullptr);

    SScreen first, second;
    first.Watch(buffer);
    second.Watch(buffer);
    // Outside the 20 items that will arrive, so this screen hears of the completion but not of the
    // update.
    second.Seen = 30;
    EXPECT_EQ(buffer.GetRange(first.User, 0, 9, &Items), Pending);
    EXPECT_EQ(buffer.GetRange(second.User, 0, 9, &Items), Pending);
    EXPECT_EQ(buffer.GetRange(second.User, 0, 9, &Items), Pending);
    // Three calls by two users lead to a single request.
    EXPECT_EQ(Source.Asked, std::vector<std::string>{ "0/100" });

    const auto items = MakeItems(20);
    buffer.OnDataReceived(0, 19, items);
    Source.Requests[0]->NotifyEnded();
    EXPECT_EQ(first.Log, "updated 0-19 completed 0 ");
    EXPECT_EQ(second.Log, "completed 0 ");
    // The page ended after 20 items, so the range 15 to 99 is cut to the last five, 15 to 19.
    EXPECT_EQ(buffer.GetRange(first.User, 15, 99, &Items), Ready);
    EXPECT_EQ(Items, CGameRemoteBuffer::FItems(items.begin() + 15, items.end()));
}

TEST_F(RemoteBuffers, FailedPageIsRequestedAgainAtOnce)
{
    CGameRemoteBuffer& buffer = *Pool.GetBuffer(Params);
    SScreen first, second;
    first.Watch(buffer);
    second.Watch(buffer);
    second.LeavesWhenTold = true;
    // Item 200 lies on page 200 / 100 = 2. Request 0 is therefore for page 2, and request 1 for
    // page 0.
    for (const u32 item : { 200, 0 }) // page 2 is asked for first, so that it lies before page 0 in memory
        for (const u32 user : { first.User, second.User }) buffer.GetRange(user, item, item, &Items);
    buffer.OnDataReceived(200, 249, MakeItems(50));
    Source.Fail(1);
    // The "+" stands for page 2, whose items have come but whose request has not ended.
    EXPECT_EQ(first.Log, "completed 7Too late+ ");
    EXPECT_EQ(second.Log, "completed 7Too late+ ");
    // The failure must not count as a fresh page: the next call asks again without waiting for the
    // cache duration.
    EXPECT_EQ(buffer.GetRange(first.User, 0, 9, &Items), Pending);
    EXPECT_EQ(Source.Asked, (std::vector<std::string>{ "2/100", "0/100", "0/100" }));
    // Completes page 2 without its request ending. Page 0 is pending again by now, hence the "+",
    // and the second screen has left and hears nothing.
    buffer.CompletePagesInRange(200, 299);
    EXPECT_EQ(first.Log, "completed 7Too late+ completed 0+ ");
    EXPECT_EQ(second.Log, "completed 7Too late+ ");
    Source.IsOut = true;
    EXPECT_EQ(buffer.GetRange(first.User, 500, 500, &Items), Failed);
    // Page 1 was never requested, so only items 200 to 249 of this range exist.
    EXPECT_TRUE(buffer.GetItems(150, 299, &Items));
    EXPECT_EQ(Items.size(), 50u);
}

TEST_F(RemoteBuffers, OldPagesStayReadable)
{
    // Must come before GetBuffer, which passes the duration to the buffer when it creates it.
    WriteMember<u32>(*Kind, "RefreshServersDuration", 0); // lists get old at once, and have to be requested again
    CGameRemoteBuffer& buffer = *Pool.GetBuffer(Params);
    SScreen screen;
    screen.Watch(buffer);
    buffer.GetRange(screen.User, 0, 0, &Items);
    buffer.OnDataReceived(0, 0, MakeItems(1));
    Source.Requests[0]->NotifyEnded();
    // The page is out of date at once, so a second request goes out, while GetItems still returns
    // the old item.
    EXPECT_EQ(buffer.GetRange(screen.User, 0, 0, &Items), Pending);
    EXPECT_TRUE(buffer.GetItems(0, 0, &Items));
    EXPECT_EQ(Source.Asked.size(), 2u);
}

TEST_F(RemoteBuffers, CanBeDeletedDuringTheirCallbacks)
{
    {
        SScreen gone; // this screen is destroyed before the page comes that it has requested
        gone.Watch(*Pool.GetBuffer(Params));
        gone.Buffer->GetRange(gone.User, 0, 0, &Items);
    }
    SScreen screen;
    screen.Watch(*Pool.GetBuffer(Params));
    screen.Pool = &Pool;
    // Joins the request that the destroyed screen has left pending, so the next line makes request
    // 1, not 2.
    screen.Buffer->GetRange(screen.User, 0, 0, &Items);
    screen.Buffer->GetRange(screen.User, 100, 100, &Items);
    // Ends the page that both screens asked for. The callback of the remaining one deletes all
    // buffers while the failure is being reported.
    Source.Fail(0);
    EXPECT_EQ(screen.Log, "completed 7Too late+ ");
    EXPECT_FALSE(screen.Buffer);
    EXPECT_FALSE(Source.Requests[1]->OnFailed) << "nobody is left to be told";

    SGameRemoteBufferReader reader;
    reader.Attach(Pool.GetBuffer(Params));
    EXPECT_TRUE(reader.Request(3));
    // The pool has made a new buffer for the reader, whose page is the third request.
    Source.Fail(2);
    EXPECT_EQ(reader.ErrorText, u"Too late");
}

TEST_F(RemoteBuffers, EachKindHasItsPageSizeAndCacheDuration)
{
    CGameRemoteBufferDataInfoFinds finds;
    CGameRemoteBufferDataInfoRankings rankings;
    const struct {
        // A reference, so the kinds must outlive the table.
        const CGameRemoteBufferDataInfo& Kind;
        CGameMasterServerRequestParams Params;
        u32 Duration, Count;
    } cases[] = {
        { *Kind, { { "t", 2 }, { "z", 1 } }, 30000, 100 },
        { *Kind, {}, 30000, 100 },
        { finds, { { "t", "s" } }, 15000, 30 },
        { rankings, { { "t", 0 } }, 1800000, 12 },
        { rankings, { { "t", 1 } }, 1800000, 50 },
        { rankings, { { "t", 4 } }, 1800000, 10 },
        { rankings, { { "t", 5 } }, 1800000, 100 },
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.Kind.GetKey(each.Params));
        EXPECT_EQ(each.Kind.GetCacheDuration(each.Params), each.Duration);
        EXPECT_EQ(each.Kind.GetPerPageCount(each.Params), each.Count);
    }
    // "oo" tells searches for players apart, but is ignored for servers.
    EXPECT_NE(finds.GetKey({ { "t", "p" }, { "oo", 1 } }), finds.GetKey({ { "t", "p" } }));
    EXPECT_EQ(finds.GetKey({ { "t", "s" }, { "oo", 1 } }), finds.GetKey({ { "t", "s" } }));
    // This kind has no key names, so the key is empty and no buffer is made.
    EXPECT_EQ(CGameRemoteBufferPool(new CGameRemoteBufferDataInfo("PlayersInGroup")).GetBuffer(Params), nullptr);
}
