/*
 * Checks how collections are stored, how old data is read, how ground columns find their zones and
 * neighbours, and how block models are prepared. Many of the tests build a small collection with
 * SEnvironment: they add zones, call Finish, and work with the collection that it returns. The
 * storage tests compare bytes with fixed values or with another save, so a change of the stored
 * form shows up here. Tests with a table of cases run the same steps for each row.
 */
#include "game/map/catalog/collection.h"

#include "core/log.h"
#include "core/members/member_kind.h"
#include "game/map/blocks/block.h"
#include "game/map/patterns.h"
#include "game/map/terrain/genealogy_relations.h"
#include "game/map/terrain/zone_transition.h"
#include "hms/packer/vertex_lighting.h"
#include "plug/file/bitmap.h"
#include "scene/objects/mobil.h"
#include "system/read_header_chunk.h"
#include "tests/chunk_words.h"
#include "tests/environment.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/members.h"

#include <gtest/gtest.h>
#include <random>
#include <set>
#include <zlib.h>

// Builds the header chunks in memory, without a file. A chunk that is not written gives an empty
// result, which the tests use to check that it is absent.
static std::vector<u8> HeaderChunk(CMwNod& nod, u32 chunkId)
{
    SSystemHeaderChunks chunks;
    EXPECT_TRUE(chunks.Build(nod, {}));
    const SSystemHeaderChunks::SChunk* const chunk = chunks.Find(chunkId);
    return chunk ? chunk->Data : std::vector<u8>();
}

TEST(Collection, HeaderKeepsItsStoredForm)
{
    CGameCtnCollection collection;
    // A collection without an id writes no such chunk.
    EXPECT_TRUE(HeaderChunk(collection, 0x03033001).empty());
    // Ids can be a text or a number, and both forms are pinned by size and checksum. A wanted
    // change of the header needs new values here.
    const struct {
        CMwId Id;
        size_t Size;
        u32 Crc;
    } cases[] = { { CMwId("Moon"), 131, 0x038D5639 }, { CMwId::FromNumber(202), 123, 0xA2576207 } };
    for (const auto& [id, size, crc] : cases) {
        collection.CollectionId = id;
        const std::vector<u8> bytes = HeaderChunk(collection, 0x03033001);
        EXPECT_EQ(bytes.size(), size);
        EXPECT_EQ(u32(crc32(0, bytes.data(), u32(bytes.size()))), crc);
    }
}

TEST(Collection, ReadsOldHeaders)
{
    CMwId moon("Moon");
    CFastStringInt icon = u"Icon", map = u"Map", screen = u"Screen", text = u"Text", unused;
    SGameCtnIdentifier car{ CMwId("Car"), kVehiclesCollection, kMakerId };
    GmVec2 min{ 0, 1 }, max{ 2, 3 }, elem{ 4, 5 }, place{ 6, 7 }, desc{ 8, 9 };
    // Writes the given fields as an old header and reads them back. The first field is the
    // version, and the others must follow in the order of that version.
    const auto read = [](auto... fields) {
        CClassicBufferMemory buffer;
        CClassicArchive writer(buffer, CClassicArchive::Writes), reader(buffer, CClassicArchive::Reads);
        DoFields(writer, fields...);
        // Writer and reader share one buffer and its position, so reading has to start again at
        // the beginning.
        buffer.SetPosition(0);
        SGameCtnCollectionHeader header;
        header.Archive(reader);
        // The reader must stop exactly at the end. This catches a version that reads a field too
        // many or too few, even if the compared field is right.
        EXPECT_EQ(buffer.GetPosition(), buffer.GetSize());
        // Every header here stores true for NeedUnlock. IsEditable comes with version 10, so for
        // these versions it must keep its default.
        EXPECT_TRUE(header.NeedUnlock && header.IsEditable);
        return header;
    };
    const SGameCtnCollectionHeader first = read(u8(0), moon, true);
    // Version 0 ends after NeedUnlock, so the rectangle of the map keeps its default.
    EXPECT_EQ(first.MapRectMin, (GmVec2{ -1, -1 }));
    EXPECT_EQ(read(u8(4), moon, true, icon, unused, 7, moon, car).Vehicle, car);
    // Holds the fields that the versions from 5 on have in common. The callers add what differs.
    const auto since5 = [&](u8 version, auto... rest) {
        return read(version, moon, true, icon, unused, 7, moon, car, map, min, max, rest...);
    };
    // Version 5 stores one position, which serves for the element and the icon. From version 6 on
    // the icon has its own.
    EXPECT_EQ(since5(5, elem).MapCoordIcon, elem);
    EXPECT_EQ(since5(6, elem, place).MapCoordIcon, place);
    EXPECT_EQ(since5(7, elem, place, screen).LoadScreenPath, screen);
    EXPECT_EQ(since5(8, screen, elem, place, desc, text).LongDesc, text);
    EXPECT_EQ(since5(9, screen, elem, place, desc, text, icon).DisplayName, icon);
}

