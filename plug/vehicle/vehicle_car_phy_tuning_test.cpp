/*
 * Checks the car tuning from two sides: the values that tools and the simulation read, and the
 * bytes that files hold. Some tests write an object by hand as hex text, made of a chunk id, its
 * fields and an end marker, pass it to Load and look at what the fields became. Others save a
 * fresh object and compare sizes, byte positions or checksums. The tests share only the constants
 * and helpers at the top, and each builds its own tunings, so their order does not matter.
 */
#include "plug/vehicle/vehicle_car_phy_tuning.h"

#include "core/log.h"
#include "plug/vehicle/vehicle_camera_race3_model.h"
#include "tests/fixtures.h"
#include "tests/members.h"

#include <gtest/gtest.h>

namespace {

using CTuning = CPlugVehicleCarPhyTuning;
using CReals = std::vector<float>;
using CKeys = CFastBuffer<SCurveKey>;

// The spaces keep the bytes of neighbouring pieces apart when a test joins them.
const std::string kEndBytes = " 01 DE CA FA", kOne = " 00 00 80 3F ", kTwo = " 00 00 00 40 ";
// The first object within a file: a curve through (0, 0) and (10, 2).
const std::string kCurve = R"(01 00 00 00  00 A0 01 05
    01 20 00 05  02 00 00 00  00 00 00 00  00 00 20 41
    00 A0 01 05  02 00 00 00  00 00 00 00  00 00 00 40
    01 DE CA FA )";

std::string Word(u32 value) { return ToHex({ reinterpret_cast<const u8*>(&value), sizeof value }); }

// Returns `count` values of 32 bits that are valid for any field of a chunk, except for the length of a list.
std::string Blanks(u32 count) { return ToHex(std::vector<u8>(count * sizeof(u32), 0xFF)); }

} // namespace

TEST(CarTuning, ToolsSeeMaxSpeedInKilometresPerHour)
{
    CTuning tuning;
    EXPECT_EQ(Member<float>(tuning, "MaxSpeed"), 200);
    EXPECT_FLOAT_EQ(tuning.MaxSpeed, 55.55556f);
    ASSERT_EQ(tuning.SetMemberText("MaxSpeed", u"360"), 0);
    EXPECT_EQ(tuning.MaxSpeed, 100);
}

// The three lists must grow and shrink together. GearAdd repeats the last entry of each, so the
// eighth ratio is again 56.
TEST(CarTuning, GearAddAndGearSubChangeAllGearLists)
{
    CTuning tuning;
    ASSERT_EQ(tuning.SetMemberText("GearAdd", u""), 0);
    EXPECT_EQ(tuning.GearRatios, (CReals{ 338, 297, 207, 143, 100, 84, 56, 56 }));
    EXPECT_EQ(tuning.AutoGearMaxRPMs.at(7), 1);
    EXPECT_EQ(tuning.AutoGearMinRPMs.at(7), 0.625f);
    EXPECT_EQ(ValueOfGear(tuning.GearRatios, 1), 297);
    EXPECT_EQ(ValueOfGear(tuning.GearRatios, 20), 56);

    // Eight gears are left at this point, so the ninth GearSub meets empty lists. GearAdd then has
    // no last entry to repeat and leaves them empty.
    for (int i = 0; i < 9; ++i) tuning.GearSub();
    tuning.GearAdd();
    EXPECT_EQ(tuning.GearRatios.size() + tuning.AutoGearMaxRPMs.size() + tuning.AutoGearMinRPMs.size(), 0u);
    EXPECT_EQ(ValueOfGear(tuning.GearRatios, 0), 0);
}

// These numbers pin the file layout. A change here means that the bytes written for a default
// tuning have changed.
TEST(CarTuning, NewTuningsKeepTheirStoredSize)
{
    CTuning tuning;
    const std::vector<u8> body = Save(tuning);
    EXPECT_EQ(body.size(), 5192u);

    const std::string text = ToHex(body), curveStart = "00 A0 01 05 01 20 00 05";
    u32 curves = 0;
    // Searching from `at + 1` steps past the previous match; otherwise the loop would find the
    // same curve for ever.
    for (size_t at = 0; (at = text.find(curveStart, at + 1)) != text.npos;) ++curves;
    EXPECT_EQ(curves, 48u);
    const size_t accel = text.find("24 D0 0E 09 01 00 00 00 00 A0 01 05 01 20 00 05 06 00 00 00 00 00 C8 C2");
    // A byte takes three characters of hex text, so the two chunk ids must lie 108 bytes apart.
    EXPECT_EQ(text.find("26 D0 0E 09"), accel + 108 * 3);

    CPlugVehicleCameraRace3Model camera;
    EXPECT_EQ(Save(camera).size(), 656u);
}

