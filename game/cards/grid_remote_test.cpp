/*
 * Runs a card grid in its remote mode against a list whose answers the tests give by hand. A page
 * turn asks the pool's buffer for a range, the buffer asks `CSource` for a request, and `Answer`
 * or `Fail` ends that request later. In between, the tests look at the cells, the buttons and the
 * page counter of the grid.
 */
#include "game/online/master_server_request.h"
#include "game/online/remote_buffer_pool.h"
#include "tests/cards.h"

namespace {

// A grid that shows a list of the master server. The answers come when the test calls `Answer` or `Fail`.
struct RemoteCardGrids : PagedCardGrids {
    RemoteCardGrids()
    {
        Kind->Default_CacheDuration = 0xFFFFFFFF;
        Grid->SetDataMode(CGameControlGrid::kRemoteItems);
        Grid->SetRemotePool(Pool.Get());
        Grid->SetRemoteParams({ { "t", "rows" } });
    }
    struct CSource : CMwNod {
        void OnGetPage(SGameRemotePageRequest& page)
        {
            // With `IsOut` no request is made, so there is nothing to wait for. `Last` holds the
            // newest request alone; a test that needs an older one must keep it itself.
            if (!IsOut) page.Request = Last = new CGameMasterServerRequest;
        }
        CMwNodRef<CGameMasterServerRequest> Last;
        bool IsOut = false;
    };
    CGameRemoteBuffer& Buffer() { return *Pool->GetBuffer(Grid->GetRemoteParams()); }
    CGameRemoteBuffer::FItems Items(u32 first, u32 last) const
    {
        CGameRemoteBuffer::FItems items;
        for (u32 i = first; i <= std::min(last, 44u); ++i) items.emplace_back(Rows[i].Get());
        return items;
    }
    void Answer(u32 first, u32 last)
    {
        Buffer().TotalCount = 45;
        // The items must come before the end of the request: `OnRemotePageCompleted` takes a page
        // that is still awaited then for failed or empty.
        Buffer().OnDataReceived(first, last, Items(first, last));
        Source->Last->NotifyEnded();
    }
    void Fail()
    {
        Source->Last->ErrorCode = 7;
        Source->Last->NotifyEnded();
    }

    const CMwNodRef<CSource> Source = new CSource;
    const CMwNodRef<CGameRemoteBufferDataInfo> Kind =
        new CGameRemoteBufferDataInfo("Rows", { *Source, &CSource::OnGetPage }, { "t" });
    const CMwNodRef<CGameRemoteBufferPool> Pool = new CGameRemoteBufferPool(Kind);
};

} // namespace

TEST_F(RemoteCardGrids, ShowAPageWhenItHasCome)
{
    // One request brings 20 items and a grid page has ten cells, so pages 0 and 1 come together
    // and page 2 needs a request of its own.
    Kind->Default_PerPageCount = 20;
    Grid->SetRemoteParams({ { "t", "other" } });
    Grid->SetCurrentPage(0, true);
    EXPECT_EQ(Shown(), "..........");
    Answer(0, 19);
    EXPECT_EQ(Shown(), "0 1 2 3 4 5 6 7 8 9 ");
    EXPECT_EQ(Counter(), u"1/5");
    EXPECT_EQ(Member<CFastString>(*Grid, "Remote_SpecificOverTotalCount"), "45");
    Press("ButtonNextPage");
    EXPECT_EQ(Shown(), "10 11 12 13 14 15 16 17 18 19 ") << "it came with the first one";
    Press("ButtonNextPage");
    EXPECT_EQ(Buttons(), "");
    EXPECT_EQ(Counter(), u"2/5");
    Answer(20, 39);
    EXPECT_EQ(Shown(), "20 21 22 23 24 25 26 27 28 29 ");
    EXPECT_EQ(Buttons(), "|<<<>>>!");

    Grid->UseCustomSelection = false;
    Grid->UpdateFromDatas();
    Frame();
    Pick(2);
    EXPECT_EQ(Grid->GetSelectedIndex(), 22u);
    EXPECT_EQ(SelectedCells(), std::vector<u32>{ 2 });
    Rows[22]->Nat1 = 122;
    Buffer().OnDataReceived(20, 39, Items(20, 39));
    EXPECT_EQ(Shown(), "20 21 122 23 24 25 26 27 28 29 ");
    EXPECT_EQ(SelectedCells(), std::vector<u32>{ 2 });
    EXPECT_EQ(Grid->GetFocusedItemIndex(), 22u) << "the grid stays at its place";
}