TEST(Collection, StoresItsFoldersInHeaderAndBody)
{
    const CLogCapture quiet;
    CInstallation files;
    files.Disk.Write("app/GameData/Icons/Moon.Texture.kvz");
    // Asks `files` anew at each call, so it also works after the restart below.
    const auto folder = [&](const char16_t* name) { return &files->GetDataFolder()->GetOrCreateFolderByPath(name); };
    {
        const CMwNodRef<CGameCtnCollection> collection = new CGameCtnCollection;
        // No folder is set yet, so the chunk is not written.
        EXPECT_TRUE(HeaderChunk(*collection, 0x03033002).empty());
        collection->FolderBlockInfo = folder(u"Moon\\Blocks\\");
        // The bytes are version 4, the length 12, the 12 characters of "Moon\Blocks\", and five
        // empty paths of 4 bytes each for the other folders.
        EXPECT_EQ(ToHex(HeaderChunk(*collection, 0x03033002)),
                  ToHex(Hex("04 0C 00 00 00 4D 6F 6F 6E 5C 42 6C 6F 63 6B 73 5C"
                            "00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00")));
        collection->FolderObjectInfo = folder(u"Items");
        collection->FolderDecoration = folder(u"Decorations");
        collection->FolderMenusIcons = folder(u"Icons");
        collection->FolderCardEventInfo = folder(u"Cards");
        collection->FolderMacroBlockInfo = folder(u"MacroBlocks");
        collection->FolderDecalModels = folder(u"Decals");
        collection->FolderMacroDecals = folder(u"MacroDecals");
        collection->IconFid = files->GetDataFolder()->GetOrCreateFidByPath(u"Icons\\Moon.Texture.kvz");
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Moon.Collection.kvz", *collection, files->GetDataFolder()));
    }
    // The collection was released at the end of the block above. After the restart, the header
    // chunks must come from the file.
    files.Restart();
    CSystemFid* const fid = files->GetDataFolder()->GetFidByPath(u"Moon.Collection.kvz");
    ASSERT_TRUE(fid);
    SGameCtnCollectionFolders folders;
    ASSERT_TRUE(ReadHeaderChunk(*fid, 0x03033002, folders));
    // The folder was set with a backslash at the end and is looked up without one. Both name the
    // same folder.
    EXPECT_EQ(folders.BlockInfo.Get(), folder(u"Moon\\Blocks"));
    EXPECT_EQ(folders.MacroDecals.Get(), folder(u"MacroDecals"));
    SGameCtnCollectionHeader header;
    EXPECT_FALSE(ReadHeaderChunk(*fid, 0x03033001, header)) << "without a name there is none";
    // Reading header chunks must not load the collection itself.
    EXPECT_FALSE(fid->HasLoadedNod());

    const CMwNodRef<CGameCtnCollection> loaded = LoadNodRefFromFid<CGameCtnCollection>(*fid);
    ASSERT_TRUE(loaded);
    // The body also keeps the folders for menu icons and decal models, which
    // SGameCtnCollectionFolders does not have.
    const std::pair<CSystemFids*, const char16_t*> bodyFolders[] = {
        { loaded->FolderBlockInfo.Get(), u"Moon\\Blocks" }, { loaded->FolderObjectInfo.Get(), u"Items" },
        { loaded->FolderDecoration.Get(), u"Decorations" }, { loaded->FolderMenusIcons.Get(), u"Icons" },
        { loaded->FolderCardEventInfo.Get(), u"Cards" },    { loaded->FolderMacroBlockInfo.Get(), u"MacroBlocks" },
        { loaded->FolderDecalModels.Get(), u"Decals" },     { loaded->FolderMacroDecals.Get(), u"MacroDecals" },
    };
    for (const auto& [found, name] : bodyFolders) EXPECT_EQ(found, folder(name));
    loaded->CollectionId = CMwId("Moon");
    // The header takes its path from IconFid, so this also shows that the icon's file came back
    // with the body.
    EXPECT_EQ(loaded->GetHeader().IconPath, u"Icons\\Moon.Texture.kvz");
}

TEST(Collection, KeepsItsMembersInItsFile)
{
    const CMwNodRef<CGameCtnCollection> saved = new CGameCtnCollection, loaded = new CGameCtnCollection;
    const auto held = GiveMembersOwnValues(*saved, false);
    const std::vector<u8> file = Save(*saved);
    ASSERT_TRUE(Load(*loaded, file));
    // Saving the loaded collection again must give the same bytes. This also covers members
    // without a text form, which the loop below skips.
    EXPECT_EQ(ToHex(Save(*loaded)), ToHex(file));
    for (const SMwMemberInfo& member : CGameCtnCollection::ClassInfo.Members) {
        CFastStringInt before, after, initial;
        if (!HasText(member.Type) || saved->GetMemberText(member.Name, &before) != 0) continue;
        loaded->GetMemberText(member.Name, &after);
        // A fresh collection supplies the initial value. If the saved value were equal to it, a
        // member that is never stored would pass the comparison with `after` unnoticed.
        CGameCtnCollection().GetMemberText(member.Name, &initial);
        EXPECT_EQ(after, before) << member.Name;
        EXPECT_NE(before, initial) << member.Name;
    }
}

// Setting an element to a zone that is in the list already moves this zone and does not double it.
// Moving C to place 0 gives CABD, moving A to place 2 gives BCAD, and B at its own place changes
// nothing.
TEST(Collection, ZonesMoveWithinTheirList)
{
    for (const auto& [moved, place, order] :
         { std::tuple{ 2, "[0]", "CABD" }, std::tuple{ 0, "[2]", "BCAD" }, std::tuple{ 1, "[1]", "ABCD" } }) {
        const CMwNodRef<CGameCtnCollection> collection = new CGameCtnCollection;
        auto& zones = collection->CompleteZoneList;
        for (const char* name : { "A", "B", "C", "D" }) zones.emplace_back(new CGameCtnZoneFlat)->ZoneId = CMwId(name);
        SMwMemberPath path;
        ASSERT_EQ(path.SetFromText(*collection, std::string("CompleteZoneList") + place), 0u);
        ASSERT_EQ(collection->ParamSetByPath(path, zones[u32(moved)].Get()), kParamDone);
        std::string found;
        for (const auto& zone : zones) found += zone->ZoneId.GetText();
        EXPECT_EQ(found, order);
    }
}

