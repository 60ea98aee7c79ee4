/*
 * Gathers facts about the computer once and writes them to the log, and answers smaller questions
 * about the user's language, time zone and login name. GetSystemInfo fills one static structure
 * that the reports share, while the current memory status is read anew for each report. The UUID
 * functions at the end depend on none of this: they format random bytes.
 */
#include "system/machine/system_info.h"

#include "core/log.h"
#include "core/text/format.h"
#include "platform/environment.h"
#include "system/crypto/digest.h"
#include "system/machine/graphics_adapter.h"

#include <algorithm>

// A started MiB counts as a whole one: 1 byte gives 1, 1 MiB gives 1, and 1 MiB plus 1 byte gives
// 2.
static u32 BytesToMiBRoundedUp(u64 bytes) { return u32((bytes + 0xFFFFF) >> 20); }

static CFastString MakeMachineId()
{
    CFastString id = GetHostHardwareAddress();
    if (id.empty()) id = "DEAD0004DEAD"; // stands for the missing network adapter
    std::ranges::transform(id, id.begin(), [](char c) { return c >= 'a' ? char(c - 32) : c; });
    // Cuts or pads the first part to 12 characters. With the hyphen and the 8 hexadecimal digits
    // of the volume serial, the id has 21.
    id.resize(12, '0');
    return id + Format("-%08X", GetHostVolumeSerial());
}

const SSystemInfo& GetSystemInfo()
{
    // The lambda runs once, at the first call, even if several threads call at the same time.
    // StartupMemory is thus the state at that call, so an early call makes it more meaningful.
    static const SSystemInfo s_Info = [] {
        const SHostProcessor processor = GetHostProcessor();
        SSystemInfo info;
        info.OsName = GetHostSystemName() + " 64b";
        info.StartupMemory = GetHostMemory();
        info.TotalPhysicalMiB = BytesToMiBRoundedUp(info.StartupMemory.Total);
        info.ProcessorCount = processor.Count;
        info.ActiveProcessorCount = processor.UsableCount;
        if (processor.Vendor == "GenuineIntel") info.CpuVendorKind = 2;
        if (processor.Vendor == "AuthenticAMD") info.CpuVendorKind = 3;
        info.CpuMHz = processor.MHz;
        info.CpuName = processor.Name.empty() ? "Unknown" : processor.Name;
        info.MachineId = MakeMachineId();
        return info;
    }();
    return s_Info;
}

void LogMemoryStatus(std::string_view title, const SHostMemory& memory)
{
    const auto column = [](u64 bytes) {
        return FormatNatural(BytesToMiBRoundedUp(bytes), { .Group = true, .MinWidth = 7 });
    };
    const auto line = [&](const char* name, u64 total, u64 available) {
        Log(CFastString("[Sys]   ") + name + " = " + column(total) + " Mb  / " + column(available) + " Mb");
    };
    // With 5 GiB in total and 1 GiB available, the load is 4 * 100 / 5 = 80 percent. A total of 0
    // gives 0 instead of a division by zero.
    const u64 load = memory.Total ? (memory.Total - memory.Available) * 100 / memory.Total : 0;
    Log("[Sys] ---- GlobalMemoryStatus(" + CFastString(title) + ") ----");
    Log("[Sys] MemoryLoad = " + Grouped(load) + "%");
    Log("[Sys]                Total Mb  /    Free Mb");
    line("Physical", memory.Total, memory.Available);
    // This line counts physical memory and swap together, so without swap it equals the line
    // above.
    line("PageFile", memory.Total + memory.SwapTotal, memory.Available + memory.SwapAvailable);
    line("Virtual@", memory.AddressTotal, memory.AddressAvailable);
    Log("[Sys] ----------------------------");
}

void LogCurrentMemoryStatus(std::string_view title) { LogMemoryStatus(title, GetHostMemory()); }

void LogMemoryReport()
{
    // If nothing has called GetSystemInfo before, this call gathers the startup figures, and both
    // reports show nearly the same moment.
    LogMemoryStatus("Startup", GetSystemInfo().StartupMemory);
    LogCurrentMemoryStatus("Now");
}

void LogSystemReport()
{
    const SSystemInfo& info = GetSystemInfo();
    Log("[Sys] Os = " + info.OsName);
    Log("[Sys] Cpu = " + info.CpuName + " @ " + Grouped(info.CpuMHz) +
        "MHz (bench)   (Nb=" + Grouped(info.ProcessorCount) + ")");
    Log("[Sys] SSE2 = " + Grouped(info.CpuSimdLevel > 1));
    Log("[Sys] Physical memory = " + Grouped(info.TotalPhysicalMiB) + " Mb");
    // The colour depth is logged in bits: 4 bytes per pixel give 32b.
    Log("[Sys] Windows GDI resolution = " + Grouped(GraphicsAdapter.DesktopWidth) + "x" +
        Grouped(GraphicsAdapter.DesktopHeight) + "x" + Grouped(8 * GraphicsAdapter.DesktopBytesPerPixel) + "b");
    LogMemoryReport();
}

CFastStringInt GetLoginName() { return GetHostLoginName(); }

const char* GetSystemLanguageCode()
{
    // The language codes of the operating system, each with the game's code for this language if that is another one.
    static constexpr const char* kCodes[][2] = {
        { "zh" },       { "cs", "cz" }, { "da" }, { "de" }, { "es" },       { "fr" },       { "hu" }, { "it" },
        { "ja", "jp" }, { "ko", "kr" }, { "nl" }, { "nb" }, { "no", "nb" }, { "nn", "nb" }, { "pl" }, { "pt" },
        { "ro" },       { "ru" },       { "sk" }, { "sv" }, { "th" },       { "tr" },       { "hi" },
    };
    const CFastString locale = GetHostLocale();
    // Leaves the language alone: "cs_CZ.UTF-8" becomes "cs". A locale with none of these
    // characters is used whole.
    const std::string_view name = std::string_view(locale).substr(0, locale.find_first_of("_.@"));
    for (const auto& [host, code] : kCodes)
        if (name == host) return code ? code : host;
    return "en";
}

// The sign is turned round: one hour ahead of UTC gives -60.
s32 GetTimeZoneBiasMinutes() { return -GetHostMinutesAheadOfUtc(); }

std::array<u8, 16> CreateUuidBytes()
{
    std::array<u8, 16> bytes;
    RandomBytes(bytes);
    // The upper four bits become the version, 4: 0xAB turns into 0x4B.
    bytes[6] = u8((bytes[6] & 0x0F) | 0x40); // marks a UUID that is made from random bytes
    // The two highest bits become 10, the variant of standard UUIDs: 0xFF turns into 0xBF. This
    // digit of the text is thus 8, 9, a or b.
    bytes[8] = u8((bytes[8] & 0x3F) | 0x80);
    return bytes;
}

CMwId CreateUuidId()
{
    CFastString text;
    for (u8 byte : CreateUuidBytes()) {
        // The lengths include the hyphens already written, which gives groups of 8, 4, 4, 4 and 12
        // digits, 36 characters in all.
        if (text.size() == 8 || text.size() == 13 || text.size() == 18 || text.size() == 23) text += '-';
        text += Format("%02x", byte);
    }
    return CMwId::FromUniqueName(text);
}
