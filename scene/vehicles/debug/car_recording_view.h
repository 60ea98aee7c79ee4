#pragma once

#include "scene/helpers/helper_drawer.h"
#include "scene/vehicles/physics/vehicle_car_phy.h"

// What tools show of a car's physics.
struct SCarViewSettings {
    static constexpr u32 kAllContacts = 0xFFFFFFFF;

    SCarViewSettings()
    {
        Forces.fill(true);
        Forces[u32(ECarForce::Absorber)] = false;
    }

    float HelpersHalfWidth = 3; // half the width of the lines
    float ForceDisplayScale = 1, ImpulseDisplayScale = 1;
    bool Draw2dCurves = true, DrawInputs = true;

    // What is shown of the car's state in the chosen step.
    bool DrawBeforeCollisionStates = true, DrawAfterCollisionStates = false;
    bool DrawSurfaceBody = false, DrawSurfaceWheels = false;
    bool DrawDampers = false, DrawVehicleVel = true, DrawVehicleAngularVel = false;
    bool DrawAvgGroundNormal = false, DrawCenterOfMass = false;
    bool DrawWheelCenters = false, DrawWheelRefs = false;
    bool DrawNormalEnv = false, DrawVehicleRef = false;

    // Which of the recorded forces, impulses and contacts are drawn.
    bool DrawForces3d = true, DrawImpulses = false;
    std::array<bool, 27> Forces; // one for each ECarForce
    bool DrawContacts = false, DrawFilteredContacts = true;
    bool DrawReplacements = false, DrawFilteredReplacements = true;
    // Which contact of the drawn step is drawn, counted from 0. kAllContacts: all of them.
    u32 DrawOnlyContact = kAllContacts;
};

// Draws what was recorded of a car into its scene.
class CCarRecordingView {
public:
    CCarRecordingView(const SCarViewSettings& settings, const CSceneVehicleCarPhy& car, const SSceneHelperDrawSet& set)
        : m_Settings(settings), m_Car(car), m_Set(set)
    {
    }

    // Draws two recorded states of the car, if the settings ask for them: the one before the collisions of step
    // `stepBeforeCollision`, and the one after the collisions of step `stepAfterCollision`.
    void DrawStates(const SCarDebugData& data, u32 stepBeforeCollision, u32 stepAfterCollision) const;
    // Draws the forces, impulses and contacts of step `stepNumber`, if the settings ask for them. If `stepNumber` is 0,
    // draws those of all steps.
    void DrawForcesAndContacts(const SCarDebugData& data, u32 stepNumber) const;

private:
    void DrawState(const SCarDebugStepState& state, const GmVec4& color) const;
    void DrawWheelAndSurroundingShapes(const SCarDebugStepState& state, GmVec4 color) const;
    void DrawDampers(const SCarDebugStepState& state) const;
    void DrawNormalEnv(const SCarDebugStepState& state, const GmVec3& center) const;
    template <class Ring> void DrawContacts(const Ring& ring, u32 stepNumber, bool hasNormals, bool hasPushes) const;
    void AddArrow(const GmVec3& from, const GmVec3& way, const GmVec4& color) const;
    void AddPoint(const GmVec3& place, const GmVec4& color) const;

    const SCarViewSettings& m_Settings;
    const CSceneVehicleCarPhy& m_Car;
    const SSceneHelperDrawSet& m_Set;
};
