/*
 * Runs the importer's Object command, and at times Solid, on sources written to a test folder, and
 * checks exit codes, both output streams and the files that result. SArtist holds this folder: it
 * begins with one good mesh, writes sources below WorkBlocks and reads results below Blocks. Most
 * tests write sources, run the command and compare; some change a source and run again, to see
 * what an older item does to a new import. Where an item has to be loaded from the disk with the
 * files that it refers to, a child process makes it, so that this process has nothing of it in
 * memory.
 */
#include "game/asset_editors/animation/spots/edited_item.h"
#include "game/map/catalog/article.h"
#include "game/map/object_info.h"
#include "importer/importer.h"
#include "plug/anim/anim_file.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/solid2_model.h"
#include "plug/physics/gm_surf_compound.h"
#include "plug/physics/gm_surf_mesh.h"
#include "plug/physics/map_object_models.h"
#include "plug/physics/surface.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "tests/fixtures.h"
#include "tests/full_disk.h"
#include "tests/installation.h"
#include "tests/program.h"
#include "tests/sources.h"
#include "tests/write_3ds.h"
#include "tests/write_fbx.h"

#include <algorithm>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

namespace {

// Builds an uncompressed picture of one colour: 18 bytes of header, then the same bytes for each
// pixel, cut to the depth. TGA stores blue first, so 24 bits give blue 0x40, green 0x80 and red
// 0xC0, 32 bits add the alpha 0xFF, and 8 bits are a grey of 0x40.
std::string MakeTga(u16 width, u16 height, u8 bitsPerPixel = 24)
{
    // The length has to be given, because a string made from the literal alone would end at its
    // first zero and be empty.
    std::string file("\0\0\2\0\0\0\0\0\0\0\0\0", 12);
    if (bitsPerPixel == 8) file[2] = 3; // the type of the file: 3 is a grey picture
    // Sizes are stored with the low byte first: 1000 becomes E8 03.
    for (const u16 size : { width, height }) file += { char(size), char(size >> 8) };
    file += { char(bitsPerPixel), 0 };
    // Widening to u32 comes before the product, because two large u16 values would be multiplied
    // as int and could overflow it.
    for (u32 i = 0; i < u32(width) * height; ++i) file += std::string("\x40\x80\xC0\xFF", bitsPerPixel / 8);
    return file;
}

// An artist's folder with the sources of items.
struct SArtist : CImporterProgram {
    SArtist() { Write("Kyrel/Sub/Rock.fbx", MakeRock({ "_TDSN_Rock" })); }

    // Makes one cube for each material and names its node "Rock" plus the material, so that an
    // ending such as _LOD1 or _Collision_LOD0 also ends the name of the node. Two UV layers are
    // the default, because _TDSN materials are refused with one. A negative half size mirrors the
    // cube in all three axes and so turns its faces inwards.
    static std::string MakeRock(const std::vector<std::string>& materials, u32 uvLayerCount = 2, double halfSize = 1)
    {
        std::vector<SFbxTestNode> nodes;
        for (const std::string& material : materials)
            nodes.push_back({ .Name = "Rock" + material,
                              .Mesh = MakeFbxCubeMesh(halfSize, uvLayerCount),
                              .Materials = { material } });
        return WriteFbx(MakeFbxScene(nodes, 7400), {});
    }
    void Write(const std::string& name, std::string_view content)
    {
        Folder.Write("home/DrovaSphere/WorkBlocks/" + name, content);
    }
    void WriteAnimation() // writes an animation file with the clip "Walk"
    {
        const std::vector<u8> file = Hex(R"(
            4B565A0600 42555552 00000B09 00000000 01000000 00000000 03000B09 08000000
            0C000000 01000000 00000000 04000000 01000000 03000000 08000000 05000000 00000000 01000000 0A000000
            00000000 01000000 00000000 00000000  00000000 00000000 00000000 00000000 00000000 00000000 00000000
            00000000 00000000 00000000 01000000 03000000 00000040 04000000 57616C6B FFFFFFFF FFFFFFFF FFFFFFFF
            00000000 00000000 01DECAFA)");
        // The size goes along with the pointer, because the file has zero bytes in it, at which a
        // plain C string would end.
        Write("Kyrel/Sub/Rock.Anim.kvz", { reinterpret_cast<const char*>(file.data()), file.size() });
    }
    // Results lie below Blocks at the same relative path as their sources below WorkBlocks, with
    // other endings.
    std::string Read(const std::string& name) { return Folder.Read("home/DrovaSphere/Blocks/" + name); }
    bool Has(const std::string& name) { return exists(Folder.Host / "home/DrovaSphere/Blocks" / name); }
    // Hands over just the bytes of the file and no path. Tests of items that refer to other files
    // set up a CSystemEngine and load through it instead.
    CMwNodRef<CGameCtnObjectInfo> LoadItem(const std::string& name = "Kyrel/Sub/Rock.ObjectInfo.kvz")
    {
        const std::string file = Read(name);
        return LoadFile<CGameCtnObjectInfo>({ file.begin(), file.end() });
    }
};

// What the command prints if the path was typed as Kyrel\Sub\Rock.fbx; the typed part differs for
// other spellings. The command ends its lines with \r\n, which has become \n by the time the tests
// compare Output.
constexpr const char* kSavedRock = "Kyrel\\Sub\\Rock.fbx : Saved Blocks\\Kyrel\\Sub\\Rock.ObjectInfo.kvz\n";

} // namespace

