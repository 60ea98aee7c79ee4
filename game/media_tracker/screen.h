#pragma once

#include "control/editors/time_line.h"
#include "control/lookup.h"

class CControlColorChooser2;
class CControlListCard;
class CGameCtnMediaClip;
class CGameCtnZizuzUzeveda;
class CScene2d;
struct SMediaBlockPanel;

// The buttons, entries and lists of the editor of cut scenes, and its time line. They come from a file; what that lacks
// is left out. All that is seen follows from the editor's state.
class CTrackerScreen {
public:
    explicit CTrackerScreen(CGameCtnZizuzUzeveda& editor);
    CTrackerScreen(const CTrackerScreen&) = delete;
    ~CTrackerScreen();

    void SetShown(bool isShown);
    void Refresh(); // after any change but that of time
    void Update();  // each frame
    void ShowTime(float time);
    void ShowWholeTimeLine();
    void ShowTrackPage(u32 page); // beside the list of tracks
    bool OnInputEvent(const SInputValue& event);
    bool HasFocus() const;
    void ForgetCopyOf(const CGameCtnMediaClip& clip) const; // that goes: nothing of it is pasted elsewhere
    bool IsTimeLineDragged() const { return m_TimeLine && m_TimeLine->IsDragging(); }
    CControlContainer* FindPanel(const SMediaBlockPanel& panel) const; // null for none
    void FocusName(const char* list, u32 row) const;                   // to be changed
    void ToggleAdvancedFrame() const;
    CControlContainer* GetRoot() const { return m_Root.Get(); }

private:
    class CTimeLineIo;
    struct SControlRow;
    static const SControlRow s_Rows[];
    struct SBound {
        CMwNodLink<CControlBase> Control;
        const SControlRow* Row;
        u32 Command; // that it runs; beyond the last one: none
    };

    void BindControls();
    void BindDetails(); // screen_details.cpp
    void RefreshDetails() const;
    void RefreshLists();
    void RefreshFrames() const;
    void SetFrameVisible(const char* frame, bool isVisible) const;
    void OnTextColor(GmColor color, bool isDragging);
    void OnFadeColor(GmColor color, bool isDragging);
    void OnTrailColor(GmColor color, bool isDragging);

    CGameCtnZizuzUzeveda& m_Editor;
    CMwNodRef<CScene2d> m_Scene; // "InterfaceScene"
    CMwNodRef<CControlContainer> m_Root;
    std::vector<SBound> m_Bound;
    std::vector<std::pair<CMwNodLink<CControlBase>, bool (*)(const CGameCtnZizuzUzeveda&)>> m_Details;
    const std::unique_ptr<CTimeLineIo> m_Io;
    CMwNodLink<CControlTimeLine2> m_TimeLine;
    CMwNodLink<CControlListCard> m_Clips, m_Tracks;
    CMwNodLink<CControlColorChooser2> m_TextColor, m_FadeColor, m_TrailColor;
};
