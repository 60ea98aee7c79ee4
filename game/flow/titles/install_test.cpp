/*
 * Runs the installation of title packs against a web server inside the test, with one pack of the
 * title "Desert" on disk and another one that the player's station expects. A test first sets the
 * server's answers, the station's record or the title, then drives the coroutines to their end or
 * drops them halfway. It then looks at what the player would see: the title found by its id, the
 * messages, the log and the files of the open title. Title is shared state, because an
 * installation may replace it with the title from the fetched pack.
 */
#include "game/flow/titles/install.h"

#include "core/log.h"
#include "core/text/encode.h"
#include "game/application/flow.h"
#include "game/flow/titles/known_titles.h"
#include "game/flow/titles/load.h"
#include "game/flow/titles/stations.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/session/ctn_network.h"
#include "game/session/start.h"
#include "tests/web_game.h"

#include <filesystem>
#include <set>

namespace {

// The player's start page names another pack of a title than the one that is on this machine.
struct TitlePacks : CWebGame {
    TitlePacks()
    {
        Platform->SetConfig(Config.Get());
        Platform->BasicDialogs = Dialogs;
        Dialogs->MenuContext = &Menus;
        Platform->Game.MakeCurrent();
        Platform->Game.Dialogs = Dialogs.Get();
        StartNetwork(*Platform);
        // Hands fetched packs to the platform, which makes their titles known. FetchExpectedPack
        // looks the title up by its id after the download and would not find the new one without
        // this.
        static_cast<CGameCtnNetwork&>(*Platform->Network).Downloads->MountPack = [this](CSystemFid& file) {
            return Platform->MountPack(file);
        };
        CGameMasterServer& server = *Platform->Game.MasterServer;
        // Plain and secure requests both go to the one port on which the test's server listens.
        server.ServerNonSecurePort = server.ServerSecurePort = Server.Web.Port;
        server.SetServer("127.0.0.1", "/online_game");
        server.IsEnabled = server.IsConnected = true;
        Profile->Init();
        Platform->Game.Profile = Profile.Get();

        // "Old" must be in the packs folder before ScanAndInstall, so that Title comes from it.
        // "New" is written below Tmp and uploaded, so it can get into the packs folder only by a
        // download.
        Write(u"Packs\\Old.Title.Pack.Kvz", "Old");
        New = Offer("New", 2);
        Platform->Packs.ScanAndInstall();
        AddTitlesFromPacks(*Platform);
        Title = Platform->FindTitle(CMwId("Desert"));
        auto& stations = *Profile->Get<CGamePlayerProfileChunk_DrovaSphereStations>();
        // The station expects the checksum of "New" while "Old" is installed, so the two differ at
        // the start of each test. Tests in which no update is wanted set them equal first.
        stations.AddStation(7, 0, CMwId("Desert"), New, 0);
        CreateStations(*Platform);
    }
    ~TitlePacks() override
    {
        // The network is ended while the profile is still set, in the reverse order of the
        // constructor.
        EndNetwork(*Platform);
        Platform->Game.Profile = nullptr;
    }
    // Writes a pack that holds nothing but a descriptor for "Desert". The name goes into the
    // descriptor and the date into the header, so packs with other names have other checksums.
    SSha256 Write(const CFastStringInt& path, const CFastString& name, u64 date = 1)
    {
        CSystemFid& descriptor = GetUserFile(u"Tmp\\desc");
        descriptor.WriteContent("<drovasphere_title><id>Desert</id><name>" + name + "</name></drovasphere_title>");
        CPlugFilePack pack;
        pack.Header.UsageSubDir = "TitlePack";
        pack.Header.TitleId = "Desert";
        pack.Header.CreationDate = date;
        EXPECT_TRUE(pack.OpenForWriting(GetUserFile(path)) && pack.AddFile(descriptor, u"DrovaSphereTitle.xml") &&
                    pack.CloseWriting());
        // The checksum is read after CloseWriting, when the content of the file is final.
        return pack.Checksum;
    }
    // Puts a pack into the online storage.
    SSha256 Offer(const CFastString& name, u64 date)
    {
        // The server has a single answer for package addresses, so each call replaces the address
        // of the pack offered before. Offer("New", 2) puts the file at "/New" and lets the answer
        // point there.
        const SSha256 checksum = Write(u"Tmp\\Offered", name, date);
        Server.Files["/" + name] = Files.Disk.Read("user/Tmp/Offered");
        Server.Answers["GetPackageUpdateUrl"] = "<c><u><i><u>" + GetUrl("/" + name) + "</u><n>1</n></i></u></c>";
        return checksum;
    }
    static CFastString ToHex(const SSha256& checksum)
    {
        return BytesToHex({ reinterpret_cast<const char*>(checksum.data()), checksum.size() });
    }
    // Gives the record that FindExpectedPack compares with the installed pack, so a test can
    // change it in place. The station of "Desert" must exist, because the result of FindStation is
    // dereferenced unchecked.
    SGameStationDesc& GetStation() const { return *FindStation(*Platform, CMwId("Desert"))->ProfileRecord; }
    bool Install(bool isSilent = false)
    {
        // The lambda captures nothing and gets all it needs as parameters, because a coroutine
        // keeps its parameters in its own frame, but not the captures of its lambda. The title is
        // passed as a pointer, so that a replaced title arrives in the member Title.
        const auto run = [](CGameDrovaSphere& app, CGameDrovaSphere::FTitle* title, bool silent) -> CMwRoutineOf<bool> {
            const STitleFiles files = co_await UpdateAndInstallFilesForTitle(app, *title, silent);
            co_return files.AreInstalled;
        };
        // Messages then holds just those of this installation, which lets tests compare the whole
        // list or its last entry.
        Messages.clear();
        return Run(run(*Platform, &Title, isSilent));
    }

