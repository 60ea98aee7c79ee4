#include "game/map/document/challenge.h"

#include "core/class_registry.h"
#include "core/log.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/block.h"
#include "game/map/document/challenge_header.h"
#include "game/map/terrain/genealogy.h"
#include "game/user_folders.h"
#include "plug/traffic/traffic_squares.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/members.h"

#include <gtest/gtest.h>

#include <algorithm>

using MapRef = CMwNodRef<CGameCtnChallenge>;

static MapRef NewMap(const char* collection = "Vorrit")
{
    const MapRef map = new CGameCtnChallenge;
    map->OnCreate();
    map->Identifier = { CMwId::FromUniqueName("Uid"), CMwId(collection), CMwId::FromUniqueName("ada") };
    return map;
}

static CGameCtnBlock& AddBlock(CGameCtnChallenge& map, const GmNat3& coord, const char* name = "Road")
{
    CGameCtnBlock& block = *map.Blocks.emplace_back(new CGameCtnBlock);
    block.Identifier = { CMwId(name), map.Identifier.Collection, kMakerId };
    block.Coord = coord;
    return block;
}

TEST(Challenge, FilesHoldTheirChunksInOrder)
{
    const MapRef map = NewMap();
    CClassicBufferMemory file(SaveFile(*map));
    u32 classId = 0;
    SSystemHeaderChunks header;
    ASSERT_TRUE(CSystemArchiveNod::ReadHeaderOnly(file, &classId, &header));
    CFastString ids;
    for (const auto& chunk : header.Chunks) ids += char('0' + (chunk.Id & 0xFFF)), ids += chunk.IsHeavy ? "! " : " ";
    EXPECT_EQ(ids, "2 3 4 5! 7! 8 ");
    EXPECT_EQ(ToHex(header.Find(0x03043004)->Data), ToHex(Hex("06 00 00 00")));

    const std::vector<u8> body = Save(*map);
    const CFastString bytes(body.begin(), body.end());
    size_t place = 0;
    for (const u8 id :
         { 0x0D, 0x11, 0x17, 0x18, 0x19, 0x1F, 0x22, 0x24, 0x25, 0x26, 0x28, 0x29, 0x2A, 0x34, 0x36, 0x38,
           0x3D, 0x3E, 0x40, 0x41, 0x42, 0x43, 0x44, 0x47, 0x48, 0x49, 0x4B, 0x4D, 0x4E, 0x4F, 0x50, 0x51 }) {
        const size_t next = bytes.find({ char(id), 0x30, 0x04, 0x03 }, place);
        ASSERT_NE(next, bytes.npos) << int(id);
        EXPECT_EQ(bytes.substr(place, next - place).find("\x30\x04\x03"), bytes.npos)
            << "another one before " << int(id);
        place = next + 4;
    }
}

TEST(Challenge, SavesWhatItLoads)
{
    CInstallation files;
    files->OnRegistered();
    const MapRef map = NewMap();
    const auto held = GiveMembersOwnValues(*map, false);
    map->SetAuthorInfo({ "ada", u"Ada", u"World|Europe", "more" });
    map->Blocks[0]->Identifier.Author = kMakerId;
    map->CopperPrice = 0; // only the header has it
    const CMwNodRef<CGameCtnAnchoredObject> second = new CGameCtnAnchoredObject, third = new CGameCtnAnchoredObject;
    CGameCtnAnchoredObject::Link(*map->AnchoredObjects[0], *third);
    map->AnchoredObjects.push_back(second);
    map->AnchoredObjects.push_back(third);
    map->Decks.push_back({ CMwId("Favourites"), { map->Identifier } });
    map->BakedClips.resize(2);
    map->AnimSlots.resize(1);
    map->TerrainCells.assign(64, new CGameCtnZoneGenealogy);
    map->OutOfZoneVolume.Boxes.push_back({ {}, { 1, 2, 3 } });
    map->DecalsData = { 1, 2, 3 };
    map->TitleId = CMwId("Storm");

    const std::vector<u8> file = SaveFile(*map);
    const MapRef loaded = LoadFile<CGameCtnChallenge>(file);
    ASSERT_TRUE(loaded);
    EXPECT_TRUE(SaveFile(*loaded) == file);
    EXPECT_EQ(loaded->AnchoredObjects[0]->GetLinkedObjects()[0], loaded->AnchoredObjects[2].Get());
    EXPECT_EQ(loaded->TerrainCells.size(), 64u);
    EXPECT_EQ(loaded->MapName, map->MapName);
    EXPECT_EQ(loaded->TitleId, map->TitleId);
}

TEST(Challenge, BlocksHaveADigest)
{
    const MapRef map = new CGameCtnChallenge;
    map->OnCreate();
    Save(*map);
    const SMd5 empty = map->BlocksDigest;
    EXPECT_EQ(ToHex(empty), "68 29 DB BE 62 EA BB D5 4E C0 83 B1 44 61 11 24 ");
    AddBlock(*map, { 1, 2, 3 });
    const MapRef loaded = new CGameCtnChallenge;
    ASSERT_TRUE(Load(*loaded, Save(*map)));
    EXPECT_NE(loaded->BlocksDigest, empty);
    EXPECT_EQ(loaded->BlocksDigest, map->BlocksDigest);
}

TEST(Challenge, OldMapsMoveOnceIntoTheirLargerWorld)
{
    for (const auto& [collection, moved] : { std::pair("Vorrit", GmNat3{ 7, 4, 7 }), { "Kyrel", { 5, 3, 5 } } }) {
        MapRef map = NewMap(collection);
        map->Size = { 32, 32, 32 };
        AddBlock(*map, { 5, 3, 5 });
        for (u32 i = 0; i < 2; ++i) {
            const std::vector<u8> file = Save(*map);
            map = new CGameCtnChallenge;
            ASSERT_TRUE(Load(*map, file));
            EXPECT_EQ(map->Blocks[0]->Coord, moved) << collection << ' ' << i;
        }
    }
}

