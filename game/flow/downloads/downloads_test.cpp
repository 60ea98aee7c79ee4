/*
 * Checks what becomes of content from the web: maps, skins, packs, ghosts and light maps that are
 * installed, played or refused. A test puts contents into Server.Files and replies into
 * Server.Answers, then runs a routine with the buttons the player presses. It compares the
 * recorded Messages, the files on disk and the actions left in App->PendingDrovaCodeActions. The
 * map cache and the replay list outlive a test, so what a test leaves there has to be cleared.
 */
#include "core/commands/clock.h"
#include "core/text/encode.h"
#include "game/flow/downloads/drova_code.h"
#include "game/flow/downloads/get_replay.h"
#include "game/flow/downloads/install.h"
#include "game/map/document/challenge.h"
#include "game/map/document/challenge_parameters.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/lists/replay_record_info.h"
#include "game/menus/ctn_menus.h"
#include "game/profile/profile.h"
#include "game/replays/replay_record.h"
#include "game/titles/packs.h"
#include "game/titles/title.h"
#include "hms/lightmap/cache/cache_small.h"
#include "hms/lightmap/cache/container.h"
#include "system/archive_nod.h"
#include "tests/tiny_picture.h"
#include "tests/web_game.h"

namespace {

struct FlowDownloads : CWebGame {
    FlowDownloads() { App->Game.MasterServer = Client.get(); }
    // The cache is shared by the whole program, and the maps here all have the uid "uid", so the
    // next test would find this one's map.
    ~FlowDownloads() override { MapInfoCache().ClearCache(); }

    // The number itself does not matter. It only links the maps of WriteMap to the light map that
    // belongs to them.
    static constexpr u64 kLightMapKey = 7;
    // Saves a small map whose type and third identifier are relative paths, which must not lead
    // out of the folder for downloads. All maps written here share one uid, so the cache takes
    // them for the same map.
    CMwNodRef<CSystemFid> WriteMap(const char* path, const char16_t* name)
    {
        const CMwNodRef<CGameCtnChallenge> map = new CGameCtnChallenge;
        map->OnCreate();
        map->Identifier = { CMwId::FromUniqueName("uid"), CMwId("Vorrit"), CMwId("..") };
        map->MapName = name;
        map->ChallengeParameters = new CGameCtnChallengeParameters;
        map->ChallengeParameters->MapType = u"..\\..\\Config";
        map->LightMapCacheSmall->Cache = new CHmsLightMapCache;
        map->LightMapCacheSmall->Cache->Key.ChallengeJointId = kLightMapKey;
        map->LightMapCacheSmall->Diffuse = map->LightMapCacheSmall->Bump = { 1 };
        CSystemFid& file = GetUserFile(Widen(path));
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFid(file, *map));
        // Detaches the map from its file, so that the tests go on with what was saved.
        file.UnlinkNod();
        return &file;
    }
    // Nothing but the kind and the message is set. An InstallMap made this way has no file and
    // therefore fails, which the test of failures relies on.
    static SDrovaCodeAction Act(SDrovaCodeAction::EKind kind) { return { .Kind = kind, .Message = u"Hello" }; }
    // Messages are cleared first, so the checks that follow see this run only.
    void Do(std::vector<SDrovaCodeAction> actions, std::vector<const char*> buttons)
    {
        Messages.clear();
        Run(ProcessDrovaCodeActionsList(Downloads, { .Actions = std::move(actions) }, true), buttons);
    }
};

} // namespace

TEST_F(FlowDownloads, BuddiesAreInvitedOnlyIfThePlayerAgrees)
{
    CGamePlayerProfile profile;
    App->Game.Profile = &profile;
    Server.Answers["Connect"] = "<c><l>bob</l><nv><i><n>Buddies</n><v>1</v></i></nv></c>";
    Server.Answers["AddBuddy"] = "<c/>";
    // The client connects before the actions run, since the invitations are sent as requests to
    // the master server.
    Run(AskMasterServer(Client->Connect("")));
    using enum SDrovaCodeAction::EKind;
    const SDrovaCodeAction first{ .Kind = InviteBuddy, .EMail = "a@b.c" },
        second{ .Kind = InviteBuddy, .EMail = "d@e.f" }, third{ .Kind = AddBuddy, .Login = "eve" };
    // One question covers both kinds of action. "No" must send nothing at all, and "Yes" one
    // request for each of the three players.
    for (const auto& [button, count] : { std::pair("ButtonNo", 0u), { "ButtonYes", 3u } }) {
        // Drops the names recorded so far, such as that of the connection, so that the count below
        // covers this run alone.
        Server.TakeRequestNames();
        Do({ first, second, third }, { button, "ButtonOk" });
        EXPECT_EQ(Messages.at(0),
                  "This page wants to invite 3 players in your name:\na@b.c\nd@e.f\neve\nDo you agree?");
        EXPECT_EQ(Server.TakeRequestNames().size(), count);
    }
}

