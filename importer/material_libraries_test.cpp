/*
 * Checks the listing of the library materials at its start, at its end and by the number of
 * materials, and how the name of a source material is split into library material, texture base
 * and surface.
 */
#include "importer/material_libraries.h"

#include <gtest/gtest.h>

TEST(MaterialLibraries, AreListedForArtists)
{
    const CFastString list = ListMaterials();
    EXPECT_TRUE(
        list.starts_with("Library : Common\n\n"
                         "TDSN\n"
                         "Uv Layers : BaseMaterial, Lightmap\n"
                         "Textures to provide : xxx_D.dds, xxx_S.dds, xxx_N.dds\n\n"
                         "Library : Kyrel\n\n"
                         "WallTransitionDetailsToFloor\n"
                         "Uv Layers : BaseMaterial, Lightmap\n"
                         "Used Textures : WallTransitionDetails_D.dds, Floor_D.dds, WallTransitionDetails_S.dds, "
                         "Floor_S.dds, WallTransitionDetails_N.dds, Floor_N.dds, Floor_X2.dds, Floor_HX2.dds\n\n"));
    EXPECT_TRUE(list.ends_with("ScreenRacingBridge\n"
                               "Uv Layers : BaseMaterial, Lightmap\n"
                               "Used Textures : Racing_Bridge.dds, Racing_Bridge.dds, Disabled_S.dds\n\n\n"));
    // The text is compared only at its two ends, so this count over all libraries is what notices
    // a material added or lost in between.
    size_t materials = 0;
    for (const SMaterialLibrary& library : GetMaterialLibraries()) materials += library.Materials.size();
    EXPECT_EQ(materials, 144u);
}

TEST(LibraryMaterial, SourceMaterialNameGivesRecordTextureAndSurface)
{
    // "grass" and "Grass" give the same surface, doubled underscores count as one, and the ending
    // ".001" is dropped. A lone underscore still parses, with empty parts.
    const struct {
        const char *Name, *LibraryMaterial, *TextureBase;
        std::optional<ESurfaceId> SurfaceId;
    } cases[] = {
        { "_TDSN_Rock_grass", "TDSN", "Rock", ESurfaceId::Grass },
        { "__TDSN__Rock", "TDSN", "Rock", {} },
        { "_TDSN_Rock_Grass.001", "TDSN", "Rock", ESurfaceId::Grass },
        { "_TDSN", "TDSN", "", {} },
        { "_", "", "", {} },
    };
    for (const auto& [name, libraryMaterial, textureBase, surfaceId] : cases) {
        SCOPED_TRACE(name);
        const auto parsed = ParseLibraryMaterialName(name);
        ASSERT_TRUE(parsed);
        EXPECT_EQ(parsed->LibraryMaterial, libraryMaterial);
        EXPECT_EQ(parsed->TextureBase, textureBase);
        EXPECT_EQ(parsed->SurfaceId, surfaceId);
    }
    // Without a leading underscore there is no result at all, rather than one with empty parts.
    EXPECT_FALSE(ParseLibraryMaterialName("TDSN_Rock"));
}
