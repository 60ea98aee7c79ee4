/*
 * Saves settings objects to files in a temporary installation and loads them again, to check what
 * survives a restart, what is converted from older data and what is merged with a file that has
 * changed meanwhile. Before a config is loaded from User.Kvz, the file system is restarted or set
 * up anew, so that the values come from disk. Tests that change the global GraphicsAdapter keep a
 * copy and put it back at their end.
 */
#include "system/config/config.h"

#include "system/archive_nod.h"
#include "system/machine/graphics_adapter.h"
#include "system/machine/graphics_benchmark.h"
#include "system/machine/system_info.h"
#include "system/text_form.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

TEST(Config, StartsWithDefaultsAndKeepsChanges)
{
    CInstallation files;
    g_ClassesLoadableFromXml = { CSystemConfig::ClassInfo.ClassId };
    {
        // The block releases both configs before the restart below, so that the later checks see
        // only what was written.
        const CMwNodRef<CSystemConfig> config(new CSystemConfig);
        EXPECT_EQ(config->NetworkSpeed, 3u);
        // This is 672 * 1024; the upload rate is 42 * 1024, and the cache limit 600 * 1024 * 1024.
        EXPECT_EQ(config->NetworkDownloadRate, 688128u);
        EXPECT_EQ(config->NetworkUploadRate, 43008u);
        EXPECT_EQ(config->FileTransferMaxCacheSize, 629145600u);
        EXPECT_EQ(config->DisplaySafe->Width, 640u);
        EXPECT_EQ(config->DisplaySafe->Height, 480u);
        EXPECT_EQ(config->Display->Width, 640u) << "no adapter";

        config->NetworkProxyPassword = "opensesame";
        config->AudioSoundVolume = 0.25f;
        config->Display->Width = 1024;
        config->Transfers[CSystemConfig::MapSkin].Upload = false;
        config->ProfileNames = { "Ann", "Bob" };
        // Flush writes to the file that the config is attached to, so attaching comes first.
        files->CreateConfigFile(u"User.Kvz")->AttachNod(*config);
        config->Flush();
        EXPECT_FALSE(config->NeedsSave);
        // A second config with the same password is saved as XML, because the password must not be
        // readable in the text form either.
        const CMwNodRef<CSystemConfig> text(new CSystemConfig);
        text->NetworkProxyPassword = "opensesame";
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\Config\\Text.Kvz.xml", *text));
    }
    for (const char* name : { "User.Kvz", "StoredTexts.key" }) {
        const auto permissions = std::filesystem::status(files.Disk.Host / "user/Config" / name).permissions();
        EXPECT_EQ(permissions, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write) << name;
    }
    for (const char* name : { "user/Config/User.Kvz", "user/Config/Text.Kvz.xml" })
        EXPECT_EQ(files.Disk.Read(name).find("opensesame"), std::string::npos) << name;

    files.Restart();
    const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromPath(u":user:\\Config\\User.Kvz");
    ASSERT_TRUE(nod);
    const auto& config = static_cast<CSystemConfig&>(*nod);
    EXPECT_EQ(config.NetworkProxyPassword, "opensesame");
    EXPECT_EQ(config.AudioSoundVolume, 0.25f);
    EXPECT_EQ(config.Display->Width, 1024u);
    EXPECT_FALSE(config.Transfers[CSystemConfig::MapSkin].Upload);
    EXPECT_EQ(config.ProfileNames.size(), 2u);

    // Without the key file the config still loads, but its password comes back empty.
    std::filesystem::remove(files.Disk.Host / "user/Config/StoredTexts.key");
    files.Restart();
    const CMwNodRef<CMwNod> other = CSystemArchiveNod::LoadNodFromPath(u":user:\\Config\\User.Kvz");
    EXPECT_EQ(static_cast<CSystemConfig&>(*other).NetworkProxyPassword, "") << "of another user";
}

