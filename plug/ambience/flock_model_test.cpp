/*
 * Checks that a flock's members survive a file, that unusable animation values are corrected on
 * reading, and that the bird's model is stored as a reference to its own file.
 */
#include "plug/ambience/flock_model.h"

#include "plug/geometry/solid.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/members.h"

TEST(FlockModel, MembersSurviveAFile) { ExpectMembersSurviveFile(CPlugFlockModel::ClassInfo); }

TEST(FlockModel, GetAnimRangeCorrectsInvalidValues)
{
    using SAnimRange = CPlugFlockModel::SAnimRange;
    CPlugFlockModel flock;
    EXPECT_EQ(flock.GetAnimRange(flock.Gliding), SAnimRange(2, 3, 100));
    EXPECT_EQ(flock.GetAnimRange(flock.Flapping), SAnimRange(4, 17, 50));
    ASSERT_TRUE(
        Load(flock, MakeStoredObject(0x08050001, { 1, -1, 0 }))); // an old file, with a period of 0 and without ranges
    // The old chunk left the end at its default of 1, so a start of 9 lies behind it.
    flock.Anim_StandingStar = 9;
    EXPECT_EQ(flock.GetAnimRange(flock.Standing), SAnimRange(9, 9, 1));
}

TEST(FlockModel, SavesTheReferenceToItsBirdModelFile)
{
    CInstallation files;
    {
        const CMwNodRef<CPlugFlockModel> flock = new CPlugFlockModel;
        const CMwNodRef<CPlugSolid> bird = new CPlugSolid;
        // The solid is saved first, because SetBirdModel takes the reference from the solid's
        // file.
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":data:\\Gull.Solid.Kvz", *bird));
        SMwMemberPath path;
        ASSERT_EQ(path.SetFromText(*flock, "BirdModelFid"), 0);
        EXPECT_EQ(flock->ParamSetByPath(path, bird.Nod()), kParamDone);
        // A flock is no CPlugSolid, so it is refused. The gull set before must still be there when
        // the flock is saved.
        EXPECT_NE(flock->ParamSetByPath(path, flock.Nod()), kParamDone);
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":data:\\Gulls.Kvz", *flock));
    }
    files.Restart();
    const auto flock = LoadNodRefFromFid<CPlugFlockModel>(*files->GetFidByPath(u":data:\\Gulls.Kvz"));
    ASSERT_TRUE(flock && flock->BirdModelFid);
    EXPECT_EQ(flock->BirdModelFid->FileName, u"Gull.Solid.Kvz");
}
