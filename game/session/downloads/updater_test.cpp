/*
 * Runs the updater, the package upload and the locator downloads against a temporary installation,
 * a scripted master server and local web servers. A typical test builds a list with SetList, tells
 * with Offer where the files are, and lets Update press buttons until the routine ends; then it
 * checks the result, the messages shown, the requests received and the files on disk. The fixture
 * keeps the current list in `List`, while the player's refusal is a global that outlives a test
 * and is reset for each. Several tests drive a routine frame by frame instead, where the answer
 * depends on what is shown.
 */
#include "core/text/encode.h"
#include "game/session/downloads/locators.h"
#include "game/session/downloads/package_upload.h"
#include "game/session/downloads/update_run.h"
#include "system/crypto/digest.h"
#include "system/file_operations.h"
#include "tests/web_game.h"

using FTexts = std::vector<std::string>;

namespace {

// Hashes the whole content, so it equals the updater's checksum only for content that is not a
// pack: for packs, ComputeUpdaterChecksum leaves out the first bytes.
std::string HexOf(std::string_view content)
{
    const SSha256 digest = ComputeSha256(content);
    return BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() });
}

class Updater : public CWebGame {
protected:
    // The refusal is a global. Without the reset, a refusal in one test would keep the questions
    // of the next from being asked.
    Updater() { g_UpdateRefusalByPlayer = EUpdateRefusal::None; }

    // A file in the list of the updater. SetList makes a list with one group, in which each file was last updated on
    // 27/12/2012 at 10:05.
    struct SFile {
        // `Attributes` is pasted into the XML as it is. An empty `Checksum` and a `Size` of 0
        // stand for those of `Content`; other values let the list claim something that differs
        // from it.
        std::string Name, Content;
        std::string Attributes = {}, Checksum = {};
        u32 Size = 0;
    };
    // The texts are not escaped, so names must be valid within XML. If the result did not parse,
    // LoadReceivedOrKeptList would quietly load the kept list instead.
    void SetList(const std::vector<SFile>& files, const std::string& group = "name='Cars'")
    {
        std::string text = "<updater version='1' AllowedVersion='3.3'><group " + group + ">";
        for (const SFile& file : files)
            text += "<file " + file.Attributes + "><filename>" + file.Name + "</filename><checksum>" +
                    (file.Checksum.empty() ? HexOf(file.Content) : file.Checksum) + "</checksum><size>" +
                    std::to_string(file.Size != 0 ? file.Size : file.Content.size()) +
                    "</size><lastupdate>27/12/2012 10:05</lastupdate></file>";
        const auto list = std::make_shared<CGameUpdaterList>();
        list->LoadReceivedOrKeptList(text + "</group></updater>");
        List = list;
    }
    std::vector<SUpdaterFileStatus> Collect()
    {
        // The lower-case name finds the group "Cars", because groups are matched without regard to
        // case.
        return List->CollectFilesToUpdate(FGroups{ "cars" }, false).FilesToInstall;
    }
    // `Messages` is emptied first, so afterwards it holds just what this one update has shown.
    SGameUpdateResult Update(std::vector<const char*> buttons, SGameUpdate::EMode mode = SGameUpdate::Full)
    {
        Messages.clear();
        return Run(DownloadOrUpdateFileGroup(Downloads, { List, { "Cars" }, "3.3.0", mode }), buttons);
    }
    // Replaces the earlier offer. The same addresses are offered whatever file is asked for.
    void Offer(const std::string& addresses)
    {
        Server.Answers["GetPackageUpdateUrl"] = "<c><u>" + addresses + "</u></c>";
    }
    // `tries` tells how often the updater may try this address before it goes on to the next.
    std::string Address(const std::string& path, int tries = 1)
    {
        return "<i><u>" + GetUrl(path) + "</u><n>" + std::to_string(tries) + "</n></i>";
    }
    // Taking the requests also removes them, so each call counts those since the last one. A call
    // whose result is ignored starts the count anew.
    u32 CountGets()
    {
        return u32(
            std::ranges::count_if(Server.Web.TakeRequests(), [](const auto& each) { return each.starts_with("GET"); }));
    }

