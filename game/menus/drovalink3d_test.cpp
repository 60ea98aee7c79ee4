/*
 * Checks moods, styles and worlds by their default values, their saved bytes and what survives a
 * trip through XML. The file tests put their input on the disk of a CInstallation or save it
 * there, then load it through the data folder, so they also cover the choice of class by file
 * ending. The last test parses XML from memory and calls ReadXml directly.
 */
#include "game/menus/drovalink3d_world.h"

#include "core/log.h"
#include "tests/installation.h"
#include "tests/nearly.h"

#include "tests/fixtures.h"

#include <zlib.h>

TEST(Drovalink3d, NewMoodsAndStylesHaveTheirDefaults)
{
    const CMwNodRef<CGameDrovalink3dMood> mood = new CGameDrovalink3dMood;
    const std::vector<u8> bytes = Save(*mood);
    EXPECT_EQ(bytes.size(), 132u);
    // The checksum covers the content of the 132 bytes, so a changed default fails here even if
    // the size stays the same.
    EXPECT_EQ(crc32(0, bytes.data(), u32(bytes.size())), 0x5456F2B8u);
    const CMwNodRef<CGameDrovalink3dStyle> style = new CGameDrovalink3dStyle;
    // A new style has no mood, and box styles are not part of the chunk, so these few bytes are
    // all there is.
    EXPECT_EQ(ToHex(Save(*style)), ToHex(Hex("00 10 18 03  00 00 00 00  FF FF FF FF  01 DE CA FA")));
}

TEST(Drovalink3d, CloudColorsSplitIntoScaleAndSrgb)
{
    const CMwNodRef<CGameDrovalink3dMood> mood = new CGameDrovalink3dMood;
    // The scale is the largest component, 3. Dividing by it leaves 1, 0.5 and 0, and a linear 0.5
    // is about 0.7354 in sRGB.
    mood->CloudsRgbMin = { 3, 1.5f, 0 };
    EXPECT_EQ(Member<float>(*mood, "CloudsRgbMinScale"), 3);
    EXPECT_LT(Distance(Member<GmColor>(*mood, "CloudsRgbMinSrgb"), GmColor{ 1, 0.7354f, 0 }), 1e-4f);
    // A new scale keeps the proportions: doubling it from 3 to 6 turns 3, 1.5, 0 into 6, 3, 0.
    mood->SetMemberText("CloudsRgbMinScale", u"6");
    EXPECT_NEARLY(mood->CloudsRgbMin, GmColor({ 6, 3, 0 }));
    // A scale of 0 is ignored. Applying it would turn the colour black and lose its proportions.
    mood->SetMemberText("CloudsRgbMinScale", u"0");
    EXPECT_NEARLY(mood->CloudsRgbMin, GmColor({ 6, 3, 0 }));
    // The other colour was not touched, so its scale is still the default.
    EXPECT_EQ(Member<float>(*mood, "CloudsRgbMaxScale"), 1);
}

TEST(Drovalink3d, StyleFilesUseTheSkyImageBesideThem)
{
    CInstallation files;
    // Only the .tga file exists, so the search has to go on after the .exr name finds nothing.
    files.Disk.Write("app/GameData/MenuSkyGradientV.tga");
    files.Disk.Write("app/GameData/A.Drovalink3dStyle.xml", R"(<Style><BoxStyles>
        <BoxStyle Name="Board" Color="0 0 0" ColorRgb="FF0080" Gloss="0.3"/></BoxStyles><Mood LDir0_Intens="4"/></Style>)");
    const auto style =
        LoadNodRefFromFid<CGameDrovalink3dStyle>(*files->GetDataFolder()->GetFidByPath(u"A.Drovalink3dStyle.xml"));
    ASSERT_TRUE(style && style->BoxStyles.size() == 1);
    // The black of "Color" has lost to "ColorRgb", whose last byte, hexadecimal 80, is 128 of 255.
    EXPECT_NEARLY(style->BoxStyles[0].Color, GmVec3({ 1, 0, 128 / 255.f }));
    EXPECT_EQ(style->Mood->LDir0.Intens, 4);
    ASSERT_TRUE(style->Mood->FidImageSkyGradientV);
    EXPECT_EQ(style->Mood->FidImageSkyGradientV->FileName, u"MenuSkyGradientV.tga");

    CGameDrovalink3dStyle other;
    // "Board" is in both styles and "Pole" only in this one. The merge replaces the first in place
    // and keeps the second, so the count stays 2.
    other.BoxStyles = { { .Name = CMwId("Board") }, { .Name = CMwId("Pole") } };
    other.MergeStyle(*style);
    EXPECT_EQ(other.BoxStyles.size(), 2u);
    EXPECT_EQ(other.BoxStyles[0].Gloss, 0.3f);
    EXPECT_EQ(other.Mood, style->Mood);
}

