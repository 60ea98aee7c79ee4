/*
 * Runs the program's Solid command in temporary folders and checks its exit code, its messages and
 * the solids that it saves. The first tests deal with paths, failures and the question which solid
 * may be replaced; the later ones load the solid again and compare its trees and triangles with
 * the source. Sources are built in memory, so the expected numbers are known. Runs of the same
 * CImporterProgram share a folder, and several tests rely on what an earlier run has left there.
 * The files have z up and solids y up: a point (x, y, z) of a .3ds file is found at (x, z, -y).
 */
#include "plug/geometry/solid.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "tests/fixtures.h"
#include "tests/program.h"
#include "tests/write_3ds.h"
#include "tests/write_fbx.h"

#include <gtest/gtest.h>

namespace {

// Hands over the bytes with their count, because a binary file may contain zeros, at which a plain
// C string would end.
void Write(const CImporterProgram& program, const std::string& name, std::span<const u8> bytes)
{
    program.Folder.Write(name, { reinterpret_cast<const char*>(bytes.data()), bytes.size() });
}

// The second list holds the node that shows the mesh. Without a node, the solid would be empty,
// which AnEmptySolidNeverReplacesAGoodOne makes use of.
std::vector<u8> WriteBox(bool isSmooth = true)
{
    return Write3ds({ Make3dsBox("Box", { 1, 2, 3 }, { 4, 5, 6 }, isSmooth) }, { { .Name = "Box" } });
}

// Returns the solid that the command makes of a file.
CMwNodRef<CPlugSolid> Convert(std::span<const u8> source)
{
    CImporterProgram program;
    Write(program, "Car.3ds", source);
    // This is no ASSERT, because gtest allows those only in functions that return nothing.
    EXPECT_EQ(program.Run({ "Solid", "Car.3ds" }), 0) << program.Output;
    const std::string file = program.Folder.Read("Car.solid.kvz");
    return LoadFile<CPlugSolid>({ file.begin(), file.end() });
}

// The tree has to hold indexed triangles. The result belongs to the tree, so callers keep the
// solid in a variable for as long as they use it.
const CPlugVisualIndexedTriangles& GetTriangles(const CPlugTree& tree)
{
    const auto* const triangles = NodAs<CPlugVisualIndexedTriangles>(tree.Visual.Get());
    EXPECT_TRUE(triangles);
    return *triangles;
}

std::vector<std::string> GetNames(const CPlugTree& tree)
{
    std::vector<std::string> names;
    for (const auto& child : tree.GetChilds()) names.push_back(child->GetIdName());
    return names;
}

using CTriangle = std::array<std::array<float, 3>, 3>;

// Returns a triangle that begins at its smallest corner, so that equal triangles compare as equal.
CTriangle MakeTriangle(const GmVec3& a, const GmVec3& b, const GmVec3& c)
{
    CTriangle triangle{ { { a.x, a.y, a.z }, { b.x, b.y, b.z }, { c.x, c.y, c.z } } };
    // Turning the corners round keeps their direction: (a, b, c) and (b, c, a) become equal, but
    // (a, c, b) stays different. So a face that looks the other way is not taken for the same.
    std::ranges::rotate(triangle, std::ranges::min_element(triangle));
    return triangle;
}

} // namespace

TEST(SolidCommand, WritesASolidBesideItsSource)
{
    CImporterProgram program;
    Write(program, "GameData/Car.Body.3ds", WriteBox());
    const std::filesystem::path folder = program.Folder.Host / "GameData", solid = folder / "Car.solid.kvz";
    EXPECT_EQ(program.Run({ "Solid", "GameData/Car.Body.3ds" }), 0);
    EXPECT_EQ(program.Output, "Saved Car.solid.kvz");
    EXPECT_EQ(program.Errors, "");
    const std::string file = program.Folder.Read("GameData/Car.solid.kvz");
    // The start of the file is compared as hex text, so that a failure shows the bytes in a
    // readable form.
    EXPECT_EQ(ToHex(Hex("4B 56 5A 06 00 42 55 43 52 00 50 00 09")), ToHex({ (const u8*)file.data(), 13 }));

    // If the mesh is converted again without a change, the file of the solid is not written again.
    const auto time = last_write_time(solid) - std::chrono::hours(1);
    // The time is set back by an hour because two quick runs could give the file the same time
    // even if the second one wrote it again.
    last_write_time(solid, time);
    EXPECT_EQ(program.Run({ "Solid", (folder / "Car.Body.3ds").c_str() }), 0);
    EXPECT_EQ(program.Output, "Saved Car.solid.kvz");
    EXPECT_EQ(last_write_time(solid), time);
}

