/*
 * Checks the inverse inertia of a new body and of a box.
 */
#include "core/gm/gm_rigid_body.h"

#include "tests/nearly.h"

TEST(RigidBodies, InverseInertiaFollowsFromMassAndSize)
{
    GmRigidBodyParams body;
    EXPECT_NEARLY(body.InvInertia, GmMat3().Scale(0.2387324f));
    body.SetBoxInertia(12, { 0.5f, 0.5f, 1 });
    // The squared sides are 1, 1 and 4, which gives 1 / 5, 1 / 5 and 1 / 2.
    EXPECT_NEARLY(body.InvInertia, GmMat3({ 0.2f, 0, 0, 0, 0.2f, 0, 0, 0, 0.5f }));
}