TEST_F(FlowDownloads, DownloadedMapsStayInsideTheirFolder)
{
    // Built from the map's own data: the type "..\..\Config" gives "Config", the third identifier
    // ".." gives "_", and the name "a/b" gives "a_b".
    const char* const place = "user/Maps/Downloaded/Config/Vorrit/_/a_b.Map.Kvz";
    // Nothing stands in the way yet, so "No" does not prevent the installation. It only keeps the
    // map from being queued to be played.
    EXPECT_TRUE(Run(InstallDownloadedMap(*App, { WriteMap("Cache\\1.Map.Kvz", u"a/b") }), { "ButtonNo" }));
    const std::string former = Files.Disk.Read(place);
    EXPECT_FALSE(former.empty());
    EXPECT_TRUE(MapInfoCache().FindByUidText("uid"));

    Messages.clear();
    const auto second = WriteMap("Cache\\2.Map.Kvz", u"a/b");
    // The contents now differ from both downloads, so the checks can tell whether the file was
    // touched.
    Files.Disk.Write(place, "older");
    // Here "No" refuses the replacement: the older file stays, and the download is not deleted
    // either.
    EXPECT_FALSE(Run(InstallDownloadedMap(*App, { second }), { "ButtonNo" }));
    EXPECT_EQ(Messages.size(), 1u);
    EXPECT_EQ(Files.Disk.Read(place), "older");
    EXPECT_TRUE(second->Exists());
    EXPECT_TRUE(Run(InstallDownloadedMap(*App, { second }), { "ButtonYes" }));
    // A count of one shows that the two runs answered with "No" queued nothing.
    ASSERT_EQ(App->PendingDrovaCodeActions.size(), 1u);
    EXPECT_EQ(App->PendingDrovaCodeActions[0].Kind, SGamePendingAction::PlayMap);

    Messages.clear();
    // A file that does not load as a map is refused with a message.
    Files.Disk.Write("user/Cache/3.Map.Kvz", "no map");
    EXPECT_FALSE(Run(InstallDownloadedMap(*App, { &GetUserFile(u"Cache\\3.Map.Kvz") })));
    EXPECT_EQ(Messages, std::vector<std::string>{ "Invalid file format" });
}

TEST_F(FlowDownloads, AMapInstalledOntoItselfThroughALinkIsKept)
{
    // Lies where the map would be installed, seen through the link below: Downloaded/Config leads
    // to Own, and the rest of the path is the same. Source and target are thus one file, and
    // removing the source after installing would lose the map.
    const auto map = WriteMap("Maps\\Own\\Vorrit\\_\\a.Map.Kvz", u"a");
    std::filesystem::create_directories(Files.Disk.Host / "user/Maps/Downloaded");
    std::filesystem::create_directory_symlink(Files.Disk.Host / "user/Maps/Own",
                                              Files.Disk.Host / "user/Maps/Downloaded/Config");
    EXPECT_TRUE(Run(InstallDownloadedMap(*App, { map }), { "ButtonYes" }));
    EXPECT_FALSE(Files.Disk.Read("user/Maps/Own/Vorrit/_/a.Map.Kvz").empty());
}

