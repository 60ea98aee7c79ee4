/*
 * Stores transitions and works out what lies around the single pieces of a TriZone or Overlap
 * transition. InitFromModel links a piece to its model, takes over the replacement zone and fills
 * the four borders from kPieces, whose digits pick entries of the model's FrontierIds. The model
 * therefore needs its type, frontier ids and replacement zone before its pieces are set up.
 * GetPiece goes the other way, from a model to one of its pieces.
 */
#include "game/map/terrain/zone_transition.h"

#include "core/chunk_rows.h"

// A member that shows one of FrontierIds, for transitions of one type. For other types it is unassigned, and setting it
// changes nothing.
#define FRONTIER_ID(name, type, i)                                                                                     \
    VALUE(CMwId, name, .Get = GetterOf<&Self::GetFrontierId<type, i>>(&Self::GetFrontierId<type, i>),                  \
          .Set = SetterOf<&Self::SetFrontierId<type, i>>(&Self::SetFrontierId<type, i>))
// The index is the place in Borders, so the table's North, East, South and West fix the order 0 to
// 3. The genealogy can be looked at as a member but not replaced.
#define BORDER(side, i)                                                                                                \
    FIELD_AS(Border_##side, Borders[i].Border), FIELD_AS(Genealogy_##side, Borders[i].Genealogy, .Access = kRead)

using enum EZoneTransitionType;

// clang-format off
MW_CLASS_TABLE(CGameCtnZoneTransition) = {
    .ClassId = 0x0314D000,
    .Factory = MwNew<CGameCtnZoneTransition>,
    .Members = {
        NODE(BlockInfoTransition, CGameCtnBlockInfoTransition),
        FIELD(TransitionType),
        FRONTIER_ID(FrontierId_0To1, TriZone, 0),
        FRONTIER_ID(FrontierId_0To2, TriZone, 1),
        FRONTIER_ID(FrontierId_1To2, TriZone, 2),
        FRONTIER_ID(FrontierId_Base, Overlap, 0),
        FRONTIER_ID(FrontierId_Overlap, Overlap, 1),
        FRONTIER_ID(FrontierId_BaseToOverlap, Overlap, 2),
        FIELD(ReplacementZoneId),
        BORDER(North, 0),
        BORDER(East, 1),
        BORDER(South, 2),
        BORDER(West, 3),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.BlockInfoTransition)},
        {0x001, kReadOnly, RUNS(for (SBorder& border : it.Borders) DoFields(archive, border.Border, CMwId()))},
        {0x002, kReadOnly, STORES(CMwId())},
        {0x003, kReadOnly, STORES(it.ReplacementZoneId, u32(), u32())},
        {0x004, kReadOnly, RUNS(it.ArchiveBorders(archive, true))},
        {0x005, kSaved, VERSIONED(0, DoFields(archive, it.ReplacementZoneId))},
        {0x006, kSaved, VERSIONED(0, DoFields(archive, it.TransitionType))},
        {0x007, kSaved, VERSIONED(0, DoFields(archive, it.FrontierIds[0], it.FrontierIds[1], it.FrontierIds[2]))},
        {0x008, kSaved, VERSIONED(0, it.ArchiveBorders(archive, false))},
    },
};
// clang-format on

void CGameCtnZoneTransition::ArchiveBorders(CClassicArchive& archive, bool withOldId)
{
    for (SBorder& border : Borders) {
        DoFields(archive, border.Border);
        // The older layout has one more id after each border. It is read into a temporary and
        // dropped, so that the genealogy is read from the right place.
        if (withOldId) DoFields(archive, CMwId());
        // The genealogy is read into the object that the border already holds, so that reference
        // must not be null; SBorder creates one for this.
        border.Genealogy->Archive(archive);
        // Once the archive has stopped, the remaining borders are left as they are.
        if (archive.HasStoppedInChunk) return;
    }
}

CMwNodRef<CGameCtnBlockInfo> CGameCtnZoneTransition::GetBlockInfo() const
{
    return AsBlockInfoUnchecked(BlockInfoTransition.Nod());
}

const CGameCtnZoneTransition* CGameCtnZoneTransition::GetPiece(u32 index) const
{
    // A Custom transition has no separate pieces and stands for itself, whatever the index.
    if (TransitionType == Custom) return this;
    return index < SubTransitions.size() ? SubTransitions[index].Get() : nullptr;
}

