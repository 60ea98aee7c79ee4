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

// Files find theirs by name, so that members can come and go.
struct SPlugNamedFid {
    const char* Name;
    FidNodRef<CMwNod>* File;
};
void ArchiveNamedFids(std::span<const SPlugNamedFid> files, CClassicArchive& archive);
void ArchiveNamedFids(CMwNod& resource, CClassicArchive& archive); // all its members, each a FidNodRef<CMwNod>
