/*
 * Checks the sea as a whole: which part of the water a view covers, and the grid of vertices that
 * is computed for that view. A typical test makes a sea, gives it a table of swells, adds it to a
 * scene and calls Draw, which updates the grid for one camera. The vertices then hold the result
 * of the latest view, so they must be read before another view is drawn. Settings reach only seas
 * that are made after ApplyConfigToNewSeas.
 */
#include "scene/environment/sea/toy_sea.h"

#include "core/commands/cmd_buffer_core.h"
#include "motion/wind/manager_meteo.h"
#include "plug/file/file_gen.h"
#include "plug/geometry/tree_frustum.h"
#include "plug/geometry/visuals/visual_grid.h"
#include "plug/shading/shader_generic.h"
#include "scene/environment/sea/sea_quad.h"
#include "scene/environment/sea/sea_workers.h"
#include "system/config/config.h"
#include "system/config/config_display.h"
#include "tests/fixtures.h"
#include "tests/members.h"
#include "tests/nearly.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

CMwNodRef<CSceneToySea> NewSea()
{
    const CMwNodRef<CSceneToySea> sea = new CSceneToySea;
    sea->OnCreate();
    return sea;
}

// The casts are unchecked: the tree has to be a CPlugTreeFrustum with a grid as its visual, as in
// a sea from NewSea.
CPlugTreeFrustum& TreeOf(const CSceneMobil& sea) { return static_cast<CPlugTreeFrustum&>(*sea.GetTree()); }
CPlugVisualGrid& GridOf(const CSceneMobil& sea) { return static_cast<CPlugVisualGrid&>(*TreeOf(sea).Visual); }

// Gives the sea a swell that is the same everywhere.
void SetWater(CSceneToySea& sea, u8 height, u8 foam)
{
    const CMwNodRef<CPlugBitmap> texture = new CPlugBitmap;
    texture->InitAsGenerated(4, 4, EPlugImgFormat::Bgra, 4);
    for (u32 i = 0; i < 16; ++i) texture->Image->SetPixel(i % 4, i / 4, u32(height) << 24 | u32(foam) << 16);
    const CMwNodRef<CSceneToySeaHouleTable> table = new CSceneToySeaHouleTable;
    // With an amplitude of 255, a height byte of 228 gives 228 - 128 = 100 m.
    const CMwNodRef<CSceneToySeaHoule> swell = new CSceneToySeaHoule(texture.Get(), 100, 100, 255, 0);
    swell->FoamScale = 0.5f; // turns the samples of the foam, from 0 to 2, into values from 0 to 1
    table->AppendHoule(swell.Get());
    sea.SetHoules(table.Get());
}

// Gives the sea `count` swells with random heights and foam.
void SetWaves(CSceneToySea& sea, u32 count)
{
    const CMwNodRef<CPlugBitmap> texture = new CPlugBitmap;
    texture->InitAsGenerated(64, 64, EPlugImgFormat::Bgra, 4);
    // The product wraps modulo 2^32 and scatters the upper bits, which become alpha and red. The
    // pattern is the same in each run, so that seas can be compared with each other.
    for (u32 i = 0; i < 64 * 64; ++i) texture->Image->SetPixel(i % 64, i / 64, (i * 2654435761u) & 0xFFFF0000);
    const CMwNodRef<CSceneToySeaHouleTable> table = new CSceneToySeaHouleTable;
    for (u32 i = 0; i < count; ++i)
        table->AppendHoule(new CSceneToySeaHoule(texture.Get(), float(100 + 30 * i), float(90 + 40 * i), 3, 5));
    sea.SetHoules(table.Get());
}

SPlugTreeView ViewFrom(const GmVec3& eye, float pitch, float roll = 0, float turn = 0)
{
    SPlugTreeView view;
    view.Frustum.SetPerspectiveFovY(50, 1.6f, 0.5f, 3000);
    view.Camera.RotateZ(roll).RotateX(pitch).RotateY(turn);
    view.Camera.Transl = eye;
    return view;
}

void Draw(const CSceneToySea& sea, SPlugTreeView view = ViewFrom({ 0, 10, 0 }, 0.2f))
{
    TreeOf(sea).UpdateForView(view);
}

bool IsInQuad(const std::array<GmVec3, 4>& quad, const GmVec3& point)
{
    // In the plane of x and z, a point inside a convex quad lies on the same side of each edge,
    // whichever way the corners run. In the square from (0, 0) to (1, 1), the point (2, 0.5) is
    // left of the edge along z = 0 but right of the one along x = 1, so it is outside. Heights are
    // ignored.
    bool hasLeft = false, hasRight = false;
    for (u32 i = 0; i < 4; ++i) {
        const GmVec3 edge = quad[(i + 1) % 4] - quad[i], to = point - quad[i];
        (edge.x * to.z - edge.z * to.x > 0 ? hasLeft : hasRight) = true;
    }
    return !(hasLeft && hasRight);
}

} // namespace

