/*
 * Tests how items are saved and loaded, how their flags sort them into the categories of a zone,
 * how a move in one zone carries over to the other, and who owns a solid. The expected words are
 * whole bit fields, so a change to the layout or the defaults of SFlags or SGroups shows up here
 * at once. Zones are declared before the items in them, so that an item is destroyed while its
 * zones still exist.
 */
#include "hms/item.h"

#include "hms/zone.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"

TEST(HmsItem, SavesANewItemWithItsDefaults)
{
    CHmsItem item;
    // These bits must not reach the file: the flags are expected as 00 00 80 18, which is
    // 0x18800000 with the low byte first.
    item.Flags.UnsavedBits = 3;
    EXPECT_EQ(ToHex(Save(item)),
              ToHex(Hex("01 30 00 06 FF FF FF FF  11 30 00 06 00 00 80 18 00 C0 F1 FF 00 00  01 DE CA FA")));
}

TEST(HmsItem, EveryChunkLoads)
{
    const u16 ids = 0x1234;
    // Words lists what the chunk stores, in order, and the other numbers are the item's state
    // after loading. A new item has 0x18800000 and 0xFFF1C000, so digits that differ show what the
    // chunk changed. The 0x20000000 in the results of chunks 0x08 and 0x11 is IsStatic, which
    // follows from the stored IsVisionStatic.
    const struct {
        u32 Chunk;
        std::vector<SWord> Words;
        u32 Flags, Groups, VIdFlags;
    } cases[] = {
        { 0x00, { 7, 1, 1, 1 }, 0x18800000, 0xFFF1C000, 0 },
        { 0x01, { -1 }, 0x18800000, 0xFFF1C000, 0 },
        { 0x02, { 2, -1, -1 }, 0x18800000, 0xFFF1C000, 0 },
        { 0x03, { 7, 0, 0, 0, 1 }, 0x18800002, 0xFFF1C001, 0 },
        { 0x04, { 7, 1, 1, 1, u8(5) }, 0x18800005, 0xFFF1C001, 0 },
        { 0x05, { 7, 1, 0, 0, 0, u8(0) }, 0x18800200, 0xFFF1C000, 0 },
        { 0x06, { 7, 1, 0, 0, 0, 0, u8(5) }, 0x18800005, 0xFFF1C001, 1 },
        { 0x07, { 7, 0, 1, 0, 0, 0, u8(0) }, 0x18800200, 0xFFF1C000, 0 },
        { 0x08, { 7, 0xFFFFFD05, 1 }, 0x38880105, 0xFFF1C001, 0 },
        { 0x09, { 0x0001E405 }, 0x10000005, 0xFFF1CFFF, 1 },
        { 0x09, { 0x00001800 }, 0x10001800, 0xFFF1C000, 0 },
        { 0x0A, { 0xC201E400, 0x000E100C }, 0x12000000, 0xFFF19001, 0xC3 },
        { 0x0A, { 0x01000000, 11 }, 0x11000000, 0xFFF18800, 0 },
        { 0x0B, { 0x0001E400, 0x000E1003, ids }, 0x10000000, 0xFFF19008, ids },
        { 0x0C, { 0x0001E400, 0x000E1003, ids }, 0x10000000, 0xFFF19003, ids },
        { 0x0D, { 0x0001E400, 0x000E1003, ids }, 0x10000000, 0xFFF11003, ids },
        { 0x0E, { 0x0001E400, 0x000E1003, ids }, 0x10000000, 0xFFFE1003, ids },
        { 0x0F, { 0x0001E400, 0x000E1003, ids }, 0x10000000, 0xFFFE1003, ids },
        { 0x10, { 0x0001E400, 0x000E1003, ids }, 0x10000400, 0x000E1003, ids },
        { 0x11, { 0xC001E500, 0x000E1003, ids }, 0x2001E500, 0x000E1003, ids },
    };
    for (const auto& [chunk, words, flags, groups, vIdFlags] : cases) {
        SCOPED_TRACE(chunk);
        CHmsItem item;
        ASSERT_TRUE(Load(item, MakeStoredObject(0x06003000 | chunk, words)));
        EXPECT_EQ(std::bit_cast<u32>(item.Flags), flags);
        EXPECT_EQ(std::bit_cast<u32>(item.Groups), groups);
        EXPECT_EQ(item.VIdFlags, vIdFlags);
        EXPECT_TRUE(item.Portals.empty());
    }
}