TEST_F(FlowDownloads, TheGhostOfARecordBecomesAReplay)
{
    const CMwNodRef<CGameCtnGhost> ghost = new CGameCtnGhost;
    ghost->Result.RaceTime = 1234;
    CSystemFid& file = GetUserFile(u"ghost.Ghost.Kvz");
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(file, *ghost));
    // The server offers exactly the bytes that were saved, and the checksum in its answer is
    // computed from them.
    const std::string bytes = Server.Files["/ghost"] = Files.Disk.Read("user/ghost.Ghost.Kvz");
    const SSha256 digest = ComputeSha256(bytes);
    const CFastString checksum = BytesToHex({ reinterpret_cast<const char*>(digest.data()), digest.size() });
    Server.Answers["GetReplay"] = "<c><d><i><u>" + GetUrl("/ghost") + "</u><h>" + checksum + "</h></i></d></c>";
    // Set directly, as this test does not go through Connect.
    Client->IsConnected = true;

    // A ghost alone is not enough for a replay: the map with this uid is needed too, and neither
    // the application nor the cache has it yet.
    Run(LaunchGetReplayRequest(Downloads, CMwId::FromUniqueName("uid"), "ann"));
    EXPECT_EQ(Messages, std::vector<std::string>{ "Could not load the replay." }) << "nobody has its map";
    const CMwNodRef<CGameCtnChallenge> played = new CGameCtnChallenge; // on somebody else's server
    played->OnCreate();
    played->Identifier = { CMwId::FromUniqueName("uid"), CMwId("Vorrit"), CMwId("..") };
    played->MapName = u"Here";
    App->SetChallenge(played.Get());
    const CMwNodRef<CGameDrovaTitle> title = new CGameDrovaTitle;
    title->Id = CMwId("Racing");
    App->Game.Title = title.Get();
    // The map is found in two ways: first as the one being played, then, after that is gone, as a
    // file known to the cache.
    for (int time = 0; time < 2; ++time) {
        if (time == 1) {
            App->SetChallenge(nullptr);
            MapInfoCache().GetOrCreateForFid(*WriteMap("Maps\\Here.Map.Kvz", u"Here"));
        }
        Messages.clear();
        Run(LaunchGetReplayRequest(Downloads, CMwId::FromUniqueName("uid"), "ann"), { "ButtonYes", "ButtonOk" });
        ASSERT_FALSE(Messages.empty());
        EXPECT_TRUE(Messages.back().starts_with("A new replay was successfully downloaded.")) << Messages.back();
    }
    const auto& replays = ReplayRecordInfos().GetInfos();
    const auto isFile = [](const auto& info) { return !info->IsFolder(); };
    // Downloading the same ghost twice must leave one replay. Folders are listed among the infos
    // too and are not counted.
    ASSERT_EQ(std::ranges::count_if(replays, isFile), 1);
    CSystemFid& found = *(*std::ranges::find_if(replays, isFile))->GetFid();
    EXPECT_TRUE(found.GetFullFileName(true).starts_with(u":user:\\Replays\\Downloaded\\")) << "where the player looks";
    const auto replay = LoadNodRefFromFid<CGameCtnReplayRecord>(found);
    ASSERT_TRUE(replay);
    EXPECT_EQ(replay->TitleId, title->Id) << "else the game does not open it";
    // This list also outlives the test, so its entries are removed here.
    ReplayRecordInfos().DeleteAll();

    Messages.clear();
    file.DeleteOnDisk(true);
    // The answer still names the address, but nothing is served there any more, which gives the
    // 404.
    Server.Files.clear();
    Run(LaunchGetReplayRequest(Downloads, CMwId::FromUniqueName("uid"), "ann"));
    EXPECT_EQ(Messages, std::vector<std::string>{ "Download error\nCannot connect to the server (404)" });

    Messages.clear();
    Server.Mischief["GetReplay"] = CStandInMasterServer::Silence;
    // The clock now advances by a fixed step, so waiting for a silent server does not take that
    // long in real time.
    Core->SetFixedStep(true, 100);
    const u32 start = MwGetTime(EMwClock::Computer);
    Run(LaunchGetReplayRequest(Downloads, CMwId::FromUniqueName("uid"), "ann"));
    EXPECT_EQ(Messages, std::vector<std::string>{ "Download error. Unable to join server.\nPlease try again later." });
    // The wait has to end by itself within this limit on the program's clock.
    EXPECT_LT(MwGetTime(EMwClock::Computer) - start, 15000u);
}

TEST_F(FlowDownloads, MediaAreRefusedInFoldersForOtherFileTypes)
{
    const struct {
        const char* Path;
        const char* Error; // null if the file is installed without an error
    } cases[] = {
        { "Media\\Musics\\Menu\\A.tga", "Invalid file format" },
        { "Media\\Images\\A.tga", nullptr },
        { "Media\\Painter\\A.tga", nullptr },
        { "Scripts\\A.tga", "Invalid file name" },
    };
    for (const auto& [path, error] : cases) {
        CSystemFid& file = GetUserFile(Widen(path));
        EXPECT_TRUE(file.WriteContent(TinyPicture()));
        Messages.clear();
        EXPECT_EQ(Run(InstallDownloadedSkin(*App, &file, "")), error == nullptr) << path;
        // Without an error there must be no message at all.
        EXPECT_EQ(Messages, error ? std::vector<std::string>{ error } : std::vector<std::string>()) << path;
    }
}

