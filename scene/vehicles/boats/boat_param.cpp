/*
 * Describes a kind of sailing boat to the class system, reads it from current and older archive
 * chunks, and computes how such a boat heels and loses speed. The chunks fill the members, and
 * OnArchiveRead then turns what older chunks left behind into the members used today. Prepare
 * comes next, before a boat sails: it links the sails to this object, checks their curves and
 * updates them. After that the three calculations at the end only read the members, and
 * IsNewSailPhysics decides which rule GetBoatSpeedCoefFromHeel follows.
 */
#include "scene/vehicles/boats/boat_param.h"

#include "core/chunk_rows.h"
#include "core/text/format.h"
#include "function/path_mesh.h"
#include "motion/tracks/team.h"
#include "motion/wind/wind_blocker.h"
#include "plug/file/file_text.h"
#include "plug/geometry/solid.h"
#include "scene/vehicles/boats/team_desc.h"
#include "scene/vehicles/boats/toy_stem.h"

// clang-format off
MW_CLASS_TABLE(CBoatParam) = {
    .ClassId = 0x0A10E000,
    .Factory = MwNew<CBoatParam>,
    .Members = {
        FIELD(BoatType),
        FIELD(BoatWidth),
        FIELD(ExtraHullHeightDelta),
        FIELD(DecelerationConstant),
        FIELD(DecelerationDynamic),
        NODE(DecelerationFromTillerCurves, CFuncCurvesReal),
        NODE(DecelerationFromTillerCurvesBearAway, CFuncCurvesReal),
        FIELD(RotationRadius),
        VALUE(float, TillerAngleMax, .Access = kRead, GET(GetTillerAngleMax)),
        FIELD(TillerInertia),
        NODE(BSCoefFromHeelCurve, CFuncKeysReal),
        FIELD(IsNewSailPhysics),
        NODE(Sails, CBoatSail, .Access = kReadWrite | kAdd | kRemove, .ElementName = "Sail", ADD(AddSail)),
        NODE(WindShadow, CMotionWindBlocker),
        FIELD(Surf),
        FIELD(Floating),
        FIELD(WaterLineHeightDelta),
        FIELD(RollCoef),
        FIELD(PitchSpeed),
        FIELD(PitchInertia),
        FIELD(PitchOscillation),
        FIELD(PitchOscillationSpeed),
        FIELD(HeelSpeed),
        FIELD(HeelInertia),
        FIELD(HeelOscillation),
        FIELD(HeelOscillationSpeed),
        FIELD(HeelMax),
        FIELD(IsNewSeaPhysics),
        FIELD(LateralForceFromLateralSpeedSq),
        FIELD(FloatingForceFromImmersionNormed),
        FIELD(FloatingForceFromImmersionNormedSq),
        FIELD(FloatingForceFullImmersionDist),
        FIELD(Gravity),
        FIELD(FluidFrictionY),
        FIELD(FloatingDeltaY),
        FIELD(DynamicAcceleration),
        FIELD(FluidFrictionFront),
        FIELD(CameraInsideE),
        FIELD(CameraInsideB),
        FIELD(CameraInsideE_Amplifior),
        FIELD(WindIndicatorDistance),
        NODE(TeamMateModelFid, CPlugSolid),
        FIELD(TeamMateTreeToFollowId),
        FIELD_AS(m_CollisionSoundBoatSpeedDeltaThreshold, CollisionSoundBoatSpeedDeltaThreshold),
        NODE(StemWaves, CSceneToyStem, .Access = kReadWrite | kAdd | kRemove, .ElementName = "StemWave"),
        NODE(TeamDesc, CBoatTeamDesc),
        FIELD(OldAccelerationConstant),
        FIELD(OldWreckAngle),
        FIELD(OldHeelLuff),
        NODE(OldHeelCoefCurve, CFuncKeysReal),
        NODE(OldAnimList, CMwRefBuffer),
        NODE(OldFuncPathMesh, CFuncPathMesh),
        NODE(OldTeamManagerModel, CMotionTeamManager),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldTuning(archive, 0))},
        {0x001, kReadOnly, RUNS(it.ReadOldTuning(archive, 1))},
        {0x002, kReadOnly, STORES(OldReals<2>())},
        {0x003, kReadOnly, STORES(OldReals<4>())},
        {0x004, kReadOnly, STORES(OldReals<8>(), it.CameraInsideE, it.CameraInsideB, OldReals<2>())},
        {0x005, kReadOnly, RUNS(it.ReadOldTuning(archive, 5))},
        {0x006, kSaved, STORES(it.CollisionSoundBoatSpeedDeltaThreshold)},
        {0x007, kReadOnly, RUNS(it.ReadOldTuning(archive, 7))},
        {0x008, kReadOnly, RUNS(it.ReadOldTuning(archive, 8))},
        {0x009, kReadOnly, STORES(it.m_OldHeelFile)},
        {0x00A, kSaved, STORES(it.IsNewSeaPhysics, it.LateralForceFromLateralSpeedSq,
                               it.FloatingForceFromImmersionNormed, it.FloatingForceFromImmersionNormedSq,
                               it.FloatingForceFullImmersionDist, it.Gravity, it.FloatingDeltaY)},
        {0x00B, kSaved, STORES(it.BSCoefFromHeelCurve)},
        {0x00C, kSaved, RUNS(it.ArchiveSails(archive))},
        {0x00D, kSaved, STORES(it.OldHeelCoefCurve)},
        {0x00E, kSaved, STORES(it.IsNewSailPhysics)},
        {0x00F, kReadOnly, STORES(OldNod())},
        {0x010, kSaved, STORES(it.WindShadow)},
        {0x011, kSaved, RUNS(archive.DoNodList(&it.StemWaves); std::erase(it.StemWaves, nullptr))},
        {0x012, kSaved, STORES(it.OldTeamManagerModel, it.OldFuncPathMesh, it.OldAnimList, it.TeamMateModelFid,
                               it.TeamMateTreeToFollowId)},
        {0x013, kSaved, STORES(it.BoatType, it.BoatWidth, it.ExtraHullHeightDelta, it.TillerInertia, 0.f,
                               it.DecelerationConstant, it.DecelerationDynamic, it.RotationRadius, it.Surf, it.Floating,
                               it.WaterLineHeightDelta, it.RollCoef, it.PitchSpeed, it.PitchInertia,
                               it.PitchOscillation, it.PitchOscillationSpeed, it.HeelSpeed, it.HeelInertia,
                               it.HeelOscillation, it.HeelOscillationSpeed, it.OldHeelLuff, it.m_OldHeelLoss,
                               it.OldAccelerationConstant)},
        {0x014, kSaved, STORES(it.TeamDesc)},
        {0x015, kSaved, STORES(it.HeelMax)},
        {0x016, kSaved, STORES(it.DecelerationFromTillerCurves)},
        {0x017, kSaved, STORES(it.DecelerationFromTillerCurvesBearAway)},
        {0x018, kSaved, STORES(it.WindIndicatorDistance)},
        {0x019, kSaved, STORES(OldReals<8>(), it.CameraInsideE, it.CameraInsideB, it.CameraInsideE_Amplifior,
                               OldReals<2>())},
    },
};
// clang-format on

