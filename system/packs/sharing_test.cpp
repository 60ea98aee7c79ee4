/*
 * Checks what decides whether a file may go to other players, and what a map can reach by naming a
 * file or an address. The fixture sets up a pack manager with standard folders and a cache in a
 * test installation. A test first puts files or links on the disk and then looks them up as
 * CSystemFid objects. It passes these to GetSharing, or names them to ResolvePackDescRef as a map
 * would, and compares the outcome.
 */
#include "system/packs/sharing.h"

#include "system/packs/author_files.h"
#include "system/packs/pack_manager.h"
#include "tests/installation.h"

#include <algorithm>
#include <filesystem>

#include <gtest/gtest.h>

namespace {

struct Sharing : testing::Test {
    Sharing()
    {
        constexpr SSystemStdFolders::SDesc kKinds[] = {
            { u"Maps\\", SSystemStdFolders::kBoth },    { u"Skins\\", SSystemStdFolders::kBoth },
            { u"Scripts\\", SSystemStdFolders::kBoth }, { u"ScreenShots\\", SSystemStdFolders::kOfUser },
            { u"Cache\\", SSystemStdFolders::kOfUser },
        };
        Folders.Register(*Files->GetDataFolder(), *Files->GetUserFolder(), kKinds);
        Manager->SetStdFolders(Folders);
        // The 4 is the index of Cache in kKinds, counted from 0, so a new entry in front of Cache
        // has to shift it.
        Manager->SetCacheFolder(Folders.GetFolder(SSystemStdFolders::kOfUser, 4), 1000);
    }
    // `name` is relative to the user's folder and has forward slashes. The bytes go to the disk
    // before the lookup, so the result refers to a file that exists.
    CSystemFid& Write(const std::string& name, const std::string& content = "secret")
    {
        Files.Disk.Write("user/" + name, content);
        return Find(name);
    }
    // `target` starts at the root of the test disk, not at the user's folder, so that a link can
    // lead out to places such as elsewhere. create_symlink makes no folders, so the parents of the
    // link come first.
    void Link(const std::string& name, const std::string& target)
    {
        create_directories((Files.Disk.Host / "user" / name).parent_path());
        std::filesystem::create_symlink(Files.Disk.Host / target, Files.Disk.Host / "user" / name);
    }
    CSystemFid& Find(const std::string& name) { return *Files->GetUserFolder()->GetOrCreateFidByPath(Widen(name)); }

    // Members are destroyed in reverse order, so the reference to the manager goes before the
    // folders and files that it was given.
    CInstallation Files;
    SSystemStdFolders Folders;
    const CMwNodRef<CSystemPackManager> Manager = new CSystemPackManager;
};

} // namespace

TEST_F(Sharing, DependsOnTheFolderAndTypeOfAFile)
{
    using enum ESharing;
    // The files all hold the same text, so the differences come from their names. GetSharing takes
    // the strictest of several verdicts: Body.fbx lies in Skins, which gives ByName, but its type
    // gives IfChosen, and the lower value wins.
    for (const auto& [name, sharing] : std::initializer_list<std::pair<const char*, ESharing>>{
             { "Skins/Any/Sign.dds", ByName },
             { "Media/Images/Sign.png", ByName },
             { "Media/Musics/Song.ogg", ByName },
             { "skins/Stadium/Mod/Sand.zip", ByName },
             { "Skins/Vehicles/Body.fbx", IfChosen },
             { "Skins/Notes.txt", IfChosen },
             { "Blocks/Kyrel/Rock_D.tga", WithItems },
             { "WorkBlocks/Kyrel/Texture/Rock_D.tga", WithItems },
             { "WorkBlocks/Kyrel/Rock.fbx", IfChosen },
             { "Scripts/Modes/Cup.Script.txt", IfChosen },
             { "ScreenShots/ScreenShot00001.tga", IfChosen },
             { "Holiday.jpg", IfChosen },
             { "Config/Picture.dds", Never },
             { "Cache/Picture.dds", Never },
             { "Tmp/Picture.dds", Never },
         })
        EXPECT_EQ(GetSharing(Write(name)), sharing) << name;
}

// A link to a single file may have come in an archive from the web, so the file is not shared. A whole folder that the
// player keeps elsewhere may be shared.
TEST_F(Sharing, LinksToSingleFilesAreNeverShared)
{
    using enum ESharing;
    Write("Config/Key.dds");
    Files.Disk.Write("elsewhere/Sign.dds", "sign");
    Link("Skins/Web/Key.dds", "user/Config/Key.dds");
    Link("Skins/Web/Far.dds", "elsewhere/Sign.dds");
    // A hard link has no target to follow, so this name looks like an ordinary file in Skins.
    // IsAmongSettings detects it by looking for the same file in Config.
    create_hard_link(Files.Disk.Host / "user/Config/Key.dds", Files.Disk.Host / "user/Skins/Web/HardLink.dds");
    Link("Skins/Settings", "user/Config");
    Link("Skins/Project", "elsewhere");
    Link("Media", "elsewhere");
    EXPECT_EQ(GetSharing(Find("Skins/Web/Key.dds")), Never);
    EXPECT_EQ(GetSharing(Find("Skins/Web/Far.dds")), Never);
    EXPECT_EQ(GetSharing(Find("Skins/Web/HardLink.dds")), Never);
    EXPECT_EQ(GetSharing(Find("Skins/Settings/Key.dds")), Never);
    // Project leads out of Skins, so the place gives at most IfChosen, although a picture in Skins
    // would get ByName. Sign.dds is an ordinary file within Project, which keeps it from Never.
    EXPECT_EQ(GetSharing(Find("Skins/Project/Sign.dds")), IfChosen);
    // Here the top folder itself is the link. The file still lies where Media leads, so the place
    // does not lower the result.
    EXPECT_EQ(GetSharing(Find("Media/Sign.dds")), ByName);
    const CAuthorFiles map(nullptr, false);
    // The checksum is of other bytes, so the lookup has to go by the name. It must succeed for
    // both files, although GetSharing gives Never for the first and IfChosen for the second.
    for (const char16_t* const name : { u"Skins\\Web\\Far.dds", u"Skins\\Project\\Sign.dds" })
        EXPECT_EQ(Manager->ResolvePackDescRef(ComputeSha256("as it was"), name, "")->GetFid(), &Find(ToUtf8(name)))
            << "its owners see what they have";
}

