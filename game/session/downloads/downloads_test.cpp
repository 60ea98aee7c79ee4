/*
 * Runs downloads against small scripted web servers and checks the files on disk, the messages and
 * the number of requests that arrive. Waits are coroutines: Run takes one to its end, while tests
 * with several callers call Resume() themselves and let frames pass in between. Page downloads are
 * driven by calling GetFid in every frame, as a page would, with the fixed time step deciding how
 * fast the retry intervals pass. The final test needs no server and checks only how sizes are
 * written.
 */
#include "game/session/downloads/downloads.h"

#include "net/master/errors.h"
#include "system/file_operations.h"
#include "system/packed_date_time.h"
#include "system/packs/data.h"
#include "tests/web_game.h"

using FNames = std::vector<std::string>;

namespace {

// Fetch waits silently, so no dialog has to be answered, and a failure shows only in the result.
class GameDownloads : public CWebGame {
protected:
    SGameDownloadResult Fetch(CSystemFid& file, const std::string& url, const SSha256& checksum = {})
    {
        return Run(Downloads->DownloadOrUpdateFile(&file, { url, checksum }, u"Rock", 0, { .IsSilent = true }));
    }
};

} // namespace

TEST_F(GameDownloads, ReplaceAFileAsAWhole)
{
    const std::string old = "the old rock";
    // One part is 262,144 bytes, so the body of 3,000,000 bytes is more than eleven parts long.
    CNetHttpClient::s_PartSize = 1 << 18;
    std::string large(3'000'000, '\0');
    // Fills the body with bytes that vary with the position, so that a block which is missing,
    // repeated or misplaced makes the final comparison fail.
    for (size_t i = 0; i < large.size(); ++i) large[i] = char(i * 2654435761u >> 24);
    const size_t half = large.size() / 3 * 2;
    CScriptedWebServer web([&](const std::string& request) {
        std::string answer = WebAnswer("200 OK", large);
        // Drops the last 1,000,000 bytes of the body and keeps what precedes them. `half` is
        // really two thirds: 3,000,000 / 3 * 2 = 2,000,000.
        if (request.find("/cut") != request.npos) answer.resize(answer.size() - large.size() + half);
        return answer;
    });
    Files.Disk.Write("user/Packs/Rock.zip", old);
    CSystemFid& file = GetUserFile(u"Packs\\Rock.zip");

    const SGameDownloadResult cut = Fetch(file, web.GetUrl() + "/cut");
    EXPECT_FALSE(cut.IsOk);
    EXPECT_NE(cut.Error, 0);
    EXPECT_EQ(Files.Disk.Read("user/Packs/Rock.zip"), old);
    // The old file is the only entry, so the broken download has left no partial file beside it.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(Files.Disk.Host / "user/Packs"), {}), 1);

    const auto download = Downloads->CreateFileDataDownload(file, { web.GetUrl() + "/rock" }, {});
    bool isOldUntilTheEnd = true;
    FramesUntil([&] {
        // Looks at the disk in every frame until the end. The old content has to stay readable all
        // the time, not just after a failure.
        if (!download->IsFinished) isOldUntilTheEnd &= Files.Disk.Read("user/Packs/Rock.zip") == old;
        return download->IsFinished;
    });
    EXPECT_TRUE(isOldUntilTheEnd);
    EXPECT_EQ(download->ReturnedError, 0);
    EXPECT_TRUE(Files.Disk.Read("user/Packs/Rock.zip") == large);
    // The part size is static, so the small value would otherwise carry over into the tests that
    // run later.
    CNetHttpClient::s_PartSize = 4 << 20;
}

