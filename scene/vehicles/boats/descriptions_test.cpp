/*
 * Checks the descriptions of sails, boats and crew: the bytes they are stored as, the reading of
 * VPP files and old chunks, and the values that a sail or boat works out from its curves. Flat
 * curves, which have one value at every angle, make the expected numbers easy to work out by hand.
 */
#include "core/gm/gm_real.h"
#include "scene/vehicles/boats/boat_param.h"
#include "scene/vehicles/boats/team_desc.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"

#include <zlib.h>

namespace {

CMwNodRef<CFuncCurvesReal> Curves(std::initializer_list<std::pair<float, CCurveRef>> items)
{
    const CMwNodRef<CFuncCurvesReal> curves = new CFuncCurvesReal;
    for (const auto& [x, curve] : items) curves->Items.push_back({ x, curve });
    return curves;
}

} // namespace

// The form in which files store these objects must not change.
TEST(BoatDescriptions, StoredFormStaysTheSame)
{
    // A changed size points to an added or lost field; the checksum also reacts to a new order or
    // a new default value.
    const auto check = [](CMwNod& nod, size_t size, u32 crc) {
        const std::vector<u8> stored = Save(nod);
        EXPECT_EQ(stored.size(), size);
        EXPECT_EQ(crc32(0, stored.data(), u32(stored.size())), crc);
    };
    check(*CMwNodRef(new CBoatSail), 436, 0x1C048096);
    check(*CMwNodRef(new CBoatTeamMateActionDesc), 44, 0x1575EB9C);
    check(*CMwNodRef(new CBoatTeamMateLocationDesc), 32, 0xFC4D8BB0);
}

TEST(BoatDescriptions, ReadVppFilesAndReportTheirErrors)
{
    CFastString error;
    // Speeds are in knots and angles in degrees here: 10 knots are 5.1444 m/s, 45 degrees are
    // 0.7854 and 5 knots are 2.5722 m/s. Tabs, spaces and line ends separate the words alike.
    const auto curves = ParseVppFile("VPP_FILE4 1\r\n10 2\t45 5\n 90 7\n", &error);
    ASSERT_TRUE(curves) << error;
    ASSERT_EQ(curves->Items.size(), 1u);
    EXPECT_FLOAT_EQ(curves->Items[0].X, 5.1444f);
    const auto& keys = curves->Items[0].Curve->Track.Keys;
    ASSERT_EQ(keys.size(), 2u);
    EXPECT_FLOAT_EQ(keys[0].Time, 0.7853982f);
    EXPECT_FLOAT_EQ(keys[0].Value, 2.5722f);
    EXPECT_FLOAT_EQ(keys[1].Time, 1.5707964f);
    EXPECT_FLOAT_EQ(keys[1].Value, 3.60108f);

    // In the fourth text, curve 0 takes 5 as its wind speed and has one point (1, 2); the words
    // then run out at curve 1, long before the huge count is reached.
    const struct {
        const char *Text, *Error;
    } damaged[] = { { "VPP_FILE5 0", "unable to determine vpp file version!" },
                    { "", "unable to determine vpp file version!" },
                    { "VPP_FILE3", "failed to read curve count!" },
                    { "VPP_FILE3 4000000000 5 1 1 2", "failed to read wind speed in curve 1" },
                    { "VPP_FILE3 1 5 2 1 2 3", "failed to read speed in curve 0, point 1" } };
    for (const auto& [text, expected] : damaged) {
        // ParseVppFile appends to the text, so the last error has to go first.
        error.clear();
        EXPECT_FALSE(ParseVppFile(text, &error));
        EXPECT_EQ(error, expected);
    }
}

TEST(BoatSail, KnowsItsBestAnglesToTheWind)
{
    CBoatSail sail;
    // With 5 at every angle, speed times cosine is largest straight into the wind, at 0, and
    // straight away from it. The search goes in steps of one degree (0.0175) and stops short of
    // half a turn, hence the tolerance of 0.02.
    sail.SetVppCurves(Curves({ { 6, FlatCurve(5) } }).Get());
    EXPECT_FLOAT_EQ(sail.GetBestUpwindVmg(6), 5);
    EXPECT_EQ(sail.GetBestUpwindAngle(6, true), 0);
    EXPECT_NEAR(sail.GetBestDownwindVmg(6), 5, 0.001f);
    EXPECT_NEAR(sail.GetBestDownwindAngle(6, false), -kPi, 0.02f);

    sail.SetVppCurves(Curves({ { 6, FlatCurve(2) }, { 10, FlatCurve(4) } }).Get());
    // 4 lies below the first key and gets its value; 8 lies halfway between 6 and 10 and gets the
    // mean of 2 and 4.
    EXPECT_EQ(sail.GetVppSpeed(4, 1), 2);
    EXPECT_EQ(sail.GetVppSpeed(8, -1), 3);
    sail.VppCurves->Items.clear(); // a tool may empty the list like this
    EXPECT_EQ(sail.GetBestUpwindAngle(6, true), 0);
    sail.SetVppCurves(nullptr);
    EXPECT_EQ(sail.GetBestUpwindVmg(6), 0);
}