// Home and project folders may lie on another disk, behind a link. Paths may name them by the link or by its target.
TEST(SolidCommand, FindsFilesBehindLinks)
{
    CImporterProgram program;
    CTemporaryFolder disk;
    create_directory(disk.Host / "user"), create_directory(program.Folder.Host / "home");
    // The project is reached through a link on the other disk, while the user folder lies on that
    // disk and is linked from the home folder. So the first path names its folder by the link and
    // the second by the target.
    create_directory_symlink(program.Folder.Host, disk.Host / "project");
    create_directory_symlink(disk.Host / "user", program.Folder.Host / "home/DrovaSphere");
    const std::vector<u8> box = WriteBox();
    for (const char* name : { "project/Cars/a.3ds", "user/Cars/a.3ds" }) {
        disk.Write(name, { reinterpret_cast<const char*>(box.data()), box.size() });
        EXPECT_EQ(program.Run({ "Solid", (disk.Host / name).c_str() }), 0) << program.Errors;
        EXPECT_TRUE(exists((disk.Host / name).replace_extension(".solid.kvz")));
    }
    // No shell takes part here, so the program itself has to replace "~" and the pattern.
    EXPECT_EQ(program.Run({ "Solid", "~/DrovaSphere/Cars/*.3ds" }), 0) << program.Errors;
}

// The command refuses a path that the engine's file tree would take for another file, because the names of two folders
// on the disk differ only in upper and lower case. It follows a link before ".." leads to the parent folder.
TEST(SolidCommand, RefusesPathsThatTheEngineWouldMisread)
{
    CImporterProgram program;
    // With its ending, the name has 244 characters. Usual file systems allow 255 bytes, so the
    // file can be written here, but the command asks for a shorter name.
    const std::string longName(240, 'n');
    for (const std::string& name : std::initializer_list<std::string>{
             "cars/truck.3ds", "Cars/truck.3ds", "cars/real/sub/x", "cars/real/other.3ds", "cars/other.3ds",
             "home/DrovaSphere/a/box.3ds", "home/DrovaSphere/a/Box.3ds", "home/DrovaSphere/a/12:30.3ds",
             "home/DrovaSphere/a/why?.3ds", "home/DrovaSphere/a/" + longName + ".3ds" })
        Write(program, name, WriteBox());
    create_directory_symlink(program.Folder.Host / "cars/real/sub", program.Folder.Host / "cars/link");
    current_path(program.Folder.Host / "cars");
    // Both "cars" and "Cars" have a truck.3ds, so a tree that ignores case could take one for the
    // other. Neither may get a solid, as the end of the test checks.
    EXPECT_EQ(program.Run({ "Solid", "../Cars/truck.3ds" }), 1);
    EXPECT_EQ(program.Output, "Error : file not found (or not in base): ../Cars/truck.3ds");
    // The link leads to cars/real/sub, so the file is cars/real/other.3ds. Cutting "link/.." out
    // of the text would lead to cars/other.3ds instead, which also exists, so the mistake would go
    // unnoticed without the checks for the solids.
    EXPECT_EQ(program.Run({ "Solid", "link/../other.3ds" }), 0);
    EXPECT_TRUE(exists(program.Folder.Host / "cars/real/other.solid.kvz"));
    EXPECT_EQ(program.Run({ "Solid", "../home/DrovaSphere/a/box.3ds" }), 0);
    EXPECT_EQ(program.Output, "Saved box.solid.kvz");
    // The pattern also takes in Box.3ds and the three names that the engine cannot use. One run
    // has to name each of these problems, not just the first.
    EXPECT_EQ(program.Run({ "Solid", "../home/DrovaSphere/a/*.3ds" }), 1);
    for (const std::string& note :
         { std::string("To the game, Box.3ds and box.3ds have the same name"), std::string("Rename 12:30.3ds"),
           std::string("Rename why?.3ds"), "Give " + longName + ".3ds or its folders" })
        EXPECT_NE(program.Errors.find(note), std::string::npos);
    // These files do lie below the user folder, so a hint to move them there would mislead.
    EXPECT_EQ(program.Errors.find("Files have to lie below"), std::string::npos);
    for (const char* solid : { "cars/truck.solid.kvz", "Cars/truck.solid.kvz", "cars/other.solid.kvz" })
        EXPECT_FALSE(exists(program.Folder.Host / solid));
}

