/*
 * Stores a sampler and lets the parameters of a load change it. CollectDependencies looks up
 * parameters by the sampler's name, loads the file that they give, and hands the result to
 * SetBitmapFromNod, which accepts either a bitmap or an image. IsSkipped comes from the same
 * parameters and is not part of the chunk.
 */
#include "plug/shading/bitmap_sampler.h"

#include "core/archive.h"
#include "core/bits.h"
#include "plug/shading/load_parameters.h"
#include "system/archive_nod.h"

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
            archive.DoUncheckedEnum(&sampler.WantedFiltering);
            archive.DoUncheckedEnum(&sampler.TexAddressU);
            archive.DoUncheckedEnum(&sampler.TexAddressV);
            archive.DoUncheckedEnum(&sampler.TexAddressW);
            archive.DoReal(&sampler.FixedLodBias);
            DoBits(archive, &sampler.Flags);
        }},
    },
};
// clang-format on

void CPlugBitmapSampler::CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                                             std::vector<SFidDependency>&)
{
    // Parameters are found by name, so a sampler without one keeps its bitmap and its IsSkipped.
    if (!Name.IsAssigned()) return;
    CPlugParameterReader parameters(source, used);
    IsSkipped = parameters.Read<SPlugGpuParamSkipSampler>(Name);
    // If no file is given, or it yields no object, the present bitmap stays.
    if (const CMwNodRef<CSystemFid> fid = parameters.Read<SPlugParamBitmap>(Name))
        if (const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromFid(*fid)) SetBitmapFromNod(*nod);
}

void CPlugBitmapSampler::SetBitmapFromNod(CMwNod& nod)
{
    if (auto* const bitmap = NodAs<CPlugBitmap>(&nod)) Bitmap = bitmap;
    // An object that is neither a bitmap nor an image changes nothing.
    auto* const image = NodAs<CPlugFileImg>(&nod);
    if (!image) return;
    // An image that already has a bitmap brings it along, and the settings of the present bitmap
    // are not used.
    if (image->Bitmap) {
        Bitmap = image->Bitmap;
        return;
    }
    // The image is left out of the copy, because an image can belong to only one bitmap.
    const CMwNodRef<CPlugBitmap> model = Bitmap ? Bitmap : new CPlugBitmap;
    // The old image is held here while the model is without it, so that it is not destroyed in
    // between. `model` likewise keeps the old bitmap alive when the next line replaces Bitmap.
    const CMwNodRef<CPlugFileImg> oldImage = std::exchange(model->Image, nullptr);
    Bitmap = CloneNodViaArchive(*model);
    // The model may still be in use elsewhere, so it gets its image back. Only the copy receives
    // the new one.
    model->Image = oldImage;
    // If the copy could not be made, Bitmap is now null.
    if (Bitmap) Bitmap->SetImage(image);
}
