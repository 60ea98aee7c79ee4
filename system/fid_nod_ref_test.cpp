#include "system/fid_nod_ref.h"

#include "core/log.h"
#include "core/ref_buffer.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

#include <algorithm>

// Weathers ask for their images in every frame.
TEST(FidNodRef, AFileThatDoesNotLoadIsReadOnce)
{
    CInstallation files;
    files.Disk.Write("user/Broken.Kvz", "no resource");
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\Sound.Kvz", *CMwNodRef<CMwNod>(new CMwRefBuffer)));
    FidNodRef<CMwRefBuffer> ref(files->GetFidByPath(u":user:\\Broken.Kvz"));
    CLogCapture log;
    for (u32 frame = 0; frame < 3; ++frame) EXPECT_FALSE(ref.GetOrLoad());
    EXPECT_EQ(std::ranges::count(log.Text, '\n'), 1) << log.Text;
    ref.Fid = files->GetFidByPath(u":user:\\Sound.Kvz");
    EXPECT_TRUE(ref.GetOrLoad());
}