CBoatParam::~CBoatParam() = default;

// The sail gets its link back to this object before it joins the list, as ArchiveSails and Prepare
// also ensure for sails that arrive by other ways. A null sail is ignored.
void CBoatParam::AddSail(CBoatSail* sail)
{
    if (!sail) return;
    sail->Param = this;
    Sails.emplace_back(sail);
}

void CBoatParam::ArchiveSails(CClassicArchive& archive)
{
    archive.DoNodList(&Sails);
    // The list can hold null entries after the archive has gone through it. They must go before
    // the loop below, which uses each sail without a test.
    std::erase(Sails, nullptr);
    for (const CMwNodRef<CBoatSail>& sail : Sails) sail->Param = this;
}

// Reads the chunks 0, 1, 5, 7 and 8, which differ in a few fields.
void CBoatParam::ReadOldTuning(CClassicArchive& archive, u32 chunk)
{
    // The order of the reads is the layout of the file, so nothing here may be moved or left out.
    // Literals such as false and 0.f, and OldReals, take up values that are in the file but no
    // longer have a member.
    DoFields(archive, false, BoatType);
    // Of the chunks that come here, this means 0 and 1. Chunk 1 has one more unused number after
    // these.
    if (chunk < 5) DoFields(archive, OldReals<8>(), CameraInsideE, 0.f);
    if (chunk == 1) DoFields(archive, 0.f);
    DoFields(archive, HeelOscillation, PitchOscillation, OldReals<2>());
    // These chunks hold half the width: a stored 4.5 becomes a BoatWidth of 9. Chunk 0x013 stores
    // the full width.
    BoatWidth = 2 * ReadField<float>(archive);
    DoFields(archive, m_OldHeelLoss, OldAccelerationConstant, DecelerationConstant, RollCoef, Surf, PitchSpeed,
             Floating, ExtraHullHeightDelta, HeelSpeed);
    // The chunks 0, 1 and 5 lack this number, so HeelInertia keeps the value it had before, which
    // is 0 in a new object.
    if (chunk >= 7) DoFields(archive, HeelInertia);
    DoFields(archive, OldHeelLuff, 0.f, TillerInertia, PitchInertia, WaterLineHeightDelta, RotationRadius,
             OldReals<4>(), OldWreckAngle, OldReals<2>());
    if (chunk == 8) DoFields(archive, OldReals<5>());
    DoFields(archive, HeelOscillationSpeed, PitchOscillationSpeed, WindIndicatorDistance);
}