    using FGroups = std::vector<CFastString>;
    std::shared_ptr<const CGameUpdaterList> List;
};

// Parsed from the same text as in SetList and by the same functions as the list, so that the ages
// of copies are exact.
u64 TimeOfList()
{
    SPackedDateTime date;
    u64 time = 0;
    ParsePackedTimeDmyHm(date, "27/12/2012 10:05");
    PackedTimeToFileTime(date, &time);
    return time;
}

} // namespace

// Checks each level against eight copies, one column of signs per copy. With the default level,
// for instance, "other bytes" passes because only size and date are compared, while "other size"
// fails. SameCheckSum turns both the other way: age does not matter, content does. The last case
// shows that a full check overrides both `browse` and DontUpdate.
TEST_F(Updater, UpdateLevelDecidesWhichCopiesAreCurrent)
{
    constexpr s64 kSecond = 10'000'000;
    const struct {
        const char* Name;
        const char* Content; // null: this computer has no copy
        s64 Age;             // how much older the copy is than the date in the list, in steps of 100 ns
    } copies[] = { { "missing", nullptr, 0 },         { "older", "rock", kSecond },    { "equal", "rock", 0 },
                   { "newer", "rock", -kSecond },     { "other size", "rocks", 0 },    { "other bytes", "rick", 0 },
                   { "0.1 s", "rock", kSecond / 10 }, { "0.2 s", "rock", kSecond / 5 } };
    const struct {
        const char *Level, *IsCurrent; // IsCurrent: for each of the `copies`, + if it counts as current, or -
        const char* Group = "name='Cars'";
    } cases[] = {
        { "DontUpdate", "++++++++" },
        { "CanBeOlder", "-+++++++" },
        { "CanBeNewer", "--++++--" },
        { "", "--++-+--" },
        { "SameSizeAndDate", "--+--++-" },
        { "SameCheckSum", "-+++--++" },
        { "", "--++++--", "name='Cars' browse='1'" },
        { "DontUpdate", "--++----", "name='Cars' browse='yes' fullcheck='T'" },
    };
    for (const auto& [level, isCurrent, group] : cases) {
        // An empty level matches no known name, so the file keeps the Default level.
        SetList({ { "Rock.zip", "rock", std::string("level='") + level + "'" } }, group);
        for (size_t i = 0; i < std::size(copies); ++i) {
            SCOPED_TRACE(std::string(level) + " " + copies[i].Name);
            const CFastStringInt path = Files.Disk.Path + u"user\\PacksCache\\Rock.zip";
            // The copy of the previous round must go, or "missing" would find a file.
            DeleteFileForced(path, true);
            if (copies[i].Content) {
                Files.Disk.Write("user/PacksCache/Rock.zip", copies[i].Content);
                // A negative age wraps around as u64, and the subtraction wraps back, so
                // -10,000,000 gives a date one second after the list's.
                SetFileLastWriteTime(path, TimeOfList() - u64(copies[i].Age));
            }
            EXPECT_EQ(Collect().empty(), isCurrent[i] == '+');
        }
    }
}

TEST_F(Updater, UsesCopiesThatAreAlreadyOnTheComputer)
{
    SetList({ { "Rock.zip", "rock" } });
    // Written just now, so it is newer than the list's date in 2012, and it has the listed size.
    // Thus it counts as a current download that waits.
    Files.Disk.Write("user/PacksCache/Rock.zip.ref", "rock");
    const auto waiting = Collect();
    ASSERT_EQ(waiting.size(), 1u);
    EXPECT_TRUE(waiting[0].UpToDate) << "it is here, and only has to be installed";
    EXPECT_TRUE(Update({}).CanContinue);
    EXPECT_EQ(Files.Disk.Read("user/PacksCache/Rock.zip"), "rock");
    EXPECT_EQ(CountGets(), 0u);

    // An old copy in the cache is deleted, because it would hide the one that came with the program.
    SetFileLastWriteTime(Files.Disk.Path + u"user\\PacksCache\\Rock.zip", 1);
    Files.Disk.Write("app/Packs/Rock.zip", "rock");
    EXPECT_TRUE(Collect().empty());
    EXPECT_FALSE(std::filesystem::exists(Files.Disk.Host / "user/PacksCache/Rock.zip"));
}

