/*
 * Saves objects as text, loads them again and compares them, then reads text with errors to see
 * what is reported and what is still read. The tests that go through files first create a
 * CInstallation and set g_ClassesLoadableFromXml. That list is global and keeps its value after a
 * test, so each of them sets the classes it needs. ListsInTheTextReplaceDefaultLists calls
 * ReadMembersXml and WriteMembersXml on elements directly and needs neither.
 */
#include "system/text_form.h"

#include "core/log.h"
#include "curve/curves.h"
#include "curve/keys.h"
#include "plug/vehicle/vehicle_car_phy_tuning.h"
#include "system/archive_nod.h"
#include "tests/installation.h"
#include "tests/test_classes.h"

#include <gtest/gtest.h>

// Returns null both when loading fails and when the object is of another class. The class test is
// what makes the static_cast valid.
static CMwNodRef<CTestTexts> LoadTexts(std::u16string_view path)
{
    const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromPath(path);
    return nod && nod->IsKindOf(CTestTexts::ClassInfo.ClassId) ? static_cast<CTestTexts*>(nod.Get()) : nullptr;
}

TEST(TextForm, KeepsEveryMember)
{
    CInstallation files;
    g_ClassesLoadableFromXml = { CTestTexts::ClassInfo.ClassId };
    {
        // This object is gone before the file is loaded, so the values compared below come from
        // the text.
        const CMwNodRef<CTestTexts> nod(new CTestTexts);
        nod->Name = CMwId("Main");
        nod->Title = u"\u00E9t\u00E9 <1>";
        nod->Count = -1234567;
        nod->Weights = { 1, 0.5f, 100, 12345.678f };
        nod->Season = ESeason::Winter;
        nod->Part = new CTestTexts;
        nod->Part->Count = 5;
        nod->Parts = { nod->Part };
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\A.Kvz.xml", *nod));
    }
    // The ending is written "Kvz" here, so finding XML in the file also shows that its case does
    // not matter.
    const std::string text = files.Disk.Read("user/A.Kvz.xml");
    EXPECT_NE(text.find("<Count>-1234567</Count>\n"), text.npos) << text;
    // Each number but the last is padded to five characters: "1" gets four spaces, "0.5" and "100"
    // get two each.
    EXPECT_NE(text.find("<Weights>1    0.5  100  12345.678</Weights>\n"), text.npos) << text;
    const CMwNodRef<CTestTexts> nod = LoadTexts(u":user:\\A.Kvz.xml");
    ASSERT_TRUE(nod);
    EXPECT_EQ(nod->Name, CMwId("Main"));
    EXPECT_EQ(nod->Title, u"\u00E9t\u00E9 <1>");
    EXPECT_EQ(nod->Count, -1234567);
    EXPECT_EQ(nod->Weights, (CFastBuffer<float>{ 1, 0.5f, 100, 12345.678f }));
    EXPECT_EQ(nod->Season, ESeason::Winter);
    ASSERT_TRUE(nod->Part);
    EXPECT_EQ(nod->Part->Count, 5);
    // Part and Parts[0] were one object when saved. Only their counts are compared, so the test
    // does not ask for one shared object after loading.
    ASSERT_EQ(nod->Parts.size(), 1u);
    EXPECT_EQ(nod->Parts[0]->Count, 5);
}

// The text lists the times of a curve first, which make its keys. The values then go into these keys.
TEST(TextForm, KeepsCurves)
{
    CInstallation files;
    g_ClassesLoadableFromXml = { ClassIdOf<CFuncKeysReal>, ClassIdOf<CFuncKeysNatural> };
    const CMwNodRef<CFuncKeysNatural> steps = new CFuncKeysNatural;
    steps->AppendKey({ 3, 7 });
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\Curve.kvz.xml",
                                                 *MakeCurve({ { 0, 1 }, { 1, -INFINITY }, { 2, NAN }, { 3, 5 } })));
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\Steps.kvz.xml", *steps));
    const CMwNodRef<CMwNod> curve = CSystemArchiveNod::LoadNodFromPath(u":user:\\Curve.kvz.xml"),
                            naturals = CSystemArchiveNod::LoadNodFromPath(u":user:\\Steps.kvz.xml");
    ASSERT_TRUE(curve && naturals);
    // The infinite value survives, but the NaN at 2 is read as 0.
    EXPECT_EQ(static_cast<CFuncKeysReal&>(*curve).Track.Keys,
              (CFastBuffer<SCurveKey>{ { 0, 1 }, { 1, -INFINITY }, { 2, 0 }, { 3, 5 } }));
    EXPECT_EQ(static_cast<CFuncKeysNatural&>(*naturals).Track.Keys, steps->Track.Keys);
}

