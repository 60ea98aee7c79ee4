/*
 * Checks how files and folders are listed and filtered, using real files that the tests write into
 * an installation. A test lists a folder once and then filters that list in several ways, mostly
 * comparing names. For randomly made folder trees the expected names come from CWalk, which reads
 * the disk itself and shares no code with FilterFids. The other tests use small fixed sets of
 * files for merging, classes, selection and items whose file is gone.
 */
#include "game/files/game_fid.h"

#include "game/user_folders.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>

namespace fs = std::filesystem;

namespace {

constexpr u32 kAnyClass = 0xFFFFFFFF;

// Keeps the order of the list, so comparing the result also checks the sorting.
std::vector<std::string> NamesOf(const CGameFid::List& list)
{
    std::vector<std::string> names;
    for (const auto& item : list) names.push_back(ToUtf8(item->Name));
    return names;
}

// Lists the same files and folders as FilterFids by walking through the folders on the disk.
class CWalk {
public:
    // The arguments mean the same as IsFlat, DropsEmptyFolders and Show in SFilter.
    CWalk(bool isFlat, bool dropsEmpty, CGameFid::EShow show) : m_IsFlat(isFlat), m_DropsEmpty(dropsEmpty), m_Show(show)
    {
    }

    std::vector<std::string> List(std::vector<fs::path> folders, std::string_view base) const
    {
        // Works for folder names of one letter only: each level takes a letter and its separator,
        // so "b\a\" leads to b and then to a. A folder that does not exist gives an empty set of
        // paths, and so an empty list.
        for (; !base.empty(); base.remove_prefix(2)) folders = SubFolders(folders)[std::string(base.substr(0, 1))];
        std::vector<std::string> names;
        // A folder counts as empty if no file lies at any depth in any of the paths merged under
        // its letter. The map yields the letters in order, so the folders need no sorting.
        if (!m_IsFlat && m_Show != CGameFid::EShow::Files)
            for (const auto& [name, below] : SubFolders(folders))
                if (!m_DropsEmpty || !Files(below, true).empty()) names.push_back(name + '\\');
        if (m_Show == CGameFid::EShow::Folders) return names;
        std::vector<std::string> files = Files(folders, m_IsFlat);
        // A directory iterator has no fixed order, and the files may come from two drives.
        std::ranges::sort(files);
        names.insert(names.end(), files.begin(), files.end());
        return names;
    }

private:
    using Folders = std::vector<fs::path>;
    // Groups the direct subfolders by their first letter in lower case. "A" on one drive and "a"
    // on the other thus become one entry with two paths.
    static std::map<std::string, Folders> SubFolders(const Folders& folders)
    {
        std::map<std::string, Folders> found;
        for (const fs::path& folder : folders)
            for (const auto& entry : fs::directory_iterator(folder))
                if (entry.is_directory())
                    found[std::string(1, char(std::tolower(entry.path().filename().string()[0])))].push_back(entry);
        return found;
    }
    // A name that occurs in several folders is returned once for each of them, so duplicates are
    // part of the comparison.
    static std::vector<std::string> Files(const Folders& folders, bool recursive)
    {
        std::vector<std::string> names;
        for (const fs::path& folder : folders)
            for (const auto& entry : fs::directory_iterator(folder)) {
                if (!entry.is_directory())
                    names.push_back(entry.path().filename());
                else if (recursive)
                    std::ranges::copy(Files({ entry }, true), std::back_inserter(names));
            }
        return names;
    }

    const bool m_IsFlat, m_DropsEmpty;
    const CGameFid::EShow m_Show;
};

struct GameFid : testing::Test {
    GameFid() { Restart(); }
    void Restart()
    {
        Files.Restart();
        CreateUserFolders();
    }
    CInstallation Files;
};

} // namespace

TEST_F(GameFid, MergesFoldersOfTheSameNameOnTwoDrives)
{
    Files.Disk.Write("user/Scripts/My Maps/a.Script.txt");
    Files.Disk.Write("app/GameData/Scripts/my maps/b.Script.txt");
    const CGameFid::List all = CGameFid::ListFids(kScriptsFolder, kAnyClass);
    // The root holds nothing but the two spellings of this folder, so a single name shows that
    // they were merged.
    EXPECT_EQ(NamesOf(CGameFid::FilterFids(all, {})).size(), 1u);
    // The listed folder is found whatever its case, with or without the separator at the end.
    for (const char16_t* base : { u"My Maps\\", u"my maps" })
        EXPECT_EQ(NamesOf(CGameFid::FilterFids(all, { .ListedFolder = base })),
                  (std::vector<std::string>{ "a.Script.txt", "b.Script.txt" }));
}