// Follows one item all the way: the lines printed, the textures, the bytes of the header, the
// bytes of the unpacked body, and at last the objects that are loaded from it. A change of the
// file format shows first in the two comparisons of bytes.
TEST(ObjectCommand, MakesAnItemWithItsTextures)
{
    SArtist artist;
    for (const char* name : { "Rock_D.tga", "Rock_S.tga" })
        artist.Write(std::string("Kyrel/Sub/Texture/") + name, MakeTga(64, 32));
    artist.Write("Kyrel/Sub/Texture/Rock_N.tga", MakeTga(16, 16, 32));
    EXPECT_EQ(artist.Run({ "Object", "Kyrel\\Sub\\Rock.fbx" }), 0);
    EXPECT_EQ(artist.Output, kSavedRock);
    // The mesh is stored within the item here. It gets a file of its own if there is an animation
    // file, as later tests show.
    EXPECT_FALSE(artist.Has("Kyrel/Sub/Rock.Solid2Model.kvz"));
    // In a DDS file, the four letters that name the compression stand at byte 84: after the magic
    // word of 4 bytes and 80 bytes into the header.
    for (const auto& [name, code] : { std::pair("Rock_D", "DXT1"), { "Rock_S", "DXT5" }, { "Rock_N", "ATI2" } })
        EXPECT_EQ(artist.Read(std::string("Kyrel/Sub/Texture/") + name + ".dds").substr(84, 4), code);
    // DDS stores the height at byte 12 and the width at byte 16, so of the 64 by 32 pixels the 32
    // comes first.
    const std::string specular = artist.Read("Kyrel/Sub/Texture/Rock_S.dds");
    EXPECT_EQ(specular.substr(12, 8), std::string("\x20\0\0\0\x40\0\0\0", 8)); // height and width
    // Pixels begin at byte 128, after the magic word and 124 bytes of header. A DXT5 block starts
    // with its two alpha limits, and as all pixels are alike, the first limit is the value itself.
    EXPECT_EQ(specular.at(128), '\x40');                                       // alpha is the blue of the source
    // The colour half of the block starts 8 bytes later with a 16-bit colour, whose lowest five
    // bits are blue.
    EXPECT_EQ(specular.at(136) & 31, 0);                                       // the blue of the result is 0
    // The cast to u8 matters: where char is signed, the byte 0x80 would be -128 and never equal to
    // 0x80.
    EXPECT_EQ(u8(artist.Read("Kyrel/Sub/Texture/Rock_N.dds").at(128)), 0x80);  // the green of the source

    // The header of the file holds what catalogues read without loading the item.
    const std::string file = artist.Read("Kyrel/Sub/Rock.ObjectInfo.kvz");
    EXPECT_EQ(ToHex({ reinterpret_cast<const u8*>(file.data()), 127 }), ToHex(Hex(R"(
        4B 56 5A 06 00 42 55 43 52  00 C0 01 03  6E000000  04000000
        03A00103 3A000000  06A00103 08000000  00C00103 04000000  01C00103 04000000
        03000000 FFFFFFFF FFFFFFFF 00000040 05000000 5461766F6B           // nobody's name, by "Tavok"
        07000000 07000000 4F626A65637473 FFFFFFFF 00000000 0100 04000000 526F636B
        0000000000000000  01000000  00000000)")));

    // The packed body is read from byte 135 on. The 8 bytes after the first 127 are in neither
    // comparison.
    CClassicBufferMemory packed({ file.begin() + 135, file.end() });
    const auto body = ReadLzoBlock(packed);
    // Taking the first 330 bytes of a shorter span is undefined, so the size is checked with an
    // ASSERT, which leaves the test.
    ASSERT_TRUE(body && body->Bytes.size() > 330);
    EXPECT_EQ(ToHex(std::span(body->Bytes).first(330)), ToHex(Hex(R"(
        07A00103 00000000 00000000 01000000 00000000 00000000 00000000
        09A00103 07000000 4F626A65637473 00000000 03000000 FFFFFFFF                 // "Objects"
        0BA00103 FFFFFFFF FFFFFFFF 00000040 05000000 5461766F6B                     // "Tavok"
        0CA00103 04000000 526F636B                                                  // "Rock"
        0DA00103 0E000000 4E6F204465736372697074696F6E                              // "No Description"
        0EA00103 01000000 00000000  0FA00103 00000000  06C00103 FFFFFFFF
        08C00103 07000000 FFFFFFFF FFFFFFFF FFFFFFFF FFFFFFFF FFFFFFFF FFFFFFFF FFFFFFFF
        09C00103 0A000000 00000000  0AC00103 FFFFFFFF  0BC00103 FFFFFFFF FFFFFFFF
        0CC00103 FFFFFFFF  10C00103 FFFFFFFF
        12C00103 00000000 00000000 00000000 00000000 00000000 000080BF 9A99193E
        13C00103 FFFFFFFF  14C00103 FFFFFFFF  15C00103 01000000  16C00103 FFFFFFFF  19C00103 01000000
        01000000 00C00009 03C00009 00000000 0D000000 01000000 07000000 05000000     // a compound of one mesh)")));

    const CMwNodRef<CGameCtnObjectInfo> item = artist.LoadItem();
    ASSERT_TRUE(item);
    EXPECT_EQ(item->ObjectInfoType, EObjectInfoType::Ornament);
    EXPECT_TRUE(item->Flags.IsFreelyAnchorable);
    // The next lines follow both pointers, so a null has to end the test here; an EXPECT would go
    // on and crash.
    ASSERT_TRUE(item->VisModelStatic && item->PhyModel);
    EXPECT_TRUE(item->VisModelStatic->IsKindOf(ClassIdOf<CPlugSolid2Model>));
    EXPECT_TRUE(item->PhyModel->IsKindOf(ClassIdOf<CPlugSurface>));
}

// Besides the path below "WorkBlocks", artists give the one that the shell completes, or the whole one.
TEST(ObjectCommand, FindsMeshesByEveryPath)
{
    SArtist artist;
    const std::filesystem::path work = artist.Folder.Host / "home/DrovaSphere/WorkBlocks";
    // Each case is a current folder and a path typed in it. All of them print the same line, so
    // even a whole path is reported from Kyrel on. In the last one the path counts from
    // WorkBlocks, although the current folder is deeper inside.
    const std::pair<std::filesystem::path, std::string> cases[] = {
        { artist.Folder.Host, work / "Kyrel/Sub/Rock.fbx" },
        { artist.Folder.Host, "~/DrovaSphere/WorkBlocks/Kyrel/Sub/*.fbx" },
        { work.parent_path(), "WorkBlocks/Kyrel/Sub/Rock.fbx" },
        { work / "Kyrel/Sub", "Rock.fbx" },
        { work / "Kyrel/Sub", "Kyrel/Sub/Rock.fbx" },
    };
    for (const auto& [folder, path] : cases) {
        // The current folder belongs to the whole process, so it stays as the last case left it,
        // also for the steps after the loop.
        current_path(folder);
        EXPECT_EQ(artist.Run({ "Object", path.c_str() }), 0) << artist.Errors;
        EXPECT_EQ(artist.Output, kSavedRock);
    }
    // The meshes may lie on another disk, behind a link.
    rename(work / "Kyrel/Sub", artist.Folder.Host / "Rocks");
    // From here on the folder in WorkBlocks is a link to the moved one, and the typed path leads
    // through the link.
    create_directory_symlink(artist.Folder.Host / "Rocks", work / "Kyrel/Sub");
    EXPECT_EQ(artist.Run({ "Object", (work / "Kyrel/Sub/Rock.fbx").c_str() }), 0) << artist.Errors;
    EXPECT_EQ(artist.Output, kSavedRock);
}

// Rock.v2.fbx would make the item Rock, just as Rock.fbx does. The one that comes second in the
// run is refused and the exit code is 1, yet Stone.fbx after it is still saved. The lines begin
// with the backslash that was typed, but the saved paths do not.
TEST(ObjectCommand, RefusesTwoSourcesForOneItem)
{
    SArtist artist;
    // The literal is split before the "e", because a hexadecimal escape takes in all hex digits
    // after it: \x9Fe would be read as one number that is too large for a char.
    for (const char* name : { "Rock.v2.fbx", "Stone.fbx" })
        artist.Write(std::string("Kyrel/Sub/") + name, SArtist::MakeRock({ "_TDSN_Gr\xC3\xB6\xC3\x9F"
                                                                           "e" }));
    artist.Write("Kyrel/Sub/Texture/Gr\xC3\xB6\xC3\x9F"
                 "e_D.tga",
                 MakeTga(8, 8));
    EXPECT_EQ(artist.Run({ "Object", "\\Kyrel\\Sub\\*.fbx" }), 1);
    EXPECT_EQ(artist.Output, "\\Kyrel\\Sub\\Rock.fbx : Saved Blocks\\Kyrel\\Sub\\Rock.ObjectInfo.kvz\n"
                             "\\Kyrel\\Sub\\Rock.v2.fbx : Rock.ObjectInfo.kvz holds another of these files already.\n"
                             "\\Kyrel\\Sub\\Stone.fbx : Saved Blocks\\Kyrel\\Sub\\Stone.ObjectInfo.kvz\n");
    // Two sources ask for this texture, and the letters beyond ASCII must reach its file name
    // unchanged.
    EXPECT_TRUE(artist.Has("Kyrel/Sub/Texture/Gr\xC3\xB6\xC3\x9F"
                           "e_D.dds"));
    // A missing texture is told on standard error only: Rock.fbx counts as saved in the output
    // above.
    EXPECT_NE(artist.Errors.find("no texture Rock_D.dds or .tga in "), std::string::npos);
}

// Old textures are replaced although they are read-only, as some version control systems leave them.
TEST(ObjectCommand, ReplacesOldTexturesEvenIfReadOnly)
{
    SArtist artist;
    artist.Write("Kyrel/Sub/Texture/Rock_D.tga", MakeTga(8, 8));
    // A .dds source is taken over byte for byte, so any short text will do to tell the old copy
    // from the new one.
    artist.Write("Kyrel/Sub/Texture/Rock_N.dds", "old");
    ASSERT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0) << artist.Output;
    // With these permissions, opening the old file for writing fails for everyone but root.
    // Putting a new file in its place needs rights to the folder only.
    for (const char* name : { "Texture/Rock_D.dds", "Texture/Rock_N.dds", "Rock.ObjectInfo.kvz" })
        permissions(artist.Folder.Host / "home/DrovaSphere/Blocks/Kyrel/Sub" / name, std::filesystem::perms(0444));
    artist.Write("Kyrel/Sub/Texture/Rock_D.tga", MakeTga(16, 16));
    artist.Write("Kyrel/Sub/Texture/Rock_N.dds", "new");
    EXPECT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0) << artist.Output;
    // Byte 12 is the low byte of the DDS height, which was 8 after the first run and is 16 now.
    EXPECT_EQ(artist.Read("Kyrel/Sub/Texture/Rock_D.dds").at(12), 16);
    EXPECT_EQ(artist.Read("Kyrel/Sub/Texture/Rock_N.dds"), "new");

    // The source is gone, but the texture made from it still lies below Blocks. The import
    // succeeds and tells the artist that the old one remains in use.
    remove(artist.Folder.Host / "home/DrovaSphere/WorkBlocks/Kyrel/Sub/Texture/Rock_D.tga");
    EXPECT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0);
    EXPECT_NE(artist.Errors.find("/Texture/, so the game still shows "), std::string::npos) << artist.Errors;
}

// A map knows an item by the path of its file, and stores on which of the item's pivots it stands.
TEST(ObjectCommand, KeepsTheCaseOfItemPathsAndWarnsOfNewAndLostPivots)
{
    SArtist artist;
    // Folder and file are both typed in the wrong case. Only the end of the line is compared,
    // because its beginning repeats what was typed, while the saved path must have the spelling of
    // the disk.
    ASSERT_EQ(artist.Run({ "Object", "Kyrel/sUB/rOCK.fbx" }), 0);
    EXPECT_TRUE(artist.Output.ends_with("Saved Blocks\\Kyrel\\Sub\\Rock.ObjectInfo.kvz\n")) << artist.Output;
    constexpr const char* kNote = "has pivots now, and had none before";
    // There was no older item to compare with, so a first import says nothing about pivots.
    EXPECT_EQ(artist.Errors.find(kNote), std::string::npos);
    artist.Write("Kyrel/Sub/Rock.xml", "<Item><Pivots Gen='FromBoxFaceCenters'/></Item>");
    // In the first round, an item without pivots gets some, which is worth a note. In the second,
    // the older item has them already, so there must be none.
    for (const bool isNew : { true, false }) {
        ASSERT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0);
        EXPECT_EQ(artist.Errors.find(kNote) != std::string::npos, isNew) << artist.Errors;
    }
    // Without the XML file the new item has no pivots, whereas the one on the disk still has those
    // from the loop.
    remove(artist.Folder.Host / "home/DrovaSphere/WorkBlocks/Kyrel/Sub/Rock.xml");
    ASSERT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0);
    EXPECT_NE(artist.Errors.find("has no pivots now, and had some before"), std::string::npos) << artist.Errors;
}

// Players would have to download a changed file again. The stored light of maps is outdated if the mesh has a new time.
TEST(ObjectCommand, OnlyAChangedItemGetsANewFileAndTime)
{
    SArtist artist;
    // Starts at 0, so the first item only has to have a time at all, and the second has to have a
    // later one than the first.
    u64 formerTime = 0;
    for (const double halfSize : { 1, 2 }) {
        artist.Write("Kyrel/Sub/Rock.fbx", SArtist::MakeRock({ "_TDSN_Rock" }, 2, halfSize));
        ASSERT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0);
        const std::string file = artist.Read("Kyrel/Sub/Rock.ObjectInfo.kvz");
        // Nothing has changed since the run before, so the whole file must stay equal byte for
        // byte, including the time that is stored in its mesh.
        ASSERT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0);
        EXPECT_EQ(artist.Read("Kyrel/Sub/Rock.ObjectInfo.kvz"), file);
        const u64 time = static_cast<CPlugSolid2Model&>(*artist.LoadItem()->VisModelStatic).ImportTime;
        // std::exchange returns the time of the round before and keeps the present one for the
        // next: the checks are first > 0, then second > first.
        EXPECT_GT(time, std::exchange(formerTime, time));
    }
}