TEST(SeaView, CoversTheWaterThatIsSeen)
{
    // The seed is fixed, but the standard leaves the results of the distribution to the library,
    // so another one may try other views. The limits at the end leave room for that.
    std::mt19937 random(1);
    const auto any = [&](float low, float high) { return std::uniform_real_distribution<float>(low, high)(random); };
    u32 seen = 0, missed = 0;
    for (u32 i = 0; i < 1000; ++i) {
        const float waves = any(0, 6);
        // `waves` is the height from trough to crest, so the eye stays at least half a metre above
        // the highest crest.
        const GmVec3 eye{ any(-5000, 5000), waves / 2 + any(0.5f, 60), any(-5000, 5000) };
        const SPlugTreeView view = ViewFrom(eye, any(-0.4f, 1.2f), any(-0.1745f, 0.1745f), any(-3.14f, 3.14f));
        const std::array quad = FindSeaInView(view, 3000, waves);
        for (u32 k = 0; k < 500; ++k) {
            // The product of two random numbers gathers the points near the eye, at 675 m on
            // average, and keeps them within 90% of the far distance.
            const float distance = 2700 * any(0, 1) * any(0, 1), angle = any(-3.14f, 3.14f);
            const GmVec3 water{ eye.x + distance * std::cos(angle), any(-waves, waves) / 2,
                                eye.z + distance * std::sin(angle) };
            GmVec3 inView = water;
            // The frustum is defined in the space of the camera, so the point has to be brought
            // there first.
            inView.InverseTransform(view.Camera);
            if (!view.Frustum.ContainsPoint(inView)) continue;
            ++seen;
            missed += !IsInQuad(quad, water);
        }
    }
    // Without this, the test could pass although hardly any point was in view. At least 4% of the
    // 500,000 points must be seen.
    EXPECT_GT(seen, 20'000u);
    // Fewer than one seen point in a thousand may lie outside the quad.
    EXPECT_LT(missed * 1000, seen) << missed << " of " << seen;
}

TEST(SeaView, EndsAtTheFarDistance)
{
    const SPlugTreeView view = ViewFrom({ 100, 10, 200 }, 0);
    const std::array quad = FindSeaInView(view, 1000, 0);
    // Corners 1 and 2 are the far ones. The eye is at z = 200 and looks along z, so they lie at
    // 200 + 1000.
    EXPECT_NEAR(quad[1].z, 1200, 0.1f);
    EXPECT_NEAR(quad[2].z, 1200, 0.1f);
    // The quad is 2% wider on each side than the frustum at that distance.
    EXPECT_NEAR(quad[2].x - 100, 1000 * view.Frustum.XMax * 1.02f, 1);
}

TEST(Sea, WithoutSwellIsFlat)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneToySea> sea = NewSea();
    sea->SetHoules(nullptr);
    scene->AddObject(*sea);
    Draw(*sea);
    for (const SPlugVisual3DVertex& vertex : GridOf(*sea).GetVertexArray()) {
        EXPECT_EQ(vertex.Pos.y, 0);
        EXPECT_NEAR(vertex.Normal.y, 1, 1e-5f);
    }
    // A time above zero shows that the grid was really computed, and is not just flat from the
    // start.
    EXPECT_GT(Member<float>(*sea, "UpdateGeomTimeMs"), 0);
}

TEST(Sea, SwellRunsWithTheWind)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    core->StartSimulation(false);
    core->IsSimulationEnabled = true;
    core->SetFixedStep(true, 10, 1);
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneToySea> sea = NewSea();
    SetWater(*sea, 0, 0);
    scene->AddObject(*sea);
    auto& weather = static_cast<CMotionManagerMeteo&>(*scene->GetMotionManager(ClassIdOf<CMotionManagerMeteo>));
    weather.HasVariations = true;
    // The callback gives the same number on each call, so the variations cannot differ from run to
    // run.
    weather.SetClockSource(core.Get(), { nullptr, [](void*) { return 0u; } });
    // Along this vector, the texture of the swell repeats every 100 m.
    const auto getCourse = [&] {
        // The swell takes its direction from the wind while the sea is drawn, so the transform is
        // read only after a draw.
        Draw(*sea);
        const GmVec4 v = sea->GetHoules().Houles[0]->GetCpuTransform().V;
        return GmVec3{ v.x, v.y, v.z } * 100;
    };
    for (const float direction : { 0.f, 1.f, -1.f, 3.f }) {
        WriteMember(weather, "WindGlobalDirection", direction);
        // The new direction is written first, then a frame runs, and only then is the course read.
        core->Frame();
        EXPECT_NEARLY(getCourse(), GmVec3({ -std::sin(direction), 0, -std::cos(direction) }));
    }
    scene->ReleaseMotionManager(ClassIdOf<CMotionManagerMeteo>);
    // The last direction was 3, with a course of about (-0.14, 0, 0.99). The sea must turn back to
    // its own course and not keep that one.
    EXPECT_NEARLY(getCourse(), GmVec3({ 0, 0, -1 })) << "there is no wind any more";
}

