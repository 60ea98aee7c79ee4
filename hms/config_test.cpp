/*
 * Checks the config and its shadow groups: the group an engine starts with, the limits on sizes,
 * and the flags in current and older chunks. The flag checks compare whole words, so they depend
 * on the bit layout of SGroupFlags.
 */
#include "hms/engine.h"

#include "tests/chunk_words.h"
#include "tests/fixtures.h"

TEST(HmsConfig, EngineStartsWithOneSmallShadowGroup)
{
    const CHmsEngine engine;
    ASSERT_EQ(engine.Config->ShadowGroups.size(), 1u);
    engine.Config->SetShadowGroupCount(2);
    const CMwNodRef<CHmsConfig> copy = LoadFile<CHmsConfig>(SaveFile(*engine.Config));
    ExpectMembers(*copy,
                  "ShadowGroups[0].TexelCountX=128 ShadowGroups[0].TexelCountY=128 ShadowGroups[1].TexelCountX=256");
}

TEST(HmsShadowGroup, SizeIsRoundedAndItsChangeMarksShadowsDirty)
{
    // Texel counts go down to a power of two, 1000 to 512, but not below 1, and the blur count
    // stops at 63.
    const struct {
        const char* Member;
        const char16_t* Text;
        const char* After;
    } cases[] = {
        { "TexelCountX", u"1000", "TexelCountX=512 IsStaticDirty=1" },
        { "TexelCountX", u"4096", "TexelCountX=4096" },
        { "TexelCountY", u"0", "TexelCountY=1 IsStaticDirty=1" },
        { "MaskBlurTexelCount", u"100", "MaskBlurTexelCount=63 IsStaticDirty=0" },
        { "IsStatic", u"1", "IsStatic=1 IsStaticDirty=1" },
        { "IsStatic", u"0", "IsStaticDirty=0" },
    };
    for (const auto& [member, text, after] : cases) {
        // A new group for each row keeps a dirty mark from leaking into the next one.
        CHmsShadowGroup group;
        group.SetMemberText(member, text);
        ExpectMembers(group, after);
    }
}

TEST(HmsShadowGroup, RunTimeBitsStayOutOfFiles)
{
    CHmsShadowGroup group;
    group.GroupFlags = std::bit_cast<CHmsShadowGroup::SGroupFlags>(~0u);
    std::vector<u8> saved = Save(group);
    // These bytes are the word 0xFFDD43FF, so seven bits are cleared on saving.
    EXPECT_EQ(ToHex(std::span(saved).subspan(16, 4)), ToHex(Hex("FF 43 DD FF")));
    // With all bits set in the stored word, loading must clear the same seven.
    std::fill_n(saved.begin() + 16, 4, 0xFF);
    ASSERT_TRUE(Load(group, saved));
    EXPECT_EQ(std::bit_cast<u32>(group.GroupFlags), 0xFFDD43FFu);
}

TEST(HmsShadowGroup, OldChunksLoad)
{
    const std::vector<SWord> longest = { 64, 32, .5f, -1, 0, 0, 0, 0, 0, 0, 0, -1, 0, 0, -1, 2.f, 3.f };
    const struct {
        u32 WordCount, Flags;
    } chunks[] = { { 9, 0xFFEF07FF },  { 12, 0xFFEF07FF }, { 14, 0xFFAF07FF }, { 14, 0xFFEF07FF },
                   { 17, 0x806F07FF }, { 17, 0x80EF07FF }, { 17, 0xFFEF07FF } };
    // The ids count up from chunk 0, so the order of the rows matters.
    for (u32 id = 0x06012000; const auto& [count, flags] : chunks) {
        CHmsShadowGroup group;
        ASSERT_TRUE(Load(group, MakeStoredObject(id++, { longest.begin(), longest.begin() + count })));
        ExpectMembers(group, "TexelCountX=64 TexelCountY=32 ShadeSlope=0.5");
        EXPECT_EQ(std::bit_cast<u32>(group.GroupFlags), flags);
        // Only the chunks of 17 words reach the last word, 3.
        EXPECT_EQ(group.SoftSizeInW.y, count == longest.size() ? 3 : 0);
    }
}