    const CMwNodRef<CGameDrovaSphere> Platform = new CGameDrovaSphere;
    const CMwNodRef<CGamePlayerProfile> Profile = new CGamePlayerProfile;
    CGameDrovaSphere::FTitle Title;
    SSha256 New = {};
};

} // namespace

TEST_F(TitlePacks, AreUpdatedToTheVersionOfTheStation)
{
    ASSERT_TRUE(Title);
    EXPECT_EQ(Title->Name, u"Old");
    // A refusal is still an answer. HasAnswered therefore does not stop the update, and the
    // station goes on expecting "New".
    Server.Answers["UpdateDrovaSphereStationInfos"] = "<e><v>1</v><m>No.</m></e>";
    // Without this, FetchExpectedPack would warn that the pack is not stored online and keep
    // "Old".
    GetStation().StoredOnline = true;
    EXPECT_TRUE(Install());
    EXPECT_EQ(Title->Name, u"New");
    EXPECT_EQ(Title->Pack.Checksum, New);
    // The caller's title must be the very object that the platform knows, and not a leftover of
    // the replaced one.
    EXPECT_EQ(Platform->FindTitle(CMwId("Desert")), Title);
}

// The master server tells which pack of a title its author has published last.
TEST_F(TitlePacks, AreUpdatedToTheLastPublishedVersion)
{
    Platform->Game.IsConnectedToMasterServer = true;
    const CFastString own = ToHex(Title->Pack.Checksum);
    // The answer names the installed pack as the last one, in place of "New", so FindExpectedPack
    // ends with equal checksums and downloads nothing.
    Server.Answers["UpdateDrovaSphereStationInfos"] = "<c><h>" + own + "</h><o>1</o></c>";
    EXPECT_TRUE(Install());
    EXPECT_EQ(Title->Name, u"Old");
    EXPECT_TRUE(Messages.empty()) << "nobody has to upload what is stored there";

    // The pack "Back" is older than the one before it, because authors may go back to an older pack.
    for (const auto& [name, date] : { std::pair("New", 2), { "Newest", 3 }, { "Back", 0 } }) {
        // Closes the packs that the installation before has opened, so that the next one starts
        // without an open title.
        UnloadTitle(*Platform);
        // If the station still expected the installed pack, FindExpectedPack would return at once
        // and not ask the master server for a newer one.
        GetStation().TitleChecksum = {};
        const SSha256 last = Offer(name, u64(date));
        Server.Answers["UpdateDrovaSphereStationInfos"] = "<c><h>" + ToHex(last) + "</h><o>1</o></c>";
        EXPECT_TRUE(Install());
        EXPECT_EQ(Title->Name, Widen(name));
        std::set<std::string> packs;
        for (const auto& file : std::filesystem::directory_iterator(Files.Disk.Host / "user/Packs"))
            packs.insert(file.path().filename());
        // The folder holds the first pack and the one fetched last, named after its checksum. The
        // pack fetched in the round before must be gone, or the folder would grow with each
        // update.
        EXPECT_EQ(packs, (std::set<std::string>{ "Old.Title.Pack.Kvz", ToHex(last) + ".Pack.Kvz" }));
    }
    Platform->Packs.ScanAndInstall(); // as at the next start of the program
    Platform->DrovaTitles.clear();
    AddTitlesFromPacks(*Platform);
    Title = Platform->FindTitle(CMwId("Desert"));
    // With no files on the server, success cannot come from a download. Both "Old" of date 1 and
    // "Back" of date 0 are on disk, so picking the pack with the latest date would give the wrong
    // one.
    Server.Files.clear();
    EXPECT_TRUE(Install()) << "it is here";
    EXPECT_EQ(Title->Name, u"Back");
}

