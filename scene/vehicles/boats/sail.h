#pragma once

#include "core/nod_link.h"
#include "curve/curves.h"

inline constexpr double kMpsPerKnot = 0.51444, kKnotsPerMps = 1.94384;

enum class EBoatSailType : u32 { MainSail, Genoa, Spi, Code0, StaySail, SpiAsym, None };
template <>
inline constexpr SMwEnum EnumOf<EBoatSailType> = {
    "ESailType::", { "MainSail", "Genoa", "Spi", "Code0", "StaySail", "SpiAsym", "None" }
};
inline bool IsSpinnaker(EBoatSailType type) { return type == EBoatSailType::Spi || type == EBoatSailType::SpiAsym; }

// How far a sail is on its way up or down.
enum class EBoatSailState : u32 { PrepareHaulUp, HaulUp, Up, PrepareHaulDown, HaulDown, Down };
template <>
inline constexpr SMwEnum EnumOf<EBoatSailState> = {
    "ESailState::", { "PrepareHaulUp", "HaulUp", "Up", "PrepareHaulDown", "HaulDown", "Down" }
};

// What the crew does for a while.
class CManoeuvre : public CMwNod {
    MW_CLASS(CManoeuvre, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }

    CMwId Id;
    float Duration = 1;     // in seconds
    float SlowDownCoef = 1; // of the boat's speed meanwhile
    CMwId TeamActionId;
    CMwId Sound1Id, Sound2Id;
    float Sound1Time = 0, Sound2Time = 0; // from when on they are heard, from 0 to 1
    u32 OldTeamActionIndex = 0xFFFFFFFF;
};

// One kind of sail: how fast a boat is under it, how it is to be trimmed, and how it looks. Speeds are in metres a
// second, angles in radians. "Tws" and "twa" are the true wind's speed and angle from the bow, "awa" is the apparent
// wind's.
class CBoatSail : public CMwNod {
    MW_CLASS(CBoatSail, CMwNod)

    CMwId* GetIdPtr() override { return &SailId; }
    void OnArchiveRead() override;

    float GetVppSpeed(float tws, float twa) const;
    // The angles at which the boat comes nearest to where the wind comes from, and where it blows to.
    float GetBestUpwindAngle(float tws, bool positive) const;
    float GetBestDownwindAngle(float tws, bool positive) const;
    float GetBestUpwindVmg(float tws) const;
    float GetBestDownwindVmg(float tws) const;

    float GetOptimalSailAngle(float tws, float awa, CMwId curveSetId) const;
    float GetBoatSpeedCoef(float tws, float awa, CMwId curveSetId, float sailAngle) const;
    float GetAcceleration(float tws, float twa) const;
    float GetLuffAngleSpeed(float tws, float twa, float awa, CMwId curveSetId, float heel, float sailAngle) const;
    float GetRevolveAngleSpeed(float boatSpeed, float twa) const;
    float GetHeelAngle(float tws, float twa, float awa, CMwId curveSetId, float sailAngle) const;
    float GetShiverAngle(float tws) const;
    float GetBoomAngle(float tws, float awa) const;
    float GetSheetAngleMax(float heel) const;
    float GetSheetLimit() const; // upright

    void SetVppCurves(CFuncCurvesReal* curves);
    void UpdateVmg(bool weighsOldHeel = false); // to be called after changes of the curves
    bool CheckCurves(CFastString* errorText);   // false, and why, when some are missing

    const CBoatParam& GetParam() const;                         // the usual ones without an owner
    const CManoeuvre* GetManoeuvre(EBoatSailState state) const; // null where nothing is done
    CMwId GetBoomLowId() const { return BoomId.IsAssigned() ? CMwId(BoomId.GetText() + "Low") : CMwId(); }

    CMwNodLink<CBoatParam> Param; // the owner

    EBoatSailType SailType = EBoatSailType::None;
    CMwNodRef<CFuncCurvesReal> VppCurves;                          // the boat's speed by tws and twa
    CMwNodRef<CFuncCurves2Real> BSCoefCurves, HeelAngleCoefCurves; // by tws, awa and the error of the trim
    CMwNodRef<CFuncCurvesReal> OptimalSailAngleCurves;
    CFastArray<CMwNodRef<CFuncCurvesReal>> OptimalSailAngleCurvesArray; // others, by their ids
    CMwNodRef<CFuncCurvesReal> HeelAngleCurves, LuffAngleSpeedCurves, RevolveAngleSpeedCurves, AccelerationCurves;
    CMwNodRef<CFuncCurvesReal> BoomAngleCurves;
    CCurveRef ShiverAngleCurve, SheetAngleMaxCurve;

    float SheetAngleMin = 0, SheetAngleMax = 1.0471976f;
    float SailSpeedCoefSheet = 0.5f, SailSpeedCoefEaseOut = 1;
    float AutomaticSheetTargetSpeed = 1.1f;
    CMwNodRef<CManoeuvre> ManoeuvreHaulUp = new CManoeuvre, ManoeuvreHaulDown = new CManoeuvre;
    CMwNodRef<CManoeuvre> ManoeuvrePrepareHaulUp = new CManoeuvre, ManoeuvrePrepareHaulDown = new CManoeuvre;

    // Trees of the boat's solid: the sail, its flat shape, and the boom.
    CMwId SailId, SailFlatId, BoomId;
    bool IsReefingGear = false; // it is rolled up
    float BulgeIntens = 1, BulgeSpeed = 1, BoomSpeed = 0.4f;
    float VisualHaulDelta = 0;
    float VisualShiverAmplitude = 1, VisualShiverSpeedCoef = 0.6f, VisualShiverSpeedMax = 10;
    bool ShiverWindFree = false;

    float OldLuffBlockadeWindAngle = 0.34906587f, OldLuffBlockadeBsSlowDown = 20;
    float OldLuffLimitWindAngle = 1.3962634f, OldLuffLimitBsSlowDown = 6.5f;
    float OldHeelCoef = 1;

private:
    struct SBest {
        float Vmg = 0, Angle = 0;
    };
    struct SVmg {
        SBest Upwind, Downwind;
    };
    void SetSailType(EBoatSailType type);
    float GetBestAngle(float tws, bool positive, SBest SVmg::*way) const;
    float GetBestVmg(float tws, SBest SVmg::*way) const;
    float GetTrimError(float tws, float awa, CMwId curveSetId, float sailAngle) const;
    float GetOldLuffAngleSpeed(float twa, float heel) const;
    static CMwNodRef<CFuncCurves2Real> ReadFormerCurves(CClassicArchive& archive);
    void ReadOldShiver(CClassicArchive& archive);
    void ReadOldTrees(CClassicArchive& archive);

    std::vector<SVmg> m_Vmgs;           // one for each curve
    CMwNodRef<CPlugFileText> m_VppFile; // while it is loaded
};

// A polar as sailors write it, in knots. None, and why, for a damaged one.
CMwNodRef<CFuncCurvesReal> ParseVppFile(std::string_view text, CFastString* errorText);