TEST_F(FlowDownloads, ADrovaCodeAsksWhetherToGoOnAfterAFailure)
{
    using enum SDrovaCodeAction::EKind;
    const std::string question = "Do you want to complete the execution of the DrovaCode?";
    // InstallMap fails, and Goto is still to come, so the player is asked. After "Yes" the rest
    // runs and completion is reported.
    Do({ Act(ShowMessage), Act(InstallMap), Act(Goto) }, { "ButtonYes", "ButtonOk" });
    EXPECT_EQ(Messages, (std::vector<std::string>{ "Hello", question, "DrovaCode complete" }));
    // After "No" the run ends at once, without the message of completion.
    Do({ Act(ShowMessage), Act(InstallMap), Act(Goto) }, { "ButtonNo", "ButtonOk" });
    EXPECT_EQ(Messages, (std::vector<std::string>{ "Hello", question }));
    // The failure comes last here. Nothing is left to go on with, so neither the question nor the
    // message of completion appears.
    Do({ Act(ShowMessage), Act(Goto), Act(InstallMap) }, { "ButtonYes", "ButtonOk" });
    EXPECT_EQ(Messages, std::vector<std::string>{ "Hello" });
    // The application must be ready for the next code even after a failure.
    EXPECT_TRUE(App->DrovaCodeIdle);
}

TEST_F(FlowDownloads, AnInvalidDownloadDoesNotReplaceTheFormerFile)
{
    Server.Answers["Connect"] = "<c><l>bob</l><s>S1</s><nv><i><n>Drovacodes</n><v>1</v></i></nv></c>";
    ASSERT_TRUE(Run(AskMasterServer(Client->Connect(""))));
    Server.Files["/song"] = "new";
    SDrovaCodeAction install = Act(SDrovaCodeAction::InstallSkin);
    // The address is expected to give a music file, and the text "new" is none, so it fails the
    // check of its contents.
    install.File = &GetUserFile(u"Media\\Musics\\Menu\\A.tga");
    install.Url = GetUrl("/song");
    // Runs first without a file at the target, then with one. In both cases the disk must look as
    // it did before.
    for (const char* const former : { "", "former" }) {
        if (*former) install.File->WriteContent(former);
        Do({ install }, { "ButtonYes", "ButtonOk" });
        EXPECT_EQ(Messages.back(), "Invalid file format");
        EXPECT_EQ(Files.Disk.Read("user/Media/Musics/Menu/A.tga"), former);
    }
}

TEST_F(FlowDownloads, OnlyPacksReplacePacks)
{
    Server.Answers["Connect"] = "<c><l>bob</l><s>S1</s><nv><i><n>Drovacodes</n><v>1</v></i></nv></c>";
    ASSERT_TRUE(Run(AskMasterServer(Client->Connect(""))));
    u32 mounted = 0;
    // Counts only files that can be read as packs. The increment runs after a successful read and
    // gives a nonzero value, so the result is true just then.
    Downloads->MountPack = [&](CSystemFid& file) { return CGamePacks::Read(file) && ++mounted; };
    CPlugFilePack pack;
    CSystemFid& readme = GetUserFile(u"Tmp\\readme");
    readme.WriteContent("text");
    // A real pack is needed, as the contents are checked by reading them. One text file inside is
    // enough.
    ASSERT_TRUE(pack.OpenForWriting(GetUserFile(u"Tmp\\new")) && pack.AddFile(readme, u"readme") &&
                pack.CloseWriting());
    const std::string newPack = Files.Disk.Read("user/Tmp/new");
    SDrovaCodeAction install = Act(SDrovaCodeAction::InstallPack);
    install.File = &GetUserFile(u"Packs\\Horns.Pack.Kvz");
    install.Url = GetUrl("/pack");
    // The invalid download comes once while there is no pack and once over an installed one. Only
    // the middle one may complete.
    for (const std::string& content : { std::string("404"), newPack, std::string("404") }) {
        Server.Files["/pack"] = content;
        Do({ install }, { "ButtonYes", "ButtonOk" });
        EXPECT_EQ(!Messages.empty() && Messages.back() == "DrovaCode complete", content == newPack);
    }
    EXPECT_EQ(mounted, 1u);
    // Compared with EXPECT_TRUE, so that a failure does not print the binary contents.
    EXPECT_TRUE(Files.Disk.Read("user/Packs/Horns.Pack.Kvz") == newPack);
}

