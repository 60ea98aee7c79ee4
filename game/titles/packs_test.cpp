/*
 * Exercises CGamePacks and CGameTitleData on real pack files inside a test installation. The
 * fixture writes small packs below the user's folder; the tests then scan, install, open or
 * uninstall them and look at which files show up among the user's. Where packs compete for one
 * path, their contents differ in length, so the size of the visible file tells which one has won.
 */
#include "game/titles/packs.h"

#include "core/text/encode.h"
#include "game/user_folders.h"
#include "system/config/config.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

namespace {

struct Packs : testing::Test {
    Packs() { CreateUserFolders(); }

    // Writes a pack with one file.
    template <class T = CPlugFilePack>
    void Write(std::u16string_view path, std::u16string_view file, const CPlugFilePack::SHeader& header = {},
               std::string_view content = "text")
    {
        CSystemFid& source = *Files->GetUserFolder()->GetOrCreateFidByPath(u"Tmp\\source");
        // ASSERT_ macros leave only the function they stand in, so this helper has to return void,
        // and the calling test goes on after a failure here.
        ASSERT_TRUE(source.WriteContent(content));
        const CMwNodRef<T> pack = new T;
        // The assignment is compiled only for CPlugFilePack, so T may be a container without such
        // a header. `header` is then ignored.
        if constexpr (std::is_same_v<T, CPlugFilePack>) pack->Header = header;
        ASSERT_TRUE(pack->OpenForWriting(*Files->CreateFidByPath(path)) && pack->AddFile(source, file));
        ASSERT_TRUE(pack->CloseWriting());
    }
    bool HasUserFile(std::u16string_view path) const
    {
        // A Fid can be in the folder with no file behind it, for example after a pack is
        // uninstalled, so finding one is not enough.
        const CSystemFid* const file = Files->GetUserFolder()->GetFidByPath(path);
        return file && file->Exists();
    }

    // Stands before Installed because members are destroyed in reverse order: the destructor of
    // CGamePacks still uninstalls packs whose files belong to this installation.
    CInstallation Files;
    CGamePacks Installed;
};

} // namespace

TEST_F(Packs, OnlyTheNewestFullPackOfATitleIsInstalled)
{
    using SHeader = CPlugFilePack::SHeader;
    const auto of = [](u64 date, u32 flags = 0) {
        return SHeader{ .Flags = flags, .CreationDate = date, .UsageSubDir = "TitlePack", .TitleId = "Desert" };
    };
    Write(u":user:\\Packs\\Old.Pack.Kvz", u"old", of(1));
    Write(u":user:\\PacksCache\\New.Pack.Kvz", u"new", of(2));
    // The stub has the latest date, 3, but ScanAndInstall sorts stubs before whole packs, so New
    // with date 2 comes last and wins the title.
    Write(u":user:\\Packs\\Impostor.Pack.Kvz", u"impostor", of(3, CPlugFilePack::kIsTitleStub));
    // The upper case shows that packs of the game's own data are recognized, and refused,
    // regardless of case.
    Write(u":user:\\Packs\\Data.Pack.Kvz", u"data", { .UsageSubDir = ":DATA:\\Media" });
    Write(u":user:\\Packs\\Horns.Pack.Kvz", u"horn", { .UsageSubDir = "Skins\\Horns" });
    Installed.ScanAndInstall();
    // Of five packs, two are left: Old and the stub lose to New, and the data pack is refused.
    ASSERT_EQ(Installed.Get().size(), 2u);
    EXPECT_TRUE(HasUserFile(u"Skins\\Horns\\horn"));
    // Packs are installed by date: Horns has date 0 and New has date 2, so index 1 is the title
    // pack.
    const CSystemFids* const title = Installed.Get()[1]->GetRootFolder();
    EXPECT_TRUE(const_cast<CSystemFids*>(title)->GetFidByPath(u"new"));
    EXPECT_FALSE(HasUserFile(u"new"));

    // The title's content is among the user's files while the title is open.
    CSystemFid* const packs[] = { &Installed.Get()[1]->Fid->GetMaster() };
    // OpenTitle reads the file into a pack object of its own, so the installed one keeps its files
    // in the title's folder, and they still exist after CloseTitle.
    ASSERT_TRUE(Installed.OpenTitle(packs));
    EXPECT_EQ(Installed.GetFilesInOpenTitle().size(), 1u);
    EXPECT_TRUE(HasUserFile(u"new"));
    Installed.CloseTitle();
    EXPECT_FALSE(HasUserFile(u"new"));
    EXPECT_TRUE(const_cast<CSystemFids*>(title)->GetFidByPath(u"new")->Exists());
    Installed.UninstallAll();
    EXPECT_FALSE(HasUserFile(u"Skins\\Horns\\horn"));
}

