/*
 * Loads and saves shaders, and holds the setters that keep their flags consistent. The table lists
 * the members for tools and the chunks of the file. Chunks of older files go through ReadOld,
 * which moves each flag from its old bit to its place in RenderFlags, while newer ones use
 * DoFlags. When the chunks are read, OnArchiveRead computes the flags that follow from others and
 * loads the program that animates vertices. Setters of render state end in MarkChanged, which
 * tells the renderer about the change.
 */
#include "plug/shading/shader.h"

#include "core/archive_fields.h"
#include "core/bits.h"
#include "curve/func.h"
#include "plug/renderer.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_pass.h"
#include "system/archive_nod.h"

#include <algorithm>

namespace {

// `Count` bits of the flags: older files have them from bit `From` on, and RenderFlags from bit `To` on.
struct SMove {
    // Example: { 28, 2, 13 } takes the bits 28 and 29 of the file to the bits 13 and 14 of
    // RenderFlags.
    u8 From, Count, To;
};
// Describes the flags of one old chunk. Bit numbers count through both words, so bit 32 is the
// lowest bit of the second word. The chunks fill this with designated initializers, which C++
// accepts only in the order of the fields.
struct SOldFlags {
    // what old files store behind the flags; only the VIdFlags are used
    enum EMore : u8 { Nothing, Real, RealNod, RealNodVIds };

