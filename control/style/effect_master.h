#pragma once

#include "control/style/effect.h"
#include "core/buffer.h"

// Says which effect plays at which event of a control.
class CControlEffectMaster : public CMwNod {
    MW_CLASS(CControlEffectMaster, CMwNod)

    CControlEffect* EffectByEvent(u32 event) const; // null for none
    u32 GetPossibleEventCount() const;

    CMwNodRef<CControlEffect> FocusEffect, FocusGainedEffect, FocusLostEffect;
    CMwNodRef<CControlEffect> FocusGainedByAnotherEffect, FocusLostByAnotherEffect;
    CMwNodRef<CControlEffect> SleepingEffect, ShowingEffect, HidingEffect, ActionEffect, ManagedEffect;
    CMwNodRef<CMwRefBuffer> SpecialEffect;
    bool UseRefBBox = true, ShowActivated = true, HideActivated = true;
};

// The effects of one control: the waiting events, the running effect, and the copies of the control's trees that the
// effect changes.
class CControlEffectState : public std::enable_shared_from_this<CControlEffectState> {
public:
    // If `runsByItself` is set, the effects advance in each frame. Otherwise they only advance when RunManagedEffect is
    // called.
    CControlEffectState(CControlBase& control, CControlEffectMaster& master, bool runsByItself = true);
    ~CControlEffectState();

    // Returns true if the event has an effect, which now waits for its turn. `isHideCountedByRoot` only matters for
    // kEffectHiding. It means that the control's menu page has counted the effect in its `PendingCount`, which is
    // lowered again when the hide ends or is cancelled.
    bool PostEvent(u32 event, bool isHideCountedByRoot = true);
    void Update();
    bool StartEffect(u32 event, u32 startTime, bool isLooping);
    bool RunManagedEffect(float seconds); // returns true when the effect has ended
    void MarkTreesDirty() { m_AreTreesDirty = true; }
    void NotifyChildPlaced(std::span<const u32> path, GmIso4& location);

    CControlEffectMaster* GetMaster() const { return m_Master.Get(); }
    CPlugTree* GetSourceTree() const { return m_SourceTree.Get(); }
    CPlugTree* FindCopy(const CPlugTree& source) const;
    bool MovesChildren() const { return m_Current && m_Current->Effect->MovesChildren(); }
    bool IsHiding() const { return m_IsHiding; } // the hiding effect waits or runs
    void CompleteHide();
    u32 GetChosenEvent() const { return m_ChosenEvent; }
    std::vector<u32> GetQueue() const;

private:
    enum class ERun { Running, Ending, Ended };
    struct SQueued {
        u32 Event, PostTime;
    };
    struct SEffect {
        CMwNodRef<CControlEffect> Effect;
        std::unique_ptr<SParamEffect> Param; // null if there is no effect, or if the effect does not accept the control
    };
    struct SCopy {
        CMwNodRef<CPlugTree> Source, Copy;
    };
    bool Unqueue(u32 event);
    void CancelHide();
    void SwitchEffectIfDue();
    void StartQueuedOrIdleEffect(bool isFocused);
    void RunCurrent();
    void StopCurrent();
    bool UpdateCopies();
    void CopyFlagsTo(CPlugTree& display) const;

    CControlBase& m_Control;
    const CMwNodRef<CControlEffectMaster> m_Master;
    CMwNodRef<CMwCmdFastCall> m_Command;
    std::vector<SEffect> m_EffectByEvent; // one for each event
    u32 m_ChosenEvent = kEffectSleeping;  // the event that was chosen last to play its effect, if it has one
    std::vector<SQueued> m_Queue;         // oldest first
    ERun m_Run = ERun::Ended;
    SEffect* m_Current = nullptr;
    bool m_IsLooping = true;
    u32 m_StartTime = 0; // in ms; 0: the first frame of the effect sets it
    bool m_IsHiding = false;
    CMwNodLink<CMwNod> m_RootCountingHide; // the menu page that waits for the end of the hide; null if none does
    // Set when the control has been hidden because its menu page closes. The control's idle effects then do not play,
    // because they would show the control again.
    bool m_IsHiddenWithMenu = false;
    const CMwNodRef<CPlugTree> m_SourceTree;
    std::vector<SCopy> m_Copies;
    bool m_AreTreesDirty = true;
};
