/*
 * Keeps one block of a map: its model, cell, direction, packed flags, skin and the mobils that
 * show it. The constructor or the readers set the flags, GetVariant uses them to find the variant
 * in the model, and questions about size, role, spawn place or decals go through that variant.
 * Without a model there is no variant, and the methods fall back to the block's name, a single
 * cell or null. BuildMobils needs the model and flags first, because it creates the mobils from
 * them and then applies the skin.
 */
#include "game/map/blocks/block.h"

#include "control/lookup.h"
#include "core/bits.h"
#include "core/chunk_rows.h"
#include "core/gm/gm_random.h"
#include "core/members/member_path.h"
#include "core/members/member_tags.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "scene/objects/link.h"
#include "scene/objects/mobil.h"
#include "system/packs/pack_manager.h"
#include "system/paths.h"

#include <algorithm>
#include <bit>

// clang-format off
MW_CLASS_TABLE(CGameCtnBlock) = {
    .ClassId = 0x03057000,
    .Factory = MwNew<CGameCtnBlock>,
    .Members = {
        FIELD_AS(DescId, Identifier.Id, .Access = kRead),
        VALUE(EGameCollection, CollectionId, .Access = kRead, GET(GetCollection)),
        FIELD_AS(DescAuthor, Identifier.Author, .Access = kRead),
        FIELD_AS(CoordX, Coord.x),
        FIELD_AS(CoordY, Coord.y),
        FIELD_AS(CoordZ, Coord.z),
        FIELD(Dir),
        VALUE(u32, MobilIndex, .Access = kRead, GET(GetMobilIndex)),
        NODE(Mobil, CSceneMobil, .Access = kRead),
        FIELD_AS(BlockUnitsE, BlockUnits, .Access = kReadWrite | kRefusesNull, .ElementName = "BlockUnitE"),
        NODE(Skin, CGameCtnBlockSkin, .Access = kRead),
        ACTION(ApplySkin),
        BITS(Editable, Flags),
        NODE(BlockInfo, CGameCtnBlockInfo, .Access = kRead),
        NODE(CharPhySpecialProperty, CPlugCharPhySpecialProperty),
        NODE(WaypointSpecialProperty, CGameWaypointSpecialProperty),
        VALUE(u32, BlockScriptId, .Access = kRead, .Tags = kForScripts, GET(GetBlockScriptId)),
        VALUE(bool, CanHaveAnchor, .Access = kRead, .Tags = kForScripts, GET(CanHaveAnchor)),
        ACTION(UseDefaultAnchor, .Tags = kForScripts),
        ROW(UseCustomAnchor, EMwParam::Proc, .Access = kWrite, .Tags = kForScripts,
            .Call = CallOf<&Self::UseCustomAnchor>(&Self::UseCustomAnchor)),
        FIELD(Coord, .Access = kRead, .Tags = kForScripts),
        FIELD_AS(Direction, Dir, .Access = kRead, .Tags = kForScripts),
        FIELD(BlockUnits, .Access = kRead, .Tags = kForScripts, .ElementName = "BlockUnit"),
        FIELD_AS(BlockModel, BlockInfo, .Access = kRead, .Tags = kForScripts),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            DoFields(archive, it.Identifier.Id);
            it.ReadOldPlace<u32>(archive);
            it.Flags.MobilIndex = ReadField<u32>(archive) & 63;
            it.Flags.IsGround = ReadField<bool>(archive);
            it.Flags.Editable = ReadField<bool>(archive);
            it.Flags.IsPillar = ReadField<bool>(archive);
            DoFields(archive, u32()))},
        {0x001, kReadOnly, RUNS(
            DoFields(archive, it.Identifier);
            it.ReadOldPlace<u32>(archive);
            it.SetOldFlags(ReadField<u32>(archive)))},
        {0x002, kReadOnly, RUNS(
            DoFields(archive, it.Identifier);
            it.ReadOldPlace<u8>(archive);
            const u32 flags = ReadField<u32>(archive);
            it.SetOldFlags(flags);
            it.Skin = {};
            if (flags >> 27 & 1) DoFields(archive, it.Skin))},
    },
};