// All entries but the last must be dropped when the list is read; the last has 64 zeros as its
// checksum and withdraws its file. The one with 63 zeros is malformed and withdraws nothing. The
// group is "Titles" because its files normally ask for a restart, which dropped ones must not do.
TEST_F(Updater, KeepsWithinItsFolders)
{
    SetList({ { "..\\x.zip", "x" },
              { "/x.zip", "x" },
              { "Config/x.txt", "x", "userdata='1'" },
              { "a.zip", "x", "unzipto='/elsewhere/x'" },
              { "b.zip", "x", "unzipto=':user:\\Config\\'" },
              { "Game.exe", "x" },
              { "d.zip", "x", "", std::string(63, '0') },
              { "Gone.zip", "x", "", std::string(64, '0') } },
            "name='Titles'");
    const CGameUpdaterList::SWanted wanted = List->CollectFilesToUpdate(FGroups{ "titles" }, false);
    for (const SUpdaterFileStatus& file : wanted.FilesToInstall) ADD_FAILURE() << ToUtf8(file.Filename + file.UnzipTo);
    EXPECT_FALSE(wanted.NeedsRestart);
    // The file is created after the list was read: hiding goes by path, whether or not a file is
    // there at the time.
    Files.Disk.Write("user/PacksCache/Gone.zip", "x");
    Files.Disk.Write("user/Skins/NotGone.zip", "x");
    EXPECT_FALSE(GetUserFile(u"PacksCache\\Gone.zip").OpenForReading());
    EXPECT_TRUE(GetUserFile(u"Skins\\NotGone.zip").OpenForReading());
    SetList({ { "Gone.zip", "x" } }); // another list names the withdrawn file, so it is no longer hidden
    Collect();
    EXPECT_TRUE(GetUserFile(u"PacksCache\\Gone.zip").OpenForReading());
}

TEST_F(Updater, PublishesAFileOnce)
{
    // The SHA-256 of "abc", written out so that the test does not rely on the code that it checks.
    const std::string digits = "BA7816BF8F01CFEA414140DE5DAE2223B00361A396177A9CB410FF61F20015AD";
    Files.Disk.Write("user/Rock.zip", "abc");
    // The list has no group yet, so the first publication also has to add "Cars".
    Files.Disk.Write("user/UpdaterRoot/updater_files.txt", "<updater version='1'/>");
    CSystemFids& folder = Files->GetUserFolder()->GetOrCreateFolderByPath(u"UpdaterRoot");
    const auto publish = [&] {
        EXPECT_TRUE(PublishFileForUpdater(GetUserFile(u"Rock.zip"), { u"Rock.Pack.Kvz", "Cars" }, folder));
        return Files.Disk.Read("user/UpdaterRoot/updater_files.txt");
    };
    const std::string list = publish();
    // The checksum goes before the first extension, not just before the last.
    EXPECT_EQ(Files.Disk.Read("user/UpdaterRoot/Rock_" + digits + ".Pack.Kvz"), "abc");
    EXPECT_NE(list.find("<size>3</size>"), list.npos);
    // The second publication finds the entry by name and quality and refills it, so the text of
    // the list stays the same.
    EXPECT_EQ(publish(), list);
    // The user's folder has no list of its own, so nothing is published there.
    EXPECT_FALSE(PublishFileForUpdater(GetUserFile(u"Rock.zip"), { u"Rock.zip", "Cars" }, *Files->GetUserFolder()));
}

