/*
 * Describes the texture class to the archive and to tools, and keeps a bitmap, its image and the
 * renderer in step. The Init functions build an image, attach it through SetImage, which maintains
 * the image's pointer back to its bitmap, and then adjust usage and flags. Most setters end in
 * SetChanged, directly or through another setter, which marks the bitmap and notifies the
 * renderer. SetImage, SetUsage and SetOriginFlags send no notification themselves. After loading,
 * OnArchiveRead repairs the back pointer that the archive code does not set.
 */
#include "plug/file/bitmap.h"

#include "core/archive.h"
#include "core/bits.h"
#include "core/class_registry.h"
#include "core/gm/gm_real.h"
#include "plug/file/bitmap_render.h"
#include "plug/file/block_compression.h"
#include "plug/file/file_gen.h"
#include "plug/file/pixel_request.h"
#include "plug/renderer.h"
#include "system/archive_nod.h"
#include "system/file_kinds.h"

// clang-format off
#define FIELD_AT(id, name, ...) {.Owner = &ClassInfo, .Name = #name, .Type = ParamKind<decltype(Self::name)>, \
    .FixedId = 0x09011000 | id, .Offset = offsetof(Self, name), .Enum = EnumOrNull<decltype(Self::name)> \
    __VA_OPT__(,) __VA_ARGS__}
// The number is combined with the class ID, so 0x03 becomes the fixed ID 0x09011003. The name must
// match a field of SFlags.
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
        FLAG_AT(0x1D, RenderAutoFitSize),
        FLAG_AT(0x1E, RenderAutoFitSS),
        FLAG_AT(0x1F, ForceBorderAlpha),
        FLAG_AT(0x2C, CanBeDeletedFromSystemMemory),
        {.Owner = &ClassInfo, .Name = "PixelUpdate", .Type = EMwParam::Enum, .FixedId = 0x09011047,
         .Values = {"None", "Copy", "Blend", "Owner", "Render"}, GET(GetPixelUpdate), SET(SetPixelUpdateForTools)},
    },
    .Chunks = {
        {0x000, kSaved, [](Self& bitmap, CClassicArchive& archive) {
            u32 version = 0;
            // A refused version leaves all members as they were. The order of the calls below is
            // the layout of the chunk, so a member cannot be moved or inserted without changing
            // the format.
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNodRef(&bitmap.Image);
            archive.DoNat32(&bitmap.Usage);
            archive.DoUncheckedEnum(&bitmap.TexAddressU);
            archive.DoUncheckedEnum(&bitmap.TexAddressV);
            archive.DoUncheckedEnum(&bitmap.TexAddressW);
            archive.DoUncheckedEnum(&bitmap.WantedColorDepth);
            archive.DoNat32(&bitmap.TexFilter);
            archive.DoNat32(&bitmap.MipLevelSkipCountMax);
            // The flags go through as one block. The fields of SFlags add up to 32 bits (17 + 5 +
            // 1 + 8 + 1), and their order and widths, unused ones included, belong to the format.
            DoBits(archive, &bitmap.Flags);
            bitmap.DefaultTexCoordScale.Archive(archive);
            bitmap.DefaultTexCoordTrans.Archive(archive);
            archive.DoReal(&bitmap.DefaultTexCoordRotate);
            archive.DoNodRef(&bitmap.SpriteParam);
        }},
        {0x001, kSaved | kSkippable, [](Self& bitmap, CClassicArchive& archive) { archive.DoNodRef(&bitmap.Atlas); }},
        {0x002, kSaved | kSkippable, [](Self& bitmap, CClassicArchive& archive) { archive.DoNodRef(&bitmap.Decals); },
                [](Self& bitmap) { return bool(bitmap.Decals); }},
    },
};
// clang-format on

CPlugBitmap::CPlugBitmap() = default;
// Detaches the image first, because another holder may keep it alive longer than this bitmap.
CPlugBitmap::~CPlugBitmap() { SetImage({}); }

// The chunk fills Image directly, so the image does not point back to this bitmap until SetImage
// runs.
void CPlugBitmap::OnArchiveRead() { SetImage(Image); }

void CPlugBitmap::SetImage(CMwNodRef<CPlugFileImg> image)
{
    // Clears the pointer only if it is still ours: if a second bitmap has taken the same image
    // since, the image belongs to that one. This must happen before Image is replaced.
    if (Image && Image->Bitmap == this) Image->Bitmap = nullptr;
    Image = std::move(image);
    if (Image) Image->Bitmap = this;
}

