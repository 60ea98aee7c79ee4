#include "plug/resource.h"

// clang-format off
MW_CLASS_TABLE(CPlugResource) = {
    .ClassId = 0x090BE000,
    .Factory = MwNew<CPlugResource>,
    .Members = {
        NODE(ShaderOverlayBlendTextureModCV, CMwNod),
        NODE(ShaderOverlayCopyVertexColor, CMwNod),
        NODE(ShaderOverlayCutOff, CMwNod),
        NODE(ShaderBlendColorVertex, CMwNod),
        NODE(BitmapRenderEnvAtlas, CMwNod),
        NODE(BitmapEditionSprites, CMwNod),
        NODE(BitmapChecker, CMwNod),
        NODE(BitmapInvisible, CMwNod),
        NODE(PHlslCommon, CMwNod),
        NODE(PHlslCopyColor0, CMwNod),
        NODE(VHlslCommon, CMwNod),
        NODE(VHlslDefaultSprites, CMwNod),
        NODE(VHlslTcFullYCropX, CMwNod),
        NODE(ShaderLineWithZBias, CMwNod),
        NODE(SkinnedPlayer, CMwNod),
        NODE(BlockShading, CMwNod),
        NODE(MaterialTech3DecalSprite, CMwNod),
        NODE(MaterialTech3DecalSprite_Diffuse, CMwNod),
        NODE(EditFont_Default, CMwNod),
        NODE(DefaultControlStyle, CMwNod),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& resource, CClassicArchive& archive) {
            u32 count = u32(ClassInfo.Members.size());
            archive.DoNat32(&count);
            for (u32 i = 0; i < count; ++i) {
                CMwId name(archive.IsWriting ? ClassInfo.Members.begin()[i].Name : "");
                name.Archive(archive);
                FidNodRef<CMwNod> unknown;
                const SMwMemberInfo* member = ClassInfo.FindMember(name.GetText());
                void* field = member ? reinterpret_cast<char*>(&resource) + member->Offset : nullptr;
                (field ? *static_cast<FidNodRef<CMwNod>*>(field) : unknown).Archive(archive);
            }
        }},
    },
};
// clang-format on