MW_CLASS_TABLE(CGameCtnBlockUnit) = {
    .ClassId = 0x03058000,
    .Factory = MwNew<CGameCtnBlockUnit>,
    .MemberTags = kReadOnlyForScripts,
    .Members = {
        FIELD(PlacePylons),
        FIELD(AcceptPylons),
        FIELD(Offset),
        NODE(BlockUnitModel, CGameCtnBlockUnitInfo),
        NODE(Block, CGameCtnBlock, .Access = kRead),
    },
};
// clang-format on

CGameCtnBlock::CGameCtnBlock(CGameCtnBlockInfo& model, const SPlace& place, CGameCtnBlockSkin* skin)
    : Skin(skin), Coord(place.Coord), Dir(ECardinalDir(place.Dir))
{
    // Dir must be set before this call, which reduces it to the range of the model's kind.
    // GetVariant below needs the model in turn.
    SetBlockModel(&model);
    // A mobil number that is too large wraps, so 64 becomes 0, while a variant number of the mobil
    // stops at 63.
    Flags.MobilIndex = place.MobilIndex & 63;
    Flags.MobilVariantIndex = std::min(place.MobilVariantIndex, 63u);
    Flags.IsGround = place.IsGround;
    Flags.Editable = place.Editable;
    Flags.IsPillar = model.IsPillar;
    Flags.VariantIndex = place.VariantIndex == kNone ? 0 : place.VariantIndex & 63;
    // GetVariant reads IsGround and VariantIndex, so both have to be set by now.
    const CGameCtnBlockInfoVariant* const variant = GetVariant();
    Flags.HasReplacementUnits = variant && variant->FindFirstReplacementUnit();
}

CGameCtnBlock::~CGameCtnBlock()
{
    // A unit that is still held elsewhere must not point to a dead block. One that belongs to
    // another block by now is left alone.
    for (const auto& unit : BlockUnits)
        if (unit->Block == this) unit->Block = nullptr;
}

void CGameCtnBlock::CopySkinAndPropertiesFrom(const CGameCtnBlock& former)
{
    // The skin and the two properties are shared with the former block, not copied, so a change
    // inside one of them shows in both blocks.
    Skin = former.Skin;
    CharPhySpecialProperty = former.CharPhySpecialProperty;
    WaypointSpecialProperty = former.WaypointSpecialProperty;
    IdentifierLists = former.IdentifierLists;
}

CMwId* CGameCtnBlock::GetIdPtr()
{
    // The id is worked out anew on each call, because it follows the block's cell. The pointer
    // leads to a member that the next call overwrites.
    m_ScriptId.Value = GetBlockScriptId();
    return &m_ScriptId;
}

u32 CGameCtnBlock::GetBlockScriptId() const
{
    // One byte each for x, y and z, with the terrain mark above them: cell 1, 2, 3 gives 3 * 65536
    // + 2 * 256 + 1 = 197121. The ids are distinct only while the coordinates stay below 256.
    return ((u32(IsTerrain()) * 256 + Coord.z) * 256 + Coord.y) * 256 + Coord.x;
}

template <class T> void CGameCtnBlock::ReadOldPlace(CClassicArchive& archive)
{
    // The direction comes first, then the cell. T is the width of each stored number, which
    // differs between the old chunks.
    const auto [dir, x, y, z] = ReadField<std::array<T, 4>>(archive);
    Dir = ECardinalDir(dir % 4);
    Coord = { x, y, z };
}

void CGameCtnBlock::SetOldFlags(u32 flags)
{
    // The old layout has the mobil in bits 0 to 5, its variant in bits 12 to 23 and single marks
    // from bit 24 on. So 0x01002003 means mobil 3, variant 2, on the ground.
    Flags.MobilIndex = flags & 63;
    Flags.MobilVariantIndex = std::min(flags >> 12 & 0xFFF, 63u);
    Flags.IsGround = flags >> 24 & 1;
    Flags.Editable = flags >> 25 & 1;
    Flags.IsPillar = flags >> 26 & 1;
    Flags.HasSkinOrAuthor = flags >> 27 & 1;
}

void CGameCtnBlock::SUnitCards::Archive(CClassicArchive& archive)
{
    // The first number is not kept in any field, but it has its place in the record and must stay
    // there.
    DoFields(archive, u32(), UnitIndex);
    DoList(archive, EventCards, 3 * sizeof(u32));
}

