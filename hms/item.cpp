/*
 * Keeps the solid, flags and shadow groups of a scene item, and passes changes on to the zones
 * that show it. Setters change the item first and then go through its corpora, of which there are
 * at most two, so that each zone can move the corpus to another category, renew its render pass
 * lists or update its visibility. Loading writes most bits directly instead. OnArchiveRead
 * therefore has to run after the chunks, to restore the rules between the bits and to bring the
 * zones up to date.
 */
#include "hms/item.h"

#include "core/archive_fields.h"
#include "core/bits.h"
#include "hms/zone.h"

// Bits of SGroups.
static constexpr u32 kCastGroups = 0x00000FFF, kRecvGroups = 0xFFF00000;

// clang-format off
#define SWITCH(name, word, setter) VALUE(BITS_TYPE(name, word), name, \
    BITS_GET(name, word, ParamKind<BITS_TYPE(name, word)>), SET(setter))
// The index is pasted into the lambda as a literal, so nothing is captured. Corpus1 is null while
// the item is in fewer than two zones.
#define CORPUS(index) VALUE(CHmsCorpus*, Corpus##index, .Access = kRead, .Get = {[](CMwNod& nod, SMwParamValue& out) { \
    out.Ptr = static_cast<CMwNod*>(static_cast<Self&>(nod).m_Corpora[index]); }, EMwParam::Class})
// Hands the chunk's number to the reader, so that one method can serve several layouts.
#define FORMER(id, read) {id, kReadOnly, [](Self& item, CClassicArchive& archive) { item.read(archive, id); }}

// Members whose change must reach other bits or the zones are declared with SWITCH, which names a
// setter. A new member of that sort should not use plain BITS.
MW_CLASS_TABLE(CHmsItem) = {
    .ClassId = 0x06003000,
    .Factory = MwNew<CHmsItem>,
    .Members = {
        NODE(Solid, CPlugSolid, SET(SetSolid)),
        CORPUS(0),
        CORPUS(1),
        NODE(Portals, CHmsPortal, .Access = kRead),
        NODE(SceneMobil, CSceneMobil, .Access = kRead),
        SWITCH(IsVisionStatic, Flags, SetVisionStatic),
        SWITCH(IsStatic, Flags, SetIsStatic),
        SWITCH(IsBackground, Flags, SetIsBackground),
        BITS(CopyCameraTranslationXZ, Flags),
        BITS(BackgroundZClipCullBefore, Flags),
        BITS(UseAccurateBBoxTest, Flags),
        BITS(IsForcePointDynamicCollisionResponse, Groups),
        SWITCH(CountShadowTexCasted, Flags, SetCountShadowTexCasted),
        BITS(CanSelfShadow, Flags),
        BITS(CanFakeShadow, Flags),
        BITS(CastShadowGrp0, Groups),
        BITS(CastShadowGrp1, Groups),
        BITS(CastShadowGrp2, Groups),
        BITS(CastShadowGrp3, Groups),
        BITS(RecvShadowGrp0, Groups),
        BITS(RecvShadowGrp1, Groups),
        BITS(RecvShadowGrp2, Groups),
        BITS(RecvShadowGrp3, Groups),
        NODE(ItemShadow, CHmsItemShadow),
        BITS(LightLensFlareEnable, Flags),
        BITS(LightEGroup0, Groups),
        BITS(LightEGroup1, Groups),
        BITS(LightEGroup2, Groups),
        BITS(LightEGroup3, Groups),
        VID_BITS(VId, VIdFlags),
        SWITCH(IsVisible, Groups, SetIsVisible),
    },
    .Chunks = {
        FORMER(0x000, ReadOldSwitches),
        {0x001, kSaved, [](Self& item, CClassicArchive& archive) { item.ArchiveSolid(archive); }},
        {0x002, kReadOnly, [](Self& item, CClassicArchive& archive) {
            // The list is read only to get past it in the archive. Portals is empty afterwards,
            // whatever the file holds.
            archive.DoUnversionedNodList(&item.Portals);
            item.Portals.clear();
        }},
        FORMER(0x003, ReadOldSwitches),
        FORMER(0x004, ReadOldSwitches),
        FORMER(0x005, ReadOldSwitches),
        FORMER(0x006, ReadOldSwitches),
        FORMER(0x007, ReadOldSwitches),
        {0x008, kReadOnly, [](Self& item, CClassicArchive& archive) { item.ReadOldFlags(archive); }},
        FORMER(0x009, ReadOldFlagsAndGroups),
        FORMER(0x00A, ReadOldFlagsAndGroups),
        FORMER(0x00B, ReadOldFlagsAndGroups),
        FORMER(0x00C, ReadOldFlagsAndGroups),
        FORMER(0x00D, ReadOldFlagsAndGroups),
        FORMER(0x00E, ReadOldFlagsAndGroups),
        FORMER(0x00F, ReadOldFlagsAndGroups),
        FORMER(0x010, ReadOldFlagsAndGroups),
        {0x011, kSaved, [](Self& item, CClassicArchive& archive) {
            // Cleared before the transfer so that saving never stores these bits, and again after
            // it because loading may bring them in from a file.
            item.Flags.UnsavedBits = 0;
            DoBits(archive, &item.Flags);
            item.Flags.UnsavedBits = 0;
            DoBits(archive, &item.Groups);
            archive.DoNat16(&item.VIdFlags);
        }},
    },
};
// clang-format on

