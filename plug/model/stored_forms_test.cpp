/*
 * Checks the file forms of five resource classes. One test hands each class to a helper for its
 * members; the other builds a stored object from raw words for each chunk, loads it into a new
 * object and compares members. The table thus fixes the layout of each listed chunk, old ones
 * included.
 */
#include "plug/model/decorator.h"
#include "plug/model/model_fences.h"
#include "plug/model/tree_gen_solid.h"
#include "plug/model/tree_gen_text.h"

#include "core/class_registry.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/members.h"

TEST(ModelResources, MembersAreSavedAndLoaded)
{
    ExpectMembersSurviveFile(CPlugDecoratorTree::ClassInfo);
    ExpectMembersSurviveFile(CPlugDecoratorSolid::ClassInfo);
    ExpectMembersSurviveFile(CPlugModelFences::ClassInfo, { "DebugEdges" });
    ExpectMembersSurviveFile(CPlugTreeGenSolid::ClassInfo);
    ExpectMembersSurviveFile(CPlugTreeGenText::ClassInfo);
}

TEST(ModelResources, ReadTheirOldAndCurrentChunks)
{
    // kNone stands for an empty reference, such as the missing Solid that is the only word of
    // 0x0909A000.
    constexpr int kNone = -1, kIds = 3; // kIds: the version of the id format, which a file holds before its first id
    const struct {
        // The lower 12 bits number the chunk within its class; the bits above are the class id.
        u32 Chunk;
        // The words stand in the order in which the chunk stores them, and this order differs
        // between chunks: the 1 after the seed 5 is Debug in 0x090A4003 but IsOrthos in
        // 0x090A4004. Bit flags share one word, so 2 in 0x0909A002 means UseCustomFuncTree without
        // MergeInstances.
        std::vector<SWord> Words;
        // An expected value need not be a stored word. 0x0909A000 stores only the solid, so
        // IsSaveGenerated=1 comes from the constructor.
        const char* Members;
    } cases[] = {
        { 0x090A2000, { kIds, 7, kNone, kNone }, "TreeId=7" },
        { 0x090A2001, { 0, 1 }, "TransformVisualToSurface=1" },
        { 0x090A2002, { kIds, 7, kNone, kNone, 0, 1 }, "TreeId=7 TransformVisualToSurface=1" },
        { 0x090A2003, { kIds, 7, kNone, kNone, 0, 0, 1 }, "TreeId=7 TransformVisualToSurface=1" },
        { 0x090A2004, { kIds, 7, 9, kNone, kNone, 0, 0, 1 }, "TreeId=7 TransformVisualToSurface=1" },
        { 0x090A2005, { kIds, 7, 9, kNone, kNone, 0, 0, 1 }, "TreeId=7 TransformVisualToSurface=1" },
        { 0x090A2006,
          { kIds, 7, kNone, kNone, 2, 1, 3, 0, 1 },
          "ExistCond=6 VisibleCond=2 VisibleApplyOnChilds=1 ShadowCasterCond=3 ShadowCasterApplyOnChilds=0 "
          "CollidableCond=0" },
        { 0x090A2007,
          { kIds, 7, kNone, kNone, 5, 2, 0, 3, 1, 0 },
          "ExistCond=5 VisibleCond=2 ShadowCasterApplyOnChilds=1" },
        { 0x090A2008, { kIds, 7, kNone, kNone, 5, 2, 0, 3, 0, 0, 1 }, "ExistCond=5 NoLocation=1" },
        { 0x090A2009,
          { kIds, 7, kNone, kNone, 5, 2, 0, 3, 0, 1, 0, 4 },
          "TransformVisualToSurface=1 CollidableCond=4" },

        { 0x090A4000, { 8, 9, 2.f, 3.f, kNone, kNone }, "BlockFenceCountXZ=16 FenceRangeY.y=3" },
        { 0x090A4001, { 8.f, 9, 2.f, 3.f, kNone, kNone }, "BlockSizeXZ=8 BlockFenceCountXZ=9 FenceRangeY.x=2" },
        { 0x090A4002, { 8.f, 9, 2.f, 3.f, kNone, kNone, 5, 1 }, "RandSeed=5 Debug=1" },
        { 0x090A4003, { 8.f, 9, 2.f, 3.f, kNone, kNone, 5, 1, 0, 1 }, "Debug=1 IsOrthos=0 IsDiags=1" },
        { 0x090A4004, { 8.f, 9, 2.f, 3.f, kNone, kNone, 5, 1, 0, 0, 1 }, "IsOrthos=1 IsDiags=0 Debug=0 DebugRand=1" },
        { 0x090A4005, { 8.f, 9, 2.f, 3.f, kNone, kNone, 5, 6.f, 0, 1, 1, 0 }, "LodMaxDist=6 IsOrthos=0 Debug=1" },
        { 0x090A4006, { 8.f, 9, 2.f, 3.f, kNone, 5, 6.f, 0, 1, 1, 0 }, "RandSeed=5 LodMaxDist=6 IsOrthos=0 Debug=1" },
        { 0x090A4007, { 1 }, "OnlyOnePlaneY=0" },
        { 0x090A4008, { 0, 1 }, "OnlyOnePlaneY=0 UseSkinShader=1" },

        { 0x0909A000, { kNone }, "IsSaveGenerated=1 IsToKeepInSaveAsRelease=1" },
        { 0x0909A001, { kNone, 1 }, "MergeInstances=1 UseCustomFuncTree=0" },
        { 0x0909A002, { kNone, 2, kNone }, "MergeInstances=0 UseCustomFuncTree=1" },
        { 0x0909A003, { kNone, 3, kNone, 0.5f, 2.f }, "CustomFuncTreePhase=0.5 CustomFuncTreePeriodScale=2" },

        { 0x0903F000, { 0, 0.25f, 0.5f, 0.75f, 1.f, 2.f, 3.f, 1, kNone }, "Color.b=0.75 Height=2 RatioXY=3" },
        { 0x0903F001, { 0, 1.f, 1.f, 1.f, 1.f, 2.f, 3.f, 0, kNone, 4, 1 }, "AlignVertical=4 AlignHorizontal=1" },
        { 0x0903F002, { 2.f, 3, 4, 5 }, "ClipLength=2 MaxLine=3 ClipLineMin=4 ClipLineMax=5" },
        { 0x0903F003, { 0, 1 }, "IsSaveGenerated=1 IsToKeepInSaveAsRelease=1" },
    };
    for (const auto& [chunk, words, members] : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << chunk);
        // The mask turns 0x0909A003 into the class id 0x0909A000. A new object for each row keeps
        // the values of earlier rows out of the comparison.
        const CMwNodRef<CMwNod> nod = CreateNodByClassId(chunk & ~0xFFFu);
        // A failed load ends the whole test, so the rows after it are not tried.
        ASSERT_TRUE(Load(*nod, MakeStoredObject(chunk, words)));
        ExpectMembers(*nod, members);
    }
}
