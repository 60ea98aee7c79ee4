/*
 * Lets the user choose the settings for a video or a screen shot and waits for the answer. Ask
 * creates the dialog, binds it to a menu frame and suspends until the menus deliver an answer.
 * Bind connects controls to members by name through kControls, and the members read and write the
 * shared CGameCtnMediaShootParams directly, so edits reach it before the user answers.
 * ShowFittingControls hides what does not suit the kind of shot or the number of samples. The
 * caller of Ask learns only whether to go on.
 */
#include "game/media_tracker/shoot_dialog.h"

#include "control/lookup.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_frame.h"
#include "hms/view/video_output.h"
#include "hms/view/viewport.h"

#include <algorithm>
#include <cmath>

// EMediaSampleCount values are positions in this table, so its order matters, and the limit in
// ToCountPerAxis must follow its length. The counts are per axis: 3 means 9 samples for a pixel,
// 14 means 196.
constexpr u32 kSampleCounts[] = { 1, 2, 3, 5, 7, 10, 14 }; // how many samples a pixel can have on each axis

// clang-format off
#define PARAM(type, name, field) PARAM_BY(Get, type, name, field)
// Takes the getter as a parameter so that the reflection options can be read through GetReflects
// while they are written like the other fields.
#define PARAM_BY(get, type, name, field) VALUE(type, name, GET(get<&CGameCtnMediaShootParams::field>), \
    .Set = SetterOf<&Self::Set<&CGameCtnMediaShootParams::field, type>>(&Self::Set<&CGameCtnMediaShootParams::field, type>))
#define COUNT(name) VALUE(u32, name, GET(Get<&CGameCtnMediaShootParams::name>), SET(SetCount<&CGameCtnMediaShootParams::name>))

// The member names are what kControls refers to by string, so a rename has to be made in both
// tables.
MW_CLASS_TABLE(CGameDialogShootParams) = {
    .ClassId = 0x030E7000,
    .Members = {
        PARAM(float, Duration, Duration),
        COUNT(VideoFps),
        VALUE(u32, Width, GET(GetWidth), SET(SetWidth)),
        VALUE(u32, Height, GET(GetHeight), SET(SetHeight)),
        COUNT(TileCountX),
        COUNT(TileCountY),
        PARAM(bool, TileSplit, TileSplit),
        PARAM(bool, VideoHq, Hq),
        VALUE(EMediaSampleCount, VideoHqSampleCount, GET(GetVideoHqSampleCount), SET(SetVideoHqSampleCount)),
        PARAM(bool, Sharpen, Sharpen),
        PARAM(bool, VideoHqMB, HqMB),
        PARAM(bool, VideoHqDOF, HqDof),
        VALUE(EMediaSampleCount, DofSampleCount, GET(GetDofSampleCount), SET(SetDofSampleCount)),
        PARAM_BY(GetReflects, bool, VideoHqCarReflects, HqCarReflects),
        PARAM_BY(GetReflects, bool, VideoReflectSubSample, ReflectSubSample),
        PARAM_BY(GetReflects, bool, VideoReflectRayCast, ReflectRayCast),
        PARAM(CGameCtnMediaShootParams::EStereo, VideoStereo3d, Stereo3d),
        PARAM(bool, IsAudioStream, IsAudioStream),
        PARAM(CGameCtnMediaShootParams::EFormat, FileFormat, FileFormat),
        VALUE(CFastStringInt, EstimatedTime, .Access = kRead, GET(GetEstimatedTime)),
        ACTION(OnOk),
        ACTION(OnCancel),
    },
};