// A new object may already have elements in its lists, such as the gears of a car. Those in the text replace them.
TEST(TextForm, ListsInTheTextReplaceDefaultLists)
{
    CPlugVehicleCarPhyTuning car;
    CFastString errors;
    TiXmlDocument text;
    // The name of the root element does not matter here, because ReadMembersXml looks only at the
    // members inside it.
    text.Parse("<Car><GearRatios>300 200</GearRatios></Car>");
    EXPECT_TRUE(ReadMembersXml(*text.RootElement(), car, nullptr, &errors)) << errors;
    EXPECT_EQ(car.GearRatios, (CFastBuffer<float>{ 300, 200 }));

    // A text file holds Xs and Curves as two members, though the class keeps both in one list, Items.
    CFuncCurvesReal curves, copy;
    curves.Items = { { 1, FlatCurve(5) }, { 2, FlatCurve(6) } };
    TiXmlElement element("Curves");
    // The && makes the writing finish before `copy` reads the same element.
    EXPECT_TRUE(WriteMembersXml(curves, element, &errors) && ReadMembersXml(element, copy, nullptr, &errors)) << errors;
    ASSERT_EQ(copy.Items.size(), 2u);
    EXPECT_EQ(copy.Items[1].X, 2);
    EXPECT_EQ(EvaluateCurve(copy.Items[1].Curve, 0), 6);
}

TEST(TextForm, ReportsUnreadableValuesAndReadsTheRest)
{
    CInstallation files;
    g_ClassesLoadableFromXml = { CTestTexts::ClassInfo.ClassId };
    // The first Part makes an object with a Count of 7. The two later ones fail, one for its
    // Action and one for its missing file, and must leave that object in place.
    files.Disk.Write("user/A.kvz.xml", "<CTestTexts><x>1</x><Season>May</Season><Part><Count>7</Count></Part>"
                                       "<Part Action='Make'/><Count Conv='x'>1</Count><Part>B.kvz.xml</Part>"
                                       "<Weights Conv='DegToRad'>180 x 0</Weights></CTestTexts>");
    CLogCapture log;
    const CMwNodRef<CTestTexts> nod = LoadTexts(u":user:\\A.kvz.xml");
    ASSERT_TRUE(nod);
    EXPECT_EQ(nod->Part->Count, 7);
    // The word x is left out of the list without a line in the log, so 180 degrees and 0 remain,
    // the first as pi.
    ASSERT_EQ(nod->Weights.size(), 2u);
    EXPECT_NEAR(nod->Weights[0], 3.14159f, 1e-5f);
    // The whole log is compared, so the lines must follow the order of the elements, and nothing
    // else may be logged.
    EXPECT_EQ(log.Text, "while loading xml A.kvz.xml\r\n"
                        "Unknown parameter : x\r\n"
                        "Bad parameter value : <Season>May</Season>, expecting {Summer, Winter}\r\n"
                        "Unknown Action attribute : Make\r\n"
                        "Unknown Conv attribute : x\r\n"
                        "File not found : B.kvz.xml\r\n\n");
    // The list still names only CTestTexts, so its base class is refused.
    files.Disk.Write("user/C.kvz.xml", "<CMwNod/>");
    EXPECT_FALSE(CSystemArchiveNod::LoadNodFromPath(u":user:\\C.kvz.xml")) << "not a class that text files may make";
}