TEST(HmsItem, FlagsDecideItsCategoryInEachZone)
{
    CHmsZone zones[2];
    CHmsItem item;
    // Without a solid, AddItem would give the item no corpus.
    item.CreateDefaultSolid();
    for (CHmsZone& zone : zones) zone.AddItem(item, {});
    // The steps build on each other, so their order matters. Clearing CastShadowGrp0 fails while
    // shadows are cast, and clearing IsStatic fails while IsVisionStatic is on. After the
    // background step the item ends as kDynamic, because its shadow count and IsVisionStatic were
    // lost.
    const struct {
        const char* Member;
        const char16_t* Text;
        EHmsCategory Category;
        const char* After;
    } steps[] = {
        { "IsVisible", u"1", kDynamic, "CastShadowGrp0=0" },
        { "CountShadowTexCasted", u"3", kDynamicCaster, "CastShadowGrp0=1" },
        { "CastShadowGrp0", u"0", kDynamicCaster, "CastShadowGrp0=1" },
        { "IsVisionStatic", u"1", kStaticCaster, "IsStatic=1" },
        { "IsStatic", u"0", kStaticCaster, "IsStatic=1" },
        { "CountShadowTexCasted", u"0", kStatic, "" },
        { "CountShadowTexCasted", u"1000", kStaticCaster, "CountShadowTexCasted=255" },
        { "IsBackground", u"1", kBackground, "CountShadowTexCasted=0 IsVisionStatic=0 IsStatic=0" },
        { "IsBackground", u"0", kDynamic, "" },
    };
    for (const auto& [member, text, category, after] : steps) {
        SCOPED_TRACE(member);
        ASSERT_EQ(item.SetMemberText(member, text), kParamDone);
        ExpectMembers(item, after);
        for (CHmsZone& zone : zones) {
            // A category that the corpus has left must not stay behind as an empty entry.
            EXPECT_EQ(zone.CorpusCats.size(), 1u);
            EXPECT_EQ(zone.CorpusCats[category].size(), 1u);
        }
    }
    item.SetMemberText("VIdReflected", u"1");
    for (CHmsZone& zone : zones) EXPECT_EQ(zone.ReflectedCorpora.size(), 1u);
}

TEST(HmsItem, MovingAnItemInOneZoneMovesItInTheOther)
{
    CHmsZone here, there, third;
    CHmsItem item;
    here.AddItem(item, {});
    EXPECT_TRUE(item.GetCorpora().empty()) << "nothing to show";

    const GmIso4 through = GmIso4().SetLookAt({ 3, 0, 1 }, { 1, 1, 0 }),
                 first = GmIso4().SetLookAt({ 0, 1, 0 }, { 1, 0, 1 });
    item.CreateDefaultSolid();
    here.AddItem(item, first);
    // Adding the item to the same zone again must not use up its second place, which the next zone
    // needs.
    here.AddItem(item, {});
    there.AddItem(item, GmIso4().SetMult(first, through));
    // Both places are taken, so the third zone gets no corpus, and moving the item there does
    // nothing.
    third.AddItem(item, {});
    EXPECT_EQ(here.CorpusCats.size(), 1u);
    EXPECT_EQ(third.CorpusCats.size(), 0u);
    EXPECT_EQ(item.GetLocation(&third), nullptr);
    item.SetLocation({}, &third);

    const GmIso4 next = GmIso4().SetLookAt({ 1, 0, -1 }, { 0, 2, 0 });
    item.SetLocation(next, &here);
    EXPECT_EQ(*item.GetLocation(), next);
    // The second location was `first` combined with `through`. After the move it must be `next`
    // combined with the same `through`.
    EXPECT_NEARLY(*item.GetLocation(&there), GmIso4().SetMult(next, through));
    // The same relation backwards: if the second location is `through` alone, the first must be
    // the identity.
    item.SetLocation(through, &there);
    EXPECT_NEARLY(*item.GetLocation(&here), GmIso4());
}

TEST(HmsItem, SolidBelongsToOnlyOneItem)
{
    CMwNodRef<CHmsItem> first = new CHmsItem, second = new CHmsItem;
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->AddChildTree(new CPlugTree);
    first->SetSolid(solid.Get());
    second->SetSolid(solid.Get());
    EXPECT_EQ(second->GetSolid(), nullptr);
    // Destroying the first item clears the solid's owner, so the second item can now take the
    // solid that it was refused before.
    first = {};
    second->SetSolid(solid.Get());
    EXPECT_EQ(solid->Item, second.Get());

    // Depth 1 leaves the root unpickable and makes its child pickable, and both must survive
    // saving and loading.
    second->SetSolidPickableDepth(1);
    const CMwNodRef<CHmsItem> loaded = LoadFile<CHmsItem>(SaveFile(*second));
    EXPECT_EQ(loaded->GetSolid()->Item, loaded.Get());
    EXPECT_FALSE(loaded->GetTree()->Flags.IsPickable);
    EXPECT_TRUE(loaded->GetTree()->GetChilds()[0]->Flags.IsPickable);
}
