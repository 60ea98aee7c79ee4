/*
 * Reads and writes the items of a map, works out where they stand and links them into groups. A
 * position starts from the block's place, gains the offset in the block once the item is placed,
 * and is then shifted by the chosen pivot; the spawn and cube center places build on that result.
 * Links are plain pointers held on both sides, so Link, Unlink and the destructor must keep both
 * lists in step.
 */
#include "game/map/blocks/anchored_object.h"

#include "core/chunk_rows.h"
#include "core/text/format.h"
#include "game/map/attributes.h"
#include "game/map/blocks/item_yaw.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/cells.h"
#include "game/map/object_info.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameCtnAnchoredObject) = {
    .ClassId = 0x03101000,
    .Factory = MwNew<CGameCtnAnchoredObject>,
    .Members = {
        FIELD(BlockUnitCoord),
        FIELD(AnchorTreeId),
        FIELD(RelativeOrAbsolutePosition),
        FIELD(Yaw),
        FIELD(Pitch),
        FIELD(Roll),
        NODE(ObjectInfo, CGameCtnObjectInfo, .Access = kRead),
        FIELD(IsLocationInitialised),
        FIELD(BlockLocation),
        FIELD(LocationInBlock),
        NODE(WaypointSpecialProperty, CGameWaypointSpecialProperty),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            DoFields(archive, it.Identifier);
            it.Yaw = DirectionToAngle(ReadField<u8>(archive));
            const auto cell = ReadField<std::array<u8, 4>>(archive); // the fourth byte is not used
            it.BlockUnitCoord = { cell[0], cell[1], cell[2] })},
        {0x001, kReadOnly, STORES(it.AnchorTreeId)},
        {0x002, kSaved, RUNS(it.ArchiveItem(archive))},
    },
};

MW_CLASS_TABLE(CGameCtnAnchorPoint) = {
    .ClassId = 0x0310C000,
    .Factory = MwNew<CGameCtnAnchorPoint>,
    .Members = {
        FIELD(TreeId),
        FIELD(LocationInBlock),
        NODE(Block, CGameCtnBlock),
    },
};
// clang-format on

CGameCtnAnchoredObject::~CGameCtnAnchoredObject()
{
    for (CGameCtnAnchoredObject* linked : m_LinkedObjects) {
        // The search begins at the end, because maps drop their last items first.
        auto& others = linked->m_LinkedObjects;
        // base() points one past the entry found, hence the -1. The search has to succeed, which
        // holds as long as each link stands in both lists.
        others.erase(std::find(others.rbegin(), others.rend(), this).base() - 1);
    }
}

void CGameCtnAnchoredObject::ArchiveItem(CClassicArchive& archive)
{
    u32 version = 3;
    if (!CheckChunkVersion(archive, &version)) return;
    DoFields(archive, Identifier);
    // Older versions store a direction in place of the three angles, so Pitch and Roll keep their
    // values.
    if (version >= 2)
        DoFields(archive, Yaw, Pitch, Roll);
    else
        Yaw = ReadOldItemYaw(archive, version >= 1);
    ArchiveCell(archive);
    DoFields(archive, AnchorTreeId, RelativeOrAbsolutePosition, WaypointSpecialProperty);
    if (version >= 3) DoFields(archive, PivotIndex);
}

// Stores the cell in three bytes, where 255 in all three stands for no cell. A cell that does not fit makes the save
// fail.
void CGameCtnAnchoredObject::ArchiveCell(CClassicArchive& archive)
{
    constexpr std::array<u8, 3> kStoredNone{ 255, 255, 255 };
    const auto [x, y, z] = BlockUnitCoord;
    // The casts cut kNoCell down to 255, 255, 255, which is the same as kStoredNone.
    std::array<u8, 3> stored{ u8(x), u8(y), u8(z) };
    if (archive.IsWriting && BlockUnitCoord != kNoCell && std::max({ x, y, z }) > 255) archive.HasWriteFailed = true;
    DoFields(archive, stored);
    if (!archive.IsWriting)
        BlockUnitCoord = stored == kStoredNone ? kNoCell : GmNat3{ stored[0], stored[1], stored[2] };
}

GmVec3 CGameCtnAnchoredObject::GetPosition() const
{
    return IsLocationInitialised ? BlockLocation.Transl + GetOffsetInBlock() : BlockLocation.Transl;
}

GmIso4 CGameCtnAnchoredObject::GetLocationWithoutPivot() const
{
    GmIso4 location;
    location.SetFromQuat(GmQuat().SetFromEuler(Yaw, Pitch, Roll));
    location.Transl = GetPosition();
    return location;
}

