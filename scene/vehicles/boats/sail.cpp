/*
 * Computes how a sail drives, heels and turns a boat from curves over the wind speed and the angle
 * to the wind. The curves are looked up by the size of the angle, and the side of the wind then
 * gives a signed result its sign. After loading, OnArchiveRead replaces a stored VPP text by
 * curves. m_Vmgs caches the best angles, one entry for each item of VppCurves, so a change of
 * those curves has to be followed by UpdateVmg, as SetVppCurves does.
 */
#include "scene/vehicles/boats/sail.h"

#include "core/chunk_rows.h"
#include "core/log.h"
#include "core/text/format.h"
#include "core/text/text.h"
#include "plug/file/file_text.h"
#include "scene/vehicles/boats/angles.h"
#include "scene/vehicles/boats/boat_param.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CManoeuvre) = {
    .ClassId = 0x0A108000,
    .Factory = MwNew<CManoeuvre>,
    .Members = {
        FIELD(Duration),
        FIELD(SlowDownCoef),
        FIELD(TeamActionId),
        FIELD(Sound1Id),
        FIELD(Sound1Time),
        FIELD(Sound2Id),
        FIELD(Sound2Time),
        FIELD(OldTeamActionIndex),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.Duration, it.SlowDownCoef, it.Id)},
        {0x001, kReadOnly, STORES(it.OldTeamActionIndex)},
        {0x002, kSaved, STORES(it.TeamActionId)},
        {0x003, kSaved, STORES(it.Sound1Id, it.Sound1Time, it.Sound2Id, it.Sound2Time)},
    },
};

