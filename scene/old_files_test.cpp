// Reads scenes, sectors, objects, links and moods as earlier versions stored them.
#include "scene/mood.h"
#include "scene/objects/link.h"
#include "scene/objects/location.h"
#include "scene/pocs/light.h"
#include "scene/scene2d.h"
#include "tests/fixtures.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

namespace {

using std::string;

// Each constant is one 32-bit word as hex text, lowest byte first, so "01 00 00 00" is 1. The
// space at its end lets words be joined with + without running together.
const string kEnd = "01 DE CA FA ", kNone = "FF FF FF FF ", kZero = "00 00 00 00 ", kOne = "01 00 00 00 ";
const string kVersion = "0A 00 00 00 "; // the version of each list of objects
// Objects that have no chunks, each under its number in the file.
const string kSector = "01 00 00 00  00 40 00 0A " + kEnd, kLight = "02 00 00 00  00 B0 00 0A " + kEnd;
const string kMobil = "03 00 00 00  00 10 01 0A " + kEnd;
// Nine floats, where 00 00 80 3F is 1: the identity matrix, so a location made from it only
// shifts.
const string kTurn = "00 00 80 3F " + kZero + kZero + kZero + "00 00 80 3F " + kZero + kZero + kZero + "00 00 80 3F ";
// 00 00 40 40 is 3, which gives the (3, 0, 0) that the tests below compare with.
const string kAtThree = kTurn + "00 00 40 40 " + kZero + kZero;

string List(const string& object = "")
{
    // An empty list is the version and two zero words. With an object the location comes last, so
    // a light passed to List stands at x = 3.
    return object.empty() ? kVersion + kZero + kZero : kVersion + kOne + object + kOne + kOne + kAtThree;
}

string Repeat(u32 count, const string& word)
{
    string text;
    while (count--) text += word;
    return text;
}

// Returns the main chunk of a scene as files of this version store it. The scene has a light at (3, 0, 0).
string MainChunk(u32 version)
{
    string text = kVersion + kOne + kSector;
    // Up to version 2 this list begins with the version word 10, from version 3 on with 1.
    text += version < 3 ? List() : kOne + kZero + kZero; // the scene's list of mobils
    // Only the second of these lists holds an object, so each version must yield exactly one
    // light.
    text += List() + List(kLight) + List() + List();     // cameras, lights, sounds, places
    // Version 1 has just these three zero words, versions 2 and 3 have them and the list added by
    // the next line, and version 4 has just that list.
    if (version <= 3) text += Repeat(3, kZero);
    if (version >= 2) text += kVersion + kZero;
    return text + Repeat(2, kZero) + kNone + Repeat(2, kZero) + kNone; // empty settings and effects
}

const string kSectorName =
    "03 00 00 00  00 00 00 40  07 00 00 00 53 65 63 74 6F 72 30 "; // "Sector0", a file's first id
// A list of one mood, numbered 4, with one light. No location is stored with this light, so it is
// expected at x = 0 and not 3. The test appends the index of the chosen mood: 0 picks this one, 1
// lies beyond the list.
const string kMoods = kVersion + kOne + "04 00 00 00  00 20 04 0A  00 20 04 0A  03 00 00 00 " + kNone + kOne + kLight +
                      "00 00 00 40  07 00 00 00 53 65 63 74 6F 72 30 " + kEnd;

} // namespace

