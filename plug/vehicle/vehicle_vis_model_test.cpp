/*
 * Builds car instances from a template and checks which body, paint, lights, sounds and part
 * motions they end up with. The fixture writes solids into a data folder and gives the template a
 * default body; a test then stores its skin files, calls Instance and reads InstanceQuality and
 * BuildLog. Files must be stored before Instance is called, because the bodies are looked up
 * during that call. The tests of size limits skip the folders: they call BuildQualityFromSolid and
 * pass the result to CheckQualityLimits.
 */
#include "plug/vehicle/vehicle_vis_model.h"

#include "core/log.h"
#include "gx/light_frustum.h"
#include "plug/container/file_zip.h"
#include "plug/file/file_dds.h"
#include "plug/light.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "plug/skin/game_skin.h"
#include "plug/sound/located_sound.h"
#include "plug/vehicle/vehicle_body.h"
#include "tests/car_solids.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/members.h"
#include "tests/write_zip.h"

#include <cstring>

namespace {

// Given as centre and half size, so the box spans -1 to 1 in x, 0 to 1 in y and -2 to 2 in z,
// which is within the limits for a body.
const GmBoxAligned kCarBox = { { 0, 0.5f, 0 }, { 1, 0.5f, 2 } };

struct VehicleVisModel : testing::Test {
    VehicleVisModel()
    {
        // Skin and glass share one material on purpose: InstancesOutliveTheirTemplate expects the
        // two slots to be merged.
        Look().MaterialSkin = Look().MaterialGlass = new CPlugMaterial;
        // No test stores a skin body with 10 vertices, so a count of 10 means that the default
        // body was used. The door of glass makes this body depend on MaterialGlass.
        Store(u"Default.Solid.kvz", *MakeCarSolid({ { "sBody", MakeBoxVisual(kCarBox, 10) }, { "gLDoor" } }));
        for (auto& solid : Car->DefaultVisGeomSolids) solid = Data().GetFidByPath(u"Default.Solid.kvz");
    }
    // The flag is static and would otherwise stay set for the tests that run later.
    ~VehicleVisModel() override { CPlugVehicleVisModel::s_WantsExactQuality = false; }

    CSystemFids& Data() { return *Files->GetDataFolder(); }
    SPlugVehicleLook& Look()
    {
        // Creates the shared model on first use, so the constructor must go through Look() before
        // it touches VisModelShared.
        if (!Car->VisModelShared) Car->VisModelShared = new CPlugVehicleVisModelShared;
        return Car->VisModelShared->Look;
    }
    void Store(std::u16string_view path, CMwNod& nod)
    {
        // ASSERT_TRUE only leaves this function. The calling test carries on after a failed save,
        // though it is marked as failed.
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(path, nod, &Data()));
    }
    void StoreBody(const CFastStringInt& path, u32 vertexCount)
    {
        Store(path + u".Solid.kvz", *MakeCarSolid({ { "sBody", MakeBoxVisual(kCarBox, vertexCount) } }));
    }
    // The order of the names matters: the last folder is searched first. With no names the
    // instance gets the default body.
    CMwNodRef<CPlugVehicleVisModel> Instance(std::vector<std::u16string_view> names,
                                             EVehicleQuality quality = kVehicleLow)
    {
        std::vector<CSystemFids*> folders;
        for (const auto name : names) folders.push_back(Data().GetFolderByPath(name));
        return Car->CreateInstance(folders, quality);
    }
    // The tests tell bodies apart by their number of vertices.
    static u32 VertexCount(const CMwNodRef<CPlugVehicleVisModel>& instance)
    {
        // Counts the first geometry alone, so the tree that identifies a body must come first in
        // its solid. The result 0 means that no body could be built.
        const auto& solid = instance->InstanceQuality.Solid;
        return solid ? solid->ShadedGeoms[0].Visual->GetVertexCount() : 0;
    }

    // Declared before Car so that it is destroyed after it: the car is released while the data
    // folder still exists.
    CInstallation Files;
    CMwNodRef<CPlugVehicleVisModel> Car = new CPlugVehicleVisModel;
};

