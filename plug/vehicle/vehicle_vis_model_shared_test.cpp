/*
 * Feeds hand-written hex text, or the output of Save, to Load and compares the fields that result.
 * The tests cover the round trip of members, older chunk layouts, values worked out while loading
 * and the largest accepted number of material groups. Each hex file is a run of chunks, a chunk id
 * followed by its data, closed by kEndText.
 */
#include "plug/vehicle/vehicle_vis_model_shared.h"

#include "plug/vehicle/vehicle_material.h"
#include "tests/fixtures.h"
#include "tests/members.h"

#include <gtest/gtest.h>

namespace {

// Returns names as files hold them: each name is a number here, with its unused flag. In a file, kNameVersion stands
// before the first name.
std::string Names(std::initializer_list<u8> numbers)
{
    // A number fills the low byte of a little-endian 32-bit value and the flag after it is zero,
    // so 11 becomes 0B 00 00 00, then 00 00 00 00.
    std::string text;
    for (u8 number : numbers) text += ToHex({ &number, 1 }) + "00 00 00  00 00 00 00 ";
    return text;
}
// kNameVersion may appear just once in a file, so the cases below put it in their names chunk and
// leave it out of the wheels. Chunk ids are little-endian too: 06 80 0E 09 is 0x090E8006.
const std::string kNameVersion = "03 00 00 00 ", kOneVariant = "06 80 0E 09  01 00 00 00 ", kEndText = "01 DE CA FA";

} // namespace

TEST(VehicleVisModelShared, MembersAreSavedAndLoaded)
{
    // Members are left out of the round trip by substring, so a new member whose name contains one
    // of these words is silently left out as well.
    std::vector<std::string_view> notStored;
    for (const SMwMemberInfo& member : CPlugVehicleVisModelShared::ClassInfo.Members)
        for (const char* word : { "PilotHead", "Twist", "Jitter", "RigidPart" })
            if (std::string_view(member.Name).find(word) != std::string_view::npos) notStored.push_back(member.Name);
    ExpectMembersSurviveFile(CPlugVehicleVisModelShared::ClassInfo, notStored);

    // MinAngle starts at 0 in SPlugVehiclePartMotion itself, so the -0.1309 expected for the hood,
    // about -7.5 degrees, has to be set by the constructor of the model.
    CPlugVehicleVisModelShared model;
    EXPECT_EQ(model.ClassInfo.FindMember("RigidPartIdTrunkGravityCoef")->Id(), 0x090E8057u);
    EXPECT_EQ(Member<float>(model, "RigidPartIdRDoorMaxAngleRebound"), 0.5f);
    EXPECT_EQ(Member<float>(model, "RigidPartIdHoodMinAngle"), -0.1309f);
}

TEST(VehicleVisModelShared, ReadsSharedEntriesOfEveryFileLayout)
{
    // The file holds the steered joint (13) before the suspended one (12). The numbers are out of
    // sequence so that swapping the two would fail the comparison below.
    const std::string wheel = "01 00 00 00 " + Names({ 11, 13, 12, 14 });
    // The first layout stores neither a detail level nor a steerable flag, so 0 and true are
    // expected. The other two store level 5 and a zero flag. Names 3, 4 and 15 in the last layout
    // are read but not compared.
    const struct {
        std::string Names, Wheels;
        u32 DetailLevel;
        bool IsSteerable;
    } cases[] = {
        { "07 80 0E 09 " + kNameVersion + Names({ 1, 2 }), "08 80 0E 09 " + wheel + "03 00 00 00 ", 0, true },
        { "0E 90 03 0A " + kNameVersion + Names({ 1, 2 }) + "05 00 00 00 ", // a chunk under the older class id
          "0F 80 0E 09 " + wheel + "03 00 00 00  00 00 00 00 ", 5, false },
        { "10 80 0E 09 " + kNameVersion + Names({ 1, 2, 3, 4 }) + "05 00 00 00 ",
          "15 80 0E 09 " + wheel + Names({ 15 }) + "03 00 00 00  00 00 00 00 ", 5, false },
    };
    const std::string rest = "0A 80 0E 09  01 00 00 00 " + Names({ 21 }) + R"(01 00 00 00
        0B 80 0E 09  01 00 00 00  00 00 00 00  FF FF FF FF  00 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00
        11 80 0E 09  0A 00 00 00  00 00 00 00  01 00 00 00  09 00 00 00
        0C 80 0E 09  01 00 00 00  02 00 00 00  06 00 00 00  08 00 00 00     // a group of two surfaces
    )";
    for (const auto& [names, wheels, detailLevel, isSteerable] : cases) {
        SCOPED_TRACE(names);
        // Each old layout is loaded, saved and loaded again, so the checks on the second model
        // cover both the reading of old chunks and the writing of the current ones.
        CPlugVehicleVisModelShared old, model;
        ASSERT_TRUE(Load(old, kOneVariant + names + wheels + rest + kEndText));
        ASSERT_TRUE(Load(model, Save(old)));
        const SPlugVehicleRigNames& entry = model.SharedEntries.at(0);
        const SPlugVehicleRigNames::SWheel& first = entry.Wheels.at(0);
        EXPECT_EQ((std::vector{ entry.DetailLevel, entry.PilotHeadJoint.Value, entry.MainLight.Value,
                                first.WheelJoint.Value, first.SuspendedJoint.Value, first.SteeredJoint.Value,
                                first.Projector.Value, first.PhysicsWheel, entry.Lights.at(0).Light.Value }),
                  (std::vector<u32>{ detailLevel, 1, 2, 11, 12, 13, 14, 3, 21 }));
        EXPECT_EQ(first.IsSteerable, isSteerable);
        EXPECT_TRUE(entry.Lights[0].IsRear);
        EXPECT_EQ(model.MaterialGroups.at(0)->MaterialIds, (CFastBuffer<u32>{ 6, 8 }));
    }
}