TEST_F(Updater, TriesAllAddresses)
{
    SetList({ { "Rock.zip", "rock" } });
    Offer(Address("/a", 2) + Address("/b", 2));
    // "rick" has the same size as "rock", so only the checksum can tell that it is wrong.
    Server.Files["/c"] = "rick"; // refused, because the list has the checksum of "rock"
    Server.Files["/d"] = "rock";
    CScriptedWebServer broken([](const std::string&) { return WebAnswer("500 Broken", ""); });
    Offer("<i><u>" + broken.GetUrl() + "/a</u><n>2</n></i><i><u>" + broken.GetUrl() + "/b</u><n>2</n></i>");
    // A silent update asks nothing, so it can fail but cannot be refused.
    const SGameUpdateResult end = Update({ "ButtonAbort", "ButtonNo" }, SGameUpdate::Silent);
    EXPECT_FALSE(end.CanContinue);
    EXPECT_TRUE(end.IsNotRefused);
    // Two addresses with two tries each.
    EXPECT_EQ(broken.TakeRequests().size(), 4u);

    Offer(Address("/missing", 3) + Address("/c") + Address("/d"));
    // Sets the count back to zero for the next update.
    CountGets();
    EXPECT_TRUE(Update({ "ButtonYes" }).CanContinue);
    // One request for each address: a missing file is not asked for again, although three tries
    // are allowed, and "rick" is downloaded once and rejected.
    EXPECT_EQ(CountGets(), 3u);
    EXPECT_EQ(Files.Disk.Read("user/PacksCache/Rock.zip"), "rock");
    EXPECT_TRUE(Collect().empty());
}

// After a failure the player tries again once, and then gives up.
TEST_F(Updater, AsksWhetherToTryAgain)
{
    const auto update = [&](const SFile& file) {
        SetList({ file });
        Messages.clear();
        // Starts as true, so that the check for false also proves that the routine has delivered
        // its result.
        SGameUpdateResult end = { .CanContinue = true };
        // The lambda captures nothing and gets all it needs as parameters. These live in the
        // routine, while captures would end with the temporary lambda at the end of this
        // statement.
        CMwRoutine run = [](auto routine, SGameUpdateResult* out) -> CMwRoutine {
            *out = co_await std::move(routine);
        }(DownloadOrUpdateFileGroup(Downloads, { List, { "Cars" }, "3.3.0" }), &end);
        FramesUntil([&] {
            // Presses "Yes" at a text that is not in `Messages` yet, and "No" once it comes back.
            // So the update and the first failure are accepted, and the second failure, with the
            // same text, ends the run.
            const bool isNew = std::ranges::count(Messages, GetMessage()) == 0;
            Press(isNew ? "ButtonYes" : "ButtonNo");
            return !run.Resume();
        });
        EXPECT_FALSE(end.CanContinue);
        EXPECT_EQ(Messages.size(), 3u) << "the update, and two failures";
        return Messages.back();
    };
    CScriptedWebServer broken([](const std::string&) { return WebAnswer("500 Broken", ""); });
    Offer("<i><u>" + broken.GetUrl() + "/a</u><n>2</n></i><i><u>" + broken.GetUrl() + "/b</u><n>2</n></i>");
    EXPECT_TRUE(update({ "Rock.zip", "rock" }).starts_with("Download or update of Rock.zip failed.\n"));
    // Each of the two rounds tries two addresses twice.
    EXPECT_EQ(broken.TakeRequests().size(), 2 * 4u);

    // The content matches its checksum, so the download succeeds and only the unpacking fails.
    Server.Files["/a"] = "no zip";
    Offer(Address("/a"));
    EXPECT_TRUE(update({ "Rock.zip", "no zip", "unzipto=':user:\\Media\\Rock\\'" })
                    .starts_with("Unable to update data: Rock.zip\n"));
    // The second attempt uses the file that is already downloaded, so trying again costs no second
    // request.
    EXPECT_EQ(CountGets(), 1u);
}

// An answer that is no updater list, such as a web page, does not replace the last good list.
TEST_F(Updater, KeepsTheLastGoodListIfTheNewOneIsInvalid)
{
    const std::string good = "<updater version='1'><group name='Cars'/></updater>";
    const auto update = [&](const std::string& received) {
        const auto list = std::make_shared<CGameUpdaterList>();
        // For an invalid text this loads the file kept in an earlier round and leaves nothing to
        // save.
        list->LoadReceivedOrKeptList(Client->UpdaterListXml = received);
        // Only an update of the program's own files saves the list.
        const SGameUpdate run = { .List = list, .Groups = { "Cars" }, .IsOfProgram = true };
        EXPECT_TRUE(Run(DownloadOrUpdateFileGroup(Downloads, run)).CanContinue);
        return Files.Disk.Read("user/Config/updater_files.txt");
    };
    // The good list has to come first, because the other rounds expect to find it on disk. The
    // last two texts are well-formed XML, one with another root element and one with none.
    for (const char* const received : { good.c_str(), "no list", "<html/>", "<!-- closed -->" })
        EXPECT_EQ(update(received), good);
}

