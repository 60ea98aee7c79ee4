/*
 * Shows tracks with blocks and keys along an axis of time and lets the user move them. The tracks
 * belong to an owner behind GetIo(), which may be null. The control reads times and counts from
 * the owner when it needs them and asks it for each change. A press goes from OnInputEvent() to
 * OnPress() or BeginAction(), later events go to ContinueAction(), and EndAction() returns to
 * idle. While an action runs, new values are computed from those stored at the press, so rounding
 * does not add up. An element can vanish between two events, so it is checked before use.
 */
#include "control/editors/time_line.h"

#include "core/chunk_rows.h"
#include "core/commands/clock.h"
#include "core/members/member_path.h"
#include "input/clicks.h"
#include "input/held_inputs.h"
#include "scene/engine.h"
#include "scene/pocs/picker_manager.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

// clang-format off
MW_CLASS_TABLE(CControlTimeLine2) = {
    .ClassId = 0x07022000,
    .Factory = MwNew<CControlTimeLine2>,
    .Members = {
        FIELD(TrackCount),
        FIELD(TrackStart),
        FIELD(TimeMin),
        FIELD(TimeMax),
        FIELD(RulerLength),
        FIELD(Width),
        FIELD(Height),
        FIELD(TrackHeight),
        FIELD(BlockHeight),
        FIELD(RulerHeight),
        FIELD(TimeCursorWidth),
        FIELD(TimeCursorHeight),
        FIELD(KeyHeight),
        FIELD(KeyWidth),
        FIELD(KeyHighLightHeight),
        FIELD(KeyHighLightWidth),
        FIELD(RulerLinesColorBig),
        FIELD(RulerLinesColorSmall),
        FIELD(TrackSeparationColor),
        FIELD(BlockColor),
        FIELD(TimeCursorLineColor),
        FIELD(BgColor),
        FIELD(RulerBgColor),
        FIELD(BlockHighLightColor),
        FIELD(KeyColor),
        FIELD(KeyHighLightColor),
        FIELD(KeyFocusColor),
        FIELD(DeadZoneColor),
        ACTION(CreateSampleData),
        FIELD(Time),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldLook(archive))},
        {0x001, kReadOnly, STORES(it.BlockHeight)},
        {0x002, kReadOnly, RUNS(
            DoFields(archive, it.KeyWidth, it.KeyHeight);
            ReadOldColor(archive, &it.BlockHighLightColor);
            ReadOldColor(archive, &it.KeyColor);
            ReadOldColor(archive, &it.KeyHighLightColor))},
        {0x003, kReadOnly, STORES(it.KeyHighLightWidth, it.KeyHighLightHeight)},
        {0x004, kReadOnly, RUNS(ReadOldColor(archive, &it.DeadZoneColor, 0.6f))},
        {0x005, kReadOnly, STORES(it.TrackCount)},
        {0x006, kSaved, RUNS(it.ArchiveLook(archive))},
    },
};
// clang-format on

// Files.

// Reads an object of an old file, and takes over its member "Color". Leaves `color` as it was if the object or the
// member is missing.
void CControlTimeLine2::ReadOldColor(CClassicArchive& archive, GmVec4* color, float alpha)
{
    // Read before any check, so that the archive stands behind the object even if its colour
    // cannot be used.
    const auto nod = ReadField<CMwNodRef<CMwNod>>(archive);
    SMwMemberPath path;
    SMwParamValue value;
    if (!nod || path.SetFromText(*nod, "Color") != 0 || path.GetTargetInfo().Type != EMwParam::Color) return;
    if (nod->ParamGetByPath(path, &value) != kParamDone || !value.Ptr) return;
    const auto& [r, g, b] = *static_cast<const GmColor*>(value.Ptr);
    *color = { r, g, b, alpha };
}

void CControlTimeLine2::ReadOldLook(CClassicArchive& archive)
{
    // The order of the fields is the order in the file. The three colours come after them, each as
    // an object of its own.
    DoFields(archive, Width, Height, TrackHeight, RulerHeight, TimeCursorWidth, TimeCursorHeight, RulerLinesColorBig,
             RulerLinesColorSmall, TrackSeparationColor, TimeCursorLineColor, OldReals<6>(), OldNod());
    ReadOldColor(archive, &BgColor);
    ReadOldColor(archive, &RulerBgColor);
    ReadOldColor(archive, &m_TimeCursorHandleColor);
}

