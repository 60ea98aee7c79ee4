/*
 * Turns the samples of a measurement into figures and texts. WriteReport computes the figures and
 * sets Result for the user. For a list of replays it then only hands over the average. Otherwise
 * it composes a report, in which each remark stands above its values, and saves it in the Bench
 * folder of the user.
 */
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/translated.h"
#include "game/clips/clip.h"
#include "game/flow/bench/bench.h"
#include "hms/view/viewport.h"
#include "platform/files.h"
#include "system/config/config.h"
#include "system/engine.h"
#include "system/fids.h"
#include "system/machine/graphics_adapter.h"
#include "system/machine/system_info.h"

#include <algorithm>
#include <cmath>

// The average is frames divided by time, not the mean of the samples. Samples of 100 and 25 last
// 0.01 s and 0.04 s, so the average is 2 / 0.05 = 40, whereas their mean would be 62.5.
SBenchFigures ComputeBenchFigures(std::span<const float> framesPerSecond, float seconds)
{
    SBenchFigures figures;
    // Written as a negation so that NaN is caught too. The figures then all stay zero, and nothing
    // is divided by zero.
    if (framesPerSecond.empty() || !(seconds > 0)) return figures;
    const float count = float(framesPerSecond.size());
    const auto [min, max] = std::ranges::minmax(framesPerSecond);
    figures.Min = min;
    figures.Max = max;
    figures.Average = count / seconds;
    float squares = 0;
    for (const float each : framesPerSecond) {
        squares += (each - figures.Average) * (each - figures.Average);
        // A frame counts at each threshold that it does not exceed, so the percentages never rise
        // along the table. With samples of 100 and 25, the thresholds 80, 60, 40 and 30 get 50
        // percent each, and the rest get 0.
        for (size_t i = 0; i < std::size(figures.kThresholds); ++i)
            figures.SlowFramePercents[i] += each <= float(figures.kThresholds[i]);
    }
    figures.Deviation = std::sqrt(squares / count);
    for (float& percent : figures.SlowFramePercents) percent = percent * 100 / count;
    return figures;
}

CFastStringInt MakeBenchReportName(std::u16string_view folder)
{
    constexpr std::u16string_view kPrefix = u"Bench", kEnding = u".txt";
    u32 next = 0;
    // A folder that cannot be read counts as empty, and the first report is then "Bench000.txt".
    for (const SFileEntry& file : ReadFolder(folder, u"Bench*.txt").value_or(std::vector<SFileEntry>())) {
        // Cuts out what the asterisk matched: "Bench007.txt" has 12 characters, and 12 - 5 - 4
        // leaves the three of "007".
        const std::string digits =
            ToUtf8(file.Name.substr(kPrefix.size(), file.Name.size() - kPrefix.size() - kEnding.size()));
        u32 number = 0;
        // Names such as "Bench7.txt" or "BenchOld.txt" are not counted, since reports are numbered
        // with at least three digits.
        const bool isNumber = digits.size() >= 3 && digits.find_first_not_of("0123456789") == digits.npos;
        // The highest number decides, so gaps are not filled: after 002 and 007 comes 008. The
        // largest u32 is left out because adding one would wrap it to 0.
        if (isNumber && ParseNatural(digits, &number) && number < 0xFFFFFFFF) next = std::max(next, number + 1);
    }
    // Three digits are a minimum: 1000 gives "Bench1000.txt".
    return Widen(Format("Bench%03u.txt", next));
}

template <class E> static const char* GetName(E value)
{
    const std::initializer_list<const char*> names = EnumOf<E>.Values;
    // A value outside the list gives an empty text. A negative one becomes a huge size_t and is
    // caught as well.
    return size_t(value) < names.size() ? names.begin()[size_t(value)] : "";
}

CFastString GetSettingText(CSystemConfigDisplay& display, const char* member)
{
    std::u16string text;
    display.GetMemberText(member, &text);
    // The member's text may carry a context tag for translators, which does not belong in a
    // report.
    return ToUtf8(I18nSkipContextTag(text));
}

