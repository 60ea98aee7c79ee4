#include "motion/cmd_base.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_real.h"
#include "motion/player.h"

#include <algorithm>
#include <cmath>

// clang-format off
MW_CLASS_TABLE(CMotionCmdBaseParams) = {
    .ClassId = 0x0802D000,
    .Factory = MwNew<CMotionCmdBaseParams>,
    .Members = {
        FIELD(TimeUnit),
        VALUE(float, Period, GET(GetPeriod), SET(SetPeriod)),
        FIELD_AS(Phase, Rhythm.Phase),
    },
    .Chunks = {{0x000, kSaved, STORES(it.Rhythm.PeriodMs, it.Rhythm.Phase)}},
};

#define OWN_FIELDS it.m_OwnRhythm.PeriodMs, it.m_OwnRhythm.Phase, it.WaveType, it.IsOnce
MW_CLASS_TABLE(CMotionCmdBase) = {
    .ClassId = 0x08029000,
    .Factory = MwNew<CMotionCmdBase>,
    .Members = {
        VALUE(float, Period, GET(GetPeriodSeconds), SET(SetPeriodSeconds)),
        VALUE(float, Phase, GET(GetPhase), SET(SetPhase)),
        VALUE(float, Value, .Access = kRead, GET(GetValue)),
        FIELD(WaveType),
        FIELD(IsOnce),
        FIELD(NormedValue, .Access = kRead),
        FIELD(IsAbsolutePhase),
        FIELD(LoopCount, .Access = kRead),
        NODE(CmdBaseParams, CMotionCmdBaseParams, SET(SetCmdBaseParams)),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(OWN_FIELDS)},
        {0x001, kReadOnly, STORES(OWN_FIELDS, it.IsAbsolutePhase)},
        {0x002, kSaved, RUNS(DoFields(archive, OWN_FIELDS, it.IsAbsolutePhase); it.ArchiveCmdBaseParams(archive))},
        {0x0802A000, kReadOnly, RUNS(it.ReadOld(archive, 0))},
        {0x0802A001, kReadOnly, RUNS(it.ReadOld(archive, 1))},
        {0x0802A002, kReadOnly, RUNS(it.ReadOld(archive, 2))},
        {0x0802A003, kReadOnly, RUNS(it.ReadOld(archive, 3))},
    },
};
// clang-format on

u32 SMotionRhythm::GetOffsetMs() const
{
    return TruncateToMs((Phase >= 0 && Phase <= 1 ? Phase : Phase - std::floor(Phase)) * float(GetPeriodMs()));
}

// Stores `offset` as a phase from which GetOffsetMs() gets the same number of milliseconds. One millisecond less could
// put the motion before the start of its period. The next frame would then count a loop that did not happen.
void SMotionRhythm::SetOffsetMs(double offset)
{
    Phase = float(offset / GetPeriodMs());
    while (Phase < 1 && GetOffsetMs() < std::floor(offset)) Phase = std::nextafter(Phase, 1.f);
}

