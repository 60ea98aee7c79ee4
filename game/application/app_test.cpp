/*
 * Tests the application object from outside: the bytes of its files, the global state it takes
 * over and gives back, and the access of tools to its members. The file tests compare saved chunks
 * or feed old ones by hand. The tests of global state create and destroy applications in different
 * orders and look at the shared pointers, hooks and caches afterwards. SGameProgram and
 * SRunningGame provide the surroundings, so they have to exist before code that uses the engine's
 * global objects.
 */
#include "game/application/ctn_app.h"

#include "game/application/links.h"
#include "game/map/catalog/catalog.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/dialogs.h"
#include "game/resources.h"
#include "hms/lightmap/light_map.h"
#include "plug/file/bitmap.h"
#include "tests/application.h"
#include "tests/fixtures.h"
#include "tests/members.h"

#include <gtest/gtest.h>

constexpr auto kEveryChunk = CClassicArchive::E; // also saves the chunks that only editors need

TEST(Application, WritesTheChunksThatOlderProgramsExpect)
{
    // 88 digits are 44 bytes, the content of chunk 0x00B for an application with default values.
    const std::string zeros(88, '0');
    const CMwNodRef<CGameApp> app = new CGameApp;
    // The size field 2C is 44 and has to match the zeros. Chunk 0x00D follows without content, and
    // then the end mark.
    EXPECT_EQ(ToHex(Save(*app, kEveryChunk)),
              ToHex(Hex("0B 50 00 03 50 49 4B 53 2C 00 00 00" + zeros + "0D 50 00 03 01 DE CA FA")));
    const std::string maps = ToHex(Save(*CMwNodRef<CGameCtnApp>(new CGameCtnApp), kEveryChunk));
    // Compares the length for 148 bytes. Both sides go through ToHex, so its way of separating
    // bytes does not matter. Besides the length, just the two chunks below are compared by
    // content.
    EXPECT_EQ(maps.size(), ToHex(std::vector<u8>(148)).size());
    for (const char* chunk : { "0C 30 0D 03 00 00 00 00 00 00 00 00", "12 30 0D 03 03 00 00 00 FF FF FF FF" })
        EXPECT_NE(maps.find(ToHex(Hex(chunk))), maps.npos) << chunk;
}

// Old application files have chunks that are no longer written. Each of them stands before another chunk here, which
// can only be read if the old one was read exactly to its end.
TEST(Application, ReadsAllItsOldChunks)
{
    // `text` is a length of 1 and one character, so 5 bytes. The other three have 4 bytes each.
    const std::string text = "01 00 00 00 41 ", none = "FF FF FF FF ", zero = "00 00 00 00 ", one = "01 00 00 00 ";
    const auto texts = [&](int count) {
        std::string all;
        while (count--) all += text;
        return all;
    };
    // Adds the mark and size that a skippable chunk has between its id and its content. Three
    // texts have 3 * 5 = 15 bytes, which gives "0F 00 00 00". Just the lowest byte of the size is
    // computed, so a body has to stay below 256 bytes.
    const auto skippable = [](const std::string& id, const std::string& body) {
        char size[12];
        std::snprintf(size, sizeof size, "%02X 00 00 00 ", u32(Hex(body).size()));
        return id + "50 49 4B 53 " + size + body;
    };
    // IsOfMaps marks chunks that are tried with CGameCtnApp alone. The others belong to the base
    // class and have to load in both classes.
    const struct {
        std::string Chunk;
        bool IsOfMaps = false;
    } cases[] = {
        { "00 50 00 03 " + none },
        { skippable("01 50 00 03 ", texts(3)) },
        { "02 50 00 03 " + none },
        { skippable("03 50 00 03 ", texts(4)) },
        { skippable("04 50 00 03 ", texts(5)) },
        { skippable("05 50 00 03 ", texts(5) + one) },
        { "06 50 00 03 " + none },
        { "07 50 00 03 " + one + none },
        { skippable("08 50 00 03 ", texts(6) + one + text + one) },
        { skippable("09 50 00 03 ", texts(6) + one + text + one + one) },
        { skippable("0C 50 00 03 ", none + none) },
        { "01 30 0D 03 " + one + none, true },
        { "02 30 0D 03 " + none, true },
        { "03 30 0D 03 " + none + none, true },
        { "04 30 0D 03 " + none + none + none, true },
        { "05 30 0D 03 " + none + none + none + none, true },
        { "06 30 0D 03 " + one + none, true },
        { "08 30 0D 03 " + none, true },
        { "0A 30 0D 03 01 DE CA FA ", true },
        { "0B 30 0D 03 " + none, true },
        { "0C 30 0D 03 " + one + none + one + none, true },
        { "0D 30 0D 03 " + none, true },
        { "11 30 0D 03 " + none, true },
        { "0A 50 00 03 03 00 00 00 07 00 00 00 ", true }, // stores VehicleCollection as a number
    };
    // `last` brings the value 1 for MenuBackground_MustLoopIntro. If the chunk before it was read
    // too far or not far enough, this value would not arrive.
    const std::string last = "0E 30 0D 03 01 00 00 00 ", end = "01 DE CA FA";
    for (const auto& [chunk, isOfMaps] : cases) {
        SCOPED_TRACE(chunk);
        const CMwNodRef<CGameCtnApp> maps = new CGameCtnApp;
        EXPECT_TRUE(Load(*maps, chunk + last + end));
        EXPECT_TRUE(maps->MenuBackground_MustLoopIntro);
        // CGameApp does not know the chunk in `last`, so its own chunk 0x00D takes that place.
        if (!isOfMaps) EXPECT_TRUE(Load(*CMwNodRef<CGameApp>(new CGameApp), chunk + "0D 50 00 03 " + end));
    }
    // For CGameApp, chunk 0x00A has no content, while the case above gives the same id two numbers
    // for CGameCtnApp. It therefore needs a check of its own.
    EXPECT_TRUE(Load(*CMwNodRef<CGameApp>(new CGameApp), "0A 50 00 03 0D 50 00 03 " + end));
}

