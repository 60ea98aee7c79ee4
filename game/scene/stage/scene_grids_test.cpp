#include "game/scene/stage/scene_grids.h"

#include "core/log.h"
#include "game/scene/game_scene.h"
#include "hms/mgr_vis_volume.h"
#include "hms/physics/coll_zone.h"
#include "hms/zone.h"
#include "plug/physics/gm_surf_mesh.h"
#include "plug/shading/effects/fog.h"
#include "scene/scene_phy.h"
#include "tests/map_environment.h"
#include "tests/scenes.h"

#include <cmath>
#include <gtest/gtest.h>
#include <map>
#include <random>

namespace {

struct SceneGrids : testing::Test, SMapEnvironment {
    SceneGrids()
    {
        const CLogCapture quiet;
        Map->InitChallenge({}, false);
        Game->Setup(Scene.Get(), {}, {});
        Scene->ScenePhy->CreateManagers();
        Volumes->Styles.clear();
        Scene->GetDefaultZone()->VisVolumes = Volumes;
        for (const auto& fog : Fogs) fog->Matter = new CPlugFogMatter;
    }

    // Places a block for each character of `rows`: a space leaves the place free, a digit is the index of the block's
    // fog. Returns how many boxes of fog cover each place.
    std::map<std::pair<int, int>, int> Build(const std::vector<std::string>& rows)
    {
        Map->Blocks.clear();
        for (u32 z = 0; z < rows.size(); ++z)
            for (u32 x = 0; x < rows[z].size(); ++x) {
                if (rows[z][x] == ' ') continue;
                CGameCtnBlock& block = AddBlock(*Map, CMwId("House"), { x, 3, z });
                block.BlockInfo = new CGameCtnBlockInfoClassic;
                block.BlockInfo->FogVolumeBox = Fogs[size_t(rows[z][x] - '0')];
            }
        BuildBlockVisVolumes(*Game, *Map, true);
        std::map<std::pair<int, int>, int> counts;
        for (const CHmsMgrVisVolume::SVolume& volume : Volumes->Volumes)
            for (int x = int(volume.Box.Min().x / 32); x < int(volume.Box.Max().x / 32); ++x)
                for (int z = int(volume.Box.Min().z / 32); z < int(volume.Box.Max().z / 32); ++z) ++counts[{ x, z }];
        return counts;
    }

    const CMwNodRef<CGameCtnChallenge> Map = NewMap();
    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    const CMwNodRef<CGameScene> Game = new CGameScene;
    const CMwNodRef<CHmsMgrVisVolume> Volumes = new CHmsMgrVisVolume;
    const CMwNodRef<CPlugFogVolumeBox> Fogs[2] = { new CPlugFogVolumeBox, new CPlugFogVolumeBox };
};

} // namespace

TEST_F(SceneGrids, FogBoxesCoverEachBlockExactlyOnce)
{
    const struct {
        std::vector<std::string> Rows;
        size_t BoxCount;
    } cases[] = {
        { { "000" }, 3 },
        { { "00", "00" }, 4 },
        { { "00000", "00000", "00000", "00000", "00000" }, 9 },
        { { "00000", "00000", "00 00", "00000", "00000" }, 16 },
    };
    for (const auto& [rows, count] : cases) {
        Build(rows);
        EXPECT_EQ(Volumes->Volumes.size(), count) << rows[0];
    }
    const GmBoxAligned& box = Volumes->Volumes[0].Box;
    EXPECT_FLOAT_EQ(box.Max().y - box.Min().y, 8) << "as high as the fog";

    std::mt19937 random(7);
    for (int round = 0; round < 200; ++round) {
        std::vector<std::string> rows(8, std::string(8, ' '));
        size_t columnCount = 0;
        for (std::string& row : rows)
            for (char& column : row) column = " 0001"[random() % 5], columnCount += column != ' ';
        const auto counts = Build(rows);
        ASSERT_EQ(counts.size(), columnCount);
        for (const auto& [column, count] : counts) ASSERT_EQ(count, 1);
    }
}

TEST_F(SceneGrids, OffZoneMeshIsClosed)
{
    EXPECT_FALSE(BuildChallengeOffZone(*Game, *Map, nullptr));
    // A box of 2 x 1 x 2 cells. Its corners are given in steps, of which a cell has 3 x 1 x 3. Both corners belong to
    // the box.
    Map->OutOfZoneVolume.Boxes = { { { 3, 4, 3 }, { 8, 4, 8 } } };
    const auto mesh = BuildChallengeOffZone(*Game, *Map, nullptr);
    ASSERT_TRUE(mesh);
    EXPECT_EQ(mesh->Vertices.size(), 96u * 4);
    // The mesh is closed if its triangles pass each edge as often in one direction as in the other.
    using Point = std::array<long, 3>;
    const auto at = [&](u32 vertex) { // returns the place of a vertex: x and z in steps of 32/3 m, y in metres
        const GmVec3& point = mesh->Vertices[vertex];
        return Point{ std::lround(point.x * 3 / 32), std::lround(point.y), std::lround(point.z * 3 / 32) };
    };
    std::map<std::pair<Point, Point>, int> balance;
    for (const GmSurfMesh::STriangle& triangle : mesh->Triangles)
        for (u32 i = 0; i < 3; ++i) {
            const Point from = at(triangle.Vertices[i]), to = at(triangle.Vertices[(i + 1) % 3]);
            ++balance[{ from, to }], --balance[{ to, from }];
        }
    for (const auto& [edge, count] : balance) ASSERT_EQ(count, 0);

    // No mesh is built if a stranger has divided the map too finely, because that could take gigabytes, or minutes.
    const struct {
        GmNat3 Steps;
        u32 BoxCount;
    } strange[] = { { { 100000, 100000, 100000 }, 1 }, { { 13, 13, 13 }, 52 }, { { 8000, 1, 1 }, 5000 } };
    for (const auto& [steps, boxCount] : strange) {
        const CLogCapture log;
        Map->OutOfZoneVolume.Steps = steps;
        Map->OutOfZoneVolume.Boxes.clear();
        for (u32 i = 0; i < boxCount; ++i)
            Map->OutOfZoneVolume.Boxes.push_back({ { 2 * i, 0, 0 }, { 2 * i, 207, 103 } });
        EXPECT_FALSE(BuildChallengeOffZone(*Game, *Map, nullptr));
        EXPECT_EQ(std::ranges::count(log.Text, '\n'), 1);
    }
}

TEST_F(SceneGrids, ZoneWithAWaterTypeHasWater)
{
    CGameCtnCollection& collection = *Map->Collection;
    collection.IsWaterOutsidePlayField = false;
    collection.WaterTop = -1;
    Map->Grid->GetZoneAt({ 0, 0, 0 })->WaterType = EZoneWaterType::Shallow;
    BuildWaterGrid(*Map, *Game);
    const CHmsCollZone& zone = *Game->GetMgrCollision();
    EXPECT_TRUE(zone.HasWaterAt({ 40, 0, 40 }));
    EXPECT_FALSE(zone.HasWaterAt({ -40, 0, 40 }));
    EXPECT_EQ(zone.WaterTop, Map->Grid->GetGroundOffset() + 2 * 8 - 1);
    collection.IsWaterMultiHeight = true;
    BuildWaterGrid(*Map, *Game);
    EXPECT_FALSE(zone.HasWaterAt({ 40, 0, 40 }));
}