// The pack editor fetches the last pack before the author replaces it.
TEST_F(TitlePacks, PublishedOnAnotherComputerAreFetched)
{
    Platform->Game.IsConnectedToMasterServer = true;
    // Sets what the master server tells about the last pack, its checksum and whether it is
    // stored, and then asks for that pack. Dialogs are answered with "No".
    const auto fetch = [&](const SSha256& last, bool isStored) {
        Server.Answers["UpdateDrovaSphereStationInfos"] =
            "<c><h>" + ToHex(last) + "</h><o>" + (isStored ? "1" : "0") + "</o></c>";
        return Run(EnsureNewestTitlePack(*Platform, CMwId("Desert")), { "ButtonNo" });
    };
    // Equal checksums end the check before StoredOnline is looked at, so it does not matter that
    // the pack is not stored.
    EXPECT_TRUE(fetch(Title->Pack.Checksum, false));
    EXPECT_FALSE(fetch(New, false)) << "it is only there";
    const std::string addresses = Server.Answers.at("GetPackageUpdateUrl");
    Server.Answers["GetPackageUpdateUrl"] = "<e><v>1</v><m>No.</m></e>";
    // The second try must fail as well: a failed download must not make the program believe that
    // "New" has arrived.
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(fetch(New, true));
    Server.Answers["GetPackageUpdateUrl"] = addresses;
    EXPECT_TRUE(fetch(New, true));
    EXPECT_EQ(Platform->FindTitle(CMwId("Desert"))->Name, u"New");
}

// The master server does not answer when one title is left and the next one begins. After some seconds, the player can
// go on without it.
TEST_F(TitlePacks, AreLoadedWithoutTheMasterServer)
{
    // These requests get no answer at all, so loading can go on only when the player gives up
    // waiting.
    for (const char* const name :
         { "SendPlayerStats", "UpdateOnlineProfile", "GetTitlePlayerInfos", "UpdateDrovaSphereStationInfos" })
        Server.Mischief[name] = CStandInMasterServer::Silence;
    // Another title is made current first, so that loading also has to leave a title, with the
    // requests that belong to this.
    const CGameDrovaSphere::FTitle former = new CGameDrovaTitle;
    former->Id = CMwId("Oasis");
    MakeTitleCurrent(*Platform, former);
    Title->Descriptor.DrovalinkUrl = "file://Home.xml";
    CMwRoutineOf<bool> loading = LoadAndSetupDrovaTitle(*Platform, Title);
    // With fixed steps, the time that passes depends on the number of frames and not on the speed
    // of the machine.
    Core->SetFixedStep(true, 100);
    for (int i = 0; i < 60; ++i) {
        ASSERT_TRUE(loading.Resume());
        Frame();
        // Another dialog opens in the middle of the wait and stays open until the loop is over.
        // The player then presses a button that has nothing to do with the master server.
        if (i == 30) Dialogs->DoMessage(u"A friend has come.", u"OK");
    }
    ASSERT_TRUE(Press("ButtonOk"));
    // The time counts from the moment when the other dialog is closed. The button to go on must
    // not appear under the player's finger right after it.
    const u32 start = Core->Timer.NowMs;
    do {
        ASSERT_TRUE(loading.Resume());
        Frame();
    } while (!Press("ButtonAbort"));
    EXPECT_GE(Core->Timer.NowMs - start, 5000u) << "the key that was pressed last may come twice";
    // One press must be enough for all the silent requests. If each of them waited anew, this
    // would take far more than 10 frames; the limit of 1000 keeps a hanging routine from blocking
    // the test.
    u32 frames = 0;
    for (; frames < 1000 && loading.Resume(); ++frames) Frame();
    EXPECT_LT(frames, 10u) << GetMessage();
    EXPECT_EQ(Platform->LoadedDrovaTitle, Title);
    EXPECT_EQ(Title->Name, u"Old");
    UnloadTitle(*Platform);
}