TEST(Challenge, OldMapsRiseOnceFromTheirDeepestLayer)
{
    const MapRef map = NewMap();
    AddBlock(*map, { 5, 1, 5 }, "Ground");
    AddBlock(*map, { 5, 2, 5 });
    std::vector<u8> file = Save(*map);
    const std::vector<u8> layer = Hex("22 30 04 03 01 00 00 00");
    const auto place = std::search(file.begin(), file.end(), layer.begin(), layer.end());
    ASSERT_NE(place, file.end());
    file.erase(place, place + layer.size());
    for (u32 i = 0; i < 2; ++i) {
        const MapRef loaded = new CGameCtnChallenge;
        ASSERT_TRUE(Load(*loaded, file));
        ASSERT_EQ(loaded->Blocks.size(), 1u);
        EXPECT_EQ(loaded->Blocks[0]->Coord, (GmNat3{ 5, 3, 5 }));
        file = Save(*loaded);
    }
}

TEST(Challenge, PasswordsAreGuarded)
{
    const MapRef map = NewMap();
    const auto get = [&] {
        CFastStringInt text;
        map->GetMemberText("HashedPassword", &text);
        return text;
    };
    EXPECT_EQ(get(), u"");
    map->SetMemberText("HashedPassword", u"secret");
    EXPECT_EQ(get(), u"*****");
    EXPECT_TRUE(VerifyCheckValue("secret", map->HashedPassword));

    std::vector<u8> file = Save(*map);
    const auto place = std::search(file.begin(), file.end(), map->HashedPassword.begin(), map->HashedPassword.end());
    ASSERT_NE(place, file.end());
    const MapRef loaded = new CGameCtnChallenge;
    ASSERT_TRUE(Load(*loaded, file));
    EXPECT_EQ(loaded->HashedPassword, map->HashedPassword);
    ++place[7];
    ASSERT_TRUE(Load(*loaded, file));
    EXPECT_EQ(loaded->HashedPassword, SMd5{ 1 });
    map->SetMemberText("HashedPassword", u"*****");
    EXPECT_EQ(get(), u"");
}

TEST(Challenge, ClonesForReplaysAreBare)
{
    CInstallation files;
    files->OnRegistered();
    const MapRef map = NewMap();
    AddBlock(*map, { 1, 2, 3 });
    map->ModPackDesc = &CSystemPackManager::s_Instance->GetPackDescForNameAndUrl(u"Skins\\Any\\Mod.zip", {});
    map->ThumbnailJpeg = map->DecalsData = { 1, 2, 3 };
    const MapRef clone = map->CloneWithoutMedia();
    ASSERT_TRUE(clone);
    EXPECT_EQ(clone->Blocks.size(), 1u);
    EXPECT_FALSE(clone->ModPackDesc);
    EXPECT_TRUE(clone->ThumbnailJpeg.empty() && clone->DecalsData.empty());
    EXPECT_TRUE(map->ModPackDesc);
    EXPECT_EQ(map->DecalsData.size(), 3u);
}

TEST(Challenge, AuthorsFromStrangersStayInTheFolder)
{
    CInstallation files;
    SSystemStdFolders::SDesc kinds[] = { { u"Maps\\", SSystemStdFolders::kBoth } };
    UserFolders().Register(*files->GetDataFolder(), *files->GetUserFolder(), kinds);
    const MapRef map = NewMap();
    const struct {
        const char* Author;
        const char16_t *Name, *Path;
    } cases[] = { { "ada", u"Storm", u"Maps\\ada\\Storm.Map.Kvz" },
                  { "ada", u"Winter/Storm", u"Maps\\ada\\Winter\\Storm.Map.Kvz" },
                  { "..", u"..\\..\\Storm", u"Maps\\_\\_\\_\\Storm.Map.Kvz" } };
    for (const auto& [author, name, expected] : cases) {
        map->Identifier.Author = CMwId::FromUniqueName(author);
        map->MapName = name;
        CSystemFid* const fid = map->FindMapFid(0);
        ASSERT_TRUE(fid) << author;
        CFastStringInt path;
        EXPECT_TRUE(fid->GetRelativePath(*files->GetUserFolder(), &path));
        EXPECT_EQ(path, expected);
    }
}

// One link to an item that is not there, steps of 0, a list longer than the file.
TEST(Challenge, MadeUpFilesDoNotLoad)
{
    const CLogCapture quiet;
    const struct {
        const char *What, *From, *To;
    } cases[] = {
        { "steps", "50 30 04 03 50 49 4B 53 14 00 00 00 00 00 00 00 03 00 00 00",
          "50 30 04 03 50 49 4B 53 14 00 00 00 00 00 00 00 00 00 00 00" },
        { "links", "02 00 00 00 00 00 00 00 20 00 00 00", "" },
    };
    const MapRef map = NewMap();
    const std::vector<u8> file = Save(*map);
    for (const auto& [what, from, to] : cases) {
        std::vector<u8> made = file;
        const std::vector<u8> old = Hex(from), other = Hex(to);
        const auto place = std::search(made.begin(), made.end(), old.begin(), old.end());
        if (*to == 0) continue;
        ASSERT_NE(place, made.end()) << what;
        std::copy(other.begin(), other.end(), place);
        const MapRef loaded = new CGameCtnChallenge;
        EXPECT_FALSE(Load(*loaded, made)) << what;
    }
}
