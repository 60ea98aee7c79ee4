/*
 * Describes to the engine how a textured shader is edited, loaded and saved, and changes its
 * blending, alpha test, shading space and samplers. The class table lists the members and the
 * archive chunks; read-only chunks with a reader translate older layouts into the same bit fields
 * that the saved chunks use. Setters store the new value and then report it, through SetBlend for
 * a change of blending and through MarkChanged for the rest. Samplers move between BitmapApply,
 * the list in use, and m_Parked, which holds those taken out until their name is needed again.
 */
#include "plug/shading/shader_apply.h"

#include "core/bits.h"
#include "core/gm/gm_real.h"
#include "core/members/member_tags.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_gen.h"
#include "plug/geometry/visuals/vertex_format.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CPlugShaderApply) = {
    .ClassId = 0x09026000,
    .Factory = MwNew<CPlugShaderApply>,
    .Members = {
        VALUE(EGxColorSpace, ShadingSpace, GET(GetShadingSpace), SET(SetShadingSpace)),
        VALUE(bool, SetBlendFromOpacityMap, GET(IsBlendFromOpacityMap), SET(SetBlendFromOpacityMap)),
        BITS(BlendSrc, BlendFlags),
        BITS(BlendDst, BlendFlags),
        BITS(BlendOp, BlendFlags),
        FIELD(BlendConstant, .Min = 0, .Max = 1),
        BITS(AlphaCmpPass, BlendFlags),
        BITS(AlphaRef, BlendFlags),
        NODE(BitmapApply, CPlugBitmapApply, .Access = kReadWrite | kRefusesNull),
        VALUE(GmColor, TexOpConstRGB, GET(GetTexOpConstRGB), SET(SetTexOpConstRGB)),
        VALUE(float, TexOpConstAlpha, GET(GetTexOpConstAlpha), SET(SetTexOpConstAlpha)),
        BITS(StencilToFillOnce, BlendFlags),
        BITS(AlphaToCoverage, BlendFlags),
        BITS(ForceIsAlphaBlend, BlendFlags),
        BITS(SeparateAlphaBlend, AlphaBlendFlags),
        BITS(AlphaBlendSrc, AlphaBlendFlags),
        BITS(AlphaBlendDst, AlphaBlendFlags),
        BITS(AlphaBlendOp, AlphaBlendFlags),
        VALUE(CFastString, T3Deferred, .Access = kRead, GET(GetT3Deferred)),
        BITS(T3Deferred_CanDecal2d, DeferredFlags),
        BITS_CHOICE(T3FullDeferred, DeferredFlags, "None", "Warp"),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& shader, CClassicArchive& archive) { shader.ReadOldFactors(archive); }},
        {0x001, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            // The alpha test follows the factors and the sampler list in the file, so these must
            // be read first.
            shader.ReadOldFactors(archive);
            u32 alphaTest = 0;
            archive.DoNat32(&alphaTest);
            // Bit 0 turns the test on and the bits above it are the reference: 257 gives Greater
            // with 128, while 256 gives Always.
            shader.SetAlphaTest(alphaTest & 1 ? Greater : Always, alphaTest >> 1);
        }},
        {0x002, kSaved, [](Self& shader, CClassicArchive& archive) { archive.DoUnversionedNodList(&shader.BitmapApply); }},
        {0x003, kReadOnly, [](Self& shader, CClassicArchive& archive) { shader.ReadOldBlend(archive, 3); }},
        {0x004, kSaved, [](Self& shader, CClassicArchive& archive) { archive.DoNat32Hex(&shader.m_TexOpConst); }},
        {0x005, kReadOnly, [](Self& shader, CClassicArchive& archive) { shader.ReadOldBlend(archive, 5); }},
        {0x006, kReadOnly, [](Self& shader, CClassicArchive& archive) { shader.ReadOldBlend(archive, 6); }},
        {0x007, kReadOnly, [](Self& shader, CClassicArchive& archive) { shader.ReadOldBlend(archive, 7); }},
        {0x008, kReadOnly, [](Self& shader, CClassicArchive& archive) { shader.ReadOldBlend(archive, 8); }},
        {0x009, kReadOnly, [](Self& shader, CClassicArchive& archive) { shader.ReadOldBlend(archive, 9); }},
        {0x00A, kSaved, [](Self& shader, CClassicArchive& archive) {
            // Chunk 9 has the same three values in the same order, but ReadOldBlend then resets
            // ShadingSpace, which this chunk keeps.
            DoBits(archive, &shader.BlendFlags);
            archive.DoNat32(&shader.m_StoredState);
            DoBits(archive, &shader.AlphaBlendFlags);
        }},
        {0x00B, kReadOnly},
        {0x00C, kSaved, [](Self& shader, CClassicArchive& archive) { archive.DoNodList(&shader.m_Parked); }},
        {0x00D, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            u8 flags = 0;
            archive.DoNat8(&flags);
            // The four old bits belong in bits 4 to 7, above OldBits. A stored 9 becomes 0x90,
            // which sets T3Deferred_CanDecal2d and T3FullDeferred.
            shader.DeferredFlags = std::bit_cast<SDeferredFlags>(u32(flags & 15) << 4);
        }},
        {0x00E, kReadOnly},
        {0x00F, kSavedExceptR},
        {0x010, kSaved, [](Self& shader, CClassicArchive& archive) {
            // Filled before the call because the same code saves and loads: saving writes this
            // value, loading replaces it.
            u8 flags = u8(std::bit_cast<u32>(shader.DeferredFlags));
            archive.DoNat8(&flags);
            shader.DeferredFlags = std::bit_cast<SDeferredFlags>(u32(flags));
        }},
        {0x09063000, kReadOnly, [](Self& shader, CClassicArchive& archive) { shader.ReadOldLayers(archive); }},
        {0x09063001, kReadOnly, [](Self& shader, CClassicArchive& archive) { shader.ReadOldLayers(archive); }},
        {0x09063002, kReadOnly, [](Self& shader, CClassicArchive& archive) { shader.ReadOldLayers(archive); }},
    },
};
// clang-format on