void CPlugBitmap::SetUsage(u32 usage)
{
    // Accepts 0 to 35 except 12, 13 and 25; another number leaves Usage unchanged.
    if (usage < kUsageCount && usage != 12 && usage != 13 && usage != 25) Usage = usage;
}

bool CPlugBitmap::HoldsColors() const { return Usage <= 1 || Usage == kRender || Usage == 34 || Usage == 35; }

bool CPlugBitmap::IsLdrColor() const
{
    if (!Image || !HoldsColors()) return false;
    // The comparison relies on the order of EPlugImgFormat: a format inserted before Bc3Dxt5 would
    // count as LDR here.
    return Image->Layout().Format <= EPlugImgFormat::Bc3Dxt5 || Image->Layout().Format == EPlugImgFormat::FileJpg;
}

bool CPlugBitmap::SaveImageToFile(std::u16string_view path) const
{
    const CMwNodRef<CMwNod> nod = CreateNodByClassId(ClassIdFromFileName(path));
    // The cast gives null if the file name leads to a class that is no image. Pixels that live
    // only on the graphics device cannot be saved either.
    auto* const file = dynamic_cast<CPlugFileImg*>(nod.Get());
    if (!file || !Image || !Image->IsInSystemMemory()) return false;
    SPlugImgLayout layout = Image->Layout();
    const bool isPicture = layout.Shape == SPlugImgLayout::Plane;
    // Changes only the local copy of the layout, so the bitmap's own image keeps its levels.
    if (isPicture && !Flags.WantMipMapping) layout.MipCount = 1;
    file->SetPixels(layout, Image->Pixels());
    file->IsTopFirst = Image->IsTopFirst;
    // A DDS file keeps the format of the pixels, compressed or not; the other kinds get them
    // decoded in place.
    if (!file->IsKindOf(ClassIdOf<CPlugFileDds>) && !DecodeToBgra(*file, *file)) return false;
    // `layout` still holds the format from before decoding, so a Bc1Dxt1 image saved as another
    // kind gets no new mips here.
    if (isPicture && Flags.WantMipMapping && layout.Format == EPlugImgFormat::Bgra) file->BuildMips();
    return bool(CSystemArchiveNod::SaveNodToFile(path, *file));
}

// Sends no notification; the callers do so once the bitmap is complete. WantMipMapping keeps its
// value unless isNonPow2 is set.
void CPlugBitmap::InitAsTarget(CPlugFileGen* image, EUsage usage, bool isNonPow2)
{
    SetImage(image);
    Usage = usage;
    Flags.IsImageFromFile = false;
    Flags.IsNonPow2Conditional = isNonPow2;
    if (isNonPow2) Flags.WantMipMapping = false;
}

void CPlugBitmap::InitAsRenderTarget(u32 width, u32 height, bool hasAlpha, bool isNonPow2, EPixelUpdate update)
{
    InitAsTarget(new CPlugFileGen(CPlugFileGen::kRender, { EPlugImgFormat::Bgra, hasAlpha ? 4u : 3u, width, height }),
                 kRender, isNonPow2);
    // kNoUpdate means keeping the present way of update, with its request or render object.
    // SetChanged is still needed, as the image is new; SetPixelUpdate calls it itself.
    if (update == kNoUpdate || update == GetPixelUpdate())
        SetChanged();
    else
        SetPixelUpdate(update);
}

void CPlugBitmap::InitAsFloatRenderTarget(u32 width, u32 height, u32 nbComp, bool isNonPow2)
{
    InitAsTarget(new CPlugFileGen(CPlugFileGen::kRenderF, { EPlugImgFormat::Rgba16F, nbComp, width, height }),
                 kRenderFloat, isNonPow2);
    SetChanged();
}

void CPlugBitmap::InitAsCopyTarget(u32 width, u32 height, bool wantsMips, const CPlugBitmap& source)
{
    if (!source.Image) return;
    const SPlugImgLayout& model = source.Image->Layout();
    SPlugImgLayout layout = { model.Format, model.NbComp, width, height };
    // A source with a single level gives a target without mips, even if they are wanted.
    const bool hasMips = wantsMips && model.MipCount > 1;
    if (hasMips) layout.MipCount = layout.FullMipCount();
    // If all of this fits already, the old image stays and the renderer is not told, so repeated
    // calls cost little.
    if (Image && Image->Layout() == layout && WantedColorDepth == source.WantedColorDepth &&
        Flags.WantMipMapping == hasMips)
        return;
    SetImage(new CPlugFileGen(CPlugFileGen::kRender, layout));
    WantedColorDepth = source.WantedColorDepth;
    Flags.IsImageFromFile = false;
    // Comes last because it also notifies the renderer, which then finds all fields set.
    SetWantMipMapping(hasMips);
}