// The order of the fields is the file format, so a new field needs a new version.
void CControlTimeLine2::ArchiveLook(CClassicArchive& archive)
{
    u32 version = 1;
    if (!CheckChunkVersion(archive, &version)) return;
    DoFields(archive, Width, Height, TrackHeight, RulerHeight, TimeCursorWidth, TimeCursorHeight, TrackCount,
             KeyHighLightWidth, KeyHighLightHeight, BlockHeight, KeyWidth, KeyHeight, DeadZoneColor,
             BlockHighLightColor, KeyColor, KeyHighLightColor, BgColor, RulerBgColor, m_TimeCursorHandleColor,
             RulerLinesColorBig, RulerLinesColorSmall, TrackSeparationColor, TimeCursorLineColor);
    // Files of version 0 also hold the two widths, and they must be read to keep the place in the
    // archive. Their values are then replaced here, which is why this comes after DoFields().
    if (version == 0) KeyHighLightWidth = KeyWidth = 0.03f;
}

// The times that the time line shows.

float CControlTimeLine2::GetStart() const { return std::isfinite(TimeMin) ? TimeMin : 0; }

// Keeps the span above zero, because Zoom() divides by the span at the press.
constexpr float kMinSpan = 0.01f;

// Gives kMinSpan if TimeMax lies before the start, is infinite or is not a number, because a
// comparison with NaN is false.
float CControlTimeLine2::GetSpan() const
{
    const float span = TimeMax - GetStart();
    return span >= kMinSpan && span <= FLT_MAX ? span : kMinSpan;
}

// Time grows towards negative x: x = 0 is the start and x = -Width is the end. With a width of 2,
// a start of 10 and a span of 8, x = -0.5 gives 10 + 8 * 0.25 = 12. Points outside give the nearer
// end.
float CControlTimeLine2::GetTimeAt(float x) const
{
    return GetStart() + GetSpan() * std::clamp(Width > 0 ? -x / Width : 0.f, 0.f, 1.f);
}

// Rounds to a multiple of 1 / SnapRate. With a rate of 30, the time 0.51 is 15.3 steps, which
// becomes 15 steps or 0.5. Without an owner or a positive rate the time stays as it is.
float CControlTimeLine2::Snap(float time) const
{
    const SIo* const io = GetIo();
    return io && io->SnapRate > 0 ? float(std::nearbyint(double(time) * io->SnapRate) / io->SnapRate) : time;
}

void CControlTimeLine2::MoveTime(float time)
{
    Time = Snap(time);
    if (SIo* io = GetIo()) io->ChangeTime(Time);
}

void CControlTimeLine2::SetTrackLook(u32 count, float height, GmVec2 keySize, GmVec2 markedKeySize)
{
    TrackCount = count;
    TrackHeight = height;
    std::tie(KeyWidth, KeyHeight) = std::pair(keySize.x, keySize.y);
    std::tie(KeyHighLightWidth, KeyHighLightHeight) = std::pair(markedKeySize.x, markedKeySize.y);
}

void CControlTimeLine2::SetSingleTrackLook()
{
    constexpr float kKey = 0.031f;
    SetTrackLook(1, 0.03f, { kKey, kKey }, { kKey, kKey });
    // The height of the one track and that of the ruler, 0.03 each.
    Height = 0.06f;
    BlockHeight = 0.028f;
    RulerHeight = TimeCursorHeight = 0.03f;
}

// Looks only at the last block of each track, so it relies on blocks being in order of time. If
// the last blocks end at 4 and 6, the view goes from 0 to 6.5. Without any block it takes
// m_ContentEnd, or 20 if that is not positive.
void CControlTimeLine2::FitTimeRange()
{
    SIo* const io = GetIo();
    if (!io) return;
    float end = 0;
    for (u32 track = 0; track < io->GetTrackCount(); ++track)
        if (const u32 count = io->GetBlockCount(track))
            end = std::max({ end, 0.1f, io->GetBlockEnd(track, count - 1) });
    if (end == 0) end = m_ContentEnd > 0 ? m_ContentEnd : 20;
    TimeMin = 0;
    TimeMax = end + 0.5f;
}

