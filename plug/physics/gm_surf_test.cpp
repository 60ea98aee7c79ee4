/*
 * Loads, saves and queries collision shapes, and compares the results with known bytes, boxes and
 * planes. Files are written as hex text. LoadSurf and SaveSurf pass them through
 * GmSurf::ArchiveByType in the two directions, and IsCorrupted turns the exception of a failed
 * LoadSurf into a bool. Meshes built by hand get their vertices and triangles first, then the call
 * that derives the rest.
 */
#include "core/log.h"
#include "plug/physics/gm_surf_compound.h"
#include "plug/physics/gm_surf_mesh.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

static std::string SaveSurf(GmSurfRef surf)
{
    CClassicBufferMemory buffer;
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    GmSurf::ArchiveByType(archive, &surf);
    return ToHex(buffer.Bytes);
}

// Reads a surface, and expects that `left` bytes follow it. Throws if the bytes are damaged.
static GmSurfRef LoadSurf(std::vector<u8> bytes, u32 left = 0)
{
    CClassicBufferMemory buffer(std::move(bytes));
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    GmSurfRef surf;
    GmSurf::ArchiveByType(archive, &surf);
    EXPECT_EQ(buffer.GetSize() - buffer.GetPosition(), left);
    return surf;
}

// An exception of another type passes through and fails the test. If the load succeeds, LoadSurf
// still expects that no bytes are left.
static bool IsCorrupted(std::vector<u8> bytes)
{
    const CLogCapture quiet;
    try {
        LoadSurf(std::move(bytes));
        return false;
    } catch (const CClassicBufferException&) {
        return true;
    }
}

TEST(GmSurf, KeepsItsShapeInFiles)
{
    // The quarter turn takes (x, y, z) to (x, -z, y). The case "box" runs from (0, 1, 2) to (2, 3,
    // 4), so its centre (1, 2, 3) goes to (1, -3, 2) and then up by 5 to (1, 2, 2). The cylinder
    // ignores the turn: it stands on y = 0 with height 2, so its centre ends at 5 + 1 = 6. The
    // shape without spheres expects the default box, without the move.
    const struct {
        const char* Name;
        const char* File;
        GmBoxAligned Box; // the box of the surface after a quarter turn about x and a move up by 5
    } cases[] = {
        { "sphere", "00000000 00000040 0300", { { 0, 5, 0 }, { 2, 2, 2 } } },
        { "ellipsoid", "01000000 0000803F 00000040 00004040 0300", { { 0, 5, 0 }, { 1, 3, 2 } } },
        { "box", "06000000 00000000 0000803F 00000040 00000040 00004040 00008040 0300", { { 1, 2, 2 }, { 1, 1, 1 } } },
        { "cylinder, always upright", "08000000 0000803F 00000040 0300", { { 0, 6, 0 }, { 1, 1, 1 } } },
        { "no spheres", "09000000 00000000 0300", {} },
        { "two spheres",
          "09000000 02000000  0000803F 00000000 00000000 00000000  0000803F 00000000 00000040 00000000 0300",
          { { 0, 5, 1 }, { 1, 1, 2 } } },
        { "upright prism", // stored as three sizes, from which the corners follow
          "0A000000 00000000 01000000 9A99993E 9A99193E 6666E63F 0300",
          { { 0, 5, 0.9f }, { 0.3f, 0.3f, 0.9f } } },
        { "polyhedron",
          "0A000000 00000000 00000000 01000000 0000803F 0000803F 0000803F 01000000 0000803F 00000000 00000000 00000000"
          "00000000 00000000 00000000 0000803F 00000040 00004040 0300",
          { { 0, 5, 0 }, { 1, 3, 2 } } },
        { "capsule",
          "0B000000 00000000 00000000 00000000 00000000 0000803F 00000000 00000040 0300",
          { { 0, 5, 1 }, { 1, 1, 2 } } },
        { "circle", "0C000000 00000000 00000000 00000000 00000000 0000803F 00000000 00000040", {} },
        { "sphere beside the origin",
          "0E000000 00000000 00000040 00000000 0000803F 0300",
          { { 0, 5, 2 }, { 1, 1, 1 } } },
        { "nothing", "FFFFFFFF", {} },
    };
    GmIso4 location;
    location.SetRotXQuarterTurns(1);
    location.Transl = { 0, 5, 0 };
    for (const auto& [name, file, box] : cases) {
        SCOPED_TRACE(name);
        const GmSurfRef surf = LoadSurf(Hex(file));
        EXPECT_EQ(SaveSurf(surf), ToHex(Hex(file)));
        if (surf) {
            const GmBoxAligned placed = surf->GetBox(location);
            EXPECT_LT(Length(placed.Center - box.Center) + Length(placed.HalfDiag - box.HalfDiag), 1e-5f);
        }
    }
    // These type numbers give no shape, but no exception either. Just the four bytes of the type
    // may be consumed, so the fifth must be left.
    for (const char* type : { "02000000 00", "05000000 00", "10000000 00" }) EXPECT_FALSE(LoadSurf(Hex(type), 1));
}

