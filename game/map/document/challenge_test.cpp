/*
 * Tests the map as a whole: its stored form, the repairs made while loading older files, and what
 * is derived from it, such as digests, medal texts, paths, the XML summary and the traffic paths.
 * Most tests build a small map with `NewMap` and `AddBlock`, save it to memory, sometimes edit the
 * bytes, and load them into another map. Tests that need real files or packs set up a
 * `CInstallation` first.
 */
#include "game/map/document/challenge.h"

#include "core/log.h"
#include "core/text/encode.h"
#include "core/text/xml_tree.h"
#include "game/clips/clip_group.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/block.h"
#include "game/map/catalog/collection.h"
#include "game/map/decoration/decoration.h"
#include "game/map/decoration/mood.h"
#include "game/map/document/challenge_header.h"
#include "game/map/document/challenge_script.h"
#include "game/map/document/challenge_traffic_elem_desc.h"
#include "game/map/object_info.h"
#include "game/map/terrain/genealogy.h"
#include "game/nod.h"
#include "game/user_folders.h"
#include "hms/lightmap/cache/cache_small.h"
#include "hms/lightmap/light_map.h"
#include "plug/traffic/traffic_squares.h"
#include "script/engine.h"
#include "system/packs/pack_manager.h"
#include "tests/allocations.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/members.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

using MapRef = CMwNodRef<CGameCtnChallenge>;

static MapRef NewMap(const char* collection = "Vorrit")
{
    const MapRef map = new CGameCtnChallenge;
    map->OnCreate();
    map->Identifier = { CMwId::FromUniqueName("Uid"), CMwId(collection), CMwId::FromUniqueName("ada") };
    return map;
}

// Takes the collection from the map, so the map's identifier must be set before. The reference
// stays valid when more blocks are added, because the list holds references to blocks and not the
// blocks themselves.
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
    // Writes each header chunk as a digit, with "!" if it is heavy. This works for ids up to 9.
    for (const auto& chunk : header.Chunks) ids += char('0' + (chunk.Id & 0xFFF)), ids += chunk.IsHeavy ? "! " : " ";
    EXPECT_EQ(ids, "2 3 4 5! 7! 8 ");
    EXPECT_EQ(ToHex(header.Find(0x03043004)->Data), ToHex(Hex("06 00 00 00")));

    const std::vector<u8> body = Save(*map);
    const CFastString bytes(body.begin(), body.end());
    size_t place = 0;
    for (const u8 id :
         { 0x0D, 0x11, 0x17, 0x18, 0x19, 0x1F, 0x22, 0x24, 0x25, 0x26, 0x28, 0x29, 0x2A, 0x34, 0x36, 0x38,
           0x3D, 0x3E, 0x40, 0x41, 0x42, 0x43, 0x44, 0x47, 0x48, 0x49, 0x4B, 0x4D, 0x4E, 0x4F, 0x50, 0x51 }) {
        // Looks for the next expected id after the previous one, so a chunk in the wrong place is
        // not found.
        const size_t next = bytes.find({ char(id), 0x30, 0x04, 0x03 }, place);
        ASSERT_NE(next, bytes.npos) << int(id);
        // The last three bytes of an id are the same for all chunks of the map. Finding them in
        // between would mean a chunk that the list above lacks.
        EXPECT_EQ(bytes.substr(place, next - place).find("\x30\x04\x03"), bytes.npos)
            << "another one before " << int(id);
        // Steps over the found id, or the next check would meet its bytes again.
        place = next + 4;
    }
}

