/*
 * Checks how cars share looks through the cache and when a look goes away. Three cars are dressed
 * and their handles compared, then looks are taken off or swapped, with a call of `RemoveUnused`
 * before each later count.
 */
#include "game/scene/stage/vis_models.h"

#include "game/map/object_info.h"
#include "game/scene/mobil_skin_desc.h"
#include "game/scene/vis_model_cache.h"
#include "hms/config.h"
#include "hms/item.h"
#include "hms/item_shadow.h"
#include "importer/importer.h"
#include "plug/skin/game_skin.h"
#include "plug/vehicle/vehicle_vis_model.h"
#include "scene/vehicles/vehicle_car.h"
#include "system/packs/pack_desc.h"
#include "tests/recording_viewport.h"

#include <gtest/gtest.h>

TEST(VisModels, CarsThatLookAlikeShareTheirModel)
{
    const auto engines = StartEngines();
    CGameSkinnedVisModelCache cache;
    const CMwNodRef<CGameCtnObjectInfo> owner = new CGameCtnObjectInfo;
    owner->VisModel = new CPlugVehicleVisModel;
    owner->Skin = new CPlugGameSkin;
    const CMwNodRef<CSystemPackDesc> red(new CSystemPackDesc({ 1 }, u"Red.zip", nullptr, nullptr));
    const CMwNodRef<CSystemPackDesc> stripes(new CSystemPackDesc({ 2 }, u"Stripes.zip", nullptr, nullptr));
    const SGameMobilSkinDesc desc = { .SkinPacks = { red, stripes }, .DetailLevel = 1 };
    SGameMobilSkinDesc reversed = desc;
    // The same skins in the other order make a different look. The first two cars wear `desc` and
    // the third one `reversed`, hence two looks for three cars.
    std::swap(reversed.SkinPacks[0], reversed.SkinPacks[1]);

    CRecordingViewport viewport;
    viewport.SetConfig(new CHmsConfig);
    viewport.Config->SetShadowGroupCount(1);
    const CMwNodRef<CSceneVehicleCar> cars[] = { new CSceneVehicleCar, new CSceneVehicleCar, new CSceneVehicleCar };
    for (const auto& car : cars)
        ASSERT_TRUE(AttachVisModel(cache, *owner, car == cars[2] ? reversed : desc, *car, &viewport));
    EXPECT_EQ(cars[0]->VehicleVisModelhandle.Get(), cars[1]->VehicleVisModelhandle.Get());
    EXPECT_NE(cars[0]->VehicleVisModelhandle.Get(), cars[2]->VehicleVisModelhandle.Get());
    EXPECT_EQ(cache.GetCount(), 2u);
    const CHmsItemShadow& shadow = *cars[0]->Item->ItemShadow;
    EXPECT_EQ(shadow.GroupOverride->TexelCountX, 256u);
    EXPECT_EQ(GmVec3({ shadow.FallOffStart, shadow.FallOffEnd, shadow.VolumeMaxZ }), GmVec3({ 50, 60, 30 }));

    // The second release must change nothing. If it counted, it would take away the use of the
    // second car, which shares this look, and the count below would be 0 instead of 1.
    for (int twice = 0; twice < 2; ++twice) ReleaseSceneObjectVisModel(cache, *cars[0]);
    ReleaseSceneObjectVisModel(cache, *cars[2]);
    cache.RemoveUnused();
    EXPECT_EQ(cache.GetCount(), 1u) << "the second car still wears it";
    // The look for `reversed` was removed above, so it has to be made again. The car gives up its
    // former look in the swap, which leaves one look after `RemoveUnused`. The viewport may be
    // null here.
    EXPECT_TRUE(AttachVisModel(cache, *owner, reversed, *cars[1], nullptr));
    cache.RemoveUnused();
    EXPECT_EQ(cache.GetCount(), 1u);
    ReleaseSceneObjectVisModel(cache, *cars[1]);
    cache.RemoveUnused();
    EXPECT_EQ(cache.GetCount(), 0u);
}