TEST(SolidCommand, SaysWhyAFileCannotBeConverted)
{
    CImporterProgram program;
    program.Folder.Write("GameData/a.txt", "MM");
    program.Folder.Write("GameData/.3ds", "MM");
    program.Folder.Write("GameData/b.3ds", "no mesh");
    CTemporaryFolder elsewhere;
    elsewhere.Write("a.3ds");
    const std::string outside = elsewhere.Host / "a.3ds", path = program.Folder.Host / "GameData/b.3ds";
    // Each case fails at another point: a pattern without a match, a file outside both folders, an
    // ending that is not supported, and a proper ending with the wrong content. The name ".3ds"
    // counts as a name without an ending, although it looks like one.
    const std::pair<std::string, std::string> cases[] = {
        { "GameData/none*.3ds", "Error : no file found." },
        { outside, "Error : file not found (or not in base): " + outside },
        { "GameData/a.txt", "Unsupported file format." },
        { "GameData/.3ds", "Unsupported file format." },
        { "GameData/b.3ds", "Failed to import file \"" + path + "\": It is damaged, too large or not a .3ds file." },
    };
    for (const auto& [argument, message] : cases) {
        EXPECT_EQ(program.Run({ "Solid", argument.c_str() }), 1);
        EXPECT_EQ(program.Output, message);
    }
}

TEST(SolidCommand, SaysWhyAFileCannotBeWritten)
{
    CImporterProgram program;
    Write(program, "a.3ds", WriteBox());
    // On Linux, /dev/full can be opened, but each write to it fails as if the disk were full.
    std::filesystem::create_symlink("/dev/full", program.Folder.Host / "a.solid.kvz");
    EXPECT_EQ(program.Run({ "Solid", "a.3ds" }), 1);
    // The output names the solid that could not be saved, and the errors give the reason from the
    // system.
    EXPECT_NE(program.Output.find("Cannot write a.solid.kvz."), std::string::npos) << program.Output;
    EXPECT_NE(program.Errors.find("/a.solid.kvz : No space left on device"), std::string::npos) << program.Errors;
}

// Each outcome is told before the next file begins. The end names all that failed, and a warning that several files
// share is told in full once.
TEST(SolidCommand, TellsWhatCameOfEachFile)
{
    CImporterProgram program;
    // The unit is 1 cm and not 1 m, so each of the two FBX files is 100 times too large.
    const std::string large = WriteFbx(
        MakeFbxScene({ { .Name = "Box", .Mesh = MakeFbxCubeMesh() } }, 7400, {}, { { "UnitScaleFactor", { 1 } } }), {});
    for (const char* name : { "a.fbx", "d.fbx" }) program.Folder.Write(name, large);
    program.Folder.Write("0.dae", "<COLLADA><asset");
    program.Folder.Write("b.dae", "\xFF\xFE<");
    program.Folder.Write("c.3ds", "no mesh");
    // The pattern takes one character, a dot and three more, which fits the five sources but not
    // the solids saved meanwhile. The exit code is 1 although the last file succeeds.
    EXPECT_EQ(program.Run({ "Solid", "?.???" }), 1);
    EXPECT_EQ(program.Output, "Saved d.solid.kvz");
    // Each search starts behind the place of the last find, so the lines have to come in this
    // order. That is also why "Failed to import file" stands in the list twice: for b.dae and for
    // c.3ds.
    size_t at = 0;
    for (const char* line : { "/a.fbx : Everything is 100 times too large, because", "Saved a.solid.kvz\n",
                              "/b.dae : It is written in UTF-16: save it as UTF-8.\n", "Failed to import file",
                              "Failed to import file", "/d.fbx : Everything is 100 times too large (see above)\n",
                              "\n3 of 5 failed:\n"
                              "  0.dae : It is damaged, or not a Collada file: export it again.\n"
                              "  b.dae : It is written in UTF-16: save it as UTF-8.\n"
                              "  c.3ds : It is damaged, too large or not a .3ds file.\n" }) {
        at = program.Errors.find(line, at + 1);
        ASSERT_NE(at, std::string::npos) << line << program.Errors;
    }
    // Nothing may follow the list of failed files, so that it stays in view at the end.
    EXPECT_TRUE(program.Errors.ends_with("not a .3ds file.\n"));

    create_directory(program.Folder.Host / "Cars");
    // A folder is not taken for all the files in it. The message gives the pattern to write
    // instead, and is the same with and without a slash at the end.
    for (const char* argument : { "Cars", "Cars/" }) {
        EXPECT_EQ(program.Run({ "Solid", argument }), 1);
        EXPECT_EQ(program.Errors, "Cars/ is a folder: write 'Cars/*.fbx'\n");
    }
    program.Folder.Write("Cars/a.fbx", large);
    // The second round finds the solid of the first beside the mesh. It matches the pattern, too,
    // but must not be treated as a source.
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(program.Run({ "Solid", "Cars/*" }), 0) << program.Errors; // also beside a solid
    // Only the first of several paths is converted, so the message has to show the pattern in
    // quotes, which the shell leaves alone.
    program.Run({ "Solid", "Cars/a.fbx", "Cars/b.fbx", "Cars/c.fbx" });     // as the shell replaces Cars/*.fbx
    EXPECT_NE(program.Errors.find("a pattern for several files: 'Cars/*.fbx'"), std::string::npos) << program.Errors;
}