TEST(Challenge, SavesWhatItLoads)
{
    CInstallation files;
    files->OnRegistered();
    const MapRef map = NewMap();
    const auto held = GiveMembersOwnValues(*map, false);
    map->ClipPodium = new CGameCtnMediaClip;
    map->SetAuthorInfo({ "ada", u"Ada", u"World|Europe", "more" });
    map->Blocks[0]->Identifier.Author = kMakerId;
    // Empties the price and the decoration's name, because only the header of the file holds them, and LoadFile does
    // not read the header.
    map->CopperPrice = 0;
    map->Decoration->Name.clear();
    const CMwNodRef<CGameCtnAnchoredObject> second = new CGameCtnAnchoredObject, third = new CGameCtnAnchoredObject;
    // Links the first item to the one that will be third. Skipping the second shows that the
    // stored link leads to the right item and not just to the next.
    CGameCtnAnchoredObject::Link(*map->AnchoredObjects[0], *third);
    map->AnchoredObjects.push_back(second);
    map->AnchoredObjects.push_back(third);
    map->Decks.push_back({ CMwId("Favourites"), { map->Identifier } });
    map->BakedClips.resize(2);
    map->AnimSlots.resize(1);
    // `new` runs once here, so the 64 cells share one object.
    map->TerrainCells.assign(64, new CGameCtnZoneGenealogy);
    map->OutOfZoneVolume.Boxes.push_back({ {}, { 1, 2, 3 } });
    map->DecalsData = { 1, 2, 3 };
    map->TitleId = CMwId("Storm");
    map->Difficulty = EMapDifficulty::Red;

    const std::vector<u8> file = SaveFile(*map);
    const MapRef loaded = LoadFile<CGameCtnChallenge>(file);
    ASSERT_TRUE(loaded);
    // Comparing the two files byte by byte also covers members that are not named below.
    EXPECT_TRUE(SaveFile(*loaded) == file);
    // The link must lead to the loaded map's own third item.
    EXPECT_EQ(loaded->AnchoredObjects[0]->GetLinkedObjects()[0], loaded->AnchoredObjects[2].Get());
    EXPECT_EQ(loaded->TerrainCells.size(), 64u);
    EXPECT_EQ(loaded->MapName, map->MapName);
    EXPECT_EQ(loaded->TitleId, map->TitleId);
    EXPECT_EQ(loaded->Difficulty, EMapDifficulty::Red);
}

// A program without the map's collection keeps what the header says.
TEST(Challenge, IsTheSameFileWhenItWasOnlyOpenedAndSaved)
{
    CInstallation files;
    files->OnRegistered();
    const auto getPath = [&](const char16_t* name) { return files.Disk.Path + u"user\\" + name; };
    const MapRef map = NewMap();
    map->SetAuthorInfo({ "ada", u"Ada", u"World|Europe", "more" });
    map->CopperPrice = 7;
    map->ThumbnailJpeg = { 1, 2, 3 };
    const CMwNodRef<CGameCtnCollection> collection = new CGameCtnCollection;
    collection->GetIdPtr()->Value = CMwId("Vorrit").Value;
    // The mask is taken from the collection while saving. The loaded map has no collection, so the
    // 5 found below must have come from the file.
    collection->CollectionPackMask.First = 5;
    map->Collection = collection;
    map->Decoration = new CGameCtnDecoration;
    map->Decoration->DecoMood = new CGameCtnDecorationMood;
    map->Decoration->DecoMood->HmsLightMap.Set(CMwNodRef<CHmsLightMap>(new CHmsLightMap).Get());
    AddBlock(*map, { 1, 2, 3 });
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(getPath(u"A.Map.Kvz"), *map));

    files.Restart();
    const auto loaded = CSystemArchiveNod::LoadNodFromPath(getPath(u"A.Map.Kvz"));
    ASSERT_TRUE(loaded);
    const auto& found = static_cast<const CGameCtnChallenge&>(*loaded);
    EXPECT_EQ(found.CopperPrice, 7u);
    EXPECT_EQ(found.GetPackMask()[0], 5u);
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(getPath(u"B.Map.Kvz"), *loaded));
    // Opening and saving must not lose what only the missing collection or decoration could tell
    // anew.
    EXPECT_TRUE(files.Disk.Read("user/A.Map.Kvz") == files.Disk.Read("user/B.Map.Kvz"));
}

