// The paths and zones of a map's traffic objects, as a list of the editor's screen.
#include "control/lookup.h"
#include "game/editors/outline_box.h"
#include "game/map/document/challenge.h"
#include "game/map/document/challenge_traffic_elem_desc.h"
#include "game/map/grid/map_grid.h"
#include "game/map/object_info.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/selection/outlines.h"
#include "game/map_editor/traffic/editor_traffic.h"
#include "game/menus/list_rows.h"
#include "plug/traffic/spline_3d.h"
#include "plug/traffic/traffic_object_params.h"
#include "plug/traffic/traffic_squares.h"

// The list is looked up at each call instead of being kept. Callers test the result for null and
// then leave out the list, but still do the rest of their work.
static CControlListCard* FindList(const CGameCtnEditorCommon& editor)
{
    return FindNamed<CControlListCard>(editor.FrameRoot.Get(), "ListCardTraffic");
}

// To be called after elements were added to the map or removed from it. The rows are filled anew,
// with callbacks into this tool that get the index of an element.
void CGameCtnEditorTraffic::ZonesChanged()
{
    StopTrafficPreview();
    // The former index may now belong to another element or lie past the end, so the selection is
    // dropped. This also draws the outlines again. A caller that wants a selection makes it
    // afterwards, as NewTrafficElement does.
    SelectZone(kNone);
    if (CControlListCard* const list = FindList(*m_Editor))
        FillTrafficRows(*list, GetMap()->Traffic.ElemDescs,
                        { .Select = { *this, &CGameCtnEditorTraffic::SelectZone },
                          .Remove = { *this, &CGameCtnEditorTraffic::RemoveElement },
                          .ChangeSpeed = { *this, &CGameCtnEditorTraffic::EditSpeed },
                          .Rename = { *this, &CGameCtnEditorTraffic::EditName } });
    UpdatePreviewButtons();
}

void CGameCtnEditorTraffic::SelectZone(u32 elementIndex)
{
    if (!GetMap()) return;
    const u32 count = u32(GetMap()->Traffic.ElemDescs.size());
    // An index past the end selects the last element: with 3 elements, 7 becomes 2. An empty list
    // has to be caught first, because `count - 1` would wrap around to the highest u32.
    m_CurrentElement = elementIndex == kNone || count == 0 ? kNone : std::min(elementIndex, count - 1);
    CControlListCard* const list = FindList(*m_Editor);
    if (list && m_CurrentElement != kNone) list->SelectCard(m_CurrentElement);
    RefreshZoneBoxes();
}

void CGameCtnEditorTraffic::RemoveElement(u32 index)
{
    if (!GetMap()) return;
    GetMap()->Traffic.RemoveElemDesc(index);
    GetMap()->IsModified = true;
    // Elements are known only by their index, so neither the old rows nor the old selection can be
    // used after a removal.
    ZonesChanged();
}

// Moves the focus to one entry in a row of the list, for example to edit it. Nothing happens if
// the editor, the list or the entry is not there.
void CGameCtnEditorTraffic::FocusEntry(u32 row, const char* entry)
{
    CControlListCard* const list = m_Editor ? FindList(*m_Editor) : nullptr;
    if (CControlBase* const control = list ? FindControlByName(list->GetListCard(row), entry) : nullptr)
        FocusControlOrCardContent(control);
}