// Many programs save .3ds files without key frames. Such a file shows nothing, so its solid is empty.
TEST(SolidCommand, AnEmptySolidNeverReplacesAGoodOne)
{
    CImporterProgram program;
    // The mesh is there, but the second list, that of the nodes, is empty.
    const std::vector<u8> empty = Write3ds({ Make3dsBox("Box", {}, { 1, 1, 1 }) }, {});
    Write(program, "a.3ds", empty);
    // The first run has no solid to replace, and the second finds one that is just as empty.
    // Nothing gets lost, so both succeed.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(program.Run({ "Solid", "a.3ds" }), 0) << program.Output;
    program.Folder.Write("a.fbx", WriteFbx(MakeFbxScene({ { .Name = "Box", .Mesh = MakeFbxCubeMesh() } }, 7400), {}));
    // Both sources make a.solid.kvz in the same run. Two such files are refused if both have
    // content, but the empty solid of a.3ds may give way to that of a.fbx.
    EXPECT_EQ(program.Run({ "Solid", "a.???" }), 0) << program.Output;
    EXPECT_EQ(program.Run({ "Solid", "a.fbx" }), 0) << program.Output;
    const std::string good = program.Folder.Read("a.solid.kvz");
    // Now the good solid is there first, and the empty one has to fail, without touching the bytes
    // of the file.
    EXPECT_EQ(program.Run({ "Solid", "a.3ds" }), 1);
    EXPECT_NE(program.Output.find("so a.solid.kvz stays as it was"), std::string::npos) << program.Output;
    EXPECT_EQ(program.Folder.Read("a.solid.kvz"), good);
}

TEST(SolidCommand, GoesOnAfterAFileThatFails)
{
    CImporterProgram program;
    const std::vector<u8> box = WriteBox();
    for (const char* name : { "a.3ds", "c.3ds" }) Write(program, name, box);
    program.Folder.Write("b.3ds", "no mesh");
    EXPECT_EQ(program.Run({ "Solid", "*.3ds" }), 1);
    // The output is that of the last file, so the failure in between is found only in the errors
    // and the exit code.
    EXPECT_EQ(program.Output, "Saved c.solid.kvz");
    EXPECT_NE(program.Errors.find("b.3ds"), std::string::npos);
    EXPECT_TRUE(exists(program.Folder.Host / "a.solid.kvz"));

    Write(program, "c.2.3ds", box);
    // The name c.2.3ds leads to c.solid.kvz, like c.3ds. A file that is named alone replaces the
    // solid, with a warning that the two share it.
    EXPECT_EQ(program.Run({ "Solid", "c.2.3ds" }), 0);
    EXPECT_NE(program.Errors.find("c.3ds make the same file"), std::string::npos) << program.Errors;
    // Here both are sources of the same run. The second is refused, because it would replace what
    // the run has just saved.
    EXPECT_EQ(program.Run({ "Solid", "c*.3ds" }), 1);
    EXPECT_NE(program.Output.find("c.solid.kvz holds another of these files already."), std::string::npos);
    // With c.3ds gone, no other source leads to the same solid, so the warning has to be gone as
    // well.
    ASSERT_TRUE(remove(program.Folder.Host / "c.3ds"));
    EXPECT_EQ(program.Run({ "Solid", "c.2.3ds" }), 0); // c.solid.kvz is from a former run, so it may be replaced
    EXPECT_EQ(program.Errors, "");
}