TEST(Application, LoadsOfficialCampaignsFromTheirFiles)
{
    SGameProgram program;
    CSystemFids& data = *CSystemEngine::s_Instance->GetDataFolder();
    const CFastStringInt deep = u"Campaigns\\Race\\White\\A.Campaign.Kvz", top = u"C.Campaign.Kvz";
    // Combines a campaign deep in the folders with one in a different branch, and then with one
    // directly in the data folder, so that paths of different depth are stored together.
    for (const CFastStringInt& other : { CFastStringInt(u"Campaigns\\Script\\B.Campaign.Kvz"), top }) {
        CMwNodRef<CGameCtnApp> app = new CGameCtnApp;
        for (const CFastStringInt& path : { deep, other }) {
            ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(path, *CMwNodRef<CMwNod>(new CGameCtnCampaign), &data));
            app->BaseOfficialCampaigns.push_back(LoadNodRefFromFid<CGameCtnCampaign>(*data.GetFidByPath(path)));
            // Puts an empty reference after each campaign. Four entries are saved, and two have to
            // come back, because null entries are left out.
            app->BaseOfficialCampaigns.emplace_back();
        }
        const std::vector<u8> file = SaveFile(*app);
        app = LoadFile<CGameCtnApp>(file);
        ASSERT_EQ(app->BaseOfficialCampaigns.size(), 2u);
        for (const auto& campaign : app->BaseOfficialCampaigns) EXPECT_TRUE(campaign && campaign->IsInternal);

        // If the file of a campaign is gone, BaseOfficialCampaigns has null in its place. The next save leaves the
        // campaign out.
        app = nullptr;
        // The application was released before, so its references no longer hold the campaign whose
        // file is deleted here.
        ASSERT_TRUE(data.GetFidByPath(other)->DeleteOnDisk(true));
        app = LoadFile<CGameCtnApp>(file);
        ASSERT_EQ(app->BaseOfficialCampaigns.size(), 2u);
        EXPECT_TRUE(app->BaseOfficialCampaigns[0]);
        EXPECT_FALSE(app->BaseOfficialCampaigns[1]);
        // The search has to pass over the null entry without failing.
        EXPECT_FALSE(CGameCtnCampaign::FindMapByName(app->BaseOfficialCampaigns, u"Oasis"));
        EXPECT_EQ(LoadFile<CGameCtnApp>(SaveFile(*app))->BaseOfficialCampaigns.size(), 1u);
    }
}

namespace {

// A copy of global state that applications change, to be compared.
struct SSurroundings {
    // Pointers are compared by address: what counts is which object is in use, not what it
    // contains.
    const CSystemConfig* Config = CSystemConfig::s_Instance;
    const CSystemConfigDisplay* Display = CHmsLightMap::s_Display;
    const CGameApp* App = CGameApp::s_Newest;
    const SCurrentGame* Game = &CurrentGame();
    bool HasLinks = bool(CControlUrlLinks::s_UrlLinkOpenHook) || bool(CControlUrlLinks::s_UrlLinkHoverHook);
    // Reads through s_Instance, so a command buffer has to exist whenever an SSurroundings is
    // made.
    bool IsRunning = CMwCmdBufferCore::s_Instance->IsEnabled || CMwCmdBufferCore::s_Instance->IsSimulationEnabled;
    bool operator==(const SSurroundings&) const = default;
};

} // namespace

