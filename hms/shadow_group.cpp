/*
 * Lists the settings of a shadow group for the class system, and loads and saves them in chunks.
 * Chunks 0 to 7 are only read: 0 to 6 share ReadOld() and then reset flags where needed, while 7
 * holds depth biases. Saving uses chunks 8 and 9. The setters at the end round the texel counts
 * and mark the group dirty.
 */
#include "hms/shadow_group.h"

#include "core/archive_fields.h"
#include "core/bits.h"

// The bits left out are 0x0022BC00: 10 to 13, 15, 17 and 21. The mask is applied both when saving
// and when loading.
static constexpr u32 kStoredFlags = 0xFFDD43FF; // all flags but those named RunTime

// clang-format off
MW_CLASS_TABLE(CHmsShadowGroup) = {
    .ClassId = 0x06012000,
    .Factory = MwNew<CHmsShadowGroup>,
    .Members = {
        FIELD(TexelCountX, SET(SetTexelCountX)),
        FIELD(TexelCountY, SET(SetTexelCountY)),
        FIELD(MaxShadowCountGrp0),
        BITS(Enable, GroupFlags),
        FIELD(EnableLightDir),
        FIELD(EnableLightPos),
        FIELD(LocalIntensity, .Min = 0, .Max = 1),
        BITS(NeedSelfShadow, GroupFlags),
        BITS(ForceShadowMask, GroupFlags),
        BITS(DepthNeed32b, GroupFlags),
        VALUE(bool, IsStatic, BITS_GET(IsStatic, GroupFlags, EMwParam::Bool), SET(SetIsStatic)),
        FIELD(IsStaticDirty, SET(SetIsStaticDirty)),
        BITS(ForceWorldAlign, GroupFlags),
        BITS(UseHqCasterBBox, GroupFlags),
        BITS(AllStaticItemAreCaster, GroupFlags),
        BITS(ShadowInShader, GroupFlags),
        BITS(SkBackgroundReceives, GroupFlags),
        BITS(SkBackgroundCast, GroupFlags),
        FIELD(DepthTestMaskRender),
        FIELD(DepthBiasScale, SET(SetDepthBiasScale)),
        FIELD(DepthBiasConst, SET(SetDepthBiasConst)),
        FIELD(DepthBiasSlope, SET(SetDepthBiasSlope)),
        FIELD(DepthBiasConstShaderExtra, SET(SetDepthBiasConstShaderExtra)),
        FIELD(ShadeSlope, .Min = 0, .Max = 1),
        FIELD(Soft2dSlope, .Min = 0, .Max = 1),
        FIELD(SoftSizeInW),
        BITS(MaskBlurTexelCount, GroupFlags),
        VALUE(u32, PssmTexelCountX, GET(GetPssmTexelCountX), SET(SetPssmTexelCountX)),
        FIELD(PssmTexCount),
        VALUE(u32, PssmTexCountActive, .Access = kRead, GET(GetPssmTexCountActive)),
        FIELD(PssmOverlapIn01, .Min = 0, .Max = 1),
        FIELD(PssmDistNF0),
        FIELD(PssmDistNF1),
        FIELD(PssmDistNF2),
        FIELD(PssmDistNF3),
        FIELD(PssmDistNF4),
        FIELD(PssmDistScale),
        FIELD(PssmSkipCmpStaticScale),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& group, CClassicArchive& archive) { group.ReadOld(archive, 0); }},
        {0x001, kReadOnly, [](Self& group, CClassicArchive& archive) { group.ReadOld(archive, 1); }},
        {0x002, kReadOnly, [](Self& group, CClassicArchive& archive) {
            group.ReadOld(archive, 2);
            // Must follow ReadOld(), which loads the flags. Chunk 3 has the same fields as chunk
            // 2, but keeps this flag as it was read.
            group.GroupFlags.AllStaticItemAreCaster = false;
        }},
        {0x003, kReadOnly, [](Self& group, CClassicArchive& archive) { group.ReadOld(archive, 3); }},
        {0x004, kReadOnly, [](Self& group, CClassicArchive& archive) {
            group.ReadOld(archive, 4);
            // Chunks 4, 5 and 6 have the same fields and differ only in which flags are trusted: 4
            // resets these three, 5 keeps ForceShadowMask, and 6 keeps them all.
            group.GroupFlags.ForceShadowMask = group.GroupFlags.ShadowInShader = false;
            group.GroupFlags.MaskBlurTexelCount = 0;
        }},
        {0x005, kReadOnly, [](Self& group, CClassicArchive& archive) {
            group.ReadOld(archive, 5);
            group.GroupFlags.ShadowInShader = false;
            group.GroupFlags.MaskBlurTexelCount = 0;
        }},
        {0x006, kReadOnly, [](Self& group, CClassicArchive& archive) { group.ReadOld(archive, 6); }},
        {0x007, kReadOnly | kSkippable, [](Self& group, CClassicArchive& archive) {
            // The leading 0.f takes up a value that has no field in the group.
            DoFields(archive, 0.f, group.DepthBiasConstShaderExtra, group.DepthBiasSlope);
            // This chunk has no constant bias, so it gets a fixed one. Chunk 9 stores it.
            group.DepthBiasConst = 1;
        }},
        {0x008, kSaved, [](Self& group, CClassicArchive& archive) {
            // Works on a copy, so that saving leaves the run-time flags of the group as they are.
            u32 flags = std::bit_cast<u32>(group.GroupFlags) & kStoredFlags;
            // The order of the fields is the file format. The empty vector and the two unused
            // nodes keep their places in it.
            DoFields(archive, group.TexelCountX, group.TexelCountY, group.ShadeSlope, flags, GmVec4());
            DoUnusedNods(archive, 2);
            DoFields(archive, group.SoftSizeInW);
            // Replaces all flags at once, so the run-time ones are zero after loading, whatever
            // the file has in their bits.
            if (!archive.IsWriting) group.GroupFlags = std::bit_cast<SGroupFlags>(flags & kStoredFlags);
        }},
        {0x009, kSaved, [](Self& group, CClassicArchive& archive) {
            DoFields(archive, group.DepthBiasConst, group.DepthBiasConstShaderExtra, group.DepthBiasSlope);
        }},
    },
};
// clang-format on