// Returns the messages of the limit check for a body whose bounding box runs from min to max, or
// an empty string if it passes. It also checks that a refusal comes with a message and a pass
// without one.
CFastString BeyondLimits(const GmVec3& min, const GmVec3& max, u32 vertexCount = 8)
{
    const auto piece = MakeBoxVisual({}, vertexCount);
    // Every vertex goes to max and then the first to min. Two distinct points are enough to span
    // the box, whatever the vertex count.
    for (SPlugVisual3DVertex& vertex : piece->GetVertexArray()) vertex.Pos = max;
    piece->GetVertexArray()[0].Pos = min;
    const CPlugVehicleVisModelShared shared;
    SPlugVehicleVisQuality body;
    CFastString messages;
    EXPECT_TRUE(BuildQualityFromSolid(&shared, *MakeCarSolid({ { "sBody", piece } }), {}, body, messages));
    const bool passes = CPlugVehicleVisModel::CheckQualityLimits(body, kVehicleLow, messages);
    EXPECT_EQ(passes, messages.empty());
    return messages;
}

} // namespace

TEST_F(VehicleVisModel, KeepsItsMembersInFiles)
{
    ExpectMembersSurviveFile(CPlugVehicleVisModel::ClassInfo,
                             { "DefaultVisGeomSolid_Low", "DefaultVisGeomSolid_Medium", "DefaultVisGeomSolid_High" });
    // Covers the three solids left out above: after a reload, an instance without a skin must
    // still find the default body through them.
    Store(u"Car.kvz", *Car);
    Car = nullptr;
    Car = LoadNodRefFromFid<CPlugVehicleVisModel>(*Data().GetFidByPath(u"Car.kvz"));
    EXPECT_EQ(VertexCount(Instance({}, kVehicleHigh)), 10u);
}

TEST_F(VehicleVisModel, ReadsOldChunks)
{
    // the version, then references to the shared model, three solids and eleven sounds; -1: none
    std::vector<SWord> words(16, -1);
    // Version 0 ends after the 15 references, so the two lengths are not in the data and are
    // expected to be -2 and 0.
    words[0] = 0;
    ASSERT_TRUE(Load(*Car, MakeStoredObject(0x0A04D000, words)));
    ExpectMembers(*Car, "DefaultDamperMinLen=-2 DefaultWheelOffsetY=0");
    // Version 1 appends the two floats. The same layout is read here under another class id.
    words[0] = 1;
    words.insert(words.end(), { 0.25f, 0.5f });
    ASSERT_TRUE(Load(*Car, MakeStoredObject(0x090E7000, words)));
    ExpectMembers(*Car, "DefaultDamperMinLen=0.25 DefaultWheelOffsetY=0.5");
    EXPECT_TRUE(Load(*Car, MakeStoredObject(0x0A04D001, { 0, -1 })));
}

// The damaged shape of a part must not reach far out of the car, because it could block the view of other players.
TEST_F(VehicleVisModel, LimitsTheSizeOfTheDamagedShape)
{
    for (const bool isFar : { false, true }) {
        const CPlugVehicleVisModelShared shared;
        SPlugVehicleVisQuality body;
        CFastString messages;
        // The @ marks the damaged shape of the part with the same name. The near one reaches x =
        // 1.6 + 0.1 = 1.7, which passes although an undamaged body must end at 1.5.
        const auto dented = MakeBoxVisual({ { isFar ? 2000.f : 1.6f, 0, 0 }, { 0.1f, 0.1f, 0.1f } });
        ASSERT_TRUE(
            BuildQualityFromSolid(&shared, *MakeCarSolid({ { "sLDoor" }, { "@sLDoor", dented } }), {}, body, messages));
        EXPECT_EQ(CPlugVehicleVisModel::CheckQualityLimits(body, kVehicleLow, messages), !isFar);
    }
}