void CPlugShaderApply::ReadOldFactors(CClassicArchive& archive)
{
    u32 src = 0, dst = 0;
    archive.DoNat32(&src);
    archive.DoNat32(&dst);
    archive.DoUnversionedNodList(&BitmapApply);
    // The masks keep the factors within the five bits of their fields.
    BlendFlags.BlendSrc = EGxBlendFactor(src & 31);
    BlendFlags.BlendDst = EGxBlendFactor(dst & 31);
}

// Reads the blend state of chunks 3 to 9. Higher numbers hold more data, and bits that had no use
// yet in a lower one are set here to a fixed value. Chunk 3 passes through every correction, chunk
// 5 keeps its SetBlendFromOpacityMap, and chunk 7 only has ShadingSpace reset.
void CPlugShaderApply::ReadOldBlend(CClassicArchive& archive, u32 chunk)
{
    DoBits(archive, &BlendFlags);
    if (chunk >= 8) archive.DoNat32(&m_StoredState);
    if (chunk >= 9) DoBits(archive, &AlphaBlendFlags);
    // Must stay above the return, since it applies to all the old chunks.
    BlendFlags.ShadingSpace = EGxColorSpace::Srgb;
    if (chunk >= 7) return;

    // Replaces the comparison read from the file by one derived from the old on/off bit, which
    // must be used before it is cleared below.
    BlendFlags.AlphaCmpPass = BlendFlags.OldAlphaTest ? Greater : Always;
    BlendFlags.OldAlphaTest = false;
    if (chunk < 6) BlendFlags.StencilToFillOnce = false;
    if (chunk < 5) BlendFlags.SetBlendFromOpacityMap = false;
}

// Reads a shader of a former class, which had five fixed layers. The shader's kind, textures and colours decide the
// blending.
void CPlugShaderApply::ReadOldLayers(CClassicArchive& archive)
{
    u32 kind = 0, dropped = 0;
    bool isTransparent = false;
    archive.DoNat32Hex(&kind);
    // Read only to move the archive past it.
    archive.DoNat32(&dropped);
    for (int i = 0; i < 5; ++i) {
        CMwNodRef<CPlugBitmapApply> layer;
        archive.DoNodRef(&layer);
        // Empty slots are left out because code such as SetShadingSpace dereferences each sampler
        // in the list.
        if (!layer) continue;
        BitmapApply.push_back(layer);
        isTransparent |= layer->Bitmap && layer->Bitmap->GetImageNbComp() >= 4;
    }
    const SLighting& use = Colors.Lighting;
    // The diffuse alpha counts only if the diffuse colour is used and UseDiffuseCV is off.
    const bool isFaint = use.UseDiffuse && !use.UseDiffuseCV && Colors.DiffuseAlpha < 0.99f;
    // Bit 0 wins over everything else: a kind of 3 is additive, although bit 1 alone would give
    // alpha blending.
    SetBlend(kind & 1 ? kBlendAdditive : kind & 6 || isTransparent || isFaint ? kBlendAlpha : kBlendOpaque);
}

