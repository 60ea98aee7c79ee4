#pragma once

#include "hms/physics/coll_zone.h"
#include "hms/physics/dyna_item.h"
#include "plug/physics/gm_surf_compound.h"
#include "plug/vehicle/vehicle_car_phy_tuning.h"
#include "plug/vehicle/vehicle_phy_model.h"
#include "scene/vehicles/physics/car_debug_data.h"

#include <algorithm>

struct SVehicleInputs {
    float Gas = 0, Brake = 0, Steer = 0; // Steer is from -1 to 1
};

// What the physics of a car tells the code that shows the car.
class CVehiclePhyWatcher {
public:
    // `wheel` is the index of the wheel that was hit, or -1 for the body
    virtual void OnContact(const SHmsCollContactInfo& contact, s32 wheel) = 0;
    virtual void OnWaterBounce(const GmVec3& worldVelocity) = 0;
    virtual void OnTurbo() = 0;
    virtual void OnPhyGone() = 0;

protected:
    ~CVehiclePhyWatcher() = default;
};

// Vectors are in the car's own space unless they are called world.
struct SCarPhyWheel {
    const SPlugVehicleWheel* ModelWheel = nullptr;
    GmIso4 Location;
    float DamperLength = 0, DamperSpeed = 0;
    float DamperPush = 0; // the farthest that a contact has pushed the wheel into its damper since the last sub-step
    float DamperForce = 0;

    // The contacts of this sub-step.
    bool HasContact = false; // the tread touches something; in model "07", only the ground counts
    GmVec3 ContactPos, ContactNormalSum;
    // What the wheel touched last.
    u8 SurfaceMaterial = 0;
    GmVec3 SurfaceAxis;                          // the up axis of the touched object, in the car's own space
    const SHmsCollItem* SurfaceObject = nullptr; // this pointer is only compared with others, never read through
    // When the wheel last touched the ground, and anything at all, in ns. Only model "07" sets these times.
    s64 ContactTime = -1, AnyContactTime = -1;

    float AngularSpeed = 0, RotationAngle = 0;
    float SteerAngle = 0, ForwardSpeed = 0;
    bool IsSlipping = false;
    float Slipping = 0;
    bool IsDriving = false;
    float LateralForce = 0, BrakeForce = 0;
    GmVec3 WorldForward, WorldLateral, PointVelocity;

    void Roll(float dt); // turns the wheel by its angular speed
};

enum class ECarTurbo : u32 { None, Yellow, Red, Roulette };
enum class ECarBurnout : u32 { None, Burnout, Donut, AfterBurnout };
template <> inline constexpr SMwEnum EnumOf<ECarBurnout> = { "", { "None", "Burnout", "Donut", "AfterBurnout" } };

// How the ground changes the driving: one material, or the mean of those under the wheels.
struct SCarGround {
    float Speed = 1, AccelerationCoef = 1, BrakeCoef = 1, Grip = 1;
};

// The state that a reset clears. Times are those of the simulation, and -1 means never. MoveTimes shows which are in
// nanoseconds, and which in milliseconds.
struct SCarPhyState {
    enum ERpmMode : u32 { kTakeOff, kTakeOffFinished, kDeclutched, kDriving, kTakeOffRear, kBurnoutRpm };

    // Moves the times along when the clock changes, so that the time since each of them stays the same. StartTime stays
    // as it is.
    void MoveTimes(s64 ns);

    s64 StepEnd = -1; // the end of the latest sub-step, in ns

    SVehicleInputs PrevInputs;
    std::array<SCarPhyWheel, 4> Wheels;
    float CurSteer = 0; // -1 to 1
    // When the first period of TurboRouletteLevel begins, in ms. Unlike in the other times, -1 does not mean never
    // here, but 1 ms before 0.
    s64 StartTime = -1;
    bool HadContactThisStep = false, BodyContact = false, SideContact = false;
    bool IsInWater = false;
    bool NoEngine = false;
    bool AnySlipping = false;

    // LastGroundTime: when a wheel last touched the ground. LastSideContactTime: when a wheel last touched something at
    // the side of the car. AirTiltStart: when the driver first braked in the air, to tilt the car.
    // StoredAngularVelocity: the turning that the car keeps in the air. Model "07" uses StoredAngularVelocity, but not
    // the three times.
    s64 LastGroundTime = -1, LastSideContactTime = -1, AirTiltStart = -1;
    GmVec3 StoredAngularVelocity;
    bool AirTiltStarted = false, AirTiltStopped = false;