// Differs from the update to the station's version in how the request fails. A closed connection
// is no answer, so FindExpectedPack keeps "Old", although "New" is stored online and could be
// fetched.
TEST_F(TitlePacks, StayWhileTheLineToTheMasterServerIsBroken)
{
    GetStation().StoredOnline = true;
    Server.Mischief["UpdateDrovaSphereStationInfos"] = CStandInMasterServer::Closes;
    EXPECT_TRUE(Install());
    EXPECT_EQ(Title->Name, u"Old");
}

// On another machine, the player has put a title into a station. This machine gets the title for the first time.
TEST_F(TitlePacks, AreDownloadedToANewMachine)
{
    GetStation().StoredOnline = true;
    Platform->DrovaTitles.clear();
    Title = new CGameDrovaTitle;
    Title->Id = CMwId("Desert");
    // Marks the title as one whose pack is missing here. FindExpectedPack then skips comparing
    // checksums and asking for a newer pack, and goes straight to the download.
    Title->Pack.IsWithoutContent = true;
    EXPECT_TRUE(Install());
    EXPECT_EQ(Title->Name, u"New");
}

TEST_F(TitlePacks, FindBaseTitlesThatAreLoadedBeforeOrAfterThem)
{
    // Each letter is a title whose base is the next letter: A has the base B, B has C, and C has
    // none. The ids in the second chain run backwards, so in alphabetical order its bases come
    // first.
    for (const char* const chain : { "ABC", "FED" })
        for (const char* title = chain; *title; ++title) {
            CSystemFid& descriptor = GetUserFile(u"Tmp\\desc");
            // For the last letter, title[1] is the terminating zero, so the base gets the length 0
            // and stays empty.
            const CFastString id(1, *title), base(title + 1, title[1] ? 1 : 0);
            descriptor.WriteContent("<drovasphere_title><id>" + id + "</id><name>" + id + "</name><base>" + base +
                                    "</base></drovasphere_title>");
            CPlugFilePack pack;
            pack.Header.UsageSubDir = "TitlePack";
            pack.Header.TitleId = id;
            ASSERT_TRUE(pack.OpenForWriting(GetUserFile(u"Packs\\" + Widen(id) + u".Title.Pack.Kvz")) &&
                        pack.AddFile(descriptor, u"DrovaSphereTitle.xml") && pack.CloseWriting());
        }
    for (const bool isAtTheStart : { true, false }) {
        Platform->DrovaTitles.clear();
        // Both the titles and the installed packs must go, so that the second pass links its
        // titles anew and does not find the links of the first.
        Platform->Packs.UninstallAll();
        if (isAtTheStart) {
            Platform->Packs.ScanAndInstall();
            AddTitlesFromPacks(*Platform);
        } else
            for (const char title : std::string("ABCFED"))
                Platform->MountPack(GetUserFile(u"Packs\\" + Widen(CFastString(1, title)) + u".Title.Pack.Kvz"));
        // Mounted one by one in this order, each title comes before its base, so the link must be
        // made when the base arrives later.
        for (const char* const chain : { "ABC", "FED" }) {
            CFastString found;
            // Follows the bases until there is none and collects the ids, so a missing link shows
            // as a shorter text, such as "A" in place of "ABC".
            for (auto title = Platform->FindTitle(CMwId(CFastString(1, *chain))); title; title = title->BaseTitle)
                found += title->Id.GetText();
            EXPECT_EQ(found, chain) << isAtTheStart;
        }
    }
}

TEST_F(TitlePacks, UpdateARunningTitleOnlyAfterItIsUnloaded)
{
    MakeTitleCurrent(*Platform, Title);
    // Replaces the file of the running title. Mounting it must not exchange the title under the
    // running game, so the new name shows only after the title is unloaded.
    Write(u"Packs\\Old.Title.Pack.Kvz", "New");
    Platform->MountPack(GetUserFile(u"Packs\\Old.Title.Pack.Kvz"));
    EXPECT_EQ(Platform->LoadedDrovaTitle, Title);
    EXPECT_EQ(Platform->FindTitle(CMwId("Desert")), Title);
    UnloadTitle(*Platform);
    ASSERT_TRUE(Platform->FindTitle(CMwId("Desert")));
    EXPECT_EQ(Platform->FindTitle(CMwId("Desert"))->Name, u"New");

    GetUserFile(u"Packs\\Old.Title.Pack.Kvz").WriteContent("an error page");
    Platform->MountPack(GetUserFile(u"Packs\\Old.Title.Pack.Kvz"));
    EXPECT_TRUE(Platform->FindTitle(CMwId("Desert"))) << "what is no pack changes nothing";
}

