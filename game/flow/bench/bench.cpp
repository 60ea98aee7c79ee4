/*
 * Runs the measurement that the application was started for and samples the frame rate while a
 * clip plays. RunBench picks one kind of measurement. For a replay, the map is started and the
 * clip played with a CGameCtnBench as listener, which takes samples between OnClipStarts and
 * OnClipStops and then writes its report. For a list of replays, the average comes back through
 * app.Flow->Bench.LastAverageFps, which is cleared before each replay and read after it.
 */
#include "game/flow/bench/bench.h"

#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/scoped_value.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/maps/checks.h"
#include "game/application/maps/load.h"
#include "game/application/maps/map_start.h"
#include "game/application/settings.h"
#include "game/clips/clip.h"
#include "game/flow/replays.h"
#include "game/map/document/challenge.h"
#include "game/replays/replay_record.h"
#include "game/user_folders.h"
#include "hms/view/viewport.h"
#include "platform/files.h"
#include "system/archive_nod.h"
#include "system/config/config.h"
#include "system/engine.h"
#include "system/machine/graphics_adapter.h"
#include "system/machine/graphics_benchmark.h"
#include "system/machine/system_info.h"
#include "system/packed_date_time.h"

// Measuring the frames.

CGameCtnBench::CGameCtnBench(CGameCtnApp& app)
    : m_App(app), m_FrameCommand(new CMwCmdFastCall(MwBind<&CGameCtnBench::OnFrame>(*this)))
{
    m_FrameCommand->SelectBuffer(kMomentUpdate);
}

void CGameCtnBench::OnClipStarts(CGameCtnMediaClip& clip)
{
    m_Clip = &clip;
    m_Samples.clear();
    m_FrameCount = 0;
    m_Start = m_LastFrame = 0;
    m_IsRunning = true;
    m_FrameCommand->Start();
}

void CGameCtnBench::OnClipStops()
{
    // A stop without a start, or a second stop, does nothing, so one clip gives one report.
    if (!std::exchange(m_IsRunning, false)) return;
    m_FrameCommand->Stop();
    WriteReport();
}

// Measures each frame, except the first ones, which still load what they show.
void CGameCtnBench::OnFrame()
{
    constexpr u32 kUncounted = 2;
    const u64 now = GetPerfTicks();
    // The first two calls return here, the third only sets the start, and the fourth gives the
    // first sample. Ten frames thus give up to seven samples.
    if (m_FrameCount++ < kUncounted) return;
    // Zero means that timing has not begun. Two calls at the same tick give no sample, as the
    // division would be by zero. Frames 20 ms apart give a sample of 50.
    if (m_Start == 0)
        m_Start = now;
    else if (now > m_LastFrame)
        m_Samples.push_back(1 / TicksToSeconds(now - m_LastFrame));
    m_LastFrame = now;
}

// Running a measurement.

CMwNodRef<CSystemConfigDisplay> GetDisplaySettings(const CGameCtnApp& app)
{
    // Without a configuration the caller gets a new object with default values, so it needs no
    // null check, but changes to that object reach no one else.
    if (!app.Config) return new CSystemConfigDisplay;
    return app.Config->IsSafeMode ? app.Config->DisplaySafe : app.Config->Display;
}

// The name is taken by value, so the coroutine owns it while it is suspended.
static CMwRoutine MeasureReplay(CGameCtnApp& app, CFastStringInt name)
{
    CSystemFid* const file = UserFolders().FindFid(kReplaysFolder, name);
    const CMwNodRef<CGameCtnReplayRecord> replay =
        file && file->Exists() ? LoadNodRefFromFid<CGameCtnReplayRecord>(*file) : nullptr;
    // A missing file, a failed load or a replay without a map ends the measurement without a
    // message. In a list, the average then stays empty and no result is added.
    if (!replay || !replay->GetChallenge()) co_return;
    co_await app.OnCmdLineReplay(replay->GetChallenge());
    co_await StartChallengeMinimal(app, replay->GetChallenge(), true);
    if (!app.GetChallenge()) co_return;
    // Declared before the stage, so it is destroyed after the stage that reports to it.
    const CMwNodRef<CGameCtnBench> bench = new CGameCtnBench(app);
    CSceneClipPlayback stage(app, *replay);
    stage.Play(true, bench.Get());
    while (stage.IsPlaying()) co_await NextFrame();
}