TEST(Collection, ReadsOldChunks)
{
    // Words holds the values in their stored order, and Members holds what must come out. Some
    // values serve several members: chunk 0x017 has one position for element, icon and
    // description, while 0x018 has a second one for the last two. Chunk 0x02D has a single bottom
    // height for deep and shallow water.
    const struct {
        u32 Chunk;
        std::vector<SWord> Words;
        const char* Members;
    } cases[] = {
        { 0x00A, { 1 }, "BlocksShadow=1" },
        { 0x00B, { 3 }, "BlocksShadow=3" },
        { 0x00F, { 2, 1 }, "BlocksShadow=2 VertexLighting=1" },
        { 0x010, { 2, .5f, 1 }, "BlocksShadow=2 ShadowSoftSizeInWorld=0.5 VertexLighting=1" },
        { 0x012, { 3.f, 4.f }, "WaterTop=3 CameraMinHeight=4" },
        { 0x013, { 3.f, 4.f, 5.f }, "WaterTop=3 WaterBottomDeep=4 CameraMinHeight=5" },
        { 0x014,
          { 2, 1, .5f, 1 },
          "BlocksShadow=2 ShadowCastBack=1 ShadowSoftSizeInWorld=0.5 VertexLighting=1 BackgroundShadow=0" },
        { 0x015,
          { 2, 1, .5f, 1, .2f, .8f },
          "BlocksShadow=2 ShadowCastBack=1 ShadowSoftSizeInWorld=0.5 VertexLighting=1 ColorVertexMin=0.2 "
          "ColorVertexMax=0.8" },
        { 0x016,
          { 2, 1, 0, .5f, 1, .2f, .8f },
          "BlocksShadow=2 ShadowCastBack=1 BackgroundShadow=0 ShadowSoftSizeInWorld=0.5 VertexLighting=1 "
          "ColorVertexMin=0.2 ColorVertexMax=0.8" },
        { 0x017,
          { -1, .1f, .2f, .3f, .4f, 5.f, 6.f },
          "MapRectMin.x=0.1 MapRectMin.y=0.2 MapRectMax.x=0.3 MapRectMax.y=0.4 MapCoordElem.x=5 MapCoordElem.y=6 "
          "MapCoordIcon.x=5 MapCoordIcon.y=6 MapCoordDesc.x=5 MapCoordDesc.y=6" },
        { 0x018,
          { -1, .1f, .2f, .3f, .4f, 5.f, 6.f, 7.f, 8.f },
          "MapCoordElem.x=5 MapCoordElem.y=6 MapCoordIcon.x=7 MapCoordIcon.y=8 MapCoordDesc.x=7 MapCoordDesc.y=8" },
        { 0x01B,
          { 2, 0, 1, .5f, 2, .2f, .8f },
          "BlocksShadow=2 ShadowCastBack=0 BackgroundShadow=1 ShadowSoftSizeInWorld=0.5 VertexLighting=2 "
          "ColorVertexMin=0.2 ColorVertexMax=0.8" },
        { 0x01E, { 3.f, 4.f, 5.f, 0 }, "WaterTop=3 WaterBottomDeep=4 CameraMinHeight=5 IsWaterOutsidePlayField=0" },
        { 0x022, { 1 }, "IsWaterMultiHeight=1" },
        { 0x024,
          { 2, 1, 1, .5f, 2, .2f, .8f },
          "BlocksShadow=2 BackgroundShadow=1 ShadowCastBack=1 ShadowSoftSizeInWorld=0.5 VertexLighting=2 "
          "ColorVertexMin=0.2 ColorVertexMax=0.8" },
        { 0x02D,
          { 3.f, 4.f, 5.f, 0, 1, 6.f, 7.f },
          "WaterTop=3 WaterBottomDeep=4 WaterBottomShallow=4 CameraMinHeight=5 IsWaterOutsidePlayField=0 "
          "IsWaterMultiHeight=1 WaterFogMaxDepth=6 WaterFogClampAboveDist=7" },
    };
    for (const auto& [chunk, words, members] : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << chunk);
        // Each case gets a new collection, so that no value from an earlier chunk can make it
        // pass.
        CGameCtnCollection collection;
        EXPECT_TRUE(Load(collection, MakeStoredObject(0x03033000 + chunk, words)));
        ExpectMembers(collection, members);
    }
}

// Some old chunks hold values that are no longer used. The chunk that follows must be found all the same.
TEST(Collection, SkipsUnusedValuesInOldChunks)
{
    // Id is the name that the collection must have after loading. The chunks 0x004, 0x006 and
    // 0x007 hold the number 202, which shows as "#202".
    const struct {
        u32 Chunk;
        std::vector<SWord> Words;
        const char* Id;
    } cases[] = {
        { 0x000, { 10, 1, -1, -1, -1 }, "Unassigned" },
        { 0x001, { 1, 3, 7, -1, 0 }, "Unassigned" },
        { 0x002, { -1, -1, -1 }, "Unassigned" },
        { 0x003, { 10, 0, -1 }, "Temp" },
        { 0x004, { 3, 202, 10, 0, -1 }, "#202" },
        { 0x005, { 2, -1, -1 }, "Unassigned" },
        { 0x006, { 3, 202, 10, 0, -1, 1 }, "#202" },
        { 0x007, { 3, 202, 10, 0, -1, 1, 203, 204, 205 }, "#202" },
        { 0x008, { -1 }, "Unassigned" },
        { 0x01C, { 0, 0, 0 }, "Unassigned" },
        { 0x023, { 1 }, "Unassigned" },
        { 0x026, { 0 }, "Unassigned" },
        { 0x02B, { -1 }, "Unassigned" },
        { 0x02E, { 0 }, "Unassigned" },
        { 0x032, { -1 }, "Unassigned" },
        { 0x035, { -1 }, "Unassigned" },
    };
    for (const auto& [chunk, words, id] : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << chunk);
        CGameCtnCollection collection;
        // If a chunk read a word too few, the rest would be taken for the id of the next chunk. If
        // it read one too many, that id would be swallowed.
        EXPECT_TRUE(Load(collection, MakeStoredObject(0x03033000 + chunk, words)));
        EXPECT_EQ(collection.GetIdName(), id);
        // The zone list must stay empty, even for chunks that hold values beyond the id.
        EXPECT_TRUE(collection.CompleteZoneList.empty());
    }
}

