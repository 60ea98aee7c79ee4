/*
 * Registers nine kinds of block models with the class system, gives their own data a file format,
 * and holds the table from which GetKindInfo finds the slots of a model's variants. Chunks marked
 * read-only convert older layouts into the present fields, and the saved ones write only those
 * fields. Clips and pylons need a second step in OnArchiveRead, once the chunks are in: clips then
 * update variants that were loaded too early, and pylons move their pieces into the present slots.
 * The rest decides which clips fit together, from their names, types and directions.
 */
#include "game/map/blocks/block_info_kinds.h"

#include "core/chunk_rows.h"
#include "system/archive_nod.h"

#include <algorithm>

// clang-format off
#define PLAIN_KIND(name, id) MW_CLASS_TABLE(name) = { .ClassId = id, .Factory = MwNew<name> }
PLAIN_KIND(CGameCtnBlockInfoFlat, 0x0304F000);
PLAIN_KIND(CGameCtnBlockInfoClassic, 0x03051000);
PLAIN_KIND(CGameCtnBlockInfoSlope, 0x03054000);
PLAIN_KIND(CGameCtnBlockInfoRectAsym, 0x03056000);
PLAIN_KIND(CGameCtnBlockInfoTransition, 0x0314C000);

// Writing sets the flag on the model itself before storing it, so a saved file holds true. False
// remains only for a model whose file lacks this chunk or stores false, until it is written.
MW_CLASS_TABLE(CGameCtnBlockInfoFrontier) = {
    .ClassId = 0x03050000,
    .Factory = MwNew<CGameCtnBlockInfoFrontier>,
    .Chunks = {
        {0x000, kSaved, RUNS(
            if (archive.IsWriting) it.HasHeightUnits = true;
            DoFields(archive, it.HasHeightUnits))},
    },
};

MW_CLASS_TABLE(CGameCtnBlockInfoRoad) = {
    .ClassId = 0x03052000,
    .Factory = MwNew<CGameCtnBlockInfoRoad>,
    .Members = {
        NODE(Slope, CGameCtnBlockInfoSlope),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.Slope)},
    },
};

// Chunk 3 holds a bool, which can only tell side clips from classic ones; top and bottom clips
// need chunk 5. In chunk 7 the four numbers follow only if the flag before them is true, so
// reading and writing must both handle the flag first.
MW_CLASS_TABLE(CGameCtnBlockInfoClip) = {
    .ClassId = 0x03053000,
    .Factory = MwNew<CGameCtnBlockInfoClip>,
    .Members = {
        FIELD(HasPassingPoint),
        FIELD(PassingPointPosX),
        FIELD(PassingPointPosY),
        FIELD(PassingPointRoll),
        FIELD(PassingPointPitch),
        FIELD(ASymmetricalClipId),
        FIELD(ClipType),
        FIELD(IsFullFreeClip),
        FIELD(IsExclusiveFreeClip),
        FIELD(CanBeDeletedByFullFreeClip),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldPartner(archive))},
        {0x001, kReadOnly, RUNS(it.ReadOldPartner(archive))},
        {0x002, kSaved, STORES(it.ASymmetricalClipId)},
        {0x003, kReadOnly, RUNS(
            it.ClipType = ReadField<bool>(archive) ? EClipType::FreeClipSide : EClipType::ClassicClip)},
        {0x004, kSaved, STORES(it.IsFullFreeClip, it.IsExclusiveFreeClip)},
        {0x005, kSaved, STORES(it.ClipType)},
        {0x006, kSaved, VERSIONED(0, DoFields(archive, it.CanBeDeletedByFullFreeClip))},
        {0x007, kSaved, VERSIONED(0, {
            DoFields(archive, it.HasPassingPoint);
            if (it.HasPassingPoint)
                DoFields(archive, it.PassingPointPosX, it.PassingPointPosY, it.PassingPointRoll, it.PassingPointPitch);
        })},
    },
};

// Chunk 1 packs two settings into one number: 1 gives four pylons at the road exterior, any other
// value eight at the road core. Chunk 2 stores the two separately.
MW_CLASS_TABLE(CGameCtnBlockInfoPylon) = {
    .ClassId = 0x03055000,
    .Factory = MwNew<CGameCtnBlockInfoPylon>,
    .Members = {
        FIELD(PylonOffset),
        FIELD(PylonAmount),
        FIELD(PylonPlacement),
        FIELD(BlockHeightOffset),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(OldNods<3>())},
        {0x001, kReadOnly, RUNS(
            u32 mode = 0;
            DoFields(archive, it.PylonOffset, mode, it.BlockHeightOffset);
            it.PylonAmount = mode == 1 ? EPylonAmount::Four : EPylonAmount::Eight;
            it.PylonPlacement = mode == 1 ? EPylonPlacement::RoadExterior : EPylonPlacement::RoadCore)},
        {0x002, kSaved, STORES(it.PylonOffset, it.PylonAmount, it.PylonPlacement, it.BlockHeightOffset)},
        {0x003, kReadOnly, STORES(OldNod())},
    },
};

