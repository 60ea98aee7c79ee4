/*
 * Tests redirects on small resource files in an installation of their own, both when objects are
 * loaded through references and when folders are looked up. A set of parameters takes effect while
 * a CPush of it exists, so the scopes in the tests decide which loads are redirected. Comparing
 * the returned references shows whether a load reused an object or made another.
 */
#include "system/redirects.h"

#include "core/log.h"
#include "core/ref_buffer.h"
#include "system/archive_nod.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

#include <optional>

namespace {

struct Redirects : testing::Test {
    // Car.kvz holds Paint.kvz, which holds Red.kvz.
    Redirects()
    {
        // The inner calls run first, so each file is saved before the one that refers to it.
        Store(u"Car.kvz", Store(u"Paint.kvz", Store(u"Red.kvz")));
        Store(u"Plain.kvz", Store(u"Grey.kvz"));
        Store(u"Blue.kvz");
    }
    CMwNodRef<CMwRefBuffer> Store(std::u16string_view name, const CMwNodRef<CMwRefBuffer>& held = {})
    {
        const CMwNodRef<CMwRefBuffer> nod = new CMwRefBuffer;
        if (held) nod->Add(held.Get());
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(name, *nod, Files->GetDataFolder()));
        return nod;
    }
    CSystemFid& File(std::u16string_view name) { return *Files->GetDataFolder()->GetFidByPath(name); }
    // Only builds the set; it has no effect until the caller pushes it.
    CSystemFidParameters InPlaceOfRed(std::u16string_view name)
    {
        CSystemFidParameters set;
        set.SetParam(CSystemFidParameters::SParam_Fid(File(u"Red.kvz"), &File(name)));
        return set;
    }
    CMwNodRef<CMwNod> Load(std::u16string_view name) { return LoadNodFromFidWithRedirects(File(name)); }
    // Follows the first held object down to one that holds nothing, and returns the name of its
    // file: Car.kvz leads through Paint.kvz to "Red.kvz". The cast requires each object on the way
    // to be a CMwRefBuffer.
    static CFastStringInt Innermost(const CMwNodRef<CMwNod>& nod)
    {
        CMwNod* const held = static_cast<CMwRefBuffer&>(*nod).GetAt(0);
        return held ? Innermost(held) : nod->Fid->GetMaster().FileName;
    }

    CInstallation Files;
};

} // namespace

TEST_F(Redirects, AffectOnlyObjectsThatUseTheReplacedFile)
{
    // Both objects stay referenced to the end of the test, so that later loads can be compared
    // with them.
    const CMwNodRef<CMwNod> red = Load(u"Car.kvz"), plain = Load(u"Plain.kvz");
    CMwNodRef<CMwNod> blue;
    {
        const CSystemFidParameters::CPush push(InPlaceOfRed(u"Blue.kvz"));
        blue = Load(u"Car.kvz");
        EXPECT_EQ(Load(u"Car.kvz"), blue);
        EXPECT_EQ(Load(u"Plain.kvz"), plain);
        // An empty set on top hides the one below, so the original object is found again.
        const CSystemFidParameters::CPush none;
        EXPECT_EQ(Load(u"Car.kvz"), red);
    }
    EXPECT_EQ(Innermost(blue), u"Blue.kvz");
    EXPECT_EQ(Innermost(red), u"Red.kvz");
    EXPECT_EQ(Load(u"Car.kvz"), red);
}

TEST_F(Redirects, ObjectsWithReplacementsAreNotReusedAsOriginals)
{
    // The optional lets the push end in the middle of the test, while `blue` is still held.
    std::optional<CSystemFidParameters::CPush> push(InPlaceOfRed(u"Blue.kvz"));
    const CMwNodRef<CMwNod> blue = Load(u"Car.kvz");
    push.reset();
    const CLogCapture quiet;
    EXPECT_EQ(Innermost(Load(u"Car.kvz")), u"Red.kvz");
    // This object holds Blue.kvz where the file refers to Red.kvz, so saving it as Car.kvz must
    // fail.
    EXPECT_FALSE(CSystemArchiveNod::SaveNodToFid(File(u"Car.kvz"), *blue));
}