// Two packs hold the same file, because their author has published a pack again under another name. The file of the
// newer pack counts.
TEST_F(Packs, FileInSeveralPacksComesFromTheNewestPack)
{
    const CFastStringInt first = u":user:\\Packs\\Cup 1.Pack.Kvz", second = u":user:\\Packs\\Cup 2.Pack.Kvz";
    // The contents are 1 and 3 bytes long, so a size of 3 below means that the file comes from the
    // second pack.
    Write(first, u"Maps\\A", { .CreationDate = 1 }, "1");
    Write(second, u"Maps\\A", { .CreationDate = 2 }, "two");
    // Looks the Fid up on each call, because installing or uninstalling a pack may put another one
    // at this path.
    const auto getSize = [&] { return Files->GetUserFolder()->GetFidByPath(u"Maps\\A")->GetSize(); };
    const auto install = [&](const CFastStringInt& path) {
        CSystemFid& file = *Files->GetFidByPath(path);
        Installed.Uninstall(file);
        ASSERT_TRUE(Installed.Install(file, CGamePacks::Read(file)));
    };
    Installed.ScanAndInstall();
    EXPECT_EQ(getSize(), 3u);
    // Uninstalling the newer pack brings the file of the older one back, with 1 byte.
    Installed.Uninstall(*Files->GetFidByPath(second));
    EXPECT_EQ(getSize(), 1u);
    install(second);
    EXPECT_EQ(getSize(), 3u);
    // Date 1 is not later than date 2, so the reinstalled older pack may not hide the file of the
    // newer one, even though it is installed last.
    install(first);
    EXPECT_EQ(getSize(), 3u);
    Installed.UninstallAll();
    EXPECT_FALSE(HasUserFile(u"Maps\\A"));
}

// The next version of a title replaces the former one if both are by the same author, and come from the online storage.
// Packs from there are named after their content.
TEST_F(Packs, NextVersionByTheSameAuthorDeletesTheOldPack)
{
    // Imitates a download. The file name has to be the checksum of the pack, which is known only
    // once the pack is written, so it is first written to Tmp and then copied under its final
    // name.
    const auto fetch = [&](const char* author, u64 date, u32 flags = 0) {
        Write(u":user:\\Tmp\\Fetched.Pack.Kvz", u"file",
              { .Flags = flags,
                .CreationDate = date,
                .AuthorLogin = author,
                .UsageSubDir = "TitlePack",
                .TitleId = "Desert" });
        const SSha256 checksum = CGamePacks::Read(*Files->GetFidByPath(u":user:\\Tmp\\Fetched.Pack.Kvz"))->Checksum;
        const std::string name =
            BytesToHex({ reinterpret_cast<const char*>(checksum.data()), checksum.size() }) + ".Pack.Kvz";
        Files.Disk.Write("user/Packs/" + name, Files.Disk.Read("user/Tmp/Fetched.Pack.Kvz"));
        CSystemFid& file = *Files->GetFidByPath(u":user:\\Packs\\" + Widen(name));
        EXPECT_TRUE(Installed.Install(file, CGamePacks::Read(file)));
        return Files.Disk.Host / "user/Packs" / name;
    };
    // The pack of date 1 survives the next two: eve is another author, and the third pack is a
    // stub, for which DeleteFormerVersions returns at once. Only the whole pack of date 4, by ada
    // again, deletes it.
    const auto first = fetch("ada", 1);
    fetch("eve", 2);
    fetch("ada", 3, CPlugFilePack::kIsTitleStub);
    EXPECT_TRUE(std::filesystem::exists(first));
    fetch("ada", 4);
    EXPECT_FALSE(std::filesystem::exists(first));
}

