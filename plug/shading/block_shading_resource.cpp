/*
 * Provides the shared material and the default images for items. Get finds the one resource
 * through the engine's CPlugResource and loads it if needed. The other two methods pass on its
 * file references in the forms that the code for materials takes.
 */
#include "plug/shading/block_shading_resource.h"

#include "plug/engine.h"
#include "plug/resource.h"

// clang-format off
MW_CLASS_TABLE(CPlugBlockShadingResource) = {
    .ClassId = 0x090E2000,
    .Factory = MwNew<CPlugBlockShadingResource>,
    .Members = {
        FIELD(Material_TDiffSpecNorm, .Target = ClassIdOf<CPlugMaterial>),
        FIELD(Image_DefaultDiffuse, .Target = ClassIdOf<CPlugFileImg>),
        FIELD(Image_DefaultSpecular, .Target = ClassIdOf<CPlugFileImg>),
        FIELD(Image_DefaultNormal, .Target = ClassIdOf<CPlugFileImg>),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& resource, CClassicArchive& archive) {
            // The names in files have no underscore, unlike the members, so they are listed here
            // and not taken from the class table. A member can be renamed freely, but a changed
            // text no longer finds its reference in existing files.
            const SPlugNamedFid files[] = {
                {"ImageDefaultDiffuse", &resource.Image_DefaultDiffuse},
                {"ImageDefaultSpecular", &resource.Image_DefaultSpecular},
                {"ImageDefaultNormal", &resource.Image_DefaultNormal},
                {"MaterialTDiffSpecNorm", &resource.Material_TDiffSpecNorm},
            };
            ArchiveNamedFids(files, archive);
        }},
    },
};
// clang-format on

CPlugBlockShadingResource* CPlugBlockShadingResource::Get()
{
    // No skin that is being loaded may change this resource, which all items share.
    const CSystemFidParameters::CPush withoutSkin;
    // `withoutSkin` must live until GetOrLoad has returned, since that call may be the one that
    // loads the file.
    CPlugResource* const resource = CPlugEngine::GetResource();
    // The cast gives null if the file holds an object of another class.
    return resource ? dynamic_cast<CPlugBlockShadingResource*>(resource->BlockShading.GetOrLoad()) : nullptr;
}

SDefaultTextures CPlugBlockShadingResource::GetDefaultTextures() const
{
    // The places follow ETextureKind. Kinds without a default image get null.
    return { Image_DefaultDiffuse.Fid, nullptr, Image_DefaultSpecular.Fid, Image_DefaultNormal.Fid, nullptr, nullptr };
}

SLibraryMaterial CPlugBlockShadingResource::GetLibraryMaterial() const
{
    using enum ETextureKind;
    SLibraryMaterial material;
    material.Name.SetName("TDSN");
    // These are the three kinds for which GetDefaultTextures has an image.
    material.TexturesToProvide = { Diffuse, Specular, Normal };
    material.Template = Material_TDiffSpecNorm.Fid.Get();
    return material;
}