    u8 WordCount = 1;
    // The values build on each other: RealNodVIds also means that the number and the node are
    // there. ReadOld relies on this order when it compares with >=.
    EMore More = Nothing;
    // A list written in place lives until the end of the call to ReadOld, so an SOldFlags with
    // such a list must not be kept for later.
    std::initializer_list<SMove> Moves;
    // Bits that the file stores with the opposite meaning. They are numbered as in the file,
    // because they are flipped before the moves.
    u64 Inverted = 0;
    s32 Receiver = -1;   // number of the bit that says: shadows fall on the surface
    s32 FirstGroup = -1; // number of the bit that says: only shadows of the first group fall on the surface
    // With BiasBits at 0, BiasZ gets no treatment of its own and comes from the moves, if they
    // cover it.
    u8 FirstBiasBit = 0, BiasBits = 0; // first bit, and number of bits, of BiasZ
    s32 VIds = -1;
    // Bits of RenderFlags, not of the file, that are set whatever the file says.
    u32 Always = 0;
};

// The 1 has 64 bits because indexes go beyond 31, up to the second word of the flags.
constexpr u64 Bit(u32 index) { return 1ull << index; }
constexpr u32 kShadowMPassEnable = 1u << 11, kAlpha01SoftEdges = 1u << 31;
// Bit 12 is missing here because it is the Receiver of the chunks that use this layout: it becomes
// shadow groups in RenderFlags2.
constexpr std::initializer_list<SMove> kLayout1 = { { 0, 7, 0 },   { 11, 1, 10 }, { 13, 1, 12 }, { 17, 1, 18 },
                                                    { 18, 6, 19 }, { 24, 2, 26 }, { 26, 2, 28 }, { 28, 2, 13 } };
// Like kLayout1, but bit 31 of the file goes to bit 9. All these bits are in the first word, so
// the second one matters just to chunks that also set VIds or FirstGroup.
constexpr std::initializer_list<SMove> kLayoutA = { { 0, 7, 0 },   { 11, 1, 10 }, { 13, 1, 12 },
                                                    { 17, 1, 18 }, { 18, 6, 19 }, { 24, 2, 26 },
                                                    { 26, 2, 28 }, { 28, 2, 13 }, { 31, 1, 9 } };
// Bits 11 and 15 are left out, as they are Receiver and FirstGroup. Bit 36 comes from the second
// word and goes to bit 11, which is kShadowMPassEnable.
constexpr std::initializer_list<SMove> kLayoutC = { { 0, 11, 0 },  { 12, 3, 12 }, { 19, 1, 18 },
                                                    { 20, 6, 19 }, { 26, 6, 26 }, { 36, 1, 11 } };

// Older files do not know the SortPosition BeforeAlpha01, so they store the positions behind it one too low.
void UpgradeSortPosition(CPlugShader& shader)
{
    // This must run once per load. A second run would raise a position again, from BeforeAlpha01
    // to BeforeTrans and then to Ending.
    auto& flags = shader.RenderFlags;
    if (flags.SortCustom && flags.SortPosition != CPlugShader::Beginning)
        flags.SortPosition =
            flags.SortPosition == CPlugShader::BeforeAlpha01 ? CPlugShader::BeforeTrans : CPlugShader::Ending;
}

// Reads the flags of an older file, which has them in the layout `former`. The layout can leave out flags that follow
// from others, because loading computes them again.
void ReadOld(CPlugShader& shader, CClassicArchive& archive, const SOldFlags& former)
{
    // The second word stays 0 if the chunk has just one, so tests of the bits 32 to 63 find
    // nothing.
    u32 words[2] = {};
    for (u32 i = 0; i < former.WordCount; ++i) archive.DoNat32(&words[i]);
    float dropped;
    // These values must be read even though most are dropped, since the next chunk starts behind
    // them.
    if (former.More >= SOldFlags::Real) archive.DoReal(&dropped);
    if (former.More >= SOldFlags::RealNod) DoUnusedNods(archive, 1);
    if (former.More >= SOldFlags::RealNodVIds) DoBits(archive, &shader.VIdFlags);

    const u64 from = (u64(words[1]) << 32 | words[0]) ^ former.Inverted;
    // Starts from the present flags, so that bits which no move covers keep their values.
    u32 flags = std::bit_cast<u32>(shader.RenderFlags);
    for (const auto& [first, count, to] : former.Moves) {
        // Bit works with 64 bits, so a count of 32, as in chunk 0x00C, gives the full mask
        // 0xFFFFFFFF. Shifting a 32-bit number by 32 would be undefined.
        const u32 mask = u32(Bit(count) - 1);
        // Clears the target bits first, because a 0 in the file has to replace a 1 that is already
        // there.
        flags = (flags & ~(mask << to)) | (u32(from >> first) & mask) << to;
    }
    shader.RenderFlags = std::bit_cast<CPlugShader::SRenderFlags>(flags | former.Always);
    if (former.BiasBits) {
        const u32 bias = u32(from >> former.FirstBiasBit & (Bit(former.BiasBits) - 1));
        // A stored 255 becomes 31, and other values stop at 16: 5 stays 5, and 40 becomes 16. Five
        // bits reach no more than 31, so 255 needs the eight bits of chunk 0x008.
        shader.RenderFlags.BiasZ = bias == 255 ? 31 : std::min(bias, 16u);
    }
    // Takes 16 bits in one piece: from bit 33 on, these are the bits 33 to 48.
    if (former.VIds >= 0) shader.VIdFlags = std::bit_cast<CPlugShader::SVIdFlags>(u16(from >> former.VIds));
    if (former.Receiver >= 0) {
        // Without a FirstGroup in the layout, a receiver gets the shadows of all groups. With it,
        // a set bit leaves just group 0, which is the mask 1.
        const bool isFirstAlone = former.FirstGroup >= 0 && from & Bit(u32(former.FirstGroup));
        const bool isReceiver = from & Bit(u32(former.Receiver));
        shader.SetShadowRecvGroups(!isReceiver ? 0 : isFirstAlone ? 1 : CPlugShader::kAllShadowGroups);
    }
    // Comes last, because it needs the SortCustom and SortPosition that the moves have just
    // written.
    UpgradeSortPosition(shader);
}

// Reads or writes the flags as the chunks 0x014 to 0x016 hold them. The words match the present
// bit fields, so nothing is moved, and the order of the calls is the layout of the file.
void DoFlags(CPlugShader& shader, CClassicArchive& archive)
{
    DoBits(archive, &shader.RenderFlags);
    DoBits(archive, &shader.RenderFlags2);
    // Keeps the place of a number that is no longer used. Saving writes 1, and loading ignores
    // what it finds.
    float unused = 1;
    archive.DoReal(&unused);
    DoUnusedNods(archive, 1);
    DoBits(archive, &shader.VIdFlags);
}

} // namespace

// clang-format off
#define SHADOW_GROUP(name, bit) ROW(name, EMwParam::Bool, \
    .Get = {[](CMwNod& nod, SMwParamValue& out) { \
        out.Store((static_cast<Self&>(nod).RenderFlags2.ShadowRecvGrps & bit) != 0); \
    }, EMwParam::Bool}, \
    .Set = {[](CMwNod& nod, const void* value) { \
        Self& shader = static_cast<Self&>(nod); \
        const u32 others = shader.RenderFlags2.ShadowRecvGrps & ~bit; \
        shader.SetShadowRecvGroups(others | (*static_cast<const bool*>(value) ? bit : 0)); \
    }, EMwParam::Bool})
