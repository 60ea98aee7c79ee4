/*
 * Tests the importer from its command line down to the result of a command. Three tests run the
 * whole program in the folder of a CImporterProgram and compare the exit code, the output and the
 * folders that it made. The other two use StartEngines and CCommandResult directly.
 */
#include "importer/importer.h"

#include "core/log.h"
#include "core/stream.h"
#include "curve/input_values.h"
#include "importer/command.h"
#include "tests/program.h"

#include <gtest/gtest.h>

constexpr const char* kUsage = "Syntax : TavokImporter CarSkin <SourceFolderName> <CarSkinName>\n"
                               "Syntax : TavokImporter Solid <SourceFileName>\n"
                               "Syntax : TavokImporter Object <SourceFileName> [/MaxSize=xxx] [/HqDds]\n"
                               "Syntax : TavokImporter Object /MaterialList\n";

TEST(Importer, PrintsItsUsageAndCreatesTheUserFolders)
{
    CImporterProgram program;
    EXPECT_EQ(program.Run({}), 1);
    EXPECT_EQ(program.Output, kUsage);
    EXPECT_NE(program.Errors.find("doc/artists.md"), std::string::npos) << program.Errors;
    // Even a run without a command makes the user folders, because Run creates them before it
    // hands over to the command.
    EXPECT_EQ(program.Folder.Names(), (std::vector<std::string>{ "Tavok.ini", "home" }));
    const std::filesystem::path user = program.Folder.Host / "home/DrovaSphere";
    for (const char* folder : { "Maps/My Maps", "Blocks", "Skins/Vehicles/ArenaPlayer", "Tmp" })
        EXPECT_TRUE(is_directory(user / folder)) << folder;
    EXPECT_FALSE(exists(user / "Maps/Campaigns")); // campaigns lie in the game's data, not in the user's folder

    // One argument too few, none at all, and an unknown command: each gives the usage and exit
    // code 1.
    for (const auto& arguments :
         { std::initializer_list<const char*>{ "CarSkin", "src" }, { "Solid" }, { "Solids", "a" } }) {
        EXPECT_EQ(program.Run(arguments), 1);
        EXPECT_EQ(program.Output, kUsage);
    }
}

TEST(Importer, FollowsSettingsWithNonAsciiPaths)
{
    // The second form begins with a UTF-8 byte order mark and ends its lines with CR LF. Both must
    // have the same effect.
    for (const char* form : { "[DrovaSphere]\nUserDir=%\n", "\xEF\xBB\xBF[DrovaSphere]\r\nUserDir=%\r\n" }) {
        CImporterProgram program;
        // The last character of the user folder takes four bytes in UTF-8, and so a surrogate pair
        // in UTF-16.
        const std::filesystem::path here = program.Folder.Host / "\xC3\xA9t\xC3\xA9",
                                    user = here / "\xE4\xBD\xA0\xF0\x9F\x98\x80";
        create_directory(here);
        current_path(here);
        CFastString settings = form;
        Replace(settings, "%", user.string());
        program.Folder.Write("\xC3\xA9t\xC3\xA9/Tavok.ini", settings);
        EXPECT_EQ(program.Run({ "object", "/materialLIST", "\xC3\xA9" }), 0);
        EXPECT_TRUE(program.Output.starts_with("Library : Common\n"));
        EXPECT_TRUE(is_directory(user / "Blocks"));
        EXPECT_FALSE(exists(program.Folder.Host / "home/DrovaSphere"));
    }
}

TEST(Importer, RefusesAnUnusableCurrentFolder)
{
    CImporterProgram program;
    const std::filesystem::path here = program.Folder.Host / "a:b";
    create_directory(here);
    current_path(here);
    // The first round fails because of the colon in the path. It then removes the folder, so the
    // second round fails because the current folder is gone.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(program.Run({ "Object", "/MaterialList" }), 1);
        EXPECT_EQ(program.Output, "Error : cannot work in the current folder.");
        remove(here);
    }
}

TEST(Importer, StartsEightEngines)
{
    const auto engines = StartEngines();
    for (u8 id : { 0x01, 0x03, 0x05, 0x06, 0x08, 0x09, 0x0A, 0x0B }) EXPECT_TRUE(engines->GetEngine(id)) << int(id);
    EXPECT_FALSE(engines->GetEngine(0x0C));
    EXPECT_TRUE(FindFuncInputValue(CMwId("LocalDayTime")));

    const CLogCapture log;
    // Both calls must fail, but the log gets the message only once.
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(engines->GetEngine(0x0A)->CreateByClassId(0x0AFFF000));
    EXPECT_EQ(log.Text,
              "Trying to use a class (0x0afff000) from engine \"Scene\", which is not available in this exe.\n");
}

TEST(Importer, CommandResultStaysFailedAfterLaterMessages)
{
    CLogCapture log;
    CCommandResult result;
    result.Fail(u"a.3ds is damaged");
    // The text of the exception replaces that of Fail, while the log keeps both.
    result.Try([] { throw CClassicBufferException{ 0, u"b.3ds" }; });
    EXPECT_EQ(result.GetText(), u"Error : cannot read b.3ds: the file or its disk is damaged");
    result.SetText(u"Saved c");
    EXPECT_TRUE(result.HasFailed());
    EXPECT_EQ(result.GetText(), u"Saved c");
    // The text does not end with a line break yet, so Append puts one before its own text.
    result.Append(u"d : Saved\r\n");
    EXPECT_EQ(result.GetText(), u"Saved c\r\nd : Saved\r\n");
    EXPECT_EQ(log.Text, "a.3ds is damaged\nError : cannot read b.3ds: the file or its disk is damaged\n");
}
