#pragma once

#include "core/commands/routine.h"
#include "core/nod_link.h"
#include "core/text/text.h"
#include "game/media_tracker/shoot_params.h"

enum class EMediaSampleCount : u32 {}; // the samples of a pixel on each axis, as an index in kSampleCounts
template <>
inline constexpr SMwEnum EnumOf<EMediaSampleCount> = { "", { "1x", "4x", "9x", "25x", "49x", "100x", "196x" } };

// Lets the user say how a video or a picture is made.
class CGameDialogShootParams : public CMwNod {
    MW_CLASS(CGameDialogShootParams, CMwNod)

    enum class EKind { Video, Picture };
    // `duration` is how long the clip lasts, in seconds. If the user enters no duration, the dialog estimates from
    // `duration` how long it takes to shoot the video.
    CGameDialogShootParams(CMwNodRef<CGameCtnMediaShootParams> params, EKind kind, float duration,
                           CHmsViewport* viewport);
    ~CGameDialogShootParams() override;
    void Bind(CControlContainer* frame); // releases the controls if `frame` is null

    // Lets the user change `params`. Returns false if the user cancels. If the dialog is missing, returns true and
    // changes nothing.
    static CMwRoutineOf<bool> Ask(CGameCtnApp& app, CMwNodRef<CGameCtnMediaShootParams> params, EKind kind,
                                  float duration);

private:
    static EMediaSampleCount ToIndex(u32 perAxis);
    static u32 ToCountPerAxis(EMediaSampleCount index);
    u32 GetWidth() const;
    u32 GetHeight() const;
    void SetWidth(u32 width);
    void SetHeight(u32 height);
    EMediaSampleCount GetVideoHqSampleCount() const { return ToIndex(m_Params->HqSampleCountPerAxe); }
    void SetVideoHqSampleCount(EMediaSampleCount index);
    EMediaSampleCount GetDofSampleCount() const { return ToIndex(m_Params->DofSampleCount); }
    void SetDofSampleCount(EMediaSampleCount index);
    CFastStringInt GetEstimatedTime() const;
    // For members whose values need no conversion. SetCount also turns 0 into 1.
    template <auto Field> auto Get() const { return m_Params.Get()->*Field; }
    template <auto Field, class V> void Set(V value)
    {
        m_Params.Get()->*Field = value;
        ShowFittingControls();
    }
    template <auto Field> bool GetReflects() const { return CanDrawFineReflects() && m_Params.Get()->*Field; }
    template <auto Field> void SetCount(u32 count) { m_Params.Get()->*Field = count > 0 ? count : 1; }
    void OnOk() { Answer(1); }
    void OnCancel() { Answer(2); }
    void Answer(u32 answer);
    bool IsFullScreen() const;
    bool CanDrawFineReflects() const; // whether the renderer can draw fine reflections
    void ShowFittingControls() const; // shows the controls that fit m_Kind and the settings

    const CMwNodRef<CGameCtnMediaShootParams> m_Params;
    const EKind m_Kind;
    const float m_ClipDuration;
    const CMwNodLink<CHmsViewport> m_Viewport;
    CMwNodLink<CControlContainer> m_Frame;
    CMwNodLink<CGameCtnMenus> m_Menus;
};
