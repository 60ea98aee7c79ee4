/*
 * Checks the lookup of settings in a text file in several encodings, and the folders derived from
 * environment variables. The second test changes HOME for the whole process, and sets it back at
 * its end.
 */
#include "system/config/settings.h"

#include "system/machine/known_folders.h"
#include "tests/temporary_folder.h"

#include <gtest/gtest.h>

TEST(Settings, AreReadFromTheirSection)
{
    const CTemporaryFolder folder;
    CSystemSettings settings;
    // The section is set while no text is loaded, and must still apply to every file read
    // afterwards.
    settings.SetSettingsSection("DrovaSphere");
    settings.SetSettingsFilePath(folder.Path + u"Tavok.ini");
    EXPECT_EQ(folder.Names(), std::vector<std::string>{ "Tavok.ini" });
    EXPECT_EQ(settings.ReadIniString("UserDir", "Drova"), "Drova");

    // The same key stands in another section first, and the right section differs in case, line
    // ends, spaces and quotes. The last line has no line break.
    const std::string lines = "[Other]\nUserDir=no\n[drovasphere]\r\n userdir = \"/srv/\xC3\xA9t\xC3\xA9\" \r\nEmpty=\n"
                              "Long=" +
                              std::string(300, 'x') + "\nTooLong=" + std::string(2048, 'x') + "\nLast=1";
    const CFastStringInt wide = FromUtf8(lines);
    std::string wideLines("\xFF\xFE"), swappedLines("\xFE\xFF");
    for (const char16_t c : wide) {
        wideLines.append({ char(c), char(c >> 8) });
        swappedLines.append({ char(c >> 8), char(c) });
    }
    // One object reads all four encodings in turn, so each read must fully replace the text before
    // it.
    for (const std::string& content : { lines, "\xEF\xBB\xBF" + lines, wideLines, swappedLines }) {
        folder.Write("Tavok.ini", content);
        settings.SetSettingsFilePath(folder.Path + u"Tavok.ini");
        EXPECT_EQ(settings.ReadIniString("UserDir"), "/srv/\xC3\xA9t\xC3\xA9");
        // A key with nothing behind the equals sign exists, so its empty value wins over the
        // default.
        EXPECT_EQ(settings.ReadIniString("Empty", "default"), "");
        EXPECT_EQ(settings.ReadIniString("Long"), std::string(300, 'x'));
        EXPECT_EQ(settings.ReadIniString("TooLong", "default"), "default");
        EXPECT_EQ(settings.ReadIniString("Last"), "1");
        EXPECT_EQ(settings.ReadIniString("Missing", "default"), "default");
    }
}

TEST(KnownFolders, ComeFromHomeAndTheUserDirsFile)
{
    const CTemporaryFolder home;
    // Copied into a string, because setenv may invalidate the pointer that getenv returned.
    const std::string oldHome = getenv("HOME") ? getenv("HOME") : "";
    // These variables take precedence over the folders below HOME, so they must be unset for the
    // expected paths to hold.
    unsetenv("XDG_CONFIG_HOME");
    unsetenv("XDG_DATA_HOME");
    setenv("HOME", "/home/a", 1);
    EXPECT_EQ(GetUserProfileFolder(), u"\\home\\a\\");
    EXPECT_EQ(GetDocumentsFolder(), u"\\home\\a\\Documents\\");
    EXPECT_EQ(GetCommonAppDataFolder(), u"\\home\\a\\.local\\share\\");

    setenv("HOME", home.Host.c_str(), 1);
    // The comment line must be skipped and $HOME replaced by its value; the configured folder then
    // wins over the default Documents.
    home.Write(".config/user-dirs.dirs", "# written by a desktop\nXDG_DOCUMENTS_DIR=\"$HOME/Dokumente\"\n");
    EXPECT_EQ(GetDocumentsFolder(), home.Path + u"Dokumente\\");
    setenv("HOME", oldHome.c_str(), 1);
}