CPlugFileGen& CPlugBitmap::InitAsGenerated(u32 width, u32 height, EPlugImgFormat format, u32 nbComp,
                                           EPixelUpdate update)
{
    CPlugFileGen* const image = new CPlugFileGen(CPlugFileGen::kPlain, { format, nbComp, width, height });
    SetImage(image);
    Flags.IsImageFromFile = false;
    // The default kNoUpdate also drops an earlier render object or request, whereas
    // SetGeneratedImage leaves them in place.
    SetPixelUpdate(update);
    return *image;
}

void CPlugBitmap::SetGeneratedImage(const GmVec4& color, u32 width, u32 height, u32 nbComp)
{
    CPlugFileGen* const image = new CPlugFileGen(CPlugFileGen::kPlain, { EPlugImgFormat::Bgra, nbComp, width, height });
    image->SetFlatColor(color);
    SetImage(image);
    Flags.IsImageFromFile = false;
    SetChanged();
}

void CPlugBitmap::SetPixelUpdate(EPixelUpdate update, CPlugBitmapRender* render)
{
    // Setting the same render object again is no change, so the renderer is not notified.
    if (update == kRendered && render && render == Render.Get()) return;
    m_PixelUpdate = update;
    // Has to be cleared for the other kinds, since GetPixelUpdate reports kRendered as long as
    // Render is set.
    Render = update == kRendered ? render : nullptr;
    // Each call that gets here destroys the previous request, so pointers from GetPixelRequest do
    // not survive it.
    m_PixelRequest = update == kNoUpdate || update == kRendered ? nullptr : std::make_unique<SPlugPixelRequest>();
    SetChanged();
}

void CPlugBitmap::SetRenderAutoFit(bool fitsSize, bool fitsSuperSampled)
{
    Flags.RenderAutoFitSize = fitsSize;
    // Super-sampled fitting holds only together with size fitting: (false, true) stores false for
    // both.
    Flags.RenderAutoFitSS = fitsSize && fitsSuperSampled;
    SetChanged();
}

void CPlugBitmap::SetOriginFlags(bool isOriginTop, bool option)
{
    Flags.IsOriginTop = isOriginTop;
    Flags.OriginOption = option;
}

void CPlugBitmap::SetRenderOption(bool option)
{
    Flags.RenderOption = option;
    SetChanged();
}

void CPlugBitmap::SetForceBorderAlpha(bool force, float alpha)
{
    Flags.ForceBorderAlpha = force;
    Flags.BorderAlpha = UnitToByte(alpha);
    SetChanged();
}

void CPlugBitmap::SetIsNonPow2Conditional(bool value)
{
    Flags.IsNonPow2Conditional = value;
    SetChanged();
}

void CPlugBitmap::SetRenderRequireBlending(bool value)
{
    Flags.RenderRequireBlending = value;
    SetChanged();
}

void CPlugBitmap::SetWantMipMapping(bool value)
{
    Flags.WantMipMapping = value;
    SetChanged();
}

void CPlugBitmap::SetRenderTexelsMustPersist(bool value)
{
    Flags.RenderTexelsMustPersist = value;
    SetChanged();
}

void CPlugBitmap::SetCanBeDeletedFromSystemMemory(bool value)
{
    Flags.CanBeDeletedFromSystemMemory = value;
    SetChanged();
}

void CPlugBitmap::SetTexFilter(u32 filter)
{
    // Larger numbers are cut to 3, so 7 becomes 3.
    TexFilter = std::min(filter, 3u);
    SetChanged();
}

void CPlugBitmap::SetTexCoordScale(GmVec2 scale)
{
    DefaultTexCoordScale = scale;
    SetChanged();
}

void CPlugBitmap::DisableRepeatAndMips()
{
    Flags.WantMipMapping = Flags.IsImageFromFile = false;
    MipLevelSkipCountMax = 0;
    TexAddressU = TexAddressV = EPlugTexAddress::Clamp;
    TexAddressW = EPlugTexAddress::Wrap;
    // Last, because it sends the notification for all the fields above.
    SetTexFilter(2);
}

void CPlugBitmap::SetChanged()
{
    // Set before the call, so that a renderer that clears it while being notified does not find it
    // set again afterwards.
    IsChanged = true;
    CPlugRenderer::NotifyChanged(*this);
}