TEST(Drovalink3d, XmlFilesKeepWorldsStylesAndMoods)
{
    CInstallation files;
    const CMwNodRef<CGameDudavuvud3uVozuv> world = new CGameDudavuvud3uVozuv;
    world->Style = new CGameDrovalink3dStyle;
    world->Style->BoxStyles = { { .Name = CMwId("Board"), .Gloss = 0.3f } };
    world->Style->Mood = new CGameDrovalink3dMood;
    world->Style->Mood->LDir1.DirPhi = 45;
    // This reference points into the vector, so no page may be added while it is in use.
    auto& page = world->Pages.emplace_back();
    page.Location.Transl = { 1, 2, 3 };
    page.Frames.resize(1);
    page.Frames[0].ControlName = CMwId("Frame_Main");
    const auto saveAndLoad = [&]<class T>(const CMwNodRef<T>& nod, const char16_t* name) {
        CSystemFid& fid = *files->GetDataFolder()->GetOrCreateFidByPath(name);
        EXPECT_TRUE(nod->SaveToFid(fid));
        return LoadNodRefFromFid<T>(fid);
    };
    const auto read = saveAndLoad(world, u"A.Dudavuvud3uVozuv.xml");
    ASSERT_TRUE(read && read->Pages.size() == 1 && read->Pages[0].Frames.size() == 1);
    EXPECT_EQ(read->Pages[0].Location.Transl, page.Location.Transl);
    EXPECT_EQ(read->Pages[0].Camera.Location.Transl, GmVec3({ 0, 0, -5 }));
    EXPECT_EQ(read->Pages[0].Frames[0].ControlName, page.Frames[0].ControlName);
    // The default corner is written as "20 -20" and comes back as -0.2, -0.2, because x changes
    // its sign both ways.
    EXPECT_NEARLY(read->Pages[0].Frames[0].Min, GmVec2({ -0.2f, -0.2f }));
    EXPECT_EQ(saveAndLoad(world->Style, u"A.Drovalink3dStyle.xml")->BoxStyles[0].Gloss, 0.3f);
    EXPECT_EQ(saveAndLoad(world->Style->Mood, u"A.Drovalink3dMood.xml")->LDir1.DirPhi, 45);

    std::string deep;
    // The elements are all closed, so it is their depth of 501 that makes the parser give up.
    for (u32 i = 0; i < 501; ++i) deep += "<a>";
    for (u32 i = 0; i < 501; ++i) deep += "</a>";
    files.Disk.Write("app/GameData/B.Drovalink3dStyle.xml", deep);
    // The capture begins right before the load, because the message is expected at the very start
    // of the text.
    const CLogCapture log;
    EXPECT_FALSE(CSystemArchiveNod::LoadNodFromFid(*files->GetDataFolder()->GetFidByPath(u"B.Drovalink3dStyle.xml")));
    EXPECT_TRUE(log.Text.starts_with("B.Drovalink3dStyle.xml : XML parsing error")) << log.Text;
}

TEST(Drovalink3d, FramesOrderTheirCornersWhenRead)
{
    CXmlTree document;
    ASSERT_TRUE(document.LoadFromMemory(
        R"(<World><Pages><Page><Frames><Frame Minn="10 5" Maxn="-10 -5"/><Frame/></Frames></Page></Pages></World>)"));
    const CMwNodRef<CGameDudavuvud3uVozuv> world = new CGameDudavuvud3uVozuv;
    world->ReadXml(*document.RootElement());
    const auto& frames = world->Pages[0].Frames;
    // The corners convert to -0.1, 0.05 and 0.1, -0.05. Sorting each axis by itself then gives the
    // expected Min and Max.
    EXPECT_NEARLY(frames[0].Min, GmVec2({ -0.1f, -0.05f }));
    EXPECT_NEARLY(frames[0].Max, GmVec2({ 0.1f, 0.05f }));
    // The second frame has no attributes and keeps its default corners.
    EXPECT_NEARLY(frames[1].Max, GmVec2({ 0.2f, 0.2f }));
}
