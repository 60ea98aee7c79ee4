#pragma once

#include "core/id.h"
#include "platform/machine.h"

#include <array>

// Describes this computer, except for its graphics adapter.
struct SSystemInfo {
    // Servers are told a code for the version of Windows. 0 stands for any other system.
    u32 OsVersionCode = 0;
    u32 OsKind = 15;
    CFastString OsName;
    u32 TotalPhysicalMiB = 0;
    SHostMemory StartupMemory = {};
    u32 ProcessorCount = 0, ActiveProcessorCount = 0;
    u32 CpuVendorKind = 1; // 2 Intel, 3 AMD
    u32 CpuSimdLevel = 2;  // 2: SSE2, which every x86-64 processor has
    u32 CpuMHz = 0;
    CFastString CpuName;
    CFastString MachineId; // made from the network adapter and the disk
};
const SSystemInfo& GetSystemInfo(); // gathers the information when it is first called

void LogMemoryStatus(std::string_view title, const SHostMemory& memory);
void LogCurrentMemoryStatus(std::string_view title);
void LogMemoryReport();
void LogSystemReport(); // for applications that keep a log file; only a test calls it yet

CFastStringInt GetLoginName();
const char* GetSystemLanguageCode();
s32 GetTimeZoneBiasMinutes(); // what to add to local time to get UTC

std::array<u8, 16> CreateUuidBytes();
CMwId CreateUuidId();
