/*
 * Checks how the player physics classes are stored, and a few values they derive. Some tests save
 * an object, load it into a fresh one and compare the two. Others build an old chunk by hand from
 * its number and its words, load that, and compare the members with values written as text. The
 * words have to match the read order of the chunk functions, field by field. The rest cover shared
 * curves in files on disk, input that must be refused, the collision shapes and the slope cosines.
 */
#include "plug/character/char_phy_model.h"

#include "core/archive_fields.h"
#include "core/log.h"
#include "plug/character/char_phy_material.h"
#include "plug/character/char_phy_recoil_model.h"
#include "plug/character/char_phy_special_property.h"
#include "plug/physics/surface.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/members.h"
#include "tests/nearly.h"

TEST(CharPhyModel, MembersSurviveAFile)
{
    // The functions that read and write the model's chunks do not touch these members, so a loaded
    // model cannot get them back from the file. A new member that is not stored has to be added
    // here.
    const std::vector<std::string_view> notInFiles = {
        "WalkAccelCoefFromMicroStamina",
        "MicroStaminaWishMoveDistCoefFromAgeMs",
        "MicroStaminaDurationMaxMs",
        "MicroStaminaWishMoveDistMaxCoef",
        "JumpReleasePressDelayMs",
        "JumpMultiFrameMinDelayBeforeCheckGround",
        "PowerJumpEnabledUnderground",
        "PowerJumpInAirState",
        "PowerJumpFixVel",
        "PowerJumpDistMax",
        "StaminaCost_PowerJump",
        "LaserJumpCoefFromSegmentDist",
        "ClingUnderground",
        "FireMaxImmersionDepth",
        "CamCrouchOffsetY",
        "AttractorStopJumpHeight",
        "AttractorMoveMinDist",
        "GlidingPenaltyFromBlowLastTime",
        "PvPSurfRadius",
        "PvPSurfHeight",
        "Dbg1",
    };
    ExpectMembersSurviveFile(CPlugCharPhyModel::ClassInfo, notInFiles);
    ExpectMembersSurviveFile(CPlugCharPhyMaterial::ClassInfo);
    ExpectMembersSurviveFile(CPlugCharPhyRecoilModel::ClassInfo);
    ExpectMembersSurviveFile(CPlugCharPhySpecialProperty::ClassInfo);
}

// Many of these tunings have the same default, so a file of defaults would not show that two of them are swapped.
TEST(CharPhyModel, TuningsThatToolsDoNotShowSurviveAFile)
{
    using M = CPlugCharPhyModel;
    // Pointers to members let the loops below fill and compare the fields without naming each one
    // twice. A new tuning of this kind is covered once it is in the right list.
    const auto reals = { &M::AuxReal1,         &M::AuxReal2,         &M::BlowAuxReal,     &M::StaminaAuxReal1,
                         &M::StaminaAuxReal2,  &M::StaminaAuxReal3,  &M::StaminaAuxReal4, &M::StaminaAuxReal5,
                         &M::StaminaAuxReal6,  &M::StaminaAuxReal7,  &M::StaminaAuxReal8, &M::StaminaAuxReal9,
                         &M::StaminaAuxReal10, &M::StaminaAuxReal11, &M::StaminaAuxReal12 };
    const auto naturals = { &M::JumpMode,      &M::JumpAuxNat,     &M::WallJumpAuxNat,
                            &M::GlidingAuxNat, &M::StaminaAuxNat1, &M::StaminaAuxNat2 };
    const auto curves = { &M::WalkFrictionFromSpeed,
                          &M::AuxCurve1,
                          &M::AuxCurve3,
                          &M::AuxCurve4,
                          &M::AuxCurve5,
                          &M::AuxCurve6,
                          &M::AuxCurve7,
                          &M::BlowAuxCurve,
                          &M::StaminaAuxCurve };
    M model, loaded;
    // One counter runs through all three loops, so no two fields share a value. The reals get 101
    // to 115, the naturals 116 to 121 and the curves 122 to 130. Two fields swapped between
    // reading and writing would therefore show.
    u32 value = 100;
    for (const auto real : reals) model.*real = float(++value);
    for (const auto natural : naturals) model.*natural = ++value;
    for (const auto curve : curves) model.*curve = MakeCurve({ { 0, float(++value) } });
    model.JumpModeFlag = false;
    // This curve and JumpChainImpulseCoef0 are in no chunk. They get unusual values here to show
    // that saving does not carry them over.
    model.AuxCurve2 = nullptr;
    model.JumpChainImpulseCoef0 = 5;
    ASSERT_TRUE(Load(loaded, Save(model)));
    for (const auto real : reals) EXPECT_EQ(loaded.*real, model.*real);
    for (const auto natural : naturals) EXPECT_EQ(loaded.*natural, model.*natural);
    // Each curve has its single key at input 0, so one evaluation there is enough to identify it.
    for (const auto curve : curves) EXPECT_EQ(EvaluateCurve(loaded.*curve, 0), EvaluateCurve(model.*curve, 0));
    EXPECT_FALSE(loaded.JumpModeFlag);
    // These two results come from the defaults of the loaded model, not from the null curve and
    // the 5 that were set before saving.
    EXPECT_EQ(EvaluateCurve(loaded.AuxCurve2, 30), 50);
    EXPECT_EQ(loaded.JumpChainImpulseCoef0, 1);
}