// Describes the graphics settings, which stand beside each result in a list of replays.
static CFastString DescribeQuality(const CGameCtnApp& app)
{
    static constexpr const char* kFilters[] = { "Point", "Bilin", "Trili", "Aniso", "ForceAniso" };
    static constexpr const char* kShadows[] = { "None", "Faked", "Mask", "Depth", "Smooth", "SmoothAO" };
    const CMwNodRef<CSystemConfigDisplay> display = GetDisplaySettings(app);
    const SHmsDeviceSettings device = app.Viewport ? app.Viewport->GetDeviceSettings() : SHmsDeviceSettings();
    // Clamped to the last name in kFilters, so an unexpected value cannot read past the table.
    const u32 filter = std::min(u32(device.MaxFiltering), 4u);
    CFastString text = (display->Customize ? " | Preset=" : " | Auto=") +
                       GetSettingText(*display, display->Customize ? "Preset" : "AutoScale") + "(PC" +
                       Grouped(device.DeviceKind) + " " + kFilters[filter];
    // The level follows the name directly, as in "Aniso8x".
    if (filter >= 3) text += Grouped(device.AnisotropicLevel) + "x";
    text += CFastString(" Shadow=") + kShadows[std::min(u32(device.RenderShadows), 5u)] + ")";
    // Shorter texts are padded to 60 characters, so that the averages line up. Longer ones are not
    // cut.
    if (text.size() < 60) text.resize(60, ' ');
    return GraphicsAdapter.Description + text;
}

// Measures each replay of a list. The results become remarks in the list itself.
static CMwRoutine MeasureReplayList(CGameCtnApp& app, CFastStringInt path)
{
    CFastString list;
    {
        // The file is closed at the end of this block, as it is opened again for writing after the
        // measurements.
        CHostFile file;
        if (!file.Open(path, CHostFile::Reads)) co_return;
        list.resize(file.GetSize());
        // The results are written into the list, so the program must have read all of it.
        if (file.Read(list.data(), u32(list.size()), 0) != list.size()) co_return;
    }
    SPackedDateTime now;
    SetPackedTimeLocalNow(now);
    const CFastString conditions = "// [" + FormatPackedTimeDmyHm(now) + "] " + DescribeQuality(app) + " >> ";
    CFastString output;
    for (const CFastString& line : Split(list, "\r\n", true)) {
        // The line goes out before its result, so each remark stands below the replay it belongs
        // to.
        output += line + "\r\n";
        // Results of earlier runs are remarks too, so they are kept but not taken for replays.
        if (line.empty() || line.starts_with("//")) continue;
        CFastString& average = app.Flow->Bench.LastAverageFps;
        // Otherwise a replay that fails would be given the average of the one before it.
        average.clear();
        co_await MeasureReplay(app, Widen(line));
        if (!average.empty()) output += conditions + average + "\r\n";
    }
    CHostFile file;
    // The list is replaced only after the last replay, so a run that ends early leaves it as it
    // was.
    if (!SetReadOnly(path, false) || !file.Open(path, CHostFile::Replaces)) co_return;
    if (file.Write(output.data(), u32(output.size()), 0) != output.size()) file.DiscardWrites();
}

static CMwRoutine MeasureLoading(CGameCtnApp& app, CFastStringInt path)
{
    constexpr u32 kPauseMs = 300;
    CSystemFids* const folder = CSystemEngine::s_Instance->GetFolderByPath(path);
    if (!folder) co_return;
    folder->Browse(true);
    std::vector<CMwNodRef<CSystemFid>> files;
    for (CSystemFid* const file : folder->GetAllChildFidByClassId(ClassIdOf<CGameCtnChallenge>)) files.push_back(file);
    LogMemoryReport();
    for (const CMwNodRef<CSystemFid>& file : files) {
        const SLoadedChallenge loaded = LoadChallengeQuietly(app, file.Get());
        // Maps that fail to load or lack content are skipped and get no memory report.
        if (!loaded.Map || !loaded.ErrorOrMissingContent.empty()) continue;
        co_await app.OnCmdLineReplay(loaded.Map);
        co_await StartChallengeMinimal(app, loaded.Map, true, { .Quality = EHmsLightMapQuality(0) });
        // The unsigned difference stays right even if the clock wraps around between the two
        // readings.
        const u32 start = MwGetTime(EMwClock::Computer);
        while (MwGetTime(EMwClock::Computer) - start < kPauseMs) co_await NextFrame();
        LogMemoryReport();
        // Unloading before the next file keeps the maps from adding up in the reports. The last
        // report, compared with the first, shows what remains after all of them.
        app.UnloadChallenge();
    }
    LogMemoryReport();
}

CMwRoutine RunBench(CGameCtnApp& app)
{
    const CMwNodRef<CSystemConfigDisplay> display = GetDisplaySettings(app);
    // The value is put back when this coroutine ends. The reference in `display` keeps the
    // settings alive until then.
    const CScopedValue noLimit(display->MaxFps, 0);
    const CGameFlow::SBench& bench = app.Flow->Bench;
    // The first choice that is set wins: a replay, then a list, then a folder. The device is
    // measured only if none is set.
    if (!bench.Replay.empty())
        co_await MeasureReplay(app, bench.Replay);
    else if (!bench.ReplayList.empty())
        co_await MeasureReplayList(app, bench.ReplayList);
    else if (!app.BenchLoadingFolderName.empty())
        co_await MeasureLoading(app, app.BenchLoadingFolderName);
    else if (app.Viewport) {
        app.Viewport->RemeasureDevice(true);
        WriteGfxDevicePerfsFile(); // the game chooses its first graphics settings by this file
    }
}
