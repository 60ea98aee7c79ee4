/*
 * Describes and stores what a texture adds to its address: the way it is mixed, and two plain
 * words. The names of TextureOp stand in the order of the enum's values, Replace for 0 and
 * Modulate for 1.
 */
#include "plug/shading/bitmap_apply.h"

#include "core/archive.h"

// clang-format off
MW_CLASS_TABLE(CPlugBitmapApply) = {
    .ClassId = ClassIdOf<CPlugBitmapApply>,
    .Factory = MwNew<CPlugBitmapApply>,
    .Members = {
        FIELD(TextureOp, .Values = {"Replace", "Modulate"}),
        FIELD(TexArg),
        FIELD(TexOutput),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& apply, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoUncheckedEnum(&apply.TextureOp);
            archive.DoNat32(&apply.TexArg);
            archive.DoNat32(&apply.TexOutput);
        }},
    },
};
// clang-format on
