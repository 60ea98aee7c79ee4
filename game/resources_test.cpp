/*
 * Checks how `CGameResources` is stored, how its members are reached by path, and which sounds it
 * keeps ready on the audio port. The format tests work on bytes written as hex text: `Load` fills
 * an object from them, and `Save` turns an object back into bytes.
 */
#include "game/resources.h"

#include "audio/engine.h"
#include "audio/port.h"
#include "plug/geometry/solid.h"
#include "plug/sound/sound.h"
#include "scene/objects/mobil.h"
#include "tests/fixtures.h"
#include "tests/members.h"

TEST(Resources, NewResourcesKeepTheirStoredForm)
{
    const CMwNodRef<CGameResources> resources = new CGameResources;
    // Numbers are little-endian: chunk id 0x0302D000, then 0x28 = 40 sound entries. The first
    // entry has a name of 7 letters, Ambient, and FF FF FF FF because it has no sound.
    EXPECT_TRUE(
        ToHex(Save(*resources))
            .starts_with(ToHex(Hex("00 D0 02 03 28 00 00 00 03 00 00 00 00 00 00 40 07 00 00 00 41 6D 62 69 65 6E "
                                   "74 FF FF FF FF"))));
}

TEST(Resources, LoadSoundsByTheirNames)
{
    // A stored sound is its number in the file, the class id 0x0901A000 and the end mark
    // 0xFACADE01. The second sound differs only in its number, so `next` replaces the first two
    // digits with 02.
    const std::string sound = "01 00 00 00  00 A0 01 09  01 DE CA FA ", next = "02" + sound.substr(2);
    const CMwNodRef<CGameResources> resources = new CGameResources;
    ASSERT_TRUE(Load(*resources, "00 D0 02 03  03 00 00 00  03 00 00 00"
                                 "00 00 00 40 06 00 00 00 52 61 63 65 47 6F " +
                                     sound +                                         // the sound named RaceGo
                                     "00 00 00 40 03 00 00 00 46 6F 6F FF FF FF FF " // Foo, an entry without a sound
                                     "00 00 00 40 07 00 00 00 41 6D 62 69 65 6E 74 " +
                                     next + // the sound named Ambient
                                     "00 00 00 00  01 DE CA FA"));
    // The name decides the slot, not the order in the file: the first and third entries land in
    // slots 0 and 27.
    for (u32 i = 0; i < kGameSoundCount; ++i) EXPECT_EQ(bool(resources->Sounds[i]), i == 0 || i == 27) << i;

    // When a sound is removed, the other sounds keep their places.
    SMwMemberPath sounds;
    ASSERT_EQ(sounds.SetFromText(*resources, "Sounds"), 0);
    const u32 index = 27;
    EXPECT_EQ(resources->ParamSubByPath(sounds, &index), kParamDone);
    EXPECT_FALSE(resources->Sounds[27]);
    EXPECT_TRUE(resources->Sounds[0]);
    EAudioBalanceGroup group;
    EXPECT_EQ(resources->GetSound(0, &group), resources->Sounds[0].Get());
    EXPECT_EQ(group, EAudioBalanceGroup::Ambiance);
    // 40 is one past the last slot. `group` is written even when no sound is found: it changes
    // from Ambiance to Auto.
    EXPECT_FALSE(resources->GetSound(40, &group));
    EXPECT_EQ(group, EAudioBalanceGroup::Auto);
}

