/*
 * Checks that small catalogue classes keep their stored bytes and their rules for odd input.
 * Several tests save a node to memory, compare the bytes or their size with a fixed form, and load
 * them again. Others set members by name, as the member tables allow, and look at what the class
 * made of the value. The decal test also needs files on disk, because a set finds its models again
 * through a folder.
 */
#include "core/log.h"
#include "core/members/member_path.h"
#include "game/map/catalog/card_events.h"
#include "game/map/catalog/collector_list.h"
#include "game/map/catalog/macro_decals.h"
#include "game/map/catalog/precalc_particles.h"
#include "game/map/catalog/qor_object_info.h"
#include "game/map/catalog/solid_decals.h"
#include "game/map/clip_trigger.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/solid.h"
#include "scene/objects/mobil.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <gtest/gtest.h>
#include <zlib.h>

// Goes through the member path instead of the C++ field, so a class can convert or refuse the
// value. A name that cannot be resolved gives -1; otherwise the result is that of the setter,
// where 0 means success.
static int SetNodMember(CMwNod& nod, const char* name, CMwNod* value)
{
    SMwMemberPath path;
    return path.SetFromText(nod, name) ? -1 : nod.ParamSetByPath(path, value);
}

TEST(CollectorList, KeepsItsStoredForm)
{
    const SGameCtnIdentifier road{ CMwId("Road"), CMwId::FromNumber(202), kMakerId };
    CGameCtnCollectorList list;
    list.SetCount(road, 3);
    // A stock of 0 must not reach the file: the expected bytes hold one entry, and one is loaded.
    list.Add({ CMwId("Gone"), {}, {} }, 0);
    const std::string saved =
        "00 B0 01 03  01 00 00 00  03 00 00 00  00 00 00 40  04 00 00 00  52 6F 61 64  CA 00 00 00"
        "00 00 00 40  05 00 00 00  54 61 76 6F 6B  03 00 00 00  01 DE CA FA";
    EXPECT_EQ(ToHex(Save(list)), ToHex(Hex(saved)));
    CGameCtnCollectorList loaded;
    ASSERT_TRUE(Load(loaded, saved));
    ASSERT_EQ(loaded.Stocks.size(), 1u);
    EXPECT_EQ(static_cast<SGameCtnIdentifier&>(loaded.Stocks[0]), road);
    std::u16string text;
    EXPECT_EQ(loaded.GetMemberText("BlockStockNbAvailables[0]", &text), 0);
    EXPECT_EQ(text, u"3");
}

TEST(CollectorList, LimitsCountsAndIgnoresAuthors)
{
    SGameCtnIdentifier road{ CMwId("Road"), CMwId("Kyrel"), CMwId("ada") };
    CGameCtnCollectorList list;
    list.SetCount(road, 5000);
    road.Author = CMwId("bob"); // the list finds the road all the same, because it does not compare authors
    ASSERT_TRUE(list.Find(road));
    EXPECT_EQ(list.Find(road)->Count, 999u);
    // A negative count removes the entry; it must not wrap round to a large unsigned number.
    list.SetCount(road, -1);
    EXPECT_TRUE(list.Stocks.empty());
}

TEST(Decals, NewSetsKeepTheirStoredForm)
{
    CGameCtnMacroDecals macro;
    EXPECT_NE(ToHex(Save(macro)).find(ToHex(Hex("00 30 04 03  01 00 00 00  00 00 00 00  01 DE CA FA"))),
              std::string::npos);
    CGameCtnSolidDecals solid;
    EXPECT_EQ(Save(solid).size(), 55u);
}

TEST(Decals, PositionsAreRelativeToTheirOrigin)
{
    CInstallation files;
    CSystemFids& folder = *files->GetDataFolder();
    const CMwNodRef<CPlugDecalModel> model = new CPlugDecalModel;
    // The model needs a file in the folder, since the loaded set has to find it again from there.
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Moss.kvz", *model, &folder));
    SBitmapDecal decal;
    decal.Model = model;
    decal.Id = CMwId("Moss");
    decal.Location.Transl = { 10, 0, 5 };
    GmIso4 origin;
    // Positions are stored relative to this origin: 10 - 8 = 2 in x, while y and z stay 0 and 5.
    origin.Transl = { 8, 0, 0 };
    CGameCtnSolidDecals decals;
    decals.DecalSet.SetDecals({ decal, decal }, origin, folder);

    CGameCtnSolidDecals loaded;
    ASSERT_TRUE(Load(loaded, Save(decals)));
    // Loading leaves the decals undecoded, so the count is 0 until GetDecals gets the folder in
    // which to look for models.
    EXPECT_EQ(Member<u32>(loaded, "DecalsCount"), 0u);
    const auto& found = loaded.DecalSet.GetDecals(folder);
    ASSERT_EQ(found.size(), 2u);
    // The same node is found again, not a second copy of the model.
    EXPECT_EQ(found[1].Model, model);
    EXPECT_EQ(found[1].Location.Transl, (GmVec3{ 2, 0, 5 }));
    EXPECT_EQ(Member<u32>(loaded, "DecalsCount"), 2u);
    // Decoding must not alter what is saved afterwards.
    EXPECT_EQ(ToHex(Save(loaded)), ToHex(Save(decals)));

    const CLogCapture quiet;
    SGameCtnDecalSet damaged;
    // Three bytes cannot hold a set of decals. The result is then an empty list.
    damaged.DecalData = { 1, 2, 3 };
    EXPECT_TRUE(damaged.GetDecals(folder).empty());
}

