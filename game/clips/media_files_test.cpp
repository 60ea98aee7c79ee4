#include "core/class_registry.h"
#include "game/clips/block_kinds.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/blocks/time.h"
#include "game/clips/clip_group.h"
#include "game/replays/race_ghost.h"
#include "tests/stored_sum.h"

// What maps and replays hold: the sums were taken from files that other programs read.
TEST(MediaFiles, NewObjectsKeepTheirBytes)
{
    constexpr struct {
        u32 ClassId, Size, Crc;
    } kNew[] = {
        { ClassIdOf<CGameCtnMediaTrack>, 36, 0x56BC7B35 },
        { ClassIdOf<CGameCtnMediaClip>, 44, 0x05685E34 },
        { ClassIdOf<CGameCtnMediaClipGroup>, 36, 0xB87A31A8 },
        { ClassIdOf<CGameCtnMediaBlockGhost>, 40, 0x4177C68F },
        { ClassIdOf<CGameCtnMediaBlockTime>, 36, 0xD69E1D3D },
        { ClassIdOf<CGameCtnMediaBlockTimeSpeed>, 28, 0x1FB891A5 },
        { ClassIdOf<CGameCtnMediaBlockCameraGame>, 85, 0x539EDB2F },
        { ClassIdOf<CGameCtnMediaBlockCameraOrbital>, 94, 0x16C33D32 },
        { ClassIdOf<CGameCtnMediaBlockCameraSimple>, 150, 0x3ADC854A },
        { ClassIdOf<CGameCtnMediaBlockTransitionFade>, 44, 0x0B6B9D48 },
        { ClassIdOf<CGameCtnMediaBlockCameraPath>, 184, 0x4AA31B63 },
        { ClassIdOf<CGameCtnMediaBlockCameraCustom>, 328, 0xCFB28224 },
        { ClassIdOf<CGameCtnMediaBlockCameraEffectShake>, 36, 0x0FB402CF },
        { ClassIdOf<CGameCtnMediaBlockCameraEffectInertialTracking>, 32, 0x0042FF3D },
        { ClassIdOf<CGameCtnMediaBlockCameraEffectScript>, 415, 0x9C408E7B },
        { ClassIdOf<CGameCtnMediaBlockFxCameraBlend>, 32, 0x84E0CAC9 },
        { ClassIdOf<CGameCtnMediaBlockFxCameraMap>, 122, 0x970569E2 },
        { ClassIdOf<CGameCtnMediaBlockDOF>, 68, 0xEDEE7EF6 },
        { ClassIdOf<CGameCtnMediaBlockFxBlurDepth>, 44, 0x7BF3767A },
        { ClassIdOf<CGameCtnMediaBlockFxBlurMotion>, 16, 0x84FA6725 },
        { ClassIdOf<CGameCtnMediaBlock3dStereo>, 36, 0x237E172C },
        { ClassIdOf<CGameCtnMediaBlockTriangles2D>, 64, 0x3E4FA9F1 },
        { ClassIdOf<CGameCtnMediaBlockTriangles3D>, 64, 0x3E4FA9F1 },
        { ClassIdOf<CGameCtnMediaBlockSound>, 125, 0xB5D22BAE },
        { ClassIdOf<CGameCtnMediaBlockMusicEffect>, 36, 0x05305ECC },
        { ClassIdOf<CGameCtnMediaBlockUi>, 16, 0x5EB701FF },
        { ClassIdOf<CGameCtnMediaBlockDrovalink>, 24, 0x9377CD46 },
        { ClassIdOf<CGameCtnMediaBlockShoot>, 16, 0xCEE110C8 },
        { ClassIdOf<CGameCtnMediaBlockFxColors>, 244, 0xED213052 },
        { ClassIdOf<CGameCtnMediaBlockFxBloom>, 60, 0xE5AB98F1 },
        { ClassIdOf<CGameCtnMediaBlockBloomHdr>, 44, 0xDF0E7E6B },
        { ClassIdOf<CGameCtnMediaBlockToneMapping>, 52, 0xC96C8729 },
        { ClassIdOf<CGameCtnMediaBlockDirtyLens>, 32, 0xA71180C2 },
        { ClassIdOf<CGameCtnMediaBlockBulletFx_Deprecated>, 20, 0x7CE0BC66 },
        { ClassIdOf<CGameCtnMediaBlockColoringBase>, 48, 0xD50CFE94 },
        { ClassIdOf<CGameCtnMediaBlockColoringCapturable>, 54, 0x2D105A4D },
        { ClassIdOf<CGameCtnMediaBlockSkel>, 68, 0xED6F6916 },
    };
    for (const auto& [classId, size, crc] : kNew) {
        const CMwNodRef<CMwNod> nod = CreateNodByClassId(classId);
        ASSERT_TRUE(nod);
        nod->OnCreate();
        ExpectStoredAs(*nod, size, crc);
    }
    EXPECT_EQ(
        ToHex(Save(*CMwNodRef(new CGameCtnMediaClipGroup))),
        ToHex(Hex("03 A0 07 03 0A 00 00 00 00 00 00 00 00 00 00 00 04 A0 07 03 50 49 4B 53 04 00 00 00 FF FF FF FF "
                  "01 DE CA FA")));
}

