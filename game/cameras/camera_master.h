#pragma once

#include "game/cameras/camera_effects.h"
#include "game/cameras/control_camera.h"

constexpr u32 kNoCam = 0xFFFFFFFF;
inline const CMwId kDefaultCam("<Default>"); // stands for the master's DefaultCameraId

// Has several cameras, shows one of them or a fixed view, and moves smoothly from one to the other. `GlobalEffects`
// change all that the master shows.
class CGameControlCameraMaster : public CMwNod {
    MW_CLASS(CGameControlCameraMaster, CMwNod)

    // A view to switch from or to.
    struct SCamOrFixedView {
        SCamOrFixedView(u32 cam) : Cam(cam) {}
        SCamOrFixedView(const SCameraDesc& desc) : IsFixed(true), Desc(desc) {}

        u32 Cam = kNoCam;
        bool IsFixed = false;
        SCameraDesc Desc;
    };

    void Clear();
    void Shutdown();

    // Returns false, and changes nothing, if a camera does not exist. A switch during another one begins at the current
    // view.
    virtual bool Switch(const SCamOrFixedView& from, const SCamOrFixedView& to, u32 durationMs);
    bool SwitchToCamera(u32 index, u32 durationMs); // starts from the view that is shown now
    void EndSwitch();
    void Deactivate(); // ends a switch; nothing is shown any more

    void Tick(u32 timeMs, float period) { Update(timeMs, period), UpdateSwitch(period); }
    void Update(u32 timeMs, float period);
    void UpdateSwitch(float period); // `period` is negative while time runs backwards
    // Fills `state`, or only its `Desc` during a switch. Returns false if nothing is shown.
    bool GetCameraState(SGameCameraState* state) const;
    bool OnInputEvent(const SInputValue& event);

    CGameControlCamera* GetCam(u32 index) const; // null if there is no such camera
    CGameControlCamera* GetCurrentCam() const { return GetCam(CurrentCam); }
    u32 GetCurrentCamIndex() const { return CurrentCam; }
    u32 IndexOfCamById(CMwId id) const;
    CGameControlCamera* FindCamById(CMwId id) const { return GetCam(IndexOfCamById(id)); }
    void ResetAllCams();

    void ApplyGlobalEffects(SGameCameraState* state) const;
    void AddGlobalEffect(CGameControlCameraEffect& effect) { GlobalEffects->AddEffect(effect); }
    void RemoveGlobalEffect(const CGameControlCameraEffect& effect) { GlobalEffects->RemoveEffect(effect); }
    void RestartGlobalEffects();

    bool HasFixedDesc = false; // `FixedDesc` is shown instead of a camera
    SCameraDesc FixedDesc;
    CFastBuffer<CMwNodRef<CGameControlCamera>> ManagedCams;
    const CMwNodRef<CGameControlCameraEffectGroup> GlobalEffects = new CGameControlCameraEffectGroup;
    CMwId DefaultCameraId;

private:
    CGameControlCameraEffectGroup* GetGlobalEffects() const { return GlobalEffects.Get(); }
    struct SViewWithCam {
        SCameraDesc GetDesc() const;
        bool IsGone() const { return !View.IsFixed && !Cam; }

        SCamOrFixedView View = kNoCam;
        CMwNodRef<CGameControlCamera> Cam;
    };
    SViewWithCam GetViewWithCam(const SCamOrFixedView& view) const
    {
        return { view, view.IsFixed ? nullptr : GetCam(view.Cam) };
    }
    void Show(const SViewWithCam& next);
    bool StepSwitchAndCheckEnd(float period);

    u32 CurrentCam = kNoCam;
    bool IsSwitching = false;

    // The two sides of a switch. During the switch, `CurrentCam` or `FixedDesc` is the destination already.
    SViewWithCam m_From, m_To;
    SCameraDesc m_SwitchDesc; // during a switch, the view between those of the two sides
    // Whether the switch began during another one. Such a switch starts at `m_ChainStart`, the view that was shown when
    // the switch began. `m_ChainStart` moves along with the camera of `m_From`.
    bool m_IsChained = false;
    SCameraDesc m_ChainStart;
    GmVec3 m_ChainOffsetFromCamera;
    float m_Duration = 0, m_Elapsed = 0; // how long the switch takes, and how long ago it began, in seconds
};