TEST_F(Updater, AsksOnlyOnceAboutARefusedUpdate)
{
    Server.Files["/a"] = "rock";
    Offer(Address("/a"));
    SetList({ { "Rock.zip", "rock", "optional='1'" } });
    // The file is optional, so the game can go on without it even though the player has refused.
    SGameUpdateResult end = Update({ "ButtonNo" });
    EXPECT_TRUE(end.CanContinue);
    EXPECT_FALSE(end.IsNotRefused);
    EXPECT_EQ(Messages.size(), 1u);
    Update({ "ButtonNo" });
    EXPECT_TRUE(Messages.empty()) << "once is enough";

    g_UpdateRefusalByPlayer = EUpdateRefusal::None;
    // Now the file is not optional, so a refusal also keeps the game from going on. In the second
    // round nobody is asked, but the remembered refusal gives the same result.
    SetList({ { "Rock.zip", "rock" } });
    for (const size_t questions : { 1u, 0u }) {
        end = Update({ "ButtonNo" }, SGameUpdate::Local);
        EXPECT_FALSE(end.CanContinue || end.IsNotRefused);
        EXPECT_EQ(Messages.size(), questions);
    }
    // A refusal comes before any download.
    EXPECT_EQ(CountGets(), 0u);

    // A player who has already chosen between high and low textures is asked again only if the chosen ones are the
    // larger download of the two.
    g_UpdateRefusalByPlayer = EUpdateRefusal::None;
    // `chosen` is 1 for low and 2 for high definition. The list claims 300,000,000 and 100,000,000
    // bytes, so high definition is the larger download. The real contents have four bytes; only
    // the claimed sizes matter here.
    const auto ask = [&](u32 chosen) {
        Config->SkinTextureDefinitionMode = chosen;
        SetList({ { "High.zip", "rock", "quality='HD'", "", 300'000'000 },
                  { "Low.zip", "rock", "quality='LD'", "", 100'000'000 } });
        Update({ "ButtonYes", "ButtonNo" });
        return Messages.size() > 1 && Messages[1].starts_with("Updating game files...");
    };
    EXPECT_TRUE(ask(2));
    EXPECT_FALSE(ask(1));
}

// An update can be cancelled even while the master server has not told yet where its files are.
TEST_F(Updater, MayBeCancelledFromItsFirstMomentOn)
{
    // Registers itself for the length of the test. The destructor must reset the pointer, or later
    // tests would use a page that no longer exists. TakeAbort is true from the first call on, as
    // if the player pressed the button at once.
    struct CPage : CGameUpdatePage {
        CPage() { g_UpdatePage = this; }
        ~CPage() { g_UpdatePage = nullptr; }
        void Show(const CFastStringInt&, const CFastStringInt&) override {}
        void SetOverall(float, const CFastStringInt&) override {}
        void SetCurrent(float, const CFastStringInt&) override {}
        bool TakeAbort() override { return true; }
        void Leave() override { HasLeft = true; }
        bool HasLeft = false;
    } page;
    // No answer comes, so the update has to notice the button while it waits.
    Server.Mischief["GetPackageUpdateUrl"] = CStandInMasterServer::Silence;
    SetList({ { "Rock.zip", "rock" } });
    // The same button accepts first the update and then the question whether to cancel it.
    EXPECT_FALSE(Update({ "ButtonYes" }).CanContinue);
    EXPECT_EQ(Messages.size(), 2u);
    EXPECT_EQ(Messages.back(), "Do you want to cancel this update ?");
    EXPECT_TRUE(page.HasLeft);
}