// A file that holds one which does not exist is lost as a whole; one without a row cannot be edited.
TEST(MediaFiles, EveryKindOfBlockExists)
{
    for (const CMwClassInfo* const info : CollectCreatableClasses(CGameCtnMediaBlock::ClassInfo))
        if (!std::string_view(info->Name).starts_with("CTest"))
            EXPECT_EQ(GetMediaBlockKind(info->ClassId).ClassId, info->ClassId) << info->Name;
    for (const SMediaBlockKind& kind : GetMediaBlockKinds()) {
        if (kind.ClassId == ClassIdOf<CGameCtnMediaBlockTriangles>) continue; // a base
        const CMwNodRef<CMwNod> block = CreateNodByClassId(kind.ClassId);
        ASSERT_TRUE(block) << std::hex << kind.ClassId;
        block->OnCreate();
        const std::vector<u8> file = SaveFile(*block);
        const CMwNodRef<CMwNod> loaded = LoadFile(file, kind.ClassId);
        ASSERT_TRUE(loaded) << block->GetClassInfo().Name;
        EXPECT_EQ(ToHex(SaveFile(*loaded)), ToHex(file));
    }
}

namespace {

constexpr u32 kEnd = 0xFACADE01, kNothing = 0xFFFFFFFF;

// A file as a list of words; the texts in it have four letters.
std::vector<u8> Words(std::initializer_list<u32> words)
{
    const auto* const bytes = reinterpret_cast<const u8*>(words.begin());
    return { bytes, bytes + words.size() * sizeof(u32) };
}
constexpr u32 kText = 'T' | 'e' << 8 | 'x' << 16 | 't' << 24;
constexpr u32 F(float value) { return std::bit_cast<u32>(value); }

// Lists with one object of a class whose own chunks are left out.
#define ONE(classId) 10, 1, 1, classId, kEnd

} // namespace

