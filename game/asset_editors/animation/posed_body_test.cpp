/*
 * Checks the skin built from a pose and the search for limbs that touch static objects. The first
 * test calls Build three times on one skin, so each call has to replace the former surface. The
 * second asks one zone about the same pose with and without a ball.
 */
#include "game/asset_editors/animation/posed_body.h"

#include "tests/collision_shapes.h"
#include "tests/edited_clip.h"
#include "tests/game_stage.h"
#include "tests/nearly.h"
#include "tests/skinned_body.h"
#include "tests/surfaces.h"

TEST(PosedBody, TheSkinFollowsThePose)
{
    const SEditedClip edited;
    const auto model = MakeSkinnedBody(edited.Skel);
    SPosedSkin skin;
    const SPlugAnimPose pose = edited.MakePose(1);
    skin.Build(*model, *edited.Skel, pose.Globals);
    ASSERT_EQ(skin.VertexJoints.size(), 4u * edited.Skel->GetJointCount());
    EXPECT_EQ(skin.Surf.Triangles.size(), 2u * edited.Skel->GetJointCount());
    for (u32 joint = 0; joint < edited.Skel->GetJointCount(); ++joint) {
        // Corners 0 and 3 of a joint's four vertices lie opposite each other, so their midpoint is
        // the joint's place: for joint 2, vertices 8 and 11.
        const GmVec3 middle = (skin.Surf.Vertices[4 * joint] + skin.Surf.Vertices[4 * joint + 3]) * 0.5f;
        EXPECT_LT(Length(middle - pose.Globals[joint].Trans), 1e-5f);
        EXPECT_EQ(skin.VertexJoints[4 * joint], joint);
    }

    // If two joints move a vertex equally, the vertex belongs to the second one.
    CPlugVisual& visual = *model->ShadedGeoms[0].Visual;
    const float half = 0.5f;
    // Gives vertex 0 joint 7 as its second joint; the weight of 0.5 written next makes both count
    // equally.
    visual.GetSkin()->Vertices[1] = 7;
    std::memcpy(&visual.GetSkin()->Vertices[4], &half, sizeof half);
    skin.Build(*model, *edited.Skel, pose.Globals);
    EXPECT_EQ(skin.VertexJoints[0], 7u);

    // A visual that follows no joints is left out. This one lies at the origin, outside of the box of the moved body.
    model->ShadedGeoms.emplace_back().Visual = MakeSurface(1, 1, [](float u, float v) {
                                                   return GmVec3{ u, v, 0 };
                                               }).Get();
    SPlugAnimPose far = pose;
    for (GmTransQuat& joint : far.Globals) joint.Trans.x += 10;
    skin.Build(*model, *edited.Skel, far.Globals);
    EXPECT_GT(skin.GetBox().Min().x, 8);
}

TEST(PosedBody, FindsTheLimbsThatTouchAnObstacle)
{
    const SEditedClip edited;
    SGameStage stage;
    CHmsCollZone& zone = stage.MakeCollisionZone();
    SPlugAnimPose pose;
    pose.InitFromSkel(*edited.Skel);
    const GmVec3 hand = pose.Globals[edited.Joint(kStdLeftHand)].Trans;
    // Turned and away from the origin, so mixing up character space and world space would miss the
    // ball.
    const GmIso4 place = GmIso4{ GmMat3().RotateY(1), { 5, 0, 3 } };
    // The ball's surface begins 0.07 - 0.05 = 0.02 from the hand joint, so the joint's point alone
    // would not touch it.
    SHmsCollItem* const ball = zone.AddItem(Ball(0.05f), 0, nullptr, EHmsCollCategory::Static, 1,
                                            { {}, (hand + GmVec3{ 0, 0, 0.07f }).MultIso4(place) });
    zone.UpdateStatic();
    const SBodyContact contact = FindBodyContact(zone, place, *edited.Skel, pose);
    EXPECT_TRUE(contact.IsTouching);
    // Index 2 is the left arm, in the order of kLimbEnds.
    EXPECT_EQ(contact.Limbs, (std::array{ false, false, true, false }));
    zone.RemoveItem(ball);
    zone.UpdateStatic();
    EXPECT_FALSE(FindBodyContact(zone, place, *edited.Skel, pose).IsTouching);
}
