#pragma once

#include "hms/physics/dyna_zone.h"
#include "hms/placed_list.h"
#include "scene/vehicles/visuals/vehicle_rig.h"

class CHmsMgrVisDyna;

// Settings for the loose parts of all vehicles in a scene.
struct SVehiclePartSettings {
    float CarPushCoef = 1.5f; // how strongly a car pushes a part that came off
    float FrictionLinear = 1, FrictionAngular = 0.2f;
    float RandLinearVel = 2, RandAngularVel = 0.3f;
};

// The doors, the hood and the trunk of a vehicle. Damage loosens them, they swing on their hinges, and come off at
// speed. Then each is a body of its own.
class CVehicleParts {
public:
    CVehicleParts(const CPlugVehicleVisModel& model, const SVehiclePartSettings& settings)
        : m_ModelBody(model.InstanceQuality), m_Settings(settings)
    {
    }

    void Loosen(SVehicleVisState* state);
    // The zones move the parts that come off. Without zones, these parts stay where they are.
    void Simulate(const SHmsDynaItem& car, const CVehicleRig* rig, CHmsCollZone* collZone, CHmsDynaZone* dynaZone,
                  float dt, SVehicleVisState* state);
    void RemoveBodies(CHmsCollZone* collZone, CHmsDynaZone* dynaZone); // pass null for a zone that is gone
    void UpdateInstances(const SVehicleVisState& state, const CHmsItem& vehicle, CHmsMgrVisDyna& visDyna);
    void RemoveInstances(CHmsMgrVisDyna& visDyna)
    {
        for (u32 part = 0; part < kVehiclePartCount; ++part) RemoveInstance(part, visDyna);
    }

private:
    struct SPart {
        float AngularSpeed = 0;
        // how long the car can still drive fast, in ms, until the part breaks off its hinge
        s32 HingeTimeLeftAtSpeed = 0;
        SHmsDynaItem* Body = nullptr;
        SHmsCollItem *Ground = nullptr, *Bumper = nullptr;
        // The car that lost the part. This car cannot push the part before both have been apart.
        const SHmsDynaItem* Car = nullptr;
        bool TouchesCar = false, HasBeenApart = false;
        u32 Instance = kNoPlace;
    };

    void Swing(u32 part, const SHmsDynaItem& car, float dt, SVehicleVisState* state);
    void Detach(u32 part, const SHmsDynaItem& car, CHmsCollZone* collZone, CHmsDynaZone* dynaZone,
                const SVehicleVisState& state);
    void RemoveInstance(u32 part, CHmsMgrVisDyna& visDyna);
    void OnBumped(const SHmsCollContactInfo& contact, SPart& part) const;

    const SPlugVehicleVisQuality& m_ModelBody;
    const SVehiclePartSettings& m_Settings;
    std::array<SPart, kVehiclePartCount> m_Parts;
};