TEST_F(Redirects, KeepTheOriginalIfTheReplacementDoesNotLoad)
{
    const CLogCapture quiet;
    // The three letters pass the first check of the header, but the file ends before its version.
    Files.Disk.Write("app/GameData/Broken.kvz", "KVZ");
    // Neither file can replace Red.kvz: Broken.kvz does not load, and Paint.kvz needs Red.kvz, so it would hold itself.
    for (const auto* replacement : { u"Broken.kvz", u"Paint.kvz" }) {
        // With Paint.kvz as the replacement, the reference in Paint.kvz to Red.kvz leads back to
        // Paint.kvz, which is still loading. LoadReferences then loads the original file, as it
        // also does when Broken.kvz yields no object.
        const CSystemFidParameters::CPush push(InPlaceOfRed(replacement));
        EXPECT_EQ(Innermost(Load(u"Car.kvz")), u"Red.kvz");
    }
}

TEST_F(Redirects, ApplyToSubfoldersThatTheReplacementHas)
{
    Files.Disk.Write("app/GameData/Skin/Small/a.txt");
    CSystemFids& data = *Files->GetDataFolder();
    const auto redirected = [&](std::u16string_view path) {
        CFastStringInt result;
        ApplyFolderRedirects(data.GetOrCreateFolderByPath(path)).GetDirNameRelativeTo(data, &result);
        return result;
    };
    CSystemFidParameters set;
    set.SetParam(
        CSystemFidParameters::SParam_Fids(data.GetOrCreateFolderByPath(u"Cars"), data.GetFolderByPath(u"Skin")));
    const CSystemFidParameters::CPush push(set);
    EXPECT_EQ(redirected(u"Cars"), u"Skin\\");
    // Cars\Small has no parameter of its own: the search goes up to Cars, and then looks for
    // "Small" in Skin. Skin has no "Large", so that folder stays as it is.
    EXPECT_EQ(redirected(u"Cars\\Small"), u"Skin\\Small\\");
    EXPECT_EQ(redirected(u"Cars\\Large"), u"Cars\\Large\\");
    EXPECT_EQ(redirected(u"Boats"), u"Boats\\");

    // A file in a replaced folder is only replaced if the skin has a file of the same name.
    const auto getShown = [&](std::u16string_view path) {
        return ToUtf8(ApplyFidRedirects(*data.GetOrCreateFidByPath(path)).GetFullFileName(true));
    };
    EXPECT_EQ(getShown(u"Cars\\Small\\a.txt"), ":data:\\GameData\\Skin\\Small\\a.txt");
    EXPECT_EQ(getShown(u"Cars\\Small\\b.txt"), ":data:\\GameData\\Cars\\Small\\b.txt");
    EXPECT_EQ(getShown(u"Boats\\a.txt"), ":data:\\GameData\\Boats\\a.txt");
}

// An author removes files whose objects are still open. Each object is then saved within the file that refers to it.
TEST_F(Redirects, ObjectsOfDeletedFilesAreSavedInReferringFiles)
{
    const CMwNodRef<CMwRefBuffer> both = new CMwRefBuffer;
    both->Add(Load(u"Car.kvz").Get());
    {
        const CSystemFidParameters::CPush push(InPlaceOfRed(u"Blue.kvz"));
        both->Add(Load(u"Car.kvz").Get());
    }
    // The original and the redirected object both come from Car.kvz, yet must be two objects.
    ASSERT_NE(both->GetAt(0), both->GetAt(1));
    Files.Disk.Write("app/GameData/Paints/a.txt");
    both->Add(Store(u"Paints\\Green.kvz").Get());
    std::filesystem::remove(Files.Disk.Host / "app/GameData/Car.kvz");
    std::filesystem::remove_all(Files.Disk.Host / "app/GameData/Paints");
    // The files were removed behind the engine's back; after this call the objects, kept alive by
    // `both`, must have no Fid.
    Files->GetDataFolder()->Browse(false);
    for (u32 i = 0; i < 3; ++i) EXPECT_FALSE(both->GetAt(i)->Fid) << i;
    EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Both.kvz", *both, Files->GetDataFolder()));
}