TEST_F(GameDownloads, SeveralCallersShareOneDownload)
{
    Server.Files["/rock"] = "rock";
    CSystemFid& file = GetUserFile(u"Media\\Rock.zip");
    const auto fetch = [&](bool isSilent) {
        // Tag 1500 lies in the range from 1000 to 2000 that PauseByTag gets below.
        return Downloads->DownloadOrUpdateFile(&file, { GetUrl("/rock") }, u"Rock", 1500, { .IsSilent = isSilent });
    };
    // Writes the result to `end` when the routine completes. If the outer routine is dropped
    // before that, `end` stays untouched.
    const auto begin = [](CMwRoutineOf<SGameDownloadResult> routine, SGameDownloadResult* end) -> CMwRoutine {
        *end = co_await std::move(routine);
    };
    SGameDownloadResult first, second;

    // A caller stops waiting when another task pauses the download.
    CMwRoutine one = begin(fetch(true), &first);
    ASSERT_TRUE(one.Resume());
    Downloads->PauseByTag(1000, 2000);
    // Resume() returns false once the routine is done. The waiting loop has seen IsPaused and left
    // with no error and no success.
    EXPECT_FALSE(one.Resume());
    EXPECT_FALSE(first.IsOk);
    EXPECT_EQ(first.Error, 0);
    EXPECT_FALSE(file.Exists());

    // Several callers want the same file. Meanwhile another task shows a message, and one caller gives up.
    one = begin(fetch(false), &first);
    // Both write to `second`, but `three` is dropped before it completes, so the value checked
    // below comes from `two`.
    CMwRoutine two = begin(fetch(true), &second), three = begin(fetch(true), &second);
    ASSERT_TRUE(one.Resume() && two.Resume() && three.Resume());
    EXPECT_EQ(GetMessage(), "Downloading data...\n$<Rock$> (0 Bytes)...");
    three = {};
    // This message takes the place of the progress dialog. The caller must neither fail nor take
    // that for a cancellation, and its dialog is made anew after the button is pressed.
    Dialogs->DoMessage(u"Hello", u"OK");
    EXPECT_TRUE(one.Resume());
    EXPECT_TRUE(Press("ButtonOk"));
    // The bitwise operator resumes both routines in every round. With || the second would stand
    // still as long as the first one runs.
    FramesUntil([&] { return !(int(one.Resume()) | int(two.Resume())); });
    EXPECT_TRUE(first.IsOk && second.IsOk);
    EXPECT_EQ(Files.Disk.Read("user/Media/Rock.zip"), "rock");
    EXPECT_EQ(Server.Web.TakeRequests().size(), 1u);
    // The progress dialog belongs to the routine of the first caller and has to vanish with it.
    EXPECT_FALSE(Dialogs->IsDialogShown());
}

// Other callers still get the file if the player cancels. The download also goes on while the player is asked whether
// to cancel it.
TEST_F(GameDownloads, ContinueIfOneOfSeveralCallersCancels)
{
    // The delay keeps the download running long enough for the button to be pressed before the
    // answer comes.
    CScriptedWebServer slow([](const std::string&) {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        return WebAnswer("200 OK", "rock");
    });
    for (const char* const answer : { "ButtonNo", "ButtonYes" }) {
        SCOPED_TRACE(answer);
        CSystemFid& file = GetUserFile(u"Media\\Rock.zip");
        // The second round needs a missing file again, so that its download starts from nothing.
        file.DeleteOnDisk(true);
        SGameDownloadResult ends[2];
        const auto begin = [&](bool isSilent) -> CMwRoutine {
            // The inner lambda captures nothing. A coroutine reads captures through the lambda
            // object, which here is a temporary that is gone after the call, while parameters live
            // in the coroutine itself.
            return [](CMwRoutineOf<SGameDownloadResult> routine, SGameDownloadResult* end) -> CMwRoutine {
                *end = co_await std::move(routine);
            }(Downloads->DownloadOrUpdateFile(&file, { slow.GetUrl() }, u"Rock", 0, { .IsSilent = isSilent }),
                                                                                           &ends[isSilent]);
        };
        CMwRoutine player = begin(false), other = begin(true);
        ASSERT_TRUE(player.Resume() && other.Resume());
        EXPECT_TRUE(Press("ButtonAbort"));
        ASSERT_TRUE(player.Resume());
        EXPECT_TRUE(other.Resume()) << "while the player is asked";
        EXPECT_TRUE(Press(answer));
        FramesUntil([&] { return !(int(player.Resume()) | int(other.Resume())); });
        // Index 0 is the player with the dialog and index 1 the silent caller, because `isSilent`
        // serves as the index.
        EXPECT_EQ(ends[0].IsCancelled, answer == std::string("ButtonYes"));
        EXPECT_TRUE(ends[1].IsOk);
        EXPECT_EQ(Files.Disk.Read("user/Media/Rock.zip"), "rock");
    }
}