// A door and its damaged form. Each consists of two squares that touch, but have corners of their own. The damaged form
// is turned by 90 degrees.
TEST(SolidCommand, DamagedPartsKeepTheirShape)
{
    // Corners 1 and 4 lie at the same point, and so do 2 and 7. They must be treated alike in both
    // forms, or the corners no longer match.
    const std::vector<double> intact{ 0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0, 1, 0, 0, 2, 0, 0, 2, 1, 0, 1, 1, 0 };
    std::vector<double> damaged;
    // Turns (x, y) to (-y, x): the corner (2, 1) of the intact door becomes (-1, 2).
    for (size_t i = 0; i < intact.size(); i += 3) damaged.insert(damaged.end(), { -intact[i + 1], intact[i], 0 });
    const std::vector<std::vector<s32>> squares{ { 0, 1, 2, 3 }, { 4, 5, 6, 7 } };
    CImporterProgram program;
    program.Folder.Write("Door.fbx",
                         WriteFbx(MakeFbxScene({ { .Name = "Door", .Mesh = MakeFbxMesh(intact, squares) },
                                                 { .Name = "_Door", .Mesh = MakeFbxMesh(damaged, squares) } },
                                               7400),
                                  {}));
    ASSERT_EQ(program.Run({ "Solid", "Door.fbx" }), 0) << program.Output;
    const std::string file = program.Folder.Read("Door.solid.kvz");
    const auto solid = LoadFile<CPlugSolid>({ file.begin(), file.end() });
    const CPlugVisualIndexedTriangles& triangles = GetTriangles(*solid->GetTree()->GetChilds().at(0));
    const std::vector<SPlugVisualFrame> frames = triangles.GetFrames();
    ASSERT_EQ(frames.size(), 2u);
    for (const SPlugVisualFrame& frame : frames) {
        float area = 0;
        const std::span<const u16> indices = triangles.GetIndexArray();
        // Both frames use the same indices, counted from the first vertex of each. If the vertices
        // of one form were joined or ordered differently, the indices would pick the wrong corners
        // there, and the area would no longer be that of two squares with sides of 1.
        const auto corner = [&](size_t i) { return triangles.GetVertexArray()[frame.FirstVertex + indices[i]].Pos; };
        for (size_t i = 0; i < indices.size(); i += 3)
            area += Length(Cross(corner(i + 1) - corner(i), corner(i + 2) - corner(i))) / 2;
        EXPECT_NEAR(area, 2, 1e-3f);
    }
}

TEST(SolidCommand, KeepsRoundAndSharpEdges)
{
    for (const bool isSmooth : { true, false }) {
        const CMwNodRef<CPlugSolid> solid = Convert(WriteBox(isSmooth));
        ASSERT_TRUE(solid);
        const CPlugTree& root = *solid->GetTree();
        EXPECT_EQ(root.GetIdName(), "CorvaneDummy");
        ASSERT_EQ(root.GetChilds().size(), 1u);
        EXPECT_EQ(root.GetChilds()[0]->GetIdName(), "Box");
        const CPlugVisualIndexedTriangles& triangles = GetTriangles(*root.GetChilds()[0]);
        // With smooth edges, the faces at a corner share its vertex, which makes 8. With sharp
        // ones, each of the three faces at a corner needs a vertex with its own normal: 3 * 8 =
        // 24. The 36 indices are 6 sides of 2 triangles each.
        EXPECT_EQ(triangles.GetVertexCount(), isSmooth ? 8u : 24u);
        EXPECT_EQ(triangles.GetIndexCount(), 36u);
        bool hasCorner = false;
        for (const SPlugVisual3DVertex& vertex : triangles.GetVertexArray()) {
            // This is the corner (1, 2, 3) of the file, with y up instead of z.
            hasCorner |= vertex.Pos == GmVec3{ 1, 3, -2 };
            EXPECT_NEAR(Length(vertex.Normal), 1, 0.01);
            const GmVec3 size = Abs(vertex.Normal);
            // A smooth normal points along the diagonal of the corner, so each part is the root of
            // 1/3, about 0.577. A sharp one lies along an axis and has a part of 1.
            EXPECT_NEAR(std::max({ size.x, size.y, size.z }), isSmooth ? std::sqrt(1 / 3.f) : 1, 0.01);
        }
        EXPECT_TRUE(hasCorner);
    }
}