TEST(MediaFiles, FormerTracksAreRead)
{
    for (const u32 id : { 0x03078000u, 0x24060000u })
        for (const u32 version : { 0, 1 }) {
            SCOPED_TRACE(id | version);
            const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
            std::vector<u8> file = Words({ id | version, 4, kText, ONE(ClassIdOf<CGameCtnMediaBlockTime>) });
            for (const u8 byte : version == 1 ? Words({ 7 }) : Words({})) file.push_back(byte);
            for (const u8 byte : Words({ id | 2, 1, id | 3, 1, kEnd })) file.push_back(byte);
            EXPECT_TRUE(Load(*track, file));
            EXPECT_EQ(track->Name, u"Text");
            ASSERT_EQ(track->Blocks.size(), 1u);
            EXPECT_TRUE(track->Blocks[0]->IsKindOf(ClassIdOf<CGameCtnMediaBlockTime>));
            EXPECT_TRUE(track->IsKeepPlaying && track->IsReadOnly);
        }
    for (const u32 id : { 0x0307B000u, 0x24061000u }) {
        const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
        EXPECT_TRUE(Load(*track, Words({ id, kNothing, kEnd })));
        ASSERT_EQ(track->Blocks.size(), 1u);
        EXPECT_TRUE(track->Blocks[0]->IsKindOf(ClassIdOf<CGameCtnMediaBlockGhost>));
        EXPECT_TRUE(track->IsReadOnly);

        const CMwNodRef<CGameCtnGhost> ghost = new CGameCtnGhost;
        ghost->Driver.Nickname = u"Ann";
        for (const u32 time : { 0, 7500 }) ghost->AppendSample(time, {});
        std::vector<u8> file = Words({ id, 1, ClassIdOf<CGameCtnGhost> });
        for (const u8 byte : Save(*ghost)) file.push_back(byte);
        for (const u8 byte : Words({ kEnd })) file.push_back(byte);
        ASSERT_TRUE(Load(*track, file));
        EXPECT_EQ(track->Name, u"Ghost:Ann");
        EXPECT_FLOAT_EQ(track->Blocks[0]->GetEnd(), 7.5f);
    }
}

TEST(MediaFiles, FormerClipsAreRead)
{
    constexpr u32 kClip = ClassIdOf<CGameCtnMediaClip>;
    const std::vector<u8> files[] = {
        Words({ kClip | 0, ONE(ClassIdOf<CGameCtnMediaTrack>), kEnd }),
        Words({ kClip | 1, ONE(ClassIdOf<CGameCtnMediaTrack>), 4, kText, kEnd }),
        Words({ kClip | 2, ONE(ClassIdOf<CGameCtnMediaTrack>), 4, kText, 7, kEnd }),
        Words({ kClip | 3, ONE(ClassIdOf<CGameCtnMediaTrack>), 4, kText, kClip | 4, kNothing, kClip | 6, 3, kNothing,
                kEnd }),
    };
    for (const std::vector<u8>& file : files) {
        SCOPED_TRACE(ToHex(file));
        const CMwNodRef<CGameCtnMediaClip> clip = new CGameCtnMediaClip;
        EXPECT_TRUE(Load(*clip, file));
        EXPECT_EQ(clip->Tracks.size(), 1u);
        EXPECT_EQ(clip->Name, &file == &files[0] ? u"" : u"Text");
    }
}

TEST(MediaFiles, FormerClipGroupsAreRead)
{
    constexpr u32 kGroup = ClassIdOf<CGameCtnMediaClipGroup>;
    constexpr GmNat3 kNoCoord{ kNothing, kNothing, kNothing };
    const struct {
        std::vector<u8> File;
        u32 Cells;
        GmNat3 Coord;
        u32 Dir;
    } cases[] = {
        { Words({ kGroup | 0, ONE(kGroup - 0x1000), 1, 5, 6, 7, kEnd }), 1, kNoCoord, 0 },
        { Words({ kGroup | 1, ONE(kGroup - 0x1000), 1, 2, 9, 9, 9, 5, 6, 7, kEnd }), 2, {}, 0 },
        { Words({ kGroup | 2, ONE(kGroup - 0x1000), 1, 2, 9, 9, 9, 5, 6, 7, 1, 2, 3, 1, kEnd }), 2, { 1, 2, 3 }, 1 },
    };
    for (const auto& [file, cells, coord, dir] : cases) {
        SCOPED_TRACE(ToHex(file));
        const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
        ASSERT_TRUE(Load(*group, file));
        ASSERT_EQ(group->Triggers.size(), 1u);
        EXPECT_EQ(group->Triggers[0].Coords.size(), cells);
        EXPECT_EQ(group->Triggers[0].Coord, coord);
        EXPECT_EQ(group->Triggers[0].Dir, dir);
        EXPECT_EQ(group->FindTriggeredClip({ 5, 6, 7 }), 0u);
        EXPECT_EQ(group->FindTriggeredClip({ 5, 6, 8 }), CGameCtnMediaClipGroup::kNone);
    }
}