// Checkpoints that were guessed from the names of blocks are not stored. Only the models of the blocks tell for sure,
// and these are loaded when the map is played.
TEST(Challenge, GuessedCheckpointsAreNotStored)
{
    const MapRef map = NewMap(), loaded = new CGameCtnChallenge, again = new CGameCtnChallenge;
    // The name alone makes the loader take this block for a checkpoint.
    AddBlock(*map, { 1, 2, 3 }, "RoadCheckpoint");
    std::vector<u8> file = Save(*map);
    // Chunk 0x03043017 with "SKIP", a size of 4 and a count of 0: the map knows that it has no
    // checkpoints. Without these 16 bytes the loader has to guess, and finds one.
    const std::vector<u8> known = Hex("17 30 04 03 50 49 4B 53 04 00 00 00 00 00 00 00");
    const auto place = std::search(file.begin(), file.end(), known.begin(), known.end());
    ASSERT_NE(place, file.end());
    file.erase(place, place + known.size());
    ASSERT_TRUE(Load(*loaded, file));
    EXPECT_EQ(loaded->CheckpointCoords.size(), 1u);
    ASSERT_TRUE(Load(*again, Save(*loaded)));
    // The guess must not turn into knowledge by being saved and loaded once more.
    EXPECT_FALSE(again->CheckpointsKnown);
}

TEST(Challenge, LoadedMapHasTheSameBlocksDigest)
{
    const MapRef map = new CGameCtnChallenge;
    map->OnCreate();
    // Called for its effect on `BlocksDigest`, which is read next; the bytes are not needed.
    Save(*map);
    const SMd5 empty = map->BlocksDigest;
    EXPECT_EQ(ToHex(empty), "68 29 DB BE 62 EA BB D5 4E C0 83 B1 44 61 11 24 ");
    AddBlock(*map, { 1, 2, 3 });
    const MapRef loaded = new CGameCtnChallenge;
    ASSERT_TRUE(Load(*loaded, Save(*map)));
    EXPECT_NE(loaded->BlocksDigest, empty);
    // The second save brought the first map's digest up to date, so both now describe the map with
    // one block.
    EXPECT_EQ(loaded->BlocksDigest, map->BlocksDigest);
}

TEST(Challenge, OldMapsAreShiftedOnceIfTheirEnvironmentHasGrown)
{
    // Blocks of "Vorrit" move by (2, 1, 2), from (5, 3, 5) to (7, 4, 7). Those of "Kyrel" stay
    // where they are.
    for (const auto& [collection, moved] : { std::pair("Vorrit", GmNat3{ 7, 4, 7 }), { "Kyrel", { 5, 3, 5 } } }) {
        MapRef map = NewMap(collection);
        map->Size = { 32, 32, 32 };
        AddBlock(*map, { 5, 3, 5 });
        // The second round loads a file saved after the shift. A map that did not record the shift
        // would move again.
        for (u32 i = 0; i < 2; ++i) {
            const std::vector<u8> file = Save(*map);
            map = new CGameCtnChallenge;
            ASSERT_TRUE(Load(*map, file));
            EXPECT_EQ(map->Blocks[0]->Coord, moved) << collection << ' ' << i;
        }
    }
}

TEST(Challenge, OldMapsLoseTheirLowestLayerAndRiseOnce)
{
    const MapRef map = NewMap();
    AddBlock(*map, { 5, 1, 5 }, "Ground");
    AddBlock(*map, { 5, 2, 5 });
    std::vector<u8> file = Save(*map);
    // Chunk 0x03043022 with the value 1. A file without it counts as old: the block at height 1 is
    // dropped, and the one at height 2 rises to 3.
    const std::vector<u8> layer = Hex("22 30 04 03 01 00 00 00");
    const auto place = std::search(file.begin(), file.end(), layer.begin(), layer.end());
    ASSERT_NE(place, file.end());
    file.erase(place, place + layer.size());
    for (u32 i = 0; i < 2; ++i) {
        const MapRef loaded = new CGameCtnChallenge;
        ASSERT_TRUE(Load(*loaded, file));
        ASSERT_EQ(loaded->Blocks.size(), 1u);
        EXPECT_EQ(loaded->Blocks[0]->Coord, (GmNat3{ 5, 3, 5 }));
        // The new file has the chunk again, so the second round must leave the height at 3.
        file = Save(*loaded);
    }
}

TEST(Challenge, NewUidsAreUnique)
{
    const MapRef map = NewMap();
    map->MapName = u"Storm";
    map->CreateUid();
    const CMwId first = map->Identifier.Id;
    map->CreateUid();
    EXPECT_NE(map->Identifier.Id, first);
    // The id must be the same name that `FromUniqueName` makes of its text.
    EXPECT_EQ(first, CMwId::FromUniqueName(first.GetText()));
    CFastString bytes;
    // The text of an id has to decode to 20 bytes.
    EXPECT_TRUE(DecodeBase63(first.GetText(), 20, &bytes));
    EXPECT_EQ(map->MapName, u"Storm");
    EXPECT_EQ(map->Identifier.Collection, CMwId("Vorrit"));
}