// If a chunk is read too far or not far enough, the next chunk cannot be read either.
TEST(Resources, ReadAllOldChunks)
{
    const std::string none = "FF FF FF FF ", zero = "00 00 00 00 ", one = "01 00 00 00 ";
    const auto nones = [&](u32 count) {
        std::string all;
        while (count--) all += none;
        return all;
    };
    // `Id` is the low byte of a chunk id: "0A" stands for 0x0302D00A.
    const struct {
        const char* Id;
        std::string Body;
    } cases[] = {
        { "01", nones(3) },
        { "02", nones(6) },
        { "06", nones(4) },
        { "09", nones(8) + one + none },
        { "0A", nones(3) },
        { "0B", nones(3) + one + none },
        { "0C", nones(3) + one + none },
        { "0D", nones(4) + one + none },
        { "0E", none },
        { "11", nones(2) },
        { "13", nones(2) },
        { "14", none },
        { "17", one + none },
        { "18", none },
        { "1C", nones(2) },
        { "1D", nones(2) },
        { "24", none },
        { "2A", none + zero + zero },
        { "2F", none },
        { "33", one + nones(11) },
        { "36", "04 00 00 00 " + nones(8) },
        { "38", zero + nones(2) },
    };
    for (const auto& [id, body] : cases) {
        SCOPED_TRACE(id);
        const CMwNodRef<CGameResources> resources = new CGameResources;
        // Chunk 0x0302D032 follows each body and holds a new mobil; the two end marks close the
        // mobil and then the resources. The body of case 01 has 12 bytes: if only 8 were read, the
        // next four would be taken for a chunk id, and the helper would not be loaded.
        EXPECT_TRUE(Load(*resources, id + std::string(" D0 02 03 ") + body +
                                         "32 D0 02 03 01 00 00 00 00 10 01 0A 01 DE CA FA 01 DE CA FA"));
        EXPECT_TRUE(resources->EditorSpawnHelper);
    }
}

TEST(Resources, SaveAndLoadTheirMembers)
{
    const CMwNodRef<CGameResources> saved = new CGameResources, loaded = new CGameResources;
    const auto held = GiveMembersOwnValues(*saved, false);
    const std::vector<u8> file = Save(*saved);
    ASSERT_TRUE(Load(*loaded, file));
    // A member that is saved but not read back makes the second file differ from the first.
    EXPECT_EQ(ToHex(Save(*loaded)), ToHex(file));
}

TEST(Resources, EditorSpawnHelperCanBeSetFromASolid)
{
    const CMwNodRef<CGameResources> resources = new CGameResources;
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    const CMwNodRef<CMwNod> sound = new CPlugSound;
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(*resources, "EditorSpawnHelper"), 0);
    resources->ParamSetByPath(path, static_cast<CMwNod*>(solid.Get()));
    // A solid is wrapped in a new mobil. Holding that mobil here lets the test see that a node of
    // an unsuitable class leaves it in place, while null clears the member.
    const CMwNodRef<CSceneMobil> helper = resources->EditorSpawnHelper;
    ASSERT_TRUE(helper);
    EXPECT_EQ(helper->GetSolid()->Model, solid);
    resources->ParamSetByPath(path, sound.Get());
    EXPECT_EQ(resources->EditorSpawnHelper, helper);
    resources->ParamSetByPath(path, nullptr);
    EXPECT_FALSE(resources->EditorSpawnHelper);
}

TEST(Resources, KeepSomeSoundsReadyOnTheAudioPort)
{
    // Declared before the resources so that it is destroyed after them, because their destructor
    // destroys ready sounds too.
    CMwEngineMain engines;
    engines.RegisterEngine(std::make_unique<CAudioEngine>()).Port = new CAudioPortNull;
    const CMwNodRef<CGameResources> resources = new CGameResources;
    // Every slot is filled, so a gap in `ready` comes from the choice of sounds and not from an
    // empty slot.
    for (auto& sound : resources->Sounds) sound = new CPlugSound;
    resources->CreateAudioSounds();
    std::vector<u32> ready;
    for (u32 i = 0; i < resources->AudioSounds.size(); ++i)
        if (resources->AudioSounds[i]) ready.push_back(i);
    EXPECT_EQ(ready, (std::vector<u32>{ 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 12, 13, 14, 27, 28, 29, 30, 31, 32, 35 }));
    EXPECT_EQ(CAudioEngine::GetPort()->Sounds.size(), 21u);
    resources->DestroyAudioSounds();
    EXPECT_TRUE(CAudioEngine::GetPort()->Sounds.empty());
}