// Textures keep names such as "Rock.001", because modelling programs add such numbers to the copies of a material.
TEST(ObjectCommand, TexturesKeepNamesWithDots)
{
    SArtist artist;
    // Names of sources are cut at the dot, as Rock.v2.fbx gives the item Rock. If the same were
    // done to these materials, both would ask for the one texture Rock_D.
    artist.Write("Kyrel/Sub/Rock.fbx", SArtist::MakeRock({ "_TDSN_Rock.001", "_TDSN_Rock.002" }));
    for (const char* name : { "Rock.001_D", "Rock.002_D" })
        artist.Write(std::string("Kyrel/Sub/Texture/") + name + ".tga", MakeTga(8, 8));
    EXPECT_EQ(artist.Run({ "Object", "Kyrel\\Sub\\Rock.fbx" }), 0);
    for (const char* name : { "Rock.001_D", "Rock.002_D" })
        EXPECT_TRUE(artist.Has(std::string("Kyrel/Sub/Texture/") + name + ".dds"));
}

// The item has two nodes: `Door`, and `_Door`, which shows the damaged door in another place.
TEST(ObjectCommand, CollisionSurfaceLeavesOutTheDamagedPose)
{
    SArtist artist;
    // The damaged door stands 3 higher than the intact one, so if any of it got into the result,
    // the box below would be taller than one cube.
    artist.Write("Kyrel/Sub/Rock.fbx",
                 WriteFbx(MakeFbxScene({ { .Name = "Door", .Mesh = MakeFbxCubeMesh(1, 2), .Materials = { "_TDSN_A" } },
                                         { .Name = "_Door",
                                           .Mesh = MakeFbxCubeMesh(1, 2),
                                           .Properties = { { "Lcl Translation", { 0, 3, 0 } } },
                                           .Materials = { "_TDSN_A" } } },
                                       7400),
                          {}));
    ASSERT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0) << artist.Output;
    const CMwNodRef<CGameCtnObjectInfo> item = artist.LoadItem();
    // The centre is the origin and the half size is 1: just the cube of Door, so the damaged pose
    // is left out of this box as well.
    EXPECT_EQ(static_cast<CPlugSolid2Model&>(*item->VisModelStatic).GetBox(), (GmBoxAligned{ {}, { 1, 1, 1 } }));
    const auto& surface = static_cast<const GmSurfCompound&>(*static_cast<CPlugSurface&>(*item->PhyModel).GetGmSurf());
    // A cube has six sides of two triangles each. The intact door alone gives 12, both doors would
    // give 24.
    EXPECT_EQ(static_cast<const GmSurfMesh&>(*surface.Parts.at(0).Surf).Triangles.size(), 12u);
}

TEST(ObjectCommand, SaysWhyAnItemCannotBeMade)
{
    SArtist artist;
    // Each source breaks one rule: this one lies in WorkBlocks itself, the next has one UV layer,
    // Foo names an unknown material, the picture of Odd has sides between 512 and 1024, and Tiny
    // is only 0.002 wide.
    artist.Write("Rock.fbx", SArtist::MakeRock({ "_TDSN_Rock" }));
    artist.Write("Kyrel/Flat.fbx", SArtist::MakeRock({ "_TDSN_Rock" }, 1));
    artist.Write("Kyrel/Foo.fbx", SArtist::MakeRock({ "Foo" }));
    artist.Write("Kyrel/Odd/Rock.fbx", SArtist::MakeRock({ "_TDSN_Rock" }));
    artist.Write("Kyrel/Odd/Texture/Rock_D.tga", MakeTga(1000, 1000));
    artist.Write("Kyrel/Tiny.fbx", SArtist::MakeRock({ "_TDSN_Rock" }, 2, 0.001));
    const std::pair<const char*, const char*> cases[] = {
        { "Rock.fbx", "Rock.fbx : Object source asset must be located in a SubFolder of a Collection.\n" },
        { "Kyrel\\None\\x.fbx", "File not found : Kyrel\\None\\x.fbx" },
        { "Kyrel\\Typo.fbx", "File not found : Kyrel\\Typo.fbx" },
        { "Kyrel\\Flat.fbx", "Mesh : not enough UvLayers for material (1 < 2)" },
        { "Kyrel\\Foo.fbx", "Mesh : material not found : Foo" },
        { "Kyrel\\Tiny.fbx", "Nothing is left to show" },
        { "Kyrel\\Odd\\Rock.fbx", "Rock_D.tga : Non power of 2 dimensions (1000,1000) : \n" },
    };
    // The messages are searched for within the output, because some failures print a line about
    // the file before the reason.
    for (const auto& [argument, message] : cases) {
        EXPECT_EQ(artist.Run({ "Object", argument }), 1);
        EXPECT_NE(artist.Output.find(message), std::string::npos) << artist.Output;
    }
    // A texture that cannot be converted stops the whole item: nothing is saved for it.
    EXPECT_FALSE(artist.Has("Kyrel/Odd/Rock.ObjectInfo.kvz"));

    // The pattern does not go into subfolders, so it matches Flat, Foo and Tiny, but neither
    // Odd/Rock.fbx nor Sub/Rock.fbx.
    EXPECT_EQ(artist.Run({ "Object", "Kyrel/*.fbx" }), 1);
    EXPECT_EQ(std::ranges::count(artist.Output, '\n'), 6); // each of the three files has a message of two lines
    for (const char* name : { "A", "C" })
        artist.Write(std::string("Kyrel/Row/") + name + ".fbx", SArtist::MakeRock({ "_TDSN_Rock" }));
    // The faulty file stands between two good ones, so the line about C.fbx proves that the run
    // goes on after a failure.
    artist.Write("Kyrel/Row/B.fbx", SArtist::MakeRock({ "Foo" }));
    EXPECT_EQ(artist.Run({ "Object", "Kyrel/Row/*.fbx" }), 1);
    EXPECT_EQ(artist.Output, "Kyrel\\Row\\A.fbx : Saved Blocks\\Kyrel\\Row\\A.ObjectInfo.kvz\n"
                             "Kyrel\\Row\\B.fbx : Failed to export file \"Kyrel\\Row\\B.fbx\":\n"
                             "Mesh : material not found : Foo\n"
                             "Kyrel\\Row\\C.fbx : Saved Blocks\\Kyrel\\Row\\C.ObjectInfo.kvz\n");
    // A pattern without a match succeeds and prints nothing on standard output, unlike the plain
    // name Typo.fbx in the cases above.
    EXPECT_EQ(artist.Run({ "Object", "Kyrel/*.dae" }), 0);
    EXPECT_EQ(artist.Output, "");
}

// The reason goes to standard error, because other programs read the lines on standard output.
TEST(ObjectCommand, KeepsTheOldItemIfTheDiskIsFull)
{
    SArtist artist;
    ASSERT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0);
    const std::string former = artist.Read("Kyrel/Sub/Rock.ObjectInfo.kvz");
    // The half size of 3 gives the new item other content than the saved one, so that the import
    // has something to write.
    artist.Write("Kyrel/Sub/Rock.fbx", SArtist::MakeRock({ "_TDSN_Rock" }, 2, 3));
    // Runs the command on a full disk and expects the short message on standard output, and the
    // file with the reason of the system on standard error.
    const auto expectFailure = [&](const std::string& message, const std::string& file) {
        // The disk is full only until the lambda returns, because the sources written between the
        // calls need room again.
        const CFullDisk disk(100);
        EXPECT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 1);
        EXPECT_EQ(artist.Output, "Kyrel\\Sub\\Rock.fbx : " + message + "\n");
        EXPECT_NE(artist.Errors.find(file + " : File too large"), std::string::npos) << artist.Errors;
    };
    expectFailure("Cannot write Rock.ObjectInfo.kvz.", "/Sub/Rock.ObjectInfo.kvz");
    artist.Write("Kyrel/Sub/Texture/Rock_D.tga", MakeTga(64, 32));
    // Now that there is a picture, the run fails at the texture and no longer at the item.
    expectFailure("Failed to open file for writing: Rock_D.dds", "/Texture/Rock_D.dds");
    // After both failed runs, the item from the first run must still be there, byte for byte.
    EXPECT_EQ(artist.Read("Kyrel/Sub/Rock.ObjectInfo.kvz"), former);

    artist.Write("Kyrel/Sub/Stone.fbx", SArtist::MakeRock({ "_TDSN_Rock" }));
    // Lasts to the end of the test, as no source is written after it. Both items fail for the same
    // reason, and so they share one line in the summary.
    const CFullDisk disk(100);
    EXPECT_EQ(artist.Run({ "Object", "Kyrel/Sub/*.fbx" }), 1);
    EXPECT_NE(artist.Errors.find("2 of 2 failed:\n  Rock.fbx, Stone.fbx : Cannot write in "), std::string::npos)
        << artist.Errors;
}

// In a terminal, the line of each item stands behind the warnings about it, and the faults stand at the end. The first
// item is saved, but the mesh of the second lacks a UV set.
TEST(ObjectCommand, APersonSeesEachOutcomeAtOnce)
{
    SArtist artist;
    artist.Write("Kyrel/Sub/Stone.fbx", SArtist::MakeRock({ "_TDSN_Stone" }, 1));
    // Opens a pseudo-terminal and keeps the side from which its text is read; the program gets the
    // other side as its screen. O_NOCTTY keeps it from becoming the controlling terminal of the
    // test.
    const int terminal = posix_openpt(O_RDWR | O_NOCTTY);
    // Both grantpt and unlockpt have to succeed before the other side can be opened under the name
    // that ptsname gives.
    ASSERT_TRUE(terminal >= 0 && grantpt(terminal) == 0 && unlockpt(terminal) == 0);
    std::FILE* const screen = std::fopen(ptsname(terminal), "w");
    ASSERT_TRUE(screen);
    const std::array arguments{ "Object", "Kyrel/Sub/*.fbx" };
    // The block runs in a child process, so redirecting standard error does not touch this one.
    // Both streams end in the same terminal, which is what makes the order of their lines visible.
    EXPECT_EXIT(
        {
            dup2(fileno(screen), STDERR_FILENO);
            std::_Exit(ImporterMain(arguments, screen));
        },
        testing::ExitedWithCode(1), "");
    // The writing side has to be closed here too. While it is open anywhere, the loop below would
    // wait for more text after the last line.
    std::fclose(screen);
    std::string text(10000, '\0');
    size_t size = 0;
    // Reads until the terminal has no more writer. The remaining length shrinks with each piece,
    // so after 10000 bytes a length of 0 is asked for, read returns 0 and the loop ends.
    for (ssize_t count; (count = read(terminal, &text[size], text.size() - size)) > 0;) size += size_t(count);
    close(terminal);
    size_t at = 0;
    for (const char* line :
         { "/Rock.fbx : there is no picture", "Saved Blocks\\Kyrel\\Sub\\Rock.ObjectInfo.kvz", "/Stone.fbx, node ",
           "Stone.fbx : Failed to export", "1 of 2 failed:\r\n  Stone.fbx : add" }) {
        // Each search starts where the line before was found, so the five texts have to appear in
        // this order and not merely somewhere.
        at = text.find(line, at);
        ASSERT_NE(at, std::string::npos) << line << text;
    }
    // The terminal turns \n into \r\n, so a blank line would show as \n\r\n.
    EXPECT_EQ(text.find("\n\r\n"), std::string::npos) << text;
}