TEST_F(TitlePacks, LoadingATitleRequestsItsLadderScores)
{
    Profile->AccountSettings->OnlinePath = u"World";
    // The answer has a date for the ladder scores, so the program must ask for them.
    Server.Answers["GetTitlePlayerInfos"] = "<c><dates><la>20260101000000</la></dates></c>";
    // Drops the requests made so far, so that the ones taken below come from loading the title.
    Server.TakeRequests();
    Run(LoadAndSetupDrovaTitle(*Platform, Title));
    const auto asked = Server.TakeRequests();
    EXPECT_TRUE(std::ranges::any_of(asked, [](const auto& each) { return each.Name == "GetLadderScores"; }));
}

TEST_F(TitlePacks, AStartupCampaignReplacesTheGeneratedOne)
{
    // The checks below compare objects and not contents, so loading the file must give back this
    // campaign.
    const CMwNodRef<CGameCtnCampaign> cup = new CGameCtnCampaign;
    CSystemFid& file = GetUserFile(u"Cup.Campaign.Kvz");
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(file, *cup));
    Title->GeneratedCampaign = new CGameCtnCampaign;
    // A reference, so that it shows the platform's current campaign after each step.
    const auto& played = Platform->TitleCampaign;
    // The campaign is chosen once before the title becomes current and once after, and must win
    // over the generated one both times.
    for (const bool isLoaded : { false, true }) {
        Run(SetupDrovaTitle(*Platform, Title));
        if (isLoaded) MakeTitleCurrent(*Platform, Title);
        SetStartupCampaign(*Platform, file);
        MakeTitleCurrent(*Platform, Title);
        EXPECT_EQ(played, cup) << isLoaded;
        if (isLoaded) EXPECT_TRUE(cup->CampaignScores);
        SetStartupCampaign(*Platform, GetUserFile(u"Packs\\Old.Title.Pack.Kvz"));
        EXPECT_EQ(played, cup) << "which is no campaign";
        EXPECT_EQ(std::ranges::count(Platform->OfficialCampaigns, Title->GeneratedCampaign), 0);
        UnloadTitle(*Platform);
        EXPECT_FALSE(played);
    }
    // Unloading has also dropped the choice, so the same title now starts with its generated
    // campaign.
    Run(SetupDrovaTitle(*Platform, Title));
    MakeTitleCurrent(*Platform, Title);
    EXPECT_EQ(played, Title->GeneratedCampaign);
    SetStartupCampaign(*Platform, file);
    // A file that does not exist takes the choice back, unlike the existing file above that is no
    // campaign and leaves the choice as it was.
    SetStartupCampaign(*Platform, GetUserFile(u"None.Campaign.Kvz"));
    EXPECT_EQ(played, Title->GeneratedCampaign);
}

// The maps in the pack of a title are known as long as the title is loaded.
TEST_F(TitlePacks, AddTheirMapsWhileTheTitleIsLoaded)
{
    const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
    map->OnCreate();
    // The map list is searched by this id, so the map must have it before it is saved.
    map->CreateUid();
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(GetUserFile(u"Tmp\\Dune.Map.Kvz"), *map));
    CPlugFilePack pack;
    pack.Header.UsageSubDir = "TitlePack";
    ASSERT_TRUE(pack.OpenForWriting(GetUserFile(u"Packs\\Maps.Title.Pack.Kvz")) &&
                pack.AddFile(GetUserFile(u"Tmp\\Dune.Map.Kvz"), u"Maps\\Dune.Map.Kvz") && pack.CloseWriting());
    CSystemFid* const packs[] = { &GetUserFile(u"Packs\\Maps.Title.Pack.Kvz") };
    // Opens the pack directly, without a station or a title object, to test just the way from the
    // open files to the lists.
    ASSERT_TRUE(Platform->Packs.OpenTitle(packs));
    const std::vector<CSystemFid*> files = Platform->Packs.GetFilesInOpenTitle();
    AddTitleContentToLists(*Platform, { true, { files.begin(), files.end() } });
    EXPECT_TRUE(MapInfoCache().FindByUid(map->Identifier.Id));
    UnloadTitle(*Platform);
    EXPECT_FALSE(MapInfoCache().FindByUid(map->Identifier.Id));
}

