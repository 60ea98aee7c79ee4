#pragma once

#include "core/buffer.h"
#include "core/commands/cmd.h"
#include "core/commands/routine.h"
#include "game/clips/clip_viewer.h"

class CGameCtnApp;

// The frame rates of a measurement.
struct SBenchFigures {
    static constexpr u32 kThresholds[] = { 80, 60, 40, 30, 20, 10, 5 };

    float Average = 0, Deviation = 0, Min = 0, Max = 0;
    // For each of kThresholds: the percentage of the frames at this frame rate or below.
    float SlowFramePercents[std::size(kThresholds)] = {};
};
SBenchFigures ComputeBenchFigures(std::span<const float> framesPerSecond, float seconds);

// Returns the name for the next report: "Bench008.txt" if "Bench007.txt" is the last one in `folder`.
CFastStringInt MakeBenchReportName(std::u16string_view folder);

// Measures the frames while a clip plays. When the clip ends, writes a report, or notes the average for a list of
// replays.
class CGameCtnBench : public CMwNod, public SMediaViewerListener {
public:
    explicit CGameCtnBench(CGameCtnApp& app);
    ~CGameCtnBench() override { m_FrameCommand->Stop(); }

    void OnClipStarts(CGameCtnMediaClip& clip) override;
    void OnClipStops() override;

    CFastStringInt Result; // the frame rates, as a text for the user

private:
    void OnFrame();
    void WriteReport(); // defined in game/flow/bench/report.cpp
    CFastString ComposeReport(const SBenchFigures& figures) const;

    CGameCtnApp& m_App;
    CMwNodRef<CGameCtnMediaClip> m_Clip;
    const CMwNodRef<CMwCmdFastCall> m_FrameCommand;
    std::vector<float> m_Samples; // frames per second
    u32 m_FrameCount = 0;
    u64 m_Start = 0, m_LastFrame = 0; // in ticks, as TicksToSeconds takes them
    bool m_IsRunning = false;
};

CMwNodRef<CSystemConfigDisplay> GetDisplaySettings(const CGameCtnApp& app); // the settings in use; never null
// Returns the value of the setting `member` as text.
CFastString GetSettingText(CSystemConfigDisplay& display, const char* member);

// Measures what the application was started for: a replay, a list of them, the loading of maps, or the graphics device.
CMwRoutine RunBench(CGameCtnApp& app);