// Leaving out `op` resets the operation to Add. The separate alpha blending is not touched.
void CPlugShaderApply::SetBlend(const SPlugBlend& blend, EGxBlendOp op)
{
    BlendFlags.BlendSrc = blend.Src;
    BlendFlags.BlendDst = blend.Dst;
    BlendFlags.BlendOp = op;
    OnBitFieldSet();
}

// AlphaRef has eight bits, so `reference` must be within 0 to 255. Always lets every pixel pass.
void CPlugShaderApply::SetAlphaTest(ECompare compare, u32 reference)
{
    BlendFlags.AlphaCmpPass = compare;
    BlendFlags.AlphaRef = reference;
    MarkChanged();
}

bool CPlugShaderApply::SetGlobalAlpha(float alpha)
{
    if (!CPlugShaderGeneric::SetGlobalAlpha(alpha)) return false;
    // Replaces whatever blending was set before. An alpha of 0.5 gives kBlendAlpha, and 0.9995
    // already counts as opaque.
    SetBlend(alpha < 0.999f ? kBlendAlpha : kBlendOpaque);
    return true;
}

// Returns null if there is no opacity sampler or if it has no texture, so callers must check.
CPlugBitmap* CPlugShaderApply::GetOpacityBitmap() const
{
    const CPlugBitmapApply* sampler = GetOpacityBitmapApply();
    return sampler ? sampler->Bitmap.Get() : nullptr;
}

// Sets IsTranslucent for surfaces that are blended or have holes, and IsAlphaBlended for those that must be drawn in
// order. A surface that only has holes can write depth, so its order does not matter.
void CPlugShaderApply::UpdateBlendFlags()
{
    // The factors alone are not enough: under another operation they do not make the surface
    // opaque.
    const bool isOpaque = BlendFlags.BlendOp == EGxBlendOp::Add && GetBlend() == kBlendOpaque;
    RenderFlags.IsAlphaBlended = !isOpaque;
    RenderFlags.IsTranslucent = !isOpaque || BlendFlags.AlphaCmpPass != Always;
    // With one-bit alpha, a pixel is either fully there or absent, so such a surface needs no
    // sorting. ForceIsAlphaBlend skips this exception.
    if (BlendFlags.BlendOp == EGxBlendOp::Add && BlendFlags.BlendDst == EGxBlendFactor::OneMinusSrcAlpha &&
        !BlendFlags.ForceIsAlphaBlend) {
        constexpr u32 kWithoutOpacity[] = { 5, 6, 7, 10, 11, 19, 20, 24, 25, 26, 27, 28, 31, 32 };
        const CPlugBitmap* bitmap = GetOpacityBitmap();
        // Without a texture, or with a listed usage, IsAlphaBlended stays true. IsTranslucent is
        // not lowered in either case.
        if (bitmap && !std::ranges::count(kWithoutOpacity, bitmap->Usage))
            RenderFlags.IsAlphaBlended = !bitmap->Flags.IsOneBitAlpha;
    }
    // Only kBlendAlpha can mix in fog of any colour. The other ways of blending need black fog.
    if (RenderFlags.IsAlphaBlended && GetBlend() != kBlendAlpha && !RenderFlags2.TweakFogColorBlack)
        RenderFlags.IsFogEyeZEnable = RenderFlags.IsFogPlaneEnable = false;
}

void CPlugShaderApply::SetBlendFromOpacityMap(bool value)
{
    // Passing the current value again does nothing, so it does not look at the texture anew.
    if (BlendFlags.SetBlendFromOpacityMap == value) return;
    BlendFlags.SetBlendFromOpacityMap = value;
    if (value)
        UpdateBlendFromOpacityMap();
    else
        SetBlend(kBlendOpaque);
}