TEST(Collection, CollectionIdAcceptsOnlyKnownCollections)
{
    CGameCtnCollection collection;
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(collection, "CollectionId"), 0);
    // The rows run on the same collection, so their order matters: 36 is not accepted and must
    // leave "Moon" from the row before.
    for (const auto& [row, name] : { std::pair(24, "Moon"), std::pair(36, "Moon"), std::pair(15, "#202") }) {
        collection.ParamSetByPath(path, &row);
        EXPECT_EQ(collection.GetIdName(), name);
    }
}

TEST(Collection, EditedMembersChangeTheShaderSettings)
{
    CGameCtnCollection collection;
    ASSERT_EQ(collection.SetMemberText("ColorVertexMin", u"0.75"), 0);
    ASSERT_EQ(collection.SetMemberText("ColorVertexMax", u"0.25"), 0);
    EXPECT_EQ(CHmsVPackerVertexLighting::GlobalVertexColorRange.Offset, .75f);
    // The scale is the maximum minus the minimum: 0.25 - 0.75 = -0.5. A range that runs backwards
    // is kept as it is.
    EXPECT_EQ(CHmsVPackerVertexLighting::GlobalVertexColorRange.Scale, -.5f);
    // The range is global and would otherwise carry over into other tests.
    CHmsVPackerVertexLighting::GlobalVertexColorRange = { 0, 1 };
    ASSERT_EQ(collection.SetMemberText("Tech3TunnelSpecularExpScaleMax.y", u"3"), 0);
    // Setting y must leave the other three components as they were.
    EXPECT_EQ(CGameCtnCollection::s_TunnelSpecularExpScaleMax, (GmVec4{ 1, 3, 0, 1 }));
}

TEST(Collection, AddsSavesAndRemovesReplacementZones)
{
    CGameCtnCollection collection;
    const auto call = [&](const char* action) {
        SMwMemberPath path;
        ASSERT_EQ(path.SetFromText(collection, action), 0);
        EXPECT_EQ(collection.ParamSetByPath(path, nullptr), 0);
    };
    // Removing from an empty list must succeed and change nothing.
    call("RemoveReplacementZone");
    call("AddReplacementZone");
    call("AddReplacementZone");
    ASSERT_EQ(collection.SetMemberText("ReplacementZoneStrings[1]", u"Snow"), 0);
    // Editing the text also sets the id at the same place. The first entry was added but never
    // named, so its id stays unassigned.
    EXPECT_EQ(collection.ReplacementZoneIds, (CFastBuffer<CMwId>{ {}, CMwId("Snow") }));
    CGameCtnCollection loaded;
    // The second round loads into a collection that is already filled. The lists must be replaced
    // then, not extended to four entries.
    for (u32 i = 0; i < 2; ++i) {
        ASSERT_TRUE(Load(loaded, Save(collection)));
        EXPECT_EQ(loaded.ReplacementZoneIds, collection.ReplacementZoneIds);
        EXPECT_EQ(loaded.ReplacementZoneStrings[1], u"Snow");
        EXPECT_EQ(loaded.ReplacementTerrainModifiers.size(), 2u);
    }
    call("RemoveReplacementZone");
    // Two entries were added and one was removed. The lists that belong together must shrink
    // together, so one entry is left here too.
    EXPECT_EQ(collection.BaseZoneStrings.size(), 1u);
}

using namespace std::string_literals;

// Each name is followed by a space, the last one too, so expected texts end with a space.
static std::string ZoneNames(const CGameCtnCollection& collection)
{
    std::string names;
    for (const auto& zone : collection.ZoneList) names += zone->GetIdName() + ' ';
    return names;
}

TEST(Collection, CreatesAVoidFrontierForEachFlatZone)
{
    SEnvironment environment;
    const CMwNodRef<CGameCtnZoneFrontier> stored = environment.AddFrontier("F", "A", "B", 2);
    std::vector<u8> file = Save(*environment.Collection);
    // The suffix makes a std::string of all four bytes. As a plain C string, the text would end at
    // its first zero byte.
    const std::string chunk = "\x00\x00\x05\x03"s;
    // Looks for the last occurrence of the chunk's id in the file. The 8 bytes removed below are
    // this id and one value of 4 bytes.
    const auto heightUnits = std::find_end(file.begin(), file.end(), chunk.begin(), chunk.end());
    ASSERT_NE(heightUnits, file.end());
    file.erase(heightUnits, heightUnits + 8); // models in older files do not have HasHeightUnits
    CGameCtnCollection collection;
    // The second load goes into the same collection and must not add the frontiers from the void a
    // second time.
    for (u32 i = 0; i < 2; ++i) {
        ASSERT_TRUE(Load(collection, file));
        // The stored zones come first. A and B then get a frontier from the void, while F, which
        // is not flat, gets none.
        EXPECT_EQ(ZoneNames(collection), "A B F VoidToA VoidToB ");
        EXPECT_EQ(collection.MaxZoneHeightChange, 2u);
        const CGameCtnZoneFrontier& frontier = *collection.FindFrontierZone(CMwId("F"));
        // A rise of 2 makes the frontier 3 levels high. The block gets a unit for each level, at
        // the heights 0, 1 and 2.
        EXPECT_EQ(frontier.Height, 3u);
        EXPECT_EQ(frontier.ParentZone.Get(), collection.FindFlatZone(CMwId("A")));
        EXPECT_EQ(frontier.ChildZone.Get(), collection.FindFlatZone(CMwId("B")));
        const CGameCtnBlockInfoVariantGround& ground = *frontier.BlockInfoFrontier->VariantBaseGround;
        EXPECT_EQ(frontier.BlockInfoFrontier->ZoneLink.Get(), &frontier);
        ASSERT_EQ(ground.BlockUnitInfos.size(), 3u);
        EXPECT_EQ(ground.BlockUnitInfos[2]->Offset, (GmNat3{ 0, 2, 0 }));
        EXPECT_EQ(ground.Size.y, 3u);
        EXPECT_EQ(collection.DefaultZoneVoidFrontier->ChildZone.Get(), collection.DefaultZone.Get());
    }
}