void CGameCtnBlock::ArchiveMapRecord(CClassicArchive& archive, CMwId mapCollection, CMwId defaultAuthor, u32 version)
{
    const u32 shift = version >= 6 ? 1 : 0; // files add 1 to x and z, because blocks may lie one cell outside the map
    DoFields(archive, Identifier.Id);
    Identifier.Collection = mapCollection;
    // With the shift, an x of 0xFFFFFFFF, one cell outside, wraps to 0 and fits into a byte. The
    // largest x that fits is then 254, since 255 becomes 256 and makes the save fail.
    const GmNat3 cell{ Coord.x + shift, Coord.y, Coord.z + shift };
    if (archive.IsWriting && std::max({ cell.x, cell.y, cell.z }) > 255) archive.HasWriteFailed = true;
    std::array<u8, 4> place{ u8(Dir), u8(cell.x), u8(cell.y), u8(cell.z) };
    DoFields(archive, place);
    if (!archive.IsWriting) {
        // All 8 places of a pylon are let through here, because the model may not be known yet.
        // SetBlockModel reduces the range for other kinds.
        Dir = ECardinalDir(place[0] % 8);
        Coord = { place[1] - shift, place[2], place[3] - shift };
    }

    if (archive.IsWriting) {
        // The flags tell a reader which optional parts follow, so they are derived from the
        // present content just before they are written.
        Flags.HasSkinOrAuthor = Skin || Identifier.Author != defaultAuthor;
        Flags.HasDecal = DecalTypeId.IsAssigned();
        Flags.HasIdentifierLists = !IdentifierLists.empty();
        Flags.HasCharPhySpecialProperty = bool(CharPhySpecialProperty);
        Flags.HasWaypointSpecialProperty = bool(WaypointSpecialProperty);
    }
    // Some versions of the record always hold event cards or decals, whatever the flags say.
    const auto addFormerFields = [&] {
        if (version >= 2 && version <= 4) Flags.HasIdentifierLists = true;
        if (version >= 3 && version <= 4) Flags.HasDecal = true;
    };
    // This runs before the flags are stored, so that written flags match the parts that follow,
    // and once more afterwards, because reading replaces the flags.
    addFormerFields();
    if (version >= 1)
        DoBits(archive, &Flags);
    else {
        // Version 0 stores just the low half. The upper half is 0 afterwards, when writing too, so
        // the parts below follow what a reader will see.
        u16 low = u16(std::bit_cast<u32>(Flags));
        DoFields(archive, low);
        Flags = std::bit_cast<SFlags>(u32(low));
    }
    addFormerFields();

    if (Flags.HasSkinOrAuthor)
        ArchiveAuthorAndSkin(archive);
    else {
        // A clear flag stands for no skin and the default author, so both are put back and nothing
        // of an earlier load stays.
        Skin = {};
        Identifier.Author = defaultAuthor;
    }
    if (Flags.HasCharPhySpecialProperty) DoFields(archive, CharPhySpecialProperty);
    if (Flags.HasWaypointSpecialProperty) {
        // A block whose model has no waypoint property gives up its own. The flag stays set, so
        // the field is still stored and the parts after it keep their place.
        if (BlockInfo && !BlockInfo->WaypointSpecialProperty) WaypointSpecialProperty = {};
        DoFields(archive, WaypointSpecialProperty);
    }
    // The order of these optional parts belongs to the format. Each is found only if those before
    // it were read in full.
    if (Flags.HasIdentifierLists) DoList(archive, IdentifierLists, 3 * sizeof(u32));
    if (Flags.HasDecal) DoFields(archive, DecalTypeId, DecalIntensity, DecalIndex);
    if (!archive.IsWriting) IsOldFormat = version <= 3;
}

// Old skins may name a video (.bik). The picture (.dds) of the same name is used in place of the video.
void CGameCtnBlock::ArchiveAuthorAndSkin(CClassicArchive& archive)
{
    DoFields(archive, Identifier.Author, Skin);
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    // Names are replaced only while reading, and only if there is a pack manager to look up the
    // picture.
    if (archive.IsWriting || !packs || !Skin || !Skin->PackDesc) return;
    const CFastStringInt& name = Skin->PackDesc->Name;
    // The ending is compared without regard to case: "Flag.BIK" becomes "Flag.dds". The new name
    // is complete before PackDesc changes, since `name` refers into the old description.
    if (StringIntEndsWithNoCase(name, ".bik"))
        Skin->PackDesc = &packs->GetPackDescForNameAndUrl(name.substr(0, name.size() - 4) + u".dds", {});
}