TEST_F(RemoteCardGrids, ShowTheLastPageIfThePageNumberIsTooLarge)
{
    // Page 7 would hold items 70 to 79, which the range 0 to 99 touches, so the grid takes the
    // answer. With 45 items the last page is 4, and five of its cells stay empty.
    Grid->SetCurrentPage(7, true);
    Answer(0, 99);
    EXPECT_EQ(Shown(), "40 41 42 43 44 .....");
    EXPECT_EQ(Counter(), u"5/5");
}

TEST_F(RemoteCardGrids, KeepTheirPageWhenARequestFails)
{
    Grid->SetCurrentPage(0, true);
    Answer(0, 99);
    // Items that are old at once make the next page turn ask again, though the answer covered that
    // page too.
    Kind->Default_CacheDuration = 0;
    Grid->SetRemoteParams({ { "t", "old at once" } });
    Grid->SetCurrentPage(0, true);
    Answer(0, 99);
    for (const bool isOut : { false, true }) {
        Source->IsOut = isOut;
        Grid->OnNextPage();
        if (!isOut) {
            EXPECT_EQ(Buttons(), "");
            Fail();
        }
        EXPECT_EQ(Buttons(), ">>>!");
        EXPECT_EQ(Shown(), "0 1 2 3 4 5 6 7 8 9 ");
    }
    Source->IsOut = false;
    Grid->OnNextPage();
    Grid->ClearRemotePool();
    EXPECT_EQ(Buttons(), ">>>!") << "nobody brings it";
}

TEST_F(RemoteCardGrids, StillAwaitTheirPageWhenAnotherOneFails)
{
    Kind->Default_PerPageCount = 10;
    Grid->SetRemoteParams({ { "t", "ten at once" } });
    Grid->SetCurrentPage(1, true);
    // The second page turn replaces `Last`, so the first request is kept here. Its error must not
    // end the wait: the range 20 to 29 is still pending, and `OnRemotePageCompleted` returns
    // before it looks at the error.
    const CMwNodRef<CGameMasterServerRequest> former = Source->Last;
    Grid->SetCurrentPage(2, true);
    former->ErrorCode = 7;
    former->NotifyEnded();
    Answer(20, 29);
    EXPECT_EQ(Shown(), "20 21 22 23 24 25 26 27 28 29 ");
}

TEST_F(RemoteCardGrids, IgnoreLateAnswersWhenShowingLocalItems)
{
    Grid->SetCurrentPage(0, true);
    Answer(0, 99);
    Grid->OnNextPage();
    Grid->SetDataMode(CGameControlGrid::kLocalItems);
    Grid->AddNodsToDisplay(GetFirstRows(25), true);
    EXPECT_EQ(Counter(), u"1/3");
    Answer(0, 99); // this answer comes too late, because the grid shows local rows by now
    Grid->OnNextPage();
    EXPECT_EQ(Shown(), "10 11 12 13 14 15 16 17 18 19 ");

    Grid->SetDataMode(CGameControlGrid::kRemoteItems);
    Grid->SetCurrentPage(0, true);
    Root->RemoveControl(*Grid);
    // The grid has left its frame but is still a user of the buffer, so its handlers run here and
    // must cope without a parent.
    Buffer().OnDataReceived(0, 0, {});
}
