#pragma once

#include "core/nod_link.h"
#include "plug/anim/anim_phased_clip_ref.h"
#include "plug/physics/gm_surf.h"

#include <deque>

class CGameControlEdit;
class CGameEditorAnimClip;
enum class EGameControlDragPhase : u32;
struct SEditorHelperDrawContext;
struct SInputValue;

// Edits the triggers of a spot: capsules in the scene, in which characters begin to use the spot. The user selects,
// moves and turns the triggers, and changes their size with Ctrl.
class CGameEditorTrigger : public CMwNod {
    MW_CLASS(CGameEditorTrigger, CMwNod)

    struct SHost {
        CMwNodLink<CInputPort> InputPort = {};
        CMwNodLink<CSceneCamera> Camera = {};
        CMwNodLink<CGameScene> GameScene = {};
        CMwNodLink<CGameEditorAnimClip> ClipEditor = {}; // has the orbital camera and the undo stack
        GmVec3 ItemPosition = {};                        // the position of the item that the triggers belong to
        CMwId Spot = {};
    };
    CGameEditorTrigger();
    explicit CGameEditorTrigger(const SHost& host);
    ~CGameEditorTrigger() override;

    const CFastBuffer<SPlugAnimPhasedClipRef>& GetTriggers() const { return m_Triggers; }
    void SetTriggers(std::span<const SPlugAnimPhasedClipRef> triggers);
    // Returns the location of the first trigger in the last selection, else of the first one in the list, else of the
    // item.
    GmIso4 GetLastSelectedLocation() const;
    void ArchiveState(CClassicArchive& archive);

    bool OnInput(const SInputValue& event); // returns true if the input was meant for the triggers
    void ReleaseHeldInputs();               // ends drags; called when the inputs pass to other code, or back
    bool IsBusy() const;
    void Update();
    void Draw(const SEditorHelperDrawContext& context) const;

    enum EAction : u32 { AddTrigger, RemoveTrigger, CenterCameraOnSelection, DrawHelp, kActionCount };
    void RunAction(u32 action);

private:
    struct SAction;
    static const SAction s_Actions[kActionCount];

    void Synchronise();
    GmVec3 GetSelectionCenter() const;
    GmIso4 GetLocation(const SPlugAnimPhasedClipRef& trigger) const;
    void OnSelectionChanged();
    // makes a drag one step for undo; returns true if `phase` is Update
    bool TrackDragForUndo(EGameControlDragPhase phase);
    void OnMoveDrag(EGameControlDragPhase phase, const GmVec3& change);
    void OnRotateDrag(EGameControlDragPhase phase, const GmVec3& drag);
    void AddAtPointer();
    void RemoveSelected();
    void CenterCamera();
    void ToggleHelp() { m_ShowsHelp = !m_ShowsHelp; }

    const SHost m_Host;
    CFastBuffer<SPlugAnimPhasedClipRef> m_Triggers, m_DragStart;
    CFastBuffer<u32> m_Selection;
    u32 m_LastSelected = 0;
    bool m_ShowsHelp = false;
    std::vector<u32> m_ActionQueue;
    CMwNodRef<CGameControlEdit> m_Gizmos;
    std::deque<GmSurfCapsule> m_Capsules; // one for each trigger, to be picked
};
