#include "plug/geometry/tree_light.h"

#include "core/archive.h"

// clang-format off
MW_CLASS_TABLE(CPlugTreeLight) = {
    .ClassId = 0x09062000,
    .Factory = MwNew<CPlugTreeLight>,
    .Members = {
        NODE(PlugLight, CPlugLight),
        NODE(Light, GxLight),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& tree, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) archive.DoNodRef(&tree.PlugLight);
        }},
    },
};
// clang-format on

void CPlugTreeLight::CopyContentFrom(const CPlugTree& source, bool withGenerated)
{
    CPlugTree::CopyContentFrom(source, withGenerated);
    PlugLight = static_cast<const CPlugTreeLight&>(source).PlugLight;
}
