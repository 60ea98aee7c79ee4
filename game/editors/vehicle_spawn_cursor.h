#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"

// Shows in an editor's scene where a vehicle is to start, with a mark beside it, or where an item is to stand.
class CGameCtnVehicleSpawnCursor : public CMwNod {
    MW_CLASS(CGameCtnVehicleSpawnCursor, CMwNod)

    ~CGameCtnVehicleSpawnCursor() override;
    // With the map's vehicle. What is not there is not shown.
    void Init(CGameScene& scene, CGameCtnApp& app, const CGameCtnChallenge& map);
    void Release(CGameCtnApp& app); // and out of the scene

    void SetOrientation(u32 dir, u32 fineStep); // of 15 degrees; ends the use of the other location
    u32 GetDirection() const;                   // the nearest
    void SetObjectModel(CGameCtnObjectInfo* item);
    const CSceneMobil* GetItemMobil() const;
    const GmIso4& GetLocation() const { return UsesOtherLocation ? OtherLocation : Location; }

    // After changes of what is below.
    void UpdateVisibility();
    void UpdateLocation(const GmIso4* itemOffset = nullptr);

    GmIso4 Location, OtherLocation;
    bool UsesOtherLocation = false;
    bool IsShown = false;
    bool ShowsVehicle = true; // else the item

private:
    void Show(CSceneMobil* mobil, bool isShown) const;

    CMwNodRef<CSceneMobil> VehicleMobil, HelperMobil, ObjectMobil;
    CMwNodLink<CGameScene> m_Scene;
};