TEST(SolidCommand, GivesEachMaterialATree)
{
    S3dsTestMesh box = Make3dsBox("Box", {}, { 1, 1, 1 });
    // Three of the twelve triangles are red and nine are blue, which gives 9 and 27 indices below.
    box.Materials = { { "Red", { 0, 1, 2 } }, { "Blue", { 3, 4, 5, 6, 7, 8, 9, 10, 11 } } };
    const auto solid = Convert(Write3ds({ box }, { { .Name = "Box" } }));
    const CPlugTree& tree = *solid->GetTree()->GetChilds()[0];
    EXPECT_EQ(GetNames(tree), (std::vector<std::string>{ "Box_0", "Box_1" }));
    EXPECT_EQ(GetTriangles(*tree.GetChilds()[0]).GetIndexCount(), 9u);
    EXPECT_EQ(GetTriangles(*tree.GetChilds()[1]).GetIndexCount(), 27u);
}

TEST(SolidCommand, PairsADamagedPartWithItsIntactOne)
{
    const S3dsTestMesh door = Make3dsBox("Door", {}, { 1, 1, 1 });
    S3dsTestMesh damaged = Make3dsBox("_Door", {}, { 2, 1, 1 });
    const std::vector<S3dsTestNode> nodes = { { .Name = "Door", .Id = 0 }, { .Name = "_Door", .Id = 1 } };
    const auto solid = Convert(Write3ds({ door, damaged }, nodes));
    EXPECT_EQ(GetNames(*solid->GetTree()), std::vector<std::string>{ "Door" });
    const CPlugVisualIndexedTriangles& triangles = GetTriangles(*solid->GetTree()->GetChilds()[0]);
    // The frames are the intact and the damaged form, one behind the other with 8 vertices each.
    // The damaged box is recognized by its width of 2.
    ASSERT_EQ(triangles.GetFrames().size(), 2u);
    EXPECT_EQ(triangles.GetFrames()[1].FirstVertex, 8u);
    EXPECT_EQ(triangles.GetVertexRangeBBox(0, 8).Max().x, 1);
    EXPECT_EQ(triangles.GetVertexRangeBBox(8, 8).Max().x, 2);

    // One more vertex, which no face uses, is enough to spoil the pair. The command then fails and
    // saves no solid at all, instead of one without the damaged form.
    damaged.Vertices.push_back({});
    CImporterProgram program;
    Write(program, "Car.3ds", Write3ds({ door, damaged }, nodes));
    EXPECT_EQ(program.Run({ "Solid", "Car.3ds" }), 1);
    EXPECT_EQ(program.Output, "Failed to export file \"" + (program.Folder.Host / "Car.3ds").string() +
                                  "\":\nCan't generate damage part from Door : different vertex counts (8 != 9)\n");
    EXPECT_FALSE(exists(program.Folder.Host / "Car.solid.kvz"));
}