TEST(Challenge, GoldMedalShowsItsObjectiveOrTime)
{
    const MapRef map = NewMap();
    const auto gold = [&] {
        // A text that is already filled shows whether the call replaces it.
        CFastStringInt text = u"as before";
        map->GetTitleTimesText(&text, EMedal::Gold);
        return text;
    };
    map->ObjectiveTextGold = u"Win twice";
    EXPECT_EQ(gold(), u"Win twice");
    map->ChallengeParameters->MapType = u"Skarnvelde\\race";
    EXPECT_EQ(gold(), u"???");
    map->SetAuthorResult(45678, 0);
    // 106% of 45678, rounded up to the next second, is 49000 ms.
    EXPECT_EQ(gold(), u"0:49.00");
}

TEST(Challenge, ScriptsAreCompiled)
{
    CMwEngineMain engines;
    // The engine is declared before the script object and so is destroyed after it. The script's
    // destructor still needs it to destroy the compiled script.
    engines.RegisterEngine(std::make_unique<CScriptEngine>());
    const CLogCapture quiet;
    const MapRef map = NewMap();
    CGameCtnChallengeScript script;
    // The sound text comes first, so the faulty one also shows that the earlier script does not
    // stay.
    for (const auto& [text, isSound] :
         { std::pair("main() { log(\"Hello\"); }", true), { "main() {", false }, { "", false } }) {
        map->ChallengeScript = text;
        script.Init(*map);
        EXPECT_EQ(script.GetScript() != nullptr, isSound) << text;
    }
}

// Old files hold terrain at another level than newer ones, and only the block models tell by how much. Until the models
// are loaded, the terrain is saved as in old files.
TEST(Challenge, OldFormatBlocksKeepTheirMarkWhenSaved)
{
    const MapRef map = NewMap(), loaded = new CGameCtnChallenge;
    AddBlock(*map, { 1, 2, 3 }).IsOldFormat = true;
    ASSERT_TRUE(Load(*loaded, Save(*map)));
    EXPECT_TRUE(loaded->Blocks[0]->IsOldFormat);
    // The coordinate is stored unchanged, since the right level is not known yet.
    EXPECT_EQ(loaded->Blocks[0]->Coord, (GmNat3{ 1, 2, 3 }));
}

TEST(Challenge, PasswordIsHashedAndShownAsStars)
{
    const MapRef map = NewMap();
    const auto get = [&] {
        CFastStringInt text;
        map->GetMemberText("HashedPassword", &text);
        return text;
    };
    EXPECT_EQ(get(), u"");
    map->SetMemberText("HashedPassword", u"secret");
    // Five stars appear for a word of six letters, so the text does not tell the length.
    EXPECT_EQ(get(), u"*****");
    EXPECT_TRUE(VerifyCheckValue("secret", map->HashedPassword));

    std::vector<u8> file = Save(*map);
    const auto place = std::search(file.begin(), file.end(), map->HashedPassword.begin(), map->HashedPassword.end());
    ASSERT_NE(place, file.end());
    const MapRef loaded = new CGameCtnChallenge;
    ASSERT_TRUE(Load(*loaded, file));
    EXPECT_EQ(loaded->HashedPassword, map->HashedPassword);
    // Changes one byte of the stored hash. The map still loads, but gets the fixed value `SMd5{ 1
    // }`, which is neither the damaged hash nor the empty one of a map without a password.
    ++place[7];
    ASSERT_TRUE(Load(*loaded, file));
    EXPECT_EQ(loaded->HashedPassword, SMd5{ 1 });
    // Setting the stars as text does not keep the old password; the member is empty afterwards.
    map->SetMemberText("HashedPassword", u"*****");
    EXPECT_EQ(get(), u"");
}

