#include "plug/shading/bitmap_sampler.h"

#include "core/archive.h"
#include "core/bits.h"

// clang-format off
MW_CLASS_TABLE(CPlugBitmapSampler) = {
    .ClassId = ClassIdOf<CPlugBitmapSampler>,
    .Factory = MwNew<CPlugBitmapSampler>,
    .Members = {
        FIELD(Name),
        NODE(Bitmap, CPlugBitmap),
        FIELD(WantedFiltering, .Values = {"Point", "Bilinear"}),
        FIELD(TexAddressU),
        FIELD(TexAddressV),
        FIELD(TexAddressW),
        FIELD(FixedLodBias),
        BITS(HasFixedLodBias, Flags),
        BITS(UseBitmapDefaults, Flags),
        BITS(SrgbToLinear, Flags),
        BITS(IsInternal, Flags),
        BITS(SynchNameWithShader, Flags),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& sampler, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            sampler.Name.Archive(archive);
            archive.DoNodRef(&sampler.Bitmap);
            archive.DoEnum(&sampler.WantedFiltering);
            archive.DoEnum(&sampler.TexAddressU);
            archive.DoEnum(&sampler.TexAddressV);
            archive.DoEnum(&sampler.TexAddressW);
            archive.DoReal(&sampler.FixedLodBias);
            DoBits(archive, &sampler.Flags);
        }},
    },
};
// clang-format on
