#pragma once

#include "plug/shading/library_material.h"
#include "system/fid_nod_ref.h"

// The files that the surfaces of blocks are shaded with: a material, and images for what an artist leaves out.
class CPlugBlockShadingResource : public CMwNod {
    MW_CLASS(CPlugBlockShadingResource, CMwNod)

    // Returns null unless the engine's CPlugResource names such a file.
    static CPlugBlockShadingResource* Get();

    SDefaultTextures GetImageSlots() const;
    SLibraryMaterial GetTextureSet() const; // the textures that artists can provide for these surfaces

    FidNodRef<CMwNod> Material_TDiffSpecNorm, Image_DefaultDiffuse, Image_DefaultSpecular, Image_DefaultNormal;
};