TEST(Challenge, CloneWithoutMediaHasBlocksButNoMedia)
{
    CInstallation files;
    files->OnRegistered();
    const MapRef map = NewMap();
    AddBlock(*map, { 1, 2, 3 });
    map->ModPackDesc = &CSystemPackManager::s_Instance->GetPackDescForNameAndUrl(u"Skins\\Any\\Mod.zip", {});
    // Fills both the thumbnail and the decals with the same three bytes.
    map->ThumbnailJpeg = map->DecalsData = { 1, 2, 3 };
    map->LightMapCacheSmall->Cache = new CHmsLightMapCache;
    map->LightMapCacheSmall->Diffuse = map->LightMapCacheSmall->Bump = { 1, 2, 3 };
    map->ClipIntro = new CGameCtnMediaClip;
    map->ClipGroupGamePlay = new CGameCtnMediaClipGroup;
    const MapRef clone = map->CloneWithoutMedia();
    ASSERT_TRUE(clone);
    EXPECT_FALSE(clone->ClipIntro || clone->ClipGroupGamePlay);
    // The original is checked as well as the clone, because making the clone must not take the
    // media away from it.
    EXPECT_TRUE(map->ClipIntro && map->ClipGroupGamePlay);
    EXPECT_EQ(clone->Blocks.size(), 1u);
    EXPECT_FALSE(clone->ModPackDesc);
    EXPECT_TRUE(clone->ThumbnailJpeg.empty() && clone->DecalsData.empty());
    EXPECT_FALSE(clone->HasLightMapCache());
    EXPECT_TRUE(map->ModPackDesc);
    EXPECT_TRUE(map->HasLightMapCache());
    EXPECT_EQ(map->DecalsData.size(), 3u);
}