TEST_F(GameFid, ListsTheSameEntriesAsADirectoryWalk)
{
    // With a fixed seed, each run makes the same trees, so the round in a failure message is
    // enough to repeat the case.
    std::mt19937 random(1);
    for (u32 round = 0; round < 8; ++round) {
        const std::vector<fs::path> roots = { Files.Disk.Host / "user/Scripts",
                                              Files.Disk.Host / "app/GameData/Scripts" };
        for (u32 drive = 0; drive < 2; ++drive) {
            fs::remove_all(roots[drive]);
            fs::create_directories(roots[drive]);
            // The two drives differ in the case of their letters, so their folders can meet only
            // if case is ignored.
            const std::string letters = drive ? "abc" : "ABC";
            for (u32 i = 0; i < 6; ++i) {
                std::string path = drive ? "app/GameData/Scripts/" : "user/Scripts/";
                // Goes down 0 to 3 levels, for example to "user/Scripts/A/C/".
                for (u32 depth = random() % 4; depth > 0; --depth) path += std::string(1, letters[random() % 3]) + "/";
                // About one path in three becomes a folder without a file of its own, which gives
                // DropsEmptyFolders something to drop.
                if (random() % 3)
                    Files.Disk.Write(path + std::to_string(random() % 5) + ".txt");
                else
                    fs::create_directories(Files.Disk.Host / path);
            }
        }
        Restart();
        const CGameFid::List all = CGameFid::ListFids(kScriptsFolder, kAnyClass);
        for (const char* base : { "", "a\\", "b\\", "b\\a\\" })
            for (const u32 flags : { 0, 1, 2, 3 })
                for (const auto show : { CGameFid::EShow::Folders, CGameFid::EShow::Files, CGameFid::EShow::Both }) {
                    const CFastStringInt listedFolder = Widen(base);
                    std::vector<std::string> names =
                        NamesOf(CGameFid::FilterFids(all, { .ListedFolder = listedFolder,
                                                            .Show = show,
                                                            .IsFlat = (flags & 1) != 0,
                                                            .DropsEmptyFolders = (flags & 2) != 0 }));
                    // A merged folder may show the spelling of either drive, while CWalk uses
                    // small letters. File names begin with a digit and stay as they are.
                    for (std::string& name : names) name[0] = char(std::tolower(name[0]));
                    EXPECT_EQ(names, CWalk(flags & 1, flags & 2, show).List(roots, base)) << round << base << flags;
                }
    }
}

TEST_F(GameFid, ListsFilesOfSeveralClasses)
{
    // c.txt has neither of the two classes asked for and must be missing from every list below.
    for (const char* name : { "a.tga", "b.wav", "c.txt", "Sub/d.wav" })
        Files.Disk.Write(std::string("user/Maps/") + name);
    const u32 further[] = { ClassIdOf<CPlugFileWav> };
    const auto files = [](const CGameFid::List& list) {
        return NamesOf(CGameFid::FilterFids(list, { .Show = CGameFid::EShow::Files, .IsFlat = true }));
    };
    const CGameFid::List all = CGameFid::ListFids(kMapsFolder, ClassIdOf<CPlugFileTga>, further);
    EXPECT_EQ(files(all), (std::vector<std::string>{ "a.tga", "b.wav", "d.wav" }));
    EXPECT_EQ(files(CGameFid::ListFids(kMapsFolder, ClassIdOf<CPlugFileTga>, further, false)).size(), 2u);

    // The files come first and by name, so this is d.wav, the only one in a subfolder. Its
    // selection must pass to Sub and to no other folder.
    all[2]->Selected = true;
    const auto shown = CGameFid::FilterFids(all, { .Show = CGameFid::EShow::Folders });
    for (const auto& folder : shown) EXPECT_EQ(folder->Selected, folder->Name == u"Sub\\") << ToUtf8(folder->Name);
    ASSERT_TRUE(all[0]->GetFid());
    // The item holds only a link to the file, so it must see that the file is gone.
    all[0]->GetFid()->Folder->RemoveFid(*all[0]->GetFid());
    EXPECT_FALSE(all[0]->GetFid());
    // The name now looks like that of a folder. The three files counted below are this one, d.wav
    // and the item whose file was just removed.
    all[1]->SetFid(u"Untitled\\", all[1]->GetFid(), kMapsFolder);
    EXPECT_EQ(files(all).size(), 3u) << "whatever its name, a file is none of the folders";
    const CMwNodRef<CGameFid> outside = new CGameFid;
    // The file lies in Skins, but the item is set up for the folders of maps, so FilterFids must
    // leave it out.
    outside->SetFid(u"a.tga", Files->GetUserFolder()->GetOrCreateFidByPath(u"Skins\\a.tga"), kMapsFolder);
    EXPECT_TRUE(CGameFid::FilterFids({ outside }, {}).empty());
}

TEST_F(GameFid, RootListingHoldsOnlyTheUserFolder)
{
    Files.Disk.Write("user/Maps/a.tga");
    Files.Disk.Write("app/GameData/Maps/b.tga");
    const CGameFid::List all = CGameFid::ListFids(SSystemStdFolders::kRoots, ClassIdOf<CPlugFileTga>);
    // b.tga has the right class too, but lies in the game's data, which the listing of the root
    // must not merge in.
    EXPECT_EQ(NamesOf(CGameFid::FilterFids(all, { .ListedFolder = u"Maps\\", .Show = CGameFid::EShow::Files })),
              (std::vector<std::string>{ "a.tga" }));
}