TEST(GmSurf, CompoundBoxesFollowTheLocationsOfParts)
{
    const auto compound = std::make_shared<GmSurfCompound>();
    EXPECT_EQ(compound->GetLocalBox(), GmBoxAligned());
    compound->AddSurface(std::make_shared<GmSurfSphere>(), {});
    GmIso4 aside;
    aside.Transl = { 3, 0, 0 };
    compound->AddSurface(std::make_shared<GmSurfSphere>(), aside);
    // Spheres of radius 1 at x = 0 and x = 3 reach from -1 to 4: centre 1.5, half size 2.5.
    EXPECT_EQ(compound->GetLocalBox(), (GmBoxAligned{ { 1.5f, 0, 0 }, { 2.5f, 1, 1 } }));
    EXPECT_EQ(compound->GetBox(aside), (GmBoxAligned{ { 4.5f, 0, 0 }, { 2.5f, 1, 1 } }));
    EXPECT_EQ(SaveSurf(LoadSurf(Hex(SaveSurf(compound)))), SaveSurf(compound));

    GmSurfCompoundInstance instance;
    instance.SetCompound(compound);
    // Replaces the whole offset of the second part, so the spheres now stand 3 apart along y
    // instead of x. The clone must carry this change, and the compound must not see it.
    instance.Locations[1].Transl = { 0, 3, 0 };
    EXPECT_EQ(instance.Clone()->GetLocalBox(), (GmBoxAligned{ { 0, 1.5f, 0 }, { 1, 2.5f, 1 } }));
    EXPECT_EQ(compound->Parts[1].Location, aside);
}

// Makes a square of two triangles in the plane y = 0. Its front is on top.
static std::shared_ptr<GmSurfMesh> MakeSquareSurf()
{
    const auto mesh = std::make_shared<GmSurfMesh>();
    mesh->Vertices = { { 0, 0, 0 }, { 0, 0, 1 }, { 1, 0, 1 }, { 1, 0, 0 } };
    mesh->Triangles = { { .Plane = {}, .Vertices = { 0, 1, 2 } }, { .Plane = {}, .Vertices = { 0, 2, 3 } } };
    // Derives the planes left empty above. Corners 0, 1, 2 give the normal (0, 0, 1) x (1, 0, 1) =
    // (0, 1, 0), so the order of the corners decides which side is the front.
    mesh->Rebuild();
    return mesh;
}

TEST(GmSurfMesh, ReadsSeveralVersionsAndRefusesDamagedFiles)
{
    const std::string vertices =
        "03000000  00000000 00000000 00000000  00000000 00000000 0000803F  0000803F 00000000 0000803F ";
    const std::string triangle = "01000000  00000000 0000803F 00000000 00000000  00000000 01000000 02000000 ";
    const std::string box = "0000003F 00000000 0000003F 0000003F 00000000 0000003F ";
    const std::string node = "01000000 01000000 " + box;
    const std::string oldNodes = "02000000 01000000 " + std::string(64, '0');
    const std::string newest = "07000000 05000000 " + vertices + triangle;
    // The versions differ in what follows the triangle. Version 2 has no surface id, so 0 is
    // expected, and its nodes end in 32 zero bytes, so the expected box cannot come from them. Of
    // these files, only that of version 5 holds `box`.
    const struct {
        const char* Name;
        std::string File;
        u32 SurfaceId;
    } cases[] = {
        { "2", "07000000 02000000 " + vertices + triangle + "0900 AAAA" + oldNodes, 0 },
        { "4", "07000000 04000000 " + vertices + triangle + "02 00 0900 01000000 0A000000 05000000", 2 },
        { "5", newest + "02 00 0900" + node + "01000000", 2 },
    };
    for (const auto& [name, file, surfaceId] : cases) {
        SCOPED_TRACE(name);
        const GmSurfRef surf = LoadSurf(Hex(file));
        const auto& mesh = static_cast<const GmSurfMesh&>(*surf);
        EXPECT_EQ(mesh.Triangles[0].SurfaceId, surfaceId);
        EXPECT_EQ(mesh.Triangles[0].MaterialIndex, 9);
        EXPECT_EQ(mesh.GetLocalBox(), (GmBoxAligned{ { 0.5f, 0, 0.5f }, { 0.5f, 0, 0.5f } }));
        // The small box around the origin touches a corner of the one triangle, so the query must
        // yield index 0 once and then end.
        GmBoxTreeBoxQuery query(mesh.GetTree(), { { 0, 0, 0 }, { 0.1f, 0.1f, 0.1f } });
        EXPECT_TRUE(query.Next() && query.Current == 0 && !query.Next());
    }
    // Each file is the valid case "5" with one thing changed, so that nothing else can cause the
    // refusal. The last number of a node is its span, 1 in the valid file. The fourth file differs
    // in its version, 6.
    const std::string damaged[] = {
        newest + "02 00 0900" + node + "00000000", // a node that spans no nodes, not even itself
        newest + "02 00 0900" + node + "04000000", // a node that spans more nodes than there are
        newest + "02 00 0900" + node + "03000000", // a leaf for the second triangle, which does not exist
        "07000000 06000000 " + vertices + triangle + "02 00 0900" + node + "01000000",
        "07000000 05000000 00000000 " + triangle + "02 00 0900" + node + "01000000", // a triangle, but no vertices
    };
    for (const std::string& file : damaged) EXPECT_TRUE(IsCorrupted(Hex(file))) << file;
}