// Moves the view just far enough to include the time and keeps its span. With a view from 0 to 10,
// the time 12 gives 2 to 12, and the time 5 changes nothing.
void CControlTimeLine2::ScrollToTime(float time)
{
    const float distance = std::min(time - TimeMin, 0.f) + std::max(time - TimeMax, 0.f);
    TimeMin += distance;
    TimeMax += distance;
}

// The tracks, blocks and keys of the owner.

bool CControlTimeLine2::Has(const SElement& element) const
{
    SIo* const io = GetIo();
    const auto& [track, block, key] = element;
    if (!io) return false;
    // kNone means that the element ends at this level, so a missing track stands for the time line
    // as a whole and a missing block for the whole track. Any other negative index becomes a huge
    // u32 below and is refused.
    if (track == kNone) return true;
    if (u32(track) >= io->GetTrackCount()) return false;
    if (block == kNone) return true;
    if (u32(block) >= io->GetBlockCount(u32(track))) return false;
    return key == kNone || u32(key) < io->GetKeyCount(u32(track), u32(block));
}

// Elements without a track, such as the time cursor, can always be moved. For the others there
// must be an owner, so callers check the element first.
bool CControlTimeLine2::CanMove(const SElement& element) const
{
    return element.Track == kNone || !GetIo()->IsTrackReadOnly(u32(element.Track));
}

// A key lies between its neighbours in the block. The first key is held by the end of the block
// before, and the last key by the start of the next block, but only if its own block has more than
// one key. The element must exist.
CControlTimeLine2::SLimits CControlTimeLine2::GetKeyLimits(const SElement& element) const
{
    SIo* const io = GetIo();
    const u32 track = u32(element.Track), block = u32(element.Block), key = u32(element.Key);
    const u32 count = io->GetKeyCount(track, block);
    SLimits limits = { -FLT_MAX, FLT_MAX };
    if (key > 0)
        limits.Min = io->GetKeyTime(track, block, key - 1);
    else if (block > 0)
        limits.Min = io->GetBlockEnd(track, block - 1);
    if (key + 1 < count)
        limits.Max = io->GetKeyTime(track, block, key + 1);
    else if (count > 1 && block + 1 < io->GetBlockCount(track))
        limits.Max = io->GetBlockStart(track, block + 1);
    return limits;
}

// Nested min and max are used because std::clamp requires that the lower limit is not above the
// upper one. Here the limits of a key can lie outside of the view, and then the upper limit wins.
float CControlTimeLine2::ClampToView(float time, const SLimits& limits) const
{
    return std::min(std::max({ time, limits.Min, GetStart() }), std::min(limits.Max, GetStart() + GetSpan()));
}

// Snaps `time` and moves the key to it, but not beyond the neighbours of the key. Does nothing if the key is gone,
// because the owner can remove keys in any call.
void CControlTimeLine2::MoveKey(const SElement& key, float time)
{
    if (!HasKey(key)) return;
    const auto [min, max] = GetKeyLimits(key);
    // Snaps first and limits afterwards, because rounding could carry the key past a neighbour.
    // With a rate of 10 and a lower neighbour at 1.02, the time 1.04 snaps to 1.0 and is then
    // brought back to 1.02.
    GetIo()->SetKeyTime(u32(key.Track), u32(key.Block), u32(key.Key), std::min(std::max(Snap(time), min), max));
}

// Only asks the owner. The control does not change m_Selected here.
void CControlTimeLine2::RequestSelection(const SElement& element)
{
    if (SIo* io = GetIo()) io->Select(element.Track, element.Block, element.Key);
}

// The selected range of time.

constexpr float kRangeTolerance = 0.00001f;

bool CControlTimeLine2::IsInRange(float time) const
{
    return HasRange() && time >= m_RangeStart - kRangeTolerance && time <= m_RangeEnd + kRangeTolerance;
}

// Leaves both results untouched if there is no range, so callers must look at the return value.
bool CControlTimeLine2::GetSelectedRange(float* start, float* end) const
{
    if (!HasRange()) return false;
    *start = m_RangeStart;
    *end = m_RangeEnd;
    return true;
}