// A frontier may change the height by 255 but not by 256, and the limit holds for falling ground
// too. The collection as a whole must then fail to load.
TEST(Collection, HasNoZoneHigherThanAMap)
{
    for (const s32 change : { 255, -256 }) {
        SEnvironment environment;
        environment.AddFrontier("F", "A", "B", change);
        CGameCtnCollection loaded;
        EXPECT_EQ(Load(loaded, Save(*environment.Collection)), change == 255);
    }
}

TEST(Collection, RebuildGenealogyFindsTheZonesOfAColumn)
{
    SEnvironment environment;
    environment.AddFrontier("F", "A", "B", 2);
    const CGameCtnCollection& collection = environment.Finish();
    // The frontier F rises by 2 from A to B. A column that names just B is led there straight from
    // the void and stays at height 0, while the way over F puts B at 2. With "Gone", the index
    // decides: 9 can be a piece and shows F, but 14 shows the ground B. In the last row the way
    // has a gap, so it is derived anew from F.
    const struct {
        std::vector<const char*> Ids;
        const char* Current;
        u32 Index;
        const char* Zones; // the zones that the column must have after RebuildGenealogy, then its current zone
        s32 Bottom;
    } cases[] = {
        { {}, "Unassigned", 0, "VoidToA A", 0 },
        { {}, "B", 0, "VoidToB B", 0 },
        { {}, "F", 3, "VoidToA F F", 0 },
        { { "VoidToA", "F" }, "B", 0, "VoidToA F B", 2 },
        { { "VoidToA", "F" }, "Unassigned", 9, "VoidToA F B", 2 },
        { { "VoidToA", "F" }, "F", 9, "VoidToA F F", 0 },
        { { "VoidToA", "F" }, "Gone", 9, "VoidToA F F", 0 },
        { { "VoidToA", "F" }, "Gone", 14, "VoidToA F B", 2 },
        { { "VoidToA", "Gone" }, "F", 9, "VoidToA F F", 0 },
    };
    // The cases with "Gone" write to the log, which is of no interest here.
    const CLogCapture quiet;
    for (const auto& [ids, current, index, zones, bottom] : cases) {
        SCOPED_TRACE(zones);
        CGameCtnZoneGenealogy column;
        for (const char* id : ids) column.AppendZoneId(CMwId(id));
        column.SetCurrentState(CMwId(current), index, kSouth);
        EXPECT_TRUE(collection.RebuildGenealogy(column, 0, true));
        std::string found;
        for (const CGameCtnZone* zone : column.Zones) found += zone->GetIdName() + ' ';
        EXPECT_EQ(found + column.CurrentZone->GetIdName(), zones);
        EXPECT_EQ(column.BottomHeight, bottom);
    }
}

// Maps that were made with another version of an environment may name zones that the environment lacks here. The
// columns of such zones show other ground instead, but keep the names.
TEST(Collection, ColumnsKeepTheIdsOfMissingZones)
{
    const SEnvironment environment;
    const CGameCtnCollection& collection = environment.Finish();
    CGameCtnZoneGenealogy column;
    column.AppendZoneId(CMwId("VoidToGone"));
    column.SetCurrentState(CMwId("Gone"), 7, kSouth);
    // Saved before the first rebuild, as the measure for what the column must still save
    // afterwards.
    const std::vector<u8> file = Save(column);
    CLogCapture log;
    // The second round rebuilds a column that already shows other ground. It must start again from
    // the kept ids and follow the new base height.
    for (s32 height : { 0, 3 }) {
        EXPECT_TRUE(collection.RebuildGenealogy(column, height, true));
        EXPECT_EQ(column.CurrentZone, collection.DefaultZone.Get());
        EXPECT_EQ(column.CurrentIndex, 0u);
        EXPECT_EQ(column.BottomHeight, height);
        EXPECT_EQ(ToHex(Save(column)), ToHex(file));
    }
    // One line is expected although the column was rebuilt twice and its way names a missing
    // frontier as well.
    EXPECT_EQ(log.Text, "[Map] \"Moon\" has no zone \"Gone\"\n");
    CGameCtnZoneGenealogy copy;
    // A copy must take over the kept ids too, not just the zones that are shown.
    copy.CopyFrom(column);
    EXPECT_EQ(ToHex(Save(copy)), ToHex(file));
    // Setting a zone on purpose ends the keeping of the old ids, so the column now saves A.
    column.SetCurrentZone(column.CurrentZone, 0, kNorth);
    ASSERT_TRUE(Load(copy, Save(column)));
    EXPECT_EQ(copy.CurrentZoneId, CMwId("A"));

    // This collection has no zones and so no default frontier. The rebuild fails, but the ids must
    // survive even then.
    const CGameCtnCollection empty;
    ASSERT_TRUE(Load(column, file));
    EXPECT_FALSE(empty.RebuildGenealogy(column, 0, true));
    EXPECT_EQ(ToHex(Save(column)), ToHex(file));
}

// The piece and the direction of a frontier decide which of its neighbours have the ground of the child zone.
TEST(Collection, FindsTheZonesBesideAFrontier)
{
    SEnvironment environment;
    environment.AddFrontier("F", "A", "B", 2);
    const CGameCtnCollection& collection = environment.Finish();
    const struct {
        ECardinalDir Dir;
        // The slots whose ground must be B. Turning from north to east adds 2 to the slots around
        // the cell, so 2 and 6 become 4 and 0, while 8 stays.
        std::set<u32> Raised;
    } cases[] = { { kNorth, { 2, 6, 8 } }, { kEast, { 0, 4, 8 } } };
    for (const auto& [dir, raised] : cases) {
        CGameCtnZoneGenealogy column, neighbours[9];
        column.SetCurrentState(CMwId("F"), 11, dir);
        ASSERT_TRUE(collection.RebuildGenealogy(column, 0, true));
        collection.GetNeighbourGenealogies(column, neighbours);
        for (u32 slot = 0; slot < 9; ++slot) {
            EXPECT_EQ(neighbours[slot].CurrentZone->GetIdName(), raised.contains(slot) ? "B" : "A") << slot;
            // Raised neighbours keep both VoidToA and F on their way. The others have lost F.
            EXPECT_EQ(neighbours[slot].Zones.size(), raised.contains(slot) ? 2u : 1u);
        }
    }
}