// A solid that has a file, or that already belongs to another item, is shared. The item then gets a copy of it.
void CHmsItem::ArchiveSolid(CClassicArchive& archive)
{
    // If the owner generates the solid, a null reference is written in its place.
    CMwNodRef<CPlugSolid> solid = IsSolidSaved ? Solid : nullptr;
    archive.DoNodRef(&solid);
    // When writing, the solid belongs to this very item. Going on would replace it with a copy, or
    // drop it if it is not saved.
    if (archive.IsWriting) return;
    // Without the copy, SetSolid would refuse a solid that has an owner.
    if (solid && (solid->Fid || solid->Item)) solid = CPlugSolid::CreateFromModel(solid.Get());
    SetSolid(solid.Get());
}

// The oldest files store each switch as a value of its own.
void CHmsItem::ReadOldSwitches(CClassicArchive& archive, u32 chunk)
{
    // These start from the present state, so a switch that the chunk does not store keeps its
    // value.
    bool isReflected = VIdFlags & kVIdReflected, isBackground = Flags.IsBackground, castsShadow = false;
    u8 shadowCount = 0;
    // Temporaries stand for stored values that are read and thrown away. The calls must keep the
    // order of the file.
    DoFields(archive, u32());
    if (chunk >= 6) DoFields(archive, isReflected);
    if (chunk >= 5) DoFields(archive, isBackground);
    DoFields(archive, false, false, false);
    if (chunk == 3) DoFields(archive, castsShadow);
    if (chunk >= 4) DoFields(archive, shadowCount);

    VIdFlags = WithVId(VIdFlags, kVIdReflected, isReflected);
    Flags.IsBackground = isBackground;
    if (chunk >= 3) {
        // Chunk 3 knows only whether a shadow is cast, and a yes becomes a count of 2. Later
        // chunks store the count itself.
        Flags.CountShadowTexCasted = castsShadow ? 2 : shadowCount;
        Flags.CanSelfShadow = true;
        EnsureCastShadowGroup();
    }
    if (chunk < 7) Flags.UseAccurateBBoxTest = false;
    Flags.LightLensFlareEnable = true;
    SetRecvShadowGroups(~0u);
}