// The first call only marks one end, and the second makes the range. Times 5 and then 2 give the
// range 2 to 5, a further 7 widens it to 2 to 7, and a further 3 lies inside and clears it.
void CControlTimeLine2::ExtendOrClearRange(float time)
{
    if (HasRange()) {
        if (time > m_RangeEnd)
            m_RangeEnd = time;
        else if (time < m_RangeStart)
            m_RangeStart = time;
        else
            ClearRange();
    } else if (m_RangeStart == kUnset)
        m_RangeStart = time;
    else if (time != m_RangeStart) {
        // The end must be set first, because the next line overwrites the start. With a start of 5
        // and a time of 2, the other order would give 2 for both.
        m_RangeEnd = std::max(time, m_RangeStart);
        m_RangeStart = std::min(time, m_RangeStart);
    }
}

// Actions of the user.

static u32 GetClock() { return MwGetTime(EMwClock::Computer); }

// Stores the pointer, the view and the clock at the press. Scrolling, zooming and dragging measure
// from these values. The focus stays captured until EndAction().
void CControlTimeLine2::BeginAction(EAction action, GmVec2 pointer)
{
    m_Action = action;
    m_PressPointer = pointer;
    m_PressPointerTime = GetTimeAt(pointer.x);
    m_PressStart = GetStart();
    m_PressSpan = GetSpan();
    m_PressClock = GetClock();
    IsFocusCaptured = true;
}

// Can be called at any time, because it does nothing when idle. Clearing the keys matters for the
// next drag, since the gathering methods only append to the list.
void CControlTimeLine2::EndAction()
{
    if (std::exchange(m_Action, kIdle) == kIdle) return;
    IsFocusCaptured = false;
    m_KeysAtPress.clear();
}

// Ends the action first, so that no drag goes on and the focus does not stay captured. Removal
// from the scene does the same.
void CControlTimeLine2::OnFocusLost()
{
    EndAction();
    CControlBase::OnFocusLost();
}

void CControlTimeLine2::OnRemovedFromScene()
{
    EndAction();
    CControlBase::OnRemovedFromScene();
}

// Converts the pointer into the space of the control and then into that of the drawn tree, if
// there is one. The hit areas and GetTimeAt() expect these coordinates.
GmVec2 CControlTimeLine2::GetPointer()
{
    GmVec3 pointer = GetPointerPosition().InverseTransform(GetLocation());
    if (const CPlugTree* tree = GetDrawTree()) pointer.InverseTransform(tree->Location);
    return { pointer.x, pointer.y };
}

// Takes the area with the smallest depth, or the first of several at equal depth. The areas may be
// older than the data of the owner, so an area whose element is gone counts as no hit. The areas
// beneath it are not tried then.
const CControlTimeLine2::SHitArea* CControlTimeLine2::FindHit(GmVec2 pointer) const
{
    const SHitArea* found = nullptr;
    for (const SHitArea& area : m_HitAreas)
        if (pointer.x > area.Min.x && pointer.x < area.Max.x && pointer.y > area.Min.y && pointer.y < area.Max.y &&
            (!found || area.Depth < found->Depth))
            found = &area;
    const bool isThere = found && (found->Hit.Element == SElement() || Has(found->Hit.Element));
    return isThere ? found : nullptr;
}

bool CControlTimeLine2::OnInputEvent(const SInputValue& event)
{
    const auto held = Hold(this);
    if (IsReadOnly) {
        // The control can become read-only in the middle of a drag, which must then stop.
        EndAction();
        return CControlBase::OnInputEvent(event);
    }
    // Takes every event, so that no other control moves anything with the same button.
    if (m_Action != kIdle) {
        ContinueAction(event);
        return true;
    }
    constexpr u32 kCopy = 0x950000, kPaste = 0x960000;
    const bool isPress = event.Value != 0;
    if (event.Input == Input("_TextChar") && (event.Value == kCopy || event.Value == kPaste)) {
        const bool isCopy = event.Value == kCopy;
        if (isCopy) m_Copied = m_Selected;
        // Pasting names the element that was selected at the time of copying, not the present
        // selection. Unlike the presses below, copying and pasting do not end the handling, so the
        // base class gets the event as well.
        const auto [track, block, key] = OrNone(m_Copied);
        if (SIo* io = GetIo()) isCopy ? io->Copy(track, block, key) : io->Paste(track, block, key);
    } else if (AsSingleClick(event).Input == Input("_MouseButLeft") && isPress) {
        const CScenePickerManager* const picker = CSceneEngine::FindPickerManager();
        // A left press only counts if the pointer is over this control. Otherwise the base class
        // gets it.
        if (picker && picker->GetHoveredMobil() == this) {
            OnPress(GetPointer());
            return true;
        }
    } else if (event.Input == Input("_MouseButMiddle") && isPress) {
        BeginAction(kScrolling, GetPointer());
        return true;
    } else if (event.Input == Input("_MouseButRight") && isPress && m_IsZoomEnabled) {
        BeginAction(kZooming, GetPointer());
        return true;
    }
    return CControlBase::OnInputEvent(event);
}

