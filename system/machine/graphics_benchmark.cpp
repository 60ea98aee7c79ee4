/*
 * Moves one row of speeds between the shared GraphicsAdapter record and a text table that is
 * sorted by vendor and device number. Loading finds the row of this machine and copies its speeds
 * into the record, while writing replaces or inserts that row and writes the whole table anew.
 * Both refuse an adapter with a zero number, so the record must be filled in before either is
 * called, and the engine must exist.
 */
#include "system/machine/graphics_benchmark.h"

#include "core/text/format.h"
#include "system/engine.h"
#include "system/machine/graphics_adapter.h"
#include "system/machine/system_info.h"

#include <algorithm>

namespace {

constexpr std::string_view kFileName = "GfxDevicePerfs.txt",
                           kColumns = "Vendor Device GVertexMath GPixelMath GOutputBytes GAniso1 GAniso2 GAniso4 "
                                      "GAniso8 GAniso16";

// Returns the lines below the two of the header, or none if the file is missing or has another format.
std::vector<CFastString> ReadTable()
{
    const CSystemFid* const fid = CSystemEngine::s_Instance->FindConfigFile(WidenLatin1(kFileName));
    const std::unique_ptr<CClassicBuffer> file = fid ? fid->OpenForReading() : nullptr;
    CFastString text(file ? file->GetSize() : 0, '\0');
    // A missing file gives an empty text, so the size test also prevents the use of a null `file`.
    if (text.size() <= 4 || !file->ReadAll(text.data(), u32(text.size()))) return {};
    std::vector<CFastString> lines = Split(text, "\r\n", true);
    const auto equal = [](const CFastString& a, const CFastString& b) { return EqualsNoCase(a, b); };
    if (lines.size() < 2 || Split(lines[0], " \t", true) != std::vector<CFastString>{ "1" } ||
        !std::ranges::equal(Split(lines[1], " \t", true), Split(kColumns, " ", true), equal))
        return {};
    lines.erase(lines.begin(), lines.begin() + 2);
    return lines;
}

// Rows compare by their two numbers alone. Rows with different speeds still count as the same
// adapter.
struct SRow {
    u32 Vendor = 0, Device = 0;
    float Speeds[SGraphicsAdapter::kSpeedCount] = {};
    auto operator<=>(const SRow& other) const
    {
        return std::pair(Vendor, Device) <=> std::pair(other.Vendor, other.Device);
    }

    // Both numbers are hexadecimal, and ten words are needed. Further words, such as the
    // description, are ignored. A failure can leave the row partly overwritten.
    bool Parse(std::string_view line)
    {
        const std::vector<CFastString> words = Split(line, " \t", true);
        if (words.size() < 2 + std::size(Speeds) || !ParseNatural(words[0], &Vendor, 16) ||
            !ParseNatural(words[1], &Device, 16))
            return false;
        for (size_t i = 0; i < std::size(Speeds); ++i)
            if (!ParseReal(words[2 + i], &Speeds[i])) return false;
        return true;
    }
};

SRow OfThisMachine()
{
    SRow row = { GraphicsAdapter.VendorId, GraphicsAdapter.DeviceId };
    std::ranges::copy(GraphicsAdapter.Speeds, row.Speeds);
    return row;
}

// Estimates how fast the processor does the vertex work for an adapter that does none.
float EstimateGpuFigureFromCpu()
{
    const SSystemInfo& info = GetSystemInfo();
    // At 3000 MHz with two processors this is 7 * 3 * 1.5 = 31.5, which gives 0.315. The cap of 50
    // limits the result to 0.5.
    return std::min(50.f, 7 * float(info.CpuMHz) / 1000 * (info.ProcessorCount > 1 ? 1.5f : 1)) / 100;
}

} // namespace

bool LoadGfxDevicePerfs()
{
    const SRow own = OfThisMachine();
    if (own.Vendor == 0 || own.Device == 0) return false;
    SRow row;
    // At shader level 0 the table is not consulted, and the speeds become known as zeros.
    if (GraphicsAdapter.ShaderLevel != 0) {
        const std::vector<CFastString> lines = ReadTable();
        // Parse fills `row` as a side effect. The search stops at the first match, so `row` then
        // holds the speeds of this adapter.
        const auto isOwn = [&](const CFastString& line) { return row.Parse(line) && (row <=> own) == 0; };
        if (std::ranges::none_of(lines, isOwn)) return false;
        if (GraphicsAdapter.VertexShaderVersion == 0) row.Speeds[0] = EstimateGpuFigureFromCpu();
    }
    std::ranges::copy(row.Speeds, GraphicsAdapter.Speeds);
    GraphicsAdapter.HasSpeeds = true;
    return true;
}

bool WriteGfxDevicePerfsFile()
{
    const SRow own = OfThisMachine();
    if (!GraphicsAdapter.HasSpeeds || own.Vendor == 0 || own.Device == 0) return false;
    CFastString line = Format("%04X %04X", own.Vendor, own.Device);
    for (float speed : own.Speeds) line += Format(" %.2f", double(speed));
    line += " \"" + GraphicsAdapter.Description + "\"";

    std::vector<CFastString> lines = ReadTable();
    SRow row;
    auto at = lines.begin();
    for (; at != lines.end(); ++at) {
        if (!row.Parse(*at)) return false; // the table is damaged, so that the new line has no certain place in it
        // Stops at the first row that does not sort before this adapter, which is either its old
        // row or the place for a new one. At the end of the table, the line is appended.
        if (row >= own) break;
    }
    if (at != lines.end() && (row <=> own) == 0)
        *at = line;
    else
        lines.insert(at, line);

    CFastString text = "1\r\n" + CFastString(kColumns);
    for (const CFastString& each : lines) text += "\r\n" + each;
    return bool(CSystemEngine::s_Instance->CreateConfigFile(WidenLatin1(kFileName))->WriteContent(text));
}