void CHmsItem::ReadOldFlags(CClassicArchive& archive)
{
    u32 word = 0;
    DoFields(archive, u32(), word, false);
    // The low ten bits come from the file, the rest of kReplaced is cleared, and bit 19 repeats
    // bit 8. In a new item, 0xFFFFFD05 gives 0x105 from the low bits and 0x80000 from bit 8, so
    // Flags becomes 0x18880105. OnArchiveRead then adds IsStatic, which makes 0x38880105.
    constexpr u32 kTaken = 0x3FF, kReplaced = 0x9FFFF, kVisionStatic = 1 << 8, kItsCopy = 1 << 19;
    Flags = std::bit_cast<SFlags>((std::bit_cast<u32>(Flags) & ~kReplaced) | (word & kTaken) |
                                  (word & kVisionStatic ? kItsCopy : 0));
    Flags.LightLensFlareEnable = true;
    VIdFlags = 0;
    EnsureCastShadowGroup();
    SetRecvShadowGroups(~0u);
}

// Reads the flags and groups of older chunks. The newer the chunk, the more bits have their present meaning.
void CHmsItem::ReadOldFlagsAndGroups(CClassicArchive& archive, u32 chunk)
{
    // Groups starts from the item's own value because chunk 0x009 stores none.
    u32 flags = 0, groups = std::bit_cast<u32>(Groups);
    DoFields(archive, flags);
    if (chunk >= 0x00A) DoFields(archive, groups);
    if (chunk >= 0x00B) DoFields(archive, VIdFlags);

    constexpr u32 kNoLongerUsed = 0x1E000;
    Flags = std::bit_cast<SFlags>(flags & ~kNoLongerUsed);
    Flags.LightLensFlareEnable = true;
    // In this chunk the top byte of the flags word also holds the VId flags: 0xC201E400 gives
    // 0xC2. Its bit 10 then adds the reflected bit, which makes 0xC3.
    if (chunk == 0x00A) {
        Flags.UnsavedBits = 0;
        VIdFlags = u16(flags >> 24);
    }
    // The bit of `UseAccurateBBoxTest` meant at first that the item is reflected.
    if (chunk <= 0x00A) VIdFlags = WithVId(VIdFlags, kVIdReflected, Flags.UseAccurateBBoxTest);
    // May only be cleared once the line above has read the old meaning of the bit.
    if (chunk <= 0x00F) Flags.UseAccurateBBoxTest = false;

    if (chunk <= 0x00B) { // chunk 0x009 stores no cast groups, 0x00A and 0x00B store the number of a single one
        // Number 3 becomes the mask 1 << 3, which is 8. Numbers from 12 up fall back to group 0,
        // which also keeps the shift within the width of the word.
        const u32 number = groups & kCastGroups;
        groups &= ~kCastGroups;
        if (chunk != 0x009)
            groups |= 1u << (number < 12 ? number : 0);
        else if (Flags.CountShadowTexCasted != 0)
            groups |= kCastGroups;
    }
    // Marks the bits that are taken from a new item instead of the file. For chunk 0x00D, stored
    // groups of 0x000E1003 keep only 0x1003, and the defaults supply 0xFFF10000, so the result is
    // 0xFFF11003.
    const u32 asInNewItems = chunk <= 0x00C   ? 0xFFFF8000
                             : chunk == 0x00D ? 0xFFFF0000
                             : chunk <= 0x00F ? kRecvGroups
                                              : 0;
    Groups = std::bit_cast<SGroups>((groups & ~asInNewItems) | (std::bit_cast<u32>(SGroups()) & asInNewItems));
}

void CHmsItem::OnArchiveRead()
{
    // Chunks write the bits without setters, so this restores the rule that a vision-static item
    // is also static.
    SetIsStatic(Flags.IsStatic);
    for (CHmsCorpus* corpus : GetCorpora()) {
        corpus->Zone->ChangeCorpusCategory(*corpus, GetCategory());
        corpus->Zone->UpdateRenderPassLists(*corpus);
        corpus->Zone->OnCorpusVisibilityChanged(*corpus);
    }
}

