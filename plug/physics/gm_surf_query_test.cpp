/*
 * Tests the contacts of overlapping surfaces. Each row of a table places one shape relative to
 * another in the origin, and the pair is tested in both orders, since swapping the surfaces and
 * then calling Reverse must lead back to the same contact. A second test turns large boxes by tiny
 * random angles and expects that their overlap is never missed. Meshes must be rebuilt before they
 * are used here.
 */
#include "plug/physics/gm_surf_convex.h"
#include "plug/physics/gm_surf_mesh.h"
#include "plug/physics/gm_surf_query.h"

#include <gtest/gtest.h>
#include <random>

static SGmSurfPlaced Place(const GmSurf& surf, const GmVec3& at)
{
    SGmSurfPlaced placed{ &surf, {} };
    placed.Location.Transl = at;
    return placed;
}

// Makes a triangle of the given size in the plane y = 0. Its front is on top.
static std::shared_ptr<GmSurfMesh> MakeTriangle(float size)
{
    const auto mesh = std::make_shared<GmSurfMesh>();
    mesh->Vertices = { { 0, 0, 0 }, { 0, 0, size }, { size, 0, 0 } };
    // The id 7 differs from the default of 0, so that a test can tell whether a contact carries
    // the id of the triangle.
    mesh->Triangles = { { .Plane = {}, .Vertices = { 0, 1, 2 }, .SurfaceId = 7 } };
    mesh->Rebuild();
    return mesh;
}