// Shows some bits of GetVertexRequirements as a member that cannot be set. For example,
// GReqWeightCount takes the bits 3 and 4, so it lies between 0 and 3, and GReqIndex is bit 5.
#define NEED(type, name, shift, mask) ROW(name, ParamKind<type>, .Access = kRead, \
    .Get = {[](CMwNod& nod, SMwParamValue& out) { \
        out.Store(type(static_cast<Self&>(nod).GetVertexRequirements() >> shift & mask)); \
    }, ParamKind<type>})
// A member for the file of a shader that stands in for this one. Reading the member gives the file. Setting it takes a
// shader, and keeps the file of that shader.
#define CUSTOM(name, index) FIELD_AS(name, Customs[index].Fid, .Target = ClassIdOf<CPlugShader>, \
    .Set = {[](CMwNod& nod, const void* value) { \
        const CMwNod* shader = static_cast<const CMwNod*>(value); \
        static_cast<Self&>(nod).Customs[index] = {shader ? shader->Fid : nullptr, nullptr}; \
    }, EMwParam::Class})

MW_CLASS_TABLE(CPlugShader) = {
    .ClassId = 0x09002000,
    .Members = {
        BITS(IsDoubleSided, RenderFlags),
        BITS(BiasZ, RenderFlags),
        VALUE(EFillMode, FillMode, GET(GetFillMode), SET(SetFillMode)),
        SHADOW_GROUP(ShadowRecvGrp0, 1),
        SHADOW_GROUP(ShadowRecvGrp1, 2),
        SHADOW_GROUP(ShadowRecvGrp2, 4),
        SHADOW_GROUP(ShadowRecvGrp3, 8),
        VALUE(bool, ShadowRecvAnyGrp, .Access = kRead, GET(HasAnyShadowRecvGrp)),
        ACTION(ShadowRecvSwitchAllGrp),
        BITS(ShadowMPassEnable, RenderFlags),
        BITS(ShadowDepthBiasExtra, RenderFlags2),
        BITS(ShadowCasterDisable, RenderFlags2),
        BITS(ShadowImageSpaceDisable, RenderFlags2),
        BITS(ProjectorReceiver, RenderFlags),
        BITS(StaticLighting, RenderFlags),
        BITS(IsFogEyeZEnable, RenderFlags),
        BITS(TweakFogColorBlack, RenderFlags2),
        BITS(IsFogPlaneEnable, RenderFlags),
        BITS(TransTreeMip, RenderFlags),
        BITS(TranslucentIsBack, RenderFlags2),
        BITS(TranslucentNoDownsize, RenderFlags2),
        VALUE(u32, TexCoordCount, .Access = kRead, GET(GetTexCoordCount)),
        NEED(bool, GReqColor0, 9, 1),
        NEED(bool, GReqNormal, 6, 1),
        NEED(bool, GReqTangentU, 27, 1),
        NEED(bool, GReqTangentV, 29, 1),
        NEED(bool, GReqIndex, 5, 1),
        NEED(u32, GReqWeightCount, 3, 3),
        BITS_READ(IsTranslucent, RenderFlags),
        BITS_READ(IsAlphaBlended, RenderFlags),
        VALUE(bool, UseSpriteExpand, .Access = kRead, GET(UsesSpriteExpand)),
        VALUE(bool, CanUseVisualBBox, .Access = kRead, GET(CanUseVisualBBox)),
        BITS(Alpha01SoftEdges, RenderFlags),
        BITS_CHOICE(VertexSpace, RenderFlags2, "None", "Fixed", "PlaneY"),
        BITS_CHOICE(Sprite, RenderFlags2, "Pos Col0 Tex0", "nHalfDiagInWorld", "SkF MostelTreeRGB", "Tech3 SH", "Pos Tex0",
               "Pos Rad Col0 Tex0", "Pos Rad Col0 Tex0 Tex1"),
        BITS_CHOICE(GeomExpand, RenderFlags2, "SpriteTech3", "None"),
        BITS(AutoSkipDiffuseWithoutA, RenderFlags2),
        NODE(FuncShader, CFuncShader, SET(SetFuncShader)),
        BITS(VIdReflected, VIdFlags),
        BITS(VIdReflectMirror, VIdFlags),
        BITS(VIdRefracted, VIdFlags),
        BITS(VIdViewDepBump, VIdFlags),
        BITS(VIdViewDepOcclusion, VIdFlags),
        BITS(VIdOnlyRefracted, VIdFlags),
        BITS(VIdHideWhenUnderground, VIdFlags),
        BITS(VIdHideWhenOverground, VIdFlags),
        BITS(VIdHideAlways, VIdFlags),
        BITS(VIdViewDepWindIntens, VIdFlags),
        BITS(VIdBackground, VIdFlags),
        BITS(VIdGrassRGB, VIdFlags),
        BITS(VIdLightGenP, VIdFlags),
        BITS(VIdVehicle, VIdFlags),
        BITS(VIdHideOnlyDirect, VIdFlags),
        BITS(VIdInvisibleStopBounce, VIdFlags),
        FIELD(VisibleMaxDistAtFov90),
        FIELD(VisibleMinScreenHeight01),
        BITS(SortCustom, RenderFlags),
        BITS(SortPosition, RenderFlags),
        VALUE(s32, SortIndex, GET(GetSortIndex), SET(SetSortIndex)),
        BITS(SortZTest, RenderFlags),
        BITS(SortZWrite, RenderFlags),
        BITS(ComputeFillValue, RenderFlags2),
        BITS(Tech3SelfIllum, Tech3Flags),
        BITS_READ(IsInsideTunnel, Tech3Flags),
        BITS(IgnoreLayerTexCoordIndex, LayerFlags),
        CUSTOM(ShaderCustomFid_DepthToAlpha, kDepthToAlpha),
        CUSTOM(ShaderCustomFid_DblSideBlackBack, kDblSideBlackBack),
        CUSTOM(ShaderCustomFid_Opacity, kOpacity),
        CUSTOM(ShaderCustomFid_LIndxMDiffuse, kLIndxMDiffuse),
        CUSTOM(ShaderCustomFid_PeelDepthDiffuse, kPeelDepthDiffuse),
        CUSTOM(ShaderCustomFid_Tech3DeferredWrite, kTech3DeferredWrite),
        CUSTOM(ShaderCustomFid_Tech3DeferredRead, kTech3DeferredRead),
        CUSTOM(ShaderCustomFid_Tech3DeferredDecal, kTech3DeferredDecal),
        CUSTOM(ShaderCustomFid_LBumpFromMap, kLBumpFromMap),
        NODE(BitmapShadowOpacity, CPlugBitmap),
        NODE(VHlslIncVertexAnimate, CPlugFileText),
        NODE(VHlslVertexAnimate, CPlugFileGPUV, SET(SetVertexAnimate)),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            ReadOld(shader, archive, {.More = SOldFlags::Real, .Moves = kLayout1, .Receiver = 12});
        }},
        {0x001, kReadOnly},
        {0x002, kReadOnly},
        {0x003, kReadOnly},
        {0x004, kReadOnly},
        {0x005, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            // Bit 40 is stored inverted and feeds two flags: a 0 in the file sets both bit 13 and
            // bit 14.
            ReadOld(shader, archive,
                       {.WordCount = 2,
                        .Moves = {{0, 2, 0}, {32, 5, 2}, {40, 1, 13}, {40, 1, 14}, {44, 1, 10}, {46, 1, 12}},
                        .Inverted = Bit(40), .Receiver = 45});
        }},
        {0x006, kReadOnly},
        {0x007, kSaved, [](Self& shader, CClassicArchive& archive) { shader.ArchivePasses(archive); }},
        {0x008, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            // Bits 2 to 9 hold the bias, which ReadOld brings into the smaller range of today.
            // Bits 10 and 20 are inverted, so a 0 in bit 20 sets bit 18.
            ReadOld(shader, archive,
                       {.Moves = {{0, 2, 0}, {10, 1, 13}, {10, 1, 14}, {14, 1, 10}, {16, 1, 12}, {20, 1, 18},
                                  {21, 7, 19}, {29, 1, 26}},
                        .Inverted = Bit(10) | Bit(20), .Receiver = 15, .FirstBiasBit = 2, .BiasBits = 8});
        }},
        {0x009, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            // The bias has five bits here, 2 to 6, so it is limited to 16 and never becomes 31.
            ReadOld(shader, archive,
                       {.Moves = {{0, 2, 0}, {11, 1, 10}, {13, 1, 12}, {17, 1, 18}, {18, 7, 19}, {26, 1, 26},
                                  {27, 2, 13}},
                        .Inverted = Bit(17), .Receiver = 12, .FirstBiasBit = 2, .BiasBits = 5});
        }},
        {0x00A, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            ReadOld(shader, archive, {.Moves = kLayout1, .Receiver = 12});
        }},
        {0x00B, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            // Bit 9 is left out and keeps its present value. The second word is read to get past
            // it, but no move uses it.
            ReadOld(shader, archive, {.WordCount = 2, .More = SOldFlags::Real, .Moves = {{0, 9, 0}, {10, 22, 10}},
                                         .Always = kShadowMPassEnable});
        }},
        {0x00C, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            // All 32 bits are already in their present places. Without a Receiver, the shadow
            // groups keep the values they had.
            ReadOld(shader, archive, {.More = SOldFlags::RealNod, .Moves = {{0, 32, 0}},
                                         .Always = kShadowMPassEnable});
        }},
        {0x00D, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            ReadOld(shader, archive,
                       {.WordCount = 2, .More = SOldFlags::RealNod, .Moves = kLayoutA, .Receiver = 12});
        }},
        {0x00E, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            shader.ArchivePasses(archive);
            CFastBuffer<CMwNodRef<CPlugShader>> customs;
            archive.DoCount(&customs, 4);
            for (u32 i = 0; i < customs.size(); ++i) {
                archive.DoNodRef(&customs[i]);
                // Shaders beyond the end of Customs are still read from the archive, to stay in
                // step with the file, but not kept.
                if (i < std::size(shader.Customs) && customs[i])
                    shader.Customs[i] = {customs[i]->Fid, customs[i]};
            }
        }},
        {0x00F, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            ReadOld(shader, archive,
                       {.WordCount = 2, .More = SOldFlags::RealNod, .Moves = kLayoutA, .Receiver = 12, .VIds = 33});
        }},
        {0x010, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            ReadOld(shader, archive, {.WordCount = 2, .More = SOldFlags::RealNodVIds, .Moves = kLayoutA,
                                         .Receiver = 12, .FirstGroup = 38});
        }},
        {0x011, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            // Always overrules two moves of kLayoutC: bit 36, which would give kShadowMPassEnable,
            // and bit 31, which would give kAlpha01SoftEdges.
            ReadOld(shader, archive, {.WordCount = 2, .More = SOldFlags::RealNodVIds, .Moves = kLayoutC,
                                         .Receiver = 11, .FirstGroup = 15,
                                         .Always = kShadowMPassEnable | kAlpha01SoftEdges});
        }},
        {0x012, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            ReadOld(shader, archive, {.WordCount = 2, .More = SOldFlags::RealNodVIds, .Moves = kLayoutC,
                                         .Receiver = 11, .FirstGroup = 15, .Always = kShadowMPassEnable});
        }},
        {0x013, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            // From this chunk on, kShadowMPassEnable is what the file says in bit 36, as nothing
            // is forced any more.
            ReadOld(shader, archive, {.WordCount = 2, .More = SOldFlags::RealNodVIds, .Moves = kLayoutC,
                                         .Receiver = 11, .FirstGroup = 15});
        }},
        {0x014, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            DoFlags(shader, archive);
            // Just the sort position differs from chunk 0x015, so this step must stay out of the
            // two chunks below.
            UpgradeSortPosition(shader);
        }},
        {0x015, kReadOnly, [](Self& shader, CClassicArchive& archive) { DoFlags(shader, archive); }},
        {0x016, kSaved, [](Self& shader, CClassicArchive& archive) { DoFlags(shader, archive); }},
        {0x017, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            archive.DoNodRef(&shader.VHlslIncVertexAnimate);
        }},
        {0x018, kSaved, [](Self& shader, CClassicArchive& archive) { DoBits(archive, &shader.Tech3Flags); }},
        {0x019, kSaved, [](Self& shader, CClassicArchive& archive) { shader.ArchiveCustoms(archive); }},
        {0x01A, kReadOnly, [](Self& shader, CClassicArchive& archive) {
            archive.DoReal(&shader.VisibleMaxDistAtFov90);
        }},
        {0x01B, kSaved, [](Self& shader, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoReal(&shader.VisibleMaxDistAtFov90);
            archive.DoReal(&shader.VisibleMinScreenHeight01);
        }},
        {0x01C, kSaved, [](Self& shader, CClassicArchive& archive) {
            // Saving writes this version. Loading replaces it with the version of the file.
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoNodRef(&shader.VHlslIncVertexAnimate);
            // Version 1 names the file of the program, which OnArchiveRead then loads. Version 0
            // refers to the program itself, and OnArchiveRead finds the file from it.
            if (version >= 1)
                archive.DoFid(&shader.VHlslVertexAnimateFid);
            else
                archive.DoNodRef(&shader.VHlslVertexAnimate);
        }},
        {0x01D, kSaved, [](Self& shader, CClassicArchive& archive) { DoBits(archive, &shader.LayerFlags); }},
    },
};
// clang-format on

