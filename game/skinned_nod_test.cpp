/*
 * Checks, on files written to a test installation, that loading a skinned nod swaps the files it
 * refers to, and that edits by member path accept only replacements of the right class. SGarage
 * builds the common scene: a car that refers to red paint, a skin that makes this paint
 * replaceable, and one empty remap place. The first test then sets RemapFids[0] directly, the
 * second through the member table.
 */
#include "game/skinned_nod.h"

#include "core/log.h"
#include "core/members/member_path.h"
#include "core/ref_buffer.h"
#include "plug/geometry/solid.h"
#include "system/redirects.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

namespace {

// The file of a car that refers to its paint, and the file of another paint.
struct SGarage {
    SGarage()
    {
        const CMwNodRef<CMwRefBuffer> red = new CMwRefBuffer, blue = new CMwRefBuffer, car = new CMwRefBuffer;
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Red.kvz", *red, Files->GetDataFolder()));
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Blue.kvz", *blue, Files->GetDataFolder()));
        // Red already has its own file by now, so the car can refer to that file, which is what a
        // remap replaces.
        car->Add(red.Get());
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Car.kvz", *car, Files->GetDataFolder()));
        Skinned->GameSkin = new CPlugGameSkin;
        Skinned->GameSkin->AddEntry(&GetFid(u"Red.kvz"), "Paint", ClassIdOf<CMwRefBuffer>);
        Skinned->BaseNodFid = &GetFid(u"Car.kvz");
        Skinned->RemapFids.resize(1);
        Skinned->RemapNames.resize(1);
    }
    CSystemFid& GetFid(std::u16string_view name) { return *Files->GetDataFolder()->GetFidByPath(name); }
    // Loads the car on each call, so that a change to RemapFids since the last call shows in the
    // result.
    CSystemFid* GetPaint()
    {
        const CMwNodRef<CMwNod> car = Skinned->LoadBaseNod();
        return static_cast<CMwRefBuffer&>(*car).GetAt(0)->Fid;
    }

    const CLogCapture Quiet;
    CInstallation Files;
    // Members are destroyed in reverse order, so this one releases its files while the
    // installation still exists.
    const CMwNodRef<CGameSkinnedNod> Skinned = new CGameSkinnedNod;
};

} // namespace

TEST(SkinnedNod, ReplacesFilesWhenLoadingItsModel)
{
    SGarage garage;
    EXPECT_EQ(garage.GetPaint(), &garage.GetFid(u"Red.kvz"));
    garage.Skinned->RemapFids[0] = &garage.GetFid(u"Blue.kvz");
    EXPECT_EQ(&garage.GetPaint()->GetMaster(), &garage.GetFid(u"Blue.kvz"));
    EXPECT_FALSE(garage.Skinned->LoadSolidInstance()) << "this is no solid";
    // Parameters left behind by a load would also redirect later, unrelated loads. The same is
    // checked below after a load that fails.
    EXPECT_TRUE(CSystemFidParameters::GetCurrent().IsDefault());

    garage.Files.Disk.Write("app/GameData/Broken.kvz", "no file");
    garage.Skinned->BaseNodFid = garage.Files->GetDataFolder()->GetOrCreateFidByPath(u"Broken.kvz");
    EXPECT_FALSE(garage.Skinned->LoadBaseNod());
    EXPECT_TRUE(CSystemFidParameters::GetCurrent().IsDefault());
}

TEST(SkinnedNod, AcceptsReplacementsOnlyOfTheRightClass)
{
    SGarage garage;
    const auto set = [&](const CMwNodRef<CMwNod>& nod) {
        SMwMemberPath path;
        EXPECT_EQ(path.SetFromText(*garage.Skinned, "RemapFids[0]"), 0);
        garage.Skinned->ParamSetByPath(path, nod.Get());
        return garage.Skinned->RemapFids[0].Fid.Get();
    };
    CSystemFid* const blue = &garage.GetFid(u"Blue.kvz");
    const CMwNodRef<CMwNod> solid = new CPlugSolid;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Solid.kvz", *solid, garage.Files->GetDataFolder()));
    EXPECT_EQ(set(CSystemArchiveNod::LoadNodFromFid(*blue)), blue);
    // A solid is no CMwRefBuffer, so CheckRemaps puts back the last accepted file instead of
    // leaving the place empty.
    EXPECT_EQ(set(solid), blue);
}