TEST(Challenge, MapPathsCannotLeaveTheMapsFolder)
{
    CInstallation files;
    SSystemStdFolders::SDesc kinds[] = { { u"Maps\\", SSystemStdFolders::kBoth } };
    UserFolders().Register(*files->GetDataFolder(), *files->GetUserFolder(), kinds);
    const MapRef map = NewMap();
    // Both kinds of slash in a map's name make folders. A part that is ".." becomes "_", in the
    // author's name as well as in the map's, so the path cannot climb.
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

// Each case takes the bytes of a map's file, and spoils one value.
TEST(Challenge, RefusesFilesWithInvalidValues)
{
    const CLogCapture quiet;
    const MapRef map = NewMap();
    map->AnchoredObjects = { new CGameCtnAnchoredObject, new CGameCtnAnchoredObject };
    // Gives the file one link, between items 0 and 1. The first case changes its target from 1 to
    // 2, which is one past the last item.
    CGameCtnAnchoredObject::Link(*map->AnchoredObjects[0], *map->AnchoredObjects[1]);
    map->TerrainCells = { new CGameCtnZoneGenealogy };
    const std::vector<u8> file = Save(*map);
    const struct {
        const char* What;
        u8 Chunk;
        // A negative offset reaches into the end of the chunk before. For chunk 0x22, -4 is the
        // last word before its id, the number of blocks, which is 0 in this map.
        int Offset; // the place of the changed number, counted from that of the chunk's id
        u32 Old, New;
    } cases[] = {
        { "a link to an item that is not there", 0x41, -4, 1, 2 },
        { "more links than bytes", 0x41, -12, 1, 0x0FFFFFFF },
        { "more blocks than bytes", 0x22, -4, 0, 0x0FFFFFFF },
        { "an object of another class", 0x43, 24, 0x0311D000, 0x0305B000 },
        { "steps of 0", 0x50, 16, 3, 0 },
    };
    for (const auto& [what, chunk, offset, old, value] : cases) {
        SCOPED_TRACE(what);
        std::vector<u8> made = file;
        const u8 id[] = { chunk, 0x30, 0x04, 0x03 };
        u8* const place = &*std::search(made.begin(), made.end(), std::begin(id), std::end(id)) + offset;
        // Makes sure that the offset still meets the expected number. If the layout of the file
        // changes, the test fails here and does not spoil some other value.
        ASSERT_EQ(std::memcmp(place, &old, sizeof old), 0);
        std::memcpy(place, &value, sizeof value);
        const MapRef loaded = new CGameCtnChallenge;
        const CAllocations allocations;
        EXPECT_FALSE(Load(*loaded, made));
        // A count has to be refused before memory is reserved for it. At just 4 bytes each,
        // 0x0FFFFFFF elements would already take about 1 GiB.
        EXPECT_LT(allocations.GetRequestedBytes(), 100 * file.size());
    }
}

TEST(Challenge, XmlSummaryIsWellFormed)
{
    const MapRef map = NewMap();
    // 202 is the number of the collection that the summary calls "Kyrel".
    map->Identifier.Collection = CMwId::FromNumber(202);
    const CFastString plain = MakeMapXmlSummary(*map);
    // The double and triple spaces are part of the compared text.
    EXPECT_NE(plain.find("envir=\"Kyrel\"  type=\"Script\"   validated=\"0\""), plain.npos) << plain;
    EXPECT_NE(plain.find("displaycost=\"0\"  /><times"), plain.npos) << plain;

    // Ampersands, quotes and angle brackets would break the XML if they were written as they are.
    // Reading them back through a parser shows that they were escaped.
    map->MapName = u"Rock & \"Roll\"";
    map->Author.ZonePath = u"A\"B<C";
    map->ChallengeParameters->MapType = u"Race";
    map->SetAuthorResult(45678, 0);
    CXmlTree xml;
    ASSERT_TRUE(xml.LoadFromMemory(MakeMapXmlSummary(*map)));
    const TiXmlElement& ident = *xml.RootElement()->FirstChildElement("ident");
    EXPECT_STREQ(ident.Attribute("name"), "Rock & \"Roll\"");
    EXPECT_STREQ(ident.Attribute("authorzone"), "A\"B<C");
    const TiXmlElement& desc = *xml.RootElement()->FirstChildElement("desc");
    EXPECT_STREQ(desc.Attribute("maptype"), "Race");
    EXPECT_STREQ(desc.Attribute("validated"), "1");
    EXPECT_STREQ(xml.RootElement()->FirstChildElement("times")->Attribute("gold"), "49000");
}

TEST(Challenge, ContentHashDoesNotDependOnTheOrder)
{
    const MapRef map = NewMap();
    const CMwNodRef<CGameNod> collection = new CGameNod;
    collection->Id = CMwId::FromNumber(202);
    map->Collection.SetNod(collection.Get()); // the hash uses nothing of the collection but its id
    // With a collection, but without a decoration, blocks or items, the hash is 0.
    EXPECT_EQ(map->GetContentHash(), 0u);
    map->Decoration = new CGameCtnDecoration;
    map->Decoration->Ident.Id = CMwId("Day");
    // The blocks differ in coordinate, direction and mobil index. Two of them share an index, so
    // the blocks are not told apart by it alone.
    const struct {
        GmNat3 Coord;
        ECardinalDir Dir;
        u32 MobilIndex;
    } blocks[] = { { { 1, 1, 2 }, kNorth, 3 }, { { 3, 1, 2 }, kEast, 3 }, { { 0, 1, 5 }, kSouth, 1 } };
    for (const auto& [coord, dir, mobil] : blocks) {
        CGameCtnBlock& block = AddBlock(*map, coord);
        block.Dir = dir;
        block.Flags.MobilIndex = mobil;
    }
    CGameCtnAnchoredObject& lamp = *map->AnchoredObjects.emplace_back(new CGameCtnAnchoredObject);
    lamp.Identifier.Id = CMwId("Lamp");
    lamp.BlockLocation.Transl = { 40, 8, 80 };
    // Pins the value itself. A change in what is hashed, or in how it is combined, shows up here
    // even if the order still plays no part.
    EXPECT_EQ(map->GetContentHash(), 0xABB0B418E35897C0u);
    std::ranges::reverse(map->Blocks);
    EXPECT_EQ(map->GetContentHash(), 0xABB0B418E35897C0u);
}

TEST(Challenge, LargeThumbnailsAreNotSaved)
{
    const CLogCapture log;
    CInstallation files;
    files->OnRegistered();
    const MapRef map = NewMap();
    map->Comments = u"My first one";
    // 1000 bytes are kept. 3 << 20 is 3145728 bytes, and such a thumbnail is left out while the
    // save still succeeds.
    for (const u32 size : { 1000u, 3u << 20 }) {
        map->ThumbnailJpeg.assign(size, 7);
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(files.Disk.Path + u"user\\A.Map.Kvz", *map));
        files.Restart();
        const auto nod = CSystemArchiveNod::LoadNodFromPath(files.Disk.Path + u"user\\A.Map.Kvz");
        ASSERT_TRUE(nod);
        EXPECT_EQ(static_cast<CGameCtnChallenge&>(*nod).ThumbnailJpeg.size(), size == 1000 ? size : 0);
        // The comments share this header chunk with the thumbnail, so they must survive when the
        // thumbnail is dropped.
        const auto chunk = nod->Fid->OpenHeaderChunk(0x03043007);
        ASSERT_TRUE(chunk);
        CClassicArchive archive(*chunk, CClassicArchive::Reads);
        SGameCtnChallengeThumbnail thumbnail;
        thumbnail.Archive(archive);
        EXPECT_EQ(thumbnail.Comments, map->Comments);
    }
}