// Some servers need a minute before they begin to answer. If nobody can cancel the wait, it ends after half a minute.
TEST_F(GameDownloads, WaitForSlowServersWhileThePlayerCanCancel)
{
    CScriptedWebServer slow([](const std::string&) { return std::string(CScriptedWebServer::kSilence); });
    for (const bool canCancel : { false, true }) {
        SGameDownloadResult end;
        const auto download =
            Downloads->CreateFileDataDownload(GetUserFile(u"Media\\Rock.zip"), { slow.GetUrl() + "/rock" }, {});
        CMwRoutine wait = [](CMwRoutineOf<SGameDownloadResult> routine,
                             SGameDownloadResult* out) -> CMwRoutine {
            *out = co_await std::move(routine);
        }(Downloads->CompleteDataDownloadOrUpdate(download, u"Rock",
                                                       { .IsSilent = true, .CallerOffersCancel = canCancel }),
                                                       &end);
        // Each frame counts as 500 ms, so the 100 frames below make 50 seconds, well past the half
        // minute.
        Core->SetFixedStep(true, 500);
        for (int i = 0; i < 100 && wait.Resume(); ++i) Frame();
        EXPECT_EQ(wait.Resume(), canCancel);
        // While the wait still runs, nothing has been written to `end`, so its error is 0.
        EXPECT_EQ(end.Error, canCancel ? 0 : 12002);
    }
}

TEST_F(GameDownloads, AskBeforeCancellingOrOverwriting)
{
    CScriptedWebServer slow([](const std::string&) {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        return WebAnswer("200 OK", "rock");
    });
    CSystemFid& file = GetUserFile(u"Media\\Rock.zip");
    const auto fetch = [&](std::vector<const char*> buttons, const std::string& server) {
        Messages.clear();
        return Run(Downloads->DownloadFile(&file, { server + "/rock" }, u"Rock", 0, false), buttons);
    };
    // The file does not exist yet, so there is no question about overwriting. After the answer no,
    // the download still completes.
    EXPECT_TRUE(fetch({ "ButtonAbort", "ButtonNo" }, slow.GetUrl()).IsOk);
    EXPECT_EQ(Messages.at(1), "Do you want to cancel this download?");
    Files.Disk.Write("user/Media/Rock.zip", "mine");
    // Refusing to overwrite ends the call as cancelled before a download is created.
    EXPECT_TRUE(fetch({ "ButtonNo" }, slow.GetUrl()).IsCancelled);
    EXPECT_TRUE(Messages.at(0).ends_with("Rock.zip$>\" already exists.\nOverwrite it?"));
    EXPECT_TRUE(fetch({ "ButtonAbort", "ButtonYes" }, slow.GetUrl()).IsCancelled);
    EXPECT_EQ(Files.Disk.Read("user/Media/Rock.zip"), "mine");
    // This server has no such file and answers 404, which marks the address as unusable. The text
    // speaks of a download although the file exists, because DownloadFile leaves IsUpdate false.
    const SGameDownloadResult missing = fetch({ "ButtonYes", "ButtonOk" }, Server.Web.GetUrl());
    EXPECT_TRUE(missing.IsSourceUnusable);
    EXPECT_EQ(Messages.at(1), "Unable to download data: Rock\nCannot connect to the server (404)");
}

