/*
 * Exercises the per-surface slots of a sound in two ways. One test loads handmade files with fewer
 * or more surfaces than the program knows, the other sets slots through member paths, as tools do.
 */
#include "core/members/member_path.h"
#include "plug/sound/sound_surface.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <cstring>

// Older and newer programs may know another number of surfaces.
TEST(SoundSurface, ReadsFilesWithAnyNumberOfSurfaces)
{
    for (u32 count : { 0u, 20u, 60u }) {
        SCOPED_TRACE(count);
        CPlugSoundSurface sound;
        sound.Texture[44].Component = new CPlugSoundEngineComponent;
        std::vector<u8> file = Hex("00 E0 05 09  0000803F");
        // The 12 bytes are the chunk id, one float and the count. With 20 surfaces the chunk is 12
        // + 320 = 332 bytes long.
        file.resize(12 + 16 * count, 0xFF);
        std::memcpy(&file[8], &count, sizeof count);
        const std::vector<u8> next = Hex("01 E0 05 09  00000040 00000040  01 DE CA FA");
        file.insert(file.end(), next.begin(), next.end());
        ASSERT_TRUE(Load(sound, file));
        // Slot 44 must be emptied even if the file holds only 20 surfaces or none.
        EXPECT_FALSE(sound.Texture[44].Component);
        // The default is 1.2, so 2 shows that reading went on exactly at the next chunk.
        EXPECT_EQ(sound.BigImpactAttenuation, 2);
    }
}

TEST(SoundSurface, SlotsAcceptSoundFilesAndComponents)
{
    CPlugSoundSurface sound;
    const CMwNodRef<CMwNod> file(new CPlugFileSndGen), other(new CPlugFileSndGen),
        component(new CPlugSoundEngineComponent);
    const auto set = [&](const char* slot, const CMwNodRef<CMwNod>& nod) {
        SMwMemberPath path;
        ASSERT_EQ(path.SetFromText(sound, slot), 0);
        ASSERT_EQ(sound.ParamSetByPath(path, nod.Get()), kParamDone);
    };
    set("Texture[3]", file);
    ASSERT_TRUE(sound.Texture[3].Component);
    EXPECT_EQ(sound.Texture[3].Component->FadeInStartRpm, 30);
    set("Texture[3]", other);
    // The slot already has a component, so the second file changes nothing.
    EXPECT_EQ(sound.Texture[3].Component->PlugFile.Nod(), file.Get());
    set("Texture[4]", file);
    set("Texture[3]", nullptr);
    EXPECT_FALSE(sound.Texture[3].Component);
    set("Skid[0]", component);
    ASSERT_TRUE(sound.Skid[0].Component);
    // The slot must hold a component of its own, not the one passed in.
    EXPECT_NE(sound.Skid[0].Component.Nod(), component.Get());
    set("Skid[1]", sound.Texture[4].Component.Nod());
    EXPECT_EQ(sound.Skid[1].Component->PlugFile.Nod(), file.Get());
}