void CControlTimeLine2::ContinueAction(const SInputValue& event)
{
    const SInputDesc* const button = m_Action == kDragging    ? Input("_MouseButLeft")
                                     : m_Action == kScrolling ? Input("_MouseButMiddle")
                                                              : Input("_MouseButRight");
    // Also asks whether the button is still held, because another control may have got the release of the button.
    if ((event.Input == button && event.Value == 0) || IsInputNotHeld(button)) return EndAction();
    // Only horizontal movement matters, since the axis of time is horizontal.
    if (event.Input != Input("_MouseX")) return;
    const GmVec2 pointer = GetPointer();
    const float distance = pointer.x - m_PressPointer.x;
    if (m_Action == kDragging)
        DragTo(pointer, IsInputHeld(Input("_LMenu")));
    else if (m_Action == kScrolling) {
        // A distance of 1 moves the view by its whole span. With a start of 10 and a span of 4 at
        // the press, a distance of 0.5 shows 12 to 16.
        TimeMin = m_PressStart + m_PressSpan * distance;
        TimeMax = TimeMin + m_PressSpan;
    } else
        Zoom(distance);
}

// Zooms in or out around the time that was under the pointer when the button was pressed.
void CControlTimeLine2::Zoom(float distance)
{
    // The share of the view before the pointer, which zooming keeps. For a view from 0 to 10, a
    // press at 4 and a distance of 0.5, the share is 0.4 and the span grows to 15. The view
    // becomes -2 to 13, and 4 is still at 40 percent.
    const float part = (m_PressPointerTime - m_PressStart) / m_PressSpan;
    const float span = m_PressSpan * (distance + 1);
    TimeMax = m_PressPointerTime + span * (1 - part);
    // At a distance of -1 or less the new span is zero or negative. The minimum then keeps TimeMin
    // at least kMinSpan below TimeMax.
    TimeMin = std::min(m_PressPointerTime - span * part, TimeMax - kMinSpan);
}

void CControlTimeLine2::OnPress(GmVec2 pointer)
{
    const SHitArea* const area = FindHit(pointer);
    const SHit hit = area ? area->Hit : SHit();
    const auto& [track, block, key] = hit.Element;
    // With Shift, a press on a key moves the selected key towards the time of the pressed one,
    // within the limits of the selected key. The selection stays as it is and no drag begins.
    if (IsInputHeld(Input("_LShift")) && hit.Kind == kKey && HasKey(m_Selected)) {
        if (!CanMove(m_Selected)) return;
        SIo* const io = GetIo();
        const float time = ClampKeyTime(m_Selected, io->GetKeyTime(u32(track), u32(block), u32(key)));
        return io->SetKeyTime(u32(m_Selected.Track), u32(m_Selected.Block), u32(m_Selected.Key), time);
    }
    if (IsInputHeld(Input("_LControl")) && hit.Kind == kKey) return GetIo()->PickKey(u32(track), u32(block), u32(key));
    // Keys are left out here, because Alt on a key means scaling during the drag that follows.
    if (IsInputHeld(Input("_LMenu")) && hit.Kind != kKey) return ExtendOrClearRange(GetTimeAt(pointer.x));
    // Must come before ClearRange(), because it looks at the range to decide whether the pressed
    // key takes the whole range along.
    BeginDrag(pointer, hit);
    if (hit.Kind == kTimeCursor) return;
    if (!m_DragsRange) ClearRange();
    RequestSelection(hit.Element);
    // The time jumps at the press. DragTo() ignores the ruler, so later movement does not change
    // it.
    if (hit.Kind == kRuler) MoveTime(GetTimeAt(pointer.x));
}