void CPlugShader::MarkChanged()
{
    // Bit 0 has to be read before the next line resets the field. If it was set, the renderer is
    // not notified again, so several setters in a row need not cause several notifications.
    const bool isKnown = RenderFlags.Changed & 1;
    RenderFlags.Changed = SRenderFlags().Changed;
    if (!isKnown) CPlugRenderer::NotifyChanged(*this);
}

void CPlugShader::OnBitFieldSet()
{
    // The blend flags depend on other flags, so they are brought up to date before the renderer
    // hears of the change.
    UpdateBlendFlags();
    MarkChanged();
}

void CPlugShader::SetFillMode(EFillMode mode)
{
    // LineWired is not stored as a mode of its own: the flags hold Wired instead.
    RenderFlags.FillMode = mode == LineWired ? Wired : mode;
    MarkChanged();
}

void CPlugShader::SetShadowRecvGroups(u32 mask)
{
    // Bit n of the mask stands for group n, so 5 means the groups 0 and 2, and 0 means that no
    // shadows fall on the surface.
    RenderFlags2.ShadowRecvGrps = mask;
    MarkChanged();
}

void CPlugShader::SetSortIndex(s32 index)
{
    // Values outside the range are cut off, not refused: 100 becomes 63, and -100 becomes -63.
    RenderFlags.SortIndex = std::clamp(index, -63, 63);
    MarkChanged();
}