// The line breaks off at each try, and comes back when the player has pressed "Retry".
TEST_F(Updater, RetryGoesOnWhereTheDownloadHasStopped)
{
    const std::string content(3000, 'r');
    // Both are shared with the web server's handler, which may run on another thread than the
    // test, hence atomic.
    std::atomic<bool> isLineBack = false;
    std::atomic<u32> tries = 0;
    CScriptedWebServer web([&](const std::string& request) {
        const size_t range = request.find("Range: bytes=");
        // The 13 characters of "Range: bytes=" are skipped, and stoul stops at the hyphen:
        // "bytes=1000-" gives 1000. Without the header, the download starts at 0.
        const size_t start = range == request.npos ? 0 : std::stoul(request.substr(range + 13));
        const std::string size = std::to_string(content.size());
        const std::string part = "Accept-Ranges: bytes\r\nContent-Range: bytes " + std::to_string(start) + "-" +
                                 std::to_string(content.size() - 1) + "/" + size + "\r\n";
        std::string answer = WebAnswer(start != 0 ? "206 Partial Content" : "200 OK", content.substr(start),
                                       start != 0 ? part : "Accept-Ranges: bytes\r\n");
        // Cuts the answer short. The size minus 3000 plus `start` is the length of the headers
        // alone, so the first answer carries 1000 bytes of content and later ones none, until the
        // line is back.
        if (!isLineBack) answer.resize(answer.size() - content.size() + start + (++tries == 1 ? 1000 : 0));
        return answer;
    });
    Offer("<i><u>" + web.GetUrl() + "/a</u><n>2</n></i>");
    SetList({ { "Rock.zip", content } });
    const u32 start = Core->GetComputerTime();
    CMwRoutine run = [](auto routine) -> CMwRoutine {
        const SGameUpdateResult end = co_await std::move(routine);
        EXPECT_TRUE(end.CanContinue);
    }(DownloadOrUpdateFileGroup(Downloads, { List, { "Cars" }, "3.3.0" }));
    FramesUntil([&] {
        // Stays true once the failure has been shown. It is set before the button is pressed, so
        // the line is back by the time the retry begins.
        isLineBack = isLineBack || GetMessage().starts_with("Download or update of Rock.zip failed.");
        Press("ButtonYes");
        return !run.Resume();
    });
    const std::vector<std::string> requests = web.TakeRequests();
    // The first request gets 1000 bytes and the second none, which uses up both tries. The third
    // comes after the retry and fetches the remaining 2000.
    ASSERT_EQ(requests.size(), 3u);
    EXPECT_NE(requests[2].find("Range: bytes=1000-"), std::string::npos) << requests[2];
    EXPECT_GE(Core->GetComputerTime() - start, 5000u) << "a line needs some time to come back";
    EXPECT_EQ(Files.Disk.Read("user/PacksCache/Rock.zip"), content);
}

// An archive that cannot be unpacked is not installed. Otherwise, the next start would believe that the update is done.
TEST_F(Updater, DoesNotInstallADamagedArchive)
{
    // The list has the checksum of just this content, so the download is accepted and the failure
    // comes from unpacking.
    Server.Files["/a"] = "no zip";
    Offer(Address("/a"));
    SetList({ { "Rock.zip", "no zip", "unzipto=':user:\\Media\\Rock\\'" } });
    EXPECT_FALSE(Update({ "ButtonYes" }, SGameUpdate::Silent).CanContinue);
    EXPECT_FALSE(std::filesystem::exists(Files.Disk.Host / "user/PacksCache/Rock.zip"));
}