void CGameCtnBlock::SetBlockModel(CGameCtnBlockInfo* model)
{
    BlockInfo = model;
    // Without a model the Identifier stays, so the block can still be judged by its name, as
    // IsFinish and IsCheckpoint do.
    if (!model) return;
    Identifier = model->Ident;
    // The `Dir` of a pylon is one of 8 places around its cell, two on each side.
    Dir = ECardinalDir(Dir % (IsKind(EBlockKind::Pylon) ? 8 : 4));
}

CGameCtnBlockInfoVariant* CGameCtnBlock::GetVariant() const
{
    // Null has to be expected by callers: the block may have no model, or the lookup may find no
    // variant.
    return BlockInfo ? BlockInfo->GetVariant(Flags.IsGround, Flags.VariantIndex) : nullptr;
}

bool CGameCtnBlock::IsFinish() const
{
    // The model decides if there is one. The names below are a substitute for blocks whose model
    // is not known.
    if (BlockInfo) return IsWayPoint(EWayPointType::Finish) || IsStartFinish();
    if (Flags.IsPillar) return false;
    const CFastString name = Identifier.Id.GetText();
    return std::ranges::any_of(std::array{ "*finish*", "*multilap*", "*goal*" },
                               [&](const char* pattern) { return MatchWildcard(name, pattern, false); });
}

bool CGameCtnBlock::IsCheckpoint() const
{
    if (BlockInfo) return IsWayPoint(EWayPointType::Checkpoint);
    // Both spellings occur in names, and the search is sensitive to case, so each is tried.
    const CFastString name = Identifier.Id.GetText();
    return !Flags.IsPillar && (name.find("Checkpoint") != name.npos || name.find("CheckPoint") != name.npos);
}

bool CGameCtnBlock::IsGenerator() const
{
    const CGameCtnBlockInfoVariant* const variant = GetVariant();
    if (!variant) return false;
    // The variant's own role wins over that of the model. A variant with role None is no
    // generator, even if its model is one; only Inherit asks the model.
    return variant->VariantBaseType == EVariantBaseRole::Inherit
               ? BlockInfo->BaseType == EBaseRole::Generator
               : variant->VariantBaseType == EVariantBaseRole::Generator;
}

bool CGameCtnBlock::IsConductorOrGenerator() const
{
    const CGameCtnBlockInfoVariant* const variant = GetVariant();
    if (!variant) return false;
    return variant->VariantBaseType == EVariantBaseRole::Inherit ? BlockInfo->BaseType != EBaseRole::None
                                                                 : variant->VariantBaseType != EVariantBaseRole::None;
}

CMwNodRef<CPlugCharPhySpecialProperty> CGameCtnBlock::GetCharPhySpecialProperty() const
{
    return CharPhySpecialProperty || !BlockInfo ? CharPhySpecialProperty : BlockInfo->CharPhySpecialProperty;
}

CGameWaypointSpecialProperty* CGameCtnBlock::GetWaypointSpecialProperty() const
{
    // The block's own property comes first. Otherwise the result belongs to the model and is
    // shared with its other blocks, so a change to it would reach them too.
    return (WaypointSpecialProperty || !BlockInfo ? WaypointSpecialProperty : BlockInfo->WaypointSpecialProperty).Get();
}

EMwParamResult CGameCtnBlock::UseCustomAnchor()
{
    if (!CanHaveAnchor()) {
        MwMethodErrorText = "This block can not have an anchor";
        return kParamFailed;
    }
    // A second call leaves the block's own property as it is, with any values set since the first.
    if (WaypointSpecialProperty) return kParamDone;
    WaypointSpecialProperty = new CGameWaypointSpecialProperty;
    // The values start as those of the model. Its property is read without a check, so
    // CanHaveAnchor may be true only for blocks whose model has one.
    WaypointSpecialProperty->Tag = BlockInfo->WaypointSpecialProperty->Tag;
    WaypointSpecialProperty->Order = BlockInfo->WaypointSpecialProperty->Order;
    return kParamDone;
}

CGameCtnBlockUnit* CGameCtnBlock::GetUnit(u32 index) const
{
    return index < BlockUnits.size() ? BlockUnits[index].Get() : nullptr;
}