TEST(Application, RestoresGlobalStateWhenDestroyed)
{
    SGameProgram program;
    // Taken after `program` has set up the engine, but before the first application, so that it
    // describes the state to return to.
    const SSurroundings before;
    const CMwNodRef<CHmsPicker> picker = program.Viewport.Picker;
    // Lives longer than the applications, so that its sounds can still be checked after they are
    // gone.
    const CMwNodRef<CGameResources> resources = new CGameResources;
    resources->DefaultAvatarBitmapFid.Nod = new CPlugBitmap;
    for (const bool isStarted : { false, true }) {
        {
            const CMwNodRef<CGameCtnApp> app = new CGameCtnApp;
            program.SetDevicesAndConfig(*app);
            app->SetResources(resources.Get());
            // The restart would show a Shutdown that leaves something behind. The last Start has
            // no Shutdown, so the destructor has to do that work.
            if (isStarted) app->Start(), app->Shutdown(), app->Start();
            program.Frames(3);
            EXPECT_EQ(resources->AudioSounds.empty(), !isStarted);
            EXPECT_EQ(bool(app->Game.DefaultAvatar), isStarted) << "of players without a picture";
            // Holds without Start too, because setting the configuration is enough to set the
            // display.
            EXPECT_EQ(CHmsLightMap::s_Display, &program.Config->ActiveDisplay());
            EXPECT_EQ(&CurrentGame(), &app->Game);
        }
        // The application ended with the block above. An application that was not started has to
        // leave the same state as one that was.
        EXPECT_EQ(SSurroundings(), before) << isStarted;
        EXPECT_EQ(program.Viewport.Picker, picker);
        EXPECT_TRUE(resources->AudioSounds.empty());
    }
}

TEST(Application, NewestInstanceIsCurrent)
{
    const CMwNodRef<CGameCtnChallengeInfo> map = new CGameCtnChallengeInfo;
    for (const bool isOlderFirst : { true, false }) {
        CMwNodRef<CGameCtnApp> older = new CGameCtnApp;
        // Just the older application takes the link hooks, so they have to go when it goes and
        // stay when the newer one goes.
        older->LinkHandler->Start();
        CMwNodRef<CGameCtnApp> newer = new CGameCtnApp;
        MapInfoCache().AddToCache(*map);
        (isOlderFirst ? older : newer) = nullptr;
        EXPECT_EQ(bool(CControlUrlLinks::s_UrlLinkOpenHook), !isOlderFirst) << "links go to whom they were given";
        // If the newer application is destroyed, `newer` is null and s_Newest has to be null as
        // well: the older one does not move up again.
        EXPECT_EQ(CGameApp::s_Newest, newer.Get());
        EXPECT_EQ(CurrentGame().Catalog.Get(), isOlderFirst ? newer->GlobalCatalog.Get() : nullptr);
        // The bool counts as a number. The cache keeps its one map while the newest application
        // lives, and is emptied when that one ends, even if an older one remains.
        EXPECT_EQ(MapInfoCache().GetInfos().size(), isOlderFirst);
        older = newer = nullptr;
        EXPECT_TRUE(MapInfoCache().GetInfos().empty());
    }
}

TEST(Application, FileCannotReplaceTheRunningApplication)
{
    const std::vector<u8> file = SaveFile(*CMwNodRef<CMwNod>(new CGameCtnApp));
    SRunningGame game;
    MapInfoCache().AddToCache(*CMwNodRef<CGameCtnChallengeInfo>(new CGameCtnChallengeInfo));
    // The constructor of an application already takes over s_Newest and the current game. Loading
    // therefore has to give null without creating one, and the two checks below would notice if it
    // did.
    EXPECT_FALSE(LoadFile<CGameApp>(file));
    EXPECT_EQ(&CurrentGame(), &game.Game->Game);
    EXPECT_EQ(MapInfoCache().GetInfos().size(), 1u);
}

TEST(Application, ToolsReadAndSetItsMembers)
{
    const CMwNodRef<CGameCtnApp> app = new CGameCtnApp;
    EXPECT_EQ(Member<CFastStringInt>(*app, "Money"), u"0");
    EXPECT_EQ(Member<CFastString>(*app, "OSUTCDate").size(), 19u);
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(*app, "VehicleCollectionId"), 0);
    // 35 is the highest index that is still accepted. With 36 the setter has to report failure.
    u32 index = 35;
    EXPECT_EQ(app->ParamSetByPath(path, &index), kParamDone);
    index = 36;
    EXPECT_EQ(app->ParamSetByPath(path, &index), kParamNotPossible);
}
