#include "game/replays/ghost.h"

#include "core/chunk_rows.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/compress.h"
#include "game/replays/ghost_frame.h"
#include "scene/characters/char_vis_instance.h"
#include "scene/characters/toy_character.h"
#include "scene/objects/mobil.h"
#include "scene/scene.h"
#include "scene/vehicles/visuals/car_samples.h"

#include <algorithm>

static void DoZlibSamples(CClassicArchive& archive, SGhostSamples& samples, u32 version)
{
    constexpr int kFast = 1; // a race stands still while its replay is saved, and the file is hardly larger
    DoZlibBlock(archive, kFast, SGhostSamples::kMaxUncompressedBytes,
                [&](CClassicArchive& inner) { samples.Archive(inner, version); });
}

// clang-format off
MW_CLASS_TABLE(CGameGhost) = {
    .ClassId = 0x0303F000,
    .Factory = MwNew<CGameGhost>,
    .Members = {
        VALUE(u32, Duration, .Access = kRead, GET(GetDuration)),
        VALUE(u32, Size, .Access = kRead, GET(GetSize)),
        NODE(RecordMobil, CSceneMobil, .Access = kRead),
        VALUE(bool, IsRecording, .Access = kRead, GET(GetIsRecording)),
        NODE(ReplayMobil, CSceneMobil, .Access = kRead),
        VALUE(bool, IsReplaying, .Access = kRead, GET(GetIsReplaying)),
        VALUE(u32, SavedPeriod, GET(GetSavedPeriod), SET(SetSavedPeriod)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.EditSamples().ReadOldest(archive))},
        {0x001, kReadOnly, RUNS(it.EditSamples().ReadOld(archive, SGhostSamples::kOffsets))},
        {0x002, kReadOnly, RUNS(it.EditSamples().ReadOld(archive, SGhostSamples::kWithFormat))},
        {0x003, kReadOnly, RUNS(it.EditSamples().ReadOld(archive, SGhostSamples::kWithTimes))},
        {0x004, kReadOnly, STORES(it.EditSamples().ClassId)},
        {0x005, kReadOnly, RUNS(DoZlibSamples(archive, it.EditSamples(), SGhostSamples::kWithoutFirstTime))},
        {0x006, kSaved, VERSIONED(SGhostSamples::kCurrent, DoZlibSamples(archive, it.GetSamplesToArchive(archive), version))},
        {0x007, kSaved | kSkippable, RUNS(archive.DoArray(&it.ExtraData.Bytes))},
    },
};
// clang-format on

CGameGhost::~CGameGhost()
{
    StopReplay();
    StopRecording();
}

SGhostSamples& CGameGhost::EditSamples()
{
    if (m_Samples.use_count() > 1) m_Samples = std::make_shared<SGhostSamples>(*m_Samples);
    return *m_Samples;
}

void CGameGhost::StartRecording(CSceneMobil* mobil, u32 startTime)
{
    CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    if (GetIsRecording() || !mobil || !core) return;
    RecordMobil = mobil;
    const bool isSimulated = mobil->GetControlKind() == CSceneMobil::EControl::Physics;
    const u32 period = core->GetRatePeriodOfBuffer(kMomentRecording);
    // `startTime` is when the replay began. A ghost is late if it joins the replay afterwards.
    const bool isLate = startTime != kNone && core->GetGameTime() > startTime + period;
    ClearForAppending(mobil->GetClassId(), u32(GetCarSampleFormat(0)), period, startTime);
    if (mobil->IsKindOf(ClassIdOf<CSceneToyCharacter>)) {
        m_Samples->Format = SGameGhostRecordFormat::kMajor << 16 | SGameGhostRecordFormat::kMinor;
        SGameGhostRecordFormat().WriteToGhost(*this);
    } else if (isSimulated && !isLate) {
        m_Samples->IsFixedPeriod = true;
        m_Samples->Clear();
    }
    m_RecordCommand = &core->GetBuffer(kMomentRecording).AddFastCall(MwBind<&CGameGhost::RecordTick>(*this));
}

