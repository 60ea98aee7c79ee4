/*
 * Starts, stops and seeks a sound, and keeps the start time that tells whether it counts as
 * playing. The audible work is left to Voice, which may be null, so each method checks it before
 * use. Play() stores the time and the distance before it starts the voice, and Stop() clears its
 * state even when no voice is left.
 */
#include "audio/sound.h"

#include "audio/port.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CAudioSound) = {
    .ClassId = 0x10003000,
    .Members = {
        VALUE(bool, IsPlaying, .Access = kRead, GET(IsPlaying)),
        VALUE(bool, IsActuallyPlaying, .Access = kRead, GET(IsActuallyPlaying)),
        ROW(Play, EMwParam::Action, .Access = kWrite, .Call = ActionOf<&Self::PlayAgain>(&Self::PlayAgain)),
        ACTION(Stop),
        ACTION(RefreshStaticProperties),
        NODE(PlugSound, CPlugSound, .Access = kRead),
        FIELD(UseLowQuality),
        FIELD(PriorityAdjustement),
        FIELD(BalanceGroup),
        FIELD(AudioGroupId),
        VALUE(float, PlayCursor, GET(GetPlayCursor), SET(SetPlayCursor)),
        VALUE(float, PlayCursorUi, .Min = 0, .Max = 1, GET(GetPlayCursorUi), SET(SetPlayCursorUi)),
        FIELD(Pan, .Min = -1, .Max = 1),
        DECIBELS(VolumedB, Volume, -42, 6),
        FIELD(Pitch, .Min = 0, .Max = 5),
        FIELD(Position),
        FIELD(Direction),
        FIELD(Velocity),
    },
};
// clang-format on

CAudioSound::CAudioSound(CPlugSound& resource, CAudioPort& port) : PlugSound(&resource), m_Port(port) {}

void CAudioSound::Play(float unusedValue)
{
    constexpr u32 kMomentMs = 50;
    if (!Voice) return; // the port has destroyed this sound, or is gone itself
    // At least 1, because a start time of 0 means that the sound is not playing.
    const u32 now = std::max(m_Port.GetTimeMs(), 1u);
    // Without IsPlaying(), a first start at 30 ms would be refused, since 30 - 0 is within
    // kMomentMs.
    if (IsPlaying() && now - m_StartTimeMs <= kMomentMs) return;
    PlayParam = unusedValue;
    m_StartTimeMs = now;
    Distance = m_Port.GetDistance(*this); // for sounds that choose their recording by the distance
    Voice->Start();
}

void CAudioSound::Stop()
{
    // This comes first, because IsPlaying() turns false once m_StartTimeMs is 0.
    if (IsPlaying() && Voice) Voice->Stop();
    m_StartTimeMs = 0;
    PlayParam = -1;
    Fade = {};
}

void CAudioSound::SetPlayCursor(float seconds)
{
    if (Voice) Voice->SetPlayCursor(std::max(0.f, seconds)); // also turns NaN into 0
}

void CAudioSound::RefreshStaticProperties()
{
    if (Voice) Voice->RefreshStaticProperties();
}

float CAudioSound::GetPlayCursorUi() const
{
    const float duration = Voice ? Voice->GetDuration() : 0;
    return duration > 0 ? GetPlayCursor() / duration : 0;
}

void CAudioSound::SetPlayCursorUi(float part)
{
    const float duration = Voice ? Voice->GetDuration() : 0;
    // The factor keeps the cursor short of the end: part 1 of a 10 s sound gives 9.99 s.
    if (duration > 0 && IsPlaying()) SetPlayCursor(part * duration * 0.999f);
}
