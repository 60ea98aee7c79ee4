#include "plug/resource.h"

#include <algorithm>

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
        {0x000, kSaved, [](Self& resource, CClassicArchive& archive) { ArchiveNamedFids(resource, archive); }},
    },
};
// clang-format on

void ArchiveNamedFids(CMwNod& resource, CClassicArchive& archive)
{
    const std::span<const SMwMemberInfo> members = resource.GetClassInfo().Members;
    const auto fieldOf = [&](const SMwMemberInfo& member) -> FidNodRef<CMwNod>& {
        return *reinterpret_cast<FidNodRef<CMwNod>*>(reinterpret_cast<char*>(&resource) + member.Offset);
    };
    if (!archive.IsWriting)
        for (const SMwMemberInfo& member : members) fieldOf(member) = {};
    u32 count = u32(members.size());
    archive.DoNat32(&count);
    for (u32 i = 0; i < count; ++i) {
        CMwId name(archive.IsWriting ? members[i].Name : "");
        name.Archive(archive);
        const auto member = std::ranges::find(members, name.GetText(), &SMwMemberInfo::Name);
        FidNodRef<CMwNod> unknown;
        (member != members.end() ? fieldOf(*member) : unknown).Archive(archive);
    }
}
