#pragma once

#include "control/editors/time_line.h"
#include "control/lookup.h"

class CControlColorChooser2;
class CControlListCard;
class CGameCtnMediaClip;
class CGameCtnZizuzUzeveda;
class CScene2d;
struct SMediaBlockPanel;

// The screen of the editor of cut scenes: buttons, entries, lists and the time line. The controls come from a file, and
// any of them may be missing.
class CTrackerScreen {
public:
    explicit CTrackerScreen(CGameCtnZizuzUzeveda& editor);
    CTrackerScreen(const CTrackerScreen&) = delete;
    ~CTrackerScreen();

    void SetShown(bool isShown);
    void Refresh(); // to be called when something that the screen shows has changed, such as the selection
    void Update();  // called in each frame
    void ShowTime(float time);
    void ShowWholeTimeLine();
    void ScrollTimeLineToTrackPage(u32 page);
    bool OnInputEvent(const SInputValue& event);
    bool HasFocus() const;
    // Must be called before `clip` is removed, so that none of its blocks can be pasted elsewhere.
    void ForgetCopyOf(const CGameCtnMediaClip& clip) const;
    bool IsTimeLineDragged() const { return m_TimeLine && m_TimeLine->IsDragging(); }
    CControlContainer* FindPanel(const SMediaBlockPanel& panel) const; // null if the screen has no such panel
    void FocusName(const char* list, u32 row);                         // lets the user change the name in this row
    void ToggleAdvancedFrame() const;
    CControlContainer* GetRoot() const { return m_Root.Get(); }

private:
    class CTimeLineIo;
    struct SControlRow;
    static const SControlRow s_Rows[];
    struct SBound {
        CMwNodLink<CControlBase> Control;
        const SControlRow* Row;
        u32 Command; // the command that the control runs, or kCommandCount for none
    };

    void BindControls();
    void BindSpecialControls(); // defined in screen_details.cpp
    void RefreshSpecialControls() const;
    void RefreshLists();
    void RefreshFrames() const;
    void SetFrameVisible(const char* frame, bool isVisible) const;
    void OnValueTyped(CControlEntry*);
    void OnNameTyped(CControlEntry* entry);
    void OnTextColor(GmColor color, bool isSameDrag);
    void OnFadeColor(GmColor color, bool isSameDrag);
    void OnTrailColor(GmColor color, bool isSameDrag);

    CGameCtnZizuzUzeveda& m_Editor;
    CMwNodRef<CScene2d> m_Scene; // the 2D scene in which all controls of the editor stand
    CMwNodRef<CControlContainer> m_Root;
    std::vector<SBound> m_Bound;
    std::vector<std::pair<CMwNodLink<CControlBase>, bool (*)(const CGameCtnZizuzUzeveda&)>> m_ConditionalControls;
    const std::unique_ptr<CTimeLineIo> m_Io;
    CMwNodLink<CControlTimeLine2> m_TimeLine;
    CMwNodLink<CControlListCard> m_Clips, m_Tracks;
    CMwNodLink<CControlColorChooser2> m_TextColor, m_FadeColor, m_TrailColor;
};
