/*
 * Checks that a mood publishes its shading constants when it is made and loaded, and that each
 * older chunk is saved in the current form.
 */
#include "hms/lightmap/mood.h"

#include "tests/chunk_words.h"
#include "tests/fixtures.h"

using SConstants = SHmsLightMapShadeConstants;

TEST(LightMapMood, PublishesItsShadingWhenMadeAndWhenLoaded)
{
    // A reference to the shared static, so it shows each later publication.
    const SConstants& published = CHmsLightMapMood::s_ShadeConstants;
    CHmsLightMapMood mood;
    EXPECT_EQ(published, (SConstants{ 1 - 0.35f, 1, 0, 0.35f, 3 }));
    ASSERT_TRUE(Load(mood, MakeStoredObject(0x06023001, { 4.f, 5.f, 0.25f, 2.f, 6.f, 7.f })));
    // The scale is 2 - 0.25 = 1.75.
    EXPECT_EQ(published, (SConstants{ 1.75f, 6, 0, 0.25f, 7 }));
    mood.ShadeBypass = true;
    // Setting the switch alone publishes nothing.
    mood.PublishShadeConstants();
    EXPECT_EQ(published, (SConstants{ 0, 0, 1, 1, 7 }));
}

TEST(LightMapMood, OldFilesAreSavedInTheNewForm)
{
    const struct {
        std::vector<u8> Stored;
        float BounceScale, PeelValue;
        bool PeelSwitch;
    } cases[] = {
        { MakeStoredObject(0x06023002, { 4.f, 7.f, 8.f, 9.f }), 1, 1, true },
        { MakeStoredObject(0x06023003, { 4.f, 5.f, 6.f, 7.f, 8.f, 9.f }), 5, 6, true },
        { MakeStoredObject(0x06023004, { 0, 4.f, 5.f, 6.f, 0, 7.f, 8.f, 9.f }), 5, 6, false },
    };
    for (const auto& [stored, bounce, peel, peelSwitch] : cases) {
        CHmsLightMapMood mood;
        ASSERT_TRUE(Load(mood, stored));
        // Chunk 0x002 holds neither bounce nor peel value, so both keep their default of 1.
        EXPECT_EQ(std::tuple(mood.MaxHDR, mood.BounceScale, mood.PeelValue), std::tuple(4.f, bounce, peel));
        // The first five values are defaults, since no case stores chunk 0x000.
        EXPECT_EQ(Save(mood), MakeStoredObject(0x06023000, { 2.f, 2.f, 0.35f, 1.f, 1.f, 0x06023004, 0, 4.f, bounce,
                                                             peel, peelSwitch, 7.f, 8.f, 9.f }));
    }
}
