/*
 * Feeds hand-written chunks of older layouts to media blocks and checks what they become. Files
 * are spelled out as lists of 32-bit words, which Stored turns into the bytes of one object. The
 * large table test loads each such object, saves it and compares the bytes with the present
 * layout. The other tests look at loaded values directly where a conversion matters, or check that
 * damaged shapes are refused.
 */
#include "core/class_registry.h"
#include "game/clips/blocks/skel.h"
#include "game/clips/blocks/sound.h"
#include "game/clips/blocks/text.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"

namespace {

using CWords = std::vector<SWord>;

std::vector<u8> Stored(CWords words) // the first word is the chunk's id
{
    // The id is read before the word is erased, since it is passed on its own and must not appear
    // again in the data.
    const u32 id = words[0].Bits;
    words.erase(words.begin());
    return MakeStoredObject(id, std::move(words));
}

CWords operator+(CWords a, const CWords& b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

// Returns the values as 32-bit words, in the way in which files store floats.
CWords Reals(std::initializer_list<float> values)
{
    CWords words;
    // The float type matters: it makes a word with the bits of a float, while a plain 1 in a
    // CWords list is stored as an integer. Zero has the same bits either way, so lists of floats
    // may hold a plain 0.
    for (const float value : values) words.push_back(value);
    return words;
}

// kNeutral holds the twelve floats that the distant colours get when a file has none, as in the
// cases "colours 0" to "colours 2".
const CWords kZeros3(3, 0), kNeutral = Reals({ 0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1, 0 });
const CWords kName = { 3, 0x40000000, 1, u8('P') }; // the CMwId "P", as a file stores its first id
// How a tangent of a camera key is saved if the older file had no tangents, or only zeros.
const CWords kStill = Reals({ 0, 0, 0, 0, 0, 0, 60, 0, 0, 0, 0.2f });
// A whole shape of one triangle: one key time (2), then one key with three vertices of three
// floats each, three colours of four floats each, and one triangle with the vertex indices 0, 1
// and 2. The counts must agree with each other, which DamagedShapesAreNotLoaded relies on.
const CWords kShape = CWords{ 1, 2.f, 1, 3 } + CWords(9, 4.f) + CWords{ 3 } + CWords(12, 1.f) + CWords{ 1, 0, 1, 2 };

} // namespace

// A block that was loaded from an older layout is saved in the present one.
TEST(MediaBlocks, ReadOldFileLayouts)
{
    // Each row has a block's class, the words of an older chunk and the words expected after
    // saving. Values that the older layout lacks appear in Present with their defaults: "colours
    // 0" gains the intensity 1, and "music" a second value of 1. Values without a place in the
    // present layout are dropped, such as the 5 and 6 of "depth blur without values".
    const struct {
        const char* What;
        u32 ClassId;
        // Some rows need more than defaults. "bloom from 2 to 6" turns a start and an end into
        // four keys a quarter of the range apart from the ends: 2, 3, 5 and 6. "script" makes two
        // keys, at 2 and 5. "tones beyond the last" limits 7 to 3. "camera 6" has the same chunk
        // id on both sides, but its version goes from 0 to 1, which adds 0.2 after each ten
        // floats.
        CWords Former, Present;
    } cases[] = {
        { "depth blur without values",
          ClassIdOf<CGameCtnMediaBlockFxBlurDepth>,
          { 0x03081000, 5.f, 6.f },
          { 0x03081001, 2, 0, 1.5f, 0, 60.f, 1.f, 1.5f, 0, 60.f } },
        { "bloom from 2 to 6",
          ClassIdOf<CGameCtnMediaBlockFxBloom>,
          { 0x03083000, 2.f, 6.f },
          { 0x03083001, 4, 2.f, 0, 0, 3.f, 1.f, 0, 5.f, 1.f, 0, 6.f, 0, 0 } },
        { "focus",
          ClassIdOf<CGameCtnMediaBlockDOF>,
          { 0x03126000, 1, 2.f, 3.f, 4.f },
          CWords{ 0x03126002, 1, 2.f, 3.f, 4.f, kNone } + kZeros3 },
        { "focus on a player",
          ClassIdOf<CGameCtnMediaBlockDOF>,
          { 0x03126001, 1, 2.f, 3.f, 4.f, 7 },
          CWords{ 0x03126002, 1, 2.f, 3.f, 4.f, 7 } + kZeros3 },
        { "music",
          ClassIdOf<CGameCtnMediaBlockMusicEffect>,
          { 0x030A6000, 1, 2.f, 3.f },
          { 0x030A6001, 1, 2.f, 3.f, 1.f } },
        { "glow",
          ClassIdOf<CGameCtnMediaBlockBloomHdr>,
          { 0x03128000, 1, 2.f, 3.f },
          { 0x03128001, 1, 2.f, 3.f, 0.01f, 0.7f } },
        { "colours 0", ClassIdOf<CGameCtnMediaBlockFxColors>, CWords{ 0x03080000, 1, 2.f } + CWords(8, 3.f),
          CWords{ 0x03080003, 1, 2.f, 1.f, 0, 100.f, 1000.f } + CWords(8, 3.f) + Reals({ 1, 1, 1, 0 }) + kNeutral },
        { "colours 1", ClassIdOf<CGameCtnMediaBlockFxColors>, CWords{ 0x03080001, 1, 2.f, 4.f } + CWords(8, 3.f),
          CWords{ 0x03080003, 1, 2.f, 4.f, 0, 100.f, 1000.f } + CWords(8, 3.f) + Reals({ 1, 1, 1, 0 }) + kNeutral },
        { "colours 2", ClassIdOf<CGameCtnMediaBlockFxColors>, CWords{ 0x03080002, 1, 2.f, 4.f } + CWords(12, 3.f),
          CWords{ 0x03080003, 1, 2.f, 4.f, 0, 100.f, 1000.f } + CWords(12, 3.f) + kNeutral },
        { "tones 0",
          ClassIdOf<CGameCtnMediaBlockToneMapping>,
          { 0x03127000, 1, 2.f, 3.f, 9.f },
          { 0x03127004, 1, 2.f, 3.f, 0, 8.f, 3 } },
        { "tones 1",
          ClassIdOf<CGameCtnMediaBlockToneMapping>,
          { 0x03127001, 1, 2.f, 3.f, 9.f, 4.f },
          { 0x03127004, 1, 2.f, 3.f, 4.f, 8.f, 3 } },
        { "tones 2",
          ClassIdOf<CGameCtnMediaBlockToneMapping>,
          { 0x03127002, 1, 2.f, 3.f, 9.f, 4.f, 9.f },
          { 0x03127004, 1, 2.f, 3.f, 4.f, 8.f, 3 } },
        { "tones 3",
          ClassIdOf<CGameCtnMediaBlockToneMapping>,
          { 0x03127003, 1, 2.f, 1, 3.f, 9.f, 4.f, 9.f, 0 },
          { 0x03127004, 1, 2.f, 3.f, 4.f, 8.f, 1 } },
        { "tones beyond the last",
          ClassIdOf<CGameCtnMediaBlockToneMapping>,
          { 0x03127004, 1, 2.f, 0, 0, 0, 7 },
          { 0x03127004, 1, 2.f, 0, 0, 0, 3 } },
        { "base 0",
          ClassIdOf<CGameCtnMediaBlockColoringBase>,
          { 0x03172000, 0, 1, 2.f, 3.f },
          { 0x03172000, 2, 0, 1, 2.f, 3.f, 1.f, 0 } },
        { "base 1",
          ClassIdOf<CGameCtnMediaBlockColoringBase>,
          { 0x03172000, 1, 1, 2.f, 3.f, 6 },
          { 0x03172000, 2, 0, 1, 2.f, 3.f, 1.f, 6 } },
        { "script",
          ClassIdOf<CGameCtnMediaBlockCameraEffectScript>,
          { 0x03161000, 0, 0, 2.f, 5.f },
          { 0x03161000, 1, 0, 2, 2.f, 0, 0, 0, 5.f, 0, 0, 0 } },
        { "interface", ClassIdOf<CGameCtnMediaBlockUi>, { 0x0307D000, kNone, 2.f, 5.f }, { 0x0307D001, 2.f, 5.f } },
        { "page",
          ClassIdOf<CGameCtnMediaBlockDrovalink>,
          { 0x0312A000, 2.f, 5.f, kNone },
          { 0x0312A001, 0, 2.f, 5.f, 0 } },
        { "triangles", ClassIdOf<CGameCtnMediaBlockTriangles2D>, CWords{ 0x03029000 } + kShape,
          CWords{ 0x03029001 } + kShape + CWords{ 1, 0, 0, 1.f, 0, 0, 0 } },
        { "path 0", ClassIdOf<CGameCtnMediaBlockCameraPath>,
          CWords{ 0x030A1000, 1, 9.f } + Reals({ 1, 2, 3, 0, 0, 0, 50 }) + CWords{ 1, 4, 0, 5 } +
              Reals({ 6, 7, 8, 2, 0, 0, 0, 1 }),
          CWords{ 0x030A1003, 3, 1, 9.f } + Reals({ 1, 2, 3, 0, 0, 0, 50, 0.2f }) + CWords{ 1, 4, 0, 5 } +
              Reals({ 6, 7, 8, 2, 0, 0, 0, 1 }) },
        { "path 1, without a rotation", ClassIdOf<CGameCtnMediaBlockCameraPath>,
          CWords{ 0x030A1001, 1, 9.f } + Reals({ 1, 2, 3, 0, 0, 0, 50 }) + CWords{ 1 } + kName + CWords{ 0, kNone } +
              Reals({ 6, 7, 8, 2, 0, 0, 0, 0 }),
          CWords{ 0x030A1003, 3, 1, 9.f } + Reals({ 1, 2, 3, 0, 0, 0, 50, 0.2f }) + CWords{ 1, 0, 0, kNone } +
              Reals({ 6, 7, 8, 2, -0.f, -0.f, 0, -1 }) },
        { "camera 0", ClassIdOf<CGameCtnMediaBlockCameraCustom>,
          CWords{ 0x030A2000, 1, 9.f, 2, 0, 0 } + Reals({ 1, 2, 3, 4, 5, 6, 50 }) + CWords{ 1, 4, 0, 5 } +
              CWords(3, 7.f),
          CWords{ 0x030A2006, 1, 1, 9.f, 2, 1, 4, 0, 5 } + Reals({ 1, 2, 3, 4, 5, 6, 50, 7, 7, 7, 0.2f }) + kStill +
              kStill },
        { "camera 1", ClassIdOf<CGameCtnMediaBlockCameraCustom>,
          CWords{ 0x030A2001, 1, 9.f, 2, 0, 0 } + Reals({ 1, 2, 3, 4, 5, 6, 50 }) + CWords{ 1, 4, 0, 5 } +
              CWords(3, 7.f) + CWords(2, 8.f),
          CWords{ 0x030A2006, 1, 1, 9.f, 2, 1, 4, 0, 5 } + Reals({ 1, 2, 3, 4, 5, 6, 50, 7, 7, 7, 0.2f }) + kStill +
              kStill },
        { "camera 3", ClassIdOf<CGameCtnMediaBlockCameraCustom>,
          CWords{ 0x030A2003, 1, 9.f, 2, 0, 0 } + Reals({ 1, 2, 3, 4, 5, 6, 50 }) + CWords{ 1, 4, 0, 5 } +
              CWords(3, 7.f) + CWords(6, 0) + CWords(5, 8.f) + CWords{ 33 },
          CWords{ 0x030A2006, 1, 1, 9.f, 2, 1, 4, 0, 5 } + Reals({ 1, 2, 3, 4, 5, 6, 50, 7, 7, 7, 0.2f }) + kStill +
              kStill },
        { "camera 4", ClassIdOf<CGameCtnMediaBlockCameraCustom>,
          CWords{ 0x030A2004, 1, 9.f, 2, 0, 0 } + Reals({ 1, 2, 3, 4, 5, 6, 50 }) + CWords{ 1 } + kName +
              CWords{ 0, kNone } + CWords(3, 7.f) + CWords(6, 0),
          CWords{ 0x030A2006, 1, 1, 9.f, 2, 1, 0, 0, kNone } + Reals({ 1, 2, 3, 4, 5, 6, 50, 7, 7, 7, 0.2f }) + kStill +
              kStill },
        { "camera 6", ClassIdOf<CGameCtnMediaBlockCameraCustom>,
          CWords{ 0x030A2006, 0, 1, 9.f, 2, 1, 4, 0, 5 } + CWords(30, 7.f),
          CWords{ 0x030A2006, 1, 1, 9.f, 2, 1, 4, 0, 5 } + CWords(10, 7.f) + Reals({ 0.2f }) + CWords(10, 7.f) +
              Reals({ 0.2f }) + CWords(10, 7.f) + Reals({ 0.2f }) },
    };
    for (const auto& [what, classId, former, present] : cases) {
        SCOPED_TRACE(what);
        // A new block for each case, so that no value of an earlier case can fill a gap in the
        // next.
        const CMwNodRef<CMwNod> block = CreateNodByClassId(classId);
        // A failed load ends the whole test, because saving a block that was only partly read
        // would tell nothing.
        ASSERT_TRUE(Load(*block, Stored(former)));
        // Bytes are compared, not numbers, so even the sign of a zero counts: "path 1, without a
        // rotation" expects -0.f in two places. The hex text makes a difference readable in the
        // test's output.
        EXPECT_EQ(ToHex(Save(*block)), ToHex(Stored(present)));
    }
}

TEST(MediaBlocks, ConvertTheSoundPanOfOldFilesToAPosition)
{
    const CMwNodRef<CGameCtnMediaBlockSound> sound = new CGameCtnMediaBlockSound;
    // Two chunks in one object: Stored takes only the first id away, and the second, 0x030A7002,
    // stands among the data. The only key is 2, 0.5 and 0.3, with the pan last.
    ASSERT_TRUE(Load(*sound, Stored({ 0x030A7000, 0, 0, 0, 1, 2.f, 0.5f, 0.3f, 0x030A7002, 3, 1 })));
    ASSERT_EQ(sound->GetKeyCount(), 1u);
    // The pan becomes the x of the position with its sign turned, and the other axes stay 0.
    EXPECT_EQ(sound->Keys.Keys[0].Position, (GmVec3{ -0.3f, 0, 0 }));
    // The play count comes from the second chunk, so this also shows that reading went on
    // correctly behind the keys.
    EXPECT_EQ(sound->PlayCount, 3u);
}

TEST(MediaBlocks, ReadTextKeysFromOldFiles)
{
    const CMwNodRef<CGameCtnMediaBlockText> text = new CGameCtnMediaBlockText;
    // Two keys of seven floats each, which start with their times, 0 and 2, and end with the
    // scale, 4 and 5.
    const CWords keys = Reals({ 0, 9, 1, 2, 3, 4, 5, 2, 9, 1, 2, 3, 4, 5 });
    ASSERT_TRUE(Load(*text, Stored(CWords{ 0x030A8000, 0, 2 } + keys + CWords{ 0x030A8003, 0 })));
    // The end of the block is the time of its last key.
    EXPECT_EQ(text->GetEnd(), 2);
    const CControlEffectSimi& effect = text->GetEffect();
    EXPECT_FALSE(effect.Centered);
    const CControlEffectSimi::SValue& value = effect.Keys.Keys[1].Value;
    EXPECT_EQ(value.Scale, (GmVec2{ 4, 5 }));
    // No number in the second key is 0, so this depth is set by loading. It also differs from the
    // 0.5 of a new text.
    EXPECT_EQ(value.Depth, 0);
    EXPECT_EQ(value.Opacity, 1);
}

// Old files store poses relative to a point and a direction, not to the scene. Loading converts them.
TEST(MediaBlocks, ConvertPosesFromOldFiles)
{
    const CMwNodRef<CGameCtnMediaBlockSkel> skel = new CGameCtnMediaBlockSkel;
    // Version 2, with one key at time 2 whose position is stored as 1, 0, 0 and must be converted.
    ASSERT_TRUE(Load(*skel, Stored({ 0x0314A000, 2, 1, 2.f, 1.f, 0, 0, 0, 0, 8 })));
    const SMediaPoseKey& key = skel->Keys.Keys[0];
    // The stored offset of 1 along x is turned by 1 radian and added to the point 100, 1, 100.
    // With cos 1 = 0.5403 and sin 1 = 0.8415, x is 100 + 0.5403 and z is 100 - 0.8415.
    EXPECT_NEAR(key.Position.x, 100.5403f, 1e-4f);
    EXPECT_EQ(key.Position.y, 1);
    EXPECT_NEAR(key.Position.z, 99.1585f, 1e-4f);
    EXPECT_EQ(key.Angle, 1);
    // From version 3 on, the same position is taken as it is. The block is used a second time, so
    // loading must also replace the former key and not add to it.
    ASSERT_TRUE(Load(*skel, Stored(CWords{ 0x0314A000, 3, 1, 2.f, 1.f, 0, 0, 0, 0, 8 } + CWords(4, 0))));
    EXPECT_EQ(skel->Keys.Keys[0].Position, (GmVec3{ 1, 0, 0 }));
}

TEST(MediaBlocks, DamagedShapesAreNotLoaded)
{
    // Puts a shape behind the chunk id of the older triangle layout and returns whether a new
    // block accepts it.
    const auto load = [](const CWords& shape) {
        const CMwNodRef<CMwNod> block = CreateNodByClassId(ClassIdOf<CGameCtnMediaBlockTriangles3D>);
        return Load(*block, Stored(CWords{ 0x03029000 } + shape));
    };
    // The whole shape has to load, or the refusals below could have some other cause.
    EXPECT_TRUE(load(kShape));
    // There are no key times, but 0x80000000 keys of 2 vertices. Their product is 2^32, which is 0
    // in 32 bits, so a check of that product alone would not notice the mismatch.
    EXPECT_FALSE(load({ 0, 0x80000000u, 2, 0, 0 })) << "keys without times";
    EXPECT_FALSE(load(CWords{ 1, 0, 1, 1 } + kZeros3 + CWords{ 0, 0 })) << "a vertex without its colour";
    // The triangle uses the indices 0, 0 and 1, but with a single vertex only index 0 exists.
    EXPECT_FALSE(load(CWords{ 1, 0, 1, 1 } + kZeros3 + CWords{ 1 } + CWords(4, 0) + CWords{ 1, 0, 0, 1 })) << "beyond";
    // The vertex count is kNone, and hardly any data follows it.
    EXPECT_FALSE(load({ 1, 0, 1, kNone, 0, 0 }));
}