// The loop ends because removing a corpus also takes it out of the item, where the second corpus
// then moves to the first slot. The solid can outlive the item, so its back pointer is cleared and
// another item may take it.
CHmsItem::~CHmsItem()
{
    while (m_Corpora[0]) m_Corpora[0]->Zone->RemoveCorpus(*m_Corpora[0]);
    for (CCallback* callback : m_Callbacks)
        if (callback) callback->Release();
    if (Solid) Solid->Item = nullptr;
}

void CHmsItem::SetSolid(CPlugSolid* solid)
{
    // This also returns early when the item is given the solid it already has.
    if (solid && solid->Item) return;
    // Must come before the assignment, which may drop the last reference to the former solid.
    if (Solid) Solid->Item = nullptr;
    Solid = solid;
    if (Solid) Solid->Item = this;
    UpdateRenderPassLists();
}

void CHmsItem::CreateDefaultSolid()
{
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->OnCreate();
    SetSolid(solid.Get());
}

// Finds each tree's level by climbing from it to the root, which is level 0. Trees at other levels
// lose the flag, so with a depth of 1 just the root's direct children are pickable.
void CHmsItem::SetSolidPickableDepth(u32 depth)
{
    CPlugTree* const root = GetTree();
    if (!root) return;
    for (CPlugTree* tree : root->GetHierarchy()) {
        u32 level = 0;
        for (const CPlugTree* above = tree; above != root; above = above->GetParent()) ++level;
        tree->Flags.IsPickable = level == depth;
    }
}

void CHmsItem::SetVisionStatic(bool isVisionStatic)
{
    if (isVisionStatic == Flags.IsVisionStatic) return;
    // Turning this off also clears an IsStatic that was set on its own. On a background item the
    // change does not last, because UpdateCategory clears both flags again.
    Flags.IsVisionStatic = Flags.IsStatic = isVisionStatic;
    UpdateCategory();
}

void CHmsItem::SetIsBackground(bool isBackground)
{
    // Turning this on loses the shadow count for good: turning it off later does not bring the
    // count back.
    Flags.IsBackground = isBackground;
    UpdateCategory();
}

void CHmsItem::SetShadowTexCast(u32 count, bool canSelfShadow)
{
    // The field has 8 bits. Without the limit, 1000 would be stored as 232, and 256 as no shadow
    // at all.
    Flags.CountShadowTexCasted = std::min(count, 255u);
    Flags.CanSelfShadow = canSelfShadow;
    EnsureCastShadowGroup();
    UpdateCategory();
}

void CHmsItem::SetCastShadowGroups(u32 mask)
{
    // Bits above the 12 groups are ignored. An empty mask does not stop the item from casting:
    // while its shadow count is not 0, group 0 comes back on.
    Groups = std::bit_cast<SGroups>((std::bit_cast<u32>(Groups) & ~kCastGroups) | (mask & kCastGroups));
    EnsureCastShadowGroup();
}

void CHmsItem::SetRecvShadowGroups(u32 mask)
{
    Groups = std::bit_cast<SGroups>((std::bit_cast<u32>(Groups) & ~kRecvGroups) | mask << 20);
}

void CHmsItem::EnsureCastShadowGroup()
{
    if (Flags.CountShadowTexCasted != 0 && !(std::bit_cast<u32>(Groups) & kCastGroups)) Groups.CastShadowGrp0 = true;
}

void CHmsItem::SetIsVisible(bool isVisible)
{
    Groups.IsVisible = isVisible;
    for (CHmsCorpus* corpus : GetCorpora()) corpus->Zone->OnCorpusVisibilityChanged(*corpus);
}

void CHmsItem::SetVIdFlags(u16 flags)
{
    if (std::exchange(VIdFlags, flags) != flags) UpdateRenderPassLists();
}

void CHmsItem::AddPortal(CMwNodRef<CHmsPortal> portal)
{
    Portals.push_back(std::move(portal));
    UpdateRenderPassLists();
}

void CHmsItem::SetChildZone(CHmsZone* zone)
{
    ChildZone = zone;
    UpdateRenderPassLists();
}