TEST_F(Packs, FilesOfATitleHideThoseOfItsBaseTitle)
{
    // Writes a pack with two files of the same content: one named after its text, and one named
    // "common", which both packs hold.
    const auto write = [this](const char16_t* path, const char* text) {
        CSystemFid& own = *Files->GetUserFolder()->GetOrCreateFidByPath(u"Tmp\\own");
        CSystemFid& common = *Files->GetUserFolder()->GetOrCreateFidByPath(u"Tmp\\common");
        CPlugFilePack pack;
        EXPECT_TRUE(own.WriteContent(text) && common.WriteContent(text));
        EXPECT_TRUE(pack.OpenForWriting(*Files->CreateFidByPath(path)) &&
                    pack.AddFile(own, u"Maps\\" + CFastStringInt(Widen(text))) &&
                    pack.AddFile(common, u"Maps\\common") && pack.CloseWriting());
        return Files->CreateFidByPath(path);
    };
    // The order matters: the title's own pack comes first, then its base, and the first one to
    // hold a name keeps it.
    CSystemFid* const packs[] = { write(u":user:\\Packs\\A.Pack.Kvz", "title"),
                                  write(u":user:\\Packs\\B.Pack.Kvz", "base") };
    ASSERT_TRUE(Installed.OpenTitle(packs));
    // Two files come from the title and one from the base. The base's "common" is left out, and
    // the 5 bytes of "title", not the 4 of "base", show whose file is visible.
    EXPECT_EQ(Installed.GetFilesInOpenTitle().size(), 3u);
    EXPECT_TRUE(HasUserFile(u"Maps\\base"));
    EXPECT_EQ(Files->GetUserFolder()->GetFidByPath(u"Maps\\common")->GetSize(), 5u);
    Installed.CloseTitle();
    for (const char16_t* const name : { u"Maps\\title", u"Maps\\base", u"Maps\\common" })
        EXPECT_FALSE(HasUserFile(name));
}

// Settings are never hidden, and the title's author sees the files on the disk.
TEST_F(Packs, OpenTitleHidesUserFilesExceptFromItsAuthor)
{
    CSystemFids& user = *Files->GetUserFolder();
    CSystemFid *const own = user.GetOrCreateFidByPath(u"Maps\\A"), *const settings =
                                                                       &user.GetOrCreateFolderByPath(u"Config\\")
                                                                            .AddFid(u"A");
    CPlugFilePack pack;
    pack.Header.AuthorLogin = "ada";
    for (CSystemFid* const file : { own, settings }) ASSERT_TRUE(file->WriteContent("new"));
    CSystemFid* const packs[] = { Files->CreateFidByPath(u":user:\\Packs\\A.Pack.Kvz") };
    ASSERT_TRUE(pack.OpenForWriting(*packs[0]) && pack.AddFile(*own, u"Maps\\A") &&
                pack.AddFile(*settings, u"Config\\A") && pack.CloseWriting());
    // The pack keeps the 3 bytes of "new", while the files on the disk now have the 5 bytes of
    // "older".
    for (CSystemFid* const file : { own, settings }) ASSERT_TRUE(file->WriteContent("older"));
    // The second round for bob shows that nothing is left over from the author's round.
    for (const char* const player : { "bob", "ada", "bob" }) {
        SCOPED_TRACE(player);
        ASSERT_TRUE(Installed.OpenTitle(packs, [=](const CFastString& login) { return login == player; }));
        EXPECT_EQ(user.GetFidByPath(u"Maps\\A")->GetSize(), player == CFastString("ada") ? 5u : 3u);
        EXPECT_EQ(user.GetFidByPath(u"Config\\A"), settings);
        EXPECT_EQ(settings->GetSize(), 5u);
        // Scans the disk while the file is hidden. The Fid held from before must still lead to the
        // 5 bytes on the disk, and no second Fid for the same file may be left after closing.
        user.Browse(true);
        EXPECT_EQ(own->GetSize(), 5u) << "for who has it";
        Installed.CloseTitle();
        EXPECT_EQ(user.GetFidByPath(u"Maps\\A"), own);
        EXPECT_EQ(own->Folder->Leaves.size(), 1u);
    }
}

