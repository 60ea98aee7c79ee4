/*
 * Checks a portal from three sides: loading its members from stored chunks, finding the opening in
 * a mesh, and testing or clipping a view against it. The fixed cases compare exact results. The
 * random test compares portal and view point by point, and so finds openings that are clipped too
 * tightly. A portal does not keep its tree alive, so each test holds a reference to the tree for
 * as long as the portal needs it.
 */
#include "hms/view/portal.h"

#include "core/gm/gm_random.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/members.h"
#include "tests/nearly.h"
#include "tests/portals.h"

// `slope` is the sideways reach per unit of depth, so 1 gives a view of 90 degrees. The near plane
// is at 0.5 and the far plane at 100.
static GmFrustum Window(float slope)
{
    return GmFrustum().SetPerspectiveRect({ -slope, -slope, slope, slope }, 0.5f, 100);
}
// At angle 0 a doorway shows its visible side to the eye, which is at the origin and looks along
// z. An angle of kPi turns that side away.
static GmIso4 Turned(float angle, GmVec3 place) { return { GmMat3().RotateY(angle), place }; }

TEST(HmsPortal, KeepsItsMembersInFiles)
{
    ExpectMembersSurviveFile(CHmsPortal::ClassInfo, { "IsActive" });
    ExpectMembersSurviveFile(CHmsPortalProperty::ClassInfo);
    CHmsPortal portal;
    ASSERT_TRUE(Load(portal, MakeStoredObject(0x06006000, { 1, 0, 0, 1, 0 })));
    ExpectMembers(portal, "NeedClipping2D=1 IsVisualVisible=0 IsPickingPossible=1 CanSeeThrough=0");
    // The words count up from 0 to 9, so an expected value is also the place of its member in the
    // chunk: DirectOcclusionRatio is word 4 and IndirectObstruction word 8.
    ASSERT_TRUE(Load(portal, MakeStoredObject(0x06006001, { 0, 1, 2, 3.f, 4.f, 5, 6.f, 7.f, 8, 9.f })));
    ExpectMembers(portal, "IsDirectPathSet=1 DirectOcclusionRatio=4 IndirectOcclusion=5 IndirectObstruction=8");
    // The portal is the same one as before. The first chunk set IsPickingPossible to 1, so the 0
    // expected here must have been read.
    ASSERT_TRUE(Load(portal, MakeStoredObject(0x06006002, { 0, 1, 1, .25f, 1, 0, 1 })));
    ExpectMembers(portal, "NeedClipping3D=1 SeeThroughOpacity=0.25 IsPickingPossible=0 CanPassThrough=1");
}

TEST(HmsPortal, FindsTheRectangleAroundItsMesh)
{
    // In the first case x reaches from 1 to 5 and y from 0 to 6, which gives the centre (3, 3, 5)
    // and the half sizes 2 and 3.
    const struct {
        std::vector<GmVec3> Points;
        std::optional<CHmsPortal::SOpening> Opening;
    } cases[] = {
        // The opening stands upright whichever edge comes first. Double points, and a third point on the same line, are
        // skipped.
        { { { 1, 0, 5 }, { 1, 0, 5 }, { 3, 1, 5 }, { 5, 2, 5 }, { 1, 6, 5 } }, { { { {}, { 3, 3, 5 } }, 2, 3 } } },
        { { { 0, 2, 0 }, { 0, 2, 4 }, { 2, 2, 4 } }, // a horizontal opening, such as a hatch
          { { { GmMat3().SetFromAxes({ 0, 0, 1 }, { 1, 0, 0 }, { 0, 1, 0 }), { 1, 2, 2 } }, 2, 1 } } },
        { { { 0, 0, 0 }, { 1, 1, 1 }, { 2, 2, 2 } }, {} },
        { {}, {} },
    };
    for (const auto& [points, opening] : cases) {
        SCOPED_TRACE(points.size());
        CMwNodRef<CPlugTree> root = new CPlugTree;
        root->AddChild(TreeOfPoints(points).Get());
        root->GetChilds()[0]->SetIdName("Door");
        CHmsPortal portal;
        portal.SetGeometry(root.Get(), CMwId("Door"));
        ASSERT_EQ(!!portal.GetOpening(), !!opening);
        if (opening) {
            EXPECT_NEARLY(*portal.GetOpening(), *opening);
        }
        // Frees the tree while the portal still links to it. The portal must then count as not
        // visible, even where it had an opening.
        root = {};
        EXPECT_EQ(portal.TestVisible(Window(1), {}), CHmsPortal::kNotVisible);
    }
}