// Replaces the function, but does not lose a single one when a list takes its place: the old
// function joins the list, unless it is in there already. If the new function is null or a single
// one, it simply takes over.
void CPlugShader::SetFuncShader(CFuncShader* func)
{
    const bool wasSingle = FuncShader && !FuncShader->GetFuncs();
    if (auto* const funcs = func ? func->GetFuncs() : nullptr;
        funcs && wasSingle && !std::ranges::count(*funcs, FuncShader))
        funcs->push_back(FuncShader);
    FuncShader = func;
}

// Applies all settings of the sort at once. The index goes through SetSortIndex, which limits it
// and marks the shader as changed.
void CPlugShader::SetSort(const SSort& sort)
{
    RenderFlags.SortCustom = sort.IsCustom;
    RenderFlags.SortPosition = sort.Position;
    SetSortIndex(sort.Index);
    RenderFlags.SortZTest = sort.ZTest;
    // An alpha-blended shader gets no depth writes, whatever the caller asks for. IsAlphaBlended
    // must therefore be up to date before this call.
    RenderFlags.SortZWrite = sort.ZWrite && !RenderFlags.IsAlphaBlended;
}

// Gives the first sampler with this name, ignoring case, or null. BitmapApply must not hold null
// entries, as they are not checked here.
CPlugBitmapApply* CPlugShader::FindSampler(std::string_view name) const
{
    for (const auto& sampler : BitmapApply)
        if (EqualsNoCase(sampler->Name.GetText(true), name)) return sampler.Get();
    return nullptr;
}