// In a car, a part and its damaged form must have the same vertices in the same order. If the damaged form has other
// edges, because of dents or because Blender has cut a square along the other diagonal, only the order in the file is
// the same for both.
TEST(SolidCommand, VerticesOfDamagedAndIntactCarPartsMatch)
{
    S3dsTestMesh door = Make3dsBox("sDoor", {}, { 1, 1, 1 });
    const auto convert = [&](const S3dsTestMesh& damaged) {
        return Convert(Write3ds({ door, damaged }, { { .Name = "sDoor", .Id = 0 }, { .Name = "@sDoor", .Id = 1 } }));
    };
    S3dsTestMesh damaged = Make3dsBox("@sDoor", {}, { 2, 1, 1 });
    // With the same faces in both parts, they stay two nodes, each with its own name.
    EXPECT_EQ(GetNames(*convert(damaged)->GetTree()), (std::vector<std::string>{ "sDoor", "@sDoor" }));

    // Cuts the first square along the line from vertex 1 to vertex 2. The vertices stay as they
    // are, but the edges of the two parts now differ, so both parts are put into a single node as
    // two frames of 8 vertices.
    damaged.Faces[0] = { 2, 3, 1 }, damaged.Faces[1] = { 2, 1, 0 };
    const auto solid = convert(damaged);
    ASSERT_EQ(GetNames(*solid->GetTree()), std::vector<std::string>{ "sDoor" });
    const CPlugVisualIndexedTriangles& triangles = GetTriangles(*solid->GetTree()->GetChilds()[0]);
    ASSERT_EQ(triangles.GetVertexCount(), 16u);
    for (u32 i = 0; i < 8; ++i) {
        // The damaged box is twice as wide, so each of its vertices has to be the intact one with
        // x doubled. As the corners of the box all differ, another order would fail for at least
        // one of them.
        const GmVec3 intact = triangles.GetVertexArray()[i].Pos, dented = triangles.GetVertexArray()[8 + i].Pos;
        EXPECT_EQ(dented, (GmVec3{ 2 * intact.x, intact.y, intact.z }));
    }

    // A vertex that the file has twice is welded in both parts. The vertices of the two parts still have the same
    // order, so "@sDoor" stays a node of its own.
    door.Vertices.push_back(door.Vertices[0]);
    // One face uses the copy instead of the vertex 0, so the copy has a part in the mesh and is
    // not just left over.
    door.Faces[0][0] = 8;
    damaged = door;
    damaged.Name = "@sDoor";
    // Slants the box. Vertices at the same point stay together, so the same ones can be joined in
    // both parts.
    for (GmVec3& vertex : damaged.Vertices) vertex.x += 3 * vertex.y;
    EXPECT_EQ(GetNames(*convert(damaged)->GetTree()), (std::vector<std::string>{ "sDoor", "@sDoor" }));
}

// Sharp edges can make more vertices of a mesh than indices can name. No triangle may get lost.
TEST(SolidCommand, KeepsEveryTriangleOfALargeMesh)
{
    // The 30000 vertices fit the 16-bit indices of the file. The 2 * 199 * 149 = 59302 triangles
    // have 177906 corners, though, and with sharp edges nearly each corner may need a vertex of
    // its own.
    constexpr u16 kWidth = 200, kHeight = 150;
    S3dsTestMesh sheet;
    sheet.Name = "Sheet";
    std::vector<CTriangle> expected, found;
    for (u16 y = 0; y < kHeight; ++y)
        for (u16 x = 0; x < kWidth; ++x) {
            // The uneven height tilts neighbouring triangles differently, so that their normals
            // differ and their vertices cannot simply be shared.
            sheet.Vertices.push_back({ float(x), float(y), float((x * 7 + y * 13) % 11) });
            if (x == 0 || y == 0) continue;
            // The point d closes a square with its neighbours in the row and the column before.
            // These exist only from the second row and column on, which is why the first ones are
            // skipped.
            const u16 d = u16(y * kWidth + x), c = u16(d - 1), b = u16(d - kWidth), a = u16(b - 1);
            sheet.Faces.insert(sheet.Faces.end(), { { a, b, d }, { a, d, c } });
        }
    // The groups are all 0, which means in a .3ds file that no edge is smooth.
    sheet.SmoothingGroups.resize(sheet.Faces.size());
    const auto positionOf = [&](u16 vertex) {
        const GmVec3& position = sheet.Vertices[vertex];
        return GmVec3{ position.x, position.z, -position.y };
    };
    for (const auto& [a, b, c] : sheet.Faces)
        expected.push_back(MakeTriangle(positionOf(a), positionOf(b), positionOf(c)));

    const auto solid = Convert(Write3ds({ sheet }, { { .Name = "Sheet" } }));
    // The mesh is spread over several trees, because each can have only as many vertices as 16-bit
    // indices can name. The triangles are collected from all of them.
    for (const auto& tree : solid->GetTree()->GetChilds()[0]->GetChilds()) {
        const CPlugVisualIndexedTriangles& triangles = GetTriangles(*tree);
        EXPECT_LE(triangles.GetVertexCount(), 65535u);
        const auto vertices = triangles.GetVertexArray();
        const std::span<const u16> indices = triangles.GetIndexArray();
        for (size_t i = 0; i < indices.size(); i += 3)
            found.push_back(
                MakeTriangle(vertices[indices[i]].Pos, vertices[indices[i + 1]].Pos, vertices[indices[i + 2]].Pos));
    }
    // Sorting makes the comparison independent of how the triangles are spread. A triangle that is
    // lost, doubled or turned over still shows.
    std::ranges::sort(expected);
    std::ranges::sort(found);
    EXPECT_EQ(found, expected);
}

