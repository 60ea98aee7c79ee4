#pragma once

#include "control/base.h"

// Shows tracks of blocks with keys along a ruler, and lets the user move the keys, the blocks and the present time.
// Only the owner of the time line knows what the blocks and keys stand for, and gives access to them through an SIo.
class CControlTimeLine2 : public CControlBase {
    MW_CLASS(CControlTimeLine2, CControlBase)

    static constexpr s32 kNone = -1;
    struct SElement {
        s32 Track = kNone, Block = kNone, Key = kNone;
        bool operator==(const SElement&) const = default;
    };
    // The owner of the time line implements an SIo. Blocks are in the order of time, and so are the keys of each block.
    // An SIo may be destroyed before its time line.
    class SIo {
    public:
        virtual ~SIo() = default;
        virtual u32 GetTrackCount() = 0;
        virtual bool IsTrackReadOnly(u32 track) = 0; // true: the user cannot move the track's blocks and keys
        virtual u32 GetBlockCount(u32 track) = 0;
        virtual float GetBlockStart(u32 track, u32 block) = 0;
        virtual float GetBlockEnd(u32 track, u32 block) = 0;
        virtual void GetBlockColor(u32 track, u32 block, GmColor* color) = 0;
        virtual u32 GetKeyCount(u32 track, u32 block) = 0;
        virtual float GetKeyTime(u32 track, u32 block, u32 key) = 0;
        virtual void ChangeTime(float time) = 0;
        virtual void SetBlockStart(u32 track, u32 block, float time) = 0; // moves the block, which keeps its length
        virtual void SetKeyTime(u32 track, u32 block, u32 key, float time) = 0;
        virtual void Select(s32 track, s32 block, s32 key) = 0;  // an index is kNone if nothing of its kind is selected
        virtual void PickKey(u32 track, u32 block, u32 key) = 0; // the user has clicked this key while holding Ctrl
        virtual void Copy(s32 track, s32 block, s32 key) = 0;    // copies what is selected
        virtual void Paste(s32 copiedTrack, s32 copiedBlock, s32 copiedKey) = 0;

        u32 SnapRate = 0; // the time cursor and keys snap to this many steps in a unit of time when dragged; 0: to none

    protected:
        SIo() = default;
        SIo(const SIo&) = delete;

    private:
        friend CControlTimeLine2;
        const std::shared_ptr<SIo> m_Life{ this, [](SIo*) {} }; // time lines hold it weakly, so the SIo may end first
    };

    void SetIo(SIo* io) { m_Io = io ? io->m_Life : nullptr; }
    void SetTime(float time) { Time = time; }
    void SetContentEnd(float time) { m_ContentEnd = time; } // shades all later times; 0: there is no end
    void SetSelection(const SElement& element) { m_Selected = element; }
    bool GetSelectedRange(float* start, float* end) const; // returns false if there is no range of times
    void SetTrackLook(u32 count, float height, GmVec2 keySize, GmVec2 markedKeySize);
    void SetSingleTrackLook(); // shows a single track
    void SetFirstShownTrack(u32 track) { TrackStart = track; }
    void FitTimeRange();
    void ScrollToTime(float time);
    void EnableZoom(bool isEnabled) { m_IsZoomEnabled = isEnabled; }
    void SetShowBlocks(bool isShown) { m_ShowBlocks = isShown; }
    bool IsDragging() const { return m_Action == kDragging; }
    bool PressedOnKey() const { return m_Pressed.Kind == kKey; }

    void Draw() override;
    void Clean() override;
    void UpdateFromBoundValue() override { Draw(); }
    void UpdateHover() override;
    void OnFocusLost() override;
    void OnRemovedFromScene() override;
    bool OnInputEvent(const SInputValue& event) override;

private:
    enum EKind { kNothing, kKey, kBlock, kTimeCursor, kRuler };
    struct SHit {
        EKind Kind = kNothing;
        SElement Element;
    };
    struct SHitArea {
        GmVec2 Min, Max;
        u32 Depth; // the area with the least depth is in front
        SHit Hit;
    };
    struct SKeyTime {
        SElement Element;
        float Time;
    };
    struct SLimits {
        float Min, Max;
    };
    enum EAction { kIdle, kDragging, kScrolling, kZooming };
    struct SPainting;

    // Times, and their places on the control.
    float GetStart() const;
    float GetSpan() const;
    float GetX(float time) const { return -Width * (time - GetStart()) / GetSpan(); }
    float GetTimeAt(float x) const;
    bool IsShown(float time) const { return time >= GetStart() && time <= GetStart() + GetSpan(); }
    float Snap(float time) const;
    void MoveTime(float time);

    // Drawing.
    void DrawRangeAndDeadZones(SPainting& painting) const;
    void DrawTrack(SPainting& painting, u32 track);
    void DrawKeys(SPainting& painting, u32 track, u32 block, float top);
    void DrawRuler(SPainting& painting) const;
    void DrawTimeCursor(SPainting& painting);
    void Show(const SPainting& painting);

