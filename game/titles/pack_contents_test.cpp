/*
 * Writes a title descriptor into the user's folder of a test installation, loads it, and checks
 * which files go into the pack, which names are missing and which files are refused. The fixture
 * wraps the XML and the call to LoadPackContentsFromXml, and Show turns a list of entries into one
 * line of text to compare. The first test covers the usual sources of files, the second names that
 * lead to private files or out of the user's folder.
 */
#include "game/titles/pack_contents.h"

#include "game/profile/profile.h"
#include "system/archive_nod.h"
#include "tests/map_files.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

struct TitlePackContents : testing::Test, CMapFiles {
    // Also works for files that do not exist yet, which lets a test save to the result.
    CSystemFid& File(std::u16string_view path) { return *Files->GetUserFolder()->GetOrCreateFidByPath(path); }
    void WriteDescriptor(const std::string& text)
    {
        Files.Disk.Write("user/Packs/Foo@ada/DrovaSphereTitle.xml",
                         "<drovasphere_title><id>Foo@ada</id>" + text + "</drovasphere_title>");
    }
    bool Load()
    {
        return LoadPackContentsFromXml(File(u"Packs\\Foo@ada\\DrovaSphereTitle.xml"), {}, &Contents, &Error);
    }

    // Returns the names in the pack: "+" stands before files that people may see before they have the pack, and "-"
    // before internal files, whose IsVisible is false.
    static CFastString Show(const CPackContents& contents)
    {
        std::vector<CFastString> lines;
        for (const CPackContents::SEntry& entry : contents.Get()) {
            CFastStringInt name;
            EXPECT_TRUE(entry.File->GetRelativePath(*entry.BaseFolder, &name));
            lines.push_back((entry.IsSeenWithoutPack ? "+" : "") + CFastString(entry.IsVisible ? "" : "-") +
                            ToUtf8(name));
        }
        // Sorting makes the text independent of the order in which files were added. "+" comes
        // before "-", then capitals, then small letters, so "a.txt" stands last.
        std::ranges::sort(lines);
        CFastString text;
        for (const CFastString& line : lines) text += line + ' ';
        return text;
    }

    STitleContents Contents;
    CFastString Error;
};

} // namespace

TEST_F(TitlePackContents, AreWhatTheDescriptorNames)
{
    for (const char* path :
         { "Packs/Foo@ada/Logos.png", "Packs/Foo@ada/Own.Style.Kvz", "Media/Images/Menu.jpg",
           "Scripts/Modes/Race.Script.txt", "Media/Musics/Foo/1.ogg", "Extra/a.txt", "Extra/Deep/b.txt", "c.txt" })
        Files.Disk.Write(std::string("user/") + path, "x");
    Write("user/Maps/Foo/White/A.Map.Kvz", *MakeMap("A", u"A"));
    WriteDescriptor(R"(<packaging><logos name="Logos.png"/></packaging><menu><background_image name="Menu.jpg"/></menu>
        <menu_style name="Own.Style.Kvz"/><network><mode name="Modes\None.Script.txt"/></network>
        <solo><mode name="Modes\Race.Script.txt"/><campaign folder="Foo"/></solo><music folder="Foo"/>
        <files><file name="Extra\a.txt" public="yes"/><file name="c.txt" internal="true"/><file name="no.txt"/></files>
        <folders><folder name="Extra"/></folders>)");
    ASSERT_TRUE(Load()) << Error;
    // Files of a listed folder count from that folder, hence "Deep\b.txt" and "a.txt" without
    // "Extra". The style counts from the title's own folder, while the map keeps its whole path
    // from the user's folder.
    EXPECT_EQ(Show(Contents.OfTitle), "+DrovaSphereTitle.xml +Logos.png -Maps\\Foo\\White\\A.Map.Kvz "
                                      "-Media\\Images\\Menu.jpg -Own.Style.Kvz -Scripts\\Modes\\Race.Script.txt "
                                      "Deep\\b.txt Media\\Musics\\Foo\\1.ogg a.txt ");
    // The mode comes first, because the files of the title are added before the listed ones.
    EXPECT_EQ(Contents.Missing, (std::vector<CFastStringInt>{ u"Modes\\None.Script.txt", u"no.txt" }));
    // The file a.txt is also in OfTitle, through its folder: the two lists do not exclude each
    // other. Here it counts from the user's folder and has the mark of public="yes".
    EXPECT_EQ(Show(Contents.Extra), "+Extra\\a.txt -c.txt ");
    ASSERT_TRUE(Contents.GeneratedCampaign && Contents.GeneratedCampaignFile);
    EXPECT_EQ(Contents.GeneratedCampaignFile->FileName, u"Foo@ada.Campaign.Kvz");
}

// A pack never holds profiles, settings or other private files, whatever its descriptor names. Somebody else may have
// written the descriptor, and the pack will be published.
TEST_F(TitlePackContents, ExcludePrivateFilesOfTheUser)
{
    const CMwNodRef<CGamePlayerProfile> profile = new CGamePlayerProfile;
    profile->Init();
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(File(u"Config\\Ada.Profile.Kvz"), *profile));
    // A copy outside Config shows that a profile is refused wherever it lies, since other files in
    // Maps are accepted.
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(File(u"Maps\\Copy.Profile.Kvz"), *profile));
    for (const char* path : { "Config/notes.txt", "Cache/x.txt", "Tmp/x.txt", "Packs/x.txt" })
        Files.Disk.Write(std::string("user/") + path, "x");
    WriteDescriptor(R"(<menu><background_image name="Config\notes.txt"/></menu><files>
        <file name="config\Ada.Profile.Kvz"/><file name="Maps\Copy.Profile.Kvz"/><file name="Maps\..\Cache\x.txt"/>
        <file name="..\app\x"/></files>
        <folders><folder name=""/><folder name="Config\"/><folder name="Tmp"/><folder name="Maps"/></folders>)");
    ASSERT_TRUE(Load()) << Error;
    EXPECT_EQ(Show(Contents.OfTitle), "+DrovaSphereTitle.xml ");
    EXPECT_EQ(Show(Contents.Extra), "");
    // These are the two profiles and Cache\x.txt. The path that leads out of the user's folder is
    // rejected without being noted.
    EXPECT_EQ(Contents.Extra.GetRefused().size(), 3u);
    // These are notes.txt and the profile in Config, Tmp\x.txt, and the copy in Maps; a path is
    // noted once even if it is refused again. The empty folder name must add nothing, or
    // Cache\x.txt would turn up here as well.
    EXPECT_EQ(Contents.OfTitle.GetRefused().size(), 4u);
}