// A map from another player may name any file as a sign, and a host gives the signs of a map to all players. So a
// private file must not be found by its name alone.
TEST_F(Sharing, OnlySignsAreFoundByNameAlone)
{
    struct SCase {
        const char* Name;
        bool IsFound;
    };
    for (const auto& [name, isFound] :
         { SCase{ "Skins/Any/Sign.dds", true }, SCase{ "Maps/My Maps/Final.dds", false },
           SCase{ "Scripts/Modes/Cup.Script.txt", false }, SCase{ "ScreenShots/ScreenShot00001.tga", false } }) {
        // The name serves as the content, so each file has a checksum of its own, which the last
        // check of the loop computes again from `name`.
        CSystemFid& file = Write(name, name);
        CFastStringInt path = Widen(std::string(name));
        std::ranges::replace(path, u'/', u'\\');
        // The unknown case must run first, because GetPackDescForFid makes the file known to the
        // manager, and nothing here undoes that.
        for (const bool isKnown : { false, true }) {
            if (isKnown) Manager->GetPackDescForFid(file);
            for (const bool isByOwner : { false, true })
                for (const SSha256& checksum : { SSha256(), ComputeSha256("nobody has it") })
                    for (const char* const url : { "", "http://x/a" }) {
                        // No result is set for a sign with an address, so a sign runs through 8
                        // combinations and the other files through 16.
                        if (isFound && *url) continue;
                        const CAuthorFiles files(nullptr, isByOwner);
                        const CSystemPackDesc* const meant = Manager->ResolvePackDescRef(checksum, path, url);
                        ASSERT_TRUE(meant);
                        EXPECT_EQ(meant->GetFid() == &file, isFound) << name << isKnown << isByOwner << url;
                    }
        }
        // The right checksum shows that exactly these bytes are meant, so here the private files
        // are found too.
        EXPECT_EQ(Manager->ResolvePackDescRef(ComputeSha256(name), path, "")->GetFid(), &file)
            << "the owner has it already";
    }
}

// A map can name a file, such as a sign, by its checksum and an address. The index does not save this address, and the
// next map with the same sign replaces it. Otherwise, the author of the first map that a player opens could replace the
// sign on all other maps.
TEST_F(Sharing, UrlsFromMapsAreNotSavedInTheIndex)
{
    const SSha256 checksum = ComputeSha256("sign");
    // Writes a reference with the address `url`, as a map would, and reads it back from the same
    // buffer. Reading replaces `desc`, so the caller gets the description that the manager knows,
    // not the one made here.
    const auto read = [&](const char* url) {
        CClassicBufferMemory file;
        CClassicArchive writer(file, CClassicArchive::Writes), reader(file, CClassicArchive::Reads);
        CMwNodRef<CSystemPackDesc> desc(new CSystemPackDesc(checksum, u"Skins\\Sign.dds", nullptr, nullptr));
        desc->SetUrl(url);
        CSystemPackManager::ArchivePackDescRef(writer, &desc, false);
        file.Close();
        CSystemPackManager::ArchivePackDescRef(reader, &desc, false);
        return desc;
    };
    // The content must be exactly the text behind `checksum`, because the name of the cached file
    // is made from that checksum.
    CSystemFid& cached = Write("Cache/" + CSystemPackDesc::ChecksumToText(checksum).substr(2) + ".dds", "sign");
    CSystemPackDesc& sign = Manager->FindOrCreatePackDesc(checksum, u"Skins\\Sign.dds", &cached);
    // Reading must return the description made above, not a second one for the same checksum.
    // Otherwise the next check would look at the wrong object.
    EXPECT_EQ(read("http://eve/a").Get(), &sign);
    EXPECT_EQ(sign.Url, "http://eve/a");
    EXPECT_EQ(read("http://ann/a").Get(), &sign);
    EXPECT_EQ(sign.Url, "http://ann/a") << "the latest map knows best where its signs are";
    Manager->SaveCache();
    // `sign` still has an address at this point, so the index would show it if SaveCache wrote it.
    // Both addresses begin with "http:", so one search covers them.
    EXPECT_EQ(Files.Disk.Read("user/Config/checksum.txt").find("http:"), std::string::npos);
}