TEST(CardEvents, ReadOldFiles)
{
    CGameCardEventInfo event;
    ASSERT_TRUE(
        Load(event, "00 70 10 03  01 00 00 00 61  01 00 00 00 62  00 00 00 00  02 00 00 00 47 6F  01 DE CA FA"));
    EXPECT_EQ(event.EventId, "Go");
    EXPECT_FALSE(event.GetIconBitmap());
}

TEST(QorObjectInfo, TakesMobilsAndSolids)
{
    const CMwNodRef<CGameQorObjectInfo> boat = new CGameQorObjectInfo;
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    // A solid is accepted where a mobil is expected: the object info wraps it in a mobil.
    EXPECT_EQ(SetNodMember(*boat, "Mobil", solid.Get()), 0);
    ASSERT_TRUE(boat->Mobil);
    EXPECT_EQ(boat->Mobil->GetSolid(), solid.Get());
    // A bitmap fits neither kind, so the earlier mobil stays.
    SetNodMember(*boat, "Mobil", bitmap.Get());
    EXPECT_EQ(boat->Mobil->GetSolid(), solid.Get());
    SetNodMember(*boat, "AltMobil", boat->Mobil.Get());
    EXPECT_EQ(boat->AltMobil, boat->Mobil);
}

TEST(PrecalcParticles, KeepTheirStoredForm)
{
    CGameCtnPrecalcPartParams params;
    const std::vector<u8> bytes = Save(params);
    // Size and checksum together pin every byte of a new object without listing them here.
    EXPECT_EQ(bytes.size(), 100u);
    EXPECT_EQ(crc32(0, bytes.data(), u32(bytes.size())), 0xF59BFCACu);

    const CMwNodRef<CPlugSurfaceGeom> surface = new CPlugSurfaceGeom;
    surface->Surf = std::make_shared<GmSurfSphere>();
    SetNodMember(params, "CollSurf", surface.Get());
    EXPECT_EQ(params.GetCollSurfShape(), surface->Surf.get());
    SetNodMember(params, "CollSurf", nullptr);
    EXPECT_FALSE(params.GetCollSurfShape());
}

TEST(ClipTrigger, ContainsOnlyItsCells)
{
    SGameCtnMediaClipTrigger trigger;
    CClassicBufferMemory buffer;
    CClassicArchive writer(buffer, CClassicArchive::Writes);
    trigger.Archive(writer);
    EXPECT_EQ(buffer.GetSize(), 28u);

    trigger.Coords = { { 1, 1, 1 }, { 3, 2, 1 } };
    trigger.UpdateBox();
    EXPECT_TRUE(trigger.Contains({ 3, 2, 1 }));
    // This cell lies inside the box around (1, 1, 1) and (3, 2, 1) but is not in the list, so the
    // box alone must not decide.
    EXPECT_FALSE(trigger.Contains({ 2, 1, 1 }));
    // Half a cell is added before scaling: 2.5 * 32 = 80, 1.5 * 8 = 12 and 3.5 * 32 = 112.
    EXPECT_EQ(GetBlockCellCenter({ 2, 1, 3 }, 32, 8), (GmVec3{ 80, 12, 112 }));
    trigger.Dir = 2;
    // Each step of Dir is a quarter turn in the negative direction, so 2 gives minus pi.
    EXPECT_FLOAT_EQ(trigger.GetLocation(32, 8).Angles.y, -3.1415927f);

    // Turns by 90 degrees about y. Without `rotateFirst`, the turn also moves the position.
    EXPECT_NEAR(BuildLocation({ 1, 0, 0 }, { 0, 1.5707964f, 0 }, true).Transl.x, 1, 1e-6);
    // The turn carries the position from the x axis to the z axis; either sign is accepted.
    EXPECT_NEAR(std::abs(BuildLocation({ 1, 0, 0 }, { 0, 1.5707964f, 0 }, false).Transl.z), 1, 1e-6);
}