TEST(CarTuning, MembersAreSavedAndLoaded)
{
    // The names listed are the exceptions: members that tools see but files leave out, as the
    // header notes beside each field. A new member of that kind must be added here.
    ExpectMembersSurviveFile(CTuning::ClassInfo,
                             { "DamperForceFromNormLength", "AngularSpeedYImpulseBlend", "Drifting_SlipAngleHSpeedMin",
                               "Drifting_SlipAngleHSpeedMax", "AerialForce_AngleMinDeg", "AerialForce_Duration",
                               "AerialForce_Base", "AerialForce_VelYMin", "AerialMove_Duration", "AerialMove_Dist",
                               "AerialMove_SpeedMin", "AerialMove_SpeedMax", "WheelNormalEnv_WidthCoef2" });
    ExpectMembersSurviveFile(CPlugVehicleCameraRace3Model::ClassInfo, { "StickToIdeal" });
}

// Some old values are converted rather than copied. Chunk 0x00C, for example, stores 0 for Old02
// and 1 for Old01, the reverse of the enum. Chunk 0x07E holds a single camera reference, which
// becomes a list of one, or an empty list if the reference is blank.
TEST(CarTuning, OldChunksAreBroughtUpToDate)
{
    const struct {
        u32 Chunk;
        std::string Data;
        bool (*Holds)(const CTuning&);
    } cases[] = {
        { 0x003, kOne + kOne + kTwo,
          [](auto& it) {
              // The last of the three numbers becomes a curve with a single key, which is constant
              // over speed.
              return it.SideSlipTorqueFromSpeed->Track.Keys == CKeys{ { 0, 2 } };
          } },
        { 0x005, kTwo, [](auto& it) { return it.AirGravityCoef == 2; } },
        { 0x008, kOne + kTwo, [](auto& it) { return it.TurboRedAccelCoef == 2; } },
        { 0x00A, kOne + kOne, [](auto& it) { return it.AirAngularFluidFrictionCoef2 == 0; } },
        { 0x00C, Word(0), [](auto& it) { return it.DamperModel == EVehicleDamperModel::Old02; } },
        { 0x00C, Word(1), [](auto& it) { return it.DamperModel == EVehicleDamperModel::Old01; } },
        { 0x02A, kCurve, [](auto& it) { return it.AntiWallHitForceFromSpeed == it.SideFrictionFromSpeed; } },
        { 0x02F, Word(7), [](auto& it) { return it.TurboRedAccelCoefDuration == 7; } },
        { 0x050, Blanks(28) + Word(1) + kTwo + Blanks(2), [](auto& it) { return it.GearRatios == CReals{ 2 }; } },
        { 0x07E, Word(1) + Word(0x090EF000) + kEndBytes, [](auto& it) { return it.CameraModels.size() == 1; } },
        { 0x07E, Blanks(1), [](auto& it) { return it.CameraModels.empty(); } },
        { 0x089, Word(4) + kCurve + Blanks(15),
          [](auto& it) {
              // Up to version 4 the key positions are in metres a second, so 10 becomes 36 km/h
              // while the force of 2 stays. The next case shows that version 5 leaves 10 alone.
              return it.DragForceFromFrontSpeed->Track.Keys == CKeys{ { 0, 0 }, { 36, 2 } };
          } },
        { 0x089, Word(5) + kCurve + Blanks(15),
          [](auto& it) { return it.DragForceFromFrontSpeed->Track.GetLastTime() == 10; } },
        { 0x08A, Word(1) + Blanks(8) + kTwo,
          [](auto& it) { return it.Normal_InputSteerSensitivity == 2 && it.Drifting_InputSteerSensitivity == 2; } },
        { 0x08B, Word(5) + Blanks(11) + Word(300) + Word(0),
          [](auto& it) {
              return it.AntiWallHitDurationFromSpeed->Track.Keys == CKeys{ { 0, 300 } };
          } },
        { 0x08D, Word(3) + Blanks(3) + kOne + kTwo + Blanks(2),
          [](auto& it) { return it.AfterJumpOrientationForceDuration == 1 && it.AfterJumpOrientationForceCoef == 0; } },
    };
    for (const auto& [chunk, data, holds] : cases)
        for (u32 classId : { 0x090ED000, 0x0A029000 }) {
            // The low 12 bits of the id are the chunk number. Both class ids must lead to the same
            // chunks.
            const std::string file = Word(classId | chunk) + data + kEndBytes;
            CTuning tuning;
            // `holds` runs only after a successful load, since some of the checks follow curve
            // references that loading sets.
            EXPECT_TRUE(Load(tuning, file) && holds(tuning)) << file;
        }
}

