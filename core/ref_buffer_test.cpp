/*
 * Checks the two node lists and the loading of an old command block. CMwRefBuffer is tried for its
 * class filter, its search by name and the lifetime of its nodes, which is measured by
 * CMwNod::s_LiveCount and reference counts. CMwRefBufferSelect is tried for how its selection
 * follows names and removals.
 */
#include "core/ref_buffer.h"

#include "core/commands/cmd_block.h"
#include "core/members/member_path.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

namespace {

// Being a list itself, it passes a filter for CMwRefBuffer, and its Id makes it findable by name.
struct CNamed : CMwRefBuffer {
    explicit CNamed(const char* name) { Id.SetName(name); }
};

} // namespace

TEST(RefBuffers, KeepNodesOfOneClass)
{
    const CMwNodRef<CMwNod> plain(new CMwNod);
    const CMwNodRef<CNamed> named(new CNamed("Door"));
    CMwRefBuffer list(ClassIdOf<CMwRefBuffer>);
    for (CMwNod* nod : { plain.Get(), static_cast<CMwNod*>(named.Get()), static_cast<CMwNod*>(nullptr) }) list.Add(nod);
    EXPECT_EQ(list.GetCount(), 1u);
    EXPECT_EQ(list.FindById(CMwId("Door")), named.Get());
    std::u16string text;
    EXPECT_EQ(list.GetMemberText("Nods[##Door].IdName", &text), kParamDone);
    EXPECT_EQ(text, u"Door");
    // Setting NodClassId alone removes nothing; nodes that are already held stay until
    // RemoveMismatching runs.
    list.NodClassId = ClassIdOf<CMwCmdBlock>;
    EXPECT_TRUE(list.RemoveMismatching());
    EXPECT_EQ(list.GetCount(), 0u);
}

TEST(RefBuffers, CountReferencesOnlyWithUseAddRefRelease)
{
    const s32 before = CMwNod::s_LiveCount;
    CMwRefBuffer list;
    list.Add(new CMwNod);
    list.RemoveAt(0);
    EXPECT_EQ(CMwNod::s_LiveCount, before + 1); // only the list itself is left
    const CMwNodRef<CMwNod> nod(new CMwNod);
    list.SetUseAddRefRelease(false);
    list.Add(nod.Get());
    list.RemoveAt(0);
    EXPECT_EQ(CMwNod::s_LiveCount, before + 2);

    // UseAddRefRelease can also be switched when the list already has nodes.
    list.SetUseAddRefRelease(true);
    // The first node is held by the list alone, the second one by `nod` as well.
    for (CMwNod* added : { new CMwNod, nod.Get() }) list.Add(added);
    list.SetUseAddRefRelease(false);
    EXPECT_EQ(nod->GetRefCount(), 1u);
    EXPECT_EQ(list.GetAt(0)->GetRefCount(), 1u);
    // The temporary reference dies at the end of this statement, and the list now only points at
    // the node.
    list.Add(CMwNodRef<CMwNod>(new CMwNod).Get());
    EXPECT_FALSE(list.GetAt(2)); // the node is gone, because nothing else held it
}

TEST(RefBuffers, SelectByName)
{
    CMwRefBufferSelect list;
    list.Add(new CNamed("Wall"));
    list.Add(new CNamed("Door"));
    list.Select("Door");
    EXPECT_TRUE(list.Dirty);
    EXPECT_EQ(list.GetCur()->GetIdName(), "Door");
    // An unknown name leaves the selection as it was.
    list.Select("Roof");
    EXPECT_EQ(list.GetCur()->GetIdName(), "Door");
    list.RemoveAt(1);
    EXPECT_EQ(list.GetCur()->GetIdName(), "Wall");
}

TEST(CmdBlocks, OldScriptsLoadAndAreNotSaved)
{
    CMwCmdBlockMain block;
    ASSERT_TRUE(Load(block, R"(
        05 70 06 01  03 00 00 00  00 00 00 40  03 00 00 00 52 75 6E  // "Run"
        00 F0 04 09                                                  // TargetClassId: that of CPlugTree
        01 DE CA FA)"));
    EXPECT_EQ(block.Id, CMwId("Run"));
    // The four bytes 00 F0 04 09 are read with the lowest first.
    EXPECT_EQ(block.TargetClassId, 0x0904F000u);
    EXPECT_EQ(CMwCmdBlockMain::ClassInfo.ChunkIds().size(), 7u);
    EXPECT_EQ(ToHex(Save(block)), "01 DE CA FA ");
}