    // The tracks, blocks and keys of the owner. A call of SIo may add or remove some.
    SIo* GetIo() const { return m_Io.lock().get(); }
    bool Has(const SElement& element) const; // whether the parts that `element` names exist; kNone names none
    bool HasKey(const SElement& element) const { return element.Key != kNone && Has(element); }
    bool CanMove(const SElement& element) const;
    SLimits GetKeyLimits(const SElement& key) const; // the times between which its neighbours let the key move
    float ClampToView(float time, const SLimits& limits) const;
    float ClampKeyTime(const SElement& key, float time) const { return ClampToView(time, GetKeyLimits(key)); }
    void RequestSelection(const SElement& element);
    SElement OrNone(const SElement& element) const { return Has(element) ? element : SElement(); }
    void MoveKey(const SElement& key, float time);

    // The place of the pointer on the control, and what a press or a drag does.
    GmVec2 GetPointer();
    const SHitArea* FindHit(GmVec2 pointer) const;
    bool HasRange() const { return m_RangeStart != kUnset && m_RangeEnd != kUnset; }
    bool IsInRange(float time) const;
    void ClearRange() { m_RangeStart = m_RangeEnd = kUnset; }
    void ExtendOrClearRange(float time);
    void BeginAction(EAction action, GmVec2 pointer);
    void EndAction();
    void ContinueAction(const SInputValue& event);
    void OnPress(GmVec2 pointer);
    void BeginDrag(GmVec2 pointer, const SHit& hit);
    void GatherKeysInRange();
    void GatherKeysInBlock(const SElement& key);
    void DragTo(GmVec2 pointer, bool isScaling);
    SLimits GetPressedKeyLimits(bool isScaling) const;
    void DragKey(float time, bool isScaling);
    void DragBlock(float time);
    void Zoom(float distance);

    void CreateSampleData() {}
    static void ReadOldColor(CClassicArchive& archive, GmVec4* color, float alpha = 1);
    void ReadOldLook(CClassicArchive& archive);
    void ArchiveLook(CClassicArchive& archive);

    std::weak_ptr<SIo> m_Io;
    float TimeMin = 0, TimeMax = 1; // the times at the left edge and at the right one
    u32 TrackStart = 0, TrackCount = 6;
    float RulerLength = 1000; // how many units the ruler has for one unit of time; unused if the owner sets a SnapRate
    float m_ContentEnd = 0;
    float Width = 1, Height = 0.5f, TrackHeight = 0.05f, BlockHeight = 0.047f, RulerHeight = 0.05f;
    float TimeCursorWidth = 0.05f, TimeCursorHeight = 0.05f;
    float KeyWidth = 0.02f, KeyHeight = 0.047f, KeyHighLightWidth = 0.02f, KeyHighLightHeight = 0.04f;
    GmVec4 RulerLinesColorBig{ 0, 0, 0, 1 }, RulerLinesColorSmall{ 0, 0, 0, 1 }, TrackSeparationColor{ 1, 1, 0, 1 };
    GmVec4 BlockColor{ 0, 0, 1, 1 }; // tools may set it, but blocks are drawn in colours of their own
    GmVec4 TimeCursorLineColor{ 1, 0, 0, 1 }, BgColor{ 0.5f, 0.5f, 0.5f, 1 }, RulerBgColor{ 0.25f, 0.25f, 0.25f, 1 };
    GmVec4 m_TimeCursorHandleColor{ 1, 0, 0, 1 };
    GmVec4 BlockHighLightColor{ 1, 1, 1, 1 }, KeyColor{ 1, 1, 0, 1 }, KeyHighLightColor{ 1, 1, 1, 1 };
    GmVec4 KeyFocusColor{ 1, 1, 1, 1 }, DeadZoneColor{ 0.1f, 0.1f, 0.1f, 0.5f };
    bool m_ShowBlocks = true;
    float Time = 0;

    SElement m_Selected, m_Copied;
    static constexpr float kUnset = -1;
    float m_RangeStart = kUnset, m_RangeEnd = kUnset;

    // Actions of the user, and the state in which the last one began.
    EAction m_Action = kIdle;
    bool m_IsZoomEnabled = true;
    GmVec2 m_PressPointer;
    float m_PressPointerTime = 0, m_PressStart = 0, m_PressSpan = 1;
    u32 m_PressClock = 0;
    SHit m_Pressed;
    float m_PressedTime = 0;             // the time at which the pressed element stood when it was pressed
    std::vector<SKeyTime> m_KeysAtPress; // the pressed key, and the keys of its range or block that may move with it
    SLimits m_ScaleLimits{ 0, 0 };       // the times between which the keys in `m_KeysAtPress` are scaled
    bool m_DragsRange = false;

    std::array<CMwNodRef<CPlugTree>, 4> m_Trees;
    std::vector<SHitArea> m_HitAreas; // the areas that the pointer can hit, as they were last drawn
};
