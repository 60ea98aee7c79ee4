/*
 * Stores references to files as pairs of a name and a reference, so that a file does not depend on
 * the order or number of the members. One overload turns the class table of a resource into a list
 * of names and addresses, and the other writes that list or fills it from a file. CPlugResource
 * uses the first, so the member names in its table are also the names in its files: after a
 * renaming there, references saved under the old name are no longer found.
 */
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

void ArchiveNamedFids(std::span<const SPlugNamedFid> files, CClassicArchive& archive)
{
    struct SStored {
        CMwId Name;
        FidNodRef<CMwNod> File;
    };
    // Writing fills this list first. Reading starts with it empty and lets the stored count set
    // its size, so the loop below serves both directions.
    std::vector<SStored> stored;
    if (archive.IsWriting)
        for (const auto& [name, file] : files) stored.push_back({ CMwId(name), *file });
    archive.DoCount(&stored, 2 * sizeof(u32));
    for (auto& [name, file] : stored) {
        name.Archive(archive);
        file.Archive(archive);
    }
    if (archive.IsWriting) return;
    // The caller's list decides what is taken. A stored name that is not in it is ignored, a name
    // missing from the file empties its reference, and of two equal stored names the first counts.
    for (const auto& [name, file] : files) {
        const auto found = std::ranges::find(stored, name, [](const SStored& each) { return each.Name.GetText(); });
        *file = found != stored.end() ? found->File : FidNodRef<CMwNod>();
    }
}

void ArchiveNamedFids(CMwNod& resource, CClassicArchive& archive)
{
    std::vector<SPlugNamedFid> files;
    // The address is computed from the member's offset without a check of its type, so a member of
    // another type in the table would be overwritten as if it were a reference.
    for (const SMwMemberInfo& member : resource.GetClassInfo().Members)
        files.push_back(
            { member.Name, reinterpret_cast<FidNodRef<CMwNod>*>(reinterpret_cast<char*>(&resource) + member.Offset) });
    ArchiveNamedFids(files, archive);
}