// One row ties a control to a member and says when it is of use. An empty label means that there
// is none to hide with the control. With Hq on and 2 samples per axis, for example, the row for
// Sharpen passes but those that ask for 3 do not.
static constexpr struct SDialogControl {
    const char *Control, *Member;
    const char* Label = ""; // the name of the label beside the control
    enum { Always, Video, Picture, Never } Use = Always;
    // The control is hidden if a pixel has fewer samples than this on each axis. If `Hq` is off in the settings, pixels
    // count as having 0 samples.
    u32 LeastSamples = 0;
} kControls[] = {
    { "EntryResX", "Width" },
    { "EntryResY", "Height" },
    { "EntryDuration", "Duration" },
    { "EntryFps", "VideoFps", "LabelFps", SDialogControl::Video },
    { "ButtonShootAudio", "IsAudioStream", "LabelShootAudio", SDialogControl::Video },
    { "ButtonVideoHQ", "VideoHq", "LabelVideoHQ", SDialogControl::Never },
    { "EnumVideoHqAA", "VideoHqSampleCount", "LabelVideoHqAA", SDialogControl::Always, 1 },
    { "ButtonSharpen", "Sharpen", "LabelSharpen", SDialogControl::Always, 2 },
    { "ButtonVideoHqMB", "VideoHqMB", "LabelVideoHqMB", SDialogControl::Always, 3 },
    { "ButtonVideoHqDOF", "VideoHqDOF", "LabelVideoHqDOF", SDialogControl::Always, 3 },
    { "EnumDofSampleCount", "DofSampleCount", "LabelDofSampleCount", SDialogControl::Always, 3 },
    { "ButtonVideoHqCarReflects", "VideoHqCarReflects", "LabelVideoHqCarReflects", SDialogControl::Always, 1 },
    { "ButtonVideoReflectSubSample", "VideoReflectSubSample", "LabelVideoReflectSubSample", SDialogControl::Always, 1 },
    { "ButtonVideoReflectRayCast", "VideoReflectRayCast", "LabelVideoReflectRayCast", SDialogControl::Always, 1 },
    { "EntryTileX", "TileCountX", "LabelTileX", SDialogControl::Picture },
    { "EntryTileY", "TileCountY", "LabelTileY", SDialogControl::Picture },
    { "ButtonTileSplit", "TileSplit", "LabelTileSplit", SDialogControl::Picture },
    { "Enum3dStereo", "VideoStereo3d", "Label3dStereo" },
    { "EnumFileFormat", "FileFormat", "LabelFileFormat", SDialogControl::Picture },
    { "EntryEstimatedTime", "EstimatedTime" },
    { "ButtonOk", "OnOk" },
    { "ButtonCancel", "OnCancel" },
};
// clang-format on

CGameDialogShootParams::CGameDialogShootParams(CMwNodRef<CGameCtnMediaShootParams> params, EKind kind, float duration,
                                               CHmsViewport* viewport)
    : m_Params(std::move(params)), m_Kind(kind), m_ClipDuration(duration), m_Viewport(viewport)
{
}

// Releases the controls, which would otherwise stay bound to members of a destroyed dialog.
CGameDialogShootParams::~CGameDialogShootParams() { Bind(nullptr); }

// Releases the previous frame first, so it can be called again with another frame; null only
// releases.
void CGameDialogShootParams::Bind(CControlContainer* frame)
{
    if (m_Frame)
        for (const SDialogControl& row : kControls)
            BindControlMember(FindControlByName(m_Frame.Get(), row.Control), nullptr, {});
    // Has to be set before ShowFittingControls runs, which searches in m_Frame.
    m_Frame = frame;
    if (!frame) return;
    const bool isVideo = m_Kind == EKind::Video;
    SetControlText(FindControlByName(frame, "LabelTitle"),
                   Translated(isVideo ? u"Shoot the video to an avi file:" : u"Take a screen shot:"));
    for (const SDialogControl& row : kControls)
        BindControlMember(FindControlByName(frame, row.Control), this, row.Member);
    // These switches are locked, not hidden, when the viewport cannot draw such reflections.
    for (const char* const name :
         { "ButtonVideoHqCarReflects", "ButtonVideoReflectSubSample", "ButtonVideoReflectRayCast" })
        SetControlReadOnly(FindControlByName(frame, name), !CanDrawFineReflects());
    ShowFittingControls();
}

// Called again whenever the sample count changes, since the choice depends on it.
void CGameDialogShootParams::ShowFittingControls() const
{
    // With Hq on, a stored count of 0 is treated as 1, so that the rows that need one sample still
    // appear.
    const u32 samples = m_Params->Hq ? std::max(m_Params->HqSampleCountPerAxe, 1u) : 0;
    for (const SDialogControl& row : kControls) {
        // A row is rejected if it is meant for the other kind of shot; rows marked Always pass for
        // both.
        const bool isShown = samples >= row.LeastSamples && row.Use != SDialogControl::Never &&
                             row.Use != (m_Kind == EKind::Video ? SDialogControl::Picture : SDialogControl::Video);
        for (const char* const name : { row.Control, row.Label })
            if (*name) SetControlVisible(FindControlByName(m_Frame.Get(), name), isShown);
    }
}

bool CGameDialogShootParams::IsFullScreen() const { return m_Viewport && m_Viewport->Device.IsFullScreen; }

// The cast serves only as a test: it gives null, and so false, for another type of viewport or for
// none.
bool CGameDialogShootParams::CanDrawFineReflects() const { return dynamic_cast<CVideoOutput*>(m_Viewport.Get()); }

// In full screen the size comes from the viewport and the stored one is ignored. IsFullScreen is
// true only with a viewport, so the pointer is not null here.
u32 CGameDialogShootParams::GetWidth() const { return IsFullScreen() ? m_Viewport->GetSize().x : m_Params->SizeX; }
u32 CGameDialogShootParams::GetHeight() const { return IsFullScreen() ? m_Viewport->GetSize().y : m_Params->SizeY; }

// Rounds up to a multiple of 8: 1366 becomes 1368, while 640 stays as it is.
static u32 RoundUpForVideo(u32 size) { return (size + 7) & ~7u; }

