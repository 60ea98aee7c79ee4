/*
 * Looks up each listed class by name and compares its id, parent and number of members with fixed
 * values, then tries to create it by id. A deliberate change to one of these classes has to be
 * entered in the table as well.
 */
#include "core/class_registry.h"
#include "core/nod.h"

#include <gtest/gtest.h>

// Tools know the listed classes by their ids, and the members of the classes by their places.
TEST(AssetEditorClasses, KeepTheirIdsAndMemberCounts)
{
    const struct {
        const char* Name;
        u32 ClassId;
        const char* Parent;
        size_t MemberCount;
        bool IsCreatedById = true;
    } classes[] = {
        { "CGameScene", 0x03018000, "CMwNod", 6, false },
        { "CGameMenuSkinChooser", 0x0314E000, "CMwNod", 1, false },
        { "CGameCtnPainter", 0x030B8000, "CMwNod", 41 },
        { "CGameEditorAnim", 0x03157000, "CGameCtnEditor", 67, false },
        { "CGameCtnEditorBlockSolid", 0x03123000, "CGameCtnEditor", 11 },
        { "CGameEditorAnimClip", 0x0314B000, "CMwNod", 22, false },
        { "CGameCtnEditorBlockSolidInterface", 0x03124000, "CMwNod", 1 },
        { "CGameEditorModel", 0x030E4000, "CMwNod", 219 },
        { "CGameEditorTrigger", 0x03150000, "CMwNod", 0 },
        { "CGameEditPos3D", 0x030EF000, "CMwNod", 35 },
        { "CGameEditorTexCoords", 0x030E0000, "CMwNod", 15 },
    };
    for (const auto& [name, classId, parent, memberCount, isCreatedById] : classes) {
        SCOPED_TRACE(name);
        const CMwClassInfo* const info = FindClassInfoByName(name);
        ASSERT_TRUE(info);
        EXPECT_EQ(info->ClassId, classId);
        EXPECT_STREQ((info->ParentInfo ? info->ParentInfo : info->Base)->Name, parent);
        size_t count = 0;
        // Returning false keeps the search going, so that it visits and counts every member.
        info->FindOwnMember([&](const SMwMemberInfo&) { return ++count, false; });
        EXPECT_EQ(count, memberCount);
        EXPECT_EQ(bool(CMwNodRef<CMwNod>(CreateNodByClassId(classId))), isCreatedById);
    }
    // These ids lie in the range of CGameEditorModel, 0x030E4000: 0xD8 is 216, within its 219
    // members. A member inserted before them would shift both.
    EXPECT_STREQ(GetMemberInfoById(0x030E40D8)->Name, "SplitEdge_Cancel");
    EXPECT_STREQ(GetMemberInfoById(0x030E40D9)->Name, "GameEditorTexCoords");
}
