/*
 * Tests the spline from outside: its samples and length, its editing methods, and its stored form.
 * Expected lengths are fixed numbers, while editing is compared with a simple model that repeats
 * the rules on a vector. The last tests feed in extreme lengths and false counts, which must cost
 * neither much memory nor many samples.
 */
#include "plug/traffic/spline_3d.h"

#include "core/log.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"

#include <random>

using CPoints = std::vector<GmVec3>;

static CMwNodRef<CPlugSpline3D> SplineThrough(const CPoints& points)
{
    const CMwNodRef<CPlugSpline3D> spline = new CPlugSpline3D;
    // AddPoint drops a point equal to the one before, and closes the spline when the first point
    // returns.
    for (const GmVec3& point : points) spline->AddPoint(point);
    return spline;
}

TEST(Spline3D, IsSampledAlongItsLength)
{
    CPoints octagon;
    // Nine points, the last being the first again up to rounding. That is near enough for AddPoint
    // to close the loop.
    for (u32 i = 0; i <= 8; ++i)
        octagon.push_back({ 2 * std::cos(float(i) * kPi / 4), 0, 2 * std::sin(float(i) * kPi / 4) });
    const struct {
        CPoints Points;
        size_t Samples;
        // The length ends at the last sample, so the straight line of 20 gives only 19.2285. The
        // square has sides of 400 in all but gives 419.82, because the curve swings out at the
        // corners.
        float Length, Tolerance;
    } cases[] = {
        { {}, 0, 0, 0 },
        { { { 0, 0, 0 }, { 10, 0, 0 }, { 20, 0, 0 } }, 30, 19.2285f, 1e-4f },
        { octagon, 16, 11.6585f, 1e-4f },
        { { { 0, 0, 0 }, { 100, 0, 0 }, { 100, 0, 100 }, { 0, 0, 100 }, { 0, 0, 0 } }, 512, 419.82f, 0.01f },
    };
    for (const auto& [points, samples, length, tolerance] : cases) {
        const auto spline = SplineThrough(points);
        spline->UpdateSamples();
        EXPECT_EQ(spline->GetSamples().size(), samples);
        EXPECT_NEAR(spline->GetLength(), length, tolerance);
        spline->Translate({ 1, 0, 0 });
        // Moving the spline dropped its samples, and without samples the length is 0.
        EXPECT_EQ(spline->GetLength(), 0);
    }
}

TEST(Spline3D, LoopSamplesStopBeforeTheyPassTheStart)
{
    // The end of this spline passes the start along the x axis, and then has to turn back to it.
    const auto spline =
        SplineThrough({ { 0, 0, 0 }, { 0, 0, 20 }, { -20, 0, 20 }, { -20, 0, 0 }, { -2, 0, 0 }, { 2, 0, 0 } });
    spline->CloseLoop();
    spline->UpdateSamples();
    const float lastTime = spline->GetSamples().back().Time;
    // Times are point indices: point 4 is at x = -2 and point 5 at x = 2. The last sample must lie
    // past point 4, but still before the start at x = 0.
    EXPECT_GT(lastTime, 4);
    EXPECT_LT(spline->GetKeys().Evaluate(lastTime, EFuncTransInterp::Cubic).Position.x, 0);
}