// The position of a name is the number of its slot, so the order must stay.
// CGameCtnBlockInfoRectAsym computes with it: side slot 4 (West) turned by 1 gives (4 + 1 - 1) % 4
// + 1 = 1 (North). An empty list means that the kind has no slots there. The first row is also the
// fallback of GetKindInfo.
static const SBlockKindInfo s_Kinds[] = {
    { ClassIdOf<CGameCtnBlockInfoClassic>, EBlockKind::Classic, { "MobilsGround" }, { "MobilsAir" } },
    { ClassIdOf<CGameCtnBlockInfoFlat>, EBlockKind::Flat, { "MobilsGround" }, {} },
    { ClassIdOf<CGameCtnBlockInfoFrontier>, EBlockKind::Frontier,
      { "MobilsBase1", "MobilsBase3", "MobilsBase5", "MobilsBase7", "MobilsBase15", "MobilsDeadend", "MobilsDeadend4",
        "MobilsDeadend8", "MobilsDeadend12", "MobilsCorner", "MobilsCorner8", "MobilsStraight", "MobilsTshaped",
        "MobilsCross" },
      {} },
    { ClassIdOf<CGameCtnBlockInfoTransition>, EBlockKind::Transition,
      { "Deadend-0012", "Deadend-0021", "Deadend-1102", "Deadend-1120", "Deadend-2201", "Deadend-2210", "Base5-0102",
        "Base5-1210", "Base5-2021", "Overlap-Center", "Overlap-Left", "Overlap-Right" },
      {} },
    { ClassIdOf<CGameCtnBlockInfoRoad>, EBlockKind::Road,
      { "MobilsGroundBase", "MobilsGroundDeadend", "MobilsGroundCorner", "MobilsGroundStraight", "MobilsGroundTshaped",
        "MobilsGroundCross" },
      { "MobilsAirBase", "MobilsAirDeadend", "MobilsAirCorner", "MobilsAirStraight", "MobilsAirTshaped",
        "MobilsAirCross" } },
    { ClassIdOf<CGameCtnBlockInfoClip>, EBlockKind::Clip, { "MobilsGround" }, { "MobilsAir" } },
    { ClassIdOf<CGameCtnBlockInfoPylon>, EBlockKind::Pylon,
      { "MobilsBottom", "MobilsTopGround" },
      { "MobilsMiddle1", "MobilsMiddle2", "MobilsMiddle4", "MobilsMiddle8", "MobilsMiddle16", "MobilsMiddle32",
        "MobilsTopAir" } },
    { ClassIdOf<CGameCtnBlockInfoRectAsym>, EBlockKind::RectAsym,
      { "MobilsGroundCross", "MobilsGroundTShapedN", "MobilsGroundTShapedE", "MobilsGroundTShapedS",
        "MobilsGroundTShapedW", "MobilsGroundCornerNW", "MobilsGroundCornerNE", "MobilsGroundCornerSE",
        "MobilsGroundCornerSW" },
      { "MobilsAirCross", "MobilsAirTShapedN", "MobilsAirTShapedE", "MobilsAirTShapedS", "MobilsAirTShapedW",
        "MobilsAirCornerNW", "MobilsAirCornerNE", "MobilsAirCornerSE", "MobilsAirCornerSW" } },
    { ClassIdOf<CGameCtnBlockInfoSlope>, EBlockKind::Slope,
      { "MobilsGroundBase", "MobilsGroundStart" },
      { "MobilsAirBase", "MobilsAirStart", "MobilsAirStraight", "MobilsAirEnd" }, 2 },
};
// clang-format on

const SBlockKindInfo& CGameCtnBlockInfo::GetKindInfo() const
{
    // Looks for the exact class first, because that is faster, and maps ask for the kind all the time.
    auto found = std::ranges::find(s_Kinds, GetClassId(), &SBlockKindInfo::ClassId);
    // A class derived from one of the kinds has no row of its own and takes the first row whose
    // class it inherits from.
    if (found == std::end(s_Kinds))
        found = std::ranges::find_if(s_Kinds, [&](const auto& kind) { return IsKindOf(kind.ClassId); });
    return found == std::end(s_Kinds) ? s_Kinds[0] : *found;
}

CGameCtnBlockInfoFrontier::CGameCtnBlockInfoFrontier()
{
    IsInternal = true;
    CatalogPosition = 0xFFFFFFFF;
}

CGameCtnBlockInfoClip::CGameCtnBlockInfoClip()
{
    IsInternal = true;
    CatalogPosition = 0xFFFFFFFF;
}