u32 CGameCtnBlock::FindUnitByOffset(const GmNat3& offset) const
{
    const auto found = std::ranges::find_if(BlockUnits, [&](const auto& unit) { return unit->Offset == offset; });
    // Of several units with the same offset, the first is returned.
    return found == BlockUnits.end() ? kNone : u32(found - BlockUnits.begin());
}

u32 CGameCtnBlock::CountFlaggedUnits() const
{
    return u32(std::ranges::count_if(
        BlockUnits, [](const auto& unit) { return unit->BlockUnitModel && unit->BlockUnitModel->UnitFlag; }));
}

u32 CGameCtnBlock::GetClipFace() const
{
    if (!IsClip()) return kNone;
    // The marks for top and bottom win over the direction. A clip at the side faces against Dir.
    return IsTopClip ? kUp : IsBottomClip ? kDown : OppositeSide(Dir % 4);
}

u32 CGameCtnBlock::GetEffectiveDir() const
{
    const CGameCtnBlockInfoVariant* const variant = GetVariant();
    const EAllowedDirs mode = variant ? variant->MultiDir : EAllowedDirs::Same;
    // The variant may turn the direction by two or three quarters: Dir 3 becomes (3 + 2) % 4 = 1
    // with OpposedOnly, and (3 + 3) % 4 = 2 with PerpendicularOnly.
    return (Dir + (mode == EAllowedDirs::OpposedOnly ? 2 : mode == EAllowedDirs::PerpendicularOnly ? 3 : 0)) % 4;
}

GmIso4 CGameCtnBlock::GetLocation(const SCellGeometry& grid) const
{
    const CGameCtnBlockInfoVariant* const variant = GetVariant();
    // Dir % 4 is needed because a pylon's Dir goes up to 7. Without a variant the block counts as
    // one cell large.
    return grid.BlockLocation(Coord, Dir % 4, variant ? variant->Size : GmNat3{ 1, 1, 1 });
}

GmIso4 CGameCtnBlock::GetSpawnLocation(const SCellGeometry& grid) const
{
    const CGameCtnBlockInfoVariant* const variant = GetVariant();
    return GmIso4().SetMult(variant ? variant->SpawnLoc : GmIso4(), GetLocation(grid));
}

SBlockBox CGameCtnBlock::GetPlacedBox() const
{
    // Signed numbers let a cell outside the map be compared: 0xFFFFFFFF becomes -1.
    const GmInt3 cell{ s32(Coord.x), s32(Coord.y), s32(Coord.z) };
    const CGameCtnBlockInfoVariant* const variant = GetVariant();
    return variant ? variant->GetPlacedBox(cell, Dir % 4) : SBlockBox{ cell, cell };
}

// Chooses one of the weights at random and returns its place, or kNone if all are 0.
static u32 DrawByWeight(const std::vector<u32>& weights)
{
    // The sum has 64 bits, so that large weights do not overflow it.
    u64 sum = 0;
    for (const u32 weight : weights) sum += weight;
    if (sum == 0) return CGameCtnBlock::kNone;
    // With weights 2, 0 and 3 a number from 0 to 4 is drawn: 0 and 1 choose place 0, the others
    // place 2, and a weight of 0 is not chosen. The limit keeps the sum within the range of s32.
    u64 drawn = u64(GmRandInt(0, s32(std::min<u64>(sum, 0x7FFFFFFF) - 1)));
    // The loop needs no end, because the drawn number is smaller than the sum of the weights.
    for (u32 i = 0;; ++i) {
        if (drawn < weights[i]) return i;
        drawn -= weights[i];
    }
}

static u32 Draw(const std::vector<u32>& weights, size_t choiceCount, std::span<const u32> tryToAvoid, auto toResult)
{
    for (u32 draws = 1;; ++draws) {
        const u32 result = toResult(DrawByWeight(weights));
        const bool isToAvoid = result != CGameCtnBlock::kNone && std::ranges::count(tryToAvoid, result);
        // An unwanted result is drawn again, up to three draws in all, so it can still come out.
        // If there are no more choices than unwanted ones, the first draw counts. kNone is not
        // treated as unwanted.
        if (!isToAvoid || choiceCount <= tryToAvoid.size() || draws == 3) return result;
    }
}

