/*
 * Tells the archive how a pack is stored: one versioned chunk with the list of nodes, followed by
 * two numbers, in this order.
 */
#include "plug/shading/material_pack.h"

#include "core/archive.h"

MW_CLASS_TABLE(CPlugMaterialPack) = {
    .ClassId = 0x090DC000,
    .Factory = MwNew<CPlugMaterialPack>,
    .Chunks = {
        {0x000, kSaved, [](Self& pack, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNodList(&pack.Nodes);
            archive.DoNat32(&pack.Value0);
            archive.DoNat32(&pack.Value1);
        }},
    },
};
