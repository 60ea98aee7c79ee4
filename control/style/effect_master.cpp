/*
 * Chooses which effect a control plays at each event and runs it on copies of the control's
 * drawing, so that the source trees stay as they were drawn. PostEvent only fills a queue. Update,
 * called by a frame command, refreshes the copies, lets SwitchEffectIfDue move on from the present
 * effect, and then evaluates and applies the current one. `m_Run` goes from Running to Ended,
 * either directly or through Ending, and the next event is only chosen once it is Ended. A managed
 * effect skips the queue: StartEffect must have succeeded before RunManagedEffect can advance it.
 */
#include "control/style/effect_master.h"

#include "control/container.h"
#include "core/chunk_rows.h"
#include "core/commands/clock.h"
#include "core/commands/cmd.h"
#include "core/commands/frame_moments.h"
#include "core/ref_buffer.h"
#include "plug/geometry/visuals/visual_2d.h"

#include <algorithm>

// clang-format off
#define EFFECTS it.FocusEffect, it.FocusGainedEffect, it.FocusLostEffect, it.FocusGainedByAnotherEffect, \
    it.FocusLostByAnotherEffect, it.SleepingEffect, it.ShowingEffect, it.HidingEffect, it.ActionEffect

// The order of EFFECTS is the order in which the chunks store the effects, so it must stay as it
// is. It differs from the order of the event numbers: here SleepingEffect comes before
// ShowingEffect, in EffectByEvent it comes after HidingEffect.
MW_CLASS_TABLE(CControlEffectMaster) = {
    .ClassId = 0x0701C000,
    .Factory = MwNew<CControlEffectMaster>,
    .Members = {
        NODE(FocusEffect, CControlEffect),
        NODE(FocusGainedEffect, CControlEffect),
        NODE(FocusLostEffect, CControlEffect),
        NODE(FocusGainedByAnotherEffect, CControlEffect),
        NODE(FocusLostByAnotherEffect, CControlEffect),
        NODE(SleepingEffect, CControlEffect),
        NODE(ShowingEffect, CControlEffect),
        NODE(HidingEffect, CControlEffect),
        NODE(ActionEffect, CControlEffect),
        NODE(ManagedEffect, CControlEffect),
        FIELD(UseRefBBox),
        FIELD(ShowActivated),
        FIELD(HideActivated),
        NODE(SpecialEffect, CMwRefBuffer),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(EFFECTS)},
        {0x001, kReadOnly, STORES(bool(), u32())},
        {0x002, kSaved, STORES(EFFECTS, it.ManagedEffect)},
        {0x003, kSaved, STORES(it.SpecialEffect)},
    },
};
// clang-format on

CControlEffect* CControlEffectMaster::EffectByEvent(u32 event) const
{
    // The event number is the index here, so this order must match the numbers of the kEffect
    // constants.
    const CMwNodRef<CControlEffect>* const effects[] = {
        &FocusEffect,
        &FocusGainedEffect,
        &FocusLostEffect,
        &FocusGainedByAnotherEffect,
        &FocusLostByAnotherEffect,
        &ShowingEffect,
        &HidingEffect,
        &SleepingEffect,
        &ActionEffect,
        &ManagedEffect,
    };
    // Fails to compile if an event is added below kEffectSpecial without a row above.
    static_assert(std::size(effects) == kEffectSpecial);
    // Ten numbers, 0 to 9, have a member of their own. Event 10 is entry 0 of `SpecialEffect`,
    // event 12 is entry 2.
    if (event < kEffectSpecial) return effects[event]->Get();
    CMwNod* const special = SpecialEffect ? SpecialEffect->GetAt(event - kEffectSpecial) : nullptr;
    return NodAs<CControlEffect>(special);
}

u32 CControlEffectMaster::GetPossibleEventCount() const
{
    return kEffectSpecial + (SpecialEffect ? SpecialEffect->GetCount() : 0);
}

// Only these effects give way in SwitchEffectIfDue when the control gains the focus or asks for
// another idle event.
static bool IsLoopingKind(u32 event) { return event == kEffectSleeping || event >= kEffectSpecial; }