void CGameGhost::StopRecording()
{
    if (!GetIsRecording()) return;
    std::exchange(m_RecordCommand, {})->Stop();
    m_RecordStartTime = kNone;
    RecordMobil = nullptr;
}

void CGameGhost::RestartRecording(u32 startTime)
{
    const CMwNodRef<CSceneMobil> mobil = RecordMobil;
    StopRecording();
    StartRecording(mobil.Get(), startTime);
}

// Returns whether the first state of a run is also recorded for its start. A character is first shown some frames after
// the start, and another player's car has the state of a message from shortly before or after it. Without a state for
// the start, films would begin without this player, and a race against the run would show it too early.
static bool CountsForStart(const SGhostSamples& samples, u32 sinceStart)
{
    constexpr s32 kLatest = 1500; // in ms: players send their states every second, or a little later
    return samples.GetCount() == 0 && sinceStart != 0 && s32(sinceStart) < kLatest;
}

// Records the present state of `RecordMobil`. Runs once in each period of kMomentRecording, so several times in a row
// after a long frame.
void CGameGhost::RecordTick()
{
    if (!RecordMobil->IsInScene) return StopRecording();
    if (const auto* const character = NodAs<CSceneToyCharacter>(RecordMobil.Get())) return RecordCharacter(*character);
    const u32 now = CMwCmdBufferCore::s_Instance->SimulationTimeMs;
    SGhostSamples& samples = EditSamples();
    if (samples.Period == 0 || samples.IsFull()) return;
    if (m_RecordStartTime == kNone) m_RecordStartTime = now;
    if (now < m_RecordStartTime) return;
    if (samples.GetCount() != 0) {
        if (now <= m_LastSampleTime) return;
        for (; now - m_LastSampleTime > samples.Period; m_LastSampleTime += samples.Period)
            if (!samples.RepeatLast()) return;
    }

    CClassicBufferMemory state;
    u32 time = 0;
    if (!RecordMobil->WriteState(state, &time, samples.Format) || time == 0) return;
    // The car of another player keeps its state until the next message comes. Each state is recorded once.
    const u32 sinceStart = time - m_RecordStartTime;
    const bool isOfOther = RecordMobil->GetControlKind() != CSceneMobil::EControl::Physics;
    if (isOfOther && CountsForStart(samples, sinceStart)) samples.Add(state.Bytes, 0);
    const bool isOld = !samples.IsFixedPeriod && s32(sinceStart) <= s32(samples.GetLastTime());
    if (isOld || (samples.IsFixedPeriod ? samples.Add(state.Bytes) : samples.Add(state.Bytes, sinceStart)))
        m_LastSampleTime = now;
}

// Records the character as it was last shown, and what has happened to it since the sample before.
void CGameGhost::RecordCharacter(const CSceneToyCharacter& character)
{
    const SCharVisInstance* const shown = character.GetCharVis();
    const u32 time = character.Scene->GetTime();
    if (!shown) return;
    if (m_RecordStartTime == kNone) m_RecordStartTime = time;
    const bool isFirst = m_Samples->GetCount() == 0;
    if (time < m_RecordStartTime || (!isFirst && time <= m_LastSampleTime) || m_Samples->IsFull()) return;

    SGameGhostFrame frame;
    frame.Characters = { shown->State };
    std::ranges::copy_if(shown->RecentEventsToRecord, std::back_inserter(frame.CharacterEvents.Events),
                         [&](const SSceneEvent& event) { return !isFirst && event.Time > m_LastSampleTime; });
    frame.AddTime(-s32(m_RecordStartTime));
    CClassicBufferMemory state;
    CClassicArchive archive(state, CClassicArchive::Writes);
    frame.Archive(archive, {});
    const u32 sinceStart = time - m_RecordStartTime;
    if (CountsForStart(*m_Samples, sinceStart)) AppendSample(0, state.Bytes);
    if (AppendSample(sinceStart, state.Bytes)) m_LastSampleTime = time;
}