TEST(Challenge, TheLargestTerrainIsSaved)
{
    MapRef map = NewMap();
    map->Size = { 255, 8, 255 };
    // 255 * 255 makes 65025 cells, each with an object of its own, unlike the shared cell in the
    // test of saving and loading.
    for (u32 i = 0; i < 255 * 255; ++i) {
        CGameCtnZoneGenealogy& cell = *map->TerrainCells.emplace_back(new CGameCtnZoneGenealogy);
        cell.ZoneIds = { CMwId("Void"), CMwId("Grass") };
    }
    const std::vector<u8> file = Save(*map);
    map = new CGameCtnChallenge;
    ASSERT_TRUE(Load(*map, file));
    EXPECT_EQ(map->GetTerrainCell(254, 254)->ZoneIds.back(), CMwId("Grass"));
    // The columns end at 254. Column 255 must give nothing, and not the first cell of a
    // neighbouring row.
    EXPECT_FALSE(map->GetTerrainCell(255, 0));
}

TEST(MapTraffic, PathsOfTheSameItemHaveNamesOfTheirOwn)
{
    const CMwNodRef<CGameCtnObjectInfo> bus = new CGameCtnObjectInfo;
    bus->Ident.Id = CMwId("Bus");
    SGameCtnMapTraffic traffic;
    std::vector<CMwNodRef<CGameCtnChallengeTrafficElemDesc>> elems;
    // Both paths use the same item. The first takes its name, and the second gets "_1" added
    // because that name is in use.
    for (const char* name : { "Bus", "Bus_1" }) {
        elems.push_back(new CGameCtnChallengeTrafficElemDesc);
        traffic.AddTrafficPathSquares(new CPlugTrafficPathSquares, *elems.back(), bus.Get(), {});
        EXPECT_EQ(traffic.PathSquares.back()->Id.GetText(), name);
        EXPECT_EQ(elems.back()->PathId, CMwId(name));
    }
    // Removing a path also removes the element that belongs to it, so the second element moves to
    // the front and "Bus_1" is then found at index 0.
    traffic.RemoveTrafficPathSquares(0);
    ASSERT_EQ(traffic.ElemDescs.size(), 1u);
    EXPECT_EQ(traffic.ElemDescs[0], elems[1]);
    EXPECT_EQ(traffic.FindTrafficPathSquares(CMwId("Bus_1")), 0);
    EXPECT_EQ(traffic.RemoveElemDesc(0), 0u);
}

TEST(MapTraffic, OldElementsLoadWithoutTheirModel)
{
    CGameCtnChallengeTrafficElemDesc elem;
    // The word 0x40000000 comes before a name written out in full, as a length and its letters.
    // The two names after "Bus" are 0xFFFFFFFF, which means none.
    ASSERT_TRUE(Load(elem, R"(
        00 E0 16 03  03 00 00 00
        00 00 00 40 03 00 00 00 42 75 73  FF FF FF FF  FF FF FF FF  // the item "Bus"
        00 00 00 40 04 00 00 00 50 61 74 68                         // the name of its path: "Path"
        04 00 00 00                                                 // an old record of 17 words
        00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00
        00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00
        01 DE CA FA)"));
    // The name of the path becomes the element's id.
    EXPECT_EQ(elem.ElemId, CMwId("Path"));
    EXPECT_EQ(elem.TrafficObject.Id, CMwId("Bus"));
}