// A download that others name by its checksum must have this checksum. Only a newer version of a file that the player
// already has may differ.
TEST_F(GameDownloads, NewFilesMustHaveTheExpectedChecksum)
{
    Server.Files["/good"] = "rock";
    Server.Files["/bad"] = "rick";
    // The content is named by the checksum of "rock". "rick" has the same length, so the size
    // alone could not tell the two apart.
    CSystemPackDesc& desc = *Packs.GetOrCreatePackDesc(ComputeSha256("rock"), u"Skins\\Rock.zip");
    const auto fetch = [&](const char* path) {
        desc.SetUrl(GetUrl(path));
        desc.MayUrlBeInPrivateNetwork = true;
        return Run(Downloads->DownloadOrUpdatePackDesc(&desc, u"", 0, { .IsSilent = true }));
    };
    const SGameDownloadResult bad = fetch("/bad");
    EXPECT_EQ(bad.Error, CGameNetDataDownload::kNotStored);
    EXPECT_TRUE(bad.IsSourceUnusable);
    EXPECT_FALSE(desc.GetFid());
    // The rejected content must not stay in the cache, not even as a partial file.
    EXPECT_TRUE(std::filesystem::is_empty(Files.Disk.Host / "user/Cache"));

    EXPECT_TRUE(fetch("/good").IsOk);
    // Deletes the cache behind the game's back. Without a file there is nothing to update, so
    // "rick" must be rejected again.
    std::filesystem::remove_all(Files.Disk.Host / "user/Cache");
    EXPECT_FALSE(fetch("/bad").IsOk) << "though it was here once";
    EXPECT_TRUE(fetch("/good").IsOk);
    ASSERT_TRUE(desc.IsReady());
    EXPECT_EQ(desc.GetFid()->FileName, CSystemPackManager::MakeCacheFileName(desc.Name, desc.Checksum));
    // Now the file exists, so different content passes as a newer version, and the checksum of the
    // description follows it.
    EXPECT_TRUE(fetch("/bad").IsOk);
    // A login page sent with status 200 must not replace the file, even as an update. The line
    // break in front of the doctype must not hide what it is.
    Server.Files["/page"] = "\n<!DOCTYPE html><p>Log in!</p>";
    EXPECT_EQ(fetch("/page").Error, CGameNetDataDownload::kNotStored);
    EXPECT_EQ(desc.Checksum, ComputeSha256("rick"));
    EXPECT_EQ(Files.Disk.Read("user/Cache/" + ToUtf8(desc.GetFid()->FileName)), "rick");
    // The cache file name is made from the checksum, so the update changes the name. The file
    // under the former name has to be gone.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(Files.Disk.Host / "user/Cache"), {}), 1);
}

// If the check for a newer file fails, the old one stays, because nobody knows whether it is outdated.
TEST_F(GameDownloads, KeepTheOldFileIfTheUpdateCheckFails)
{
    Files.Disk.Write("user/Media/Rock.zip", "mine");
    CSystemFid& file = GetUserFile(u"Media\\Rock.zip");
    const auto update = [&] {
        const auto download = Downloads->CreateFileDataDownload(file, { GetUrl("/rock") }, { .CheckUpToDate = true });
        FramesUntil([&] { return download->IsFinished; });
        // A failed check is not reported as an error, although in the first call the server does
        // not have the file.
        EXPECT_EQ(download->ReturnedError, 0);
        return Files.Disk.Read("user/Media/Rock.zip");
    };
    EXPECT_EQ(update(), "mine");
    Server.Files["/rock"] = "rock"; // the web server says that the file was last changed in 2012
    // The local file was written just now and is newer than the one on the server, so it stays.
    EXPECT_EQ(update(), "mine");
    // Makes the local file far older than 2012, so that the same check now replaces it.
    SetFileLastWriteTime(file.GetFullFileName(), 1);
    EXPECT_EQ(update(), "rock");
}

// A downloaded file gets the date that its web server tells, whatever the player's clock says.
TEST_F(GameDownloads, SetTheFileDateThatTheServerTells)
{
    Server.Files["/rock"] = "rock"; // the web server says that the file was last changed in 2012
    CSystemFid& file = GetUserFile(u"Media\\Rock.zip");
    const auto download = Downloads->CreateFileDataDownload(file, { GetUrl("/rock") }, {});
    FramesUntil([&] { return download->IsFinished; });
    ASSERT_EQ(Files.Disk.Read("user/Media/Rock.zip"), "rock");
    u64 time = 0;
    SPackedDateTime date;
    // Stops here if either call fails, because `date` would then have no year to compare.
    ASSERT_TRUE(GetFileLastWriteTime(file.GetFullFileName(), &time) && PackedTimeFromFileTime(date, time));
    EXPECT_EQ(date.Year, 2012u);
}

