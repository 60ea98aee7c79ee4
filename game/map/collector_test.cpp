/*
 * Checks what a collector's file header holds, how a description of version 0 is read, and how an
 * object finds the pack of its default skin. The first and last tests work on a temporary
 * installation, the second on a buffer in memory.
 */
#include "game/map/collector.h"

#include "core/log.h"
#include "game/map/collector_header.h"
#include "game/map/object_info.h"
#include "plug/skin/game_skin.h"
#include "system/packs/pack_manager.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

// In files for players (EChunkAudience R), only the header holds the skin of a collector.
TEST(Collector, HasItsSkinInTheHeader)
{
    const CLogCapture quiet;
    CInstallation files;
    const CMwNodRef<CGameCtnCollector> collector = new CGameCtnCollector;
    const auto save = [&] { return CSystemArchiveNod::SaveNodToFile(u"Car.kvz", *collector, files->GetDataFolder()); };
    ASSERT_TRUE(save());
    // Without a skin, the header chunk stays empty and nothing is loaded from it.
    EXPECT_FALSE(CPlugGameSkin::LoadFromHeader(*collector->Fid));

    collector->Skin = new CPlugGameSkin;
    collector->Skin->DirName = "Cars";
    ASSERT_TRUE(save());
    // With these 256 entries the skin can no longer be saved. The failed attempt must leave the
    // earlier file readable, which the last check confirms.
    for (int i = 0; i < 256; ++i) collector->Skin->AddEntry(nullptr, "Skin", 0);
    EXPECT_FALSE(save());
    EXPECT_EQ(CPlugGameSkin::LoadFromHeader(*collector->Fid)->DirName, "Cars");
}

TEST(Collector, DescOfTheFirstVersionIsNotInternal)
{
    CClassicBufferMemory file;
    CClassicArchive writer(file, CClassicArchive::Writes), reader(file, CClassicArchive::Reads);
    SGameCtnIdentifier ident{ CMwId("Hut"), CMwId("Moon"), CMwId("ada") };
    CMwId noVersion;
    CFastString page = "Towns";
    ident.Archive(writer);
    // An unassigned id in the place of the version stands for version 0, which ends after the page
    // name.
    noVersion.Archive(writer);
    writer.DoString(&page);
    file.Close();
    SGameCtnCollectorDesc desc;
    desc.Archive(reader);
    EXPECT_EQ(desc.PageName, page);
    // The member starts as true, so false shows that Archive has reset it.
    EXPECT_FALSE(desc.IsInternal);
}

TEST(ObjectInfo, KnowsThePackOfItsDefaultSkin)
{
    CInstallation files;
    files->OnRegistered();
    files.Disk.Write("app/GameData/Red.zip", "skin");
    CGameCtnObjectInfo info;
    EXPECT_EQ(info.GetDefaultSkinPackDesc(), nullptr);
    info.DefaultSkinFid = files->GetDataFolder()->GetOrCreateFidByPath(u"Red.zip");
    CSystemPackDesc* const skin = info.GetDefaultSkinPackDesc();
    ASSERT_TRUE(skin);
    // Compares addresses: the result must be the manager's own object, not an equal copy.
    EXPECT_EQ(skin, &CSystemPackManager::s_Instance->GetPackDescForFid(*info.DefaultSkinFid.Fid));
    info.DefaultSkinFid = {};
    EXPECT_EQ(info.GetDefaultSkinPackDesc(), nullptr);
}