MW_CLASS_TABLE(CBoatSail) = {
    .ClassId = 0x0A10B000,
    .Factory = MwNew<CBoatSail>,
    .Members = {
        FIELD(SailType, SET(SetSailType)),
        NODE(VppCurves, CFuncCurvesReal, SET(SetVppCurves)),
        NODE(BSCoefCurves, CFuncCurves2Real),
        NODE(OptimalSailAngleCurves, CFuncCurvesReal),
        NODE(OptimalSailAngleCurvesArray, CFuncCurvesReal, .Access = kReadWrite | kAdd | kRemove),
        NODE(HeelAngleCurves, CFuncCurvesReal),
        NODE(HeelAngleCoefCurves, CFuncCurves2Real),
        NODE(LuffAngleSpeedCurves, CFuncCurvesReal),
        NODE(RevolveAngleSpeedCurves, CFuncCurvesReal),
        NODE(AccelerationCurves, CFuncCurvesReal),
        NODE(ShiverAngleCurve, CFuncKeysReal),
        NODE(BoomAngleCurves, CFuncCurvesReal),
        NODE(SheetAngleMaxCurve, CFuncKeysReal),
        FIELD(SheetAngleMin),
        FIELD(SheetAngleMax),
        FIELD(SailSpeedCoefSheet),
        FIELD(SailSpeedCoefEaseOut),
        FIELD(AutomaticSheetTargetSpeed),
        NODE(ManoeuvreHaulUp, CManoeuvre),
        NODE(ManoeuvreHaulDown, CManoeuvre),
        NODE(ManoeuvrePrepareHaulUp, CManoeuvre),
        NODE(ManoeuvrePrepareHaulDown, CManoeuvre),
        FIELD(BulgeIntens),
        FIELD(BulgeSpeed),
        FIELD(BoomSpeed),
        FIELD(SailId),
        FIELD(SailFlatId),
        FIELD(BoomId),
        FIELD(IsReefingGear),
        FIELD(VisualHaulDelta),
        FIELD(VisualShiverAmplitude),
        FIELD(VisualShiverSpeedCoef),
        FIELD(VisualShiverSpeedMax),
        FIELD(ShiverWindFree),
        FIELD(OldLuffBlockadeWindAngle),
        FIELD(OldLuffBlockadeBsSlowDown),
        FIELD(OldLuffLimitWindAngle),
        FIELD(OldLuffLimitBsSlowDown),
        FIELD(OldHeelCoef),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(DoFields(archive, it.IsReefingGear, it.SailId);
                                it.SailFlatId = CMwId(it.SailId.GetText() + "Flat"))},
        {0x001, kReadOnly, STORES(CFastString(), CFastString(), CFastString(), it.VisualHaulDelta)},
        {0x002, kReadOnly, STORES(it.SailType)},
        {0x003, kReadOnly, RUNS(it.ReadOldShiver(archive))},
        {0x004, kReadOnly, [](Self& sail, CClassicArchive& archive) {
            sail.ReadOldTypeAndLook(archive);
            // This chunk holds no OldHeelCoef, so a Spi gets 2 here; chunk 6 reads the number from
            // the file.
            if (sail.SailType == EBoatSailType::Spi) sail.OldHeelCoef = 2;
        }},
        {0x005, kReadOnly, STORES(it.m_VppFile)},
        {0x006, kReadOnly, RUNS(it.ReadOldTypeAndLook(archive); DoFields(archive, it.m_VppFile, it.OldHeelCoef))},
        {0x007, kSaved, STORES(it.HeelAngleCurves)},
        {0x008, kSaved, RUNS(DoFields(archive, it.VppCurves); if (!archive.IsWriting) it.UpdateVmg())},
        {0x009, kSaved, STORES(it.OptimalSailAngleCurves)},
        {0x00A, kSaved, STORES(it.ManoeuvreHaulUp, it.ManoeuvreHaulDown, it.ManoeuvrePrepareHaulUp,
                               it.ManoeuvrePrepareHaulDown)},
        {0x00B, kReadOnly, STORES(it.SheetAngleMin, it.SheetAngleMax, OldReals<3>())},
        {0x00C, kSaved, STORES(it.LuffAngleSpeedCurves)},
        {0x00D, kReadOnly, STORES(0.f)},
        {0x00E, kSaved, STORES(it.AccelerationCurves)},
        {0x00F, kReadOnly, RUNS(it.HeelAngleCoefCurves = ReadOldCurves(archive))},
        {0x010, kReadOnly, STORES(it.SheetAngleMin, it.SheetAngleMax, 0.f, it.SailSpeedCoefSheet,
                                  it.SailSpeedCoefEaseOut)},
        {0x011, kSaved, STORES(it.ShiverAngleCurve)},
        {0x012, kSaved, RUNS(archive.DoNodList(&it.OptimalSailAngleCurvesArray))},
        {0x013, kReadOnly, STORES(it.BulgeIntens)},
        {0x014, kReadOnly, STORES(it.BoomAngleCurves)},
        {0x015, kReadOnly, RUNS(it.BSCoefCurves = ReadOldCurves(archive))},
        {0x016, kSaved, STORES(it.BulgeIntens, it.BulgeSpeed)},
        {0x017, kSaved, STORES(it.RevolveAngleSpeedCurves)},
        {0x018, kSaved, STORES(it.SailId, it.SailFlatId, it.BoomId, it.IsReefingGear, it.VisualHaulDelta, it.SailType,
                               it.m_VppFile, it.OldHeelCoef)},
        {0x019, kReadOnly, STORES(it.VisualShiverAmplitude, it.VisualShiverSpeedCoef, it.VisualShiverSpeedMax)},
        {0x01A, kSaved, STORES(it.SheetAngleMaxCurve)},
        {0x01B, kSaved, STORES(it.BSCoefCurves)},
        {0x01C, kSaved, STORES(it.HeelAngleCoefCurves)},
        {0x01D, kSaved, STORES(it.BoomAngleCurves, it.BoomSpeed)},
        {0x01E, kSaved, STORES(it.VisualShiverAmplitude, it.VisualShiverSpeedCoef, it.VisualShiverSpeedMax,
                               it.ShiverWindFree)},
        {0x01F, kSaved, STORES(it.SheetAngleMin, it.SheetAngleMax, 0.f, it.SailSpeedCoefSheet, it.SailSpeedCoefEaseOut,
                               it.AutomaticSheetTargetSpeed)},
    },
};
// clang-format on

namespace {

float Size(float angle) { return std::fabs(Wrap(angle)); }

// A missing curve counts as 0. Where the neutral value is 1, as for a coefficient, the callers
// test for the curve themselves.
template <class T, class... TInputs> float ValueOf(const CMwNodRef<T>& curves, TInputs... inputs)
{
    return curves ? curves->Evaluate(inputs...) : 0;
}

} // namespace

// Reads curves of older files, which do not depend on the error of the trim.
CMwNodRef<CFuncCurves2Real> CBoatSail::ReadOldCurves(CClassicArchive& archive)
{
    const auto former = ReadField<CMwNodRef<CFuncCurvesReal>>(archive);
    // Stays null, so that the coefficient is 1, as for a sail that has no such curves.
    if (!former) return {};
    const CMwNodRef<CFuncCurves2Real> curves = new CFuncCurves2Real;
    // With a single set, at key 0, each trim error gives the same curves.
    curves->Items.push_back({ 0, former });
    return curves;
}

