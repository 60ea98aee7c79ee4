/*
 * Saves a resource with one of its images set, restarts the installation and loads the file again,
 * to show that references survive under their stored names.
 */
#include "plug/shading/block_shading_resource.h"

#include "tests/installation.h"

#include <gtest/gtest.h>

TEST(BlockShadingResource, LoadsItsTexturesByTheNamesInItsFile)
{
    CInstallation files;
    files.Disk.Write("app/GameData/Flat.dds");
    {
        // The inner scope drops the resource and its reference to the file before the restart.
        const CMwNodRef<CPlugBlockShadingResource> resource = new CPlugBlockShadingResource;
        resource->Image_DefaultNormal = files->GetDataFolder()->GetFidByPath(u"Flat.dds");
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Block.kvz", *resource, files->GetDataFolder(), 0));
    }
    // The stored name has no underscore, unlike the member Image_DefaultNormal.
    EXPECT_NE(files.Disk.Read("app/GameData/Block.kvz").find("ImageDefaultNormal"), std::string::npos);

    files.Restart();
    const auto loaded =
        LoadNodRefFromFid<CPlugBlockShadingResource>(*files->GetDataFolder()->GetFidByPath(u"Block.kvz"));
    ASSERT_TRUE(loaded);
    const SDefaultTextures images = loaded->GetDefaultTextures();
    ASSERT_TRUE(images[u32(ETextureKind::Normal)]);
    EXPECT_EQ(images[u32(ETextureKind::Normal)]->FileName, u"Flat.dds");
    // This image was never set, so it must come back empty.
    EXPECT_FALSE(images[u32(ETextureKind::Diffuse)]);
}