// A skin must not put fumes in the way of other players, or let wheels swing about a distant point. A check of the
// vertices alone would find neither fault.
TEST_F(VehicleVisModel, RefusesDistantExhaustsAndWheelJoints)
{
    const auto isTaken = [](const SCarTree& tree) {
        const CPlugVehicleVisModelShared shared;
        SPlugVehicleVisQuality body;
        CFastString messages;
        // The build has to succeed in both cases, so that a refusal can only come from
        // CheckQualityLimits.
        EXPECT_TRUE(BuildQualityFromSolid(&shared, *MakeCarSolid({ { "sBody" }, tree }), {}, body, messages));
        return CPlugVehicleVisModel::CheckQualityLimits(body, kVehicleLow, messages);
    };
    // The near position, -3.2, lies a little beyond the -3 allowed for the body's box and is still
    // accepted.
    for (const float z : { -3.2f, 200.f }) {
        EXPECT_EQ(isTaken({ "Exhaust1", MakeBoxVisual(), { {}, { 0, 0, z } } }), z < 0);
        // The box is shifted by -z inside a joint placed at z, so its vertices stay around the
        // origin: -200 + 200 = 0. Only the joint itself is far away.
        EXPECT_EQ(isTaken({ "sFRWheel", MakeBoxVisual({ { 0, 0, -z }, { 0.1f, 0.1f, 0.1f } }), { {}, { 0, 0, z } } }),
                  z < 0);
    }
}

TEST_F(VehicleVisModel, LimitsSizeAndVertices)
{
    EXPECT_EQ(BeyondLimits({}, { 1, 1, 1 }, 4250), "");
    EXPECT_EQ(BeyondLimits({}, { 1, 1, 1 }, 4251), "Too many vertices in quality 1 (4251 > 4250)");
    // Five sides of the box lie exactly on the limits while the top rises to 2.5 in steps of
    // 0.001. If rounding pushed a side outwards at some height, that height would be reported.
    for (int height = 1; height <= 2500; ++height)
        ASSERT_EQ(BeyondLimits({ -1.5f, -0.2f, -3 }, { 1.5f, float(height) / 1000, 3 }), "") << height;
    // The message prints one decimal, so -0.21 appears as -0.2 and looks equal to the limit that
    // it breaks.
    EXPECT_EQ(BeyondLimits({ 0, -0.21f, 0 }, { 1, 1, 1 }),
              "bbox (0.0,-0.2,0.0)-(1.0,1.0,1.0) box not included in max bbox (-1.5,-0.2,-3.0)-(1.5,2.5,3.0)");
    // Comparisons with NaN are false, so a check that only asks whether a corner lies outside
    // would let this box pass.
    EXPECT_NE(BeyondLimits({ 0, 0, NAN }, { 1, 1, 1 }), "");
}

TEST_F(VehicleVisModel, TakesTheFinestUsableBodyOfTheLastFolder)
{
    StoreBody(u"A\\MainBody", 11);
    StoreBody(u"B\\MainBody", 12);
    StoreBody(u"B\\MainBodyHigh", 13);
    // One vertex more than medium quality allows, so this body is usable at high quality only.
    StoreBody(u"B\\MainBodyVeryHigh", 20001);
    // The name has a material character but nothing after it, so building this body fails and the
    // search has to move on.
    Store(u"Bad\\MainBody.Solid.kvz", *MakeCarSolid({ { "s" } }));
    EXPECT_EQ(VertexCount(Instance({ u"A", u"B" })), 12u);
    // The order of folders counts for more than detail: Bad fails, then A supplies its plain
    // MainBody with 11 vertices, although B has a finer one.
    EXPECT_EQ(VertexCount(Instance({ u"B", u"A", u"Bad" }, kVehicleHigh)), 11u);
    EXPECT_EQ(VertexCount(Instance({ u"B" }, kVehicleHigh)), 20001u);

    // The log shows the order of the search: Bad fails first, then the finest body in B is over
    // the limit, and the next one, with 13 vertices, is taken.
    const auto medium = Instance({ u"B", u"Bad" }, kVehicleMedium);
    EXPECT_EQ(VertexCount(medium), 13u);
    EXPECT_EQ(ToUtf8(medium->BuildLog), "MainBody : Tree s : Tree name must start with material chars.\r\n"
                                        "MainBodyVeryHigh : Too many vertices in quality 2 (20001 > 20000)\r\n");
    EXPECT_EQ(VertexCount(Instance({ u"Bad" })), 10u);

    // The default body has a glass door, so without this material even the fallback cannot be
    // built and the instance is left without a solid.
    Look().MaterialGlass = nullptr;
    const auto bare = Instance({ u"Bad" });
    EXPECT_FALSE(bare->InstanceQuality.Solid);
    EXPECT_EQ(ToUtf8(bare->BuildLog),
              "MainBody : Tree s : Tree name must start with material chars.\r\nmissing ressource material.");
}

