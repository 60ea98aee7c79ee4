#include "plug/geometry/solid.h"
#include "plug/geometry/visual_indexed_triangles.h"
#include "tests/fixtures.h"
#include "tests/program.h"
#include "tests/write_3ds.h"

#include <gtest/gtest.h>

namespace {

void Write(const CProgram& program, const std::string& name, std::span<const u8> bytes)
{
    program.Folder.Write(name, { reinterpret_cast<const char*>(bytes.data()), bytes.size() });
}

std::vector<u8> WriteBox(bool isSmooth = true)
{
    return Write3ds({ Make3dsBox("Box", { 1, 2, 3 }, { 4, 5, 6 }, isSmooth) }, { { .Name = "Box" } });
}

// The solid that the command makes of a file.
CMwNodRef<CPlugSolid> Convert(std::span<const u8> source)
{
    CProgram program;
    Write(program, "Car.3ds", source);
    EXPECT_EQ(program.Run({ "Solid", "Car.3ds" }), 0) << program.Output;
    const std::string file = program.Folder.Read("Car.solid.kvz");
    return LoadFile<CPlugSolid>({ file.begin(), file.end() });
}

const CPlugVisualIndexedTriangles& GetTriangles(const CPlugTree& tree)
{
    EXPECT_TRUE(tree.Visual && tree.Visual->IsKindOf(ClassIdOf<CPlugVisualIndexedTriangles>));
    return static_cast<const CPlugVisualIndexedTriangles&>(*tree.Visual);
}

} // namespace

TEST(SolidCommand, WritesASolidBesideItsSource)
{
    CProgram program;
    Write(program, "GameData/Car.Body.3ds", WriteBox());
    const std::filesystem::path folder = program.Folder.Host / "GameData", solid = folder / "Car.solid.kvz";
    EXPECT_EQ(program.Run({ "Solid", "GameData/Car.Body.3ds" }), 0);
    EXPECT_EQ(program.Output, "Saved Car.solid.kvz");
    EXPECT_EQ(program.Errors, "");
    const std::string file = program.Folder.Read("GameData/Car.solid.kvz");
    EXPECT_EQ(ToHex(Hex("4B 56 5A 06 00 42 55 43 52 00 50 00 09")), ToHex({ (const u8*)file.data(), 13 }));

    // One that would not change stays as it is.
    const auto time = last_write_time(solid) - std::chrono::hours(1);
    last_write_time(solid, time);
    EXPECT_EQ(program.Run({ "Solid", (folder / "Car.Body.3ds").c_str() }), 0);
    EXPECT_EQ(program.Output, "Saved Car.solid.kvz");
    EXPECT_EQ(last_write_time(solid), time);
}

TEST(SolidCommand, SaysWhyItCannot)
{
    CProgram program;
    program.Folder.Write("GameData/a.txt", "MM");
    program.Folder.Write("GameData/.3ds", "MM");
    program.Folder.Write("GameData/b.3ds", "no mesh");
    CTemporaryFolder elsewhere;
    elsewhere.Write("a.3ds");
    const std::string outside = elsewhere.Host / "a.3ds", path = program.Folder.Host / "GameData/b.3ds";
    const std::pair<std::string, std::string> cases[] = {
        { "GameData/none*.3ds", "Error : no file found." },
        { outside, "Error : file not found (or not in base): " + outside },
        { "GameData/a.txt", "Unsupported file format." },
        { "GameData/.3ds", "Unsupported file format." },
        { "GameData/b.3ds", "Failed to import file \"" + path + "\": " },
    };
    for (const auto& [argument, message] : cases) {
        EXPECT_EQ(program.Run({ "Solid", argument.c_str() }), 1);
        EXPECT_EQ(program.Output, message);
    }
}

TEST(SolidCommand, GoesOnAfterAFileThatFails)
{
    CProgram program;
    const std::vector<u8> box = WriteBox();
    for (const char* name : { "a.3ds", "c.3ds" }) Write(program, name, box);
    program.Folder.Write("b.3ds", "no mesh");
    EXPECT_EQ(program.Run({ "Solid", "*.3ds" }), 1);
    EXPECT_EQ(program.Output, "Saved c.solid.kvz");
    EXPECT_NE(program.Errors.find("b.3ds"), std::string::npos);
    EXPECT_TRUE(exists(program.Folder.Host / "a.solid.kvz"));

    Write(program, "c.2.3ds", box);
    EXPECT_EQ(program.Run({ "Solid", "c*.3ds" }), 1);
    EXPECT_NE(program.Output.find("c.solid.kvz holds another of these files already."), std::string::npos);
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
        EXPECT_EQ(triangles.GetVertexCount(), isSmooth ? 8u : 24u);
        EXPECT_EQ(triangles.GetIndexCount(), 36u);
        bool hasCorner = false;
        for (const SPlugVisual3DVertex& vertex : triangles.GetVertexArray()) {
            hasCorner |= vertex.Pos == GmVec3{ 1, 3, -2 };
            EXPECT_NEAR(Length(vertex.Normal), 1, 0.01);
        }
        EXPECT_TRUE(hasCorner);
    }
}