static GmIso4 GetPivot(const CGameCtnObjectInfo* info, u32 index)
{
    return info ? info->GetPivotLocation(index) : GmIso4();
}

GmIso4 CGameCtnAnchoredObject::GetLocation() const
{
    // The pivot applies first, along the item's own axes. Without rotation, an item at x 36 whose
    // pivot lies at x 1 ends at x 35.
    return GmIso4().SetMult(GetPivot(ObjectInfo.Get(), PivotIndex), GetLocationWithoutPivot());
}

GmIso4 CGameCtnAnchoredObject::GetLocationAtPivot(u32 pivot) const
{
    // The inverse leads from the item's origin out to the pivot, opposite to the step in
    // GetLocation.
    return GmIso4().SetMult(GetPivot(ObjectInfo.Get(), pivot).Invert(), GetLocation());
}

GmIso4 CGameCtnAnchoredObject::GetCubeCenterLocation() const
{
    GmIso4 location = GetLocation();
    // The center is given along the item's axes, so it is turned with the item before it is added.
    if (ObjectInfo) location.Transl += GmVec3(ObjectInfo->CubeCenter).MultMat3(location);
    return location;
}

static const CGameAttributesStartPoint* GetStartPoint(const CGameCtnObjectInfo* info)
{
    const auto classId = ClassIdOf<CGameAttributesStartPoint>;
    return info ? static_cast<const CGameAttributesStartPoint*>(info->GetBaseAttributesOfClass(classId)) : nullptr;
}

bool CGameCtnAnchoredObject::HasStartPoint() const { return GetStartPoint(ObjectInfo.Get()); }

GmIso4 CGameCtnAnchoredObject::GetSpawnLocation() const
{
    const CGameAttributesStartPoint* const start = GetStartPoint(ObjectInfo.Get());
    return GmIso4().SetMult(start ? start->SpawnLoc : GmIso4(), GetLocation());
}

void CGameCtnAnchoredObject::Link(CGameCtnAnchoredObject& a, CGameCtnAnchoredObject& b)
{
    // A link stands in both lists, so a search of the shorter one is enough.
    const bool areLinked = a.m_LinkedObjects.size() < b.m_LinkedObjects.size()
                               ? std::ranges::count(a.m_LinkedObjects, &b)
                               : std::ranges::count(b.m_LinkedObjects, &a);
    // An item linked to itself would make the destructor erase from the list that it walks over.
    if (&a == &b || areLinked) return;
    a.m_LinkedObjects.push_back(&b);
    b.m_LinkedObjects.push_back(&a);
}

void CGameCtnAnchoredObject::Unlink(CGameCtnAnchoredObject& a, CGameCtnAnchoredObject& b)
{
    std::erase(a.m_LinkedObjects, &b);
    std::erase(b.m_LinkedObjects, &a);
}

void CGameCtnAnchoredObject::SetGroupIndex(s32 index)
{
    GroupIndex = index;
    // Spreading kNoGroup would not end: items that receive it would still count as having no group
    // and be reached again.
    if (index == kNoGroup) return;
    for (std::vector<CGameCtnAnchoredObject*> reached{ this }; !reached.empty();) {
        const CGameCtnAnchoredObject& item = *reached.back();
        reached.pop_back();
        for (CGameCtnAnchoredObject* linked : item.m_LinkedObjects) {
            if (linked->GroupIndex != kNoGroup) continue;
            // The index is set before the item is queued, so circles of links end and no item is
            // queued twice. A list in place of recursion keeps long chains off the call stack.
            linked->GroupIndex = index;
            reached.push_back(linked);
        }
    }
}

std::optional<CGameCtnAnchoredObject::SAnchor> CGameCtnAnchoredObject::ParseAnchorTreeId(CMwId id)
{
    constexpr std::string_view kPrefix = "Anchor_";
    if (!id.GetName()) return {};
    const CFastString text = id.GetText();
    if (!text.starts_with(kPrefix)) return {};
    // In "Anchor_Pole_2/Top_1" the slash is at 13, so 13 - 7 = 6 characters remain: "Pole_2".
    // Without a slash the count stays huge, and substr takes all the rest.
    const CFastString rest = text.substr(kPrefix.size(), text.find('/') - kPrefix.size());
    const size_t end = rest.find('_');
    SAnchor anchor{ CMwId(rest.substr(0, end)) };
    // Without a second underscore the number stays 0, as for "Anchor_Pole".
    if (end != rest.npos) ParseNatural(rest.substr(end + 1), &anchor.Index);
    return anchor;
}