float CMotionCmdBaseParams::GetUnitMs() const
{
    constexpr float kUnitsMs[] = { 1, 1000, 60'000, 3'600'000, 86'400'000 };
    return kUnitsMs[u32(std::min(TimeUnit, EMotionTimeUnit::Day))];
}

static float Wave(EMotionWave type, float x)
{
    switch (type) {
    case EMotionWave::Sin:
        return std::sin(x * (2 * kPi)) * 0.5f + 0.5f;
    case EMotionWave::Triangle:
        return x < 0.5f ? 2 * x : 2 - 2 * x;
    case EMotionWave::Square:
        return x < 0.5f ? 0 : 1;
    case EMotionWave::InverseSawTooth:
        return 1 - x;
    default:
        return x;
    }
}

static bool IsSawTooth(EMotionWave type)
{
    return type == EMotionWave::SawTooth || type > EMotionWave::InverseSawTooth;
}

// Finds the present period, and returns how much of it has passed, from 0 to 1.
float CMotionCmdBase::Locate()
{
    const u64 position = GetTimePlusOffsetMs();
    m_IndexedPeriodMs = GetRhythm().GetPeriodMs();
    m_PeriodIndex = position / m_IndexedPeriodMs;
    return float(u32(position % m_IndexedPeriodMs)) / float(m_IndexedPeriodMs);
}

void CMotionCmdBase::Start()
{
    if (IsStarted()) return;
    CMwCmd::Start();
    SMotionRhythm& rhythm = GetRhythm();
    const u32 period = rhythm.PeriodMs = rhythm.GetPeriodMs(), now = GetTime();
    if (!IsAbsolutePhase)
        rhythm.SetOffsetMs(u32(m_ResumePositionMs < now ? period - (now - m_ResumePositionMs) % period
                                                        : (m_ResumePositionMs - now) % period));
    m_IsOver = false;
    LoopCount = 0;
    NormedValue = Wave(WaveType, Locate());
}

void CMotionCmdBase::Stop()
{
    if (!IsStarted()) return;
    CMwCmd::Stop();
    LoopCount = 0;
    m_ResumePositionMs = GetTimePlusOffsetMs();
}

void CMotionCmdBase::Run()
{
    // The motion has just ended. Further steps of the simulation in this frame must not change its last value, which
    // the tracks still need.
    if (m_IsOver) return;
    const u64 formerIndex = m_PeriodIndex;
    const u32 formerPeriod = m_IndexedPeriodMs;
    float x = Locate();
    const s64 passed = m_IndexedPeriodMs == formerPeriod ? s64(m_PeriodIndex - formerIndex) : 0;
    LoopCount = u32(std::max<s64>(passed, 0));
    if (IsOnce && LoopCount > 0) {
        x = 1;
        m_IsOver = Player;
        if (Player) Player->ScheduleStop();
    } else if (IsSawTooth(WaveType))
        m_TotalWrapCount += u32(passed); // gets smaller if the clock was set back, because `passed` is negative then
    NormedValue = Wave(WaveType, x);
}

void CMotionCmdBase::SetClock(EMwClock clock)
{
    const bool restarts = IsStarted() && clock != m_Clock;
    if (restarts) Stop();
    m_Clock = clock;
    if (restarts) Start();
}

void CMotionCmdBase::SetPeriod(u32 ms)
{
    const u32 former = m_OwnRhythm.GetPeriodMs(), period = std::max(ms, 1u), now = GetTime();
    const float phase = IsRealValid(m_OwnRhythm.Phase) ? m_OwnRhythm.Phase : 0;
    const auto wrap = [](double value, double length) { return value - std::floor(value / length) * length; };
    const double position = wrap(now % former + double(WrapRealToRange(phase, 0, 1) * float(former)), former);
    m_OwnRhythm.PeriodMs = period;
    m_OwnRhythm.SetOffsetMs(wrap(position * period / former - now % period, period));
    m_ResumePositionMs = m_ResumePositionMs % former * period / former;
    Locate();
}

void CMotionCmdBase::SetPhase(float phase)
{
    if (!IsAbsolutePhase && IsStarted()) return;
    m_OwnRhythm.Phase = ClampReal(phase, 0, 1);
    if (IsAbsolutePhase) return;
    m_ResumePositionMs = m_OwnRhythm.GetOffsetMs();
    NormedValue = Wave(WaveType, m_OwnRhythm.Phase);
}

void CMotionCmdBase::SetCmdBaseParams(CMotionCmdBaseParams* params)
{
    CmdBaseParams = params;
    if (params) IsAbsolutePhase = true;
    Locate();
}

void CMotionCmdBase::ArchiveCmdBaseParams(CClassicArchive& archive)
{
    archive.DoNodRef(&CmdBaseParams);
    if (!archive.IsWriting) SetCmdBaseParams(CmdBaseParams.Get());
}

// Reads the chunks of a former class, which stored a length and a speed instead of the period, and a start within that
// length instead of the phase.
void CMotionCmdBase::ReadOld(CClassicArchive& archive, u32 chunk)
{
    const float length = float(ReadField<u32>(archive)), speed = ReadField<float>(archive);
    m_OwnRhythm.PeriodMs = speed != 0 ? TruncateToMs(length / speed) : SMotionRhythm().PeriodMs;
    if (chunk >= 1) DoFields(archive, WaveType);
    if (chunk >= 2) DoFields(archive, IsOnce);
    if (chunk < 3) return;
    const float start = float(ReadField<s32>(archive));
    m_OwnRhythm.Phase = length != 0 ? start / length : 0;
}