TEST(MediaFiles, GroupsHaveATriggerForEachClip)
{
    constexpr u32 kGroup = ClassIdOf<CGameCtnMediaClipGroup>;
    const CMwNodRef<CGameCtnMediaClipGroup> group = new CGameCtnMediaClipGroup;
    ASSERT_TRUE(
        Load(*group, Words({ kGroup | 3, ONE(ClassIdOf<CGameCtnMediaClip>), 0, kGroup | 4, 0x534B4950, 4, 3, kEnd })));
    EXPECT_EQ(group->Triggers.size(), 1u);
    EXPECT_EQ(group->ExcludedClipIndex, CGameCtnMediaClipGroup::kNone);
    EXPECT_FALSE(Load(*group, Words({ kGroup | 3, 10, 1, kNothing, 0, kEnd }))) << "a clip is missing";
    EXPECT_FALSE(Load(*group, Words({ kGroup | 3, ONE(ClassIdOf<CGameCtnMediaTrack>), 0, kEnd }))) << "no clip";
}

TEST(MediaFiles, FormerRaceCamerasAreRead)
{
    constexpr u32 kCamera = ClassIdOf<CGameCtnMediaBlockCameraGame>;
    const std::vector<u8> files[] = {
        Words({ kCamera | 0, F(2), F(3), 1, kEnd }),
        Words({ kCamera | 1, F(2), F(3), 1, 4, kEnd }),
        Words({ kCamera | 2, F(2), F(3), 3, 0x40000000, 4, kText, 0x40000000, 4, kText, kEnd }),
        Words({ kCamera | 3, F(2), F(3), 3, 0x40000000, 4, kText, 4, kEnd }),
    };
    for (const std::vector<u8>& file : files) {
        SCOPED_TRACE(ToHex(file));
        const CMwNodRef<CMwNod> camera = CreateNodByClassId(kCamera);
        ASSERT_TRUE(Load(*camera, file));
        EXPECT_EQ(Member<float>(*camera, "Start"), 2);
        EXPECT_EQ(Member<float>(*camera, "End"), 3);
        EXPECT_EQ(Member<CMwId>(*camera, "GameCamId"), CMwId(&file < &files[2] ? "<Default>" : "Text"));
        EXPECT_EQ(Member<u32>(*camera, "GhostId"), (&file - files) % 2 ? 4u : 0u);
    }
}

// So a small file cannot make a clip of any size.
TEST(MediaFiles, TracksHoldABlockOnce)
{
    constexpr u32 kTrack = ClassIdOf<CGameCtnMediaTrack>;
    const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
    ASSERT_TRUE(Load(
        *track, Words({ kTrack | 1, 4, kText, 10, 3, 1, ClassIdOf<CGameCtnMediaBlockTime>, kEnd, 1, 1, 0, kEnd })));
    EXPECT_EQ(track->Blocks.size(), 1u);
}

// Time steers the game that is shown.
TEST(MediaFiles, TimesAreNumbers)
{
    constexpr u32 kSpeed = 0x03085000, kNoNumber = 0x7FC00000;
    const CMwNodRef<CGameCtnMediaBlockTimeSpeed> block = new CGameCtnMediaBlockTimeSpeed;
    EXPECT_TRUE(Load(*block, Words({ kSpeed, 1, F(0), F(2), kEnd })));
    EXPECT_FALSE(Load(*block, Words({ kSpeed, 1, kNoNumber, F(2), kEnd })));
    EXPECT_FALSE(Load(*block, Words({ kSpeed, 1, F(0), kNoNumber, kEnd })));
    EXPECT_FALSE(Load(*block, Words({ kSpeed, 0x10000000, F(0), F(2), kEnd })));
}
