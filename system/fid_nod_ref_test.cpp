#include "system/fid_nod_ref.h"

#include "core/log.h"
#include "core/ref_buffer.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// An object that loads `s_Ref`, if it is set, while its own file is read.
class CTestAsking : public CMwNod {
    MW_CLASS(CTestAsking, CMwNod)

    void OnArchiveRead() override
    {
        if (auto* const ref = std::exchange(s_Ref, nullptr)) ref->GetOrLoad();
    }

    static inline FidNodRef<CMwNod>* s_Ref = nullptr;
};

} // namespace

MW_CLASS_TABLE(CTestAsking) = { .ClassId = 0x01FFB000, .Factory = MwNew<CTestAsking> };

// A file that does not load is read only once, although some objects, such as weathers, ask for their images in every
// frame.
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

TEST(FidNodRef, RetriesAFileThatFailedWithinAnotherLoad)
{
    CInstallation files;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":user:\\Ring.Kvz", *CMwNodRef<CMwNod>(new CTestAsking)));
    FidNodRef<CMwNod> ref(files->GetFidByPath(u":user:\\Ring.Kvz"));
    CTestAsking::s_Ref = &ref;
    const CLogCapture quiet;
    EXPECT_TRUE(CSystemArchiveNod::LoadNodFromPath(u":user:\\Ring.Kvz"));
    EXPECT_TRUE(ref.GetOrLoad());
}
