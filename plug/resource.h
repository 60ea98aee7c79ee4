#pragma once

#include "system/fid_nod_ref.h"

// The engine's own resources by their names, each loaded when it is first wanted.
class CPlugResource : public CMwNod {
    MW_CLASS(CPlugResource, CMwNod)

    FidNodRef<CMwNod> ShaderOverlayBlendTextureModCV, ShaderOverlayCopyVertexColor, ShaderOverlayCutOff,
        ShaderBlendColorVertex, BitmapRenderEnvAtlas, BitmapEditionSprites, BitmapChecker, BitmapInvisible, PHlslCommon,
        PHlslCopyColor0, VHlslCommon, VHlslDefaultSprites, VHlslTcFullYCropX, ShaderLineWithZBias, SkinnedPlayer,
        BlockShading, MaterialTech3DecalSprite, MaterialTech3DecalSprite_Diffuse, EditFont_Default, DefaultControlStyle;
};

// A reference to a file and the name that it is saved under. Reading finds references by their names, so that members
// can be added and removed.
struct SPlugNamedFid {
    const char* Name;
    FidNodRef<CMwNod>* File;
};
void ArchiveNamedFids(std::span<const SPlugNamedFid> files, CClassicArchive& archive);
// Reads or writes the references of all members in the class table of `resource`. Each member must be a
// FidNodRef<CMwNod>.
void ArchiveNamedFids(CMwNod& resource, CClassicArchive& archive);