// The table of effects is sized and filled once, here. `m_Current` points into it, so it must not
// be resized while an effect is current. An effect that does not accept the control leaves its
// entry empty, and StartEffect then refuses that event.
CControlEffectState::CControlEffectState(CControlBase& control, CControlEffectMaster& master, bool runsByItself)
    : m_Control(control), m_Master(&master), m_SourceTree(new CPlugTree)
{
    m_EffectByEvent.resize(master.GetPossibleEventCount());
    for (u32 event = 0; event < m_EffectByEvent.size(); ++event) {
        CControlEffect* const effect = master.EffectByEvent(event);
        if (effect && effect->AcceptsControl(control)) m_EffectByEvent[event] = { effect, effect->NewParam(control) };
    }
    if (!runsByItself) return;
    m_Command = new CMwCmdFastCall(MwBind<&CControlBase::UpdateEffect>(control));
    m_Command->SelectBuffer(kMomentTrees);
    m_Command->Start();
}

// Stops the command first, so that no frame update is started for a state that is going away. The
// current effect then gets its OnStop while the copies still exist. Finally the copies leave the
// display tree, which keeps the flags of the source tree.
CControlEffectState::~CControlEffectState()
{
    if (m_Command) m_Command->Stop();
    StopCurrent();
    CPlugTree* const display = m_Control.GetDisplayTree();
    for (const SCopy& copy : m_Copies)
        if (CPlugTree* parent = copy.Copy->GetParent()) parent->DeleteChild(copy.Copy.Get());
    if (display) CopyFlagsTo(*display);
}

void CControlEffectState::CopyFlagsTo(CPlugTree& display) const
{
    display.Flags.IsPickable = m_SourceTree->Flags.IsPickable;
    display.Flags.IsVisible = m_SourceTree->Flags.IsVisible;
    // The display tree never takes part in collisions, whatever the source tree says.
    display.Flags.IsCollidable = false;
}

// The queue of events whose effects have not begun.

bool CControlEffectState::Unqueue(u32 event)
{
    const auto found = std::ranges::find(m_Queue, event, &SQueued::Event);
    if (found == m_Queue.end()) return false;
    m_Queue.erase(found);
    return true;
}

std::vector<u32> CControlEffectState::GetQueue() const
{
    std::vector<u32> events;
    for (const SQueued& queued : m_Queue) events.push_back(queued.Event);
    return events;
}

bool CControlEffectState::PostEvent(u32 event, bool isHideCountedByRoot)
{
    // CancelHide can change the control's visibility, and the control may then let go of this
    // object. The extra reference keeps it alive until the return, and requires that a shared_ptr
    // already owns it.
    const auto held = shared_from_this();
    const bool hasEffect = m_Master->EffectByEvent(event);
    if (event == m_ChosenEvent && m_Run == ERun::Running) {
        if (event == kEffectShowing) CancelHide(); // drops a hide that has not begun yet
        return false;
    }
    // An event waits at most once, and the first post keeps its place and its time.
    if (std::ranges::count(m_Queue, event, &SQueued::Event)) return false;
    // Refuses the hiding effect while Update plays no queued effects, because the control would then never be hidden.
    if (event == kEffectHiding && (!m_Command || m_ChosenEvent == kEffectManaged)) return false;
    m_IsHiddenWithMenu = false;
    // These six events form the pairs 1 and 2, 3 and 4, 5 and 6. For event 5, (5 - 1) ^ 1 is 5,
    // plus 1 gives 6; for event 6, (6 - 1) ^ 1 is 4, plus 1 gives 5. They are queued even without
    // an effect: they can still cancel their opposite and make the running effect end, and
    // StartQueuedOrIdleEffect drops them later.
    if (event >= kEffectFocusGained && event <= kEffectHiding) {
        // Removes the opposite event, such as kEffectShowing for kEffectHiding, if it still waits.
        bool isCancelled = Unqueue(((event - 1) ^ 1) + 1);
        if (event == kEffectFocusLost && Unqueue(kEffectFocus)) isCancelled = true;
        if (event == kEffectShowing) CancelHide();
        // The two opposite events cancel each other out, so neither of them plays.
        if (isCancelled) return false;
    } else if (!hasEffect)
        return false;
    // The time is kept because the start delay of the effect counts from the post, not from the
    // end of the effect before it.
    m_Queue.push_back({ event, MwGetTime(EMwClock::Computer) });
    if (event == kEffectHiding && hasEffect) {
        m_IsHiding = true;
        if (isHideCountedByRoot) m_RootCountingHide.SetNod(&m_Control.GetRoot());
    }
    // Any other event takes precedence over an idle effect that still waits. The sleeping effect
    // comes back by itself once the queue is empty, if it is the control's idle event.
    if (m_Queue.back().Event != kEffectSleeping) Unqueue(kEffectSleeping);
    if (event == kEffectHiding && hasEffect) UnfocusGone(m_Control); // nobody can use a control that goes away
    return hasEffect;
}