TEST_F(Packs, PacksWithTheSameNameKeepTheirOwnFiles)
{
    // Both packs have the same file name, but different title ids, so that ScanAndInstall drops
    // neither. Their contents stay apart because InstallFiles uses the name of the pack's folder,
    // Packs or PacksCache, in the path.
    for (const CFastStringInt folder : { u"Packs", u"PacksCache" })
        Write(u":user:\\" + folder + u"\\Race.Pack.Kvz", u"DrovaSphereTitle.xml",
              { .UsageSubDir = "TitlePack", .TitleId = ToUtf8(folder) });
    Installed.ScanAndInstall();
    ASSERT_EQ(Installed.Get().size(), 2u);
    for (const CGamePacks::FPack& pack : Installed.Get()) EXPECT_EQ(pack->ListFids().size(), 1u);
}

// The author of a pack cannot put profiles and settings into the player's game.
TEST_F(Packs, LeaveTheSettingsAlone)
{
    Write(u":user:\\Packs\\A.Pack.Kvz", u"Config\\User.Profile.Kvz");
    // Aims at the closed folder by way of ".." and in upper case. The next pack tries to climb out
    // of the user's folder, but its file ends up right in it.
    Write(u":user:\\Packs\\B.Pack.Kvz", u"User.Profile.Kvz", { .UsageSubDir = "Maps\\..\\CONFIG" });
    Write(u":user:\\Packs\\C.Pack.Kvz", u"notes", { .UsageSubDir = "..\\.." });
    Installed.ScanAndInstall();
    EXPECT_EQ(Installed.Get().size(), 3u);
    EXPECT_FALSE(HasUserFile(u"Config\\User.Profile.Kvz"));
    EXPECT_TRUE(HasUserFile(u"notes"));
}

TEST_F(Packs, TextureSettingSelectsTheLowOrHighDetailPack)
{
    for (const char16_t* name : { u"Foo", u"Foo_LD", u"Foo_HD", u"Bar" })
        Write(CFastStringInt(u":user:\\PacksCache\\") + name + u".Pack.Kvz", CFastStringInt(u"Media\\") + name);
    const CMwNodRef<CSystemConfig> config = new CSystemConfig;
    CSystemConfig::s_Instance = config.Get();
    CSystemFids* const folders[] = { Files->GetFolderByPath(u":user:\\PacksCache\\") };
    const auto install = [&](std::string_view title, u32 detail) {
        config->SkinTextureDefinitionMode = detail;
        // A new object for each call, so that no container of the previous call is still held.
        CGameTitleData data;
        CFastString names;
        for (const CSystemFid* const file : data.Install(title, folders)) names += ToUtf8(file->FileName) + ' ';
        return names;
    };
    // Detail 0 leaves out both _LD and _HD, and "foo" matches "Foo" because case is ignored. The
    // names returned are those of the files inside the packs, in the order of the pack names.
    EXPECT_EQ(install("foo", 0), "Foo ");
    EXPECT_EQ(install("Foo", 1), "Foo Foo_LD ");
    EXPECT_EQ(install("Foo", 2), "Foo Foo_HD ");
    EXPECT_EQ(install("", 0), ""); // an empty name installs nothing
    // FindDataFiles reads this pointer, which would otherwise outlive the config object of this
    // test.
    CSystemConfig::s_Instance = nullptr;
}
