/*
 * Keeps up to three mobils in step with one location: the vehicle, its mark and an item. Init
 * makes the first two and SetObjectModel the third, but none is in the scene until
 * UpdateVisibility puts it there. UpdateLocation then moves them to GetLocation, which is either
 * Location or the override. Release undoes Init and must get the app whose factory made the
 * vehicle.
 */
#include "game/editors/vehicle_spawn_cursor.h"

#include "game/application/ctn_app.h"
#include "game/map/cells.h"
#include "game/map/document/challenge.h"
#include "game/map/object_info.h"
#include "game/mobils/skinned_mobils.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/item_look.h"
#include "hms/item.h"
#include "hms/item_shadow.h"
#include "plug/geometry/tree.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnVehicleSpawnCursor) = {
    .ClassId = 0x03155000,
    .Factory = MwNew<CGameCtnVehicleSpawnCursor>,
    .Members = {
        NODE(VehicleMobil, CSceneMobil),
        NODE(HelperMobil, CSceneMobil),
        NODE(ObjectMobil, CSceneMobil),
    },
};
// clang-format on

static void RemoveFromScene(CSceneMobil* mobil)
{
    // Callers may pass null or a mobil that is in no scene.
    if (mobil && mobil->Scene) mobil->RemoveFromScene();
}

// Sets up an item that the pointer ignores, and that casts no shadow.
static void SetUpItem(CHmsItem& item)
{
    item.SetSolidNotPickable();
    item.SetReflected(true);
    item.SetShadowTexCast(0, true);
    item.SetCastShadowGroups(1);
}

static void SetUpHelper(CSceneMobil* mobil)
{
    if (!mobil) return;
    SetUpItem(*mobil->Item);
    mobil->Item->SetRecvShadowGroups(2);
    if (mobil->GetTree()) mobil->GetTree()->UpdateBBox();
    mobil->SetIsVisible(true);
}

CGameCtnVehicleSpawnCursor::~CGameCtnVehicleSpawnCursor()
{
    // This only clears the scene; the vehicle is unregistered from the factory in Release.
    for (const auto* mobil : { &VehicleMobil, &HelperMobil, &ObjectMobil }) RemoveFromScene(mobil->Get());
}

void CGameCtnVehicleSpawnCursor::Init(CGameScene& scene, CGameCtnApp& app, const CGameCtnChallenge& map)
{
    m_Scene = &scene;
    Location = LocationOverride = {};
    // The cursor begins hidden, so nothing appears before the owner sets IsShown and calls
    // UpdateVisibility.
    UsesLocationOverride = IsShown = false;
    ShowsVehicle = true;
    VehicleMobil = app.MobilFactory->CreateVehicleFromMobilDesc({ .Identifier = map.GetEffectiveVehicle() }, scene);
    if (VehicleMobil) {
        SetUpItem(*VehicleMobil->Item);
        // A shadow that the vehicle already has is kept, and only its fall-off is changed.
        if (!VehicleMobil->Item->ItemShadow) VehicleMobil->Item->ItemShadow = new CHmsItemShadow;
        VehicleMobil->Item->ItemShadow->FallOffStart = 500;
        VehicleMobil->Item->ItemShadow->FallOffEnd = 550;
    }
    CSceneMobil* const helper = app.Resources ? app.Resources->EditorSpawnHelper.Get() : nullptr;
    // The cursor takes a duplicate, as the helper itself belongs to the resources.
    HelperMobil = helper ? helper->Duplicate() : nullptr;
    SetUpHelper(HelperMobil.Get());
    if (HelperMobil && HelperMobil->GetTree()) {
        GmIso4 scale;
        // The mark grows with the squares of the map: a square size of 32 would give a factor of
        // 8.
        scale.RotL1C1 = scale.RotL2C2 = scale.RotL3C3 = g_CellGeometry.SquareSize / 4;
        HelperMobil->GetTree()->SetLocation(scale);
    }
}

void CGameCtnVehicleSpawnCursor::Release(CGameCtnApp& app)
{
    for (auto* mobil : { &VehicleMobil, &HelperMobil, &ObjectMobil }) RemoveFromScene(mobil->Get());
    // This needs the reference to the vehicle, so it must come before the references are cleared.
    if (VehicleMobil) app.MobilFactory->UnregisterSkinnedMobil(*VehicleMobil);
    VehicleMobil = HelperMobil = ObjectMobil = {};
    m_Scene = nullptr;
}

void CGameCtnVehicleSpawnCursor::SetOrientation(u32 dir, u32 fineStep)
{
    // The remainder keeps the direction in 0 to 3, so callers may count past the end: 5 acts as 1.
    Location.SetRotY15DegSteps(SGameCtnAngleSteps{ dir % 4, fineStep }.AngleStepIndex());
    UsesLocationOverride = false;
}

// Reads Location even while the override is in use.
u32 CGameCtnVehicleSpawnCursor::GetDirection() const { return DirectionOfRotation(GmQuat().SetFromMat3(Location)); }

const CSceneMobil* CGameCtnVehicleSpawnCursor::GetItemMobil() const { return ObjectMobil.Get(); }

void CGameCtnVehicleSpawnCursor::SetObjectModel(CGameCtnObjectInfo* item)
{
    // The former item must leave the scene while it can still be reached. The new one enters it
    // with the next UpdateVisibility; null leaves the cursor without an item.
    RemoveFromScene(ObjectMobil.Get());
    ObjectMobil = item ? BuildObjectInfoMobil(*item) : nullptr;
    SetUpHelper(ObjectMobil.Get());
}

void CGameCtnVehicleSpawnCursor::Show(CSceneMobil* mobil, bool isShown) const
{
    CScene3d* const scene = m_Scene ? m_Scene->GetScene() : nullptr;
    // A mobil that is already in the wanted state is left alone, so it is never added twice.
    if (!mobil || !scene || isShown == bool(mobil->Scene)) return;
    // The mobil is added without the item's offset, which only UpdateLocation applies. Hence
    // UpdateLocation has to follow.
    isShown ? scene->AddObject(*mobil, { GetLocation() }) : mobil->RemoveFromScene();
}

void CGameCtnVehicleSpawnCursor::UpdateVisibility()
{
    Show(VehicleMobil.Get(), IsShown && ShowsVehicle);
    Show(HelperMobil.Get(), IsShown && ShowsVehicle);
    // The item takes the place of the vehicle and its mark; they are never shown together.
    Show(ObjectMobil.Get(), IsShown && !ShowsVehicle);
}

void CGameCtnVehicleSpawnCursor::UpdateLocation(const GmIso4* itemOffset)
{
    // Hidden mobils are not moved, but Show adds them at the current location later.
    if (!IsShown) return;
    for (const auto* mobil : { &VehicleMobil, &HelperMobil })
        if (*mobil) (*mobil)->SetLocation(GetLocation());
    if (ObjectMobil)
        ObjectMobil->SetLocation(itemOffset ? GmIso4().SetMult(*itemOffset, GetLocation()) : GetLocation());
}