void CBoatSail::ReadOldShiver(CClassicArchive& archive)
{
    DoFields(archive, VisualShiverAmplitude, VisualShiverSpeedCoef);
    VisualShiverSpeedCoef = float(VisualShiverSpeedCoef * kMpsPerKnot);
}

// Reads the values with which chunks 4 and 6 begin. ReadOldShiver takes the two that come next in
// the archive, so the order of the calls matters.
void CBoatSail::ReadOldTypeAndLook(CClassicArchive& archive)
{
    DoFields(archive, SailId, SailFlatId, BoomId, IsReefingGear, VisualHaulDelta, SailType);
    ReadOldShiver(archive);
}

void CBoatSail::OnArchiveRead()
{
    // None is the largest valid type, so a greater number from a file is replaced.
    if (SailType > EBoatSailType::None) SailType = EBoatSailType::None;
    // Taking the file out of m_VppFile means that a later save stores the curves and no text. If
    // the text is damaged, the curves from chunk 8 stay in use.
    const CMwNodRef<CPlugFileText> file = std::exchange(m_VppFile, nullptr);
    if (!file) return;
    CFastString error;
    if (const CMwNodRef<CFuncCurvesReal> curves = ParseVppFile(file->Text, &error))
        SetVppCurves(curves.Get());
    else
        Log("Sail " + SailId.GetText() + ": " + error);
}

void CBoatSail::SetSailType(EBoatSailType type)
{
    // None is refused too, so a type once set can be changed but not taken back.
    if (type < EBoatSailType::None) SailType = type;
}

const CBoatParam& CBoatSail::GetParam() const
{
    // A sail without parameters of its own falls back on this shared set, made at the first call,
    // so callers need no null test.
    static const CMwNodRef<CBoatParam> s_Usual = new CBoatParam;
    return Param ? *Param : *s_Usual;
}

const CManoeuvre* CBoatSail::GetManoeuvre(EBoatSailState state) const
{
    switch (state) {
    case EBoatSailState::PrepareHaulUp:
        return ManoeuvrePrepareHaulUp.Get();
    case EBoatSailState::HaulUp:
        return ManoeuvreHaulUp.Get();
    case EBoatSailState::PrepareHaulDown:
        return ManoeuvrePrepareHaulDown.Get();
    case EBoatSailState::HaulDown:
        return ManoeuvreHaulDown.Get();
    default:
        return nullptr;
    }
}

float CBoatSail::GetVppSpeed(float tws, float twa) const { return ValueOf(VppCurves, tws, Size(twa)); }

// Interpolates the best angle between the two curves around tws. With 0.7 at 5 m/s and 0.8 at 10
// m/s, a wind of 6 m/s has the factor 0.2 and gives 0.72, or -0.72 if positive is false.
float CBoatSail::GetBestAngle(float tws, bool positive, SBest SVmg::*way) const
{
    SKeySpan span;
    // The sail has no curves, or a tool has added or removed some since UpdateVmg.
    if (m_Vmgs.empty() || m_Vmgs.size() != VppCurves->Items.size()) return 0;
    if (!FindKeyFactor({ &VppCurves->Items[0].X, sizeof(CFuncCurvesReal::SItem), u32(m_Vmgs.size()) }, tws, &span))
        return 0;
    const float from = (m_Vmgs[span.Prev].*way).Angle, to = (m_Vmgs[span.Next].*way).Angle;
    return (from + (to - from) * span.Factor) * (positive ? 1.f : -1.f);
}

float CBoatSail::GetBestVmg(float tws, SBest SVmg::*way) const
{
    // The speed is worked out anew at the interpolated angle. The cosine of a downwind angle is
    // negative, so its size is taken. Without curves the result is 0.
    const float angle = GetBestAngle(tws, true, way);
    return GetVppSpeed(tws, angle) * std::fabs(std::cos(angle));
}

float CBoatSail::GetBestUpwindAngle(float tws, bool positive) const
{
    return GetBestAngle(tws, positive, &SVmg::Upwind);
}
float CBoatSail::GetBestDownwindAngle(float tws, bool positive) const
{
    return GetBestAngle(tws, positive, &SVmg::Downwind);
}
float CBoatSail::GetBestUpwindVmg(float tws) const { return GetBestVmg(tws, &SVmg::Upwind); }
float CBoatSail::GetBestDownwindVmg(float tws) const { return GetBestVmg(tws, &SVmg::Downwind); }