TEST(CharPhyModel, OldChunkVersionsLoadWithTheirExactSize)
{
    // Sizes are in bytes and leave out the version, which is put in front later. Version 40, for
    // example, has 27 values of four bytes and one of a single byte, 109 in all. Version 41 has
    // nothing after its version.
    const std::pair<u32, u32> sizes[] = { { 0, 145 },  { 5, 197 },  { 30, 454 }, { 34, 430 },
                                          { 35, 129 }, { 40, 109 }, { 41, 0 } };
    for (const auto& [version, size] : sizes) {
        std::vector<SWord> words(size, u8(0xFF)); // filled with 0xFF, which reads as null references
        // The fill value would give each list an enormous length. In version 30 the five lengths
        // take 20 bytes and 100 bytes of other fields follow them, so they start 120 bytes before
        // the end.
        if (version == 30) std::fill_n(words.end() - 120, 20, u8(0)); // five empty lists
        words.insert(words.begin(), version);
        CPlugCharPhyModel model;
        EXPECT_TRUE(Load(model, MakeStoredObject(0x0A07C00C, words))) << version;
        // From version 31 the chunk holds a reference to the materials, which is null here. The
        // model must have a list all the same.
        ASSERT_TRUE(model.Materials);
    }
}

TEST(CharPhyModel, OldChunksAreConverted)
{
    constexpr u32 N = kNone;
    // Numbers in the words are chosen so that a field read from the wrong place gives a different
    // result. In the three cases of chunk 0x011, version 3 is followed by a null curve, a
    // coefficient and the jump kind. Kinds 2 and 3 give triggers 2 and 1, and the unknown kind 4
    // leaves the default 0.
    const struct {
        u32 Chunk;
        // Where a chunk has a version, it is the first word. The type of each word matters, since
        // a u8 or u16 takes fewer bytes than the others.
        std::vector<SWord> Words;
        const char* Members;
    } cases
        [] = {
            { 0x008,
              { 0, 0, 0, 0, 0, 0, 0, 1.f, 2.f, 3.f, 4.f, 5.f, 0, 0, 0 },
              "FallFrictionFromSpeed.Ys[0]=2 WalkGravity=3 FallGravity=4 EyesHeight=5" },
            { 0x00B,
              { 7, 0, 0, 0, 0, 0, 0,   0,   1.f, 2.f, 0,   0, 0, 0, 0,    0,
                1, 0, 0, 0, 0, 0, 6.f, 7.f, 0,   1,   8.f, 0, 0, 0, u8(), 0 },
              "FlyFrictionFromSpeed.Ys[0]=1 DoubleJump=1 DoubleJumpReqSpeedMax=7 WallJumpCheckDist=8" },
            { 0x011, { 3, N, 0, 2 }, "JumpTrigger=2" },
            { 0x011, { 3, N, 0, 3 }, "JumpTrigger=1" },
            { 0x011, { 3, N, 0, 4 }, "JumpTrigger=0" },
            { 0x013, { 0, N, 2.f, 9.f }, "FallFrictionFromSpeed.Ys[0]=2 FallGravity=9" },
            { 0x014,
              { 0, N, N, 1.f, 0, 2.f, 3.f, 0, 4.f, 0, 5.f, 6.f, 0, 0, 0, 0, 1, 0, 7.f, 0, 8.f },
              "AttractorStartJumpHeight=3 AttractorRadius=6 AttractorCheckRaycast=1 AttractorForceKi=8" },
            { 0x017,
              { 3, N, N, 0, 1.f, 2.f, 1, ClassIdOf<CFuncKeysReal>, 0x05002001, 1, 5.f, 0x0501A001, 1, 36.f, 1, kEnd },
              "SwimFrictionFromMaxSpeedExceed.Xs[0]=5 SwimFrictionFromMaxSpeedExceed.Ys[0]=10" },
            { 0x01B, { 13, N, N, 0, 0, 0, 1.2f, 0, N, 0, N, 0, 0, N, N }, "JumpHeightCoef=1.44" },
            { 0x01B, { 14, N, N, 0, 0, 0, 1.2f, 0, N, 0, N, 0, 0, N, N, 0, N }, "JumpHeightCoef=1.2" },
            { 0x01C,
              { 1, u16(7), 0, 2.f, 3.f, N, 4.f },
              "StaminaMaxDefault=7 StaminaGainRateFromSpeed_Walk.Ys[0]=2 StaminaCost_Jump=4" },
            { 0x01D,
              { 1, N, N, N, 1.f, 2.f },
              "GlidingVerticalAccelBaseFromHSpeed.Ys[0]=1 GlidingForwardAccelBaseFromHSpeed.Ys[0]=2" },
            { 0x022,
              { 2, 0, 0, 9, 0, 0, 0, 0, 0, 0, N, 0, 0, 0, 0, 7.f },
              "SlideMove_MaxIterCount=9 GroundCheckRadius=0.4" },
            { 0x026, { 1, 1, N, 2.f }, "LaserJump=1 LaserJumpInertiaCoef=0.6 LaserJumpHeightFromSpeed.Ys[1]=8" },
        };
    for (const auto& [chunk, words, members] : cases) {
        SCOPED_TRACE(members);
        // A new model for each case, so that values from one chunk cannot satisfy the expectations
        // of the next.
        CPlugCharPhyModel model;
        ASSERT_TRUE(Load(model, MakeStoredObject(0x090C9000 | chunk, words)));
        ExpectMembers(model, members);
    }

    CPlugCharPhyModel model;
    // Version 18 is the last one with a single coefficient for water, stored here as 0.5. All four
    // keys are compared, and the last value is 0.5 times 0.6, which is 0.3.
    ASSERT_TRUE(Load(model, MakeStoredObject(0x090C9012, { 18, N, N, 0, 0, 0, 0, N,    N, N, N, N,
                                                           0,  N, N, N, N, 0, N, 0.5f, N, N, 0 })));
    EXPECT_EQ(model.WalkSpeedCoefFromImmersionDepth->Track.Keys,
              CFastBuffer<SCurveKey>({ { 0, 1 }, { 0.1f, 0.5f }, { 0.6f, 0.5f }, { 1, 0.3f } }));
}