// Titles also bring the files of their base titles, such as modes and maps.
TEST_F(TitlePacks, InstallTheFilesOfTheirBaseTitles)
{
    // Looks in the user's folder, where the file was never written itself. It appears there while
    // a pack that contains it is open.
    const auto hasMode = [this] { return GetUserFile(u"Scripts\\Modes\\Race.Script.txt").Exists(); };
    // The station expects the installed pack, so the installation goes straight to opening the
    // files.
    FindStation(*Platform, CMwId("Desert"))->ProfileRecord->TitleChecksum = Title->Pack.Checksum;
    CSystemFid& script = GetUserFile(u"Tmp\\script");
    ASSERT_TRUE(script.WriteContent("race"));
    CPlugFilePack pack;
    pack.Header.UsageSubDir = "TitlePack";
    ASSERT_TRUE(pack.OpenForWriting(GetUserFile(u"Packs\\Base.Title.Pack.Kvz")) &&
                pack.AddFile(script, u"Scripts\\Modes\\Race.Script.txt") && pack.CloseWriting());
    Title->BaseTitle = new CGameDrovaTitle;
    // OpenPacks follows BaseTitle and takes the Fid of each pack on the way, so this is all it
    // needs to find the base.
    Title->BaseTitle->Pack.Fid = &GetUserFile(u"Packs\\Base.Title.Pack.Kvz");
    ASSERT_TRUE(Install());
    EXPECT_TRUE(hasMode());
    UnloadTitle(*Platform);
    EXPECT_FALSE(hasMode());

    // The title's own pack is still good, but one bad pack in the chain must fail the whole
    // installation and leave no pack open.
    ASSERT_TRUE(GetUserFile(u"Packs\\Base.Title.Pack.Kvz").WriteContent("broken"));
    EXPECT_FALSE(Install());
    ASSERT_FALSE(Messages.empty());
    EXPECT_EQ(Messages.back(), "Could not install or update the title's files...");
    EXPECT_TRUE(Platform->Packs.GetFilesInOpenTitle().empty());
}

TEST_F(TitlePacks, InstallationCanBeCancelledAtAnyTime)
{
    Server.Answers["UpdateDrovaSphereStationInfos"] = "<e><v>1</v><m>No.</m></e>";
    GetStation().StoredOnline = true;
    // The title is passed by value, so a routine that is dropped halfway replaces its own copy and
    // not the member Title.
    const auto run = [](CGameDrovaSphere& app, CGameDrovaSphere::FTitle title) -> CMwRoutine {
        co_await UpdateAndInstallFilesForTitle(app, title, false);
    };
    bool isOver = false;
    // Each round starts anew and is resumed once more than the round before, so the routine is
    // dropped at each point where it waits, until it gets to its end. A finished installation
    // leaves its packs open, but then the loop ends before the checks.
    for (int waits = 0; !isOver && waits < 1000; ++waits) {
        ASSERT_TRUE(Platform->Packs.GetFilesInOpenTitle().empty()) << waits;
        ASSERT_TRUE(Platform->FindTitle(CMwId("Desert"))) << waits;
        // The title is looked up in each round, because a dropped routine may already have
        // replaced it.
        CMwRoutine routine = run(*Platform, Platform->FindTitle(CMwId("Desert")));
        for (int i = 0; i < waits && !isOver; ++i) {
            isOver = !routine.Resume();
            Press("ButtonOk");
            Frame();
        }
        // Destroys the routine wherever it waits. The dialog that it was showing must close with
        // it.
        routine = {};
        ASSERT_FALSE(Dialogs->IsDialogShown()) << waits;
    }
    EXPECT_TRUE(isOver);
    EXPECT_EQ(Platform->FindTitle(CMwId("Desert"))->Name, u"New");
}

