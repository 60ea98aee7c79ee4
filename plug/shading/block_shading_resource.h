#pragma once

#include "plug/shading/library_material.h"
#include "system/fid_nod_ref.h"

// The files for the materials that items name: a material, and images for the textures that an artist leaves out.
class CPlugBlockShadingResource : public CMwNod {
    MW_CLASS(CPlugBlockShadingResource, CMwNod)

    // Returns null unless the engine's CPlugResource names the file of a CPlugBlockShadingResource.
    static CPlugBlockShadingResource* Get();

    SDefaultTextures GetDefaultTextures() const;
    SLibraryMaterial GetLibraryMaterial() const; // the material, and the textures that artists can provide

    FidNodRef<CMwNod> Material_TDiffSpecNorm, Image_DefaultDiffuse, Image_DefaultSpecular, Image_DefaultNormal;
};
