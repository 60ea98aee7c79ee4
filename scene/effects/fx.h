#pragma once

#include "core/nod_link.h"
#include "hms/view/viewport.h"

// One step that a camera's picture takes between the scene and the screen. Without a renderer it only keeps its values.
class CSceneFx : public CMwNod {
    MW_CLASS(CSceneFx, CMwNod)

    virtual bool IsAlwaysActive() const { return false; } // wherever it can be
    virtual bool IsAllowedWithoutVisVolume() const { return false; }
    virtual bool CanBeActive() const;
    virtual void CreateResources() {}
    // Draws the node's input, changed, into the target's destination. An effect that cannot do its work passes the
    // input on.
    virtual void Render(CSceneFxNod& nod, CHmsTextureTarget& target) = 0;
    virtual void OnActiveChanged(bool /*isActive*/) {}
    virtual void Follow(const CSceneFx& /*other*/) {} // one of the same class, for which this one stands in

    virtual void SetIntensity(float intensity) { Intensity = intensity; }
    bool SetLevel(u32 level); // false: there is none, or the device cannot do it
    u32 GetLevel() const { return m_Level; }

    float Intensity = 1;
    bool WantPreLoad = false; // resources are made before the effect is first active
    CMwNodLink<CHmsViewport> Viewport = GetVisionViewport(0);

protected:
    virtual std::span<const u32> GetLevels() const { return {}; } // the least device for each; none: any level will do
    virtual void OnLevelChanged(u32 /*level*/, u32 /*formerLevel*/) {}
    static const CSystemConfigDisplay* GetDisplaySettings(); // null outside an application
    static bool ArePostEffectsEnabled();                     // by these
    // So many MiB for 1024 x 768 pixels, and as many more as the screen is larger.
    bool HasVideoMemory(u32 mib) const;
    u32 GetDeviceLevel() const { return Viewport ? Viewport->Device.EffectLevel : 0; }

    u32 m_Level = 0;
};