// Returns the best angle for the sail. The angle lies on the side that the wind does not come from.
float CBoatSail::GetOptimalSailAngle(float tws, float awa, CMwId curveSetId) const
{
    // An unknown or unassigned id falls back on the common curves.
    const CFuncCurvesReal* curves = OptimalSailAngleCurves.Get();
    if (curveSetId.IsAssigned())
        for (const CMwNodRef<CFuncCurvesReal>& other : OptimalSailAngleCurvesArray)
            if (other && other->Id == curveSetId) {
                curves = other.Get();
                break;
            }
    const float angle = curves ? curves->Evaluate(tws, Size(awa)) : 0.01f;
    // The limits apply to the size, before the side is added: a curve value of 2 with a maximum of
    // 1.5 gives -1.5 for a positive awa.
    return ClampReal(angle, SheetAngleMin, SheetAngleMax) * (awa < 0 ? 1.f : -1.f);
}

// Returns by what angle a sail is sheeted in too far. The result is below 0 for a sail that is not sheeted in far
// enough.
float CBoatSail::GetTrimError(float tws, float awa, CMwId curveSetId, float sailAngle) const
{
    // Example: the best angle is -0.3 for a positive awa. At -0.2 the sail is in too far by 0.1;
    // at -0.4 the result is -0.1. For a negative awa the signs of both angles turn, and Side turns
    // the difference back.
    return (sailAngle - GetOptimalSailAngle(tws, awa, curveSetId)) * Side(awa);
}

float CBoatSail::GetBoatSpeedCoef(float tws, float awa, CMwId curveSetId, float sailAngle) const
{
    return BSCoefCurves ? BSCoefCurves->Evaluate(tws, Size(awa), GetTrimError(tws, awa, curveSetId, sailAngle)) : 1;
}

float CBoatSail::GetAcceleration(float tws, float twa) const
{
    const CBoatParam& param = GetParam();
    return param.IsNewSailPhysics && AccelerationCurves ? AccelerationCurves->Evaluate(tws, Size(twa))
                                                        : param.OldAccelerationConstant;
}

float CBoatSail::GetLuffAngleSpeed(float tws, float twa, float awa, CMwId curveSetId, float heel, float sailAngle) const
{
    // In the old physics, only a Spi turns the boat in this way.
    if (!GetParam().IsNewSailPhysics) return SailType == EBoatSailType::Spi ? GetLegacyLuffAngleSpeed(twa, heel) : 0;
    // A positive curve value gives a turn with the sign opposite to that of twa.
    // GetRevolveAngleSpeed uses the same sign as twa instead.
    const float speed = -Side(Wrap(twa)) * ValueOf(LuffAngleSpeedCurves, tws, Size(twa));
    if (!HeelAngleCoefCurves) return speed;
    return speed * HeelAngleCoefCurves->Evaluate(tws, std::fabs(awa), GetTrimError(tws, awa, curveSetId, sailAngle));
}

// Grows with the fifth power of the heel. The wind angle has three ranges: the turn fades out
// below blockade, peaks between blockade and limit, and above limit depends on the distance from
// 135 degrees. Unlike elsewhere, twa is not wrapped, so it must lie within half a turn.
float CBoatSail::GetLegacyLuffAngleSpeed(float twa, float heel) const
{
    if (Side(twa) == Side(heel)) return 0;
    constexpr float kLimit = 2.35619455575943f;
    const float angle = std::fabs(twa), blockade = OldLuffBlockadeWindAngle, limit = OldLuffLimitWindAngle;
    float speed = 1, strength = 1;
    if (angle < blockade)
        speed = std::pow(angle / blockade, 4.f);
    else if (angle < limit) {
        // The peak is 0 at both ends and 1 in the middle, so the speed goes from 1 to 3 and back
        // to 1. With a blockade of 0.4 and a limit of 0.8, an angle of 0.5 gives from = -0.5, peak
        // = 0.5 and a speed of 1.5.
        const float half = (limit - blockade) / 2, from = (angle - blockade - half) / half;
        const float peak = angle < blockade + half ? from + 1 : 1 - from;
        speed = 2 * peak * peak + 1;
    } else {
        // At 90, 135 and 180 degrees, from is 1, 0 and -1, and the strength is 1, 0.6 and 0. Both
        // formulas give 0.6 at 135 degrees, so there is no jump.
        const float from = -(angle - kLimit) / (kPi / 4);
        strength = angle > kLimit ? 0.6f * (from + 1) * (from + 1) : 0.4f * (1 - (1 - from) * (1 - from)) + 0.6f;
    }
    // The odd power keeps the sign of the heel. It also shrinks the strength: 0.6 leaves about
    // 0.08 of the turn.
    return std::pow(heel * strength, 5.f) * speed * GetParam().OldHeelLuff * 10;
}