u32 CGameCtnBlock::PickMobilVariant(std::span<const u32> unwanted) const
{
    const CGameCtnBlockInfoVariant* const variant = GetVariant();
    const auto* const slot = variant ? variant->GetMobilSlot(Flags.MobilIndex) : nullptr;
    if (!slot) return 0;
    std::vector<u32> weights;
    for (const auto& entry : *slot) weights.push_back(entry->SolidFrequency);
    const u32 picked = Draw(weights, weights.size(), unwanted, [](u32 place) { return place; });
    // Weights that are all 0 give kNone, which becomes the first entry, because a mobil variant
    // must be a usable number.
    return picked == kNone ? 0 : picked;
}

CGameCtnBlockInfoMobil* CGameCtnBlock::GetMobilEntry() const
{
    const CGameCtnBlockInfoVariant* const variant = GetVariant();
    return variant ? variant->GetMobilEntry(Flags.MobilIndex, Flags.MobilVariantIndex) : nullptr;
}

u32 CGameCtnBlock::PickDecal(std::span<const u32> unwanted) const
{
    const CGameCtnBlockInfoMobil* const mobil = GetMobilEntry();
    if (!mobil || mobil->SolidDecals.empty()) return kNone;
    // Place 0 stands for no decal, so the decal sets begin at place 1. With weights 5, 1 and 4,
    // place 2 is decal set 1.
    std::vector<u32> weights{ mobil->NoDecalFrequency };
    // An empty entry gets the weight 0 instead of being left out, which keeps places and decal
    // sets in step.
    for (const auto& decals : mobil->SolidDecals) weights.push_back(decals ? decals->DecalFrequency : 0);
    // The number of choices leaves out the case of no decal, and the function turns a place back
    // into the index of a decal set.
    return Draw(weights, mobil->SolidDecals.size(), unwanted,
                [](u32 place) { return place == kNone ? kNone : place - 1; });
}

void CGameCtnBlock::SetDecal(CMwId typeId, u32 intensity, std::span<const u32> unwanted)
{
    DecalTypeId = typeId;
    DecalIntensity = intensity;
    // The choice depends on the mobil and its variant in the flags, so they must be final before a
    // decal is set.
    DecalIndex = PickDecal(unwanted);
}

s32 CGameCtnBlock::CountDecalSets(u32 entry, u32 variant, CMwId typeId, u32 intensity) const
{
    // -1 tells a block without a model apart from one that has 0 fitting decal sets.
    if (!BlockInfo) return -1;
    return BlockInfo->CountSolidDecals(Flags.IsGround, variant, Flags.MobilIndex, entry, typeId, intensity);
}

void CGameCtnBlock::BuildMobils()
{
    if (!BlockInfo) return;
    const auto create = [&](bool isGround) {
        return BlockInfo->CreateMobilInstance(isGround, Flags.VariantIndex, Flags.MobilIndex, Flags.MobilVariantIndex);
    };
    CMwNodRef<CSceneMobil> mobil = create(Flags.IsGround);
    const bool isOpenPillar = IsKind(EBlockKind::RectAsym) && BlockInfo->IsPillar && Flags.MobilIndex == 0;
    // If the model has no mobil for this ground state, the one for the other state is used. An
    // open pillar is left without one.
    if (!mobil && !isOpenPillar) mobil = create(!Flags.IsGround);
    SetMobils(mobil, BlockInfo->CreateHelperMobil(Flags.IsGround, Flags.VariantIndex, false));
    // The skin acts on the links of the new mobil, so it can be applied only after SetMobils.
    ApplySkin();
}

void CGameCtnBlock::SetMobils(const CMwNodRef<CSceneMobil>& main, const CMwNodRef<CSceneMobil>& helper,
                              const std::array<CMwNodRef<CSceneMobil>, 4>& extras)
{
    Mobil = main;
    HelperMobil = helper;
    ExtraMobils = extras;
    // The decal instance goes with the former mobils, so it is dropped whenever they are replaced,
    // also by null.
    DecalInstance.reset();
}

void CGameCtnBlock::SetMobilsVisible(bool isVisible)
{
    if (Mobil) Mobil->SetIsVisible(isVisible);
    if (HelperMobil) HelperMobil->SetIsVisible(isVisible);
    for (const auto& mobil : ExtraMobils)
        if (mobil) mobil->SetIsVisible(isVisible);
}

