#include "plug/file/bitmap.h"

#include "core/archive.h"
#include "core/bits.h"

// clang-format off
#define FIELD_AT(id, name, ...) {.Owner = &ClassInfo, .Name = #name, .Type = ParamKind<decltype(Self::name)>, \
    .FixedId = 0x09011000 | id, .Offset = offsetof(Self, name), .Enum = EnumOfValue<decltype(Self::name)> \
    __VA_OPT__(,) __VA_ARGS__}
#define FLAG_AT(id, name) {.Owner = &ClassInfo, .Name = #name, .Type = EMwParam::Bool, .FixedId = 0x09011000 | id, \
    BITS_GET(name, Flags, EMwParam::Bool), BITS_SET(name, Flags, EMwParam::Bool)}

MW_CLASS_TABLE(CPlugBitmap) = {
    .ClassId = 0x09011000,
    .Factory = MwNew<CPlugBitmap>,
    .Members = {
        FIELD_AT(0x01, Usage, SET(SetUsage)),
        FLAG_AT(0x03, IsOneBitAlpha),
        FLAG_AT(0x05, NoShaderSetBlendMap),
        FLAG_AT(0x07, AlphaToCoverage),
        FLAG_AT(0x0F, LdrColorSpace),
        FIELD_AT(0x10, TexAddressU),
        FIELD_AT(0x11, TexAddressV),
        FIELD_AT(0x12, TexAddressW),
        FIELD_AT(0x13, WantedColorDepth, .Values = {"DefaultColorDepth", "Color16b", "Color32b"}),
        FIELD_AT(0x14, MipLevelSkipCountMax, .Min = 0, .Max = 15),
        FLAG_AT(0x15, IsOriginTop),
        FLAG_AT(0x16, IsNonPow2Conditional),
        FLAG_AT(0x17, RenderRequireBlending),
        FLAG_AT(0x18, RenderTexelsMustPersist),
        FLAG_AT(0x19, MipMapAlpha01),
        FLAG_AT(0x1A, IgnoreImageAlpha01),
        FIELD_AT(0x1B, DefaultTexCoordScale),
        FIELD_AT(0x1C, DefaultTexCoordTrans),
        FLAG_AT(0x2C, CanBeDeletedFromSystemMemory),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& bitmap, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNodRef(&bitmap.Image);
            archive.DoNat32(&bitmap.Usage);
            archive.DoEnum(&bitmap.TexAddressU);
            archive.DoEnum(&bitmap.TexAddressV);
            archive.DoEnum(&bitmap.TexAddressW);
            archive.DoEnum(&bitmap.WantedColorDepth);
            archive.DoNat32(&bitmap.TexFilter);
            archive.DoNat32(&bitmap.MipLevelSkipCountMax);
            DoBits(archive, &bitmap.Flags);
            bitmap.DefaultTexCoordScale.Archive(archive);
            bitmap.DefaultTexCoordTrans.Archive(archive);
            archive.DoReal(&bitmap.DefaultTexCoordRotate);
            archive.DoNodRef(&bitmap.SpriteParam);
        }},
        {0x001, kSaved | kSkippable, [](Self& bitmap, CClassicArchive& archive) { archive.DoNodRef(&bitmap.Atlas); }},
    },
};
// clang-format on

void CPlugBitmap::OnArchiveRead() { SetImage(Image); }

void CPlugBitmap::SetImage(CMwNodRef<CPlugFileImg> image)
{
    if (Image && Image->Bitmap == this) Image->Bitmap = nullptr;
    Image = std::move(image);
    if (Image) Image->Bitmap = this;
}

void CPlugBitmap::SetUsage(u32 usage)
{
    if (usage < kUsageCount && usage != 12 && usage != 13 && usage != 25) Usage = usage;
}

bool CPlugBitmap::HoldsColors() const { return Usage <= 1 || Usage == kRender || Usage == 34 || Usage == 35; }