TEST(BoatSail, StandsOnTheSideAwayFromTheWind)
{
    CBoatSail sail;
    sail.SheetAngleMin = 0.1f;
    // Without curves the angle is 0.01, which SheetAngleMin raises to 0.1.
    EXPECT_EQ(sail.GetOptimalSailAngle(5, 0.5f, {}), -0.1f);
    EXPECT_EQ(sail.GetOptimalSailAngle(5, -0.5f, {}), 0.1f);
    sail.OptimalSailAngleCurves = Curves({ { 0, FlatCurve(0.5f) } });
    sail.OptimalSailAngleCurvesArray = { nullptr, Curves({ { 0, FlatCurve(0.7f) } }) };
    sail.OptimalSailAngleCurvesArray[1]->Id = CMwId("Genoa");
    // No set is named Code0, so the common curves apply.
    EXPECT_EQ(sail.GetOptimalSailAngle(5, -0.5f, CMwId("Code0")), 0.5f);
    EXPECT_EQ(sail.GetOptimalSailAngle(5, -0.5f, CMwId("Genoa")), 0.7f);
}

TEST(BoatSail, TellsWhichCurveIsMissing)
{
    CBoatSail sail;
    sail.SailId = CMwId("Jib");
    CFastString error;
    EXPECT_FALSE(sail.CheckCurves(&error)); // the sail has no type
    EXPECT_EQ(error, "");
    sail.SetMemberText("SailType", u"Genoa");
    sail.SetMemberText("SailType", u"None"); // this text is refused, so the sail stays a genoa
    // The key at 3.2 lies beyond half a turn and is dropped by the check, which leaves two.
    sail.VppCurves = Curves({ { 0, MakeCurve({ { 0, 1 }, { 3.1f, 2 }, { 3.2f, 3 } }) } });
    EXPECT_TRUE(sail.CheckCurves(&error));
    EXPECT_EQ(sail.VppCurves->Items[0].Curve->GetKeyCount(), 2u);
    sail.BSCoefCurves = new CFuncCurves2Real;
    sail.BSCoefCurves->Items = { { 0, Curves({ { 0, FlatCurve(1) }, { 1, nullptr } }) } };
    EXPECT_FALSE(sail.CheckCurves(&error));
    EXPECT_EQ(error, "[Sail] Jib, no curve for key BSCoefCurves[0] 1");
}

TEST(BoatParam, BoatSpeedDependsOnTheHeelAngle)
{
    CBoatParam param;
    const struct {
        float Heel, Coef;
    } cases[] = { { 0.1f, 1 }, { -0.25f, 1.195f }, { 0.4f, 1.225f }, { 0.6f, 1.105f }, { 0.9f, 0 } };
    for (const auto& [heel, coef] : cases) EXPECT_NEAR(param.GetBoatSpeedCoefFromHeel(heel), coef, 1e-5f) << heel;
    param.IsNewSailPhysics = true;
    // with IsNewSailPhysics, the speed depends on BSCoefFromHeelCurve, which has no keys here
    EXPECT_EQ(param.GetBoatSpeedCoefFromHeel(0.9f), 1);
}

// Chunk 8 holds half of the boat's width, and some numbers that are no longer used.
TEST(BoatParam, ReadsOldTunings)
{
    // The filler is the same number throughout, so a width of 10 shows that the right place was
    // read and doubled.
    constexpr const char* kReals = "00 00 80 3F ";
    std::string stored = "08 E0 10 0A  00 00 00 00  01 00 00 00 "; // BoatType: a catamaran
    for (u32 i = 0; i < 4; ++i) stored += kReals;
    stored += "00 00 A0 40 "; // half of the boat's width: 5 m
    for (u32 i = 0; i < 20; ++i) stored += kReals;
    stored += "00 00 00 3F "; // the wreck angle
    for (u32 i = 0; i < 12; ++i) stored += kReals;
    CBoatParam param;
    ASSERT_TRUE(Load(param, stored + "01 DE CA FA"));
    EXPECT_EQ(param.BoatType, CBoatParam::Catamaran);
    EXPECT_EQ(param.BoatWidth, 10);
    EXPECT_EQ(param.OldWreckAngle, 0.5f);
    EXPECT_EQ(param.WindIndicatorDistance, (GmVec3{ 1, 1, 1 }));
    param.SetMemberText("TillerAngleMax", u"3");
    // The text asks for 3, but the angle is held at an eighth of a turn.
    EXPECT_FLOAT_EQ(Member<float>(param, "TillerAngleMax"), 0.7853982f);
}
