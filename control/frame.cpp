/*
 * Places the children of a frame, each by a location relative to the frame.
 * ChildsRelativeLocations runs parallel to Childs, so adding, removing and moving a child let the
 * base class change Childs first and then repeat the change here. UpdateChildren turns the stored
 * locations into scene locations, and OnChildLocationChanged goes the opposite way when a child
 * has been moved. Loading fills the same list, either child by child or from one old chunk.
 */
#include "control/frame.h"

#include "core/chunk_rows.h"
#include "core/members/member_tags.h"

// clang-format off
MW_CLASS_TABLE(CControlFrame) = {
    .ClassId = 0x07016000,
    .Factory = MwNew<CControlFrame>,
    .Members = {
        FIELD(ChildsRelativeLocations, .Access = kReadWrite | kFixedLength, .ElementName = "Rel loc",
            SET(OnLocationsWritten)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldLocations(archive))},
    },
};
// clang-format on

CControlFrame::CControlFrame()
{
    AlignHorizontal = EAlignHorizontal::None;
    AlignVertical = EAlignVertical::None;
}

u32 CControlFrame::AddControl(CControlBase& control, const GmVec3& position)
{
    const u32 index = CControlContainer::AddControl(control, position);
    // The base class took no child, so a location inserted here would shift those of the others.
    if (index == kNoPlace) return index;
    GmIso4 location;
    location.Transl = position;
    // A child without a depth of its own is set slightly off the frame's plane: (1, 2, 0) is
    // stored as (1, 2, -0.01).
    if (position.z == 0) location.Transl.z = -0.01f;
    ChildsRelativeLocations.insert(ChildsRelativeLocations.begin() + index, location);
    return index;
}

u32 CControlFrame::RemoveControl(CControlBase& control, bool keepInScene)
{
    const u32 index = CControlContainer::RemoveControl(control, keepInScene);
    // The check also covers kNoPlace, which is no valid index.
    if (index < ChildsRelativeLocations.size()) ChildsRelativeLocations.erase(ChildsRelativeLocations.begin() + index);
    return index;
}

void CControlFrame::MoveControl(u32 from, u32 to)
{
    if (from == to || from >= Childs.size() || to >= Childs.size()) return;
    CControlContainer::MoveControl(from, to);
    const GmIso4 location = ChildsRelativeLocations[from];
    // `to` is the place after the removal. With a, b, c, moving 0 to 2 leaves b, c and then
    // inserts a at 2, which gives b, c, a.
    ChildsRelativeLocations.erase(ChildsRelativeLocations.begin() + from);
    ChildsRelativeLocations.insert(ChildsRelativeLocations.begin() + to, location);
}

void CControlFrame::SetChildPlace(u32 index, const GmIso4& place)
{
    ChildsRelativeLocations[index] = place;
    MarkLayoutDirty();
}

// A layout aligns the child within the frame's box. A frame whose box follows from its children has no edges to align
// them with. There, a layout only counts if it centres both ways: the child's middle comes to the frame's own place.
GmIso4 CControlFrame::ComputeChildRelativeLocation(u32 index, const GmBoxAligned* box)
{
    // Works on a copy, so the alignment is computed afresh each time and does not add up in the
    // stored location.
    GmIso4 location = ChildsRelativeLocations[index];
    CControlBase& child = *Childs[index];
    const GmBoxAligned cell = IsBoxFromContent ? GmBoxAligned() : Box;
    if (child.Layout && (!cell.IsEmpty() || child.Layout->IsCentred()))
        child.Layout->ComputeOffset(&location.Transl, cell, box ? *box : child.ComputeBox());
    return location;
}

void CControlFrame::UpdateChildren()
{
    const auto held = Hold(this);
    CControlContainer::UpdateChildren();
    if (CSceneSector* sector = GetSector()) {
        const GmIso4 frame = GetLocation();
        const auto children = Childs; // a copy, because OnChildPlaced and SetLocation may change Childs
        for (u32 i = 0; i < children.size() && i < Childs.size(); ++i) {
            // Child i is no longer the one in the copy, so the location stored at i belongs to
            // another control.
            if (Childs[i] != children[i]) continue;
            GmIso4 location = ComputeChildRelativeLocation(i);
            location.MultLeft(frame);
            OnChildPlaced(location, i);
            children[i]->SetLocation(location, sector);
        }
    }
    // Cleared even without a sector, where no child is placed.
    IsLayoutDirty = false;
}

void CControlFrame::OnChildLocationChanged(CControlBase& child)
{
    const u32 index = FindIndex(&child);
    if (index == kNoPlace || !GetSector() || !child.GetSector()) return;
    // Undoes the frame's part of the scene location: with an unrotated frame at x = 2, a child at
    // x = 5 is stored at x = 3.
    ChildsRelativeLocations[index] = child.GetLocation();
    ChildsRelativeLocations[index].MultLeftInverse(GetLocation());
}

void CControlFrame::ReadOldLocations(CClassicArchive& archive)
{
    // The chunk holds no count, so Childs must be complete before it is read.
    ChildsRelativeLocations.resize(Childs.size());
    for (GmIso4& location : ChildsRelativeLocations) DoFields(archive, location);
}

void CControlFrame::ArchiveChild(CClassicArchive& archive, u32 index, CMwNodRef<CControlBase>* child)
{
    // Written as 0, and dropped on reading, but it has to be passed over to reach the child.
    DoFields(archive, u32());
    CControlContainer::ArchiveChild(archive, index, child);
    GmIso4 location = archive.IsWriting ? ChildsRelativeLocations[index] : GmIso4();
    DoFields(archive, location);
    // The location is read even if there is no child, so that the archive stands at the next
    // entry.
    if (archive.IsWriting || !*child) return;
    // Cuts or fills the list to `index` entries, so that the location lands exactly at the child's
    // index.
    ChildsRelativeLocations.resize(index);
    ChildsRelativeLocations.push_back(location);
}