TEST(Config, SavingKeepsChangesOfAnotherProgram)
{
    CInstallation files;
    const CMwNodRef<CSystemConfig> config(new CSystemConfig), other(new CSystemConfig);
    CSystemFid& file = *files->CreateConfigFile(u"User.Kvz");
    file.AttachNod(*config);
    config->Flush();
    other->AudioSoundVolume = 0.25f;
    other->Display->WaterReflect = 2;
    other->ProfileName = "ann";
    // Saving `other` directly plays the part of the second program: the file now differs from what
    // `config` last wrote.
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(file, *other));

    file.AttachNod(*config);
    // Both sides have changed ProfileName, to "ann" in the file and "bob" here, and the change
    // made here wins. The volume was not changed here, so the file keeps its 0.25.
    config->Change(&CSystemConfig::ProfileName, "bob");
    config->Flush();
    EXPECT_EQ(config->AudioSoundVolume, 1) << "here it is as loud as before";
    files.Restart();
    const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromPath(u":user:\\Config\\User.Kvz");
    ASSERT_TRUE(nod);
    const auto& saved = static_cast<CSystemConfig&>(*nod);
    EXPECT_EQ(saved.AudioSoundVolume, 0.25f);
    EXPECT_EQ(saved.Display->WaterReflect, 2u);
    EXPECT_EQ(saved.ProfileName, "bob");
}

// The language comes from Tavok.ini, or else from the computer. A language that was saved with the other settings does
// not count.
TEST(Config, IgnoresTheSavedLanguageAndFollowsTavokIni)
{
    const std::filesystem::path before = std::filesystem::current_path();
    const CTemporaryFolder program;
    std::filesystem::current_path(program.Host);
    // The rounds build on each other: the second finds "de" saved by the first but must give the
    // computer's language, and the third must give "fr" whatever the second saved. The first may
    // find no file, and then starts from a new config.
    for (const auto& [setting, language] :
         { std::pair("Language=de", "de"), { "", GetSystemLanguageCode() }, { "Language=fr", "fr" } }) {
        program.Write("Tavok.ini", CFastString("[Game]\n") + setting);
        CSystemEngine engine;
        engine.SetupFileSystem("Game", u"", u"exe", "");
        const CMwNodRef<CMwNod> stored = CSystemArchiveNod::LoadNodFromPath(u":user:\\Config\\User.Kvz");
        const CMwNodRef<CSystemConfig> config = stored ? static_cast<CSystemConfig*>(stored.Get()) : new CSystemConfig;
        EXPECT_EQ(config->Language, language);
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\Config\\User.Kvz", *config));
    }
    std::filesystem::current_path(before);
}

// Values that older programs wrote are converted to the present form.
TEST(Config, ReadsOlderChunks)
{
    const CMwNodRef<CSystemConfig> config(new CSystemConfig);
    const std::string rates = "00 00 02 00 00 40 00 00", port = "01 00 00 00", none = "00 00 00 00";
    const std::string network = none + none + none + port + port + port + port + none + none + rates + none;
    // The expected speed, 3, is also the default. Setting another one first makes sure that the
    // check fails if loading leaves the speed alone.
    config->ApplyNetworkSpeed(5);
    ASSERT_TRUE(Load(*config, "39 50 00 0B 50 49 4B 53 30 00 00 00" + network + "01 DE CA FA"));
    EXPECT_EQ(config->NetworkSpeed, 3u);
    EXPECT_EQ(config->NetworkServerPort, 1u);
    const std::string saved = ToHex(Save(*config));
    EXPECT_EQ(saved.find("39 50 00 0B 50 49 4B 53 "), saved.npos);
    EXPECT_NE(saved.find("57 50 00 0B 50 49 4B 53 "), saved.npos);

    // Speeds 6 and 9 are replaced by one that follows from the download rate: 7000 gives 1, 300000
    // gives 2 and 99000000 gives 5. Speed 0 stays 0, even with the rate that gives 2 in the case
    // before.
    const struct {
        u32 Speed, Rate, Found;
    } cases[] = { { 6, 7000, 1 }, { 6, 300000, 2 }, { 0, 300000, 0 }, { 9, 99000000, 5 } };
    for (const auto& [speed, rate, found] : cases) {
        config->NetworkSpeed = speed;
        config->NetworkDownloadRate = rate;
        config->OnArchiveRead();
        EXPECT_EQ(config->NetworkSpeed, found) << rate;
    }
}

