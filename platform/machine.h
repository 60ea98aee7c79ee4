#pragma once

#include "platform/types.h"

#include <string>
#include <string_view>

// What the host says of itself; empty or 0 where it says nothing.

std::string GetHostSystemName();
std::string GetHostNetworkAddress(); // of the first real adapter: hexadecimal digits
u32 GetHostVolumeSerial();

u64 GetFreeBytes(std::u16string_view folder); // that this program may still write there

struct SHostMemory { // bytes
    u64 Total, Available;
    u64 SwapTotal, SwapAvailable;
    u64 AddressTotal, AddressAvailable; // what this program could still map
};
SHostMemory GetHostMemory();

struct SHostProcessor {
    std::string Vendor, Name;
    u32 MHz;
    u32 Count, UsableCount;
};
SHostProcessor GetHostProcessor();