void CPlugShaderApply::UpdateBlendFromOpacityMap()
{
    const CPlugBitmap* bitmap = GetOpacityBitmap();
    const bool isBlended = bitmap && !bitmap->Flags.NoShaderSetBlendMap && bitmap->GetImageNbComp() >= 4;
    // AlphaToCoverage is read only if `isBlended` holds, which implies that the bitmap is not
    // null.
    BlendFlags.AlphaToCoverage = isBlended && bitmap->Flags.AlphaToCoverage;
    SetBlend(isBlended ? kBlendAlpha : kBlendOpaque);
}

void CPlugShaderApply::SetShadingSpace(EGxColorSpace space)
{
    if (BlendFlags.ShadingSpace == space) return;
    BlendFlags.ShadingSpace = space;
    // UpdateSrgbToLinear reads ShadingSpace, so the new value must be stored before this loop.
    for (const auto& apply : BitmapApply) UpdateSrgbToLinear(*apply);
    MarkChanged();
}

void CPlugShaderApply::UpdateSrgbToLinear(CPlugBitmapApply& sampler) const
{
    const CPlugBitmap* bitmap = sampler.Bitmap.Get();
    // Sets or clears the flag. A sampler without a texture, or whose texture has fewer than three
    // components or holds no colours, gets false.
    sampler.Flags.SrgbToLinear = BlendFlags.ShadingSpace == EGxColorSpace::Linear && bitmap &&
                                 bitmap->Flags.LdrColorSpace && bitmap->GetImageNbComp() >= 3 && bitmap->HoldsColors();
}

// BitmapApply holds the reference to the new sampler; the returned pointer does not own it.
CPlugBitmapApply* CPlugShaderApply::AddBitmapApply(const CMwNodRef<CPlugBitmap>& bitmap,
                                                   CPlugBitmapApply::ETextureOp textureOp, s32 texCoordIndex)
{
    CPlugBitmapApply* apply = new CPlugBitmapApply;
    apply->Bitmap = bitmap;
    apply->TextureOp = textureOp;
    apply->TexCoordIndex = texCoordIndex;
    BitmapApply.push_back(apply);
    MarkChanged();
    return apply;
}

void CPlugShaderApply::ParkBitmapApply(u32 index)
{
    // Copies the reference, because erasing the entry would otherwise leave nothing to hold the
    // sampler.
    const CMwNodRef<CPlugBitmapApply> apply = BitmapApply[index];
    // Later samplers move down by one, so stored positions such as ShadowSamplerIndexes no longer
    // match them.
    BitmapApply.erase(BitmapApply.begin() + index);
    const auto parked = std::ranges::find(m_Parked, apply->Name, [](const auto& held) { return held->Name; });
    // m_Parked keeps one sampler per name; the one parked last replaces the earlier one.
    if (parked == m_Parked.end())
        m_Parked.push_back(apply);
    else
        *parked = apply;
    MarkChanged();
}

// `position` may be at most the size of BitmapApply. Returns false and changes nothing if no
// sampler of that name is parked. MarkChanged is left to the caller.
bool CPlugShaderApply::RestoreParkedBitmapApply(u32 position, CMwId name)
{
    const auto parked = std::ranges::find(m_Parked, name, [](const auto& held) { return held->Name; });
    if (parked == m_Parked.end()) return false;
    // Must come before the last parked entry overwrites this one. Restoring A from A, B, C leaves
    // C, B, so the order of m_Parked means nothing.
    BitmapApply.insert(BitmapApply.begin() + position, *parked);
    *parked = m_Parked.back();
    m_Parked.pop_back();
    return true;
}

GmColor CPlugShaderApply::GetTexOpConstRGB() const
{
    const GmVec4 color = UnpackColor(m_TexOpConst);
    return { color.x, color.y, color.z };
}

void CPlugShaderApply::SetTexOpConstRGB(const GmColor& color)
{
    // ToArgb gets an alpha of 0 so that the old top byte survives: pure red turns 0x80112233 into
    // 0x80FF0000.
    m_TexOpConst = (m_TexOpConst & 0xFF000000) | ToArgb(color, 0);
    MarkChanged();
}

void CPlugShaderApply::SetTexOpConstAlpha(float alpha)
{
    // Keeps the colour: an alpha of 1 turns 0x01010101 into 0xFF010101. The cast to u32 keeps the
    // shift from reaching the sign bit of an int.
    m_TexOpConst = (m_TexOpConst & 0xFFFFFF) | u32(UnitToByte(alpha)) << 24;
    MarkChanged();
}
