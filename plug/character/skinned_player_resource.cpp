/*
 * Holds references to the engine's own files for player bodies and hands them to the code that
 * makes materials. Get fetches the one object through the engine's CPlugResource.
 * GetDefaultTextures and GetLibraryMaterials then pass on file references without loading the
 * textures or materials themselves.
 */
#include "plug/character/skinned_player_resource.h"

#include "plug/engine.h"
#include "plug/resource.h"

// clang-format off
#define FILE_OF(name, target) FIELD(name, .Target = ClassIdOf<target>, SET(SetFile<&Self::name>))

// Members are set through SetFile, which ignores an object that has no file, because only the
// reference to a file is kept. Null clears a member.
MW_CLASS_TABLE(CPlugSkinnedPlayerResource) = {
    .ClassId = 0x090C3000,
    .Factory = MwNew<CPlugSkinnedPlayerResource>,
    .Members = {
        FILE_OF(Material_BodyAnimSkel_Diffuse_Energy_Specular_Normal, CPlugMaterial),
        FILE_OF(Material_BodyAnimSkel_Energy, CPlugMaterial),
        FILE_OF(Material_BodyAnimSkel_DiffuseTransp_Specular_Normal, CPlugMaterial),
        FILE_OF(Material_BodyAnimSkel_DiffuseTransp_Specular, CPlugMaterial),
        FILE_OF(Material_BodyAnimSkel_ActionMakerOtherFrames, CPlugMaterial),
        FILE_OF(Material_BodyAnimSkel_Shield, CPlugMaterial),
        FILE_OF(Material_BodyAnimSkel_Teleport, CPlugMaterial),
        FILE_OF(Material_BodyAnimSkel_ShowEnergy, CPlugMaterial),
        FILE_OF(Light_BodyFakeShadow, CPlugLight),
        FILE_OF(Image_DefaultBodyDiffuse, CPlugFileImg),
        FILE_OF(Image_DefaultBodyDiffuseOpacity, CPlugFileImg),
        FILE_OF(Image_DefaultBodyEnergy, CPlugFileImg),
        FILE_OF(Image_DefaultBodySpecular, CPlugFileImg),
        FILE_OF(Image_DefaultBodyNormal, CPlugFileImg),
        FILE_OF(Image_DefaultBodyTeamMask, CPlugFileImg),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& resource, CClassicArchive& archive) { ArchiveNamedFids(resource, archive); }},
    },
};
// clang-format on

CPlugSkinnedPlayerResource* CPlugSkinnedPlayerResource::Get()
{
    // The resource is loaded without the current skin, because it is kept for all players.
    const CSystemFidParameters::CPush withoutSkin;
    // `withoutSkin` lasts until the function returns, so it covers this call and GetOrLoad below.
    // An object of another class ends up as null through the dynamic_cast.
    CPlugResource* const resource = CPlugEngine::GetResource();
    return resource ? dynamic_cast<CPlugSkinnedPlayerResource*>(resource->SkinnedPlayer.GetOrLoad()) : nullptr;
}

// The values are matched by position. Energy comes after specular and normal here, unlike in the
// class.
SDefaultTextures CPlugSkinnedPlayerResource::GetDefaultTextures() const
{
    return { Image_DefaultBodyDiffuse.Fid, Image_DefaultBodyDiffuseOpacity.Fid, Image_DefaultBodySpecular.Fid,
             Image_DefaultBodyNormal.Fid,  Image_DefaultBodyEnergy.Fid,         Image_DefaultBodyTeamMask.Fid };
}

std::vector<SLibraryMaterial> CPlugSkinnedPlayerResource::GetLibraryMaterials() const
{
    using enum ETextureKind;
    // A file that is not set gives a null Template. The entry itself stays in the list.
    const auto set = [](const char* code, std::vector<ETextureKind> textures, const FidNodRef<CMwNod>& file) {
        SLibraryMaterial material;
        material.Name.SetName(code);
        material.TexturesToProvide = std::move(textures);
        material.Template = file.Fid.Get();
        return material;
    };
    // Only the first entry provides a team mask. The last two take the diffuse image with opacity
    // in place of the plain one. The shield and teleport materials are not listed, since the
    // player model loads them directly.
    return {
        set("TDSNEM", { Diffuse, Specular, Normal, Energy, TeamMask },
            Material_BodyAnimSkel_Diffuse_Energy_Specular_Normal),
        set("TE", { Energy }, Material_BodyAnimSkel_Energy),
        set("TDOSN", { DiffuseOpacity, Specular, Normal }, Material_BodyAnimSkel_DiffuseTransp_Specular_Normal),
        set("TDOS", { DiffuseOpacity, Specular }, Material_BodyAnimSkel_DiffuseTransp_Specular),
    };
}
