#pragma once

#include "core/gm/gm_real.h"
#include "hms/physics/coll_item.h"
#include "plug/vehicle/vehicle_phy_model.h"
#include "plug/vehicle/vehicle_vis_model.h"
#include "scene/vehicles/visuals/vehicle_vis_state.h"

// The impacts on a car, and the damage that they do. Also how the head of the car's pilot sways, and the vibration that
// the player feels.
class CVehicleImpacts {
public:
    enum ELevel : u32 { kNone, kSoft, kHard };

    // `model` may be null; then there is no damage.
    void AddContact(const SHmsCollContactInfo& contact, s32 wheel, const CPlugVehiclePhyModel& phyModel,
                    const CPlugVehicleVisModel* model, SVehicleVisState* state);
    void AddWaterImpact(const GmVec3& velocity); // to be called when the water has hit the car
    void EndStep(const CPlugVehicleVisModelShared* shared, u32 now, SVehicleVisState* state);
    void SwayHead(const CPlugVehicleVisModelShared& shared, const GmVec3& velocityChange, float dt);
    // Sets the vibration that the player feels.
    void UpdateControllerVibration(const CPlugVehicleMaterial* ground, SVehicleVisState* state) const;
    // Takes over the impacts of a recorded sample.
    void AddRecordedImpacts(const std::array<u8, 3>& levels, const std::array<u8, 2>& materials, u32 now);
    // Forgets the impacts so far. To be called when their sounds have begun, or if they are to have none.
    void ClearLevels() { Body = FrontWheels = RearWheels = kNone; }

    ELevel Body = kNone, FrontWheels = kNone, RearWheels = kNone;
    u8 BodyMaterial = 0, WheelMaterial = 0;
    GmVec3 Place;              // the mean place of the body's contacts, in the car's own space
    u32 LastUpdateTime = 0;    // the time of the latest step, or of the latest recorded sample with impacts
    ELevel StepLevels[3] = {}; // levels of the latest step alone: front wheels, rear wheels, body

private:
    void Damage(const SHmsCollContactInfo& contact, float normalSpeed, float slidingSpeed,
                const CPlugVehicleVisModel& model, SVehicleVisState* state);

    // how hard the body, the front wheels and the rear wheels were hit since the last step, as speeds
    float m_BodySpeed = 0, m_FrontSpeed = 0, m_RearSpeed = 0;
    GmVec3 m_PlaceSum;
    u32 m_PlaceCount = 0;
    std::array<float, 2> m_ScrapeFlags{};
    GmSpring1 m_HeadPitch, m_HeadRoll;
};