void CGameGhost::ClearForAppending(u32 classId, u32 format, u32 period, u32 startTime)
{
    SGhostSamples& samples = EditSamples();
    samples.ClassId = classId;
    samples.Format = format;
    samples.Period = period;
    samples.IsFixedPeriod = false;
    samples.Clear();
    m_RecordStartTime = startTime;
    m_LastSampleTime = 0;
}

bool CGameGhost::AppendSample(u32 timeSinceStart, std::span<const u8> state)
{
    if (!EditSamples().Add(state, timeSinceStart)) return false;
    m_LastSampleTime = timeSinceStart;
    return true;
}

bool CGameGhost::AppendSampleFixed(u32 clockTime, std::span<const u8> state)
{
    constexpr u32 kGap = 10000, kAfterLast = 10;
    SGhostSamples& samples = EditSamples();
    if (samples.Period == 0) return false;
    if (m_RecordStartTime == kNone) m_RecordStartTime = clockTime;
    if (samples.GetCount() != 0) {
        if (clockTime <= m_LastSampleTime) return true;
        // After a gap of kGap or more, the new state is also added right after the last sample. Otherwise the replay
        // would let the object glide to its new place during the gap.
        if (clockTime - m_LastSampleTime >= kGap) samples.Add(state, m_LastSampleTime - m_RecordStartTime + kAfterLast);
    }
    if (!samples.Add(state, clockTime - m_RecordStartTime)) return false;
    m_LastSampleTime = clockTime;
    return true;
}

void CGameGhost::StartReplay(CSceneMobil* mobil, s32 startTime)
{
    ReplayMobil = mobil;
    m_ReplayStartTime = startTime;
    m_ShownSample = {};
    m_IsReplaying = true;
    if (mobil) mobil->SetControlKind(CSceneMobil::EControl::Recorded);
}

void CGameGhost::StopReplay()
{
    m_IsReplaying = false;
    m_ReplayStartTime = -1;
    ReplayMobil = nullptr;
}

void CGameGhost::ReplayAt(s64 timeNs)
{
    const auto place = m_Samples->Locate(timeNs - m_ReplayStartTime * kNsPerMs);
    if (!place || !ReplayMobil) return;
    const auto copy = [&](u32 index) {
        const std::span<const u8> state = m_Samples->Get(index);
        return std::vector<u8>(state.begin(), state.end());
    };
    const auto show = [&](u32 first, u32 second, s64 atNs) {
        CClassicBufferMemory states[] = { CClassicBufferMemory(copy(first)), CClassicBufferMemory(copy(second)) };
        const CSceneMobil::SSample next{ states[1], m_ReplayStartTime + m_Samples->GetTime(second) };
        ReplayMobil->ReadState({ states[0], m_ReplayStartTime + m_Samples->GetTime(first) }, &next,
                               u64(std::max<s64>(atNs, 0)), m_Samples->Format);
    };
    // Samples that a long frame passes over are shown, too, so that what happened in them is heard. If the ghost has
    // moved on by more than kMaxPassed samples, or by more than a second, the samples in between are left out.
    constexpr u32 kMaxPassed = 10, kSecond = 1000;
    const u32 last = std::exchange(m_ShownSample, place->First).value_or(place->First);
    if (place->First > last && place->First - last <= kMaxPassed &&
        m_Samples->GetTime(place->First) - m_Samples->GetTime(last) <= kSecond)
        for (u32 i = last + 1; i < place->First; ++i)
            show(i, i + 1, (m_ReplayStartTime + s64(m_Samples->GetTime(i))) * kNsPerMs);
    show(place->First, place->Second, timeNs);
}
