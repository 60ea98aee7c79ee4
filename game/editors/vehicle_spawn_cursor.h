#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"

// The cursor that shows in an editor's scene where a vehicle is to start, or where an item is to stand. The cursor
// looks like the vehicle, with the mark CGameResources::EditorSpawnHelper, or like the item.
class CGameCtnVehicleSpawnCursor : public CMwNod {
    MW_CLASS(CGameCtnVehicleSpawnCursor, CMwNod)

    ~CGameCtnVehicleSpawnCursor() override;
    // Makes the vehicle of the map, and the mark. If one of them does not exist, it is not shown.
    void Init(CGameScene& scene, CGameCtnApp& app, const CGameCtnChallenge& map);
    void Release(CGameCtnApp& app); // removes the vehicle, the mark and the item from the scene, and lets go of them

    // Turns the cursor to the direction `dir`, and from there counterclockwise by `fineStep` steps of 15 degrees. The
    // cursor then stands at `Location`, and no longer at `LocationOverride`.
    void SetOrientation(u32 dir, u32 fineStep);
    u32 GetDirection() const; // the nearest of the four directions
    void SetObjectModel(CGameCtnObjectInfo* item);
    const CSceneMobil* GetItemMobil() const;
    const GmIso4& GetLocation() const { return UsesLocationOverride ? LocationOverride : Location; }

    // To be called after changes of the members below: first UpdateVisibility, then UpdateLocation.
    void UpdateVisibility();
    void UpdateLocation(const GmIso4* itemOffset = nullptr);

    GmIso4 Location, LocationOverride;
    bool UsesLocationOverride = false;
    bool IsShown = false;
    bool ShowsVehicle = true; // false: the cursor shows the item

private:
    void Show(CSceneMobil* mobil, bool isShown) const;

    CMwNodRef<CSceneMobil> VehicleMobil, HelperMobil, ObjectMobil;
    CMwNodLink<CGameScene> m_Scene;
};