// Both conversions clear their sources, so a second call changes nothing.
void CBoatParam::OnArchiveRead()
{
    ConvertOldHeelFile();
    ConvertOldTeam();
}

// Makes OldHeelCoefCurve from the old text file, but takes only the number of keys from it. All values of the curve are
// 0, so GetLegacyHeelAngle returns 0.
void CBoatParam::ConvertOldHeelFile()
{
    // Taking the file out of the member first means that it is gone on each way out of this
    // function, also when its text turns out to be unusable.
    const CMwNodRef<CPlugFileText> file = std::exchange(m_OldHeelFile, nullptr);
    if (!file) return;
    const std::vector<CFastString> words = Split(Trim(file->Text), kBlanks, true);
    u32 keyCount = 0;
    // The second word is the number of keys. A count above the length of the text cannot be real,
    // and refusing it keeps a damaged file from making the loop below append billions of keys. A
    // text of 40 characters may ask for at most 40 keys. After a refusal OldHeelCoefCurve stays as
    // it was.
    if (words.size() < 2 || !ParseNatural(words[1], &keyCount) || keyCount > file->Text.size()) return;
    OldHeelCoefCurve = new CFuncKeysReal;
    while (keyCount--) OldHeelCoefCurve->AppendKey({});
}

void CBoatParam::ConvertOldTeam()
{
    // A TeamDesc that is already there wins over the old crew. Only the team manager is required
    // for the conversion; the path mesh and the list of animations are passed as pointers and may
    // be null.
    if (OldTeamManagerModel && !TeamDesc) {
        TeamDesc = new CBoatTeamDesc;
        TeamDesc->FillFromOldTeam(*OldTeamManagerModel, OldFuncPathMesh.Get(), OldAnimList.Get());
    }
    // The old members are cleared even if nothing was converted. Chunk 0x012 still stores them, so
    // a later save writes them as null.
    OldAnimList = nullptr;
    OldTeamManagerModel = nullptr;
    OldFuncPathMesh = nullptr;
}

// Works in three passes, so that all sails are linked before the first check, and all checks have
// passed before the first UpdateVmg. If a check fails, the links stay but no sail has been updated
// by this call.
bool CBoatParam::Prepare(CFastString* errorText)
{
    // Sails is public, so a sail can get into it without AddSail. That is also why null entries
    // are skipped here.
    for (const CMwNodRef<CBoatSail>& sail : Sails)
        if (sail) sail->Param = this;
    for (const CMwNodRef<CBoatSail>& sail : Sails)
        if (sail && !sail->CheckCurves(errorText)) return false;
    // The argument is true for the old sail physics. It is taken from IsNewSailPhysics now, so a
    // later change of that member does not reach the sails until Prepare runs again.
    for (const CMwNodRef<CBoatSail>& sail : Sails)
        if (sail) sail->UpdateVmg(!IsNewSailPhysics);
    return true;
}

// Takes keys of wind angle and heel in degrees and scales both axes to radians. The key { 90,
// 12.75 } becomes about { 1.571, 0.2225 }.
static CCurveRef MakeHeelCurve(std::initializer_list<SCurveKey> degrees)
{
    return ScaledCurve(MakeCurve(degrees), kPi / 180, kPi / 180);
}

