// What the time line of the clip editor shows and changes: the keys of the present layer. In the EffectorLayer, each
// effector has a track of its own. The keys of any other layer lie on one track.
#include "control/editors/time_line.h"
#include "game/asset_editors/animation/clip_keys.h"
#include "game/asset_editors/animation/editor_anim_clip.h"

class CGameEditorAnimClip::CTimeLineIo : public CControlTimeLine2::SIo {
public:
    explicit CTimeLineIo(CGameEditorAnimClip& editor) : m_Editor(editor) {}

    u32 GetTrackCount() override { return u32(m_Editor.m_KeyTimes.size()); }
    bool IsTrackReadOnly(u32) override { return false; }
    u32 GetBlockCount(u32) override { return 1; }
    float GetBlockStart(u32, u32) override { return 0; }
    float GetBlockEnd(u32, u32) override { return m_Editor.GetClipDuration(); }
    void GetBlockColor(u32, u32, GmColor* color) override { *color = {}; }
    u32 GetKeyCount(u32 track, u32) override { return u32(m_Editor.m_KeyTimes[track].size()); }
    float GetKeyTime(u32 track, u32, u32 key) override { return m_Editor.m_KeyTimes[track][key]; }

    void ChangeTime(float time) override { m_Editor.SetTime(time); }
    void SetBlockStart(u32, u32, float) override {}
    void SetKeyTime(u32 track, u32 block, u32 key, float time) override
    {
        m_Editor.MoveKey(track, GetKeyTime(track, block, key), time);
    }
    void Select(s32 track, s32 block, s32 key) override
    {
        if (key >= 0) m_Editor.SetTime(GetKeyTime(u32(track), u32(block), u32(key)));
    }
    void PickKey(u32 track, u32 block, u32 key) override
    {
        m_Editor.CopyKey(GetKeyTime(track, block, key), m_Editor.State.Time);
    }
    void Copy(s32, s32, s32) override {}
    void Paste(s32, s32, s32) override {}

private:
    CGameEditorAnimClip& m_Editor;
};

void CGameEditorAnimClip::CreateTimeLineIo()
{
    UpdateKeyTimes();
    CControlTimeLine2* const timeLine = m_Screen.TimeLine.Get();
    if (!timeLine) return;
    constexpr u32 kSnapRate = 30;
    m_TimeLineIo = std::make_shared<CTimeLineIo>(*this);
    m_TimeLineIo->SnapRate = State.Options.SnapOnFrame ? kSnapRate : 0;
    timeLine->SetIo(m_TimeLineIo.get());
    timeLine->SetShowBlocks(false); // hides the blocks, because each row has only one, which is the whole clip
    const u32 count = u32(m_KeyTimes.size());
    if (count == 1)
        timeLine->SetTrackLook(count, 0.04f, { 0.03f, 0.03f }, { 0.04f, 0.04f });
    else
        timeLine->SetTrackLook(count, 0.008f, { 0.008f, 0.008f }, { 0.012f, 0.012f });
}

void CGameEditorAnimClip::UpdateKeyTimes()
{
    const ELayer layer = State.Options.GetLayer();
    SPlugAnimEditionClip* const clip = GetClip();
    const bool hasChannels = layer == ELayer::EffectorLayer && clip;
    m_KeyTimes.assign(hasChannels ? std::max<size_t>(clip->EffectorOffsets.List.size(), 1) : 1, {});
    if (!clip) return;
    if (layer == ELayer::AuxLayer && !clip->Auxiliary.PosX) { // an old clip, from before clips had this track
        constexpr GmTransQuat kFirst{ {}, { 1, 0, 0 } };
        clip->Auxiliary.CreateCurves(kFirst);
        clip->AddAuxKey(0, kFirst);
    }
    for (u32 track = 0; track < m_KeyTimes.size(); ++track) m_KeyTimes[track] = clip->GetKeyTimes(layer, track);
}

static s32 FindKeyAt(std::span<const float> times, float time)
{
    const SFastKeyTimes keys =
        times.empty() ? SFastKeyTimes() : SFastKeyTimes(&times[0], sizeof times[0], u32(times.size()));
    return FindKeyNearTime(keys, time, kAnimKeyTimeTolerance);
}

bool CGameEditorAnimClip::CanEditNow() const { return State.PlayRate == 0 && !State.Options.RemoveRootMotion; }

// If several effectors have a key at the present time, the time line marks only one of them.
void CGameEditorAnimClip::UpdateTimeLine() const
{
    CControlTimeLine2* const timeLine = m_Screen.TimeLine.Get();
    if (!timeLine) return;
    CControlTimeLine2::SElement marked;
    for (u32 track = 0; CanEditNow() && track < m_KeyTimes.size() && marked.Key < 0; ++track)
        if (const s32 key = FindKeyAt(m_KeyTimes[track], State.Time); key >= 0) marked = { s32(track), 0, key };
    timeLine->SetSelection(marked);
    timeLine->SetContentEnd(GetClipDuration());
    timeLine->SetTime(State.Time);
}

// Takes an undo state in the first call of a drag, and none in the later calls, so that the whole drag is one step.
void CGameEditorAnimClip::TrackTimeLineDragForUndo()
{
    if (m_TimeLineDrag) return;
    m_TimeLineDrag = STimeLineDrag{ m_LastFrameState.Time };
    TakeUndoState();
}

void CGameEditorAnimClip::MoveKey(u32 track, float from, float to)
{
    SPlugAnimEditionClip* const clip = GetClip();
    if (!clip || from == to) return;
    const ELayer layer = State.Options.GetLayer();
    if (m_Screen.TimeLine && m_Screen.TimeLine->IsDragging()) {
        TrackTimeLineDragForUndo();
        m_TimeLineDrag->HasMovedKey = true;
    } else {
        TakeUndoState();
    }
    const bool isChannel = layer == ELayer::EffectorLayer;
    SetTime(MoveKeys(isChannel ? clip->GetChannelCurves(layer, track) : clip->GetCurves(layer), from, to));
    m_LastFrameState.Time = State.Time; // undo treats the new time as a part of the same step
    UpdateOldTrackMarks(layer);
    UpdateKeyTimes();
}