void CControlEffectState::CompleteHide()
{
    // Clearing the flag first makes a second call return at once, so the hide is completed and
    // counted only once.
    if (!std::exchange(m_IsHiding, false)) return;
    Unqueue(kEffectHiding);
    const auto control = Hold(&m_Control);
    // The control may no longer need to be hidden. If a menu page still counted the hide, the flag
    // set below keeps the idle effects still until another event is accepted or the hide is
    // cancelled.
    if (m_Control.MustHide())
        m_Control.UpdateVisibility(true);
    else
        m_IsHiddenWithMenu = bool(m_RootCountingHide);
    auto* const root = NodAs<CControlContainer>(m_RootCountingHide.Nod());
    m_RootCountingHide.SetNod(nullptr);
    // The page is told last, after the visibility has been settled. The test keeps the count from
    // going below zero.
    if (root && root->PendingCount > 0) --root->PendingCount;
}

// Called when the control is shown again: nothing waits for its hiding effect any more, and its idle effects may play
// again.
void CControlEffectState::CancelHide()
{
    CompleteHide();
    m_IsHiddenWithMenu = false;
}

void CControlEffectState::SwitchEffectIfDue()
{
    // An ended effect makes room for the next one. An ending effect is left alone until it reaches
    // its end, so a loop of 2 s that is interrupted at 0.5 s still plays for 1.5 s.
    const bool isFocused = m_Control.IsVisualFocus();
    if (m_Run == ERun::Ended) return StartQueuedOrIdleEffect(isFocused);
    if (m_Run == ERun::Ending) return;
    if (!m_Queue.empty() || m_Control.IsActuallyHidden())
        m_Run = ERun::Ending;
    else if (IsLoopingKind(m_ChosenEvent)) {
        // Posting does not end the loop yet: the next Update finds the queue filled and sets
        // Ending. kEffectFocusGained is queued even if it has no effect, and that is enough to end
        // the loop and let the focus effect follow.
        const u32 idle = m_Control.GetIdleEffectEvent();
        if (isFocused)
            PostEvent(kEffectFocusGained);
        else if (idle != m_ChosenEvent) {
            PostEvent(idle);
            if (m_Queue.empty()) m_Run = ERun::Ending; // without an effect for `idle`, the present one just ends
        }
    } else if (m_ChosenEvent == kEffectFocus && !isFocused)
        PostEvent(kEffectFocusLost);
}

void CControlEffectState::StartQueuedOrIdleEffect(bool isFocused)
{
    while (!m_Queue.empty() && !m_Master->EffectByEvent(m_Queue[0].Event)) m_Queue.erase(m_Queue.begin());
    // The loop above guarantees that the first event has an effect, which the delay check below
    // relies on.
    const bool isQueued = !m_Queue.empty();
    u32 event = isFocused ? u32(kEffectFocus) : m_Control.GetIdleEffectEvent();
    if (isQueued) {
        const SQueued& next = m_Queue[0];
        // While the delay lasts, `m_Run` stays Ended and nothing else is chosen. The former effect
        // stays current, so its last values remain on the copies.
        if (MwGetTime(EMwClock::Computer) - next.PostTime <
            m_Master->EffectByEvent(next.Event)->GetStartDelay(next.Event))
            return;
        event = next.Event;
    }
    const u32 former = std::exchange(m_ChosenEvent, event);
    // `next` refers to this entry, so its event had to be read before.
    if (isQueued) m_Queue.erase(m_Queue.begin());
    // The hiding effect has played to its end, or was skipped, and something else follows: now the
    // control is really hidden. This must come before `isStill` is computed, because CompleteHide
    // may change both conditions it reads.
    if (former == kEffectHiding && event != kEffectShowing && event != kEffectHiding) CompleteHide();
    const bool isStill = !isQueued && (m_Control.IsActuallyHidden() || m_IsHiddenWithMenu);
    if (isStill || !m_Master->EffectByEvent(event)) return StopCurrent();
    if (event == kEffectShowing && !m_Master->ShowActivated) return;
    // If `HideActivated` is off, no effect plays. A later call of this function completes the hide, unless the control
    // is shown again first.
    if (event == kEffectHiding && !m_Master->HideActivated) return;
    // Only an effect that was chosen without the queue loops. A queued one plays once.
    StartEffect(event, MwGetTime(EMwClock::Computer), !isQueued);
}