TEST_F(Updater, SendsPackagesInPieces)
{
    // One byte more than two pieces of 512,000 bytes, so a third piece with a single byte is
    // needed.
    const std::string package(1'024'001, 'a');
    Files.Disk.Write("user/Rock.Pack.Kvz", package);
    const auto upload = [&] {
        return Run(UploadTitlePackage(Downloads, &GetUserFile(u"Rock.Pack.Kvz"), ComputeSha256("title")));
    };
    Server.Answers["UploadCreditedPackage"] = "<c/>";
    EXPECT_TRUE(upload());
    const auto asked = Server.TakeRequests();
    ASSERT_EQ(asked.size(), 3u);
    std::string sent;
    for (const auto& request : asked) sent += request.Attachments.at(0);
    // Compared within EXPECT_TRUE, so that a failure does not print a megabyte of text.
    EXPECT_TRUE(sent == package);
    EXPECT_EQ(asked[1].Attachments[0].size(), 512000u);
    EXPECT_EQ(asked[2].Attachments[0].size(), 1u);
    const std::string hash = "<hash>" + HexOf(package) + "</hash>";
    // The hash covers the whole package and is sent with the last piece only.
    for (const size_t i : { 0, 1, 2 }) EXPECT_EQ(asked[i].Body.find(hash) != std::string::npos, i == 2);

    // This error number counts as success and ends the upload after the first piece, while the
    // number 7 below is a failure that the player gets to see.
    Server.Answers["UploadCreditedPackage"] = "<e><v>215</v></e>";
    EXPECT_TRUE(upload());
    EXPECT_EQ(Server.TakeRequests().size(), 1u);
    Server.Answers["UploadCreditedPackage"] = "<e><v>7</v></e>";
    EXPECT_FALSE(upload());
    EXPECT_TRUE(Messages.back().starts_with("Unable to upload title package:\n"));
}

TEST_F(Updater, RefreshesTheListOfLocators)
{
    // Returns the methods of the requests in their order, such as "HEAD GET ", which shows whether
    // the list was only checked or also downloaded.
    const auto check = [&] {
        Run(CheckLocatorDatabase(Downloads));
        std::string methods;
        for (const std::string& request : Server.Web.TakeRequests())
            methods += request.substr(0, request.find(' ')) + ' ';
        return methods;
    };
    const std::string list = "<locatorlist><locator><name>Media/Rock.zip</name><url>http://a.b/c</url>"
                             "<lastupdate>27/12/2012 10:05</lastupdate></locator></locatorlist>";
    EXPECT_EQ(check(), "") << "no address is set";
    Config->AutoUpdateLocatorDBUrl = GetUrl("/locators");
    Server.Files["/locators"] = list;
    // There is no local list yet whose date could be compared, so no HEAD comes first.
    EXPECT_EQ(check(), "GET ");
    EXPECT_EQ(Files.Disk.Read("user/Config/locators.txt"), list);
    EXPECT_EQ(Files.Disk.Read("user/Media/Rock.zip.loc"), "http://a.b/c");
    // The list just saved is not older than the server's, so asking for the date is enough.
    EXPECT_EQ(check(), "HEAD ");

    for (const char* const answer : { "<html/>", "<!-- closed for maintenance -->" }) {
        // Makes the local list look outdated, so that the invalid answer is really downloaded and
        // has to be rejected by its content.
        SetFileLastWriteTime(Files.Disk.Path + u"user\\Config\\locators.txt", 1);
        Server.Files["/locators"] = answer;
        EXPECT_EQ(check(), "HEAD GET ");
        EXPECT_EQ(Files.Disk.Read("user/Config/locators.txt"), list);
    }
}