// The two boots are mirrored, so that their faces point inwards, and so is the second pillar of the gate. The tower has
// a third level of detail.
TEST(ObjectCommand, TheLastLinesSayWhatToDoWithEachItem)
{
    SArtist artist;
    // With a half size of -0.2 these are small cubes that show their inside.
    for (const char* boot : { "Left", "Right" })
        artist.Write(std::string("Kyrel/Odd/") + boot + ".fbx", SArtist::MakeRock({ "_TDSN_Rock" }, 2, -0.2));
    const SFbxTestNode pillar{ .Name = "A", .Mesh = MakeFbxCubeMesh(1.2, 2), .Materials = { "_TDSN_Rock" } };
    SFbxTestNode mirrored = pillar;
    mirrored.Name = "B";
    mirrored.Mesh = MakeFbxCubeMesh(-1.2, 2);
    // The second pillar reaches from 3.8 to 6.2 and the first only to 1.2, so the two stand apart
    // and neither encloses the other.
    mirrored.Properties = { { "Lcl Translation", { 5, 0, 0 } } };
    artist.Write("Kyrel/Odd/Gate.fbx", WriteFbx(MakeFbxScene({ pillar, mirrored }, 7400), {}));
    artist.Write("Kyrel/Odd/Rock.fbx", SArtist::MakeRock({ "_TDSN_Rock" }));
    // The name of the material also ends the name of the node, which is how the file gets a level
    // of detail that is not allowed.
    artist.Write("Kyrel/Odd/Tower.fbx", SArtist::MakeRock({ "_TDSN_Rock_LOD2" }));
    artist.Write("Kyrel/Odd/Texture/Rock_D.tga", MakeTga(64, 32));
    EXPECT_EQ(artist.Run({ "Object", "Kyrel/Odd/*.fbx" }), 1);
    // Items with the same fault share one line. Rock.fbx is right, and Tower.fbx counts among the
    // failed instead, which leaves 3 of 5.
    EXPECT_NE(artist.Errors.find("3 of 5 may look wrong:\n  Gate.fbx, Left.fbx, Right.fbx : A part shows its inside"),
              std::string::npos)
        << artist.Errors;
    // Compares the end of the text, so the failures must come after the doubts and nothing may
    // follow them.
    EXPECT_TRUE(artist.Errors.ends_with("1 of 5 failed:\n  Tower.fbx : The last level of detail is _LOD1: leave out "
                                        "those after it.\n"))
        << artist.Errors;
}

// The room is meant to be seen from inside, and so is the outline around the ore. "Lodge" and "Lode1" tell no level of
// detail. "Porch_Col" is a column, because there is no "Porch". The names of the barrier and of the tower mean nothing
// as long as there is no other mesh. From afar, the inn is a picture just in front of it. The skeleton of the man is at
// rest, but for a bone that moves no vertex.
TEST(ObjectCommand, ItemsThatAreRightAreNotListed)
{
    SArtist artist;
    // An inverted cube 2.4 wide and alone in its file passes as a room. The boots of the test
    // before, 0.4 wide, and the gate, where only one of two pillars is inverted, do not.
    artist.Write("Kyrel/Odd/Room.fbx", SArtist::MakeRock({ "_TDSN_Rock" }, 2, -1.2));
    artist.Write("Kyrel/Odd/Barrier.fbx",
                 SArtist::MakeRock({ "_TDSN_Rock_Collision_LOD0", "_TDSN_Rock_Collision_LOD1" }));
    artist.Write("Kyrel/Odd/Tower.fbx", SArtist::MakeRock({ "_TDSN_Rock_LOD1" }));
    const SFbxTestNode lodge{ .Name = "Ski_Lodge", .Mesh = MakeFbxCubeMesh(1, 2), .Materials = { "_TDSN_Rock" } };
    // All start as copies of the lodge, with its mesh and material, and the lines below change
    // only what matters for each case.
    SFbxTestNode column = lodge, man = lodge, ore = lodge, outline = lodge;
    column.Name = "Porch_Col";
    artist.Write("Kyrel/Odd/Lodge.fbx", WriteFbx(MakeFbxScene({ lodge, column }, 7400), {}));
    ore.Name = "Lode1";
    ore.Mesh = MakeFbxCubeMesh(0.3, 2);
    outline.Name = "Outline";
    // The outline is 0.02 larger than the ore on every side and has its faces turned inwards, so
    // it encloses the ore.
    outline.Mesh = MakeFbxCubeMesh(-0.32, 2);
    artist.Write("Kyrel/Odd/Ore.fbx", WriteFbx(MakeFbxScene({ ore, outline }, 7400), {}));
    SFbxTestNode inn = lodge, picture = lodge;
    inn.Name = "Inn_LOD0", picture.Name = "Inn_LOD1";
    // Scaled to a hundredth in z and moved by 1.05, the cube becomes a plate from 1.04 to 1.06,
    // just in front of the side of the inn at 1.
    picture.Properties = { { "Lcl Translation", { 0, 0, 1.05 } }, { "Lcl Scaling", { 1, 1, 0.01 } } };
    artist.Write("Kyrel/Odd/Inn.fbx", WriteFbx(MakeFbxScene({ inn, picture }, 7400), {}));
    const SFbxTestNode helper{ .Name = "Helper", .Properties = { { "Lcl Translation", { 5, 0, 0 } } } };
    // The first bone is the man's own node and holds one vertex with full weight. Helper is a bone
    // without vertices or weights.
    man.Skin = { { man.Name, { 0 }, { 1 } }, { helper.Name, {}, {} } };
    std::vector<SFbxTestRecord> scene = MakeFbxScene({ helper, man }, 7400);
    // Gives each Deformer record the identity as its pose at rest. The man stands at the origin
    // and so is at rest, whereas Helper stands 5 to the side of it, which must not matter, as it
    // moves nothing.
    for (SFbxTestRecord& record : scene)
        for (SFbxTestRecord& object : record.Records)
            if (object.Name == "Deformer")
                object.Records.push_back(
                    { "TransformLink", { std::vector<double>{ 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1 } } });
    artist.Write("Kyrel/Odd/Man.fbx", WriteFbx(scene, {}));
    artist.Write("Kyrel/Odd/Texture/Rock_D.tga", MakeTga(64, 32));
    EXPECT_EQ(artist.Run({ "Object", "Kyrel/Odd/*.fbx" }), 0);
    // The seven are Room, Barrier, Tower, Lodge, Ore, Inn and Man. The line break in front makes
    // sure that this is a line of its own.
    EXPECT_TRUE(artist.Errors.ends_with("\n0 of 7 failed.\n")) << artist.Errors;
    EXPECT_EQ(artist.Errors.find("may look wrong"), std::string::npos) << artist.Errors;
}