// Reads one of the chunks 0 to 6. Each chunk has the fields of the chunk before it, and some chunks have further fields
// behind these.
void CHmsShadowGroup::ReadOld(CClassicArchive& archive, u32 chunk)
{
    DoFields(archive, TexelCountX, TexelCountY, ShadeSlope);
    DoBits(archive, &GroupFlags);
    // Keeps only the lowest bit of what was read.
    GroupFlags.RunTime10 &= 1;
    // These are cleared after the flags are read, so what an old file has in their bits has no
    // effect.
    GroupFlags.UseHqCasterBBox = GroupFlags.RunTime15 = GroupFlags.SkBackgroundCast = false;
    DoFields(archive, GmVec4(), 0.f);
    // The conditions add up: chunk 3 reads the first two groups of extra fields, and chunk 6 all
    // three. Below chunk 4, SoftSizeInW keeps the value it had.
    if (chunk >= 1) DoFields(archive, GmVec2(), CMwNodRef<CMwNod>());
    if (chunk >= 2) DoFields(archive, GmVec2());
    if (chunk >= 4) DoFields(archive, CMwNodRef<CMwNod>(), SoftSizeInW);
}

// Rounds down to a power of two: 1000 becomes 512, and 1024 stays. Setting the lowest bit first
// turns 0 into 1, so the count is never zero.
void CHmsShadowGroup::SetTexelCountX(u32 count) { SetAndMarkDirty(TexelCountX, std::bit_floor(count | 1)); }
void CHmsShadowGroup::SetTexelCountY(u32 count) { SetAndMarkDirty(TexelCountY, std::bit_floor(count | 1)); }

void CHmsShadowGroup::SetIsStatic(bool isStatic)
{
    // Only the change from not static to static marks the group dirty. It is tested before the
    // flag is overwritten, since afterwards the change could not be seen.
    if (isStatic && !GroupFlags.IsStatic) MarkDirty();
    GroupFlags.IsStatic = isStatic;
}