// Finds the sampler under either of two names and prefers PreLightGen. The result is null if the
// flag is off, even if such a sampler exists, so callers have to check it.
CPlugBitmapApply* CPlugShader::GetPreLightGenSampler() const
{
    if (!VIdFlags.VIdLightGenP) return nullptr;
    CPlugBitmapApply* sampler = FindSampler("PreLightGen");
    return sampler ? sampler : FindSampler("PreLightGenTx");
}

void CPlugShader::ArchivePasses(CClassicArchive& archive)
{
    archive.DoNodRef(&FuncShader);
    // Works on a copy, because the list in the file can differ from Passes: saving may add the
    // skipped pass or leave out all passes.
    CFastBuffer<CMwNodRef<CPlugShaderPass>> passes = Passes;
    // A pass that was skipped still belongs in the file. Without this line, loading and saving a
    // shader would drop it.
    if (m_SkippedPass && passes.size() == 1) passes.push_back(m_SkippedPass);
    const auto hasOwnProgram = [](const auto& pass) {
        return std::ranges::any_of(pass->Stages, &CPlugShaderPass::SStage::IsSaved);
    };
    // Passes are saved together or not at all: one stage with IsSaved in either pass is enough to
    // keep both.
    if (std::ranges::none_of(passes, hasOwnProgram)) passes.clear();
    archive.DoCount(&passes, 4);
    // Checked before the passes are read, so that a damaged count does not lead to a long row of
    // wrong references.
    if (passes.size() > 2) archive.ThrowCorrupted("A shader has more than two passes");
    for (auto& pass : passes) archive.DoNodRef(&pass);
    if (!archive.IsWriting) {
        // References in the file can be null, but code that goes through Passes expects objects.
        std::erase(passes, nullptr);
        Passes = passes;
        // The passes now come from the file, so a pass skipped earlier no longer belongs to them.
        m_SkippedPass = nullptr;
    }
    DoUnusedNods(archive, 1);
}

