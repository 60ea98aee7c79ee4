/*
 * Keeps the playing time of a sound: Start resets it, and Advance moves it on at the speed of the
 * pitch, then wraps it for endless sounds or stops the others at their end.
 */
#include "audio/voice.h"

#include "audio/sound.h"

#include <algorithm>
#include <cmath>

std::vector<SAudioTrack> CAudioVoice::GetTracks() const
{
    std::vector<SAudioTrack> tracks;
    m_Sound.GetTracks(&tracks);
    return tracks;
}

void CAudioVoice::Start()
{
    Stop();
    m_Sound.OnStart();
    m_IsPlaying = true;
    SetPlayCursor(0);
}

float CAudioVoice::GetDuration() const
{
    float duration = 0;
    for (const SAudioTrack& track : GetTracks())
        if (track.File) duration = std::max(duration, track.File->GetDuration());
    return duration;
}

std::vector<CPlugFileSnd*> CAudioVoice::CollectFileSnds() const
{
    std::vector<CPlugFileSnd*> files;
    for (const SAudioTrack& track : GetTracks())
        if (track.File) files.push_back(track.File);
    return files;
}

void CAudioVoice::Advance(float seconds)
{
    if (!m_IsPlaying) return;
    m_Cursor += seconds * m_Pitch;
    if (m_Sound.IsEndless()) {
        const float duration = GetDuration();
        // With 2 seconds of sound, 5.5 becomes 1.5. A duration of 0 would give NaN.
        if (duration > 0) m_Cursor = std::fmod(m_Cursor, duration);
    } else if (HasEnded())
        Stop();
}