float CBoatSail::GetRevolveAngleSpeed(float boatSpeed, float twa) const
{
    return Side(Wrap(twa)) * ValueOf(RevolveAngleSpeedCurves, boatSpeed, Size(twa));
}

float CBoatSail::GetHeelAngle(float tws, float twa, float awa, CMwId curveSetId, float sailAngle) const
{
    const float heel = ValueOf(HeelAngleCurves, tws, Size(twa)), limit = GetParam().HeelMax;
    float coef = 1;
    // A negative heel from the curve turns the trim error around as well.
    if (HeelAngleCurves && HeelAngleCoefCurves)
        coef = HeelAngleCoefCurves->Evaluate(tws, std::fabs(awa),
                                             Side(heel) * GetTrimError(tws, awa, curveSetId, sailAngle));
    // With a limit of 0.4, a heel of 0.3 and a coefficient of 1.5 give 0.4 and not 0.45, with the
    // sign opposite to that of twa.
    return ClampReal(-Side(Wrap(twa)) * heel * coef, -limit, limit);
}

float CBoatSail::GetShiverAngle(float tws) const
{
    return ShiverAngleCurve ? ShiverAngleCurve->Evaluate(tws) : 0.34906587f;
}
float CBoatSail::GetBoomAngle(float tws, float awa) const
{
    return -Side(awa) * ValueOf(BoomAngleCurves, tws, Size(awa));
}
float CBoatSail::GetSheetAngleMax(float heel) const
{
    return SheetAngleMaxCurve ? SheetAngleMaxCurve->Evaluate(std::fabs(heel)) : GetSheetAngleMaxIgnoringHeel();
}
float CBoatSail::GetSheetAngleMaxIgnoringHeel() const
{
    // In the old physics a Spi can go out to a quarter turn, whatever SheetAngleMax says.
    return SailType == EBoatSailType::Spi && !GetParam().IsNewSailPhysics ? kPi / 2 : SheetAngleMax;
}

void CBoatSail::SetVppCurves(CFuncCurvesReal* curves)
{
    VppCurves = curves;
    UpdateVmg();
}

// Tries the angles of both quarters in steps of one degree and keeps the one with the largest
// product of speed and cosine, the part of the speed along the wind. A speed of 6 at 45 degrees
// counts as 4.24.
void CBoatSail::UpdateVmg(bool weighsOldHeel)
{
    m_Vmgs.clear();
    if (!VppCurves) return;
    constexpr float kDegree = 0.017453292f, kQuarter = 1.5707964f;
    const auto findBest = [&](const CFuncCurvesReal::SItem& item, float from, float to) {
        SBest best;
        // An item without a curve skips the loop and still yields an entry, which keeps m_Vmgs as
        // long as the list of curves. The end of the range is left out.
        for (float angle = from; item.Curve && angle < to; angle += kDegree) {
            float vmg = item.Curve->Evaluate(angle) * std::fabs(std::cos(angle));
            if (weighsOldHeel) {
                const CBoatParam& param = GetParam();
                vmg *= param.GetBoatSpeedCoefFromHeel(param.GetLegacyHeelAngle(*this, angle, item.X));
            }
            if (vmg > best.Vmg) best = { vmg, angle };
        }
        return best;
    };
    for (const CFuncCurvesReal::SItem& item : VppCurves->Items)
        m_Vmgs.push_back({ findBest(item, 0, kQuarter), findBest(item, kQuarter, kPi) });
}