TEST_F(Updater, UpdatesOutdatedFilesFromTheirLocators)
{
    Server.Files["/rock"] = "new rock";
    FPackDescs offered;
    // Takes the place of the dialog in which the player chooses, and accepts all that is offered.
    // It refers to the local `offered`, so it has to be removed before the test ends.
    g_DialogPackDescSelect = [&](FPackDescs descs) {
        offered = descs;
        return [](FPackDescs all) -> CMwRoutineOf<FPackDescs> { co_return all; }(descs);
    };
    // Makes a file with a locator beside it. The age set here decides whether the server's file
    // counts as newer.
    const auto add = [&](const char* name, const char* address, u64 time) {
        const std::string path = std::string("Media/") + name;
        Files.Disk.Write("user/" + path, "rock");
        Files.Disk.Write("user/" + path + ".loc", GetUrl(address));
        SetFileLastWriteTime(Files.Disk.Path + u"user\\Media\\" + Widen(name), time);
        CSystemPackDesc& desc = Packs.GetPackDescForFid(GetUserFile(u"Media\\" + Widen(name)));
        desc.SetLocator(GetUserFile(u"Media\\" + Widen(name) + u".loc"), GetUrl(address));
        desc.MayUrlBeInPrivateNetwork = true; // the player has typed the address
        desc.AutoUpdate = true;
        return CMwNodRef<CSystemPackDesc>(&desc);
    };
    const auto update = [&] {
        CMwRoutine routine = AutoUpdatePackDescFromLocator(Downloads);
        while (routine.Resume()) {
            // The second Press is tried only if there was no "ButtonOk". The dialog of the
            // verification is left alone, so that it closes by itself.
            if (GetMessage() != "Verifying data to update...") Press("ButtonOk") || Press("ButtonYes");
            Frame();
        }
    };
    // Twice the date of 2012 lies far in the future, so the server's file cannot be newer than
    // Current.zip.
    const auto old = add("Old.zip", "/rock", 1), current = add("Current.zip", "/rock", TimeOfList() * 2);
    // The callback starts a new routine for each run. It sets the date back each time, because a
    // run that got far enough has already replaced the file.
    AbortAtEachWait([&] {
        SetFileLastWriteTime(Files.Disk.Path + u"user\\Media\\Old.zip", 1);
        return AutoUpdatePackDescFromLocator(Downloads);
    });
    SetFileLastWriteTime(Files.Disk.Path + u"user\\Media\\Old.zip", 1);
    update();
    EXPECT_EQ(offered, FPackDescs{ old });
    EXPECT_EQ(Files.Disk.Read("user/Media/Old.zip"), "new rock");
    // The description must follow the new content, not just the file on disk.
    EXPECT_EQ(old->Checksum, ComputeSha256("new rock"));

    // `Old.zip` is outdated again. This time, the server deletes its files while the player chooses what to update.
    SetFileLastWriteTime(Files.Disk.Path + u"user\\Media\\Old.zip", 1);
    g_DialogPackDescSelect = [&](FPackDescs descs) {
        // At this point the server has already reported a newer file, so the failure comes only
        // with the download.
        Server.Files.clear();
        return [](FPackDescs all) -> CMwRoutineOf<FPackDescs> { co_return all; }(descs);
    };
    update();
    EXPECT_EQ(Messages.back(), "Do you want to remove the locator of this data?");
    EXPECT_FALSE(std::filesystem::exists(Files.Disk.Host / "user/Media/Old.zip.loc"));
    // Only the locator is removed; the file keeps the content of the last good download.
    EXPECT_EQ(Files.Disk.Read("user/Media/Old.zip"), "new rock");
    g_DialogPackDescSelect = nullptr;
}

TEST_F(Updater, AbortLeavesNoDialogOrDownload)
{
    Server.Files["/a"] = "rock";
    Offer(Address("/a"));
    Config->AutoUpdateLocatorDBUrl = GetUrl("/missing");
    Files.Disk.Write("user/Rock.Pack.Kvz", "rock");
    Server.Answers["UploadCreditedPackage"] = "<c/>";
    // Waits for a routine and drops its result, so that routines with different results can all be
    // passed to AbortAtEachWait. The routine is a parameter and so lives as long as the wrapper.
    const auto discard = [](auto routine) -> CMwRoutine { co_await std::move(routine); };
    AbortAtEachWait([&] { return CheckLocatorDatabase(Downloads); });
    AbortAtEachWait(
        [&] { return discard(UploadTitlePackage(Downloads, &GetUserFile(u"Rock.Pack.Kvz"), ComputeSha256("title"))); });
    AbortAtEachWait([&] {
        return discard(Downloads->DownloadFile(&GetUserFile(u"Media\\Rock.zip"), { GetUrl("/a") }, u"Rock", 0, false));
    });
    SetList({ { "Rock.zip", "rock" } });
    AbortAtEachWait([&] { return discard(DownloadOrUpdateFileGroup(Downloads, { List, { "Cars" }, "3.3.0" })); });
    // After all the aborted runs, the update has still gone through in the end, and no waiting
    // download is left behind.
    EXPECT_EQ(Files.Disk.Read("user/PacksCache/Rock.zip"), "rock");
    EXPECT_FALSE(std::filesystem::exists(Files.Disk.Host / "user/PacksCache/Rock.zip.ref"));
}
