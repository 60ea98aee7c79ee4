/*
 * Combines the swells of a sea into one height and one foam value per point. PrepareImages decodes
 * the textures that the swells sample; SetWindAngle and SetTime then pass direction and time on to
 * each swell, and the height queries come after that. A query adds the heights, multiplies the
 * foams and scales the height by a factor that can vary over the sea.
 */
#include "scene/environment/sea/toy_sea_houle_table.h"

#include "core/chunk_rows.h"
#include "plug/file/block_compression.h"
#include "plug/file/file_gen.h"

#include <algorithm>
#include <unordered_map>

static void RemoveNone(CFastArray<CMwNodRef<CSceneToySeaHoule>>& houles)
{
    // A default reference is null. The loops in this file use the entries without a check, so null
    // ones have to go before any of them runs.
    std::erase(houles, CMwNodRef<CSceneToySeaHoule>());
}

// clang-format off
MW_CLASS_TABLE(CSceneToySeaHouleTable) = {
    .ClassId = 0x0A10C000,
    .Factory = MwNew<CSceneToySeaHouleTable>,
    .Members = {
        FIELD(SeaBumpScale),
        FIELD(SeaBumpScaleUV),
        FIELD(FoamExponant),
        FIELD(FoamScaleWorldXZ, .Min = 0, .Max = 1),
        ACTION(AddHoule),
        NODE(Houles, CSceneToySeaHoule, .Access = kReadWrite | kRemove, SET(OnHoulesSet)),
        FIELD(FieldHouleUncompress),
        FIELD(HouleGlobalScale),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& it, CClassicArchive& archive) {
            archive.DoUnversionedNodList(&it.Houles);
            RemoveNone(it.Houles); // removes the references to files that are missing
        }},
        {0x001, kSaved, STORES(1.f, it.CoefMovTexture)},
        {0x002, kSaved, STORES(it.MinTextureView, it.MaxTextureView, it.CoefMinView)},
        {0x003, kReadOnly, STORES(it.SeaBumpScale, it.SeaBumpScaleUV)},
        {0x004, kReadOnly, STORES(it.SeaBumpScale, it.SeaBumpScaleUV, OldReals<4>(), OldNod())},
        {0x005, kSaved, STORES(it.SeaBumpScale, it.SeaBumpScaleUV, it.FoamExponant)},
    },
};
// clang-format on

void CSceneToySeaHouleTable::OnHoulesSet(const CFastArray<CMwNodRef<CSceneToySeaHoule>>&)
{
    // Comes first because PrepareImages dereferences each entry. The images are then rebuilt with
    // the foam mode of the last PrepareImages call.
    RemoveNone(Houles);
    PrepareImages(m_HasCpuFoam);
}

void CSceneToySeaHouleTable::AddHoule() { AppendHoule(new CSceneToySeaHoule); }

// Makes a grey bitmap of the foam, without mipmaps.
static CMwNodRef<CPlugBitmap> MakeFoamBitmap(u32 width, u32 height, const std::vector<u8>& foams)
{
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    CPlugFileGen& image = bitmap->InitAsGenerated(width, height, EPlugImgFormat::Bgra, 1);
    image.SetPixels(image.Layout(), foams);
    bitmap->SetWantMipMapping(false);
    return bitmap;
}

// Returns null if the pixels cannot be read.
static std::shared_ptr<const SSeaHouleImage> PrepareImage(const CPlugFileImg& source, bool withCpuFoam)
{
    CPlugFileImg decoded;
    if (!source.IsInSystemMemory() || !DecodeToBgra(source, decoded)) return nullptr;
    const auto image = std::make_shared<SSeaHouleImage>();
    image->Width = decoded.Layout().Width;
    image->Height = decoded.Layout().Height;
    for (u32 row = 0; row < image->Height; ++row)
        for (u32 column = 0; column < image->Width; ++column) {
            const u32 texel = decoded.GetPixel(column, row);
            // Alpha 128 is the rest level and becomes 0, while 0 becomes -128 and 255 becomes 127.
            image->Heights.push_back(s8(s32(texel >> 24) - 128));
            // The cast drops the alpha bits and leaves red.
            image->Foams.push_back(u8(texel >> 16));
        }
    const auto [low, high] = std::ranges::minmax_element(image->Heights);
    // Uses the same divisor as the sampling, so this share times a swell's Amplitude is its lowest
    // height in metres: -128 gives about -0.502, or -2.51 at an amplitude of 5.
    image->LowestHeightShare = float(*low) / 255;
    image->HighestHeightShare = float(*high) / 255;
    // The foam is kept in one form only. Past this line it moves into a bitmap and the array is
    // emptied, after which samples report a foam of 1.
    if (withCpuFoam) return image;
    image->FoamBitmap = MakeFoamBitmap(image->Width, image->Height, image->Foams);
    image->Foams = {};
    return image;
}

