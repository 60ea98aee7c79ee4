/*
 * Drives the recording and playback of inputs in an editor through an input port. StartPaused
 * keeps the port and prepares it according to Mode, Resume sets it going, and Stop saves a
 * recording before it resets Mode and lets go of the port. Calls such as Pause and Resume do
 * nothing while Mode is Off or no port is set. A playback can also feed a video, which
 * ShowInFixedSize creates and AddFrameToVideo fills.
 */
#include "game/editors/inputs_replay.h"

#include "game/video_file.h"
#include "hms/view/viewport.h"
#include "input/keys.h"
#include "input/port.h"
#include "input/replay.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/paths.h"

static constexpr std::u16string_view kFileName = u"Editor.InputsReplay.Kvz";

static CSystemFids* GetReplayFolder()
{
    return CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetUserFolder() : nullptr;
}

// Saves a recording in the user's folder and, if the map has a file, beside this file. The former recording in the
// user's folder is kept under a name with a number.
static void SaveReplay(CInputReplay& replay, const CSystemFid* mapFid)
{
    CSystemFids* const folder = GetReplayFolder();
    if (!folder) return;
    const CFastStringInt path = folder->GetFullDirName();
    const CFastStringInt former = path + CFastStringInt(kFileName);
    // The copy comes first, because the save after it writes to the same name.
    if (FileExists(former))
        CopyFileEnsuringFolder(former, path + folder->MakeNumberedFileName("Editor", "InputsReplay.Kvz.bak"), false);
    (void)CSystemArchiveNod::SaveNodToFile(kFileName, replay, folder, kSaveWithoutEditorData, true);
    if (!mapFid || !mapFid->Folder) return;
    constexpr std::string_view kEnding = ".Map.Kvz";
    std::u16string_view name = mapFid->FileName;
    // A map file "Hills.Map.Kvz" gets its recording in "Hills.InputsReplay.Kvz"; a name without
    // this ending is kept whole.
    if (StringIntEndsWithNoCase(name, kEnding)) name.remove_suffix(kEnding.size());
    (void)CSystemArchiveNod::SaveNodToFile(CFastStringInt(name) + u".InputsReplay.Kvz", replay, mapFid->Folder,
                                           kSaveWithoutEditorData, true);
}

void CEditorInputsReplay::StartPaused(CInputPort* port, SInputActionMap* map)
{
    // The port is kept even when Mode is Off, so that IsLastUserKeyEscape works without a
    // recording.
    m_Port = port;
    if (!port || Mode == EInputsReplayMode::Off) return;
    // An Escape pressed before the start must not count in IsLastUserKeyEscape.
    port->LastTypedCharOrKey = 0;
    if (Mode == EInputsReplayMode::Record) {
        port->StartInputsRecord(map);
    } else {
        const CMwNodRef<CInputReplay> replay =
            NodAs<CInputReplay>(CSystemArchiveNod::LoadNodFromPath(kFileName, GetReplayFolder()).Get());
        if (!replay) return;
        port->InputsReplay_Replay = replay;
        port->StartInputsPlayback(map);
    }
    port->InputsReplay_Pause();
}

void CEditorInputsReplay::Pause() const
{
    if (m_Port && Mode != EInputsReplayMode::Off) m_Port->InputsReplay_Pause();
}

void CEditorInputsReplay::Resume()
{
    if (!m_Port || Mode == EInputsReplayMode::Off) return;
    m_Port->InputsReplay_Resume();
    // Input time from before this point must not count as motion in the first step.
    m_InputTime = m_Port->GetInputTime();
}

float CEditorInputsReplay::TakeEditorStepSeconds(float ofFrame)
{
    if (!m_Port || !m_Port->IsRecordingOrPlaying()) return ofFrame;
    const u32 now = m_Port->GetInputTime();
    // The exchange stores the new time and yields the former one: from 1200 to 1250 ms the step is
    // 0.05 s.
    return float(now - std::exchange(m_InputTime, now)) * 0.001f;
}

void CEditorInputsReplay::Stop(CSystemFid* mapFid)
{
    if (!m_Port || Mode == EInputsReplayMode::Off) return;
    // This has to run before EndRecordingOrPlayback, which sets Mode to Off.
    if (Mode == EInputsReplayMode::Record && m_Port->InputsReplay_Replay)
        SaveReplay(*m_Port->InputsReplay_Replay, mapFid);
    EndRecordingOrPlayback();
    m_Port = nullptr;
}

bool CEditorInputsReplay::IsPlaying() const
{
    return m_Port && Mode == EInputsReplayMode::Playback && m_Port->IsPlayingBack();
}

bool CEditorInputsReplay::IsLastUserKeyEscape() const
{
    // The key is compared in the upper 16 bits of the value.
    return m_Port && m_Port->LastTypedCharOrKey == SInputKey("ESCAPE") << 16;
}

void CEditorInputsReplay::EndRecordingOrPlayback()
{
    // m_Port must not be null here. Stop checks this before the call, and other callers have to do
    // the same.
    m_Port->InputsReplay_Stop();
    m_Video = nullptr;
    Mode = EInputsReplayMode::Off; // otherwise another video would begin after the next test drive
}

void CEditorInputsReplay::ShowInFixedSize(CHmsViewport* viewport)
{
    if (!viewport || Mode == EInputsReplayMode::Off) return;
    constexpr SHmsNat2 kSize = { 1280, 928 };
    m_Viewport = viewport;
    viewport->ScreenShotForceRes = true;
    viewport->ScreenShotWidth = kSize.x, viewport->ScreenShotHeight = kSize.y;
    if (Mode == EInputsReplayMode::Playback && dynamic_cast<CVideoOutput*>(viewport))
        m_Video = std::make_shared<CVideoFile>(viewport, "Editor", kSize, 60, false);
}

void CEditorInputsReplay::EndFixedSize()
{
    m_Video = nullptr;
    if (m_Viewport) m_Viewport->ScreenShotForceRes = false;
    m_Viewport = nullptr;
}

void CEditorInputsReplay::AddFrameToVideo(bool hasInterfaceFocus)
{
    constexpr u32 kFramesPerPicture = 3;
    CVideoOutput* const output = m_Video ? m_Video->Get() : nullptr;
    // Every third frame is a candidate. The focus is tested last, so the count also goes on in
    // frames that are left out because of it.
    if (output && ++m_FrameCount % kFramesPerPicture == 0 && !hasInterfaceFocus) output->AddNextDrawnFrame();
}
