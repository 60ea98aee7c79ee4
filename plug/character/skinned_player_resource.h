#pragma once

#include "plug/shading/library_material.h"
#include "system/fid_nod_ref.h"

// The files that all players' bodies are made with: materials, a light, and images for what a skin leaves out.
class CPlugSkinnedPlayerResource : public CMwNod {
    MW_CLASS(CPlugSkinnedPlayerResource, CMwNod)

    // Returns the object from the file that the engine's CPlugResource names. Returns null if it cannot be loaded.
    static CPlugSkinnedPlayerResource* Get();

    SDefaultTextures GetDefaultTextures() const;
    std::vector<SLibraryMaterial> GetLibraryMaterials() const; // the engine's materials that a skin's models can name

    FidNodRef<CMwNod> Material_BodyAnimSkel_Diffuse_Energy_Specular_Normal, Material_BodyAnimSkel_Energy,
        Material_BodyAnimSkel_DiffuseTransp_Specular_Normal, Material_BodyAnimSkel_DiffuseTransp_Specular,
        Material_BodyAnimSkel_ActionMakerOtherFrames, Material_BodyAnimSkel_Shield, Material_BodyAnimSkel_Teleport,
        Material_BodyAnimSkel_ShowEnergy;
    FidNodRef<CMwNod> Light_BodyFakeShadow;
    FidNodRef<CMwNod> Image_DefaultBodyDiffuse, Image_DefaultBodyDiffuseOpacity, Image_DefaultBodyEnergy,
        Image_DefaultBodySpecular, Image_DefaultBodyNormal, Image_DefaultBodyTeamMask;

private:
    template <FidNodRef<CMwNod> Self::*File> void SetFile(CMwNod* nod)
    {
        if (!nod || nod->Fid) (this->*File).Set(nod);
    }
};