TEST(GmSurfContact, GivesDepthAndPointOfOverlappingShapes)
{
    const GmSurfSphere sphere;
    GmSurfMultiSphere spheres;
    // One sphere is out of reach and two are the same, so a contact must come from the right
    // spheres, and twins must do no harm.
    spheres.Spheres = { { 1, { 0, 9, 0 } }, { 1, {} }, { 1, {} } };
    GmSurfEllipsoid ellipsoid;
    ellipsoid.Radii = { 0.5f, 1, 0.5f };
    const GmSurfAabb box;
    const GmSurfConvexPolyhedron prism;
    GmSurfVCylinder cylinder;
    const auto mesh = MakeTriangle(10);
    GmIso4 mirror;
    // Turns x into -x. A mirror reverses the order in which the corners run round, yet the rows
    // below expect that the mirrored triangle still pushes upwards.
    mirror.RotL1C1 = -1;
    const GmSurfMesh::SPlacedMesh placed[] = { { mesh.get(), mirror } };
    GmSurfMesh mirrored;
    mirrored.BuildFromPlaced(placed);
    // The copied triangles would otherwise not match the check below, which expects 7 from `mesh`
    // alone.
    mirrored.SetSurfaceId(0);
    // A Depth of 0 stands for no contact. In the row "at a corner" the centre is 0.8718 from the
    // corner, so the sphere is 0.1282 too deep. The direction has a y of 0.6883, and the expected
    // push is just the upward part, 0.1282 * 0.6883 = 0.0882. The two rows with cylinders differ
    // in the smaller overlap: 0.1 in height against 0.3 sideways, or 0.3 sideways against the
    // whole height.
    const struct {
        const char* Name;
        const GmSurf &First, &Second;
        GmVec3 From, Depth, Point; // From: the place of the first surface; the second one lies in the origin
    } cases[] = {
        { "spheres", sphere, sphere, { -1.5f, 0, 0 }, { -0.5f, 0, 0 }, { -0.5f, 0, 0 } },
        { "spheres in one place", sphere, sphere, {}, { 0, -1, 0 }, {} },
        { "touching", sphere, sphere, { 2, 0, 0 }, {}, {} },
        { "one of several", sphere, spheres, { -1.5f, 0, 0 }, { -0.5f, 0, 0 }, { -0.5f, 0, 0 } },
        { "ellipsoid", sphere, ellipsoid, { 0, 0, 1.5f }, { 0, 0, 0.5f }, { 0, 0, 0.5f } },
        { "before a box", sphere, box, { 0, 1, 0 }, { 0, 0.5f, 0 }, { 0, 0.5f, 0 } },
        { "in a box", sphere, box, { 0, 0.4f, 0 }, {}, {} },
        { "boxes", box, box, { -0.9f, 0, 0 }, { -0.1f, 0, 0 }, { -0.45f, 0, 0 } },
        { "boxes apart", box, box, { -1.1f, 0, 0 }, {}, {} },
        { "cylinder on another", cylinder, cylinder, { 1.7f, 1.9f, 0 }, { 0, 0.1f, 0 }, { 1.7f, 1.9f, 0 } },
        { "cylinder beside another", cylinder, cylinder, { 1.7f, 0, 0 }, { 0.3f, 0, 0 }, { 0.7f, 0, 0 } },
        { "above a triangle", sphere, *mesh, { 2, 0.5f, 2 }, { 0, 0.5f, 0 }, { 2, -0.5f, 2 } },
        { "below a triangle", sphere, *mesh, { 2, -0.5f, 2 }, {}, {} },
        { "at a corner", sphere, *mesh, { -0.6f, 0.6f, -0.2f }, { 0, 0.0882f, 0 }, { 0.0882f, -0.0882f, 0.0294f } },
        { "spheres on a triangle", spheres, *mesh, { 2, 0.75f, 2 }, { 0, 0.25f, 0 }, { 2, -0.25f, 2 } },
        { "ellipsoid on a triangle", ellipsoid, *mesh, { 2, 0.75f, 2 }, { 0, 0.25f, 0 }, { 2, -0.25f, 2 } },
        { "above a mirrored one", sphere, mirrored, { -2, 0.5f, 2 }, { 0, 0.5f, 0 }, { -2, -0.5f, 2 } },
        { "ellipsoid on a mirrored one", ellipsoid, mirrored, { -2, 0.75f, 2 }, { 0, 0.25f, 0 }, { -2, -0.25f, 2 } },
        { "box on a triangle", box, *mesh, { 2, 0.4f, 2 }, { 0, 0.1001f, 0 }, { 2, 0.4f, 2 } },
        { "prism on a triangle", prism, *mesh, { 2, -0.1f, 2 }, { 0, 0.1001f, 0 }, { 2, -0.1f, 2 } },
        { "kinds that never meet", ellipsoid, box, {}, {}, {} },
    };
    for (const auto& [name, first, second, from, depth, point] : cases) {
        SCOPED_TRACE(name);
        const SGmSurfPlaced a = Place(first, from), b = Place(second, {});
        CFastBuffer<SGmSurfContact> contacts, reversed;
        const bool isTouching = depth != GmVec3();
        ASSERT_EQ(GmSurfFindContacts(a, b, &contacts), isTouching);
        ASSERT_EQ(GmSurfFindContacts(b, a, &reversed), isTouching);
        ASSERT_EQ(contacts.empty(), !isTouching);
        if (!isTouching) continue;
        // Several contacts may be found, as for the twin spheres; the first one is compared.
        const SGmSurfContact& contact = contacts[0];
        EXPECT_LT(Length(contact.Depth - depth), 1e-4f);
        EXPECT_LT(Length(contact.PointOnFirst - point), 1e-3f);
        // The push and the normal must both lead the first surface away from the second.
        EXPECT_GT(Dot(contact.Normal, contact.Depth), 0);
        EXPECT_EQ(contact.SecondSurfaceId, &second == mesh.get() ? 7 : 0);
        // Two spheres in the same place have the same contact in both orders, not a reversed one.
        if (from == GmVec3()) continue;
        // The reversed search took b as its first surface, so its contact is swapped before the
        // two are compared.
        reversed[0].Reverse();
        EXPECT_LT(Length(reversed[0].Depth - contact.Depth), 1e-6f);
        EXPECT_TRUE(first.Type == second.Type || reversed[0].PointOnSecond == contact.PointOnSecond);
        EXPECT_TRUE(reversed[0].First == &a && reversed[0].SecondSurfaceId == contact.SecondSurfaceId);
    }
}

// Edges that are almost parallel have a cross product of almost 0, whose direction is mostly
// rounding error. An axis made from it must not be taken for a gap between the boxes.
TEST(GmSurfContact, FindsLargeBoxesThatAreNearlyParallel)
{
    GmSurfAabb box;
    box.Box.HalfDiag = { 100, 100, 100 };
    std::mt19937 random(1);
    // The centres are at most 50 apart along each axis and the boxes are 200 wide, so each pair
    // overlaps deeply. The fixed seed repeats the same pairs in every run.
    std::uniform_real_distribution<float> angle(-1e-7f, 1e-7f), at(-50, 50);
    for (u32 i = 0; i < 1000; ++i) {
        const SGmSurfPlaced a = Place(box, {});
        SGmSurfPlaced b = Place(box, { at(random), at(random), at(random) });
        b.Location.RotateX(angle(random)).RotateY(angle(random)).RotateZ(angle(random));
        CFastBuffer<SGmSurfContact> contacts;
        EXPECT_TRUE(GmSurfFindContacts(a, b, &contacts));
    }
}
