#include "system/async_io.h"

#include "tests/temporary_folder.h"

#include <gtest/gtest.h>

using AsyncIOData = CSystemFile::AsyncIOData;

static AsyncIOData::EStatus Finish(const std::unique_ptr<AsyncIOData>& request)
{
    for (int i = 0; i < 5000 && request->Status == AsyncIOData::Pending; ++i) SleepAlertable(1);
    return request->Status;
}

TEST(AsyncIO, OwnsItsData)
{
    const CTemporaryFolder folder;
    const std::string content(100000, 'x');
    CSystemFile file(folder.Path + u"a", CSystemFile::Appends);
    auto data = std::make_unique<std::string>(content);
    const auto written = file.StartAsyncWrite(data->data(), u32(data->size()), 3);
    data.reset();
    EXPECT_EQ(Finish(written), AsyncIOData::Done);
    EXPECT_TRUE(file.Close());
    EXPECT_EQ(folder.Read("a"), std::string(3, '\0') + content);

    file.Open(folder.Path + u"a", CSystemFile::Reads);
    std::string read(10, '-');
    file.StartAsyncRead(std::string(50000, ' ').data(), 50000, 0); // dropped at once, with its memory
    const auto whole = file.StartAsyncRead(read.data(), 5, 0), cut = file.StartAsyncRead(&read[5], 5, 100000);
    EXPECT_EQ(read, "----------");
    EXPECT_EQ(Finish(whole), AsyncIOData::Done);
    EXPECT_EQ(Finish(cut), AsyncIOData::Failed);
    EXPECT_EQ(read, std::string(3, '\0') + "xxxxx--");
}

TEST(AsyncIO, ChangesOnlyWhilePumpedAndEndsWithItsFile)
{
    const CTemporaryFolder folder;
    CSystemFile file(folder.Path + u"a", CSystemFile::Appends);
    const auto first = file.StartAsyncWrite("1", 1, 0), second = file.StartAsyncWrite("2", 1, 1);
    file.Close();
    EXPECT_EQ(first->Status, AsyncIOData::Pending);
    PumpAsyncIOCompletions();
    EXPECT_EQ(first->Status, AsyncIOData::Cancelled);
    EXPECT_EQ(second->Status, AsyncIOData::Cancelled);
    EXPECT_EQ(file.StartAsyncWrite("3", 1, 0), nullptr);
}
