/*
 * Checks how vehicle materials are saved, how MaterialId appears to tools, and that older chunks
 * still load their vibration values. The id tests go through ClassInfo and member text, as tools
 * do, instead of setting the field directly.
 */
#include "plug/vehicle/vehicle_material.h"

#include "core/members/member_path.h"
#include "tests/fixtures.h"
#include "tests/members.h"

#include <gtest/gtest.h>

TEST(VehicleMaterial, MembersAreSavedAndLoaded)
{
    ExpectMembersSurviveFile(CPlugVehicleMaterial::ClassInfo, { "VibrationMax", "VibrationSpeedCoef" });
    ExpectMembersSurviveFile(CPlugVehicleMaterialGroup::ClassInfo);
    CPlugVehicleMaterial material;
    EXPECT_EQ(Save(material).size(), 73u);
}

TEST(VehicleMaterial, KeepsTheLowByteOfItsId)
{
    CPlugVehicleMaterial material;
    // SetMaterialIdForTools casts to u8, so 300 becomes 300 - 256 = 44.
    const u32 id = 300;
    CPlugVehicleMaterial::ClassInfo.FindMember("MaterialId")->Set.Run(material, &id);
    EXPECT_EQ(material.MaterialId, 44);
    EXPECT_EQ(Member<u32>(material, "MaterialId"), 44u);
}

TEST(VehicleMaterial, ShowsItsIdAsANumber)
{
    CPlugVehicleMaterial material;
    CFastStringInt text;
    EXPECT_EQ(material.SetMemberText("MaterialId", u"9"), kParamDone);
    EXPECT_EQ(material.GetMemberText("MaterialId", &text), kParamDone);
    EXPECT_EQ(text, u"9");
}

TEST(VehicleMaterial, ReadsTheVibrationOfOldFiles)
{
    const std::string idAndVibration = "07  00 00 00 40  00 00 40 40 ", nod = "FF FF FF FF ";
    const std::string factors = "00 00 80 3F  00 00 80 3F  00 00 80 3F  00 00 80 3F ";
    // In each layout the speed coefficient, 2, comes before the maximum, 3. The layouts differ in
    // what surrounds the pair.
    for (const std::string& chunk : {
             "01 10 0F 09  07  01 00 00 00 " + nod + "00 00 00 40  00 00 40 40",
             "08 10 0F 09 " + idAndVibration + "00 00 00 00 " + nod + nod + nod + nod,
             "0E 10 03 0A " + idAndVibration, // a chunk under the older class id
             "10 10 0F 09  01 00 00 00 " + factors + idAndVibration + "00 00 00 00  00 00 00 00  00 00 00 00",
         }) {
        SCOPED_TRACE(chunk);
        CPlugVehicleMaterial material;
        ASSERT_TRUE(Load(material, chunk + "01 DE CA FA"));
        EXPECT_EQ(material.MaterialId, 7);
        EXPECT_EQ(material.VibrationSpeedCoef, 2);
        EXPECT_EQ(material.VibrationMax, 3);
        // Loading an old chunk must leave this field at its default of 0.05.
        EXPECT_EQ(material.M7_BumpReplacementSpeedCoef, 0.05f);
    }
}