// An artist is told what an object lacks, and not only that it was saved.
TEST(ObjectCommand, WarnsOfMissingAndIgnoredSourceData)
{
    SArtist artist;
    const auto write = [&](const char* name, const std::vector<SFbxTestNode>& nodes) {
        artist.Write(name, WriteFbx(MakeFbxScene(nodes, 7400), {}));
    };
    // A cube that causes no note about its mesh by itself. The tests below spoil one thing at a
    // time, such as its name, its parents or its number of UV layers.
    const auto part = [](const char* name, u32 uvLayerCount = 2) {
        return SFbxTestNode{ .Name = name, .Mesh = MakeFbxCubeMesh(1, uvLayerCount), .Materials = { "_TDSN_A" } };
    };
    SFbxTestNode damaged = part("_Win");
    // 27 numbers are nine points of x, y and z, so the damaged part no longer has as many vertices
    // as the intact one, and the two cannot be paired.
    for (SFbxTestRecord& record : damaged.Mesh)
        if (record.Name == "Vertices") std::get<std::vector<double>>(record.Values[0]).resize(27);
    SFbxTestNode alsoDamaged = damaged;
    alsoDamaged.Name = "_Door";
    write("Kyrel/Win.fbx", { part("Win"), damaged, part("Door"), alsoDamaged });
    write("Kyrel/House.fbx", { part("House"), part("House_LOD1") });
    SFbxTestNode near = part("Near"), far = part("Far");
    // Here the levels are told by the names of the groups, LOD_0 and LOD_1, and not by those of
    // the meshes.
    near.Parents = { "LOD_0" }, far.Parents = { "LOD_1" };
    write("Kyrel/Maya.fbx", { { .Name = "LOD_0" }, { .Name = "LOD_1" }, near, far });
    write("Kyrel/Far.fbx", { part("Good"), part("Wall_LOD0", 1) });
    // The line break in the name tests that a note stays on one line: ToOneLine turns it into a
    // blank, and the expected place is node "Wall ". The blank survives, because the closing quote
    // stands behind it.
    write("Kyrel/Flat.fbx", { part("Good"), part("Wall\n", 1) });
    // Gate has damaged parts in both levels, and Half has one damaged part for two levels. Neither
    // can be paired, but both items are still made.
    write("Kyrel/Gate.fbx", { part("Gate_LOD0"), part("_Gate_LOD0"), part("Gate_LOD1"), part("_Gate_LOD1") });
    write("Kyrel/Half.fbx", { part("Half_LOD0"), part("Half_LOD1"), part("_Half") });
    SFbxTestNode dust = part("Dust");
    // A cube this small vanishes, but Box remains, so the import succeeds with a note. Tiny.fbx,
    // which had nothing else in it, failed.
    dust.Mesh = MakeFbxCubeMesh(0.001, 2);
    write("Kyrel/Box.fbx", { part("Box"), dust });
    SFbxTestNode posed = part("Flag");
    // With the skin from this line and the key frames in the next statement, the one file has to
    // give two separate notes.
    posed.Skin = { { "Flag", { 0 }, { 1 } } };
    artist.Write(
        "Kyrel/Flag.fbx",
        WriteFbx(MakeFbxScene({ posed }, 7400, { { "Wind", 0, 1, { { "Flag", 'T', 'X', { { 0, 0 }, { 1, 5 } } } } } }),
                 {}));
    SFbxTestNode ball = part("Ball");
    // Apart from its name, only this number tells the ball from a plain part, and it is what
    // brings the note about coarse meshes.
    ball.Mesh.push_back({ "Smoothness", { s64(2) } });
    write("Kyrel/Ball.fbx", { ball });
    artist.Write("Kyrel/Sub/None.dae",
                 "<COLLADA><library_visual_scenes><visual_scene id='Scene'/></library_visual_scenes>"
                 "<scene><instance_visual_scene url='#Scene'/></scene></COLLADA>");
    artist.Write("Kyrel/Hay.fbx", SArtist::MakeRock({ "_TDSN_A_Gras" }));
    // The first two name no textures behind the prefix, or lack its underscore, and the third
    // shows nothing in the game. All are told in one import, which still succeeds.
    artist.Write("Kyrel/Bare.fbx", SArtist::MakeRock({ "_TDSN", "TDSN", "_Grass_Rock" }));
    // Both files begin like a PNG, whatever their endings say. They have to be noticed by their
    // content, and without stopping the import.
    for (const char* picture : { "Icon/Bare.tga", "Texture/Sign_D.dds" })
        artist.Write(std::string("Kyrel/") + picture, "\x89PNG");
    // The .dds beside it takes precedence, so that this empty picture is not converted and the
    // import of Sign.fbx does not fail.
    artist.Write("Kyrel/Texture/Sign_D.tga", "");
    artist.Write("Kyrel/Sign.fbx", SArtist::MakeRock({ "_TDSN_Sign" }));
    // Three slips that are told and left out: a value for Gen that does not exist, a Pivot outside
    // of Pivots, and Hstep where only HStep is known, as the case of the letters counts.
    artist.Write("Kyrel/Sign.xml", "<Item><Pivots Gen='All'/><Pivot Pos='0 0 0'/><GridSnap Hstep='1'/></Item>");
    SFbxTestNode cutter = part("Cutter", 3);
    // The hidden cutter also has a third UV layer, so one node is the cause of two notes.
    cutter.Properties = { { "Visibility", { 0 } } };
    write("Kyrel/Wall.fbx", { part("Wall"), cutter });
    // With 8 bits the picture is grey, and the catalogue wants one in colours.
    artist.Write("Kyrel/Icon/Wall.tga", MakeTga(8, 8, 8));
    S3dsTestMesh moved = Make3dsBox("Moved", {}, { 1, 1, 1 });
    // Three axes and then the origin, which puts the box 5 to the side.
    moved.Matrix = { { 1, 0, 0 }, { 0, 1, 0 }, { 0, 0, 1 }, { 5, 0, 0 } };
    // The three files differ in their nodes: keyless has a node without key frames, bare has no
    // node at all, and twins has two meshes but one node, so that one mesh is left out.
    const std::vector<u8> keyless = Write3ds({ moved }, { { .Name = "Moved" } });
    const std::vector<u8> bare = Write3ds({ moved }, {}), twins = Write3ds({ moved, moved }, { { .Name = "Moved" } });
    artist.Write("Kyrel/Twins.3ds", { reinterpret_cast<const char*>(twins.data()), twins.size() });
    artist.Write("Kyrel/Bare.3ds", { reinterpret_cast<const char*>(bare.data()), bare.size() });
    // Names that nearly follow the rules: two levels of detail written differently, three names
    // that look like those of collision meshes, and _Gone, a damaged part without an intact one.
    // Old_Column is an ordinary name and must not be listed with them.
    write("Kyrel/Names.fbx", { part("Wall.LOD1"), part("Gate_LOD_1"), part("UCX_Wall"), part("_Gone"),
                               part("Old_Column"), part("Old_Column_col"), part("Duck_LOD0"), part("Duck_Col.001") });
    // The picture lies beside the mesh and has the wrong ending, so the note has to say both how
    // to save it and where.
    artist.Write("Kyrel/Sign_S.png", "");
    // Roof has both levels, Bell has only the near one and Moon only the far one, so just the last
    // two are told.
    write("Kyrel/Some.fbx", { part("Roof_LOD0"), part("Roof_LOD1"), part("Bell_LOD0"), part("Moon_LOD1") });
    // The second material names no surface and gets that of the first, which is what the note is
    // about.
    artist.Write("Kyrel/Two.fbx", SArtist::MakeRock({ "_TDSN_A_Metal", "_TDSN_B" }));
    artist.Write("Kyrel/Bush.fbx", SArtist::MakeRock({ "_TDSN_A_Grass_NotCollidable" }));
    // Two positions make this one move, unlike keyless, which is otherwise the same box.
    const std::vector<u8> moving = Write3ds({ moved }, { { .Name = "Moved", .Positions = { {}, { 5, 0, 0 } } } });
    artist.Write("Kyrel/Moved.3ds", { reinterpret_cast<const char*>(keyless.data()), keyless.size() });
    artist.Write("Kyrel/Moving.3ds", { reinterpret_cast<const char*>(moving.data()), moving.size() });
    // The file may be empty, because the expected note is about the folder: it is spelt with a
    // small n on the disk.
    artist.Write("nalveth/Rock.fbx", "");
    SFbxTestNode nearWall = part("Wall_LOD0"), farWall = part("Wall_LOD1");
    // The two levels hang below different groups, so they are not taken as levels of one thing,
    // and the far one is always shown.
    nearWall.Parents = { "Near" }, farWall.Parents = { "Far" };
    write("Kyrel/Groups.fbx", { { .Name = "Near" }, { .Name = "Far" }, nearWall, farWall });
    // Moved by 7, the far level lies beside the near one, which reaches only to 1, and not in its
    // place.
    farWall.Parents = { "Scene" }, farWall.Properties = { { "Lcl Translation", { 7, 0, 0 } } };
    write("Kyrel/Beside.fbx", { part("Wall_LOD0"), farWall });
    SFbxTestNode tiled = part("Roof");
    // Enlarges the coordinates of every UV layer twelve times, but only the second layer has to
    // fit into the square, so the note names that one alone.
    for (SFbxTestRecord& record : tiled.Mesh)
        if (record.Name == "LayerElementUV")
            for (double& number : std::get<std::vector<double>>(record.Records[2].Values[0])) number *= 12;
    write("Kyrel/Tiled.fbx", { part("Wall"), tiled });
    // The item is named Sign, but its parameters are looked for in Sign.v2.xml. The Sign.xml from
    // above therefore gets a note that it is not used.
    write("Kyrel/Sign.v2.fbx", { part("Wall") });
    // A case is one run and one note to look for, so a file with several notes has several cases.
    // An exit code of 0 means that the item was made in spite of the note.
    const struct {
        std::initializer_list<const char*> Arguments;
        int ExitCode;
        const char* Note;
    } cases[] = {
        { { "Object", "Kyrel/Gate.fbx" }, 0, "Gate.fbx : Can't generate damage part from Gate. Lod not supported" },
        { { "Object", "Kyrel/Half.fbx" }, 0, "Half.fbx : Can't generate damage part from Half. Lod not supported" },
        { { "Object", "Kyrel/Flag.fbx" }, 0, "Flag.fbx : Its key frames are left out" },
        { { "Object", "Kyrel/Flag.fbx" }, 0, "Flag.fbx : Its skeletons and shape keys are left out" },
        { { "Object", "Kyrel/Ball.fbx" }, 0, "Ball.fbx : It shows the coarse meshes of surfaces" },
        { { "Solid", "home/DrovaSphere/WorkBlocks/Kyrel/Sub/None.dae" },
          1,
          "None.dae : There is no mesh in it: with \"Selection Only\"" },
        { { "Object", "Kyrel/Hay.fbx" }, 0, "Hay.fbx : \"Gras\" is not a surface. The surfaces are: Concrete, " },
        { { "Object", "Kyrel/Hay.fbx" }, 0, "Hay.fbx : there is no picture for the catalogue: " },
        { { "Object", "Kyrel/Bare.fbx" }, 0, "Bare.fbx : material \"_TDSN\" does not name its textures" },
        { { "Object", "Kyrel/Bare.fbx" }, 0, "Bare.fbx : material \"TDSN\" does not name its textures" },
        { { "Object", "Kyrel/Bare.fbx" }, 0, "Bare.fbx : material \"_Grass_Rock\" shows nothing in the game" },
        { { "Object", "Kyrel/Bare.fbx" },
          0,
          "Bare.fbx : the picture for the catalogue has to be a .tga file in colours: " },
        { { "Object", "Kyrel/Sign.fbx" }, 0, "Sign.fbx : the picture has to be a .dds file of the kinds " },
        { { "Object", "Kyrel/Sign.fbx" }, 0, "Sign_S.png is not read: save it as .tga in " },
        { { "Object", "Kyrel/Sign.fbx" }, 0, "Sign_D.dds is used, not the .tga file beside it" },
        { { "Object", "Kyrel/Sign.fbx" }, 0, "Sign.fbx : Pivots Gen is left out" },
        { { "Object", "Kyrel/Sign.fbx" }, 0, "Sign.fbx : Pivot is left out, because it is unknown" },
        { { "Object", "Kyrel/Sign.fbx" }, 0, "Sign.fbx : GridSnap Hstep is left out: it can have HStep VStep " },
        { { "Object", "./Kyrel/Wall.fbx" }, 0, "Wall.fbx : Its hidden nodes are shown" },
        { { "Object", "Kyrel/Wall.fbx" },
          0,
          "Wall.fbx : the picture for the catalogue has to be a .tga file in colours: " },
        { { "Object", "Kyrel/Wall.fbx" }, 0, "Wall.fbx : Only the first 2 UV sets of a mesh are taken" },
        { { "Object", "Kyrel/Box.fbx" }, 0, "Box.fbx, node \"Dust\" : Nothing is left to show" },
        { { "Solid", "home/DrovaSphere/WorkBlocks/Kyrel/Box.fbx" }, 0, "node \"Dust\" : Nothing is left to show" },
        { { "Solid", "home/DrovaSphere/WorkBlocks/Kyrel/House.fbx" }, 0, "House.fbx : All levels of detail are shown" },
        { { "Solid", "home/DrovaSphere/WorkBlocks/Kyrel/Maya.fbx" }, 0, "Maya.fbx : All levels of detail are shown" },
        { { "Solid", "home/DrovaSphere/WorkBlocks/Kyrel/Twins.3ds" },
          0,
          "Twins.3ds : Some of its meshes are left out" },
        { { "Solid", "home/DrovaSphere/WorkBlocks/Kyrel/Moved.3ds" },
          0,
          "Moved.3ds : It does not say where its nodes " },
        { { "Solid", "home/DrovaSphere/WorkBlocks/Kyrel/Moving.3ds" }, 0, "Moving.3ds : Its key frames are left out" },
        { { "Solid", "home/DrovaSphere/WorkBlocks/Kyrel/Bare.3ds" }, 0, "tick \"Animation\" in the export" },
        { { "Object", "Kyrel/Groups.fbx" }, 0, "Groups.fbx, node \"Wall_LOD1\" : A level of detail is always shown" },
        { { "Object", "Kyrel/Beside.fbx" }, 0, "Beside.fbx : The levels of detail stand side by side" },
        { { "Object", "Kyrel/Tiled.fbx" },
          0,
          "Tiled.fbx, node \"Roof\" : Its second UV map is larger than the square" },
        { { "Object", "Kyrel/Sign.v2.fbx" }, 0, "Sign.xml is not used: rename it to Sign.v2.xml" },
        { { "Object", "Kyrel/Names.fbx" }, 0, "Names.fbx, node \"Wall.LOD1\" : A level of detail is shown as" },
        { { "Object", "Kyrel/Names.fbx" }, 0, "Names.fbx, node \"Gate_LOD_1\" : A level of detail is shown as" },
        { { "Object", "Kyrel/Names.fbx" }, 0, "Names.fbx : \"_Gone\" is always shown" },
        { { "Object", "Kyrel/Names.fbx" }, 0, "node \"Duck_Col.001\", \"Old_Column_col\", \"UCX_Wall\" : A mesh that" },
        { { "Object", "Kyrel/Some.fbx" }, 0, "Some.fbx : \"Bell\" is not shown from afar" },
        { { "Object", "Kyrel/Some.fbx" }, 0, "Some.fbx : \"Moon\" is not shown from near" },
        { { "Object", "Kyrel/Two.fbx" }, 0, "Two.fbx : material \"_TDSN_B\" has the surface Metal" },
        { { "Object", "Kyrel/Bush.fbx" }, 0, "_NotCollidable\" only has the surface Grass, because" },
        { { "Object", "Kyrel/12:30.fbx" },
          1,
          "rename the file or folder, because its name has one of : < > | \" in it: Kyrel/12:30.fbx" },
        { { "Object", "Kyrel/Win.fbx" }, 0, "Win.fbx : Can't generate damage part from Win : different vertex counts" },
        { { "Object", "Kyrel/Win.fbx" }, 0, "Win.fbx : Can't generate damage part from Door : different" },
        { { "Object", "Kyrel/Win.fbx" }, 0, "Win.fbx : Damaged parts are shown beside the intact ones" },
        { { "Object", "Kyrel/House.fbx" }, 0, "House.fbx, node \"House_LOD1\" : A level of detail is always" },
        { { "Object", "Kyrel/Flat.fbx" }, 1, "Flat.fbx, node \"Wall \", material \"_TDSN_A\" : Mesh : not enough" },
        { { "Object", "Kyrel/Flat.fbx" }, 1, "(1 < 2): add a second UV map, for the light, and unwrap" },
        { { "Object", "Kyrel/Far.fbx" }, 1, "Far.fbx, levels of detail, material \"_TDSN_A\" : Mesh : not enough" },
        { { "Object", "Kyrel/*.dae" }, 0, "Looked for *.dae in " },
        { { "Object", "Kyrel/House.fbx", "Kyrel/Win.fbx", "/HqDds" }, 0, "ignored: Kyrel/Win.fbx /HqDds\n" },
        { { "Object", "Kyrel/My", "old", "crate.fbx" },
          1,
          "ignored: old crate.fbx\nPut a name with blanks in quotes\n" },
        { { "Object", "Nalveth/Rock.fbx" }, 1, "Rename the folder nalveth to Nalveth\n" },
    };
    for (const auto& [arguments, exitCode, note] : cases) {
        // The same file is run several times. Note forgets what it has told once the outermost
        // place ends, so each run has to tell everything again, although the item exists by then.
        EXPECT_EQ(artist.Run(arguments), exitCode) << note;
        EXPECT_NE(artist.Errors.find(note), std::string::npos) << artist.Errors;
    }

    std::vector<SFbxTestNode> levels; // two parts with two levels of detail each, as they should be
    for (const std::string name : { "A", "B" }) {
        levels.push_back({ .Name = name });
        for (const char* suffix : { "_LOD0", "_LOD1" }) {
            levels.push_back(part((name + suffix).c_str()));
            levels.back().Materials = { "Grass" };
            // Both levels of a part have the same parent, in contrast to those in Groups.fbx.
            levels.back().Parents = { name };
        }
    }
    // The name has "lod" and a digit in it, but tells no level of detail.
    levels.push_back(part("Explode1"));
    levels.back().Materials = { "Grass" };
    write("Kyrel/Levels.fbx", levels);
    // The picture is needed, because an item without one gets a note about the catalogue.
    artist.Write("Kyrel/Icon/Levels.tga", MakeTga(64, 64));
    EXPECT_EQ(artist.Run({ "Object", "Kyrel/Levels.fbx" }), 0);
    // No note at all is allowed for this file, so a new warning that speaks up about a correct
    // item fails here.
    EXPECT_EQ(artist.Errors, "");
}