// If the ground is level along a side of a frontier, clips fit there only at the height of this ground, which is the
// lower or the higher one of the frontier.
TEST(Collection, ClipsFitAtTheGroundHeightOfAFrontierSide)
{
    SEnvironment environment;
    environment.AddFrontier("F", "A", "B", 2);
    const CGameCtnCollection& collection = environment.Finish();
    // Counts the level sides that were met, the lower ones first and the higher ones second.
    u32 found[2] = {};
    for (u32 piece = 0; piece < kFullPattern; ++piece)
        for (u32 dir = 0; dir < 4; ++dir) {
            CGameCtnZoneGenealogy column;
            column.SetCurrentState(CMwId("F"), piece, dir);
            ASSERT_TRUE(collection.RebuildGenealogy(column, 0, true));
            for (u32 side = 0; side < 4; ++side) {
                u32 raised = 0;
                // These are the corner, the middle and the next corner of a side: 7, 0 and 1 for
                // side 0, and 5, 6 and 7 for side 3.
                for (const u32 slot : { 2 * side + 7, 2 * side, 2 * side + 1 })
                    raised += collection.GetFrontierNeighbourFlag(slot % 8, dir, piece);
                // A side with just one or two raised slots is not level, so this rule says nothing
                // about it.
                if (raised != 0 && raised != 3) continue;
                ++found[raised / 3];
                for (s32 y = 0; y < 4; ++y)
                    EXPECT_EQ(IsOnClipHeight(column.DescribeGround(0, side), side, y), y == (raised ? 2 : 0))
                        << piece << ' ' << dir << ' ' << side << ' ' << y;
            }
        }
    // Both kinds of side must have turned up, or the checks above would have passed without being
    // run.
    EXPECT_TRUE(found[0] && found[1]);
}

// Pieces of ground where three zones meet are named after the zones at their corners.
TEST(Collection, FindsTheZonesBesideATransition)
{
    // The zones are named by digits and the rises agree: from 0 to 2 it is 2 levels, either
    // directly or as 1 + 1 by way of zone 1.
    SEnvironment environment({ "0", "1", "2" });
    environment.AddFrontier("0To1", "0", "1", 1);
    environment.AddFrontier("0To2", "0", "2", 2);
    environment.AddFrontier("1To2", "1", "2", 1);
    const CMwNodRef<CGameCtnZoneTransition> stored = new CGameCtnZoneTransition;
    stored->ZoneId = CMwId("Meeting");
    stored->TransitionType = EZoneTransitionType::TriZone;
    for (u32 i = 0; const char* id : { "0To1", "0To2", "1To2" }) stored->FrontierIds[i++] = CMwId(id);
    stored->BlockInfoTransition = new CGameCtnBlockInfoTransition;
    stored->BlockInfoTransition->OnCreate();
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    // Gives the pieces 0 to 7 a mobil, so that they exist. Piece 8 stays missing for the last
    // check of this test.
    for (u32 piece = 0; piece < 8; ++piece)
        stored->BlockInfoTransition->VariantBaseGround->AddMobil(piece, mobil.Get());
    environment.Collection->CompleteZoneList.push_back(stored.Get());
    const CGameCtnCollection& collection = environment.Finish();
    // The sum stands for 3 flat zones, 3 frontiers, 1 transition, 3 frontiers from the void and 8
    // pieces of the transition.
    EXPECT_EQ(collection.ZoneList.size(), 3u + 3 + 1 + 3 + 8);

    const auto& pieceNames = stored->BlockInfoTransition->GetKindInfo().GroundSlots;
    CGameCtnZoneGenealogy column, neighbour;
    for (u32 piece = 0; piece < 8; ++piece)
        for (u32 dir = 0; dir < 4; ++dir) {
            column.Reset();
            column.SetCurrentState(CMwId("Meeting"), piece, dir);
            ASSERT_TRUE(collection.RebuildGenealogy(column, 0, true));
            std::string corners;
            // Goes through the four corners in the order in which the piece names list them.
            // Adding 2 * dir follows the turned piece, so the same name must fit in all four
            // directions.
            for (const u32 slot : { 7, 1, 3, 5 }) {
                collection.GetNeighbourGenealogy(column, (slot + 2 * dir) % 8, neighbour);
                corners += neighbour.CurrentZone->GetIdName();
            }
            EXPECT_TRUE(std::string(pieceNames.begin()[piece]).ends_with(corners)) << piece << ' ' << corners;
            collection.GetNeighbourGenealogy(column, 8, neighbour);
            // Slot 8 is the cell itself, which has the ground of zone 2 for each piece.
            EXPECT_EQ(neighbour.CurrentZone->GetIdName(), "2");
        }
    column.Reset();
    column.SetCurrentState(CMwId("Meeting"), 8, kNorth);
    EXPECT_TRUE(collection.RebuildGenealogy(column, 0, true)) << "a frontier stands for a piece that is missing";
    EXPECT_EQ(column.CurrentZone->GetIdName(), "0To2");
}