    ECarTurbo TurboKind = ECarTurbo::None;
    float TurboProgress = 0, TurboAccel = 0, TurboConstant = 0;
    s64 TurboStart = -1, TurboAccelEnd = -1, TurboConstantEnd = -1;
    const SHmsCollItem* TurboRouletteSurface = nullptr;
    float RouletteLevel = 0;

    float CurRPM = 0;
    s32 CurGear = 1; // 0 is reverse
    float WantsReverseGearSmoothed = -1;
    float RpmSlipFactor = 1;
    float DeclutchTimer = 0, GearChangeLock = 0; // in seconds
    ERpmMode RpmUpdtMode = kDriving;
    float RpmRate = 0, TargetRpm = 0;
    bool WantsReverse = false;

    // State of the gameplay models "04" to "06".
    s64 LastSlipTime = -1, SlipStartTime = -1, SlipDuration = 0, LastSteerInputTime = -1;
    bool SteerInputWhileSlipping = false;
    u32 DriftState = 0;
    float DriftAngle = 0, DriftStartSide = 0;
    ECarBurnout BurnoutMode = ECarBurnout::None;
    s64 BurnoutStartTime = -1, AfterBurnoutStartTime = -1;
    bool ForcedSkid = false;
    float DonutDirection = 0, DonutDistance = 0, DonutRadius = 0;
    GmVec3 DonutNormal, DonutPivot; // in world space
    GmVec3 InertiaForce;

    // State that only the gameplay model "07" uses.
    SCarGround GroundMaterialCoefs;
    GmVec3 GroundRight{ 1, 0, 0 }, GroundNormal{ 0, 1, 0 }, GroundForward{ 0, 0, 1 }; // in world space
    s64 LastGroundContactTime = -1, Last3WheelsContactTime = -1;
    bool GroundContact = false, ThreeWheelsContact = false;
    s64 DriftBackCoefDisabledUntil = -1, AntiWallHitUntil = -1, LastMovingTime = 0;
    float Adherence = 0;
    float SmoothGas = 0, SmoothBrake = 0, SteerAngle = 0;
    bool CeilingContact = false;
    GmVec3 CeilingNormalSum;
    GmVec3 PendingForce, PendingForcePoint; // the next step applies and clears them
    bool IsDrifting = false;
    s32 DriftDirection = 0;
    float SlippingBackCoef = 1;
};

// The driving of one car: adds the car's forces to a rigid body in each sub-step, and answers the body's contacts. The
// tuning names the gameplay model that does this.
class CSceneVehicleCarPhy : public SCarPhyState {
public:
    // The model has to have a car's tuning.
    CSceneVehicleCarPhy(CPlugVehiclePhyModel& model, const SVehicleInputs& inputs, void* car);
    CSceneVehicleCarPhy(const CSceneVehicleCarPhy&) = delete;

    void Reset();
    void OnBodyStep(s64 timeNs, float dt, u32 stepTimeMs);
    void OnContact(s64 timeNs, SHmsCollContactInfo& contact);
    // Notes a contact, and tells Vis about it. To be called for all gameplay models.
    void NoteContact(const SHmsCollContactInfo& contact, const SCarPhyWheel* wheel);

    std::span<SCarPhyWheel> GetWheels() { return { Wheels.data(), WheelCount }; }
    static bool IsDeepInWater(const CHmsCollZone& zone, const GmBoxAligned& box);
    bool HasAnyWheelContact() const;
    // Returns the ground that the wheel touched last. All values are 1 if PhyModel has no materials.
    SCarGround GetGroundUnder(const SCarPhyWheel& wheel) const;
    std::optional<SCarGround> GetAverageGround(); // the mean below the wheels; empty if no wheel touches the ground
    s32 IndexOf(const SCarPhyWheel* wheel) const { return wheel ? s32(wheel - Wheels.data()) : -1; }
    bool IsWheelDriving(const SCarPhyWheel& wheel) const { return PhyModel->IsWheelDriving(u32(IndexOf(&wheel))); }
    float GetNormedDamperLength(const SCarPhyWheel& wheel) const;
    // Moves a wheel to `offsetY` above its modelled place, together with its collision shape.
    void PlaceWheel(SCarPhyWheel& wheel, float offsetY);
    GmVec3 GetUp() const { return Body->Location.GetAxisY(); } // in world space
    GmVec3 ToWorld(GmVec3 v) const { return v.MultMat3(Body->Location); }
    GmVec3 PointToWorld(GmVec3 p) const { return p.MultIso4(Body->Location); }
    GmVec3 ToLocal(GmVec3 v) const { return v.MultMat3Transposed(Body->Location); }