TEST_F(VehicleVisModel, BodyAndPaintComeFromAnArchive)
{
    // The width tells the images apart: 1 for the original paint and 2 for the red one. Storing
    // the image also gives it the Fid that the skin entry needs below.
    const auto image = [&](std::u16string_view path, u32 width) {
        const CMwNodRef<CPlugFileImg> made = new CPlugFileDds;
        made->SetPixels({ EPlugImgFormat::Bgra, 4, width, 1 }, {});
        Store(path, *made);
        return made;
    };
    const auto paintOf = [](CPlugMaterial& material) { return material.GetShader()->BitmapApply[0]->Bitmap->Image; };
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->SetImage(image(u"Paint.dds", 1));
    auto* const shader = new CPlugShaderApply;
    shader->AddBitmapApply(bitmap, CPlugBitmapApply::Modulate, 0);
    Store(u"Paint.kvz", *CMwNodRef(new CPlugMaterial(shader)));
    Look().MaterialSkin = LoadNodRefFromFid<CPlugMaterial>(*Data().GetFidByPath(u"Paint.kvz"));
    const CMwNodRef<CPlugGameSkin> skin = new CPlugGameSkin;
    // Ties the file of the original image to the name Diffuse, under which the archive holds its
    // replacement.
    skin->AddEntry(bitmap->Image->Fid, "Diffuse", ClassIdOf<CPlugFileImg>);

    image(u"Red.dds", 2);
    StoreBody(u"Red", 12);
    // The two files are stored on disk first only to obtain their bytes. Inside the archive they
    // get the names that the skin and the search for bodies look for.
    Files.Disk.Write("app/GameData/Red.zip",
                     ZipOf({ { "Diffuse.dds", Files.Disk.Read("app/GameData/Red.dds") },
                             { "MainBody.Solid.kvz", Files.Disk.Read("app/GameData/Red.Solid.kvz") } }));
    const auto archive = LoadNodRefFromFid<CPlugFileZip>(*Data().GetFidByPath(u"Red.zip"));
    ASSERT_TRUE(archive && archive->Install(&Data().GetOrCreateFolderByPath(u"Contents"), false));
    // The replacement must be in force while the instance is built. After Unapply the red instance
    // keeps its image, and a new instance gets the original one again.
    skin->ApplyToFolder(archive->GetRootFolder());
    const auto red = Instance({ u"Contents" });
    skin->Unapply();
    EXPECT_EQ(VertexCount(red), 12u);
    EXPECT_EQ(paintOf(*red->InstanceQuality.Solid->Materials[0])->Layout().Width, 2u);
    EXPECT_EQ(paintOf(*Instance({})->InstanceQuality.Solid->Materials[0]), bitmap->Image);
}

TEST_F(VehicleVisModel, WantsExactQualityAllowsBodiesBeyondTheLimits)
{
    StoreBody(u"A\\MainBody", 4251);
    CPlugVehicleVisModel::s_WantsExactQuality = true;
    // The body has one vertex too many for low quality. It is used all the same, but the log still
    // reports the excess, now with colour codes.
    const auto low = Instance({ u"A" });
    EXPECT_EQ(VertexCount(low), 4251u);
    EXPECT_EQ(ToUtf8(low->BuildLog), "$<$0f0MainBody :$>\r\n$<$f00Too many vertices in quality 1 (4251 > 4250)$>\r\n");
    // With the flag set, a plain MainBody does not stand in for the medium one, so the default
    // body is used. Without the flag, a coarser body is accepted at a higher quality.
    EXPECT_EQ(VertexCount(Instance({ u"A" }, kVehicleMedium)), 10u);
}