// A piece made with the default type Custom takes the last branch and copies from its model, so
// the model must be updated first. A Custom transition without a model keeps the id it has, such
// as the one read from its file.
void CGameCtnZoneTransition::UpdateReplacementZoneId()
{
    if (TransitionType == TriZone)
        ReplacementZoneId = FrontierIds[1];
    else if (TransitionType == Overlap)
        ReplacementZoneId = FrontierIds[0];
    else if (Model)
        ReplacementZoneId = Model->ReplacementZoneId;
}

namespace {

using enum EZoneTransitionBorder;
struct SPieceBorder {
    EZoneTransitionBorder Border;
    // The frontiers that lead to the zones expected beyond one side of a piece. Each digit is an index into the
    // FrontierIds of the transition to which the piece belongs.
    const char* Frontiers;
};
// The row is the piece's index and the column the side, in the order of Borders. Rows 0 to 8 read
// their digits as TriZone frontiers and rows 9 to 11 as Overlap ones, so kFirstOverlapPiece must
// change with the rows. In a TriZone row, "02" means the frontier from zone 0 to 1 and then the
// one from 1 to 2.
constexpr SPieceBorder kPieces[][4] = {
    { { Child, "" }, { ParentToChild, "0" }, { ParentToChild, "02" }, { ChildToParent, "1" } },           // piece 0
    { { Child, "" }, { ParentToChild, "1" }, { ChildToParent, "02" }, { ChildToParent, "0" } },           // piece 1
    { { Child, "0" }, { ChildToParent, "0" }, { ParentToChild, "1" }, { ChildToParent, "02" } },          // piece 2
    { { Child, "0" }, { ParentToChild, "02" }, { ChildToParent, "1" }, { ParentToChild, "0" } },          // piece 3
    { { Child, "1" }, { ChildToParent, "1" }, { ParentToChild, "0" }, { ParentToChild, "02" } },          // piece 4
    { { Child, "1" }, { ChildToParent, "02" }, { ChildToParent, "0" }, { ParentToChild, "1" } },          // piece 5
    { { ParentToChild, "0" }, { ChildToParent, "0" }, { ParentToChild, "1" }, { ChildToParent, "1" } },   // piece 6
    { { ParentToChild, "02" }, { ChildToParent, "02" }, { ChildToParent, "0" }, { ParentToChild, "0" } }, // piece 7
    { { ChildToParent, "1" }, { ParentToChild, "1" }, { ChildToParent, "02" }, { ParentToChild, "02" } }, // piece 8
    { { Straight, "2" }, { ParentToChild, "0" }, { Straight, "02" }, { ChildToParent, "0" } },            // piece 9
    { { ParentToChild, "2" }, { ParentToChild, "21" }, { ChildToParent, "02" }, { ChildToParent, "0" } }, // piece 10
    { { ChildToParent, "2" }, { ParentToChild, "0" }, { ParentToChild, "02" }, { ChildToParent, "21" } }, // piece 11
};

} // namespace

void CGameCtnZoneTransition::InitFromModel(CGameCtnZoneTransition& model, u32 index, CMwId zoneId)
{
    // Model must be set before UpdateReplacementZoneId, which reads the id through it.
    Model = &model;
    ModelIndex = index;
    UpdateReplacementZoneId();
    // If index and type do not fit, the piece keeps its link and replacement zone, but its borders
    // stay untouched. Index 9 with a TriZone model ends here, and so does index 12 with any model.
    if (index >= std::size(kPieces) || model.TransitionType != (index < kFirstOverlapPiece ? TriZone : Overlap)) return;
    for (u32 side = 0; side < 4; ++side) {
        const SPieceBorder& piece = kPieces[index][side];
        CGameCtnZoneGenealogy& genealogy = *Borders[side].Genealogy;
        Borders[side].Border = piece.Border;
        // Resetting first keeps a repeated call from adding to the zones of the previous one.
        genealogy.Reset();
        genealogy.AppendZoneId(zoneId);
        // The zones follow in the order of the digits. For piece 3, side 1 has "02", which gives
        // zoneId, FrontierIds[0], FrontierIds[2]; an empty string leaves zoneId alone.
        for (const char* frontier = piece.Frontiers; *frontier; ++frontier)
            genealogy.AppendZoneId(model.FrontierIds[*frontier - '0']);
    }
}