TEST(CharPhyModel, ConvertingAnOldModelKeepsSharedCurvesUnchanged)
{
    // Writes an old file with version 12 of the chunk 0x00C, which ends with the accelerations of sliding, climbing and
    // flying.
    struct COldModel : CPlugCharPhyModel {
        // Replaces the normal writing of the model, so the saved file has this one old chunk and
        // the end mark. It is loaded below as an ordinary CPlugCharPhyModel.
        void Archive(CClassicArchive& archive) override
        {
            // The fields of version 12 that come before the slide acceleration add up to 205
            // bytes, including the reference directly in front of it. Another size would shift the
            // three curves.
            std::array<u8, 205> nothing;
            nothing.fill(0xFF);
            DoFields(archive, u32(0x090C900C), u32(12), nothing, Curve, Curve, CCurveRef(), u32(kEnd));
        }
        CCurveRef Curve;
    };
    // Two old models use the curve of one file. Loading converts its speeds from m/s to km/h. Each model must convert a
    // copy, because the curve itself stays loaded, and would be converted twice.
    CInstallation files;
    const CCurveRef curve = MakeCurve({ { 10, 1 } });
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":data:\\Accel.Kvz", *curve));
    for (const char16_t* name : { u":data:\\First.Kvz", u":data:\\Second.Kvz" }) {
        const CMwNodRef<COldModel> saved = new COldModel;
        saved->Curve = curve;
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(name, *saved));
    }
    for (const char16_t* name : { u":data:\\First.Kvz", u":data:\\Second.Kvz" }) {
        const auto model = LoadNodRefFromFid<CPlugCharPhyModel>(*files->GetFidByPath(name));
        ASSERT_TRUE(model);
        // Sliding and climbing share the curve within one model too. Converting it in place would
        // turn 10 into 36 and then into 129.6, so the first file would already fail.
        EXPECT_FLOAT_EQ(model->SlideAccelFromSpeed->Track.Keys[0].Time, 36);
        EXPECT_FLOAT_EQ(model->ClimbAccelFromSpeed->Track.Keys[0].Time, 36);
        // The third reference was written as null, and conversion must leave it so.
        EXPECT_FALSE(model->FlyAccelFromSpeed);
    }
    EXPECT_EQ(curve->Track.Keys[0].Time, 10);
}