// The matrix of a mesh in the file may scale or mirror. The mesh of the solid still has the same size, and its faces
// look outwards.
TEST(SolidCommand, MeshMatrixChangesNeitherSizeNorFacing)
{
    const GmVec3 matrices[] = { { 1, 1, 1 }, { 0.01f, 0.01f, 0.01f }, { 1000, 1000, 1000 }, { -1, 1, 1 } };
    for (const GmVec3& scale : matrices) {
        SCOPED_TRACE(scale.x);
        S3dsTestMesh box = Make3dsBox("Box", {}, { 1, 1, 1 }, false);
        box.Matrix = { { scale.x, 0, 0 }, { 0, scale.y, 0 }, { 0, 0, scale.z }, {} };
        // A .3ds file stores vertices with the mesh matrix already applied, so the test has to
        // scale them as well. The importer takes the matrix out again, and each case ends with the
        // same box.
        for (GmVec3& vertex : box.Vertices) vertex = { vertex.x * scale.x, vertex.y * scale.y, vertex.z * scale.z };
        // Mirroring turns the faces inside out. Swapping two corners makes them look outwards
        // again in the file.
        if (scale.x < 0)
            for (auto& face : box.Faces) std::swap(face[0], face[2]);
        const auto solid = Convert(Write3ds(
            { box }, { { .Name = "$$$DUMMY", .Id = 0, .InstanceName = "Car", .Positions = { { 10, 0, 0 } } },
                       { .Name = "Box", .Id = 1, .Parent = 0, .Pivot = { 1, 0, 0 }, .Scales = { { 2, 2, 2 } } } }));
        const CPlugTree& tree = *solid->GetTree()->GetChilds()[0]->GetChilds()[0];
        const CPlugVisualIndexedTriangles& triangles = GetTriangles(tree);
        const std::span<const u16> indices = triangles.GetIndexArray();
        ASSERT_EQ(indices.size(), 36u);
        const GmVec3 center = triangles.GetBBox().Center;
        for (size_t i = 0; i < indices.size(); ++i) {
            // Counts the corners of a triangle from index i on, so that corner(0) is the vertex of
            // i itself. For i = 4, corner(1) is the index 3 + (4 + 1) % 3 = 5.
            const auto corner = [&](size_t offset) {
                return triangles.GetVertexArray()[indices[i / 3 * 3 + (i + offset) % 3]].Pos - center;
            };
            const GmVec3 face = Cross(corner(1) - corner(0), corner(2) - corner(0));
            // Positions are relative to the centre of the box. Seen from there, a face looks
            // outwards if its normal points to the same side as its corners.
            EXPECT_GT(Dot(face, corner(0)), 0);
            // Normals have a length of 1, so this allows an angle of about 8 degrees at most
            // between the stored normal and that of the face.
            EXPECT_GT(Dot(face, triangles.GetVertexArray()[indices[i]].Normal), 0.99f * Length(face));
        }
        // The box has sides of 1, and its node scales it by 2, so half its size is 1 along each
        // axis. A matrix of 1000 or 0.01 that was not taken out would show here at once.
        const GmBoxAligned place = GmBoxAligned(triangles.GetBBox()).Transform(tree.GetLocationToAncestor());
        EXPECT_LT(Length(place.HalfDiag - GmVec3{ 1, 1, 1 }), 1e-3f);
    }
}
