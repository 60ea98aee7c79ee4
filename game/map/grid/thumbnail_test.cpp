/*
 * Checks where the thumbnail camera stands, first for an empty map and then close to a single
 * tower.
 */
#include "core/log.h"
#include "tests/map_environment.h"
#include "tests/nearly.h"

TEST(MapThumbnail, LooksDownOnTheMap)
{
    const CLogCapture quiet;
    const SMapEnvironment environment;
    environment.SetSize({ 48, 40, 48 });
    const CMwNodRef<CGameCtnChallenge> map = environment.NewMap();
    map->InitChallenge({}, false);
    const SGameCtnThumbnailCamera& camera = map->ThumbnailCamera;
    // The middle of the map is at 48 * 32 / 2 = 768. The distance is 40 * 8 * 0.8 = 256, so the
    // camera stands 128 back, at 640.
    EXPECT_NEAR(Distance(camera.Position, { 640, 181.019f, 640 }), 0, 1e-3f);
    EXPECT_FLOAT_EQ(camera.Pitch, 0.7853982f);
    EXPECT_FLOAT_EQ(camera.Yaw, 0.7853982f);
    EXPECT_TRUE(map->Grid->IsDefaultThumbnailCamera(camera));
    EXPECT_EQ(map->Grid->GetThumbnailCameraOnBlocks().Position, camera.Position) << "there are none";

    // The middle of the tower is at the border of two cells, and of two levels.
    map->Grid->CreateBlock(*environment.Tower, { .Coord = { 0, 4, 0 } });
    const SGameCtnThumbnailCamera close = map->Grid->GetThumbnailCameraOnBlocks();
    // The same offsets, now from the tower's middle at (32, 32, 16).
    EXPECT_NEAR(Distance(close.Position, { 32 - 128, 32 + 181.019f, 16 - 128 }), 0, 1e-3f);
    EXPECT_FALSE(map->Grid->IsDefaultThumbnailCamera(close));
}