TEST_F(GameDownloads, BringPicturesOfPages)
{
    Server.Files["/a.png"] = "picture";
    CSystemData picture, missing;
    picture.SetUrl(GetUrl("/a.png"));
    missing.SetUrl(GetUrl("/b.png"));
    for (const CSystemData* data : { &picture, &missing }) data->PackDesc->MayUrlBeInPrivateNetwork = true;
    // The first request for the file starts the download through the hook, and IsDownloading asks
    // the other hook.
    missing.GetFid(nullptr, nullptr, 0xFFFFFFFF);
    EXPECT_TRUE(missing.IsDownloading());
    FramesUntil([&] {
        missing.GetFid(nullptr, nullptr, 0xFFFFFFFF);
        picture.GetFid(nullptr, nullptr, 0xFFFFFFFF);
        return !picture.NeedsDownload();
    });
    for (int i = 0; i < 100; ++i, Frame()) missing.GetFid(nullptr, nullptr, 0xFFFFFFFF);
    // One request for each picture. The 100 frames pass within the first minute after the failure,
    // when OnBrowserPackDescNeeded still refuses to try again.
    EXPECT_EQ(Server.Web.TakeRequests().size(), 2u) << "a missing one is not asked for in every frame";
    EXPECT_FALSE(missing.IsDownloading() || picture.IsDownloading());

    // The player leaves the page before its picture has come, and goes on to others.
    CMwNodRef<CSystemData> late = new CSystemData;
    late->SetUrl(GetUrl("/c.png"));
    late->PackDesc->MayUrlBeInPrivateNetwork = true;
    late->GetFid(nullptr, nullptr, 0xFFFFFFFF);
    // Joins the download that the page has started, so that its state can be watched after the
    // page is gone.
    const auto download = Downloads->CreatePackDescDataDownload(*late->PackDesc, {});
    Downloads->PauseByTag(1000, 2000);
    EXPECT_TRUE(download->IsPaused);
    // With `late` gone, just the pack manager and the download hold the content. The same call
    // that paused the download before now cancels it.
    late = nullptr;
    Downloads->PauseByTag(1000, 2000);
    EXPECT_TRUE(download->IsFinished);
}