TEST(GenealogyRelations, MatchTheTreeOfZones)
{
    // The kinds of ground form a tree: a frontier, which is the strip between two kinds, joins each new kind to one
    // that is there already.
    constexpr u32 kCount = 24;
    // A fixed seed gives the same tree in each run, so a failure can be repeated.
    std::mt19937 random(1);
    SEnvironment environment({ "0" });
    // Each way lists the kinds of ground from the root to the kind itself. If 3 is joined to 1,
    // and 1 to 0, the way of 3 is { 0, 1, 3 }.
    std::vector<std::vector<u32>> ways{ { 0 } };
    for (u32 child = 1; child < kCount; ++child) {
        // The parent has a smaller number than the child, so its way and its flat zone are there
        // already.
        const u32 parent = random() % child;
        ways.push_back(ways[parent]);
        ways.back().push_back(child);
        environment.AddFlat(std::to_string(child).c_str());
        // The rise is 0, 1 or 2, so the tree can also have frontiers between grounds of equal
        // height.
        environment.AddFrontier(("To" + std::to_string(child)).c_str(), std::to_string(parent).c_str(),
                                std::to_string(child).c_str(), s32(random() % 3));
    }
    const CGameCtnCollection& collection = environment.Finish();
    CGameCtnZoneGenealogy columns[kCount];
    for (u32 i = 0; i < kCount; ++i) {
        // Ground 0 is reached from the void, the others over their own frontier. No current zone
        // is set, so the rebuild shows the ground at the end of the way.
        for (u32 ground : ways[i]) columns[i].AppendZoneId(CMwId((ground ? "To" : "VoidTo") + std::to_string(ground)));
        ASSERT_TRUE(collection.RebuildGenealogy(columns[i], 0, true));
    }
    using enum EGenealogyRelation;
    for (u32 a = 0; a < kCount; ++a)
        for (u32 b = 0; b < kCount; ++b) {
            // A number occurs once on a way, so sets are enough here: if the way of `a` holds that
            // of `b`, then `b` is `a` itself or one of its ancestors.
            const std::set<u32> wayA(ways[a].begin(), ways[a].end()), wayB(ways[b].begin(), ways[b].end());
            const bool aHoldsB = std::ranges::includes(wayA, wayB), bHoldsA = std::ranges::includes(wayB, wayA);
            const size_t steps = std::max(wayA.size(), wayB.size()) - std::min(wayA.size(), wayB.size());
            // The last but one entry is the parent. The root has none, hence the test of the
            // sizes.
            const bool hasSameParent =
                ways[a].size() > 1 && ways[b].size() > 1 && ways[a].end()[-2] == ways[b].end()[-2];
            const EGenealogyRelation expected = aHoldsB && bHoldsA ? Same
                                                : aHoldsB          ? (steps == 1 ? ParentOfFirst : AncestorOfFirst)
                                                : bHoldsA          ? (steps == 1 ? ParentOfSecond : AncestorOfSecond)
                                                : hasSameParent    ? Siblings
                                                                   : Unrelated;
            EXPECT_EQ(CompareGenealogies(columns[a], columns[b]), expected) << a << ' ' << b;
        }
}

namespace {

// Makes a block that needs the zone `ground` below it.
CMwNodRef<CGameCtnBlockInfoClassic> MakeBlock(const char* ground, const char* name = "Rock")
{
    const CMwNodRef<CGameCtnBlockInfoClassic> model = new CGameCtnBlockInfoClassic;
    model->Ident = { CMwId(name), CMwId("Moon"), kMakerId };
    model->OnCreate();
    const CMwNodRef<CGameCtnAutoTerrain> terrain = new CGameCtnAutoTerrain;
    terrain->Offset = {};
    // Stores just the id of the ground. The zones and heights come when a collection prepares the
    // block.
    terrain->CreateGenealogy(CMwId(ground), 0, kNorth);
    model->VariantBaseGround->AutoTerrains.push_back(terrain);
    return model;
}

} // namespace

TEST(Collection, PreparesBlocksThatReferToEachOther)
{
    SEnvironment environment;
    environment.AddFrontier("F", "A", "B", 2);
    const CGameCtnCollection& collection = environment.Finish();
    const CMwNodRef<CGameCtnBlockInfoClassic> first = MakeBlock("A"), second = MakeBlock("B");
    const CMwNodRef<CGameCtnBlockInfoClip> clip = new CGameCtnBlockInfoClip;
    clip->OnCreate();
    const auto unit = [](const auto& model) { return model->VariantBaseGround->BlockUnitInfos[0]; };
    // The two blocks replace each other, and the clip refers to itself. PrepareBlockInfo must
    // prepare each model once and come to an end.
    unit(first)->ReplacementBlockInfo = second.Get();
    unit(second)->ReplacementBlockInfo = first.Get();
    unit(second)->SetClip(kEast, clip);
    unit(clip)->SetClip(kWest, clip);
    // The second block needs ground that the frontier F raises by two levels. The height of this ground in the model is
    // still 0, because models count from their lowest ground.
    CGameCtnZoneGenealogy& raised = *second->VariantBaseGround->AutoTerrains[0]->Genealogy;
    // The stored way is F alone, which has no gap and is therefore used as it is. B comes out at
    // height 2 and is then lowered to 0.
    raised.AppendZoneId(CMwId("F"));
    EXPECT_EQ(collection.PrepareBlockInfo(first.Get()), 1u);
    EXPECT_EQ(raised.ZoneHeights, CFastBuffer<s32>{ 0 });
    EXPECT_EQ(raised.BottomHeight, 0);
    // The references own their targets, so the circles have to be opened, or these models would
    // never be released.
    unit(second)->ReplacementBlockInfo = {};
    unit(clip)->SetClip(kWest, {});
}