TEST_F(VehicleVisModel, InstancesOutliveTheirTemplate)
{
    const auto first = Instance({}), second = Instance({});
    // Releases the template first, so the checks below fail if an instance depends on it to keep
    // its data alive.
    Car = nullptr;
    for (const auto& instance : { first, second }) {
        const SPlugVehicleVisQuality& body = instance->InstanceQuality;
        EXPECT_EQ(body.Solid->Materials.size(), 1u); // two slots with the same material became one
        EXPECT_EQ(body.Solid->ShadedGeoms[1].MaterialIndex, 0);
        const SPlugVehicleGlassGeometry pane = body.GetGlassGeometry(body.GlassParts[0]);
        // A box has 6 faces of 2 triangles each, which makes 36 indices.
        ASSERT_EQ(pane.Indices.size(), 36u);
        // The indices refer to the vertices of the whole visual, not to a list that starts at the
        // pane. The pane's box has a half width of 0.1 and the body's has 1, so an index without
        // the right offset would show in x.
        for (const u16 index : pane.Indices)
            EXPECT_NEAR(std::fabs(pane.VerticesOfWholeVisual.As<GmVec3>()[index].x), 0.1f, 1e-6f);
    }
    EXPECT_NE(first->InstanceQuality.Solid, second->InstanceQuality.Solid);
}

TEST_F(VehicleVisModel, EachCarHasProjectorsOfItsOwn)
{
    const CMwNodRef<CPlugLight> shared = new CPlugLight;
    shared->MakeFrustum();
    Store(u"Gx.kvz", *shared->GetLight());
    Store(u"Projector.kvz", *shared);
    // One light serves three roles, so anything that a build writes into it instead of into a copy
    // would show up in the other car or in the checks on shared.
    Look().LightFront = Look().ProjFront = Look().ProjShadow = shared;
    const auto build = [&](const CFastStringInt& folder, float width) {
        Store(folder + u"\\MainBody.Solid.kvz",
              *MakeCarSolid({ { "FLLight", nullptr, { {}, { width, 0, 2 } } },
                              { "FRLight", nullptr, { {}, { 0, 0, 2 } } },
                              { "LightFProj", nullptr },
                              { "FakeShad", MakeBoxVisual({ {}, { width, 1, 1 } }) } }));
        // The list is returned by value, because the instance is a temporary that is released at
        // the end of this statement.
        return Instance({ folder })->InstanceQuality.Solid->Lights;
    };
    const auto narrow = build(u"A", 1), wide = build(u"B", 1.4f);
    const auto view = [](const CMwNodRef<CPlugLight>& light) {
        return static_cast<GxLightFrustum*>(light->GetLight())->View;
    };
    // Half the distance between the two front lights: they stand at x = 1 and x = 0, which gives
    // 0.5, and 1.4 gives 0.7 for the wide car.
    EXPECT_EQ(narrow[0].Light->ProjectorExtra, (GmVec3{ 0.5f, 0, 0 }));
    EXPECT_EQ(wide[0].Light->ProjectorExtra, (GmVec3{ 0.7f, 0, 0 }));
    // The view of the shadow projector takes its width from the FakeShad box, whose half width is
    // the second argument of build.
    EXPECT_EQ(view(narrow[1].Light).XMax, 1);
    EXPECT_EQ(view(wide[1].Light).XMax, 1.4f);
    // The light in the template must come through both builds unchanged, and its inner light must
    // still point back to it and not to a copy.
    EXPECT_EQ(shared->ProjectorExtra, GmVec3());
    EXPECT_FALSE(view(shared).IsOrtho);
    EXPECT_EQ(shared->GetLight()->PlugLight, shared.Get());
}