TEST_F(FlowDownloads, DownloadedSkinsDoNotReplaceThePlayersOwn)
{
    GetUserFile(u"Skins\\Ad.tga").WriteContent("own");
    Packs.SetStdFolders(UserFolders());
    // Makes the player's own skin known by its checksum before another one of the same name
    // arrives.
    Packs.GetPackDescForFid(GetUserFile(u"Skins\\Ad.tga"));
    Server.Files["/ad"] = "new";
    SDrovaCodeAction get = Act(SDrovaCodeAction::GetSkin);
    get.FileName = u"Skins\\Ad.tga";
    get.Url = GetUrl("/ad");
    // The action is given twice, so that getting a skin that is already there is covered too.
    Do({ get, get }, { "ButtonOk" });
    // Both skins must be found under the same name by their checksums. Computing the checksum of
    // the file again shows that neither has been overwritten by the other.
    for (const char* const content : { "own", "new" }) {
        const CSystemPackDesc* const skin = Packs.FindPackDescByChecksum(ComputeSha256(content), u"Skins\\Ad.tga");
        EXPECT_TRUE(skin && skin->GetFid() && ComputeFidChecksum(*skin->GetFid()) == skin->Checksum) << content;
    }
}

TEST_F(FlowDownloads, KnownMapsArePlayedWithoutDownloadingThemAgain)
{
    // The cache finds this map by its uid, which is the one the action asks for.
    MapInfoCache().GetOrCreateForFid(*WriteMap("Maps\\Here.Map.Kvz", u"Here"));
    SDrovaCodeAction play = Act(SDrovaCodeAction::PlayMap);
    play.Uid = "uid";
    play.Url = GetUrl("/map");
    play.File = &GetUserFile(u"Cache\\map");
    Do({ play }, { "ButtonOk" });
    ASSERT_EQ(App->PendingDrovaCodeActions.size(), 1u);
    EXPECT_EQ(App->PendingDrovaCodeActions[0].Kind, SGamePendingAction::PlayMap);
    // The target file is still missing, which shows that nothing was downloaded.
    EXPECT_FALSE(play.File->Exists());

    // A light map that others have computed is downloaded, and kept if it belongs to the map.
    const CMwNodRef<CHmsLightMapCache> lightMap = new CHmsLightMapCache;
    // The wrong light map comes first, with the key 7 + 1 = 8, and must not be found afterwards.
    // The one with the key 7 belongs to the map and must be kept.
    for (const u64 other : { 1, 0 }) {
        lightMap->Key.ChallengeJointId = kLightMapKey + other;
        CHmsLightMapContainerWriter writer;
        writer.AddDescription(*lightMap);
        ASSERT_TRUE(writer.Close(GetUserFile(u"light.zip")));
        Server.Files["/light"] = Files.Disk.Read("user/light.zip");
        play.LightMapUrl = GetUrl("/light");
        play.LightMapFile = &GetUserFile(u"Cache\\light.LightMap.zip");
        Do({ play }, { "ButtonOk" });
        EXPECT_EQ(bool(CHmsLightMapContainer::FindInCacheOrTitle(*App->CacheFolder, lightMap->Key)), other == 0);
    }
    // The two runs above each queued the map again. Going back to one action makes the count of
    // two below mean one new action.
    App->PendingDrovaCodeActions.resize(1);
    play.LightMapFile = nullptr;

    // No map with this uid is known, so it has to be downloaded, and the action then plays the
    // downloaded file.
    play.Uid = "other";
    Server.Files["/map"] = "a map";
    Do({ play }, { "ButtonOk" });
    ASSERT_EQ(App->PendingDrovaCodeActions.size(), 2u);
    EXPECT_EQ(App->PendingDrovaCodeActions[1].Kind, SGamePendingAction::PlayDownloadedMap);
    EXPECT_EQ(Files.Disk.Read("user/Cache/map"), "a map");
}

TEST_F(FlowDownloads, ScoreLinksWithoutANumberAreIgnored)
{
    App->Menus = new CGameCtnMenus;
    // The third field is blank where a number is needed, so the link must queue nothing.
    App->OnLinkScore("a:b: :1F", {});
    EXPECT_TRUE(App->PendingDrovaCodeActions.empty());
    // The spaces around the decimal 12 are accepted. The last field is hexadecimal: 1F is 16 + 15
    // = 31.
    App->OnLinkScore("a:b: 12 :1F", {});
    ASSERT_EQ(App->PendingDrovaCodeActions.size(), 1u);
    const SGamePendingAction& score = App->PendingDrovaCodeActions[0];
    EXPECT_EQ(score.Kind, SGamePendingAction::TryScore);
    EXPECT_EQ(score.Numbers[1], 12);
    EXPECT_EQ(score.Numbers[2], 31);
}
