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

// Work of the crew that takes some time, such as hauling up a sail.
class CManoeuvre : public CMwNod {
    MW_CLASS(CManoeuvre, CMwNod)

    CMwId* GetIdPtr() override { return &Id; }

    CMwId Id;
    float Duration = 1;     // in seconds
    float SlowDownCoef = 1; // during the manoeuvre, the boat keeps at least this part of its speed
    CMwId TeamActionId;
    CMwId Sound1Id, Sound2Id;
    float Sound1Time = 0, Sound2Time = 0; // when the sounds begin: 0 is the start of the manoeuvre, 1 its end
    u32 OldTeamActionIndex = 0xFFFFFFFF;
};

// One kind of sail: how fast a boat is under it, how it is to be trimmed, and how it looks. The speeds of boats and
// winds are in metres a second, angles in radians. "Tws" is the speed of the true wind. The angle from the bow is "twa"
// for the true wind, and "awa" for the apparent wind.
class CBoatSail : public CMwNod {
    MW_CLASS(CBoatSail, CMwNod)

    CMwId* GetIdPtr() override { return &SailId; }
    void OnArchiveRead() override;

    float GetVppSpeed(float tws, float twa) const;
    // The wind angles (twa) at which the boat gets ahead best against the wind, and with the wind. The angles are at
    // least 0 if `positive`, otherwise at most 0.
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
    float GetSheetAngleMaxIgnoringHeel() const;

    void SetVppCurves(CFuncCurvesReal* curves);
    // Finds the best wind angles in `VppCurves`. To be called after changes of these curves, with `weighsOldHeel` for
    // boats without IsNewSailPhysics.
    void UpdateVmg(bool weighsOldHeel = false);
    // Returns false if the sail has no type, or if it finds a key without a curve: `errorText` then names the key.
    // Otherwise removes the keys of VppCurves that lie beyond half a turn.
    bool CheckCurves(CFastString* errorText);

    const CBoatParam& GetParam() const;                         // returns default parameters if the sail has no owner
    const CManoeuvre* GetManoeuvre(EBoatSailState state) const; // null if the crew has nothing to do in this state
    CMwId GetBoomLowTreeId() const { return BoomId.IsAssigned() ? CMwId(BoomId.GetText() + "Low") : CMwId(); }

    CMwNodLink<CBoatParam> Param; // the parameters that this sail belongs to

    EBoatSailType SailType = EBoatSailType::None;
    CMwNodRef<CFuncCurvesReal> VppCurves; // the boat's speed: a curve over twa for each tws
    // Factors for the boat's speed, and for its heel and luffing, by the true wind speed, the apparent wind angle and
    // the error of the trim.
    CMwNodRef<CFuncCurves2Real> BSCoefCurves, HeelAngleCoefCurves;
    CMwNodRef<CFuncCurvesReal> OptimalSailAngleCurves;
    // The best angles of a main sail while a certain head sail is up. The Id of each entry is the SailId of that head
    // sail.
    CFastArray<CMwNodRef<CFuncCurvesReal>> OptimalSailAngleCurvesArray;
    CMwNodRef<CFuncCurvesReal> HeelAngleCurves, LuffAngleSpeedCurves, RevolveAngleSpeedCurves, AccelerationCurves;
    CMwNodRef<CFuncCurvesReal> BoomAngleCurves;
    CCurveRef ShiverAngleCurve, SheetAngleMaxCurve;

    float SheetAngleMin = 0, SheetAngleMax = 1.0471976f;
    float SailSpeedCoefSheet = 0.5f, SailSpeedCoefEaseOut = 1;
    float AutomaticSheetTargetSpeed = 1.1f;
    CMwNodRef<CManoeuvre> ManoeuvreHaulUp = new CManoeuvre, ManoeuvreHaulDown = new CManoeuvre;
    CMwNodRef<CManoeuvre> ManoeuvrePrepareHaulUp = new CManoeuvre, ManoeuvrePrepareHaulDown = new CManoeuvre;

    // The names of trees in the boat's solid: the sail, its flat shape, and the boom.
    CMwId SailId, SailFlatId, BoomId;
    bool IsReefingGear = false; // a jib is rolled up instead of folded on deck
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
    float GetLegacyLuffAngleSpeed(float twa, float heel) const;
    static CMwNodRef<CFuncCurves2Real> ReadOldCurves(CClassicArchive& archive);
    void ReadOldShiver(CClassicArchive& archive);
    void ReadOldTypeAndLook(CClassicArchive& archive);

    std::vector<SVmg> m_Vmgs;           // one for each curve in `VppCurves`
    CMwNodRef<CPlugFileText> m_VppFile; // the curves of an old file as text, until OnArchiveRead has read them
};

// Reads a table of boat speeds in knots, and converts it to metres a second. Returns null, and says why in `errorText`,
// if the text is damaged.
CMwNodRef<CFuncCurvesReal> ParseVppFile(std::string_view text, CFastString* errorText);
