/*
 * Checks that the visual model keeps its file format and still loads the older forms of its
 * chunks. Most tests build a chunk by hand as a list of words that starts with the version, load
 * it into a model and look at the result. The word counts and places used here follow the order of
 * fields in the chunk functions, so both must change together.
 */
#include "plug/character/char_vis_model.h"

#include "plug/sound/sound.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/members.h"

#include <zlib.h>

// Pins the stored bytes of a new model by size and checksum. A changed default, field order or
// chunk version shows up here. OnCreate is called by hand because the constructor leaves the jump
// curves null.
TEST(CharVisModel, NewModelKeepsItsStoredForm)
{
    CPlugCharVisModel model;
    model.OnCreate();
    const std::vector<u8> bytes = Save(model);
    EXPECT_EQ(bytes.size(), 2088u);
    EXPECT_EQ(crc32(0, bytes.data(), u32(bytes.size())), 0xA4DB57DDu);
}

TEST(CharVisModel, KeepsItsMembersInFiles)
{
    // The names listed are members of the class table that no chunk stores, so they cannot
    // survive.
    ExpectMembersSurviveFile(CPlugCharVisModel::ClassInfo,
                             { "Sound_Notice_Evolution", "EnergyScaleFromRatio", "SkinnedPlayerModel",
                               "EliminatedTeleportIntens", "EliminatedHighlight", "EliminatedHighlightRgb",
                               "VisualVCylinderRadius", "VisualVCylinderHeight" });
}

// Most words in the files of this test are -1, which stands for no node and no name. Where the model reads a number
// instead, its value does not matter here.
TEST(CharVisModel, OldChunkVersionsLoadWithTheirExactSize)
{
    const struct {
        u32 Chunk;
        std::vector<int> WordCounts; // the number of words in each version from 0 on, without version numbers
    } cases[] = {
        { 0x0A016001, { 1, 2 } },
        { 0x090C7003,
          { 8, 9, 17, 20, 24, 27, 28, 29, 32, 34, 36, 38, 40, 41, 42, 41, 43, 44, 41, 44, 51, 50, 52, 54, 56, 62 } },
        { 0x090C7007, { 17, 19, 20, 21, 22, 23, 25, 26, 28, 29, 30, 32, 34, 35, 36 } },
        { 0x0A016008, { 10, 11, 12, 13 } },
    };
    for (const auto& [chunk, counts] : cases)
        for (u32 version = 0; version < counts.size(); ++version) {
            // The counts leave out the word for the version of names, which is inserted before
            // ModelId. Its place is the number of words that come earlier: version 9 has two fewer
            // than version 8, because the step distances moved, and version 13 has one more than
            // version 12, for WalkImpactBodyDelay.
            std::vector<SWord> words(size_t(counts[version]), -1);
            // from version 1 on, the chunk has a name, with the version of names before it
            if (chunk == 0x090C7003 && version >= 1)
                words.insert(words.begin() + (version < 9 ? 8 : version < 10 ? 6 : version < 13 ? 4 : 5), 3);
            // The last word of version 14 is its flag, which gets 0 instead of -1.
            if (chunk == 0x090C7003 && version == 14) words.back() = 0;
            // The version goes in front last, because the places above are counted without it.
            words.insert(words.begin(), version);
            CPlugCharVisModel model;
            EXPECT_TRUE(Load(model, MakeStoredObject(chunk, words))) << std::hex << chunk << std::dec << ' ' << version;
        }
    CPlugCharVisModel model;
    for (const std::vector<SWord>& words : std::vector<std::vector<SWord>>{
             { 0, 7, -1, -1, -1 }, { 1, 0 }, { 2, -1 }, { 3, -1, -1 }, { 4, 7, -1, -1, -1 } })
        EXPECT_TRUE(Load(model, MakeStoredObject(0x090C7004, words)));
    // After version 0, the 2 is the number of unused nodes that follow.
    EXPECT_TRUE(Load(model, MakeStoredObject(0x090C7002, { 0, 2, -1, -1 })));
}

TEST(CharVisModel, NewMembersShareTheCurvesAndSoundsOfOldFiles)
{
    CPlugCharVisModel old;
    // Versions 24 and 9 are the last ones without the impact curves and the pointing sound. The 57
    // words are the 56 from the table above and the version of names, which lands at place 6.
    std::vector<SWord> steps(1 + 57, -1), sounds(1 + 29, -1);
    steps[0] = 24;
    steps[6] = 3;
    // the places of the curves for the loudness of the body's sounds: swimming, running, walking
    for (const u32 at : { 46, 40, 39 }) {
        // Each curve gets its own index, so the three are different nodes. The loop goes from the
        // highest place down, because the words inserted after one curve would shift those behind
        // it.
        steps[at] = at;
        steps.insert(steps.begin() + at + 1, { ClassIdOf<CFuncKeysReal>, 0xFACADE01 });
    }
    sounds[0] = 9;
    // The taunt is the fourteenth sound, directly after the version at place 0.
    sounds[14] = 1;
    sounds.insert(sounds.begin() + 15, { ClassIdOf<CPlugSound>, 0xFACADE01 });
    ASSERT_TRUE(Load(old, MakeStoredObject(0x090C7003, steps)));
    ASSERT_TRUE(Load(old, MakeStoredObject(0x090C7007, sounds)));

    CPlugCharVisModel again;
    ASSERT_TRUE(Load(again, Save(old)));
    // The second model was saved in the newest version, which has separate fields, so this also
    // checks that sharing survives there.
    for (const CPlugCharVisModel* model : { &old, &again }) {
        // Two null references would compare as equal, so the sources are checked first.
        EXPECT_TRUE(model->WalkStepBodyVolumeFromVel && model->RunStepBodyVolumeFromVel &&
                    model->SwimStepBodyVolumeFromVel && model->Sound_Notice_GestureTaunt);
        EXPECT_EQ(model->WalkStepImpactVolumeFromVel, model->WalkStepBodyVolumeFromVel);
        EXPECT_EQ(model->RunStepImpactVolumeFromVel, model->RunStepBodyVolumeFromVel);
        EXPECT_EQ(model->SwimStepImpactVolumeFromVel, model->SwimStepBodyVolumeFromVel);
        EXPECT_EQ(model->Sound_Notice_GesturePointTo, model->Sound_Notice_GestureTaunt);
    }
}

TEST(CharVisModel, FindsTheBodyInTheFolderNamedByOldFiles)
{
    CInstallation files;
    CPlugCharVisModel model;
    // Version 0 with a folder name of two characters.
    const std::vector<u8> chunk = MakeStoredObject(0x090C7006, { 0, 2, u8('P'), u8('\\') });
    ASSERT_TRUE(Load(model, chunk));
    // The folder has no body file yet, so the lookup gives null while loading still succeeds. Once
    // the file is written, the same chunk finds it.
    EXPECT_FALSE(model.DummySkinnableFid);
    files.Disk.Write("app/GameData/P/Player.Solid2.kvz");
    ASSERT_TRUE(Load(model, chunk));
    EXPECT_TRUE(model.DummySkinnableFid);
}