TEST(Spline3D, EditingMatchesAPlainListOfPoints)
{
    // A fixed seed makes a failure repeat at the same step.
    std::mt19937 random(1);
    // Only five places exist, so repeated points and meeting ends come up often.
    const auto anyPoint = [&] { return GmVec3{ float(random() % 5), 0, 0 }; };
    const auto pointsOf = [](const CMwNodRef<CPlugSpline3D>& spline) {
        CPoints points;
        for (u32 i = 0; spline && i < spline->GetPointCount(); ++i) points.push_back(spline->GetPoint(i));
        return points;
    };
    const auto spline = SplineThrough({});
    CPoints list;
    bool isClosed = false;
    for (u32 step = 0; step < 3000; ++step) {
        const auto endsMeet = [&] { return list.size() >= 3 && list.front() == list.back(); };
        // Joining the spline to itself nearly doubles it. Above 40 points a split is forced, which
        // keeps the list short.
        switch (list.size() > 40 ? 0 : random() % 6) {
        case 0: {
            // Up to two past the end, where SplitAt returns null and pointsOf gives an empty list.
            const u32 index = u32(random() % (list.size() + 3));
            const size_t kept = std::min<size_t>(index, list.size());
            ASSERT_EQ(pointsOf(spline->SplitAt(index)), CPoints(list.begin() + kept, list.end()));
            list.resize(kept);
            isClosed = false;
            break;
        }
        case 1:
            spline->RemoveLastPoint();
            if (!list.empty()) list.pop_back();
            isClosed = false;
            break;
        case 2: {
            const CMwNodRef<CPlugSpline3D> others[] = { spline, SplineThrough({}),
                                                        SplineThrough({ anyPoint(), anyPoint(), anyPoint() }) };
            const auto& other = others[random() % 3];
            // Taken before the join, because `other` may be the spline itself.
            const CPoints added = pointsOf(other);
            const bool isReversed = random() % 2, isInFront = random() % 2;
            isInFront ? spline->PrependSpline(*other, isReversed) : spline->AppendSpline(*other, isReversed);
            // Starting at 1 leaves out the shared point. Points put in front one by one end up in
            // opposite order, so prepending unreversed walks `added` from its last but one point
            // down to its first.
            for (size_t i = 1; i < added.size(); ++i)
                list.insert(isInFront ? list.begin() : list.end(),
                            added[isReversed == isInFront ? i : added.size() - 1 - i]);
            // Joining an empty spline changes nothing, not even the closed flag.
            if (!added.empty()) isClosed = endsMeet();
            break;
        }
        default:
            const GmVec3 point = anyPoint();
            spline->AddPoint(point);
            // Leaves only the switch; the comparisons below still run.
            if (isClosed || (!list.empty() && point == list.back())) break;
            list.push_back(point);
            isClosed = endsMeet();
        }
        ASSERT_EQ(pointsOf(spline), list) << step;
        ASSERT_EQ(spline->IsClosed(), isClosed) << step;
        for (u32 i = 0; i < list.size(); ++i) ASSERT_EQ(spline->GetKeys().GetTimes()[i], i);
    }
}

TEST(Spline3D, ToolsMoveItAlsoAlongOneAxis)
{
    const auto spline = SplineThrough({ { 1, 2, 3 } });
    // Each write adds to the position: y goes from 2 to 12, and the same write again would make it
    // 22.
    EXPECT_EQ(spline->SetMemberText("Translate.y", u"10"), kParamDone);
    EXPECT_EQ(spline->GetPoint(0), GmVec3(1, 12, 3));
}

TEST(Spline3D, PointsAreSavedAndLoaded)
{
    const auto spline = SplineThrough({ { 1, 0, 0 }, { 2, 0, 0 }, { 1, 0, 0 } });
    spline->ExtraValues = { 7 };
    // After the second chunk id come version 3, the closed flag, three points, and one extra
    // value, 7.
    const std::vector<u8> file =
        MakeStoredObject(0x090CF000, { -1, 3, -1, 0, 0x090CF001, 3, 1, 3, 1.f, 0, 0, 2.f, 0, 0, 1.f, 0, 0, 1, 7 });
    EXPECT_EQ(ToHex(Save(*spline)), ToHex(file));
    CPlugSpline3D loaded, copy;
    ASSERT_TRUE(Load(loaded, file));
    EXPECT_EQ(Save(loaded), file);
    copy.CopyFrom(loaded);
    EXPECT_TRUE(copy.IsClosed());
    // Three points have the times 0, 1 and 2.
    EXPECT_EQ(copy.GetKeys().Track.GetLastTime(), 2);

    // Version 1: closed, one point, then the id that later versions lack.
    ASSERT_TRUE(Load(loaded, MakeStoredObject(0x090CF001, { 1, 1, 1, 1.f, 2.f, 3.f, 3, -1 })));
    EXPECT_FALSE(loaded.IsClosed()); // a single point is no loop, even if the file says so
    // Version 0 has only a reference and an id.
    EXPECT_TRUE(Load(loaded, MakeStoredObject(0x090CF001, { 0, -1, 3, -1 })));
}

TEST(Spline3D, LimitsTheSamplesOfHugeSplines)
{
    const auto spline = SplineThrough({ {}, { 1e12f, 0, 0 }, { 2e12f, 0, 1 } });
    spline->UpdateSamples();
    // Chords of one metre would need 2e12 samples. The limit stretches them to about 2e7 metres;
    // the bound here leaves room for twice kMaxChords.
    EXPECT_LT(spline->GetSamples().size(), 200'001u);
    EXPECT_GT(spline->GetLength(), 1.9e12f);
}

TEST(Spline3D, DamagedPointCountsTakeNoMemory)
{
    const CLogCapture quiet;
    CPlugSpline3D spline;
    // At 12 bytes a point these counts would ask for 2.4 GB and 24 MB, though only ten words
    // follow.
    for (const u32 count : { 200'000'000, 2'000'000 }) {
        EXPECT_FALSE(Load(spline, MakeStoredObject(0x090CF001, { 3, 0, count, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0 })));
        EXPECT_EQ(spline.GetKeys().Track.Keys.capacity(), 0u);
    }
}