TEST(OldSceneFiles, SceneGetsItsLights)
{
    // Chunk numbers are stored lowest byte first too: 00 30 00 0A is chunk 0x0A003000. A place is
    // a count of one and a location.
    const string withSector = "00 30 00 0A " + kOne + kSector, place = kOne + kAtThree;
    // The defaults stand for the usual result, one light at x = 3, so a case names numbers only
    // where it differs.
    const struct {
        const char* What;
        string Chunks;
        size_t LightCount = 1;
        float X = 3;
    } cases[] = {
        { "objects beside their places", withSector + "04 30 00 0A " + kOne + kLight + place },
        { "the same, later", withSector + "09 30 00 0A " + kOne + kLight + place },
        { "first form", "16 30 00 0A " + MainChunk(1) },
        { "second form", "17 30 00 0A " + MainChunk(2) },
        { "third form", "18 30 00 0A " + MainChunk(3) },
        { "fourth form", "1A 30 00 0A " + MainChunk(4) },
        { "a mood of several", withSector + "0B 30 00 0A  04 00 00 00  00 D0 05 0A  00 D0 05 0A " + kOne + kZero +
                                   kOne + "07 00 00 00 53 65 63 74 6F 72 30 " + kAtThree + kLight + kEnd + kZero },
        { "the chosen mood", withSector + "12 30 00 0A " + kMoods + kZero, 1, 0 },
        { "a mood beyond the list", withSector + "12 30 00 0A " + kMoods + kOne, 0 },
        { "an editor's camera", "07 30 00 0A " + kZero + kAtThree + "14 30 00 0A " + kZero + kAtThree, 0 },
        { "settings", "08 30 00 0A " + kZero + "0E 30 00 0A  0F 30 00 0A " + Repeat(9, kZero), 0 },
        { "former nodes", "11 30 00 0A " + kNone + "13 30 00 0A " + kNone + kOne + kNone + "15 30 00 0A " + kNone, 0 },
    };
    for (const auto& [what, chunks, lightCount, x] : cases) {
        SCOPED_TRACE(what);
        const CMwNodRef<CScene3d> scene = new CScene3d;
        EXPECT_TRUE(Load(*scene, chunks + kEnd));
        // This must stop the test on a wrong count, because the next line reads the first light.
        ASSERT_EQ(scene->Lights.size(), lightCount);
        if (lightCount) EXPECT_EQ(scene->Lights[0]->GetLocation(), PlaceAt({ x, 0, 0 }));
    }
}

TEST(OldSceneFiles, SceneGetsItsMobils)
{
    // Both chunk numbers are followed by the same body, so one text serves for both.
    for (const char* chunk : { "02 10 00 0A ", "06 10 00 0A " }) {
        const CMwNodRef<CScene3d> scene = new CScene3d;
        EXPECT_TRUE(Load(*scene, chunk + kOne + kNone + kMobil + kSector + kAtThree + kEnd));
        ASSERT_EQ(scene->Mobils.size(), 1u);
        EXPECT_EQ(scene->Sectors.size(), 1u);
        EXPECT_EQ(scene->Mobils[0]->GetSceneLocation().Location, PlaceAt({ 3, 0, 0 }));
    }
}

TEST(OldSceneFiles, Scene2dGetsItsOverlayAndObjects)
{
    // The four floats are -0.5, -0.5, 0.5 and 0.5. The last two are the OverlayMax checked below.
    const string head = "00 00 00 BF 00 00 00 BF 00 00 00 3F 00 00 00 3F " + kSector;
    // Each chunk repeats the one before it and adds two lists, the first of which holds an object.
    const struct {
        string Chunk;
        size_t MobilCount, LightCount;
    } cases[] = {
        { "00 20 00 0A " + head, 0, 0 },
        { "01 20 00 0A " + head + List(kMobil) + List(), 1, 0 },
        { "02 20 00 0A " + head + List(kMobil) + List() + List(kLight) + List(), 1, 1 },
    };
    for (const auto& [chunk, mobilCount, lightCount] : cases) {
        const CMwNodRef<CScene2d> scene = new CScene2d;
        EXPECT_TRUE(Load(*scene, chunk + kEnd));
        EXPECT_EQ(Member<GmVec2>(*scene, "OverlayMax"), (GmVec2{ 0.5f, 0.5f }));
        ASSERT_TRUE(scene->GetZone());
        EXPECT_EQ(scene->Mobils.size(), mobilCount);
        EXPECT_EQ(scene->Lights.size(), lightCount);
    }
}

