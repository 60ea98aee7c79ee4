/*
 * Follows a character look through adding, use, release and removal, and reads the number of the
 * zone's light arrays to see whether the look is ready in the scene.
 */
#include "game/scene/vis_model_cache.h"

#include "scene/characters/mgr_char_vis.h"
#include "tests/character_model.h"
#include "tests/scenes.h"

TEST(VisModelCache, KeepsModelsUntilTheyAreUnused)
{
    const CMwNodRef<CScene3d> scene = NewScene<CScene3d>();
    scene->CreateManager(ClassIdOf<CSceneMgrCharVis>);
    CHmsZone& zone = *scene->GetDefaultZone();
    const size_t lightCount = zone.DynamicLightArrays.size();
    const CMwNodRef<CPlugCharVisModel> character = MakeCharVisModel();
    const CMwNodRef<CPlugSolid> solid = NewSolid();
    const CMwNodRef<CMwNod> owner = new CPlugSolid, other = new CPlugTree;
    {
        CGameSkinnedVisModelCache cache;
        CSceneObjectVisModelHandle* const handle = cache.Add({ owner }, *character);
        ASSERT_TRUE(handle);
        cache.AddScene(*scene);
        cache.AddScene(*scene);
        EXPECT_EQ(zone.DynamicLightArrays.size(), lightCount + 1) << "the look has its lights";
        // Quality 1 makes this a separate entry despite the same owner. It never gets a use, so
        // the first RemoveUnused drops it and leaves a count of 1.
        EXPECT_TRUE(cache.Add({ owner, {}, 1 }, *solid));
        EXPECT_FALSE(cache.Add({ other }, *other));
        EXPECT_EQ(cache.FindByKey({ owner }), handle);
        EXPECT_EQ(cache.FindByModel(*character), handle);
        EXPECT_FALSE(cache.FindByKey({ owner, {}, 0 }));

        cache.AddUse(*handle);
        cache.RemoveUnused();
        EXPECT_EQ(cache.GetCount(), 1u);
        // This reference keeps the handle alive after the cache has dropped it, so that the late
        // ReleaseUse below has a valid argument that matches no entry.
        const CMwNodRef<CSceneObjectVisModelHandle> worn = handle;
        cache.ReleaseUse(*handle);
        cache.RemoveUnused();
        cache.ReleaseUse(*worn);
        EXPECT_EQ(zone.DynamicLightArrays.size(), lightCount);
        cache.Add({ owner }, *character);
        EXPECT_EQ(zone.DynamicLightArrays.size(), lightCount + 1);
    }
    // The cache was destroyed with the look still ready, so its destructor must have released it.
    EXPECT_EQ(zone.DynamicLightArrays.size(), lightCount);
}