TEST(Sea, FoamComesAndGoesSlowly)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneToySea> sea = NewSea();
    scene->AddObject(*sea);
    const auto expectFoam = [&](std::initializer_list<float> values) {
        for (float value : values) {
            // If the two views shared their foam, it would advance twice in each round and miss
            // the expected values.
            Draw(*sea, ViewFrom({ 500, 10, 0 }, 0.2f)); // the view of another player at the same screen
            Draw(*sea);
            EXPECT_NEAR(GridOf(*sea).GetVertexArray().back().Color.x, value, 1e-4f);
        }
    };
    static_cast<CPlugShaderGeneric&>(*TreeOf(*sea).GetShader()).SetVertexColor(CPlugShaderGeneric::CopyVertex);
    SetWater(*sea, 228, 255);
    // Each draw covers 30% of the way that is left to 1: 0.3, then 0.3 + 0.3 * 0.7 = 0.51, then
    // 0.51 + 0.3 * 0.49 = 0.657.
    expectFoam({ 0.3f, 0.51f, 0.657f });
    // Brings the foam practically to 1, from where its fall is measured.
    for (int i = 0; i < 50; ++i) Draw(*sea);
    SetWater(*sea, 228, 0);
    // Foam fades faster than it grows: each draw leaves 40% of it, so 1 becomes 0.4 and then 0.16.
    expectFoam({ 0.4f, 0.16f });
    EXPECT_NEAR(GridOf(*sea).GetVertexArray().back().Pos.y, 100, 0.01f);
}

TEST(Sea, QualitySettingGivesTheNumberOfGridPoints)
{
    const CMwNodRef<CSystemConfig> config = new CSystemConfig;
    config->Display = new CSystemConfigDisplay;
    const CMwNodRef<CSceneToySea> sea = NewSea();
    const std::vector<u8> file = SaveFile(*sea);
    for (const auto& [quality, points] : { std::pair(2u, 100u), { 3u, 150u }, { 7u, 40u } }) {
        config->Qor3SeaQuality = quality;
        CSceneToySea::ApplyConfigToNewSeas(*config);
        // The grid gets its size when a sea is made, so each setting needs a new sea. The one file
        // serves them all, as the number of points does not come from it.
        const CMwNodRef<CSceneToySea> loaded = LoadFile<CSceneToySea>(file);
        ASSERT_TRUE(loaded);
        EXPECT_EQ(GridOf(*loaded).GetPointCountX(), points);
        EXPECT_EQ(GridOf(*loaded).GetPointCountZ(), points);
    }
}

TEST(Sea, ReadsTheSwellsOfOldFiles)
{
    const CMwNodRef<CSceneToySea> sea = new CSceneToySea;
    ASSERT_TRUE(Load(*sea, "01 10 10 0A  01 00 00 00  01 00 00 00  00 A0 10 0A"
                           "01 DE CA FA  FF FF FF FF  01 DE CA FA"));
    EXPECT_EQ(sea->GetHoules().Houles.size(), 1u);
}

TEST(SeaWorkers, DivideTheRowsEvenly)
{
    std::vector<u32> lengths;
    for (u32 share = 0; share < 4; ++share) {
        const SSeaRows rows = GetSeaShare(10, share, 4);
        lengths.push_back(rows.End - rows.First);
    }
    // 10 rows are 2 for each of the 4 shares, and the 2 rows left over go to the last shares.
    EXPECT_EQ(lengths, (std::vector<u32>{ 2, 2, 3, 3 }));
}

TEST(SeaWorkers, NumberOfThreadsDoesNotChangeTheSea)
{
    const CMwNodRef<CSystemConfig> config = new CSystemConfig;
    config->Display = new CSystemConfigDisplay;
    std::vector<std::vector<SPlugVisual3DVertex>> seas;
    for (u32 threads : { 1, 2, 4 }) {
        config->Display->MultiThreadCountMax = threads;
        CSceneToySea::ApplyConfigToNewSeas(*config);
        const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
        const CMwNodRef<CSceneToySea> sea = NewSea();
        SetWaves(*sea, 4);
        scene->AddObject(*sea);
        // The camera moves between the draws, so that the comparison includes what the sea carries
        // over from one view to the next.
        for (float x = 0; x < 5; ++x) Draw(*sea, ViewFrom({ x, 10, x }, 0.1f, 0.1f));
        const auto vertices = GridOf(*sea).GetVertexArray();
        // The sea is gone at the end of this round, so its vertices are copied.
        seas.emplace_back(vertices.begin(), vertices.end());
    }
    // The bytes must be equal, so not even the rounding of a sum may depend on how the rows are
    // divided.
    for (const auto& sea : seas) EXPECT_EQ(std::memcmp(sea.data(), seas[0].data(), sea.size() * sizeof(sea[0])), 0);
}