// The player leaves while a title is put into a station, taken out of it, or uploaded.
TEST_F(TitlePacks, ChangesOfStationsCanBeCancelledAtAnyTime)
{
    Platform->Game.IsConnectedToMasterServer = true;
    Title->Pack.Checksum = GetStation().TitleChecksum;
    const CMwNodRef<CGameStation> station = FindStation(*Platform, Title->Id);
    // A dropped change may leave the station's record altered, so each round starts from this
    // copy.
    const SGameStationDesc before = *station->ProfileRecord;
    // Gives the routines that return a bool the same type as the others. The wrapper owns the
    // inner routine, so dropping the wrapper drops both.
    const auto ignore = [](CMwRoutineOf<bool> routine) -> CMwRoutine { co_await std::move(routine); };
    const std::function<CMwRoutine()> routines[] = {
        [&] { return ignore(Platform->InstallTitleInStation(Title, station)); },
        [&] { return ignore(Platform->RemoveTitleFromStation(station)); },
        [&] { return ignore(ChangeTitleOfStation(*Platform, station, Title)); },
        [&] { return AskToUploadTitle(*Platform, station, Title); },
    };
    Server.Answers["UpdateDrovaSphereStationInfos"] = Server.Answers["UploadCreditedPackage"] = "<c/>";
    for (const auto& start : routines) {
        SCOPED_TRACE(&start - routines);
        bool isOver = false;
        int waits = 0;
        for (; !isOver && waits < 1000; ++waits) {
            *station->ProfileRecord = before;
            CMwRoutine routine = start();
            for (int i = 0; i < waits && !isOver; ++i) {
                isOver = !routine.Resume();
                Press("ButtonYes");
                Frame();
            }
            routine = {};
            ASSERT_FALSE(Dialogs->IsDialogShown()) << waits;
            ASSERT_TRUE(Platform->Packs.GetFilesInOpenTitle().empty()) << waits;
        }
        EXPECT_TRUE(isOver);
        // Makes sure that something was dropped halfway. A routine that ends at its second Resume
        // leaves waits at 3, because the loop counts once more after the last round; one that ends
        // at its first leaves 2.
        EXPECT_GT(waits, 2);
    }
}

TEST_F(TitlePacks, AreNotInstalledIfTheirBaseIsUnknown)
{
    GetStation().TitleChecksum = Title->Pack.Checksum;
    Title->RootTitleIdText = "Racing";
    // The list has another group than "Racing", so IsListed fails and the installation ends before
    // a pack is opened.
    Platform->Game.MasterServer->UpdaterListXml = "<updater version='1'><group name='Sailing'/></updater>";
    EXPECT_FALSE(Install());
    EXPECT_EQ(Messages, std::vector<std::string>{ "Could not install or update the title's files..." });
    // Moves the list from the server's answer of this session to the file kept on disk. IsListed
    // does not count a list that was not received now, and lets the title through.
    Files.Disk.Write("user/Config/updater_files.txt", std::exchange(Platform->Game.MasterServer->UpdaterListXml, {}));
    EXPECT_TRUE(Install()) << "the list of an older program does not know the newer titles";
}

TEST_F(TitlePacks, TheInstalledPackIsUsedIfTheExpectedOneIsMissing)
{
    const CLogCapture lines;
    Server.Answers["UpdateDrovaSphereStationInfos"] = "<e><v>1</v><m>No.</m></e>";
    // StoredOnline is not set, so FetchExpectedPack only warns. WarnOfMissingPack allows the
    // installed pack, since it has the title's content.
    EXPECT_TRUE(Install()) << "with the one that is here";
    ASSERT_FALSE(Messages.empty());
    EXPECT_TRUE(Messages.back().starts_with("The expected title pack for Old was not found.")) << Messages.back();
    // A silent installation logs the title's id, "Desert", where the message above shows its name,
    // "Old".
    EXPECT_TRUE(Install(true));
    EXPECT_TRUE(lines.Text.find("WARNING: Expected version of the title pack for Desert not found.") !=
                lines.Text.npos);
    // Now there is no content to fall back on, so the warning becomes an error and the
    // installation fails.
    Title->Pack.IsWithoutContent = true;
    EXPECT_FALSE(Install(true));
    EXPECT_TRUE(lines.Text.find("...ERROR: Load failed. Title pack for Desert not found.") != lines.Text.npos);
}