// Returns the text of a report, in which remarks tell what the values below them are.
CFastString CGameCtnBench::ComposeReport(const SBenchFigures& figures) const
{
    CFastString report;
    // Appends two lines: the remark "Fullscreen" with the value "Yes" gives "// Fullscreen" and
    // then "Yes".
    const auto add = [&](std::string_view remark, std::string_view value) {
        ((report += "// ").append(remark) += "\r\n").append(value) += "\r\n";
    };
    static constexpr const char* kFilters[] = { "Point", "Bilinear", "Trilinear", "Anisotropic", "AnisotropicForced" };
    static constexpr const char* kShadows[] = { "None", "Faked", "Mask", "Depth", "Smooth", "SmoothAO" };
    // Keeps three significant digits: 59.94 becomes "59.9" and 123.4 becomes "123".
    const auto real = [](float value) { return Format("%.3g", value); };
    const auto yesNo = [](bool value) { return value ? "Yes" : "No"; };

    const SSystemInfo& machine = GetSystemInfo();
    const u64 driver = GraphicsAdapter.DriverVersion;
    add("ClipInfo :", m_Clip ? m_Clip->BenchReportText : CFastString());
    add("Approximate CPU speed (in MHz)", Grouped(machine.CpuMHz));
    add("Total system physic memory (in Mb)", Grouped(machine.TotalPhysicalMiB));
    add("Graphic adapter description", GraphicsAdapter.Description);
    add("Graphic driver version", Format("%u.%u.%u.%u", u32(driver >> 48), u32(driver >> 32 & 0xFFFF),
                                         u32(driver >> 16 & 0xFFFF), u32(driver & 0xFFFF)));
    const CHmsViewport* const viewport = m_App.Viewport.Get();
    const SHmsDeviceSettings device = viewport ? viewport->GetDeviceSettings() : SHmsDeviceSettings();
    const CMwNodRef<CSystemConfigDisplay> settings = GetDisplaySettings(m_App);
    CSystemConfigDisplay& display = *settings;
    if (viewport) {
        // Three value lines stand under this one remark. The last is always 32.
        add("Viewport Width, Height and PixelSize ",
            Grouped(viewport->GetSize().x) + "\r\n" + Grouped(viewport->GetSize().y) + "\r\n32");
        add("Antialiasing", GetName(device.DeferredAA));
        add("Fullscreen", yesNo(viewport->Device.IsFullScreen));
    }
    add("GPU in AFR count (SLI or CrossFire)", Grouped(GraphicsAdapter.LinkedGpuCount));
    // Indexed by GpuSync, where values above 4 are read as 4. The time-out below is reported only
    // if GpuSync is not 0.
    static constexpr const char* kAhead[] = { "None", "2 frame(s)", "1 frame(s)", "0 frame(s)", "0 frame(s)" };
    add("Cpu/Gpu parallelism control", kAhead[std::min<size_t>(display.GpuSync, 4)]);
    if (display.GpuSync != 0) add("CpuGpu parallelism TimeOut", Grouped(display.GpuSyncTimeOut));
    add("Custom quality ", yesNo(display.Customize));
    add("Preset ", GetSettingText(display, "Preset"));
    add("Graphic performance found", yesNo(GraphicsAdapter.HasSpeeds));
    if (viewport) {
        add("Shader quality (higher is better)", GetName(device.DeviceKind));
        add("Maximum texture filtering", kFilters[std::min<size_t>(size_t(device.MaxFiltering), 4)]);
        add("Textures quality", GetName(device.BitmapQuality));
        add("Anisotropic level", Grouped(device.AnisotropicLevel));
    }
    add("VertexProcess", GetSettingText(display, "VertexProcess"));
    add("ZClip", GetSettingText(display, "ZClip"));
    if (display.ZClip == 1) add("ZClipAuto", GetSettingText(display, "ZClipAuto"));
    if (viewport) add("Geometry details (higher is faster)", real(device.MipScaleZ));
    add("WaterReflect", GetSettingText(display, "WaterReflect"));
    add("PostProcessFX", yesNo(display.PostFxEnable));
    if (viewport) add("Shadows", kShadows[std::min<size_t>(size_t(device.RenderShadows), 5)]);
    add("Frames count", Grouped(m_Samples.size()));
    add("Average Fps", real(figures.Average));
    add("Fps standard deviation", real(figures.Deviation));
    add("Minimum Fps", real(figures.Min));
    add("Maximum Fps", real(figures.Max));
    for (size_t i = 0; i < std::size(figures.kThresholds); ++i)
        add("% of frame below " + Grouped(figures.kThresholds[i]) + " Fps", real(figures.SlowFramePercents[i]));
    report += "// Fps for each frame\r\n";
    for (const float each : m_Samples) report += Format("%03.1f\r\n", each);
    return report;
}

void CGameCtnBench::WriteReport()
{
    const SBenchFigures figures = ComputeBenchFigures(m_Samples, TicksToSeconds(m_LastFrame - m_Start));
    const CFastString average = Format("%3.1f", figures.Average);
    // Set before anything is written, so the user gets the figures even if no file can be made.
    Result = FormatArgs(Translated(u"Bench result:\nAverage Fps=%1\nMinimum Fps=%2"),
                        { Widen(average), Widen(Format("%3.1f", figures.Min)) });
    CGameFlow::SBench& bench = m_App.Flow->Bench;
    // The results of a list go into the list itself, so no report file is made for its replays.
    if (!bench.ReplayList.empty()) {
        bench.LastAverageFps = average;
        return;
    }
    CSystemFids& folder = CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFolderByPath(u"Bench\\");
    if (!folder.CreateOnDisk()) return;
    const CFastStringInt path = folder.GetFullDirName();
    // A name that was asked for is used as it is and replaces a file of that name. Only without
    // one is the next free number taken.
    const CFastStringInt name = bench.ReportName.empty() ? MakeBenchReportName(path) : bench.ReportName;
    const CFastString report = ComposeReport(figures);
    CHostFile file;
    if (!file.Open(path + name, CHostFile::Replaces)) return;
    if (file.Write(report.data(), u32(report.size()), 0) != report.size()) file.DiscardWrites();
    // The user is told of the file only once it has been closed successfully.
    if (file.Close()) Result += Translated(u"\nAdditional information can be found in\n") + name;
}