void CSceneToySeaHouleTable::PrepareImages(bool withCpuFoam)
{
    m_HasCpuFoam = withCpuFoam;
    // Lives for this call only, so each call decodes the textures again. The swells share
    // ownership of the results.
    std::unordered_map<const CPlugFileImg*, std::shared_ptr<const SSeaHouleImage>> images;
    for (const CMwNodRef<CSceneToySeaHoule>& houle : Houles) {
        const CPlugFileImg* const source = houle->TextureCPU ? houle->TextureCPU->Image.Get() : nullptr;
        // Inserts a null image for a new source. Swells without a texture share the null key and
        // keep that null image, and a texture that failed to decode is not tried again for the
        // next swell.
        const auto [found, isNew] = images.try_emplace(source);
        if (isNew && source) found->second = PrepareImage(*source, withCpuFoam);
        houle->Image = found->second;
    }
}

void CSceneToySeaHouleTable::SetTime(u32 timeMs, bool startsSampling)
{
    for (const CMwNodRef<CSceneToySeaHoule>& houle : Houles)
        startsSampling ? houle->SetTime(timeMs) : houle->ClearTime();
}

void CSceneToySeaHouleTable::SetWindAngle(float angle)
{
    for (const CMwNodRef<CSceneToySeaHoule>& houle : Houles) houle->SetWindAngle(angle);
}

float CSceneToySeaHouleTable::GetMaxAmplitude() const
{
    float sum = 0;
    for (const CMwNodRef<CSceneToySeaHoule>& houle : Houles) sum += houle->Amplitude;
    return sum * HouleGlobalScale;
}

float CSceneToySeaHouleTable::GetFactor(GmVec2 point) const
{
    // With both fields present the flag decides. With only one, that one is used whatever the flag
    // says, and with neither the result is null.
    const GmField2Base* const field = FieldUncompressed && (FieldHouleUncompress || !FieldCompressed)
                                          ? FieldUncompressed.get()
                                          : FieldCompressed.get();
    return field ? HouleGlobalScale * field->GetScalar(point) : 1;
}

float CSceneToySeaHouleTable::GetHeight(GmVec2 point) const
{
    const float factor = GetFactor(point);
    // Saves sampling the swells where the factor leaves less than a hundredth of their height; a
    // negative factor ends here too.
    if (factor < 0.01f) return 0;
    float sum = 0;
    for (const CMwNodRef<CSceneToySeaHoule>& houle : Houles) sum += houle->SampleHeight(point);
    return sum * factor;
}

float CSceneToySeaHouleTable::GetAttitudeHeight(GmVec2 point) const
{
    float sum = 0;
    for (const CMwNodRef<CSceneToySeaHoule>& houle : Houles)
        if (houle->UsedForAssiette) sum += houle->SampleHeight(point);
    // Sampled at the same time and scaled by the same factor as the drawn water, so that floating
    // objects follow it.
    return sum * GetFactor(point);
}

SSeaPoint CSceneToySeaHouleTable::GetHeightAndFoam(GmVec2 point) const
{
    SSeaPoint result;
    for (const CMwNodRef<CSceneToySeaHoule>& houle : Houles) {
        const SSeaPoint own = houle->SampleHeightAndFoam(point);
        result.Height += own.Height;
        // Starts from 1, so a swell whose foam is 1 leaves the product as it is, and one with foam
        // 0 clears it.
        result.Foam *= own.Foam;
    }
    // The factor scales the height but not the foam. With the default exponent of 1.5, a product
    // of 0.25 is weakened to 0.125 and one of 4 is raised to 8.
    return { result.Height * GetFactor(point), std::pow(result.Foam, FoamExponant) };
}