void CPlugShader::ArchiveCustoms(CClassicArchive& archive)
{
    u32 count = u32(std::size(Customs));
    archive.DoNat32(&count);
    for (u32 i = 0; i < count; ++i) {
        SCustomPassShader dropped;
        // Surplus entries go into a local object, which moves the archive past them.
        SCustomPassShader& custom = i < std::size(Customs) ? Customs[i] : dropped;
        archive.DoFid(&custom.Fid);
        // A shader is stored directly only if it has no file. The file reference must come first,
        // since it decides on loading whether a node follows.
        if (!custom.Fid) archive.DoNodRef(&custom.Shader);
    }
}

SResult CPlugShader::SaveToFid(CSystemFid& fid)
{
    // The file gets a material around the shader, not the bare shader, so loading it gives a
    // CPlugMaterial.
    const CMwNodRef<CPlugMaterial> material(new CPlugMaterial(this));
    return CSystemArchiveNod::SaveNodToFid(fid, *material, kSaveWithoutEditorData, true);
}

// Completes the shader when its chunks are read. It sets the flags that files do not decide,
// computes those that follow from others, and then finds the program that animates vertices.
void CPlugShader::OnArchiveRead()
{
    RenderFlags.Unnamed = false;
    RenderFlags.StaticLighting = true;
    // Whatever the file says, a surface counts as reflected exactly when it is not refracted.
    VIdFlags.VIdReflected = !VIdFlags.VIdRefracted;
    // Sets the field directly instead of calling MarkChanged, so loading does not notify the
    // renderer here.
    RenderFlags.Changed = SRenderFlags().Changed;
    RenderFlags2.OldTexCoordCount = 0;
    RenderFlags2.OldCanUseVisualBBox = false;
    FitSamplerLayersToPrograms();
    UpdateBlendFlags();
    // Functions from older files know their layer only by its number, and take its name from the shader now.
    if (FuncShader) FuncShader->OnShaderLoaded(*this);

    if (VHlslVertexAnimate) SetVertexAnimate(VHlslVertexAnimate.Get()); // older files hold the program, not its file
    // This test has to follow the line above, which can set the file from the program.
    if (!VHlslVertexAnimateFid) return;
    // LoadProgram belongs to a pass, so a shader without passes borrows a new one for this call.
    const CMwNodRef<CPlugShaderPass> pass = Passes.empty() ? new CPlugShaderPass : Passes[0];
    const CMwNodRef<CPlugFileGPU> program = pass->LoadProgram(*VHlslVertexAnimateFid, {});
    // The check makes the cast valid, because a pixel program is not a CPlugFileGPUV. If loading
    // fails, the member keeps its value.
    if (program && !program->IsPixelProgram()) VHlslVertexAnimate = static_cast<CPlugFileGPUV*>(program.Get());
}

// Changes the program and its file together, as saving writes the file and not the program. Null
// clears both, and a program without a file leaves the file null.
void CPlugShader::SetVertexAnimate(CPlugFileGPUV* program)
{
    VHlslVertexAnimate = program;
    VHlslVertexAnimateFid = program && program->Fid ? &program->Fid->GetMaster() : nullptr;
}
