#pragma once

#include "core/gm/gm.h"
#include "scene/vehicles/boats/sail.h"
#include "system/fid_nod_ref.h"

// One kind of sailing boat: its hull, how it steers and floats, its sails and its crew. Boats of the same kind share
// one CBoatParam. Speeds are in metres a second, angles in radians.
class CBoatParam : public CMwNod {
    MW_CLASS(CBoatParam, CMwNod)

    enum EBoatType : u32 { MonoCoque, Catamaran, Trimaran };
    static constexpr float kTillerAngleMax = kPi / 4;

    ~CBoatParam() override;
    void OnArchiveRead() override;
    // To be called before a boat sails. Returns false if CheckCurves does so for one of the sails.
    bool Prepare(CFastString* errorText);

    // GetBoatSpeedCoefFromHeel returns which part of its speed a boat keeps when it heels. GetTillerDeceleration
    // returns how much speed the tiller takes from the boat in a second.
    float GetBoatSpeedCoefFromHeel(float heel) const;
    float GetTillerDeceleration(float boatSpeed, float normedTiller, bool isLuffing) const;
    float GetLegacyHeelAngle(const CBoatSail& sail, float twa, float tws) const; // used by the old sail physics

    EBoatType BoatType = MonoCoque;
    float BoatWidth = 10;
    float ExtraHullHeightDelta = 0; // how much higher the floats of a trimaran are than its hull

    float DecelerationConstant = 0.51444f, DecelerationDynamic = 0;
    CMwNodRef<CFuncCurvesReal> DecelerationFromTillerCurves, DecelerationFromTillerCurvesBearAway;
    float RotationRadius = 30;
    float TillerInertia = 1; // how far the tiller turns in a second
    CCurveRef BSCoefFromHeelCurve = new CFuncKeysReal;

    bool IsNewSailPhysics = false;
    CFastBuffer<CMwNodRef<CBoatSail>> Sails;
    CMwNodRef<CMotionWindBlocker> WindShadow;

    // Sailing upwind, on its way up a wave, the boat loses this share of its speed for each radian of pitch. Sailing
    // downwind, on its way down a wave, it gains half of this share.
    float Surf = 10;
    float Floating = 500.01f;
    float WaterLineHeightDelta = 0;
    float RollCoef = 0.1f;
    float PitchSpeed = 1, PitchInertia = 1, PitchOscillation = kPi / 180, PitchOscillationSpeed = 2;
    float HeelSpeed = 1, HeelInertia = 0, HeelOscillation = kPi / 180, HeelOscillationSpeed = 2;
    float HeelMax = 1.3962634f;

    bool IsNewSeaPhysics = false; // the boat is moved by forces; most of the next members describe them
    float LateralForceFromLateralSpeedSq = 1;
    float FloatingForceFromImmersionNormed = 5, FloatingForceFromImmersionNormedSq = 0;
    float FloatingForceFullImmersionDist = 2;
    float Gravity = 5;
    float FluidFrictionY = 1, FluidFrictionFront = 0;
    float FloatingDeltaY = 0;
    float DynamicAcceleration = 0.1f;

    GmVec3 CameraInsideE{ 0, 2, 0 }, CameraInsideB{ 0, 2, -8 }, CameraInsideE_Amplifior{ 1.4f, 1, 1 };
    GmVec3 WindIndicatorDistance{ 0, 5, 5 };
    float CollisionSoundBoatSpeedDeltaThreshold = 0.9f;
    CFastBuffer<CMwNodRef<CSceneToyStem>> StemWaves;

    CMwNodRef<CBoatTeamDesc> TeamDesc;
    FidNodRef<CPlugSolid> TeamMateModelFid;
    CMwId TeamMateTreeToFollowId;

    float OldAccelerationConstant = 0.2f, OldWreckAngle = 0.6f, OldHeelLuff = 1;
    CCurveRef OldHeelCoefCurve;
    // The crew in older files, from which OnArchiveRead makes TeamDesc. These members are null after that.
    CMwNodRef<CMwRefBuffer> OldAnimList;
    CMwNodRef<CFuncPathMesh> OldFuncPathMesh;
    CMwNodRef<CMotionTeamManager> OldTeamManagerModel;

private:
    float GetTillerAngleMax() const { return kTillerAngleMax; }
    void AddSail(CBoatSail* sail);
    void ArchiveSails(CClassicArchive& archive);
    void ReadOldTuning(CClassicArchive& archive, u32 chunk);
    void ConvertOldHeelFile();
    void ConvertOldTeam();

    float m_OldHeelLoss = 0.3f;
    CMwNodRef<CPlugFileText> m_OldHeelFile; // null once OnArchiveRead has converted the file
};
template <>
inline constexpr SMwEnum EnumOf<CBoatParam::EBoatType> = { "EBoatType::", { "MonoCoque", "Catamaran", "Trimaran" } };