TEST(ObjectCommand, ReadsItemParametersFromXml)
{
    SArtist artist;
    // The pivots mix generated ones with two of the artist's own, one of them with a decimal
    // comma. The VStep is a number beyond the range of floating point.
    artist.Write("Kyrel/Sub/Rock.xml", R"(<Item AuthorName="ada">
        <Pivots Gen="FromBoxFaceCenters"><Pivot Pos="1 2 3"/><Pivot Pos="4,5 5 6"/></Pivots>
        <Cube Center="0 1 0" Size="4"/><GridSnap HStep="8" VStep="1e999" HOffset="2" VOffset="1"/></Item>)");
    ASSERT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0) << artist.Output;
    // A number that is too large is left out with a note and the item is still made; the check for
    // a finite size below shows that no infinity gets through.
    EXPECT_NE(artist.Errors.find("GridSnap VStep=\"1e999\" is left out"), std::string::npos) << artist.Errors;
    const CMwNodRef<CGameCtnObjectInfo> item = artist.LoadItem();
    ASSERT_TRUE(item);
    // Six centres of the sides of the box come first, and the two from the XML follow them.
    ASSERT_EQ(item->PivotPositions.size(), 8u);
    // The sides go by axis, the low one before the high one: index 0 is x at -1 and index 3 is y
    // at +1.
    EXPECT_EQ(item->PivotPositions[0], (GmVec3{ -1, 0, 0 }));
    EXPECT_EQ(item->PivotPositions[3], (GmVec3{ 0, 1, 0 }));
    // The comma in "4,5" is read as a decimal point and does not separate two numbers.
    EXPECT_EQ(item->PivotPositions[7], (GmVec3{ 4.5f, 5, 6 }));
    // The single Size counts for all three sides.
    EXPECT_EQ(item->CubeSize, (GmVec3{ 4, 4, 4 }));
    EXPECT_TRUE(std::isfinite(item->GridVerticalSize));
    // HOffset 2 goes to x and z, and VOffset 1 goes to y.
    EXPECT_EQ(item->GridOffset, (GmVec3{ 2, 1, 2 }));
    EXPECT_EQ(item->Ident.Author, CMwId("ada"));

    // Unlike the number that was too large, a Pivot with two numbers stops the import. The tag
    // that is never closed stands behind two line breaks, hence row 3.
    for (const auto& [xml, message] :
         { std::pair("<Item><Pivots><Pivot Pos='1 2'/></Pivots></Item>", "Failed to parse Pivot."),
           { "<Item>\n\n<Cube", "row 3" } }) {
        artist.Write("Kyrel/Sub/Rock.xml", xml);
        EXPECT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 1);
        EXPECT_NE(artist.Output.find(message), std::string::npos) << artist.Output;
        // True on both sides for the first case and false on both for the second: the note must
        // come with the wrong Pivot and only then. Making a string compares the text and not the
        // addresses.
        EXPECT_EQ(artist.Errors.find("Rock.xml : a Pivot needs three numbers") != std::string::npos,
                  message == std::string("Failed to parse Pivot."));
    }
}

// A Mac writes "é" as "e" and an accent, and so do the archives that it makes.
TEST(ObjectCommand, FindsFilesWithDecomposedAccents)
{
    SArtist artist;
    // On the disk, the name is an "e" followed by the separate accent U+0301, but the material has
    // the single character U+00E9. The texture has to be found across this difference.
    artist.Write("Kyrel/Kre\u0301e.fbx", SArtist::MakeRock({ "_TDSN_Kr\u00E9e" }));
    artist.Write("Kyrel/Texture/Kre\u0301e_D.tga", MakeTga(8, 8));
    // Both are typed with the single character. The second one also has to match as a pattern.
    for (const char* name : { "Kyrel/Kr\u00E9e.fbx", "Kyrel/Kr\u00E9*.fbx" }) {
        ASSERT_EQ(artist.Run({ "Object", name }), 0) << artist.Output;
        // A missing texture would only cause a note and not a failure, so the exit code alone does
        // not show that it was found.
        EXPECT_EQ(artist.Errors.find("_D.dds or .tga"), std::string::npos) << artist.Errors;
    }
}