CSceneMobil* CGameCtnBlock::GetFirstMobil() const
{
    if (Mobil) return Mobil.Get();
    // The extra mobils may have gaps, so the first one present is taken. The helper mobil is not
    // considered.
    const auto found = std::ranges::find_if(ExtraMobils, [](const auto& mobil) { return bool(mobil); });
    return found == ExtraMobils.end() ? nullptr : found->Get();
}

void CGameCtnBlock::ApplySkin()
{
    if (!Skin || !Mobil) return;
    // Links whose object is not a control are passed over.
    for (const auto& link : Mobil->GetLinks())
        if (auto* const control = NodAs<CControlBase>(link->Object.Get())) UpdateBindingsForOwner(control, *Skin, true);
}

void CGameCtnBlock::SetIdentifierList(u32 unitIndex, std::vector<SGameCtnIdentifier> eventCards)
{
    // Each unit has at most one list: a new one replaces the old, and an unknown unit adds an
    // entry.
    const auto found = std::ranges::find(IdentifierLists, unitIndex, &SUnitCards::UnitIndex);
    if (found == IdentifierLists.end())
        IdentifierLists.push_back({ std::move(eventCards), unitIndex });
    else
        found->EventCards = std::move(eventCards);
}

const CGameCtnBlock::SUnitCards* CGameCtnBlock::FindIdentifierList(u32 unitIndex) const
{
    const auto found = std::ranges::find(IdentifierLists, unitIndex, &SUnitCards::UnitIndex);
    // The pointer leads into IdentifierLists and may become invalid when SetIdentifierList adds an
    // entry.
    return found == IdentifierLists.end() ? nullptr : &*found;
}

CGameCtnBlockUnit::CGameCtnBlockUnit(CGameCtnBlock& block, CGameCtnBlockUnitInfo& model, const GmNat3& offset)
    : Block(&block), BlockUnitModel(&model), TopClip(model.TopClip), BottomClip(model.BottomClip), Offset(offset)
{
    // The model's clips are looked up with the block's direction, so Clips is ordered by the sides
    // of the map. The block's Dir must be final by now, because a later turn does not update them.
    for (u32 side = 0; side < 4; ++side) Clips[side] = model.GetClipForDir(side, block.Dir);
    SetPlacePylons(model.PlacePylons);
    SetAcceptPylons(model.AcceptPylons);
}

CMwNodRef<CGameCtnBlockInfoClip> CGameCtnBlockUnit::GetClip(u32 side) const
{
    if (side < 4) return Clips[side];
    // Side numbers other than the four sides, up and down give an empty reference.
    return side == kUp ? TopClip : side == kDown ? BottomClip : CMwNodRef<CGameCtnBlockInfoClip>();
}

void CGameCtnBlockUnit::SetClip(u32 side, const CMwNodRef<CGameCtnBlockInfoClip>& clip)
{
    // This relies on kUp and kDown following the four sides directly. Larger numbers are ignored.
    if (side <= kDown) (side < 4 ? Clips[side] : side == kUp ? TopClip : BottomClip) = clip;
}

GmNat3 CGameCtnBlockUnit::GetAbsoluteCoord() const
{
    const GmNat3 coord = Block ? Block->Coord : GmNat3();
    // The sums may wrap, which is right for blocks outside the map: x 0xFFFFFFFF with offset 1
    // gives 0.
    return { coord.x + Offset.x, coord.y + Offset.y, coord.z + Offset.z };
}

u32 CGameCtnBlockUnit::TurnPylonMask(u32 modelMask) const
{
    // Each side has two of the eight bits, so a quarter turn moves the mask by two: 00000011
    // becomes 00001100 for Dir 1. The cast to u8 makes the bits wrap around within the byte.
    return std::rotl(u8(modelMask), Block ? int(Block->Dir % 4 * 2) : 0);
}

CGameCtnBlockInfoVariant::EGroundLevel CGameCtnBlockUnit::GetSideStatus(u32 clipSide) const
{
    const CGameCtnBlockInfoVariant* const variant = Block ? Block->GetVariant() : nullptr;
    if (!variant || !BlockUnitModel) return CGameCtnBlockInfoVariant::kUndefined;
    // The side is turned back into the model's axes: side 0 with Dir 1 becomes 3. The difference
    // may wrap below 0, but % 4 still gives the right side. Up and down do not turn.
    return variant->GetNeighbourGroundLevel(BlockUnitModel->Offset,
                                            clipSide < 4 ? (clipSide - Block->Dir) % 4 : clipSide);
}