TEST(HmsPortal, TestsVisibilityAndClipsFrustumToItsOpening)
{
    const CMwNodRef<CPlugTree> door = Doorway(1, 2);
    CHmsPortal portal;
    portal.SetGeometry(door.Get());
    const struct {
        GmIso4 Place;
        CHmsPortal::EVisibility Visibility;
    } cases[] = {
        { Turned(0, { 0, 0, 10 }), CHmsPortal::kVisible },      { Turned(kPi, { 0, 0, 10 }), CHmsPortal::kNotVisible },
        { Turned(0, { 20, 0, 10 }), CHmsPortal::kNotVisible },  { Turned(0, { 0, 0, 0.2f }), CHmsPortal::kEyeInside },
        { Turned(0, { 2, 0, 0.2f }), CHmsPortal::kNotVisible }, { Turned(1, { 0, 0, 0.2f }), CHmsPortal::kVisible },
    };
    for (const auto& each : cases)
        EXPECT_EQ(portal.TestVisible(Window(1), each.Place), each.Visibility) << &each - cases;

    const GmFrustum ortho = GmFrustum().SetOrtho({ { 0, 0, 50 }, { 5, 5, 50 } });
    // The doorway reaches from x = 3 to 5 and from y = -2 to 2 at depth 4, so its slopes are 0.75
    // to 1.25 and -0.5 to 0.5. The window cuts 1.25 down to 1, and the near plane moves up to the
    // doorway.
    EXPECT_EQ(portal.ClipFrustum(Window(1), Turned(0, { 4, 0, 4 })), (GmFrustum{ false, .75f, -.5f, 4, 1, .5f, 100 }));
    EXPECT_EQ(portal.ClipFrustum(Window(1), Turned(0, { 0, 0, 0.2f })), Window(1));
    EXPECT_EQ(portal.ClipFrustum(ortho, Turned(0, { 4, 0, 4 })), ortho);
    EXPECT_FALSE(portal.ClipFrustum(Window(1), Turned(0, { 20, 0, 10 })));
    // At depth 200 the opening lies beyond the far plane.
    EXPECT_FALSE(portal.ClipFrustum(Window(1), Turned(0, { 0, 0, 200 })));
}

// Looks through 100,000 upright openings, then through 20,000 tilted ones.
TEST(HmsPortal, ClippedFrustumKeepsAllPointsSeenThroughIt)
{
    u32 seed = 1, seen = 0, lost = 0;
    const auto random = [&](float a, float b) { return GmRandRealSeeded(&seed, a, b); };
    CMwNodRef<CPlugTree> door;
    CHmsPortal portal;
    for (u32 i = 0; i < 120000; ++i) {
        // `door` must outlive this statement, because the portal keeps no reference of its own.
        if (i % 500 == 0) portal.SetGeometry((door = Doorway(random(0.2f, 5), random(0.2f, 5))).Get());
        GmIso4 place = Turned(random(-kPi, kPi), { random(-4, 4), random(-4, 4), random(-2, 6) });
        if (i >= 100000) place.RotateX(random(-1, 1)).RotateZ(random(-1, 1));
        // Turns the opening towards the eye.
        if (GmVec3().InverseTransform(place).z > 0) place.GmMat3::MultRight(GmMat3().RotateY(kPi));

        const GmFrustum window = Window(random(0.2f, 1.5f));
        const bool isVisible = portal.TestVisible(window, place) != CHmsPortal::kNotVisible;
        const std::optional<GmFrustum> clipped = portal.ClipFrustum(window, place);
        // Keeps the points slightly inside the edge, where rounding cannot put them outside the
        // opening.
        const GmVec3 half = door->Visual->GetBBox().HalfDiag * 0.999f;
        for (u32 k = 0; k < 8; ++k) {
            const GmVec3 point = GmVec3{ random(-half.x, half.x), random(-half.y, half.y), 0 }.MultIso4(place);
            // Skips points that the whole window does not show, and openings seen almost edge-on,
            // with the eye less than 0.01 from their plane.
            if (!window.ContainsPoint(point) || std::fabs(GmVec3().InverseTransform(place).z) < 0.01f) continue;
            ++seen;
            // The order matters: `clipped` may only be read once it is known to hold a frustum.
            lost += !isVisible || !clipped || !clipped->ContainsPoint(point);
        }
    }
    // Without this, the test would also pass if nearly all of the 960,000 points were skipped.
    EXPECT_GT(seen, 100000u);
    EXPECT_EQ(lost, 0u);
}
