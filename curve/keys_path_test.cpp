#include "curve/keys_path.h"

#include "core/gm/gm_real.h"
#include "core/members/member_path.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

using enum EFuncPathDrawMode;

static CMwNodRef<CFuncKeysPath> MakePath(EFuncPathDrawMode mode, std::initializer_list<GmVec3> points)
{
    const CMwNodRef<CFuncKeysPath> path(new CFuncKeysPath);
    path->DrawMode = mode;
    for (const GmVec3& point : points) {
        const float time = float(path->GetKeyCount());
        path->InsertKey({ time, point, GmQuat().SetRotY(3 * time), { 1, 1, 0 } });
    }
    return path;
}

TEST(FuncKeysPath, StoresQuaternionsWithWFirst)
{
    constexpr const char* kPose = R"(
        01 20 00 05  01 00 00 00  00 00 00 00
        03 20 00 05  03 00 00 00  FF FF FF FF
        00 30 00 05  01 00 00 00  00 00 00 00  00 00 00 00  00 00 80 3F
        01 30 00 05  00 00 00 00
        00 40 00 05  01 00 00 00  00 00 80 3F  00 00 00 00  00 00 00 00  00 00 00 00  01 DE CA FA)";
    CFuncKeysTransQuat keys;
    ASSERT_TRUE(Load(keys, kPose));
    EXPECT_EQ(keys.Track.Keys[0].GetPose(), (GmTransQuat{ {}, { 0, 0, 1 } }));
    EXPECT_EQ(ToHex(Save(keys)), ToHex(Hex(kPose)));

    const auto path = MakePath(BetaSpline, { {}, { 1, 0, 0 }, { 1, 1, 0 } });
    path->GuidePoseBeforeFirstKey = GmTransQuat{ GmQuat().SetRotY(1), { 5, 6, 7 } };
    CFuncKeysPath copy;
    copy.CopyFromByArchive(*path);
    EXPECT_EQ(copy.GuidePoseBeforeFirstKey, path->GuidePoseBeforeFirstKey);
    EXPECT_EQ(ToHex(Save(copy)), ToHex(Save(*path)));
}

TEST(FuncKeysPath, InsertKeyReplacesTheWholeKeyAtItsTime)
{
    const auto path = MakePath(Line, { {}, { 1, 0, 0 } });
    path->InsertKey({ 0.999996f, { 2, 0, 0 }, {}, { 0, 1, 0 } });
    ASSERT_EQ(path->GetKeyCount(), 2u);
    EXPECT_EQ(path->Track.Keys[1].Tangent, GmVec3({ 0, 1, 0 }));
    path->AddTransQuatKey(3, {}, { 1, 0, 0 }, { 0, 1, 0 });
    GmTransQuat pose;
    ASSERT_TRUE(path->Evaluate(2, &pose));
    EXPECT_NEAR(pose.Trans.x, 1, 1e-5f);
    path->ClearKeys();
    EXPECT_FALSE(path->Evaluate(2, &pose));
    EXPECT_EQ(path->EvaluateLocation(2), GmIso4());
}

TEST(FuncKeysPath, DrawModeSelectsTheKindOfCurve)
{
    const struct {
        EFuncPathDrawMode Mode;
        float Time, X, Y;
    } cases[] = {
        { Line, 0.25f, 0.25f, 0 },
        // the curve leaves the first point towards the second, and arrives in the direction from the first to the third
        { BSplineTension, 0.5f, 0.5625f, -0.0625f },
        { Hermite, 0.5f, 0.5f, 0 },
        { BezierSpline, 1, 5.f / 6, 1.f / 6 }, // the curve passes beside the second point
        { BSplineBias, 7, 1, 1 },
    };
    for (const auto& [mode, time, x, y] : cases) {
        const GmVec3 at = MakePath(mode, { {}, { 1, 0, 0 }, { 1, 1, 0 } })->EvaluateLocation(time).Transl;
        EXPECT_NEAR(at.x, x, 1e-6f) << u32(mode);
        EXPECT_NEAR(at.y, y, 1e-6f) << u32(mode);
    }
}

// One key lies at x = 1, and the others at the origin, so that x on the path is the weight of the key at x = 1.
TEST(FuncKeysPath, BetaSplinesWeighFourKeys)
{
    const float weights[] = { 1.f / 48, 23.f / 48, 23.f / 48, 1.f / 48 };
    for (u32 key = 0; key < 4; ++key) {
        const auto path = MakePath(BetaSpline, { {}, {}, {}, {} });
        path->CurveParam1 = 0;
        path->CurveParam2 = 1;
        path->Track.Keys[key].Trans.x = 1;
        EXPECT_FLOAT_EQ(path->EvaluateLocation(1.5f).Transl.x, weights[key]) << key;
    }
}

// Before an object sets off, it waits where the curve begins, and after it has arrived, it stays where the curve ends.
TEST(FuncKeysPath, PositionIsContinuousAtBothEnds)
{
    for (u32 mode = 0; mode <= u32(Hermite); ++mode) {
        const auto path = MakePath(EFuncPathDrawMode(mode), { {}, { 6, 0, 0 }, { 12, 0, 0 } });
        for (const auto& [end, inside] : { std::pair(0.f, 1e-3f), { 2.f, 1.999f } }) {
            const float x = path->EvaluateLocation(end).Transl.x;
            EXPECT_NEAR(x, path->EvaluateLocation(inside).Transl.x, 0.02f) << mode;
            EXPECT_EQ(x, path->EvaluateLocation(end * 9 - 8).Transl.x) << mode;
        }
    }
}

// With UseTangentOrientation, an object looks in the direction in which it moves, if the path has one of the four draw
// modes below.
TEST(FuncKeysPath, TangentOrientationFollowsTheCurve)
{
    for (EFuncPathDrawMode mode : { Line, BSplineBias, BezierSpline, BetaSpline }) {
        const auto path = MakePath(mode, { {}, { 1, 0, 0 }, { 2, 1, 1 }, { 2, 1, 3 } });
        path->UseTangentOrientation = true;
        path->CurveParam1 = 0.5f;
        path->CurveParam2 = 0.7f;
        for (float time : { 0.3f, 1.4f, 2.7f }) {
            GmVec3 step = path->EvaluateLocation(time + 0.01f).Transl - path->EvaluateLocation(time - 0.01f).Transl;
            step.Normalize();
            EXPECT_LT(Length(step - path->EvaluateLocation(time).GetAxisZ()), 1e-3f) << u32(mode) << ' ' << time;
        }
    }
}

TEST(FuncKeysPath, ExtremeSkewGivesValidLocations)
{
    const auto path = MakePath(BetaSpline, { {}, { 1, 0, 0 }, { 1, 1, 0 } });
    for (u32 key : { 0, 1, 2 }) path->Track.Keys[key].Rot = key == 1 ? GmQuat().SetRotY(kPi) : GmQuat();
    path->CurveParam2 = -1;
    for (float time = -0.5f; time < 3; time += 0.25f) {
        const GmIso4 place = path->EvaluateLocation(time);
        EXPECT_TRUE(place.IsOrthonormal()) << time;
        EXPECT_TRUE(IsRealValid(Length(place.Transl))) << time;
    }
}