TEST(CharPhyModel, LoadedMaterialsListKeepsOnlyMaterials)
{
    CPlugCharPhyModel model, loaded;
    model.Materials = new CMwRefBuffer;
    // The entry of the wrong class goes in first, so the material has to move from index 1 to
    // index 0 when the list is filtered on loading.
    model.Materials->Add(new CPlugCharPhyRecoilModel);
    model.Materials->Add(new CPlugCharPhyMaterial);
    ASSERT_TRUE(Load(loaded, Save(model)));
    ASSERT_EQ(loaded.Materials->GetCount(), 1u);
    EXPECT_EQ(loaded.Materials->GetAt(0)->GetClassId(), ClassIdOf<CPlugCharPhyMaterial>);
}

TEST(CharPhyModel, RefusesASoundInThePlaceOfACurve)
{
    const CLogCapture quiet;
    CPlugCharPhyModel model;
    // The same words with a class that fits are accepted, which shows that the refusal on the next
    // line is due to the class alone.
    EXPECT_TRUE(Load(model, MakeStoredObject(0x090C9015, { 1, kNone, 1, ClassIdOf<CFuncKeysReal>, kEnd })));
    EXPECT_FALSE(Load(model, MakeStoredObject(0x090C9015, { 1, kNone, 1, ClassIdOf<CPlugSound>, kEnd })));
}

TEST(CharPhyModel, CreatesTheCollisionShapesOfAPlayer)
{
    CPlugCharPhyModel model;
    const struct {
        GmSurfRef Surf;
        size_t Count;
        float Radius, Height; // the radius of the shape's last sphere, and the height of its centre
    } cases[] = {
        { model.CreateMoveSurf(), 3, 0.35f, 1.4f },       { model.CreateGroundCheckSurf(), 1, 0.4f, 0.405f },
        { model.CreateLowSphereSurf(), 1, 0.4f, 0.405f }, { model.CreateEyesSphereSurf(), 1, 0.45f, 1.8f },
        { model.CreateWallJumpSurf(), 1, 0.5f, 0.5f },
    };
    for (const auto& [surf, count, radius, height] : cases) {
        const auto& spheres = dynamic_cast<GmSurfMultiSphere&>(*surf);
        // This is the surface id of the player, the same one that ArchiveHitShape sets on a loaded
        // hit shape.
        EXPECT_EQ(spheres.SurfaceId, 34);
        ASSERT_EQ(spheres.Spheres.size(), count);
        EXPECT_NEARLY(spheres.Spheres.back(), GmSurfMultiSphere::SSphere(radius, { 0, height, 0 }));
    }

    model.MoveShapeType = EMoveShapeType::Capsule;
    // Builds a new shape on each call, so it follows the changes made to the model between the
    // checks.
    const auto capsule = [&] { return std::dynamic_pointer_cast<GmSurfCapsule>(model.CreateMoveSurf()); };
    EXPECT_NEARLY(capsule()->Start, GmVec3(0, 0.405f, 0));
    // The capsule starts 0.405 above the ground, and 1.8 less 0.405 is 1.395. With the eyes at 0.3
    // the difference would be negative, so the length stops at 0.
    EXPECT_FLOAT_EQ(capsule()->Length, 1.395f);
    EXPECT_EQ(capsule()->Radius, 0.4f);
    model.EyesHeight = 0.3f;
    EXPECT_EQ(capsule()->Length, 0);
    // A value that is neither of the known shapes gives no surface at all.
    model.MoveShapeType = EMoveShapeType(2);
    EXPECT_FALSE(model.CreateMoveSurf());

    CPlugCharPhyModel loaded;
    model.HitShape = new CPlugSurface;
    model.HitShape->OnCreate();
    ASSERT_TRUE(Load(loaded, Save(model)));
    // The id is set when the model is read, so the loaded copy is checked and not the original.
    EXPECT_EQ(dynamic_cast<GmSurfPrimitive&>(*loaded.HitShape->GetGmSurf()).SurfaceId, 34);
}

