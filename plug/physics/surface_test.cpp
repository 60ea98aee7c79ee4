/*
 * Checks how a surface passes through files of several chunk versions, and how tools see its
 * shape. The file tests load hex text into a fresh object, then look at the surface ids, the shape
 * or the failure. Surface ids matter in two places, in the materials and in the shape, and the
 * expected values show which of the two wins.
 */
#include "plug/physics/surface.h"

#include "core/log.h"
#include "core/members/member_path.h"
#include "plug/physics/gm_surf_mesh.h"
#include "plug/physics/surface_geom.h"
#include "plug/shading/material.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

// Saves a sphere with two material slots, the first of which is empty. A material that is no more than a surface id is
// saved as that number.
TEST(Surface, SavesPlainMaterialsAsSurfaceIds)
{
    CPlugSurface surface;
    surface.Materials = { CMwNodRef<CPlugMaterial>(), GetBareSurfaceMaterial(ESurfaceId::Metal) };
    const auto sphere = std::make_shared<GmSurfSphere>();
    sphere->MaterialIndex = 1;
    surface.SetGmSurf(sphere);
    // The last list holds one surface id for each slot: 0, Concrete, for the empty one and 4 for
    // Metal.
    constexpr const char* kFile = R"(
        03 C0 00 09  00 00 00 00
        00 00 00 00  00 00 80 3F  01 00         // the sphere
        02 00 00 00  01 00 00 00  FF FF FF FF   // no material
        00 00 00 00  04 00
        02 00 00 00  00 04
        01 DE CA FA)";
    EXPECT_EQ(ToHex(Save(surface)), ToHex(Hex(kFile)));

    CPlugSurface loaded;
    ASSERT_TRUE(Load(loaded, kFile));
    EXPECT_EQ(loaded.Materials[1].Get(), GetBareSurfaceMaterial(ESurfaceId::Metal));
    // The file has no surface id for the sphere itself. The 4 follows from its material index 1
    // when the shape is adopted.
    EXPECT_EQ(static_cast<GmSurfSphere*>(loaded.GetGmSurf())->SurfaceId, 4);
}

// Returns the file of a CPlugSurface whose mesh has one triangle, with the surface id 7 and the first material.
static std::string MeshWith(const char* chunk, const char* materials)
{
    // 56 digits are 28 bytes: four floats for the plane and three vertex indices, which all name
    // the one vertex.
    const std::string zeros(64 - 8, '0');
    return std::string(chunk) + "07000000 04000000 01000000 00000000 00000000 00000000 01000000" + zeros +
           "07 00 0000" + "00000000" + materials + "01DECAFA";
}

TEST(Surface, TrianglesKeepTheirSurfaceUntilTheirMaterialChanges)
{
    // The material is Metal, id 4. In the first file the stored id is 4 too, so the triangle keeps
    // its 7. In the second it is 5, so the material has changed and its 4 wins. Chunk 0x002 always
    // keeps the ids of a mesh, and 0x001 always replaces them. The extra 0000 is what 0x001 skips
    // after a mesh.
    const struct {
        std::string File;
        u32 SurfaceId;
    } cases[] = {
        { MeshWith("03C00009 00000000", "01000000 00000000 0400 01000000 04"), 7 },
        { MeshWith("03C00009 00000000", "01000000 00000000 0400 01000000 05"), 4 },
        { MeshWith("02C00009", "01000000 00000000 0400"), 7 },
        { MeshWith("01C00009", "0000 01000000 00000000 0400"), 4 },
    };
    for (const auto& [file, surfaceId] : cases) {
        SCOPED_TRACE(file);
        CPlugSurface surface;
        ASSERT_TRUE(Load(surface, file));
        EXPECT_EQ(static_cast<GmSurfMesh*>(surface.GetGmSurf())->Triangles[0].SurfaceId, surfaceId);
    }
}

TEST(Surface, SkipsUnsupportedShapesInOldFiles)
{
    for (const auto& [file, hasSurf] : { std::pair("02F00009 00000000 0000803F 0100 01DECAFA", true),
                                         { "02F00009 0B000000 0100 01DECAFA", false } }) {
        // Needs a fresh object for each file: with an unsupported type, the two bytes of the
        // material are skipped only if there is no earlier shape.
        CPlugSurfaceGeom geom;
        ASSERT_TRUE(Load(geom, file));
        EXPECT_EQ(bool(geom.Surf), hasSurf);
    }
}

TEST(Surface, RefusesReferencesToMissingMaterials)
{
    const CLogCapture quiet;
    CPlugSurface surface;
    // The sphere has material index 1, but there is one material, at index 0.
    EXPECT_FALSE(Load(surface, "03C00009 00000000 00000000 0000803F 0100 01000000 00000000 0400 01000000 04 01DECAFA"));
    // No shape here, but the surface id 2D is 45, one past the last known.
    EXPECT_FALSE(Load(surface, "03C00009 00000000 FFFFFFFF 01000000 00000000 2D00 01000000 2D 01DECAFA"));
}

TEST(Surface, MembersShowAndEditTheCurrentShape)
{
    CPlugSurface surface;
    const auto set = [&](const char* name, const auto& value) {
        SMwMemberPath path;
        path.SetFromText(surface, name);
        EXPECT_EQ(surface.ParamSetByPath(path, &value), 0);
    };
    surface.OnCreate();
    EXPECT_EQ(Member<EGmSurfType>(surface, "GmSurfType"), EGmSurfType::Sphere);
    set("Radius", 3.f);
    set("GmSurfType", EGmSurfType::Sphere); // the surface is a sphere already, so it keeps its radius
    EXPECT_EQ(Member<float>(surface, "Radius"), 3);
    set("GmSurfType", EGmSurfType::Aabb);
    // The new shape is no sphere, so the default is read, not the 3 from before.
    EXPECT_EQ(Member<float>(surface, "Radius"), 1);
    set("AABBCenter.y", 2.f);
    EXPECT_EQ(Member<GmVec3>(surface, "AABBCenter"), (GmVec3{ 0, 2, 0 }));
}