TEST(ObjectCommand, BuildsTheCollisionSurfaceOfTheItem)
{
    SArtist artist;
    artist.Write("Kyrel/Sub/Rock.fbx", SArtist::MakeRock({ "_TDSN_Rock_Grass" }));
    ASSERT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0) << artist.Output;
    // Loads the item as it is on the disk at the time of the call. The parts are returned as a
    // copy, because the item is released when the lambda ends and a reference into it would
    // dangle.
    const auto getParts = [&] {
        const CMwNodRef<CGameCtnObjectInfo> item = artist.LoadItem();
        return static_cast<const GmSurfCompound&>(*static_cast<CPlugSurface&>(*item->PhyModel).GetGmSurf()).Parts;
    };
    const auto parts = getParts();
    ASSERT_EQ(parts.size(), 1u);
    const auto& mesh = static_cast<const GmSurfMesh&>(*parts[0].Surf);
    // The sides share their corners, so there are 8 vertices and not 4 for each of the six sides.
    EXPECT_EQ(mesh.Vertices.size(), 8u);
    ASSERT_EQ(mesh.Triangles.size(), 12u);
    for (const GmSurfMesh::STriangle& triangle : mesh.Triangles) {
        // The id comes from the ending _Grass in the name of the material.
        EXPECT_EQ(triangle.SurfaceId, 2);
        EXPECT_NEAR(Length(triangle.Plane.Normal), 1, 1e-5);
        // The cube is centred on the origin, so a normal that points outwards has a positive
        // product with a corner of its side: (0, 1, 0) and (1, 1, 1) give 1. An inverted triangle
        // would give -1.
        EXPECT_GT(Dot(triangle.Plane.Normal, mesh.Vertices[triangle.Vertices[0]]), 0);
    }
    // Each triangle must be in exactly one leaf of the mesh's box tree, and this leaf must have its box.
    std::vector<u32> found;
    for (const GmBoxTreeNode& node : mesh.GetTree().Nodes) {
        if (!node.IsLeaf()) continue;
        found.push_back(node.GetItem());
        const auto& [a, b, c] = mesh.Triangles.at(node.GetItem()).Vertices;
        GmBoxAligned box;
        for (u32 vertex : { a, b, c }) box.AddBox({ mesh.Vertices[vertex], {} });
        // The comparison is exact: a box that merely encloses the triangle is not enough.
        EXPECT_EQ(node.Box, box);
    }
    // The leaves come in the order of the tree. Once sorted, they equal 0 to 11 only if no
    // triangle is missing and none is there twice.
    std::ranges::sort(found);
    EXPECT_EQ(found, (std::vector<u32>{ 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11 }));

    artist.Write("Kyrel/Sub/Rock.fbx", SArtist::MakeRock({ "_TDSN_Rock_NotCollidable" }));
    ASSERT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0);
    // The item still has its surface, a compound without parts, or the lambda would have had
    // nothing to read.
    EXPECT_TRUE(getParts().empty());

    artist.Write("Kyrel/Sub/Rock.fbx", SArtist::MakeRock({ "_TDSN_A_Metal", "_TDSN_B" }));
    ASSERT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0);
    const auto both = getParts();
    ASSERT_EQ(both.size(), 1u);
    const auto& triangles = static_cast<const GmSurfMesh&>(*both[0].Surf).Triangles;
    // Both cubes end in one mesh: 2 * 12 triangles.
    EXPECT_EQ(triangles.size(), 24u);
    for (const GmSurfMesh::STriangle& triangle : triangles)
        EXPECT_EQ(triangle.SurfaceId, u8(ESurfaceId::Metal)) << "also where the name says nothing";
}

TEST(ObjectCommand, FindsLevelsOfDetailByNodeNames)
{
    SArtist artist;
    // MakeRock puts the name of the material into that of the node, so this gives two nodes that
    // end in _LOD0 and _LOD1.
    artist.Write("Kyrel/Sub/Rock.fbx", SArtist::MakeRock({ "_TDSN_Rock_LOD0", "_TDSN_Rock_LOD1" }));
    ASSERT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0) << artist.Output;
    const CMwNodRef<CGameCtnObjectInfo> item = artist.LoadItem();
    ASSERT_TRUE(item);
    const auto& model = static_cast<CPlugSolid2Model&>(*item->VisModelStatic);
    // Two levels need only the one distance at which they change.
    EXPECT_EQ(model.LodDistances, CFastBuffer<float>{ 1 });
    ASSERT_EQ(model.ShadedGeoms.size(), 2u);
    // The mask has one bit for each level: 1 << 0 is 1 for the near one, and 1 << 1 is 2 for the
    // far one.
    EXPECT_EQ(model.ShadedGeoms[0].LodMask, 1u);
    EXPECT_EQ(model.ShadedGeoms[1].LodMask, 2u);

    // A single mesh named _LOD1 is accepted, as Tower.fbx showed in an earlier test, but _LOD2 is
    // beyond the last level and fails even without any other mesh.
    artist.Write("Kyrel/Sub/Rock.fbx", SArtist::MakeRock({ "_TDSN_Rock_LOD2" }));
    EXPECT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 1);
    EXPECT_NE(artist.Output.find("too many lods (2 > 2) "), std::string::npos) << artist.Output;
}

// The item's animation file has one clip, "Walk". Another process makes the item, so that this process has to load it.
TEST(ObjectCommand, AnAnimatedItemRefersToItsFiles)
{
    SArtist artist;
    artist.WriteAnimation();
    // The expression is false, and so the exit code 0, only if the run succeeded and printed the
    // expected line. One number thus carries both results out of the child process.
    EXPECT_EXIT(std::_Exit(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }) || artist.Output != kSavedRock),
                testing::ExitedWithCode(0), "");
    EXPECT_TRUE(artist.Has("Kyrel/Sub/Rock.Solid2Model.kvz"));

    // This engine has loaded nothing yet, so the item and the files that it refers to must all be
    // read from the disk.
    CSystemEngine engine;
    engine.CreateDrives({ {}, artist.Folder.Path, artist.Folder.Path + u"home\\DrovaSphere\\", {} });
    CSystemFid* const file = engine.GetUserFolder()->GetFidByPath(u"Blocks\\Kyrel\\Sub\\Rock.ObjectInfo.kvz");
    ASSERT_TRUE(file);
    const CMwNodRef<CGameCtnObjectInfo> item = LoadNodRefFromFid<CGameCtnObjectInfo>(*file);
    ASSERT_TRUE(item && item->PhyModel && item->VisModelStatic);
    const auto& physics = static_cast<CPlugMapObjectPhyModel&>(*item->PhyModel);
    ASSERT_EQ(physics.AnimPlacements.size(), 1u);
    const SPlugAnimPhasedClipRef& placement = physics.AnimPlacements[0];
    // The clip is placed at the origin and without a turn.
    EXPECT_EQ(GmVec4(placement.Yaw, placement.Position.x, placement.Position.y, placement.Position.z), GmVec4());
    EXPECT_EQ(GmVec2(placement.Value1, placement.Value2), GmVec2(1, 1));
    EXPECT_EQ(placement.ClipName, CMwId("Walk"));
    // These are set only if loading the item has also followed its references to other files.
    EXPECT_TRUE(physics.AnimFile && physics.Surface);
    EXPECT_TRUE(static_cast<CPlugMapObjectVisModel&>(*item->VisModelStatic).Solid);

    // An animation file that cannot be read makes the import fail; the item is not made without
    // it.
    artist.Write("Kyrel/Sub/Rock.Anim.kvz", "damaged");
    EXPECT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 1);
}

TEST(ObjectCommand, KeepsAnimationsSavedByTheGame)
{
    SArtist artist;
    ASSERT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0) << artist.Output;
    CMwNodRef<CGameCtnObjectInfo> item = artist.LoadItem();
    // Puts animations into the item itself, so that they have no file of their own, as the game
    // may save them.
    PrepareAnimatedItem(*item, "Lean", {});
    // The order matters: this source is written before the item, so it is the older of the two,
    // and the animations in the item are kept.
    artist.WriteAnimation();
    const std::vector<u8> file = SaveFile(*item);
    artist.Folder.Write("home/DrovaSphere/Blocks/Kyrel/Sub/Rock.ObjectInfo.kvz",
                        { reinterpret_cast<const char*>(file.data()), file.size() });

    // The half size of 5 tells the new mesh from the old one. The import has to replace the mesh
    // and yet keep the animations.
    artist.Write("Kyrel/Sub/Rock.fbx", SArtist::MakeRock({ "_TDSN_Rock" }, 2, 5));
    artist.Write("Kyrel/Sub/Rock.xml", "<Item><Pivots Gen='FromBoxFaceCenters'/></Item>");
    EXPECT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0);
    EXPECT_EQ(artist.Output, kSavedRock);
    item = artist.LoadItem();
    const CPlugMapObjectPhyModel* const model = GetAnimatableModel(item.Get());
    ASSERT_TRUE(model && model->AnimFile && model->Surface);
    ASSERT_EQ(model->AnimPlacements.size(), 1u);
    // The placement must name a clip that exists in the kept animation, or it would refer to
    // nothing.
    EXPECT_EQ(model->AnimPlacements[0].ClipName, model->AnimFile->PhasedClips.at(0).Name);
    EXPECT_EQ(static_cast<CPlugMapObjectVisModel&>(*item->VisModelStatic).Solid->GetBox().HalfDiag,
              (GmVec3{ 5, 5, 5 }));
    // the item gets a pivot at each side of its box, because its animations have no file of their own
    ASSERT_EQ(item->PivotPositions.size(), 6u);
    // Index 2 is the low side in y, which is -5 for the new mesh, so the pivots come from the new
    // box.
    EXPECT_EQ(item->PivotPositions[2], (GmVec3{ 0, -5, 0 }));

    EXPECT_FALSE(artist.Has("Kyrel/Sub/Rock.Solid2Model.kvz"));
    const std::filesystem::path animation = artist.Folder.Host / "home/DrovaSphere/WorkBlocks/Kyrel/Sub/Rock.Anim.kvz";
    // One hour ahead makes the source newer than the item beyond doubt, whatever the resolution of
    // the file times. This reverses the order from above, and now the animation file counts.
    last_write_time(animation, std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    EXPECT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0);
    // the mesh gets a file of its own if the animation has one
    EXPECT_TRUE(artist.Has("Kyrel/Sub/Rock.Solid2Model.kvz"));
    // Cuts the advice out of the note, from <Pivots> to the end of its line, to use it just as an
    // artist would paste it.
    const size_t advice = artist.Errors.find("<Pivots>");
    ASSERT_NE(advice, std::string::npos) << artist.Errors;
    const std::string advised = artist.Errors.substr(advice, artist.Errors.find('\n', advice) - advice);
    // The empty Pivots behind the advice must not take away the pivots that the advice lists.
    artist.Write("Kyrel/Sub/Rock.xml", "<Item>" + advised + "<Pivots/></Item>");

    remove(animation);
    // Neither the missing animation file nor what the older item refers to may cause a complaint.
    EXPECT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0);
    EXPECT_EQ(artist.Errors.find("File not found"), std::string::npos);
    // The variable still holds the item from before the animation had its own file. The pasted
    // advice has to give the same pivots in the same order, because maps store which of them is
    // used.
    EXPECT_EQ(artist.LoadItem()->PivotPositions, item->PivotPositions);
}