// Returns false for a sail without a type, then with no text. Absent lists are accepted, but a
// list with an empty place is an error. The first error ends the check, and its text is added to
// what errorText holds.
bool CBoatSail::CheckCurves(CFastString* errorText)
{
    if (SailType == EBoatSailType::None) return false;
    const auto check = [&](const CFuncCurvesReal* curves, const CFastString& name) {
        if (!curves) return true;
        const auto missing = std::ranges::find_if_not(curves->Items, [](const auto& item) { return bool(item.Curve); });
        if (missing == curves->Items.end()) return true;
        *errorText += "[Sail] " + SailId.GetText() + ", no curve for key " + name + " " +
                      FormatNatural(u64(missing - curves->Items.begin()));
        return false;
    };
    // Checks that each set is there and then the curves in it. A gap in set 0 at place 1 is
    // reported as BSCoefCurves[0] 1.
    const auto checkEach = [&](const CFuncCurves2Real* sets, const CFastString& name) {
        for (size_t i = 0; sets && i < sets->Items.size(); ++i) {
            const CFuncCurvesReal* const set = sets->Items[i].Curve.Get();
            if (!set)
                *errorText += "[Sail] " + SailId.GetText() + ", no curve for key " + name + " " + FormatNatural(i);
            if (!set || !check(set, name + "[" + FormatNatural(i) + "]")) return false;
        }
        return true;
    };
    if (!(check(VppCurves.Get(), "Vpp") && check(OptimalSailAngleCurves.Get(), "OptimalSailAngle") &&
          check(HeelAngleCurves.Get(), "HeelAngle") && checkEach(HeelAngleCoefCurves.Get(), "HeelAngleCoefCurves") &&
          check(LuffAngleSpeedCurves.Get(), "LuffAngleSpeed") && checkEach(BSCoefCurves.Get(), "BSCoefCurves") &&
          check(RevolveAngleSpeedCurves.Get(), "RevolveAngleSpeedCurves") &&
          check(AccelerationCurves.Get(), "AccelerationCurves")))
        return false;
    // Comes after the checks, because each item must have a curve here. Taking keys from the end
    // relies on their ascending order.
    if (VppCurves)
        for (const CFuncCurvesReal::SItem& item : VppCurves->Items) {
            auto& keys = item.Curve->Track.Keys; // drops the keys beyond half a turn, because no wind angle is larger
            while (!keys.empty() && keys.back().Time > kPi) keys.pop_back();
        }
    return true;
}

// Reads a heading, the number of curves and, for each curve, a wind speed, a number of points and
// that many pairs of angle and speed. Stops at the first word that is absent or cannot be parsed,
// and returns null. Words after the last curve are ignored.
CMwNodRef<CFuncCurvesReal> ParseVppFile(std::string_view text, CFastString* errorText)
{
    const std::vector<CFastString> words = Split(Trim(text), kBlanks, true);
    size_t next = 0;
    const auto read = [&](auto parse, auto* value) { return next < words.size() && parse(words[next++], value); };
    const auto readCount = [&](u32* count) {
        return read([](std::string_view word, u32* value) { return ParseNatural(word, value); }, count);
    };
    const auto readReal = [&](float* value) { return read(ParseReal, value); };
    const auto fail = [&](const CFastString& why) {
        *errorText += why;
        return nullptr;
    };

    // The two versions differ in the unit of the angle: degrees in VPP_FILE4, radians in
    // VPP_FILE3.
    const bool isInDegrees = !words.empty() && words[0] == "VPP_FILE4";
    if (!isInDegrees && (words.empty() || words[0] != "VPP_FILE3"))
        return fail("unable to determine vpp file version!");
    ++next;
    u32 curveCount = 0;
    if (!readCount(&curveCount)) return fail("failed to read curve count!");
    const CMwNodRef<CFuncCurvesReal> curves = new CFuncCurvesReal;
    // The counts come from the text and reserve no memory, so one that is too large fails when the
    // words run out.
    for (u32 i = 0; i < curveCount; ++i) {
        float tws = 0;
        u32 pointCount = 0;
        if (!readReal(&tws)) return fail(Format("failed to read wind speed in curve %d", s32(i)));
        if (!readCount(&pointCount)) return fail(Format("failed to read point count in curve %d", s32(i)));
        const CCurveRef curve = new CFuncKeysReal;
        for (u32 j = 0; j < pointCount; ++j) {
            float angle = 0, speed = 0;
            if (!readReal(&angle))
                return fail(Format("failed to read wind angle in curve %d, point %d", s32(i), s32(j)));
            if (!readReal(&speed)) return fail(Format("failed to read speed in curve %d, point %d", s32(i), s32(j)));
            curve->AppendKey({ isInDegrees ? angle * kPi / 180 : angle, float(speed * kMpsPerKnot) });
        }
        curves->Items.push_back({ float(tws * kMpsPerKnot), curve });
    }
    return curves;
}