// A sector in a file refers to its scene by the scene's number in the file, while the scene itself is still being read.
TEST(OldSceneFiles, SectorGetsItsSceneAndBox)
{
    // The floats are (1, 1, 1) and (3, 3, 3). Read as centre and half size they put the centre at
    // 1; read as two corners they put it at (1 + 3) / 2 = 2.
    const string box = "00 00 80 3F 00 00 80 3F 00 00 80 3F  00 00 40 40 00 00 40 40 00 00 40 40 ";
    for (const bool isCentered : { false, true }) {
        const CMwNodRef<CScene3d> scene = new CScene3d;
        // The scene being loaded has number 0 and the sector number 1, so the zero word in the
        // sector's first chunk names the scene. The first kEnd closes the sector, the second the
        // scene.
        EXPECT_TRUE(Load(*scene, "00 30 00 0A " + kOne + "01 00 00 00  00 40 00 0A  00 40 00 0A " + kZero + kNone +
                                     "03 40 00 0A " + (isCentered ? kOne : kZero) + box + kEnd + kEnd));
        ASSERT_EQ(scene->Sectors.size(), 1u);
        EXPECT_EQ(scene->Sectors[0]->Scene, scene.Get());
        EXPECT_EQ(scene->Sectors[0]->Box.Center.x, isCentered ? 1 : 2);
    }
}

TEST(OldSceneFiles, ObjectLinksLoadFromBothOldLayouts)
{
    // Both bodies begin with the same light, location and word 1. The first case has two more
    // chunks, and it is the one that expects IsActive2 to be set.
    const struct {
        string Chunks;
        bool IsActive;
    } cases[] = {
        { "00 F0 00 0A " + kLight + kAtThree + kOne + "01 F0 00 0A " + Repeat(7, kZero) + "02 F0 00 0A " + kOne, true },
        { "00 40 01 0A " + kLight + kAtThree + kOne, false },
    };
    for (const auto& [chunks, isActive] : cases) {
        const CMwNodRef<CSceneObjectLink> link = new CSceneObjectLink;
        EXPECT_TRUE(Load(*link, chunks + kEnd));
        EXPECT_TRUE(link->Object);
        EXPECT_EQ(link->RelativeLocation, PlaceAt({ 3, 0, 0 }));
        EXPECT_EQ(Member<bool>(*link, "IsActive2"), isActive);
    }
}

TEST(OldSceneFiles, MobilsAndCameraPlacementsLoad)
{
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    EXPECT_TRUE(Load(*mobil, "00 50 00 0A  02 50 00 0A " + kOne + "04 50 00 0A " + kOne + "00 10 01 0A  04 10 01 0A " +
                                 kNone + "06 10 01 0A " + kNone + kEnd));
    // The first two cases store depth as the z of a box. With the leading word 1 it is centre 100
    // and half size 50, hence 50 to 150; with 0 it is the two ends, 1 and 800.
    const struct {
        string Chunk;
        float NearZ, FarZ;
    } cases[] = {
        { "00 60 03 0A " + kOne + kZero + kZero + "00 00 C8 42 " + kZero + kZero + "00 00 48 42 ", 50, 150 },
        { "00 60 03 0A " + Repeat(3, kZero) + "00 00 80 3F " + kZero + kZero + "00 00 48 44 ", 1, 800 },
        { "01 60 03 0A  00 00 B4 42  00 00 70 42  00 00 40 40  00 00 80 3F  00 00 48 44 ", 1, 800 },
    };
    for (const auto& [chunk, nearZ, farZ] : cases) {
        CSceneLocationCamera placement;
        ASSERT_TRUE(Load(placement, chunk + kEnd));
        EXPECT_EQ(placement.GetCameraDesc().NearZ, nearZ);
        EXPECT_EQ(placement.GetCameraDesc().FarZ, farZ);
        // The 3 is expected in the first two cases as well, although their bytes hold no such
        // value.
        EXPECT_EQ(placement.GetCameraDesc().DofLensSize, 3);
    }
}

// A mobil whose link holds a mobil that holds the first one.
TEST(OldSceneFiles, RefuseMobilsThatCarryEachOther)
{
    const string link = "00 40 01 0A  01 40 01 0A " + kOne + kNone, tail = kAtThree + kOne + kEnd;
    // The numbers close the circle: mobil 0 holds link 1, which holds mobil 2, which holds link 3,
    // and the zero word in that link names mobil 0 again.
    const string inner = "02 00 00 00  00 10 01 0A  03 10 01 0A " + kOne + "03 00 00 00 " + link + kZero + tail + kEnd;
    const string outer = "03 10 01 0A " + kOne + "01 00 00 00 " + link + inner + tail + kEnd;
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    // Load has to return and report failure here, not follow the circle.
    EXPECT_FALSE(Load(*mobil, outer));
}
