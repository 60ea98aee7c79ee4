#include "core/log.h"
#include "system/archive_nod.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/test_classes.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

static CMwNodRef<CTestFamily> LoadFamily(std::u16string_view path)
{
    const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromPath(path);
    return nod && nod->IsKindOf(ClassIdOf<CTestFamily>) ? static_cast<CTestFamily*>(nod.Get()) : nullptr;
}

// On both drives: a file finds the others by where they lie as seen from it.
TEST(ResourceFiles, ReferToEachOther)
{
    for (const CFastStringInt drive : { u":data:\\GameData\\", u":user:\\" }) {
        CInstallation files;
        {
            const CMwNodRef<CTestFamily> parent(new CTestFamily), child(new CTestFamily), friendOfBoth(new CTestFamily);
            friendOfBoth->Age = 30;
            ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(drive + u"Friends\\Best\\Ann.Test.Kvz", *friendOfBoth));
            parent->Children = { child, child };
            parent->Best = child->Best = friendOfBoth;
            parent->Portrait = friendOfBoth->Fid;
            ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(drive + u"Family\\Bob.Test.Kvz", *parent));
        }
        files.Restart();
        const CMwNodRef<CTestFamily> parent = LoadFamily(drive + u"family\\bob.test.kvz");
        ASSERT_TRUE(parent);
        ASSERT_EQ(parent->Children.size(), 2u);
        EXPECT_EQ(parent->Children[0].Get(), parent->Children[1].Get());
        ASSERT_TRUE(parent->Best);
        EXPECT_EQ(parent->Best->Age, 30u);
        EXPECT_EQ(parent->Best.Get(), parent->Children[0]->Best.Get());
        EXPECT_EQ(parent->Portrait.Get(), parent->Best->Fid);
        EXPECT_EQ(parent->Portrait->GetFullFileName(true), drive + u"Friends\\Best\\Ann.Test.Kvz");
        EXPECT_EQ(LoadFamily(drive + u"Family\\Bob.Test.Kvz").Get(), parent.Get());
    }
}