TEST(CarTuning, AnOldCurveOfTwoTuningsIsConvertedOnce)
{
    const auto tuningWith = [](u32 place, const std::string& curve) {
        return Word(place) + Word(0x0A029000) + Word(0x090ED089) + Word(4) + curve + Blanks(15) + kEndBytes;
    };
    // Objects in a file are numbered: the first tuning is 1, so its curve must be 2. The second
    // tuning, number 3, names that curve by number alone and thus shares it.
    const std::string asSecond = Word(2) + kCurve.substr(Word(1).size());
    CPlugVehiclePhyTunings list;
    ASSERT_TRUE(Load(list, Word(0x0A030000) + Word(10) + Word(2) + tuningWith(1, asSecond) + tuningWith(3, Word(2)) +
                               Word(0) + kEndBytes));
    // Converting once for each tuning would give 10 * 3.6 * 3.6 = 129.6.
    for (u32 i : { 0, 1 })
        EXPECT_EQ(static_cast<CTuning&>(*list.Tunings.at(i)).DragForceFromFrontSpeed->Track.GetLastTime(), 36);
}

TEST(CarTuning, ReadsKnownAndRefusesNewerChunkVersions)
{
    const struct {
        u32 Chunk;
        // The index is the version, and the entry is how many words follow the version number.
        // Counts can fall as well as rise, since versions also drop fields.
        std::vector<u32> WordsByVersion;
        u32 Lists = 0;
    } cases[] = {
        { 0x089, { 1, 2, 6, 5, 16, 16, 17 } },
        { 0x08A, { 8, 9, 10 } },
        { 0x08B, { 8, 9, 8, 10, 11, 13, 14, 15, 14, 9, 9, 15, 16, 18, 19, 20, 21, 22, 23, 24, 27, 30 } },
        { 0x08C, { 4, 5 } },
        { 0x08D, { 2, 4, 5, 7, 6 } },
        { 0x090, { 9 } },
        { 0x091, { 9, 10, 12, 12, 13, 14 } },
        { 0x093, { 6, 7 } },
        { 0x094, { 6, 8 } },
        { 0x096, { 15, 15, 16 }, 3 },
    };
    for (const auto& [chunk, words, lists] : cases) {
        // A zero word is an empty list. Blanks would not do here, because they are not a valid
        // length.
        const std::string id = Word(0x090ED000 | chunk), end = ToHex(std::vector<u8>(lists * sizeof(u32))) + kEndBytes;
        SCOPED_TRACE(id);
        CTuning tuning;
        for (u32 version = 0; version < words.size(); ++version)
            EXPECT_TRUE(Load(tuning, id + Word(version) + Blanks(words[version]) + end)) << version;
        // Capturing starts after the good loads, so the text holds just the refusal.
        const CLogCapture log;
        // The data is that of the newest known version, so the version number alone causes the
        // refusal.
        EXPECT_FALSE(Load(tuning, id + Word(u32(words.size())) + Blanks(words.back()) + end));
        EXPECT_TRUE(log.Text.starts_with("Physics data was saved by a newer program")) << log.Text;
    }
}

TEST(CarTuning, EvaluatingATuningKeepsItsCrc)
{
    CPlugVehiclePhyTunings list;
    EXPECT_EQ(Member<CFastString>(list, "Crc"), "");
    CTuning& tuning = *new CTuning;
    list.Add(&tuning);
    tuning.SlipAccelScale = 2;
    const CFastString crc = list.GetCrc();
    EXPECT_EQ(crc.size(), 8u);

    // The second round shows that evaluating a curve leaves nothing behind that alters later
    // results.
    for (int round = 0; round < 2; ++round) {
        // Halfway between 50 at 0 km/h and 1 at 100 km/h.
        EXPECT_FLOAT_EQ(EvaluateAtSpeed(tuning.AccelCurve, SpeedFromKmh(50)), 25.5f);
        // The curve gives 50 at rest, and SlipAccelScale doubles it.
        EXPECT_EQ(tuning.GetAccelWhileSlipping(0), 100);
        EXPECT_EQ(tuning.GetDamperLoad(0.3f), 1); // always 1, because this damper has no travel
        EXPECT_FLOAT_EQ(tuning.GetDonutSpeed(5), 30 / 3.6f);
    }
    EXPECT_EQ(list.GetCrc(), crc);
    // SlipAccelScale is not saved, so the loaded tuning has 1 instead of 2. The equal checksum
    // shows that such fields do not count in it.
    EXPECT_EQ(LoadFile<CPlugVehiclePhyTunings>(SaveFile(list, kSaveCompressed))->GetCrc(), crc);

    tuning.DamperLengthMax = 4;
    // With a travel of 4, a length of 1 is three quarters compressed: (4 - 1) / 4 = 0.75, halfway
    // between the loads 2 and 3.
    EXPECT_EQ(tuning.GetDamperLoad(1), 2.5f);
    EXPECT_NE(list.GetCrc(), crc);
    // The list has one tuning, so index 1 selects none and there is no checksum.
    list.SelectedIndex = 1;
    EXPECT_EQ(list.GetCrc(), "");
}
