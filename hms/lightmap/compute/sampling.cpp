/*
 * Spreads light samples over the sphere, a sun's disc, a lamp's surface or the surroundings of a
 * sprite. Directions come from stored points or from a turned grid, and the jitter from random
 * numbers with a fixed seed, so a computation can be repeated. A sun first tries the stored points
 * of the sphere and falls back to the grid if it gets none. Too small a count gives an empty
 * result, or the default jitter.
 */
#include "hms/lightmap/compute/sampling.h"

#include "core/gm/gm_2d.h"
#include "core/gm/gm_random.h"
#include "gx/light_ball.h"
#include "plug/geometry/points_in_sphere_opt.h"

#include <algorithm>

namespace {

constexpr u32 kFewestSamples = 4;
constexpr u32 kFastCounts[] = { 128 }, kDefaultCounts[] = { 256, 128 }, kHighCounts[] = { 1024, 512, 256, 128 },
              kUltraCounts[] = { 2048, 1024, 1024, 512, 512, 256 };
// The quality is the index of its row, so the rows must follow the values of EHmsLightMapQuality.
constexpr SHmsLightMapSampling kSampling[] = {
    { 2048, 1, 1, 1, {} },
    { 2048, 2, 16, 7, kFastCounts },
    { 2048, 3, 64, 25, kDefaultCounts },
    { 2048, 3, 64, 25, kHighCounts },
    { 4096, 3, 64, 25, kUltraCounts },
};

float WrapIntoUnitSquare(float x)
{
    // What leaves the square on one side comes back on the opposite one: 1.2 gives 1.1 turns, of
    // which 0.1 is kept, so the result is -0.8.
    const float turns = x / 2 + 0.5f;
    return 2 * (turns - std::floor(turns)) - 1;
}

// Returns the points of a turned grid that lie in the unit disc.
std::vector<GmVec2> MakeDiscGrid(u32 count)
{
    // A disc fills pi / 4 of its square, so the square needs 4 / pi times as many points. For a
    // count of 64 these are 81, with a step of 2 / 9.
    const float inSquare = std::floor(float(count) * 4 / kPi), step = 2 / std::sqrt(inSquare);
    // Starts too wide and shrinks until the outermost points lie within the square. With a step of
    // 2 / 9 the width goes from 12 to 8, which makes 9 by 9 points.
    s32 width = (s32(std::nearbyint(std::sqrt(inSquare) + 0.5f)) + 1) / 2 * 2 + 2;
    while (width > 1 && step * 0.5f * float(width) > 1) width -= 2;
    const s32 reach = width / 2;
    std::vector<GmVec2> points;
    for (s32 i = -reach; i <= reach; ++i)
        for (s32 j = -reach; j <= reach; ++j) {
            const GmVec2 point = TurnInSquare({ float(i) * step, float(j) * step });
            if (Dot(point, point) <= 1) points.push_back(point);
        }
    return points;
}

// Returns those points of the sphere that lie in a disc around `center`. Returns none if the disc is small, or if the
// points are too few.
std::vector<GmVec3> PickWithinDisc(const CPlugPointsInSphereOpt& points, u32 count, const GmVec3& center, float radius)
{
    constexpr float kSmallestSize = 19.5f * kPi / 180, kFewest = 4.001f;
    // The share of the sphere's surface that the disc covers. At 60 degrees it is a quarter, so 64
    // samples need 256 points all around.
    const float cosine = std::cos(radius), share = (1 - cosine) / 2, needed = float(count) / share;
    std::vector<GmVec3> picked;
    if (radius <= kSmallestSize || float(points.GetMaxPointCount() / 2) <= needed) return picked;
    const std::span<const GmVec3> all = points.GetPoints(u32(needed));
    if (float(all.size()) * share <= kFewest) return picked;
    std::ranges::copy_if(all, std::back_inserter(picked), [&](const GmVec3& p) { return Dot(p, center) >= cosine; });
    return picked;
}

} // namespace

const SHmsLightMapSampling& SHmsLightMapSampling::Of(EHmsLightMapQuality quality)
{
    return kSampling[u32(quality <= EHmsLightMapQuality::Ultra ? quality : EHmsLightMapQuality::Default)];
}