// Starting and running the effects.

bool CControlEffectState::StartEffect(u32 event, u32 startTime, bool isLooping)
{
    m_ChosenEvent = event;
    m_Run = ERun::Ended;
    // On failure `m_Run` is already Ended, so the next Update can choose again, and the former
    // effect stays current without being stopped.
    if (event >= m_EffectByEvent.size() || !m_EffectByEvent[event].Param) return false;
    // The former effect gets its OnStop before the new one gets its OnStart, so two effects never
    // hold the control at once.
    StopCurrent();
    m_Current = &m_EffectByEvent[event];
    m_Current->Effect->OnStart(m_Control, *m_Current->Param);
    m_IsLooping = isLooping;
    m_StartTime = startTime;
    m_Run = ERun::Running;
    return true;
}

void CControlEffectState::StopCurrent()
{
    // `m_Current` is cleared before the call, so OnStop runs once for each start.
    if (SEffect* current = std::exchange(m_Current, nullptr)) current->Effect->OnStop(m_Control, *current->Param);
}

void CControlEffectState::Update()
{
    if (m_ChosenEvent == kEffectManaged) return;
    // Switching effects can hide the control and replace its effect state. Both objects are held
    // so that the comparison below still has something to compare.
    const auto held = shared_from_this();
    const auto control = Hold(&m_Control);
    // A starting effect should find copies of the present drawing. The second call below takes in
    // what the switch itself has changed.
    bool isChanged = UpdateCopies();
    SwitchEffectIfDue();
    if (m_Control.EffectState != held) return; // the control has other effects now, or none
    isChanged |= UpdateCopies();
    // An ended effect is applied again when the copies have been refreshed, because that resets
    // them to the source and would lose its last values.
    if (m_Current && (m_Run != ERun::Ended || isChanged)) RunCurrent();
}

void CControlEffectState::RunCurrent()
{
    // In ms: after so long, a continuous effect starts anew, because a float of seconds becomes less exact with time.
    constexpr u32 kLongest = 300000;
    CControlEffect& effect = *m_Current->Effect;
    SParamEffect& param = *m_Current->Param;
    if (m_Run != ERun::Ended) {
        const u32 now = MwGetTime(EMwClock::Computer);
        // A start time of 0 makes this frame the first one, so the effect begins at 0 s even if it
        // was started some time before.
        if (m_StartTime == 0 || (effect.IsContinousEffect && now - m_StartTime > kLongest)) m_StartTime = now;
        if (effect.Evaluate(m_Control, param, float(now - m_StartTime) * 0.001f)) {
            if (!m_IsLooping || m_Run == ERun::Ending)
                m_Run = ERun::Ended;
            else if (!effect.IsContinousEffect) {
                // The loop restarts exactly at zero and drops the overshoot: with a length of 1000
                // ms and a frame at 1016 ms, it goes on from 0, not from 16. The second Evaluate
                // makes this frame show the first values instead of the last.
                m_StartTime = now;
                effect.Evaluate(m_Control, param, 0);
            }
        }
    }
    // Also runs in the frame in which the effect ends, so its final values are shown.
    effect.Apply(m_Control, param);
}

bool CControlEffectState::RunManagedEffect(float seconds)
{
    // Update ignores managed effects, so the copies have to be brought up to date here.
    m_Run = ERun::Running;
    UpdateCopies();
    if (!m_Current) return false;
    // At -10000 or less the time is not evaluated. The values from the last evaluation are applied
    // again and the effect does not count as finished.
    const bool isFinished = seconds > -10000 && m_Current->Effect->Evaluate(m_Control, *m_Current->Param, seconds);
    m_Current->Effect->Apply(m_Control, *m_Current->Param);
    return isFinished;
}

void CControlEffectState::NotifyChildPlaced(std::span<const u32> path, GmIso4& location)
{
    if (!m_Current) return;
    // The cast is not checked, so this must only be called for the state of a container.
    auto& container = static_cast<CControlContainer&>(m_Control);
    m_Current->Effect->ApplyToChildLocation(container, path, *m_Current->Param, location);
}

