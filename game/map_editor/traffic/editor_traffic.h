#pragma once

#include "game/map_editor/parts.h"
#include "game/map_editor/traffic/tool_view.h"
#include "plug/traffic/traffic_graph.h"

class CGameOutlineBox;
class CPlugSpline3D;

// Draws the lanes of a map: several side by side, with a cursor for each. The cursors snap to the places where blocks
// connect. The tool also gives objects of the traffic their paths and zones, and lets cars drive to see how it works
// out.
class CGameCtnEditorTraffic : public CMapEditorTool {
    MW_CLASS(CGameCtnEditorTraffic, CMwNod)

    CGameCtnEditorTraffic();
    ~CGameCtnEditorTraffic() override;

    void Start(CGameCtnEditorCommon& editor) override;
    void Stop() override;
    void Update(const SEditorHelperDrawContext& context) override;
    bool OnInputEvent(const SInputValue& event) override;
    void OnTrafficArticleChosen() override { NewTrafficElement(); }

    // The current lanes, which the user draws, follow one another in the graph's list of lanes. When their number
    // changes, the last lanes of the graph become the current ones.
    void SetCursorNumberOfLanes(u32 count);
    void CycleCurrentLane();
    void NewCurrentLanes();
    void DeleteCurrentLanes();
    GmVec3 GetLaneCursor(u32 lane) const;

    void StartTrafficPreview();
    void StopTrafficPreview();

    // Paths and zones are named by the index of their descriptor in the map's list.
    static constexpr u32 kNone = 0xFFFFFFFF;
    void NewTrafficElement(); // adds a path or a zone for the chosen object
    void SelectZone(u32 elementIndex);
    u32 GetCurrentElement() const { return m_CurrentElement; }

private:
    using CLanes = std::vector<CPlugSpline3D*>;

    CLanes GetCurrentLanes() const; // empty if one of the lanes is missing
    void SelectLastLanes();
    void OnLanesChanged();

    void UpdateCursor();
    void MagnetizeCursorToClip();
    struct SPassingPoint {
        GmVec3 Position, YawPitchRoll;
        bool IsInAir;
    };
    // where the cell under the cursor can connect to others
    std::vector<SPassingPoint> GetPassingPointsAtCursor() const;
    s32 FindPickedKey() const;
    bool OnUndo(const SInputValue& event);
    bool IsNewestKeyOn(const CLanes& lanes) const;
    bool OnClickInInsertionMode(const SInputValue& event);
    bool ChangeCursorByKey(const SInputValue& event);
    bool OnDrag(const SInputValue& event);
    void PlaceKeys();
    void RemoveLastKeys();

    void DrawCursors(CPlugVisualIndexedLines& lines) const;
    void RunPreview(u32 timeMs);
    void UpdatePreviewButtons() const;

    CGameCtnChallenge* GetMap() const;
    void ZonesChanged();
    void RemoveElement(u32 index);
    void RemoveElementsLackingSquares();
    void RefreshZoneBoxes();
    void FocusEntry(u32 row, const char* entry);
    void EditSpeed(u32 row) { FocusEntry(row, "EntrySpeed"); }
    void EditName(u32 row) { FocusEntry(row, "EntryTrafficName"); }

    CMwNodRef<CPlugTrafficGraph> TrafficGraph; // the lanes of the map
    float PhyPeriod = 0.01f;                   // length of a step of the preview, in seconds
    float PickKeyRadius = 3;
    float CursorVerticalOffsetMin = 1, CursorVerticalStep = 1, CursorRotationStep = kPi / 12, CursorLanesSpacing = 7;
    bool DrawClipsPassingPoints = true;
    bool EnableClipsMagnetization = true;
    float MagnetizationRadius = 6, AirClipYIncr = 1.5f;
    bool EnableSplinesBoundariesEdition = false; // false: the ends of lanes cannot be dragged
    bool IsInsertionMode = false;
    u32 CurrentGraphSplineBaseIndex = kNone, CursorNumberOfLanes = 1;
    GmVec3 CursorCenterWorldPos;
    float CursorVerticalOffset = 1, CursorYaw = 0;
    GmVec3 MagnetCursorYawPitchRoll;

    CMwNodLink<CGameCtnEditorCommon> m_Editor; // null while the tool is stopped
    std::unique_ptr<CShownHelper> m_ShownLanes;
    std::unique_ptr<CHiddenControls> m_HiddenDuringPreview; // only exists while the preview runs
    bool m_IsSnappedToClip = false, m_AreLanesOutdated = false;
    s32 m_PickedKey = -1, m_DraggedKey = -1; // the index of a key, which is the same in all current lanes
    // for each click that has placed keys on the lanes, the first of these lanes
    std::vector<CMwNodRef<CPlugSpline3D>> m_PlacedOn;
    u32 m_CurrentElement = kNone;
    CMwNodRef<CGameOutlineBox> m_CurrentZoneBox, m_OtherZonesBox;
    std::optional<u32> m_LastFrameMs; // when the last frame was, in ms
    double m_PreviewLag = 0;          // how far the preview is behind, in seconds
};
