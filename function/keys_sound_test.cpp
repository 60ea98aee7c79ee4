/*
 * Checks the key queries on a sound without a file, then on one with samples made in memory.
 */
#include "function/keys_sound.h"

#include "plug/sound/file_snd.h"
#include "plug/sound/sound.h"

#include <gtest/gtest.h>

TEST(FuncKeys, SoundKeysGiveTheirDurationAndFileName)
{
    CFuncKeysSound keys;
    keys.AppendKey({ 0, new CPlugSound });
    CFastString name = "none";
    EXPECT_FALSE(keys.GetKeyName(0, &name));
    EXPECT_EQ(keys.GetKeyDuration(0), 0);
    const CMwNodRef<CPlugFileSndGen> file(new CPlugFileSndGen);
    // 11025 / 22050 gives the half second expected below.
    file->AllocPcm(11025, 1, true, 22050);
    keys.Track.Keys[0].Value->PlugFile = file.Get();
    EXPECT_EQ(keys.GetKeyDuration(0), 0.5f);
    EXPECT_TRUE(keys.GetKeyName(0, &name));
    EXPECT_EQ(name, ""); // samples made in memory have no file name
}