// Copies of the control's drawing, which the effects change.

// Updates a copy from its source. Returns false if the copy must be made anew.
static bool Refresh(const CPlugTree& source, CPlugTree& copy)
{
    const auto &from = source.GetChilds(), &to = copy.GetChilds();
    // A different structure, shader or material cannot be carried over in place, and a source with
    // a surface is copied anew each time.
    if (from.size() != to.size() || source.Shader != copy.Shader || source.Material != copy.Material ||
        source.Surface || bool(source.Visual) != bool(copy.Visual))
        return false;
    if (source.Visual) {
        const auto* const drawn = NodAs<CPlugVisual2D>(source.Visual.Get());
        auto* const shown = NodAs<CPlugVisual2D>(copy.Visual.Get());
        if (!drawn || !shown || drawn->GetOwnVertexCount() != shown->GetOwnVertexCount()) return false;
        // Overwrites positions and colours alike, which undoes what an effect did to the vertices
        // of the copy.
        std::ranges::copy(drawn->GetVertexArray(), shown->GetVertexArray().begin());
        const auto uvs = drawn->FindVertexData<GmVec2>(TexCoordUsage(0));
        const auto copied = shown->FindVertexData<GmVec2>(TexCoordUsage(0));
        for (u32 i = 0; i < std::min(uvs.Count, copied.Count); ++i) copied[i] = uvs[i];
        shown->SetIsGeometryStatic(false);
        shown->ComputeBBox();
        shown->MarkChanged();
    }
    // A failure deeper down can leave the copy half updated. UpdateCopies then replaces the whole
    // copy.
    for (size_t i = 0; i < from.size(); ++i)
        if (!Refresh(*from[i], *to[i])) return false;
    copy.Location = source.Location;
    copy.Flags = source.Flags;
    copy.Flags.IsCollidable = false;
    return true;
}

static CMwNodRef<CPlugTree> CopyDrawing(const CPlugTree& source)
{
    const CMwNodRef<CPlugTree> copy = source.Copy(true);
    for (CPlugTree* tree : copy->GetHierarchy()) {
        tree->SetGenerator(nullptr, false);
        // The copy needs a visual of its own, because Refresh and the effects write into its
        // vertices and must not change the source.
        if (tree->Visual) tree->Visual = tree->Visual->NewInstance();
    }
    copy->Flags.IsCollidable = false;
    return copy;
}

bool CControlEffectState::UpdateCopies()
{
    CPlugTree* const display = m_Control.GetDisplayTree();
    // Without a display tree the flag stays set, so the copies are made at the first call that
    // finds one.
    if (!m_AreTreesDirty || !display) return false;
    std::vector<SCopy> copies;
    for (const CMwNodRef<CPlugTree>& source : m_SourceTree->GetChilds()) {
        CMwNodRef<CPlugTree> copy = FindCopy(*source);
        if (!copy || !Refresh(*source, *copy)) copy = CopyDrawing(*source);
        copies.push_back({ source, copy });
    }
    // Copies whose source is gone, or which had to be made anew, are not in the new list and leave
    // the display tree. A reused copy still has its parent and is not added twice.
    for (const SCopy& old : m_Copies)
        if (!std::ranges::count(copies, old.Copy, &SCopy::Copy)) display->DeleteChild(old.Copy.Get());
    for (const SCopy& copy : copies)
        if (!copy.Copy->GetParent()) display->AddChild(copy.Copy.Get());
    m_Copies = std::move(copies);
    CopyFlagsTo(*display);
    display->PruneVisibilityFlags();
    display->UpdateBBox();
    m_AreTreesDirty = false;
    // The effect is told last, when FindCopy already returns the new copies.
    if (m_Current) m_Current->Effect->OnTreesRebuilt(m_Control, *m_Current->Param);
    return true;
}

// Compares addresses, and only knows the direct children of the source tree. Gives null for a tree
// deeper down.
CPlugTree* CControlEffectState::FindCopy(const CPlugTree& source) const
{
    const auto found = std::ranges::find(m_Copies, &source, [](const SCopy& copy) { return copy.Source.Get(); });
    return found == m_Copies.end() ? nullptr : found->Copy.Get();
}