    // Vectors are in the car's own space. A force acts on the centre of mass, unless a point is given.
    void AddForce(const GmVec3& force, ECarForce kind);
    void AddTorque(const GmVec3& torque, ECarForce kind);
    void AddForceAtPoint(const GmVec3& force, const GmVec3& point, ECarForce kind);
    void AddForceWithScaledTorque(const GmVec3& force, const GmVec3& point, float torqueScale, ECarForce kind);
    void AddTorqueOfForce(const GmVec3& force, const GmVec3& arm, ECarForce kind);
    void ApplyImpulse(const GmVec3& impulse, const GmVec3& point, u32 kind);
    void ApplyLinearImpulse(const GmVec3& impulse, u32 kind);

    // Functions that write records into DebugData, or do nothing if DebugData is null.
    void RecordForce(const GmVec3& force, const GmVec3& point, ECarForce kind)
    {
        if (DebugData) DebugData->Forces.Add() = { DebugData->FrameCount, ToWorld(force), PointToWorld(point), kind };
    }
    void RecordImpulse(const GmVec3& worldImpulse, const GmVec3& worldPoint, u32 kind);
    void RecordContact(const SHmsCollContactInfo& contact, const SCarPhyWheel* wheel, bool isFiltered);
    void RecordStepState();

    // Functions that several gameplay models share.
    void UpdateTurbo(s64 timeMs, float speedKmh);
    void UpdateWater(const GmVec3& localGravity);
    void UpdateDamperModel04(SCarPhyWheel& wheel, float dt);
    // To be called in the air, where the car keeps turning about its y axis at the stored rate,
    // StoredAngularVelocity.y. The stored rate stays while the driver steers into this turn and `presentRate` is at
    // most AirControlMaxAngularSpeedY. Otherwise, `presentRate` replaces it. Returns true if the caller is to triple
    // the friction, because the driver steers against the turn, or into a turn that is too fast.
    bool StoreTurnRate(float presentRate);
    void ProcessWheelContact(SCarPhyWheel& wheel, SHmsCollContactInfo& contact);

    const CMwNodRef<CPlugVehiclePhyModel> PhyModel;
    const CMwNodRef<CPlugVehicleCarPhyTuning> Tuning;
    SHmsDynaParams MassProps;
    SHmsDynaItem* Body = nullptr;
    SHmsCollItem* CollItem = nullptr;
    const CHmsCollZone* CollZone = nullptr;
    const SVehicleInputs* Inputs;
    // The model's collision shape, copied for this car alone, because the car's wheels move in it. May be null.
    const std::shared_ptr<GmSurfCompoundInstance> CollSurf;
    CVehiclePhyWatcher* Vis = nullptr;
    void* const Car; // the CSceneVehicleCar; null for a car of the traffic
    const u32 WheelCount;
    bool IsFrozen = true, UseRawInputs = false;
    std::unique_ptr<SCarDebugData> DebugData;
    u32 LiveIndex = 0;

    static inline u32 s_TurboRoulettePeriodMs = 1000;

private:
    SCarPhyWheel* GetWheelOf(const SHmsCollContactInfo& contact);
    void OnBodyContact(SHmsCollContactInfo& contact, SCarPhyWheel* wheel);
    void BounceBody(const SHmsCollContactInfo& contact);
    void BounceWheel(const SCarPhyWheel& wheel, const SHmsCollContactInfo& contact, bool isDamperBlocked);
    void RunModel(const struct SCarPhyStep& step);
    void EndStep();
    bool AreStepResultsValid() const; // whether the forces, RpmRate and the damper lengths are valid numbers
    void ResetState();
    const SCarPhyWheel* FindWheelOnSurface(ESurfaceId surface) const;
    void TouchTurboPad(const SCarPhyWheel& wheel, ECarTurbo kind, s64 timeMs, float speedKmh);
    bool BounceOffWater(const GmBoxAligned& box);

    bool m_HasReportedBadForces = false;
};