// It is not told which bit changed, so it renews all that such bits can affect. The category is
// left out, because the bits that decide it have setters of their own.
void CHmsItem::OnBitFieldSet()
{
    EnsureCastShadowGroup();
    UpdateRenderPassLists();
}

EHmsCategory CHmsItem::GetCategory()
{
    const bool castsShadows = Flags.CountShadowTexCasted != 0;
    // IsStatic alone does not make the category static; only IsVisionStatic counts here.
    if (!Flags.IsBackground)
        return Flags.IsVisionStatic ? castsShadows ? kStaticCaster : kStatic : castsShadows ? kDynamicCaster : kDynamic;
    Flags.CountShadowTexCasted = 0;
    Flags.CanSelfShadow = true;
    if (Flags.IsVisionStatic) Flags.IsVisionStatic = Flags.IsStatic = false;
    return kBackground;
}

void CHmsItem::UpdateCategory()
{
    // GetCategory also corrects the flags of a background item. This first call does so for items that are in no zone.
    // The loop calls GetCategory again for each zone, because the vertex packer of the zone before may have made the
    // item dynamic.
    GetCategory();
    for (CHmsCorpus* corpus : GetCorpora()) corpus->Zone->ChangeCorpusCategory(*corpus, GetCategory());
}

void CHmsItem::UpdateRenderPassLists()
{
    for (CHmsCorpus* corpus : GetCorpora()) corpus->Zone->UpdateRenderPassLists(*corpus);
}

void CHmsItem::SetCallback(u32 index, CCallback* callback)
{
    if (index >= std::size(m_Callbacks) || (callback && callback->GetIndex() != index)) return;
    // The new callback is in place before the former one is released. Setting the same callback
    // again must not release it.
    CCallback* const former = std::exchange(m_Callbacks[index], callback);
    if (former && former != callback) former->Release();
}

// Keeps the first slot filled as long as there is any corpus, which GetCorpora relies on when it
// counts the slots. The corpus must be one of the item's own, since the second slot is cleared in
// either case.
void CHmsItem::RemoveCorpus(CHmsCorpus& corpus)
{
    if (m_Corpora[0] == &corpus) m_Corpora[0] = m_Corpora[1];
    m_Corpora[1] = nullptr;
}

CHmsCorpus* CHmsItem::FindCorpus(const CHmsZone* zone) const
{
    for (CHmsCorpus* corpus : GetCorpora())
        if (!zone || corpus->Zone == zone) return corpus;
    return nullptr;
}

const GmIso4* CHmsItem::GetLocation(const CHmsZone* zone) const
{
    const CHmsCorpus* corpus = FindCorpus(zone);
    return corpus ? &corpus->Location : nullptr;
}

const GmVec3* CHmsItem::GetVelocity(const CHmsZone* zone) const
{
    const CHmsCorpus* corpus = FindCorpus(zone);
    return corpus ? &corpus->Vel : nullptr;
}

void CHmsItem::SetLocation(const GmIso4& location, const CHmsZone* zone)
{
    CHmsCorpus* const moved = FindCorpus(zone);
    if (!moved) return;
    // The comparison picks the other slot: index 1 if the moved corpus is the first, otherwise 0.
    if (CHmsCorpus* other = m_Corpora[moved == m_Corpora[0]]) {
        // Needs the old location, so it must come before the assignment below. Without rotation, a
        // move from x = 2 to x = 5 takes a corpus at x = 12 in the other zone to x = 15.
        GmIso4 step = GmIso4(location).MultLeftInverse(moved->Location);
        step.Orthonormalize(); // otherwise the rounding errors of all steps would add up
        other->Location.MultRight(step);
    }
    moved->Location = location;
    if (LocationMirror) LocationMirror->fill(location);
}

void CHmsItem::ApplyLocalTransform(const GmIso4& transform)
{
    for (CHmsCorpus* corpus : GetCorpora()) corpus->Location.MultRight(transform);
}
