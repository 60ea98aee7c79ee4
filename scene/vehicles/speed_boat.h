#pragma once

#include "hms/physics/coll_item.h"
#include "scene/vehicles/speed_boat_tuning.h"
#include "scene/vehicles/vehicle.h"

class CSceneToySea;

// A boat that floats on the scene's sea. It drives and steers only while its hull is partly in the water.
class CSceneVehicleSpeedBoat : public CSceneVehicle {
    MW_CLASS(CSceneVehicleSpeedBoat, CSceneVehicle)

    ~CSceneVehicleSpeedBoat() override { SetCallbacks(false); }

    void OnAddedToScene() override;
    void OnRemovedFromScene() override;
    void ResetState(bool) override {} // does nothing: the boat keeps its gas and steering
    float GetFrontSpeedKmh() const override;

    // CollItem and Body are to be set before the boat enters a scene. Their owner must keep both until the boat leaves
    // the scene.
    SHmsCollItem* CollItem = nullptr;
    SHmsDynaItem* Body = nullptr;

private:
    struct SWater;
    void SetCallbacks(bool areSet);
    const CSceneVehicleSpeedBoatTuning* GetTuning() const;
    SWater FindWater(const CSceneVehicleSpeedBoatTuning& tuning) const;
    void OnBodyStep();
    void OnBodyContact(SHmsCollContactInfo& contact);
    void DragTurns(const GmVec3& linear, const CSceneVehicleSpeedBoatTuning& tuning, float pitchFactor = 1);
    void ApplyUnderWaterForces(const SWater& water, const CSceneVehicleSpeedBoatTuning& tuning);
    void ApplyFloatingForces(const SWater& water, const CSceneVehicleSpeedBoatTuning& tuning);
    void Drive(const SWater& water, const CSceneVehicleSpeedBoatTuning& tuning);

    // Contacts since the last step.
    bool m_IsHit = false, IsContact = false; // `m_IsHit` is not set by contacts with water
    float m_ContactStrength = 0;
};