void CGameCtnBlockInfoClip::ReadOldPartner(CClassicArchive& archive)
{
    const auto partner = ReadField<CMwNodRef<CGameCtnCollector>>(archive);
    // Only the name is kept, not a reference to the partner. Without a partner the id stays as it
    // was.
    if (partner) ASymmetricalClipId = partner->Ident.Id;
}

void CGameCtnBlockInfoClip::Archive(CClassicArchive& archive)
{
    // Must come before the base class reads, because variants loaded during that call may ask
    // IsBeingRead. Writing leaves the state alone.
    if (!archive.IsWriting) m_Reading = EReading::Now;
    CGameCtnBlockInfo::Archive(archive);
}

// Returns whether the clip is being loaded. Loading begins with the files that the clip refers to, before the clip's
// own data is read.
bool CGameCtnBlockInfoClip::IsBeingRead() const
{
    // The list of loading files matters only before the clip's own data is reached. After Done the
    // answer is false even if the file is still listed, since the waiting variants have then been
    // taken care of.
    const auto isThis = [this](const CSystemFid* file) { return file->Nod == this; };
    return m_Reading == EReading::Now ||
           (m_Reading == EReading::NotYet && std::ranges::any_of(CSystemArchiveNod::GetLoadingFiles(), isThis));
}

void CGameCtnBlockInfoClip::OnArchiveRead()
{
    // Set first, so that IsBeingRead is already false for whatever the calls below run.
    m_Reading = EReading::Done;
    CGameCtnBlockInfo::OnArchiveRead();
    // The exchange empties the member before the loop, so a variant added during an update cannot
    // disturb the iteration.
    for (const auto& variant : std::exchange(m_VariantsToUpdate, {}))
        if (variant) variant->UpdateDerived(variant->Kind);
    // Overwrites what was read for these two fields, in the variants on the ground and in the air
    // alike.
    for (const CGameCtnBlockInfoVariant* variant : GetVariants())
        for (const auto& unit : variant->BlockUnitInfos) {
            unit->AcceptPylons = 255;
            unit->PlacePylons = 0;
        }
}

bool CGameCtnBlockInfoClip::HasSameIdentity(const CGameCtnBlockInfoClip& other) const
{
    return Ident.Id == other.Ident.Id && Ident.Collection == other.Ident.Collection;
}

bool CGameCtnBlockInfoClip::ConnectsTo(const CGameCtnBlockInfoClip& other) const
{
    // The test is one-sided. If A names B as its partner and B names none, A connects to B, but B
    // does not connect to A. A also no longer connects to clips of its own name.
    return ASymmetricalClipId.IsAssigned() ? ASymmetricalClipId == other.Ident.Id : HasSameIdentity(other);
}

bool CGameCtnBlockInfoClip::IsCompatibleClip(const CGameCtnBlockInfoClip* other) const
{
    if (!other) return false;
    const auto isOpen = [](const CGameCtnBlockInfoClip& clip) {
        return clip.IsFreeClip() && !clip.IsExclusiveFreeClip;
    };
    // Two free clips fit whatever their names, unless one is exclusive; then, as for classic
    // clips, the name decides.
    return (isOpen(*this) && isOpen(*other)) || ConnectsTo(*other);
}

bool CGameCtnBlockInfoClip::IsCompatibleFreeClip(const CGameCtnBlockInfoClip& replacingClip, u32 dirThis,
                                                 u32 dirReplacing) const
{
    using enum EClipType;
    if (!IsFreeClip() || !replacingClip.IsFreeClip()) return false;
    // Comes before the tests of direction and name, because neither matters in this case.
    if (replacingClip.IsFullFreeClip && CanBeDeletedByFullFreeClip) return true;
    // Sides must look at each other, such as North at South. A top clip needs a bottom clip turned
    // the same way, and the reverse.
    const bool isFacing = ClipType == FreeClipSide
                              ? dirThis == OppositeSide(dirReplacing)
                              : dirThis == dirReplacing &&
                                    replacingClip.ClipType == (ClipType == FreeClipTop ? FreeClipBottom : FreeClipTop);
    // Unlike in IsCompatibleClip, being free is not enough here: the names must fit too.
    return isFacing && ConnectsTo(replacingClip);
}

// Old pylons held all their pieces in the ground variant: 15 unused slots, the bottom, the pieces for the air, and the
// top.
void CGameCtnBlockInfoPylon::OnArchiveRead()
{
    auto& ground = VariantBaseGround->MobilSlots;
    // The size of 24 marks the old layout; other sizes pass unchanged. Slots 16 to 22 become the
    // seven air slots, then 15 and 23 become ground slots 0 and 1. The air pieces must be copied
    // first, since the second assignment drops them from the ground variant.
    if (ground.size() == 24) {
        VariantBaseAir->MobilSlots.assign(ground.begin() + 16, ground.begin() + 23);
        ground = { ground[15], ground[23] };
    }
    CGameCtnBlockInfo::OnArchiveRead();
}
