/*
 * Checks that vertices land on the grid of the scene whatever the location of the mesh, and that
 * huge coordinates are reported.
 */
#include "plug/model/mesh/quantizing.h"

#include "core/log.h"
#include "plug/model/model_mesh.h"

#include <gtest/gtest.h>

TEST(MeshQuantizing, MovesVerticesToTheGridOfTheScene)
{
    GmIso4 identity, twice, turned;
    twice.Scale(2);
    twice.Transl = { 1, 0, 0 };
    turned.RotateZ(1);
    turned.Transl = { 5, 6, 7 };
    // The halves lie midway between grid points and round to the even step: 0.75 is 1.5 steps,
    // which gives 2. Rotation could push such a tie either way, so the turned case uses values off
    // the middle.
    const GmVec3 halves{ 0.25f, 0.75f, -0.25f }, others{ 0.2f, 0.8f, -0.2f };
    for (const auto& [location, inScene] : { std::pair(identity, halves), { twice, halves }, { turned, others } }) {
        GmIso4 inverse = location;
        ASSERT_TRUE(inverse.InvertAffine());
        CPlugModelMesh mesh;
        mesh.Positions = { GmVec3(inScene).MultIso4(inverse) };
        QuantizeMeshVertices(mesh, 0.5f, location);
        const GmVec3 moved = GmVec3(mesh.Positions[0]).MultIso4(location);
        EXPECT_LT(Length(moved - GmVec3(0, 1, 0)), 1e-5f) << moved.x << ' ' << moved.y << ' ' << moved.z;
    }
}

TEST(MeshQuantizing, WarnsIfPositionsAreTooLargeForTheStep)
{
    CPlugModelMesh mesh;
    mesh.Positions = { { 2e6f, 0, 1e20f } };
    CLogCapture log;
    QuantizeMeshVertices(mesh, 1, {});
    // 2e6 is already on the grid, and 1e20 exceeds 2^31 steps.
    EXPECT_EQ(mesh.Positions[0], GmVec3(2e6f, 0, 1e20f));
    EXPECT_EQ(log.Text, "World vertex positions are too big (MaxVal = 1e+20 > 1.68e+06) for the quantize step (1). "
                        "Quantization may not work.\n");
}