// Ignored in full screen, where the size is not the user's to choose. Only videos are rounded; a
// picture keeps the exact number.
void CGameDialogShootParams::SetWidth(u32 width)
{
    if (!IsFullScreen()) m_Params->SizeX = m_Kind == EKind::Video ? RoundUpForVideo(width) : width;
}
void CGameDialogShootParams::SetHeight(u32 height)
{
    if (!IsFullScreen()) m_Params->SizeY = m_Kind == EKind::Video ? RoundUpForVideo(height) : height;
}

// A count that is not in the table, such as 4, gives an index with all bits set instead of the
// nearest entry.
EMediaSampleCount CGameDialogShootParams::ToIndex(u32 perAxis)
{
    const auto* const found = std::ranges::find(kSampleCounts, perAxis);
    return EMediaSampleCount(found == std::end(kSampleCounts) ? u32(-1) : u32(found - kSampleCounts));
}
u32 CGameDialogShootParams::ToCountPerAxis(EMediaSampleCount index)
{
    // Indexes beyond the table are cut to the last entry, so the result of ToIndex for an unknown
    // count turns into 14.
    return kSampleCounts[std::min<size_t>(size_t(index), 6)];
}

void CGameDialogShootParams::SetVideoHqSampleCount(EMediaSampleCount index)
{
    m_Params->HqSampleCountPerAxe = ToCountPerAxis(index);
    // The new count can make controls appear or vanish: going from 3 to 2 hides those for motion
    // blur and depth of field.
    ShowFittingControls();
}
void CGameDialogShootParams::SetDofSampleCount(EMediaSampleCount index)
{
    // Depth of field gets at least 2 samples, so choosing the first entry, 1, stores 2.
    m_Params->DofSampleCount = std::max(ToCountPerAxis(index), 2u);
}

// Estimates the time that a usual computer needs for all frames.
CFastStringInt CGameDialogShootParams::GetEstimatedTime() const
{
    const bool isVideo = m_Params->FileFormat == CGameCtnMediaShootParams::EFormat::Video;
    // A video without a positive duration of its own is taken to last as long as the clip.
    const float duration = isVideo && !(m_Params->Duration > 0) ? m_ClipDuration : m_Params->Duration;
    const double perAxis = m_Params->HqSampleCountPerAxe;
    double seconds = 0;
    // A duration clearly below zero leaves the estimate at 00:00:00.
    if (duration > -0.01f) {
        // At least one frame is counted, so a duration of 0 still costs the time of one picture.
        const double frames = std::max(std::nearbyint(duration * float(m_Params->GetFps()) + 0.5f), 1.f);
        // The cost grows with the square of the samples per axis. Ten seconds at 30 frames per
        // second with 3 samples give 9 * 300 / 30 = 90 seconds, or 270 with car reflections.
        seconds = perAxis * perAxis * frames / (GetReflects<&CGameCtnMediaShootParams::HqCarReflects>() ? 10 : 30);
    }
    // The limit keeps the value within the range of u32, as converting a larger double would be
    // undefined.
    const u32 rounded = u32(std::min(std::nearbyint(seconds + (seconds > 0 ? 0.5 : 0)), 4e9));
    // Hours are not wrapped into days and can take more than two digits; 3725 seconds give
    // 01:02:05.
    return Widen(Format("%02u:%02u:%02u", rounded / 3600, rounded / 60 % 60, rounded % 60));
}

void CGameDialogShootParams::Answer(u32 answer)
{
    // SetWidth and SetHeight store nothing in full screen, so the size of the viewport is copied
    // into the parameters here, when the answer is 1.
    if (answer == 1 && IsFullScreen()) m_Params->SizeX = GetWidth(), m_Params->SizeY = GetHeight();
    if (m_Menus) m_Menus->AnswerAndClose(answer);
}

// Without menus or without the dialog in them, it returns true at once, and the parameters stay as
// they were passed.
CMwRoutineOf<bool> CGameDialogShootParams::Ask(CGameCtnApp& app, CMwNodRef<CGameCtnMediaShootParams> params, EKind kind,
                                               float duration)
{
    // Held by the coroutine itself, so the menus stay alive while it is suspended.
    const CMwNodRef<CGameCtnMenus> menus = app.Menus;
    CGameMenuFrame* const frame = menus ? menus->FindDialog("FrameDialogShootVideo") : nullptr;
    if (!frame) co_return true;
    const CMwNodRef<CGameDialogShootParams> dialog =
        new CGameDialogShootParams(std::move(params), kind, duration, app.Viewport.Get());
    // Set before the dialog is shown, because Answer closes it through this link and does nothing
    // without it.
    dialog->m_Menus = menus.Get();
    dialog->Bind(frame);
    const u32 answer = co_await WaitForAnswer(menus, menus->ShowDialog(frame));
    // Unbinds as soon as the answer is there, so the frame lets go of the dialog even if something
    // else still holds a reference to it.
    dialog->Bind(nullptr);
    co_return answer == 1;
}