TEST_F(TitlePacks, EachTitleFindsAFreeStation)
{
    Server.Answers["UpdateDrovaSphereStationInfos"] = "<c/>";
    for (const char* const id : { "A", "B", "C" }) {
        const CGameDrovaSphere::FTitle title = new CGameDrovaTitle;
        title->Id = CMwId(id);
        title->HasPackAuthor = true;
        const auto free = std::ranges::find_if(Platform->Stations, [](const auto& each) { return !each->HasTitle(); });
        // Holds for the second and third title only if filling a station still leaves an empty one
        // for the next title.
        ASSERT_NE(free, Platform->Stations.end()) << id;
        EXPECT_TRUE(Run(Platform->InstallTitleInStation(title, *free), { "ButtonNo" }));
        Platform->RefreshStations();
        EXPECT_TRUE(FindStation(*Platform, title->Id));
    }
}

// The stations that the player has on another machine come with the profile.
TEST_F(TitlePacks, StationsAreLoadedWithTheOnlineProfile)
{
    auto& stations = *Profile->Get<CGamePlayerProfileChunk_DrovaSphereStations>();
    stations.AddStation(8, 0, CMwId("Offline"), {}, 0);
    // The answer brings station 9 with a title and station 8 without one. The title that is known
    // only here must stay in station 8. The 64 digits "A" make 32 bytes of 0xAA.
    Server.Answers["GetOnlineProfile"] = "<c><rc>-1</rc><s><i><i>9</i><ti>Oasis</ti><h>" + std::string(64, 'A') +
                                         "</h><o>1</o></i><i><i>8</i></i></s></c>";
    Run(Platform->Flow->GetOnlineProfileFromInternet());
    const auto station = FindStation(*Platform, CMwId("Oasis"));
    ASSERT_TRUE(station);
    EXPECT_EQ(station->ProfileRecord->StationId, 9);
    EXPECT_EQ(station->ProfileRecord->TitleChecksum[0], 0xAA);
    EXPECT_TRUE(FindStation(*Platform, CMwId("Offline")));
}

// The pack of one station may have gone from the storage. The packs of the other stations are still fetched.
TEST_F(TitlePacks, AMissingPackDoesNotStopTheOtherDownloads)
{
    Platform->DrovaTitles.clear();
    const std::string stored = "</h><o>1</o></i>", gone(64, 'A');
    // "Local" is not marked as stored and is skipped, "Oasis" is marked but its pack has gone, and
    // "Desert" can be fetched. The one that fails comes before the one that works.
    Server.Answers["GetOnlineProfile"] = "<c><rc>-1</rc><s><i><i>8</i><ti>Local</ti><h>" + gone +
                                         "</h></i><i><i>9</i><ti>Oasis</ti><h>" + gone + stored +
                                         "<i><i>7</i><ti>Desert</ti><h>" + ToHex(New) + stored + "</s></c>";
    Run(Platform->Flow->GetOnlineProfileFromInternet());
    Messages.clear();
    Run(FetchTitlesOfStations(*Platform), { "ButtonNo" });
    EXPECT_EQ(Messages.size(), 1u) << "of the one that has gone";
    EXPECT_TRUE(Platform->FindTitle(CMwId("Desert")));
    // "Desert" is here by now and is skipped, so the refusal concerns "Oasis". MayBeWithdrawn
    // keeps it from being shown.
    Server.Answers["GetPackageUpdateUrl"] = "<e><v>1</v><m>This package was removed.</m></e>";
    Messages.clear();
    Run(FetchTitlesOfStations(*Platform), { "ButtonNo" });
    EXPECT_TRUE(Messages.empty()) << "the player has not asked for this title, and would be told at each start";
}

TEST_F(TitlePacks, MedalsAreSentWhenATitleIsUnloaded)
{
    const CMwNodRef<CGameCtnChallengeInfo> map = new CGameCtnChallengeInfo;
    map->MapType = u"Race";
    map->Medal = EMedal::Gold;
    Title->GeneratedCampaign = new CGameCtnCampaign;
    Title->GeneratedCampaign->CampaignId = Title->Id;
    Title->GeneratedCampaign->AddChallengeGroup();
    Profile->BindTitle("Desert");
    MakeTitleCurrent(*Platform, Title);
    // The map with its medal joins the campaign after the title has become current, so the medal
    // is news that unloading has to send.
    Title->GeneratedCampaign->GetGroup(0)->AddChallenge(*map, false);
    // Drops what was sent before, so that SendMedals must come from the unloading.
    Server.TakeRequests();
    Run(UnloadAndTeardownDrovaTitle(*Platform));
    const auto names = Server.TakeRequestNames();
    EXPECT_TRUE(std::ranges::count(names, "SendMedals")) << names.size();
    EXPECT_FALSE(Platform->LoadedDrovaTitle);
}