TEST(GmSurf, RefusesFilesWithInvalidPolyhedra)
{
    const std::string prism = "0A000000 00000000 01000000 9A99993E 9A99193E ";
    EXPECT_TRUE(IsCorrupted(Hex(prism + "0000C07F 0300"))); // a height that is no number
    EXPECT_TRUE(IsCorrupted(Hex("0A000000 00000000 00000000 00000000 00000000 00000000" + std::string(52, '0'))));
}

TEST(GmSurf, RefusesCompoundsNestedTooDeeply)
{
    std::string file;
    // Each turn opens a compound whose one part is the compound of the next turn. A reader that
    // calls itself without a limit would run out of stack before the data ends.
    for (u32 i = 0; i < 100'000; ++i) file += "0D000000 01000000";
    EXPECT_TRUE(IsCorrupted(Hex(file + std::string(200, '0'))));
    // A compound whose only part is a Plane, a type without a class.
    EXPECT_TRUE(IsCorrupted(Hex("0D000000 01000000 02000000" + std::string(96, '0'))));
    EXPECT_TRUE(IsCorrupted(Hex("0A000000")));
}

TEST(GmSurfMesh, MirroredTrianglesKeepTheirFrontSide)
{
    GmIso4 mirror;
    // Maps x to -2x. The negative scale reverses the winding of a triangle, so its corners must
    // change order, or its front would face down.
    mirror.RotL1C1 = -2;
    mirror.Transl = { 0, 1, 0 };
    const auto mesh = MakeSquareSurf();
    EXPECT_EQ(mesh->Triangles[0].Plane, (GmPlane{ { 0, 1, 0 }, 0 }));
    GmSurfMesh both;
    const GmSurfMesh::SPlacedMesh sources[] = { { mesh.get(), {} }, { mesh.get(), mirror } };
    // Must run before Transform, which changes `mesh` in place: `sources` points to it, and its
    // second entry would otherwise be mirrored twice.
    both.BuildFromPlaced(sources);
    mesh->Transform(mirror);
    for (const auto& triangle : { mesh->Triangles[0], both.Triangles[2] })
        EXPECT_EQ(triangle.Plane, (GmPlane{ { 0, 1, 0 }, -1 }));
    // The vertices of the second source start at 4, so its vertex 3 becomes 7. It is still the
    // last corner: the swap concerns the first two.
    EXPECT_EQ(both.Triangles[3].Vertices[2], 7u);
    EXPECT_EQ(both.GetLocalBox(), (GmBoxAligned{ { -0.5f, 0.5f, 0.5f }, { 1.5f, 0.5f, 0.5f } }));
}

TEST(GmSurfMesh, WeldsNearVertices)
{
    GmSurfMesh mesh;
    mesh.Vertices = { { 0, 0, 0 }, { 1, 0, 0 }, { 1.001f, 0, 0 }, { 0, 0, 1 } };
    mesh.Triangles = { { .Plane = {}, .Vertices = { 0, 1, 2 } }, { .Plane = {}, .Vertices = { 0, 2, 3 } } };
    // The near pair is 0.001 apart, which is more than the argument, but the square of that
    // distance, 0.000001, is less. The argument fits a limit on the squared distance.
    mesh.WeldVertices(0.00001f);
    EXPECT_EQ(mesh.Vertices.size(), 3u);
    ASSERT_EQ(mesh.Triangles.size(), 1u);
    // The first triangle lost a corner to the weld and is gone. The other one must refer to the
    // kept vertex, not to 1.001.
    EXPECT_EQ(mesh.Vertices[mesh.Triangles[0].Vertices[1]], (GmVec3{ 1, 0, 0 }));

    // WeldVertices compares a vertex with only one kept vertex that has a lower x: the next one. In this mesh, the next
    // one is far away, so the two near vertices stay apart.
    mesh.Triangles.clear();
    mesh.Vertices = { { 1.002f, 5, 0 }, { 1.001f, 0, 0 }, { 1.003f, 0, 0 } };
    mesh.WeldVertices(0.0001f);
    EXPECT_EQ(mesh.Vertices[0], (GmVec3{ 1.003f, 0, 0 }));
    EXPECT_EQ(mesh.Vertices.size(), 3u);
}
