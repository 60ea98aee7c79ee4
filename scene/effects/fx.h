#pragma once

#include "core/nod_link.h"
#include "hms/view/viewport.h"

// An effect: one step that a camera's picture takes between the scene and the screen. Without a renderer, an effect
// only keeps its values.
class CSceneFx : public CMwNod {
    MW_CLASS(CSceneFx, CMwNod)

    // Returns true if the effect is active wherever it can be, without being switched on.
    virtual bool IsAlwaysActive() const { return false; }
    virtual bool IsAllowedWithoutVisVolume() const { return false; }
    virtual bool CanBeActive() const;
    virtual void CreateResources() {}
    // Draws the picture with this effect into the target's destination. An effect that cannot do its work passes the
    // node's input on.
    virtual void Render(CSceneFxNod& nod, CHmsTextureTarget& target) = 0;
    virtual void OnActiveChanged(bool /*isActive*/) {}
    // Takes over some settings of an effect of the same class, for which this one stands in.
    virtual void CopySettingsFrom(const CSceneFx& /*other*/) {}

    virtual void SetIntensity(float intensity) { Intensity = intensity; }
    bool SetLevel(u32 level); // returns false if GetLeastDeviceLevels forbids the level on this device

    float Intensity = 1;
    bool WantPreLoad = false; // resources are made before the effect is first active
    CMwNodLink<CHmsViewport> Viewport = GetVisionViewport(0);

protected:
    // The least GetDeviceLevel() with which each level of the effect can be active. CanBeActive may ask for more.
    virtual std::span<const u32> GetLeastDeviceLevels() const { return {}; }
    virtual void OnLevelChanged(u32 /*level*/, u32 /*formerLevel*/) {}
    static const CSystemConfigDisplay* GetDisplaySettings(); // null outside an application
    static bool ArePostEffectsEnabled();                     // whether the display settings enable post effects
    // Returns whether the video memory suffices for the effect. On a larger screen, the effect needs accordingly more.
    bool HasVideoMemoryForScreen(u32 mibFor1024x768) const;
    u32 GetDeviceLevel() const { return Viewport ? Viewport->Device.EffectLevel : 0; }

    u32 m_Level = 0;
};