// Notes what was pressed and where it was in time. An element on a read-only track begins no drag,
// but OnPress() still selects it. m_DragsRange is reset before the early return, because OnPress()
// reads it in each case.
void CControlTimeLine2::BeginDrag(GmVec2 pointer, const SHit& hit)
{
    m_Pressed = hit;
    m_DragsRange = false;
    if (hit.Kind == kNothing || !CanMove(hit.Element)) return;
    BeginAction(kDragging, pointer);
    SIo* const io = GetIo();
    const u32 track = u32(hit.Element.Track), block = u32(hit.Element.Block);
    m_PressedTime = hit.Kind == kTimeCursor ? Time : 0;
    if (hit.Kind == kBlock) m_PressedTime = io->GetBlockStart(track, block);
    if (hit.Kind != kKey) return;
    m_PressedTime = io->GetKeyTime(track, block, u32(hit.Element.Key));
    if (IsInRange(m_PressedTime))
        GatherKeysInRange();
    else
        GatherKeysInBlock(hit.Element);
}

// Gathers the keys in the selected range that the user can move. The range then shrinks, so that it reaches from the
// first of these keys to the last.
void CControlTimeLine2::GatherKeysInRange()
{
    SIo& io = *GetIo();
    m_DragsRange = true;
    for (u32 track = 0; track < io.GetTrackCount(); ++track)
        for (u32 block = 0; CanMove({ s32(track) }) && block < io.GetBlockCount(track); ++block)
            for (u32 key = 0; key < io.GetKeyCount(track, block); ++key)
                if (const float time = io.GetKeyTime(track, block, key); IsInRange(time))
                    m_KeysAtPress.push_back({ { s32(track), s32(block), s32(key) }, time });
    // The list cannot be empty, because the pressed key lies in the range and on a track that can
    // be changed. The keys were added in the order of track, block and key, and
    // GetPressedKeyLimits() relies on this to find neighbours.
    const auto [first, last] = std::ranges::minmax_element(m_KeysAtPress, {}, &SKeyTime::Time);
    m_ScaleLimits = { first->Time, last->Time };
    m_RangeStart = m_ScaleLimits.Min;
    m_RangeEnd = m_ScaleLimits.Max;
}

// Gathers all keys of the block even if only one will move, because the user can press Alt later
// in the drag. Scaling then works between the start and the end that the block had at the press.
void CControlTimeLine2::GatherKeysInBlock(const SElement& element)
{
    SIo& io = *GetIo();
    const u32 track = u32(element.Track), block = u32(element.Block);
    for (u32 key = 0; key < io.GetKeyCount(track, block); ++key)
        m_KeysAtPress.push_back({ { element.Track, element.Block, s32(key) }, io.GetKeyTime(track, block, key) });
    m_ScaleLimits = { io.GetBlockStart(track, block), io.GetBlockEnd(track, block) };
}

void CControlTimeLine2::DragTo(GmVec2 pointer, bool isScaling)
{
    if (m_Pressed.Kind == kRuler) return;
    // The owner may have removed the element since the last event.
    if (m_Pressed.Kind != kTimeCursor && !Has(m_Pressed.Element)) return EndAction();
    if (m_Pressed.Element.Track != kNone && GetClock() == m_PressClock) return; // a click, not yet a drag
    // Keeps the distance between the pointer and the element. If a block starting at 5 is pressed
    // at 5.3 and the pointer goes to 6.3, the block starts at 6.
    const float time = GetTimeAt(pointer.x) - m_PressPointerTime + m_PressedTime;
    if (m_Pressed.Kind == kTimeCursor)
        MoveTime(std::clamp(time, GetStart(), GetStart() + GetSpan()));
    else if (m_Pressed.Kind == kBlock)
        DragBlock(time);
    else
        DragKey(time, isScaling);
}

void CControlTimeLine2::DragBlock(float time)
{
    SIo& io = *GetIo();
    const u32 track = u32(m_Pressed.Element.Track), block = u32(m_Pressed.Element.Block);
    float min = GetStart(), max = min + GetSpan();
    if (block > 0) min = std::max(min, io.GetBlockEnd(track, block - 1));
    if (block + 1 < io.GetBlockCount(track)) {
        const float length = io.GetBlockEnd(track, block) - io.GetBlockStart(track, block);
        // The limit applies to the start of the block, so its length is taken off. A block from 2
        // to 5 before one that starts at 9 can start at 6 at the latest.
        max = std::min(max, io.GetBlockStart(track, block + 1) - length);
    }
    io.SetBlockStart(track, block, std::min(std::max(time, min), max));
}