GmVec2 TurnInSquare(GmVec2 place)
{
    static const GmMat2 s_Turn = GmMat2().SetRotation(0.5235988f);
    place.MultMat2(s_Turn);
    return { WrapIntoUnitSquare(place.x), WrapIntoUnitSquare(place.y) };
}

std::vector<GmVec3> MakeSphereDirections(const CPlugPointsInSphereOpt& points, u32 count, bool isFoldedUp)
{
    if (count < kFewestSamples) return {};
    static const GmMat3 s_Turn = GmMat3().RotateX(0.12432679f).RotateY(0.059901446f).RotateZ(0.31333897f);
    const std::span<const GmVec3> all = points.GetPoints(count);
    std::vector<GmVec3> directions(all.begin(), all.end());
    for (GmVec3& direction : directions) {
        // The turn must come before the fold, or it could make directions point down again.
        direction.MultMat3(s_Turn);
        if (isFoldedUp) direction.y = std::fabs(direction.y);
    }
    return directions;
}

std::vector<GmVec3> MakeSunDirections(const CPlugPointsInSphereOpt& points, u32 count, const GmMat3& frame,
                                      float degrees, bool isFoldedDown)
{
    if (count < kFewestSamples || !(degrees >= 0.01f)) return {};
    const float radius = degrees * kPi / 180, sine = std::sin(radius);
    std::vector<GmVec3> directions = PickWithinDisc(points, count, frame.GetAxisZ(), radius);
    if (directions.empty())
        for (const GmVec2 point : MakeDiscGrid(count)) {
            // Chosen so that the direction has length 1.
            const float z = std::sqrt(std::max(1 - sine * sine * Dot(point, point), 0.f));
            directions.push_back(GmVec3{ point.x * sine, point.y * sine, z }.MultMat3(frame));
        }
    if (isFoldedDown)
        for (GmVec3& direction : directions) direction.y = -std::fabs(direction.y);
    return directions;
}

std::optional<std::array<u32, 2>> GetAreaGrid(const GxLightBall& light, u32 count)
{
    constexpr float kSmallestRadius = 0.01f;
    if (count < kFewestSamples || !(light.EmittingRadius >= kSmallestRadius)) return {};
    if (light.EmittingCylinderLenZ > light.EmittingRadius) return { { 1, count } };
    u32 side = 2;
    while (side * side < count) ++side;
    return { { side, side } };
}

CHmsSampleJitter::SJitter CHmsSampleJitter::Get(u32 sampleIndex, u32 sampleCount)
{
    constexpr u32 kFirstState = 0x7D3FB6AC;
    constexpr float kRadius = 0.5f, kSmallestDepth = 0.05f;
    if (sampleCount < 2) return {};
    // The same index again restarts from m_StartState and gets the same numbers. Index 0 restarts
    // the whole sequence. Another new index takes the numbers after the last ones, whatever its
    // value, so the samples must be requested in rising order.
    if (sampleIndex != m_Sample) {
        GmRandRealSeeded(&m_EndState, 0, 1); // leaves out one random number between two samples
        m_StartState = sampleIndex == 0 ? kFirstState : m_EndState;
        m_Sample = sampleIndex;
    }
    u32 state = m_StartState;
    const auto draw = [&](float low) { return GmRandRealSeeded(&state, low, 1); };
    // Rejecting the points outside keeps the others evenly spread. The count of numbers used
    // varies, which is why the state is kept in m_EndState.
    const auto drawUntilInBall = [&](bool isFlat) {
        for (;;) {
            const float x = draw(-1), y = draw(-1), z = isFlat ? 0 : draw(0);
            if (const GmVec3 point = { x, y, z }; SquaredLength(point) <= 1) return point;
        }
    };
    const GmVec3 inBall = drawUntilInBall(false), inDisc = drawUntilInBall(true);
    m_EndState = state;
    const float depth = kSmallestDepth + std::max(inBall.z * (kRadius - kSmallestDepth), 0.f);
    // Raising an even disc onto the sphere favours directions near -z, in proportion to their
    // cosine.
    return { { kRadius * inBall.x, kRadius * inBall.y, -depth },
             { inDisc.x, inDisc.y, -std::sqrt(std::max(1 - SquaredLength(inDisc), 0.f)) } };
}