// An item in which the game has saved animations may refer to the file of its former mesh. Even if this file is gone, a
// new import keeps the animations.
TEST(ObjectCommand, KeepsSavedAnimationsIfTheFormerMeshIsGone)
{
    SArtist artist;
    artist.WriteAnimation();
    // Made in a child process, so that the engine below reads the item and its mesh from their
    // files.
    EXPECT_EXIT(std::_Exit(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" })), testing::ExitedWithCode(0), "");
    {
        // The engine lives only in this block and is gone before the import runs.
        CSystemEngine engine;
        engine.CreateDrives({ {}, artist.Folder.Path, artist.Folder.Path + u"home\\DrovaSphere\\", {} });
        CSystemFid* const file = engine.GetUserFolder()->GetFidByPath(u"Blocks\\Kyrel\\Sub\\Rock.ObjectInfo.kvz");
        const auto item = LoadNodRefFromFid<CGameCtnObjectInfo>(*file);
        ASSERT_TRUE(GetAnimatableModel(item.Get()));
        // Does what the game does when it saves animations: they are copied into the item, while
        // its mesh still lies in the separate file.
        CopyAnimationsToItem(*item, *GetAnimatableModel(item.Get())->AnimFile);
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(*file, *item));
    }
    // Removing returns false if there was no such file. Then the test would prove nothing, hence
    // the ASSERT.
    ASSERT_TRUE(remove(artist.Folder.Host / "home/DrovaSphere/Blocks/Kyrel/Sub/Rock.Solid2Model.kvz"));
    EXPECT_EQ(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }), 0);
    EXPECT_EQ(artist.Errors.find("File not found"), std::string::npos) << artist.Errors;
    const CMwNodRef<CGameCtnObjectInfo> item = artist.LoadItem();
    ASSERT_TRUE(item && GetAnimatableModel(item.Get()));
    EXPECT_TRUE(GetAnimatableModel(item.Get())->AnimFile);
}

TEST(ObjectCommand, WritesTheIconIntoTheFileHeader)
{
    SArtist artist;
    artist.Write("Kyrel/Sub/Icon/Rock.tga", MakeTga(128, 128));
    artist.Write("Kyrel/Sub/Stone.fbx", SArtist::MakeRock({ "_TDSN_Stone" }));
    // Both items are made in one run, so that anything the first leaves behind could show in the
    // header of the second.
    ASSERT_EQ(artist.Run({ "Object", "Kyrel/Sub/*.fbx" }), 0) << artist.Output;
    for (const char* name : { "Rock", "Stone" }) {
        const std::string file = artist.Read(std::string("Kyrel/Sub/") + name + ".ObjectInfo.kvz");
        CClassicBufferMemory buffer({ file.begin(), file.end() });
        SSystemHeaderChunks chunks;
        u32 classId = 0;
        ASSERT_TRUE(CSystemArchiveNod::ReadHeaderOnly(buffer, &classId, &chunks));
        const SSystemHeaderChunks::SChunk* const icon = chunks.Find(0x0301A004);
        // 16388 is 64 * 64 pixels of 4 bytes and 4 bytes more, so the picture of 128 by 128 has
        // been made smaller. Stone has no picture and so no such chunk.
        EXPECT_EQ(icon ? icon->Size : 0, name[0] == 'R' ? 16388u : 0u);
        // Each header must hold the author's name "Tavok" as text, and not refer to the same name in the other file.
        EXPECT_NE(file.substr(0, 200).find("Tavok"), std::string::npos);
    }
}

// Another process makes the item. The game lists it without loading it, and loads it once it is needed.
TEST(ObjectCommand, TheCatalogueListsTheItem)
{
    SArtist artist;
    artist.Write("Kyrel/Sub/Icon/Rock.tga", MakeTga(32, 32));
    artist.Write("Kyrel/Sub/Rock.xml", R"(<Item AuthorName="ada"><Pivots><Pivot Pos="1 2 3"/></Pivots>
        <Cube Center="0 1 0" Size="4"/><GridSnap HStep="8" VStep="4"/></Item>)");
    EXPECT_EXIT(std::_Exit(artist.Run({ "Object", "Kyrel/Sub/Rock.fbx" }) || artist.Output != kSavedRock),
                testing::ExitedWithCode(0), "");

    CSystemEngine engine;
    engine.CreateDrives({ {}, artist.Folder.Path, artist.Folder.Path + u"home\\DrovaSphere\\", {} });
    CSystemFid* const file = engine.GetUserFolder()->GetFidByPath(u"Blocks\\Kyrel\\Sub\\Rock.ObjectInfo.kvz");
    ASSERT_TRUE(file);
    // The name, the page, the collection and the icon checked below all have to come without
    // loading the item.
    const CMwNodRef<CGameCtnArticle> article = CGameCtnArticle::CreateFromFid(*file);
    EXPECT_EQ(article->Name, u"Rock");
    EXPECT_EQ(article->PageName, "Objects");
    EXPECT_STREQ(GetCollectionName(article->Ident.Collection), "Kyrel");
    EXPECT_TRUE(article->IsOrnament());
    ASSERT_TRUE(article->BitmapIcon);
    EXPECT_EQ(article->BitmapIcon->Image->Layout().Width, 32u);
    // The picture has the bytes 40 80 C0 for blue, green and red. As alpha, red, green and blue
    // this is FF C0 80 40, where the full alpha is added, since 24 bits hold none.
    EXPECT_EQ(article->BitmapIcon->Image->GetPixel(0, 0), 0xFFC08040u);
    // 32 * 32 * 4 + 4 is 4100: a picture of this size is kept as it is.
    EXPECT_EQ(file->OpenHeaderChunk(0x0301A004)->GetSize(), 4100u);
    // This has to be checked before GetCollector is called, because that call loads the item.
    EXPECT_FALSE(file->HasLoadedNod());

    const auto* const item = static_cast<CGameCtnObjectInfo*>(article->GetCollector());
    ASSERT_TRUE(item);
    // Without Gen, the item has just the one pivot from the XML and none at the sides of its box.
    EXPECT_EQ(item->PivotPositions, (CFastBuffer<GmVec3>{ { 1, 2, 3 } }));
    EXPECT_EQ(item->CubeSize, (GmVec3{ 4, 4, 4 }));
    EXPECT_EQ(item->GridHorizontalSize, 8);
}

// Once the game has saved a file of the importer, opening it and saving it again changes no byte.
TEST(ObjectCommand, RepeatedSavesOfImportedSamplesAreIdentical)
{
    SArtist artist;
    const std::filesystem::path samples = FindSources() / "samples", user = artist.Folder.Host / "home/DrovaSphere";
    std::filesystem::copy(samples / "Kyrel", user / "WorkBlocks/Kyrel", std::filesystem::copy_options::recursive);
    std::filesystem::copy(samples / "crate.dae", user / "Crate.dae");
    ASSERT_EQ(artist.Run({ "Object", "Kyrel/Crate.fbx" }), 0) << artist.Output;
    ASSERT_EQ(artist.Run({ "Solid", "home/DrovaSphere/Crate.dae" }), 0) << artist.Output;
    CInstallation game;
    // Copies the whole folder of the artist, since an item may need other files there besides its
    // own.
    std::filesystem::copy(user, game.Disk.Host / "user", std::filesystem::copy_options::recursive);
    for (const std::string name : { "Blocks/Kyrel/Crate.ObjectInfo.kvz", "Crate.solid.kvz" }) {
        std::string former;
        // The first visit may still change the file, as it turns the importer's version into one
        // saved by the game. Only the second and the third are compared with the one before.
        for (int visit = 0; visit < 3; ++visit) {
            // A new start for each visit, so that the file is opened again and not taken from what
            // the last visit had loaded.
            game.Restart();
            CFastStringInt path = Widen(name);
            // The engine looks files up with backslashes, whereas reading from the test folder
            // further down needs the slashes in name.
            std::ranges::replace(path, u'/', u'\\');
            CSystemFid* const file = game->GetUserFolder()->GetFidByPath(path);
            // A file that is not found gives null, and the ASSERT then ends the test with its
            // name.
            const CMwNodRef<CMwNod> nod = file ? CSystemArchiveNod::LoadNodFromFid(*file) : nullptr;
            ASSERT_TRUE(nod && CSystemArchiveNod::SaveNodToFid(*file, *nod)) << name;
            const std::string saved = game.Disk.Read("user/" + name);
            EXPECT_TRUE(visit == 0 || saved == former) << name;
            former = saved;
        }
    }
}