TEST(Collection, TerrainBlocksHaveTheirOwnZoneAsAutoTerrain)
{
    SEnvironment environment;
    const CMwNodRef<CGameCtnZoneFrontier> frontier = environment.AddFrontier("F", "A", "B", 2);
    const CGameCtnCollection& collection = environment.Finish();
    // The two models take different branches: the block of the frontier uses its own zone, and the
    // block of the flat zone uses the frontier from the void.
    for (const CMwNodRef<CGameCtnBlockInfo>& model :
         { frontier->GetBlockInfo(), collection.DefaultZone->GetBlockInfo() }) {
        collection.PrepareBlockInfo(model.Get());
        const auto& terrains = model->VariantBaseGround->AutoTerrains;
        ASSERT_EQ(terrains.size(), 1u);
        EXPECT_EQ(terrains[0]->Genealogy->CurrentZone, model->ZoneLink.Get());
        // One zone is enough in both cases. The column of F does not also hold the frontier that
        // leads from the void to A.
        EXPECT_EQ(terrains[0]->Genealogy->Zones.size(), 1u);
    }
}

// Loading a file that is cut off must fail at any length, also if the file of the collection holds the block models
// itself.
TEST(Collection, RefusesFilesThatAreCutOff)
{
    SEnvironment environment;
    CGameCtnCollection& collection = environment.Finish();
    // More auto terrains give the file more nested objects, and so more places where it can break
    // off.
    auto& terrains = collection.DefaultZone->GetBlockInfo()->VariantBaseGround->AutoTerrains;
    while (terrains.size() < 3) terrains.push_back(new CGameCtnAutoTerrain);
    const std::vector<u8> whole = SaveFile(collection);
    // The whole file must load, or the failures below would prove nothing.
    ASSERT_TRUE(LoadFile<CGameCtnCollection>(whole));
    const CLogCapture quiet;
    // Stops before the full size, as that file is complete.
    for (size_t size = 0; size < whole.size(); size += 4)
        EXPECT_FALSE(LoadFile<CGameCtnCollection>({ whole.begin(), whole.begin() + ptrdiff_t(size) }));
}

// Articles and maps keep block models when their environment is released. Another environment may then take the models
// over.
TEST(Collection, ReleasedEnvironmentClearsTheZonesOfItsBlocks)
{
    // Made outside the loop, so that the block outlives both environments and is prepared by each
    // in turn.
    const CMwNodRef<CGameCtnBlockInfoClassic> rock = MakeBlock("B");
    CMwNodRef<CGameCtnBlockInfo> grass;
    const CGameCtnZoneGenealogy& column = *rock->VariantBaseGround->AutoTerrains[0]->Genealogy;
    for (u32 i = 0; i < 2; ++i) {
        const SEnvironment environment;
        const CGameCtnCollection& collection = environment.Finish();
        grass = collection.DefaultZone->GetBlockInfo();
        collection.PrepareBlockInfo(rock.Get());
        collection.PrepareBlockInfo(grass.Get());
        EXPECT_EQ(column.CurrentZone, collection.FindZone(CMwId("B")));
        // The second round leaves here, so its environment is released while the blocks still
        // refer to its zones. The first round tests loading instead.
        if (i == 1) continue;
        // Loading a collection over itself replaces its zones, so references to the former ones
        // must be cleared.
        ASSERT_TRUE(Load(*environment.Collection, Save(*environment.Collection)));
        EXPECT_FALSE(column.CurrentZone) << "the zones of the file that was loaded before";
    }
    EXPECT_FALSE(grass->ZoneLink);
    EXPECT_FALSE(column.CurrentZone);
    EXPECT_TRUE(column.Zones.empty());
    // The zones are gone but the ids remain. From them the next environment can find zones of its
    // own.
    EXPECT_EQ(column.CurrentZoneId, CMwId("B"));
    EXPECT_EQ(column.ZoneIds, CFastBuffer<CMwId>{ CMwId("VoidToB") });
}

TEST(Collection, TransitionSavesTheSameWithoutItsCollection)
{
    const CMwNodRef<CGameCtnZoneTransition> transition = new CGameCtnZoneTransition;
    // One border gets a stored way, so the transition has something to lose.
    transition->Borders[kSouth].Genealogy->AppendZoneId(CMwId("VoidToA"));
    std::string file;
    {
        SEnvironment environment;
        environment.Collection->CompleteZoneList.push_back(transition.Get());
        environment.Finish();
        // Saved while the collection is there. After its release, the transition must still give
        // the same bytes.
        file = ToHex(Save(*transition));
    }
    EXPECT_EQ(ToHex(Save(*transition)), file);
}

TEST(Collection, BlocksShadowSelectsWhichBlocksCastShadows)
{
    SEnvironment environment;
    // Set before Finish, so that the zone is water in the finished collection.
    environment.Collection->DefaultZone->WaterType = EZoneWaterType::Deep;
    CGameCtnCollection& collection = environment.Finish();
    const CMwNodRef<CGameCtnBlock> water = new CGameCtnBlock, ground = new CGameCtnBlock, cellar = new CGameCtnBlock;
    water->BlockInfo = collection.DefaultZone->GetBlockInfo();
    ground->BlockInfo = collection.FindFlatZone(CMwId("B"))->GetBlockInfo();
    const CMwNodRef<CGameCtnBlockInfoClassic> model = MakeBlock("A");
    // The block has a single air unit, so this puts the whole block underground.
    model->VariantBaseAir->BlockUnitInfos[0]->Underground = true;
    cellar->BlockInfo = model.Get();
    using enum EBlocksShadow;
    // The digits stand for the water, the ground and the cellar, with 1 for a shadow.
    // AllButLandscape gives "001", because the cellar is the one block that is not terrain.
    // AllButWaterOrUnderGnd gives "010", because the first is water and the last is underground.
    const struct {
        EBlocksShadow Mode;
        const char* Water_Ground_Cellar;
    } cases[] = { { None, "000" }, { AllButLandscape, "001" }, { AllButWaterOrUnderGnd, "010" }, { All, "111" } };
    for (const auto& [mode, expected] : cases) {
        collection.BlocksShadow = mode;
        std::string cast;
        for (const CGameCtnBlock* block : { water.Get(), ground.Get(), cellar.Get() })
            cast += collection.DoesBlockCastShadow(*block) ? '1' : '0';
        EXPECT_EQ(cast, expected);
    }
}