TEST(CharPhyMaterial, SlopeCosinesFollowFromTheSlopeAngles)
{
    CPlugCharPhyMaterial material, loaded;
    // The cosine has to follow both when the angle is set as text and when it is loaded. At 90
    // degrees it is 0, up to rounding. The slide angle is not set here, and the expected 0.5 is
    // the cosine of 60 degrees.
    material.SetMemberText("WalkMaxSlopeAngleDeg", u"90");
    ASSERT_TRUE(Load(loaded, Save(material)));
    for (const CPlugCharPhyMaterial* one : { &material, &loaded }) {
        EXPECT_NEAR(one->WalkMaxSlopeCos, 0, 1e-6f);
        EXPECT_NEAR(one->SlideMaxSlopeCos, 0.5f, 1e-6f);
    }
}

TEST(CharPhyMaterial, OldChunksLoad)
{
    // Two chunks with different numbers hold nearly the same fields. The second starts with a
    // version and has one more number at the end, and both must give the same members.
    for (const auto& chunk : { MakeStoredObject(0x0A024000, { u8(7), kNone, kNone, 0.5f, 0, 0, 0, 0, 1 }),
                               MakeStoredObject(0x090CA001, { 2, u8(7), kNone, kNone, 0.5f, 0, 0, 0, 1, 60.f }) }) {
        CPlugCharPhyMaterial material;
        ASSERT_TRUE(Load(material, chunk));
        ExpectMembers(material, "MaterialId=7 Blast=0.5 WallJump=0 Grapple=1 MoveSpeedCoef=1");
    }
}

TEST(CharPhySpecialProperty, OldFilesUseTheDefaultJumpPadTrajectory)
{
    CPlugCharPhySpecialProperty special;
    ASSERT_TRUE(Load(special, MakeStoredObject(0x0A071000, { 1, 2, 9.f, 9.f, 9.f, 1, 10, 2.f, 20, 4.f, 30 })));
    // The three 9s from the file must not appear here: the expected offset has 5 as its y.
    ExpectMembers(special,
                  "SpecialType=2 TurboVal=4 FreeWheelingDuration=30 JumpPadDestinationOffset.y=5 TrajectoryCurve=0.5");
}

TEST(CharPhyModel, RefusesFilesWithANewerChunkVersion)
{
    CPlugCharPhyModel model;
    std::string file = ToHex(SaveFile(model));
    // The unchanged file must load first, so that the failure below can only come from the changed
    // byte.
    ASSERT_TRUE(LoadFile<CPlugCharPhyModel>(Hex(file)));
    // The text is the chunk number 0x090C900D with its lowest byte first, followed by the first
    // byte of its version. Five bytes of two digits and four spaces make 14 characters. When the
    // version of this chunk is raised, both strings must change, because replace throws if find
    // has no match.
    file.replace(file.find("0D 90 0C 09 02"), 14, "0D 90 0C 09 03");
    const CLogCapture quiet;
    EXPECT_FALSE(LoadFile<CPlugCharPhyModel>(Hex(file)));
}
