/*
 * Tests asynchronous operations on real files in a temporary folder: copied data, short reads,
 * cancelling by Close and by destruction, and completion through the engine's frames. Since Status
 * changes only when the engine's thread pumps, the tests can check the state before a pump as well
 * as after it.
 */
#include "system/async_io.h"

#include "core/commands/cmd_buffer_core.h"
#include "system/engine.h"
#include "tests/fixtures.h"
#include "tests/temporary_folder.h"

#include <gtest/gtest.h>

#include <thread>

using AsyncIOData = CSystemFile::AsyncIOData;

// Gives up after 5000 rounds of at least 1 ms and then returns Pending, so a lost operation makes
// the test fail instead of hang.
static AsyncIOData::EStatus Finish(const std::unique_ptr<AsyncIOData>& request)
{
    for (int i = 0; i < 5000 && request->Status == AsyncIOData::Pending; ++i) SleepAlertable(1);
    return request->Status;
}

TEST(AsyncIO, WritesCopyTheirDataAndDroppedReadsAreSafe)
{
    const CTemporaryFolder folder;
    const std::string content(100000, 'x');
    CSystemFile file(folder.Path + u"a", CSystemFile::Appends);
    auto data = std::make_unique<std::string>(content);
    // The write begins at offset 3 of an empty file, so three zero bytes come before the content.
    const auto written = file.StartAsyncWrite(data->data(), u32(data->size()), 3);
    data.reset();
    EXPECT_EQ(Finish(written), AsyncIOData::Done);
    EXPECT_TRUE(file.Close());
    EXPECT_EQ(folder.Read("a"), std::string(3, '\0') + content);

    file.Open(folder.Path + u"a", CSystemFile::Reads);
    std::string read(10, '-');
    // this read is dropped at once, together with the memory that it reads into
    file.StartAsyncRead(std::string(50000, ' ').data(), 50000, 0);
    // The file has 100003 bytes, so the read of 5 bytes at 100000 gets only 3 and must end as
    // Failed.
    const auto whole = file.StartAsyncRead(read.data(), 5, 0), cut = file.StartAsyncRead(&read[5], 5, 100000);
    // Nothing was pumped yet, so the buffer is untouched even if the thread has already read the
    // bytes.
    EXPECT_EQ(read, "----------");
    EXPECT_EQ(Finish(whole), AsyncIOData::Done);
    EXPECT_EQ(Finish(cut), AsyncIOData::Failed);
    EXPECT_EQ(read, std::string(3, '\0') + "xxxxx--");
}

TEST(AsyncIO, ClosingAFileCancelsRequestsAtTheNextPump)
{
    const CTemporaryFolder folder;
    CSystemFile file(folder.Path + u"a", CSystemFile::Appends);
    const auto first = file.StartAsyncWrite("1", 1, 0), second = file.StartAsyncWrite("2", 1, 1);
    file.Close();
    EXPECT_EQ(first->Status, AsyncIOData::Pending);
    PumpAsyncIOCompletions();
    // This holds even if the thread had written the byte before Close, because no pump came in
    // between.
    EXPECT_EQ(first->Status, AsyncIOData::Cancelled);
    EXPECT_EQ(second->Status, AsyncIOData::Cancelled);
    EXPECT_EQ(file.StartAsyncWrite("3", 1, 0), nullptr);
}

TEST(AsyncIO, DestroyingAFileCancelsItsPendingRequests)
{
    const CTemporaryFolder folder;
    const std::string content(1000000, 'x');
    auto file = std::make_unique<CSystemFile>(folder.Path + u"a", CSystemFile::Appends);
    std::vector<std::unique_ptr<AsyncIOData>> requests;
    for (u32 i = 0; i < 10; ++i)
        requests.push_back(file->StartAsyncWrite(content.data(), u32(content.size()), i * u32(content.size())));
    file.reset();
    PumpAsyncIOCompletions();
    EXPECT_EQ(requests.back()->Status, AsyncIOData::Cancelled);
}

TEST(AsyncIO, FramesCompleteRequestsAndReportReads)
{
    const CTemporaryFolder folder;
    folder.Write("a", "text");
    const auto core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    CSystemEngine engine;
    engine.OnRegistered();
    core->Frame();
    CSystemFile file(folder.Path + u"a", CSystemFile::Reads);
    std::string read(4, '-');
    const auto request = file.StartAsyncRead(read.data(), 4, 0);
    // The flag is set by the start of a read, so one frame is enough even if the read still goes
    // on.
    core->Frame();
    EXPECT_TRUE(Member<bool>(engine, "AnalyzerHasReadDuringPreviousFrame"));
    for (int i = 0; i < 5000 && request->Status == AsyncIOData::Pending; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        core->Frame();
    }
    EXPECT_EQ(read, "text");
    EXPECT_FALSE(Member<bool>(engine, "AnalyzerHasWrittenDuringPreviousFrame"));
    engine.Shutdown();
}