// Looks up a heel for the size of the wind angle, scales it by the wind and the sail, and gives it
// the sign opposite to twa. With one hull, 20 knots of wind at 90 degrees, an OldHeelCoef of 1 and
// no OldHeelCoefCurve, this is 12.75 * 1.5 = 19.125 degrees, so the result is about -0.334.
float CBoatParam::GetLegacyHeelAngle(const CBoatSail& sail, float twa, float tws) const
{
    // Both curves are built at the first call and then shared by all boats. This one peaks at 40
    // degrees and reaches 0 at both ends.
    static const CCurveRef s_OneHull = MakeHeelCurve({ { 0, 0 },
                                                       { 20, 3 },
                                                       { 30, 6 },
                                                       { 40, 19.4f },
                                                       { 50, 16.4f },
                                                       { 90, 12.75f },
                                                       { 110, 9 },
                                                       { 150, 3 },
                                                       { 170, 1.5f },
                                                       { 180, 0 } });
    // Boats with more hulls heel most at 90 degrees, and never less than 3 degrees before the
    // factors below are applied.
    static const CCurveRef s_MoreHulls = MakeHeelCurve({ { 0, 3 },
                                                         { 20, 3 },
                                                         { 30, 3 },
                                                         { 37, 6 },
                                                         { 50, 11.25f },
                                                         { 90, 15 },
                                                         { 110, 11.25f },
                                                         { 150, 3 },
                                                         { 170, 3 },
                                                         { 180, 3 } });
    const float angle = std::fabs(twa);
    float heel = (BoatType == Catamaran || BoatType == Trimaran ? s_MoreHulls : s_OneHull)->Evaluate(angle);
    if (OldHeelCoefCurve) heel *= OldHeelCoefCurve->Evaluate(angle);
    // The wind factor is 0.5 in a calm, 1 at 10 knots and 1.5 at 20 knots. The curves know only
    // the size of the angle, so the side comes back in here; signbit also counts -0 as negative.
    heel *= (std::signbit(twa) ? -1.f : 1.f) * float(0.05 * kKnotsPerMps * tws + 0.5) * sail.OldHeelCoef;
    // The clamp needs an OldWreckAngle that is not negative.
    return -ClampReal(heel, -OldWreckAngle, OldWreckAngle);
}

float CBoatParam::GetBoatSpeedCoefFromHeel(float heel) const
{
    const float angle = std::fabs(heel), loss = m_OldHeelLoss, wreck = OldWreckAngle;
    // Without a curve, or with one that has no keys, heeling costs no speed in the new sail
    // physics.
    if (IsNewSailPhysics)
        return BSCoefFromHeelCurve && BSCoefFromHeelCurve->GetKeyCount() ? BSCoefFromHeelCurve->Evaluate(angle) : 1;
    if (angle <= 0.16f) return 1;
    // The result can exceed 1 here. With a loss of 0.3, an angle of 0.2 gives 0.3 * (1.4 - 1.1) +
    // 1 = 1.09.
    if (angle < 0.3f) return loss * (7 * angle - 1.1f) + 1;
    // Falls with the angle, passes 1 at 0.775 and nears 1 - 0.19 * loss towards 0.87, because 1.55
    // - 2 * 0.87 = -0.19.
    if (angle < 0.87f) return (1.55f - 2 * angle) * loss + 1;
    if (angle < wreck) return (1 - ClampReal(wreck - angle, 0, 1) / (wreck - 0.87f)) * (1 - 0.19000006f * loss);
    return 0;
}

float CBoatParam::GetTillerDeceleration(float boatSpeed, float normedTiller, bool isLuffing) const
{
    // The curves for bearing away are optional. Without them, DecelerationFromTillerCurves serves
    // both directions, and without either the tiller costs no speed. The curves get the tiller
    // without its sign, so port and starboard cost the same.
    const auto& curves = !isLuffing && DecelerationFromTillerCurvesBearAway ? DecelerationFromTillerCurvesBearAway
                                                                            : DecelerationFromTillerCurves;
    return curves ? curves->Evaluate(boatSpeed, std::fabs(normedTiller)) : 0;
}