// Outlines the zones. Squares outside the map are left out, because damaged maps may have some.
void CGameCtnEditorTraffic::RefreshZoneBoxes()
{
    constexpr GmColor kCurrent{ 0.973f, 0.863f, 0.114f }, kOthers{ 0.345f, 0.49f, 0.761f };
    constexpr float kBelowFloor = -0.2f;
    const SGameCtnMapTraffic& traffic = GetMap()->Traffic;
    // Elements and zones are separate lists, so the selected element is matched to its zone
    // through its path id. With nothing selected, -1 equals no index of the loop below, and all
    // zones are drawn in the colour of the others.
    const s32 current =
        m_CurrentElement == kNone ? -1 : traffic.FindTrafficZoneSquares(traffic.ElemDescs[m_CurrentElement]->PathId);
    std::vector<GmNat3> ofCurrent, ofOthers;
    for (s32 i = 0; i < s32(traffic.ZoneSquares.size()); ++i)
        for (const GmNat3& cell : traffic.ZoneSquares[size_t(i)]->Squares)
            if (GetMap()->Grid->IsInSize(cell)) (i == current ? ofCurrent : ofOthers).push_back(cell);
    // Both boxes are created when they are first needed, and later calls use them again.
    for (auto* const box : { &m_CurrentZoneBox, &m_OtherZonesBox })
        if (!*box) {
            *box = new CGameOutlineBox;
            (*box)->Create(kBelowFloor);
        }
    ShowCells(*m_Editor, m_CurrentZoneBox, kCurrent, ofCurrent);
    ShowCells(*m_Editor, m_OtherZonesBox, kOthers, ofOthers);
}

// Adding paths and zones.

// Removes paths and zones that should consist of squares, but have none.
void CGameCtnEditorTraffic::RemoveElementsLackingSquares()
{
    SGameCtnMapTraffic& traffic = GetMap()->Traffic;
    // Goes backwards, because a removal only shifts the entries behind it, which have been visited
    // already. `i-- > 0` compares before it counts down: with 3 entries, i is 2, 1 and 0 in the
    // body, and with none the body is not entered.
    for (u32 i = u32(traffic.PathSquares.size()); i-- > 0;)
        if (traffic.PathSquares[i]->Squares.empty()) traffic.RemoveTrafficPathSquares(i);
    for (u32 i = u32(traffic.ZoneSquares.size()); i-- > 0;)
        if (traffic.ZoneSquares[i]->Squares.empty()) traffic.RemoveTrafficZoneSquares(i);
}

// Adds an element for the current traffic object, whose parameters decide whether it is a spline,
// a path of squares or a zone of squares. The user is told if there is no object or if it has no
// such parameters.
void CGameCtnEditorTraffic::NewTrafficElement()
{
    if (!GetMap() || !GetMap()->Grid) return;
    const CMwNodRef<CGameCtnObjectInfo> item = m_Editor->CurrentTrafficObjectInfo;
    if (!item) return m_Editor->ShowMessage(u"Select an object first.");
    if (!item->TrafficParams) return m_Editor->ShowMessage(u"Invalid object for path.", false);
    // This comes after the checks, so that a refused call leaves the map as it is. It also comes
    // before the new element is added, which would otherwise be removed at once if it has no
    // squares yet.
    RemoveElementsLackingSquares();
    SGameCtnMapTraffic& traffic = GetMap()->Traffic;
    const SCellGeometry& cells = GetMap()->Grid->GetCellGeometry();
    const CMwNodRef<CGameCtnChallengeTrafficElemDesc> elem = new CGameCtnChallengeTrafficElemDesc;
    switch (item->TrafficParams->TrafficPathType) {
    case CPlugTrafficObjectParams::SplinePath:
        traffic.AddTrafficPathSpline(new CPlugSpline3D, *elem, item.Get());
        break;
    case CPlugTrafficObjectParams::SquaresPath:
        traffic.AddTrafficPathSquares(new CPlugTrafficPathSquares, *elem, item.Get(), cells);
        break;
    case CPlugTrafficObjectParams::SquaresZone:
        traffic.AddTrafficZoneSquares(new CPlugTrafficZoneSquares, *elem, item.Get(), cells);
        break;
    }
    GetMap()->IsModified = true;
    ZonesChanged();
    // Must follow ZonesChanged, which clears the selection. The new element is taken to be the
    // last: with 4 elements, index 3 is selected.
    SelectZone(u32(traffic.ElemDescs.size()) - 1);
}