// Addresses that strangers name may not lead into the player's network, nor get the player's cookies.
TEST_F(GameDownloads, UrlsOfStrangersCannotReachThePrivateNetwork)
{
    CScriptedWebServer web(
        [](const std::string&) { return WebAnswer("200 OK", "a", "Set-Cookie: jar=1; path=/\r\n"); });
    // The player's own download may reach the local server, and it leaves a cookie that the
    // pictures must not send.
    EXPECT_TRUE(Fetch(GetUserFile(u"Media\\Own.zip"), web.GetUrl()).IsOk);
    EXPECT_EQ(web.TakeRequests().size(), 1u);
    for (const bool mayBePrivate : { false, true }) {
        CSystemData picture;
        picture.SetUrl(web.GetUrl() + "/a.png");
        picture.PackDesc->MayUrlBeInPrivateNetwork = mayBePrivate;
        for (int i = 0; i < 100; ++i, Frame()) picture.GetFid(nullptr, nullptr, 0xFFFFFFFF);
        const std::vector<std::string> requests = web.TakeRequests();
        EXPECT_EQ(requests.size(), mayBePrivate ? 1u : 0u);
        for (const std::string& request : requests) EXPECT_EQ(request.find("jar"), request.npos);
        // 100 seconds pass, so that a download that has failed may be tried again.
        Core->SetFixedStep(true, 100'000);
        Frame();
        Core->SetFixedStep(true, 10);
    }
    CSystemData picture;
    picture.SetUrl(GetUrl("/a.png"));
    picture.GetFid(nullptr, nullptr, 0xFFFFFFFF);
    Server.Answers["GetConnectionAndGameParams"] = "<c/>";
    EXPECT_EQ(Run(Client->GetMSConnectionAndGameParams(1000, 1000)), u"") << "though it was named for a picture";

    // A public site may not lead into the player's network either, even if the player has named the site. A site within
    // the network may lead on.
    CScriptedWebServer proxy([](const std::string& request) {
        // The space ends the path in the request line, so just the first address is redirected.
        // The redirect's target gets the plain answer.
        return request.find("/on ") == request.npos
                   ? WebAnswer("200 OK", "secret")
                   : WebAnswer("302 Found", "", "Location: http://192.168.1.1/status\r\n");
    });
    // Both sites are reached through the proxy, so the names need not exist, and the proxy sees
    // which requests the game really sends.
    setenv("http_proxy", proxy.GetUrl().c_str(), true);
    for (const auto& [site, isAllowed] : { std::pair("community.example", false), { "192.168.1.2", true } }) {
        CSystemPackDesc& desc = *Packs.GetPackDescForUrl(std::string("http://") + site + "/on");
        desc.MayUrlBeInPrivateNetwork = true;
        EXPECT_EQ(Run(Downloads->DownloadOrUpdatePackDesc(&desc, u"", 0, { .IsSilent = true })).IsOk, isAllowed)
            << site;
        // Two requests mean that the redirect was followed, one that it was refused after the
        // first answer.
        EXPECT_EQ(proxy.TakeRequests().size(), isAllowed ? 2u : 1u) << site;
    }
    unsetenv("http_proxy");
}

TEST_F(GameDownloads, FailedDownloadIsRetriedAtGrowingIntervals)
{
    // The announced 70,000,000 bytes exceed the limit for pages, 64 << 20 = 67,108,864, and just
    // three bytes come, so no attempt can succeed.
    CScriptedWebServer web([](const std::string&) { return "HTTP/1.1 200 OK\r\nContent-Length: 70000000\r\n\r\nabc"; });
    CSystemData picture;
    picture.SetUrl(web.GetUrl() + "/a.png");
    picture.PackDesc->MayUrlBeInPrivateNetwork = true;
    Core->SetFixedStep(true, 1000);
    for (int i = 0; i < 1000; ++i, Frame()) picture.GetFid(nullptr, nullptr, 0xFFFFFFFF);
    // With one second per frame, attempts fall at about 0, 60, 180, 420, 660 and 900 seconds. The
    // next would come at about 1140, after the loop has ended.
    EXPECT_EQ(web.TakeRequests().size(), 6u) << "after one minute, two, and then every four";
}

TEST_F(GameDownloads, FetchTheCustomFilesOfTheMasterServer)
{
    Server.Files["/rock"] = "rock";
    Files.Disk.Write("user/Media/Same.zip", "rock");
    // Every entry has the same address, so the path and the expected checksum alone decide what
    // happens to it.
    const auto list = [&](const char16_t* path, const char* content) {
        Client->CustomFiles.push_back({ path, u"Name", GetUrl("/rock"), ComputeSha256(content) });
    };
    list(u"Media\\Same.zip", "rock");
    // This one is requested but fails its checksum. It stands before Rock.zip, which shows that a
    // failure does not stop the list.
    list(u"Media\\Other.zip", "something else");
    list(u"Config\\Rock.txt", "rock");
    list(u"..\\Rock.zip", "rock");
    list(u"Media\\Rock.zip", "rock");
    Client->CustomFilesNotice = u"Presents";
    Run(Downloads->CheckCustomFilesToDownload(true));
    EXPECT_EQ(Messages, FNames{ "Presents" });
    // Same.zip matches already, and the entries for Config and the parent folder are turned down,
    // so Other.zip and Rock.zip remain.
    EXPECT_EQ(Server.Web.TakeRequests().size(), 2u);
    EXPECT_EQ(Files.Disk.Read("user/Media/Rock.zip"), "rock");
    EXPECT_FALSE(std::filesystem::exists(Files.Disk.Host / "user/Media/Other.zip"));
    EXPECT_TRUE(Client->CustomFiles.empty());
}

TEST(DataSizes, AreFormattedWithDecimalUnits)
{
    const struct {
        u64 Size;
        const char* Text;
    } cases[] = { { 0, "0 Bytes" },
                  { 1000, "1 000 Bytes" },
                  { 1001, "1.00 kB" },
                  { 1'000'000, "1000.00 kB" },
                  { 1'000'001, "1.00 MB" },
                  { 314'572'800, "314.57 MB" },
                  { 2'500'000'000, "2.50 GB" } };
    for (const auto& [size, text] : cases) {
        const SDataSize shown = FormatDataSize(size);
        EXPECT_EQ(ToUtf8(shown.Number + shown.Unit), text);
    }
    EXPECT_EQ(FormatDataSize(0, true).Number, u"???");
}