TEST(ConfigDisplay, ConvertsAndClampsValuesFromOldFiles)
{
    CSystemConfigDisplay display;
    display.FxMotionBlurIntens = 0;
    // This old file holds filter mode 3 with anisotropy 2. Its shadow quality, 1, is below 3, the lowest one now.
    ASSERT_TRUE(Load(display, "07 30 01 0B 50 49 4B 53 18 00 00 00 03 00 00 00 04 00 00 00 03 00 00 00 01 00 00 00"
                              "00 00 00 00 02 00 00 00  01 DE CA FA"));
    EXPECT_EQ(display.FilterAnisoQ, 4u);
    EXPECT_EQ(display.ShaderQuality, 2u);
    EXPECT_EQ(display.Shadows, 3u);
    EXPECT_EQ(display.FxMotionBlurIntens, 0.01f);
}

TEST(ConfigDisplay, APresetSetsTheOtherValues)
{
    CSystemConfigDisplay display;
    // Setting the member by its text has to apply the whole preset. A plain assignment to the
    // field would leave ShaderQuality and VehicleReflect as they were.
    display.SetMemberText("Preset", u"|DisplayPreset|Very Nice");
    EXPECT_EQ(display.Preset, 4u);
    EXPECT_EQ(display.ShaderQuality, 3u);
    EXPECT_EQ(display.VehicleReflect, 2u);
}

TEST(ConfigDisplay, ChoosesAResolutionWithTheDesktopsAspectRatio)
{
    const SGraphicsAdapter before = GraphicsAdapter;
    GraphicsAdapter.DesktopWidth = 1920;
    GraphicsAdapter.DesktopHeight = 1080;
    // 1366 x 768 is not exactly 16:9 (1.7786 against 1.7778) but has to count as the desktop's
    // shape. 1600 x 1200 is 4:3 and must be passed over, although it is higher than the desktop.
    GraphicsAdapter.Modes = { { 800, 600 }, { 1280, 720 }, { 1366, 768 }, { 1600, 1200 }, { 1920, 1080 } };
    CSystemConfigDisplay display;
    display.ChooseResolution();
    EXPECT_EQ(display.Width, 1920u);
    // For this vendor 1920 x 1080 counts as too slow, so the next smaller mode of the same shape
    // is taken.
    GraphicsAdapter.VendorId = 0x8086;
    display.ChooseResolution();
    EXPECT_EQ(display.Width, 1366u);
    GraphicsAdapter = before;
}

TEST(GraphicsSpeeds, AreStoredSortedByDeviceId)
{
    CInstallation files;
    const SGraphicsAdapter before = GraphicsAdapter;
    const std::string header = "1\r\nVendor Device GVertexMath GPixelMath GOutputBytes GAniso1 GAniso2 GAniso4 GAniso8 "
                               "GAniso16\r\n",
                      figures = " 1.00 2.00 3.00 4.00 5.00 6.00 7.00 8.00 ", first = "10DE 0300" + figures + "\"a\"",
                      last = "10DE 0500" + figures + "\"c\"";
    files.Disk.Write("user/Config/GfxDevicePerfs.txt", header + first + "\r\n" + last);
    GraphicsAdapter.VendorId = 0x10DE;
    GraphicsAdapter.DeviceId = 0x0400;
    GraphicsAdapter.ShaderLevel = 3;
    GraphicsAdapter.VertexShaderVersion = 0x300;
    GraphicsAdapter.Description = "b";
    EXPECT_FALSE(LoadGfxDevicePerfs());
    GraphicsAdapter.HasSpeeds = true;
    // The first pass inserts a line for device 0400 between 0300 and 0500; the second must replace
    // that line, so only 2.50 is found below.
    for (float figure : { 1.5f, 2.5f }) {
        GraphicsAdapter.Speeds[0] = figure;
        ASSERT_TRUE(WriteGfxDevicePerfsFile());
    }
    EXPECT_EQ(files.Disk.Read("user/Config/GfxDevicePerfs.txt"),
              header + first + "\r\n10DE 0400 2.50 0.00 0.00 0.00 0.00 0.00 0.00 0.00 \"b\"\r\n" + last);
    // Cleared so that the 2.5 checked below can only come from the file.
    GraphicsAdapter.Speeds[0] = 0;
    EXPECT_TRUE(LoadGfxDevicePerfs());
    EXPECT_EQ(GraphicsAdapter.Speeds[0], 2.5f);
    GraphicsAdapter = before;
}