TEST(VehicleVisModelShared, LoadingMarksSuspensionsAndSetsDamageThresholds)
{
    CPlugVehicleVisModelShared saved, model;
    saved.DamageRelSpeedThreshold_Base = 10;
    saved.DamageRelSpeedThreshold_Top = 3;
    saved.SharedEntries.resize(2);
    saved.SharedEntries[1].DetailLevel = 7;
    auto& dampers = saved.SharedEntries[1].Dampers;
    dampers.resize(2);
    // Both dampers carry the same name, but in different joints: only a match in DamperJoint may
    // set Stretches.
    dampers[0].DamperJoint = dampers[1].TopJoint = CMwId("RLSusp");
    ASSERT_TRUE(Load(model, Save(saved)));

    // Zones 0 to 7 take the base threshold of 10 and the last zone takes the top one, 3.
    EXPECT_EQ(model.DamageRelSpeedThresholds, (std::array<float, 9>{ 10, 10, 10, 10, 10, 10, 10, 10, 3 }));
    ASSERT_EQ(model.FindEntryIndex(7), 1u);
    EXPECT_EQ(model.FindEntryIndex(8), 0u);
    EXPECT_TRUE(model.SharedEntries[1].Dampers.at(0).Stretches);
    EXPECT_FALSE(model.SharedEntries[1].Dampers.at(1).Stretches);
}

TEST(VehicleVisModelShared, OldRearLightsUseTheDetailsMaterial)
{
    CPlugVehicleVisModelShared model;
    GiveMembersOwnValues(model);
    // Without this check the test could pass on a model whose two materials were equal before
    // loading.
    ASSERT_NE(model.Look.MaterialLightRear, model.Look.MaterialDetails);
    ASSERT_TRUE(Load(model, "1C 80 0E 09  FF FF FF FF " + kEndText));
    EXPECT_TRUE(model.Look.MaterialDetails);
    EXPECT_EQ(model.Look.MaterialLightRear, model.Look.MaterialDetails);
}

TEST(VehicleVisModelShared, LimitsTheNumberOfMaterialGroups)
{
    // The counts are little-endian: 50 C3 is 50000, the largest accepted, and 51 C3 is 50001.
    for (const auto& [count, isFine] : { std::pair("50 C3 00 00", true), { "51 C3 00 00", false } }) {
        std::string groups;
        for (u32 i = 0; i < 50001; ++i) groups += "00 00 00 00 ";
        // Each empty group takes 12 characters of text, so this keeps exactly 50000 of them. The
        // refused case has data for all its 50001 groups, so it fails because of the count and not
        // because the text ends early.
        if (isFine) groups.resize(50000 * 12);
        CPlugVehicleVisModelShared model;
        EXPECT_EQ(Load(model, std::string("0C 80 0E 09 ") + count + groups + kEndText), isFine);
    }
}