// Returns the earliest and the latest time to which the user can drag the pressed key. The key stops at the next key or
// block. But if neighbouring keys move along, it can go on until the outermost of them stops or, with `isScaling`, as
// far as `m_ScaleLimits`.
CControlTimeLine2::SLimits CControlTimeLine2::GetPressedKeyLimits(bool isScaling) const
{
    const SElement& pressed = m_Pressed.Element;
    SLimits limits = GetKeyLimits(pressed);
    if (!isScaling && !m_DragsRange) return limits;
    // The pressed key is always in the list, because BeginDrag() gathers it either with the range
    // or with its block.
    const auto found = std::ranges::find(m_KeysAtPress, pressed, &SKeyTime::Element);
    const auto isBeside = [&](const SKeyTime& each) {
        return each.Element.Track == pressed.Track && each.Element.Block == pressed.Block && Has(each.Element);
    };
    auto first = found, last = found;
    while (first != m_KeysAtPress.begin() && isBeside(first[-1])) --first;
    while (last + 1 != m_KeysAtPress.end() && isBeside(last[1])) ++last;
    // Shifts the limit of the outermost key by its distance to the pressed key. If keys at 2 and 4
    // move together and the first can go down to 0, the pressed key at 4 can go down to 0 + 4 - 2
    // = 2.
    if (first != found)
        limits.Min = isScaling ? m_ScaleLimits.Min : GetKeyLimits(first->Element).Min + found->Time - first->Time;
    if (last != found)
        limits.Max = isScaling ? m_ScaleLimits.Max : GetKeyLimits(last->Element).Max + found->Time - last->Time;
    return limits;
}

// Moves the pressed key and the keys that go along with it. With `isScaling`, the keys between the pressed key and each
// of the `m_ScaleLimits` are squeezed or spread evenly. All times are computed from those at the press, so that
// dragging the key back restores them.
void CControlTimeLine2::DragKey(float wanted, bool isScaling)
{
    const SElement pressed = m_Pressed.Element;
    const float time = ClampToView(wanted, GetPressedKeyLimits(isScaling)), from = m_PressedTime;
    // All moves are worked out before the first call to the owner, so the loop over m_KeysAtPress
    // is over before anything can change that list.
    std::vector<SKeyTime> moves;
    SLimits range = { time, time };
    for (const auto& [key, before] : m_KeysAtPress) {
        const bool isPressed = key == pressed;
        // Without a range, only the pressed key moves, or the whole block when scaling. With a
        // range, all gathered keys move, but scaling leaves out those at the very time of the
        // pressed key, which lie on neither side of it.
        if (!isPressed && (m_DragsRange ? isScaling && before == from : !isScaling)) continue;
        float after = before + time - from;
        if (isScaling && !isPressed) {
            // Keys of a block can share the time of the pressed key. Their index then decides on
            // which side they are.
            const bool isBefore = before < from || (before == from && key.Key < pressed.Key);
            const float limit = isBefore ? m_ScaleLimits.Min : m_ScaleLimits.Max;
            // With limits of 0 and 10 and the pressed key dragged from 4 to 6, a key at 2 goes to
            // 0 + 6 / 4 * 2 = 3, and a key at 7 goes to 10 - 4 / 6 * 3 = 8. If the pressed key was
            // at the limit itself, the divisor would be 0, so the other key stays.
            after = from == limit ? before : limit + (time - limit) / (from - limit) * (before - limit);
        }
        moves.push_back({ key, isPressed ? time : after });
        range = { std::min(range.Min, after), std::max(range.Max, after) };
    }
    if (m_DragsRange) {
        // The range follows its keys, so that a later press on one of them finds it inside again.
        m_RangeStart = range.Min;
        m_RangeEnd = range.Max;
    }
    // A key stops at its neighbours, so the foremost key in the direction of the drag moves first and makes room for
    // the next one. If the pressed key was not the last to move, it is moved once more, because an owner may show the
    // time of the key that moved last.
    if (time > GetIo()->GetKeyTime(u32(pressed.Track), u32(pressed.Block), u32(pressed.Key)))
        std::ranges::reverse(moves);
    // MoveKey() reads the limits anew for each key, so it already sees the places of the keys
    // moved before.
    for (const auto& [key, after] : moves) MoveKey(key, after);
    if (moves.back().Element != pressed) MoveKey(pressed, time);
}