TEST_F(VehicleVisModel, SoundsComeFromTheSkin)
{
    const CLogCapture quiet;
    const auto horn = Car->Sounds[Car->kHorn] = new CPlugLocatedSound;
    horn->Sound = new CPlugSound;
    // A position other than the default, so that the test can tell whether the replaced horn keeps
    // the place of the original.
    horn->Loc.Transl.z = 2;
    // Storing the sound gives it the Fid by which the parameter below names the file to replace.
    Store(u"Horn.kvz", *horn->Sound);
    const CMwNodRef<CPlugSound> loud = new CPlugSound;
    Store(u"A\\Horn.kvz", *loud);
    Files.Disk.Write("app/GameData/B/Horn.kvz", "broken");
    const auto hornWith = [&](std::u16string_view path) {
        CSystemFidParameters skin;
        skin.SetParam(CSystemFidParameters::SParam_Fid(*horn->Sound->Fid, Data().GetFidByPath(path)));
        // The parameters apply only while this object lives, so the instance has to be created
        // before the lambda returns.
        const CSystemFidParameters::CPush push(skin);
        return Instance({})->Sounds[Car->kHorn];
    };
    EXPECT_EQ(hornWith(u"A\\Horn.kvz")->Sound, loud);
    EXPECT_EQ(hornWith(u"A\\Horn.kvz")->Loc, horn->Loc);
    // A replacement that exists but cannot be read leaves the horn without a sound; the original
    // is not used instead. If the file does not exist, the template's own horn object is kept.
    EXPECT_FALSE(hornWith(u"B\\Horn.kvz")->Sound);
    EXPECT_EQ(hornWith(u"None.kvz"), horn);
}

TEST_F(VehicleVisModel, DescFileChangesOnlyThePartsThatItNames)
{
    StoreBody(u"A\\MainBody", 8);
    // Accepted are the blanks around -0.5 and the trunk's dir. Ignored are the axis with two
    // numbers, the axis that overflows a float, the zero axis, the tag with a capital P, and parts
    // with an unknown name or none. A maxangle that overflows becomes 0.
    Files.Disk.Write("app/GameData/A/Desc.xml", R"(<desc>
        <part name="Hood"><minangle> -0.5 </minangle><axis>1 2</axis></part>
        <part name="Trunk"><dir>1 2 3</dir><axis>1e99 0 0</axis><maxangle>1e99</maxangle></part>
        <part name="RDoor"><axis>0 0 1000</axis><axis>0 0 0</axis></part>
        <Part name="LDoor"><minangle>9</minangle></Part> <part name="Roof"/> <part/></desc>)");
    SPlugVehiclePartMotion expected[kVehiclePartCount];
    // Set to 1 so that the 0 expected after the overflowing maxangle differs from the starting
    // value.
    Car->VisModelShared->PartMotions[kVehicleTrunk].MaxAngle = 1;
    std::ranges::copy(Car->VisModelShared->PartMotions, expected);
    expected[kVehicleHood].MinAngle = -0.5f;
    expected[kVehicleTrunk].Dir = { 1, 2, 3 };
    expected[kVehicleTrunk].MaxAngle = 0;
    expected[kVehicleRDoor].Axis = { 0, 0, 1 }; // normalised, because a longer axis would stretch the door
    // Comparing the bytes covers every field of all four parts, including the left door, which
    // must not change.
    EXPECT_EQ(std::memcmp(Instance({ u"A" })->InstanceQuality.PartMotions, expected, sizeof expected), 0);

    // Elements nested 50000 deep could exhaust the stack of a recursive parser. The file must be
    // refused with a log line, while the body from the same folder is still used.
    CFastString nested;
    for (int i = 0; i < 50000; ++i) nested += "<a>";
    for (int i = 0; i < 50000; ++i) nested += "</a>";
    Files.Disk.Write("app/GameData/A/Desc.xml", nested);
    Store(u"Bad\\MainBody.Solid.kvz", *MakeCarSolid({ { "sBody", nullptr } }));
    const auto instance = Instance({ u"A", u"Bad" });
    EXPECT_EQ(ToUtf8(instance->BuildLog), "MainBody : Tree sBody : no triangles.\r\nFailed to parse desc file\r\n");
    EXPECT_EQ(VertexCount(instance), 8u);
}
