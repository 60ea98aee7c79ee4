#pragma once

#include "hms/view/camera.h"

#include <algorithm>

// How far apart the two eyes of a viewport are, and where their pictures go.
class CHmsStereo {
public:
    // `diagonal` is in metres. The larger the screen, the smaller the share of its width that lies between the eyes.
    void SetScreenDiagonal(float diagonal, SHmsNat2 size)
    {
        EyeSeparation = GetEyeSeparationTimesDiagonal(size) / diagonal;
    }
    float GetScreenDiagonal(SHmsNat2 size) const { return GetEyeSeparationTimesDiagonal(size) / EyeSeparation; }

    void SetStereoStrength(float strength) { m_Strength = std::clamp(strength, 0.f, 1.f); } // as the player wants it
    // Things at this distance appear to lie on the screen, unless a clip or the camera gives another distance.
    void SetDefaultConvergence(float distance) { m_DefaultConvergence = std::max(distance, 1e-7f); }
    void SetStereoSeparation(bool isForced, float scale) { m_ForcedScale = isForced ? std::max(scale, 1e-5f) : -1; }
    // For clips: replaces the strength and the screen distance that the player wants, until ResetStereo().
    void ForceStereo(float strength, float convergence)
    {
        m_ForcedStrength = std::clamp(strength, 0.f, 1.f);
        m_ForcedConvergence = std::max(convergence, 1e-7f);
    }
    void ResetStereo() { m_ForcedStrength = m_ForcedConvergence = -1; }

    float GetStereoStrength() const { return m_ForcedStrength >= 0 ? m_ForcedStrength : m_Strength; }
    float GetStereoSeparation() const
    {
        return (m_ForcedScale > 0 ? m_ForcedScale : UserScale) * EyeSeparation * GetStereoStrength();
    }
    float GetStereoConvergence(const CHmsCamera& camera) const
    {
        if (m_ForcedConvergence > 0) return m_ForcedConvergence;
        return camera.StereoScreenDist >= 0 ? camera.StereoScreenDist : m_DefaultConvergence;
    }

    float EyeSeparation = 0.1f, UserScale = 1;
    bool IsOutputEnabled = false, IsSuspended = false, IsSideBySide = false;
    GmScaleOffset2 EyeRect; // maps the screen onto the part that shows the picture of the eye that is being drawn

    // The state of the stereoscopy effect.
    bool IsEffectActive = false;
    u32 EffectOutput = 0, EffectSplit = 0;

private:
    static constexpr float kEyeDistance = 0.0613f;
    // Returns the distance between the eyes as a share of the screen's width, for a diagonal of 1 m.
    static float GetEyeSeparationTimesDiagonal(SHmsNat2 size)
    {
        return kEyeDistance * std::hypot(float(size.x), float(size.y)) / float(size.x);
    }

    float m_Strength = 1, m_DefaultConvergence = 8;
    float m_ForcedScale = -1, m_ForcedStrength = -1, m_ForcedConvergence = -1; // negative: not given
};
